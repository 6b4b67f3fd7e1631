#include "studio/crafts.h"
#include "studio/vehicles/vehicles.h"

void vehicle_recipes(OrderBook& book) {
    picture_recipes(book);
    sedan_recipes(book);
}
