#pragma once
#include "studio/studio.h"
#include "studio/vehicles/panels.h"

#include <string_view>

// One file a family: it builds its kinds and writes down their recipes.
gltf::Model sedan(std::string_view kind, Tier tier);

void picture_recipes(OrderBook& book);
void sedan_recipes(OrderBook& book);                           // sedan, taxi, police
void coupe_recipes(OrderBook& book);
void convertible_recipes(OrderBook& book);
void gt_recipes(OrderBook& book);
void sports_recipes(OrderBook& book);
void wedge_recipes(OrderBook& book);
void van_recipes(OrderBook& book);                             // van, ambulance
void firetruck_recipes(OrderBook& book);
void two_wheeler_recipes(OrderBook& book);                     // moto, dirt, bike
void boat_recipes(OrderBook& book);
void aircraft_recipes(OrderBook& book);                        // heli, plane, glider
void tank_recipes(OrderBook& book);

// The recipe of one kind: all its tiers, checked, go onto the shelf.
using Build = gltf::Model (*)(std::string_view kind, Tier tier);
Recipe vehicle(std::string_view kind, Build build);
gltf::Model make_vehicle(Build build, std::string_view kind, Tier tier);
