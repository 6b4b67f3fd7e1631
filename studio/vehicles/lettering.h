#pragma once
#include "platform/image.h"

// Block letters with cut corners, as sign painters put them on doors: A to Z, 0 to 9, space, dash and star.
// Writes into the field, as large as fits; `weight` is the stroke's share of the height, `slant` leans it forward.
void write(Image& on, std::string_view text, Rect field, Color ink, float weight = 0.17f, float slant = 0);
