/*
 * Finds the points where a convex form, held still, reaches into other bodies. TouchTest narrows
 * the search by boxes, first in the world's trees and then in a compound's own, and runs the
 * library's test on each pair that is left. The library hands its points to Points, which adds
 * them to one list. touches() returns that list as it is; overlaps() reduces it to one hit for
 * each shape.
 */
#include "platform/physics_library.h"

#include <algorithm>

// Where a form that is held in one place touches others.

namespace physics {
namespace {
// What the library finds between two forms.
struct Points : btManifoldResult {
    Shape* const shape;
    std::vector<Touch>& all;

    Points(const btCollisionObjectWrapper& held, const btCollisionObjectWrapper& other, Shape* shape, std::vector<Touch>& all)
        : btManifoldResult(&held, &other), shape(shape), all(all) {
        m_index1 = 0;                            // the library sets it for triangles alone
    }
    void addContactPoint(const btVector3& normal, const btVector3& point, btScalar distance) override {
        // A gap is no touch. An overlap comes as a negative distance and is stored as a positive
        // depth.
        if (distance >= 0) return;
        // The library may have the pair the other way round. Turning the normal back keeps it
        // pointing from the other shape towards the held form.
        const bool swapped = m_manifoldPtr->getBody0() != m_body0Wrap->getCollisionObject();
        all.push_back({shape, vec(point), vec(swapped ? -normal : normal), -distance, m_index1});
    }
};

// A branch whose box misses is dropped with all below it; the root of an empty tree is null.
template <class Call> void leaves_in(const btDbvtNode* node, const btDbvtVolume& box, const Call& call) {
    if (!node || !Intersect(node->volume, box)) return;
    if (node->isleaf()) return call(*node);
    leaves_in(node->childs[0], box, call);
    leaves_in(node->childs[1], box, call);
}

class TouchTest {
public:
    TouchTest(const btConvexShape& form, const btTransform& at) : _form(form), _at(at) {
        // The library tests pairs of objects, so the form gets one that never enters the world. It
        // only points to the form, which must outlive this test.
        _held.setCollisionShape(const_cast<btConvexShape*>(&form));
        _held.setWorldTransform(at);
    }

    std::vector<Touch> all(const Wanted& wanted) {
        World& world = everything();
        world.dispatcher.asked = true;
        // The broadphase keeps moving and settled objects in separate trees, and both have to be
        // searched.
        for (const btDbvt& set : world.tree.m_sets)
            leaves_in(set.m_root, _box_in(btTransform::getIdentity()), [&](const btDbvtNode& leaf) {
                const auto* proxy = static_cast<const btBroadphaseProxy*>(leaf.data);
                if (wanted(proxy)) _try(*static_cast<btCollisionObject*>(proxy->m_clientObject));
            });
        world.dispatcher.asked = false;
        // Gives the list away, so a TouchTest answers once.
        return std::move(_found);
    }

private:
    // The form's box in the space of the tree that is searched: the world's, or the object's own
    // for the children of a compound.
    btDbvtVolume _box_in(const btTransform& space) const {
        btVector3 low, high;
        _form.getAabb(space.inverse() * _at, low, high);
        return btDbvtVolume::FromMM(low, high);
    }
    void _try(const btCollisionObject& object) {
        const btCollisionShape& form = *object.getCollisionShape();
        const btTransform& at = object.getWorldTransform();
        if (!form.isCompound()) return _try_form(object, form, at);
        const auto& tree = static_cast<const btCompoundShape&>(form);
        // Needs compounds that were built with their tree.
        leaves_in(tree.getDynamicAabbTree()->m_root, _box_in(at), [&](const btDbvtNode& leaf) {
            _try_form(object, *tree.getChildShape(leaf.dataAsInt), at * tree.getChildTransform(leaf.dataAsInt));
        });
    }
    void _try_form(const btCollisionObject& object, const btCollisionShape& form, const btTransform& at) {
        Shape* const shape = shape_of(form);
        if (!shape) return;
        World& world = everything();
        const btCollisionObjectWrapper held(nullptr, &_form, &_held, _at, -1, -1), other(nullptr, &form, &object, at, -1, -1);
        Points points(held, other, shape, _found);
        btCollisionAlgorithm* const test = world.dispatcher.findAlgorithm(&held, &other, nullptr, BT_CONTACT_POINT_ALGORITHMS);
        test->processCollision(&held, &other, world.dynamics.getDispatchInfo(), &points);
        // The dispatcher supplied the memory, so `delete` won't do: destroy first, then give the
        // memory back.
        test->~btCollisionAlgorithm();
        world.dispatcher.freeCollisionAlgorithm(test);
    }

    const btConvexShape& _form;
    const btTransform _at;
    btCollisionObject _held;
    std::vector<Touch> _found;
};
}

std::vector<Touch> touches(const btConvexShape& form, const btTransform& at, const Wanted& wanted) {
    return TouchTest(form, at).all(wanted);
}

// The deepest point with each shape, the deepest shape first.
std::vector<Hit> overlaps(const Solid& solid, const Transform& at, uint32_t mask, int most, const Without& without) {
    world();
    const auto [form, offset] = form_of(solid, scale_of(at.basis));
    if (!form || !form->isConvex()) return {};
    std::vector<Touch> all = touches(static_cast<btConvexShape&>(*form), bt(at), {mask, &without});
    // With the deepest first, the first touch of a shape is its deepest and later ones can be
    // skipped. A 0.1, B 0.3, A 0.2 becomes B 0.3, A 0.2.
    std::stable_sort(all.begin(), all.end(), [](const Touch& a, const Touch& b) { return a.deep > b.deep; });

    std::vector<Hit> hits;
    for (const Touch& touch : all) {
        const auto known = [&](const Hit& hit) { return hit.shape == touch.shape; };
        // 0 gives no hits; a negative number is never reached and so sets no limit.
        if (int(hits.size()) == most) break;
        if (std::any_of(hits.begin(), hits.end(), known)) continue;
        hits.push_back({static_cast<Body*>(touch.shape->parent()), touch.shape, touch.point, touch.normal, 0, touch.deep});
    }
    return hits;
}
}
