#include "city/world.h"
#include "core/game.h"
#include "vehicles/car.h"

#include <algorithm>

// Who goes first where ways cross: whoever is there first, and only where there is room behind the junction.

namespace {

constexpr float ROOM = 1.1f;                     // m between two who pass each other: corners stick out in a turn
constexpr float NEAR = 70;                       // m: who is farther away is at another junction
constexpr float PATIENCE = 12;                   // s: then somebody left standing behind the junction is no reason to wait
constexpr float LONG = 6, COURTESY = 3;          // s: who has waited long is let through by those who have just come

Vec2 plan(Vec3 p) { return {p.x, p.z}; }
bool meet(const std::vector<Vec2>& a, const std::vector<Vec2>& b, float apart) {
    return std::any_of(a.begin(), a.end(), [&](Vec2 p) { return std::any_of(b.begin(), b.end(), [&](Vec2 q) { return length(p - q) < apart; }); });
}

}  // namespace

// What it still drives over in the junction, and where its tail is.
std::vector<Vec2> Car::_way_across() const {
    const bool behind = ai.crosses >= 0 && ai.crosses != ai.node;          // it has crossed, but for its tail
    const size_t from = size_t(std::max(ai.k - 2, behind ? 0 : ai.lane_n - 1)), to = behind ? std::min(from + 3, ai.seg.size()) : ai.seg.size();
    std::vector<Vec2> way(ai.seg.begin() + long(std::min(from, to)), ai.seg.begin() + long(to));
    way.push_back(plan(position));
    way.push_back(plan(position - fwd() * hull.y));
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
    for (const Car* other : alive(game->cars)) {
        if (other == this || length(other->position - position) > NEAR) continue;
        const float apart = hull.x + other->hull.x + ROOM;
        const bool goes = other->ai.crosses == ai.node && other->ai.came_from != ai.e * 2 + ai.dir;
        const bool longs_to = other->ai.node == ai.node && other->ai.crosses < 0 && other->ai.waits > LONG && ai.waits < COURTESY;
        if (other->mode == "ai" && (goes || longs_to) && meet(mine, other->_way_across(), apart)) return true;
        if (ai.waits < PATIENCE && std::abs(other->spd) < 1 && length(plan(other->position) - behind) < hull.y + other->hull.y - 1 &&
            std::abs(angle_between(other->heading, std::atan2((next.back() - next.front()).x, (next.back() - next.front()).y))) < 1.2f)
            return true;
    }
    ai.crosses = ai.node;
    ai.came_from = ai.e * 2 + ai.dir;
    ai.waits = 0;
    return false;
}
