// Smooth edges out of many pictures: each is taken a part of a pixel beside the last one, and laid over those before it.
#include "platform/render.h"

#include "platform/view.h"

using namespace render;

namespace {
constexpr int PLACES = 8;                        // within a pixel, then over again
constexpr float FRESH = 0.1f;                    // part of the newest picture

gl::Target pictures[2];                          // the newest is pictures[newest]
int newest = 0;
gl::Matrix last_view{};                          // from a world around the eye to the picture
Vec3 last_eye;

// 1/2 1/4 3/4 1/8 ...: spreads evenly however many are taken.
float spread(int k, int base) {
    float at = 0, part = 1;
    for (; k; k /= base) at += float(k % base) * (part /= float(base));
    return at;
}
}

bool render::steadies(const View& view) { return view::quality.edges == Quality::TAA && !view.flat; }

gl::Matrix render::beside(const View& view, float width, float height) {
    static int picture = 0;
    picture = picture % PLACES + 1;
    gl::Matrix shift = gl::matrix(Transform{});
    shift[12] = (2 * spread(picture, 2) - 1) / width;
    shift[13] = (2 * spread(picture, 3) - 1) / height;
    return shift * view.matrix;
}

const gl::Target& render::join_pictures(const gl::Target& now, GLuint depth, const View& view) {
    const gl::Target& before = pictures[newest];
    newest = 1 - newest;
    gl::Target& into = pictures[newest];
    const bool first = before.width != now.width || before.height != now.height;
    if (into.width != now.width || into.height != now.height) {
        gl::drop(into);
        into = gl::make_target(now.width, now.height, GL_RGBA16F);
    }
    // Far from the middle of the city a world around the eye keeps the digits that tell a pixel from its neighbour.
    const gl::Matrix here = view.matrix * gl::matrix(Transform{{}, view.eye});
    const gl::Matrix back = last_view * gl::matrix(Transform{{}, view.eye - last_eye}) * gl::inverse(here);
    last_view = here;
    last_eye = view.eye;

    const gl::Program& join = screen_pass("steady");
    join.use();
    join.texture("from", 0, GL_TEXTURE_2D, now.color);
    join.texture("before", 1, GL_TEXTURE_2D, first ? now.color : before.color);
    join.texture("depth", 2, GL_TEXTURE_2D, depth);
    join.set("pixel", Vec2{1 / float(now.width), 1 / float(now.height)});
    join.set("back", back);
    join.set("fresh", first ? 1 : FRESH);
    into.bind();
    gl::draw_screen();
    return into;
}
