/*
 * Checks preparation, the joined idles and the fitting to other rigs on tiny clips built by hand,
 * so that expected values can be worked out on paper. No model or file is loaded.
 */
#include "characters/tb_anim.h"

#include "characters/retarget.h"

#include <gtest/gtest.h>

namespace {

const std::vector<Bone> HIPS{{"mixamorig_Hips", -1, {{}, {0, 1, 0}}}};

// Two hip keys, from rest height 1 to rest plus `way`, in a straight line.
std::shared_ptr<Clip> clip_of(float length, Vec3 way) {
    auto clip = std::make_shared<Clip>();
    clip->length = length;
    clip->tracks.push_back({Track::POSITION, "mixamorig_Hips", {0, length}, {{0, 1, 0, 0}, {way.x, 1 + way.y, way.z, 0}}});
    return clip;
}

}  // namespace

TEST(TbAnim, ClipsPlayInPlaceAndTheirWayIsKept) {
    // One clip for each treatment: the way moved to a curve, the drift removed, the way left in.
    Clips clips{{"x_dodge", clip_of(1, {2, 0.3f, 0})}, {"mx_vault", clip_of(1, {0, 0, 3})}, {"death_shot_back", clip_of(1, {0, -0.5f, -1})}};
    ClipInfo info;
    TbAnim::prep(clips, HIPS, {}, info);
    const auto end = [&](const char* name) {
        const Vec4 key = clips[name]->tracks[0].values.back();
        return Vec3{key.x, key.y, key.z};
    };
    // One second at 30 a second, with both ends counted.
    EXPECT_EQ(info.roots["x_dodge"].size(), 31u);
    EXPECT_EQ(info.roots["x_dodge"].back(), (Vec3{2, 0, 0}));
    EXPECT_EQ(end("x_dodge"), (Vec3{0, 1.3f, 0})) << "its height stays in the clip";
    EXPECT_EQ(end("mx_vault"), (Vec3{0, 1, 0}));
    EXPECT_EQ(end("death_shot_back"), (Vec3{0, 0.5f, -1})) << "deaths carry the body away";
    EXPECT_FALSE(info.roots.contains("mx_vault"));
}

TEST(TbAnim, ArmedIdlesStandAtEase) {
    Clips clips{{"pistol_idle", clip_of(2.1f, {})}, {"mx_idle_cool", clip_of(5, {0.1f, 0, 0})}};
    // The arm is turned furthest at 1 s, a mark that can be found again in the second round.
    clips["pistol_idle"]->tracks.push_back({Track::ROTATION, "mixamorig_RightArm", {0, 1, 2.1f}, {{0, 0, 0, 1}, {1, 0, 0, 0}, {0, 0, 0, 1}}});
    TbAnim::relaxed_idles(clips);
    ASSERT_TRUE(clips.contains("zg_pistol_idle"));
    const Clip& made = *clips["zg_pistol_idle"];
    EXPECT_FLOAT_EQ(made.length, 4.2f) << "two rounds of the arms";
    // 3.1 s is 1 s into the second round of 2.1 s.
    EXPECT_NEAR(TbAnim::_track(made, "mixamorig_RightArm", Track::ROTATION)->at(3.1f).x, 1, 0.001f);
    // Half of the new length reads half of the legs' clip, thus half of its 0.1 m.
    EXPECT_NEAR(TbAnim::_track(made, "mixamorig_Hips", Track::POSITION)->at(2.1f).x, 0.05f, 0.001f) << "one of the legs";
}

// A clip for somebody whose arm is built pointing down must raise that arm just as high.
TEST(TbAnim, ClipsFitOtherRigs) {
    const std::vector<Bone> level{{"Arm", -1, {}}, {"Hand", 0, {{}, {1, 0, 0}}}};
    const Quat down = turn_about({0, 0, 1}, -PI / 2);
    // The hand's rest undoes the arm's turn, so the two rigs differ in the arm alone.
    const std::vector<Bone> hanging{{"Arm", -1, {basis(down), {}}}, {"Hand", 0, {basis(inverse(down)), {1, 0, 0}}}};
    auto raise = std::make_shared<Clip>();
    const Quat up = turn_about({0, 0, 1}, 0.5f);
    raise->tracks.push_back({Track::ROTATION, "Arm", {0}, {{up.x, up.y, up.z, up.w}}});

    // Compares pointers: equal rests must give back the same clip, not a copy.
    EXPECT_EQ(RestRetarget::convert(raise, RestRetarget::pair(level, {}, level, {})), raise) << "nothing to do";
    const auto fitted = RestRetarget::convert(raise, RestRetarget::pair(level, {}, hanging, {}));
    const Vec4 q = fitted->tracks[0].at(0);
    const Quat wanted = up * down;
    // Without its sign, since q and -q are the same turn.
    EXPECT_GT(std::abs(dot(wanted, Quat{q.x, q.y, q.z, q.w})), 0.9999f);
    for (const char* name : {"mixamorig_LeftArm", "mixamorig:LeftArm", "mixamorigLeftArm", "LeftArm"}) EXPECT_EQ(Retarget::strip(name), "LeftArm");
}
