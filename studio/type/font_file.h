#pragma once
#include "platform/math.h"

#include <string>
#include <vector>

// Letters as the game's fonts hold them. Measures are parts of the size; the baseline is y = 0, y up.
using Outline = std::vector<Vec2>;       // closed; clockwise round what is filled, the other way round a hole

struct Letter {
    std::vector<char32_t> codes;         // what it stands for: capitals may serve for small letters too
    float advance = 0;                   // from its left side to that of the next one
    std::vector<Outline> outlines;
};

// How near letters stand: each pair is closed up until the space between them looks like that between two H.
struct Spacing {
    float tightest = 0;                  // no two letters come nearer than this
    float most = 0;                      // no pair moves further than this
    float step = 0.001f;                 // moves are multiples of it
};

// A TrueType file. The first letter is what stands for all that the font lacks.
std::string font_file(const std::vector<Letter>& letters, const Spacing& spacing, float rise, float fall);
