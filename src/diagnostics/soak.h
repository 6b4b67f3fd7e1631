#pragma once

class Game;

void soak(Game& game, int frame);                // one frame of it
