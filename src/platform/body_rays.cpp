/*
 * Finds the first thing a ray meets, as a share of its way from 0 to 1. ray() builds a RayTest,
 * which walks the broadphase trees, lets the filter choose, and tries each object as triangles, a
 * single form or a compound with a tree of its own. Convex forms are solved in their own space by
 * the into functions, while triangles go through the library with TriangleTest as judge. The
 * nearest share so far is common to all of these and shrinks with each hit, so later branches are
 * cut off early.
 */
#include "platform/physics_library.h"

#include <BulletCollision/CollisionShapes/btConvexPolyhedron.h>
#include <BulletCollision/NarrowPhaseCollision/btRaycastCallback.h>
#include <algorithm>

// What a ray meets first. Convex forms are worked out here, to the last digit: the library only feels its way to them,
// and close to an edge its normals lean. Triangles it does well.

namespace physics {
namespace {
// More than 1, so a miss loses every comparison with the nearest share, which starts at 1.
constexpr float NEVER = 2;                       // as a share of a ray: not met

// The way is the whole stretch from start to end, not a unit vector. Spaces only turn and shift
// it, so a share found in one holds in all of them.
struct Ray {
    btVector3 from, way;
    // A vector times a matrix is the inverse turn here; the way is a direction and must not be
    // shifted.
    Ray in(const btTransform& space) const { return {space.invXform(from), way * space.getBasis()}; }
};
struct Strike {
    float share = NEVER;
    btVector3 normal{0, 0, 0};
};

// The part of a ray inside a form that is an intersection: each face cuts something off.
struct Span {
    float in = -INFINITY, out = INFINITY;
    btVector3 normal{0, 0, 0};

    // A face is crossed at -height / speed. From z = 600 to 750 against a box of half 1 at 700,
    // the near face has height 99 and speed -150, so the ray enters at 0.66; the far one has -101
    // and 150, so it leaves at 0.673. The last entry and the first exit count. A ray that runs
    // alongside a face and above it misses altogether.
    void cut(const btVector3& face, float height, float speed) {     // of the start above the face, and along the way
        if (speed < 0) {
            if (-height / speed > in) in = -height / speed, normal = face;
        } else if (speed > 0) out = std::min(out, -height / speed);
        else if (height > 0) out = -INFINITY;
    }
    Strike strike() const { return in >= 0 && in <= out && in <= 1 ? Strike{in, normal} : Strike{}; }    // from inside: none
};

Strike into_box(const Ray& ray, const btVector3& half) {
    Span span;
    for (int i = 0; i < 3; ++i)
        for (const float side : {-1.0f, 1.0f}) {
            btVector3 face(0, 0, 0);
            face[i] = side;
            span.cut(face, side * ray.from[i] - half[i], side * ray.way[i]);
        }
    return span.strike();
}

Strike into_hull(const Ray& ray, const btConvexPolyhedron& hull) {
    Span span;
    for (int i = 0; i < hull.m_faces.size(); ++i) {
        // The plane is a normal and an offset, so normal * point + offset is the height above the
        // face.
        const btScalar* const plane = hull.m_faces[i].m_plane;
        const btVector3 face(plane[0], plane[1], plane[2]);
        span.cut(face, face.dot(ray.from) + plane[3], face.dot(ray.way));
    }
    return span.strike();
}

// Where a ray enters and leaves a ball, or with `flat` an endless upright tube.
Span through_round(const Ray& ray, float radius, bool flat) {
    const btVector3 kept(1, flat ? 0 : 1, 1), from = ray.from * kept, way = ray.way * kept;
    // The roots of a * t * t + 2 * b * t + c = 0. With `flat` the y parts are gone, which makes
    // the ball a tube.
    const float a = way.length2(), b = from.dot(way), c = from.length2() - radius * radius, root = b * b - a * c;
    Span span;
    // No movement across the round, as when a ray runs along the tube: outside it misses, inside
    // the span stays endless and the caps of a cylinder may still cut it.
    if (a < 1e-12f) {
        if (c > 0) span.out = -INFINITY;
        return span;
    }
    if (root < 0) return span.out = -INFINITY, span;
    span.in = (-b - std::sqrt(root)) / a;
    span.out = (-b + std::sqrt(root)) / a;
    span.normal = (from + way * span.in) / radius;
    return span;
}

Strike into_cylinder(const Ray& ray, const btVector3& half) {
    Span span = through_round(ray, half.x(), true);
    // The two caps are faces like those of a box, so the normal comes from whichever is entered
    // last, tube or cap.
    for (const float side : {-1.0f, 1.0f}) span.cut({0, side, 0}, side * ray.from.y() - half.y(), side * ray.way.y());
    return span.strike();
}

Strike into_capsule(const Ray& ray, float radius, float half) {
    const btVector3 nearest(0, std::clamp(ray.from.y(), -half, half), 0);
    // A capsule is a union, not an intersection, so one Span can't hold it. Without this check a
    // ray from inside the tube could strike the end ball hidden within the capsule.
    if ((ray.from - nearest).length2() < radius * radius) return {};
    Strike first = through_round(ray, radius, true).strike();
    // The tube was taken as endless: a strike beyond its ends belongs to the balls, or is none.
    if (std::abs(ray.from.y() + ray.way.y() * first.share) > half) first = {};
    for (const float end : {-half, half}) {
        const Strike cap = through_round({ray.from - btVector3(0, end, 0), ray.way}, radius, false).strike();
        if (cap.share < first.share) first = cap;
    }
    return first;
}

Strike into(const btCollisionShape& form, const Ray& ray) {
    switch (form.getShapeType()) {
        case BOX_SHAPE_PROXYTYPE: return into_box(ray, static_cast<const btBoxShape&>(form).getHalfExtentsWithMargin());
        case SPHERE_SHAPE_PROXYTYPE: return through_round(ray, static_cast<const btSphereShape&>(form).getRadius(), false).strike();
        case CYLINDER_SHAPE_PROXYTYPE: return into_cylinder(ray, static_cast<const btCylinderShape&>(form).getHalfExtentsWithMargin());
        case CAPSULE_SHAPE_PROXYTYPE: {
            const auto& capsule = static_cast<const btCapsuleShape&>(form);
            return into_capsule(ray, capsule.getRadius(), capsule.getHalfHeight());
        }
        // Everything else has to be a hull, and one whose polyhedron has been built: the library
        // makes it only on request.
        default: return into_hull(ray, *static_cast<const btConvexHullShape&>(form).getConvexPolyhedron());
    }
}

// Every leaf of a tree whose box the ray enters before `nearest`, the nearer branch first.
class TreeWalk {
public:
    TreeWalk(const Ray& ray, const float& nearest) : _ray(ray), _nearest(nearest) {
        // A huge number in place of infinity: a start exactly on a side of the box would give 0 *
        // infinity, which is no number.
        for (int i = 0; i < 3; ++i) _per[i] = std::abs(ray.way[i]) < 1e-12f ? 1e12f : 1 / ray.way[i];
    }
    template <class Call> void leaves(const btDbvtNode* node, const Call& call) const {
        if (node && _entry(*node) <= _nearest) _below(*node, call);
    }

private:
    template <class Call> void _below(const btDbvtNode& node, const Call& call) const {
        if (node.isleaf()) return call(node);
        const btDbvtNode *first = node.childs[0], *second = node.childs[1];
        float a = _entry(*first), b = _entry(*second);
        if (b < a) std::swap(first, second), std::swap(a, b);
        if (a <= _nearest) _below(*first, call);
        // Asked again after the first branch, because a hit there may have lowered `_nearest`
        // through the reference.
        if (b <= _nearest) _below(*second, call);
    }
    float _entry(const btDbvtNode& node) const {
        // Each axis narrows the stretch within the box. A start inside gives 0, so such a branch
        // is always entered.
        float in = 0, out = 1;
        for (int i = 0; i < 3; ++i) {
            const float low = (node.volume.Mins()[i] - _ray.from[i]) * _per[i], high = (node.volume.Maxs()[i] - _ray.from[i]) * _per[i];
            in = std::max(in, std::min(low, high));
            out = std::min(out, std::max(low, high));
        }
        return in <= out ? in : NEVER;
    }

    const Ray& _ray;
    const float& _nearest;
    float _per[3];
};

// Triangles, of meshes and terrain. They have an outside.
struct TriangleTest : btCollisionWorld::RayResultCallback {
    const btVector3& way;
    const bool two_sided;
    btVector3 normal{0, 0, 0};

    TriangleTest(const btVector3& way, bool two_sided, float nearest) : way(way), two_sided(two_sided) {
        // By default the library turns normals towards the ray, and then back and front couldn't
        // be told apart.
        m_flags = btTriangleRaycastCallback::kF_KeepUnflippedNormal;
        m_closestHitFraction = nearest;
    }
    // What is returned is the limit for the triangles still to come. A back that doesn't count
    // leaves it as it was, so the ray goes on through. In spite of its name the normal comes in
    // the world's directions, as `way` does.
    btScalar addSingleResult(btCollisionWorld::LocalRayResult& met, bool) override {
        const bool from_behind = met.m_hitNormalLocal.dot(way) > 0;
        if (from_behind && !two_sided) return m_closestHitFraction;
        normal = from_behind ? -met.m_hitNormalLocal : met.m_hitNormalLocal;
        return m_closestHitFraction = met.m_hitFraction;
    }
};

class RayTest {
public:
    RayTest(Vec3 from, Vec3 to) : _ray{bt(from), bt(to - from)} {}

    Hit first(const Wanted& wanted) {
        const TreeWalk walk(_ray, _nearest);
        // The broadphase keeps moving and resting things in separate trees. world() first takes in
        // pending changes.
        for (const btDbvt& set : world().tree.m_sets)
            walk.leaves(set.m_root, [&](const btDbvtNode& leaf) {
                const auto* proxy = static_cast<const btBroadphaseProxy*>(leaf.data);
                if (wanted(proxy)) _try(*static_cast<btCollisionObject*>(proxy->m_clientObject));
            });
        // Only now is the share final, so the point is worked out once.
        if (_hit) _hit.share = _nearest, _hit.point = vec(_ray.from + _ray.way * _nearest);
        return _hit;
    }

private:
    void _try(btCollisionObject& object) {
        const btCollisionShape& form = *object.getCollisionShape();
        if (form.isConcave()) return _try_triangles(object);
        if (!form.isCompound()) return _try_form(object, form, object.getWorldTransform());
        const auto& tree = static_cast<const btCompoundShape&>(form);
        const Ray local = _ray.in(object.getWorldTransform());
        // The walk happens in the compound's space, but shares `_nearest` with the outer one.
        TreeWalk(local, _nearest).leaves(tree.getDynamicAabbTree()->m_root, [&](const btDbvtNode& leaf) {
            _try_form(object, *tree.getChildShape(leaf.dataAsInt), object.getWorldTransform() * tree.getChildTransform(leaf.dataAsInt));
        });
    }
    void _try_form(const btCollisionObject& object, const btCollisionShape& form, const btTransform& at) {
        const Strike strike = into(form, _ray.in(at));
        // The strike's normal is in the form's space and has to be turned into the world's.
        if (strike.share < _nearest) _take(object, form, strike.share, at.getBasis() * strike.normal);
    }
    void _try_triangles(btCollisionObject& object) {
        const btCollisionShape& form = *object.getCollisionShape();
        const auto* const shape = static_cast<const Shape*>(form.getUserPointer());
        TriangleTest test(_ray.way, shape && shape->solid.two_sided, _nearest);
        const btTransform from(btMatrix3x3::getIdentity(), _ray.from), to(btMatrix3x3::getIdentity(), _ray.from + _ray.way);
        btCollisionWorld::rayTestSingle(from, to, &object, &form, object.getWorldTransform(), test);
        if (test.m_closestHitFraction < _nearest) _take(object, form, test.m_closestHitFraction, test.normal);
    }
    void _take(const btCollisionObject& object, const btCollisionShape& form, float share, const btVector3& normal) {
        Shape* const shape = shape_of(form);
        // A form without a Shape is passed over before `_nearest` changes, so it hides nothing
        // behind it.
        if (!shape) return;
        _nearest = share;
        _hit.body = body_of(&object);
        _hit.shape = shape;
        _hit.normal = vec(normal);
    }

    const Ray _ray;
    float _nearest = 1;
    Hit _hit;
};
}

Hit ray(Vec3 from, Vec3 to, uint32_t mask, const Without& without) {
    // A ray without length has no direction and meets nothing.
    return from == to ? Hit{} : RayTest(from, to).first({mask, &without});
}
}
