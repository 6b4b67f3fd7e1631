// What was in hand is carried to its place on the body when something else is drawn: by the hand that held it, which comes
// back with the new one.
#include "characters/humanoid.h"

#include "pose/directions.h"
#include "pose/pose_mod.h"

#include <algorithm>

void PoseMod::start_switch(Node* previous) {
    stow = previous;
    if (!previous) return;
    previous->visible = true;
    if (_fetches) return;                        // he puts it away already, and only wants another one instead of it
    holster_k = 1;
    _hands_were = _hands;
}

Node* PoseMod::in_hand() const { return _fetches && stow ? stow.get() : held.get(); }

// Pistols are carried on the left hip, all else across the back.
Transform PoseMod::_carried(const Node& item, Vec3 fw, Vec3 rt) const {
    const bool pistol = item.name.find("istol") != std::string::npos;
    const Vec3 z = unit(pistol ? fw * 0.35f - UP * 0.88f - rt * 0.18f : fw * 0.15f - UP * 0.25f - rt * 0.95f), y = unit(UP - z * z.y);
    return {{cross(y, z), y, z}, pistol ? _wpos(_hips) + fw * 0.06f - rt * 0.22f + UP * 0.02f : _wpos(_spine) - fw * 0.2f - rt * 0.1f + UP * 0.12f};
}

// Halfway there it is clear of the body: pistols before the belly, all else upright at his right side.
Transform PoseMod::_half_carried(const Node& item, const Transform& in_hand, Vec3 fw, Vec3 rt) const {
    if (item.name.find("istol") != std::string::npos) {
        Transform between = blend(_carried(item, fw, rt), in_hand, 0.55f);
        between.origin += UP * 0.03f + fw * 0.04f;
        return between;
    }
    const Vec3 z = unit(UP * (in_hand.basis.z.y > 0.3f ? 0.9f : -0.9f) + rt * 0.3f - fw * 0.2f), y = unit(without(fw, z));
    return {{cross(y, z), y, z}, _wpos(_spine) + rt * 0.42f - fw * 0.08f + UP * 0.05f};
}

Transform PoseMod::_right_hand() const {
    const Transform hand = _skel->world_place() * _skel->global(_right.hand);
    return {basis(quat(hand.basis)), hand.origin};
}

// Whoever strikes, rolls or falls has no hand for it: then it is gone at once. The player lets holster_k run down.
void PoseMod::_holster_visual() {
    if (_right.hand < 0) return;
    const Transform body = hum->world_place();
    Node* const item = stow.get();
    Node* const next = held.get();
    const auto remember = [&](const Node* seen) {
        const Transform hand = _right_hand();
        _hands = {inverse(body) * hand, seen ? inverse(hand) * seen->world_place() : Transform{}, inverse(body) * _wpos(_left.hand)};
    };
    if (!item || holster_k <= 0.001f || swing > 0 || hum->dead || (acro_on && !leaps)) {
        if (item && item != next) item->visible = false;
        stow = nullptr;
        holster_k = 0;
        if (next) remember(next);
        return;
    }
    const Vec3 fw = unit(level(_body().z)), rt = right_of(fw);
    const float u = 1 - std::clamp(holster_k, 0.0f, 1.0f);
    const bool takes = u < 0.5f;
    const Transform own = _right_hand(), from = takes ? body * _hands_were.right : own, off = inverse(_hands_were.grip);
    const Transform carried = _carried(*item, fw, rt), between = _half_carried(*item, body * _hands_were.right * _hands_were.grip, fw, rt);
    const float k = 2 * (takes ? 2 * u : 2 - 2 * u);           // 0: before him, 1: halfway, 2: there
    const Transform hand = k < 1 ? blend(from, between * off, k) : blend(between * off, carried * off, k - 1);
    const Transform next_grip = next ? inverse(own) * next->world_place() : Transform{};

    _ik(_right.arm, _right.fore, _right.hand, hand.origin, rt - fw * 0.5f - UP * 0.3f, 1);
    _set_turn(_right.hand, inverse(quat(_skel->world_place().basis)) * quat(hand.basis));
    if (_left.hand >= 0) _ik(_left.arm, _left.fore, _left.hand, lerp(body * _hands_were.left, _wpos(_left.hand), smoothstep(0, 1, u)), -UP - rt * 0.45f, 1);

    if (next) next->set_world(_right_hand() * next_grip);
    if (next && takes) next->visible = false, _fetches = true;
    item->visible = takes;
    item->set_world(_right_hand() * _hands_were.grip);
    remember(takes ? item : next);
}

void PoseMod::_show_next() {
    if (std::exchange(_fetches, false) && held) held.get()->visible = true;
}
