/*
 * Describes one car as curves, outlines and measures, and turns them into a model. The lamps and
 * trim go into car.details first, because build() works from the finished description; bumpers,
 * fittings and small extras are then added to the same model. The detail level decides how much is
 * made: some trim is dropped when far, and a plain model ends before the extras.
 */
#include "studio/vehicles/coach.h"
#include "studio/vehicles/vehicles.h"

#include <algorithm>

// The long one: a hood that never ends, wide hips, and a glass back that runs down to the tail.

namespace {

gltf::Model gt(std::string_view kind, Tier tier) {
    const Detail detail = curved_detail(tier);
    const RoadMeasures& m = road_measures(kind);
    // The hull's tables pair a place along the car with a value, running from tail to nose. Door
    // and side panes are drawn as (z, y), hood and trunk as (x, z), screens as (x, y). Those with
    // x start at -0.2, past the centre line, so that their inner edge and its rounding stay clear
    // of the middle. Neighbours depend on each other: the door ends at z -0.33, its pane at -0.29
    // and the side pane starts at -0.39, which leaves 4 cm of frame and 6 cm of pillar.
    Coach car{
        .measures = m,
        .hull = {
            .width = {{-2.43f, 0.830f}, {-2.1f, 0.905f}, {-1.42f, 0.965f}, {-0.7f, 0.950f}, {0, 0.918f}, {0.7f, 0.915f}, {1.35f, 0.945f}, {1.9f, 0.915f}, {2.43f, 0.780f}},
            .top = {{-2.42f, 0.800f}, {-2.2f, 0.835f}, {-1.5f, 0.845f}, {-0.6f, 0.800f}, {0.3f, 0.765f}, {1.35f, 0.765f}, {1.9f, 0.690f}, {2.3f, 0.570f}, {2.43f, 0.510f}},
            .low = {{-2.42f, 0.34f}, {-2.1f, 0.22f}, {-1.7f, 0.17f}, {-0.9f, 0.148f}, {0.95f, 0.148f}, {1.6f, 0.17f}, {2.1f, 0.18f}, {2.43f, 0.25f}},
            .crease = 0.56f, .above = {0.08f, 0.95f}, .below = {-0.02f, 0.35f}, .nose = 2.425f, .tail = -2.415f, .nose_bow = 0.14f, .tail_bow = 0.07f,
            .nose_lean = {0.40f, 0.35f}, .tail_lean = {0.62f, 0.20f}, .crown = 0.05f, .soft = 0.11f, .soft_ends = 0.13f, .flare = 0.012f, .haunches = {0.055f, 0.05f},
        },
        .cabin = greenhouse({.belt = 0.80f, .half = 0.800f, .lean = 0.52f, .roof = 1.285f, .roof_z = -0.08f, .bow = 0.06f,
                             .screen_foot = {1.02f, 0.765f}, .screen_top = {0.40f, 1.237f}, .back_foot = {-2.05f, 0.820f}, .back_top = {-0.62f, 1.237f},
                             .screen_bow = 0.16f, .back_bow = 0.10f, .crown = 0.07f, .soft = 0.09f}),
        .soft = 0.06f,
        .door = Outline({{0.70f, 0.29f}, {0.70f, 0.800f}, {0.35f, 1.217f}, {-0.33f, 1.227f}, {-0.33f, 0.29f}}, 0.03f),
        .hood = Outline({{-0.2f, 2.30f}, {0.62f, 2.20f}, {0.72f, 1.10f}, {-0.2f, 1.14f}}, 0.03f),
        .trunk = Outline({{-0.2f, -2.6f}, {0.70f, -2.6f}, {0.70f, -1.93f}, {-0.2f, -1.95f}}, 0.02f),
        .windscreen = Outline({{-0.2f, 0.805f}, {0.700f, 0.805f}, {0.545f, 1.197f}, {-0.2f, 1.217f}}, 0.04f),
        .door_pane = Outline({{0.545f, 0.825f}, {0.315f, 1.167f}, {-0.29f, 1.177f}, {-0.29f, 0.825f}}, 0.03f),
        .side_pane = Outline({{-0.39f, 0.840f}, {-0.39f, 1.172f}, {-0.62f, 1.157f}, {-1.14f, 0.870f}}, 0.03f),
        .rear_pane = Outline({{-0.2f, 0.880f}, {0.600f, 0.880f}, {0.490f, 1.197f}, {-0.2f, 1.217f}}, 0.05f),
        .surround = "Trim",
        .arch = 0.045f,
        .dash_z = 0.60f, .bulkhead_z = -0.72f, .shelf = 0.820f,
    };
    const Form lamp = on_front(Outline({{0.46f, 0.375f}, {0.700f, 0.375f}, {0.700f, 0.455f}, {0.46f, 0.465f}}, 0.015f), 2.05f);
    const Form tail = on_back(Outline::block({0.30f, 0.600f}, {0.80f, 0.715f}, 0.03f), 2.05f);
    add_lamp(car, detail, "Head", HEAD_L, lamp, "Trim");
    add_lamp(car, detail, "Tail", TAIL_L, tail, "Trim");
    // Ends at x 0.42, which leaves 4 cm before the headlamp begins at 0.46.
    car.details.push_back({"Trim", on_front(Outline({{-0.2f, 0.300f}, {0.42f, 0.300f}, {0.40f, 0.445f}, {-0.2f, 0.445f}}, 0.02f), 2.05f), PLAIN, "Body", -0.030f});
    // Frames the tail lamps: 1.5 cm more above and below, and 4 cm more on the outside.
    car.details.push_back({"Trim", on_back(Outline::block({-0.2f, 0.585f}, {0.84f, 0.730f}, 0.03f), 2.05f), PLAIN, "Body", -0.008f});
    // The largest of three distances is where all three slabs overlap: y 0.392 to 0.448, z 1.945
    // to 2.095, and at least 0.6 from the middle, on both flanks.
    car.details.push_back({"Amber", [](Vec3 p) { return std::max({std::abs(p.y - 0.42f) - 0.028f, std::abs(p.z - 2.02f) - 0.075f, 0.6f - std::abs(p.x)}); }});
    if (!detail.far()) {
        const Form strip = [](Vec3 p) { return std::max(std::abs(p.y - 0.335f) - 0.014f, std::abs(p.z) - 2.1f); };
        car.details.push_back({"Trim", strip, PLAIN, "Body", 0.004f});
    }
    // Spans z -0.93 to -0.43, so it starts 10 cm behind the door. The recess and the slats both
    // use it and move together.
    const Rect intake{{-0.93f, 0.440f}, {0.50f, 0.220f}};    // cools the rear brakes
    if (!detail.far()) car.details.push_back({"Trim", on_side(Outline::block(intake.at, intake.at + intake.size, 0.02f)), PLAIN, "Body", -0.030f});
    gltf::Model model;
    paint_shop(model);
    // Comes after paint_shop so that this car's own brown replaces the shared colour.
    model.material("Interior").color = {0.55f, 0.30f, 0.16f};
    build(model, car, detail);
    // The plates below depend on these bars. In front, nose 2.425 plus 0.018 of stand-off is
    // 2.443, and the plate sits at 2.449; at the rear 2.415 plus 0.024 is 2.439, against 2.447. A
    // thicker bar would swallow its plate.
    bumper(model, lower_of(car), {.front = true, .y = 0.275f, .height = 0.095f, .out = 0.018f, .from = 1.95f, .to = 2.45f, .material = "Trim", .strip = ""}, detail);
    bumper(model, lower_of(car), {.front = false, .y = 0.470f, .height = 0.120f, .out = 0.024f, .from = 1.86f, .to = 2.45f, .material = "Trim", .strip = ""}, detail);
    fit_out(model, car, {.rim = Rim::FIVE_SPOKES, .mirror_foot = {0.830f, 0.815f, 0.47f}, .plate_front = {0, 0.290f, 2.449f}, .plate_rear = {0, 0.475f, -2.447f},
                         .plate = 2, .seat_width = 0.50f, .dash_width = 0.74f, .dash_top = 0.765f, .wheel_lean = 0.38f}, detail);
    if (detail.plain()) return model;
    side_slats(model, whole(car), intake);

    for (const float x : {0.34f, 0.46f}) slab(model, {"Trim", "Body", HOOD}, {x, 0.776f, 1.30f}, {0.07f, 0.014f, 0.30f}, {0.06f, 0, 0});    // heat goes out here
    // The two run from x 0.38 to -0.08 and from -0.10 to -0.56, end to end along the foot of the
    // windscreen.
    for (const float x : {0.38f, -0.10f}) tube(model, {"Trim", "Body", PLAIN, false}, {{x, 0.800f, 0.985f}, {x - 0.46f, 0.830f, 0.945f}}, 0.008f, 4);
    // The pipes end at z -2.450, just past the rear bumper, and pass below its lower edge at y
    // 0.41.
    for (const float x : {0.44f, 0.54f}) tube(model, {"Exhaust", "Body"}, {{x, 0.255f, -2.15f}, {x, 0.305f, -2.450f}}, 0.032f, 10);
    return model;
}

}    // namespace

void gt_recipes(OrderBook& book) { book.add(vehicle("gt", gt)); }
