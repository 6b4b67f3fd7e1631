#include "studio/city/floors.h"

#include "studio/city/cells.h"

#include "platform/json.h"

#include <algorithm>

namespace {

constexpr float REACH = 3;                           // m: borders lie within it
constexpr float FOLLOWED = 45;                       // m up to which stones follow a kerb
constexpr float STRAIGHT = 8;                        // m of a kerb that stones can follow; the arcs of corners they don't
constexpr int LEFT = -728, TOP = -840;               // m: where the cells begin

struct Field {                                       // the least distance to many lines
    std::vector<float> least = std::vector<float>(size_t(Cells::WIDTH) * Cells::HEIGHT, 1e9f);

    // Tells `nearer` of each pixel that this line is nearer to than all before.
    template <class Nearer> void add(Vec2 a, Vec2 b, float reach, const Nearer& nearer) {
        const Vec2 way = b - a;
        const float square = std::max(dot(way, way), 1e-6f);
        const auto from = [&](float p, float q, int first) { return std::max(0, int(std::min(p, q) - reach) - first - 1); };
        const auto to = [&](float p, float q, int first, int most) { return std::min(most - 1, int(std::max(p, q) + reach) - first + 1); };
        for (int j = from(a.y, b.y, TOP); j <= to(a.y, b.y, TOP, Cells::HEIGHT); ++j)
            for (int i = from(a.x, b.x, LEFT); i <= to(a.x, b.x, LEFT, Cells::WIDTH); ++i) {
                const Vec2 p{float(LEFT + i) + 0.5f, float(TOP + j) + 0.5f};
                const float away = length(p - a - way * std::clamp(dot(p - a, way) / square, 0.0f, 1.0f));
                const size_t k = size_t(j) * Cells::WIDTH + size_t(i);
                if (away < least[k]) least[k] = away, nearer(k);
            }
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

}  // namespace

Image floors() {
    Field kerbs, followed, rims;
    std::vector<float> ways(kerbs.least.size());
    std::vector<bool> square(kerbs.least.size());
    for (const Json& block : plan_json()["blocks"]) {
        std::vector<Outline> rings{outline(block["kerb"])};
        for (const Json& hole : block.value("holes", Json::array())) rings.push_back(outline(hole));
        for (const Outline& ring : rings)
            round_about(ring, [&](Vec2 a, Vec2 b) {
                kerbs.add(a, b, REACH, [](size_t) {});
                if (length(b - a) >= STRAIGHT) followed.add(a, b, FOLLOWED, [&](size_t k) { ways[k] = part_of_a_quarter(b - a); });
            });
    }
    for (const Json& area : plan_json()["areas"]) {
        if (area.value("ground", "") != "paved") continue;
        const Outline ring = outline(area["pts"]);
        Vec2 longest, low = ring[0], high = ring[0];
        round_about(ring, [&](Vec2 a, Vec2 b) {
            rims.add(a, b, REACH, [](size_t) {});
            if (length(b - a) > length(longest)) longest = b - a;
            low = {std::min(low.x, a.x), std::min(low.y, a.y)}, high = {std::max(high.x, a.x), std::max(high.y, a.y)};
        });
        for (int j = std::max(0, int(low.y) - TOP - 1); j < std::min(Cells::HEIGHT, int(high.y) - TOP + 1); ++j)
            for (int i = std::max(0, int(low.x) - LEFT - 1); i < std::min(Cells::WIDTH, int(high.x) - LEFT + 1); ++i) {
                const Vec2 p{float(LEFT + i) + 0.5f, float(TOP + j) + 0.5f};
                bool inside = false;
                round_about(ring, [&](Vec2 a, Vec2 b) {
                    if ((a.y > p.y) != (b.y > p.y) && p.x < (b.x - a.x) * (p.y - a.y) / (b.y - a.y) + a.x) inside = !inside;
                });
                const size_t k = size_t(j) * Cells::WIDTH + size_t(i);
                if (inside) square[k] = true, ways[k] = part_of_a_quarter(longest);
            }
    }
    Image picture(Cells::WIDTH, Cells::HEIGHT);
    for (int j = 0; j < Cells::HEIGHT; ++j)
        for (int i = 0; i < Cells::WIDTH; ++i) {
            const size_t k = size_t(j) * Cells::WIDTH + size_t(i);
            picture.set(i, j, {ways[k], std::min(kerbs.least[k] / REACH, 1.0f), std::min(rims.least[k] / REACH, 1.0f), square[k] ? 1.0f : 0.0f});
        }
    return picture;
}
