#include "characters/humanoid.h"
#include "characters/ragdoll.h"
#include "city/world.h"
#include "core/constants.h"
#include "core/game.h"
#include "player/combat.h"
#include "player/player.h"
#include "pose/pose_mod.h"
#include "vehicles/car.h"
#include "vehicles/car_kinds.h"

#include <algorithm>

// Off a motorbike or out of a blast he flies without a will, lies, and gets up again.

namespace {

constexpr float LIES = 1.2f, AT_MOST = 2.6f;     // s from the throw: then he gets up, at the latest
constexpr float RESTS = 0.4f;                    // m/s
constexpr float RISES = 1.3f, SLOWEST = 2;       // pace of the clip with which he gets up; s that it may last

}  // namespace

// From the seat where he was, and through what he sat in.
void Player::_sprawl(const Transform& seat, Car& from, Vec3 speed) {
    if (swim_t >= 0) return;
    hum->set_world(seat);
    Ragdoll* const limp = Ragdoll::start(hum, this, speed);
    if (!limp) return void(hum->set_local({}));
    for (Body* const part : alive(limp->bodies)) part->pass_through(&from);
    thrown_off = &from;
    pass_through(&from);
    _limp_t = 0;
    _solid(false);
    velocity = {};
}

void Player::_lies(float dt) {
    combat->tick(dt);
    _bail_t = std::max(_bail_t - dt, 0.0f);
    if (_rise_t > 0) return _rises(dt);
    _limp_t += dt;
    const Ragdoll* const limp = hum->ragdoll;
    if (limp && (_limp_t < LIES || (_limp_t < AT_MOST && length(limp->vel()) > RESTS))) return;
    if (!limp || _water_depth(position.x, position.z) > 0.5f) return _end_sprawl();

    hum->set_local({});
    const std::string clip = hum->ragdoll->hand_off();
    const auto window = std::find_if(std::begin(Ragdoll::GETUP_WIN), std::end(Ragdoll::GETUP_WIN), [&](const Ragdoll::Window& one) { return one.clip == clip; });
    const float part = window->to - window->from;
    const Vec3 hips = hum->bone_pos("Hips");
    _end_sprawl();
    if (const Hit floor = _ray(hips + UP * 0.4f, hips - UP * 1.5f)) position.y = floor.point.y;
    _rise_t = std::min(part / RISES, SLOWEST);
    hum->action(clip, window->from, part / _rise_t, window->to, 0);
}

void Player::_rises(float dt) {
    _rise_t -= dt;
    const float k = hum->time_k;
    const Moved moved = walk((level(hum->take_root_vel()) + UP * (velocity.y - 9.8f * dt)) * k, dt / k, {});
    velocity = UP * (moved.velocity.y / k);
    hum->speed = 0;
    hum->pose->acro_on = _rise_t > 0;
    if (_rise_t <= 0) hum->action_stop();
}

// On his feet, wherever he is.
void Player::_end_sprawl() {
    if (_limp_t < 0 && _rise_t <= 0) return;
    if (hum->ragdoll) hum->ragdoll->release();
    hum->set_local({});
    combat->stop();
    _limp_t = -1;
    _rise_t = _bail_t = 0;
    heading = rotation.y;
    rotation = {0, heading, 0};
    velocity = {};
    _solid(true);
    _meet_cars_again();                          // but for what he was thrown off, until he is clear of it
}

void Player::blown_out() {
    Car* const wreck = car.get();
    if (!wreck) return;
    const Transform sat = hum->world_place();
    exit_car(true);
    const Vec3 out = level(position - wreck->position);
    if (car_kind(wreck->kind)->family != Family::AIRCRAFT) _sprawl(sat, *wreck, unit(out) * 5 + UP * 6);
}
