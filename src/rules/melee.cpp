#include "rules/melee.h"

void melee(Player&, float, bool) {}
