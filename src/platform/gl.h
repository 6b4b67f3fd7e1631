#pragma once
#include "platform/image.h"

#include <GLES3/gl3.h>
#include <array>
#include <map>
#include <string>
#include <string_view>
#include <vector>

// What everything that draws shares: programs, buffers and framebuffers of the one drawing context.
// It exists from frame::open_window() on, never in blind runs (window::open()). OpenGL ES 3.0 and no more.
namespace gl {
using Matrix = std::array<float, 16>;            // column after column, as OpenGL wants it
Matrix operator*(const Matrix& a, const Matrix& b);
Matrix matrix(const Transform& t);
Matrix inverse(const Matrix& m);

bool has_card();
bool software();                                 // programs are plainer without a card, unless --fine asks for all a card would draw

// A pair of shaders. Their texts come without #version and precision; a mistake in them costs one warning, and draws
// with the program do nothing.
class Program {
public:
    Program() = default;
    Program(std::string name, std::string_view vertex, std::string_view fragment);
    Program(Program&& other) noexcept { *this = std::move(other); }
    Program& operator=(Program&& other) noexcept;
    ~Program();

    explicit operator bool() const { return id(); }
    GLuint id() const;                           // 0 when the texts are no good; waits until the driver is through with them
    void use() const;                            // before the calls below
    bool in_use() const;
    static GLuint current();                     // the one in use
    GLint place(std::string_view uniform) const; // -1 when the program has none of that name

    void set(std::string_view uniform, int value) const;
    void set(std::string_view uniform, float value) const;
    void set(std::string_view uniform, Vec2 value) const;
    void set(std::string_view uniform, Vec3 value) const;
    void set(std::string_view uniform, Vec4 value) const;
    void set(std::string_view uniform, Color value) const;
    void set(std::string_view uniform, const Matrix& value) const;
    void texture(std::string_view uniform, int unit, GLenum kind, GLuint id) const;
    void texture(std::string_view uniform, int unit, const Texture& texture) const;

private:
    mutable GLuint _id = 0, _parts[2] = {};      // the parts last until somebody needs the program
    std::string _name;
    mutable std::map<std::string, GLint, std::less<>> _places;
};

// For passes over the whole picture: the vertex text gives `in vec2 at`, (0, 0) at the lower left to (1, 1).
extern const char* const SCREEN;
void draw_screen();

// A framebuffer with its picture.
struct Target {
    GLuint frame = 0, color = 0, depth = 0;      // depth 0: none
    int width = 0, height = 0;
    void bind() const;                           // and sets the viewport
};
enum Depth { NO_DEPTH, DEPTH, DEPTH_TO_READ };   // to read: `depth` is a texture
Target make_target(int width, int height, GLenum format, Depth depth = NO_DEPTH, int levels = 1);
bool makes_steps();                              // the driver is good at making smaller steps of pictures
void hand_over();                                // after a draw: the driver need not wait for the rest
void make_steps(const Target& target, int levels);       // the smaller ones
void drop(Target& target);                       // harmless on an empty one

const Target& picture();                         // the frame as it will be shown, in display colours; controls paint over it

GLuint id_of(const Texture& texture);            // 0 in blind runs
bool tiles(const Texture& texture);              // goes on beyond its edges and has smaller steps, as pictures on things do
bool saves_memory();                             // layers are kept at half their size from now on
bool fits_memory(const Texture& texture);        // it is as large as the player's setting wants it
void fit_memory(const Texture& texture);         // reads it anew, and binds what it likes
bool is_halved(const Texture& texture);          // it goes without its finest step
GLenum kind_of(const Texture& texture);          // GL_TEXTURE_2D, GL_TEXTURE_2D_ARRAY or GL_TEXTURE_3D
uint8_t form_of(const Texture& texture);         // the same number for all that can be read in the same way; never 0
const Texture& white(GLenum kind = GL_TEXTURE_2D);                           // for a map that is missing
}
