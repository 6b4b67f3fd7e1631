#pragma once
#include "platform/body.h"

#include <string>

class Game;
class Ped;
class Player;

// Whom a shot or a blow has met, and where.
struct PersonHit {
    Ped* ped = nullptr;
    float t = 0;                       // m along the ray
    std::string zone;                  // head, neck, upper, lower, pelvis, arm, leg
    Vec3 pos;
    bool surface_first = false;        // something solid lies in front of the person
    explicit operator bool() const { return ped; }
};

// The nearest living person on a ray, whatever stands between.
PersonHit ray_bodies(const Game& game, Vec3 from, Vec3 dir, float reach, const Ped* skip = nullptr);

// What one bullet of the player does on its way: the first thing that takes it ends it, but glass and wood let it through.
void on_shot(Player& shooter, Vec3 from, Vec3 to, const Hit& surface, float damage, const PersonHit& person = {}, int passed = 0, Vec3 dir = {});

// The camera leaves the player for a moment to look at whom he has killed.
void kill_cam(Player& player, Node* victim);
