// The heavy end of the hunt: a helicopter that lights him up, and the army's tank.
#include "rules/police.h"

#include "city/world.h"
#include "core/game.h"
#include "core/marks.h"
#include "frontend/hud.h"
#include "player/player.h"
#include "rules/crime.h"
#include "rules/traffic.h"
#include "vehicles/car.h"

#include "platform/camera.h"
#include "platform/light.h"

#include <algorithm>

namespace {

// _reinforce calls the helicopter from HEAVY_FROM, which is 4 as well. Were this one higher,
// _police_heli_tick would send a new helicopter off again at once.
constexpr int HELI_FROM = 4;                     // stars
// ORBIT is measured level with the ground, ORBIT_HIGH and HOVERS upwards from it.
constexpr float ORBIT = 16, ORBIT_HIGH = 26, HOVERS = 28;        // m
constexpr float BEAM = 16 * PI / 180;            // rad

}  // namespace

// Takes the first unseen place out of at most twelve random ones. _reinforce has set army_cd
// before it calls, so a failure here also costs the full 25 s.
bool Police::_spawn_army_tank() {
    const Vec3 player = game.player_world_pos();
    for (int tries = 0; tries < 12; ++tries) {
        const World::Lane lane = game.world->random_lane(xz(player), 70, 160);
        if (!lane) return false;
        const Vec2 at = game.world->lane(lane.edge, lane.dir)[size_t(lane.at)];
        if (!_unseen({at.x, player.y, at.y})) continue;
        Car* const tank = _call_up({at.x, 0, at.y}, std::atan2(player.x - at.x, player.z - at.y), {0.29f, 0.35f, 0.2f}, "tank");
        // _call_up has put the tank into units by now, so one without a model must leave the game
        // again and can't just be ignored.
        if (!tank->model) return game.traffic._remove_car(tank), false;
        tank->make_army();
        if (game.hud) game.hud->note("The ARMY is coming!", 3);
        return true;
    }
    return false;
}

// On the side that he looks away from.
bool Police::_ensure_police_heli() {
    // One at a time. _give_up clears _pheli, so a helicopter that is merely flying off doesn't
    // stand in the way of the next.
    if (const Car* const there = _pheli.get(); there && there->mode == "police" && there->kind == "heli") return false;
    const Vec3 player = game.player_world_pos();
    // The camera looks along its -z, so +z points behind it. Without a camera all four products
    // below are 0 and the first offset stays.
    const Vec3 back = Camera::current() ? Camera::current()->world_place().basis.z : Vec3{};
    Vec3 off{-22, 0, 16};
    // The same offset in quarter turns, 27 m from him each. The list is made before off changes,
    // so a swap doesn't disturb the rest. With back = {0, 0, 1} the first scores 16, and the turn
    // that scores 22 wins.
    for (const Vec3 other : {left_of(off), -off, right_of(off)})
        if (dot(other, back) > dot(off, back)) off = other;
    const Vec3 at = player + off;
    if (!_unseen({at.x, game.world->ground_base(at.x, at.z) + HOVERS, at.z})) return false;
    Car* const heli = _call_up(at, 0, {0.1f, 0.12f, 0.16f}, "heli");
    if (!heli->model) return game.traffic._remove_car(heli), false;
    // _call_up leaves it "parked", and _police_update strikes from units whatever isn't in mode
    // "police".
    heli->mode = "police";
    // With no crew, _look_after never tries to let officers out of it in the air.
    heli->chase = {.crew = 0};
    heli->mark(marks::PHELI);
    heli->position = {at.x, game.world->ground_base(at.x, at.z) + HOVERS, at.z};
    Light* const beam = heli->add<Light>("Spot");
    beam->kind = Light::SPOT;
    beam->position = {0, -1.2f, 0};
    beam->color = {1, 0.96f, 0.82f};
    beam->energy = 8, beam->range = 55, beam->angle = BEAM, beam->falloff = 0;         // as bright on the street as up there
    _pheli = heli;
    if (game.hud) game.hud->note("Helicopter in pursuit!", 3);
    return true;
}

// It turns away from him, and is gone within seconds.
void Police::_fly_off(Car& heli, float dt) {
    // Full speed from a standstill takes about 4 s, 55 / 14.
    constexpr float LEAVES_AT = 55, GATHERS = 14;            // m/s, m/s²
    const Vec3 away = unit(Vec3{29, 14, 50});
    heli.rotor = 1;
    heli.spd = approach(heli.spd, LEAVES_AT, GATHERS * dt);
    heli.heading = heli.rotation.y = turned(heli.heading, heading_of(xz(away)), std::min(1.5f * dt, 1.0f));
    heli.position += away * (heli.spd * dt);
}

void Police::_police_heli_tick(float dt) {
    Car* const heli = _pheli.get();
    if (!heli || heli->mode != "police") {
        if (heli) heli->unmark(marks::PHELI);         // somebody else flies it now, or nobody
        _pheli = {};
        return;
    }
    if (game.crime.wanted < HELI_FROM) {
        _fly_off(*heli, dt);
        if (game.crime.wanted <= 1) _give_up(*heli);
        return;
    }
    // The lerp below moves it, so speed left over from flying off has to go.
    heli->rotor = 1, heli->spd = 0;
    // One round takes 2 PI / 0.35, about 18 s. On it the helicopter stays some 30 m from him, more
    // than the 20 m of _look_after, so chase.np runs on until it is given up.
    const Vec3 player = game.player_world_pos(), round{ORBIT * std::sin(0.35f * game.t), 0, ORBIT * std::cos(0.35f * game.t)};
    const Vec3 goal{player.x + round.x, game.world->ground_base(player.x, player.z) + ORBIT_HIGH, player.z + round.z};
    heli->position = lerp(heli->position, goal, std::min(0.85f * dt, 1.0f));
    // Straight above him there is no direction to turn to, and the old heading stays.
    if (const Vec3 to = level(player - heli->position); length(to) > 0.3f) {
        heli->heading = heading_of(to);
        heli->rotation.y = heli->heading;
    }
    // The beam may point straight down, where UP would be no use as its upper side; hence the z
    // axis.
    if (Light* const beam = heli->child<Light>("Spot")) beam->look_at(player + UP * 0.4f, {0, 0, 1});
}
