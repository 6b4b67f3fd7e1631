/*
 * Keeps the objects of the physics library in step with the bodies and shapes of the scene. A Body
 * in the scene owns an Entry, and its shapes report to that Entry as they come and go. Changes are
 * only noted at first; read() then compares kind, shapes and place with what it last saw and
 * rebuilds what differs. The convex forms of a body share one object, while each concave form gets
 * an object of its own.
 */
#include "platform/physics_library.h"

#include <algorithm>

// Bodies and their shapes: how they come into the physics library, and how it learns what the game's code changed.

namespace physics {
namespace {
// Gives a pure rotation, as a Bullet transform carries no scale. Axes of unit length that are
// right-handed pass unchanged; an axis of length 2 has a square of 4, misses 1 by 3, and sends the
// basis through a quaternion.
Basis turn_of(const Basis& b) {
    const auto plain = [](Vec3 axis) { return std::abs(dot(axis, axis) - 1) < 1e-5f; };
    return plain(b.x) && plain(b.y) && plain(b.z) && dot(cross(b.x, b.y), b.z) > 0 ? b : basis(quat(b));
}

// Makes an object loose, static or kinematic. Bullet can't move concave forms by physics, so they
// get mass 0 whatever the body asks for.
void set_moves(btRigidBody& object, Body::Moves moves, float kg) {
    const bool loose = moves == Body::BY_PHYSICS && !object.getCollisionShape()->isConcave();
    btVector3 inertia(0, 0, 0);
    if (loose) object.getCollisionShape()->calculateLocalInertia(kg, inertia);
    object.setMassProps(loose ? kg : 0, inertia);
    object.updateInertiaTensor();

    // Comes after setMassProps(), which itself marks an object of mass 0 as static; a kinematic
    // one has to lose that mark again.
    const int others = object.getCollisionFlags() & ~(btCollisionObject::CF_STATIC_OBJECT | btCollisionObject::CF_KINEMATIC_OBJECT);
    object.setCollisionFlags(others | (loose                  ? 0
                                       : moves == Body::NEVER ? btCollisionObject::CF_STATIC_OBJECT
                                                              : btCollisionObject::CF_KINEMATIC_OBJECT));
    object.forceActivationState(loose ? ACTIVE_TAG : ISLAND_SLEEPING);
}

void set_place(btRigidBody& object, const btTransform& at) {
    object.setWorldTransform(at);
    if (!object.isStaticOrKinematicObject()) {
        object.setInterpolationWorldTransform(at);
        object.updateInertiaTensor();
        object.activate();
    }
    // Only an object that has joined the world has a handle. Its box is renewed at once, so that
    // queries needn't wait for a step.
    if (object.getBroadphaseHandle()) everything().dynamics.updateSingleAabb(&object);
}

// What slept on something that goes must fall.
void wake_around(const btRigidBody& object) {
    struct Wake : btBroadphaseAabbCallback {
        bool process(const btBroadphaseProxy* proxy) override {
            auto* near = static_cast<btCollisionObject*>(proxy->m_clientObject);
            if (!near->isStaticOrKinematicObject()) near->activate();
            return true;
        }
    } wake;
    const btBroadphaseProxy* proxy = object.getBroadphaseHandle();
    // Needs the object's broadphase box, so it must run before the object is removed or shrinks.
    everything().tree.aabbTest(proxy->m_aabbMin, proxy->m_aabbMax, wake);
}
}

btTransform bt(const Transform& t) {
    const Basis b = turn_of(t.basis);
    // Bullet takes the matrix row by row, while our axes are its columns.
    return btTransform({b.x.x, b.y.x, b.z.x, b.x.y, b.y.y, b.z.y, b.x.z, b.y.z, b.z.z}, bt(t.origin));
}

Transform transform(const btTransform& t) {
    const btMatrix3x3& m = t.getBasis();
    return {{vec(m.getColumn(0)), vec(m.getColumn(1)), vec(m.getColumn(2))}, vec(t.getOrigin())};
}

Entry::Entry(Body& body) : body(body), _moves(body.moves) {
    middle.setIdentity();
    _ticked = place = bt(body.world_place());
    _scale = scale_of(body.world_place().basis);
    _stamp = body.place_stamp();
    everything().entries.push_back(this);
}

Entry::~Entry() {
    _leave_all();
    std::erase(everything().entries, this);
    std::erase(everything().changed, this);
}

// Builds nothing yet: the part has no form until read() runs, so the shape's fields may still be
// filled in after this.
void Entry::add(Shape* shape) {
    parts.emplace_back().shape = shape;
    fresh = true;
    everything().changed.push_back(this);
}

void Entry::remove(Shape* shape) {
    for (Part& part : parts) {
        if (part.shape != shape) continue;
        // The form stays in the world until the next read(), so it must no longer point to a Shape
        // that may be gone by then.
        part.shape = nullptr;
        if (part.form) part.form->setUserPointer(nullptr);
        everything().changed.push_back(this);
        return;
    }
}

// The kind comes first, so that new parts join with the right mass and flags.
void Entry::read() {
    _read_kind();
    _read_shapes();
    _read_place();
}

void Entry::_read_kind() {
    if (_moves == body.moves && (_moves != Body::BY_PHYSICS || _kg == body.kg)) return;
    // Objects are out of the world while their mass and flags change, because Bullet files them by
    // these when they are added.
    _leave_all();
    if (_moves == Body::NEVER) _ticked = place;
    _moves = body.moves;
    _kg = body.kg;
    _each_object([&](btRigidBody& object, const btTransform&) { _join(object); });
}

void Entry::_read_shapes() {
    for (Part& part : parts)
        if (!part.shape) _take_out(part);
    std::erase_if(parts, [](const Part& part) { return !part.shape; });
    for (Part& part : parts) {
        const Shape& now = *part.shape;
        // Solids compare their points and samples by pointer: a new list with equal contents means
        // a new form.
        if (part.form && part.position == now.position && part.rotation == now.rotation && part.scale == now.scale &&
            part.solid == now.solid)
            continue;
        _take_out(part);
        _build(part);
        _take_in(part);
    }
}

// Needs a part that has been taken out, because the old form is let go here. Both scales go into
// the form's measures, and the body's scale also into the distance: a shape at height 1 in a body
// scaled by 2 sits at height 2.
void Entry::_build(Part& part) {
    const Shape& shape = *part.shape;
    part.solid = shape.solid;
    part.position = shape.position;
    part.rotation = shape.rotation;
    part.scale = shape.scale;

    auto [form, offset] = form_of(part.solid, _scale * part.scale);
    const Basis turn = basis(part.rotation);
    part.at = bt(Transform{turn, part.position * _scale + turn * offset});
    part.form = std::move(form);
    if (part.form) part.form->setUserPointer(part.shape);
}

// The first convex form is the object's shape itself, and `middle` tells where that object sits in
// the body. A second one turns the object into a tree, in which each form has its own place.
void Entry::_take_in(Part& part) {
    if (!part.form) return;
    if (part.form->isConcave()) {
        part.own = _object(part.form.get());
        _join(*part.own);
        set_place(*part.own, place * part.at);
        return;
    }
    if (!convex) {
        middle = part.at;
        convex = _object(part.form.get());
        _join(*convex);
        set_place(*convex, place * middle);
        return;
    }
    if (!tree) _plant_tree();
    tree->addChildShape(part.at, part.form.get());
    everything().dynamics.updateSingleAabb(convex.get());
}

void Entry::_take_out(Part& part) {
    if (!part.form) return;
    if (part.own) {
        _leave(*part.own);
        part.own.reset();
    } else if (tree && tree->getNumChildShapes() > 1) {
        wake_around(*convex);
        tree->removeChildShape(part.form.get());
        everything().dynamics.updateSingleAabb(convex.get());
    } else {
        // The last convex form takes the object with it. Object, tree and form go in this order,
        // since each holds a plain pointer to the next.
        _leave(*convex);
        convex.reset();
        tree.reset();
    }
    part.form.reset();
}

// A second shape has come: from now on the object is a tree of forms.
void Entry::_plant_tree() {
    // The offset moves from the object into the tree: with a first form at height 0.54 the object
    // stood 0.54 above the body, and now it stands at the body's own place with that form 0.54
    // above it.
    _leave(*convex);
    tree = std::make_unique<btCompoundShape>();
    tree->addChildShape(middle, convex->getCollisionShape());
    middle.setIdentity();
    convex->setCollisionShape(tree.get());
    _join(*convex);
    set_place(*convex, place);
}

std::unique_ptr<btRigidBody> Entry::_object(btCollisionShape* form) const {
    auto object = std::make_unique<btRigidBody>(0, nullptr, form);
    object->setUserPointer(&body);
    // Each body has a gravity of its own.
    object->setFlags(BT_DISABLE_WORLD_GRAVITY);
    return object;
}

void Entry::_join(btRigidBody& object) {
    set_moves(object, _moves, body.kg);
    // Group 1 with a full mask lets every pair through this filter; the body's layer and mask are
    // not given to the library here.
    everything().dynamics.addRigidBody(&object, 1, -1);
    if (object.isStaticOrKinematicObject()) return;
    object.setLinearVelocity(bt(_velocity = body.velocity));
    object.setAngularVelocity(bt(_spin = body.spin));
}

void Entry::_leave(btRigidBody& object) {
    // Must precede the removal, which takes away the broadphase handle that wake_around() reads.
    wake_around(object);
    unhinge(object);
    everything().dynamics.removeRigidBody(&object);
}

void Entry::_leave_all() {
    _each_object([&](btRigidBody& object, const btTransform&) { _leave(object); });
}

void Entry::_read_place() {
    const uint32_t stamp = body.place_stamp();
    // An unchanged stamp spares working out the world place.
    if (stamp == _stamp) return;
    _stamp = stamp;
    const Transform now = body.world_place();
    if (const Vec3 scale = scale_of(now.basis); length(scale - _scale) > 1e-4f) {
        _scale = scale;
        // Forms contain the scale, so a new one means building them all again. _scale has to be
        // set before, as _build() reads it; put() then brings the objects to the new place.
        for (Part& part : parts) _take_out(part), _build(part), _take_in(part);
    }
    put(bt(now));
}

void Entry::put(const btTransform& at) {
    place = at;
    _each_object([&](btRigidBody& object, const btTransform& beside) { set_place(object, at * beside); });
}
}

Body::Body() = default;
// Defined here because the header only declares physics::Entry, and a unique_ptr needs the whole
// type to delete it.
Body::~Body() = default;

Shape* Body::add_shape(std::string_view name, Solid solid, Vec3 at) {
    Shape* shape = add<Shape>(name);
    shape->solid = std::move(solid);
    shape->position = at;
    return shape;
}

void Body::pass_through(Body* other, bool on) {
    if (!other) return;
    // Erasing first keeps an id from being listed twice. The list works one way: the other body's
    // own list is untouched.
    std::erase(_passes, other->id);
    if (on) _passes.push_back(other->id);
}

bool Body::passes(const Body& other) const { return !_passes.empty() && std::find(_passes.begin(), _passes.end(), other.id) != _passes.end(); }

void Body::moved() {
    if (_entry) _entry->read();
}

void Body::_enlist() {
    Node::_enlist();
    _entry = std::make_unique<physics::Entry>(*this);
}

// The Entry goes first, taking its objects out of the world while the body is still listed.
void Body::_delist() {
    _entry.reset();
    Node::_delist();
}

void Shape::_enlist() {
    Node::_enlist();
    auto* body = dynamic_cast<Body*>(parent());
    // Only a direct parent counts; a shape without a Body above it, or whose body has no entry, is
    // left out.
    if (physics::Entry* entry = body ? physics::Entry::of(*body) : nullptr) entry->add(this);
}

void Shape::_delist() {
    auto* body = dynamic_cast<Body*>(parent());
    if (physics::Entry* entry = body ? physics::Entry::of(*body) : nullptr) entry->remove(this);
    Node::_delist();
}
