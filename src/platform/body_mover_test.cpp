/*
 * Builds small scenes out of still blocks, height fields, people and cars, moves the bodies tick
 * by tick and checks where they end up and what they hit. The fixture makes all bodies under one
 * node, so a test can clear its scene in one go. People go through Walker, which feeds the
 * velocity and floor state that Body::walk returns into its next tick; cars call Body::slide or
 * Body::push directly with a velocity the test chooses. The ground must be there before a Walker
 * is made, for its constructor already lets the person fall and settle.
 */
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
    // The destructor body unhooks the yard with its bodies from the scene; the node itself dies
    // just after, when the member `owned` is destroyed.
    ~Yard() override { owned = yard->take_out(); }

    // `at` is the centre of the box, so one that stands on the ground needs half its height as y.
    // Tests that want another solid pass an empty size and replace the solid afterwards.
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
        // i % 201 is the column, and 0 to 200 becomes -1 to 1 from west to east. With
        // height_at_east = 40 the ground goes from -40 m to 40 m over 400 m, a slope of 0.2.
        for (int i = 0; i < 201 * 201; ++i) samples.push_back(height_at_east * float(i % 201 - 100) / 100);
        Body* const body = yard->add<Body>("terrain");
        body->moves = Body::NEVER;
        body->add_shape("heights", Solid::heights(201, 2, samples));
    }
    // The position is at the feet, since the capsule is raised by half its height. The mask holds
    // the person's own layer, 4, so people stop each other.
    Body* person(Vec3 at) {
        Body* const body = yard->add<Body>("person");
        body->layer = 4;
        body->mask = 1 | 2 | 4 | 64;
        body->position = at;
        body->add_shape("capsule", Solid::capsule(0.33f, 1.78f), {0, 0.89f, 0});
        return body;
    }
    // The hull spans 0.2 to 0.88 m above the position and the cabin sits on it up to 1.46 m. The
    // nose is 2.35 m ahead of the position, half the hull's length. The mask lacks 4, the layer of
    // people.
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

    // Half a second to drop onto whatever is below, up to about 4.9 m under free fall; the records
    // start afresh, so the landing doesn't count as time in the air.
    explicit Walker(Body* body) : body(body) {
        for (int i = 0; i < 30; ++i) tick({});
        in_air = 0;
        highest = -99;
        steepest_step = 0;
    }
    void tick(Vec3 want) {
        const float before = body->position.y;
        // Sideways the wish replaces the old velocity outright. On the floor y stays as the last
        // move left it, which is 0, so nothing but the mover itself holds the feet down on slopes
        // and kerbs.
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
            // Enough time for 10 m. The slab lies from z = 2 to z = 8, so a climber steps up,
            // crosses and steps down again, and ends near z = 10 only if neither edge costs
            // noticeable time.
            walker.walk({0, 0, speed}, 10 / speed);
            say("%.1f m/s, kerb %.2f: z %.2f, highest %.3f, in the air %d, largest step %.3f", speed, kerb, walker.body->position.z,
                walker.highest, walker.in_air, walker.steepest_step);
            // 0.4 m must be climbed and 0.5 m must not. Whoever is stopped stands at z of about
            // 1.67: the slab's face at 2 less the radius of 0.33.
            const bool climbs = kerb < 0.45f;
            EXPECT_NEAR(walker.highest, climbs ? kerb : 0, 0.02f) << speed << " " << kerb;
            EXPECT_EQ(walker.in_air, 0) << speed << " " << kerb;
            if (climbs) EXPECT_NEAR(walker.body->position.z, 10, 0.5f) << speed << " " << kerb;
            else EXPECT_LT(walker.body->position.z, 2) << speed;
        }
}

TEST_F(Yard, SlopesCarryUpToFiftyDegrees) {
    terrain();
    struct { float degrees; bool climbs; } const CASES[] = {{10, true}, {40, true}, {48, true}, {55, false}, {70, false}};
    float x = 0;
    for (const auto& c : CASES) {
        const float angle = c.degrees * PI / 180;
        // The turn lifts the far end, and the top comes out of the ground close to z = 10; the
        // near half is buried. The person starts at z = 8 and so has about 2 m of flat run-up.
        block({x += 20, -0.2f, 10}, {6, 0.4f, 16}, {-angle, 0, 0});
        Walker walker(person({x, 0.05f, 8}));
        walker.walk({0, 0, 4.4f}, 2);
        say("%.0f degrees: up to %.2f m, in the air %d, left %.2f m/s", c.degrees, walker.highest, walker.in_air, length(walker.velocity));
        if (c.climbs) EXPECT_GT(walker.highest, 0.5f) << c.degrees;
        else EXPECT_LT(walker.highest, 0.45f) << c.degrees;
        EXPECT_EQ(walker.in_air, 0) << c.degrees;
        const Vec3 stood = walker.body->position;
        walker.walk({}, 1);
        EXPECT_LT(length(walker.body->position - stood), 0.001f) << c.degrees << ": slides while standing";
        walker.in_air = 0;
        // Going down 48 degrees at 6.7 m/s, the ground drops about 0.12 m in each tick. The snap
        // to the floor after the step has to cover that, or the person would be airborne.
        walker.walk({0, 0, -6.7f}, 1.5f);
        EXPECT_EQ(walker.in_air, 0) << c.degrees << ": hops on the way down";
    }
}

TEST_F(Yard, StairsRoughGroundAndDoorways) {
    std::vector<float> samples;                  // waves of 0.6 m, 12 m long, in both directions
    for (int i = 0; i < 201 * 201; ++i) samples.push_back(0.3f * std::sin(float(i % 201)) + 0.3f * std::cos(float(i / 201)));
    Body* const ground = yard->add<Body>("terrain");
    ground->moves = Body::NEVER;
    ground->add_shape("heights", Solid::heights(201, 2, samples));
    Walker runner(person({-100, 1, -100}));
    // On flat ground 20 s at this speed would lead from z = -100 to z = 6; the check below allows
    // 8 m to be lost to the waves.
    runner.walk({4, 0, 5.3f}, 20);
    say("waves: in the air %d of 1200 ticks, got to %.1f %.1f", runner.in_air, runner.body->position.x, runner.body->position.z);
    EXPECT_EQ(runner.in_air, 0);
    EXPECT_GT(runner.body->position.z, -2);

    block({0, 4, 0}, {40, 1, 40});               // a floor at 4.5 m, far above the waves
    // Each step is a solid column from the floor at 4.5 m, 0.18 m taller than the one before. The
    // tenth ends at 6.3 m and z = 8.15, exactly where the landing begins, level with it.
    for (int step = 1; step <= 10; ++step) block({0, 4.5f + 0.09f * step, 5 + 0.3f * step}, {3, 0.18f * step, 0.3f});
    block({0, 5.4f, 10.15f}, {3, 1.8f, 4});
    Walker climber(person({0, 4.6f, 0}));
    climber.walk({0, 0, 3}, 3.5f);
    say("stairs: z %.2f, height %.3f, in the air %d", climber.body->position.z, climber.body->position.y - 4.5f, climber.in_air);
    EXPECT_NEAR(climber.body->position.y, 6.3f, 0.01f);
    EXPECT_EQ(climber.in_air, 0);

    block({9.4f, 6, 5}, {0.2f, 3, 0.2f});        // posts 0.7 m apart: a person is 0.66 m wide
    block({10.3f, 6, 5}, {0.2f, 3, 0.2f});
    block({9.85f, 6.9f, 5}, {1, 1, 0.2f});       // lintel at 1.9 m
    Walker guest(person({9.85f, 4.6f, 0}));
    // 2 cm are free on each side of the capsule and 12 cm above it. Without a stop the way is 8.8
    // m, well past the posts at z = 5.
    guest.walk({0, 0, 4.4f}, 2);
    EXPECT_GT(guest.body->position.z, 8) << "stuck in the doorway";
}

TEST_F(Yard, CornersHoldStillAndWallsAreSlidAlong) {
    terrain();
    block({0, 2, 40}, {40, 4, 0.2f});
    block({-10, 2, 35}, {0.2f, 4, 20});
    Walker cornered(person({-6, 0.05f, 36}));
    cornered.walk({-4.7f, 0, 4.7f}, 2.5f);
    Vec3 low = cornered.body->position, high = low;
    for (int i = 0; i < 90; ++i) {
        cornered.tick({-4.7f, 0, 4.7f});
        // The box grows around all places taken in 90 ticks of pushing, so its diagonal shows
        // trembling that a comparison of first and last place would miss.
        const Box box = joined(box_around(low, high), {cornered.body->position, {}});
        low = box.low, high = box.low + box.size;
    }
    say("corner: %.3f %.3f, jitter %.6f m, left %.3f m/s", low.x, low.z, length(high - low), length(cornered.velocity));
    EXPECT_LT(length(high - low), 0.0005f);
    EXPECT_LT(length(cornered.velocity), 0.01f);
    // The wall's face is at -9.9; add the radius of 0.33 and the skin of 0.002 that the mover
    // keeps free. The same sum gives 39.568 for z.
    EXPECT_NEAR(low.x, -9.568f, 0.005f);
    EXPECT_NEAR(low.z, 39.568f, 0.005f);

    Walker sliding(person({0, 0.05f, 39}));
    sliding.walk({4, 0, 4}, 2);
    EXPECT_NEAR(sliding.body->position.x, 8, 0.3f) << "keeps its speed along the wall";
    EXPECT_NEAR(sliding.last.real.x, 4, 0.01f);
}

TEST_F(Yard, JumpsLandAndHeadsBump) {
    terrain();
    Walker jumper(person({0, 0.05f, 0}));
    jumper.velocity.y = 4.9f;
    // The body still remembers standing on the floor. Because it rises faster than 0.01 m/s,
    // walk() neither snaps it back down nor clears its upward speed.
    const Moved up = jumper.body->walk({6, 4.9f, 0}, DT);
    EXPECT_FALSE(up.on_floor);
    EXPECT_NEAR(up.velocity.y, 4.9f, 0.001f);
    block({20, 2.2f, 0}, {3, 0.2f, 3});          // ceiling at 2.1 m
    Walker bumper(person({20, 0.05f, 0}));
    bumper.on_floor = false;
    Moved move = bumper.body->walk({0, 4.9f, 0}, 0.1f);
    // The move asks for 0.49 m, but the head, 1.78 m above the feet, meets the ceiling after 0.32
    // m. A ceiling carries nobody, so it counts as a wall and takes the upward speed away.
    EXPECT_NEAR(bumper.body->position.y, 0.32f, 0.01f);
    EXPECT_NEAR(move.velocity.y, 0, 0.001f);
    Walker falling(person({40, 30, 0}));
    // Shortly before landing the person falls almost 0.8 m per tick, so the floor has to be found
    // along the way and not just at its end.
    for (int i = 0; i < 200 && !falling.on_floor; ++i) falling.tick({});
    EXPECT_NEAR(falling.body->position.y, 0, 0.01f);
}

TEST_F(Yard, CarsStopAtWallsWithTheWholeBumper) {
    terrain();
    block({0, 2, 40}, {40, 4, 0.2f});
    float x = -15;
    for (const float speed : {5.0f, 20.0f, 45.0f}) {
        Body* const taxi = car({x += 8, 0.02f, 20});
        Moved moved;
        for (int i = 0; i < 300 && moved.hits.empty(); ++i) moved = taxi->slide({0, 0, speed}, DT);
        ASSERT_FALSE(moved.hits.empty());
        const Hit& hit = moved.hits[0];
        say("car at %.0f m/s: nose at %.4f, normal %.4f %.4f %.4f, %zu points", speed, taxi->position.z + 2.35f, hit.normal.x, hit.normal.y,
            hit.normal.z, hit.patch.size());
        EXPECT_NEAR(taxi->position.z + 2.35f, 39.9f, 0.005f);
        EXPECT_NEAR(hit.normal.z, -1, 0.001f);
        EXPECT_NEAR(moved.velocity.z, 0, 0.01f);
        // One point for each corner of the hull's front face. The cabin is set back and never
        // reaches the wall.
        EXPECT_EQ(hit.patch.size(), 4u);
        Vec3 middle;
        for (Vec3 point : hit.patch) middle += point / 4;
        EXPECT_NEAR(middle.x, x, 0.02f) << "pushed through its centre line";
    }
}

TEST_F(Yard, RowsOfHousesAndSlabsHaveNoSeams) {
    terrain();
    for (int i = -40; i < 40; ++i) block({2.5f * i, 3, 10}, {2.5f, 6, 2});
    for (int i = -80; i < 80; ++i)
        for (int j = 0; j < 4; ++j) block({1.2f * i, 0, -1.2f * j}, {1.2f, 0.3f, 1.2f});
    for (const Vec3 want : {Vec3{6.7f, 0, 0.2f}, Vec3{5.8f, 0, 3.3f}, Vec3{1.2f, 0, 6}}) {
        Walker walker(person({-40, 0.2f, -3}));
        // The first second gets the person up to speed unmeasured. The wishes differ in what they
        // meet: the first stays on the slabs and crosses their joints, the other two leave them
        // and go on to slide along the houses.
        walker.walk(want, 1);
        float slowest = 99;
        for (int i = 0; i < 240; ++i) walker.tick(want), slowest = std::min(slowest, walker.last.real.x);
        EXPECT_GT(slowest, want.x * 0.95f) << want.z;
        EXPECT_EQ(walker.in_air, 0) << want.z;
    }
    for (const float angle : {0.05f, 0.3f, 0.8f, 1.2f}) {
        Body* const taxi = car({-80, 0.02f, 6.5f});
        // Turns the nose to where the velocity points, so the car runs into the row with a front
        // corner, the part that could catch at a joint between two houses.
        taxi->rotation.y = PI / 2 - angle;
        float slowest = 99;
        for (int i = 0, touched = 0; i < 300; ++i) {
            const Moved moved = taxi->slide({20 * std::cos(angle), 0, 20 * std::sin(angle)}, DT);
            // The first two ticks with a hit are left out, as the arrival at the wall may cost
            // some way. From the third on the car should keep at least 98 % of its speed along the
            // row.
            if (moved.hits.empty() || ++touched < 3) continue;
            slowest = std::min(slowest, moved.real.x);
            // The houses join without a gap, so a normal along x would belong to a side wall
            // hidden between two of them.
            for (const Hit& hit : moved.hits) EXPECT_NEAR(hit.normal.z, -1, 0.001f) << angle;
        }
        say("taxi scraping at %.2f rad: slowest %.2f of %.2f m/s", angle, slowest, 20 * std::cos(angle));
        EXPECT_GT(slowest, 20 * std::cos(angle) * 0.98f) << angle;
        // Without a layer no mask finds this car any more, so the next one can start from the same
        // place.
        taxi->layer = 0;
    }
}

TEST_F(Yard, CarsKnowWhatTheyHit) {
    // Places are relative to the car's line of travel, normals are those of the thing hit. The
    // house corner begins at x = 0.3 and covers 0.62 m of a bumper 1.84 m wide. The diagonal house
    // has its edge at z = 0, where many normals would fit and the bumper's own face has to decide.
    struct { const char* what; Solid solid; Vec3 at, turned, normal; } const CASES[] = {
        {"lamp post, middle of the bumper", Solid::cylinder(0.1f, 6), {0.3f, 3, 0}, {}, {0, 0, -1}},
        {"corner of a house, a third in", Solid::box({4, 6, 4}), {2.3f, 3, 2}, {}, {0, 0, -1}},
        {"edge of a house set diagonally", Solid::box({4, 6, 4}), {0, 3, 2.83f}, {0, PI / 4, 0}, {0, 0, -1}},
        {"slanting wall", Solid::box({40, 6, 1}), {0, 3, 3}, {0, -0.5f, 0}, {0.479f, 0, -0.878f}},
        {"low wall", Solid::box({40, 0.5f, 1}), {0, 0.25f, 3}, {}, {0, 0, -1}},
    };
    float x = -200;
    for (const auto& c : CASES) {
        Body* const thing = block(c.at + Vec3{x += 60, 0, 0}, {}, c.turned);
        thing->child<Shape>("box")->solid = c.solid;
        Body* const taxi = car({x, 0.02f, -10});
        Moved moved;
        for (int i = 0; i < 100 && moved.hits.empty(); ++i) moved = taxi->slide({0, 0, 15}, DT);
        ASSERT_FALSE(moved.hits.empty()) << c.what;
        EXPECT_LT(length(moved.hits[0].normal - c.normal), 0.01f) << c.what << ": " << moved.hits[0].normal.x << " " << moved.hits[0].normal.z;
    }
}

// 10 m long, 4 m wide, from z = 0 up to a lip of `height`, with sides and a back.
std::vector<Vec3> ramp(float height) {
    std::vector<Vec3> triangles;
    const auto quad = [&](Vec3 a, Vec3 b, Vec3 c, Vec3 d) { triangles.insert(triangles.end(), {a, b, c, a, c, d}); };
    // Runs from 0 at the foot to `height` at the lip and steepens on the way: for 2.2 m from about
    // 10 % to 34 %.
    const auto top = [&](float u) { return height * (0.45f * u + 0.55f * u * u); };
    for (int i = 0; i < 12; ++i) {
        const float u = i / 12.0f, v = (i + 1) / 12.0f;
        quad({-2, top(u), 10 * u}, {2, top(u), 10 * u}, {2, top(v), 10 * v}, {-2, top(v), 10 * v});
        for (const float x : {-2.0f, 2.0f}) quad({x, 0, 10 * u}, {x, 0, 10 * v}, {x, top(v), 10 * v}, {x, top(u), 10 * u});
    }
    quad({-2, 0, 10}, {2, 0, 10}, {2, height, 10}, {-2, height, 10});
    return triangles;
}

TEST_F(Yard, CarsDriveOverHillsAndRampsAndNotThroughTheirBacks) {
    terrain(40);                                 // 20 % towards +x, as steep as the ramps
    Body* const climber = car({-50, -10, 50});
    climber->rotation.y = PI / 2;
    for (int i = 0; i < 300; ++i) {
        // The car stays level, so at its nose, 2.35 m ahead, the ground is 0.47 m higher while the
        // hull starts at 0.2 m. It digs in by about 0.27 m, which must not count as a hit.
        climber->position.y = 0.2f * climber->position.x;            // the game keeps a car on the ground
        EXPECT_TRUE(climber->slide({20, 0, 0}, DT).hits.empty());
    }
    EXPECT_NEAR(climber->position.x, 50, 0.01f);

    block({0, 0, 0}, {}, {})->child<Shape>("box")->solid = Solid::mesh(ramp(2.2f), true);
    struct { const char* from; Vec3 at, velocity; bool passes; } const CASES[] = {
        {"the foot", {0, 0, -12}, {0, 0, 20}, true},
        {"the foot, half beside it", {1.5f, 0, -12}, {0, 0, 20}, true},
        {"behind", {0, 0, 25}, {0, 0, -20}, false},
        {"the side", {-12, 0, 8}, {20, 0, 0}, false},
    };
    for (const auto& c : CASES) {
        Body* const taxi = car(c.at);
        taxi->rotation.y = heading_of(c.velocity);
        for (int i = 0; i < 90; ++i) {
            const float u = taxi->position.z / 10;
            // The same curve as the ramp's top, so the car rides on it while its middle is above
            // the ramp and returns to 0 elsewhere.
            taxi->position.y = u > 0 && u < 1 && std::abs(taxi->position.x) < 2 ? 2.2f * (0.45f * u + 0.55f * u * u) : 0;
            taxi->slide(c.velocity, DT);
        }
        // 90 ticks at 20 m/s are 30 m when nothing stops the car.
        EXPECT_EQ(length(taxi->position - c.at) > 29, c.passes) << c.from;
        taxi->layer = 0;
    }
}

TEST_F(Yard, WedgedCarsStandStill) {
    block({0, 2, 10}, {60, 4, 2});
    // Slightly askew, the parked car's nearest corner is about 4 mm from the wall's face at z = 9.
    // Together they form the pocket that the other cars are driven into.
    Body* const parked = car({10, 0.02f, 7.96f});
    parked->rotation.y = PI / 2 - 0.05f;
    for (const float angle : {0.3f, 0.8f, 1.2f}) {
        Body* const taxi = car({0, 0.02f, 6});
        taxi->rotation.y = PI / 2 - angle;
        for (int i = 0; i < 100; ++i) taxi->slide({20 * std::cos(angle), 0, 20 * std::sin(angle)}, DT);
        const Vec3 wedged = taxi->position;
        float shaken = 0;
        for (int i = 0; i < 50; ++i) {
            taxi->slide({20 * std::cos(angle), 0, 20 * std::sin(angle)}, DT);
            shaken = std::max(shaken, length(taxi->position - wedged));
        }
        EXPECT_LT(shaken, 0.0005f) << angle;
        taxi->layer = 0;
    }
}

TEST_F(Yard, CarsMeetNoseToTailAndLeaveOverlaps) {
    Body *const back = car({0, 0.02f, -20}), *const front = car({0, 0.02f, -12});
    Moved moved;
    for (int i = 0; i < 60 && moved.hits.empty(); ++i) moved = back->slide({0, 0, 10}, DT);
    ASSERT_FALSE(moved.hits.empty());
    EXPECT_EQ(moved.hits[0].body, front);
    EXPECT_NEAR(moved.hits[0].normal.z, -1, 0.001f);
    EXPECT_NEAR(front->position.z - back->position.z, 4.702f, 0.003f);

    // An overlap of 0.2 m, less than the 0.25 m a vehicle may be pushed aside in one move, so a
    // single slide() with no velocity clears it. The push must be straight back, hence x stays
    // exactly 0.
    back->position.z = front->position.z - 4.5f;
    back->slide({}, DT);
    EXPECT_NEAR(front->position.z - back->position.z, 4.7f, 0.003f);
    EXPECT_EQ(back->position.x, 0);

    Body* const officer = person({0, 0, -16.9f});    // between them: cars do not see people, people see cars
    officer->moved();
    EXPECT_TRUE(back->push({0, 0, -1}).hits.empty());
    // push() looks along its way only once, so it reports one hit at most.
    EXPECT_TRUE(officer->push({0, 0, 3}).hits.size() == 1);
    EXPECT_FALSE(back->blocked(back->world_place(), {0, 0, -3}));
    // The push above took the car 1 m back, so the other's tail is about 1 m ahead and a look of 3
    // m reaches it. blocked() itself moves nothing.
    EXPECT_TRUE(back->blocked(back->world_place(), {0, 0, 3}));
    back->pass_through(front);
    EXPECT_FALSE(back->blocked(back->world_place(), {0, 0, 3}));
}

TEST_F(Yard, WhoStandsOnACarKnowsIt) {
    terrain();
    Body* const taxi = car({0, 0, 0});
    taxi->moved();
    Walker walker(person({0, 2, 0}));
    for (int i = 0; i < 10; ++i) {
        // With no wish and no fall speed there is no step to take. The hit comes from the snap to
        // the floor, which records what it lands on so that the roof is reported in every tick.
        walker.tick({});
        ASSERT_EQ(walker.last.hits.size(), 1u);
        EXPECT_EQ(walker.last.hits[0].body, taxi);
        EXPECT_GT(walker.last.hits[0].normal.y, 0.99f);
    }
}

TEST_F(Yard, CrowdsPressAndCalmDown) {
    terrain();
    std::vector<Walker> crowd;
    for (int i = 0; i < 25; ++i) crowd.emplace_back(person({-4 + 2.0f * (i % 5), 0.05f, -4 + 2.0f * (i / 5)}));
    // Four seconds of everybody pressing towards the middle; then nobody wants to move, and what
    // still shifts comes from the mover pushing people apart.
    for (int tick = 0; tick < 240; ++tick)
        for (Walker& one : crowd) one.tick(unit(level(-one.body->position)) * 1.6f);
    float closest = 9, fastest = 0;
    std::vector<Vec3> before;
    for (Walker& one : crowd) before.push_back(one.body->position);
    for (int tick = 0; tick < 60; ++tick)
        for (Walker& one : crowd) one.tick({});
    for (size_t i = 0; i < crowd.size(); ++i) {
        fastest = std::max(fastest, length(crowd[i].body->position - before[i]));
        for (size_t j = 0; j < i; ++j) closest = std::min(closest, length(crowd[i].body->position - crowd[j].body->position));
        EXPECT_NEAR(crowd[i].body->position.y, 0, 0.01f);
    }
    say("crowd: nearest two %.3f m apart, moved %.4f m while standing", closest, fastest);
    // Two capsules side by side are 0.66 m apart, so this allows an overlap of 1 cm.
    EXPECT_GT(closest, 0.65f);
    EXPECT_LT(fastest, 0.01f);
}

TEST_F(Yard, TurnedParentsAndAnglesSurviveMoves) {
    yard->rotation.y = PI / 2;
    Body* const taxi = car({0, 0, 0});
    // 7.5 rad is more than a full turn. Rebuilt from a matrix it would come back as a smaller
    // angle; it survives because a move changes the position alone.
    taxi->rotation = {0.01f, 7.5f, -0.02f};
    taxi->slide({0, 0, 6}, 0.5f);
    EXPECT_NEAR(taxi->world_place().origin.z, 3, 1e-4f);
    // The yard is turned by 90 degrees, so 3 m along the world's z are -3 m along its own x.
    EXPECT_NEAR(taxi->position.x, -3, 1e-4f);
    EXPECT_EQ(taxi->rotation, Vec3(0.01f, 7.5f, -0.02f));
}
}
