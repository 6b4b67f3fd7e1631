#pragma once
#include "platform/math.h"

#include <vector>

// Kerbs, and the paving that rises to their tops. At zebras and driveways both come down to the street.

// m that the top of a kerb of full height lies above the terrain there; 0 elsewhere. Who stands on one lifts his feet onto it.
float kerb_height(float x, float z);

// m that the paving behind a kerb lies above the terrain there. World::ground_base has it in, so that all that stands on the
// ground stands on it: people, wheels, the dead, lamps. Over the kerb itself it rises as a body does that steps onto it.
float paving_height(float x, float z);

// As they are drawn: each point of its face, the way to the street there, and the share of its full height that it has.
struct Kerb { std::vector<Vec2> line, out; std::vector<float> high; };
const std::vector<Kerb>& kerbs();

constexpr float KERB_WIDE = 0.3f, KERB_HIGH = 0.13f, KERB_BEVEL = 0.03f;     // m
constexpr float PAVING_RISES = 1.5f;             // m behind the face of a kerb where it begins to
