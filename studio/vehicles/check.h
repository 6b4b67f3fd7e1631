#pragma once
#include "platform/image.h"
#include "studio/vehicles/panels.h"

#include <string_view>

// Holds a vehicle's model against everything that the game expects of it, and tells what it lacks. A fault fails its recipe.
std::vector<std::string> faults_of(const gltf::Model& model, std::string_view kind, Tier tier);

// The same for the police car's picture and the letters that the game writes into it.
std::vector<std::string> faults_of(const Image& livery, const Image& glyphs);
