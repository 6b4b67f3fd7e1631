/*
 * Builds the open car at whatever tier is asked for. The recipe first describes it as a Coach:
 * curves for the hull, a form for what is left of the house, outlines for doors and lids, and a
 * list of detail zones in which an earlier entry claims its place before a later one. Then it
 * mixes the paints, lets build() turn the Coach into a model, and hangs bumpers, fittings and
 * small parts on that. Plain tiers return before the small parts at the end.
 */
#include "studio/vehicles/coach.h"
#include "studio/vehicles/vehicles.h"

#include <algorithm>

// Last of the big open ones: chrome by the yard, white walls, and a roof that lies folded behind the bench.

namespace {

gltf::Model convertible(std::string_view kind, Tier tier) {
    const Detail detail = curved_detail(tier);
    // Coach keeps a reference to these measures, not a copy, so they must outlive car.
    const RoadMeasures& m = road_measures(kind);
    const Greenhouse house{.belt = 0.84f, .half = 0.850f, .lean = 0.42f, .roof = 1.40f, .roof_z = 0.5f,
                           .screen_foot = {1.06f, 0.84f}, .screen_top = {0.56f, 1.330f}, .back_foot = {-3.0f, 0.84f}, .back_top = {-2.5f, 1.33f}, .screen_bow = 0.14f, .soft = 0.06f};
    const float FRAME = detail.far() ? 0.09f : detail.plain() ? 0.06f : 0.036f;      // m: only the windscreen is left of the house
    const Form plane = screen_plane(house);
    // A thin slice of the house: inside it, at most FRAME behind the windscreen's outer face, and
    // below an upper edge that drops towards the sides, from 1.312 m in the middle to 1.312 - 0.03
    // * 0.36 = 1.301 m at x = 0.6.
    const Form screen = [=, all = greenhouse(house)](Vec3 p) { return std::max({all(p), -plane(p) - FRAME, p.y - 1.312f + 0.03f * p.x * p.x}); };
    Coach car{
        .measures = m,
        .hull = {
            .width = {{-2.44f, 0.850f}, {-2.1f, 0.905f}, {-1.25f, 0.932f}, {0, 0.938f}, {1.42f, 0.930f}, {2.0f, 0.905f}, {2.44f, 0.860f}},
            .top = {{-2.43f, 0.820f}, {-2.2f, 0.850f}, {-1.5f, 0.880f}, {-1.0f, 0.862f}, {0, 0.850f}, {1.0f, 0.862f}, {1.8f, 0.835f}, {2.3f, 0.770f}, {2.44f, 0.740f}},
            .low = {{-2.43f, 0.34f}, {-2.0f, 0.24f}, {-1.6f, 0.20f}, {-0.9f, 0.150f}, {1.0f, 0.150f}, {1.7f, 0.20f}, {2.1f, 0.22f}, {2.44f, 0.28f}},
            .crease = 0.66f, .above = {0.05f, 0.80f}, .nose = 2.425f, .tail = -2.415f, .nose_lean = {0.60f, 0.03f}, .tail_lean = {0.55f, 0.22f}, .soft = 0.06f, .soft_ends = 0.08f,
        },
        .cabin = screen,
        .soft = 0.015f,
        .door = Outline({{0.72f, 0.30f}, {0.72f, 0.875f}, {-0.42f, 0.875f}, {-0.42f, 0.30f}}, 0.02f),
        .hood = Outline({{-0.2f, 2.36f}, {0.76f, 2.33f}, {0.80f, 1.12f}, {-0.2f, 1.14f}}, 0.02f),
        .trunk = Outline({{-0.2f, -2.6f}, {0.72f, -2.6f}, {0.74f, -1.62f}, {-0.2f, -1.64f}}, 0.02f),
        .open_top = Outline({{-0.2f, 0.80f}, {0.775f, 0.76f}, {0.785f, -1.02f}, {0.70f, -1.36f}, {-0.2f, -1.38f}}, 0.05f),
        .windscreen = Outline({{-0.2f, 0.895f}, {0.740f, 0.895f}, {0.610f, 1.270f}, {-0.2f, 1.285f}}, 0.03f),
        .dash_z = 0.66f, .bulkhead_z = -1.36f,
    };
    const Form lamp = on_front(Outline::block({0.440f, 0.450f}, {0.735f, 0.550f}), 2.10f);
    // Starts at x = -0.2, past the middle, so that no edge of the outline runs along the middle
    // line.
    const Form grille = on_front(Outline::block({-0.2f, 0.445f}, {0.400f, 0.665f}), 2.10f);
    const Form tail = on_back(Outline::block({0.30f, 0.560f}, {0.820f, 0.665f}), 2.10f);
    // The pane is one sheet: behind it the frame is open.
    const Form pane = on_front(car.windscreen);
    // Takes what lies more than half a FRAME behind the outer face, 18 mm at the finest tier. It
    // is pushed first because earlier zones win.
    car.details.push_back({"", [=](Vec3 p) { return std::max(pane(p), plane(p) + FRAME / 2); }});
    add_lamp(car, detail, "Head", HEAD_L, lamp);
    add_lamp(car, detail, "Tail", TAIL_L, tail);
    car.details.push_back({"Amber", on_front(Outline::block({0.440f, 0.575f}, {0.735f, 0.635f}), 2.10f), PLAIN, "Body", -0.006f});
    car.details.push_back({"Trim", grille, PLAIN, "Body", -0.022f});
    // The same grille grown by 16 mm. The grille stands earlier in the list and keeps its place,
    // so only a rim of chrome is left; in the other order the chrome would cover it.
    if (!detail.plain()) car.details.push_back({"Chrome", [=](Vec3 p) { return grille(p) - 0.016f; }, PLAIN, "Body", 0.006f});
    if (!detail.far()) car.details.push_back({"Chrome", [](Vec3 p) { return std::max(std::abs(p.y - 0.505f) - 0.014f, std::abs(p.z) - 2.1f); }, PLAIN, "Body", 0.007f});
    gltf::Model model;
    paint_shop(model);
    // Has to follow paint_shop(), which would set this colour back.
    model.material("Interior").color = {0.80f, 0.73f, 0.62f};
    build(model, car, detail);
    bumper(model, lower_of(car), {.front = true, .y = 0.365f, .height = 0.120f, .out = 0.034f, .from = 1.90f, .to = 2.46f}, detail);
    bumper(model, lower_of(car), {.front = false, .y = 0.435f, .height = 0.120f, .out = 0.036f, .from = 1.76f, .to = 2.46f}, detail);
    fit_out(model, car, {.rim = Rim::HUBCAP, .mirror_foot = {0.885f, 0.860f, 0.58f}, .plate_front = {0, 0.365f, 2.467f}, .plate_rear = {0, 0.612f, -2.418f},
                         .plate = 6, .seat_width = 0.56f, .dash_width = 0.76f, .dash_top = 0.835f, .bench_z = -0.60f}, detail);

    // The folded roof under its cover.
    const Form cover = [](Vec3 p) { return box(p - Vec3{0, 0.875f, -1.27f}, {0.80f, 0.075f, 0.24f}, 0.065f); };
    // The box must hold the whole form, or the cover is cut off: it spans 0.80 to 0.95 m in
    // height, the box 0.78 to 0.98 m.
    shape(model, {"Canvas", "Body", PLAIN, false}, cover, {{-0.84f, 0.78f, -1.55f}, {1.68f, 0.20f, 0.56f}}, detail, 0.003f);
    if (detail.plain()) return model;
    const int bars = detail.near() ? 9 : 5;
    // Dividing by bars - 1 puts the first and last bar right on the ends, so there must be at
    // least two. Five bars stand 0.185 m apart.
    for (int i = 0; i < bars; i++)
        slab(model, {"Chrome", "Body", PLAIN, false}, {lerp(-0.37f, 0.37f, float(i) / (bars - 1)), 0.555f, 2.412f}, {0.010f, 0.21f, 0.014f});
    for (const float x : {0.40f, -0.12f}) tube(model, {"Trim", "Body", PLAIN, false}, {{x, 0.890f, 1.035f}, {x - 0.48f, 0.910f, 1.005f}}, 0.008f, 4);
    // One pipe, on the right. It passes below the bumper, whose lower edge is at 0.435 - 0.060 =
    // 0.375 m.
    tube(model, {"Exhaust", "Body", PLAIN, false}, {{-0.52f, 0.260f, -2.10f}, {-0.52f, 0.305f, -2.455f}}, 0.025f, 8);
    return model;
}

}    // namespace

void convertible_recipes(OrderBook& book) { book.add(vehicle("convertible", convertible)); }
