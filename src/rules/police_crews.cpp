// Officers get out of their car, and in again.
#include "rules/police.h"

#include "characters/humanoid.h"
#include "city/world.h"
#include "core/game.h"
#include "core/marks.h"
#include "pedestrians/cop.h"
#include "player/player.h"
#include "rules/crime.h"
#include "vehicles/car.h"

#include "platform/print.h"
#include "platform/run.h"

#include <algorithm>

namespace {

// The dead remain in chase.cops, so its size wouldn't tell whether anybody can still come back.
int on_their_feet(const Car& unit) {
    int count = 0;
    for (const Cop* officer : alive(unit.chase.cops)) count += !officer->dead;
    return count;
}

}  // namespace

void Police::_deploy_cops(Car& unit) {
    std::vector<Handle<Cop>> out;
    for (int seat = 0; seat < unit.chase.crew; ++seat) {
        // Seat 0 gets out on the left, the others on the right.
        const Vec3 door = unit.position - unit.right() * (seat == 0 ? 1.45f : -1.45f) - unit.fwd() * 0.15f;
        // Who has a blocked door stays out of the count, and crew shrinks to those who got out. A
        // lone officer gets out regardless.
        if (!game.world->is_walkable(door.x, door.z) && unit.chase.crew > 1) continue;
        const Humanoid* const seated = size_t(seat) < unit.occ.size() ? unit.occ[size_t(seat)].get() : nullptr;
        // Out comes the same figure that sat there; without one, the mark of the car decides.
        const std::string kind = seated ? seated->marked<std::string>(marks::KIND, "tb_police") : unit.has_mark(marks::SWAT) ? (seat % 2 ? "tb_swat2" : "tb_swat") : "tb_police";
        Cop* const officer = game.add<Cop>("Cop")->spawn_from(game, unit, seat, kind);
        officer->st_t = -0.25f * float(seat);    // one after the other
        game.peds.push_back(officer);
        out.push_back(officer);
    }
    // All doors blocked: seats and crew are left as they were, and _look_after can try again next
    // frame.
    if (out.empty()) return;
    unit.clear_occ();
    unit.chase.cops = out;
    unit.chase.out_n = unit.chase.crew = int(out.size());
    if (run::option("--sim=")) say("COPS OUT n=%d", unit.chase.out_n);
}

void Police::_call_back(Car& unit, float far, float dt) {
    const float pace = _player_speed() * 3.6f;
    // _clear_the_given_up passes LOST, 280 m, as far, so crews of units that were given up are
    // recalled in any case.
    const bool recall = game.crime.wanted == 0 || far > 70 || (pace > 45 && far > 30);
    for (Cop* officer : alive(unit.chase.cops)) {
        if (officer->dead) continue;
        officer->request_back(recall, dt);
        // He was on his way back, but the player is near again.
        if (officer->state == "back" && game.crime.wanted > 0 && far < 40 && !recall) officer->state = "cover", officer->cover_t = 0;
    }
    if (on_their_feet(unit) > 0) return;
    unit.chase.crew = unit.chase.out_n = 0;      // nobody is left to drive it
    // No longer "police", so _clear_the_given_up also lets go of it and the car stays in the
    // street.
    unit.mode = "parked";
    std::erase_if(units, [&](const Handle<Car>& one) { return one.get() == &unit; });
}

void Police::forget(Cop& officer) {
    std::erase_if(game.peds, [&](const Handle<Ped>& one) { return one.get() == &officer; });
    if (Car* const unit = officer.car.get()) std::erase_if(unit->chase.cops, [&](const Handle<Cop>& one) { return one.get() == &officer; });
    officer.retire();
}

void Police::cop_board(Cop& officer) {
    // Fetched first, because officer is retired by forget and not touched afterwards.
    Car* const unit = officer.car.get();
    forget(officer);
    if (!unit) return;
    ++unit->chase.boarded;
    // forget has taken him out of cops, so this counts only those still missing. The last one in
    // closes the round.
    if (on_their_feet(*unit) > 0) return;
    // Only who came back drives on: of two with one dead, crew is 1. The count starts from 0 for
    // the next time.
    unit->chase.crew = std::exchange(unit->chase.boarded, 0);
    unit->chase.out_n = 0;
    unit->chase.cops.clear();
    unit->spawn_crew(unit->chase.crew);
}
