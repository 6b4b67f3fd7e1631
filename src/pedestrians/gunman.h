#pragma once
#include "pedestrians/ped.h"

// Whoever fights the player with a gun: officers and gang members. He goes round vehicles, aims, and fires only where
// nothing solid is in the way.
class Gunman : public Ped {
public:
    Game* game = nullptr;
    float fire_cd = 1;                           // s to his next shot

protected:
    void _arm(Game& game, std::string_view kind, const CharacterOpts& opts, std::string_view weapon);

    // Ways, on the ground plan
    Vec2 _here() const { return xz(position); }
    Vec2 _player_at() const;
    Vec2 _round_cars(Vec2 to) const;             // the next point on his way there
    void _is_struck(float dt);                   // the step of who is dead or stunned
    Vec2 _beside_cars(Vec2 at, const Car* his = nullptr);    // the same point, or the nearest outside of what is parked on it; his: into which he gets
    void _go(Vec2 to, float speed, float dt);    // speed 0: he stands
    Vec2 _v;                                     // m/s: what he really did
    Vec2 _out_of_nook(Vec2 to, float dt), _apart(Vec2 at) const;
    Vec2 _held_at, _aside;                       // where he gets no further; where he goes meanwhile
    float _held_t = 0, _aside_t = 0;             // s

    // Aiming at the player; `off` is how far he errs
    void _aim(bool on, Vec3 off, float dt);
    void _show_walk(bool aims);                  // legs for the way he faces
    struct Fire { std::string_view gun; float db, chance, car_damage, damage, through = 0; };          // through: part of the hits on his car that hurt him
    bool _fire(const Fire& with);                // false: something is in the way, and no shot falls
};
