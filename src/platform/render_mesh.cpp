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

struct Field { Input input; int parts; GLenum kind; bool normalized; int offset; };

int16_t to_short(float v) { return int16_t(std::lround(std::clamp(v, -1.0f, 1.0f) * 32767)); }
uint8_t to_byte(float v) { return uint8_t(std::lround(std::clamp(v, 0.0f, 1.0f) * 255)); }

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

    template <class T, class List, class Pack>
    void add(Input input, int parts, GLenum kind, bool normalized, const List& list, Pack pack) {
        if (list.size() != _count) return;
        const int offset = _size;
        _fields.push_back({input, parts, kind, normalized, offset});
        _size += int(sizeof(T)) * parts;
        _writers.push_back([&list, pack, offset](char* point, size_t k) {
            const std::array<T, 4> packed = pack(list[k]);
            std::memcpy(point + offset, packed.data(), sizeof packed);       // what is too much is written over by the next field
        });
    }

    std::string bytes() const {
        std::string all(_count * _size + 16, '\0');
        for (size_t k = 0; k < _count; ++k)
            for (const auto& write : _writers) write(all.data() + k * _size, k);
        all.resize(_count * _size);
        return all;
    }
    void describe() const {
        for (const Field& f : _fields) {
            glEnableVertexAttribArray(f.input);
            glVertexAttribPointer(f.input, f.parts, f.kind, f.normalized, _size, reinterpret_cast<void*>(size_t(f.offset)));
        }
    }

private:
    size_t _count;
    int _size = 0;
    std::vector<Field> _fields;
    std::vector<std::function<void(char*, size_t)>> _writers;
};

void send_points(const Surface& s, render::Part& part) {
    Points points(s.points.size());
    const auto directions = [](auto v) { return std::array<int16_t, 4>{to_short(v.x), to_short(v.y), to_short(v.z), 0}; };
    points.add<float>(AT, 3, GL_FLOAT, false, s.points, [](Vec3 v) { return std::array<float, 4>{v.x, v.y, v.z, 0}; });
    points.add<int16_t>(NORMAL, 4, GL_SHORT, true, s.normals, directions);
    points.add<float>(UV, 2, GL_FLOAT, false, s.uv, [](Vec2 v) { return std::array<float, 4>{v.x, v.y, 0, 0}; });
    points.add<uint8_t>(COLOR, 4, GL_UNSIGNED_BYTE, true, s.colors, [](Color c) {
        return std::array<uint8_t, 4>{to_byte(c.r), to_byte(c.g), to_byte(c.b), to_byte(c.a)};
    });
    if (whole_bytes(s.custom))
        points.add<uint8_t>(CUSTOM, 4, GL_UNSIGNED_BYTE, false, s.custom, [](Vec4 v) {
            return std::array<uint8_t, 4>{uint8_t(v.x), uint8_t(v.y), uint8_t(v.z), uint8_t(v.w)};
        });
    else points.add<float>(CUSTOM, 4, GL_FLOAT, false, s.custom, [](Vec4 v) { return std::array<float, 4>{v.x, v.y, v.z, v.w}; });
    points.add<float>(UV2, 2, GL_FLOAT, false, s.uv2, [](Vec2 v) { return std::array<float, 4>{v.x, v.y, 0, 0}; });
    points.add<int16_t>(TANGENT, 4, GL_SHORT, true, s.tangents, [](Vec4 v) {
        return std::array<int16_t, 4>{to_short(v.x), to_short(v.y), to_short(v.z), to_short(v.w)};
    });
    points.add<uint8_t>(BONES, 4, GL_UNSIGNED_BYTE, false, s.bones, [](const std::array<uint16_t, 4>& b) {
        return std::array<uint8_t, 4>{uint8_t(b[0]), uint8_t(b[1]), uint8_t(b[2]), uint8_t(b[3])};
    });
    points.add<int16_t>(WEIGHTS, 4, GL_SHORT, true, s.weights, [](Vec4 w) {
        const float sum = std::max(w.x + w.y + w.z + w.w, 1e-6f);
        return std::array<int16_t, 4>{to_short(w.x / sum), to_short(w.y / sum), to_short(w.z / sum), to_short(w.w / sum)};
    });

    GLuint buffer = 0;
    glGenBuffers(1, &buffer);
    part.buffers[0] = buffer;
    glBindBuffer(GL_ARRAY_BUFFER, buffer);
    const std::string bytes = points.bytes();
    glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(bytes.size()), bytes.data(), GL_STATIC_DRAW);
    points.describe();

    const size_t count = s.points.size();
    part.uv = s.uv.size() == count, part.uv2 = s.uv2.size() == count, part.colors = s.colors.size() == count;
    part.custom = s.custom.size() == count, part.tangents = s.tangents.size() == count;
    part.bones = s.bones.size() == count && s.weights.size() == count;
}

using Triangles = std::vector<uint32_t>;

Triangles every_three(size_t points) {
    Triangles all;
    for (uint32_t k = 0; k < points / 3 * 3; ++k) all.push_back(k);
    return all;
}

Triangles those_with_windows(const Surface& s, const Triangles& from, bool windows) {
    if (s.custom.size() != s.points.size() || !whole_bytes(s.custom)) return windows ? Triangles() : from;
    Triangles those;
    for (size_t k = 0; k + 2 < from.size(); k += 3)
        if ((s.custom[from[k]].x > 15.5f) == windows) those.insert(those.end(), from.begin() + long(k), from.begin() + long(k) + 3);
    return those;
}

// Both halves with all their levels, in one list.
void send_triangles(const Surface& s, render::Part& walls, render::Part& windows) {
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

    glGenBuffers(1, &walls.buffers[1]);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, walls.buffers[1]);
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
namespace {
void wear_in(const render::Part& part) {
    static const gl::Program nothing("of nothing", "void main() { gl_Position = vec4(0); }", "void main() {}");
    nothing.use();
    glEnable(GL_RASTERIZER_DISCARD);
    for (size_t draw = 0; draw < 4; ++draw) {
        glVertexAttribPointer(9, 4, GL_FLOAT, GL_FALSE, 0, reinterpret_cast<void*>(draw * sizeof(Vec4)));
        glDrawElementsInstanced(GL_TRIANGLES, 3, part.index_kind, nullptr, 1);
    }
    glDisable(GL_RASTERIZER_DISCARD);
}
}

namespace {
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

struct MeshOnCard {
    std::vector<render::Part> parts, made;             // made: those that own the buffers
    std::vector<Box> pieces;
    std::map<uint64_t, std::shared_ptr<Mesh>> as_one;
    const Mesh& of_mesh;

    explicit MeshOnCard(const Mesh& mesh) : of_mesh(mesh) {
        all().insert(&mesh);
        for (int k = 0; k < int(mesh.surfaces().size()); ++k) {
            const Surface& surface = mesh.surfaces()[size_t(k)];
            render::Part part;
            part.surface = k;
            glGenVertexArrays(1, &part.setup);
            glBindVertexArray(part.setup);
            send_points(surface, part);
            render::Part windows = part;
            windows.windows = true;
            send_triangles(surface, part, windows);
            for (GLuint copy = 9; copy <= 12u + part.bones; ++copy) {
                glEnableVertexAttribArray(copy);
                glVertexAttribDivisor(copy, 1);
            }
            if (!gl::has_card() && !web::here()) wear_in(part);         // browsers refuse to draw with half a setup
            made.push_back(part);
            for (const render::Part& half : {part, windows})
                if (half.levels[0].count > 0) parts.push_back(half);
        }
        glBindVertexArray(0);
        pieces = ::pieces(mesh);
    }
    ~MeshOnCard() {
        all().erase(&of_mesh);
        if (!window::open()) return;
        for (render::Part& part : made) {
            glDeleteVertexArrays(1, &part.setup);
            glDeleteBuffers(2, part.buffers);
        }
    }

    // Files stay for the next scene. What they take on the card doesn't: there it depends on whom one has met.
    static std::set<const Mesh*>& all() {
        static auto& meshes = *new std::set<const Mesh*>;       // never deleted, as other files' static meshes end later
        static const bool once = (scene::on_end([] { while (!meshes.empty()) (*meshes.begin())->_on_card = nullptr; }), true);
        return (void)once, meshes;
    }
    static void forget_looks(Mesh& mesh) {
        of(mesh);
        for (Surface& s : mesh._surfaces) empty(s.normals, s.tangents, s.custom, s.colors, s.uv, s.uv2);
    }
    static void forget_all(Mesh& mesh) {
        forget_looks(mesh);
        for (Surface& s : mesh._surfaces) empty(s.points, s.indices, s.coarser);
    }
    template <class... Lists> static void empty(Lists&... lists) { ((lists = Lists()), ...); }            // = {} would keep their memory
    static MeshOnCard& of(const Mesh& mesh) {
        if (!mesh._on_card) mesh._on_card = std::make_shared<MeshOnCard>(mesh);
        return *static_cast<MeshOnCard*>(mesh._on_card.get());
    }
};

void render::forget_looks(Mesh& mesh) { MeshOnCard::forget_looks(mesh); }
const std::vector<render::Part>& render::on_card(const Mesh& mesh) { return MeshOnCard::of(mesh).parts; }
const std::vector<Box>& render::pieces_of(const Mesh& mesh) { return MeshOnCard::of(mesh).pieces; }

const Mesh& render::as_one(const Mesh& mesh, uint64_t which) {
    std::shared_ptr<Mesh>& known = MeshOnCard::of(mesh).as_one[which];
    if (known) return *known;
    Surface all;
    for (size_t k = 0; k < mesh.surfaces().size(); ++k)
        if (which >> k & 1) join(all, mesh.surfaces()[k]);
    all.normals.clear(), all.uv.clear(), all.colors.clear();
    known = std::make_shared<Mesh>(std::vector{std::move(all)});
    MeshOnCard::forget_all(*known);
    return *known;
}
