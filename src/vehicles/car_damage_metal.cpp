#include "vehicles/car_damage.h"

#include "vehicles/car.h"

#include <algorithm>
#include <array>
#include <map>

// Metal bends and is cut apart. A mesh never changes: the car gathers what happens to its own copy, and shows it once a frame.

namespace {

constexpr float DENT_R = 0.95f, DENT_MAX = 0.16f;        // m: how far a dent reaches, and how deep all dents together go
constexpr float BEFORE_WALL = 0.02f;             // m that stay free

// A list of a mesh must not be empty: this triangle is none.
const std::vector<uint32_t> NOTHING{0, 0, 0};

int part_at(const Surface& s, const std::vector<uint32_t>& list, size_t triangle) {
    const bool none = list[triangle] == list[triangle + 1] && list[triangle] == list[triangle + 2];
    return none ? -1 : int(s.uv2[list[triangle]].x * 64);
}

// Takes the triangles of a part out of a list.
std::vector<uint32_t> taken(const Surface& s, std::vector<uint32_t>& list, int id) {
    std::vector<uint32_t> out;
    size_t stay = 0;
    for (size_t i = 0; i + 2 < list.size(); i += 3) {
        if (part_at(s, list, i) == id) out.insert(out.end(), &list[i], &list[i] + 3);
        else if (stay += 3; !out.empty()) std::copy_n(&list[i], 3, &list[stay - 3]);
    }
    if (!out.empty()) list.resize(stay);
    if (!out.empty() && list.empty()) list = NOTHING;
    return out;
}

// A surface of its own with the points that these triangles need. The first list is the finest.
Surface gathered(const Surface& from, const std::vector<std::vector<uint32_t>>& lists) {
    Surface to;
    to.name = from.name;
    to.material = from.material;
    std::vector<uint32_t> number(from.points.size(), UINT32_MAX);
    const auto pick = [&](auto& into, const auto& list, uint32_t point) {
        if (point < list.size()) into.push_back(list[point]);
    };
    for (const std::vector<uint32_t>& list : lists) {
        std::vector<uint32_t>& renumbered = &list == &lists.front() ? to.indices : to.coarser.emplace_back();
        for (const uint32_t point : list) {
            if (number[point] == UINT32_MAX) {
                number[point] = uint32_t(to.points.size());
                pick(to.points, from.points, point), pick(to.normals, from.normals, point), pick(to.tangents, from.tangents, point);
                pick(to.custom, from.custom, point), pick(to.colors, from.colors, point), pick(to.uv, from.uv, point), pick(to.uv2, from.uv2, point);
            }
            renumbered.push_back(number[point]);
        }
        if (renumbered.empty()) renumbered = NOTHING;
    }
    return to;
}

// Sheet metal folds, a hand's breadth apart. What lies close together moves together.
Vec3 fold(Vec3 p) { return {std::sin(19 * p.z + 11 * p.y), std::sin(17 * p.z + 9 * p.x + 1), std::sin(15 * p.x + 13 * p.y + 2)}; }

bool bends(const Node& node) { return !node.name.starts_with("Wheel") && node.name != "Steering"; }

}  // namespace

CarDamage::Sheet* CarDamage::_sheet(Visual* node) {
    if (!node || !node->mesh) return nullptr;
    for (Sheet& sheet : _sheets)
        if (sheet.node.get() == node) return &sheet;
    Sheet& sheet = _sheets.emplace_back(Sheet{node, node->mesh->surfaces(), {}, false, false});
    for (const Surface& s : sheet.now) sheet.whole.push_back(s.points);
    return &sheet;
}

bool CarDamage::is_own(const Visual& node) const {
    return std::any_of(_sheets.begin(), _sheets.end(), [&](const Sheet& sheet) { return sheet.node.get() == &node; });
}

void CarDamage::show() {
    _give_way();
    for (Sheet& sheet : _sheets) _show(sheet);
}

void CarDamage::_show(Sheet& sheet) {
    Visual* const node = sheet.node.get();
    if (!std::exchange(sheet.changed, false) || !node) return;
    const auto mesh = std::make_shared<Mesh>(sheet.now);
    mesh->name = node->mesh->name;
    mesh->shadow = node->mesh->shadow;           // plain enough not to show a dent
    node->mesh = mesh;
}

// What hangs below a lost door bends no more.
void CarDamage::_forget_below(const Node* gone) {
    _give_way();
    _sheets.remove_if([&](Sheet& sheet) {
        const Node* node = sheet.node.get();
        while (node && node != gone) node = node->parent();
        if (node) _show(sheet);
        return node == gone;
    });
}

// A new mesh with all triangles of a part, which leave the old one. They go from its plainer lists, too, or the lost hood
// would be back thirty metres away.
std::unique_ptr<Visual> CarDamage::_cut(Visual* node, int id, const Dress& dress) {
    Sheet* const sheet = _sheet(node);
    if (!sheet) return nullptr;
    std::vector<Surface> surfaces;
    std::vector<std::shared_ptr<Material>> materials;
    for (size_t k = 0; k < sheet->now.size(); ++k) {
        Surface& s = sheet->now[k];
        if (s.uv2.size() != s.points.size() || s.indices.empty()) continue;
        std::vector<std::vector<uint32_t>> lists{taken(s, s.indices, id)};
        bool any = !lists.front().empty();
        for (std::vector<uint32_t>& list : s.coarser) any |= !lists.emplace_back(taken(s, list, id)).empty();
        if (!any) continue;
        surfaces.push_back(gathered(s, lists));
        materials.push_back(dress(node->in_effect(int(k))));
    }
    if (surfaces.empty()) return nullptr;
    sheet->changed = true;
    auto piece = std::make_unique<Visual>();
    piece->mesh = std::make_shared<Mesh>(std::move(surfaces));
    piece->materials = std::move(materials);
    piece->shadow = Visual::NONE;                // the car's own still has it
    piece->detail = node->detail;
    piece->to = node->to;
    return piece;
}

// Panes and lamps stay on what holds them, and go where that goes.
std::vector<Visual*> CarDamage::_cut_in_place(CarPart& part, const Dress& dress) {
    std::vector<Visual*> cut;
    for (const std::string& name : part.nodes) {
        Visual* const node = car.model->child<Visual>(name);
        std::unique_ptr<Visual> piece = _cut(node, part.id, dress);
        if (!piece) continue;
        piece->name = "Dmg_" + part.name;
        cut.push_back(node->add(std::move(piece)));
        part.pieces.push_back(cut.back());
    }
    return cut;
}

// One node that turns about its pivot, with all that belongs to the part. Null: nothing does.
Node* CarDamage::_cut_onto_hinge(CarPart& part, Vec3 pivot, const Dress& dress) {
    if (!part.pieces.empty()) return part.pieces.front().get();
    Node* const piece = car.model->add("Dmg_" + part.name);
    piece->position = pivot;
    for (const std::string& name : part.nodes) {
        Visual* const node = car.model->child<Visual>(name);
        std::unique_ptr<Visual> cut = _cut(node, part.id, dress);
        if (!cut) continue;
        Transform place = node->local_place();
        place.origin -= pivot;
        cut->set_local(place);
        piece->add(std::move(cut));
    }
    if (piece->children().empty()) return piece->retire(), nullptr;
    for (const auto& metal : car.model->child<Visual>("Body")->materials)    // now one sees fenders and wheel wells from within
        if (metal) metal->both_sides = true;
    part.pivot = pivot;
    part.pieces.push_back(piece);
    return piece;
}

void CarDamage::dent(Vec3 world_at, Vec3 world_dir, float amount) {
    const Transform model = car.model->world_place();
    const Vec3 in = inverse(model) * world_at, high = _body.low + _body.size;
    const Vec3 at{std::clamp(in.x, _body.low.x, high.x), std::clamp(in.y, _body.low.y, high.y), std::clamp(in.z, _body.low.z, high.z)};
    _dents.push_back({at, unit(inverse(model.basis) * world_dir), amount});
    touched = true;
}

// A crash dents in several places at once, and the metal has thousands of points: it gives way once a frame.
void CarDamage::_give_way() {
    if (_dents.empty()) return;
    const std::vector<Dent> dents = std::exchange(_dents, {});
    const Transform model = car.model->world_place();
    for (Visual* node : car.model->all<Visual>()) {
        const Node* part = node;                 // of the car, that it belongs to
        while (part->parent() != car.model && part != car.model) part = part->parent();
        if (!node->mesh || !bends(*part)) continue;
        const Transform place = inverse(model) * node->world_place();
        const Box room = place * node->mesh->box();
        const Vec3 far = room.low + room.size;
        std::vector<Dent> here;
        for (const Dent& dent : dents) {
            const Vec3 near{std::clamp(dent.at.x, room.low.x, far.x), std::clamp(dent.at.y, room.low.y, far.y), std::clamp(dent.at.z, room.low.z, far.z)};
            if (length(near - dent.at) < DENT_R) here.push_back(dent);
        }
        if (!here.empty()) _bend(*_sheet(node), place, here);
    }
    _lay_stickers(dents);
}

// Whatever the blow, metal folds towards the middle of the car.
void CarDamage::_bend(Sheet& sheet, const Transform& place, const std::vector<Dent>& dents) {
    const Transform back = inverse(place);
    const Vec3 heart = middle(_body), high = _body.low + _body.size;
    const float roof = high.y - 0.2f, reach = DENT_R / length(place.basis.x);
    const Transform model = car.model->world_place();
    const Vec3 out = inverse(model.basis) * car.out_of_wall();
    for (size_t k = 0; k < sheet.now.size(); ++k) {
        Surface& s = sheet.now[k];
        if (_is_sticker(s)) continue;            // which follows the metal
        std::vector<bool> moved;
        const auto bend = [&](size_t i, const Dent& dent) {
            const Vec3 p = place * s.points[i], off = p - dent.at;
            const float near = 1 - length(off) / DENT_R;
            const Vec3 whole = place * sheet.whole[k][i], inward = level(heart - whole);
            Vec3 way = dent.dir;
            if (length(inward) > 0.01f) {
                way = unit(dent.dir * 0.4f + unit(inward) * 0.6f);
                if (dot(way, inward) < 0) way = unit(inward);
            }
            Vec3 to = p + (way + fold(whole) * 0.45f) * (dent.amount * near * near * (3 - 2 * near) * 0.5f);
            if (whole.y > roof && car.mode != "wreck") to.y = std::max(to.y, whole.y);           // heads are close below
            if (const float deep = length(to - whole); deep > DENT_MAX) to = whole + (to - whole) * (DENT_MAX / deep);
            to = {std::clamp(to.x, std::min(_body.low.x, whole.x), std::max(high.x, whole.x)), std::clamp(to.y, std::min(_body.low.y, whole.y), std::max(high.y, whole.y)),
                  std::clamp(to.z, std::min(_body.low.z, whole.z), std::max(high.z, whole.z))};
            if (const float deep = car.past_wall(model * to); deep > 0 && car.past_wall(model * whole) <= 0) to += out * (deep + BEFORE_WALL);
            s.points[i] = back * to;
            moved.resize(s.points.size());
            moved[i] = true;
        };
        for (const Dent& dent : dents) {
            const Vec3 at = back * dent.at;      // most points are far from it, as the mesh's own space tells
            for (size_t i = 0; i < s.points.size(); ++i)
                if (const Vec3 off = s.points[i] - at; dot(off, off) < reach * reach) bend(i, dent);
        }
        if (moved.empty()) continue;
        _mend_normals(s, moved);
        sheet.changed = true;
    }
}

// Light must see the new folds, yet edges that were soft stay so.
void CarDamage::_mend_normals(Surface& s, const std::vector<bool>& moved) {
    if (s.normals.size() != s.points.size()) return;
    std::vector<Vec3> sums(s.points.size());
    const auto add = [&](const std::vector<uint32_t>& list) {
        for (size_t i = 0; i + 2 < list.size(); i += 3) {
            const uint32_t a = list[i], b = list[i + 1], c = list[i + 2];
            if (!moved[a] && !moved[b] && !moved[c]) continue;
            const Vec3 face = cross(s.points[c] - s.points[a], s.points[b] - s.points[a]);
            for (const uint32_t corner : {a, b, c}) sums[corner] += face;
        }
    };
    add(s.indices);
    for (const auto& list : s.coarser) add(list);
    for (size_t i = 0; i < sums.size(); ++i) {
        if (!moved[i] || dot(sums[i], sums[i]) <= 1e-12f) continue;
        Vec3 n = unit(sums[i]);
        if (dot(n, s.normals[i]) < 0) n = -n;
        s.normals[i] = dot(n, s.normals[i]) < 0.55f ? unit(n + s.normals[i] * 1.2f) : n;
    }
}

// The wall is known only as a plane. Whoever leaves it round a corner is behind that with all his metal: only what a dent
// has pushed there comes back.
void CarDamage::clamp_to_wall() {
    for (Sheet& sheet : _sheets) {
        const Visual* const node = sheet.node.get();
        if (!node || !bends(*node) || node->parent() != car.model) continue;
        const Transform place = node->world_place(), back = inverse(place);
        const Vec3 out = car.out_of_wall(), into = -Vec3{dot(place.basis.x, out), dot(place.basis.y, out), dot(place.basis.z, out)};
        const float middle = car.past_wall(place.origin);
        const auto depth = [&](Vec3 point) { return middle + dot(point, into); };          // the wall as the mesh has it: there are thousands of points
        const Box box = node->mesh->box();
        const Vec3 half = box.size / 2;
        if (!sheet.changed && depth(box.low + half) + half.x * std::abs(into.x) + half.y * std::abs(into.y) + half.z * std::abs(into.z) <= 0) continue;
        for (size_t k = 0; k < sheet.now.size(); ++k) {
            Surface& s = sheet.now[k];
            std::vector<bool> moved;
            for (size_t i = 0; i < s.points.size(); ++i) {
                const float deep = depth(s.points[i]);
                if (deep <= 0 || s.points[i] == sheet.whole[k][i] || depth(sheet.whole[k][i]) > 0) continue;
                s.points[i] = back * (place * s.points[i] + out * (deep + BEFORE_WALL));
                moved.resize(s.points.size());
                moved[i] = true;
            }
            if (moved.empty()) continue;
            _mend_normals(s, moved);
            sheet.changed = true;
        }
    }
    for (CarPart& part : parts) {                // a hood folds back towards shut
        Node* const piece = part.st == 2 && part.sort == CarPart::PANEL && !part.pieces.empty() ? part.pieces.front().get() : nullptr;
        const auto deep = [&] {
            float most = 0;
            for (const Visual* leaf : piece->all<Visual>()) {
                const Box box = leaf->mesh->box();
                for (int i = 0; i < 8; ++i) {
                    const Vec3 corner{float(i & 1), float(i >> 1 & 1), float(i >> 2)};
                    most = std::max(most, car.past_wall(leaf->world_place() * (box.low + box.size * corner)));
                }
            }
            return most;
        };
        for (int k = 0; piece && k < 10 && part.ang != 0 && deep() > BEFORE_WALL; ++k) {
            part.ang = approach(part.ang, 0, 0.1f);
            part.vel *= 0.25f;
            _turn(part, *piece);
        }
    }
}
