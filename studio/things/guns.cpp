/*
 * Models guns out of Forge shapes, given in metres as {z, y} outlines, and puts three model files
 * on the shelf. A builder makes a Gun, which adds the node; its parts become meshes named after
 * the gun, and its hold points become child nodes that check_grasp measures. materials runs before
 * the builders and sets up the materials that their parts name. guns, late_guns and hand_things
 * assemble one model each, and gun_recipes has them built, checked and stored. Positive x is the
 * gun's left, so ports and shells lie at negative x.
 */
#include "studio/crafts.h"
#include "studio/studio.h"
#include "studio/things/gun.h"
#include "studio/things/things.h"

// Guns, each with its bore along +z and its grip at the origin. Butts and fore-ends lie where the shooters' hands and
// shoulders look for them.

namespace {

constexpr Color LENS{0.20f, 0.34f, 0.46f, 1};

// Dark lines across both sides: pressed grooves in steel, checkering on a grip. `from`, `to`: the first line, {z, y}; `step` to the next.
void grooves(Forge& forge, Vec2 from, Vec2 to, Vec2 step, int count, float half, Color color, float thick = 0.0016f) {
    // Square to the line and half its thickness long. For a level line from z -0.130 to 0.010 with
    // thick 0.0026, across is {0, 0.0013}, so the plate reaches 1.3 mm above and below it. from
    // and to must differ, or the line has no direction.
    const Vec2 across = unit(Vec2{from.y - to.y, to.x - from.x}) * (thick / 2);
    for (int i = 0; i < count; ++i) {
        const Vec2 a = from + step * float(i), b = to + step * float(i);
        // A groove is a thin bar laid through the whole part, not a cut. half has to be slightly
        // more than that of the part it marks, 0.0193 on a body of 0.0190 for instance, or the bar
        // stays buried.
        forge.plate({a - across, b - across, b + across, a + across}, half, color, 0.0003f);
    }
}

// One tube right across the gun, seen as a round head on both sides. half has to exceed the half
// thickness of the part it goes through.
void pin(Forge& forge, float z, float y, float half, float radius = 0.0032f) { forge.tube({-half, y, z}, {half, y, z}, radius, STEEL, 10); }

// Builds both TB_Pistol and the Pistol of hand_things, which differ in name alone. Slide, frame,
// grip panels and magazine become meshes of their own.
void pistol(gltf::Model& model, const std::string& name) {
    Gun gun(model, name);
    Forge slide;
    slide.plate({{-0.062f, 0.022f}, {0.123f, 0.022f}, {0.125f, 0.027f}, {0.125f, 0.046f}, {0.120f, 0.052f}, {-0.058f, 0.052f},
        {-0.064f, 0.046f}}, 0.0125f, STEEL, 0.0022f);
    // Six ribs, 2 mm wide and 4.5 mm apart, the last from z -0.0335 to -0.0315. They stand 1 mm
    // out of the slide, whose half is 0.0125.
    for (int i = 0; i < 6; ++i) slide.block({-0.0135f, 0.026f, -0.056f + i * 0.0045f},
        {0.0135f, 0.049f, -0.0540f + i * 0.0045f}, STEEL * 0.75f, 0.0004f);
    // A dark block in place of a hole. It has to stand out to be seen: 0.7 mm on the right side
    // and 0.5 mm over the top.
    slide.block({-0.0132f, 0.036f, 0.020f}, {-0.004f, 0.0525f, 0.052f}, DARK * 0.6f, 0.0006f);    // port
    // Closed at both ends, as it starts and ends at radius 0. Its front at z 0.1262 is the
    // pistol's foremost point and the hammer's -0.071 the rearmost, which makes 0.197, inside what
    // check_grasp accepts for TB_Pistol.
    slide.rod({0, 0.035f, 0}, {{0.1235f, 0.0f}, {0.1235f, 0.0048f}, {0.1262f, 0.0072f}, {0.1262f, 0.0f}}, BLACK, 14);
    slide.block({-0.0045f, 0.052f, -0.058f}, {0.0045f, 0.0575f, -0.050f}, BLACK, 0.0008f).block({-0.0018f, 0.052f, 0.108f},
        {0.0018f, 0.0575f, 0.116f}, BLACK, 0.0006f);
    slide.plate({{-0.066f, 0.030f}, {-0.060f, 0.030f}, {-0.062f, 0.050f}, {-0.071f, 0.050f}}, 0.004f, DARK);    // hammer
    gun.part("_TopBody", "TopBody", slide);

    Forge frame;
    frame.plate({{-0.056f, 0.006f}, {-0.010f, 0.004f}, {0.050f, 0.008f}, {0.112f, 0.010f}, {0.114f, 0.022f},
        {-0.062f, 0.022f}, {-0.066f, 0.014f}}, 0.0115f, DARK, 0.0018f);
    // The guard is a single outline, down and up along the outside and back along the inside,
    // because plate takes no holes. It is open at the top, where the frame closes it. The guards
    // of the other guns are drawn the same way.
    frame.plate({{0.006f, 0.006f}, {0.012f, -0.021f}, {0.042f, -0.022f}, {0.050f, 0.008f}, {0.045f, 0.008f},
        {0.038f, -0.017f}, {0.016f, -0.016f}, {0.011f, 0.006f}}, 0.0050f, DARK, 0.0010f);
    frame.plate({{0.020f, 0.006f}, {0.024f, -0.006f}, {0.021f, -0.013f}, {0.025f, -0.013f}, {0.029f, -0.004f},
        {0.028f, 0.006f}}, 0.0035f, STEEL, 0.0008f);
    // The bottom edge, at y -0.095 from z -0.054 to -0.016, passes through the spot where SOLID
    // looks for the end of the grip.
    frame.plate({{-0.050f, 0.012f}, {-0.002f, 0.010f}, {0.002f, -0.020f}, {-0.010f, -0.090f}, {-0.016f, -0.095f},
        {-0.054f, -0.095f}, {-0.052f, -0.050f}, {-0.046f, -0.012f}}, 0.0125f, DARK, 0.0030f);
    gun.part("_steel_Body", "steel_Body", frame);
    Forge grips;
    // Each panel reaches from 0.0119 to 0.0155 off the middle: 0.6 mm sunk into the grip's 0.0125,
    // so no gap opens, and 3 mm out of it.
    for (const float side : {-1.0f, 1.0f})
        grips.plate({{-0.042f, -0.004f}, {-0.008f, -0.004f}, {-0.005f, -0.022f}, {-0.015f, -0.086f}, {-0.049f, -0.086f},
            {-0.047f, -0.045f}}, 0.0018f, RUBBER, 0.0012f, side * 0.0137f);
    gun.part("_Thing", "Thing", grips);
    Forge magazine;
    // The body is 3 mm thinner than the grip on either side and hides in it; what shows is the
    // part below y -0.095, chiefly the floor plate.
    magazine.block({-0.0095f, -0.099f, -0.052f}, {0.0095f, -0.020f, -0.018f},
        STEEL * 0.8f).block({-0.0115f, -0.1015f, -0.056f}, {0.0115f, -0.095f, -0.013f}, DARK, 0.0015f);
    gun.part("_Mag", "gunmetal", magazine);
    // The muzzle's height of 0.035 and the sight's of 0.055 are also rows in HEIGHTS, with 2 mm of
    // play. A change here needs the same change there.
    gun.point("Muzzle_0", {0, 0.035f, 0.126f});
    gun.point("Eject_0", {-0.012f, 0.046f, 0.036f}, TO_THE_RIGHT);
    gun.point("Sight_0", {0, 0.055f, -0.054f});
    gun.point("Mag_0", {0, -0.060f, -0.034f});
}

void rifle(gltf::Model& model) {
    Gun gun(model, "TB_Rifle");
    Forge body;
    body.plate({{-0.095f, 0.058f}, {0.050f, 0.052f}, {0.140f, 0.060f}, {0.150f, 0.078f}, {0.150f, 0.112f}, {0.142f, 0.120f},
        {-0.085f, 0.120f}, {-0.100f, 0.108f}}, 0.0165f, DARK, 0.0025f);
    // Stands 1 mm out of the body's 0.0165 on the right and ends inside it, so the left side stays
    // plain.
    body.block({-0.0175f, 0.088f, 0.020f}, {-0.010f, 0.108f, 0.078f}, BLACK, 0.0008f);                                       // port
    body.plate({{-0.060f, 0.120f}, {0.110f, 0.120f}, {0.100f, 0.128f}, {-0.050f, 0.128f}}, 0.007f, BLACK, 0.0012f);
    body.plate({{-0.052f, 0.126f}, {-0.030f, 0.126f}, {-0.033f, 0.141f}, {-0.049f, 0.141f}}, 0.009f, BLACK, 0.0015f);        // rear sight
    body.plate({{0.012f, 0.054f}, {0.018f, 0.026f}, {0.060f, 0.025f}, {0.070f, 0.055f}, {0.065f, 0.055f}, {0.056f, 0.030f},
        {0.022f, 0.031f}, {0.017f, 0.054f}}, 0.005f, DARK, 0.0010f);
    body.plate({{0.030f, 0.054f}, {0.035f, 0.040f}, {0.032f, 0.033f}, {0.037f, 0.033f}, {0.041f, 0.043f}, {0.040f, 0.054f}},
        0.0035f, STEEL, 0.0008f);
    // Past the front face at z 0.570 the rings step back to 0.560 at radius 0. That makes a hollow
    // 10 mm deep, which passes for the bore.
    body.rod({0, 0.100f, 0}, {{0.150f, 0}, {0.150f, 0.0105f}, {0.372f, 0.0105f}, {0.376f, 0.0085f}, {0.520f, 0.0078f},
        {0.522f, 0.0108f}, {0.566f, 0.0108f}, {0.570f, 0.0090f}, {0.570f, 0.0045f}, {0.560f, 0}}, STEEL, 16);
    body.plate({{0.452f, 0.104f}, {0.476f, 0.104f}, {0.470f, 0.140f}, {0.462f, 0.140f}}, 0.0035f, BLACK, 0.0008f);            // front sight
    body.rod({0, 0.121f, 0}, {{0.150f, 0.0055f}, {0.395f, 0.0055f}, {0.398f, 0}}, STEEL, 10);                                 // gas tube
    gun.part("_gunmetal", "gunmetal", body);

    Forge furniture;
    // A bevel of 0.0125 on a half of 0.0255 leaves the rim 13 mm to either side of the middle;
    // from there the wood slopes in, so it looks rounded.
    furniture.plate({{0.150f, 0.068f}, {0.158f, 0.062f}, {0.345f, 0.062f}, {0.352f, 0.070f}, {0.352f, 0.104f}, {0.345f, 0.110f},
        {0.150f, 0.112f}}, 0.0255f, WOOD, 0.0125f);
    // The back edge at z -0.276 runs from y -0.030 to 0.090. Both the butt spot in SOLID and
    // Stock_Butt_0 lie on it, at y 0.037.
    furniture.plate({{-0.095f, 0.062f}, {-0.090f, 0.112f}, {-0.150f, 0.108f}, {-0.270f, 0.096f}, {-0.276f, 0.090f},
        {-0.276f, -0.030f}, {-0.268f, -0.036f}, {-0.200f, 0.012f}, {-0.140f, 0.046f}}, 0.0170f, WOOD, 0.0065f);
    furniture.plate({{-0.036f, 0.056f}, {0.006f, 0.054f}, {0.010f, 0.030f}, {-0.002f, -0.040f}, {-0.010f, -0.064f},
        {-0.044f, -0.062f}, {-0.040f, -0.020f}}, 0.0145f, WOOD * 0.8f, 0.0050f);
    gun.part("_Wood", "Wood", furniture);
    Forge butt;
    // Overlaps the stock by 1 mm and adds 6 mm behind it, while Stock_Butt_0 stays at the end of
    // the wood.
    butt.block({-0.0165f, -0.032f, -0.282f}, {0.0165f, 0.093f, -0.275f}, RUBBER, 0.002f);
    gun.part("_Butt", "Rubber", butt);
    Forge magazine;
    // The curve comes from the outline alone: the front edge wanders from z 0.128 at the top to
    // 0.168 at the bottom.
    magazine.plate({{0.078f, 0.062f}, {0.128f, 0.062f}, {0.136f, 0.010f}, {0.156f, -0.050f}, {0.168f, -0.074f},
        {0.122f, -0.094f}, {0.104f, -0.046f}, {0.088f, 0.004f}}, 0.0115f, DARK * 1.2f, 0.0025f);
    gun.part("_Mag", "gunmetal", magazine);
    // The axis and the front end of the barrel rod, written out a second time, so the two have to
    // be changed together.
    gun.point("Muzzle_0", {0, 0.100f, 0.570f});
    gun.point("Eject_0", {-0.017f, 0.100f, 0.050f}, TO_THE_RIGHT);
    // Just below the tops of the rear and front sights, at 0.141 and 0.140. HEIGHTS holds it to
    // 0.135.
    gun.point("Sight_0", {0, 0.135f, -0.040f});
    gun.point("Stock_Butt_0", {0, 0.037f, -0.276f});
    gun.point("Mag_0", {0, 0.020f, 0.105f});
    gun.point("Fore_L_0", {0.007f, 0.084f, 0.250f});
}

// Made level, then turned: on this one the barrel rises above the line of the hands.
void submachine_gun(gltf::Model& model, const std::string& name) {
    // check_grasp holds the muzzles of TB_SMG and SMG to this same angle.
    constexpr float RISES = 13.391647f * PI / 180;
    // A negative turn about x lifts what points forward: {0, 0, 1} becomes about {0, 0.232,
    // 0.973}.
    const Quat rise = turn_about({1, 0, 0}, -RISES);
    Gun gun(model, name);
    // forge comes by value, so the turn is done on a copy and the caller's shapes stay level. All
    // outlines in this function are therefore level ones, and the numbers in SOLID are turned
    // ones.
    const auto part = [&](const char* suffix, const char* material, Forge forge) {
        forge.turn(rise);
        gun.part(suffix, material, forge);
    };
    Forge body;
    body.plate({{-0.150f, 0.030f}, {0.190f, 0.030f}, {0.200f, 0.042f}, {0.200f, 0.072f}, {0.190f, 0.080f}, {-0.140f, 0.080f},
        {-0.155f, 0.066f}}, 0.0190f, DARK, 0.006f);
    body.rod({0, 0.056f, 0}, {{0.200f, 0.0165f}, {0.292f, 0.0165f}, {0.296f, 0.0100f}, {0.306f, 0.0095f}, {0.308f, 0.0125f},
        {0.325f, 0.0125f}, {0.328f, 0.006f}, {0.320f, 0}}, STEEL, 16);
    // Five dark hexagons, 17 mm apart. The last ends at z 0.286, still on the jacket, which goes
    // to 0.292; they stand 0.2 mm out of its radius of 0.0165.
    for (int i = 0; i < 5; ++i)    // the jacket lets heat out
        body.plate({{0.208f + i * 0.017f, 0.051f}, {0.216f + i * 0.017f, 0.051f}, {0.218f + i * 0.017f, 0.056f}, {0.216f + i * 0.017f, 0.061f},
            {0.208f + i * 0.017f, 0.061f}, {0.206f + i * 0.017f, 0.056f}}, 0.0167f, BLACK * 0.6f, 0.0006f);
    grooves(body, {-0.130f, 0.044f}, {0.010f, 0.044f}, {0, 0.0085f}, 3, 0.0193f, BLACK, 0.0026f);
    // At positive x and so on the left, across from the port.
    body.tube({0.018f, 0.066f, 0.118f}, {0.034f, 0.066f, 0.118f}, 0.0042f, STEEL, 10);    // to load it by
    pin(body, -0.010f, 0.036f, 0.0198f), pin(body, 0.064f, 0.036f, 0.0198f), pin(body, -0.140f, 0.056f, 0.0198f, 0.0040f);
    body.block({-0.0200f, 0.048f, 0.030f}, {-0.010f, 0.068f, 0.085f}, BLACK, 0.0008f);
    body.plate({{-0.110f, 0.078f}, {-0.085f, 0.078f}, {-0.088f, 0.096f}, {-0.107f, 0.096f}}, 0.007f,
        BLACK).plate({{0.170f, 0.078f}, {0.188f, 0.078f}, {0.184f, 0.096f}, {0.174f, 0.096f}}, 0.005f, BLACK);
    body.plate({{0.008f, 0.032f}, {0.014f, 0.002f}, {0.052f, 0.001f}, {0.060f, 0.032f}, {0.055f, 0.032f}, {0.048f, 0.006f},
        {0.018f, 0.007f}, {0.013f, 0.032f}}, 0.005f, DARK, 0.0010f);
    body.plate({{0.026f, 0.032f}, {0.030f, 0.018f}, {0.027f, 0.011f}, {0.032f, 0.011f}, {0.036f, 0.021f}, {0.035f, 0.032f}},
        0.0035f, STEEL, 0.0008f);
    // The wires begin just inside the body and end at z -0.352, inside the butt plate that
    // follows, so neither end shows.
    for (const float x : {-0.013f, 0.013f}) body.tube({x, 0.062f, -0.150f}, {x, 0.040f, -0.352f}, 0.0042f, STEEL);    // wire stock
    // To find the butt spot of SOLID, turn a point of the back edge: y 0.0115, z -0.3625 gives y
    // 0.0115 * 0.973 - 0.3625 * 0.232 = -0.073 and z -0.3625 * 0.973 - 0.0115 * 0.232 = -0.355.
    body.plate({{-0.3625f, -0.048f}, {-0.350f, -0.048f}, {-0.348f, 0.062f}, {-0.3625f, 0.066f}}, 0.0180f, DARK, 0.004f);
    part("_gunmetal", "gunmetal", body);
    Forge grips;
    grips.plate({{-0.044f, 0.034f}, {0.000f, 0.034f}, {0.004f, 0.008f}, {-0.006f, -0.056f}, {-0.012f, -0.072f},
        {-0.046f, -0.070f}, {-0.044f, -0.030f}}, 0.0145f, RUBBER, 0.0045f);
    grips.plate({{0.112f, 0.032f}, {0.148f, 0.032f}, {0.146f, -0.010f}, {0.143f, -0.066f}, {0.116f, -0.066f},
        {0.114f, -0.010f}}, 0.0135f, RUBBER, 0.0050f);    // for the left hand
    // The lines go down 7.2 mm and back 0.8 mm at a step, so they follow the slant of the grip.
    grooves(grips, {-0.036f, -0.006f}, {-0.004f, -0.010f}, {-0.0008f, -0.0072f}, 8, 0.0148f, BLACK * 0.8f);
    grooves(grips, {0.118f, 0.016f}, {0.142f, 0.016f}, {0, -0.0072f}, 10, 0.0138f, BLACK * 0.8f);
    part("_Rubber", "Rubber", grips);
    Forge magazine;
    magazine.plate({{0.070f, 0.034f}, {0.102f, 0.034f}, {0.104f, -0.080f}, {0.110f, -0.130f}, {0.080f, -0.134f},
        {0.074f, -0.080f}}, 0.0100f, STEEL * 0.7f, 0.002f);
    grooves(magazine, {0.082f, 0.020f}, {0.086f, -0.090f}, {0.010f, 0}, 2, 0.0103f, DARK, 0.0022f);
    part("_Mag", "gunmetal", magazine);
    // Gun::point takes a place as it is, so points need the turn that the lambda above gives to
    // shapes. The muzzle comes to about y 0.130, z 0.306, and has rise as its rotation too, so
    // that it looks along the barrel.
    gun.point("Muzzle_0", rise * Vec3{0, 0.056f, 0.328f}, rise);
    // The right-hand factor acts first: the node's x is sent to the gun's right, then tilted along
    // with the gun.
    gun.point("Eject_0", rise * Vec3{-0.020f, 0.058f, 0.058f}, rise * TO_THE_RIGHT);
    gun.point("Sight_0", rise * Vec3{0, 0.094f, -0.098f});
    gun.point("Mag_0", rise * Vec3{0, -0.020f, 0.087f});
}

void shotgun(gltf::Model& model) {
    Gun gun(model, "TB_Shotgun");
    Forge body;
    body.plate({{-0.080f, 0.030f}, {0.090f, 0.034f}, {0.150f, 0.044f}, {0.154f, 0.060f}, {0.154f, 0.090f}, {0.140f, 0.098f},
        {-0.050f, 0.098f}, {-0.085f, 0.080f}}, 0.0175f, DARK, 0.006f);
    body.block({-0.0185f, 0.058f, 0.020f}, {-0.010f, 0.078f, 0.090f}, BLACK, 0.0008f);
    // From the front at z 0.594 the last rings narrow backwards to 0.560, which forms the bore.
    body.rod({0, 0.084f, 0}, {{0.150f, 0.0115f}, {0.590f, 0.0108f}, {0.594f, 0.0090f}, {0.585f, 0.0082f}, {0.560f, 0}}, STEEL, 16);
    body.rod({0, 0.052f, 0}, {{0.150f, 0.0110f}, {0.510f, 0.0110f}, {0.514f, 0.0135f}, {0.532f, 0.0120f}, {0.535f, 0}},
        STEEL * 0.9f, 14);    // magazine tube
    body.rod({0, 0.0985f, 0}, {{0.574f, 0}, {0.574f, 0.0028f}, {0.582f, 0.0028f}, {0.582f, 0}}, BRASS, 8);
    // The underside at y 0.093 is sunk into the barrel, whose top is near 0.095, and the rib ends
    // at z 0.574, where the brass bead begins.
    body.block({-0.0035f, 0.0930f, 0.150f}, {0.0035f, 0.0965f, 0.574f}, DARK, 0.0006f);                    // rib to aim along
    body.block({-0.0075f, 0.046f, 0.496f}, {0.0075f, 0.090f, 0.506f}, DARK, 0.0012f);                       // holds barrel and tube together
    // The axis is moved to x -0.0105 so that the head, 0.0085 in radius, comes to -0.019 and
    // breaks through the port's face at -0.0185.
    body.rod({-0.0105f, 0.068f, 0}, {{0.026f, 0}, {0.026f, 0.0085f}, {0.034f, 0.0085f}, {0.036f, 0.0078f}, {0.084f, 0.0078f}, {0.084f, 0}},
        Color{0.62f, 0.16f, 0.14f, 1}, 12);                                                                  // a shell in the port
    body.plate({{0.030f, 0.0315f}, {0.086f, 0.0335f}, {0.086f, 0.0305f}, {0.030f, 0.0285f}}, 0.0105f, BLACK * 0.6f, 0.0006f);
    pin(body, 0.012f, 0.044f, 0.0180f), pin(body, 0.070f, 0.046f, 0.0180f);
    // For a single line the step is multiplied by 0, so zero will do.
    grooves(body, {-0.050f, 0.086f}, {0.000f, 0.090f}, {0, 0}, 1, 0.0178f, BLACK, 0.0020f);
    body.plate({{0.010f, 0.032f}, {0.016f, 0.004f}, {0.054f, 0.003f}, {0.064f, 0.034f}, {0.059f, 0.034f}, {0.050f, 0.008f},
        {0.020f, 0.009f}, {0.015f, 0.032f}}, 0.006f, DARK, 0.0012f);
    body.plate({{0.028f, 0.032f}, {0.032f, 0.018f}, {0.029f, 0.012f}, {0.034f, 0.012f}, {0.038f, 0.022f}, {0.037f, 0.032f}},
        0.0035f, STEEL, 0.0008f);
    gun.part("_gunmetal", "gunmetal", body);
    Forge wood;
    // Grip and stock in one outline. Its back edge at z -0.318, from y -0.080 to 0.038, holds the
    // butt spot of SOLID at y -0.020.
    wood.plate({{-0.078f, 0.078f}, {-0.074f, 0.034f}, {-0.020f, 0.028f}, {-0.010f, 0.002f}, {-0.020f, -0.060f},
        {-0.050f, -0.068f}, {-0.070f, -0.026f}, {-0.120f, -0.030f}, {-0.240f, -0.072f}, {-0.310f, -0.086f},
            {-0.318f, -0.080f}, {-0.318f, 0.038f}, {-0.308f, 0.044f}, {-0.180f, 0.056f}}, 0.0165f, WOOD, 0.0070f);
    // SOLID looks for the pump at z 0.350, halfway along and close to the axis, so the nearest
    // wood is about 24 mm away where 26 are allowed. A thicker pump needs more room in that table.
    wood.rod({0, 0.046f, 0}, {{0.262f, 0.0160f}, {0.266f, 0.0240f}, {0.434f, 0.0240f}, {0.438f, 0.0160f}}, WOOD, 14);    // pump
    // Eight ridges, 1.6 mm high and 18 mm apart; the last ends at z 0.419, before the pump narrows
    // at 0.434. They start and end at the pump's own radius, so their sides are closed.
    for (int i = 0; i < 8; ++i) wood.rod({0, 0.046f, 0}, {{0.282f + i * 0.018f, 0.0240f}, {0.285f + i * 0.018f, 0.0256f},
        {0.290f + i * 0.018f, 0.0256f}, {0.293f + i * 0.018f, 0.0240f}}, WOOD * 0.85f, 14);
    grooves(wood, {-0.046f, 0.000f}, {-0.024f, -0.004f}, {-0.0012f, -0.0062f}, 8, 0.0168f, WOOD * 0.55f, 0.0013f);
    wood.tube({0, -0.070f, -0.262f}, {0, -0.088f, -0.262f}, 0.0030f, STEEL, 8);
    gun.part("_Wood", "Wood", wood);
    Forge butt;
    butt.block({-0.0160f, -0.086f, -0.326f}, {0.0160f, 0.044f, -0.317f}, RUBBER, 0.003f);
    gun.part("_Butt", "Rubber", butt);
    // HEIGHTS has no row for this gun, so check_grasp tests the direction of its muzzle but not
    // the height.
    gun.point("Muzzle_0", {0, 0.084f, 0.594f});
    gun.point("Eject_0", {-0.019f, 0.070f, 0.055f}, TO_THE_RIGHT);
    gun.point("Sight_0", {0, 0.101f, 0.000f});
}

void machine_pistol(gltf::Model& model) {
    Gun gun(model, "ZG_Uzi");
    Forge body;
    body.block({-0.0185f, 0.044f, -0.110f}, {0.0185f, 0.092f, 0.150f}, DARK, 0.0035f);
    // Wider than the body, 0.0250 against 0.0185, so it wraps the front on both sides.
    body.plate({{0.052f, 0.042f}, {0.146f, 0.042f}, {0.150f, 0.050f}, {0.150f, 0.076f}, {0.144f, 0.082f}, {0.052f, 0.082f}}, 0.0250f, RUBBER, 0.0085f);
    body.rod({0, 0.068f, 0}, {{0.150f, 0.0135f}, {0.168f, 0.0135f}, {0.170f, 0.0080f}, {0.205f, 0.0080f}, {0.205f, 0.0045f},
        {0.196f, 0}}, STEEL, 14);
    body.block({-0.0195f, 0.060f, 0.000f}, {-0.012f, 0.082f, 0.046f}, BLACK, 0.0008f).block({-0.006f, 0.092f, 0.030f},
        {0.006f, 0.102f, 0.046f}, STEEL, 0.0015f);
    body.plate({{-0.100f, 0.091f}, {-0.078f, 0.091f}, {-0.080f, 0.108f}, {-0.098f, 0.108f}}, 0.008f,
        BLACK).plate({{0.124f, 0.091f}, {0.142f, 0.091f}, {0.139f, 0.108f}, {0.128f, 0.108f}}, 0.006f, BLACK);
    body.plate({{0.006f, 0.046f}, {0.012f, 0.014f}, {0.046f, 0.013f}, {0.054f, 0.046f}, {0.049f, 0.046f}, {0.042f, 0.018f},
        {0.016f, 0.019f}, {0.011f, 0.046f}}, 0.005f, DARK, 0.0010f);
    body.plate({{0.022f, 0.046f}, {0.026f, 0.032f}, {0.023f, 0.024f}, {0.028f, 0.024f}, {0.032f, 0.035f}, {0.031f, 0.046f}},
        0.0035f, STEEL, 0.0008f);
    // The wires end at z -0.286, inside the next plate, whose back at -0.291 is where SOLID looks
    // for the butt.
    for (const float x : {-0.014f, 0.014f}) body.tube({x, 0.064f, -0.110f}, {x, 0.056f, -0.286f}, 0.0040f, STEEL);
    body.plate({{-0.2910f, -0.014f}, {-0.2810f, -0.014f}, {-0.2800f, 0.074f}, {-0.2910f, 0.076f}}, 0.0185f, DARK, 0.003f);
    grooves(body, {-0.098f, 0.054f}, {-0.006f, 0.054f}, {0, 0.0120f}, 3, 0.0190f, BLACK, 0.0034f);
    // from and to share their z, so these lines stand upright and step forward, 4.5 mm at a time,
    // along the thick ring at the root of the barrel.
    grooves(body, {0.153f, 0.055f}, {0.153f, 0.081f}, {0.0045f, 0}, 4, 0.0060f, BLACK, 0.0016f);
    pin(body, 0.000f, 0.050f, 0.0192f), pin(body, 0.046f, 0.050f, 0.0252f);
    body.tube({0.018f, 0.056f, -0.014f}, {0.024f, 0.056f, -0.014f}, 0.0050f, STEEL, 10);
    gun.part("_gunmetal", "gunmetal", body);
    Forge grip;
    grip.plate({{-0.040f, 0.046f}, {0.004f, 0.046f}, {0.003f, 0.020f}, {-0.004f, -0.066f}, {-0.044f, -0.066f},
        {-0.043f, 0.010f}}, 0.0155f, RUBBER, 0.0040f);
    grooves(grip, {-0.037f, 0.010f}, {-0.004f, 0.010f}, {-0.0003f, -0.0070f}, 10, 0.0158f, BLACK * 0.8f);
    grip.plate({{-0.046f, 0.036f}, {-0.040f, 0.036f}, {-0.040f, -0.010f}, {-0.046f, -0.004f}}, 0.0060f, STEEL, 0.0012f);    // let go, it locks
    gun.part("_Rubber", "Rubber", grip);
    Forge magazine;
    // The top at y -0.060 sits 6 mm inside the grip, whose foot is at -0.066; the other 84 mm hang
    // out below.
    magazine.block({-0.0110f, -0.150f, -0.036f}, {0.0110f, -0.060f, -0.010f}, STEEL * 0.75f, 0.0015f);
    gun.part("_Mag", "gunmetal", magazine);
    gun.point("Muzzle_0", {0, 0.068f, 0.205f});
    gun.point("Eject_0", {-0.020f, 0.071f, 0.023f}, TO_THE_RIGHT);
    gun.point("Sight_0", {0, 0.106f, -0.089f});
    gun.point("Stock_Butt_0", {0, 0.030f, -0.291f});
    gun.point("Mag_0", {0, -0.070f, -0.022f});
}

void sniper(gltf::Model& model) {
    Gun gun(model, "ZG_Sniper");
    Forge body;
    body.rod({0, 0.055f, 0}, {{-0.050f, 0.0140f}, {0.170f, 0.0150f}, {0.176f, 0.0115f}, {0.640f, 0.0085f}, {0.642f, 0.0125f},
        {0.688f, 0.0125f}, {0.692f, 0.0050f}, {0.680f, 0}}, STEEL, 16);
    body.rod({0, 0.110f, 0}, {{-0.080f, 0}, {-0.080f, 0.0210f}, {-0.040f, 0.0200f}, {-0.026f, 0.0135f}, {0.130f, 0.0135f},
        {0.156f, 0.0250f}, {0.215f, 0.0250f}, {0.215f, 0.0215f}, {0.209f, 0}}, BLACK, 18);    // scope
    // Two feet from y 0.064, inside the barrel, to 0.102, inside the scope's tube, so no gap shows
    // at either end.
    for (const float z : {0.010f, 0.100f}) body.block({-0.008f, 0.064f, z}, {0.008f, 0.102f, z + 0.018f}, DARK, 0.001f);
    body.rod({0, 0.110f, 0}, {{0.2095f, 0}, {0.2095f, 0.0212f}, {0.2105f, 0.0212f}, {0.2105f, 0}}, LENS, 18);
    body.rod({0, 0.110f, 0}, {{-0.0785f, 0}, {-0.0785f, 0.0180f}, {-0.0808f, 0.0180f}}, LENS, 18);
    // Four bands round the scope, with a radius chosen by place: 0.0215 at the eyepiece (z below
    // 0), 0.0258 at the wide front (z above 0.15) and 0.0160 on the 0.0135 tube between. They
    // start and end at 0.0130, below the surface, so their sides run into it.
    for (const float z : {-0.060f, 0.008f, 0.100f, 0.186f}) body.rod({0, 0.110f, 0}, {{z, 0.0130f}, {z, z < 0 ? 0.0215f : z > 0.15f ? 0.0258f : 0.0160f},
        {z + 0.018f, z < 0 ? 0.0212f : z > 0.15f ? 0.0258f : 0.0160f}, {z + 0.018f, 0.0130f}}, DARK, 18);
    body.tube({-0.012f, 0.110f, 0.054f}, {-0.026f, 0.110f, 0.054f}, 0.0085f, DARK, 12);
    body.plate({{0.640f, 0.062f}, {0.652f, 0.062f}, {0.649f, 0.078f}, {0.643f, 0.078f}}, 0.0018f, BLACK, 0.0004f);
    // With `up` the rings count along y from the scope's axis: 0.110 + 0.0125 to 0.110 + 0.025, so
    // the knob's top is at 0.135.
    body.rod({0, 0.110f, 0.045f}, {{0.0125f, 0.0090f}, {0.0250f, 0.0090f}, {0.0250f, 0}}, DARK, 10, true);
    body.plate({{0.000f, 0.012f}, {0.006f, -0.018f}, {0.044f, -0.018f}, {0.052f, 0.014f}, {0.047f, 0.014f}, {0.039f, -0.013f},
        {0.011f, -0.013f}, {0.005f, 0.012f}}, 0.005f, DARK, 0.0010f);
    body.plate({{0.018f, 0.014f}, {0.022f, -0.002f}, {0.019f, -0.008f}, {0.024f, -0.008f}, {0.028f, 0.002f},
        {0.027f, 0.014f}}, 0.0035f, STEEL, 0.0008f);
    gun.part("_gunmetal", "gunmetal", body);
    Forge stock;
    // Fore-end, grip and butt in one outline. The back edge at z -0.460, from y -0.058 to 0.050,
    // holds the butt spot of SOLID at y 0.
    stock.plate({{-0.060f, 0.052f}, {0.180f, 0.052f}, {0.350f, 0.050f}, {0.372f, 0.042f}, {0.366f, 0.032f}, {0.180f, 0.032f},
        {0.060f, 0.012f}, {-0.010f, 0.010f}, {-0.030f, -0.014f}, {-0.052f, -0.070f}, {-0.092f, -0.076f}, {-0.108f, -0.032f},
            {-0.170f, -0.024f}, {-0.300f, -0.052f}, {-0.452f, -0.066f}, {-0.460f, -0.058f}, {-0.460f, 0.050f},
            {-0.450f, 0.056f}, {-0.330f, 0.060f}, {-0.320f, 0.070f}, {-0.200f, 0.070f}, {-0.186f, 0.046f}, {-0.110f, 0.034f}},
            0.0190f, WOOD * 0.8f, 0.0075f);
    // A second plate round the first, 0.0245 against 0.0190, thickens the middle. The grooves
    // below follow suit: 0.0193 for the grip, 0.0248 for this one.
    stock.plate({{0.020f, 0.012f}, {0.060f, 0.012f}, {0.150f, 0.020f}, {0.210f, 0.034f}, {0.204f, 0.050f},
        {0.020f, 0.054f}}, 0.0245f, WOOD * 0.8f, 0.0110f);
    grooves(stock, {-0.080f, -0.014f}, {-0.046f, -0.006f}, {-0.0022f, -0.0066f}, 8, 0.0193f, WOOD * 0.45f, 0.0013f);
    grooves(stock, {0.040f, 0.024f}, {0.150f, 0.030f}, {0, 0.0055f}, 4, 0.0248f, WOOD * 0.45f, 0.0013f);
    stock.plate({{-0.4605f, -0.060f}, {-0.448f, -0.064f}, {-0.448f, 0.054f}, {-0.4605f, 0.050f}}, 0.0194f, RUBBER, 0.0030f);
    stock.tube({0, 0.032f, 0.330f}, {0, 0.020f, 0.330f}, 0.0028f, STEEL, 8).tube({0, -0.054f, -0.360f}, {0, -0.068f, -0.360f}, 0.0028f, STEEL, 8);
    gun.part("_Wood", "Wood", stock);
    Forge magazine;
    magazine.block({-0.0110f, -0.028f, 0.064f}, {0.0110f, 0.016f, 0.124f}, DARK, 0.002f);
    gun.part("_Mag", "gunmetal", magazine);
    gun.point("Muzzle_0", {0, 0.055f, 0.692f});
    gun.point("Eject_0", {-0.015f, 0.060f, 0.090f}, TO_THE_RIGHT);
    // On the scope's axis, at its rear end. HEIGHTS expects 0.110, so moving the scope means
    // changing that row as well.
    gun.point("Sight_0", {0, 0.110f, -0.080f});
    gun.point("Stock_Butt_0", {0, 0, -0.460f});
    gun.point("Mag_0", {0, -0.006f, 0.094f});
}

void rocket_launcher(gltf::Model& model) {
    constexpr Color OLIVE{0.36f, 0.40f, 0.26f, 1};
    Gun gun(model, "ZG_RPG");
    Forge body;
    body.rod({0, 0.085f, 0}, {{-0.330f, 0.0230f}, {-0.420f, 0.0440f}, {-0.414f, 0.0400f}, {-0.330f, 0.0190f}, {-0.300f, 0}}, OLIVE, 18);
    body.rod({0, 0.085f, 0}, {{-0.330f, 0.0230f}, {0.390f, 0.0230f}, {0.392f, 0.0265f}, {0.420f, 0.0265f}, {0.421f, 0.0200f}}, OLIVE, 18);
    // Begins at z 0.415, inside the launch tube, which goes to 0.421, and its radius of 0.0160
    // fits into the mouth of 0.0200. Muzzle_0 stands at this profile's tip, z 0.620.
    body.rod({0, 0.085f, 0}, {{0.415f, 0.0160f}, {0.430f, 0.0380f}, {0.480f, 0.0410f}, {0.560f, 0.0180f}, {0.612f, 0.0080f},
        {0.620f, 0}}, OLIVE * 0.75f, 18);    // the rocket
    // Begins just under the rocket's skin, which is near 0.0390 there, and stands about 0.8 mm out
    // of it.
    body.rod({0, 0.085f, 0}, {{0.446f, 0.0386f}, {0.446f, 0.0398f}, {0.456f, 0.0404f}, {0.456f, 0.0396f}}, Color{0.72f, 0.56f, 0.16f, 1}, 18);
    body.rod({0, 0.085f, 0}, {{0.585f, 0.0130f}, {0.612f, 0.0084f}, {0.6205f, 0}}, STEEL, 14);
    // Bands 12 mm wide. Their first and last rings lie on the tube's own 0.0230, which closes the
    // sides of the 3.2 mm step.
    for (const float z : {-0.318f, -0.222f, 0.150f, 0.372f})
        body.rod({0, 0.085f, 0}, {{z, 0.0230f}, {z, 0.0262f}, {z + 0.012f, 0.0262f}, {z + 0.012f, 0.0230f}}, DARK, 18);
    body.plate({{0.336f, 0.106f}, {0.350f, 0.106f}, {0.346f, 0.138f}, {0.341f, 0.138f}}, 0.0022f, BLACK, 0.0005f);
    // The mount sits on the left, centred on x 0.031, and the sight's rod runs along that same x.
    // Its rear end, y 0.138 and z 0.040, is where Sight_0 stands.
    body.block({0.022f, 0.085f, 0.060f}, {0.040f, 0.150f, 0.110f}, DARK, 0.003f).rod({0.031f, 0.138f, 0},
        {{0.040f, 0}, {0.040f, 0.0130f}, {0.130f, 0.0130f}, {0.130f, 0}}, BLACK, 12);
    gun.part("_gunmetal", "gunmetal", body);
    Forge wood;
    wood.rod({0, 0.085f, 0}, {{-0.210f, 0.0240f}, {-0.204f, 0.0330f}, {0.130f, 0.0330f}, {0.136f, 0.0240f}}, WOOD, 18);
    // Two handles of one shape, 0.280 apart. Their spots in SOLID lie in the middle of the wood,
    // 14 mm from either side, hence the 16 mm allowed there.
    for (const float z : {0.0f, 0.280f}) wood.plate({{z - 0.022f, 0.066f}, {z + 0.020f, 0.066f}, {z + 0.018f, 0.020f},
        {z + 0.010f, -0.048f}, {z - 0.020f, -0.050f}, {z - 0.024f, 0.010f}}, 0.0140f, WOOD * 0.8f, 0.0055f);
    for (const float z : {0.0f, 0.280f}) grooves(wood, {z - 0.018f, 0.020f}, {z + 0.012f, 0.020f}, {0, -0.0075f}, 8, 0.0143f, WOOD * 0.45f, 0.0014f);
    grooves(wood, {-0.196f, 0.070f}, {0.124f, 0.070f}, {0, 0.0100f}, 4, 0.0318f, WOOD * 0.6f, 0.0014f);
    gun.part("_Wood", "Wood", wood);
    Forge trigger;
    trigger.plate({{0.022f, 0.062f}, {0.028f, 0.034f}, {0.060f, 0.034f}, {0.066f, 0.062f}, {0.061f, 0.062f}, {0.056f, 0.039f},
        {0.032f, 0.039f}, {0.027f, 0.062f}}, 0.005f, DARK, 0.0010f);
    gun.part("_Trigger", "gunmetal", trigger);
    gun.point("Muzzle_0", {0, 0.085f, 0.620f});
    gun.point("Sight_0", {0.031f, 0.138f, 0.040f});
    // The place under the tube that SOLID calls the rest for the shoulder; this gun has no butt,
    // and both have to move together.
    gun.point("Stock_Butt_0", {0, 0.060f, -0.170f});
}

void materials(gltf::Model& model) {
    // The names have to match those that the builders give to Gun::part. metal leaves the
    // material's colour alone, and check_light wants it at its default: tints come from the
    // colours of the corners.
    for (const char* name : {"TopBody", "steel_Body", "gunmetal"}) metal(model, name, 0.42f, 0.55f);
    metal(model, "Thing", 0.85f, 0);
    metal(model, "Rubber", 0.9f, 0);
    metal(model, "Wood", 0.5f, 0);
}

}  // namespace

gltf::Model guns() {
    gltf::Model model;
    materials(model);
    pistol(model, "TB_Pistol"), submachine_gun(model, "TB_SMG"), rifle(model), shotgun(model);
    return model;
}

gltf::Model late_guns() {
    gltf::Model model;
    materials(model);
    machine_pistol(model), sniper(model), rocket_launcher(model);
    // The recipe below counts ZG_Katana and ZG_Machete among this model's items, so the blades
    // have to be in before it is checked.
    add_blades(model);
    return model;
}

gltf::Model hand_things() {
    gltf::Model model;
    materials(model);
    add_bat_and_phone(model);
    // The same builders as in guns. The tables in grasp.cpp have no rows for these two names, so
    // of their shape and points check_grasp tests just the direction of the muzzles.
    pistol(model, "Pistol"), submachine_gun(model, "SMG");    // as they lie about to be picked up
    return model;
}

void gun_recipes(OrderBook& book) {
    // items are node names: check_grasp looks the node up by them and picks its rows by them, so a
    // renamed gun has to be renamed here too.
    const struct { const char* file; gltf::Model (*make)(); std::vector<const char*> items; } FILES[] = {
        {"tb_guns", guns, {"TB_Pistol", "TB_SMG", "TB_Rifle", "TB_Shotgun"}},
        {"zg_guns", late_guns, {"ZG_Uzi", "ZG_Sniper", "ZG_RPG", "ZG_Katana", "ZG_Machete"}},
        {"weapons", hand_things, {"Bat", "Phone", "Pistol", "SMG"}},
    };
    // The recipe captures file by copy, because FILES is local and is gone once this function has
    // returned.
    for (const auto& file : FILES)
        book.add({std::string("things/") + file.file, {"src/pose/gun_grips.h"}, [file](Shelf& shelf) {
            gltf::Model model = file.make();
            // Comes before add_far_forms and before the shelf, so the checks meet the model just
            // as make built it.
            for (const char* item : file.items) check_thing(model, item);
            add_far_forms(model);
            shelf.put(std::string("assets/models/") + file.file + ".glb", model.bytes());
        }});
}
