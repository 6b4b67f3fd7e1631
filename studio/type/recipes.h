#pragma once

class OrderBook;

void pixel_fonts(OrderBook& book);        // pixel_font.cpp
void stroke_fonts(OrderBook& book);       // stroke_font.cpp      titles and large figures
void interface_pictures(OrderBook& book); // pictures.cpp         logo and icons
