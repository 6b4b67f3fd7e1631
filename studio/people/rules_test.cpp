#include "studio/people/clips.h"
#include "studio/people/rules.h"

#include <gtest/gtest.h>

// All clips are made and held against the rules; a broken one fails its recipe, so here only what no recipe asks.

TEST(People, ReachWhereStancesSendThem) {
    Stance s;
    s.arm[RIGHT].hand = {-0.10f, 1.45f, 0.40f};
    s.leg[LEFT].foot = {0.12f, ANKLE, 0.30f};
    s.hips.y = 0.88f;
    const Pose pose = pose_of(s);
    const struct { const char* bone; Vec3 at; } CASES[] = {{"RightHand", {-0.10f, 1.37f, 0.40f}}, {"LeftFoot", {0.12f, ANKLE, 0.30f}}};
    for (const auto& c : CASES) EXPECT_LT(length(pose.at[rig_bone(c.bone)] - c.at), 0.002f) << c.bone;
    EXPECT_LT(length(pose_of(mirrored(mirrored(s))).at[rig_bone("LeftHand")] - pose.at[rig_bone("LeftHand")]), 1e-4f);
}

TEST(People, MotionsStopAtTheirKeysAndNeverOvershoot) {
    Motion m;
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
