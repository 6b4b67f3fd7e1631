/*
 * Spoils freshly built models one slip at a time and expects check_thing to name the fault. A
 * table pairs a builder with a slip and a piece of the message it should bring up.
 */
#include "studio/studio.h"
#include "studio/things/forge.h"
#include "studio/things/things.h"

#include "platform/image.h"

#include <gtest/gtest.h>

TEST(Things, SlipsOfGunsAndBladesAreNamed) {
    const auto move = [](gltf::Model& model, const char* name, Vec3 by) {
        for (gltf::Mesh& mesh : model.meshes)
            if (mesh.name.starts_with(name))
                for (gltf::Surface& surface : mesh.surfaces)
                    for (Vec3& p : surface.points) p += by;
    };
    // A null `named` marks the untouched rifle, which must bring up nothing. make runs again for
    // each row, so slips don't add up.
    const struct { const char *named, *item; gltf::Model (*make)(); std::function<void(gltf::Model&)> slip; } SLIPS[] = {
        {nullptr, "TB_Rifle", guns, [](gltf::Model&) {}},
        {"the butt is", "TB_Shotgun", guns, [&](gltf::Model& model) { move(model, "TB_Shotgun", {0, 0.080f, 0}); }},
        {"Sight is 0.165 high", "TB_Rifle", guns, [](gltf::Model& model) {
            // The rifle's sight sits at 0.135, so 0.030 more reads 0.165.
            for (gltf::Node& node : model.nodes) node.position.y += node.name == "Sight_0" ? 0.030f : 0;
        }},
        {"doesn't look along the barrel", "TB_SMG", guns, [](gltf::Model& model) {
            // Without its turn the muzzle looks level, 13.4 degrees below the barrel.
            for (gltf::Node& node : model.nodes)
                if (node.name == "Muzzle_0") node.rotation = {};
        }},
        {"is 1.00 bright", "ZG_Sniper", late_guns, [](gltf::Model& model) { model.material("gunmetal").picture.bytes = Image(4, 4, {1, 1, 1, 1}).file("white.png"); }},
        {"the handle is", "Bat", hand_things, [](gltf::Model& model) {
            for (gltf::Mesh& mesh : model.meshes)
                for (Vec3& p : mesh.surfaces.front().points) p.x *= 2;
        }},
        {"doesn't cut to the left", "ZG_Katana", late_guns, [](gltf::Model& model) {
            for (gltf::Mesh& mesh : model.meshes)
                for (Vec3& p : mesh.surfaces.front().points) p.x *= -1;
        }},
    };
    for (const auto& s : SLIPS) {
        gltf::Model model = s.make();
        s.slip(model);
        std::string faults;
        for (const std::string& line : broken_by([&] { check_thing(model, s.item); })) faults += line + "\n";
        // Other faults may stand beside the wanted one, as a slip can upset several checks.
        if (s.named) EXPECT_NE(faults.find(s.named), faults.npos) << "not named: " << s.named << "\n" << faults;
        else EXPECT_EQ(faults, "");
    }
}
