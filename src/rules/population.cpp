#include "rules/population.h"

void Population::_spawn_peds() {}
bool Population::_pump_deferred_spawns() { return false; }
void Population::_apply_density() {}
void Population::_unstick_ped_paths() {}
void Population::_unstick_spawns() {}
void Population::_clip_fix() {}
void Population::_stream(float) {}
