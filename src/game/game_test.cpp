// The running game as a person has it: started from the command line, paused by a key, left by the menu.
#include "core/game_mode.h"
#include "core/settings.h"
#include "core/settings_menu.h"
#include "game/whole_program.h"
#include "player/bullet_time.h"
#include "vehicles/car.h"

#include "platform/control.h"
#include "platform/files.h"

#include <gtest/gtest.h>

namespace {

std::unique_ptr<Node> the_game() { return std::make_unique<Game>(); }

// Plays as a coroutine beside the game: each co_await hands control back so that frames can pass,
// and the next line sees what they did. The steps build on one another, so their order must stay.
struct Visitor : Somebody {
    Task play_it() override {
        while (!game()) co_await next_frame();
        const float before = game()->t;
        co_await next_frame(10);
        expect(game()->t > before, "time passes");

        // Switched on first, or the check after the pause would prove nothing.
        BulletTime::I->toggle();
        tap(Key::ESCAPE);
        co_await next_frame(2);
        expect(!BulletTime::I->active, "a pause ends the player's slow motion");
        const float paused_at = game()->t;
        expect(scene::paused && game()->pause_layer, "Esc opens the pause menu");
        co_await next_frame(10);
        expect(game()->t == paused_at, "time stands still behind it");
        tap(Key::ESCAPE);
        co_await next_frame(2);
        expect(!scene::paused && !game()->pause_layer, "and closes it");

        tap(Key::G);
        co_await next_frame(2);
        // The settings file written by somebody_plays() starts the game at preset 2, so one step
        // on is 3.
        expect(game()->quality == 3 && Settings::get_v("preset") == 3, "G takes the next preset, and it is kept");

        tap(Key::ESCAPE);
        co_await next_frame(2);
        // The button is found by its text, which must match the one open_pause() gives it.
        for (Button* button : game()->pause_layer.get()->all<Button>())
            if (button->text == "SETTINGS") button->press();
        co_await next_frame(2);
        tap(Key::RIGHT);                         // the first row, the preset, has the focus: on from Ultra comes Custom, which changes nothing
        tap(Key::RIGHT);
        co_await next_frame(2);
        expect(Settings::get_v("draw") == 60, "the settings screen changes the preset");
        tap(Key::ESCAPE);
        co_await next_frame(2);
        expect(scene::paused && game()->pause_layer && !game()->find<SettingsMenu>("SettingsMenu"), "Esc closes the settings alone");
        expect(game()->quality == 0, "and no change waits for longer than that");
        tap(Key::ESCAPE);
        co_await next_frame(2);

        const auto driving = [] {
            int count = 0;
            for (Car* car : alive(game()->cars)) count += car->mode == "ai";
            return count;
        };
        // Half the density must give half the cars, 13 of 26. Going back to 100 shows that the
        // number grows again as well as shrinks. Cars come and go over time, so up to 400 frames
        // are allowed, fewer if the number is reached sooner.
        for (const auto& [density, cars] : {std::pair{100, 26}, {50, 13}, {100, 26}}) {
            Settings::set_v("traffic", float(density));
            game()->apply_settings();
            for (int wait = 0; wait < 400 && driving() != cars; ++wait) co_await next_frame();
            expect(driving() == cars, "as many cars drive as were asked for");
        }

        // The handle turns false once the old game is gone. Waiting for that as well as for a game
        // keeps the last check from looking at the old one.
        const Handle<Game> old = game();
        game()->open_pause();
        game()->restart_mode();
        // With the layer retired, open_pause() can run again and sets the pause after the restart
        // was asked for. The new game must run in spite of it.
        game()->pause_layer.get()->retire();     // Esc twice more within the same picture
        game()->open_pause();
        while (old || !game()) co_await next_frame();
        expect(!scene::paused && scene::time_scale == 1, "a new game runs");
        scene::quit(failed);
    }
};

int somebody_plays() {
    // The file is written before the settings are forgotten, so that the preset in it is what the
    // program starts with.
    files::write("user:settings.cfg", "[gfx]\npreset = 2\n");
    Settings::forget();
    return run_program({}, [] {
        scene::root()->add<Visitor>();
        return the_game();
    });
}

}  // namespace

// Each in a program of its own, as programs leave things behind.
TEST(GameDeathTest, IsPausedContinuedAndBegunAnew) {
    if (!files::exists("data/qk/layout.json")) GTEST_SKIP() << "the studio has made no city yet";
    // The program runs in a child process, and _Exit ends it with the status at once, without
    // running destructors of static objects.
    EXPECT_EXIT(std::_Exit(somebody_plays()), testing::ExitedWithCode(0), "");
}

TEST(GameDeathTest, EndsWithAStatusThatScriptsCanTrust) {
    if (!files::exists("data/qk/layout.json")) GTEST_SKIP() << "the studio has made no city yet";
    struct { const char* what; std::vector<std::string> words; int status; } const CASES[] = {
        {"a simulation that came to its end", {"--sim=5"}, 0},
        {"a number of frames that is none", {"--shot=aerial", "--frames=many"}, 1},
        {"a test drive in no vehicle", {"--cartest=zebra"}, 1},
    };
    for (const auto& c : CASES) EXPECT_EXIT(std::_Exit(run_program(c.words, the_game)), testing::ExitedWithCode(c.status), "") << c.what;
}
