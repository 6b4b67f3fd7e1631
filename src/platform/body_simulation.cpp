#include "platform/frame.h"
#include "platform/physics_library.h"

#include <algorithm>

// What falls, rolls and is pushed about: one step of the simulation in each tick.

constexpr float CORRECTION = 0.2f;               // part of an overlap or a torn joint mended in 1/60 s

namespace physics {
namespace {
constexpr float TOP_SPEED = 150.0f;              // m/s: what code moved faster than this was put there, and throws nothing
constexpr float REST_SPEED = 0.12f, REST_SPIN = 0.25f;   // m/s, rad/s: slower than this for 2 s falls asleep

// The part of a speed that is left after a second of drag.
float lost_in_a_second(float drag) { return 1 - std::exp(-drag); }

// A grenade bounces off a dead floor, and ice stays slippery under every shoe.
btScalar bounce_of_both(const btCollisionObject* a, const btCollisionObject* b) { return std::max(body_of(a)->bounce, body_of(b)->bounce); }
btScalar friction_of_both(const btCollisionObject* a, const btCollisionObject* b) {
    return std::sqrt(body_of(a)->friction * body_of(b)->friction);
}

bool meets(const Body& who, const Body& whom) {
    return who.moves == Body::BY_PHYSICS && (who.mask & whom.layer) && who.layer && !who.passes(whom) && !whom.passes(who);
}

// The things of a whole block are one tree of forms, and so is a car: who is near none of them needs no closer look.
bool apart(const btCollisionObject& tree, const btCollisionObject& thing) {
    if (!tree.getCollisionShape()->isCompound()) return false;
    constexpr float SKIN = 0.05f;                // m: more than what counts as a touch
    struct Any : btDbvt::ICollide {
        bool met = false;
        void Process(const btDbvtNode*) override { met = true; }
    } any;
    btVector3 low, high;
    thing.getCollisionShape()->getAabb(tree.getWorldTransform().inverseTimes(thing.getWorldTransform()), low, high);
    btDbvtVolume box = btDbvtVolume::FromMM(low, high);
    box.Expand({SKIN, SKIN, SKIN});
    const btDbvt& forms = *static_cast<const btCompoundShape*>(tree.getCollisionShape())->getDynamicAabbTree();
    forms.collideTV(forms.m_root, box, any);
    return !any.met;
}

void look_closer(btBroadphasePair& pair, btCollisionDispatcher& dispatcher, const btDispatcherInfo& how) {
    const auto &a = *static_cast<btCollisionObject*>(pair.m_pProxy0->m_clientObject), &b = *static_cast<btCollisionObject*>(pair.m_pProxy1->m_clientObject);
    if (pair.m_algorithm && !dispatcher.needsCollision(&a, &b))      // they pass through each other from now on: where they touched must not hold them together
        return everything().tree.getOverlappingPairCache()->cleanOverlappingPair(pair, &dispatcher);
    if (pair.m_algorithm || (!apart(a, b) && !apart(b, a))) btCollisionDispatcher::defaultNearCallback(pair, dispatcher, how);
}
}

bool World::Dispatcher::needsCollision(const btCollisionObject* a, const btCollisionObject* b) {
    if (asked) return true;
    const Body &one = *body_of(a), &other = *body_of(b);
    return (meets(one, other) || meets(other, one)) && btCollisionDispatcher::needsCollision(a, b);
}

// Only pairs with a loose thing are kept: houses and cars meet each other in the mover alone.
bool World::Pairs::needBroadphaseCollision(btBroadphaseProxy* a, btBroadphaseProxy* b) const {
    const auto loose = [](btBroadphaseProxy* proxy) {
        return !static_cast<btCollisionObject*>(proxy->m_clientObject)->isStaticOrKinematicObject();
    };
    return loose(a) || loose(b);
}

World::World() {
    tree.getOverlappingPairCache()->setOverlapFilterCallback(&pairs);
    dispatcher.setNearCallback(look_closer);
    dynamics.setForceUpdateAllAabbs(false);
    gCalculateCombinedRestitutionCallback = bounce_of_both;
    gCalculateCombinedFrictionCallback = friction_of_both;
    meet_ground(*this);
}

void World::catch_up() {
    while (!changed.empty()) {
        Entry* const entry = changed.back();
        std::erase(changed, entry);
        entry->read();
    }
}

World& everything() {
    static World* const all = new World;         // outlives every body, whatever the program's end destroys first
    return *all;
}

World& world() {
    everything().catch_up();
    return everything();
}

void Entry::before_tick(float dt) {
    if (!fresh && _moves == Body::NEVER && body.moves == Body::NEVER) return;
    read();
    fresh = false;
    if (_moves == Body::BY_CODE) _each_object([&](btRigidBody& object, const btTransform& beside) { _carry(object, beside, dt); });
    if (_moves == Body::BY_PHYSICS && convex) _drive_loose();
    _ticked = place;
}

// What code has moved since the last tick pushes loose things with its true speed; the library finds it from the two places.
void Entry::_carry(btRigidBody& object, const btTransform& beside, float dt) const {
    const bool still = _ticked == place;
    if (still && !object.isActive()) return;
    const bool put_there = (place.getOrigin() - _ticked.getOrigin()).length() > TOP_SPEED * dt;
    object.setInterpolationWorldTransform((put_there ? place : _ticked) * beside);
    object.forceActivationState(still ? ISLAND_SLEEPING : ACTIVE_TAG);
    if (still) object.setLinearVelocity({0, 0, 0}), object.setAngularVelocity({0, 0, 0});
}

void Entry::_drive_loose() {
    btRigidBody& object = *convex;
    object.setDamping(lost_in_a_second(body.drag), lost_in_a_second(body.spin_drag));
    object.setGravity({0, -body.gravity, 0});
    object.setSleepingThresholds(REST_SPEED, REST_SPIN);
    object.setRollingFriction(body.roll_friction);

    btVector3 low, high;
    object.getCollisionShape()->getAabb(btTransform::getIdentity(), low, high);
    const btVector3 size = high - low;
    const float least = size[size.minAxis()];
    object.setCcdMotionThreshold(body.fast ? least / 2 : 0);
    object.setCcdSweptSphereRadius(body.fast ? least / 4 : 0);

    take_velocity();
    if (!body.may_sleep) object.forceActivationState(DISABLE_DEACTIVATION);
    else if (object.getActivationState() == DISABLE_DEACTIVATION) object.forceActivationState(ACTIVE_TAG);
}

void Entry::take_velocity() {
    if (body.velocity == _velocity && body.spin == _spin) return;
    convex->setLinearVelocity(bt(_velocity = body.velocity));
    convex->setAngularVelocity(bt(_spin = body.spin));
    convex->activate();
}

void Entry::give_velocity() {
    body.velocity = _velocity = vec(convex->getLinearVelocity());
    body.spin = _spin = vec(convex->getAngularVelocity());
}

void Entry::after_tick() {
    if (_moves != Body::BY_PHYSICS || !convex) return;
    const bool sleeps = !convex->isActive();
    if (sleeps && _slept) return;
    _slept = sleeps;
    if (convex->getNumConstraintRefs() == 0) {   // limbs pull each other
        // What a car kicks away or squeezes against the road bounces about, but isn't shot into the air.
        constexpr float KICK = 3;                // m/s
        btVector3 now = convex->getLinearVelocity();
        now.setY(std::min(now.y(), std::max(std::abs(_velocity.y), KICK)));
        convex->setLinearVelocity(now);
    }
    give_velocity();
    place = convex->getWorldTransform() * middle.inverse();
    Transform at = transform(place);
    at.basis = scaled(at.basis, _scale);
    body.set_world(at);
    _stamp = body.place_stamp();
}
}

void frame::move_bodies(float dt) {
    physics::World& world = physics::world();
    for (physics::Entry* entry : world.entries) entry->before_tick(dt);
    physics::prepare_joints(dt);

    // Mending the same share of an error in a shorter tick would take a higher speed: slow motion would throw limbs about.
    btContactSolverInfo& solver = world.dynamics.getSolverInfo();
    const float share = std::min(dt * 60, 1.0f);
    solver.m_erp = solver.m_erp2 = CORRECTION * share;
    solver.m_splitImpulseTurnErp = CORRECTION / 2 * share;

    world.dynamics.stepSimulation(dt, 0);
    for (physics::Entry* entry : world.entries) entry->after_tick();
}

void Body::impulse(Vec3 amount, Vec3 at) {
    if (moves != BY_PHYSICS) return;
    if (_entry) physics::world();                // the shape may have come this moment
    if (!_entry || !_entry->convex) {
        velocity += amount / kg;
        return;
    }
    _entry->read();
    _entry->take_velocity();
    btRigidBody& object = *_entry->convex;
    object.applyImpulse(physics::bt(amount), physics::bt(at) - object.getWorldTransform().getOrigin());
    object.activate();
    _entry->give_velocity();
}
