#pragma once
#include "platform/math.h"

#include <string_view>

class Game;

// Where the city's first such thing is: "health", "w_uzi" or what else lies about, "shop_gun", "stash", "elevator", "garage",
// "ramp", "mayhem", "race", "house". NOWHERE if there is none.
Vec3 find_first(const Game& game, std::string_view kind);

// Where one can stand so many metres from it and see it.
Vec3 in_view_of(const Game& game, Vec3 thing, float far);
