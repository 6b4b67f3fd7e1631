/*
 * Checks the layer beneath the clips: the measures of the resting skeleton, the way from a Stance
 * through pose_of to the places of bones, how a Motion fills the time between its keys, and how
 * keep_above_floor lifts a sunken body. Each test builds its own stance or motion and shares
 * nothing with the others. Lengths are in metres, with the floor at y = 0.
 */
#include "studio/people/clips.h"
#include "studio/people/rules.h"

#include <gtest/gtest.h>

// All clips are made and held against the rules; a broken one fails its recipe, so here only what no recipe asks.

// The game measures bodies at rest and corrects poses by what it finds.
TEST(People, RestAsTheGameMeasuresThem) {
    const Pose rest = Pose::rest();
    const auto at = [&](const char* bone) { return rest.at[rig_bone(bone)]; };
    const auto bone = [&](const char* a, const char* b) { return length(at(a) - at(b)); };
    const struct { const char* what; float is, low, high; } CASES[] = {
        {"ankle over the floor", at("LeftFoot").y, 0.04f, 0.16f},         {"toes over the floor", at("LeftToeBase").y, 0, 0.08f},
        {"hips over the floor", at("Hips").y, 0.6f, 1.3f},                {"palm", bone("LeftHand", "LeftHandMiddle1"), 0.04f, 0.16f},
        {"head top", at("HeadTop_End").y, 1.799f, 1.801f},                {"ankles from the middle", at("LeftFoot").x, 0.05f, 0.105f},
        {"arm", bone("LeftArm", "LeftForeArm") + bone("LeftForeArm", "LeftHand"), 0.56f, 0.66f},
    };
    // Only the lower bound has slack, so toes at 0 do not fail over a rounding error; the head top
    // must lie within a millimetre of 1.8.
    for (const auto& c : CASES) EXPECT_TRUE(c.is >= c.low - 1e-4f && c.is <= c.high) << c.what << " " << c.is;
    for (const char* finger : {"Index", "Middle", "Ring", "Pinky"})
        EXPECT_NEAR(bone(("LeftHand" + std::string(finger) + "1").c_str(), ("LeftHand" + std::string(finger) + "2").c_str()), 0.036f, 0.014f) << finger;
    const char* const SPINE[] = {"Hips", "Spine", "Spine1", "Spine2", "Neck", "Head"};
    float bends = 0;
    for (int i = 0; i + 2 < 6; ++i) {
        const Vec3 a = unit(at(SPINE[i + 1]) - at(SPINE[i])), b = unit(at(SPINE[i + 2]) - at(SPINE[i + 1]));
        // Rounding can push the dot product of two unit vectors just over 1, where acos gives NaN.
        bends += std::acos(std::min(1.0f, dot(a, b)));
    }
    EXPECT_LT(bends, 0.8f) << "an upright spine counts as bent by that much";
    const Vec3 neck = at("Head") - at("Neck");
    EXPECT_NEAR(std::atan2(neck.z, neck.y) * 180 / PI, 12.5f, 2.5f) << "the neck leans forward";
}

TEST(People, ReachWhereStancesSendThem) {
    Stance s;
    s.arm[RIGHT].hand = {-0.10f, 1.45f, 0.40f};
    s.leg[LEFT].foot = {0.12f, ANKLE, 0.30f};
    s.hips.y = 0.88f;
    const Pose pose = pose_of(s);
    // The chest carries the hand, which sinks with the lowered hips by 0.08, from 1.45 to 1.37;
    // the foot belongs to the floor and stays where the stance puts it.
    const struct { const char* bone; Vec3 at; } CASES[] = {{"RightHand", {-0.10f, 1.37f, 0.40f}}, {"LeftFoot", {0.12f, ANKLE, 0.30f}}};
    for (const auto& c : CASES) EXPECT_LT(length(pose.at[rig_bone(c.bone)] - c.at), 0.002f) << c.bone;
    EXPECT_LT(length(pose_of(mirrored(mirrored(s))).at[rig_bone("LeftHand")] - pose.at[rig_bone("LeftHand")]), 1e-4f);
}

TEST(People, MotionsStopAtTheirKeysAndNeverOvershoot) {
    Motion m;
    // The key at 1 changes nothing and so repeats the stance of the hit: the hips must rest at 0.5
    // between the two.
    m.key(0).key(0.5f, [](Stance& s) { s.hips.y = 0.5f; }).hits().key(1).back(2);
    EXPECT_FLOAT_EQ(m.at(0.5f).hips.y, 0.5f);
    for (float time = 0; time < 2; time += 0.01f) {
        EXPECT_GT(m.at(time).hips.y, 0.4999f) << time;
        EXPECT_LT(m.at(time).hips.y, Stance().hips.y + 0.0001f) << time;
    }
}

TEST(People, NobodySinksIntoTheFloor) {
    Stance s = on_back();
    s.hips.y = -0.3f;
    s.arm[LEFT].hand.z = -0.5f;
    keep_above_floor(s);
    const Pose pose = pose_of(s);
    for (const char* bone : {"Hips", "Head", "LeftHand", "RightFoot"}) EXPECT_GT(pose.at[rig_bone(bone)].y, 0.01f) << bone;
}
