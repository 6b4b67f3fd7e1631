/*
 * Puts an armed figure on a fresh stage, walks and aims it frame by frame, and measures how far
 * hands, butt and face are from where the gun needs them. Two tests run each weapon through each
 * row of CASES, keep the worst value of each measure once the pose has settled, and hold it
 * against its limit after the last frame. One reads the pose's own diag, the other the reports of
 * LongWay. The last test follows the sniper's bolt through two shots. Within a frame the order
 * counts: move the body, set the aim point, step the stage, then read.
 */
#include "pose/long_way.h"

#include "characters/humanoid.h"

#include "platform/json.h"
#include "platform/stage.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <set>

// Asked for once, when the first gun is held.
static const int TOLD = setenv("ZG_POSE_DIAG", "1", 0);

namespace {

// aim_w is a weight from 0 to 1, not an angle; up tilts the line of aim, negative downward.
struct Doing { const char* does; float aim_w, up, speed; bool crouches = false; };           // degrees, m/s
constexpr Doing CASES[] = {
    {"stands ready", 0, 0, 0}, {"aims", 1, 0, 0}, {"aims up", 1, 35, 0},          {"aims down", 1, -35, 0},
    {"walks", 0, 0, 1.4f},     {"runs", 0, 0, 4}, {"walks and aims", 1, 0, 1.4f}, {"walks and aims up", 1, 35, 1.4f},
    {"aims from behind cover", 1, 0, 0, true},
};

// Strafing is set only for one who walks and aims at once. The tests themselves add speed / 60 to
// the position each frame, so that must go with the speed set here.
Humanoid* armed(Stage& stage, const char* kind, std::string_view weapon, const Doing& what) {
    Humanoid* const body = stage.top()->add<Humanoid>()->setup(kind);
    body->give_weapons();
    body->set_weapon(std::string(weapon));
    body->speed = what.speed;
    body->strafe = what.aim_w > 0 && what.speed > 0;
    body->move_local = {0, what.speed};
    body->pose->aim_w = what.aim_w;
    return body;
}

// m of the gun in what must not meet it.
float inside(const LongWay::Clips& clips) {
    // Elbows and hands are near the gun by the nature of the hold, so their points don't count. Of
    // the rest only head, neck and chest do; a hit elsewhere gives 0.
    const bool the_gun = !clips.point.starts_with("elbow") && !clips.point.starts_with("hand");
    return the_gun && (clips.in("head") || clips.in("neck") || clips.in("chest")) ? clips.max_pen : 0;
}

}  // namespace

// Hands lie on the gun, and its butt in the shoulder, whatever one does and wherever one aims.
TEST(GunFit, HandsAndShoulderMeetTheGun) {
    // setenv gives 0 also where the variable was already set, as it doesn't overwrite. A measure
    // that diag lacks would read as 0 from the map and pass, so this has to hold first.
    ASSERT_EQ(TOLD, 0);
    if (LongWay::for_all()) GTEST_SKIP() << "they take the long way";
    for (const std::string_view weapon : {"pistol", "smg", "rifle", "shotgun", "uzi", "sniper", "rpg"})
        for (const auto& c : CASES) {
            Stage stage;
            Humanoid* const body = armed(stage, "tb_tolv", weapon, c);
            std::map<std::string, float> most;
            for (int frame = 0; frame < 130; ++frame) {
                body->position.z += c.speed / 60;
                // He crouches 15 frames before measuring starts at frame 70, so the change of clip
                // itself isn't judged.
                if (c.crouches && frame == 55) body->action("mx_crouch_idle", 1.45f, 0.18f, 1.68f, 0.1f);
                // The target is 20 m off, seen from 1.5 m above his position: at 35 degrees that
                // is 11.5 m higher and 16.4 m ahead.
                body->pose->aim_point = body->position + Vec3{0, 1.5f, 0} + Vec3{0, std::sin(c.up * PI / 180), std::cos(c.up * PI / 180)} * 20;
                stage.frame();
                ASSERT_GT(body->muzzle()->world_place().origin.z, body->position.z) << weapon << ", who " << c.does;          // asked for, so it is up to date
                if (frame < 70) continue;
                for (const auto& [what, value] : body->pose->diag) most[what] = std::max(most[what], std::abs(value));
                most["inside"] = std::max(most["inside"], inside(LongWay(*body->pose).self_clip_report()));
                // Each target lies along +z without any sideways part, so the heading of the face
                // is itself the error.
                const Vec3 face = body->skel->global(body->pose->_bone("Head")).basis.z;
                if (c.aim_w > 0) most["looks past it"] = std::max(most["looks past it"], std::abs(heading_of(face)) * 180 / PI);
            }
            EXPECT_LT(most["r_miss"], 0.02f) << weapon << ", who " << c.does;
            EXPECT_LT(most["l_miss"], 0.02f) << weapon << ", who " << c.does;
            EXPECT_LE(most["inside"], 0.005f) << weapon << ", who " << c.does;
            EXPECT_LT(most["looks past it"], 22) << weapon << ", who " << c.does;
            if (weapon != "pistol") { EXPECT_LT(most["butt_d"], weapon == "rpg" ? 0.18f : 0.14f) << weapon << ", who " << c.does; }
        }
}

// So they do the long way, which the single model takes; with ZG_NO_T689 set, everybody. A little less exactly.
TEST(GunFit, TheLongWayLeadsThereToo) {
    const char* const kind = LongWay::for_all() ? "tb_tolv" : "female";
    for (const std::string_view weapon : {"pistol", "smg", "rifle", "shotgun", "uzi", "sniper", "rpg"})
        for (const auto& c : CASES) {
            Stage stage;
            Humanoid* const body = armed(stage, kind, weapon, c);
            // The keys here are literals, so views will do. The test above takes its keys from
            // diag and needs strings of its own.
            std::map<std::string_view, float> most;
            for (int frame = 0; frame < 130; ++frame) {
                body->position.z += c.speed / 60;
                const Vec3 way{0, std::sin(c.up * PI / 180), std::cos(c.up * PI / 180)};
                body->pose->aim_point = body->position + Vec3{0, 1.5f, 0} + way * 20, body->pose->aim_dir = way;
                stage.frame();
                (void)body->muzzle()->world_place();                                   // asked for, so it is up to date
                if (frame < 70) continue;
                const auto hands = body->pose->long_way->grip_report();
                const auto clips = body->pose->long_way->self_clip_report();
                most["right"] = std::max(most["right"], hands.at("rh_grip").get<float>());
                most["left"] = std::max(most["left"], hands.at(weapon == "pistol" ? "palm_fist" : "lh_fore").get<float>());
                most["inside"] = std::max(most["inside"], inside(clips));
            }
            EXPECT_LE(most["right"], 0.03f) << weapon << ", who " << c.does;
            EXPECT_LE(most["left"], 0.045f) << weapon << ", who " << c.does;
            EXPECT_LE(most["inside"], 0.01f) << weapon << ", who " << c.does;
        }
}

// Hand on the knob, back, one casing, forward; the gun goes along with him.
TEST(GunFit, TheBoltIsWorkedAfterEachShot) {
    Stage stage;
    Humanoid* const body = stage.top()->add<Humanoid>()->setup("female");
    body->give_weapons();
    body->set_weapon("sniper");
    body->speed = 1.4f;
    body->pose->aim_w = 1;
    int worked = 0;
    std::set<int64_t> casings;
    // The kick lasts for one frame and is then cleared, so each call is one shot, followed through
    // 75 frames.
    const auto shoot_and_walk = [&] {
        body->pose->kick = 2;
        for (int frame = 0; frame < 75; ++frame) {
            body->position.z += 1.4f / 60;
            body->pose->aim_point = body->position + Vec3{0, 1.5f, 20};
            stage.frame();
            body->pose->kick = 0;
            const Vec3 gun = body->pose->held.get()->world_place().origin;
            EXPECT_LT(length(level(gun - body->position)), 0.7f);
            const float off = body->pose->long_way->grip_report().at("rh_to_bolt_live").get<float>();
            // A negative distance means that the hand isn't at the bolt, so this counts the frames
            // in which it is.
            worked += off >= 0;
            if (off >= 0 && body->pose->long_way->grip_report().at("fire_t").get<float>() < 0.8f) { EXPECT_LT(off, 0.1f) << frame; }
            // One casing is seen in many frames; the set of ids counts it once.
            if (const Node* const casing = body->child("T528_Casing")) casings.insert(casing->id);
        }
    };
    stage.frame(1 / 60.0f, 30);
    shoot_and_walk();
    EXPECT_NEAR(worked, 52, 3);
    EXPECT_FALSE(body->child("T528_Casing"));
    shoot_and_walk();
    // The count runs on from the first shot: twice 52 frames, with twice the tolerance.
    EXPECT_NEAR(worked, 104, 6);
    EXPECT_EQ(casings.size(), 2u);
}
