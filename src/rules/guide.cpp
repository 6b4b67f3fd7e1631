#include "rules/guide.h"

#include "city/world.h"
#include "core/game.h"
#include "player/player.h"
#include "rules/pickups.h"
#include "vehicles/car.h"

#include "platform/print.h"

#include <algorithm>

std::vector<std::pair<Vec3, std::string>> map_icons(const Game&) { return {}; }
Vec3 mission_target(const Game&) { return NOWHERE; }

std::string prompt(const Game& game) {
    const World* const world = game.world;
    if (!world || !game.player) return {};
    const Vec3 at = game.player->position;
    if (const Car* const car = game.player->car.get()) {
        const bool pad = std::any_of(world->specials.begin(), world->specials.end(), [&](const Layout::Special& place) {
            return place.type == "garage" && length(place.pad - car->position) < 12;
        });
        return game.mode == "free" && pad ? "Drive onto the yellow pad: repair + respray + clean record ($250)" : "";
    }
    if (game.mode == "free" && std::min(length(at - world->elevator_down), length(at - world->elevator_up)) < 2) return "E – take the elevator";
    for (const Car* car : alive(game.cars))
        if (car->mode != "wreck" && !car->burnt && car->model && car->reach(at) < 3.6f) return car->mode == "parked" ? "F – get in the car" : "F – steal the car";
    return {};
}

std::string idle_objective(const Game& game) {
    if (game.mode != "free") return {};
    if (game.pickups.mission_stage == 0) return "Bonus: hotel-roof helipad +$5000 (elevator, E)";
    if (game.pickups.mission_stage == 1) return format("Hidden stashes left: %d", game.pickups._big_left());
    return "Calvessa is yours: races (R), side jobs, properties ($)";
}
