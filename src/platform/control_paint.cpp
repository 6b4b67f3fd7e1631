// Puts what all controls drew on the picture, in as few draw calls as their order allows.
#include "platform/camera.h"
#include "platform/controls.h"
#include "platform/drawing.h"
#include "platform/frame.h"
#include "platform/gl.h"
#include "platform/glyphs.h"
#include "platform/render.h"
#include "platform/view.h"

#include <algorithm>
#include <cstring>

namespace {

// Points come in pixels from the top left with y going down and are turned into GL's range from -1
// to 1 with y going up. On 800 x 600, (400, 0) becomes (0, 1). Dividing by uv_size lets glyph
// places be given in pixels of the glyph picture.
constexpr const char* VERTEX = R"(
layout(location = 0) in vec2 point;
layout(location = 1) in vec2 place;
layout(location = 2) in vec4 tint;
uniform vec2 screen_size, uv_size;
out vec2 uv;
out vec4 color;
void main() {
    uv = place / uv_size;
    color = tint;
    gl_Position = vec4(point / screen_size * vec2(2.0, -2.0) + vec2(-1.0, 1.0), 0.0, 1.0);
})";

// The glyph picture has one channel, which serves as opacity while the tint gives the colour.
constexpr const char* FRAGMENT = R"(
uniform sampler2D picture;
uniform bool letters;
in vec2 uv;
in vec4 color;
out vec4 shown;
void main() {
    vec4 texel = texture(picture, uv);
    shown = color * (letters ? vec4(1.0, 1.0, 1.0, texel.r) : texel);
})";

constexpr const char* PLAIN = R"(
in vec4 color;
out vec4 shown;
void main() { shown = color; })";

// Triangles that one call draws. By then their control may be gone.
struct Call {
    std::shared_ptr<const Texture> picture;      // null: the glyph picture
    bool plain;
    Rect cut;                            // pixels
    std::shared_ptr<const Material> effect;      // changes what is drawn; null: nothing does
    Rect area;                           // pixels, of the control with that effect
    // A range in the indices of the batch, not in its vertices.
    uint32_t first, count;
};

// All controls share one set of vertices and indices, sent once for each picture; a call merely
// names its range in them.
struct Batch {
    Vec2 screen;                         // pixels
    std::vector<Drawing::Vertex> vertices;
    std::vector<uint32_t> indices;
    std::vector<Call> calls;
    GLuint letters = 0;
    float letters_size = 0;
};

// Rounds both corners instead of corner and size, so cuts that touch still touch in pixels. At
// scale 1.5, a cut from 3 to 8 goes from 4.5 to 12 and becomes 5 to 12. What lies off the screen
// shrinks to nothing.
Rect cut_in_pixels(Rect cut, Vec2 screen) {
    const Vec2 low = cut.at * view::ui_scale, high = (cut.at + cut.size) * view::ui_scale;
    const auto whole = [](float v, float most) { return std::clamp(std::round(v), 0.0f, most); };
    const Vec2 from{whole(low.x, screen.x), whole(low.y, screen.y)}, to{whole(high.x, screen.x), whole(high.y, screen.y)};
    return {from, to - from};
}

// The opacity sits in the top eight bits and the other three bytes stay. The 0.5 rounds: 255 by
// one half gives 128. A factor above 1 could overflow the byte.
uint32_t paler(uint32_t color, float by) { return (color & 0xFFFFFF) | uint32_t(float(color >> 24) * by + 0.5f) << 24; }

void add(Batch& batch, const Control& control) {
    const Drawing* const drawing = Controls::drawing(control);
    const float opacity = Controls::opacity(control);
    if (!drawing || drawing->runs.empty() || opacity <= 0.002f) return;
    const Rect cut = cut_in_pixels(Controls::cut(control), batch.screen);
    if (cut.size.x <= 0 || cut.size.y <= 0) return;

    // Whole pixels keep the letters sharp. The vertices are in pixels already, so the corner is
    // added to them without scaling.
    const Vec2 corner = Controls::corner(control) * view::ui_scale, at{std::round(corner.x), std::round(corner.y)};
    const Vec2 size = control.area().size * Controls::zoomed(control) * view::ui_scale;
    // Left empty without a material, since calls with different areas are not joined and plain
    // controls should be.
    const Rect area = control.material ? Rect{at, {std::max(size.x, 1.0f), std::max(size.y, 1.0f)}} : Rect{};
    const uint32_t first = uint32_t(batch.vertices.size()), first_index = uint32_t(batch.indices.size());
    // Works on a copy of each vertex; the control's drawing is kept and must not move or fade
    // further with every picture.
    for (Drawing::Vertex vertex : drawing->vertices) {
        vertex.at += at;
        if (opacity < 1) vertex.color = paler(vertex.color, opacity);
        batch.vertices.push_back(vertex);
    }
    // A drawing counts its vertices from zero, so its indices move up by those already in the
    // batch: after 8 vertices, 2 becomes 10.
    for (const uint32_t index : drawing->indices) batch.indices.push_back(first + index);
    for (const Drawing::Run& run : drawing->runs) {
        if (!run.count) continue;
        Call next{run.picture, run.plain, cut, control.material, area, first_index + run.first, run.count};
        Call* const last = batch.calls.empty() ? nullptr : &batch.calls.back();
        // Joins only with the last call, as reaching further back would change what covers what.
        // Since only count grows, the runs of a drawing have to follow each other in the indices:
        // 6 from 0 and 12 from 6 become 18 from 0.
        if (last && last->picture == next.picture && last->plain == next.plain && last->cut == next.cut && last->effect == next.effect && last->area == next.area)
            last->count += next.count;
        else batch.calls.push_back(std::move(next));
    }
}

// The glyph picture on the graphics card; only rows with new letters are sent.
GLuint glyph_texture() {
    static GLuint id = 0;
    static int size = 0;
    const glyphs::Changed changed = glyphs::take_changed();
    // Storage made by glTexStorage2D cannot change its size, so a grown glyph picture needs a new
    // texture. That one starts without content, so the rows reported as changed must then include
    // all that hold letters.
    if (size != glyphs::size()) {
        if (id) glDeleteTextures(1, &id);
        size = glyphs::size();
        glGenTextures(1, &id);
        glBindTexture(GL_TEXTURE_2D, id);
        glTexStorage2D(GL_TEXTURE_2D, 1, GL_R8, size, size);
        for (const GLenum how : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER}) glTexParameteri(GL_TEXTURE_2D, how, GL_LINEAR);
        for (const GLenum side : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T}) glTexParameteri(GL_TEXTURE_2D, side, GL_CLAMP_TO_EDGE);
    }
    if (changed.bottom > changed.top) {
        glBindTexture(GL_TEXTURE_2D, id);
        // Rows are one byte per pixel without padding; GL expects them to start at multiples of
        // four unless told otherwise. The usual value is put back afterwards for other uploads.
        glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
        glTexSubImage2D(GL_TEXTURE_2D, 0, 0, changed.top, size, changed.bottom - changed.top, GL_RED, GL_UNSIGNED_BYTE,
                        &glyphs::picture()[size_t(changed.top) * size]);
        glPixelStorei(GL_UNPACK_ALIGNMENT, 4);
    }
    return id;
}

Batch batch;                             // of this picture; its memory is used again
// Remembers the buffers and the layout of the vertices. It is made by the first send(), and
// paint_controls() needs no more than to bind it.
GLuint shape = 0;

void send() {
    static GLuint buffers[2] = {};
    if (!shape) {
        glGenVertexArrays(1, &shape);
        glGenBuffers(2, buffers);
    }
    using Vertex = Drawing::Vertex;
    // Bound before the buffers, because it is the vertex array that records the index buffer and
    // the attributes.
    glBindVertexArray(shape);
    glBindBuffer(GL_ARRAY_BUFFER, buffers[0]);
    // New storage each time, so the driver need not wait for draws that still read the old.
    glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(batch.vertices.size() * sizeof(Vertex)), batch.vertices.data(), GL_STREAM_DRAW);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, buffers[1]);
    glBufferData(GL_ELEMENT_ARRAY_BUFFER, GLsizeiptr(batch.indices.size() * sizeof(uint32_t)), batch.indices.data(), GL_STREAM_DRAW);
    const auto part = [](GLuint place, int count, GLenum kind, bool whole, size_t from) {
        glEnableVertexAttribArray(place);
        glVertexAttribPointer(place, count, kind, whole, sizeof(Vertex), reinterpret_cast<const void*>(from));
    };
    part(0, 2, GL_FLOAT, false, offsetof(Vertex, at));
    part(1, 2, GL_FLOAT, false, offsetof(Vertex, uv));
    // Four bytes become four numbers from 0 to 1.
    part(2, 4, GL_UNSIGNED_BYTE, true, offsetof(Vertex, color));
}

void blend() { glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ONE_MINUS_SRC_ALPHA); }

void draw(const Call& call) {
    // GL wants the start in bytes: index 6 is byte 24.
    glDrawElements(GL_TRIANGLES, GLsizei(call.count), GL_UNSIGNED_INT, reinterpret_cast<const void*>(size_t(call.first) * sizeof(uint32_t)));
}

// All that was painted so far, for effects that look through their control.
GLuint copy_of_screen() {
    // Kept between pictures and made anew when the size changes. An effect cannot read the target
    // it paints to, hence the copy.
    static gl::Target below;
    const gl::Target& now = gl::picture();
    if (below.width != now.width || below.height != now.height) {
        gl::drop(below);
        below = gl::make_target(now.width, now.height, GL_RGBA8);
    }
    // The cut of the current call would clip the copy as well. It is switched on again at the end,
    // because paint_controls() counts on it.
    glDisable(GL_SCISSOR_TEST);
    glBindFramebuffer(GL_READ_FRAMEBUFFER, now.frame);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, below.frame);
    glBlitFramebuffer(0, 0, now.width, now.height, 0, 0, now.width, now.height, GL_COLOR_BUFFER_BIT, GL_NEAREST);
    now.bind();
    glEnable(GL_SCISSOR_TEST);
    return below.color;
}

// They run from 12 to 15, within the 16 units that GL promises a fragment shader.
enum Units { OWN = 12, LETTERS, SCREEN, DEPTH };     // above those that a material may take

void draw_with_effect(const Call& call) {
    const Material& material = *call.effect;
    render::Dress& dress = render::dress_for(material, render::FLAT);
    const gl::Program& program = render::program_of(dress);
    // Without a usable program this call paints nothing.
    if (!program) return;
    // The copy is costly, so it is made only for programs that read it, and anew for each call, as
    // earlier calls have changed the screen.
    const GLuint below = program.place("screen_copy") >= 0 ? copy_of_screen() : 0;
    render::put_on(dress, material);
    if (below) program.texture("screen_copy", SCREEN, GL_TEXTURE_2D, below);
    if (program.place("depth_copy") >= 0) render::flat_reads_depth = true;

    program.set("flat_screen", batch.screen);
    program.set("flat_area", Vec4{call.area.at.x, call.area.at.y, call.area.size.x, call.area.size.y});
    // These two tell three cases apart: a picture (1, 0), letters (0, 1) and plain colour (0, 0).
    program.set("flat_pictured", call.picture ? 1 : 0);
    program.set("flat_letters", call.picture || call.plain ? 0 : 1);
    // White stands in where there is no picture, so multiplying by it changes nothing.
    program.texture("picture_map", OWN, call.picture ? *call.picture : gl::white());
    program.texture("letters_map", LETTERS, GL_TEXTURE_2D, batch.letters);
    // Holds for this one call; blend() restores what the following calls count on.
    if (material.way == Material::ADD) glBlendFunc(GL_SRC_ALPHA, GL_ONE);
    draw(call);
    if (material.way == Material::ADD) blend();
}

}  // namespace

// Raised by draw_with_effect() when a program reads depth_copy, and not lowered here.
bool render::flat_reads_depth = false;

// Gathers and uploads, but paints nothing; it has to run before paint_controls(), which works from
// the batch left here.
void frame::send_controls() {
    batch.vertices.clear();
    batch.indices.clear();
    batch.calls.clear();
    batch.screen = view::size() * view::ui_scale;
    // The order of this list is the order of painting, so later controls cover earlier ones.
    for (const Control* control : Controls::shown) add(batch, *control);
    if (batch.calls.empty()) return;
    batch.letters = glyph_texture();
    batch.letters_size = float(glyphs::size());
    send();
}

void frame::paint_controls() {
    if (batch.calls.empty()) return;
    if (!Camera::current()) {            // else the scene has told the effects the time
        render::Frame frame;
        frame.time = render::game_time;
        render::tell(frame);
    }
    static const gl::Program pictured("canvas", VERTEX, FRAGMENT), plain("canvas", VERTEX, PLAIN);
    const Vec2 screen = batch.screen;
    glBindVertexArray(shape);
    // A uniform belongs to its program, so each needs the size for itself.
    for (const gl::Program* program : {&plain, &pictured}) {
        program->use();
        program->set("screen_size", screen);
    }
    glEnable(GL_BLEND);
    blend();
    glDisable(GL_DEPTH_TEST);
    glDisable(GL_CULL_FACE);
    glEnable(GL_SCISSOR_TEST);
    for (const Call& call : batch.calls) {
        const Vec2 at = call.cut.at, size = call.cut.size;
        // GL counts the cut from the bottom: 100 high at 50 from the top of 600 starts at 450.
        glScissor(int(at.x), int(screen.y - at.y - size.y), int(size.x), int(size.y));
        if (call.effect) {
            draw_with_effect(call);
            continue;
        }
        (call.plain ? plain : pictured).use();
        if (!call.plain) {
            pictured.set("letters", call.picture ? 0 : 1);
            // Places in a picture are fractions already, hence the 1; those of letters are pixels
            // of the glyph picture.
            pictured.set("uv_size", call.picture ? Vec2{1, 1} : Vec2{batch.letters_size, batch.letters_size});
            if (call.picture) pictured.texture("picture", 0, *call.picture);
            else pictured.texture("picture", 0, GL_TEXTURE_2D, batch.letters);
        }
        draw(call);
    }
    glDisable(GL_SCISSOR_TEST);
    glDisable(GL_BLEND);
}
