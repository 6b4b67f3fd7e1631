/*
 * Reads the city's plan and offers the geometry that works on its lines. The JSON is loaded on
 * first use and kept, and `plan` builds streets, lots and districts from it once, so references to
 * either stay valid. Lines are lists of points measured in metres, and most helpers walk them
 * piece by piece. The json_of functions turn results back into JSON.
 */
#include "studio/city/plan.h"

#include "platform/geometry.h"
#include "platform/json.h"
#include "platform/print.h"

#include <algorithm>

Color color(const std::string& html) {
    const unsigned long v = std::stoul(html.substr(1), nullptr, 16);
    return {float(v >> 16 & 255) / 255, float(v >> 8 & 255) / 255, float(v & 255) / 255};
}

float length(const Outline& line) {
    float sum = 0;
    for (size_t i = 1; i < line.size(); ++i) sum += length(line[i] - line[i - 1]);
    return sum;
}

// Uses up the pieces one by one: on pieces of 3 and 5 m, 4 m leaves 1 m for the second, a fifth of
// it. The last piece takes all that remains. A single point answers with a fixed direction; an
// empty line is not allowed.
Station along(const Outline& line, float metres) {
    for (size_t i = 1; i < line.size(); ++i) {
        const float step = length(line[i] - line[i - 1]);
        if (metres <= step || i + 1 == line.size())
            return {lerp(line[i - 1], line[i], step > 0 ? metres / step : 0), unit(line[i] - line[i - 1])};
        metres -= step;
    }
    return {line.front(), {0, 1}};
}

Outline part_of(const Outline& line, float from, float to) {
    Outline part{along(line, from).at};
    float done = 0;
    for (size_t i = 1; i < line.size(); ++i) {
        done += length(line[i] - line[i - 1]);
        // Corners within 5 cm of either cut are left out, so that the ends do not get near
        // doubles.
        if (done > from + 0.05f && done < to - 0.05f) part.push_back(line[i]);
    }
    part.push_back(along(line, to).at);
    return part;
}

// Each piece leaves a point as the way from the last to the next point runs.
Outline in_a_curve(const Outline& line) {
    constexpr float STEP = 2;                        // m
    Outline curve{line.front()};
    for (size_t i = 1; i < line.size(); ++i) {
        // At either end the missing neighbour is mirrored, which makes the curve leave and arrive
        // straight.
        const Vec2 a = line[i - 1], b = line[i], before = i > 1 ? line[i - 2] : a - (b - a), after = i + 1 < line.size() ? line[i + 1] : b + (b - a);
        const float far = length(b - a), straight = dot(unit(b - a), unit(a - before)) * dot(unit(b - a), unit(after - b));
        const Vec2 out = unit(b - before) * far, in = unit(after - a) * far;
        // A stretch in line with both neighbours stays whole. Others are cut into pieces of about
        // 2 m: 7 m gives four.
        const float pieces = straight > 0.9999f ? 1 : std::max(1.0f, std::ceil(far / STEP));
        for (float k = 1; k <= pieces; ++k) {
            const float t = k / pieces, u = 1 - t;
            // A cubic Hermite curve. At t = 1 only b is left, so every given point stays on the
            // line.
            curve.push_back(a * (u * u * (1 + 2 * t)) + b * (t * t * (3 - 2 * t)) + out * (t * u * u) - in * (t * t * u));
        }
    }
    return curve;
}

float distance(const Outline& line, Vec2 point, bool closed) {
    float best = 1e9f;
    // A closed line starts at 0 and so includes the piece from the last point to the first. An
    // open line with fewer than two points yields 1e9.
    for (size_t i = closed ? 0 : 1; i < line.size(); ++i) {
        const Vec2 a = line[i ? i - 1 : line.size() - 1], side = line[i] - a;
        const float share = std::clamp(dot(point - a, side) / std::max(1e-6f, dot(side, side)), 0.0f, 1.0f);
        best = std::min(best, length(point - a - side * share));
    }
    return best;
}

std::string Lot::model() const { return built() ? format("%s@%d", family.c_str(), number) : family; }

Vec2 Lot::out(Vec2 d) const {
    const Vec2 front = forward(facing);
    return left_of(front) * d.x + front * d.y;
}

Vec2 Lot::at(Vec2 in_model) const { return middle + out(in_model); }

const District& Plan::district(const std::string& name) const {
    // The name must exist: the result of the search is used unchecked.
    return *std::find_if(districts.begin(), districts.end(), [&](const District& d) { return d.name == name; });
}

Vec2 point(const Json& xz) { return {xz[0], xz[xz.size() - 1]}; }    // [x, z] or [x, height, z]

Outline outline(const Json& points) {
    Outline line;
    for (const Json& p : points) line.push_back(point(p));
    return line;
}

// Rounds to thousandths, and as a double, so that 0.1f is written as 0.1 and not with the float's
// trailing digits.
Json json_of(float number) { return std::round(double(number) * 1000) / 1000; }
Json json_of(Vec2 place) { return Json::array({json_of(place.x), json_of(place.y)}); }

Json json_of(const Outline& line) {
    Json list = Json::array();
    for (const Vec2 p : line) list.push_back(json_of(p));
    return list;
}

const Json& plan_json() {
    static const Json json = files::json("studio/city/plan/plan.json");
    return json;
}

const Plan& plan() {
    static const Plan whole = [] {
        const Json& json = plan_json();
        Plan p;
        p.nodes = outline(json["nodes"]);
        // Must come before the edges, which write into it by node number.
        p.streets_at.resize(p.nodes.size());
        for (const Json& e : json["edges"]) {
            const int number = int(p.streets.size()), from = e["a"], to = e["b"];
            p.streets.push_back({from, to, e["name"], e["w"], e["ai"], outline(e["pts"])});
            p.streets_at[from].push_back(number);
            // A street that ends where it began is entered only once at its node.
            if (to != from) p.streets_at[to].push_back(number);
        }
        // A lot's first field is its own place in the list, so the order in the plan must be kept.
        for (const Json& l : json["lots"])
            p.lots.push_back({int(p.lots.size()), point(l["c"]), l["a"], l["w"], l["d"], l["h"], l["dist"], l["model"],
                              l.value("name", ""), color(l["col"])});
        for (const Json& d : json["districts"]) {
            District& district = p.districts.emplace_back();
            district.name = d["name"];
            for (const Json& neon : d["neon"]) district.neon.push_back(color(neon));
        }
        return p;
    }();
    return whole;
}
