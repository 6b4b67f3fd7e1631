#pragma once
#include "platform/node.h"

#include <string_view>

class Game;

// Explosions, fires, and what is thrown to cause them.
class Boom : public Node {
public:
    Game* game = nullptr;

    // Reaches people, vehicles, street props and the player; `source` is spared.
    void explode(Vec3 at, float power = 1, Node* source = nullptr);

    void throw_(std::string_view kind, Vec3 from, Vec3 velocity, Node* thrower);         // "grenade", "molotov"
    void _molotov(Vec3 at);

    // The root of a fire that dies by itself. People in reach burn.
    Node* make_fire(Node* parent, Vec3 at, float size, float lifetime, float radius = 0, float damage_per_second = 0);
    void muzzle_blast(Vec3 at, Vec3 dir);                  // of a tank's cannon
};
