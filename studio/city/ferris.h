#pragma once
#include "studio/city/shaper.h"

// The Flamingo Wheel: a wheel in the xy plane with twenty cabins that hang 9.2 m from its hub.
constexpr int CABINS = 20;
constexpr float CABIN_RADIUS = 9.2f, HUB = 11.4f;    // m

void ferris_stand(Shaper& s, float hub);             // legs at (+-7, +-2.94), a booth for tickets
void ferris_wheel(Shaper& s, Vec3 hub);              // without cabins
void ferris_cabin(Shaper& s, Vec3 hook);             // hangs from there
void ferris_far(Shaper& s, float hub);               // all of it, few triangles
