#pragma once
#include "activities/race_course.h"
#include "activities/race_rival.h"

#include "platform/node.h"

class Car; class Game;

// Somebody flees in his car: from where he is on through the streets like a racer, past lights and queues, and he never arrives.
// When this ends he is traffic again.
class Flight {
public:
    Flight(Game& game, Car& car);
    ~Flight();
    void step(float dt);

private:
    struct Street { int edge, dir, from, at; };  // from: its first point that he drives; at: where that is on his way
    void _go_on(Street next);
    const Street& _street() const;

    Game& _game;
    Handle<Car> _car;
    std::vector<Street> _streets;
    RaceCourse _course;
    RaceRival _mind;
    float _off_t = 0, _whole;                    // s off the street; hit points at the beginning
};
