#pragma once
#include "vehicles/way_ahead.h"

#include "platform/task.h"

class Car;
class Game;

// Drives the player's car along the gold line as a good driver would who has no time: by W, A, S and D alone. He keeps to the
// right, passes what stands or crawls where there is room, and brakes for the rest.
class Driver : public Node {
public:
    explicit Driver(Game& game) : game(game) {}
    float fastest = 20;                          // m/s that he allows himself
    float brakes = 8;                            // m/s² that he uses before bends
    float sees = 160;                            // m of the way ahead
    bool pushes = false;                         // stops for nobody
    bool set_out(Vec2 goal, bool stops = false); // as near as a street leads; stops: exactly there. false: none does
    void head_for(Vec2 goal);                    // which moves, while he drives
    Handle<Car> rams;                            // he doesn't brake for this one
    bool arrived = false;
    float took = 0, way = 0;                     // s, m
    int stuck = 0;                               // how often he had to back out

    void fixed_step(float dt) override;
    void stop() { arrived = true, _let_go(); }   // he takes his hands off
    void leaving() override { _let_go(); }

private:
    enum Pedal { BRAKE = -1, ROLL = 0, GAS = 1 };
    void _hold(int steer, Pedal pedal);          // steer: -1 left, 1 right
    void _let_go() { _hold(0, ROLL); }

    float _bends(const Car& car, float from) const;          // m/s that the way ahead allows
    bool _meets_somebody(const Car& car) const;

    Game& game;
    Vec2 _end;                                   // where the street is nearest to the goal
    bool _stops = false;
    WayAhead _way;                               // its next piece
    float _side = 0;                             // m to the right of the line, where he wants to be
    float _replan_t = 0, _still_t = 0, _back_t = 0, _push_t = 0, _calm_t = 0;    // s
};
