// Meshes on the graphics card: one buffer of points and one of triangles for each surface.
#include "platform/render.h"

#include "platform/window.h"

#include <algorithm>
#include <cstring>

namespace {
// Where each list of a Surface goes in shaders/frame/things.vert. 9 to 12 are the copy's place and tint.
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

void send_triangles(const Surface& s, render::Part& part) {
    std::vector<uint32_t> all = s.indices;
    if (all.empty())
        for (uint32_t k = 0; k < s.points.size() / 3 * 3; ++k) all.push_back(k);
    part.levels.push_back({0, int(all.size())});
    for (const auto& coarser : s.coarser) {
        part.levels.push_back({int(all.size()), int(coarser.size())});
        all.insert(all.end(), coarser.begin(), coarser.end());
    }

    GLuint buffer = 0;
    glGenBuffers(1, &buffer);
    part.buffers[1] = buffer;
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, buffer);
    if (s.points.size() <= 65535) {
        const std::vector<uint16_t> small(all.begin(), all.end());
        glBufferData(GL_ELEMENT_ARRAY_BUFFER, GLsizeiptr(small.size() * 2), small.data(), GL_STATIC_DRAW);
    } else {
        part.index_kind = GL_UNSIGNED_INT, part.index_size = 4;
        glBufferData(GL_ELEMENT_ARRAY_BUFFER, GLsizeiptr(all.size() * 4), all.data(), GL_STATIC_DRAW);
    }
}
}

struct MeshOnCard {
    std::vector<render::Part> parts;

    explicit MeshOnCard(const Mesh& mesh) {
        for (const Surface& surface : mesh.surfaces()) {
            render::Part& part = parts.emplace_back();
            glGenVertexArrays(1, &part.setup);
            glBindVertexArray(part.setup);
            send_points(surface, part);
            send_triangles(surface, part);
            for (GLuint copy = 9; copy <= 12; ++copy) {
                glEnableVertexAttribArray(copy);
                glVertexAttribDivisor(copy, 1);
            }
        }
        glBindVertexArray(0);
    }
    ~MeshOnCard() {
        if (!window::open()) return;
        for (render::Part& part : parts) {
            glDeleteVertexArrays(1, &part.setup);
            glDeleteBuffers(2, part.buffers);
        }
    }

    static const std::vector<render::Part>& of(const Mesh& mesh) {
        if (!mesh._on_card) mesh._on_card = std::make_shared<MeshOnCard>(mesh);
        return static_cast<MeshOnCard*>(mesh._on_card.get())->parts;
    }
};

const std::vector<render::Part>& render::on_card(const Mesh& mesh) { return MeshOnCard::of(mesh); }
