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
    previous->free_standing = true;
}

// Pistols go to the left hip, all else across the back. The player lets holster_k run down.
void PoseMod::_holster_visual() {
    Node* const item = stow.get();
    if (!item || holster_k <= 0.001f) {
        if (item && item != held.get()) item->visible = false;
        stow = nullptr;
        holster_k = 0;
        return;
    }
    item->visible = true;
    const Vec3 fw = unit(level(_body().z)), rt{-fw.z, 0, fw.x};
    const bool pistol = item->name.find("istol") != std::string::npos;
    const Vec3 spot = pistol ? _wpos(_hips) + fw * 0.06f - rt * 0.22f + UP * 0.02f : _wpos(_spine) - fw * 0.2f - rt * 0.1f + UP * 0.12f;
    const Vec3 z = unit(pistol ? fw * 0.35f - UP * 0.88f - rt * 0.18f : fw * 0.15f - UP * 0.25f - rt * 0.95f);
    const Vec3 y = unit(UP - z * z.y);
    const Transform carried{{cross(y, z), y, z}, spot};

    // Halfway it swings clear of the body.
    Transform between = blend(stow_from, carried, 0.45f);
    between.origin += pistol ? UP * 0.03f + fw * 0.04f : UP * 0.05f - fw * 0.02f;
    const float u = 1 - std::clamp(holster_k, 0.0f, 1.0f);
    item->set_world(u < 0.5f ? blend(stow_from, between, u / 0.5f) : blend(between, carried, (u - 0.5f) / 0.5f));
}
