/*
 * Checks the light of the hour as plain numbers, then the traffic signals on the real city plan.
 * For the signals the world is loaded and given to the game before setup(), since they hang at its
 * junctions; then the city is stepped second by second and what each street shows is tallied.
 */
#include "city/city_life.h"
#include "city/daily_light.h"
#include "city/world.h"
#include "core/game.h"

#include <array>
#include <gtest/gtest.h>
#include <map>

TEST(DailyLight, FollowsTheHour) {
    struct { const char* when; float hour, night; bool bright; float east, south; } const CASES[] = {
        {"deep night", 2, 1, false, 0, 0},
        {"morning: the sun stands over the eastern sea", 7, 0, true, 1, 0},
        {"noon: in the south", 12, 0, true, 0, 1},
        {"late afternoon: in the west", 17, 0, true, -1, 0},
        {"lamps are lit", 18.75f, 1, false, 0, 0},
    };
    for (const auto& c : CASES) {
        const DailyLight l = DailyLight::at(c.hour);
        EXPECT_NEAR(l.night, c.night, 0.01f) << c.when;
        EXPECT_EQ(l.energy > 1, c.bright) << c.when;
        EXPECT_GT(l.sun_way.y, 0) << c.when;
        // The limit of 0.4 fits the noon sun: at 62 degrees its level part is only cos 62 = 0.47.
        if (c.east != 0 || c.south != 0) { EXPECT_GT(l.sun_way.x * c.east + l.sun_way.z * c.south, 0.4f) << c.when; }
    }
    for (float hour = 0.02f; hour < 24; hour += 0.02f) {
        const DailyLight before = DailyLight::at(hour - 0.02f), now = DailyLight::at(hour);
        EXPECT_LT(std::abs(now.energy - before.energy), 0.3f) << "no flash at " << hour;
        // The direction jumps where sun and moon change places. That is allowed because the light
        // is nearly out then, so only pairs above 0.05 are compared.
        if (before.energy > 0.05f && now.energy > 0.05f) { EXPECT_GT(dot(before.sun_way, now.sun_way), 0.98f) << "shadows leap at " << hour; }
    }
}

TEST(CityLife, SignalsLetOneStreetGoAtATime) {
    World world;
    ASSERT_TRUE(world.load());
    Game game;
    game.world = &world;
    CityLife city;
    // Holds the hour only; step() still moves the signals on.
    city.frozen = true;
    city.setup(&game);

    int signals = 0, silent = 0;
    for (int node = 0; node < int(world.nodes.size()); ++node)
        for (const int edge : world.adj[size_t(node)]) (city.signal_for(edge, node) < 0 ? silent : signals)++;
    EXPECT_GT(signals, 50);
    EXPECT_GT(silent, 50);
    EXPECT_EQ(city.signal_for(-1, 0), -1);

    std::map<std::pair<int, int>, std::array<int, 3>> shown;             // s of green, amber and red by street and junction
    // The first look comes before any step, so the 32 looks fall on seconds 0 to 31.
    for (int second = 0; second < 32; ++second, city.step(1))
        for (int node = 0; node < int(world.nodes.size()); ++node)
            for (const int a : world.adj[size_t(node)]) {
                const int light = city.signal_for(a, node);
                if (light < 0) continue;
                ++shown[{a, node}][size_t(light)];
                for (const int b : world.adj[size_t(node)]) {
                    const float turn = std::abs(angle_between(world.edge_angle_at(a, node), world.edge_angle_at(b, node)));
                    // The arms of one street lie near 0 or 180 degrees apart, so the turn is
                    // folded: 170 becomes 10 and may share the green, 90 stays 90 and may not.
                    if (std::min(turn, PI - turn) > PI / 4) { EXPECT_FALSE(light == 0 && city.signal_for(b, node) == 0) << "green for both at node " << node; }
                }
            }
    for (const auto& [where, seconds] : shown) EXPECT_EQ(seconds, (std::array{12, 3, 17})) << "street " << where.first << " at node " << where.second;
    city.tod = 23.5f;
    city.skip(1);
    EXPECT_EQ(city.clock_text(), "00:30");
}
