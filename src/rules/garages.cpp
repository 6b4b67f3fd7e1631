#include "rules/garages.h"

void Garages::_garages(float) {}
