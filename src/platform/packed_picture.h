#pragma once
#include "platform/image.h"

#include <functional>
#include <string>

// Pictures as cards read them in blocks of 4 x 4 pixels: a quarter as large, an eighth without alpha.
// Of colours nobody sees it; slopes and other numbers would suffer.
std::shared_ptr<Texture> packed_texture(const Image& image);                 // like texture(), which it is where packing isn't possible
enum Holds { NUMBERS, COLORS, SLOPES };                                      // slopes: of a surface, as a picture of its normals

std::shared_ptr<Texture> texture_layers(const std::vector<Image>& images, Holds holds = NUMBERS);
// The same step by step, as each layer takes its time.
std::shared_ptr<Texture> begin_layers(const std::vector<Image>& images, Holds holds);
bool more_layers(Texture& begun, const std::vector<Image>& images);          // false: all are there

// Like those, for what things wear: kept at half its size where nobody sees the finest step. `whole` reads it again.
std::shared_ptr<Texture> texture_on_things(const Image& image, Holds holds, std::function<Image()> whole);

namespace packed {
    bool possible(const Image& image);               // the driver knows the format, and the picture is worth it
    bool needs_alpha(const Image& image);
    unsigned format(bool alpha);                     // OpenGL's name for it
    std::string blocks(const Image& image, bool alpha);
}
