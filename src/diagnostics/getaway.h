#pragma once
#include "platform/math.h"

class Random;
class World;

// Behind some house, off the street, with room for a car.
Vec2 back_yard(const World& world, Random& chance);
