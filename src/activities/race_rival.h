#pragma once
#include "platform/math.h"

#include <vector>

class Car; class Game; struct RaceCourse;

// How a rival drives: a few times a second he thinks through what comes of each lane and each pace that he could choose, and
// takes what brings him farthest without touching anybody. Knocked off his way, he finds back to it.
class RaceRival {
public:
    RaceRival(const Game& game, const RaceCourse& course) : _game(&game), _course(&course) {}
    void drive(Car& car, float fastest, bool keeps_lane, float dt);      // m/s that he allows himself where no bend holds him back

private:
    static constexpr int STEPS = 20;             // that he thinks ahead
    struct Moment { Vec2 at, way; };             // way: where the nose points
    struct Other { Vec2 hull, room; float speed; bool behind; std::vector<Moment> then; };       // room: that he leaves it
    struct Choice { float speed = 0, side = 0, worth = -1e9f; bool free = false; };

    std::vector<Other> _others(const Car& car) const;
    Choice _try(const Car& car, float side, float now, float soon, const std::vector<Other>& others) const;
    void _choose(const Car& car, float fastest, bool keeps_lane);
    bool _free_behind(const Car& car) const, _catches(Car& car, float dt) const, _turns(Car& car, float dt);
    int _beside_line(const Car& car) const;
    void _keep_going(Car& car, float dt), _rejoin(Car& car);

    const Game* _game;
    const RaceCourse* _course;
    Choice _now;
    float _thinks_t = 0;                         // s until he thinks again
    float _stands_t = 0, _turns_t = 0;           // s that he has stood; that he has been turning the car round
    bool _backs = true, _boxed = false;          // while he turns it; others stand in his way, and backing out is no help
    int _backed_at = -1;                         // the line's point where backing out has been tried
    int _joins = 0;                              // the racing line's point at which he is back on it
};
