/*
 * Squeezes a person between a parked van and a wall, runs the clip fix six times, and expects him
 * to be clear of both and still less than 6 m from the van's place.
 */
#include "rules/population.h"

#include "characters/humanoid.h"
#include "core/constants.h"
#include "game/played_game.h"
#include "rules/traffic.h"
#include "vehicles/car.h"

#include "platform/body.h"

class PopulationTest : public PlayedGame {};

TEST_F(PopulationTest, WhoIsHeldByACarAgainstAWallGetsOut) {
    empty_the_streets();
    const Vec3 at = SQUARE + Vec3{8, 0, 4};
    Car* const car = game->traffic._add_car(at, 0, {1, 1, 1}, "parked", "van");
    play(0.5f);
    const float side = car->hull.x;
    Body* const wall = game->add<Body>("Wall");
    // Half the wall's thickness of 1 is added here, so its near face lies 0.35 beyond side. The
    // ball tested below is 0.44 across and can't fit there, so he has to be moved out.
    wall->position = at + Vec3{side + 0.35f + 0.5f, 1.5f, 0};
    wall->add_shape("", Solid::box({1, 3, 3}));
    Ped* const held = game->add<Ped>("Held")->setup_as("tb_tourist", game->world, {xz(at), xz(at)}, 0, {});
    held->base_spd = held->spd = 0;
    held->pause_t = 99;
    held->position = at + Vec3{side + 0.1f, 0, 0.6f};
    game->peds.push_back(held);
    for (int i = 0; i < 6; ++i) game->population._clip_fix();
    static const Solid ball = Solid::sphere(0.22f);
    EXPECT_TRUE(physics::overlaps(ball, {{}, held->position + UP * 0.95f}, C::L_CAR | C::L_WORLD, 1).empty()) << held->position.x - at.x << " " << held->position.z - at.z;
    EXPECT_LT(length(held->position - at), 6);
    held->retire(), wall->retire();
    game->traffic._remove_car(car);
}
