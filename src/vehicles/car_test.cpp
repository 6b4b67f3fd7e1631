/*
 * Drives cars through the running city and checks entering and leaving, crashes, thrown riders,
 * camera and the behaviour of traffic. Each test starts from emptied streets, puts its cars on
 * known lanes, sets pedals, keys or speeds, steps the stage frame by frame and watches distances,
 * speeds and damage on the way. The city and the player are shared by all tests, so a test takes
 * away what it adds and gives back the health it costs. A small driver inside the fixture follows
 * lanes for the tests that need a long ride.
 */
#include "activities/side_content.h"
#include "characters/humanoid.h"
#include "city/city_life.h"
#include "city/world.h"
#include "core/constants.h"
#include "effects/breakables.h"
#include "frontend/hud.h"
#include "game/played_game.h"
#include "pedestrians/ped.h"
#include "rules/traffic.h"
#include "vehicles/car.h"
#include "vehicles/car_kinds.h"

#include "platform/camera.h"
#include "platform/print.h"
#include "platform/random.h"
#include "platform/visual.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <set>

// Cars in the whole city without a screen: driven by the player, and on their own.

namespace {

class CarTest : public PlayedGame {
protected:
    // The base has to run first, since it provides the game that is asked here. Without a city
    // this leaves early, and the check in each test's own setup reports it.
    static void SetUpTestSuite() {
        PlayedGame::SetUpTestSuite();
        if (!game->started) return;
        stage->frame(1 / 60.0f, int(game->world->park_spots.size()));             // one parked car a frame
        SideContent::I->races.clear();           // or whoever stops by a start takes part
    }
    void SetUp() override {
        ASSERT_TRUE(game->started) << "the studio has made no city yet: build/studio make";
        game->mode = "free";                     // the test before may have emptied the streets
        chances();
        game->traffic._defer_ai = 0;
        // The cars are told to go and the list is emptied as well; a frame then runs on the bare
        // streets before the test adds its own.
        for (Car* car : alive(game->cars)) car->retire();
        game->cars.clear();
        for (Ped* person : alive(game->peds)) person->retire();
        game->peds.clear();
        game->mode = "free";
        stage->frame();
    }
    // The pedals are static: left pressed, they would drive the car of the next test.
    void TearDown() override { Car::touch_in = {}; }

    // Sends press and release together; the game acts on them in the frames that follow, so a
    // frame has to run before the result is read.
    static void tap(Key key) {
        for (const bool pressed : {true, false}) input::send({.kind = Event::KEY, .key = key, .pressed = pressed});
    }

    // On a lane in the middle of town, with the player beside its door.
    static Car* stand_on(World::Lane lane, const std::string& kind) {
        // The heading is taken from this lane point to the next one, so lane.at may be the last
        // but one at most.
        const std::vector<Vec2>& way = game->world->lane(lane.edge, lane.dir);
        const Vec2 at = way[size_t(lane.at)], on = way[size_t(lane.at) + 1] - at;
        Car* const car = game->traffic._add_car({at.x, 0, at.y}, heading_of(on), {0.9f, 0.25f, 0.3f}, "parked", kind);
        // He stands 0.6 m farther out than the entry point, clear of the body and still within
        // reach of the door.
        me().position = car->entry_xf().origin - car->right() * 0.6f;
        return car;
    }

    // Steers after the middle of its lane, street after street, and slows down where the way bends.
    struct Chauffeur {
        // This is the lane whose end is also the end of the way; the two are moved on together,
        // and the stop at a red light relies on it.
        World::Lane lane;
        std::vector<Vec2> way;
        // Index of the way point that he is passing; it goes forward only, and back to 0 when the
        // way is renewed.
        size_t k = 0;
        int streets = 0;
        float widest = 0;                        // m off its way
        float sees = 0;                          // m ahead; 0: he knows the way by heart and meets nobody
        float waits = 0, backs = 0;              // s that he stands, and that he then makes room

        // To be called once before every frame: the waiting times count 1/60 s a call, and the
        // pedals it sets hold until the next one.
        void drive(const Car& car) {
            const auto here = game->world->lane(lane.edge, lane.dir);
            if (way.empty()) way.assign(here.begin() + lane.at, here.end());
            // With three points or fewer to go, the passed ones are dropped, and the turn and the
            // whole next lane are put behind the rest. Of 20 points with k at 17 the last three
            // remain, and k starts from 0 again. So there are points ahead to steer by at all
            // times.
            if (k + 3 >= way.size()) {
                const World::Lane next = game->world->next_lane(lane.edge, lane.dir);
                const auto after = game->world->lane(next.edge, next.dir);
                const auto turn = World::turn_curve(here, after);
                way.erase(way.begin(), way.begin() + long(k));
                way.insert(way.end(), turn.begin(), turn.end());
                way.insert(way.end(), after.begin(), after.end());
                lane = next, k = 0, ++streets;
            }
            // Walks on only while the next point is nearer than the present one, so a stretch of
            // street that comes close later or lay close before does not catch him.
            const Vec2 at = xz(car.position);
            while (k + 1 < way.size() && length(way[k + 1] - at) < length(way[k] - at)) ++k;
            widest = std::max(widest, length(way[k] - at));
            // Gives the angle from the car's nose to a point farther along, or to the last point
            // if the way is shorter than that.
            const auto bend = [&](size_t ahead) {
                const Vec2 to = way[std::min(k + ahead, way.size() - 1)] - at;
                return angle_between(car.heading, heading_of(to));
            };
            waits = std::abs(car.spd) < 0.3f ? waits + 1 / 60.0f : 0;
            // Whoever drives by heart backs up for 1 s after standing for 1 s, to get free of an
            // obstacle. Whoever looks ahead may be standing at a light or in a queue, so he waits
            // 20 s first and then backs for 2 s.
            if (waits > (sees > 0 ? 20 : 1)) waits = 0, backs = sees > 0 ? 2 : 1;
            if (backs > 0) {
                backs -= 1 / 60.0f;
                Car::touch_in = {-1, 0, false};
                return;
            }
            // By heart he takes 11 m/s, and 5 as soon as the eighth point ahead lies more than
            // 0.25 rad to one side.
            const float wanted = sees > 0 ? _pace_for_what_he_sees(car) : std::abs(bend(8)) > 0.25f ? 5.0f : 11.0f;
            // The throttle is the missing speed, full from 1 m/s on; the steering is full once the
            // third point ahead lies 0.4 rad aside.
            Car::touch_in = {std::clamp(wanted - car.spd, -1.0f, 1.0f), std::clamp(2.5f * bend(3), -1.0f, 1.0f), false};
        }

        // Bends, lights, cars and people on the next metres of his way.
        float _pace_for_what_he_sees(const Car& car) const {
            float pace = 16, far = 0;
            Vec2 here = xz(car.position);
            for (size_t i = k + 1; i + 1 < way.size() && far < sees; ++i) {
                const Vec2 in = way[i] - here, out = way[i + 1] - way[i];
                far += length(in);
                const float bend = std::abs(angle_between(heading_of(in), heading_of(out)));
                // Segment length over angle is the radius, and 4 m/s² is allowed both sideways and
                // for braking. Segments of 2 m that bend by 0.2 rad have a radius of 10 m: 6.3 m/s
                // in the bend itself, 11 m/s when it is still 10 m away.
                if (length(in) > 0.3f && bend > 0.02f) pace = std::min(pace, std::sqrt(4 * (length(in) + length(out)) / 2 / bend + 2 * 4 * far));
                // Brakes at 6 m/s² to stand 3 m short: an obstacle 15 m away allows 12 m/s. What
                // moves off in his own direction adds its speed, and what comes towards him adds
                // nothing.
                const auto stops = [&](float comes) { pace = std::min(pace, std::sqrt(2 * 6 * std::max(far - 3, 0.0f)) + std::max(comes, 0.0f)); };
                const Vec3 on{unit(out).x, 0, unit(out).y}, at{way[i].x, 0, way[i].y};
                for (const Car* other : alive(game->cars)) {
                    for (const float until : {0.0f, std::min(far / std::max(car.spd, 4.0f), 1.5f)}) {        // s: now, and when he gets there
                        // The other car is pushed along its heading to where it will be by then,
                        // and the way point is measured in that car's own axes, with 0.6 m to
                        // spare round its hull.
                        const Vec3 off = level(other->position + other->fwd() * (other->spd * until) - at);
                        if (other != &car && std::abs(dot(off, other->right())) < other->hull.x + 0.6f && std::abs(dot(off, other->fwd())) < other->hull.y + 0.6f)
                            stops(other->spd * dot(other->fwd(), on));
                    }
                }
                for (const Ped* person : alive(game->peds))
                    if (length(level(person->position - at)) < 1.5f) stops(0);
                here = way[i];
            }
            // At a red light he stops like everybody else.
            const float to_end = length(way.back() - xz(car.position)) - 9;
            // He halts 9 m before the end of the lane: with 36 m to go he may still do 18 m/s.
            // Once past that point the distance is held at 0 and he stands.
            if (to_end < sees && game->city->signal_for(lane.edge, game->world->lane_end_node(lane.edge, lane.dir)) > 0) pace = std::min(pace, std::sqrt(2 * 6 * std::max(to_end, 0.0f)));
            return pace;
        }
    };
};

}  // namespace

TEST_F(CarTest, EveryRoadVehicleIsEnteredDrivenThroughTownAndLeft) {
    const Vec2 middle = xz(game->world->start_pos);
    for (const CarKind& row : CAR_KINDS) {
        if (row.family != Family::ROAD && row.family != Family::TWO_WHEELS) continue;
        const std::string kind(row.kind);
        World::Lane lane = game->world->random_lane(middle, 0, 200, 2000);
        ASSERT_TRUE(lane);
        // A random place may be the last point of its lane, and setting up the car needs one more
        // after it.
        lane.at = std::min(lane.at, int(game->world->lane(lane.edge, lane.dir).size()) - 2);
        Car* const car = stand_on(lane, kind);
        ASSERT_TRUE(car->model) << kind;

        tap(Key::F);
        stage->frame(1 / 60.0f, 5);
        ASSERT_EQ(me().car.get(), car) << kind << " lets him in";
        // He already counts as sitting in the car while the entering still plays, so the door is
        // watched until enter_t has run out, for 6 s at most.
        const float door_before_body = car->door_k[0];
        float widest_door = door_before_body;
        for (int i = 0; i < 60 * 6 && me().enter_t > 0; ++i) stage->frame(), widest_door = std::max(widest_door, car->door_k[0]);
        EXPECT_EQ(me().enter_t, 0) << kind;
        // The comparison works both ways: a road car has to open its door nearly all the way, and
        // a two-wheeler must not show one opening.
        EXPECT_EQ(widest_door > 0.95f, row.family == Family::ROAD) << kind << ": the door opens for him";
        EXPECT_EQ(car->door_k[0], 0) << kind << " shuts its door";

        Chauffeur he{lane, {}, 0, 0, 0};
        float driven = 0;
        // Everybody drives for 40 s; whoever has not got through two streets by then gets up to 90
        // s.
        for (int i = 0; i < 60 * 40 || (he.streets < 2 && i < 60 * 90); ++i) {         // the longest street takes him half a minute
            he.drive(*car);
            const Vec3 before = car->position;
            stage->frame();
            driven += length(car->position - before);
            // Checked in every frame, so that a short leap or a dip through the road is caught
            // too, and not just a bad place at the end.
            ASSERT_LT(std::abs(car->position.y - game->world->ground_base(car->position.x, car->position.z)), 0.5f) << kind << " stays on the ground";
        }
        EXPECT_GT(driven, 150) << kind << " gets through town";
        EXPECT_GE(he.streets, 2) << kind;
        EXPECT_LT(he.widest, kind == "firetruck" ? 10 : 5) << kind << " keeps its lane; a fire truck needs the whole street";

        for (int i = 0; i < 60 * 6 && std::abs(car->spd) > 0.2f; ++i) {
            // The brake is let go below 0.5 m/s, because held any longer it would set the car
            // going backwards.
            Car::touch_in = {car->spd > 0.5f ? -1.0f : 0.0f, 0, false};
            stage->frame();
        }
        Car::touch_in = {};
        tap(Key::F);
        // These 220 frames, not quite 4 s, leave time to get out and shut the door.
        stage->frame(1 / 60.0f, 220);
        EXPECT_FALSE(me().car) << kind << " lets him out";
        EXPECT_EQ(me().exit_t, 0) << kind;
        EXPECT_EQ(car->mode, "parked") << kind;
        // The hull holds half the width, so he has to be 0.2 m clear of the car's side.
        EXPECT_GT(length(level(me().position - car->position)), car->hull.x + 0.2f) << kind << ": he stands beside it";
        car->retire();
        stage->frame();
    }
}

TEST_F(CarTest, CarsInARowHaveDifferentNumberPlates) {
    std::set<std::pair<int, int>> plates;        // where in their picture
    const char* const ROW[] = {"sedan", "sedan", "taxi", "van", "coupe", "gt", "sports", "sedan"};
    for (int k = 0; k < 8; ++k) {
        const Car* const car = game->traffic._add_car(SQUARE + Vec3{3.0f * float(k), 0, 0}, 0, {}, "parked", ROW[k]);
        for (const Visual* part : car->model->all<Visual>())
            for (size_t i = 0; part->mesh && i < part->materials.size(); ++i) {
                // Plates are known by the name of their material, and a surface and its material
                // share one index.
                const Material* const m = part->materials[i].get();
                if (!m || !m->name.starts_with("Plate")) continue;
                Vec2 middle;
                for (const Vec2 uv : part->mesh->surfaces()[i].uv) middle += uv / float(part->mesh->surfaces()[i].uv.size());
                // The middle of the plate plus its shift tells which of 2 by 4 fields of the
                // picture it shows. A middle of (0.25, 0.1) shifted by (0.5, 0.25) gives field (1,
                // 1). The added 1 keeps a small negative shift from being cut towards zero.
                plates.insert({int(2 * (middle.x + m->uv_shift.x + 1)) % 2, int(4 * (middle.y + m->uv_shift.y + 1)) % 4});
            }
    }
    // There are only eight fields, so the eight cars have to use them all.
    EXPECT_EQ(plates.size(), 8u);
}

TEST_F(CarTest, WhoIsBoxedInStaysUntilHeIsForcedOut) {
    Car* const car = stand_on({61, 0, 20}, "sedan");
    me().enter_car(car);
    me().enter_t = 0;
    stage->frame();
    std::vector<Body*> walls;
    // Puts up a fixed wall turned like the car; the list keeps it so that it can be taken away at
    // the end.
    const auto block = [&](Vec3 size, Vec3 at) {
        Body* const wall = walls.emplace_back(game->add<Body>("Wall"));
        wall->moves = Body::NEVER;
        wall->layer = C::L_WORLD;
        wall->add_shape("", Solid::box(size));
        wall->position = car->position + at;
        wall->rotation.y = car->heading;
    };
    // Each wall is 8 m thick with its middle 5.2 m away, so its near face is 1.2 m from the car's
    // middle and its far face 9.2 m.
    for (const float side : {-1.0f, 1.0f}) block({8, 6, 24}, car->right() * side * 5.2f);     // so thick that there is no room behind
    block({24, 1, 24}, UP * 2.5f);               // nor on the roof
    stage->frame();

    const size_t told = game->hud->notes.size();
    // Asks again in each of 30 frames, as a held key would; the notes may grow by one only.
    for (int i = 0; i < 30; ++i) me().exit_car(), stage->frame();
    EXPECT_EQ(me().car.get(), car);
    EXPECT_EQ(game->hud->notes.size(), told + 1) << "he is told once, not in every step";

    // Forced out, he skips the getting out altogether: no time runs, the door stays shut, and his
    // collisions with the world are back on at once.
    me().exit_car(true);
    EXPECT_FALSE(me().car.get());
    EXPECT_EQ(me().exit_t, 0) << "at once";
    EXPECT_EQ(car->door_k[0], 0);
    EXPECT_TRUE(me().mask & C::L_WORLD) << "he meets the world again";
    for (Body* wall : walls) wall->retire();
    car->retire();
    stage->frame();
}

// Who blocks a lane is waited for; who cuts in is hit.
TEST_F(CarTest, TrafficMeetsThePlayersCar) {
    // The last value tells whether the player's car has to be moved by the meeting.
    struct { const char* what; float ahead; bool hit; } const CASES[] = {{"stands in the lane", 30, false}, {"cuts in", 6, true}};      // m
    for (const auto& c : CASES) {
        const World::Lane lane{61, 0, 20};
        Car* const mine = stand_on(lane, "sedan");
        // Turned by 1.2 rad it stands nearly across the lane.
        mine->heading += 1.2f;
        me().enter_car(mine);
        me().enter_t = 0;
        Car* const traffic = game->traffic._add_car({}, 0, {0.2f, 0.4f, 0.9f}, "ai", "sedan");
        // Reckons 2 m from one lane point to the next: 30 m are 15 points back, 6 m are 3.
        traffic->ai_respawn_lane(lane.edge, lane.dir, lane.at - int(c.ahead / 2));
        // From 12 m/s a stop within 30 m takes 2.4 m/s² and one within 6 m takes 12, so the second
        // car cannot help hitting.
        traffic->spd = 12;
        int touching = 0;
        // Counts the frames in which something is 0.3 m deep in the bumper; a blow may show in a
        // few of them, but the cars must not stay inside each other.
        for (int i = 0; i < 60 * 7; ++i) stage->frame(), touching += game->traffic.at_bumper(*traffic, -0.3f) != nullptr;
        EXPECT_LT(touching, 5) << c.what << ": nobody drives into anybody";
        // Its place is compared with the lane point on which it was put; more than 0.3 m away
        // means that it was struck.
        EXPECT_EQ(length(level(mine->position - Vec3{game->world->lane(61, 0)[20].x, 0, game->world->lane(61, 0)[20].y})) > 0.3f, c.hit) << c.what;
        EXPECT_LT(std::abs(traffic->spd), 0.5f) << c.what;
        me().exit_car(true);
        mine->retire(), traffic->retire();
        stage->frame();
    }
}

TEST_F(CarTest, TrafficPullsOutPastAParkedCar) {
    Car* const parked = stand_on({61, 0, 40}, "van");
    // He was put beside the van's door and would be one more obstacle for whoever pulls out, so he
    // is sent away.
    me().position = game->world->start_pos;
    Car* const traffic = game->traffic._add_car({}, 0, {0.2f, 0.4f, 0.9f}, "ai", "sedan");
    traffic->ai_respawn_lane(61, 0, 25);
    int touching = 0, seconds = 0;
    // Runs in whole seconds until the car is 6 m past the van, measured along the van's heading.
    // It gives up after 30, which is above the 20 allowed, so a car that stays behind fails the
    // check.
    for (; seconds < 30 && dot(traffic->position - parked->position, parked->fwd()) < 6; ++seconds)
        for (int i = 0; i < 60; ++i) stage->frame(), touching += game->traffic.at_bumper(*traffic, -0.1f) != nullptr;
    EXPECT_LT(seconds, 20);
    EXPECT_EQ(touching, 0);
    parked->retire(), traffic->retire();
}

TEST_F(CarTest, LeapsOutOfAMovingCar) {
    Car* const car = stand_on({61, 0, 20}, "sports");
    me().enter_car(car);
    me().enter_t = 0;
    car->spd = 16;
    // Armour may take part of the harm, so the sum of both is compared.
    const float sound = me().health + me().armor;
    me().exit_car();
    stage->frame(1 / 60.0f, 30);
    EXPECT_EQ(me().hum->act_clip, "mx_land_roll");
    // The harm grows with the speed in km/h above 25: 16 m/s are 57.6 km/h, and a quarter of the
    // remaining 32.6 is about 8 points.
    EXPECT_NEAR(me().health + me().armor, sound - (16 * 3.6f - 25) / 4, 0.5f) << "his own car does not run him over";
    EXPECT_GT(car->spd, 10) << "it rolls on";
    stage->frame(1 / 60.0f, 90);
    // The next tests use the same player, so he is made whole again.
    me().health = 100;
    car->retire();
}

// At speed: lamps and signs fall and hardly slow a car, palms and walls stop it, a rider flies off.
TEST_F(CarTest, PolesFallPalmsStand) {
    // A positive least part means that the thing breaks and the car goes on; a negative one means
    // that it stands and may throw the car back. A sedan that meets a palm at 20 m/s must end
    // between -10 and 6 m/s.
    struct { const char* kind; const char* meets; float speed, least, most; } const CASES[] = {        // m/s, part of it left
        {"sedan", "StreetLamp", 20, 0.6f, 1.2f},
        {"wedge", "StreetSign", 55, 0.6f, 1.1f},
        {"sedan", "Palm", 20, -0.5f, 0.3f},
        {"wedge", "Palm", 55, -0.5f, 0.3f},
        {"moto", "Palm", 20, -0.5f, 0.3f},
        {"moto", "t549:UmbrellaCafe", 10, 0.8f, 3},
    };
    for (const auto& c : CASES) {
        Breakables::Item* met = nullptr;
        Vec3 from, way;
        for (Breakables::Item& item : Breakables::I->items)              // with a free run-up
            for (int turn = 0; turn < 8 && !met && !item.broken && item.kind == c.meets; ++turn) {
                // Tries eight directions, 45 degrees apart, each with a start 14 m before the
                // thing.
                way = C::fwd(float(turn) * PI / 4);
                from = item.base - way * 14;
                const Transform start{basis(Vec3{0, float(turn) * PI / 4, 0}), from + UP * 1.2f};
                const Hit hit = physics::sweep(Solid::box({2, 1.4f, 4.6f}), start, way * 25, C::L_WORLD | C::L_PROP | C::L_CAR);
                // A box the size of a car is swept along the run-up. The direction is good only if
                // the first thing it meets is the wanted one, within 0.5 m of its foot; anything
                // else would spoil the measured speed.
                if (hit && length(level(hit.point - item.base)) < 0.5f) met = &item;
            }
        ASSERT_TRUE(met) << c.meets;
        Car* const car = game->traffic._add_car(from, heading_of(way), {0.9f, 0.25f, 0.3f}, "parked", c.kind);
        me().position = car->entry_xf().origin;
        me().enter_car(car);
        me().enter_t = 0;
        car->spd = c.speed;
        // Throttle is given only where the car should get through. Against a palm it would push on
        // and blur what the blow has left of the speed.
        press(Key::W, c.least > 0);
        // Ends half a metre behind the thing; a car that is stopped does not get there and uses up
        // all 100 frames.
        for (int i = 0; i < 100 && dot(car->position - met->base, way) < 0.5f; ++i) stage->frame();
        press(Key::W, false);
        EXPECT_EQ(met->broken, c.least > 0) << c.kind << " meets " << c.meets;
        EXPECT_GE(car->spd, c.least * c.speed) << c.kind << " meets " << c.meets;
        EXPECT_LE(car->spd, c.most * c.speed) << c.kind << " meets " << c.meets;
        // Of these cases only the motorbike against the palm may throw its driver.
        EXPECT_EQ(!me().car, std::string_view(c.kind) == "moto" && c.least < 0);
        if (me().car) me().exit_car(true);
        me().health = 100;
        car->retire();
        stage->frame(1 / 60.0f, 90);
    }
}

// The street that they turn into is taken: they wait before it or stop behind the last one.
TEST_F(CarTest, NobodyTurnsIntoTheEndOfAQueue) {
    const World& city = *game->world;
    const Vec2 home = xz(game->world->start_pos);
    me().position = game->world->start_pos;
    struct Turn { Car *stands, *comes; };
    std::vector<Turn> turns;
    for (int edge = 0; edge < int(city.edges.size()); ++edge)
        for (const int dir : {0, 1}) {
            const std::vector<Vec2>& lane = city.lane(edge, dir);
            const Vec2 corner = lane.back();
            // Corners are taken at least 75 m from the queues already set up, so that one case
            // does not disturb another.
            const bool apart = std::all_of(turns.begin(), turns.end(), [&](const Turn& turn) { return length(xz(turn.stands->position) - corner) > 75; });
            // The lane needs 16 points because the coming car starts 14 before its end.
            if (!city.edges[edge].ai || lane.size() < 16 || !apart || length(corner - home) > 200) continue;
            Car* const comes = game->traffic._add_car({corner.x, 0, corner.y}, 0, {0.9f, 0.25f, 0.3f}, "ai", "sedan");
            // The car has to be on its lane before its next street can be read from it.
            comes->ai_respawn_lane(edge, dir, int(lane.size()) - 14);
            const std::vector<Vec2>& next = city.lane(comes->ai.next_e, comes->ai.next_dir);
            const Vec2 out = lane.back() - lane[lane.size() - 2], in = next[1] - next[0];
            // The product of the two directions is the cosine of the turn: above 0.5 it is less
            // than 60 degrees from straight on or straight back. Such a car is no use here and is
            // taken away again.
            if (std::abs(dot(unit(out), unit(in))) > 0.5f) {
                game->traffic._remove_car(comes);
                continue;
            }
            Car* const stands = game->traffic._add_car({next[0].x, 0, next[0].y}, 0, {0.3f, 0.25f, 0.9f}, "ai", "sedan");
            stands->ai_respawn_lane(comes->ai.next_e, comes->ai.next_dir, 0);
            // Both speeds are set, the one it has and the one its driver keeps, so that it begins
            // at rest.
            stands->ai.speed = stands->spd = 0;
            turns.push_back({stands, comes});
        }
    // With fewer corners than this the test would prove little, so that counts as a failure as
    // well.
    ASSERT_GE(turns.size(), 5u);
    for (int i = 0; i < 60 * 24; ++i) {
        stage->frame();
        // Checked in each frame of the 24 s: no coming car may be 0.1 m deep in another, nor drop
        // out of the traffic mode, as it might after a crash.
        for (const auto& [stands, comes] : turns)
            ASSERT_FALSE(game->traffic.at_bumper(*comes, -0.1f) || comes->mode != "ai") << "at " << stands->position.x << " " << stands->position.z << " after " << i / 60 << " s";
    }
}

// They stop at red lights, pass junctions, keep apart, and none is left standing.
TEST_F(CarTest, TrafficFlows) {
    constexpr int CARS = 60, SECONDS = 180;
    me().position = game->world->start_pos;
    // Asks for sixty cars and gives the streets 10 s to fill; three may be missing after that.
    game->traffic._defer_ai = CARS;
    stage->frame(1 / 60.0f, 600);
    struct Journey { std::set<int> streets; int stood = 0, longest_stop = 0; };      // s
    std::map<Car*, Journey> journeys;
    // Naming a key makes its empty entry, so only the cars there at the start are followed.
    for (Car* car : alive(game->cars)) journeys[car];
    ASSERT_GE(int(journeys.size()), CARS - 3);
    int touching = 0;                            // s
    for (int second = 0; second < SECONDS; ++second) {
        stage->frame(1 / 60.0f, 60);
        for (auto& [car, journey] : journeys) {
            // Looks once a second, so this adds up seconds of all cars together: fewer than 10 out
            // of about 10,800.
            touching += game->traffic.at_bumper(*car, -0.2f) != nullptr;
            journey.streets.insert(car->ai.e);
            // A single look at a moving car starts the count again, so only an unbroken stop grows
            // long.
            journey.stood = std::abs(car->spd) < 0.3f ? journey.stood + 1 : 0;
            journey.longest_stop = std::max(journey.longest_stop, journey.stood);
        }
    }
    int stuck = 0, streets = 0;
    for (const auto& [car, journey] : journeys) {
        EXPECT_TRUE(car->mode == "ai" && game->world->is_road(car->position.x, car->position.z)) << "off the road at " << car->position.x << " " << car->position.z;
        // More than a minute without moving is longer than a wait at the lights should be, and
        // counts as stuck.
        stuck += journey.longest_stop > 60;
        streets += int(journey.streets.size());
    }
    EXPECT_LE(stuck, 3);
    // On average each car has to see more than four different streets.
    EXPECT_GT(streets, CARS * 4);
    EXPECT_LT(touching, 10) << "nobody drives where another one is, in junctions neither";
}

// Sand slows everybody and holds nobody, not even at the waterline.
TEST_F(CarTest, EveryVehicleLeavesTheBeachBothWays) {
    empty_the_streets();                         // people stroll along the water
    float z = -200;                              // where sand reaches the water, and no umbrella stands in the way
    // A strip is refused if something breakable stands within 3.2 m of its line, if a solid thing
    // reaches into the box above the sand, or if there is no sand at x -612. The strips are tried
    // from z -200 in steps of 2 m.
    const auto in_the_way = [&] {
        for (float x = -640; x < -560; x += 2)
            if (!Breakables::I->near({x, 0, z}, 3.2f).empty()) return true;
        const std::vector<Hit> net = physics::overlaps(Solid::box({60, 0.6f, 3}), {{}, {-605, 1.1f, z}}, C::L_WORLD, 1);
        return !net.empty() || !game->world->is_sand(-612, z);
    };
    while (in_the_way() && z < 200) z += 2;
    ASSERT_LT(z, 200);
    for (const CarKind& row : CAR_KINDS) {
        if (row.family != Family::ROAD && row.family != Family::TWO_WHEELS) continue;
        const std::string kind(row.kind);
        // The heading of -PI / 2 faces towards smaller x, which is where the water lies.
        Car* const car = game->traffic._add_car({-590, 0, z}, -PI / 2, {0.9f, 0.25f, 0.3f}, "parked", kind);
        me().position = car->entry_xf().origin;
        me().enter_car(car);
        me().enter_t = 0;
        // Holds the throttle for so many seconds and returns the distance from start to end in a
        // straight line, so wheels that spin or a car that rocks to and fro gain nothing.
        const auto drives = [&](float throttle, float seconds) {
            const Vec3 from = car->position;
            Car::touch_in = {throttle, 0, false};
            stage->frame(1 / 60.0f, int(seconds * 60));
            return length(level(car->position - from));
        };
        drives(1, 40);                           // as far as the water lets it
        ASSERT_TRUE(me().car) << kind;
        EXPECT_TRUE(game->world->is_sand(car->position.x, car->position.z)) << kind << " stands at the waterline";
        // It must back up more than 10 m in 6 s from where the water stopped it.
        EXPECT_GT(drives(-1, 6), 2 * 5) << kind << " comes back";
        // Rolls out for 3 s before it is turned, or the speed left from backing would spoil the
        // next measurement.
        drives(0, 3);
        // It is turned about by hand, so that the same forward throttle now leads up the beach.
        car->heading += PI;
        EXPECT_GT(drives(1, 6), 2 * 5) << kind << " drives off";
        me().exit_car(true);
        car->retire();
        stage->frame();
    }
}

// The second blow counts like the first one.
TEST_F(CarTest, EveryCrashCounts) {
    struct { const char* into; float left, least, most; } const CASES[] = {          // m/s after the blow; hit points of the first
        {"a wall", 5, 60, 160},
        {"a van", 14, 20, 120},
    };
    for (const auto& c : CASES) {
        const World::Lane lane{61, 0, 20};
        Car* const car = stand_on(lane, "sedan");
        me().enter_car(car);
        me().enter_t = 0;
        const Vec3 from = car->position, way = car->fwd();
        const float faces = car->heading;
        Body* wall = nullptr;
        Car* van = nullptr;
        if (std::string_view(c.into) == "a wall") {
            wall = game->add<Body>("Wall");
            wall->moves = Body::NEVER;
            wall->layer = C::L_WORLD;
            wall->add_shape("", Solid::box({12, 6, 4}));
            // The wall is 4 m deep, so its face is 18 m ahead.
            wall->position = from + way * 20;
            wall->rotation.y = faces;
        }
        float harms[2] = {0, 0}, shakes[2] = {0, 0}, its_harms[2] = {0, 0};
        for (const int blow : {0, 1}) {
            // A fresh van for each blow, so that its harm can be counted from full hit points. The
            // player's car is not mended, and its harm is the difference over each blow.
            if (!wall) van = game->traffic._add_car(from + way * 18, faces, {1, 1, 1}, "parked", "van");
            // Puts the car back without any slide or spin, so that both blows are struck alike.
            car->position = from, car->heading = faces, car->lat = car->yaw_w = 0;
            // Waits 6 s, so that nothing left over from the first blow is measured with the
            // second.
            stage->frame(1 / 60.0f, 360);
            const float sound = car->hp;
            me().shake = 0;
            car->spd = 25;
            float parts = 0;                     // m/s at which they part
            for (int i = 0; i < 60; ++i) {
                stage->frame(), shakes[blow] = std::max(shakes[blow], me().shake);
                // Takes the largest speed at which the van draws away from the car along the line
                // of the blow; before the blow this is negative and does not count.
                if (van) parts = std::max(parts, dot(van->fwd() * van->spd - car->fwd() * car->spd, way));
            }
            if (van) { EXPECT_NEAR(parts, 5, 2.5f) << "metal gives way: they hardly bounce"; }
            harms[blow] = sound - car->hp;
            if (van) its_harms[blow] = Car::MAX_HP - van->hp;
            EXPECT_LT(std::abs(car->spd), c.left) << c.into;
            if (van) van->retire(), van = nullptr;
        }
        EXPECT_GT(harms[0], c.least) << c.into;
        EXPECT_LT(harms[0], c.most) << c.into;
        // The second blow may differ by a fifth: after one of 100 points it must cost 80 to 120.
        EXPECT_NEAR(harms[1], harms[0], 0.2f * harms[0]) << c.into;
        EXPECT_GT(std::min(shakes[0], shakes[1]), 0.1f) << c.into;
        if (!wall) { EXPECT_GT(std::min(its_harms[0], its_harms[1]), 0.4f * harms[0]) << "whoever is rammed suffers, too"; }
        me().exit_car(true);
        if (wall) wall->retire();
        car->retire();
        stage->frame();
    }
}

// A van left in its lane, and the player beside it: the town flows round it, and no car in sight jumps, appears or vanishes.
TEST_F(CarTest, TrafficComesAndGoesUnseen) {
    Car* const van = stand_on({61, 0, 40}, "van");
    me().position = van->position + van->right() * 6;
    me().cam_yaw = van->heading;                 // he looks back at who comes
    // Orders 26 cars and lets a second pass before anybody is watched.
    game->traffic._defer_ai = 26;
    stage->frame(1 / 60.0f, 60);
    // A place is seen when it is in the picture, less than 250 m away and not behind a building;
    // all three are needed.
    const auto seen = [&](Vec3 at) {
        const Vec3 eye = me().cam->world_place().origin;
        return me().cam->sees(at + UP) && length(at - eye) < 250 && game->world->los(xz(eye), xz(at));
    };
    std::map<Car*, Vec3> was;
    int passed = 0;
    float nearby = 0;
    for (int i = 0; i < 60 * 300; ++i) {
        stage->frame();
        std::map<Car*, Vec3> is;
        for (Car* car : alive(game->cars)) {
            is[car] = car->position;
            const auto before = was.find(car);
            // A car unknown a frame ago has just appeared, which is allowed only out of sight. In
            // the first frame they are all new, so the empty map is excused.
            if (before == was.end()) {
                EXPECT_TRUE(was.empty() || !seen(car->position)) << "a car appears after " << i / 60 << " s";
                continue;
            }
            const float moved = length(level(car->position - before->second));
            // In one frame 1.2 m would be 72 m/s, more than anybody drives here, so it was moved
            // and did not drive. Neither its old place nor its new one may have been in sight.
            if (moved > 1.2f) {
                EXPECT_FALSE(seen(before->second) || seen(car->position))
                    << "after " << i / 60 << " s a car jumps by " << moved << " m at " << car->position.x << " " << car->position.z;
            }
            const Vec3 from = before->second - van->position, to = car->position - van->position;
            // It passes when it changes from behind the van to level with it or ahead, within 8 m.
            passed += car != van && length(to) < 8 && dot(from, van->fwd()) < 0 && dot(to, van->fwd()) >= 0;
            // Looks once a second, so the sum over 300 gives the average number of cars within 70
            // m.
            nearby += i % 60 == 0 && car->mode == "ai" && length(to) < 70;
        }
        was = std::move(is);
    }
    EXPECT_GT(passed, 5) << "they drive round the van";
    EXPECT_GT(nearby / 300, 1) << "somebody is always there, even in a small street";
    van->retire();
}

// Whoever turns before him sees him as little as he looks aside: now and then they meet, but not in three rides out of three.
TEST_F(CarTest, WhoLooksAheadRidesThroughTownWithoutAFall) {
    std::string falls;
    bool rode = false;
    for (int ride = 0; ride < 3 && !rode; ++ride) {
        // Clears the city again, since the ride before has left its traffic behind.
        SetUp();
        // The rides use the seeds 196, 197 and 198: they differ from each other, but come out
        // alike in every run.
        luck = Random(uint64_t(196 + ride));
        me().health = 100;
        game->traffic._defer_ai = 26;
        stage->frame(1 / 60.0f, 120);
        const World::Lane lane{61, 0, 20};
        Car* const bike = stand_on(lane, "moto");
        me().enter_car(bike);
        // The last value lets him see 40 m ahead, so he heeds bends, lights, cars and people.
        Chauffeur he{lane, {}, 0, 0, 0, 40};
        float ridden = 0, stands = 0;
        int i = 0;
        for (; i < 60 * 120 && me().car && stands < 45; ++i) {
            he.drive(*bike);
            const Vec3 before = bike->position;
            stage->frame();
            ridden += length(bike->position - before);
            // Backing up counts as standing too; only riding forwards ends the count.
            stands = bike->spd < 0.3f ? stands + 1 / 60.0f : 0;
        }
        // A good ride lasts the full two minutes, covers more than 400 m and costs no health at
        // all. One is enough, and the loop ends with it.
        rode = me().car && stands < 45 && ridden > 400 && me().health == 100;
        falls += format(" after %d s and %.0f m at (%.0f, %.0f)", i / 60, double(ridden), double(bike->position.x), double(bike->position.z));
        me().exit_car(true);
        bike->retire();
    }
    EXPECT_TRUE(rode) << "he falls or stands" << falls;
}

// Off a motorbike he flies against what has stopped it, or over it, and never through.
TEST_F(CarTest, ThrownRidersStayOnThisSide) {
    // At 44 m/s he covers 0.73 m a frame, more than the 0.2 m of the thin wall, so looking only at
    // where each frame ends would let him through.
    struct { bool thin; float speed; } const CASES[] = {{false, 16}, {true, 16}, {false, 44}, {true, 44}};       // m/s
    for (const auto [thin, speed] : CASES) {
        Car* const bike = stand_on({61, 0, 20}, "moto");
        const Vec3 way = bike->fwd(), at = bike->position + way * 12;
        Car* const van = thin ? nullptr : game->traffic._add_car(at, bike->heading, {1, 1, 1}, "parked", "van");
        Body* const wall = game->add<Body>("Wall");
        wall->moves = Body::NEVER;
        // On layer 0 the wall stops nobody, so in the other two cases only the van is in the way.
        wall->layer = thin ? C::L_WORLD : 0;
        wall->add_shape("", Solid::box({12, 6, 0.2f}));
        wall->position = at;
        wall->rotation.y = bike->heading;
        me().enter_car(bike);
        me().enter_t = 0;
        stage->frame();
        bike->spd = speed;
        // His place along the ride, measured from the obstacle: he starts at -12, negative is this
        // side of it, and -100 remains if he does not leave the bike.
        float farthest = -100;
        for (int i = 0; i < 60 * 4; ++i) {
            stage->frame();
            if (!me().car) farthest = std::max(farthest, dot(me().position - at, way));
        }
        EXPECT_FALSE(me().car) << "he sits there at " << speed;
        EXPECT_GT(farthest, -12) << "he flies";
        // The limit before the wall is its middle; the van's middle lies well behind its tail, so
        // there he has to stay 2.2 m short of it.
        EXPECT_LT(farthest, thin ? 0 : -2.2f) << (thin ? "through a wall" : "through a van");
        EXPECT_TRUE(me().mask & C::L_CAR);
        me().health = 100;
        wall->retire(), bike->retire();
        if (van) van->retire();
        stage->frame(1 / 60.0f, 60);
    }
}

TEST_F(CarTest, WhoeverOpensADoorStopsTheCar) {
    // One speed on either side of the 12 m/s up to which a car can be stopped at its door.
    for (const float speed : {9.0f, 17.0f}) {
        const World::Lane lane = game->world->random_lane({-10, -6}, 20, 200, 2000);
        Car* const car = stand_on(lane, "sedan");
        car->ai_start_lane(lane.edge, lane.dir, lane.at);
        // It was put there parked, so it is handed to the traffic and given its speed both as a
        // car and as a driver.
        car->mode = "ai", car->spd = car->ai.speed = speed;
        const Vec3 from = me().position;
        tap(Key::F);
        stage->frame();
        EXPECT_EQ(bool(me().car), speed < 12) << "at " << speed << " m/s";
        play(1);
        // At 9 m/s a car that drove on would have taken him nearly 9 m within that second.
        if (me().car) { EXPECT_LT(length(me().position - from), 5) << "he isn't dragged along"; }
        me().exit_car(true);
        car->retire();
    }
}

TEST_F(CarTest, SlowCarsPushHimUntilHeHasNoRoom) {
    Car* const car = stand_on({61, 0, 20}, "sedan");
    Body* const wall = game->add<Body>("Wall");
    wall->moves = Body::NEVER;
    wall->layer = C::L_WORLD;
    wall->add_shape("", Solid::box({12, 6, 0.2f}));
    const Vec3 way = car->fwd();
    // The wall is 8 m ahead of the car and he stands halfway between.
    wall->position = car->position + way * 8;
    wall->rotation.y = car->heading;
    me().position = car->position + way * 4;
    float moved = 0;
    for (int i = 0; i < 60 * 4; ++i) {
        // Set again in every frame, or the car would lose its speed and stop pushing. In 4 s it
        // could roll 8 m, more than there is, so it is bound to press him to the wall.
        car->spd = 2;                            // it rolls downhill, say
        stage->frame();
        moved = std::max(moved, dot(me().position - car->position, way));
    }
    const float room = dot(me().position - car->position, way), to_wall = dot(wall->position - me().position, way);
    // The hull holds half the length: he must be a quarter of a metre clear of the car's front.
    EXPECT_GT(room, car->hull.y + 0.25f) << "he stands in its bonnet";
    EXPECT_GT(to_wall, 0.3f) << "he is pushed into the wall";
    // He started 4 m from the wall, so less than 1 m shows that the car has moved him.
    EXPECT_LT(to_wall, 1) << "he is pushed along";
    wall->retire(), car->retire();
    stage->frame();
}

TEST_F(CarTest, TheViewStaysAboveTheSea) {
    Car* const car = stand_on({61, 0, 0}, "sedan");
    // The handle tells whether the car still exists; the bare pointer may be read only while it
    // does.
    const Handle<Car> sunk = car;                // it goes once nobody is in it
    me().enter_car(car);
    me().enter_t = 0;
    float edge = 64;                             // of the quay, where no palm stands before it
    while (edge < 200 && game->world->ground_base(edge, -18) > C::SEA_Y) ++edge;
    // Starts 8 m before the edge at 20 m/s, so it is over the water in less than half a second.
    car->position = {edge - 8, 0.2f, -18}, car->heading = PI / 2, car->spd = 20;
    float lowest = 100, deepest = 0;
    for (int i = 0; i < 60 * 5; ++i) {
        stage->frame();
        if (sunk) deepest = std::min(deepest, car->position.y);
        // The car was moved far across town, so the camera gets 7 frames to catch up before its
        // height counts.
        if (i > 6) lowest = std::min(lowest, me().cam->world_place().origin.y);
    }
    EXPECT_LT(deepest, C::SEA_Y) << "it has left the quay";
    EXPECT_GT(lowest, C::SEA_Y + 0.1f) << "nor when he drowns with it";
    stage->frame(1 / 60.0f, 60 * 5);             // the hospital
    if (sunk) car->retire();
}

// With a van in its lane and others coming, a car turns round as a driver would: no spin on the spot, no leap.
TEST_F(CarTest, WhoTurnsRoundDrivesAnArc) {
    Car* const van = stand_on({61, 0, 40}, "van");
    me().position = game->world->start_pos;
    Car* const traffic = game->traffic._add_car({}, 0, {0.2f, 0.4f, 0.9f}, "ai", "sedan");
    traffic->ai_respawn_lane(61, 0, 25);
    Car* const beside = game->traffic._add_car(van->position - van->right() * 3.2f, van->heading, {1, 1, 1}, "parked", "van");       // no room to pass
    const float faces = van->heading;
    float turns = 0, leaps = 0;
    bool turned_round = false;
    for (int i = 0; i < 60 * 40 && !turned_round; ++i) {
        const float heading = traffic->heading;
        const Vec3 at = traffic->position;
        stage->frame();
        // The turn within one frame times 60 gives rad/s.
        turns = std::max(turns, std::abs(angle_between(heading, traffic->heading)) * 60);
        leaps = std::max(leaps, length(level(traffic->position - at)));
        // Half a turn is 3.14 rad, so 2.9 means that it faces back to within about 14 degrees.
        turned_round = std::abs(angle_between(traffic->heading, faces)) > 2.9f;
    }
    EXPECT_TRUE(turned_round);
    EXPECT_LT(turns, 4) << "rad/s";
    // In one frame 0.4 m is 24 m/s, more than a car should do while it turns round.
    EXPECT_LT(leaps, 0.4f) << "m";
    van->retire(), beside->retire(), traffic->retire();
}
