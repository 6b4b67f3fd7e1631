#pragma once
#include "platform/node.h"

#include <string_view>

class Humanoid;

// Everybody on foot but the player. Each kind of person decides what harm and fright do to it.
class Ped : public Node {
public:
    Humanoid* hum = nullptr;
    float hp = 40;
    bool dead = false;
    bool police = false, hostile = false, mission = false;     // whom a player has reason to aim at
    float air_y = 0;                             // m above the ground, when a blow has lifted it

    // dir: where the blow drives the body; push: how hard, 0 for flames; zone: "head", "leg" and so on, if one was met
    virtual void hit(float damage, Vec3 dir, float push = 2.5f, std::string_view zone = "", bool heavy = false) = 0;
    virtual void scare(Vec3 from, bool forced = false) = 0;
};
