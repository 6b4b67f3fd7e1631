#include "studio/city/contract.h"

#include "studio/studio.h"

#include <algorithm>

// The game knows some places of the city by heart: it sets up squares, and begins on one of them.
// That the plan has them the plan's own rules say; here is what else has to stand there, or must not.

namespace {

constexpr Vec2 SQUARES[] = {{-130.8f, -581}, {-128, -592}, {-128, -604}, {30.7f, 710.3f}, {28.6f, 722}, {32, 732}, {22, 726}, {-307.7f, -687.4f}, {-380.1f, -94.3f}};

std::vector<Vec2> solid_things(const CityFiles& city) {
    std::vector<Vec2> all;
    for (const Json& prop : city.layout["props"]) all.push_back(point(prop["p"]));
    for (const char* list : {"trees", "props", "landmarks", "shops"})
        for (const Json& it : city.placements[list]) all.push_back(point(it["xz"]));
    return all;
}

// Open ground that nothing stands on becomes a car park, wherever the game looks for room in steps of 24 m.
void keep_squares(const CityFiles& city) {
    Each squares("Squares stay squares: something stands within 9 m of every place where the game looks for room");
    for (int x = -708; x < 708; x += 24)
        for (int z = -820; z < 820; z += 24) {
            const Vec2 p{float(x), float(z)};
            if (std::none_of(std::begin(SQUARES), std::end(SQUARES), [&](Vec2 s) { return length(s - p) < 30; })) continue;
            bool free = true;
            for (int k = 0; k < 25; ++k) {
                const uint8_t cell = city.cells.at(p + Vec2{float(k % 5 - 2), float(k / 5 - 2)} * 5);
                free = free && (cell & Cells::WALK) && !(cell & (Cells::ROAD | Cells::SAND));
            }
            if (free) squares.is(std::any_of(city.layout["props"].begin(), city.layout["props"].end(), [&](const Json& prop) { return length(point(prop["p"]) - p) < 9; }), p);
        }
    squares.is(true, Vec2{});
}

// Helicopters land on the hotel's roof, and a glider starts behind them to the east.
void keep_hotel_roof(const CityFiles& city) {
    constexpr float AROUND = 4, BEHIND = 9;          // m
    const Vec2 pad = point(city.layout["helipad"]);
    const float deck = city.layout["hotel_top"];
    for (const Json& lot : city.layout["lots"]) {
        const Vec2 middle = point(lot["c"]), front = forward(lot["a"]), side = left_of(front);
        if (lot["h"] != deck || length(middle - pad) > 20) continue;
        Each free("The hotel's roof is free around the helipad, and behind it to the east");
        for (const Json& b : city.blocks[lot["model"].get<std::string>()]) {
            const float x = b[0], z = b[1], width = b[2], depth = b[3];
            const Vec2 at = middle + side * x + front * z, half{std::abs(side.x * width + front.x * depth) / 2, std::abs(side.y * width + front.y * depth) / 2};
            const bool over_deck = b[5] > deck + 0.2f;
            free.is(!over_deck || at.x + half.x < pad.x - AROUND || at.y + half.y < pad.y - AROUND || at.y - half.y > pad.y + BEHIND, at);
        }
        return;
    }
    must(false, "No hotel stands under the helipad");
}

// Those that hang on a street lamp go out when it falls.
void keep_lights(const CityFiles& city) {
    Each lights("Lights have a place, a colour and a reach"), lamps("Lights that a thing carries hang over the foot of a lamp");
    const Json& props = city.layout["props"];
    for (const CityFiles::Lamp& l : city.lights) {
        const Vec2 at = xz(l.at);
        lights.is(l.at.y > 0 && l.at.y < 120 && l.color.x + l.color.y + l.color.z > 0.2f && l.energy > 0 && l.reach > 5, at);
        if (l.prop < 0) continue;
        const bool there = size_t(l.prop) < props.size();
        lamps.is(there && (props[size_t(l.prop)]["kind"] == "StreetLamp" || props[size_t(l.prop)]["kind"] == "PathLamp") && length(point(props[size_t(l.prop)]["p"]) - at) < 3, at);
    }
}

}  // namespace

void keep_known_places(const CityFiles& city) {
    keep_squares(city), keep_lights(city), keep_hotel_roof(city);

    const Vec2 start = point(city.layout["start_pos"]);
    Each no_park("No park lies within 25 m of the start"), before_wall("Nothing stands before the Bayfront wall");
    for (int k = 0; k < 24; ++k)
        for (const float far : {6.0f, 12.0f, 18.0f, 24.0f}) {
            const Vec2 p = start + forward(float(k) * PI / 12) * far;
            no_park.is(!(city.cells.at(p) & Cells::GRASS), p);
        }
    for (const Vec2 p : solid_things(city)) before_wall.is(p.x < 234 || p.x > 248 || p.y < 614 || p.y > 646, p);
    Each gates("Signs over a street stand with their legs beside it");
    for (const Json& it : city.layout["structures"]) {
        if (it["kind"] != "gate_sign") continue;
        const Vec2 at = point(it["xz"]), leg = right_of(forward(it["yaw"])) * (it["size"][0].get<float>() / 2);
        gates.is(city.cells.road(at) && !city.cells.road(at + leg) && !city.cells.road(at - leg), it["name"].get<std::string>());
    }
}
