#pragma once
#include "platform/math.h"

// How far a point lies outside the silhouette of a palm's crown; below 0 inside.
float palm_outline(Vec2 p, Vec2 crown, float size, int seed);
