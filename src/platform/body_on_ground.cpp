/*
 * Works out the contacts of balls, capsules and boxes with terrain by plain plane arithmetic.
 * meet_ground() registers a Maker for both orders of each pair of kinds, and a Maker builds an
 * OnGround for a pair, or hands over to the library's own maker while a query is asking. In a step
 * OnGround turns the thing into a few points with one common radius, and Below measures them
 * against the triangles the terrain passes to it. The contacts go into one manifold, which the
 * pair keeps from step to step.
 */
#include "platform/physics_library.h"

// Simple things on open ground: limbs, grenades, debris. The library feels its way to each triangle in many steps, and when
// a dozen people fall at once that is a good part of a tick. The ends of a limb or the corners of a box meet the plane of
// the triangle below them in one.

namespace physics {
namespace {
class OnGround : public btCollisionAlgorithm {
public:
    // The manifold names the thing first and the ground second, whatever the order of the pair. It
    // is taken here and given back in the destructor, so it lives exactly as long as the
    // algorithm.
    OnGround(const btCollisionAlgorithmConstructionInfo& about, const btCollisionObjectWrapper& thing, const btCollisionObjectWrapper& ground, bool swapped)
        : btCollisionAlgorithm(about), _swapped(swapped), _touch(m_dispatcher->getNewManifold(thing.getCollisionObject(), ground.getCollisionObject())) {}
    ~OnGround() override { m_dispatcher->releaseManifold(_touch); }

    void processCollision(const btCollisionObjectWrapper* a, const btCollisionObjectWrapper* b, const btDispatcherInfo&, btManifoldResult* found) override {
        const btCollisionObjectWrapper &thing = _swapped ? *b : *a, &ground = _swapped ? *a : *b;
        const btTransform &space = ground.getWorldTransform(), at = space.inverseTimes(thing.getWorldTransform());
        const btCollisionShape& form = *thing.getCollisionShape();
        Below below;
        // The library drops a contact whose sides have parted farther than this, so points farther
        // off aren't worth adding.
        below.reach = _touch->getContactBreakingThreshold();
        if (form.getShapeType() == SPHERE_SHAPE_PROXYTYPE) {
            below.radius = static_cast<const btSphereShape&>(form).getRadius();
            below.points[below.count++] = at.getOrigin();
        } else if (form.getShapeType() == CAPSULE_SHAPE_PROXYTYPE) {
            const auto& limb = static_cast<const btCapsuleShape&>(form);
            below.radius = limb.getRadius();
            for (const float end : {-1.0f, 1.0f}) below.points[below.count++] = at * btVector3(0, end * limb.getHalfHeight(), 0);
        } else {
            // Whatever is neither ball nor capsule is taken for a box: a fourth kind in
            // meet_ground() would need its own branch here. These extents include the margin, so
            // the radius stays 0. The bits of i choose the signs: 5 gives +x, -y, +z.
            const btVector3 half = static_cast<const btBoxShape&>(form).getHalfExtentsWithMargin();
            for (int i = 0; i < 8; ++i) below.points[below.count++] = at * (half * btVector3(i & 1 ? 1 : -1, i & 2 ? 1 : -1, i & 4 ? 1 : -1));
        }
        below.space = &space, below.found = found;
        // Has to come before the triangles are walked, because addContactPoint() writes into the
        // manifold set here.
        found->setPersistentManifold(_touch);
        btVector3 low = below.points[0], high = low;
        for (int i = 1; i < below.count; ++i) low.setMin(below.points[i]), high.setMax(below.points[i]);
        const btVector3 skin = btVector3(1, 1, 1) * (below.radius + below.reach);
        static_cast<const btConcaveShape*>(ground.getCollisionShape())->processAllTriangles(&below, low - skin, high + skin);
        // Contacts of earlier steps are still in the manifold: this moves them along with the two
        // bodies and drops those that have come apart.
        found->refreshContactPoints();
    }
    btScalar calculateTimeOfImpact(btCollisionObject*, btCollisionObject*, const btDispatcherInfo&, btManifoldResult*) override { return 1; }
    void getAllContactManifolds(btManifoldArray& all) override { all.push_back(_touch); }

private:
    struct Below : btTriangleCallback {
        btVector3 points[8];                     // in the ground's space
        int count = 0;
        float radius = 0, reach = 0;             // m: of the balls round them; what is nearer than this counts as a touch
        const btTransform* space = nullptr;
        btManifoldResult* found = nullptr;

        void processTriangle(btVector3* corners, int part, int triangle) override {
            btVector3 up = (corners[1] - corners[0]).cross(corners[2] - corners[0]).normalized();
            // The order of the corners doesn't matter: the push goes upwards, also for a point
            // that has sunk below the plane.
            if (up.y() < 0) up = -up;
            for (int i = 0; i < count; ++i) {
                // A ball of radius 0.5 with its centre 0.48 above the plane gives -0.02, an
                // overlap of 2 cm, and its foot lies 0.48 below the centre, on the plane.
                const float high = (points[i] - corners[0]).dot(up) - radius;
                const btVector3 foot = points[i] - up * (high + radius);
                if (high > reach || !_holds(corners, foot)) continue;
                found->setShapeIdentifiersB(part, triangle);
                found->addContactPoint(space->getBasis() * up, *space * foot, high);
            }
        }
        // Seen from above, with its edges.
        static bool _holds(const btVector3* corners, const btVector3& point) {
            // A point inside has the three edges on one side, whichever way the corners run. The
            // small tolerance lets a point on a shared edge count for both triangles, so it can't
            // slip between them.
            bool left = false, right = false;
            for (int i = 0; i < 3; ++i) {
                const btVector3 edge = corners[(i + 1) % 3] - corners[i], way = point - corners[i];
                const float side = edge.x() * way.z() - edge.z() * way.x();
                left |= side > 1e-4f, right |= side < -1e-4f;
            }
            return !(left && right);
        }
    };
    const bool _swapped;
    btPersistentManifold* const _touch;
};

struct Maker : btCollisionAlgorithmCreateFunc {
    btCollisionAlgorithmCreateFunc* library;     // for queries, who want to know each triangle

    Maker(btCollisionAlgorithmCreateFunc* library, bool swapped) : library(library) { m_swapped = swapped; }
    btCollisionAlgorithm* CreateCollisionAlgorithm(btCollisionAlgorithmConstructionInfo& about, const btCollisionObjectWrapper* a, const btCollisionObjectWrapper* b) override {
        if (static_cast<World::Dispatcher*>(about.m_dispatcher1)->asked) return library->CreateCollisionAlgorithm(about, a, b);
        // The memory has to be the dispatcher's, which gets it back when the pair ends.
        void* const memory = about.m_dispatcher1->allocateCollisionAlgorithm(sizeof(OnGround));
        return new (memory) OnGround(about, m_swapped ? *b : *a, m_swapped ? *a : *b, m_swapped);
    }
};
}

void meet_ground(World& world) {
    for (const int thing : {SPHERE_SHAPE_PROXYTYPE, CAPSULE_SHAPE_PROXYTYPE, BOX_SHAPE_PROXYTYPE})
        for (const bool swapped : {false, true}) {
            const int a = swapped ? int(TERRAIN_SHAPE_PROXYTYPE) : thing, b = swapped ? thing : int(TERRAIN_SHAPE_PROXYTYPE);
            // The library's maker is fetched before the new one takes its place, and Maker keeps
            // it for queries.
            world.dispatcher.registerCollisionCreateFunc(a, b, new Maker(world.settings.getCollisionAlgorithmCreateFunc(a, b), swapped));     // for good, as the world
        }
}
}
