#include "arena/nav.h"

#include "city/world.h"
#include "effects/breakables.h"

#include <algorithm>

namespace {

constexpr float SEES = 1500;                     // m
constexpr float RINGS[] = {1, 2, 3, 5, 8};       // m

}  // namespace

void Nav::build(const World& world) {
    _world = &world;
    w = World::FW, h = World::FH;
    _grid.resize(size_t(w) * size_t(h));
    for (size_t i = 0; i < _grid.size(); ++i) _grid[i] = !(world.flags[i] & World::F_WALK);
    if (!Breakables::I) return;
    for (const auto& [at, wide] : Breakables::I->footprints()) {
        const float r = std::max(0.3f, wide);
        const auto cell = [](float v, int origin, int most) { return std::clamp(int(std::floor(v - float(origin))), 0, most - 1); };
        for (int j = cell(at.y - r, World::OZ, h); j <= cell(at.y + r, World::OZ, h); ++j)
            for (int i = cell(at.x - r, World::OX, w); i <= cell(at.x + r, World::OX, w); ++i) _grid[size_t(j) * size_t(w) + size_t(i)] = 1;
    }
}

bool Nav::blocked(float x, float z) const {
    const int i = int(std::floor(x - World::OX)), j = int(std::floor(z - World::OZ));
    return i < 0 || j < 0 || i >= w || j >= h || _grid[size_t(j) * size_t(w) + size_t(i)];
}

bool Nav::los(Vec2 a, Vec2 b) const {
    const float far = length(b - a);
    if (far < 0.5f) return true;
    if (!(far <= SEES)) return false;
    const int parts = std::min(int(far / 0.8f) + 1, 1900);
    for (int k = 1; k < parts; ++k)
        if (!open(lerp(a, b, float(k) / float(parts)))) return false;
    return true;
}

int Nav::_node_in_sight(Vec2 from) const {
    std::vector<int> near(_world->nodes.size());
    for (size_t i = 0; i < near.size(); ++i) near[i] = int(i);
    const auto far = [&](int node) { return length(_world->nodes[size_t(node)] - from); };
    const size_t looks = std::min(near.size(), size_t(6));
    std::partial_sort(near.begin(), near.begin() + std::ptrdiff_t(looks), near.end(), [&](int a, int b) { return far(a) < far(b); });
    for (size_t i = 0; i < looks; ++i)
        if (los(from, _world->nodes[size_t(near[i])])) return near[i];
    return near.empty() ? -1 : near[0];
}

Nav::Way Nav::route(Vec2 a, Vec2 b) const {
    if (los(a, b)) return {b};
    const int from = _node_in_sight(a), to = _node_in_sight(b);
    const std::vector<int> nodes = from < 0 ? std::vector<int>{} : _world->graph_path(from, to);
    Way way;
    for (size_t i = 0; i < nodes.size(); ++i) {
        if (const int edge = i ? _world->edge_between(nodes[i - 1], nodes[i]) : -1; edge >= 0) {
            std::vector<Vec2> points = _world->edges[size_t(edge)].pts;
            if (_world->edges[size_t(edge)].a != nodes[i - 1]) std::reverse(points.begin(), points.end());
            const size_t stride = std::max(points.size() / 6, size_t(1));
            for (size_t k = stride; k + 1 < points.size(); k += stride) way.push_back(points[k]);
        }
        way.push_back(_world->nodes[size_t(nodes[i])]);
    }
    way.push_back(b);
    while (way.size() > 1 && los(a, way[1])) way.erase(way.begin());
    return way;
}

Vec2 Nav::step(Vec2 from, Vec2 way, float far, const std::function<bool(Vec2)>& also) const {
    if (length(way) < 0.01f || far <= 0) return from;
    const Vec2 ahead = unit(way);
    for (const float turn : {0.0f, 0.5f, -0.5f, 1.0f, -1.0f, 1.5f, -1.5f}) {
        const Vec2 dir{ahead.x * std::cos(turn) - ahead.y * std::sin(turn), ahead.x * std::sin(turn) + ahead.y * std::cos(turn)};
        const Vec2 to = from + dir * far, next = from + dir * std::max(0.7f, far);
        if (open(to) && open(next) && (!also || also(next))) return to;
    }
    return from;
}

Vec2 Nav::street_point(Vec2 centre, float radius, int tries) const {
    Random& chance = luck;
    for (int k = 0; k < tries; ++k) {
        Vec2 at;
        const float turn = chance.uniform(0, 2 * PI), part = chance.uniform();
        if (radius > 0) {
            at = centre + Vec2{std::cos(turn), std::sin(turn)} * (radius * std::sqrt(part));
        } else {
            const auto& edge = chance.pick(_world->edges);
            at = chance.pick(edge.pts) + Vec2{std::cos(turn), std::sin(turn)} * (part * edge.w / 2);
        }
        if (!open(at)) {
            bool found = false;
            for (size_t ring = 0; ring < std::size(RINGS) && !found; ++ring)
                for (int side = 0; side < 8 && !found; ++side) {
                    const Vec2 near = at + Vec2{std::cos(PI / 4 * float(side)), std::sin(PI / 4 * float(side))} * RINGS[ring];
                    if (open(near)) at = near, found = true;
                }
            if (!found) continue;
        }
        if (k < tries / 2 && !(_world->flag(at.x, at.y) & (World::F_ROAD | World::F_PAVED))) continue;
        if (radius <= 0 || length(at - centre) <= 1.15f * radius || k == tries - 1) return at;
    }
    return centre;
}
