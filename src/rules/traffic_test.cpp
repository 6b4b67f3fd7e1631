/*
 * Lets a played game run and checks how Traffic keeps cars around the player or takes them away.
 * The tests put him somewhere far off, play on so that the rules can act, then count cars by mode
 * or look which handles have gone empty. The numbers they expect lean on the distances in
 * traffic.cpp.
 */
#include "city/world.h"
#include "core/marks.h"
#include "game/played_game.h"
#include "rules/traffic.h"
#include "vehicles/car.h"

#include <algorithm>

class TrafficTest : public PlayedGame {
protected:
    static std::vector<Car*> in_mode(const char* mode) {
        std::vector<Car*> found;
        for (Car* car : alive(game->cars))
            if (car->mode == mode) found.push_back(car);
        return found;
    }
};

TEST_F(TrafficTest, WhatAChaseHasLeftIsGoneOnceHeIsFarAway) {
    struct { const char* mark; const char* mode; bool stays; } const CASES[] = {{"dyn", "parked", false}, {"", "wreck", false}, {"", "parked", true}};
    // Handles, because one turns false when its car is gone, which a bare pointer can't show.
    std::vector<Handle<Car>> cars;
    for (const auto& c : CASES) {
        Car* const car = game->traffic._add_car(SQUARE + Vec3{float(cars.size()) * 5, 0, 6}, 0, {1, 1, 1}, "parked", "sedan");
        car->mark(c.mark), car->mode = c.mode;
        cars.push_back(car);
    }
    play(3);
    for (const Handle<Car>& car : cars) EXPECT_TRUE(car) << "nothing vanishes before his eyes";
    put(game->world->free_ground({-300, 0, 60}, 40), 0);
    play(3);
    for (size_t k = 0; k < cars.size(); ++k) EXPECT_EQ(bool(cars[k]), CASES[k].stays) << CASES[k].mark << " " << CASES[k].mode;
    if (Car* const parked = cars.back().get()) game->traffic._remove_car(parked);
}

TEST_F(TrafficTest, StreetsStayBusyHoweverManyCarsLoseTheirDrivers) {
    play(20);                                    // until all are there
    const std::vector<Car*> before = in_mode("ai");
    const size_t all = game->cars.size();
    ASSERT_GT(before.size(), 15u);
    for (int round = 0; round < 3; ++round) {
        for (Car* car : in_mode("ai")) {
            // _replace finds the "drives" mark on a car that is no longer "ai", turns it into
            // "left" and adds one to _defer_ai.
            car->mode = "parked";
            // A KNOCKED car is passed over by _replace: no substitute is ordered, so this very car
            // has to get back onto a lane.
            if (round == 1) car->mark(marks::KNOCKED, 0.0f), car->ai.seg.clear(), car->hp = 20;           // off the road by a crash
        }
        play(20);
        EXPECT_GT(in_mode("ai").size(), before.size() / 2) << "round " << round;
    }
    // He leaps to x 300, -420, 300, -420: what stays at one end is far out of sight from the
    // other, and _stream takes one "left" car a pass while there are more than 12.
    for (int leap = 0; leap < 4; ++leap) put(game->world->free_ground({leap % 2 ? -420.0f : 300.0f, 0, 60}, 40), 0), play(15);
    EXPECT_LT(game->cars.size(), all + 25) << "cars that were left behind out of sight are taken away";
}

TEST_F(TrafficTest, WhereverHeWakesUpTheStreetsAreBusy) {
    play(20);                                    // until all are there
    ASSERT_GT(in_mode("ai").size(), 15u);
    for (const Vec3 bed : {Vec3{-300, 0, 60}, Vec3{300, 0, -200}, Vec3{60, 0, -560}}) {
        put(game->world->free_ground(bed, 40), 0);
        play(0.1f);
        int around = 0;
        for (const Car* car : in_mode("ai")) {
            const float far = length(car->position - me().position);
            // A cut draws lanes 22 to 130 m around him, so 140 here and 15 below leave some slack.
            around += far < 140;
            EXPECT_GT(far, 15) << "no car stands over his bed";
        }
        EXPECT_GT(around, 15) << bed.x << ", " << bed.z;
    }
}
