/*
 * Checks that fit() gives the right place and rate at speeds below, between and beyond the rows,
 * and that add() moves rows apart.
 */
#include "characters/gaits.h"

#include <gtest/gtest.h>

TEST(Gaits, FitEverySpeed) {
    Gaits gaits;
    gaits.add("walk", 1.4f, 1.1f);
    gaits.add("mx_run", 3.6f, 0.7f);
    gaits.add("mx_sprint", 6.0f, 0.6f);
    struct { float speed, at, rate; } const CASES[] = {
        {0.3f, 0.4762f, 0.45f}, {1.0f, 1, 0.7143f}, {1.4f, 1, 1}, {2.5f, 1.6111f, 1.2857f}, {3.6f, 2, 1.5714f},
        {5.0f, 2.6203f, 1.7242f}, {6.0f, 3, 1.8333f}, {8.0f, 3, 2.4444f}, {12.0f, 3, 2.9333f},
    };
    for (const auto& c : CASES) {
        EXPECT_NEAR(gaits.fit(c.speed).at, c.at, 0.001f) << c.speed;
        EXPECT_NEAR(gaits.fit(c.speed).rate, c.rate, 0.001f) << c.speed;
    }
}

TEST(Gaits, KeepTheirDistance) {
    Gaits gaits;
    gaits.add("walk", 1.4f, 1.1f);
    gaits.add("jog", 2.0f, 0.8f);
    // 2.0 is under 1.4 + 1, so add() puts the jog at 1.4 + 1.2 = 2.6.
    EXPECT_FLOAT_EQ(gaits.rows[1].speed, 2.6f);
}
