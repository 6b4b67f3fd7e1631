/*
 * Models a Ferris wheel in separate parts, so that the wheel can be made apart from its stand and
 * its cabins. The stand is built where it belongs, with the ground at 0; wheel and cabin are built
 * round their own origin and then moved as a whole to the hub or the hook. Colour and material
 * stay set on the Shaper until the next with or coat, so several beams may follow one setting.
 * ferris_far draws everything again as a few flat shapes.
 */
#include "studio/city/ferris.h"

#include "studio/city/kit.h"

namespace {

constexpr Color WHITE{0.96f, 0.95f, 0.93f}, PINK{1, 0.30f, 0.62f}, CYAN{0.15f, 0.92f, 1}, AMBER{1, 0.80f, 0.42f};
constexpr float HALF = 1.15f;                        // m: the two rims stand that far from the middle

// Counts from +x towards +y: 5 of 20 is the top. A k equal to `of` lands on the start again, which
// lets loops join k to k + 1 and close the ring.
Vec3 on_rim(int k, float radius, float z, int of = CABINS) {
    const float a = float(k) * 2 * PI / float(of);
    return {std::cos(a) * radius, std::sin(a) * radius, z};
}

Shaper& neon(Shaper& s, Color c, const char* name) { return s.coat(name, c, c, 2); }

}  // namespace

void ferris_stand(Shaper& s, float hub) {
    for (const float x : {-7.0f, 7.0f})
        for (const float z : {-2.94f, 2.94f}) {
            // The legs lean inwards to half their z, 1.47 m at the hub, and so stay outside the
            // rims at 1.15. Their feet begin at 0.4, hidden in blocks 0.6 high.
            s.with(METAL, WHITE).beam({x, 0.4f, z}, {0, hub, z * 0.5f}, 0.36f);
            s.with(CONCRETE, {0.9f, 0.88f, 0.85f}).box({x - 0.8f, 0, z - 0.8f}, {x + 0.8f, 0.6f, z + 0.8f}, "y");
        }
    for (const float z : {-2.94f, 2.94f}) {
        const float t = 0.45f;
        // Follows the lean of the legs at 45 % of the way up: 3.85 m to each side and z 2.28.
        s.with(METAL, PINK).beam({-7 * (1 - t), hub * t, z * (1 - t * 0.5f)}, {7 * (1 - t), hub * t, z * (1 - t * 0.5f)}, 0.2f);
    }
    s.with(METAL, {0.3f, 0.3f, 0.36f}).tube({{0, hub, -1.6f}, {0, hub, 1.6f}}, 0.45f, 10);
    s.with(WOOD, {0.82f, 0.70f, 0.56f}).box({-3.4f, 0, -2}, {3.4f, 0.35f, 2}, "y");      // where people get in
    for (const float x : {-3.3f, 3.3f}) s.with(METAL, CYAN * 0.7f).box({x - 0.04f, 0.35f, -2}, {x + 0.04f, 1.35f, 2}, "y");

    const Vec3 booth{-7.6f, 0, -9.6f};
    s.with(WOOD, {1, 0.62f, 0.72f}).box(booth + Vec3{-1.05f, 0, -0.85f}, booth + Vec3{1.05f, 2.2f, 0.85f}, "y");
    // 1 cm before the wall of the booth; the coordinates stop just short of 0 and 1, so that no
    // corner touches the next whole number.
    s.with(SHOP_WINDOW, WHITE).quad(booth + Vec3{-0.7f, 1, 0.86f}, booth + Vec3{0.7f, 1, 0.86f}, booth + Vec3{0.7f, 1.9f, 0.86f}, booth + Vec3{-0.7f, 1.9f, 0.86f}, {0.001f, 0.001f}, {0.999f, 0.999f});
    s.with(CANVAS, PINK).box(booth + Vec3{-1.15f, 2.2f, -0.95f}, booth + Vec3{1.15f, 2.6f, 0.95f}, "y");
    neon(s, AMBER, "FerrisBulbBooth").box(booth + Vec3{-1, 2.1f, 0.86f}, booth + Vec3{1, 2.16f, 0.92f});
}

void ferris_wheel(Shaper& s, Vec3 hub) {
    const auto before = s.mark();
    for (const float z : {-HALF, HALF})
        for (int k = 0; k < CABINS; ++k) {
            s.with(METAL, WHITE).beam(on_rim(k, CABIN_RADIUS, z), on_rim(k + 1, CABIN_RADIUS, z), 0.16f);
            s.beam(on_rim(k, 7.6f, z), on_rim(k + 1, 7.6f, z), 0.10f);
            if (k % 2 == 0) s.beam({0, 0, z * 0.7f}, on_rim(k, CABIN_RADIUS, z), 0.10f);
            s.beam(on_rim(k, 7.6f, z), on_rim(k + 1, CABIN_RADIUS, z), 0.06f);
        }
    for (int k = 0; k < CABINS; ++k) s.with(METAL, {0.75f, 0.75f, 0.8f}).beam(on_rim(k, CABIN_RADIUS, -HALF), on_rim(k, CABIN_RADIUS, HALF), 0.09f);
    for (const float z : {-HALF - 0.12f, HALF + 0.12f}) {
        // An even number of pieces, 40, lets the two colours alternate without a seam.
        for (int k = 0; k < CABINS * 2; ++k) neon(s, k % 2 ? PINK : CYAN, k % 2 ? "FerrisNeonPink" : "FerrisNeonCyan").beam(on_rim(k, 8.4f, z, CABINS * 2), on_rim(k + 1, 8.4f, z, CABINS * 2), 0.09f);
        for (int k = 0; k < CABINS; k += 2)
            for (const float r : {2.2f, 3.6f, 5.0f, 6.4f}) {
                // The bulbs follow the spokes, which spread from 0.7 of the rim's z at the hub to
                // all of it outside, and sit about 0.11 m before them.
                const Vec3 at = on_rim(k, r, z * (0.72f + 0.28f * r / CABIN_RADIUS));
                neon(s, AMBER, "FerrisBulb").box(at - Vec3{0.08f, 0.08f, 0.05f}, at + Vec3{0.08f, 0.08f, 0.05f});
            }
        neon(s, PINK, "FerrisNeonPink");
        for (int k = 0; k < 12; ++k) s.beam(on_rim(k, 1.1f, z, 12), on_rim(k + 1, 1.1f, z, 12), 0.1f);
    }
    // Moves only what was added since the mark; anything the Shaper held before stays where it is.
    s.place(before, hub);
}

void ferris_cabin(Shaper& s, Vec3 hook) {
    const auto before = s.mark();
    s.with(METAL, {0.8f, 0.8f, 0.84f}).tube({{0, 0, 0}, {0, -0.3f, 0}}, 0.05f, 5);
    s.coat("GondolaPaint", {1, 1, 1}, {0, 0, 0}, 1, 0.35f).turned({0, -1.95f, 0}, {{0.55f, 0}, {0.92f, 0.18f}, {0.95f, 0.75f}}, 10);
    s.coat("GondolaPaintRoof", {1, 1, 1}, {0, 0, 0}, 1, 0.35f).turned({0, -0.72f, 0}, {{0.98f, 0}, {0.7f, 0.28f}, {0.08f, 0.44f}}, 10);
    for (int k = 0; k < 5; ++k) {
        // on_rim lays its circle upright, so its y serves as z here. The posts fill the gap
        // between the bowl, which ends at -1.2, and the roof from -0.72 on.
        const Vec3 at = on_rim(k, 0.9f, 0, 5), low{at.x, -1.2f, at.y};
        s.with(METAL, WHITE).beam(low, {at.x, -0.7f, at.y}, 0.05f);
    }
    s.with(WOOD, {0.6f, 0.42f, 0.28f}).turned({0, -1.55f, 0}, {{0.88f, 0}, {0.55f, 0.02f}}, 10);
    s.place(before, hook);
}

void ferris_far(Shaper& s, float hub) {
    for (const float x : {-7.0f, 7.0f}) s.with(METAL, WHITE).beam({x, 0, 0}, {0, hub, 0}, 0.4f);
    constexpr int PARTS = 16;
    const Vec3 middle{0, hub, 0};
    for (int k = 0; k < PARTS; ++k) {
        // Flat pieces in the plane of the wheel, hence both sides: the wheel is seen from the
        // front and from behind.
        s.with(PLAIN, k % 2 ? PINK : CYAN, 190).both_sides(middle + on_rim(k, 8.9f, 0, PARTS), middle + on_rim(k + 1, 8.9f, 0, PARTS), middle + on_rim(k + 1, 9.3f, 0, PARTS), middle + on_rim(k, 9.3f, 0, PARTS));
        // The upper edge is shifted in x as well: moved in y alone, the upright spokes would have
        // no width.
        if (k % 2 == 0) s.with(PLAIN, WHITE, 30).both_sides(middle + on_rim(k, 1, 0, PARTS) - Vec3{0, 0.06f, 0}, middle + on_rim(k, 9, 0, PARTS) - Vec3{0, 0.06f, 0}, middle + on_rim(k, 9, 0, PARTS) + Vec3{0.06f, 0.06f, 0}, middle + on_rim(k, 1, 0, PARTS) + Vec3{0.06f, 0.06f, 0});
        const Vec3 cabin = middle + on_rim(k, CABIN_RADIUS, 0, PARTS) - Vec3{0, 1.2f, 0};
        constexpr Color PAINTS[] = {{0.09f, 0.64f, 0.66f}, {1, 0.44f, 0.57f}, {1, 0.79f, 0.29f}, {0.61f, 0.48f, 1}, {0.31f, 0.82f, 0.55f}};
        // Sixteen cabins here instead of twenty, and 16 is no multiple of 5: the last and the
        // first get the same paint.
        s.with(PLAIN, PAINTS[k % 5]).both_sides(cabin - Vec3{0.9f, 0.8f, 0}, cabin + Vec3{0.9f, -0.8f, 0}, cabin + Vec3{0.7f, 0.8f, 0}, cabin + Vec3{-0.7f, 0.8f, 0});
    }
}
