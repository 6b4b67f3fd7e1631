#include "studio/crafts.h"
#include "studio/studio.h"

void city_recipes(OrderBook&) {}
