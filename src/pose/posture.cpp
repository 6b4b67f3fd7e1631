// How a body holds itself in the air.
#include "pose/pose_mod.h"

#include <algorithm>

// Free fall: arched, arms and legs spread. Below a canopy: upright, hands at the toggles. Directions are (right, up, forward).
void PoseMod::_air_pose() {
    const float open = std::clamp(canopy, 0.0f, 1.0f), falls = std::clamp(skydiving, 0.0f, 1.0f) * (1 - 0.85f * open);
    if (std::max(open, falls) < 0.02f || _hips < 0) return;
    const Basis body = _body();
    const Vec3 R = _to_skel(-body.x), U = _to_skel(body.y), F = _to_skel(body.z);
    const auto aim = [&](int bone, int child, Vec3 way, float w) { _aim(bone, child, R * way.x + U * way.y + F * way.z, w); };
    const auto limbs = [&](Vec3 upper, Vec3 lower, Vec3 thigh, Vec3 shin, const float (&w)[4], float k) {
        for (const Side* side : {&_left, &_right}) {
            const auto own = [&](Vec3 way) { return Vec3{-way.x * side->left, way.y, way.z}; };
            aim(side->arm, side->fore, own(upper), w[0] * k);
            aim(side->fore, side->hand, own(lower), w[1] * k);
            aim(side->up_leg, side->leg, own(thigh), w[2] * k);
            aim(side->leg, side->foot, own(shin), w[3] * k);
        }
    };
    if (falls > 0.02f) {
        aim(_spine, _spine1, {0, 1, -0.18f}, 0.6f * falls);
        aim(_spine1, _spine2, {0, 1, -0.1f}, 0.5f * falls);
        limbs({1, 0.12f, -0.12f}, {1, 0.05f, -0.05f}, {0.38f, -1, -0.08f}, {0.18f, -1, 0.18f}, {0.95f, 0.75f, 0.88f, 0.65f}, falls);
    }
    if (open > 0.02f) {
        aim(_spine, _spine1, {0, 1, 0.04f}, 0.75f * open);
        aim(_spine1, _spine2, {0, 1, 0}, 0.7f * open);
        aim(_spine2, _neck, {0, 1, 0.06f}, 0.55f * open);
        aim(_neck, _head, {0, 1, 0.08f}, 0.5f * open);
        limbs({0.5f, 0.9f, 0.18f}, {0.18f, 0.75f, 0.4f}, {0.1f, -1, 0}, {0, -1, 0.1f}, {0.95f, 0.88f, 0.55f, 0.45f}, open);
    }
}
