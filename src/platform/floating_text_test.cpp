/*
 * Checks that floating texts share their mesh and material while their descriptions are equal, and
 * part when one changes. Two equal signs and a taller one are written in the first frame; a later
 * frame without changes must keep the mesh.
 */
#include "platform/font.h"

#include "platform/stage.h"

#include <gtest/gtest.h>

TEST(FloatingText, IsWrittenAnewOnlyWhenItChanges) {
    Stage stage;
    const auto sign = [&](const char* text) {
        auto* const made = stage.top()->add<FloatingText>();
        made->font = Font::load("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf");
        made->text = text, made->color = {0.5f, 3, 0.6f}, made->metres_per_pixel = 0.01f;
        return made;
    };
    FloatingText *const a = sign("$500"), *const b = sign("$500"), *const c = sign("GUN LOCKER\n$500");
    stage.frame();
    EXPECT_EQ(a->mesh, b->mesh);                         // equal signs go into one draw call
    EXPECT_EQ(a->material, b->material);
    // The margin is 2 drawn pixels on each side at double size, so 0.02 of the height.
    EXPECT_NEAR(a->mesh->box().size.y, 0.39f, 0.05f);    // a line of 32 pixels, and its margin
    EXPECT_GT(c->mesh->box().size.y, 1.8f * a->mesh->box().size.y);
    EXPECT_FLOAT_EQ(a->material->color.g, 3);            // brighter than any picture can be

    const auto before = a->mesh;
    stage.frame();
    EXPECT_EQ(a->mesh, before);
    a->text = "$1000";
    stage.frame();
    EXPECT_GT(a->mesh->box().size.x, b->mesh->box().size.x);
}
