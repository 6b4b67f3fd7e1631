#include "platform/camera_arm.h"

#include "platform/camera.h"
#include "platform/frame.h"
#include "platform/scene.h"

#include <algorithm>
#include <cmath>
#include <utility>

// Camera arms are placed once a frame, after everything has moved and just before the picture is drawn.

namespace {
constexpr float SHOULDER = 1.0f;                 // m: an arm so near its parent was set aside from it, to look past a shoulder
constexpr float NEAR = 0.1f;                     // m

std::vector<CameraArm*> arms;

Vec3 across(Vec3 way, Vec3 axis) { return way - axis * dot(way, axis); }

// The vehicle around the driver's head does not stop the camera that looks at it.
physics::Without ignored(const CameraArm& arm, Vec3 middle) {
    physics::Without all{arm.without.get()};
    for (const Hit& hit : physics::overlaps(Solid::sphere(arm.probe), {{}, middle}, arm.mask))
        if (hit.body->moves != Body::NEVER) all.push_back(hit.body);
    return all;
}

// Where the arm's ball gets to. It slides along what it brushes, and keeps the margin before what it runs into.
// `aside`: m that it may end up beside its way, or it would lose sight of whom it follows.
Vec3 feel(const CameraArm& arm, Vec3 from, Vec3 way, float aside, const physics::Without& without) {
    constexpr float SKIN = 0.02f;                // m: a ball that touches a wall could not move along it
    constexpr int TURNS = 4;
    const Vec3 back = unit(arm.world_place().basis.z);
    Vec3 at = from;
    for (int turn = 0; turn < TURNS && length(way) > 0.001f; ++turn) {
        const Hit hit = physics::sweep(Solid::sphere(arm.probe), {{}, at}, way, arm.mask, without);
        if (!hit) return at + way;
        const Vec3 dir = unit(way), wall = unit(level(hit.normal));
        const float frontal = std::max(-dot(hit.normal, dir), 0.0f);
        const Vec3 went = dir * std::max(length(way) * hit.share - arm.margin * frontal * frontal, 0.0f);
        at += went + hit.normal * (SKIN * (1 - frontal));
        if (std::abs(hit.normal.y) > 0.7f) break;
        way = across(way - went, wall);
        const Vec3 slides = across(way, back);
        const float beside = length(across(at + way - from, back));
        if (beside > aside && length(slides) > 0.001f) way = way * std::clamp(1 - (beside - aside) / length(slides), 0.0f, 1.0f);
    }
    return at;
}

// Where the child is held: past a shoulder, if the arm was set aside from its parent.
Vec3 end_of(const CameraArm& arm) {
    const Transform at = arm.world_place();
    const Node* const parent = arm.parent();
    const bool at_shoulder = parent && !arm.free_standing && length(arm.position) < SHOULDER;
    const Vec3 middle = at_shoulder ? parent->world_place().origin : at.origin, aside = at.origin - middle;
    return feel(arm, middle, aside + unit(at.basis.z) * arm.length, std::max(length(aside), arm.bends), ignored(arm, middle));
}

// How far behind the camera its picture can be taken from: through walls, not through floors.
float through_walls(const CameraArm& arm, Vec3 from, float far) {
    constexpr float ROOM = 0.2f;                 // m
    constexpr int WALLS = 6;
    if (far <= 0) return 0;
    const Vec3 to = from + unit(arm.world_place().basis.z) * far;
    physics::Without passed = ignored(arm, from);
    for (int k = 0; k < WALLS; ++k) {
        const Hit hit = physics::ray(from, to, arm.mask, passed);
        if (!hit) break;
        if (std::abs(hit.normal.y) > 0.7f) return std::max(far * hit.share - ROOM, 0.0f);
        passed.push_back(hit.body);
    }
    return far;
}
}

// A wall shortens it at once. Past the wall's end the view moves back instead of leaping, and likewise from one side of a post
// to the other.
struct CameraArms {
    static Vec3 eased(CameraArm& arm, Vec3 free, float dt) {
        if (arm.comes_back <= 0) return free;
        const float out = 1 - std::exp(-dt / arm.comes_back), sideways = 1 - std::exp(-2 * dt / arm.comes_back);
        Vec3 held = lerp(arm._held, free, sideways);
        held.z = free.z < arm._held.z ? free.z : lerp(arm._held.z, free.z, out);
        const Transform at = arm.world_place();
        const Vec3 goal = at * free, way = at * held - goal;
        if (const Hit hit = physics::sweep(Solid::sphere(arm.probe / 2), {{}, goal}, way, arm.mask, ignored(arm, goal))) held = lerp(free, held, hit.share);
        return arm._held = held;
    }
    static void place(float dt);
};

void CameraArms::place(float dt) {
    for (CameraArm* arm : arms) {
        const Vec3 held = eased(*arm, inverse(arm->world_place()) * end_of(*arm), dt);
        for (Node* child : arm->children()) {
            child->position = held;
            Camera* const camera = dynamic_cast<Camera*>(child);
            if (!camera) continue;
            const float reach = arm->length - held.z, lacks = reach - (arm->shows > 0 ? through_walls(*arm, arm->world_place() * held, reach) : 0);
            arm->_lacks = arm->comes_back > 0 ? lerp(arm->_lacks, lacks, 1 - std::exp(-dt / arm->comes_back)) : lacks;
            camera->drawn_from = std::max(reach - arm->_lacks, 0.0f);
            camera->near = NEAR + std::clamp(held.z + camera->drawn_from - arm->shows - NEAR, 0.0f, camera->drawn_from);
        }
    }
}

void frame::place_camera_arms() {
    static int64_t last = 0;
    CameraArms::place(float(scene::clock_us() - std::exchange(last, scene::clock_us())) * 1e-6f);
}

void CameraArm::_enlist() {
    Node::_enlist();
    arms.push_back(this);
}

void CameraArm::_delist() {
    std::erase(arms, this);
    Node::_delist();
}
