#include "studio/crafts.h"
#include "studio/vehicles/vehicles.h"

void vehicle_recipes(OrderBook& book) {
    sedan_recipes(book);
}
