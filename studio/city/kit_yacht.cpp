#include "studio/city/kit.h"

// A motor yacht in parts that share one frame: y 0 lies 0.05 m above the sea, the bow looks to +z. People walk on its deck and
// roofs, which the game makes solid as three boxes: 4 x 13.5 m up to the deck, the cabin, and the bridge on top.

namespace {

constexpr float HALF_LENGTH = 6.75f, HALF_WIDTH = 2, DECK = 1.75f, KEEL = -0.3f, RAKE = 1.7f;        // RAKE: m that the bow leans out
constexpr int PARTS = 14;
constexpr Color WHITE{0.97f, 0.97f, 0.95f}, NAVY{0.12f, 0.20f, 0.42f}, SMOKED{0.08f, 0.10f, 0.14f};

// A point of the port side: `along` runs from the stern, 0, to the bow, 1. Full behind the middle, drawn together towards the bow.
Vec3 side_at(float along, float y) {
    const float up = (y - KEEL) / (DECK - KEEL), late = std::max(0.0f, along - 0.45f) / 0.55f;
    return {HALF_WIDTH * std::sqrt(1 - late * late) * lerp(0.72f, 1.0f, up), y, -HALF_LENGTH + along * (2 * HALF_LENGTH - RAKE * (1 - up) * (1 - up))};
}
Vec3 mirrored(Vec3 p) { return {-p.x, p.y, p.z}; }

// A strip along both sides between two heights, a little outside of the hull.
void strip(Shaper& s, float from, float to, float low, float high, float out = 0) {
    constexpr float PART = 1.0f / PARTS;
    for (float t = from; t < to - PART / 2; t += PART) {
        const Vec3 off{out, 0, 0}, a = side_at(t, low) + off, b = side_at(std::min(t + PART, 1.0f), low) + off, c = side_at(std::min(t + PART, 1.0f), high) + off, d = side_at(t, high) + off;
        s.quad(a, d, c, b), s.quad(mirrored(a), mirrored(b), mirrored(c), mirrored(d));
    }
}

void hull(gltf::Model& kit) {
    Shaper s(kit, "yacht:Hull");
    s.with(PLAIN, NAVY, 0, 220), strip(s, 0, 1, KEEL, 0.42f);
    s.with(PLAIN, CORAL, 0, 220), strip(s, 0, 1, 0.42f, 0.54f);
    s.with(PLAIN, WHITE, 0, 220), strip(s, 0, 1, 0.54f, DECK);
    s.with(PLAIN, SMOKED, 0, 250), strip(s, 0.36f, 0.75f, 1.02f, 1.32f, 0.015f);          // windows of the berths
    for (int k = 0; k < PARTS; ++k) {
        const Vec3 a = side_at(float(k) / PARTS, DECK), b = side_at(float(k + 1) / PARTS, DECK), down{0, -0.01f, 0};
        s.with(WOOD, TEAK).quad(mirrored(a) + down, mirrored(b) + down, b + down, a + down);
    }
    const Vec3 low = side_at(0, KEEL), high = side_at(0, DECK);
    s.with(PLAIN, WHITE, 0, 220).quad(low, mirrored(low), mirrored(high), high);
    s.with(CANVAS, CORAL).box({-0.8f, DECK, 2.9f}, {0.8f, DECK + 0.09f, 4.5f}, "y");                  // to lie in the sun
}

// Corners drawn in at the front, as seen from above.
Path drawn_in(float half, float back, float shoulder, float front) {
    return {{-half, back}, {-half, shoulder}, {-half * 0.62f, front}, {half * 0.62f, front}, {half, shoulder}, {half, back}};
}

void cabin(gltf::Model& kit) {                       // 3.3 x 1.1 x 7.16 around (0, 2.3, -1.02)
    constexpr float SILL = 2.08f, HEAD = 2.62f, ROOF = 2.85f, LEAN = 0.2f;
    Shaper s(kit, "yacht:Cabin");
    const Path ring = drawn_in(1.65f, -4.6f, 1.5f, 2.56f);
    s.with(PLAIN, WHITE, 0, 220).moulding(ring, {{0, DECK}, {0, SILL}}, true);
    s.with(PLAIN, SMOKED, 0, 250).moulding(ring, {{0, SILL}, {-LEAN, HEAD}}, true);
    s.with(PLAIN, WHITE, 0, 220).moulding(ring, {{-LEAN, HEAD}, {0, HEAD + 0.05f}, {0, ROOF - 0.06f}, {-0.08f, ROOF}}, true);
    s.slab(offset(ring, -0.08f, true), ROOF);
    for (const float z : {-3.2f, -1.6f, 0.0f, 1.5f})
        for (const float side : {-1.0f, 1.0f}) s.beam({side * 1.64f, SILL, z}, {side * (1.65f - LEAN), HEAD, z - 0.15f}, 0.09f);
}

void flybridge(gltf::Model& kit) {                   // 2.6 x 0.85 x 4.06 around (0, 3.275, -1.56)
    constexpr float FLOOR = 2.85f, RIM = 3.3f, TOP = 3.7f;
    Shaper s(kit, "yacht:Flybridge");
    const Path ring = drawn_in(1.3f, -3.59f, 0.0f, 0.47f);
    s.with(PLAIN, WHITE, 0, 220).moulding(ring, {{0, FLOOR}, {0, RIM}, {-0.1f, RIM}, {-0.1f, FLOOR + 0.02f}}, true);
    s.with(PLAIN, SMOKED, 0, 250).both_sides({-0.8f, RIM, 0.4f}, {0.8f, RIM, 0.4f}, {0.7f, TOP, 0.0f}, {-0.7f, TOP, 0.0f});
    for (const float side : {-1.0f, 1.0f}) s.both_sides({side * 0.8f, RIM, 0.4f}, {side * 1.24f, RIM, -0.1f}, {side * 1.1f, TOP, -0.45f}, {side * 0.7f, TOP, 0.0f});
    s.with(CANVAS, NAVY).box({-0.5f, FLOOR, -1.2f}, {0.5f, 3.26f, -0.7f}, "y"), s.box({-1.15f, FLOOR, -3.45f}, {1.15f, 3.2f, -2.9f}, "y");
    s.with(PLAIN, WHITE, 0, 220);                    // the arch that carries the lamp
    for (const float side : {-1.0f, 1.0f}) s.beam({side * 1.22f, RIM, -3.2f}, {side * 1.0f, 3.66f, -2.5f}, 0.14f);
    s.box({-1.05f, 3.6f, -2.65f}, {1.05f, TOP, -2.35f});
}

void rail_and_lights(gltf::Model& kit) {
    constexpr float FIRST = 0.66f, HIGH = 0.55f;     // from a little behind the bow to its tip
    constexpr int POSTS = 6;
    Shaper rail(kit, "yacht:Rail");
    rail.with(METAL, STEEL, 0, 220);
    const auto foot = [&](int k) { return side_at(lerp(FIRST, 0.985f, float(k) / POSTS), DECK) * Vec3{0.94f, 1, 0.99f}; };
    for (int k = 0; k <= POSTS; ++k)
        for (const bool port : {true, false}) {
            const Vec3 up{0, HIGH, 0}, a = port ? foot(k) : mirrored(foot(k)), b = k == POSTS ? mirrored(foot(k)) : port ? foot(k + 1) : mirrored(foot(k + 1));
            rail.beam(a, a + up, 0.03f);
            if (k < POSTS || port) rail.beam(a + up, b + up, 0.035f);
        }
    Shaper lights(kit, "yacht:Lights");
    lights.with(PLAIN, {0.4f, 0.85f, 1}, 220), strip(lights, 0, 0.8f, 1.58f, 1.63f, 0.02f);
    lights.with(PLAIN, {1, 0.95f, 0.85f}, 255).box({-0.05f, 3.7f, -2.55f}, {0.05f, 3.85f, -2.45f}, "y");
}

}  // namespace

void yacht_pieces(gltf::Model& kit) {
    for (const auto add : {hull, cabin, flybridge, rail_and_lights}) add(kit);
}
