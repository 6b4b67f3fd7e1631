// One frame of the game, from the keys to the picture.
#include "platform/frame.h"

#include "platform/counters.h"
#include "platform/input.h"
#include "platform/scene.h"
#include "platform/tree.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <ctime>
#include <utility>

namespace {

#ifdef __EMSCRIPTEN__
constexpr int MOST_TICKS = 3;                    // in one frame; what they cannot catch up is dropped
#else
constexpr int MOST_TICKS = 4;
#endif
constexpr float TICK_LENGTH = 1 / 60.0f;                // s of real time

// A display of 57 to 63 Hz gets exactly one tick a frame, however its frames jitter.
constexpr float ONE_A_FRAME_LOW = 60 / 63.0f, ONE_A_FRAME_HIGH = 60 / 57.0f;

int64_t frames_done = 0, ticks_done = 0;
double made_time = -1;                           // us; where the clock stands when frames have a given length
bool was_paused = false;
float ticks_owed = 0;
float pace = 0;                                  // ticks that a frame usually takes; 0: no frame yet

int ticks_due(float seconds) {
    const float worth = seconds / TICK_LENGTH;
    pace = pace == 0 ? worth : lerp(pace, worth, 0.1f);
    if (pace > ONE_A_FRAME_LOW && pace < ONE_A_FRAME_HIGH && worth < 2) {
        ticks_owed = 0;
        return 1;
    }
    ticks_owed += worth;
    const int due = std::max(0, int(std::floor(ticks_owed + 0.5f)));
    if (due >= MOST_TICKS) ticks_owed = 0;
    else ticks_owed -= float(due);
    return std::min(due, MOST_TICKS);
}

int64_t true_clock_us() {
    using namespace std::chrono;
    return duration_cast<microseconds>(steady_clock::now().time_since_epoch()).count();
}

// Of the main thread's own work, whatever else the machine does. A browser knows only the clock.
int64_t main_thread_us() {
#ifdef __EMSCRIPTEN__
    return true_clock_us();
#else
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return int64_t(time.tv_sec) * 1000000 + time.tv_nsec / 1000;
#endif
}

float ms_since(int64_t us) { return float(main_thread_us() - us) / 1000; }

int64_t frame_began = 0, busy_before = 0, second_began = 0;       // us
int frames_this_second = 0;

void count_frame() {
    const int64_t now = true_clock_us();
    Counters& c = frame::counted();
    c.frame_ms = frame_began ? float(now - frame_began) / 1000 : 0;
    frame_began = now;
    const int64_t busy = main_thread_us();
    c.busy_ms = float(busy - std::exchange(busy_before, busy)) / 1000;
    c.nodes = Tree::nodes;
    c.objects = Tree::objects();
    ++frames_this_second;
    if (now - second_began < 1000000) return;
    c.fps = float(frames_this_second) * 1e6f / float(now - second_began);
    c.memory_mb = frame::memory_used();
    second_began = now;
    frames_this_second = 0;
}

}  // namespace

int64_t scene::frames() { return frames_done; }
int64_t scene::ticks() { return ticks_done; }
int64_t scene::clock_us() { return made_time >= 0 ? std::llround(made_time) : true_clock_us(); }

void frame::tick() {
    const float dt = TICK_LENGTH * scene::time_scale;
    ++ticks_done;
    if (!scene::paused) move_bodies(dt);         // first, so that what a fixed step corrects is what is drawn
    Tree::tick(dt);
    go_on_after_tick();
}

void frame::run_one(float seconds, bool given) {
    if (given) made_time = std::max(made_time, 0.0) + double(seconds) * 1e6;
    ++frames_done;
    count_frame();
    gather_events();
    if (std::exchange(was_paused, scene::paused) != scene::paused)
        input::send({.kind = scene::paused ? Event::PAUSED : Event::RESUMED});
    deliver_events();

    const int64_t before_ticks = main_thread_us();
    for (int due = ticks_due(seconds); due > 0; --due) tick();
    counted().tick_ms = ms_since(before_ticks);

    // People step by frame, cars by tick: neither gets time that the other never sees.
    const float dt = std::min(seconds, float(MOST_TICKS) * TICK_LENGTH) * scene::time_scale;
    const int64_t before_steps = main_thread_us();
    Tree::step(dt);
    counted().step_ms = ms_since(before_steps);
    go_on_after_steps(dt);
    finish_loads();
    Tree::end_frame();

    pose(dt);
    advance_emitters(dt);
    advance_films(dt);
    lay_out_controls();
    draw();
    sound(dt);
    go_on_after_picture();
}

void frame::places_stand(bool on) {
    static uint32_t last = 0;
    Tree::still = on ? ++last : 0;
}

void frame::restart() {
    frames_done = ticks_done = 0;
    made_time = 0;
    ticks_owed = pace = 0;
    scene::time_scale = 1;
    scene::paused = was_paused = false;
}
