#include "studio/vehicles/check.h"

#include "studio/vehicles/vehicles.h"

#include <gtest/gtest.h>

// The checks guard names and places that the game searches for. Here it is the checks' turn: each fault must be found.
TEST(VehicleChecks, FindWhatPlayersWouldStumbleOver) {
    using Model = gltf::Model;
    const Model sound = sedan("sedan", Tier::FAR);
    EXPECT_EQ(faults_of(sound, "sedan", Tier::FAR), std::vector<std::string>{});

    static const auto each_point = [](Model& m, const char* node, void (*change)(Vec3& p)) {
        for (gltf::Surface& s : m.meshes[m.nodes[m.node(node)].mesh].surfaces) for (Vec3& p : s.points) change(p);
    };
    struct { const char* what; void (*spoil)(Model& m); } const FAULTS[] = {
        {"a door hangs from its rear edge",  [](Model& m) { m.nodes[m.node("DoorL")].position.z -= 1.06f; }},
        {"a wheel floats",                   [](Model& m) { m.nodes[m.node("WheelRR")].position.y += 0.05f; }},
        {"a wheel turns about another axle", [](Model& m) { each_point(m, "WheelFL", [](Vec3& p) { p.z += 0.5f; }); }},
        {"a wheel is missing",               [](Model& m) { m.nodes[m.node("WheelFL")].name = "Tyre"; }},
        {"a lamp would spin as a wheel",     [](Model& m) { m.add("WheelieLamp"); }},
        {"a triangle hangs on two parts",    [](Model& m) { m.meshes[m.nodes[m.node("Body")].mesh].surfaces[0].uv2[0].x = 0.2f; }},
        {"the car is too narrow",            [](Model& m) { each_point(m, "Body", [](Vec3& p) { p.x *= 0.9f; }); }},
        {"one sees through its paint",       [](Model& m) { m.material("Paint").way = gltf::Material::BLEND; }},
    };
    for (const auto& fault : FAULTS) {
        Model spoilt = sound;
        fault.spoil(spoilt);
        EXPECT_FALSE(faults_of(spoilt, "sedan", Tier::FAR).empty()) << fault.what;
    }
}
