#pragma once
#include "platform/math.h"

#include <memory>
#include <string>

struct CityPaint;
class Mesh;
class Random;
class World;

// Asphalt, white lines, and cars that stand there for good; `size`: m across and along `heading`. False, and nothing is built,
// where it doesn't fit in.
bool car_park(World& world, CityPaint& paint, Vec2 at, float heading, Vec2 size, Random& dice);

// The lines and the cars alone, on asphalt that is there.
void stalls(World& world, CityPaint& paint, Vec2 at, float heading, Vec2 size, Random& dice);

void public_car_parks(World& world, CityPaint& paint, Random& dice);             // those of the city's plan, with a fence behind

std::shared_ptr<Mesh> standing_vehicle(const std::string& kind, Color paint, bool near);         // in one piece: nobody will ever drive it
