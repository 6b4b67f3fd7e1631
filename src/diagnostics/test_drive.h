#pragma once
#include "platform/node.h"

#include <map>

class Car;
class Game;

// A vehicle drives by the clock along the longest straight street, and tells how it handles: --cartest=taxi
class TestDrive : public Node {
public:
    explicit TestDrive(Game& game) : game(game) {}
    bool read(const std::string& kind);
    void step(float dt) override;

private:
    void _set_out();
    void _look_at_wheels(const Car& of);

    Game& game;
    std::string _kind;
    Handle<Car> _car;
    float _t = 0, _since_line = 0;               // s
    float _to_80 = -1, _turn_kmh = 0, _turn_slip = 0, _max_yaw = 0, _max_slip = 0, _braked = 0;    // s, km/h, degrees, rad/s, degrees, m
    std::map<std::string, Quat> _stood;          // what is round, at the last look
    int _looks = 0;
};
