// One frame of the running game. The order is part of the rules: what comes later sees what came before.
#include "city/city_life.h"
#include "city/world.h"

#include "core/game.h"
#include "core/sfx.h"

#include "player/player.h"
#include "vehicles/car.h"

#include "platform/camera.h"

void Game::step(float dt) {
    if (!started) return;
    if (!_defer_park.empty() || _defer_ai > 0) _pump_deferred_spawns();
    if (!rockets.empty()) _rockets_update(dt);
    if (!car_test.empty()) _car_test_step(dt);
    t += dt;
    if (sim_frames > 0) _sim_tick();
    if (mode == "free") _stream(dt);
    _live_and_die(dt);
    if (!shot_mode) _lower_quality_when_slow();
    _tell_pace(dt);
    _listen();
    if (shot_mode) _shot_tick();                 // last, so that it sees the frame as it is
}

// What the place sounds like.
void Game::_listen() {
    const Camera* const ears = Camera::current();
    if (!ears || !sfx || !world) return;
    const Vec3 at = ears->world_place().origin;
    sfx->around.sea = world->sea_dist(at.x, at.z);
    sfx->around.height = at.y - world->ground_base(at.x, at.z);
    sfx->around.night = city ? city->night : 0;
    const Car* const car = player && player->enter_t <= 0 ? player->car.get() : nullptr;
    sfx->around.engine = car && car->model ? car_kind(car->kind)->engine : "";
    sfx->around.speed = car ? car->spd : 0;
}
