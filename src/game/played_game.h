#pragma once
#include "activities/progress.h"
#include "city/world.h"
#include "core/game.h"
#include "core/settings.h"
#include "pedestrians/ped.h"
#include "player/player.h"
#include "rules/death.h"

#include "platform/files.h"
#include "platform/input.h"
#include "platform/random.h"
#include "platform/run.h"
#include "platform/scene.h"
#include "platform/stage.h"

#include <chrono>
#include <gtest/gtest.h>

// The whole game without a screen, played by its own keys; each suite of tests starts it once, as on the first day.
class PlayedGame : public testing::Test {
protected:
    static constexpr Vec3 SQUARE{-10, 0.2f, -6.5f};

    static void SetUpTestSuite() {
        start("--blind");                        // without a window the mouse is always the game's
        stage = new Stage;
        for (const char* kept : {"user:settings.cfg", progress::FILE, progress::LAST}) files::remove(kept);
        Settings::forget(), progress::forget();
        chances();
        game = stage->top()->add<Game>("Game");
        // Frames that wait for another thread to read the city pass in no time.
        const auto limit = std::chrono::steady_clock::now() + std::chrono::seconds(60);
        for (int frames = 0; !game->started && (frames < 3000 || std::chrono::steady_clock::now() < limit); ++frames) stage->frame();
    }
    static void TearDownTestSuite() {
        delete stage;
        stage = nullptr;
        game = nullptr;
        start("");
    }
    void SetUp() override {
        ASSERT_TRUE(game->started) << "the studio has made no city yet: build/studio make";
        chances();
        while (game->death.wasted_t > 0 || scene::time_scale < 1) stage->frame();           // whoever died in the test before wakes up first, and slow motion ends
        put(SQUARE, 2.1f);
        me().health = 100, me().armor = 50, me().weapon_idx = 0;
        game->mode = "free";
        me().force_inp = {}, me().force_aim = me().force_sprint = false;
        stage->frame(1 / 60.0f, 30);
    }
    void TearDown() override {
        for (const Key key : {Key::W, Key::A, Key::S, Key::D, Key::SPACE, Key::SHIFT}) press(key, false);
        stage->frame();
    }

    // Alone and in company every test meets the same chances. Others: --gtest_random_seed=7
    static void chances() {
        const auto other = uint64_t(GTEST_FLAG_GET(random_seed));
        luck = Random(196 + other);
        if (game && game->world) game->world->rng = Random(1986 + other);
    }

    static Player& me() { return *game->player; }
    // Neither passers-by nor police, who would mix in. The next test has them again.
    static void empty_the_streets() {
        game->mode = "br";
        for (Ped* const one : alive(game->peds)) one->retire();
    }
    static void put(Vec3 at, float heading) {
        me().position = at;
        me().velocity = {};
        me().heading = heading;
        me().cam_yaw = heading + PI;
    }
    static void press(Key key, bool on) { input::send({.kind = Event::KEY, .key = key, .pressed = on}); }
    static void click(Mouse button) {            // over before the next step
        for (const bool down : {true, false}) input::send({.kind = Event::BUTTON, .button = button, .pressed = down});
    }
    static void play(float seconds) { stage->frame(1 / 60.0f, int(seconds * 60)); }

    static void start(const char* option) {
        std::string words[] = {"test", option};
        char* list[] = {words[0].data(), words[1].data()};
        run::start(*option ? 2 : 1, list);
    }

    static inline Stage* stage = nullptr;
    static inline Game* game = nullptr;
};
