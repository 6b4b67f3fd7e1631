#pragma once
#include "studio/city/plan.h"

// What stands along the streets and breaks when it is hit.
struct Prop {
    std::string kind;                                // "StreetLamp", "Hydrant" ...: also the name of its model
    Vec2 at;
    float heading = 0;                               // of the model's front
    int street = -1, node = -1;                      // traffic lights: whom they stop, and where
};

const std::vector<Prop>& props();
