/*
 * Keeps the rockets in flight and starts throws; the rockets move only when _rockets_update is
 * called.
 */
#pragma once
#include "platform/node.h"

class Game;
class Player;

// Harm that flies slowly: rockets and thrown things.
class Projectiles : public Node {
public:
    explicit Projectiles(Game& game) : game(game) {}

    void throw_item(Player& who, const std::string& kind);           // "grenade", "molotov"
    void fire_rocket(Node* shooter, Vec3 from, Vec3 dir, float power = 1.2f, float speed = 75);

    // The handles let the rocket's node or its shooter vanish during the flight; an entry whose
    // node is gone is dropped.
    struct Rocket { Handle<Node> node; Vec3 dir; float age = 0; Handle<Node> shooter; float power = 1.2f, speed = 75; };
    std::vector<Rocket> rockets;
    void _rockets_update(float dt);

private:
    Game& game;
};
