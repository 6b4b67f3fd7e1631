// Footbridges over the canals.
#include "dressing/passes.h"

#include "city/world.h"
#include "core/mats.h"

#include "platform/files.h"
#include "platform/json.h"
#include "platform/print.h"
#include "platform/visual.h"

#include <algorithm>

namespace {

// The drawn slab, its solid and the height written into quay_h all take their upper face from this
// one number.
constexpr float TOP = World::QUAY_TOP + 0.06f;   // m: of the decks

Vec3 ground(Vec2 p) { return {p.x, 0, p.y}; }

// Anything but exactly two numbers gives the origin. With both ends unreadable the length is 0,
// and plans() drops the bridge.
Vec2 point(const Json& from) {
    const auto numbers = value_as<std::vector<float>>(from).value_or(std::vector<float>());
    return numbers.size() == 2 ? Vec2{numbers[0], numbers[1]} : Vec2{};
}

struct Plan { Vec3 middle, way; float w, gap, deck; };       // m: width, between the railings' ends, length

// Reads the file afresh at each call, so apply() and open() work from the same list without
// sharing it. No readable object means an empty list.
std::vector<Plan> plans() {
    std::vector<Plan> all;
    const Json file = files::json("data/qk/bridges.json");
    if (!file.is_object()) return all;
    for (const Json& bridge : file.value("foot", Json::array())) {
        const Vec3 a = ground(point(bridge.value("a", Json()))), b = ground(point(bridge.value("b", Json())));
        const auto number = [&](const char* key, float absent) { return value_as<float>(bridge.value(key, Json())).value_or(absent); };
        // Example: ends 20 m apart and no "gap" give a gap of 14 and a deck of min(20, 17) = 17 m,
        // centred between the ends.
        const float apart = length(b - a), gap = number("gap", apart - 6);
        // The check on the length also guards the division that makes way a unit vector.
        if (apart >= 1) all.push_back({(a + b) * 0.5f, (b - a) / apart, number("w", 3.2f), gap, std::min(apart, gap + 3)});
    }
    return all;
}

}  // namespace

void footbridges::apply(World& world) {
    const auto stone = Mats::pbr("white_stucco", {0.74f, 0.72f, 0.68f}, 0.5f), railing = Mats::pbr("white_stucco", {0.9f, 0.89f, 0.86f}, 0.5f);
    const std::shared_ptr<Mesh> metre = Mesh::box({1, 1, 1});
    const std::vector<Plan> all = plans();
    for (const Plan& bridge : all) {
        const Vec3 middle = bridge.middle, way = bridge.way, side = cross(UP, way);
        const float w = bridge.w, gap = bridge.gap, deck = bridge.deck;
        const auto box = [&](Vec3 size, Vec3 at, const std::shared_ptr<Material>& material) {
            // Ends 5 m apart give a gap of -1: the railings would be -0.6 m long and are left out,
            // while the deck of 2 m stays.
            if (size.z <= 0) return;             // the banks are too near for that piece
            Visual* const visual = world.add<Visual>("Footbridge");
            visual->mesh = metre;                // one for all, so that they are drawn together
            visual->material = material;
            // The unit cube gets its size from the scaled axes. The solid below gets the size
            // itself, so its axes must stay unscaled.
            visual->set_local({{side * size.x, UP * size.y, way * size.z}, at});
            world._stand("Footbridge", Solid::box(size), {{side, UP, way}, at});
        };
        box({w, 0.3f, deck}, middle + UP * (TOP - 0.15f), stone);
        for (const float s : {-1.0f, 1.0f}) {
            box({0.14f, 1, gap + 0.4f}, middle + side * (s * (w / 2 - 0.07f)) + UP * (TOP + 0.5f), railing);
            // Posts stand a quarter of the deck's length to either side of the middle. They are 4
            // m high and end at TOP - 0.3, the underside of the slab.
            for (const float part : {-0.25f, 0.25f})
                box({0.5f, 4, 0.5f}, middle + way * (deck * part) + side * (s * (w / 2 - 0.35f)) + UP * (TOP - 2.3f), stone);
        }
    }
    open(world);
    if (!all.empty()) say("footbridges %d", int(all.size()));
}

// Their decks are ground that people know of, also where the bridges themselves came from a file.
void footbridges::open(World& world) {
    for (const Plan& bridge : plans()) open_to_walkers(world, bridge.middle - bridge.way * (bridge.deck / 2), bridge.way, bridge.deck, bridge.w, TOP);
}

// Here from is the middle of the near edge. Samples lie half a metre apart on cells of one metre,
// and stay 0.2 m inside both long sides.
void footbridges::open_to_walkers(World& world, Vec3 from, Vec3 way, float far, float wide, float top) {
    const Vec3 side = cross(UP, way);
    for (float along = 0; along <= far; along += 0.5f)
        for (float across = 0.2f - wide / 2; across <= wide / 2 - 0.2f; across += 0.5f) {
            const Vec3 p = from + way * along + side * across;
            const int i = int(std::floor(p.x)) - World::OX, j = int(std::floor(p.z)) - World::OZ;
            if (i < 0 || j < 0 || i >= World::FW || j >= World::FH) continue;
            const int cell = j * World::FW + i;
            // Several samples fall into one cell, and decks may overlap: the highest top wins, so
            // a second call with the same deck changes nothing.
            float& height = world.quay_h.try_emplace(cell, top).first->second;
            height = std::max(height, top);
            uint8_t& flag = world.flags[size_t(cell)];
            flag = uint8_t((flag & ~(World::F_WATER | World::F_BLDG)) | World::F_WALK | World::F_PAVED);
        }
}
