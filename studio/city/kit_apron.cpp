/*
 * Models the gear that stands around parked aircraft, in metres and with the ground at y = 0. Each
 * piece opens a Shaper under its node name and adds shapes to it; a paint set by with() stays in
 * force until the next one, so the order of the calls decides the colours. lid and wheel draw into
 * the Shaper of their caller.
 */
#include "studio/city/kit.h"

namespace {

constexpr Color OLIVE{0.42f, 0.46f, 0.28f}, SAFETY{0.98f, 0.45f, 0.10f}, SIGNAL_YELLOW{0.96f, 0.74f, 0.14f};

// The flat end of something round that lies: `out` is how far it bulges, and which way.
void lid(Shaper& s, Vec3 rim, Vec3 out, float radius, int sides) {
    const Vec3 side = unit(cross(out, UP));
    const auto at = [&](int k) { return rim + side * (std::cos(float(k) * 2 * PI / float(sides)) * radius) + UP * (std::sin(float(k) * 2 * PI / float(sides)) * radius); };
    for (int k = 0; k < sides; ++k) s.triangle(rim + out, at(k + 1), at(k));
}

void wheel(Shaper& s, Vec3 middle, float radius, float wide) {
    const Vec3 half{0, 0, wide / 2};
    s.with(PLAIN, DARK).tube({middle - half, middle + half}, radius, 10);
    for (const float side : {-1.0f, 1.0f}) {
        s.with(PLAIN, DARK), lid(s, middle + half * side, {0, 0, side * 0.01f}, radius, 10);
        // The hub must stand clear of the tyre: with a width of 0.22 its rim lies 0.121 m from the
        // middle, while the tyre's lid bulges to 0.120.
        s.with(METAL, STEEL), lid(s, middle + half * (side * 1.1f), {0, 0, side * 0.04f}, radius * 0.55f, 8);
    }
}

void fuel_trailer(gltf::Model& kit) {
    Shaper s(kit, "FuelTrailer");
    constexpr float HIGH = 1.35f, ROUND = 0.72f;     // m
    s.with(METAL, OLIVE).tube({{-1.6f, HIGH, 0}, {1.6f, HIGH, 0}}, ROUND, 14);
    for (const float end : {-1.0f, 1.0f}) {
        lid(s, {end * 1.6f, HIGH, 0}, {end * 0.2f, 0, 0}, ROUND, 14);
        // The bands are 12 mm wider in radius than the tank, so that the two surfaces do not
        // flicker through each other.
        s.with(METAL, SIGNAL_YELLOW).tube({{end * 0.95f - 0.09f, HIGH, 0}, {end * 0.95f + 0.09f, HIGH, 0}}, ROUND + 0.012f, 14);
        s.with(METAL, OLIVE * 0.8f);
    }
    s.with(METAL, DARK).box({-1.7f, 0.55f, -0.5f}, {1.7f, 0.68f, 0.5f}), s.beam({1.7f, 0.6f, 0}, {2.7f, 0.5f, 0}, 0.09f), s.beam({2.5f, 0, 0}, {2.5f, 0.55f, 0}, 0.07f);
    s.with(METAL, STEEL).turned({0.2f, HIGH + ROUND - 0.03f, 0}, {{0.22f, 0}, {0.22f, 0.12f}, {0, 0.15f}}, 8);
    s.box({-1.6f, 0.75f, 0.5f}, {-0.9f, 1.25f, 0.8f}), s.with(PLAIN, DARK).tube({{-1.0f, 0.8f, 0.8f}, {-0.8f, 0.3f, 0.95f}, {-0.3f, 0.05f, 1.1f}, {0.5f, 0.04f, 1.0f}}, 0.04f, 5);       // its pump and hose
    for (const float x : {-0.75f, 0.3f})
        for (const float z : {-0.68f, 0.68f}) wheel(s, {x, 0.40f, z}, 0.40f, 0.22f);
}

void fuel_drums(gltf::Model& kit) {
    Shaper s(kit, "FuelDrums");
    constexpr Color PAINTS[] = {OLIVE, {0.72f, 0.20f, 0.14f}, OLIVE, SIGNAL_YELLOW, OLIVE};
    constexpr Vec2 AT[] = {{-0.95f, -0.1f}, {-0.32f, 0.08f}, {0.32f, -0.12f}, {0.95f, 0.05f}, {0.65f, 0.62f}};
    // The profile ends at 0.86 in the middle, 2 cm below the rim, which gives the drum its sunken
    // top.
    for (int k = 0; k < 5; ++k)
        s.with(METAL, PAINTS[k]).turned({AT[k].x, 0, AT[k].y}, {{0.29f, 0}, {0.29f, 0.42f}, {0.308f, 0.44f}, {0.29f, 0.46f}, {0.29f, 0.88f}, {0, 0.86f}}, 10);
}

void windsock(gltf::Model& kit) {
    Shaper s(kit, "Windsock");
    s.with(METAL, CREAM).turned({}, {{0.14f, 0}, {0.14f, 0.25f}, {0.06f, 0.3f}, {0.045f, 6.2f}}, 8);
    for (int k = 0; k < 5; ++k) {                    // half full, by the evening's breeze
        // The sag grows with the square of the distance: the free end, n = 5, is 2.62 m out and
        // has dropped 0.875 m, to 5.125.
        const auto at = [](int n) { return Vec3{0.12f + 0.50f * float(n), 6.0f - 0.035f * float(n * n), 0}; };
        // Each ring ends with the radius at which the next begins, from 0.36 at the mast to 0.16
        // at the free end.
        s.with(CANVAS, k % 2 ? CREAM : SAFETY).tube({at(k), at(k + 1)}, 0.36f - 0.04f * float(k), 10, 0.32f - 0.04f * float(k));
    }
}

void cone(gltf::Model& kit) {
    Shaper s(kit, "TrafficCone");
    s.with(PLAIN, SAFETY).box({-0.2f, 0, -0.2f}, {0.2f, 0.04f, 0.2f}, "y"), s.turned({0, 0.04f, 0}, {{0.15f, 0}, {0.095f, 0.26f}}, 10);
    // The three parts share radii where they meet, 0.095 at 0.30 m and 0.065 at 0.44 m, so change
    // them in pairs.
    s.with(PLAIN, CREAM).turned({0, 0.30f, 0}, {{0.095f, 0}, {0.065f, 0.14f}}, 10);
    s.with(PLAIN, SAFETY).turned({0, 0.44f, 0}, {{0.065f, 0}, {0.03f, 0.24f}, {0, 0.25f}}, 10);
}

}  // namespace

void apron_pieces(gltf::Model& kit) {
    for (const auto add : {fuel_trailer, fuel_drums, windsock, cone}) add(kit);
}
