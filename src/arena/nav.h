#pragma once
#include "platform/math.h"
#include "platform/node.h"

#include <cstdint>
#include <functional>
#include <vector>

class Car; class World;

// Where the arena's rivals can walk: the city's open cells, 1 m square, less what stands in the street. Places are (x, z).
class Nav {
public:
    using Way = std::vector<Vec2>;

    void build(const World& world, const std::vector<Handle<Car>>& parked);
    bool blocked(float x, float z) const;
    bool open(Vec2 at) const { return _cell(at) == OPEN; }           // nor does a car stand there
    bool los(Vec2 a, Vec2 b) const { return _clear(a, b, CAR); }     // a clear straight line: one sees over cars,
    bool walks(Vec2 a, Vec2 b) const { return _clear(a, b, OPEN); }  // and walks round them
    Way route(Vec2 a, Vec2 b) const;             // ends with b
    float walk(Vec2 a, Vec2 b) const;            // m of it
    // So far that way, or a little beside it when something is there; `also` may rule out more places.
    Vec2 step(Vec2 from, Vec2 way, float far, const std::function<bool(Vec2)>& also = {}) const;
    Vec2 off_walls(Vec2 at) const;               // with room for his shoulders
    Vec2 open_near(Vec2 at) const;               // the same place, if nothing open lies near
    Vec2 street_point(Vec2 centre = {}, float radius = -1, int tries = 60) const;        // radius -1: anywhere in the city
    int w = 0, h = 0;                            // cells

private:
    void _close_built_over(), _close_courts();
    uint8_t _cell(Vec2 at) const;
    bool _roomy(Vec2 at) const;
    int _spot(Vec2 at) const;
    std::vector<int> _search(int from, int to) const;

    const World* _world = nullptr;
    enum Cell : uint8_t { OPEN, CAR, TAKEN, WALL };      // taken: by a thing, or cut off from the city
    bool _clear(Vec2 a, Vec2 b, Cell most) const;
    void _take(Vec2 at, float radius), _park(const ::Car& car);
    std::vector<uint8_t> _grid;

    // Routes are looked for on squares of 2 m.
    struct Spot { float way = 0; int before = -1; uint32_t search = 0; };
    int _across = 0, _down = 0;
    std::vector<uint8_t> _free;
    mutable std::vector<Spot> _spots;
    mutable uint32_t _searches = 0;
};
