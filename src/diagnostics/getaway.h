#pragma once
#include "platform/math.h"

class Game;
class Random;
class World;

// Where somebody drives to who flees from the police: of the ways that lead on over the next crossings, the one that stays
// farthest from every unit. He has to turn for it as little as possible, as that costs him speed.
Vec2 way_out(const Game& game, Vec2 here, Vec2 ahead);

// Behind some house, off the street, with room for a car.
Vec2 back_yard(const World& world, Random& chance);
