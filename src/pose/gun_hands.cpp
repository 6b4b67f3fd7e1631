// Arms, hands and head of whoever holds a gun, once it is placed.
#include "pose/gun_hold.h"

#include "characters/humanoid.h"

#include "platform/assets.h"
#include "platform/print.h"
#include "platform/run.h"

#include "pose/curls.h"
#include "pose/directions.h"

#include <algorithm>

namespace {

constexpr Curl GUARD_CURL{.index = {38, 62, 35}, .middle = {45, 70, 38}, .ring = {52, 74, 38}, .pinky = {60, 76, 36}};     // below a fore-end
constexpr float CHEEK_WELD = 0.45f;              // how far the head follows the sights
constexpr float HEAD_ROLL_MAX = 0.24f, HEAD_PITCH_MAX = 0.3f;    // rad

// Where the left hand is on its way from the gun to its magazine, the belt and back. k: 0 to 1 through a reload.
Vec3 on_the_way(Vec3 gun, Vec3 magazine, Vec3 belt, float k) {
    if (k < 0.25f) return lerp(gun, magazine, k / 0.25f);
    if (k < 0.5f) return lerp(magazine, belt, (k - 0.25f) / 0.25f);
    if (k < 0.75f) return lerp(belt, magazine, (k - 0.5f) / 0.25f);
    return lerp(magazine, gun, (k - 0.75f) / 0.25f);
}

}  // namespace

// Plainer than _ik: no memory, no natural elbow, and a longer reach.
void PoseMod::_c436_ik(int upper, int lower, int end, Vec3 target, Vec3 pole, float w) {
    if (w <= 0.001f || upper < 0 || lower < 0 || end < 0) return;
    const Vec3 a = _wpos(upper), b = _wpos(lower);
    const float l1 = length(b - a), l2 = length(_wpos(end) - b);
    if (l1 < 0.001f || l2 < 0.001f) return;
    const Vec3 n = unit(target - a);
    const float dist = std::clamp(length(target - a), std::max(std::abs(l1 - l2) + 0.03f, 0.05f), 0.965f * (l1 + l2));
    const float cosine = std::clamp((l1 * l1 + dist * dist - l2 * l2) / (2 * l1 * dist), -1.0f, 1.0f);
    const Vec3 bent = pole - n * dot(pole, n), p = length(bent) < 0.001f ? -UP : unit(bent);
    _point(upper, lower, n * (cosine * l1) + p * (std::sqrt(1 - cosine * cosine) * l1), w);
    _point(lower, end, a + n * dist - _wpos(lower), w);
}

void PoseMod::_hold_arms(Hold& hold) {
    const GunGrip& grip = hold.grip;
    const Transform gun = hold.gun;
    const Vec3 gl = gun.basis.x, gy = gun.basis.y, gz = gun.basis.z, fw = hold.fw, rt = hold.rt;
    const auto bent_as_in_clip = [&](Vec3 pole, Vec3 elbow, float down) {
        return hold.by_clip && length(elbow) > 0.01f ? lerp(unit(pole), unit(unit(elbow) - UP * down), hold.aw) : pole;
    };

    // The right hand takes the grip.
    Vec3 right_pole = hold.pistol ? -UP + rt * 0.45f - fw * 0.1f : -UP + rt * 0.75f - fw * 0.15f;
    if (hold.pistol) right_pole = lerp(fw + rt * 0.5f - UP * 0.3f, right_pole, hold.drawn);      // to the other hip, before the belly
    const float rw = smoothstep(0, 1, hold.reached);
    _c436_ik(_right.arm, _right.fore, _right.hand, gun * hold.wrist, bent_as_in_clip(right_pole, hold.right_elbow, hold.pistol ? 0 : 0.5f), rw);
    if (rw < 0.5f) {}                            // on its way there
    else _weapon_orient_palm(_right, gz * 0.94f + gy * 0.34f, gy * 0.95f + gl * 0.15f);

    // The left hand supports it, reloads it, cradles it, or has a pistol of its own.
    const bool two = dual && hold.pistol && !hold.busy();
    const bool cradled = hold.inspected && hold.pistol && !hold.reloads;
    float lw = smoothstep(0.4f, 1, hold.drawn);  // it waits for the gun to come up
    Vec3 left = gun * (hold.pistol ? PISTOL_SUPPORT : grip.fore);
    if (hold.reloads) {
        const Vec3 belt = _wpos(_hips) + fw * 0.12f - rt * 0.12f + UP * 0.05f;
        const float trip = 4 * reload_k - std::floor(4 * reload_k);              // a shotgun takes its shells one by one
        if (weapon == "shotgun") left = lerp(gun.origin + gz * 0.1f - gy * 0.06f, belt, std::sin(PI * trip));
        else left = on_the_way(left, gun.origin + gz * (hold.pistol ? 0 : 0.07f) - gy * 0.13f, belt, reload_k);
        left -= gz * 0.04f + gy * 0.035f + gl * 0.03f;
    } else if (cradled) {
        lw = std::max(lw, smoothstep(0, 1, inspect_k));
        left = lerp(left - gz * 0.04f - gy * 0.035f - gl * 0.03f, gun.origin - UP * 0.085f - rt * 0.06f - fw * 0.03f, smoothstep(0, 1, inspect_k));
    } else if (two) {
        if (!held2) {
            held2 = held.get()->parent()->add(copy_of(*held.get()));
        }
        held2.get()->visible = true;
        const Vec3 at = gun.origin + gl * 0.34f - gy * 0.02f;
        held2.get()->set_world({gun.basis, at});
        left = at - gz * 0.055f - gy * 0.035f - gl * 0.012f;
    } else if (hold.inspected) {
        left -= gz * 0.04f + gy * 0.035f + gl * 0.03f;
    } else if (grip.support == GunGrip::OVAL) {
        left += gl * grip.support_x - gz * 0.045f - gy * 0.041f;
    } else if (grip.support == GunGrip::VERTICAL) {
        left += gl * 0.025f - gz * 0.095f - gy * 0.045f;
    } else {
        left = gun * PISTOL_SUPPORT;
    }
    const Vec3 in_gun = inverse(gun) * left;
    _left_was = hold.first || hold.dt <= 0 ? in_gun : approach(_left_was, in_gun, 4.5f * hold.dt);
    left = hold.left_wrist = gun * _left_was;
    const bool hangs = lw < 1 && !cradled && !hold.reloads;
    if (hangs) left = lerp(_wpos(_hips) - rt * 0.28f + fw * 0.1f - UP * 0.02f, left, lw);

    const Vec3 ls = _wpos(_left.arm);
    const float arm = length(_wpos(_left.fore) - ls) + length(_wpos(_left.hand) - _wpos(_left.fore));
    const float beyond = length(left - ls) - 0.955f * arm;
    if (!hold.pistol && !hold.busy() && beyond > 0.005f)
        _point(_left.shoulder, _left.arm, ls + unit(left - ls) * std::min(1.15f * beyond, 0.13f) - _wpos(_left.shoulder));
    const Vec3 left_pole = two ? -UP - rt * 0.75f - fw * 0.1f
                               : bent_as_in_clip(hold.pistol ? -UP - rt * 0.45f - fw * 0.1f : -UP - rt * 0.3f - fw * 0.05f, hold.left_elbow, 0);
    _c436_ik(_left.arm, _left.fore, _left.hand, left, left_pole, hangs ? 1 : lw);

    if (two) _orient_hand(_left, gz * 0.85f + gy * 0.35f, gy * 0.6f - gl * 0.8f);
    else if (cradled) _orient_hand(_left, rt * 0.85f + fw * 0.35f, fw * 0.6f + UP * 0.8f, lw);
    else if (hold.reloads) {}                    // turns as it reaches
    else if (hold.inspected) _orient_hand(_left, gz * 0.35f - gl * 0.8f + gy * 0.25f, gz * 0.8f + gy * 0.4f, lw);
    else if (lw < 0.5f) {}
    else if (grip.support == GunGrip::OVAL) _weapon_orient_palm(_left, gz * 0.55f - gl * 0.83f + gy * 0.05f, gz * 0.83f + gl * 0.55f);
    else _weapon_orient_palm(_left, gz * 0.94f + gy * 0.34f, gy * 0.95f - gl * 0.15f);

    for (const Side* side : {&_right, &_left}) _t694_unwrap(*side), _t696_spread_forearm(*side);

    const char* const closed = hold.pistol ? "pistol_aim" : "rifle_aim";
    if (!hold.reloads) {
        _set_fingers(closed, _right, 1);
        _set_fingers(closed, _left, lw);
    }
    _weapon_fingers(_right, gl, true);
    if (hold.reloads || hold.inspected || two || lw < 0.5f) return;
    const bool oval = grip.support == GunGrip::OVAL;
    _weapon_fingers(_left, oval ? gy : -gl, false, oval);
    if (oval) _t694_curl(_left, GUARD_CURL, lw);
}

// Wherever the chest has turned it, the face is on the target.
void PoseMod::_face_target(const Hold& hold) {
    const Vec3 face = level(_skel->world_place().basis * _skel->global(_head).basis.z);
    if (length(face) < 0.1f || length(level(hold.way)) < 0.1f) return;
    const float off = yaw_between(face, hold.way) * hold.aw;
    for (const int bone : {_neck, _head}) _turn(bone, UP, 0.5f * off);
}

// The eye goes to the sights.
void PoseMod::_hold_head(const Hold& hold) {
    const float aw = hold.aw;
    _face_target(hold);
    _point(_neck, _head, UP + hold.way * 0.3f, 0.5f * aw);
    if (aw <= 0.01f || hold.pistol) return;
    if (held.get()->name == "ZG_RPG") {          // looks out below the tube
        _turn(_neck, hold.rt, -0.1f * aw);
        _turn(_head, hold.rt, -0.2f * aw);
        return;
    }
    const Vec3 sight = Humanoid::socket(held.get(), "Sight");
    const Vec3 eye = hold.gun * Vec3{0, (somewhere(sight) ? sight.y : 0.075f) + 0.015f, -0.15f};
    const Vec3 way = eye - (UP * 0.075f + hold.fw * 0.085f) - _wpos(_neck);
    if (length(way) > 0.02f && weapon != "smg") _point(_neck, _head, way, CHEEK_WELD * aw);
    _limit_head(unit(level(hold.gun.basis.z)), HEAD_ROLL_MAX, HEAD_PITCH_MAX, aw);
}

// How well hands, gun and shoulder meet: metres and degrees.
void PoseMod::_tell_hold(const Hold& hold) {
    const Vec3 gl = hold.gun.basis.x, gy = hold.gun.basis.y, gz = hold.gun.basis.z;
    const Vec3 rs = _wpos(_right.arm), ls = _wpos(_left.arm), butt = hold.at({0, hold.grip.butt_y, -hold.grip.stock}) - rs;
    const auto degrees = [](Vec3 a, Vec3 b) { return std::acos(std::clamp(dot(unit(a), unit(b)), -1.0f, 1.0f)) / PI_DEG; };
    const auto yaw = [](Vec3 a, Vec3 b) { return std::atan2(a.z * b.x - a.x * b.z, a.x * b.x + a.z * b.z) / PI_DEG; };
    const Vec3 chest = cross(UP, level(ls - rs)), hips = cross(UP, level(_wpos(_left.up_leg) - _wpos(_right.up_leg)));
    diag = {{"r_miss", length(_wpos(_right.hand) - hold.at(hold.wrist))}, {"l_miss", length(_wpos(_left.hand) - hold.left_wrist)},
            {"butt_fwd", dot(butt, gz)}, {"butt_up", dot(butt, gy)}, {"butt_lat", dot(butt, gl)}, {"butt_d", length(butt)},
            {"r_reach", length(_wpos(_right.hand) - rs)}, {"l_reach", length(_wpos(_left.hand) - ls)},
            {"r_elbow_dy", _wpos(_right.fore).y - rs.y}, {"l_elbow_dy", _wpos(_left.fore).y - ls.y},
            {"muzzle_pitch_deg", std::asin(std::clamp(gz.y, -1.0f, 1.0f)) / PI_DEG}, {"chest_twist_deg", yaw(hips, chest)},
            {"gun_vs_chest_deg", yaw(chest, gz)}, {"gun_head", length(hold.gun.origin - _wpos(_head))}};
    for (const Side* side : {&_right, &_left}) {
        const std::string of = side->left > 0 ? "l_" : "r_";
        const Vec3 hand = _wpos(side->hand), palm = _wpos(side->finger[MIDDLE][0]) - hand;
        diag[of + "wrist"] = degrees(hand - _wpos(side->fore), palm);
        diag[of + "twist"] = _rel_twist(side->fore, side->hand) / PI_DEG;
        diag[of + "curl"] = degrees(palm, _wpos(side->finger[MIDDLE][2]) - _wpos(side->finger[MIDDLE][1]));
        diag[side->left > 0 ? "gun_l_gap" : "gun_r_gap"] = length(hand + palm * 0.6f - (side->left > 0 ? hold.at(hold.grip.fore) : hold.gun.origin));
    }
}

// A line for each aimed long gun, with HOLD_DBG.
void PoseMod::_say_hold(const Hold& hold) const {
    static const bool told = !run::env("HOLD_DBG").empty();
    if (!told || hold.pistol || hold.aw <= 0.95f) return;
    const Vec3 rs = _wpos(_right.arm), butt = hold.at({0, hold.grip.butt_y, -hold.grip.stock}) - rs;
    say("HOLD %s ahead=%.3f butt-sh fw=%.3f up=%.3f rt=%.3f eye-up=%.3f sp2-sh fw=%.3f", weapon.c_str(),
        double(dot(hold.gun.origin - _wpos(_spine2), hold.fw)), double(dot(butt, hold.fw)), double(butt.y), double(dot(butt, hold.rt)),
        double(_wpos(_head).y - rs.y), double(dot(_wpos(_spine2) - rs, hold.fw)));
}
