#pragma once
#include "platform/node.h"

class Game;

// Watches how fast pictures come. Whoever plays on a slow machine gets a lower quality by itself; --perf tells the figures.
class Pace : public Node {
public:
    explicit Pace(Game& game) : game(game) {}

    void _lower_quality_when_slow();
    void _tell_pace();                           // "PERF", every 5 s
    float _auto_q_t = 0;                         // s: no automatic lowering of the quality until then

private:
    Game& game;
    float _played = 0, _slow_time = 0, _perf_time = 0, _perf_longest = 0;    // s, s, s, ms
    int _slow_frames = 0, _slow_windows = 0, _perf_frames = 0;
};
