/*
 * Fills a Layout from the city's plan in JSON. load() names the keys, and Reader::take() finds
 * each one and picks the read() that fits the type of the field; lists and entries call back into
 * the same functions until plain numbers and texts are reached. What is missing or of the wrong
 * type is passed over and the field keeps its value, so only a plan without its graph makes load()
 * fail.
 */
#include "city/layout.h"

#include "core/constants.h"

#include "platform/json.h"
#include "platform/print.h"

namespace {

// Each kind of entry says which of its fields stand under which name. A missing field keeps its first value.
struct Reader {
    // All of these are members of one struct so that each can call those further down: take() and
    // the list reader use the readers of entries that follow them. A new kind of entry needs only
    // its own read().
    static void read(const Json& from, float& to) { if (from.is_number()) to = from.get<float>(); }
    // A number with a fraction is cut: 1.9 gives 1.
    static void read(const Json& from, int& to) { if (from.is_number()) to = from.get<int>(); }
    static void read(const Json& from, bool& to) { if (from.is_boolean()) to = from.get<bool>(); }
    static void read(const Json& from, std::string& to) { if (from.is_string()) to = from.get<std::string>(); }

    // Further elements are ignored, and one that is no number leaves its own coordinate as it was.
    static void read(const Json& from, Vec2& to) {
        if (from.is_array() && from.size() >= 2) read(from[0], to.x), read(from[1], to.y);
    }

    static void read(const Json& from, Vec3& to) {
        if (from.is_array() && from.size() >= 3) read(from[0], to.x), read(from[1], to.y), read(from[2], to.z);
    }

    // A text of any other length leaves the colour alone. The first character is stepped over and
    // the rest read as one number: "#ff8000" gives 255, 128 and 0, which is 1, 0.5 and 0.
    static void read(const Json& from, Color& to) {    // "#rrggbb"
        if (!from.is_string() || from.get_ref<const std::string&>().size() != 7) return;
        const unsigned long rgb = std::strtoul(from.get_ref<const std::string&>().c_str() + 1, nullptr, 16);
        to = {float(rgb >> 16 & 255) / 255, float(rgb >> 8 & 255) / 255, float(rgb & 255) / 255};
    }

    // An entry that is no object finds nothing here, so all its fields keep their first values.
    template <class T> static void take(const Json& from, const char* key, T& to) {
        if (const auto found = from.find(key); found != from.end()) read(*found, to);
    }

    // Replaces the list instead of adding to it, but leaves it alone if there is no array. An
    // unreadable entry still gets its place, with first values, so that positions match those in
    // the file. Lists of lists come back here for each inner one.
    template <class T> static void read(const Json& from, std::vector<T>& to) {
        if (!from.is_array()) return;
        to.clear();
        for (const Json& entry : from) read(entry, to.emplace_back());
    }

    static void read(const Json& f, Layout::Lot& t) {
        take(f, "c", t.c), take(f, "a", t.a), take(f, "w", t.w), take(f, "d", t.d), take(f, "h", t.h), take(f, "dist", t.dist);
        take(f, "model", t.model), take(f, "name", t.name), take(f, "col", t.col), take(f, "accent", t.accent);
        // Says whether the key is there at all, which the colour alone could not tell.
        t.has_accent = f.contains("accent");
    }
    static void read(const Json& f, Layout::Edge& t) {
        take(f, "a", t.a), take(f, "b", t.b), take(f, "pts", t.pts), take(f, "w", t.w), take(f, "ai", t.ai), take(f, "name", t.name);
        // The length is not in the plan but summed along the points, which must be read before:
        // (0,0), (3,4), (3,10) give 5 + 6 = 11. It is added to t.len, so an edge must be read into
        // a fresh entry, as the list reader does.
        for (size_t i = 1; i < t.pts.size(); ++i) t.len += length(t.pts[i] - t.pts[i - 1]);
    }
    static void read(const Json& f, Layout::Store& t) { take(f, "p", t.p), take(f, "a", t.a), take(f, "b", t.b), take(f, "name", t.name), take(f, "sign", t.sign); }
    static void read(const Json& f, Layout::Awning& t) {
        take(f, "p", t.p), take(f, "a", t.a), take(f, "len", t.len), take(f, "d", t.d), take(f, "b", t.b), take(f, "col", t.col);
        take(f, "name", t.name);
    }
    static void read(const Json& f, Layout::Door& t) { take(f, "p", t.p), take(f, "n", t.n); }
    static void read(const Json& f, Layout::Mark& t) { take(f, "k", t.k), take(f, "pts", t.pts), take(f, "w", t.w); }
    static void read(const Json& f, Layout::Crossing& t) { take(f, "p", t.p), take(f, "u", t.u), take(f, "w", t.w), take(f, "d", t.d); }
    static void read(const Json& f, Layout::Prop& t) { take(f, "kind", t.kind), take(f, "p", t.p), take(f, "h", t.h), take(f, "edge", t.edge), take(f, "node", t.node); }
    static void read(const Json& f, Layout::Place& t) { take(f, "pos", t.pos), take(f, "title", t.title), take(f, "type", t.type); }
    static void read(const Json& f, SpecialPlace& t) {
        take(f, "type", t.type), take(f, "title", t.title), take(f, "pos", t.pos), take(f, "door", t.door), take(f, "pad_h", t.pad_h);
        // The pad lies at the place itself unless the plan gives another. This has to stand after
        // `pos` is read and before `pad` is taken.
        t.pad = t.pos;
        take(f, "pad", t.pad), take(f, "cars", t.cars);
    }
    static void read(const Json& f, Layout::Icon& t) {
        // An icon has no keys, only three values in a fixed order; with more or fewer nothing is
        // read.
        if (f.is_array() && f.size() == 3) read(f[0], t.pos), read(f[1], t.kind), read(f[2], t.title);
    }
    static void read(const Json& f, Layout::Parking& t) { take(f, "x", t.x), take(f, "z", t.z), take(f, "h", t.h), take(f, "title", t.title); }
    static void read(const Json& f, Layout::Ramp& t) {
        take(f, "p", t.p), take(f, "d", t.d), take(f, "len", t.len), take(f, "wid", t.wid), take(f, "h", t.h), take(f, "title", t.title);
    }
    static void read(const Json& f, Layout::Structure& t) {
        take(f, "kind", t.kind), take(f, "name", t.name), take(f, "xz", t.xz), take(f, "yaw", t.yaw), take(f, "size", t.size);
    }
    static void read(const Json& f, Layout::Berth& t) { take(f, "p", t.p), take(f, "h", t.h); }
    static void read(const Json& f, Layout::Runway& t) { take(f, "p", t.p), take(f, "h", t.h), take(f, "len", t.len), take(f, "w", t.w); }
    static void read(const Json& f, Layout::Skyrail& t) {
        take(f, "line", t.line), take(f, "pillars", t.pillars), take(f, "stations", t.stations), take(f, "deck_y", t.deck_y);
        take(f, "deck_w", t.deck_w), take(f, "pillar_r", t.pillar_r);
    }
};

}  // namespace

// Lets a list from elsewhere be read by the same rules as those of the plan. What is no array
// gives an empty list.
std::vector<Layout::Crossing> Layout::crossings(const Json& list) {
    std::vector<Crossing> found;
    Reader::read(list, found);
    return found;
}

bool Layout::load() {
    const Json f = files::json(C::LAYOUT);
    // Checked before f["graph"] is used below: `f` is const, and [] on a const object must not be
    // asked for a key that is absent. The same holds for "road_el".
    if (!f.is_object() || !f.contains("graph")) return warn("The city's plan %s is missing or broken", C::LAYOUT), false;
    // Passes on to Reader::take(), whatever the type of the field, so that the lines below stay
    // short.
    const auto take = [](const Json& from, const char* key, auto& to) { Reader::take(from, key, to); };
    take(f["graph"], "nodes", nodes), take(f["graph"], "edges", edges);
    if (f.contains("road_el")) {
        const Json& paint = f["road_el"];
        take(paint, "cross", cross), take(paint, "stop", stop), take(paint, "manhole", manholes);
    }
    // The order of these does not matter, as none depends on another. An absent key is no failure:
    // its field stays as it was.
    take(f, "origin", origin), take(f, "size_m", size_m), take(f, "lots", lots), take(f, "car_parks", car_parks), take(f, "stores", stores);
    take(f, "awnings", awnings), take(f, "doors", doors), take(f, "marks", marks), take(f, "rails", rails);
    take(f, "fences", fences), take(f, "ped_paths", ped_paths), take(f, "props", props), take(f, "spawns", spawns);
    take(f, "items", items), take(f, "br", br), take(f, "pickups_pos", pickups_pos), take(f, "zombie_pts", zombie_pts);
    take(f, "specials", specials), take(f, "icons", icons), take(f, "park_spots", park_spots), take(f, "ramps", ramps);
    take(f, "structures", structures), take(f, "berths", berths), take(f, "runway", runway), take(f, "skyrail", skyrail);
    take(f, "start_pos", start_pos), take(f, "start_h", start_h), take(f, "respawn", respawn), take(f, "helipad", helipad);
    take(f, "elevator_down", elevator_down), take(f, "elevator_up", elevator_up), take(f, "hotel_top", hotel_top);
    return true;
}
