#pragma once
#include "studio/people/wardrobe.h"

// Everybody who walks through Calvessa. Each file of the cast adds its people; the recipes make their models.
Person ray();                            // heroes.cpp

// Printed cloth, in metres of cloth: for heroes, whose prints are part of them.
Color tropical(Vec3 p, Vec3 n, Color ground, Color petal, Color petal2, Color leaf);
