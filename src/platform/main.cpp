#include "platform/main.h"

#include "platform/files.h"
#include "platform/frame.h"
#include "platform/print.h"
#include "platform/run.h"
#include "platform/scene.h"
#include "platform/tree.h"

#include <chrono>
#include <cstdlib>
#include <optional>

#ifdef __EMSCRIPTEN__
#include <emscripten.h>
#endif

namespace {

using Clock = std::chrono::steady_clock;

std::optional<int> status;                       // set by quit()
float film_step = 0;                             // s; 0: frames last as long as they take
Clock::time_point last_frame;

void one_frame() {
    const Clock::time_point now = Clock::now();
    const float seconds = std::chrono::duration<float>(now - std::exchange(last_frame, now)).count();
    if (film_step > 0) frame::run_one(film_step, true);
    else frame::run_one(seconds, false);
}

float step_asked() {
    if (const auto rate = run::option("--film=")) {
        const float per_second = std::strtof(rate->c_str(), nullptr);
        if (per_second >= 1 && per_second <= 1000) return 1 / per_second;
        warn("--film=%s is no number of frames a second from 1 to 1000", rate->c_str());
    }
    return run::draws() ? 0 : 1 / 60.0f;         // blind runs go as fast as they can, and every time alike
}

}  // namespace

void scene::quit(int with) { status = with; }

int play(int count, char** words, std::function<std::unique_ptr<Node>()> first) {
    run::start(count, words);
#ifdef __EMSCRIPTEN__
    files::mount("/game.pack");                  // the page has fetched it
    files::remove("/game.pack");
#endif
    status.reset();
    film_step = step_asked();
    if (film_step > 0) frame::restart();         // the clocks begin at 0, before anybody reads them
    frame::open_window();
    scene::change(std::move(first));
    Tree::end_frame();
    last_frame = Clock::now();

#ifdef __EMSCRIPTEN__
    const auto until_quit = [] {
        one_frame();
        if (!status) return;
        emscripten_cancel_main_loop();
        Tree::fell();
    };
    emscripten_set_main_loop(until_quit, 0, true);     // never returns: the browser asks for each frame
#endif
    while (!status) one_frame();
    Tree::fell();
    return *status;
}
