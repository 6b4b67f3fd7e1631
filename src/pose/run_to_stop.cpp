// The player's stop out of a run: what carries him stands still from the moment in which he does.
#include "characters/humanoid.h"

#include "platform/body.h"
#include "platform/print.h"

#include "pose/pose_mod.h"

#include <algorithm>

namespace {

constexpr const char* CLIP = "mx_run_to_stop";
constexpr float STANDS = 0.12f;                  // s into it
constexpr float MOST_TILT = 5 * PI / 180;        // rad of his back
constexpr float LETS_GO = 0.25f;                 // s in which his back and legs go on from where they were held

}  // namespace

void PoseMod::_stop_hold_bones(float dt) {
    constexpr const char* HELD[] = {"Hips", "Spine", "Spine1", "Spine2", "Neck", "LeftUpLeg", "LeftLeg", "LeftFoot", "LeftToeBase", "RightUpLeg", "RightLeg", "RightFoot", "RightToeBase"};
    if (hum->act_clip != CLIP) return _stop_let_go(dt);
    if (hum->act_t < STANDS) return _stop_hold.clear();
    if (_stop_hold.empty()) {
        say("T532_HOLD_BONES enter at=%.2f", double(hum->act_t));
        for (const char* name : HELD)
            if (const int bone = _bone(name); bone >= 0) _stop_hold.push_back({bone, _skel->global(bone)});
        say("T532_HOLD_BONES n=%d at=%.2f", int(_stop_hold.size()), double(hum->act_t));
    }
    _stop_gone = 0;
    for (const auto& [bone, place] : _stop_hold) _skel->hold(bone, place);
}

void PoseMod::_stop_let_go(float dt) {
    if (_stop_hold.empty()) return;
    if (_stop_gone == 0) _skel->release_holds();
    _stop_gone += dt;
    const float k = 1 - smoothstep(0, LETS_GO, _stop_gone);
    for (const auto& [bone, place] : _stop_hold) {
        _set_turn(bone, slerp(_turn_of(bone), quat(place.basis), k));
        if (bone != _hips) continue;
        BonePose pose = _skel->pose(bone);
        pose.position = lerp(pose.position, place.origin, k);
        _skel->set_pose(bone, pose);
    }
    if (k <= 0) _stop_hold.clear();
}

// Both feet stay where they stood then, whatever moves the rest of him.
void PoseMod::_stop_plant_ik() {
    if (hum->act_clip != CLIP) return _stop_forget();
    if (hum->act_t < STANDS) return;
    for (const Side* side : {&_left, &_right}) {
        if (side->foot < 0) continue;
        Vec3& plant = _stop_plant[side == &_right];
        const Vec3 foot = _wpos(side->foot);
        if (!somewhere(plant)) plant = foot;
        _t558_leg_ik(*side, {plant.x, foot.y, plant.z});
    }
}

void PoseMod::_stop_forget() { _stop_plant[0] = _stop_plant[1] = NOWHERE; }

// Whatever has moved him since, he goes back there, unless something stands in his way by now.
void PoseMod::_stop_follow_root() {
    constexpr float TOLD = 0.05f, ELSEWHERE = 0.3f;          // m: further than that he was put on purpose
    Body* const body = dynamic_cast<Body*>(hum->parent());
    if (!body || hum->act_clip != CLIP || !somewhere(_stop_plant[0]) || !somewhere(_stop_plant[1])) return;
    const Vec3 off = level(_wpos(_left.foot) - _stop_plant[0] + _wpos(_right.foot) - _stop_plant[1]) / 2;
    if (length(off) < 0.001f) return;
    if (length(off) > ELSEWHERE) return _stop_forget();
    body->push(-off);
    body->velocity = UP * body->velocity.y;
    if (length(off) > TOLD) say("T529_FOLLOW err=%.3f body=%s", double(std::round(length(off) * 200) / 200), body->name.c_str());
}

// He doesn't lean back further than a man who stands.
void PoseMod::_stop_upright_ik() {
    if (hum->act_clip != CLIP || sitting || riding > 0 || swimming || _hips < 0 || _neck < 0) return;
    const bool early = hum->act_t < STANDS;
    const Vec3 up = unit(_body().y);
    for (int round = 0; round < (early ? 12 : 8); ++round) {
        const Vec3 back = _wpos(_neck) - _wpos(_hips), axis = cross(unit(back), up);
        const float tilt = std::atan2(length(axis), dot(unit(back), up)), too_far = tilt - MOST_TILT;
        if (too_far <= 0 || length(axis) < 0.05f) return;
        if (_stop_hold.empty()) _turn(_hips, unit(axis), too_far * (early ? 0.35f : 0.9f));
        const bool spine = early || !_stop_hold.empty();
        _turn(_spine, unit(axis), too_far * (spine ? 0.7f : 0.35f));
        _turn(_spine1, unit(axis), too_far * (spine ? 0.45f : 0.2f));
        _turn(_spine2, unit(axis), too_far * 0.25f);
    }
}
