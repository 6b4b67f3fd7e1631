#pragma once
#include "platform/math.h"

#include <string>
#include <utility>
#include <vector>

class World;

// A race through the streets: its way, what one drives along it, and where everybody lines up.
struct RaceCourse {
    using Line = std::vector<Vec2>;
    static constexpr float BRAKES = 11;          // m/s² that rivals dare

    std::string name;
    Vec3 pos;                                    // the player's place on the grid
    Line path, lane;                             // the middle of the road; the racing line, and on behind the finish, to brake on
    std::vector<float> cum, lcum;                // m along each, by point
    std::vector<float> pace;                     // m/s that the bends ahead allow, by point of the racing line
    int home = 0;                                // the racing line's point at the finish
    std::vector<Vec3> cps;                       // checkpoints; the last one is the finish
    std::vector<float> cpd;                      // m along the path
    float len = 0, par = 0;                      // m, s
    std::pair<int, int> end_e;                   // the street behind the finish, and which way it is driven
    std::vector<std::pair<int, float>> slots;    // points of the racing line, and m to its left; the first is the player's

    bool lay(World& world, int k);               // the k-th of the city's races; false: its streets don't give one
    void join(const World& world, int edge, int dir, int from = 0);      // the racing line goes on along that street
    void pace_out();                             // once it is joined
    int at(float far) const;                     // the racing line's point so many m on
    Vec2 slot_point(int slot) const;
    float heading_at(int point) const;
};
