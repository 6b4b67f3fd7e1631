#include "pose/pose_mod.h"

#include "characters/humanoid.h"

#include "platform/stage.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>

// Asked for once, when the first gun is held.
static const int TOLD = setenv("ZG_POSE_DIAG", "1", 0);

// Hands lie on the gun, and its butt in the shoulder, whatever one does and wherever one aims.
TEST(GunFit, HandsAndShoulderMeetTheGun) {
    ASSERT_EQ(TOLD, 0);
    struct { const char* does; float aim_w, up, speed; } const CASES[] = {            // degrees, m/s
        {"stands ready", 0, 0, 0},      {"aims", 1, 0, 0},        {"aims up", 1, 35, 0},           {"aims down", 1, -35, 0},
        {"walks", 0, 0, 1.4f},          {"runs", 0, 0, 4},        {"walks and aims", 1, 0, 1.4f},  {"walks and aims up", 1, 35, 1.4f},
    };
    for (const std::string_view weapon : {"pistol", "smg", "rifle", "shotgun", "uzi", "sniper", "rpg"})
        for (const auto& c : CASES) {
            Stage stage;
            Humanoid* const body = stage.top()->add<Humanoid>()->setup("tb_tolv");
            body->give_weapons();
            body->set_weapon(std::string(weapon));
            body->speed = c.speed;
            body->strafe = c.aim_w > 0 && c.speed > 0;
            body->move_local = {0, c.speed};
            body->pose->aim_w = c.aim_w;
            std::map<std::string, float> most;
            for (int frame = 0; frame < 130; ++frame) {
                body->position.z += c.speed / 60;
                body->pose->aim_point = body->position + Vec3{0, 1.5f, 0} + Vec3{0, std::sin(c.up * PI / 180), std::cos(c.up * PI / 180)} * 20;
                stage.frame();
                ASSERT_GT(body->muzzle()->world_place().origin.z, body->position.z) << weapon << ", who " << c.does;          // asked for, so it is up to date
                if (frame < 70) continue;
                for (const auto& [what, value] : body->pose->diag) most[what] = std::max(most[what], std::abs(value));
            }
            EXPECT_LT(most["r_miss"], 0.02f) << weapon << ", who " << c.does;
            EXPECT_LT(most["l_miss"], 0.02f) << weapon << ", who " << c.does;
            if (weapon != "pistol") { EXPECT_LT(most["butt_d"], weapon == "rpg" ? 0.18f : 0.14f) << weapon << ", who " << c.does; }
        }
}
