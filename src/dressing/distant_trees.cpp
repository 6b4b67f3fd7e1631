// From the air small things begin near by, or there would be too many of them. A city without trees would look bald, so theirs
// are drawn once more, as far as the eye reaches, while somebody flies.
#include "dressing/passes.h"

#include "city/world.h"
#include "effects/breakables.h"

#include "platform/view.h"
#include "platform/visual.h"

#include <algorithm>
#include <map>

namespace {

constexpr float CELL = 100, FROM = 90;           // m: of trees in one node; to where the others stand for sure
constexpr std::string_view PALMS[] = {"Palm", "Coconut", "Sabal"};

class Grove {
public:
    explicit Grove(Node& all) : all(all) {}

    void tree(const std::shared_ptr<Mesh>& mesh, const Transform& at) {
        Visual*& cell = _cells[{mesh.get(), int(std::floor(at.origin.x / CELL)), int(std::floor(at.origin.z / CELL))}];
        if (!cell) {
            cell = all.add<Visual>("Trees");
            cell->mesh = mesh;
            cell->shadow = Visual::NONE;
            cell->from = FROM;
        }
        cell->copies.push_back(at);
    }
    void palm(const Transform& foot, float high) {
        if (_palm != Kit::meshes().end()) tree(_palm->second, foot * Transform{scaled({}, {high, high, high}), {}});
    }

private:
    Node& all;
    std::map<std::tuple<const Mesh*, int, int>, Visual*> _cells;
    const Kit::Meshes::iterator _palm = Kit::meshes().find("PalmFromTheAir");
};

}  // namespace

void distant_trees::apply(World& world) {
    Node* const all = world.add(std::string(NAME));
    all->visible = false;
    Grove grove(*all);
    if (const Breakables* const props = world.child<Breakables>("Breakables"))
        for (const Breakables::Item& item : props->items) {
            if (item.kind.ends_with("Palm")) grove.palm(item.mxf, item.ab.low.y + item.ab.size.y);
            if (!item.kind.ends_with("Tree")) continue;
            for (const Breakables::Part& part : item.parts) grove.tree(part.mesh, part.at);
        }
    for (const Node* node : world.children()) {
        const auto* const trees = dynamic_cast<const Visual*>(node);
        if (!trees || !trees->name.starts_with("t549_Tree") || trees->marked("from", 0.0f) > 0) continue;        // those are the same, seen from afar
        const bool palms = std::any_of(std::begin(PALMS), std::end(PALMS), [&](std::string_view kind) { return trees->name.find(kind) != std::string::npos; });
        for (const Transform& at : trees->copies) palms ? grove.palm(at, trees->mesh->box().size.y) : grove.tree(trees->mesh, at);
    }
}

void distant_trees::show(World& world, bool on) {
    if (Node* const all = world.child(NAME)) all->visible = on && view::has_card();
}
