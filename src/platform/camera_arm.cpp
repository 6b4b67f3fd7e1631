#include "platform/camera_arm.h"

#include "platform/frame.h"
#include "platform/scene.h"

#include <algorithm>
#include <cmath>
#include <utility>

// Camera arms are placed once a frame, after everything has moved and just before the picture is drawn.

namespace {
constexpr float SHOULDER = 1.0f;                 // m: an arm so near its parent was set aside from it, to look past a shoulder

std::vector<CameraArm*> arms;

// The vehicle around the driver's head does not stop the camera that looks at it.
physics::Without ignored(const CameraArm& arm, Vec3 middle) {
    physics::Without all{arm.without.get()};
    for (const Hit& hit : physics::overlaps(Solid::sphere(arm.probe), {{}, middle}, arm.mask))
        if (hit.body->moves != Body::NEVER) all.push_back(hit.body);
    return all;
}

// The free way of the arm's ball, with the margin kept only before something.
Vec3 reach(const CameraArm& arm, Vec3 from, Vec3 way, float margin, const physics::Without& without) {
    const Hit hit = physics::sweep(Solid::sphere(arm.probe), {{}, from}, way, arm.mask, without);
    return hit ? unit(way) * std::max(length(way) * hit.share - margin, 0.0f) : way;
}

// Where the child is held. Beside somebody who leans against a wall the shoulder lies inside it: then the camera looks past it
// from as far aside as there is room.
Vec3 end_of(const CameraArm& arm) {
    const Transform at = arm.world_place();
    const Node* const parent = arm.parent();
    const bool at_shoulder = parent && !arm.free_standing && length(arm.position) < SHOULDER;
    const Vec3 middle = at_shoulder ? parent->world_place().origin : at.origin;
    const physics::Without without = ignored(arm, middle);
    const Vec3 start = middle + reach(arm, middle, at.origin - middle, 0, without);
    return start + reach(arm, start, unit(at.basis.z) * arm.length, arm.margin, without);
}
}

// A wall shortens it at once. Past the wall's end the view moves back instead of leaping.
struct CameraArms {
    static float eased(CameraArm& arm, float free, float dt) {
        const float k = arm.comes_back > 0 ? 1 - std::exp(-dt / arm.comes_back) : 1;
        return arm._reached = free < arm._reached ? free : lerp(arm._reached, free, k);
    }
};

void frame::place_camera_arms() {
    static int64_t last = 0;
    const float dt = float(scene::clock_us() - std::exchange(last, scene::clock_us())) * 1e-6f;
    for (CameraArm* arm : arms) {
        Vec3 held = inverse(arm->world_place()) * end_of(*arm);
        held.z = CameraArms::eased(*arm, held.z, dt);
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
