/*
 * Enters the orders for fonts and pictures in one order book.
 */
#include "studio/type/recipes.h"

#include "studio/crafts.h"

void type_recipes(OrderBook& book) {
    pixel_fonts(book);
    stroke_fonts(book);
    interface_pictures(book);
}
