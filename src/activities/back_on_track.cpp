#include "activities/back_on_track.h"

#include "activities/race_course.h"
#include "city/world.h"
#include "core/game.h"
#include "core/marks.h"
#include "vehicles/car.h"

#include <algorithm>

namespace {

constexpr float PATIENCE = 1.5f, BACKS = 4;      // s that he stands behind others, m that he then backs to swing out
constexpr float BESIDE_LINE = 3.5f, ACROSS_STREET = 8;       // m: whoever stands askew, or farther from it, drives back to it first
constexpr int AHEAD = 8;                         // points of the line: there he makes for

}  // namespace

bool BackOnTrack::joins(const Car& car) const { return car.ai.k < _joins; }

bool BackOnTrack::_free_behind(const Car& car) const {
    return std::none_of(_game->cars.begin(), _game->cars.end(), [&](const Handle<Car>& one) {
        const Vec3 way = one ? one.get()->position - car.position : Vec3{};
        const float behind = -dot(way, car.fwd());
        return one && one.get() != &car && behind > 0 && behind < 2 * car.hull.y + BACKS + 1 && std::abs(dot(way, car.right())) < 2.3f;
    });
}

// The racing line's point beside him.
int BackOnTrack::_beside_line(const Car& car) const {
    const auto& lane = _course->lane;
    const Vec2 here = xz(car.position);
    const int from = std::clamp(car.ai.k - 10, 0, int(lane.size()) - 2), to = std::min(car.ai.k + 39, int(lane.size()) - 2);
    return int(std::min_element(lane.begin() + from, lane.begin() + to + 1, [&](Vec2 a, Vec2 b) { return length(a - here) < length(b - here); }) - lane.begin());
}

// Somebody has knocked against him: he steers along the street, or back to it. True once he has the car in hand.
bool BackOnTrack::_catches(Car& car, float dt) const {
    constexpr float TURNS = 1.5f, ASTRAY = 0.35f, SLIDES = 2.5f;  // rad/s, rad, m/s
    const auto& lane = _course->lane;
    const int beside = _beside_line(car);
    const Vec2 here = xz(car.position), back = lane[std::min(size_t(beside + AHEAD), lane.size() - 1)] - here;
    const bool on_street = _game->world->is_road(here.x, here.y);
    const float off = angle_between(car.heading, on_street ? _course->heading_at(beside) : heading_of(back));
    car.heading += std::clamp(off, -TURNS * dt, TURNS * dt);
    car.yaw_w = approach(car.yaw_w, 0, 8 * dt);
    return on_street && std::abs(off) < ASTRAY && std::abs(car.lat) < SLIDES && std::abs(car.yaw_w) < 1;
}

// He stands askew, or between two others: back and forth, until his nose points to where he goes on. From a pavement he then
// makes for the street, and pushes aside what is parked there. True once he can drive on.
bool BackOnTrack::_turns(Car& car, float dt) {
    constexpr float TURNS = 1.3f, ASKEW = 0.7f, CREEPS = 3.5f, SHOVES = 6, LONG = 7;     // rad/s, rad, m/s, m/s, s
    constexpr float OUT = 2.4f;                  // m to the left of a queue
    const auto& lane = _course->lane;
    const Vec2 beside = lane[size_t(_beside_line(car))], here = xz(car.position);
    Vec2 on = unit(lane[std::min(size_t(_beside_line(car) + AHEAD), lane.size() - 1)] - here);
    _boxed = _boxed && dot(here - beside, left_of(on)) < OUT;
    if (_boxed) on = on + left_of(on);
    const float off = angle_between(car.heading, heading_of(on));
    const bool straight = !_boxed && std::abs(off) < ASKEW;
    if ((straight && _game->world->is_road(here.x, here.y)) || _turns_t > LONG) return true;
    const bool held = _turns_t > 0 && std::abs(car.spd) < CREEPS / 2;        // by a wall, or a car
    if (held) _backs = !_backs;
    _turns_t += dt;
    car.spd = straight ? SHOVES : _backs ? -CREEPS : CREEPS;
    car.heading += std::clamp(off, -TURNS * dt, TURNS * dt);
    return false;
}

// From where he has come to stand straight back to the line, by way of the street.
void BackOnTrack::_rejoin(Car& car) {
    const auto& lane = _course->lane;
    const Vec2 here = xz(car.position);
    const int to = std::min(car.ai.k + 39, int(lane.size()) - 2);
    int best = _beside_line(car);
    const Vec2 way = unit(lane[size_t(best) + 1] - lane[size_t(best)]);
    const float left = dot(here - lane[size_t(best)], left_of(way));
    const bool straight = std::abs(angle_between(car.heading, heading_of(way))) < 0.3f && _game->world->is_road(here.x, here.y);
    if (std::abs(left) < (straight ? ACROSS_STREET : BESIDE_LINE)) {
        car.ai.off_c = left;
        car.ai.offv = left_of(way) * left;
    } else {
        const auto paved = [&](Vec2 goal) {
            for (float k = 0.2f; k < 1; k += 0.1f)
                if (const Vec2 p = lerp(here, goal, k); !_game->world->is_road(p.x, p.y)) return false;
            return true;
        };
        car.ai.off_c = car.ai.off_t = 0;
        car.ai.offv = {};
        for (int ahead = 3; ahead <= 12 && best + 1 < to && (ahead <= 5 || paved(lane[size_t(best) + 2])); ++ahead) ++best;
        _joins = best + 1;
    }
    car.ai.k = best;
    car.ai.jam = car.ai.pass = car.ai.flat_t = 0;
    car.ai.pass_car = {};
    car.unmark(marks::KNOCKED);
    car.yaw_w = car.lat = 0;
    car.mode = "ai";
}

void BackOnTrack::step(Car& car, float dt) {
    constexpr float COLLECTS = 1.2f;             // s: himself
    const bool parked = car.mode == "parked", stands = std::abs(car.spd) < 0.4f && std::abs(car.lat) < 0.4f;
    _stands_t = stands ? _stands_t + dt : 0;
    if (car.mode == "ai" && _stands_t > PATIENCE) {
        if (car.ai.k != _backed_at && _free_behind(car)) car.ai.back = BACKS, _backed_at = car.ai.k, _stands_t = 0;
        else car.mode = "parked", _boxed = true;
        return;
    }
    if (!parked && !car.reels()) return;
    const bool ready = _turns_t > 0 || (stands ? parked && (!car.has_mark(marks::KNOCKED) || _stands_t > COLLECTS) : _catches(car, dt));
    if (ready && _turns(car, dt)) _rejoin(car), _stands_t = _turns_t = 0, _backs = true, _boxed = false;
}
