#pragma once
#include "platform/math.h"

#include <string>
#include <vector>

// Two alphabets of bent tubes, drawn for this city: block capitals and a joined script. Letters are lines, so any weight,
// outline or glow follows from the distance to them, and the same lines become real tubes on roofs.

using Line = std::vector<Vec2>;                      // x to the right, y upwards
using Lines = std::vector<Line>;

Line softened(Line corners, int rounds = 3);         // cuts corners until the line is a curve
Line line(const char* points);                       // "10,20 30,40"; a leading ~ softens it, @ softens and closes it
Lines block(const std::string& text, int rounds = 3);    // capitals 9 high, about 6 wide; fewer rounds: fewer points
Lines script(const std::string& text);                   // capitals 10 high, small letters 4

// Scales lines so that 9 units become `height`, no wider than `width`, and centres them above `at`.
Lines fit(Lines lines, Vec2 at, float height, float width = 1e9f, float slant = 0);
float distance(const Lines& lines, Vec2 p);
