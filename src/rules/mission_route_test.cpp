/*
 * Holds the route finder to the length that a simpler second search finds for 200 random pairs of
 * places, then tries the helpers that measure, cut and trim on a line small enough to work out by
 * hand. The plain search gets MissionRoute's own anchors, so the comparison is about the way
 * between them. The slowest time is printed, with no limit set on it.
 */
#include "rules/mission_route.h"

#include "city/world.h"

#include "platform/random.h"

#include <gtest/gtest.h>

#include <ctime>

// Ways between two places on the streets, by a plain search over pieces of 1 m that knows nothing of edges and anchors.
namespace {

float plain_distance(const World& world, const MissionRoute::Anchor& from, const MissionRoute::Anchor& to) {
    std::vector<float> far(world.nodes.size(), 1e9f);
    const Layout::Edge &first = world.edges[size_t(from.edge)], &last = world.edges[size_t(to.edge)];
    far[size_t(first.a)] = from.d;
    // A street may end at the crossing where it began. With 100 m and the anchor at 30, the
    // smaller of 30 and 70 has to stay.
    far[size_t(first.b)] = std::min(far[size_t(first.b)], first.len - from.d);
    for (bool changed = true; changed;) {        // until no street makes any way shorter
        changed = false;
        for (const Layout::Edge& e : world.edges) {
            float &a = far[size_t(e.a)], &b = far[size_t(e.b)];
            // Streets count in both directions. Gains under a millimetre are ignored, or rounding
            // might keep the loop going.
            if (a + e.len < b - 0.001f) b = a + e.len, changed = true;
            if (b + e.len < a - 0.001f) a = b + e.len, changed = true;
        }
    }
    float best = std::min(far[size_t(last.a)] + to.d, far[size_t(last.b)] + last.len - to.d);
    // From 20 to 50 m on one street of 100 m is 30 m; by way of its first end it would be 20 + 50
    // = 70.
    if (from.edge == to.edge) best = std::min(best, std::abs(to.d - from.d));
    return best;
}

// Whatever else runs on the machine doesn't count.
double thread_ms() {
    timespec now{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return double(now.tv_sec) * 1e3 + double(now.tv_nsec) / 1e6;
}

}  // namespace

TEST(MissionRoute, IsTheShortestWayAndStaysOnTheStreets) {
    World world;
    ASSERT_TRUE(world.load());
    Random dice(7);
    int pairs = 0;
    double slowest = 0;
    const auto place = [&] {
        for (;;) {
            const Vec2 p{dice.uniform(-700, 700), dice.uniform(-820, 820)};
            if (world.is_walkable(p.x, p.y) && MissionRoute::_anchor(world, p)) return p;
        }
    };
    while (pairs < 200) {
        const Vec2 a = place(), b = place();
        const MissionRoute::Anchor from = MissionRoute::_anchor(world, a), to = MissionRoute::_anchor(world, b);
        const float shortest = plain_distance(world, from, to);
        const double began = thread_ms();
        const MissionRoute::Line way = MissionRoute::build(world, a, b), line = MissionRoute::smooth(way);
        slowest = std::max(slowest, thread_ms() - began);
        ++pairs;
        if (shortest > 1e8f) {
            EXPECT_TRUE(way.empty()) << "there is no road between them";
            continue;
        }
        ASSERT_GE(way.size(), 2u);
        // Without the steps from a house to its street and back
        const float ends = length(a - from.p) + length(b - to.p);
        EXPECT_NEAR(MissionRoute::poly_len(way), shortest + ends, 3 + 0.01f * shortest) << a.x << ", " << a.y << " to " << b.x << ", " << b.y;
        for (float far = 0; far < MissionRoute::poly_len(line); far += 2) {
            const Vec2 p = MissionRoute::_point_at(line, far);
            // Near its ends the line runs between house and street. With a house 12 m from its
            // anchor, samples nearer than 20 m are left out.
            if (length(p - a) < length(from.p - a) + 8 || length(p - b) < length(to.p - b) + 8) continue;
            ASSERT_LE(world.road_edge_dist(p.x, p.y), 0.2f) << p.x << ", " << p.y;
        }
    }
    std::printf("The slowest way took %.2f ms\n", slowest);
}

TEST(MissionRoute, FollowsWhoeverDrivesAndForgetsNothing) {
    const MissionRoute::Line line{{0, 0}, {10, 0}, {10, 10}};
    EXPECT_EQ(MissionRoute::poly_len(line), 20);
    // 15 m along is (10, 5) on the second leg, 5 m is (5, 0) on the first, and the corner stays
    // between them.
    const MissionRoute::Line back = MissionRoute::_slice(line, 15, 5);
    ASSERT_EQ(back.size(), 3u);
    EXPECT_EQ(back[0], (Vec2{10, 5}));
    EXPECT_EQ(back[1], (Vec2{10, 0}));
    EXPECT_EQ(back[2], (Vec2{5, 0}));
    MissionRoute route;
    route.points = line;
    // The nearest place on the line is (10, 4), so the corner at (10, 0) lies behind him and drops
    // out.
    const MissionRoute::Line rest = route.trimmed({12, 4});
    ASSERT_EQ(rest.size(), 3u);
    EXPECT_EQ(rest[1], (Vec2{10, 4}));
    EXPECT_EQ(rest[2], (Vec2{10, 10}));
}
