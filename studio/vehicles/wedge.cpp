/*
 * Models a low car with a rear wing and books it as one recipe. The shape is first written down as
 * data in a Coach, and the details pushed onto it must be there before build reads them. Bumpers
 * and fit-out then go onto the same model, followed by loose parts whose numbers follow the hull
 * and cabin. The level of detail decides where the work ends: far stops after the fit-out, plain
 * after the wing.
 */
#include "studio/vehicles/coach.h"
#include "studio/vehicles/vehicles.h"

#include <algorithm>

// The poster: one straight line from the bumper to the roof, black slats behind the doors, and a wing that nobody needs.

namespace {

gltf::Model wedge(std::string_view kind, Tier tier) {
    const Detail detail = curved_detail(tier);
    const RoadMeasures& m = road_measures(kind);
    // Hull tables run by rising z, from tail to nose. Outlines use the plane their panel is seen
    // in: {z, y} for the door and its pane, {x, z} for hood and trunk, {x, y} for the front and
    // rear glass. Those that begin at x = -0.2 cross the centre line, so no edge falls in the
    // middle.
    Coach car{
        .measures = m,
        .hull = {
            .width = {{-2.13f, 0.830f}, {-1.8f, 0.890f}, {-1.28f, 0.910f}, {-0.7f, 0.900f}, {0, 0.862f}, {0.5f, 0.852f}, {1.30f, 0.870f}, {1.8f, 0.845f}, {2.14f, 0.760f}},
            .top = {{-2.12f, 0.850f}, {-1.9f, 0.855f}, {-1.2f, 0.840f}, {-0.5f, 0.760f}, {0.2f, 0.700f}, {1.0f, 0.700f}, {1.4f, 0.668f}, {2.0f, 0.505f}, {2.14f, 0.462f}},
            .low = {{-2.12f, 0.36f}, {-1.8f, 0.22f}, {-1.6f, 0.17f}, {-0.9f, 0.120f}, {0.9f, 0.120f}, {1.6f, 0.15f}, {2.0f, 0.16f}, {2.14f, 0.22f}},
            .crease = 0.52f, .above = {0.18f, 0.50f}, .below = {0.06f, 0.40f}, .nose = 2.145f, .tail = -2.125f, .nose_bow = 0.09f, .tail_bow = 0.03f,
            .nose_lean = {0.33f, 0.55f}, .tail_lean = {0.60f, 0.05f}, .crown = 0.03f, .soft = 0.025f, .soft_ends = 0.045f, .flare = 0.020f, .haunches = {0.085f, 0},
        },
        .cabin = greenhouse({.belt = 0.70f, .half = 0.790f, .lean = 0.56f, .roof = 1.168f, .roof_z = -0.25f, .bow = 0.03f,
                             .screen_foot = {1.04f, 0.665f}, .screen_top = {0.14f, 1.145f}, .back_foot = {-1.75f, 0.840f}, .back_top = {-0.72f, 1.140f},
                             .screen_bow = 0.10f, .back_bow = 0.03f, .crown = 0.05f, .soft = 0.045f}),
        .soft = 0.02f,
        .door = Outline({{0.45f, 0.28f}, {0.45f, 0.690f}, {0.42f, 0.780f}, {0.04f, 1.115f}, {-0.50f, 1.125f}, {-0.62f, 0.86f}, {-0.62f, 0.50f}, {-0.52f, 0.28f}}, 0.02f),
        .hood = Outline({{-0.2f, 2.00f}, {0.50f, 1.96f}, {0.54f, 1.14f}, {-0.2f, 1.16f}}, 0.02f),
        .trunk = Outline({{-0.2f, -2.02f}, {0.62f, -2.02f}, {0.60f, -1.20f}, {-0.2f, -1.20f}}, 0.02f),
        .windscreen = Outline({{-0.2f, 0.705f}, {0.700f, 0.705f}, {0.510f, 1.100f}, {-0.2f, 1.118f}}, 0.02f),
        .door_pane = Outline({{0.375f, 0.765f}, {0.01f, 1.080f}, {-0.46f, 1.088f}, {-0.555f, 0.850f}, {-0.555f, 0.785f}}, 0.02f),
        .rear_pane = Outline({{-0.2f, 1.010f}, {0.480f, 1.010f}, {0.440f, 1.105f}, {-0.2f, 1.115f}}, 0.01f),
        .surround = "Trim",
        .dash_z = 0.56f, .bulkhead_z = -0.92f, .shelf = 0.835f,
    };
    const Form lamp = on_front(Outline::block({0.46f, 0.372f}, {0.740f, 0.430f}), 1.80f);
    const Form tail = on_back(Outline::block({0.28f, 0.640f}, {0.790f, 0.755f}), 1.80f);
    add_lamp(car, detail, "Head", HEAD_L, lamp, "Trim");
    add_lamp(car, detail, "Tail", TAIL_L, tail, "Trim");
    // Frames the tail lamp: 0.035 wider at the outer end and 0.04 more above and below.
    car.details.push_back({"Trim", on_back(Outline::block({-0.2f, 0.600f}, {0.825f, 0.795f}), 1.80f), PLAIN, "Body", -0.012f});
    car.details.push_back({"Trim", on_front(Outline::block({-0.2f, 0.225f}, {0.70f, 0.310f}), 1.80f), PLAIN, "Body", -0.030f});
    // Negative means inside: x = 0.8 at the centre height gives -0.024, x = 0.5 gives +0.05. The
    // form has no outer limit in x.
    car.details.push_back({"Amber", [](Vec3 p) { return std::max({std::abs(p.y - 0.40f) - 0.024f, std::abs(p.z - 1.86f) - 0.060f, 0.55f - std::abs(p.x)}); }});
    const Form intake = on_side(Outline({{-0.66f, 0.340f}, {-0.66f, 0.760f}, {-0.86f, 0.730f}, {-0.99f, 0.610f}, {-0.93f, 0.340f}}, 0.01f));
    car.details.push_back({"Trim", intake, PLAIN, "Body", -0.035f});
    gltf::Model model;
    paint_shop(model);
    model.material("Interior").color = {0.66f, 0.60f, 0.53f};
    build(model, car, detail);
    bumper(model, lower_of(car), {.front = true, .y = 0.262f, .height = 0.120f, .out = 0.016f, .from = 1.80f, .to = 2.16f, .material = "Trim", .strip = ""}, detail);
    bumper(model, lower_of(car), {.front = false, .y = 0.450f, .height = 0.180f, .out = 0.022f, .from = 1.74f, .to = 2.15f, .material = "Trim", .strip = ""}, detail);
    fit_out(model, car, {.rim = Rim::FINS, .mirror_foot = {0.800f, 0.730f, 0.27f}, .plate_front = {0, 0.250f, 2.155f}, .plate_rear = {0, 0.470f, -2.152f},
                         .plate = 5, .seat_width = 0.46f, .dash_width = 0.72f, .dash_top = 0.690f, .wheel_lean = 0.34f, .seat_lean = 0.48f}, detail);
    if (detail.far()) return model;

    // Slats of the intake, in the colour of the car, and steps over the engine.
    if (!detail.plain())
        for (int i = 0; i < 5; i++) {
            // Only the top slat, at y = 0.697, ends early, at -0.898, because the intake's rear
            // edge slopes forward there; the others reach -0.95.
            const float y = 0.385f + 0.078f * i, from = -0.665f, to = y > 0.62f ? -0.985f + (y - 0.61f) * 1.0f : -0.95f;
            for (const float part : {0.25f, 0.75f})      // dents need points
                slab(model, {"Paint", "Body"}, {0.888f, y, lerp(from, to, part)}, {0.030f, 0.034f, (from - to) / 2}, {0, 0, -0.25f});
        }
    const int steps = detail.plain() ? 3 : 6;
    for (int i = 0; i < steps; i++) {
        const float z = lerp(-1.00f, -1.66f, (i + 0.5f) / steps);
        // The height follows the slope of the cabin's back, 0.300 up over 1.03 along, which is
        // 0.291. Depth shrinks with the count, so three steps cover as much as six.
        slab(model, {"Trim", "Body", TRUNK, false}, {0, 0.849f + 0.291f * (z + 1.75f) + 0.012f, z}, {0.96f, 0.014f, 0.46f / steps}, {0.26f, 0, 0});
    }
    const Form wing = [](Vec3 p) {
        const float blade = box(tilted(p, {0, 1.045f, -1.98f}, -0.10f), {0.86f, 0.016f, 0.125f}, 0.014f);
        // The legs start at y = 0.835, just below the deck, and end at 1.045, the middle of the
        // blade, so neither end leaves a gap. They lean back as they rise.
        const float leg = std::max(std::abs(std::abs(p.x) - 0.66f) - 0.016f, std::max(std::abs(p.z + 1.96f + (p.y - 0.9f) * 0.3f) - 0.06f, std::abs(p.y - 0.94f) - 0.105f));
        return joined(blade, leg, 0.015f);
    };
    Detail thin = detail;
    if (!detail.plain()) thin.cell = 0.010f;
    // The box is a corner and a size, so x runs from -0.90 to 0.90 around a blade that reaches
    // 0.86. A larger wing needs a larger box.
    shape(model, {"Paint", "Body", TRUNK, false}, wing, {{-0.90f, 0.82f, -2.14f}, {1.80f, 0.26f, 0.32f}}, thin, 0.0006f, 0.20f);
    if (detail.plain()) return model;
    tube(model, {"Trim", "Body", PLAIN, false}, {{0.26f, 0.700f, 1.005f}, {-0.34f, 0.725f, 0.975f}}, 0.008f, 4);
    // The pipes end 0.04 behind the hull's tail, and so past the rear bumper too.
    for (const float x : {0.30f, 0.40f}) tube(model, {"Exhaust", "Body"}, {{x, 0.270f, -1.85f}, {x, 0.330f, -2.165f}}, 0.036f, 10);
    return model;
}

}    // namespace

void wedge_recipes(OrderBook& book) { book.add(vehicle("wedge", wedge)); }
