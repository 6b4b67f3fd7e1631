#include "platform/camera_arm.h"

#include "platform/frame.h"

#include <algorithm>

// Camera arms are placed once a frame, after everything has moved and just before the picture is drawn.

namespace {
std::vector<CameraArm*> arms;

float free_length(const CameraArm& arm) {
    const Transform at = arm.world_place();
    const Hit hit = physics::sweep(Solid::sphere(arm.probe), {{}, at.origin}, unit(at.basis.z) * arm.length, arm.mask, {arm.without.get()});
    return hit ? std::max(arm.length * hit.share - arm.margin, 0.0f) : arm.length;
}
}

void frame::place_camera_arms() {
    for (const CameraArm* arm : arms) {
        const float reach = free_length(*arm);
        for (Node* child : arm->children()) child->position.z = reach;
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
