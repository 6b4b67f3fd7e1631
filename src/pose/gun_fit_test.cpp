#include "pose/pose_mod.h"

#include "characters/humanoid.h"

#include "platform/stage.h"

#include <gtest/gtest.h>

#include <cstdlib>

// Asked for once, when the first gun is held.
static const int TOLD = setenv("ZG_POSE_DIAG", "1", 0);

// Hands lie on the gun that is aimed, and its butt in the shoulder.
TEST(GunFit, HandsAndShoulderMeetTheGun) {
    ASSERT_EQ(TOLD, 0);
    Stage stage;
    Humanoid* const body = stage.top()->add<Humanoid>()->setup("tb_tolv");
    body->give_weapons();
    for (const char* weapon : {"pistol", "smg", "rifle", "shotgun", "uzi", "sniper", "rpg"}) {
        ASSERT_TRUE(body->weapons.contains(weapon)) << weapon;
        body->set_weapon(weapon);
        body->pose->aim_w = 1;
        body->pose->aim_point = {0, 1.5f, 20};
        stage.frame(1 / 60.0f, 60);
        EXPECT_GT(body->muzzle()->world_place().origin.z, 0.3f) << weapon;
        const auto& told = body->pose->diag;
        ASSERT_TRUE(told.contains("l_miss")) << weapon;
        EXPECT_LT(told.at("r_miss"), 0.02f) << weapon;
        EXPECT_LT(told.at("l_miss"), 0.02f) << weapon;
        const bool butt = std::string_view(weapon) != "pistol" && std::string_view(weapon) != "rpg";    // a launcher lies on the shoulder
        if (butt) { EXPECT_LT(std::abs(told.at("butt_lat")), 0.03f) << weapon; }
    }
}
