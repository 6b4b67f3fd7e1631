/*
 * Holds the two height functions against the data they are built from: one test walks across a
 * full kerb in small steps, the other probes the lowered ones.
 */
#include "city/kerbs.h"

#include "platform/files.h"
#include "platform/json.h"

#include <gtest/gtest.h>

// Across the longest straight piece of the city: the street, the bevel, the top, the paving that comes up to it.
TEST(Kerbs, AreAsHighAsTheyAreDrawn) {
    float longest = 0, x = 0, z = 0, out_x = 0, out_z = 0;
    const Json file = files::json("data/qk/curbs.json");
    for (const Json& run : file["runs"])
        for (size_t k = 1; k < run["p"].size(); ++k) {
            const auto at = [&](const char* key, size_t i, size_t axis) { return run[key][i][axis].get<float>(); };
            const float far = std::hypot(at("p", k, 0) - at("p", k - 1, 0), at("p", k, 1) - at("p", k - 1, 1));
            if (far <= longest) continue;
            longest = far;
            // The middle of the piece, so that its ends and neighbours stay out of the
            // measurement.
            x = (at("p", k, 0) + at("p", k - 1, 0)) / 2, z = (at("p", k, 1) + at("p", k - 1, 1)) / 2;
            out_x = at("n", k, 0), out_z = at("n", k, 1);
        }
    ASSERT_GT(longest, 5);
    // `before` is in metres towards the street. At 0.01 the kerb still counts, because it reaches
    // 0.02 over its face. At -0.33 it has ended, and the paving is 0.13 * 1.17 / 1.2 = 0.127.
    struct { float before, high, paving; } const CASES[] = {
        {0.5f, 0, 0},            {0.03f, 0, 0},           {0.01f, 0.1f, 0},      {-0.015f, 0.115f, 0.006f}, {-0.1f, 0.13f, 0.043f},
        {-0.29f, 0.13f, 0.126f}, {-0.33f, 0, 0.127f},     {-0.9f, 0, 0.065f},    {-1.6f, 0, 0},
    };
    for (const auto& c : CASES) {
        const float at_x = x + out_x * c.before, at_z = z + out_z * c.before;
        EXPECT_NEAR(kerb_height(at_x, at_z), c.high, 0.004f) << c.before << " m before its face";
        EXPECT_NEAR(paving_height(at_x, at_z), c.paving, 0.004f) << c.before << " m before its face";
    }
}

// Wheels and heels cross it at zebras and driveways.
TEST(Kerbs, ComeDownWhereTheyAreLowered) {
    int lowered = 0;
    for (const Kerb& kerb : kerbs())
        for (size_t k = 1; k < kerb.line.size(); ++k) {
            // Short pieces are left out, since their neighbours may already be rising within reach
            // of the probe.
            if (std::max(kerb.high[k], kerb.high[k - 1]) > 0.2f || length(kerb.line[k] - kerb.line[k - 1]) < 3) continue;
            // 0.2 m behind the face, where a full kerb would give 0.13. With a share of 0.2 the
            // paving gives 0.13 * 0.2 * 0.2 / 0.3 = 0.017, below the limit.
            const Vec2 top = lerp(kerb.line[k], kerb.line[k - 1], 0.5f) - kerb.out[k] * 0.2f;
            ASSERT_LT(std::max(kerb_height(top.x, top.y), paving_height(top.x, top.y)), 0.03f) << top.x << ", " << top.y;
            ++lowered;
        }
    // Without this count the test would also pass on an empty list.
    EXPECT_GT(lowered, 200);
}
