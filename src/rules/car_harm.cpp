#include "rules/car_harm.h"

#include "core/constants.h"
#include "core/game.h"
#include "core/sfx.h"
#include "effects/fx.h"
#include "frontend/hud.h"
#include "player/player.h"
#include "rules/death.h"
#include "vehicles/car.h"

#include <algorithm>

void CarHarm::on_crash(Car* car, float impact) {
    if (Player* const player = game.player; player && player->car.get() == car) player->shake = std::max(player->shake, std::clamp(impact / 20, 0.1f, 0.6f));
}

// Whoever stands in a car's way is thrown aside.
void CarHarm::run_over(float dt) {
    Player* const player = game.player;
    player_car_cd = std::max(player_car_cd - dt, 0.0f);
    const bool touches = player && (player->mask & C::L_CAR);              // not the car that he has just jumped out of
    if (!game.player_on_foot() || !touches || !player->fixed_steps || player->swim_t >= 0) return;
    for (Car* const car : alive(game.cars)) {
        const float pace = std::abs(car->spd);
        if (player_car_cd > 0 || pace < 2.5f || car->burnt) continue;
        const Vec3 off = player->position - car->position, ahead = C::fwd(car->heading), right = C::right(car->heading);
        const float aside = dot(off, right);
        if (std::abs(dot(off, ahead)) >= car->hull.y + 0.45f || std::abs(aside) >= 1.15f || std::abs(off.y) >= 1.5f) continue;
        player_car_cd = 0.7f;
        player->damage(1.8f * pace, ahead * car->spd);
        player->velocity += (ahead * car->spd + right * car->lat) * 0.8f + right * (aside < -0.1f ? -1.0f : 1.0f) * (0.25f * pace) + UP * (2.5f + 0.15f * pace);
        player->shake = std::max(player->shake, std::clamp(pace / 25, 0.2f, 0.6f));
        car->spd *= 0.85f;
        if (game.fx) game.fx->impact(player->position + UP, -ahead, true);
        if (Sfx::I) Sfx::I->play("melee_thud", player->position, 3, 0.1f), Sfx::I->play("body_fall", player->position, -4, 0.1f);
    }
}

void CarHarm::on_car_fire(Car*) {}

void CarHarm::on_car_drowned(Car* car) {
    Player* const player = game.player;
    if (!player || player->car.get() != car || game.death.wasted_t > 0) return;
    player->drown_out();
    player->health = 0;
    if (game.hud) game.hud->note("Your ride sank - and so did you.", 3);
    game.death.wasted();
}

void CarHarm::_wrecks() {}
