#pragma once
#include "studio/people/field.h"

// Fewer triangles over the same points: short and flat ones go first.
struct Thinning {
    std::function<float(Vec3)> fine;     // how much smaller than elsewhere triangles shall stay here; none: 1 everywhere
    std::vector<int> chart;              // of each point; points of one place that differ in chart are a seam, and it holds
    bool loose = false;                  // seams may break: for pictures of a few pixels
};
std::vector<uint32_t> thinned(const std::vector<Vec3>& points, const std::vector<uint32_t>& indices, size_t triangles,
                              const Thinning& how = {});

// Without points that no triangle uses. Where two surfaces only touch in a point, each gets one of its own.
Form tidied(const Form& form);
