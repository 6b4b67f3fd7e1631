/*
 * Tries the vehicle checks from both sides: a sound model and a sound pair of pictures must pass
 * without a fault, and spoilt copies of them must not. The model comes from sedan() at the FAR
 * tier, while the pictures are painted here from plain rectangles on the pixels that the checks
 * probe. Each spoiling starts from the sound state, so faults never add up.
 */
#include "studio/vehicles/check.h"

#include "studio/vehicles/vehicles.h"

#include <gtest/gtest.h>

// The checks guard names and places that the game searches for. Here it is the checks' turn: each fault must be found.
TEST(VehicleChecks, FindWhatPlayersWouldStumbleOver) {
    using Model = gltf::Model;
    const Model sound = sedan("sedan", Tier::FAR);
    EXPECT_EQ(faults_of(sound, "sedan", Tier::FAR), std::vector<std::string>{});

    // Static, so that the lambdas in FAULTS can use it without a capture; with one they would not
    // convert to function pointers.
    static const auto each_point = [](Model& m, const char* node, void (*change)(Vec3& p)) {
        for (gltf::Surface& s : m.meshes[m.nodes[m.node(node)].mesh].surfaces) for (Vec3& p : s.points) change(p);
    };
    struct { const char* what; void (*spoil)(Model& m); } const FAULTS[] = {
        {"a door hangs from its rear edge",  [](Model& m) { m.nodes[m.node("DoorL")].position.z -= 1.06f; }},
        {"a wheel floats",                   [](Model& m) { m.nodes[m.node("WheelRR")].position.y += 0.05f; }},
        {"a wheel hides below the car",      [](Model& m) { m.nodes[m.node("WheelFL")].position.x -= 0.1f; }},
        {"a wheel turns about another axle", [](Model& m) { each_point(m, "WheelFL", [](Vec3& p) { p.z += 0.5f; }); }},
        {"a wheel is missing",               [](Model& m) { m.nodes[m.node("WheelFL")].name = "Tyre"; }},
        {"a lamp would spin as a wheel",     [](Model& m) { m.add("WheelieLamp"); }},
        {"a triangle hangs on two parts",    [](Model& m) { m.meshes[m.nodes[m.node("Body")].mesh].surfaces[0].uv2[0].x = 0.2f; }},
        {"the car is too narrow",            [](Model& m) { each_point(m, "Body", [](Vec3& p) { p.x *= 0.9f; }); }},
        {"one sees through its paint",       [](Model& m) { m.material("Paint").way = gltf::Material::BLEND; }},
        {"both doors are one mesh",          [](Model& m) { m.nodes[m.node("DoorR")].mesh = m.nodes[m.node("DoorL")].mesh; }},
    };
    for (const auto& fault : FAULTS) {
        Model spoilt = sound;
        fault.spoil(spoilt);
        EXPECT_FALSE(faults_of(spoilt, "sedan", Tier::FAR).empty()) << fault.what;
    }
}

TEST(VehicleChecks, FindALiveryThatTheGameWouldSpoil) {
    Image livery(1024, 1024), glyphs(1664, 224);
    for (const Rect field : {Rect{{388, 772}, {120, 120}}, {{520, 792}, {240, 80}}}) livery.fill(field, {0.1f, 0.1f, 0.3f});
    livery.fill({{528, 800}, {224, 64}}, {1, 1, 1});
    // Twelve letters get 60 x 80 and 40 x 60 pixels of ink, well over the 200 asked for; the
    // thirteenth cell stays empty for the space.
    for (int i = 0; i < 12; i++) glyphs.fill({{i * 128.0f + 20, 20}, {60, 80}}, {1, 1, 1}), glyphs.fill({{i * 96.0f + 20, 148}, {40, 60}}, {1, 1, 1});
    EXPECT_EQ(faults_of(livery, glyphs), std::vector<std::string>{});

    // The cut takes only from the blank cell of the space, 1536 to 1664, so the size is the one
    // fault.
    EXPECT_EQ(faults_of(livery, glyphs.cut({{}, {1600, 224}})).size(), 1u) << "too small";
    Image shifted(1024, 1024), spilt = glyphs;
    shifted.put(livery, 0, 4);
    EXPECT_GE(faults_of(shifted, glyphs).size(), 2u) << "fields four pixels too low";
    // Columns 250 to 269 cross the border at 256, so ink lies on the rim of both cells, one fault
    // for each.
    spilt.fill({{250, 20}, {20, 20}}, {1, 1, 1});
    EXPECT_EQ(faults_of(livery, spilt).size(), 2u) << "ink of two letters runs together";
}
