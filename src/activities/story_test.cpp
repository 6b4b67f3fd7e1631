/*
 * Checks the story from three sides: how a caption splits into speaker and line, how the progress
 * file outlasts damage and failed writes, and how missions run in a game that is really played.
 * The mission tests pick a mission with begin_with, put the player or a car where it matters, and
 * let time pass with play until a step number, a position or a role shows the result. Game and
 * story go on from one test to the next, so the tests clear away their cars, and the fixture's
 * TearDown ends the mission and deletes the save. Loops that wait for a step have a guard count,
 * so a stuck mission fails an expectation and doesn't hang the run.
 */
#include "activities/caption_bar.h"
#include "activities/flight.h"
#include "activities/missions.h"
#include "activities/progress.h"
#include "core/marks.h"
#include "frontend/hud.h"
#include "frontend/phone.h"
#include "game/played_game.h"
#include "pedestrians/gangster.h"
#include "pedestrians/ped.h"
#include "pedestrians/street_life.h"
#include "player/player.h"
#include "rules/crime.h"
#include "rules/guide.h"
#include "rules/traffic.h"
#include "vehicles/car.h"

#include "platform/files.h"
#include "platform/json.h"
#include "platform/visual.h"

#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>

TEST(Story, EveryLineCanBeReadInItsTime) {
    // The limit counts only what is left once the speaker has been taken off, and a text without a
    // speaker fails too. So "NINA: On air." would be measured as the 7 characters of "On air."
    const auto fits = [](std::string_view text, size_t most) {
        CaptionBar bar;
        bar.say(text, 1);
        EXPECT_FALSE(bar.speaker.empty()) << text;
        EXPECT_LE(bar.line.size(), most) << text;
    };
    for (const std::string_view text : {WELCOME, RELOADED}) fits(text, 105);
    for (const MissionRecord& mission : M) {
        fits(mission.intro, 105);
        fits(mission.outro, 75);
        for (const MissionStep& step : mission.steps)
            for (const std::string_view line : step.lines) fits(line, 70);
    }
}

TEST(Story, CapitalsBeforeAColonAreASpeaker) {
    // The first case also shows that blanks around the line are dropped. The fourth is all
    // capitals before its colon, but at 26 characters it stays part of the text.
    struct { const char *text, *speaker, *line; } const CASES[] = {
        {"NINA:  On air. ", "NINA", "On air."},
        {"Nina: on air", "", "Nina: on air"},
        {"10:30 is the time", "", "10:30 is the time"},
        {"THE MAN FROM THE LONG PIER: hm", "", "THE MAN FROM THE LONG PIER: hm"},
        {"nobody says this", "", "nobody says this"},
    };
    // One bar serves all the cases, so a "NINA" left over from the first would show up as a wrong
    // speaker in the second.
    CaptionBar bar;
    for (const auto& c : CASES) {
        bar.say(c.text, 2);
        EXPECT_EQ(bar.speaker, c.speaker) << c.text;
        EXPECT_EQ(bar.line, c.line) << c.text;
    }
}

// A write is a change to what the file already holds: the lambda sets its own key and the rest is
// carried along. That is why the jumps survive the later save of the story.
TEST(Progress, ChangesItsOwnKeysAndNeverAFileThatItCannotRead) {
    files::remove(progress::FILE);
    const auto done = [](int missions) { return progress::write([&](Config& kept) { kept.set("story", "done", missions); }); };
    ASSERT_EQ(done(2), progress::Written::YES);
    progress::write([](Config& kept) { kept.set("side", "jumps", Json::parse("{\"3\": true}")); });
    ASSERT_EQ(done(3), progress::Written::YES);
    EXPECT_EQ(progress::read().get("story", "done", 0), 3);
    // The key is the text "3" in the JSON and comes back as the number 3. A missing entry would be
    // made as false by the map, so a loss shows up here.
    EXPECT_TRUE(progress::read().get("side", "jumps", std::map<int, bool>{})[3]) << "what others have written stays";

    // An unclosed section, a doubled equals sign and a control byte. The write has to refuse such
    // a file and leave its bytes as they are, or one save would wipe out whatever could still be
    // rescued by hand.
    const std::string damaged = "[story\ndone = = 5\n\x01";
    files::write(progress::FILE, damaged);
    EXPECT_EQ(done(1), progress::Written::UNREADABLE);
    EXPECT_EQ(files::read(progress::FILE), damaged);
    files::remove(progress::FILE);
}

// Three saves leave two states to draw on: the newest with 3 missions, and the one before it with
// 2 missions and the jumps. The file is then cut short in different places and read again.
TEST(Progress, GetsBackWhatACrashHasCutOff) {
    const auto done = [](int missions) { progress::write([=](Config& kept) { kept.set("story", "done", missions); }); };
    files::remove(progress::FILE);
    done(2);
    progress::write([](Config& kept) { kept.set("side", "jumps", Json::parse("{\"3\": true}")); });
    done(3);
    const std::string whole = *files::read(progress::FILE);
    // What is still in the cut file wins, and the rest comes from the save before. With nothing
    // left, or only the section's name, that gives 2 missions; with "done = 3" still there it
    // gives 3, and only the jumps are fetched.
    struct { const char* left; int missions; } const CASES[] = {{"", 2}, {"[story]\n", 2}, {"[story]\ndone = 3\n", 3}};
    for (const auto& c : CASES) {
        files::write(progress::FILE, c.left);
        const Config kept = progress::read();
        EXPECT_EQ(kept.get("story", "done", 0), c.missions) << c.left;
        EXPECT_TRUE(kept.get("side", "jumps", std::map<int, bool>{})[3]) << c.left;
    }
    // This holds just for the last case, where 3 missions and the jumps come together again. It
    // shows that reading also mends the file on disk, not only the values handed back.
    EXPECT_EQ(*files::read(progress::FILE), whole) << "and so has the file";

    // Deleting the file differs from cutting it short: without a file the earlier save isn't
    // consulted, and the count is 0.
    files::remove(progress::FILE);
    EXPECT_EQ(progress::read().get("story", "done", 0), 0) << "a missing one is a new game";
    // After begin_anew even an empty file, which gave 2 missions above, gives 0.
    progress::begin_anew();
    files::write(progress::FILE, "");
    EXPECT_EQ(progress::read().get("story", "done", 0), 0) << "and nothing of the old one comes back";
    files::remove(progress::FILE);
    progress::anew = false;                      // no game begins with it
}

TEST(Progress, WhatFoundNoRoomIsWrittenWithTheNextSave) {
    // The variable must be set before the tests run, since a path can't be made from a null
    // pointer.
    const std::filesystem::path folder = std::getenv("TOLVGAME_USER"), aside = folder.string() + "-aside";
    // The old save goes first, so that the folder moved aside holds none and the 4 read later can
    // only come from this test.
    files::remove(progress::FILE);
    std::filesystem::rename(folder, aside);
    std::ofstream(folder) << "no folder";            // not even root can write into it
    EXPECT_EQ(progress::write([](Config& kept) { kept.set("story", "done", 4); }), progress::Written::FAILED);
    // The plain file has to go before the folder can take its name back.
    std::filesystem::remove(folder);
    std::filesystem::rename(aside, folder);
    // Nothing has reached the disk at this point, so the 4 comes from what the failed write has
    // kept in memory.
    EXPECT_EQ(progress::read().get("story", "done", 0), 4) << "whoever goes on in this program has it";
    progress::write_rest();
    // A Config of its own loads straight from the file. progress::read would give 4 even if
    // write_rest had done nothing.
    Config kept;
    kept.load(progress::FILE);
    EXPECT_EQ(kept.get("story", "done", 0), 4);
    files::remove(progress::FILE);
}

struct Mission : PlayedGame {
    // Ends whatever mission a test has left running. He leaves the car first, then dies, and the
    // short play lets the story notice it; only then is the save deleted and the game's own
    // teardown run.
    void TearDown() override {
        me().exit_car(true);
        me().health = 0;                         // so it ends
        play(0.1f);
        EXPECT_FALSE(Missions::I->active());
        files::remove(progress::FILE);
        PlayedGame::TearDown();
    }

    // Counts those whose role is "waiting". The handle is tested before it is followed, because
    // the list may still hold handles of people who are gone.
    static long waiting() {
        return std::count_if(game->peds.begin(), game->peds.end(), [](const Handle<Ped>& one) { return one && one.get()->street_role == "waiting"; });
    }

    // In the first mission, with the relay aboard and the broadcast crew in sight.
    static Car* bring_the_relay() {
        // Goes through the first three steps by hand: start at the giver, wait out the talk, get a
        // car, then fetch the relay. Whoever calls it gets a car 20 units from the next ring, near
        // enough for the crew to be there, but not yet delivered, and has to remove that car.
        Missions& story = *Missions::I;
        empty_the_streets();
        story.begin_with(0);
        put(story.giver->position - UP * 1.4f, 0);
        play(0.1f);
        // Standing in the giver's ring may already have started the mission; _start is called only
        // if it hasn't.
        if (!story.active()) story._start();
        // At most 300 turns of 0.1 s, so the talk may last 30 s of game time.
        for (int guard = 0; story.step_ == 0 && guard < 300; ++guard) play(0.1f);
        EXPECT_EQ(story.step_, 1);

        Car* const car = game->traffic._add_car(SQUARE, 0, {1, 1, 1}, "parked", "sedan");
        me().enter_car(car);
        for (int guard = 0; story.step_ < 3 && guard < 100; ++guard) {
            // The mark floats 1.4 above the ground, hence the subtraction. The car is put back
            // there at rest in every turn until the step counts as done.
            if (story.step_ == 2) car->position = story.goal->position - UP * 1.4f, car->spd = 0;
            play(0.1f);
        }
        EXPECT_EQ(waiting(), 0) << "nobody stands at the other end of town";
        car->position = story.goal->position + Vec3{0, -1.4f, 20};
        play(0.1f);
        EXPECT_EQ(waiting(), 2);
        return car;
    }
};

TEST_F(Mission, ItsCarStandsAtTheKerbAndItsEndCanBeReadBeforeTheNext) {
    Missions& story = *Missions::I;
    for (const int mission : {6, 1}) {           // a van and a sports car
        // The second round still has the first one's car. Removing it fails that mission, and the
        // short play lets this happen before the next begins.
        if (Car* const last = story.target_car.get()) game->traffic._remove_car(last), play(0.1f);         // fails it
        story.begin_with(mission);
        put(story._pos("giver"), 0);
        story._start();
        const Car& car = *story.target_car.get();
        for (const float side : {-1.0f, 1.0f})
            for (const float end : {-1.0f, 1.0f}) {
                // hull.x and hull.y are half the width and half the length, so the four sign pairs
                // give the four corners. One corner on the pavement is enough to fail.
                const Vec3 corner = car.position + car.right() * (side * car.hull.x) + car.fwd() * (end * car.hull.y);
                EXPECT_TRUE(game->world->is_road(corner.x, corner.z)) << M[size_t(mission)].name;
            }
    }
    Car& car = *story.target_car.get();
    me().position = car.position + UP;
    me().enter_car(&car);
    for (int guard = 0; story.step_ == 0 && guard < 50; ++guard) play(0.1f);
    // The save now says 6 while this game is about to finish its second mission. The story in
    // memory goes to 2, but the file must keep the larger number.
    progress::write([](Config& kept) { kept.set("story", "done", 6); });           // by another game that runs meanwhile
    // One dollar below the largest int: a plain addition of any reward above 1 would overflow, so
    // the sum has to stop at the limit.
    me().cash = std::numeric_limits<int>::max() - 1;
    car.position = story.goal->position;
    play(0.1f);
    EXPECT_EQ(story.done, 2);
    EXPECT_EQ(progress::read().get("story", "done", 0), 6) << "nobody's story is taken back";
    EXPECT_EQ(me().cash, std::numeric_limits<int>::max()) << "nor does a reward make him poor";
    // The mission ended in the 0.1 s before this. He already stands in the next ring, yet nothing
    // may start for the first 4 s, and by 5 s it must have started.
    play(4);
    EXPECT_FALSE(story.active()) << "the last line tells the twist";
    play(1);
    EXPECT_TRUE(story.active()) << "the next mark stands where he has brought the car";
}

TEST_F(Mission, WhoeverStopsBesideTheRingReadsWhereItIs) {
    Missions& story = *Missions::I;
    story.begin_with(0);
    play(4);                                     // the last test's failure is over
    put(story.giver->position, 0);
    play(0.1f);
    Car* const car = game->traffic._add_car(SQUARE, 0, {1, 1, 1}, "parked", "sedan");
    me().enter_car(car);
    for (int guard = 0; story.step_ < 2 && guard < 300; ++guard) play(0.1f);
    ASSERT_EQ(story.step_, 2);
    // Parks the car a given way past the middle of the ring, measured along its own nose, and
    // returns the last note of the next 1.1 s. Old notes are cleared first, so an earlier hint
    // can't pass for a new one; no note gives an empty text, which fails the search.
    const auto stop = [&](float past) {
        car->position = story.goal->position - UP * 1.4f + car->fwd() * past;
        car->spd = 0;
        game->hud->notes.clear();
        play(1.1f);
        return game->hud->notes.empty() ? std::string() : game->hud->notes.back().text;
    };
    EXPECT_NE(stop(7).find("behind you"), std::string::npos);
    play(4.5f);
    EXPECT_NE(stop(-7).find("ahead of you"), std::string::npos);
    // 7 units off is still outside and earns a hint; 4 units off is inside and completes the step.
    stop(-4);
    play(0.2f);
    EXPECT_EQ(story.step_, 3) << "whose middle is inside has arrived";
    me().exit_car(true);
    game->traffic._remove_car(car);
}

TEST_F(Mission, WhoeverDeliversIsAwaited) {
    Missions& story = *Missions::I;
    Car* const car = bring_the_relay();
    // Both calls spread fear from a car 20 units from the crew, which would normally drive people
    // on foot away.
    Ped::run_from(car->position, 60);
    Ped::alarm(car->position + Vec3{0, 0, 7});
    EXPECT_EQ(waiting(), 2) << "the police are after him, not after them";
    car->position = story.goal->position - UP * 1.4f;
    for (int guard = 0; story.active() && guard < 30; ++guard) car->spd = 0, play(0.1f);
    EXPECT_EQ(story.done, 1);
    const auto carries = [&] { return std::any_of(game->peds.begin(), game->peds.end(), [](const Handle<Ped>& one) { return one && one.get()->act == "carry"; }); };
    // One of the crew has 4 s to begin carrying. After 9 more he must be done, and both must still
    // count as waiting.
    for (int guard = 0; !carries() && guard < 40; ++guard) play(0.1f);
    EXPECT_TRUE(carries()) << "one has taken it out of his car";
    play(9);
    EXPECT_FALSE(carries());
    EXPECT_EQ(waiting(), 2) << "and they stay with their van";
    me().exit_car(true);
    game->traffic._remove_car(car);
}

TEST_F(Mission, NobodyComesForACrewThatIsRunOver) {
    Car* const car = bring_the_relay();
    const auto vans = [] { return std::count_if(game->cars.begin(), game->cars.end(), [](const Handle<Car>& one) { return one && one.get()->kind == "van"; }); };
    const auto before = vans();
    // Goes through a copy of the list, so that whatever a hit does to game->peds can't upset the
    // loop.
    for (const Handle<Ped>& one : std::vector(game->peds))
        if (one && one.get()->street_role == "waiting") one.get()->hit(999, {0, 0, 1});
    play(2);
    EXPECT_EQ(waiting(), 0);
    EXPECT_EQ(vans(), before);
    me().exit_car(true);
    game->traffic._remove_car(car);
    // Two people have been run over, and the game goes on into the next test; without this his
    // crimes would follow him there.
    game->crime.forget();
}

TEST_F(Mission, TheCourierFleesFromWhoeverHasFoundACar) {
    Missions& story = *Missions::I;
    story.begin_with(2);
    // He waits 90 units from the giver, so that he doesn't start the mission too early while the
    // failure wears off.
    put(game->world->free_ground(story._pos("giver") + Vec3{0, 0, 90}, 12), 0);
    play(4);                                     // the last test's failure is over
    put(story._pos("giver"), 0);
    story._start();
    Car& courier = *story.target_car.get();
    const Vec3 begins = courier.position;
    // As long as he is on foot the courier stays within 1 unit of his place, which leaves time to
    // find a car.
    play(4);
    EXPECT_LT(length(courier.position - begins), 1);
    // Looks for the nearest parked car, the one a player on foot would take.
    Car* near = nullptr;
    for (Car* car : alive(game->cars))
        if (car->mode == "parked" && (!near || length(car->position - me().position) < length(near->position - me().position))) near = car;
    ASSERT_LT(length(near->position - me().position), 40) << "and one stands there for him";
    me().enter_car(near);
    play(15);
    EXPECT_GT(length(courier.position - begins), 80) << "no light holds him up";
    // Begins at 25.5 percent of full health. Nobody shoots or rams in the next 2 s, yet the engine
    // must catch fire with him 30 units behind, so being followed has to cost the courier health
    // by itself.
    courier.hp = 0.255f * Car::MAX_HP;
    me().exit_car(true);
    put(courier.position - courier.fwd() * 30, 0);
    play(2);
    EXPECT_TRUE(courier.fire_node) << "his engine doesn't last: whoever stays after him gets him";
}

TEST_F(Mission, TheWitnessIsThereWhenHeSpeaks) {
    Missions& story = *Missions::I;
    story.begin_with(3);
    put(story._pos("giver"), 0);
    story._start();
    play(11);
    const Gangster* const witness = story.client();
    ASSERT_TRUE(witness);
    EXPECT_LT(length(witness->position - me().position), 5);
    for (int guard = 0; story.step_ == 0 && guard < 60; ++guard) play(0.1f);
    // Compares the pointers, so a second witness who looks just like the first would fail.
    EXPECT_EQ(story.client(), witness) << "and nobody else comes along";
}

TEST_F(Mission, WhatIsStolenIsBroughtOrTheMissionFails) {
    Missions& story = *Missions::I;
    const auto steal = [&] {
        story.begin_with(1);
        put(story._pos("giver"), 0);
        story._start();
        Car* const car = story.target_car.get();
        me().enter_car(car);
        for (int guard = 0; story.step_ == 0 && guard < 50; ++guard) play(0.1f);
        return car;
    };
    Car* car = steal();
    // Noted while he still sits in the car: as soon as he gets out, the goal moves back to the car
    // and the ring can't be read from it.
    const Vec3 ring = story.goal->position;
    me().exit_car(true);
    play(0.1f);
    EXPECT_LT(length(level(story.goal->position - car->position)), 1) << "the mark leads back to the car";
    // Now he is in the ring without the car, which is still where he took it, and that must not
    // count as a delivery.
    put(ring, 0);
    play(0.1f);
    EXPECT_TRUE(story.active()) << "nobody pays for a walk";
    car->mark(marks::INSTANT);
    car->hp = 0;
    play(0.2f);
    EXPECT_FALSE(story.active()) << "nor for a wreck";
    EXPECT_EQ(story.done, 1);

    car = steal();
    // The car stands 8 units from the middle and he walks in. Unlike the walk above, this counts,
    // because the car is close by.
    car->position = ring - UP * 1.4f + car->fwd() * 8;
    me().exit_car(true);
    put(ring, 0);
    play(0.1f);
    EXPECT_EQ(story.done, 2) << "whoever parks beside the ring and walks in has brought it";
}

TEST_F(Mission, TheRelayBurnsWithTheCarAroundHim) {
    Missions& story = *Missions::I;
    std::string why;
    story.begin_with(0);
    // The callback writes into a local string. It is emptied again before the test ends, since the
    // story outlives that string and a later failure would write into memory that is gone.
    story.on_fail = [&](const std::string& reason) { why = reason; };
    Car* const car = game->traffic._add_car({-33, 0.2f, -60}, 0, {1, 1, 1}, "parked", "sedan");
    me().enter_car(car);
    story._start();
    for (int guard = 0; story.step_ < 2 && guard < 300; ++guard) play(0.1f);
    play(2);
    car->hp = 0;
    car->mark(marks::INSTANT);
    play(0.2f);
    story.on_fail = {};
    // He sits in the car when it blows up, so his death could be reported as well; the lost
    // transport must be the reason that he reads.
    EXPECT_EQ(why, "Your transport was destroyed");
}

// A taxi drives into his side, pushes him off the street, and stays there.
TEST_F(Mission, WhereverTheCourierIsRammedHeSoonDrivesOnOrBurns) {
    constexpr float SOON = 15;                   // s
    empty_the_streets();
    const World& world = *game->world;
    // Steps of 37 scatter the places over the town, and odd and even places take opposite lanes:
    // edge 0, then 37 the other way, then 74. Edges without traffic or with fewer than 15 lane
    // points are passed over and don't count among the 16.
    for (int place = 0, rams = 0; rams < 16; ++place) {
        const int edge = place * 37 % int(world.edges.size());
        const std::vector<Vec2>& lane = world.lane(edge, place % 2);
        if (!world.edges[size_t(edge)].ai || lane.size() < 15) continue;
        ++rams;
        const float along = heading_of(lane[4] - lane[3]);
        const Vec3 begins{lane[3].x, world.ground_base(lane[3].x, lane[3].y), lane[3].y};
        put(begins - C::fwd(along) * 25 + UP * 0.3f, along);
        play(0.3f);
        Car& courier = *game->traffic._add_car(begins, along, {1, 0, 0}, "parked", "sports");
        courier.mark(marks::KEEP_CREW);
        Flight flight(*game, courier);
        const auto flees = [&] { flight.step(1 / 60.0f), stage->frame(); };
        // 200 frames are about 3.3 s, enough for the courier to be under way before he is hit.
        for (int k = 0; k < 200; ++k) flees();

        // Aims at where the courier will be in 0.35 s, from 9 units back and about 56 degrees off
        // his direction. At 20 m/s that point lies 7 m ahead. Every third ram comes from the other
        // side.
        const Vec3 way = unit(courier.fwd() + courier.right() * (rams % 3 ? 1.5f : -1.5f)), from = courier.position + courier.fwd() * (0.35f * courier.spd) - way * 9;
        Car& taxi = *game->traffic._add_car({from.x, world.ground_base(from.x, from.z), from.z}, heading_of(way), {1, 1, 0}, "parked", "taxi");
        // The speed is set anew in every frame, so the crash can't stop the taxi: a third of a
        // second at 17, then 1.5 s of pushing at 9.
        for (int k = 0; k < 110; ++k) taxi.spd = k < 20 ? 17.0f : 9.0f, flees();
        const Vec3 rammed = courier.position;
        float t = 0;
        // Ends early when he burns, or when he drives in mode "ai" again and has come 15 units
        // from where the push left him. If neither happens, t runs up to SOON and the check below
        // fails.
        for (; t < SOON && !courier.fire_node && (courier.mode != "ai" || length(courier.position - rammed) < 15); t += 1 / 60.0f) flees();
        EXPECT_LT(t, SOON) << "at " << rammed.x << ", " << rammed.z;
        game->traffic._remove_car(&taxi), game->traffic._remove_car(&courier);
    }
}

TEST_F(Mission, ThePhoneLeadsToDoorsAndWorkHasTheLineFirst) {
    // A place in Phone::CONTACTS, counted from 0; it has to change when the order of that list
    // does.
    constexpr int HOSPITAL = 3;
    Phone& phone = *Phone::I;
    for (const SpecialPlace& place : game->world->specials) {
        if (place.type != "hospital") continue;
        put(place.door + Vec3{20, 0, 0}, 0);
        phone.waypoint = phone.find_(HOSPITAL);
        ASSERT_TRUE(somewhere(phone.waypoint));
        put(place.door, 0);
        play(0.1f);
        EXPECT_FALSE(somewhere(phone.waypoint)) << "he has arrived at " << place.title;
    }
    put(SQUARE, 0);
    for (size_t k = 0; k < Phone::CONTACTS.size(); ++k) {
        const Phone::Contact& contact = Phone::CONTACTS[k];
        // A contact without kinds leads nowhere and is let off; the others must find a place from
        // the square.
        EXPECT_TRUE(contact.kinds.empty() || somewhere(phone.find_(int(k)))) << contact.label << " never answers: map_icons in rules/guide.cpp gives no such icon";
    }
    Missions& story = *Missions::I;
    story.begin_with(0);
    story._start();
    EXPECT_FALSE(somewhere(mission_target(*game))) << "no bonus distracts him while he listens, or looks for a car";
}

// Has no teardown of its own, because no story runs here; the test itself sends the client off and
// removes the car.
class Escort : public PlayedGame {};

TEST_F(Escort, WalksRoundTheCarToTheFreeSeatAndOutAgain) {
    empty_the_streets();
    put(SQUARE, 0);
    Car* const car = game->traffic._add_car(SQUARE, 0, {1, 1, 1}, "parked", "sedan");
    // He appears at the driver's door, so he has to walk round the car to reach the free seat.
    // After 1 s he can't be in it, after 10 s he must be.
    Gangster* const client = StreetLife::I->spawn_crew(car->exit_point(0), "Salsa Quarter", 1, false, true).front().get();
    client->escort = true;
    me().enter_car(car);
    play(1);
    EXPECT_FALSE(client->rides()) << "he can't be on the other side yet";
    play(9);
    EXPECT_TRUE(client->rides());
    me().exit_car(true);
    play(2);
    EXPECT_FALSE(client->rides());
    EXPECT_LT(length(client->position - me().position), 6);
    client->retire();
    game->traffic._remove_car(car);
}
