#include "rules/fleet.h"

void Fleet::_spawn_specials() {}
