/*
 * Plays the game for a given number of frames, measures how long frames and ticks take, and prints
 * the figures at fixed intervals. read() has to set the number of frames first; step() then counts
 * up to it, feeding the sums and maxima that the printed lines are made of. Every 150 frames it
 * also looks for people who stand inside something and weighs nodes, bodies and memory. A finished
 * match takes a way of its own: it quits or starts the mode anew, and a static member brings the
 * count of frames over to the next object.
 */
#include "diagnostics/simulation.h"

#include "arena/mode_br.h"
#include "characters/humanoid.h"
#include "characters/ragdoll.h"
#include "core/constants.h"
#include "core/game.h"
#include "diagnostics/soak.h"
#include "effects/breakables.h"
#include "pedestrians/cop.h"
#include "pedestrians/ped.h"
#include "player/player.h"
#include "pose/pose_mod.h"
#include "rules/crime.h"
#include "rules/police.h"
#include "rules/population.h"
#include "vehicles/car.h"

#include "platform/body.h"
#include "platform/counters.h"
#include "platform/print.h"
#include "platform/run.h"
#include "platform/scene.h"

#include <algorithm>
#include <charconv>
#include <chrono>

namespace {

constexpr int BEFORE_IT_COUNTS = 30;             // frames in which everything is loaded
constexpr float HEIGHTS[] = {0.9f, 1.35f};       // m above his feet
constexpr float SLOW = 400;                      // ms
constexpr float TICK = 4;                        // ms that one may take
constexpr int SECOND = 60;                       // ticks
constexpr int TELL_EVERY = 600, FIRST_COUNT = 60, PROBE_EVERY = 150, MATCH_EVERY = 120;
constexpr int WORTH_A_MATCH = 600;               // frames left
constexpr int TEN_MINUTES = 36000, MINUTE = 3600;            // frames
constexpr double MAY_GROW = 1.05;

// A steady clock doesn't jump when the time of the system is set, so the difference of two
// readings holds.
int64_t true_us() {
    using namespace std::chrono;
    return duration_cast<microseconds>(steady_clock::now().time_since_epoch()).count();
}

// Handles may be empty, so the size of the list would be too much.
template <class List> int count(const List& list) { return int(std::count_if(list.begin(), list.end(), [](const auto& one) { return bool(one); })); }

int officers(const std::vector<Handle<Ped>>& people) {
    return int(std::count_if(people.begin(), people.end(), [](const Handle<Ped>& one) { return one && one.get()->police; }));
}

}  // namespace

bool Simulation::read(const std::string& frames) {
    const char* const end = frames.data() + frames.size();
    // The whole text has to be used up: "12x" stops at the x and fails. Empty text and a number
    // too large for an int leave _frames at 0, and "-5" is read but isn't above 0, so these are
    // refused too.
    if (const auto read = std::from_chars(frames.data(), end, _frames); read.ptr == end && _frames > 0) return true;
    warn("--sim=%s is no whole number from 1 up", frames.c_str());
    return false;
}

void Simulation::step(float) {
    if (!game.started) return;
    // A new object begins at 0 and takes over what _after_match() left behind; the exchange
    // empties it, so that it's taken once.
    if (_n == 0) _n = std::exchange(_carried, 0);
    ++_n;
    const int64_t now = true_us();
    const float took = float(now - std::exchange(_last_us, now)) / 1000;
    if (_n > BEFORE_IT_COUNTS) {
        _longest_ms = std::max(_longest_ms, took);
        const float tick = counters().tick_ms;
        _ticks += tick, _longest_tick = std::max(_longest_tick, tick), _over += tick > TICK;
        // Sixty ticks of 3 ms each sum up to 180 and make 3 ms for that second. The exchange
        // empties the sum for the next one.
        if (_n % SECOND == 0) _second = std::max(_second, std::exchange(_ticks, 0.0f) / SECOND);
        if (took > SLOW) {
            ++_slow;
            say("SLOW frame=%d ms=%.0f peds=%d cars=%d police=%d nodes=%d", _n, double(took), count(game.peds), count(game.cars), count(game.police.units), counters().nodes);
        }
    }
    const std::vector<Handle<Car>>& units = game.police.units;
    // Counts those in mode "police" at this moment, which may be fewer than the units there are,
    // and keeps the highest number.
    _hunters = std::max(_hunters, int(std::count_if(units.begin(), units.end(), [](const Handle<Car>& unit) { return unit && unit.get()->mode == "police"; })));
    static const bool soaks = run::flag("--soak");
    if (soaks) soak(game, _n);
    if (_n % PROBE_EVERY == 0) _probe(), _weigh();
    const ModeBR* const match = dynamic_cast<const ModeBR*>(game.mode_node);
    // From here on this frame does nothing more: the regular lines and the end of the run below
    // belong to frames without a finished match.
    if (match && match->over) return _after_match();
    if (match && _n % MATCH_EVERY == 0)
        say("SIM %d fps=%d agents=%d alive=%d hp=%.0f kills=%d%s", _n, int(counters().fps), count(match->agents), match->alive_agents(), double(game.player->health), match->kills,
            match->sim_extra().c_str());
    if (_n % TELL_EVERY == 0) {
        say("SOAK %d t=%.0fs fps=%d maxms=%.0f slow=%d peds=%d cops=%d cars=%d police=%d wanted=%d rag=%d nodes=%d", _n, double(_n) / 60, int(counters().fps), double(_longest_ms), _slow,
            count(game.peds), officers(game.peds), count(game.cars), count(units), game.crime.wanted, count(Ragdoll::live), counters().nodes);
        say("TICKS %d longest=%.1fms second=%.1fms over=%d hunters=%d", _n, double(_longest_tick), double(_second), _over, _hunters);
    }
    // Told early and again at the very end, so that the two lines can be compared.
    if (Breakables::I && (_n == FIRST_COUNT || _n == _frames)) {
        const Breakables::Stats props = Breakables::I->body_stats();
        const auto bodies = game.all<Body>();
        const auto stands = std::count_if(bodies.begin(), bodies.end(), [](const Body* body) { return body->moves == Body::NEVER; });
        say("PERF n=%d nodes=%d static_bodies=%d brk_items=%d brk_live=%d brk_peak=%d", _n, counters().nodes, int(stands), props.items, props.shapes,
            props.bodies);
    }
    if (_n < _frames) return;
    _tell_stuck();
    _tell_growth();
    say("SIM done");
    scene::quit();
}

void Simulation::_tell_stuck() const {
    say("CLIP TOTAL checks=%d static=%d car=%d where=[%s]", _stuck.checks, _stuck.thing, _stuck.car, _stuck.where.c_str());
}

// Adds one look to the sums of the tenth minute, of the last minute, or of both if they overlap.
// With one look in 150 frames a full minute gives 24 of them, the early one from frame 32550 to
// 36000.
void Simulation::_weigh() {
    const auto add = [&](Weight& to) {
        ++to.looks;
        to.nodes += counters().nodes, to.bodies += double(game.all<Body>().size()), to.memory += double(counters().memory_mb);
    };
    if (_n > TEN_MINUTES - MINUTE && _n <= TEN_MINUTES) add(_early);
    if (_n > _frames - MINUTE) add(_late);
}

// What a game of hours leaves behind would fill the machine some day.
void Simulation::_tell_growth() const {
    // From 72000 frames on, the two minutes lie at least ten minutes apart. Without an early look
    // the averages would divide by 0.
    if (!_early.looks || _frames < 2 * TEN_MINUTES) return;
    const auto tell = [&](const char* what, double early, double late) {
        early /= _early.looks, late /= _late.looks;
        // Averages of looks are compared, not single values, so that a short peak weighs little.
        // From 2000 nodes, 2090 pass and 2120 get the remark.
        say("GROWTH %s %.0f to %.0f%s", what, early, late, late > early * MAY_GROW ? ", more than 5 %" : "");
    };
    tell("nodes", _early.nodes, _late.nodes);
    tell("bodies", _early.bodies, _late.bodies);
    tell("MB", _early.memory, _late.memory);
}

void Simulation::_after_match() {
    _tell_stuck();
    // With --sim=36000 a match that ends at frame 35399 is followed by another, one that ends at
    // 35400 is the last.
    if (!run::flag("--soak") || _n >= _frames - WORTH_A_MATCH) return scene::quit();
    // Must be stored before the mode starts anew, since the next object reads it in its first
    // step.
    _carried = _n;
    say("SOAK RESTART at %d", _n);
    game.restart_mode();
}

// Does anybody stand in a wall, a thing of the street or a car? Officers pass through the side of theirs when they get out and in.
void Simulation::_probe() {
    constexpr int MOST_TOLD = 12;
    // At the two heights the ball reaches from 0.68 to 1.57 m above his feet. A kerb or a low step
    // stays below that and doesn't count.
    static const Solid ball = Solid::sphere(0.22f);
    for (const Ped* ped : alive(game.peds)) {
        const Humanoid* const body = ped->hum;
        if (ped->dead || !body || !body->visible || !body->pose || body->pose->sitting || body->pose->airborne || body->ragdoll || ped->_seated() || ped->down_t > 0.35f) continue;     // who lies isn't that tall
        if (const Cop* const officer = dynamic_cast<const Cop*>(ped); officer && (officer->state == "exit" || officer->state == "board")) continue;
        // Counted after those who sit, lie, fall or get in and out have been passed over, so the
        // hits can be set against the number of people really tested.
        ++_stuck.checks;
        const auto in = [&](uint32_t mask) {
            return std::any_of(std::begin(HEIGHTS), std::end(HEIGHTS), [&](float high) { return !physics::overlaps(ball, {{}, ped->position + UP * high}, mask, 1).empty(); });
        };
        // Who touches both counts as static, and the cars aren't asked for him. So the two hits
        // together can't exceed the checks.
        const bool thing = in(C::L_WORLD | C::L_PANE | C::L_PROP), car = !thing && in(C::L_CAR);
        _stuck.thing += thing, _stuck.car += car;
        // The sum already includes this one, so the twelfth is still told. After that the numbers
        // go on rising while the text stays as it is.
        if ((thing || car) && _stuck.thing + _stuck.car <= MOST_TOLD)
            _stuck.where += format("%s%s %s (%.1f, %.1f, %.1f)", _stuck.where.empty() ? "" : ", ", thing ? "static" : "car", body->kind.c_str(), double(ped->position.x),
                                   double(ped->position.y), double(ped->position.z));
    }
    say("CLIP n=%d checks=%d static=%d car=%d pushed_out=%d", _n, _stuck.checks, _stuck.thing, _stuck.car, game.population._clip_fixed);
}
