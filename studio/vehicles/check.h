#pragma once
#include "studio/vehicles/panels.h"

#include <string_view>

// Holds a vehicle's model against everything that the game expects of it, and tells what it lacks. A fault fails its recipe.
std::vector<std::string> faults_of(const gltf::Model& model, std::string_view kind, Tier tier);
