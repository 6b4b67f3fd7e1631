#include "diagnostics/getaway.h"

#include "city/world.h"
#include "core/game.h"
#include "diagnostics/driver.h"
#include "diagnostics/hands.h"
#include "player/player.h"
#include "rules/crime.h"
#include "rules/mission_route.h"
#include "rules/police.h"
#include "vehicles/car.h"

#include "platform/random.h"

#include <algorithm>

namespace {

constexpr int CROSSINGS = 4;                     // that he thinks ahead
constexpr float SAFE = 150, BEND = 25;           // m from a unit at which he fears it no longer; m of distance that a right angle is worth
constexpr float FLAT_OUT = 34, HARD = 10;        // m/s; m/s² before bends
constexpr float STANDS = 4, BARS = 20;           // m/s, m: a unit before which he turns round
constexpr float WORN_OUT = 70;                   // hit points: it will burn soon
constexpr int RESPRAY = 250;                     // dollars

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

// Of the ways that lead on over the next crossings, the one that stays farthest from every unit. He has to turn for it as
// little as possible, as that costs him speed, and turns round before who bars the street.
Vec2 way_out(const Game& game, Vec2 here, Vec2 ahead) {
    Search search{*game.world, {}};
    bool barred = false;
    for (const Car* unit : alive(game.police.units)) {
        const Vec2 at = xz(unit->position);
        search.units.push_back(at);
        barred |= std::abs(unit->spd) < STANDS && length(at - here) < BARS && dot(::unit(at - here), ahead) > 0.8f;
    }
    const auto way = MissionRoute::straight_on(*game.world, here, barred ? -ahead : ahead, 0);
    const int first = way.empty() ? game.world->nearest_node(here + ahead * 25) : way.front().node;
    return game.world->nodes[size_t(search.best(first, unit(game.world->nodes[size_t(first)] - here), CROSSINGS).next)];
}

}  // namespace

// As a good player does: to the next garage or bribe, and without such help away from everybody. Who is thrown off his
// motorcycle, or whose car won't last, takes another one.
Task Hands::lose_police() {
    const auto before = enough;
    enough = [this, before] { return game.crime.wanted == 0 || (before && before()); };
    while (!_stops()) {
        const Car* const his = game.player->car.get();
        if (!his) co_await board(nullptr);
        else if (his->hp < WORN_OUT) co_await get_out();
        else if (const Vec3 help = _help(); somewhere(help)) co_await _get_help(help);
        else co_await _drive_away();
        co_await next_tick();
    }
    enough = before;
}

Vec3 Hands::_help() const {
    Vec3 best = _nearest(1e9f, [](std::string_view type) { return type == "bribe"; });
    const SpecialPlace* const garage = game.player->cash >= RESPRAY ? game._nearest_special("garage", game.player_world_pos()) : nullptr;
    if (garage && (!somewhere(best) || length(garage->pad - game.player_world_pos()) < length(best - game.player_world_pos()))) best = garage->pad;
    return best;
}

// A bribe may lie where no street leads.
Task Hands::_get_help(Vec3 at) {
    const int wanted = game.crime.wanted;
    const auto before = enough;
    enough = [this, before, wanted] { return game.crime.wanted < wanted || before(); };
    pace = FLAT_OUT, brakes = HARD;
    _at_wheel().pushes = true;
    co_await go(at, 1);
    _at_wheel().pushes = false;
    enough = before;
}

Task Hands::_drive_away() {
    constexpr float CROSSING = 22, LOOKS_EVERY = 1;          // m within which he doesn't change his mind; s
    Driver& driver = _at_wheel();
    driver.fastest = FLAT_OUT, driver.brakes = HARD;
    driver.arrived = driver.pushes = true;
    for (float looks = 0; !_stops(); looks -= 1 / 60.0f) {
        const Car* const car = game.player->car.get();
        if (!car || car->hp < WORN_OUT) break;
        const Vec2 here = xz(car->position);
        const bool turns = length(game.world->nodes[size_t(game.world->nearest_node(here))] - here) < CROSSING;
        if (driver.arrived || (looks <= 0 && (!turns || std::abs(car->spd) < STANDS))) {
            looks = LOOKS_EVERY;
            const Vec2 goal = way_out(game, here, xz(car->fwd()));
            if (driver.arrived) driver.set_out(goal);
            else driver.head_for(goal);
        }
        co_await next_tick();
    }
    driver.stop(), driver.pushes = false;
}

// Which can't be seen from the street.
Vec2 back_yard(const World& world, Random& chance) {
    constexpr float OFF_STREET = 26, ROOM = 2.6f;            // m: the first, so that no officer gets out near him
    const auto hidden = [&](Vec2 at) {
        const MissionRoute::Anchor street = MissionRoute::_anchor(world, at);
        return street && length(street.p - at) > OFF_STREET && !MissionRoute::_visible(world, street.p, at);
    };
    for (;;) {
        const World::Building& house = chance.pick(world.buildings);
        const Vec2 at = Vec2{house.x, house.z} - house.u * (house.w / 2 + chance.uniform(3, 6));
        bool room = true;
        for (const Vec2 off : {Vec2{}, Vec2{ROOM, 0}, Vec2{-ROOM, 0}, Vec2{0, ROOM}, Vec2{0, -ROOM}}) room &= world.is_walkable(at.x + off.x, at.y + off.y);
        if (room && hidden(at)) return at;
    }
}
