// One picture, from the scene to the screen.
#include "platform/render.h"

#include "platform/camera.h"
#include "platform/counters.h"
#include "platform/frame.h"
#include "platform/of_scene.h"
#include "platform/scene.h"
#include "platform/view.h"
#include "platform/window.h"

#include <algorithm>
#include <utility>

using namespace render;

namespace {
gl::Target finished;                             // as it is shown
gl::Target scene_picture;                        // amounts of light
gl::Target below_clear;                          // copy of it for see-through things that look at what is behind them
GLuint many_samples = 0, many_buffers[2] = {};   // the scene's picture before its samples are joined
int samples = 0;

void fit(gl::Target& target, int width, int height, GLenum format, gl::Depth depth) {
    if (target.width == width && target.height == height) return;
    gl::drop(target);
    target = gl::make_target(width, height, format, depth);
}

int samples_wanted() {
    if (gl::software()) return 0;                // they cost more there than all the rest: finish() smooths edges instead
    GLint most = 0;
    glGetIntegerv(GL_MAX_SAMPLES, &most);
    const int wanted = view::quality.edges == Quality::MSAA4 ? 4 : view::quality.edges == Quality::MSAA2 ? 2 : 0;
    return std::min(wanted, int(most));
}

void fit_sampled(int width, int height, bool resized) {
    const int wanted = samples_wanted();
    if (wanted == samples && !resized) return;
    if (many_samples) {
        glDeleteFramebuffers(1, &many_samples);
        glDeleteRenderbuffers(2, many_buffers);
        many_samples = 0;
    }
    samples = wanted;
    if (!samples) return;
    glGenFramebuffers(1, &many_samples);
    glGenRenderbuffers(2, many_buffers);
    glBindFramebuffer(GL_FRAMEBUFFER, many_samples);
    const struct { GLenum format, place; } PARTS[] = {{GL_RGBA16F, GL_COLOR_ATTACHMENT0}, {GL_DEPTH_COMPONENT24, GL_DEPTH_ATTACHMENT}};
    for (int k = 0; k < 2; ++k) {
        glBindRenderbuffer(GL_RENDERBUFFER, many_buffers[k]);
        glRenderbufferStorageMultisample(GL_RENDERBUFFER, samples, PARTS[k].format, width, height);
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, PARTS[k].place, GL_RENDERBUFFER, many_buffers[k]);
    }
}

// Tones, smooth edges and the controls come last. Without a card other processors still draw the scene by then, and whatever
// reads it halts the driver. So its end waits until the next picture has been thought out and its shadows are on their way.
struct { bool pending = false; View view; } end;

void show() {
    finished.bind();
    glDisable(GL_DEPTH_TEST);
    glDisable(GL_CULL_FACE);
    frame::paint_controls();
    if (!run::headless()) {
        glBindFramebuffer(GL_READ_FRAMEBUFFER, finished.frame);
        glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0);
        glBlitFramebuffer(0, 0, finished.width, finished.height, 0, 0, finished.width, finished.height, GL_COLOR_BUFFER_BIT, GL_NEAREST);
    }
    window::show();
}

void end_last() {
    if (!std::exchange(end.pending, false)) return;
    finish(scene_picture, below_clear.depth, end.view, finished);
    show();
}

void fit_targets() {
    const Vec2 size = window::pixels();
    const float scale = std::clamp(view::quality.scale, 0.25f, 2.0f);
    const int width = std::max(int(size.x * scale), 8), height = std::max(int(size.y * scale), 8);
    const bool resized = scene_picture.width != width || scene_picture.height != height;
    if (resized || finished.width != int(size.x) || finished.height != int(size.y)) end_last();
    fit(finished, int(size.x), int(size.y), GL_RGBA8, gl::NO_DEPTH);
    fit(scene_picture, width, height, GL_RGBA16F, gl::DEPTH);
    fit_sampled(width, height, resized);
}

void copy(GLuint from, GLuint to, GLbitfield what) {
    const int w = scene_picture.width, h = scene_picture.height;
    glBindFramebuffer(GL_READ_FRAMEBUFFER, from);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, to);
    glBlitFramebuffer(0, 0, w, h, 0, 0, w, h, what, GL_NEAREST);
}

void start_once() {
    static bool started = false;
    if (started) return;
    started = true;
    glFrontFace(GL_CW);
    glDepthFunc(GL_LEQUAL);
    glVertexAttrib4f(1, 0, 1, 0, 0);             // what a mesh does not bring: it looks up,
    glVertexAttrib4f(3, 1, 1, 1, 1);             // is white,
    glVertexAttrib4f(4, 0, 0, 0, 0);
    // What looks at the picture behind it is prepared before there is a copy of one.
    const gl::Target stand_in = gl::make_target(12, 12, GL_RGBA16F, gl::DEPTH_TO_READ);
    share(SCREEN_COPY, GL_TEXTURE_2D, stand_in.color);
    share(DEPTH_COPY, GL_TEXTURE_2D, stand_in.depth);
}

View view_of(const Camera& camera, float height) {
    const Transform place = camera.lens();
    const Basis b = basis(quat(place.basis));    // a camera may hang from something that is scaled
    View view;
    view.right = b.x, view.up = b.y;
    const bool flat = camera.flat_height > 0;
    const float pixels = flat ? height / camera.flat_height : height / 2 / std::tan(camera.fov * PI / 360);
    view.set(camera.projection() * gl::matrix(inverse(Transform{b, place.origin})), place.origin, pixels, flat);
    return view;
}

// What the programs know of the air and the light.
Frame look_around(const View& view, const Camera& camera, Suns suns) {
    const Air& air = view::air;
    Frame frame;
    frame.to_picture = view.matrix;
    frame.eye = view.eye;
    frame.time = game_time;
    const auto shine = [](const Light* sun, Vec3& way, Vec3& light) {
        if (!sun) return;
        way = unit(sun->world_place().basis.z);
        light = light_of(sun->color, sun->energy);
    };
    frame.sun_way = UP;
    shine(suns.first, frame.sun_way, frame.sun_light);
    shine(suns.second, frame.fill_way, frame.fill_light);
    frame.sun_shine = suns.first ? suns.first->shine : 0;
    for (int k = 0; k < 6; ++k) {
        const Vec3 light = light_of(air.around[k]);
        frame.around[k] = {light.x, light.y, light.z, 0};
    }
    frame.fog_color = light_of(air.fog_color);
    frame.fog = view::quality.fog ? -std::log(std::max(1 - air.fog, 0.001f)) / 1000 : 0;
    const float w = float(scene_picture.width), h = float(scene_picture.height);
    frame.picture = {w, h, 1 / w, 1 / h};
    frame.depths = {camera.near * camera.far, camera.far, camera.far - camera.near, 0};
    tell_lights(frame);
    return frame;
}

// Cards ask for everything all the time, so that no program is missing when the first lamp goes on. Without a card there
// are two sets, day and evening; each program is made for both when its material first appears.
uint64_t features_of_scene(bool evening, bool wet) {
    uint64_t scene = SUN | FILL;
    if (view::quality.shadow_reach > 0) scene |= view::quality.shadow_size >= 2048 && !gl::software() ? SOFT_SHADOWS : HARD_SHADOWS;
    if (view::quality.fog) scene |= FOG;
    if (view::quality.bounce && !gl::software()) scene |= BOUNCE;
    if (wet) scene |= WET;
    else if (gl::saves_memory()) scene |= LEAN;
    if (evening || !gl::software()) scene |= LAMPS | MOVING;
    if (samples) scene |= COVERS;
    return scene;
}

void take_copy(GLbitfield what) {
    fit(below_clear, scene_picture.width, scene_picture.height, GL_RGBA16F, gl::DEPTH_TO_READ);
    copy(drawn_into(), below_clear.frame, what);
    share(SCREEN_COPY, GL_TEXTURE_2D, below_clear.color);
    share(DEPTH_COPY, GL_TEXTURE_2D, below_clear.depth);
}

void draw_scene(const Camera& camera) {
    static OfScene<Gathered> seen;
    const View view = view_of(camera, float(scene_picture.height));
    const std::vector<Seen>& visuals = look_at_visuals(view.eye, camera.far);
    const Suns lights = suns();
    std::vector<Gathered*> passes = plan_shadows(visuals, view, lights.first);
    gather(seen, visuals, view, TO_SEE);
    passes.push_back(&seen);
    if (Gathered* mirror = plan_mirror(visuals, view)) passes.push_back(mirror);

    pour_standing_lights();
    lay_out_moving_lights(view.eye);
    send_bones();
    send_copies(passes);

    Frame frame = look_around(view, camera, lights);
    if (steadies(view)) frame.to_picture = beside(view, float(scene_picture.width), float(scene_picture.height));
    tell(frame);
    take_in_sky(frame);
    draw_shadows(frame);
    end_last();
    frame::send_controls();

    const bool evening = frame.lamps > 0, rains = view::quality.mirrors;             // it does so in the evening
    const uint64_t features = scene_features = features_of_scene(evening, streets_mirror() || (evening && rains));
    prepare_for(features_of_scene(!evening, !evening && rains));
    draw_mirror(frame, features);
    tell(frame);
    glBindFramebuffer(GL_FRAMEBUFFER, drawn_into());
    glViewport(0, 0, scene_picture.width, scene_picture.height);
    glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    draw_solid(seen, features, TO_SEE);
    draw_sky(frame);
    if (wants_depth() || steadies(view)) {
        take_copy(GL_DEPTH_BUFFER_BIT);
        shade_corners(below_clear, drawn_into(), view, camera.projection(), frame);
        lay_haze(below_clear, drawn_into(), frame);
    }
    if (reads_screen(seen) || flat_reads_depth) take_copy(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    glBindFramebuffer(GL_FRAMEBUFFER, drawn_into());
    glViewport(0, 0, scene_picture.width, scene_picture.height);
    draw_clear(seen, features);
    if (samples) copy(many_samples, scene_picture.frame, GL_COLOR_BUFFER_BIT);
    end = {true, view};
}

void advance_clock() {
    static int64_t last = 0;
    const int64_t now = scene::clock_us();
    if (!scene::paused) game_time += float(std::clamp<int64_t>(now - last, 0, 100000)) * 1e-6f * scene::time_scale;
    last = now;
}
}

const gl::Target& gl::picture() {
    end_last();
    return finished;
}
GLuint render::drawn_into() { return samples ? many_samples : scene_picture.frame; }

void frame::draw() {
    place_camera_arms();                         // blind runs too: who aims asks the camera
    if (!window::open()) return;
    start_once();
    advance_clock();
    fit_targets();
    if (const Camera* camera = Camera::current()) {
        const View view = view_of(*camera, float(scene_picture.height));
        look_round(view);
        pose_bodies(view);
    }
    places_stand(true);
    Counters& counted = frame::counted();
    counted.draws = counted.triangles = counted.visuals = 0;

    constexpr float SLOW = 60;                   // ms a frame, as while the city loads
    glClearColor(0, 0, 0, 1);
    if (const Camera* camera = Camera::current()) {
        draw_scene(*camera);
        if (gl::makes_steps() || counters().frame_ms > SLOW) end_last();
        else glFlush();
    } else {
        end_last();
        send_controls();
        finished.bind();
        glClear(GL_COLOR_BUFFER_BIT);
        show();
    }
    places_stand(false);
}
