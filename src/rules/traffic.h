#pragma once
#include "city/world.h"

class Game;

// A place in traffic between two distances from somewhere, with no car on it. None found: an empty lane.
World::Lane empty_lane(const Game& game, Vec3 centre, float least, float most);
