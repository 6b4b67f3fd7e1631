// Runs of the whole game without anybody at the keys: --sim=N plays N frames and tells how it went.
#include "characters/ragdoll.h"
#include "core/game.h"
#include "effects/breakables.h"
#include "pedestrians/ped.h"

#include "platform/counters.h"
#include "platform/print.h"
#include "platform/scene.h"

#include <algorithm>
#include <chrono>

namespace {

constexpr int BEFORE_IT_COUNTS = 30;             // frames in which everything is loaded
constexpr float SLOW = 400;                      // ms
constexpr int TELL_EVERY = 600, FIRST_COUNT = 60;

int64_t true_us() {
    using namespace std::chrono;
    // The steady clock doesn't jump when the system's time is set, so the difference between two
    // frames is never negative.
    return duration_cast<microseconds>(steady_clock::now().time_since_epoch()).count();
}

// Counts the handles that still lead to something; lists may hold empty ones.
template <class List> int count(const List& list) { return int(std::count_if(list.begin(), list.end(), [](const auto& one) { return bool(one); })); }

int officers(const std::vector<Handle<Ped>>& people) {
    return int(std::count_if(people.begin(), people.end(), [](const Handle<Ped>& one) { return one && one.get()->police; }));
}

}  // namespace

void Game::_sim_tick() {
    ++_sim_n;
    const int64_t now = true_us();
    // exchange stores this frame's time and hands back the last one, so took is the real time
    // between two calls, in ms.
    const float took = float(now - std::exchange(_sim_last, now)) / 1000;
    // Loading would spoil the maximum, so frame 31 is the first that counts.
    if (_sim_n > BEFORE_IT_COUNTS) {
        _sim_max_ms = std::max(_sim_max_ms, took);
        if (took > SLOW) {
            ++_sim_slow;
            say("SLOW frame=%d ms=%.0f peds=%d cars=%d police=%d nodes=%d", _sim_n, double(took), count(peds), count(cars), count(police), counters().nodes);
        }
    }
    // The t told is the frame number at 60 frames a second and not time on the clock: frame 1200
    // reads 20 s, however long it took. The maximum and the number of slow frames aren't reset
    // after a report, so they cover the run so far.
    if (_sim_n % TELL_EVERY == 0)
        say("SOAK %d t=%.0fs fps=%d maxms=%.0f slow=%d peds=%d cops=%d cars=%d police=%d wanted=%d rag=%d nodes=%d", _sim_n, double(_sim_n) / 60,
            int(counters().fps), double(_sim_max_ms), _sim_slow, count(peds), officers(peds), count(cars), count(police), wanted, count(Ragdoll::live),
            counters().nodes);
    // Told early and again on the last frame, so that growth in nodes and bodies shows when the
    // two are compared. A run of just 60 frames tells it once.
    if (Breakables::I && (_sim_n == FIRST_COUNT || _sim_n == sim_frames)) {
        const Breakables::Stats props = Breakables::I->body_stats();
        const auto bodies = all<Body>();
        const auto stands = std::count_if(bodies.begin(), bodies.end(), [](const Body* body) { return body->moves == Body::NEVER; });
        say("PERF n=%d nodes=%d static_bodies=%d brk_items=%d brk_live=%d brk_peak=%d", _sim_n, counters().nodes, int(stands), props.items, props.shapes,
            props.bodies);
    }
    // The report of the last frame is out before the run ends.
    if (_sim_n < sim_frames) return;
    say("SIM done");
    scene::quit();
}
