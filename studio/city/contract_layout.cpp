/*
 * Compares the city's layout, its placed things and the numbers of its crowd with what the game
 * relies on, and reports differences through must and through Each objects that are fed one entry
 * at a time. keep_layout and keep_placements are the two ways in. The first lets keep_lists prove
 * that lists and fields exist before the other checks index into them; the second looks for its
 * own lists first. Positions are tested against the grids in CityFiles, cells for what covers the
 * ground and heights for how high it lies. Footprint and Walks turn raw entries into shapes that
 * can be asked about a point.
 */
#include "studio/city/contract.h"

#include "studio/studio.h"

#include <algorithm>
#include <map>
#include <set>
#include <sstream>

// Where the game expects its streets, shops and doors, what stands in the way, and the places that missions and arenas count on.

namespace {

// Lists of places: how many, and what the game reads of each. A name with 3 at its end is a point with a height.
constexpr struct { const char* list; size_t least, most; const char* fields; } LISTS[] = {
    {"spawns",        2,   99,   "pos3 title"},
    {"specials",      8,   99,   "type title pos3 door3"},
    {"items",         25,  999,  "pos3 type title"},
    {"park_spots",    60,  999,  "x z h title"},
    {"car_parks",     3,   99,   "c a w d"},
    {"ramps",         8,   12,   "p d len wid h title"},
    {"br",            62,  62,   "pos3 title"},
    {"stores",        300, 999,  "p a b"},
    {"awnings",       300, 999,  "p a len d col name b"},
    {"doors",         600, 9999, "p n"},
    {"marks",         100, 999,  "k pts w"},
    {"lots",          600, 999,  "c a w d h dist model col"},
    {"props",         500, 9999, "kind p h"},
    {"icons",         12,  99,   ""},
    {"pickups_pos",   20,  30,   ""},
    {"zombie_pts",    6,   10,   ""},
    {"rails",         8,   99,   ""},
    {"ped_paths",     100, 999,  ""},
};
// Each of these must hold three numbers; keep_props later measures its distances from start_pos.
constexpr const char* POINTS[] = {"start_pos", "respawn", "helipad", "elevator_up", "elevator_down"};
constexpr const char* DISTRICTS[] = {"Downtown Calvessa", "Neon Point", "Coral Beach", "Port Lumiere", "Salsa Quarter", "Bay Docks", "Fort Sandpiper Air Base", "Palmetto Beach",
                                     "Coral Key", "Studio Key"};
constexpr const char* BREAKABLE[] = {"Palm", "StreetLamp", "TrafficLight", "Hydrant", "Bin", "Bench", "Planter", "Lounger", "Umbrella", "Bollard", "Rack", "StreetSign", "Glass",
                                     "RoyalPalm", "FlameTree", "ShadeTree", "Hedge", "LawnBed", "PathLamp"};
constexpr const char* ICONS[] = {"fire", "gunmart", "robbery", "clothes", "station", "misc", "race", "asset", "safehouse"};
constexpr const char* ITEMS[] = {"health", "armor", "bribe", "pistol", "smg"};
constexpr const char* MARKS[] = {"runway", "center", "double", "dash"};

// N is deduced from the table, so a new name needs no count beside it. Because `name` is a
// std::string, std::find compares letters and not addresses. Callers also hand in JSON values,
// which are converted to a string on the way.
template <size_t N> bool one_of(const char* const (&names)[N], const std::string& name) { return std::find(std::begin(names), std::end(names), name) != std::end(names); }

// Returns whether the other checks may index the layout without asking again. Only a missing graph
// or road_el, an empty list or an entry without its field makes that false. A count outside its
// range is reported too, but the list can still be read, so the remaining checks go on.
bool keep_lists(const Json& layout) {                // without them there is nothing to look at
    must(layout["origin"] == Json{-728, -840} && layout["size_m"] == Json{1456, 1680}, "The city's grid begins or ends elsewhere");
    for (const char* name : POINTS) must(layout.contains(name) && layout[name].size() == 3, "The layout has no point \"%s\"", name);
    const Json runway = layout.value("runway", Json::object());
    // The angle is kept in radians: 160 degrees are about 2.793, and a thousandth more or less
    // passes. A layout without a runway yields an empty object here, whose missing `p` then fails
    // the comparison.
    must(runway.value("p", Json()) == Json{-574, 540} && std::abs(runway.value("h", 0.0f) - 160 * PI / 180) < 0.001f,
         "The runway lies elsewhere than the game thinks without a layout");
    // The default of 0 makes a missing height fail the first comparison, so absence needs no test
    // of its own.
    must(layout.value("hotel_top", 0.0f) > 4 && layout.value("hotel_top", 99.0f) < 30, "The hotel's roof is not between 4 and 30 m high");
    bool complete = layout.contains("graph") && layout.contains("road_el");
    for (const auto& row : LISTS) {
        const size_t count = layout.contains(row.list) ? layout[row.list].size() : 0;
        must(count >= row.least && count <= row.most, "The layout has %zu %s, not %zu to %zu", count, row.list, row.least, row.most);
        complete = complete && count > 0;
        // An empty list has already spoilt `complete`, and there is no entry whose fields could be
        // counted.
        if (count == 0) continue;
        std::istringstream fields(row.fields);
        for (std::string field; fields >> field;) {
            // "pos3" becomes the field "pos" which must have exactly three numbers, while "title"
            // only has to be there. A real field name that ended in 3 could therefore not be
            // written in the table.
            const bool has_height = field.ends_with("3");
            const std::string name = has_height ? field.substr(0, field.size() - 1) : field;
            size_t without = 0;
            // Adds one for every entry that fails. The presence test stands first, so that the
            // size is read only from a field that exists.
            for (const Json& entry : layout[row.list]) without += !entry.contains(name) || (has_height && entry[name].size() != 3);
            must(without == 0, "%zu of the %s lack \"%s\"", without, row.list, name.c_str());
            complete = complete && without == 0;
        }
    }
    return complete;
}

// The table asks nothing of the entries of icons, pickups_pos and zombie_pts, so their shape is
// tested here, sizes before contents.
void keep_finds(const Json& layout) {
    Each icons("Icons are a point, a known kind and a title"), items("Items are of a known kind"), stashes("Stashes and mayhem lie on the ground");
    Each ramps("Ramps are 12 m long, 2.4 m high and 4 m wide or more");
    // An icon is a bare array: the point at 0, the kind at 1, the title at 2.
    for (const Json& icon : layout["icons"]) icons.is(icon.size() == 3 && icon[0].size() == 3 && one_of(ICONS, icon[1]) && icon[2].is_string(), icon.dump());
    Each services("Garages have a pad, police stations two or three cars");
    for (const Json& it : layout["specials"]) {
        const std::string type = it["type"];
        // Counts no cars where the key is absent, which fails a police station without indexing
        // into nothing.
        const size_t cars = it.contains("cars") ? it["cars"].size() : 0;
        const bool has_pad = it.contains("pad") && it["pad"].size() == 3 && it.contains("pad_h"), has_cars = cars >= 2 && cars <= 3 && it["cars"][0].size() == 3;
        // A garage is judged by its pad alone and a police station by its cars alone; every other
        // type passes.
        services.is(type == "garage" ? has_pad : type != "police" || has_cars, it["title"].get<std::string>());
    }
    for (const Json& item : layout["items"]) items.is(one_of(ITEMS, item["type"]), item["type"].get<std::string>());
    for (const char* list : {"pickups_pos", "zombie_pts"})
        for (const Json& p : layout[list]) stashes.is(p.size() == 3 && p[1] < 1, p.dump());
    // Length and height have to match exactly, as keep_props works out the run-up from the length.
    // The width is only a minimum, and `d` may miss the length of 1 by less than a hundredth.
    for (const Json& ramp : layout["ramps"])
        ramps.is(ramp["len"] == 12 && ramp["h"] == 2.4 && ramp["wid"] >= 4 && std::abs(length(point(ramp["d"])) - 1) < 0.01f, ramp["title"].get<std::string>());
}

void keep_streets(const Json& layout) {
    const Json& graph = layout["graph"];
    Each ends("Streets run from one node to the other, without a point twice"), wide("Streets are 7 to 22 m wide, and open or closed to traffic");
    size_t long_ones = 0, roomy = 0;
    for (const Json& e : graph["edges"]) {
        const Outline line = outline(e["pts"]);
        // An edge stores its ends as indexes into graph["nodes"], under "a" and "b".
        const auto node = [&](const char* end) { return point(graph["nodes"][e[end].get<size_t>()]); };
        // The size is tested first because front and back need at least one point. The order
        // counts as well: a line drawn from b to a fails, even if both of its ends lie on nodes.
        bool good = line.size() >= 2 && length(line.front() - node("a")) < 0.2f && length(line.back() - node("b")) < 0.2f;
        float longest = 0;
        // Refuses neighbouring points 5 cm or less apart and finds the longest straight piece in
        // the same pass.
        for (size_t k = 1; k < line.size(); ++k) good = good && length(line[k] - line[k - 1]) > 0.05f, longest = std::max(longest, length(line[k] - line[k - 1]));
        ends.is(good, e["name"].get<std::string>()), wide.is(e["w"] >= 7 && e["w"] <= 22 && e["ai"].is_boolean(), e["name"].get<std::string>());
        // Two different measures: a street of five pieces of 20 m is 100 m long and counts as a
        // long one, but not as roomy, since no single piece reaches 24 m.
        long_ones += length(line) >= 45, roomy += longest >= 24;
    }
    must(long_ones >= 120, "Only %zu streets are long enough for a bus stop or a telephone", long_ones);
    must(roomy >= 120, "Only %zu streets have a straight part of 24 m: mailboxes and meters stand nowhere else", roomy);
    Each marks("Marks on the streets are of a known kind");
    for (const Json& mark : layout["marks"]) marks.is(one_of(MARKS, mark["k"]) && mark["pts"].size() >= 2, mark["k"].get<std::string>());
    // Order matters in this list: the runway has to be entry 0, not merely somewhere among the
    // marks.
    must(layout["marks"][0]["k"] == "runway", "The first mark is not the runway's");
}

void keep_street_things(const CityFiles& city) {
    Each covers("Manholes lie in the street"), rails("Railings stand on ground no higher than 0.5 m");
    for (const Json& p : city.layout["road_el"]["manhole"]) covers.is(city.cells.road(point(p)), point(p));
    for (const Json& rail : city.layout["rails"])
        for (const Json& p : rail) rails.is(city.heights.at(point(p).x, point(p).y) <= 0.51f, point(p));
}

struct Footprint {                                   // of a house
    Vec2 middle, front;
    float width, depth;
    // Turns a place in the city into metres from the house's middle: x to the left of its front, y
    // out through the front. This holds while `front` has a length of 1.
    Vec2 inside(Vec2 p) const { return {dot(p - middle, left_of(front)), dot(p - middle, front)}; }
    // A house 10 m wide and 8 m deep holds what has |x| below 5 and |y| below 4. `less` draws all
    // four sides in by that much, and a point exactly on a side is outside.
    bool holds(Vec2 p, float less = 0) const { return std::abs(inside(p).x) < width / 2 - less && std::abs(inside(p).y) < depth / 2 - less; }
};
Footprint footprint(const Json& lot) { return {point(lot["c"]), forward(lot["a"]), lot["w"], lot["d"]}; }

void keep_shops(const CityFiles& city) {
    const Json& layout = city.layout;
    // The lot's address is kept beside its footprint so that a shop can later leave out its own
    // house. It stays valid because the layout is not changed here. Lots with no height are open
    // ground and stay out.
    std::vector<std::pair<Footprint, const Json*>> built;
    for (const Json& lot : layout["lots"])
        if (lot["h"] > 0) built.emplace_back(footprint(lot), &lot);
    Each facade("Shops stand on the front of their house, and look straight out of it");
    Each room("Shops have an open wall of 3.8 m or a front of their own"), air("Shops have air before them");
    // Each shop is put into the coordinates of the house that its "b" points to. From there follow
    // the wall it belongs to, the opening in that wall and the air before it.
    for (const Json& store : layout["stores"]) {
        const std::string name = store.value("name", "a shop");
        const Vec2 p = point(store["p"]), out = forward(store["a"]);
        const Json& lot = layout["lots"][store["b"].get<size_t>()];
        const Footprint house = footprint(lot);
        const Vec2 at = house.inside(p), looks{dot(out, left_of(house.front)), dot(out, house.front)};
        // 0.99 is the cosine of about 8 degrees, so a shop may be turned that far from its wall's
        // direction. One that looks out of the back is neither front nor side and fails the next
        // test.
        const bool front = looks.y > 0.99f, side = std::abs(looks.x) > 0.99f;
        // With a house 12 m wide and 10 m deep, a shop on the front has y = 5, one on a side |x| =
        // 6, both within 5 cm.
        facade.is((front && std::abs(at.y - house.depth / 2) < 0.05f) || (side && std::abs(std::abs(at.x) - house.width / 2) < 0.05f), name);
        const Json& walls = city.floors[lot["model"].get<std::string>()];
        const char* const wall_name = front ? "+z" : looks.x > 0 ? "+x" : "-x";
        // A model without that wall counts as having no room. Going on would read a key that is
        // not there.
        if (!walls.contains(wall_name)) { room.is(false, name); continue; }
        const Json& wall = walls[wall_name];
        // How far along the wall the shop stands: left and right on the front, front to back on a
        // side.
        const float along = front ? at.x : at.y;
        // A run is a pair of start and end along the wall. One from -2 to 2 is 4 m wide, so it is
        // large enough, and serves shops between -4.5 and 4.5. A wall with a "shop" of its own
        // needs no run.
        room.is(wall["shop"] || std::any_of(wall["runs"].begin(), wall["runs"].end(), [&](const Json& run) {
            return run[1].get<float>() - run[0].get<float>() >= 3.8f && along > run[0].get<float>() - 2.5f && along < run[1].get<float>() + 2.5f;
        }), name);
        // Tests a point 0.4 m before the shop against the other houses. Distance comes first as
        // the cheap question, so a house whose middle is 60 m or more away is not asked.
        air.is(std::none_of(built.begin(), built.end(), [&](const auto& other) {
            return other.second != &lot && length(other.first.middle - p) < 60 && other.first.holds(p + out * 0.4f);
        }), name);
    }
    Each awnings("Awnings are 1 to 1.8 m deep and carry one line, each another, without a _");
    std::set<std::string> names;
    for (const Json& a : layout["awnings"]) {
        const std::string name = a["name"], paint = a["col"];
        const float deep = a["d"];
        // insert says false for a name already seen, so the second awning of a pair is the one
        // that fails. An empty name or one with a forbidden sign never gets into the set.
        const bool good_name = !name.empty() && name.find_first_of("_\n") == name.npos && names.insert(name).second, on_a_house = a["b"] < layout["lots"].size();
        awnings.is(deep >= 1 && deep <= 1.8f && a["len"] >= 1 && good_name && paint.size() == 7 && paint[0] == '#' && on_a_house, name);
    }
}

void keep_doors(const CityFiles& city) {
    const Json& layout = city.layout;
    Each open("Doors open onto free ground");
    // Must be filled by the loop below before `near` is called, because `near` counts over this
    // list.
    std::vector<Vec2> doors;
    for (const Json& door : layout["doors"]) {
        const Vec2 p = point(door["p"]), n = point(door["n"]);
        doors.push_back(p);
        // The normal needs a length of 1, or the step of 1.1 m would end somewhere else.
        open.is(std::abs(length(n) - 1) < 0.01f && city.cells.open(p + n * 1.1f), p);
    }
    // Walks through all doors on every call. With the largest lists allowed, 999 shops and 9999
    // doors, that is about ten million distances.
    const auto near = [&](Vec2 p, float metres) { return std::count_if(doors.begin(), doors.end(), [&](Vec2 d) { return length(d - p) < metres; }); };
    Each arenas("Around every arena's middle 52 doors have something to find");
    for (const Json& arena : layout["br"]) arenas.is(near(point(arena["pos"]), 285) >= 52, arena["title"].get<std::string>());
    Each urns("Shops have a door within 6 m, for urns beside it", 0.02f);
    for (const Json& store : layout["stores"]) urns.is(near(point(store["p"]), 6) > 0, point(store["p"]));
}

void keep_yards(const Json& layout) {                // ground without a house is filled by its size
    size_t small = 0, middling = 0, large = 0;
    Each districts("Lots lie in one of the ten districts"), sides("Open lots are 3 m wide and deep or more");
    for (const Json& lot : layout["lots"]) {
        districts.is(one_of(DISTRICTS, lot["dist"]), lot["dist"].get<std::string>());
        // Only lots with a house need the second colour; a height of 0 or less means open ground.
        must(lot["h"] <= 0 || lot.contains("accent"), "%s has no second colour for its shop front", lot["model"].get<std::string>().c_str());
        const float w = lot["w"], d = lot["d"];
        // From here on only open lots are measured and counted.
        if (lot["h"] > 0) continue;
        sides.is(w >= 3 && d >= 3, point(lot["c"]));
        // The choice yields the counter itself, so ++ raises the right one. 8 x 8 m is 64 and
        // small, 10 x 12 m is 120 and middling, 20 x 22 m is 440 and large; 70 and 420 themselves
        // are middling.
        ++(w * d < 70 ? small : w * d <= 420 ? middling : large);
    }
    must(small && middling && large, "Of the open lots %zu are small, %zu middling and %zu large: one kind of yard is missing", small, middling, large);
}

void keep_props(const CityFiles& city) {
    constexpr float NEAR_START = 60;                 // m
    const Json& layout = city.layout;
    const Vec2 start = point(layout["start_pos"]);
    std::map<std::string, int> near;
    std::vector<Vec2> places;
    // Spares comparing every prop with every other. Props closer than 0.6 m are in the same square
    // or in adjoining ones, so nine squares suffice; the squares must not become smaller than that
    // distance.
    std::map<std::pair<int, int>, std::vector<Vec2>> by_place;          // in squares of 4 m
    Each known("Things that break are of a known kind"), ground("Things that break stand beside the streets, in front of the houses"), apart("Things that break don't stand in each other");
    Each level("The ground around palms is level enough for a bed", 0.02f);
    for (const Json& prop : layout["props"]) {
        const std::string kind = prop["kind"];
        const Vec2 p = point(prop["p"]);
        known.is(one_of(BREAKABLE, kind), kind);
        ground.is(city.cells.open(p) && !city.cells.road(p), p);
        // Adding even a 0 creates the entry. That is why `contains` further down can tell that a
        // palm stands anywhere, while a count above 0 means near the start.
        near[kind] += length(p - start) < NEAR_START;
        // Rounds down and not towards zero, so that squares are equally large on both sides of it:
        // x = 3 lies in square 0, x = -3 in square -1.
        const int i = int(std::floor(p.x / 4)), j = int(std::floor(p.y / 4));
        bool alone = true;
        // k counts through the 3 x 3 squares: k = 5 gives 5 % 3 - 1 = 1 and 5 / 3 - 1 = 0, the
        // next square in x.
        for (int k = 0; k < 9; ++k)
            for (const Vec2 other : by_place[{i + k % 3 - 1, j + k / 3 - 1}]) alone = alone && length(other - p) > 0.6f;
        apart.is(alone, p);
        // Comes after the test, or the prop would find itself at distance 0. Of two that stand too
        // close, the later one is named.
        by_place[{i, j}].push_back(p), places.push_back(p);
        if (kind != "Palm") continue;
        // Asks in eight directions, 1.12 m out. Only ground that falls counts: 7 cm lower passes,
        // 9 cm does not, and higher ground is no matter here.
        for (int k = 0; k < 8; ++k) {
            const Vec2 around = p + forward(float(k) * PI / 4) * 1.12f;
            level.is(city.heights.at(p.x, p.y) - city.heights.at(around.x, around.y) <= 0.08f, p);
        }
    }
    for (const char* kind : {"Glass", "StreetLamp"}) must(near[kind] > 0, "There is no %s within %.0f m of the start", kind, NEAR_START);
    must(near.contains("Palm"), "The city has no palm");

    // Needs the finished `places`, so everything that calls it stands after the loop over the
    // props.
    const auto free = [&](Vec2 p, float room) { return std::none_of(places.begin(), places.end(), [&](Vec2 prop) { return length(prop - p) < room; }); };
    Each bodies("Nothing stands where people and things appear"), cars("Nothing stands on parking spots"), jumps("Nothing stands before and behind ramps");
    for (const char* list : {"spawns", "items"})
        for (const Json& it : layout[list]) bodies.is(free(point(it["pos"]), 0.6f), it["title"].get<std::string>());
    for (const Json& it : layout["pickups_pos"]) bodies.is(free(point(it), 0.6f), point(it));
    for (const Json& spot : layout["park_spots"]) {
        // Three circles of 1.2 m, in the middle and 1.3 m to either end, cover 2.5 m each way and
        // so 5 m of length.
        const Vec2 p{spot["x"], spot["z"]}, way = forward(spot["h"]);
        cars.is(free(p, 1.2f) && free(p + way * 1.3f, 1.2f) && free(p - way * 1.3f, 1.2f), p);
    }
    Each doorsteps("Shops have 2 m before their door, garages 3.6 m around their pad");
    for (const Json& icon : layout["icons"]) doorsteps.is(free(point(icon[0]), 2), icon[2].get<std::string>());
    for (const Json& it : layout["specials"])
        if (it.contains("pad")) doorsteps.is(free(point(it["pad"]), 3.6f), it["title"].get<std::string>());
    for (const Json& ramp : layout["ramps"]) {
        const Vec2 p = point(ramp["p"]), way = point(ramp["d"]);
        const float half = ramp["len"].get<float>() / 2;
        // For a ramp of 12 m, `half` is 6 and the places are -36, -26, -16 and -7.5 m before its
        // middle and 10 m behind it. Each has to be open ground as well as clear of props.
        for (const float s : {-half - 30, -half - 20, -half - 10, -half - 1.5f, half + 4})
            jumps.is(free(p + way * s, 1.6f) && city.cells.open(p + way * s), ramp["title"].get<std::string>());
    }
}

// Keeps every ring with the box around it, so that asking about a point is cheap for the rings
// that are far off.
class Walks {                                        // the closed lines along which people go
public:
    explicit Walks(const Json& layout) {
        for (const Json& walk : layout["ped_paths"]) {
            // The box starts inside out, so the first point sets both corners. A ring without
            // points keeps it that way and can block nothing.
            Walk w{outline(walk), {1e9f, 1e9f}, {-1e9f, -1e9f}};
            for (const Vec2 p : w.ring) w.low = {std::min(w.low.x, p.x), std::min(w.low.y, p.y)}, w.high = {std::max(w.high.x, p.x), std::max(w.high.y, p.y)};
            _all.push_back(std::move(w));
        }
    }
    // True if no ring comes nearer than `room`. The box, widened by `room`, is asked before the
    // distance to the ring, which has to look at its points.
    bool clear(Vec2 p, float room) const {
        return std::none_of(_all.begin(), _all.end(), [&](const Walk& w) {
            return p.x > w.low.x - room && p.y > w.low.y - room && p.x < w.high.x + room && p.y < w.high.y + room && distance(w.ring, p, true) < room;
        });
    }

private:
    struct Walk { Outline ring; Vec2 low, high; };
    std::vector<Walk> _all;
};

void keep_walks(const CityFiles& city) {
    Each steps("People walk in steps of 3 to 20 m", 0.05f), strip("Walks lie 4 m behind the kerb", 0.15f), free("Nothing stands where people walk");
    size_t leaning = 0, playing = 0;
    for (const Json& walk : city.layout["ped_paths"]) {
        const Outline ring = outline(walk);
        must(ring.size() >= 3, "A walk has only %zu points", ring.size());
        for (size_t k = 0; k < ring.size(); ++k) {
            // The modulo joins the last point to the first, as the rings are closed.
            const Vec2 a = ring[k], b = ring[(k + 1) % ring.size()], way = unit(b - a), middle = (a + b) / 2;
            steps.is(length(b - a) >= 3 && length(b - a) <= 20, a);
            // Feels outwards to both sides at once, 0.25 m at a time, until one side meets a
            // street.
            float kerb = 0;
            while (kerb < 12 && !city.cells.road(middle + right_of(way) * kerb) && !city.cells.road(middle - right_of(way) * kerb)) kerb += 0.25f;
            // A `kerb` of 12 means that no street was found, so such a walk is not judged.
            // Otherwise steps from 3.25 to 4.75 m pass.
            if (kerb < 12) strip.is(std::abs(kerb - 4) < 0.9f, middle);
            for (const float side : {-1.0f, 1.0f}) {
                const auto at = [&](float metres) { return city.cells.at(middle + right_of(way) * (side * metres)); };
                // Each piece of a walk can add two to either count, one for each side.
                leaning += bool(at(2.2f) & Cells::BUILT), playing += (at(2.1f) & Cells::WALK) && !(at(2.1f) & Cells::ROAD);
            }
        }
    }
    const Walks walks(city.layout);
    for (const Json& prop : city.layout["props"]) free.is(walks.clear(point(prop["p"]), 0.65f), prop["kind"].get<std::string>() + " at " + prop["p"].dump());
    must(leaning > 200 && playing > 1000, "Beside walks there are %zu walls to lean on and %zu places to play music", leaning, playing);
}

// ---- promenade, landmarks, trees

struct Room { const char* kind; float radius; };     // m between a thing and the lines that people walk along
constexpr Room LANDMARKS[] = {{"ferris", 2.4f}, {"fountain_park", 2.4f}, {"playground", 3.5f}, {"skatepark", 2.4f}, {"tennis", 2.4f}, {"outdoorgym", 2.4f}, {"cinema", 2.4f}};
constexpr Room TREES[] = {{"royal_palm", 0.85f}, {"coconut", 0.85f}, {"fan_palm", 0.85f}, {"sabal", 0.85f}, {"mahogany", 0.85f}, {"poinciana", 0.85f}, {"seagrape", 0.85f},
                          {"bush_bougainvillea", 0.7f}, {"bush_hibiscus", 0.7f}};
constexpr Room PROPS[] = {{"BenchPark", 0.7f}, {"LampPromenade", 0.4f}, {"BinOrnate", 0.7f}, {"BikeRack", 0.7f}, {"UmbrellaCafe", 0.55f}, {"PatioTable", 0.55f}, {"PatioChair", 0.55f},
                          {"HotDogCart", 0.7f}, {"FlowerBedRound", 1.15f}, {"CafeSign", 0.7f}, {"LifeguardTower", 1.15f}, {"PlanterUrn", 0.7f}, {"BeachUmbrella", 0.8f}};

// `kinds` gives both the names allowed and the room that each needs. With `all_of_them` a kind
// that is never placed is reported as well.
template <size_t N> void keep_kinds(const CityFiles& city, const char* list, const Room (&kinds)[N], bool all_of_them) {
    Each known("Placed things are of a known kind"), clear("Placed things stand beside the walks, on dry ground and off the streets");
    const Walks walks(city.layout);
    std::set<std::string> used;
    for (const Json& it : city.placements[list]) {
        const std::string kind = it["kind"];
        const Vec2 p = point(it["xz"]);
        const auto room = std::find_if(std::begin(kinds), std::end(kinds), [&](const Room& r) { return kind == r.kind; });
        known.is(room != std::end(kinds), kind);
        // An unknown kind has no radius; going on would read past the end of the table.
        if (room == std::end(kinds)) continue;
        used.insert(kind);
        clear.is(city.cells.open(p) && !city.cells.road(p) && walks.clear(p, room->radius), kind + " at " + it["xz"].dump());
    }
    for (const Room& kind : kinds) must(!all_of_them || used.contains(kind.kind), "No %s stands anywhere", kind.kind);
}

// The stations are taken in their stored order, and each is measured against the one before it.
void keep_promenade(const CityFiles& city) {
    const Json& promenade = city.placements["promenade"];
    must(promenade["walk_width"] == 10 && promenade["length_m"] > 300, "The promenade is not 10 m wide, or shorter than 300 m");
    Each across("The promenade has a station every 4 m, with the ways across and along it"), flat("The promenade is level from edge to edge");
    const Json* before = nullptr;
    for (const Json& s : promenade["stations"]) {
        // `over` points across the walk and `on` along it. Both need a length of 1, since the next
        // loop multiplies `over` by metres.
        const Vec2 p{s["x"], s["z"]}, over{s["px"], s["pz"]}, on{s["tx"], s["tz"]};
        across.is(std::abs(length(over) - 1) < 0.01f && std::abs(length(on) - 1) < 0.01f && std::abs(dot(over, on)) < 0.02f && s["width"] == 24 &&
                      (!before || length(p - Vec2{(*before)["x"], (*before)["z"]}) < 4.05f), p);
        float low = 1e9f, high = -1e9f;
        // Eleven samples from one edge of the 10 m to the other.
        for (float side = -5; side <= 5; side += 1) {
            const Vec2 q = p + over * side;
            low = std::min(low, city.heights.at(q.x, q.y)), high = std::max(high, city.heights.at(q.x, q.y));
        }
        flat.is(high - low <= 0.05f, p);
        before = &s;
    }
}

void keep_crowd(const Json& crowd) {
    const auto has = [](const Json& in, const char* what, std::initializer_list<const char*> keys) {
        for (const char* key : keys) must(in.contains(key) && !in[key].is_null(), "The crowd's %s lack \"%s\"", what, key);
    };
    has(crowd, "numbers", {"seed", "spawn_radius", "spawn_min_spacing", "full_rate_distance", "initial_near_target", "profiles"});
    // The lines below index into both of these, so without them there is nothing more to ask.
    if (!crowd.contains("profiles") || !crowd.contains("initial_near_target")) return;
    has(crowd["initial_near_target"], "first numbers", {"android", "mobile", "web", "native"}), has(crowd["profiles"], "profiles", {"android", "mobile", "web", "native"});
    // Goes through all profiles found, also any beyond the four that have to exist.
    for (const auto& [name, profile] : crowd["profiles"].items()) has(profile, name.c_str(), {"base", "max", "near_full_rate", "birds"});
}

}  // namespace

// keep_lists has to run first: the rest index lists and fields without asking whether they exist.
void keep_layout(const CityFiles& city) {
    if (!keep_lists(city.layout)) return;
    keep_finds(city.layout), keep_streets(city.layout), keep_street_things(city), keep_shops(city), keep_doors(city), keep_yards(city.layout), keep_props(city), keep_walks(city);
}

// Names the first missing list and stops, because the checks that follow read these lists
// directly.
void keep_placements(const CityFiles& city) {
    for (const char* list : {"promenade", "landmarks", "trees", "props", "shops", "infill", "npc", "breakables"})
        if (!city.placements.contains(list)) return must(false, "The placements lack \"%s\"", list);
    keep_promenade(city);
    keep_kinds(city, "landmarks", LANDMARKS, true), keep_kinds(city, "trees", TREES, true), keep_kinds(city, "props", PROPS, false);
    Each cafes("Cafes stand 3 m beside the walks");
    const Walks walks(city.layout);
    for (const Json& cafe : city.placements["shops"]) cafes.is(walks.clear(point(cafe["xz"]), 3), point(cafe["xz"]));
    const Json& marks = city.placements["landmarks"];
    // Searches within the id, so words before or after "starlite" do no harm.
    const auto is_starlite = [](const Json& mark) { return mark["id"].get<std::string>().find("starlite") != std::string::npos; };
    must(std::any_of(marks.begin(), marks.end(), is_starlite), "No landmark is the Starlite cinema");
    keep_crowd(city.crowd);
}
