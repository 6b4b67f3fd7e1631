/*
 * Sets a car's height and tilt for one time step, by easing it onto the ground or letting it fall.
 * Aircraft, boats and cars that go under leave early by paths of their own. For the rest, the ramp
 * push comes first, as it may set the upward speed that the fall then uses. The road plane is
 * fitted next and kept in `_plane`, which `_face_heading` reads, so it has to be up to date by
 * then.
 */
#include "city/world.h"
#include "core/constants.h"
#include "core/game.h"
#include "rules/car_harm.h"
#include "vehicles/car.h"
#include "vehicles/car_kinds.h"

#include <algorithm>

// Up and down: the road under four wheels, ramps, and falling.

namespace {

constexpr float G = 22;                          // m/s²
constexpr float RAMP_TOP = 27, RAMP_PUSH = 34;   // m/s, m/s²: a ramp pulls one up
constexpr const char* WHEELS[] = {"WheelFL", "WheelFR", "WheelRL", "WheelRR"};

}  // namespace

void Car::_vertical(float dt) {
    if (!world) return;
    const Family family = car_kind(kind)->family;
    if (family == Family::AIRCRAFT) return _settle(dt);
    if (family == Family::BOAT) {
        position.y = lerp(position.y, _afloat(), std::min(4 * dt, 1.0f));
        y_vel = 0;
        return _face_heading();
    }
    if (_goes_under()) return _drown(dt);
    if (mode == "player") _ramp_boost(dt);
    float ground = world->ground_base(position.x, position.z);
    const Plane plane = _road_plane(ground);
    if (plane.found) ground = plane.height;
    else rotation = {approach(rotation.x, 0, 0.8f * dt), heading, approach(rotation.z, 0, 0.8f * dt)};
    _face_heading();
    const float rise = ground - _gy_prev;
    // Kept up in the air too, or the first step after landing would take the whole change of
    // ground for one rise.
    _gy_prev = ground;
    if (position.y > ground + 0.08f) {
        air = mode == "player" && position.y > ground + 0.35f;
        y_vel -= G * dt;
        position.y = std::max(ground, position.y + y_vel * dt);
        if (position.y > ground) return;
        // Landing at -10 m/s costs 8% of the speed and reports a crash of 4.
        if (mode == "player" && y_vel < -9) spd *= 0.92f, game->car_harm.on_crash(this, 0.4f * -y_vel);
        y_vel = 0;
        air = false;
        return;
    }
    air = false;
    // At 60 steps a second a rise of 0.05 m gives 3 m/s, while one of 0.09 m or more gives 0.
    const float slope = std::abs(rise) < 0.09f ? rise / std::max(dt, 0.001f) : 0;        // a kerb is no ramp
    // The climbing speed is remembered on the ground, so that where the ground drops away the car
    // flies on upwards with it.
    y_vel = lerp(y_vel, std::max(slope, 0.0f), std::min(20 * dt, 1.0f));
    position.y = lerp(position.y, ground, std::min(14 * dt, 1.0f));
}

// On the road's plane, if it stands on one.
void Car::_face_heading() {
    rotation.y = heading;
    if (!_plane.found) return;
    const Vec3 n = _plane.normal, flat = fwd();
    // The height of z makes its dot product with the normal zero: the nose lies in the plane and
    // still points along the heading.
    const Vec3 z = unit(Vec3{flat.x, -(n.x * flat.x + n.z * flat.z) / n.y, flat.z});
    rotation = angles(Basis{unit(cross(n, z)), n, z});
}

void Car::_ramp_boost(float dt) {
    _boost_t = std::max(_boost_t - dt, 0.0f);
    const World::OnRamp ramp = world->ramp_at(position.x, position.z);
    const Vec3 f = fwd();
    if (ramp && f.x * ramp.d.x + f.z * ramp.d.y > 0.6f && spd > 3 && position.y < world->ground_base(position.x, position.z) + 0.3f) {
        // The inner max lets a car already faster than RAMP_TOP keep its speed.
        spd = std::min(spd + RAMP_PUSH * dt, std::max(spd, RAMP_TOP));
        _boost_t = 1.6f;
        _ramp_u = ramp.u;
        // A ramp 2 m high and 10 m long gives 0.31, so leaving it at 20 m/s throws the car up at
        // 6.2 m/s.
        _ramp_lip = 1.55f * ramp.h / std::max(ramp.len, 1.0f);
    } else if (_ramp_u >= 0) {                   // over the edge
        if (_ramp_u > 0.8f && spd > 6) {
            y_vel = std::max(y_vel, spd * _ramp_lip);
            _boost_t = std::max(_boost_t, 1.4f);
        }
        _ramp_u = -1;
    }
}

// The plane through the ground under four wheels; measured anew only after a piece of road.
Car::Plane Car::_road_plane(float ground) {
    if (car_kind(kind)->family != Family::ROAD || position.y > ground + 0.35f) return _plane = {};
    const float same = art_tier == "far" || (mode != "player" && _cam_d > 35) ? 0.6f : 0.12f;
    // Solves the plane for y at the car's own x and z, so a kept plane still gives a new height as
    // the car moves.
    const auto height = [&](const Plane& p) { return p.middle.y + (p.normal.x * (p.middle.x - position.x) + p.normal.z * (p.middle.z - position.z)) / p.normal.y; };
    if (_plane.found && length(level(position - _plane_at)) < same && std::abs(position.y - _plane_at.y) < 0.06f && std::abs(heading - _plane_h) < 0.01f) {
        _plane.height = height(_plane);
        return _plane;
    }
    Vec3 p[4];
    const Basis turn = basis(Vec3{0, heading, 0});
    for (int i = 0; i < 4; ++i) {
        const auto wheel = _wheel_of.find(WHEELS[i]);
        if (wheel == _wheel_of.end()) return _plane = {};
        const Vec3 at = position + turn * wheel->second.rest;
        const float e = world->ground_base(at.x, at.z);
        const Hit hit = physics::ray({at.x, e + 0.45f, at.z}, {at.x, e - 0.35f, at.z}, C::GROUND | C::L_PROP, {this});
        if (!hit || hit.normal.y < 0.94f || std::abs(hit.point.y - e) > 0.08f) return _plane = {};
        p[i] = hit.point;
    }
    Plane plane;
    plane.middle = (p[0] + p[1] + p[2] + p[3]) / 4;
    // Front wheels minus rear, crossed with left minus right; the sign is put right below.
    plane.normal = unit(cross(p[0] + p[1] - p[2] - p[3], p[0] - p[1] + p[2] - p[3]));
    if (plane.normal.y < 0) plane.normal = -plane.normal;
    if (plane.normal.y < 0.94f) return _plane = {};
    plane.height = height(plane);
    plane.found = true;
    _plane_at = position, _plane_h = heading;
    return _plane = plane;
}
