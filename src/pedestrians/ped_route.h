#pragma once
#include "platform/math.h"

#include <map>
#include <vector>

class World;

// Where a body fits, and how it gets round what stands on its pavement. Plan points are (x, z).
class PedRoute {
public:
    static constexpr float RADIUS = 0.3f, HEIGHT = 1.6f;     // m of a walking body, held above kerbs
    static constexpr float CELL = 0.65f;                     // m between two points of a search
    static constexpr float CORRIDOR = 2.4f;                  // m to either side of the walk
    static constexpr int LIMIT = 640;                        // points that a search looks at

    explicit PedRoute(const World& world) : _world(world) {}

    bool clear(Vec2 at);                                     // somebody can stand there
    bool segment(Vec2 a, Vec2 b, bool sidewalk = false);     // and walk straight on; sidewalk: without leaving the walk searched last
    std::vector<Vec2> route(Vec2 a, Vec2 b, const std::vector<Vec2>& loop);      // round something, at most 10 m on; empty: no way
    Vec2 step(Vec2 p, Vec2 to, float far);                   // so far towards it; where he is when he can't

private:
    bool _sweep(Vec2 a, Vec2 b) const;
    bool _in_corridor(Vec2 at) const, _open(Vec2 at);

    const World& _world;
    const std::vector<Vec2>* _path = nullptr;
    float _wide = CORRIDOR;                                  // m: more for who has yet to come to his walk
    std::map<std::pair<float, float>, bool> _cache;          // of one search
    Vec2 _asked{1e9f, 0};                                    // clear() remembers one answer for a frame
    int64_t _asked_in = -1;
    bool _answer = false;
};

Vec2 nearest_on(Vec2 a, Vec2 b, Vec2 point);                 // of the line between two points
Vec2 nearest_on(const std::vector<Vec2>& loop, Vec2 point);  // of a closed line
