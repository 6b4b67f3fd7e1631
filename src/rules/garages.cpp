/*
 * Serves a car that stands nearly still on a garage pad: takes the fee, repairs and repaints it
 * and clears the wanted level. garage_cd spaces the visits and ties each payment to a fresh
 * arrival.
 */
#include "rules/garages.h"

#include "city/world.h"
#include "core/game.h"
#include "frontend/hud.h"
#include "player/player.h"
#include "rules/crime.h"
#include "rules/traffic.h"
#include "vehicles/car.h"

#include "platform/random.h"

#include <algorithm>

namespace {

constexpr float PAD = 3.6f, SLOW = 12;           // m, km/h
constexpr float PAUSE = 8;                       // s
constexpr int PRICE = 250;                       // dollars

}  // namespace

void Garages::_garages(float dt) {
    Car* const car = game.player ? game.player->car.get() : nullptr;
    const auto on_pad = [&](const SpecialPlace& place) { return place.type == "garage" && length(level(place.pad - car->position)) <= PAD; };
    const bool here = car && game.world && std::any_of(game.world->specials.begin(), game.world->specials.end(), on_pad);
    // On the pad the countdown halts just above zero: with 0.01 s left and a frame of 0.016 s it
    // isn't lowered, and the next line returns. It has to run out off the pad.
    if (!here || garage_cd > dt) garage_cd -= dt;            // who stays parked on the pad pays once
    if (!here || garage_cd > 0 || car->kmh() >= SLOW) return;
    // Started before the cash is checked, so a refusal isn't repeated every frame either.
    garage_cd = PAUSE;
    if (game.player->cash < PRICE) {
        if (game.hud) game.hud->note("Garage: you need $250", 3);
        return;
    }
    game.player->cash -= PRICE;
    car->hp = Car::MAX_HP;
    car->put_out();
    car->repaint(Traffic::CAR_COLS[luck.whole(0, 9)]);
    // Read before forget clears the record, or the note could never mention the police.
    const bool hunted = game.crime.wanted > 0;
    game.crime.forget();
    if (!game.hud) return;
    game.hud->banner("REPAIR + RESPRAY", 3);
    game.hud->note(hunted ? "Garage -$250: the police lost your trail!" : "Garage -$250", 4);
}
