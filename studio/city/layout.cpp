/*
 * Turns the city plan into the JSON data that the game loads: streets and their markings, rails,
 * lots, shops, doors, props and the walks of pedestrians. One order in the book runs it all: its
 * lambda builds the whole object, checks it, and then puts two files on the shelf. Most builders
 * read the shared plan, the cells, the crossings or the props and return a fresh list, so they
 * hardly depend on each other's order. The walks are the exception: candidates are made one after
 * another, tested against whatever stands around, and those that come back empty are erased at the
 * end.
 */
#include "studio/city/cells.h"
#include "studio/city/crossings.h"
#include "studio/city/house.h"
#include "studio/city/props.h"
#include "studio/city/recipes.h"
#include "studio/city/signs.h"

#include "platform/json.h"
#include "platform/print.h"

#include <algorithm>
#include <set>

// The layout: everything that the game places, drives along or asks for by its position.

namespace {

constexpr float AWNING_DEPTH = 1.4f;                 // m
constexpr float WIDE_STREET = 14;                    // m: from here on two yellow lines
constexpr float MANHOLES = 60;                       // m from one to the next

// ---- streets

// Straight parts in long pieces: where every few metres a new one begins the game finds no place for mailboxes and meters.
// Near junctions all points stay, for they tell where a street comes from.
Outline in_long_pieces(const Outline& line) {
    constexpr float LONGEST = 40, BENT = 0.15f;      // m
    constexpr size_t BY_JUNCTION = 2;
    Outline kept;
    for (size_t k = 0; k < line.size(); ++k) {
        // The first three points and the last three are kept whatever happens. That also makes
        // line[k + 1] and kept.back() valid in the test below.
        const bool by_junction = k <= BY_JUNCTION || k + BY_JUNCTION + 1 >= line.size();
        // With points every 10 m on a straight line, those at 0, 10 and 20 stay by the junction
        // rule. 30 and 40 go, since the next point is still less than 40 m from 20. 50 stays,
        // because 60 is just 40 m away: the piece runs from 20 to 50.
        if (!by_junction && length(line[k + 1] - kept.back()) < LONGEST) {
            // All points dropped since the last kept one are tested again, not just this one, or a
            // gentle bend could drift away from the piece little by little.
            size_t first = k;                        // of the points that would be left out
            while (line[first - 1] != kept.back()) --first;
            const Outline piece{kept.back(), line[k + 1]};
            if (std::all_of(line.begin() + ptrdiff_t(first), line.begin() + ptrdiff_t(k) + 1, [&](Vec2 p) { return distance(piece, p) < BENT; })) continue;
        }
        kept.push_back(line[k]);
    }
    return kept;
}

Json graph() {
    Json edges = Json::array();
    for (const Street& s : plan().streets)
        edges.push_back({{"a", s.from}, {"b", s.to}, {"pts", json_of(in_long_pieces(s.line))}, {"w", s.width}, {"ai", s.traffic}, {"name", s.name}});
    return {{"nodes", json_of(plan().nodes)}, {"edges", edges}};
}

// How far from its end a street is painted: up to the stop line of a junction, through the bend of two streets.
float unpainted(const Street& street, int node) {
    const bool junction = plan().streets_at[node].size() > 2;
    // The street's number comes from its address, so `street` must be a reference into
    // plan().streets. A copy would give a meaningless number.
    return junction ? junction_reach(int(&street - plan().streets.data()), node) + ZEBRA_BACK + ZEBRA_DEPTH + STOP_BACK + 0.4f : 0;
}

Json marks() {
    Json list = Json::array();
    const Json& runway = plan_json()["runway"];
    // The painted line ends 12 m short of both ends of the runway.
    const Vec2 middle = point(runway["p"]), half = forward(runway["h"]) * (runway["len"].get<float>() / 2 - 12);
    list.push_back({{"k", "runway"}, {"pts", json_of(Outline{middle - half, middle + half})}, {"w", runway["w"]}});
    for (const Street& street : plan().streets) {
        const float from = unpainted(street, street.from), to = length(street.line) - unpainted(street, street.to);
        // Between two close junctions little or nothing is left to paint, and `to` may even lie
        // before `from`. Such streets get no line.
        if (to - from < 6) continue;
        list.push_back({{"k", street.width >= WIDE_STREET ? "center" : "dash"}, {"pts", json_of(in_a_curve(part_of(street.line, from, to)))}, {"w", street.width}});
    }
    return list;
}

// `across`: the way that people walk; otherwise the way of the street.
Json zebras(bool across) {
    Json list = Json::array();
    for (const Crossing& c : crossings())
        list.push_back({{"p", json_of(c.middle)}, {"u", json_of(across ? right_of(c.way) : c.way)}, {"w", c.width}, {"d", ZEBRA_DEPTH}});
    return list;
}

Json stop_lines() {
    Json list = Json::array();
    for (const Crossing& c : crossings()) {
        // Cars that drive towards the junction keep to the right, so the line covers just their
        // half. On a street 12 m wide it is 6 m long and its middle lies 3 m to the right, which
        // takes it from the street's middle to its edge.
        const Vec2 towards = c.way * -1, lane = right_of(towards) * (c.width / 4);
        list.push_back({{"p", json_of(c.middle + c.way * (ZEBRA_DEPTH / 2 + STOP_BACK) + lane)}, {"u", json_of(towards)}, {"w", json_of(c.width / 2)}});
    }
    return list;
}

Json manholes() {
    Json list = Json::array();
    // Counts on from one street to the next, so that streets shorter than 60 m get their share
    // too. The first 14 m and the last 14 m of a street don't count: on a long first street the
    // first manhole comes at 73 m, the 60th step.
    float since = 0;
    for (const Street& street : plan().streets)
        for (float s = 14; s < length(street.line) - 14; s += 1)
            if ((since += 1) >= MANHOLES) {
                const Station here = along(street.line, s);
                list.push_back(json_of(here.at + right_of(here.way) * 1.3f));
                since = 0;
            }
    return list;
}

// Along the sides of bridges, where the next step would be into the water.
Json rails() {
    Json list = Json::array();
    for (const Json& land : plan_json()["land"]) {
        if (!land.value("bridge", false)) continue;
        Outline ring = outline(land["pts"]), rail;
        // The first point again at the end, so that the loop also sees the edge that closes the
        // ring.
        ring.push_back(ring.front());
        const auto finish = [&] {
            // Stretches of 3 m or less are dropped. The outline is cleared in either case, because
            // the next edge by the water must begin a new rail.
            if (length(rail) > 3) list.push_back(json_of(rail));
            rail.clear();
        };
        for (size_t i = 1; i < ring.size(); ++i) {
            const Vec2 way = unit(ring[i] - ring[i - 1]), middle = (ring[i] + ring[i - 1]) / 2, out = right_of(way) * 2.5f;
            // Both sides are asked, so it doesn't matter which way round the plan lists the ring.
            // An edge with land on both sides ends the rail.
            if (!cells().water(middle + out) && !cells().water(middle - out)) { finish(); continue; }
            if (rail.empty()) rail.push_back(ring[i - 1]);
            rail.push_back(ring[i]);
        }
        finish();
    }
    return list;
}

// ---- houses

std::string html(Color c) {
    // Adding a half rounds to the nearest step: 0.2 becomes 51, written 33, and 1 becomes 255,
    // written ff. Parts above 1 would need a third digit and spoil the colour.
    return format("#%02x%02x%02x", int(c.r * 255 + 0.5f), int(c.g * 255 + 0.5f), int(c.b * 255 + 0.5f));
}

Json lots() {
    Json list = Json::array();
    for (const Lot& lot : plan().lots) {
        Json entry = {{"c", json_of(lot.middle)}, {"a", json_of(lot.facing)}, {"w", json_of(lot.width)}, {"d", json_of(lot.depth)},
                      {"h", json_of(lot.height)}, {"dist", lot.district}, {"model", lot.model()}, {"col", html(lot.wall)}};
        // Readers must be ready for lots without "accent" or "name": the first is there for built
        // lots, the second where the lot has a name.
        if (lot.built()) entry["accent"] = html(trim_of(lot));
        if (!lot.name.empty()) entry["name"] = lot.name;
        list.push_back(std::move(entry));
    }
    return list;
}

// The game hangs a shop's neon sign on an open stretch of wall within 2.5 m. Some houses are a sign themselves.
bool has_room(const HouseNotes& notes, const Shop& shop) {
    constexpr float NARROWEST = 3.8f, NEAR = 2.5f;
    for (const HouseNotes::Wall& wall : notes.walls) {
        // A wall that is a shop sign itself passes without measuring. Otherwise one stretch must
        // meet both limits: if it is open from -2 to 2 it is 4 m wide, wide enough, and serves a
        // shop at 4.4 but not one at 4.6.
        if (wall.own_shop) return true;
        for (const Vec2 open : wall.open)
            if (open.y - open.x >= NARROWEST && shop.x > open.x - NEAR && shop.x < open.y + NEAR) return true;
    }
    return false;
}

void add_shops(Json& layout) {
    Json stores = Json::array(), awnings = Json::array(), doors = Json::array();
    for (const Lot& lot : plan().lots) {
        if (!lot.built()) continue;
        const HouseNotes notes = notes_of(lot);
        for (const Shop& shop : shops_in(lot)) {
            must(has_room(notes, shop), "%s leaves no wall for the shop front of %s", lot.model().c_str(), shop.name.c_str());
            // The middle of the shop on the front of the lot. Store and awning share this place
            // and heading, so they stay together.
            const Json place = json_of(lot.at({shop.x, lot.depth / 2})), heading = json_of(lot.facing);
            stores.push_back({{"p", place}, {"a", heading}, {"b", lot.number}, {"name", shop.name}, {"sign", trade_sign(shop.name)}});
            awnings.push_back({{"p", place}, {"a", heading}, {"b", lot.number}, {"len", json_of(shop.width)}, {"d", AWNING_DEPTH},
                               {"col", shop.awning}, {"name", shop.name}});
        }
        // Outside of the loop over shops: houses without a shop have doors too.
        for (const HouseNotes::Door& door : notes.doors)
            doors.push_back({{"p", json_of(lot.at(door.at))}, {"n", json_of(lot.out(door.out))}});
    }
    layout["stores"] = std::move(stores), layout["awnings"] = std::move(awnings), layout["doors"] = std::move(doors);
}

Json street_props() {
    Json list = Json::array();
    for (const Prop& prop : props()) {
        Json entry = {{"kind", prop.kind}, {"p", json_of(prop.at)}, {"h", json_of(prop.heading)}};
        // A negative node means that the prop belongs to no junction. Then both keys are left out.
        if (prop.node >= 0) entry["edge"] = prop.street, entry["node"] = prop.node;
        list.push_back(std::move(entry));
    }
    return list;
}

// ---- the whole

// What of the scenery reaches down to where people walk: lighthouses, water towers, and the legs of cranes. Place and radius.
std::vector<std::pair<Vec2, float>> pillars() {
    constexpr float CRANE_LEG = 0.6f;                // m
    std::vector<std::pair<Vec2, float>> all;
    for (const Json& it : plan_json()["structures"]) {
        const Vec2 middle = point(it["xz"]);
        const float half = it["size"][0].get<float>() / 2;
        if (it["kind"] == "lighthouse" || it["kind"] == "water_tower") all.push_back({middle, half});
        if (it["kind"] != "crane") continue;
        // The legs stand half a metre inside the corners: a crane of size 10 has them 4.5 m from
        // its middle along both axes.
        for (const float x : {-1.0f, 1.0f})
            for (const float z : {-1.0f, 1.0f}) all.push_back({middle + Vec2{x, z} * (half - 0.5f), CRANE_LEG});
    }
    return all;
}

// Some walks lead to a lighthouse. Nobody walks through it.
constexpr float SHOULDERS = 0.7f;                    // m
Outline around_pillars(Outline walk) {
    for (const auto& [middle, radius] : pillars()) {
        const float room = radius + SHOULDERS;
        // Points too near are first pushed straight out to the circle. One in the very middle has
        // no direction, and unit() of nothing would be no help, so it goes along x.
        for (Vec2& p : walk)
            if (length(p - middle) < room) p = middle + (p == middle ? Vec2{1, 0} : unit(p - middle)) * room;
        Outline round;
        for (size_t k = 0; k < walk.size(); ++k) {
            const Vec2 a = walk[k], b = walk[(k + 1) % walk.size()];
            round.push_back(a);
            // The 5 cm of slack keep a piece that merely touches the circle, as it does at a point
            // just pushed out, from getting a detour.
            if (a == b || distance({a, b}, middle, false) > room - 0.05f) continue;
            const Vec2 way = unit(b - a), right = right_of(way);
            // The detour takes the side on which the walk already passes. With a radius of 3 m the
            // room is 3.7 m: the two new points lie 3.7 m to that side, one 3.7 m before the
            // middle and one as far behind it.
            const float side = dot(a - middle, right) < 0 ? -1.0f : 1.0f;
            for (const float along : {-room, room}) round.push_back(middle + right * (side * room) + way * along);
        }
        // The next pillar works on the walk with its detours, not on the one that came in.
        walk = std::move(round);
    }
    return walk;
}

// People also cross the squares: from corner to corner twice, and along two of the sides; or from one corner to the
// other and back. `wide`: 1 begins in the very corners; `shift`: m to one side.
Outline across(const Outline& round, float wide, int way, float shift) {
    constexpr float STRIDE = 11, BESIDE = 3.2f;          // m between two points, at most; m between the way there and the way back
    const size_t n = round.size();
    Vec2 middle;
    for (const Vec2 p : round) middle = middle + p / float(n);
    // Takes four corners out of any number of points: for 8 they are 0, 2, 4 and 6. `wide` draws
    // them towards the mean of all points.
    const auto corner = [&](int quarter) { return middle + (round[n * size_t(quarter) / 4] - middle) * wide; };
    const Vec2 out = right_of(unit(corner(way % 2 + 2) - corner(way % 2))), aside = out * (BESIDE / 2);
    const Vec2 a = corner(way % 2) + out * shift, b = corner(way % 2 + 2) + out * shift;
    // Ways 0 and 1 go along one diagonal and come back 3.2 m beside it. Way 2 goes 0, 2, 3, 1 and
    // home to 0: diagonal, side, diagonal, side.
    const Outline corners = way < 2 ? Outline{a + aside, b + aside, b - aside, a - aside} : Outline{corner(0), corner(2), corner(3), corner(1)};
    Outline walk;
    for (size_t i = 0; i < 4; ++i) {
        const Vec2 from = corners[i], to = corners[(i + 1) % 4];
        // A leg of 30 m gets 3 steps of 10 m. Its end is left out, since the next leg begins
        // there, so the ring has no point twice.
        const int steps = std::max(1, int(std::ceil(length(to - from) / STRIDE)));
        for (int k = 0; k < steps; ++k) walk.push_back(from + (to - from) * (float(k) / float(steps)));
    }
    return walk;
}

// Some squares have a fountain in their middle, or benches.
bool nothing_stands_on(const Outline& walk) {
    constexpr float OF_PROPS = 1, OF_TREES = 0.9f, OF_LANDMARKS = 4;         // m
    for (const Prop& prop : props())
        if (distance(walk, prop.at, true) < OF_PROPS) return false;
    for (const auto& [list, room] : {std::pair{"trees", OF_TREES}, {"landmarks", OF_LANDMARKS}})
        for (const Json& it : plan_json()[list])
            if (distance(walk, point(it["xz"]), true) < room) return false;
    for (const auto& [middle, radius] : pillars())
        if (distance(walk, middle, true) < radius + SHOULDERS) return false;
    // The cells are asked at the walk's points alone, not between them. Longer strides in the
    // walks would make this test coarser.
    return std::all_of(walk.begin(), walk.end(), [](Vec2 p) { return cells().open(p); });
}

Outline over_the_square(const Outline& round) {
    // The first walk that fits wins, so the order of the loops is the order of preference: both
    // diagonals before a single one, then the widest, then the least shift.
    for (const int way : {2, 1, 0})                  // 2: both diagonals
        for (const float wide : {0.86f, 0.8f, 0.74f, 0.68f, 0.62f, 0.56f, 0.5f, 0.44f})
            for (const float shift : {0.0f, 2.0f, -2.0f, 4.0f, -4.0f})
                if (const Outline walk = across(round, wide, way, way < 2 ? shift : 0); nothing_stands_on(walk)) return walk;
    return {};
}

// Round the park, or to the path's other end and back; `shift`: m to one side.
Outline along_the_path(const Outline& path, float shift) {
    constexpr float STRIDE = 6, BESIDE = 0.55f;          // m between two points; m beside the path's middle
    float whole = 0, gone = 0;
    for (size_t i = 1; i < path.size(); ++i) whole += length(path[i] - path[i - 1]);
    // Stretches the stride so that it divides the path evenly: 20 m give 4 strides of 5 m. The
    // path must have some length, or this divides nought by nought.
    const float stride = whole / std::ceil(whole / STRIDE);
    Outline there{path.front()};
    for (size_t i = 1; i < path.size(); ++i) {
        const Vec2 from = path[i - 1], way = path[i] - from;
        // `gone` is the length up to the start of this part, and there.size() the number of the
        // next stride. The centimetre of slack saves the last point from being lost to rounding.
        for (const float far = length(way); gone + far >= stride * float(there.size()) - 0.01f;)
            there.push_back(from + way * ((stride * float(there.size()) - gone) / far));
        gone += length(way);
    }
    const size_t last = there.size() - 1;
    // A path that ends where it began is walked once around, and its last point, the first one
    // again, is left out below.
    const bool round = length(there[0] - there[last]) < 0.5f;
    const auto beside = [&](size_t k, float by) {
        const Vec2 before = there[k > 0 ? k - 1 : round ? last - 1 : 0], after = there[k < last ? k + 1 : last];
        return there[k] + right_of(unit(after - before)) * by;
    };
    Outline walk;
    // An open path is walked out on one side and back on the other, with neither end repeated on
    // the way back: 5 points make 5 out and 3 back.
    for (size_t k = 0; k < last + !round; ++k) walk.push_back(beside(k, round ? shift : shift + BESIDE));
    if (!round)
        for (size_t k = last; k-- > 1;) walk.push_back(beside(k, shift - BESIDE));
    return walk;
}

Outline through_the_park(const Outline& path) {
    // The smallest shifts come first, so that people stay as near to the middle of the path as
    // they can.
    for (const float shift : {0.0f, 0.4f, -0.4f, 0.8f, -0.8f, 1.2f, -1.2f})
        if (const Outline walk = along_the_path(path, shift); nothing_stands_on(walk)) return walk;
    return {};
}

// Rows of stalls run along the longer sides, which come first.
Json car_parks() {
    Json all = Json::array();
    for (const Json& area : plan_json()["areas"]) {
        if (area["kind"] != "parking") continue;
        const Outline ring = outline(area["pts"]);
        // Three corners are enough for a rectangle: 0 and 2 lie opposite each other and give its
        // middle, 0 to 1 the row, 1 to 2 the depth.
        const Vec2 row = ring[1] - ring[0], deep = ring[2] - ring[1];
        all.push_back({{"c", json_of((ring[0] + ring[2]) / 2)}, {"a", json_of(std::atan2(-row.y, row.x))}, {"w", json_of(length(row))}, {"d", json_of(length(deep))}});
    }
    return all;
}

constexpr float START_HEADING = 2.11f;               // over the plaza to the marina

constexpr float PROMENADE = 5;                       // m: wider paths have walks of their own

Json layout() {
    const Json& p = plan_json();
    Json l;
    // These go through as the plan has them. The plan is const here and can't grow a missing key,
    // so each one must be in it.
    for (const char* key : {"origin", "size_m", "start_pos", "respawn", "spawns", "items", "pickups_pos", "specials", "icons", "park_spots",
                            "ramps", "runway", "skyrail", "structures", "berths", "fences"})
        l[key] = p[key];
    l["start_h"] = START_HEADING, l["br"] = p["br_centres"], l["zombie_pts"] = p["mayhem"];
    for (const char* key : {"hotel_top", "helipad", "elevator_up", "elevator_down"}) l[key] = p["hotel"][key];
    for (const Json& walk : p["ped_paths"]) l["ped_paths"].push_back(json_of(around_pillars(outline(walk["pts"]))));
    // Squares get this walk on top of the one around them that was added above.
    for (const Json& walk : p["ped_paths"])
        if (walk.contains("square")) l["ped_paths"].push_back(json_of(over_the_square(outline(walk["pts"]))));
    for (const Json& path : p["paths"])
        if (path["w"] < PROMENADE) l["ped_paths"].push_back(json_of(through_the_park(outline(path["pts"]))));
    // Where nothing fitted, the two searches returned an empty outline. It must go before the game
    // gets the list.
    std::erase(l["ped_paths"].get_ref<Json::array_t&>(), Json::array());
    l["graph"] = graph(), l["marks"] = marks(), l["rails"] = rails();
    l["road_el"] = {{"cross", zebras(true)}, {"stop", stop_lines()}, {"manhole", manholes()}};
    l["lots"] = lots(), l["props"] = street_props(), l["car_parks"] = car_parks();
    add_shops(l);
    return l;
}

void check(const Json& l) {
    std::set<std::string> names;
    // Each shop has exactly one awning, so looking through the awnings covers all shops.
    for (const Json& awning : l["awnings"])
        must(names.insert(awning["name"].get<std::string>()).second, "Two shops are called %s", awning["name"].get<std::string>().c_str());
    for (const Json& door : l["doors"]) {
        // The cell asked is 1.1 m in front of the door, where somebody coming out would stand.
        const Vec2 step = point(door["p"]) + point(door["n"]) * 1.1f;
        must(cells().open(step), "The door at %.0f, %.0f opens into a wall", step.x, step.y);
    }
    for (const Prop& prop : props())
        must(!cells().road(prop.at) && cells().open(prop.at), "%s stands in the way at %.0f, %.0f", prop.kind.c_str(), prop.at.x, prop.at.y);
    must(l["rails"].size() >= 8, "Only %zu rails along the bridges", l["rails"].size());
    must(l["road_el"]["cross"].size() > 200, "Only %zu zebras", l["road_el"]["cross"].size());
}

}  // namespace

void layout_recipes(OrderBook& book) {
    std::vector<std::string> from = HOUSE_SOURCES;
    from.insert(from.end(), {"studio/city/crossings.cpp", "studio/city/neon_signs.cpp", "studio/city/props.cpp"});
    book.add({"city/layout", from, [](Shelf& shelf) {
        const Json l = layout();
        // Before both puts, so that the checks see the layout ahead of anything on the shelf.
        check(l);
        shelf.put("data/qk/layout.json", l.dump());
        // The same crossings once more, but here "u" is the way of the street, while in the layout
        // it is the way that people walk.
        shelf.put("data/t560_cross.json", Json{{"cross", zebras(false)}, {"stop", stop_lines()}}.dump());
    }});
}
