#include "city/world.h"

#include <algorithm>
#include <limits>
#include <queue>

// Streets: the graph, lanes, ways through town.

namespace {

constexpr float INFINITE = std::numeric_limits<float>::infinity();
constexpr float CELL = 32;    // m

std::pair<int, int> cell(Vec2 p) { return {int(std::floor(p.x / CELL)), int(std::floor(p.y / CELL))}; }

float cross(Vec2 a, Vec2 b) { return a.x * b.y - a.y * b.x; }

// The point that lies so far along a line, and the direction there.
struct OnLine { Vec2 at, way; };
OnLine along(const std::vector<Vec2>& line, float far) {
    for (size_t i = 1; i < line.size(); ++i) {
        const Vec2 piece = line[i] - line[i - 1];
        const float size = length(piece);
        if (far <= size || i + 1 == line.size()) return {line[i - 1] + unit(piece) * std::min(far, size), unit(piece)};
        far -= size;
    }
    return {};
}

}  // namespace

int World::nearest_node(Vec2 point) const {
    const auto nearest = std::min_element(nodes.begin(), nodes.end(), [&](Vec2 a, Vec2 b) { return length(a - point) < length(b - point); });
    return nearest == nodes.end() ? -1 : int(nearest - nodes.begin());
}

int World::edge_between(int a, int b) const {
    if (a < 0 || a >= int(adj.size())) return -1;
    for (const int i : adj[a])
        if ((edges[i].a == a && edges[i].b == b) || (edges[i].a == b && edges[i].b == a)) return i;
    return -1;
}

float World::edge_angle_at(int edge, int node) const {
    const std::vector<Vec2>& pts = edges[edge].pts;
    const size_t two_on = std::min(size_t(2), pts.size() - 1);
    const bool from_a = edges[edge].a == node;
    const Vec2 way = from_a ? pts[two_on] - pts.front() : pts[pts.size() - 1 - two_on] - pts.back();
    return heading_of(way);
}

const std::vector<float>& World::graph_dist(int target) const {
    if (const auto known = _distances.find(target); known != _distances.end()) return known->second;
    if (_distances.size() >= 64) _distances.clear();
    std::vector<float>& far = _distances[target];
    far.assign(nodes.size(), INFINITE);
    if (target < 0 || target >= int(nodes.size())) return far;

    using Reached = std::pair<float, int>;
    std::priority_queue<Reached, std::vector<Reached>, std::greater<>> next;
    far[target] = 0;
    next.push({0, target});
    while (!next.empty()) {
        const auto [way, node] = next.top();
        next.pop();
        if (way > far[node]) continue;
        for (const int i : adj[node]) {
            const int other = edges[i].a == node ? edges[i].b : edges[i].a;
            if (way + edges[i].len >= far[other]) continue;
            far[other] = way + edges[i].len;
            next.push({far[other], other});
        }
    }
    return far;
}

std::vector<int> World::graph_path(int a, int b) const {
    if (a < 0 || a >= int(nodes.size())) return {};
    const std::vector<float>& far = graph_dist(b);
    std::vector<int> path{a};
    for (int node = a; node != b && path.size() <= 400; path.push_back(node)) {
        const auto leads_on = [&](int i) {
            const int other = edges[i].a == node ? edges[i].b : edges[i].a;
            return other != node && std::abs(far[other] + edges[i].len - far[node]) <= 0.01f;
        };
        const auto on = std::find_if(adj[node].begin(), adj[node].end(), leads_on);
        if (on == adj[node].end()) break;
        node = edges[*on].a == node ? edges[*on].b : edges[*on].a;
    }
    return path;
}

float World::lane_offset(int edge) const { return std::clamp(edges[edge].w / 4, 1.7f, 3.4f); }

const std::vector<Vec2>& World::lane(int edge, int dir) const {
    std::vector<Vec2>& points = _lanes[{edge, dir}];
    if (!points.empty()) return points;
    const Layout::Edge& e = edges[edge];
    std::vector<Vec2> line = e.pts;
    if (dir == 1) std::reverse(line.begin(), line.end());
    const float first = node_r[dir == 0 ? e.a : e.b], last = node_r[dir == 0 ? e.b : e.a];
    const float begin = std::min(first + 1.5f, e.len * 0.4f), end = std::max(e.len - last - 1.5f, e.len * 0.6f);
    for (float far = begin; far < end + 2; far += 2) {
        const OnLine on = along(line, std::min(far, end));
        points.push_back(on.at + right_of(on.way) * lane_offset(edge));
    }
    return points;
}

World::Lane World::next_lane(int edge, int dir) {
    if (edges[edge].a == edges[edge].b) return {edge, rng.whole(0, 1)};
    const int node = lane_end_node(edge, dir);
    std::vector<int> open;
    for (const int i : adj[node])
        if (i != edge && edges[i].ai) open.push_back(i);
    if (open.empty()) return {edge, 1 - dir};
    const int next = rng.pick(open);
    if (edges[next].a == edges[next].b) return {next, rng.whole(0, 1)};
    return {next, edges[next].a == node ? 0 : 1};
}

World::Lane World::random_lane(Vec2 centre, float least, float most, int tries) {
    std::vector<int> open;
    for (int i = 0; i < int(edges.size()); ++i)
        if (edges[i].ai) open.push_back(i);
    if (open.empty()) return {};
    while (tries-- > 0) {
        const int edge = rng.pick(open), dir = rng.whole(0, 1);
        const std::vector<Vec2>& points = lane(edge, dir);
        const int at = rng.whole(0, int(points.size()) - 1);
        const float far = length(points[at] - centre);
        if (far > least && far < most) return {edge, dir, at};
    }
    return {};
}

std::vector<Vec2> World::turn_curve(const std::vector<Vec2>& a, const std::vector<Vec2>& b) {
    if (a.empty() || b.empty()) return {};
    const Vec2 from = a.back(), to = b.front(), gap = to - from;
    const Vec2 out = a.size() > 1 ? unit(from - a[a.size() - 2]) : unit(gap), in = b.size() > 1 ? unit(b[1] - to) : unit(gap);
    const float far = length(gap), sine = cross(out, in);
    Vec2 control = lerp(from, to, 0.5f);
    if (std::abs(sine) > 0.15f) {
        const float ahead = cross(gap, in) / sine;
        if (ahead > 0 && ahead < 2 * far) control = from + out * ahead;
    } else if (dot(out, in) < 0) {
        control += out * 6;    // round the end of the street
    }
    const int pieces = std::max(2, int(std::lround((length(control - from) + length(to - control)) / 1.5f)));
    std::vector<Vec2> curve;
    for (int i = 1; i < pieces; ++i) {
        const float k = float(i) / float(pieces);
        curve.push_back(lerp(lerp(from, control, k), lerp(control, to, k), k));
    }
    return curve;
}

float World::road_edge_dist(float x, float z) const {
    if (_road_sides.empty())
        for (const Layout::Edge& e : edges)
            for (size_t i = 1; i < e.pts.size(); ++i) {
                const Vec2 a = e.pts[i - 1], b = e.pts[i];
                const float reach = e.w / 2 + CELL / 2;
                const auto [x0, z0] = cell({std::min(a.x, b.x) - reach, std::min(a.y, b.y) - reach});
                const auto [x1, z1] = cell({std::max(a.x, b.x) + reach, std::max(a.y, b.y) + reach});
                for (int cx = x0; cx <= x1; ++cx)
                    for (int cz = z0; cz <= z1; ++cz) _road_sides[{cx, cz}].push_back({a, b, e.w / 2});
            }
    const auto here = _road_sides.find(cell({x, z}));
    float nearest = 1e9f;
    if (here == _road_sides.end()) return nearest;
    for (const RoadSide& side : here->second) {
        const Vec3 p{x, 0, z};
        const Vec3 at = closest_on_segment(p, {side.a.x, 0, side.a.y}, {side.b.x, 0, side.b.y});
        nearest = std::min(nearest, length(p - at) - side.half);
    }
    return nearest;
}

bool World::on_road(float x, float z) const {
    if (road_edge_dist(x, z) < -0.3f) return true;
    if (!is_road(x, z)) return false;
    int around = 0;
    for (int k = 0; k < 8; ++k) around += is_road(x + 0.6f * std::cos(float(k) * PI / 4), z + 0.6f * std::sin(float(k) * PI / 4));
    return around >= 5;
}
