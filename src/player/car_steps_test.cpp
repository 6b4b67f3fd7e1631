/*
 * Plays the game frame by frame and watches the player get into cars and out again. One test
 * measures his limbs against the car's painted sheets and tyres while he is shot at; the other two
 * put obstacles about the car and check which door he takes, that he walks round the car instead
 * of through it, and that he reaches the seat or opens the door. They share car_beside, which sets
 * him and a parked car side by side. Each car and obstacle is retired at the end, as the next case
 * may use the same place.
 */
#include "characters/humanoid.h"
#include "city/world.h"
#include "core/constants.h"
#include "game/played_game.h"
#include "pose/pose_mod.h"
#include "rules/traffic.h"
#include "vehicles/car.h"

#include "platform/geometry.h"

#include <algorithm>

// Into ten kinds of car and out again: no limb may pass through their metal.

namespace {

constexpr const char* LIMBS[][2] = {
    {"Neck", "HeadTop_End"}, {"Hips", "Neck"}, {"LeftUpLeg", "LeftLeg"}, {"RightUpLeg", "RightLeg"}, {"LeftLeg", "LeftFoot"}, {"RightLeg", "RightFoot"},
    {"LeftArm", "LeftForeArm"}, {"RightArm", "RightForeArm"}, {"LeftForeArm", "LeftHand"}, {"RightForeArm", "RightHand"},
};

// Compares beginnings, so a material with something after the name counts too. Parts of other
// materials may be touched.
bool metal(const std::string& name) {
    for (const char* is : {"Paint", "TaxiYellow", "PoliceBlack", "PoliceWhite", "Tire"})
        if (name.starts_with(is)) return true;
    return false;
}

class CarStepsTest : public PlayedGame {
protected:
    // The limb that is furthest through a sheet of metal, and how far its end is beyond it, m. None: no limb is.
    struct Through { const char* limb = ""; float deep = 0; };
    // Takes each limb as a straight line between two bones and cuts it with each triangle of the
    // car's metal.
    static Through pierced(const Car& car) {
        Through worst;
        const PoseMod& pose = *me().hum->pose;
        for (const auto& limb : LIMBS) {
            const Vec3 a = pose._wpos(limb[0]), b = pose._wpos(limb[1]);
            for (const Visual* part : car.model->all<Visual>()) {
                if (!part->mesh) continue;
                // The two ends are brought into the part's own space, which is cheaper than moving
                // all its points into the world.
                const Transform inside = inverse(part->world_place());
                const Vec3 from = inside * a, way = inside * b - from;
                for (size_t k = 0; k < part->mesh->surfaces().size(); ++k) {
                    const auto material = part->in_effect(int(k));
                    if (!material || !metal(material->name)) continue;
                    const Surface& s = part->mesh->surfaces()[k];
                    for (size_t i = 0; i + 2 < s.indices.size(); i += 3) {
                        const Vec3 p = s.points[s.indices[i]], q = s.points[s.indices[i + 1]], r = s.points[s.indices[i + 2]];
                        const float met = ray_triangle(from, way, p, q, r);
                        // `met` is the share of the limb before the sheet; above 1 the limb ends
                        // short of it.
                        if (met > 1) continue;
                        // The limb's extent square to the sheet, times the shorter share on either
                        // side. A limb of 0.4 m that meets a sheet head-on at 0.9 is 0.04 m deep;
                        // one that slides along it counts for almost nothing.
                        const float deep = std::abs(dot(unit(cross(q - p, r - p)), way)) * std::min(met, 1 - met);
                        if (deep > worst.deep) worst = {limb[1], deep};
                    }
                }
            }
        }
        return worst;
    }
    // With `side` 1 the car is put to his right, so he stands at its left, where the driver sits;
    // with -1 he has to come from the other side. Both face the same way.
    static Car& car_beside(const char* kind, float side, Vec3 at = SQUARE) {
        put(at, 2.1f);
        stage->frame(1 / 60.0f, 10);
        Car* const car = game->traffic._add_car(me().position + C::right(me().heading) * (2.6f * side), me().heading, {0.9f, 0.25f, 0.3f}, "parked", kind);
        stage->frame();
        return *car;
    }
};

}  // namespace

TEST_F(CarStepsTest, NobodyPassesThroughMetal) {
    empty_the_streets();                         // nobody pushes him into the door
    constexpr float GRAZES = 0.03f;              // m
    struct { const char* kind; Vec3 at; } cases[] = {
        {"sedan", SQUARE}, {"taxi", SQUARE}, {"police", SQUARE}, {"convertible", SQUARE}, {"sports", SQUARE}, {"wedge", SQUARE},
        {"coupe", SQUARE}, {"gt", SQUARE}, {"van", SQUARE}, {"ambulance", SQUARE},
        {"sedan", {23, 0, 114}}, {"wedge", {23, 0, 114}}, {"van", {-418, 0, -523}},          // on slopes
    };
    for (auto& [kind, at] : cases)
        for (const float side : {1.0f, -1.0f}) {                 // he comes from the driver's side, and from the other one
            // The height is taken from the ground at each place, since the table gives 0 for the
            // slopes; 5 cm more keep him from starting in the ground.
            at.y = game->world->ground_base(at.x, at.z) + 0.05f;
            Car& car = car_beside(kind, side, at);
            // `left` is a reference to the player's own countdown, so it sinks as the frames run.
            // The 600 rounds end the loop if it never reaches 0.
            const auto watch = [&](const float& left, const char* way) {
                for (int i = 0; left > 0 && i < 600; ++i) {
                    // A hit sets off a reaction in the body, which must not push a limb through
                    // the door either.
                    if (i % 20 == 19) me().damage(1, {1, 0, 0});             // somebody shoots at him
                    stage->frame(1 / 60.0f, 2);
                    const Through metal = pierced(car);
                    EXPECT_LE(metal.deep, GRAZES) << kind << " at " << at.x << ": " << metal.limb << way << ", " << left << " s before its end";
                }
            };
            me().enter_car(&car);
            watch(me().enter_t, " on the way in");
            EXPECT_EQ(me().car.get(), &car) << kind;
            stage->frame(1 / 60.0f, 30);
            me().exit_car();
            watch(me().exit_t, " on the way out");
            EXPECT_FALSE(me().car) << kind;
            // The shots would otherwise add up over the 26 rides and kill him.
            me().health = 100, me().armor = 50;
            car.retire();
            stage->frame();
        }
}

TEST_F(CarStepsTest, HeWalksRoundToTheOtherDoorWhenHisIsBlocked) {
    Car& car = car_beside("sedan", 1);
    Body* const bench = game->add<Body>("Bench");
    // In the car's space the bench reaches from 1.3 to 2.1 m to the left and from 0.6 m behind the
    // middle to 1.2 m before it, where he would stand at the driver's door.
    bench->set_world(car.world_place() * Transform{{}, {1.7f, 0.6f, 0.3f}});
    bench->layer = C::L_WORLD;
    bench->add_shape("", Solid::box({0.8f, 1.2f, 1.8f}));
    put(car.world_place() * Vec3{1.6f, 0.1f, -1.8f}, car.heading);
    stage->frame();
    me().enter_car(&car);
    // Stops the test here if he has chosen the blocked door, since the rest is about the other
    // one.
    ASSERT_EQ(me().door_side, 1);
    while (me().enter_t > 1.85f) {
        const Vec3 before = me().position, at = inverse(car.world_place()) * before;
        // Outside the car's rectangle on at least one axis; hull.y is held against z, so it is
        // half the length.
        EXPECT_TRUE(std::abs(at.x) > car.hull.x || std::abs(at.z) > car.hull.y) << "through the car at " << at.x << " " << at.z;
        stage->frame();
        // No leap in a single frame: he has to walk the way, not be set down at its end.
        EXPECT_LT(length(me().position - before), 0.15f);
    }
    while (me().enter_t > 0) stage->frame();
    EXPECT_EQ(me().car.get(), &car);
    me().exit_car(true);
    bench->retire();
    car.retire();
}

TEST_F(CarStepsTest, HeGoesRoundWhatIsInTheWay) {
    // `at` and `size` are a wall in the car's space, none if the size is 0. `door` is the one he
    // should take, 0 the driver's; `most` is the limit in s for the whole entry; `parked` are
    // sedans so many metres ahead, or behind if negative; `from` is where he starts, if not where
    // car_beside puts him.
    struct { const char* when; Vec3 at, size; int door; float most; std::vector<float> parked = {}; Vec3 from = {}; } const CASES[] = {
        {"nothing", {}, {}, 0, 6},
        {"a wall before the car", {0, 1, 3.6f}, {6, 2, 0.4f}, 0, 6},
        {"a wall along the driver's side", {1.5f, 1, 0}, {0.3f, 2, 7}, 1, 4},
        {"a car before it, bumper to bumper", {}, {}, 0, 6, {4.9f}},
        {"one behind it", {}, {}, 0, 6, {-4.9f}},
        {"a row of cars", {}, {}, 1, 4, {4.9f, -4.9f}},
        {"a post at the driver's wing, as he stands before the car", {1.5f, 1, 2.9f}, {1, 2, 1}, 0, 6, {}, {-0.5f, 0, 2.9f}},
    };
    for (const auto& c : CASES) {
        // He starts at the far side from the driver, so door 0 means that he has found a way round
        // an end of the car.
        Car& car = car_beside("sedan", -1);
        Body* wall = nullptr;
        if (c.size.x > 0) {
            wall = game->add<Body>("Wall");
            wall->set_world(car.world_place() * Transform{{}, c.at});
            wall->layer = C::L_WORLD;
            wall->add_shape("", Solid::box(c.size));
            stage->frame();
        }
        std::vector<Car*> row;
        for (const float ahead : c.parked) row.push_back(game->traffic._add_car(car.position + car.fwd() * ahead, car.heading, {1, 1, 1}, "parked", "sedan"));
        stage->frame();
        if (c.from != Vec3{}) put(car.world_place() * c.from, car.heading), stage->frame();
        me().enter_car(&car);
        EXPECT_EQ(me().door_side, c.door) << c.when;
        EXPECT_LT(me().enter_t, c.most) << c.when;
        float widest = 0;
        // 900 frames at most, so that an entry that hangs fails the test instead of stopping it
        // for good.
        for (int i = 0; me().enter_t > 0 && i < 900; ++i) {
            stage->frame();
            widest = std::max(widest, car.door_k[c.door]);
            const Vec3 at = inverse(car.world_place()) * me().position;
            // The steps after the walk add up to 2.5 s in CarSteps: 0.45 + 0.45 + 0.42 + 0.55 +
            // 0.45 + 0.18. With more than that left he is still on his way, and has no business
            // inside the car's rectangle.
            EXPECT_TRUE(me().enter_t < 2.5f || std::abs(at.x) > car.hull.x || std::abs(at.z) > car.hull.y) << c.when << ": through the car at " << at.x << " " << at.z;
            // A small ball at chest height, 1 m above his feet. He and the car he enters are left
            // out, so walls and the parked cars count.
            const Transform chest{{}, me().position + UP};
            EXPECT_TRUE(physics::overlaps(Solid::sphere(0.1f), chest, C::L_WORLD | C::L_CAR, 1, {&me(), &car}).empty()) << c.when;
        }
        // The door he uses must really have swung open, and not only he have reached the seat.
        EXPECT_GT(widest, 0.9f) << c.when;
        me().exit_car(true);
        if (wall) wall->retire();
        for (Car* other : row) other->retire();
        car.retire();
        stage->frame();
    }
}
