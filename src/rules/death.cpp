#include "characters/humanoid.h"
#include "city/world.h"
#include "core/constants.h"
#include "core/game.h"
#include "core/sfx.h"
#include "effects/fx.h"
#include "frontend/hud.h"
#include "player/player.h"
#include "vehicles/car.h"

#include "platform/random.h"

#include <algorithm>
#include <limits>

// The player's death, the wait, and the hospital.

namespace {

constexpr float WAIT = 4;                        // s before he wakes up
constexpr int TREATMENT = 500;                   // dollars
constexpr float HEALS = 0.8f;                    // hit points a second
const char* const FALLS[] = {"death_rifle_front", "death_shot_back", "death_fall_forward"};

}  // namespace

void Game::wasted() {
    if (mode != "free" || wasted_t > 0 || !player) return;
    wasted_t = WAIT;
    if (hud) hud->banner("FLATLINED", WAIT);
    if (player->car.get()) return;               // he stays in his seat
    player->hum->set_weapon("none");
    player->hum->die(FALLS[luck.whole(0, int(std::size(FALLS)) - 1)]);
    player->fixed_steps = false;
    player->velocity = {};
    player->start_death_cam();
}

// Whoever stands in a car's way is thrown aside.
void Game::_run_over(float dt) {
    player_car_cd = std::max(player_car_cd - dt, 0.0f);
    const bool touches = player && (player->mask & C::L_CAR);              // not the car that he has just jumped out of
    if (!player_on_foot() || !touches || !player->fixed_steps || player->swim_t >= 0) return;
    for (Car* const car : alive(cars)) {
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
        if (fx) fx->impact(player->position + UP, -ahead, true);
        if (sfx) sfx->play("melee_thud", player->position, 3, 0.1f), sfx->play("body_fall", player->position, -4, 0.1f);
    }
}

void Game::_live_and_die(float dt) {
    if (started) _run_over(dt);
    if (!player || mode != "free") return;
    if (wasted_t <= 0) {
        if (player->health > 0 && player->health < 100) player->health = std::min(player->health + HEALS * dt, 100.0f);
        return;
    }
    wasted_t -= dt;
    if (wasted_t > 0) return;
    wasted_t = 0;
    player->exit_car(true);
    const Layout::Special* const hospital = _nearest_special("hospital", player_world_pos());
    player->position = (hospital ? hospital->door : Vec3{-10, 0.3f, -6.5f}) + Vec3{0, 0.1f, 0};
    if (world) player->position.y = std::max(player->position.y, world->ground_base(player->position.x, player->position.z) + 0.1f);
    if (hospital) {                              // out of the door, into the street
        const Vec3 out = hospital->door - hospital->pos;
        player->heading = std::atan2(out.x, out.z);
    }
    player->cam_yaw = player->heading + PI;
    player->cam_pitch = -0.18f;
    player->velocity = {};
    player->health = 100;
    player->swim_t = -1;
    player->hum->visible = true;
    player->stop_death_cam();
    player->hum->revive();
    player->hum->set_weapon(player->weapon());
    player->fixed_steps = true;
    player->cash = std::max(player->cash - TREATMENT, 0);
    heat = 0, wanted = 0;
    if (hud) hud->note("Hospital: treatment -$500");
}
