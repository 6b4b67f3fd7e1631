/*
 * Enters the recipes of guns and fine things in the order book, then two of its own, whose work is
 * done only when the book runs them.
 */
#include "studio/crafts.h"
#include "studio/studio.h"
#include "studio/things/forge.h"
#include "studio/things/things.h"

void gun_recipes(OrderBook& book);       // guns.cpp
void fine_recipes(OrderBook& book);      // fine.cpp

void thing_recipes(OrderBook& book) {
    gun_recipes(book);
    fine_recipes(book);
    book.add({"things/guitar", {}, [](Shelf& shelf) { shelf.put("assets/models/illustrated_guitar.glb", guitar().bytes()); }});
    book.add({"things/gun_skin", {}, [](Shelf& shelf) { shelf.put("assets/gun_skin.png", gun_metal(256)); }});
}
