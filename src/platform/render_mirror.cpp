// What lies above a wet street, drawn upside down and small. Wet ground reads it as long streaks.
#include "platform/render.h"

#include "platform/of_scene.h"
#include "platform/view.h"
#include "platform/window.h"

#include <algorithm>

using namespace render;

namespace {
// Draws the scene a second time as seen from under the ground, small, and makes streaks from it
// for wet streets. plan_mirror fits both targets to the window, turns the view over and gathers
// what that view shows; draw_mirror then draws the gathered things, the sky, the blur steps and
// the streaks. The two share `things` and `below`, so the plan must come first in a frame. When
// the streets don't mirror, both do nothing.
constexpr int STEPS = 4;                         // of blur

gl::Target image, streaks;
OfScene<Gathered> things;
View below;
}

bool render::streets_mirror() {
    const auto wet = everywhere.find("wet");
    const float* how = wet == everywhere.end() ? nullptr : std::get_if<float>(&wet->second);
    return view::quality.mirrors && how && *how > 0.01f;
}

Gathered* render::plan_mirror(const std::vector<Seen>& all, const View& view) {
    if (!streets_mirror()) return nullptr;
    const Vec2 size = window::pixels() * (0.5f * std::clamp(view::quality.scale, 0.25f, 1.0f));
    if (image.width != int(size.x) || image.height != int(size.y)) {
        gl::drop(image);
        image = gl::make_target(int(size.x), int(size.y), GL_RGBA16F, gl::DEPTH, STEPS);
        gl::drop(streaks);
        streaks = gl::make_target(image.width / 4, image.height / 4, GL_RGBA16F);
        share(MIRROR_IMAGE, GL_TEXTURE_2D, image.color);
        share(STREAKS, GL_TEXTURE_2D, streaks.color);
    }
    below = view;
    // The matrix negates y, and so does the eye. A 1920 by 1080 window at full scale gives a 960
    // by 540 image.
    below.set(view.matrix * gl::Matrix{1, 0, 0, 0, 0, -1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}, {view.eye.x, -view.eye.y, view.eye.z},
              view.pixels_a_metre * 0.5f, view.flat);
    gather(things, all, below, TO_MIRROR);
    return &things;
}

void render::draw_mirror(Frame frame, uint64_t scene) {
    if (!streets_mirror()) return;
    frame.to_picture = below.matrix;
    frame.eye = below.eye;
    frame.mirrored = 1;
    frame.picture = {float(image.width), float(image.height), 1 / float(image.width), 1 / float(image.height)};
    tell(frame);
    image.bind();
    glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    glFrontFace(GL_CCW);
    // Mirroring turns every triangle's winding round, hence the swapped front face. Without WET,
    // nothing drawn here reads the image being drawn into.
    draw_solid(things, scene & ~WET, TO_MIRROR);
    glFrontFace(GL_CW);
    draw_sky(frame);
    gl::make_steps(image, STEPS);

    const gl::Program& pull = screen_pass("streaks");
    pull.use();
    pull.texture("from", 0, GL_TEXTURE_2D, image.color);
    streaks.bind();
    glDisable(GL_DEPTH_TEST);
    gl::draw_screen();
}
