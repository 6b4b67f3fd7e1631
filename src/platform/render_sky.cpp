// The sky: painted all round into a panorama, a few rows a frame, which smooth things mirror and the picture shows.
#include "platform/render.h"

#include "platform/assets.h"
#include "platform/scene.h"
#include "platform/view.h"

#include <algorithm>
#include <cmath>
#include <utility>

using namespace render;

namespace {
constexpr int WIDE = 1024, HIGH = 256, LEVELS = 8;
constexpr float ROUND = 1;                       // s for a whole new sky

gl::Target panorama;
int next_row = 0;

struct Painted {                                 // what the panorama shows; `night` is the game's
    const Material* material = nullptr;
    Vec3 sun_way, sun_light;
    float night = 0;
} painted;

const Material& sky_material() {
    if (view::air.sky) return *view::air.sky;
    static const Material plain = [] {
        Material m;
        m.unlit = true;
        m.shader = std::make_shared<Shader>(Shader{"plain sky",
                                                   "void surface(inout Surface s) { s.glow = mix(fog_color, around[2].rgb, clamp(normal.y, 0.0, 1.0)); }"});
        return m;
    }();
    return plain;
}

Dress& dressed(uint64_t how) {
    const Material& material = sky_material();
    Dress& dress = dress_for(material, SKY | how);
    undress();
    put_on(dress, material);
    return dress;
}
}

namespace {
// Hours that pass only let it drift. Another sky, or a leap in time, must be there at once.
bool leaps(const Frame& frame) {
    const auto night = everywhere.find("night");
    const float* dark = night == everywhere.end() ? nullptr : std::get_if<float>(&night->second);
    const Painted now{&sky_material(), frame.sun_way, frame.sun_light, dark ? *dark : 0};
    const bool far = now.material != painted.material || dot(now.sun_way, painted.sun_way) < 0.9998f ||
                     std::abs(now.night - painted.night) > 0.02f || length(now.sun_light - painted.sun_light) > 0.1f;
    painted = now;
    return far;
}

// However few frames there are, or an edge of brightness would wander over the sky.
int rows_due() {
    static int64_t last = 0;
    const float since = float(scene::clock_us() - std::exchange(last, scene::clock_us())) * 1e-6f;
    return std::clamp(int(std::ceil(since * HIGH / ROUND)), 1, HIGH - next_row);
}
}

void render::take_in_sky(const Frame& frame) {
    if (!panorama.frame) {
        panorama = gl::make_target(WIDE, HIGH, GL_RGBA16F, gl::NO_DEPTH, LEVELS);
        glBindTexture(GL_TEXTURE_2D, panorama.color);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_REPEAT);
        share(HEAVEN, GL_TEXTURE_2D, panorama.color);
    }
    const bool at_once = leaps(frame);
    const int rows = rows_due();
    panorama.bind();
    glDisable(GL_CULL_FACE);
    glDisable(GL_DEPTH_TEST);
    glDisable(GL_BLEND);
    glEnable(GL_SCISSOR_TEST);
    glScissor(0, at_once ? 0 : next_row, WIDE, at_once ? HIGH : rows);
    dressed(PANORAMA);
    gl::draw_screen();
    glDisable(GL_SCISSOR_TEST);
    next_row = (next_row + rows) % HIGH;
    if (at_once || next_row == 0) gl::make_steps(panorama, LEVELS);
    gl::settle();
}

void render::draw_sky(const Frame& frame) {
    program_of(dressed(frame.lamps > 0 || !gl::software() ? uint64_t(LAMPS) : 0)).set("from_picture", gl::inverse(frame.to_picture));
    glEnable(GL_DEPTH_TEST);
    glDepthMask(GL_FALSE);
    glDisable(GL_CULL_FACE);
    gl::draw_screen();
    glDepthMask(GL_TRUE);
}
