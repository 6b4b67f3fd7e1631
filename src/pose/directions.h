#pragma once
#include "platform/math.h"

#include <algorithm>

// How the corrections of a pose speak of directions and angles. Directions have length 1, angles are rad.

inline Vec3 without(Vec3 v, Vec3 axis) { return v - axis * dot(v, axis); }                   // what is left across the axis
inline Vec3 toward(Vec3 from, Vec3 to, float k) { return slerp({}, shortest_turn(from, to), k) * from; }
inline float angle(Vec3 a, Vec3 b) { return std::acos(std::clamp(dot(unit(a), unit(b)), -1.0f, 1.0f)); }
inline float yaw_between(Vec3 from, Vec3 to) {                                               // growing to the left
    return std::atan2(from.z * to.x - from.x * to.z, from.x * to.x + from.z * to.z);
}
inline float beyond(float value, float most) { return value - std::clamp(value, -most, most); }      // what exceeds it, either way
