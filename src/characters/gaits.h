#pragma once
#include <string>
#include <vector>

// Walk, run and sprint as one row: each clip is stretched to the cycle of the first, so that left feet meet left feet,
// and for any speed there is a place between them at which the feet move exactly as the ground does.
struct Gaits {
    struct Row {
        std::string clip;
        float speed, length;                     // m/s and s of a cycle, as the clip was made
    };
    std::vector<Row> rows;                       // slow to fast
    float tc = 1;                                // s of the cycle that all share

    void add(std::string_view clip, float speed, float length);
    struct Fit { float at = 0, rate = 1; };      // at: 0 stands, 1 is all the first row, 2 the second ...
    Fit fit(float speed) const;
};
