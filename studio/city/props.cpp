#include "studio/city/props.h"

#include "studio/city/cells.h"
#include "studio/city/crossings.h"
#include "studio/city/heights.h"

#include "platform/json.h"

#include <algorithm>

namespace {

// How often each kind stands along a street, and how far behind the kerb.
struct Row { const char* kind; float every, behind, room; bool turned; };    // m; turned: it faces the sidewalk, not the street
constexpr Row ROWS[] = {
    {"Hydrant", 78, 0.7f, 0.4f, false},
    {"Bin",     52, 1.0f, 0.4f, true},
    {"Bench",   40, 1.1f, 1.0f, true},
    {"Rack",   170, 1.0f, 1.0f, true},
};
constexpr const char* PALM_STREETS[] = {"Palm Drive", "Sunset Drive", "Malecon", "Seaview Avenue", "Calvessa Boulevard", "Avenue des Palmes"};
constexpr const char* FLOWERING = "Calvessa Boulevard";
constexpr float FROM_JUNCTION = 11;                  // m that corners stay free
constexpr float SIGNAL_BEHIND = 0.8f, SIGN_BEHIND = 1.0f;
constexpr Rect BAYFRONT{{234, 614}, {14, 32}};      // stays bare, before the painted wall with the neon name

// The beach goes on below the water.
bool in_the_surf(Vec2 at) {
    constexpr float WET = -0.3f;                     // m: the sea lies a little lower
    return cells().at(at) == Cells::BEACH && heights().at(at.x, at.y) < WET;
}

// Beside the street with all four corners, and clear of the elevated railway: its pillars, for lamps also its deck.
bool fits(const Prop& prop, float room) {
    const Vec2 in = prop.at - BAYFRONT.at;
    if (in.x >= 0 && in.y >= 0 && in.x <= BAYFRONT.size.x && in.y <= BAYFRONT.size.y) return false;
    const Vec2 ahead = forward(prop.heading) * std::min(room, 0.35f), beside = right_of(forward(prop.heading)) * (room * 0.85f);
    for (const Vec2 corner : {ahead + beside, ahead - beside, beside - ahead, ahead * -1 - beside})
        if (!cells().open(prop.at + corner) || cells().road(prop.at + corner)) return false;
    if (in_the_surf(prop.at)) return false;
    const Json& rail = plan_json()["skyrail"];
    const float clear = rail["pillar_r"].get<float>() + room + 0.2f;
    for (const Json& pillar : rail["pillars"])
        if (length(point(pillar) - prop.at) < clear) return false;
    const float crown = prop.kind == "FlameTree" || prop.kind == "RoyalPalm" ? 3.8f : prop.kind == "StreetLamp" || prop.kind == "TrafficLight" ? 0.4f : -1;
    return crown < 0 || distance(outline(rail["line"]), prop.at) > rail["deck_w"].get<float>() / 2 + crown;
}

// Where cars jump nothing stands before and behind the ramp.
bool before_a_ramp(Vec2 at) {
    constexpr float RUN_UP = RAMP_RUN_UP + 3, BESIDE = 7;    // m
    return std::any_of(plan_json()["ramps"].begin(), plan_json()["ramps"].end(), [&](const Json& ramp) {
        const Vec2 off = at - point(ramp["p"]), way = point(ramp["d"]);
        return std::abs(dot(off, way)) < RUN_UP && std::abs(dot(off, right_of(way))) < BESIDE;
    });
}

class Placer {
public:
    std::vector<Prop> props;

    // Stands it there unless something is in the way.
    bool add(Prop prop, float room) {
        if (!cells().beside_street(prop.at, std::min(room, 0.6f)) || !fits(prop, room)) return false;
        for (const Prop& other : props)
            if (length(other.at - prop.at) < room + 1.6f) return false;
        for (const Vec2 place : _places)
            if (length(place - prop.at) < room + 2) return false;
        for (const Vec2 drive : _drives)
            if (length(drive - prop.at) < room + 5) return false;
        if (on_a_walk(prop.at, 1)) return false;
        props.push_back(std::move(prop));
        return true;
    }

    bool on_a_walk(Vec2 at, float room) const {
        return std::any_of(_walks.begin(), _walks.end(), [&](const Walk& walk) {
            return at.x > walk.low.x && at.y > walk.low.y && at.x < walk.high.x && at.y < walk.high.y && distance(walk.line, at, true) < room;
        });
    }

    Placer() {
        for (const Json& drive : plan_json()["driveways"]) _drives.push_back(point(drive["p"]));
        for (const Json& special : plan_json()["specials"]) _drives.push_back(point(special["door"]));
        for (const char* list : {"spawns", "items", "br_centres"})
            for (const Json& place : plan_json()[list]) _places.push_back(point(place["pos"]));
        for (const char* list : {"pickups_pos", "mayhem"})
            for (const Json& place : plan_json()[list]) _places.push_back(point(place));
        for (const Json& icon : plan_json()["icons"]) _places.push_back(point(icon[0]));
        _places.push_back(point(plan_json()["start_pos"])), _places.push_back(point(plan_json()["hotel"]["elevator_down"]));
        for (const Json& path : plan_json()["ped_paths"]) {
            Walk walk{outline(path["pts"]), {1e9f, 1e9f}, {-1e9f, -1e9f}};
            for (const Vec2 p : walk.line) {
                walk.low = {std::min(walk.low.x, p.x - 2), std::min(walk.low.y, p.y - 2)};
                walk.high = {std::max(walk.high.x, p.x + 2), std::max(walk.high.y, p.y + 2)};
            }
            _walks.push_back(std::move(walk));
        }
    }

private:
    struct Walk { Outline line; Vec2 low, high; };
    std::vector<Walk> _walks;
    std::vector<Vec2> _drives, _places;              // lowered kerbs and doors that cars stop at; where somebody or something must be able to stand
};

// The plan sets some things so close to a kerb or a pillar that they need a step aside. Where there is no room at all they are left out.
void add_planned(Placer& placer) {
    const auto add = [&](Prop prop, float room) {
        const Vec2 planned = prop.at;
        for (float away = 0; away < 4.5f; away += 0.25f)
            for (int k = 0; k < 16; ++k) {
                prop.at = planned + forward(float(k) * PI / 8) * away;
                if (cells().beside_street(prop.at, std::min(room, 0.6f)) && fits(prop, room) && !placer.on_a_walk(prop.at, 0.7f)) return placer.props.push_back(prop);
            }
    };
    for (const Json& lamp : plan_json()["lamps"]) add({"StreetLamp", point(lamp["p"]), lamp["h"]}, 0.3f);
    int turn = 0;
    for (const Json& prop : plan_json()["keep_open"]) add({prop["kind"], point(prop["p"]), float(turn++ % 4) * PI / 2}, 1);
}

// On the near right corner, facing those who must stop.
void add_signals(Placer& placer) {
    for (const Crossing& c : crossings()) {
        const Vec2 right = right_of(c.way) * -1;     // of those who drive towards the junction
        const Vec2 by_the_kerb = c.middle + right * (c.width / 2 + SIGNAL_BEHIND);
        if (c.signal) placer.add({"TrafficLight", by_the_kerb + c.way * (ZEBRA_DEPTH / 2 + 0.6f), heading_of(c.way), c.street, c.node}, 0.3f);
        const bool first = &c == &crossings().front() || (&c)[-1].node != c.node;
        if (first) placer.add({"StreetSign", c.middle - right * (c.width / 2 + SIGN_BEHIND) + c.way * (ZEBRA_DEPTH / 2 + 0.8f), heading_of(c.way)}, 0.3f);
    }
}

void add_rows(Placer& placer) {
    for (const Row& row : ROWS) {
        float since = row.every / 2;                 // goes on from street to street
        int side = 1;
        for (const Street& street : plan().streets) {
            if (!street.traffic) continue;
            const float whole = length(street.line);
            for (float s = FROM_JUNCTION; s < whole - FROM_JUNCTION; s += 1, since += 1) {
                if (since < row.every) continue;
                const Station here = along(street.line, s);
                const Vec2 out = right_of(here.way) * float(side);
                const Vec2 at = here.at + out * (street.width / 2 + row.behind);
                if (!placer.add({row.kind, at, heading_of(row.turned ? out : out * -1)}, row.room)) continue;
                since = 0, side = -side;
            }
        }
    }
}

// Where a crown of 4 m has room: clear of houses and lamps.
bool room_for_a_crown(const Placer& placer, Vec2 at) {
    for (int k = 0; k < 8; ++k)
        if (cells().at(at + forward(float(k) * PI / 4) * 3.6f) & Cells::BUILT) return false;
    return std::none_of(placer.props.begin(), placer.props.end(), [&](const Prop& other) {
        return (other.kind == "StreetLamp" || other.kind == "TrafficLight") && length(other.at - at) < 4.5f;
    });
}

// One avenue flowers: flame trees and royal palms in turn.
void add_flowering_avenue(Placer& placer, const Street& street) {
    constexpr float EVERY = 11, BEHIND = 2.1f;       // m
    for (const int side : {-1, 1}) {
        int number = side > 0;
        for (float s = FROM_JUNCTION, next = s; s < length(street.line) - FROM_JUNCTION; s += 1) {
            const Station here = along(street.line, s);
            const Vec2 out = right_of(here.way) * float(side), at = here.at + out * (street.width / 2 + BEHIND);
            if (s < next) continue;
            const bool flowers = number % 2 == 0;
            if (flowers && !room_for_a_crown(placer, at) && s < next + 5) continue;
            if (placer.add({flowers && room_for_a_crown(placer, at) ? "FlameTree" : "RoyalPalm", at, heading_of(out) + float(number % 5)}, 0.6f) ||
                placer.add({"Palm", at, heading_of(out)}, 0.6f))                        // below the elevated railway only those fit
                next = s + EVERY, ++number;
        }
    }
}

// The avenues that one drives for their own sake have palms on both sides.
void add_avenues(Placer& placer) {
    constexpr float EVERY = 22, BEHIND = 0.95f;      // m: in a line with the lamps, so that the walk stays free
    for (const Street& street : plan().streets) {
        if (std::find(std::begin(PALM_STREETS), std::end(PALM_STREETS), street.name) == std::end(PALM_STREETS)) continue;
        if (street.name == FLOWERING) {
            add_flowering_avenue(placer, street);
            continue;
        }
        for (const int side : {-1, 1})
            for (float s = FROM_JUNCTION + 6, next = s; s < length(street.line) - FROM_JUNCTION; s += 1) {
                const Station here = along(street.line, s);
                const Vec2 out = right_of(here.way) * float(side);
                if (s >= next && placer.add({"Palm", here.at + out * (street.width / 2 + BEHIND), heading_of(out)}, 0.6f)) next = s + EVERY;
            }
    }
}

// Squares are lit from their edges, inside the lines that people walk; palms and benches stand in a second row, and the
// middle stays free.
void add_to_squares(Placer& placer) {
    constexpr float LAMPS = 21, LAMP_INSET = 1.3f, SECOND_ROW = 7, ROW_INSET = 5.6f;      // m
    constexpr const char* ROW[] = {"Palm", "Bench", "Palm", "Planter"};
    for (const Json& area : plan_json()["areas"]) {
        if (area["kind"] != "plaza") continue;
        Outline ring = outline(area["pts"]);
        ring.push_back(ring.front());
        Vec2 middle;
        for (size_t i = 1; i < ring.size(); ++i) middle += ring[i] / float(ring.size() - 1);
        const auto by_a_house = [](Vec2 at) {            // where canopies reach
            for (int k = 0; k < 8; ++k)
                if (cells().at(at + forward(float(k) * PI / 4) * 4.2f) & Cells::BUILT) return true;
            return false;
        };
        const auto line_up = [&](float every, float inset, const auto& stand) {
            int number = 0;
            for (float s = every / 2; s < length(ring); s += every, ++number) {
                const Station edge = along(ring, s);
                const Vec2 side = right_of(edge.way), in = dot(middle - edge.at, side) > 0 ? side : side * -1;
                if (!by_a_house(edge.at + in * inset)) stand(edge.at + in * inset, heading_of(in), number);
            }
        };
        line_up(LAMPS, LAMP_INSET, [&](Vec2 at, float in, int) { placer.add({"StreetLamp", at, in}, 0.4f); });
        line_up(SECOND_ROW, ROW_INSET, [&](Vec2 at, float in, int number) { placer.add({ROW[number % 4], at, in}, 1.4f); });
    }
}

// Place des Etoiles is so wide that it has trees within, between the tables of placements.cpp.
void add_to_star_square(Placer& placer) {
    constexpr Vec2 FOUNTAIN{45, -634};
    for (int k = 0; k < 4; ++k)
        for (const int aside : {0, -1, 1})
            placer.add({aside ? "Palm" : "FlameTree", FOUNTAIN + forward(float(k) * PI / 2 + float(aside) * 0.3f) * (aside ? 21.5f : 25), float(k)}, 1);
}

// Beside each crossing one can sit, or look at flowers, where the pavement is broad enough to pass behind.
void add_to_corners(Placer& placer) {
    constexpr float BROAD = 4.5f, BEHIND = 1.4f;     // m
    constexpr const char* ROW[] = {"Planter", "Bench", "Planter"};
    int number = 0;
    const auto add = [&](const Crossing& c, float side, float beside) {
        const Vec2 out = right_of(c.way) * side, kerb = c.middle + c.way * (ZEBRA_DEPTH / 2 + beside) + out * (c.width / 2);
        return cells().beside_street(kerb + out * BROAD, 1) && placer.add({ROW[number % 3], kerb + out * BEHIND, heading_of(out)}, 1);
    };
    for (const Crossing& c : crossings()) {
        const float side = number % 2 ? 1.0f : -1.0f;
        number += add(c, side, 3.5f) || add(c, side, 6.5f) || add(c, -side, 3.5f) || add(c, -side, 6.5f);
    }
}

// A park: hedges and low lamps along the path round about, royal palms along those that cross it, wide trees on the lawns.
class Gardener {
public:
    explicit Gardener(Placer& placer) : _placer(placer) {}

    bool plant(const char* kind, Vec2 at, float heading, float room, float apart) {
        for (int k = 0; k < 8; ++k)
            if (cells().at(at + forward(float(k) * PI / 4) * room) != Cells::LAWN) return false;
        for (const Prop& other : _placer.props)
            if (length(other.at - at) < apart) return false;
        if (_placer.on_a_walk(at, room + 0.65f) || before_a_ramp(at)) return false;
        for (const Json& mark : plan_json()["landmarks"])
            if (length(point(mark["xz"]) - at) < mark["size"][0].get<float>() / 2 + 1.5f) return false;
        _placer.props.push_back({kind, at, heading});
        return true;
    }

    void round_about(const Outline& line, float wide) {
        Vec2 middle;
        for (const Vec2 p : line) middle += p / float(line.size());
        const auto outwards = [&](const Station& here) { return dot(right_of(here.way), here.at - middle) > 0 ? right_of(here.way) : right_of(here.way) * -1; };
        int number = 0;
        for (float s = 5; s < length(line) - 3; s += 13, ++number) {
            const Station here = along(line, s);
            plant(number % 3 == 2 ? "RoyalPalm" : "FlameTree", here.at + outwards(here) * (wide / 2 + 2.2f), float(number), 0.5f, 3);
        }
        for (float s = 2; s < length(line) - 2; s += 12) {
            const Station here = along(line, s);
            plant("PathLamp", here.at - outwards(here) * (wide / 2 + 0.5f), 0, 0.2f, 1);
        }
        hedges(line, [&](const Station& here) { return outwards(here) * (wide / 2 + 0.8f); });
    }

    // One begins where the last one ends, and round a bend only once it is clear of that one's corner.
    template <class Aside> void hedges(const Outline& line, const Aside& aside) {
        constexpr float LONG = 2.04f, DEEP = 0.7f, ROW = 20, GAP = 6;          // m, with a finger's breadth between two
        Station last{{1e9f, 1e9f}, {0, 1}};
        for (float s = 1; s < length(line) - 1; s += 0.25f) {
            const Station here = along(line, s);
            const Vec2 at = here.at + aside(here);
            const float straight = std::abs(dot(here.way, last.way)), askew = std::abs(dot(here.way, right_of(last.way)));
            const float apart = std::max(std::abs(dot(at - last.at, last.way)), std::abs(dot(at - last.at, here.way)));
            if (std::fmod(s, ROW + GAP) > ROW || apart < (LONG + LONG * straight + DEEP * askew) / 2 - 0.001f) continue;
            if (plant("Hedge", at, heading_of(right_of(here.way)), 0.45f, 1.2f)) last = {at, here.way};
        }
    }

    // Half way between the middle of a lawn and its rim.
    void wide_trees(const Outline& rim) {
        constexpr int MOST = 5;
        Vec2 middle;
        for (const Vec2 p : rim) middle += p / float(rim.size());
        for (int k = 0; k < MOST; ++k) {
            const Vec2 at = lerp(along(rim, (float(k) + 0.3f) * length(rim) / MOST).at, middle, 0.5f);
            plant(k % 2 ? "FlameTree" : "ShadeTree", at, at.x, 1.5f, 7);
        }
    }

    void across(const Outline& line, float wide) {
        for (const int side : {-1, 1}) {
            for (float s = 7; s < length(line) - 6; s += 9.5f) {
                const Station here = along(line, s);
                plant("RoyalPalm", here.at + right_of(here.way) * (float(side) * (wide / 2 + 1.3f)), s, 0.4f, 3);
            }
            for (float s = 11.5f; s < length(line) - 6; s += 19) {
                const Station here = along(line, s);
                plant("PathLamp", here.at + right_of(here.way) * (float(side) * (wide / 2 + 0.5f)), 0, 0.2f, 1);
                plant("LawnBed", here.at + right_of(here.way) * (float(side) * (wide / 2 + 1.9f)), heading_of(right_of(here.way)), 1.2f, 2.4f);
            }
        }
    }

private:
    Placer& _placer;
};

void add_to_parks(Placer& placer) {
    constexpr const char* PARKS[] = {"Calvessa Park", "Pelican Park", "Flamingo Island Park", "Jardin du Nord", "Studio Gardens", "Parque Luna"};
    constexpr const char* BY_THE_WATER = "Heron Lake path";
    constexpr Vec2 WIDE_TREES[] = {{-298.5f, 8.5f}, {-270.5f, 6}, {-291, 27.5f}, {-276, -14}};         // round the fountain and the playground
    Gardener gardener(placer);
    for (const Vec2 at : WIDE_TREES) gardener.plant("ShadeTree", at, at.x, 1.5f, 3);
    for (const Json& path : plan_json()["paths"]) {
        const Outline line = outline(path["pts"]);
        const bool park = std::find(std::begin(PARKS), std::end(PARKS), path["name"]) != std::end(PARKS), closed = length(line.front() - line.back()) < 0.1f;
        if (park && closed) gardener.round_about(line, path["w"]), gardener.wide_trees(line);
        else if (park || path["name"] == BY_THE_WATER) gardener.across(line, path["w"]);
    }
    for (const Json& area : plan_json()["areas"])
        if (area["kind"] == "garden" && area.value("ground", "") == "lawn") gardener.wide_trees(outline(area["pts"]));
}

void add_umbrella(Placer& placer, Vec2 at, Vec2 to_sea) {
    if (!placer.add({"Umbrella", at}, 0.4f)) return;
    for (const float side : {-1.9f, 1.9f}) placer.add({"Lounger", at + right_of(to_sea) * side + to_sea * 0.3f, heading_of(to_sea * -1)}, 0.2f);
}

// Umbrellas in groups, as hotels rent them out, above the line that the waves reach. Where cars jump the sand stays free.
void add_to_beaches(Placer& placer) {
    constexpr float GROUP = 36, EVERY = 70, APART = 8.5f, DRY = 11, ROWS_APART = 8;      // m
    for (const Json& shore : plan_json()["shore"]) {
        if (shore["kind"] != "sand") continue;
        const Outline line = outline(shore["pts"]);
        int number = 0;
        for (float s = 20; s < length(line) - 20; s += APART) {
            if (std::fmod(s, EVERY) > GROUP) continue;
            const Station edge = along(line, s);
            const Vec2 side = right_of(edge.way), to_sea = cells().water(edge.at + side * 4) ? side : side * -1;
            float dry = DRY;
            while (in_the_surf(edge.at - to_sea * (dry - 4)) && dry < 2 * DRY) ++dry;
            for (const float row : {0.0f, ROWS_APART}) {
                const Vec2 at = edge.at - to_sea * (dry + row + 2.5f * float(number % 2));
                if (cells().at(at) == Cells::BEACH && cells().at(at - to_sea * 4) == Cells::BEACH && !before_a_ramp(at)) add_umbrella(placer, at, to_sea);
            }
            ++number;
        }
    }
}

// Around the start there is more to break: windbreaks before the plaza's cafe, loungers on the hotel's beach.
void add_by_the_hotel(Placer& placer) {
    for (int k = 0; k < 5; ++k) placer.add({"Glass", {20 + float(k) * 2.6f, -12}, 0}, 0.2f);
    for (int k = 0; k < 3; ++k) placer.add({"Glass", {18.6f, -13.4f - float(k) * 2.6f}, PI / 2}, 0.2f);
    for (int k = 0; k < 9; ++k) add_umbrella(placer, {-72 + float(k) * 11, 112 + float(k % 3) * 4}, {0, 1});
}

}  // namespace

const std::vector<Prop>& props() {
    static const std::vector<Prop> all = [] {
        Placer placer;
        add_planned(placer);
        add_to_squares(placer);
        add_to_star_square(placer);
        add_signals(placer);
        add_avenues(placer);
        add_rows(placer);
        add_to_corners(placer);
        add_by_the_hotel(placer);
        add_to_beaches(placer);
        add_to_parks(placer);
        return std::move(placer.props);
    }();
    return all;
}
