// Arms at rest, twisted no further than arms twist, and stretched out behind a pistol.
#include "characters/humanoid.h"
#include "pose/curls.h"
#include "pose/directions.h"
#include "pose/gun_hold.h"

#include "platform/run.h"

#include <algorithm>

namespace {

constexpr float WRIST_TWIST = 0.7f, ELBOW_TWIST = 1.13f;         // rad kept there; more goes up the arm
constexpr float FOREARM_SHARE = 0.55f;           // of a wrist's twist that the forearm really makes

// An arm that hangs: how far from the body, how bent, and how clear of the thigh.
struct Hanging {
    float out, bent, clear;                      // rad, rad, m
};
constexpr Hanging EASY{11 * PI_DEG, 12 * PI_DEG, 0.08f}, SLIM{10 * PI_DEG, 15 * PI_DEG, 0.07f};
constexpr Curl LOOSE{{16, 20, 10}, {20, 24, 12}, {22, 26, 12}, {24, 28, 12}};

}  // namespace

void PoseMod::_t694_unwrap(const Side& side) {
    if (side.fore < 0 || side.hand < 0) return;
    _share_twist(side.fore, side.hand, beyond(_rel_twist(side.fore, side.hand), WRIST_TWIST));
    _share_twist(side.arm, side.fore, beyond(_rel_twist(side.arm, side.fore), ELBOW_TWIST));
}

void PoseMod::_t696_spread_forearm(const Side& side) {
    static const bool off = run::env_set("ZG_NO_T696_SPREAD");
    if (off || side.fore < 0 || side.hand < 0) return;
    const float twist = _rel_twist(side.fore, side.hand);
    if (std::abs(twist) >= 0.02f) _share_twist(side.fore, side.hand, twist * FOREARM_SHARE);
}

void PoseMod::_t696_spread_both() {
    _t696_spread_forearm(_right);
    _t696_spread_forearm(_left);
}

// Whoever stands about with empty hands lets the arms hang, unless he does something with them: shades his eyes, props a hand on
// his hip. Walking takes over from 1 m/s on.
void PoseMod::_t721_relaxed_idle_arms(float dt) {
    static const bool off = run::env_set("ZG_NO_T721");
    if (off) return;
    const float stands = std::clamp(1 - (speed - 0.15f) / 0.85f, 0.0f, 1.0f);
    _arms_hang = approach(_arms_hang, stands, dt * (stands > _arms_hang ? 3 : 6));         // whoever stops in a run swings out first
    if (hum->act_t >= 0 || sitting || swimming || airborne || riding > 0 || sd_lay > 0.01f || acro_k > 0.2f || canopy > 0.1f ||
        skydiving > 0.1f || zombie > 0.1f || aim_w > 0.15f || (held && !weapon.empty()))
        return void(_arms_hang = 0);             // they sink slowly after that
    const float idle = smoothstep(0, 1, _arms_hang) * (act.empty() ? 1 : 1 - act_w);
    if (idle < 0.05f) return;
    const Basis body = _body();
    const Vec3 fw = unit(level(body.z));
    const Hanging& hangs = hum->kind == "tb_roxy" ? SLIM : EASY;
    for (const Side* side : {&_left, &_right}) {
        const Vec3 out = unit(level(body.x)) * side->left, at = _wpos(side->arm);
        const Vec3 upper = _wpos(side->fore) - at, lower = _wpos(side->hand) - _wpos(side->fore);
        if (length(upper) < 0.01f || length(lower) < 0.01f) continue;
        const float w = idle * smoothstep(0.75f, 0.9f, -unit(lower).y);
        if (w < 0.05f) continue;
        _point(side->arm, side->fore, toward(unit(upper), unit(UP * -0.96f + out * std::sin(hangs.out) + fw * 0.08f), w), w);

        const Vec3 fore = unit(_wpos(side->hand) - _wpos(side->fore));
        if (const Vec3 hinge = cross(fore, fw); length(hinge) > 0.05f)
            _point(side->fore, side->hand, toward(fore, turn_about(unit(hinge), hangs.bent) * fore, w), w);

        const Vec3 hip = _wpos(side->up_leg), thigh = side->leg < 0 ? hip : lerp(hip, _wpos(side->leg), 0.35f), hand = _wpos(side->hand);
        const float clear = dot(hand - thigh, out);
        if (clear < hangs.clear) {
            const Vec3 now = unit(_wpos(side->fore) - at);
            const float more = std::clamp((hangs.clear - clear) / std::max(length(hand - at), 0.2f), 0.0f, 0.25f);
            _point(side->arm, side->fore, toward(now, unit(now + out * more), w), w);
        }
        _orient_hand(*side, UP * -0.88f + fw * 0.18f, out * -0.75f + fw * 0.15f, w);
        _t694_curl(*side, LOOSE, 0.8f * w);
    }
}

// Each joint points further from where the finger begins toward the palm.
void PoseMod::_t694_curl(const Side& side, const Curl& curl, float w) {
    if (w <= 0.001f || side.finger[INDEX][0] < 0 || side.finger[PINKY][0] < 0) return;
    const Vec3 hand = _wpos(side.hand), row = _wpos(side.finger[INDEX][0]) - _wpos(side.finger[PINKY][0]);
    constexpr struct { Finger finger; Vec3 Curl::*bends; } DIGITS[] = {
        {INDEX, &Curl::index}, {MIDDLE, &Curl::middle}, {RING, &Curl::ring}, {PINKY, &Curl::pinky}};
    for (const auto& digit : DIGITS) {
        const int* const joints = side.finger[digit.finger];
        const Vec3 bends = curl.*digit.bends * PI_DEG;
        if (joints[0] < 0 || joints[3] < 0 || bends == Vec3{}) continue;
        const Vec3 f = unit(_wpos(joints[0]) - hand), r = unit(without(row, f));
        const Vec3 palm = cross(r, f) * -side.left;
        float sum = 0;
        int joint = 0;
        for (const float bend : {bends.x, bends.y, bends.z}) {
            sum += bend;
            _point(joints[joint], joints[joint + 1], f * std::cos(sum) + palm * std::sin(sum), w);
            ++joint;
        }
    }
}

// Both arms stretched alike, between chest and eyes.
Transform PoseMod::_t693_pistol_isosceles(const Hold& hold, Vec3 wrist) const {
    const Vec3 rs = _wpos(_right.arm), ls = _wpos(_left.arm), middle = (rs + ls) * 0.5f, head = _wpos(_head);
    const auto reach_of = [&](const Side& side) { return length(_wpos(side.fore) - _wpos(side.arm)) + length(_wpos(side.hand) - _wpos(side.fore)); };
    const float right_arm = reach_of(_right), left_arm = reach_of(_left), reach = std::min(right_arm, left_arm);

    Vec3 aim = length(hold.target - middle) < 0.01f ? hold.fw : unit(hold.target - middle);
    if (length(level(aim)) > 0.01f) {
        aim = turn_about(UP, -beyond(yaw_between(hold.fw, aim), GUN_CONE)) * aim;
    }
    const Vec3 way = toward(unit(hold.fw * 0.94f - UP * 0.18f), aim, hold.aw);
    const Vec3 face = head + hold.fw * 0.09f;
    const float nearest = std::max(0.3f, 0.58f * reach);
    const float farthest = std::max(nearest, 0.9f * reach);
    const float far = std::clamp(lerp(std::max(nearest, 0.64f * reach), std::min(0.86f * reach, 0.64f), hold.aw), nearest, farthest);

    Vec3 grip = middle + way * far;
    grip.y = lerp(lerp(middle.y, _wpos(_spine2).y, 0.4f), head.y, hold.aw);
    grip += way * std::max(0.0f, nearest - dot(grip - face, way));
    const Basis frame = gun_frame(way, hold.grip.bore_pitch);
    for (int i = 0; i < 4; ++i) {                // nearer, until both hands reach it
        const float beyond = std::max(length(grip + frame * wrist - rs) - 0.95f * right_arm,
                                      length(grip + frame * PISTOL_SUPPORT - ls) - 0.95f * left_arm);
        const float room = dot(grip - face, way) - nearest;
        if (beyond <= 0 || room <= 0.001f) break;
        grip -= way * std::min(beyond, room);
    }
    return {frame, grip};
}

// A long gun carried low turns across the body just as far as the left hand needs to reach its fore-end.
Vec3 PoseMod::_t694_ready_reach(const Hold& hold, Vec3 way, Vec3 base, float reach) {
    const GunGrip& grip = hold.grip;
    const Vec3 ls = _wpos(_left.arm);
    const float arm = length(_wpos(_left.fore) - ls) + length(_wpos(_left.hand) - _wpos(_left.fore));
    const auto turned = [&](Vec2 by) { return unit(way - hold.rt * by.x - UP * by.y); };
    const auto beyond_reach = [&](Vec3 dir) {
        const Basis frame = gun_frame(dir, grip.bore_pitch);
        const Vec3 fore = base - frame * Vec3{0, grip.butt_y, -reach} + frame * grip.fore;
        const Vec3 wrist = grip.support == GunGrip::VERTICAL ? Vec3{0.025f, -0.045f, -0.095f} : Vec3{grip.support_x, -0.041f, -0.045f};
        return length(fore + frame * wrist - ls) - 0.955f * arm - 0.05f;
    };
    Vec2 best;
    float least = 1e9f;
    for (int lower = 0; lower < 4; ++lower)
        for (int across = 0; across < 7; ++across) {
            const Vec2 tried{0.12f * float(across), 0.15f * float(lower)};
            const float cost = 20 * std::max(beyond_reach(turned(tried)), 0.0f) + tried.x + 1.5f * tried.y;
            if (cost < least) least = cost, best = tried;
        }
    _ready_turn = lerp(_ready_turn, best, hold.first ? 1 : std::min(1.0f, hold.dt * 4));       // steps far apart must not show
    return turned(_ready_turn);
}
