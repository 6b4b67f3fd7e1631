#pragma once
#include "platform/image.h"
#include "platform/marks.h"

#include <array>
#include <map>
#include <variant>

namespace render { struct Custom; }

// A text in GLSL that changes how a material looks. It may hold either of these, and `uniform`s with a value:
//
//   uniform float pace = 2.0;
//   void vertex(inout Vertex v) { v.at.x += sin(time * pace) * v.color.a; }        at normal uv uv2 color custom, before placing
//   void surface(inout Surface s) { s.glow = s.color * night; }                    color alpha normal rough metal shine glow open
//
// Given are world, normal, uv, uv2, color, custom, distance, time, eye and, in see-through materials, screen(at) and
// depth(at) with `here` for the place of this very pixel. Colours are amounts of light; linear(c) makes them of a picture's.
// A uniform is looked up in Material::values, then in Material::everywhere, and else has the value written there.
struct Shader {
    std::string name, text;
    mutable const render::Custom* read = nullptr;                // the renderer's notes on the text
};

// How a surface looks. Materials are shared: your own one is std::make_shared<Material>(*shared).
// Colours are as on a screen, above 1 too; maps are multiplied with the numbers.
class Material : public Marks {
public:
    using Map = std::shared_ptr<Texture>;
    using Value = std::variant<float, Vec2, Vec3, Vec4, Color, Map, std::array<float, 16>>;

    std::string name, path;
    Color color, glow{0, 0, 0};
    float glow_energy = 1, rough = 1, metal = 0, shine = 0.5f, bumps = 1;
    float coat = 0, coat_rough = 0;                              // a clear varnish over it
    float rim = 0, rim_tint = 0;                                 // light round the edges; in the surface's own colour
    float skin = 0;                                              // light that comes through, reddened
    Map picture, normals, rough_map, metal_map, glow_map;        // rough_map: green, metal_map: blue
    Map detail;                                                  // mixed over the picture by its own alpha
    bool vertex_colors = false, wraps_light = false, unlit = false, both_sides = false, faces_camera = false, fogged = true;

    enum From { UV, UV2, OWN_SPACE, WORLD } from = UV, detail_from = UV;     // UV2: the second set; the last two: projected three ways
    Vec3 uv_scale{1, 1, 1}, uv_shift, detail_scale{1, 1, 1};

    enum Way { SOLID, CUT, BLEND, BLEND_SOLID, ADD } way = SOLID;            // BLEND_SOLID: its opaque parts write depth first
    enum Depth { IF_SOLID, ALWAYS, NEVER } writes_depth = IF_SOLID;
    float cut_at = 0.5f, soft_cut = 0;                           // alpha; width of an edge that is kept soft
    float clings = 0;                                            // m: shows only that near before another surface
    bool tests_depth = true;
    bool sharp = false;                                          // pictures stay sharp at grazing angles
    int priority = 0;                                            // see-through: low first, then far first
    std::shared_ptr<Material> next;                              // drawn once more with this

    std::shared_ptr<Shader> shader;                              // null: the standard look
    std::map<std::string, Value, std::less<>> values;            // the shader's inputs; another shader keeps them
    static void everywhere(std::string_view name, Value value);  // for all shaders: night, night_pools, ...
};
