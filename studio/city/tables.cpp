#include "studio/city/house.h"
#include "studio/city/props.h"
#include "studio/city/recipes.h"

#include "platform/json.h"

#include <algorithm>

// What the game must know of every house: walls for shop fronts, roofs, windows, solid ground plans, and all lights that stand.

namespace {

Json ground_floor(const HouseNotes& notes) {
    Json sides = Json::object();
    for (const HouseNotes::Wall& wall : notes.walls)
        sides[wall.side] = {{"d", json_of(wall.at)}, {"runs", json_of(wall.open)}, {"gf", json_of(std::clamp(wall.height, 3.3f, 4.2f))}, {"shop", wall.own_shop}, {"lip", 0.1}};
    return sides;
}

Json solid(const HouseNotes& notes) {
    Json list = Json::array();
    for (const HouseNotes::Block& b : notes.blocks)
        list.push_back({json_of(b.middle.x), json_of(b.middle.y), json_of(b.size.x), json_of(b.size.y), json_of(b.from), json_of(b.to)});
    return list;
}

Json roof(const HouseNotes& notes) {
    Json spots = Json::array();
    for (const HouseNotes::Spot& spot : notes.spots) spots.push_back({json_of(spot.at.x), json_of(spot.at.y), json_of(spot.room)});
    Json entry = {{"y", json_of(notes.roof)}, {"s", spots}};
    const HouseNotes::Block& big = notes.billboard;
    if (big.size.x > 0) entry["big"] = {json_of(big.middle.x), json_of(big.middle.y), json_of(big.size.x), json_of(big.size.y)};
    return entry;
}

Json windows(const HouseNotes& notes) {
    Json list = Json::array();
    for (const HouseNotes::Window& w : notes.windows)
        list.push_back({json_of(w.sill.x), json_of(w.sill.y), json_of(w.sill.z), json_of(w.out.x), json_of(w.out.y), 0, 0});
    return list;
}

// One after the other, nine numbers each: x, y, z, red, green, blue, energy, reach in m, and the number of the prop that
// carries it, -1 for none.
class Lights {
public:
    std::string bytes;
    void add(const Light& l, int prop = -1) {
        const float numbers[] = {l.at.x, l.at.y, l.at.z, l.color.r, l.color.g, l.color.b, l.energy, l.reach(), float(prop)};
        bytes.append(reinterpret_cast<const char*>(numbers), sizeof numbers);
    }
};

constexpr float LAMP_ARM = 2.3f, LAMP_HEAD = 6.6f, LAMP_ENERGY = 13;     // m; a little below the glass, so that it lights the street
constexpr Color SODIUM{1, 0.80f, 0.55f};

void add_street_lamps(Lights& lights) {
    for (size_t i = 0; i < props().size(); ++i) {
        const Prop& prop = props()[i];
        if (prop.kind != "StreetLamp") continue;
        const Vec2 head = prop.at + forward(prop.heading) * LAMP_ARM;
        lights.add({{head.x, LAMP_HEAD, head.y}, SODIUM, LAMP_ENERGY}, int(i));
    }
}

// Low ones along the paths of parks: without them a lawn is a black hole by night.
void add_path_lamps(Lights& lights) {
    for (size_t i = 0; i < props().size(); ++i)
        if (props()[i].kind == "PathLamp") lights.add({{props()[i].at.x, 1.1f, props()[i].at.y}, {1, 0.86f, 0.68f}, 1.7f}, int(i));
}

// Signs over the streets, the ship that never sleeps, platforms of the elevated railway.
void add_scenery(Lights& lights) {
    constexpr Color PINK{1, 0.35f, 0.65f}, LAMPLIGHT{1, 0.90f, 0.74f};
    for (const Json& it : plan_json()["structures"]) {
        const Vec2 at = point(it["xz"]), front = forward(it["yaw"]), side = right_of(front);
        const float width = it["size"][0], depth = it["size"][1], high = it["size"][2];
        if (it["kind"] == "gate_sign")
            for (const float part : {-0.3f, 0.3f})
                for (const float face : {-1.8f, 1.8f}) {
                    const Vec2 p = at + side * (width * part) + front * face;
                    lights.add({{p.x, high - 2, p.y}, PINK, 5});
                }
        if (it["kind"] == "cruise_ship")
            for (float along = -depth * 0.4f; along < depth * 0.35f; along += 9)
                for (const float face : {-1.0f, 1.0f}) {
                    const Vec2 p = at + front * along + side * (face * (width / 2 + 2));
                    lights.add({{p.x, 7, p.y}, PINK, 6});
                }
    }
    for (const Json& station : plan_json()["skyrail"]["stations"])
        for (const Vec2 off : {Vec2{-4, -4}, {4, 4}, {-4, 4}, {4, -4}}) {
            const Vec2 p = point(station["p"]) + off;
            lights.add({{p.x, 11, p.y}, LAMPLIGHT, 2}), lights.add({{p.x, 4, p.y}, LAMPLIGHT, 3});
        }
}

}  // namespace

void table_recipes(OrderBook& book) {
    std::vector<std::string> from = HOUSE_SOURCES;
    from.insert(from.end(), {"studio/city/crossings.cpp", "studio/city/props.cpp"});
    book.add({"city/tables", from, [](Shelf& shelf) {
        Json floors, blocks, roofs, openings;
        Lights lights;
        add_street_lamps(lights), add_path_lamps(lights), add_scenery(lights);
        for (const Lot& lot : plan().lots) {
            if (!lot.built()) continue;
            const HouseNotes notes = notes_of(lot);
            const std::string model = lot.model();
            floors[model] = ground_floor(notes), blocks[model] = solid(notes);
            roofs[model] = roof(notes), openings[model] = windows(notes);
            must(!notes.walls.empty() && !notes.blocks.empty() && !notes.doors.empty(), "%s has no walls, ground plan or door", model.c_str());
            const float pale = (lot.wall.r + lot.wall.g + lot.wall.b) / 3;         // such walls need less light, or their colour is lost
            for (const Light& light : notes.lights) {
                const Vec2 at = lot.at(xz(light.at));
                lights.add({{at.x, light.at.y, at.y}, light.color, light.energy * lerp(1.2f, 0.6f, pale)});
            }
        }
        shelf.put("data/qk/bld_gf.json", floors.dump());
        shelf.put("data/qk/bld_col.json", blocks.dump());
        shelf.put("data/qk/bld_roof.json", roofs.dump());
        shelf.put("data/qk/bld_win.json", openings.dump());
        shelf.put("data/qk/lights.bin", lights.bytes);
    }});
}
