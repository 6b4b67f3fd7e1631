/*
 * Adds a recipe to the order book for each numbered wall or window picture, and for stucco,
 * planks, grime and wire. A recipe holds a name, a list of source files and a function that draws
 * the pictures and puts them on a shelf. Numbers below WALLS give a colour and a detail picture,
 * those from there to PIECES_END a colour picture alone. What a picture shows is decided by small
 * functions from a place on it to a spot or colour.
 */
#include "studio/city/noise.h"
#include "studio/city/recipes.h"
#include "studio/city/surfaces.h"

#include "platform/print.h"

// The pictures of all walls and windows, and those that the game projects on what it builds itself.

namespace {

constexpr int PIXELS = 256, LARGE = 512;

// PIECED has to be asked about first, since one of the later lines would otherwise take its
// number; it borrows the spots of STUCCO.
SurfacePictures wall(int which) {
    if (which == PIECED) return sample(PIXELS, WALL_TILE, [](float x, float y) { return wall_spot(STUCCO, x, y); }, 2, 0.3f);      // nearly smooth: doors and pipes feel it, too
    if (which < WINDOWS) return sample(PIXELS, WALL_TILE, [=](float x, float y) { return wall_spot(which, x, y); }, 2);
    return sample(PIXELS, 1, [=](float x, float y) { return window_spot(which, x, y); }, 3, 0.7f);
}

// One surface as the three pictures that ordinary materials want.
void put_plain_material(Shelf& shelf, const std::string& name, int which, Color paint) {
    const SurfacePictures made = sample(LARGE, WALL_TILE, [=](float x, float y) {
        Spot s = wall_spot(which, x, y);
        s.color = s.color * paint;
        return s;
    }, 2);
    Image normals(LARGE, LARGE), rough(LARGE, LARGE);
    for (int y = 0; y < LARGE; ++y)
        for (int x = 0; x < LARGE; ++x) {
            const Color d = made.detail.at(x, y);
            const float nx = d.r * 2 - 1, ny = d.g * 2 - 1;
            // A normal has length 1, so its third part follows from the other two: 0.6 and 0 give
            // 0.8, stored as 0.9. Rounding can push the squares past 1, and max then keeps the
            // root from becoming NaN.
            normals.set(x, y, {d.r, d.g, std::sqrt(std::max(0.0f, 1 - nx * nx - ny * ny)) * 0.5f + 0.5f});
            rough.set(x, y, {d.b, d.b, d.b});
        }
    put(shelf, "assets/tex/" + name + "_diff.jpg", without_alpha(made.color));
    put(shelf, "assets/tex/" + name + "_nor_gl.jpg", normals);
    put(shelf, "assets/tex/" + name + "_rough.jpg", rough);
}

Image grime() {                                      // streaks and stains on sheet metal
    return draw(LARGE, LARGE, {1, 1}, [](float u, float v) {
        const float streaks = cloudy(u * 5, v, 6, 4, 5), stains = smoothstep(0.1f, 0.5f, cloudy(u, v, 5, 4, 6));
        const float grey = share(0.74f + 0.10f * streaks - 0.22f * stains + 0.05f * cloudy(u, v, 90, 2, 7));
        return Color{grey, grey * 0.99f, grey * 0.97f};
    });
}

Image wire() {                                       // chain link, 1 m of it
    constexpr float ACROSS = 14, HALF = 0.0027f;     // wires a way; m
    return draw(256, 256, {1, 1}, [](float x, float y) {
        // Distance to the nearest whole number, turned back into metres. Stepping across a
        // diagonal wire changes x + y faster than the true distance, hence 0.7071: midway between
        // two wires, 0.5 becomes about 0.025 m.
        const auto from_wire = [](float v) { return std::abs(v - std::round(v)) / ACROSS * 0.7071f; };
        const float near = std::min(from_wire((x + y) * ACROSS), from_wire((x - y) * ACROSS));
        return Color{0.74f, 0.76f, 0.77f, smoothstep(HALF * 1.3f, HALF * 0.7f, near)};
    }, 3);
}

}  // namespace

void wall_recipes(OrderBook& book) {
    for (int k = 0; k < WALLS; ++k)
        book.add({format("city/wall/%d", k), {"studio/city/wall_spots.cpp", "studio/city/wall_pieces.cpp"}, [k](Shelf& shelf) {
            const SurfacePictures made = wall(k);
            put(shelf, format("assets/tex/walls/%d.png", k), made.color);
            put(shelf, format("assets/tex/wall_details/%d.png", k), made.detail);
        }});
    // The count goes on from WALLS, so names and files cannot clash with those of the loop above.
    for (int k = WALLS; k < PIECES_END; ++k)
        book.add({format("city/wall/%d", k), {"studio/city/wall_pieces.cpp", "studio/city/wall_spots.cpp", "studio/city/lettering.cpp"}, [k](Shelf& shelf) {
            put(shelf, format("assets/tex/walls/%d.png", k), sample(PIXELS, 1, [=](float x, float y) { return piece_spot(k, x, y); }, 3).color);
        }});
    book.add({"city/stucco", {"studio/city/wall_spots.cpp"}, [](Shelf& shelf) { put_plain_material(shelf, "white_stucco", STUCCO, {1, 1, 1}); }});
    book.add({"city/planks", {"studio/city/wall_spots.cpp"}, [](Shelf& shelf) { put_plain_material(shelf, "brown_planks_03", WOOD, {0.66f, 0.47f, 0.33f}); }});
    book.add({"city/grime", {}, [](Shelf& shelf) { put(shelf, "assets/tex/city/ph_metal_grime_t498.png", grime()); }});
    book.add({"city/wire", {}, [](Shelf& shelf) { put(shelf, "assets/tex/city/wire.png", wire()); }});
}
