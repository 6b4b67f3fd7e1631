#include "rules/pickups.h"

#include "core/game.h"

#include <algorithm>

void Pickups::_drop_cash(Vec3) {}

int Pickups::_big_left() const {
    return int(std::count_if(cash.begin(), cash.end(), [](const Cash& one) { return !one.small; }));
}

bool Pickups::_elevator() { return false; }
void Pickups::_spawn() {}
void Pickups::collect(float) {}
void Pickups::_items_update(float) {}
