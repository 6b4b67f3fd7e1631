#pragma once

#include "platform/math.h"

#include <string>

class Game;

// Runs without anybody at the keys: tests, simulations, captures. Each is a node that only its option makes, and nothing
// else in the game knows it. A new one is a file of this folder and a row in unattended.cpp.
namespace unattended {
    constexpr int LAST = 200;          // `order` of those that look at a frame when all others have had their turn
    bool prepare(Game& game);          // false: an option makes no sense, and the program ends
    void show_display(Game& game, bool on);      // what lies over the player's picture, captions too
    std::string text(Vec3 v, int digits = 2);    // "(1.50, 0.00, -3.25)"
    void show_signs(Game& game, bool on);        // the hotel's elevator: large words in the middle of the stage
}
