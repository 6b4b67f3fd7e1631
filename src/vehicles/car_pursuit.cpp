// How police cars chase: straight at the player while they see him, along the streets when they don't. They ram the rear
// corner of his car, stop short of him on foot, and back out when they are stuck.
#include "city/world.h"
#include "core/constants.h"
#include "core/game.h"
#include "player/player.h"
#include "rules/crime.h"
#include "vehicles/car.h"
#include "vehicles/car_damage.h"

#include "platform/scene.h"

#include <algorithm>

namespace {

constexpr float SEES = 38;                       // m
constexpr float FAST = 25, RAMS = 27;            // m/s
constexpr float LOCK = 0.62f;                    // rad
constexpr float WHEELBASE = 2.9f;                // m
constexpr float STOPS_SHORT = 5.5f, BRAKES = 13;  // m before him on foot; m/s²
constexpr float LOOKS_EVERY = 0.12f;             // s

float heading_to(Vec2 way) { return std::atan2(way.x, way.y); }

}  // namespace

void Car::_police_step(float dt) {
    if (kind == "heli") return;                  // the police's rules fly it
    const bool waits = chase.out_n > 0 || !game || game->crime.wanted == 0;
    if (waits) {
        spd = approach(spd, 0, 18 * dt);
        steer = 0;
        _npc_contact_motion(dt);
        if (std::abs(spd) > 0.05f || std::abs(lat) > 0.05f) _integrate(dt);
        return;
    }
    const Vec3 target = game->player_world_pos();
    const Vec2 here{position.x, position.z}, him{target.x, target.z};
    const float far = length(him - here);
    const bool direct = far < SEES && game->nav_los(here, him);
    Vec2 goal = him;
    if (direct) {
        chase.goal_t = 0;
    } else {
        chase.goal_t -= dt;
        if (chase.goal_t <= 0 || length(chase.goal - here) < 9) chase.goal_t = 1.5f, chase.goal = _nav_next(here, him);
        goal = chase.goal;
    }

    const bool flat = _dmg && _dmg->flat_count() > 0;
    float wanted = flat ? FAST * _dmg->top_k * 0.7f : FAST;
    bool pit = false;
    if (const Car* const his = game->player->car.get(); his && direct && far > 2.4f && far < 20) {
        const Vec2 f{std::sin(his->heading), std::cos(his->heading)}, r{-f.y, f.x};
        const float behind = -dot(here - him, f), beside = dot(here - him, r);
        pit = behind > 0.6f || far < 10;
        if (pit) {
            goal = him - f * 2 + r * (beside >= 0 ? 1.85f : -1.85f);
            wanted = std::max(his->spd + 5, 24.0f);
        }
    }
    if (!pit && direct && game->player_on_foot()) wanted = std::min({wanted, std::max((far - STOPS_SHORT) * 2, 0.0f), std::sqrt(2 * BRAKES * std::max(far - STOPS_SHORT, 0.0f))});
    else if (!pit && direct && far < 16) wanted = RAMS;
    const float straight = heading_to(goal - here);
    chase.look_t -= dt;
    if (pit) chase.round = 0;
    else if (chase.look_t <= 0) chase.look_t = LOOKS_EVERY, chase.round = _way_round(straight);
    const float off = angle_between(heading, straight + chase.round);
    if (!pit) wanted *= std::clamp(1 - std::abs(off) / 2.4f, 0.3f, 1.0f);

    if (chase.rev > 0) {
        chase.rev -= dt;
        spd = approach(spd, -7, 20 * dt);
        steer = off > 0 ? -0.6f : 0.6f;
    } else {
        steer = std::clamp(1.5f * off, -LOCK, LOCK);
        if (flat) steer = std::clamp(steer + _dmg->pull + 0.08f * std::sin(0.006f * float(scene::clock_us() / 1000 % 1'000'000)), -LOCK, LOCK);
        spd = approach(spd, wanted, (wanted < spd ? 16.0f : 9.0f) * dt);
        chase.stuck = std::abs(spd) < 1.2f && wanted > 4 ? chase.stuck + dt : 0;
        if (chase.stuck > 1.1f) chase.rev = 1.3f, chase.stuck = 0;
    }
    heading += spd / WHEELBASE * std::tan(steer) * dt;
    _npc_contact_motion(dt);
    _integrate(dt);
}

// Past traffic, poles and corners: the least turn that leaves it room to drive.
float Car::_way_round(float wanted) const {
    const float reach = 7 + 0.7f * std::abs(spd);
    const Solid nose = Solid::sphere(hull.x * 0.9f);
    const Car* const his = game->player->car.get();
    float best = 0, most = 0;
    for (const float turn : {0.0f, 0.22f, -0.22f, 0.45f, -0.45f, 0.75f, -0.75f}) {
        const Vec3 dir = C::fwd(wanted + turn);
        const Hit hit = physics::sweep(nose, {{}, position + UP * (hull.x + 0.3f)}, dir * reach, C::L_WORLD | C::L_CAR, {this, his, game->player});
        const float room = hit ? hit.share * reach : reach;
        if (room > reach - 0.5f) return turn;
        if (room > most + 1.5f) most = room, best = turn;
    }
    return best;
}

// The next point at least 10 m on along the streets to him.
Vec2 Car::_nav_next(Vec2 here, Vec2 him) const {
    const int a = world->nearest_node(here), b = world->nearest_node(him);
    const std::vector<int> way = a == b ? std::vector<int>{} : world->graph_path(a, b);
    if (way.size() < 2) return him;
    const int edge = world->edge_between(way[0], way[1]);
    if (edge < 0) return world->nodes[size_t(way[1])];
    std::vector<Vec2> points = world->edges[size_t(edge)].pts;
    if (world->edges[size_t(edge)].a != way[0]) std::reverse(points.begin(), points.end());
    auto next = std::min_element(points.begin(), points.end(), [&](Vec2 p, Vec2 q) { return length(p - here) < length(q - here); });
    while (next != points.end() && length(*next - here) <= 10) ++next;
    return next == points.end() ? points.back() : *next;
}
