#include "diagnostics/driver.h"

#include "city/world.h"
#include "core/game.h"
#include "pedestrians/ped.h"
#include "player/player.h"
#include "rules/mission_route.h"
#include "vehicles/car.h"
#include "vehicles/car_handling.h"
#include "vehicles/car_kinds.h"

#include "platform/input.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float THERE = 14, EXACTLY = 3;         // m
constexpr float REPLAN = 1;                      // s
constexpr float MINDS = 55, FORESEES = 2.5f;     // m ahead, or s if that is farther: who is on the way
constexpr float SLOWEST = 4.5f;                  // m/s in the tightest bend
constexpr float GRIP = 10;                       // m/s² that he uses in bends
constexpr float LANE = 2.3f;                     // m to the right of the line, which runs in the middle of the street
constexpr float LANES[] = {LANE, 1.2f, 3.4f, 0, -1.2f, -LANE, -3.4f};
constexpr float PATIENCE = 2, BACKS = 1.3f;      // s that he waits, and backs out
constexpr float AT_WALL = 0.6f;                  // s, when nobody is in the way who could move
constexpr float SHOVES = 9;                      // m/s, into who is in the way of one who stops for nobody
constexpr float CALMS = 12, PUSHES = 4;          // s: who has backed out twice within the first pushes his way through for the second

}  // namespace

bool Driver::set_out(Vec2 goal, bool stops) {
    const MissionRoute::Anchor street = MissionRoute::_anchor(*game.world, goal);
    _end = !street || (stops && MissionRoute::_visible(*game.world, street.p, goal)) ? goal : street.p;
    _stops = stops;
    arrived = false;
    rams = {};
    took = way = 0;
    stuck = 0;
    _side = LANE;
    _replan_t = _still_t = _back_t = _push_t = 0;
    _calm_t = CALMS;
    _way.line.clear();
    return bool(street);
}

void Driver::head_for(Vec2 goal) {
    if (const MissionRoute::Anchor street = MissionRoute::_anchor(*game.world, goal)) _end = street.p;
}

// Slow enough for each bend by the time he is there, and for the end.
float Driver::_bends(const Car& car, float from) const {
    constexpr float APART = 4;
    float pace = fastest;
    Vec2 before;
    _way.place(from, 0, &before);
    for (float far = APART; far <= 80; far += APART) {
        Vec2 dir;
        _way.place(from + far, 0, &dir);
        const float turn = std::acos(std::clamp(dot(before, dir), -1.0f, 1.0f));
        before = dir;
        const float allowed = turn > 0.02f ? std::max(std::sqrt(GRIP * std::min(car.hd().mu_f, 1.1f) * APART / turn), SLOWEST) : fastest;
        pace = std::min(pace, std::sqrt(allowed * allowed + 2 * brakes * std::max(far - 6, 0.0f)));
    }
    const float left = length(xz(car.position) - _end);
    return std::min(pace, std::max(std::sqrt(2 * brakes * std::max(left - (_stops ? 2 : 8), 0.0f)), _stops ? 2.5f : SLOWEST));
}

// Whoever turns round in a chase has people on the pavement before him, and behind him.
bool Driver::_meets_somebody(const Car& car) const {
    constexpr float GAP = 1, REACTS = 0.6f, ELBOW = 0.7f;      // m, s, m
    return std::any_of(game.peds.begin(), game.peds.end(), [&](const Handle<Ped>& one) {
        if (!one || one.get()->dead) return false;
        const Vec3 off = one.get()->position - car.position;
        const float along = dot(off, car.fwd()), ahead = std::copysign(1.0f, car.spd) * along - car.hull.y;
        const float aside = dot(off, car.right()) + std::tan(car.steer) * along * along / (2 * car.hd().L);
        return ahead > -0.5f && ahead < GAP + REACTS * std::abs(car.spd) && std::abs(aside) < car.hull.x + ELBOW && std::abs(off.y) < 2;
    });
}

void Driver::fixed_step(float dt) {
    Car* const car = game.player ? game.player->car.get() : nullptr;
    if (arrived || !car || !game.world || game.player->enter_t > 0) return;
    const Vec2 here = xz(car->position);
    took += dt;
    way += std::abs(car->spd) * dt;
    if (length(here - _end) < (_stops ? EXACTLY : THERE)) {
        arrived = !_stops || std::abs(car->spd) < 0.6f;
        return _hold(0, arrived ? ROLL : car->spd > 0 ? BRAKE : GAS);
    }
    _replan_t -= dt;
    if (_replan_t <= 0) {
        _replan_t = REPLAN;
        _way.line = MissionRoute::build(*game.world, here, _end);
        if (_way.line.size() > 2 && length(_way.line[1] - here) < 9) _way.line.erase(_way.line.begin());      // he is on the street
        _way.line = MissionRoute::smooth(MissionRoute::_slice(_way.line, 0, sees));
    }
    if (_way.line.size() < 2) return _let_go();

    const WayAhead::Spot now = _way.spot(here);
    _way.sees = std::min(std::max(MINDS, FORESEES * std::abs(car->spd)), sees);
    const std::vector<WayAhead::Other> others = _way.others(game, *car, rams.get());
    const bool rides = car_kind(car->kind)->family == Family::TWO_WHEELS;     // and keeps off the kerb, where hydrants stand
    const float home = _stops && length(here - _end) < 25 ? 0 : LANE;
    float room = -1e9f, best = -1e9f, side = LANE;
    for (const float lane : LANES) {
        const Vec2 ahead = _way.place(now.far + 14, lane + (lane > 0 ? 0.9f : -0.9f));
        if ((lane != LANE || rides) && lane != 0 && !game.world->is_road(ahead.x, ahead.y)) continue;
        const float pace = _way.room(*car, now, lane, others, fastest);
        const float worth = pace - 0.5f * std::abs(lane - home) - 0.4f * std::abs(lane - _side);
        if (worth > best) best = worth, room = pace, side = lane;
    }
    constexpr float MAKES_ROOM = 0.5f;
    _side = _way.beside(*car, now, side, others) ? now.side - std::copysign(MAKES_ROOM, side - now.side) : side;      // nobody is cut off

    const Vec3 f = car->fwd();
    const Vec2 forward = xz(f), right{-f.z, f.x};
    const Vec2 aim = _way.place(now.far + 5 + 0.5f * std::abs(car->spd), _side) - here;
    const float angle = std::atan2(dot(aim, right), dot(aim, forward));      // to the right
    float pace = std::min(_bends(*car, now.far), pushes ? std::max(room, SHOVES) : room);
    if (std::abs(angle) > 0.5f) pace = rams && _meets_somebody(*car) ? 0 : std::min(pace, std::abs(angle) > 1.2f ? 4.5f : 7.0f);

    if (_back_t > 0) {                           // out of a wall, or round in a narrow street
        _back_t -= dt;
        return _hold(angle > 0 ? -1 : 1, rams && car->spd < 0 && _meets_somebody(*car) ? GAS : BRAKE);
    }
    _calm_t += dt, _push_t -= dt;
    if (_push_t > 0) pace = std::max(pace, 5.0f);
    _still_t = std::abs(car->spd) < 0.8f ? _still_t + dt : 0;
    if (_still_t > (room > 2 || pushes ? AT_WALL : PATIENCE)) {
        ++stuck;
        if (_calm_t < CALMS) _push_t = BACKS + PUSHES;
        _back_t = BACKS, _still_t = _calm_t = 0;
        return;
    }
    // Keys know only all or nothing: he holds one until the wheels stand as they should.
    const float bend = 2 * std::sin(angle) / std::max(length(aim), 3.0f);
    const float wanted = std::abs(angle) > 1.2f ? std::copysign(1.0f, angle) : 1.2f * std::atan(bend * car->hd().L), stands = -car->steer;
    const int steer = wanted > std::max(stands, 0.02f) ? 1 : wanted < std::min(stands, -0.02f) ? -1 : 0;
    _hold(steer, car->spd > pace + 1.5f ? BRAKE : car->spd < pace ? GAS : ROLL);
}

void Driver::_hold(int steer, Pedal pedal) {
    const auto set = [](Key key, bool on) {
        if (input::held(key) != on) input::send({.kind = Event::KEY, .key = key, .pressed = on});
    };
    set(Key::A, steer < 0), set(Key::D, steer > 0);
    set(Key::W, pedal == GAS), set(Key::S, pedal == BRAKE);
}
