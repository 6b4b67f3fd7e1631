/*
 * Steers a walker towards a goal around whatever is not walkable. Each call of next tries the
 * straight line first; where that is blocked it follows the corners left by an A* search over a
 * grid of metre cells, and it searches again once the time is up or the goal has moved. Places
 * given to shut block both the line and the search, until newer ones push them out.
 */
#include "pedestrians/way_round_houses.h"

#include "city/world.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <queue>

namespace {

constexpr int WIDE = 128;                        // m: the part of the city around both that it looks at
constexpr float SHOULDER = 0.35f, STRIDE = 0.5f, AT_CORNER = 0.7f;       // m
constexpr float MOVED = 4, GOOD = 3;             // m and s after which it looks again
constexpr float SHUT = 1.2f;                     // m round a place without a way through
constexpr float BY_WALL = 1.5f;                  // m that a metre beside a wall counts more

}  // namespace

void WayRoundHouses::shut(Vec2 at) {
    constexpr size_t REMEMBERS = 4;              // it may have been a friend who stood there
    _shut.push_back(at);
    if (_shut.size() > REMEMBERS) _shut.erase(_shut.begin());
    // The corners in hand may lead through the place just shut, so the next call that finds no
    // straight line searches at once.
    _good_t = 0;
}

bool WayRoundHouses::_free(const World& world, Vec2 at) const {
    return world.is_walkable(at.x, at.y) && std::none_of(_shut.begin(), _shut.end(), [&](Vec2 one) { return length(one - at) < SHUT; });
}

// Follows two lines, a SHOULDER to either side, so that a gap must be wide enough for a body. The
// ends are not tested: over 1.2 m it looks at 0.5 m and 1 m.
bool WayRoundHouses::_straight(const World& world, Vec2 a, Vec2 b) const {
    const float far = length(b - a);
    if (far < STRIDE) return true;
    const Vec2 way = (b - a) / far, side = right_of(way) * SHOULDER;
    for (float on = STRIDE; on < far; on += STRIDE)
        for (const Vec2 at : {a + way * on + side, a + way * on - side})
            if (!_free(world, at)) return false;
    return true;
}

// Metre by metre, to where it comes nearest to the goal.
std::vector<Vec2> WayRoundHouses::_search(const World& world, Vec2 from, Vec2 to) const {
    const Vec2 middle = (from + to) / 2, corner{std::floor(middle.x) - WIDE / 2, std::floor(middle.y) - WIDE / 2};
    // Clamped to 1 and WIDE - 2, so that the eight neighbours of a cell stay inside the arrays. A
    // goal beyond the square becomes a cell at its edge.
    const auto cell = [&](Vec2 at) { return std::clamp(int(at.y - corner.y), 1, WIDE - 2) * WIDE + std::clamp(int(at.x - corner.x), 1, WIDE - 2); };
    const auto point = [&](int at) { return corner + Vec2{float(at % WIDE) + 0.5f, float(at / WIDE) + 0.5f}; };
    const auto free = [&](int at) { return _free(world, point(at)); };
    constexpr std::array<int, 8> STEPS{1, -1, WIDE, -WIDE, WIDE + 1, WIDE - 1, -WIDE + 1, -WIDE - 1};
    std::vector<float> cost(size_t(WIDE * WIDE), 1e9f);
    std::vector<int> before(cost.size(), -1);
    using Reached = std::pair<float, int>;
    std::priority_queue<Reached, std::vector<Reached>, std::greater<>> frontier;
    const int first = cell(from), last = cell(to);
    int nearest = first;
    cost[size_t(first)] = 0;
    frontier.push({length(to - from), first});
    while (!frontier.empty() && nearest != last) {
        const auto [guess, at] = frontier.top();
        frontier.pop();
        // A cell is queued again whenever a cheaper way to it turns up. The older entry then has
        // too high a guess and is skipped; 0.01 allows for rounding.
        if (guess > cost[size_t(at)] + length(point(at) - to) + 0.01f) continue;
        if (length(point(at) - to) < length(point(nearest) - to)) nearest = at;
        for (const int step : STEPS) {
            const int there = at + step, x = there % WIDE, y = there / WIDE;
            if (x < 1 || y < 1 || x > WIDE - 2 || y > WIDE - 2 || !free(there)) continue;
            const bool slant = std::abs(step) != 1 && std::abs(step) != WIDE, by_wall = !(free(there + 1) && free(there - 1) && free(there + WIDE) && free(there - WIDE));
            // A slanting step needs both cells beside it free, or the way would cut across the
            // corner of a house.
            if (slant && !(free(at % WIDE + y * WIDE) && free(x + at / WIDE * WIDE))) continue;
            // A straight step beside a wall costs 1 + 1.5 = 2.5, so the way keeps to the middle
            // where there is room.
            const float way = cost[size_t(at)] + (slant ? 1.414f : 1) + (by_wall ? BY_WALL : 0);
            if (way >= cost[size_t(there)]) continue;
            cost[size_t(there)] = way, before[size_t(there)] = at;
            frontier.push({way + length(point(there) - to), there});
        }
    }
    std::vector<Vec2> way;
    for (int at = nearest; at >= 0; at = before[size_t(at)]) way.push_back(point(at));
    std::reverse(way.begin(), way.end());
    return way;
}

Vec2 WayRoundHouses::next(const World& world, Vec2 here, Vec2 to, float dt) {
    _good_t -= dt;
    if (_straight(world, here, to)) return _corners.clear(), to;
    if (_good_t <= 0 || length(to - _to) > MOVED) {
        _good_t = GOOD, _to = to;
        _corners = _search(world, here, to);
    }
    // The last corner stays even when reached: it may be as near as one can get.
    size_t passed = 0;
    while (passed + 1 < _corners.size() && (length(_corners[passed] - here) < AT_CORNER || _straight(world, here, _corners[passed + 1]))) ++passed;
    _corners.erase(_corners.begin(), _corners.begin() + std::ptrdiff_t(passed));
    return _corners.empty() ? to : _corners.front();
}
