// From where a picture is taken, and what its programs know of the scene.
#include "platform/render.h"

#include <bit>
#include <cstring>

// Turns a camera matrix into six planes for culling, and hands the numbers of a frame to the
// shaders. View::set has to run before either `meets`, since both read the planes it leaves in
// `sides`. `tell` goes one of two ways: with software GL, write_down packs the frame into `told`;
// otherwise the whole struct is copied into a uniform buffer. light_of turns screen colours into
// linear light.
float render::game_time = 0;
uint64_t render::scene_features = 0;

void render::View::set(const gl::Matrix& to_picture, Vec3 from, float pixels, bool is_flat) {
    matrix = to_picture;
    eye = from;
    pixels_a_metre = pixels;
    flat = is_flat;
    const auto row = [&](int k) { return Vec4{matrix[k], matrix[4 + k], matrix[8 + k], matrix[12 + k]}; };
    for (int k = 0; k < 6; ++k) {
        const Vec4 side = k % 2 ? row(3) - row(k / 2) : row(3) + row(k / 2);
        // At unit length a plane gives distances in metres, which the radii in `meets` rely on.
        // The floor avoids dividing by zero when a plane has no direction.
        sides[k] = side * (1 / std::max(length(Vec3{side.x, side.y, side.z}), 1e-9f));
    }
}

bool render::View::meets(Vec3 from, Vec3 to, float radius) const {
    for (const Vec4& s : sides) {
        const auto inside = [&](Vec3 p) { return s.x * p.x + s.y * p.y + s.z * p.z + s.w; };
        // Out only if both ends lie beyond the same plane: distances -3 and -1 with radius 2 stay
        // in, as -1 is not below -2. Things just past a corner may still pass.
        if (std::max(inside(from), inside(to)) < -radius) return false;
    }
    return true;
}

bool render::View::meets(Vec3 p, const Vec3 (&half)[3], float more) const {
    for (const Vec4& s : sides) {
        const Vec3 inwards{s.x, s.y, s.z};
        // How far the box extends along this plane's normal, however it is turned.
        const float reach = std::abs(dot(inwards, half[0])) + std::abs(dot(inwards, half[1])) + std::abs(dot(inwards, half[2]));
        if (dot(inwards, p) + s.w < -reach - more) return false;
    }
    return true;
}

render::Told render::told;

// As `learn_frame` in common.glsl reads them.
static void write_down(const render::Frame& frame) {
    float* to = render::told.numbers.data();
    const auto put = [&](const auto& what) { std::memcpy(to, &what, sizeof what), to += sizeof what / sizeof(float); };
    put(frame.to_picture), put(frame.to_near_shadow), put(frame.to_far_shadow);
    put(Vec4{frame.eye.x, frame.eye.y, frame.eye.z, frame.time}), put(Vec4{frame.sun_way.x, frame.sun_way.y, frame.sun_way.z, frame.sun_shine});
    put(Vec4{frame.shadow_texel, frame.mirrored, frame.fog, frame.lamps});
    put(frame.volume_at), put(frame.volume_size), put(frame.grid), put(frame.picture), put(frame.depths);

    render::told.pairs = {};
    size_t count = 0;
    const auto put_half = [&](float number) {    // its upper half, rounded
        // Keeps sign, exponent and 7 bits of fraction: 1.0f, 0x3F800000, becomes 0x3F80. Even
        // counts fill the lower half of a pair, odd ones the upper; the |= needs the pairs zeroed
        // first.
        const uint32_t half = (std::bit_cast<uint32_t>(number) + 0x8000u) >> 16;
        render::told.pairs[count / 2] |= count % 2 ? half << 16 : half, ++count;
    };
    const auto put_three = [&](auto v) { put_half(v.x), put_half(v.y), put_half(v.z); };
    for (Vec3 v : {frame.sun_light, frame.fill_way, frame.fill_light, frame.fog_color}) put_three(v);
    for (Vec4 v : frame.around) put_three(v);
    for (Vec4 v : frame.horizon) put_three(v);
    put_half(frame.horizon[0].w), put_half(frame.horizon[1].w);
    ++render::told.count;
}

void render::tell(const Frame& frame) {
    if (gl::software()) return write_down(frame);
    static GLuint buffer = 0;
    if (!buffer) {
        glGenBuffers(1, &buffer);
        glBindBufferBase(GL_UNIFORM_BUFFER, 0, buffer);
    }
    glBindBuffer(GL_UNIFORM_BUFFER, buffer);
    // Copied byte for byte, so the layout of Frame must match the uniform block.
    glBufferData(GL_UNIFORM_BUFFER, sizeof frame, &frame, GL_DYNAMIC_DRAW);
}

// The curve of a screen; above 1 it simply goes on.
Vec3 render::light_of(Color c, float energy) {
    const auto light = [&](float v) { return v * (v * (v * 0.305306011f + 0.682171111f) + 0.012522878f) * energy; };
    return {light(c.r), light(c.g), light(c.b)};
}
