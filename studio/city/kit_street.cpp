/*
 * Builds what stands along streets, before shops and on roofs, from lamps and signals to fences
 * and water tanks. Each function adds one or more named nodes to the kit, in metres from the
 * ground up. Paint and surface are states of the Shaper: with() changes the one and wear() the
 * other, and both last until changed again, so a piece that leaves the shared surface "city" for
 * lamps, lenses or glass goes back before it draws ordinary parts. Details laid on a wall stand a
 * few millimetres off it, so that they do not flicker.
 */
#include "studio/city/kit.h"
#include "studio/city/netting.h"

namespace {

void street_lamp(gltf::Model& kit) {                 // the arm reaches over the street
    Shaper s(kit, "StreetLamp");
    s.with(METAL, MINT).turned({}, {{0.15f, 0}, {0.15f, 0.35f}, {0.085f, 0.5f}, {0.05f, 7.0f}}, 7);
    // The arm begins at 6.95 m, inside the top of the mast, which ends at 7.0; the overlap hides
    // the joint.
    s.tube({{0, 6.95f, 0}, {0, 7.35f, 0.35f}, {0, 7.5f, 1.1f}, {0, 7.5f, 2.0f}}, 0.05f, 5);
    s.with(METAL, CREAM).box({-0.15f, 7.4f, 1.9f}, {0.15f, 7.58f, 2.7f}, "y");
    // The glowing face lies 1 cm under the head and looks down, which follows from the order of
    // its corners.
    s.wear("LampHead").with(PLAIN, SODIUM, 255).quad({-0.13f, 7.39f, 1.95f}, {0.13f, 7.39f, 1.95f}, {0.13f, 7.39f, 2.65f}, {-0.13f, 7.39f, 2.65f});
    // Back to the shared surface first, or the simple mast would be drawn on the lamp's own. Here
    // one long box stands for both arm and head.
    s.wear("city").plainer([&] {
        s.with(METAL, MINT).turned({}, {{0.12f, 0}, {0.05f, 7.4f}}, 3);
        s.with(METAL, CREAM).box({-0.08f, 7.45f, 0}, {0.08f, 7.55f, 2.7f}, "yz");
    });
}

// It faces those who must stop and stands to their right, so its arm reaches towards -x. Its three lenses are surfaces of
// their own, so that the game can switch them.
void traffic_light(gltf::Model& kit) {
    constexpr struct { const char* name; Color color; } LENSES[] = {{"SignalRed", {0.15f, 0.03f, 0.02f}}, {"SignalAmber", {0.16f, 0.10f, 0.02f}}, {"SignalGreen", {0.02f, 0.14f, 0.08f}}};
    Shaper s(kit, "TrafficLight");
    s.with(METAL, STEEL).turned({}, {{0.17f, 0}, {0.17f, 0.2f}, {0.10f, 0.25f}, {0.07f, 5.2f}}, 7);
    s.tube({{0, 4.95f, 0}, {-1.0f, 5.15f, 0}, {-3.6f, 5.2f, 0}}, 0.05f, 5, 0.035f);
    // One head beside the mast at the height of those who wait, two under the arm for those
    // further off. The simple form below repeats this list, so move a head in both.
    for (const Vec3 head : {Vec3{-0.28f, 3.0f, 0}, {-2.2f, 4.6f, 0}, {-3.5f, 4.62f, 0}}) {
        s.with(METAL, {0.98f, 0.76f, 0.16f}).box(head - Vec3{0.17f, 0.5f, 0.12f}, head + Vec3{0.17f, 0.5f, 0.10f});
        for (int k = 0; k < 3; ++k) {
            // The lenses sit 0.32 m apart, red on top, and 5 mm before the housing: on the lowest
            // head at 3.32, 3.0 and 2.68 m.
            const Vec3 at = head + Vec3{0, 0.32f - 0.32f * float(k), 0.105f};
            // The hood over each lens needs the shared surface again, since the lens before it
            // left its own in force. Otherwise hoods would light up with the signals.
            s.wear("city").with(METAL, DARK).box(at + Vec3{-0.14f, 0.11f, 0}, at + Vec3{0.14f, 0.135f, 0.18f}, "z");
            s.wear(LENSES[k].name).with(PLAIN, LENSES[k].color);       // dark: the game lights the one that counts
            s.quad(at + Vec3{-0.11f, -0.11f, 0}, at + Vec3{0.11f, -0.11f, 0}, at + Vec3{0.11f, 0.11f, 0}, at + Vec3{-0.11f, 0.11f, 0});
        }
        // For the housing of the next head, and for the simple form after the last one.
        s.wear("city");
    }
    s.plainer([&] {
        s.with(METAL, STEEL).turned({}, {{0.12f, 0}, {0.07f, 5.2f}}, 3);
        s.box({-3.6f, 5.12f, -0.04f}, {0, 5.2f, 0.04f}, "xX");
        s.with(METAL, {0.98f, 0.76f, 0.16f});
        for (const Vec3 head : {Vec3{-0.28f, 3.0f, 0}, {-2.2f, 4.6f, 0}, {-3.5f, 4.62f, 0}}) s.box(head - Vec3{0.17f, 0.5f, 0.12f}, head + Vec3{0.17f, 0.5f, 0.10f}, "yY");
    });
}

void hydrant(gltf::Model& kit) {
    Shaper s(kit, "Hydrant");
    s.with(METAL, {0.98f, 0.62f, 0.14f}).turned({}, {{0.17f, 0}, {0.17f, 0.05f}, {0.11f, 0.07f}, {0.11f, 0.52f}, {0.15f, 0.54f}, {0.14f, 0.60f}, {0.07f, 0.72f}, {0.03f, 0.79f}, {0, 0.79f}}, 8);
    // One tube straight through the barrel makes both side outlets, each standing out 9 cm.
    s.with(METAL, CREAM).tube({{-0.20f, 0.42f, 0}, {0.20f, 0.42f, 0}}, 0.055f, 6);
    s.tube({{0, 0.36f, 0}, {0, 0.36f, 0.2f}}, 0.07f, 6);
    // Covers the mouth of the front outlet, in the paint of the tube.
    s.quad({-0.06f, 0.3f, 0.2f}, {0.06f, 0.3f, 0.2f}, {0.06f, 0.42f, 0.2f}, {-0.06f, 0.42f, 0.2f});
}

void bin(gltf::Model& kit) {
    Shaper s(kit, "Bin");
    s.with(METAL, MINT).turned({}, {{0.20f, 0}, {0.25f, 0.08f}, {0.26f, 0.66f}, {0.22f, 0.70f}, {0.26f, 0.74f}, {0.18f, 0.88f}, {0, 0.92f}}, 9);
    // The opening leans back with the lid: 0.25 m out at its lower edge and 0.21 at the upper one,
    // just outside the slope of the dome.
    s.with(PLAIN, DARK).quad({-0.10f, 0.76f, 0.25f}, {0.10f, 0.76f, 0.25f}, {0.09f, 0.85f, 0.21f}, {-0.09f, 0.85f, 0.21f});
}

void bench(gltf::Model& kit) {
    Shaper s(kit, "Bench");
    // Slats of 10 cm with gaps of 2 cm. The wood set here also paints the back rest in the next
    // loop.
    for (int k = 0; k < 4; ++k) s.with(WOOD, TEAK).box({-0.82f, 0.43f, -0.16f + float(k) * 0.12f}, {0.82f, 0.47f, -0.06f + float(k) * 0.12f}, "y");
    // Each slat of the back sits 2 cm further behind than the one below, so the back leans.
    for (int k = 0; k < 3; ++k) s.box({-0.82f, 0.55f + float(k) * 0.12f, -0.22f - float(k) * 0.02f}, {0.82f, 0.64f + float(k) * 0.12f, -0.18f - float(k) * 0.02f}, "y");
    for (const float x : {-0.79f, 0.79f}) {          // cast iron: legs that spread, an arm to lean on
        s.with(METAL, MINT).tube({{x, 0, 0.29f}, {x, 0.42f, 0.21f}, {x, 0.64f, 0.23f}, {x, 0.65f, -0.23f}}, 0.032f, 3);
        s.tube({{x, 0, -0.27f}, {x, 0.42f, -0.19f}, {x, 0.9f, -0.27f}}, 0.032f, 3);
    }
}

void planter(gltf::Model& kit) {
    Shaper s(kit, "Planter");
    const Path out = rounded(rectangle(0.84f, 0.84f), {0.16f}, 2);
    // The foot is 7 cm further in than the rim, so the tub widens upwards to 0.5 m. The profile
    // then turns over the rim and ends inside at 0.46, just below the soil at 0.47.
    s.with(CONCRETE, CREAM).moulding(out, {{-0.07f, 0}, {0, 0.5f}, {0, 0.56f}, {-0.05f, 0.56f}, {-0.07f, 0.46f}}, true, 0.5f);
    s.with(GRAVEL, {0.35f, 0.25f, 0.18f}).open(0.7f).slab(offset(out, -0.06f, true), 0.47f);
    for (int k = 0; k < 4; ++k) {                    // low flowers, no higher than the box that the game gives it
        // Four upright pictures cross in the middle at 0, 45, 90 and 135 degrees, so that some
        // face the viewer from any side. They start 3 cm below the soil, which hides their lower
        // edge.
        const float a = float(k) * PI / 4, c = std::cos(a) * 0.3f, d = std::sin(a) * 0.3f;
        s.leaf(k % 2 ? BOUGAINVILLEA : HIBISCUS, {0.95f, 0.95f, 0.95f}).quad({-c, 0.44f, d}, {c, 0.44f, -d}, {c, 0.72f, -d}, {-c, 0.72f, d}, {0.15f, 0.4f}, {0.85f, 0.9f});
    }
}

void small_poles(gltf::Model& kit) {
    Shaper sign(kit, "StreetSign");                  // two blades, one for each street
    sign.with(METAL, STEEL).turned({}, {{0.06f, 0}, {0.045f, 2.75f}, {0, 2.8f}}, 6);
    const Color blue{0.10f, 0.36f, 0.52f};
    // The blades cross at the pole without touching: this one hangs from 2.42 to 2.60 m, the other
    // from 2.20 to 2.38.
    sign.with(PLAIN, blue).box({-0.5f, 2.42f, -0.015f}, {0.5f, 2.60f, 0.015f});
    sign.with(PLAIN, blue).box({-0.015f, 2.20f, -0.5f}, {0.015f, 2.38f, 0.5f});
    sign.with(PLAIN, CREAM);
    // The pale strip that stands for the name, 3 mm off either face. At the back the corners run
    // the other way, so that it looks towards -z.
    for (const float z : {-0.018f, 0.018f}) z > 0 ? sign.quad({-0.4f, 2.48f, z}, {0.4f, 2.48f, z}, {0.4f, 2.54f, z}, {-0.4f, 2.54f, z}) : sign.quad({0.4f, 2.48f, z}, {-0.4f, 2.48f, z}, {-0.4f, 2.54f, z}, {0.4f, 2.54f, z});

    Shaper bollard(kit, "Bollard");
    bollard.with(METAL, CREAM).turned({}, {{0.11f, 0}, {0.09f, 0.1f}, {0.08f, 0.72f}, {0.11f, 0.76f}, {0.10f, 0.86f}, {0, 0.92f}}, 8);
    // The band is some 4 mm wider in radius than the post, which tapers behind it.
    bollard.with(PLAIN, CORAL, 60).turned({0, 0.55f, 0}, {{0.087f, 0}, {0.086f, 0.1f}}, 8);

    Shaper rack(kit, "Rack");                        // three hoops for bicycles
    // Each hoop goes up, over and down again across z; the two flat rails below join the feet.
    for (const float x : {-0.6f, 0.0f, 0.6f}) rack.with(METAL, STEEL).tube({{x, 0, -0.16f}, {x, 0.6f, -0.16f}, {x, 0.8f, 0}, {x, 0.6f, 0.16f}, {x, 0, 0.16f}}, 0.025f, 5);
    rack.box({-0.75f, 0, -0.2f}, {0.75f, 0.03f, -0.12f}, "y"), rack.box({-0.75f, 0, 0.12f}, {0.75f, 0.03f, 0.2f}, "y");

    Shaper glass(kit, "Glass");                      // a windbreak
    glass.with(METAL, CREAM);
    for (const float x : {-1.2f, 1.2f}) glass.box({x - 0.03f, 0, -0.03f}, {x + 0.03f, 1.6f, 0.03f}, "y");
    glass.box({-1.17f, 0.12f, -0.02f}, {1.17f, 0.18f, 0.02f}, "xX"), glass.box({-1.17f, 1.5f, -0.02f}, {1.17f, 1.54f, 0.02f}, "xX");
    // The pane is written into the mesh by hand, since it needs a see-through material. That is
    // looked up by name and set here, so other pieces that use "GlassPane" share these values.
    gltf::Material& pane = kit.material("GlassPane");
    // With both sides drawn, one quad is enough for the pane.
    pane.way = gltf::Material::BLEND, pane.color = {0.45f, 0.85f, 0.86f, 0.5f}, pane.rough = 0.05f, pane.both_sides = true;
    gltf::Surface& surface = glass.mesh.surface("GlassPane");
    // Four corners that fit between posts and rails. The lists are assigned whole and belong
    // together: four points, normals and coordinates, and two triangles that turn towards +z like
    // the normals. Change the number of points in all of them.
    surface.points = {{-1.17f, 0.18f, 0}, {1.17f, 0.18f, 0}, {1.17f, 1.5f, 0}, {-1.17f, 1.5f, 0}};
    surface.normals.assign(4, {0, 0, 1}), surface.uv = {{0, 1}, {1, 1}, {1, 0}, {0, 0}}, surface.indices = {0, 1, 2, 0, 2, 3};
}

void bus_stop(gltf::Model& kit) {                    // open to the street; the game hangs adverts on the slab at its side
    gltf::Material& pane = kit.material("ShelterPane");
    // Unlike the windbreak's glass this material does not ask for both sides, which is why each
    // pane below is made of two quads that face apart.
    pane.way = gltf::Material::BLEND, pane.color = {0.55f, 0.86f, 0.88f, 0.3f}, pane.rough = 0.05f;
    Shaper s(kit, "BusStop");
    const Path roof = rounded(rectangle(4, 1.6f), {0.35f, 0.35f, 0, 0}, 3);
    s.with(METAL, MINT).moulding(roof, {{-0.05f, 2.38f}, {0, 2.42f}, {0, 2.56f}, {-0.06f, 2.6f}}, true, 0.5f);
    // The top reaches 5 cm in from the edge and the moulding ends 6 cm in, so they overlap. The
    // next slab closes the roof from below, at 2.38.
    s.slab(offset(roof, -0.05f, true), 2.6f);
    s.with(PLAIN, {1, 0.95f, 0.85f}, 70).slab(offset(roof, -0.05f, true), 2.38f, false);
    // The pink tube follows only the first eight points of the outline and is not closed. How many
    // points there are depends on the rounding above; with fewer than eight this would read past
    // the end.
    s.with(PLAIN, {1, 0.35f, 0.6f}, 255).moulding(Path(roof.begin(), roof.begin() + 8), {{0.005f, 2.46f}, {0.005f, 2.52f}}, false, 0.5f);
    // The last post stands further in than the first, to leave room for the advert slab, which
    // begins at x = 1.842.
    for (const float x : {-1.92f, 0.0f, 1.78f}) s.with(METAL, CREAM).box({x - 0.03f, 0, -0.71f}, {x + 0.03f, 2.4f, -0.65f}, "yY");
    for (const float x : {-1.0f, 0.9f}) {            // whoever stands before it sees one pane, of his side
        s.wear("ShelterPane", "").quad({x - 0.86f, 0.3f, -0.64f}, {x + 0.86f, 0.3f, -0.64f}, {x + 0.86f, 2.2f, -0.64f}, {x - 0.86f, 2.2f, -0.64f});
        s.quad({x + 0.86f, 0.3f, -0.72f}, {x - 0.86f, 0.3f, -0.72f}, {x - 0.86f, 2.2f, -0.72f}, {x + 0.86f, 2.2f, -0.72f});
        // The frames are metal and must not land on the glass.
        s.wear("city").with(METAL, CREAM);
        for (const float y : {0.26f, 2.2f}) s.box({x - 0.9f, y, -0.7f}, {x + 0.9f, y + 0.05f, -0.66f}, "xX");
        s.with(PLAIN, CREAM).both_sides({x - 0.86f, 1.32f, -0.68f}, {x + 0.86f, 1.32f, -0.68f}, {x + 0.86f, 1.4f, -0.68f}, {x - 0.86f, 1.4f, -0.68f});     // so that nobody walks into it
    }
    s.with(METAL, DARK).box({1.842f, 0.4f, -0.49f}, {1.958f, 2.0f, 0.49f});
    for (const float z : {-0.42f, 0.42f}) s.box({1.87f, 0, z - 0.03f}, {1.93f, 0.4f, z + 0.03f}, "yY");
    // The seat ends at 1.2 m, well before the slab. Its legs stand 0.2 m in from either end.
    s.with(WOOD, TEAK).box({-1.5f, 0.44f, -0.55f}, {1.2f, 0.5f, -0.15f});
    for (const float x : {-1.3f, 1.0f}) s.with(METAL, CREAM).box({x - 0.03f, 0, -0.42f}, {x + 0.03f, 0.44f, -0.28f}, "yY");
}

void phone_booth(gltf::Model& kit) {
    Shaper s(kit, "PhoneBooth");
    for (const float x : {-0.47f, 0.47f})
        for (const float z : {-0.37f, 0.37f}) s.with(METAL, CORAL).box({x - 0.03f, 0, z - 0.03f}, {x + 0.03f, 2.2f, z + 0.03f}, "yY");
    // Head and floor keep the coral of the posts, as no other paint has been set since.
    s.box({-0.5f, 2.0f, -0.4f}, {0.5f, 2.2f, 0.4f}), s.box({-0.5f, 0, -0.4f}, {0.5f, 0.06f, 0.4f}, "y");
    s.with(PLAIN, {0.25f, 0.75f, 1}, 170).quad({-0.45f, 2.04f, 0.405f}, {0.45f, 2.04f, 0.405f}, {0.45f, 2.16f, 0.405f}, {-0.45f, 2.16f, 0.405f});
    s.with(METAL, STEEL).box({-0.44f, 0.5f, -0.38f}, {0.44f, 2.0f, -0.35f});
    s.with(METAL, DARK).box({-0.16f, 1.1f, -0.35f}, {0.16f, 1.65f, -0.2f}, "z"), s.box({-0.1f, 1.25f, -0.2f}, {-0.04f, 1.55f, -0.14f}, "z");
    // The lit ceiling, 1 cm below the head, with its corners in the order that makes it look down.
    s.with(PLAIN, {1, 0.95f, 0.85f}, 170).quad({-0.4f, 1.99f, -0.3f}, {0.4f, 1.99f, -0.3f}, {0.4f, 1.99f, 0.3f}, {-0.4f, 1.99f, 0.3f});
    for (const float y : {0.55f, 1.25f})
        for (const float x : {-0.47f, 0.47f}) s.with(METAL, CORAL).box({x - 0.015f, y, -0.34f}, {x + 0.015f, y + 0.05f, 0.34f}, "zZ");
}

// ---- shops and roofs

void kiosk_stand(gltf::Model& kit, int number) {
    constexpr Color PAINTS[] = {{1.0f, 0.62f, 0.66f}, {0.48f, 0.82f, 0.76f}, {1.0f, 0.80f, 0.40f}};
    constexpr int SIGN_OF[] = {4, 14, 2};
    Shaper s(kit, "Kiosk" + std::to_string(number));
    // Half the width and half the depth, so the stand measures 3.6 by 2.4 m.
    const float x = 1.8f, z = 1.2f;
    s.with(WOOD, PAINTS[number]).box({-x, 0, -z}, {x, 0.95f, z}, "yY");
    // The back and the two sides go on above the counter; the front stays open, and the shop
    // window closes it 0.5 m further in.
    s.box({-x, 0.95f, -z}, {x, 2.6f, -z + 0.1f}, "yY"), s.box({-x, 0.95f, -z}, {-x + 0.1f, 2.6f, z}, "yYz"), s.box({x - 0.1f, 0.95f, -z}, {x, 2.6f, z}, "yYz");
    s.with(WOOD, CREAM).box({-x, 0.95f, z - 0.35f}, {x, 1.02f, z + 0.05f});
    // The number moves the picture by whole units: kiosk 2 runs from 2.001 to 2.999, so it shows a
    // cell of its own and does not touch the border of the next.
    s.with(SHOP_WINDOW, CREAM).quad({-x + 0.1f, 1.02f, z - 0.5f}, {x - 0.1f, 1.02f, z - 0.5f}, {x - 0.1f, 2.6f, z - 0.5f}, {-x + 0.1f, 2.6f, z - 0.5f}, {float(number) + 0.001f, 0.001f}, {float(number) + 0.999f, 0.999f});
    s.with(METAL, CREAM).box({-1.95f, 2.6f, -1.35f}, {1.95f, 2.72f, 1.35f});
    s.with(PLAIN, LAMPLIGHT, 160).quad({-1.6f, 2.59f, z - 0.4f}, {1.6f, 2.59f, z - 0.4f}, {1.6f, 2.59f, z}, {-1.6f, 2.59f, z});
    // The hanging cloth is seen from the street and from the counter, so it has both sides.
    s.with(CANVAS, PAINTS[number]).both_sides({-x, 2.25f, 1.35f}, {x, 2.25f, 1.35f}, {x, 2.6f, 1.3f}, {-x, 2.6f, 1.3f});
    s.with(PLAIN, DARK).box({-0.62f, 2.72f, z - 0.1f}, {0.62f, 3.0f, z}, "y");
    s.sign(SIGN_OF[number]).quad({-0.56f, 2.73f, z + 0.01f}, {0.56f, 2.73f, z + 0.01f}, {0.56f, 2.99f, z + 0.01f}, {-0.56f, 2.99f, z + 0.01f}, {0, 0.02f}, {1, 0.98f});

    // Behind, its door and two posters; one more at either side
    const auto poster = [&](Vec3 at, Vec3 right, int which) {
        const Vec3 up{0, 0.77f, 0}, out = unit(cross(right, up)) * 0.01f;
        // Draws in the paint of the moment, so with() must come before it. 1.08 makes a frame 8%
        // larger than the picture, which then lies 1 cm before it.
        const auto sheet = [&](float larger) { s.quad(at - right * larger - up * larger, at + right * larger - up * larger, at + right * larger + up * larger, at - right * larger + up * larger); };
        s.with(WOOD, CREAM), sheet(1.08f);
        // The remainder starts again with the first advert once `which` passes the last.
        s.sign(BUS_AD + which % BUS_ADS, 40).quad(at + out - right - up, at + out + right - up, at + out + right + up, at + out - right + up, {0, 0}, {1, 1});
    };
    // The door takes the paint of the next kiosk, darkened by a quarter; kiosk 2 takes that of
    // kiosk 0.
    s.with(WOOD, PAINTS[(number + 1) % 3] * 0.75f).box({-0.42f, 0.06f, -z - 0.03f}, {0.42f, 2.05f, -z}, "Zy");
    s.with(LOUVRE, STEEL).quad({0.3f, 1.4f, -z - 0.035f}, {-0.3f, 1.4f, -z - 0.035f}, {-0.3f, 1.9f, -z - 0.035f}, {0.3f, 1.9f, -z - 0.035f});
    for (const float side : {-1.0f, 1.0f}) {
        // The comparison adds 0 or 1, so the two at the back differ. Kiosk 1 shows 1 and 2 there,
        // and 3 at both of its sides.
        poster({side * 1.1f, 1.55f, -z - 0.012f}, {-0.55f, 0, 0}, number + (side > 0));
        poster({side * (x + 0.012f), 1.55f, -0.1f}, {0, 0, side * -0.55f}, number + 2);
    }
}

void fences(gltf::Model& kit) {                      // pieces of exactly 3 m
    Shaper chain(kit, "ChainFence");
    chain.with(METAL, STEEL);
    // The outer posts end exactly at 1.5 m either way, so that pieces set 3 m apart meet without a
    // gap or an overlap.
    for (const float x : {-1.47f, 0.0f, 1.47f}) chain.box({x - 0.03f, 0, -0.03f}, {x + 0.03f, 1.35f, 0.03f}, "y");
    for (const float y : {0.08f, 0.7f, 1.3f}) chain.box({-1.5f, y - 0.02f, -0.02f}, {1.5f, y + 0.02f, 0.02f});
    // The net rises 1.22 m from the middle of the lowest rail to that of the highest, at 1.30, so
    // both rails hide its edges.
    netting(chain, {-1.5f, 0.08f, 0}, {1.5f, 0.08f, 0}, 1.22f);
    Shaper picket(kit, "PicketFence");
    // Fifteen pickets, 0.2 m from middle to middle and 0.1 m wide. The outer ones stop 5 cm before
    // the end of the piece, so the gap between two pieces is 0.1 m like all the others.
    row(-1.4f, 1.4f, 15, [&](float x) { picket.with(WOOD, CREAM).box({x - 0.05f, 0, 0}, {x + 0.05f, 1.25f, 0.03f}, "y"), picket.triangle({x - 0.05f, 1.25f, 0.03f}, {x + 0.05f, 1.25f, 0.03f}, {x, 1.35f, 0.03f}); });
    for (const float y : {0.35f, 0.95f}) picket.box({-1.5f, y, -0.04f}, {1.5f, y + 0.09f, 0});
}

void roof_units(gltf::Model& kit) {
    Shaper ac(kit, "ACUnit");
    ac.with(METAL, STEEL).box({-0.7f, 0.15f, -0.5f}, {0.7f, 1.15f, 0.5f}, "y");
    for (const float x : {-0.55f, 0.55f}) ac.with(METAL, DARK).box({x - 0.08f, 0, -0.5f}, {x + 0.08f, 0.15f, 0.5f}, "y");
    // The grille is a flat picture, 5 mm before the casing.
    ac.with(LOUVRE, STEEL).quad({-0.6f, 0.25f, 0.505f}, {0.6f, 0.25f, 0.505f}, {0.6f, 1.05f, 0.505f}, {-0.6f, 1.05f, 0.505f});
    ac.with(PLAIN, DARK).turned({0, 1.15f, 0}, {{0.38f, 0}, {0.38f, 0.07f}, {0.1f, 0.05f}, {0, 0.05f}}, 10);

    Shaper tank(kit, "WaterTank");
    for (int k = 0; k < 4; ++k) {
        const float a = PI / 4 + float(k) * PI / 2;
        // The legs lean inwards, from 0.9 m off the middle at the ground to 0.75 under the tank.
        tank.with(METAL, DARK).beam({std::sin(a) * 0.9f, 0, std::cos(a) * 0.9f}, {std::sin(a) * 0.75f, 1.6f, std::cos(a) * 0.75f}, 0.09f);
    }
    // The profile starts on the axis, which gives the tank a floor; it is seen from below, between
    // the legs.
    tank.with(WOOD, TEAK).turned({0, 1.6f, 0}, {{0, 0}, {1.1f, 0}, {1.1f, 1.7f}}, 12);
    // The roof begins where the wall ends, at 1.6 + 1.7 = 3.3 m, and stands out 8 cm over it.
    tank.with(METAL, STEEL).turned({0, 3.3f, 0}, {{1.18f, 0}, {0, 0.6f}}, 12);
    for (const float y : {1.9f, 2.5f, 3.1f}) tank.with(METAL, DARK).turned({0, y, 0}, {{1.12f, 0}, {1.12f, 0.06f}}, 12);

    Shaper antenna(kit, "Antenna");
    antenna.with(METAL, STEEL).tube({{0, 0, 0}, {0, 3.4f, 0}}, 0.03f, 4);
    antenna.beam({-0.7f, 3.0f, 0}, {0.7f, 3.0f, 0}, 0.025f);
    for (int k = 0; k < 6; ++k) {
        // The rods get shorter along the boom: the first is 1 m long, the sixth 0.5 m, and
        // together they reach from -0.65 to 0.65.
        const float x = -0.65f + float(k) * 0.26f, half = 0.5f - float(k) * 0.05f;
        antenna.beam({x, 3.0f, -half}, {x, 3.0f, half}, 0.018f);
    }
}

}  // namespace

void street_pieces(gltf::Model& kit) {
    for (const auto add : {street_lamp, traffic_light, hydrant, bin, bench, planter, small_poles, bus_stop, phone_booth}) add(kit);
}

void shop_pieces(gltf::Model& kit) {
    // The tables of paints and signs have three entries, so three is the limit here until both
    // grow.
    for (int k = 0; k < 3; ++k) kiosk_stand(kit, k);
    for (const auto add : {fences, roof_units}) add(kit);
}
