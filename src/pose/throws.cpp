// A throw by a body that has no clip for it: back with the arm, a step, over, and the chest follows.
#include "characters/humanoid.h"

#include "pose/pose_mod.h"

#include <algorithm>

namespace {

constexpr float LETS_GO = 0.34f / 0.82f;         // of the throw

// Where the right hand is, seen from its shoulder: to the right, up, ahead; m of an arm of 0.7 m. And how far the chest turns.
struct Moment { float at; Vec3 hand; float twist; };         // twist: rad to the left
constexpr Moment KEYS[] = {{0,       {0.02f, -0.63f, 0.06f}, 0},
                           {0.26f,   {0.14f, 0.16f, -0.4f},  -0.62f},
                           {LETS_GO, {0.02f, 0.26f, 0.62f},  0.22f},
                           {0.72f,   {-0.38f, -0.3f, 0.4f},  0.52f},
                           {1,       {0.02f, -0.63f, 0.06f}, 0}};

float swell(float k) { return std::sin(PI * std::clamp(k, 0.0f, 1.0f)); }        // up to 1 half way, and down again

}  // namespace

void PoseMod::_throw_pose() {
    const float k = std::clamp(swing, 0.0f, 1.0f), w = smoothstep(0, 0.1f, k) * (1 - smoothstep(0.82f, 1, k));
    const Moment* a = KEYS;
    while (a + 2 < std::end(KEYS) && k > a[1].at) ++a;
    const float u = smoothstep(a->at, a[1].at, k), twist = w * lerp(a->twist, a[1].twist, u);
    const Vec3 hand = lerp(a->hand, a[1].hand, u);
    const float loads = swell(k / LETS_GO), follows = swell((k - LETS_GO) / (1 - LETS_GO));
    const Basis body = _body();
    const Vec3 fw = unit(body.z), rt = unit(-body.x), bow = cross(UP, fw);
    const auto turn = [&](int bone, float twists, float back, float over) {
        _turn(bone, UP, twists * twist);
        _turn(bone, bow, w * (over * follows - back * loads));
    };

    const bool steps = speed < 0.8f && !airborne && _left.foot >= 0 && _right.foot >= 0;
    const Vec3 left = _wpos(_left.foot), right = _wpos(_right.foot);
    if (steps) {
        const float back = smoothstep(0, 0.24f, k) * (1 - smoothstep(0.24f, LETS_GO, k)), front = smoothstep(0.26f, 0.6f, k) * (1 - smoothstep(0.8f, 1, k));
        _hips_world_shift((fw * (0.17f * front - 0.09f * back) - UP * ((0.025f + 0.04f * front) * swell(k / 0.92f)) + rt * (0.03f * back)) * w);
        turn(_hips, 0.42f, 0.08f, 0.16f);
    }
    turn(_spine, 0.38f, 0.12f, 0.24f), turn(_spine1, 0.45f, 0.05f, 0.1f), turn(_spine2, 0.28f, 0, 0);
    if (steps) {
        const float stride = smoothstep(0.1f, 0.36f, k) * (1 - smoothstep(0.8f, 0.98f, k)), heel = smoothstep(0.26f, 0.6f, k) * (1 - smoothstep(0.8f, 1, k));
        const float lift = 0.09f * swell((k - 0.1f) / 0.26f) + 0.06f * swell((k - 0.8f) / 0.18f);
        _t558_leg_ik(_left, left + (fw * 0.34f - rt * 0.04f) * stride + UP * lift);
        _t558_leg_ik(_right, right + (UP * 0.045f + fw * 0.03f) * heel);
    }

    const float size = _arm_length(_right) / 0.7f;
    _ik(_right.arm, _right.fore, _right.hand, _wpos(_right.arm) + (rt * hand.x + UP * hand.y + fw * hand.z) * size, rt + UP * (0.2f + 0.25f * loads) - fw * 0.3f, w);
    _orient_hand(_right, _wpos(_right.hand) - _wpos(_right.fore), rt, w);
    throw_socket = lerp(_wpos(_right.hand), _wpos(_right.finger[MIDDLE][0]), 0.7f);
    const Vec3 balance = rt * (0.12f * follows - 0.1f * loads) + UP * (0.02f * loads - 0.34f * follows) + fw * (0.56f * loads + 0.06f * follows);
    _ik(_left.arm, _left.fore, _left.hand, _wpos(_left.arm) + balance * size, UP * -0.6f - rt * 0.5f, w);
    _point(_neck, _head, UP + fw * 0.1f, 0.65f * w);
    _ws_relax(_left);
    if (k < LETS_GO) _set_fingers("pistol_aim", _right, w);
    else _ws_relax(_right);
}
