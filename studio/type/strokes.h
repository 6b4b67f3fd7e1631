#pragma once
#include "studio/type/font_file.h"

#include <span>

// Letters as the way of a pen. Another pen along the same strokes is another face.
struct Pen {
    float wide, tall;        // from the left stem's middle to the right one's, from the lowest arm's to the highest one's
    float stem, arm;         // how thick strokes that run up, and across, are
    float round;             // 0.5: bows are half ellipses; less: corners are round
    float slant;             // to the right for each unit of height
    float side;              // free space on each side of a stem
};

// Strokes as points from 0,0 (below left) to 1,1; bends are round, so a sharp corner is where two strokes end.
// "o" closes the stroke, "fill" fills it. An end on the lowest or highest line is cut off level there,
// and so is the point where two strokes meet .06 beyond it.
// Width: of the pen's own; below 0: of its height, for signs that keep their form in a narrow face.
struct Strokes { const char* letter; float wide; const char* way; };

std::span<const Strokes> all_strokes();
const Strokes& strokes_of(char32_t letter);
float width_of(const Strokes& drawn, const Pen& pen);    // from the left stem's middle to the right one's

struct Line { Vec2 from, to; bool begins = false, ends = false; };      // an end of the pen's way is square, a bend is round
struct Shape {
    std::vector<std::vector<Line>> strokes;
    std::vector<Outline> fills;
};

Shape shape_of(const Strokes& drawn, const Pen& pen);
float outside(const Shape& shape, Vec2 p, const Pen& pen);    // how far a point lies outside, at least; below 0 inside
