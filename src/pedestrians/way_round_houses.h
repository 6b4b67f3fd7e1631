#pragma once
#include "platform/math.h"

#include <vector>

class World;

// How somebody on foot gets to a place that houses hide, a yard say, through the gaps between them.
class WayRoundHouses {
public:
    Vec2 next(const World& world, Vec2 here, Vec2 to, float dt);         // where to walk to first; `to` itself once nothing is between
    void shut(Vec2 at);                          // a fence, say: there is no way through for now

private:
    bool _free(const World& world, Vec2 at) const, _straight(const World& world, Vec2 a, Vec2 b) const;
    std::vector<Vec2> _search(const World& world, Vec2 from, Vec2 to) const;

    std::vector<Vec2> _corners, _shut;
    Vec2 _to;
    float _good_t = 0;                           // s until it looks again
};
