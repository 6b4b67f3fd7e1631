/*
 * Builds an item for each prop in the plan, gives it a batched picture and an unmoving solid, and
 * finds it again by place or by shape. build_props and plant both go through _set_up, whose item
 * _register files under its index in items, in a grid of 8 m cells and as a mark on its shapes.
 * Blows arrive with a body, a shape or a point, and item_of and near turn these back into indices.
 */
#include "city/world.h"
#include "core/marks.h"
#include "effects/breakables.h"
#include "effects/breakables_kinds.h"

#include <algorithm>
#include <cmath>

// Where the street's things stand, and how they are found again.

namespace {

// floor, not a cast: at 8 m, x = -3 belongs to cell -1, and a cast would put it into 0 along with
// +3.
std::pair<int, int> cell(Vec3 p, float size) { return {int(std::floor(p.x / size)), int(std::floor(p.z / size))}; }

// The kit's models of a thing. Palms are put together, in three builds.
std::vector<std::string> models_of(const std::string& kind, int number) {
    if (kind != "Palm") return {kind};
    const std::string build = std::to_string(number % 3);
    return {"palm:Trunk" + build, "palm:Skirt" + build, "palm:Crown" + build, "palm:Nuts" + build};
}

}  // namespace

Breakables* Breakables::I = nullptr;
int Breakables::MAX_DEBRIS = 40;

Breakables::Breakables() { I = this; }

Breakables::~Breakables() {
    if (I == this) I = nullptr;
}

// items.size() serves as the bookmark, so each call goes on where the last one stopped: with 100
// planned props and 102 items, the next is planted[2].
bool Breakables::build_props(const World& world, size_t most) {
    const std::vector<Layout::Prop>&planned = world.L.props, &planted = world.more_props;
    const size_t all = planned.size() + planted.size();
    for (; most > 0 && items.size() < all; --most) _set_up(world, items.size() < planned.size() ? planned[items.size()] : planted[items.size() - planned.size()]);
    return items.size() < all;
}

// Wants build_props to have finished: an item added in between would move its bookmark, and one
// planned prop would be passed over.
void Breakables::plant(World& world, const Layout::Prop& prop) {
    world.more_props.push_back(prop);
    _set_up(world, prop);
}

void Breakables::_set_up(const World& world, const Layout::Prop& prop) {
    const BreakableKind& kind = breakable_kind(prop.kind);
    Item item;
    item.kind = item.key = prop.kind;
    item.base = {prop.p.x, world.ground_base(prop.p.x, prop.p.y), prop.p.y};
    item.pos = item.base + UP * std::min(kind.solid.y / 2, 1.2f);
    item.hp = kind.hp;
    item.r = std::max(kind.solid.x, kind.solid.z) / 2;
    constexpr float CROOKED = 0.1f;              // rad, at most: parasols stick in the sand, each its own way
    const bool leans = prop.kind.starts_with("BeachUmbrella");
    // The lean comes from the place, so a parasol stands the same way at every start.
    item.mxf = {basis(Vec3{leans ? CROOKED * std::sin(prop.p.x * 37) : 0, prop.h, leans ? CROOKED * std::sin(prop.p.y * 37) : 0}), item.base};
    for (const std::string& model : models_of(prop.kind, int(items.size()))) {
        const auto mesh = Kit::meshes().find(model);
        // Without this model the thing still gets its solid and its index; build_props counts on
        // one item per prop.
        if (mesh == Kit::meshes().end()) continue;
        const auto own = Kit::xforms().find(model);
        const Transform at = own == Kit::xforms().end() ? item.mxf : item.mxf * own->second;
        item.ab = item.parts.empty() ? mesh->second->box() : joined(item.ab, mesh->second->box());
        item.parts.push_back({mesh->second, at, batch.add(model, item.mxf, kind.range)});
    }
    Transform solid = item.mxf;
    solid.origin = item.base + UP * (kind.solid.y / 2);
    item.shapes.push_back(_add_shape(item.base, LAYER, Solid::box(kind.solid), solid));
    _register(std::move(item));
}

std::vector<int> Breakables::near(Vec3 at, float radius) const {
    std::vector<int> found;
    // Items are filed by their foot, so the search goes 4 m wider than the radius; the widest
    // thing, a lawn bed, has r = 2.15.
    const auto [x0, z0] = cell(at - Vec3{radius + 4, 0, radius + 4}, 8);
    const auto [x1, z1] = cell(at + Vec3{radius + 4, 0, radius + 4}, 8);
    for (int x = x0; x <= x1; ++x)
        for (int z = z0; z <= z1; ++z) {
            const auto here = _grid.find({x, z});
            if (here == _grid.end()) continue;
            for (const int i : here->second) {
                const Item& item = items[i];
                if (!item.broken && length(level(item.base - at)) <= radius + item.r && std::abs(item.pos.y - at.y) <= 3) found.push_back(i);
            }
        }
    return found;
}

std::vector<std::pair<Vec2, float>> Breakables::footprints() const {
    std::vector<std::pair<Vec2, float>> all;
    for (const Item& item : items)
        if (!item.broken) all.push_back({xz(item.base), item.r - 0.2f});
    return all;
}

Shape* Breakables::_add_shape(Vec3 base, uint32_t layer, const Solid& solid, const Transform& at) {
    const auto [x, z] = cell(base, 64);
    Handle<Body>& known = _bodies[{x, z, layer}];
    Body* body = known.get();
    if (!body) {
        known = body = add<Body>("Props");
        body->moves = Body::NEVER;
        // Set before shapes are added, because their places are worked out from it.
        body->position = {float(x) * 64 + 32, 0, float(z) * 64 + 32};
        body->layer = layer;
        body->mask = 0;
        body->mark("brk_body");
    }
    Shape* const shape = body->add_shape("", solid);
    shape->set_local(inverse(body->local_place()) * at);
    return shape;
}

int Breakables::_register(Item item) {
    const int index = int(items.size());
    // The marks need the index it is about to get, and the grid needs item.base, so both come
    // before the move.
    for (Shape* shape : alive(item.shapes)) shape->mark(marks::BRK, index);
    _grid[cell(item.base, 8)].push_back(index);
    items.push_back(std::move(item));
    return index;
}

int Breakables::item_of(const Body* body, const Shape* shape, Vec3 at) const {
    // A mark also answers for a broken thing, so whoever uses the index must test broken; the
    // search by place below finds only unbroken ones less than 2 m off.
    if (shape && shape->has_mark(marks::BRK)) return shape->marked(marks::BRK, -1);
    if (!body || !body->marked("brk_body") || !somewhere(at)) return -1;
    int nearest = -1;
    float least = 2;
    for (const int i : near(at, 2))
        if (const float far = length(level(items[i].base - at)); far < least) least = far, nearest = i;
    return nearest;
}

Breakables::Stats Breakables::body_stats() const {
    Stats stats{int(items.size())};
    for (const auto& [where, body] : _bodies)
        if (const Body* const there = body.get()) ++stats.bodies, stats.shapes += int(there->children().size());
    return stats;
}
