/*
 * Builds the private car, the taxi and the police car from one body. sedan takes the outlines from
 * coach, adds lamps and trim to its list of details, and only then calls build, which needs that
 * list complete; bumpers, fittings and the extras of cab_trade and patrol hang on the model that
 * comes out. Coarse tiers leave early, so whatever follows a return exists on finer ones only. x
 * runs to the car's left, y up, z to its nose, in metres.
 */
#include "studio/vehicles/coach.h"
#include "studio/vehicles/vehicles.h"

#include <algorithm>

// The car that everybody drives: three boxes with soft edges, chrome around the windows, and a bumper to lean on.
// The taxi and the police car are made from it.

namespace {

Hull lower() {
    // Each pair is a place along the car, rear first, and a measure there: half the width, the
    // height of the upper edge, that of the lower one. At z = 0 the body reaches 0.938 to each
    // side and 0.895 up.
    return {
        .width = {{-2.40f, 0.845f}, {-2.0f, 0.900f}, {-1.3f, 0.932f}, {0, 0.938f}, {1.4f, 0.930f}, {2.0f, 0.900f}, {2.40f, 0.850f}},
        .top = {{-2.38f, 0.900f}, {-2.25f, 0.915f}, {-1.6f, 0.935f}, {-1.2f, 0.925f}, {0, 0.895f}, {1.1f, 0.905f}, {1.7f, 0.855f}, {2.2f, 0.775f}, {2.38f, 0.735f}},
        .low = {{-2.38f, 0.34f}, {-2.0f, 0.24f}, {-1.6f, 0.20f}, {1.7f, 0.20f}, {2.1f, 0.22f}, {2.38f, 0.28f}},
        .crease = 0.71f, .nose = 2.365f, .tail = -2.355f,
    };
}

Form cabin() {
    return greenhouse({.belt = 0.90f, .half = 0.850f, .lean = 0.37f, .roof = 1.463f, .roof_z = -0.15f,
                       .screen_foot = {1.16f, 0.90f}, .screen_top = {0.493f, 1.40f}, .back_foot = {-1.50f, 0.92f}, .back_top = {-0.90f, 1.42f}});
}

// `kind` changes only measures and paint; a kind that is neither taxi nor police gets "Paint".
// Door outlines run in (z, y), hood and trunk in (x, z), front and rear panes in (x, y). Those
// across the middle begin at x = -0.2: only the left half is drawn, and an edge at 0 would lie
// right on the middle line. Both doors share z = -0.22, which must change in both.
Coach coach(std::string_view kind) {
    return {
        .measures = road_measures(kind),
        .paint = kind == "taxi" ? "TaxiYellow" : kind == "police" ? "PoliceBlack" : "Paint",
        .hull = lower(), .cabin = cabin(),
        .door = Outline({{0.84f, 0.31f}, {0.84f, 0.92f}, {0.32f, 1.395f}, {-0.22f, 1.405f}, {-0.22f, 0.31f}}, 0.02f),
        .rear_door = Outline({{-0.22f, 0.31f}, {-0.22f, 1.405f}, {-0.80f, 1.385f}, {-1.06f, 0.92f}, {-1.05f, 0.70f}, {-0.93f, 0.50f}, {-0.90f, 0.31f}}, 0.02f),
        .hood = Outline({{-0.2f, 2.31f}, {0.76f, 2.27f}, {0.80f, 1.22f}, {-0.2f, 1.24f}}, 0.02f),
        .trunk = Outline({{-0.2f, -2.6f}, {0.74f, -2.6f}, {0.75f, -1.70f}, {-0.2f, -1.67f}}, 0.03f),
        .tail_lid = Outline({{-0.2f, 0.62f}, {0.40f, 0.62f}, {0.40f, 1.2f}, {-0.2f, 1.2f}}, 0.01f),
        .windscreen = Outline({{-0.2f, 0.945f}, {0.735f, 0.945f}, {0.605f, 1.375f}, {-0.2f, 1.395f}}, 0.035f),
        .door_pane = Outline({{0.70f, 0.945f}, {0.30f, 1.345f}, {-0.17f, 1.355f}, {-0.17f, 0.945f}}, 0.025f),
        .rear_door_pane = Outline({{-0.28f, 0.945f}, {-0.28f, 1.355f}, {-0.76f, 1.340f}, {-0.98f, 0.945f}}, 0.025f),
        .rear_pane = Outline({{-0.2f, 0.970f}, {0.700f, 0.970f}, {0.590f, 1.365f}, {-0.2f, 1.385f}}, 0.035f),
    };
}

// A lit sign on the roof, and what a cab has to say on its doors.
void cab_trade(gltf::Model& model, const Form& skin, const Detail& detail) {
    const Piece foot{"Trim", "RoofSign", PLAIN, false}, lit{"TaxiSign", "RoofSign", PLAIN, false};
    model.add("RoofSign");
    // Stands 1.455 to 1.485 high: the foot sinks 8 mm below the cabin's roof height of 1.463, so
    // that no gap shows.
    slab(model, foot, {0, 1.470f, -0.02f}, {0.62f, 0.030f, 0.20f});
    const Form sign = [](Vec3 p) {
        const Vec3 q = p - Vec3{0, 1.545f, -0.02f};
        // The depth shrinks with height, from 0.075 either way at the bottom to 0.0295 at the top,
        // so that both faces lean back.
        return box(q, {0.29f, 0.065f, 0.075f - 0.35f * (q.y + 0.065f)}, 0.015f);
    };
    shape(model, lit, sign, {{-0.32f, 1.46f, -0.13f}, {0.64f, 0.17f, 0.22f}}, detail, 0.002f);
    if (detail.far()) return;
    // Each strip ends short of the joint at z = -0.22 and hangs on its own door: the front one
    // covers -0.20 to 0.82, the rear one -1.035 to -0.235.
    decal(model, skin, TAXI_CHECKERS, "DoorL", Reader::BESIDE, {0.93f, 0.820f, 0.31f}, 1.02f, detail);
    decal(model, skin, TAXI_CHECKERS, "DoorRL", Reader::BESIDE, {0.93f, 0.820f, -0.635f}, 0.80f, detail);
    decal(model, skin, TAXI_NAME, "DoorL", Reader::BESIDE, {0.935f, 0.655f, 0.31f}, 0.80f, detail);
    if (detail.near()) decal(model, skin, TAXI_FARES, "DoorRL", Reader::BESIDE, {0.935f, 0.655f, -0.52f}, 0.30f, detail);
}

// White doors, a light bar, a ram in front, and the city's badge.
void patrol(gltf::Model& model, const Form& skin, const Detail& detail) {
    const Piece dark{"Trim", "Lightbar", PLAIN, false};
    model.add("Lightbar");
    const float y = 1.525f, z = 0.02f;
    slab(model, dark, {0, y - 0.045f, z}, {1.16f, 0.025f, 0.24f});
    slab(model, dark, {0, y + 0.005f, z}, {0.16f, 0.09f, 0.22f});
    for (const bool red : {true, false}) {
        const std::string name = red ? "LightbarRed" : "LightbarBlue";
        const Vec3 middle{red ? 0.33f : -0.33f, y + 0.012f, z};
        model.add(name, middle);
        const Form lens = [=](Vec3 p) { return box(p - middle, {0.245f, 0.050f, 0.115f}, 0.030f); };
        shape(model, {name, name, PLAIN, false}, lens, {middle - Vec3{0.27f, 0.08f, 0.14f}, {0.54f, 0.16f, 0.28f}}, detail, 0.002f);
    }
    if (detail.far()) return;
    decal(model, skin, POLICE_NAME, "DoorL", Reader::BESIDE, {0.935f, 0.755f, 0.38f}, 0.68f, detail);
    decal(model, skin, POLICE_BADGE, "DoorL", Reader::BESIDE, {0.935f, 0.415f, 0.31f}, 0.17f, detail);
    decal(model, skin, POLICE_MOTTO, "DoorRL", Reader::BESIDE, {0.935f, 0.755f, -0.54f}, 0.50f, detail);
    decal(model, skin, POLICE_UNIT, "Body", Reader::BESIDE, {0.925f, 0.800f, 1.08f}, 0.12f, detail);
    model.add("Detail_root");
    for (const float x : {0.30f, -0.30f}) slab(model, {"Trim", "Detail_root", PLAIN, false}, {x, 0.50f, 2.405f}, {0.045f, 0.34f, 0.03f});
    slab(model, {"Trim", "Detail_root", PLAIN, false}, {0, 0.60f, 2.405f}, {0.60f, 0.035f, 0.025f});
    model.add("ZG_BayDetail");      // a cage keeps the back seat apart
    const Piece bar{"Trim", "ZG_BayDetail", PLAIN, false};
    for (const float up : {0.93f, 1.37f}) slab(model, bar, {0, up, -0.40f}, {up > 1 ? 1.10f : 1.36f, 0.022f, 0.022f});
    // MID has the two rails only; BASE gets 6 bars, NEAR 13. Farther tiers have returned above.
    const int bars = detail.near() ? 13 : detail.plain() ? 0 : 6;
    for (int i = 0; i < bars; i++) {
        // Bars stand at the middles of equal shares. With 6, the first has k = -0.83 and leans
        // from x = -0.55 at the foot to -0.45 at the top, as the upper rail is shorter.
        const float k = 2 * (i + 0.5f) / bars - 1;
        tube(model, bar, {{0.66f * k, 0.93f, -0.40f}, {0.54f * k, 1.37f, -0.40f}}, 0.006f, 4);
    }
}

}    // namespace

gltf::Model sedan(std::string_view kind, Tier tier) {
    const Detail& detail = detail_of(tier);
    Coach car = coach(kind);
    const bool taxi = kind == "taxi", police = kind == "police";
    gltf::Model model;
    paint_shop(model);
    if (taxi) model.material("Interior").color = {0.15f, 0.14f, 0.14f};        // vinyl that one can wipe
    if (police) model.material("Interior").color = {0.17f, 0.18f, 0.22f};

    const Form lamp = on_front(Outline({{0.43f, 0.505f}, {0.715f, 0.505f}, {0.715f, 0.645f}, {0.43f, 0.645f}}, 0.012f), 2.10f);
    const Form grille = on_front(Outline({{-0.2f, 0.505f}, {0.385f, 0.505f}, {0.385f, 0.665f}, {-0.2f, 0.665f}}, 0.01f), 2.10f);
    // Negative where all three hold: 0.505 to 0.645 high, like the headlamp, more than 0.745 out
    // on either side, and ahead of z = 2.16. With no outer limit it wraps around the corner.
    const Form flasher = [](Vec3 p) { return std::max({std::abs(p.y - 0.575f) - 0.07f, 0.745f - std::abs(p.x), 2.16f - p.z}); };
    const Form tail = [](Vec3 p) { return std::max({std::abs(p.y - 0.70f) - 0.075f, 0.50f - std::abs(p.x), p.z + 2.19f}); };
    const Form reverse = on_back(Outline({{0.425f, 0.625f}, {0.485f, 0.625f}, {0.485f, 0.775f}, {0.425f, 0.775f}}), 2.10f);
    add_lamp(car, detail, "Head", HEAD_L, lamp);
    add_lamp(car, detail, "Amber", PLAIN, flasher);
    if (!detail.plain()) {      // ribs across the lamp, its flasher at the corner, and a strip along the lid
        const Form lines = [](Vec3 p) { return std::abs(p.y - 0.70f) - 0.026f; }, strip = [](Vec3 p) { return p.y - 0.800f; };
        // Pushed before the tail lamp, since the first zone that claims a place keeps it. Two
        // ribs, 7 mm high, lie at y = 0.674 and 0.726; adding 0.006 makes them end 6 mm inside the
        // lamp.
        car.details.push_back({"Chrome", [=](Vec3 p) { return std::max(tail(p) + 0.006f, std::abs(lines(p)) - 0.0035f); }, TAIL_L, "Body", -0.005f});
        car.details.back().along = [=](Vec3 p) { return std::max(tail(p), lines(p)); };
        car.details.push_back({"Amber", [=](Vec3 p) { return std::max(tail(p), 0.775f - std::abs(p.x)); }, TAIL_L, "Body", -0.010f});
        car.details.push_back({"Chrome", [=](Vec3 p) { return std::max({std::abs(strip(p)) - 0.008f, std::abs(p.x) - 0.385f, p.z + 2.1f}); }, TRUNK, "Body", 0.005f});
    }
    add_lamp(car, detail, "Tail", TAIL_L, tail);
    add_lamp(car, detail, "Lens", PLAIN, reverse);
    car.details.push_back({"Trim", grille, PLAIN, "Body", -0.022f});
    // Its form is the grille grown by 12 mm, but the grille has claimed its own place already, so
    // only a frame is left.
    if (!detail.plain()) car.details.push_back({"Chrome", [=](Vec3 p) { return grille(p) - 0.012f; }, PLAIN, "Body", 0.005f});
    if (!detail.far())
        car.details.push_back({"Trim", [](Vec3 p) { return std::max(std::abs(p.y - 0.515f) - 0.020f, std::abs(p.z) - 2.1f); }, PLAIN, "Body", 0.009f});
    if (police) car.door_paint = "PoliceWhite", car.surround = "Trim";
    build(model, car, detail);
    const Form skin = whole(car);

    bumper(model, lower_of(car), {.front = true, .y = 0.405f, .height = 0.125f, .out = 0.032f, .from = 1.88f, .to = 2.40f}, detail);
    bumper(model, lower_of(car), {.front = false, .y = 0.455f, .height = 0.125f, .out = 0.040f, .from = 1.80f, .to = 2.40f}, detail);

    fit_out(model, car, {.rim = police ? Rim::STEEL : Rim::HUBCAP, .mirror_foot = {0.865f, 0.925f, 0.63f}, .plate_front = {0, 0.405f, 2.405f},
                         .plate_rear = {0, 0.70f, -2.365f}, .plate = police ? -1 : taxi ? 3 : 0, .bench_z = -0.72f}, detail);
    if (taxi) cab_trade(model, skin, detail);
    if (police) patrol(model, skin, detail);
    if (detail.plain()) return model;

    const int bars = detail.near() ? 6 : 3;
    // The bars share the grille's height, 0.505 to 0.665, evenly: three stand at 0.532, 0.585 and
    // 0.638.
    for (int i = 0; i < bars; i++)
        slab(model, {"Chrome", "Body", PLAIN, false}, {0, 0.505f + 0.16f * (i + 0.5f) / bars, 2.352f}, {0.76f, 0.007f, 0.012f});
    slab(model, {"Chrome", "Body", PLAIN, false}, {0, 0.585f, 2.358f}, {0.012f, 0.16f, 0.012f});
    slab(model, {"Chrome", "Body", TRUNK, false}, {-0.29f, 0.755f, -2.350f}, {0.14f, 0.018f, 0.012f});     // its maker's name
    // Not mirrored: both wipers lie the same way, from x = 0.40 to -0.08 and from -0.12 to -0.60.
    for (const float x : {0.40f, -0.12f})        // wipers at rest
        tube(model, {"Trim", "Body", PLAIN, false}, {{x, 0.945f, 1.115f}, {x - 0.48f, 0.965f, 1.085f}}, 0.008f, 4);
    // On the right only, ending 3 cm behind the hull's tail at -2.355.
    tube(model, {"Exhaust", "Body", PLAIN, false}, {{-0.52f, 0.255f, -2.02f}, {-0.52f, 0.295f, -2.385f}}, 0.024f, 8);
    return model;
}

void sedan_recipes(OrderBook& book) {
    // These words are compared in coach and sedan; one that matches neither taxi nor police builds
    // the plain car.
    for (const char* kind : {"sedan", "taxi", "police"}) book.add(vehicle(kind, sedan));
}
