// The sky: painted all round into a panorama, a few rows a frame, which smooth things mirror and the picture shows.
#include "platform/render.h"

#include "platform/assets.h"
#include "platform/scene.h"
#include "platform/view.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

using namespace render;

namespace {
constexpr int WIDE = 1024, HIGH = 256, LEVELS = 8;
constexpr float ROUND = 1;                       // s for a whole new sky
constexpr int COARSE = 4;                        // so much rougher is the one that is there at once
constexpr int SOON = 16;                         // frames from it to the fine one

gl::Target panorama, rough;
int next_row = 0, soon = 0;                      // soon: frames for which it is still in a hurry

struct Painted {                                 // what the panorama shows; `night` is the game's
    const Material* material = nullptr;
    Vec3 sun_way, sun_light;
    float night = 0;

    bool differs(const Painted& from, float way, float dark, float light) const {       // by more than that
        return material != from.material || dot(sun_way, from.sun_way) < std::cos(way) || std::abs(night - from.night) > dark ||
               length(sun_light - from.sun_light) > light;
    }
} painted, measured;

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
// Hours that pass only let it drift. Another sky, or a leap in time, must be there at once: roughly at first, as all of it
// in one frame makes the game falter.
bool leaps(const Frame& frame) {
    const auto night = everywhere.find("night");
    const float* dark = night == everywhere.end() ? nullptr : std::get_if<float>(&night->second);
    const Painted now{&sky_material(), frame.sun_way, frame.sun_light, dark ? *dark : 0};
    return now.differs(std::exchange(painted, now), 0.02f, 0.02f, 0.1f);
}

// However few frames there are, or an edge of brightness would wander over the sky.
int rows_due() {
    static int64_t last = 0;
    const float since = float(scene::clock_us() - std::exchange(last, scene::clock_us())) * 1e-6f;
    const int least = soon > 0 ? HIGH / SOON : 1;
    return std::clamp(int(std::ceil(since * HIGH / ROUND)), least, HIGH - next_row);
}

void paint(const gl::Target& into, int from, int rows) {
    into.bind();
    glDisable(GL_CULL_FACE);
    glDisable(GL_DEPTH_TEST);
    glDisable(GL_BLEND);
    glEnable(GL_SCISSOR_TEST);
    glScissor(0, from, into.width, rows);
    dressed(PANORAMA);
    gl::draw_screen();
    glDisable(GL_SCISSOR_TEST);
}

void paint_roughly() {
    if (!rough.frame) rough = gl::make_target(WIDE / COARSE, HIGH / COARSE, GL_RGBA16F);
    paint(rough, 0, rough.height);
    glBindFramebuffer(GL_READ_FRAMEBUFFER, rough.frame);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, panorama.frame);
    glBlitFramebuffer(0, 0, rough.width, rough.height, 0, 0, WIDE, HIGH, GL_COLOR_BUFFER_BIT, GL_LINEAR);
    next_row = 0;
    soon = SOON;
}
}

// The horizon's colours are alike to the left and to the right of the sun: a few waves round about describe them.
namespace {
Vec4 horizon[5], seen_last[5];                   // as it is told, gliding towards how it was seen last

void measure_horizon() {
    constexpr int LEVEL = 5, COUNT = WIDE >> LEVEL, ROW = (HIGH >> LEVEL) - 1;
    std::array<Vec4, COUNT> seen;
    GLuint frame = 0;
    glGenFramebuffers(1, &frame);
    glBindFramebuffer(GL_READ_FRAMEBUFFER, frame);
    glFramebufferTexture2D(GL_READ_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, panorama.color, LEVEL);
    glReadPixels(0, ROW, COUNT, 1, GL_RGBA, GL_FLOAT, seen.data());
    glDeleteFramebuffers(1, &frame);

    const auto angle = [](int k) { return ((float(k) + 0.5f) / COUNT - 0.5f) * 2 * PI; };       // as `sky` in light.glsl
    Vec2 bright;
    for (int k = 0; k < COUNT; ++k) bright += Vec2{std::sin(angle(k)), std::cos(angle(k))} * (seen[size_t(k)].x + seen[size_t(k)].y + seen[size_t(k)].z);
    const float middle = heading_of(bright);
    Vec3 wave[5];
    for (int w = 0; w < 5; ++w)
        for (int k = 0; k < COUNT; ++k) {
            const Vec4 c = seen[size_t(k)];
            wave[w] += Vec3{c.x, c.y, c.z} * (std::cos(float(w) * (angle(k) - middle)) * (w ? 2.0f : 1.0f) / COUNT);
        }
    const Vec3 powers[] = {wave[0] - wave[2] + wave[4], wave[1] - wave[3] * 3, wave[2] * 2 - wave[4] * 8, wave[3] * 4, wave[4] * 8};
    for (int k = 0; k < 5; ++k) seen_last[k] = {powers[k].x, powers[k].y, powers[k].z, k == 0 ? std::sin(middle) : k == 1 ? std::cos(middle) : 0};
}
}

void render::take_in_sky(Frame& frame) {
    if (!panorama.frame) {
        panorama = gl::make_target(WIDE, HIGH, GL_RGBA16F, gl::NO_DEPTH, LEVELS);
        glBindTexture(GL_TEXTURE_2D, panorama.color);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_REPEAT);
        share(HEAVEN, GL_TEXTURE_2D, panorama.color);
    }
    const bool at_once = leaps(frame);
    if (at_once) paint_roughly();
    const int rows = rows_due();
    soon = std::max(soon - 1, 0);
    paint(panorama, next_row, rows);
    next_row = (next_row + rows) % HIGH;
    if (at_once || next_row == 0) {
        gl::make_steps(panorama, LEVELS);
        // To ask for its colours halts the driver, and at noon they hardly change. What is there at once is rough: asked again.
        if (gl::software() && (at_once || painted.differs(measured, 0.12f, 0.01f, 0.05f))) measure_horizon(), measured = at_once ? Painted{} : painted;
    }
    for (size_t k = 0; k < 5; ++k) frame.horizon[k] = horizon[k] = at_once ? seen_last[k] : horizon[k] + (seen_last[k] - horizon[k]) * 0.03f;
}

void render::draw_sky(const Frame& frame) {
    glEnable(GL_DEPTH_TEST);
    glDepthMask(GL_FALSE);
    glDisable(GL_CULL_FACE);
    const auto draw = [&](uint64_t how) {
        program_of(dressed(how)).set("from_picture", gl::inverse(frame.to_picture));
        gl::draw_screen();
    };
    const uint64_t now = frame.lamps > 0 || !gl::software() ? uint64_t(LAMPS) : 0, later = LAMPS - now;
    if (gl::software() && first_drawn(dressed(later), WHOLE)) draw(later);          // dusk need not wait for it
    draw(now);
    glDepthMask(GL_TRUE);
}
