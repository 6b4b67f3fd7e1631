/*
 * Builds the two-door coupe. A Coach is filled with curves, outlines and an ordered list of zones,
 * build() makes the model from it, and bumpers, fittings and loose parts are added to that model
 * afterwards. The order of the zones matters: lamps are listed before the black panels around
 * them, which then get only what the lamps leave. The far tier stops after the fittings, a plain
 * one after the lip on the trunk.
 */
#include "studio/vehicles/coach.h"
#include "studio/vehicles/vehicles.h"

#include <algorithm>

// A ruler-drawn two-door with black trim: four square lamps, a rubber lip on the trunk, and no chrome at all.

namespace {

gltf::Model coupe(std::string_view kind, Tier tier) {
    const Detail detail = curved_detail(tier);
    const RoadMeasures& m = road_measures(kind);
    // Designated initialisers have to keep the order of Coach's members. The outlines fit into
    // each other: the door ends at z = -0.30, its pane at -0.25 and the side pane begins at -0.37,
    // which leaves 5 cm of door frame and a post of 7 cm. The trunk's outline runs on to z = -2.6,
    // well past the tail at -2.245, so that the lid has no joint there.
    Coach car{
        .measures = m,
        .hull = {
            .width = {{-2.27f, 0.800f}, {-1.9f, 0.855f}, {-1.15f, 0.888f}, {0, 0.884f}, {1.3f, 0.882f}, {1.9f, 0.850f}, {2.27f, 0.795f}},
            .top = {{-2.25f, 0.860f}, {-1.9f, 0.872f}, {-1.3f, 0.868f}, {0, 0.820f}, {1.0f, 0.805f}, {1.6f, 0.745f}, {2.1f, 0.655f}, {2.27f, 0.620f}},
            .low = {{-2.25f, 0.32f}, {-1.9f, 0.22f}, {-1.5f, 0.19f}, {-0.8f, 0.150f}, {0.95f, 0.150f}, {1.6f, 0.19f}, {2.0f, 0.20f}, {2.27f, 0.25f}},
            .crease = 0.64f, .above = {0.16f, 0.40f}, .nose = 2.250f, .tail = -2.245f,
            .nose_lean = {0.52f, 0.25f}, .tail_lean = {0.70f, 0.16f}, .soft = 0.035f, .soft_ends = 0.06f, .flare = 0.016f,
        },
        .cabin = greenhouse({.belt = 0.82f, .half = 0.800f, .lean = 0.42f, .roof = 1.337f, .roof_z = -0.12f, .bow = 0.035f,
                             .screen_foot = {1.12f, 0.81f}, .screen_top = {0.50f, 1.292f}, .back_foot = {-1.50f, 0.87f}, .back_top = {-0.78f, 1.292f}, .soft = 0.055f}),
        .door = Outline({{0.82f, 0.30f}, {0.82f, 0.835f}, {0.42f, 1.280f}, {-0.30f, 1.290f}, {-0.30f, 0.30f}}, 0.02f),
        .hood = Outline({{-0.2f, 2.20f}, {0.70f, 2.15f}, {0.76f, 1.17f}, {-0.2f, 1.20f}}, 0.02f),
        .trunk = Outline({{-0.2f, -2.6f}, {0.70f, -2.6f}, {0.72f, -1.58f}, {-0.2f, -1.60f}}, 0.02f),
        .windscreen = Outline({{-0.2f, 0.845f}, {0.695f, 0.845f}, {0.560f, 1.267f}, {-0.2f, 1.284f}}, 0.03f),
        .door_pane = Outline({{0.68f, 0.865f}, {0.39f, 1.234f}, {-0.25f, 1.244f}, {-0.25f, 0.865f}}, 0.02f),
        .side_pane = Outline({{-0.37f, 0.880f}, {-0.37f, 1.242f}, {-0.68f, 1.227f}, {-0.98f, 0.900f}}, 0.02f),
        .rear_pane = Outline({{-0.2f, 0.920f}, {0.660f, 0.920f}, {0.545f, 1.257f}, {-0.2f, 1.272f}}, 0.03f),
        .surround = "Trim",
        .dash_z = 0.70f, .bulkhead_z = -0.98f, .shelf = 0.860f,
    };
    const Form tail = on_back(Outline::block({0.36f, 0.585f}, {0.78f, 0.725f}), 1.90f);
    const Form inner = on_front(Outline::block({0.385f, 0.400f}, {0.535f, 0.500f}), 1.90f), outer = on_front(Outline::block({0.560f, 0.400f}, {0.715f, 0.500f}), 1.90f);
    // The black panel around both lamps, 15 mm higher and 15 mm lower than they are.
    const Form face = on_front(Outline::block({-0.2f, 0.385f}, {0.745f, 0.515f}), 1.90f);
    // The smaller of two forms is their union, so both squares make one lamp and share the part
    // HEAD_L. The 25 mm between them fall to the panel that is pushed next.
    add_lamp(car, detail, "Head", HEAD_L, [=](Vec3 p) { return std::min(inner(p), outer(p)); }, "Trim");
    add_lamp(car, detail, "Tail", TAIL_L, tail, "Trim");
    car.details.push_back({"Trim", face, PLAIN, "Body", -0.016f});
    // Bounded in x only from the inside, so that the lamp wraps around the corner of the car. At
    // (0.79, 0.45, 2.10) the three terms are -0.045, -0.015 and -0.05; the largest is below zero,
    // so the point belongs to it.
    car.details.push_back({"Amber", [](Vec3 p) { return std::max({std::abs(p.y - 0.45f) - 0.045f, 0.775f - std::abs(p.x), 2.05f - p.z}); }, PLAIN, "Body", -0.004f});
    // Reaches 15 mm beyond the tail lamps above and below, and comes after them so that they keep
    // their place.
    car.details.push_back({"Trim", on_back(Outline::block({-0.2f, 0.570f}, {0.80f, 0.740f}), 1.90f), PLAIN, "Body", -0.006f});
    if (!detail.far()) {
        // Everything below the rubbing strip is stone-proof black.
        car.details.push_back({"Trim", [](Vec3 p) { return std::max(std::abs(p.y - 0.475f) - 0.022f, std::abs(p.z) - 2.02f); }, PLAIN, "Body", 0.010f});
        // Black begins below 0.300 m, while the strip's lower edge is at 0.475 - 0.022 = 0.453 m;
        // the paint shows between them.
        car.details.push_back({"Trim", [](Vec3 p) { return std::max(p.y - 0.300f, std::abs(p.z) - 1.95f); }, PLAIN, "Body", 0});
    }
    gltf::Model model;
    paint_shop(model);
    model.material("Interior").color = {0.20f, 0.21f, 0.25f};
    build(model, car, detail);
    // The painted strip takes 17% of the height to either side of the bar's middle: 0.105 * 0.34,
    // about 36 mm.
    bumper(model, lower_of(car), {.front = true, .y = 0.325f, .height = 0.105f, .out = 0.026f, .from = 1.76f, .to = 2.29f, .material = "Trim", .strip = "Paint"}, detail);
    bumper(model, lower_of(car), {.front = false, .y = 0.455f, .height = 0.150f, .out = 0.030f, .from = 1.66f, .to = 2.29f, .material = "Trim", .strip = "Paint"}, detail);
    fit_out(model, car, {.rim = Rim::MESH, .mirror_foot = {0.815f, 0.845f, 0.60f}, .plate_front = {0, 0.325f, 2.288f}, .plate_rear = {0, 0.655f, -2.243f},
                         .plate = 1, .seat_width = 0.48f, .dash_width = 0.72f, .dash_top = 0.80f, .bench_z = -0.62f}, detail);
    if (detail.far()) return model;

    // A wedge that gets thicker towards the back. Its middle line climbs 0.10 m per metre, and
    // behind z = -2.06 its half height of 22 mm grows by 0.15 m per metre: at the rear edge, z =
    // -2.185, that makes 22 + 19 = 41 mm.
    const Form lip = [](Vec3 p) {
        const float up = p.y - 0.868f - 0.10f * (-2.02f - p.z);
        return std::max({std::abs(up) - 0.022f - 0.15f * std::max(0.0f, -2.06f - p.z), std::abs(p.z + 2.10f) - 0.085f, std::abs(p.x) - 0.69f});
    };
    // Belongs to the part TRUNK, unlike the other loose pieces here, which are PLAIN.
    shape(model, {"Trim", "Body", TRUNK, false}, lip, {{-0.72f, 0.80f, -2.22f}, {1.44f, 0.16f, 0.24f}}, detail, 0.003f);
    if (detail.plain()) return model;
    for (const float x : {0.38f, -0.10f}) tube(model, {"Trim", "Body", PLAIN, false}, {{x, 0.845f, 1.085f}, {x - 0.46f, 0.870f, 1.05f}}, 0.008f, 4);
    // Two pipes side by side: 80 mm between their middles less twice the radius of 26 mm leaves a
    // gap of 28 mm.
    for (const float x : {0.46f, 0.54f}) tube(model, {"Exhaust", "Body", PLAIN, false}, {{x, 0.250f, -2.00f}, {x, 0.285f, -2.285f}}, 0.026f, 8);
    return model;
}

}    // namespace

void coupe_recipes(OrderBook& book) { book.add(vehicle("coupe", coupe)); }
