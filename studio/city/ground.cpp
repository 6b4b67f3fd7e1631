#include "studio/city/floors.h"
#include "studio/city/cells.h"
#include "studio/city/crossings.h"
#include "studio/city/heights.h"
#include "studio/city/recipes.h"

#include "platform/image.h"
#include "platform/json.h"

#include <algorithm>

// The ground as the game reads it: cells, heights, and the lines along which quays, kerbs and footbridges run.

namespace {

constexpr float KERB_STEP = 0.5f;                    // m between two looks over the kerb
constexpr float SHORTEST_KERB = 4;                   // m; less between two lowered places is lowered as well
constexpr float GAP_BESIDE_ZEBRA = 1.5f;             // m that a lowered kerb is longer than the zebra is deep
constexpr float KERB_SINKS = 1;                      // m along a kerb in which it comes down
constexpr float KERB_LIP = 0.13f;                    // share of its height that a lowered kerb keeps

struct Run { Outline line, normals; };

Json entry(const Run& run) { return {{"p", json_of(run.line)}, {"n", json_of(run.normals)}}; }

// A normal for every point: across the line, the mean of its two sides. `side` 1: to the right of the way.
Outline normals_of(const Outline& line, float side) {
    Outline normals;
    for (size_t i = 0; i < line.size(); ++i) {
        const Vec2 before = i ? unit(line[i] - line[i - 1]) : Vec2{}, after = i + 1 < line.size() ? unit(line[i + 1] - line[i]) : Vec2{};
        normals.push_back(unit(right_of(before + after)) * side);
    }
    return normals;
}

// Long straight kerbs in pieces, so that they follow the ground.
Run kerb_between(const Outline& ring, float from, float to, float side) {
    constexpr float LONGEST = 8;                     // m
    const Outline bends = part_of(ring, from, to);
    Outline line{bends[0]};
    for (size_t k = 1; k < bends.size(); ++k) {
        const float pieces = std::ceil(length(bends[k] - bends[k - 1]) / LONGEST);
        for (float i = 1; i <= pieces; ++i) line.push_back(lerp(bends[k - 1], bends[k], i / pieces));
    }
    return {line, normals_of(line, side)};
}

struct Gap { Vec2 middle, way; float half_length, half_width; };

// Where kerbs are lowered: at zebras and driveways.
std::vector<Gap> gaps() {
    std::vector<Gap> all;
    for (const Crossing& c : crossings())
        all.push_back({c.middle, c.way, ZEBRA_DEPTH / 2, c.width / 2 + GAP_BESIDE_ZEBRA});
    for (const Json& drive : plan_json()["driveways"]) {
        const Vec2 out = point(drive["n"]);
        all.push_back({point(drive["p"]), right_of(out), drive["w"].get<float>() / 2, 3});
    }
    return all;
}

// Wherever a block has a street outside. "runs" are kerbs of full height; "lowered" is all between them, with its height at each
// point as a share of that.
struct Kerbs {
    Json runs = Json::array(), lowered = Json::array();
    std::vector<Gap> gaps = ::gaps();

    void add(Outline ring, bool hole);
};

void Kerbs::add(Outline ring, bool hole) {
    float area = 0;
    for (size_t i = 0; i < ring.size(); ++i) {
        const Vec2 a = ring[i], b = ring[(i + 1) % ring.size()];
        area += a.x * b.y - b.x * a.y;
    }
    const float side = (area < 0) != hole ? 1 : -1;
    const float whole = length(ring) + length(ring.front() - ring.back());
    ring.insert(ring.end(), ring.begin(), ring.end());       // round twice, for a kerb may run over the place where the ring begins
    ring.push_back(ring.front());

    const auto by_street = [&](float metres) {
        const Station s = along(ring, metres);
        const Vec2 out = right_of(s.way) * side;
        return cells().road(s.at + out * 0.8f) && cells().open(s.at - out * 0.8f) && !cells().road(s.at - out * 0.8f);
    };
    const auto is_high = [&](float metres) {
        const Vec2 at = along(ring, metres).at;
        return by_street(metres) && std::none_of(gaps.begin(), gaps.end(), [&](const Gap& gap) {
            const Vec2 off = at - gap.middle;
            return std::abs(dot(off, gap.way)) < gap.half_length && std::abs(dot(off, right_of(gap.way))) < gap.half_width;
        });
    };
    const auto lower = [&](float from, float to, float high_from, float high_to) {
        const Run kerb = kerb_between(ring, from, to, side);
        Json high = Json::array();
        float gone = 0;
        for (size_t k = 0; k < kerb.line.size(); ++k) {
            if (k) gone += length(kerb.line[k] - kerb.line[k - 1]);
            high.push_back(json_of(lerp(high_from, high_to, std::min(gone / (to - from), 1.0f))));
        }
        Json piece = entry(kerb);
        piece["h"] = high;
        lowered.push_back(piece);
    };

    float begin = 0;
    while (begin < whole && is_high(begin)) begin += KERB_STEP;
    if (begin >= whole) return runs.push_back(entry(kerb_between(ring, 0, whole, side)));        // an island that nobody drives or rolls onto
    float low_from = begin;                                  // up to here all is laid
    const auto lay_lip = [&](float to) {
        for (float from = low_from; from < to; from += KERB_STEP) {
            if (!by_street(from)) continue;
            float end = from;
            while (end < to && by_street(end)) end = std::min(end + KERB_STEP, to);
            if (end > from) lower(from, end, KERB_LIP, KERB_LIP);
            from = end;
        }
    };
    for (float from = begin; from < begin + whole; from += KERB_STEP) {
        if (!is_high(from)) continue;
        float to = from;
        while (to < begin + whole && is_high(to + KERB_STEP)) to = std::min(to + KERB_STEP, begin + whole);
        if (to - from > SHORTEST_KERB) {
            lay_lip(from);
            lower(from, from + KERB_SINKS, KERB_LIP, 1);
            runs.push_back(entry(kerb_between(ring, from + KERB_SINKS, to - KERB_SINKS, side)));
            lower(to - KERB_SINKS, to, 1, KERB_LIP);
            low_from = to;
        }
        from = to;
    }
    lay_lip(begin + whole);
}

Json kerbs() {
    Kerbs all;
    for (const Json& block : plan_json()["blocks"]) {
        all.add(outline(block["kerb"]), false);
        for (const Json& hole : block.value("holes", Json::array())) all.add(outline(hole), true);
    }
    return {{"runs", all.runs}, {"lowered", all.lowered}};
}

Json quays() {
    Json runs = Json::array();
    for (const Json& shore : plan_json()["shore"]) {
        if (shore["kind"] != "quay") continue;
        const Outline line = outline(shore["pts"]);
        Json run = entry(Run{line, normals_of(line, -1)});    // the water lies to the left
        run["k"] = "wall";
        runs.push_back(run);
    }
    return {{"runs", runs}};
}

Json footbridges() {
    Json list = Json::array();
    for (const Json& bridge : plan_json()["footbridges"]) {
        const Vec2 a = point(bridge["a"]), b = point(bridge["b"]);
        list.push_back({{"a", json_of(a)}, {"b", json_of(b)}, {"w", bridge["w"]}, {"gap", json_of(length(b - a) - 6)}});
    }
    return {{"foot", list}};
}

// Beds and street furniture are only placed where the sidewalk is level.
void keep_sidewalks_level(const Json& kerbs) {
    constexpr float MOST = 0.06f, AROUND = 1.1f;     // m
    int steep = 0, all = 0;
    for (const Json& run : kerbs["runs"])
        for (size_t i = 0; i < run["p"].size(); ++i) {
            const Vec2 at = point(run["p"][i]) - point(run["n"][i]) * 1.6f;
            const float h = heights().at(at.x, at.y);
            bool level = true;
            for (int k = 0; k < 8; ++k) {
                const Vec2 p = at + forward(float(k) * PI / 4) * AROUND;
                level = level && std::abs(heights().at(p.x, p.y) - h) <= MOST;
            }
            ++all, steep += !level;
        }
    must(steep < all / 50, "%d of %d places along the kerbs are too steep for beds", steep, all);
}

void keep_heights_low() {
    const struct { const char* what; Vec2 from, to; float most; } PLACES[] = {
        {"before the Bayfront wall", {235, 614}, {248, 646}, 0.2f},
        {"before the Cyan wall", {244, 590}, {256, 600}, 0.2f},
        {"on Seaview Plaza", {-20, -48}, {40, 2}, 0.2f},
    };
    for (const auto& place : PLACES)
        for (float x = place.from.x; x <= place.to.x; x += 2)
            for (float z = place.from.y; z <= place.to.y; z += 2)
                if (heights().at(x, z) > place.most)
                    return must(false, "The ground %s is %.2f m high at %.0f, %.0f", place.what, heights().at(x, z), x, z);
}

// ---- what the ground is covered with, as a picture that the game paints it by

constexpr int FINE = 4;                              // looks along a metre: borders then run straight between the pixels
constexpr int SHALLOWS = 40;                         // m from the shore to where the sea is as deep as anywhere

struct Cover { float street = 0, grass = 0, sand = 0; bool known = false; };

// Lawns narrower than 3 m are torn ribbons to look at: they become paving. What is left is wherever a whole square of lawn fits.
void pave_narrow_lawns(Cells& cells) {
    const int wide = Cells::WIDTH * cells.fine, high = Cells::HEIGHT * cells.fine, size = 3 * cells.fine;
    std::vector<uint8_t> fits(cells.flags.size());
    for (size_t k = 0; k < fits.size(); ++k) fits[k] = cells.flags[k] == Cells::LAWN;
    // Along every line: first whether all of the `size` cells from here on are set, then whether any of those up to here is.
    const auto sweep = [&](int lines, int long_, size_t across, size_t along, bool all) {
        for (int line = 0; line < lines; ++line) {
            uint8_t* const first = fits.data() + size_t(line) * across;
            int run = 0;
            for (int k = long_ - 1; all && k >= 0; --k) {
                uint8_t& cell = first[size_t(k) * along];
                run = cell ? run + 1 : 0, cell = run >= size;
            }
            for (int k = 0; !all && k < long_; ++k) {
                uint8_t& cell = first[size_t(k) * along];
                run = cell ? size : run - 1, cell = run > 0;
            }
        }
    };
    for (const bool all : {true, false}) sweep(high, wide, size_t(wide), 1, all), sweep(wide, high, 1, size_t(wide), all);
    for (size_t k = 0; k < fits.size(); ++k)
        if (cells.flags[k] == Cells::LAWN && !fits[k]) cells.flags[k] = Cells::SIDEWALK;
}

std::vector<Cover> covers() {
    Cells fine = cells_of_plan(FINE);
    pave_narrow_lawns(fine);
    std::vector<Cover> all(size_t(Cells::WIDTH) * Cells::HEIGHT);
    for (int j = 0; j < Cells::HEIGHT; ++j)
        for (int i = 0; i < Cells::WIDTH; ++i) {
            int street = 0, grass = 0, sand = 0, land = 0;
            for (int k = 0; k < FINE * FINE; ++k) {
                const uint8_t flag = fine.flags[size_t(j * FINE + k / FINE) * (Cells::WIDTH * FINE) + size_t(i * FINE + k % FINE)];
                land += !(flag & Cells::WATER), street += bool(flag & Cells::ROAD), grass += bool(flag & Cells::GRASS), sand += bool(flag & Cells::SAND);
            }
            if (land) all[size_t(j) * Cells::WIDTH + size_t(i)] = {float(street) / float(land), float(grass) / float(land), float(sand) / float(land), true};
        }
    return all;
}

// Under water the ground goes on as it was on land: no other colour shows at the edge, and surf breaks where there is sand.
void go_on_under_water(std::vector<Cover>& all) {
    constexpr int SURF = 24;                         // m
    for (int times = 0; times < SURF; ++times) {
        const std::vector<Cover> before = all;
        for (int j = 1; j < Cells::HEIGHT - 1; ++j)
            for (int i = 1; i < Cells::WIDTH - 1; ++i) {
                Cover& here = all[size_t(j) * Cells::WIDTH + size_t(i)];
                if (here.known) continue;
                for (const int step : {-1, 1, -Cells::WIDTH, Cells::WIDTH})
                    if (const Cover& there = before[size_t(j * Cells::WIDTH + i + step)]; there.known) here = there;
            }
    }
}

// Borders a little softer than the pixels run without waves when the game draws them sharp again.
void soften(std::vector<Cover>& all) {
    for (const int step : {1, Cells::WIDTH}) {
        const std::vector<Cover> before = all;
        for (size_t k = Cells::WIDTH; k < all.size() - Cells::WIDTH; ++k) {
            const Cover &a = before[k - size_t(step)], &b = before[k], &c = before[k + size_t(step)];
            all[k] = {(a.street + 2 * b.street + c.street) / 4, (a.grass + 2 * b.grass + c.grass) / 4, (a.sand + 2 * b.sand + c.sand) / 4, true};
        }
    }
}

// Of the cells that are counted, in steps of a third of a metre, going over them from both corners.
template <class Counts> std::vector<int> steps_from_the_others(const Counts& counts) {
    std::vector<int> steps(cells().flags.size());
    const int end = int(steps.size()), W = Cells::WIDTH;
    const auto at = [&](int k) { return k < 0 || k >= end ? 9999 : steps[size_t(k)]; };
    for (int k = 0; k < end; ++k)
        steps[size_t(k)] = !counts(k) ? 0 : std::min({9999, at(k - 1) + 3, at(k - W) + 3, at(k - W - 1) + 4, at(k - W + 1) + 4});
    for (int k = end - 1; k >= 0; --k)
        steps[size_t(k)] = std::min({steps[size_t(k)], at(k + 1) + 3, at(k + W) + 3, at(k + W + 1) + 4, at(k + W - 1) + 4});
    return steps;
}

bool at_sea(int cell) { return cells().flags[size_t(cell)] & Cells::WATER; }

// A beach goes on below the water for some metres: its cells are sand, but the sea lies over them.
bool above_the_sea(int cell) {
    constexpr float SEA = -0.35f;                    // m
    return !at_sea(cell) && heights().at(float(Cells::X0 + cell % Cells::WIDTH) + 0.5f, float(Cells::Z0 + cell / Cells::WIDTH) + 0.5f) > SEA;
}

// How much of the sky a place sees past the houses: half of it at the foot of a wall, less in a yard's corner.
std::vector<float> openness() {
    constexpr int REACH = 3;                         // m, twice in each direction
    const int W = Cells::WIDTH, end = int(cells().flags.size());
    std::vector<float> built(cells().flags.size());
    for (int k = 0; k < end; ++k) built[size_t(k)] = cells().flags[size_t(k)] & Cells::BUILT ? 1 : 0;
    for (const int step : {1, W, 1, W}) {
        const std::vector<float> before = built;
        for (int k = REACH * step; k < end - REACH * step; ++k) {
            float sum = 0;
            for (int far = -REACH; far <= REACH; ++far) sum += before[size_t(k + far * step)];
            built[size_t(k)] = sum / (2 * REACH + 1);
        }
    }
    for (float& part : built) part = 1 - std::round(std::min(part * 1.1f, 0.6f) * 20) / 20;      // few steps make a small file
    return built;
}

constexpr float WASHED = 12;                         // m from the water's edge
constexpr float WET_SAND = 0.7f;                     // alpha of sand that no wave reaches

// Red: street, green: grass, blue: sand, none of them: paving. Alpha: on land how open it lies, 1 at the shore, less and less
// out at sea and up the beach.
Image ground_picture() {
    std::vector<Cover> all = covers();
    go_on_under_water(all);
    soften(all);
    const auto below_the_sea = [&](int cell) { return at_sea(cell) || (all[size_t(cell)].sand > 0.5f && !above_the_sea(cell)); };
    const std::vector<int> steps = steps_from_the_others(below_the_sea), inland = steps_from_the_others(above_the_sea);
    const std::vector<float> open = openness();
    Image picture(Cells::WIDTH, Cells::HEIGHT);
    for (int j = 0; j < Cells::HEIGHT; ++j)
        for (int i = 0; i < Cells::WIDTH; ++i) {
            const size_t k = size_t(j) * Cells::WIDTH + size_t(i);
            const float wet = WET_SAND + (1 - WET_SAND) * std::max(0.0f, 1 - float(inland[k]) / 3 / WASHED);
            const float alpha = steps[k] ? std::max(0.0f, 1 - float(steps[k]) / 3 / SHALLOWS) : all[k].sand > 0.5f ? wet : open[k];
            picture.set(i, j, {all[k].street, all[k].grass, all[k].sand, alpha});
        }
    return picture;
}

// ---- what each district paves its walks with: a colour laid over that of the slabs, and the pattern of a darker stone

constexpr int STONE_CELL = 4;                        // m
enum Pattern { BANDS, WAVES, STARS, DIAMONDS };          // as ground.glsl has them
struct Stone { std::string_view district; Color tint; Pattern pattern; };
constexpr Stone STONES[] = {
    {"Palmetto Beach",          {1.00f, 0.97f, 0.94f}, WAVES},           // shell
    {"Downtown Calvessa",       {0.78f, 0.85f, 0.92f}, STARS},     // granite
    {"Coral Beach",             {1.00f, 0.84f, 0.78f}, WAVES},           // coral
    {"Neon Point",              {0.70f, 0.71f, 0.80f}, DIAMONDS},        // slate, so that every sign shows in it
    {"Port Lumiere",            {0.96f, 0.94f, 0.78f}, STARS},     // sandstone
    {"Bay Docks",               {0.84f, 0.88f, 0.88f}, BANDS},     // bare concrete
    {"Salsa Quarter",           {1.00f, 0.86f, 0.74f}, DIAMONDS},        // burnt clay
    {"Coral Key",               {1.00f, 1.00f, 1.00f}, WAVES},
    {"Studio Key",              {0.92f, 0.92f, 0.82f}, STARS},
    {"Fort Sandpiper Air Base", {0.72f, 0.80f, 0.76f}, BANDS},
};

// Which of them lies in each cell, counted from 1. Whole blocks, so that it changes in the middle of a street; from there it
// spreads until it meets the next.
constexpr int WIDE = Cells::WIDTH / STONE_CELL, HIGH = Cells::HEIGHT / STONE_CELL;
std::vector<uint8_t> stones_of_city() {
    constexpr int SPREAD = 8;
    Cells blocks;
    std::fill(blocks.flags.begin(), blocks.flags.end(), uint8_t(0));
    for (const Json& block : plan_json()["blocks"]) {
        const std::string district = block["dist"];
        const auto stone = std::find_if(std::begin(STONES), std::end(STONES), [&](const Stone& s) { return s.district == district; });
        must(stone != std::end(STONES), "%s has no stone for its walks", district.c_str());
        blocks.fill({outline(block["kerb"])}, uint8_t(stone - STONES + 1));
    }
    std::vector<uint8_t> stones(size_t(WIDE) * HIGH);
    for (int j = 0; j < HIGH; ++j)
        for (int i = 0; i < WIDE; ++i) stones[size_t(j) * WIDE + size_t(i)] = blocks.flags[size_t(j * STONE_CELL + 2) * Cells::WIDTH + size_t(i * STONE_CELL + 2)];
    for (int times = 0; times < SPREAD; ++times) {
        const std::vector<uint8_t> before = stones;
        for (size_t k = WIDE; k < stones.size() - WIDE; ++k)
            if (!before[k]) stones[k] = std::max({before[k - 1], before[k + 1], before[k - WIDE], before[k + WIDE]});
    }
    return stones;
}

Image paving() {
    const std::vector<uint8_t> stones = stones_of_city();
    Image picture(WIDE, HIGH, {1, 1, 1, 1});
    for (int j = 0; j < HIGH; ++j)
        for (int i = 0; i < WIDE; ++i)
            if (const int stone = stones[size_t(j) * WIDE + size_t(i)]) picture.set(i, j, STONES[stone - 1].tint);
    return picture;
}

Image patterned_floors() {
    const std::vector<uint8_t> stones = stones_of_city();
    Image picture = floors();
    for (int j = 0; j < Cells::HEIGHT; ++j)
        for (int i = 0; i < Cells::WIDTH; ++i) {
            const int stone = stones[size_t(j / STONE_CELL) * WIDE + size_t(i / STONE_CELL)];
            Color floor = picture.at(i, j);
            if (floor.a == 1 || cells().flags[size_t(j) * Cells::WIDTH + size_t(i)] & Cells::ROAD) continue;
            floor.a = stone ? float(STONES[stone - 1].pattern) / 4 : 0;
            picture.set(i, j, floor);
        }
    return picture;
}

}  // namespace

void ground_recipes(OrderBook& book) {
    const std::vector<std::string> from = {"studio/city/plan/plan.json", "studio/city/plan.cpp", "studio/city/cells.cpp",
                                           "studio/city/crossings.cpp", "studio/city/heights.cpp"};
    book.add({"city/ground", from, [](Shelf& shelf) {
        const std::vector<uint8_t>& flags = cells().flags;
        shelf.put("data/qk/flags.bin", {reinterpret_cast<const char*>(flags.data()), flags.size()});
        const std::vector<float>& samples = heights().samples;
        shelf.put("data/qk/height.bin", {reinterpret_cast<const char*>(samples.data()), samples.size() * sizeof(float)});
        const Json kerb_runs = kerbs();
        shelf.put("data/qk/curbs.json", kerb_runs.dump());
        shelf.put("data/qk/quay.json", quays().dump());
        shelf.put("data/qk/bridges.json", footbridges().dump());
        keep_heights_low(), keep_sidewalks_level(kerb_runs);
    }});
    std::vector<std::string> with_floors = from;
    with_floors.push_back("studio/city/floors.cpp");
    book.add({"city/floors", with_floors, [](Shelf& shelf) { shelf.put("data/qk/floors.png", patterned_floors().file("floors.png")); }});
    book.add({"city/paving", from, [](Shelf& shelf) { shelf.put("data/qk/paving.png", paving().file("paving.png")); }});
    book.add({"city/ground_picture", from, [](Shelf& shelf) { shelf.put("data/qk/ground.png", ground_picture().file("ground.png")); }});
}
