#include "studio/city/floors.h"

#include "studio/city/cells.h"
#include "studio/city/crossings.h"

#include "platform/json.h"

#include <algorithm>
#include <map>

namespace {

constexpr float REACH = 3;                           // m: borders lie within it
constexpr float BESIDE = 1.5f;                       // m before a kerb that still know the walk behind it, for pixels lie across it
constexpr int LEFT = -728, TOP = -840;               // m: where the cells begin

Vec2 middle_of(int i, int j) { return {float(LEFT + i) + 0.5f, float(TOP + j) + 0.5f}; }
size_t pixel(int i, int j) { return size_t(j) * Cells::WIDTH + size_t(i); }

// Calls for each pixel within a rectangle.
template <class Each> void each_pixel(Vec2 low, Vec2 high, const Each& each) {
    for (int j = std::max(0, int(low.y) - TOP - 1); j < std::min(Cells::HEIGHT, int(high.y) - TOP + 2); ++j)
        for (int i = std::max(0, int(low.x) - LEFT - 1); i < std::min(Cells::WIDTH, int(high.x) - LEFT + 2); ++i) each(middle_of(i, j), pixel(i, j));
}

struct Field {                                       // the least distance to many lines
    std::vector<float> least = std::vector<float>(size_t(Cells::WIDTH) * Cells::HEIGHT, 1e9f);

    // Tells `nearer` of each pixel that this line is nearer to than all before.
    template <class Nearer> void add(Vec2 a, Vec2 b, float reach, const Nearer& nearer) {
        const Vec2 way = b - a, far{reach, reach};
        const float square = std::max(dot(way, way), 1e-6f);
        each_pixel(Vec2{std::min(a.x, b.x), std::min(a.y, b.y)} - far, Vec2{std::max(a.x, b.x), std::max(a.y, b.y)} + far, [&](Vec2 p, size_t k) {
            const float away = length(p - a - way * std::clamp(dot(p - a, way) / square, 0.0f, 1.0f));
            if (away < least[k] && away < reach + 2) least[k] = away, nearer(k);
        });
    }
};

float part_of_a_quarter(Vec2 way) {
    const float turn = std::fmod(std::atan2(way.y, way.x) + 2 * PI, PI / 2) / (PI / 2);
    return turn > 0.996f ? 0 : turn;
}

template <class Each> void round_about(Outline ring, const Each& each) {
    ring.push_back(ring.front());
    for (size_t k = 1; k < ring.size(); ++k) each(ring[k - 1], ring[k]);
}

template <class Take> void each_inside(const Outline& ring, const Take& take) {
    Vec2 low = ring[0], high = ring[0];
    for (const Vec2 p : ring) low = {std::min(low.x, p.x), std::min(low.y, p.y)}, high = {std::max(high.x, p.x), std::max(high.y, p.y)};
    each_pixel(low, high, [&](Vec2 p, size_t k) {
        bool inside = false;
        round_about(ring, [&](Vec2 a, Vec2 b) {
            if ((a.y > p.y) != (b.y > p.y) && p.x < (b.x - a.x) * (p.y - a.y) / (b.y - a.y) + a.x) inside = !inside;
        });
        if (inside) take(k);
    });
}

// One way for all slabs of a block, or they would tear where two meet: that of most of its sides.
float way_of_most(const Outline& sides) {
    constexpr int PARTS = 45;                        // of a quarter turn
    std::map<int, std::pair<float, Vec2>> parts;     // m that run so; the longest piece of them
    round_about(sides, [&](Vec2 a, Vec2 b) {
        auto& [far, longest] = parts[int(std::lround(part_of_a_quarter(b - a) * PARTS)) % PARTS];
        far += length(b - a);
        if (length(b - a) > length(longest)) longest = b - a;
    });
    const auto most = std::max_element(parts.begin(), parts.end(), [](const auto& a, const auto& b) { return a.second.first < b.second.first; });
    return part_of_a_quarter(most->second.second);
}

// ---- streets

struct Lanes { std::vector<float> across, stop; };       // in lanes to the right of the middle; 0: nobody drives there, 1: all stop there

// Tyres leave their marks in the middle of each lane, and most before a stop line.
void drive(Field& middles, Lanes& lanes, const Outline& line, float width, float from, float to, const std::vector<Vec2>& stops) {
    constexpr float BRAKES = 16;                     // m before a stop line
    const float lane = std::clamp(width / 4, 1.7f, 3.4f);
    float gone = 0;
    for (size_t i = 1; i < line.size(); ++i) {
        const Vec2 a = line[i - 1], way = unit(line[i] - a);
        const float far = length(line[i] - a);
        middles.add(a, line[i], width / 2 + 1, [&](size_t k) {
            const Vec2 p = middle_of(int(k % Cells::WIDTH), int(k / Cells::WIDTH));
            const float at = gone + dot(p - a, way), right = dot(p - a, right_of(way));
            lanes.across[k] = right / lane;
            lanes.stop[k] = at > from && at < to ? 0.1f : 0;
            for (const Vec2 stop : stops)
                if (const float before = length(p - stop); lanes.stop[k] > 0 && before < BRAKES) lanes.stop[k] = std::max(lanes.stop[k], 0.1f + 0.35f * (1 - before / BRAKES));
        });
        gone += far;
    }
}

void drive_everywhere(std::vector<float>& ways, Lanes& lanes) {
    Field middles, pieces;                           // the middles run in curves; what is laid along them would tear there
    for (int number = 0; number < int(plan().streets.size()); ++number) {
        const Street& street = plan().streets[size_t(number)];
        const auto reach = [&](int node) { return plan().streets_at[size_t(node)].size() > 2 ? junction_reach(number, node) : -1; };
        std::vector<Vec2> stops;                     // of the lane that leads to them
        for (const Crossing& c : crossings())
            if (c.street == number) stops.push_back(c.middle + c.way * (ZEBRA_DEPTH / 2 + STOP_BACK) - right_of(c.way) * (c.width / 4));
        drive(middles, lanes, in_a_curve(street.line), street.width, reach(street.from), length(street.line) - reach(street.to), stops);
        for (size_t i = 1; i < street.line.size(); ++i) {
            const Vec2 a = street.line[i - 1], b = street.line[i];
            pieces.add(a, b, street.width / 2 + 1, [&](size_t k) { ways[k] = part_of_a_quarter(b - a); });
        }
    }
    const Json& runway = plan_json()["runway"];
    const Vec2 middle = point(runway["p"]), half = forward(runway["h"]) * (runway["len"].get<float>() / 2);
    drive(middles, lanes, {middle - half, middle + half}, runway["w"], 15, 2 * length(half) - 15, {middle - half * 0.7f, middle + half * 0.7f});
}

// Tells of each pixel how much of it is within: the border is softer than a pixel, so that it runs straight between them.
template <class Take> void pour(Field& borders, const Outline& ring, const Take& take) {
    constexpr float SOFT = 1.5f;                     // m to both sides
    std::vector<size_t> near;
    round_about(ring, [&](Vec2 a, Vec2 b) {
        borders.add(a, b, SOFT, [&](size_t k) { near.push_back(k); });
    });
    std::vector<bool> inside(borders.least.size());
    each_inside(ring, [&](size_t k) { inside[k] = true, take(k, std::min(1.0f, 0.5f + borders.least[k] / SOFT / 2)); });
    for (const size_t k : near)
        if (!inside[k] && borders.least[k] < SOFT) take(k, 0.5f - borders.least[k] / SOFT / 2);
}

}  // namespace

Image floors() {
    Field kerbs, rims, joints;
    std::vector<float> ways(kerbs.least.size());
    Lanes lanes{ways, ways};
    drive_everywhere(ways, lanes);

    std::vector<float> alpha = lanes.stop;
    std::vector<bool> street(ways.size()), walk(ways.size());
    for (size_t k = 0; k < ways.size(); ++k) street[k] = cells().flags[k] & Cells::ROAD;
    for (const Json& block : plan_json()["blocks"]) {
        const Outline kerb = outline(block["kerb"]);
        const float way = way_of_most(kerb);
        std::vector<Outline> rings{kerb};
        for (const Json& hole : block.value("holes", Json::array())) rings.push_back(outline(hole));
        each_inside(kerb, [&](size_t k) {
            if (!street[k]) ways[k] = way, walk[k] = true;
        });
        for (const Outline& ring : rings)
            round_about(ring, [&](Vec2 a, Vec2 b) {
                kerbs.add(a, b, REACH, [&](size_t k) {
                    if (kerbs.least[k] < BESIDE && !walk[k]) ways[k] = way;
                });
            });
    }
    for (const Json& area : plan_json()["areas"]) {
        const Outline ring = outline(area["pts"]);
        const float way = way_of_most(ring);
        if (area.value("ground", "") == "tarmac" && area.value("name", "") != "Runway")
            pour(joints, ring, [&](size_t k, float part) {
                if (street[k]) alpha[k] = 0.9f * part, ways[k] = way;
            });
        if (area.value("ground", "") != "paved") continue;
        round_about(ring, [&](Vec2 a, Vec2 b) { rims.add(a, b, REACH, [](size_t) {}); });
        each_inside(ring, [&](size_t k) { alpha[k] = 1; });
    }

    Image picture(Cells::WIDTH, Cells::HEIGHT);
    for (size_t k = 0; k < ways.size(); ++k) {
        const bool driven = street[k] && alpha[k] < 1;
        const float blue = driven ? std::clamp(0.5f + lanes.across[k] / 8, 0.0f, 1.0f) : std::min(rims.least[k] / REACH, 1.0f);
        picture.set(int(k % Cells::WIDTH), int(k / Cells::WIDTH), {ways[k], std::min(kerbs.least[k] / REACH, 1.0f), blue, driven || alpha[k] == 1 ? alpha[k] : 0});
    }
    return picture;
}
