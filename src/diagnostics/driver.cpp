#include "diagnostics/driver.h"

#include "city/world.h"
#include "core/game.h"
#include "pedestrians/ped.h"
#include "player/player.h"
#include "vehicles/car.h"
#include "vehicles/car_handling.h"
#include "vehicles/car_kinds.h"

#include "platform/input.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float THERE = 14, EXACTLY = 3;         // m
constexpr float REPLAN = 1;                      // s
constexpr float MINDS = 55;                      // m ahead: who is on the way
constexpr float SLOWEST = 4.5f;                  // m/s in the tightest bend
constexpr float GRIP = 10, BRAKES = 8;           // m/s² that he uses in bends, and before them
constexpr float LANE = 2.3f;                     // m to the right of the line, which runs in the middle of the street
constexpr float LANES[] = {LANE, 1.2f, 3.4f, 0, -1.2f, -LANE, -3.4f};
constexpr float ELBOW = 0.35f;                   // m that he leaves beside others
constexpr float SWING = 4;                       // m before somebody who stands, so that there is room to swing out
constexpr float PATIENCE = 2, BACKS = 1.3f;      // s that he waits, and backs out
constexpr float CALMS = 12, PUSHES = 4;          // s: who has backed out twice within the first pushes his way through for the second

}  // namespace

bool Driver::set_out(Vec2 goal, bool stops) {
    const MissionRoute::Anchor street = MissionRoute::_anchor(*game.world, goal);
    _end = !street || (stops && MissionRoute::_visible(*game.world, street.p, goal)) ? goal : street.p;
    _stops = stops;
    arrived = false;
    took = way = 0;
    stuck = 0;
    _side = LANE;
    _replan_t = _still_t = _back_t = _push_t = 0;
    _calm_t = CALMS;
    _line.clear();
    return bool(street);
}

void Driver::head_for(Vec2 goal) {
    if (const MissionRoute::Anchor street = MissionRoute::_anchor(*game.world, goal)) _end = street.p;
}

Driver::Spot Driver::_spot(Vec2 place) const {
    Spot best;
    float least = 1e9f, gone = 0;
    for (size_t k = 1; k < _line.size(); ++k) {
        const Vec2 a = _line[k - 1], d = _line[k] - a;
        const float size = std::max(length(d), 1e-3f), low = k == 1 ? -20.0f : 0.0f;       // who is behind him counts, too
        const float on = std::clamp(dot(place - a, d) / size, low, size);
        const Vec2 dir = d / size, off = place - a - dir * on;
        if (length(off) < least) least = length(off), best = {gone + on, dot(off, Vec2{-dir.y, dir.x}), dir};
        gone += size;
    }
    return best;
}

Vec2 Driver::_place(float far, float side, Vec2* dir) const {
    size_t k = 1;
    for (; k + 1 < _line.size() && far > length(_line[k] - _line[k - 1]); ++k) far -= length(_line[k] - _line[k - 1]);
    const Vec2 d = unit(_line[k] - _line[k - 1]);
    if (dir) *dir = d;
    return _line[k - 1] + d * std::min(far, length(_line[k] - _line[k - 1])) + Vec2{-d.y, d.x} * side;
}

// Slow enough for each bend by the time he is there, and for the end.
float Driver::_bends(const Car& car, float from) const {
    constexpr float APART = 4;
    float pace = fastest;
    Vec2 before;
    _place(from, 0, &before);
    for (float far = APART; far <= 80; far += APART) {
        Vec2 dir;
        _place(from + far, 0, &dir);
        const float turn = std::acos(std::clamp(dot(before, dir), -1.0f, 1.0f));
        before = dir;
        const float allowed = turn > 0.02f ? std::max(std::sqrt(GRIP * std::min(car.hd().mu_f, 1.1f) * APART / turn), SLOWEST) : fastest;
        pace = std::min(pace, std::sqrt(allowed * allowed + 2 * BRAKES * std::max(far - 6, 0.0f)));
    }
    const float left = length(Vec2{car.position.x, car.position.z} - _end);
    return std::min(pace, std::max(std::sqrt(2 * BRAKES * std::max(left - (_stops ? 2 : 8), 0.0f)), _stops ? 2.5f : SLOWEST));
}

std::vector<Driver::Other> Driver::_others(const Car& car) const {
    std::vector<Other> found;
    const auto add = [&](Vec3 at, Vec3 velocity, Vec3 forward, Vec2 hull) {
        if (length(at - car.position) > std::min(MINDS, sees)) return;
        const Spot spot = _spot({at.x, at.z});
        const Vec2 right{-spot.dir.y, spot.dir.x}, f{forward.x, forward.z}, v{velocity.x, velocity.z};
        const float along = std::abs(dot(f, spot.dir)), across = std::abs(dot(f, right));
        found.push_back({spot.far, spot.side, along * hull.y + across * hull.x, along * hull.x + across * hull.y, dot(v, spot.dir), dot(v, right)});
    };
    for (const Car* other : alive(game.cars))
        if (other != &car && std::abs(other->position.y - car.position.y) < 3) add(other->position, other->fwd() * other->spd, other->fwd(), other->hull);
    for (const Ped* ped : alive(game.peds))
        if (!ped->dead && std::abs(ped->position.y - car.position.y) < 3 && length(ped->position - car.position) > car.hull.y)        // nearer ones ride with him
            add(ped->position, C::fwd(ped->heading) * ped->spd, {0, 0, 1}, {0.3f, 0.3f});
    return found;
}

float Driver::_room(const Car& car, Spot now, float side, const std::vector<Other>& others) const {
    const float mine = std::max(std::abs(car.spd), 4.0f), swings_in = std::max(7.0f, 0.9f * std::abs(car.spd));
    float pace = fastest;
    for (const Other& other : others) {
        const float gap = other.far - now.far - other.length - car.hull.y;
        if (other.far < now.far - 1 || gap > std::min(MINDS, sees)) continue;
        const bool oncoming = other.along < -1;
        const float meets_in = std::max(gap, 0.0f) / std::max(oncoming ? mine - other.along : mine, 1.0f);         // s
        const float where = oncoming ? mine * meets_in : gap;                                                       // m ahead
        const float passes = other.side + other.across * std::min(meets_in, 2.5f);
        const float there = lerp(now.side, side, std::clamp(where / swings_in, 0.0f, 1.0f));
        if (std::abs(passes - there) > other.width + car.hull.x + (gap > 0 ? ELBOW : -ELBOW)) continue;
        const float its = std::max(other.along, 0.0f), keeps = its < 1 ? SWING : 1.5f;
        pace = std::min(pace, std::sqrt(its * its + 2 * BRAKES * std::max((oncoming ? where / 2 : gap) - keeps, 0.0f)));
    }
    return pace;
}

void Driver::fixed_step(float dt) {
    Car* const car = game.player ? game.player->car.get() : nullptr;
    if (arrived || !car || !game.world || game.player->enter_t > 0) return;
    const Vec2 here{car->position.x, car->position.z};
    took += dt;
    way += std::abs(car->spd) * dt;
    if (length(here - _end) < (_stops ? EXACTLY : THERE)) {
        arrived = !_stops || std::abs(car->spd) < 0.6f;
        return _hold(0, arrived ? ROLL : car->spd > 0 ? BRAKE : GAS);
    }
    _replan_t -= dt;
    if (_replan_t <= 0) {
        _replan_t = REPLAN;
        _line = MissionRoute::build(*game.world, here, _end);
        if (_line.size() > 2 && length(_line[1] - here) < 9) _line.erase(_line.begin());      // he is on the street
        _line = MissionRoute::smooth(MissionRoute::_slice(_line, 0, sees));
    }
    if (_line.size() < 2) return _let_go();

    const Spot now = _spot(here);
    const std::vector<Other> others = _others(*car);
    const bool rides = car_kind(car->kind)->family == Family::TWO_WHEELS;     // and keeps off the kerb, where hydrants stand
    const float home = _stops && length(here - _end) < 25 ? 0 : LANE;
    float room = -1e9f, best = -1e9f, side = LANE;
    for (const float lane : LANES) {
        const Vec2 ahead = _place(now.far + 14, lane + (lane > 0 ? 0.9f : -0.9f));
        if ((lane != LANE || rides) && lane != 0 && !game.world->is_road(ahead.x, ahead.y)) continue;
        const float pace = _room(*car, now, lane, others);
        const float worth = pace - 0.5f * std::abs(lane - home) - 0.4f * std::abs(lane - _side);
        if (worth > best) best = worth, room = pace, side = lane;
    }
    _side = side;

    const Vec3 f = car->fwd();
    const Vec2 forward{f.x, f.z}, right{-f.z, f.x};
    const Vec2 aim = _place(now.far + 5 + 0.5f * std::abs(car->spd), _side) - here;
    const float angle = std::atan2(dot(aim, right), dot(aim, forward));      // to the right
    float pace = std::min(_bends(*car, now.far), room);
    if (std::abs(angle) > 0.5f) pace = std::min(pace, std::abs(angle) > 1.2f ? 4.5f : 7.0f);

    if (_back_t > 0) {                           // out of a wall, or round in a narrow street
        _back_t -= dt;
        return _hold(angle > 0 ? -1 : 1, BRAKE);
    }
    _calm_t += dt, _push_t -= dt;
    if (_push_t > 0) pace = std::max(pace, 5.0f);
    _still_t = std::abs(car->spd) < 0.8f ? _still_t + dt : 0;
    if (_still_t > PATIENCE) {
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
