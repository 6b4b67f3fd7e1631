/*
 * Puts bodies on a small stage, runs it frame by frame and measures the outcome: where feet, hands
 * and heads are, which clip plays, what rays and blows meet, which item shows. Tests that need a
 * body build a fresh stage, so none inherits another's state. The walking tests shift
 * body->position themselves before each frame, since speed alone only picks the gait. Several
 * switch pose->active off to judge the clips without the pose layer.
 */
#include "characters/humanoid.h"
#include "characters/tb_anim.h"
#include "pose/pose_mod.h"

#include "platform/print.h"
#include "platform/random.h"
#include "platform/skeleton.h"
#include "platform/stage.h"

#include <algorithm>
#include <gtest/gtest.h>

namespace {

// The stage owns the body, so the pointer is good only as long as the stage is.
Humanoid* person(Stage& stage, const char* kind = "tb_tolv") {
    return stage.top()->add<Humanoid>("Person")->setup(kind);
}

}  // namespace

// Whoever walks must not skate: the ball of the foot stays where it was set down.
TEST(Humanoid, PlantedFeetDoNotSlide) {
    constexpr float DT = 1 / 60.0f, DOWN = 0.025f;
    for (const char* weapon : {"none", "rifle"})
        for (const float speed : {0.0f, 0.2f, 0.4f, 0.7f, 1.0f, 1.4f, 2.5f, 3.6f, 5.0f, 6.0f, 7.0f}) {
            Stage stage;
            Humanoid* const body = person(stage);
            body->set_weapon(weapon);
            body->speed = speed;
            float worst = 0;
            Vec3 set_down[2];
            bool down[2] = {};
            // Four seconds, of which the first one and a half don't count: smoothed speed, gait
            // and stance need time to settle.
            for (int frame = 0; frame < 240; ++frame) {
                body->position.z += speed * DT;
                stage.frame(DT);
                for (int side = 0; side < 2; ++side) {
                    const Vec3 toe = body->pose->_wpos(side ? "RightToeBase" : "LeftToeBase");
                    // A foot in the air forgets its place. In the first frame on the ground
                    // exchange returns false and the place is stored; in later frames it returns
                    // true and the distance from there is measured.
                    if (toe.y > DOWN || frame < 90) down[side] = false;
                    else if (!std::exchange(down[side], true)) set_down[side] = toe;
                    else worst = std::max(worst, length(level(toe - set_down[side])));
                }
            }
            EXPECT_LT(worst, 0.01f) << weapon << " at " << speed << " m/s";
        }
}

// The feet of somebody who strafes to his right go to his right.
TEST(Humanoid, StrafesToTheSideThatIsAskedFor) {
    constexpr float DT = 1 / 60.0f;
    for (const float to_the_right : {1.6f, -1.6f}) {
        Stage stage;
        Humanoid* const body = person(stage);
        body->give_weapons();
        body->set_weapon("rifle");
        body->strafe = true;
        body->speed = std::abs(to_the_right);
        body->move_local = {to_the_right, 0};
        // Otherwise whatever the pose layer does to the feet could hide a clip that steps the
        // wrong way.
        body->pose->active = false;              // the clips alone
        float slid = 0, on_the_ground = 0;
        Vec3 before;
        for (int frame = 0; frame < 180; ++frame) {
            body->position.x -= to_the_right * DT;           // his right is -x
            stage.frame(DT);
            const Vec3 toe = body->pose->_wpos("LeftToeBase");
            // Both frames must have the toe down, so that setting down and lifting off don't count
            // as sliding.
            if (frame > 60 && toe.y < 0.024f && before.y < 0.024f) slid += std::abs(toe.x - before.x), on_the_ground += DT;
            before = toe;
        }
        // Feet that step the wrong way would slide at about 3.2 m/s, the body's speed twice over.
        // A foot that never touches the ground gives 0 / 0, and NaN fails the comparison too.
        EXPECT_LT(slid / on_the_ground, 0.3f) << "m/s that a foot slides at " << to_the_right;
    }
}

TEST(Humanoid, PlaysActionsForAsLongAsAsked) {
    Stage stage;
    Humanoid* const body = person(stage);
    body->action("mx_punch", 0.16f, 2, 0.62f);
    // From 0.16 to 0.62 s of the clip at double rate: 0.46 / 2 = 0.23 s.
    EXPECT_NEAR(body->act_len, 0.23f, 0.001f);
    stage.frame(0.05f);
    EXPECT_EQ(body->act_clip, "mx_punch");
    // An unknown clip must leave the running action alone.
    body->action("no_such_clip");
    EXPECT_EQ(body->act_clip, "mx_punch");
    // 0.25 s more makes 0.3 in all, past the 0.23 that the punch lasts.
    stage.frame(0.05f, 5);
    EXPECT_EQ(body->act_clip, "");
    // Negative means that no action runs, which is what _drive looks at.
    EXPECT_LT(body->act_t, 0);

    body->die("no_such_death");
    body->action("mx_punch");
    EXPECT_TRUE(body->dead);
    EXPECT_EQ(body->act_clip, "") << "the dead don't punch";
    // An unknown death falls back to this clip, so the body goes down in any case.
    EXPECT_EQ(body->bt->part("deathanim")->clip, "death_fall_forward");
    body->revive();
    body->action("mx_punch");
    EXPECT_EQ(body->act_clip, "mx_punch");
}

// Whoever rolls or dodges is carried along by the clip, the hero as much as anybody.
TEST(Humanoid, ActionsCarryTheirOwner) {
    // The body isn't turned, so +z is ahead and +x its left; least is in metres.
    struct { const char* clip; Vec3 toward; float least; } const CASES[] = {
        {"mx_land_roll", {0, 0, 1}, 1.0f}, {"x_dodge_left", {1, 0, 0}, 0.8f}, {"x_dodge_right", {-1, 0, 0}, 0.8f}, {"x_dodge_back", {0, 0, -1}, 0.8f},
    };
    for (const char* kind : {"tb_tolv", "tb_street"})
        for (const auto& c : CASES) {
            Stage stage;
            Humanoid* const body = person(stage, kind);
            body->action(c.clip);
            Vec3 way;
            for (int frame = 0; frame < 180; ++frame) {
                stage.frame();
                // take_root hands over what has gathered since the last call, so the sum over all
                // frames is the whole way.
                way += body->take_root();
            }
            EXPECT_GT(dot(way, c.toward), c.least) << kind << " " << c.clip;
            EXPECT_EQ(body->take_root_vel(), Vec3{}) << "it has ended";
        }
}

TEST(Humanoid, WalksOnWhenTheChestIsHit) {
    // Runs the same steps with and without a hit and returns the rotations of left knee and chest,
    // so a difference can only come from the hit.
    const auto knee = [](bool hit) {
        Stage stage;
        Humanoid* const body = person(stage);
        body->pose->active = false;
        body->speed = 1.4f;
        stage.frame(1 / 60.0f, 60);
        if (hit) body->hit_react("upper", false, {0, 0, -1});
        stage.frame(1 / 60.0f, 12);
        return std::pair{body->skel->pose(body->pose->_bone("LeftLeg")).rotation, body->skel->pose(body->pose->_bone("Spine1")).rotation};
    };
    const auto [leg, chest] = knee(false);
    const auto [leg_hit, chest_hit] = knee(true);
    // Two quaternions of opposite sign are the same rotation, hence abs. 0.9999 stands for about
    // 1.6 degrees: the knee must stay within that, the chest must go beyond it.
    EXPECT_GT(std::abs(dot(leg, leg_hit)), 0.9999f);
    EXPECT_LT(std::abs(dot(chest, chest_hit)), 0.9999f);
}

// Far bodies are stepped every few frames. What the pose layer adds in between must not pile up.
TEST(Humanoid, KeepsItsLeanWhileItsClipsRest) {
    Stage stage;
    Humanoid* const body = person(stage);
    body->give_weapons();
    body->set_weapon("rifle");
    body->pose->aim_w = 1;
    body->pose->aim_point = {3, 4, 12};
    stage.frame(1 / 60.0f, 60);
    // The clips stand still from here on, while the pose layer keeps working in every frame. If it
    // built on its own last result, the hand would drift away over the 30 frames.
    body->steps = false;
    stage.frame();
    const Vec3 hand = body->bone_pos("RightHand");
    stage.frame(1 / 60.0f, 30);
    EXPECT_LT(length(body->bone_pos("RightHand") - hand), 0.002f);
    // No frame is run after the move, so bone_pos itself has to notice that the body stands
    // elsewhere.
    body->position += Vec3{5, 0, 0};
    EXPECT_LT(length(body->bone_pos("RightHand") - hand - Vec3{5, 0, 0}), 0.002f) << "asked right after the move";
}

TEST(Humanoid, IsHitWhereItIs) {
    Stage stage;
    Humanoid* const body = person(stage);
    stage.frame(1 / 60.0f, 30);
    // Points are taken from the pose as it stands. The chest is aimed at 0.6 of the way to the
    // neck, above the 0.35 where ray_hit begins to call it "upper"; the last point lies beside the
    // body and must meet nothing.
    struct { const char* zone; Vec3 at; } const CASES[] = {
        {"head", body->bone_pos("Head") + UP * 0.1f}, {"upper", lerp(body->bone_pos("Spine2"), body->bone_pos("Neck"), 0.6f)},
        {"lower", lerp(body->bone_pos("Spine1"), body->bone_pos("Spine2"), 0.5f)}, {"pelvis", body->bone_pos("Hips")},
        {"leg", body->bone_pos("LeftLeg")}, {"arm", body->bone_pos("RightForeArm")}, {"", {0.9f, 1, 0}},
    };
    for (const auto& c : CASES) {
        const BoneHit shot = body->ray_hit(c.at + Vec3{0, 0, 5}, {0, 0, -1}, 20);
        EXPECT_EQ(shot.zone, c.zone);
        // A short stroke 5 cm in front of the same point has to agree with the shot on whether
        // anything is there.
        EXPECT_EQ(bool(body->sweep_hit(c.at + Vec3{-0.05f, 0, 0.05f}, c.at + Vec3{0.05f, 0, 0.05f}, 0.1f)), bool(shot)) << c.zone;
        if (shot) { EXPECT_NEAR(shot.t, 5, 0.3f) << c.zone; }
    }
    body->visible = false;
    EXPECT_FALSE(body->ray_hit(body->bone_pos("Head") + Vec3{0, 0, 5}, {0, 0, -1}, 20));
}

// Bodies behind the camera take their pose only when somebody asks. Shots must not notice.
TEST(Humanoid, AFightEndsAlikeSeenAndUnseen) {
    // Plays a fight from fixed dice and writes down every hit that counts. The two runs differ
    // only in whether poses are asked for each frame, so any difference in the story comes from
    // there.
    const auto fight = [](bool seen) {
        Stage stage;
        Random dice(1986);
        std::vector<Humanoid*> people;
        std::vector<float> health(12, 40);
        for (int i = 0; i < 12; ++i) {
            Humanoid* const body = person(stage, i % 2 ? "tb_street" : "tb_tolv");
            body->position = {float(i % 4) * 3, 0, float(i / 4) * 3};
            body->rotation.y = float(i);
            body->speed = float(i % 5);
            if (i % 3 == 0) body->give_weapons(), body->set_weapon("rifle"), body->pose->aim_w = 1;
            people.push_back(body);
        }
        std::string told;
        for (int frame = 0; frame < 900; ++frame) {
            stage.frame();
            if (seen)
                for (Humanoid* body : people) body->bone_pos("Head");
            if (frame % 6) continue;
            // Drawn before anything is decided by a hit, so both runs use up the same numbers even
            // if they were to part.
            const size_t who = size_t(dice.whole(0, 11));
            const float angle = dice.uniform(0, 2 * PI), height = dice.uniform(0.2f, 1.8f);
            // The shooter stands on a circle of 4 m around the body and fires level at its middle.
            const Vec3 from = people[who]->position + Vec3{4 * std::sin(angle), height, 4 * std::cos(angle)}, way{-std::sin(angle), 0, -std::cos(angle)};
            const BoneHit hit = people[who]->ray_hit(from, way, 20);
            if (!hit || health[who] <= 0) continue;
            // From 40, one hit in the head kills, or five elsewhere: 31, 22, 13, 4, -5.
            health[who] -= hit.zone == "head" ? 40.0f : 9.0f;
            told += format("%zu %s%s, ", who, hit.zone.c_str(), health[who] <= 0 ? " dies" : "");
            if (health[who] > 0) people[who]->hit_react(hit.zone, hit.zone == "upper", way);
            else people[who]->die("death_fall_forward");
        }
        return told;
    };
    const std::string seen = fight(true);
    // Makes sure that enough happened. Two empty stories would be alike as well.
    EXPECT_GT(std::count(seen.begin(), seen.end(), 's'), 3);
    EXPECT_EQ(fight(false), seen);
}

TEST(Humanoid, RaysMeetCapsules) {
    constexpr Vec3 A{0, 0, 0}, B{0, 1, 0};
    // The capsule is 1 long with radius 0.1. From the side 3 - 0.1 = 2.9, from above 3 - 1 - 0.1 =
    // 1.9. At 0.05 below the lower end the ray meets the ball at 3 - sqrt(0.01 - 0.0025) = 2.9134.
    struct { const char* where; Vec3 from, dir; float t; } const CASES[] = {
        {"the side", {0, 0.5f, 3}, {0, 0, -1}, 2.9f}, 
        {"past it", {0.2f, 0.5f, 3}, {0, 0, -1}, -1}, {"along the axis, from above", {0, 3, 0}, {0, -1, 0}, 1.9f},
        {"the lower end", {0, -0.05f, 3}, {0, 0, -1}, 2.9134f}, 
        {"from inside", {0, 0.5f, 0}, {0, 0, -1}, -1}, {"behind", {0, 0.5f, -3}, {0, 0, -1}, -1},
    };
    for (const auto& c : CASES) EXPECT_NEAR(Humanoid::ray_capsule(c.from, c.dir, A, B, 0.1f), c.t, 0.001f) << c.where;
}

TEST(Humanoid, HoldsWhatItIsGiven) {
    Stage stage;
    Humanoid* const body = person(stage);
    body->set_weapon("pistol");
    EXPECT_EQ(body->pose->weapon, "pistol");
    EXPECT_FALSE(body->pose->held) << "it has none yet";
    body->give_weapons();
    struct { const char *name, *held_as, *stance; } const CASES[] = {
        {"pistol", "pistol", "pistol"}, {"rifle", "rifle", "rifle"}, {"uzi", "smg", "rifle"}, 
        {"katana", "bat", "un"}, {"grenade", "grenade", "un"}, {"none", "none", "un"},
    };
    for (const auto& c : CASES) {
        body->set_weapon(c.name);
        EXPECT_EQ(body->pose->weapon, c.held_as);
        EXPECT_EQ(body->stance, c.stance) << c.name;
        int shown = 0;
        for (const auto& [name, item] : body->weapons) shown += item && item.get()->visible;
        // Exactly one item shows if the body has it, none otherwise, so nothing from the case
        // before may stay visible.
        EXPECT_EQ(shown, body->weapons.contains(c.name)) << c.name;
    }
    body->set_weapon("rifle");
    ASSERT_TRUE(body->muzzle());
    stage.frame(1 / 60.0f, 30);
    // The muzzle lies well ahead of the grip along the bore, which fails if the rifle is held the
    // wrong way round.
    EXPECT_GT(dot(body->muzzle()->world_place().origin - body->pose->held.get()->position, body->pose->bore_dir()), 0.4f);

    body->drop_held();
    EXPECT_FALSE(body->pose->held.get()->visible);
    // The copy keeps the name of its node and hangs directly below the stage's top.
    Node* const dropped = stage.top()->child("ZG_RifleHQ");
    ASSERT_TRUE(dropped);
    const float from = dropped->position.y;
    // 0.67 s, longer than the 0.45 s that a fall of one metre takes.
    stage.frame(1 / 60.0f, 40);
    EXPECT_NEAR(dropped->position.y, from - 1, 0.01f) << "no ground below: a metre down";
}

TEST(Humanoid, StandsInForAMissingModel) {
    Stage stage;
    Humanoid* const body = person(stage, "tb_nobody");
    EXPECT_TRUE(body->has_clip("walk"));
    EXPECT_GE(body->pose->_bone("Head"), 0);
    Humanoid* const woman = stage.top()->add<Humanoid>()->setup("tb_woman", {.height = 1.66f});
    EXPECT_EQ(woman->kind, "tb_tourist_w");
    // The model is 1.8 m tall at scale 1, so a height of 1.66 needs a scale of about 0.922.
    EXPECT_NEAR(woman->skel->world_place().basis.y.y * 1.8f, 1.66f, 0.005f);
    EXPECT_EQ(woman->ap, body->ap) << "one library for everybody";
}
