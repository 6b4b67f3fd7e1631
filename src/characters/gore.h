#pragma once
#include "platform/body.h"

#include <deque>
#include <string>

class FX; class Humanoid; class Ped;

// Heads and limbs that come off the dead. The part that is gone is a copy of the whole body, shrunk to nothing but for that
// part; on the person the same bones are shrunk.
struct Gore {
    static int MAX_LIMBS;                        // that lie about at once; by the setting
    static constexpr float LIFE = 25;            // s until they are gone
    static Handle<FX> fx_node;                   // without it nobody bleeds
    struct Limb { Handle<Body> body; float age = 0; };
    static std::deque<Limb> live;                // oldest first

    static std::string bone_for(const Ped& ped, std::string_view zone, Vec3 at);     // the one that comes off; "" none
    static std::string random_limb();
    static bool sever(Ped& ped, std::string_view bone, Vec3 dir, float force = 6);   // false: nothing came off
    static void heal(Humanoid* body);
    static void tick(float dt);
    static void _pool(FX& fx, Vec3 at, float size);          // m; on the ground there
};
