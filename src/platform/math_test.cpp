/*
 * Checks the geometry by going there and back, by known directions and by halfway blends, then the
 * first numbers of the random generator and the conversions of marks. Vectors that went through
 * sines and roots are compared within a small distance, while the random numbers must match
 * exactly. Each case carries a text that names it when it fails.
 */
#include "platform/math.h"
#include "platform/marks.h"
#include "platform/random.h"

#include <gtest/gtest.h>

namespace {

void expect_near(Vec3 a, Vec3 b, const char* what) { EXPECT_NEAR(length(a - b), 0, 2e-5f) << what; }

TEST(Math, AnglesThereAndBack) {
    const float UPRIGHT = PI / 2;
    // `back` differs from `angles` only at the poles, where the roll is folded into the yaw: 0.5 -
    // 0.2 looking down, 0.5 + 0.2 looking up.
    struct { const char* what; Vec3 angles, back; } const CASES[] = {
        {"all three", {0.4f, 2.1f, -1.2f}, {0.4f, 2.1f, -1.2f}},
        {"looking back", {-1.5f, -3, 3}, {-1.5f, -3, 3}},
        {"straight down, the roll becomes yaw", {UPRIGHT, 0.5f, 0.2f}, {UPRIGHT, 0.3f, 0}},
        {"straight up", {-UPRIGHT, 0.5f, 0.2f}, {-UPRIGHT, 0.7f, 0}},
    };
    for (const auto& c : CASES) {
        expect_near(angles(basis(c.angles)), c.back, c.what);
        // The uneven scale must vanish on the way through quat(), or the angles would come back
        // bent.
        expect_near(angles(basis(quat(scaled(basis(c.angles), {2, 3, 0.5f})))), c.back, c.what);
    }
}

TEST(Math, HeadingsAndTurns) {
    expect_near(basis(Vec3{0, 0.7f, 0}).z, {std::sin(0.7f), 0, std::cos(0.7f)}, "a heading looks along (sin h, 0, cos h)");
    // The height of 5 must not matter to a heading.
    EXPECT_FLOAT_EQ(heading_of(Vec3{std::sin(0.7f), 5, std::cos(0.7f)}), 0.7f);
    EXPECT_EQ(left_of(Vec3{0, 9, 1}), (Vec3{1, 0, 0})) << "whoever faces +z has +x at his left";
    EXPECT_EQ(right_of(xz({0, 9, 1})), (Vec2{-1, 0}));
    EXPECT_NEAR(std::cos(turned(3.1f, -3.1f, 0.5f)), -1, 1e-6f);                 // by way of half a turn, not of 0
    EXPECT_EQ(approach(1.0f, -1.0f, 0.75f), 0.25f);
    EXPECT_EQ(approach(0.5f, 1.0f, 3.0f), 1);
    for (const Vec3 to : {Vec3{0, 0, -1}, Vec3{0, 0, 1}, Vec3{1, 2, 3}})         // the first is half a turn away
        expect_near(shortest_turn({0, 0, 1}, to) * Vec3{0, 0, 1}, unit(to), "shortest turn");
}

TEST(Math, TransformsUndoAndBlend) {
    const Transform a{scaled(basis(Vec3{0.3f, 1, 2}), {2, 1, 0.5f}), {1, 2, 3}}, b{basis(Vec3{0, PI / 2, 0}), {3, 0, 0}};
    expect_near(inverse(a) * (a * Vec3{4, 5, 6}), {4, 5, 6}, "there and back");
    const Transform half = blend(Transform{}, b, 0.5f);
    expect_near(half.origin, {1.5f, 0, 0}, "straight");
    // Half of a quarter turn is 45 degrees, so x and z are both the root of 0.5.
    expect_near(half.basis.z, {std::sqrt(0.5f), 0, std::sqrt(0.5f)}, "round");
}

// What the studio and a running game make by chance must not change from one machine, or one version, to the next.
TEST(Random, TheFirstNumbersOfASeed) {
    Random chance(1986);
    // The order counts: the whole numbers below are drawn after these three from the same
    // generator.
    for (const float expected : {0.414975941f, 0.260924280f, 0.312660575f}) EXPECT_EQ(chance.uniform(), expected);
    for (const int expected : {854, 884}) EXPECT_EQ(chance.whole(1, 1000), expected);
}

TEST(Marks, NumbersConvertAndAbsentOnesReadAsTheDefault) {
    Marks car;
    car.mark("dyn");
    car.mark("hip", 0.95f);
    // This stores a const char*, not a std::string; marked<std::string>() has a branch of its own
    // for it.
    car.mark("kind", "taxi");
    EXPECT_TRUE(car.marked("dyn"));
    EXPECT_FALSE(car.marked("spot"));
    EXPECT_TRUE(car.marked("kind"));             // there is one
    EXPECT_EQ(car.marked("seat_slot", -1), -1);
    // Asked for as a double, the stored float is widened, so it equals double(0.95f) and not 0.95.
    EXPECT_EQ(car.marked("hip", 0.0), double(0.95f));
    EXPECT_EQ(car.marked<std::string>("kind"), "taxi");
    car.unmark("dyn");
    EXPECT_FALSE(car.has_mark("dyn"));
}

}  // namespace
