/*
 * Turns paths into shared models, textures, sounds and shaders. Reading files and decoding them
 * goes through Prepared, and the finishing steps then build textures and node trees and put them
 * on the shelves. A caller can load at once or order things beforehand with want; both use the
 * same Prepared entries, so a load that comes early joins the work already begun. Of a model one
 * tree is kept and copies are given out, while the other kinds are shared themselves. The first
 * model, texture or want of a new scene drops what a pack has replaced.
 */
#include "platform/assets.h"
#include "platform/background.h"
#include "platform/files.h"
#include "platform/frame.h"
#include "platform/kept.h"
#include "platform/model.h"
#include "platform/packed_picture.h"
#include "platform/print.h"
#include "platform/render.h"
#include "platform/scene.h"
#include "platform/sound_file.h"
#include "platform/window.h"

#include <algorithm>
#include <atomic>
#include <mutex>
#include <set>
#include <unordered_map>

// Everything is loaded in two steps: first what any thread can do, once for each path, whoever comes first; then
// textures and nodes, which belong to the main thread.

namespace {

// Makes one result for each path, whichever thread asks. The mutex guards only the map and the
// results, not the making, so a slow file holds up nobody but those who want the same one.
template <class T> class Prepared {
public:
    using Make = std::shared_ptr<T> (*)(const std::string& path);
    explicit Prepared(Make make) : _make(make) {}

    std::shared_ptr<T> get(const std::string& path) {
        // A share of its own: used_up may erase the entry while this thread is still making or
        // waiting.
        std::shared_ptr<Place> place;
        {
            const std::lock_guard lock(_mutex);
            auto& known = _places[path];
            if (!known) known = std::make_shared<Place>();
            place = known;
        }
        std::call_once(place->once, [&] { place->made = _make(path); });    // whoever comes second waits
        // Locked again, because used_up may be taking the result away at this moment.
        const std::lock_guard lock(_mutex);
        return place->made;
    }

    // The main thread has made its own of it: nobody needs to read the file again. Failed ones may be tried anew.
    void used_up(const std::string& path, bool failed) {
        const std::lock_guard lock(_mutex);
        const auto found = _places.find(path);
        if (found == _places.end()) return;
        // Erasing gives the next get a fresh once_flag and so a new attempt. Clearing only the
        // result leaves the flag spent: a later get then returns null without reading, which is
        // why callers look on the shelves first.
        if (failed) _places.erase(found);
        else found->second->made = nullptr;
    }

private:
    struct Place { std::once_flag once; std::shared_ptr<T> made; };
    const Make _make;
    std::mutex _mutex;
    std::map<std::string, std::shared_ptr<Place>> _places;
};

using Images = std::vector<Image>;
// std::less<> lets a string_view be looked up without making a string of it. The order of the keys
// also puts all paths with the same beginning side by side, which the walks from lower_bound rely
// on.
template <class T> using ByPath = std::map<std::string, T, std::less<>>;

// Layers are numbered pictures in one folder, whose path ends in "/".
std::vector<std::string> pictures_of(const std::string& path) {
    if (!path.ends_with('/')) return {path};
    const auto numbered = [&](int layer) {
        const std::string png = path + format("%d.png", layer), jpg = path + format("%d.jpg", layer);
        return files::exists(png) ? png : files::exists(jpg) ? jpg : "";
    };
    std::vector<std::string> layers;
    // Counts up to the first gap. With 0.png, 1.jpg and 3.png there are two layers, and the look
    // one further on finds 3.png and warns that 2.png is missing.
    for (std::string file; !(file = numbered(int(layers.size()))).empty();) layers.push_back(file);
    if (!numbered(int(layers.size()) + 1).empty()) warn("%s%d.png is missing, and so are the pictures after it", path.c_str(), int(layers.size()));
    if (layers.empty()) warn("Pictures %s0.png and following are missing", path.c_str());
    return layers;
}

std::shared_ptr<Images> read_images(const std::string& path) {
    const auto images = std::make_shared<Images>();
    for (const std::string& file : pictures_of(path)) images->push_back(load_image(file));
    // A lone picture without width counts as failed, so that callers need to test only for null.
    // Among several layers it is let through.
    return images->empty() || (images->size() == 1 && !images->front().width()) ? nullptr : images;
}

// By their names: normals, roughness and what else is a number stay exact.
Holds held_by(std::string_view path) {
    const auto has = [&](std::string_view part) { return path.find(part) != path.npos; };
    const bool on_things = path.starts_with("assets/tex/") || path.starts_with("assets/models/");
    // The order decides where several parts fit: "assets/tex/wall_nor.png" holds SLOPES, but with
    // "hair" anywhere in the path it holds NUMBERS. Whatever lies outside the two folders is
    // NUMBERS too.
    return !on_things || has("_detail") || has("_rough") || has("hair") ? NUMBERS : has("_nor") ? SLOPES : COLORS;
}

std::shared_ptr<Texture> made_of(const std::string& path, const Images& images) {
    if (path.ends_with('/')) return texture_layers(images, held_by(path));
    const bool on_things = path.starts_with("assets/tex/") || path.starts_with("assets/models/");
    // The function gets its own copy of the path, since the caller's string may be gone by the
    // time it is called.
    return on_things ? texture_on_things(images.front(), held_by(path), [path] { return load_image(path); }) : texture(images.front());
}

// Declared ahead because Shelves needs its address, while its body needs the shelves.
std::shared_ptr<Model> read_model_and_pictures(const std::string& path);

// Kept for the whole run, and on purpose never taken down: by then the scene and the graphics card are gone.
struct Shelves {
    Prepared<Images> images{read_images};
    Prepared<Model> model_files{read_model_and_pictures};
    Prepared<Sound> sound_files{read_sound};

    ByPath<std::unique_ptr<Node>> models;
    ByPath<std::shared_ptr<Texture>> textures;
    // No pack is noted for sounds and shaders, so a new scene leaves them as they are.
    ByPath<std::shared_ptr<Sound>> sounds;
    ByPath<std::shared_ptr<Shader>> shaders;
    ByPath<std::shared_ptr<std::atomic<bool>>> wanted;    // true: only the main thread's part is left
    std::set<std::string, std::less<>> failed;
    ByPath<int> packs;                                    // out of which one a texture or model came
    ByPath<std::vector<std::string>> worn;                // by model: its pictures
    std::set<std::string> without_looks;                  // models that are only drawn
    // The id of the scene that forget_replaced last saw, 0 for none.
    int64_t scene = 0;
};
Shelves& shelves = *new Shelves;

std::shared_ptr<Model> read_model_and_pictures(const std::string& path) {
    auto model = read_model(path);
    // The pixels are decoded here, on the reading thread, and stay in images. When finish asks for
    // the texture later, only the main thread's work remains.
    if (model)
        for (const Model::Picture& picture : model->pictures)
            if (!picture.path.empty()) shelves.images.get(picture.path);
    return model;
}

void fail(std::string_view path) { shelves.failed.emplace(path); }

// A folder of layers is judged by its first picture.
int pack_of(const std::string& path) { return files::pack_of(path.ends_with('/') ? path + "0.png" : path); }

// A pack may have replaced files that were loaded before. What is in use stays as it is; the next scene gets the new ones.
// Nor can it use what was only drawn.
void forget_replaced() {
    const int64_t now = scene::current() ? scene::current()->id : 0;
    // Goes on only when the scene differs from the one at the last call, so all later calls in a
    // scene cost one comparison.
    if (std::exchange(shelves.scene, now) == now) return;
    std::set<std::string> replaced = std::exchange(shelves.without_looks, {});
    for (const auto& [path, pack] : shelves.packs)
        if (pack_of(path) != pack) replaced.insert(path);
    // The materials of a kept model hold its old textures, so a model has to go together with any
    // picture it wears.
    for (const auto& [model, pictures] : shelves.worn)
        if (std::any_of(pictures.begin(), pictures.end(), [&](const std::string& path) { return replaced.contains(path); })) replaced.insert(model);
    // A path is on one kind of shelf only, and erasing it from the others does nothing. Textures
    // still in use live on through their holders' shared pointers. The Prepared entries are erased
    // as if failed, or their spent flags would keep the files from being read again.
    for (const std::string& path : replaced) {
        shelves.packs.erase(path), shelves.worn.erase(path);
        shelves.textures.erase(path), shelves.images.used_up(path, true);
        shelves.models.erase(path), shelves.model_files.used_up(path, true);
    }
}

std::unique_ptr<Node> node_of(const Model::Part& part, const Model& model) {
    std::unique_ptr<Node> node;
    if (part.kind == Model::Part::PLAIN) node = std::make_unique<Node>();
    if (part.kind == Model::Part::VISUAL) {
        auto visual = std::make_unique<Visual>();
        visual->mesh = part.mesh;
        node = std::move(visual);
    }
    if (part.kind == Model::Part::SKELETON) {
        auto skeleton = std::make_unique<Skeleton>();
        skeleton->bones = part.bones;
        skeleton->clips = model.clips;
        node = std::move(skeleton);
    }
    if (part.kind == Model::Part::FOLLOWER) {
        auto follower = std::make_unique<BoneFollower>();
        follower->bone = part.bone;
        node = std::move(follower);
    }
    node->name = part.name;
    node->position = part.position;
    node->rotation = angles(basis(part.rotation));
    node->scale = part.scale;
    return node;
}

// A picture gets a special treatment only if everything that wears it uses the same slot. One that
// serves as both colour and normals becomes NUMBERS; one that nothing wears passes the first test
// and becomes COLORS.
Holds held_by(const Model& model, int picture) {
    const auto only = [&](Material::Map Material::*slot) {
        return std::all_of(model.wears.begin(), model.wears.end(), [&](const Model::Wears& worn) { return worn.picture != picture || worn.slot == slot; });
    };
    return only(&Material::picture) ? COLORS : only(&Material::normals) ? SLOPES : NUMBERS;
}

// The main thread's part of a model. True when it is done: one texture a call, since each can take milliseconds.
bool finish(Model& model) {
    // The number of textures made so far is also the index of the next picture, so the work can
    // stop and go on between frames. With three pictures, three calls return false and the fourth
    // builds the tree.
    if (model.textures.size() < model.pictures.size()) {
        Model::Picture& picture = model.pictures[model.textures.size()];
        if (!picture.path.empty()) model.textures.push_back(load_texture(picture.path));
        else if (const int number = int(model.textures.size()); !picture.image.width()) model.textures.push_back(nullptr);
        else model.textures.push_back(texture_on_things(picture.image, held_by(model, number), [path = model.path, number] { return picture_in(path, number); }));
        // Lets go of the pixels now rather than when the whole model is done.
        picture.image = Image();
        return false;
    }
    // An entry without a slot names a shader instead of a picture.
    for (const Model::Wears& worn : model.wears)
        if (worn.slot) worn.material.get()->*worn.slot = model.textures[size_t(worn.picture)];
        else worn.material->shader = load_shader(worn.shader);

    auto top = std::make_unique<Node>();
    // Without a slash rfind gives npos, and adding 1 wraps round to 0, the start of the path.
    // "assets/models/a.near.glb" becomes "a.near", as only the last ending is cut off.
    const size_t slash = model.path.rfind('/') + 1;
    top->name = model.path.substr(slash, model.path.rfind('.') - slash);
    std::vector<Node*> nodes;
    for (const Model::Part& part : model.parts) {
        // Parents must stand before their children in parts, since nodes holds only what has been
        // made so far. A negative parent means the top.
        Node* const parent = part.parent < 0 ? top.get() : nodes[size_t(part.parent)];
        nodes.push_back(parent->add(node_of(part, model)));
        // The cast is unchecked: a skinned part has to be a VISUAL directly below its SKELETON.
        if (part.skinned) static_cast<Visual*>(nodes.back())->skeleton = static_cast<Skeleton*>(parent);
    }
    shelves.models[model.path] = std::move(top);
    shelves.packs[model.path] = pack_of(model.path);
    auto& worn = shelves.worn[model.path];
    for (const Model::Picture& picture : model.pictures) worn.push_back(picture.path);
    // Prepared lets go of the model here; the shared pointer of whoever called keeps it alive
    // until the return.
    shelves.model_files.used_up(model.path, false);
    return true;
}

const Node* model_at(const std::string& path) {
    forget_replaced();
    if (const auto known = shelves.models.find(path); known != shelves.models.end()) return known->second.get();
    const auto model = shelves.model_files.get(path);
    if (!model) {
        shelves.model_files.used_up(path, true);
        return fail(path), nullptr;
    }
    // Works on the same Model as the background's hand_over, so it goes on from the texture
    // reached there and doesn't start afresh.
    while (!finish(*model)) {}
    return shelves.models[path].get();
}

std::shared_ptr<Texture> keep(const std::string& path, std::shared_ptr<Texture> made) {
    made->path = path;
    shelves.packs[path] = pack_of(path);
    // The texture is made, so the decoded pixels needn't stay in memory.
    shelves.images.used_up(path, false);
    return shelves.textures[path] = std::move(made);
}

// The main thread's part of a picture. True when it is done: one layer a call.
bool finish(const std::string& path, std::shared_ptr<Texture>& begun) {
    // Only folders are spread over several calls; a single picture is made in one go. A folder
    // that failed also goes to load_texture, which notes the failure.
    const auto images = path.ends_with('/') ? shelves.images.get(path) : nullptr;
    if (!images) return load_texture(path), true;
    if (!begun) begun = begin_layers(*images, held_by(path));
    if (more_layers(*begun, *images)) return false;
    keep(path, std::move(begun));
    return true;
}

// A class of the game's own becomes the nearest kind that the platform knows.
template <class Kind> std::unique_ptr<Node> twin_as(const Node& node) {
    const auto* from = dynamic_cast<const Kind*>(&node);
    if (!from) return nullptr;
    auto twin = std::make_unique<Kind>();
    kept(*twin) = kept(const_cast<Kind&>(*from));
    // For Visual and the kinds derived from it the Visual part is copied as well; twin_of adds
    // what belongs to Node.
    if constexpr (std::is_base_of_v<Visual, Kind>) kept(static_cast<Visual&>(*twin)) = kept(static_cast<Visual&>(const_cast<Kind&>(*from)));
    return twin;
}

std::unique_ptr<Node> twin_of(const Node& from, std::unordered_map<const Node*, Node*>& twins) {
    std::unique_ptr<Node> twin;
    // The first kind that fits wins, and dynamic_cast also accepts derived classes, so a base must
    // stand after the kinds derived from it. Node comes last and fits everything, so there is
    // always a twin.
    for (const auto make : {twin_as<Skeleton>, twin_as<BoneFollower>, twin_as<Emitter>, twin_as<FloatingText>, twin_as<Visual>, twin_as<Light>, twin_as<Body>, twin_as<Shape>, twin_as<Node>})
        if (!twin) twin = make(from);
    kept(*twin) = kept(const_cast<Node&>(from));
    for (const auto& [key, value] : from.marks()) twin->mark(key, value);
    // Remembers who became whom, so that copy_of can turn links between the originals into links
    // between the twins.
    twins[&from] = twin.get();
    for (const Node* child : from.children())
        if (!child->retired()) twin->add(twin_of(*child, twins));
    return twin;
}

}  // namespace

std::unique_ptr<Node> load_model(std::string_view path) {
    const Node* const model = model_at(std::string(path));
    return model ? copy_of(*model) : nullptr;
}

std::unique_ptr<Node> copy_of(const Node& model) {
    std::unordered_map<const Node*, Node*> twins;
    auto copy = twin_of(model, twins);
    // Links are set in a second round, because a visual may be copied before the skeleton it
    // follows.
    for (const auto& [from, to] : twins) {
        if (auto* visual = dynamic_cast<Visual*>(to)) {
            Skeleton* const skeleton = static_cast<const Visual*>(from)->skeleton.get();
            const auto own = twins.find(skeleton);
            // A skeleton inside the copied tree is replaced by its twin. One outside it, or none
            // at all, is taken over as it is.
            visual->skeleton = own == twins.end() ? skeleton : static_cast<Skeleton*>(own->second);
        }
        if (auto* skeleton = dynamic_cast<Skeleton*>(to))
            for (int bone = 0; skeleton->bones && bone < int(skeleton->bones->size()); ++bone)
                skeleton->set_pose(bone, static_cast<const Skeleton*>(from)->pose(bone));
    }
    return copy;
}

std::shared_ptr<Texture> load_texture(std::string_view path_) {
    const std::string path(path_);
    forget_replaced();
    if (const auto known = shelves.textures.find(path); known != shelves.textures.end()) return known->second;
    const auto images = shelves.images.get(path);
    // The entry is erased so that a later call tries the file again, and the failure is noted for
    // progress.
    if (!images) return shelves.images.used_up(path, true), fail(path), nullptr;
    return keep(path, made_of(path, *images));
}

std::shared_ptr<Sound> load_sound(std::string_view path_) {
    const std::string path(path_);
    if (const auto known = shelves.sounds.find(path); known != shelves.sounds.end()) return known->second;
    const auto sound = shelves.sound_files.get(path);
    shelves.sound_files.used_up(path, !sound);
    if (!sound) return fail(path), nullptr;
    return shelves.sounds[path] = sound;
}

std::shared_ptr<Shader> load_shader(std::string_view name) {
    if (const auto known = shelves.shaders.find(name); known != shelves.shaders.end()) return known->second;
    const std::string path = "shaders/" + std::string(name) + ".glsl";
    auto text = files::read(path);
    if (!text) return warn("Shader %s is missing", path.c_str()), nullptr;
    const auto shader = std::make_shared<Shader>();
    shader->name = name;
    shader->text = std::move(*text);
    return shelves.shaders[shader->name] = shader;
}

void assets::want(const std::vector<std::string>& paths, bool awaited) {
    forget_replaced();
    for (const std::string& path : paths) {
        // An awaited path is queued again even if it was wanted before, to get ahead. Both jobs
        // share one Prepared entry, so the file is still read once, and the later hand_over finds
        // the thing loaded.
        if (loaded(path) || (!awaited && shelves.wanted.contains(path))) continue;
        const auto worked = shelves.wanted[path] = std::make_shared<std::atomic<bool>>(false);
        // Otherwise a new attempt would count as finished from the start.
        shelves.failed.erase(path);
        const bool model = path.ends_with(".glb"), sound = path.ends_with(".ogg");
        const auto read = [=] {
            if (model) shelves.model_files.get(path);
            else if (sound) shelves.sound_files.get(path);
            else shelves.images.get(path);
            *worked = true;
        };
        // Returning false asks to be called again in a later turn. `begun` carries half-filled
        // layers from one call to the next, which is why the function is mutable.
        const auto hand_over = [=, begun = std::shared_ptr<Texture>()]() mutable {
            if (loaded(path)) {}                                          // somebody could not wait
            else if (sound) load_sound(path);
            else if (!model) {
                if (!finish(path, begun)) return false;
            } else if (const auto file = shelves.model_files.get(path); file && !finish(*file)) return false;
            else model_at(path);
            shelves.wanted.erase(path);
            return true;
        };
        background::run(read, hand_over, awaited);
    }
}

float assets::progress(std::string_view path) {
    if (loaded(path) || shelves.failed.contains(path)) return 1;
    const auto wanted = shelves.wanted.find(path);
    // There are no finer steps: 0.5 means that the reading is over and the main thread's part is
    // not.
    return wanted != shelves.wanted.end() && *wanted->second ? 0.5f : 0;
}

bool assets::loaded(std::string_view path) {
    return shelves.models.contains(path) || shelves.textures.contains(path) || shelves.sounds.contains(path);
}

void assets::only_drawn(std::string_view beginning) {
    if (!window::open()) return;
    for (auto at = shelves.models.lower_bound(beginning); at != shelves.models.end() && at->first.starts_with(beginning); ++at) {
        for (const Visual* visual : at->second->all<Visual>())
            if (visual->mesh) render::forget_looks(*visual->mesh);
        // Noted so that forget_replaced drops the model at the next scene, where its looks may be
        // needed again.
        shelves.without_looks.insert(at->first);
    }
}

void assets::only_drawn(const Node& top) {
    if (!window::open()) return;
    std::map<std::shared_ptr<Mesh>, long> worn;
    for (const Visual* visual : top.all<Visual>())
        if (visual->mesh && visual->mesh->path.empty()) ++worn[visual->mesh];
    // Nobody else has the mesh if its holders are just the visuals counted here and the key in
    // this map. Two visuals make a use_count of 3; a fourth holder keeps its looks.
    for (const auto& [mesh, times] : worn)
        if (mesh.use_count() == times + 1) render::forget_looks(*mesh);
}

void assets::only_drawn(Mesh& mesh) {
    if (!window::open()) return;
    render::forget_looks(mesh);
    if (mesh.shadow) render::forget_looks(*mesh.shadow);
}

void assets::forget_unseen(std::string_view beginning) {
    for (auto at = shelves.textures.lower_bound(beginning); at != shelves.textures.end() && at->first.starts_with(beginning);) {
        // A count of 1 is the shelf's own.
        const bool seen = at->second.use_count() > 1;
        // Comes before the erasing below, which would end the string that at->first refers to.
        if (!seen) shelves.packs.erase(at->first), shelves.images.used_up(at->first, true);
        at = seen ? std::next(at) : shelves.textures.erase(at);
    }
}

bool assets::refresh(std::string_view path) {
    const auto worn = shelves.textures.find(path);
    if (worn == shelves.textures.end()) return false;
    // Reads directly and not through Prepared, whose flag for this path is already spent.
    const auto images = read_images(worn->first);
    // The texture is changed in place, so whoever holds it sees the new picture without being
    // told.
    if (images) renew(*worn->second, *made_of(worn->first, *images));
    return images != nullptr;
}

bool assets::refreshes(std::string_view path) {
    static std::string half;                               // read so far
    static Images images;
    // Only one path can be half read at a time; asking for another throws away the layers
    // collected so far.
    if (half != path) half = path, images.clear();
    const std::vector<std::string> files = pictures_of(half);
    // With three layers the first two calls each read one and return true. The third reads the
    // last, renews the texture and returns false.
    if (images.size() < files.size()) images.push_back(load_image(files[images.size()]));
    if (images.size() < files.size()) return true;
    const auto worn = shelves.textures.find(path);
    if (worn != shelves.textures.end() && !images.empty() && images.front().width()) renew(*worn->second, *made_of(half, images));
    half.clear(), images.clear();
    return false;
}

void assets::aside(std::function<void()> work, Node* owner, std::function<void()> then) {
    // A null handle could mean that no owner was given or that it is gone. `owned` tells them
    // apart: without an owner `then` runs in any case.
    background::run(std::move(work), [owned = owner != nullptr, owner = Handle<Node>(owner), then = std::move(then)] {
        if (!owned || owner) then();
        return true;
    }, true);
}

void frame::finish_loads() { background::finish_some(); }
