// One picture, from the scene to the screen.
#include "platform/frame.h"
#include "platform/gl.h"
#include "platform/window.h"

namespace {
gl::Target finished;

void fit_to_window() {
    const Vec2 size = window::pixels();
    if (finished.width == int(size.x) && finished.height == int(size.y)) return;
    gl::drop(finished);
    finished = gl::make_target(int(size.x), int(size.y), GL_RGBA8);
}

void copy_to_window() {
    glBindFramebuffer(GL_READ_FRAMEBUFFER, finished.frame);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0);
    glBlitFramebuffer(0, 0, finished.width, finished.height, 0, 0, finished.width, finished.height, GL_COLOR_BUFFER_BIT, GL_NEAREST);
}
}

const gl::Target& gl::picture() { return finished; }

void frame::draw() {
    if (!window::open()) return;
    place_camera_arms();
    fit_to_window();
    finished.bind();
    glClearColor(0, 0, 0, 1);
    glClear(GL_COLOR_BUFFER_BIT);

    finished.bind();
    paint_controls();
    copy_to_window();
    window::show();
}
