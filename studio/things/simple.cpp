/*
 * Builds blades, a bat, a telephone and a guitar out of plates, rods, blocks and tubes. Shapes
 * gather in one Forge for each material of a thing; add then hangs them as meshes under a node
 * with the thing's name. Colours come with the shapes and finish sets only roughness and metal, so
 * one material can serve parts of several colours. Material names must agree between finish and
 * add.
 */
#include "studio/things/forge.h"
#include "studio/things/things.h"

// Things without a trigger. They point along +z; blades cut toward +x.

namespace {

constexpr Color STEEL{0.80f, 0.82f, 0.86f, 1}, ASH{0.78f, 0.58f, 0.36f, 1}, BLACK{0.10f, 0.10f, 0.11f, 1}, WOOD{0.62f, 0.38f, 0.20f, 1};

// Takes up to left: a point drawn at x 0, y 0.026 comes to x 0.026, y 0.
const Quat ON_EDGE = turn_about({0, 0, 1}, -PI / 2);    // what was drawn upright cuts to the left

// The parts become children of the named node, as ZG_Katana_Blade under ZG_Katana. check_thing
// finds a thing by that node's name and counts only the meshes below it.
void add(gltf::Model& model, const std::string& name, const std::vector<std::pair<const char*, Forge>>& parts) {
    model.nodes.push_back({.name = name});
    const int node = int(model.nodes.size()) - 1;
    for (const auto& [material, forge] : parts) forge.into(model.add(name + "_" + material, {}, node).surface(material));
}

gltf::Material& finish(gltf::Model& model, const char* name, float rough, float metal) {
    gltf::Material& material = model.material(name);
    material.rough = rough, material.metal = metal;
    return material;
}

}  // namespace

void add_blades(gltf::Model& model) {
    finish(model, "Blade", 0.18f, 0.9f), finish(model, "Cord", 0.9f, 0), finish(model, "Brass", 0.35f, 0.9f);

    Forge blade, cord, guard;
    std::vector<Vec2> outline;    // a shallow curve, edge up
    for (int i = 0; i <= 10; ++i) outline.push_back({0.07f + 0.073f * i, 0.012f + 0.028f * (i / 10.0f) * (i / 10.0f) * -1});
    // The curve would end at height -0.016; this drops its last point to -0.026. The back starts
    // at 0.770, so the end slants to a tip at 0.800, where check_thing wants it within 10 mm.
    outline.back() = {0.800f, -0.026f};
    // Counts down, so that the outline runs on from the tip to the hilt and closes without
    // crossing itself.
    for (int i = 10; i >= 0; --i) outline.push_back({0.07f + 0.070f * i, -0.014f - 0.030f * (i / 10.0f) * (i / 10.0f)});
    blade.plate(outline, 0.0032f, STEEL, 0.0026f);
    blade.turn(ON_EDGE);
    cord.rod({0, 0, 0}, {{-0.190f, 0}, {-0.190f, 0.0175f}, {0.060f, 0.0180f}, {0.060f, 0}}, BLACK, 12);
    // Twelve ridges, each 12 mm long with 8 mm between them. The last ends at 0.050, short of the
    // grip's end at 0.060.
    for (int i = 0; i < 12; ++i) cord.rod({0, 0, 0}, {{-0.182f + i * 0.020f, 0.0175f}, {-0.176f + i * 0.020f, 0.0192f},
        {-0.170f + i * 0.020f, 0.0175f}}, {0.34f, 0.10f, 0.14f, 1}, 12);
    guard.rod({0, 0, 0}, {{0.060f, 0}, {0.060f, 0.036f}, {0.068f, 0.038f}, {0.070f, 0.036f}, {0.070f, 0}}, {0.80f, 0.62f, 0.30f, 1}, 18);
    add(model, "ZG_Katana", {{"Blade", blade}, {"Cord", cord}, {"Brass", guard}});

    Forge machete, handle;
    machete.plate({{0.020f, -0.016f}, {0.020f, 0.018f}, {0.200f, 0.026f}, {0.340f, 0.040f}, {0.420f, 0.034f},
        {0.450f, 0.002f}, {0.430f, -0.018f}}, 0.0018f, STEEL * 0.8f, 0.0014f);
    machete.turn(ON_EDGE);
    // Reaches to 0.028 while the blade starts at 0.020, so the steel sits 8 mm deep in the wood.
    // Unlike the katana's round grip, this one must be turned with its blade.
    handle.plate({{-0.118f, -0.026f}, {-0.120f, 0.017f}, {-0.090f, 0.022f}, {-0.045f, 0.020f}, {0.028f, 0.021f},
        {0.028f, -0.020f}, {-0.045f, -0.020f}, {-0.092f, -0.022f}}, 0.0180f, WOOD * 0.7f, 0.0090f);
    handle.turn(ON_EDGE);
    add(model, "ZG_Machete", {{"Blade", machete}, {"Cord", handle}});
}

void add_bat_and_phone(gltf::Model& model) {
    finish(model, "Ash", 0.45f, 0), finish(model, "Plastic", 0.5f, 0);
    Forge bat, tape;
    bat.rod({0, 0, 0}, {{-0.072f, 0}, {-0.070f, 0.0180f}, {-0.062f, 0.0235f}, {-0.052f, 0.0160f}, {-0.040f, 0.0142f},
        {0.150f, 0.0142f}, {0.300f, 0.0190f}, {0.440f, 0.0280f}, {0.560f, 0.0325f}, {0.700f, 0.0330f}, {0.735f, 0.0290f},
            {0.748f, 0.0160f}, {0.750f, 0}}, ASH, 20);
    // Thirteen turns, 14.5 mm apart. They start 0.1 mm above the wood's radius of 0.0142, and the
    // last ends at 0.1475, just before the bat begins to swell at 0.150.
    for (int i = 0; i < 13; ++i) tape.rod({0, 0, 0}, {{-0.040f + i * 0.0145f, 0.0143f}, {-0.037f + i * 0.0145f, 0.0154f},
        {-0.0265f + i * 0.0145f, 0.0147f}}, {0.86f, 0.84f, 0.80f, 1}, 14);
    add(model, "Bat", {{"Ash", bat}, {"Plastic", tape}});

    // A telephone to carry about, the size of a brick
    constexpr Color BONE{0.78f, 0.74f, 0.64f, 1};
    Forge phone;
    phone.block({-0.0275f, -0.085f, -0.022f}, {0.0275f, 0.085f, 0.016f}, BONE, 0.006f);
    phone.block({-0.0230f, 0.046f, 0.014f}, {0.0230f, 0.074f, 0.018f}, BLACK, 0.001f).block({-0.0190f, 0.026f, 0.015f},
        {0.0190f, 0.040f, 0.0175f}, {0.75f, 0.15f, 0.12f, 1}, 0.0006f);
    // Keys 11 mm wide stand 15.5 mm apart. They start at 0.015, inside the case that ends at
    // 0.016, so no slit shows beneath them.
    for (int row = 0; row < 5; ++row)
        for (int column = -1; column <= 1; ++column)
            phone.block({column * 0.0155f - 0.0055f, 0.012f - row * 0.0155f, 0.015f},
                {column * 0.0155f + 0.0055f, 0.020f - row * 0.0155f, 0.0185f}, BLACK * 1.6f, 0.0008f);
    phone.rod({-0.017f, 0, -0.008f}, {{0.083f, 0.0068f}, {0.100f, 0.0064f}, {0.215f, 0.0050f}, {0.220f, 0}}, BLACK, 10, true);
    add(model, "Phone", {{"Plastic", phone}});
}

gltf::Model guitar() {
    gltf::Model model;
    finish(model, "Spruce", 0.32f, 0), finish(model, "Ebony", 0.5f, 0), finish(model, "String", 0.3f, 0.9f);
    std::vector<Vec2> round;      // half an outline, mirrored: hips, waist, shoulders
    const Vec2 HALF[] = {{-0.230f, 0}, {-0.226f, 0.070f}, {-0.200f, 0.130f}, {-0.150f, 0.172f}, {-0.090f, 0.180f},
        {-0.035f, 0.155f}, {0.020f, 0.125f}, {0.065f, 0.122f}, {0.115f, 0.134f}, {0.160f, 0.124f}, {0.190f, 0.085f},
            {0.200f, 0.030f}};
    for (const Vec2 p : HALF) round.push_back(p);
    // Leaves out point 0, which lies on the middle line and would come twice: 12 points and 11
    // mirrored ones make 23. The 11 must follow the length of HALF.
    for (int i = 11; i > 0; --i) round.push_back({HALF[i].x, -HALF[i].y});
    Forge body, dark, strings;
    body.plate(round, 0.045f, {0.80f, 0.52f, 0.26f, 1}, 0.004f);
    dark.plate({{0.180f, -0.022f}, {0.180f, 0.022f}, {0.640f, 0.024f}, {0.640f, -0.024f}}, 0.0105f, {0.25f, 0.14f, 0.08f, 1},
        0.003f, 0.040f);
    dark.plate({{0.636f, -0.026f}, {0.636f, 0.026f}, {0.760f, 0.040f}, {0.760f, -0.040f}}, 0.0085f, {0.25f, 0.14f, 0.08f, 1},
        0.002f, 0.034f);
    dark.plate({{-0.140f, -0.055f}, {-0.140f, 0.055f}, {-0.118f, 0.055f}, {-0.118f, -0.055f}}, 0.0060f,
        {0.20f, 0.11f, 0.07f, 1}, 0.002f, 0.050f);
    std::vector<Vec2> hole;
    for (int i = 0; i < 16; ++i) hole.push_back({0.075f + 0.044f * std::cos(i * PI / 8), 0.044f * std::sin(i * PI / 8)});
    dark.plate(hole, 0.0010f, BLACK * 0.5f, 0.0004f, 0.0455f);
    for (int i = 0; i < 6; ++i) {
        // Centres the six strings: -18.75 mm to 18.75 mm at the head, and 1.3 times as wide at the
        // other end.
        const float y = (i - 2.5f) * 0.0075f;
        strings.tube({0.0560f, y * 1.3f, -0.130f}, {0.0540f, y, 0.640f}, 0.0006f, {0.85f, 0.80f, 0.62f, 1}, 3);
        // Three pegs on each side: string 4 gets the positive side and the second place, 0.698.
        strings.tube({0.030f, (i < 3 ? -1 : 1) * 0.046f, 0.664f + (i % 3) * 0.034f},
            {0.030f, (i < 3 ? -1 : 1) * 0.030f, 0.664f + (i % 3) * 0.034f}, 0.0045f, {0.85f, 0.83f, 0.78f, 1}, 8);
    }
    const Quat flat = turn_about({0, 0, 1}, PI / 2);    // the face looks up
    // One turn for all three keeps the strings over the neck; pointers, so that the forges
    // themselves turn and not copies.
    for (Forge* part : {&body, &dark, &strings}) part->turn(flat);
    add(model, "Guitar", {{"Spruce", body}, {"Ebony", dark}, {"String", strings}});
    return model;
}
