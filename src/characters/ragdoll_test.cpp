/*
 * Throws limp bodies about a bare floor and measures where their bones go. Each test builds a
 * yard, asks it for one or more people, hands each with its owner to Ragdoll::start, then steps
 * the stage by hand and reads bones, limbs or the ragdoll's speed. The random source `luck` is
 * global and every yard reseeds it, so a test that wants falls of its own seeds it again after
 * building the yard.
 */
#include "characters/ragdoll.h"

#include "characters/humanoid.h"
#include "characters/ragdoll_parts.h"
#include "pose/pose_mod.h"

#include "platform/print.h"
#include "platform/random.h"
#include "platform/stage.h"

#include <gtest/gtest.h>

namespace {

// The floor is a fixed box 1 m thick centred at y -0.5, so its top is at y 0 and a bone's y is its
// height above the ground.
struct Yard {
    Stage stage;
    Yard() {
        luck = Random(1986);
        auto floor = std::make_unique<Body>();
        floor->moves = Body::NEVER;
        floor->add_shape("Floor", Solid::box({60, 1, 60}), {0, -0.5f, 0});
        stage.top()->add(std::move(floor));
    }
    // The owner carries the place and the body hangs below it, which is why tests turn or move
    // body->parent(). The frame at the end steps the whole stage, so in a crowd the first one made
    // has lived through the frames of the others.
    Humanoid* person(Vec3 at = {}) {
        Node* const owner = stage.top()->add("Owner");
        owner->position = at;
        Humanoid* const body = owner->add<Humanoid>()->setup("tb_street", {.authored = true});
        stage.frame();
        return body;
    }
};

}  // namespace

TEST(Ragdoll, FallsLikeAPerson) {
    struct { const char* what; Vec3 push; bool blend; } const CASES[] = {
        {"on the spot", {}, false}, {"hit by a car", {0, 3, 10}, false}, 
        {"shot from ahead", {0.5f, 0, -2.5f}, true}, {"from the side", {4, 1, 0}, false},
    };
    for (const auto& c : CASES) {
        Yard yard;
        Humanoid* const body = yard.person();
        Ragdoll* const falls = Ragdoll::start(body, body->parent(), c.push, 3, c.blend);
        ASSERT_TRUE(falls) << c.what;
        EXPECT_FALSE(Ragdoll::start(body, body->parent(), {})) << "once is enough";
        float fastest = 0;
        for (int frame = 0; frame < 300; ++frame) {
            yard.stage.frame();
            fastest = std::max(fastest, length(falls->vel()));
            const auto at = [&](const char* bone) { return body->pose->_wpos(bone); };
            for (const char* bone : {"Head", "Hips", "LeftHand", "RightFoot"})
                ASSERT_GT(at(bone).y, -0.06f) << c.what << ": " << bone << " in frame " << frame;
            ASSERT_NEAR(length(at("LeftHand") - at("LeftForeArm")), 0.27f, 0.05f) << c.what << ": arms stay whole in frame " << frame;
        }
        // The bound grows with the push: the car's {0, 3, 10} is 10.4 m/s long and allows 23.7,
        // while on the spot 8 is left for the fall itself.
        EXPECT_LT(fastest, length(c.push) * 1.5f + 8) << c.what;
        EXPECT_LT(body->bone_pos("Hips").y, 0.45f) << c.what;
        EXPECT_LT(body->bone_pos("Head").y, 0.6f) << c.what;
        EXPECT_LT(length(falls->vel()), 0.5f) << c.what << ": lies still after 5 s";
    }
}

TEST(Ragdoll, LiesAcrossTheAirWhenACarThrowsIt) {
    for (const float fast : {16.7f, 25.0f}) {
        int on_back = 0, on_face = 0;
        for (int number = 0; number < 10; ++number) {
            Yard yard;
            luck = Random(uint64_t(number));
            Humanoid* const body = yard.person();
            // Steps of about a tenth of a full turn, so the ten flights are hit from all around.
            body->parent()->rotation.y = float(number) * 0.63f;
            yard.stage.frame();
            Ragdoll* const falls = Ragdoll::start(body, body->parent(), {0.15f * fast, 2 + 0.3f * fast, 1.05f * fast}, 4);
            // Degrees between the line from hips to neck and straight up: 0 is upright, 90 lies
            // flat, 180 is head down.
            const auto tilt = [&] { return std::acos(unit(body->bone_pos("Neck") - body->bone_pos("Hips")).y) * 180 / PI; };
            float steepest = 0, lowest = 9;
            // Runs at least 20 frames, then until one of the six bones is within 12 cm of the
            // floor, but no more than 90. `lowest` starts anew in each frame, so the tilt checked
            // after the loop is that of touching down.
            for (int frame = 0; frame < 20 || (lowest > 0.12f && frame < 90); ++frame) {
                yard.stage.frame();
                steepest = std::max(steepest, tilt());
                lowest = 9;
                for (const char* bone : {"Head", "Hips", "LeftHand", "RightHand", "LeftFoot", "RightFoot"}) lowest = std::min(lowest, body->bone_pos(bone).y);
            }
            EXPECT_GT(tilt(), 60) << "at " << fast << " m/s, flight " << number;
            EXPECT_LT(steepest, 120) << "no handstand at " << fast << " m/s, flight " << number;
            yard.stage.frame(1 / 60.0f, 200);
            on_back += falls->front().y > 0.5f, on_face += falls->front().y < -0.5f;
        }
        EXPECT_GT(on_back, 0) << "at " << fast << " m/s";
        EXPECT_GT(on_face, 0) << "at " << fast << " m/s";
    }
}

TEST(Ragdoll, WhoWasCurledUpStraightensOut) {
    for (int number = 0; number < 12; ++number) {
        Yard yard;
        luck = Random(uint64_t(number));
        Humanoid* const body = yard.person();
        body->action("mx_crouch_idle", 2, 0.01f);
        yard.stage.frame(1 / 60.0f, 20);
        const auto fold = [&] {                  // cosine between his back and his thighs
            const Vec3 hips = body->bone_pos("Hips");
            return dot(unit(body->bone_pos("Neck") - hips), unit((body->bone_pos("LeftLeg") + body->bone_pos("RightLeg")) / 2 - hips));
        };
        // Above 0 the thighs are less than 90 degrees from the back, so he really is curled up
        // before the throw. Below -0.5 at the end they are more than 120 degrees from it.
        ASSERT_GT(fold(), 0);
        const float way = float(number) * PI / 6;
        ASSERT_TRUE(Ragdoll::start(body, body->parent(), {6 * std::sin(way), 5, 6 * std::cos(way)}, 4));
        yard.stage.frame(1 / 60.0f, 240);
        EXPECT_LT(fold(), -0.5f) << "fall " << number;
    }
}

TEST(Ragdoll, HoldsTogetherHoweverFastItFlies) {
    for (int number = 0; number < 24; ++number) {
        Yard yard;
        luck = Random(uint64_t(number));
        Humanoid* const body = yard.person();
        body->speed = float(number % 4) * 2;
        yard.stage.frame(1 / 60.0f, 10 + number);
        const float angle = float(number), fast = 18 + float(number % 8);
        Ragdoll* const falls = Ragdoll::start(body, body->parent(), {fast * std::sin(angle), 3, fast * std::cos(angle)}, 4);
        // A joint's point as seen from each of the two bodies that meet there. Both lead to the
        // same place at the start, so their later distance is how far the joint has come apart.
        struct Meeting { size_t above, below; Vec3 in_above, in_below; };
        std::vector<Meeting> joints;
        // Begins at 1 because the hips, part 0, have no parent. The left forearm is part 4 with
        // parent 3, so its elbow is kept as seen from bodies 3 and 4.
        for (size_t i = 1; i < RAG_COUNT; ++i) {
            const size_t above = size_t(RAG_PARTS[i].parent);
            const Vec3 at = body->pose->_wpos(RAG_PARTS[i].from);
            joints.push_back({above, i, inverse(falls->bodies[above].get()->world_place()) * at, inverse(falls->bodies[i].get()->world_place()) * at});
        }
        float widest = 0;
        std::string where;
        for (int frame = 0; frame < 240 && !falls->frozen; ++frame) {
            yard.stage.frame();
            for (const Meeting& one : joints) {
                // The loop's own test came before the frame, which may have frozen the ragdoll
                // since; its bodies are read only while it isn't.
                if (falls->frozen) break;
                const float open = length(falls->bodies[one.above].get()->world_place() * one.in_above - falls->bodies[one.below].get()->world_place() * one.in_below);
                if (open > widest) widest = open, where = format("%s in frame %d", RAG_PARTS[one.below].from, frame);
            }
        }
        EXPECT_LT(widest, 0.05f) << "at " << fast << " m/s, fall " << number << ": " << where;
    }
}

TEST(Ragdoll, StaysOnItsSideOfAThinWall) {
    for (int number = 0; number < 8; ++number) {
        Yard yard;
        luck = Random(uint64_t(1422 + number));
        auto wall = std::make_unique<Body>();
        wall->moves = Body::NEVER;
        // The near face is at z 1.45, that is 1.55 less half of 0.2. At 14 m/s a body covers 0.23
        // m in 1/60 s, more than the wall is thick, so a plain step could carry it across.
        wall->add_shape("Wall", Solid::box({20, 4, 0.2f}), {0, 2, 1.55f});
        yard.stage.top()->add(std::move(wall));
        Humanoid* const body = yard.person();
        body->parent()->rotation.y = float(number) * 0.7f;
        yard.stage.frame();
        ASSERT_TRUE(Ragdoll::start(body, body->parent(), {0, 2, 14}));
        yard.stage.frame(1 / 60.0f, 300);
        EXPECT_LT(body->bone_pos("Head").z, 1.45f) << "fall " << number;
    }
}

TEST(Ragdoll, TheDeadFallOnWhenOthersNeedTheirRoom) {
    Yard yard;
    std::vector<Humanoid*> people;
    // Thirteen is one more than may be live at once, so the last start below makes an earlier body
    // give way, and that one has to get down too.
    for (int i = 0; i < 13; ++i) people.push_back(yard.person({float(i) * 2 - 13, 0, 0}));
    for (Humanoid* body : people) {              // by one blast
        body->die("death_fall_forward");
        ASSERT_TRUE(Ragdoll::start(body, body->parent(), {0, 0, 2}));
    }
    yard.stage.frame(1 / 60.0f, 300);
    for (Humanoid* body : people) EXPECT_LT(body->bone_pos("Head").y, 0.6f);
}

TEST(Ragdoll, WhoGivesWayInTheAirDoesNotStandUpFirst) {
    Yard yard;
    std::vector<Humanoid*> people;
    for (int i = 0; i < 13; ++i) people.push_back(yard.person({float(i) * 2 - 13, 0, 0}));
    float before = 0;
    for (Humanoid* body : people) {
        // Only the last start waits for 24 frames, 0.4 s, so the first twelve are already flying
        // when the thirteenth takes the room of people[0]. The height of his hips is noted just
        // before that.
        if (body == people.back()) yard.stage.frame(1 / 60.0f, 24), before = people[0]->bone_pos("Hips").y;
        body->die("hit_by_car");
        ASSERT_TRUE(Ragdoll::start(body, body->parent(), {0, 6, 10}, 4));
    }
    EXPECT_FALSE(people[0]->ragdoll);
    for (int frame = 0; frame < 30; ++frame) {
        yard.stage.frame();
        const float hips = people[0]->bone_pos("Hips").y;
        EXPECT_LT(hips, before + 0.02f) << "frame " << frame;
        before = hips;
    }
    EXPECT_LT(before, 0.4f);
}

TEST(Ragdoll, WhoIsSqueezedIsNotShotOff) {
    Yard yard;
    Humanoid* const body = yard.person();
    Ragdoll* const falls = Ragdoll::start(body, body->parent(), {0, 6, 20});
    yard.stage.frame();
    EXPECT_GT(falls->vel().z, 14) << "a throw is no squeeze";
    yard.stage.frame(1 / 60.0f, 200);
    for (Body* limb : alive(falls->bodies)) limb->velocity = {90, 5, 0};         // by two things that both don't give way
    yard.stage.frame(1 / 60.0f, 2);
    EXPECT_LT(length(falls->vel()), 12);
}

TEST(Ragdoll, GetsUpWhereItLay) {
    Yard yard;
    Humanoid* const body = yard.person();
    Ragdoll* const falls = Ragdoll::start(body, body->parent(), {0, 1, 4});
    yard.stage.frame(1 / 60.0f, 240);
    // Place and side are read before hand_off() ends the ragdoll. The side picks both the clip and
    // its window: 0 from the back, 1 from the front.
    const Vec3 lay = body->bone_pos("Hips");
    const bool face_up = falls->front().y > 0;
    const std::string clip = falls->hand_off();
    EXPECT_EQ(clip, face_up ? "x_getup_back" : "x_getup_front");
    EXPECT_FALSE(body->ragdoll);
    const Ragdoll::Window window = Ragdoll::GETUP_WIN[face_up ? 0 : 1];
    body->parent()->position.y = 0;              // its owner stands on the ground
    body->action(clip, window.from, 1, window.to);
    yard.stage.frame();
    EXPECT_LT(length(level(body->bone_pos("Hips") - lay)), 0.1f) << "no jump";
    // Plays the window out and 0.6 s more: a window of 1.4 s makes about 120 frames.
    yard.stage.frame(1 / 60.0f, int((window.to - window.from + 0.6f) * 60));
    EXPECT_GT(body->bone_pos("Head").y, 1.5f) << "stands";
    EXPECT_TRUE(body->pose->active);
}

TEST(Ragdoll, TheLivingKeepWhatTheyHold) {
    Yard yard;
    Humanoid* const body = yard.person();
    body->give_weapons();
    body->set_weapon("pistol");
    yard.stage.frame(1 / 60.0f, 10);
    ASSERT_TRUE(Ragdoll::start(body, body->parent(), {0, 4, 9}));
    const Vec3 before = body->bone_pos("RightHand");
    for (int frame = 0; frame < 90; ++frame) {
        yard.stage.frame();
        ASSERT_LT(length(body->pose->held.get()->world_place().origin - body->bone_pos("RightHand")), 0.15f) << "frame " << frame;
    }
    // A body that stayed put would keep the pistol in its hand too, so the hand must also have
    // travelled.
    EXPECT_GT(length(body->bone_pos("RightHand") - before), 3);
    EXPECT_TRUE(body->pose->held.get()->visible);
}

TEST(Ragdoll, OnlyAFewFallAtOnce) {
    Yard yard;
    std::vector<Humanoid*> people;
    for (int i = 0; i < 14; ++i) people.push_back(yard.person({float(i) * 2 - 14, 0, 0}));
    for (Humanoid* body : people) {
        ASSERT_TRUE(Ragdoll::start(body, body->parent(), {0, 0, 2}));
        yard.stage.frame();
    }
    // Fourteen were started, so the count has to stop at the limit. The first to fall is frozen
    // but still has its ragdoll.
    EXPECT_EQ(Ragdoll::live.size(), 12u);
    EXPECT_TRUE(people[0]->ragdoll->frozen);
    yard.stage.frame(1 / 60.0f, 540);
    EXPECT_TRUE(Ragdoll::live.empty()) << "all have come to rest";
}
