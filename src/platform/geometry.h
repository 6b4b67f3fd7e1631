#pragma once
#include "platform/math.h"

#include <utility>
#include <vector>

// What lines, boxes, triangles and outlines have to do with each other.

// How many times `dir` it is to where the ray meets: metres when `dir` has length 1, infinite when it meets nothing.
float ray_triangle(Vec3 from, Vec3 dir, Vec3 a, Vec3 b, Vec3 c);     // both faces
float ray_box(Vec3 from, Vec3 dir, const Box& box);                  // 0 from inside

float distance(Vec3 p, const Box& box);                              // 0 inside
Vec3 closest_on_segment(Vec3 p, Vec3 a, Vec3 b);
std::pair<Vec3, Vec3> closest_between(Vec3 a, Vec3 b, Vec3 c, Vec3 d);   // on the segment a b, on the segment c d

// Outlines without a repeated first point, either way round.
std::vector<int> triangulate(const std::vector<Vec2>& outline);      // three indices a triangle, the same way round
std::vector<std::vector<Vec2>> common_area(const std::vector<Vec2>& a, const std::vector<Vec2>& b);  // in convex pieces
