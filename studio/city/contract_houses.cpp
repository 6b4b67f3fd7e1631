/*
 * Holds the tables about houses, and then the models themselves, against the lots of the layout.
 * keep_houses walks the lots by number, looks each model up in four tables and collects its
 * answers per house; what counts for the whole city, downpipes and billboards, is judged after the
 * last lot. keep_house_models measures the near and the far model against the same lots. The last
 * two checks ask whether the scenery has what the layout names, and how much the far city and the
 * scenery come to together.
 */
#include "studio/city/contract.h"

#include "studio/studio.h"

#include <algorithm>
#include <functional>
#include <set>

// Four tables tell the game where walls are open, what is solid, what roofs have room for and where windows are.

namespace {

constexpr const char* WITH_BILLBOARDS[] = {"shop_row", "diner", "motel", "town_shop", "narrow_shop", "warehouse", "town_wide", "house_3"};
constexpr const char* SIDES[] = {"+x", "-x", "+z", "-z"};

// "diner@12" gives "diner". A name without @ comes back whole, as find then returns npos.
std::string family_of(const std::string& model) { return model.substr(0, model.find('@')); }

void keep_ground_floors(const CityFiles& city, const Json& lot, Each& walls, int& pipes) {
    constexpr float PORCH = 2.65f;                   // m: the deepest
    const std::string model = lot["model"];
    const float half_width = lot["w"].get<float>() / 2, half_depth = lot["d"].get<float>() / 2;
    bool good = true;
    for (const auto& [side, wall] : city.floors[model].items()) {
        const float high = wall["gf"], lip = wall["lip"];
        const bool known = std::find(std::begin(SIDES), std::end(SIDES), side) != std::end(SIDES);
        good = good && known && high >= 3.29f && high <= 4.21f && std::abs(lip - 0.1f) < 0.001f && wall["shop"].is_boolean();
        // Walls on the z sides run along x, so the lot's depth says how far out they lie and its
        // width where they end. On a lot 10 m wide and 12 m deep, "+z" has edge 6 and end 5.05,
        // and its d must lie between 3.35 and 6.05.
        const bool front = side.ends_with("z");      // or back
        const float edge = front ? half_depth : half_width, end = (front ? half_width : half_depth) + 0.05f;
        // On the minus sides d is negative. Turned round, -6 becomes 6 and the same limits serve
        // both sides.
        const float out = wall["d"].get<float>() * (side[0] == '-' ? -1.0f : 1.0f);
        good = good && out < edge + 0.05f && out > edge - PORCH;
        for (const Json& run : wall["runs"]) {
            good = good && run.size() == 2 && run[1] > run[0] && run[0] >= -end && run[1] <= end;
            // Adds 1 for each open run of 5 m or more on the +z side. The sum goes on over all
            // houses, and keep_houses judges it at the end.
            pipes += side == "+z" && run[1].get<float>() - run[0].get<float>() >= 5;
        }
    }
    walls.is(good, model);
}

}  // namespace

void keep_houses(const CityFiles& city) {
    Each listed("Every house stands in all four tables"), named("A house's model is called after its family and its lot");
    Each walls("Ground floors are 3.3 to 4.2 m high, with open walls from left to right where the lot ends");
    Each solid("The outer walls of a house are one block that fills 70 % of its lot");
    Each roofs("Flat roofs have five places for what stands on them, all on the roof"), boards("The room for a billboard is 7.4 x 1.3 m or more");
    Each windows("Windows are seven numbers, lie on the house and look out of it");
    int pipes = 0;
    std::set<std::string> with_room;
    for (size_t number = 0; number < city.layout["lots"].size(); ++number) {
        const Json& lot = city.layout["lots"][number];
        if (lot["h"] <= 0) continue;
        const std::string model = lot["model"];
        // The number is the place in the layout's whole list. Lots without a house are skipped but
        // still counted, so removing one renames all houses after it.
        named.is(model == family_of(model) + "@" + std::to_string(number), model);
        const bool there = city.floors.contains(model) && city.blocks.contains(model) && city.roofs.contains(model) && city.windows.contains(model);
        listed.is(there, model);
        // All that follows looks the model up in these tables and needs its entry in each.
        if (!there) continue;
        keep_ground_floors(city, lot, walls, pipes);
        const Json &blocks = city.blocks[model], &roof = city.roofs[model];
        // One block must reach 70 % in both directions: on a lot of 10 x 12 m at least 7 x 8.4 m.
        // Several smaller ones do not add up.
        solid.is(std::any_of(blocks.begin(), blocks.end(), [&](const Json& b) { return b[2] >= 0.7 * lot["w"].get<double>() && b[3] >= 0.7 * lot["d"].get<double>(); }), model);
        const bool on_top = std::all_of(roof["s"].begin(), roof["s"].end(), [&](const Json& s) {
            return s.size() == 3 && s[2] > 0 && std::abs(s[0].get<float>()) < lot["w"].get<float>() / 2 && std::abs(s[1].get<float>()) < lot["d"].get<float>() / 2;
        });
        if (!roof["s"].empty()) roofs.is(roof["s"].size() >= 5 && on_top && roof["y"] > 2 && roof["y"] <= lot["h"], model);
        if (roof.contains("big")) {
            const float a = roof["big"][2], b = roof["big"][3];
            // The room may lie either way round, so the longer side is held against 7.4 and the
            // shorter against 1.3.
            boards.is(std::max(a, b) >= 7.4f && std::min(a, b) >= 1.3f, model);
            with_room.insert(family_of(model));
        }
        bool good = true;
        for (const Json& w : city.windows[model]) {
            const Vec3 at{w[0], w[1], w[2]};
            const Vec2 out{w[3], w[4]};
            // The place is measured from the middle of the house, so a positive dot product means
            // that the window looks away from it. One on the front wall that faced inwards would
            // give a negative one.
            good = good && w.size() == 7 && std::abs(length(out) - 1) < 0.01f && dot(xz(at), out) > 0 && std::abs(at.x) <= lot["w"].get<float>() / 2 + 0.1f &&
                   std::abs(at.z) <= lot["d"].get<float>() / 2 + 0.1f && at.y > 0 && at.y < lot["h"];
        }
        windows.is(good, model);
    }
    must(pipes >= 100, "Only %d fronts have 5 m of wall for a downpipe", pipes);
    for (const char* family : WITH_BILLBOARDS) must(with_room.contains(family), "No %s has room for a billboard on its roof", family);
}

// Near and far, every house stands on the ground, fills its lot and hangs little over it.
void keep_house_models(const Json& lots, const std::map<std::string, Pieces>& families) {
    constexpr float OVERHANG = 3.6f, MISSING = 1.6f, BELOW = 0.6f;       // m: canopies; porches; feet in the ground
    Each there("Every house has a model for near and one for far"), fits("Houses stand on the ground and fill their lots");
    for (const Json& lot : lots) {
        if (lot["h"] <= 0) continue;
        const std::string model = lot["model"];
        const auto family = families.find(family_of(model));
        for (const std::string& name : {model, model + ".far"}) {
            const bool known = family != families.end() && family->second.contains(name);
            there.is(known, name);
            if (!known) continue;
            const Piece& house = family->second.at(name);
            const float w = lot["w"].get<float>() / 2, d = lot["d"].get<float>() / 2, h = lot["h"];
            // With std::greater the order is reversed, so `out` is the greatest of the four and
            // `in` the least. With w = 5, a low.x of -5.2 hangs 0.2 over the lot and a high.x of 4
            // falls short by 1, which is -1.
            const auto [out, in] = std::minmax({-house.low.x - w, house.high.x - w, -house.low.z - d, house.high.z - d}, std::greater<float>());
            fits.is(!house.moved && out < OVERHANG && in > -MISSING && house.low.y > -BELOW && house.low.y < 0.1f && house.high.y > h - 1.5f, name);
        }
    }
    const auto warehouses = families.find("warehouse");
    must(warehouses != families.end() && std::any_of(warehouses->second.begin(), warehouses->second.end(), [](const auto& piece) { return piece.second.wears("warehouse"); }),
         "No warehouse wears a material of that name: its walls would get the wrong scale");
}

// Ships, cranes and lighthouses stand where the layout lists them, for there the game makes them solid.
void keep_scenery(const Json& layout, const Pieces& scenery) {
    Each structures("What the layout lists as a structure stands there");
    for (const Json& it : layout["structures"]) {
        const std::string name = it["name"];
        const auto found = scenery.find(name);
        // Only the place on the ground is compared, within 10 cm; the height may differ.
        structures.is(found != scenery.end() && length(xz(found->second.at) - point(it["xz"])) < 0.1f, name);
    }
    for (const char* name : {"Skyrail 0", "Skyrail pillars", "Moored boats", "Bridge 0", "Air base fence"}) must(scenery.contains(name), "The scenery lacks \"%s\"", name);
    for (const Json& station : layout["skyrail"]["stations"])
        must(scenery.contains("Station " + station.value("name", "")), "The scenery lacks the station %s", station.value("name", "").c_str());
}

// From the air all of it is in the picture at once.
void keep_view_from_above(const Pieces& far_city, const Pieces& scenery) {
    constexpr size_t MOST_TRIANGLES = 160000, MOST_DRAWS = 300;
    size_t triangles = 0, draws = 0;
    // Counts one draw for each surface of each piece, so a further material on a piece costs a
    // draw even if it adds no triangles.
    for (const Pieces* part : {&far_city, &scenery})
        for (const auto& [name, piece] : *part) triangles += piece.triangles.size(), draws += piece.surfaces.size();
    must(triangles > 0 && triangles <= MOST_TRIANGLES && draws <= MOST_DRAWS, "The whole city has %zu triangles in %zu draws from afar, not %zu in %zu", triangles, draws,
         MOST_TRIANGLES, MOST_DRAWS);
}
