// What the scene's depths allow once its solid things stand: dark corners, and haze near the ground with beams in it.
// Both are for graphics cards; a processor would spend more on them than on the street.
#include "platform/render.h"

#include "platform/view.h"

using namespace render;

namespace {
// Both targets are half the scene's width and height and outlive the picture; each pass fits its
// own before drawing into it.
gl::Target corners, haze;

// Only the sizes are compared, so each target has to be asked for in one format throughout. Halves
// round down: a scene of 1921 x 1080 gets 960 x 540.
void fit(gl::Target& target, const gl::Target& scene, GLenum format) {
    const int width = scene.width / 2, height = scene.height / 2;
    if (target.width == width && target.height == height) return;
    gl::drop(target);
    target = gl::make_target(width, height, format);
}

void pass_state() {
    glDisable(GL_DEPTH_TEST);
    glDisable(GL_CULL_FACE);
    glDisable(GL_BLEND);
}
}

bool render::wants_depth() {
    const Quality& q = view::quality;
    return !gl::software() && (q.corners || (q.thick_fog && view::air.thick_fog > 0));
}

void render::shade_corners(const gl::Target& copy, GLuint into, const View& view, const gl::Matrix& projection, const Frame& frame) {
    if (!view::quality.corners || gl::software() || view.flat) return;
    fit(corners, copy, GL_R8);
    pass_state();
    const Vec3 depths{frame.depths.x, frame.depths.y, frame.depths.z};
    const gl::Program& look = screen_pass("corners");
    look.use();
    look.texture("from", 0, GL_TEXTURE_2D, copy.depth);
    look.set("pixel", Vec2{frame.picture.z, frame.picture.w});
    // The first two diagonal entries scale x and y; one over them is how far the view reaches to
    // the side and up at distance 1.
    look.set("lens", Vec2{1 / projection[0], 1 / projection[5]});
    look.set("depths", depths);
    corners.bind();
    gl::draw_screen();

    const gl::Program& soft = screen_pass("corners_soft");
    soft.use();
    soft.texture("from", 0, GL_TEXTURE_2D, corners.color);
    soft.texture("depth", 1, GL_TEXTURE_2D, copy.depth);
    soft.set("pixel", Vec2{1 / float(corners.width), 1 / float(corners.height)});
    soft.set("depths", depths);
    glBindFramebuffer(GL_FRAMEBUFFER, into);
    glViewport(0, 0, copy.width, copy.height);
    glEnable(GL_BLEND);
    // Multiplies the picture by what the pass puts out, so 0.5 halves a color. The picture's own
    // alpha stays.
    glBlendFuncSeparate(GL_DST_COLOR, GL_ZERO, GL_ZERO, GL_ONE);
    gl::draw_screen();
    glDisable(GL_BLEND);
}

void render::lay_haze(const gl::Target& copy, GLuint into, const Frame& frame) {
    if (!view::quality.thick_fog || view::air.thick_fog <= 0 || gl::software()) return;
    fit(haze, copy, GL_RGBA16F);
    pass_state();
    const gl::Program& march = scene_pass("thick");
    march.set("from_picture", gl::inverse(frame.to_picture));
    // A rate per metre such that exp(-rate * 1000) is again 1 - thick_fog: 0.5 gives 0.00069. The
    // floor of 0.001 keeps the logarithm finite at 1.
    march.set("thick", -std::log(std::max(1 - view::air.thick_fog, 0.001f)) / 1000);
    haze.bind();
    gl::draw_screen();

    const gl::Program& over = screen_pass("over");
    over.use();
    over.texture("from", 0, GL_TEXTURE_2D, haze.color);
    glBindFramebuffer(GL_FRAMEBUFFER, into);
    glViewport(0, 0, copy.width, copy.height);
    glEnable(GL_BLEND);
    // The haze's color is added as it is, and its alpha says how much of the picture behind still
    // comes through.
    glBlendFuncSeparate(GL_ONE, GL_SRC_ALPHA, GL_ZERO, GL_ONE);
    gl::draw_screen();
    glDisable(GL_BLEND);
}
