// Where land ends, a car stops, and the player gets it away again.
#include "city/world.h"
#include "game/played_game.h"
#include "rules/traffic.h"
#include "vehicles/car.h"

using ShoreTest = PlayedGame;

// Water lies before its nose and behind its tail.
TEST_F(ShoreTest, ACornerOfTheShoreHoldsNobody) {
    for (const float throttle : {1.0f, -1.0f}) {
        Car* const car = game->traffic._add_car({15.95f, game->world->ground_base(15.95f, 140.95f), 140.95f}, 1.75f, {}, "parked", "moto");
        ASSERT_FALSE(game->world->is_walkable(16.5f, 140.95f));
        ASSERT_FALSE(game->world->is_walkable(15.95f, 141.5f));
        me().position = car->entry_xf().origin;
        me().enter_car(car);
        me().enter_t = 0;
        const Vec3 from = car->position;
        Car::touch_in = {throttle, 0, false};
        play(4);
        Car::touch_in = {};
        EXPECT_GT(length(level(car->position - from)), 4) << (throttle > 0 ? "forwards" : "backwards");
        me().exit_car(true);
        game->traffic._remove_car(car);
    }
}
