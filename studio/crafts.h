#pragma once

class OrderBook;

// What each craft makes. One function a craft, in its own folder; it writes down the craft's recipes.
void city_recipes(OrderBook& book);        // studio/city/recipes.cpp
void people_recipes(OrderBook& book);      // studio/people/recipes.cpp
void vehicle_recipes(OrderBook& book);     // studio/vehicles/recipes.cpp
void thing_recipes(OrderBook& book);       // studio/things/recipes.cpp     what people hold
void sound_recipes(OrderBook& book);       // studio/sound/recipes.cpp
void type_recipes(OrderBook& book);        // studio/type/recipes.cpp       fonts and interface pictures
