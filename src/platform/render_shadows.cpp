// Shadows of the first sun, in two pictures taken from it: a fine one around the camera in each frame, and a wide one of
// all that stands still, redrawn over several frames when the view has moved on.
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

View near_view;
OfScene<Gathered> near_things, wide_things;
bool near_drawn = false;

void make_pictures(int size) {
    if (pictures.size == size) return;
    if (pictures.texture) {
        glDeleteTextures(1, &pictures.texture);
        glDeleteFramebuffers(LAYERS, pictures.frames);
    }
    pictures.size = size;
    glGenTextures(1, &pictures.texture);
    glBindTexture(GL_TEXTURE_2D_ARRAY, pictures.texture);
    glTexStorage3D(GL_TEXTURE_2D_ARRAY, 1, gl::software() ? GL_DEPTH_COMPONENT16 : GL_DEPTH_COMPONENT24, size, size, LAYERS);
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

void draw_from_sun(const View& view, const Gathered& things, Layer layer, bool empty_first, Frame frame, Purpose purpose) {
    frame.to_picture = view.matrix;
    tell(frame);
    glBindFramebuffer(GL_FRAMEBUFFER, pictures.frames[layer]);
    glViewport(0, 0, pictures.size, pictures.size);
    if (empty_first) glClear(GL_DEPTH_BUFFER_BIT);
    glEnable(GL_POLYGON_OFFSET_FILL);
    glPolygonOffset(1.6f, 3);
    draw_solid(things, 0, purpose);
    glDisable(GL_POLYGON_OFFSET_FILL);
}
}

std::vector<Gathered*> render::plan_shadows(const std::vector<Seen>& all, const View& view, const Light* sun) {
    near_drawn = sun && sun->shadow && sun->energy > 0.001f && view::quality.shadow_reach > 0;
    make_pictures(std::clamp(view::quality.shadow_size * (gl::software() ? 3 : 4) / 4, 256, 8192));

    if (!near_drawn) return {};

    const Vec3 ahead = unit(level(cross(view.right, view.up) * -1)), towards = unit(sun->world_place().basis.z);
    const float half = std::min(view::quality.shadow_reach, NEAR_HALF + 0.8f * std::clamp(view.eye.y - 6, 0.0f, 100.0f));
    near_view = from_sun(level(view.eye) + ahead * half * 0.7f, towards, half, pictures.size);
    gather(near_things, all, near_view, TO_SHADE_NEAR);
    std::vector<Gathered*> passes{&near_things};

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
        draw_from_sun(wide.view, wide_things, wide.drawn, wide.slice == 0 || wide.age >= 1 << 20, frame, TO_SHADE_FAR);
        if (++wide.slice == SLICES) {
            wide.shown = to_read(wide.view.matrix);
            std::swap(wide.drawn, wide.read);
            wide.age = 0;
        }
    }
    draw_from_sun(near_view, near_things, NEAR, true, frame, TO_SHADE_NEAR);
    glFlush();
    frame.to_near_shadow = to_read(near_view.matrix);
    frame.to_far_shadow = wide.shown;
    frame.depths.w = float(wide.read);
}
