#include "activities/caption_bar.h"
#include "activities/mission_table.h"
#include "activities/progress.h"

#include "game/played_game.h"
#include "pedestrians/gangster.h"
#include "pedestrians/street_life.h"
#include "player/player.h"
#include "rules/traffic.h"
#include "vehicles/car.h"

#include "platform/files.h"
#include "platform/json.h"

#include <gtest/gtest.h>

TEST(Story, EveryLineCanBeReadInItsTime) {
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
    struct { const char *text, *speaker, *line; } const CASES[] = {
        {"NINA:  On air. ", "NINA", "On air."},
        {"Nina: on air", "", "Nina: on air"},
        {"10:30 is the time", "", "10:30 is the time"},
        {"THE MAN FROM THE LONG PIER: hm", "", "THE MAN FROM THE LONG PIER: hm"},
        {"nobody says this", "", "nobody says this"},
    };
    CaptionBar bar;
    for (const auto& c : CASES) {
        bar.say(c.text, 2);
        EXPECT_EQ(bar.speaker, c.speaker) << c.text;
        EXPECT_EQ(bar.line, c.line) << c.text;
    }
}

TEST(Progress, ChangesItsOwnKeysAndNeverAFileThatItCannotRead) {
    files::remove(progress::FILE);
    const auto done = [](int missions) { return progress::write([&](Config& kept) { kept.set("story", "done", missions); }); };
    ASSERT_EQ(done(2), progress::Written::YES);
    progress::write([](Config& kept) { kept.set("side", "jumps", Json::parse("{\"3\": true}")); });
    ASSERT_EQ(done(3), progress::Written::YES);
    EXPECT_EQ(progress::read().get("story", "done", 0), 3);
    EXPECT_TRUE(progress::read().get("side", "jumps", std::map<int, bool>{})[3]) << "what others have written stays";

    const std::string damaged = "[story\ndone = = 5\n\x01";
    files::write(progress::FILE, damaged);
    EXPECT_EQ(done(1), progress::Written::UNREADABLE);
    EXPECT_EQ(files::read(progress::FILE), damaged);
    files::remove(progress::FILE);
}

class Escort : public PlayedGame {};

TEST_F(Escort, WalksRoundTheCarToTheFreeSeatAndOutAgain) {
    empty_the_streets();
    put(SQUARE, 0);
    Car* const car = game->traffic._add_car(SQUARE, 0, {1, 1, 1}, "parked", "sedan");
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
