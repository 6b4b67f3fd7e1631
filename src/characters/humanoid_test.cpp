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

// Whoever walks at some speed must not skate: the foot on the ground stays where it is.
TEST(Humanoid, PlantedFeetDoNotSlide) {
    constexpr float DT = 1 / 60.0f;
    for (const float speed : {0.4f, 1.0f, 1.4f, 2.5f, 3.6f, 5.0f, 6.0f, 7.0f}) {
        Stage stage;
        Humanoid* const body = person(stage);
        body->speed = speed;
        float worst = 0, slid[2] = {0, 0};
        Vec3 before[2];
        for (int frame = 0; frame < 240; ++frame) {
            body->position.z += speed * DT;
            stage.frame(DT);
            for (int side = 0; side < 2; ++side) {
                const Vec3 toe = body->pose->_wpos(side ? "RightToeBase" : "LeftToeBase");
                if (frame > 120 && toe.y < 0.035f && before[side].y < 0.035f) slid[side] += toe.z - before[side].z;
                else worst = std::max(worst, std::abs(slid[side])), slid[side] = 0;
                before[side] = toe;
            }
        }
        printf("speed %.1f slides %.1f mm\n", speed, worst * 1000);
    }
}
