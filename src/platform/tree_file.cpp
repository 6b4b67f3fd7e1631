/*
 * Writes the nodes below a given node to a file and builds them again from it, spread over many
 * frames. A Tape either writes or reads, and its pass() picks by type how a value goes on or comes
 * off, so the order of the calls is the format. Nodes lie depth first, each with the number of its
 * children, which lets load_tree() put them together with a stack. Things that several nodes share
 * are numbered as they are met. The sum and the version are checked before any node is read.
 */
#include "platform/assets.h"
#include "platform/background.h"
#include "platform/files.h"
#include "platform/kept.h"
#include "platform/print.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <set>
#include <unordered_map>

// Trees of nodes in a file. One set of functions both writes and reads, so the two can't drift apart. What came from a
// file of the game is kept by that file's path; what was made in code is written out, once, however many share it.

namespace {

constexpr std::string_view MARK = "TOLVTREE";
constexpr size_t HEAD = MARK.size() + 8;           // and the sum of what follows

// Catches files that were cut off or garbled; then nothing of them is read.
uint64_t check_sum(std::string_view bytes) {
    // Starting from the length tells apart inputs that differ only in how many zeros they end
    // with. Twenty bytes go in as two words of 8 and then 4 single bytes.
    uint64_t sum = bytes.size();
    for (; bytes.size() >= 8; bytes.remove_prefix(8)) {
        uint64_t word;
        std::memcpy(&word, bytes.data(), 8);
        sum = (sum ^ word) * 0x9E3779B97F4A7C15;
        // Multiplying carries changes upwards only, so the upper half is folded back into the
        // lower one before the next word.
        sum ^= sum >> 32;
    }
    for (const char byte : bytes) sum = (sum ^ uint8_t(byte)) * 0x9E3779B97F4A7C15;
    return sum;
}

// Changes when a kind of node gets another field, so that older files are known as such.
template <class... T> uint32_t print_of(std::tuple<T&...>) {
    // Goes by the sizes of the fields and their order: sizes 4 and 8 give 4 * 31 + 8 = 132, while
    // 8 and 4 give 252.
    uint32_t print = 0;
    ((print = print * 31 + uint32_t(sizeof(T))), ...);
    return print;
}

// The kinds of node that a file can hold, by number. Derived ones stand first, because a node is written as the first that fits.
using Kinds = std::tuple<FloatingText, Emitter, Visual, Light, Body, Shape, Node>;

// What marks can hold here.
using MarkKinds = std::tuple<bool, int, float, double, int64_t, uint32_t, uint64_t, std::string, Vec2, Vec3, Vec4, Color, Transform,
                             std::vector<int>, std::vector<float>, std::vector<Vec3>, std::vector<std::string>>;

// Calls `each` once for each type of the tuple, in order, with the type's place as its number.
// These numbers stand in the files: Light is 3 among Kinds, Vec2 is 8 among MarkKinds. Moving a
// type or putting one in between changes what a number means.
template <class Tuple, class Do, size_t... I> void for_each_kind(Do&& each, std::index_sequence<I...>) {
    (each.template operator()<std::tuple_element_t<I, Tuple>>(uint8_t(I)), ...);
}
template <class Tuple, class Do> void for_each_kind(Do&& each) {
    for_each_kind<Tuple>(each, std::make_index_sequence<std::tuple_size_v<Tuple>>());
}

// Set to writing or reading for life. Most methods run the same calls both ways, and `_writes`
// matters only where one side must first make or look up something. When reading, whatever a
// variable held before pass() is overwritten.
class Tape {
public:
    Tape() : _writes(true) {}
    Tape(std::string bytes, size_t from) : _writes(false), _bytes(std::move(bytes)), _at(from) {}

    const std::string& bytes() const { return _bytes; }
    bool whole() const { return _whole; }                       // false: it ended too soon, or speaks of what is gone
    std::string take_bytes() { return std::move(_bytes); }

    void write(const Node& node);
    std::unique_ptr<Node> read(uint32_t& children);             // without its children: they follow on the tape
    template <class T> void pass(T& value);
    void pass_marks(Marks& marks);

    std::set<std::string> used;                                 // files of the game that the tree needs

private:
    void _raw(void* value, size_t size);
    template <class... T> void _all(std::tuple<T&...> values) {
        std::apply([&](T&... each) { (pass(each), ...); }, values);
    }
    template <class T> void _list(T& list);
    template <class T> void _map(T& map);
    template <class T> void _shared(std::shared_ptr<T>& thing);
    template <class T> void _content(std::shared_ptr<const std::vector<T>>& list);
    void _content(std::shared_ptr<Mesh>& mesh);
    void _content(std::shared_ptr<Material>& material);
    void _content(std::shared_ptr<Texture>& texture);
    void _content(std::shared_ptr<Shader>& shader);
    void _font(Font*& font);
    void _value(Material::Value& value);

    template <class T> std::shared_ptr<T> _from_model(std::string& path, const std::shared_ptr<T>& thing);
    const std::vector<std::shared_ptr<Mesh>>& _parts(const std::string& model, const Mesh*);
    const std::vector<std::shared_ptr<Material>>& _parts(const std::string& model, const Material*);

    const bool _writes;
    bool _whole = true;
    std::string _bytes;
    size_t _at = 0;
    // Number n stands at n - 1. While writing, this also keeps the things alive, so no address in
    // `_numbers` can pass to another thing halfway.
    std::vector<std::shared_ptr<const void>> _things;
    std::unordered_map<const void*, uint32_t> _numbers;
    // Filled once for each path. A part's place in its list is its number in the file, so the
    // lists must come out in the same order when saving and loading.
    std::map<std::string, std::vector<std::shared_ptr<Mesh>>> _meshes;          // of model files
    std::map<std::string, std::vector<std::shared_ptr<Material>>> _materials;
};

void Tape::_raw(void* value, size_t size) {
    // An empty list may have no memory at all, and memcpy must not be given a null pointer even
    // for 0 bytes.
    if (size == 0) return;
    if (_writes) {
        _bytes.append(static_cast<const char*>(value), size);
    } else if (size <= _bytes.size() - _at) {
        std::memcpy(value, _bytes.data() + _at, size);
        _at += size;
    } else {
        // The value stays as it was and the place on the tape doesn't move, so callers give their
        // variables a harmless value first or ask whole() before they use them.
        _whole = false;
    }
}

// The order of the tests matters. A Font* is trivially copyable too, and further down its address
// would be written instead of its path. Maps and shared pointers are known by their member types,
// and what is left, such as strings and vectors, has to be a list with size() and resize().
template <class T> void Tape::pass(T& value) {
    if constexpr (std::is_same_v<T, Font*>) _font(value);
    else if constexpr (std::is_same_v<T, Material::Value>) _value(value);
    else if constexpr (std::is_same_v<T, Surface>) _all(kept(value));
    else if constexpr (std::is_same_v<T, Solid>) _all(std::tie(value.form, value.size, value.points, value.two_sided, value.columns, value.cell, value.samples));
    else if constexpr (std::is_trivially_copyable_v<T>) _raw(&value, sizeof value);
    else if constexpr (requires { typename T::mapped_type; }) _map(value);
    else if constexpr (requires { typename T::element_type; }) _shared(value);
    else _list(value);
}

template <class T> void Tape::_list(T& list) {
    uint32_t count = uint32_t(list.size());
    pass(count);
    // A count above the size of the whole tape can't be right, and is dropped before resize() asks
    // for that much memory.
    if (!_writes && count > _bytes.size()) count = 0, _whole = false;
    list.resize(count);
    if constexpr (std::is_trivially_copyable_v<typename T::value_type>) _raw(list.data(), list.size() * sizeof(typename T::value_type));
    else for (auto& one : list) pass(one);
}

template <class T> void Tape::_map(T& map) {
    uint32_t count = uint32_t(map.size());
    pass(count);
    if (_writes) {
        // The casts here and below only satisfy pass(), which takes a reference it could read
        // into; while writing it changes nothing.
        for (auto& [key, value] : map) pass(const_cast<typename T::key_type&>(key)), pass(value);
        return;
    }
    map.clear();
    // A tape that ends early stops the loop, however large the count was.
    for (uint32_t i = 0; i < count && _whole; ++i) {
        typename T::key_type key;
        pass(key);
        pass(map[key]);
    }
}

// Written out where it is met first, and by its number from then on. 0 is nothing.
template <class T> void Tape::_shared(std::shared_ptr<T>& thing) {
    const uint32_t fresh = uint32_t(_things.size()) + 1;
    // If two things were met before, a new one gets 3, which equals `fresh`, so its content
    // follows. When it is met again `fresh` is at least 4, and the 3 stands alone.
    uint32_t number = !thing ? 0 : _numbers.try_emplace(thing.get(), fresh).first->second;
    pass(number);
    if (number == fresh) {
        // The place is taken before the content is passed, because shared things inside take the
        // numbers after it. Both sides must count alike, so the reader holds the place with null
        // until the thing is made.
        _things.push_back(_writes ? thing : nullptr);
        _content(thing);
        if (!_writes) _things[number - 1] = thing;
    } else if (!_writes) {
        if (number > fresh) _whole = false;
        thing = number == 0 || number > fresh ? nullptr : std::const_pointer_cast<T>(std::static_pointer_cast<const T>(_things[number - 1]));
    }
}

template <class T> void Tape::_content(std::shared_ptr<const std::vector<T>>& list) {
    std::vector<T> values;
    if (_writes) values = *list;
    pass(values);
    if (!_writes) list = std::make_shared<const std::vector<T>>(std::move(values));
}

const std::vector<std::shared_ptr<Mesh>>& Tape::_parts(const std::string& model, const Mesh*) {
    // The entry is there even if the model can't be loaded, so that is tried once and the list
    // stays empty. References to the lists stay good, as a std::map doesn't move its values.
    const auto [found, fresh] = _meshes.try_emplace(model);
    if (!fresh) return found->second;
    if (const auto top = load_model(model))
        for (const Visual* visual : top->all<Visual>())
            for (const auto& mesh : {visual->mesh, visual->mesh->shadow})
                if (mesh) found->second.push_back(mesh);
    return found->second;
}

const std::vector<std::shared_ptr<Material>>& Tape::_parts(const std::string& model, const Material*) {
    const auto [found, fresh] = _materials.try_emplace(model);
    if (!fresh) return found->second;
    // The null pointer only picks the overload for meshes.
    for (const auto& mesh : _parts(model, static_cast<const Mesh*>(nullptr)))
        for (const Surface& surface : mesh->surfaces()) found->second.push_back(surface.material);
    return found->second;
}

// The one of a model file, when `thing` is that very one; the path is emptied when it isn't.
template <class T> std::shared_ptr<T> Tape::_from_model(std::string& path, const std::shared_ptr<T>& thing) {
    uint32_t number = 0;
    if (_writes && !path.empty()) {
        const auto& parts = _parts(path, thing.get());
        // Compared by address: a copy that still carries the path counts as made in code.
        const auto found = std::find(parts.begin(), parts.end(), thing);
        number = uint32_t(found - parts.begin());
        if (found == parts.end()) path.clear();
    }
    // An empty path tells the reader that there is no number and that the thing is described on
    // the tape itself.
    pass(path);
    if (path.empty()) return nullptr;
    used.insert(path);
    pass(number);
    if (_writes) return thing;
    const auto& parts = _parts(path, thing.get());
    // The model now has fewer parts than when the tree was saved.
    if (number >= parts.size()) _whole = false;
    return number < parts.size() ? parts[number] : nullptr;
}

void Tape::_content(std::shared_ptr<Mesh>& mesh) {
    std::string path = _writes ? mesh->path : "";
    const auto shipped = _from_model(path, mesh);
    if (!path.empty()) {
        mesh = shipped;
        // Without the mesh nobody knows how many materials follow. _from_model has marked the tape
        // as not whole by then.
        if (!mesh) return;
        for (const Surface& surface : mesh->surfaces()) {                // they may have been changed since they were loaded
            // A copy of the pointer, since reading replaces it. The values still reach the mesh's
            // own material, because _content(Material) reads them into the one that the model
            // shares. Writer and reader must go through the same surfaces in the same order.
            auto material = surface.material;
            pass(material);
        }
        return;
    }

    if (_writes) {
        pass(const_cast<std::vector<Surface>&>(mesh->surfaces()));
    } else {
        std::vector<Surface> surfaces;
        pass(surfaces);
        mesh = std::make_shared<Mesh>(std::move(surfaces));
    }
    _all(std::tie(mesh->name, mesh->path, mesh->shadow));
}

// Those of a model file are shared with it, and get the values that they had when the tree was saved.
void Tape::_content(std::shared_ptr<Material>& material) {
    std::string path = _writes ? material->path : "";
    const auto shipped = _from_model(path, material);
    // There has to be a material before its fields can be read into it.
    if (!_writes) material = shipped ? shipped : std::make_shared<Material>();
    _all(kept(*material));
    pass_marks(*material);
}

void Tape::_content(std::shared_ptr<Texture>& texture) {
    std::string path = _writes ? texture->path : "";
    pass(path);
    if (!path.empty()) {
        used.insert(path);
        if (!_writes) texture = load_texture(path);
        return;
    }
    std::string file;
    if (_writes) file = texture->read().file("x.png");
    pass(file);
    if (!_writes) texture = ::texture(read_image(file, "in a saved tree"));
}

void Tape::_content(std::shared_ptr<Shader>& shader) {
    // Of a shipped one the name is enough: its file may be another by the time the tree is read.
    const auto shipped = [](const std::string& name) { return files::exists("shaders/" + name + ".glsl") ? load_shader(name) : nullptr; };
    if (!_writes) shader = std::make_shared<Shader>();
    const auto same = _writes ? shipped(shader->name) : nullptr;
    // The text is left empty when the shipped shader of that name has the same one. The reader
    // takes an empty text as a request to load by name; a changed text is written in full and goes
    // into a shader of its own.
    std::string name = shader->name, text = same && same->text == shader->text ? "" : shader->text;
    _all(std::tie(name, text));
    if (_writes) return;
    if (const auto known = text.empty() ? shipped(name) : nullptr) shader = known;
    else shader->name = name, shader->text = text;
}

void Tape::_font(Font*& font) {
    std::string path = _writes && font ? font->path() : "";
    pass(path);
    if (!_writes) font = path.empty() ? nullptr : Font::load(path);
}

void Tape::_value(Material::Value& value) {
    uint8_t kind = uint8_t(value.index());
    pass(kind);
    // These types must stand in the same order as those of Material::Value, as the number written
    // is the variant's own index.
    for_each_kind<std::tuple<float, Vec2, Vec3, Vec4, Color, Material::Map, std::array<float, 16>>>([&]<class T>(uint8_t number) {
        if (number != kind) return;
        // The variant has to hold a T before std::get can hand it out to be read into.
        if (!_writes) value = T();
        pass(std::get<T>(value));
    });
}

void Tape::pass_marks(Marks& marks) {
    const auto is_kept = [](const std::any& value) {
        bool kept = false;
        for_each_kind<MarkKinds>([&]<class T>(uint8_t) { kept = kept || std::any_cast<T>(&value); });
        return kept;
    };
    // Only marks that can be kept are counted, because the reader takes exactly this many. Of five
    // marks with one of another kind, 4 is written, and the loop below skips the fifth with a
    // warning.
    uint32_t count = uint32_t(std::count_if(marks.marks().begin(), marks.marks().end(), [&](const auto& mark) { return is_kept(mark.second); }));
    pass(count);
    if (_writes) {
        for (const auto& [key_, value] : marks.marks()) {
            std::string key = key_;
            if (!is_kept(value)) {
                warn("Mark \"%s\" is left out of a saved tree: its kind can't be kept", key.c_str());
                continue;
            }
            pass(key);
            for_each_kind<MarkKinds>([&, &value = value]<class T>(uint8_t number) {
                if (const T* held = std::any_cast<T>(&value)) pass(number), pass(const_cast<T&>(*held));
            });
        }
        return;
    }
    for (uint32_t i = 0; i < count && _whole; ++i) {
        std::string key;
        uint8_t kind = 0;
        pass(key), pass(kind);
        for_each_kind<MarkKinds>([&]<class T>(uint8_t number) {
            if (number != kind) return;
            T value{};
            pass(value);
            marks.mark(key, value);
        });
    }
}

void Tape::write(const Node& from) {
    Node& node = const_cast<Node&>(from);
    bool done = false;
    for_each_kind<Kinds>([&]<class T>(uint8_t number) {
        // Only the first fit counts. A node that is an Emitter would fit Visual and Node as well,
        // and would otherwise be written three times.
        T* const fits = done ? nullptr : dynamic_cast<T*>(&node);
        if (!fits) return;
        done = true;
        pass(number);
        // An Emitter goes down as its number, Visual's fields, its own fields, Node's fields, its
        // marks, the number of its children and then these. read() takes them in just this order,
        // so a change here needs the same change there.
        if constexpr (std::is_base_of_v<Visual, T> && !std::is_same_v<T, Visual>) _all(kept(static_cast<Visual&>(*fits)));
        if constexpr (!std::is_same_v<T, Node>) _all(kept(*fits));
    });
    _all(kept(node));
    pass_marks(node);
    // Retired children are left out before counting, so that the count matches what follows.
    std::vector<const Node*> children;
    for (const Node* child : node.children())
        if (!child->retired()) children.push_back(child);
    uint32_t count = uint32_t(children.size());
    pass(count);
    for (const Node* child : children) write(*child);
}

std::unique_ptr<Node> Tape::read(uint32_t& children) {
    uint8_t kind = 0;
    pass(kind);
    std::unique_ptr<Node> node;
    for_each_kind<Kinds>([&]<class T>(uint8_t number) {
        if (number != kind) return;
        auto made = std::make_unique<T>();
        if constexpr (std::is_base_of_v<Visual, T> && !std::is_same_v<T, Visual>) _all(kept(static_cast<Visual&>(*made)));
        if constexpr (!std::is_same_v<T, Node>) _all(kept(*made));
        node = std::move(made);
    });
    // A number that is no kind gives a plain node, so the caller has something to hold until it
    // asks whole(). `children` is left as it was.
    if (!node) return _whole = false, std::make_unique<Node>();
    _all(kept(*node));
    pass_marks(*node);
    pass(children);
    return node;
}

}  // namespace

namespace {

// The objects are made only so that kept() can list their fields; the values don't matter. A field
// added to what kept() gives for a surface, a material or one of Kinds changes the result.
uint64_t version() {
    Surface surface;
    Material material;
    uint64_t print = print_of(kept(surface)) * 31 + print_of(kept(material));
    for_each_kind<Kinds>([&]<class T>(uint8_t) {
        T node;
        print = print * 31 + print_of(kept(node));
    });
    return print;
}

}  // namespace

// A file is the mark, the sum of all that follows, the version, the files of the game that it needs, the marks of `top`,
// how many children it has, and these.
bool save_tree(const Node& top, std::string_view path) {
    // Two tapes, because the files needed are known only after the nodes are written, yet stand
    // before them so that loading can fetch them first.
    Tape tree, head;
    tree.pass_marks(const_cast<Node&>(top));
    uint32_t count = uint32_t(std::count_if(top.children().begin(), top.children().end(), [](const Node* child) { return !child->retired(); }));
    tree.pass(count);
    for (const Node* child : top.children())
        if (!child->retired()) tree.write(*child);
    std::vector<std::string> used(tree.used.begin(), tree.used.end());
    uint64_t now = version();
    head.pass(now), head.pass(used);
    const std::string bytes = head.bytes() + tree.bytes();
    const uint64_t sum = check_sum(bytes);
    return files::write(path, std::string(MARK) + std::string(reinterpret_cast<const char*>(&sum), 8) + bytes);
}

Task load_tree(std::string path, Handle<Node> into, std::function<float()> ms_per_frame) {
    // Shared with the job, so it outlives whichever of the two ends first. `fault` and `bytes` are
    // looked at only once `read` is true.
    struct File { std::string bytes; const char* fault = nullptr; std::atomic<bool> read = false; };
    const auto file = std::make_shared<File>();
    assets::aside([file, path] {
        auto bytes = files::read(path);
        if (!bytes) return void(file->fault = "is missing");
        // The size is checked before the sum is copied out, as a file might end right after the
        // mark.
        if (!bytes->starts_with(MARK) || bytes->size() < HEAD) return void(file->fault = "is no saved tree");
        uint64_t sum;
        std::memcpy(&sum, bytes->data() + MARK.size(), sizeof sum);
        if (check_sum(std::string_view(*bytes).substr(HEAD)) != sum) return void(file->fault = "is cut off or garbled");
        file->bytes = std::move(*bytes);
    }, nullptr, [file] { file->read = true; });
    while (!file->read) co_await next_frame();
    if (file->fault) {
        warn("Tree %s %s", path.c_str(), file->fault);
        co_return;
    }

    Tape tape(std::move(file->bytes), HEAD);
    uint64_t saved_by = 0;
    std::vector<std::string> needed;
    tape.pass(saved_by);
    // Must come before the rest is read: with other fields the same bytes would be cut up wrongly.
    if (saved_by != version()) {
        warn("Tree %s was saved by another version", path.c_str());
        co_return;
    }
    tape.pass(needed);
    assets::want(needed, true);
    for (const std::string& asset : needed)
        while (assets::progress(asset) < 1) co_await next_frame();

    // Each child of the top joins the scene when it is whole, with all that is below it.
    struct Open { std::unique_ptr<Node> node; uint32_t missing; };
    // Nodes that still lack children, the innermost last. Each waits here, outside the scene,
    // until its count is down to 0.
    std::vector<Open> open;
    std::vector<Handle<Node>> added;
    uint32_t missing = 0;
    tape.pass_marks(*into.get());
    tape.pass(missing);
    while (missing > 0) {
        // The time allowed is asked for anew each frame, so it can change while loading goes on.
        for (const background::Slice slice(ms_per_frame()); missing > 0 && slice.lasts();) {
            uint32_t children = 0;
            auto node = tape.read(children);
            open.push_back({std::move(node), children});
            if (!tape.whole()) {
                warn("Tree %s doesn't fit the models any more", path.c_str());
                // Those that joined in earlier rounds are retired again; the unfinished ones go
                // with the stack.
                for (Node* node : alive(added)) node->retire();
                co_return;
            }
            // One leaf can finish several nodes. With C in B in A, reading C closes it into B,
            // which makes B whole, then A, and A joins the scene. Only that last step lowers the
            // outer `missing`.
            while (!open.empty() && open.back().missing == 0) {
                auto done = std::move(open.back().node);
                open.pop_back();
                if (open.empty()) added.push_back(into.get()->add(std::move(done))), --missing;
                else open.back().node->add(std::move(done)), --open.back().missing;
            }
        }
        if (missing > 0) co_await next_frame();
    }
    file->bytes = tape.take_bytes();
    // Swapping with an empty string gives the memory back, where clear() might keep it. The job
    // holds `file`, so the bytes live until then.
    assets::aside([file] { std::string().swap(file->bytes); }, nullptr, [] {});    // giving back so much memory takes a while
}
