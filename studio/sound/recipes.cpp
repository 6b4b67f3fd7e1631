#include "studio/crafts.h"
#include "studio/studio.h"

void sound_recipes(OrderBook&) {}
