#pragma once
#include <array>
#include <cstdint>
#include <functional>
#include <vector>

// Few triangles for a wide, mostly flat ground: large ones where it is even, small ones where it bends, never a crack
// between them. Samples are numbered row by row.
struct Relief {
    int columns, rows;
    std::function<float(int column, int row)> height;
    float tolerance = 0.02f;                     // m that the triangles may miss the samples by
    int longest = 32;                            // samples along a triangle's short side

    using Corner = std::array<int, 2>;           // column, row; may lie outside
    void each_triangle(const std::function<void(Corner, Corner, Corner)>& take) const;
};
