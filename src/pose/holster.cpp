// What was in hand is carried to its place on the body when something else is drawn.
#include "characters/humanoid.h"

#include "pose/pose_mod.h"

#include <algorithm>

void PoseMod::start_switch(Node* previous) {
    stow = previous;
    holster_k = 1;
    if (!previous) return;
    stow_from = previous->world_place();
    previous->visible = true;
}

// Pistols are carried on the left hip, all else across the back.
Transform PoseMod::_carried(const Node& item, Vec3 fw, Vec3 rt) const {
    const bool pistol = item.name.find("istol") != std::string::npos;
    const Vec3 z = unit(pistol ? fw * 0.35f - UP * 0.88f - rt * 0.18f : fw * 0.15f - UP * 0.25f - rt * 0.95f), y = unit(UP - z * z.y);
    return {{cross(y, z), y, z}, pistol ? _wpos(_hips) + fw * 0.06f - rt * 0.22f + UP * 0.02f : _wpos(_spine) - fw * 0.2f - rt * 0.1f + UP * 0.12f};
}

// Halfway there it swings clear of the body: pistols before the hip, all else over the right shoulder, muzzle up.
Transform PoseMod::_half_carried(const Node& item, const Transform& in_hand, Vec3 fw, Vec3 rt) const {
    if (item.name.find("istol") != std::string::npos) {
        Transform between = blend(_carried(item, fw, rt), in_hand, 0.55f);
        between.origin += UP * 0.03f + fw * 0.04f;
        return between;
    }
    const Vec3 z = unit(UP * 0.92f - fw * 0.25f - rt * 0.3f), y = unit(fw - z * dot(fw, z));
    return {{cross(y, z), y, z}, _wpos(_right.arm) + UP * 0.12f + rt * 0.08f + fw * 0.06f};
}

// The player lets holster_k run down.
void PoseMod::_holster_visual() {
    Node* const item = stow.get();
    if (!item || holster_k <= 0.001f) {
        if (item && item != held.get()) item->visible = false;
        stow = nullptr;
        holster_k = 0;
        return;
    }
    item->visible = true;
    const Vec3 fw = unit(level(_body().z)), rt = right_of(fw);
    const Transform carried = _carried(*item, fw, rt), between = _half_carried(*item, stow_from, fw, rt);
    const float u = 1 - std::clamp(holster_k, 0.0f, 1.0f);
    item->set_world(u < 0.5f ? blend(stow_from, between, u / 0.5f) : blend(between, carried, (u - 0.5f) / 0.5f));
}
