#pragma once
#include "studio/gltf.h"

// What people hold, as models: one for each file of the game.
gltf::Model guns();                      // guns.cpp       TB_Pistol, TB_Rifle, ...
