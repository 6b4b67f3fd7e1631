#pragma once
#include "studio/people/wardrobe.h"

// Hair as sheets of strands that lie over the head like shingles. A strand leaves the parting or the hairline, runs over
// the skull and then hangs; the sheets' own grid follows it, so that its picture, its sheen and its ends do, too.
// Places are in head centimetres, as in Figure::head. Across a sheet, -1 is its edge on the person's left and 1 on the right.
struct Fall {
    int columns = 30, rows = 12;
    std::function<Vec3(float across)> root, way;             // where a strand begins, and where it sets out to
    std::function<float(float across)> length;               // cm, at most
    std::function<float(float across)> cut;                  // how low it may hang
    std::function<float(float across, float along)> lift;    // cm off the skull after so many cm
    float drop = 0.05f;                                      // how soon it hangs
    float cling = 0.4f;                                      // how closely it follows the head where that recedes
    float locks = 0.25f, wave = 0;                           // cm in and out, cm to the sides
    float tips = 5, roots = 1.2f;                            // cm over which it thins out
    float light = 1;                                         // lower sheets lie in the shade
    float shift = 0;                                         // of the picture
};

// From a place on the forehead or a parting, strands fan out over the skull; the angle is 0 straight back.
Vec3 set_out(Vec3 from, Vec3 back, float angle);

// In the place of a person's solid hair; the skin below keeps its roots.
void comb(Person& person, Body body, std::vector<Fall> falls, Color color);

std::vector<Fall> swept_back(const Hair& style, float fine = 1);    // off the forehead, over the top and down to the collar
std::vector<Fall> big(const Hair& style, float fine = 1);           // from a parting to both sides, teased, down on the shoulders
