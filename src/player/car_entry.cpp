#include "characters/humanoid.h"
#include "city/world.h"
#include "core/constants.h"
#include "core/game.h"
#include "core/sfx.h"
#include "player/player.h"
#include "pose/pose_mod.h"
#include "vehicles/car.h"

#include <algorithm>

// Getting in, getting out, and being thrown out.

namespace {

constexpr float ENTER_T = 1.85f, EXIT_T = 0.55f, BAIL_T = 1.35f;      // s
constexpr float MOUNT = 1.5f;                    // times longer onto a motorbike
constexpr float CALM = 25;                       // km/h: faster, and one jumps out
constexpr const char* DUCKED = "mx_crouch_idle";

float step01(float v) { return smoothstep(0, 1, v); }

// The door opens before the body passes, and shuts behind it.
float door_at(float k) { return smoothstep(0.04f, 0.18f, k) * (1 - smoothstep(0.88f, 1.0f, k)); }

Transform facing(Vec3 at, float heading) { return {basis(Vec3{0, heading, 0}), at}; }

}  // namespace

void Player::_solid(bool on) {
    layer = on ? C::L_CHAR : 0;
    mask = on ? C::L_WORLD | C::L_CAR | C::L_CHAR | C::L_PROP : 0;
}

void Player::enter_car(Car* vehicle) {
    if (!vehicle) return;
    if (swim_t >= 0) _leave_water();
    _trigger_left = 0;
    car = vehicle;
    _enter_dur = ENTER_T * (car_kind(vehicle->kind)->family == Family::TWO_WHEELS ? MOUNT : 1);
    enter_t = _enter_dur;
    exit_t = 0;
    _enter_from = world_place();
    hum->unmark("t566_dz");
    vehicle->swap_tier("base");
    vehicle->mode = "player";
    vehicle->driver = this;
    vehicle->coast_t = 0;
    _solid(false);
    aiming = false;
    hum->set_weapon("none");
    hum->strafe = false;
    hum->speed = 0;
    hum->position = hum->rotation = {};
    hum->pose->reload_k = -1;
    hum->pose->sitting = false;
    hum->pose->sit_k = 0;
    _reload_vis = 0;
    if (!game->shot_mode) return;
    enter_t = 0;
    hum->pose->sitting = true;
    hum->pose->sit_k = 1;
}

// Beside the open door, looking at the seat.
Transform Player::_beside(Car& vehicle) const {
    const Vec3 door = vehicle.entry_xf().origin, out = unit(level(door - vehicle.position));
    Vec3 at = door + out * 0.25f;
    if (car_kind(vehicle.kind)->family == Family::ROAD) at -= vehicle.fwd() * 0.35f;         // behind the leaf's edge
    at.y = world->ground_base(at.x, at.z);
    const Vec3 seat = vehicle.position - at;
    return facing(at, std::atan2(seat.x, seat.z));
}

void Player::_enter_step(Car& vehicle, float dt) {
    enter_t = std::max(enter_t - dt, 0.0f);
    hum->mark("t566_entering");
    const float k = 1 - enter_t / _enter_dur;
    const Transform stand = _beside(vehicle), seat = vehicle.seat_for(*hum);
    const bool rides = car_kind(vehicle.kind)->family == Family::TWO_WHEELS;
    PoseMod& pose = *hum->pose;
    Transform place;
    if (rides) {
        place = blend(_enter_from, stand, step01(std::min(1.0f, 1.7f * k)));
        if (k > 0.45f) place = blend(place, seat, step01((k - 0.45f) / 0.55f));
        hum->speed = k < 0.4f ? 1.6f : 0;
        pose.riding = std::clamp((k - 0.35f) / 0.55f, 0.0f, 0.999f);
    } else {
        vehicle.set_door(k < 0.999f ? door_at(k) : 0);
        Transform sill = seat;                   // one foot inside
        sill.origin = lerp(stand.origin, seat.origin, 0.38f);
        sill.origin.y = stand.origin.y;
        if (k < 0.28f) {
            const float u = step01(k / 0.28f);
            place = blend(_enter_from, stand, u);
            hum->speed = 2 * (1 - u);
        } else if (k < 0.7f) {
            const float u = std::max(0.0f, (k - 0.48f) / 0.22f);
            place = blend(stand, sill, step01(u));
            hum->speed = 0;
            pose.door_duck = true;
            pose.stance_max = 0.4f;
            pose.sit_k = 0.5f * step01(std::max(0.0f, u - 0.25f) / 0.75f);
            if (hum->has_clip(DUCKED) && hum->act_clip != DUCKED) hum->action(DUCKED, 1.55f, 0.12f, 1.7f, 0.1f);
        } else {
            const float u = (k - 0.7f) / 0.3f;
            place = blend(sill, seat, step01(u));
            pose.door_duck = false;
            pose.stance_max = 0;
            pose.sitting = true;
            pose.sit_k = step01(std::min(1.0f, 0.5f + 0.7f * u));
            if (u > 0.18f && hum->act_clip == DUCKED) hum->action_stop();
        }
    }
    set_world(place);
    heading = std::atan2(place.basis.z.x, place.basis.z.z);
    if (enter_t > 0) return;
    if (!rides) vehicle.set_door(0);
    hum->unmark("t566_entering");
}

void Player::_ride(Car& vehicle, float dt) {
    if (vehicle.burnt && enter_t <= 0) return exit_car();
    if (enter_t > 0) return _enter_step(vehicle, dt);
    PoseMod& pose = *hum->pose;
    pose.sitting = true;
    pose.sit_k = 1;
    pose.riding = car_kind(vehicle.kind)->family == Family::TWO_WHEELS ? 1 : 0;
    hum->speed = 0;
    heading = vehicle.heading;
    set_world(vehicle.seat_for(*hum));
}

void Player::exit_car(bool forced) {
    Car* const vehicle = car.get();
    if (!vehicle) return;
    if (!forced && vehicle->kmh() > CALM) return _bail_out(*vehicle);
    Vec3 at = _exit_spot(*vehicle);
    if (!somewhere(at)) {
        if (!forced) return;                     // no room: he stays
        at = world->free_ground(vehicle->position, 20, true);
    }
    vehicle->set_door(0);
    vehicle->mode = vehicle->mode == "player" ? "parked" : vehicle->mode;
    vehicle->driver = {};
    _exit_from = vehicle->seat_for(*hum);
    _exit_to = facing(at + UP * 0.05f, vehicle->heading);
    exit_t = forced || game->shot_mode ? 0 : EXIT_T;
    door_car = vehicle;
    car = {};
    enter_t = 0;
    heading = vehicle->heading;
    velocity = {};
    hum->unmark("t566_entering");
    hum->pose->door_duck = false;
    hum->pose->riding = 0;
    hum->set_weapon(weapon());
    hum->action_stop();
    if (exit_t > 0) {
        _solid(false);
        set_world(_exit_from);
    } else {
        _stand_up();
    }
}

void Player::_exit_step(float dt) {
    exit_t = std::max(exit_t - dt, 0.0f);
    const float k = 1 - exit_t / EXIT_T;
    if (Car* const vehicle = door_car.get()) vehicle->set_door(exit_t > 0 ? door_at(k) : 0);
    set_world(blend(_exit_from, _exit_to, step01(k)));
    hum->pose->sitting = k < 0.45f;
    hum->speed = k > 0.45f && k < 0.95f ? 1.2f : 0;
    if (exit_t <= 0) _stand_up();
}

void Player::_stand_up() {
    door_car = {};
    set_world(_exit_to);
    rotation = {0, heading, 0};
    hum->pose->sitting = false;
    hum->pose->sit_k = 0;
    hum->position = hum->rotation = {};
    _solid(true);
    moved();
}

// Out at full speed: he rolls, the car drives on.
void Player::_bail_out(Car& vehicle) {
    const Vec3 left = -vehicle.right(), speed = vehicle.fwd() * vehicle.spd;
    const float kmh = vehicle.kmh();
    const Vec3 spot = _exit_spot(vehicle);
    const Vec3 side = somewhere(spot) && dot(spot - vehicle.position, left) < 0 ? -left : left;
    vehicle.mode = "parked";
    vehicle.driver = {};
    vehicle.coast_t = 8;
    vehicle.set_door(0);
    const Vec3 door = vehicle.position + side * (vehicle.hull.x + 0.6f);
    car = {};
    enter_t = exit_t = 0;
    _exit_to = facing({door.x, world->ground_base(door.x, door.z) + 0.05f, door.z}, vehicle.heading);
    _stand_up();
    mask &= ~C::L_CAR;
    _bail_nocar_t = 0.3f;
    _bail_v = speed * 0.55f + side * 3;
    if (length(_bail_v) > 12) _bail_v = unit(_bail_v) * 12;
    _bail_t = BAIL_T;
    velocity = _bail_v;
    heading = std::atan2(_bail_v.x, _bail_v.z);
    hum->pose->riding = 0;
    hum->set_weapon(weapon());
    damage(std::clamp((kmh - CALM) * 0.25f, 2.0f, 18.0f));
    if (hum->has_clip("mx_land_roll")) hum->action("mx_land_roll");
    shake = std::max(shake, 0.3f);
    _say_at("melee_thud", 0, -6, 0.1f, 3, 0.8f);
}

void Player::bike_throw(Vec3 at_speed) {
    Car* const vehicle = car.get();
    if (!vehicle) return;
    _bail_out(*vehicle);
    const Vec3 flat = level(at_speed);
    _bail_v = unit(flat) * std::clamp(0.6f * length(flat), 5.0f, 15.0f);
    velocity = _bail_v;
    heading = std::atan2(_bail_v.x, _bail_v.z);
    position = vehicle->position + unit(flat) * 1.2f + UP * 0.4f;
    damage(std::clamp(0.8f * length(flat), 5.0f, 30.0f));
}
