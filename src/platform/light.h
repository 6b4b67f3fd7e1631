#pragma once
#include "platform/node.h"

// Sun, lamps and beams.
class Light : public Node { public:
    enum Kind { SUN, POINT, SPOT } kind = POINT;
    Color color;  float energy = 1, range = 5, angle = 0.56f, falloff = 1, shine = 0.5f, to = 0, fade = 0;
    bool stands = false, shadow = false;                                         // stands: place, colour and range never change
    uint32_t layers = ~0u;
};
