#include "dressing/turf.h"

#include "city/world.h"
#include "core/settings.h"

#include "platform/camera.h"
#include "platform/view.h"

#include <algorithm>

namespace {

constexpr int FAR = 14;                          // m from the camera to the last ones
constexpr float GROWN = 0.40f;                   // of that way: to where they are as high as they get
constexpr float STEP = 0.3f;                     // m that the camera goes before they are looked after again

constexpr uint8_t LAID = 128;                    // one more of World::Flags: no blades

// Paths cut off corners of what is grass only in part.
bool within_a_lawn(const World& world, int x, int z) {
    constexpr uint8_t OTHER = World::F_ROAD | World::F_WATER | World::F_SAND | World::F_BLDG;
    for (const auto& [aside, on] : {std::pair{0, 0}, {1, 0}, {-1, 0}, {0, 1}, {0, -1}}) {
        const uint8_t here = world.flag(float(x + aside) + 0.5f, float(z + on) + 0.5f);
        if (!(here & World::F_GRASS) || (!aside && !on && here & (OTHER | LAID))) return false;
    }
    return true;
}

}  // namespace

Turf::Turf(const World& world) : world(world) {
    name = "Turf";
    shadow = NONE;
    if (const auto blades = Kit::meshes().find("Turf"); blades != Kit::meshes().end()) mesh = blades->second;
}

void Turf::lay_over(World& world, Vec2 middle, float heading, Vec2 size) {
    constexpr float CELL = 0.7f;                 // m from its middle to a corner
    const Vec2 along = xz(C::fwd(heading)), across = right_of(along);
    const float reach = length(size) / 2 + 1;
    for (float x = std::floor(middle.x - reach) + 0.5f; x < middle.x + reach; ++x)
        for (float z = std::floor(middle.y - reach) + 0.5f; z < middle.y + reach; ++z) {
            const Vec2 off = Vec2{x, z} - middle;
            if (std::abs(dot(off, across)) > size.x / 2 + CELL || std::abs(dot(off, along)) > size.y / 2 + CELL || !World::in_bounds(x, z)) continue;
            world.flags[size_t(int(std::floor(z)) - World::OZ) * World::FW + size_t(int(std::floor(x)) - World::OX)] |= LAID;
        }
}

void Turf::step(float) {
    const Camera* const camera = Camera::current();
    if (!camera || !mesh || !view::has_card() || Settings::compat()) return;
    const Vec3 eye = camera->world_place().origin;
    if (length(eye - _seen_from) < STEP) return;
    _seen_from = eye;
    copies.clear();
    const int x0 = int(std::floor(eye.x)), z0 = int(std::floor(eye.z));
    for (int x = x0 - FAR; x <= x0 + FAR; ++x)
        for (int z = z0 - FAR; z <= z0 + FAR; ++z) {
            if (!within_a_lawn(world, x, z)) continue;
            const Vec3 at{float(x) + 0.5f, world.terrain_h(float(x) + 0.5f, float(z) + 0.5f), float(z) + 0.5f};
            const float high = smoothstep(float(FAR), float(FAR) * GROWN, length(at - eye));
            if (high < 0.05f) continue;
            const float turn = float((x * 7 + z * 13) & 3) * PI / 2;             // no two neighbours look alike
            const float wide = 0.55f + 0.45f * high;       // and sparser, the farther they are
            copies.push_back({scaled(basis(Vec3{0, turn, 0}), {wide, high, wide}), at});
        }
    visible = !copies.empty();                   // without copies a mesh would be drawn once
}
