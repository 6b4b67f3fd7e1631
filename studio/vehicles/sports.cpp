/*
 * Builds a low sports car as a model and puts its recipe in the order book. One Coach is filled
 * with profiles and outlines, then gets its lamps and trim, and only then goes to build, which
 * could not see anything added later. Bumpers and fittings follow on the same model. Two early
 * returns end the work sooner for the coarser tiers.
 */
#include "studio/vehicles/coach.h"
#include "studio/vehicles/vehicles.h"

#include <algorithm>

// Small, flat, engine behind the seats: dark glass between two buttresses, and hips over the rear wheels.

namespace {

gltf::Model sports(std::string_view kind, Tier tier) {
    const Detail detail = curved_detail(tier);
    const RoadMeasures& m = road_measures(kind);
    // Hull profiles are pairs of z and a measure, listed from the tail at negative z to the nose.
    // Outlines use the view they are seen in: door and side panes are pairs of z and y, hood and
    // trunk of x and z, windscreen and rear pane of x and y.
    Coach car{
        .measures = m,
        .hull = {
            .width = {{-2.10f, 0.790f}, {-1.85f, 0.870f}, {-1.38f, 0.918f}, {-0.8f, 0.900f}, {-0.2f, 0.860f}, {0.5f, 0.850f}, {1.22f, 0.892f}, {1.7f, 0.850f}, {2.11f, 0.700f}},
            .top = {{-2.10f, 0.770f}, {-1.9f, 0.795f}, {-1.38f, 0.800f}, {-0.8f, 0.760f}, {-0.1f, 0.690f}, {0.8f, 0.690f}, {1.25f, 0.680f}, {1.7f, 0.560f}, {2.05f, 0.420f}, {2.12f, 0.390f}},
            .low = {{-2.10f, 0.32f}, {-1.85f, 0.20f}, {-1.6f, 0.16f}, {-0.9f, 0.148f}, {0.9f, 0.148f}, {1.5f, 0.15f}, {1.9f, 0.15f}, {2.12f, 0.19f}},
            .crease = 0.50f, .above = {0.06f, 1.10f}, .below = {-0.03f, 0.40f}, .nose = 2.115f, .tail = -2.095f, .nose_bow = 0.22f, .tail_bow = 0.10f,
            .nose_lean = {0.28f, 0.60f}, .tail_lean = {0.58f, 0.25f}, .crown = 0.05f, .soft = 0.13f, .soft_ends = 0.12f, .flare = 0.014f, .haunches = {0.07f, 0.03f},
        },
        .cabin = greenhouse({.belt = 0.72f, .half = 0.760f, .lean = 0.55f, .roof = 1.195f, .roof_z = -0.18f, .bow = 0.07f,
                             .screen_foot = {0.96f, 0.685f}, .screen_top = {0.23f, 1.150f}, .back_foot = {-1.90f, 0.780f}, .back_top = {-0.52f, 1.153f},
                             .screen_bow = 0.20f, .back_bow = 0.06f, .crown = 0.08f, .soft = 0.09f}),
        .soft = 0.05f,
        .door = Outline({{0.68f, 0.28f}, {0.68f, 0.700f}, {0.21f, 1.128f}, {-0.32f, 1.138f}, {-0.32f, 0.28f}}, 0.03f),
        .hood = Outline({{-0.2f, 1.98f}, {0.44f, 1.88f}, {0.60f, 1.08f}, {-0.2f, 1.12f}}, 0.04f),
        .trunk = Outline({{-0.2f, -2.02f}, {0.60f, -2.00f}, {0.58f, -1.02f}, {-0.2f, -1.02f}}, 0.03f),
        .windscreen = Outline({{-0.2f, 0.725f}, {0.655f, 0.725f}, {0.500f, 1.105f}, {-0.2f, 1.130f}}, 0.04f),
        .door_pane = Outline({{0.500f, 0.735f}, {0.18f, 1.085f}, {-0.28f, 1.093f}, {-0.28f, 0.735f}}, 0.03f),
        .side_pane = Outline({{-0.38f, 0.760f}, {-0.38f, 1.088f}, {-0.55f, 1.068f}, {-0.94f, 0.835f}}, 0.03f),
        .rear_pane = Outline({{-0.2f, 0.975f}, {0.475f, 0.975f}, {0.440f, 1.120f}, {-0.2f, 1.140f}}, 0.02f),
        .surround = "Trim",
        .dash_z = 0.50f, .bulkhead_z = -0.66f, .shelf = 0.775f,
    };
    const Form lamp = on_front(Outline::block({0.46f, 0.275f}, {0.660f, 0.345f}, 0.02f), 1.75f);
    add_lamp(car, detail, "Head", HEAD_L, lamp, "Trim");
    // p.z as the second bound keeps only the half behind z 0, so that the disc leaves the nose
    // alone. x is captured by value because the form outlives this call.
    const auto round_lamp = [](float x) { return [=](Vec3 p) { return std::max(disc(front(p), {x, 0.640f}, 0.058f), p.z); }; };
    const Form outer = round_lamp(0.68f), inner = round_lamp(0.52f);
    add_lamp(car, detail, "Tail", TAIL_L, [=](Vec3 p) { return std::min(outer(p), inner(p)); }, "Trim");
    car.details.push_back({"Trim", on_back(Outline::block({-0.2f, 0.550f}, {0.80f, 0.725f}, 0.03f), 1.75f), PLAIN, "Body", -0.012f});
    car.details.push_back({"Trim", on_front(Outline::block({-0.2f, 0.225f}, {0.42f, 0.325f}, 0.02f), 1.75f), PLAIN, "Body", -0.030f});
    // abs(p.x) gives both flanks at once: the strip runs from y 0.31 to 0.35 and from z 1.66 to
    // 1.78, and the last term keeps it at least 0.55 from the middle.
    car.details.push_back({"Amber", [](Vec3 p) { return std::max({std::abs(p.y - 0.33f) - 0.020f, std::abs(p.z - 1.72f) - 0.060f, 0.55f - std::abs(p.x)}); }});
    // A variable of its own because the slats further down fill the same opening: z -0.93 to
    // -0.43, y 0.35 to 0.62.
    const Rect intake{{-0.93f, 0.350f}, {0.50f, 0.270f}};    // behind the door, for the engine
    if (!detail.far()) car.details.push_back({"Trim", on_side(Outline::block(intake.at, intake.at + intake.size, 0.02f)), PLAIN, "Body", -0.030f});
    gltf::Model model;
    paint_shop(model);
    model.material("Interior").color = {0.15f, 0.14f, 0.14f};
    build(model, car, detail);
    bumper(model, lower_of(car), {.front = true, .y = 0.215f, .height = 0.085f, .out = 0.016f, .from = 1.68f, .to = 2.14f, .material = "Trim", .strip = ""}, detail);
    // from and to are positive here too, though the tail lies at negative z.
    bumper(model, lower_of(car), {.front = false, .y = 0.435f, .height = 0.110f, .out = 0.022f, .from = 1.78f, .to = 2.13f, .material = "Trim", .strip = ""}, detail);
    fit_out(model, car, {.rim = Rim::FIVE_SPOKES, .mirror_foot = {0.790f, 0.715f, 0.44f}, .plate_front = {0, 0.220f, 2.125f}, .plate_rear = {0, 0.445f, -2.122f},
                         .plate = 4, .seat_width = 0.46f, .dash_width = 0.70f, .dash_top = 0.690f, .wheel_lean = 0.34f}, detail);
    if (detail.far()) return model;

    // Slats over the engine, between the buttresses.
    const int slats = detail.plain() ? 3 : 6;
    // Each slat sits in the middle of an equal share: three give k 1/6, 1/2 and 5/6, so the second
    // stands at z -1.275 and y 0.932. Their depth shrinks with their number, so three of 0.12
    // cover as much as six of 0.06.
    for (int i = 0; i < slats; i++) {
        const float k = (i + 0.5f) / slats, z = lerp(-1.00f, -1.55f, k);
        slab(model, {"Trim", "Body", TRUNK, false}, {0, 0.797f + 0.232f * (z + 1.83f) + 0.006f, z}, {0.84f, 0.012f, 0.36f / slats}, {0.34f, 0, 0});
    }
    if (detail.plain()) return model;
    side_slats(model, whole(car), intake);
    for (const float x : {0.30f}) tube(model, {"Trim", "Body", PLAIN, false}, {{x, 0.715f, 0.930f}, {x - 0.56f, 0.745f, 0.905f}}, 0.008f, 4);
    // The pipes end at z -2.135, which is 0.04 behind the hull's tail.
    for (const float x : {0.10f, 0.20f}) tube(model, {"Exhaust", "Body"}, {{x, 0.250f, -1.90f}, {x, 0.295f, -2.135f}}, 0.034f, 10);
    return model;
}

}    // namespace

void sports_recipes(OrderBook& book) { book.add(vehicle("sports", sports)); }
