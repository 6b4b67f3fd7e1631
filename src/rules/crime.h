#pragma once
#include "platform/node.h"

class Game;

// What the police hold against the player. The heat of his crimes cools once he has been good for a while; its whole part
// is the wanted level. A level is climbed one at a time, and only after the last one has been held.
class Crime : public Node {
public:
    explicit Crime(Game& game) : game(game) {}

    float heat = 0;                              // 0 to 5.99
    int wanted = 0;                              // stars
    float crime_t = 0, lvl_t = 999;              // s since the last crime, and since the level last rose

    void add_crime(float amount, int least_level = 0, bool instant = false);         // none in the arena
    void cool(float dt, bool police_near);
    bool bribe();                                // two stars less; false: nobody looks for him
    void forget() { heat = 0, wanted = 0; }      // respray, arrest, hospital

private:
    Game& game;
};
