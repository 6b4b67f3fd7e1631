/*
 * Describes forms as plain values and turns them into collision shapes of Bullet. The makers at
 * the end only note measures and share points or samples; form_of builds the shape, for one scale
 * at a time. Its result is a shape and an offset, which is zero but for height fields, or an empty
 * Form when there is nothing to build from. A height field reads its samples where the Solid keeps
 * them, so they must outlive the shape.
 */
#include "platform/physics_library.h"

#include <BulletCollision/CollisionShapes/btHeightfieldTerrainShape.h>
#include <algorithm>
#include <cassert>

// Forms with their measures, and what the physics library makes of them.

namespace {
constexpr float MARGIN = 0.01f;                  // m: the library rounds edges by this much, inwards
constexpr float HULL_MARGIN = 0.001f;            // hulls grow outwards by theirs

// Starts from the first point, not from zero, so that the origin doesn't count: points at x 3 and
// 5 give 2.
Vec3 size_of(const std::vector<Vec3>& points) {
    if (points.empty()) return {};
    Box box{points[0], {}};
    for (Vec3 point : points) box = joined(box, {point, {}});
    return box.size;
}

// A mesh that owns its triangles.
struct MeshForm : btBvhTriangleMeshShape {
    // Bases are initialised before members, so the library gets the pointer before the move
    // empties it.
    explicit MeshForm(std::unique_ptr<btTriangleMesh> from)
        : btBvhTriangleMeshShape(from.get(), true), triangles(std::move(from)) {}
    std::unique_ptr<btTriangleMesh> triangles;
};

std::unique_ptr<btCollisionShape> mesh_form(const Solid& solid, Vec3 scale) {
    const std::vector<Vec3>& points = *solid.points;
    auto triangles = std::make_unique<btTriangleMesh>();
    triangles->preallocateVertices(int(points.size()));
    triangles->preallocateIndices(int(points.size()));
    // One or two points left over make no triangle: 7 points give two.
    for (size_t i = 0; i + 2 < points.size(); i += 3)      // ours are clockwise, the library's are not
        triangles->addTriangle(physics::bt(points[i] * scale), physics::bt(points[i + 2] * scale), physics::bt(points[i + 1] * scale));
    return std::make_unique<MeshForm>(std::move(triangles));
}

std::unique_ptr<btCollisionShape> hull_form(const Solid& solid, Vec3 scale) {
    auto hull = std::make_unique<btConvexHullShape>();
    // false puts off the bounding box, which is then worked out once for all corners.
    for (Vec3 corner : *solid.points) hull->addPoint(physics::bt(corner * scale), false);
    hull->recalcLocalAabb();
    hull->setMargin(HULL_MARGIN);
    hull->initializePolyhedralFeatures();        // whole faces touch, not single corners
    return hull;
}

// The library looks at a cell more on each side than a form can touch, and tests of triangles are what a walking step costs.
struct HeightsForm : btHeightfieldTerrainShape {
    using btHeightfieldTerrainShape::btHeightfieldTerrainShape;
    // The base class finds the triangles as ever, but hands them to near, which passes on those
    // whose own box meets the one asked for.
    void processAllTriangles(btTriangleCallback* call, const btVector3& low, const btVector3& high) const override {
        struct Near : btTriangleCallback {
            btTriangleCallback* call;
            btVector3 low, high;
            void processTriangle(btVector3* corners, int part, int triangle) override {
                if (TestTriangleAgainstAabb2(corners, low, high)) call->processTriangle(corners, part, triangle);
            }
        } near;
        // Forms touch across their margins, so a triangle that lies a margin outside must still
        // get through.
        const btVector3 skin = btVector3(1, 1, 1) * getMargin();
        near.call = call, near.low = low - skin, near.high = high + skin;
        btHeightfieldTerrainShape::processAllTriangles(&near, low, high);
    }
};

physics::Form heights_form(const Solid& solid, Vec3 scale) {
    const std::vector<float>& samples = *solid.samples;
    const int rows = int(samples.size()) / solid.columns;
    const auto [low, high] = std::minmax_element(samples.begin(), samples.end());
    // The samples aren't copied. 1 makes y the upward axis.
    auto form = std::make_unique<HeightsForm>(solid.columns, rows, samples.data(), *low, *high, 1, false);
    // To the library samples stand 1 apart; the scale brings them to the size of a cell.
    form->setLocalScaling({solid.cell * scale.x, scale.y, solid.cell * scale.z});
    form->buildAccelerator();
    // With heights from 2 to 6 and a scale of 1, the shape is centred on 4 and must be moved up by
    // 4.
    return {std::move(form), {0, (*low + *high) / 2 * scale.y, 0}};    // the library puts its middle there
}
}

Solid Solid::box(Vec3 size) { return {BOX, size}; }
Solid Solid::sphere(float radius) { return {SPHERE, Vec3{2, 2, 2} * radius}; }
// height counts the round ends: radius 0.3 and height 1.8 leave 1.2 between their centres in
// form_of.
Solid Solid::capsule(float radius, float height) { return {CAPSULE, {2 * radius, height, 2 * radius}}; }
Solid Solid::cylinder(float radius, float height) { return {CYLINDER, {2 * radius, height, 2 * radius}}; }

Solid Solid::hull(std::vector<Vec3> corners) {
    // Measured first, since the move below empties corners.
    Solid solid{HULL, size_of(corners)};
    solid.points = std::make_shared<const std::vector<Vec3>>(std::move(corners));
    return solid;
}

Solid Solid::mesh(std::vector<Vec3> triangles, bool two_sided) {
    Solid solid{MESH, size_of(triangles)};
    solid.points = std::make_shared<const std::vector<Vec3>>(std::move(triangles));
    solid.two_sided = two_sided;
    return solid;
}

Solid Solid::heights(int columns, float cell, std::vector<float> samples) {
    assert(columns > 1 && samples.size() >= size_t(2 * columns) && samples.size() % columns == 0);
    const auto [low, high] = std::minmax_element(samples.begin(), samples.end());
    // Samples stand on the corners of cells: 5 columns of 2 m span 8 m.
    Solid solid{HEIGHTS, {(columns - 1) * cell, *high - *low, (int(samples.size()) / columns - 1) * cell}};
    solid.columns = columns;
    solid.cell = cell;
    solid.samples = std::make_shared<const std::vector<float>>(std::move(samples));
    return solid;
}

physics::Form physics::form_of(const Solid& solid, Vec3 scale) {
    // A mirroring scale is negative, but measures may not be.
    const Vec3 sized = solid.size * scale, size{std::abs(sized.x), std::abs(sized.y), std::abs(sized.z)};
    const float least = std::min({size.x, size.y, size.z}), width = std::max(size.x, size.z);
    const auto rounded = [&](std::unique_ptr<btConvexInternalShape> form) -> Form {
        // Thin things get less, or the margin would eat them up: a board of 0.04 gets 0.005.
        form->setMargin(std::min(MARGIN, least / 8));
        return {std::move(form), {}};
    };
    switch (solid.form) {
        case Solid::BOX: return rounded(std::make_unique<btBoxShape>(bt(size / 2)));
        case Solid::CYLINDER: return rounded(std::make_unique<btCylinderShape>(btVector3(width, size.y, width) / 2));
        // Round forms can't be stretched unevenly, so the widest side counts.
        case Solid::SPHERE: return {std::make_unique<btSphereShape>(std::max(width, size.y) / 2), {}};
        // One squashed lower than it is wide becomes a ball.
        case Solid::CAPSULE: return {std::make_unique<btCapsuleShape>(width / 2, std::max(size.y - width, 0.0f)), {}};
        case Solid::HULL: return solid.points && !solid.points->empty() ? Form{hull_form(solid, scale), {}} : Form{};
        case Solid::MESH: return solid.points && solid.points->size() > 2 ? Form{mesh_form(solid, scale), {}} : Form{};
        case Solid::HEIGHTS: return solid.samples ? heights_form(solid, scale) : Form{};
    }
    return {};
}
