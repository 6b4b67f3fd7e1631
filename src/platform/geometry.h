#pragma once
#include "platform/math.h"

#include <utility>
#include <vector>

// What lines, boxes, triangles and outlines have to do with each other.
// a distance is infinite when nothing is met
float ray_triangle(Vec3 from, Vec3 dir, Vec3 a, Vec3 b, Vec3 c), ray_box(Vec3 from, Vec3 dir, const Box& box);
float distance(Vec3 p, const Box& box);             Vec3 closest_on_segment(Vec3 p, Vec3 a, Vec3 b);
std::pair<Vec3, Vec3> closest_between(Vec3 a, Vec3 b, Vec3 c, Vec3 d);                     // of two segments
std::vector<int> triangulate(const std::vector<Vec2>& outline);
std::vector<std::vector<Vec2>> common_area(const std::vector<Vec2>& a, const std::vector<Vec2>& b);
