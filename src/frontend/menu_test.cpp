// From the title menu into the game, as a newcomer goes: by keys alone.
#include "city/bg_load.h"
#include "core/settings.h"
#include "frontend/login.h"
#include "frontend/menu.h"
#include "game/whole_program.h"

#include "platform/counters.h"
#include "platform/files.h"
#include "platform/json.h"
#include "platform/run.h"
#include "platform/virtual_pad.h"

#include <algorithm>
#include <ctime>
#include <gtest/gtest.h>
#include <set>

namespace {

// Goes from the login through the choice of a character into the game, then back to the menu and
// in again three times. The other players below borrow its helpers. Input is followed by a few
// frames before the result is looked at, so that the program has time to act on it.
struct Newcomer : Somebody {
    static Menu* menu() { return dynamic_cast<Menu*>(scene::current()); }
    static Button* focused() {
        for (Button* button : scene::current()->all<Button>())
            if (button->focused()) return button;
        return nullptr;
    }
    static bool at(std::string_view name) { return focused() && focused()->name == name; }

    Task play_it() override {
        while (!menu()) co_await next_frame();
        co_await next_frame(3);
        expect(menu()->find<Login>("Login"), "the first menu of a run asks for a name");
        tap(Key::UP);                            // from ENTER to the field above it
        co_await next_frame(2);
        for (const char* letter : {"T", "e", "a"}) input::send({.kind = Event::TYPED, .typed = letter});
        tap(Key::ENTER);
        co_await next_frame(60);
        // Read afresh from the file, so a name that was merely held in memory would not pass.
        Config profile;
        profile.load("user:profile.cfg");
        expect(profile.get<std::string>("profile", "name", "") == "Tea", "the name is kept");
        expect(!menu()->find<Login>("Login") && at("free"), "the menu's first entry has the focus");

        // Letters and arrows take turns, so both kinds of key must move the focus. Four steps lead
        // from "free" to "help", and four lead back later.
        for (const Key down : {Key::S, Key::DOWN, Key::S, Key::DOWN}) {
            tap(down);
            co_await next_frame(2);
        }
        expect(at("help"), "down the left side to the controls");
        tap(Key::ENTER);
        co_await next_frame(2);
        expect(focused() && focused()->text == "BACK", "which lie over the menu");
        tap(Key::ESCAPE);
        co_await next_frame(3);
        expect(at("help"), "and are gone with Esc");
        for (int k = 0; k < 4; ++k) {
            tap(Key::UP);
            co_await next_frame(2);
        }
        expect(at("free"), "the keys lead back up");

        tap(Key::ENTER);
        co_await next_frame(3);
        expect(at("RAY"), "who has never chosen chooses a character first");
        tap(Key::RIGHT);
        co_await next_frame(2);
        tap(Key::ENTER);
        while (!game()) co_await next_frame();
        expect(Settings::get_v("character") == 4, "and plays as that one");

        int nodes = 0;                           // of the menu with the city behind it
        for (int visit = 0; visit < 3; ++visit) {
            game()->to_menu();
            while (!menu() || !BgLoad::I || !BgLoad::I->over()) co_await next_frame();
            co_await next_frame(5);
            expect(at("free"), "back in the menu nobody is asked again");
            // The count is taken after the first game and not before it, so what a first visit
            // leaves for good is part of the measure. The second and third return must then match
            // it exactly. The wait above for the city matters too, for a count taken during its
            // loading could differ from one return to the next.
            if (visit == 0) nodes = counters().nodes;
            expect(counters().nodes == nodes, "nothing is left of earlier games");
            tap(Key::ENTER);
            while (!game()) co_await next_frame();
            co_await next_frame(60);
        }
        scene::quit(failed);
    }
};

// Keys, mouse, pad and finger each reach every entry and press it.
struct Visitor : Newcomer {
    // An entry is seen when it gets the focus and pressed when its on_press runs; check demands
    // both.
    std::set<std::string> seen, pressed;         // names of entries
    VirtualPad pad;
    Button* entry(const std::string& name) { return menu()->find<Button>(name); }

    // Searches the menu like a graph, with entries as nodes and the four directions as edges. Each
    // entry taken from the stack is pressed once, then left in every direction, and whatever gains
    // the focus for the first time is put on the stack. The caller's press turns a key into an
    // event of its device, so one walk serves keys, cross and stick.
    Task go_round(const char* who, std::function<void(Key, bool)> press) {
        seen = {"free"}, pressed.clear();
        for (std::vector<std::string> open{"free"}; !open.empty();) {
            // A copy, because pop_back destroys the string that back refers to.
            const std::string from = open.back();
            open.pop_back();
            entry(from)->focus();
            for (const bool down : {true, false}) {
                press(Key::ENTER, down);
                co_await next_frame(3);
            }
            for (const Key way : {Key::UP, Key::DOWN, Key::LEFT, Key::RIGHT}) {
                // The direction before may have moved the focus away, so each one starts from the
                // same entry again.
                entry(from)->focus();
                for (const bool down : {true, false}) {
                    press(way, down);
                    co_await next_frame(3);
                }
                // insert reports true for a new name alone. No entry is therefore visited twice,
                // and the walk ends even though the directions lead in circles.
                if (focused() && seen.insert(focused()->name).second) open.push_back(focused()->name);
            }
        }
        check(who);
    }
    // Names each entry that was missed, together with the device, instead of stopping at the
    // first.
    void check(const char* who) {
        for (Button* button : menu()->all<Button>()) {
            if (seen.contains(button->name) && pressed.contains(button->name)) continue;
            std::fprintf(stderr, "%s: ", who);
            expect(false, button->name.c_str());
        }
    }

    Task play_it() override {
        Login::done = true;
        while (!menu()) co_await next_frame();
        co_await next_frame(3);
        // Each entry's action gives way to a note of its name. Otherwise the first press would
        // open a page or start the game, and the walk would lose the menu under it.
        for (Button* button : menu()->all<Button>()) button->on_press = [this, name = button->name] { pressed.insert(name); };

        co_await go_round("keys", [](Key key, bool down) { input::send({.kind = Event::KEY, .key = key, .pressed = down}); });
        if (input::pad().connected)
            for (const bool stick : {false, true})
                co_await go_round(stick ? "pad's stick" : "pad's cross", [this, stick](Key key, bool down) {
                    constexpr std::tuple<Key, Pad::Buttons, Vec2> WAYS[] = {
                        {Key::ENTER, Pad::A, {}}, {Key::UP, Pad::UP, {0, -1}}, {Key::DOWN, Pad::DOWN, {0, 1}}, {Key::LEFT, Pad::LEFT, {-1, 0}}, {Key::RIGHT, Pad::RIGHT, {1, 0}}};
                    // Begins neutral at each call. On release no row below applies, so an empty
                    // pad is sent, which lets go of button and stick alike.
                    Pad held;
                    for (const auto& [known, button, tilt] : WAYS) {
                        if (!down || known != key) continue;
                        // The stick can only point, so in its round, too, ENTER is given by the
                        // button.
                        if (stick && known != Key::ENTER) held.left = tilt;
                        else held.buttons = button;
                    }
                    pad.set(held);
                });
        // Pointers need no search: they go straight to the middle of each entry. One at {100, 200}
        // with a size of {300, 48} is hit at {250, 224}. The mouse is moved there before it
        // presses; a finger simply lands.
        for (const bool finger : {false, true}) {
            seen.clear(), pressed.clear();
            for (Button* button : menu()->all<Button>()) {
                const Vec2 at = button->area().at + button->area().size / 2;
                if (!finger) input::send({.kind = Event::MOTION, .at = at});
                for (const bool down : {true, false}) {
                    if (finger) input::send({.kind = Event::TOUCH, .pressed = down, .at = at});
                    else input::send({.kind = Event::BUTTON, .button = Mouse::LEFT, .pressed = down, .at = at});
                    co_await next_frame(2);
                }
                if (button->focused()) seen.insert(button->name);
            }
            check(finger ? "finger" : "mouse");
        }
        scene::quit(failed);
    }
};

int visitor_looks_round() {
    // Without the preload no city comes in behind the menu, and the round needs the entries alone.
    return run_program({"--nopreload"}, [] {
        scene::root()->add<Visitor>();
        return std::make_unique<Menu>();
    });
}

// A folder stands wherever the old story could go.
struct Unlucky : Newcomer {
    Task play_it() override {
        Login::done = true;
        while (!menu()) co_await next_frame();
        const std::time_t now = std::time(nullptr);
        std::vector<std::string> folders;
        // The backup is named after the second in which the press happens, which can't be known
        // here, so twenty names are taken ahead. A start at 12:00:05 covers up to 12:00:24. The
        // pattern has to match the one in _new_game, or the rename would find a free name.
        for (std::time_t then = now; then < now + 20; ++then) {
            char name[80];
            std::strftime(name, sizeof name, "user:progress_backup_%Y-%m-%dT%H-%M-%S.cfg", std::localtime(&then));
            // The file inside keeps the folder from being empty, and no file can be renamed onto
            // such a folder.
            files::write(folders.emplace_back(name) + "/taken", "");
        }
        Button* const anew = menu()->find<Button>("new");
        // The first press arms New Game, the second tries to put the story aside and fails.
        for (int press = 0; press < 2; ++press) {
            anew->on_press();
            co_await next_frame(3);
        }
        expect(menu() && !menu()->find<Button>("RAY"), "the menu stays");
        expect(files::read("user:progress.cfg") == "old", "and so does the story");
        const std::vector<Label*> texts = menu()->all<Label>();
        expect(std::any_of(texts.begin(), texts.end(), [](const Label* one) { return one->text.starts_with("Your old save could not be put aside"); }), "and says so");
        // The file goes first, since the folder can be removed once it is empty.
        for (const std::string& folder : folders) files::remove(folder + "/taken"), files::remove(folder);
        files::remove("user:progress.cfg");
        scene::quit(failed);
    }
};

int old_story_stays() {
    files::write("user:progress.cfg", "old");
    return run_program({"--nopreload"}, [] {
        scene::root()->add<Unlucky>();
        return std::make_unique<Menu>();
    });
}

int newcomer_plays() {
    // Without a profile the login appears, and the settings written here hold no char_picked, so
    // the choice of a character comes up as well.
    files::remove("user:progress.cfg");
    files::remove("user:profile.cfg");
    files::write("user:settings.cfg", "[gfx]\npreset = 0\n");
    Settings::forget();
    return run_program({}, [] {
        scene::root()->add<Newcomer>();
        return std::make_unique<Menu>();
    });
}

}  // namespace

TEST(MenuDeathTest, LeadsIntoTheGameAndBack) {
    // Asked before the program is started: without a city the walk into the game is skipped, not
    // failed. The two tests below stay in the menu and need no such question.
    if (!files::exists("data/qk/layout.json")) GTEST_SKIP() << "the studio has made no city yet";
    EXPECT_EXIT(std::_Exit(newcomer_plays()), testing::ExitedWithCode(0), "");
}

// A death test runs its statement in a child process, so the settings and scene of one run don't
// reach the next. _Exit hands the program's result over as the exit code without running static
// destructors.
TEST(MenuDeathTest, EveryEntryIsInReachOfEveryHand) { EXPECT_EXIT(std::_Exit(visitor_looks_round()), testing::ExitedWithCode(0), ""); }

TEST(MenuDeathTest, KeepsAnOldStoryThatCannotBePutAside) { EXPECT_EXIT(std::_Exit(old_story_stays()), testing::ExitedWithCode(0), ""); }

// What photographs, tests and measures the game never waits in a menu.
TEST(Menu, ShowsOnAPlainStartAlone) {
    // Settings and command line are shared by all tests of this process, so both are put back at
    // the end: this value, and a start without any words.
    const float picked = Settings::get_v("char_picked");
    // The words, whether the menu is expected, and whether the player has yet to choose a
    // character. That last one decides --mode=br: it skips the menu for a player who has chosen,
    // but shows it to a stranger.
    struct { const char* words; bool menu, stranger = false; } const CASES[] = {
        {"", true}, {"--headless", true}, {"--char=roxy", true}, {"--shot=menu", true}, {"--shot=login", true}, {"--shot=aerial", false}, {"--mode=free", false},
        {"--mode=br", false}, {"--mode=br", true, true}, {"--tod=21", true}, {"--perf", true}, {"--procedural-city", true}, {"--sim=5", false}, {"--cartest", false}, {"--validate", false}, {"--bake", false}, {"--loadtime", false}, {"--title", false},
        {"--script=wait", false}, {"--missiontest=2", false},
    };
    for (const auto& c : CASES) {
        std::string words[] = {"tolvgame", c.words};
        char* list[] = {words[0].data(), words[1].data()};
        // Empty words mean no argument at all, not an empty one, so the count is then 1.
        run::start(*c.words ? 2 : 1, list);
        Settings::d["char_picked"] = !c.stranger;
        EXPECT_EQ(Menu::asked_for(), c.menu) << c.words;
    }
    Settings::d["char_picked"] = picked;
    char name[] = "tolvgame", *list[] = {name};
    run::start(1, list);
}
