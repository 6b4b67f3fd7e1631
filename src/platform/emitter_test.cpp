/*
 * Runs emitters on a stage with chosen frame times and checks what they hand to the renderer: the
 * number of copies, their places and their tints. The tests share an emitter whose particles rest
 * where they begin, and change only what they look at. As chance plays a part, flight and fading
 * are checked within bounds.
 */
#include "platform/emitter.h"

#include "platform/stage.h"

#include <gtest/gtest.h>

namespace {

// With a life of 1 s, 20 particles begin 0.05 s apart unless a burst moves them together.
Emitter* steady(Stage& stage) {
    auto* const emitter = stage.top()->add<Emitter>();
    emitter->amount = 20;
    emitter->gravity = {};
    emitter->speed = {0, 0};
    return emitter;
}

TEST(Emitter, KeepsItsAmountInTheAir) {
    // After 0.1 s, beginnings 0.05 s apart give 2 or 3 particles, and a burst of 0.5 halves the
    // gap and gives 4 or 5; hence the tolerance of 1.
    struct { const char* what; int fps; float burst; int after_tenth, after_long; } const CASES[] = {
        {"evenly", 60, 0, 2, 20},
        {"evenly, on a slow machine", 15, 0, 2, 20},
        {"the first half of the time", 60, 0.5f, 4, 20},
        {"all at once", 60, 1, 20, 20},
    };
    for (const auto& c : CASES) {
        Stage stage;
        Emitter* const emitter = steady(stage);
        emitter->burst = c.burst;
        stage.frame(1.0f / float(c.fps), std::max(c.fps / 10, 1));
        EXPECT_NEAR(emitter->shown_copies, c.after_tenth, 1) << c.what;
        stage.frame(1.0f / float(c.fps), c.fps * 5 / 2);
        EXPECT_NEAR(emitter->shown_copies, c.after_long, 1) << c.what;
        emitter->emitting = false;
        // 1.25 s outlasts the life of the last particle.
        stage.frame(1.0f / float(c.fps), c.fps * 5 / 4);
        EXPECT_EQ(emitter->shown_copies, 0) << c.what;
    }
}

TEST(Emitter, OneRoundAndAgainWhenAsked) {
    Stage stage;
    Emitter* const emitter = steady(stage);
    emitter->once = true, emitter->burst = 1;
    for (int round = 0; round < 2; ++round) {
        emitter->emitting = true;
        stage.frame();
        EXPECT_EQ(emitter->shown_copies, 20);
        EXPECT_FALSE(emitter->emitting);
        stage.frame(1 / 60.0f, 70);
        EXPECT_EQ(emitter->shown_copies, 0);
    }
}

TEST(Emitter, PuffsStayBehindInTheWorldOnly) {
    for (const bool in_world : {true, false}) {
        Stage stage;
        Emitter* const emitter = steady(stage);
        emitter->in_world = in_world, emitter->once = true, emitter->burst = 1;
        // A turned emitter also shows whether the way into its space and back cancels out.
        emitter->rotation.y = 1;
        stage.frame();
        emitter->position = {10, 0, 0};
        stage.frame();
        // Copies lie in the emitter's space, so its place brings them back to the world.
        const Vec3 puff = emitter->world_place() * emitter->copies[0].origin;
        EXPECT_NEAR(puff.x, in_world ? 0 : 10, 0.001f);
    }
}

TEST(Emitter, FliesWithinItsConeAndFades) {
    Stage stage;
    Emitter* const emitter = steady(stage);
    emitter->direction = {1, 0, 0}, emitter->spread = 0.2f, emitter->speed = {2, 4}, emitter->burst = 1, emitter->amount = 200;
    emitter->sizes = {1, 3}, emitter->colors = {{1, 1, 1, 1}, {1, 1, 1, 0}};
    // 31 frames are 0.52 s, about half a life: 2 to 4 m/s lead to 1.0 to 2.1 m, size 1 to 3 is
    // near 2, and alpha near 0.5. The tangent of 0.2 rad is 0.203, just under the 0.21 allowed.
    stage.frame(1 / 60.0f, 31);
    for (int k = 0; k < emitter->shown_copies; ++k) {
        const Vec3 at = emitter->copies[size_t(k)].origin;
        EXPECT_NEAR(at.x, 1.5f, 0.6f);
        EXPECT_LE(std::hypot(at.y, at.z), at.x * 0.21f);
        EXPECT_NEAR(emitter->tints[size_t(k)].a, 0.5f, 0.05f);
        EXPECT_NEAR(length(emitter->copies[size_t(k)].basis.x), 2, 0.1f);
    }
}

}  // namespace
