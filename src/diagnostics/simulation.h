#pragma once
#include "diagnostics/unattended.h"

#include "platform/node.h"

#include <string>

class Game;

// Plays the whole game for a number of frames and tells how it went: --sim=36000. With --soak the player is hard on it
// (soak.h), and the arena begins anew after each match until they are spent.
class Simulation : public Node {
public:
    explicit Simulation(Game& game) : game(game) { order = unattended::LAST; }
    bool read(const std::string& frames);
    void step(float dt) override;

private:
    void _probe(), _tell_stuck() const, _after_match();
    void _weigh(), _tell_growth() const;
    static inline int _carried = 0;              // frames of the matches before
    struct { int checks = 0, thing = 0, car = 0; std::string where; } _stuck;        // who stands in what
    struct Weight { int looks = 0; double nodes = 0, bodies = 0, memory = 0; } _early, _late;        // sums: at the end of the first ten minutes, and of all

    Game& game;
    int _frames = 0, _n = 0, _slow = 0;
    int64_t _last_us = 0;
    float _longest_ms = 0;
    float _ticks = 0, _longest_tick = 0, _second = 0;        // ms: of this second so far; the longest; on average in the busiest second
    int _over = 0;                               // ticks that took too long
    int _hunters = 0;                            // the most police units at once
};
