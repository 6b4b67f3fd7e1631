// Caught: who is held long enough is taken to the station.
#include "rules/police.h"

#include "activities/collectibles.h"
#include "activities/missions.h"
#include "characters/humanoid.h"
#include "city/world.h"
#include "core/game.h"
#include "frontend/hud.h"
#include "pedestrians/cop.h"
#include "player/combat.h"
#include "player/player.h"
#include "pose/pose_mod.h"
#include "rules/crime.h"
#include "rules/death.h"
#include "vehicles/car.h"

#include "platform/print.h"

#include <algorithm>

namespace {

// Compared with busted_t, which counts up while he is held and down while he isn't.
constexpr float HELD_ON_FOOT = 1.6f, HELD_AT_WHEEL = 3;      // s
// TO_DOOR is longer than ARM because it runs from his seat to an officer who stands outside the
// car.
constexpr float ARM = 2, TO_DOOR = 3.2f;         // m
constexpr float SENT_FROM = 60, GETS_THERE = 8;  // m, s

}  // namespace

// An officer whose car is gone still counts as hunting. One who has a car follows what hunts says
// of it, and that is false without a star.
bool Police::_holds(const Cop& officer, Vec3 him, float reach) const {
    const bool after_him = !officer.car || hunts(*officer.car.get());            // who has given up walks past him
    return after_him && !officer.dead && !officer.brawling() && length(officer.position - him) < reach;
}

// The nearest, or the next one if he finds no way.
void Police::_send_to_his_door(float dt) {
    const Cop* const sent = _at_his_door.get();
    // Going on means that he isn't on foot, which the next line needs to ask his car for the door.
    if (!_storm_his_car()) return void(_at_his_door = {});
    const Vec3 door = game.player->car.get()->exit_point();
    // The clock runs only while the officer is on his way: within ARM of the door the first test
    // is true and _sent_t isn't touched. On the way he has 8 s in all.
    if (sent && (_holds(*sent, door, ARM) || (_holds(*sent, door, SENT_FROM) && (_sent_t += dt) < GETS_THERE))) return;
    // The one who failed is passed over in this search. If there is nobody else the post stays
    // empty for a frame, and then he may be sent again, since sent is null.
    _at_his_door = {}, _sent_t = 0;
    float nearest = SENT_FROM;
    for (Ped* one : alive(game.peds)) {
        Cop* const officer = one->sort == Ped::COP && one != sent ? static_cast<Cop*>(one) : nullptr;
        // The distance found becomes the reach for the next officer, so only somebody nearer can
        // replace him.
        if (officer && _holds(*officer, door, nearest)) nearest = length(officer->position - door), _at_his_door = officer;
    }
}

bool Police::lets_him_listen() const { return game.hud && game.hud->film; }

// Gathers who holds him into one flag, turns that into time in busted_t, and ends in _busted. It
// has to stay the last step of _police_update, because _busted empties units.
void Police::_arrest(float dt) {
    const Vec3 him = game.player_world_pos();
    const int wanted = game.crime.wanted;
    const bool at_door = game.player->at_door();             // he walks round a car, and whoever is beside him takes him there
    const Car* const to_steal = game.player->car.get();
    // While he is still walking to a car the rules for somebody on foot apply: ARM as reach and
    // 1.6 s, though player->car is set already.
    const Car* const his = at_door ? nullptr : to_steal;
    int around = 0;
    bool held = false;
    for (const Car* unit : alive(units)) {
        const float far = length(unit->position - him);
        around += far < 7;
        // At exactly one star a slow unit close by is enough without an officer, provided that he
        // has no car.
        held |= !to_steal && wanted == 1 && unit->chase.out_n == 0 && far < 6.5f && std::abs(unit->spd) < 3 && unit->occ.empty();
    }
    for (const Ped* one : alive(game.peds))
        if (one->sort == Ped::COP) held |= _holds(static_cast<const Cop&>(*one), him, his ? TO_DOOR : ARM);
    // At the wheel it takes two units within 7 m, or an officer at the door; with more than one
    // star the latter counts only after STORM. In either case the car must be nearly at rest.
    if (his) held = (around >= 2 || (held && (wanted == 1 || _storm_his_car()))) && std::abs(his->spd) < 1;
    const bool on_his_seat = !at_door && game.player->enter_t + game.player->exit_t > 0;         // he sits down or gets up, and may still get away
    if (wanted < 1 || game.death.wasted_t > 0 || lets_him_listen() || on_his_seat) held = false;
    // Getting loose doesn't wipe out the time: 1.2 s held and 0.5 s free leave 0.7 s.
    busted_t = std::max(busted_t + (held ? dt : -dt), 0.0f);
    _raise_hands(held && !to_steal, dt);
    // In the air or in a vault the arrest waits, while busted_t is kept and strikes once he has
    // landed.
    const bool stands = his || game.player->swim_t >= 0 || (game.player->flies_for() <= 0 && game.player->vault_t < 0);
    if (busted_t > (his ? HELD_AT_WHEEL : HELD_ON_FOOT) && stands) _busted();
}

// Whoever stands still before those who hold him raises his hands; he may still run.
void Police::_raise_hands(bool held, float dt) {
    constexpr float GIVES_IN = 0.3f;             // s
    Player& player = *game.player;
    PoseMod& pose = *player.hum->pose;
    const bool gives_in = held && busted_t > GIVES_IN && length(player.velocity) < 0.5f && !player.aiming && player.gun_shake < 0.1f && !player.combat->fights();
    if (gives_in && pose.act != "hands_up") pose.act = "hands_up", player.hum->set_weapon("none");
    if (pose.act != "hands_up") return;
    // Fades in or out within a quarter of a second. The act is cleared and his weapon given back
    // only at 0, so _arrest must call this on frames without a hold, too.
    pose.act_w = approach(pose.act_w, gives_in, 4 * dt);
    if (pose.act_w <= 0) pose.act.clear(), player.hum->set_weapon(player.weapon());
}

void Police::_busted() {
    Player& player = *game.player;
    busted_t = 0;
    // Before crime.forget, or a mission that asks him to lose the police would find them gone and
    // count as done.
    if (Missions::I) Missions::I->caught();
    if (Collectibles::I) Collectibles::I->caught();
    if (game.hud) game.hud->banner("CUFFED!", 4), game.hud->cut();
    // Whole dollars, rounded down: of 1234 he pays 246, of 4 nothing.
    const int fine = player.cash / 5;
    player.cash -= fine;
    player.ammo["pistol"] = {17, 0};
    for (const char* gun : {"smg", "shotgun", "rifle"}) player.ammo[gun] = {};
    player.select_weapon(0);                     // none of them is left in his hands
    if (Car* const car = player.car.get()) car->spd = 0;
    player.exit_car(true);
    // With no station he stays where he is, but the fine and the loss of his guns hold.
    if (const SpecialPlace* const station = game._nearest_special("police", player.position)) game.death.put_outside(*station);
    player.velocity = {};
    game.crime.forget();
    dismiss();
    if (game.hud) game.hud->note(format("Police station: fine -$%d, weapons confiscated", fine), 5);
}
