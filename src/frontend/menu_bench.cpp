// What the title menu takes: to stand, to load the city behind it, and to lead into the game and back, ten times.
#include "city/bg_load.h"
#include "city/static_city.h"
#include "core/game.h"
#include "core/settings.h"
#include "frontend/login.h"
#include "frontend/menu.h"

#include "platform/bench.h"
#include "platform/counters.h"
#include "platform/frame.h"
#include "platform/input.h"
#include "platform/scene.h"
#include "platform/task.h"
#include "platform/voice.h"

#include <algorithm>
#include <chrono>

namespace {

using Clock = std::chrono::steady_clock;
const Clock::time_point BEGUN = Clock::now();    // of this program
double seconds_since(Clock::time_point then) { return std::chrono::duration<double>(Clock::now() - then).count(); }

struct Visits : Node {
    const int times;                             // that he goes into the game and comes back; 0: he stays there
    explicit Visits(int times) : times(times) {}
    void entered() override {
        runs = ALWAYS;
        _measure();
    }
    static Menu* menu() { return dynamic_cast<Menu*>(scene::current()); }
    static Game* game() {
        Game* const running = dynamic_cast<Game*>(scene::current());
        return running && running->started ? running : nullptr;
    }
    Task _loads() {                              // behind the menu
        while (!menu() || !BgLoad::I || !BgLoad::I->over()) {
            co_await next_frame();
            _longest = std::max(_longest, counters().frame_ms);
        }
        _memory = 1e9f;
        for (int k = 0; k < 100; ++k) {          // at times there are two pictures of the film
            co_await next_frame();
            _memory = std::min(_memory, frame::memory_used());
        }
    }
    Task _measure() {
        Login::done = true;
        while (!menu()) co_await next_frame();
        co_await drawn();
        if (!times) Bench::tell("menu stands, s", seconds_since(BEGUN), 2);
        co_await next_frame();                   // figures are those of the last whole frame: the menu's first
        co_await _loads();
        if (!times) Bench::tell("saved cities behind the menu: else ./play makes one", BgLoad::I->state == "done", 1, Bench::AT_LEAST);
        if (!times) Bench::tell("longest frame while the city loads behind the menu, ms", double(_longest), 100);
        int first_nodes = 0, voices = 0;
        float first_memory = 0;
        for (int time = 0; time <= times; ++time) {
            const Clock::time_point pressed = Clock::now();
            menu()->_start("free");
            while (!game()) co_await next_frame();
            co_await drawn();
            if (!times) Bench::tell("from a press to the running game, s", seconds_since(pressed), 5);
            if (time == times) break;
            co_await next_frame(20);
            game()->to_menu();
            co_await _loads();
            const int nodes = counters().nodes, speak = int(scene::root()->all<Voice>().size());
            if (time == 0) first_nodes = nodes, first_memory = _memory, voices = speak;
            if (time < times - 1) continue;
            Bench::tell("more nodes after ten visits", nodes - first_nodes, 0);
            Bench::tell("more voices after ten visits", speak - voices, 0);
            Bench::tell("more memory after ten visits, MB", double(_memory - first_memory), 1);     // files that only some visits need
        }
        scene::quit();
    }
    float _longest = 0;                          // ms
    float _memory = 0;                           // MB
};
auto visits(int times) {
    return [times] {
        Settings::set_v("char_picked", 1);
        StaticCity::program = Bench::game();
        scene::root()->add(std::make_unique<Visits>(times));
        return std::make_unique<Menu>();
    };
}
Bench start("title menu", "--headless --size=1280x720", visits(0));
Bench again("title menu, again and again", "--headless --size=320x180 --nomusic", visits(10),
            "LP_NUM_THREADS=0");                 // else a driver without a card keeps pictures that wait, now more, now fewer

}  // namespace
