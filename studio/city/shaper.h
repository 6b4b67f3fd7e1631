#pragma once
#include "studio/city/signs.h"
#include "studio/city/surfaces.h"
#include "studio/gltf.h"

#include <functional>

// Turns shapes into triangles, few and well spent. It holds the brush: material, colour and surface. All of the city wears
// four shaders, and textures are layers, so that what stands together is drawn together.

using Path = std::vector<Vec2>;                      // x and z; buildings run counter-clockwise as seen from above

struct Corner { Vec3 at, normal; Vec2 uv; };         // v upwards

class Shaper {
public:
    gltf::Model& model;
    gltf::Mesh& mesh;

    Shaper(gltf::Model& model, std::string_view name, Vec3 at = {}, int parent = -1)
        : model(model), mesh(model.add(name, at, parent)) { wear("city", "facade"); }

    // What follows wears this material. The game looks for some by their names; the shader says how it is drawn.
    Shaper& wear(const std::string& material, const std::string& shader = "facade");
    Shaper& leaf(int layer, Color c = {}, const std::string& material = "leaf");     // alpha: how much daylight gets there
    Shaper& sign(int picture, int glow = 255, const std::string& material = "sign");
    Shaper& with(int layer, Color c, int glow = 0, int gloss = 128);                 // back to walls and painted things
    Shaper& open(float daylight) { _color.a = daylight; return *this; }
    Color color() const { return _color; }
    // The standard look in one colour: for what the game repaints or lights itself.
    Shaper& coat(const std::string& material, Color c, Color glow = {0, 0, 0}, float energy = 1, float rough = 0.45f);

    static void wear_in(gltf::Model& model, const std::string& material, const std::string& shader);     // as it must be drawn

    uint8_t seed = 0;                                // windows: which ones are lit
    float tile = WALL_TILE;

    // Without texture coordinates of their own, faces get them from their place in metres. Corners counter-clockwise.
    void quad(Vec3 a, Vec3 b, Vec3 c, Vec3 d);
    void quad(Vec3 a, Vec3 b, Vec3 c, Vec3 d, Vec2 uv_of_a, Vec2 uv_of_c);
    void both_sides(Vec3 a, Vec3 b, Vec3 c, Vec3 d);
    void triangle(Vec3 a, Vec3 b, Vec3 c) { quad(a, b, c, c); }
    void smooth_quad(const Corner (&corners)[4]);

    void box(Vec3 low, Vec3 high, const char* without = "");             // "xY": no faces towards -x and +y
    void slab(const Path& outline, float y, bool up = true);             // flat, star-shaped about its middle
    void moulding(const Path& path, const Path& profile, bool closed, float crease = 0.8f);     // profile: outwards, up
    void turned(Vec3 foot, const Path& profile, int sides, float crease = 0.5f);                 // profile: radius, up
    void tube(const std::vector<Vec3>& line, float radius, int sides, float end_radius = -1);
    void ball(Vec3 middle, float radius, int sides);
    void beam(Vec3 from, Vec3 to, float thick);                          // square, upright as far as it can be

    // What `shape` draws replaces the piece when it is small in the picture. Surfaces on which it draws nothing stay as they are.
    void plainer(const std::function<void()>& shape);

    // Moves everything added since `from` points were there: pieces are shaped at the origin and put in their place.
    struct Mark { std::vector<size_t> points; };
    Mark mark() const;
    void place(const Mark& since, Vec3 at, float yaw = 0, float scale = 1);

private:
    gltf::Surface* _surface = nullptr;
    gltf::Look _look;
    Color _color;
    uint32_t _add(Vec3 at, Vec3 normal, Vec2 uv);
    Vec2 _metres(Vec3 at, Vec3 normal) const;
};

std::string file_of(gltf::Model& model);             // without the surfaces that nothing was drawn on

Path offset(const Path& path, float outwards, bool closed);
Path rounded(const Path& corners, const std::vector<float>& radius, int steps);     // right angles become arcs
Path circle(float radius, int sides, Vec2 middle = {});
Path rectangle(float width, float depth, Vec2 middle = {});
