/*
 * Plays the vaults, slides and dives of player/vault.cpp with real key presses in emptied streets,
 * one frame at a time, and judges them by where the player ends up and by his timers. put(SQUARE,
 * 0) starts a run, and keys that are pressed are let go again before the checks that follow, so
 * that no run leaks into the next.
 */
#include "characters/humanoid.h"
#include "core/constants.h"
#include "game/played_game.h"
#include "rules/traffic.h"
#include "vehicles/car.h"

// Over what stands in a runner's way, and below it.
class VaultTest : public PlayedGame {
protected:
    void SetUp() override {
        PlayedGame::SetUp();
        empty_the_streets();
    }
    // He sprints at something 7 m ahead; how far he gets in 2 s, m.
    static float sprint() {
        put(SQUARE, 0);
        press(Key::W, true), press(Key::SHIFT, true);
        bool vaulted = false;
        for (int tick = 0; tick < 120; ++tick) stage->frame(), vaulted |= me().vault_t >= 0;
        press(Key::W, false), press(Key::SHIFT, false);
        EXPECT_EQ(me().mask, C::SOLID) << "everything stops him again";
        // Without a vault the answer is 0, however far he got. So a step that he just walks over
        // can't pass for a vault, and more than 8 m means that he leapt and came down beyond the
        // obstacle.
        return vaulted ? me().position.z - SQUARE.z : 0;
    }
};

TEST_F(VaultTest, RunnersVaultWhatReachesToTheirHips) {
    // Walls stand 5 cm deep in the ground, so their tops are at 0.35, 0.75, 1.15 and 1.85 m.
    // Vaults go from 0.55 to 1.65 m, which leaves the two in the middle.
    struct { float high; bool vaults; } const CASES[] = {{0.4f, false}, {0.8f, true}, {1.2f, true}, {1.9f, false}};
    for (const auto& c : CASES) {
        Body* const wall = game->add<Body>();
        wall->moves = Body::NEVER;
        wall->add_shape("", Solid::box({6, c.high, 0.3f}));
        wall->position = SQUARE + Vec3{0, c.high / 2 - 0.05f, 7};
        EXPECT_EQ(sprint() > 8, c.vaults) << c.high << " m";
        wall->retire();
    }
    Car* const car = game->traffic._add_car(SQUARE + Vec3{-1.4f, 0, 7}, PI / 2, {1, 1, 1}, "parked", "sedan");
    EXPECT_GT(sprint(), 8) << "a car's bonnet";
    EXPECT_TRUE(physics::overlaps(Solid::capsule(0.3f, 1.6f), {{}, me().position + UP}, C::L_CAR, 1, {&me()}).empty()) << "he lands clear of it";
    game->traffic._remove_car(car);
}

TEST_F(VaultTest, SlidesOutOfASprintAndDivesWithAGun) {
    put(SQUARE, 0);
    EXPECT_FALSE(me().start_slide()) << "nobody slides from a stand";
    me().velocity = {0, 0, 6.7f};
    press(Key::W, true), press(Key::SHIFT, true);
    play(0.4f);
    const Vec3 from = me().position;
    press(Key::X, true), stage->frame(), press(Key::X, false);
    EXPECT_GT(me().slide_t, 0);
    play(50 / 60.0f);
    press(Key::W, false), press(Key::SHIFT, false);
    // From 6.7 m/s he slides off at 1.15 times that, 7.7 m/s, and the factor falls from 1.05 to
    // 0.45, 0.75 on average: about 4.6 m in 0.8 s, and a little running after it.
    EXPECT_NEAR(length(level(me().position - from)), 4.7f, 0.8f);

    put(SQUARE, 0);
    me().select_weapon(2);
    me().force_aim = true;
    play(0.7f);
    const Vec3 stood = me().position;
    me().force_inp = {1, 0};
    press(Key::SPACE, true), stage->frame(), press(Key::SPACE, false);
    me().force_inp = {}, me().force_aim = false;
    EXPECT_GT(me().sd_t, 0);
    while (me().sd_t > 0) stage->frame();
    EXPECT_GT(me().position.x - stood.x, 3) << "to his left";
    stage->frame();
    EXPECT_TRUE(me().aiming) << "on his back he shoots on";
    while (me().sd_land > 0) stage->frame();
    me().select_weapon(0);
}

TEST_F(VaultTest, WhoGetsIntoACarInTheMiddleOfALeapStaysThere) {
    Car* const car = game->traffic._add_car(SQUARE + Vec3{-1.4f, 0, 7}, PI / 2, {1, 1, 1}, "parked", "sedan");
    put(SQUARE, 0);
    press(Key::W, true), press(Key::SHIFT, true);
    // Stops at the first frame of the leap, so that he gets in with vault_t still running.
    for (int tick = 0; tick < 120 && me().vault_t < 0; ++tick) stage->frame();
    press(Key::W, false), press(Key::SHIFT, false);
    ASSERT_GE(me().vault_t, 0);
    me().enter_car(car);
    while (me().enter_t > 0) stage->frame();
    // A leap that went on would set his position between its old ends near SQUARE, far short of
    // the 30 m asked for below.
    car->position = SQUARE + Vec3{0, 0, 40};
    me().exit_car(true);
    play(1);
    EXPECT_GT(me().position.z, SQUARE.z + 30) << "he gets out where the car is now";
    game->traffic._remove_car(car);
}
