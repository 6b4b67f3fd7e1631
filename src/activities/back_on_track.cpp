#include "activities/back_on_track.h"

#include "activities/race_course.h"
#include "city/world.h"
#include "core/constants.h"
#include "core/game.h"
#include "core/marks.h"
#include "vehicles/car.h"

#include <algorithm>

namespace {

constexpr float ASTRAY = 0.35f;                  // rad from the way along the street: nearer to it he drives on

}  // namespace

// The racing line's point beside him.
int BackOnTrack::_beside_line(const Car& car) const {
    const auto& lane = _course->lane;
    const Vec2 here = xz(car.position);
    const int from = std::clamp(car.ai.k - 10, 0, int(lane.size()) - 2), to = std::min(car.ai.k + 39, int(lane.size()) - 2);
    return int(std::min_element(lane.begin() + from, lane.begin() + to + 1, [&](Vec2 a, Vec2 b) { return length(a - here) < length(b - here); }) - lane.begin());
}

// Somebody has knocked against him: he steers along the street, or back to it. True once he has the car in hand.
bool BackOnTrack::_catches(Car& car, float dt) const {
    constexpr float TURNS = 1.5f, SLIDES = 2.5f; // rad/s, m/s
    constexpr int AHEAD = 8;                     // points of the line: there he makes for
    const auto& lane = _course->lane;
    const int beside = _beside_line(car);
    const Vec2 here = xz(car.position), back = lane[std::min(size_t(beside + AHEAD), lane.size() - 1)] - here;
    const bool on_street = _game->world->is_road(here.x, here.y);
    const float off = angle_between(car.heading, on_street ? _course->heading_at(beside) : heading_of(back));
    car.heading += std::clamp(off, -TURNS * dt, TURNS * dt);
    car.yaw_w = approach(car.yaw_w, 0, 8 * dt);
    return on_street && std::abs(off) < ASTRAY && std::abs(car.lat) < SLIDES && std::abs(car.yaw_w) < 1;
}

bool BackOnTrack::_faces_on(const Car& car) const {
    return _game->world->is_road(car.position.x, car.position.z) && std::abs(angle_between(car.heading, _course->heading_at(_beside_line(car)))) < ASTRAY;
}

// Past whatever stands there; without such a way he pushes aside what gives way.
void BackOnTrack::_look_for_way(const Car& car) {
    constexpr float PAST = 9;                    // m on: behind whoever holds him up
    const int past = _course->at(_course->lcum[size_t(_beside_line(car))] + PAST);
    _way = WayOut::find(*_game->world, car, *_course, past, C::L_WORLD | C::L_PROP | C::L_CAR, 0.15f, _held);
    for (const WayOut::Held held : {_held, WayOut::Held::NOWHERE})
        if (_way.empty()) _way = WayOut::find(*_game->world, car, *_course, past, C::L_WORLD, -0.1f, held);
    std::reverse(_way.begin(), _way.end());
    _piece_t = 0;
}

// True at the end of his way out. Whoever is held up looks for another one.
bool BackOnTrack::_drives_out(Car& car, float dt) {
    constexpr float FORWARDS = 6, BACKWARDS = 4, GAINS = 10, NEAR = 0.3f, LONG = 1.2f;   // m/s, m/s, m/s², m, s
    const WayOut::Pose& next = _way.back();
    const float sign = next.backwards ? -1.0f : 1.0f;
    const Vec2 off = (next.at - xz(car.position)) * sign;
    const float left = dot(off, xz(car.fwd()));
    if (left < NEAR) {
        _way.pop_back(), _piece_t = 0, _held = WayOut::Held::NOWHERE;
        return _way.empty();
    }
    if ((_piece_t += dt) > LONG) {
        _held = next.backwards ? WayOut::Held::BEHIND : WayOut::Held::AHEAD;
        return _way.clear(), false;
    }
    car.spd = approach(car.spd, next.backwards ? -BACKWARDS : FORWARDS, GAINS * dt);
    car.coast_t = 0.1f;
    car.lat = car.yaw_w = 0;
    car.heading += 2 * angle_between(car.heading, heading_of(off)) * std::min(std::abs(car.spd) * dt / left, 0.5f);
    return false;
}

void BackOnTrack::_join(Car& car) {
    const auto& lane = _course->lane;
    car.ai.k = _beside_line(car);
    const Vec2 side = left_of(unit(lane[size_t(car.ai.k) + 1] - lane[size_t(car.ai.k)]));
    car.ai.off_c = dot(xz(car.position) - lane[size_t(car.ai.k)], side);
    car.ai.offv = side * car.ai.off_c;
    car.ai.jam = car.ai.pass = car.ai.flat_t = 0;
    car.ai.pass_car = {};
    car.unmark(marks::KNOCKED);
    car.yaw_w = car.lat = 0;
    car.mode = "ai";
    _stands_t = 0, _looked = false;
}

void BackOnTrack::step(Car& car, float dt) {
    constexpr float PATIENCE = 0.8f, COLLECTS = 1.2f, LOOKS_AGAIN = 1;       // s: behind others; himself; for a way
    const bool stands = std::abs(car.spd) < 0.4f && std::abs(car.lat) < 0.4f;
    _stands_t = stands ? _stands_t + dt : 0;
    if (car.mode == "ai" && !car.reels() && _stands_t < PATIENCE) return;
    if (car.mode != "ai" && car.mode != "parked") return;
    if (!_way.empty()) {
        if (_drives_out(car, dt)) _join(car);
    } else if (!stands) {
        if (_catches(car, dt)) _join(car);
    } else if (_stands_t > (car.has_mark(marks::KNOCKED) ? COLLECTS : 0)) {
        if (car.mode == "parked" && !_looked && _faces_on(car)) return _join(car);          // nothing holds him
        car.mode = "parked", _looked = true;
        car.unmark(marks::KNOCKED);
        _look_for_way(car);
        if (_way.empty()) _stands_t = -LOOKS_AGAIN;
    }
}
