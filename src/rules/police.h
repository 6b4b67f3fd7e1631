#pragma once
#include "platform/node.h"

#include <vector>

class Car;
class Game;

// The hunt: as many units as the wanted level asks for, from the first patrol car to helicopter and tank, what they lay in
// the player's way, and his arrest.
class Police : public Node {
public:
    explicit Police(Game& game) : game(game) {}

    std::vector<Handle<Car>> units;              // each is in game.cars, too
    float police_cd = 0;                         // s until the next one may come
    float busted_t = 0;                          // s that an officer has had him

    Car* spawn_police_at(Vec3 at, float heading);
    void _deploy_cops(Car& unit);                // its crew gets out
    void cop_board(Car& unit);                   // one of them is back in his seat
    void _police_update(float dt);               // every frame of the campaign
    void dismiss();                              // all of them, after death or arrest

private:
    Game& game;
};
