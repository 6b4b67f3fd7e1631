#pragma once
#include "platform/node.h"

#include <string_view>

class Game;

// Explosions, fires, and what is thrown to cause them.
class Boom : public Node {
public:
    Game* game = nullptr;

    // Reaches people, vehicles, street props, loose things and the player; `source` is spared. boom.cpp
    void explode(Vec3 at, float power = 1, Node* source = nullptr);
    void muzzle_blast(Vec3 at, Vec3 dir);                  // of a tank's cannon

    // thrown.cpp
    void throw_(std::string_view kind, Vec3 from, Vec3 velocity, Node* thrower);         // "grenade", "molotov"

    // The root of a fire that dies by itself; who stands in it burns. fire.cpp
    void _molotov(Vec3 at);
    Node* make_fire(Node* parent, Vec3 at, float size, float lifetime, float radius = 0, float damage_per_second = 0);

private:
    void _show(Vec3 at, float power), _burst(Vec3 at, float size);
    void _hurt_things(Vec3 at, float radius, float damage, float power);
    void _hurt_cars(Vec3 at, float radius, float damage, const Node* source);
    void _hurt_people(Vec3 at, float radius, float damage);
    void _hurt_player(Vec3 at, float radius, float damage);
};
