#pragma once
#include "studio/city/plan.h"

#include <cstdint>

// The ground of the city in cells of 1 m, and what it is covered with.
class Cells {
public:
    static constexpr int X0 = -728, Z0 = -840, WIDTH = 1456, HEIGHT = 1680;
    enum : uint8_t {
        WALK = 1, ROAD = 2, SAND = 4, WATER = 8, BUILT = 16, PAVED = 32, GRASS = 64,
        SIDEWALK = WALK | PAVED, LAWN = WALK | GRASS, STREET = WALK | ROAD, BEACH = WALK | SAND,
    };

    explicit Cells(int fine = 1) : fine(fine), flags(size_t(WIDTH * fine) * size_t(HEIGHT * fine), WATER) {}
    int fine;                                        // cells along a metre
    std::vector<uint8_t> flags;                      // row by row from the north

    uint8_t* cell(Vec2 p);                           // null: beyond the map
    uint8_t at(Vec2 p) const;
    bool road(Vec2 p) const { return at(p) & ROAD; }
    bool water(Vec2 p) const { return at(p) & WATER; }
    bool open(Vec2 p) const { return at(p) & WALK; }
    bool beside_street(Vec2 p, float room) const;    // open, no street, the same all around within `room`
    void fill(const std::vector<Outline>& rings, uint8_t with);      // a ring within a ring is a hole
};

constexpr float RAMP_RUN_UP = 46;                    // m from a jump ramp's middle back to where its paved way begins

const Cells& cells();            // of the plan
Cells cells_of_plan(int fine, bool run_ups = true);      // the same, with so many cells along a metre; the beach also below what is paved for ramps
