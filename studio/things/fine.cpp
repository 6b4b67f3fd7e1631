/*
 * Builds four hand-held things out of outlines, rods, tubes and blocks written down as numbers,
 * and enters a recipe for each in the order book. When a recipe runs, made lays out the materials,
 * lets the shape function fill the model part by part, and drops the materials that went unused.
 * The model is then checked, given its coarser forms and put on the shelf as bytes. The material
 * names that the shape functions hand to part are among those that made lays out, and the two must
 * stay in step.
 */
#include "studio/crafts.h"
#include "studio/studio.h"
#include "studio/things/gun.h"
#include "studio/things/things.h"

#include <algorithm>

// The four things that people most often hold, worth a close look. The game takes them as they are: it lights other guns up.

namespace {

// Each channel is raised and capped by itself: 0.4 becomes 0.7, and anything above about 0.57 ends
// at 1, so a strong colour may lose some of its tint. Alpha is set to 1 whatever came in.
Color lit(Color c) {
    constexpr float AS_OTHERS = 1.75f;
    return {std::min(c.r * AS_OTHERS, 1.0f), std::min(c.g * AS_OTHERS, 1.0f), std::min(c.b * AS_OTHERS, 1.0f), 1};
}
// WALNUT and SHELL are written at their final brightness and do not pass through lit.
const Color BRIGHT = lit(STEEL), GREY = lit(DARK), COAL = lit(BLACK), GUM = lit(RUBBER), WALNUT{0.58f, 0.36f, 0.23f, 1},
    SHELL{0.95f, 0.70f, 0.36f, 1};

gltf::Model made(void (*item)(gltf::Model&)) {
    gltf::Model model;
    for (const char* name : {"TopBody", "steel_Body", "gunmetal"}) metal(model, name, 0.36f, 0.6f);
    for (const char* name : {"Thing", "Rubber"}) metal(model, name, 0.85f, 0);
    metal(model, "Wood", 0.42f, 0), metal(model, "Brass", 0.3f, 0.7f);
    item(model);
    const auto worn = [&](const gltf::Material& material) {
        for (const gltf::Mesh& mesh : model.meshes)
            for (const gltf::Surface& surface : mesh.surfaces)
                if (surface.material == material.name) return true;
        return false;
    };
    // Has to come after item, as no surface exists before it. The bat hands just "Wood" and
    // "Thing" to part, so the other five materials go.
    std::erase_if(model.materials, [&](const gltf::Material& material) { return !worn(material); });
    return model;
}

// The pistol's file is drawn 236 mm long and 24 mm higher; the game makes 190 of it.
constexpr float LARGER = 0.2362f / 0.19f;
// Added before the scaling, so it is in the measures of the shapes below: a point at y 0.035 ends
// at (0.035 + 0.0241) * 1.243, about 0.0735.
constexpr Vec3 HIGHER{0, 0.0241f, 0};

// Written at the size the game shows; the two loops at the end bring it to the size of the file.
// Parts and points therefore have to be added before those loops.
void pistol(gltf::Model& model) {
    Gun gun(model, "PistolHQ");
    Forge slide;
    // An outline is a list of pairs, first the place along the barrel (z), then the height (y);
    // the number after it is the reach to either side of the middle.
    slide.plate({{-0.062f, 0.0225f}, {0.121f, 0.0225f}, {0.1250f, 0.0270f}, {0.1250f, 0.0430f}, {0.1215f, 0.0495f}, {0.114f, 0.0520f},
        {-0.056f, 0.0520f}, {-0.0625f, 0.0490f}, {-0.0645f, 0.0440f}}, 0.0122f, BRIGHT, 0.0030f);
    // Ridges 1.7 mm thick at steps of 3.4 mm, so gaps and ridges are equal. They reach 0.0130 to
    // the side where the slide has 0.0122, and so stand 0.8 mm proud.
    for (int i = 0; i < 9; ++i) slide.block({-0.0130f, 0.0265f, -0.0575f + i * 0.0034f}, {0.0130f, 0.0475f, -0.0558f + i * 0.0034f},
        BRIGHT * 0.7f, 0.0004f);
    for (int i = 0; i < 5; ++i) slide.block({-0.0128f, 0.0265f, 0.0920f + i * 0.0036f}, {0.0128f, 0.0440f, 0.0938f + i * 0.0036f},
        BRIGHT * 0.7f, 0.0004f);
    // The port lies on the side of negative x. The shell below, from z 0.0215 to 0.0500, fits
    // inside its 0.0190 to 0.0525, and Eject_0 sits near its middle; move the three together.
    slide.block({-0.0129f, 0.0370f, 0.0190f}, {-0.0020f, 0.0526f, 0.0525f}, COAL * 0.6f, 0.0006f);           // port, a shell in it
    slide.rod({-0.0075f, 0.0425f, 0}, {{0.0215f, 0}, {0.0215f, 0.0046f}, {0.0420f, 0.0046f}, {0.0495f, 0.0028f}, {0.0500f, 0}}, SHELL, 12);
    // A rod is given by pairs of z and radius round its axis. This one turns back at the front,
    // from 0.1262 to 0.1180, which leaves a bore 8.2 mm deep with a closed floor.
    slide.rod({0, 0.035f, 0}, {{0.1240f, 0}, {0.1240f, 0.0046f}, {0.1245f, 0.0072f}, {0.1262f, 0.0076f}, {0.1262f, 0.0048f}, {0.1180f, 0.0044f},
        {0.1180f, 0}}, COAL, 20);
    slide.rod({0, 0.0260f, 0}, {{0.1225f, 0}, {0.1225f, 0.0040f}, {0.1256f, 0.0034f}, {0.1256f, 0}}, GREY, 14);    // of the spring
    slide.plate({{-0.0590f, 0.0510f}, {-0.0440f, 0.0510f}, {-0.0470f, 0.0580f}, {-0.0560f, 0.0580f}}, 0.0052f, COAL, 0.0008f);
    slide.plate({{0.1050f, 0.0510f}, {0.1160f, 0.0510f}, {0.1120f, 0.0580f}, {0.1080f, 0.0580f}}, 0.0017f, COAL, 0.0005f);
    for (const float x : {-0.0032f, 0.0032f}) slide.rod({x, 0.0550f, 0}, {{-0.0566f, 0}, {-0.0566f, 0.0010f}, {-0.0556f, 0.0010f}},
        {1, 1, 1, 1}, 8);                                                                                    // dots to aim by
    gun.part("_TopBody", "TopBody", slide);

    Forge frame;
    frame.plate({{-0.056f, 0.006f}, {-0.010f, 0.004f}, {0.050f, 0.008f}, {0.108f, 0.010f}, {0.1130f, 0.0140f}, {0.1130f, 0.0215f},
        {-0.062f, 0.0215f}, {-0.0700f, 0.0185f}, {-0.0690f, 0.0140f}, {-0.0610f, 0.0105f}}, 0.0114f, GREY, 0.0024f);
    // The outline follows the outside of the bow and comes back along its inside, which keeps the
    // middle open for the trigger without cutting a hole.
    frame.plate({{0.006f, 0.006f}, {0.010f, -0.0185f}, {0.0160f, -0.0215f}, {0.0400f, -0.0220f}, {0.0450f, -0.0180f}, {0.0510f, 0.008f},
        {0.0460f, 0.008f}, {0.0405f, -0.0150f}, {0.0370f, -0.0175f}, {0.0180f, -0.0172f}, {0.0145f, -0.0150f}, {0.0110f, 0.006f}},
        0.0048f, GREY, 0.0014f);
    frame.plate({{-0.050f, 0.012f}, {-0.002f, 0.010f}, {0.002f, -0.020f}, {-0.003f, -0.050f}, {-0.010f, -0.090f}, {-0.016f, -0.095f},
        {-0.054f, -0.095f}, {-0.0535f, -0.070f}, {-0.050f, -0.040f}, {-0.046f, -0.012f}}, 0.0118f, GREY, 0.0040f);
    frame.plate({{-0.0660f, 0.0270f}, {-0.0600f, 0.0270f}, {-0.0610f, 0.0430f}, {-0.0660f, 0.0490f}, {-0.0700f, 0.0470f}, {-0.0665f, 0.0400f}},
        0.0036f, GREY, 0.0010f);                                                                             // hammer
    frame.rod({-0.0125f, 0.0150f, 0}, {{-0.0440f, 0}, {-0.0440f, 0.0030f}, {-0.0200f, 0.0022f}, {-0.0200f, 0}}, BRIGHT, 8);    // safety
    frame.plate({{0.0060f, 0.0130f}, {0.0300f, 0.0130f}, {0.0300f, 0.0170f}, {0.0100f, 0.0195f}}, 0.0010f, BRIGHT, 0.0005f, 0.0122f);
    gun.part("_steel_Body", "steel_Body", frame);

    Forge grips;
    for (const float side : {-1.0f, 1.0f}) {
        grips.plate({{-0.043f, -0.002f}, {-0.007f, -0.004f}, {-0.004f, -0.022f}, {-0.014f, -0.088f}, {-0.050f, -0.088f}, {-0.048f, -0.045f}},
            0.0019f, WALNUT, 0.0014f, side * 0.0130f);
        for (int i = 0; i < 11; ++i) {                                                                       // checkered
            // The lines follow the slant of the grip: the last, at i = 10, lies at y -0.074 with
            // its front end 15 mm further back than the first, and its back end 4.5 mm.
            const float y = -0.016f - i * 0.0058f, z = -0.0015f * i;
            // 0.0149 is the plate's place, 0.0130, plus its reach of 0.0019, so the ridges sit on
            // the outer face of the wood.
            grips.plate({{-0.043f + z * 0.3f, y}, {-0.010f + z, y - 0.0050f}, {-0.010f + z, y - 0.0066f}, {-0.043f + z * 0.3f, y - 0.0016f}},
                0.0006f, WALNUT * 0.6f, 0.0003f, side * 0.0149f);
        }
        for (const float y : {-0.010f, -0.080f}) grips.tube({side * 0.0140f, y, -0.0260f + y * 0.08f}, {side * 0.0156f, y, -0.0260f + y * 0.08f},
            0.0026f, SHELL, 10);
    }
    gun.part("_Wood", "Wood", grips);
    Forge trigger;
    trigger.plate({{0.0200f, 0.0060f}, {0.0245f, -0.0050f}, {0.0220f, -0.0130f}, {0.0248f, -0.0140f}, {0.0290f, -0.0050f}, {0.0285f, 0.0060f}},
        0.0036f, SHELL, 0.0010f);
    gun.part("_Trigger", "Brass", trigger);
    Forge magazine;
    magazine.block({-0.0092f, -0.099f, -0.052f}, {0.0092f, -0.020f, -0.018f}, BRIGHT * 0.8f);
    // The foot goes down to -0.1025, below the grip's end at -0.095, so it shows under the hand.
    magazine.plate({{-0.0580f, -0.0960f}, {-0.0120f, -0.0950f}, {-0.0130f, -0.1010f}, {-0.0580f, -0.1025f}}, 0.0115f, GREY, 0.0016f);
    gun.part("_Mag", "gunmetal", magazine);
    gun.point("Muzzle_0", {0, 0.035f, 0.126f});
    gun.point("Eject_0", {-0.012f, 0.046f, 0.036f}, TO_THE_RIGHT);
    gun.point("Sight_0", {0, 0.055f, -0.054f});
    gun.point("Mag_0", {0, -0.060f, -0.034f});

    // Normals need no change, because a shift and an even scaling leave directions as they are.
    for (gltf::Mesh& mesh : model.meshes)
        for (gltf::Surface& surface : mesh.surfaces)
            for (Vec3& point : surface.points) point = (point + HIGHER) * LARGER;
    // Moves the nodes that hang from a parent and carry no mesh. A node with a mesh has had its
    // points moved above and would be shifted twice; moving a root would shift all that hangs from
    // it.
    for (gltf::Node& node : model.nodes)
        if (node.parent >= 0 && node.mesh < 0) node.position = (node.position + HIGHER) * LARGER;
}

// The barrel lies low, in line with the shoulder, below the tube that takes its gas.
void rifle(gltf::Model& model) {
    // Written at its final size, unlike the pistol, so nothing is scaled at the end.
    Gun gun(model, "RifleHQ");
    Forge body;
    body.plate({{-0.070f, 0.056f}, {0.066f, 0.055f}, {0.072f, 0.026f}, {0.160f, 0.024f}, {0.166f, 0.034f}, {0.166f, 0.086f}, {0.156f, 0.094f},
        {-0.062f, 0.094f}, {-0.078f, 0.084f}}, 0.0160f, GREY, 0.0030f);
    // Reaches 0.0172 to the side where the body has 0.0160, so it shows as a dark field. Eject_0
    // is at its middle: y 0.074, z 0.052.
    body.block({-0.0172f, 0.064f, 0.022f}, {-0.010f, 0.084f, 0.082f}, COAL * 0.7f, 0.0008f);                  // port
    body.plate({{0.086f, 0.066f}, {0.100f, 0.064f}, {0.104f, 0.084f}, {0.088f, 0.084f}}, 0.0022f, GREY * 1.2f, 0.0008f, -0.0170f);
    // Again out and back in one outline: between the body's top at 0.094 and the handle's
    // underside at 0.107 there remains a gap of 13 mm.
    body.plate({{-0.050f, 0.093f}, {-0.040f, 0.116f}, {0.070f, 0.116f}, {0.086f, 0.093f}, {0.074f, 0.093f}, {0.062f, 0.107f}, {-0.032f, 0.107f},
        {-0.038f, 0.093f}}, 0.0075f, GREY, 0.0020f);                                                          // to carry it by
    body.plate({{-0.042f, 0.115f}, {-0.022f, 0.115f}, {-0.026f, 0.127f}, {-0.038f, 0.127f}}, 0.0080f, COAL, 0.0014f);
    body.plate({{0.012f, 0.056f}, {0.017f, 0.028f}, {0.024f, 0.024f}, {0.072f, 0.026f}, {0.072f, 0.032f}, {0.027f, 0.030f}, {0.022f, 0.033f},
        {0.018f, 0.056f}}, 0.0046f, GREY, 0.0010f);
    body.plate({{0.030f, 0.056f}, {0.035f, 0.042f}, {0.032f, 0.034f}, {0.036f, 0.033f}, {0.041f, 0.043f}, {0.040f, 0.056f}}, 0.0034f, BRIGHT, 0.0008f);
    // The last pairs go back from 0.620 to 0.606, a bore 14 mm deep. Muzzle_0 has the same height
    // and the same front end, so change them together.
    body.rod({0, 0.045f, 0}, {{0.160f, 0}, {0.160f, 0.0115f}, {0.430f, 0.0105f}, {0.434f, 0.0082f}, {0.556f, 0.0076f}, {0.558f, 0.0112f},
        {0.616f, 0.0112f}, {0.620f, 0.0092f}, {0.620f, 0.0044f}, {0.606f, 0}}, BRIGHT * 0.8f, 20);
    // Each ring begins and ends at the radius of the barrel there, 0.0112, and so needs no end
    // faces. The fourth stops at 0.610, before that stretch ends at 0.616.
    for (int i = 0; i < 4; ++i) body.rod({0, 0.045f, 0}, {{0.566f + i * 0.012f, 0.0112f}, {0.568f + i * 0.012f, 0.0126f}, {0.572f + i * 0.012f, 0.0126f},
        {0.574f + i * 0.012f, 0.0112f}}, GREY, 18);
    // Open at the back, where it meets the front of the body at 0.166; its closed front end lies
    // within the foot of the sight, which spans 0.440 to 0.470.
    body.rod({0, 0.068f, 0}, {{0.166f, 0.0070f}, {0.452f, 0.0070f}, {0.456f, 0}}, BRIGHT * 0.7f, 12);         // gas
    body.plate({{0.440f, 0.036f}, {0.470f, 0.036f}, {0.464f, 0.084f}, {0.457f, 0.126f}, {0.451f, 0.126f}, {0.444f, 0.084f}}, 0.0042f, GREY, 0.0010f);
    gun.part("_gunmetal", "gunmetal", body);

    Forge furniture;
    furniture.plate({{0.166f, 0.012f}, {0.176f, 0.006f}, {0.424f, 0.006f}, {0.434f, 0.014f}, {0.434f, 0.048f}, {0.424f, 0.054f}, {0.166f, 0.056f}},
        0.0255f, WALNUT, 0.0125f);                                                                            // as round as a hand
    // The slots reach 0.0258 to the side against the wood's 0.0255; without these 0.3 mm they
    // would lie in its surface. The last ends at 0.398, well before the wood does at 0.434.
    for (int i = 0; i < 6; ++i) furniture.plate({{0.196f + i * 0.036f, 0.024f}, {0.214f + i * 0.036f, 0.024f}, {0.218f + i * 0.036f, 0.036f},
        {0.200f + i * 0.036f, 0.036f}}, 0.0258f, COAL, 0.0006f);                                              // lets heat out
    furniture.plate({{-0.070f, 0.060f}, {-0.072f, 0.088f}, {-0.130f, 0.084f}, {-0.268f, 0.086f}, {-0.276f, 0.080f}, {-0.276f, -0.020f},
        {-0.268f, -0.026f}, {-0.214f, 0.004f}, {-0.130f, 0.040f}}, 0.0165f, WALNUT, 0.0068f);
    furniture.plate({{-0.036f, 0.058f}, {0.006f, 0.056f}, {0.013f, 0.030f}, {0.006f, -0.040f}, {-0.004f, -0.100f}, {-0.044f, -0.096f},
        {-0.040f, -0.020f}}, 0.0150f, WALNUT * 0.8f, 0.0052f);                                                // longer than the fist round it
    gun.part("_Wood", "Wood", furniture);
    Forge butt;
    // Overlaps the stock by 1 mm, from -0.276 to -0.275, so that no gap opens between wood and
    // rubber.
    butt.block({-0.0160f, -0.024f, -0.283f}, {0.0160f, 0.084f, -0.275f}, GUM, 0.0025f);
    gun.part("_Butt", "Rubber", butt);
    Forge magazine;
    // The top, at 0.034, sits some 8 mm inside the body, whose underside is near 0.026 there.
    magazine.plate({{0.078f, 0.034f}, {0.130f, 0.034f}, {0.138f, -0.016f}, {0.156f, -0.072f}, {0.166f, -0.094f}, {0.122f, -0.112f}, {0.106f, -0.070f},
        {0.088f, -0.020f}}, 0.0114f, GREY * 1.2f, 0.0028f);
    for (int i = 0; i < 3; ++i) magazine.plate({{0.098f + i * 0.010f, 0.020f}, {0.101f + i * 0.010f, 0.020f}, {0.128f + i * 0.010f, -0.080f},
        {0.125f + i * 0.010f, -0.082f}}, 0.0121f, GREY * 0.8f, 0.0004f);
    gun.part("_Mag", "gunmetal", magazine);
    // The points repeat measures of the parts above and do not follow them: whoever moves a part
    // has to move its point too.
    gun.point("Muzzle_0", {0, 0.045f, 0.620f});
    gun.point("Eject_0", {-0.017f, 0.074f, 0.052f}, TO_THE_RIGHT);
    gun.point("Sight_0", {0, 0.124f, -0.030f});
    gun.point("Stock_Butt_0", {0, 0.037f, -0.276f});
    gun.point("Mag_0", {0, -0.010f, 0.104f});
    gun.point("Fore_L_0", {0, 0.028f, 0.385f});
}

// The origin lies in the handle, 72 mm from the knob's end. The tip is at 0.750, so the bat is 822
// mm long, and 66 mm thick at its widest.
void bat(gltf::Model& model) {
    Gun thing(model, "BatHQ");
    constexpr Color ASH{0.93f, 0.72f, 0.46f, 1}, BAND{0.62f, 0.10f, 0.16f, 1}, TAPE{0.94f, 0.91f, 0.84f, 1};
    Forge wood;
    wood.rod({0, 0, 0}, {{-0.072f, 0}, {-0.0715f, 0.0120f}, {-0.069f, 0.0195f}, {-0.064f, 0.0232f}, {-0.058f, 0.0225f}, {-0.051f, 0.0165f},
        {-0.040f, 0.0142f}, {0.150f, 0.0142f}, {0.230f, 0.0160f}, {0.300f, 0.0190f}, {0.370f, 0.0235f}, {0.440f, 0.0280f}}, ASH, 24);
    // Each piece starts at the very z and radius where the one before ended, so the colour changes
    // without a step. Only the two outer ends of the bat close to radius 0.
    wood.rod({0, 0, 0}, {{0.440f, 0.0280f}, {0.448f, 0.0284f}}, BAND, 24).rod({0, 0, 0}, {{0.448f, 0.0284f}, {0.510f, 0.0312f}}, ASH * 0.94f, 24);
    wood.rod({0, 0, 0}, {{0.510f, 0.0312f}, {0.518f, 0.0315f}}, BAND, 24).rod({0, 0, 0}, {{0.518f, 0.0315f}, {0.600f, 0.0330f}, {0.690f, 0.0332f},
        {0.722f, 0.0312f}, {0.740f, 0.0245f}, {0.748f, 0.0140f}, {0.750f, 0}}, ASH, 24);
    thing.part("_Ash", "Wood", wood);
    Forge tape;
    // A turn is 13.5 mm long and the next starts after 13 mm, so they overlap by half a millimetre
    // and no wood shows between. The fifteenth ends at 0.1535.
    for (int i = 0; i < 15; ++i) tape.rod({0, 0, 0}, {{-0.042f + i * 0.0130f, 0.0143f}, {-0.039f + i * 0.0130f, 0.0153f},
        {-0.0285f + i * 0.0130f, 0.0146f}}, TAPE, 16);
    thing.part("_Tape", "Thing", tape);
}

void grenade(gltf::Model& model) {
    Gun thing(model, "GrenadeHQ");
    constexpr Color OLIVE{0.42f, 0.50f, 0.28f, 1};
    Forge body;
    for (int ring = 0; ring < 6; ++ring) {                                                                    // cast in squares
        // The radius at the share k of the length: 0.0340 in the middle, about 0.0132 at both
        // ends, where the root is taken of 0.15. The floor of 0.06 is not reached with 3.4; it
        // would keep the root from a negative number if that factor grew beyond 4.
        const auto wide = [](float k) { return 0.0340f * std::sqrt(std::max(0.06f, 1 - (k - 0.5f) * (k - 0.5f) * 3.4f)); };
        const float from = -0.046f + ring * 0.0150f, a = wide(ring / 6.0f), b = wide((ring + 1) / 6.0f);
        // Both edges of a ring drop to nine tenths of the radius, and b of one ring is a of the
        // next, so neighbours meet evenly in a groove 4.4 mm wide.
        body.rod({0, 0, 0}, {{from, 0}, {from, a * 0.90f}, {from + 0.0022f, a}, {from + 0.0128f, b}, {from + 0.0150f, b * 0.90f}, {from + 0.0150f, 0}}, OLIVE, 16);
    }
    // Eight dark lines along the body, 45 degrees apart and starting at 22.5, which cross the
    // grooves and complete the squares.
    for (int i = 0; i < 8; ++i) {
        const float turn = (i + 0.5f) * PI / 4;
        body.tube({0.0330f * std::cos(turn), 0.0330f * std::sin(turn), -0.020f}, {0.0330f * std::cos(turn), 0.0330f * std::sin(turn), 0.022f},
            0.0016f, OLIVE * 0.45f, 5);
    }
    thing.part("_Body", "Thing", body);
    Forge head;
    // Starts at 0.040, inside the body that ends at 0.044, so the two join without a gap.
    head.rod({0, 0, 0}, {{0.040f, 0}, {0.040f, 0.0170f}, {0.048f, 0.0165f}, {0.050f, 0.0125f}, {0.070f, 0.0120f}, {0.074f, 0.0095f}, {0.076f, 0}}, BRIGHT, 16);
    // The outline runs back over the body and returns just beneath itself, a strip about 3 mm
    // thick whose underside at 0.0392 clears the body's widest radius of 0.0340.
    head.plate({{0.074f, 0.0100f}, {0.076f, 0.0220f}, {0.060f, 0.0300f}, {0.000f, 0.0420f}, {-0.030f, 0.0400f}, {-0.030f, 0.0375f}, {0.000f, 0.0392f},
        {0.058f, 0.0272f}, {0.066f, 0.0200f}, {0.066f, 0.0100f}}, 0.0062f, BRIGHT * 0.9f, 0.0006f);          // lever
    // Twelve straight pieces of 30 degrees each; at(12) is a full turn and falls on at(0), which
    // closes the ring.
    for (int i = 0; i < 12; ++i) {                                                                            // ring
        const auto at = [](int k) { return Vec3{-0.0230f + 0.0110f * std::cos(k * PI / 6), 0.0020f + 0.0110f * std::sin(k * PI / 6), 0.062f}; };
        head.tube(at(i), at(i + 1), 0.0011f, SHELL, 5);
    }
    thing.part("_Head", "gunmetal", head);
}

}  // namespace

void fine_recipes(OrderBook& book) {
    constexpr struct { const char* name; void (*make)(gltf::Model&); const char* item; } ITEMS[] = {
        {"pistol", pistol, "PistolHQ"}, {"rifle", rifle, "RifleHQ"}, {"bat", bat, "BatHQ"}, {"grenade", grenade, "GrenadeHQ"}};
    // All four are entered from this file, so it is the source of each: a change to one shape
    // gives all four a new key. The item is copied into the recipe, which runs after this function
    // has returned.
    for (const auto& item : ITEMS)
        book.add({std::string("things/fine_") + item.name, {}, [item](Shelf& shelf) {
            gltf::Model model = made(item.make);
            // The pistol's model is no longer at the size it was written in, so the check is given
            // the inverse scale, about 0.804, and the shift.
            if (item.make == pistol) check_thing(model, item.item, 1 / LARGER, HIGHER);
            else check_thing(model, item.item);
            // Comes after made, so the coarser forms are drawn from the final points, and before
            // bytes, so that they get into the file.
            add_far_forms(model);
            shelf.put(std::string("assets/models/hq_weapons/wpn_") + item.name + "_hq_lod0.glb", model.bytes());
        }});
}
