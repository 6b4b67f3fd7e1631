#include "city/city_life.h"
#include "city/world.h"
#include "core/game.h"
#include "vehicles/car.h"

#include <algorithm>

// Who goes first where ways cross: whoever is there first, and only where there is room behind the junction.

namespace {

constexpr float TURN_SPEED = 6.5f;               // m/s
constexpr float SEES_LIGHTS = 34, STOPS = 11;    // m, m/s²: no later than its brakes can follow
constexpr float ROOM = 1.1f;                     // m between two who pass each other: corners stick out in a turn
constexpr float GAP = 1;                         // m between those who queue
constexpr float NEAR = 70;                       // m: who is farther away is at another junction
constexpr float PATIENCE = 12;                   // s: then somebody left standing behind the junction is no reason to wait
constexpr float LONG = 6, COURTESY = 3;          // s: who has waited long is let through by those who have just come

bool meet(const std::vector<Vec2>& a, const std::vector<Vec2>& b, float apart) {
    return std::any_of(a.begin(), a.end(), [&](Vec2 p) { return std::any_of(b.begin(), b.end(), [&](Vec2 q) { return length(p - q) < apart; }); });
}

// Where a race takes it within the next seconds.
std::vector<Vec2> way_of_race(const Car& racer) {
    constexpr float SOON = 3.5f;                 // s
    const std::vector<Vec2>& lane = racer.ai.seg;
    std::vector<Vec2> way;
    float left = SOON * std::max(racer.spd, 6.0f);
    for (size_t i = size_t(racer.ai.k); i + 1 < lane.size() && left > 0; ++i) way.push_back(lane[i]), left -= length(lane[i + 1] - lane[i]);
    return way;
}

}  // namespace

// How far before the end of a lane its middle stands when it waits there: before the painted line, or, where there is none,
// with its nose in its lane.
float Car::_line_of(const std::vector<Vec2>& lane) const {
    const Vec2 end = lane.back(), on = lane.size() > 1 ? unit(end - lane[lane.size() - 2]) : xz(fwd());
    float before = hull.y;
    for (const Layout::Crossing& line : world->L.stop) {
        const Vec2 way = end - line.p;
        if (dot(way, on) > -1 && dot(way, on) < 14 && std::abs(dot(way, left_of(on))) < 2.5f) before = dot(way, on) + hull.y + 0.3f;
    }
    return before;
}

// Its lane's line, and how long a queue finds room in the street behind the junction.
void Car::_find_lines() {
    const std::vector<Vec2>& next = world->lane(ai.next_e, ai.next_dir);
    ai.line = _line_of(world->lane(ai.e, ai.dir));
    ai.next_room = hull.y - _line_of(next);
    for (size_t i = 1; i < next.size(); ++i) ai.next_room += length(next[i] - next[i - 1]);
}

// If everybody stopped who is in the next street or on his way into it, its tail would be left in the junction.
bool Car::_next_is_full() const {
    float queue = 0;
    for (const Car* other : alive(game->cars)) {
        const bool there = other->ai.e == ai.next_e && other->ai.dir == ai.next_dir && other->ai.k < other->ai.lane_n - 1;
        const bool goes_there = other->ai.crosses == ai.node && other->ai.node == ai.node && other->ai.next_e == ai.next_e && other->ai.next_dir == ai.next_dir;
        if (other != this && other->mode == "ai" && (there || goes_there)) queue += 2 * other->hull.y + GAP;
    }
    return queue > 0 && queue + 2 * hull.y > ai.next_room;
}

// Who stands at the beginning of the next street is not yet straight ahead while it turns into it.
Car* Car::_met_behind_turn(Vec2 here, float stops_in) const {
    if (ai.crosses != ai.node) return nullptr;
    const std::vector<Vec2>& next = world->lane(ai.next_e, ai.next_dir);
    const Vec2 on = next.size() > 1 ? unit(next[1] - next[0]) : xz(fwd());
    float left = 0;
    for (size_t i = size_t(ai.k) + 1; i < ai.seg.size(); ++i) left += length(ai.seg[i] - here), here = ai.seg[i];
    left += length(next[0] - here);
    for (Car* other : alive(game->cars)) {
        if (other == this || other->mode != "ai" || other->ai.e != ai.next_e || other->ai.dir != ai.next_dir || other->ai.k > 4) continue;
        if (left + dot(xz(other->position) - next[0], on) < hull.y + other->hull.y + ROOM + stops_in) return other;
    }
    return nullptr;
}

// How fast it may come to the junction ahead and drive over it, in m/s.
float Car::_pace_at_junction(Vec2 here, float dt) {
    if (ai.racing) return ai.speed;
    if (ai.k >= ai.lane_n - 1) {
        ai.crosses = ai.node, ai.came_from = ai.e * 2 + ai.dir;
        return TURN_SPEED;
    }
    if (ai.crosses != ai.node && ai.k > 2) ai.crosses = -1;      // the last one lies behind it

    const float to_end = length(ai.seg[size_t(ai.lane_n) - 1] - here), to_line = to_end - ai.line;
    const bool over_it = to_line < (ai.crosses == ai.node ? 0.5f : -0.5f);           // then it must clear the junction
    const float far = over_it ? to_end - 0.8f : to_line, room = std::max(far, 0.0f);
    const float stops = std::min(1.2f * room, std::sqrt(2 * STOPS * room)), eases_off = TURN_SPEED + 0.7f * to_end;
    const int light = game->city ? game->city->signal_for(ai.e, ai.node) : -1;
    const bool too_late = light == 1 && spd > 2 && far < 7 + 0.4f * spd;
    if (light > 0 && far < SEES_LIGHTS && !too_late && !over_it) {
        if (ai.crosses == ai.node) ai.crosses = -1;              // it had meant to go
        ai.at_red = true;
        return std::min(stops, eases_off);
    }
    return stops < spd + 1 && _gives_way(dt) ? std::min(stops, eases_off) : eases_off;
}

// What it still drives over in the junction, and where its tail is.
std::vector<Vec2> Car::_way_across() const {
    const bool behind = ai.crosses >= 0 && ai.crosses != ai.node;          // it has crossed, but for its tail
    const size_t from = size_t(std::max(ai.k - 2, behind ? 0 : ai.lane_n - 1)), to = behind ? std::min(from + 3, ai.seg.size()) : ai.seg.size();
    std::vector<Vec2> way(ai.seg.begin() + long(std::min(from, to)), ai.seg.begin() + long(to));
    way.push_back(xz(position));
    way.push_back(xz(position - fwd() * hull.y));
    return way;
}

// At the end of its lane: true while it must wait there.
bool Car::_gives_way(float dt) {
    if (ai.crosses == ai.node) return false;     // it has begun, and clears the junction
    std::vector<Vec2> mine(ai.seg.begin() + ai.lane_n - 1, ai.seg.end());
    const std::vector<Vec2>& next = world->lane(ai.next_e, ai.next_dir);
    mine.push_back(next.front());
    const Vec2 behind = next[std::min(size_t(2), next.size() - 1)];        // where it would stand if it could not go on
    ai.waits += dt;
    if (ai.waits < PATIENCE && _next_is_full()) return true;
    for (const Car* other : alive(game->cars)) {
        if (other == this || length(other->position - position) > NEAR) continue;
        const float apart = hull.x + other->hull.x + ROOM;
        if (other->mode == "ai" && other->ai.racing && meet(mine, way_of_race(*other), apart)) return true;
        const bool goes = other->ai.crosses == ai.node && other->ai.came_from != ai.e * 2 + ai.dir;
        const bool longs_to = other->ai.node == ai.node && other->ai.crosses < 0 && other->ai.waits > LONG && ai.waits < COURTESY;
        if (other->mode == "ai" && (goes || longs_to) && meet(mine, other->_way_across(), apart)) return true;
        if (ai.waits < PATIENCE && std::abs(other->spd) < 1 && length(xz(other->position) - behind) < hull.y + other->hull.y - 1 &&
            std::abs(angle_between(other->heading, heading_of(next.back() - next.front()))) < 1.2f)
            return true;
    }
    ai.crosses = ai.node;
    ai.came_from = ai.e * 2 + ai.dir;
    ai.waits = 0;
    return false;
}
