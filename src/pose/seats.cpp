// Bodies in seats and on saddles.
#include "characters/humanoid.h"

#include "pose/curls.h"
#include "pose/pose_mod.h"

#include <algorithm>

namespace {

// Both serve _seat_pose: the first closes the fingers of somebody with a hand target but no bar
// centre, the second, with much smaller numbers, leaves a passenger's hand nearly flat on his
// thigh.
constexpr Curl ROUND_A_STICK{{48, 62, 34}, {52, 64, 36}, {56, 66, 36}, {58, 66, 36}}, ON_A_THIGH{{14, 16, 8}, {12, 16, 8}, {12, 18, 8}, {14, 20, 8}};

}  // namespace

// On two wheels: over the bars, knees out, fingers round the grips. The rider leans against the roll.
void PoseMod::_ride_pose(Vec3 fw, Vec3 rt, Vec3 up) {
    // Origin and turn go back to rest, so nothing an earlier pose did to the hips is left; their
    // scale is kept. It comes first because spine and legs hang from them.
    if (_hips >= 0) {                            // the saddle holds them
        const Transform rest = (*_skel->bones)[size_t(_hips)].rest;
        _skel->set_pose(_hips, {rest.origin, quat(rest.basis), _skel->pose(_hips).scale});
    }
    const bool steers = car_hand_targets.size() == 2;
    _aim(_spine, _spine1, up + fw * (steers ? ride_torso_lean : 0.42f) - rt * (ride_lean * 0.3f), 0.9f);
    _aim(_spine2, _neck, up + fw * (steers ? ride_torso_lean * 0.65f : 0.35f), 0.6f);
    _aim(_neck, _head, up + fw * 0.15f - rt * (ride_lean * 0.4f), 0.7f);

    const Basis body = _body();
    for (const Side* side : {&_left, &_right}) {
        const size_t i = side->left > 0 ? 0 : 1;
        // The same outward direction twice: out is in the skeleton's space, which _aim takes;
        // out_in_world goes into the poles of _ik, whose targets lie in the world.
        const Vec3 out = -rt * side->left, out_in_world = body.x * side->left;
        // These aims shape the limbs even without targets. Where there is a target, _ik bends the
        // limb again at full weight: with a single foot target the left leg (index 0) follows it
        // and the right one keeps its aim.
        _aim(side->up_leg, side->leg, fw * 0.8f - up * 0.42f + out * 0.32f, 1);
        _aim(side->leg, side->foot, -up * 0.9f - fw * 0.28f + out * 0.06f, 1);
        _aim(side->foot, side->toe, fw * 0.9f - up * 0.1f, 0.8f);
        _aim(side->arm, side->fore, fw * 0.85f - up * 0.42f + out * 0.35f, 1);
        _aim(side->fore, side->hand, fw * 0.9f - up * 0.35f + out * 0.1f, 1);
        if (i < car_foot_targets.size()) {
            _ik(side->up_leg, side->leg, side->foot, car_foot_targets[i], body.z + out_in_world * ride_knee_out, 1);
            _orient_ride_foot(*side);
        }
        if (i < car_hand_targets.size()) {
            _ik(side->arm, side->fore, side->hand, car_hand_targets[i], -UP - out_in_world * 0.45f, 1);
            _ride_bar_grip(*side, i);
        }
    }
}

void PoseMod::_seat_pose(Vec3 fw, Vec3 rt, Vec3 up) {
    const float w = std::clamp(sit_k, 0.0f, 1.0f);
    // The same w blends all that follows: at sit_k 0.5 the thighs are aimed at weight 0.5 and the
    // spine at 0.45.
    if (w <= 0.01f) return;
    _aim(_spine, _spine1, up - fw * (0.27f + recline), w * 0.9f);
    if (recline > 0) _aim(_neck, _head, up + fw * (recline * 0.6f), w * 0.6f);

    const Basis body = _body();
    if (_head >= 0) {                            // who leans back still looks ahead
        const Vec3 face = _skel->world_place().basis * _skel->global(_head).basis.z;
        // atan2 gives the angle of the face above the body's own ahead, and the neck takes it
        // back: a face 0.2 rad too high comes down by 0.2 at w = 1, by 0.1 at w = 0.5.
        _turn(_neck, -body.x, -w * std::atan2(dot(face, body.y), dot(face, body.z)));
    }
    for (const Side* side : {&_left, &_right}) {
        const size_t i = side->left > 0 ? 0 : 1;
        const Vec3 out = -rt * side->left, out_in_world = body.x * side->left;
        _aim(side->up_leg, side->leg, fw + up * 0.06f + out * 0.08f, w);
        _aim(side->leg, side->foot, fw * 0.85f - up * 0.53f, w);
        _aim(side->foot, side->toe, fw * 0.6f + up * 0.25f, w * 0.8f);
        _aim(side->arm, side->fore, fw * 0.7f - up * 0.6f + out * 0.15f, w);
        _aim(side->fore, side->hand, fw + up * 0.35f - out * 0.25f, w);
        if (i < car_foot_targets.size())
            _ik(side->up_leg, side->leg, side->foot, car_foot_targets[i], body.z + out_in_world * 0.45f + UP * 0.15f, w);
        if (passenger) {                         // hands on the thighs
            // Read after the legs have been placed, so the hands land where the thighs are now. A
            // passenger rests them there even if hand targets are given.
            const Vec3 hip = _wpos(side->up_leg), knee = _wpos(side->leg), along = unit(knee - hip);
            _ik(side->arm, side->fore, side->hand, lerp(hip, knee, 0.5f) + UP * 0.095f, -UP + out_in_world * 0.5f - body.z * 0.3f, w);
            _orient_hand(*side, along - UP * 0.1f, -out_in_world, w);
            _t694_curl(*side, ON_A_THIGH, w);
        } else if (i < car_hand_targets.size()) {
            _ik(side->arm, side->fore, side->hand, car_hand_targets[i], -UP - out_in_world * 0.45f - body.z * 0.1f, w);
            if (car_bar_centres.empty()) _t694_curl(*side, ROUND_A_STICK, w);         // else wheel.cpp does it
        }
    }
}

// Fingers run over the front of the grip and back below it, the thumb comes from behind.
void PoseMod::_ride_bar_grip(const Side& side, size_t index) {
    const Basis body = _body();
    const Vec3 F = unit(body.z), U = unit(body.y), L = unit(body.x);
    _orient_hand(side, F - U * 0.1f, -L * side.left);
    if (index >= car_bar_centres.size()) return;
    // Waypoints round the bar's axis in m, one for each joint. A finger heads for 2.5 cm ahead of
    // the axis, then 2.5 cm below it, then 1.2 cm behind it.
    constexpr struct { float ahead, up; } FINGER[3] = {{0.025f, -0.003f}, {0.01f, -0.025f}, {-0.012f, -0.018f}},
                                          OPPOSITE[3] = {{-0.02f, 0.002f}, {-0.012f, -0.02f}, {0.006f, -0.018f}};
    const Vec3 centre = car_bar_centres[index];
    for (const Finger finger : {INDEX, MIDDLE, RING, PINKY, THUMB}) {
        const int* const joints = side.finger[finger];
        if (joints[0] < 0) continue;
        // The point on the bar's axis beside this finger's root: a root 3 cm left of the centre
        // gets a point 3 cm left. So the fingers close side by side and do not crowd together at
        // the centre.
        const Vec3 level_with_it = centre + L * dot(_wpos(joints[0]) - centre, L);
        // From root to tip, since each turn moves the joints beyond it and _wpos has to see that.
        for (int j = 0; j < 3; ++j) {
            const auto [ahead, up] = (finger == THUMB ? OPPOSITE : FINGER)[j];
            _point(joints[j], joints[j + 1], level_with_it + F * ahead + U * up - _wpos(joints[j]));
        }
    }
}

// As at rest, toes a little outward.
void PoseMod::_orient_ride_foot(const Side& side) {
    if (side.foot < 0) return;
    const auto& bones = *_skel->bones;
    Transform rest;
    // Parents multiply from the left until the root, whose parent is negative; what remains is the
    // foot's rest in the skeleton's space.
    for (int bone = side.foot; bone >= 0; bone = bones[size_t(bone)].parent) rest = bones[size_t(bone)].rest * rest;
    _set_turn(side.foot, turn_about(_to_skel(_body().y), 0.045f * side.left) * quat(rest.basis));
    if (side.toe < 0) return;
    BonePose toe = _skel->pose(side.toe);
    toe.rotation = quat(bones[size_t(side.toe)].rest.basis);
    _skel->set_pose(side.toe, toe);
}
