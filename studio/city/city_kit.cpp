/*
 * Models landmarks, cafes, trees and street furniture out of boxes, beams, turned profiles and
 * flat panels, and stores them in two model files. Each builder opens a Shaper for each named node
 * in a gltf::Model it is handed. A Shaper keeps the coat it was last given, so a shape without one
 * of its own takes the one before, and the order of statements matters. Helpers such as
 * fence_around() and picture() work on the caller's Shaper and leave their own coat behind.
 * city_kit_recipes() runs the builders: one order gathers the kit, the other makes a second Ferris
 * wheel in separate parts.
 */
#include "studio/city/ferris.h"
#include "studio/city/kit.h"
#include "studio/city/lettering.h"
#include "studio/city/netting.h"
#include "studio/city/plan.h"
#include "studio/city/plants.h"
#include "studio/city/recipes.h"

#include <algorithm>

// The finer things of the city: landmarks, cafes, trees, what stands on promenades. The game gives each a collider of a fixed
// size, so nothing may be larger; whole boxes are solid, so landmarks end in a fence or a hedge.

namespace {

constexpr Color BULB = LAMPLIGHT * 0.9f;             // beyond this the game would take another colour
Shaper& lit(Shaper& s) { return s.coat("bulb_emit", BULB, BULB, 2.9f); }
Shaper& neon(Shaper& s, const std::string& name, Color c) { return s.coat("neon_" + name, c, c, 4); }

// ---- landmarks

void wheel(gltf::Model& kit) {
    // The stand, the wheel and the far form must share this height, or the wheel would miss its
    // bearings and the far form wouldn't match the near one.
    constexpr float LOW_HUB = 11;
    Shaper s(kit, "FerrisWheel");
    ferris_stand(s, LOW_HUB), ferris_wheel(s, {0, LOW_HUB, 0});
    Shaper far(kit, "FerrisWheelLod");
    ferris_far(far, LOW_HUB);
}

void fountain(gltf::Model& kit) {
    Shaper s(kit, "Fountain");
    // A profile is a row of pairs, radius and height, turned round the upright axis through the
    // first argument. This one climbs the outside of the basin, crosses the rim at 0.55 m and goes
    // down inside to 0.2 m, where the water hides its end.
    s.with(KEYSTONE, CREAM).turned({}, {{3.1f, 0}, {3.1f, 0.55f}, {2.75f, 0.55f}, {2.7f, 0.2f}}, 20);
    // The disc reaches a little into the wall, so no gap shows: at 0.42 m the inside of the basin
    // has a radius of about 2.73 m, the water 2.75 m. Both have 20 sides, so their corners fall
    // together.
    s.with(TILES, {0.35f, 0.75f, 0.78f}, 20, 250).turned({0, 0.42f, 0}, {{2.75f, 0}, {0, 0.01f}}, 20);
    s.with(KEYSTONE, CREAM).turned({}, {{0.5f, 0.3f}, {0.28f, 0.6f}, {0.32f, 1.2f}, {1.25f, 1.55f}, {1.25f, 1.7f}, {0.25f, 1.62f}, {0.2f, 2.4f}, {0.6f, 2.6f}, {0, 2.65f}}, 12);
    // At a radius of 1.13 m the bowl is about 1.69 m high, so the water clears it by some 5 mm
    // there, and by more towards the middle.
    neon(s, "water", {0.20f, 0.50f, 0.60f}).turned({0, 1.695f, 0}, {{1.13f, 0}, {0.3f, 0.02f}}, 12);
    // Jets that fall outwards: each breaks into drops on its way down, further and further apart.
    s.with(PLAIN, {0.66f, 0.86f, 0.94f}, 24, 250);
    for (int k = 0; k < 8; ++k) {
        const float a = float(k) * PI / 4, x = std::sin(a), z = std::cos(a);
        // A throw under gravity, 4.9 being half of 9.8 m/s². It starts at 2.6 m, 0.3 m from the
        // axis, and is highest after 2.55 / 9.8 = 0.26 s, at about 2.93 m.
        const auto after = [&](float t) {            // s since it left the top
            const float out = 0.3f + 2.1f * t;
            return Vec3{x * out, 2.6f + 2.55f * t - 4.9f * t * t, z * out};
        };
        s.tube({after(0), after(0.13f), after(0.26f), after(0.38f)}, 0.026f, 3, 0.014f);
        // Each drop is the stretch flown in 0.026 s, while the step grows from 0.047 s to about
        // 0.06 s, which widens the gaps. The last one ends near t = 0.95, 2.3 m out and 0.59 m up:
        // still inside the basin and just above its water at 0.42 m.
        for (float t = 0.39f; t < 0.95f; t += 0.035f + 0.03f * t) s.tube({after(t), after(t + 0.026f)}, 0.012f, 3, 0.024f);
    }
}

void fence_around(Shaper& s, float x, float z, float high, Color c) {
    const auto side = [&](Vec3 a, Vec3 b) {
        // This counts the gaps; there is one post more, as the loop runs up to and including
        // `posts`. A side of 8.5 m gives int(3.04) = 3 gaps of 2.83 m and four posts. Short sides
        // still get two gaps.
        const int posts = std::max(2, int(length(b - a) / 2.8f));
        for (int k = 0; k <= posts; ++k) {
            const Vec3 at = lerp(a, b, float(k) / float(posts));
            s.with(METAL, c).beam(at, at + Vec3{0, high, 0}, 0.07f);
        }
        for (const float y : {0.08f, high - 0.03f}) s.beam(a + Vec3{0, y, 0}, b + Vec3{0, y, 0}, 0.045f);
        // Starts at the middle of the lower rail and ends at high - 0.02, just above the middle of
        // the upper one, so both edges of the net are hidden by rails.
        netting(s, a + Vec3{0, 0.08f, 0}, b + Vec3{0, 0.08f, 0}, high - 0.1f);
    };
    // The corners follow one another round the plot, each side starting where the last one ended.
    // `c` is already the colour, hence `c_`.
    const Vec3 a{-x, 0, z}, b{x, 0, z}, c_{x, 0, -z}, d{-x, 0, -z};
    side(a, b), side(b, c_), side(c_, d), side(d, a);
}

void playground(gltf::Model& kit) {
    Shaper s(kit, "Playground");
    s.with(PLAIN, {0.93f, 0.62f, 0.48f}).box({-4.2f, 0, -4.2f}, {4.2f, 0.04f, 4.2f}, "y");
    fence_around(s, 4.25f, 4.25f, 2.45f, MINT);
    // Two legs lean together at each end and meet at 2.4 m over z = -1.8. The bar below runs
    // through these two points, and the ropes of the seats end on it, so all of them must move
    // together.
    for (const float x : {-3.4f, -0.6f}) s.with(METAL, CORAL).beam({x, 0, -2.4f}, {x, 2.4f, -1.8f}, 0.09f), s.beam({x, 0, -1.2f}, {x, 2.4f, -1.8f}, 0.09f);     // swings
    s.beam({-3.4f, 2.4f, -1.8f}, {-0.6f, 2.4f, -1.8f}, 0.09f);
    for (const float x : {-2.7f, -1.3f}) {
        for (const float o : {-0.25f, 0.25f}) s.with(METAL, STEEL).beam({x + o, 0.5f, -1.8f}, {x + o, 2.4f, -1.8f}, 0.02f);
        s.with(PLAIN, DARK).box({x - 0.28f, 0.46f, -1.95f}, {x + 0.28f, 0.52f, -1.65f});
    }
    s.with(PLAIN, {1, 0.78f, 0.25f}).box({1.2f, 1.45f, -1}, {2.8f, 1.55f, 0.4f});                    // tower and slide
    for (const float x : {1.25f, 2.75f}) for (const float z : {-0.95f, 0.35f}) s.with(METAL, {0.25f, 0.6f, 0.8f}).beam({x, 0, z}, {x, 2.5f, z}, 0.09f);
    // The slide starts at 1.5 m, within the thickness of the platform (1.45 to 1.55 m), and at its
    // very edge, z = 0.4, so the two join without a step.
    s.with(PLAIN, {0.95f, 0.32f, 0.40f}, 0, 230).both_sides({1.6f, 0.15f, 3.6f}, {2.4f, 0.15f, 3.6f}, {2.4f, 1.5f, 0.4f}, {1.6f, 1.5f, 0.4f});
    s.with(PLAIN, {0.35f, 0.70f, 0.62f}).turned({-2, 0.1f, 2}, {{1.2f, 0}, {1.2f, 0.1f}, {0, 0.12f}}, 12);                                                    // roundabout
    // Four bars a quarter turn apart rise from 1 m out on the disc and meet over its middle at 0.9
    // m.
    for (int k = 0; k < 4; ++k) s.with(METAL, CREAM).beam({-2 + std::sin(float(k) * PI / 2) * 1.0f, 0.2f, 2 + std::cos(float(k) * PI / 2) * 1.0f}, {-2, 0.9f, 2}, 0.05f);
}

void skatepark(gltf::Model& kit) {
    Shaper s(kit, "Skatepark");
    const float x = 10, z = 7;
    s.with(CONCRETE, {0.9f, 0.9f, 0.9f}).box({-x, 0, -z}, {x, 0.05f, z}, "y");
    for (const float side : {-1.0f, 1.0f}) {         // quarter pipes at both ends
        Path arc;
        for (int k = 0; k <= 5; ++k) {
            const float a = float(k) * PI / 10;
            // A quarter of an ellipse in five steps of 18°. It begins level at 7 m from the middle
            // and 0.05 m up, the top of the slab, and ends upright at 9 m and 1.8 m: exactly the
            // front edge of the platform added below. Change one and the other has to follow.
            arc.push_back({x - 2 + std::sin(a) * 2 - 1, 0.05f + (1 - std::cos(a)) * 1.75f});
        }
        for (int k = 0; k < 5; ++k) {
            const Vec2 a = arc[k], b = arc[k + 1];
            const Vec3 p{side * a.x, a.y, -z + 0.5f}, q{side * a.x, a.y, z - 0.5f}, r{side * b.x, b.y, z - 0.5f}, t{side * b.x, b.y, -z + 0.5f};
            s.with(CONCRETE, {0.95f, 0.93f, 0.92f});
            // Mirroring an end turns the winding of its corners round. The second order makes up
            // for that, so both ramps face up and towards the middle.
            side > 0 ? s.quad(q, r, t, p) : s.quad(p, t, r, q);
        }
        s.with(CONCRETE, CORAL).box({side > 0 ? x - 1 : -x, 0, -z + 0.5f}, {side > 0 ? x : -x + 1, 1.8f, z - 0.5f}, "y");
        s.with(METAL, STEEL, 0, 220).beam({side * (x - 1), 1.83f, -z + 0.5f}, {side * (x - 1), 1.83f, z - 0.5f}, 0.06f);
    }
    s.with(CONCRETE, MINT).box({-2.4f, 0, -1.6f}, {2.4f, 0.7f, 1.6f}, "yxX");                            // the fun box
    // Both slopes go from the top edge of the fun box down to 0.05 m, the surface of the slab,
    // over 2 m of ground.
    s.quad({-2.4f, 0.7f, 1.6f}, {-2.4f, 0.7f, -1.6f}, {-4.4f, 0.05f, -1.6f}, {-4.4f, 0.05f, 1.6f}), s.quad({2.4f, 0.7f, -1.6f}, {2.4f, 0.7f, 1.6f}, {4.4f, 0.05f, 1.6f}, {4.4f, 0.05f, -1.6f});
    fence_around(s, x - 0.02f, z - 0.02f, 1.95f, STEEL);
    s.sign(GRAFFITI + 3, 0, "sign").quad({x - 0.98f, 0.3f, 3}, {x - 0.98f, 0.3f, -3}, {x - 0.98f, 1.7f, -3}, {x - 0.98f, 1.7f, 3}, {0, 0}, {1, 1});
}

void tennis(gltf::Model& kit) {                      // two courts
    Shaper s(kit, "Tennis");
    s.with(PLAIN, {0.82f, 0.44f, 0.30f}).box({-18, 0, -10}, {18, 0.04f, 10}, "y");
    for (const float middle : {-8.8f, 8.8f}) {
        // Needs x0 < x1 and z0 < z1: with one pair swapped the strip would face the ground. It
        // lies at 0.065 m, over the court at 0.048 m and the slab at 0.04 m; surfaces at one
        // height would flicker through each other.
        const auto line = [&](float x0, float z0, float x1, float z1) { s.with(PLAIN, CREAM).quad({middle + x0, 0.065f, z1}, {middle + x1, 0.065f, z1}, {middle + x1, 0.065f, z0}, {middle + x0, 0.065f, z0}); };
        s.with(PLAIN, {0.22f, 0.50f, 0.48f}).quad({middle - 5.6f, 0.048f, 8.9f}, {middle + 5.6f, 0.048f, 8.9f}, {middle + 5.6f, 0.048f, -8.9f}, {middle - 5.6f, 0.048f, -8.9f});
        for (const float x : {-5.5f, -4.1f, 4.0f, 5.4f}) line(x, -8.9f, x + 0.1f, 8.9f);
        for (const float z : {-8.9f, -4.8f, 4.7f, 8.8f}) line(-5.5f, z, 5.5f, z + 0.1f);
        line(-0.05f, -4.8f, 0.05f, 4.8f);
        for (const float x : {-5.9f, 5.9f}) s.with(METAL, DARK).beam({middle + x, 0, 0}, {middle + x, 1.05f, 0}, 0.08f);
        // The net is a single sheet, so it is drawn for both sides. It stops at 0.95 m, where the
        // white band begins.
        s.with(PLAIN, {0.15f, 0.17f, 0.2f}).both_sides({middle - 5.9f, 0.1f, 0}, {middle + 5.9f, 0.1f, 0}, {middle + 5.9f, 0.95f, 0}, {middle - 5.9f, 0.95f, 0});
        s.with(PLAIN, CREAM).box({middle - 5.9f, 0.95f, -0.02f}, {middle + 5.9f, 1.02f, 0.02f});
    }
    fence_around(s, 17.95f, 9.95f, 3.15f, {0.25f, 0.45f, 0.40f});
}

void gym(gltf::Model& kit) {
    Shaper s(kit, "OutdoorGym");
    s.with(PLAIN, {0.88f, 0.76f, 0.55f}).box({-5.5f, 0, -3.5f}, {5.5f, 0.04f, 3.5f}, "y");
    fence_around(s, 5.45f, 3.45f, 2.38f, CORAL);
    // Posts at -4.6, -3.3, -2 and -0.7, so the bar that follows ends exactly on the outer two.
    for (int k = 0; k < 4; ++k) s.with(METAL, k % 2 ? MINT : CORAL).beam({-4.6f + float(k) * 1.3f, 0, -2}, {-4.6f + float(k) * 1.3f, 2.3f, -2}, 0.09f);
    s.with(METAL, STEEL, 0, 220).beam({-4.6f, 2.3f, -2}, {-0.7f, 2.3f, -2}, 0.05f);
    // Parallel bars: for each z one rail at 1.3 m and a post under either end, still in the steel
    // of the bar before.
    for (const float z : {0.6f, 1.1f}) s.beam({-4.2f, 1.3f, z}, {-2, 1.3f, z}, 0.05f), s.beam({-4.2f, 0, z}, {-4.2f, 1.3f, z}, 0.05f), s.beam({-2, 0, z}, {-2, 1.3f, z}, 0.05f);
    for (const float x : {1.2f, 3.6f}) {             // benches with weights
        s.with(PLAIN, DARK).box({x - 0.18f, 0.42f, -0.9f}, {x + 0.18f, 0.5f, 0.6f});
        s.with(METAL, CORAL).box({x - 0.05f, 0, -0.7f}, {x + 0.05f, 0.42f, 0.4f}, "y"), s.beam({x - 0.5f, 0, -0.8f}, {x - 0.5f, 1.1f, -0.8f}, 0.06f), s.beam({x + 0.5f, 0, -0.8f}, {x + 0.5f, 1.1f, -0.8f}, 0.06f);
        s.with(METAL, STEEL, 0, 220).beam({x - 0.95f, 1.12f, -0.8f}, {x + 0.95f, 1.12f, -0.8f}, 0.035f);
        // A weight is a tube 0.1 m long and 0.22 m in radius. The bar reaches 0.05 m beyond it on
        // either side.
        for (const float side : {-1.0f, 1.0f}) s.with(PLAIN, DARK).tube({{x + side * 0.8f, 1.12f, -0.8f}, {x + side * 0.9f, 1.12f, -0.8f}}, 0.22f, 10);
    }
    s.sign(NEON + 14, 60).quad({0, 1.2f, -3.3f}, {2.2f, 1.2f, -3.3f}, {2.2f, 2.3f, -3.3f}, {0, 2.3f, -3.3f}, {0, 0}, {1, 1});
}

// Painted on a wall, 2:1, seen from where `yaw` points.
void picture(Shaper& s, int which, Vec3 middle, float yaw, float width, int glow = 14) {
    // Both are half extents, so a width of 7 m gives a height of 3.5 m. At yaw 0 `right` is +x and
    // the picture faces +z; at PI / 2 `right` is -z and it faces +x. The corners below start at
    // the lower left for whoever looks at it.
    const Vec3 right = Vec3{std::cos(yaw), 0, -std::sin(yaw)} * (width / 2), up{0, width / 4, 0};
    s.sign(which, glow).quad(middle - right - up, middle + right - up, middle + right + up, middle - right + up, {0, 0}, {1, 1});
}

// A house of dreams: dark block, high fin, letters for the programme.
void cinema(gltf::Model& kit, const char* node, const char* name, const char* film, Color paint, Color glow) {
    // `node` also names the material of the glowing parts, so the two cinemas, which glow in
    // different colours, don't share one.
    Shaper s(kit, node);
    // Half the width, half the depth and the height of the roof. The main block stops 1.6 m short
    // of the front; that leaves the porch, under the part that juts out from 4 m up.
    const float x = 8, z = 7, top = 8.2f;
    s.with(STUCCO, paint).box({-x, 0, -z}, {x, top, z - 1.6f}, "y");
    // The rectangle has to match the main block, which isn't centred: from -7 to 5.4 it is 12.4 m
    // deep, with its middle at -0.8.
    s.with(STUCCO, CREAM).moulding(rectangle(2 * x, 2 * z - 1.6f, {0, -0.8f}), {{0, top - 0.15f}, {0.05f, top - 0.1f}, {0.05f, top + 0.25f}, {-0.25f, top + 0.25f}, {-0.25f, top}}, true);
    s.with(TERRAZZO, CREAM).box({-x, 0, z - 1.6f}, {-x + 2.2f, 4, z}, "yz"), s.box({x - 2.2f, 0, z - 1.6f}, {x, 4, z}, "yz");
    // Door k spans one whole unit of the texture across, from k to k + 1. The 0.001 left off at
    // each edge keeps rounding from picking up a line of the neighbouring unit.
    for (int k = 0; k < 4; ++k) s.with(SHOP_DOOR, CREAM).quad({-4 + float(k) * 2, 0.02f, z - 1.57f}, {-2 + float(k) * 2, 0.02f, z - 1.57f}, {-2 + float(k) * 2, 2.9f, z - 1.57f}, {-4 + float(k) * 2, 2.9f, z - 1.57f}, {float(k) + 0.001f, 5.001f}, {float(k) + 0.999f, 5.999f});
    s.with(STUCCO, paint).box({-x, 4, z - 1.6f}, {x, top - 1, z - 0.6f}, "z");
    s.with(PLAIN, {0.98f, 0.96f, 0.90f}, 90).box({-6.5f, 3.6f, z - 0.6f}, {6.5f, 5.0f, z - 0.05f}, "z");              // the programme
    // Draws letters as strokes in the plane at.z, in whatever coat is on, so the caller has to
    // choose one first.
    const auto write = [&](const std::string& text, Vec3 at, float high, float wide, float thick) {
        for (const Line& l : fit(block(text, 1), {at.x, at.y}, high, wide))
            for (size_t i = 0; i + 1 < l.size(); ++i) {
                // A stroke is lengthened by 0.3 of its thickness at both ends, so that strokes
                // meeting at an angle leave no notch: 0.06 m for the name, 0.03 m for the film.
                const Vec2 way = unit(l[i + 1] - l[i]), side = right_of(way) * (thick / 2), a = l[i] - way * (thick * 0.3f), b = l[i + 1] + way * (thick * 0.3f);
                s.quad({a.x + side.x, a.y + side.y, at.z}, {a.x - side.x, a.y - side.y, at.z}, {b.x - side.x, b.y - side.y, at.z}, {b.x + side.x, b.y + side.y, at.z});
            }
    };
    s.with(PLAIN, {0.75f, 0.08f, 0.16f});
    write(film, {0, 3.95f, z - 0.03f}, 0.7f, 11.5f, 0.1f);
    // This glow also serves the two strips under and over the programme, which set no coat of
    // their own.
    s.coat(std::string("sgn_") + node, glow, glow, 4);
    write(name, {0, 5.5f, z - 0.5f}, 1.5f, 13, 0.2f);
    for (const float y : {3.5f, 5.08f}) s.box({-6.6f, y, z - 0.6f}, {6.6f, y + 0.09f, z});
    s.with(STUCCO, CREAM).box({-0.9f, top - 1, z - 1.4f}, {0.9f, 11, z - 0.7f}, "y");                                  // the fin
    for (const float side : {-0.5f, 0.5f}) s.coat(std::string("sgn_") + node, glow, glow, 4).box({side - 0.06f, 7.4f, z - 0.7f}, {side + 0.06f, 10.8f, z - 0.62f});
    for (const float y : {2.6f, 6.9f}) s.with(STUCCO, CREAM).moulding({{x, z - 1.6f}, {x, -z}, {-x, -z}, {-x, z - 1.6f}}, {{0, y}, {0.05f, y}, {0.05f, y + 0.22f}, {0, y + 0.22f}}, false);
    // The murals hang 0.02 m before the walls, or they would flicker with them. Being 3.5 m high
    // around 4.85 m, they fill 3.1 to 6.6 m, between the moulding at 2.6 m and the glowing line at
    // 6.75 m.
    picture(s, MURAL + FILM, {x + 0.02f, 4.85f, -1.5f}, PI / 2, 7), picture(s, MURAL + FILM, {-x - 0.02f, 4.85f, -1.5f}, -PI / 2, 7), picture(s, MURAL + DANCE, {0, 4.85f, -z - 0.02f}, PI, 7);
    for (const float side : {-1.0f, 1.0f}) {             // what runs next week, in lit cases round the house
        for (int k = 0; k < 4; ++k) {
            const float at = -5.6f + 2.9f * float(k), out = side * (x + 0.03f);
            // On the side of negative x `out` is the smaller number, on the other the larger; min
            // and max put the low corner first on both. The picture is 2.36 by 1.18 m and so
            // leaves a frame within the case of 2.5 by 1.4 m.
            s.with(METAL, CREAM).box({std::min(out, side * x), 0.7f, at - 1.25f}, {std::max(out, side * x), 2.1f, at + 1.25f}, "y");
            picture(s, MURAL + (k % 2 ? DANCE : FILM), {out + side * 0.01f, 1.4f, at}, side * PI / 2, 2.36f, 70);
        }
        s.coat(std::string("sgn_") + node, glow, glow, 4).box({side * x - 0.04f, 6.75f, -z}, {side * x + 0.04f, 6.85f, z - 1.7f});
    }
    // Glows along the back in the coat set at the end of the loop, so it must come before the next
    // picture(), which puts on another.
    s.box({-x, 6.75f, -z - 0.04f}, {x, 6.85f, -z + 0.04f});
    for (int k = 0; k < 4; ++k) picture(s, MURAL + (k % 2 ? FILM : DANCE), {-4.5f + 3 * float(k), 1.4f, -z - 0.03f}, PI, 2.36f, 70);
    // The corners run so that this faces down: the lit ceiling of the porch, 0.01 m below the
    // glowing strip.
    lit(s).quad({-6, 3.49f, z - 1.4f}, {6, 3.49f, z - 1.4f}, {6, 3.49f, z - 0.2f}, {-6, 3.49f, z - 0.2f});
}

// ---- cafes and shops

void cafe(gltf::Model& kit, const char* node, Color paint, Color canvas, Color tiles, int name, int mural) {
    // One shape for three cafes; they differ in colours, name and mural. The walls stand at z =
    // 1.6 and -2.9, and doors, windows and signs lie 0.02 m or more before them.
    Shaper s(kit, node);
    s.with(STUCCO, paint).box({-4, 0, -2.9f}, {4, 3.9f, 1.6f}, "y");
    // Two units of the texture for this window, 0 to 2, and two others, 3 to 5, for the next, so
    // the pair doesn't look copied.
    s.with(SHOP_WINDOW, CREAM).quad({-3.6f, 0.4f, 1.62f}, {-0.8f, 0.4f, 1.62f}, {-0.8f, 2.8f, 1.62f}, {-3.6f, 2.8f, 1.62f}, {0.001f, 0.001f}, {1.999f, 0.999f});
    s.quad({0.8f, 0.4f, 1.62f}, {3.6f, 0.4f, 1.62f}, {3.6f, 2.8f, 1.62f}, {0.8f, 2.8f, 1.62f}, {3.001f, 0.001f}, {4.999f, 0.999f});
    s.with(SHOP_DOOR, CREAM).quad({-0.7f, 0.02f, 1.62f}, {0.7f, 0.02f, 1.62f}, {0.7f, 2.7f, 1.62f}, {-0.7f, 2.7f, 1.62f}, {8.001f, 0.001f}, {8.999f, 0.999f});
    s.with(CANVAS, canvas).both_sides({-3.9f, 2.5f, 3.1f}, {3.9f, 2.5f, 3.1f}, {3.9f, 3.0f, 1.62f}, {-3.9f, 3.0f, 1.62f});
    for (const float x : {-3.8f, 3.8f}) s.with(METAL, CREAM).beam({x, 0, 3}, {x, 2.5f, 3}, 0.06f);
    s.with(STUCCO, CREAM).moulding(rectangle(8, 4.5f, {0, -0.65f}), {{0, 3.8f}, {0.0f, 4.4f}, {-0.2f, 4.4f}, {-0.2f, 3.9f}}, true);
    s.with(TILES, tiles).moulding({{4, 1.6f}, {4, -2.9f}, {-4, -2.9f}, {-4, 1.6f}}, {{0, 0}, {0.04f, 0}, {0.04f, 0.9f}, {0, 0.9f}}, false);

    // The name glows over the terrace, and at the back, where the street passes.
    s.with(PLAIN, DARK).box({-1.5f, 3.05f, 2.94f}, {1.5f, 3.75f, 3.06f}), s.box({-1.8f, 1.75f, -3.04f}, {1.8f, 3.55f, -2.9f}, "Z");
    s.sign(name, 255, "sgn_cafe").quad({-1.42f, 3.06f, 3.08f}, {1.42f, 3.06f, 3.08f}, {1.42f, 3.74f, 3.08f}, {-1.42f, 3.74f, 3.08f}, {0, 0}, {1, 1});
    // Seen from behind, left and right change places: x runs from high to low, so that the sign
    // faces the street and the name isn't mirrored.
    s.sign(name, 255, "sgn_cafe").quad({1.72f, 1.8f, -3.06f}, {-1.72f, 1.8f, -3.06f}, {-1.72f, 3.5f, -3.06f}, {1.72f, 3.5f, -3.06f}, {0, 0}, {1, 1});
    for (const float side : {-1.0f, 1.0f}) {
        // `side` also picks the picture in the window: unit 11 of the texture at -1, unit 13 at 1.
        s.with(SHOP_WINDOW, CREAM).quad({side * 2.9f + 0.75f, 1.3f, -2.92f}, {side * 2.9f - 0.75f, 1.3f, -2.92f}, {side * 2.9f - 0.75f, 2.8f, -2.92f}, {side * 2.9f + 0.75f, 2.8f, -2.92f}, {12.001f + side, 0.001f}, {12.999f + side, 0.999f});
        picture(s, mural, {side * 4.02f, 2.4f, -0.75f}, side * PI / 2, 3.6f, 60);
    }
}

void shops(gltf::Model& kit) {
    cafe(kit, "ShopCafe", {1, 0.72f, 0.63f}, CORAL, MINT, NEON + 4, MURAL + COFFEE);
    cafe(kit, "ShopCafe1", {0.62f, 0.88f, 0.80f}, {0.98f, 0.80f, 0.36f}, CORAL, NEON + 2, MURAL + DANCE);
    cafe(kit, "ShopCafe2", {1, 0.87f, 0.58f}, {0.24f, 0.60f, 0.72f}, {0.24f, 0.60f, 0.72f}, NEON + 11, MURAL + FISH);

    Shaper infill(kit, "InfillShop");
    infill.with(STUCCO, {0.56f, 0.82f, 0.78f}).box({-4.4f, 0, -3.4f}, {4.4f, 6.9f, 3.4f}, "yY");
    infill.with(STUCCO, CREAM).moulding(rectangle(8.8f, 6.8f), {{0, 6.6f}, {0.1f, 6.8f}, {0.1f, 7.2f}, {-0.2f, 7.2f}, {-0.2f, 6.6f}}, true);
    // The parapet's inner face stands at 4.4 - 0.2 = 4.2 m and the gravel goes on to 4.25 m, so no
    // slit opens along the edge of the roof.
    infill.with(GRAVEL, CREAM).slab(rectangle(8.5f, 6.5f), 6.65f);
    infill.with(STUCCO, CREAM).box({-4.5f, 3.95f, 3.4f}, {4.5f, 4.15f, 3.5f}, "z");
    for (const float x : {-4.4f, 1.75f, 4.05f}) infill.with(TILES, CORAL).box({x, 0, 3.4f}, {x + 0.35f, 3.05f, 3.47f}, "yz");
    infill.with(SHOP_WINDOW, CREAM).quad({-4.1f, 0.5f, 3.43f}, {1.6f, 0.5f, 3.43f}, {1.6f, 2.9f, 3.43f}, {-4.1f, 2.9f, 3.43f}, {0.001f, 0.001f}, {2.999f, 0.999f});
    infill.with(SHOP_DOOR, CREAM).quad({2.1f, 0.02f, 3.43f}, {3.6f, 0.02f, 3.43f}, {3.6f, 2.9f, 3.43f}, {2.1f, 2.9f, 3.43f}, {6.001f, 0.001f}, {6.999f, 0.999f});
    infill.with(TOWN_FAR, {0.56f, 0.82f, 0.78f}).quad({-4.4f, 3.9f, 3.42f}, {4.4f, 3.9f, 3.42f}, {4.4f, 6.6f, 3.42f}, {-4.4f, 6.6f, 3.42f}, {10, 0}, {13, 1});
    infill.sign(NEON + 9, 255, "sgn_infill").quad({-1.4f, 3.1f, 3.48f}, {1.4f, 3.1f, 3.48f}, {1.4f, 3.9f, 3.48f}, {-1.4f, 3.9f, 3.48f}, {0, 0}, {1, 1});
}

// ---- trees

void trees(gltf::Model& kit) {
    constexpr struct { const char* name; PalmKind kind; } PALMS[] = {
        {"TreeCoconut",   {FROND_COCONUT, {0.66f, 0.58f, 0.48f}, 8.0f, 0.165f, 0,   16, 3.2f, 0.42f, 0.90f, 1.20f, -0.3f, 1.2f, 12}},
        {"TreeFanPalm",   {FROND_FAN,     {0.62f, 0.55f, 0.46f}, 7.5f, 0.20f, 0,    20, 1.7f, 0.80f, 0.55f, 1.35f, -0.5f, 0,    13}},
        {"TreeSabal",     {FROND_FAN,     {0.56f, 0.50f, 0.43f}, 5.2f, 0.21f, 0,    18, 1.6f, 0.75f, 0.70f, 1.25f, -0.6f, 0.2f, 14}},
    };
    for (const auto& palm : PALMS) {
        // Near and far form are built from the same `kind`, so height and crown agree; the far one
        // just gets smaller numbers for detail, and no coconuts.
        Shaper s(kit, palm.name), far(kit, std::string(palm.name) + "Lod");
        const char* const leaf = palm.kind.leaf == FROND_FAN ? "fansabal" : "frond";
        palm_trunk(s, palm.kind, 7, 4), palm_crown(s, palm.kind, palm.kind.leaf == FROND_FAN ? 1 : 2, leaf);
        if (palm.kind.leaf == FROND_COCONUT) coconuts(s, palm.kind);
        palm_trunk(far, palm.kind, 3, 1), palm_crown(far, palm.kind, 0, leaf);
    }
    Shaper royal(kit, "TreeRoyalPalm"), royal_far(kit, "TreeRoyalPalmLod");
    royal_palm(royal, 2), royal_palm(royal_far, 0);
    Shaper mahogany(kit, "TreeMahogany"), poinciana(kit, "TreePoinciana"), grape(kit, "TreeSeaGrape");
    broad_tree(mahogany, 8, 3.4f, LEAVES_BROAD, {0.52f, 0.44f, 0.38f}, 1, "leaf_card");
    // Taken while the node is still empty, so that place() then shrinks the whole tree. Taken
    // after flame_tree(), it would leave nothing to shrink.
    const Shaper::Mark small = poinciana.mark();
    flame_tree(poinciana, 2), poinciana.place(small, {}, 0, 0.84f);
    broad_tree(grape, 4.2f, 2.2f, LEAVES_BROAD, {0.62f, 0.55f, 0.47f}, 3, "leaf_card");
    Shaper bougainvillea(kit, "BushBougainvillea"), hibiscus(kit, "BushHibiscus"), tuft(kit, "GrassTuft");
    foliage(bougainvillea, {0, 0.52f, 0}, {0.55f, 0.55f, 0.55f}, 9, BOUGAINVILLEA, 5);
    foliage(hibiscus, {0, 0.52f, 0}, {0.52f, 0.52f, 0.52f}, 9, HIBISCUS, 6);
    for (int k = 0; k < 3; ++k) {
        // Three cards crossing at 0°, 60° and 120°; a fourth at 180° would lie on the first. Each
        // widens from 0.48 m at the ground to about 0.53 m at the tips.
        const float a = float(k) * PI / 3;
        const Vec3 r{std::cos(a) * 0.24f, 0, -std::sin(a) * 0.24f};
        tuft.leaf(GRASS_BLADES, {1, 1, 1, 0.8f}, "leaf_card").quad(r * -1, r, r * 1.1f + Vec3{0, 0.34f, 0}, r * -1.1f + Vec3{0, 0.34f, 0}, {0.01f, 0.01f}, {0.99f, 0.99f});
    }
}

// ---- furniture of parks and promenades

void furniture(gltf::Model& kit) {
    Shaper bench(kit, "BenchPark");
    // Slats 0.08 m deep, set 0.1 m apart, which leaves gaps of 0.02 m. Those of the back, in the
    // same wood, stand 0.12 m apart.
    for (int k = 0; k < 4; ++k) bench.with(WOOD, TEAK).box({-0.85f, 0.43f, -0.14f + float(k) * 0.1f}, {0.85f, 0.47f, -0.06f + float(k) * 0.1f});
    for (int k = 0; k < 3; ++k) bench.box({-0.85f, 0.56f + float(k) * 0.12f, -0.24f}, {0.85f, 0.64f + float(k) * 0.12f, -0.20f}, "y");
    for (const float x : {-0.81f, 0.81f}) {
        bench.with(METAL, DARK).beam({x, 0, 0.25f}, {x, 0.42f, 0.18f}, 0.045f), bench.beam({x, 0, -0.25f}, {x, 0.42f, -0.18f}, 0.045f), bench.beam({x, 0.41f, -0.2f}, {x, 0.41f, 0.24f}, 0.045f);
        bench.beam({x, 0.42f, -0.2f}, {x, 0.9f, -0.25f}, 0.045f), bench.beam({x, 0.42f, 0.2f}, {x, 0.63f, 0.19f}, 0.035f), bench.beam({x, 0.63f, -0.22f}, {x, 0.63f, 0.24f}, 0.045f);
    }

    Shaper rack(kit, "BikeRack");
    for (const float x : {-0.6f, -0.2f, 0.2f, 0.6f}) rack.with(METAL, MINT).tube({{x, 0, -0.17f}, {x, 0.68f, -0.17f}, {x, 0.87f, 0}, {x, 0.68f, 0.17f}, {x, 0, 0.17f}}, 0.025f, 5);
    rack.box({-0.85f, 0, -0.2f}, {0.85f, 0.04f, -0.14f}, "y"), rack.box({-0.85f, 0, 0.14f}, {0.85f, 0.04f, 0.2f}, "y");

    Shaper chair(kit, "PatioChair");
    chair.with(METAL, CREAM).box({-0.22f, 0.43f, -0.22f}, {0.22f, 0.46f, 0.22f}), chair.box({-0.22f, 0.5f, -0.24f}, {0.22f, 0.9f, -0.21f});
    for (const float x : {-0.2f, 0.2f}) for (const float z : {-0.2f, 0.2f}) chair.beam({x, 0, z}, {x, 0.43f, z}, 0.03f);

    Shaper table(kit, "PatioTable");
    table.with(METAL, CREAM).turned({}, {{0.28f, 0}, {0.04f, 0.05f}, {0.035f, 0.74f}, {0.48f, 0.75f}, {0.48f, 0.79f}, {0, 0.8f}}, 12);

    Shaper parasol(kit, "UmbrellaCafe"), beach(kit, "BeachUmbrella");
    for (Shaper* s : {&parasol, &beach}) {
        // The address tells which of the two is being built; colour and size hang on it.
        const float top = s == &parasol ? 2.9f : 2.6f, radius = s == &parasol ? 1.5f : 1.35f;
        s->with(METAL, CREAM).turned({}, {{0.04f, 0}, {0.035f, top - 0.1f}}, 5);
        for (int k = 0; k < 8; ++k) {
            const float u = float(k) * PI / 4, v = u + PI / 4;
            const Vec3 l{std::sin(u) * radius, top - 0.5f, std::cos(u) * radius}, r{std::sin(v) * radius, top - 0.5f, std::cos(v) * radius};
            s->with(PLAIN, k % 2 ? CREAM : s == &parasol ? CORAL : MINT, 0, 40).triangle(l, r, {0, top, 0});
            // The hem hangs 0.14 m from the rim. The last triangle repeats the panel with l and r
            // swapped, so that the canopy is also seen from underneath.
            s->quad(l - Vec3{0, 0.14f, 0}, r - Vec3{0, 0.14f, 0}, r, l), s->open(0.45f).triangle(r, l, {0, top, 0});
        }
    }

    Shaper cart(kit, "HotDogCart");
    cart.with(METAL, {0.95f, 0.32f, 0.30f}, 0, 200).box({-0.7f, 0.35f, -0.4f}, {0.7f, 0.95f, 0.4f});
    cart.with(METAL, STEEL, 0, 230).box({-0.75f, 0.95f, -0.45f}, {0.75f, 1.02f, 0.45f});
    for (const float x : {-0.4f, 0.4f}) cart.with(PLAIN, DARK).tube({{x, 0.22f, -0.48f}, {x, 0.22f, -0.42f}}, 0.22f, 10), cart.tube({{x, 0.22f, 0.42f}, {x, 0.22f, 0.48f}}, 0.22f, 10);
    const auto disc = [&](Vec3 middle, Vec2 half, Color one, Color other) {      // upright; seen from its side of the cart
        constexpr int SIDES = 12;
        // Behind the cart the rim runs the other way round, so that the disc faces outwards there
        // too.
        const float way = middle.z > 0 ? 1.0f : -1.0f;
        const auto rim = [&](int k) { return middle + Vec3{std::cos(float(k) * 2 * PI / SIDES) * half.x * way, std::sin(float(k) * 2 * PI / SIDES) * half.y, 0}; };
        for (int k = 0; k < SIDES; ++k) cart.with(PLAIN, k % 2 ? one : other).triangle(middle, rim(k), rim(k + 1));
    };
    constexpr Color BUN{0.90f, 0.66f, 0.36f}, SAUSAGE{0.70f, 0.20f, 0.12f}, MUSTARD{1, 0.82f, 0.16f};
    for (const float z : {-0.481f, 0.481f})
        for (const float x : {-0.4f, 0.4f}) disc({x, 0.22f, z}, {0.22f, 0.22f}, DARK, CREAM);
    for (const float side : {-1.0f, 1.0f}) {         // what there is to eat, for whoever can't read
        // Cart, bun, sausage and mustard lie at 0.4, 0.403, 0.406 and 0.409 m: 3 mm apart, so that
        // they cover each other in this order without flickering.
        disc({0, 0.68f, side * 0.403f}, {0.46f, 0.17f}, BUN, BUN), disc({0, 0.70f, side * 0.406f}, {0.54f, 0.08f}, SAUSAGE, SAUSAGE);
        for (int k = 0; k < 6; ++k) {
            // A zigzag: each piece ends at the height where the next begins, 0.68 to 0.72, then
            // 0.72 to 0.68. Its corners run the same way on either side of the cart, so it needs
            // both faces to be seen from behind as well.
            const float x = -0.36f + 0.12f * float(k), y = 0.68f + (k % 2 ? 0.04f : 0.0f), next = 0.68f + (k % 2 ? 0.0f : 0.04f);
            cart.with(PLAIN, MUSTARD).both_sides({x, y, side * 0.409f}, {x + 0.12f, next, side * 0.409f}, {x + 0.12f, next + 0.025f, side * 0.409f}, {x, y + 0.025f, side * 0.409f});
        }
    }
    for (const float x : {0.42f, 0.54f}) cart.with(PLAIN, x > 0.5f ? MUSTARD : SAUSAGE, 0, 230).turned({x, 1.02f, 0.25f}, {{0.04f, 0}, {0.04f, 0.14f}, {0.01f, 0.2f}, {0, 0.22f}}, 6);
    cart.with(METAL, STEEL * 0.7f, 0, 230).box({-0.6f, 1.02f, -0.25f}, {0.1f, 1.1f, 0.25f}, "y");
    for (const float x : {-0.65f, 0.65f}) cart.with(METAL, CREAM).beam({x, 1.0f, 0}, {x, 1.5f, 0}, 0.03f);
    cart.with(CANVAS, CORAL).box({-0.8f, 1.48f, -0.5f}, {0.8f, 1.6f, 0.5f});

    Shaper tower(kit, "LifeguardTower");             // a small one: a high chair with a roof
    // The legs lean inwards: at 3.6 m, where the roof begins, they stand at 0.8 of their distance
    // on the ground, 0.6 m instead of 0.75 m from the middle.
    for (const float x : {-0.75f, 0.75f}) for (const float z : {-0.65f, 0.65f}) tower.with(PLAIN, CREAM).beam({x, 0, z}, {x * 0.8f, 3.6f, z * 0.8f}, 0.1f);
    tower.with(WOOD, MINT).box({-0.8f, 1.9f, -0.7f}, {0.8f, 2.0f, 0.7f}), tower.with(WOOD, CORAL).box({-0.45f, 2.0f, -0.55f}, {0.45f, 2.45f, 0.1f}, "y"), tower.box({-0.45f, 2.45f, -0.6f}, {0.45f, 3.1f, -0.5f});
    tower.with(WOOD, CORAL).turned({0, 3.6f, 0}, {{0.76f, 0}, {0, 0.4f}}, 4);
    // Six rungs from 0.3 to 1.7 m, the last 0.2 m below the floor at 1.9 m.
    for (int k = 0; k < 6; ++k) tower.with(PLAIN, CREAM).beam({-0.68f, 0.3f + float(k) * 0.28f, 0.66f}, {0.68f, 0.3f + float(k) * 0.28f, 0.66f}, 0.05f);

    Shaper lamp(kit, "LampPromenade");
    lamp.with(METAL, CREAM).wear("pole_metal").with(METAL, CREAM).turned({}, {{0.12f, 0}, {0.12f, 0.3f}, {0.07f, 0.5f}, {0.05f, 4.2f}, {0.10f, 4.26f}}, 7);
    // The ball's lowest point, 4.48 - 0.22 = 4.26 m, is where the post ends.
    lit(lamp).ball({0, 4.48f, 0}, 0.22f, 9);

    Shaper bin(kit, "BinOrnate");
    bin.with(METAL, MINT).turned({}, {{0.17f, 0}, {0.21f, 0.08f}, {0.22f, 0.62f}, {0.19f, 0.66f}, {0.22f, 0.70f}, {0.16f, 0.82f}, {0, 0.85f}}, 9);

    Shaper bed(kit, "FlowerBedRound"), urn(kit, "PlanterUrn"), board(kit, "CafeSign");
    bed.with(KEYSTONE, CREAM).turned({}, {{1.1f, 0}, {1.1f, 0.22f}, {0.94f, 0.24f}, {0.92f, 0.16f}}, 14), bed.with(GRAVEL, {0.38f, 0.27f, 0.19f}).turned({0, 0.18f, 0}, {{0.94f, 0}, {0, 0.04f}}, 14);
    for (int k = 0; k < 14; ++k) {                   // red in the middle, pink and green around it
        // The inner four are a quarter turn apart, the outer ten a tenth, so both rings close
        // evenly.
        const float away = k < 4 ? 0.26f : 0.66f, turn = float(k) * PI / (k < 4 ? 2 : 5);
        foliage(bed, {std::sin(turn) * away, 0.26f, std::cos(turn) * away}, {0.25f, 0.1f, 0.25f}, 3, k < 4 ? POINCIANA : k % 2 ? BOUGAINVILLEA : HIBISCUS, k + 20);
    }
    urn.with(TERRAZZO, CREAM).turned({}, {{0.2f, 0}, {0.12f, 0.08f}, {0.26f, 0.36f}, {0.32f, 0.48f}, {0.26f, 0.48f}}, 10), foliage(urn, {0, 0.62f, 0}, {0.25f, 0.22f, 0.25f}, 5, BOUGAINVILLEA, 9);
    board.with(METAL, CREAM).turned({}, {{0.08f, 0}, {0.04f, 0.1f}, {0.035f, 2.4f}}, 6), board.with(PLAIN, DARK).box({-0.5f, 1.75f, -0.04f}, {0.5f, 2.3f, 0.04f});
    board.sign(NEON + 4, 255, "sgn_board").quad({-0.48f, 1.78f, 0.045f}, {0.48f, 1.78f, 0.045f}, {0.48f, 2.27f, 0.045f}, {-0.48f, 2.27f, 0.045f}, {0, 0}, {1, 1});
    // The same sign for the back, with x from high to low, so that it reads the right way round
    // from there.
    board.quad({0.48f, 1.78f, -0.045f}, {-0.48f, 1.78f, -0.045f}, {-0.48f, 2.27f, -0.045f}, {0.48f, 2.27f, -0.045f}, {0, 0}, {1, 1});
}

}  // namespace

void city_kit_recipes(OrderBook& book) {
    const std::vector<std::string> from = {"studio/city/kit.h", "studio/city/shaper.cpp", "studio/city/plants.cpp", "studio/city/netting.cpp",
                                           "studio/city/ferris.cpp", "studio/city/lettering.cpp"};
    book.add({"city/city_kit", from, [](Shelf& shelf) {
        gltf::Model kit;
        // One model takes in whatever the builders make, so their node names must differ from each
        // other.
        wheel(kit), fountain(kit), playground(kit), skatepark(kit), tennis(kit), gym(kit);
        cinema(kit, "CinemaStarlite", "STARLITE", "NIGHT OF THE NEON SHARK", {0.42f, 0.20f, 0.50f}, {1, 0.35f, 0.75f});
        cinema(kit, "CinemaBayLights", "BAY LIGHTS", "HIGH TIDE   ROLLER QUEENS", {0.12f, 0.30f, 0.44f}, {0.25f, 0.95f, 1});
        shops(kit), trees(kit), furniture(kit);
        shelf.put("assets/models/t549_citykit.glb", file_of(kit));
    }});

    book.add({"city/ferris", from, [](Shelf& shelf) {
        gltf::Model model;
        // The wheel is built around zero and its node sits at the hub, so turning the node turns
        // the wheel about its axle. The stand doesn't move and reaches up to the same HUB. The
        // cabin is a node of its own, also built around zero, and can be placed apart from the
        // wheel.
        Shaper base(model, "FerrisBase"), turning(model, "FerrisWheelRot", {0, HUB, 0}), cabin(model, "FerrisGondola"), far(model, "FerrisLod");
        ferris_stand(base, HUB), ferris_wheel(turning, {}), ferris_cabin(cabin, {}), ferris_far(far, HUB);
        const Vec3 size = cabin.mesh.box().size;
        // Measured on the finished mesh, so a change to the cabin is caught here, before the model
        // is stored. Its depth isn't limited.
        must(size.x <= 2 && size.y <= 2, "A cabin is %.2f m wide and %.2f m high: it would meet its neighbour or the ground", size.x, size.y);
        shelf.put("assets/models/ferris_t558.glb", file_of(model));
    }});
}
