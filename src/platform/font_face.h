#pragma once
#include "platform/font.h"

// What drawing needs to know of a font; all measures are parts of the size.
namespace font_face {
float kerning(const Font& font, char32_t before, char32_t letter);    // between the two
int number(const Font& font);                                         // its own
float advance(const Font& font, char32_t letter);                     // how far the pen moves on
using Outline = std::vector<Vec2>;                                    // closed; holes run the other way round; y up
std::vector<Outline> outlines(const Font& font, char32_t letter, float fineness);

struct Coverage {                        // a letter in pixels: how much of each it covers
    int width = 0, height = 0, left = 0, top = 0;    // left, top: from the pen on the baseline, y down
    std::vector<uint8_t> texels;
};
Coverage widen(const Coverage& letter, float by);    // its outline: what lies within so many pixels
Coverage draw(const Font& font, char32_t letter, float pixels, int shift);     // shift: quarters of a pixel to the right
}
