#pragma once
#include "platform/clip.h"
#include "platform/math.h"

#include <array>
#include <cstdint>
#include <deque>
#include <string>
#include <vector>

// Models as the studio builds them, written as binary glTF. All crafts use it; platform/assets.h reads what it writes.
//
//   gltf::Model model;
//   model.material("Paint").color = {0.8f, 0.1f, 0.3f};
//   gltf::Surface& body = model.add("Body").surface("Paint");
//   body.points = ...; body.normals = ...; body.indices = ...;
//   shelf.put("assets/models/car_sedan.glb", model.bytes());
//
// Front faces are counter-clockwise, as glTF has it; the game's loader turns them round.
// Colours go into the file as they stand, so that the game finds the very numbers that the craft wrote down.
namespace gltf {

// What a material wears: a file of the game ("assets/tex/stucco.jpg", written as it stands), or, with the bytes of a
// PNG or JPEG, a picture inside the model.
struct Picture {
    std::string path, bytes;
    bool operator==(const Picture&) const = default;
};

struct Material {
    std::string name;                      // letter for letter what the game searches for
    std::string shader;                    // extras: "facade" is shaders/facade.glsl; none: the standard look
    Color color, glow{0, 0, 0};
    float glow_energy = 1, rough = 0.8f, metal = 0, coat = 0, coat_rough = 0;
    Picture picture, normals, glow_map;
    Picture surface_map;                   // green: rough, blue: metal; both are multiplied with the numbers above
    enum Way { SOLID, CUT, BLEND } way = SOLID;
    float cut_at = 0.5f;
    bool both_sides = false, unlit = false;
    bool second_uv = false;                // picture and normals lie on uv2; uv is free for what the game prints on top
};

struct Look { uint8_t layer = 0, seed = 0, glow = 0, gloss = 128; };    // _LOOK, four bytes for the city's one shader

// Triangles of one material. Lists that are not needed stay empty; the others are as long as `points`.
struct Surface {
    std::string material;
    std::vector<Vec3> points, normals;
    std::vector<Vec4> tangents, weights;
    std::vector<Vec2> uv, uv2;             // v down, as pictures are stored
    std::vector<Color> colors;             // 0 to 1, kept in eight bits
    std::vector<Look> looks;
    std::vector<std::array<uint16_t, 4>> bones;       // numbers in Skin::joints
    std::vector<uint32_t> indices;
    std::vector<std::vector<uint32_t>> coarser;       // extras: the same points in fewer triangles, finest first
};

struct Mesh {
    std::string name;
    std::deque<Surface> surfaces;          // references stay good while more are added
    int shadow = -1;                       // extras: number of a plainer mesh for shadows
    Surface& surface(std::string_view material);      // the one of that material, made when there is none
    size_t triangles() const;
    Box box() const;
};

struct Node {
    std::string name;
    int parent = -1, mesh = -1, skin = -1; // numbers in the model's lists; parents stand first
    Vec3 position;
    Quat rotation;
    Vec3 scale{1, 1, 1};
};

struct Skin {
    std::vector<int> joints;               // nodes
    std::vector<Transform> to_joint;       // from the mesh into each joint's space; empty: as the nodes stand now
};

struct Model {
    std::deque<Material> materials;        // references stay good while more are added
    std::deque<Mesh> meshes;
    std::vector<Node> nodes;
    std::vector<Skin> skins;
    std::vector<Clip> clips;               // Track::bone names a node; `loops` goes into the extras

    Material& material(std::string_view name);                          // made when there is none
    Mesh& add(std::string_view name, Vec3 at = {}, int parent = -1);    // a node and its mesh, both of that name
    int node(std::string_view name) const;                              // -1 without it
    Transform place(int node) const;                                    // in the model's space
    size_t triangles() const;
    std::string bytes() const;             // the whole .glb file
};

}  // namespace gltf
