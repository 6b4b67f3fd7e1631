#pragma once
#include "studio/studio.h"

// Every family of the city's assets, each in a file of its own.
void ground_recipes(OrderBook& book);      // ground.cpp         cells, heights, kerbs, quays
void layout_recipes(OrderBook& book);      // layout.cpp         streets, lots, shops, doors, props, the lists of the game
void table_recipes(OrderBook& book);       // tables.cpp         what the game knows of each house; standing lights
void placement_recipes(OrderBook& book);   // placements.cpp     promenade, landmarks, trees; the size of the crowd
void surface_recipes(OrderBook& book);     // grounds.cpp        asphalt, paving, grass, sand, water
void wall_recipes(OrderBook& book);        // walls.cpp          walls and windows
void room_recipes(OrderBook& book);        // rooms.cpp          what is seen through the windows
void neon_recipes(OrderBook& book);        // neon_signs.cpp
void sign_recipes(OrderBook& book);        // painted_signs.cpp  billboards, graffiti, adverts
void leaf_recipes(OrderBook& book);        // leaves.cpp
void house_recipes(OrderBook& book);       // houses.cpp
void kit_recipes(OrderBook& book);         // kit.cpp            what stands everywhere
void city_kit_recipes(OrderBook& book);    // city_kit.cpp       landmarks, cafes, trees; the Ferris wheel
void roof_kit_recipes(OrderBook& book);    // roof_kit.cpp       what hangs on walls and stands on roofs
void seagull_recipes(OrderBook& book);     // seagull.cpp
void scenery_recipes(OrderBook& book);     // scenery.cpp        ships, cranes, railway, boats, bridges
void far_city_recipes(OrderBook& book);    // far_city.cpp       all houses for the distance
void blind_recipes(OrderBook& book);       // blinds.cpp         how much of them hides what is behind
void map_recipes(OrderBook& book);         // map.cpp            the city from above
void contract_recipes(OrderBook& book);    // contract.cpp       names and sizes that the game relies on
void plan_recipes(OrderBook& book);        // plan_rules.cpp     the rules that the plan must keep
