/*
 * Finds ways on foot by testing a walker's capsule against the world. Single places are checked
 * first, then straight ways in short strides, and route() searches a grid around its start when
 * the straight way is shut. It sets the corridor and the path that sidewalk tests read, so it must
 * run before segment() is asked to keep to the walk, and its loop must outlive those calls.
 */
#include "pedestrians/ped_route.h"

#include "city/world.h"

#include "platform/scene.h"

#include <algorithm>
#include <limits>

namespace {

constexpr float AHEAD = 10, REACH = 13;          // m from the start: how far a way leads, and where its search ends
constexpr float STRIDE = 0.4f;                   // m between two tests of a straight way
constexpr uint32_t IN_WAY = C::L_WORLD | C::L_PROP;

const Solid& walker() {
    static const Solid body = Solid::capsule(PedRoute::RADIUS, PedRoute::HEIGHT);
    return body;
}

}  // namespace

Vec2 nearest_on(Vec2 a, Vec2 b, Vec2 point) {
    const Vec2 way = b - a;
    const float far = dot(way, way);
    // Clamped to the ends; two points that coincide give a, without a division by zero.
    return a + way * (far < 1e-6f ? 0 : std::clamp(dot(point - a, way) / far, 0.0f, 1.0f));
}

Vec2 nearest_on(const std::vector<Vec2>& loop, Vec2 point) {
    Vec2 best = loop.empty() ? point : loop.front();
    float least = std::numeric_limits<float>::infinity();
    for (size_t k = 0; k < loop.size(); ++k) {
        const Vec2 on = nearest_on(loop[k], loop[(k + 1) % loop.size()], point);
        if (const float far = dot(point - on, point - on); far < least) least = far, best = on;
    }
    return best;
}

bool PedRoute::clear(Vec2 at) {
    if (_asked == at && _asked_in == scene::frames()) return _answer;
    _asked = at;
    _asked_in = scene::frames();
    if (!_world.is_walkable(at.x, at.y)) return _answer = false;
    const std::vector<Hit> met = physics::overlaps(walker(), {{}, {at.x, _world.ground_base(at.x, at.y) + 1, at.y}}, IN_WAY, 32);
    // Touching terrain doesn't count, since he stands on it; any other hit blocks the place.
    return _answer = std::all_of(met.begin(), met.end(), [](const Hit& hit) { return World::is_terrain(hit); });
}

bool PedRoute::_sweep(Vec2 a, Vec2 b) const {
    const Vec3 from{a.x, _world.ground_base(a.x, a.y) + 1, a.y}, to{b.x, _world.ground_base(b.x, b.y) + 1, b.y};
    return physics::sweep(walker(), {{}, from}, to - from, IN_WAY).share >= 0.999f;
}

bool PedRoute::segment(Vec2 a, Vec2 b, bool sidewalk) {
    // A way of 1 m is cut into 3 parts. The start itself isn't checked, so somebody in a tight
    // spot can still leave it, while a way of no length still tests its end.
    const int parts = std::max(1, int(std::ceil(length(b - a) / STRIDE)));
    Vec2 was = a;
    for (int i = 1; i <= parts; ++i) {
        const Vec2 at = lerp(a, b, float(i) / float(parts));
        if ((sidewalk && !_in_corridor(at)) || !clear(at) || !_sweep(was, at)) return false;
        was = at;
    }
    return true;
}

bool PedRoute::_in_corridor(Vec2 at) const {
    const Vec2 on = nearest_on(*_path, at);
    // Road is allowed only where the nearest point of the walk lies on road, too, as at a
    // crossing.
    return length(at - on) <= _wide && (!_world.is_road(at.x, at.y) || _world.is_road(on.x, on.y));
}

bool PedRoute::_open(Vec2 at) {
    const auto [entry, fresh] = _cache.try_emplace({at.x, at.y}, false);
    if (fresh) entry->second = _in_corridor(at) && clear(at);
    return entry->second;
}

std::vector<Vec2> PedRoute::route(Vec2 a, Vec2 b, const std::vector<Vec2>& loop) {
    _cache.clear();
    _path = &loop;
    // Somebody 3 m off his walk gets 4 m to either side, or his own start would be out of bounds.
    _wide = std::max(CORRIDOR, length(nearest_on(loop, a) - a) + 1);
    const float far = length(b - a);
    // With b 25 m away the goal is the point 10 m along the line.
    const Vec2 goal = far > AHEAD ? a + (b - a) * (AHEAD / far) : b;
    if (loop.size() < 2 || !clear(b) || !clear(goal)) return {};
    if (_in_corridor(goal) && segment(a, goal, true)) return {goal};

    struct Cell { float cost; std::pair<int, int> from; bool closed = false; };
    using At = std::pair<int, int>;
    std::map<At, Cell> cells{{{0, 0}, {0, {0, 0}}}};
    std::vector<At> frontier{{0, 0}};
    const auto point = [&](At at) { return a + Vec2{float(at.first), float(at.second)} * CELL; };
    constexpr At STEPS[] = {{1, 0}, {-1, 0}, {0, 1}, {0, -1}, {1, 1}, {1, -1}, {-1, 1}, {-1, -1}};
    At last{0, 0};
    bool arrived = false;
    for (int looked = 0; !frontier.empty() && looked < LIMIT;) {
        // Cost so far plus straight distance to the goal. The minimum is sought anew each round,
        // so costs may change while a cell waits in the frontier.
        const auto next = std::min_element(frontier.begin(), frontier.end(), [&](At one, At other) {
            return cells.at(one).cost + length(goal - point(one)) < cells.at(other).cost + length(goal - point(other));
        });
        const At here = *next;
        frontier.erase(next);
        Cell& cell = cells.at(here);
        if (cell.closed) continue;
        cell.closed = true;
        ++looked;
        const Vec2 at = point(here);
        // The goal seldom falls on the grid, so within 0.975 m a straight last piece is tried.
        if (length(goal - at) <= 1.5f * CELL && _in_corridor(goal) && segment(at, goal, true)) {
            last = here;
            arrived = true;
            break;
        }
        for (const At& step : STEPS) {
            const At there{here.first + step.first, here.second + step.second};
            const Vec2 to = point(there);
            const auto known = cells.find(there);
            const float cost = cells.at(here).cost + length(to - at);
            // Comes before the physics tests below, which cost far more.
            if (known != cells.end() && (known->second.closed || known->second.cost <= cost)) continue;
            if (length(to - a) > REACH || !_open(to) || !_sweep(at, to)) continue;
            cells[there] = {cost, here};
            if (std::find(frontier.begin(), frontier.end(), there) == frontier.end()) frontier.push_back(there);
        }
    }
    if (!arrived) return {};

    std::vector<Vec2> chain{goal};
    for (At at = last; at != At{0, 0}; at = cells.at(at).from) chain.push_back(point(at));
    std::reverse(chain.begin(), chain.end());
    std::vector<Vec2> way;
    Vec2 anchor = a;
    for (size_t from = 0; from < chain.size();) {            // straight on as far as it goes
        // Starting at from, each round takes at least one point, so the loop ends even when
        // nothing can be skipped.
        size_t to = from;
        while (to + 1 < chain.size() && _in_corridor((anchor + chain[to + 1]) * 0.5f) && segment(anchor, chain[to + 1], true)) ++to;
        way.push_back(anchor = chain[to]);
        from = to + 1;
    }
    return way;
}

Vec2 PedRoute::step(Vec2 p, Vec2 to, float far) {
    const float way = length(to - p);
    const Vec2 np = way <= far ? to : p + (to - p) * (far / way);
    // All or nothing: if the step is blocked he stays at p, not partway along.
    return segment(p, np) ? np : p;
}
