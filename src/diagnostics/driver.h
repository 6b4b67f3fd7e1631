#pragma once
#include "rules/mission_route.h"

#include "platform/task.h"

class Car;
class Game;

// Drives the player's car along the gold line as a careful person would: by W, A, S and D alone.
class Driver : public Node {
public:
    explicit Driver(Game& game) : game(game) {}
    bool set_out(Vec2 goal);                     // false: no street leads there
    bool arrived = false;
    float took = 0, way = 0;                     // s, m
    int stuck = 0;                               // how often it had to back out

    void fixed_step(float dt) override;
    void stop() { arrived = true, _let_go(); }   // he takes his hands off
    void leaving() override { _let_go(); }

private:
    enum Pedal { BRAKE = -1, ROLL = 0, GAS = 1 };
    void _hold(int steer, Pedal pedal);          // steer: -1 left, 1 right
    void _let_go() { _hold(0, ROLL); }
    Vec2 _ahead(Vec2 from, float far, Vec2* direction = nullptr) const;      // a point of its lane
    bool _blocked(Car& car) const;
    float _pace(const Car& car, Vec2 from) const;            // m/s that the way ahead allows

    Game& game;
    Vec2 _goal, _end;                            // _end: where the street is nearest to it
    MissionRoute::Line _line;
    float _replan_t = 0, _still_t = 0, _back_t = 0, _pass_t = 0;             // s
    float _steer_held = 0;
};
