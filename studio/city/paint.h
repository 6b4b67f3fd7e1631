#pragma once
#include "studio/studio.h"

#include "platform/image.h"

#include <functional>

// Pictures painted by functions of position. x runs to the right and y upwards, in whatever units the picture is thought of.

Color html(const char* rrggbb);                      // "#ff4fa3"

// Asks `paint` for every pixel, `fine` times `fine` times each.
Image draw(int width, int height, Vec2 size, const std::function<Color(float x, float y)>& paint, int fine = 2);

// One spot of a surface, and the two pictures that the city's materials are made of.
struct Spot {
    Color color;
    float tint = 0;                                  // 1: the house's own paint covers this spot
    float height = 0;                                // m
    float rough = 0.9f;
    float glass = 0;                                 // 1: a pane that shows the room behind it; on the ground: puddles
};
struct SurfacePictures {
    Image color;                                     // alpha: tint
    Image detail;                                    // normal x, normal y, rough, glass
};
SurfacePictures sample(int pixels, float metres, const std::function<Spot(float x, float y)>& spot, int fine = 1, float relief = 1);

void put(Shelf& shelf, const std::string& path, const Image& picture, float quality = 0.9f);
Image without_alpha(Image picture);
// A sheet of pictures from assets/tex/signs, `columns` side by side.
void put_sheet(Shelf& shelf, const std::string& path, int first, int count, int columns);
