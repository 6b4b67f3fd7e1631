/*
 * Turns a model into the bytes of a binary glTF file and offers the helpers that build and
 * question such a model. Model::bytes makes a Writer for one call, which walks materials, meshes,
 * nodes, skins and clips. On the way, raw numbers are appended to one data block, while the JSON
 * refers to them by position: a view is a stretch of data, an accessor says how to read it. The
 * lists keep the model's order, so the model's own numbers stay valid in the file. The lengths in
 * the header come last, when both parts are finished.
 */
#include "studio/gltf.h"

#include "platform/json.h"
#include "studio/studio.h"

#include <algorithm>
#include <cstring>
#include <map>

namespace gltf {

namespace {

constexpr int BYTE = 5121, SHORT = 5123, LONG = 5125, FLOAT = 5126;    // glTF's numbers for component types
constexpr int FOR_POINTS = 34962, FOR_INDICES = 34963;                 // and for what a stretch of data is used

Json list(Vec3 v) { return {v.x, v.y, v.z}; }
Json list(Quat q) { return {q.x, q.y, q.z, q.w}; }

// Clamping comes first because a float outside the range of a byte must not be converted. The
// added half rounds: 0.5 becomes 128, and 1 still gives 255.
uint8_t eight_bits(float share) { return uint8_t(std::clamp(share, 0.0f, 1.0f) * 255 + 0.5f); }

// Collects the numbers of a model and the JSON that describes them.
class Writer {
public:
    // Keeps only a reference, so the model must outlive the writer.
    explicit Writer(const Model& model) : _model(model) {}
    std::string bytes();

private:
    const Model& _model;
    Json _json;
    std::string _data;
    // Number of the texture already written for a picture, so that materials can share it.
    std::map<std::string, int> _pictures;

    // Rounds the size up to a multiple of four, 5 to 8 while 8 stays, since glTF wants floats and
    // long integers to start at such offsets.
    void _align() { _data.resize((_data.size() + 3) / 4 * 4, '\0'); }
    int _view(const void* from, size_t bytes, int used_for);
    int _accessor(int view, int type, size_t count, const char* shape);
    template <class T> int _put(const std::vector<T>& values, int type, const char* shape, int used_for = FOR_POINTS);
    int _indices(const std::vector<uint32_t>& indices);
    void _limits(int accessor, const std::vector<float>& values, int width);

    Json _texture(const Picture& picture);
    Json _material(const Material& material);
    Json _surface(const Surface& surface);
    Json _mesh(const Mesh& mesh);
    Json _node(int number);
    Json _skin(const Skin& skin);
    Json _clip(const Clip& clip);
};

int Writer::_view(const void* from, size_t bytes, int used_for) {
    // Must come before the size is read as the offset below, or the view would begin in the
    // padding.
    _align();
    Json view = {{"buffer", 0}, {"byteOffset", _data.size()}, {"byteLength", bytes}};
    // Zero means no target, as for pictures, matrices and animation keys.
    if (used_for) view["target"] = used_for;
    _data.append(static_cast<const char*>(from), bytes);
    _json["bufferViews"].push_back(std::move(view));
    return int(_json["bufferViews"].size()) - 1;
}

int Writer::_accessor(int view, int type, size_t count, const char* shape) {
    _json["accessors"].push_back({{"bufferView", view}, {"componentType", type}, {"count", count}, {"type", shape}});
    return int(_json["accessors"].size()) - 1;
}

// Copies the values as they lie in memory, so T must be packed without gaps and agree with type
// and shape; nothing here checks that.
template <class T> int Writer::_put(const std::vector<T>& values, int type, const char* shape, int used_for) {
    return _accessor(_view(values.data(), values.size() * sizeof(T), used_for), type, values.size(), shape);
}

int Writer::_indices(const std::vector<uint32_t>& indices) {
    // The list must not be empty, as there would be no highest element to read. _surface sees to
    // that for both kinds of list it passes.
    const uint32_t highest = *std::max_element(indices.begin(), indices.end());
    // glTF reserves the highest value of an index type, so 65534 still fits into 16 bits and 65535
    // needs the long form.
    if (highest >= 65535) return _put(indices, LONG, "SCALAR", FOR_INDICES);
    return _put(std::vector<uint16_t>(indices.begin(), indices.end()), SHORT, "SCALAR", FOR_INDICES);
}

// Readers want to know the box around all points and the time of the first and last key.
void Writer::_limits(int accessor, const std::vector<float>& values, int width) {
    // The values lie flat, width of them to an entry, and i % width picks the column. With width
    // 3, the values 1 5 2 4 0 9 give low 1 0 2 and high 4 5 9. At least one whole entry is needed.
    std::vector<float> low(values.begin(), values.begin() + width), high = low;
    for (size_t i = 0; i < values.size(); ++i) {
        low[i % width] = std::min(low[i % width], values[i]);
        high[i % width] = std::max(high[i % width], values[i]);
    }
    _json["accessors"][accessor]["min"] = low;
    _json["accessors"][accessor]["max"] = high;
}

Json Writer::_texture(const Picture& picture) {
    // Embedded pictures are known by their content, others by their path; the first word keeps the
    // two kinds of key apart.
    const std::string key = picture.bytes.empty() ? "path " + picture.path : "bytes " + picture.bytes;
    const auto known = _pictures.find(key);
    if (known != _pictures.end()) return {{"index", known->second}};

    Json image;
    if (picture.bytes.empty()) {
        image["uri"] = picture.path;
    } else {
        image["bufferView"] = _view(picture.bytes.data(), picture.bytes.size(), 0);
        image["mimeType"] = picture.bytes.starts_with("\x89PNG") ? "image/png" : "image/jpeg";
        if (!picture.path.empty()) image["name"] = picture.path;
    }
    _json["images"].push_back(std::move(image));
    // Each image gets exactly one texture, so both lists grow in step.
    _json["textures"].push_back({{"source", _json["images"].size() - 1}});
    const int number = int(_json["textures"].size()) - 1;
    _pictures[key] = number;
    return {{"index", number}};
}

Json Writer::_material(const Material& m) {
    const auto worn = [](const Picture& picture) { return !picture.path.empty() || !picture.bytes.empty(); };
    Json look = {{"baseColorFactor", {m.color.r, m.color.g, m.color.b, m.color.a}},
                 {"roughnessFactor", m.rough}, {"metallicFactor", m.metal}};
    // second_uv moves only the colour picture and the normals to the second set of coordinates;
    // the other two maps call _texture directly and stay on the first.
    const auto texture = [&](const Picture& picture) {
        Json json = _texture(picture);
        if (m.second_uv) json["texCoord"] = 1;
        return json;
    };
    if (worn(m.picture)) look["baseColorTexture"] = texture(m.picture);
    if (worn(m.surface_map)) look["metallicRoughnessTexture"] = _texture(m.surface_map);

    Json json = {{"name", m.name}, {"pbrMetallicRoughness", std::move(look)}};
    if (worn(m.normals)) json["normalTexture"] = texture(m.normals);
    if (worn(m.glow_map)) json["emissiveTexture"] = _texture(m.glow_map);
    // glTF takes a missing factor for black and multiplies the glow map by it, so a map shows
    // nothing unless a glow colour is set too.
    if (m.glow.r + m.glow.g + m.glow.b > 0) json["emissiveFactor"] = {m.glow.r, m.glow.g, m.glow.b};
    if (m.way == Material::CUT) json["alphaMode"] = "MASK", json["alphaCutoff"] = m.cut_at;
    if (m.way == Material::BLEND) json["alphaMode"] = "BLEND";
    if (m.both_sides) json["doubleSided"] = true;
    if (!m.shader.empty()) json["extras"]["shader"] = m.shader;

    // Adds the extension to this material and names it once for the whole file, however many
    // materials use it.
    const auto extend = [&](const char* name, Json values) {
        json["extensions"][name] = std::move(values);
        Json& used = _json["extensionsUsed"];
        if (std::find(used.begin(), used.end(), name) == used.end()) used.push_back(name);
    };
    if (m.unlit) extend("KHR_materials_unlit", Json::object());
    if (m.glow_energy != 1) extend("KHR_materials_emissive_strength", {{"emissiveStrength", m.glow_energy}});
    if (m.coat > 0) extend("KHR_materials_clearcoat", {{"clearcoatFactor", m.coat}, {"clearcoatRoughnessFactor", m.coat_rough}});
    return json;
}

Json Writer::_surface(const Surface& s) {
    const size_t count = s.points.size();
    must(count > 0 && !s.indices.empty(), "A surface of \"%s\" is empty", s.material.c_str());
    must(*std::max_element(s.indices.begin(), s.indices.end()) < count, "A triangle of \"%s\" has no such point", s.material.c_str());
    // An empty list means that the surface lacks this attribute; any other length has to match the
    // points one to one.
    const auto fits = [&](size_t length, const char* what) {
        must(length == 0 || length == count, "\"%s\" has %zu points and %zu %s", s.material.c_str(), count, length, what);
        return length > 0;
    };

    Json has;
    has["POSITION"] = _put(s.points, FLOAT, "VEC3");
    // Reads the points as a flat run of floats, which relies on Vec3 being just x, y and z.
    _limits(has["POSITION"], {&s.points[0].x, &s.points[0].x + 3 * count}, 3);
    if (fits(s.normals.size(), "normals")) {
        std::vector<Vec3> normals = s.normals;
        // A normal of length zero has no direction to scale to 1, so it becomes UP.
        for (Vec3& n : normals) n = length(n) > 0 ? unit(n) : UP;
        has["NORMAL"] = _put(normals, FLOAT, "VEC3");
    }
    if (fits(s.tangents.size(), "tangents")) has["TANGENT"] = _put(s.tangents, FLOAT, "VEC4");
    if (fits(s.uv.size(), "texture coordinates")) has["TEXCOORD_0"] = _put(s.uv, FLOAT, "VEC2");
    if (fits(s.uv2.size(), "second texture coordinates")) {
        if (s.uv.empty()) has["TEXCOORD_0"] = _put(std::vector<Vec2>(count), FLOAT, "VEC2");    // glTF counts without gaps
        has["TEXCOORD_1"] = _put(s.uv2, FLOAT, "VEC2");
    }
    if (fits(s.colors.size(), "colours")) {
        std::vector<std::array<uint8_t, 4>> colors;
        for (const Color& c : s.colors) colors.push_back({eight_bits(c.r), eight_bits(c.g), eight_bits(c.b), eight_bits(c.a)});
        has["COLOR_0"] = _put(colors, BYTE, "VEC4");
        // Makes readers take 255 as 1.0; without it the colours would count as whole numbers.
        _json["accessors"][has["COLOR_0"].get<int>()]["normalized"] = true;
    }
    // The underscore is glTF's mark for an attribute of one's own. These bytes are not normalized,
    // so they arrive as whole numbers.
    if (fits(s.looks.size(), "looks")) has["_LOOK"] = _put(s.looks, BYTE, "VEC4");
    if (fits(s.bones.size(), "bones") && fits(s.weights.size(), "weights")) {
        std::vector<Vec4> weights = s.weights;
        std::vector<std::array<uint16_t, 4>> bones = s.bones;
        for (size_t i = 0; i < count; ++i) {
            Vec4& w = weights[i];
            const float sum = w.x + w.y + w.z + w.w;
            // Weights must add up to 1: 2, 1, 1, 0 become 0.5, 0.25, 0.25, 0. A point without any
            // weight follows its first bone entirely. This has to precede the clearing of bones
            // below, which would otherwise wipe that first bone as well.
            w = sum > 0 ? w / sum : Vec4{1, 0, 0, 0};
            for (int k = 0; k < 4; ++k)
                if ((&w.x)[k] == 0) bones[i][k] = 0;     // readers complain about bones that have no say
        }
        has["JOINTS_0"] = _put(bones, SHORT, "VEC4");
        has["WEIGHTS_0"] = _put(weights, FLOAT, "VEC4");
    }

    Json json = {{"attributes", std::move(has)}, {"indices", _indices(s.indices)}};
    for (size_t m = 0; m < _model.materials.size(); ++m)
        if (_model.materials[m].name == s.material) json["material"] = m;
    must(json.contains("material"), "The model has no material \"%s\"", s.material.c_str());
    // Coarser levels are further index lists over the same points. They go into extras as accessor
    // numbers, which readers that don't know them can ignore.
    for (const auto& level : s.coarser)
        if (!level.empty()) json["extras"]["coarser"].push_back(_indices(level));
    return json;
}

Json Writer::_mesh(const Mesh& mesh) {
    // The explicit array keeps a mesh without surfaces from lacking its primitives entry.
    Json json = {{"name", mesh.name}, {"primitives", Json::array()}};
    for (const Surface& surface : mesh.surfaces) json["primitives"].push_back(_surface(surface));
    if (mesh.shadow >= 0) json["extras"]["shadow"] = mesh.shadow;
    return json;
}

Json Writer::_node(int number) {
    const Node& node = _model.nodes[number];
    Json json = {{"name", node.name}};
    if (node.mesh >= 0) json["mesh"] = node.mesh;
    if (node.skin >= 0) json["skin"] = node.skin;
    // glTF reads a missing translation as zero and a missing scale as 1, so these are written only
    // where they differ.
    if (node.position != Vec3{}) json["translation"] = list(node.position);
    if (node.rotation != Quat{}) json["rotation"] = list(unit(node.rotation));
    if (node.scale != Vec3{1, 1, 1}) json["scale"] = list(node.scale);
    // The model stores parents but glTF wants children, so each node searches the whole list. A
    // node without children gets no entry, as glTF allows no empty list there.
    for (size_t i = 0; i < _model.nodes.size(); ++i)
        if (_model.nodes[i].parent == number) json["children"].push_back(i);
    return json;
}

Json Writer::_skin(const Skin& skin) {
    std::vector<std::array<float, 16>> matrices;
    for (size_t i = 0; i < skin.joints.size(); ++i) {
        // Without given matrices, the joint's place in the model as it stands counts as the pose
        // the skin was bound in. If any are given, there must be one for each joint, in the same
        // order.
        const Transform t = skin.to_joint.empty() ? inverse(_model.place(skin.joints[i])) : skin.to_joint[i];
        const auto& [x, y, z] = t.basis;
        // glTF stores matrices column by column: three axes, each closed by 0, then the origin,
        // closed by 1.
        matrices.push_back({x.x, x.y, x.z, 0, y.x, y.y, y.z, 0, z.x, z.y, z.z, 0, t.origin.x, t.origin.y, t.origin.z, 1});
    }
    return {{"joints", skin.joints}, {"inverseBindMatrices", _put(matrices, FLOAT, "MAT4", 0)}};
}

Json Writer::_clip(const Clip& clip) {
    Json json = {{"name", clip.name}, {"channels", Json::array()}, {"samplers", Json::array()}};
    std::map<std::vector<float>, int> known_times;       // tracks of one clip mostly share their keys
    for (const Track& track : clip.tracks) {
        const int node = _model.node(track.bone);
        must(node >= 0, "Clip \"%s\" moves \"%s\", which the model lacks", clip.name.c_str(), track.bone.c_str());
        must(!track.times.empty() && track.times.size() == track.values.size(), "Clip \"%s\" has a broken track for \"%s\"",
             clip.name.c_str(), track.bone.c_str());

        // Only a list of times not yet seen in this clip is fresh and gets written; the 0 is
        // replaced at once by its accessor number. Two tracks with keys at 0, 0.5 and 1 thus share
        // one accessor.
        auto [times, fresh] = known_times.try_emplace(track.times, 0);
        if (fresh) {
            times->second = _put(track.times, FLOAT, "SCALAR", 0);
            _limits(times->second, track.times, 1);
        }
        int values;
        if (track.kind == Track::ROTATION) {
            std::vector<Quat> turns;
            for (const Vec4& v : track.values) turns.push_back(unit(Quat{v.x, v.y, v.z, v.w}));
            values = _put(turns, FLOAT, "VEC4", 0);
        } else {
            std::vector<Vec3> threes;
            for (const Vec4& v : track.values) threes.push_back({v.x, v.y, v.z});
            values = _put(threes, FLOAT, "VEC3", 0);
        }
        const char* const path = track.kind == Track::POSITION ? "translation" : track.kind == Track::ROTATION ? "rotation" : "scale";
        // Takes the number of samplers before the next line adds one, so each channel points at
        // its own sampler. Swapping the lines would shift them all by one.
        json["channels"].push_back({{"sampler", json["samplers"].size()}, {"target", {{"node", node}, {"path", path}}}});
        json["samplers"].push_back({{"input", times->second}, {"output", values}});
    }
    if (clip.loops) json["extras"]["loops"] = true;
    return json;
}

std::string Writer::bytes() {
    _json["asset"] = {{"version", "2.0"}};
    for (const Material& material : _model.materials) _json["materials"].push_back(_material(material));
    for (const Mesh& mesh : _model.meshes) _json["meshes"].push_back(_mesh(mesh));
    for (size_t i = 0; i < _model.nodes.size(); ++i) {
        _json["nodes"].push_back(_node(int(i)));
        // Nodes without a parent are the roots of the scene; the others are reached through their
        // parents' children.
        if (_model.nodes[i].parent < 0) _json["scenes"][0]["nodes"].push_back(i);
    }
    if (_json.contains("scenes")) _json["scene"] = 0;
    for (const Skin& skin : _model.skins) _json["skins"].push_back(_skin(skin));
    for (const Clip& clip : _model.clips) _json["animations"].push_back(_clip(clip));
    // The padding must be in place before the length is noted, as the data chunk has to end on a
    // multiple of four.
    _align();
    if (!_data.empty()) _json["buffers"].push_back({{"byteLength", _data.size()}});

    std::string text = _json.dump();
    // Spaces fill up the JSON because a parser skips them; zeros would not be valid there.
    text.resize((text.size() + 3) / 4 * 4, ' ');
    std::string file;
    // Appends the four bytes in the machine's own order, which has to be little-endian, as the
    // format demands.
    const auto number = [&](size_t n) {
        const uint32_t bits = uint32_t(n);
        file.append(reinterpret_cast<const char*>(&bits), 4);
    };
    // 12 bytes of file header and 8 before each chunk: 100 bytes of text and 40 of data make 168.
    // Without data the second chunk is left out.
    file += "glTF", number(2), number(12 + 8 + text.size() + (_data.empty() ? 0 : 8 + _data.size()));
    number(text.size()), file += "JSON", file += text;
    // The length 4 is given because the name ends in a zero byte, where an ordinary string would
    // stop.
    if (!_data.empty()) number(_data.size()), file += std::string("BIN\0", 4), file += _data;
    return file;
}

}  // namespace

// Finds the surface or makes an empty one. Don't hold on to the reference: adding another surface
// may move those already there.
Surface& Mesh::surface(std::string_view material) {
    for (Surface& s : surfaces)
        if (s.material == material) return s;
    surfaces.emplace_back().material = material;
    return surfaces.back();
}

size_t Mesh::triangles() const {
    size_t sum = 0;
    for (const Surface& s : surfaces) sum += s.indices.size() / 3;
    return sum;
}

Box Mesh::box() const {
    // Both corners start at opposite extremes and every point pulls them in. Without points they
    // stay there, and the box is meaningless.
    Vec3 low = NOWHERE, high = -NOWHERE;
    for (const Surface& s : surfaces)
        for (const Vec3 p : s.points) {
            low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
            high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
        }
    // The second value is a size, not a corner: points from 1 to 4 give 1 and 3. Node transforms
    // are not applied.
    return {low, high - low};
}

Material& Model::material(std::string_view name) {
    for (Material& m : materials)
        if (m.name == name) return m;
    materials.emplace_back().name = name;
    return materials.back();
}

Mesh& Model::add(std::string_view name, Vec3 at, int parent) {
    // The new node takes the current number of meshes as its mesh, which is the position the next
    // line fills, so the two belong together.
    nodes.push_back({.name = std::string(name), .parent = parent, .mesh = int(meshes.size()), .position = at});
    meshes.emplace_back().name = name;
    return meshes.back();
}

// The first node of that name wins, and -1 stands for none, which _clip relies on to reject
// unknown bones.
int Model::node(std::string_view name) const {
    for (size_t i = 0; i < nodes.size(); ++i)
        if (nodes[i].name == name) return int(i);
    return -1;
}

Transform Model::place(int number) const {
    const Node& n = nodes[number];
    const Transform own{scaled(basis(n.rotation), n.scale), n.position};
    // The parent's place goes on the left, so a child at (0, 2, 0) under an unturned, unscaled
    // parent at (1, 0, 0) lands at (1, 2, 0). A circle of parents would never end.
    return n.parent < 0 ? own : place(n.parent) * own;
}

size_t Model::triangles() const {
    size_t sum = 0;
    // Counts each mesh once, however many nodes show it, and leaves out the coarser levels.
    for (const Mesh& mesh : meshes) sum += mesh.triangles();
    return sum;
}

std::string Model::bytes() const {
    return Writer(*this).bytes();
}

}  // namespace gltf
