#pragma once
#include "platform/node.h"

class Game;

// Repairs, new paint and a clean record for whoever stops on a yellow pad.
class Garages : public Node {
public:
    explicit Garages(Game& game) : game(game) {}

    void _garages(float dt);                     // every frame of the campaign

private:
    Game& game;
    float garage_cd = 0;                         // s
};
