#include "studio/crafts.h"
#include "studio/studio.h"

void vehicle_recipes(OrderBook&) {}
