// One frame of the running game. The order is part of the rules: what comes later sees what came before.
#include "city/city_life.h"
#include "city/world.h"

#include "core/game.h"
#include "core/sfx.h"

#include "frontend/hud.h"

#include "player/player.h"

#include "rules/car_harm.h"
#include "rules/crime.h"
#include "rules/death.h"
#include "rules/fleet.h"
#include "rules/garages.h"
#include "rules/guide.h"
#include "rules/pickups.h"
#include "rules/police.h"
#include "rules/population.h"
#include "rules/projectiles.h"
#include "rules/traffic.h"

#include "vehicles/car.h"
#include "vehicles/car_kinds.h"

#include "platform/camera.h"

template <class Rule> static Rule& rule(Game& game) { return *game.add(std::make_unique<Rule>(game)); }

Game::Game()
    : traffic(rule<Traffic>(*this)), population(rule<Population>(*this)), fleet(rule<Fleet>(*this)), projectiles(rule<Projectiles>(*this)),
      car_harm(rule<CarHarm>(*this)), crime(rule<Crime>(*this)), police(rule<Police>(*this)), death(rule<Death>(*this)),
      pickups(rule<Pickups>(*this)), garages(rule<Garages>(*this)) {}

void Game::step(float dt) {
    if (!started) return;
    t += dt;
    if (traffic._pump_deferred_spawns()) population._pump_deferred_spawns();         // true: this frame has time for one more
    projectiles._rockets_update(dt);
    population._clip_fix();                      // nobody stays in a wall or a car
    pickups.collect(dt);
    car_harm.run_over(dt), car_harm._wrecks();
    if (mode == "free") {
        police._police_update(dt);               // lets the heat cool first, arrests last
        pickups._items_update(dt), garages._garages(dt);
        traffic._stream(dt), population._stream(dt);
        death.live_and_die(dt);
        if (hud) hud->mission = idle_objective(*this);
    }
    if (!shot_mode) _lower_quality_when_slow();
    _tell_pace(dt);
    _listen();
    if (shot_mode) _shot_tick();                 // last, so that it sees the frame as it is
}

// What the place sounds like.
void Game::_listen() {
    const Camera* const ears = Camera::current();
    if (!ears || !Sfx::I || !world) return;
    Sfx::Surroundings& around = Sfx::I->around;
    const Vec3 at = ears->world_place().origin;
    around.sea = world->sea_dist(at.x, at.z);
    around.height = at.y - world->ground_base(at.x, at.z);
    around.night = city ? city->night : 0;
    const Car* const car = player && player->enter_t <= 0 ? player->car.get() : nullptr;
    around.engine = car && car->model ? car_kind(car->kind)->engine : "";
    around.speed = car ? car->spd : 0;
}
