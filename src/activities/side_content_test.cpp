// Races, houses and jobs, played without a screen.
#include "activities/collectibles.h"
#include "activities/missions.h"
#include "activities/passenger.h"
#include "activities/progress.h"
#include "activities/side_content.h"
#include "activities/side_jobs.h"
#include "city/world.h"
#include "core/marks.h"
#include "frontend/hud.h"
#include "game/played_game.h"
#include "pedestrians/ped.h"
#include "rules/crime.h"
#include "rules/police.h"
#include "rules/traffic.h"
#include "vehicles/car.h"

#include "platform/files.h"

namespace {

struct SideTest : PlayedGame {
    // Gets him into a fresh car the way a player would. job_for knows an ambulance or fire engine
    // by its service, hence make_service. No race starts while enter_t is above 0, so the last 0.1
    // s gives SideContent a step with him seated.
    static Car* take(const char* kind, Vec3 at) {
        Car* const car = game->traffic._add_car(at, 0, {}, "parked", kind);
        if (car->kind == "ambulance" || car->kind == "firetruck") car->make_service(car->kind);
        me().position = at;
        me().enter_car(car);
        play(3);
        while (me().enter_t > 0) play(0.1f);
        play(0.1f);
        return car;
    }
    static void leave(Car* car) {
        me().exit_car(true);
        play(0.1f);
        game->traffic._remove_car(car);
    }
    // Sets him down at rest, because a race start wants less than 5 m/s and a side job's stop less
    // than 3.
    static void put_car(Car& car, Vec3 at) {
        car.position = at + UP * 0.3f;
        car.spd = car.lat = 0;
        car.moved();
    }
    // Purchases, race times and job levels are written to this file during the tests; removing it
    // keeps them from the next one.
    void TearDown() override {
        files::remove(progress::FILE);
        PlayedGame::TearDown();
    }
};

}  // namespace

// A rampage must give way to a mission and to an arrest, and must count victims of the car as well
// as others. Twelve victims end it and pay $2500.
TEST_F(SideTest, MayhemCountsWhomHisCarKillsToo) {
    Collectibles& all = *Collectibles::I;
    const Vec3 mask = game->world->zombie_pts[0];
    put(mask + Vec3{4, 0, 0}, 0);
    play(8);                                     // people come
    Missions::I->cur = 0;
    put(mask, 0);
    play(0.1f);
    EXPECT_FALSE(all.busy()) << "it would hide what the mission asks for";
    Missions::I->cur = -1;
    play(0.1f);
    ASSERT_TRUE(all.busy());
    // Kept so that the same rampage, with the same people, can be put back after caught() has
    // ended it.
    const auto running = all.rampage;
    all.caught();
    play(0.1f);
    EXPECT_FALSE(all.busy()) << "nor does it go on without him";
    all.rampage = running;
    const std::vector<Handle<Ped>> people = all.rampage.alive;
    ASSERT_GE(people.size(), 12u);
    const int before = me().cash;
    // Six die by the car and six by a plain hit; if either kind weren't counted, the total would
    // stay short of twelve.
    for (size_t k = 0; k < 12; ++k) k % 2 ? people[k].get()->car_hit(100, {0, 4, 9}) : people[k].get()->hit(999, {0, 0, 1});
    play(0.1f);
    EXPECT_TRUE(all.ramp_done.contains(0));
    EXPECT_EQ(me().cash, before + 2500);
    game->crime.forget(), game->police.dismiss();
}

// Runs each course once with a player who starts properly and then only watches, so whoever gets
// home has driven there himself.
TEST_F(SideTest, ThreeRivalsRaceHomeWithinTheTime) {
    SideContent& side = *SideContent::I;
    ASSERT_EQ(side.races.size(), 4u);
    float fastest = 0;                           // m/s, soon after a start
    for (size_t i = 0; i < side.races.size(); ++i) {
        const RaceCourse& course = side.races[i];
        Car* const car = take("gt", course.pos);
        ASSERT_EQ(side.race, int(i)) << course.name;
        while (!side.started()) play(0.1f);
        play(1.5f);
        for (const Car* one : alive(game->cars))
            if (one->has_mark(marks::RACE_RIVAL)) fastest = std::max(fastest, one->spd);
        const Vec2 on = game->world->lane(course.end_e.first, course.end_e.second).back();         // he looks on from behind the finish
        put_car(*car, {on.x, game->world->ground_base(on.x, on.y), on.y});
        // Together with the 1.5 s above this ends 1.3 times par less 2.5 s after the start: for a
        // par of 100 s, 126 s here and 127.5 s in all.
        play(1.3f * course.par - 4);
        EXPECT_GE(side.home(), 2) << course.name << ": town traffic may hold up one of them";
        int wait = 0;
        for (const Car* one : alive(game->cars)) {
            const bool races = one->kind == "wedge" || one->kind == "coupe" || one->kind == "gt";
            wait += races && one != car && one->mode == "parked" && one->spd == 0 && length(one->position - car->position) < 90 && game->world->is_road(one->position.x, one->position.z);
        }
        EXPECT_GE(wait, 2) << course.name << ": whoever is home stands on the street behind the line";
        leave(car);
    }
    EXPECT_GT(fastest, 9.8f) << "they are in more of a hurry than traffic";
}

// Throws rivals off their line at speed and watches for four seconds whether they catch themselves
// on the road and drive on.
TEST_F(SideTest, AKnockedRivalKeepsToTheStreetAndRacesOn) {
    SideContent& side = *SideContent::I;
    Car* const car = take("gt", side.races[2].pos);
    play(16);                                    // on the long straight
    std::vector<Car*> rivals;
    for (Car* one : alive(game->cars))
        if (one->has_mark(marks::RACE_RIVAL) && one->spd > 10) rivals.push_back(one);
    ASSERT_GE(rivals.size(), 2u) << "one may still stand behind the player";
    for (Car* one : rivals) one->mode = "parked", one->mark(marks::KNOCKED, 0.0f), one->heading += 0.5f, one->yaw_w = 2, one->spd = 25;
    float off = 0;                               // m
    for (int k = 0; k < 240; ++k) {
        play(1 / 60.0f);
        // Adds up the metres driven off the road by all of them together. At 25 m/s a frame is
        // worth 0.42 m, so twelve such frames already reach the limit of 5.
        for (const Car* one : rivals) off += game->world->is_road(one->position.x, one->position.z) ? 0 : std::abs(one->spd) / 60;
    }
    EXPECT_LT(off, 5);
    for (const Car* one : rivals) EXPECT_GT(one->spd, 5);
    leave(car);
}

// Skips from checkpoint to checkpoint, so no rival can be home before him. The best time is read
// back from the file, which proves that it was saved and not just remembered.
TEST_F(SideTest, TheFirstHomeIsPaidAndItsTimeKept) {
    SideContent& side = *SideContent::I;
    Car* const car = take("sedan", side.races[0].pos);
    me().cash = 0;
    play(1);
    const auto& cps = side.races[0].cps;
    // race_cp is read only after busy() has held, as there is no next checkpoint once the race is
    // over. The guard gives up after 10 s.
    for (int guard = 0; side.busy() && guard < 100; ++guard) put_car(*car, cps[size_t(side.race_cp)]), play(0.1f);
    EXPECT_EQ(me().cash, 2500);
    EXPECT_GT((progress::read().get("side", "race_best", std::map<std::string, float>{})[side.races[0].name]), 0);
    leave(car);
}

// Being refused doesn't use up his arrival: he never leaves the start, and the race still begins
// once he is neither wanted nor sliding.
TEST_F(SideTest, NoRaceBeginsWhileHeIsHuntedOrSlidesPast) {
    const SideContent& side = *SideContent::I;
    game->police.police_cd = 30;                 // stars, but nobody comes
    game->crime.add_crime(1, 1, true);
    Car* const car = take("gt", side.races[1].pos);              // nobody has raced there
    EXPECT_EQ(game->crime.wanted, 1);
    EXPECT_FALSE(side.busy()) << "hunted";
    game->crime.forget();
    car->lat = 12;
    play(0.1f);
    EXPECT_FALSE(side.busy()) << "sideways";
    play(1);
    EXPECT_TRUE(side.busy()) << "he has stopped";
    leave(car);
}

// The first house costs $5000, which leaves 1000 of 6000, and brings in 5000 / 40 = $125.
TEST_F(SideTest, AHouseIsBoughtAndEarns) {
    SideContent& side = *SideContent::I;
    me().cash = 6000;
    put(side.props[0].pos, 0);
    play(0.2f);
    EXPECT_TRUE(side.props[0].owned);
    EXPECT_EQ(me().cash, 1000);
    put(SQUARE, 0);
    // Longer than the 60 s between payments, so one falls due wherever the timer stood.
    play(61);
    EXPECT_EQ(me().cash, 1125);
    EXPECT_TRUE(somewhere(side.nearest_owned(SQUARE)));
    // Given back in memory, so that it earns nothing after this test; the file goes in TearDown.
    side.props[0].owned = false;
}

// The first toggle of each round places a fare and the second cancels the job. Places are drawn by
// luck, so 18 of 20 off the road are enough.
TEST_F(SideTest, FaresWaitBesideTheStreet) {
    SideJobs& jobs = *SideJobs::I;
    Car* const car = take("taxi", {-33, 0.2f, -60});
    int safe = 0;
    for (int fare = 0; fare < 20; ++fare) {
        jobs.toggle();
        const Node* const waits = game->child("Passenger");
        ASSERT_TRUE(waits);
        safe += !game->world->is_road(waits->position.x, waits->position.z);
        jobs.toggle();
        play(0.05f);
    }
    EXPECT_GE(safe, 18) << "only bridges have no kerb near";
    leave(car);
}

// Looks at where couriers are sent from a spot whose straight distances mislead, since the river
// has to be driven round.
TEST_F(SideTest, NoJobLeadsRoundHalfTheCity) {
    const World& world = *game->world;
    SideJobs& jobs = *SideJobs::I;
    const Vec3 shore{-359, 0.2f, -620};          // beside a river without a bridge
    Car* const car = take("van", shore);
    const std::vector<float>& ways = world.graph_dist(world.nearest_node(xz(shore)));
    for (int bag = 0; bag < 30; ++bag) {
        jobs.toggle();
        // Looser than what _street_point prefers: for a bag 300 m away it allows 660 m by street,
        // where that one asks for 510.
        EXPECT_LT(ways[size_t(world.nearest_node(xz(jobs.target)))], 2 * length(level(jobs.target - shore)) + 60);
        jobs.toggle();
    }
    leave(car);
}

// The fare starts 5 m out, once on each side, and has five seconds to get in.
TEST_F(SideTest, AFareWalksRoundTheTaxiToHisDoor) {
    Car* const car = take("taxi", {-33, 0.2f, -60});
    for (const float side : {-1.0f, 1.0f}) {
        Passenger* const fare = game->add<Passenger>()->setup(game, car->position + car->right() * (5 * side) + car->fwd(), {1, 1, 0}, false);
        fare->board(*car);
        // Measured only while he is level with the car and left of its middle. It stays at 9 if he
        // never comes to that side, which passes as well.
        float nearest_left = 9;                  // m from the car's middle, on the driver's side of it
        for (int k = 0; k < 300 && fare->gets_in(); ++k) {
            const Vec3 off = fare->position - car->position;
            if (dot(off, car->right()) < -0.2f && std::abs(dot(off, car->fwd())) < car->hull.y) nearest_left = std::min(nearest_left, -dot(off, car->right()));
            play(1 / 60.0f);
        }
        EXPECT_FALSE(fare->gets_in());
        EXPECT_GT(nearest_left, car->hull.x) << "not through the driver";
        fare->retire();
    }
    leave(car);
}

// The caption is set for 30 s, so if the film is off 0.1 s after the toggle, the job has hushed
// it.
TEST_F(SideTest, NobodyTalksOnWhenAJobBegins) {
    Car* const car = take("taxi", {-33, 0.2f, -60});
    Missions::I->caption(WELCOME, 30);
    play(0.1f);
    EXPECT_TRUE(game->hud->film);
    SideJobs::I->toggle();
    play(0.1f);
    EXPECT_FALSE(game->hud->film);
    SideJobs::I->toggle();
    leave(car);
}

// A level pays its base plus 50 times its number: 120 + 50, 150 + 50 and, with a single patient,
// 250 + 50.
TEST_F(SideTest, EachJobPaysForItsFirstLevel) {
    SideJobs& jobs = *SideJobs::I;
    struct { const char *kind, *job; int pays; } const CASES[] = {{"taxi", "taxi", 170}, {"van", "courier", 200}, {"ambulance", "ambulance", 300}};
    for (const auto& c : CASES) {
        Car* const car = take(c.kind, {-33, 0.2f, -60});
        me().cash = 0;
        jobs.toggle();
        ASSERT_EQ(jobs.job, c.job);
        for (int guard = 0; jobs.level_ == 1 && guard < 40; ++guard) put_car(*car, jobs.target), play(0.3f);
        EXPECT_EQ(jobs.level_, 2) << c.job;
        EXPECT_EQ(me().cash, c.pays) << c.job;
        jobs.toggle();
        // Cancelled at level 2, so the bonus is 2 * 2 * 100.
        EXPECT_EQ(me().cash, c.pays + 400) << "the level reached pays a bonus";
        leave(car);
    }
}

// Crimes near the crook must not raise the heat during the job, nor shortly after he is stopped,
// but those against officers must, and so must any once the job is over.
TEST_F(SideTest, WhoStopsCriminalsIsNoCriminal) {
    SideJobs& jobs = *SideJobs::I;
    Crime& crime = game->crime;
    Car* const car = take("police", {-33, 0.2f, -60});
    jobs.toggle();
    ASSERT_EQ(jobs.job, "vigilante");
    play(0.05f);                                 // the marker goes to him
    put_car(*car, jobs.target + Vec3{8, 0, 0}), play(0.05f);
    crime.add_crime(1);
    EXPECT_EQ(crime.heat, 0);
    crime.add_crime(0.9f, 2);
    EXPECT_GT(crime.heat, 0) << "officers are no criminals";
    crime.forget();
    put_car(*car, jobs.target + Vec3{25, 0, 0});
    // The crook is found by place, because step moves the target onto him each time; half a metre
    // leaves out his neighbours.
    for (Car* const one : alive(game->cars))
        if (one != car && length(one->position - jobs.target) < 0.5f) one->hp = 0;
    play(2.5f);                                  // he burns for a moment
    ASSERT_EQ(jobs.level_, 2);
    crime.add_crime(1);
    EXPECT_EQ(crime.heat, 0) << "whoever burns beside him blows up only now";
    jobs.toggle();
    crime.add_crime(1);
    EXPECT_GT(crime.heat, 0);
    crime.forget();
    leave(car);
}
