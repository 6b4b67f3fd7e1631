/*
 * Puts a car and a person at measured places in a running game, sets speed, hit points or vertical
 * speed by hand, and checks what the car rules do to both. Some tests call run_over once with no
 * time passing and read what a recording person was dealt; others run frames and follow the real
 * body through flight, fall and getting up. The game and the player are shared between cases, so
 * people are retired and cars removed before the next case reuses the spot, and game->peds is
 * overwritten to leave just the person under test.
 */
#include "rules/car_harm.h"

#include "characters/humanoid.h"
#include "characters/ragdoll.h"
#include "core/constants.h"
#include "core/marks.h"
#include "game/played_game.h"
#include "pedestrians/gangster.h"
#include "rules/crime.h"
#include "rules/police.h"
#include "rules/traffic.h"
#include "vehicles/car.h"

// Stands in for a pedestrian and keeps the last blow instead of suffering it. The empty step
// leaves him exactly where the test put him, and since the override replaces Ped's own reaction it
// has to set car_cd itself.
struct Struck : Ped {
    float harm = 0;
    Vec3 thrown;
    void car_hit(float damage, Vec3 launch) override { harm = damage, thrown = launch, car_cd = 0.9f; }
    void step(float) override {}
};

// Does nothing until he is dead or brawling, so he can't walk out of the car's path beforehand;
// from then on the normal Ped step runs.
struct Waits : Ped {                             // for the car
    void step(float dt) override { if (dead || brawling()) Ped::step(dt); }
};

class CarHarmTest : public PlayedGame {
protected:
    static constexpr Vec3 AVENUE{-429, 0, 447};
    // Places someone 4 m ahead of the car's middle, shifted to its right by aside (negative is
    // left), with a body that can be thrown. It also replaces the list of pedestrians and moves
    // the player to 6 m beside AVENUE, so it has to come after any placing of the player that
    // should not last.
    static Waits* before(const Car& car, float aside = 0) {
        Waits* const one = game->add<Waits>("Struck");
        one->world = game->world;
        one->position = car.position + car.fwd() * 4 + car.right() * aside;
        one->path = {xz(one->position), xz(one->position) + Vec2{0, 1}};
        one->hum = one->add<Humanoid>()->setup("tb_street");
        game->peds = {one};
        put(AVENUE + Vec3{6, 0, 0}, 0);
        return one;
    }
};

TEST_F(CarHarmTest, CarsHurtWhomTheyTouchByTheirSpeed) {
    empty_the_streets();
    // Harm 0 marks a miss or a car too slow to hurt: 3 m/s costs 6 hit points, 2 m/s nothing. The
    // last number is the part of the throw along the car's heading.
    struct { const char* kind; float speed, ahead, aside, harm, forward; } const CASES[] = {       // m before and beside its middle; hit points; m/s
        {"sedan", 3, 2.4f, 0, 6, 3.3f},  {"sedan", 10, 2.4f, 0.5f, 45, 5.5f}, {"sedan", 20, 2.4f, 0, 90, 21}, {"sedan", 2, 2.4f, 0, 0, 0},
        {"sedan", 10, 2.4f, 1.6f, 0, 0}, {"bike", 6, 0.5f, 0.9f, 0, 0},       {"firetruck", 10, 3.3f, 0, 45, 5.5f},
    };
    for (const auto& c : CASES) {
        Car* const car = game->traffic._add_car(SQUARE + Vec3{20, 0, 0}, 0, {1, 1, 1}, "parked", c.kind);
        ASSERT_TRUE(car) << c.kind;
        Struck* const one = game->add<Struck>("Struck");
        one->position = car->position + car->fwd() * c.ahead + car->right() * c.aside;
        game->peds = {one};
        car->spd = c.speed;
        // With a dt of 0 nobody moves, so the outcome rests on the placing and the speed alone.
        game->car_harm.run_over(0);
        EXPECT_NEAR(one->harm, c.harm, 0.1f) << c.kind << " at " << c.speed << " m/s, " << c.aside << " m aside";
        EXPECT_NEAR(dot(one->thrown, car->fwd()), c.forward, 0.1f) << c.kind << " " << c.speed;
        // A hit leaves the car 88% of its speed, 20 m/s becoming 17.6; a miss must not slow it.
        EXPECT_NEAR(car->spd, c.speed * (c.harm > 0 ? 0.88f : 1), 0.01f) << "it pays for that";
        if (c.harm > 20) {
            const auto* const blood = car->model->child<Visual>("Mark");
            ASSERT_TRUE(blood) << c.kind;
            EXPECT_GT(dot(blood->world_place().basis.z, car->fwd()), 0.9f) << "its face shows ahead";
            // hull.y is half the car's length, so the stain has to sit within 0.35 m of the front
            // end.
            EXPECT_NEAR(dot(blood->world_place().origin - car->position, car->fwd()), car->hull.y, 0.35f) << c.kind;
            float steep = 1, flat = 0;           // its folds: how far they face the sky
            // Turned into world space, a normal has y near 1 on a level face and near 0 on an
            // upright one. The extremes start at the opposite ends so that the first normal
            // replaces them, and a spread above 0.5 shows that the mesh bends.
            for (const Vec3 n : blood->mesh->surfaces().front().normals) {
                const float up = (blood->world_place().basis * n).y;
                steep = std::min(steep, up), flat = std::max(flat, up);
            }
            EXPECT_GT(flat - steep, 0.5f) << c.kind << ": it lies on the bonnet as well as on the grille";
        }
        one->retire();
        game->traffic._remove_car(car);
    }
}

TEST_F(CarHarmTest, TheStruckFlyAheadNotUp) {
    empty_the_streets();
    // hips and feet are upper limits above the ground he stood on. far is the longest throw
    // allowed, and 0.4 of it the shortest: 22 accepts 8.8 to 22 m.
    struct { float speed, hips, feet, far; } const CASES[] = {{14, 1.9f, 1.9f, 22}, {28, 3.1f, 3.7f, 48}};   // m/s; m at the most
    for (const auto& c : CASES) {
        Car* const car = game->traffic._add_car(AVENUE, -0.33f, {1, 1, 1}, "parked", "sedan");
        Waits* const one = before(*car);
        const Vec3 stood = one->position;
        car->spd = c.speed, car->coast_t = 9;
        // Shifts the visible body 0.6 m from the position the rules work with, so a flight that
        // started from position would show up as a jump.
        one->hum->position.z = -0.6f;            // his body is behind, as of everybody who has just been set aside
        stage->frame();
        Vec3 seen = one->hum->bone_pos("Hips");
        float hips = 0, feet = 0;
        for (int frame = 0; frame < 240; ++frame) {
            stage->frame();
            // exchange hands back the hips of the frame before while storing the present ones, so
            // went is the movement of a single frame.
            const Vec3 went = one->hum->bone_pos("Hips") - std::exchange(seen, one->hum->bone_pos("Hips"));
            // At 14 m/s the limit is 28/60, about 0.47 m, which is less than the 0.6 m shift
            // above; a snap back to position would break it.
            EXPECT_LT(length(went), c.speed * 2 / 60) << "thrown from where one sees him, frame " << frame;
            hips = std::max(hips, one->hum->bone_pos("Hips").y - stood.y);
            feet = std::max(feet, one->hum->bone_pos("LeftFoot").y - stood.y);
        }
        EXPECT_TRUE(one->dead);
        EXPECT_LT(hips, c.hips) << c.speed;
        EXPECT_LT(feet, c.feet) << c.speed << ": nobody sees his soles";
        EXPECT_LT(one->hum->bone_pos("Hips").y - stood.y, 0.5f) << "he lies";
        EXPECT_NEAR(length(one->position - stood), c.far * 0.7f, c.far * 0.3f);
        play(4);
        int pools = 0;
        for (Visual* const pool : game->all<Visual>())
            if (pool->name == "BloodPool") {
                // Measured on the level from the hips, where the body came to rest, and not from
                // where he was struck. The pools are retired as they are counted, so the next
                // speed finds only its own.
                EXPECT_LT(length(level(pool->position - one->hum->bone_pos("Hips"))), 0.6f) << "blood gathers under him";
                ++pools, pool->retire();
            }
        EXPECT_EQ(pools, 1) << c.speed;
        one->retire();
        game->traffic._remove_car(car);
    }
}

TEST_F(CarHarmTest, WhoIsThrownIntoAFlowerTubGetsUpBesideIt) {
    empty_the_streets();
    const Vec3 tub{394.7f, 0, 566.8f};
    put(tub + Vec3{-6, 0.3f, 0}, 0);
    play(1);
    // This car is needed only because before() places its person relative to one; he is moved to
    // the tub straight afterwards.
    Car* const car = game->traffic._add_car(AVENUE, -0.33f, {1, 1, 1}, "parked", "sedan");
    Waits* const one = before(*car);
    one->hp = 400;
    one->position = tub + UP * 0.8f;
    // Looks for anything solid between 1.2 m and 0.25 m above his feet. Stopping short of the feet
    // keeps the ground he stands on from counting.
    const auto in_it = [&] { return bool(physics::ray(one->position + UP * 1.2f, one->position + UP * 0.25f, C::L_WORLD | C::L_PROP)); };
    stage->frame();
    ASSERT_TRUE(Ragdoll::start(one->hum, one, {0, 0, 0.2f}));
    one->rag_up_t = 2.6f;
    play(0.8f);
    // Still down at this point, with his hips held more than 0.4 m above the ground by the tub.
    // Without this check the later ones could pass for someone who had never been in it.
    EXPECT_GT(one->hum->bone_pos("Hips").y - game->world->ground_base(tub.x, tub.z), 0.4f) << "he lies in it";
    play(6.3f);
    EXPECT_FALSE(one->hum->ragdoll);
    EXPECT_FALSE(in_it()) << "and stands at " << one->position.x << " " << one->position.z;
    EXPECT_LT(length(level(one->position - tub)), 4);
    one->retire();
    game->traffic._remove_car(car);
}

TEST_F(CarHarmTest, WhoFallsBeforeASlowCarIsShovedAsideNotDrivenThrough) {
    empty_the_streets();
    for (const float aside : {-0.6f, 0.1f, 0.9f}) {
        Car* const car = game->traffic._add_car(AVENUE, -0.33f, {1, 1, 1}, "parked", "sedan");
        Waits* const one = before(*car, aside);
        car->coast_t = 9;
        for (int frame = 0; frame < 120; ++frame) {
            const Vec3 was = one->position;
            // Set again before each frame, because a hit takes speed from the car and it would
            // otherwise not keep pushing.
            car->spd = 6;
            stage->frame();
            const Vec3 off = one->position - car->position;
            EXPECT_LT(length(one->position - was), 0.3f) << "frame " << frame;
            // He is inside the car only if both distances fall within its half length and half
            // width, each drawn in by 0.1 m to allow for a touch at the edge.
            EXPECT_FALSE(std::abs(dot(off, car->fwd())) < car->hull.y - 0.1f && std::abs(dot(off, car->right())) < car->hull.x - 0.1f) << "frame " << frame;
        }
        EXPECT_TRUE(!one->dead && one->hp < 40);
        one->retire();
        game->traffic._remove_car(car);
    }
}

TEST_F(CarHarmTest, AThrownCarStrikesWhoeverStandsBelowIt) {
    empty_the_streets();
    Car* const car = game->traffic._add_car(SQUARE, 0, {1, 1, 1}, "parked", "sedan");
    const Vec3 ground = car->position;
    // lifted is the car's height above its resting place, below how far his feet are under it.
    // Being underneath is not enough: the car must also be moving up or down, and the kerb case
    // must stay harmless although it rises at 5 m/s.
    struct { const char* what; float lifted, below, rises, aside; bool struck; } const CASES[] = {           // m, m, m/s, m
        {"thrown up", 1, 1, 5, 0.6f, true},  {"comes down", 1, 1, -5, -0.6f, true}, {"hangs still", 1, 1, 0, 0, false}, {"far above him", 2.5f, 2.5f, -5, 0, false},
        {"beside him", 1, 1, -5, 1.5f, false}, {"rolls over a kerb with him in it", 0, 0.5f, 5, 0.4f, false},
    };
    for (const auto& c : CASES) {
        Struck* const one = game->add<Struck>("Struck");
        car->position = ground + UP * c.lifted;
        one->position = car->position + car->right() * c.aside - UP * c.below;
        game->peds = {one};
        car->y_vel = c.rises;
        game->car_harm.run_over(0);
        EXPECT_EQ(one->harm > 0, c.struck) << c.what;
        // The product is negative only if he is thrown towards the other side from where he stood,
        // that is, across under the car. With aside 0 it is zero and proves nothing.
        EXPECT_GE(dot(one->thrown, car->right()) * c.aside, 0) << "out from under it";
        one->retire();
    }
    game->traffic._remove_car(car);
}

TEST_F(CarHarmTest, ThePlayersCarSparesWhomHeTakesAlong) {
    struct Client : Gangster {
        int hits = 0;
        void car_hit(float, Vec3) override { ++hits, car_cd = 0.9f; }
        void step(float) override {}
    };
    empty_the_streets();
    put(SQUARE, 0);
    Car* const car = game->traffic._add_car(SQUARE, 0, {1, 1, 1}, "parked", "sedan");
    Client* const client = game->add<Client>("Client");
    // Well within the car's outline, so in the first round only his being an escort of the driver
    // can spare him.
    client->position = car->position + car->right() * 0.4f;
    client->escort = true;
    game->peds = {client};
    // The round with the player at the wheel has to come first: hits adds up over both, and the
    // hit in the second round sets car_cd.
    for (const bool his : {true, false}) {
        if (his) me().enter_car(car);
        else me().exit_car(true);
        car->spd = 10;
        game->car_harm.run_over(0);
        EXPECT_EQ(client->hits, his ? 0 : 1);
    }
    client->retire();
    game->traffic._remove_car(car);
}

TEST_F(CarHarmTest, NobodyChasesOnInFlames) {
    empty_the_streets();
    put(AVENUE + Vec3{0, 0, -30}, 0);
    // From no heat this gives max(0 + 2, 2) = 2 and so two stars at once. Without instant the rise
    // would be capped at 1.4, which is one star.
    game->crime.add_crime(2, 2, true);
    Car* const unit = game->police.spawn_police_at(AVENUE, -0.33f);
    play(0.1f);
    unit->spd = 12;
    unit->hp = 0.2f * Car::MAX_HP;
    play(3);
    ASSERT_TRUE(unit->fire_node);
    EXPECT_EQ(unit->mode, "parked");
    EXPECT_LT(std::abs(unit->spd), 0.5f);
    EXPECT_TRUE(unit->occ.empty());
    game->traffic._remove_car(unit);
    // Clears heat and stars, but leaves the times since the last crime and the last rise as they
    // are.
    game->crime.forget();
    game->police.dismiss();
}

TEST_F(CarHarmTest, AnExplodingCarThrowsWhoeverIsInItOrBesideIt) {
    empty_the_streets();
    struct { const char* what; float speed; bool inside; } const CASES[] = {{"stands", 0, true}, {"drives", 12, true}, {"has just got out", 0, false}};
    for (const auto& [what, speed, inside] : CASES) {
        Car* const car = game->traffic._add_car(AVENUE, -0.33f, {1, 1, 1}, "parked", "sedan");
        me().enter_car(car);
        me().enter_t = 0;
        stage->frame();
        if (!inside) me().exit_car();
        // With no armour the whole damage shows in health, so the 75 expected below means the
        // blast took 25.
        me().health = 100, me().armor = 0;
        car->spd = speed;
        car->hp = 0, car->mark(marks::INSTANT, true);
        stage->frame();
        // Taken after the frame of the explosion, since the driving car has moved on from AVENUE
        // by then.
        const Vec3 there = car->position;
        EXPECT_FALSE(me().car);
        if (inside) { EXPECT_NEAR(me().health, 75, 0.5f) << what; }
        play(0.7f);
        // Two looks at the head's height tell the story: below 1 m he has been knocked down, and
        // above 1.4 m three seconds later he is on his feet again.
        EXPECT_LT(me().hum->bone_pos("Head").y - me().position.y, 1) << what << ": upright in the fire";
        play(3);
        EXPECT_GT(me().hum->bone_pos("Head").y - me().position.y, 1.4f) << what;
        EXPECT_GT(length(level(me().position - there)), 5) << what << ": clear of the flames";
        // Checked a second time after he has got up, so that neither the landing nor the flames
        // may have cost him more.
        if (inside) { EXPECT_NEAR(me().health, 75, 1) << what; }
        game->traffic._remove_car(car);
    }
}

TEST_F(CarHarmTest, WhoHasDiedInItStaysInTheWreck) {
    // Held by handle, because the wreck may be gone by the end; the last line removes it only if
    // it still exists.
    const Handle<Car> car = game->traffic._add_car(AVENUE, -0.33f, {1, 1, 1}, "parked", "sedan");
    me().enter_car(car.get());
    me().enter_t = 0;
    play(0.1f);
    me().armor = 0;
    // Far more than his full health, so he is dead before the car blows up. The order matters: a
    // living driver would be thrown out, as the test above expects.
    me().damage(500);
    car.get()->hp = 0, car.get()->mark(marks::INSTANT, true);
    play(1);
    EXPECT_TRUE(me().car) << "he stands beside it";
    play(4);
    EXPECT_FALSE(me().car);
    EXPECT_EQ(me().health, 100) << "and wakes up at the hospital";
    EXPECT_GT(length(me().position - AVENUE), 20);
    if (car) game->traffic._remove_car(car.get());
}
