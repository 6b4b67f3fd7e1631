/*
 * Wraps what drawing needs of OpenGL: column-major matrices, shader programs, passes over the
 * whole picture and framebuffers. A Program only starts its compilation when made; the first
 * use(), place() or id() waits for the result, reports errors and keeps the number, or 0 after a
 * failure. Values go to the program that is bound, so use() comes before set() and texture().
 * Outside the browser, has_card() decides how make_steps() shrinks a picture and whether
 * hand_over() does anything.
 */
#include "platform/gl.h"

#include "platform/print.h"
#include "platform/scene.h"
#include "platform/window.h"

#include <algorithm>
#include <utility>

// Row and column sit at column * 4 + row, the layout that glUniformMatrix4fv takes untransposed. a
// * b applies b first.
gl::Matrix gl::operator*(const Matrix& a, const Matrix& b) {
    Matrix r{};
    for (int column = 0; column < 4; ++column)
        for (int k = 0; k < 4; ++k)
            for (int row = 0; row < 4; ++row) r[column * 4 + row] += a[k * 4 + row] * b[column * 4 + k];
    return r;
}

gl::Matrix gl::matrix(const Transform& t) {
    const auto& [x, y, z] = t.basis;
    // The zeros and the 1 make the origin shift points, with w = 1, but not directions, with w =
    // 0.
    return {x.x, x.y, x.z, 0, y.x, y.y, y.z, 0, z.x, z.y, z.z, 0, t.origin.x, t.origin.y, t.origin.z, 1};
}

// By elimination with the largest pivot; a flat matrix gives zeros.
gl::Matrix gl::inverse(const Matrix& m) {
    // The matrix stands on the left and the identity on the right; what turns the left half into
    // the identity turns the right one into the inverse.
    double rows[4][8] = {};
    for (int i = 0; i < 4; ++i) {
        for (int j = 0; j < 4; ++j) rows[i][j] = m[j * 4 + i];
        rows[i][4 + i] = 1;
    }
    for (int i = 0; i < 4; ++i) {
        int best = i;
        for (int r = i; r < 4; ++r)
            if (std::abs(rows[r][i]) > std::abs(rows[best][i])) best = r;
        // Puts the largest value on the diagonal: a 0 there could not be divided by, and a small
        // one would enlarge rounding errors.
        std::swap(rows[i], rows[best]);
        if (rows[i][i] == 0) return {};
        const double pivot = 1 / rows[i][i];
        for (double& value : rows[i]) value *= pivot;
        for (int r = 0; r < 4; ++r) {
            if (r == i) continue;
            const double by = rows[r][i];
            for (int c = 0; c < 8; ++c) rows[r][c] -= by * rows[i][c];
        }
    }
    Matrix back;
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 4; ++j) back[j * 4 + i] = float(rows[i][4 + j]);
    return back;
}

bool gl::has_card() {
    // Asked once and kept, so the first call needs a context that is already there. A driver that
    // tells no name counts as a card.
    static const bool answer = [] {
#ifdef __EMSCRIPTEN__
        constexpr GLenum RENDERER = 0x9246;      // browsers hide the true name behind an extension
#else
        constexpr GLenum RENDERER = GL_RENDERER;
#endif
        const char* const told = reinterpret_cast<const char*>(glGetString(RENDERER));
        const std::string name = told ? told : "";
        for (const char* processor : {"llvmpipe", "softpipe", "SwiftShader"})
            if (name.find(processor) != std::string::npos) return false;
        return true;
    }();
    return answer;
}

bool gl::software() { return !has_card() && !run::flag("--fine"); }

// ---- programs

namespace {
// #version has to be the first line, so the texts bring none. These are two lines, by which the
// line numbers in error logs are ahead of the text.
constexpr const char* HEAD = "#version 300 es\nprecision highp float; precision highp int; precision highp sampler2D; "
                             "precision highp sampler2DArray; precision highp sampler3D; precision highp sampler2DShadow;\n";

GLuint compiled(GLenum kind, std::string_view text) {
    const GLuint shader = glCreateShader(kind);
    const std::string whole = HEAD + std::string(text);
    const char* source = whole.c_str();
    glShaderSource(shader, 1, &source, nullptr);
    glCompileShader(shader);
    return shader;
}
}

// Drivers work on several programs at once, unless somebody asks how the first is getting on.
gl::Program::Program(std::string name, std::string_view vertex, std::string_view fragment) : _name(std::move(name)) {
    _parts[0] = compiled(GL_VERTEX_SHADER, vertex);
    _parts[1] = compiled(GL_FRAGMENT_SHADER, fragment);
    _id = glCreateProgram();
    for (GLuint part : _parts) glAttachShader(_id, part);
    glLinkProgram(_id);
}

// Parts are kept only until the first question, which waits for the driver; from then on _parts[0]
// is 0 and the number comes at once.
GLuint gl::Program::id() const {
    if (!_parts[0]) return _id;
    GLint good = 0;
    glGetProgramiv(_id, GL_LINK_STATUS, &good);
    if (!good) {
        char log[2000] = "";
        for (GLuint part : _parts) {
            glGetShaderiv(part, GL_COMPILE_STATUS, &good);
            if (!good) glGetShaderInfoLog(part, sizeof log, nullptr, log), warn("Shader %s: %s", _name.c_str(), log);
        }
        if (!*log) glGetProgramInfoLog(_id, sizeof log, nullptr, log), warn("Shader %s: %s", _name.c_str(), log);
        glDeleteProgram(_id);
        // 0 stays, so the failure is reported once, and place() then gives -1.
        _id = 0;
        if (run::headless()) scene::quit(1);     // nobody looks, so the status has to tell that something is missing
    }
    for (GLuint& part : _parts) {
        if (_id) glDetachShader(_id, part);      // or the driver keeps all that it made of the text
        glDeleteShader(std::exchange(part, 0));
    }
    return _id;
}

gl::Program& gl::Program::operator=(Program&& other) noexcept {
    std::swap(_id, other._id);
    std::swap(_parts, other._parts);
    std::swap(_name, other._name);
    std::swap(_places, other._places);
    return *this;
}

gl::Program::~Program() {
    // The context goes with the window, and with it the program.
    if (_id && window::open()) glDeleteProgram(_id);
}

namespace { GLuint used = 0; }
void gl::Program::use() const { glUseProgram(used = id()); }
bool gl::Program::in_use() const { return used == _id; }
GLuint gl::Program::current() { return used; }

GLint gl::Program::place(std::string_view uniform) const {
    const auto known = _places.find(uniform);
    if (known != _places.end()) return known->second;
    const std::string name(uniform);
    // -1, for a name the program does not have, is kept too; glUniform ignores it, so setting an
    // unused uniform does nothing.
    return _places[name] = id() ? glGetUniformLocation(_id, name.c_str()) : -1;
}

void gl::Program::set(std::string_view uniform, int value) const { glUniform1i(place(uniform), value); }
void gl::Program::set(std::string_view uniform, float value) const { glUniform1f(place(uniform), value); }
void gl::Program::set(std::string_view uniform, Vec2 v) const { glUniform2f(place(uniform), v.x, v.y); }
void gl::Program::set(std::string_view uniform, Vec3 v) const { glUniform3f(place(uniform), v.x, v.y, v.z); }
void gl::Program::set(std::string_view uniform, Vec4 v) const { glUniform4f(place(uniform), v.x, v.y, v.z, v.w); }
void gl::Program::set(std::string_view uniform, Color c) const { glUniform4f(place(uniform), c.r, c.g, c.b, c.a); }
void gl::Program::set(std::string_view uniform, const Matrix& m) const { glUniformMatrix4fv(place(uniform), 1, GL_FALSE, m.data()); }

// The unit is made active before the bind, as glBindTexture works on the active one; the uniform
// gets the unit's number, not the texture's.
void gl::Program::texture(std::string_view uniform, int unit, GLenum kind, GLuint id) const {
    glActiveTexture(GL_TEXTURE0 + unit);
    glBindTexture(kind, id);
    set(uniform, unit);
}

void gl::Program::texture(std::string_view uniform, int unit, const Texture& texture) const {
    this->texture(uniform, unit, kind_of(texture), id_of(texture));
}

// ---- passes over the whole picture

const char* const gl::SCREEN = R"(
out vec2 at;
void main() {
    at = vec2(gl_VertexID & 1, gl_VertexID >> 1) * 2.0;      // one triangle that is larger than the picture
    gl_Position = vec4(at * 2.0 - 1.0, 0.0, 1.0);
})";

// gl_VertexID 0, 1, 2 gives `at` (0, 0), (2, 0), (0, 2) and corners (-1, -1), (3, -1), (-1, 3), so
// `at` runs from 0 to 1 within the picture. No buffers are read, but a core profile wants a vertex
// array bound all the same.
void gl::draw_screen() {
    static GLuint nothing = 0;
    if (!nothing) glGenVertexArrays(1, &nothing);
    glBindVertexArray(nothing);
    glDrawArrays(GL_TRIANGLES, 0, 3);
}

// ---- framebuffers

void gl::Target::bind() const {
    glBindFramebuffer(GL_FRAMEBUFFER, frame);
    // The viewport does not belong to the framebuffer and would keep the size of the last one.
    glViewport(0, 0, width, height);
}

namespace {
GLuint texture_for_target(int width, int height, GLenum format, int levels, GLenum filter) {
    GLuint id = 0;
    glGenTextures(1, &id);
    glBindTexture(GL_TEXTURE_2D, id);
    glTexStorage2D(GL_TEXTURE_2D, levels, format, width, height);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, levels > 1 ? GL_LINEAR_MIPMAP_LINEAR : filter);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, filter);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    return id;
}
}

gl::Target gl::make_target(int width, int height, GLenum format, Depth depth, int levels) {
    Target t;
    // Storage 0 wide or high is an error in OpenGL, so the smallest target is one pixel.
    t.width = std::max(width, 1);
    t.height = std::max(height, 1);
    glGenFramebuffers(1, &t.frame);
    glBindFramebuffer(GL_FRAMEBUFFER, t.frame);
    t.color = texture_for_target(t.width, t.height, format, levels, GL_LINEAR);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, t.color, 0);
    // A shader can sample only the texture; the renderbuffer serves depth tests alone. Either
    // number goes into t.depth.
    if (depth == DEPTH_TO_READ) {
        t.depth = texture_for_target(t.width, t.height, GL_DEPTH_COMPONENT24, 1, GL_NEAREST);
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D, t.depth, 0);
    } else if (depth == DEPTH) {
        glGenRenderbuffers(1, &t.depth);
        glBindRenderbuffer(GL_RENDERBUFFER, t.depth);
        glRenderbufferStorage(GL_RENDERBUFFER, GL_DEPTH_COMPONENT24, t.width, t.height);
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_RENDERBUFFER, t.depth);
    }
    if (glCheckFramebufferStatus(GL_FRAMEBUFFER) != GL_FRAMEBUFFER_COMPLETE)
        warn("This graphics driver cannot draw into a picture of format 0x%x", format);
    return t;
}

bool gl::makes_steps() {
#ifdef __EMSCRIPTEN__
    return true;                                 // browsers bring a driver of their own
#else
    return has_card();
#endif
}

// The driver for processors begins a picture only when it is told that all of it is there. So it is told in between.
void gl::hand_over() {
    static int draws = 0;
    constexpr int ENOUGH = 40;                   // each time costs its threads a little
    // Where the driver makes steps itself, the call returns before it counts. Elsewhere each 40th
    // call flushes, which starts the work without waiting for its end.
    if (makes_steps() || ++draws < ENOUGH) return;
    glFlush();
    draws = 0;
}

void gl::make_steps(const Target& target, int levels) {
    glBindTexture(GL_TEXTURE_2D, target.color);
    if (makes_steps()) return glGenerateMipmap(GL_TEXTURE_2D);
    static GLuint frames[2] = {};                // questions and new names would halt the driver
    if (!frames[0]) glGenFramebuffers(2, frames);
    constexpr GLenum ENDS[] = {GL_READ_FRAMEBUFFER, GL_DRAW_FRAMEBUFFER};
    for (int level = 1; level < levels; ++level) {
        for (int k = 0; k < 2; ++k) {
            glBindFramebuffer(ENDS[k], frames[k]);
            // Level - 1 is read and level is written, so each step is halved from the one before.
            glFramebufferTexture2D(ENDS[k], GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, target.color, level - 1 + k);
        }
        // Rounds as the levels of a texture do: 5 wide, then 2, then 1, never 0.
        const auto size = [&](int whole, int step) { return std::max(whole >> step, 1); };
        glBlitFramebuffer(0, 0, size(target.width, level - 1), size(target.height, level - 1), 0, 0, size(target.width, level), size(target.height, level),
                          GL_COLOR_BUFFER_BIT, GL_LINEAR);
    }
    // The loop leaves its own framebuffers bound; without this, later drawing would go into the
    // smallest level.
    target.bind();
}

void gl::drop(Target& t) {
    if (t.frame && window::open()) {
        glDeleteFramebuffers(1, &t.frame);
        glDeleteTextures(1, &t.color);
        if (t.depth && glIsRenderbuffer(t.depth)) glDeleteRenderbuffers(1, &t.depth);
        else if (t.depth) glDeleteTextures(1, &t.depth);
    }
    // Also when the window is gone, so that a second drop finds nothing to delete.
    t = {};
}
