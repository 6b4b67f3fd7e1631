#pragma once

// m that the top of a kerb lies above the ground there; 0 where there is none. Kerbs are drawn, but nobody bumps into them:
// who stands on one lifts his feet.
float kerb_height(float x, float z);
