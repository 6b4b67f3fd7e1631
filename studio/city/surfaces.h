#pragma once
#include "studio/city/paint.h"

// All surfaces of the city by the numbers that `_LOOK` and the shaders know them by: layers of three sets of pictures.

enum Ground { ASPHALT, PAVEMENT, GRASS, SAND, WATER, OLD_ASPHALT, PROMENADE, GROUNDS };
constexpr float GROUND_TILE[GROUNDS] = {6, 4, 3, 4, 16, 6, 16};      // m that one picture covers

// From WINDOWS on, u and v count windows: the whole numbers name one, and decide whether it is lit.
// ..._FAR hold the window in its wall, for houses seen from afar.
enum Wall : uint8_t {
    STUCCO, CONCRETE, GRAVEL, TERRAZZO, METAL, WOOD, PLAIN, TILES, BARK, KEYSTONE, LOUVRE, CANVAS, CORRUGATED, GLASS_BLOCK, BRICK,
    WINDOWS = 16, HOTEL_WINDOW = 16, RIBBON_WINDOW, TOWN_WINDOW, SHOP_WINDOW, SHOP_DOOR, HOTEL_DOOR,
    TOWER_GRID, TOWER_RIBBON, TOWER_STRIPES, HOTEL_FAR, TOWN_FAR, SHOP_FAR, LOBBY_WINDOW, RIBBON_FAR, WALLS
};
constexpr float WALL_TILE = 3;                                       // m that a picture of plain wall covers

// What is seen behind the glass: homes 0 to 7, offices 8 to 11, shops 12 to 15, lobbies 16 to 19.
constexpr int ROOMS = 20;

Spot wall_spot(int wall, float x, float y);          // m
Spot window_spot(int wall, float x, float y);        // 0 to 1 over one window
