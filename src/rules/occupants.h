#pragma once
#include "platform/body.h"

#include <string>
#include <string_view>

class Car; class Game; class Humanoid; class Ped; class Player;

// Who sits in a vehicle, and how he comes out of it again.

Car* car_in_reach(const Game& game);             // that the player would get into; null: none
bool try_enter_car(Game& game);                  // false: none in reach

// how: "drag", "flee", "dead", "shot"
Ped* eject_occupant(Game& game, Car& car, size_t index, std::string_view how);           // he stays in `occ`: the caller takes him out
void eject_all(Game& game, Car& car, std::string_view how);

// The nearest person in a seat whom a shot can reach, through a window or over an open side.
struct OccupantHit {
    Humanoid* occupant = nullptr;
    Car* car = nullptr;
    float t = 0;                       // m along the ray
    std::string zone, pane;            // pane: "glass_l" and so on; empty: an open seat
    Vec3 pos, glass_pos;
    bool intact = false;               // that pane is still in its place
    explicit operator bool() const { return occupant; }
};
OccupantHit ray_occupants(Game& game, Vec3 from, Vec3 dir, float reach, const Hit& surface = {});
void hit_seated_occupant(Player& shooter, const OccupantHit& hit, float amount, Vec3 dir);
