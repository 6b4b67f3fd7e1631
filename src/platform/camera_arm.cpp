#include "platform/camera_arm.h"

#include "platform/frame.h"

#include <algorithm>

// Camera arms are placed once a frame, after everything has moved and just before the picture is drawn.

namespace {
constexpr float SHOULDER = 1.0f;                 // m: an arm so near its parent was set aside from it, to look past a shoulder

std::vector<CameraArm*> arms;

// The free way of the arm's ball, with the margin kept only before something.
Vec3 reach(const CameraArm& arm, Vec3 from, Vec3 way, float margin) {
    const Hit hit = physics::sweep(Solid::sphere(arm.probe), {{}, from}, way, arm.mask, {arm.without.get()});
    return hit ? unit(way) * std::max(length(way) * hit.share - margin, 0.0f) : way;
}

// Beside somebody who leans against a wall the shoulder is inside it: the camera looks past it as far as there is room.
Vec3 start_of(const CameraArm& arm, const Transform& at) {
    const Node* const parent = arm.parent();
    if (!parent || arm.free_standing || arm.position == Vec3{} || length(arm.position) > SHOULDER) return at.origin;
    const Vec3 middle = parent->world_place().origin;
    return middle + reach(arm, middle, at.origin - middle, 0);
}
}

void frame::place_camera_arms() {
    for (const CameraArm* arm : arms) {
        const Transform at = arm->world_place();
        const Vec3 start = start_of(*arm, at), end = start + reach(*arm, start, unit(at.basis.z) * arm->length, arm->margin);
        const Vec3 held = inverse(at) * end;
        for (Node* child : arm->children()) child->position = held;
    }
}

void CameraArm::_enlist() {
    Node::_enlist();
    arms.push_back(this);
}

void CameraArm::_delist() {
    std::erase(arms, this);
    Node::_delist();
}
