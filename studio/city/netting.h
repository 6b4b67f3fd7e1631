#pragma once
#include "studio/city/shaper.h"

// Chain link between posts: one rectangle with a picture of wire, seen from both sides.
void netting(Shaper& s, Vec3 from, Vec3 to, float high);
