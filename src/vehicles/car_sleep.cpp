/*
 * Spares work on cars that rest or are far from the camera. _rest_sleep puts an undisturbed car to
 * sleep, _far_lod lets distant traffic skip steps, and _shadow_lod picks detail and shadows by
 * distance. _shadow_lod also measures _cam_d, on which _far_lod relies, so that distance may be
 * some tenths of a second old.
 */
#include "core/game.h"
#include "core/marks.h"
#include "vehicles/car.h"
#include "vehicles/car_kinds.h"
#include "vehicles/car_art.h"
#include "vehicles/car_damage.h"

#include "platform/camera.h"
#include "platform/random.h"
#include "platform/run.h"

#include <algorithm>
#include <utility>

// Vehicles that cost next to nothing: those at rest, and those far away.

bool Car::_rest_sleep(float dt) {
    const Vec3 way = position - _rest_pos, moved = car_kind(kind)->family == Family::BOAT ? level(way) : way;    // the swell is no journey
    // All is compared with the state at the last disturbance, not with the last step, so slow
    // creeping adds up: 1 mm a step wakes the car after about ten. The negated length test also
    // catches a position that is not a number.
    const bool disturbed = (mode != "parked" && mode != "wreck") || std::abs(spd) > 0.01f || std::abs(lat) > 0.01f || std::abs(yaw_w) > 0.005f ||
                           std::abs(y_vel) > 0.05f || coast_t > 0 || rotor > 0 || drown_t >= 0 || hp != _rest_hp || std::abs(heading - _rest_h) > 0.0005f ||
                           !(length(moved) < 0.01f) || !occ.empty() || has_mark(marks::KNOCKED) || has_mark(marks::KEEP_CREW) || air || door_k[0] > 0 ||
                           door_k[1] > 0 || driver || _tum != Vec2{} || _tum_v != Vec2{} || fire_node || siren_on || (_dmg && _dmg->active);
    if (disturbed) {
        _rest_t = 0;
        _rest_hp = hp, _rest_h = heading, _rest_pos = position;
        return asleep = false;
    }
    _rest_t += dt;
    if (_rest_t < 0.75f) return false;
    _rest_chk -= dt;
    if (_rest_chk <= 0) {
        _rest_chk = luck.uniform(0.2f, 0.3f);
        _rest_near = game && length(game->player_world_pos() - position) < 12;
    }
    // Within 12 m of the player it stays awake, however still it stands.
    asleep = !_rest_near;
    if (!asleep) return false;
    y_vel = 0;
    // The camera may move while the car sleeps, so its detail must still follow.
    _shadow_lod(dt);
    return true;
}

// Traffic beyond 45 m does its heavy work in every second step, beyond 90 m in every third, with the time in between.
float Car::_far_lod(float dt) {
    _lod_dt += dt;
    const bool full = mode != "ai" || _cam_d < 45 || !service.empty() || fire_node || (_dmg && _dmg->active) || air || std::abs(y_vel) > 0.05f || _contact_yaw_t > 0 || _tum != Vec2{} || _tum_v != Vec2{};
    // -1 means skip this step. At 100 m with steps of 1/60 s, two are skipped and the third
    // returns 0.05 s, so no time is lost.
    if (!full && ++_lod_n % (_cam_d < 90 ? 2 : 3) != 0) return -1;
    return std::exchange(_lod_dt, 0.0f);
}

void Car::_shadow_lod(float dt) {
    static const bool old_timing = run::env_set("T566_OLDLOD");
    static Vec3 last_eye = NOWHERE;
    static int64_t last_camera = -1;
    static int cut = 0;                          // counts sudden jumps of the camera
    const Camera* const camera = Camera::current();
    if (!camera) return;
    const Vec3 eye = camera->world_place().origin;
    if (!old_timing && (length(eye - last_eye) > 12 || camera->id != last_camera)) ++cut;
    last_eye = eye, last_camera = camera->id;
    // The first car to notice a jump raises cut for all, and each compares it with its own copy.
    // Those within 60 m refresh at once, the others up to 7/60 s later.
    if (std::exchange(_sl_cut, cut) != cut) _sl_t = length(eye - position) < 60 ? 0 : float(id % 8) / 60;       // not all in one tick
    _sl_t -= dt;
    if (_sl_t > 0) return;
    _sl_t = luck.uniform(0.4f, 0.6f);
    _cam_d = length(eye - position);
    // A narrow view makes things larger, so they count as nearer: at a fov of 30 the factor is
    // 0.46, and a car 100 m away gets the detail of one at 46 m.
    const float zoom = old_timing || camera->fov >= 60 ? 1 : std::tan(std::max(camera->fov, 10.0f) * PI / 360) / std::tan(PI / 6);
    car_art_of::update_lod(*this, _cam_d * zoom);
    draw_from(_cam_d * zoom);
    const bool shadows = _cam_d < 55 || mode == "player";
    if (shadows == _sl_on) return;
    _sl_on = shadows;
    for (Visual* part : model->all<Visual>()) part->shadow = shadows ? Visual::CASTS : Visual::NONE;
}
