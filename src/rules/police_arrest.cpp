// Caught: who is held long enough is taken to the station.
#include "rules/police.h"

#include "activities/missions.h"
#include "characters/humanoid.h"
#include "city/world.h"
#include "core/game.h"
#include "frontend/hud.h"
#include "pedestrians/cop.h"
#include "player/player.h"
#include "pose/pose_mod.h"
#include "rules/crime.h"
#include "rules/death.h"
#include "vehicles/car.h"

#include "platform/print.h"

#include <algorithm>

namespace {

constexpr float HELD_ON_FOOT = 1.6f, HELD_AT_WHEEL = 3;      // s
constexpr float ARM = 2, TO_DOOR = 3.2f;         // m
constexpr float SEES = 20;                       // m
constexpr float SHOWN = 1.5f;                    // s between the handcuffs and the station

}  // namespace

bool Police::_holds(const Cop& officer, Vec3 him, float reach) const {
    const bool after_him = !officer.car || hunts(*officer.car.get());            // who has given up walks past him
    return after_him && !officer.dead && !officer.brawling() && length(officer.position - him) < reach;
}

void Police::_arrest(float dt) {
    if (has_him()) return _show_arrest(dt);
    const Vec3 him = game.player_world_pos();
    const int wanted = game.crime.wanted;
    const Car* const his = game.player->car.get();
    int around = 0;
    bool held = false;
    for (const Car* unit : alive(units)) {
        const float far = length(unit->position - him);
        around += far < 7;
        held |= wanted == 1 && unit->chase.out_n == 0 && far < 6.5f && std::abs(unit->spd) < 3 && unit->occ.empty();
    }
    for (const Ped* one : alive(game.peds))
        if (one->sort == Ped::COP) held |= _holds(static_cast<const Cop&>(*one), him, his ? TO_DOOR : ARM);
    if (his) held = (around >= 2 || (held && (wanted == 1 || storm_his_car()))) && std::abs(his->spd) < 1;
    const bool listens = game.hud && game.hud->film;         // nobody is taken in the middle of a conversation
    if (wanted < 1 || game.death.wasted_t > 0 || listens) held = false;
    busted_t = std::max(busted_t + (held ? dt : -dt), 0.0f);
    const bool stands = his || game.player->swim_t >= 0 || (game.player->flies_for() <= 0 && game.player->vault_t < 0);
    if (busted_t > (his ? HELD_AT_WHEEL : HELD_ON_FOOT) && stands) _busted();
}

void Police::_busted() {
    Player& player = *game.player;
    busted_t = 0, _caught_t = SHOWN;
    if (Missions::I) Missions::I->caught();
    if (game.hud) game.hud->banner("CUFFED!", 4);
    player.fixed_steps = player.hears = false;
    player.velocity = {};
    if (player.car) return;
    player.hum->set_weapon("none");
    player.hum->speed = 0;
    player.start_death_cam();
}

// He raises his hands before the officer who has caught him.
void Police::_show_arrest(float dt) {
    Player& player = *game.player;
    const bool dies = game.death.wasted_t > 0, over = (_caught_t -= dt) <= 0;
    if (dies || over) _let_go();
    if (dies) return;
    if (over) return _to_station();
    if (Car* const car = player.car.get()) return void(car->spd = 0);
    Vec3 officer{1e9f, 0, 0};                    // from him to the nearest
    for (const Ped* one : alive(game.peds))
        if (const Vec3 off = one->position - player.position; one->sort == Ped::COP && !one->dead && length(off) < length(officer)) officer = off;
    if (length(officer) < SEES) player.rotation.y = player.heading = turned(player.heading, heading_of(officer), std::min(8 * dt, 1.0f));
    player.hum->pose->act = "hands_up";
    player.hum->pose->act_w = approach(player.hum->pose->act_w, 1, 6 * dt);
}

void Police::_let_go() {
    Player& player = *game.player;
    _caught_t = 0;
    player.hears = true;
    player.hum->pose->act.clear(), player.hum->pose->act_w = 0;
    if (game.death.wasted_t > 0) return;         // the dead stay where they are
    player.fixed_steps = true;
    player.stop_death_cam();
    if (!player.car) player.hum->set_weapon(player.weapon());
}

void Police::_to_station() {
    Player& player = *game.player;
    if (game.hud) game.hud->cut();
    const int fine = player.cash / 5;
    player.cash -= fine;
    player.ammo["pistol"] = {17, 0};
    for (const char* gun : {"smg", "shotgun", "rifle"}) player.ammo[gun] = {};
    if (Car* const car = player.car.get()) car->spd = 0;
    player.exit_car(true);
    if (const SpecialPlace* const station = game._nearest_special("police", player.position)) game.death.put_outside(*station);
    player.velocity = {};
    game.crime.forget();
    dismiss();
    if (game.hud) game.hud->note(format("Police station: fine -$%d, weapons confiscated", fine), 5);
}
