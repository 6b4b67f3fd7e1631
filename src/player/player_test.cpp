/*
 * Plays the game by key, mouse and clock and checks what becomes of the player as he runs, jumps,
 * rides, swims, shoots, falls and dies. A test sets its scene with put, a car from the traffic or
 * a bare Body, holds keys with press, lets time pass with play (seconds) or stage->frame (one
 * tick), and then reads me(). Some write fields such as enter_t, fire_cd or swim_t to reach a
 * state without playing up to it. Added cars and bodies are taken away again at the end, and tests
 * that run several cases mostly play on a little between them, so that one case is over before the
 * next begins.
 */
#include "characters/humanoid.h"
#include "city/kerbs.h"
#include "city/world.h"
#include "core/constants.h"
#include "frontend/hud.h"
#include "game/played_game.h"
#include "player/bullet_time.h"
#include "pose/pose_mod.h"
#include "rules/death.h"
#include "rules/guide.h"
#include "rules/traffic.h"
#include "vehicles/car.h"

#include "platform/camera.h"
#include "platform/print.h"
#include "platform/random.h"
#include "platform/scene.h"

class PlayerTest : public PlayedGame {};

TEST_F(PlayerTest, RunsSprintsAndTurnsWithTheCamera) {
    empty_the_streets();                         // nobody to run into
    const Vec3 from = me().position;
    press(Key::W, true);
    play(2);
    EXPECT_NEAR(length(level(me().velocity)), 4.4f, 0.2f);
    // At 4.4 m/s two seconds would make 8.8 m; 5 leaves him time to get up to speed. The 2.1 is
    // the heading he begins with, for nothing here turns him.
    EXPECT_GT(dot(me().position - from, C::fwd(2.1f)), 5) << "ahead is where the camera looks";
    press(Key::SHIFT, true);
    play(2);
    EXPECT_NEAR(length(level(me().velocity)), 6.7f, 0.3f);
    EXPECT_NEAR(me().position.y, game->world->ground_base(me().position.x, me().position.z), 0.05f) << "feet on the ground";
}

// From the walk over the kerb onto the street, and back again.
TEST_F(PlayerTest, WalksOnThePavingAsItRises) {
    empty_the_streets();
    const Vec2 here = xz(me().position);
    // While out is still zero no kerb has been picked, so the first that qualifies is taken at
    // whatever distance.
    Vec2 face, out;
    // Wants a stretch at full height and longer than 6 m, and takes its middle: that leaves more
    // than 3 m of straight kerb on either hand, so he crosses the face and not an end or a ramp.
    for (const Kerb& kerb : kerbs())
        for (size_t k = 1; k < kerb.line.size(); ++k)
            if (kerb.high[k] == 1 && length(kerb.line[k] - kerb.line[k - 1]) > 6 && (out == Vec2{} || length(kerb.line[k] - here) < length(face - here)))
                face = lerp(kerb.line[k], kerb.line[k - 1], 0.5f), out = kerb.out[k];
    // out points to the street. With side -1 he starts 2.2 m behind the face, on the walk, and
    // heads out; with 1 he starts in the street and heads back.
    for (const float side : {-1.0f, 1.0f}) {
        const Vec2 from = face + out * (side * 2.2f);
        put({from.x, game->world->ground_base(from.x, from.y), from.y}, heading_of(out * -side));
        press(Key::W, true);
        float highest = 0;
        // 70 ticks at 4.4 m/s are about 5 m at most, enough to cross the face 2.2 m ahead and go
        // on for a bit.
        for (int tick = 0; tick < 70; ++tick) {
            play(1 / 60.0f);
            const Vec3 at = me().position;
            ASSERT_NEAR(at.y, game->world->ground_base(at.x, at.z), 0.05f) << "after " << tick << " ticks from the " << (side < 0 ? "walk" : "street");
            // ground_base counts the paving and terrain_h does not, so the greatest gap between
            // his feet and the terrain is the height of the kerb, whichever way he crosses.
            highest = std::max(highest, at.y - game->world->terrain_h(at.x, at.z));
        }
        press(Key::W, false);
        EXPECT_NEAR(highest, KERB_HIGH, 0.04f);
    }
}

TEST_F(PlayerTest, TheCameraBacksOffBeforeHim) {
    empty_the_streets();
    put(SQUARE, 2.1f);
    // S runs him towards the camera, which has to retreat as fast as he comes.
    press(Key::S, true), press(Key::SHIFT, true);
    play(2);
    EXPECT_GT(length(level(me().velocity)), 5);
    EXPECT_GT(length(level(me().cam->world_place().origin - me().position)), 1.3f) << "or he runs out of the picture";
}

TEST_F(PlayerTest, StopsARunInItsOwnTimeUnlessHeGoesOn) {
    empty_the_streets();
    // The same stop twice: once he is left alone, once he is sent back the other way while the
    // stopping clip still plays.
    for (const bool goes_on : {false, true}) {
        put(SQUARE, 2.1f);
        press(Key::W, true), press(Key::SHIFT, true);
        play(1.5f);
        press(Key::W, false), press(Key::SHIFT, false);
        play(0.2f);
        EXPECT_EQ(me().hum->act_clip, "mx_run_to_stop");
        // Taken once the clip has begun, so that what he still slides before it does not count
        // against the planted foot.
        const Vec3 here = me().position, foot = me().hum->bone_pos("LeftToeBase");
        press(Key::S, goes_on);
        play(0.5f);
        EXPECT_TRUE(goes_on || length(me().hum->bone_pos("LeftToeBase") - foot) < 0.01f) << "his feet stand";
        // Positive is back towards the camera. Half a second of S must already have brought him
        // about 0.9 m that way: the clip may not hold him until it is over.
        EXPECT_NEAR(dot(here - me().position, C::fwd(2.1f)), goes_on ? 0.9f : 0.0f, 0.3f);
        press(Key::S, false);
        play(1);
    }
}

// Straight into things at a run: what is narrow costs him no more than a moment, and a wall stops him.
TEST_F(PlayerTest, StepsRoundWhatIsNarrow) {
    empty_the_streets();
    struct Thing { Vec3 size, at; };             // at: m to his left, up and ahead
    // The bodies stand at heading 0, so left is +x and ahead is +z. At 0.35 he runs aslant into
    // the window, whose face is at 0.8 m, and along it into the pot. Between the parasol's pole
    // and a lounger there are only 0.35 m, less than he is wide, so he must go round the outside,
    // 1.1 m off the middle; aside is how far he may stray.
    const struct { const char* what; float heading, aside; std::vector<Thing> things; } CASES[] = {
        {"a lamp post", 0, 0.7f, {{{0.24f, 5, 0.24f}, {0, 2.5f, 4}}}},
        {"a pot at a shop window", 0.35f, 3, {{{0.4f, 4, 16}, {1, 2, 5}}, {{0.6f, 0.64f, 0.6f}, {0.45f, 0.32f, 5}}}},
        {"a parasol between two loungers", 0, 2.5f, {{{0.1f, 2, 0.1f}, {0, 1, 4}}, {{0.7f, 1, 2}, {0.75f, 0.5f, 4.2f}}, {{0.7f, 1, 2}, {-0.75f, 0.5f, 4.2f}}}},
    };
    press(Key::W, true);
    for (const auto& c : CASES) {
        Body* const there = game->add<Body>();
        there->moves = Body::NEVER;
        for (const Thing& thing : c.things) there->add_shape("", Solid::box(thing.size), thing.at);
        there->position = SQUARE;
        put(SQUARE, c.heading);
        play(3.2f);
        const Vec3 went = me().position - SQUARE;
        // The things stand 4 to 5 m ahead, so beyond 6 he is past them. 3.2 s would take him some
        // 14 m in the open, which leaves plenty for the detour.
        EXPECT_GT(went.z, 6) << c.what;
        EXPECT_LT(std::abs(went.x), c.aside) << c.what;
        there->retire();
    }
    // W is still down from the cases above. He gets 1.5 s to reach the wall, and after that he may
    // neither creep along it nor slip round the corner.
    const struct { const char* what; Vec3 from; float heading; } walls[] = {
        {"the hotel", {-6, 0.2f, 0}, 0},
        {"a house, near its corner", {318.1f, 0.2f, -181.5f}, 0.09f},
        {"another one", {-22.4f, 0.2f, -233.3f}, -3.13f},
    };
    for (const auto& wall : walls) {
        put(wall.from, wall.heading);
        play(1.5f);
        const Vec3 here = me().position;
        play(2);
        EXPECT_LT(length(me().position - here), 0.1f) << wall.what;
    }
}

TEST_F(PlayerTest, TheViewStaysBehindHimAlongAWall) {
    empty_the_streets();
    put({-482.7f, 0.1f, 54.6f}, 1.57f);
    play(0.5f);
    press(Key::W, true);
    for (int tick = 0; tick < 180; ++tick) {
        // 45 ticks one way and 45 back cancel out, so the view sways without turning away for
        // good. It goes through Player::hear like a real mouse.
        input::send({.kind = Event::MOTION, .moved = {tick % 90 < 45 ? -1.5f : 1.5f, 0}});       // away from it, and back
        stage->frame();
        ASSERT_GT(length(level(me().cam->world_place().origin - me().position)), 1.2f) << "tick " << tick;
    }
}

TEST_F(PlayerTest, TheViewStaysBelowAnAwningAsHeGetsOut) {
    empty_the_streets();
    Car* const car = game->traffic._add_car({-157, 0.2f, 164}, 0, {}, "parked", "sedan");
    // An enter_t of 0 skips the walk to the door and the climbing in.
    me().enter_car(car), me().enter_t = 0;
    me().cam_yaw = PI;
    play(0.5f);
    const auto height = [&] { return me().cam->lens().origin.y; };
    const float seated = height();
    me().exit_car();
    // Without this the loop below could run no round at all and the test would pass having looked
    // at nothing.
    ASSERT_GT(me().exit_t, 0);
    while (me().exit_t > 0) {
        stage->frame();
        // Each frame counts, not just the last: the view may rise with him by 0.3 m at most, or it
        // would come up through the awning.
        ASSERT_LT(height(), seated + 0.3f) << me().exit_t << " s before he stands";
    }
    game->traffic._remove_car(car);
}

TEST_F(PlayerTest, TwoPressesInAHurryAreOne) {
    // One on either side of HURRY, 0.7 s. After 0.3 s the second press is swallowed and he stays
    // in; after 1 s it lets him out.
    for (const float later : {0.3f, 1.0f}) {
        Car* const car = game->traffic._add_car(SQUARE + C::right(2.1f) * 2.5f, 2.1f, {}, "parked", "sedan");
        put(SQUARE, 2.1f);
        press(Key::F, true), press(Key::F, false);
        play(later);
        press(Key::F, true), press(Key::F, false);
        stage->frame();
        EXPECT_EQ(me().car.get() == car, later < 0.7f) << later << " s later";
        // He has to be out before the car is removed. The second played below also outlasts HURRY,
        // or the next case's first press would be taken for a repeat.
        me().exit_car(true);
        game->traffic._remove_car(car);
        play(1);
    }
}

// Off his motorbike: over a car or its corner if he gets past it, else off to the side; never into it, and up again.
TEST_F(PlayerTest, ARiderFliesOverWhatIsLow) {
    // turned is how the other car stands to his way: PI / 2 shows him its flank, 0 its tail. The
    // van is too high to clear, so he has to end up short of its middle.
    struct { const char* meets; float turned, speed; bool over; } const CASES[] = {      // rad, m/s
        {"sedan", PI / 2, 12, true}, {"sedan", PI / 2, 30, true}, {"sports", 0, 22, true}, {"sedan", 0, 14, true}, {"van", PI / 2, 20, false}};
    for (const auto& c : CASES) {
        empty_the_streets();
        const Vec3 way = C::fwd(2.1f);
        Car* const stands = game->traffic._add_car(SQUARE + way * 6, 2.1f + c.turned, {}, "parked", c.meets);
        Car* const bike = game->traffic._add_car(SQUARE, 2.1f, {}, "parked", "moto");
        me().health = 100;
        me().enter_car(bike);
        me().enter_t = 0;
        play(0.1f);
        // Set only once he sits on it: the parked bike then runs straight at the car 6 m ahead.
        bike->spd = c.speed;
        for (int tick = 0; tick < 90 && me().car; ++tick) play(1 / 60.0f);
        ASSERT_FALSE(me().car) << c.meets << " " << c.speed;
        // Signed along his way: below 0 he has not passed the car's middle yet, above 0 he is
        // beyond it.
        const auto ahead = [&] { return dot(me().position - stands->position, way); };
        const auto beside = [&] { return std::abs(dot(me().position - stands->position, left_of(way))); };
        const auto head = [&] { return me().hum->bone_pos("Head").y - me().position.y; };
        int lies = 0;
        for (int tick = 0; tick < 90; ++tick) {
            play(1 / 60.0f);
            // A head less than half a metre above his feet means that he lies.
            if (head() < 0.5f) {
                ++lies;
                EXPECT_EQ(prompt(*game), "") << "he can't mount it lying down";
            }
            // Right over the middle of the car his hips must be higher than its roof, or he would
            // be flying through it.
            if (std::abs(ahead()) < 0.4f && beside() < 0.8f && c.over) { EXPECT_GT(me().hum->bone_pos("Hips").y - me().position.y, 1.3f) << c.meets << " " << c.speed; }
        }
        EXPECT_EQ(ahead() > 0, c.over) << c.meets << " " << c.speed;
        // The capsule is 1.7 m high with its middle 0.95 m up, so it begins 0.1 m above his feet.
        EXPECT_TRUE(physics::overlaps(Solid::capsule(0.3f, 1.7f), {{}, me().position + UP * 0.95f}, C::L_CAR).empty()) << c.meets << " " << c.speed;
        // More than 30 ticks is over half a second on the ground.
        EXPECT_GT(lies, 30) << "nobody rolls off and runs on: " << c.meets << " " << c.speed;
        play(1.2f);
        EXPECT_GT(head(), 1.3f) << "on his feet: " << c.meets << " " << c.speed;
        game->traffic._remove_car(stands), game->traffic._remove_car(bike);
        play(0.1f);
    }
}

TEST_F(PlayerTest, ThePromptNamesWhatHeCanRide) {
    struct { const char *kind, *says; } const CASES[] = {{"van", "F – get in the car"}, {"heli", "F – get in the helicopter"}, {"moto", "F – get on the motorbike"}};
    for (const auto& c : CASES) {
        Car* const car = game->traffic._add_car(SQUARE + C::right(2.1f) * 2, 2.1f, {}, "parked", c.kind);
        put(SQUARE, 2.1f);
        EXPECT_EQ(prompt(*game), c.says);
        me().enter_car(car), me().enter_t = 0;
        play(0.1f);
        me().exit_car();
        EXPECT_EQ(prompt(*game), "") << "F does nothing before he is out";
        while (me().exit_t > 0) stage->frame();
        // The prompt is back before the next two states are tried, so when it goes again it is
        // they that hide it and not the distance to the car.
        EXPECT_EQ(prompt(*game), c.says);
        me().hum->pose->act = "hands_up";
        EXPECT_EQ(prompt(*game), "") << "he is being arrested";
        me().hum->pose->act.clear();
        // Comes last because it is not undone: the car is removed right after.
        car->drown_t = 0;
        EXPECT_EQ(prompt(*game), "") << "it sinks";
        game->traffic._remove_car(car);
        stage->frame();
    }
}

TEST_F(PlayerTest, AHeldJumpGoesHigher) {
    const auto height = [&](bool held) {
        press(Key::SPACE, true);
        // One frame with the key down starts the jump in both cases; only letting go early makes
        // the lower one.
        stage->frame();
        if (!held) press(Key::SPACE, false);
        float top = 0;
        for (int i = 0; i < 60; ++i) stage->frame(), top = std::max(top, me().position.y);
        press(Key::SPACE, false);
        play(0.5f);
        return top - game->world->ground_base(me().position.x, me().position.z);
    };
    EXPECT_NEAR(height(true), 0.60f, 0.06f);
    EXPECT_NEAR(height(false), 0.50f, 0.06f);
}

TEST_F(PlayerTest, AJumpWaitsAMomentForTheGround) {
    // Taking a tick as 1/60 s: at 3 he has been in the air for 0.05 s, and JUMP_BUF, 0.15 s, would
    // run out long before he lands, so he must still jump from the air. At 8 it is 0.13 s, over
    // the 0.12 that _space asks for, with 11 ticks or 0.18 s to fall: that makes a flip. At 13
    // only 6 ticks or 0.1 s are left, so the jump is kept for the landing.
    struct { const char* when; int pressed_at; bool jumps; } const CASES[] = {       // ticks; a fall from 2 m takes 19
        {"just off the edge", 3, true}, {"in the air", 8, false}, {"almost down", 13, true},
    };
    for (const auto& c : CASES) {
        put(SQUARE + UP * 2, 2.1f);
        float rises = 0;
        for (int tick = 0; tick < 40; ++tick) {
            if (tick == c.pressed_at) press(Key::SPACE, true);
            if (tick == c.pressed_at + 1) press(Key::SPACE, false);
            stage->frame();
            rises = std::max(rises, me().velocity.y);
        }
        // Falling never gives him upward speed; more than 3 m/s means a real jump.
        EXPECT_EQ(rises > 3, c.jumps) << c.when;
        play(0.5f);
    }
}

TEST_F(PlayerTest, WhatIsOutOfRangeIsClamped) {
    const float zoom = me().zoom_k;
    for (const float factor : {100.0f, 0.001f}) {
        me().zoom_by(factor);
        EXPECT_NEAR(me().zoom_k, factor > 1 ? 3.4f : 0.7f, 0.001f);
    }
    // zoom_by multiplies, so the old value divided by the present one brings it back exactly, as
    // long as it lies within the limits.
    me().zoom_by(zoom / me().zoom_k);
    const int who = me().char_id;
    me().select_weapon(2);
    me().hum->visible = false;
    // 99 is past the last character and ends at 6. The new body must take over what the old one
    // showed: whether it is visible, and the weapon in its hand.
    me().set_character(99);
    EXPECT_EQ(me().char_id, 6);
    EXPECT_FALSE(me().hum->visible) << "hidden as the old body was";
    EXPECT_EQ(me().hum->pose->weapon, "pistol");
    // From 0 up he swims, below 0 he does not; that is why it goes back to -1 afterwards.
    me().swim_t = 0;
    me().set_character(who);
    EXPECT_EQ(me().hum->pose->weapon, "none") << "a swimmer needs his hands";
    me().swim_t = -1;
    me().hum->visible = true;
}

TEST_F(PlayerTest, ArmourTakesMostOfABlowAndDeathEndsInHospital) {
    // Armour takes 70% of a blow as long as it lasts. Of 40 it takes 28, leaving 22, and 12 reach
    // his health. Of 20 it should take 14 but has only 10, so the other 10 go through. With none
    // he takes all 30.
    struct { float armor, hit, armor_left, health_left; } const CASES[] = {{50, 40, 22, 88}, {10, 20, 0, 90}, {0, 30, 0, 70}};
    for (const auto& c : CASES) {
        me().health = 100, me().armor = c.armor;
        me().damage(c.hit);
        EXPECT_NEAR(me().armor, c.armor_left, 0.01f) << c.hit;
        EXPECT_NEAR(me().health, c.health_left, 0.01f) << c.hit;
    }
    me().cash = 1234;
    me().damage(1000);
    EXPECT_GT(game->death.wasted_t, 0);
    // Long enough for the death scene to end and for him to be put down at the hospital, healed
    // and 500 poorer.
    play(4.2f);
    EXPECT_EQ(me().health, 100);
    EXPECT_EQ(me().cash, 734);
    // Looked up after he has been moved, so it is the one he stands at and not the one nearest to
    // where he died.
    const SpecialPlace* hospital = game->_nearest_special("hospital", me().position);
    play(0.5f);
    // cam_yaw is the side the camera is on, half a turn from where it looks, hence the PI.
    EXPECT_NEAR(angle_between(me().heading, me().cam_yaw + PI), 0, 0.01f) << "he looks into the street";
    EXPECT_LT(length(level(me().position - hospital->door)), 1);
}

TEST_F(PlayerTest, WhoDiesOnHisWayIntoACarFallsThere) {
    Car* const car = game->traffic._add_car(me().position + Vec3{2.5f, 0, 0}, 0, {}, "parked", "sedan");
    me().enter_car(car);
    play(0.5f);
    // He already counts as having the car but still stands beside it, so his position has to be
    // his own and not the seat's.
    ASSERT_TRUE(me().at_door());
    const Vec3 at = me().position;
    EXPECT_EQ(game->player_world_pos(), at) << "there they shoot at";
    me().damage(1000);
    // Dying on the way must let go of the car, or his body would be carried into it.
    EXPECT_FALSE(me().car.get());
    play(1);
    EXPECT_LT(length(level(me().position - at)), 0.1f);
    // Cuts the death scene short, so that he is back on his feet before the car goes.
    game->death.wasted_t = 0.01f;
    play(0.1f);
    game->traffic._remove_car(car);
}

TEST_F(PlayerTest, FallsHurtWhoDoesNotRoll) {
    struct { const char* when; float height, run, harm; } const CASES[] = {
        {"off a wall", 3, 0, 0},
        {"off a house", 5.5f, 0, 27},
        {"off a house in a run: he rolls", 5.5f, 6, 0},
    };
    empty_the_streets();                         // or he may land on somebody
    play(2);                                     // whatever he did before is over
    for (const auto& c : CASES) {
        put(SQUARE + UP * c.height, 2.1f);
        // Has to come after put, which sets him down anew. W keeps the run going until he lands.
        me().velocity = C::fwd(2.1f) * c.run;
        press(Key::W, c.run > 0);
        // Without armour the whole harm shows in his health. The loop below stops a metre up, and
        // the 0.3 s after it cover the rest of the fall and the landing.
        me().health = 100, me().armor = 0;
        while (me().position.y > 1) stage->frame();
        play(0.3f);
        EXPECT_NEAR(100 - me().health, c.harm, 4) << c.when;
        EXPECT_EQ(me().hum->act_clip == "mx_land_roll", c.run > 0) << c.when;
        press(Key::W, false);
        // Lets a roll run out before he is lifted again.
        play(2);
    }
}

TEST_F(PlayerTest, GunsEmptyLoadAndSpread) {
    me().select_weapon(2);
    me().ammo["pistol"] = {1, 20};
    play(0.6f);
    EXPECT_NEAR(me().spread_now(), 1.9f, 0.05f);
    me().force_aim = true;
    play(0.1f);
    // Aiming narrows the spread to three tenths: 1.9 * 0.3 = 0.57.
    EXPECT_NEAR(me().spread_now(), 0.57f, 0.02f);
    me().force_fire = true;
    play(0.1f);
    EXPECT_EQ(me().ammo["pistol"].loaded, 0);
    play(0.3f);
    // Asked for anew, because the first shot used up the request.
    me().force_fire = true;                      // clicks, and loads by itself
    play(0.1f);
    // A full magazine is 17, taken from the 20 in reserve, which leaves 3.
    EXPECT_EQ(me().ammo["pistol"].loaded, 17);
    EXPECT_EQ(me().ammo["pistol"].reserve, 3);
    me().select_weapon(9);
    EXPECT_EQ(me().weapon(), "pistol") << "an uzi must be found first";
    ASSERT_FALSE(game->hud->notes.empty());
    // A find that gives 0 means the note begins with these words.
    EXPECT_EQ(game->hud->notes.back().text.find("You don't have the Micro SMG yet"), 0u);
    // With a direction the choice passes over what he lacks instead of refusing it, as the wheel
    // needs. Upwards from 14 he owns nothing, so it comes round to empty hands.
    me().select_weapon(14, 1);
    EXPECT_EQ(me().weapon(), "none") << "the wheel goes round";
}

// A click before the cooldown ends is remembered for a gun, and for nothing else.
TEST_F(PlayerTest, AClickWaitsForTheGunAlone) {
    struct { int slot; bool waits; } const CASES[] = {{2, true}, {1, false}, {5, false}};
    for (const auto& c : CASES) {
        me().select_weapon(c.slot);
        play(1);
        const auto rounds = me().ammo["pistol"].loaded + me().ammo["grenade"].loaded;
        // The click falls into the last 0.1 s of a cooldown. A gun keeps it for CLICK_LASTS, 0.14
        // s, so after 0.12 s it has fired and a new cooldown runs; for the others the click is
        // gone and the old cooldown has simply ended.
        me().fire_cd = 0.1f;
        click(Mouse::LEFT);
        play(0.12f);
        EXPECT_EQ(me().fire_cd > 0, c.waits) << me().weapon();
        play(1);
        // Only the gun may have used a round; a late throw would show here as well.
        EXPECT_EQ(me().ammo["pistol"].loaded + me().ammo["grenade"].loaded < rounds, c.waits) << me().weapon();
        click(Mouse::LEFT);
        play(0.05f);
        EXPECT_GT(me().fire_cd, 0) << "a click that is over before the next step counts all the same: " << me().weapon();
        play(1);
    }
}

TEST_F(PlayerTest, SwimsOutAndClimbsBack) {
    const World& world = *game->world;
    Vec3 shore = NOWHERE;
    float out = 0;
    // Goes east along z = -60 in half metres, from x = 40 to just short of 220, and stops at the
    // first water, which is the foot of the wall. PI / 2 faces east, away from it.
    for (int k = 0; k < 360 && !somewhere(shore); ++k) {     // the marina's wall east of the square
        const float x = 40 + float(k) * 0.5f;
        if (!world.is_water(x, -60)) continue;
        shore = {x, 0, -60};
        out = PI / 2;
    }
    ASSERT_TRUE(somewhere(shore));
    // 6 m out and below the surface, so that he swims at once.
    put({shore.x + 6, -0.9f, shore.z}, out);
    play(0.5f);
    EXPECT_GE(me().swim_t, 0);
    put(me().position, -out);                    // back to the wall
    press(Key::W, true);
    play(8);
    EXPECT_LT(me().swim_t, 0) << "climbed out at " << me().position.x << " " << me().position.z;
    EXPECT_TRUE(world.is_walkable(me().position.x, me().position.z));
}

TEST_F(PlayerTest, ACarThrowsHimAside) {
    const Vec3 ahead = C::fwd(2.1f);
    Car* const car = game->traffic._add_car(me().position - ahead * 5, 2.1f, {}, "parked", "sedan");
    ASSERT_TRUE(car);
    car->spd = 12;
    play(0.6f);
    // Health and armour are added up, because a blow takes its full amount from the two together
    // however they share it.
    EXPECT_NEAR(me().health + me().armor, 131.5f, 3) << "once, however long it touches him";
    EXPECT_GT(dot(me().position - SQUARE, ahead), 1);
    game->traffic._remove_car(car);
}

TEST_F(PlayerTest, NobodyStaysOnARoof) {
    Car* const car = game->traffic._add_car(SQUARE, 2.1f, {}, "parked", "sedan");
    Body* const wall = game->add<Body>();        // where he would be set down first
    wall->moves = Body::NEVER;
    wall->add_shape("", Solid::box({3, 3, 3}));
    // Blocks the place behind the car, so that the search has to go on to another one.
    wall->position = SQUARE - C::fwd(2.1f) * 3.6f + UP * 1.5f;
    put(SQUARE - C::fwd(2.1f) * 0.3f + UP * 1.8f, 2.1f);
    play(0.6f);
    const Vec3 at = me().position;
    EXPECT_GT(length(level(at - SQUARE)), 3);
    // He himself is left out, or he would be found in his own place. The capsule starts 0.1 m
    // above his feet, so the ground does not count.
    EXPECT_TRUE(physics::overlaps(Solid::capsule(0.33f, 1.7f), {{}, at + UP * 0.95f}, C::L_WORLD | C::L_CAR | C::L_PROP, 1, {&me()}).empty());
    game->traffic._remove_car(car);
    wall->retire();
}

TEST_F(PlayerTest, SlowMotionSlowsTheWorldMoreThanHim) {
    BulletTime& time = *BulletTime::I;
    time.auto_(10);
    play(1);
    EXPECT_NEAR(scene::time_scale, 0.25f, 0.01f);
    EXPECT_NEAR(time.player_k(), 2, 0.01f);
    EXPECT_NEAR(time.energy, 1, 0.01f) << "what the game grants is free";
    bool arrived = false;
    // 40 m up, where nothing is in its way. The callback writes to a local, so the bullet has to
    // arrive before the test ends.
    time.bullet(me().position + UP * 40, me().position + UP * 40 + Vec3{35, 0, 0}, [&] { arrived = true; });
    play(0.5f);
    // The frames go on while the game is paused; only the bullet must not.
    scene::paused = true;
    play(1);
    EXPECT_FALSE(arrived) << "bullets hang in the air while the game is paused";
    scene::paused = false;
    play(1);
    EXPECT_TRUE(arrived);
}

// People press anything. Nobody may leave the city, fall through it or get stuck for good.
TEST_F(PlayerTest, NobodyIsLostOrStuck) {
    constexpr Key KEYS[] = {Key::W, Key::W, Key::W, Key::A, Key::S, Key::D, Key::SPACE, Key::SHIFT};
    int from = 0, to = 3;                        // TOLVGAME_PLAYERS=40-60 plays longer, and can be shared among processes
    const char* asked = std::getenv("TOLVGAME_PLAYERS");
    // The range leaves out its end: 40-60 plays 40 to 59. Anything that is not two numbers stops
    // the test rather than playing the default.
    ASSERT_TRUE(!asked || std::sscanf(asked, "%d-%d", &from, &to) == 2) << asked;
    const float minutes = asked ? 10 : 1;
    for (int player = from; player < to; ++player) {
        // Seeded by his number alone, so a player who gets lost can be played again by asking for
        // him.
        Random hands(uint64_t(player + 7));
        if (asked) say("player %d", player);
        const Layout::Lot& lot = game->world->L.lots[size_t(hands.whole(0, int(game->world->L.lots.size()) - 1))];
        put(game->world->free_ground({lot.c.x, 0, lot.c.y}, 60) + UP * 0.3f, hands.uniform(-PI, PI));
        Vec3 last = me().position;
        float still = 0;
        for (int second = 0; second < int(minutes * 60); ++second) {
            // The keys are drawn anew each second. W is down about four times in five, so he keeps
            // pushing into whatever might hold him.
            for (const Key key : KEYS) press(key, hands.uniform() < (key == Key::W ? 0.8f : 0.15f));
            input::send({.kind = Event::MOTION, .moved = {hands.uniform(-500, 500), 0}});
            play(1);
            const Vec3 at = me().position;
            ASSERT_TRUE(somewhere(at) && World::in_bounds(at.x, at.z)) << player;
            ASSERT_GT(at.y, game->world->ground_base(at.x, at.z) - 1.6f) << player << " fell through at " << at.x << " " << at.z;
            // Counts the seconds in a row in which he gets less than 0.2 m further; one good step
            // or a death sets it back to 0. 25 in a row are far more than chance pauses make.
            still = length(at - last) < 0.2f && game->death.wasted_t <= 0 ? still + 1 : 0;
            ASSERT_LT(still, 25) << player << " is stuck at " << at.x << " " << at.y << " " << at.z;
            last = at;
        }
    }
}
