// One frame of the running game. The order is part of the rules: what comes later sees what came before.
#include "core/game.h"

void Game::step(float dt) {
    if (!started) return;
    t += dt;
    if (sim_frames > 0) _sim_tick();
    if (!shot_mode) _lower_quality_when_slow(dt);
    _tell_pace(dt);
    if (shot_mode) _shot_tick();                 // last, so that it sees the frame as it is
}
