#include "platform/body.h"
#include "platform/frame.h"
#include "platform/print.h"
#include "platform/scene.h"

#include <gtest/gtest.h>

// The test yard: kerbs, slopes, walls, corners, crowds and cars, with the figures that a player would feel.
namespace {
constexpr float DT = 1 / 60.0f;
constexpr float FALL = 38.0f;                    // m/s²: the player's

struct Yard : testing::Test {
    std::unique_ptr<Node> owned;
    Node* const yard = scene::root()->add("yard");
    ~Yard() override { owned = yard->take_out(); }

    Body* block(Vec3 at, Vec3 size, Vec3 turned = {}) {
        Body* const body = yard->add<Body>("block");
        body->moves = Body::NEVER;
        body->position = at;
        body->rotation = turned;
        body->add_shape("box", Solid::box(size));
        return body;
    }
    void terrain(float height_at_east = 0) {     // 400 m square; rises towards +x
        std::vector<float> samples;
        for (int i = 0; i < 201 * 201; ++i) samples.push_back(height_at_east * float(i % 201 - 100) / 100);
        Body* const body = yard->add<Body>("terrain");
        body->moves = Body::NEVER;
        body->add_shape("heights", Solid::heights(201, 2, samples));
    }
    Body* person(Vec3 at) {
        Body* const body = yard->add<Body>("person");
        body->layer = 4;
        body->mask = 1 | 2 | 4 | 64;
        body->position = at;
        body->add_shape("capsule", Solid::capsule(0.33f, 1.78f), {0, 0.89f, 0});
        return body;
    }
    Body* car(Vec3 at) {
        Body* const body = yard->add<Body>("car");
        body->layer = 2;
        body->mask = 1 | 2 | 8 | 64 | 256;
        body->position = at;
        body->add_shape("hull", Solid::box({1.84f, 0.68f, 4.7f}), {0, 0.54f, 0});
        body->add_shape("cabin", Solid::box({1.42f, 0.58f, 1.51f}), {0, 1.17f, 0.05f});
        return body;
    }
};

// Somebody who walks as the player does: gravity in the air only.
struct Walker {
    Body* body;
    Vec3 velocity;
    bool on_floor = false;
    int in_air = 0;
    float highest = -99, steepest_step = 0;
    Moved last;

    explicit Walker(Body* body) : body(body) {
        for (int i = 0; i < 30; ++i) tick({});
        in_air = 0;
        highest = -99;
        steepest_step = 0;
    }
    void tick(Vec3 want) {
        const float before = body->position.y;
        velocity = {want.x, on_floor ? velocity.y : velocity.y - FALL * DT, want.z};
        last = body->walk(velocity, DT);
        velocity = last.velocity;
        on_floor = last.on_floor;
        in_air += !on_floor;
        highest = std::max(highest, body->position.y);
        steepest_step = std::max(steepest_step, std::abs(body->position.y - before));
    }
    void walk(Vec3 want, float seconds) {
        for (int i = 0; i < seconds * 60; ++i) tick(want);
    }
};

TEST_F(Yard, KerbsAreClimbedWithoutATickInTheAir) {
    terrain();
    float x = -100;
    for (const float speed : {1.6f, 4.4f, 6.7f})
        for (const float kerb : {0.1f, 0.13f, 0.2f, 0.4f, 0.5f}) {
            x += 6;
            block({x, kerb / 2, 5}, {4, kerb, 6});
            Walker walker(person({x, 0.05f, 0}));
            walker.walk({0, 0, speed}, 10 / speed);
            say("%.1f m/s, kerb %.2f: z %.2f, highest %.3f, in the air %d, largest step %.3f", speed, kerb, walker.body->position.z,
                walker.highest, walker.in_air, walker.steepest_step);
            const bool climbs = kerb < 0.45f;
            EXPECT_NEAR(walker.highest, climbs ? kerb : 0, 0.02f) << speed << " " << kerb;
            EXPECT_EQ(walker.in_air, 0) << speed << " " << kerb;
            if (climbs) EXPECT_NEAR(walker.body->position.z, 10, 0.5f) << speed << " " << kerb;
            else EXPECT_LT(walker.body->position.z, 2) << speed;
        }
}
}
