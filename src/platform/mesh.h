#pragma once
#include "platform/material.h"

#include <array>

// How a body hangs on a skeleton. `Surface::bones` count in these lists, one entry a joint.
struct Skin {
    std::vector<int> bones;                                      // in the skeleton's list
    std::vector<Transform> to_bone;                              // from the mesh at rest into each bone's space
};

// The triangles of one material. Lists that are not needed stay empty; the others are as long as `points`.
struct Surface {
    std::string name;
    std::shared_ptr<Material> material;
    std::vector<Vec3> points, normals;                           // front faces are clockwise
    std::vector<Vec4> tangents, custom, weights;                 // tangents: w is the side of the second one, 1 or -1
    std::vector<Color> colors;
    std::vector<Vec2> uv, uv2;                                   // v down, as pictures are stored
    std::vector<std::array<uint16_t, 4>> bones;                  // in Mesh::skin
    std::vector<uint32_t> indices;                               // none: every three points are a triangle
    std::vector<std::vector<uint32_t>> coarser;                  // the same points, fewer triangles; finest first
};

// Adds one surface to another, which makes them one draw: placed as told, and in one colour. Keeps points, normals, uv and colours.
void join(Surface& to, const Surface& from, const Transform& place = {}, Color color = {});

// A form made of triangles. It never changes, so it is a good key: another shape is another mesh.
class Mesh {
public:
    explicit Mesh(std::vector<Surface> surfaces);

    std::string name, path;
    std::shared_ptr<Mesh> shadow;                                // a plainer one for shadows
    std::shared_ptr<const Skin> skin;                            // null: nothing moves inside it

    const std::vector<Surface>& surfaces() const { return _surfaces; }
    Box box() const { return _box; }

    // Around the origin, without materials. Tubes and capsules stand upright, the quad faces +z, the ring lies flat.
    static std::shared_ptr<Mesh> box(Vec3 size);
    static std::shared_ptr<Mesh> quad(Vec2 size);
    static std::shared_ptr<Mesh> ball(float radius);
    static std::shared_ptr<Mesh> capsule(float radius, float height);            // height with caps
    static std::shared_ptr<Mesh> tube(float top, float bottom, float height, int sides, bool caps = true);    // two radii
    static std::shared_ptr<Mesh> ring(float inner, float outer);

private:
    friend struct MeshOnCard;
    std::vector<Surface> _surfaces;
    Box _box;
    mutable std::shared_ptr<void> _on_card;                      // the renderer's buffers
};
