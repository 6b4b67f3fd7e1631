#pragma once
#include "diagnostics/hands.h"

// Earns a living by keys and mouse, and tells how far he gets and what a minute of it pays.
class Earner : public Hands {
public:
    using Hands::Hands;
    Task work(const std::string& vehicle, int tries);   // the side job that goes with it, until the clock runs out
    Task race(int which, const std::string& vehicle);

private:
    bool _at_hospital(Vec2 street) const;
    Task _sit(const std::string& vehicle, Vec3 at, float heading);
    Task _stop_crook(), _shoot_from_car(Handle<Car> target), _put_out(Vec3 at);
    Vec3 _place_to_shoot(Vec3 door, Vec3 here, const Car& target) const;
    Handle<Car> _car;
    Vec3 _in_vain = NOWHERE;                     // where he got out last and hit nothing
};
