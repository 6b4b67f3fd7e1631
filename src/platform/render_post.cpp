// What happens to a finished picture of the scene before it is shown: glow round bright things, film, smooth edges.
#include "platform/render.h"

#include "platform/files.h"
#include "platform/view.h"

#include <algorithm>
#include <cmath>

using namespace render;

namespace {
constexpr int MOST_STEPS = 6;                    // of the bloom, each half as large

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
    for (int w = scene.width / 2, h = scene.height / 2; steps < MOST_STEPS && h > 8; w /= 2, h /= 2, ++steps) {
        if (int(bloom.size()) == steps) bloom.emplace_back();
        fit(bloom[size_t(steps)], w, h, GL_RGBA16F);
    }
    const gl::Program &smaller = screen_pass("smaller"), &wider = screen_pass("wider");
    smaller.use();
    for (int k = 0; k < steps; ++k) {
        smaller.set("white", k ? 0.0f : 1 / view::air.exposure);
        run(smaller, k ? bloom[size_t(k - 1)] : scene, bloom[size_t(k)]);
    }
    wider.use();
    glEnable(GL_BLEND);
    glBlendFunc(GL_ONE, GL_ONE);
    for (int k = steps - 1; k > 0; --k) run(wider, bloom[size_t(k)], bloom[size_t(k - 1)]);
    glDisable(GL_BLEND);
}
}

const gl::Program& render::screen_pass(const char* name) {
    static std::map<std::string, gl::Program, std::less<>> programs;
    const auto known = programs.find(name);
    if (known != programs.end()) return known->second;
    const std::string text = files::read("shaders/frame/" + std::string(name) + ".frag").value_or("");
    return programs.emplace(name, gl::Program(name, gl::SCREEN, text)).first->second;
}

void render::finish(const gl::Target& scene, const gl::Target& to) {
    glDisable(GL_DEPTH_TEST);
    glDisable(GL_BLEND);
    glDisable(GL_CULL_FACE);
    const bool glows = view::quality.bloom && view::air.bloom > 0 && scene.height > 32, smooths = view::quality.edges == Quality::FXAA;
    if (glows) make_bloom(scene);
    if (smooths) fit(before_edges, to.width, to.height, GL_RGBA8);

    const gl::Program& film = screen_pass("film");
    film.use();
    film.set("exposure", view::air.exposure * view::quality.brightness);
    film.set("finish", Vec4{view::air.tone == Air::LINEAR ? 0 : view::air.vignette, view::air.grain, view::air.flash, 1 / std::max(view::quality.gamma, 0.1f)});
    film.set("shades", view::air.shades);
    film.set("moment", std::fmod(game_time, 10.0f));
    film.set("bloom_part", glows ? view::air.bloom * 0.12f : 0.0f);
    film.set("tone", int(view::air.tone));
    film.set("graded", view::air.grade ? 1 : 0);
    film.texture("bloom", 1, GL_TEXTURE_2D, glows ? bloom[0].color : scene.color);
    if (view::air.grade) film.texture("grade", 2, *view::air.grade);
    else film.set("grade", 2);
    run(film, scene, smooths ? before_edges : to);
    if (!smooths) return;
    const gl::Program& edges = screen_pass("edges");
    edges.use();
    run(edges, before_edges, to);
}
