/*
 * Builds the models of three aircraft and enters them in the order book as recipes. Bodies are
 * given as functions that are below 0 inside, and lists of zones, written the same way, share out
 * the materials on their skin; thin parts are added as tubes, slabs and plates. The function
 * aircraft sets up the paints and the Body node before it hands the model to one of the builders,
 * which rely on both. Parts that move hang on nodes of their own, yet their places are still given
 * in the model's coordinates.
 */
#include "studio/vehicles/fittings.h"
#include "studio/vehicles/vehicles.h"

#include <algorithm>

// What flies: a glass egg under a rotor, a high-winged trainer, and a sail with a man below.

namespace {

// The last field is off for what lies on the middle plane, is written out once for each side, or
// exists on one side only. Pieces given for one side alone, such as the skid at x 0.95, leave it
// at its default.
Piece lone(const char* material, const char* node = "Body", Part part = PLAIN) { return {material, node, part, false}; }

// A blade or wing: a flat drop in section, from one end to the other.
float blade(Vec3 p, Vec2 at, float chord, float thick) {      // (z, y) of the middle of its section
    const float along = (at.x - p.z) / chord + 0.5f, t = std::clamp(along, 0.0f, 1.0f);       // 0 at the front edge
    // The section is fullest a third of the way back, where half is about 0.79 of thick: 0.075 for
    // the plane's wing with 0.095. It keeps a blunt front edge of 0.06 thick and runs out to
    // nothing at the rear.
    const float half = thick * (2.6f * std::sqrt(t) * (1 - t) * 0.75f + 0.06f * (1 - t));
    // The upright gap to a sloping skin is more than the shortest one, hence the factor 0.8.
    // Nothing limits x here, so callers cut off the tips themselves.
    return std::max(std::abs(p.y - at.y) - half, std::abs(p.z - at.x) - chord / 2) * 0.8f;
}

void helicopter(gltf::Model& model, const Detail& detail) {
    constexpr Vec3 SEAT{0.42f, 0.90f, 0.90f}, HUB{0, 2.62f, 0.20f}, TAIL{0.20f, 1.92f, -5.30f};
    const int round = detail.round <= 12 ? 6 : 12;
    const auto egg = [](Vec3 p) {
        static const Curve HIGH{{-2.3f, 1.95f}, {-1.4f, 2.10f}, {0.2f, 2.16f}, {1.0f, 2.05f}, {1.7f, 1.70f}, {2.2f, 1.28f}, {2.48f, 0.92f}};
        static const Curve LOW{{-2.3f, 1.55f}, {-1.4f, 0.85f}, {-0.5f, 0.52f}, {0.8f, 0.46f}, {1.8f, 0.52f}, {2.48f, 0.74f}};
        static const Curve WIDE{{-2.3f, 0.20f}, {-1.6f, 0.52f}, {-0.6f, 0.84f}, {0.6f, 0.90f}, {1.5f, 0.78f}, {2.2f, 0.46f}, {2.48f, 0.14f}};
        const float low = LOW(p.z), high = HIGH(p.z), mid = (low + high) / 2, tall = (high - low) / 2, wide = WIDE(p.z);
        const float x = std::abs(p.x) / wide, y = std::abs(p.y - mid) / tall;
        // The exponent 2.7 gives a section between an ellipse and a box. The bracket is a bare
        // ratio, 0 on the skin, and the smaller half axis turns it into a rough length.
        const float d = (std::pow(std::pow(x, 2.7f) + std::pow(y, 2.7f), 1 / 2.7f) - 1) * std::min(wide, tall);
        return std::max({d, p.z - 2.48f, -2.3f - p.z});
    };
    const Form cabin = egg;
    // A corner and a size, not two corners. It starts just across the middle plane and covers only
    // the half at positive x, which is enough because the form takes the absolute value of x.
    const Box room{{-0.05f, 0.30f, -2.50f}, {1.10f, 2.10f, 5.20f}};
    // An outline seen from the side reaches through the whole craft. The second term keeps the
    // pane to where x is more than 0.30 from the middle, so it does not mark the nose or the
    // roof's middle.
    const auto pane = [&](Outline where) { return [=](Vec3 p) { return std::max(where(side(p)), 0.30f - std::abs(p.x)); }; };
    // The rear edge leans forward above y 1.2: at y 2.0 it lies at z 1.14 instead of 0.94. The
    // last term leaves a post 6 cm wide between the two halves.
    const Form front_pane = [](Vec3 p) { return std::max({0.94f - p.z + 0.25f * std::max(0.0f, p.y - 1.2f), 0.86f - p.y + 0.12f * std::max(0.0f, 1.9f - p.z), 0.030f - std::abs(p.x)}); };
    const Form door = pane(Outline({{0.86f, 1.18f}, {0.84f, 1.90f}, {0.10f, 1.96f}, {0.10f, 1.18f}}, 0.06f)), back = pane(Outline({{0.02f, 1.18f}, {0.02f, 1.96f}, {-0.62f, 1.90f}, {-0.72f, 1.30f}}, 0.08f));
    // Order matters, since the zones overlap and the last one covers everything. The trim holds
    // the panes too and shows only as a 2 cm rim because they come first; likewise the white
    // stripe shows 3 cm above and below the teal one.
    std::vector<Zone> zones = {
        {"Glass", front_pane, GLASS_FRONT}, {"Glass", door, GLASS_L}, {"Glass", back, GLASS_L},
        {"Trim", [=](Vec3 p) { return std::min({front_pane(p), door(p), back(p)}) - 0.020f; }, PLAIN, "Body", 0.004f},
        {"Teal", [](Vec3 p) { return std::abs(p.y - 0.98f - 0.06f * p.z) - 0.055f; }},
        {"PoliceWhite", [](Vec3 p) { return std::abs(p.y - 0.98f - 0.06f * p.z) - 0.085f; }},
        {"Paint", [](Vec3) { return -1.0f; }}};
    // Goes in after the three panes and before their trim, so a change in the number of panes must
    // change the 3 as well.
    if (!detail.plain()) zones.insert(zones.begin() + 3, seam(pane(Outline({{0.92f, 0.60f}, {0.90f, 1.98f}, {0.04f, 2.03f}, {0.04f, 0.60f}}, 0.08f))));
    panel(model, cabin, room, zones, detail);
    // The minus turns the form inside out, so that its skin faces the seats. The lining lies 5 cm
    // within the hull, with the floor at 0.665, the height also given to seat, and a rear wall at
    // z -0.80.
    const Form inside = [=](Vec3 p) { return -std::max({cabin(p) + 0.05f, 0.665f - p.y, -0.80f - p.z}); };
    Detail plain = detail;
    plain.cell = 0.03f, plain.off = 0.012f, plain.longest = 1;
    // Pushes a pane's border out by 1 cm, so that its place in the lining is a little larger than
    // the glass in the hull.
    const auto hole = [](Form f) { return [=](Vec3 p) { return f(p) - 0.01f; }; };
    panel(model, inside, room, {{"", hole(front_pane)}, {"", hole(door)}, {"", hole(back)}, {"Interior", [](Vec3) { return -1.0f; }, PLAIN, "Body", 0, 0, 0.03f}}, plain);

    // Boom, fins, mast housing with its intake, skids.
    const Form boom = [](Vec3 p) { return std::min(cone(p, {0, 1.76f, -1.9f}, {0, 1.84f, -5.45f}, 0.20f, 0.085f), 9.0f); };
    const auto bands = [&](float at) {           // white and teal around what is pink
        return std::vector<Zone>{{"Teal", [=](Vec3 p) { return std::abs(p.z - at) - 0.05f; }}, {"PoliceWhite", [=](Vec3 p) { return std::abs(p.z - at) - 0.17f; }}, {"Paint", [](Vec3) { return -1.0f; }}};
    };
    panel(model, boom, {{-0.05f, 1.45f, -5.60f}, {0.30f, 0.60f, 3.95f}}, bands(-3.4f), detail);
    const Form fins = [](Vec3 p) {
        const float upright = std::max(Outline({{-5.10f, 1.80f}, {-5.55f, 2.55f}, {-5.80f, 2.55f}, {-5.52f, 1.80f}, {-5.62f, 1.35f}, {-5.40f, 1.35f}}, 0.03f)(side(p)), std::abs(p.x) - 0.022f);
        const float level = std::max(Outline({{-0.1f, -4.25f}, {0.80f, -4.32f}, {0.80f, -4.58f}, {-0.1f, -4.62f}}, 0.03f)(above(p)), std::abs(p.y - 1.82f) - 0.018f);
        return std::min(upright, level);
    };
    panel(model, fins, {{-0.05f, 1.28f, -5.90f}, {0.95f, 1.34f, 1.75f}},
          {{"Teal", [](Vec3 p) { return std::min(std::abs(p.y - 2.32f), std::abs(p.x - 0.58f)) - 0.025f; }}, {"PoliceWhite", [](Vec3 p) { return std::min(2.32f - p.y, 0.58f - p.x); }}, {"Paint", [](Vec3) { return -1.0f; }}}, detail);
    // The half length shrinks with height above y 2.1, from 0.95 to 0.82 at the top, y 2.36, so
    // the front and rear lean inwards.
    const Form housing = [](Vec3 p) { return box(p - Vec3{0, 2.15f, -0.45f}, {0.36f, 0.21f, 0.95f - 0.5f * std::max(0.0f, p.y - 2.1f)}, 0.16f); };
    shape(model, lone("Paint"), housing, {{-0.42f, 1.90f, -1.50f}, {0.84f, 0.52f, 2.10f}}, detail, 0.003f);
    slab(model, lone("Trim"), {0, 2.17f, 0.505f}, {0.44f, 0.16f, 0.02f});
    tube(model, {"Exhaust"}, {{0.20f, 2.16f, -1.0f}, {0.27f, 2.22f, -1.48f}}, 0.075f, round);
    tube(model, lone("Alloy"), {{0, 2.2f, 0.20f}, HUB}, 0.050f, round);
    tube(model, {"Trim"}, {{0.95f, 0.16f, 2.05f}, {0.95f, 0.045f, 1.80f}, {0.95f, 0.035f, -1.25f}}, 0.035f, round);
    for (const float z : {1.15f, -0.65f}) tube(model, {"Trim"}, {{0.30f, 0.56f, z}, {0.72f, 0.42f, z}, {0.95f, 0.05f, z}}, 0.028f, round);
    tube(model, {"Head", "Body", HEAD_R, false}, {{0, 0.74f, 2.25f}, {0, 0.72f, 2.45f}}, 0.085f, round);
    tube(model, {"Tail", "Body", TAIL_R, false}, {{0, 1.84f, -5.46f}, {0, 1.84f, -5.52f}}, 0.030f, 8);
    tube(model, {"Tail", "Body", TAIL_R, false}, {{0, 2.34f, -0.75f}, {0, 2.44f, -0.75f}}, 0.055f, round / 2);       // seen from afar by night
    if (detail.near()) tube(model, {"Tail", "Body", TAIL_L, false}, {{0.80f, 1.82f, -4.45f}, {0.84f, 1.82f, -4.45f}}, 0.030f, 8);

    for (const float s : {1.0f, -1.0f}) {
        seat(model, {SEAT.x * s, SEAT.y, SEAT.z}, 0.48f, 0.665f, detail);
        slab(model, lone("Trim"), {SEAT.x * s, 0.70f, 1.60f}, {0.30f, 0.03f, 0.16f}, {-0.5f, 0, 0});      // pedals
        tube(model, lone("Trim"), {{SEAT.x * s, 0.68f, 1.22f}, {SEAT.x * s, 1.00f, 1.24f}, {SEAT.x * s, 1.16f, 1.18f}}, 0.014f, 6);
    }
    tube(model, lone("Trim"), {{0.67f, 0.72f, 0.66f}, {0.60f, 1.05f, 0.98f}}, 0.016f, 6);
    const Form console = [](Vec3 p) { return joined(box(tilted(p, {0, 1.10f, 1.62f}, 0.30f), {0.42f, 0.17f, 0.08f}, 0.04f), box(p - Vec3{0, 0.82f, 1.62f}, {0.12f, 0.24f, 0.12f}, 0.04f), 0.04f); };
    shape(model, lone("Dash"), console, {{-0.46f, 0.56f, 1.42f}, {0.92f, 0.80f, 0.42f}}, detail, 0.004f);

    // The program scales the rotor; 10.28 m is what it counts on.
    constexpr float SPAN = 10.28f;
    model.add("RotorMain", HUB);
    for (const float s : {1.0f, -1.0f}) {
        // The middle lies 2.67 from the hub and the length is 4.94, so a blade reaches from 0.2 to
        // 5.14, half of SPAN. The tilt changes sign with the side, so that both blades lead with
        // the same edge as they turn.
        slab(model, lone("Trim", "RotorMain"), HUB + Vec3{s * (SPAN / 4 + 0.1f), 0, 0}, {SPAN / 2 - 0.2f, 0.05f, 0.42f}, {s * 0.22f, 0, 0});     // often seen edge-on
        if (detail.near()) slab(model, lone("Trim", "RotorMain"), HUB + Vec3{s * 0.15f, 0, 0}, {0.30f, 0.07f, 0.18f});
    }
    tube(model, lone("Trim", "RotorMain"), {HUB - Vec3{0, 0.06f, 0}, HUB + Vec3{0, 0.06f, 0}}, 0.14f, round);
    model.add("RotorBlur", HUB);
    turned_up(model, lone("RotorDisc", "RotorBlur"), HUB, 4.2f, detail.plain() ? 16 : 32);
    model.add("RotorTail", TAIL);
    // Each blade reaches from 0.01 to 0.63 from the hub, and 0.63 is also the radius of the
    // blurred disc below.
    for (int i = 0; i < 2; i++) slab(model, lone("Trim", "RotorTail"), TAIL + Vec3{0, i ? 0.32f : -0.32f, 0}, {0.012f, 0.62f, 0.11f}, {0, 0, 0});
    tube(model, lone("Alloy", "RotorTail"), {TAIL - Vec3{0.16f, 0, 0}, TAIL + Vec3{0.03f, 0, 0}}, 0.035f, 8);
    model.add("RotorTailBlur", TAIL);
    turned(model, lone("RotorDisc", "RotorTailBlur"), TAIL, {{0.002f, 0}, {0.002f, 0.63f}, {-0.002f, 0.63f}, {-0.002f, 0}}, detail.plain() ? 12 : 24);
}

void plane(gltf::Model& model, const Detail& detail) {
    constexpr Vec3 SEAT{0.30f, 0.92f, 1.05f}, NOSE{0, 1.25f, 3.86f};
    const int round = detail.plain() ? 8 : 14;
    const auto fuselage = [](Vec3 p) {
        static const Curve HIGH{{-4.0f, 1.52f}, {-2.5f, 1.66f}, {-0.9f, 1.86f}, {-0.4f, 2.34f}, {0.9f, 2.36f}, {1.75f, 1.72f}, {2.8f, 1.62f}, {3.62f, 1.50f}, {3.72f, 1.46f}};
        static const Curve LOW{{-4.0f, 1.28f}, {-2.5f, 0.94f}, {-0.8f, 0.62f}, {1.6f, 0.56f}, {2.8f, 0.74f}, {3.62f, 0.94f}, {3.72f, 0.98f}};
        static const Curve WIDE{{-4.0f, 0.07f}, {-2.5f, 0.30f}, {-0.8f, 0.60f}, {0.6f, 0.68f}, {1.8f, 0.62f}, {2.8f, 0.50f}, {3.62f, 0.38f}, {3.72f, 0.34f}};
        const float low = LOW(p.z), high = HIGH(p.z), x = std::abs(p.x);
        // Above y 1.6 the sides lean in: at y 2.2 the half width is 0.03 less than WIDE says. The
        // roof falls away from the middle by 0.05 of x, and the belly rises with its square.
        const float d = common(x - WIDE(p.z) + 0.05f * std::max(0.0f, p.y - 1.6f), std::max(p.y - high + 0.05f * x, low - p.y + 0.10f * x * x) * 0.88f, 0.16f);
        return common(d, std::max(p.z - 3.72f, -4.0f - p.z), 0.05f);
    };
    const Form body = fuselage;
    const Form screen = [](Vec3 p) { return std::max({1.70f - p.y, p.y - 2.27f, std::abs(p.x) - 0.545f, 1.0f - p.z}); };
    const auto window = [](Outline where) { return [=](Vec3 p) { return std::max(where(side(p)), 0.30f - std::abs(p.x)); }; };
    const Form front = window(Outline({{1.42f, 1.30f}, {1.36f, 1.52f}, {0.98f, 2.18f}, {0.34f, 2.20f}, {0.34f, 1.30f}}, 0.05f)), rear = window(Outline({{0.24f, 1.30f}, {0.24f, 2.20f}, {-0.36f, 2.16f}, {-0.72f, 1.78f}, {-0.72f, 1.38f}}, 0.06f));
    const Box room{{-0.05f, 0.45f, -4.15f}, {0.85f, 2.05f, 8.0f}};
    std::vector<Zone> zones = {
        {"Glass", screen, GLASS_FRONT}, {"Glass", front, GLASS_L}, {"Glass", rear, GLASS_L},
        {"Trim", [=](Vec3 p) { return std::min({screen(p), front(p), rear(p)}) - 0.016f; }, PLAIN, "Body", 0.003f},
        {"Paint", [](Vec3 p) { return std::abs(p.y - 1.09f - 0.03f * p.z) - 0.10f; }},
        {"Teal", [](Vec3 p) { return std::abs(p.y - 0.95f - 0.03f * p.z) - 0.025f; }},
        {"PoliceWhite", [](Vec3) { return -1.0f; }}};
    if (!detail.plain()) zones.insert(zones.begin() + 3, seam(window(Outline({{1.40f, 0.78f}, {1.40f, 1.55f}, {1.02f, 2.24f}, {0.29f, 2.26f}, {0.29f, 0.78f}}, 0.06f))));
    // Counted from the end, this lands before the three paints whether or not the door's seam was
    // put in above.
    if (detail.near())                           // where the engine's hood and the tail begin
        zones.insert(zones.end() - 3, {"Seal", [](Vec3 p) { return std::min(std::abs(p.z - 2.05f - 0.25f * (p.y - 1.2f)), std::abs(p.z + 1.35f)) - 0.004f; }});
    panel(model, body, room, zones, detail);
    if (!detail.plain()) decal(model, body, REGISTRATION, "Body", Reader::BESIDE, {0.42f, 1.38f, -1.98f}, 1.0f, detail);
    // The last term bounds the cabin ahead of z 1.95: there only the space above y 1.55 stays
    // hollow, below the windscreen, and the engine's room is left closed.
    const Form inside = [=](Vec3 p) { return -std::max({body(p) + 0.04f, 0.63f - p.y, -0.85f - p.z, std::min(p.z - 1.95f, 1.55f - p.y)}); };
    const auto hole = [](Form f) { return [=](Vec3 p) { return f(p) - 0.01f; }; };
    Detail plain = detail;
    plain.cell = 0.03f, plain.off = 0.012f, plain.longest = 1;
    panel(model, inside, room, {{"", hole(screen)}, {"", hole(front)}, {"", hole(rear)}, {"Interior", [](Vec3) { return -1.0f; }, PLAIN, "Body", 0, 0, 0.03f}}, plain);

    const Form wing = [](Vec3 p) {      // its outer thirds narrow
        // The chord goes from 1.42 to 1.08 while its middle moves back by 0.05, so the front edge
        // draws back from z 0.75 to 0.53 and the rear edge comes forward from -0.67 to -0.55.
        const float x = std::abs(p.x), chord = 1.42f - 0.34f * smoothstep(2.4f, 5.3f, x);
        return std::max(blade(p, {0.04f - 0.05f * smoothstep(2.4f, 5.3f, x), 2.43f + 0.012f * x}, chord, 0.095f), x - 5.25f);
    };
    Detail wide = detail;
    wide.cell = 0.028f, wide.longest = 1.2f;
    std::vector<Zone> skin = {{"Paint", [](Vec3 p) { return 4.55f - std::abs(p.x); }}, {"PoliceWhite", [](Vec3) { return -1.0f; }}};
    if (!detail.plain()) skin.insert(skin.begin(), {"Seal", [](Vec3 p) { return std::max(std::abs(p.z + 0.42f) - 0.008f, 0.8f - std::abs(p.x)); }});
    if (detail.near())                           // flaps, ailerons, and the plates before them
        skin.insert(skin.begin(), {"Seal", [](Vec3 p) {
            // Behind the hinge line at z -0.42 a cut at x 2.70 parts flap and aileron; before it,
            // finer lines at 1.30 and 3.10 part the plates.
            const float flap = std::max(std::abs(p.x - 2.70f) - 0.008f, p.z + 0.42f), sheet = std::min(std::abs(p.x - 1.30f), std::abs(p.x - 3.10f)) - 0.003f;
            return std::min(flap, std::max(sheet, -0.42f - p.z));
        }});
    panel(model, wing, {{-0.05f, 2.26f, -0.85f}, {5.45f, 0.46f, 1.75f}}, skin, wide);
    const Form tail = [](Vec3 p) {
        const float level = std::max({blade(p, {-3.72f, 1.52f}, 0.78f, 0.035f), std::abs(p.x) - 1.55f});
        const float upright = std::max(Outline({{-3.02f, 1.55f}, {-3.55f, 2.55f}, {-4.02f, 2.58f}, {-4.12f, 1.40f}}, 0.05f)(side(p)), std::abs(p.x) - 0.030f);
        return std::min(level, upright);
    };
    panel(model, tail, {{-0.05f, 1.30f, -4.25f}, {1.70f, 1.40f, 1.40f}}, {{"Paint", [](Vec3 p) { return std::max(0.70f + 1.55f - p.y, -1.0f); }}, {"PoliceWhite", [](Vec3) { return -1.0f; }}}, wide);
    tube(model, {"PoliceWhite"}, {{0.62f, 0.95f, 0.35f}, {2.55f, 2.42f, 0.18f}}, 0.030f, 8);

    // Wheels must not be called so, or they would steer.
    model.add("GearLegs");
    tube(model, {"Alloy", "GearLegs"}, {{0.45f, 0.62f, 0.10f}, {1.08f, 0.24f, 0.02f}}, 0.030f, 8);
    // The pairs are a place along the axle and a radius. The largest radius, 0.20, equals the
    // height of the axle, so the tire just touches the ground; the nose wheel does the same with
    // 0.18.
    turned(model, {"Tire", "GearLegs"}, {1.14f, 0.20f, 0.02f}, {{0.055f, 0}, {0.07f, 0.10f}, {0.06f, 0.19f}, {0, 0.20f}, {-0.06f, 0.19f}, {-0.07f, 0.10f}, {-0.055f, 0}}, round);
    tube(model, lone("Alloy", "GearLegs"), {{0, 0.80f, 2.80f}, {0, 0.20f, 2.90f}}, 0.030f, 8);
    turned(model, lone("Tire", "GearLegs"), {0, 0.18f, 2.90f}, {{0.05f, 0}, {0.06f, 0.09f}, {0.05f, 0.17f}, {0, 0.18f}, {-0.05f, 0.17f}, {-0.06f, 0.09f}, {-0.05f, 0}}, round);
    const Form spat = [](Vec3 p) { return std::max(ball(p - Vec3{1.14f, 0.26f, -0.04f}, {0.11f, 0.17f, 0.42f}), 0.17f - p.y); };
    shape(model, {"Paint", "GearLegs"}, spat, {{1.0f, 0.12f, -0.50f}, {0.28f, 0.34f, 0.92f}}, detail, 0.003f);

    model.add("Prop", NOSE);
    // The ball's middle lies 0.12 behind NOSE, at z 3.74, and only its front half is kept. Its
    // flat back thus turns 2 cm clear of the hull, which ends at 3.72.
    const Form spinner = [=](Vec3 p) { return std::max(ball(p - NOSE + Vec3{0, 0, 0.12f}, {0.145f, 0.145f, 0.30f}), NOSE.z - 0.12f - p.z); };
    shape(model, lone("Chrome", "Prop"), spinner, {NOSE - Vec3{0.17f, 0.17f, 0.16f}, {0.34f, 0.34f, 0.38f}}, detail, 0.002f);
    for (const float s : {1.0f, -1.0f}) {
        slab(model, lone("Trim", "Prop"), NOSE + Vec3{0, s * 0.48f, 0}, {0.13f, 0.78f, 0.022f}, {0, s * 0.45f, 0});
        // The tip starts at 0.86 and the blade ends at 0.87, so they overlap by 1 cm. The tip is
        // slightly thicker.
        slab(model, lone("Gold", "Prop"), NOSE + Vec3{0, s * 0.91f, 0}, {0.125f, 0.10f, 0.024f}, {0, s * 0.40f, 0});
    }
    for (const float s : {1.0f, -1.0f}) {
        seat(model, {SEAT.x * s, SEAT.y, SEAT.z}, 0.42f, 0.63f, detail);
        const Vec3 yoke{SEAT.x * s, 1.22f, 1.48f};
        tube(model, lone("Trim"), {yoke + Vec3{0.12f, 0.07f, 0}, yoke + Vec3{0.10f, -0.03f, 0}, yoke - Vec3{0.10f, 0.03f, 0}, yoke + Vec3{-0.12f, 0.07f, 0}}, 0.013f, 6);
        tube(model, lone("Trim"), {yoke - Vec3{0, 0.03f, 0}, yoke + Vec3{0, -0.02f, 0.25f}}, 0.014f, 6);
    }
    const Form panel_ = [](Vec3 p) { return box(p - Vec3{0, 1.38f, 1.80f}, {0.54f, 0.21f, 0.11f}, 0.04f); };
    shape(model, lone("Dash"), panel_, {{-0.58f, 1.14f, 1.64f}, {1.16f, 0.48f, 0.32f}}, detail, 0.004f);
    slab(model, lone("Trim"), {0, 1.23f, 3.725f}, {0.52f, 0.20f, 0.02f});
    // The wing rises by 0.012 for each unit of x, which puts its tip at about y 2.49, where both
    // lights sit. They are written out singly because their colours differ.
    tube(model, {"Tail", "Body", TAIL_L, false}, {{5.24f, 2.49f, 0.10f}, {5.29f, 2.49f, 0.10f}}, 0.030f, 8);
    tube(model, {"Teal", "Body", PLAIN, false}, {{-5.24f, 2.49f, 0.10f}, {-5.29f, 2.49f, 0.10f}}, 0.030f, 8);
}

// The pilot stands below and runs; in the air he hangs.
void glider(gltf::Model& model, const Detail& detail) {
    constexpr Vec3 BAR{0, 1.22f, 0.64f}, TOP{0, 2.56f, 0.05f};
    const int round = detail.plain() ? 5 : 8;
    // Two wings of cloth, each a sheet that billows between its leading edge and the keel, seen from above and below.
    const int across = detail.plain() ? 6 : detail.near() ? 22 : 12, deep = detail.plain() ? 2 : detail.near() ? 8 : 4;
    const auto cloth = [&](float u, float v) {      // u: 0 at the keel to 1 at the tip; v: 0 at the front edge
        const float x = 4.92f * u, front = 0.72f - 1.55f * u - 0.30f * u * u, chord = lerp(2.45f, 0.55f, std::pow(u, 0.8f)) - 0.25f * std::sin(u * PI) ;
        // The first term is 0 at both the front and rear edge and highest a quarter of the way
        // back, where the root of v is a half. The second lifts the whole tip by 0.10, edges
        // included, so pipes and wires take their points from cloth to stay on it.
        const float billow = 0.16f * std::sin(std::min(u * 1.15f, 1.0f) * PI) * std::sin(PI * std::sqrt(v)) + 0.10f * u * u;
        return Vec3{x, 2.60f + billow - 0.05f * v * (1 - u), front - chord * v};
    };
    for (int i = 0; i < across; i++)
        for (int j = 0; j < deep; j++) {
            const float u = float(i) / across, w = float(i + 1) / across, v = float(j) / deep, t = float(j + 1) / deep;
            // A column takes its colour from its inner edge, so the borders move with the number
            // of columns. With 6, u is 0, 0.17, 0.33, 0.5, 0.67 and 0.83: two PoliceWhite, one
            // Paint, one Gold and two Teal.
            const char* colour = u < 0.24f ? "PoliceWhite" : u < 0.40f ? "Paint" : u < 0.52f ? "Gold" : u < 0.66f ? "Rescue" : "Teal";
            const Vec3 a = cloth(u, v), b = cloth(w, v), c = cloth(w, t), d = cloth(u, t), gap{0, 0.012f, 0};
            plate(model, {colour}, a, b, c, d);
            // The same corners in reverse order make this sheet face down; the gap of 12 mm keeps
            // the two from lying in one plane.
            plate(model, {colour}, d - gap, c - gap, b - gap, a - gap);
        }
    const auto pipe = [&](const Piece& piece, std::vector<Vec3> line, float r) { tube(model, piece, line, r, round); };
    std::vector<Vec3> edge;
    for (int i = 0; i <= 6; i++) edge.push_back(cloth(i / 6.0f, 0) - Vec3{0, 0.01f, 0});
    pipe({"Alloy"}, edge, 0.026f);
    pipe(lone("Alloy"), {{0, 2.56f, 0.95f}, {0, 2.56f, -1.95f}}, 0.024f);
    pipe({"Alloy"}, {{0, 2.57f, -0.35f}, {2.55f, 2.63f, -0.62f}}, 0.022f);
    pipe({"Alloy"}, {TOP, {0.68f, BAR.y, BAR.z}}, 0.018f);
    pipe(lone("Trim"), {{-0.70f, BAR.y, BAR.z}, {0.70f, BAR.y, BAR.z}}, 0.019f);
    // It waits on two legs, each with a long skid.
    pipe({"Alloy"}, {{0.68f, BAR.y, BAR.z}, {0.74f, 0.03f, 0.20f}}, 0.016f);
    pipe({"Trim"}, {{0.74f, 0.02f, -0.80f}, {0.74f, 0.02f, 0.85f}, {0.74f, 0.10f, 0.93f}}, 0.020f);
    pipe(lone("Alloy"), {TOP, {0, 3.22f, 0.0f}}, 0.016f);
    const float wire = 0.0045f;
    for (const Vec3 to : {Vec3{0, 2.56f, 0.95f}, Vec3{0, 2.56f, -1.90f}, cloth(0.55f, 0)}) tube(model, {"Trim"}, {{0.68f, BAR.y, BAR.z}, to}, wire, 3);
    // These two wires lie on the middle plane and are therefore lone, while the one after them
    // runs out to a wing.
    for (const Vec3 to : {Vec3{0, 2.56f, 0.95f}, Vec3{0, 2.56f, -1.90f}}) tube(model, lone("Trim"), {{0, 3.22f, 0}, to}, wire, 3);
    tube(model, {"Trim"}, {{0, 3.22f, 0}, cloth(0.55f, 0)}, wire, 3);
    pipe(lone("Canvas"), {{0, 2.54f, 0.06f}, {0, 1.48f, 0.13f}}, 0.012f);      // he hangs in this
    if (!detail.plain()) slab(model, lone("Canvas"), {0, 1.46f, 0.14f}, {0.30f, 0.05f, 0.05f});
}

gltf::Model aircraft(std::string_view kind, Tier tier) {
    gltf::Model model;
    paint_shop(model);
    model.add("Body");
    const Detail& detail = craft_detail(tier);
    // Any kind but "heli" and "plane" becomes a glider, so a new kind needs its own branch here as
    // well as a place in the list below.
    kind == "heli" ? helicopter(model, detail) : kind == "plane" ? plane(model, detail) : glider(model, detail);
    return model;
}

}    // namespace

void aircraft_recipes(OrderBook& book) {
    for (const char* kind : {"heli", "plane", "glider"}) book.add(vehicle(kind, aircraft));
}
