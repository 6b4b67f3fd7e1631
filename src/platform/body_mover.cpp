#include "platform/physics_library.h"

#include <algorithm>

// How bodies moved by code get about: people walk, vehicles slide, and both stop at what is in their way.

namespace physics {
namespace {
constexpr float SKIN = 0.002f;                   // m kept free before everything
constexpr int MOST_CASTS = 5;                    // in one move; a corner takes three
constexpr int MOST_PUSHES = 4;                   // out of overlaps
constexpr float PRESS = 0.003f;                  // m beyond the skin: so far a stopped form is pressed on, to feel all points
constexpr float EDGE = 0.02f;                    // m behind an edge, where its face is looked for

// All overlaps at one place, for getting out of them.
struct Overlaps : btCollisionWorld::ContactResultCallback {
    struct One { Vec3 normal; float deep; };
    const Wanted& wanted;
    const btCollisionObject* self;
    std::vector<One> all;

    Overlaps(const Wanted& wanted, const btCollisionObject* self) : wanted(wanted), self(self) {}
    bool needsCollision(btBroadphaseProxy* proxy) const override { return wanted(proxy); }
    btScalar addSingleResult(btManifoldPoint& at, const btCollisionObjectWrapper* a, int, int, const btCollisionObjectWrapper* b, int,
                             int) override {
        const bool first = a->getCollisionObject() == self;
        if (at.getDistance() < -SKIN && shape_of(first ? b : a))
            all.push_back({vec(first ? at.m_normalWorldOnB : -at.m_normalWorldOnB), -at.getDistance()});
        return 0;
    }
};

// The points at which a pressed form touches one shape.
struct Patch : btManifoldResult {
    const Shape* shape;
    std::vector<Vec3> points;

    Patch(const btCollisionObjectWrapper* self, const btCollisionObjectWrapper* other, const Shape* shape)
        : btManifoldResult(self, other), shape(shape) {}
    void addContactPoint(const btVector3&, const btVector3& point, btScalar) override {
        if (shape_of(m_body0Wrap) == shape || shape_of(m_body1Wrap) == shape) points.push_back(vec(point));
    }
};

std::vector<Vec3> patch_between(btCollisionObject& self, btCollisionObject& other, const Shape* shape) {
    World& all = everything();
    const btCollisionObjectWrapper a(nullptr, self.getCollisionShape(), &self, self.getWorldTransform(), -1, -1),
        b(nullptr, other.getCollisionShape(), &other, other.getWorldTransform(), -1, -1);
    Patch patch(&a, &b, shape);
    all.dispatcher.asked = true;
    btCollisionAlgorithm* const test = all.dispatcher.findAlgorithm(&a, &b, nullptr, BT_CONTACT_POINT_ALGORITHMS);
    test->processCollision(&a, &b, all.dynamics.getDispatchInfo(), &patch);
    test->~btCollisionAlgorithm();
    all.dispatcher.freeCollisionAlgorithm(test);
    all.dispatcher.asked = false;
    return patch.points;
}
}

// One body on its way through one move.
class Mover {
public:
    explicit Mover(const Body& body);

    Met meet(Vec3 way) const;                    // the first thing in the way of any of its forms
    float go(const Met& hit, Vec3 way);          // up to it; the share that it went
    void leave_overlaps();
    void touch(const Met& hit);
    void slide(Vec3 way, Vec3& velocity);
    void walk(Vec3 way, Vec3& velocity, const Ground& ground);
    Vec3 arrive();                               // the body follows; metres from where the move began

    btTransform at;
    std::vector<Hit> hits;
    bool on_floor = false;
    float floor_height = 0;

private:
    bool _climb(const Met& hit, Vec3& way, const Ground& ground);
    void _come_down(const Ground& ground);
    bool _carries(const Met& hit, const Ground& ground) const;

    Entry& _entry;
    const Wanted _wanted;
};

namespace {
// What is left of a way along a plane that stops it, without running into those met before.
Vec3 along(Vec3 way, Vec3 plane, const std::vector<Vec3>& before) {
    Vec3 rest = way - plane * std::min(dot(way, plane), 0.0f);
    for (Vec3 other : before) {
        if (dot(rest, other) > -1e-6f) continue;
        const Vec3 crease = unit(cross(other, plane));
        rest = crease * dot(way, crease);
    }
    return rest;
}
}

Mover::Mover(const Body& body) : _entry(*Entry::of(body)), _wanted{body.mask, nullptr, &body} {
    world();
    _entry.read();
    at = _entry.place;
}

Met Mover::meet(Vec3 way) const {
    if (!_entry.convex) return {};
    if (!_entry.tree) return first_in_way(static_cast<btConvexShape&>(*_entry.convex->getCollisionShape()), at * _entry.middle, way, _wanted);
    Met nearest;
    for (int i = 0; i < _entry.tree->getNumChildShapes(); ++i) {
        const btConvexShape& form = static_cast<btConvexShape&>(*_entry.tree->getChildShape(i));
        if (Met hit = first_in_way(form, at * _entry.tree->getChildTransform(i), way, _wanted, nearest.share)) nearest = std::move(hit);
    }
    return nearest;
}

float Mover::go(const Met& hit, Vec3 way) {
    float share = 1;
    if (hit) {
        const float size = length(way), steep = std::max(-dot(hit.normal, way) / size, 0.05f);
        share = std::clamp(hit.share - SKIN / steep / size, 0.0f, 1.0f);
    }
    at.getOrigin() += bt(way * share);
    return share;
}

void Mover::leave_overlaps() {
    if (!_entry.convex) return;
    for (int i = 0; i < MOST_PUSHES; ++i) {
        _entry.convex->setWorldTransform(at * _entry.middle);
        Overlaps overlaps(_wanted, _entry.convex.get());
        everything().touch(*_entry.convex, overlaps);
        if (overlaps.all.empty()) return;
        Vec3 out;
        for (const auto& [normal, deep] : overlaps.all) out += normal * std::max(deep - SKIN / 2 - dot(out, normal), 0.0f);
        at.getOrigin() += bt(out);
    }
}

// A box that stops flat against a wall touches it with a whole face. Only pressed a little into it does the library tell all corners.
void Mover::touch(const Met& hit) {
    Hit& kept = hits.emplace_back(hit);
    const int form = _entry.convex->getCollisionShape()->getShapeType();
    if (form != CAPSULE_SHAPE_PROXYTYPE && form != SPHERE_SHAPE_PROXYTYPE) {
        btTransform pressed = at;
        pressed.getOrigin() -= bt(hit.normal * (SKIN + PRESS));
        _entry.convex->setWorldTransform(pressed * _entry.middle);
        kept.patch = patch_between(*_entry.convex, *hit.object, hit.shape);
    }
    if (kept.patch.empty()) kept.patch = {kept.point};
}

void Mover::slide(Vec3 way, Vec3& velocity) {
    std::vector<Vec3> planes;
    for (int cast = 0; cast < MOST_CASTS && length(way) > 1e-5f; ++cast) {
        const Met hit = meet(way);
        way *= 1 - go(hit, way);
        if (!hit) return;
        touch(hit);
        way = along(way, hit.normal, planes);
        velocity = along(velocity, hit.normal, planes);
        planes.push_back(hit.normal);
    }
}

void Mover::walk(Vec3 way, Vec3& velocity, const Ground& ground) {
    const float upright = std::cos(ground.steepest);
    const bool stood = on_floor, rising = velocity.y > 0.01f;
    on_floor = false;

    std::vector<Vec3> planes, walls;
    for (int cast = 0; cast < MOST_CASTS && length(way) > 1e-5f; ++cast) {
        const Met hit = meet(way);
        way *= 1 - go(hit, way);
        if (!hit) break;
        if (stood && !rising && hit.normal.y < upright && _climb(hit, way, ground)) continue;

        touch(hit);
        Vec3 plane = hit.normal;
        if (plane.y >= upright) {
            on_floor = !rising;
            velocity.y = std::max(velocity.y, 0.0f);       // a slope slows the step, not the will to walk
        } else {
            if (stood && plane.y > 0.01f) plane = unit(level(plane));      // too steep: nobody is carried up it
            velocity = along(velocity, plane, walls);
            walls.push_back(plane);
        }
        way = along(way, plane, planes);
        planes.push_back(plane);
    }
    if (stood && !on_floor && !rising) _come_down(ground);
    if (on_floor) {
        velocity.y = 0;
        floor_height = at.getOrigin().y();
    }
}

// A kerb or a step: the same way once more, a little higher, and down onto what is there.
bool Mover::_climb(const Met& hit, Vec3& way, const Ground& ground) {
    const Vec3 ahead = level(way);
    if (ground.climb <= 0 || hit.normal.y < -0.1f || way.y > 0.02f || length(ahead) < 1e-4f) return false;

    const btTransform below = at;
    const Vec3 up = UP * ground.climb;
    const float risen = go(meet(up), up) * ground.climb;
    const float gone = go(meet(ahead), ahead);
    const Vec3 down = UP * -(risen + 0.02f);
    const Met floor = meet(down);
    if (gone > 0.02f && floor && _carries(floor, ground)) {
        go(floor, down);
        if (at.getOrigin().y() > below.getOrigin().y() + 0.001f) {
            on_floor = true;
            way = ahead * (1 - gone);
            return true;
        }
    }
    at = below;
    return false;
}

// Down a slope or a kerb the feet stay on the ground.
void Mover::_come_down(const Ground& ground) {
    const Vec3 down = UP * -ground.snap;
    const Met floor = meet(down);
    if (!floor || !(floor.normal.y >= std::cos(ground.steepest) || _carries(floor, ground))) return;
    go(floor, down);
    on_floor = true;
}

// Flat enough to stand on, and no higher above the last floor than a step. An edge counts as the face behind it,
// or a round body would hop at every kerb.
bool Mover::_carries(const Met& hit, const Ground& ground) const {
    const float upright = std::cos(ground.steepest);
    if (hit.point.y > floor_height + ground.climb + 0.005f) return false;
    if (hit.normal.y >= upright) return true;
    const Vec3 inwards = unit(level(-hit.normal));
    if (hit.normal.y < 0.02f || inwards == Vec3{}) return false;
    const Vec3 behind = hit.point + inwards * EDGE;
    const Hit face = ray(behind + UP * 0.05f, behind - UP * 0.05f, _wanted.mask, {_wanted.self});
    return face && face.normal.y >= upright;
}

Vec3 Mover::arrive() {
    const Vec3 way = vec(at.getOrigin() - _entry.place.getOrigin());
    _entry.shift(way);
    return way;
}

void Entry::shift(Vec3 way) {
    const Node* const parent = body.parent();
    body.position += parent && !body.free_standing ? inverse(parent->world_place().basis) * way : way;
    _stamp = body.place_stamp();
    put(bt(body.world_place()));
}
}

// Outside the scene nothing is in the way and nobody gets anywhere.
Moved Body::walk(Vec3 velocity, float dt, const Ground& ground) {
    Moved moved{velocity};
    if (!_entry || dt <= 0) return moved;
    physics::Mover mover(*this);
    mover.on_floor = _on_floor;
    mover.floor_height = _floor_height;
    mover.leave_overlaps();
    mover.walk(velocity * dt, moved.velocity, ground);
    _floor_height = mover.floor_height;
    _on_floor = moved.on_floor = mover.on_floor;
    moved.real = mover.arrive() / dt;
    moved.hits = std::move(mover.hits);
    return moved;
}

Moved Body::slide(Vec3 velocity, float dt) {
    Moved moved{velocity};
    if (!_entry || dt <= 0) return moved;
    physics::Mover mover(*this);
    mover.leave_overlaps();
    mover.slide(velocity * dt, moved.velocity);
    moved.real = mover.arrive() / dt;
    moved.hits = std::move(mover.hits);
    return moved;
}

Moved Body::push(Vec3 way) {
    Moved moved{way};
    if (!_entry) return moved;
    physics::Mover mover(*this);
    mover.leave_overlaps();
    const physics::Met hit = mover.meet(way);
    moved.velocity = way * (1 - mover.go(hit, way));
    if (hit) mover.touch(hit);
    moved.real = mover.arrive();
    moved.hits = std::move(mover.hits);
    return moved;
}

bool Body::blocked(const Transform& from, Vec3 way) const {
    if (!_entry) return false;
    physics::Mover mover(*this);
    mover.at = physics::bt(from);
    return bool(mover.meet(way));
}
