#include "rules/police.h"

#include "core/game.h"
#include "rules/crime.h"

Car* Police::spawn_police_at(Vec3, float) { return nullptr; }
void Police::_deploy_cops(Car&) {}
void Police::cop_board(Car&) {}
void Police::_police_update(float dt) { game.crime.cool(dt, false); }
void Police::dismiss() {}
