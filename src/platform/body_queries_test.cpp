/*
 * Checks rays, sweeps and overlaps against bodies placed by hand, with expected numbers that
 * follow from simple geometry. The fixture hangs a yard under the scene's root, put() adds a body
 * with one shape to it, and the queries then run on the shared physics world. Most tests ask
 * without running a tick, so they also check that changes reach the world in time.
 */
#include "platform/body.h"
#include "platform/frame.h"
#include "platform/scene.h"

#include <gtest/gtest.h>

namespace {
constexpr float DT = 1 / 60.0f;

struct Queries : testing::Test {
    // Filled only in the destructor: the yard leaves the scene there with all its bodies, and is
    // freed when the fixture's members go, so no test meets the things of another.
    std::unique_ptr<Node> owned;
    Node* const yard = scene::root()->add("yard");
    ~Queries() override { owned = yard->take_out(); }

    // The place is set before the shape comes, so a test needs moved() only for what it changes
    // afterwards.
    Body* put(Solid solid, Vec3 at = {}, Body::Moves moves = Body::NEVER) {
        Body* const body = yard->add<Body>("body");
        body->moves = moves;
        body->position = at;
        body->add_shape("shape", std::move(solid));
        return body;
    }
};

// Two triangles in the plane z = 0, clockwise for somebody at -z.
const std::vector<Vec3> PANE{{-1, -1, 0}, {1, -1, 0}, {1, 1, 0}, {-1, -1, 0}, {1, 1, 0}, {-1, 1, 0}};

// The bits of i choose the signs of x, y and z, which gives the eight corners of a cube.
std::vector<Vec3> corners(float half) {
    std::vector<Vec3> all;
    for (int i = 0; i < 8; ++i) all.push_back({i & 1 ? half : -half, i & 2 ? half : -half, i & 4 ? half : -half});
    return all;
}

// Each form reaches 1 m from its centre along z, so one set of numbers serves them all: a centre
// at 700 is met at 699. The bodies stand 10 m apart, so the slanting ray, which strays 5 m to
// either side, meets just its own.
TEST_F(Queries, RaysMeetEveryFormOutsideAndNoneFromInside) {
    struct { const char* form; Solid solid; } const CASES[] = {
        {"box", Solid::box({2, 2, 2})},          {"sphere", Solid::sphere(1)},
        {"capsule", Solid::capsule(1, 3)},       {"cylinder", Solid::cylinder(1, 2)},
        {"hull", Solid::hull(corners(1))},
    };
    float x = 500;                               // far out, where numbers are coarse
    for (const auto& c : CASES) {
        Body* const body = put(c.solid, {x += 10, 0, 700});
        const Hit hit = physics::ray({x, 0, 600}, {x, 0, 750}, 1);
        EXPECT_EQ(hit.body, body) << c.form;
        EXPECT_EQ(hit.shape, body->child<Shape>("shape")) << c.form;
        EXPECT_NEAR(hit.point.z, 699, 0.005f) << c.form;
        EXPECT_NEAR(hit.normal.z, -1, 0.001f) << c.form;
        // Both rays start inside. The first leaves the form and the second ends within it, and
        // neither may report the far wall.
        EXPECT_FALSE(physics::ray({x, 0.1f, 700}, {x, 0.1f, 720}, 1)) << c.form;
        EXPECT_FALSE(physics::ray({x, 0.1f, 700}, {x, 0.1f, 700.3f}, 1)) << c.form;
        const Hit slant = physics::ray({x - 5, 0.5f, 695}, {x + 5, 0.5f, 705}, 1);
        EXPECT_EQ(slant.body, body) << c.form;
        // The slanting ray may enter a box by either of two faces that meet in an edge, so the
        // test asks only that the normal faces against the ray.
        EXPECT_LT(dot(slant.normal, Vec3(1, 0, 1)), 0) << c.form;
    }
}

TEST_F(Queries, MeshesHaveAnOutside) {
    put(Solid::mesh(PANE), {0, 0, 0});
    put(Solid::mesh(PANE, true), {5, 0, 0});
    // At x = 0.2 the ray keeps off the diagonal that the two triangles share.
    EXPECT_NEAR(physics::ray({0.2f, 0, -3}, {0.2f, 0, 3}, 1).normal.z, -1, 1e-5f);
    EXPECT_FALSE(physics::ray({0.2f, 0, 3}, {0.2f, 0, -3}, 1));
    EXPECT_NEAR(physics::ray({5.2f, 0, -3}, {5.2f, 0, 3}, 1).normal.z, -1, 1e-5f);
    // Seen from behind, a two-sided mesh turns its normal towards the ray, where the one-sided
    // pane above lets it through.
    EXPECT_NEAR(physics::ray({5.2f, 0, 3}, {5.2f, 0, -3}, 1).normal.z, 1, 1e-5f);
}

TEST_F(Queries, TerrainLiesWhereItsSamplesSay) {
    std::vector<float> samples;                  // 11 columns, 21 rows, 2 m apart: from -10, -20 to 10, 20
    for (int row = 0; row < 21; ++row)
        for (int column = 0; column < 11; ++column) samples.push_back(5 + column * 0.5f + (row == 20 ? 3 : 0));
    put(Solid::heights(11, 2, samples));
    const Hit hit = physics::ray({4, 50, 0}, {4, -50, 0}, 1);
    ASSERT_TRUE(hit);
    EXPECT_EQ(hit.shape->solid.form, Solid::HEIGHTS);
    // x = 4 is column (4 + 10) / 2 = 7, and 5 + 7 * 0.5 = 8.5. The ground climbs 0.5 in 2 m, so
    // the normal leans by -0.25 / sqrt(1 + 0.25 * 0.25) = -0.2425.
    EXPECT_NEAR(hit.point.y, 8.5f, 0.001f);
    EXPECT_NEAR(hit.normal.x, -0.2425f, 0.001f);
    // Only the last row is raised by 3, so this fails if rows and columns are mixed up or z runs
    // the other way.
    EXPECT_NEAR(physics::ray({-9.9f, 50, 19.99f}, {-9.9f, -50, 19.99f}, 1).point.y, 8, 0.05f);
    EXPECT_FALSE(physics::ray({4, -50, 0}, {4, 50, 0}, 1));
    EXPECT_FALSE(physics::ray({10.1f, 50, 0}, {10.1f, -50, 0}, 1));
    // The slope starts at 5 at x = -10 and reaches 5.4 after 0.4 / 0.25 = 1.6 m.
    EXPECT_NEAR(physics::ray({-9, 5.4f, 1}, {9, 5.4f, 1}, 1).point.x, -8.4f, 0.01f);     // flat into the slope
}

TEST_F(Queries, MasksWorkOneWay) {
    Body* const cop = put(Solid::box({1, 2, 1}), {0, 0, 5});
    cop->layer = 4;
    // A ray's mask is held against the layer of a body; the body's own mask has no say, so the cop
    // is still met.
    cop->mask = 0;
    Body* const car = put(Solid::box({1, 2, 1}), {0, 0, 8});
    car->layer = 2;
    const Vec3 from, to{0, 0, 20};
    EXPECT_EQ(physics::ray(from, to, 4 | 2).body, cop);
    EXPECT_EQ(physics::ray(from, to, 2).body, car);
    EXPECT_EQ(physics::ray(from, to, 4 | 2, {cop}).body, car);
    EXPECT_FALSE(physics::ray(from, to, 1));
    // A body on no layer is met by no mask, not even one with all bits set.
    cop->layer = 0;
    EXPECT_EQ(physics::ray(from, to, ~0u).body, car);
    car->retire();
    EXPECT_FALSE(physics::ray(from, to, ~0u));
}

TEST_F(Queries, ShapesAreSeenTheMomentTheyComeGoOrChange) {
    Body* const house = put(Solid::box({1, 1, 1}), {0, 0, 5});
    // Hiding the yard changes nothing for queries.
    yard->visible = false;
    EXPECT_NEAR(physics::ray({}, {0, 0, 20}, 1).point.z, 4.5f, 0.01f);

    Shape* const porch = house->add_shape("porch", Solid::box({1, 1, 1}), {0, 0, -2});
    porch->mark("brk", 7);
    const Hit hit = physics::ray({}, {0, 0, 20}, 1);
    EXPECT_NEAR(hit.point.z, 2.5f, 0.01f);
    EXPECT_EQ(hit.shape->marked("brk", 0), 7);

    for (int i = 0; i < 40; ++i) house->add_shape("pole", Solid::cylinder(0.1f, 3), {2.0f + i, 0, 0});
    // The poles stand 1 m apart from x = 2, so x = 12 is the eleventh: the right shape has to be
    // found among many in one body.
    EXPECT_EQ(physics::ray({12, 0, 0}, {12, 0, 20}, 1).shape->position.x, 12);
    porch->retire();
    EXPECT_NEAR(physics::ray({}, {0, 0, 20}, 1).point.z, 4.5f, 0.01f);

    // Unlike shapes that come and go, a new place or scale needs moved(). The box is now 3 m deep,
    // so its front lies at 5 - 1.5 = 3.5.
    house->position.x = 100;
    house->scale = {1, 1, 3};
    house->moved();
    EXPECT_FALSE(physics::ray({}, {0, 0, 20}, 1));
    EXPECT_NEAR(physics::ray({100, 0, 0}, {100, 0, 20}, 1).point.z, 3.5f, 0.01f);
}

TEST_F(Queries, MovedByCodeIsSeenAtTheNextTickOrWhenItSaysSo) {
    Body* const car = put(Solid::box({2, 2, 4}), {0, 0, 10}, Body::BY_CODE);
    const auto nose = [] { return physics::ray({}, {0, 0, 50}, 1).point.z; };
    EXPECT_NEAR(nose(), 8, 0.01f);
    car->position.z = 20;
    EXPECT_NEAR(nose(), 8, 0.01f);
    car->moved();
    EXPECT_NEAR(nose(), 18, 0.01f);
    car->position.z = 30;
    frame::move_bodies(DT);
    EXPECT_NEAR(nose(), 28, 0.01f);
    // 60 m/s for a sixth of a second is 10 m, from 30 back to 20, and slide() needs no moved()
    // after it.
    car->slide({0, 0, -60}, 1 / 6.0f);
    EXPECT_NEAR(nose(), 18, 0.01f);
}

TEST_F(Queries, SweepsStopBeforeThingsAndLeaveThemFreely) {
    put(Solid::box({4, 4, 1}), {0, 0, 5});
    const Solid ball = Solid::sphere(0.5f);
    const auto at = [](float z) { return Transform{{}, {0, 0, z}}; };
    const Hit hit = physics::sweep(ball, at(0), {0, 0, 10}, 1);
    // The wall's face is at 4.5 and the ball touches it with its centre at 4, which is 0.4 of the
    // way.
    EXPECT_NEAR(hit.share, 0.4f, 0.002f);
    EXPECT_NEAR(hit.normal.z, -1, 0.001f);
    EXPECT_NEAR(hit.point.z, 4.5f, 0.01f);
    EXPECT_FALSE(physics::sweep(ball, at(4.1f), {0, 0, -3}, 1)) << "out of an overlap";
    EXPECT_FALSE(physics::sweep(ball, at(5), {0, 0, 3}, 1)) << "from inside";
    // There are 2 cm between ball and wall here, and a sweep alongside mustn't catch on it.
    EXPECT_FALSE(physics::sweep(ball, at(3.98f), {3, 0, 0}, 1)) << "along the wall";
    EXPECT_FALSE(physics::sweep(ball, at(0), {}, 1)) << "no way at all";
}

TEST_F(Queries, OverlapsTellWhoHowDeepAndWhichWayOut) {
    Body* const wall = put(Solid::box({4, 4, 1}), {0, 0, 5});
    wall->add_shape("post", Solid::cylinder(0.2f, 4), {1, 0, -1});
    Body* const pane = put(Solid::mesh(PANE, true), {0, 0, 4.4f});
    const std::vector<Hit> hits = physics::overlaps(Solid::sphere(0.5f), {{}, {0.5f, 0, 4.1f}}, 1);
    // The deepest comes first. The pane is 0.3 from the centre, so 0.2 deep; the post's axis is
    // 0.51 away, so 0.7 - 0.51 = 0.19; the wall's face is 0.4 away, so 0.1.
    ASSERT_EQ(hits.size(), 3u);
    EXPECT_EQ(hits[0].body, pane);
    EXPECT_NEAR(hits[0].deep, 0.2f, 0.005f);
    EXPECT_EQ(hits[1].shape->name, "post");
    EXPECT_NEAR(hits[1].deep, 0.19f, 0.005f);
    EXPECT_EQ(hits[2].shape->name, "shape");
    EXPECT_NEAR(hits[2].deep, 0.1f, 0.005f);
    EXPECT_NEAR(hits[2].normal.z, -1, 0.01f);
    EXPECT_EQ(physics::overlaps(Solid::sphere(0.5f), {{}, {0.5f, 0, 4.1f}}, 1, 2).size(), 2u);
    EXPECT_EQ(physics::overlaps(Solid::sphere(0.5f), {{}, {0.5f, 0, 4.1f}}, 1, 8, {wall, pane}).size(), 0u);
    // The capsule reaches 4.1 + 0.34 = 4.44: past the pane at 4.4, short of the wall at 4.5.
    EXPECT_EQ(physics::overlaps(Solid::capsule(0.34f, 1.7f), {{}, {0, 0, 4.1f}}, 1).size(), 1u) << "not yet at the wall";
}
}
