#pragma once
#include "platform/math.h"

// How far the three joints of each finger bend, in degrees, each on from the one before. A finger of zeros stays as it is.
struct Curl {
    Vec3 index, middle, ring, pinky;
};
