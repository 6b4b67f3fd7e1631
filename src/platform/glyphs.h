#pragma once
#include "platform/math.h"

#include <cstdint>
#include <string_view>
#include <vector>

struct Font;

// All letters in use, drawn once at their true size into one picture that everything flat shares.
namespace glyphs {
struct Glyph {
    int x = 0, y = 0, width = 0, height = 0;     // in the picture, texels; width 0: nothing to see
    int left = 0, top = 0;                       // from the pen on the baseline to the upper left texel, y down
};

// `pixels` may be a fraction; `shift` is the pen's place within its pixel, 0 to 3 quarters; `widened`: the outline, in pixels.
Glyph glyph(const Font& font, char32_t letter, float pixels, int shift, float widened = 0);

const std::vector<uint8_t>& picture();           // how much of each texel is covered; size() x size()
int size();
int age();                                       // changes when the picture was emptied: what was drawn before is void
struct Changed { int top = 0, bottom = 0; };     // rows
Changed take_changed();                          // since the last call

inline constexpr Vec2 WHITE{2, 2};               // a spot that is covered all over
}

char32_t next_letter(std::string_view& text);    // takes it off the front; broken UTF-8 gives U+FFFD
