// Shadows of the first sun, in two pictures taken from it. A fine one lies around the camera: what stands still there is drawn
// once and copied for each frame, which adds what moves. A wide one of all that stands still is redrawn over several frames when
// the view has moved on.
#include "platform/render.h"

#include "platform/of_scene.h"
#include "platform/view.h"

#include <algorithm>

using namespace render;

namespace {
constexpr float NEAR_HALF = 28;                  // m from the middle of the near picture to its edge
constexpr float TALLEST = 220;                   // m towards the sun from which shadows still fall in
constexpr size_t SLICES = 6;                     // frames that share the work on the wide picture
constexpr int SOON = 150;                        // frames after which it is redrawn anyway
enum Layer { NEAR, FAR, FAR_NEXT, LAYERS };

struct Pictures {
    GLuint texture = 0, frames[LAYERS] = {};
    int size = 0;
} pictures;

struct Wide {
    View view;
    Vec3 middle, sun;
    gl::Matrix shown{};                          // of the picture that programs read
    size_t slice = SLICES;                       // SLICES: finished
    int age = 1 << 20;                           // frames
    Layer drawn = FAR_NEXT, read = FAR;
} wide;

struct Near {
    View view;
    Vec3 middle, sun;
    float half = 0;                              // m
    uint64_t things = 0;                         // tells whether all that stands there is the same as before
    bool changed = true;                         // the picture of it must be drawn anew
    GLuint texture = 0, frame = 0;
} near;
OfScene<Gathered> moving_things, still_things, wide_things;
bool near_drawn = false;

void make_pictures(int size) {
    if (pictures.size == size) return;
    if (pictures.texture) {
        glDeleteTextures(1, &pictures.texture);
        glDeleteFramebuffers(LAYERS, pictures.frames);
    }
    pictures.size = size;
    const GLenum format = gl::software() ? GL_DEPTH_COMPONENT16 : GL_DEPTH_COMPONENT24;
    glGenTextures(1, &pictures.texture);
    glBindTexture(GL_TEXTURE_2D_ARRAY, pictures.texture);
    glTexStorage3D(GL_TEXTURE_2D_ARRAY, 1, format, size, size, LAYERS);
    for (GLenum f : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER}) glTexParameteri(GL_TEXTURE_2D_ARRAY, f, GL_LINEAR);
    for (GLenum side : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T}) glTexParameteri(GL_TEXTURE_2D_ARRAY, side, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D_ARRAY, GL_TEXTURE_COMPARE_MODE, GL_COMPARE_REF_TO_TEXTURE);
    glGenFramebuffers(LAYERS, pictures.frames);
    for (int k = 0; k < LAYERS; ++k) {
        glBindFramebuffer(GL_FRAMEBUFFER, pictures.frames[k]);
        glFramebufferTextureLayer(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, pictures.texture, 0, k);
        glClear(GL_DEPTH_BUFFER_BIT);
    }
    share(SHADOWS, GL_TEXTURE_2D_ARRAY, pictures.texture);
    if (near.texture) glDeleteTextures(1, &near.texture);
    else glGenFramebuffers(1, &near.frame);
    glGenTextures(1, &near.texture);
    glBindTexture(GL_TEXTURE_2D, near.texture);
    glTexStorage2D(GL_TEXTURE_2D, 1, format, size, size);
    for (GLenum f : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER}) glTexParameteri(GL_TEXTURE_2D, f, GL_NEAREST);    // depths read in any other way are 0 in browsers
    glBindFramebuffer(GL_FRAMEBUFFER, near.frame);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D, near.texture, 0);
    near.half = 0;
    wide.age = 1 << 20;
    wide.slice = SLICES;
}

// A flat view along the sunlight. Its middle moves in whole pixels, or edges of shadows would crawl.
View from_sun(Vec3 middle, Vec3 towards_sun, float half, int size) {
    const Vec3 right = unit(cross(std::abs(towards_sun.y) > 0.99f ? Vec3{0, 0, -1} : UP, towards_sun)), up = cross(towards_sun, right);
    const float pixel = 2 * half / float(size);
    const float x = std::round(dot(middle, right) / pixel) * pixel, y = std::round(dot(middle, up) / pixel) * pixel,
                z = dot(middle, towards_sun), deep = TALLEST + 2 * half;
    const gl::Matrix matrix{right.x / half, up.x / half, -2 * towards_sun.x / deep, 0, right.y / half, up.y / half, -2 * towards_sun.y / deep, 0,
                            right.z / half, up.z / half, -2 * towards_sun.z / deep, 0, -x / half,      -y / half,    2 * (z + TALLEST) / deep - 1, 1};
    View view;
    view.set(matrix, middle, float(size) / (2 * half), true);
    view.sides[4] = {0, 0, 0, 1e9f};             // whatever stands further up towards a low sun shades all the same
    return view;
}

// From -1..1 to 0..1, as pictures are read.
gl::Matrix to_read(const gl::Matrix& m) {
    return gl::Matrix{0.5f, 0, 0, 0, 0, 0.5f, 0, 0, 0, 0, 0.5f, 0, 0.5f, 0.5f, 0.5f, 1} * m;
}

// Starts the next wide picture when the last one no longer fits, and says whether there is work on it in this frame.
bool begin_wide(Vec3 middle, Vec3 sun) {
    ++wide.age;
    if (wide.slice < SLICES) return true;
    const float reach = view::quality.shadow_reach;
    const bool fits = length(middle - wide.middle) < reach * 0.08f && dot(sun, wide.sun) > 0.99995f && wide.age < SOON;
    if (fits) return false;
    wide.middle = middle;
    wide.sun = sun;
    wide.view = from_sun(middle, sun, reach, pictures.size);
    wide.slice = 0;
    return true;
}

// The near picture stays where it is until the view has moved on a little.
void place_near(Vec3 middle, Vec3 sun, float half, const std::vector<Seen>& all) {
    constexpr float STAYS = 0.08f;               // of its half
    const bool fits = length(middle - near.middle) < near.half * STAYS && dot(sun, near.sun) > 0.999998f && std::abs(half - near.half) < near.half * STAYS;
    if (!fits) near.middle = middle, near.sun = sun, near.half = half, near.view = from_sun(middle, sun, half, pictures.size);
    uint64_t things = 0;
    for (const Seen& s : all) {
        if (!s.shown || s.visual->shadow == Visual::NONE || !is_still(s) || !near.view.meets(s.middle, s.radius)) continue;
        things += (reinterpret_cast<uintptr_t>(s.visual) ^ uint64_t(s.changes) << 48) * 0x9e3779b97f4a7c15ull;
    }
    near.changed = !fits || things != near.things;
    near.things = things;
}

void draw_from_sun(const View& view, const Gathered& things, GLuint picture, bool empty_first, Frame frame, Purpose purpose) {
    frame.to_picture = view.matrix;
    tell(frame);
    glBindFramebuffer(GL_FRAMEBUFFER, picture);
    glViewport(0, 0, pictures.size, pictures.size);
    if (empty_first) glClear(GL_DEPTH_BUFFER_BIT);
    glEnable(GL_POLYGON_OFFSET_FILL);
    glPolygonOffset(1.6f, 3);
    draw_solid(things, 0, purpose);
    glDisable(GL_POLYGON_OFFSET_FILL);
}

// Drawn, not copied: without a card a copy waits until the picture before, which reads these shadows, is done.
void copy_still_things() {
    const gl::Program& depth = screen_pass("depth");
    depth.use();
    depth.texture("from", 0, GL_TEXTURE_2D, near.texture);
    glBindFramebuffer(GL_FRAMEBUFFER, pictures.frames[NEAR]);
    glViewport(0, 0, pictures.size, pictures.size);
    glDisable(GL_CULL_FACE);
    glEnable(GL_DEPTH_TEST);
    glDepthMask(GL_TRUE);
    glDepthFunc(GL_ALWAYS);
    gl::draw_screen();
    glDepthFunc(GL_LEQUAL);
}
}

std::vector<Gathered*> render::plan_shadows(const std::vector<Seen>& all, const View& view, const Light* sun) {
    near_drawn = sun && sun->shadow && sun->energy > 0.001f && view::quality.shadow_reach > 0;
    make_pictures(std::clamp(view::quality.shadow_size * (gl::software() ? 3 : 4) / 4, 256, 8192));

    if (!near_drawn) return {};

    const Vec3 ahead = unit(level(cross(view.right, view.up) * -1)), towards = unit(sun->world_place().basis.z);
    const float half = std::min(view::quality.shadow_reach, NEAR_HALF + 0.8f * std::clamp(view.eye.y - 6, 0.0f, 100.0f));
    place_near(level(view.eye) + ahead * half * 0.7f, towards, half, all);
    gather(moving_things, all, near.view, TO_SHADE_MOVING);
    std::vector<Gathered*> passes{&moving_things};
    if (near.changed) {
        gather(still_things, all, near.view, TO_SHADE_STILL);
        passes.push_back(&still_things);
    }

    const bool first = wide.age >= 1 << 20;
    if (begin_wide(level(view.eye) + ahead * view::quality.shadow_reach * 0.5f, towards)) {
        gather(wide_things, all, wide.view, TO_SHADE_FAR, first ? Share{} : Share{wide.slice, SLICES});
        if (first) wide.slice = SLICES - 1;      // there is nothing yet to look at meanwhile
        passes.push_back(&wide_things);
    }
    return passes;
}

void render::draw_shadows(Frame& frame) {
    if (!near_drawn) return;                     // the frame's empty matrices then point beyond all shadows
    frame.shadow_texel = 0.9f / float(pictures.size);
    if (wide.slice < SLICES) {
        draw_from_sun(wide.view, wide_things, pictures.frames[wide.drawn], wide.slice == 0 || wide.age >= 1 << 20, frame, TO_SHADE_FAR);
        if (++wide.slice == SLICES) {
            wide.shown = to_read(wide.view.matrix);
            std::swap(wide.drawn, wide.read);
            wide.age = 0;
        }
    }
    if (near.changed) draw_from_sun(near.view, still_things, near.frame, true, frame, TO_SHADE_STILL);
    copy_still_things();
    draw_from_sun(near.view, moving_things, pictures.frames[NEAR], false, frame, TO_SHADE_MOVING);
    glFlush();
    frame.to_near_shadow = to_read(near.view.matrix);
    frame.to_far_shadow = wide.shown;
    frame.depths.w = float(wide.read);
}
