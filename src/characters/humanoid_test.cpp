#include "characters/humanoid.h"
#include "characters/tb_anim.h"

#include "platform/stage.h"

#include "pose/pose_mod.h"

#include <gtest/gtest.h>

namespace {

Humanoid* person(Stage& stage, const char* kind = "tb_tolv") {
    return stage.top()->add<Humanoid>("Person")->setup(kind);
}

}  // namespace

// Whoever walks must not skate: the ball of the foot stays where it was set down.
TEST(Humanoid, PlantedFeetDoNotSlide) {
    constexpr float DT = 1 / 60.0f, DOWN = 0.025f;
    for (const char* weapon : {"none", "rifle"})
        for (const float speed : {0.0f, 0.2f, 0.4f, 0.7f, 1.0f, 1.4f, 2.5f, 3.6f, 5.0f, 6.0f, 7.0f}) {
            Stage stage;
            Humanoid* const body = person(stage);
            body->set_weapon(weapon);
            body->speed = speed;
            float worst = 0;
            Vec3 set_down[2];
            bool down[2] = {};
            for (int frame = 0; frame < 240; ++frame) {
                body->position.z += speed * DT;
                stage.frame(DT);
                for (int side = 0; side < 2; ++side) {
                    const Vec3 toe = body->pose->_wpos(side ? "RightToeBase" : "LeftToeBase");
                    if (toe.y > DOWN || frame < 90) down[side] = false;
                    else if (!std::exchange(down[side], true)) set_down[side] = toe;
                    else worst = std::max(worst, length(level(toe - set_down[side])));
                }
            }
            EXPECT_LT(worst, 0.01f) << weapon << " at " << speed << " m/s";
        }
}
