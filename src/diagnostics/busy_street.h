#pragma once

class Game;

// The street down from the hotel, made busy: 11 parked cars, and so many of the crowd who walk up and down there. Nobody else is
// left, and nobody else comes. The benchmark takes its time there, and a test counts what is drawn.
void make_busy(Game& game, int people);
