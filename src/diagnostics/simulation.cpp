#include "diagnostics/simulation.h"

#include "arena/mode_br.h"
#include "characters/ragdoll.h"
#include "core/game.h"
#include "effects/breakables.h"
#include "pedestrians/ped.h"
#include "rules/crime.h"
#include "rules/police.h"

#include "platform/counters.h"
#include "platform/print.h"
#include "platform/scene.h"

#include <algorithm>
#include <charconv>
#include <chrono>

namespace {

constexpr int BEFORE_IT_COUNTS = 30;             // frames in which everything is loaded
constexpr float SLOW = 400;                      // ms
constexpr int TELL_EVERY = 600, FIRST_COUNT = 60;

int64_t true_us() {
    using namespace std::chrono;
    return duration_cast<microseconds>(steady_clock::now().time_since_epoch()).count();
}

template <class List> int count(const List& list) { return int(std::count_if(list.begin(), list.end(), [](const auto& one) { return bool(one); })); }

int officers(const std::vector<Handle<Ped>>& people) {
    return int(std::count_if(people.begin(), people.end(), [](const Handle<Ped>& one) { return one && one.get()->police; }));
}

}  // namespace

bool Simulation::read(const std::string& frames) {
    const char* const end = frames.data() + frames.size();
    if (const auto read = std::from_chars(frames.data(), end, _frames); read.ptr == end && _frames > 0) return true;
    warn("--sim=%s is no whole number from 1 up", frames.c_str());
    return false;
}

void Simulation::step(float) {
    if (!game.started) return;
    ++_n;
    const int64_t now = true_us();
    const float took = float(now - std::exchange(_last_us, now)) / 1000;
    if (_n > BEFORE_IT_COUNTS) {
        _longest_ms = std::max(_longest_ms, took);
        if (took > SLOW) {
            ++_slow;
            say("SLOW frame=%d ms=%.0f peds=%d cars=%d police=%d nodes=%d", _n, double(took), count(game.peds), count(game.cars), count(game.police.units), counters().nodes);
        }
    }
    const ModeBR* const match = dynamic_cast<const ModeBR*>(game.mode_node);
    if (_n % TELL_EVERY == 0)
        say("SOAK %d t=%.0fs fps=%d maxms=%.0f slow=%d peds=%d cops=%d cars=%d police=%d wanted=%d rag=%d nodes=%d%s", _n, double(_n) / 60,
            int(counters().fps), double(_longest_ms), _slow, count(game.peds), officers(game.peds), count(game.cars), count(game.police.units), game.crime.wanted, count(Ragdoll::live),
            counters().nodes, match ? match->sim_extra().c_str() : "");
    if (Breakables::I && (_n == FIRST_COUNT || _n == _frames)) {
        const Breakables::Stats props = Breakables::I->body_stats();
        const auto bodies = game.all<Body>();
        const auto stands = std::count_if(bodies.begin(), bodies.end(), [](const Body* body) { return body->moves == Body::NEVER; });
        say("PERF n=%d nodes=%d static_bodies=%d brk_items=%d brk_live=%d brk_peak=%d", _n, counters().nodes, int(stands), props.items, props.shapes,
            props.bodies);
    }
    if (_n < _frames) return;
    say("SIM done");
    scene::quit();
}
