/*
 * Builds the van and the ambulance from one parametric body. The function van turns the kind into
 * a few extra lengths, describes hull, cabin, openings and surface details in a Coach, and only
 * then builds it into the model; bumpers, fittings and lettering are added to the finished body.
 * The lettering is laid onto the same surface the body was described with. A van's model holds the
 * squad kit and the delivery lettering side by side on separate nodes, while an ambulance gets
 * neither.
 */
#include "studio/vehicles/coach.h"
#include "studio/vehicles/vehicles.h"

#include <algorithm>

// A box with a short nose. As a van it carries parcels, or, with its kit on, a squad; the ambulance is the same van,
// 30 cm longer in front and with a high roof.

namespace {

// Two lenses on a foot; the game finds them by their names and flashes them.
void beacons(gltf::Model& model, const std::string& foot, Vec3 middle, const Detail& detail) {
    // The foot's node must already be in the model, so both callers add it first. The lens names
    // are fixed, which works because a model gets either the squad's beacons or the ambulance's.
    const int parent = model.node(foot);
    slab(model, {"Trim", foot, PLAIN, false}, middle - Vec3{0, 0.055f, 0}, {1.10f, 0.025f, 0.22f});
    for (const bool red : {true, false}) {
        const std::string name = red ? "LightbarRed" : "LightbarBlue";
        const Vec3 at = middle + Vec3{red ? 0.29f : -0.29f, 0, 0};
        model.add(name, at, parent);
        const Form lens = [=](Vec3 p) { return box(p - at, {0.24f, 0.050f, 0.10f}, 0.030f); };
        // The box leaves 3 cm around the lens on all sides: 0.27 against a half length of 0.24,
        // and likewise in height and depth. A larger lens needs a larger box.
        shape(model, {name, name, PLAIN, false}, lens, {at - Vec3{0.27f, 0.08f, 0.13f}, {0.54f, 0.16f, 0.26f}}, detail, 0.002f);
    }
}

void squad_kit(gltf::Model& model, const Form& skin, const Detail& detail) {
    model.add("KitSWAT");
    const Piece dark{"Trim", "KitSWAT", PLAIN, false};
    beacons(model, "KitSWAT", {0, 2.045f, 1.35f}, detail);
    for (const float x : {-0.36f, 0.36f}) slab(model, dark, {x, 0.70f, 2.585f}, {0.06f, 0.50f, 0.05f});      // a ram before the grille
    for (const float y : {0.56f, 0.74f, 0.90f}) slab(model, dark, {0, y, 2.600f}, {0.94f, 0.05f, 0.05f});
    model.add("KitSWATLetters");
    decal(model, skin, SWAT_NAME, "KitSWATLetters", Reader::BESIDE, {0.98f, 1.46f, -0.85f}, 1.30f, detail);
    decal(model, skin, SWAT_NAME, "KitSWATLetters", Reader::BEHIND, {0, 1.55f, -2.50f}, 0.90f, detail);
}

void rescue(gltf::Model& model, const Form& skin, const Detail& detail) {
    model.add("Lightbar");
    beacons(model, "Lightbar", {0, 2.475f, 1.30f}, detail);
    model.add("LiveryRescue");
    decal(model, skin, AMBULANCE_NAME, "LiveryRescue", Reader::BESIDE, {1.03f, 1.72f, -0.98f}, 2.20f, detail);
    decal(model, skin, AMBULANCE_STAR, "LiveryRescue", Reader::BESIDE, {1.00f, 2.10f, -0.98f}, 0.33f, detail);
    // The star sits further back than the van's rear lettering because the ambulance's tail and
    // high roof end near z = -2.8.
    decal(model, skin, AMBULANCE_STAR, "LiveryRescue", Reader::BEHIND, {0, 2.05f, -2.80f}, 0.36f, detail);
    // Written in mirror image, so that a driver ahead reads it the right way round in the mirror.
    decal(model, skin, AMBULANCE_MIRRORED, "LiveryRescue", Reader::AHEAD, {0, 1.075f, 2.80f}, 1.10f, detail);
}

gltf::Model van(std::string_view kind, Tier tier) {
    // A copy, because the next lines change it for this body alone.
    Detail detail = detail_of(tier);
    if (detail.near()) detail.longest *= 1.25f;          // its sides are flat, and twice as high as a car's
    detail.lines = false;
    const RoadMeasures& m = road_measures(kind);
    const bool ambulance = kind == "ambulance";
    // The ambulance gains 0.30 at each end and 0.05 on each side, so 60 cm in length and 10 cm in
    // width. Coordinates near the ends carry f or b and those near the flanks w; the doors follow
    // the measures instead and stay where they are.
    const float f = ambulance ? 0.30f : 0, b = f, w = ambulance ? 0.05f : 0;      // m longer in front and behind, wider
    const Greenhouse house{.belt = 1.15f, .half = 1.002f + w, .lean = 0.085f, .roof = 1.958f, .roof_z = 0, .bow = 0.001f,
                           .screen_foot = {2.27f + f, 1.14f}, .screen_top = {1.72f + f, 1.86f}, .back_foot = {-2.520f - b, 1.14f}, .back_top = {-2.470f - b, 1.90f},
                           .screen_bow = 0.07f, .back_bow = 0.02f, .crown = 0.035f, .soft = 0.10f};
    const Form high_top = [=](Vec3 p) {      // a shell of its own, set onto the roof
        const float roof = p.y - (2.410f - 0.070f * p.x * p.x), flank = std::abs(p.x) - 0.975f + 0.10f * (p.y - 1.95f);
        // Slopes the front back as it rises: the limit is z = 1.93 at a height of 1.95 and about
        // 1.74 at 2.35. The factors 0.90 and 0.43 make a direction of nearly unit length, so the
        // value stays close to a true distance and the rounding below keeps its size.
        const float brow = (p.z - 1.93f) * 0.90f + (p.y - 1.95f) * 0.43f, back = -2.79f - p.z + 0.04f * (p.y - 1.95f);
        // The shell is cut off at 1.90, below the van's roof at 1.958, so the two overlap and can
        // be joined without a gap.
        return std::max(common(common(roof, flank, 0.12f), std::max(brow, back), 0.10f), 1.90f - p.y);
    };
    const Curve width = {{-2.54f - b, 0.975f + w}, {-1.5f, 1.003f + w}, {1.6f, 1.003f + w}, {2.1f + f, 0.990f + w}, {2.54f + f, 0.935f + w}};
    const Form upright = [=, far = detail.far(), low = greenhouse(house)](Vec3 p) {      // flush with what it stands on
        // Moving the point outwards draws the cabin's wall inwards. The shift places the wall 15
        // mm inside the hull's width at that z: in the middle it is 0.014, at the nose 0.082.
        // Without it the cabin would overhang where the hull narrows; the far tier leaves it out.
        return low(far ? p : Vec3{std::abs(p.x) + house.half + 0.015f - width(p.z), p.y, p.z});
    };
    // Door edges, dash and bulkhead come from the measures, so they move with the hinge, wheel and
    // seat. Outlines that cross the middle begin at x = -0.2, past the centre line, so no edge or
    // rounded corner appears at x = 0.
    Coach car{
        .measures = m, .paint = ambulance ? "PoliceWhite" : "Paint",
        .hull = {
            .width = width,
            .top = {{-2.54f - b, 1.24f}, {2.05f + f, 1.24f}, {2.30f + f, 1.125f}, {2.54f + f, 1.030f}},
            .low = {{-2.54f - b, 0.34f}, {-2.1f - b, 0.30f}, {1.2f, 0.30f}, {2.2f + f, 0.30f}, {2.54f + f, 0.34f}},
            .crease = 0.80f, .above = {0.025f, 0.05f}, .below = {0.0f, 0.10f}, .nose = 2.515f + f, .tail = -2.520f - b, .nose_bow = 0.07f, .tail_bow = 0.02f,
            .nose_lean = {0.90f, 0.45f}, .tail_lean = {9, 0}, .crown = 0.02f, .soft = 0.06f, .soft_ends = 0.07f,
        },
        .cabin = !ambulance ? upright : Form([=](Vec3 p) { return joined(upright(p), high_top(p), 0.03f); }),
        .soft = 0.012f,
        .door = Outline({{m.hinge_z, 0.42f}, {m.hinge_z, 1.26f}, {m.hinge_z - 0.06f, 1.40f}, {m.hinge_z - 0.38f, 1.855f}, {m.door_end_z, 1.865f}, {m.door_end_z, 0.42f}}, 0.03f),
        .hood = Outline({{-0.2f, 2.46f + f}, {0.80f, 2.41f + f}, {0.82f, 2.25f + f}, {-0.2f, 2.32f + f}}, 0.01f),
        .windscreen = Outline({{-0.2f, 1.205f}, {0.890f + w, 1.205f}, {0.800f + w, 1.800f}, {-0.2f, 1.820f}}, 0.05f),
        .door_pane = Outline({{m.hinge_z - 0.085f, 1.235f}, {m.hinge_z - 0.40f, 1.790f}, {m.door_end_z + 0.06f, 1.795f}, {m.door_end_z + 0.06f, 1.235f}}, 0.03f),
        .surround = "Trim",
        .dash_z = m.steering.z + 0.10f, .bulkhead_z = m.seat.z - 0.66f, .wall = true,
    };
    const float ends = 2.2f + f;
    const Form lamp = on_front(Outline::block({0.580f, 0.790f}, {0.850f, 0.950f}), ends), flasher = on_front(Outline::block({0.580f, 0.705f}, {0.850f, 0.765f}), ends);
    const Form grille = on_front(Outline::block({-0.2f, 0.700f}, {0.545f, 0.955f}), ends);
    // The largest of the three limits keeps only what meets them all: a block between 0.76 and
    // 1.10 in height that wraps around the rear corner.
    const Form tail = [=](Vec3 p) { return std::max({std::abs(p.y - 0.93f) - 0.17f, 0.870f + w - std::abs(p.x), p.z + 2.44f + b}); };
    add_lamp(car, detail, "Head", HEAD_L, lamp, "Trim");
    add_lamp(car, detail, "Tail", TAIL_L, tail, "Trim");
    car.details.push_back({"Amber", flasher, PLAIN, "Body", -0.006f});
    car.details.push_back({"Trim", grille, PLAIN, "Body", -0.022f});
    if (ambulance) {
        // The band stops at 2.62 from the middle, about 20 cm before either end, so it stays on
        // the flanks. The narrow one after it covers 1.90 to 1.96, where the high roof begins.
        const Form band = [](Vec3 p) { return std::max(std::abs(p.y - 1.035f) - 0.085f, std::abs(p.z) - 2.62f); };
        car.details.push_back({"Rescue", band});
        car.details.push_back({"Rescue", [](Vec3 p) { return std::max(std::abs(p.y - 1.93f) - 0.030f, p.z - 0.9f); }});
    } else if (!detail.far()) {
        car.details.push_back({"Trim", [](Vec3 p) { return std::max(std::abs(p.y - 0.640f) - 0.035f, std::abs(p.z) - 2.3f); }, PLAIN, "Body", 0.010f});
    }
    if (!detail.plain() && detail.joints) {
        const Form load = on_side(Outline::block({-0.62f, 0.42f}, {0.56f, 1.865f}, 0.04f)), doors = on_back(Outline::block({-0.2f, 0.50f}, {0.860f + w, 1.84f}, 0.05f), 2.2f);
        car.details.push_back(seam(load));
        car.details.push_back(seam(doors));
        // The slit between the rear doors, 1 cm wide, cut to their outline so it does not run on
        // into roof or bumper.
        car.details.push_back({"Seal", [=](Vec3 p) { return std::max({std::abs(p.x) - 0.005f, doors(p)}); }, PLAIN, "Body", -0.004f});
    }
    if (ambulance) car.details.push_back({"Trim", on_back(Outline::block({0.16f, 1.33f}, {0.72f, 1.72f}, 0.04f), 2.2f), PLAIN, "Body", -0.004f});    // frosted from within
    gltf::Model model;
    paint_shop(model);
    // Comes after paint_shop, which sets up the materials, and changes the colour for this model
    // only.
    model.material("Interior").color = {0.28f, 0.28f, 0.31f};
    build(model, car, detail);
    const Form skin = whole(car);

    bumper(model, lower_of(car), {.front = true, .y = 0.500f, .height = 0.170f, .out = 0.032f, .from = 2.36f + f, .to = 2.55f + f, .strip = ""}, detail);
    // Here from and to are distances towards the back and so positive, unlike the z of the rear
    // plate below.
    bumper(model, lower_of(car), {.front = false, .y = 0.440f, .height = 0.150f, .out = 0.032f, .from = 2.05f + b, .to = 2.55f + b, .strip = ""}, detail);
    fit_out(model, car, {.rim = Rim::TRUCK, .mirror_foot = {0.965f + w, 1.30f, m.hinge_z - 0.13f}, .plate_front = {0, 0.500f, 2.556f + f}, .plate_rear = {0.55f, 0.62f, -2.530f - b},
                         .plate = 7, .seat_width = 0.52f, .dash_width = 0.84f + w, .dash_top = 1.17f, .wheel_lean = 0.90f}, detail);
    if (ambulance) rescue(model, skin, detail);
    else {
        squad_kit(model, skin, detail);
        model.add("LiveryDelivery");
        decal(model, skin, DELIVERY, "LiveryDelivery", Reader::BESIDE, {0.98f, 1.48f, -0.95f}, 2.00f, detail);
        decal(model, skin, DELIVERY, "LiveryDelivery", Reader::BEHIND, {0, 1.50f, -2.50f}, 1.30f, detail);
    }
    // Grille bars, wipers and door handles are left out of the plain tier.
    if (detail.plain()) return model;
    // The bars share 0.25 m of height evenly, each in the middle of its part: of six, the first is
    // at 0.721. Above 0.90 they step back with the lean of the nose, the top one by 7 mm.
    const int bars = detail.near() ? 6 : 4;
    for (int i = 0; i < bars; i++)
        slab(model, {"Alloy", "Body", PLAIN, false}, {0, 0.70f + 0.25f * (i + 0.5f) / bars, 2.500f + f - 0.25f * std::max(0.0f, 0.25f * (i + 0.5f) / bars - 0.2f)}, {1.06f, 0.012f, 0.014f});
    // Both wipers lie the same way, so they are placed one by one and not mirrored.
    for (const float x : {0.50f, -0.10f}) tube(model, {"Trim", "Body", PLAIN, false}, {{x, 1.185f, 2.245f + f}, {x - 0.56f, 1.215f, 2.225f + f}}, 0.009f, 4);
    for (const float x : {0.06f, -0.06f}) slab(model, {"Chrome", "Body", PLAIN, false}, {x, 1.10f, -2.522f - b}, {0.022f, 0.14f, 0.03f});
    return model;
}

}    // namespace

void van_recipes(OrderBook& book) {
    for (const char* kind : {"van", "ambulance"}) book.add(vehicle(kind, van));
}
