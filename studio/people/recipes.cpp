#include "studio/crafts.h"
#include "studio/studio.h"

void people_recipes(OrderBook&) {}
