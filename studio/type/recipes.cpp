#include "studio/crafts.h"
#include "studio/studio.h"

void type_recipes(OrderBook&) {}
