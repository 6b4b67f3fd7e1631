#include "diagnostics/driver.h"

#include "city/world.h"
#include "core/game.h"
#include "pedestrians/ped.h"
#include "player/player.h"
#include "rules/traffic.h"
#include "vehicles/car.h"

#include "platform/input.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float LANE = 2.3f;                     // m to the right of the line, which runs in the middle of the street
constexpr float THERE = 14;                      // m
constexpr float REPLAN = 1.5f;                   // s
constexpr float PATIENCE = 3, QUEUES = 45;       // s that he waits behind what stands there; in traffic, which may wait for a light
constexpr float FASTEST = 20, SLOWEST = 4.5f;    // m/s
constexpr float BENDS = 5;                       // m/s²: how hard it takes them
constexpr float BRAKES = 5;                      // m/s²

}  // namespace

bool Driver::set_out(Vec2 goal) {
    _goal = goal;
    const MissionRoute::Anchor street = MissionRoute::_anchor(*game.world, goal);
    _end = street ? street.p : goal;
    arrived = false;
    took = way = 0;
    stuck = 0;
    _replan_t = _still_t = _back_t = _pass_t = 0;
    _line.clear();
    return bool(street);
}

Vec2 Driver::_ahead(Vec2 from, float far, Vec2* direction) const {
    size_t at = 1;
    float least = 1e9f, part = 0;
    for (size_t k = 1; k < _line.size(); ++k) {
        const Vec2 a = _line[k - 1], d = _line[k] - a;
        const float t = std::clamp(dot(from - a, d) / std::max(dot(d, d), 1e-6f), 0.0f, 1.0f);
        if (const float off = length(a + d * t - from); off < least) least = off, at = k, part = t;
    }
    far += part * length(_line[at] - _line[at - 1]);
    for (; at + 1 < _line.size() && far > length(_line[at] - _line[at - 1]); ++at) far -= length(_line[at] - _line[at - 1]);
    const Vec2 d = unit(_line[at] - _line[at - 1]);
    if (direction) *direction = d;
    const float side = _pass_t > 0 ? -LANE : LANE;
    return _line[at - 1] + d * std::min(far, length(_line[at] - _line[at - 1])) + Vec2{-d.y, d.x} * side;
}

// Slow enough for each bend by the time it is there, and for the end.
float Driver::_pace(const Car& car, Vec2 from) const {
    float pace = FASTEST;
    Vec2 before;
    _ahead(from, 0, &before);
    for (float far = 4; far <= 60; far += 4) {
        Vec2 way;
        _ahead(from, far, &way);
        const float turn = std::acos(std::clamp(dot(before, way), -1.0f, 1.0f));     // over 4 m
        before = way;
        const float allowed = turn > 0.02f ? std::max(std::sqrt(BENDS * 4 / turn), SLOWEST) : FASTEST;
        pace = std::min(pace, std::sqrt(allowed * allowed + 2 * BRAKES * std::max(far - 6, 0.0f)));
    }
    const float left = length(Vec2{car.position.x, car.position.z} - _end);
    return std::min(pace, std::max(std::sqrt(2 * BRAKES * std::max(left - 8, 0.0f)), SLOWEST));
}

// Somebody is where it would be before it stands.
bool Driver::_blocked(Car& car) const {
    const float stops_in = 1.5f + car.spd * car.spd / (2 * BRAKES) + 0.3f * std::abs(car.spd);
    if (game.traffic.at_bumper(car, stops_in)) return true;
    const Vec3 f = car.fwd(), side{f.z, 0, -f.x};
    for (const Ped* ped : alive(game.peds)) {
        const Vec3 way = ped->position - car.position;
        if (!ped->dead && dot(way, f) > 0 && dot(way, f) < car.hull.y + stops_in && std::abs(dot(way, side)) < car.hull.x + 0.4f) return true;
    }
    return false;
}

void Driver::fixed_step(float dt) {
    Car* const car = game.player ? game.player->car.get() : nullptr;
    if (arrived || !car || !game.world || game.player->enter_t > 0) return;
    const Vec2 here{car->position.x, car->position.z};
    took += dt;
    way += std::abs(car->spd) * dt;
    if (length(here - _end) < THERE) {
        arrived = true;
        return _let_go();
    }
    _replan_t -= dt;
    if (_replan_t <= 0) {
        _replan_t = REPLAN;
        _line = MissionRoute::smooth(MissionRoute::build(*game.world, here, _end));
    }
    if (_line.size() < 2) return _let_go();

    const Vec3 f = car->fwd();
    const Vec2 forward{f.x, f.z}, right{-f.z, f.x};
    const Vec2 aim = _ahead(here, 5 + 0.55f * std::abs(car->spd)) - here;
    float angle = std::atan2(dot(aim, right), dot(aim, forward));            // to the right
    float pace = _pace(*car, here);
    if (std::abs(angle) > 0.5f) pace = std::min(pace, 7.0f);

    if (_back_t > 0) {                           // out of a wall, or round in a narrow street
        _back_t -= dt;
        return _hold(_pass_t > 0 ? 1 : angle > 0 ? -1 : 1, BRAKE);
    }
    _pass_t = std::max(_pass_t - dt, 0.0f);
    const bool blocked = _blocked(*car);
    if (blocked) pace = _pass_t > 0 ? 4 : 0;

    _still_t = std::abs(car->spd) < 0.8f ? _still_t + dt : 0;
    const Car* const ahead = blocked ? game.traffic.at_bumper(*car, 3) : nullptr;
    if (_still_t > (ahead && ahead->mode == "ai" ? QUEUES : PATIENCE) && blocked && _pass_t <= 0) {                      // back a little, then round him on the other side
        _pass_t = 9, _back_t = 1.5f, _still_t = 0;
        return;
    }
    if (_still_t > 6 && ahead && std::abs(angle) > 0.35f) {                  // askew before somebody who waits for him, too
        ++stuck;
        _back_t = 1.6f, _still_t = 0;
        return;
    }
    if (_still_t > 2.5f && (!blocked || _pass_t > 0)) {
        ++stuck;
        _back_t = 1.4f, _still_t = 0;
        return;
    }
    // Keys know only all or nothing: short presses steer little.
    _steer_held += std::clamp(angle * 3.2f, -1.0f, 1.0f);
    const int steer = _steer_held > 0.5f ? 1 : _steer_held < -0.5f ? -1 : 0;
    _steer_held -= float(steer);
    _hold(steer, car->spd > pace + 1.5f ? BRAKE : car->spd < pace ? GAS : ROLL);
}

void Driver::_hold(int steer, Pedal pedal) {
    const auto set = [](Key key, bool on) {
        if (input::held(key) != on) input::send({.kind = Event::KEY, .key = key, .pressed = on});
    };
    set(Key::A, steer < 0), set(Key::D, steer > 0);
    set(Key::W, pedal == GAS), set(Key::S, pedal == BRAKE);
}
