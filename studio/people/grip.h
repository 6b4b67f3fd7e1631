#pragma once
#include "studio/people/stance.h"

// Hands on guns. A gun's own axes: z to the muzzle, y up, x to the shooter's left; its origin is the grip.
enum class Hold { PISTOL, RIFLE, LOW };                  // LOW: a long gun carried, the left hand under the fore-end

// Puts both hands on a gun. `at`, `bore` and `up` count like Stance::Arm::hand: from the upright body, moving with the chest.
void hold_gun(Stance& stance, Hold hold, Vec3 at, Vec3 bore, Vec3 up = UP);
