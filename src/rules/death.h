#pragma once
#include "city/layout.h"

#include "platform/node.h"

class Game;

// The player's death, the wait, and the hospital. Whoever lives heals slowly.
class Death : public Node {
public:
    explicit Death(Game& game) : game(game) {}

    float wasted_t = 0;                          // s until he wakes up; above 0: he lies dead

    void wasted();                               // in the arena it is the mode's affair
    void live_and_die(float dt);                 // every frame of the campaign
    void put_outside(const SpecialPlace& house);          // before its door, facing the street or along it

private:
    Game& game;
};
