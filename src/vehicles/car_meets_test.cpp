/*
 * Plays short scenes of the running game on one street and measures what collisions, shots and
 * blasts do to cars and people. The fixture empties the city and stores a start point and a
 * direction in from and ahead, and its helpers place cars and people in metres along that line. A
 * test usually seats the player with sit_in, sets speeds directly or through Car::touch_in, runs
 * frames, then reads speed, hit points and positions. As sit_in puts its car on the same spot, a
 * test that loops has to let the player out and take the cars away before the next round.
 */
#include "vehicles/car.h"

#include "characters/humanoid.h"
#include "characters/ragdoll.h"
#include "city/world.h"
#include "effects/boom.h"
#include "effects/breakables.h"
#include "game/played_game.h"
#include "rules/crime.h"
#include "rules/garages.h"
#include "rules/police.h"
#include "rules/traffic.h"
#include "vehicles/car_damage.h"

#include "platform/random.h"

#include <algorithm>
#include <map>

// What cars meet on the longest straight street: people who stand and lie, other cars, bullets.

namespace {

class CarMeetsTest : public PlayedGame {
protected:
    // Picks the street after the city is emptied. from lies 12 m in from the edge's first point,
    // and ahead is a level unit vector towards its last.
    void SetUp() override {
        PlayedGame::SetUp();
        empty_the_streets();
        clear_away();
        float longest = 0;
        for (const Layout::Edge& edge : game->world->edges) {
            const Vec2 a = edge.pts.front(), way = edge.pts.back() - a;
            // An edge counts as straight if its two ends lie as far apart as it is long, within 2
            // m. One of 100 m whose ends are 97 m apart has a bend and is passed over, however
            // long it is.
            if (std::abs(length(way) - edge.len) > 2 || length(way) < longest) continue;
            longest = length(way);
            ahead = unit(Vec3{way.x, 0, way.y});
            from = Vec3{a.x, 0, a.y} + ahead * 12;
        }
    }
    // Car::touch_in is static, so a throttle left on here would drive the car of the next test.
    // The player leaves his car before the base class takes the game down.
    void TearDown() override {
        if (me().car) me().exit_car(true);
        Car::touch_in = {};
        PlayedGame::TearDown();
    }

    // The layer is tested bit by bit, so other bodies that Breakables holds, which are not debris,
    // stay where they are. Tests call this after exit_car, because the player's own car is retired
    // too.
    static void clear_away() {                   // all cars, and what has come off them
        for (Car* car : alive(game->cars)) car->retire();
        game->cars.clear();
        for (Body* body : Breakables::I->all<Body>())
            if (body->layer & C::L_DEBRIS) body->retire();
    }
    // far is in metres along the street from the start point, negative for behind it; turned is in
    // radians away from the street's direction. A heading of 0 looks along +z, hence atan2 with x
    // first.
    static Car* stand(const char* kind, float far, float turned = 0) {
        return game->traffic._add_car(from + ahead * far, std::atan2(ahead.x, ahead.z) + turned, {1, 0, 0}, "parked", kind);
    }
    // Setting enter_t to zero and running one frame leaves him seated at once, so that a test can
    // set the speed straight afterwards. The car stands at distance 0, on the start point.
    static Car* sit_in(const char* kind) {
        Car* const car = stand(kind, 0);
        put(car->position + UP, car->heading);
        me().enter_car(car), me().enter_t = 0;
        stage->frame();
        return car;
    }
    // Ped::step is withheld while he is unhurt, and with it whatever he would do on seeing a car.
    // Once he is dead, struck or limp the usual step runs again, so the fall itself is the game's
    // own.
    struct Dreamer : Ped {                       // who doesn't leap aside
        void step(float dt) override {
            if (dead || car_cd > 0 || hum->ragdoll) Ped::step(dt);
        }
    };
    // The path starts where he is to stand, and its second point, 1 m on, gives it a length. He
    // also joins game->peds, which crowd() empties and over which the tests retire people.
    static Dreamer* dream(Vec3 at) {
        Dreamer* const one = game->add<Dreamer>("Dreamer");
        one->world = game->world;
        one->path = {{at.x, at.z}, {at.x, at.z + 1}};
        one->hum = one->add<Humanoid>()->setup("tb_street");
        one->_stand_at(one->path[0]);
        game->peds.push_back(one);
        return one;
    }
    // Nine of them, three in a row.
    static void crowd(const Car& car, float rows) {
        game->peds.clear();
        // i / 3 is a whole-number division and gives the row, i % 3 - 1 the place in it. With rows
        // of 1.2 m, i = 5 stands in row 1, at 13.2 m ahead and 0.7 m to the right.
        for (int i = 0; i < 9; ++i) dream(car.position + ahead * (12 + float(i / 3) * rows) + car.right() * (float(i % 3 - 1) * 0.7f));
    }

    // Static because the helpers that use them are static; SetUp works them out afresh before each
    // test.
    static inline Vec3 from, ahead;
};

}  // namespace

// One police car stands close on his left, a little ahead, the other slantwise behind on his
// right. Four seconds of the W key must bring him more than 12 m along the street, which he can't
// do while wedged.
TEST_F(CarMeetsTest, GetsOutFromBetweenTwoThatWedgeHim) {
    Car* const his = sit_in("sedan");
    Car* const left = stand("police", 2, -0.1f);
    Car* const right = stand("police", -3.5f, 0.5f);
    left->position -= his->right() * 1.87f;
    right->position += his->right() * 2.8f;
    press(Key::W, true);
    play(4);
    press(Key::W, false);
    EXPECT_GT(dot(his->position - from, ahead), 12);
}

// A police car starts 5 m behind and 1.6 m to one side, then to the other, and has 600 frames,
// that is 10 s, to act. It has to strike at least twice, yet no single touch may last 1.5 s.
TEST_F(CarMeetsTest, PursuersStrikeAndLetGo) {
    for (const float beside : {-1.6f, 1.6f}) {
        Car* const his = sit_in("sedan");
        Car* const unit = stand("police", -5);
        unit->position += his->right() * beside;
        unit->make_police();
        game->crime.wanted = 2;
        int blows = 0;
        float touches = 0, longest = 0;          // s
        for (int ticks = 0; ticks < 600; ++ticks) {
            // Speed and heading are set again before each frame, since a blow would otherwise slow
            // or turn him and the pursuit would end at a standstill.
            his->spd = std::max(his->spd, 10.0f), his->heading = heading_of(ahead);          // he holds his line
            stage->frame();
            const bool now = unit->gap_to(*his) < 0.15f;
            // A blow is counted in the first frame of a touch, while touches is still 0, so this
            // has to come before the next line. Ten frames in contact are one blow; a gap of one
            // frame makes the next contact a new one.
            blows += now && touches == 0;
            touches = now ? touches + 1 / 60.0f : 0;
            longest = std::max(longest, touches);
        }
        EXPECT_GE(blows, 2) << beside;
        EXPECT_LT(longest, 1.5f) << beside << ": it clings to his corner";
        // The wanted level goes before the cars do, so that the second round starts from a clean
        // state.
        game->crime.forget();
        game->traffic._remove_car(unit);
        me().exit_car(true);
        game->traffic._remove_car(his);
    }
}

TEST_F(CarMeetsTest, PeopleAreNoWall) {
    // A standing crowd may cost much of the speed, people on the ground hardly any: the sedan at
    // 28 m/s must keep 8.4, the van at 20 must keep 19.
    struct { const char* kind; float speed; bool lying; float keeps; } const CASES[] = {       // m/s; part of its speed, at least
        {"sedan", 12, false, 0.3f}, {"sedan", 28, false, 0.3f}, {"firetruck", 20, false, 0.3f}, {"moto", 20, false, 0.6f}, {"tank", 12, false, 0.3f},
        {"sedan", 8, true, 0.95f},  {"van", 20, true, 0.95f},   {"moto", 12, true, 0.95f},
    };
    for (const auto& c : CASES) {
        Car* const car = sit_in(c.kind);
        crowd(*car, c.lying ? 4 : 1.2f);
        if (c.lying) {
            // They are struck down while the car still stands, each in a random direction, and get
            // two seconds to come to rest before it is given its speed.
            for (Ped* one : alive(game->peds)) one->hit(999, {luck.uniform(-1, 1), 0.3f, luck.uniform(-1, 1)}, 3);
            play(2);
        }
        car->spd = c.speed;
        float least = c.speed, fastest = 0, longest = 0;
        std::map<const Ragdoll*, float> dragged;             // s
        for (int frame = 0; frame < 300; ++frame) {
            // Gas is given just below the case's speed, so that the car is held near it and
            // doesn't race off, which would spoil the limits drawn from c.speed.
            Car::touch_in.throttle = car->spd < c.speed ? 1 : 0;
            stage->frame();
            least = std::min(least, car->spd);
            for (const Ragdoll* limp : alive(Ragdoll::live)) {
                for (const Body* limb : alive(limp->bodies)) fastest = std::max(fastest, length(limb->velocity));
                const Body* const hips = limp->bodies.front().get();
                // Dragged along means three things at once: hips low beside or under the car,
                // within about a metre of its hull, and moving with it. At 20 m/s the hips must do
                // more than 14; a body that merely slides after a blow soon falls below that.
                const bool along = hips->position.y < car->position.y + 0.5f && length(hips->position - car->position) < car->hull.y + 1 && length(hips->velocity) > 0.7f * car->spd;
                // The time runs per ragdoll and starts again from 0 as soon as one frame fails the
                // test, so longest is the longest unbroken drag.
                longest = std::max(longest, dragged[limp] = along ? dragged[limp] + 1 / 60.0f : 0);
            }
        }
        const std::string what = std::string(c.kind) + " at " + std::to_string(int(c.speed)) + (c.lying ? " over the fallen" : " through a crowd");
        ASSERT_EQ(me().car.get(), car) << what;
        EXPECT_GE(least, c.keeps * c.speed) << what;
        EXPECT_GT(car->hp, 0.9f * Car::MAX_HP) << what;
        // The limit grows with the car's speed: at 12 m/s no limb may reach 27.2 m/s, at 28 m/s
        // none may reach 52.8.
        EXPECT_LT(fastest, 1.6f * c.speed + 8) << what << ": nobody is shot off";
        EXPECT_LT(longest, 3) << what << ": nobody is dragged along for ever";
        for (Ped* one : alive(game->peds)) one->retire();
        me().exit_car(true);
        game->traffic._remove_car(car);
    }
}

// Thirty people are run over at speeds from 5 to 25 m/s, and their bodies are watched for six
// seconds: no limb may stand up by itself, none may sink into the ground, and whoever still lies
// limp at the end must lie flat and stretched out.
TEST_F(CarMeetsTest, WhoIsRunOverFallsAsALivingBodyCan) {
    constexpr const char *LEFT[] = {"LeftUpLeg", "LeftLeg", "LeftFoot", "LeftForeArm", "LeftHand"}, *RIGHT[] = {"RightUpLeg", "RightLeg", "RightFoot", "RightForeArm", "RightHand"};
    int limp = 0;
    for (int number = 0; number < 30; ++number) {
        // The round's number is the seed, so the place, the facing and the pace drawn from luck
        // are the same on each run and a failure can be repeated.
        luck = Random(uint64_t(number));
        const float fast = 5 + 20 * float(number) / 29;      // m/s
        Car* const car = sit_in("sedan");
        Dreamer* const one = dream(car->position + ahead * 8 + car->right() * luck.uniform(-0.8f, 0.8f));
        one->_face(luck.uniform(0, 2 * PI));
        if (number % 2) one->hum->action("x_getup_front", 0.97f, 0.01f);      // on all fours, as after the blow before
        else one->hum->speed = luck.uniform(0, 5);
        car->spd = fast;
        const auto at = [&](const char* bone) { return one->hum->bone_pos(bone); };
        const auto above_ground = [&](Vec3 place) { return place.y - game->world->ground_base(place.x, place.z); };
        float up = 0, longest = 0, deepest = 0;  // s, s, m
        for (int frame = 0; frame < 360; ++frame) {
            stage->frame();
            // Nothing is measured until he has gone limp, for an upright walker's limbs are held
            // by his animation.
            if (!one->hum->ragdoll) continue;
            bool stands = false;
            for (const auto& limbs : {LEFT, RIGHT}) {
                // Depth is the height above ground with its sign turned, so positive means sunk
                // in. From 4 cm on the bone is printed, below the 6 cm at which the test fails, to
                // show which limb and frame come near the limit.
                for (int i = 0; i < 5; ++i) if (const float d = -above_ground(at(limbs[i])); true) { if (d > 0.04f) printf("DEEP %d frame %d %s %.3f car %.1f at %.1f\n", number, frame, limbs[i], double(d), double(car->spd), double(length(car->position - at("Hips")))); deepest = std::max(deepest, d); }
                // Indices 2 and 4 are the foot and the hand, the ends of a leg and an arm; the
                // entry before each is the joint it hangs from, which gives the direction of the
                // last bone.
                for (const int end : {2, 4}) {
                    // A limb with a car within 15 cm of its end is propped up by it and may point
                    // upwards, so it isn't held against him.
                    const bool leans = !physics::overlaps(Solid::sphere(0.15f), {{}, at(limbs[end])}, C::L_CAR, 1).empty();
                    // Standing means that the end is over 40 cm up and the last bone points within
                    // about 45 degrees of straight up, 0.7 being the cosine.
                    stands |= !leans && above_ground(at(limbs[end])) > 0.4f && unit(at(limbs[end]) - at(limbs[end - 1])).y > 0.7f;
                }
            }
            // This counts just while the hips are on the ground; in the air or in a tumble a
            // raised limb is natural.
            up = stands && above_ground(at("Hips")) < 0.3f ? up + 1 / 60.0f : 0;
            longest = std::max(longest, up);
        }
        if (one->hum->ragdoll) {
            ++limp;
            const Vec3 hips = at("Hips"), spine = unit(at("Neck") - hips), legs = unit((at("LeftLeg") + at("RightLeg")) / 2 - hips);
            // Spine and legs both point away from the hips, so a straight body gives -1 and one
            // folded shut gives 1. The limit of -0.4 asks for an angle of more than about 114
            // degrees between them.
            EXPECT_LT(dot(spine, legs), -0.4f) << "folded double at " << fast << " m/s";
            EXPECT_LT(above_ground(hips), 0.3f) << "at " << fast << " m/s";
        }
        EXPECT_LT(longest, 0.4f) << "s that a limb stands by itself, at " << fast << " m/s";
        EXPECT_LT(deepest, 0.06f) << "m in the ground, at " << fast << " m/s";
        one->retire();
        me().exit_car(true);
        game->traffic._remove_car(car);
    }
    // The checks of the final pose run just for those still limp, so without enough of them the
    // test would pass while having looked at nobody.
    EXPECT_GE(limp, 20);
}

TEST_F(CarMeetsTest, LidsFlyNoHigherThanOverARoof) {
    for (int number = 0; number < 4; ++number) {             // three cars run into each other at 40 km/h
        luck = Random(uint64_t(number));
        Car* const car = sit_in("sedan");
        Car* const before = stand("police", 5.2f + 0.1f * float(number), float(number) * 0.4f);
        // The chained assignment gives both the player's car and the one behind it 11 m/s; the
        // police car in front stands still.
        car->spd = stand("sedan", -4.9f, float(number) * 0.2f)->spd = 11;
        play(0.1f);
        // The blow to both lids comes a tenth of a second into the crash, strong enough to take
        // them off while the cars are still pushing into each other.
        for (const char* lid : {"hood", "trunk"})
            for (Car* one : {car, before}) one->dmg_model().hit_part(lid, 9999, ahead, "crash");
        float highest = 0;
        for (int frame = 0; frame < 150; ++frame) {
            stage->frame();
            for (const Body* body : Breakables::I->all<Body>())
                if (body->layer & C::L_DEBRIS) highest = std::max(highest, body->position.y - game->world->ground_base(body->position.x, body->position.z));
        }
        // The lower limit proves that something did come loose and rise; without it the upper one
        // would hold even if no lid had flown.
        EXPECT_GT(highest, 0.3f);
        EXPECT_LT(highest, 2.2f) << "crash " << number;
        me().exit_car(true);
        // The lids of this crash have to go as well as the cars, or they would be measured again
        // in the next round.
        clear_away();
    }
}

TEST_F(CarMeetsTest, LooseThingsThrowNoRiderOff) {
    Car* const bike = sit_in("moto");
    const Vec3 size{1.7f, 0.3f, 0.2f};           // a bumper across the road
    // Turned to the bike's heading, the box lies with its 1.7 m side across the way, so the bike
    // can't slip past it.
    Breakables::I->spawn_debris(Mesh::box(size), size, 14, {basis(Vec3{0, bike->heading, 0}), bike->position + ahead * 12 + UP * 0.3f}, {}, {});
    bike->spd = 20;
    Car::touch_in.throttle = 1;
    play(2);
    EXPECT_EQ(me().car.get(), bike);
    // Staying on isn't enough: with full throttle for two seconds he must end up faster than the
    // 20 m/s he began with.
    EXPECT_GT(bike->spd, 20);
}

TEST_F(CarMeetsTest, ABinOnTheRoadSlowsNoCar) {
    const Vec3 size{0.5f, 0.92f, 0.5f};
    for (int k = 0; k < 16; ++k) {               // standing and lying, from one wing to the other
        Car* const car = sit_in("police");
        // k % 8 moves the bin from 0.9 m on the left to 0.85 m on the right in steps of 25 cm. For
        // k = 9 that is 0.65 m to the left.
        const Vec3 at = car->position + ahead * 16 + car->right() * (float(k % 8) * 0.25f - 0.9f) + UP * 0.5f;
        // Bins whose number divides by 3 stand upright, the others are tipped over by a quarter
        // turn; the growing yaw shows the car another side of them each time.
        Body* const bin = Breakables::I->spawn_debris(Mesh::box(size), size, 14, {basis(Vec3{k % 3 ? PI / 2 : 0, float(k) * 0.7f, 0}), at}, {}, {});
        car->spd = 18;
        Car::touch_in.throttle = 1;
        play(1.6f);
        // From 18 m/s the car has to gain over 10 in 1.6 s of full throttle, so even a short check
        // by the bin shows.
        EXPECT_GT(car->spd, 28) << k;
        bin->retire();
        me().exit_car(true);
        clear_away();
    }
}

TEST_F(CarMeetsTest, WhatACarKnocksAwayTumblesAndNeverFliesOverIt) {
    Car* const car = sit_in("sedan");
    const Vec3 size{0.6f, 0.5f, 1.8f};           // a row of deckchairs
    std::vector<Handle<Body>> row;
    for (int k = 0; k < 10; ++k)
        row.push_back(Breakables::I->spawn_debris(Mesh::box(size), size, 9, {{}, car->position + ahead * (12 + 4 * float(k)) + car->right() * (0.3f - 0.2f * float(k % 4)) + UP * 0.3f}, {}, {}));
    car->spd = 20;
    Car::touch_in.throttle = 1;
    float highest = 0;
    for (int frame = 0; frame < 210; ++frame) {
        stage->frame();
        for (const Body* chair : alive(row)) highest = std::max(highest, chair->position.y - game->world->ground_base(chair->position.x, chair->position.z));
    }
    // At least one chair must really be thrown up, or the limit on height below would say nothing.
    EXPECT_GT(highest, 0.5f);
    EXPECT_LT(highest, 2.8f);
}

TEST_F(CarMeetsTest, WhoeverLandsOnDeckchairsDrivesOn) {
    Car* const car = sit_in("sedan");
    int landed = 0, stay = 0;
    for (const Breakables::Item& chair : Breakables::I->items) {
        // The tests run from left to right, so landed counts just the unbroken loungers, and one
        // in twelve of these is tried: the 12th, the 24th and so on. A chair broken by an earlier
        // landing is no longer counted.
        if (chair.kind != "Lounger" || chair.broken || ++landed % 12) continue;
        car->position = chair.base;
        car->heading = chair.mxf.basis.x.x;      // any way
        car->spd = 15;
        play(1);
        // A car set down at 15 m/s that is still within 3 m of the chair after a second is taken
        // to be stuck.
        stay += length(car->position - chair.base) < 3;
    }
    // More than 100 loungers counted means at least eight landings, which gives the limit of three
    // its weight.
    EXPECT_GT(landed, 100);
    EXPECT_LE(stay, 3) << "but for those before a palm";
}

TEST_F(CarMeetsTest, WhoIsThrownAtAVanWalksAwayFromIt) {
    struct { const char* kind; float speed; } const CASES[] = {{"moto", 35}, {"dirt", 25}};        // each machine comes to lie against the van
    for (const auto& c : CASES) {
        Car* const bike = sit_in(c.kind);
        // The van stands broadside across the street, so the machine hits its long flank.
        Car* const van = stand("van", 10, PI / 2);
        bike->spd = c.speed;
        // Five seconds cover the flight over the handlebars, the fall and getting up again, all
        // before his place is taken.
        play(5);
        ASSERT_FALSE(me().car) << c.kind;
        const Vec3 there = me().position;
        float went = 0;
        // Two directions are tried and the better one counts, since the van or the machine may
        // rightly block one of them. A man caught between the two gets nowhere in either.
        for (const Key key : {Key::S, Key::A}) {
            press(key, true), play(1.5f), press(key, false);
            went = std::max(went, length(level(me().position - there)));
        }
        EXPECT_GT(went, 1) << c.kind;
        me().health = 100;
        game->traffic._remove_car(bike), game->traffic._remove_car(van);
    }
}

TEST_F(CarMeetsTest, WhoeverRamsHurtsBothAndPoliceCarsLess) {
    // least and most bound the points that the car he rams may lose: a sedan at least 60 and under
    // 200, a police car at least 8 and under 25, whether struck from behind or head-on.
    struct { const char* met; float turned, least, most; } const CASES[] = {{"sedan", 0, 60, 200}, {"police", 0, 8, 25}, {"police", PI, 8, 25}};    // hit points
    for (const char* mode : {"parked", "police"}) {
        for (const auto& c : CASES) {
            if (std::string_view(c.met) == "sedan" && std::string_view(mode) == "police") continue;
            Car* const car = sit_in("sedan");
            Car* const met = stand(c.met, 12, c.turned);
            met->mode = mode, met->chase.out_n = 1;          // its officers are out, so it stands
            if (met->mode == "police") game->police.units = {met};
            car->spd = 21;
            play(1.5f);
            const float lost = Car::MAX_HP - met->hp;
            // The lower bound is waived for a police car that is merely parked, which may come off
            // unhurt; a sedan and a police car on duty must lose at least c.least.
            EXPECT_GE(lost, met->mode == "police" || !met->is_police() ? c.least : 0) << mode << " " << c.met;
            EXPECT_LT(lost, c.most) << mode << " " << c.met;
            EXPECT_LT(car->hp, 300) << c.met;
            game->police.units.clear();
            me().exit_car(true);
            game->traffic._remove_car(car), game->traffic._remove_car(met);
        }
    }
}

TEST_F(CarMeetsTest, TrafficThatRunsIntoHimHurtsHisCar) {
    Car* const his = sit_in("sedan");
    Car* const traffic = stand("sedan", 10, PI);
    const Vec3 to = his->position;
    traffic->mode = "ai";
    // The route leads from the other car through the player's own place to 50 m behind it, so that
    // holding to it means driving into him.
    traffic->ai.seg = {{traffic->position.x, traffic->position.z}, {to.x, to.z}, {to.x - 50 * ahead.x, to.z - 50 * ahead.z}};
    traffic->ai.speed = traffic->spd = 14;
    traffic->ai.racing = true;                   // it doesn't look ahead
    me().shake = 0;
    float shaken = 0;
    // The shake is read after each frame and its peak kept, because by the end of the second it
    // may have died away.
    for (int frame = 0; frame < 60; ++frame) stage->frame(), shaken = std::max(shaken, me().shake);
    EXPECT_LT(his->hp, 330);
    EXPECT_GT(shaken, 0.3f);
}

TEST_F(CarMeetsTest, ABurningCarStaysWhereItIsAndAGaragePutsItOut) {
    Car* const traffic = stand("sedan", 30);
    traffic->mode = "ai";
    // With 60 hit points left the car catches fire, as the check after the next frames confirms. A
    // bullet would make a driver flee, but this car must stay at speed 0.
    traffic->hp = 60;
    play(0.2f);
    ASSERT_TRUE(traffic->fire_node);
    traffic->bullet_hit("door_l", traffic->position + UP, traffic->right(), 10);
    EXPECT_EQ(traffic->ai.speed, 0);

    Car* const his = sit_in("sedan");
    his->hp = 60;
    play(0.2f);
    ASSERT_TRUE(his->fire_node);
    const auto& places = game->world->specials;
    const auto garage = std::find_if(places.begin(), places.end(), [](const auto& place) { return place.type == "garage"; });
    ASSERT_NE(garage, places.end());
    // The car has to stand still on the pad before the garage is asked. The work takes its time,
    // so twelve seconds follow, after which 250 of the 1000 are gone and the car is whole.
    his->position = garage->pad, his->spd = 0;
    me().cash = 1000;
    game->garages._garages(1 / 60.0f);
    play(12);
    EXPECT_EQ(me().cash, 750);
    EXPECT_FALSE(his->fire_node || his->burnt);
    EXPECT_EQ(his->hp, Car::MAX_HP);
}

// The same shots are fired at him twice, in the car and then on foot 4 m beside it. In the car the
// metal takes the damage and he none; on foot it is the other way round.
TEST_F(CarMeetsTest, MetalShieldsHimFromTheArmysMachineGun) {
    Car* const tank = stand("tank", 20);
    for (const bool sits : {true, false}) {
        Car* const car = sit_in("sedan");
        if (!sits) me().exit_car(true), put(car->position + car->right() * 4, 0), play(0.2f);
        // Health and armour are added up, so a hit shows whichever of the two it is taken from.
        const float health = me().health + me().armor;
        const Vec3 from = tank->position + UP * 3, to = game->player_world_pos() + UP * (sits ? 0.6f : 1.0f);
        // The gun's cooldown is cleared before each shot, otherwise most of the twelve would not
        // be fired within one moment.
        for (int shot = 0; shot < 12; ++shot) tank->mg_cd = 0, tank->tank_mg(unit(to - from), tank);
        EXPECT_EQ(me().health + me().armor < health, !sits);
        EXPECT_EQ(car->hp < Car::MAX_HP, sits);
        if (sits) me().exit_car(true);
        game->traffic._remove_car(car);
    }
}

TEST_F(CarMeetsTest, TheArmysTankFlattensCarsButNotThoseOfThePolice) {
    put(from + ahead * 90, 0);
    game->crime.wanted = 5;
    for (const char* kind : {"sedan", "police"}) {
        Car *const tank = stand("tank", 0), *const met = stand(kind, 7.5f, 1.2f);
        tank->make_army(), game->police.units.push_back(tank);
        tank->spd = 8;
        play(3);
        // Both sides are compared, so the test fails if the sedan survives as well as if the
        // police car is crushed.
        EXPECT_EQ(met->hp > 200, met->is_police()) << kind;
        EXPECT_GT(dot(tank->position - from, ahead), 12) << "and it rolls on";
        game->traffic._remove_car(tank), game->traffic._remove_car(met);
    }
    game->crime.forget();
}

TEST_F(CarMeetsTest, AShellThrowsHimOnceAndTheLighterHisCarTheFarther) {
    struct { const char* kind; float speed, height; } const CASES[] = {{"sedan", 35.6f, 13}, {"firetruck", 17.5f, 2.2f}};        // m/s, m
    for (const auto& c : CASES) {
        Car* const car = sit_in(c.kind);
        game->boom->explode(car->position - ahead + UP * 0.6f, 2.8f);
        stage->frame();
        // The speed one frame after the blast is the throw itself. Any higher speed in the 2.5 s
        // that follow would mean a second push, which the check on fastest rules out.
        const float speed = car->spd;
        EXPECT_NEAR(speed, c.speed, 1) << c.kind;
        float height = 0, fastest = 0;
        for (int i = 0; i < 150; ++i) {
            stage->frame();
            height = std::max(height, car->position.y), fastest = std::max(fastest, car->spd);
        }
        EXPECT_LE(fastest, speed) << c.kind << ": nothing drives it in the air";
        EXPECT_FALSE(car->air) << c.kind;
        EXPECT_NEAR(height, c.height, 0.7f) << c.kind;
        me().exit_car(true);
        game->traffic._remove_car(car);
    }
}

TEST_F(CarMeetsTest, WhatOnlyOneWingMeetsTurnsACarAside) {
    struct { const char* what; float aside, slowest, fastest; } const CASES[] = {       // m from its middle; m/s soon after
        {"its whole nose", 0, 0, 5},
        {"one wing", 1.1f, 7, 15.5f},
        {"the other wing", -1.1f, 7, 15.5f},
    };
    for (const auto& c : CASES) {
        Car* const car = sit_in("sedan");
        Body* const post = game->add<Body>("Post");
        post->moves = Body::NEVER, post->layer = C::L_WORLD;
        post->add_shape("", Solid::box({0.8f, 2, 0.8f}));
        post->position = car->position + car->fwd() * 8 + car->right() * c.aside + UP;
        const float heading = car->heading;
        car->spd = 17;
        play(0.6f);
        // The absolute value is taken because the car may bounce back. For a wing, 7 says that the
        // post doesn't stop it and 15.5 that the blow still costs something of the 17 m/s.
        EXPECT_GE(std::abs(car->spd), c.slowest) << c.what;
        EXPECT_LE(std::abs(car->spd), c.fastest) << c.what;
        EXPECT_LT(std::abs(angle_between(car->heading, heading)), 0.8f) << c.what;
        post->retire();
        me().exit_car(true);
        clear_away();
    }
}

TEST_F(CarMeetsTest, WhoeverGivesGasGetsAlongASlantingWallAndSteersOffAnyOther) {
    // In the first two cases the wall itself has to turn the van, as he doesn't steer; in the last
    // two it stands square across and the steering must do it.
    struct { float slants, steer; } const CASES[] = {{0.8f, 0}, {-0.8f, 0}, {0, 1}, {0, -1}};
    for (const auto& c : CASES) {
        Car* const car = sit_in("van");
        Body* const wall = game->add<Body>("Wall");
        wall->moves = Body::NEVER, wall->layer = C::L_WORLD;
        wall->add_shape("", Solid::box({16, 2, 0.4f}));
        wall->position = car->position + car->fwd() * 5 + UP;
        wall->rotation.y = car->heading + c.slants;
        const float heading = car->heading;
        Car::touch_in = {1, c.steer, false};
        play(2.5f);
        // He starts from rest 5 m before the wall, and after 2.5 s of gas must have turned by over
        // 0.5 rad and still be moving, not be pressed against it.
        EXPECT_GT(std::abs(angle_between(car->heading, heading)), 0.5f) << c.slants << " " << c.steer;
        EXPECT_GT(car->spd, 2) << c.slants << " " << c.steer;
        Car::touch_in = {};
        wall->retire();
        me().exit_car(true);
        clear_away();
    }
}

TEST_F(CarMeetsTest, NobodyHangsBetweenAVanAndAWall) {
    for (int number = 0; number < 6; ++number) {
        luck = Random(uint64_t(number));
        Car* const car = sit_in("van");
        Body* const wall = game->add<Body>("Wall");
        wall->moves = Body::NEVER, wall->layer = C::L_WORLD;
        wall->add_shape("", Solid::box({16, 3, 0.4f}));
        wall->position = car->position + ahead * 8 + UP * 1.5f;
        wall->rotation.y = car->heading;
        // He stands 0.8 m before the middle of the wall, in the van's way, and is shifted by -0.4,
        // 0 or 0.4 m so that he is caught at the left, in the centre and at the right.
        Dreamer* const one = dream(car->position + ahead * 7.2f + car->right() * (0.4f * float(number % 3 - 1)));
        car->spd = number < 3 ? 7 : 12;
        Car::touch_in.throttle = 1;
        // The throttle stays down for the whole five seconds, so the van goes on pressing; even
        // then his hips must come down to below 0.6 m.
        play(5);
        EXPECT_TRUE(one->hum->ragdoll);
        EXPECT_LT(one->hum->bone_pos("Hips").y - game->world->ground_base(one->position.x, one->position.z), 0.6f) << number;
        Car::touch_in = {};
        one->retire(), wall->retire();
        me().exit_car(true);
        clear_away();
    }
}
