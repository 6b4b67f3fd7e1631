// Meshes on the graphics card: one buffer of points and one of triangles for each surface.
#include "platform/render.h"

#include "platform/of_scene.h"
#include "platform/web.h"
#include "platform/window.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <set>

namespace {
// Where each list of a Surface goes in shaders/frame/things.vert. 9 to 13 are the copy's place, tint and first bone.
enum Input { AT, NORMAL, UV, COLOR, CUSTOM, UV2, TANGENT, BONES, WEIGHTS };

// One input as glVertexAttribPointer wants it; `offset` counts bytes from the start of a point.
struct Field {
    Input input;
    int parts;
    GLenum kind;
    bool normalized;
    int offset;
    auto operator<=>(const Field&) const = default;
};
struct Layout {                                        // of a point
    std::vector<Field> fields;
    int size = 0;
    bool operator<(const Layout& other) const { return fields < other.fields; }             // which make its size
};

// 32767 is what the card reads back as 1 from a normalized short. Clamping first keeps the cast in
// range.
int16_t to_short(float v) { return int16_t(std::lround(std::clamp(v, -1.0f, 1.0f) * 32767)); }
uint8_t to_byte(float v) { return uint8_t(std::lround(std::clamp(v, 0.0f, 1.0f) * 255)); }

// A way of length 1 in four bytes, to a tenth of a degree.
std::array<uint32_t, 1> direction(float x, float y, float z, float side = 0) {
    const auto bits = [](float v, int most) { return uint32_t(std::lround(std::clamp(v, -1.0f, 1.0f) * float(most))); };
    // Ten bits each for x, y and z, two for the side. The mask keeps the low bits of a negative
    // number, which is how the card expects it: -1 becomes -511, stored as 513.
    return {(bits(x, 511) & 1023) | (bits(y, 511) & 1023) << 10 | (bits(z, 511) & 1023) << 20 | bits(side, 1) << 30};
}

// True for an empty list too, which Points::add then leaves out. One fraction, or one number
// outside 0 to 255, makes the whole list stay floats.
bool whole_bytes(const std::vector<Vec4>& list) {
    return std::all_of(list.begin(), list.end(), [](Vec4 v) {
        for (float part : {v.x, v.y, v.z, v.w})
            if (part < 0 || part > 255 || part != std::floor(part)) return false;
        return true;
    });
}

// The points of a surface one after another, each with all that belongs to it.
class Points {
public:
    explicit Points(size_t count) : _count(count) {}

    template <class List, class Pack> void add(Input input, int parts, GLenum kind, bool normalized, const List& list, Pack pack) {
        // A list that a surface lacks, or that doesn't have one entry for each point, is left out
        // of the layout. send_points sets the part's flags by the same comparison.
        if (list.size() != _count) return;
        const int offset = layout.size;
        layout.fields.push_back({input, parts, kind, normalized, offset});
        // sizeof doesn't run its operand, so list[0] is not touched even if the list is empty.
        layout.size += int(sizeof pack(list[0]));
        // The writer keeps a reference to the list, not a copy, so the surface must live until
        // bytes() has run.
        _writers.push_back([&list, pack, offset](char* point, size_t k) {
            const auto packed = pack(list[k]);
            std::memcpy(point + offset, packed.data(), sizeof packed);
        });
    }

    // Writes all inputs of point 0, then all of point 1 and so on, so a point's data lie side by
    // side in memory.
    std::string bytes() const {
        std::string all(_count * size_t(layout.size), '\0');
        for (size_t k = 0; k < _count; ++k)
            for (const auto& write : _writers) write(all.data() + k * size_t(layout.size), k);
        return all;
    }

    Layout layout;

private:
    size_t _count;
    std::vector<std::function<void(char*, size_t)>> _writers;
};
}

// Of thousands a picture shows some hundreds. So the driver is told how to read them when they are first drawn: that takes 4 KB each.
struct render::Buffers {
    GLuint points = 0, triangles = 0, setup = 0;
    // Points into the static set in send_points, which never removes a layout.
    const Layout* layout = nullptr;

    ~Buffers() {
        // GL calls need the window's context, so none are made once it is closed.
        if (!window::open()) return;
        glDeleteVertexArrays(1, &setup);
        for (const GLuint* buffer : {&points, &triangles}) glDeleteBuffers(1, buffer);
    }
    // Works on the vertex array that is bound: it records the triangle buffer and, for each input,
    // the point buffer bound at that moment.
    void describe() const {
        glBindBuffer(GL_ARRAY_BUFFER, points);
        glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, triangles);
        for (const Field& f : layout->fields) {
            glEnableVertexAttribArray(f.input);
            glVertexAttribPointer(f.input, f.parts, f.kind, f.normalized, layout->size, reinterpret_cast<void*>(size_t(f.offset)));
        }
    }
};

namespace {
// Packs one surface into a single point buffer. AT has to stay the first input, as form_of reads
// the points back from offset 0.
void send_points(const Surface& s, render::Part& part) {
    Points points(s.points.size());
    const auto floats = [](Vec4 v) { return std::array<float, 4>{v.x, v.y, v.z, v.w}; };
    const auto pairs = [](Vec2 v) { return std::array<float, 2>{v.x, v.y}; };
    points.add(AT, 3, GL_FLOAT, false, s.points, [](Vec3 v) { return std::array<float, 3>{v.x, v.y, v.z}; });
    points.add(NORMAL, 4, GL_INT_2_10_10_10_REV, true, s.normals, [](Vec3 v) { return direction(v.x, v.y, v.z); });
    points.add(UV, 2, GL_FLOAT, false, s.uv, pairs);
    points.add(COLOR, 4, GL_UNSIGNED_BYTE, true, s.colors, [](Color c) {
        return std::array<uint8_t, 4>{to_byte(c.r), to_byte(c.g), to_byte(c.b), to_byte(c.a)};
    });
    // Neither form is normalized, so a shader sees the same numbers; bytes just take a quarter of
    // the room.
    if (whole_bytes(s.custom))
        points.add(CUSTOM, 4, GL_UNSIGNED_BYTE, false, s.custom, [](Vec4 v) {
            return std::array<uint8_t, 4>{uint8_t(v.x), uint8_t(v.y), uint8_t(v.z), uint8_t(v.w)};
        });
    else points.add(CUSTOM, 4, GL_FLOAT, false, s.custom, floats);
    const Material* const look = s.material.get();                      // a car's second list tells dents which panel is which, and is never drawn
    // The second list goes to the card if there is no material to ask, if the material brings its
    // own shader, or if it reads UV2 for its picture or detail.
    const bool second = !look || look->shader || look->from == Material::UV2 || look->detail_from == Material::UV2;
    if (second) points.add(UV2, 2, GL_FLOAT, false, s.uv2, pairs);
    points.add(TANGENT, 4, GL_INT_2_10_10_10_REV, true, s.tangents, [](Vec4 v) { return direction(v.x, v.y, v.z, v.w); });
    // One byte a bone, so the numbers have to stay below 256.
    points.add(BONES, 4, GL_UNSIGNED_BYTE, false, s.bones, [](const std::array<uint16_t, 4>& b) {
        return std::array<uint8_t, 4>{uint8_t(b[0]), uint8_t(b[1]), uint8_t(b[2]), uint8_t(b[3])};
    });
    points.add(WEIGHTS, 4, GL_SHORT, true, s.weights, [](Vec4 w) {
        // Makes the weights add up to 1. The floor leaves a point without weights at zero instead
        // of dividing by zero.
        const float sum = std::max(w.x + w.y + w.z + w.w, 1e-6f);
        return std::array<int16_t, 4>{to_short(w.x / sum), to_short(w.y / sum), to_short(w.z / sum), to_short(w.w / sum)};
    });

    // Surfaces with equal layouts share one entry. A std::set never moves its elements, so the
    // pointers kept in Buffers stay valid as it grows.
    static std::set<Layout> layouts;
    part.buffers->layout = &*layouts.insert(points.layout).first;
    glGenBuffers(1, &part.buffers->points);
    glBindBuffer(GL_ARRAY_BUFFER, part.buffers->points);
    const std::string bytes = points.bytes();
    glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(bytes.size()), bytes.data(), GL_STATIC_DRAW);

    const size_t count = s.points.size();
    // Tells the drawing code which inputs were really sent; bones count only together with their
    // weights.
    part.uv = s.uv.size() == count, part.uv2 = second && s.uv2.size() == count, part.colors = s.colors.size() == count;
    part.custom = s.custom.size() == count, part.tangents = s.tangents.size() == count;
    part.bones = s.bones.size() == count && s.weights.size() == count;
}

using Triangles = std::vector<uint32_t>;

Triangles every_three(size_t points) {
    Triangles all;
    // Leaves out points that don't fill a triangle: 8 points give 6 corners.
    for (uint32_t k = 0; k < points / 3 * 3; ++k) all.push_back(k);
    return all;
}

Triangles those_with_windows(const Surface& s, const Triangles& from, bool windows) {
    // Without usable numbers nothing is a window, so all triangles go to the walls and none is
    // lost or drawn twice.
    if (s.custom.size() != s.points.size() || !whole_bytes(s.custom)) return windows ? Triangles() : from;
    Triangles those;
    // The first corner decides for its triangle. As the numbers are whole here, above 15.5 means
    // 16 or more.
    for (size_t k = 0; k + 2 < from.size(); k += 3)
        if ((s.custom[from[k]].x > 15.5f) == windows) those.insert(those.end(), from.begin() + long(k), from.begin() + long(k) + 3);
    return those;
}

// Both halves with all their levels, in one list.
void send_triangles(const Surface& s, render::Part& walls, render::Part& windows) {
    // Each level is a stretch of this one list. If level 0 has 300 corners, 60 of them windows,
    // and level 1 has 90 with 30, the walls get {0, 240} and {240, 60}, the windows {300, 60} and
    // {360, 30}.
    Triangles all;
    for (render::Part* part : {&walls, &windows}) {
        const auto add = [&](const Triangles& level) {
            const Triangles those = those_with_windows(s, level, part == &windows);
            part->levels.push_back({int(all.size()), int(those.size())});
            all.insert(all.end(), those.begin(), those.end());
        };
        add(s.indices.empty() ? every_three(s.points.size()) : s.indices);
        for (const Triangles& coarser : s.coarser) add(coarser);
    }

    // Both parts share one Buffers, so setting it through the walls sets it for the windows too.
    glGenBuffers(1, &walls.buffers->triangles);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, walls.buffers->triangles);
    // 65536 points are numbered up to 65535, the most that 16 bits hold.
    const bool small = s.points.size() <= 65536;
    if (small) {
        const std::vector<uint16_t> short_list(all.begin(), all.end());
        glBufferData(GL_ELEMENT_ARRAY_BUFFER, GLsizeiptr(short_list.size() * 2), short_list.data(), GL_STATIC_DRAW);
    } else glBufferData(GL_ELEMENT_ARRAY_BUFFER, GLsizeiptr(all.size() * 4), all.data(), GL_STATIC_DRAW);
    for (render::Part* part : {&walls, &windows}) part->index_kind = small ? GL_UNSIGNED_SHORT : GL_UNSIGNED_INT, part->index_size = small ? 2 : 4;
}
}

// The copies' place differs in each draw. Drivers for processors read such a setup in another way from its fifth draw on, with
// programs that they must make anew. So it gets there by drawing nothing, before it is first seen.
static void wear_in(const render::Part& part) {
    static const gl::Program nothing("of nothing", "void main() { gl_Position = vec4(0); }", "void main() {}");
    // Kept and put back, as this may run in the middle of drawing with another program.
    const GLuint before = gl::Program::current();
    glUseProgram(nothing.id());
    // Everything after the vertex stage is dropped, so these draws leave no pixel in the picture.
    glEnable(GL_RASTERIZER_DISCARD);
    for (size_t draw = 0; draw < 4; ++draw) {
        // A new offset each time, so the driver sees the place change from draw to draw. Input 9
        // is left pointing into the point buffer and has to be set before a real draw.
        glVertexAttribPointer(9, 4, GL_FLOAT, GL_FALSE, 0, reinterpret_cast<void*>(draw * sizeof(Vec4)));
        glDrawElementsInstanced(GL_TRIANGLES, 3, part.index_kind, nullptr, 1);
    }
    glDisable(GL_RASTERIZER_DISCARD);
    glUseProgram(before);
}

// Binds the surface's vertex array, making it on first use. Where the copies' own data lie is not
// set here, only that they are read.
void render::read_from(const Part& part) {
    Buffers& buffers = *part.buffers;
    if (buffers.setup) return glBindVertexArray(buffers.setup);
    glGenVertexArrays(1, &buffers.setup);
    glBindVertexArray(buffers.setup);
    buffers.describe();
    // 9 to 12, and 13 only for a part with bones. The divisor makes these move on once a copy, not
    // once a point.
    for (GLuint copy = 9; copy <= 12u + part.bones; ++copy) {
        glEnableVertexAttribArray(copy);
        glVertexAttribDivisor(copy, 1);
    }
    if (!gl::has_card() && !web::here()) wear_in(part);                 // browsers refuse to draw with half a setup
}

namespace {
// Sorts triangles by the 26 m square in which their middle lies and boxes in each group. A box
// holds its triangles whole, so it may stick out of its square and overlap others.
std::vector<Box> pieces(const Mesh& mesh) {
    constexpr float CELL = 26;                         // m
    std::map<std::pair<int, int>, std::pair<Vec3, Vec3>> found;
    for (const Surface& s : mesh.surfaces()) {
        const size_t corners = s.indices.empty() ? s.points.size() / 3 * 3 : s.indices.size();
        for (size_t k = 0; k < corners; k += 3) {
            Vec3 all[3], low = NOWHERE, high = -NOWHERE;
            for (int i = 0; i < 3; ++i) {
                const Vec3 p = all[i] = s.points[s.indices.empty() ? k + size_t(i) : s.indices[k + size_t(i)]];
                low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
                high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
            }
            const Vec3 middle = (all[0] + all[1] + all[2]) / 3;
            // try_emplace leaves a box that is already there as it is, and the lines below widen
            // it. For a new one they change nothing.
            const auto [piece, fresh] = found.try_emplace({int(std::floor(middle.x / CELL)), int(std::floor(middle.z / CELL))}, low, high);
            auto& [lowest, highest] = piece->second;
            lowest = {std::min(low.x, lowest.x), std::min(low.y, lowest.y), std::min(low.z, lowest.z)};
            highest = {std::max(high.x, highest.x), std::max(high.y, highest.y), std::max(high.z, highest.z)};
        }
    }
    std::vector<Box> boxes;
    for (const auto& [cell, box] : found) boxes.push_back({box.first, box.second - box.first});
    return boxes;
}
}

// All that belongs to a mesh once it has been sent. The mesh holds it in _on_card, so the
// reference back stays good; removing it there frees the card's memory as soon as nobody else
// shares the buffers.
struct MeshOnCard {
    std::vector<render::Part> parts;
    std::vector<Box> pieces;
    // Joined meshes from render::as_one, by the bits of the surfaces in them.
    std::map<uint64_t, std::shared_ptr<Mesh>> as_one;
    const Mesh& of_mesh;

    explicit MeshOnCard(const Mesh& mesh) : of_mesh(mesh) {
        all().insert(&mesh);
        // A triangle buffer is bound into whichever vertex array is current, so without this the
        // upload would alter the setup of another mesh.
        glBindVertexArray(0);
        for (int k = 0; k < int(mesh.surfaces().size()); ++k) {
            const Surface& surface = mesh.surfaces()[size_t(k)];
            render::Part part;
            part.surface = k;
            part.buffers = std::make_shared<render::Buffers>();
            send_points(surface, part);
            // Copied after send_points, so the windows have the same flags and share the buffers;
            // send_triangles then gives each half its own levels.
            render::Part windows = part;
            windows.windows = true;
            send_triangles(surface, part, windows);
            // A half with no triangles at the finest level isn't kept, so a surface gives two, one
            // or no parts.
            for (const render::Part& half : {part, windows})
                if (half.levels[0].count > 0) parts.push_back(half);
        }
        // Needs the points, so it has to happen here, before forget may drop them.
        pieces = ::pieces(mesh);
    }
    ~MeshOnCard() { all().erase(&of_mesh); }

    // Files stay for the next scene. What they take on the card doesn't: there it depends on whom one has met.
    static std::set<const Mesh*>& all() {
        static auto& meshes = *new std::set<const Mesh*>;       // never deleted, as other files' static meshes end later
        // Runs once, when the set is first asked for. Letting go of _on_card runs the destructor
        // above, which takes the mesh out of the set; that is what ends the loop.
        static const bool once = (scene::on_end([] { while (!meshes.empty()) (*meshes.begin())->_on_card = nullptr; }), true);
        return (void)once, meshes;
    }
    static void forget(Mesh& mesh, bool form) {
        // Makes sure the mesh is on the card first, as the lists emptied below can't be sent
        // again.
        of(mesh);
        for (Surface& s : mesh._surfaces) {
            empty(s.normals, s.tangents, s.custom, s.colors, s.uv, s.uv2);
            if (form) empty(s.points, s.indices, s.coarser);
        }
    }
    template <class... Lists> static void empty(Lists&... lists) { ((lists = Lists()), ...); }            // = {} would keep their memory
    static MeshOnCard& of(const Mesh& mesh) {
        // Sent at first use, and again if a scene's end has taken it off the card while the mesh
        // lived on.
        if (!mesh._on_card) mesh._on_card = std::make_shared<MeshOnCard>(mesh);
        return *static_cast<MeshOnCard*>(mesh._on_card.get());
    }
};

// A card would have to be waited for. Without one its memory is the game's own, and can be read.
static bool reads_back() { return !gl::has_card() && !web::here(); }

// Points and triangles may go only where form_of can read them back; elsewhere they stay for
// as_one.
void render::forget_looks(Mesh& mesh) { MeshOnCard::forget(mesh, reads_back()); }
const std::vector<render::Part>& render::on_card(const Mesh& mesh) { return MeshOnCard::of(mesh).parts; }
const std::vector<Box>& render::pieces_of(const Mesh& mesh) { return MeshOnCard::of(mesh).pieces; }

#ifndef __EMSCRIPTEN__
namespace {
template <class Take> void read(GLenum kind, GLuint buffer, const Take& take) {
    GLint size = 0;
    glBindBuffer(kind, buffer);
    glGetBufferParameteriv(kind, GL_BUFFER_SIZE, &size);
    // The bytes are valid only until the buffer is unmapped, so `take` has to copy what it needs.
    // If mapping fails it isn't called.
    if (const void* const bytes = glMapBufferRange(kind, 0, size, GL_MAP_READ_BIT)) take(static_cast<const char*>(bytes), size_t(size)), glUnmapBuffer(kind);
}
}
#endif

// Points and triangles alone, wherever they are.
static Surface form_of(const Mesh& mesh, int surface) {
    // Takes the mesh's own lists while it has them. If they were forgotten, it rebuilds them from
    // the buffers, walls first and windows after, so the triangles may come in another order than
    // they were sent.
    Surface form;
    const Surface& kept = mesh.surfaces()[size_t(surface)];
    form.points = kept.points, form.indices = kept.indices, form.coarser = kept.coarser;
#ifndef __EMSCRIPTEN__
    if (!form.points.empty()) return form;
    // Reading binds the triangle buffer too, which would change a vertex array left bound.
    glBindVertexArray(0);
    for (const render::Part& part : render::on_card(mesh)) {
        if (part.surface != surface) continue;
        // Walls and windows share the points, so these are read just once, while each part adds
        // its own triangles.
        if (form.points.empty())
            read(GL_ARRAY_BUFFER, part.buffers->points, [&](const char* bytes, size_t size) {
                const size_t step = size_t(part.buffers->layout->size);
                form.points.resize(size / step);
                // The place is the first thing in each point, so its bytes start right at the
                // step.
                for (size_t k = 0; k < form.points.size(); ++k) std::memcpy(static_cast<void*>(&form.points[k]), bytes + k * step, sizeof(Vec3));
            });
        // Level 0 goes to `indices`, level n to coarser[n - 1].
        form.coarser.resize(part.levels.size() - 1);
        read(GL_ELEMENT_ARRAY_BUFFER, part.buffers->triangles, [&](const char* bytes, size_t) {
            for (size_t level = 0; level < part.levels.size(); ++level) {
                Triangles& all = level ? form.coarser[level - 1] : form.indices;
                for (int k = part.levels[level].first; k < part.levels[level].first + part.levels[level].count; ++k) {
                    uint32_t corner = 0;
                    // Copies 2 or 4 bytes into a zeroed number; on a little-endian machine the
                    // short ones land in its low half.
                    std::memcpy(&corner, bytes + k * part.index_size, size_t(part.index_size));
                    all.push_back(corner);
                }
            }
        });
    }
#endif
    return form;
}

// Joins the surfaces whose bits are set in `which`: 5 takes surfaces 0 and 2. The result is kept
// with the mesh's card data, so the reference lasts until that is dropped, at the latest when the
// scene ends.
const Mesh& render::as_one(const Mesh& mesh, uint64_t which) {
    std::shared_ptr<Mesh>& known = MeshOnCard::of(mesh).as_one[which];
    if (known) return *known;
    Surface all;
    for (size_t k = 0; k < mesh.surfaces().size(); ++k)
        if (which >> k & 1) join(all, form_of(mesh, int(k)));
    // Only the form counts here, so what else the join may have filled isn't sent.
    all.normals.clear(), all.uv.clear(), all.colors.clear();
    known = std::make_shared<Mesh>(std::vector{std::move(all)});
    // Sends the joined mesh at once and frees its lists, so from here on it can be drawn from the
    // card alone.
    MeshOnCard::forget(*known, true);
    return *known;
}
