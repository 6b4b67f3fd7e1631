// What a rival decides, several times a second: whom he fights, where it is safe, what he needs.
#include "arena/fighter.h"
#include "characters/humanoid.h"
#include "core/game.h"
#include "city/world.h"
#include "player/player.h"
#include "pose/pose_mod.h"
#include "vehicles/car.h"

#include "platform/random.h"
#include "platform/scene.h"

#include <algorithm>

namespace {

constexpr float ARMED_SEES = 52, UNARMED_SEES = 26, SEES_PLAYER = 60, NEVER_FORGETS = 60;      // m
constexpr float SHOOTS_TO = 24, BACKS_OFF = 4.5f, FIST = 1.1f;       // m
constexpr float RUNS = 5.2f, IN_TIME = 20;       // m/s; s of way that everybody has in hand
constexpr float HOLDS_HIM = 9;                   // m: a foe nearer than this keeps him even in the storm

constexpr std::string_view CROUCH = "mx_crouch_idle";

Vec2 plan(const Node* who) { return xz(who->position); }

}  // namespace

// Replaces the route outright. The reason is kept so that later decisions can tell whether he is
// already on such an errand.
void Fighter::_go(Vec2 to, std::string_view why, float speed) {
    _route = mode->nav.route(pos2(), to);
    _goal = why;
    _move_spd = speed;
}

// Decides in order of urgency, and the first that applies ends the search: the zone, a foe, loot,
// wandering. The list of near cars is filled before that, because the walking in between decisions
// relies on it.
void Fighter::_think() {
    _sep = {};
    for (const Fighter* other : alive(mode->agents)) {
        const Vec2 off = pos2() - other->pos2();
        // The push grows as they close in: at 0.6 m it is 0.4 * 2.5 = 1, at 1 m nothing. Two on
        // the same spot are left out, as that would divide by zero.
        if (const float far = length(off); other != this && !other->dead && far > 0.001f && far < 1) _sep += off * ((1 - far) / far * 2.5f);
    }
    _near_cars.clear();
    for (Car* car : alive(mode->game->cars))
        if (length(plan(car) - pos2()) < 12) _near_cars.push_back(car);

    float far = 0;
    _choose_target(far);
    if (_keep_to_zone(far)) return;
    if (_target) return _fight(far);
    _shooting = false;
    // If he needs something but no loot is to be had, he falls through to wandering.
    if (gun == "none" || mag + reserve < 10 || hp < 0.6f * max_hp || armor < 25) {
        _fetch_loot();
        if (_loot) return;
    }
    if (_goal != "wander" || _route.empty()) _go(_in_next_zone(0.85f, 4), "wander", luck.uniform(1.5f, 3.4f));
}

// A living grudge within 60 m comes first, even out of sight; otherwise it is dropped and the
// nearest one in view is taken. far returns the distance to the chosen one, or the range of sight
// if there is none.
void Fighter::_choose_target(float& far) {
    const float range = gun != "none" ? ARMED_SEES : UNARMED_SEES;
    Node* chosen = nullptr;
    far = range;
    if (Node* const grudge = _grudge.get(); _alive(grudge) && length(plan(grudge) - pos2()) < NEVER_FORGETS) {
        chosen = grudge;
        far = length(plan(grudge) - pos2());
    } else {
        _grudge = {};
        float least = 1e9f;
        for (Node* other : mode->combatants()) {
            // An armed rival notices the player from 60 m, other rivals from 52.
            const float limit = other == mode->game->player && gun != "none" ? SEES_PLAYER : range, away = length(plan(other) - pos2());
            if (other != this && away < limit && away < least && mode->nav.los(pos2(), plan(other))) least = far = away, chosen = other;
        }
    }
    // Keeping the same target must not restart the reaction time, or he would put off his shot
    // with each decision.
    if (chosen == _target.get()) return;
    _react_t = luck.uniform(0.3f, 0.7f);
    _target = chosen;
}

// Inside the zone by 4 m, and either there is time left or he already stands in the next one. If a
// detour is due and its time has come, no place counts as safe.
bool Fighter::_safe(Vec2 at) const {
    return length(at - zone_c) <= zone_r - 4 && (closes_in > _detour || (_detour <= 0 && length(at - next_c) <= std::max(next_r - 4, 10.0f)));
}

// Somewhere in that part of it, on its middle's side of the water.
Vec2 Fighter::_in_next_zone(float part, float least) const {
    // A long walk to the middle means that the spot lies across the water. After five tries the
    // last spot is taken as it is.
    Vec2 at;
    for (int tries = 0; tries < 5; ++tries) {
        at = mode->nav.street_point(next_c, std::max(part * next_r, least));
        if (mode->nav.walk(at, next_c) < 2 * next_r + 20) break;
    }
    return at;
}

bool Fighter::_keep_to_zone(float far) {
    // The walk is measured anew when the next zone changes or he is 40 m from where it was last
    // measured, not with each decision.
    if (_detour_to != next_c || length(pos2() - _detour_from) > 40) {
        _detour_from = pos2(), _detour_to = next_c;
        // With a walk of 300 m and a radius of 40 he needs 260 / 5.2 = 50 s; less the 20 that
        // everybody has, he sets out 30 s early.
        _detour = std::max((mode->nav.walk(_detour_from, next_c) - next_r) / RUNS - IN_TIME, 0.0f);
    }
    const bool outside = length(pos2() - zone_c) > zone_r - 4, water_waits = _detour > 0 && closes_in <= _detour;
    // In a fight, a foe within 9 m holds him anywhere, and one farther off holds him while he is
    // inside and no detour presses. Without a foe, _safe() decides.
    if (_target ? far <= HOLDS_HIM || (!outside && !water_waits) : _safe(pos2())) return false;
    _shooting = false;
    if (_goal != "zone" || _route.empty()) _go(_in_next_zone(0.6f, 3), "zone", RUNS);
    return true;
}

void Fighter::_fetch_loot() {
    if (!_loot || _loot->taken) {
        _loot = mode->nearest_loot(pos2(), *this, 80);
        // Loot he has given up, or that lies where he would have to leave again, is refused.
        if (_loot == _shun || (_loot && !_safe(_loot->p2))) _loot = {};
        if (_loot) _go(_loot->p2, "loot", 4.6f);
        return;
    }
    // Picking up happens in a later decision than choosing, and someone else may be first; hence
    // the test of taken above.
    if (length(_loot->p2 - pos2()) < 1.4f) {
        mode->take_loot(*_loot, this);
        _loot = {};
        _route.clear();
    } else if (_route.empty() || _goal != "loot") {
        _go(_loot->p2, "loot", 4.6f);
    }
}

void Fighter::_fight(float far) {
    const Vec2 here = pos2(), him = plan(_target.get());
    _goal = "fight";
    if (gun == "none" || mag + reserve == 0) {   // with his fists
        _shooting = false;
        if (far > FIST) {
            // In plain view he makes straight for him, which spares a search for a route.
            _route = mode->nav.los(here, him) ? Nav::Way{him} : mode->nav.route(here, him);
            _move_spd = far > 4 ? 5 : 2.2f;
            return;
        }
        _route.clear();
        if (_atk_cd <= 0 && _atk_t < 0) _start_attack();
        return;
    }
    _sees = mode->nav.los(here, him);
    // Starts the clock only; step() moves the rounds when it runs out. The second test keeps it
    // from starting over.
    if (mag == 0 && _reload_t <= 0) _reload_t = 1.6f;
    if (far > SHOOTS_TO || !_sees) {
        _shooting = false;
        // At most one search a second while he still has a route to follow.
        if (_repath_t <= 0 || _route.empty()) _route = mode->nav.route(here, him), _repath_t = 1;
        _move_spd = 4.6f;
        return;
    }
    _shooting = true;
    _cover_t -= 0.25f;
    if (_cover_t <= 0 || !_has_cover || _route.empty()) {
        _cover_t = luck.uniform(1.4f, 2.4f);
        // Now and then he changes sides, which shows where _cover_from() finds no car.
        if (luck.uniform() < 0.4f) _flank = -_flank;
        _cover = _cover_from(him), _has_cover = true;
    }
    if (far < BACKS_OFF) _route = {here + unit(here - him) * 4}, _move_spd = 3.2f;
    else if (length(_cover - here) > 1.2f) _route = {_cover}, _move_spd = 3;
    else _peek(him);
}

// Out of cover for a moment, and back again.
void Fighter::_peek(Vec2 him) {
    _in_cover = true;
    // The clock sets the rhythm, 1.1 s out and 1.1 s in, so rivals in cover peek at the same time.
    const bool out = scene::clock_us() / 1'100'000 % 2 == 0;
    PoseMod& pose = *hum->pose;
    if (hum->has_clip(CROUCH)) {
        if (out) {
            // Started on the change alone; with each decision it would begin again.
            if (!_peek_on) hum->action(CROUCH, 1.45f, 0.18f, 1.68f, 0.1f);
            if (const Vec2 way = him - pos2(); length(way) > 0.1f) pose.peek_dir = unit(Vec3{way.x, 0, way.y});
            _set_peek_cover();
        } else if (_peek_on || hum->act_clip != CROUCH) {
            hum->action(CROUCH, 1.85f, 0.05f, 2.4f, 0.12f);
        }
        _peek_on = out;
    }
    _route.clear();
    _move_spd = 0;
    // The spot is 0.85 m from his cover, within the 1.2 m that _fight() allows, so peeking out
    // doesn't send him back to it.
    if (out && length(him - pos2()) > 0.2f) _route = {_cover + unit(him - _cover) * 0.85f}, _move_spd = 0.7f;
}

// Whoever runs on stands up first.
void Fighter::_leave_cover() {
    if (hum->act_clip == CROUCH) hum->action_stop();
    _peek_on = false;
}

Vec2 Fighter::_cover_from(Vec2 him) {
    const Vec2 here = pos2();
    Vec2 best;
    float least = 1e9f;
    for (const Car* car : alive(mode->game->cars)) {
        const Vec2 at = plan(car);
        // A foe at the car's very middle, as when he sits in it, gives no direction to hide from.
        if (length(at - here) > 22 || length(at - him) < 0.4f) continue;
        const Vec2 q = at + unit(at - him) * (std::max(car->hull.x, 1.0f) + 0.55f);
        if (const float far = length(q - here); mode->world->is_walkable(q.x, q.y) && far < least) least = far, best = q;
    }
    if (least < 1e9f) return best;
    // Without a car he keeps about 12 m from the foe, off to one side. If they stand almost on the
    // same spot, his heading serves as the direction.
    const Vec2 off = here - him, out = length(off) < 0.3f ? Vec2{std::sin(heading), std::cos(heading)} : unit(off);
    return him + out * 11.5f + right_of(out) * (_flank * 4.5f);
}

void Fighter::_set_peek_cover() {
    const Car* nearest = nullptr;
    float least = 3.6f;
    for (const Car* car : alive(_near_cars))
        if (const float far = length(car->position - position); far < least) least = far, nearest = car;
    PoseMod& pose = *hum->pose;
    pose.peek_clear_y = (nearest ? nearest->position.y : position.y) + 0.9f;
    if (!nearest) pose.peek_around = true;
    else if (const Vec3 to = level(nearest->position - position); length(to) > 0.05f) pose.peek_around = std::abs(dot(unit(to), nearest->fwd())) < 0.55f;
}
