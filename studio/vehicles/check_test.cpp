#include "studio/vehicles/check.h"

#include "studio/vehicles/vehicles.h"

#include <gtest/gtest.h>

// The checks guard names and places that the game searches for. Here it is the checks' turn: each fault must be found.
TEST(VehicleChecks, FindWhatPlayersWouldStumbleOver) {
    const gltf::Model sound = sedan("sedan", Tier::FAR);
    EXPECT_EQ(faults_of(sound, "sedan", Tier::FAR), std::vector<std::string>{});

    using Model = gltf::Model;
    struct { const char* what; void (*spoil)(Model& m); } const FAULTS[] = {
        {"a door hangs from its rear edge", [](Model& m) { m.nodes[m.node("DoorL")].position.z -= 1.06f; }},
        {"a wheel floats",                  [](Model& m) { m.nodes[m.node("WheelRR")].position.y += 0.05f; }},
        {"a wheel is missing",              [](Model& m) { m.nodes[m.node("WheelFL")].name = "Tyre"; }},
        {"a lamp would spin as a wheel",    [](Model& m) { m.add("WheelieLamp"); }},
        {"a triangle hangs on two parts",   [](Model& m) { m.meshes[m.nodes[m.node("Body")].mesh].surfaces[0].uv2[0].x = 0.2f; }},
        {"the car is too narrow",           [](Model& m) { for (auto& s : m.meshes[m.nodes[m.node("Body")].mesh].surfaces) for (Vec3& p : s.points) p.x *= 0.9f; }},
    };
    for (const auto& fault : FAULTS) {
        Model spoilt = sound;
        fault.spoil(spoilt);
        EXPECT_FALSE(faults_of(spoilt, "sedan", Tier::FAR).empty()) << fault.what;
    }
}
