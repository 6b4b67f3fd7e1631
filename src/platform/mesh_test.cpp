/*
 * Checks the built-in forms and the camera against values worked out by hand. Both tests walk a
 * table of cases and print the name of the case that fails. The camera test needs a stage to hold
 * the camera and scales its expected shares by the size of the view.
 */
#include "platform/camera.h"
#include "platform/mesh.h"
#include "platform/stage.h"
#include "platform/view.h"

#include <gtest/gtest.h>

namespace {

TEST(Mesh, FormsAreClosedAndClockwiseFromOutside) {
    // The areas come from plain geometry: the box has 2 * (1*2 + 2*3 + 1*3) = 22, the open cone pi
    // * 1 * sqrt(2) = 4.44.
    struct { const char* what; std::shared_ptr<Mesh> mesh; Vec3 size; float area; } const CASES[] = {
        {"box", Mesh::box({1, 2, 3}), {1, 2, 3}, 22},
        {"quad", Mesh::quad({2, 3}), {2, 3, 0}, 6},
        {"ball", Mesh::ball(1), {2, 2, 2}, 12.57f},
        {"capsule", Mesh::capsule(0.5f, 2), {1, 2, 1}, 6.28f},
        {"tube with caps", Mesh::tube(1, 1, 2, 64), {2, 2, 2}, 18.85f},
        {"cone without", Mesh::tube(0, 1, 1, 64, false), {2, 1, 2}, 4.44f},
        {"ring", Mesh::ring(1, 2), {4, 0, 4}, 9.42f},
    };
    for (const auto& c : CASES) {
        const Surface& s = c.mesh->surfaces()[0];
        float area = 0;
        for (size_t k = 0; k < s.indices.size(); k += 3) {
            // For a clockwise triangle this cross product points to the viewer's side, and its
            // length is twice the area.
            const Vec3 a = s.points[s.indices[k]], b = s.points[s.indices[k + 1]], d = s.points[s.indices[k + 2]], over = cross(d - a, b - a);
            area += length(over) / 2;
            const Vec3 outwards = s.normals[s.indices[k]] + s.normals[s.indices[k + 1]] + s.normals[s.indices[k + 2]];
            EXPECT_GT(dot(over, outwards), -1e-6f) << c.what << k;     // triangles at a pole are flat
        }
        // Flat facets cut the corners of a round form, hence the 3 %.
        EXPECT_NEAR(area, c.area, c.area * 0.03f) << c.what;
        EXPECT_LT(length(c.mesh->box().size - c.size), 0.03f) << c.what;
        EXPECT_LT(length(middle(c.mesh->box())), 0.01f) << c.what;
    }
}

TEST(Camera, KnowsWhatItSees) {
    Stage stage;
    auto* camera = stage.top()->add<Camera>();
    camera->position = {10, 2, 0};
    camera->rotation = {0, PI / 2, 0};                             // towards -x
    camera->fov = 90;
    camera->far = 100;
    EXPECT_EQ(Camera::current(), camera);
    const Vec2 size = view::size();
    // With 90 degrees from top to bottom, the view reaches 10 up at a distance of 10. So y = 11.9
    // is 9.9 above the middle: 0.5 - 9.9 / 20 = 0.005 from the top.
    struct { const char* what; Vec3 point; bool sees, behind; Vec2 share; } const CASES[] = {
        {"straight ahead", {0, 2, 0}, true, false, {0.5f, 0.5f}},
        {"at the upper edge", {0, 11.9f, 0}, true, false, {0.5f, 0.005f}},
        {"to its right", {0, 2, -8.889f}, true, false, {0.75f, 0.5f}},
        {"too far up", {0, 13, 0}, false, false, {0.5f, -0.05f}},
        {"too far away", {-95, 2, 0}, false, false, {0.5f, 0.5f}},
        {"behind", {12, 2, 0}, false, true, {0.5f, 0.5f}},
    };
    for (const auto& c : CASES) {
        EXPECT_EQ(camera->sees(c.point), c.sees) << c.what;
        EXPECT_EQ(camera->behind(c.point), c.behind) << c.what;
        if (c.behind) continue;
        const Vec2 at = camera->on_screen(c.point);
        EXPECT_NEAR(at.x, c.share.x * size.x, 3) << c.what;
        EXPECT_NEAR(at.y, c.share.y * size.y, 3) << c.what;
    }
    camera->retire();
    EXPECT_EQ(Camera::current(), nullptr);
}

}  // namespace
