// How police cars chase: straight at the player while they see him, along the streets when they don't. They brake for what
// they can't pass, bar his way when he comes towards them, ram the rear corner of his car, stop short of him on foot, and
// back out when they are stuck.
#include "city/world.h"
#include "core/constants.h"
#include "core/game.h"
#include "player/player.h"
#include "rules/crime.h"
#include "rules/mission_route.h"
#include "rules/police.h"
#include "vehicles/car.h"
#include "vehicles/car_damage.h"
#include "vehicles/car_handling.h"

#include "platform/scene.h"

#include <algorithm>

namespace {

constexpr float SEES = 38, SEES_COMING = 100;    // m; the last: who drives towards it
constexpr float FAST = 25, BARS = 7;             // m/s; the last: in the way of who comes towards it
constexpr float RAMS = 24, HARDER = 5;           // m/s at least, from behind, and m/s more than he drives
constexpr float FROM_AHEAD = 27, NUDGES = 8;     // m/s at most, and m/s more than he drives, who isn't behind him
constexpr float LOCK = 0.62f;                    // rad
constexpr float WHEELBASE = 2.9f;                // m
constexpr float STOPS_SHORT = 5.5f, BRAKES = 13;  // m before him on foot; m/s²
constexpr float RUNS = 2.3f, PASSES = 7, ASIDE = 3.4f, IN_FRONT = 14;     // m/s, m/s more than he runs, m beside him, m before him
constexpr float CRAWLS_ON = 1.2f;                // m/s: slower, it is stuck
constexpr float HOLDS = 6.3f;                    // m from who stands at the wheel: near enough, and he has room to drive off
constexpr float TURNS_ROUND = 0.6f;              // rad
constexpr float LOOKS_EVERY = 0.12f;             // s
constexpr float CRAWLS = 5;                      // m/s, with something right before it
constexpr float KEEPS_WAY = 1.5f, GOES_ROUND = 7;            // s; the last: by the crossing, since the straight way is barred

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
    const Vec2 here = xz(position), him = xz(target);
    const float far = length(him - here);
    const bool sees = far < SEES && game->nav_los(here, him), direct = sees && chase.way_t <= KEEPS_WAY;
    Vec2 goal = him;
    if (direct) {
        chase.way_t = 0;
    } else {
        chase.way_t -= dt;
        if (chase.way_t <= 0) chase.way_t = KEEPS_WAY, chase.way.line = _way_to(here, _will_be(him, far));
        goal = chase.way.place(chase.way.spot(here).far + 7 + 0.15f * std::abs(spd), 0);
    }

    const bool flat = _dmg && _dmg->flat_count() > 0;
    const Car* const his = game->player->car.get();
    float wanted = flat ? FAST * _dmg->top_k * 0.7f : FAST;
    const float nudges = his ? std::min(std::abs(his->spd) + NUDGES, FROM_AHEAD) : 0;
    bool pit = false, bars = false;
    if (his && far > 2.4f) {
        const Vec2 f{std::sin(his->heading), std::cos(his->heading)}, r = right_of(f);
        const float behind = -dot(here - him, f), beside = dot(here - him, r);
        bars = his->spd > 8 && far < SEES_COMING && behind < -(direct ? 0.5f : 0.9f) * far && (direct || game->nav_los(here, him));
        pit = direct && !bars && far < 20 && (behind > 0.6f || far < 10);
        if (pit) {
            goal = him - f * 2 + r * (beside >= 0 ? 1.85f : -1.85f);
            wanted = behind > 0.6f ? std::max(his->spd + HARDER, RAMS) : nudges;
            if (std::abs(his->spd) < 1 && far < HOLDS + spd * spd / (2 * BRAKES)) wanted = 0;
        }
    }
    if (!pit && sees && game->player_on_foot()) {
        wanted = std::min({wanted, std::max((far - STOPS_SHORT) * 2, 0.0f), std::sqrt(2 * BRAKES * std::max(far - STOPS_SHORT, 0.0f))});
        if (const Vec2 runs = xz(game->player->velocity); direct && length(runs) > RUNS) wanted = _cut_off(him, runs, wanted, goal);
    } else if (bars) {
        wanted = BARS;
    } else if (!pit && direct && far < 16) {
        wanted = nudges;
    }
    const float straight = heading_of(goal - here);
    chase.look_t -= dt;
    if (pit) chase.round = 0, chase.room = 1e9f;
    else if (chase.look_t <= 0) chase.look_t = LOOKS_EVERY, _find_way_round(straight);
    const float off = angle_between(heading, straight + chase.round);
    if (!pit) wanted = std::min(wanted * std::clamp(1 - std::abs(off) / 2.4f, 0.3f, 1.0f), std::max(std::sqrt(2 * BRAKES * std::max(chase.room - 1, 0.0f)), CRAWLS));

    const float stops_in = hull.y + 2 + 0.2f * std::abs(spd) + spd * spd / (2 * BRAKES);
    if (const Vec3 ahead = position + fwd() * stops_in; spd > -1 && world->is_water(ahead.x, ahead.z)) {            // he is in the sea, or beyond it
        wanted = 0;
        if (std::abs(spd) < 1 && std::abs(off) > TURNS_ROUND) chase.rev = 1.3f;
    }

    if (chase.rev > 0) {
        chase.rev -= dt;
        spd = approach(spd, -7, 20 * dt);
        steer = off > 0 ? -0.6f : 0.6f;
    } else {
        steer = bars && direct ? 0 : std::clamp(1.5f * off, -LOCK, LOCK);        // it holds its line: there is a way past
        if (flat) steer = std::clamp(steer + _dmg->pull + 0.08f * std::sin(0.006f * float(scene::clock_us() / 1000 % 1'000'000)), -LOCK, LOCK);
        spd = approach(spd, wanted, (wanted < spd ? 16.0f : 9.0f) * dt);
        chase.stuck = std::min(std::abs(spd), length(here - chase.was) / dt) < CRAWLS_ON && wanted > 4 ? chase.stuck + dt : 0;
        if (chase.stuck > 1.1f) {
            chase.rev = 1.3f, chase.stuck = 0;
            const Vec2 corner = world->nodes[size_t(world->nearest_node(here))];
            if (direct && game->police.at_bay() && far > 12 && length(corner - here) < 30) chase.way.line = {here, corner}, chase.way_t = GOES_ROUND;
        }
    }
    chase.was = here;
    heading += spd / WHEELBASE * std::tan(steer) * dt;
    _npc_contact_motion(dt);
    _integrate(dt);
}

// Beside whoever runs from it, past him, and to a stop in front of him: behind him it would only roll along.
float Car::_cut_off(Vec2 him, Vec2 runs, float behind_him, Vec2& goal) const {
    const Vec2 f = unit(runs), r = right_of(f), off = xz(position) - him;
    const float ahead = dot(off, f), beside = dot(off, r);
    const bool comes = dot(xz(fwd()), f) < 0.5f;           // he has turned round, and runs towards it
    if (ahead > IN_FRONT || (ahead > 0 && comes) || (ahead > 3 && spd < length(runs))) return 0;         // once it brakes there, it stands before he is past
    goal = him + f * (ahead + 9) + r * (beside >= 0 ? ASIDE : -ASIDE);
    const Vec2 closes = xz(fwd()) * spd - runs;   // he may cross its way
    const float soon = std::clamp(-dot(off, closes) / std::max(dot(closes, closes), 1.0f), 0.0f, 1.5f);
    return std::min(std::abs(beside), length(off + closes * soon)) > hull.x + 1 ? length(runs) + PASSES : behind_him;
}

// Past traffic, poles and corners: the least turn that leaves it room to drive.
void Car::_find_way_round(float wanted) {
    const float reach = 7 + std::max(0.7f * std::abs(spd), spd * spd / (2 * BRAKES));
    const Solid nose = Solid::sphere(hull.x * 0.9f);
    const Car* const his = game->player->car.get();
    chase.round = 0, chase.room = 0;
    for (const float turn : {0.0f, 0.22f, -0.22f, 0.45f, -0.45f, 0.75f, -0.75f}) {
        const Vec3 dir = C::fwd(wanted + turn);
        const Hit hit = physics::sweep(nose, {{}, position + UP * (hull.x + 0.3f)}, dir * reach, C::L_WORLD | C::L_CAR, {this, his, game->player});
        const float room = hit ? hit.share * reach : reach;
        const bool free = room > reach - 0.5f;
        if (free || room > chase.room + 1.5f) chase.round = turn, chase.room = free ? 1e9f : room;
        if (free) return;
    }
    chase.room = std::max(chase.room - hull.y, 0.0f);
}

// From afar they drive to where he is going.
Vec2 Car::_will_be(Vec2 him, float far) const {
    const Car* const his = game->player->car.get();
    if (!his || far < 2 * SEES || his->spd < 8) return him;
    return him + xz(his->fwd()) * (his->spd * std::min(far / (FAST + his->spd), 3.0f));
}

// Along the streets.
std::vector<Vec2> Car::_way_to(Vec2 here, Vec2 him) const {
    std::vector<Vec2> line = MissionRoute::build(*world, here, him);
    if (line.size() < 2) return {here, him};
    if (line.size() > 2 && length(line[1] - here) < 9) line.erase(line.begin());         // it is on the street
    return line;
}
