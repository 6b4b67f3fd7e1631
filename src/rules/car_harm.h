#pragma once
#include "platform/task.h"

#include <utility>
#include <vector>

class Car; class Game; class Ped; class Visual;

// What vehicles do to people and to each other, as far as it is no matter of their sheet metal.
class CarHarm : public Node {
public:
    explicit CarHarm(Game& game) : game(game) {}

    float player_car_cd = 0;                     // s until a car can hit him again

    void on_crash(Car* car, float impact);       // m/s
    void on_car_fire(Car* car), on_car_drowned(Car* car);
    void run_over(float dt);                     // every frame: who stands in a car's way
    void _wrecks();                              // every frame: who has burnt out explodes

private:
    void _meet_in_flight(const Car& car);
    bool _touches(const Car& car, Vec3 at) const;
    std::pair<Vec3, Vec3> _sheet_metal(Car& car, Vec3 at) const;
    void _hit_person(Car& car, Ped& person, Vec3 off), _shove(const Car& car, Ped& falling, float dt), _roll_over(Car& car, Ped& fallen, float dt), _hit_player(Car& car);
    void _bleed(Car& car, Ped& person, Vec3 at, Vec3 going), _blood_pool_mesh(Vec3 at, float size);
    Task _pool_below(Handle<Ped> person, float size);

    Game& game;
    std::vector<Handle<Visual>> _pools;          // of blood, the oldest first
};
