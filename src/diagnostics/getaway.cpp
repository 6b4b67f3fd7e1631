#include "diagnostics/getaway.h"

#include "city/world.h"
#include "core/game.h"
#include "rules/mission_route.h"
#include "rules/police.h"
#include "vehicles/car.h"

#include "platform/random.h"

#include <algorithm>

namespace {

constexpr int CROSSINGS = 4;                     // that he thinks ahead
constexpr float SAFE = 150, BEND = 25;           // m from a unit at which he fears it no longer; m of distance that a right angle is worth

struct Search {
    const World& world;
    std::vector<Vec2> units;

    float room(Vec2 at) const {
        float least = SAFE;
        for (const Vec2 unit : units) least = std::min(least, length(unit - at));
        return least;
    }
    struct Way { float worth; int next; };
    Way best(int node, Vec2 came, int left) const {
        const Vec2 at = world.nodes[size_t(node)];
        Way found{left == CROSSINGS ? -1e9f : 0, node};
        if (left == 0) return found;
        for (const int edge : world.adj[size_t(node)]) {
            const Layout::Edge& street = world.edges[size_t(edge)];
            const int next = street.a == node ? street.b : street.a;
            const Vec2 to = world.nodes[size_t(next)], way = unit(to - at);
            if (dot(way, came) < -0.5f || length(to - at) < 1) continue;         // he doesn't turn round
            const float worth = best(next, way, left - 1).worth + room(lerp(at, to, 0.5f)) + room(to) - BEND * (1 - dot(way, came));
            if (worth > found.worth || found.next == node) found = {worth, next};
        }
        return found;
    }
};

// The crossing that he drives towards.
int before_him(const World& world, Vec2 here, Vec2 ahead) {
    const MissionRoute::Anchor street = MissionRoute::_anchor(world, here);
    if (!street) return world.nearest_node(here + ahead * 25);
    const Layout::Edge& edge = world.edges[size_t(street.edge)];
    const Vec2 to_b = MissionRoute::_point_at(edge.pts, std::min(street.d + 5, edge.len)) - MissionRoute::_point_at(edge.pts, std::max(street.d - 5, 0.0f));
    return dot(to_b, ahead) > 0 ? edge.b : edge.a;
}

}  // namespace

Vec2 way_out(const Game& game, Vec2 here, Vec2 ahead) {
    Search search{*game.world, {}};
    for (const Car* unit : alive(game.police.units)) search.units.push_back(xz(unit->position));
    const int first = before_him(*game.world, here, ahead);
    return game.world->nodes[size_t(search.best(first, unit(game.world->nodes[size_t(first)] - here), CROSSINGS).next)];
}

Vec2 back_yard(const World& world, Random& chance) {
    constexpr float OFF_STREET = 9, ROOM = 2.6f;             // m
    for (;;) {
        const World::Building& house = chance.pick(world.buildings);
        const Vec2 at = Vec2{house.x, house.z} - house.u * (house.w / 2 + chance.uniform(3, 6));
        bool room = world.road_edge_dist(at.x, at.y) > OFF_STREET;
        for (const Vec2 off : {Vec2{}, Vec2{ROOM, 0}, Vec2{-ROOM, 0}, Vec2{0, ROOM}, Vec2{0, -ROOM}}) room &= world.is_walkable(at.x + off.x, at.y + off.y);
        if (room) return at;
    }
}
