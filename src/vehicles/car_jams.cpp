/*
 * Times in ai.jam how long a car in traffic is held up, and tries a stronger way out as the time
 * grows. _ai_unjam is told whether the way is blocked and returns whether it still counts as
 * blocked; overtaking, ghosting and turning leave their plan in ai. A car knocked out of its lane
 * goes through _knock_recover instead, which puts it back on ai.seg, respawns it out of sight or
 * ends in _give_up.
 */
#include "city/world.h"
#include "core/game.h"
#include "core/marks.h"
#include "rules/occupants.h"
#include "rules/traffic.h"
#include "vehicles/car.h"
#include "vehicles/car_damage.h"
#include "vehicles/car_kinds.h"

#include <algorithm>

// What traffic does when it is stuck: it overtakes, lets one another through, turns round, or vanishes unseen.

namespace {

constexpr float BACKS = 3;                       // m before it turns round
constexpr float PATIENCE = 10;                   // s

bool stands(const Car& car) { return std::abs(car.spd) < 0.3f; }

// Maybe through others, as round a junction. In a mere queue he who waits would end up inside the car before him.
bool waits_for(const Car& one, const Car& other) {
    constexpr int RING = 8;
    const Car* next = &one;
    // Eight steps at most, since the chain may run in a circle that never meets the other.
    for (int k = 0; k < RING && next && next != &other; ++k) next = next->ai.blk_last.get();
    return next == &other;
}

}  // namespace

bool Car::_ai_unjam(bool blocked, float dt) {
    const Vec3 f = fwd();
    const auto ahead = [&](const Car& other) { return dot(other.position - position, f); };
    ai.uturn_cd = std::max(ai.uturn_cd - dt, 0.0f);
    ai.ghost = std::max(ai.ghost - dt, 0.0f);
    ai.at_red = false;
    if (ai.pass > 0) {
        ai.pass -= dt;
        const Car* const passed = ai.pass_car.get();
        // Passed means behind by both half lengths and 1 m: with two hulls of 2.4 that is 5.8 m.
        if (!passed || ai.pass <= 0 || ahead(*passed) < -(passed->hull.y + hull.y + 1)) ai.pass = 0, ai.pass_car = {}, ai.off_t = 0;
    }
    Car* b = ai.blk.get();
    // Outlives ai.blk: the check below and waits_for both go by it.
    if (blocked && b) ai.blk_last = b;
    if (!blocked && std::abs(spd) < 0.6f && !ai.pass_car && ai.ghost <= 0)         // a queue does not creep up on who stands just out of sight
        if (Car* const last = ai.blk_last.get(); last && ahead(*last) > 0 && ahead(*last) < 9 && std::abs(dot(last->position - position, right())) < 3)
            b = last, blocked = true;
    if (!blocked || std::abs(spd) > 0.6f) {
        ai.jam = 0;
        if (!blocked) ai.blk_last = {};
        return blocked;
    }
    // Red is handed back from car to car, so the tail of the queue does not take its wait for a
    // jam either.
    ai.at_red = b && b->mode == "ai" && b->ai.at_red;
    if (ai.at_red) ai.jam = 0;                   // that is no jam
    else ai.jam += dt;
    const bool left_there = b && stands(*b) && b->mode != "ai" && b->mode != "player";
    if (left_there && ai.jam > 2 && !ai.pass_car && _overtake_clear()) {
        // A half width of 0.94 gives 2.78 m; one of 0.3 would give 1.5 and is raised to 2.6.
        const float offset = std::clamp(2 * b->hull.x + 0.9f, 2.6f, 4.2f);
        if (_pass_room(*b, offset)) {
            ai.blk_last = {}, ai.pass_car = b, ai.pass = 9, ai.off_t = offset, ai.jam = 0;
            return false;
        }
    }
    // Of two that wait for each other only the lower id becomes a ghost. The angle keeps out cars
    // that stand in line.
    if (b && stands(*b) && b->mode == "ai" && ai.jam > 5 && b->ai.jam > 3 && std::abs(angle_between(heading, b->heading)) > 0.5f && id < b->id && waits_for(*b, *this)) {
        ai.ghost = 2.5f, ai.jam = 0;
        return false;
    }
    if (left_there && ai.jam > 5 && !ai.pass_car && ai.uturn_cd <= 0 && _try_uturn()) return false;
    // The respawn comes last, so it is tried only when all other conditions hold. If it fails,
    // ai.jam stays high and the next blocked call tries again.
    return !(ai.jam > 14 && !has_mark(marks::KEEP_CREW) && !game->traffic.in_sight(position) && _respawn_out_of_sight());
}

bool Car::_respawn_out_of_sight() {
    if (!game->traffic.bring_near(*this)) return false;
    if (car_kind(kind)->traffic > 0) repaint(traffic_paint(paint));        // a fire truck stays red
    return true;
}

// Nobody comes the other way.
bool Car::_overtake_clear() const {
    const Vec3 f = fwd(), r = right();
    for (const Car* other : alive(game->cars)) {
        const Vec3 way = other->position - position;
        if (other != this && std::abs(other->spd) > 1 && dot(way, f) > 0 && dot(way, f) < 32 && std::abs(dot(way, r)) < 6.5f &&
            std::abs(angle_between(heading, other->heading)) > 2.2f)
            return false;
    }
    return true;
}

// Nothing stands where it would drive past.
bool Car::_pass_room(const Car& b, float offset) const {
    // Measured from the line of the lane, not from where an earlier offset has put the car.
    const Vec3 f = fwd(), l = -right(), from = position - Vec3{ai.offv.x, 0, ai.offv.y};
    const float reach = dot(b.position - from, f) + b.hull.y + hull.y + 6;
    for (const Car* other : alive(game->cars)) {
        const Vec3 way = other->position - from;
        // The car to be passed does not bar the way itself: on the lane's line it is 2.78 m from
        // the path, and two half widths of 0.94 with the margin need only 2.13.
        if (other != this && std::abs(other->spd) <= 1 && dot(way, f) > -hull.y && dot(way, f) < reach &&
            std::abs(dot(way, l) - offset) < other->hull.x + hull.x + 0.25f)
            return false;
    }
    return true;
}

bool Car::_try_uturn() {
    if (ai.e < 0) return false;
    const std::vector<Vec2>& back = world->lane(ai.e, 1 - ai.dir);
    int nearest = -1;
    float least = 9;
    for (int i = 0; i + 1 < int(back.size()); ++i)
        if (const float far = length(back[size_t(i)] - xz(position)); far < least) least = far, nearest = i;
    if (back.size() < 3 || nearest < 0) return false;
    // Stops at the last but one, because the direction below needs a point after it.
    nearest = std::min(nearest + 2, int(back.size()) - 2);       // a wide sweep
    const Vec2 p = back[size_t(nearest)], t = unit(back[size_t(nearest) + 1] - p);
    for (const Car* other : alive(game->cars)) {
        if (other == this || length(other->position - position) > 16) continue;
        const Vec2 way = xz(other->position) - p;
        if (std::abs(other->spd) > 1 || (dot(way, t) > -1 && dot(way, t) < 9 && std::abs(dot(way, left_of(t))) < 2.6f)) return false;
    }
    // Back a little, if nobody stands there, and round in one sweep.
    bool room = true;
    for (const Car* other : alive(game->cars)) {
        const Vec3 way = other->position - position;
        // Whoever is behind must leave both half lengths and 3.5 m: 8.3 m for two hulls of 2.4.
        room &= other == this || dot(way, fwd()) > 0 || dot(way, fwd()) < -(hull.y + other->hull.y + BACKS + 0.5f) || std::abs(dot(way, right())) > 2.2f;
    }
    ai.back = room ? BACKS : 0;
    ai.dir = 1 - ai.dir;
    _ai_plan(nearest);
    const Vec2 f = xz(fwd()), from = xz(position) - ai.offv - f * ai.back, swing = f * std::min(0.67f * length(p - from), BACKS + 0.5f);
    std::vector<Vec2> sweep;
    for (int i = 0; i < 16; ++i) {
        // The swing is nothing at the start and greatest halfway, where k = 0.5 gives 0.75 of it,
        // at most 2.6 m forward.
        const float k = float(i) / 16, out = 3 * k * (1 - k);
        sweep.push_back(lerp(from, p, k * k * (3 - 2 * k)) + swing * out);
    }
    ai.seg.insert(ai.seg.begin(), sweep.begin(), sweep.end());
    // Must grow with the points put in front, or _pace_at_junction would see the end of the lane
    // 16 points too early.
    ai.lane_n += int(sweep.size());
    ai.off_c = ai.off_t = 0;
    ai.offv = {};
    ai.uturn = 5, ai.uturn_cd = 20;
    // Has to come before blk_last is cleared. While pass_car is set, no other overtaking or turn
    // begins.
    ai.pass_car = ai.blk_last, ai.pass = 8;      // its way leads round who stands there
    ai.jam = spd = 0;
    ai.blk_last = {};
    return true;
}

// Knocked out of traffic: once it stands, it finds back into its lane, or vanishes where nobody looks.
void Car::_knock_recover(float dt) {
    float rest = marked(marks::KNOCKED, 0.0f) + dt;
    if (std::abs(spd) > 0.4f || std::abs(lat) > 0.4f) rest = 0;
    mark(marks::KNOCKED, rest);
    if (rest < 2.5f) return;
    // Set back by half a second, so a car that stays at rest tries again every 0.5 s, which is
    // also what each failed try near the player adds to ai.jam.
    mark(marks::KNOCKED, 2.0f);
    const bool drives_on = !burnt && !fire_node && hp >= 0.28f * MAX_HP && !(_dmg && _dmg->flat_count() > 0) && ai.seg.size() >= 2;
    if (!drives_on || driver) return _give_up();
    int nearest = -1;
    float least = 4.5f;
    for (int i = 0; i + 1 < int(ai.seg.size()); ++i)
        if (const float far = length(ai.seg[size_t(i)] - xz(position)); far < least) least = far, nearest = i;
    if (nearest >= 0) {
        const Vec2 p = ai.seg[size_t(nearest)], t = unit(ai.seg[size_t(nearest) + 1] - p);
        if (std::abs(angle_between(heading, heading_of(t))) < 0.9f) {
            ai.k = nearest;
            // Starts from its true distance beside the lane, so 2 m to the left gives 2; the
            // target of 0 then leads it back.
            ai.off_c = dot(xz(position) - p, left_of(t));
            ai.off_t = 0;
            ai.offv = left_of(t) * ai.off_c;
            ai.jam = yaw_w = lat = 0;
            ai.pass_car = {};
            unmark(marks::KNOCKED);
            mode = "ai";
            return;
        }
    }
    if (has_mark(marks::KEEP_CREW)) return;
    if (!game->traffic.in_sight(position) && length(game->player_world_pos() - position) > 45) _respawn_out_of_sight();
    else if ((ai.jam += 0.5f) > PATIENCE) _give_up();
}

// Nobody sits for long in what no longer drives.
void Car::_give_up() {
    unmark(marks::KNOCKED);
    if (!driver && !has_mark(marks::KEEP_CREW)) eject_all(*game, *this, "flee");
}
