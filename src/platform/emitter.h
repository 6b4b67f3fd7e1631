#pragma once
#include "platform/visual.h"

// Many small copies of a mesh that fly and fade: smoke, sparks, spray.
// its mesh is one particle
class Emitter : public Visual { public:
    bool emitting = true, once = false, in_world = true;  int amount = 16;
    float life = 1, burst = 0, spread = 0.78f, drag = 0;                         // burst 1: all at once
    Vec3 direction = UP, gravity{0, -9.8f, 0}, area;
    Vec2 speed{1, 2}, size{1, 1}, spin;                                          // least and most
    std::vector<float> sizes;  std::vector<Color> colors;                        // over the life of a particle
};
