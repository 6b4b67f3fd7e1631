/*
 * Lays the line that leads along the streets to a goal, and answers two further questions about
 * the street graph. update decides whether the last line still serves; if so trimmed shortens it
 * to where the player is, otherwise build makes a new one and smooth rounds it. build ties both
 * ends to a street with _anchor and puts the line together from pieces of streets. points keeps
 * the whole line, _shown what was last returned, and _origin, _goal and _last_ms tell when a new
 * one is due. straight_on and node_route work without that state.
 */
#include "rules/mission_route.h"

#include "city/world.h"

#include "platform/scene.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

constexpr float INFINITE = std::numeric_limits<float>::infinity();
constexpr int64_t LOOK_EVERY = 700;              // ms
constexpr float MOVED = 25, STRAYED = 12, GOAL_MOVED = 4;    // m after which the line is laid anew
constexpr float REACH = 140, BLIND_REACH = 60;   // m to a street; to one behind walls
constexpr size_t MOST_LOOKS = 48;
constexpr float CORNER = 3;                      // m that a bend may be cut on each side: it stays on the narrowest street

// The nearest point of the stretch from a to b, never beyond its ends: for (0, 0) to (10, 0) and p
// (14, 3) the share 1.4 is clamped to 1 and gives (10, 0). A stretch without length gives a, which
// avoids a division by zero.
Vec2 closest(Vec2 p, Vec2 a, Vec2 b) {
    const Vec2 way = b - a;
    const float size = dot(way, way);
    return size > 0 ? a + way * std::clamp(dot(p - a, way) / size, 0.0f, 1.0f) : a;
}

// Two streets may join the same junctions.
int shortest_between(const World& world, int a, int b) {
    int best = -1;
    for (const int i : world.adj[size_t(a)]) {
        const Layout::Edge& edge = world.edges[size_t(i)];
        // A street is stored in one direction only, so its other end is whichever one isn't a. The
        // result is -1 if nothing joins the two.
        if ((edge.a == a ? edge.b : edge.a) == b && (best < 0 || edge.len < world.edges[size_t(best)].len)) best = i;
    }
    return best;
}

void join(MissionRoute::Line& line, const MissionRoute::Line& more) { line.insert(line.end(), more.begin(), more.end()); }

}  // namespace

const MissionRoute::Line& MissionRoute::update(const World& world, Vec2 origin, Vec2 goal) {
    const int64_t now = scene::clock_us() / 1000;
    const bool same_goal = length(goal - _goal) < GOAL_MOVED;
    // A goal that has moved 4 m is acted on at once; otherwise 700 ms pass between looks, and the
    // last line is returned as it was.
    if (now - _last_ms < LOOK_EVERY && same_goal) return _shown;
    _last_ms = now;
    bool strayed = !points.empty();
    // One stretch within 12 m of him is enough to say that he hasn't strayed, and the loop stops
    // there.
    for (size_t k = 1; k < points.size() && strayed; ++k) strayed = length(closest(origin, points[k - 1], points[k]) - origin) > STRAYED;
    // Measured from where the line was laid, not from the last look. An empty line doesn't pass,
    // so a failed search is repeated at the next look.
    if (length(origin - _origin) < MOVED && same_goal && !points.empty() && !strayed) return _shown = trimmed(origin);
    _origin = origin, _goal = goal;
    return _shown = points = smooth(build(world, origin, goal));
}

MissionRoute::Line MissionRoute::trimmed(Vec2 origin) const {
    if (points.size() < 2) return points;
    float least = INFINITE;
    size_t at = 1;
    Vec2 q;
    for (size_t k = 1; k < points.size(); ++k) {
        const Vec2 there = closest(origin, points[k - 1], points[k]);
        if (const float far = length(there - origin); far < least) least = far, at = k, q = there;
    }
    // With points A, B, C and him nearest to the stretch from B to C, the rest is his place, the
    // nearest point on that stretch, then C. What lies behind him is dropped.
    Line rest{origin, q};
    rest.insert(rest.end(), points.begin() + std::ptrdiff_t(at), points.end());
    return rest;
}

void MissionRoute::clear() {
    points.clear(), _shown.clear();
    // No real goal is within 4 m of this one, so the next update lays a new line without waiting.
    _goal = {1e9f, 1e9f};
    _last_ms = -10000;
}

MissionRoute::Line MissionRoute::build(const World& world, Vec2 origin, Vec2 goal) {
    const Anchor from = _anchor(world, origin), to = _anchor(world, goal);
    if (!from || !to) return {};
    // off is a squared distance, hence the roots. If he is 10 m off his street and the goal 15 m
    // off its own, a goal up to 25 m away with open ground between gets a straight line.
    if (const float far = length(goal - origin); far <= std::sqrt(from.off) + std::sqrt(to.off) && _visible(world, origin, goal)) return {origin, goal};      // across the square
    const Layout::Edge &first = world.edges[size_t(from.edge)], &last = world.edges[size_t(to.edge)];
    Line best;
    float least = INFINITE;
    // On one and the same street the direct piece sets the mark, and a way round by the junctions
    // must be shorter to replace it.
    if (from.edge == to.edge) least = std::abs(to.d - from.d), best = _slice(first.pts, from.d, to.d);

    // Each street can be left or entered by either end, which makes four ways; the shortest that
    // can be pieced together wins.
    for (const bool out_b : {false, true})
        for (const bool in_b : {false, true}) {
            const int leaves = out_b ? first.b : first.a, enters = in_b ? last.b : last.a;
            const float out = out_b ? first.len : 0, in = in_b ? last.len : 0;
            // Along the first street to its end, through the graph, and along the last street to
            // the goal.
            const float cost = std::abs(from.d - out) + world.graph_dist(enters)[size_t(leaves)] + std::abs(to.d - in);
            // Turned round like this, the test also skips a cost that is not a number, and an
            // infinite one can't pass.
            if (!(cost < least)) continue;
            const std::vector<int> path = world.graph_path(leaves, enters);
            if (path.empty() || path.back() != enters) continue;
            Line line = _slice(first.pts, from.d, out);
            bool whole = true;
            for (size_t k = 1; k < path.size() && whole; ++k) {
                const int i = shortest_between(world, path[k - 1], path[k]);
                whole = i >= 0;
                if (!whole) break;
                const Layout::Edge& edge = world.edges[size_t(i)];
                Line piece = edge.pts;
                // The points run from a to b; if the path takes the street the other way they must
                // be turned, or the line would jump to its far end and back.
                if (edge.a != path[k - 1]) std::reverse(piece.begin(), piece.end());
                join(line, piece);
            }
            if (!whole) continue;
            join(line, _slice(last.pts, in, to.d));
            best = std::move(line), least = cost;
        }
    if (best.empty()) return {};

    Line route{origin};
    // Pieces meet at junctions and repeat the point there; whatever is less than 0.5 m from the
    // last point kept is left out.
    for (const Vec2 p : best)
        if (length(p - route.back()) > 0.5f) route.push_back(p);
    if (length(goal - route.back()) > 0.5f) route.push_back(goal);
    return route;
}

// Ties a point to a street. The nearest place on each stretch within 140 m is a candidate, and the
// nearest one in plain view wins, so that a street behind a wall isn't preferred to one he can
// walk to. If none of the 48 nearest is in view, the nearest of all serves within 60 m; beyond
// that the anchor is empty.
MissionRoute::Anchor MissionRoute::_anchor(const World& world, Vec2 point) {
    std::vector<Anchor> near;
    for (int i = 0; i < int(world.edges.size()); ++i) {
        const Line& pts = world.edges[size_t(i)].pts;
        float gone = 0;
        for (size_t k = 1; k < pts.size(); ++k) {
            const Vec2 q = closest(point, pts[k - 1], pts[k]), off = q - point;
            if (const float far = dot(off, off); far <= REACH * REACH) near.push_back({i, q, gone + length(q - pts[k - 1]), far});
            gone += length(pts[k] - pts[k - 1]);
        }
    }
    if (near.empty()) return {};
    const auto closer = [](const Anchor& a, const Anchor& b) { return a.off < b.off; };
    const size_t looks = std::min(near.size(), MOST_LOOKS);
    // Only the candidates that will be looked at need to be in order.
    std::partial_sort(near.begin(), near.begin() + std::ptrdiff_t(looks), near.end(), closer);
    for (size_t k = 0; k < looks; ++k)
        if (_visible(world, point, near[k].p)) return near[k];
    return near[0].off < BLIND_REACH * BLIND_REACH ? near[0] : Anchor{};
}

bool MissionRoute::_visible(const World& world, Vec2 a, Vec2 b) {
    // Samples lie at most 0.8 m apart and include both ends: 10 m makes 13 pieces and 14 samples.
    // At least one piece avoids dividing by zero when a and b coincide.
    const int pieces = std::max(1, int(std::ceil(length(b - a) / 0.8f)));
    for (int k = 0; k <= pieces; ++k) {
        const Vec2 p = lerp(a, b, float(k) / float(pieces));
        if (!(world.flag(p.x, p.y) & (World::F_WALK | World::F_ROAD))) return false;
    }
    return true;
}

Vec2 MissionRoute::_point_at(const Line& line, float far) {
    for (size_t k = 1; k < line.size() && far > 0; ++k) {
        const float size = length(line[k] - line[k - 1]);
        if (size >= far) return lerp(line[k - 1], line[k], std::clamp(far / std::max(size, 1e-5f), 0.0f, 1.0f));
        far -= size;
    }
    // Reached with far still above zero when the line is shorter than asked, which gives its end.
    // Zero or less gives the start.
    return line.empty() ? Vec2{} : far > 0 ? line.back() : line.front();
}

// Cuts out the part between two distances along the line, in the direction from begin to end. On a
// straight line with points at 0, 10 and 20 m, begin 15 and end 5 give the points at 15, 10 and 5.
MissionRoute::Line MissionRoute::_slice(const Line& line, float begin, float end) {
    const float low = std::min(begin, end), high = std::max(begin, end);
    Line piece{_point_at(line, low)};
    float gone = 0;
    for (size_t k = 0; k < line.size(); ++k) {
        if (k > 0) gone += length(line[k] - line[k - 1]);
        // The margin keeps a corner that coincides with a cut from appearing twice.
        if (gone > low + 0.001f && gone < high - 0.001f) piece.push_back(line[k]);
    }
    piece.push_back(_point_at(line, high));
    if (begin > end) std::reverse(piece.begin(), piece.end());
    return piece;
}

float MissionRoute::poly_len(const Line& line) {
    float all = 0;
    for (size_t k = 1; k < line.size(); ++k) all += length(line[k] - line[k - 1]);
    return all;
}

// Thinned out, then its corners are cut twice.
MissionRoute::Line MissionRoute::smooth(const Line& line) {
    if (line.size() < 3) return line;
    Line thin{line.front()};
    // The first and last points always stay; of those between, one closer than 3 m to the last
    // kept is dropped.
    for (size_t k = 1; k + 1 < line.size(); ++k)
        if (length(line[k] - thin.back()) >= 3) thin.push_back(line[k]);
    thin.push_back(line.back());
    for (int pass = 0; pass < 2; ++pass) {
        Line round{thin.front()};
        for (size_t k = 1; k < thin.size(); ++k) {
            const Vec2 p = thin[k - 1], q = thin[k];
            // A stretch of 8 m loses a quarter, 2 m, at each end; one of 30 m loses a tenth, 3 m.
            // The cap at a quarter leaves at least half of each stretch in place.
            const float far = length(q - p), cut = std::min(0.25f, CORNER / std::max(far, 0.001f));
            if (far < 2) round.push_back(q);
            else round.push_back(lerp(p, q, cut)), round.push_back(lerp(p, q, 1 - cut));
        }
        round.push_back(thin.back());
        thin = std::move(round);
    }
    return thin;
}

// Follows the street from here towards ahead and lists the junctions with their distance, taking
// the straightest way on at each. It ends at a dead end, where each way on turns by 2 rad or more,
// or with the first junction at or beyond reach. Off any street the list is empty.
std::vector<MissionRoute::Crossing> MissionRoute::straight_on(const World& world, Vec2 here, Vec2 ahead, float reach) {
    constexpr float STRAIGHT = 2;                // rad: a bend, where there is nothing better
    const Anchor street = _anchor(world, here);
    if (!street) return {};
    const Layout::Edge& first = world.edges[size_t(street.edge)];
    // The street's direction is read between 5 m behind and 5 m ahead, held within its ends, and
    // compared with ahead to tell which junction comes first.
    const bool to_b = dot(_point_at(first.pts, std::min(street.d + 5, first.len)) - _point_at(first.pts, std::max(street.d - 5, 0.0f)), ahead) > 0;
    std::vector<Crossing> way{{to_b ? first.b : first.a, to_b ? first.len - street.d : street.d}};
    for (int edge = street.edge; way.back().far < reach;) {
        const int node = way.back().node, came = edge;
        // The edge's angle at the node points back the way he came; half a turn more gives the
        // direction of travel.
        const float arrives = world.edge_angle_at(came, node) + PI;
        float least = STRAIGHT;
        for (const int i : world.adj[size_t(node)])
            if (const float turn = std::abs(angle_between(arrives, world.edge_angle_at(i, node))); i != came && turn < least) least = turn, edge = i;
        if (edge == came) break;
        const Layout::Edge& next = world.edges[size_t(edge)];
        way.push_back({next.a == node ? next.b : next.a, way.back().far + next.len});
    }
    return way;
}

// Finds the cheapest ways from one junction to the others, with a price on turns. A state is a
// junction together with the street it was reached by, because the cost of going on depends on the
// direction of arrival. An unknown start gives an empty result.
MissionRoute::Search MissionRoute::node_route(const World& world, int start, float turn_pen) {
    constexpr float GENTLE = 0.45f, TOO_SHARP = 2.4f;        // rad
    Search found;
    if (start < 0 || start >= int(world.adj.size())) return found;
    const auto far_end = [&](int edge, int node) { return world.edges[size_t(edge)].a == node ? world.edges[size_t(edge)].b : world.edges[size_t(edge)].a; };
    std::vector<State> open;                     // in the order of opening
    for (const int i : world.adj[size_t(start)]) {
        const State state{far_end(i, start), i};
        found.cost[state] = world.edges[size_t(i)].len;
        found.prev[state] = {start, -1};
        open.push_back(state);
    }
    while (!open.empty()) {
        // Takes the cheapest open state; among equals the one opened first, so the result doesn't
        // vary between runs.
        const auto next = std::min_element(open.begin(), open.end(), [&](const State& a, const State& b) { return found.cost[a] < found.cost[b]; });
        const State state = *next;
        open.erase(next);
        const auto [node, by] = state;
        const float gone = found.cost[state];
        // States leave the list in order of cost, so the first for a junction is as a rule its
        // best.
        if (const auto best = found.best.find(node); best == found.best.end() || gone < found.cost[best->second]) found.best[node] = state;
        const float arrives = world.edge_angle_at(by, node) + PI;
        for (const int i : world.adj[size_t(node)]) {
            const int other = far_end(i, node);
            // No turning back along the same street, and no way through the start again.
            if (i == by || other == start) continue;
            const float turn = std::abs(std::remainder(world.edge_angle_at(i, node) - arrives, 2 * PI));
            if (turn > TOO_SHARP) continue;
            // Up to 0.45 rad a bend is free. Beyond that a quarter turn costs about turn_pen
            // metres: with turn_pen 30, a turn of 0.785 rad adds 15.
            const float cost = gone + world.edges[size_t(i)].len + (turn > GENTLE ? turn_pen * turn / 1.57f : 0);
            const State there{other, i};
            const auto known = found.cost.find(there);
            if (known != found.cost.end() && cost >= known->second) continue;
            // A state that is already known isn't added again: with lengths and turn_pen not below
            // zero, a cheaper way can turn up only while it is still open.
            if (known == found.cost.end()) open.push_back(there);
            found.cost[there] = cost;
            // Following prev from a state leads back to the entry with the start and street -1.
            found.prev[there] = state;
        }
    }
    return found;
}
