#include "platform/font.h"

#include <gtest/gtest.h>

// The faces of a letter cover as much as its ink, whatever holes it has, and nothing twice.
TEST(TextMesh, FacesCoverTheInk) {
    const Font& sans = *Font::load("/usr/share/fonts/truetype/dejavu/DejaVuSans-Bold.ttf");
    for (const char* text : {"I", "O", "B", "8", "%", "&", "@", "g", "BAYFRONT & 8"}) {
        const auto mesh = text_mesh(text, sans, 10, 0.2f, 0.1f);
        const Surface& form = mesh->surfaces()[0];
        float front = 0, back = 0, ink = 0;
        for (size_t k = 0; k < form.indices.size(); k += 3) {
            const Vec3 a = form.points[form.indices[k]], b = form.points[form.indices[k + 1]], c = form.points[form.indices[k + 2]];
            const Vec3 normal = form.normals[form.indices[k]], area = cross(b - a, c - a) / 2;
            EXPECT_LE(dot(area, normal), 1e-6f) << text;         // front faces are clockwise
            if (normal.z > 0.5f) front += length(area);
            if (normal.z < -0.5f) back += length(area);
            // By its walls, after Green: what they go round, less the holes.
            if (normal.z == 0 && a.z == b.z) ink += (a.x * b.y - b.x * a.y) / 2;
        }
        EXPECT_GT(ink, 0.05f) << text;
        EXPECT_NEAR(front, ink, 0.001f * ink) << text;
        EXPECT_NEAR(back, ink, 0.001f * ink) << text;
        EXPECT_NEAR(middle(mesh->box()).z, 0, 1e-5f);
    }
}
