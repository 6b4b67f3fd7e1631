/*
 * Checks the geometry functions against small shapes whose answers can be worked out by hand.
 * Outlines are judged by the area of their pieces, not by the pieces themselves, so a different
 * but valid split still passes. Segments are judged by their distance, rays and boxes by exact
 * values.
 */
#include "platform/geometry.h"

#include <gtest/gtest.h>

namespace {

using Outline = std::vector<Vec2>;

const Outline SQUARE = {{0, 0}, {4, 0}, {4, 4}, {0, 4}};
const Outline CORNER = {{0, 0}, {4, 0}, {4, 1}, {1, 1}, {1, 4}, {0, 4}};                             // an L of area 7
// Runs round the outside, crosses to the hole, goes round that the opposite way and returns along
// the same cut: 16 - 4 = 12.
const Outline HOLLOW = {{0, 0}, {4, 0}, {4, 4}, {0, 4}, {0, 0}, {1, 1}, {1, 3}, {3, 3}, {3, 1}, {1, 1}};     // a frame of area 12
const Outline STAIRS = {{0, 0}, {2, 0}, {3, 0}, {3, 1}, {2, 1}, {2, 2}, {1, 2}, {1, 3}, {0, 3}};     // with a point on an edge, area 6

// Signed: above 0 when the outline goes round from x to y, below 0 the other way.
float area(const Outline& o) {
    float sum = 0;
    for (size_t i = 0; i < o.size(); ++i) {
        const Vec2 a = o[i], b = o[(i + 1) % o.size()];
        sum += (a.x * b.y - a.y * b.x) / 2;
    }
    return sum;
}

TEST(Geometry, TrianglesFillTheirOutline) {
    struct { const char* what; Outline outline; float area; } const CASES[] = {
        {"square", SQUARE, 16}, {"corner", CORNER, 7}, {"frame", HOLLOW, 12}, {"stairs", STAIRS, 6},
        {"corner, the other way round", Outline(CORNER.rbegin(), CORNER.rend()), -7},
        {"a line has none", {{0, 0}, {1, 1}, {2, 2}}, 0},
    };
    for (const auto& c : CASES) {
        const std::vector<int> corners = triangulate(c.outline);
        float sum = 0;
        for (size_t i = 0; i < corners.size(); i += 3) {
            const float one = area({c.outline[corners[i]], c.outline[corners[i + 1]], c.outline[corners[i + 2]]});
            // Each triangle must go round as its outline does, or one too many could cancel out in
            // the sum. A line has area 0, so a single triangle for it would fail.
            EXPECT_GT(one * c.area, 0) << c.what;
            sum += one;
        }
        EXPECT_NEAR(sum, c.area, 1e-4f) << c.what;
    }
}

TEST(Geometry, CommonArea) {
    const Outline shifted = {{2, 2}, {6, 2}, {6, 6}, {2, 6}}, far = {{9, 9}, {10, 9}, {9, 10}};
    // Of the L it shares 3.5 * 0.5 along the bottom and 0.5 * 3 up the side, 3.25 in all.
    const Outline hook = {{4, 4}, {0.5f, 4}, {0.5f, 0.5f}, {4, 0.5f}, {4, 3}, {3, 3}, {3, 1.5f}, {2, 1.5f}, {2, 3}, {4, 3.5f}};
    struct { const char* what; Outline a, b; float area; } const CASES[] = {
        {"overlapping squares", SQUARE, shifted, 4}, {"far apart", SQUARE, far, 0}, {"one within", HOLLOW, SQUARE, 12},
        {"side by side", SQUARE, {{4, 0}, {8, 0}, {8, 4}, {4, 4}}, 0}, {"two hollow ones", CORNER, hook, 3.25f},
    };
    for (const auto& c : CASES) {
        for (const bool swapped : {false, true}) {
            float sum = 0;
            for (const Outline& piece : swapped ? common_area(c.b, c.a) : common_area(c.a, c.b)) sum += std::abs(area(piece));
            EXPECT_NEAR(sum, c.area, 1e-4f) << c.what;
        }
    }
}

TEST(Geometry, ClosestBetweenSegments) {
    struct { const char* how; Vec3 a, b, c, d; float apart; } const CASES[] = {
        {"they cross", {-1, 0, 0}, {1, 0, 0}, {0, 0, -1}, {0, 0, 1}, 0},
        {"one above the other", {-1, 0, 0}, {1, 0, 0}, {0, 2, -1}, {0, 2, 1}, 2},
        {"side by side", {0, 0, 0}, {4, 0, 0}, {1, 0, 3}, {9, 0, 3}, 3},
        {"in one line", {0, 0, 0}, {1, 0, 0}, {3, 0, 0}, {9, 0, 0}, 2},
        {"an end and a middle", {5, 0, 0}, {9, 0, 0}, {0, -3, 0}, {0, 3, 0}, 5},
        {"a point and a line", {1, 1, 0}, {1, 1, 0}, {0, 0, 0}, {4, 0, 0}, 1},
        {"two points", {1, 0, 0}, {1, 0, 0}, {1, 4, 3}, {1, 4, 3}, 5},
    };
    for (const auto& c : CASES) {
        const auto [one, other] = closest_between(c.a, c.b, c.c, c.d);
        // Only the distance is compared, as parallel segments can have many closest pairs. "In one
        // line" gives x = 3 on the second and x = 1 on the first, 2 apart.
        EXPECT_NEAR(length(one - other), c.apart, 1e-5f) << c.how;
    }
}

TEST(Geometry, RaysAndDistances) {
    const Box box{{0, 0, 0}, {2, 2, 2}};
    EXPECT_EQ(ray_box({-3, 1, 1}, {1, 0, 0}, box), 3);
    EXPECT_EQ(ray_box({1, 1, 1}, {0, 1, 0}, box), 0);
    EXPECT_TRUE(std::isinf(ray_box({-3, 1, 1}, {-1, 0, 0}, box)));
    // Here dir.y is 0 and y = 3 lies outside 0 to 2, so the ray can never come in.
    EXPECT_TRUE(std::isinf(ray_box({-3, 3, 1}, {1, 0, 0}, box)));
    // The nearest point is (2, 2, 1), 3 and 4 away along x and y: 5.
    EXPECT_EQ(distance({5, 6, 1}, box), 5);

    const Vec3 a{0, 0, 0}, b{2, 0, 0}, c{0, 0, 2};
    EXPECT_EQ(ray_triangle({0.5f, 3, 0.5f}, {0, -1, 0}, a, b, c), 3);
    EXPECT_EQ(ray_triangle({0.5f, 3, 0.5f}, {0, -1, 0}, a, c, b), 3);        // its other face
    // u and v are both 0.75; together they pass 1, beyond the edge b c.
    EXPECT_TRUE(std::isinf(ray_triangle({1.5f, 3, 1.5f}, {0, -1, 0}, a, b, c)));
    EXPECT_TRUE(std::isinf(ray_triangle({0.5f, -3, 0.5f}, {0, -1, 0}, a, b, c)));
}

}  // namespace
