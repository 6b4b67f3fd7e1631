#include "characters/humanoid.h"
#include "core/constants.h"
#include "core/sfx.h"
#include "player/bullet_time.h"
#include "player/combat.h"
#include "player/player.h"
#include "pose/directions.h"
#include "pose/pose_mod.h"

#include <algorithm>

// The dive with a gun in hand: he flies, lands on his back, shoots on, and gets up.

namespace {

constexpr float FLIES = 1.1f, LIES = 1.4f, RISES = 0.4f;   // s at most; s; s
constexpr float SPEED = 6.4f, UPWARD = 4.0f;               // m/s
constexpr float CANT_RISE = 0.35f;                         // s after he has hit the ground
constexpr float HIPS = 0.95f;                              // m above his feet: there the body turns

}  // namespace

bool Player::_dives() const { return sd_t > 0 || sd_land > RISES; }

void Player::shootdodge_any() {
    if (!car.get() && sd_t <= 0 && sd_land <= 0 && vault_t < 0 && swim_t < 0 && !combat->busy()) shootdodge();
}

void Player::shootdodge() {
    const Vec3 wish = input_dir();
    sd_dir = length(wish) > 0 ? wish : -C::fwd(cam_yaw + PI);
    sd_t = FLIES;
    sd_land = slide_t = 0;
    velocity = sd_dir * SPEED + UP * UPWARD;
    _on_floor = false;
    heading = cam_yaw + PI;
    if (hum->act_t >= 0) hum->action_stop();
    if (BulletTime::I) BulletTime::I->auto_(1.5f);
    _say_at("whoosh", 1, -2, 0.1f, 3, 0.8f);
    if (Sfx::I) Sfx::I->play_ui("slowmo_in", -4);
}

Vec3 Player::_dive_on(Vec3 flat, bool wants_up, float dt) {
    if (sd_t > 0) {
        sd_t -= dt;
        if (_on_floor && sd_t < FLIES - 0.2f) sd_t = 0;
        if (sd_t <= 0) {
            sd_t = 0;
            sd_land = LIES + RISES;
            shake = std::max(shake, 0.25f);
            _say_at("melee_thud", 0, -6, 0.1f, 3, 0.8f);
        }
        return sd_dir * SPEED;
    }
    if (sd_land <= 0) return flat;
    sd_land -= dt;
    if (wants_up && sd_land > RISES && sd_land < LIES + RISES - CANT_RISE) sd_land = RISES, _jump_buf = 0;
    return sd_dir * std::max(0.0f, (sd_land - LIES - RISES + 0.25f) * 6);
}

// The body lies along the dive, its chest to where he looks; on the ground it lies on its back.
void Player::_lie(float dt) {
    const float wanted = _dives() ? 1 : std::max(sd_land, 0.0f) / RISES;
    _sd_k = lerp(_sd_k, wanted, std::min((wanted > _sd_k ? 14.0f : 9.0f) * dt, 1.0f));
    if (_sd_k < 0.002f && wanted == 0) _sd_k = 0;
    hum->pose->sd_lay = sd_t > 0 ? _sd_k : 0;
    hum->pose->dual = _sd_k > 0.3f && weapon() == "pistol";
    if (_sd_k == 0) return;

    const bool flies = sd_t > 0;
    const Vec3 along = unit(sd_dir + UP * (flies ? 0.12f : 0.0f));
    Vec3 chest = UP;
    if (flies) {
        const Vec3 look = C::fwd(cam_yaw + PI), across = without(look, along);
        chest = length(across) >= 0.3f ? unit(across) : UP * (dot(look, along) > 0 ? -1.0f : 1.0f);
        chest = chest + UP * 0.35f;
    }
    chest = unit(without(chest, along));
    const Quat lying = quat(Basis{cross(along, chest), along, chest}), standing = turn_about(UP, heading);
    const Quat turn = inverse(standing) * slerp(standing, lying, _sd_k);
    const Vec3 hips = UP * HIPS;
    hum->set_local({basis(turn), hips - turn * hips - UP * ((flies ? 0.35f : 0.82f) * _sd_k)});
}
