#pragma once
#include "studio/studio.h"

// Every family of the city's assets, each in a file of its own.
void ground_recipes(OrderBook& book);      // ground.cpp       cells, heights, kerbs, quays
void layout_recipes(OrderBook& book);      // layout.cpp       streets, lots, shops, doors, props, the lists of the game
void table_recipes(OrderBook& book);       // tables.cpp       what the game knows of each house; standing lights
void placement_recipes(OrderBook& book);   // placements.cpp   promenade, landmarks, trees; the size of the crowd
