#pragma once
#include "platform/math.h"

#include <vector>

class World;

// How somebody on foot gets to a place that houses hide, a yard say, through the gaps between them.
class WayRoundHouses {
public:
    Vec2 next(const World& world, Vec2 here, Vec2 to, float dt);         // where to walk to first; `to` itself once nothing is between

private:
    std::vector<Vec2> _corners;
    Vec2 _to;
    float _good_t = 0;                           // s until it looks again
};
