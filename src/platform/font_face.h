#pragma once
#include "platform/font.h"

// What drawing needs to know of a font; all measures are parts of the size.
namespace font_face {
float kerning(const Font& font, char32_t before, char32_t letter);    // between the two
float advance(const Font& font, char32_t letter);                     // how far the pen moves on
using Outline = std::vector<Vec2>;                                    // closed; holes run the other way round; y up
std::vector<Outline> outlines(const Font& font, char32_t letter, float fineness);
}
