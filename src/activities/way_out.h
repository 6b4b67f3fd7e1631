#pragma once
#include "platform/math.h"

#include <cstdint>
#include <vector>

class Car; class World; struct RaceCourse;

// How a car gets out of a tight spot, back to a racing line: arcs, forwards and backwards, past whatever stands there.
struct WayOut {
    struct Pose { Vec2 at; float heading; bool backwards; };           // backwards: how he gets there from the last one
    enum class Held { NOWHERE, AHEAD, BEHIND };  // where something has just stopped him

    // `past`: the line's first point that will do. `avoids`: layers of what he doesn't push aside. `room`: m beside him.
    // Empty: there is none.
    static std::vector<Pose> find(const World& world, const Car& car, const RaceCourse& course, int past, uint32_t avoids, float room, Held held);
};
