/*
 * Builds the boat's model for one tier and enters it in the order book as "boat". Solid shapes are
 * functions of a point, negative inside and positive outside, so one is cut out of another with
 * max() and a minus sign. Lists of zones, written the same way, decide which material a spot of
 * the surface gets. The body comes first, then the screen, seats, dashboard, engines and lamps; a
 * plain tier returns before the thin rails and the mast. In this space +x is left, +y is up and +z
 * points to the bow.
 */
#include "studio/vehicles/fittings.h"
#include "studio/vehicles/vehicles.h"

#include <algorithm>

// Seven metres of bow and very little boat behind it: stripes down the side, two white chairs, a wall of engine.
// The sea stands at y = 0.15 when it floats.

namespace {

constexpr Vec3 SEAT{0.42f, 1.20f, -0.62f}, WHEEL{0.42f, 1.36f, -0.35f};
constexpr float FLOOR = 0.47f;

// A V that sharpens towards the bow, hard edges along the side, and a deck that bows a little.
float hull(Vec3 p) {
    static const Curve BEAM{{-3.55f, 1.06f}, {-2.0f, 1.15f}, {0, 1.17f}, {1.5f, 1.02f}, {2.6f, 0.62f}, {3.2f, 0.28f}, {3.58f, 0.03f}};
    static const Curve KEEL{{-3.55f, -0.08f}, {1.2f, -0.10f}, {2.4f, 0.06f}, {3.1f, 0.38f}, {3.58f, 0.86f}};
    static const Curve DECK{{-3.55f, 0.92f}, {-1.5f, 0.98f}, {0.5f, 1.02f}, {2.5f, 0.98f}, {3.58f, 0.93f}};
    const float x = std::abs(p.x), beam = BEAM(p.z), keel = KEEL(p.z), deck = DECK(p.z);
    const float rise = 0.34f + 0.30f * smoothstep(1.0f, 3.0f, p.z);                          // of the bottom, for each metre out
    const float flare = 0.20f + 0.25f * smoothstep(0.5f, 2.8f, p.z);
    // Dividing by the length of the slope turns both into metres, so the roundings below keep
    // their size. The flank has its full beam at deck height and moves in below it: with a flare
    // of 0.20, half a metre down it stands 10 cm further in.
    const float bottom = (keel + rise * x - p.y) / std::sqrt(1 + rise * rise), flank = (x - beam + flare * (deck - p.y)) / std::sqrt(1 + flare * flare);
    // The deck falls 5 cm at one metre from the middle. The stern leans forward: it stands at z =
    // -3.53 at height 0.4 and at -3.47 at height 0.9.
    const float top = p.y - deck + 0.05f * x * x, end = -3.53f - p.z + 0.12f * (p.y - 0.4f);
    return std::max(common(common(common(bottom, flank, 0.03f), top, 0.05f), p.z - 3.57f, 0.03f), end);
}

// Box sizes are halves: a centre one metre above FLOOR and a half height of one metre put the
// lower face on FLOOR and the upper one far above the deck, so the cut is open at the top.
float cockpit(Vec3 p) { return common(box(p - Vec3{0, FLOOR + 1.0f, -0.78f}, {0.88f, 1.0f, 0.98f}, 0.10f), -1, 0.01f); }

gltf::Model boat(std::string_view, Tier tier) {
    const Detail& detail = craft_detail(tier);
    gltf::Model model;
    paint_shop(model);
    model.add("Body");
    const Form form = [](Vec3 p) { return std::max(hull(p), -cockpit(p)); };
    const Box room{{-0.05f, -0.20f, -3.70f}, {1.35f, 1.35f, 7.40f}};
    // At z = 2 the climb is 0.055 * 3 = 0.165, so a band from 0.52 to 0.60 lies between 0.685 and
    // 0.765 there. The last two terms keep it off the middle line and off the stern's face.
    const auto band = [](float low, float high, float rise) {      // stripes climb towards the bow
        return [=](Vec3 p) { const float y = p.y - rise * std::max(0.0f, p.z + 1.0f); return std::max({low - y, y - high, 0.02f - std::abs(p.x), -3.45f - p.z}); };
    };
    std::vector<Zone> zones = {{"Interior", [](Vec3 p) { return cockpit(p) - 0.012f; }}};
    zones.push_back({"Trim", [](Vec3 p) { return std::max(std::abs(p.y - 0.91f) - 0.030f, hull(p + Vec3{0, 0.10f, 0}) + 0.001f) ; }, PLAIN, "Body", 0.004f});
    zones.push_back({"Underside", [](Vec3 p) { return p.y - 0.17f; }});
    zones.push_back({"Teal", band(0.52f, 0.60f, 0.055f)});
    zones.push_back({"Paint", band(0.62f, 0.74f, 0.055f)});
    // Negative everywhere, so it takes what the zones before it leave and has to stay last.
    zones.push_back({"Gelcoat", [](Vec3) { return -1.0f; }});
    panel(model, form, room, zones, detail);

    // A wrapped screen stands on the dashboard: one sheet of a leaning cone.
    const Form cone = [](Vec3 p) {
        // The centre moves back and the radius shrinks with height: in the middle the front stands
        // at z = 0.56 at y = 1.0, but at 0.05 at y = 1.6.
        const float up = p.y - 1.0f, z = p.z + 0.62f + 0.34f * up;
        return std::max({std::sqrt(p.x * p.x + 0.62f * z * z) - 0.93f + 0.40f * up, 0.95f - p.y, p.y - 1.80f});
    };
    const auto rim = [](Vec3 p) { return p.y - 1.60f + 0.22f * std::abs(p.x); };      // it is lower at the sides
    panel(model, cone, {{-0.05f, 0.90f, -0.60f}, {1.05f, 0.96f, 1.30f}},
          {{"", [=](Vec3 p) { return -std::max(rim(p), -0.02f - p.z); }},
           {"Chrome", [=](Vec3 p) { return -0.022f - rim(p); }, PLAIN, "Body", 0.004f},
           {"Glass", [](Vec3) { return -1.0f; }, GLASS_FRONT}}, detail);

    const Piece pad{"Canvas", "Body", PLAIN, false}, dark{"Trim", "Body", PLAIN, false}, bright{"Chrome", "Body", PLAIN, false};
    for (const float side : {1.0f, -1.0f}) {
        seat(model, {SEAT.x * side, SEAT.y, SEAT.z}, 0.50f, 0.9f, detail, false);
        tube(model, bright, {{SEAT.x * side, FLOOR, SEAT.z}, {SEAT.x * side, 1.02f, SEAT.z}}, 0.045f, 8);
        slab(model, dark, {SEAT.x * side, FLOOR + 0.05f, -0.10f}, {0.36f, 0.03f, 0.24f}, {-0.2f, 0, 0});
    }
    const Form dash = [](Vec3 p) { return box(tilted(p, {0, 1.10f, 0.10f}, 0.45f), {0.74f, 0.17f, 0.09f}, 0.07f); };
    shape(model, {"Gelcoat", "Body", PLAIN, false}, dash, {{-0.88f, 0.80f, -0.10f}, {1.76f, 0.56f, 0.46f}}, detail, 0.003f);
    steering_wheel(model, WHEEL, 0.50f, detail, 0.12f);      // small: it stands close above his thighs
    const Form sunbed = [](Vec3 p) { return box(p - Vec3{0, 0.99f, -2.45f}, {0.86f, 0.07f, 0.62f}, 0.06f); };
    shape(model, pad, sunbed, {{-0.90f, 0.90f, -3.10f}, {1.80f, 0.20f, 1.32f}}, detail, 0.003f);
    // The middle of these 6 mm strips lies 2 mm above the pad's top at 1.06, so 5 mm of them show.
    if (!detail.plain()) for (const float x : {-0.29f, 0.29f}) slab(model, {"Teal", "Body", PLAIN, false}, {x, 1.062f, -2.45f}, {0.05f, 0.006f, 1.16f});

    // Engines hang at the stern; the right one's screw is the one that turns.
    for (const float x : {0.42f, -0.42f}) {
        const Form cowl = [=](Vec3 p) { const Vec3 q = p - Vec3{x, 0, 0}; return joined(box(q - Vec3{0, 1.02f, -3.74f}, {0.19f, 0.24f, 0.24f}, 0.10f), box(q - Vec3{0, 0.45f, -3.76f}, {0.055f, 0.55f, 0.10f}, 0.04f), 0.06f); };
        shape(model, {"Trim", "Body", PLAIN, false}, cowl, {{x - 0.24f, -0.16f, -4.02f}, {0.48f, 1.48f, 0.56f}}, detail, 0.003f);
        tube(model, dark, {{x, -0.02f, -3.62f}, {x, -0.02f, -3.90f}}, 0.06f, 8);
        // It is 8 mm wider than the cowling, so the stripe stands out 4 mm on either side instead
        // of flickering in the same plane.
        slab(model, {"Teal", "Body", PLAIN, false}, {x, 1.00f, -3.74f}, {0.388f, 0.05f, 0.43f});
    }
    // The origin lies on the shaft, since the screw turns about it.
    model.add("BoatProp", {-0.42f, -0.02f, -3.93f});
    tube(model, {"Chrome", "BoatProp", PLAIN, false}, {{-0.42f, -0.02f, -3.90f}, {-0.42f, -0.02f, -4.00f}}, 0.035f, 8);
    for (int i = 0; i < 3; i++) {
        const float a = 2 * PI * i / 3;
        // Each blade's middle lies 8.5 cm from the shaft at angle a, and the roll of -a lets its
        // length point outwards. The half radian is its pitch.
        slab(model, {"Chrome", "BoatProp", PLAIN, false}, {-0.42f + 0.085f * std::sin(a), -0.02f + 0.085f * std::cos(a), -3.945f}, {0.075f, 0.15f, 0.012f}, {0, 0.5f, -a});
    }
    for (const float x : {0.35f, -0.35f}) {
        const Part lamp = x > 0 ? HEAD_L : HEAD_R;
        tube(model, bright, {{x, 0.96f, 2.76f}, {x, 0.96f, 2.86f}}, 0.055f, 10);
        tube(model, {"Head", "Body", lamp, false}, {{x, 0.96f, 2.86f}, {x, 0.96f, 2.87f}}, 0.048f, 10);
    }
    if (detail.plain()) return model;
    tube(model, {"Chrome"}, {{0.24f, 0.98f, 3.25f}, {0.27f, 1.15f, 3.10f}, {0.58f, 1.17f, 2.30f}, {0.62f, 1.01f, 2.15f}}, 0.014f, 6);
    for (const float z : {2.9f, -3.2f}) tube(model, {"Chrome"}, {{z > 0 ? 0.28f : 0.93f, 1.00f, z - 0.07f}, {z > 0 ? 0.26f : 0.93f, 1.03f, z}, {z > 0 ? 0.22f : 0.93f, 1.00f, z + 0.07f}}, 0.012f, 6);
    tube(model, bright, {{0, 0.98f, -3.35f}, {0, 1.55f, -3.42f}}, 0.010f, 6);
    tube(model, {"Lens", "Body", PLAIN, false}, {{0, 1.55f, -3.42f}, {0, 1.61f, -3.425f}}, 0.028f, 8);
    return model;
}

}    // namespace

void boat_recipes(OrderBook& book) { book.add(vehicle("boat", boat)); }
