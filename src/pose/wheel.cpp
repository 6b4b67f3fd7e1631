// Hands on a steering wheel, after everything else has moved the body.
#include "characters/humanoid.h"

#include "platform/run.h"

#include "core/marks.h"
#include "pose/curls.h"
#include "pose/pose_mod.h"

#include <algorithm>

namespace {

constexpr float EASY = 0.92f;                    // of an arm's length: as far as one reaches without stretching
constexpr float BELOW_SHOULDER = 0.12f, MOST_LOWERED = 0.13f;          // m: nobody steers above his shoulders

constexpr Curl ROUND_THE_RIM{{58, 72, 40}, {62, 74, 42}, {64, 76, 42}, {66, 76, 42}};

}  // namespace

float PoseMod::_arm_length(const Side& side) const {
    return length(_wpos(side.fore) - _wpos(side.arm)) + length(_wpos(side.hand) - _wpos(side.fore));
}

void PoseMod::_t562_wheel_reseat() {
    static const bool leans = run::env_set("T566_REACHLEAN"), as_given = run::env_set("T565_NOWHEELFIT");
    const Node* const item = held.get();
    if ((!sitting && !at_bar) || passenger || car_hand_targets.size() != 2 || sit_k <= 0.01f || (item && item->visible)) return;
    hum->mark(marks::REACH_GAP, _t566_reach_gap());    // by this the driver's seat slides forward

    const Basis body = _body();
    if (leans) _t566_reach_lean(body.z);
    for (const Side* side : {&_left, &_right}) {
        _ik_pole_mem.erase(side->arm);           // what bent the arm before has no say here
        if (car_bar_centres.size() == 2 && riding <= 0 && !as_given) {
            _grip_rim(*side);
            continue;
        }
        const Vec3 given = car_hand_targets[side->left > 0 ? 0 : 1], target = as_given ? given : _t565_wheel_fit(*side, given, body.z);
        _ik(side->arm, side->fore, side->hand, target, -UP - body.x * (0.45f * side->left) - body.z * 0.1f, std::clamp(sit_k, 0.0f, 1.0f));
    }
}

// Beside the middle of the wheel; lower on its rim where that is too high for the arm.
void PoseMod::_grip_rim(const Side& side) {
    constexpr float PALM = 0.08f, THICK = 0.022f;            // m from the wrist to the rim; from the rim to the palm
    const Basis body = _body();
    const float w = std::clamp(sit_k, 0.0f, 1.0f);
    const Vec3 middle = lerp(car_bar_centres[0], car_bar_centres[1], 0.5f), ahead = unit(body.z), out = unit(body.x) * side.left;
    const float radius = length(car_bar_centres[0] - middle), low = std::clamp(middle.y - (_wpos(side.arm).y - BELOW_SHOULDER), 0.0f, 0.7f * radius);
    const Vec3 rim = middle + out * std::sqrt(radius * radius - low * low) - UP * low - ahead * (0.35f * low), along = unit(ahead + UP * 0.2f);
    _ik(side.arm, side.fore, side.hand, rim - along * PALM + out * THICK, -UP + out * 0.35f - ahead * 0.1f, w);
    _orient_hand(side, along, UP - ahead * 0.2f, w);
    _t694_curl(side, ROUND_THE_RIM, w);
}

// By how much the farther hand misses the wheel, in m.
float PoseMod::_t566_reach_gap() const {
    float gap = 0;
    for (const Side* side : {&_left, &_right})
        gap = std::max(gap, length(car_hand_targets[side->left > 0 ? 0 : 1] - _wpos(side->arm)) - EASY * _arm_length(*side));
    return gap;
}

// Bends forward just as far as it takes.
void PoseMod::_t566_reach_lean(Vec3 forward) {
    const Vec3 up = _to_skel(UP), ahead = _to_skel(forward);
    for (const auto& [bone, child] : {std::pair(_spine, _spine1), std::pair(_spine1, _spine2)}) {
        if (_t566_reach_gap() <= 0) return;
        if (bone < 0 || child < 0) continue;
        const Vec3 now = unit(_skel->global(child).origin - _skel->global(bone).origin);
        const auto leaning = [&](float m) { return unit(up * (1 - m) + ahead * (dot(now, ahead) + 1.2f * m)); };
        float low = 0, high = 1;
        for (int i = 0; i < 5; ++i) {
            const float m = (low + high) / 2;
            _aim(bone, child, leaning(m), 1);
            (_t566_reach_gap() > 0 ? low : high) = m;
            _aim(bone, child, now, 1);
        }
        _aim(bone, child, leaning(high), 1);
    }
}

// Lower where it is too high for the arm, nearer where it is too far.
Vec3 PoseMod::_t565_wheel_fit(const Side& side, Vec3 target, Vec3 forward) const {
    const float arm = _arm_length(side);
    if (arm < 0.02f || !somewhere(target)) return target;
    const Vec3 shoulder = _wpos(side.arm);
    const float lowered = std::clamp(target.y - (shoulder.y - BELOW_SHOULDER), 0.0f, MOST_LOWERED);
    target -= UP * lowered + forward * (0.35f * lowered);
    const Vec3 way = target - shoulder;
    return length(way) > 0.88f * arm ? shoulder + unit(way) * (0.88f * arm) : target;
}
