/*
 * Turns the running game into a fixed, crowded street. It halts the steps of the game and its
 * captures, clears out cars and people, and then sets up parked cars in two lines and the people
 * in a grid.
 */
#include "diagnostics/busy_street.h"

#include "characters/humanoid.h"
#include "core/game.h"
#include "diagnostics/capture.h"
#include "pedestrians/ped.h"
#include "rules/traffic.h"
#include "vehicles/car.h"

#include "platform/random.h"

void make_busy(Game& game, int people) {
    constexpr int CARS = 11, IN_A_ROW = 10;
    constexpr Vec2 MIDDLE{-35, -5}, REACH{18, 60};
    game.steps = false;
    for (Capture* picture : game.all<Capture>()) picture->steps = false;               // it only looks down the street
    // Goes over a copy, so that the removal may change the game's own list.
    for (Car* car : alive(std::vector(game.cars))) game.traffic._remove_car(car);
    for (Ped* one : alive(std::vector(game.peds))) one->retire();

    luck = Random(196);                          // the same cars and people, whatever chance has dealt before
    for (int i = 0; i < CARS; ++i)
        game.traffic._add_car({i % 2 ? -31.5f : -38.5f, 0, -30 + float(i) * 7}, i % 2 ? 0 : PI, {0.9f, 0.3f, 0.3f}, "parked", "");
    // Rounded up: 25 people make 3 rows. With nobody it is 0, but then the loop that divides by it
    // doesn't run.
    const int rows = (people + IN_A_ROW - 1) / IN_A_ROW;
    for (int i = 0; i < people; ++i) {
        Ped* const one = game.add<Ped>("Ped")->setup(game.world, {MIDDLE, MIDDLE}, 0, i % 2, {});
        game.peds.push_back(one);
        one->civ_init();
        // Of 25 people number 12 is in row 1, place 2, and so stands at -36.2, -20.
        const Vec2 at = MIDDLE + REACH * Vec2{float(i / IN_A_ROW) / float(rows) - 0.4f, float(i % IN_A_ROW) / IN_A_ROW - 0.45f};
        one->respawn({at, at + Vec2{0, i % 2 ? 12.0f : -12.0f}});
        one->_stand_at(at);
        one->_show_here();
    }
}
