#pragma once
#include "platform/node.h"

class Car;
class Game;

// What vehicles do to people and to each other, as far as it is no matter of their sheet metal.
class CarHarm : public Node {
public:
    explicit CarHarm(Game& game) : game(game) {}

    float player_car_cd = 0;                     // s until a car can hit him again

    void on_crash(Car* car, float impact);       // m/s
    void on_car_fire(Car* car), on_car_drowned(Car* car);
    void run_over(float dt);                     // every frame
    void _wrecks();                              // every frame: who has burnt out explodes

private:
    Game& game;
};
