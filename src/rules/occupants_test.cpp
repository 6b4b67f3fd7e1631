/*
 * Plays thefts and shots on crewed cars and checks where their people end up. A theft makes a Ped
 * for each occupant at once, in the order of the seats, but his body stays in the car until his
 * door is open; the tests therefore step the game in small pieces and watch the body apart from
 * the person. Shots are tried as rays at a bone, and those that meet whole glass are followed
 * through to the driver's death. The streets are emptied first, so that game->peds can be read as
 * those who came out.
 */
#include "rules/occupants.h"

#include "characters/humanoid.h"
#include "city/world.h"
#include "core/constants.h"
#include "core/marks.h"
#include "game/played_game.h"
#include "rules/traffic.h"
#include "vehicles/car.h"

class OccupantsTest : public PlayedGame {
protected:
    void SetUp() override {
        PlayedGame::SetUp();
        empty_the_streets();
        game->peds.clear();
    }
    Car* crewed(std::string_view kind, Vec3 at, int crew) {
        std::vector<Car*> near;                  // one that drives by would block a door
        for (Car* other : alive(game->cars))
            if (length(level(other->position - at)) < 15) near.push_back(other);
        // Removed in a second pass, so that the list of cars doesn't change while it is being
        // walked.
        for (Car* other : near) game->traffic._remove_car(other);
        Car* const car = game->traffic._add_car(at, 2.1f, {1, 1, 1}, "parked", std::string(kind));
        car->mark(marks::KEEP_CREW);
        car->spawn_crew(crew);
        play(0.2f);
        return car;
    }
};

TEST_F(OccupantsTest, WhoIsDraggedOutLandsByHisDoorAndIsOnAPavementSoon) {
    const std::vector<Vec2>& lane = game->world->lane(61, 0);
    const Vec2 there = lane[lane.size() / 2];
    Car* const car = crewed("sedan", {there.x, 0.2f, there.y}, 2);
    const Vec3 to_left = -car->right();
    const Garment worn = car->occ[0].get()->striking;
    // The thief has to stand at the left: with door_side 1, eject_occupant would send the driver
    // out by the right door too.
    put(car->exit_point(0) + UP * 0.1f, 0);
    ASSERT_TRUE(try_enter_car(*game));
    EXPECT_EQ(me().car.get(), car);
    std::vector<Ped*> out;
    for (Ped* one : alive(game->peds)) out.push_back(one);
    ASSERT_EQ(out.size(), 2u);
    EXPECT_EQ(Looks::alike(out[0]->hum->striking, worn), 1) << "in what he wore at the wheel";
    EXPECT_GT(dot(out[0]->position - car->position, to_left), 0.8f) << "the driver by the left door";
    EXPECT_LT(dot(out[1]->position - car->position, to_left), -0.8f) << "the other one by the right";
    // A person's position is beside the door from the start, while his body is still set into the
    // seat. Only the body's place tells when he leaves.
    const auto aside = [&](const Ped* one) { return std::abs(dot(one->hum->world_place().origin - car->position, to_left)); };
    const auto all_sit = [&] { return aside(out[0]) < 0.6f && aside(out[1]) < 0.6f; };
    EXPECT_TRUE(all_sit());
    float waited = 0;
    for (; all_sit() && waited < 4; waited += 0.05f) play(0.05f);
    EXPECT_GT(waited, 0.2f) << "he has to get to the door first";
    // pulled_out moves the body only once its time passes 0, and by then it has opened the door:
    // 0.1 s before that the door is at least half open, at 0 fully.
    EXPECT_GT(car->door_k[0], 0.5f) << "nobody comes through a shut one";
    EXPECT_GT(car->door_k[1], 0.5f);
    play(1);
    for (const Ped* one : out) EXPECT_TRUE(one->down_t > 0 && !one->dead);
    for (const Ped* one : out) {                 // later they may well cross a street
        int waits = 0;
        while (game->world->is_road(one->position.x, one->position.z) && ++waits < 60) play(1);
        EXPECT_LT(waits, 60) << one->position.x << " " << one->position.z;
    }
    me().exit_car(true);
    game->traffic._remove_car(car);
}

TEST_F(OccupantsTest, AllComeOutByTheFarDoorWhereTheDriversIsBlocked) {
    Car* const car = crewed("sedan", SQUARE + Vec3{8, 0, 4}, 2);
    Body* const wall = game->add<Body>("Wall");
    // The car's own +x points to its left, so the wall stands along the driver's side.
    wall->set_world(car->world_place() * Transform{{}, {1.5f, 1, 0}});
    wall->layer = C::L_WORLD;
    wall->add_shape("", Solid::box({0.3f, 2, 7}));
    put(car->exit_point(1) + car->right() * 0.5f + UP * 0.1f, 0);
    play(0.1f);
    // Both leave by the thief's door. The driver has the seat farther from it, so put_out sets him
    // 0.75 m further out and lets him wait 0.3 s longer.
    ASSERT_TRUE(try_enter_car(*game));
    while (me().enter_t > 0) {
        play(0.05f);
        EXPECT_EQ(car->door_k[0], 0);
    }
    int out = 0;
    for (const Ped* one : alive(game->peds)) {
        EXPECT_GT(dot(one->hum->bone_pos("Hips") - car->position, car->right()), 0.9f);
        ++out;
    }
    EXPECT_EQ(out, 2);
    me().exit_car(true);
    // crewed() marked the car to keep its crew; try_enter_car takes that mark off, and the seats
    // must still be empty after the thief has left.
    play(1.5f);
    EXPECT_TRUE(car->occ.empty()) << "nobody takes their seats by magic";
    wall->retire();
    game->traffic._remove_car(car);
    game->peds.clear();
}

TEST_F(OccupantsTest, ACarThatStillRollsDoesNotHurtWhomItIsStolenFrom) {
    const std::vector<Vec2>& lane = game->world->lane(61, 0);
    const Vec2 there = lane[lane.size() / 2];
    for (const float speed : {2.0f, 5.0f, 8.0f}) {
        Car* const car = crewed("sedan", {there.x, 0.2f, there.y}, 1);
        // Set after crewed() has played its 0.2 s, and just before the theft, so the car is still
        // beside the player. All three speeds are below the 12 m/s at which car_in_reach gives up.
        car->spd = speed;
        put(car->exit_point(0) + UP * 0.1f, 0);
        ASSERT_TRUE(try_enter_car(*game));
        Ped* const driver = game->peds.back().get();
        ASSERT_TRUE(driver);
        // pulled_out holds this mark from the first moment until the body has left the car, so the
        // loop covers the whole way out.
        while (driver->hum->has_mark(marks::SEAT_SLOT)) {
            EXPECT_EQ(driver->hp, 40) << speed;
            // His place is kept relative to the car. Left where he began, he would be 4 m behind
            // after half a second at 8 m/s.
            EXPECT_LT(length(level(driver->position - car->exit_point(0))), 1) << speed << ": comes out where the car is by then";
            play(0.05f);
        }
        // fall_beside deals 3 points: 40 - 3 = 37.
        EXPECT_EQ(driver->hp, 37) << speed << ": only from the fall";
        EXPECT_GT(driver->down_t, 1) << speed;
        me().exit_car(true);
        game->traffic._remove_car(car);
        game->peds.clear();
    }
}

TEST_F(OccupantsTest, WhatStandsBeforeTheMuzzleTakesTheShot) {
    Car* const car = crewed("sedan", SQUARE + Vec3{8, 0, 4}, 1);
    const Vec3 head = car->occ[0].get()->bone_pos("Head"), from = head - car->right() * 6;
    EXPECT_TRUE(ray_occupants(*game, from, car->right(), 8));
    Car* const van = game->traffic._add_car(car->position - car->right() * 3.5f, car->heading, {1, 1, 1}, "parked", "van");
    // No surface is passed in, so only the second ray, from the muzzle to the point hit, can find
    // the van. The same shot hit before the van came, which shows that nothing else stops it.
    play(0.1f);
    EXPECT_FALSE(ray_occupants(*game, from, car->right(), 8)) << "even if the eye looks past it";
    game->traffic._remove_car(car), game->traffic._remove_car(van);
}

TEST_F(OccupantsTest, ShotsReachHimThroughGlassAndOverOpenSides) {
    // The offsets start at the bone aimed at, with y up and z forward. The sedan's hips are behind
    // metal, with no pane on the way; a convertible lets shots through above the door, a
    // motorcycle anywhere.
    struct { const char *kind, *bone; Vec3 from; const char* pane; bool hit; } const CASES[] = {       // m beside him: x to his left
        {"sedan",       "Head",  {3, 0, 0},     "glass_l",     true},
        {"sedan",       "Head",  {0, 0.1f, 5},  "glass_front", true},
        {"sedan",       "Hips",  {3, 0, 0},     "",            false},
        {"convertible", "Head",  {3, 0.3f, 0},  "",            true},
        {"moto",        "Hips",  {3, 0, 0},     "",            true},
    };
    for (const auto& c : CASES) {
        Car* const car = crewed(c.kind, SQUARE + Vec3{8, 0, 4}, 1);
        Humanoid* const driver = car->occ.empty() ? nullptr : car->occ[0].get();
        ASSERT_TRUE(driver) << c.kind;
        const Vec3 at = driver->bone_pos(c.bone), from = at - car->right() * c.from.x + UP * c.from.y + car->fwd() * c.from.z;
        const OccupantHit hit = ray_occupants(*game, from, unit(at - from), 6);
        EXPECT_EQ(bool(hit), c.hit) << c.kind << " " << c.bone;
        EXPECT_EQ(hit.pane, c.pane) << c.kind << " " << c.bone;
        if (hit && hit.intact) {
            me().weapon_idx = 2;
            hit_seated_occupant(me(), hit, 24, unit(at - from));
            // 24 * 0.65 * 5 = 78 for a head behind glass, which leaves 22 of 100. The second shot
            // kills whether or not the pane still takes its share.
            EXPECT_NEAR(driver->marked("combat_hp", 100.0f), 100 - 24 * 0.65f * 5, 0.1f) << "glass takes its share";
            // Read before the fatal shot, which takes him out of the seat and puts a Ped with a
            // body of its own in his place.
            const float hips = driver->bone_pos("Hips").y;
            hit_seated_occupant(me(), hit, 24, unit(at - from));
            EXPECT_TRUE(car->occ.empty()) << "he falls out";
            const Ped& fallen = *game->peds.back().get();
            EXPECT_TRUE(fallen.dead);
            // keep_pose copies the seated bones and lifts the new body until its hips are as high
            // as they were in the car.
            EXPECT_NEAR(fallen.hum->bone_pos("Hips").y, hips, 0.1f) << "out of his seat, not from his feet";
        }
        game->traffic._remove_car(car);
    }
}
