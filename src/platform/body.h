#pragma once
#include "platform/node.h"

#include <memory>
#include <vector>

class Body;
class Shape;
namespace physics { struct Entry; struct Hold; }

// Who stops whom, what a ray meets, and what falls.

// A form with its measures, middle at the origin. Capsules and cylinders stand upright.
struct Solid {
    enum Form { BOX, SPHERE, CAPSULE, CYLINDER, HULL, MESH, HEIGHTS } form = BOX;
    Vec3 size{1, 1, 1};                          // whole sizes: diameters, heights with caps

    std::shared_ptr<const std::vector<Vec3>> points;      // HULL: its corners; MESH: three a triangle, clockwise seen from outside
    bool two_sided = false;                               // MESH: rays meet it from both sides
    int columns = 0;                                      // HEIGHTS: samples along x; the rows follow each other along z
    float cell = 1;                                       // HEIGHTS: m between two samples
    std::shared_ptr<const std::vector<float>> samples;    // HEIGHTS: m above the node

    static Solid box(Vec3 size), sphere(float radius), capsule(float radius, float height), cylinder(float radius, float height),
        hull(std::vector<Vec3> corners), mesh(std::vector<Vec3> triangles, bool two_sided = false),
        heights(int columns, float cell, std::vector<float> samples);
    bool operator==(const Solid&) const = default;
};

// One form of a body: a direct child of it. Its place, scale and marks count.
class Shape : public Node {
public:
    Solid solid;

protected:
    void _enlist() override, _delist() override;
};

struct Hit {
    Body* body = nullptr;  Shape* shape = nullptr;
    Vec3 point, normal;                          // normal: from the obstacle to whoever asked
    float share = 1, deep = 0;                   // free part of the way; metres of overlap
    std::vector<Vec3> patch;                     // movers: all points touched
    explicit operator bool() const { return body; }
};

struct Moved {
    Vec3 velocity, real;                         // what is left of it; what the body really did. After a push: metres
    bool on_floor = false;
    std::vector<Hit> hits;                       // in the order in which they came; of a walk also what it stands on
};

struct Ground { float climb = 0.42f, snap = 0.45f, steepest = 0.873f; };         // m, m, rad

// Something that stops others, or is stopped, or falls. Masks work one way: what I am stopped by is my own mask's say.
class Body : public Node {
public:
    enum Moves { NEVER, BY_CODE, BY_PHYSICS } moves = BY_CODE;
    uint32_t layer = 1, mask = 1;                // what I am; what stops me. Layer 0 takes it out of everything
    Vec3 velocity, spin;                         // BY_PHYSICS: read and written at any time, as position is
    float kg = 1, friction = 0.5f, bounce = 0, drag = 0, spin_drag = 0, gravity = 9.81f;
    float roll_friction = 0;                     // m: what is round comes to rest; a hundredth is much
    bool fast = false, may_sleep = true;         // fast: never tunnels

    Body();
    ~Body() override;
    Shape* add_shape(std::string_view name, Solid solid, Vec3 at = {});

    // For bodies moved BY_CODE. These change `position` alone, never the angles.
    Moved walk(Vec3 velocity, float dt, const Ground& ground = {});
    Moved slide(Vec3 velocity, float dt);        // vehicles, aircraft: ground and ramps neither stop nor lift them
    Moved push(Vec3 way);                        // stops at the first thing; a level push passes over ground too
    bool blocked(const Transform& from, Vec3 way) const;                         // without moving

    void impulse(Vec3 amount, Vec3 at);          // kg m/s, at a point in the world
    void pass_through(Body* other, bool on = true);
    bool passes(const Body& other) const;
    void moved();                                // queries of this very step shall see my new place

protected:
    void _enlist() override, _delist() override;

private:
    friend struct physics::Entry;
    std::unique_ptr<physics::Entry> _entry;      // what the physics library holds of it; null outside the scene
    std::vector<int64_t> _passes;                // ids of those that it passes through
    bool _on_floor = false;                      // after the last walk
    float _floor_height = 0;
};

// Holds two bodies together, which then no longer collide with each other. x of `at` is the axis; retire it to cut it.
// Angles are those by which b has turned against a since they were joined.
class Joint : public Node {
public:
    Joint();
    ~Joint() override;
    void hinge(Body* a, Body* b, const Transform& at, float low, float high, float bias, float softness, float relaxation = 1);
    void cone(Body* a, Body* b, const Transform& at, float swing, float twist, float bias, float softness, float relaxation = 1);

protected:
    void _enlist() override, _delist() override;

private:
    void _join(Body* a, Body* b, const Transform& at, float first, float second, float bias, float softness, float relaxation);
    std::unique_ptr<physics::Hold> _hold;
};

namespace physics {
    using Without = std::vector<const Body*>;
    Hit ray(Vec3 from, Vec3 to, uint32_t mask, const Without& without = {});
    Hit sweep(const Solid& solid, const Transform& from, Vec3 way, uint32_t mask, const Without& without = {});
    std::vector<Hit> overlaps(const Solid& solid, const Transform& at, uint32_t mask, int most = 8, const Without& without = {});
}
