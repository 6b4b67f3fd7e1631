#pragma once
#include "platform/node.h"

class Body;
class Shape;

// Who stops whom, what a ray meets, and what falls.
struct Solid {                                   // a form with its measures
    enum Form { BOX, SPHERE, CAPSULE, CYLINDER, HULL, MESH, HEIGHTS } form = BOX;
    Vec3 size{1, 1, 1};                          // whole sizes: diameters, heights with caps
    static Solid box(Vec3 size), sphere(float radius), capsule(float radius, float height), cylinder(float radius, float height),
        hull(std::vector<Vec3> corners), mesh(std::vector<Vec3> triangles, bool two_sided = false),
        heights(int columns, float cell, std::vector<float> samples);
};
class Shape : public Node { public: Solid solid; };                              // child of a Body; place, scale and marks count
struct Hit {
    Body* body = nullptr;  Shape* shape = nullptr;
    Vec3 point, normal;                          // normal: from the obstacle to whoever asked
    float share = 1, deep = 0;                   // free part of the way; metres of overlap
    std::vector<Vec3> patch;                     // movers: all points touched
    explicit operator bool() const { return body; }
};
struct Moved { Vec3 velocity, real; bool on_floor = false; std::vector<Hit> hits; };        // what is left; what it really did
struct Ground { float climb = 0.42f, snap = 0.45f, steepest = 0.873f; };         // m, m, rad
class Body : public Node { public:
    enum Moves { NEVER, BY_CODE, BY_PHYSICS } moves = BY_CODE;
    uint32_t layer = 1, mask = 1;                // what I am; what stops me
    Vec3 velocity, spin;                         // BY_PHYSICS: read and written at any time, as position is
    float kg = 1, friction = 0.5f, bounce = 0, drag = 0, spin_drag = 0, gravity = 9.81f;
    bool fast = false, may_sleep = true;         // fast: never tunnels
    Shape* add_shape(std::string_view name, Solid solid, Vec3 at = {});
    Moved walk(Vec3 velocity, float dt, const Ground& ground = {});
    Moved slide(Vec3 velocity, float dt);        // knows no floor: vehicles, aircraft
    Moved push(Vec3 way);                        // stops at the first thing
    bool blocked(const Transform& from, Vec3 way) const;                         // without moving
    void impulse(Vec3 amount, Vec3 at), pass_through(Body* other, bool on = true);
    void moved();                                // queries of this very step shall see my new place
};
class Joint : public Node {                      // x of `at` is the axis; retire it to cut it
public:
    void hinge(Body* a, Body* b, const Transform& at, float low, float high, float bias, float softness, float relaxation = 1);
    void cone(Body* a, Body* b, const Transform& at, float swing, float twist, float bias, float softness, float relaxation = 1);
};
namespace physics {
    using Without = std::vector<const Body*>;
    Hit ray(Vec3 from, Vec3 to, uint32_t mask, const Without& without = {});
    Hit sweep(const Solid& solid, const Transform& from, Vec3 way, uint32_t mask, const Without& without = {});
    std::vector<Hit> overlaps(const Solid& solid, const Transform& at, uint32_t mask, int most = 8, const Without& without = {});
}
