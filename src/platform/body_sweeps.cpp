/*
 * Moves a convex form along a straight way through the physics world and reports the first thing
 * that holds it up. sweep() makes the form from a solid, and first_in_way() runs the library's
 * sweep with a SweepTest as callback. The library first asks Wanted whether a body counts at all,
 * then offers its hits to addSingleResult(), which keeps or refuses them. Bodies and shapes are
 * found again through the user pointers of the library's objects.
 */
#include "platform/physics_library.h"

#include <algorithm>

// What a form meets first on its way.

namespace physics {
namespace {
constexpr float LEADS_IN = -1e-4f;               // a way along a face or out of it does not meet it

// For a compound, the index in the shape info is read as the number of the child. A plain form may
// come without shape info, so it is answered first.
Shape* shape_met(const btCollisionWorld::LocalConvexResult& met) {
    const btCollisionShape& form = *met.m_hitCollisionObject->getCollisionShape();
    if (!form.isCompound()) return shape_of(form);
    return shape_of(*static_cast<const btCompoundShape&>(form).getChildShape(met.m_localShapeInfo->m_triangleIndex));
}

struct SweepTest : btCollisionWorld::ConvexResultCallback {
    const Wanted& wanted;
    const btVector3 middle, dir;                 // of the form where it starts; of its way
    Hit hit;

    SweepTest(const Wanted& wanted, const btVector3& from, const btVector3& way, float share)
        : wanted(wanted), middle(from), dir(way.normalized()) {
        // Nothing beyond this share of the way is accepted.
        m_closestHitFraction = share;
    }
    bool needsCollision(btBroadphaseProxy* proxy) const override { return wanted(proxy); }

    btScalar addSingleResult(btCollisionWorld::LocalConvexResult& met, bool in_world) override {
        Shape* const shape = shape_met(met);
        const btVector3 normal =
            in_world ? met.m_hitNormalLocal : met.m_hitCollisionObject->getWorldTransform().getBasis() * met.m_hitNormalLocal;
        // It starts in an overlap, with its middle already behind the face. Holding it there would
        // keep it from ever getting out.
        const bool from_inside = met.m_hitFraction <= 0 && normal.dot(middle - met.m_hitPointLocal) < 0;
        // Returning the old fraction refuses a hit: the search goes on as if it had not been met.
        // Gliding over a floor, normal (0, 1, 0) and way (1, 0, 0) give 0 and pass.
        if (!shape || from_inside || normal.dot(dir) >= LEADS_IN) return m_closestHitFraction;
        const int triangle = met.m_localShapeInfo ? met.m_localShapeInfo->m_triangleIndex : 0;
        if (wanted.drives && wanted.drives_over(*shape, triangle, vec(normal), vec(dir))) return m_closestHitFraction;
        m_closestHitFraction = met.m_hitFraction;
        hit.body = body_of(met.m_hitCollisionObject);
        hit.shape = shape;
        hit.normal = vec(normal);
        hit.point = vec(met.m_hitPointLocal);
        hit.share = met.m_hitFraction;
        return m_closestHitFraction;
    }
};
}

bool Wanted::operator()(const btBroadphaseProxy* proxy) const {
    const auto* const object = static_cast<const btCollisionObject*>(proxy->m_clientObject);
    const Body* const body = body_of(object);
    if (!(body->layer & mask) || body == self || body->retired()) return false;
    if (self && self->passes(*body)) return false;
    // A vehicle's sweep leaves out bodies whose own form is terrain.
    if (drives && object->getCollisionShape()->getShapeType() == TERRAIN_SHAPE_PROXYTYPE) return false;
    return !without || std::find(without->begin(), without->end(), body) == without->end();
}

// Flat faces and the edges around them. The sides of what it stands on don't hold a vehicle back: it leaves a ramp by its lip.
bool Wanted::drives_over(const Shape& shape, int triangle, Vec3 normal, Vec3 dir) const {
    if (shape.solid.form != Solid::MESH) return false;
    const bool stands_on_it = &shape == below[0] || &shape == below[1];
    // Without a direction, as for a form that is held still, the mesh it stands on doesn't count
    // at all.
    if (normal.y > GROUND || (stands_on_it && (shape.solid.two_sided || dir == Vec3{}))) return true;
    const Vec3* const corners = &(*shape.solid.points)[3 * triangle];
    const Basis turned = shape.world_place().basis;
    // The triangle's own normal, because the one reported at an edge can be tilted. Points are
    // stored three to a triangle, unshared. A positive product with `dir` means that the way
    // leaves through this face.
    const Vec3 face = unit(cross(turned * (corners[2] - corners[0]), turned * (corners[1] - corners[0])));
    return std::abs(face.y) > GROUND || (stands_on_it && dot(face, dir) > 0);
}

Body* body_of(const btCollisionObject* object) { return static_cast<Body*>(object->getUserPointer()); }

// Null for a retired shape too, so callers have to skip null.
Shape* shape_of(const btCollisionShape& form) {
    auto* const shape = static_cast<Shape*>(form.getUserPointer());
    return shape && !shape->retired() ? shape : nullptr;
}

Hit first_in_way(const btConvexShape& form, const btTransform& from, Vec3 way, const Wanted& wanted, float share) {
    // Also keeps SweepTest from normalizing a way without length.
    if (length(way) < 1e-6f) return {};
    SweepTest test(wanted, from.getOrigin(), bt(way), share);
    btTransform to = from;
    to.getOrigin() += bt(way);
    everything().dynamics.convexSweepTest(&form, from, to, test);
    return test.hit;
}

Hit sweep(const Solid& solid, const Transform& from, Vec3 way, uint32_t mask, const Without& without) {
    world();
    const auto [form, offset] = form_of(solid, scale_of(from.basis));
    // Only convex forms can be swept; others give an empty hit.
    if (!form || !form->isConvex()) return {};
    return first_in_way(static_cast<btConvexShape&>(*form), bt(from), way, {mask, &without});
}
}
