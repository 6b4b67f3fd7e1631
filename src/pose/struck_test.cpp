/*
 * Plays the game frame by frame and measures what the player's body does after a blow, a sudden
 * dodge or a shot. The fixture clears the streets and hands over the weapons with ammunition; the
 * tests let his pose settle, disturb him and read bones, gun and muzzle after stage->frame(). A
 * jump is the distance that a foot or hand moves between two frames, so the settling matters: what
 * is left of the case before would count as a jump too.
 */
#include "characters/humanoid.h"
#include "core/constants.h"
#include "game/played_game.h"
#include "player/combat.h"
#include "pose/pose_mod.h"

#include <algorithm>

// What a player sees of his own hands and feet when something hits him, or when he is in a hurry.
class StruckTest : public PlayedGame {
protected:
    void SetUp() override {
        PlayedGame::SetUp();
        empty_the_streets();
        for (auto& [weapon, has] : me().owned) has = true;
        for (auto& [weapon, rounds] : me().ammo) rounds = {10, 100};
    }
    // A name that weapon_list lacks becomes the list's size, one past its last index, so names
    // must be spelt as they are there.
    static void choose(std::string_view weapon) {
        me().select_weapon(int(std::find(me().weapon_list.begin(), me().weapon_list.end(), weapon) - me().weapon_list.begin()));
    }
    static Vec3 at(const char* bone) { return me().hum->pose->_wpos(bone); }
    // A thing that sits still in the hand keeps the same value here however the body moves, so a
    // change from frame to frame is a slip of the grip.
    static Vec3 in_palm(const Node& thing, Vec3 held_at) {       // seen from the hand
        const Transform hand = me().hum->skel->world_place() * me().hum->skel->global(me().hum->pose->_bone("RightHand"));
        return inverse(hand) * (thing.world_place() * held_at);
    }
};

TEST_F(StruckTest, FeetStepAndHandsHoldOn) {
    // JUMP limits how far a foot travels between two frames, OFF how far the held thing slips;
    // SET_BACK is how far the blow moves him, and LEANS_OUT limits how far his hips get from the
    // nearer foot.
    constexpr float JUMP = 0.08f, OFF = 0.02f, SET_BACK = 0.17f, LEANS_OUT = 0.3f;           // m; the first in a frame
    const struct { const char* weapon; Vec3 held_at; } THINGS[] = {
        {"none", {}}, {"phone", {0, 0, -0.035f}}, {"molotov", {0, 0, 0.12f}}, {"grenade", {}}, {"bat", {}}, {"katana", {}}, {"machete", {}}, {"rifle", {}}};
    // Eight things and five directions, 72 degrees apart, make 40 blows.
    for (const auto& thing : THINGS)
        for (const float from : {0.0f, 72.0f, 144.0f, 216.0f, 288.0f}) {
            choose(thing.weapon);
            put(SQUARE, 2.1f);
            me().health = 100, me().armor = 0;
            play(1.2f);
            // If nothing is held, this is null: off stays 0 and its check passes by itself.
            const Node* const held = me().hum->pose->held.get();
            const Vec3 stood = me().position, lay = held ? in_palm(*held, thing.held_at) : Vec3{};
            Vec3 feet[] = {at("LeftFoot"), at("RightFoot")};
            float jump = 0, off = 0, out = 0;
            me().damage(50, C::fwd(2.1f + from * PI / 180));
            for (int frame = 0; frame < 80; ++frame) {
                stage->frame();
                const Vec3 now[] = {at("LeftFoot"), at("RightFoot")}, hips = at("Hips");
                jump = std::max({jump, length(now[0] - feet[0]), length(now[1] - feet[1])});
                // The nearer foot counts, and only on the level: with feet 0.1 m and 0.4 m from
                // the hips this is 0.1. The largest value of the 80 frames is kept.
                out = std::max(out, std::min(length(level(hips - now[0])), length(level(hips - now[1]))));
                if (held) off = std::max(off, length(in_palm(*held, thing.held_at) - lay));
                feet[0] = now[0], feet[1] = now[1];
            }
            const auto told = [&] { return testing::Message() << thing.weapon << ", pushed at " << from << " degrees"; };
            EXPECT_LT(jump, JUMP) << told();
            EXPECT_LT(off, OFF) << told();
            EXPECT_LT(out, LEANS_OUT) << told();
            EXPECT_NEAR(length(me().position - stood), SET_BACK, 0.02f) << told();
        }
}

TEST_F(StruckTest, AFastCarThrowsHimFurtherThanAStep) {
    me().armor = 0;
    me().damage(50, C::fwd(2.1f));
    // As in CarHarm::_hit_player, the damage comes first and the speed on top of it. At 20 m/s he
    // would cover 8 m in 0.4 s if nothing slowed him; half of that is enough here.
    me().velocity += C::fwd(2.1f) * 20 + UP * 6;
    play(0.4f);
    EXPECT_GT(length(level(me().position - SQUARE)), 4);
}

TEST_F(StruckTest, FeetComeAlongIntoADodge) {
    // The dodge cuts in 3, 10 or 24 frames after the blow. The six frames after the cut are
    // watched, with the same 8 cm a frame as in the first test.
    for (const char* dodge : {"left", "back", "roll"})
        for (const int frames : {3, 10, 24}) {
            put(SQUARE, 2.1f);
            me().health = 100, me().armor = 0;
            play(2);
            me().damage(50, C::fwd(2.1f));
            for (int frame = 0; frame < frames; ++frame) stage->frame(), at("Hips");
            me().combat->dodge_start(dodge);
            for (int frame = 0; frame < 6; ++frame) {
                const Vec3 feet[] = {at("LeftFoot"), at("RightFoot")};
                stage->frame();
                EXPECT_LT(std::max(length(at("LeftFoot") - feet[0]), length(at("RightFoot") - feet[1])), 0.08f) << dodge << " after " << frames << ", frame " << frame;
            }
        }
}

// However soon he shoots: no barrel behind his back, and none that points at the ground.
TEST_F(StruckTest, AGunJustChosenIsInBothHands) {
    for (const char* weapon : {"pistol", "smg", "uzi", "rifle", "shotgun", "sniper", "rpg"}) {
        choose("none");
        play(1);
        at("Hips");                              // as somebody whom a picture has just shown
        choose(weapon);
        EXPECT_GT(me().hum->muzzle()->world_place().origin.y - me().position.y, 0.7f) << weapon << ", fired before the next picture";
        stage->frame();
        const Node& gun = *me().hum->pose->held.get();
        // 0.4 is the cosine of about 66 degrees: one frame after the choice the barrel need only
        // point roughly ahead. For the shot below it must be within 10 degrees of the target.
        EXPECT_GT(dot(me().hum->pose->bore_dir(), C::fwd(me().heading)), 0.4f) << weapon;
        EXPECT_GT(dot(gun.world_place().origin - me().position, C::fwd(me().heading)), 0.1f) << weapon;
        EXPECT_LT(length(at("RightHand") - gun.world_place().origin), 0.2f) << weapon;
        me().fire_cd = 0, me().force_fire = true;
        stage->frame();
        const Vec3 to_target = unit(me().hum->pose->aim_point - me().hum->muzzle()->world_place().origin);
        EXPECT_GT(dot(me().hum->pose->bore_dir(), to_target), std::cos(10 * PI / 180)) << weapon;
    }
}

// The barrel is on the target in the shot's own picture; the hands come after it as fast as hands do.
TEST_F(StruckTest, AFirstShotTearsNoHandAway) {
    constexpr float JUMP = 0.1f;                 // m in a frame, seen from his body
    // Taken in his body's own space, so that running does not count as a movement of the hands.
    const auto hands = [](Vec3 (&now)[2]) {
        const Transform body = inverse(me().hum->world_place());
        now[0] = body * at("RightHand"), now[1] = body * at("LeftHand");
    };
    for (const char* weapon : {"pistol", "smg", "uzi", "rifle", "shotgun", "sniper", "rpg"})
        for (const bool runs : {false, true}) {
            put(SQUARE, 2.1f);
            choose(weapon);
            play(1.5f);
            press(Key::W, runs);
            play(1);
            Vec3 were[2], now[2];
            hands(were);
            me().fire_cd = 0, me().force_fire = true;
            float jump = 0;
            for (int frame = 0; frame < 15; ++frame) {
                stage->frame();
                hands(now);
                jump = std::max({jump, length(now[0] - were[0]), length(now[1] - were[1])});
                were[0] = now[0], were[1] = now[1];
                // The barrel is checked only in the first frame after force_fire is set, the hands
                // in all 15, starting from where they were before it.
                if (frame > 0) continue;
                const Vec3 to_target = unit(me().hum->pose->aim_point - me().hum->muzzle()->world_place().origin);
                EXPECT_GT(dot(me().hum->pose->bore_dir(), to_target), std::cos(10 * PI / 180)) << weapon << (runs ? ", running" : "");
            }
            EXPECT_LT(jump, JUMP) << weapon << (runs ? ", running" : "");
            press(Key::W, false);
        }
}

TEST_F(StruckTest, TheSecondPistolIsInAHandOrUnseen) {
    choose("pistol");
    play(1);
    press(Key::W, true);
    play(1.5f);
    me().shootdodge_any();
    int seen = 0;
    for (int frame = 0; frame < 150; ++frame) {
        // Puts a reload among the watched frames, with just 3 rounds loaded so that there is
        // something to refill.
        if (frame == 30) me().ammo["pistol"].loaded = 3, me().reload();
        stage->frame();
        const Vec3 hand = at("LeftHand");
        const Node* const second = me().hum->pose->held2.get();
        if (!second || !second->visible) continue;
        ++seen;
        EXPECT_LT(length(second->world_place().origin - hand), 0.08f) << frame;
    }
    // Without this the test would also pass if the second pistol stayed hidden from start to end.
    EXPECT_GT(seen, 15);
}
