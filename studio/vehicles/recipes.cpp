/*
 * Passes one order book through the recipe functions of the pictures and the vehicles, so that a
 * single call enters them all.
 */
#include "studio/crafts.h"
#include "studio/vehicles/vehicles.h"

void vehicle_recipes(OrderBook& book) {
    picture_recipes(book);
    sedan_recipes(book);
    coupe_recipes(book);
    convertible_recipes(book);
    gt_recipes(book);
    sports_recipes(book);
    wedge_recipes(book);
    van_recipes(book);
    firetruck_recipes(book);
    two_wheeler_recipes(book);
    boat_recipes(book);
    aircraft_recipes(book);
    tank_recipes(book);
}
