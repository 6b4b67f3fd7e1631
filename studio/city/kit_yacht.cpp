#include "studio/city/kit.h"

// A motor yacht in parts that share one frame: y 0 lies 0.05 m above the sea, the bow looks to +z.

namespace {

constexpr float HALF_LENGTH = 6.75f, HALF_WIDTH = 2, DECK = 1.35f, KEEL = -0.3f;
constexpr Color WHITE{0.97f, 0.97f, 0.95f}, NAVY{0.12f, 0.20f, 0.42f}, SMOKED{0.10f, 0.13f, 0.17f};

// Half the hull's width at a place along it: full behind the middle, drawn together towards the bow.
float width_at(float z, float y) {
    const float t = (z + HALF_LENGTH) / (2 * HALF_LENGTH), bow = t < 0.5f ? 1 : std::sqrt(std::max(0.0f, 1 - (t - 0.5f) * (t - 0.5f) * 4));
    return HALF_WIDTH * bow * lerp(0.72f, 1, (y - KEEL) / (DECK - KEEL));
}

void hull(gltf::Model& kit) {
    Shaper s(kit, "yacht:Hull");
    constexpr int PARTS = 10;
    const float levels[] = {KEEL, 0.35f, 0.5f, DECK};
    for (int i = 0; i < PARTS; ++i) {
        const float z0 = -HALF_LENGTH + float(i) * 2 * HALF_LENGTH / PARTS, z1 = z0 + 2 * HALF_LENGTH / PARTS;
        for (int k = 0; k < 3; ++k) {
            s.with(PLAIN, k == 0 ? NAVY : k == 1 ? CORAL : WHITE, 0, 220);
            const float y0 = levels[k], y1 = levels[k + 1], a = width_at(z0, y0), b = width_at(z1, y0), c = width_at(z1, y1), d = width_at(z0, y1);
            s.quad({a, y0, z0}, {d, y1, z0}, {c, y1, z1}, {b, y0, z1}), s.quad({-a, y0, z0}, {-b, y0, z1}, {-c, y1, z1}, {-d, y1, z0});
        }
        const float a = width_at(z0, DECK), b = width_at(z1, DECK);
        s.with(WOOD, TEAK).quad({-a, DECK - 0.02f, z0}, {-b, DECK - 0.02f, z1}, {b, DECK - 0.02f, z1}, {a, DECK - 0.02f, z0});
    }
    const float stern = width_at(-HALF_LENGTH, DECK);
    s.with(PLAIN, WHITE, 0, 220).quad({HALF_WIDTH * 0.72f, KEEL, -HALF_LENGTH}, {-HALF_WIDTH * 0.72f, KEEL, -HALF_LENGTH}, {-stern, DECK, -HALF_LENGTH}, {stern, DECK, -HALF_LENGTH});
}

void upper_works(gltf::Model& kit) {
    Shaper cabin(kit, "yacht:Cabin");                // 3.3 x 1.1 x 7.16 around (0, 2.3, -1.02), on a low coaming
    cabin.with(PLAIN, WHITE, 0, 220).box({-1.65f, DECK, -4.6f}, {1.65f, 1.95f, 2.56f}, "y");
    cabin.with(PLAIN, SMOKED, 0, 250).box({-1.6f, 1.95f, -4.5f}, {1.6f, 2.55f, 2.3f}, "yY");
    cabin.with(PLAIN, WHITE, 0, 220).box({-1.65f, 2.55f, -4.6f}, {1.65f, 2.85f, 2.4f});
    for (const float z : {-3, -1, 1}) cabin.box({-1.64f, 1.95f, z - 0.08f}, {1.64f, 2.55f, z + 0.08f}, "yY");

    Shaper bridge(kit, "yacht:Flybridge");           // 2.6 x 0.85 x 4.06 around (0, 3.275, -1.56)
    bridge.with(PLAIN, WHITE, 0, 220).moulding({{-1.3f, -3.59f}, {-1.3f, 0.2f}, {-0.9f, 0.47f}, {0.9f, 0.47f}, {1.3f, 0.2f}, {1.3f, -3.59f}}, {{0, 2.85f}, {0, 3.4f}}, true);
    bridge.with(PLAIN, SMOKED, 0, 250).both_sides({-1.1f, 3.4f, 0.4f}, {1.1f, 3.4f, 0.4f}, {1, 3.7f, 0.1f}, {-1, 3.7f, 0.1f});
    bridge.with(CANVAS, NAVY).box({-0.5f, 2.86f, -1.2f}, {0.5f, 3.3f, -0.7f}, "y"), bridge.box({-1.2f, 2.86f, -3.4f}, {1.2f, 3.25f, -2.9f}, "y");
    bridge.with(METAL, STEEL).beam({-1.25f, 3.4f, -3.2f}, {-1.0f, 3.7f, -2.6f}, 0.06f), bridge.beam({1.25f, 3.4f, -3.2f}, {1.0f, 3.7f, -2.6f}, 0.06f), bridge.beam({-1, 3.68f, -2.6f}, {1, 3.68f, -2.6f}, 0.06f);

    Shaper rail(kit, "yacht:Rail");
    rail.with(METAL, STEEL, 0, 220);
    for (int k = 0; k < 6; ++k)
        for (const float side : {-1.0f, 1.0f}) {
            const float z0 = 2.0f + float(k) * 0.75f, z1 = std::min(z0 + 0.75f, 6.4f), a = side * width_at(z0, DECK) * 0.94f, b = side * width_at(z1, DECK) * 0.94f;
            rail.beam({a, DECK, z0}, {a, 1.75f, z0}, 0.03f), rail.beam({a, 1.74f, z0}, {b, 1.74f, z1}, 0.03f);
        }
    Shaper lights(kit, "yacht:Lights");
    lights.with(PLAIN, {0.4f, 0.85f, 1}, 200).box({-1.5f, 1.88f, -4.66f}, {1.5f, 1.94f, -4.6f}, "Z");
    lights.with(PLAIN, {1, 0.95f, 0.85f}, 255).box({-0.05f, 3.7f, -2.65f}, {0.05f, 3.85f, -2.55f}, "y");
}

}  // namespace

void yacht_pieces(gltf::Model& kit) {
    hull(kit);
    upper_works(kit);
}
