/*
 * Builds a tank from forms for the cast and welded bodies and from slabs, tubes and turned
 * profiles for the rest, and registers its recipe. Each node is added before the pieces that name
 * it: the gun and the machine gun hang on the turret, the muzzle on the gun, while tracks and
 * wheels are nodes of their own. A node's place is given relative to its parent, but the points of
 * pieces stay in the coordinates of the whole tank. Finer tiers add outfit and then fittings,
 * which needs the turret's form to set things on it.
 */
#include "studio/vehicles/fittings.h"
#include "studio/vehicles/vehicles.h"

#include <algorithm>

// Forty tonnes with the driver's hatch open. Turret, gun and tracks move by their nodes' names.

namespace {

// Places in the whole tank. Nodes get differences of them: the gun sits at TRUNNION - RING, which
// is {0, 0.71, 1.07}, and the muzzle at MUZZLE - TRUNNION, 4.23 straight ahead. Moving one of
// these shifts the nodes on both sides of it.
constexpr Vec3 RING{0, 1.55f, -0.25f}, TRUNNION{0, 2.26f, 0.82f}, MUZZLE{0, 2.26f, 5.05f}, HATCH{0.52f, 1.60f, 2.30f};
// The belt's outer face touches the ground at y 0, so a road wheel stands at ROAD_WHEEL + THICK,
// 0.41, and rolls on the inner face at 0.05.
constexpr float TRACK_X = 1.48f, TRACK_WIDTH = 0.56f, ROAD_WHEEL = 0.36f, END_WHEEL = 0.40f, THICK = 0.05f;
// The belt lies on the ground 0.18 beyond the first and last road wheels, at z 2.12 and -2.22.
constexpr float FRONT_Z = 2.98f, REAR_Z = -3.08f, END_Y = 0.62f, GROUND_FROM = 2.30f, GROUND_TO = -2.40f;

// Sets the last member of Piece to false, where pieces written as {"Paint"} keep its default. Code
// that writes out both sides itself, such as the loop over the lamps at x 1.3 and -1.3, must pass
// false too.
Piece lone(const char* material, const char* node = "Body", Part part = PLAIN) { return {material, node, part, false}; }

// The way of the belt, seen from the left: along the top forward, around the front, back along the ground.
std::vector<Vec2> belt(int steps) {
    // Points are pairs of z and y on the outer face, 2 * steps + 10 of them, so 28 for nine steps.
    // The last is not the first again: whoever walks the loop has to close it. Their order
    // matters, since track finds the outside from the direction of travel.
    std::vector<Vec2> line;
    // Angles count from straight up, positive towards the front: 0 is the top of the wheel, and
    // 2.25, about 129 degrees, lies under its front.
    const auto round = [&](Vec2 at, float radius, float from, float to) {
        for (int i = 0; i <= steps; i++) {
            const float a = lerp(from, to, float(i) / steps);
            line.push_back(at + Vec2{std::sin(a), std::cos(a)} * radius);
        }
    };
    round({REAR_Z, END_Y}, END_WHEEL + THICK, -2.25f, 0);
    // Starts at 1 and stops before 4 because the arcs already hold both ends. At the middle the
    // belt hangs 0.05 lower, at y 1.02.
    for (int i = 1; i < 4; i++) {      // it sags between its rollers
        const float k = i / 4.0f;
        line.push_back({lerp(REAR_Z, FRONT_Z, k), END_Y + END_WHEEL + THICK - 0.05f * std::sin(k * PI)});
    }
    round({FRONT_Z, END_Y}, END_WHEEL + THICK, 0, 2.25f);
    for (int i = 0; i <= 4; i++) line.push_back({lerp(GROUND_FROM, GROUND_TO, i / 4.0f), 0.0f});
    return line;
}

// Makes the belt as a closed band with four corners at each point of the line, then joins each set
// of four to the next. The node has no offset, so the points are places in the whole tank.
void track(gltf::Model& model, bool left, const Detail& detail) {
    const std::string name = left ? "TrackL" : "TrackR";
    gltf::Surface& s = model.add(name).surface("Track");      // first surface: the game rolls its picture
    const std::vector<Vec2> line = belt(detail.far() ? 3 : detail.plain() ? 4 : 9);
    const float x = left ? TRACK_X : -TRACK_X, half = TRACK_WIDTH / 2;
    float way = 0, round = 0;
    for (size_t i = 0; i < line.size(); i++) round += length(line[i] - line[(i + 1) % line.size()]);
    // With nine steps the loop is about 14.95 long, which gives 30 repeats of 0.498. A whole
    // number of them makes the picture end where it began.
    const float repeat = round / std::round(round / 0.5f);      // half a metre, or as near to it as lets the links meet
    // One step more than there are points: the first place is written again with the full length
    // as its way. Joining back to the first corners instead would squeeze the whole picture
    // backwards into the last stretch.
    for (size_t i = 0; i <= line.size(); i++) {
        const Vec2 at = line[i % line.size()], before = line[(i + line.size() - 1) % line.size()], after = line[(i + 1) % line.size()];
        const Vec2 along = unit(after - before), out{-along.y, along.x};      // runs forward on top, so its left looks out
        if (i > 0) way += length(at - before);
        for (const float side : {half, -half})
            for (const bool inner : {false, true}) {
                const Vec2 p = at - out * (inner ? THICK : 0);
                s.points.push_back({x + side, p.y, p.x});
                s.normals.push_back(Vec3{0, out.y, out.x} * (inner ? -1.0f : 1.0f));
                s.uv.push_back({way / repeat, side > 0 ? 0.0f : 1.0f});
                s.uv2.push_back({0.5f / 64, 0});
            }
    }
    for (uint32_t i = 0; i < line.size(); i++) {
        const uint32_t a = 4 * i, b = a + 4;      // outer left, inner left, outer right, inner right
        // Each set of four becomes two triangles, turned against the order in which the corners
        // are passed. With the four calls below, that makes outer face, inner face and both edges
        // run counter-clockwise when seen from outside the belt.
        const auto four = [&](uint32_t p, uint32_t q, uint32_t r, uint32_t t) { s.indices.insert(s.indices.end(), {p, r, q, p, t, r}); };
        four(a, b, b + 2, a + 2);
        four(a + 1, a + 3, b + 3, b + 1);
        four(a, a + 1, b + 1, b);
        four(a + 2, b + 2, b + 3, a + 3);
    }
}

// Adds a node on the wheel's own axle, so that it can turn there, and hangs the parts on it.
// Profiles are pairs of x and radius. The hub's face looks away from the tank, at +w on the left
// and -w on the right, and the right-hand list runs in reverse because mirroring alone would turn
// its faces inside out.
void roller(gltf::Model& model, const std::string& name, Vec3 at, float radius, bool teeth, const Detail& detail) {
    model.add(name, at);
    const int sides = detail.far() ? 7 : detail.round <= 12 ? 10 : detail.near() ? 24 : 14;
    // w is half the wheel's width, 0.235, which leaves 0.045 of the belt free on each side.
    const float w = TRACK_WIDTH * 0.42f;
    const bool left = at.x > 0;
    if (detail.far()) return turned(model, {"Armour", name, PLAIN, false}, at, left ? std::vector<Vec2>{{w, 0}, {w, radius}} : std::vector<Vec2>{{-w, radius}, {-w, 0}}, sides);
    if (detail.round <= 12) {
        turned(model, {"Tire", name, PLAIN, false}, at, {{w, radius}, {-w, radius}}, sides);
        return turned(model, {"Armour", name, PLAIN, false}, at, left ? std::vector<Vec2>{{w, 0}, {w * 0.6f, radius * 0.45f}, {w, radius}} : std::vector<Vec2>{{-w, radius}, {-w * 0.6f, radius * 0.45f}, {-w, 0}}, sides);
    }
    turned(model, {"Tire", name, PLAIN, false}, at, {{w, radius * 0.82f}, {w, radius}, {-w, radius}, {-w, radius * 0.82f}}, sides);
    std::vector<Vec2> face = left ? std::vector<Vec2>{{w * 1.05f, 0}, {w * 1.0f, radius * 0.28f}, {w * 0.55f, radius * 0.34f}, {w * 0.80f, radius * 0.80f}, {w, radius * 0.84f}}
                                  : std::vector<Vec2>{{-w, radius * 0.84f}, {-w * 0.80f, radius * 0.80f}, {-w * 0.55f, radius * 0.34f}, {-w * 1.0f, radius * 0.28f}, {-w * 1.05f, 0}};
    turned(model, {"Armour", name, PLAIN, false}, at, face, sides);
    if (!teeth || detail.round <= 12) return;
    for (int i = 0; i < 12; i++) {
        const float a = 2 * PI * i / 12;
        // Turning by -a stands each tooth along its own radius. It reaches from 0.37 to 0.43, so
        // it bites into the belt, whose faces are at 0.40 and 0.45, without showing through.
        for (const float x : {w * 0.7f, -w * 0.7f})
            slab(model, {"Armour", name, PLAIN, false}, at + Vec3{x, std::sin(a) * radius, std::cos(a) * radius}, {0.04f, 0.05f, 0.06f}, {-a, 0, 0});
    }
}

// What soldiers hang on it. From some way off one sees the large things.
void outfit(gltf::Model& model, const Detail& detail) {
    struct Chest { float from, to, high; };
    for (const Chest& c : {Chest{-2.30f, -1.15f, 0.24f}, {0.20f, 1.00f, 0.20f}}) {
        slab(model, {"Paint"}, {1.48f, 1.49f + c.high / 2, (c.from + c.to) / 2}, {0.42f, c.high, c.to - c.from});
        if (!detail.near()) continue;
        slab(model, {"Paint"}, {1.48f, 1.50f + c.high, (c.from + c.to) / 2}, {0.46f, 0.03f, c.to - c.from + 0.04f});
        // The straps must be larger than the lid to be seen: on the chest 0.24 high they end at y
        // 1.76, and the lid at 1.755.
        for (const float z : {c.from + 0.2f, c.to - 0.2f}) slab(model, {"Trim"}, {1.48f, 1.495f + c.high / 2, z}, {0.475f, c.high + 0.05f, 0.045f});
    }
    const int round = detail.near() ? 14 : 6;
    tube(model, lone("Interior", "Turret"), {{-0.72f, 1.98f, -1.96f}, {0.10f, 1.98f, -1.96f}}, 0.135f, round);      // bedding
    tube(model, lone("Armour", "Turret"), {{0.16f, 1.96f, -1.96f}, {0.72f, 1.96f, -1.96f}}, 0.120f, round);
}

// How its plates are joined, and all the small things.
void fittings(gltf::Model& model, const Form& dome) {
    // These numbers repeat the upper nose plane of the hull's form in tank(), so change both
    // together. on_nose goes up the plate by {0.8, -0.6} in y and z and off it by {0.6, 0.8}.
    // STEEP turns a slab's y to that outward direction, so a spare link 0.07 thick with its centre
    // 0.035 off rests right on the plate.
    constexpr float STEEP = 0.927f, FOOT_Y = 1.08f, FOOT_Z = 3.42f;       // the upper plate of the nose: how it leans, and where it begins
    const auto on_nose = [](float x, float up, float off) { return Vec3{x, FOOT_Y + 0.8f * up + 0.6f * off, FOOT_Z - 0.6f * up + 0.8f * off}; };
    const auto bolt = [&](Vec3 at, Vec3 out) { tube(model, {"Paint"}, {at - out * 0.01f, at + out * 0.014f}, 0.020f, 6); };

    for (const float z : {-0.86f, -0.62f}) {     // cans
        slab(model, lone("Armour"), {1.50f, 1.71f, z}, {0.34f, 0.44f, 0.17f});
        slab(model, lone("Armour"), {1.50f, 1.95f, z}, {0.20f, 0.04f, 0.04f});
    }
    tube(model, lone("Interior"), {{-1.34f, 1.545f, -0.95f}, {-1.34f, 1.545f, 0.05f}}, 0.020f, 6);        // a shovel
    slab(model, lone("Armour"), {-1.34f, 1.545f, -1.08f}, {0.22f, 0.02f, 0.30f});
    tube(model, lone("Interior"), {{-1.58f, 1.535f, -0.95f}, {-1.58f, 1.535f, 0.05f}}, 0.020f, 6);        // and a pick
    tube(model, lone("Armour"), {{-1.40f, 1.545f, 0.08f}, {-1.58f, 1.56f, 0.12f}, {-1.74f, 1.535f, 0.08f}}, 0.022f, 6);

    for (int i = 0; i < 6; i++) {                // skirts below the shelves' edge
        // Plates 1.04 long every 1.06 leave a gap of 0.02 between neighbours.
        const float z = -2.62f + 1.06f * float(i);
        slab(model, {"Paint"}, {1.775f, 1.20f, z}, {0.022f, 0.34f, 1.04f});
        for (const float side : {-0.44f, 0.0f, 0.44f}) bolt({1.786f, 1.32f, z + side}, {1, 0, 0});
    }
    for (const float z : {-1.98f, 1.62f, 2.93f}) slab(model, lone("Seal"), {0, 1.618f, z}, {2.26f, 0.014f, 0.018f});
    for (int i = 0; i < 7; i++) bolt({0.16f + 0.14f * float(i), 1.62f, 1.54f}, {0, 1, 0});

    for (int i = 0; i < 5; i++) {                // spare links across the nose
        const float x = -0.72f + 0.36f * float(i);
        slab(model, lone("Armour"), on_nose(x, 0.36f, 0.035f), {0.33f, 0.07f, 0.17f}, {STEEP, 0, 0});
        for (const float side : {-0.13f, 0.13f}) slab(model, lone("Trim"), on_nose(x + side, 0.36f, 0.075f), {0.035f, 0.05f, 0.20f}, {STEEP, 0, 0});
    }
    slab(model, lone("Armour"), on_nose(0, 0.25f, 0.02f), {1.86f, 0.05f, 0.03f}, {STEEP, 0, 0});
    tube(model, {"Armour"}, {on_nose(0.98f, 0.06f, 0), on_nose(0.98f, 0.10f, 0.12f), on_nose(0.98f, 0.22f, 0.12f), on_nose(0.98f, 0.26f, 0)}, 0.028f, 6);
    tube(model, {"Paint"}, {{1.14f, 1.30f, 3.22f}, {1.14f, 1.42f, 3.42f}, {1.14f, 1.58f, 3.30f}, {1.46f, 1.58f, 3.30f}, {1.46f, 1.42f, 3.42f}, {1.46f, 1.30f, 3.22f}}, 0.014f, 6);

    std::vector<Vec3> rim;                       // of the driver's hatch; before it the glasses that he looks through when it is shut
    // Point 20 falls on point 0 and closes the ring. At 0.345 with a tube of 0.022 it covers the
    // edge of the hole, which has a radius of 0.33.
    for (int i = 0; i <= 20; i++) rim.push_back({HATCH.x + 0.345f * std::sin(2 * PI * i / 20), 1.63f, HATCH.z + 0.345f * std::cos(2 * PI * i / 20)});
    tube(model, lone("Paint"), rim, 0.022f, 6);
    for (const float x : {-0.20f, 0.0f, 0.20f}) {
        slab(model, lone("Paint"), {HATCH.x + x, 1.66f, HATCH.z + 0.47f}, {0.15f, 0.09f, 0.10f});
        slab(model, lone("Mirror"), {HATCH.x + x, 1.665f, HATCH.z + 0.522f}, {0.11f, 0.05f, 0.006f});
    }

    // Steps against the slope by the distance that the form measures. One step would do if that
    // were exact, but the turret is a blend of a stretched ball and a box, so it repeats. There is
    // no test for arrival: start close to the surface, as the rails do.
    const auto cast = [&](Vec3 p) {              // the nearest place on the turret
        for (int i = 0; i < 12; i++) p -= slope(dome, p) * dome(p);
        return p;
    };
    for (const float z : {-0.05f, 0.55f}) {      // rails to hold on to
        const Vec3 a = cast({1.10f, 2.28f, z - 0.26f}), b = cast({1.10f, 2.28f, z + 0.20f}), out{0.05f, 0.05f, 0};
        tube(model, {"Paint", "Turret"}, {a, a + out, b + out, b}, 0.013f, 6);
    }
    tube(model, lone("Paint", "Turret"), {{0.42f, 2.50f, -0.55f}, {0.42f, 2.585f, -0.55f}}, 0.30f, 18);         // a second hatch
    tube(model, lone("Armour", "Turret"), {{0.42f, 2.58f, -0.55f}, {0.42f, 2.60f, -0.55f}}, 0.24f, 18);
    // This basket goes around the two rolls from outfit, which reach back to z -2.095; its rear
    // bars are at -2.14.
    for (const float y : {1.84f, 2.14f}) tube(model, lone("Trim", "Turret"), {{0.80f, y, -1.74f}, {0.80f, y, -2.14f}, {-0.80f, y, -2.14f}, {-0.80f, y, -1.74f}}, 0.015f, 6);
    for (const float x : {-0.80f, -0.27f, 0.27f, 0.80f}) tube(model, lone("Trim", "Turret"), {{x, 1.84f, -2.14f}, {x, 2.14f, -2.14f}}, 0.012f, 6);
    for (const float x : {-0.55f, -0.10f}) tube(model, lone("Trim", "Turret"), {{x, 1.98f, -1.96f}, {x + 0.035f, 1.98f, -1.96f}}, 0.140f, 12);
}

gltf::Model tank(std::string_view, Tier tier) {
    const Detail& detail = craft_detail(tier);
    gltf::Model model;
    paint_shop(model);
    // Set after paint_shop, so that these values are the ones that stay.
    gltf::Material& paint = model.material("Paint");
    paint.color = {0.294f, 0.353f, 0.196f}, paint.rough = 0.78f, paint.coat = 0, paint.metal = 0;
    model.add("Body");

    // The hull between the tracks, the shelves above them, and a hole for the driver.
    const Form body = [](Vec3 p) {
        // Negative is inside: min joins tub and shelves, max cuts them with nose and tail, and the
        // negated min takes out shaft and room. At {0.52, 1.55, 2.30} the tub gives -0.07, but the
        // shaft gives -0.33, so the result is 0.33 and the place is open. The hull uses abs(p.x)
        // and is the same on both sides; the hole uses p.x and is only on the left.
        const float x = std::abs(p.x);
        const float nose = std::max((p.z - 3.42f) * 0.80f + (p.y - 1.08f) * 0.60f, (p.z - 3.42f) * 0.83f - (p.y - 1.08f) * 0.55f), tail = -3.46f - p.z + 0.25f * std::max(0.0f, 1.0f - p.y);
        const float tub = std::max({x - 1.15f, 0.42f - p.y, p.y - 1.62f}), shelf = std::max({x - 1.77f, 1.10f - p.y, p.y - 1.50f + 0.35f * std::max(0.0f, x - 1.5f)});
        const float d = std::max({std::min(tub, shelf), nose, tail});
        const float hatch = std::max(length(Vec2{p.x - HATCH.x, p.z - HATCH.z}) - 0.33f, 0.60f - p.y), room = box(p - Vec3{HATCH.x, 1.02f, 2.38f}, {0.44f, 0.42f, 0.66f}, 0.05f);
        return std::max(d, -std::min(hatch, room));
    };
    // A corner and a size. It has to hold the whole hull, which reaches x 1.77, y 1.62 and z from
    // -3.46 to 3.42, so it must grow with it.
    const Box all{{-1.85f, 0.36f, -3.60f}, {3.70f, 1.36f, 7.20f}};
    const float off = detail.round <= 12 ? 0.007f : 0.002f;
    // A copy with its own cell, for the hull, the turret and the mantlet; the small cupola keeps
    // the tier's own.
    Detail rough = detail;
    rough.cell = detail.plain() ? 0.045f : 0.030f;
    shape(model, lone("Paint"), body, all, rough, off);
    // The lining stands 0.005 inside the walls that the form cuts out, so that it hides them. It
    // has to follow if the room moves. The top gets no panel, since the shaft comes in there.
    const Vec3 low{HATCH.x - 0.435f, 0.605f, 1.725f}, high{HATCH.x + 0.435f, 1.435f, 3.035f};       // it is dark in there
    for (const float x : {low.x, high.x}) slab(model, lone("Dash"), {x, (low.y + high.y) / 2, (low.z + high.z) / 2}, {0.004f, high.y - low.y, high.z - low.z});
    for (const float z : {low.z, high.z}) slab(model, lone("Dash"), {HATCH.x, (low.y + high.y) / 2, z}, {high.x - low.x, high.y - low.y, 0.004f});
    slab(model, lone("Dash"), {HATCH.x, low.y, (low.z + high.z) / 2}, {high.x - low.x, 0.004f, high.z - low.z});
    seat(model, {0.52f, 1.10f, 2.30f}, 0.46f, 0.62f, detail, false);
    tube(model, lone("Trim"), {{0.36f, 1.34f, 2.70f}, {0.40f, 1.36f, 2.72f}, {0.64f, 1.36f, 2.72f}, {0.68f, 1.34f, 2.70f}}, 0.014f, 6);
    tube(model, lone("Trim"), {{0.52f, 1.36f, 2.72f}, {0.52f, 1.15f, 2.92f}}, 0.016f, 6);
    tube(model, lone("Paint"), {{HATCH.x - 0.42f, 1.655f, HATCH.z - 0.33f}, {HATCH.x - 0.42f, 1.69f, HATCH.z - 0.33f}}, 0.34f, detail.plain() ? 8 : 18);      // its lid, swung aside

    for (const bool left : {true, false}) {
        track(model, left, detail);
        const float x = left ? TRACK_X : -TRACK_X;
        const std::string end = left ? "L" : "R";
        // Numbered from the front, 0.868 apart, so wheels 0.72 across leave 0.148 between them.
        // The names are what moves them, so keep their pattern.
        for (int i = 0; i < 6; i++) roller(model, "Wheel_" + end + std::to_string(i + 1), {x, ROAD_WHEEL + THICK, lerp(2.12f, -2.22f, i / 5.0f)}, ROAD_WHEEL, false, detail);
        roller(model, "Sprocket_" + end, {x, END_Y, REAR_Z}, END_WHEEL, true, detail);
        roller(model, "Idler_" + end, {x, END_Y, FRONT_Z}, END_WHEEL, false, detail);
    }

    const int turret = (model.add("Turret", RING), model.node("Turret"));
    const Form dome = [](Vec3 p) {      // cast, wide in front, with a bustle behind
        // The flat cut at y 1.56 lies below the deck at 1.62, so the turret's lower edge is sunk
        // into the hull and no gap shows.
        const Vec3 q = p - Vec3{0, 2.02f, -0.25f};
        const float shape = ball(Vec3{q.x, q.y * 1.0f + 0.12f, q.z}, {1.18f, 0.66f, 1.42f}), bustle = box(q - Vec3{0, 0.02f, -1.10f}, {0.82f, 0.26f, 0.46f}, 0.16f);
        return std::max(joined(shape, bustle, 0.16f), 1.56f - p.y);
    };
    shape(model, lone("Paint", "Turret"), dome, {{-1.30f, 1.50f, -2.00f}, {2.60f, 1.20f, 3.30f}}, rough, off * 1.5f);
    const Form cupola = [](Vec3 p) { return std::max(length(Vec2{p.x + 0.45f, p.z + 0.55f}) - 0.34f + 0.15f * (p.y - 2.5f), std::abs(p.y - 2.55f) - 0.13f); };
    shape(model, lone("Paint", "Turret"), cupola, {{-0.85f, 2.38f, -0.95f}, {0.80f, 0.34f, 0.80f}}, detail, 0.002f);

    const int gun = (model.add("Gun", TRUNNION - RING, turret), model.node("Gun"));
    const int round = detail.plain() ? 8 : 16;
    // The ball's centre is within 0.05 of the trunnion, so it stays nearly in place when the gun
    // tilts.
    const Form mantlet = [](Vec3 p) { return joined(ball(p - Vec3{0, 2.24f, 0.86f}, {0.52f, 0.30f, 0.36f}), rod(p, {0, 2.26f, 1.0f}, {0, 2.26f, 1.5f}, 0.15f), 0.08f); };
    shape(model, lone("Paint", "Gun"), mantlet, {{-0.58f, 1.90f, 0.46f}, {1.16f, 0.68f, 1.25f}}, rough, off);
    tube(model, lone("Paint", "Gun"), {{0, 2.26f, 1.4f}, {0, 2.26f, 4.98f}}, 0.082f, round);
    tube(model, lone("Paint", "Gun"), {{0, 2.26f, 2.9f}, {0, 2.26f, 3.55f}}, 0.130f, round);
    tube(model, lone("Seal", "Gun"), {{0, 2.26f, 4.9f}, {0, 2.26f, 4.985f}}, 0.060f, round);
    model.add("Muzzle", MUZZLE - TRUNNION, gun);
    tube(model, lone("Armour", "Muzzle"), {MUZZLE - Vec3{0, 0, 0.20f}, MUZZLE}, 0.100f, round);
    // The front end of the machine gun's barrel, and its node's place; the parts are laid out
    // backwards from it.
    const Vec3 port{-0.45f, 2.86f, -0.10f};
    model.add("MG", port - RING, turret);
    tube(model, lone("Trim", "MG"), {port - Vec3{0, 0, 0.75f}, port - Vec3{0, 0, 0.28f}}, 0.045f, 8);
    tube(model, lone("Trim", "MG"), {port - Vec3{0, 0, 0.30f}, port}, 0.018f, 8);
    slab(model, lone("Armour", "MG"), port - Vec3{0, 0.11f, 0.60f}, {0.05f, 0.20f, 0.05f});

    for (const float x : {1.3f, -1.3f}) {
        tube(model, lone("Armour"), {{x, 1.40f, 3.10f}, {x, 1.40f, 3.28f}}, 0.085f, 10);
        tube(model, {"Head", "Body", x > 0 ? HEAD_L : HEAD_R, false}, {{x, 1.40f, 3.28f}, {x, 1.40f, 3.295f}}, 0.076f, 10);
        slab(model, {"Tail", "Body", x > 0 ? TAIL_L : TAIL_R, false}, {x, 1.32f, -3.47f}, {0.12f, 0.07f, 0.03f});
    }
    slab(model, {"Paint"}, {1.50f, 1.30f, 3.28f}, {0.56f, 0.03f, 0.42f}, {0.55f, 0, 0});      // mud flaps
    decal(model, dome, ARMY_STAR, "Turret", Reader::BESIDE, {0.98f, 2.06f, -0.62f}, 0.46f, detail);
    // Plain tiers end here, already with every node that moves.
    if (detail.plain()) return model;
    outfit(model, detail);
    if (detail.near()) {
        fittings(model, dome);
        decal(model, dome, ARMY_NUMBER, "Turret", Reader::BESIDE, {0.95f, 2.04f, -0.10f}, 0.42f, detail);
    }
    slab(model, lone("Trim"), {0, 1.618f, -2.60f}, {1.74f, 0.008f, 1.16f});      // the engine breathes through painted slats
    // Eight slats 0.10 deep every 0.146 run from z -2.04 to -3.162, within the dark slab from
    // -2.02 to -3.18, which shows between them.
    for (int i = 0; i < 8; i++) slab(model, lone("Paint"), {0, 1.65f, -2.09f - 0.146f * i}, {1.74f, 0.022f, 0.10f}, {0.3f, 0, 0});
    for (const float x : {-0.87f, 0.0f, 0.87f}) slab(model, lone("Paint"), {x, 1.645f, -2.60f}, {0.06f, 0.06f, 1.20f});
    tube(model, lone("Alloy"), {{-1.10f, 1.62f, -3.0f}, {-1.10f, 1.62f, 0.9f}}, 0.022f, 6);
    tube(model, lone("Trim", "Turret"), {{0.62f, 2.30f, -1.35f}, {0.66f, 3.60f, -1.50f}}, 0.007f, 4);
    for (const float y : {1.95f, 2.12f}) tube(model, {"Armour", "Turret"}, {{1.02f, y, 0.50f}, {1.16f, y + 0.10f, 0.78f}}, 0.048f, 8);      // smoke
    return model;
}

}    // namespace

void tank_recipes(OrderBook& book) { book.add(vehicle("tank", tank)); }
