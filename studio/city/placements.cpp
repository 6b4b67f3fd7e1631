#include "studio/city/plan.h"
#include "studio/city/recipes.h"

#include "platform/json.h"

// Where the finer things of the city stand, and how many people it holds.

namespace {

Json promenade() {
    const Json& p = plan_json()["promenade"];
    const Outline line = outline(p["line"]);
    Json stations = Json::array();
    for (size_t i = 0; i < line.size(); ++i) {
        const Vec2 way = unit(line[std::min(i + 1, line.size() - 1)] - line[i ? i - 1 : 0]), across = right_of(way);
        stations.push_back({{"x", json_of(line[i].x)}, {"z", json_of(line[i].y)}, {"px", json_of(across.x)}, {"pz", json_of(across.y)},
                            {"tx", json_of(way.x)}, {"tz", json_of(way.y)}, {"width", p["width"]}});
        if (i) must(length(line[i] - line[i - 1]) < 4.05f, "The promenade has a gap at %.0f, %.0f", line[i].x, line[i].y);
    }
    return {{"stations", stations}, {"walk_width", p["walk_width"]}, {"length_m", json_of(length(line))}};
}

Json crowd() {
    const auto profile = [](int base, int max, int near, int birds) {
        return Json{{"base", base}, {"max", max}, {"near_full_rate", near}, {"birds", birds}};
    };
    return {{"seed", 3580},
            {"spawn_radius", 140},
            {"spawn_min_spacing", 5.0},
            {"full_rate_distance", 45},
            {"initial_near_target", {{"android", 10}, {"mobile", 8}, {"web", 14}, {"native", 24}}},
            {"profiles", {{"android", profile(34, 40, 8, 6)}, {"mobile", profile(26, 30, 6, 5)},
                          {"web", profile(44, 50, 12, 8)}, {"native", profile(90, 90, 24, 10)}}}};
}

}  // namespace

void placement_recipes(OrderBook& book) {
    book.add({"city/placements", {"studio/city/plan/plan.json", "studio/city/plan.cpp"}, [](Shelf& shelf) {
        const Json& p = plan_json();
        const Json none = Json::array();
        const Json all = {{"promenade", promenade()}, {"landmarks", p["landmarks"]}, {"shops", p["cafes"]}, {"infill", none},
                          {"trees", p["trees"]}, {"props", none}, {"npc", none}, {"breakables", none}};
        shelf.put("data/t549/placements.json", all.dump());
        shelf.put("data/city_presence_t358.json", crowd().dump(1));
    }});
}
