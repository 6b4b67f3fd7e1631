/*
 * Answers questions about a place from two grids, flags by 1 m cells and heights by samples 2 m
 * apart, together with the lists of ramps and lots. ground_base puts ramps, paving and quays on
 * top of terrain_h, and free_ground uses it for the height of the place it finds. Sea and sight
 * are sampled through the flags at a limited number of points, so their answers are approximate.
 */
#include "city/kerbs.h"
#include "city/world.h"

#include <algorithm>

// What lies at a place: cells, heights, ramps, districts.

uint8_t World::flag(float x, float z) const {
    // Rounded down before the origin is taken off: x = -727.5 lies in cell 0, while cutting
    // towards zero would give 1.
    const int i = int(std::floor(x)) - OX, j = int(std::floor(z)) - OZ;
    return i < 0 || j < 0 || i >= FW || j >= FH || flags.empty() ? uint8_t(F_WATER) : flags[size_t(j) * FW + i];
}

bool World::in_bounds(float x, float z) { return x > OX + 2 && x < OX + FW - 2 && z > OZ + 2 && z < OZ + FH - 2; }

float World::terrain_h(float x, float z) const {
    if (heights.empty()) return 0;
    constexpr int W = FW / 2, H = FH / 2;
    const float u = std::clamp((x - OX) / 2, 0.0f, float(W - 1)), v = std::clamp((z - OZ) / 2, 0.0f, float(H - 1));
    // Stops one short of the last sample, as its neighbours at i + 1 and j + 1 are read too. At
    // the far edge u = 727 gives i = 726 and a fraction of 1.
    const int i = std::min(int(u), W - 2), j = std::min(int(v), H - 2);
    const float* const at = &heights[size_t(j) * W + i];
    return std::lerp(std::lerp(at[0], at[1], u - float(i)), std::lerp(at[W], at[W + 1], u - float(i)), v - float(j));
}

float World::ground_base(float x, float z) const {
    float ramp = 0;
    for (const Layout::Ramp& r : ramps) {    // the highest, where two overlap
        const Vec2 from = Vec2{x, z} - r.p;
        const float along = dot(from, r.d), across = r.d.x * from.y - r.d.y * from.x;
        if (std::abs(along) <= r.len / 2 && std::abs(across) <= r.wid / 2) ramp = std::max(ramp, r.h * ramp_curve(along / r.len + 0.5f));
    }
    // The higher of ramp and paving, not their sum, so a ramp is not lifted by the pavement under
    // it.
    const float ground = terrain_h(x, z) + std::max(ramp, paving_height(x, z));
    const auto quay = quay_h.find((int(std::floor(z)) - OZ) * FW + int(std::floor(x)) - OX);
    // A quay can only raise the ground, never lower it.
    return quay == quay_h.end() ? ground : std::max(ground, quay->second);
}

float World::ramp_curve(float u) {
    u = std::clamp(u, 0.0f, 1.0f);
    // Steeper towards the top: 0 at the foot, about 0.36 halfway, 1 at the end.
    return 0.45f * u + 0.55f * u * u;
}

// The first in the list wins where ramps overlap, while ground_base takes the highest. pad widens
// the outline on all sides, and u stays within 0 to 1 even there.
World::OnRamp World::ramp_at(float x, float z, float pad) const {
    for (int i = 0; i < int(ramps.size()); ++i) {
        const Layout::Ramp& r = ramps[i];
        const Vec2 from = Vec2{x, z} - r.p;
        const float along = dot(from, r.d), across = r.d.x * from.y - r.d.y * from.x;
        if (std::abs(along) <= r.len / 2 + pad && std::abs(across) <= r.wid / 2 + pad)
            return {i, std::clamp(along / r.len + 0.5f, 0.0f, 1.0f), r.d, r.h, r.len};
    }
    return {};
}

bool World::in_ramp_lane(float x, float z, float pad) const {
    constexpr float RUN_UP = 30, LANDING = 2;    // m
    return std::any_of(ramps.begin(), ramps.end(), [&](const Layout::Ramp& r) {
        const Vec2 from = Vec2{x, z} - r.p;
        const float along = dot(from, r.d), across = r.d.x * from.y - r.d.y * from.x;
        // pad counts only sideways. For a ramp 10 m long the lane runs from 35 m before its middle
        // to 7 m behind it.
        return std::abs(across) <= r.wid / 2 + pad && along >= -r.len / 2 - RUN_UP && along <= r.len / 2 + LANDING;
    });
}

float World::sea_dist(float x, float z) const {
    if (is_water(x, z)) return 0;
    // From the nearest ring outwards, so the answer is a ring's radius and not the true distance:
    // water first met between 12 and 20 m gives 20. 150 means that no sample was wet.
    for (const float far : {6.0f, 12.0f, 20.0f, 32.0f, 50.0f, 75.0f, 110.0f})
        for (int k = 0; k < 12; ++k) {
            const float angle = float(k) * PI / 6;
            if (is_water(x + far * std::cos(angle), z + far * std::sin(angle))) return far;
        }
    return 150;
}

// Our houses stand on the ground itself, so no footprint is lifted.
float World::lift_at(float, float) const { return 0; }

Vec3 World::free_ground(Vec3 point, float radius, bool roads) const {
    for (float r = 0; r <= radius; r += 0.5f) {
        // About 1 m between samples on every ring, and a single one at the point itself for r = 0.
        const int samples = std::max(1, int(6 * r));
        for (int k = 0; k < samples; ++k) {
            const float angle = 2 * PI * float(k) / float(samples);
            const float x = point.x + r * std::cos(angle), z = point.z + r * std::sin(angle);
            if (is_walkable(x, z) && (roads || !is_road(x, z))) return {x, ground_base(x, z), z};
        }
    }
    // Nothing found: the point comes back at ground height, though it may not be walkable.
    return {point.x, ground_base(point.x, point.z), point.z};
}

std::string World::district_at(float x, float z) const {
    const auto distance = [&](const Layout::Lot& lot) { return dot(lot.c - Vec2{x, z}, lot.c - Vec2{x, z}); };
    const auto nearest = std::min_element(L.lots.begin(), L.lots.end(),
                                          [&](const Layout::Lot& a, const Layout::Lot& b) { return distance(a) < distance(b); });
    return nearest == L.lots.end() ? "" : nearest->dist;
}

bool World::is_terrain(const Body* body, const Shape* shape) { return body && shape && shape->solid.form == Solid::HEIGHTS; }

bool World::hides(Vec3 eye, Vec3 at) const { return !los(xz(eye), xz(at)) && physics::ray(eye, at, C::L_WORLD); }

bool World::los(Vec2 a, Vec2 b) const {
    const float far = length(b - a);
    // Written this way round so that a distance that is not a number fails as well.
    if (!(far <= 1500)) return false;
    // Steps stay under 3 m, and both ends are tested, so a point in a house's cell sees nothing.
    const int steps = std::clamp(int(far / 1.5f), 1, 1000);
    for (int i = 0; i <= steps; ++i) {
        const Vec2 at = lerp(a, b, float(i) / float(steps));
        if (in_block(at.x, at.y)) return false;
    }
    return true;
}
