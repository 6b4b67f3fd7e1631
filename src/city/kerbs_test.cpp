#include "city/kerbs.h"

#include "platform/files.h"
#include "platform/json.h"

#include <gtest/gtest.h>

// Across the longest straight piece of the city: the street, the bevel, the top, the pavement.
TEST(Kerbs, AreAsHighAsTheyAreDrawn) {
    float longest = 0, x = 0, z = 0, out_x = 0, out_z = 0;
    const Json file = files::json("data/qk/curbs.json");
    for (const Json& run : file["runs"])
        for (size_t k = 1; k < run["p"].size(); ++k) {
            const auto at = [&](const char* key, size_t i, size_t axis) { return run[key][i][axis].get<float>(); };
            const float far = std::hypot(at("p", k, 0) - at("p", k - 1, 0), at("p", k, 1) - at("p", k - 1, 1));
            if (far <= longest) continue;
            longest = far;
            x = (at("p", k, 0) + at("p", k - 1, 0)) / 2, z = (at("p", k, 1) + at("p", k - 1, 1)) / 2;
            out_x = at("n", k, 0), out_z = at("n", k, 1);
        }
    ASSERT_GT(longest, 5);
    struct { float before, high; } const CASES[] = {{0.5f, 0}, {0.03f, 0}, {0.01f, 0.1f}, {-0.015f, 0.115f}, {-0.1f, 0.13f}, {-0.29f, 0.13f}, {-0.33f, 0}};
    for (const auto& c : CASES) EXPECT_NEAR(kerb_height(x + out_x * c.before, z + out_z * c.before), c.high, 0.004f) << c.before << " m before its face";
}
