#pragma once
#include <vector>

// The height field of the city: a sample every 2 m, row by row from the north-west corner.
struct Heights {
    static constexpr int WIDTH = 728, HEIGHT = 840;
    static constexpr float STEP = 2;
    std::vector<float> samples;
    float at(float x, float z) const;
};

const Heights& heights();
