#include "vehicles/car_handling.h"
#include "vehicles/driving.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

constexpr float DT = 1 / 60.0f;

Motion driven(const char* kind, Motion m, Pedals pedals, float seconds, const Circumstances& now = {}) {
    for (int i = 0; i < int(seconds / DT + 0.5f); ++i) drive(m, handling_of(kind), pedals, now, DT);
    return m;
}

}  // namespace

TEST(Driving, PedalsMoveTheSedan) {
    struct { const char* when; float speed; Pedals pedals; float seconds, least, most; } const CASES[] = {
        {"coasting from 10 m/s", 10, {}, DT, 9.92f, 9.94f},
        {"coasting stops dead, never rolls back", 1, {}, 3, 0, 0},
        {"the brake becomes reverse", 5, {-1}, 4, -11, -9.9f},
        {"throttle while rolling back brakes first", -5, {1}, 0.15f, -1.2f, -1.0f},
        {"flat out", 0, {1}, 60, 32, 33},        // under 118.8 km/h
        {"sand", 20, {1}, 20, 0, 12},
    };
    for (const auto& c : CASES) {
        const Motion m = driven("sedan", {.vx = c.speed}, c.pedals, c.seconds, {.sand = std::string_view(c.when) == "sand"});
        EXPECT_GE(m.vx, c.least) << c.when;
        EXPECT_LE(m.vx, c.most) << c.when;
    }
}

TEST(Driving, HandbrakeSwingsTheTail) {
    const Pedals corner{0.5f, 1, false}, tug{0, 1, true};
    const auto slip = [](const Motion& m) { return std::abs(std::atan2(m.vy, m.vx)) * 57.3f; };
    for (const Handling& car : HANDLING) {
        if (car.top < 26 || car.drift == 0 || car.kind == "boat" || car.kind == "glider") continue;    // the slow, the floating, the flying
        const std::string kind(car.kind);
        const Motion holds = driven(kind.c_str(), {.vx = car.top * 0.55f}, corner, 1), slides = driven(kind.c_str(), {.vx = car.top * 0.55f}, tug, 0.8f);
        EXPECT_GT(slip(slides), slip(holds) + 3) << kind;
        EXPECT_LE(slip(slides), 58.5f) << kind;
        EXPECT_GT(holds.w, 0.1f) << kind << " turns left";
        EXPECT_TRUE(std::isfinite(slides.vx + slides.vy + slides.w)) << kind;
    }
}
