/*
 * Loads the city's tables and grids into one CityFiles and holds what they say about the ground
 * against fixed rules. read_city_files comes first, for the checks take its result and only read
 * it; keep_ground then runs them one after another, from cells to zebras. They sample points in
 * and around the listed places and put the answers to an Each, which gives its verdict in its
 * destructor when the check ends. Sizes and counts go straight to must.
 */
#include "studio/city/contract.h"

#include "platform/print.h"
#include "studio/studio.h"

#include <algorithm>
#include <cstring>
#include <set>

// The ground as the game reads it. It asks each square metre what it is, and looks for level places beside the kerbs.

namespace {

constexpr uint8_t KINDS[] = {Cells::SIDEWALK, Cells::LAWN, Cells::STREET, Cells::BEACH, Cells::WATER, Cells::BUILT};
constexpr float QUAY_TOP = 0.5f, SEA = -0.35f, SEA_BED = -2.5f;      // m

float height(const CityFiles& city, Vec2 p) { return city.heights.at(p.x, p.y); }

// The greatest step between a place and eight around it.
float slope_around(const CityFiles& city, Vec2 p, float radius) {
    float most = 0;
    // Compares the eight places, 45 degrees apart, with the middle only. Two opposite ones may
    // differ by twice the result: 6 cm up here and 6 cm down there still gives 0.06.
    for (int k = 0; k < 8; ++k) most = std::max(most, std::abs(height(city, p + forward(float(k) * PI / 4) * radius) - height(city, p)));
    return most;
}

// Looks at the middle and at eight places on the rim, not at what lies between. `what` may join
// several flags; a cell passes with any one of them.
bool all_around(const CityFiles& city, Vec2 p, float radius, uint8_t what) {
    for (int k = 0; k < 8; ++k)
        if (!(city.cells.at(p + forward(float(k) * PI / 4) * radius) & what)) return false;
    return city.cells.at(p) & what;
}

void keep_cells(const CityFiles& city) {
    size_t found[std::size(KINDS)] = {};
    Each known("Each cell is sidewalk, lawn, street, beach, water or building");
    for (size_t k = 0; k < city.cells.flags.size(); ++k) {
        const auto kind = std::find(std::begin(KINDS), std::end(KINDS), city.cells.flags[k]);
        if (kind == std::end(KINDS)) known.is(false, Vec2{float(k % Cells::WIDTH) + Cells::X0, float(k / Cells::WIDTH) + Cells::Z0});
        else ++found[kind - KINDS];
    }
    // The loop asks only about bad cells. Without this one good answer a city that has none would
    // have asked nothing, which Each takes for a failure.
    known.is(true, Vec2{});
    for (size_t k = 0; k < std::size(KINDS); ++k) must(found[k] > 10000, "Only %zu cells are of kind %d", found[k], KINDS[k]);
}

void keep_heights(const CityFiles& city) {
    Each land("Land lies between 0 and 0.5 m"), bed("The sea has a bed"), deep("Far out the sea is 2.5 m deep");
    for (int z = Cells::Z0 + 6; z < Cells::Z0 + Cells::HEIGHT - 6; z += 6)
        for (int x = Cells::X0 + 6; x < Cells::X0 + Cells::WIDTH - 6; x += 6) {
            const Vec2 p{float(x) + 0.5f, float(z) + 0.5f};
            const float h = height(city, p);
            if (all_around(city, p, 7, Cells::ROAD | Cells::PAVED | Cells::GRASS)) land.is(h > -0.01f && h < QUAY_TOP + 0.02f, p);
            if (all_around(city, p, 4, Cells::WATER)) bed.is(h < SEA, p);
            // At a radius of 45 m the eight places are 34 m apart, so a small island could lie
            // inside unseen. The second ring, at 25 m, narrows that gap.
            if (all_around(city, p, 45, Cells::WATER) && all_around(city, p, 25, Cells::WATER)) deep.is(std::abs(h - SEA_BED) < 0.02f, p);
        }
}

void keep_kerbs(const CityFiles& city) {
    Each sides("Kerbs look from the sidewalk to the street", 0.02f), level_("Beside the kerbs the ground is level enough for beds", 0.02f),
        deep("Sidewalks are 6 m deep", 0.03f);
    for (const Json& run : city.kerbs["runs"]) {
        must(run["p"].size() == run["n"].size() && run["p"].size() > 1, "A kerb has %zu points and %zu normals", run["p"].size(), run["n"].size());
        for (size_t k = 0; k < std::min(run["p"].size(), run["n"].size()); ++k) {
            const Vec2 p = point(run["p"][k]), n = point(run["n"][k]);
            sides.is(std::abs(length(n) - 1) < 0.01f && city.cells.road(p + n * 0.9f) && !city.cells.road(p - n * 0.9f), p);
            // The ring of 1.1 m lies around a point 1.6 m behind the kerb and so reaches from 0.5
            // to 2.7 m behind it, the strip where the beds go.
            level_.is(slope_around(city, p - n * 1.6f, 1.1f) <= 0.06f, p);
            deep.is(city.cells.open(p - n * 2.5f) && city.cells.open(p - n * 5.4f) && !city.cells.road(p - n * 2.5f), p);
        }
    }
}

// Walks through the cells: where a street ends at a sidewalk a kerb stands, lowered or not, but for doors of garages.
void keep_all_kerbs(const CityFiles& city) {
    std::set<std::pair<int, int>> near;              // squares of 2 m with a kerb
    for (const char* kind : {"runs", "lowered"})
        for (const Json& run : city.kerbs[kind])
            for (size_t k = 1; k < run["p"].size(); ++k) {
                const Vec2 a = point(run["p"][k - 1]), b = point(run["p"][k]);
                for (float s = 0; s <= length(b - a); s += 0.5f) {
                    const Vec2 p = a + unit(b - a) * s;
                    // Without floor the cast would round towards zero: x = -1 belongs to square
                    // -1, but would fall into square 0 together with x = 1.
                    near.insert({int(std::floor(p.x / 2)), int(std::floor(p.y / 2))});
                }
            }
    Each kerbs("Between street and sidewalk runs a kerb", 0.05f);
    for (int z = Cells::Z0 + 1; z < Cells::Z0 + Cells::HEIGHT - 1; z += 3)
        for (int x = Cells::X0 + 1; x < Cells::X0 + Cells::WIDTH - 1; ++x) {
            const Vec2 p{float(x) + 0.5f, float(z) + 0.5f};
            if (city.cells.at(p) != Cells::STREET || (city.cells.at(p + Vec2{1, 0}) != Cells::SIDEWALK && city.cells.at(p - Vec2{1, 0}) != Cells::SIDEWALK)) continue;
            bool there = false;
            // Takes the square and the eight around it: k = 5 gives 1 in x and 0 in z. So a kerb
            // just across a square's edge still counts.
            for (int k = 0; k < 9; ++k) there = there || near.contains({int(std::floor(p.x / 2)) + k % 3 - 1, int(std::floor(p.y / 2)) + k / 3 - 1});
            kerbs.is(there, p);
        }
}

void keep_quays(const CityFiles& city) {
    Each out("Quays look out to the water", 0.01f);
    size_t segments = 0;
    for (const Json& run : city.quays["runs"]) {
        must(run.value("k", "") == "wall", "A quay is of the kind \"%s\", not \"wall\"", run.value("k", "").c_str());
        segments += run["p"].size() - 1;
        for (size_t k = 0; k + 1 < run["p"].size(); ++k) {
            const Vec2 p = (point(run["p"][k]) + point(run["p"][k + 1])) / 2, n = unit(point(run["n"][k]) + point(run["n"][k + 1]));
            out.is(city.cells.at(p + n * 2) & (Cells::WATER | Cells::BUILT) && !city.cells.water(p - n * 2), p);
        }
    }
    must(segments >= 22, "The quays have only %zu parts", segments);
}

void keep_bridges(const CityFiles& city) {
    Each banks("Footbridges run from one high bank to the other");
    for (const Json& bridge : city.bridges["foot"]) {
        const Vec2 a = point(bridge["a"]), b = point(bridge["b"]);
        const float whole = length(b - a), wide = bridge["w"], gap = bridge["gap"];
        // Of the length 6 m rest on the banks: a bridge of 20 m must state a gap of 14 m. Anything
        // shorter than 6 m would have a negative gap.
        must(whole >= 6 && std::abs(wide - 3.2f) < 0.01f && std::abs(gap - (whole - 6)) < 0.01f,
             "The footbridge at %.0f, %.0f is %.1f m long and %.1f m wide over a gap of %.1f m", a.x, a.y, whole, wide, gap);
        const auto on_bank = [&](Vec2 p) { return city.cells.open(p) && std::abs(height(city, p) - QUAY_TOP) < 0.1f; };
        banks.is(on_bank(a) && on_bank(b) && city.cells.water((a + b) / 2), a);
    }
}

// Two files list the zebras: one with the way that people walk, one with that of the street.
void keep_zebras(const CityFiles& city) {
    // The lists are matched by number, so both must keep the same order. A zebra inserted into one
    // alone would shift all that follow.
    const Json &walked = city.layout["road_el"]["cross"], &painted = city.zebras["cross"];
    must(walked.size() == painted.size() && walked.size() > 200, "%zu zebras are painted, %zu crossed", painted.size(), walked.size());
    Each zebra("Zebras lie across the street");
    for (size_t k = 0; k < std::min(walked.size(), painted.size()); ++k) {
        const Vec2 p = point(painted[k]["p"]), along = point(painted[k]["u"]), across = point(walked[k]["u"]);
        const float half = painted[k]["w"].get<float>() / 2;
        // With w = 12, half is 6: there must be road 5.2 m from the middle both ways, and none 7.2
        // m out on the side that `across` points to.
        zebra.is(std::abs(length(along) - 1) < 0.01f && std::abs(dot(along, across)) < 0.01f && painted[k]["d"] == 4 && walked[k]["d"] == 4 && walked[k]["w"] == painted[k]["w"] &&
                     city.cells.road(p + across * (half - 0.8f)) && city.cells.road(p - across * (half - 0.8f)) && !city.cells.road(p + across * (half + 1.2f)), p);
    }
    must(city.layout["road_el"]["stop"] == city.zebras["stop"], "The layout and the painted zebras have different stop lines");
    Each stop("Stop lines reach over half the street, before a zebra");
    for (const Json& line : city.zebras["stop"]) {
        const Vec2 p = point(line["p"]), towards = point(line["u"]);
        stop.is(std::any_of(painted.begin(), painted.end(), [&](const Json& z) {
            const Vec2 off = point(z["p"]) - p;
            // The line stands 3.2 m before the zebra's middle, measured along its own direction,
            // and its w is half the zebra's: 6 for a zebra of 12. The 14 m rule out zebras equally
            // far ahead but well off to the side.
            return length(off) < 14 && std::abs(dot(off, towards) - 3.2f) < 0.1f && std::abs(z["w"].get<float>() / 2 - line["w"].get<float>()) < 0.01f;
        }), p);
    }
}

}  // namespace

// Judges when the Each goes out of scope, so all questions must come before that. To have asked
// nothing is a failure too, so an empty list cannot pass in silence.
Each::~Each() {
    must(_all > 0, "%s: there is nothing to ask", _rule);
    // With 0.02 spared and 120 asked the limit is 2.4: two may fail, a third breaks the rule.
    must(float(_bad) <= _spared * float(_all), "%s. Not %s%s", _rule, _first.c_str(), _bad > 1 ? format(", and %d others of %d", _bad - 1, _all).c_str() : "");
}

void Each::is(bool good, const std::string& name) {
    ++_all;
    if (!good && ++_bad == 1) _first = name;
}

void Each::is(bool good, Vec2 p) {
    ++_all;
    if (!good && ++_bad == 1) _first = format("at %.1f, %.1f", p.x, p.y);
}

CityFiles read_city_files() {
    const auto json = [](const char* name) { return files::json(std::string("data/") + name + ".json"); };
    // The tables fill CityFiles by position, in the order of its fields. All are Json, so two
    // swapped here would still compile, and the checks would read the wrong ones.
    CityFiles city{json("qk/layout"), json("qk/curbs"), json("qk/quay"), json("qk/bridges"), json("t560_cross"), json("qk/bld_gf"), json("qk/bld_col"),
                   json("qk/bld_roof"), json("qk/bld_win"), json("t549/placements"), json("city_presence_t358"), Cells(), {}, {}};
    const std::string flags = files::read("data/qk/flags.bin").value_or(""), samples = files::read("data/qk/height.bin").value_or("");
    must(flags.size() == city.cells.flags.size(), "The city's cells take %zu bytes, not %zu", flags.size(), city.cells.flags.size());
    must(samples.size() == size_t(Heights::WIDTH) * Heights::HEIGHT * sizeof(float), "The city's heights take %zu bytes", samples.size());
    // The smaller size bounds the copy, so a file of the wrong length neither overruns the cells
    // nor is read past its end.
    std::memcpy(city.cells.flags.data(), flags.data(), std::min(flags.size(), city.cells.flags.size()));
    city.heights.samples.resize(size_t(Heights::WIDTH) * Heights::HEIGHT);
    std::memcpy(city.heights.samples.data(), samples.data(), std::min(samples.size(), city.heights.samples.size() * sizeof(float)));
    const std::string lights = files::read("data/qk/lights.bin").value_or("");
    must(lights.size() % sizeof(CityFiles::Lamp) == 0, "The city's lights take %zu bytes", lights.size());
    // The number of lights follows from the file's length, for it holds one Lamp after another as
    // they lie in memory. Changing Lamp's fields or their order changes what is read.
    city.lights.resize(lights.size() / sizeof(CityFiles::Lamp));
    std::memcpy(city.lights.data(), lights.data(), city.lights.size() * sizeof(CityFiles::Lamp));
    return city;
}

void keep_ground(const CityFiles& city) {
    keep_cells(city), keep_heights(city), keep_kerbs(city), keep_all_kerbs(city), keep_quays(city), keep_bridges(city), keep_zebras(city);
}
