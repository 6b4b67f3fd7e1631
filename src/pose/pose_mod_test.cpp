/*
 * Checks the poses PoseMod gives a humanoid by measuring where bones and held things end up. A
 * Person puts one body on a stage of its own; the tests set fields of its PoseMod or call the
 * body, run some frames and then compare distances in metres and angles in degrees. The frames
 * between a change and its measurement matter, since the pose is worked out in them; a direct call
 * of _ik does without. Bodies face +z with their left at +x unless turned, and the signs in the
 * expectations rest on that.
 */
#include "pose/pose_mod.h"

#include "characters/humanoid.h"
#include "pose/gun_grips.h"

#include "platform/body.h"
#include "platform/json.h"
#include "platform/stage.h"

#include <gtest/gtest.h>

namespace {

// Members are built in the order they are declared, so the stage must come first and pose last:
// body is added to the stage, and pose is read from body.
struct Person {
    explicit Person(float height = 1.8f) : body(stage.top()->add<Humanoid>()->setup("tb_tolv", {.height = height})), pose(body->pose) {}
    Stage stage;
    Humanoid* body;
    PoseMod* pose;

    Vec3 at(const char* bone) const { return pose->_wpos(bone); }
    // Takes the angle at b between the ways to a and to c from 180. In a straight leg those ways
    // are opposite, the dot is -1 and acos gives 180 degrees, so the result is 0; a limb folded
    // onto itself would give 180.
    float bent(const char* a, const char* b, const char* c) const {      // degrees; 0 is straight
        return 180 - std::acos(dot(unit(at(a) - at(b)), unit(at(c) - at(b)))) / PI_DEG;
    }
};

}  // namespace

class PoseModOfHeight : public testing::TestWithParam<float> {};
INSTANTIATE_TEST_SUITE_P(Metres, PoseModOfHeight, testing::Values(1.62f, 1.8f, 2.0f));

TEST_P(PoseModOfHeight, HandsAreOnEveryGun) {
    Person p(GetParam());
    p.body->give_weapons();
    for (const char* weapon : {"pistol", "smg", "rifle", "shotgun", "uzi", "sniper", "rpg"}) {
        // A weapon that give_weapons didn't hand out is passed over and doesn't fail the test.
        if (!p.body->weapons.contains(weapon)) continue;
        p.body->set_weapon(weapon);
        // Lowered and aimed, at five targets: straight ahead and, seen from 1.5 m up, about 23
        // degrees up, 20 down and 31 to either side. The same body goes from one to the next, so
        // it gets 40 frames, two thirds of a second, to settle.
        for (const float aimed : {0.0f, 1.0f})
            for (const Vec3 target : {Vec3{0, 1.5f, 20}, Vec3{0, 8, 15}, Vec3{0, -4, 15}, Vec3{9, 1.5f, 15}, Vec3{-9, 1.5f, 15}}) {
                p.pose->aim_w = aimed;
                p.pose->aim_point = target;
                p.stage.frame(1 / 60.0f, 40);
                const Node& gun = *p.pose->held.get();
                const GunGrip grip = weapon_profile(&gun);
                const Transform at = gun.world_place();
                const auto told = [&] { return testing::Message() << weapon << " aimed " << aimed << " at " << target.x << " " << target.y; };
                // The grip's wrist point is given in the gun's own frame; at takes it into the
                // world, where the right hand must be within 2 cm of it.
                EXPECT_LT(length(p.at("RightHand") - at * grip.wrist), 0.02f) << told();
                // A cosine of 0.985 allows the barrel about 10 degrees off the line to the target.
                // A lowered gun may point elsewhere, so it isn't asked.
                if (aimed == 1) { EXPECT_GT(dot(p.pose->bore_dir(), unit(target - at.origin)), 0.985f) << told(); }
                // The way from the right shoulder joint to the end of the stock, which lies
                // grip.stock behind the gun's origin.
                const Vec3 butt = at * Vec3{0, grip.butt_y, -grip.stock} - p.at("RightArm");
                // Looks at the sideways part alone: the butt may sit higher or further forward,
                // but not beside the shoulder. The 3 cm allowed grow with people above 1.8 m, to
                // 3.3 cm at 2 m, and don't shrink for smaller ones.
                if (aimed == 1 && target == Vec3{0, 1.5f, 20} && grip.stock > 0.2f) { EXPECT_LT(std::abs(dot(butt, at.basis.x)), 0.03f * std::max(1.0f, GetParam() / 1.8f)) << told(); }
                // Measured in the gun's frame, so one palm position serves for all targets. With a
                // FIST grip the left hand belongs at a fixed point just under the gun's origin,
                // otherwise at the fore grip.
                const Vec3 left = inverse(at) * p.at("LeftHandMiddle1"), palm = grip.support == GunGrip::FIST ? Vec3{0, -0.04f, 0.02f} : grip.fore;
                EXPECT_LT(length(left - palm), 0.08f) << told();
            }
    }
}

TEST(PoseMod, LimbsReachWhatTheyCan) {
    Person p;
    p.stage.frame();
    const Vec3 shoulder = p.at("RightArm");
    const float arm = length(p.at("RightForeArm") - shoulder) + length(p.at("RightHand") - p.at("RightForeArm"));
    // One target about 0.38 m from the shoulder, which the arm can reach, and one 3 m off, which
    // it can't.
    const Vec3 near = shoulder + Vec3{0.1f, -0.1f, 0.35f}, far = shoulder + Vec3{0, 0, 3};
    p.pose->_ik("RightArm", "RightForeArm", "RightHand", near, -UP, 1);
    EXPECT_LT(length(p.at("RightHand") - near), 0.002f);
    EXPECT_LT(p.at("RightForeArm").y, (shoulder.y + near.y) / 2) << "the elbow hangs";
    p.pose->_ik("RightArm", "RightForeArm", "RightHand", far, -UP, 1);
    // Out of reach, the arm stops at 0.94 of its full length, so the elbow keeps some bend.
    EXPECT_NEAR(length(p.at("RightHand") - shoulder), 0.94f * arm, 0.002f);
    const Vec3 before = p.at("RightHand");
    // With a bone that doesn't exist, _ik must leave the arm exactly as it was, hence the
    // comparison without tolerance.
    p.pose->_ik("RightArm", "RightForeArm", "NoSuchBone", near, -UP, 1);
    EXPECT_EQ(p.at("RightHand"), before);
}

TEST(PoseMod, JointsStayHuman) {
    // turn is in radians and goes in; low and high are degrees and must come out. A turn of 2.9 is
    // 166 degrees, which a knee has to bring down to about 150 and an elbow to about 154.5; 0.02
    // is about 1 degree, which a knee has to raise to about 6.
    struct { const char *what, *a, *b, *c; float turn, low, high; } const CASES[] = {
        {"a knee bent up to the back",   "LeftUpLeg", "LeftLeg",     "LeftFoot",  2.9f,  149, 151},
        {"an elbow folded flat",         "LeftArm",   "LeftForeArm", "LeftHand",  2.9f,  154, 155},
        {"a straight knee gives a bit",  "LeftUpLeg", "LeftLeg",     "LeftFoot",  0.02f, 5,   7},
    };
    for (const auto& c : CASES) {
        Person p;
        p.pose->sitting = true;                  // no other correction of legs or arms
        p.pose->sit_k = 0;
        p.body->steps = false;
        // The joint is turned from the rest pose, so that c.turn is the whole bend and nothing
        // from an earlier pose adds to it.
        p.body->skel->rest();
        BonePose joint = p.body->skel->pose(p.pose->_bone(c.b));
        // Elbows and knees bend about different axes. Making one side a std::string compares the
        // letters; two bare char pointers would compare addresses.
        joint.rotation = c.a == std::string("LeftArm") ? turn_about({0, -1, 0}, c.turn) : turn_about({1, 0, 0}, c.turn);
        p.body->skel->set_pose(p.pose->_bone(c.b), joint);
        p.stage.frame();
        EXPECT_GE(p.bent(c.a, c.b, c.c), c.low) << c.what;
        EXPECT_LE(p.bent(c.a, c.b, c.c), c.high) << c.what;
        EXPECT_TRUE(p.pose->joint_report().at("violations").empty()) << c.what;
    }
}

TEST(PoseMod, JumpsAndLandsInTheKnees) {
    Person p;
    p.stage.frame(1 / 60.0f, 10);
    // Toe height and knee bend of somebody standing, against which the jump and the landing are
    // measured.
    const float toe = p.at("LeftToeBase").y, bent = p.bent("LeftUpLeg", "LeftLeg", "LeftFoot");
    p.pose->acro_on = p.pose->leaps = true;                      // in the air, and no clip plays
    p.stage.frame(1 / 60.0f, 12);
    // The body itself hasn't been raised, so the 10 cm must come from legs drawn up.
    EXPECT_GT(p.at("LeftToeBase").y, toe + 0.1f);
    p.pose->acro_on = false;
    // Landing sinks the body by 25 cm. The toes must stay within 2 cm of the ground they stood on,
    // which works only if the knees take up the difference, by more than 30 degrees.
    p.body->position.y = -0.25f;
    p.stage.frame(1 / 60.0f, 3);
    EXPECT_NEAR(p.at("LeftToeBase").y, toe, 0.02f);
    EXPECT_GT(p.bent("LeftUpLeg", "LeftLeg", "LeftFoot"), bent + 30);
}

TEST(PoseMod, SitsWithHandsOnTheWheel) {
    Person p;
    p.pose->sitting = true;
    // Index 0 is the left hand or foot and index 1 the right; +x is the left side of a body that
    // faces +z.
    p.pose->car_hand_targets = {{0.17f, 1.2f, 0.36f}, {-0.17f, 1.2f, 0.36f}};
    p.pose->car_foot_targets = {{0.12f, 0.65f, 0.7f}, {-0.12f, 0.65f, 0.7f}};
    p.stage.frame(1 / 60.0f, 5);
    EXPECT_LT(length(p.at("LeftHand") - p.pose->car_hand_targets[0]), 0.02f);
    EXPECT_LT(length(p.at("RightHand") - p.pose->car_hand_targets[1]), 0.02f);
    EXPECT_LT(length(p.at("LeftFoot") - p.pose->car_foot_targets[0]), 0.02f);
    EXPECT_GT(p.at("LeftLeg").y, p.at("LeftFoot").y) << "knees up";
}

// A knee remembers where it bent, but not to which point of the compass.
TEST(PoseMod, RidersTurnRoundWithTheirKnees) {
    // One person goes through all headings, so whatever his knees remember from one ride is
    // carried into the next. A new one each time would prove nothing.
    Person p;
    for (const float heading : {0.0f, PI, PI / 2}) {
        p.body->rotation.y = heading;
        const Transform at = p.body->world_place();
        p.pose->sitting = true, p.pose->riding = 1;
        // Foot targets are world positions, so the pegs are laid out beside the body and turned
        // along with it.
        p.pose->car_foot_targets = {at * Vec3{0.25f, 0.45f, 0.06f}, at * Vec3{-0.25f, 0.45f, 0.06f}};
        p.stage.frame(1 / 60.0f, 5);
        // Back in the body's own frame, a knee must be more than 20 cm ahead, whichever way he
        // faces.
        for (const char* knee : {"LeftLeg", "RightLeg"}) EXPECT_GT((inverse(at) * p.at(knee)).z, 0.2f) << knee << " at " << heading;
        p.pose->sitting = false, p.pose->riding = 0;         // gets off and turns round
        p.stage.frame(1 / 60.0f, 5);
    }
}

TEST(PoseMod, ShotsShakeTheShooter) {
    Person p;
    p.body->give_weapons();
    p.body->set_weapon("rifle");
    p.pose->aim_w = 1;
    p.pose->aim_point = {0, 1.5f, 20};
    p.body->strafe = true;                       // stands firm
    // A full second, so that still is taken from a gun at rest and not from one on its way up to
    // the aim.
    p.stage.frame(1 / 60.0f, 60);
    const Vec3 still = p.pose->held.get()->world_place().origin;
    p.pose->kick = 1;
    p.stage.frame(1 / 60.0f, 3);
    // The gun's movement along its own barrel; negative is toward the shooter, and at least 5 mm
    // are asked for.
    EXPECT_LT(dot(p.pose->held.get()->world_place().origin - still, p.pose->bore_dir()), -0.005f) << "back";
    p.pose->kick = 0;
    p.stage.frame(1 / 60.0f, 40);
    EXPECT_LT(length(p.pose->held.get()->world_place().origin - still), 0.01f) << "and forth";
}

TEST(PoseMod, PutsAwayWhatWasInHand) {
    Person p;
    p.body->give_weapons();
    constexpr const char* CHANGES[] = {"bat", "smg", "pistol", "rifle", "bat", "rpg", "phone", "katana", "none"};
    // Goes through neighbouring pairs, nine names making eight changes. The last name is only put
    // on and not put away, as "none" leaves nothing to measure.
    for (size_t i = 0; i + 1 < std::size(CHANGES); ++i) {
        SCOPED_TRACE(CHANGES[i]);
        p.body->set_weapon(CHANGES[i]);
        p.stage.frame(1 / 60.0f, 30);
        Node* const before = p.pose->held.get();
        const auto off = [&](const Node& item) { return length(item.world_place().origin - p.at("RightHand")); };
        const float held = off(*before);
        p.body->set_weapon(CHANGES[i + 1]);
        // start_switch gets the old item, which has to be fetched before set_weapon puts another
        // into held. After "none" there is no next item, hence the null checks below.
        p.pose->start_switch(before);
        const Node* const next = p.pose->held.get();
        Vec3 left_at;
        for (int frame = 0; frame < 29; ++frame) {
            // holster_k counts down from 1 to about 0.07 in these 29 frames; 0 is left for the
            // end, where the change must be complete.
            p.pose->holster_k = 1 - float(frame) / 30;
            p.stage.frame();
            EXPECT_FALSE(before->visible && next && next->visible) << "one hand, one thing";
            if (!before->visible) continue;
            EXPECT_NEAR(off(*before), held, 0.02f) << "never leaves the hand";
            // Overwritten while the old item still shows, so after the loop it is the place where
            // it was last seen.
            left_at = before->world_place().origin;
        }
        const bool pistol = before == p.body->weapons["pistol"].get();
        EXPECT_LT(length(left_at - p.at(pistol ? "Hips" : "Spine")), 0.35f) << "until it is at the hip or the back";
        p.pose->holster_k = 0;
        p.stage.frame();
        EXPECT_FALSE(before->visible);
        EXPECT_TRUE(!next || next->visible);
    }
}

TEST(PoseMod, WhoHasNoClipForItThrowsAllTheSame) {
    for (const char* kind : {"tb_tolv", "female"}) {
        Stage stage;
        Humanoid* const body = stage.top()->add<Humanoid>()->setup(kind);
        body->give_weapons();
        body->set_weapon("grenade");
        stage.frame(1 / 60.0f, 10);
        float furthest_back = 0, released = 0, step = 0;
        for (int frame = 1; frame < 50; ++frame) {
            body->pose->swing = float(frame) / 50;
            stage.frame();
            // How far the hand is ahead of the shoulder; negative while the arm is drawn back.
            const float hand = body->pose->_wpos("RightHand").z - body->pose->_wpos("RightArm").z;
            furthest_back = std::min(furthest_back, hand);
            // Once the grenade is hidden this stops being updated and so keeps the hand's place at
            // the release.
            if (body->pose->held.get()->visible) released = hand;
            step = std::max(step, body->pose->_wpos("LeftFoot").z - body->pose->_wpos("RightFoot").z);
        }
        EXPECT_LT(furthest_back, -0.25f) << kind;
        EXPECT_GT(released, 0.3f) << kind;
        EXPECT_GT(step, 0.25f) << kind;
        EXPECT_GT(body->pose->throw_socket.z, 0) << kind;
    }
}

// However suddenly somebody is told to walk, stop, aim behind himself or reload: no hand or foot may leap.
TEST(PoseMod, NothingLeaps) {
    // Compares movements, not places: a fast hand is fine, a sudden change of pace isn't. At 60
    // frames a second 0.16 m is a change of 9.6 m/s.
    constexpr float MOST = 0.16f;                // m that a limb's way in one frame may differ from that in the last
    struct { const char *what, *weapon; void (*at_once)(Person& p); } const CASES[] = {
        {"a run", "none", [](Person& p) { p.body->speed = 4; }},
        {"a run with a pistol", "pistol", [](Person& p) { p.body->speed = 4; }},
        {"behind the back", "rifle", [](Person& p) { p.pose->aim_point = {1, 1.5f, -20}; }},
        {"reloading a pistol", "pistol", [](Person& p) { p.pose->reload_k = 0.1f; }},
        {"reloading a rifle", "rifle", [](Person& p) { p.pose->reload_k = 0.1f; }},
        {"sights down", "rifle", [](Person& p) { p.pose->aim_w = 0; }},
        {"behind cover", "rifle", [](Person& p) { p.body->action("mx_crouch_idle", 1.45f, 0.18f, 1.68f, 0.1f); }},
    };
    for (const auto& c : CASES) {
        Person p;
        p.body->give_weapons();
        p.body->set_weapon(c.weapon);
        p.pose->aim_w = 1;
        // The aim starts behind him at x = -1. The case that moves it to x = 1 crosses the line
        // straight behind his back, where the shorter way round changes sides.
        p.pose->aim_point = {-1, 1.5f, -20};
        std::map<std::string, std::pair<Vec3, Vec3>> before;             // place and way
        for (int frame = 0; frame < 100; ++frame) {
            if (frame == 50) c.at_once(p);
            p.body->position.z += p.body->speed / 60;
            p.stage.frame();
            for (const char* limb : {"LeftHand", "RightHand", "LeftFoot", "RightFoot", "Head"}) {
                auto& [place, way] = before[limb];
                // Taken relative to the body, so that running along doesn't count as movement of
                // the limbs.
                const Vec3 now = p.at(limb) - p.body->position, went = now - place;
                // The first frames, in which he takes up the pose, aren't judged. Frames 41 to 49
                // show that he was calm before the change at 50; the message counts from that
                // change.
                if (frame > 40) { EXPECT_LT(length(went - way), MOST) << c.what << ": " << limb << " in frame " << frame - 50; }
                place = now, way = went;
            }
        }
    }
}

TEST(PoseMod, PeopleDoThingsInTheStreet) {
    // Each act is known by a rough sign, such as both hands above the head. The empty one stands
    // for no act at all, with the left hand hanging below the hips.
    struct { const char* act; bool (*shows)(const Person& p); } const CASES[] = {
        {"hands_up", [](const Person& p) { return p.at("LeftHand").y > p.at("Head").y && p.at("RightHand").y > p.at("Head").y; }},
        {"cower", [](const Person& p) { return p.at("Head").z > p.at("Hips").z + 0.1f && p.at("LeftHand").y > p.at("Neck").y; }},
        {"film", [](const Person& p) { return length(p.at("LeftHand") - p.at("RightHand")) < 0.33f && p.at("RightHand").y > p.at("Spine2").y; }},
        {"sit", [](const Person& p) { return p.at("LeftLeg").z > p.at("Hips").z + 0.3f; }},
        {"", [](const Person& p) { return p.at("LeftHand").y < p.at("Hips").y; }},
    };
    for (const auto& c : CASES) {
        Person p;
        p.pose->act = c.act;
        p.pose->act_w = 1;
        p.stage.frame(1 / 60.0f, 30);
        EXPECT_TRUE(c.shows(p)) << c.act;
    }
}

TEST(PoseMod, WhoLiesInTheSunLaysHisHeadDown) {
    Person p;
    // A quarter turn that lays him on his back: his up becomes -z and his front points to the sky.
    p.body->rotation.x = -PI / 2;
    p.pose->act = "lie";
    p.pose->act_w = 1;
    p.stage.frame(1 / 60.0f, 30);
    EXPECT_LT(std::acos(dot(unit(p.at("HeadTop_End") - p.at("Head")), unit(p.at("Neck") - p.at("Hips")))) * 57.3f, 25) << "degrees";
}

TEST(PoseMod, AHeavyBlowMakesThePlayerStepBack) {
    Stage stage;
    // The humanoid hangs under a Body called "Player" here, unlike in Person, since it is the
    // player's step that is tested.
    Humanoid* const body = stage.top()->add<Body>("Player")->add<Humanoid>()->setup("tb_tolv");
    stage.frame(1 / 60.0f, 10);
    const auto foot = [&](const char* side) { return body->bone_pos(std::string(side) + "Foot"); };
    const Vec3 right = foot("Right"), left = foot("Left");
    body->hit_react("upper", true, {0, 0, -1});
    float highest = 0;
    for (int frame = 0; frame < 16; ++frame) {
        stage.frame();
        highest = std::max(highest, foot("Right").y - right.y);
    }
    // A step of 18 to 30 cm back, against the facing. The height below shows that the foot was
    // lifted and not dragged.
    EXPECT_NEAR(foot("Right").z - right.z, -0.24f, 0.06f);
    EXPECT_GT(highest, 0.05f);
    EXPECT_NEAR(foot("Left").z - left.z, 0, 0.05f) << "the other one stays";
}

// Whatever the clip: a back that leans, or a head that hangs, makes a crowd look ill.
TEST(PoseMod, PeopleHoldThemselvesUpright) {
    for (const char* clip : {"mx_idle_cool", "mx_idle_breath", "mx_idle_bored", "mx_idle_look", "mx_idle_happy", "mx_idle_argue", "mx_walk", "mx_walk_f", "mx_walk_strut", "mx_run"})
        for (const float speed : {0.0f, 1.4f}) {
            Person p;
            p.body->set_loco_variant(clip, clip);
            p.body->speed = speed;
            float column = 0, head = 0;
            for (int frame = 0; frame < 240; ++frame) {
                p.stage.frame();
                const auto pitch = [&](const char* from, const char* to) {
                    const Vec3 way = p.at(to) - p.at(from);
                    return std::atan2(way.z, way.y) * 57.3f;
                };
                // The column counts in both directions, the head only when it hangs forward. The
                // worst of 240 frames is kept, so one bad moment in a clip is enough to fail.
                column = std::max(column, std::abs(pitch("Hips", "Neck"))), head = std::max(head, pitch("Head", "HeadTop_End"));
            }
            EXPECT_LT(column, 11) << clip << " at " << speed;
            EXPECT_LT(head, 17) << clip << " at " << speed;
        }
}

TEST(PoseMod, GivesWayToABlow) {
    for (const Vec3 push : {Vec3{0, 0, -1}, Vec3{1, 0, 0}}) {
        Person p;
        p.stage.frame(1 / 60.0f, 10);
        // The dot is the sine of the lean toward the push; times 57.3 that is close to degrees for
        // leans this small.
        const auto lean = [&] { return dot(unit(p.at("Neck") - p.at("Hips")), push) * 57.3f; };
        const float before = lean();
        p.body->hit_react("upper", true, push);
        p.stage.frame(1 / 60.0f, 5);
        EXPECT_GT(lean(), 5) << "degrees, from " << before;
        p.stage.frame(1 / 60.0f, 90);
        EXPECT_NEAR(lean(), before, 3) << "upright again";
    }
}
