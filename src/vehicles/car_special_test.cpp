/*
 * Checks the special vehicles in the running city: that they stand still and clear of obstacles
 * where they were put, and that each one driven here reaches the speed, turn, climb or sink rate
 * expected of it. The tests place a vehicle, seat the player without the wait at the door, hold
 * pedals or keys for some seconds and then read the car's state. Pedals and keys outlast a test,
 * so the teardown lets go of them.
 */
#include "vehicles/car.h"

#include "city/world.h"
#include "core/constants.h"
#include "core/played_game.h"
#include "pedestrians/ped.h"
#include "rules/fleet.h"
#include "rules/traffic.h"

#include "platform/random.h"

#include <gtest/gtest.h>

#include <algorithm>

// By sea, by air, by tank, in the whole city without a screen.

namespace {

class SpecialTest : public PlayedGame {
protected:
    void SetUp() override {
        ASSERT_TRUE(game->started) << "the studio has made no city yet: build/studio make";
        // A fixed seed makes every run draw the same numbers.
        luck = Random(196);
        for (Ped* person : alive(game->peds)) person->retire();
        game->peds.clear();
        game->traffic._defer_ai = 0;
        PlayedGame::SetUp();
    }
    void TearDown() override {
        // The pedals are static and the player stays in the game, so either would carry over into
        // the next test.
        Car::touch_in = {};
        for (const Key key : {Key::C, Key::E, Key::F, Key::SPACE}) press(key, false);
        if (me().car) me().exit_car(true);
        PlayedGame::TearDown();
    }

    // Counts down through the living cars of that kind: number 0 is the first, 1 the second, and
    // nullptr comes back when there are too few.
    static Car* the(const std::string& kind, int number = 0) {
        for (Car* car : alive(game->cars))
            if (car->kind == kind && number-- == 0) return car;
        return nullptr;
    }
    static void sit_in(Car* car) {
        me().enter_car(car);
        me().enter_t = 0;
        stage->frame();
    }
    static void drive(Pedals pedals, float seconds) {
        Car::touch_in = pedals;
        play(seconds);
    }
    static Car* over_the_bay(const std::string& kind, float height) {
        Car* const car = game->traffic._add_car({2400, 0, 0}, PI, {1, 1, 1}, "parked", kind);
        sit_in(car);
        car->position.y = height;
        return car;
    }
};

}  // namespace

TEST_F(SpecialTest, TheyWaitAtTheirPlaces) {
    EXPECT_EQ(game->fleet.boat_spots.size(), 12u);
    EXPECT_TRUE(the("ambulance") && the("firetruck") && the("police"));
    EXPECT_TRUE(the("heli", 0) && the("heli", 1) && the("plane") && the("glider") && the("tank"));
    for (const char* kind : {"boat", "heli", "plane", "glider", "tank", "ambulance", "firetruck", "police"})
        for (int k = 0; Car* const car = the(kind, k); ++k) {
            // Beyond x 2000 lies the water where the other test puts its vehicles; those have no
            // place to keep.
            if (car->position.x > 2000) continue;
            const Vec3 before = car->position;
            play(0.5f);
            EXPECT_LT(length(car->position - before), kind == std::string("boat") ? 0.3f : 0.02f) << kind << " " << k << " stands still at " << before.x << " " << before.z;
            // The box reaches from 0.7 to 1.9 m above the car's position and is a little narrower
            // and shorter than its hull, so the ground and a close neighbour do not count as
            // overlaps.
            const Transform box{basis(Vec3{0, car->heading, 0}), car->position + UP * 1.3f};
            for (const Hit& hit : physics::overlaps(Solid::box({2 * car->hull.x - 0.2f, 1.2f, 2 * car->hull.y - 0.3f}), box, C::L_WORLD | C::L_CAR | C::L_PROP, 8, {car}))
                ADD_FAILURE() << kind << " " << k << " at " << before.x << " " << before.y << " " << before.z << " stands in " << hit.body->name << " " << hit.deep;
        }
}

TEST_F(SpecialTest, EachMovesAsItsKindDoes) {
    // Allows 4 percent either way: 38 m/s may be 36.5 to 39.5.
    const auto near = [](float is, float should, const char* what) { EXPECT_NEAR(is, should, 0.04f * should) << what; };
    Car* car = over_the_bay("heli", 60);
    car->rotor = 1;
    drive({1, 0, false}, 8);
    near(car->spd, 38, "helicopter forwards");
    press(Key::S, true), drive({}, 9), press(Key::S, false);
    near(-car->spd, 12, "backwards");
    const float low = car->position.y, faces = car->heading;
    drive({0, 0, true}, 2), near(car->alt_v, 9, "up");
    EXPECT_GT(car->position.y, low + 10);
    // The first second brings the turn up to its full rate; the heading gained in the next one is
    // then the rate in rad/s.
    drive({0, 1, false}, 1);
    const float from = car->heading;
    play(1), near(car->heading - from, 1.2f, "turning");
    EXPECT_GT(car->heading, faces);
    me().exit_car(true);

    car = over_the_bay("plane", 100);
    // It is set down in mid-air, so it gets flying speed and full throttle before the first frame.
    car->spd = 50, car->thr_set = 1;
    drive({1, 0, false}, 25);
    near(car->spd, 65.5f, "plane, level");
    drive({1, 1, false}, 1);
    const float turned_from = car->heading;
    play(1), near(car->heading - turned_from, 0.55f, "plane, turning");
    me().exit_car(true);

    car = over_the_bay("glider", 100);
    car->spd = 14;
    drive({}, 1);
    const float high = car->position.y;
    play(5), near((high - car->position.y) / 5, 1, "glider sinks");
    me().exit_car(true);

    Car* const boat = game->fleet.boat_spots[0].first.get();
    ASSERT_TRUE(boat);
    boat->position = {2200, C::SEA_Y, 0}, boat->heading = PI;
    sit_in(boat);
    drive({1, 0, false}, 25);
    near(boat->spd, 32, "boat");
    me().exit_car(true);

    Car* const tank = the("tank");
    sit_in(tank);
    tank->heading = PI / 2;
    tank->mark("harness_drive");
    drive({1, 0, false}, 0.1f);
    int shells = 0;
    // Asks for a shot in every frame and counts the ones granted. With the first at once and 2.6 s
    // between them, the tenth falls at 23.4 s and an eleventh would be due only when the 26 s are
    // over.
    for (int i = 0; i < 60 * 26; ++i) stage->frame(), shells += tank->tank_fire();
    EXPECT_EQ(shells, 10) << "a shell every 2.6 s";
}
