/*
 * Paints the plan of the city into one picture, layer upon layer, and stores it as a PNG. Chart
 * fills outlines by scanning rows and blends them over what is there; lines and dots are turned
 * into outlines first. The draw functions take their shapes from the plan and run from the ground
 * up to rails and trees, so their order decides what covers what.
 */
#include "studio/city/paint.h"
#include "studio/city/plan.h"
#include "studio/city/recipes.h"

#include "platform/json.h"

#include <algorithm>

// The city from above, for the small map and the large one: a pixel a metre, no names, the sea left clear.

namespace {

constexpr int WIDTH = 1456, HEIGHT = 1680, FINE = 4;             // rows within a pixel
// City coordinates from -728 to 728 and from -840 to 840 fall into the picture, with the origin at
// pixel (728, 840).
constexpr Vec2 CORNER{-728, -840};

class Chart {
public:
    Image image{WIDTH, HEIGHT};

    // A ring within a ring is a hole. Edges are smooth: each pixel takes its share of the colour.
    void fill(const std::vector<Outline>& rings, Color c) {
        // Only the rows between the lowest and the highest point are scanned. Without points `low`
        // stays above `high` and nothing is drawn.
        float low = 1e9f, high = -1e9f;
        for (const Outline& ring : rings)
            for (const Vec2 p : ring) low = std::min(low, p.y - CORNER.y), high = std::max(high, p.y - CORNER.y);
        std::vector<float> covered(WIDTH);
        for (int j = std::max(0, int(low)); j < std::min(HEIGHT, int(high) + 1); ++j) {
            std::fill(covered.begin(), covered.end(), 0);
            for (int k = 0; k < FINE; ++k) _cover(rings, float(j) + (float(k) + 0.5f) / FINE, covered);
            for (int i = 0; i < WIDTH; ++i)
                if (covered[i] > 0) _mix(i, j, c, covered[i] * c.a);
        }
    }
    void stroke(const Outline& line, float width, Color c) {
        for (size_t i = 1; i < line.size(); ++i) {
            // Every piece of the line is a rectangle of its own, lengthened at both ends by 0.3 of
            // half its width to close the bends: 2.1 m for a street 14 m wide.
            const Vec2 way = unit(line[i] - line[i - 1]) * (width / 2), side = right_of(way), a = line[i - 1] - way * 0.3f, b = line[i] + way * 0.3f;
            fill({{a + side, a - side, b - side, b + side}}, c);
        }
    }
    void dot(Vec2 at, float radius, Color c) {
        Outline ring;
        for (int k = 0; k < 10; ++k) ring.push_back(at + forward(float(k) * PI / 5) * radius);
        fill({ring}, c);
    }

private:
    void _cover(const std::vector<Outline>& rings, float row, std::vector<float>& covered) {
        std::vector<float> cuts;
        for (const Outline& ring : rings)
            for (size_t i = 0; i < ring.size(); ++i) {
                const Vec2 a = ring[i] - CORNER, b = ring[(i + 1) % ring.size()] - CORNER;
                // The half-open comparison counts a corner that lies on the row once, so that cuts
                // come in pairs. Level edges never pass it, which keeps the division from meeting
                // zero.
                if ((a.y <= row) != (b.y <= row)) cuts.push_back(a.x + (row - a.y) / (b.y - a.y) * (b.x - a.x));
            }
        std::sort(cuts.begin(), cuts.end());
        // Pairs of sorted cuts enclose the inside. A hole adds two cuts between the outer ones and
        // so splits the span in two.
        for (size_t k = 0; k + 1 < cuts.size(); k += 2) {
            const float from = std::clamp(cuts[k], 0.0f, float(WIDTH)), to = std::clamp(cuts[k + 1], 0.0f, float(WIDTH));
            // A span from 10.25 to 12.5 gives 0.75 to pixel 10, 1 to pixel 11 and 0.5 to pixel 12,
            // each divided by FINE.
            for (int i = int(from); i < std::min(WIDTH, int(to) + 1); ++i)
                covered[i] += std::max(0.0f, std::min(to, float(i + 1)) - std::max(from, float(i))) / FINE;
        }
    }
    void _mix(int i, int j, Color c, float part) {
        const Color was = image.at(i, j);
        // On a clear pixel, part 0.25 gives alpha 0.25 and a weight of 1, so the colour is taken
        // whole and not mixed with what a clear pixel holds. On an opaque one the weight is 0.25.
        const float alpha = was.a + (1 - was.a) * part;
        Color now = lerp(was, c, part / std::max(alpha, 1e-3f));
        now.a = alpha;
        image.set(i, j, now);
    }
};

Outline corners(const Lot& lot, float in = 0) {
    const float x = lot.width / 2 - in, z = lot.depth / 2 - in;
    return {lot.at({-x, -z}), lot.at({x, -z}), lot.at({x, z}), lot.at({-x, z})};
}

// Dusk: the land lies dark, the streets shine, so that signs, names and the gold line stand out by day and by night.
const Color STREET = html("#a394d6"), KERB = html("#6d5aa0"), PAVING = html("#3b2560"), LAWN = html("#2c5a5c"), SAND = html("#c98f7c"),
            LANE = html("#c3b7ec"), SHADE{0.08f, 0.03f, 0.16f, 0.45f}, DUSK = html("#37205c");

void draw_ground(Chart& map, const Json& plan) {
    // The land is laid down in the colour of streets and the blocks cover it, so the street colour
    // remains between them.
    for (const Json& land : plan["land"]) map.fill({outline(land["pts"])}, land.value("bridge", false) ? KERB : STREET);
    for (const Json& beach : plan["beaches"]) map.fill({outline(beach["pts"])}, SAND);
    for (const Json& block : plan["blocks"]) {
        std::vector<Outline> rings{outline(block["kerb"])};
        if (block.contains("holes")) for (const Json& hole : block["holes"]) rings.push_back(outline(hole));
        map.fill(rings, PAVING);
        if (block.contains("lawns")) for (const Json& lawn : block["lawns"]) map.fill({outline(lawn)}, LAWN);
    }
    for (const Json& path : plan["paths"]) map.stroke(outline(path["pts"]), path["w"], html("#7a6299"));
    for (const Json& area : plan["areas"]) {
        const std::string ground = area["ground"];
        map.fill({outline(area["pts"])}, html(ground == "lawn" ? "#2c5a5c" : ground == "tarmac" ? "#584a80" : ground == "water" ? "#388cc7" : ground == "rocks" ? "#57426f" : ground == "built" ? "#50397a" : "#4a3170"));
    }
}

void draw_streets(Chart& map) {
    for (const Street& street : plan().streets) map.stroke(street.line, street.width, STREET);
    // A second loop, because a crossing street would otherwise paint over the lanes. They stop 9 m
    // short of both ends, and streets of up to 24 m go without.
    for (const Street& street : plan().streets)
        if (length(street.line) > 24) map.stroke(part_of(street.line, 9, length(street.line) - 9), street.width >= 14 ? 0.9f : 0.6f, street.width >= 14 ? LANE : html("#b3a6e2"));
    const Json& runway = plan_json()["runway"];
    const Vec2 middle = point(runway["p"]), way = forward(runway["h"]);
    for (float s = -150; s < 150; s += 27) map.stroke({middle + way * s, middle + way * (s + 16)}, 1.6f, {1, 1, 1});
}

void draw_houses(Chart& map) {
    // The shadows of all houses come first, so that none falls on a neighbour's roof. Above 30 m
    // they grow no further, which limits the shift to 3.15 by 2.52 m.
    for (const Lot& lot : plan().lots) {
        if (!lot.built()) continue;
        Outline shade = corners(lot);
        for (Vec2& p : shade) p += Vec2{0.30f, 0.24f} * std::min(lot.height, 30.0f) * 0.35f;
        map.fill({shade}, SHADE);
    }
    for (const Lot& lot : plan().lots) {
        if (!lot.built()) continue;
        map.fill({corners(lot)}, lerp(DUSK, lot.wall, 0.12f));
        map.fill({corners(lot, 0.8f)}, lerp(DUSK, lot.wall, 0.34f));
        // The pale patch keeps 40 % of the shorter side: on a lot of 20 by 30 m it measures 8 by
        // 18 m.
        if (lot.height > 20) map.fill({corners(lot, std::min(lot.width, lot.depth) * 0.3f)}, {1, 0.8f, 1, 0.16f});
    }
}

void draw_the_rest(Chart& map, const Json& plan) {
    map.stroke(outline(plan["skyrail"]["line"]), 4, html("#ff7ac0"));
    for (const Json& bridge : plan["footbridges"]) map.stroke({point(bridge["a"]), point(bridge["b"])}, 3.2f, html("#a394d6"));
    for (const Json& tree : plan["trees"]) map.dot(point(tree["xz"]), 2, html("#3f7a70"));
    for (const Json& mark : plan["landmarks"])
        if (mark["kind"] == "ferris") map.stroke({point(mark["xz"]) - Vec2{10, 0}, point(mark["xz"]) + Vec2{10, 0}}, 5, html("#ff4fa3"));
}

}  // namespace

void map_recipes(OrderBook& book) {
    book.add({"city/map", {"studio/city/plan/plan.json", "studio/city/plan.cpp"}, [](Shelf& shelf) {
        Chart map;
        draw_ground(map, plan_json()), draw_streets(map), draw_houses(map), draw_the_rest(map, plan_json());
        put(shelf, "data/qk/map.png", map.image);
    }});
}
