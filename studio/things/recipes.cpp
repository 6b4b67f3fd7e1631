#include "studio/crafts.h"
#include "studio/studio.h"

void thing_recipes(OrderBook&) {}
