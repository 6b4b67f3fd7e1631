/*
 * Pins down how cars feel by running the driving arithmetic in fixed steps, without a scene, and
 * comparing speeds, distances and angles with measured bands. The tests go through driven, which
 * takes a Motion by value and returns the new one, so runs can be chained or started afresh.
 */
#include "vehicles/car_handling.h"
#include "vehicles/driving.h"

#include "platform/math.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

constexpr float DT = 1 / 60.0f;

// Rounds to whole steps, so 0.15 s makes 9 and a duration of DT exactly one.
Motion driven(const char* kind, Motion m, Pedals pedals, float seconds, const Circumstances& now = {}) {
    for (int i = 0; i < int(seconds / DT + 0.5f); ++i) drive(m, handling_of(kind), pedals, now, DT);
    return m;
}

}  // namespace

TEST(Driving, PedalsMoveTheSedan) {
    // The first row can be checked by hand: drag at 10 m/s is 3 + 0.012 * 100 = 4.2 m/s², which
    // takes 0.07 m/s in one step and leaves 9.93.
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

// What a driver would notice at once. Print the row that failed, drive it, and decide whether it is better.
TEST(Driving, EachKindHasItsCharacter) {
    struct { const char* kind; float to_80, brakes, turns, lets_go; } const CASES[] = {    // s, m, rad/s, degrees
        {"sedan",  3.98f,  9.3f, 1.26f, 30},     // its front wheels spin
        {"taxi",   2.67f,  9.8f, 1.29f, 31},
        {"van",    4.50f, 12.2f, 1.01f, 27},
        {"sports", 1.83f,  7.9f, 1.64f, 33},
        {"moto",   1.31f,  9.7f, 1.28f, 44},
    };
    for (const auto& c : CASES) {
        float seconds = 0, way = 0;
        Motion m;
        // The limit of 10 s lets a car that never reaches 80 km/h fail instead of looping for
        // ever.
        for (; m.vx < 80 / 3.6f && seconds < 10; seconds += DT) m = driven(c.kind, m, {1}, DT);
        EXPECT_NEAR(seconds, c.to_80, 0.04f * c.to_80) << c.kind << ": from 0 to 80 km/h";
        while (m.vx > 0.5f) m = driven(c.kind, m, {-1}, DT), way += m.vx * DT;
        EXPECT_NEAR(way, c.brakes, 0.04f * c.brakes) << c.kind << ": braking way";
        // Matters in the bends only; on the straight runs above, with a pedal down and no
        // steering, it changes nothing.
        const Circumstances now{.two_wheels = std::string_view(c.kind) == "moto"};
        m = {.vx = 14};
        // Gas only below 14 m/s, to hold the speed while the turn settles.
        for (float t = 0; t < 2; t += DT) m = driven(c.kind, m, {m.vx < 14 ? 1.0f : 0.0f, 1, false}, DT, now);
        EXPECT_NEAR(m.w, c.turns, 0.04f * c.turns) << c.kind << ": yaw rate at full lock, at 50 km/h";

        // Letting go of the gas in a bend tightens it. It must not spin him.
        m = {.vx = 65 / 3.6f};
        float turned = 0;
        for (float t = 0; t < 2; t += DT) m = driven(c.kind, m, {0, t < 0.4f ? 1.0f : 0.0f, false}, DT, now), turned += m.w * DT;
        EXPECT_NEAR(turned * 180 / PI, c.lets_go, 4) << c.kind << ": a bend without gas";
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
        // drive holds the slide to 58 degrees at full handbrake; the half degree is margin.
        EXPECT_LE(slip(slides), 58.5f) << kind;
        EXPECT_GT(holds.w, 0.1f) << kind << " turns left";
        // One sum is enough, since a single infinite or undefined term spoils it.
        EXPECT_TRUE(std::isfinite(slides.vx + slides.vy + slides.w)) << kind;
    }
}
