#pragma once
#include "diagnostics/unattended.h"

#include "platform/node.h"

class Game;

// Plays the whole game for a number of frames and tells how it went: --sim=36000
class Simulation : public Node {
public:
    explicit Simulation(Game& game) : game(game) { order = unattended::LAST; }
    bool read(const std::string& frames);
    void step(float dt) override;

private:
    Game& game;
    int _frames = 0, _n = 0, _slow = 0;
    int64_t _last_us = 0;
    float _longest_ms = 0;
};
