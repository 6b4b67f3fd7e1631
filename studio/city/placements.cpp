/*
 * Works out from the plan where furniture, bushes, small shops and walking rounds go, and writes
 * them as JSON for the game. The furnish functions propose places by walking along lines or round
 * squares, and Furniture::add drops each one that fails its tests, so a proposal is no promise.
 * Bushes and shops have tests of their own. All of them read the same plan, cells and props and
 * use no random numbers. The crowd's figures are fixed and go into a second file.
 */
#include "studio/city/cells.h"
#include "studio/city/plan.h"
#include "studio/city/props.h"
#include "studio/city/recipes.h"

#include "platform/json.h"

#include <algorithm>

// Where the finer things of the city stand, and how many people it holds.

namespace {

Json promenade() {
    const Json& p = plan_json()["promenade"];
    const Outline line = outline(p["line"]);
    Json stations = Json::array();
    for (size_t i = 0; i < line.size(); ++i) {
        // The direction at a point runs from the point before to the point after, which smooths
        // the corners; at either end the point itself stands in for the missing neighbour. The y
        // of a plan point is written as z.
        const Vec2 way = unit(line[std::min(i + 1, line.size() - 1)] - line[i ? i - 1 : 0]), across = right_of(way);
        stations.push_back({{"x", json_of(line[i].x)}, {"z", json_of(line[i].y)}, {"px", json_of(across.x)}, {"pz", json_of(across.y)},
                            {"tx", json_of(way.x)}, {"tz", json_of(way.y)}, {"width", p["width"]}});
        // Stations are meant to follow each other at no more than 4 m; the 0.05 leaves room for
        // rounding.
        if (i) must(length(line[i] - line[i - 1]) < 4.05f, "The promenade has a gap at %.0f, %.0f", line[i].x, line[i].y);
    }
    return {{"stations", stations}, {"walk_width", p["walk_width"]}, {"length_m", json_of(length(line))}};
}

// Whoever walks by keeps his way: the game would push aside what stands too near.
bool beside_walks(Vec2 at, float room) {
    for (const Json& walk : plan_json()["ped_paths"]) {
        const Outline line = outline(walk["pts"]);
        // A quick look at the corners spares most of the exact distances. It relies on corners at
        // most 40 m apart, the closing stretch included: a longer stretch could pass close by
        // while both its ends are too far off to count.
        const bool close = std::any_of(line.begin(), line.end(), [&](Vec2 p) { return length(p - at) < 20 + room; });
        if (close && distance(line, at, true) < room) return false;
    }
    return true;
}

// The street's own things come first: no second bench beside a bench, and no lamp under a lamp.
bool beside_props(Vec2 at, std::string_view kind) {
    // Kinds outside these three families get a blank, which never counts as alike, so they need
    // only the short distance.
    const auto family = [](std::string_view name) { return name.find("Lamp") != name.npos ? 'l' : name.starts_with("Bench") ? 'b' : name.starts_with("Bin") ? 'w' : ' '; };
    constexpr float ALIKE = 9, OTHERS = 1.3f;     // m
    // True means that something is too near, the reverse of beside_walks. A bench 8 m from another
    // bench is refused, but 8 m from a lamp it may stand.
    return std::any_of(props().begin(), props().end(), [&](const Prop& prop) {
        const bool alike = family(kind) != ' ' && family(prop.kind) == family(kind);
        return length(prop.at - at) < (alike ? ALIKE : OTHERS);
    });
}

// Lamps, benches and all that makes a walk pleasant.
class Furniture {
public:
    Json list = Json::array();

    // Drops the piece silently unless it is on walkable ground off the road and clear of walks,
    // props, trees and landmarks. It does not look at `list`, so pieces placed here are not kept
    // apart from each other; the callers' spacing has to do that.
    void add(const char* kind, Vec2 at, float yaw) {
        const uint8_t ground = cells().at(at);
        if (!(ground & Cells::WALK) || ground & Cells::ROAD || !beside_walks(at, 1.2f) || beside_props(at, kind)) return;
        for (const Json& tree : plan_json()["trees"])
            if (length(point(tree["xz"]) - at) < 1.6f) return;
        // A landmark counts as a circle round its longer side: 10 by 6 m keeps furniture 6 m from
        // its middle.
        for (const Json& mark : plan_json()["landmarks"])
            if (length(point(mark["xz"]) - at) < std::max(mark["size"][0].get<float>(), mark["size"][1].get<float>()) / 2 + 1) return;
        list.push_back({{"kind", kind}, {"xz", json_of(at)}, {"yaw", json_of(yaw)}, {"scale", 1}});
    }
};

// Along the promenade lamps stand on both edges in turn; benches look at the sea.
void furnish_promenade(Furniture& f) {
    const Json& p = plan_json()["promenade"];
    const Outline line = outline(p["line"]);
    const float edge = p["walk_width"].get<float>() / 2 - 0.6f;
    int number = 0;
    // `number` counts places, not pieces, so a refused piece does not shift the rhythm of those
    // after it.
    for (float s = 6; s < length(line) - 6; s += 8, ++number) {
        const Station here = along(line, s);
        const Vec2 across = right_of(here.way);
        // Sand 14 m to the right means that the sea is on the right; otherwise it is taken to be
        // on the left.
        const float sea = cells().at(here.at + across * 14) & Cells::SAND ? 1 : -1;
        // Even places get a lamp, every 16 m and on alternate edges. Odd ones get a bench at the
        // sea's edge, with a bin at every fourth. Carts and racks go to the opposite edge, which
        // is why place 5 can have both a bench and a cart.
        if (number % 2 == 0) f.add("LampPromenade", here.at + across * (edge * (number % 4 ? 1.0f : -1.0f)), 0);
        else f.add(number % 8 == 7 ? "BinOrnate" : "BenchPark", here.at + across * (edge * sea), heading_of(across * sea));
        if (number % 16 == 5) f.add("HotDogCart", here.at - across * (edge * sea), heading_of(across * sea));
        if (number % 10 == 3) f.add("BikeRack", here.at - across * (edge * sea), heading_of(across * sea));
        if (number % 3 == 1) f.add("BeachUmbrella", here.at + across * ((12 + float(number % 4)) * sea), 0);
    }
}

void furnish_parks(Furniture& f) {
    for (const Json& path : plan_json()["paths"]) {
        // The promenade is also among the paths and has been furnished already.
        if (path["name"] == plan_json()["promenade"]["name"]) continue;
        const Outline line = outline(path["pts"]);
        const float beside = path["w"].get<float>() / 2 + 0.7f;
        int number = 0;
        for (float s = 8; s < length(line) - 8; s += 11, ++number) {
            const Station here = along(line, s);
            // The sides alternate and the row has six entries, so lamps and flower beds always
            // fall to the left of the path, benches and bins to the right. An odd number of
            // entries would mix them.
            const Vec2 side = right_of(here.way) * (number % 2 ? 1.0f : -1.0f);
            constexpr const char* ROW[] = {"LampPromenade", "BenchPark", "FlowerBedRound", "BenchPark", "LampPromenade", "BinOrnate"};
            f.add(ROW[number % 6], here.at + side * (beside + (number % 6 == 2 ? 0.8f : 0)), heading_of(side * -1));
        }
    }
}

void add_table(Furniture& f, Vec2 table, Vec2 front) {
    const Vec2 side = right_of(front);
    f.add("PatioTable", table, heading_of(front)), f.add("UmbrellaCafe", table - front * 0.9f, 0);
    // The chairs stand 1 m to either side and face the table. Each piece is tested by itself, so a
    // table in a tight spot may lack a chair or its umbrella.
    for (const float seat : {-1.0f, 1.0f}) f.add("PatioChair", table + side * seat, heading_of(side * (seat > 0 ? -1.0f : 1.0f)));
}

// Tables under umbrellas before every cafe.
void furnish_cafes(Furniture& f) {
    for (const Json& cafe : plan_json()["cafes"]) {
        const Vec2 middle = point(cafe["xz"]), front = forward(cafe["yaw"]), side = right_of(front);
        for (const float x : {-2.6f, 2.6f}) add_table(f, middle + front * 5 + side * x, front);
        for (const float x : {-4.4f, 4.4f}) f.add("PlanterUrn", middle + front * 3.9f + side * x, 0);
        f.add("CafeSign", middle + front * 6.4f, cafe["yaw"]);
    }
}

// On the first square people drink their coffee out of the wind: behind the panes of props.cpp, from a cart.
void furnish_first_square(Furniture& f) {
    constexpr Vec2 CORNER{22.4f, -15.2f};            // the first table
    for (const float x : {0.0f, 4.0f, 8.0f})
        for (const float z : {0.0f, -3.8f})
            if (x < 8 || z < 0) add_table(f, CORNER + Vec2{x, z}, {0, 1});
    f.add("HotDogCart", CORNER + Vec2{8.4f, 0.2f}, -PI / 2);
    for (const float x : {-2.0f, 2.0f, 6.0f, 10.0f}) f.add("PlanterUrn", CORNER + Vec2{x, -6.6f}, 0);
}

// Round squares are bare within: there people sit round the middle, stroll about it, and have their coffee further out.
struct RoundSquare { Vec2 middle; float seats, stroll, tables; bool wide, crossed; };       // m from the middle; crossed: walks lead over it
// The seats and the walking round share these radii. `stroll` must stay between `seats` and
// `tables`, or people would walk through the furniture; a crossed square has no round, so its 0 is
// not used.
constexpr RoundSquare ROUND_SQUARES[] = {
    {{45, -634},   12.6f, 14.7f, 23,    true,  false},       // Place des Etoiles, with the trees of props.cpp between the tables
    {{-299, 249},   6.6f,  8.8f, 11.4f, false, false},       // Plaza del Sol
    {{284, -257},   7.2f,  0,    11.4f, false, true},        // Neon Crown Plaza
};

void furnish_round_squares(Furniture& f) {
    for (const RoundSquare& square : ROUND_SQUARES) {
        const int seats = square.wide ? 16 : 8;
        for (int k = 0; k < seats; ++k) {
            // On a crossed square the seats turn by half a step, 22.5 degrees with eight of them,
            // which leaves the directions along the axes open.
            const Vec2 out = forward((float(k) + (square.crossed ? 0.5f : 0)) * 2 * PI / float(seats));
            f.add(k % 2 == 0 ? "BenchPark" : k % 4 == 1 ? "FlowerBedRound" : "LampPromenade", square.middle + out * square.seats, heading_of(out * -1));
        }
        // The tables stand on the diagonals: at all four, or at two opposite ones where walks
        // cross.
        for (int k = 0; k < 4; k += square.crossed ? 2 : 1) {
            const Vec2 out = forward(PI / 4 + float(k) * PI / 2), side = right_of(out), middle = square.middle + out * square.tables;
            const float half = square.wide ? 4.2f : 2.1f;
            // copysign pushes each urn outwards from its table: tables at 2.1 on either side have
            // urns at 4.5.
            for (const float x : {-half, half}) add_table(f, middle + side * x, out * -1), f.add("PlanterUrn", middle + side * (x + std::copysign(2.4f, x)), 0);
            f.add("LampPromenade", middle + (square.wide ? out * 3.8f : side * 5.4f), 0);         // not between the tables and what one looks at
            // Only the wide square goes on to a middle table and a second row of two, 3.8 m
            // further out, which makes five tables in each group.
            if (!square.wide) continue;
            add_table(f, middle, out * -1);
            for (const float x : {-2.1f, 2.1f}) add_table(f, middle + side * x + out * 3.8f, out * -1);
            f.add(k % 2 ? "HotDogCart" : "CafeSign", middle + side * 5.4f + out * 3.6f, heading_of(out * -1));
        }
    }
}

// The trees of the plan, and bushes on the lawns beside the paths.
Json trees() {
    constexpr float EVERY = 7, APART = 2.2f;      // m
    constexpr const char* BUSHES[] = {"bush_bougainvillea", "bush_hibiscus", "bush_hibiscus"};
    // A copy of the plan's trees, to which the bushes are added. `alone` searches this growing
    // list and so keeps bushes apart from trees and from each other.
    Json list = plan_json()["trees"];
    for (const Json& path : plan_json()["paths"]) {
        const Outline line = outline(path["pts"]);
        int number = 0;
        for (float s = 4; s < length(line) - 4; s += EVERY, ++number) {
            const Station here = along(line, s);
            const Vec2 at = here.at + right_of(here.way) * ((number % 2 ? 1.0f : -1.0f) * (path["w"].get<float>() / 2 + 2.4f));
            const bool alone = std::none_of(list.begin(), list.end(), [&](const Json& other) { return length(point(other["xz"]) - at) < APART; });
            // The comparison is exact: a cell that has any other mark besides LAWN is refused. The
            // kind, yaw and scale come from the place's number, which makes the result the same on
            // every run.
            if (cells().at(at) == Cells::LAWN && alone && beside_walks(at, 1.2f) && !beside_props(at, "Bush"))
                list.push_back({{"kind", BUSHES[number % 3]}, {"xz", json_of(at)}, {"yaw", json_of(float(number % 6))}, {"scale", json_of(0.9f + 0.1f * float(number % 5))}});
        }
    }
    return list;
}

// Up one side of the promenade and down the other, and round the middles of squares.
Json strollers() {
    constexpr float ASIDE = 1.7f, STEP = 6;       // m
    const Outline line = outline(plan_json()["promenade"]["line"]);
    Outline there, back;
    for (float s = 3; s < length(line) - 3; s += STEP) {
        const Station here = along(line, s);
        there.push_back(here.at + right_of(here.way) * ASIDE), back.push_back(here.at - right_of(here.way) * ASIDE);
    }
    // The second side is added backwards, so that the walk turns at the far end instead of leaping
    // back to the start.
    there.insert(there.end(), back.rbegin(), back.rend());
    Json walks = Json::array({{{"role", "walk_path"}, {"pts", json_of(there)}}});
    for (const RoundSquare& square : ROUND_SQUARES) {
        if (square.crossed) continue;
        Outline round;
        // Twenty-four points, 15 degrees apart.
        for (int k = 0; k < 24; ++k) round.push_back(square.middle + forward(float(k) * PI / 12) * square.stroll);
        walks.push_back({{"role", "walk_path"}, {"pts", json_of(round)}});
    }
    return walks;
}

// Small shops in gaps between houses.
Json infill() {
    constexpr float WIDE = 9, DEEP = 7, MARGIN = 1, EVERY = 2, APART = 120, NEIGHBOUR = 20;        // m
    constexpr size_t MOST = 9;
    Json list = Json::array();
    const auto fits = [&](Vec2 middle, Vec2 front) {
        if (!beside_walks(middle, 6)) return false;
        for (const float side : {1.0f, -1.0f}) {
            bool house = false;
            // Looks sideways from 5.5 m to 19.5 m for a building. Both sides need one, since a
            // shop is to fill a gap and not stand alone.
            for (float x = WIDE / 2 + 1; x < NEIGHBOUR && !house; x += 1) house = cells().at(middle + right_of(front) * (x * side)) & Cells::BUILT;
            if (!house) return false;
        }
        // Tests the ground every metre, with 1 m to spare at the sides and back and 2 m in front.
        // One cell of road or sand, or one that cannot be walked on, rules the place out.
        for (float x = -WIDE / 2 - MARGIN; x <= WIDE / 2 + MARGIN; x += 1)
            for (float z = -DEEP / 2 - MARGIN; z <= DEEP / 2 + 2; z += 1)
                if (const Vec2 p = middle + right_of(front) * x + front * z; !(cells().at(p) & Cells::WALK) || cells().at(p) & (Cells::ROAD | Cells::SAND)) return false;
        const auto inside = [&](Vec2 p) { return std::abs(dot(p - middle, front)) < DEEP / 2 + 2 && std::abs(dot(p - middle, right_of(front))) < WIDE / 2 + 2; };
        return std::none_of(props().begin(), props().end(), [&](const Prop& prop) { return inside(prop.at); }) &&
               std::none_of(plan_json()["landmarks"].begin(), plan_json()["landmarks"].end(), [&](const Json& mark) { return length(point(mark["xz"]) - middle) < 26; });
    };
    for (const Street& street : plan().streets)
        for (float s = 14; s < length(street.line) - 14; s += EVERY)
            for (const float side : {1.0f, -1.0f}) {
                const Station here = along(street.line, s);
                // The front of the shop lies 7.5 m from the edge of the street, and half its depth
                // leads on to the middle.
                const Vec2 out = right_of(here.way) * side, middle = here.at + out * (street.width / 2 + 7.5f + DEEP / 2);
                const bool alone = std::none_of(list.begin(), list.end(), [&](const Json& other) { return length(point(other["xz"]) - middle) < APART; });
                // The first place that fits wins, so the order of the streets decides which gaps
                // are filled. The costly `fits` comes last and is skipped near an earlier shop or
                // once there are nine.
                if (list.size() < MOST && alone && fits(middle, out * -1)) list.push_back({{"xz", json_of(middle)}, {"yaw", json_of(heading_of(out * -1))}});
            }
    return list;
}

Json furniture() {
    Furniture f;
    // The order of these calls sets only the order in the file, as `add` never looks at what is
    // already listed.
    furnish_promenade(f), furnish_parks(f), furnish_cafes(f), furnish_first_square(f), furnish_round_squares(f);
    return f.list;
}

Json crowd() {
    const auto profile = [](int base, int max, int near, int birds) {
        return Json{{"base", base}, {"max", max}, {"near_full_rate", near}, {"birds", birds}};
    };
    return {{"seed", 3580},
            {"spawn_radius", 110},
            {"spawn_min_spacing", 4.0},
            {"full_rate_distance", 45},
            {"initial_near_target", {{"android", 18}, {"mobile", 14}, {"web", 24}, {"native", 44}}},
            {"profiles", {{"android", profile(34, 40, 8, 6)}, {"mobile", profile(26, 30, 6, 5)},
                          {"web", profile(44, 50, 12, 8)}, {"native", profile(90, 90, 24, 10)}}}};
}

}  // namespace

void placement_recipes(OrderBook& book) {
    // The names are the plan and the sources that the result is worked out from; a helper that
    // begins to read something else needs it added here.
    book.add({"city/placements", {"studio/city/plan/plan.json", "studio/city/plan.cpp", "studio/city/cells.cpp", "studio/city/crossings.cpp", "studio/city/props.cpp"}, [](Shelf& shelf) {
        const Json& p = plan_json();
        const Json none = Json::array();
        // The plan's cafes go out under the name "shops", while the shops found by infill have a
        // list of their own.
        const Json all = {{"promenade", promenade()}, {"landmarks", p["landmarks"]}, {"shops", p["cafes"]}, {"infill", infill()},
                          {"trees", trees()}, {"props", furniture()}, {"npc", strollers()}, {"breakables", none}};
        shelf.put("data/t549/placements.json", all.dump());
        shelf.put("data/city_presence_t358.json", crowd().dump(1));
    }});
}
