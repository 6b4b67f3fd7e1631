/*
 * Turns a binary glTF file into a Model: flat lists of parts, pictures and clips, and a list of
 * what materials still lack. A Reader works on one file: _open splits it into JSON and numbers,
 * then pictures, materials and meshes are read in that order, since each refers to earlier ones by
 * number. After that the nodes become parts, with joints gathered into skeletons; skinned meshes
 * and clips follow. The steps share _fault: whoever finds something wrong sets it, and read() then
 * gives null instead of a half-made model.
 */
#include "platform/model.h"
#include "platform/json.h"
#include "platform/print.h"

#include <cstring>
#include <filesystem>
#include <mutex>

// Binary glTF: a JSON part that describes, and one stretch of numbers. Whatever is missing in the JSON reads as
// nothing, and a reference that leads nowhere marks the whole file as broken; so no garbled file does harm.

namespace {

enum Number { INT8 = 5120, UINT8 = 5121, INT16 = 5122, UINT16 = 5123, UINT32 = 5125, FLOAT = 5126 };    // glTF's names for them

// Stands for whatever is absent. Being null it has no keys and no elements, so lookups can be
// nested and loops over it make no round, without a test at each level.
const Json NOTHING;

const Json& in(const Json& object, const char* key) {
    const auto found = object.is_object() ? object.find(key) : object.end();
    return found != object.end() ? *found : NOTHING;
}

const Json& at(const Json& list, size_t number) { return list.is_array() && number < list.size() ? list[number] : NOTHING; }

// Gives absent both when the key is missing and when value_as gets no T out of what stands there.
template <class T> T in(const Json& object, const char* key, T absent) { return value_as<T>(in(object, key)).value_or(absent); }

// The -1 leads nowhere by design: _item answers it with a fault.
int number_in(const Json& value) { return value_as<int>(value).value_or(-1); }

// Lays the floats over the default from its start, so T must be a plain row of floats. A short
// list leaves the rest of the default alone: three numbers for a Color keep its fourth. A long
// list is cut at the size of T.
template <class T> T as_vector(const Json& list, T absent) {
    const auto numbers = value_as<std::vector<float>>(list).value_or(std::vector<float>());
    if (!numbers.empty()) std::memcpy(static_cast<void*>(&absent), numbers.data(), std::min(numbers.size() * sizeof(float), sizeof absent));
    return absent;
}

// read() appends to lists that nothing clears, so each call needs a Reader of its own, as the two
// functions at the end make one.
class Reader {
public:
    explicit Reader(std::string_view path) : _model(std::make_shared<Model>()) { _model->path = path; }
    std::shared_ptr<Model> read();
    Image picture(int number);

private:
    std::shared_ptr<Model> _model;
    std::string _bytes;
    // Looks into _bytes, which must stay unchanged once _open is through.
    std::string_view _numbers;
    Json _json;
    const char* _fault = nullptr;                                         // why the file can't be used

    // Both lists keep the numbering of the file, because surfaces name materials and nodes name
    // meshes by index.
    std::vector<std::shared_ptr<Material>> _materials;
    std::vector<std::shared_ptr<Mesh>> _meshes;
    void _join_twins();
    std::vector<int> _parents;                                            // of nodes
    std::vector<int> _part, _bone;                                        // by node: where it went, -1 nowhere
    std::vector<bool> _is_joint;
    std::map<int, int> _skeletons;                                        // by the node that holds the first bones: its part
    std::map<int, std::vector<Bone>> _bones;                              // by the same

    bool _open();
    bool _broken(const char* why) { return _fault = why, false; }
    const Json& _item(const char* list, int number);                      // nothing, and a fault, when there is none
    std::string_view _view(int number);
    template <class T> std::vector<T> _values(const Json& accessor);
    template <class T> static std::vector<T> _from_steps(const char* at, size_t count, size_t wide, bool narrow, float grain);
    std::vector<uint32_t> _triangles(const Json& accessor);

    void _pictures();
    void _material(const Json& json);
    Surface _surface(const Json& json);
    void _mesh(const Json& json);
    void _family();
    bool _becomes_bone(int node);
    bool _has_mesh(int node);
    int _skeleton_of(int bone_node);
    void _place(int node, int parent);
    void _add_bones(int node, int parent_bone, int holder);
    void _skinned(int node);
    void _clip(const Json& json);
};

bool Reader::_open() {
    const std::string& path = _model->path;
    auto bytes = files::read(path);
    if (!bytes) return _broken("it is missing");
    _bytes = std::move(*bytes);
    // Reads four bytes in the machine's own order, which has to be little-endian like the file.
    // Past the end it gives 0.
    const auto number = [&](size_t at) {
        uint32_t n = 0;
        if (at + 4 <= _bytes.size()) std::memcpy(&n, _bytes.data() + at, 4);
        return size_t(n);
    };
    if (!_bytes.starts_with("glTF") || number(4) != 2) return _broken("it is no binary glTF 2");
    // A header of 12 bytes and the 8 that introduce the JSON make 20; another 8 introduce the
    // numbers. With 100 bytes of JSON it spans 20 to 120, the length of the numbers stands at 120,
    // and they start at 128.
    const size_t text = number(12), data = 20 + text + 8;
    if (number(8) > _bytes.size() || data - 8 > _bytes.size()) return _broken("it is cut off");
    // The last argument makes parse return a discarded value instead of throwing; that is no
    // object, so the next line catches it.
    _json = Json::parse(_bytes.begin() + 20, _bytes.begin() + 20 + std::ptrdiff_t(text), nullptr, false);
    if (!_json.is_object()) return _broken("its description is garbled");
    // A file that ends with its JSON leaves _numbers empty, and becomes a fault only if something
    // asks for numbers. substr would throw if it started past the end, hence the test.
    if (data <= _bytes.size()) _numbers = std::string_view(_bytes).substr(data, number(data - 8));
    return true;
}

// A null in the list counts as lacking too. Callers may read on from the empty result, since the
// fault already dooms the file.
const Json& Reader::_item(const char* list, int number) {
    const Json& item = number >= 0 ? at(in(_json, list), size_t(number)) : NOTHING;
    if (item.is_null()) _fault = "it names parts that it lacks";
    return item;
}

std::string_view Reader::_view(int number) {
    const Json& view = _item("bufferViews", number);
    const size_t from = in<size_t>(view, "byteOffset", 0), size = in<size_t>(view, "byteLength", 0);
    // The start is tested first, so that the subtraction can't wrap. Of 100 bytes, a view of 20
    // from 90 is refused, because only 10 are left.
    if (from <= _numbers.size() && size <= _numbers.size() - from) return _numbers.substr(from, size);
    _fault = "its numbers are cut off";
    return {};
}

// T is a row of floats, or of whole numbers as they stand. What an accessor lacks keeps T's own value: alpha 1.
template <class T> std::vector<T> Reader::_values(const Json& accessor) {
    using Part = std::conditional_t<std::is_same_v<T, uint32_t>, uint32_t, std::conditional_t<std::is_same_v<T, std::array<uint16_t, 4>>, uint16_t, float>>;
    // An accessor that isn't named is no fault: most attributes of a surface are optional.
    if (accessor.is_null()) return {};
    const Json& about = _item("accessors", number_in(accessor));
    const std::string_view bytes = _view(in(about, "bufferView", -1));
    const std::string shape = in<std::string>(about, "type", "");
    const int kind = in(about, "componentType", 0);
    const size_t wide = shape == "SCALAR" ? 1 : shape == "VEC2" ? 2 : shape == "VEC3" ? 3 : shape == "VEC4" ? 4 : shape == "MAT4" ? 16 : 0;
    const size_t each = kind == UINT32 || kind == FLOAT ? 4 : kind == UINT16 || kind == INT16 ? 2 : kind == UINT8 || kind == INT8 ? 1 : 0;
    const size_t count = in<size_t>(about, "count", 0), from = in<size_t>(about, "byteOffset", 0);
    const size_t stride = in<size_t>(_item("bufferViews", in(about, "bufferView", -1)), "byteStride", wide * each);
    // A shape or kind that the lines above don't know has left a 0. An empty accessor is refused
    // as well, since the next check counts on count - 1. An earlier fault keeps its own words.
    if (!_fault && (!wide || !each || !count)) _fault = "its numbers are of an unknown kind";
    if (_fault) return {};
    // Ten closely packed rows of three floats need 9 * 12 + 12 = 120 bytes. The order matters:
    // from is tested before it is subtracted, and count and stride are held to the size of the
    // view before they are multiplied.
    if (from > bytes.size() || count > bytes.size() || stride > bytes.size() || (count - 1) * stride + wide * each > bytes.size() - from) {
        _fault = "its numbers are cut off";
        return {};
    }

    const float grain = in(in(about, "extras"), "steps", 0.0f);
    // Here the bytes are steps between rows and not values, so they take another way. For floats,
    // grain is what one whole number is worth.
    if (grain > 0 && (kind == UINT16 || kind == UINT32)) return _from_steps<T>(bytes.data() + from, count, wide, kind == UINT16, grain);

    // Normalized whole numbers are shares of the largest one: a byte of 51 becomes 51 / 255 = 0.2.
    const float share = !in(about, "normalized", false) ? 1 : kind == UINT8 ? 1 / 255.0f : kind == INT8 ? 1 / 127.0f : kind == UINT16 ? 1 / 65535.0f : 1 / 32767.0f;
    // The shorter row decides. Three numbers fill only the first three of a Color, and a fourth
    // that a Vec3 has no room for is skipped by the stride.
    const size_t used = std::min(wide, sizeof(T) / sizeof(Part));
    std::vector<T> values(count);
    for (size_t i = 0; i < count; ++i) {
        const char* at = bytes.data() + from + i * stride;
        Part* to = reinterpret_cast<Part*>(&values[i]);
        // Numbers already of the wanted kind are copied as they are. For uint32 that keeps them
        // exact, while the way through float below would round above 2^24.
        if (kind == (std::is_same_v<Part, float> ? FLOAT : std::is_same_v<Part, uint32_t> ? UINT32 : UINT16)) {
            std::memcpy(to, at, used * sizeof(Part));
            continue;
        }
        for (size_t k = 0; k < used; ++k, at += each) {
            // A row may start at any byte, so the number is copied out rather than read through a
            // pointer of its type.
            const auto take = [&]<class From>(From number) { std::memcpy(&number, at, sizeof number), to[k] = Part(float(number) * share); };
            if (kind == UINT8) take(uint8_t());
            else if (kind == INT8) take(int8_t());
            else if (kind == UINT16) take(uint16_t());
            else if (kind == INT16) take(int16_t());
            else if (kind == UINT32) take(uint32_t());
            else take(float());
        }
    }
    return values;
}

// Models of the page hold rows of whole numbers, each as its way from the row before, since that compresses best: 0, 1, 2,
// 3, 4 stand for 0, -1, 1, -2, 2. The first bytes of a column's steps come first, then the second ones.
template <class T> std::vector<T> Reader::_from_steps(const char* at, size_t count, size_t wide, bool narrow, float grain) {
    using Part = std::conditional_t<std::is_same_v<T, uint32_t>, uint32_t, float>;
    const size_t each = narrow ? 2 : 4;
    std::vector<T> values(count);
    for (size_t k = 0; k < std::min(wide, sizeof(T) / sizeof(Part)); ++k) {
        // Each column lies in one piece. With 3 rows of two bytes, column 1 starts at byte 6: its
        // low bytes are 6 to 8, its high bytes 9 to 11.
        const auto column = reinterpret_cast<const uint8_t*>(at) + k * each * count;
        uint32_t sum = 0;
        for (size_t i = 0; i < count; ++i) {
            uint32_t step = column[i] | column[count + i] << 8;
            if (!narrow) step |= column[2 * count + i] << 16 | uint32_t(column[3 * count + i]) << 24;
            // The lowest bit is the sign. Step 3 gives 1 with all bits flipped, which is -2; step
            // 4 gives plain 2. The sum is unsigned, so that it may wrap without harm to the
            // result.
            sum += step >> 1 ^ (0 - (step & 1));
            Part& to = reinterpret_cast<Part*>(&values[i])[k];
            // Cutting to 16 bits undoes a wrap. From 30000 to -30000 the step is stored as 5536:
            // the sum 35536, read as int16_t, is -30000 again. Floats are signed here, corners are
            // not.
            if constexpr (std::is_same_v<Part, float>) to = float(narrow ? int16_t(sum) : int32_t(sum)) * grain;
            else to = narrow ? uint16_t(sum) : sum;
        }
    }
    return values;
}

// Files have their front faces counter-clockwise, the game clockwise.
std::vector<uint32_t> Reader::_triangles(const Json& accessor) {
    std::vector<uint32_t> corners = _values<uint32_t>(accessor);
    // One or two corners left over make no triangle, and the loop below would reach past the end
    // for them.
    corners.resize(corners.size() / 3 * 3);
    // Corners 0, 1, 2 become 0, 2, 1: the same triangle, turned the other way round.
    for (size_t i = 0; i < corners.size(); i += 3) std::swap(corners[i + 1], corners[i + 2]);
    return corners;
}

void Reader::_pictures() {
    for (const Json& image : in(_json, "images")) {
        // Each image gets its place in the list, decoded or not, because textures name pictures by
        // that place. One with a uri keeps just its path here.
        Model::Picture picture{in<std::string>(image, "uri", ""), Image()};
        if (picture.path.empty()) picture.image = read_image(_view(in(image, "bufferView", -1)), _model->path + ": " + in<std::string>(image, "name", "picture"));
        _model->pictures.push_back(std::move(picture));
    }
}

// Fetches one picture without building the model. An image with no bufferView, such as one in a
// file of its own, ends as a fault and so as an empty Image.
Image Reader::picture(int number) {
    const std::string_view bytes = _open() ? _view(in(_item("images", number), "bufferView", -1)) : "";
    return _fault ? Image() : read_image(bytes, _model->path);
}

void Reader::_material(const Json& json) {
    const auto material = std::make_shared<Material>();
    Material& m = *material;
    m.name = in<std::string>(json, "name", "");
    m.path = _model->path;

    // Notes what a slot wants instead of filling it. The way goes from the material's texture to
    // the file's list of textures and from there to the picture. A texture that isn't listed is a
    // fault; one that names no usable picture just leaves the slot empty.
    const auto wear = [&](const Json& texture, Material::Map Material::*slot) {
        if (texture.is_null()) return;
        const int picture = in(_item("textures", in(texture, "index", -1)), "source", -1);
        if (picture >= 0 && size_t(picture) < _model->pictures.size()) _model->wears.push_back({material, slot, picture, ""});
    };
    const Json& look = in(json, "pbrMetallicRoughness");
    m.color = as_vector(in(look, "baseColorFactor"), Color());
    // What the file leaves out gets glTF's own default, here 1 for both.
    m.rough = in(look, "roughnessFactor", 1.0f);
    m.metal = in(look, "metallicFactor", 1.0f);
    wear(in(look, "baseColorTexture"), &Material::picture);
    wear(in(look, "metallicRoughnessTexture"), &Material::rough_map);    // green is rough, blue is metal
    wear(in(look, "metallicRoughnessTexture"), &Material::metal_map);
    // The choice made for the base color holds for the whole material.
    if (in(in(look, "baseColorTexture"), "texCoord", 0) == 1) m.from = Material::UV2;

    wear(in(json, "normalTexture"), &Material::normals);
    wear(in(json, "emissiveTexture"), &Material::glow_map);
    m.bumps = in(in(json, "normalTexture"), "scale", 1.0f);
    m.glow = as_vector(in(json, "emissiveFactor"), Color{0, 0, 0});
    m.both_sides = in(json, "doubleSided", false);
    m.cut_at = in(json, "alphaCutoff", 0.5f);
    const std::string way = in<std::string>(json, "alphaMode", "");
    if (way == "MASK") m.way = Material::CUT;
    if (way == "BLEND") m.way = Material::BLEND;

    const Json& more = in(json, "extensions");
    const Json& coat = in(more, "KHR_materials_clearcoat");
    // This extension carries no values, so its mere presence counts, even as an empty object.
    m.unlit = !in(more, "KHR_materials_unlit").is_null();
    m.glow_energy = in(in(more, "KHR_materials_emissive_strength"), "emissiveStrength", 1.0f);
    m.coat = in(coat, "clearcoatFactor", 0.0f);
    m.coat_rough = in(coat, "clearcoatRoughnessFactor", 0.0f);

    const std::string shader = in<std::string>(in(json, "extras"), "shader", "");
    // No slot and a picture of -1 tell this entry, which wants a shader, from those that wear()
    // adds.
    if (!shader.empty()) _model->wears.push_back({material, nullptr, -1, shader});
    _materials.push_back(material);
}

// Absent attributes come back as empty lists, which is allowed. Those that are there must match
// the points in number, and each corner must name a point, or the file is refused.
Surface Reader::_surface(const Json& json) {
    const Json& has = in(json, "attributes");
    Surface s;
    s.points = _values<Vec3>(in(has, "POSITION"));
    s.normals = _values<Vec3>(in(has, "NORMAL"));
    s.tangents = _values<Vec4>(in(has, "TANGENT"));
    s.uv = _values<Vec2>(in(has, "TEXCOORD_0"));
    s.uv2 = _values<Vec2>(in(has, "TEXCOORD_1"));
    s.colors = _values<Color>(in(has, "COLOR_0"));
    s.custom = _values<Vec4>(in(has, "_LOOK"));
    s.bones = _values<std::array<uint16_t, 4>>(in(has, "JOINTS_0"));
    s.weights = _values<Vec4>(in(has, "WEIGHTS_0"));
    s.indices = _triangles(in(json, "indices"));
    // Without indices the points themselves follow each other as triangles. They need the same
    // turn as in _triangles: six points give 0, 2, 1, 3, 5, 4.
    if (in(json, "indices").is_null())
        for (uint32_t i = 0; i + 2 < s.points.size(); i += 3) s.indices.insert(s.indices.end(), {i, i + 2, i + 1});
    // Each coarser level is another list of corners over the same points, so it is tested like the
    // full one.
    for (const Json& level : in(in(json, "extras"), "coarser")) s.coarser.push_back(_triangles(level));

    const size_t count = s.points.size();
    for (const size_t length : {s.normals.size(), s.tangents.size(), s.uv.size(), s.uv2.size(), s.colors.size(), s.custom.size(), s.bones.size(), s.weights.size()})
        if (length && length != count) _fault = "its lists differ in length";
    const auto fits = [&](const std::vector<uint32_t>& corners) { return std::all_of(corners.begin(), corners.end(), [&](uint32_t i) { return i < count; }); };
    if (!fits(s.indices) || !std::all_of(s.coarser.begin(), s.coarser.end(), fits)) _fault = "its triangles have corners that it lacks";

    // Without a usable number the surface gets a fresh material, so s.material is never null. Two
    // such surfaces don't count as twins, as materials are compared by pointer.
    if (const int material = in(json, "material", -1); material >= 0 && size_t(material) < _materials.size()) s.material = _materials[size_t(material)];
    else s.material = std::make_shared<Material>();
    s.name = s.material->name;
    if (!s.colors.empty()) s.material->vertex_colors = true;
    return s;
}

void Reader::_mesh(const Json& json) {
    std::vector<Surface> surfaces;
    // Points, lines and strips are passed over. A primitive that names no mode consists of
    // triangles.
    for (const Json& surface : in(json, "primitives"))
        if (in(surface, "mode", 4) == 4) surfaces.push_back(_surface(surface));    // 4: triangles
    // After a fault an empty mesh takes the place, so that Mesh isn't given lists that failed the
    // checks.
    _meshes.push_back(std::make_shared<Mesh>(_fault ? std::vector<Surface>() : std::move(surfaces)));
    _meshes.back()->name = in<std::string>(json, "name", "");
    _meshes.back()->path = _model->path;
}

// Who is whose child, and who is a joint of a skin.
void Reader::_family() {
    const size_t count = in(_json, "nodes").size();
    _parents.assign(count, -1), _part.assign(count, -1), _bone.assign(count, -1), _is_joint.assign(count, false);
    for (size_t i = 0; i < count; ++i)
        for (const Json& child : in(at(in(_json, "nodes"), i), "children")) {
            const int number = number_in(child);
            // A second parent is refused too, since _place would otherwise come to the same node
            // twice.
            if (number < 0 || size_t(number) >= count || _parents[size_t(number)] >= 0) _fault = "its nodes form no tree";
            else _parents[size_t(number)] = int(i);
        }
    // In a tree the top is reached within count steps. Where two nodes are each other's parent, up
    // is still a node after three, and later climbs through _parents could go round without end.
    for (size_t i = 0; i < count && !_fault; ++i) {                       // a ring has no way out
        int up = int(i);
        for (size_t steps = 0; up >= 0 && steps <= count; ++steps) up = _parents[size_t(up)];
        if (up >= 0) _fault = "its nodes form no tree";
    }
    // Joint numbers are tested here once and for all: _skinned uses them as indices into _parents
    // and _bone without asking again.
    for (const Json& skin : in(_json, "skins"))
        for (const Json& joint : in(skin, "joints"))
            if (const int number = number_in(joint); number >= 0 && size_t(number) < count) _is_joint[size_t(number)] = true;
            else _fault = "it names parts that it lacks";
}

// Searches the whole branch, the node itself included, and stops at the first mesh number.
bool Reader::_has_mesh(int node) {
    const Json& json = _item("nodes", node);
    if (in(json, "mesh", -1) >= 0) return true;
    const Json& children = in(json, "children");
    return std::any_of(children.begin(), children.end(), [&](const Json& child) { return _has_mesh(number_in(child)); });
}

// Joints are bones, and so is what hangs from them and shows nothing: a socket in a hand.
bool Reader::_becomes_bone(int node) {
    if (_is_joint[size_t(node)]) return true;
    const int parent = _parents[size_t(node)];
    // An empty node below a hand joint becomes a bone. If a sword's mesh hangs anywhere below it,
    // it stays a node of its own and follows the hand instead.
    return parent >= 0 && _becomes_bone(parent) && !_has_mesh(node);
}

// The node that holds the first bones is the skeleton. Bones at the very top, or below something visible, get one.
int Reader::_skeleton_of(int holder) {
    // Several bones can hang from one holder. The first brings the skeleton about, the others find
    // it here and share it.
    const auto known = _skeletons.find(holder);
    if (known != _skeletons.end()) return known->second;
    auto& parts = _model->parts;
    int part = holder >= 0 ? _part[size_t(holder)] : -1;
    // A plain part is turned into the skeleton itself. A visual one keeps its mesh and gets a
    // skeleton below it; with no part at all, the skeleton stands at the top of the model.
    if (part < 0 || parts[size_t(part)].kind != Model::Part::PLAIN) {
        parts.push_back({.name = "Skeleton", .parent = part});
        part = int(parts.size()) - 1;
    }
    parts[size_t(part)].kind = Model::Part::SKELETON;
    return _skeletons[holder] = part;
}

void Reader::_place(int node, int parent) {
    const Json& json = _item("nodes", node);
    // Bones further down are handled by _add_bones itself, so only the topmost of a chain arrives
    // here, with -1 for the bone above. Its skeleton must exist first, since followers name it as
    // their parent.
    if (_becomes_bone(node)) {
        const int holder = _parents[size_t(node)];
        _skeleton_of(holder);
        return _add_bones(node, -1, holder);
    }
    const int mesh = in(json, "mesh", -1);
    if (in(json, "skin", -1) < 0) {                                       // what a skin moves follows at last
        Model::Part part{.name = in<std::string>(json, "name", ""), .parent = parent};
        part.position = as_vector(in(json, "translation"), Vec3());
        part.rotation = as_vector(in(json, "rotation"), Quat());
        part.scale = as_vector(in(json, "scale"), Vec3{1, 1, 1});
        if (mesh >= 0 && size_t(mesh) < _meshes.size()) part.kind = Model::Part::VISUAL, part.mesh = _meshes[size_t(mesh)];
        _model->parts.push_back(std::move(part));
        // The part goes in before its children are placed, which is what keeps parents first in
        // `parts`.
        parent = _part[size_t(node)] = int(_model->parts.size()) - 1;
    }
    for (const Json& child : in(json, "children")) _place(number_in(child), parent);
}

void Reader::_add_bones(int node, int parent_bone, int holder) {
    const Json& json = _item("nodes", node);
    std::vector<Bone>& bones = _bones[holder];
    const Vec3 scale = as_vector(in(json, "scale"), Vec3{1, 1, 1});
    const Transform rest{scaled(basis(as_vector(in(json, "rotation"), Quat())), scale), as_vector(in(json, "translation"), Vec3())};
    // A bone is listed before the bones below it, so a parent's number is always the lower one.
    bones.push_back({in<std::string>(json, "name", ""), parent_bone, rest});
    const int bone = _bone[size_t(node)] = int(bones.size()) - 1;

    int follower = -1;
    for (const Json& listed : in(json, "children")) {
        const int child = number_in(listed);
        if (_becomes_bone(child)) {
            _add_bones(child, bone, holder);
            continue;
        }
        // What a bone carries without being a bone hangs on a follower part. It is made for the
        // first child that needs it and shared by the rest: a sword and a ring on one hand get one
        // follower.
        if (follower < 0 && in(_item("nodes", child), "skin", -1) < 0) {
            const std::string name = _bones[holder][size_t(bone)].name;
            _model->parts.push_back({.name = name, .kind = Model::Part::FOLLOWER, .parent = _skeletons[holder], .bone = name});
            follower = int(_model->parts.size()) - 1;
        }
        _place(child, follower);
    }
}

// Shirt, skin and shoes hang on the same bones, and so do those of all other people. Equal skins are one, so that a body's
// bones are laid out once for all that it wears. Models are read on several threads.
static std::shared_ptr<const Skin> only_one(Skin skin) {
    static std::mutex one_at_a_time;
    static std::vector<std::weak_ptr<const Skin>> known;
    const std::lock_guard lock(one_at_a_time);
    // The list keeps no skin alive. Entries whose last user is gone are dropped before the search.
    std::erase_if(known, [](const auto& one) { return one.expired(); });
    for (const auto& one : known)
        if (const auto equal = one.lock(); equal->bones == skin.bones && equal->to_bone == skin.to_bone) return equal;
    const auto made = std::make_shared<const Skin>(std::move(skin));
    known.push_back(made);
    return made;
}

// A skinned mesh stands right below its skeleton; where its own node stood doesn't matter.
void Reader::_skinned(int node) {
    const Json& json = _item("nodes", node);
    const int number = in(json, "mesh", -1);
    // Nodes without a skin or a usable mesh are passed over, so read() can simply call this for
    // each node.
    if (in(json, "skin", -1) < 0 || number < 0 || size_t(number) >= _meshes.size()) return;
    const Json& skin = _item("skins", in(json, "skin", -1));
    const auto joints = value_as<std::vector<int>>(in(skin, "joints")).value_or(std::vector<int>());
    const auto matrices = _values<std::array<float, 16>>(in(skin, "inverseBindMatrices"));
    // A skin may have no matrices at all, but if it has some, there must be one for each joint.
    if (joints.empty() || (!matrices.empty() && matrices.size() != joints.size())) _fault = "a skin lacks its joints";
    if (_fault) return;

    // Climbs from the first joint through all bones above it. If that is a hand below an arm below
    // hips, top ends at the hips, and the node above them is the key under which _place filed the
    // skeleton.
    int top = joints[0];
    while (_parents[size_t(top)] >= 0 && _becomes_bone(_parents[size_t(top)])) top = _parents[size_t(top)];
    const int holder = _parents[size_t(top)];

    Skin hung;
    for (size_t i = 0; i < joints.size(); ++i) {
        // Points name a joint by its place in the skin's list. This leads from that place to the
        // bone's number in the skeleton, so _place must have run for all nodes before.
        hung.bones.push_back(_bone[size_t(joints[i])]);
        // Added even when there are no matrices, so that both lists stay equally long.
        hung.to_bone.push_back({});
        if (matrices.empty()) continue;
        const auto& m = matrices[i];
        // The matrix is stored column by column: three axes, then the origin from m[12] on. The
        // fourth number of each column is left out.
        hung.to_bone.back() = {{{m[0], m[1], m[2]}, {m[4], m[5], m[6]}, {m[8], m[9], m[10]}}, {m[12], m[13], m[14]}};
    }
    const auto hang = only_one(std::move(hung));
    auto mesh = _meshes[size_t(number)];
    // With 20 joints, 0 to 19 are good. All four numbers of a point are tested, whatever their
    // weights.
    for (const Surface& s : mesh->surfaces())
        for (size_t i = 0; i < s.bones.size(); ++i)
            for (size_t k = 0; k < 4; ++k)
                if (s.bones[i][k] >= joints.size()) _fault = "its points hang on joints that it lacks";
    mesh->skin = hang;
    // The shadow is a mesh of its own and has to bend with the visible one.
    if (mesh->shadow) mesh->shadow->skin = hang;

    const std::string name = mesh->name.empty() ? in<std::string>(json, "name", "") : mesh->name;
    _model->parts.push_back({.name = name, .kind = Model::Part::VISUAL, .parent = _skeletons[holder], .mesh = mesh, .skinned = true});
    _part[size_t(node)] = int(_model->parts.size()) - 1;
}

void Reader::_clip(const Json& json) {
    const auto clip = std::make_shared<Clip>();
    clip->name = in<std::string>(json, "name", "");
    clip->path = _model->path;
    clip->loops = in(in(json, "extras"), "loops", false);
    const Json& samplers = in(json, "samplers");
    for (const Json& channel : in(json, "channels")) {
        const Json& target = in(channel, "target");
        const std::string path = in<std::string>(target, "path", "");
        // A channel without a sampler gets a number just past the end and is skipped by the next
        // line.
        const size_t number = in<size_t>(channel, "sampler", samplers.size());
        if (number >= samplers.size() || path == "weights") continue;
        // What is neither translation nor scale is taken as a rotation. The track keeps the node's
        // name, not its number.
        Track track{path == "translation" ? Track::POSITION : path == "scale" ? Track::SCALE : Track::ROTATION,
                    in<std::string>(_item("nodes", in(target, "node", -1)), "name", ""),
                    _values<float>(in(at(samplers, number), "input")), _values<Vec4>(in(at(samplers, number), "output"))};
        track.steps = in<std::string>(at(samplers, number), "interpolation", "") == "STEP";
        // Each time needs exactly one value. Cubic splines have three for each key in glTF, so a
        // file with such a track is refused here.
        if (track.times.size() != track.values.size() || track.times.empty()) _fault = "a clip lacks keys";
        else clip->length = std::max(clip->length, track.times.back());
        clip->tracks.push_back(std::move(track));
    }
    if (!_model->clips) _model->clips = std::make_shared<Clips>();
    _model->clips->emplace(clip->name, clip);
}

// The wheels on one side of a car are alike. As one mesh they are drawn together.
void Reader::_join_twins() {
    // Lists of different length are never near. Otherwise each pair must lie less than a
    // ten-thousandth apart.
    const auto near = [](const auto& a, const auto& b) {
        return std::equal(a.begin(), a.end(), b.begin(), b.end(), [](auto p, auto q) { return length(p - q) < 1e-4f; });
    };
    const auto reads_uv = [](const Material& m) { return m.from == Material::UV && (m.picture || m.normals || m.rough_map || m.metal_map || m.glow_map || m.shader); };
    const auto alike = [&](const Surface& a, const Surface& b) {
        // Surfaces with bones, custom values or vertex colors are turned down without a
        // comparison.
        for (const Surface* s : {&a, &b})
            if (!s->bones.empty() || !s->custom.empty() || !s->colors.empty()) return false;
        return a.material == b.material && a.indices == b.indices && a.coarser == b.coarser && near(a.points, b.points) && near(a.normals, b.normals) &&
               (near(a.uv, b.uv) || !reads_uv(*a.material)) && near(a.uv2, b.uv2);
    };
    const auto twins = [&](const Mesh& a, const Mesh& b) {
        return !a.surfaces().empty() && std::equal(a.surfaces().begin(), a.surfaces().end(), b.surfaces().begin(), b.surfaces().end(), alike);
    };
    // Compares each mesh with those before it. If 3, 4, 5 and 6 are alike, the last three places
    // come to point at mesh 3. Numbers stay valid, but this has to happen before _place copies the
    // pointers into parts.
    for (size_t i = 1; i < _meshes.size(); ++i)
        for (size_t k = 0; k < i; ++k) {
            const auto &one = _meshes[k]->shadow, &other = _meshes[i]->shadow;
            // Shadows must agree as well: either neither mesh has one, or both share one or have
            // twins.
            if (!twins(*_meshes[k], *_meshes[i]) || bool(one) != bool(other) || (one && one != other && !twins(*one, *other))) continue;
            _meshes[i] = _meshes[k];
            break;
        }
}

std::shared_ptr<Model> Reader::read() {
    if (_open()) {
        _pictures();
        for (const Json& material : in(_json, "materials")) _material(material);
        for (const Json& mesh : in(_json, "meshes")) _mesh(mesh);
        // Waits until all meshes are there, since a shadow may have a higher number than its mesh.
        // A mesh that names none gets its own number, which means none.
        for (size_t i = 0; i < _meshes.size(); ++i) {
            const size_t shadow = in<size_t>(in(at(in(_json, "meshes"), i), "extras"), "shadow", i);
            if (shadow != i && shadow < _meshes.size() && !_meshes[shadow]->shadow) _meshes[i]->shadow = _meshes[shadow];    // never in a ring
        }
        _family();
    }
    if (!_fault) _join_twins();
    // Starts from the nodes without a parent; _place reaches the others through their children.
    if (!_fault)
        for (size_t i = 0; i < _parents.size(); ++i)
            if (_parents[i] < 0) _place(int(i), -1);
    // A second round over the nodes, because a skin's joints may stand in a tree that is placed
    // later than its mesh.
    if (!_fault)
        for (size_t i = 0; i < _parents.size(); ++i) _skinned(int(i));
    // Handed over only now, as bones of several trees can gather in one list: all that stand at
    // the very top share the holder -1.
    for (const auto& [holder, part] : _skeletons)
        _model->parts[size_t(part)].bones = std::make_shared<const std::vector<Bone>>(std::move(_bones[holder]));
    if (!_fault)
        for (const Json& clip : in(_json, "animations")) _clip(clip);
    if (!_fault) return _model;
    warn("Model %s can't be used: %s", _model->path.c_str(), _fault);
    return nullptr;
}

}  // namespace

std::shared_ptr<Model> read_model(std::string_view path) { return Reader(path).read(); }
Image picture_in(std::string_view path, int number) { return Reader(path).picture(number); }
