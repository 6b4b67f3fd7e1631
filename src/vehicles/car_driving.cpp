/*
 * Turns keys and touch input into pedals and passes them to the flight methods or to the ground
 * model. For the latter, the car's state is copied into _motion, stepped by ::drive() and copied
 * back, and _integrate() comes last because it needs the new speeds and heading.
 */
#include "city/world.h"
#include "core/game.h"
#include "core/marks.h"
#include "player/player.h"
#include "vehicles/car.h"
#include "vehicles/car_damage.h"
#include "vehicles/car_kinds.h"
#include "vehicles/car_handling.h"

#include "platform/input.h"

#include <algorithm>

// The player at the wheel.

void Car::_drive(float dt) {
    const auto held = [](Key a, Key b) { return input::held(a) || input::held(b) ? 1.0f : 0.0f; };
    Pedals pedals = touch_in;
    pedals.throttle = std::clamp(pedals.throttle + held(Key::W, Key::UP) - held(Key::S, Key::DOWN), -1.0f, 1.0f);
    pedals.steer = std::clamp(pedals.steer + held(Key::A, Key::LEFT) - held(Key::D, Key::RIGHT), -1.0f, 1.0f);
    pedals.handbrake |= input::held(Key::SPACE);

    if (!_at_controls()) pedals = {};
    if (kind == "heli") return _fly(pedals, dt);
    if (car_kind(kind)->family == Family::AIRCRAFT) return _fly_wing(pedals, dt);

    Motion& m = _motion;
    // Motion counts sideways speed the other way, so lat changes its sign here and again on the
    // way back: lat 2 goes in as vy -2.
    m.vx = spd, m.vy = -lat, m.w = yaw_w, m.steer = steer, m.contact_yaw = _contact_yaw_t;
    const bool floats = car_kind(kind)->family == Family::BOAT;
    if (const Player* const who = driver.get(); who && who->enter_t > 0 && spd > 0.5f && !floats && !has_mark(marks::TEST_DRIVE)) pedals.throttle = -1;      // it stops for whoever opens its door
    Circumstances now{.two_wheels = _two_wheels() && !legacy_bike_steer, .airborne = air, .sand = !floats && world && world->is_sand(position.x, position.z), .beached = _boat_beached(),
                            .ramp_top = _boost_t > 0 ? 27.0f : 0.0f};
    // hinder() overwrites fields of now, so it has to come after now is filled and before the
    // step.
    if (_dmg && _dmg->flat_count() > 0) _dmg->hinder(now);
    ::drive(m, hd(), pedals, now, dt);
    heading += m.w * dt;
    spd = m.vx, lat = -m.vy, yaw_w = m.w, steer = m.steer, _contact_yaw_t = m.contact_yaw;
    hb_k = m.hb_k, ax_s = m.ax_s, ay_s = m.ay_s;
    _integrate(dt);
}
