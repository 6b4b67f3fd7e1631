#pragma once
#include "platform/image.h"
#include "platform/marks.h"

#include <array>
#include <map>
#include <variant>

// How a surface looks.
// your own one: std::make_shared<Material>(*shared)
struct Shader { std::string name, text; };
class Material : public Marks { public:
    using Map = std::shared_ptr<Texture>;
    using Value = std::variant<float, Vec2, Vec3, Vec4, Color, Map, std::array<float, 16>>;
    std::string name, path;
    Color color, glow{0, 0, 0};
    float glow_energy = 1, rough = 1, metal = 0, shine = 0.5f, bumps = 1, coat = 0, coat_rough = 0, rim = 0, rim_tint = 0, skin = 0;
    Map picture, normals, rough_map, metal_map, glow_map, detail;                // detail: mixed over by its own alpha
    bool vertex_colors = false, wraps_light = false, unlit = false, both_sides = false, faces_camera = false, fogged = true;
    enum From { UV, UV2, OWN_SPACE, WORLD } from = UV, detail_from = UV;         // UV2: the second set; the last two: projected three ways
    Vec3 uv_scale{1, 1, 1}, uv_shift, detail_scale{1, 1, 1};
    enum Way { SOLID, CUT, BLEND, BLEND_SOLID, ADD } way = SOLID;                // BLEND_SOLID: its opaque parts write depth first
    enum Depth { IF_SOLID, ALWAYS, NEVER } writes_depth = IF_SOLID;
    float cut_at = 0.5f, soft_cut = 0, clings = 0;                               // edge kept soft; m, only that near before a surface
    bool tests_depth = true, sharp = false;                                      // sharp: anisotropic
    int priority = 0;                                                            // see-through: low first, then far first
    std::shared_ptr<Material> next;                                              // drawn once more with this
    std::shared_ptr<Shader> shader;                                              // null: the standard look
    std::map<std::string, Value, std::less<>> values;                            // the shader's inputs; another shader keeps them
    static void everywhere(std::string_view name, Value value);                  // for all shaders: night, night_pools, ...
};
