#pragma once
#include "platform/material.h"

#include <string_view>

// Plain materials, made once for each set of values and shared by everybody: never change one, copy it.
struct Mats {
    using Shared = std::shared_ptr<Material>;

    static Shared color(Color color, float rough = 0.6f, float metal = 0, Color glow = {0, 0, 0}, float energy = 1);
    static Shared neon(Color color);             // glows by itself; channels above 1 make it stronger
    static Shared glass();                       // shop windows, shelters

    static Material::Map tex(std::string_view name);             // assets/tex/NAME.jpg
    // A surface photographed from the ground up: assets/tex/BASE_diff, _nor_gl and _rough.jpg, `scale` pictures a metre.
    static Shared pbr(std::string_view base, Color tint = {}, float scale = 0.25f, bool triplanar = true, bool vertex_colors = false);
    static Shared stripes(Color a, Color b, int n = 8);          // awnings, umbrellas, beach chairs
};
