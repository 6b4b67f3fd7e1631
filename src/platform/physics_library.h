#pragma once
#include "platform/body.h"

#include <btBulletDynamicsCommon.h>
#include <memory>
#include <vector>

// What the physics library holds of our bodies. Only the sources of physics include this.
namespace physics {

inline btVector3 bt(Vec3 v) { return {v.x, v.y, v.z}; }
inline Vec3 vec(const btVector3& v) { return {v.x(), v.y(), v.z()}; }
btTransform bt(const Transform& t);              // turn and place; the scale is in the forms
Transform transform(const btTransform& t);

// The form of a solid as the library wants it; null for an empty one. Heights and spheres may lie beside the middle: `offset`.
struct Form {
    std::unique_ptr<btCollisionShape> shape;
    Vec3 offset;
};
Form form_of(const Solid& solid, Vec3 scale);

// One body in the library: an object for all its convex shapes together, and one for each MESH and HEIGHTS.
struct Entry {
    struct Part {
        Shape* shape = nullptr;                  // null once it has left
        Solid solid;                             // this and the next three: as last read
        Vec3 position, rotation, scale;
        btTransform at;                          // in the body's space
        std::unique_ptr<btCollisionShape> form;
        std::unique_ptr<btRigidBody> own;        // MESH and HEIGHTS
    };

    explicit Entry(Body& body);
    ~Entry();
    static Entry* of(const Body& body) { return body._entry.get(); }

    void add(Shape* shape), remove(Shape* shape);
    void read();                                 // what the game's code has changed: kind, shapes, place
    void put(const btTransform& at);             // moves the objects, not the node
    void shift(Vec3 way);                        // moves both; the node keeps its angles
    void before_tick(float dt), after_tick();
    void take_velocity(), give_velocity();       // BY_PHYSICS: from the body, to the body

    Body& body;
    std::vector<Part> parts;
    std::unique_ptr<btRigidBody> convex;         // null without convex shapes
    std::unique_ptr<btCompoundShape> tree;       // their forms, once there are several; a single one is the object itself
    btTransform middle;                          // of the convex object, in the body's space
    btTransform place;                           // of the body, in the world
    bool fresh = true;                           // it or a shape of it came since the last tick began

private:
    void _read_kind(), _read_shapes(), _read_place();
    void _build(Part& part), _take_in(Part& part), _take_out(Part& part), _plant_tree();
    std::unique_ptr<btRigidBody> _object(btCollisionShape* form) const;
    void _join(btRigidBody& object), _leave(btRigidBody& object), _leave_all();
    void _carry(btRigidBody& object, const btTransform& beside, float dt) const;
    void _drive_loose();
    template <class Call> void _each_object(const Call& call) {
        if (convex) call(*convex, middle);
        for (Part& part : parts)
            if (part.own) call(*part.own, part.at);
    }

    Body::Moves _moves;
    Vec3 _scale{1, 1, 1};
    uint32_t _stamp = 0;                         // of the body's place
    btTransform _ticked;                         // where it stood when the last tick began
    Vec3 _velocity, _spin;                       // as last written to the body
    bool _slept = false;
    float _kg = 0;
};

constexpr float GROUND = 0.7f;                   // height of a normal: vehicles drive over what is flatter

// Whom a query or a mover may meet.
struct Wanted {
    uint32_t mask = 1;
    const Without* without = nullptr;
    const Body* self = nullptr;
    bool drives = false;                         // vehicles: no ground stops or lifts them, their height is the game's affair
    const Shape* below[2] = {};                  // what a vehicle stands on, and its nose: a jump ramp, say
    bool operator()(const btBroadphaseProxy* proxy) const;
    bool drives_over(const Shape& shape, int triangle, Vec3 normal, Vec3 dir = {}) const;
};

Body* body_of(const btCollisionObject* object);
Shape* shape_of(const btCollisionShape& form);   // null when it has left

// body_sweeps.cpp: the first thing in the way of a convex form
Hit first_in_way(const btConvexShape& form, const btTransform& from, Vec3 way, const Wanted& wanted, float share = 1);

// body_touches.cpp: all points at which a form that is held somewhere overlaps others
struct Touch {
    Shape* shape;
    Vec3 point, normal;                          // normal: from the shape to the held form
    float deep;                                  // m
    int triangle;                                // of a MESH
};
std::vector<Touch> touches(const btConvexShape& form, const btTransform& at, const Wanted& wanted);

// Everything known to the library. `world()` is up to date with shapes added this moment.
struct World {
    struct Dispatcher : btCollisionDispatcher {
        using btCollisionDispatcher::btCollisionDispatcher;
        bool needsCollision(const btCollisionObject* a, const btCollisionObject* b) override;
        bool asked = false;                      // a query runs: it has chosen the pair itself
    };
    // What is fast stops at whatever is in its way; looking there a second time, before the step, only costs.
    struct Dynamics : btDiscreteDynamicsWorld {
        using btDiscreteDynamicsWorld::btDiscreteDynamicsWorld;
        void createPredictiveContacts(btScalar) override {}
    };
    struct Pairs : btOverlapFilterCallback {
        bool needBroadphaseCollision(btBroadphaseProxy* a, btBroadphaseProxy* b) const override;
    };

    World();
    void catch_up();

    btDefaultCollisionConfiguration settings;
    Dispatcher dispatcher{&settings};
    Pairs pairs;
    btDbvtBroadphase tree;
    btSequentialImpulseConstraintSolver solver;
    Dynamics dynamics{&dispatcher, &tree, &solver, &settings};

    std::vector<Entry*> entries;
    std::vector<Entry*> changed;                 // shapes came or went since the last query
    std::vector<Hold*> holds;                    // of the joints in the scene
};
World& everything();                             // as it is
World& world();                                  // caught up

void meet_ground(World& world);                  // body_on_ground.cpp: how simple things lie on it

// joint.cpp
void prepare_joints(float dt);                   // makes those that can be, and fits them to the length of the tick
void unhinge(const btRigidBody& object);         // it leaves the library; its joints come back with it
}
