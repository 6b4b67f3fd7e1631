#pragma once
#include "activities/back_on_track.h"

#include "platform/math.h"

#include <vector>

class Car; class Game; struct RaceCourse;

// How a rival drives: a few times a second he thinks through what comes of each lane and each pace that he could choose, and
// takes what brings him farthest without touching anybody.
class RaceRival {
public:
    RaceRival(const Game& game, const RaceCourse& course) : _game(&game), _course(&course), _back(game, course) {}
    void drive(Car& car, float fastest, bool keeps_lane, float dt);      // m/s that he allows himself where no bend holds him back

private:
    static constexpr int STEPS = 20;             // that he thinks ahead
    struct Moment { Vec2 at, way; };             // way: where the nose points
    struct Other { Vec2 hull, room; float speed; bool behind; std::vector<Moment> then; };       // room: that he leaves it
    struct Choice { float speed = 0, side = 0, worth = -1e9f; bool free = false; };

    std::vector<Other> _others(const Car& car) const;
    Choice _try(const Car& car, float side, float now, float soon, const std::vector<Other>& others) const;
    void _choose(const Car& car, float fastest, bool keeps_lane);

    const Game* _game;
    const RaceCourse* _course;
    Choice _now;
    float _thinks_t = 0;                         // s until he thinks again
    BackOnTrack _back;
};
