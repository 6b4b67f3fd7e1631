#include "city/world.h"

#include <gtest/gtest.h>

#include <set>

namespace {

World& city() {
    static World* const world = new World;    // kept for all tests: reading it takes a while
    return *world;
}

class WorldTest : public testing::Test {
protected:
    void SetUp() override {
        static const bool read = city().load();
        ASSERT_TRUE(read) << "the studio has made no city yet: build/studio make";
    }
};

}  // namespace

TEST_F(WorldTest, KnowsItsPlaces) {
    struct { const char* place; float x, z; bool walk, road, water; } const CASES[] = {
        {"the start square", -10, -6.5f, true, false, false},
        {"the long street west of it", -35, -27, true, true, false},
        {"open sea", 700, -800, false, false, true},
        {"beyond the map", 5000, 0, false, false, true},
    };
    for (const auto& c : CASES) {
        EXPECT_EQ(city().is_walkable(c.x, c.z), c.walk) << c.place;
        EXPECT_EQ(city().is_road(c.x, c.z), c.road) << c.place;
        EXPECT_EQ(city().is_water(c.x, c.z), c.water) << c.place;
    }
    EXPECT_EQ(city().district_at(-10, -6), "Palmetto Beach");
    EXPECT_FALSE(city().los({-10, -6}, {-10, 60})) << "the hotel stands between";
    EXPECT_EQ(city().sea_dist(700, -800), 0);
}

TEST_F(WorldTest, RampsRaiseTheGround) {
    const Layout::Ramp& ramp = city().ramps.front();
    const Vec2 top = ramp.p + ramp.d * (ramp.len / 2 - 0.01f), low = ramp.p - ramp.d * (ramp.len / 2 - 0.01f);
    EXPECT_NEAR(city().ground_base(top.x, top.y) - city().terrain_h(top.x, top.y), ramp.h, 0.05f);
    EXPECT_NEAR(city().ground_base(low.x, low.y) - city().terrain_h(low.x, low.y), 0, 0.05f);
    EXPECT_TRUE(city().ramp_at(top.x, top.y));
    EXPECT_TRUE(city().in_ramp_lane(low.x - ramp.d.x * 20, low.y - ramp.d.y * 20)) << "the run-up";
}

TEST_F(WorldTest, LanesKeepRightAndOnTheRoad) {
    int points = 0, off = 0;
    for (int edge = 0; edge < int(city().edges.size()); ++edge) {
        if (!city().edges[edge].ai) continue;
        for (const int dir : {0, 1}) {
            const auto& lane = city().lane(edge, dir);
            ASSERT_GE(lane.size(), 2u) << city().edges[edge].name;
            for (const Vec2 p : lane) ++points, off += !city().is_road(p.x, p.y);
        }
    }
    EXPECT_GT(points, 10000);
    EXPECT_LT(off, points / 200) << "at most one in 200 off the road";

    const Layout::Edge& edge = city().edges.front();
    const Vec2 way = unit(edge.pts[1] - edge.pts[0]), out = city().lane(0, 0)[0] - edge.pts[0];
    EXPECT_GT(dot(out, right_of(way)), 0) << "to the right of the way, seen from above with z down";
}

TEST_F(WorldTest, WaysLeadThroughTown) {
    const int from = city().nearest_node({-35, -27}), to = city().nearest_node({-330, -260});
    const auto way = city().graph_path(from, to);
    ASSERT_EQ(way.back(), to);
    EXPECT_EQ(std::set<int>(way.begin(), way.end()).size(), way.size()) << "no place twice";
    for (size_t i = 1; i < way.size(); ++i) EXPECT_GE(city().edge_between(way[i - 1], way[i]), 0);

    for (int i = 0; i < 200; ++i) {
        const World::Lane lane = city().random_lane({-10, -6}, 80, 190);
        if (!lane) continue;
        const World::Lane next = city().next_lane(lane.edge, lane.dir);
        ASSERT_TRUE(next);
        const int junction = city().lane_end_node(lane.edge, lane.dir);
        EXPECT_TRUE(city().edges[next.edge].a == junction || city().edges[next.edge].b == junction);
        EXPECT_FALSE(World::turn_curve(city().lane(lane.edge, lane.dir), city().lane(next.edge, next.dir)).empty());
    }
}

TEST_F(WorldTest, ShopsStandOnWalls) {
    int found = 0;
    for (const Layout::Store& store : city().L.stores) {
        EXPECT_TRUE(city()._facade_ok(store.p.x, store.p.y, store.a)) << store.name;
        EXPECT_NEAR(city()._facade_off(store.p.x, store.p.y, store.a), 0, 1.5f) << store.name;
        found += bool(city().shop_wall(store.p.x, store.p.y, store.a));
    }
    EXPECT_GT(found, int(city().L.stores.size()) * 9 / 10);
}
