#include "core/game.h"
#include "frontend/hud.h"
#include "pedestrians/ped.h"
#include "player/player.h"
#include "vehicles/car.h"

#include <algorithm>

// Getting into a vehicle, and whose it was.

namespace {

constexpr float REACH = 3.6f;                    // m
constexpr float WITNESSES = 25;                  // m: who is nearer runs from a theft

}  // namespace

bool Game::try_enter_car() {
    Car* nearest = nullptr;
    float least = REACH;
    for (Car* car : alive(cars)) {
        if (car->mode == "wreck" || car->burnt || !car->model) continue;
        if (const float far = car->reach(player->position); far < least) least = far, nearest = car;
    }
    if (!nearest) return false;
    if (nearest->mode == "ai") {                 // a parked one is nobody's
        if (hud) hud->note("You stole a car!");
        for (Ped* ped : alive(peds))
            if (length(ped->position - nearest->position) < WITNESSES) ped->scare(nearest->position);
    }
    nearest->clear_occ();
    nearest->unmark("knocked");
    player->enter_car(nearest);
    return true;
}
