/*
 * Builds the beach furniture: umbrellas, a lounger and the lifeguards' tower. The umbrellas all
 * come from parasol, which is given a Shaper and two colours, while the other two pieces open
 * their own nodes. Thin things that are seen from both sides are drawn twice here, with the
 * corners in opposite order.
 */
#include "studio/city/kit.h"

namespace {

void parasol(Shaper& s, float top, float radius, Color a, Color b) {
    s.with(PLAIN, CREAM).turned({}, {{0.025f, 0}, {0.025f, top - 0.1f}}, 4);
    // Eight wedges of 45 degrees in alternating colours, so the count must stay even for the
    // stripes to close. The rim hangs 0.5 m below the tip: a top of 2.45 puts it at 1.95, and the
    // cloth's border at 1.83.
    for (int k = 0; k < 8; ++k) {
        const float u = float(k) * PI / 4, v = u + PI / 4;
        const Vec3 tip{0, top, 0}, l{std::sin(u) * radius, top - 0.5f, std::cos(u) * radius}, r{std::sin(v) * radius, top - 0.5f, std::cos(v) * radius}, down{0, -0.12f, 0};
        s.with(PLAIN, k % 2 ? a : b, 0, 40).triangle(l, r, tip);
        s.quad(l + down, r + down, r, l);
        // The same wedge with its corners reversed, for those who lie below it.
        s.open(0.45f).triangle(r, l, tip);
    }
}

void lounger(gltf::Model& kit, const char* name, Color cloth) {      // the head end lies at +z
    Shaper s(kit, name);
    s.with(PLAIN, cloth, 0, 60).box({-0.31f, 0.31f, -0.95f}, {0.31f, 0.36f, 0.30f});
    const Vec3 l{-0.31f, 0.36f, 0.30f}, r{0.31f, 0.36f, 0.30f}, high_l{-0.31f, 0.66f, 0.92f}, high_r{0.31f, 0.66f, 0.92f}, below{0, -0.04f, 0};
    // The raised back is a slab 4 cm thick that climbs 0.30 m over 0.62 m. It has five faces; the
    // sixth, at the hinge, would lie against the end of the flat part.
    s.quad(high_l, high_r, r, l), s.quad(l + below, r + below, high_r + below, high_l + below);
    s.quad(high_l + below, high_r + below, high_r, high_l);
    s.quad(high_r + below, r + below, r, high_r), s.quad(l + below, high_l + below, high_l, l);
    for (const float x : {-0.27f, 0.27f})
        for (const float z : {-0.8f, 0.3f}) s.with(PLAIN, CREAM).box({x - 0.025f, 0, z - 0.025f}, {x + 0.025f, 0.31f, z + 0.025f}, "yY");
    // The props end inside the thickness of the back, which is between 0.52 and 0.56 m high at z =
    // 0.72.
    for (const float x : {-0.27f, 0.27f}) s.beam({x, 0, 0.82f}, {x, 0.56f, 0.72f}, 0.03f);
}

// Legs to 1.9 m, a cabin of 2.8 m above them, the rail towards the sea.
void lifeguard_tower(gltf::Model& kit) {
    constexpr Color WALL{1, 0.60f, 0.69f}, TRIM{0.16f, 0.77f, 0.72f};
    Shaper s(kit, "LifeguardTower");
    for (const float x : {-1.2f, 1.2f})
        for (const float z : {-1.2f, 1.2f}) s.with(PLAIN, CREAM).box({x - 0.1f, 0, z - 0.1f}, {x + 0.1f, 1.78f, z + 0.1f}, "yY");
    for (const float x : {-1.2f, 1.2f}) s.beam({x, 0.2f, -1.2f}, {x, 1.7f, 1.2f}, 0.07f);
    s.with(WOOD, TRIM).box({-1.4f, 1.78f, -1.4f}, {1.4f, 1.92f, 1.4f});
    s.with(WOOD, WALL).box({-1.15f, 1.92f, -1.2f}, {1.15f, 3.75f, 0.5f}, "yY");
    // The window hangs 1 cm before the wall. Its coordinates stop just short of 0 and 1, so that
    // no corner falls on the border to the next picture.
    s.with(TOWN_WINDOW, CREAM).quad({-0.9f, 2.75f, 0.51f}, {0.9f, 2.75f, 0.51f}, {0.9f, 3.55f, 0.51f}, {-0.9f, 3.55f, 0.51f}, {0.001f, 0.001f}, {0.999f, 0.999f});
    s.with(WOOD, TRIM).box({-1.4f, 3.75f, -1.4f}, {1.4f, 3.9f, 1.4f});
    // A hipped roof: l and r end a ridge of 1.8 m, a to d are the eaves. Two quads and two
    // triangles close it.
    const Vec3 l{-0.9f, 4.5f, 0}, r{0.9f, 4.5f, 0}, a{-1.4f, 3.9f, 1.4f}, b{1.4f, 3.9f, 1.4f}, c{1.4f, 3.9f, -1.4f}, d{-1.4f, 3.9f, -1.4f};
    s.with(PLAIN, WALL).quad(a, b, r, l), s.quad(c, d, l, r), s.triangle(b, c, r), s.triangle(d, a, l);
    for (const float x : {-1.35f, 1.35f}) s.with(PLAIN, CREAM).box({x - 0.04f, 1.92f, 1.28f}, {x + 0.04f, 3.75f, 1.36f}, "yY");
    s.box({-1.35f, 2.75f, 1.3f}, {1.35f, 2.83f, 1.36f});
    for (int k = 0; k < 7; ++k) {                    // steps at the back, steep enough to stay below the cabin
        // Each step is 24 cm higher and 12 cm further in. The seventh has its top at 1.71 m, just
        // under the platform at 1.78.
        const float y = 0.22f + float(k) * 0.24f, z = -1.3f + float(k) * 0.12f - 0.1f;
        s.with(WOOD, TRIM).box({-0.45f, y, z}, {0.45f, y + 0.05f, z + 0.2f});
    }
}

}  // namespace

void beach_pieces(gltf::Model& kit) {
    constexpr Color PAIRS[][2] = {{{1, 0.35f, 0.48f}, {1, 0.95f, 0.88f}}, {{0.15f, 0.70f, 0.76f}, {1, 0.97f, 0.90f}}, {{1, 0.72f, 0.22f}, {0.98f, 0.42f, 0.34f}}};
    for (int k = 0; k < 3; ++k) {
        Shaper s(kit, "BeachUmbrella" + std::to_string(k));
        parasol(s, 2.45f, 1.3f, PAIRS[k][0], PAIRS[k][1]);
    }
    Shaper breakable(kit, "Umbrella");
    // This one takes the first colour of two different pairs, so it looks like none of the
    // numbered three.
    parasol(breakable, 2.45f, 1.3f, PAIRS[0][0], PAIRS[1][0]);
    lounger(kit, "Lounger", {0.10f, 0.71f, 0.77f});
    lifeguard_tower(kit);
}
