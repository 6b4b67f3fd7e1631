/*
 * Builds the fire engine from the same Coach as the cars, with a cabin form that joins two things:
 * the cab and the box with the lockers behind it. Shutters, stripes and lamps are zones on that
 * skin and must be listed before build() runs. Light bar, ladder and livery get nodes of their
 * own, each added before anything is put into it. The far tier returns after the livery on the
 * side, a plain one after the picture on the door.
 */
#include "studio/vehicles/coach.h"
#include "studio/vehicles/vehicles.h"

#include <algorithm>

// Six and a half metres of engine: a flat-faced cab, lockers with shutters, a ladder on top.

namespace {

gltf::Model firetruck(std::string_view kind, Tier tier) {
    Detail detail = detail_of(tier);
    // Changes only this function's own copy of the detail.
    if (detail.near()) detail.longest *= 1.25f;          // its sides are flat, and twice as high as a car's
    detail.lines = false;
    const RoadMeasures& m = road_measures(kind);
    const Form cab = greenhouse({.belt = 1.30f, .half = 1.085f, .lean = 0.070f, .roof = 2.158f, .roof_z = 1.4f, .bow = 0.002f,
                                 .screen_foot = {3.10f, 1.28f}, .screen_top = {2.78f, 2.08f}, .back_foot = {0.14f, 1.28f}, .back_top = {0.145f, 2.1f},
                                 .screen_bow = 0.05f, .back_bow = 0, .crown = 0.03f, .soft = 0.12f});
    // Added to both the middle and the half length of the box, so its back stays at -3.26 while
    // its front moves by twice as much: from 0.09 to 0.17. The cab's back stands at about 0.14, so
    // the gap closes.
    const float closed = detail.plain() ? 0.04f : 0;         // the gap behind the cab, which nobody sees from afar
    const Form body = [=](Vec3 p) { return box(p - Vec3{0, 1.42f, -1.585f + closed}, {1.085f, 0.61f, 1.675f + closed}, 0.025f); };
    // Door and pane take their ends from the measures, with the pane 7 cm inside the door at both;
    // change the hinge there and both follow. No hood, trunk or rear door is set, so there is
    // none.
    Coach car{
        .measures = m,
        .hull = {
            .width = {{-3.26f, 1.085f}, {-2.9f, 1.095f}, {2.6f, 1.095f}, {3.0f, 1.075f}, {3.28f, 1.020f}},
            .top = {{-3.26f, 1.40f}, {2.75f, 1.40f}, {3.05f, 1.31f}, {3.28f, 1.23f}},
            .low = {{-3.26f, 0.46f}, {-2.6f, 0.40f}, {1.6f, 0.36f}, {2.6f, 0.36f}, {3.28f, 0.42f}},
            .crease = 0.90f, .above = {0.01f, 0.02f}, .below = {0, 0.05f}, .nose = 3.250f, .tail = -3.245f, .nose_bow = 0.07f, .tail_bow = 0,
            .nose_lean = {1.10f, 0.40f}, .tail_lean = {9, 0}, .crown = 0.01f, .soft = 0.05f, .soft_ends = 0.06f,
        },
        .cabin = [=](Vec3 p) { return std::min(cab(p), body(p)); },
        .soft = 0.02f,
        .door = Outline({{2.16f, 0.50f}, {2.24f, 0.72f}, {m.hinge_z, 0.86f}, {m.hinge_z, 2.035f}, {m.door_end_z, 2.035f}, {m.door_end_z, 0.50f}}, 0.03f),
        .windscreen = Outline({{-0.2f, 1.385f}, {0.965f, 1.385f}, {0.905f, 2.000f}, {-0.2f, 2.015f}}, 0.06f),
        .door_pane = Outline::block({m.door_end_z + 0.07f, 1.380f}, {m.hinge_z - 0.07f, 1.955f}, 0.05f),
        .side_pane = Outline::block({0.60f, 1.400f}, {1.28f, 1.955f}, 0.05f),
        .surround = "Trim",
        .arch = 0.040f,
        .dash_z = m.steering.z + 0.12f, .bulkhead_z = 0.30f, .wall = true,
    };
    // Seen from the front a disc would reach through the whole length of the car; the second term
    // keeps it to z above 2.9. The two lamps sit 0.20 m apart with a radius of 0.085 m, which
    // leaves 3 cm between them.
    const auto lamp_at = [](float x) { return [=](Vec3 p) { return std::max(disc(front(p), {x, 1.0f}, 0.085f), 2.9f - p.z); }; };
    const Form outer = lamp_at(0.89f), inner = lamp_at(0.69f);
    add_lamp(car, detail, "Head", HEAD_L, [=](Vec3 p) { return std::min(outer(p), inner(p)); });
    add_lamp(car, detail, "Tail", TAIL_L, on_back(Outline::block({0.88f, 0.90f}, {1.02f, 1.20f}), 3.0f));
    add_lamp(car, detail, "Amber", PLAIN, on_back(Outline::block({0.88f, 0.76f}, {1.02f, 0.87f}), 3.0f));
    car.details.push_back({"Trim", on_front(Outline::block({-0.2f, 0.82f}, {0.53f, 1.17f}, 0.03f), 2.9f), PLAIN, "Body", -0.022f});
    // Lockers: bright shutters between painted posts.
    const auto locker = [&](float from, float to, float low, float high) {
        // From and to are z along the car, low and high are heights.
        const Form where = on_side(Outline::block({from, low}, {to, high}, 0.015f));
        car.details.push_back({"Shutter", where, PLAIN, "Body", -0.014f});
    };
    locker(-3.08f, -2.32f, 0.62f, 1.62f);
    // Begins at 1.20 m instead of 0.62. Posts of 10 cm remain on both sides of it, up to -2.32 and
    // -1.12.
    locker(-2.22f, -1.22f, 1.20f, 1.62f);
    locker(-1.12f, -0.42f, 0.62f, 1.62f);
    car.details.push_back({"Alloy", on_side(Outline::block({-0.33f, 0.62f}, {0.05f, 1.62f}, 0.01f)), PLAIN, "Body", -0.004f});        // the pump
    car.details.push_back({"Alloy", on_back(Outline::block({-0.2f, 0.66f}, {0.80f, 1.90f}, 0.02f), 3.0f), PLAIN, "Body", -0.006f});
    // From afar the white bands are made higher, 70 instead of 56 mm for the lower one, and the
    // gold line of 16 mm is left out.
    if (detail.far()) {                      // thin stripes would be lost
        car.details.push_back({"PoliceWhite", [](Vec3 p) { return std::max(std::abs(p.y - 1.330f) - 0.035f, 0.10f - p.z); }});
        car.details.push_back({"PoliceWhite", [](Vec3 p) { return std::max({std::abs(p.y - 1.955f) - 0.050f, p.z + 0.02f, -3.2f - p.z}); }});
    } else {
        car.details.push_back({"PoliceWhite", [](Vec3 p) { return std::max(std::abs(p.y - 1.330f) - 0.028f, 0.10f - p.z); }});
        car.details.push_back({"Gold", [](Vec3 p) { return std::max(std::abs(p.y - 1.290f) - 0.008f, 0.10f - p.z); }});
        car.details.push_back({"PoliceWhite", [](Vec3 p) { return std::max({std::abs(p.y - 1.955f) - 0.040f, p.z + 0.02f, -3.2f - p.z}); }});
    }
    gltf::Model model;
    paint_shop(model);
    model.material("Interior").color = {0.28f, 0.28f, 0.31f};
    build(model, car, detail);
    // The livery sits at 1.77 m, on the box that belongs to the cabin, so decals need the whole
    // skin. The bumper gets by with lower_of().
    const Form skin = whole(car);
    // Starts at 3.24, right behind the nose at 3.25, so the bar stays in front and does not run
    // around the sides.
    bumper(model, lower_of(car), {.front = true, .y = 0.620f, .height = 0.240f, .out = 0.035f, .from = 3.24f, .to = 3.30f, .strip = ""}, detail);
    fit_out(model, car, {.rim = Rim::TRUCK, .mirror_foot = {1.070f, 1.520f, 2.28f}, .plate_front = {0, 0.620f, 3.303f}, .plate_rear = {-0.55f, 0.56f, -3.262f},
                         .plate = 7, .seat_width = 0.56f, .dash_width = 0.90f, .dash_top = 1.31f, .wheel_lean = 0.95f}, detail);

    model.add("Lightbar");
    if (!detail.far()) slab(model, {"Trim", "Lightbar", PLAIN, false}, {0, 2.185f, 2.20f}, {1.44f, 0.030f, 0.26f});
    // Two lenses with a node each, so their names must differ. They reach from 0.05 to 0.69 m on
    // their side, which leaves 10 cm between them.
    for (const float side : {1.0f, -1.0f}) {
        const std::string name = side > 0 ? "LightbarRed" : "LightbarRedR";
        const Vec3 at{side * 0.37f, 2.255f, 2.20f};
        model.add(name, at);
        // Given in the car's coordinates, although the node itself sits at the lens's middle.
        const Form lens = [=](Vec3 p) { return box(p - at, {0.32f, 0.060f, 0.12f}, 0.035f); };
        shape(model, {"LightbarRed", name, PLAIN, false}, lens, {at - Vec3{0.35f, 0.09f, 0.15f}, {0.70f, 0.18f, 0.30f}}, detail, 0.002f);
    }
    // The ladder lies on the left, hoses in the bed beside it.
    model.add("Ladder");
    const Piece rail{"Alloy", "Ladder", PLAIN, false};
    for (const float x : {0.30f, 0.78f}) slab(model, rail, {x, 2.13f, -1.35f}, {0.035f, 0.075f, 3.70f});
    const int rungs = detail.far() ? 3 : detail.plain() ? 9 : 13;
    // The rungs span the 0.48 m between the middles of the rails. Thirteen of them lie 3.46 / 12 =
    // 0.29 m apart; the division needs at least two.
    for (int i = 0; i < rungs; i++) slab(model, rail, {0.54f, 2.13f, lerp(-3.08f, 0.38f, float(i) / (rungs - 1))}, {0.48f, 0.03f, 0.03f});
    // Bearers between roof and ladder: the box ends at 2.03 m, they fill 2.035 to 2.095, and the
    // rails begin at 2.0925.
    for (const float z : {-2.8f, 0.0f}) if (!detail.far()) slab(model, {"Trim", "Ladder", PLAIN, false}, {0.54f, 2.065f, z}, {0.60f, 0.06f, 0.06f});
    slab(model, {"Canvas", "Ladder", PLAIN, false}, {-0.45f, 2.045f, -1.70f}, {0.90f, 0.06f, 2.60f});
    model.add("LiveryFire");
    decal(model, skin, FIRE_NAME, "LiveryFire", Reader::BESIDE, {1.10f, 1.77f, -1.60f}, 1.70f, detail);
    if (detail.far()) return model;
    // Put into DoorL so that it goes with the door; build() has to have made that node.
    decal(model, skin, FIRE_ENGINE, "DoorL", Reader::BESIDE, {1.10f, 0.99f, 1.93f}, 0.42f, detail);
    if (detail.plain()) return model;

    const Piece brass{"Gold", "Body"}, steel{"Chrome", "Body"};
    // Each profile is a list of (distance along the axis, radius). It starts at radius 0, which
    // closes the outer end, and finishes 2 cm inside the skin, so no gap shows around the foot.
    for (const float y : {0.80f, 1.05f}) for (const float z : {-0.24f, -0.04f}) turned(model, steel, {1.095f, y, z}, {{0.030f, 0}, {0.030f, 0.062f}, {-0.02f, 0.070f}}, detail.near() ? 12 : 7);
    for (const float z : {-0.25f, -0.14f, -0.03f}) turned(model, brass, {1.095f, 1.40f, z}, {{0.02f, 0}, {0.02f, 0.042f}, {0, 0.045f}}, detail.near() ? 10 : 6);
    tube(model, steel, {{0.98f, 0.70f, -3.29f}, {0.98f, 1.85f, -3.29f}}, 0.018f, 6);
    // Takes the part BUMPER_R, since this vehicle has no bumper at the back.
    slab(model, {"Alloy", "Body", BUMPER_R, false}, {0, 0.50f, -3.23f}, {2.05f, 0.05f, 0.12f});      // a step for the crew
    for (const float x : {0.55f, -0.12f}) tube(model, {"Trim", "Body", PLAIN, false}, {{x, 1.365f, 3.085f}, {x - 0.56f, 1.395f, 3.075f}}, 0.010f, 4);
    const int bars = detail.near() ? 7 : 4;
    // Each bar sits in the middle of its own share of 0.33 m, so none touches the grille's edge.
    // Seven bars are 47 mm apart.
    for (int i = 0; i < bars; i++) slab(model, steel, {0, 0.83f + 0.33f * (i + 0.5f) / bars, 3.232f}, {1.02f, 0.016f, 0.02f});
    return model;
}

}    // namespace

void firetruck_recipes(OrderBook& book) { book.add(vehicle("firetruck", firetruck)); }
