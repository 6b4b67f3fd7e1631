/*
 * Steps the physics by hand and compares where bodies, joints and cameras end up with values
 * worked out from the laws of motion. The fixture gives each test a yard under the scene's root,
 * with a fixed ground whose top lies at y = 0. The motion tests write fields of a body, advance
 * time through frame::move_bodies() and read the same fields back. The camera tests move no
 * bodies: they call frame::place_camera_arms() after a change, since the camera stays where it was
 * until then.
 */
#include "platform/body.h"
#include "platform/camera.h"
#include "platform/camera_arm.h"
#include "platform/frame.h"
#include "platform/print.h"
#include "platform/scene.h"

#include <gtest/gtest.h>

namespace {
constexpr float DT = 1 / 60.0f;

struct Loose : testing::Test {
    std::unique_ptr<Node> owned;
    // Has to stand before `ground`: members are initialised in this order, and put() already adds
    // to the yard.
    Node* const yard = scene::root()->add("yard");
    Body* const ground = put("ground", Solid::box({100, 2, 100}), {0, -1, 0}, Body::NEVER);
    // The yard leaves the scene here and is destroyed with `owned`, so the next test doesn't find
    // this one's bodies under the root.
    ~Loose() override { owned = yard->take_out(); }

    // The sizes of a box are whole edges: a crate of 0.5 m rests with its middle 0.25 m above its
    // floor.
    Body* put(const char* name, Solid solid, Vec3 at, Body::Moves moves = Body::BY_PHYSICS) {
        Body* const body = yard->add<Body>(name);
        body->moves = moves;
        body->position = at;
        body->add_shape("shape", std::move(solid));
        return body;
    }
    // Rounds up to whole steps: run(DT) is exactly one, run(0.02f) is two.
    void run(float seconds, float scale = 1) {
        for (float time = 0; time < seconds; time += scale * DT) frame::move_bodies(scale * DT);
    }
};

TEST_F(Loose, CratesFallRestSleepAndWakeWhenTheirFloorGoes) {
    Body* const shelf = put("shelf", Solid::box({2, 0.2f, 2}), {0, 2, 0}, Body::NEVER);
    Body* const crate = put("crate", Solid::box({0.5f, 0.5f, 0.5f}), {0, 4, 0});
    run(0.3f);
    EXPECT_NEAR(crate->velocity.y, -2.94f, 0.2f);
    EXPECT_NEAR(crate->position.y, 4 - 0.44f, 0.05f);
    run(5);
    // The shelf's middle at 2, half its thickness 0.1 and half the crate 0.25.
    EXPECT_NEAR(crate->position.y, 2.35f, 0.01f);
    // Compared exactly, because a crate that still creeps or trembles is not asleep.
    EXPECT_EQ(crate->velocity, Vec3());
    EXPECT_LT(length(crate->rotation), 0.01f);
    crate->position.y = 3;                       // lifted by the game while it sleeps
    run(2);
    EXPECT_NEAR(crate->position.y, 2.35f, 0.01f);
    // Time to fall asleep again, so that losing the shelf has to wake it.
    run(3);
    shelf->retire();
    delete shelf->take_out().release();
    run(2);
    EXPECT_NEAR(crate->position.y, 0.25f, 0.01f);
}

TEST_F(Loose, PlaceAndSpeedCanBeWrittenAtAnyTime) {
    // Filled in before it belongs to any scene: the speed must survive until it enters.
    auto thrown = std::make_unique<Body>();
    thrown->moves = Body::BY_PHYSICS;
    thrown->position = {0, 3, 0};
    thrown->velocity = {0, 60, 0};
    thrown->add_shape("shape", Solid::sphere(0.2f));
    Body* const ball = yard->add(std::move(thrown));
    // Without gravity the distances are plain products: 60 m/s for one step of 1/60 s is 1 m, from
    // 3 to 4.
    ball->gravity = 0;
    ball->kg = 2;
    run(DT);
    EXPECT_NEAR(ball->position.y, 4, 0.01f) << "speed given before it entered";
    ball->position = {3, 4, 0};
    ball->velocity = {0, 0, 6};
    run(0.5f);
    EXPECT_NEAR(ball->position.x, 3, 0.01f);
    EXPECT_NEAR(ball->position.z, 3, 0.15f);
    // 8 / 2 kg adds 4 m/s along x and leaves z alone. Given at its middle, it doesn't turn the
    // ball.
    ball->impulse({8, 0, 0}, ball->position);
    EXPECT_NEAR(ball->velocity.x, 4, 0.001f);
    EXPECT_NEAR(ball->velocity.z, 6, 0.001f);
    // Physics lets go of it for half a second. Handed back, it must go on with the old velocity of
    // (4, 0, 6), whose length is sqrt(16 + 36) = sqrt(52).
    ball->moves = Body::BY_CODE;
    run(0.5f);
    const Vec3 held = ball->position;
    ball->moves = Body::BY_PHYSICS;
    run(DT);
    EXPECT_NEAR(length(ball->position - held), std::sqrt(52.0f) * DT, 0.01f) << "keeps place and velocity";
    // An arm of 0.2 m up crossed with a push along z gives a turn about +x. The push also adds 1 /
    // 2 kg = 0.5 m/s, hence the 6.5 below.
    ball->impulse({0, 0, 1}, ball->position + Vec3{0, 0.2f, 0});
    EXPECT_GT(ball->spin.x, 1) << "struck above its middle it rolls forward";
    ball->drag = 1.5f;
    run(1);
    // Drag of 1.5 for a second leaves exp(-1.5) = 0.223 of the speed: 7.63 becomes 1.70 m/s.
    EXPECT_NEAR(length(ball->velocity), std::sqrt(16 + 6.5f * 6.5f) * 0.223f, 0.05f);
}

TEST_F(Loose, OneSideNamingTheOtherIsEnough) {
    // The floor is on layer 2 and the crate on layer 4. In the first case only the crate's mask
    // holds the other's layer; in the second only the floor's does, which doesn't count for a
    // floor moved by code.
    struct { const char* when; uint32_t crate, floor; bool rests; } const CASES[] = {
        {"crate names the floor", 2, 0, true},
        {"floors that do not move name nobody", 1, 4, false},
    };
    float x = 0;
    for (const auto& c : CASES) {
        // Each case gets its own place 5 m farther on, so that the floors don't catch each other's
        // crates. A crate that is held rests at 3.35.
        Body* const floor = put("floor", Solid::box({2, 0.2f, 2}), {x += 5, 3, 0}, Body::BY_CODE);
        floor->layer = 2;
        floor->mask = c.floor;
        Body* const crate = put("crate", Solid::box({0.5f, 0.5f, 0.5f}), {x, 4, 0});
        crate->layer = 4;
        crate->mask = c.crate;
        run(1);
        EXPECT_EQ(crate->position.y > 3, c.rests) << c.when;
    }
    Body* const ghost = put("ghost", Solid::box({0.5f, 0.5f, 0.5f}), {20, 1, 0});
    // Only this pair is let through. After a second of free fall it is near 1 - 4.9 = -3.9.
    ghost->pass_through(ground);
    run(1);
    EXPECT_LT(ghost->position.y, -2);
}

TEST_F(Loose, CarsThrowThingsWithTheirTrueSpeed) {
    Body* const car = put("car", Solid::box({2, 1, 4}), {0, 0.5f, 0}, Body::BY_CODE);
    Body* const bin = put("bin", Solid::box({0.5f, 0.8f, 0.5f}), {0, 0.4f, 5});
    car->mask = 0;                               // the car itself drives on
    run(3);                                      // the bin sleeps
    float fastest = 0;
    for (int i = 0; i < 60; ++i) {
        // The car moves before the step, so that the step sees how far it came and can pass that
        // speed on. Its front starts at z = 2 and the bin's near side is at 4.75: they meet after
        // about 0.28 s.
        car->slide({0, 0, 10}, DT);
        frame::move_bodies(DT);
        fastest = std::max(fastest, bin->velocity.z);
    }
    say("bin thrown at %.2f m/s by a car at 10", fastest);
    EXPECT_GT(fastest, 9);
    EXPECT_LT(fastest, 13);
    Body* const calm = put("calm", Solid::box({0.5f, 0.8f, 0.5f}), {30, 0.4f, 0});
    run(0.2f);
    // The car's rear now reaches 0.05 m into the bin. Taken for driving, the jump of 30 m in one
    // step would be 1800 m/s; only the overlap may push.
    car->position = {30, 0.5f, 2.2f};            // put there, not driven there
    run(0.5f);
    EXPECT_LT(length(calm->velocity), 1);
}

TEST_F(Loose, WhatACarKicksAwayIsNotShotIntoTheAir) {
    float highest = 0;
    for (int number = 0; number < 30; ++number) {
        // Lies on its side: half of its 0.5 m edge is 0.25, and 1 cm is left above the ground.
        // Each round turns it to another heading and spins it faster, from 20 to 78 rad/s.
        Body* const bin = put("bin", Solid::box({0.5f, 0.8f, 0.5f}), {0, 0.26f, 0});
        bin->rotation = {PI / 2, float(number), 0};
        bin->velocity = {0, 0, 28};
        bin->spin = {20 + 2.0f * number, 0, 5};      // struck below its middle
        for (int i = 0; i < 90; ++i) run(DT), highest = std::max(highest, bin->position.y);
        // Frees the bin of the round before and takes this one out of the yard, so that the next
        // bin has the place to itself.
        owned = bin->take_out();
    }
    EXPECT_LT(highest, 4);
}

TEST_F(Loose, FastThingsNeverTunnel) {
    put("pane", Solid::box({4, 4, 0.02f}), {0, 2, 10}, Body::NEVER);
    float furthest = 0;
    for (const float speed : {20.0f, 60.0f, 150.0f}) {
        // At 150 m/s it covers 2.5 m in one step, far more than the pane's 2 cm, so comparing
        // places after each step would miss the pane. The time suits the slowest too: 0.5 + 20 *
        // 0.6 = 12.5 m lies beyond the pane.
        Body* const shard = put("shard", Solid::box({0.1f, 0.1f, 0.1f}), {0, 2, 0.5f});
        shard->fast = true;
        shard->velocity = {0, 0, speed};
        run(0.6f);
        furthest = std::max(furthest, shard->position.z);
    }
    EXPECT_LT(furthest, 10);
}

TEST_F(Loose, GrenadesBounceAndSlopesHoldRoughThings) {
    Body* const grenade = put("grenade", Solid::sphere(0.07f), {0, 2, 0});
    grenade->bounce = 0.35f;
    run(0.64f);                                  // falls for 0.63 s
    float again = 0;
    // Measured only after the first landing, or the height it was dropped from would win. A bounce
    // keeps 0.35 of the speed and so 0.35² of the height: 1.93 m becomes 0.24 m.
    for (int i = 0; i < 30; ++i) run(DT), again = std::max(again, grenade->position.y);
    EXPECT_NEAR(again, 0.07f + 1.93f * 0.35f * 0.35f, 0.06f);

    Body* const ramp = put("ramp", Solid::box({10, 1, 10}), {30, 1, 0}, Body::NEVER);
    ramp->rotation.x = -0.35f;                   // 20 degrees
    // The slope needs a friction of about tan(0.35) = 0.37 to hold something.
    ramp->friction = 0.9f;
    Body* const rough = put("rough", Solid::box({0.5f, 0.5f, 0.5f}), {28, 1.9f, 0});
    rough->friction = 0.9f;
    run(1.5f);
    EXPECT_LT(std::abs(rough->position.z), 0.3f);
    ramp->friction = 0.001f;                     // it freezes over
    // A small push downhill, so that the crate is moving when the friction has gone.
    rough->velocity = {0, 0, -0.1f};
    run(1.5f);
    EXPECT_GT(std::abs(rough->position.z), 1.5f);
}

// Six limbs with 1 cm of error in each joint, thrown over a floor.
struct Limbs {
    // Borrowed: the node given to the constructor owns bodies and joints, so they are gone once
    // that node is destroyed.
    std::vector<Body*> parts;
    std::vector<Joint*> joints;
    float fastest = 0, spin = 0;

    explicit Limbs(Node* yard) {
        for (int i = 0; i < 6; ++i) {
            Body* const part = yard->add<Body>("limb");
            part->moves = Body::BY_PHYSICS;
            part->position = {0, 1.2f + 0.4f * i, 0};
            part->kg = 4;
            part->friction = 0.9f;
            part->drag = 0.12f;
            part->spin_drag = 0.75f;
            part->velocity = {2, 1, 0};
            part->fast = true;
            part->add_shape("capsule", Solid::capsule(0.07f, 0.44f));
            if (i > 0) {
                Joint* const joint = yard->add<Joint>("joint");
                // The joint is made with the limb 1 cm too high, and the limb is lowered
                // afterwards. So each joint starts with an error that the simulation has to close.
                part->position.y += 0.01f;       // where it was when it was joined
                // Halfway between the two limbs: for i = 1 they are at 1.2 and 1.6, the joint at
                // 1.4.
                const Transform at{{{0, 1, 0}, {-1, 0, 0}, {0, 0, 1}}, {0, 1.0f + 0.4f * i, 0}};
                if (i % 2) joint->cone(parts.back(), part, at, 0.38f, 0.22f, 0.4f, 0.9f);
                else joint->hinge(parts.back(), part, at, -0.05f, 2.4f, 0.4f, 0.7f);
                part->position.y -= 0.01f;
                joints.push_back(joint);
            }
            // Last, since the joint above takes parts.back() for the limb before this one.
            parts.push_back(part);
        }
    }
    void look() {
        for (const Body* part : parts) fastest = std::max(fastest, length(part->velocity)), spin = std::max(spin, length(part->spin));
    }
};

TEST_F(Loose, LimbsStayCalmAtEveryTimeScale) {
    for (const float scale : {1.0f, 0.25f, 0.015f, 0.0001f}) {
        Node* const stage = yard->add("stage");
        Limbs limbs(stage);
        // Simulated seconds. At scale 0.0001 a whole second would take 600,000 steps; 0.02 s takes
        // 12,000.
        const float end = scale > 0.01f ? 1 : 0.02f;
        for (float time = 0; time < end; time += scale * DT) {
            frame::move_bodies(scale * DT);
            limbs.look();
        }
        say("limbs at time scale %.4f: at most %.1f m/s, %.1f rad/s", scale, limbs.fastest, limbs.spin);
        // They start at sqrt(2² + 1²) = 2.24 m/s. The shortest step lasts 1.7 µs, and closing 1 cm
        // within it would take about 6000 m/s: an error must not be turned into speed like that.
        EXPECT_LT(limbs.fastest, 8) << scale;
        owned = stage->take_out();
    }
}

TEST_F(Loose, JointsHoldTurnTheRightWayAndCanBeCut) {
    Body* const post = put("post", Solid::box({0.2f, 0.2f, 0.2f}), {0, 5, 0}, Body::BY_CODE);
    Body* const arm = put("arm", Solid::capsule(0.1f, 1), {0, 4.4f, 0});
    Joint* const joint = yard->add<Joint>("shoulder");
    // The hinge sits in the post's middle, 0.6 m above the arm's, and that distance is checked
    // below.
    joint->hinge(post, arm, {{}, {0, 5, 0}}, -0.2f, 1.2f, 0.4f, 0.7f);
    run(DT);
    const auto swing = [&](float side) {
        float furthest = 0;
        for (int i = 0; i < 90; ++i) {
            // Set anew at each step, against gravity and the joint's friction. 4 rad/s for 1.5 s
            // would be 6 rad, so only the hinge's limit can stop it.
            arm->spin.x = side * 4;
            run(DT);
            // `side` makes both directions count upwards: the limit of -0.2 is returned as 0.2. A
            // hinge that turned the wrong way would swap the two results.
            furthest = std::max(furthest, side * arm->rotation.x);
        }
        return furthest;
    };
    EXPECT_NEAR(swing(1), 1.2f, 0.15f);
    EXPECT_NEAR(swing(-1), 0.2f, 0.15f);
    EXPECT_NEAR(length(arm->position - post->position), 0.6f, 0.03f);
    post->position.x = 1;                        // it follows what code moves
    run(1);
    EXPECT_NEAR(arm->position.x, 1, 0.05f);
    joint->retire();
    delete joint->take_out().release();
    run(2);
    EXPECT_LT(arm->position.y, 0.6f);
}

TEST_F(Loose, CameraArmsShortenBeforeWalls) {
    CameraArm* const arm = yard->add<CameraArm>("arm");
    Node* const camera = arm->add("camera");
    arm->position = {0, 1.5f, 0};
    arm->length = 4;
    // At 1.5 m from its parent the arm doesn't count as set aside past a shoulder, so its ball
    // starts at the arm itself.
    frame::place_camera_arms();
    EXPECT_EQ(camera->position.z, 4);
    Body* const wall = put("wall", Solid::box({4, 4, 0.5f}), {0, 1.5f, 3}, Body::NEVER);
    frame::place_camera_arms();
    EXPECT_NEAR(camera->position.z, 2.75f - 0.25f - 0.25f, 0.01f);     // wall, ball, margin
    // What `without` names is left out of the sweep, so the arm regains its full length.
    arm->without = wall;
    frame::place_camera_arms();
    EXPECT_NEAR(camera->position.z, 4, 1e-5f);
    yard->rotation.x = -1.4f;                    // looks up: the ground is in the way
    frame::place_camera_arms();
    EXPECT_GT(camera->world_place().origin.y, 0.2f);

    yard->rotation = {};
    arm->without = {};
    Node* const pivot = yard->add("pivot");      // somebody who leans against the wall, seen past the shoulder inside it
    pivot->position = {1, 1.5f, 2.42f};
    pivot->rotation.y = PI / 2;
    // Turned by 90 degrees, the arm's 0.45 m to the side lead to z = 2.87, inside the wall that
    // begins at 2.75. The ball therefore starts from the pivot and stops at 2.75 - 0.25 = 2.5.
    // Then it slides along the wall for the whole 4 m, from x = 1 to 5.
    arm->move_to(pivot);
    arm->position = {-0.45f, 0, 0};
    arm->rotation = {};
    frame::place_camera_arms();
    EXPECT_LT(camera->world_place().origin.z, 2.51f);
    EXPECT_NEAR(camera->world_place().origin.x, 5, 0.01f);

    // The roof is at 0.7 + 0.75 = 1.45, so a ball around the head at 1.5 overlaps the van. Since
    // the van can move, it is ignored; a body that moves NEVER would still stop the arm.
    put("van", Solid::box({4.5f, 1.5f, 1.8f}), {1, 0.7f, 0}, Body::BY_CODE);    // the driver's head just reaches out of its roof
    pivot->position = {1, 1.5f, 0};
    pivot->rotation.x = 0.1f;                    // and the camera looks up a little
    arm->position = {};
    frame::place_camera_arms();
    EXPECT_NEAR(camera->position.z, 4, 0.01f);
}

TEST_F(Loose, PicturesAreTakenThroughWallsButNotThroughCeilings) {
    CameraArm* const arm = yard->add<CameraArm>("arm");
    Camera* const camera = arm->add<Camera>("camera");
    arm->position = {0, 1.5f, 0};
    arm->length = 4;
    put("wall", Solid::box({4, 4, 0.5f}), {0, 1.5f, 3}, Body::NEVER);
    frame::place_camera_arms();
    EXPECT_NEAR(camera->lens().origin.z, 2.25f, 0.01f);
    // The camera stays at 2.25 and only its picture is taken 1.75 m farther back. `near` grows by
    // the same 1.75 to 1.85, which puts the first thing drawn at 4 - 1.85 = 2.15, in front of the
    // wall.
    arm->shows = 0.5f;
    frame::place_camera_arms();
    EXPECT_NEAR(camera->lens().origin.z, 4, 0.01f);
    EXPECT_NEAR(camera->lens().origin.z - camera->near, 2.15f, 0.01f);         // the wall isn't drawn
    arm->length = 2;
    // So close that the ball can't leave z = 0. The picture is taken from 2, and `near` is 1.5: it
    // stops growing at `shows` = 0.5 m before the arm, or whoever stands there would be cut away
    // too.
    put("post", Solid::box({4, 4, 0.1f}), {0, 1.5f, 0.4f}, Body::NEVER);
    frame::place_camera_arms();
    EXPECT_NEAR(camera->lens().origin.z - camera->near, 0.5f, 0.01f);          // he is
    arm->length = 4;
    arm->rotation.x = -1;
    // Its underside is at 3.4. A face this level ends the way back, where upright ones are passed
    // through.
    put("ceiling", Solid::box({9, 0.2f, 9}), {0, 3.5f, 0}, Body::NEVER);
    frame::place_camera_arms();
    EXPECT_LT(camera->lens().origin.y, 3.4f);
    EXPECT_LT(camera->near, length(camera->lens().origin - arm->position) - 0.4f);
}
}
