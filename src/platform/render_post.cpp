// What happens to a finished picture of the scene before it is shown: glow round bright things, film, smooth edges.
#include "platform/render.h"

#include "platform/files.h"
#include "platform/print.h"
#include "platform/view.h"

#include <algorithm>
#include <cmath>

using namespace render;

namespace {
constexpr int MOST_STEPS = 5;                    // of the bloom: the first a quarter as wide as the scene, each next one half of that
constexpr float GLOWS_BY_DAY = 1.8f;             // times white: pale paint in the sun is no lamp

std::vector<gl::Target> bloom;
gl::Target before_edges;

void fit(gl::Target& target, int width, int height, GLenum format) {
    if (target.width == width && target.height == height) return;
    gl::drop(target);
    target = gl::make_target(width, height, format);
}

void run(const gl::Program& program, const gl::Target& from, const gl::Target& to) {
    program.texture("from", 0, GL_TEXTURE_2D, from.color);
    program.set("pixel", Vec2{1.0f / float(from.width), 1.0f / float(from.height)});
    to.bind();
    gl::draw_screen();
}

// Smaller and smaller, then back up again, adding on the way.
void make_bloom(const gl::Target& scene) {
    int steps = 0;
    for (int w = scene.width / 4, h = scene.height / 4; steps < MOST_STEPS && h > 8; w /= 2, h /= 2, ++steps) {
        if (int(bloom.size()) == steps) bloom.emplace_back();
        fit(bloom[size_t(steps)], w, h, GL_RGBA16F);
    }
    const gl::Program &smaller = screen_pass("smaller"), &wider = screen_pass("wider");
    const float glows = lerp(GLOWS_BY_DAY, 1.0f, view::air.lamps) / view::air.exposure;
    smaller.use();
    for (int k = 0; k < steps; ++k) {
        smaller.set("white", k ? 0.0f : glows);
        run(smaller, k ? bloom[size_t(k - 1)] : scene, bloom[size_t(k)]);
    }
    wider.use();
    glEnable(GL_BLEND);
    glBlendFunc(GL_ONE, GL_ONE);
    for (int k = steps - 1; k > 0; --k) run(wider, bloom[size_t(k)], bloom[size_t(k - 1)]);
    glDisable(GL_BLEND);
}
}

const gl::Program& render::screen_pass(const char* name, std::string_view switches) {
    static std::map<std::string, gl::Program> programs;
    const std::string head(switches), key = name + head;
    const auto known = programs.find(key);
    if (known != programs.end()) return known->second;
    const std::string text = files::read("shaders/frame/" + std::string(name) + ".frag").value_or("");
    return programs.emplace(key, gl::Program(name, gl::SCREEN, head + text)).first->second;
}

void render::finish(const gl::Target& scene, GLuint depth, const View& view, const gl::Target& to) {
    glDisable(GL_DEPTH_TEST);
    glDisable(GL_BLEND);
    glDisable(GL_CULL_FACE);
    const Air& air = view::air;
    const bool glows = view::quality.bloom && air.bloom > 0 && scene.height > 32;
    const bool smooths = view::quality.edges != Quality::RAW;     // samples alone leave steps where something dark stands before the sky
    const bool tinted = air.rich != 1 || air.bite != 0 || air.lights != Color{} || air.shadows != Color{0, 0, 0};
    const float grain = gl::software() ? 0 : air.grain;
    const bool finished = grain > 0 || air.flash > 0 || air.shades > 0 || view::quality.gamma != 1;
    if (glows) make_bloom(scene);
    if (smooths) fit(before_edges, to.width, to.height, GL_RGBA8);

    // Tints and rim seldom change, so they are part of the text: numbers given to a program cost a driver without a card dear.
    const std::string look = format("#define VIGNETTE %.4f\n#define DARK_TINT vec4(%.4f, %.4f, %.4f, %.4f)\n#define LIGHT_TINT vec4(%.4f, %.4f, %.4f, %.4f)\n",
                                    air.tone == Air::LINEAR ? 0.0 : double(air.vignette), double(air.shadows.r), double(air.shadows.g), double(air.shadows.b),
                                    double(air.rich), double(air.lights.r), double(air.lights.g), double(air.lights.b), double(air.bite));
    const gl::Program& film = screen_pass(
        "film", look + format("#define TONE %d\n#define GRADED %d\n#define GLOWS %d\n#define SAME_SIZE %d\n#define FINISHED %d\n#define TINTED %d\n"
                              "#define EVENS_STEPS %d\n",
                              int(air.tone), air.grade ? 1 : 0, int(glows), int(scene.width == to.width && scene.height == to.height), int(finished),
                              int(tinted), int(!smooths && gl::software())));
    film.use();
    film.set("exposure", air.exposure * view::quality.brightness);
    film.set("bloom_part", air.bloom * 0.45f);
    film.set("finish", Vec3{grain, air.flash, 1 / std::max(view::quality.gamma, 0.1f)});
    film.set("shades", air.shades);
    film.set("moment", std::fmod(game_time, 10.0f));
    if (glows) film.texture("bloom", 1, GL_TEXTURE_2D, bloom[0].color);
    if (air.grade) film.texture("grade", 2, *air.grade);
    run(film, scene, smooths ? before_edges : to);
    if (!smooths) return;
    const gl::Target& steady = steadies(view) ? join_pictures(before_edges, depth, view) : before_edges;
    const gl::Program& edges = screen_pass("edges");
    edges.use();
    run(edges, steady, to);
}
