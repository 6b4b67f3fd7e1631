#include "city/world.h"

#include "platform/stage.h"

#include <gtest/gtest.h>

namespace {

// Cells are 1 m wide, so at the very edge of land one may reach over the water.
bool inland(const World& world, float x, float z) {
    for (const Vec2 step : {Vec2{}, {1, 0}, {-1, 0}, {0, 1}, {0, -1}})
        if (!world.is_walkable(x + step.x, z + step.y)) return false;
    return true;
}

}  // namespace

// Wherever people may walk there is something under their feet, as high as the city says: on streets, quays and bridges.
TEST(WorldGround, CarriesWhoeverMayWalkThere) {
    Stage stage;
    World* const world = stage.top()->add<World>("World");
    ASSERT_TRUE(world->_build_procedural());
    Random dice(7);
    int places = 0, steps = 0;
    for (int k = 0; k < 60000; ++k) {
        const float x = dice.uniform(-700, 700), z = dice.uniform(-800, 800);
        if (!inland(*world, x, z)) continue;
        const float ground = world->ground_base(x, z);
        const Hit hit = physics::ray({x, ground + 1.2f, z}, {x, ground - 1.2f, z}, C::L_WORLD);
        ++places;
        if (hit && std::abs(hit.point.y - ground) > 0.15f) ++steps;
        if (!hit) { ADD_FAILURE() << "nothing to stand on at " << x << ", " << z; }
    }
    EXPECT_GT(places, 10000);
    EXPECT_LT(steps, places / 200) << "walls of boats and railings apart, feet stand where the city says";
}
