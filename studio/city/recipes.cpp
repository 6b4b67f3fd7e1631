#include "studio/city/recipes.h"

#include "studio/crafts.h"

void city_recipes(OrderBook& book) {
    ground_recipes(book);
    layout_recipes(book);
    table_recipes(book);
    placement_recipes(book);
}
