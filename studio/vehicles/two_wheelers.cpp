/*
 * Builds a motorcycle, a dirt bike and a bicycle as glTF models, in metres, with x to the left, y
 * up and z ahead. The recipes at the end register the three kinds with one function, which
 * prepares an empty model with its materials and Body node, picks the detail for the tier and
 * hands both to the builder of that kind. A builder draws its two wheels on nodes of their own,
 * then adds tubes, slabs, turned profiles and rounded forms to the same model. Parts meet by their
 * coordinates alone, so a part that moves leaves its neighbours behind unless they share a
 * constant.
 */
#include "studio/vehicles/fittings.h"
#include "studio/vehicles/vehicles.h"

#include <algorithm>

// A heavy roadster, a tall machine for the beach, and a bicycle. Bars, saddles and pegs stand where the game puts
// hands, hips and feet: those places are written out below, as they are in its own tables.

namespace {

const Piece BLACK{"Trim"}, STEEL{"Chrome"}, METAL{"Alloy"}, SKIN{"Paint"};
// Takes a copy, so the shared pieces above keep their setting. Use it for parts on the centre line
// and for parts whose left and right are written out separately; a part given at positive x only,
// such as a fork leg, goes without it.
Piece middle(Piece piece) { return piece.both = false, piece; }

// The radius reaches the tread, rim is where the tyre meets the metal, and spokes is the count at
// the nearest detail. A disc radius of 0 means no brake disc, as on the bicycle.
struct Spoked { float radius, width, rim; int spokes; bool knobs; float disc; };

// Wire wheels: the same from both sides.
void spoked_wheel(gltf::Model& model, const char* name, float z, const Spoked& w, const Detail& detail) {
    // The axle is one radius above the ground, so the tyre touches y = 0. The node stands there
    // too, which gives the wheel its own centre to turn about.
    const Vec3 axle{0, w.radius, z};
    model.add(name, axle);
    const auto on = [&](const char* material) { return Piece{material, name, PLAIN, false}; };
    const float r = w.radius, half = w.width / 2, rim = w.rim;
    // The count jumps from 8 straight to 14: a round of 10 gives 14, a round of 20 stays 20.
    const int sides = detail.round <= 8 ? 8 : std::max(detail.round, 14);      // browsers show bicycles with these at two metres
    // Profile points are (x, radius), listed from the +x side over the tread to the -x side. The
    // rim lips, the inner band and the disc below go round in the same sense; keep to it when
    // adding points.
    if (detail.plain()) turned(model, on("Tire"), axle, {{half, rim}, {half * 0.7f, r}, {-half * 0.7f, r}, {-half, rim}}, sides);
    else turned(model, on("Tire"), axle, {{half * 0.75f, rim}, {half, (r + rim) / 2}, {half * 0.72f, r * 0.97f}, {half * 0.25f, r}, {-half * 0.25f, r},
                                          {-half * 0.72f, r * 0.97f}, {-half, (r + rim) / 2}, {-half * 0.75f, rim}}, sides);
    if (w.knobs && !detail.plain()) {
        // Two rows of knobs, shifted by 0.045 radians each way. With 36 blocks the pitch is 0.175,
        // so one row falls about midway between the knobs of the other. The centres lie 0.011
        // inside the radius, half of a block's 0.022 height, so knobs do not make the wheel
        // taller.
        const int blocks = detail.near() ? 36 : 18;
        for (int i = 0; i < blocks; i++) {
            const float a = 2 * PI * i / blocks;
            for (const float x : {-0.5f, 0.5f})
                slab(model, on("Tire"), axle + Vec3{x * half, std::sin(a + x * 0.09f) * (r - 0.011f), std::cos(a + x * 0.09f) * (r - 0.011f)}, {half * 0.62f, 0.022f, 0.024f}, {PI / 2 - a - x * 0.09f, 0, 0});
        }
    }
    turned(model, on("Chrome"), axle, {{half * 0.7f, rim * 0.93f}, {half * 0.75f, rim * 1.02f}}, sides);
    turned(model, on("Chrome"), axle, {{-half * 0.75f, rim * 1.02f}, {-half * 0.7f, rim * 0.93f}}, sides);
    turned(model, on("Chrome"), axle, {{-half * 0.7f, rim * 0.93f}, {0, rim * 0.89f}, {half * 0.7f, rim * 0.93f}}, sides);
    // Narrow wheels get a narrow hub: the bicycle's half width of 0.021 gives 0.023, while the
    // motorcycle's 0.055 runs into the limit of 0.045.
    const float hub = std::min(0.045f, half * 1.1f);
    tube(model, on("Alloy"), {axle - Vec3{hub, 0, 0}, axle + Vec3{hub, 0, 0}}, 0.030f, 8);
    // Far wheels have no spokes and plain ones eight. The middle tier multiplies before it
    // divides, so 32 becomes 21; with 2 / 3 worked out first, whole numbers would leave none.
    const int spokes = detail.near() ? w.spokes : detail.far() ? 0 : detail.plain() ? 8 : w.spokes * 2 / 3;
    for (int i = 0; i < spokes; i++) {
        // Odd and even spokes start from opposite ends of the hub, and the lean changes after
        // every second one, so both ends get spokes leaning both ways and they cross as laced ones
        // do. The outer end at 0.92 of the rim radius lies beyond the inner band's lowest point at
        // 0.89, which hides the tip.
        const float a = 2 * PI * i / spokes, lean = (i / 2 % 2 ? 0.22f : -0.22f), x = (i % 2 ? 1 : -1) * hub * 0.8f;
        tube(model, on("Alloy"), {axle + Vec3{x, std::sin(a + lean) * 0.03f, std::cos(a + lean) * 0.03f}, axle + Vec3{0, std::sin(a) * rim * 0.92f, std::cos(a) * rim * 0.92f}},
             detail.near() ? 0.0022f : 0.003f, 3);
    }
    // The disc's outer face is 0.016 beyond the tyre's half width. On the motorcycle's front wheel
    // that is 0.071, just inside the fork leg, whose inner edge is at 0.105 - 0.027 = 0.078. A
    // wider tyre or a thicker leg uses up those 7 mm.
    if (w.disc > 0 && !detail.far())
        turned(model, on("Alloy"), axle, {{half + 0.016f, w.disc * 0.6f}, {half + 0.016f, w.disc}, {half + 0.010f, w.disc}, {half + 0.010f, w.disc * 0.6f}}, sides);
}

// Sheet metal over a wheel, between two angles from the way ahead.
void mudguard(gltf::Model& model, const Piece& piece, Vec3 axle, float radius, float width, float from, float to, const Detail& detail) {
    const float half = width / 2;
    // The profile runs across the outside and back along the inside to its first point, so the
    // sheet has thickness and can be seen from below. Angles are radians, with the top at 1.57:
    // 0.55 to 2.55 covers from about 32 to 146 degrees. The edges hang 0.025 inside the given
    // radius, so allow for that above the tyre.
    turned(model, piece, axle, {{half, radius - 0.025f}, {half, radius}, {half * 0.6f, radius + 0.012f}, {-half * 0.6f, radius + 0.012f}, {-half, radius}, {-half, radius - 0.025f},
                                {-half * 0.7f, radius}, {half * 0.7f, radius}, {half, radius - 0.025f}}, detail.plain() ? 4 : 10, from, to);
}

void lamp(gltf::Model& model, Vec3 at, float radius, const Detail& detail) {      // one in the middle is the right one
    // The given point is the front of the housing, which reaches 1.2 radii back from it; the glass
    // adds one more centimetre ahead and is a little smaller, leaving a bright ring around it.
    const int sides = detail.plain() ? 8 : 16;
    tube(model, middle(STEEL), {at - Vec3{0, 0, radius * 1.2f}, at}, radius, sides);
    tube(model, {"Head", "Body", HEAD_R, false}, {at, at + Vec3{0, 0, 0.010f}}, radius * 0.90f, sides);
}

void form(gltf::Model& model, const Piece& piece, const Form& what, Vec3 low, Vec3 high, const Detail& detail, float off = 0.0015f) {
    // Works on a copy because the caller's detail is shared by the parts that follow. Small parts
    // need cells of 12 mm at most: 0.03 becomes 0.012, while 0.008 is kept. The two corners must
    // enclose the whole form with some room to spare, so widen them when a form grows.
    Detail fine = detail;
    if (!detail.plain()) fine.cell = std::min(detail.cell, 0.012f);
    shape(model, piece, what, {low, high - low}, fine, off);
}

void moto(gltf::Model& model, const Detail& detail) {
    // Bars and pegs further down are measured from these two points, so a change here carries them
    // along. The tubes that lead up to them have fixed bends, which then need a look.
    constexpr Vec3 GRIP{0.30f, 1.17f, 0.23f}, PEG{0.23f, 0.385f, -0.10f};
    constexpr float SADDLE = 0.89f, AXLE = 0.72f;
    spoked_wheel(model, "WheelF", AXLE, {0.30f, 0.11f, 0.215f, 36, false, 0.14f}, detail);
    spoked_wheel(model, "WheelR", -AXLE, {0.30f, 0.14f, 0.205f, 36, false, 0.13f}, detail);
    const int round = detail.plain() ? 5 : 8;

    form(model, middle(SKIN), [](Vec3 p) {
        const Vec3 q = tilted(p, {0, 0.905f, 0.21f}, -0.10f);
        const float tank = ball(q, {0.165f, 0.125f, 0.300f});
        // Keeps the part of the egg above a plane 0.075 below its centre, which gives the tank a
        // flat underside with a softened edge.
        return common(tank, -0.075f - q.y, 0.04f);
    }, {-0.20f, 0.78f, -0.18f}, {0.20f, 1.08f, 0.56f}, detail);
    form(model, middle(BLACK), [=](Vec3 p) {
        // The rider's part has its centre 0.045 below the saddle height and is 0.045 high to each
        // side of it, so its top comes out at exactly 0.89. The passenger's part ends higher, at
        // 0.945.
        const float front = box(p - Vec3{0, SADDLE - 0.045f, -0.20f}, {0.135f, 0.045f, 0.21f}, 0.04f), back = box(p - Vec3{0, SADDLE + 0.005f, -0.56f}, {0.115f, 0.05f, 0.18f}, 0.045f);
        return joined(front, back, 0.05f);
    }, {-0.16f, 0.76f, -0.78f}, {0.16f, 0.97f, 0.04f}, detail);
    // The length shrinks away from the middle, which rounds the tail in plan: the half length is
    // 0.20 at the centre and about 0.18 at x = 0.105.
    form(model, middle(SKIN), [](Vec3 p) { return box(tilted(p, {0, 0.80f, -0.68f}, 0.12f), {0.105f, 0.05f, 0.20f - 0.3f * std::max(0.0f, std::abs(p.x) - 0.04f)}, 0.045f); },
         {-0.13f, 0.70f, -0.92f}, {0.13f, 0.90f, -0.44f}, detail);
    form(model, SKIN, [](Vec3 p) { return box(p - Vec3{0.135f, 0.68f, -0.27f}, {0.030f, 0.085f, 0.12f - 0.25f * std::max(0.0f, 0.70f - p.y)}, 0.025f); },
         {0.09f, 0.56f, -0.42f}, {0.19f, 0.80f, -0.12f}, detail);
    mudguard(model, middle(SKIN), {0, 0.30f, AXLE}, 0.335f, 0.135f, 0.55f, 2.55f, detail);
    mudguard(model, middle(SKIN), {0, 0.30f, -AXLE}, 0.345f, 0.165f, 0.95f, 3.05f, detail);

    // Four cylinders in a row across the frame, with fins, over a polished case.
    const int fins = detail.plain() ? 3 : detail.near() ? 9 : 6;
    for (int i = 0; i < fins; i++) {
        // Spreads the fins from 0.50 to 0.72 with both ends included, so there must be at least
        // two. Their thickness is 0.12 / fins, which keeps metal and gaps in proportion when the
        // count changes. Each higher fin also moves ahead, following the forward tilt of the
        // block.
        const float y = lerp(0.50f, 0.72f, float(i) / (fins - 1));
        slab(model, middle(METAL), {0, y, 0.13f + (y - 0.5f) * 0.25f}, {i == fins - 1 ? 0.38f : 0.42f, 0.12f / fins, 0.21f}, {-0.2f, 0, 0});
    }
    // A dark core, narrower and shorter than the fins, so the gaps between them look deep and do
    // not show daylight.
    slab(model, middle(BLACK), {0, 0.61f, 0.155f}, {0.35f, 0.24f, 0.16f}, {-0.2f, 0, 0});
    form(model, middle(METAL), [](Vec3 p) {
        const float block = box(p - Vec3{0, 0.385f, 0.02f}, {0.185f, 0.105f, 0.23f}, 0.05f);
        // Folds both sides onto one, so a single disc at x = 0.19 makes the round covers left and
        // right within one joined form.
        const Vec3 q = mirrored(p);
        return joined(block, std::max(disc(side(q), {0.10f, 0.40f}, 0.095f), std::abs(q.x - 0.19f) - 0.035f), 0.02f);
    }, {-0.25f, 0.26f, -0.24f}, {0.25f, 0.51f, 0.28f}, detail);

    tube(model, middle(BLACK), {{0, 0.93f, 0.50f}, {0, 0.86f, 0.20f}, {0, 0.80f, -0.20f}, {0, 0.78f, -0.62f}}, 0.024f, round);
    tube(model, BLACK, {{0.03f, 0.84f, 0.51f}, {0.11f, 0.42f, 0.31f}, {0.12f, 0.255f, 0.20f}, {0.12f, 0.250f, -0.22f}, {0.12f, 0.50f, -0.34f}, {0.09f, 0.78f, -0.42f}}, 0.018f, round);
    tube(model, METAL, {{0.11f, 0.33f, -0.26f}, {0.115f, 0.30f, -AXLE}}, 0.024f, round);
    tube(model, STEEL, {{0.145f, 0.36f, -0.63f}, {0.13f, 0.72f, -0.48f}}, detail.plain() ? 0.022f : 0.028f, round);
    tube(model, STEEL, {{0.105f, 1.03f, 0.445f}, {0.105f, 0.60f, 0.610f}}, 0.020f, round);
    // The lower leg is thicker than the tube above and begins 2 cm higher than that one ends, so
    // the two overlap like a sliding fork.
    tube(model, METAL, {{0.105f, 0.62f, 0.602f}, {0.105f, 0.285f, AXLE + 0.01f}}, 0.027f, round);
    // The clamps follow the line of the fork, which moves 0.165 ahead over a drop of 0.43, or
    // 0.383 for each metre. At y = 0.86 that puts the clamp at z = 0.513. Change the fork's ends
    // and this slope and the tilt of 0.36 must follow.
    for (const float y : {0.86f, 1.02f}) slab(model, middle(METAL), {0, y, 0.448f + (1.03f - y) * 0.383f}, {0.26f, 0.032f, 0.07f}, {-0.36f, 0, 0});
    lamp(model, {0, 0.945f, 0.685f}, 0.092f, detail);
    for (const float x : {-0.055f, 0.055f}) tube(model, middle(BLACK), {{x, 1.05f, 0.50f}, {x, 1.105f, 0.465f}}, 0.046f, round);      // dials
    tube(model, STEEL, {{0, 1.075f, 0.43f}, {0.10f, 1.085f, 0.42f}, {0.20f, 1.16f, 0.30f}, GRIP - Vec3{0.05f, 0, -0.005f}, GRIP + Vec3{0.075f, 0, -0.012f}}, 0.0125f, round);
    tube(model, BLACK, {GRIP - Vec3{0.055f, 0, -0.006f}, GRIP + Vec3{0.08f, 0, -0.013f}}, 0.018f, round);
    tube(model, BLACK, {{0.12f, PEG.y, PEG.z}, PEG + Vec3{0.04f, 0, 0}}, 0.016f, round);
    tube(model, STEEL, {{0.085f, 0.60f, 0.25f}, {0.095f, 0.50f, 0.345f}, {0.12f, 0.30f, 0.31f}, {0.155f, 0.235f, 0.16f}, {0.175f, 0.250f, -0.25f}, {0.185f, 0.285f, -0.42f}}, 0.024f, round);
    tube(model, STEEL, {{0.185f, 0.285f, -0.40f}, {0.190f, 0.300f, -0.48f}, {0.20f, 0.340f, -0.98f}}, 0.044f, detail.plain() ? 6 : 12);
    tube(model, {"Tail", "Body", TAIL_R, false}, {{0, 0.800f, -0.87f}, {0, 0.798f, -0.905f}}, 0.045f, round);
    number_plate(model, {0, 0.640f, -0.985f}, true, 2);
    // The plain motorcycle ends here, without indicators or mirrors. Parts it needs as well belong
    // above this line.
    if (detail.plain()) return;
    tube(model, {"Amber"}, {{0.165f, 0.915f, 0.56f}, {0.165f, 0.915f, 0.60f}}, 0.028f, 8);
    tube(model, {"Amber"}, {{0.150f, 0.760f, -0.84f}, {0.150f, 0.760f, -0.88f}}, 0.028f, 8);
    tube(model, BLACK, {{0.02f, 0.765f, -0.83f}, {0.150f, 0.760f, -0.85f}}, 0.008f, 5);
    tube(model, STEEL, {{0.25f, 1.175f, 0.24f}, {0.30f, 1.30f, 0.20f}}, 0.006f, 5);
    tube(model, BLACK, {{0.33f, 1.33f, 0.215f}, {0.33f, 1.33f, 0.195f}}, 0.055f, 12);
    // The glass begins 1 mm inside the shell and ends 3 mm behind it, on the side facing the
    // rider; flush faces would flicker.
    tube(model, {"Mirror"}, {{0.33f, 1.33f, 0.196f}, {0.33f, 1.33f, 0.192f}}, 0.050f, 12);
}

void dirt(gltf::Model& model, const Detail& detail) {
    constexpr Vec3 GRIP{0.36f, 1.28f, 0.27f}, PEG{0.25f, 0.490f, 0.17f};
    constexpr float SADDLE = 1.03f, AXLE = 0.73f;
    spoked_wheel(model, "WheelF", AXLE, {0.31f, 0.085f, 0.240f, 36, true, 0.11f}, detail);
    spoked_wheel(model, "WheelR", -AXLE, {0.31f, 0.110f, 0.225f, 36, true, 0.11f}, detail);
    const int round = detail.plain() ? 5 : 8;

    form(model, middle(SKIN), [](Vec3 p) {      // a slim tank with two wings for the radiators
        const Vec3 q = tilted(p, {0, 0.99f, 0.24f}, -0.22f);
        const float tank = box(q, {0.105f, 0.105f, 0.20f}, 0.07f);
        const Vec3 s = mirrored(p);
        // A side outline cut to a sheet 24 mm thick. Its middle moves outwards going ahead, from x
        // = 0.135 at z = 0.1 to 0.172 at z = 0.47, so the wings flare.
        const float wing = std::max(Outline({{0.10f, 0.98f}, {0.40f, 1.02f}, {0.47f, 0.82f}, {0.30f, 0.72f}, {0.16f, 0.84f}}, 0.03f)(side(s)), std::abs(s.x - 0.135f - 0.10f * (p.z - 0.1f)) - 0.012f);
        return joined(tank, wing, 0.02f);
    }, {-0.22f, 0.68f, -0.02f}, {0.22f, 1.16f, 0.52f}, detail);
    form(model, middle(BLACK), [=](Vec3 p) { return box(tilted(p, {0, SADDLE - 0.040f, -0.25f}, 0.03f), {0.095f, 0.045f, 0.42f}, 0.04f); }, {-0.13f, 0.90f, -0.72f}, {0.13f, 1.09f, 0.22f}, detail);
    form(model, middle(SKIN), [](Vec3 p) {      // the tail, bent up
        // Bending is done by moving the box up or down for each point. The rise grows with the
        // square of the distance from z = -0.55 and reaches about 18 mm at the tip; the term in x
        // lowers the side edges by 7 mm.
        const float bend = 0.10f * (p.z + 0.55f) * (p.z + 0.55f);
        return box(p - Vec3{0, 0.955f + bend - 0.12f * p.x * p.x * 8, -0.70f}, {0.085f, 0.014f, 0.28f}, 0.012f);
    }, {-0.12f, 0.88f, -1.04f}, {0.12f, 1.06f, -0.34f}, detail);
    form(model, middle(SKIN), [](Vec3 p) {      // the front one high above the wheel
        // Here the curve falls away on both sides of z = 0.62. The crest at 0.79 leaves about 16
        // cm above the tyre, whose top is at 0.62.
        const float bend = 0.30f * (p.z - 0.62f) * (p.z - 0.62f);
        return box(p - Vec3{0, 0.790f - bend - 1.2f * p.x * p.x, 0.68f}, {0.075f - 0.06f * std::max(0.0f, p.z - 0.7f), 0.013f, 0.27f}, 0.012f);
    }, {-0.10f, 0.66f, 0.38f}, {0.10f, 0.83f, 0.98f}, detail);
    form(model, SKIN, [](Vec3 p) { return std::max(Outline({{-0.08f, 0.92f}, {-0.46f, 0.95f}, {-0.42f, 0.78f}, {-0.14f, 0.72f}}, 0.03f)(side(p)), std::abs(p.x - 0.105f) - 0.012f); },
         {0.07f, 0.68f, -0.52f}, {0.14f, 0.99f, -0.02f}, detail);
    form(model, middle({"PoliceWhite"}), [](Vec3 p) { return box(tilted(p, {0, 1.055f, 0.640f}, -0.30f), {0.115f, 0.125f, 0.014f}, 0.012f); }, {-0.14f, 0.90f, 0.54f}, {0.14f, 1.21f, 0.74f}, detail);
    lamp(model, {0, 1.020f, 0.690f}, 0.062f, detail);

    const int fins = detail.plain() ? 3 : detail.near() ? 8 : 5;
    for (int i = 0; i < fins; i++) slab(model, middle(METAL), {0, lerp(0.58f, 0.80f, float(i) / (fins - 1)), 0.165f + 0.03f * i / fins}, {0.20f, 0.12f / fins, 0.19f}, {-0.12f, 0, 0});
    slab(model, middle(BLACK), {0, 0.69f, 0.18f}, {0.14f, 0.24f, 0.13f}, {-0.12f, 0, 0});
    form(model, middle(METAL), [](Vec3 p) { return box(p - Vec3{0, 0.46f, 0.08f}, {0.115f, 0.115f, 0.20f}, 0.06f); }, {-0.14f, 0.33f, -0.14f}, {0.14f, 0.60f, 0.30f}, detail);
    const Piece frame{"Rescue"};
    tube(model, middle(frame), {{0, 1.08f, 0.47f}, {0, 0.90f, 0.20f}, {0, 0.86f, -0.20f}, {0, 0.90f, -0.60f}}, 0.020f, round);
    tube(model, frame, {{0.02f, 0.98f, 0.49f}, {0.07f, 0.55f, 0.36f}, {0.09f, 0.34f, 0.24f}, {0.09f, 0.33f, -0.12f}, {0.08f, 0.55f, -0.20f}, {0.05f, 0.88f, -0.22f}}, 0.015f, round);
    tube(model, METAL, {{0.07f, 0.46f, -0.18f}, {0.085f, 0.31f, -AXLE}}, 0.022f, round);
    tube(model, middle({"Gold"}), {{0, 0.48f, -0.30f}, {0, 0.84f, -0.24f}}, 0.030f, round);
    tube(model, STEEL, {{0.095f, 1.16f, 0.425f}, {0.095f, 0.66f, 0.600f}}, 0.019f, round);
    tube(model, METAL, {{0.095f, 0.68f, 0.593f}, {0.095f, 0.29f, AXLE + 0.01f}}, 0.026f, round);
    // As on the roadster, the clamps sit on the fork's line: 0.175 ahead over a drop of 0.50 is
    // the factor 0.35.
    for (const float y : {0.98f, 1.14f}) slab(model, middle(METAL), {0, y, 0.425f + (1.16f - y) * 0.35f}, {0.24f, 0.03f, 0.06f}, {-0.34f, 0, 0});
    tube(model, STEEL, {{0, 1.185f, 0.41f}, {0.09f, 1.19f, 0.405f}, {0.20f, 1.27f, 0.33f}, GRIP - Vec3{0.06f, 0, -0.01f}, GRIP + Vec3{0.07f, 0, -0.02f}}, 0.012f, round);
    tube(model, BLACK, {GRIP - Vec3{0.06f, 0, -0.01f}, GRIP + Vec3{0.075f, 0, -0.022f}}, 0.018f, round);
    tube(model, middle(BLACK), {{-0.18f, 1.255f, 0.345f}, {0.18f, 1.255f, 0.345f}}, 0.016f, round);
    tube(model, METAL, {{0.09f, PEG.y, PEG.z}, PEG + Vec3{0.035f, 0, 0}}, 0.015f, round);
    // There is one exhaust, on the right, so it is written at negative x and must not be doubled.
    // The silencer starts 2 cm before the pipe ends, which covers the joint.
    tube(model, middle(STEEL), {{-0.03f, 0.74f, 0.28f}, {-0.10f, 0.62f, 0.36f}, {-0.135f, 0.70f, 0.10f}, {-0.135f, 0.80f, -0.20f}}, 0.020f, round);
    tube(model, middle(BLACK), {{-0.135f, 0.80f, -0.18f}, {-0.140f, 0.90f, -0.72f}}, 0.042f, detail.plain() ? 6 : 12);
    tube(model, {"Tail", "Body", TAIL_R, false}, {{0, 0.925f, -0.90f}, {0, 0.922f, -0.93f}}, 0.030f, round);
}

void bike(gltf::Model& model, const Detail& detail) {
    constexpr Vec3 GRIP{0.27f, 1.075f, 0.29f}, CRANK{0, 0.33f, -0.04f};
    constexpr float SADDLE = 0.97f, AXLE = 0.525f, ARM = 0.12f;
    spoked_wheel(model, "WheelF", AXLE, {0.30f, 0.042f, 0.262f, 32, false, 0}, detail);
    spoked_wheel(model, "WheelR", -AXLE, {0.30f, 0.042f, 0.262f, 32, false, 0}, detail);
    const int round = detail.plain() ? 5 : 8;
    // The frame's joints. Several tubes start or end at each of them, so moving one here keeps the
    // frame closed.
    const Vec3 head{0, 0.83f, 0.345f}, neck{0, 0.70f, 0.385f}, post{0, 0.76f, -0.150f};
    const auto pipe = [&](const Piece& piece, Vec3 a, Vec3 b, float r) { tube(model, piece, {a, b}, r, round); };
    // Extends past both joints along the steering axis. Subtracting the second offset turns its z
    // around as well, so the lower end goes down and ahead.
    pipe(middle(SKIN), head + Vec3{0, 0.03f, -0.01f}, neck - Vec3{0, 0.03f, -0.01f}, 0.020f);
    pipe(middle(SKIN), head, post, 0.016f);
    pipe(middle(SKIN), neck, CRANK, 0.018f);
    pipe(middle(SKIN), post + Vec3{0, 0.04f, -0.01f}, CRANK, 0.016f);
    pipe(SKIN, post + Vec3{0.015f, 0, 0}, {0.045f, 0.30f, -AXLE}, 0.009f);
    pipe(SKIN, CRANK + Vec3{0.025f, 0, -0.03f}, {0.045f, 0.30f, -AXLE}, 0.010f);
    // The subtraction turns the signs: the blade begins 0.03 to the side, 0.03 below and 0.01
    // ahead of the joint, then widens to 0.040 to clear the tyre.
    tube(model, STEEL, {neck - Vec3{-0.03f, 0.03f, -0.01f}, {0.036f, 0.55f, 0.44f}, {0.040f, 0.30f, AXLE}}, 0.012f, round);
    pipe(middle(STEEL), post, {0, SADDLE - 0.03f, -0.165f}, 0.013f);
    form(model, middle(BLACK), [=](Vec3 p) {
        const Vec3 q = p - Vec3{0, SADDLE - 0.025f, -0.140f};
        // The edges of the step are given from high to low, so it grows towards the back: the half
        // width is 0.030 at the nose and 0.095 at the rear.
        return box(q, {0.030f + 0.065f * smoothstep(0.08f, -0.08f, q.z), 0.022f, 0.125f}, 0.020f);
    }, {-0.12f, 0.90f, -0.30f}, {0.12f, 1.0f, 0.01f}, detail, 0.001f);
    pipe(middle(STEEL), head + Vec3{0, 0.02f, -0.005f}, {0, 1.01f, 0.335f}, 0.013f);
    tube(model, STEEL, {{0, 1.01f, 0.35f}, {0.07f, 1.02f, 0.36f}, {0.17f, 1.07f, 0.33f}, GRIP + Vec3{0.04f, 0, -0.01f}}, 0.011f, round);
    pipe(BLACK, GRIP - Vec3{0.045f, 0.002f, -0.012f}, GRIP + Vec3{0.06f, 0, -0.014f}, 0.016f);
    // Cranks stand level: the left foot is back, the right one ahead.
    pipe(middle(METAL), CRANK - Vec3{0.055f, 0, 0}, CRANK + Vec3{0.055f, 0, 0}, 0.016f);
    // Both sides are written out because a mirrored crank would put the feet level with each
    // other. With s = 1 the left crank ends at z = -0.16, with s = -1 the right one at 0.08.
    for (const float s : {1.0f, -1.0f}) {
        const Vec3 end = CRANK + Vec3{s * 0.062f, 0, -s * ARM};
        pipe(middle(METAL), CRANK + Vec3{s * 0.055f, 0, 0}, end, 0.009f);
        slab(model, middle(BLACK), end + Vec3{s * 0.053f, 0, 0}, {0.085f, 0.022f, 0.075f});
    }
    turned(model, middle(STEEL), CRANK - Vec3{0.045f, 0, 0}, {{0.002f, 0.060f}, {0.002f, 0.092f}, {-0.002f, 0.092f}, {-0.002f, 0.060f}, {0.002f, 0.060f}}, detail.plain() ? 10 : 20);
    // The two runs of the chain leave just inside the chainring's edge, 0.088 against 0.092, and
    // close in on the rear axle to 0.037 above and below it.
    for (const float y : {0.088f, -0.088f}) pipe(middle(BLACK), CRANK + Vec3{-0.045f, y, 0}, {-0.045f, 0.30f + y * 0.42f, -AXLE}, 0.004f);
    lamp(model, {0, 0.875f, 0.500f}, 0.035f, detail);
    pipe({"Tail", "Body", TAIL_R, false}, {0, 0.69f, -0.215f}, {0, 0.69f, -0.235f}, 0.022f);
    pipe(middle(BLACK), {0, 0.875f, 0.40f}, {0, 0.85f, 0.35f}, 0.008f);
    mudguard(model, middle(STEEL), {0, 0.30f, -AXLE}, 0.325f, 0.055f, 1.0f, 2.95f, detail);
    mudguard(model, middle(STEEL), {0, 0.30f, AXLE}, 0.325f, 0.055f, 0.9f, 2.6f, detail);
}

gltf::Model two_wheeler(std::string_view kind, Tier tier) {
    gltf::Model model;
    paint_shop(model);
    model.add("Body");
    const Detail& detail = craft_detail(tier);
    // A kind that is neither moto nor dirt becomes the bicycle without any error, so a new one
    // needs a branch here as well as its name in the recipes below.
    kind == "moto" ? moto(model, detail) : kind == "dirt" ? dirt(model, detail) : bike(model, detail);
    return model;
}

}    // namespace

void two_wheeler_recipes(OrderBook& book) {
    for (const char* kind : {"moto", "dirt", "bike"}) book.add(vehicle(kind, two_wheeler));
}
