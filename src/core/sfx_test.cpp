#include "core/sfx.h"

#include "platform/stage.h"

#include <gtest/gtest.h>

namespace {

// Up to 25 m/s a car changes gear twice: the pitch climbs, drops, climbs. A gear that is held never sounds lower.
TEST(SfxTest, ACarIsHeardToChangeGear) {
    setenv("ALSOFT_DRIVERS", "null", 1);
    Stage stage;
    Sfx* const sfx = stage.top()->add<Sfx>("Sfx");
    sfx->around.engine = "car";
    stage.frame();
    const Voice* const motor = dynamic_cast<Voice*>(sfx->child("engine_car"));
    ASSERT_TRUE(motor);
    const float idle = motor->pitch;
    float highest = 0, before = idle;
    int drops = 0;
    bool falls = false;
    for (float t = 0; t < 7; t += 1 / 60.0f) {
        sfx->around.speed = 3.6f * t;
        stage.frame();
        if (motor->pitch < before - 0.002f && !falls) ++drops;
        falls = motor->pitch < before - 0.002f;
        highest = std::max(highest, before = motor->pitch);
    }
    EXPECT_EQ(drops, 2);
    EXPECT_GT(highest, 3 * idle);
}

}  // namespace
