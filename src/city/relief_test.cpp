#include "city/relief.h"

#include <algorithm>
#include <gtest/gtest.h>

#include <cmath>
#include <map>

// A plain with one steep hill: few triangles far from it, no side that only one triangle knows, nothing missed by much.
TEST(Relief, HasNoCracksAndMissesLittle) {
    constexpr int COLUMNS = 65, ROWS = 97;
    const auto height = [](int i, int j) { return 3 * std::exp(-0.05f * float((i - 40) * (i - 40) + (j - 30) * (j - 30))); };
    const Relief relief{COLUMNS, ROWS, height, 0.05f, 16};

    std::map<std::pair<Relief::Corner, Relief::Corner>, int> sides;
    int triangles = 0;
    float area = 0, worst = 0;
    relief.each_triangle([&](Relief::Corner a, Relief::Corner b, Relief::Corner c) {
        ++triangles;
        area += 0.5f * float(std::abs((b[0] - a[0]) * (c[1] - a[1]) - (c[0] - a[0]) * (b[1] - a[1])));
        for (const auto& [p, q] : {std::pair{a, b}, {b, c}, {c, a}}) ++sides[std::minmax(p, q)];
        if ((a[0] + b[0]) % 2 || (a[1] + b[1]) % 2) return;      // no sample in the middle
        const float middle = (height(a[0], a[1]) + height(b[0], b[1])) / 2;
        worst = std::max(worst, std::abs(middle - height((a[0] + b[0]) / 2, (a[1] + b[1]) / 2)));
    });
    EXPECT_LT(triangles, 1500);
    EXPECT_EQ(area, 64 * 96);
    EXPECT_LE(worst, 0.05f);
    for (const auto& [side, count] : sides) {
        const auto& [p, q] = side;
        const bool border = (p[0] == q[0] && (p[0] == 0 || p[0] == COLUMNS - 1)) || (p[1] == q[1] && (p[1] == 0 || p[1] == ROWS - 1));
        ASSERT_EQ(count, border ? 1 : 2) << p[0] << ',' << p[1] << " to " << q[0] << ',' << q[1];
    }
}
