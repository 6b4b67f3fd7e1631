#pragma once
#include "studio/city/plan.h"

// A block of a house that nobody can see through, near or from afar; in the model's space, standing on the ground.
struct Blind {
    Vec3 low, high;
    float room() const;                              // m³; 0 for one that isn't worth its while
};

std::vector<Blind> blinds_of(const Lot& lot);
