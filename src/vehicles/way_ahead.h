#pragma once
#include "platform/math.h"

#include <vector>

class Car; class Game;

// A way through traffic, unrolled: who is on it, and how fast one may go left, in the middle or right of it.
class WayAhead {
public:
    std::vector<Vec2> line;
    float brakes = 8, sees = 55;                 // m/s²; m ahead

    struct Spot { float far = 0, side = 0; Vec2 dir; };      // m along the line, m to its right
    Spot spot(Vec2 place) const;
    Vec2 place(float far, float side, Vec2* dir = nullptr) const;

    // Somebody on it, with half his length and width there, and how fast he moves along and across.
    struct Other { float far, side, length, width, along, across; };
    std::vector<Other> others(const Game& game, const Car& car, const Car* but = nullptr) const;
    float room(const Car& car, Spot now, float side, const std::vector<Other>& others, float fastest) const;     // m/s that they leave it there
    bool beside(const Car& car, Spot now, float side, const std::vector<Other>& others) const;                   // somebody, where it would move to

private:
    bool _beside(const Car& car, Spot now, float side, const Other& other) const;
};
