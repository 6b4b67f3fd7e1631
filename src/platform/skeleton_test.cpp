// Bodies as the game uses them: clips, corrections on top, and reads at any time.
#include "platform/mixer.h"
#include "platform/scene.h"
#include "platform/skeleton.h"
#include "platform/stage.h"

#include <gtest/gtest.h>

namespace {

enum { HIPS, CHEST, HAND, FOOT };

// At rest the hips are at height 1, the chest at 1.5, the hand beside it at x = 0.5 and the foot
// at 0, since each place counts from the parent. The order has to match the enum.
std::shared_ptr<const std::vector<Bone>> rig() {
    const auto up = [](float y) { return Transform{{}, {0, y, 0}}; };
    return std::make_shared<std::vector<Bone>>(std::vector<Bone>{
        {"Hips", -1, up(1)}, {"Chest", HIPS, up(0.5f)}, {"Hand", CHEST, {{}, {0.5f, 0, 0}}}, {"Foot", HIPS, up(-1)}});
}

Track turn(const char* bone, float angle) { return {Track::ROTATION, bone, {0}, {{std::sin(angle / 2), 0, 0, std::cos(angle / 2)}}}; }

// A foot that goes from `stride` in front to as far behind, at an even speed.
Track step(float stride, float length) { return {Track::POSITION, "Foot", {0, length}, {{0, -1, stride / 2, 0}, {0, -1, -stride / 2, 0}}}; }

std::shared_ptr<Clip> clip(float length, bool loops, std::vector<Track> tracks) {
    return std::make_shared<Clip>(Clip{"", "", length, loops, std::move(tracks)});
}

// Undoes the half angle of turn(). It gives the true angle only for turns about x, and the read
// makes a waiting body catch up.
float pitch(const Skeleton& body, int bone) { return 2 * std::atan2(body.pose(bone).rotation.x, body.pose(bone).rotation.w); }

struct Lean : Modifier {
    float by = 0.1f;
    void modify(Skeleton& body, float) override {
        BonePose chest = body.pose(CHEST);
        chest.rotation = turn_about({1, 0, 0}, by) * chest.rotation;
        body.set_pose(CHEST, chest);
    }
};

// A quaternion times itself turns twice as far, so running before or after Lean gives different
// angles.
struct Doubled : Modifier {
    void modify(Skeleton& body, float) override {
        BonePose chest = body.pose(CHEST);
        chest.rotation = chest.rotation * chest.rotation;
        body.set_pose(CHEST, chest);
    }
};

class Bodies : public testing::Test {
protected:
    Stage stage;
    Skeleton* body = stage.top()->add<Skeleton>("Skeleton");
    Mixer* mixer = nullptr;

    Bodies() {
        body->bones = rig();
        body->clips = std::make_shared<Clips>();
        mixer = body->add<Mixer>();
    }
    void has(const char* name, std::shared_ptr<Clip> clip) { (*body->clips)[name] = std::move(clip); }
};

TEST_F(Bodies, ALeanStaysTheSameHoweverSeldomTheBodyIsMixed) {
    has("stand", clip(1, true, {turn("Chest", 0.3f)}));
    mixer->by_hand = true;
    mixer->output(mixer->clip("stand", "stand"));
    Lean* const lean = body->add<Lean>();
    for (int frame = 0; frame < 12; ++frame) {
        if (frame % 4 == 0) mixer->advance(4 / 60.0f);
        if (frame > 0) {
            EXPECT_NEAR(pitch(*body, CHEST), 0.4f, 1e-5f) << "between frames it reads as drawn, frame " << frame;
        }
        stage.frame();
        EXPECT_NEAR(pitch(*body, CHEST), 0.4f, 1e-5f) << "frame " << frame;
    }
    lean->active = false;
    stage.frame();
    EXPECT_NEAR(pitch(*body, CHEST), 0.3f, 1e-5f);
}

// Lean first: (0 + 0.1) * 2 = 0.2. Moved to the same parent again, Lean becomes the last child: 0
// * 2 + 0.1 = 0.1. The listener counts 1 after two frames because on_pose tells once.
TEST_F(Bodies, ModifiersRunInTheOrderOfTheChildren) {
    Lean* const lean = body->add<Lean>();
    body->add<Doubled>();
    int told = 0;
    body->on_pose(stage.top(), [&] { ++told; });
    stage.frame();
    EXPECT_NEAR(pitch(*body, CHEST), 0.2f, 1e-5f);
    lean->move_to(body);
    stage.frame();
    EXPECT_NEAR(pitch(*body, CHEST), 0.1f, 1e-5f);
    EXPECT_EQ(told, 1);
}

// The walk takes the foot from 0.5 to -0.5 in a second, so frame n finds it at 0.5 - n / 60; the
// hit has no track for it. At frame 15, 0.25 s in, neither fade is at work and the chest shows the
// full 1; at frame 30 the hit is over.
TEST_F(Bodies, AHitOnTheChestLeavesTheLegsWalking) {
    has("walk", clip(1, true, {turn("Chest", 0), step(1, 1)}));
    has("hit", clip(0.5f, false, {turn("Chest", 1)}));
    Mixer::Part* const hit = mixer->shot("hit", mixer->clip("walk", "walk"), mixer->clip("hitanim", "hit"));
    hit->fade_in = hit->fade_out = 0.1f;
    mixer->output(hit);
    mixer->fire(hit);
    const auto foot = [&] { return body->pose(FOOT).position.z; };
    for (int frame = 1; frame <= 30; ++frame) {
        stage.frame();
        EXPECT_NEAR(foot(), 0.5f - float(frame) / 60, 1e-4f) << "frame " << frame;
        if (frame == 15) {
            EXPECT_NEAR(pitch(*body, CHEST), 1, 1e-3f);
        }
    }
    EXPECT_FALSE(hit->playing);
    EXPECT_NEAR(pitch(*body, CHEST), 0, 1e-3f);
}

// Two gaits of different length and stride on one timeline, driven as the game drives them.
TEST_F(Bodies, FeetDoNotSlideBetweenTwoGaits) {
    constexpr float ROUND = 1.1f;                // s: the walk's own length
    has("idle", clip(5, true, {step(0, 5)}));
    // Stride is speed times length, 1.4 * 1.1 = 1.54 here and 3.6 * 0.7 = 2.52 for the run.
    has("walk", clip(1.1f, true, {step(1.4f * 1.1f, 1.1f)}));
    has("run", clip(0.7f, true, {step(3.6f * 0.7f, 0.7f)}));
    Mixer::Part* const row = mixer->row("row", {{{0, 0}, "idle"}, {{1, 0}, "walk", ROUND}, {{2, 0}, "run", ROUND}}, true);
    Mixer::Part* const pace = mixer->pace("pace", row);
    mixer->output(pace);
    // Foot speed is the blended stride / ROUND * rate. At 1.61111 the stride is 1.54 + 0.61111 *
    // 0.98 = 2.139, and 2.139 / 1.1 * 1.285714 = 2.5; at 0.47619 it is 0.7333, which gives 0.3.
    struct { float speed, at, rate; } const CASES[] = {{0.3f, 0.47619f, 0.45f}, {1.4f, 1, 1}, {2.5f, 1.61111f, 1.285714f}, {3.6f, 2, 1.571429f}};
    for (const auto& c : CASES) {
        row->at.x = c.at;
        pace->rate = c.rate;
        int measured = 0;
        float before = 0;
        for (int frame = 0; frame < 60; ++frame) {
            stage.frame();
            const float now = body->pose(FOOT).position.z;
            if (frame > 0 && now < before) {     // not where the round begins anew
                EXPECT_NEAR((before - now) * 60, c.speed, 0.01f);
                ++measured;
            }
            before = now;
        }
        // At most 59 pairs of frames count, less those where the round wraps; without this check
        // the loop could pass with nothing measured.
        EXPECT_GT(measured, 55);
    }
}

TEST_F(Bodies, GaitsOfDifferentLengthKeepOnePhase) {
    has("idle", clip(5, true, {turn("Chest", 0)}));
    has("walk", clip(1, true, {step(1, 1)}));
    has("strafe", clip(0.8f, true, {step(1, 0.8f)}));
    Mixer::Part* const field = mixer->field("dir", {{{0, 0}, "idle"}, {{0, 1}, "walk"}, {{1, 0}, "strafe"}}, true);
    mixer->output(field);
    field->at = {0, 1};
    // 435 frames are 7.25 s, so the foot is at 0.5 - 0.25. On a clock of its own the strafe would
    // be 7.25 / 0.8 = 9.0625 rounds in, with the foot at 0.4375; sharing the phase keeps it at
    // 0.25.
    stage.frame(1 / 60.0f, 60 * 7 + 15);         // a quarter into the eighth round
    const float foot = body->pose(FOOT).position.z;
    EXPECT_NEAR(foot, 0.25f, 0.01f);
    field->at = {1, 0};
    stage.frame(0.0001f);
    EXPECT_NEAR(body->pose(FOOT).position.z, foot, 0.01f);
}

// The first input names a clip that isn't there, so the foot is moved by `b` alone. After 15
// frames without weight and one with it, `b` has played 16 frames if in step, otherwise just 1.
TEST_F(Bodies, InputsWithoutWeightKeepTheirTimeUnlessInStep) {
    has("walk", clip(1, true, {step(1, 1)}));
    for (const bool in_step : {false, true}) {
        Mixer::Part* const a = mixer->clip("a", "none");
        Mixer::Part* const blend = mixer->blend("blend", a, mixer->clip("b", "walk"), in_step);
        mixer->output(blend);
        stage.frame(1 / 60.0f, 15);
        blend->amount = 1;
        stage.frame();
        EXPECT_NEAR(body->pose(FOOT).position.z, in_step ? 0.5f - 16 / 60.0f : 0.5f - 1 / 60.0f, 1e-4f);
    }
}

TEST_F(Bodies, AFieldBlendsTheCornersOfItsTriangles) {
    struct Corner { const char* clip; Vec2 at; float angle; };
    std::vector<Mixer::Point> points;
    for (const Corner& c : {Corner{"stand", {0, 0}, 0}, {"fwd", {0, 1.5f}, 1}, {"back", {0, -1}, 0.4f}, {"left", {-1.6f, 0}, 0.2f}, {"right", {1.6f, 0}, 0.6f}}) {
        has(c.clip, clip(1, true, {turn("Chest", c.angle)}));
        points.push_back({c.at, c.clip});
    }
    Mixer::Part* const field = mixer->field("dir", points, true);
    mixer->output(field);
    // Within the triangle of stand, fwd and right, {0.8, 0.375} weighs 0.25, 0.25 and 0.5: 0.25 *
    // 1 + 0.5 * 0.6 = 0.55. A point outside counts as the nearest one on the border; the last lies
    // straight out from the middle of the edge between left and fwd, so (0.2 + 1) / 2 = 0.6.
    struct { const char* where; Vec2 at; float angle; } const CASES[] = {
        {"on a point", {0, 1.5f}, 1}, {"half way", {0, 0.75f}, 0.5f}, {"within a triangle", {0.8f, 0.375f}, 0.55f}, {"far outside", {9, 0}, 0.6f},
        {"outside of an edge", {-0.8f - 1.5f, 0.75f + 1.6f}, 0.6f},
    };
    for (const auto& c : CASES) {
        field->at = c.at;
        stage.frame();
        EXPECT_NEAR(pitch(*body, CHEST), c.angle, 0.01f) << c.where;
    }
}

TEST_F(Bodies, ABlendTouchesOnlyItsBones) {
    has("walk", clip(1, true, {turn("Chest", 0), turn("Hips", 0.2f), turn("Hand", 0.3f)}));
    has("aim", clip(1, true, {turn("Chest", 1), turn("Hips", 1)}));
    // The hips are in the aim clip but not in the list, the hand is in the list but not in the
    // clip: both must keep the walk's values at every amount.
    Mixer::Part* const aim = mixer->blend("aim", mixer->clip("", "walk"), mixer->clip("", "aim"), false, {"Chest", "Hand"});
    mixer->output(aim);
    for (const float amount : {0.0f, 0.5f, 1.0f}) {
        aim->amount = amount;
        stage.frame();
        EXPECT_NEAR(pitch(*body, CHEST), amount, 1e-3f);
        EXPECT_NEAR(pitch(*body, HIPS), 0.2f, 1e-4f);
        EXPECT_NEAR(pitch(*body, HAND), 0.3f, 1e-3f) << "the aim says nothing about the hand";
    }
}

TEST_F(Bodies, ADeathPlaysFromItsBeginningAndStays) {
    has("live", clip(1, true, {turn("Chest", 0)}));
    has("die", clip(0.5f, false, {{Track::ROTATION, "Chest", {0, 0.5f}, {turn("", 0).values[0], turn("", 1).values[0]}}}));
    Mixer::Part* const state = mixer->choice("st", {mixer->clip("", "live"), mixer->clip("deathanim", "die")});
    mixer->output(state);
    // The death goes unchosen for a second, longer than it lasts, and must still start at 0 when
    // its turn comes. 0.1 s later the fade is at 0.1 / 0.2 and the fall at 0.1 / 0.5, so 0.5 * 0.2
    // = 0.1.
    stage.frame(1 / 60.0f, 60);
    mixer->choose(state, 1, 0.2f);
    stage.frame(0.05f, 2);                       // half faded, a fifth of the fall
    EXPECT_NEAR(pitch(*body, CHEST), 0.1f, 1e-3f);
    stage.frame(1 / 60.0f, 60);
    EXPECT_NEAR(pitch(*body, CHEST), 1, 1e-3f);
    mixer->choose(state, 0, 0);
    stage.frame();
    EXPECT_NEAR(pitch(*body, CHEST), 0, 1e-3f);
}

TEST_F(Bodies, AShotBeginsWhereItWasSent) {
    has("live", clip(1, true, {turn("Chest", 0)}));
    // The hips' x equals the clip's time in seconds, so the checks read the playhead directly: 0.5
    // + 0.05 * 2 = 0.6 after the seek, and 0.1 after the second fire, which starts from the
    // beginning.
    has("act", clip(2, false, {{Track::POSITION, "Hips", {0, 2}, {{0, 0, 0, 0}, {2, 0, 0, 0}}}}));
    Mixer::Part* const act = mixer->clip("actanim", "act");
    Mixer::Part* const pace = mixer->pace("", act);
    Mixer::Part* const shot = mixer->shot("act0", mixer->clip("", "live"), pace);
    mixer->output(shot);
    pace->rate = 2;
    mixer->seek(act, 0.5f);
    mixer->fire(shot);
    stage.frame(0.05f);
    EXPECT_NEAR(body->pose(HIPS).position.x, 0.6f, 1e-3f);
    stage.frame(0.05f, 14);
    EXPECT_FALSE(shot->playing);                 // 1.5 s at twice the pace
    mixer->fire(shot);
    stage.frame(0.05f);
    EXPECT_NEAR(body->pose(HIPS).position.x, 0.1f, 1e-3f);
    mixer->cut(shot);
    EXPECT_FALSE(shot->playing);
}

TEST_F(Bodies, ReadsSeeEveryChangeAndHoldsWin) {
    EXPECT_EQ(body->global(HAND).origin, Vec3(0.5f, 1.5f, 0));
    BonePose chest = body->pose(CHEST);
    chest.rotation = turn_about(UP, PI / 2);
    body->set_pose(CHEST, chest);
    EXPECT_NEAR(length(body->global(HAND).origin - Vec3(0, 1.5f, -0.5f)), 0, 1e-5f);

    auto* const cup = body->add<BoneFollower>("Cup");
    cup->bone = "Hand";
    cup->position = {0, 0.1f, 0};
    body->position = {5, 0, 0};
    EXPECT_NEAR(length(cup->world_place().origin - Vec3(5, 1.6f, -0.5f)), 0, 1e-5f);

    // Two users each hold a bone; the release of one is for all, and the other simply holds again.
    has("walk", clip(1, true, {turn("Chest", 0), step(1, 1)}));
    mixer->output(mixer->clip("", "walk"));
    // The held chest has no turn, so the hand follows to 0.5 beside it at height 3, and the cup,
    // 0.1 above the hand and with the body at x = 5, to {5.5, 3.1, 0}.
    body->hold(CHEST, {{}, {0, 3, 0}});
    body->hold(FOOT, {{}, {0, 0, 7}});
    stage.frame(1 / 60.0f, 3);
    EXPECT_EQ(body->global(HAND).origin, Vec3(0.5f, 3, 0));
    EXPECT_EQ(body->global(FOOT).origin, Vec3(0, 0, 7));
    EXPECT_NEAR(length(cup->world_place().origin - Vec3(5.5f, 3.1f, 0)), 0, 1e-5f);
    body->release_holds();
    body->hold(FOOT, {{}, {0, 0, 7}});
    EXPECT_NEAR(body->global(HAND).origin.y, 1.5f, 1e-5f);
    EXPECT_EQ(body->global(FOOT).origin, Vec3(0, 0, 7));
}

TEST_F(Bodies, WhatNoClipMovesStaysAsItWasPut) {
    has("walk", clip(1, true, {step(1, 1)}));
    mixer->output(mixer->clip("", "walk"));
    BonePose gone = body->pose(HAND);
    gone.scale = {0.002f, 0.002f, 0.002f};
    // Set outside a modifier, the scale goes into the base too. The walk moves only the foot, so
    // the scale survives although Lean makes each frame begin with a fresh copy.
    body->set_pose(HAND, gone);
    body->add<Lean>();
    stage.frame(1 / 60.0f, 3);
    EXPECT_EQ(body->pose(HAND).scale.x, 0.002f);
}

}  // namespace
