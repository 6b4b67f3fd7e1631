/*
 * Unrolls the way in line into metres along it and metres to its right, and works out how fast a
 * car may go at a given side. spot turns a place into these two numbers and place turns them back;
 * others brings nearby cars and people into the same measure, and room and beside judge by it.
 * line needs two points at least, as place reads the first two unasked. Nothing is kept between
 * calls.
 */
#include "vehicles/way_ahead.h"

#include "core/constants.h"
#include "core/game.h"
#include "pedestrians/ped.h"
#include "vehicles/car.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float FALLS_BACK = 3;                  // m/s slower than who drives where one wants to be
constexpr float ELBOW = 0.35f;                   // m that one leaves beside others
constexpr float CHANGES = 0.9f;                  // s from lane to lane
constexpr float SLOW = 3;                        // m/s: whoever beside him is slower may wait until he is past
constexpr float SWING = 4;                       // m before somebody who stands, so that there is room to swing out

}  // namespace

// Takes the nearest stretch, the earlier one on a tie. On a line (0,0), (10,0), (10,10) the place
// (10,4) lies 4 m along the second stretch, so far is 14. Up to 20 m before the start far goes
// below zero.
WayAhead::Spot WayAhead::spot(Vec2 place) const {
    Spot best;
    float least = 1e9f, gone = 0;
    for (size_t k = 1; k < line.size(); ++k) {
        const Vec2 a = line[k - 1], d = line[k] - a;
        const float size = std::max(length(d), 1e-3f), low = k == 1 ? -20.0f : 0.0f;       // who is behind counts, too
        const float on = std::clamp(dot(place - a, d) / size, low, size);
        const Vec2 dir = d / size, off = place - a - dir * on;
        if (length(off) < least) least = length(off), best = {gone + on, dot(off, right_of(dir)), dir};
        gone += size;
    }
    return best;
}

// Beyond the end it stays at the last point; a negative far runs on backwards before the first.
Vec2 WayAhead::place(float far, float side, Vec2* dir) const {
    size_t k = 1;
    for (; k + 1 < line.size() && far > length(line[k] - line[k - 1]); ++k) far -= length(line[k] - line[k - 1]);
    const Vec2 d = unit(line[k] - line[k - 1]);
    if (dir) *dir = d;
    return line[k - 1] + d * std::min(far, length(line[k] - line[k - 1])) + right_of(d) * side;
}

std::vector<WayAhead::Other> WayAhead::others(const Game& game, const Car& car, const Car* but) const {
    std::vector<Other> found;
    const auto add = [&](Vec3 at, Vec3 velocity, Vec3 forward, Vec2 hull) {
        if (length(at - car.position) > sees) return;
        const Spot on = spot(xz(at));
        const Vec2 right = right_of(on.dir), f = xz(forward), v = xz(velocity);
        // A hull of 1 by 2.2 m half size standing square across the way turns into length 1 and
        // width 2.2.
        const float along = std::abs(dot(f, on.dir)), across = std::abs(dot(f, right));
        found.push_back({on.far, on.side, along * hull.y + across * hull.x, along * hull.x + across * hull.y, dot(v, on.dir), dot(v, right)});
    };
    for (const Car* other : alive(game.cars))
        if (other != &car && other != but && std::abs(other->position.y - car.position.y) < 3) add(other->position, other->fwd() * other->spd, other->fwd(), other->hull);
    for (const Ped* ped : alive(game.peds))
        if (!ped->dead && std::abs(ped->position.y - car.position.y) < 3 && length(ped->position - car.position) > car.hull.y)        // nearer ones ride along
            add(ped->position, C::fwd(ped->heading) * ped->spd, {0, 0, 1}, {0.3f, 0.3f});
    return found;
}

bool WayAhead::_beside(const Car& car, Spot now, float side, const Other& other) const {
    // Who comes from behind needs more room: at 20 m/s against 10 it gains 9 m during the 0.9 s of
    // changing lanes.
    const float apart = other.width + car.hull.x, comes = other.far < now.far ? std::max(other.along - car.spd, 0.0f) * CHANGES : 0;
    return std::abs(other.along) > SLOW && std::abs(other.far - now.far) < other.length + car.hull.y + 1.5f + comes && std::abs(other.side - now.side) > apart - 0.3f && std::abs(other.side - side) < apart &&
           (other.side > now.side) == (side > now.side);
}

bool WayAhead::beside(const Car& car, Spot now, float side, const std::vector<Other>& others) const {
    return std::any_of(others.begin(), others.end(), [&](const Other& other) { return _beside(car, now, side, other); });
}

float WayAhead::room(const Car& car, Spot now, float side, const std::vector<Other>& others, float fastest) const {
    const float mine = std::max(std::abs(car.spd), 4.0f), swings_in = std::max(7.0f, CHANGES * std::abs(car.spd));
    float pace = fastest;
    for (const Other& other : others) {
        const float gap = other.far - now.far - other.length - car.hull.y, apart = other.width + car.hull.x;
        if (other.far > now.far && _beside(car, now, side, other)) pace = std::min(pace, std::max(other.along - FALLS_BACK, 0.0f));
        if (other.far < now.far - 1 || gap > sees) continue;
        const bool oncoming = other.along < -1;
        const float meets_in = std::max(gap, 0.0f) / std::max(mine - other.along, 1.0f);           // s
        const float where = std::abs(other.along) > 1 ? mine * meets_in : gap;                       // m ahead
        const float passes = other.side + other.across * std::min(meets_in, 2.5f);
        // Where he will be sideways by then: at 10 m/s swinging in takes 9 m, so 4.5 m ahead he is
        // halfway over.
        const float there = lerp(now.side, side, std::clamp(where / swings_in, 0.0f, 1.0f));
        if (std::abs(passes - there) > apart + (gap > 0 ? ELBOW : -ELBOW)) continue;
        const float its = std::max(other.along, 0.0f), keeps = its < 1 ? SWING : 1.5f;
        // The speed from which braking still brings him down to its pace in the gap left: 20 m
        // behind somebody who stands, 4 m are kept and sqrt(2 * 8 * 16) gives 16 m/s. With
        // oncoming ones only half of his own way to the meeting counts.
        pace = std::min(pace, std::sqrt(std::max(its * its + 2 * brakes * ((oncoming ? where / 2 : gap) - keeps), 0.0f)));
    }
    return pace;
}
