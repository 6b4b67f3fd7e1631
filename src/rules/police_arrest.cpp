// Caught: who is held long enough is taken to the station.
#include "rules/police.h"

#include "activities/missions.h"
#include "city/world.h"
#include "core/game.h"
#include "frontend/hud.h"
#include "pedestrians/cop.h"
#include "player/player.h"
#include "rules/crime.h"
#include "rules/death.h"
#include "vehicles/car.h"

#include "platform/print.h"

#include <algorithm>

namespace {

constexpr float HELD_ON_FOOT = 1.6f, HELD_AT_WHEEL = 3;      // s
constexpr float ARM = 2, TO_DOOR = 3.2f;         // m

bool holds(const Cop& officer, Vec3 him, float reach) { return !officer.dead && !officer.brawling() && length(officer.position - him) < reach; }

}  // namespace

void Police::_arrest(float dt) {
    const Vec3 him = game.player_world_pos();
    const int wanted = game.crime.wanted;
    const Car* const his = game.player->car.get();
    int around = 0;
    bool held = false;
    for (const Car* unit : alive(units)) {
        const float far = length(unit->position - him);
        around += far < 7;
        for (const Cop* officer : alive(unit->chase.cops)) held |= holds(*officer, him, his ? TO_DOOR : ARM);
        held |= wanted == 1 && unit->chase.out_n == 0 && far < 6.5f && std::abs(unit->spd) < 3 && unit->occ.empty();
    }
    if (his) held = (around >= 2 || (held && (wanted == 1 || storm_his_car()))) && std::abs(his->spd) < 1;
    const bool listens = game.hud && game.hud->film;         // nobody is taken in the middle of a conversation
    if (wanted < 1 || game.death.wasted_t > 0 || listens) held = false;
    busted_t = std::max(busted_t + (held ? dt : -dt), 0.0f);
    if (busted_t > (his ? HELD_AT_WHEEL : HELD_ON_FOOT)) _busted();
}

void Police::_busted() {
    Player& player = *game.player;
    if (Missions::I) Missions::I->caught();
    if (game.hud) game.hud->banner("CUFFED!", 4), game.hud->cut();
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
