/*
 * Plays the city through input events and checks what comes of it. tick() is the step of the walk
 * and of the grenade's test: it advances the game and asserts that neither the player nor the
 * camera jumped, that he didn't sink and that the camera is in no wall. look_at() nudges the view
 * by mouse and go() steers with it while W is down, so both work by repetition. The shooting tests
 * step with play() instead, and judge by what broke, who was hit and where.
 */
#include "characters/humanoid.h"
#include "city/world.h"
#include "core/constants.h"
#include "core/weapons.h"
#include "effects/boom.h"
#include "effects/breakables.h"
#include "game/played_game.h"
#include "pedestrians/ped.h"
#include "player/bullet_time.h"
#include "rules/car_harm.h"
#include "rules/shots.h"
#include "rules/traffic.h"
#include "vehicles/car.h"

#include "platform/camera.h"
#include "platform/scene.h"

#include <algorithm>

// One way through the city as somebody plays it, by keys and mouse alone: from the square to the beach, into the sea and back,
// then everything that he carries. Whatever he does, his feet stay on the ground and the camera out of walls.
class JourneyTest : public PlayedGame {
protected:
    static void hold(Mouse button, bool on) { input::send({.kind = Event::BUTTON, .button = button, .pressed = on}); }
    static void tap(Key key) { press(key, true), tick(), press(key, false), tick(); }

    // Runs one step with its checks. A failed ASSERT leaves this function alone, so the loops that
    // call it ask HasFatalFailure() to stop.
    static void tick() {
        const Vec3 was = me().position, eye_was = me().cam->world_place().origin;
        play(1 / 59.0f);
        const Vec3 at = me().position, eye = me().cam->world_place().origin;
        // A rise or fall of over 0.2 m lifts the limit on his way and widens the camera's from 0.5
        // to 1.5 m. Otherwise 0.2 m a step allows 11.8 m/s.
        const bool climbs = std::abs(at.y - was.y) > 0.2f;
        ASSERT_TRUE(climbs || length(at - was) < 0.2f) << "he jumps " << length(at - was) << " m at " << at.x << " " << at.z;
        ASSERT_LT(length(eye - eye_was), climbs ? 1.5f : 0.5f) << "the camera jumps at " << at.x << " " << at.z;
        ASSERT_TRUE(physics::overlaps(Solid::sphere(0.08f), {{}, eye}, C::L_WORLD).empty()) << "the camera is in a wall at " << at.x << " " << at.z;
        // Swimmers are exempt, as swim_t is 0 or more in the water; others may be 6 cm under the
        // ground's height.
        ASSERT_TRUE(me().swim_t >= 0 || at.y > game->world->ground_base(at.x, at.z) - 0.06f) << "he sinks in at " << at.x << " " << at.z;
    }
    static void wait(float seconds) {
        for (int i = 0; i < int(seconds * 60) && !HasFatalFailure(); ++i) tick();
    }

    // The mouse brings the middle of the picture there.
    static void look_at(Vec3 point) {
        const Transform eye = me().cam->world_place();
        const Vec3 want = unit(point - eye.origin), now = -unit(eye.basis.z);
        const float k = game->mouse_sens * (me().aiming ? 0.55f : 1.0f);
        const float yaw = angle_between(heading_of(now), heading_of(want)), pitch = std::asin(want.y) - std::asin(now.y);
        // A quarter of what is missing, at most 0.08 rad: 0.2 off moves 0.05, and 0.4 off moves
        // 0.08. One call rarely arrives; it has to be repeated step after step.
        const auto hand = [&](float off) { return -std::clamp(off / 4, -0.08f, 0.08f) / k; };          // quick, but no whip
        input::send({.kind = Event::MOTION, .moved = {hand(yaw), hand(pitch)}});
    }
    // True within 1.5 m, height left out; false when the time is up or a check failed. W stays
    // down afterwards, so the next leg goes on without a halt.
    static bool go(Vec3 to, float seconds) {
        press(Key::W, true);
        for (int i = 0; i < int(seconds * 60) && !HasFatalFailure(); ++i) {
            if (length(level(to - me().position)) < 1.5f) return true;
            look_at({to.x, me().position.y + 1, to.z});
            tick();
        }
        return false;
    }
    // An index into items, or -1 if none of that kind is whole.
    static int nearest(std::string_view kind, Vec3 at) {
        const auto& items = Breakables::I->items;
        int best = -1;
        for (int i = 0; i < int(items.size()); ++i)
            if (items[size_t(i)].kind == kind && !items[size_t(i)].broken && (best < 0 || length(items[size_t(i)].pos - at) < length(items[size_t(best)].pos - at))) best = i;
        return best;
    }
};

TEST_F(JourneyTest, ToTheBeachIntoTheSeaAndBack) {
    game->car_harm.player_car_cd = 1000;                  // traffic goes round him
    // Over a copy, so that removing cars can't upset the loop.
    for (Car* const car : alive(std::vector(game->cars)))           // but whoever comes up behind him would push the camera
        if (car->mode == "ai") game->traffic._remove_car(car);
    ASSERT_TRUE(go({-35, 0, -5}, 12)) << "across the square";
    press(Key::SHIFT, true);
    ASSERT_TRUE(go({-35, 0, 60}, 15)) << "down the street";
    press(Key::SPACE, true);
    float top = 0;
    for (int i = 0; i < 40 && !HasFatalFailure(); ++i) tick(), top = std::max(top, me().position.y);
    press(Key::SPACE, false);
    EXPECT_NEAR(top - game->world->ground_base(me().position.x, me().position.z), 0.6f, 0.08f) << "a jump in a sprint";
    ASSERT_TRUE(go({-35, 0, 120}, 15));
    EXPECT_TRUE(game->world->is_sand(me().position.x, me().position.z));
    ASSERT_TRUE(go({-35, 0, 165}, 25)) << "out to sea";
    EXPECT_GE(me().swim_t, 0);
    EXPECT_NEAR(me().position.y, C::SEA_Y - 1.42f, 0.2f) << "his head is above the water";
    ASSERT_TRUE(go({-35, 0, 130}, 25)) << "back to the beach";
    EXPECT_LT(me().swim_t, 0);
    EXPECT_EQ(me().health, 100);
    game->car_harm.player_car_cd = 0;
}

TEST_F(JourneyTest, EveryGunBreaksLampsAndHydrants) {
    empty_the_streets();
    me().owned["uzi"] = me().owned["sniper"] = me().owned["rpg"] = true;
    // Firearms get a full magazine, the rest 4, each with 90 in reserve.
    for (auto& [name, rounds] : me().ammo) rounds = {gun_of(name) ? gun_of(name)->mag : 4, 90};
    for (const Gun& gun : GUNS) {
        // By place in GUNS: the first five, pistol to sniper, shoot lamps; the rpg and the shotgun
        // shoot hydrants. A new order of rows would change this.
        const int target = nearest(&gun - GUNS < 5 ? "StreetLamp" : "Hydrant", me().position);
        ASSERT_GE(target, 0) << gun.name;
        const auto& item = Breakables::I->items[size_t(target)];
        // A place is looked for 6 m from the target, or 14 m with the rocket.
        put(game->world->free_ground(item.base + Vec3{0, 0, gun.rocket ? -14.0f : -6.0f}, 8, true) + UP * 0.1f, 0);
        play(0.5f);
        while (me().weapon() != gun.name) me().select_weapon(me().weapon_idx + 1, 1);
        hold(Mouse::RIGHT, true);
        for (int i = 0; i < 60; ++i) look_at(item.base + UP * 0.6f), play(1 / 59.0f);
        const Vec3 muzzle = me().hum->muzzle() ? me().hum->muzzle()->world_place().origin : NOWHERE;
        EXPECT_LT(length(muzzle - me().position - UP * 1.4f), 1.3f) << gun.name << " shoots from where he holds it";
        hold(Mouse::LEFT, true);
        // Up to about 10 s, aiming anew each step because shots kick the view. item is a
        // reference, so broken is seen as it changes.
        for (int i = 0; i < 600 && !item.broken; ++i) look_at(item.base + UP * 0.6f), play(1 / 59.0f);
        hold(Mouse::LEFT, false), hold(Mouse::RIGHT, false);
        EXPECT_TRUE(item.broken) << gun.name << " at a " << item.kind << " from " << length(item.pos - me().position) << " m";
        me().health = 100;
    }
}

TEST_F(JourneyTest, ThrowsAGrenadeAndSlowsTime) {
    empty_the_streets();
    me().ammo["grenade"] = {2, 0}, me().health = 100;
    tap(Key::N6);
    ASSERT_EQ(me().weapon(), "grenade");
    wait(0.6f);
    hold(Mouse::LEFT, true), wait(0.1f), hold(Mouse::LEFT, false);
    wait(0.7f);
    EXPECT_EQ(me().ammo["grenade"].loaded, 1);
    const Node* const thrown = game->boom->find("grenade");
    ASSERT_TRUE(thrown);
    // thrown is read after this wait, while the grenade still exists; a second later it is looked
    // up by name, as the pointer may be dead.
    wait(1.5f);
    EXPECT_GT(length(thrown->world_place().origin - me().position), 10);
    wait(1);
    EXPECT_FALSE(game->boom->find("grenade")) << "it has gone off";
    EXPECT_EQ(me().health, 100) << "far enough away";

    tap(Key::CAPS_LOCK);
    wait(0.5f);
    EXPECT_NEAR(scene::time_scale, 0.25f, 0.01f);
    EXPECT_LT(BulletTime::I->energy, 1);
    tap(Key::CAPS_LOCK);
    wait(0.5f);
    EXPECT_EQ(scene::time_scale, 1);
}

TEST_F(JourneyTest, HitsWhomHeAimsAt) {
    // Notes the zone and the fright and loses exactly the damage passed in, so hp tells what each
    // shot did.
    struct Somebody : Ped {
        std::string zone;
        Vec3 fled_from = NOWHERE;
        void hit(float damage, Vec3, float, std::string_view where, bool) override { zone = where, hp -= damage, dead = hp <= 0; }
        void scare(Vec3 from, bool) override { fled_from = from; }
    };
    empty_the_streets();
    Somebody* const man = game->add<Somebody>("Somebody");
    man->hp = 1000;
    man->position = SQUARE + C::fwd(2.1f) * 8;
    man->position.y = game->world->ground_base(man->position.x, man->position.z);
    man->rotation.y = 2.1f + PI;                 // his arms beside his chest
    man->hum = man->add<Humanoid>()->setup("tb_street");
    game->peds.push_back(man);
    me().select_weapon(2);
    me().ammo["pistol"] = {17, 0};
    hold(Mouse::RIGHT, true);
    // Aims for a second, then fires. The 0.1 s of waiting is less than the pistol's 0.2 s between
    // shots, so one call gives one shot; an empty zone means that it didn't reach him.
    const auto shoot_at = [&](const char* bone, float above) {
        for (int i = 0; i < 60; ++i) look_at(man->hum->bone_pos(bone) + UP * above), play(1 / 59.0f);
        man->zone.clear();
        me().force_fire = true;
        play(0.1f);
        return man->zone;
    };
    EXPECT_EQ(shoot_at("Spine2", 0.1f), "upper");
    EXPECT_TRUE(me().on_target);
    EXPECT_EQ(man->fled_from, me().position) << "everybody hears it";
    EXPECT_EQ(shoot_at("LeftLeg", 0), "leg");
    // 24 for the chest and 24 * 0.75 = 18 for the leg: 958 left.
    EXPECT_NEAR(man->hp, 1000 - 24 - 24 * 0.75f, 0.01f);

    Body* const pane = game->add<Body>("Wall");                // what stands before him takes the shot
    pane->moves = Body::NEVER;
    pane->add_shape("", Solid::box({2, 4, 0.2f}));
    pane->position = man->position - C::fwd(2.1f);
    pane->rotation.y = 2.1f;
    EXPECT_EQ(shoot_at("Spine2", 0.1f), "");
    EXPECT_FALSE(me().on_target);
    pane->position = me().position + C::fwd(2.1f);
    EXPECT_EQ(shoot_at("Spine2", 0.1f), "");
    EXPECT_FALSE(me().on_target) << "nor is he marked through the wall that the player stands at";
    pane->retire();

    // With 30 left, a pistol's 24 kills if the head counts at least 1.25 times.
    man->hp = 30;
    EXPECT_EQ(shoot_at("Head", 0.1f), "head");
    EXPECT_TRUE(man->dead);
    EXPECT_TRUE(BulletTime::I->slow()) << "a moment to enjoy it";
    hold(Mouse::RIGHT, false);
    kill_cam(me(), man);
    play(1);
    EXPECT_FALSE(me().on_target);
    // 0.65 of the way: with 8 m between them, 5.2 m from the player.
    EXPECT_LT(length(level(me().pivot->position - lerp(me().position, man->position, 0.65f))), 0.5f) << "the camera looks at the fallen";
    play(2);
    EXPECT_LT(length(level(me().pivot->position - me().position)), 0.5f) << "and comes back";

    BulletTime::I->auto_(3);                     // whom a slow bullet was meant for may be gone when it arrives
    play(0.4f);
    me().force_fire = true;
    play(0.05f);
    man->retire();
    play(2);
}

TEST_F(JourneyTest, AFingerIsHelpedToAimAtTheLiving) {
    struct Somebody : Ped {
        void hit(float, Vec3, float, std::string_view, bool) override {}
        void scare(Vec3, bool) override {}
    };
    Somebody* const man = game->add<Somebody>("Somebody");
    // 0.1 rad beside the view at 15 m, so about 1.5 m off the middle.
    man->position = SQUARE + C::fwd(2.1f + 0.1f) * 15;
    game->peds.push_back(man);
    me().select_weapon(2);
    me().by_touch = true;
    hold(Mouse::RIGHT, true);
    // A cam_yaw of 2.1 + PI looks along heading 2.1. Each call starts there and tells how far half
    // a second of help turned the view.
    const auto turns = [&] {
        me().cam_yaw = 2.1f + PI;
        play(0.5f);
        return std::abs(angle_between(2.1f + PI, me().cam_yaw));
    };
    EXPECT_EQ(turns(), 0) << "not at harmless people";
    man->hostile = true;
    EXPECT_GT(turns(), 0.05f);
    man->dead = true;
    EXPECT_EQ(turns(), 0);
    hold(Mouse::RIGHT, false);
}
