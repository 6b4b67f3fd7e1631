#pragma once
#include "studio/city/paint.h"

// All surfaces of the city by the numbers that `_LOOK` and the shaders know them by: layers of three sets of pictures.

enum Ground { ASPHALT, PAVEMENT, GRASS, SAND, WATER, OLD_ASPHALT, PROMENADE, GROUNDS };
constexpr float GROUND_TILE[GROUNDS] = {6, 4, 3, 4, 16, 6, 16};      // m that one picture covers

// From WINDOWS on, u and v count windows: the whole numbers name one, and decide whether it is lit.
// ..._FAR hold the window in its wall, for houses seen from afar.
enum Wall : uint8_t {
    STUCCO, CONCRETE, GRAVEL, TERRAZZO, METAL, WOOD, PLAIN, TILES, BARK, KEYSTONE, LOUVRE, CANVAS, CORRUGATED, GLASS_BLOCK, BRICK, PIECED,
    WINDOWS = 16, HOTEL_WINDOW = 16, RIBBON_WINDOW, TOWN_WINDOW, SHOP_WINDOW, SHOP_DOOR, HOTEL_DOOR,
    TOWER_GRID, TOWER_RIBBON, TOWER_STRIPES, HOTEL_FAR, TOWN_FAR, SHOP_FAR, LOBBY_WINDOW, RIBBON_FAR,
    TOWN_SIDE, WALLS = TOWN_SIDE + 4                                 // four windows: each of a wall draws one
};

// What `PIECED` walls and roofs are put together from: more layers of the same pictures, without relief of their own. `gloss` names the
// set, u and v count its pieces, and facade.glsl draws lots. Walls have four kinds, each with a foot and with what goes on above it.
enum WallPieces : uint8_t { STAGE_PIECES = WALLS, YARD_PIECES = STAGE_PIECES + 8, ROOF_PIECES = YARD_PIECES + 8, PIECES_END = ROOF_PIECES + 4 };
constexpr int STROKES = 129;                                         // gloss of flat strokes whose uv points across them, in m
constexpr float FOOT_PAINT = 0.24f;                                  // part of the ground floor that is painted darker
constexpr float WALL_TILE = 3;                                       // m that a picture of plain wall covers

// What is seen behind the glass: homes 0 to 7, offices 8 to 11, shops 12 to 15, lobbies 16 to 19.
constexpr int ROOMS = 20;

Spot wall_spot(int wall, float x, float y);          // m
Spot window_spot(int wall, float x, float y);        // 0 to 1 over one window
Spot piece_spot(int piece, float x, float y);        // 0 to 1 over one piece
Spot side_window(int which, float x, float y);
