/*
 * Passes one order book through each listed family of recipes, in the order of the list; a new
 * family has to be entered here as well.
 */
#include "studio/city/recipes.h"

#include "studio/crafts.h"

void city_recipes(OrderBook& book) {
    for (const auto add : {plan_recipes, ground_recipes, layout_recipes, table_recipes, placement_recipes, surface_recipes, wall_recipes, room_recipes,
                           neon_recipes, sign_recipes, leaf_recipes, house_recipes, kit_recipes, city_kit_recipes, roof_kit_recipes,
                           seagull_recipes, scenery_recipes, far_city_recipes, blind_recipes, map_recipes, contract_recipes})
        add(book);
}
