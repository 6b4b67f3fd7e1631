// The body below everything else: how it stands, leans, strides and carries what is no gun.
#include "characters/humanoid.h"

#include "platform/run.h"

#include "pose/directions.h"
#include "pose/pose_mod.h"

#include <algorithm>

namespace {

constexpr float LEAN_MOST = 0.17453f;            // rad forward of upright: 10 degrees

}  // namespace

// Order matters: the legs and trunk are settled first, since the arms posed afterwards hang from
// them. One arm branch runs per call, and a seat or saddle takes precedence over the kind of
// model.
void PoseMod::_body_mods(float) {
    const Basis body = _body();
    const Vec3 fw = _to_skel(body.z), rt = _to_skel(-body.x), up = _to_skel(UP), own_up = _to_skel(body.y);

    if (sd_lay > 0.01f)                          // legs straight along the body, toes pointed
        for (const Side* side : {&_left, &_right}) {
            _aim(side->up_leg, side->leg, -own_up - rt * (0.08f * side->left) + fw * 0.12f, sd_lay);
            _aim(side->leg, side->foot, -own_up + fw * 0.05f, sd_lay);
            _aim(side->foot, side->toe, -own_up * 0.4f + fw * 0.6f, sd_lay * 0.8f);
        }
    _air_pose();
    const bool on_feet = !swimming && !sitting && riding <= 0 && sd_lay <= 0.01f;
    // Poses that lean on purpose are left out. The lean is measured against the body's own up, the
    // gait below against the world's.
    if (on_feet && zombie <= 0.01f && aim_w < 0.25f && skydiving < 0.15f && canopy < 0.15f) _cap_lean(fw, own_up);
    if (on_feet && !airborne && hum->act_t < 0) _narrow_gait(up);

    if (sitting && riding > 0) _ride_pose(fw, rt, up);
    else if (sitting) _seat_pose(fw, rt, up);
    else if (hum->tb) _tb_pose(fw, rt, up);
    else _single_arms(fw, rt, up), _act_pose();
}

void PoseMod::_cap_lean(Vec3 fw, Vec3 bu) {
    if (_hips < 0 || _neck < 0) return;
    const Vec3 torso = _skel->global(_neck).origin - _skel->global(_hips).origin, hinge = cross(bu, fw);
    // Angle of the hip-to-neck line from the body's up, positive forwards. A torso at 20 degrees
    // gives an excess of 10.
    const float excess = std::atan2(dot(torso, fw), dot(torso, bu)) - LEAN_MOST;
    if (excess <= 0 || length(hinge) <= 0.001f) return;
    // The two shares add up to 1.1, as joints above the hips swing the hip-to-neck line by less
    // than they turn. At 10 degrees of excess that is 6.5 here and 4.5 on the next joint.
    _rot_local(_spine, hinge, -excess * 0.65f);
    _rot_local(_spine1, hinge, -excess * 0.45f);
    if (_head < 0 || _head_top < 0) return;
    // Read after the spine has turned, since that tipped the head back too. The neck makes good
    // just the backward tilt, and no more than the spine took: with 10 degrees of excess, a crown
    // 5 degrees back is brought forward by 5, one 20 degrees back by 11.
    const Vec3 crown = _skel->global(_head_top).origin - _skel->global(_head).origin;        // nor does he look at the sky then
    _rot_local(_neck, hinge, std::clamp(-std::atan2(dot(crown, fw), dot(crown, bu)), 0.0f, 1.1f * excess));
}

// People set their feet almost in one line.
void PoseMod::_narrow_gait(Vec3 up) {
    static const bool off = run::flag("--nogait");
    // Nothing below 0.4 m/s, so a standing man keeps his stance; full from 1.2 m/s on.
    const float k = std::clamp((speed - 0.4f) / 0.8f, 0.0f, 1.0f) * (1 - acro_k);
    if (off || k <= 0.01f || _left.foot < 0 || _right.foot < 0) return;
    const Vec3 left = _skel->global(_left.up_leg).origin, right = _skel->global(_right.up_leg).origin, middle = (left + right) * 0.5f;
    // World length of one skeleton unit. The widths below are in metres and are divided by it: at
    // 0.01 m per unit, 0.105 m becomes 10.5 units.
    const float metre = length(_skel->world_place().basis * unit(left - right));
    const float half = (0.09f + 0.015f * (1 - std::clamp((speed - 2) / 3, 0.0f, 1.0f))) / std::max(metre, 0.0001f);
    for (const Side* side : {&_left, &_right}) {
        const Vec3 hip = _skel->global(side->up_leg).origin, foot = _skel->global(side->foot).origin;
        Vec3 out = hip - middle;
        out = unit(out - up * dot(out, up));
        // How far the foot lies outside its line, 10.5 cm from the middle up to 2 m/s and 9 cm
        // from 5 m/s. Feet already inside are left alone, never pushed out.
        const float excess = dot(foot - middle, out) - half;
        if (excess <= 0.005f) continue;
        const Vec3 leg = foot - hip, wanted = leg - out * excess;
        // The whole leg turns at the hip, so the bend of the knee stays as the clip made it.
        _rot_local(side->up_leg, cross(leg, wanted), angle(leg, wanted) * k);
    }
}

// Clips move the arms of rigged bodies; what they hold may say otherwise.
void PoseMod::_tb_pose(Vec3 fw, Vec3 rt, Vec3 up) {
    // Returns before the act, which would otherwise pull the hands off the gun.
    if (_holds_gun()) {
        if (!_late_gun) _c436_tb_gun();
        return;
    }
    if (weapon == "grenade" || weapon == "molotov") {
        if (Node* const item = held.get()) item->visible = swing <= 0 || swing < throw_release;
        // Here the clip makes the throw, so the arm is left alone and just the point in the palm
        // is noted, 70% of the way from the wrist joint to the middle finger.
        if (swing > 0 && mocap_throw) throw_socket = lerp(_wpos(_right.hand), _wpos(_right.finger[MIDDLE][0]), 0.7f);
        else if (swing > 0) _throw_pose();
    } else if (weapon == "phone") {
        _phone_pose(fw, rt, up);
    } else if (weapon == "bat") {
        // The other way round than below: the act first, then the bat, so that the grip has the
        // last word on the arms.
        _act_pose();
        return _hold_bat(false);
    } else {
        if (zombie > 0 && hum->act_t < 0) _shamble(fw, rt, up);
        if (swing > 0) _punch(fw, rt, up);
    }
    _act_pose();
}

// At the right ear, the head a little towards it.
void PoseMod::_phone_pose(Vec3 fw, Vec3 rt, Vec3 up) {
    // Before the hand, whose target is measured from the head's place after this tilt.
    _aim(_neck, _head, up + fw * 0.25f + rt * 0.12f, 0.6f);
    const Basis body = _body();
    const Vec3 ahead = unit(body.z), right = unit(-body.x);
    _ik(_right.arm, _right.fore, _right.hand, _wpos(_head) + right * 0.135f + ahead * 0.1f - UP * 0.045f, right * 0.5f - UP + ahead * 0.2f, 1);
    _orient_hand(_right, UP * 0.85f - ahead * 0.4f, UP * -0.4f - ahead * 0.85f);
}

void PoseMod::_punch(Vec3 fw, Vec3 rt, Vec3 up) {
    // Rises from 0 to 1 at half the swing and falls back to 0. The forearm is weighted by it and
    // so eases out of its former pose and back, while the upper arm is held at full weight
    // throughout.
    const float k = std::sin(swing * PI);
    _aim(_right.arm, _right.fore, fw * (0.4f + k) + rt * 0.25f - up * (0.4f - 0.4f * k), 1);
    _aim(_right.fore, _right.hand, fw, k);
}

// Arms ahead, each bobbing at its own pace, and a head that hangs.
void PoseMod::_shamble(Vec3 fw, Vec3 rt, Vec3 up) {
    const float sway = std::sin(t * 1.3f + zombie_ph);
    _aim(_spine2, _neck, up + fw * 0.42f + rt * (0.08f * sway), zombie * 0.7f);
    _aim(_neck, _head, up + fw * 0.5f + rt * (0.35f * sway), zombie * 0.6f);
    for (const Side* side : {&_left, &_right}) {
        // 2.1 against 1.7 rad/s, so the arms never settle into a common beat; zombie_ph sets one
        // walker apart from another.
        const float bob = side->left > 0 ? std::sin(t * 2.1f + zombie_ph) : std::sin(t * 1.7f + zombie_ph + 1);
        _aim(side->arm, side->fore, fw - rt * (0.18f * side->left) + up * (0.05f + 0.08f * bob), zombie * 0.9f);
        _aim(side->fore, side->hand, fw - up * 0.25f, zombie * 0.85f);
    }
}

// The single model has no clips for its arms: they swing against its legs.
void PoseMod::_single_arms(Vec3 fw, Vec3 rt, Vec3 up) {
    // By the clock alone, for when he hardly moves or a leg joint is missing.
    float swings = std::sin(t * (2 + speed * 1.3f)) * std::clamp(speed / 5, 0.1f, 1.0f);
    if (speed > 0.3f && _left.up_leg >= 0 && _right.up_leg >= 0 && _left.leg >= 0 && _right.leg >= 0) {
        const auto thigh = [&](const Side& side) { return unit(_skel->global(side.leg).origin - _skel->global(side.up_leg).origin); };
        // Positive with the left leg in front. Thighs at 0.3 and -0.3 give 0.3, thus 0.71 of a
        // full swing, halved at 1 m/s. upper() then sends the left arm back and the right one
        // forward.
        const float ahead = (dot(thigh(_left), fw) - dot(thigh(_right), fw)) * 0.5f;
        swings = std::clamp(ahead / 0.42f, -1.0f, 1.0f) * std::clamp(speed / 2, 0.25f, 1.0f);
    }
    const float runs = std::clamp((speed - 1.9f) / 2.6f, 0.0f, 1.0f), reach = 0.38f + 0.5f * runs;
    const auto upper = [&](const Side& side) {
        return -up - rt * ((0.12f + 0.06f * runs) * side.left) - fw * (swings * reach * side.left);
    };
    const auto lower = [&](const Side& side) {
        // The last term bends only the arm that is swinging forward; it is 0 for the one going
        // back.
        const float bent = 0.3f + 0.85f * runs + std::max(0.0f, -swings * side.left) * (0.35f + 0.4f * runs);
        return -up * (1 - 0.85f * runs) + fw * bent + rt * (0.28f * runs * side.left);
    };
    const auto hang = [&](const Side& side) {
        if (airborne) return;
        _aim(side.arm, side.fore, upper(side), 1);
        _aim(side.fore, side.hand, lower(side), 1);
    };

    if (airborne)
        for (const Side* side : {&_left, &_right}) _aim(side->arm, side->fore, -rt * side->left + up * 0.6f, 0.7f);
    else if (speed > 0.3f) _rot_local(_spine1, up, -swings * 0.1f * (0.4f + runs));
    // Ahead of the weapons, so that whichever needs the left hand can take it from here.
    hang(_left);

    if (weapon == "pistol" || weapon == "smg") {
        const Vec3 aim = _to_skel(aim_dir);
        const float w = std::max(aim_w, weapon == "smg" ? 0.25f : 0.0f);
        // Below full weight the aim is blended over what lies beneath, so the arm needs its
        // hanging pose first.
        if (w < 1) hang(_right);
        _aim(_spine2, _neck, up + aim * 0.15f, w * 0.5f);
        _aim(_right.arm, _right.fore, aim, w);
        _aim(_right.fore, _right.hand, aim, w);
        if (weapon == "smg" || aim_w > 0.5f) {
            _aim(_left.arm, _left.fore, aim * 0.75f + rt * 0.75f - up * 0.15f, w);
            _aim(_left.fore, _left.hand, aim * 0.6f + rt * 0.9f, w);
        }
        _aim(_neck, _head, up + aim * 0.25f, w * 0.6f);
    } else if (weapon == "grenade" || weapon == "molotov") {
        if (Node* const item = held.get()) item->visible = swing <= 0 || swing < throw_release;
        if (swing > 0) _throw_pose();
        else hang(_right);
    } else if (weapon == "phone") {
        _phone_pose(fw, rt, up);
    } else if (weapon == "bat") {
        _hold_bat(false);
    } else if (swing > 0) {
        _punch(fw, rt, up);
    } else {
        hang(_right);
    }
}
