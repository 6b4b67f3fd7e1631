#pragma once
#include "studio/vehicles/panels.h"

#include <string_view>

// Everything that the game expects of a vehicle's model. The first rule that is broken fails the recipe.
void check(const gltf::Model& model, std::string_view kind, Tier tier);
