/*
 * Loads the street's models once, on first use, and places copies of them in batches.
 * Batcher::add() looks a model up on the shelf and files its place under a cell of 100 m; build()
 * turns each open cell into one node below a parent. From then on the copies belong to the node,
 * and the cell only points to it. That is why hide(), show() and the ranges have an effect only on
 * what is built or adopted.
 */
#include "core/kit.h"

#include "core/settings.h"

#include "platform/assets.h"
#include "platform/print.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float CELL = 100;              // m
constexpr float FADE = 20;               // m over which things appear
constexpr float HIDDEN = 1 / 8192.0f;    // scale of what is gone; a power of two, so that it comes back as it was
constexpr float BELOW = 50;              // m
constexpr float NEAR = 58;               // m: to where a model stands that has a plainer one
constexpr float FAR = NEAR - FADE;       // m: from where that does, so that it is whole before the other fades, or both were ghosts

struct Shelf {
    Kit::Meshes meshes;
    Kit::Places places;
};

Shelf& shelf() {
    static Shelf open = [] {
        Shelf s;
        for (const auto& [name, prefix] : {std::pair{"kit", ""}, {"t549_citykit", "t549:"}}) {
            // The file's nodes go at the end of each pass; the meshes live on through their shared
            // pointers.
            const std::unique_ptr<Node> file = Kit::load_glb(name);
            if (!file) continue;
            for (const Visual* thing : file->all<Visual>()) {
                s.meshes[prefix + thing->name] = thing->mesh;
                if (const Transform place = Kit::_local_to(file.get(), thing); place != Transform{}) s.places[prefix + thing->name] = place;
            }
        }
        // From afar the avenues' palms look like those of the parks.
        if (const auto far = s.meshes.find("t549:TreeRoyalPalmLod"); far != s.meshes.end()) s.meshes["RoyalPalmLod"] = far->second;
        return s;
    }();
    return open;
}

void resize(const Batcher::Placed& thing, float by, float lift) {
    for (const auto& [cell, index] : {std::pair{thing.cell, thing.index}, {thing.far, thing.far_index}}) {
        Visual* const node = cell ? cell->node.get() : nullptr;
        if (!node || index < 0 || index >= int(node->copies.size())) continue;
        Transform& copy = node->copies[size_t(index)];
        copy.basis = scaled(copy.basis, {by, by, by});
        copy.origin.y += lift;
    }
}

}  // namespace

std::unique_ptr<Node> Kit::load_glb(std::string_view name) { return load_model("assets/models/" + std::string(name) + ".glb"); }
Kit::Meshes& Kit::meshes() { return shelf().meshes; }
Kit::Places& Kit::xforms() { return shelf().places; }

Transform Kit::_local_to(const Node* root, const Node* node) {
    Transform place;
    // Goes up from the node and puts each parent's place in front: for root > A > B the result is
    // A * B. The root's own place is left out.
    for (; node && node != root; node = node->parent()) place = node->local_place() * place;
    return place;
}

Batcher::Placed Batcher::add(std::string_view model, const Transform& at, float range, bool shadow) {
    const auto thing = [&](std::string_view name, float to, bool casts, float from) -> Placed {
        const auto mesh = Kit::meshes().find(name);
        if (mesh == Kit::meshes().end()) return {};
        const auto place = Kit::xforms().find(name);
        return add_mesh(name, mesh->second, place == Kit::xforms().end() ? at : at * place->second, to, casts, from);
    };
    // A palm with a range of 200 m gets its plainer model from 38 to 200 m and its full one up to
    // 58 m, so both stand between 38 and 58 m. Without a "Lod" model the full one keeps the whole
    // range.
    const Placed far = thing(std::string(model) + "Lod", range, false, FAR);
    Placed placed = thing(model, far ? std::min(range, NEAR) : range, shadow, 0);
    placed.far = far.cell, placed.far_index = far.index;
    return placed;
}

Batcher::Placed Batcher::add_mesh(std::string_view key, std::shared_ptr<Mesh> mesh, const Transform& at, float range, bool shadow, float from) {
    // Rounds down, not towards zero: x = 99 falls into cell 0, 101 into cell 1 and -1 into cell
    // -1. Otherwise the cells on both sides of zero would merge into one of double width.
    const std::string cell = format("%.*s|%d|%d", int(key.size()), key.data(), int(std::floor(at.origin.x / CELL)),
                                    int(std::floor(at.origin.z / CELL)));
    auto& open = _open[cell];
    // Whoever comes first in a cell sets its mesh, range and shadow; for later copies under the
    // same key these arguments are ignored.
    if (!open) open = std::make_shared<Cell>(Cell{cell, std::move(mesh), {}, from, range, shadow, {}});
    open->copies.push_back(at);
    return {open, int(open->copies.size()) - 1};
}

int Batcher::build(Node* parent) {
    // Only cell->key gets the "+", so a second "Bench|3|-2" is built as "Bench|3|-2+" and must be
    // asked for under that key in placed().
    for (auto& [key, cell] : _open) {
        while (_built.contains(cell->key)) cell->key += "+";         // a later pass placed the same thing in the same cell
        std::string name = cell->key;
        for (char& letter : name)
            if (letter == '|' || letter == ':') letter = '_';
        auto node = std::make_unique<Visual>();
        node->name = name;
        node->mesh = cell->mesh;
        node->copies = std::move(cell->copies);
        node->shadow = cell->shadow ? Visual::CASTS : Visual::NONE;
        // adopt() restores the cell from these marks. They hold the unscaled distances, so that a
        // scale is not applied twice.
        node->mark("batch", cell->key);
        node->mark("range", cell->range);
        if (cell->from > 0) node->mark("from", cell->from);
        cell->copies.clear();
        cell->node = parent->add(std::move(node));
        _built[cell->key] = cell;
        _apply_range(*cell);
    }
    const int made = int(_open.size());
    _open.clear();
    return made;
}

void Batcher::adopt(Node* parent) {
    for (Node* node : parent->children()) {
        auto* const visual = dynamic_cast<Visual*>(node);
        if (!visual || !visual->has_mark("batch")) continue;
        const auto key = visual->marked<std::string>("batch");
        auto& cell = _built[key] = std::make_shared<Cell>();
        *cell = {key, visual->mesh, {}, visual->marked("from", 0.0f), visual->marked("range", 0.0f), visual->shadow != Visual::NONE, visual};
        _apply_range(*cell);
    }
}

Batcher::Placed Batcher::placed(std::string_view key, int index) const {
    const auto found = _built.find(key);
    // The index isn't checked here, and `far` stays empty: hiding this one leaves a plainer model
    // in its own cell standing.
    return found == _built.end() ? Placed{} : Placed{found->second, index};
}

void Batcher::set_range_scale(float k) {
    _scale = k;
    // A changed `veg` reaches built cells only through this call, as it is read in _apply_range().
    for (auto& [key, cell] : _built) _apply_range(*cell);
}

void Batcher::_apply_range(Cell& cell) const {
    Visual* const node = cell.node.get();
    if (!node || cell.range <= 0) return;
    constexpr std::string_view TREES[] = {"palm", "t549:Tree", "RoyalPalm"};
    // With `veg` at 50 and a scale of 0.5, a palm's range of 100 m becomes 25 m. A full model that
    // was cut to 58 m isn't above NEAR and heeds the scale alone.
    const bool tree = std::any_of(std::begin(TREES), std::end(TREES), [&](std::string_view name) { return cell.key.starts_with(name); });
    // One that has a plainer model loses that alone, so that there is no gap between the two.
    node->to = cell.range * _scale * (tree && cell.range > NEAR ? Settings::get_v("veg") / 100 : 1);
    node->from = cell.from * _scale;
    node->fade = FADE * _scale;
}

void Batcher::hide(const Placed& thing) { resize(thing, HIDDEN, -BELOW); }
void Batcher::show(const Placed& thing) { resize(thing, 1 / HIDDEN, BELOW); }
