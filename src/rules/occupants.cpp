#include "rules/occupants.h"

#include "core/game.h"
#include "frontend/hud.h"
#include "pedestrians/ped.h"
#include "player/player.h"
#include "vehicles/car.h"

#include <algorithm>

namespace {

constexpr float REACH = 3.6f;                    // m
constexpr float WITNESSES = 25;                  // m: who is nearer runs from a theft

}  // namespace

bool try_enter_car(Game& game) {
    Car* nearest = nullptr;
    float least = REACH;
    for (Car* car : alive(game.cars)) {
        if (car->mode == "wreck" || car->burnt || !car->model) continue;
        if (const float far = car->reach(game.player->position); far < least) least = far, nearest = car;
    }
    if (!nearest) return false;
    if (nearest->mode == "ai") {                 // a parked one is nobody's
        if (game.hud) game.hud->note("You stole a car!");
        for (Ped* ped : alive(game.peds))
            if (length(ped->position - nearest->position) < WITNESSES) ped->scare(nearest->position);
    }
    nearest->clear_occ();
    nearest->unmark("knocked");
    game.player->enter_car(nearest);
    return true;
}

Ped* eject_occupant(Game&, Car&, size_t, std::string_view) { return nullptr; }
void eject_all(Game&, Car& car, std::string_view) { car.clear_occ(); }
OccupantHit ray_occupants(Game&, Vec3, Vec3, float, const Hit&) { return {}; }
void hit_seated_occupant(Player&, const OccupantHit&, float, Vec3) {}
