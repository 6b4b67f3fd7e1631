// From afar a car on which nothing moves is drawn in one piece. Doors, lamps and trim take a draw each, and eleven cars in a
// street took more of them than all its houses.
#include "vehicles/car.h"
#include "vehicles/car_damage.h"
#include "vehicles/car_kinds.h"

#include "platform/assets.h"
#include "platform/background.h"
#include "platform/of_scene.h"
#include "platform/visual.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float IN_PARTS = 17, WHOLE = 20;       // m: nearer than the one, further than the other
constexpr float LOOKS_AGAIN = 0.1f;              // s

// What is drawn alike: paint, glass and lettering keep their material; all other parts differ only in colour.
const std::shared_ptr<Material>& trim() {
    static const auto material = [] {
        auto m = std::make_shared<Material>();
        m->name = "TrimFromAfar", m->vertex_colors = true;
        return m;
    }();
    return material;
}

bool is_pane(const Material& m) { return m.way == Material::BLEND; }
bool is_paint(const Car& car, const std::shared_ptr<Material>& m) { return std::find(car.paint_mats.begin(), car.paint_mats.end(), m) != car.paint_mats.end(); }
bool is_lamp(const Car& car, const std::shared_ptr<Material>& m) { return std::find(car.lamp_mats.begin(), car.lamp_mats.end(), m) != car.lamp_mats.end(); }

struct Joined {
    std::shared_ptr<const Mesh> made_of;         // kept, so that no other mesh takes its place in memory
    std::shared_ptr<Mesh> mesh;
};

// A wheel turns, so it stays a thing of its own; but its tyre, rim and nuts are one.
std::shared_ptr<Mesh> joined_wheel(const Visual& wheel) {
    static OfScene<std::map<const Mesh*, Joined>> known;
    Joined& found = known[wheel.mesh.get()];
    if (found.mesh) return found.mesh;
    Surface all;
    for (size_t k = 0; k < wheel.mesh->surfaces().size(); ++k) join(all, wheel.mesh->surfaces()[k], {}, wheel.in_effect(int(k))->color);
    found = {wheel.mesh, std::make_shared<Mesh>(std::vector{all})};
    found.mesh->shadow = wheel.mesh->shadow;
    return found.mesh;
}

struct Piece { const Surface* from; Transform place; Color color; size_t surface; bool shades; };

std::shared_ptr<Mesh> joined(const std::vector<Piece>& pieces, size_t surfaces) {
    std::vector<Surface> all(surfaces);
    Surface shade;
    for (const Piece& piece : pieces) {
        join(all[piece.surface], *piece.from, piece.place, piece.color);
        if (piece.shades) join(shade, *piece.from, piece.place, {});
    }
    const auto mesh = std::make_shared<Mesh>(std::move(all));
    shade.normals = {}, shade.uv = {}, shade.colors = {};
    mesh->shadow = std::make_shared<Mesh>(std::vector{std::move(shade)});
    return mesh;
}

struct Part {
    Visual* node;
    Transform place;                             // in the model
};

// With the panes, lamps and panels that have broken out of them.
void gather(Node& under, const Transform& place, bool broken, std::vector<Part>& parts) {
    for (Node* node : under.children()) {
        if (!node->visible) continue;
        auto* const v = dynamic_cast<Visual*>(node);
        const bool off = broken || node->name.starts_with("Dmg_"), known = v && (v->name == "Body" || v->name.starts_with("Door") || v->name == "RoofSign" || v->name == "Steering");
        if (!off && !known) continue;
        const Transform here = place * node->local_place();
        if (v && v->mesh) parts.push_back({v, here});
        gather(*node, here, off, parts);
    }
}

}  // namespace

struct Car::Whole {
    Handle<Visual> body;
    std::vector<Handle<Visual>> parts;           // that it stands for
    struct Wheel { Handle<Visual> node; std::shared_ptr<Mesh> mesh; };
    std::vector<Wheel> wheels;
    std::shared_ptr<Material> lamps;
};

struct Car::Joining {
    std::vector<std::shared_ptr<const Mesh>> made_of;        // kept, so that no other mesh takes its place in memory
    std::shared_ptr<Mesh> all;
    bool done = false;
};

// Thousands of points take milliseconds to put together, so somebody else does it, and until then it stays in parts.
void Car::_draw_whole() {
    const auto lamps = std::make_shared<Material>();
    lamps->name = "LampsFromAfar", lamps->vertex_colors = lamps->unlit = true;
    std::vector<std::shared_ptr<Material>> materials;
    std::vector<Piece> pieces;
    const auto surface_for = [&](const std::shared_ptr<Material>& material) {
        const auto known = std::find(materials.begin(), materials.end(), material);
        const auto at = size_t(known - materials.begin());
        if (known == materials.end()) materials.push_back(material);
        return at;
    };
    const Visual* body = nullptr;
    std::vector<Part> parts;
    std::vector<std::shared_ptr<const Mesh>> made_of;
    gather(*model, {}, false, parts);
    for (const auto& [part, place] : parts) {
        if (part->name == "Body") body = part;
        made_of.push_back(part->mesh);
        for (size_t k = 0; k < part->mesh->surfaces().size(); ++k) {
            const std::shared_ptr<Material> m = part->in_effect(int(k));
            if (m->color.a <= 0) continue;       // burnt out of its frame
            Piece piece{&part->mesh->surfaces()[k], place, {}, 0, !is_pane(*m)};
            if (is_lamp(*this, m)) piece.surface = surface_for(lamps), piece.color = lerp(m->color, m->glow, 0.5f);
            else if (is_pane(*m) || is_paint(*this, m) || m->picture || m->shader) piece.surface = surface_for(m);
            else piece.surface = surface_for(trim()), piece.color = m->metal > 0.5f ? m->color * 0.7f : m->color;
            pieces.push_back(piece);
        }
    }

    static OfScene<std::map<std::pair<const Mesh*, size_t>, std::shared_ptr<Joining>>> known;  // whole cars of a kind share one
    const bool own = damaged() || burnt;
    auto& joining = own ? _joining : known[{body ? body->mesh.get() : nullptr, materials.size()}];
    if (!joining || (own && joining->made_of != made_of)) {
        joining = std::make_shared<Joining>(Joining{std::move(made_of)});
        background::run([to = joining, pieces, count = materials.size()] { to->all = joined(pieces, count); }, [to = joining] {
            assets::only_drawn(*to->all);
            return to->done = true;
        });
    }
    if (!joining->done) return void(_sl_t = LOOKS_AGAIN);
    const std::shared_ptr<Mesh> mesh = joining->all;
    _joining = nullptr;

    _whole = std::make_shared<Whole>();
    _whole->lamps = lamps;
    for (const Part& part : parts) part.node->opacity = 0, _whole->parts.emplace_back(part.node);
    Visual* const whole = model->add<Visual>("Whole");
    _whole->body = whole;
    whole->mesh = mesh;
    whole->materials = materials;
    whole->to = draw_range;
    whole->shadow = _sl_on ? Visual::CASTS : Visual::NONE;
    for (auto& [name, wheel] : wheels) {
        if (burnt || (_dmg && _dmg->is_own(*wheel))) continue;
        _whole->wheels.push_back({wheel, wheel->mesh});
        wheel->mesh = joined_wheel(*wheel);
        wheel->material = trim();
    }
    _shine_from_afar();
}

void Car::_draw_parts() {
    _joining = nullptr;
    const auto whole = std::exchange(_whole, nullptr);
    if (!whole) return;
    if (Visual* const body = whole->body.get()) body->take_out();
    for (Visual* part : alive(whole->parts)) part->opacity = 1;
    for (const Whole::Wheel& wheel : whole->wheels)
        if (Visual* const node = wheel.node.get()) node->mesh = wheel.mesh, node->material = nullptr;
}

void Car::ensure_road_detail() {
    _draw_parts();
    if (art_tier == "far") swap_tier("base");
}

void Car::draw_from(float distance) {
    const bool shut = door_k[0] <= 0 && door_k[1] <= 0, still = model && !fire_node && mode != "player" && !(_dmg && _dmg->active);
    if (!still || !shut || !_has_parts() || art_tier == "far" || distance < IN_PARTS) return _draw_parts();
    if (!_whole && distance > WHOLE) _draw_whole();
}

// Lamps are one surface then, as bright as the brightest of them.
void Car::_shine_from_afar() {
    if (!_whole) return;
    float energy = 0;
    for (const auto& lamp : lamp_mats) energy = std::max(energy, lamp->glow_energy);
    const float grey = std::pow(std::max(energy, 0.5f), 1 / 2.2f);             // from an amount of light to a colour
    _whole->lamps->color = {grey, grey, grey};
}
