/*
 * Ties two bodies together with a Bullet constraint. A Joint keeps its settings in a Hold, which
 * is in everything().holds while the Joint is enlisted. prepare_joints goes through that list,
 * makes the constraints that are missing and fits them to the tick; unhinge drops those of one
 * rigid body. The settings outlive the constraint, so it can be made anew from them.
 */
#include "platform/physics_library.h"

#include <algorithm>

// Joints between loose bodies. The library's own joint is made in the first tick that finds both bodies in the scene,
// and again whenever one of them comes back.

namespace physics {
struct Hold {
    Handle<Body> a, b;
    btTransform in_a, in_b;                      // the joint, in the space of each body
    bool hinge = false;
    float limits[2] = {};                        // rad; hinge: lowest and highest angle; cone: swing and twist
    float bias = 0.3f, softness = 0.9f, relaxation = 1;
    std::unique_ptr<btTypedConstraint> made;
    float fitted = -1;                           // bias as last set

    void make(), fit(float share), drop();
};

namespace {
// The library turns hinges about z, and counts backwards.
const btTransform AXIS_TO_Z(btMatrix3x3(0, 0, -1, 0, 1, 0, 1, 0, 0));
}

void Hold::make() {
    Body *const one = a.get(), *const other = b.get();
    const Entry* const ea = one ? Entry::of(*one) : nullptr;
    const Entry* const eb = other ? Entry::of(*other) : nullptr;
    if (!ea || !eb || !ea->convex || !eb->convex) return;

    // The library wants the joint relative to its own rigid body, which sits at middle within
    // ours.
    const btTransform at_a = ea->middle.inverse() * in_a, at_b = eb->middle.inverse() * in_b;
    if (hinge) made = std::make_unique<btHingeConstraint>(*ea->convex, *eb->convex, at_a * AXIS_TO_Z, at_b * AXIS_TO_Z);
    else made = std::make_unique<btConeTwistConstraint>(*ea->convex, *eb->convex, at_a, at_b);
    // The new constraint has no limits of ours yet; a value unlike the usual bias * share makes
    // fit set them.
    fitted = -1;
    everything().dynamics.addConstraint(made.get(), true);
}

void Hold::fit(float share) {
    if (!made || fitted == bias * share) return;
    fitted = bias * share;
    if (hinge) static_cast<btHingeConstraint&>(*made).setLimit(limits[0], limits[1], softness, fitted, relaxation);
    else static_cast<btConeTwistConstraint&>(*made).setLimit(limits[0], limits[0], limits[1], softness, fitted, relaxation);
}

void Hold::drop() {
    // The library's world keeps a plain pointer, so the constraint is taken out there before it is
    // freed.
    if (made) everything().dynamics.removeConstraint(made.get());
    made.reset();
}

void prepare_joints(float dt) {
    for (Hold* hold : everything().holds) {
        if (!hold->made) hold->make();
        // Shorter ticks correct less each: at 120 per second the share is 0.5, and a bias of 0.3
        // is set as 0.15. At 60 per second or fewer it is 1.
        hold->fit(std::min(dt * 60, 1.0f));
    }
}

// A constraint refers to both of its rigid bodies, so it has to go before either of them does.
void unhinge(const btRigidBody& object) {
    for (Hold* hold : everything().holds)
        if (hold->made && (&hold->made->getRigidBodyA() == &object || &hold->made->getRigidBodyB() == &object)) hold->drop();
}
}

Joint::Joint() : _hold(std::make_unique<physics::Hold>()) {}
Joint::~Joint() = default;

void Joint::hinge(Body* a, Body* b, const Transform& at, float low, float high, float bias, float softness, float relaxation) {
    _join(a, b, at, low, high, bias, softness, relaxation);
    _hold->hinge = true;
}

void Joint::cone(Body* a, Body* b, const Transform& at, float swing, float twist, float bias, float softness, float relaxation) {
    _join(a, b, at, swing, twist, bias, softness, relaxation);
    _hold->hinge = false;
}

void Joint::_join(Body* a, Body* b, const Transform& at, float first, float second, float bias, float softness, float relaxation) {
    if (!a || !b) return;
    physics::Hold& hold = *_hold;
    hold.drop();
    hold.a = a;
    hold.b = b;
    // Kept relative to each body, so the constraint can be made later, wherever the bodies have
    // moved by then.
    hold.in_a = physics::bt(a->world_place()).inverse() * physics::bt(at);
    hold.in_b = physics::bt(b->world_place()).inverse() * physics::bt(at);
    hold.limits[0] = first;
    hold.limits[1] = second;
    hold.bias = bias;
    hold.softness = softness;
    hold.relaxation = relaxation;
}

void Joint::_enlist() {
    Node::_enlist();
    physics::everything().holds.push_back(_hold.get());
}

void Joint::_delist() {
    _hold->drop();
    // The list has plain pointers and the Hold is freed with its Joint, so it must not stay behind
    // here.
    std::erase(physics::everything().holds, _hold.get());
    Node::_delist();
}
