/*
 * Answers questions of place for the rest of the game: where the player is, which special place is
 * nearest and whether one point can be seen from another.
 */
#include "arena/mode_base.h"
#include "city/world.h"
#include "core/game.h"
#include "player/player.h"
#include "vehicles/car.h"

#include <limits>

// Who is where.

Vec3 Game::player_world_pos() const {
    if (!player) return world ? world->start_pos : Vec3{};
    const Car* const car = player->car.get();
    // At the car's door his own position still counts, not the car's.
    return car && !player->at_door() ? car->position : player->position;
}

bool Game::player_on_foot() const { return player && !player->car.get(); }

const SpecialPlace* Game::_nearest_special(std::string_view type, Vec3 to) const {
    const SpecialPlace* nearest = nullptr;
    float least = std::numeric_limits<float>::infinity();
    if (!world) return nullptr;
    for (const SpecialPlace& place : world->specials) {
        if (place.type != type) continue;
        if (const float far = length(place.door - to); far < least) least = far, nearest = &place;
    }
    return nearest;
}

// A mode's own nav goes before the city's; with neither, the view is free.
bool Game::nav_los(Vec2 a, Vec2 b) const { return mode_node ? mode_node->nav.los(a, b) : !world || world->los(a, b); }
