// One frame of the running game. The order is part of the rules: what comes later sees what came before.
#include "city/city_life.h"
#include "city/world.h"

#include "core/game.h"
#include "core/sfx.h"

#include "player/player.h"

#include "rules/car_harm.h"
#include "rules/crime.h"
#include "rules/death.h"
#include "rules/projectiles.h"
#include "rules/traffic.h"

#include "vehicles/car.h"

#include "platform/camera.h"

template <class Rule> static Rule& rule(Game& game) { return *game.add(std::make_unique<Rule>(game)); }

Game::Game()
    : traffic(rule<Traffic>(*this)), projectiles(rule<Projectiles>(*this)), car_harm(rule<CarHarm>(*this)), crime(rule<Crime>(*this)),
      death(rule<Death>(*this)) {}

void Game::step(float dt) {
    if (!started) return;
    t += dt;
    traffic._pump_deferred_spawns();
    projectiles._rockets_update(dt);
    car_harm.run_over(dt);
    if (mode == "free") {
        crime.cool(dt, false);
        traffic._stream(dt);
        death.live_and_die(dt);
    }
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
