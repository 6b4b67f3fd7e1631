#pragma once
#include "platform/node.h"

#include <string>

class Ped;

// A place in the street where somebody has a reason to be: a bench, a lounger, a shop door, a corner to play the guitar,
// a kerb to wait for the player.
struct StreetSpot {
    std::string role;                            // shopkeeper, bench, sunbather, musician, waiting
    Vec3 pos;                                    // where he stands, sits or lies
    float yaw = 0;                               // rad: where he looks
    int item = -1;                               // of Breakables: the bench or lounger
    Handle<Ped> taken;
    bool leads_back = false;                     // to a pavement: known once somebody has sat there
    bool fixed = false;                          // a shopkeeper's: turned to its wall
    float pace = 1.8f;                           // m/s: who waits goes there when it moves
};
