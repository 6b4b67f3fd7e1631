/*
 * Plays boats, aircraft, the tank and sinking cars through the real city and holds them to given
 * speeds, heights and places. One game serves the whole suite, so the fixture notes where each car
 * stands at the start and carries it back before each test. A test seats the player with sit_in,
 * steers through Car::touch_in or pressed keys, lets time pass with play or stage->frame, and then
 * reads the fields of car and player. Pedals and keys stay as set until something changes them,
 * and several tests build on that.
 */
#include "vehicles/car.h"

#include "characters/humanoid.h"
#include "city/world.h"
#include "core/constants.h"
#include "core/marks.h"
#include "game/played_game.h"
#include "pedestrians/ped.h"
#include "rules/fleet.h"
#include "rules/traffic.h"

#include "platform/random.h"
#include "platform/scene.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <map>

// By sea, by air, by tank, in the whole city without a screen.

namespace {

// Cars that a test adds are not in homes, so SetUp doesn't move them; a test that needs the place
// clear afterwards has to retire them itself.
class SpecialTest : public PlayedGame {
protected:
    struct Home { Vec3 at; float heading; };
    static inline std::map<Car*, Home> homes;    // where they wait when a game begins
    static void SetUpTestSuite() {
        PlayedGame::SetUpTestSuite();
        homes.clear();
        for (Car* car : alive(game->cars)) homes[car] = {car->position, car->heading};
    }
    // Cars are brought home and stopped before PlayedGame::SetUp runs, so that a speed left over
    // from the last test can't carry one off its place.
    void SetUp() override {
        ASSERT_TRUE(game->started) << "the studio has made no city yet: build/studio make";
        for (Ped* person : alive(game->peds)) person->retire();
        game->peds.clear();
        game->traffic._defer_ai = 0;
        for (Car* car : alive(game->cars))
            if (const auto home = homes.find(car); home != homes.end()) car->position = home->second.at, car->heading = home->second.heading, car->spd = car->lat = 0;
        PlayedGame::SetUp();
    }
    // touch_in belongs to the class, not to one car, so pedals left down would drive whatever the
    // next test sits in.
    void TearDown() override {
        Car::touch_in = {};
        for (const Key key : {Key::C, Key::E, Key::F, Key::SPACE}) press(key, false);
        if (me().car) me().exit_car(true);
        PlayedGame::TearDown();
    }

    // number counts down only on cars of this kind: the("heli", 1) passes the first helicopter,
    // which brings it to 0, and returns the second. With too few of them the result is null, which
    // ends the loop in TheyWaitAtTheirPlaces.
    static Car* the(const std::string& kind, int number = 0) {
        for (Car* car : alive(game->cars))
            if (car->kind == kind && number-- == 0) return car;
        return nullptr;
    }
    // Zeroing enter_t skips the climbing in that EveryoneGetsInAndOut waits out. A frame passes in
    // here, so whatever must hold exactly at the start, such as the height in over_the_bay, is set
    // afterwards.
    static void sit_in(Car* car) {
        me().enter_car(car);
        me().enter_t = 0;
        stage->frame();
    }
    // The pedals stay down after the return, so a play that follows goes on with the same ones;
    // drive({}, ...) lets them go.
    static void drive(Pedals pedals, float seconds) {
        Car::touch_in = pedals;
        play(seconds);
    }
    static Car* over_the_bay(const std::string& kind, float height) {
        Car* const car = game->traffic._add_car({2400, 0, 0}, PI, {1, 1, 1}, "parked", kind);
        sit_in(car);
        car->position.y = height;
        return car;
    }
};

}  // namespace

TEST_F(SpecialTest, TheyWaitAtTheirPlaces) {
    EXPECT_EQ(game->fleet.boat_spots.size(), 12u);
    EXPECT_TRUE(the("ambulance") && the("firetruck") && the("police"));
    EXPECT_TRUE(the("heli", 0) && the("heli", 1) && the("plane") && the("glider") && the("tank"));
    for (const char* kind : {"boat", "heli", "plane", "glider", "tank", "ambulance", "firetruck", "police"})
        for (int k = 0; Car* const car = the(kind, k); ++k) {
            // Craft that over_the_bay left at x = 2400 in another test have no home to check.
            if (car->position.x > 2000) continue;
            const Vec3 before = car->position;
            play(0.5f);
            // A boat may drift 0.3 m, the others no more than 2 cm. std::string makes this compare
            // the text; two bare pointers would be compared by address.
            EXPECT_LT(length(car->position - before), kind == std::string("boat") ? 0.3f : 0.02f) << kind << " " << k << " stands still at " << before.x << " " << before.z;
            // The probe is 1.2 m tall around a point 1.3 m up, so it spans 0.7 to 1.9 m and misses
            // the ground. It is 10 cm slimmer on each side and 15 cm shorter at each end than the
            // hull, so mere touching doesn't count.
            const Transform box{basis(Vec3{0, car->heading, 0}), car->position + UP * 1.3f};
            for (const Hit& hit : physics::overlaps(Solid::box({2 * car->hull.x - 0.2f, 1.2f, 2 * car->hull.y - 0.3f}), box, C::L_WORLD | C::L_CAR | C::L_PROP, 8, {car}))
                ADD_FAILURE() << kind << " " << k << " at " << before.x << " " << before.y << " " << before.z << " stands in " << hit.body->name << " " << hit.deep;
        }
}

TEST_F(SpecialTest, NothingKeepsTheHelicoptersDown) {
    for (const int number : {0, 1}) {
        Car* const heli = the("heli", number);
        sit_in(heli);
        const float low = heli->position.y;
        drive({0, 0, true}, 4);
        EXPECT_GT(heli->position.y, low + 15) << "at " << heli->position.x << " " << heli->position.z;
        me().exit_car(true);
    }
}

TEST_F(SpecialTest, EachMovesAsItsKindDoes) {
    // Within 4 per cent: 38 passes from 36.48 to 39.52. The tolerance takes its sign from should,
    // which must therefore be positive; hence -car->spd for going backwards.
    const auto near = [](float is, float should, const char* what) { EXPECT_NEAR(is, should, 0.04f * should) << what; };
    Car* car = over_the_bay("heli", 60);
    car->rotor = 1;
    drive({1, 0, false}, 8);
    near(car->spd, 38, "helicopter forwards");
    press(Key::S, true), drive({}, 9), press(Key::S, false);
    near(-car->spd, 12, "backwards");
    const float low = car->position.y, faces = car->heading;
    drive({0, 0, true}, 2), near(car->alt_v, 9, "up");
    EXPECT_GT(car->position.y, low + 10);
    drive({0, 1, false}, 1);
    const float from = car->heading;
    // The pedals still hold, so this is one more second of the same turn, and the difference in
    // radians is the rate per second.
    play(1), near(car->heading - from, 1.2f, "turning");
    EXPECT_GT(car->heading, faces);
    me().exit_car(true);

    car = over_the_bay("plane", 100);
    car->spd = 50, car->thr_set = 1;
    drive({1, 0, false}, 25);
    near(car->spd, 65.5f, "plane, level");
    drive({1, 1, false}, 1);
    const float turned_from = car->heading;
    play(1), near(car->heading - turned_from, 0.55f, "plane, turning");
    me().exit_car(true);

    car = over_the_bay("glider", 100);
    car->spd = 14;
    drive({}, 1);
    const float high = car->position.y;
    play(5), near((high - car->position.y) / 5, 1, "glider sinks");
    me().exit_car(true);

    Car* const boat = game->fleet.boat_spots[0].first.get();
    ASSERT_TRUE(boat);
    boat->position = {2200, C::SEA_Y, 0}, boat->heading = PI;
    sit_in(boat);
    drive({1, 0, false}, 25);
    near(boat->spd, 32, "boat");
    me().exit_car(true);

    Car* const tank = the("tank");
    sit_in(tank);
    tank->heading = PI / 2;
    tank->mark(marks::HARNESS_DRIVE);
    drive({1, 0, false}, 0.1f);
    int shells = 0;
    // 1560 frames are 26 s, and a shell every 156 of them makes ten. tank_fire is asked after each
    // frame, so its own reloading sets the pace, not this loop.
    for (int i = 0; i < 60 * 26; ++i) stage->frame(), shells += tank->tank_fire();
    EXPECT_EQ(shells, 10) << "a shell every 2.6 s";
    const float aimed = tank->model->find("Turret")->rotation.y;
    EXPECT_GT(std::abs(aimed), 0.3f);
    // No frame passes between the swap and the look, so the turret can't aim anew: the far model
    // must have taken over the same angle.
    tank->swap_tier("far");
    EXPECT_EQ(tank->model->find("Turret")->rotation.y, aimed) << "from afar, too";
}

TEST_F(SpecialTest, AircraftSlideAlongWallsAndBreakOnTheGround) {
    // slant is the wall's turn from square on: 0 is met head-on, 0.9 is about 52 degrees.
    struct { const char* kind; float speed, slant; } const CASES[] = {{"glider", 14, 0.9f}, {"glider", 14, 0}, {"plane", 45, 0.9f}, {"heli", 30, 0.9f}};
    for (const auto& [kind, speed, slant] : CASES) {
        Car* const car = over_the_bay(kind, 60);
        Body* const wall = game->add<Body>("Wall");
        wall->moves = Body::NEVER;
        wall->add_shape("", Solid::box({120, 200, 4}));
        wall->position = car->position + car->fwd() * 40;
        wall->rotation.y = car->heading + slant;
        car->spd = speed, car->thr_set = 1, car->rotor = 1;
        // At 14 m/s the glider needs about 3 s for the 40 m to the wall, so after 5 s it has met
        // it, and the next second shows whether it still gets on.
        drive({1, 0, false}, 5);
        const Vec3 from = car->position;
        drive({1, 0, false}, 1);
        EXPECT_EQ(car->hp, Car::MAX_HP) << kind;
        EXPECT_GT(length(level(car->position - from)), 10) << kind << " flies on along it";
        wall->retire();
        if (kind == std::string_view("plane")) {             // without a motor it falls at 21.6 m/s
            car->position = game->world->free_ground(SQUARE, 20) + UP * 30;
            car->spd = car->thr_set = 0;
            drive({}, 4);
            EXPECT_NEAR(car->hp, Car::MAX_HP - 173, 5);
        }
        me().exit_car(true);
        stage->frame();
    }
}

// From the quay, from the water, on the roof: in by F, out by F, and he stands where he should.
TEST_F(SpecialTest, EveryoneGetsInAndOut) {
    struct { const char* kind; int number; bool swims; } const CASES[] = {{"boat", 0, false}, {"boat", 1, true}, {"heli", 0, false}, {"glider", 0, false}, {"plane", 0, false}, {"tank", 0, false}};
    for (const auto& c : CASES) {
        Car* const car = c.kind == std::string("boat") ? game->fleet.boat_spots[size_t(c.number)].first.get() : the(c.kind, c.number);
        ASSERT_TRUE(car) << c.kind;
        const Vec3 stood = car->position;
        Vec3 from = car->exit_point(0) + (car->exit_point(0) - car->position) * 0.3f;
        if (c.kind == std::string("boat")) {
            const Vec2 edge = game->fleet.boat_spots[size_t(c.number)].second;
            from = {edge.x, game->world->ground_base(edge.x, edge.y) + 0.1f, edge.y};
            // Mirrors the quay point through the boat: with the boat at x = 10 and the edge at 7
            // he starts at 13, on the water side.
            if (c.swims) from = car->position * 2 - from, from.y = C::SEA_Y - 1.4f;
        }
        put(from + (c.swims ? Vec3{} : UP * 0.1f), 0);
        play(0.5f);
        const float height = me().position.y;
        press(Key::F, true), press(Key::F, false);
        stage->frame(1 / 60.0f, 3);
        ASSERT_EQ(me().car.get(), car) << c.kind << " from " << me().position.x << " " << me().position.y << " " << me().position.z << " to " << stood.x << " " << stood.y << " " << stood.z;
        float least = 100;
        for (int i = 0; i < 60 * 4 && me().enter_t > 0; ++i) stage->frame(), least = std::min(least, me().position.y);
        EXPECT_EQ(me().enter_t, 0) << c.kind;
        EXPECT_GT(least, std::min(height, car->position.y) - 0.6f) << c.kind << ": nobody drops through the floor";
        play(1);
        EXPECT_LT(length(level(car->position - stood)), 0.3f) << c.kind << " waits";
        press(Key::F, true), press(Key::F, false);
        // 0.4 s in he is still climbing out, the moment that shows where he puts his feet; the 2.6
        // s after it finish the exit.
        play(0.4f);
        if (c.kind == std::string("boat") && !c.swims) { EXPECT_GT(me().hum->world_place().origin.y, car->position.y + 1) << "he stands on the seat, not in it"; }
        play(2.6f);
        EXPECT_FALSE(me().car) << c.kind << " lets him out";
        EXPECT_EQ(me().exit_t, 0) << c.kind;
        if (!c.swims) { EXPECT_NEAR(me().position.y, height, 0.6f) << c.kind << ": back where he came from"; }
        EXPECT_LT(length(level(me().position - car->position)), 12) << c.kind;
    }
}

// Out of the boat onto the yacht's landing, and up its stair.
TEST_F(SpecialTest, YachtsAreBoardedByTheirStairs) {
    const auto ladders = scene::all_marked(marks::YACHT_BOARDING);
    ASSERT_FALSE(ladders.empty());
    Car* const boat = game->fleet.boat_spots[0].first.get();
    for (const Node* ladder : ladders) {
        const Transform yacht = ladder->world_place();
        const Vec3 pad = ladder->marked(marks::PAD, NOWHERE), aside = unit(level(pad - yacht * Vec3{0, 0, -1.2f})), up = -yacht.basis.z;
        boat->position = pad + aside * 2.4f, boat->position.y = C::SEA_Y, boat->heading = heading_of(up), boat->spd = boat->lat = 0;
        sit_in(boat);
        play(0.5f);
        press(Key::F, true), press(Key::F, false);
        play(2.5f);
        EXPECT_FALSE(me().car) << "at " << pad.x << " " << pad.z;
        EXPECT_LT(length(me().position - pad), 0.5f) << "he stands on the landing at " << pad.x << " " << pad.z;
        me().cam_yaw = heading_of(up) + PI;
        press(Key::W, true), play(1.3f), press(Key::W, false);
        EXPECT_GT(me().position.y, pad.y + 1) << "and climbs to the deck at " << pad.x << " " << pad.z;

        const Vec3 bow = yacht.basis * Vec3{0, 0, 5.6f};         // too far from the ladder: over the rail
        boat->position = pad + aside * 1.2f + bow, boat->position.y = C::SEA_Y;
        sit_in(boat);
        play(0.5f);
        press(Key::F, true), press(Key::F, false);
        play(2.5f);
        EXPECT_NEAR(me().position.y, yacht.origin.y + 1.75f, 0.1f) << "from the bow at " << pad.x << " " << pad.z;
    }
}

// Off the quay: who gets out in time swims, who stays drowns.
TEST_F(SpecialTest, CarsSinkNoseFirst) {
    // The strip reaches from x = 58, where the cars start, to 80, and from 0.6 to 1.6 m up. The
    // search steps down from z = -16 and tries -32 last.
    const auto barred = [](float z) { return !physics::overlaps(Solid::box({22, 1, 2.6f}), {{}, {69, 1.1f, z}}, C::L_WORLD | C::L_PROP, 1).empty(); };
    float z = -16;                               // of a way over the square on which nothing stands
    while (barred(z)) ASSERT_GT(--z, -33);
    // leaves counts from when the car begins to drown, and the loop below ends after 3 s. So with
    // 9 nobody presses F and the moto must lose its rider by itself; with 100 he stays to the end,
    // and the check for less than 10 tells the two apart.
    struct { const char *what, *kind; float speed, leaves; } const CASES[] = {         // m/s, s
        {"slowly, and out in time", "sedan", 8, 0.7f}, {"fast, and out in time", "sedan", 20, 0.1f}, {"nothing holds a rider", "moto", 14, 9}, {"stays", "sedan", 14, 100}};
    for (const auto& c : CASES) {
        // Goes through a copy of the list, as _remove_car may change the game's own.
        for (Car* const other : alive(std::vector(game->cars)))
            if (other->mode == "ai") game->traffic._remove_car(other);       // or they turn him off his way
        Car* const car = game->traffic._add_car({58, 0, z}, PI / 2, {1, 1, 1}, "parked", c.kind);
        me().health = 100;
        sit_in(car);
        // Speed and heading are set anew each frame, so no bump can slow or turn it for long.
        // drown_t is negative until it sinks; 600 frames give it 10 s, or 80 m at 8 m/s.
        for (int i = 0; i < 600 && car->drown_t < 0; ++i) car->spd = c.speed, car->heading = PI / 2, stage->frame();
        ASSERT_GE(car->drown_t, 0) << c.what << ", at " << car->position.x << " " << car->position.z;
        const float before = car->position.y;
        for (float t = 0; t < 3; t += 1 / 60.0f) {
            if (t >= c.leaves && me().car) press(Key::F, true), press(Key::F, false);
            stage->frame();
        }
        EXPECT_LT(car->position.y, before - 1) << c.what;
        EXPECT_GT(car->model->rotation.x, 0.05f) << c.what << ": its nose goes first";
        if (c.leaves < 10) {
            EXPECT_FALSE(me().car) << c.what;
            EXPECT_GE(me().swim_t, 0) << c.what;
            EXPECT_GT(me().health, 50) << c.what;
            // The handle turns empty once the car is gone; the bare pointer can't tell.
            const Handle<Car> sunk = car;
            play(8);
            EXPECT_FALSE(sunk) << c.what << ": nothing is left of it";
        } else {
            EXPECT_LE(me().health, 0) << c.what;
        }
    }
}

// Whoever turns all sticks at random harms himself at most.
TEST_F(SpecialTest, RandomPilotsEndInNoHouse) {
    constexpr Key KEYS[] = {Key::W, Key::S, Key::A, Key::D, Key::SPACE, Key::C, Key::Q, Key::E};
    for (int pilot = 0; pilot < 6; ++pilot) {
        const char* const kind = pilot % 3 == 0 ? "plane" : pilot % 3 == 1 ? "heli" : "boat";
        Vec3 at = game->world->start_pos;
        if (kind == std::string("plane")) at = the("plane") ? the("plane")->position : at;
        if (kind == std::string("boat")) at = game->fleet.boat_spots[size_t(pilot) % 12].first.get() ? game->fleet.boat_spots[size_t(pilot) % 12].first.get()->position : at;
        Car* const car = game->traffic._add_car(at, float(pilot), {1, 1, 1}, "parked", kind);
        car->position = at;
        if (kind == std::string("boat")) car->position.y = C::SEA_Y;
        me().health = 100;
        sit_in(car);
        for (int i = 0; i < 60 * 30 && me().car && me().health > 0; ++i) {
            // One key changes between held and free every 40 frames, 45 times in 30 s. The range 0
            // to 7 must match the eight KEYS.
            if (i % 40 == 0) {
                const Key key = KEYS[luck.whole(0, 7)];
                press(key, !input::held(key));
                if (luck.uniform() < 0.3f) press(Key::W, true);
            }
            stage->frame();
            const Vec3 p = car->position;
            // One sum will do, since an infinite or undefined coordinate carries over into it.
            ASSERT_TRUE(std::isfinite(p.x + p.y + p.z)) << kind;
            ASSERT_GT(p.y, std::min(game->world->ground_base(p.x, p.z), C::SEA_Y) - 0.7f) << kind << " below ground at " << p.x << " " << p.z;
        }
        for (const Key key : KEYS) press(key, false);
        // Down, and out.
        for (int i = 0; i < 60 * 60 && me().car; ++i) {
            // Of each 900 frames he spends 0 to 700 going down and the rest moving on. C is up for
            // the last five of every 60, and F comes on the very last, so he tries to leave with C
            // released.
            const bool elsewhere = i % 900 > 700;            // this place is too small to get out
            press(Key::C, !elsewhere && i % 60 < 55);
            for (const Key key : {Key::W, Key::SPACE}) press(key, elsewhere);
            if (i % 60 == 59) press(Key::F, true), press(Key::F, false);
            stage->frame();
        }
        for (const Key key : KEYS) press(key, false);
        play(2);
        EXPECT_FALSE(me().car) << kind << " " << pilot << " lets nobody out at " << car->position.x << " " << car->position.y << " " << car->position.z;
        const Vec3 ends = me().position;
        // Dead, swimming, outside the blocks or more than 2 m up, as on a roof, are fair ends;
        // alive, dry and low within a block means inside a house.
        EXPECT_TRUE(me().health <= 0 || me().swim_t >= 0 || !game->world->in_block(ends.x, ends.z) || ends.y > game->world->ground_base(ends.x, ends.z) + 2) << kind << " ends in a house at " << ends.x << " " << ends.y << " " << ends.z;
        if (me().car) me().exit_car(true);
        car->retire();
        stage->frame();
    }
}

TEST_F(SpecialTest, ABoatRunsOntoTheBeachAndOffAgain) {
    const World& city = *game->world;
    float shore = -590, z = -300;
    while (!city.is_water(shore, 0)) shore -= 1;
    Car* const boat = game->fleet.boat_spots[0].first.get();
    boat->heading = PI / 2;
    // Moves the boat as it tests, so when the loop stops the boat already lies at its start, 40 m
    // out, with 120 m clear ahead.
    const auto lies_free = [&] {                 // no post and no parasol in its way
        boat->position = {shore - 40, C::SEA_Y + 0.5f, z};
        return city.is_sand(shore + 30, z) && !boat->blocked(boat->world_place(), {120, 0, 0});
    };
    while (!lies_free() && z < 200) z += 0.5f;
    ASSERT_LT(z, 200);
    sit_in(boat);
    drive({1, 0, false}, 12);
    EXPECT_TRUE(city.is_sand(boat->position.x, boat->position.z)) << "ashore, at " << boat->position.x - shore;
    EXPECT_LT(std::abs(boat->spd), 8) << "and slow";
    drive({-1, 0, false}, 15);
    EXPECT_TRUE(city.is_water(boat->position.x, boat->position.z)) << "afloat again, at " << boat->position.x - shore;
    EXPECT_LT(boat->spd, -3);
}

TEST_F(SpecialTest, TheTankCrossesAStreetOfParkedCars) {
    Car* const tank = the("tank");
    const std::vector<Vec2>& lane = game->world->lane(61, 0);
    const Vec2 from = lane[10], on = unit(lane[11] - from);
    tank->position = {from.x, 0.15f, from.y}, tank->heading = heading_of(on);
    std::vector<Car*> parked;
    // Turned 1.2 rad, about 69 degrees, they lie nearly across the lane. The farthest stands at 27
    // m, so the 35 m asked for below mean that the tank has passed all three.
    for (const float far : {14.0f, 20.0f, 27.0f}) parked.push_back(game->traffic._add_car(tank->position + tank->fwd() * far, tank->heading + 1.2f, {1, 1, 1}, "parked", "sedan"));
    const Vec3 began = tank->position;
    sit_in(tank);
    drive({1, 0, false}, 8);
    EXPECT_GT(length(tank->position - began), 35) << "past the last of them";
    for (Car* car : parked) EXPECT_LT(car->hp, 10);
    for (Car* car : parked) car->retire();
}

// Hung up on a mast, he can't land, but he needn't stay there for good.
TEST_F(SpecialTest, WhoIsCaughtInTheAirClimbsDown) {
    const Vec2 at = game->world->lane(61, 0)[20];
    Car* const heli = game->traffic._add_car({at.x, 0, at.y}, 0, {1, 1, 1}, "parked", "heli");
    sit_in(heli);
    heli->position.y = 12;
    Body* const mast = game->add<Body>("Mast");
    mast->moves = Body::NEVER;
    mast->layer = C::L_WORLD;
    mast->add_shape("", Solid::box({0.3f, 10, 0.3f}));
    // The mast's 10 m around a middle at 5.5 end at 10.5, below the helicopter at 12, which comes
    // down on it 2.6 m behind its own middle.
    mast->position = Vec3{at.x, 5.5f, at.y} - heli->fwd() * 2.6f;
    press(Key::C, true);
    play(5);
    EXPECT_GT(heli->position.y, 5) << "it hangs";
    press(Key::F, true), press(Key::F, false);
    play(3);
    EXPECT_FALSE(me().car);
    EXPECT_LT(me().position.y, 1.5f) << "he stands in the street";
    mast->retire(), heli->retire();
}
