// Houses stand in cells of the ground. Where the camera is near a cell each house is drawn for itself, with all its windows
// and ledges close by and plainly behind; a cell far away is one mesh with all of its houses.
#include "city/world.h"

#include "core/kit.h"

#include "platform/json.h"
#include "platform/print.h"
#include "platform/view.h"
#include "platform/visual.h"

#include <set>

namespace {

constexpr float CELL = 208;                      // m; far_city.glb has the same
constexpr float NEAR = 76, FADE = 5;             // m to which ledges and letters can be told apart; over which they go

std::string family_of(const std::string& model) { return model.substr(0, model.find('@')); }

// What rays and bodies meet of a model that stands in the city, seen from its middle.
Solid solid_of(const Mesh& mesh) {
    std::vector<Vec3> corners;
    for (const Surface& s : mesh.surfaces()) {
        if (s.indices.empty()) corners.insert(corners.end(), s.points.begin(), s.points.end());
        for (const uint32_t k : s.indices) corners.push_back(s.points[k]);
    }
    for (Vec3& corner : corners) corner -= middle(mesh.box());
    return Solid::mesh(std::move(corners));
}

}  // namespace

// A house without a table of its blocks is solid all over its plot.
void World::_buildings() {
    constexpr float CELLAR = 0.5f;               // m below the ground, so that nobody slips in under a wall
    for (const Building& house : buildings) {
        const auto blocks = _bld_col.find(house.model);
        const std::vector<std::array<float, 6>> whole{{0, 0, house.d, house.w, 0, house.h}};
        for (const auto& [x, z, w, d, from, to] : blocks == _bld_col.end() ? whole : blocks->second) {
            const float low = from > 0 ? from : -CELLAR;
            _stand(house.model, Solid::box({w, to - low, d}), {house.xf.basis, house.xf * Vec3{x, (low + to) / 2, z}});
        }
    }
}

void World::_bld3d() {
    std::map<std::string, std::unique_ptr<Node>> files;
    std::map<std::string, std::shared_ptr<Mesh>> meshes;
    for (const Building& house : buildings) {
        std::unique_ptr<Node>& file = files[family_of(house.model)];
        if (file) continue;
        file = Kit::load_glb("houses/" + family_of(house.model));
        if (!file) file = std::make_unique<Node>();      // warned about once
        for (Visual* model : file->all<Visual>()) meshes[model->name] = model->mesh;
    }

    for (const Building& house : buildings) {
        const std::string cell = format("Houses_%d_%d", int((house.x - OX) / CELL), int((house.z - OZ) / CELL));
        Node* parent = child(cell);
        if (!parent) parent = add(cell);
        for (const bool far : {false, true}) {
            const auto mesh = meshes.find(house.model + (far ? ".far" : ""));
            if (mesh == meshes.end() || !mesh->second) continue;
            Visual* const visual = parent->add<Visual>(mesh->first);
            visual->mesh = mesh->second;
            visual->set_local(house.xf);
            (far ? visual->from : visual->to) = NEAR;
            if (!far) visual->fade = FADE;       // before the far one, which stands at once: what fades is drawn twice
            if (!facade_mat) facade_mat = mesh->second->surfaces().front().material;
        }
    }

    if (const std::unique_ptr<Node> whole = Kit::load_glb("far_city"))
        for (const Visual* model : whole->all<Visual>()) add<Visual>(model->name)->mesh = model->mesh;
}

// Ships, cranes, the railway, lighthouses, bridges: each stands in its file where it belongs.
void World::_scenery() {
    const std::unique_ptr<Node> file = Kit::load_glb("scenery");
    if (!file) return;
    Node* const all = add("Scenery");
    for (const Visual* model : file->all<Visual>()) {
        const Transform place = Kit::_local_to(file.get(), model);
        Visual* const thing = all->add<Visual>(model->name);
        thing->mesh = model->mesh;
        thing->set_local(place);
        _stand(model->name, solid_of(*model->mesh), {place.basis, place * middle(model->mesh->box())});
    }
}

// The plan counts its storeys from the ground floor, and the ground is not everywhere the same.
void World::_hotel() {
    for (const Building& house : buildings) {
        const Vec3 there = inverse(house.xf) * helipad;
        if (std::abs(there.x) > house.d / 2 || std::abs(there.z) > house.w / 2) continue;
        const auto roof = _roofs.find(house.model);
        helipad.y = elevator_up.y = hotel_top = house.xf.origin.y + (roof == _roofs.end() ? house.h : roof->second);
    }
}

void World::_find_house_cells() {
    _house_cells_far.clear();
    for (int i = 0; i <= int(FW / CELL); ++i)
        for (int j = 0; j <= int(FH / CELL); ++j) {
            Node* const houses = child(format("Houses_%d_%d", i, j));
            if (houses) _house_cells_far.push_back({{{OX + float(i) * CELL, 0, OZ + float(j) * CELL}, {CELL, 60, CELL}}, houses, child(format("far_%d_%d", i, j))});
        }
}

void World::_hide_behind_houses() {
    constexpr float UNDER_THE_ROOF = 0.1f;           // m
    const auto inside = value_as<std::map<std::string, std::vector<std::vector<float>>>>(files::json("data/qk/bld_blind.json"));      // x, z, w, d, top
    view::blinds.clear();
    for (const Building& house : buildings) {
        if (!inside || !inside->contains(house.model)) continue;
        for (const std::vector<float>& block : inside->at(house.model)) {
            if (block.size() != 5) continue;
            const Vec3 at = house.xf * Vec3{block[0], block[4] - UNDER_THE_ROOF, block[1]}, along = house.xf.basis.x;
            view::blinds.push_back({xz(at), unit(xz(along)), Vec2{block[2], block[3]} / 2, at.y});
        }
    }
}

void World::leaving() { view::blinds.clear(); }

void World::_show_houses(Vec3 eye) {
    for (const HouseCell& cell : _house_cells_far) {
        Node *const houses = cell.houses.get(), *const far = cell.far.get();
        if (!houses || !far) continue;
        far->visible = distance(eye, cell.ground) > NEAR + FADE;
        houses->visible = !far->visible;
    }
}
