// One frame of the running game. The order is part of the rules: what comes later sees what came before.
#include "characters/gore.h"
#include "city/city_life.h"
#include "city/world.h"
#include "core/game.h"
#include "core/sfx.h"
#include "frontend/hud.h"
#include "game/draw_range.h"
#include "game/pace.h"
#include "game/start_up.h"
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

namespace {

template <class Rule> Rule& rule(Game& game) { return *game.add(std::make_unique<Rule>(game)); }

// What the place sounds like.
void listen(const Game& game) {
    const Camera* const ears = Camera::current();
    if (!ears || !Sfx::I || !game.world) return;
    Sfx::Surroundings& around = Sfx::I->around;
    const Vec3 at = ears->world_place().origin;
    around.sea = game.world->sea_dist(at.x, at.z);
    around.height = at.y - game.world->ground_base(at.x, at.z);
    around.night = game.city ? game.city->night : 0;
    const Car* const car = game.player && game.player->enter_t <= 0 ? game.player->car.get() : nullptr;
    around.engine = car && car->model ? car_kind(car->kind)->engine : "";
    around.speed = car ? car->spd : 0;
}

}  // namespace

Game::Game()
    : traffic(rule<Traffic>(*this)), population(rule<Population>(*this)), fleet(rule<Fleet>(*this)), projectiles(rule<Projectiles>(*this)),
      car_harm(rule<CarHarm>(*this)), crime(rule<Crime>(*this)), police(rule<Police>(*this)), death(rule<Death>(*this)),
      pickups(rule<Pickups>(*this)), garages(rule<Garages>(*this)), draw_range(rule<DrawRange>(*this)), pace(rule<Pace>(*this)) {}

void Game::entered() { add(std::make_unique<StartUp>(*this)); }

void Game::step(float dt) {
    draw_range._altitude_lod(dt);                // these while it still loads, too
    Gore::tick(dt);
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
        if (hud) hud->mission = idle_objective(*this);           // activities that run write over it
    }
    pace._lower_quality_when_slow(), pace._tell_pace();
    listen(*this);
}
