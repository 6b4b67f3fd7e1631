/*
 * Makes materials on demand and hands the same one to everybody who asks with the same values. The
 * makers write their arguments into a text key and give once() a function that fills a new
 * material; it runs only if the map has nothing under that key yet. The map keeps a reference of
 * its own, so a material outlives its last user, and a change to one shows wherever it is used.
 */
#include "core/mats.h"

#include "platform/assets.h"
#include "platform/print.h"

#include <algorithm>
#include <cmath>
#include <functional>

namespace {

std::map<std::string, Mats::Shared, std::less<>> made;

// %g keeps six significant digits: colours that differ only beyond them get the same key, and so
// the same material.
std::string text(Color c) { return format("%g %g %g %g", c.r, c.g, c.b, c.a); }

Mats::Shared once(const std::string& key, const std::function<void(Material&)>& fill) {
    auto& material = made[key];
    if (!material) {
        material = std::make_shared<Material>();
        material->name = key;
        fill(*material);
    }
    return material;
}

}  // namespace

Mats::Shared Mats::color(Color color, float rough, float metal, Color glow, float energy) {
    return once(format("color %s %g %g %s %g", text(color).c_str(), rough, metal, text(glow).c_str(), energy), [&](Material& m) {
        m.color = color;
        m.rough = rough;
        m.metal = metal;
        m.glow = glow;
        m.glow_energy = energy;
        if (color.a < 1) m.way = Material::BLEND;
    });
}

Mats::Shared Mats::neon(Color color) {
    return once("neon " + text(color), [&](Material& m) {
        // The colour is cut at 1 and the excess goes into the glow: {2, 0.5, 0} becomes {1, 0.5,
        // 0} with an energy of 3.
        m.color = m.glow = {std::min(color.r, 1.0f), std::min(color.g, 1.0f), std::min(color.b, 1.0f)};
        m.glow_energy = 1.5f * std::max({color.r, color.g, color.b});
        m.unlit = true;
    });
}

Mats::Shared Mats::glass() {
    return once("glass", [](Material& m) {
        m.color = {0.42f, 0.60f, 0.64f, 0.28f};
        m.rough = 0.04f;
        m.shine = 0.9f;
        m.way = Material::BLEND;
    });
}

Material::Map Mats::tex(std::string_view name) { return load_texture("assets/tex/" + std::string(name) + ".jpg"); }

Mats::Shared Mats::pbr(std::string_view base, Color tint, float scale, bool triplanar, bool vertex_colors) {
    const std::string file(base);
    return once(format("%s %s %g %d %d", file.c_str(), text(tint).c_str(), scale, triplanar, vertex_colors), [&](Material& m) {
        m.color = tint;
        m.picture = tex(file + "_diff");
        m.normals = tex(file + "_nor_gl");
        m.rough_map = tex(file + "_rough");
        m.from = triplanar ? Material::WORLD : Material::UV;
        m.uv_scale = {scale, scale, scale};
        m.vertex_colors = vertex_colors;
        m.sharp = true;
    });
}

Mats::Shared Mats::stripes(Color a, Color b, int n) {
    return once(format("stripes %s %s %d", text(a).c_str(), text(b).c_str(), n), [&](Material& m) {
        Image cloth(256, 64);
        for (int y = 0; y < 64; ++y)
            for (int x = 0; x < 256; ++x) {
                const float folds = 0.92f + 0.08f * std::sin(0.7f * float(y) + 0.05f * float(x));
                // Whole-number division picks the stripe: with n = 8, x = 31 gives 0 and takes a,
                // x = 32 gives 1 and takes b.
                cloth.set(x, y, (x * n / 256 % 2 ? b : a) * folds);
            }
        m.picture = texture(cloth);
        m.rough = 0.85f;
        m.both_sides = true;
    });
}
