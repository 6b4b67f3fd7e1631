/*
 * Takes a damaged part through the states in part.st: 2 hangs loose, 3 is gone. _make_loose cuts
 * the part's triangles onto a node that turns at the hinge, and tick then drives that node as a
 * damped spring through _swing and _turn. _tear_off takes the same node, or cuts one if the part
 * never hung, and hands it to Breakables as a body. Doors are nodes already, so they skip the
 * cutting.
 */
#include "vehicles/car_damage.h"

#include "core/game.h"
#include "core/marks.h"
#include "core/mats.h"
#include "effects/breakables.h"
#include "effects/fx.h"
#include "vehicles/car.h"

#include "platform/of_scene.h"
#include "platform/random.h"

#include <algorithm>

// Hood, trunk, bumpers, doors and mirrors: what hangs, swings and flies off.

namespace {

constexpr float HOOD_OPEN = -0.32f, TRUNK_OPEN = 0.38f, BUMPER_HANGS = 0.16f;        // rad
constexpr float DOOR_AJAR = 0.12f;               // of that

bool lid(const CarPart& part) { return part.name == "hood" || part.name == "trunk"; }

// Torn metal is bare in places, and its varnish is off.
std::shared_ptr<Material> scuffed(const Car& car, const std::shared_ptr<Material>& from) {
    // Only the car's paint is worn. Any other material goes back as it is and stays shared, while
    // paint is copied so that the car's own keeps its look.
    if (std::find(car.paint_mats.begin(), car.paint_mats.end(), from) == car.paint_mats.end()) return from;
    auto worn = std::make_shared<Material>(*from);
    const Color c = from->color;
    // Mixes in a little dark grey: a red of 1 falls to 0.806, a red of 0 rises to 0.032.
    worn->color = {0.774f * c.r + 0.032f, 0.774f * c.g + 0.03f, 0.774f * c.b + 0.028f, c.a};
    worn->rough = 0.62f, worn->metal = 0.25f, worn->coat = 0;
    worn->both_sides = true;                     // it tumbles
    return worn;
}

// It begins within the car's own hull, and often within that of the one it has hit. Neither may hold it or shoot it off.
void let_go(const Car& car, Body* piece) {
    constexpr float TOUCH = 7;                   // m between two cars' middles
    if (!piece || !car.game) return;
    for (Car* const near : alive(car.game->cars)) {
        if (length(near->position - car.position) > TOUCH) continue;
        piece->pass_through(near);
        piece->after(0.7f, [piece, near = Handle<Car>(near)] { piece->pass_through(near.get(), false); });
    }
}

}  // namespace

void CarDamage::_make_loose(CarPart& part) {
    part.st = 2;
    touched = active = true;
    if (part.name.starts_with("door")) return;   // its node swings as it is
    const Vec3 low = part.ab.low, high = low + part.ab.size, heart = middle(part.ab);
    Vec3 pivot = heart;
    // Hood and trunk turn about an upper edge, at opposite ends in z. A bumper keeps one end,
    // picked by chance: with side 1 and high.x 0.9 its pivot is at x = 0.75.
    if (part.name == "hood") pivot = {heart.x, high.y, low.z + 0.02f};
    if (part.name == "trunk") pivot = {heart.x, high.y, high.z - 0.02f};
    if (part.name.starts_with("bumper")) {
        part.side = luck.uniform() < 0.5f ? 1.0f : -1.0f;
        pivot.x = part.side > 0 ? high.x - 0.15f : low.x + 0.15f;
    }
    // No triangles belong to the part, so nothing can swing. State 1 keeps _swing away from it.
    if (!_cut_onto_hinge(part, pivot, [&](const auto& m) { return scuffed(car, m); })) {
        part.st = 1;
        return;
    }
    if (part.name == "hood") _engine_bay();
    part.ang = 0;
    // The first push goes the way the part opens, so its sign must match that of the resting
    // angle.
    part.vel = part.name == "hood" ? -4 : 4;
    if (FX* const fx = car.game ? car.game->fx : nullptr) fx->sparks(_middle(part), UP, 0.8f);
}

void CarDamage::_tear_off(CarPart& part, Vec3 velocity, float mass) {
    part.st = 3;
    touched = true;
    Breakables* const street = car.in_scene() ? Breakables::I : nullptr;
    if (part.name.starts_with("door")) {
        Visual* const door = car.model->child<Visual>(part.nodes.front());
        if (!door || !street) return;
        // Must come before the detaching: it finds the sheets below the door by walking up their
        // parents, and first works in the dents that still wait.
        _forget_below(door);
        for (CarPart& other : parts)             // its mirror and its window go with it
            if (other.nodes == part.nodes) other.st = 3;
        let_go(car, street->detach(door, door->mesh->box(), velocity + car.fwd() * (car.spd * 0.5f), mass));
        return;
    }
    // A part that already hangs comes back with its old node and old pivot. The middle counts only
    // for a fresh cut.
    Node* const piece = _cut_onto_hinge(part, middle(part.ab), [&](const auto& m) { return scuffed(car, m); });
    if (!piece) return;
    if (part.name == "hood") _engine_bay();
    _forget_below(piece);
    part.pieces.clear();
    for (Visual* leaf : piece->all<Visual>()) leaf->shadow = Visual::CASTS;
    // The box is relative to the node's origin, hence less the pivot. A hood that hung has its
    // pivot at low.z + 0.02, so its box starts at z = -0.02.
    if (street) let_go(car, street->detach(piece, {part.ab.low - part.pivot, part.ab.size}, velocity, mass));
    else piece->retire();
    if (FX* const fx = car.game ? car.game->fx : nullptr) fx->sparks(_middle(part), UP, 1);
}

// What one sees where the hood was. It stands above the floor and between the wheels.
void CarDamage::_engine_bay() {
    const CarPart* const hood = _part("hood");
    if (std::exchange(_bay, true) || !hood) return;
    const Vec3 low = hood->ab.low, size = hood->ab.size, heart = middle(hood->ab);
    float wide = size.x - 0.08f, floor = low.y - 0.42f;
    for (const auto& [name, wheel] : car.wheels) {
        const Box tyre = Box{wheel->position + wheel->mesh->box().low, wheel->mesh->box().size};
        // Leaves 3 cm beside each front tyre: a wheel at x = 0.75 with a tyre 0.2 wide allows 2 *
        // (0.75 - 0.1 - 0.03) = 1.24.
        if (name.starts_with("WheelF")) wide = std::min(wide, 2 * (std::abs(wheel->position.x) - tyre.size.x / 2 - 0.03f));
    }
    // Raising the floor makes the bay shallower than its usual 0.42 - 0.015 = 0.405 m, which is
    // why the blocks below go through fits.
    floor = std::max(floor, _body.low.y + 0.06f);
    const float top = low.y - 0.015f, high = top - floor;

    std::vector<Surface> surfaces;               // one for each material
    const auto box = [&](Vec3 extent, Vec3 at, Color color, float rough, float metal) {
        const auto material = Mats::color(color, rough, metal);
        // Materials are compared by pointer. Boxes that share one join its surface, their corners
        // shifted by the points already there.
        auto to = std::find_if(surfaces.begin(), surfaces.end(), [&](const Surface& s) { return s.material == material; });
        if (to == surfaces.end()) to = surfaces.insert(to, Surface{.material = material});
        const Surface side = Mesh::box(extent)->surfaces().front();
        const uint32_t first = uint32_t(to->points.size());
        for (const Vec3 p : side.points) to->points.push_back(p + at);
        to->normals.insert(to->normals.end(), side.normals.begin(), side.normals.end());
        for (const uint32_t corner : side.indices) to->indices.push_back(first + corner);
    };
    const bool luggage = car.kind == "sports" || car.kind == "wedge";       // their engines are behind the seats
    const Color inside = luggage ? Color{0.45f, 0.27f, 0.14f} : Color{0.28f, 0.29f, 0.3f}, dark{0.07f, 0.07f, 0.075f};
    const float metal = luggage ? 0 : 0.7f;
    const float length = size.z - 0.08f, wall = 0.02f, middle_y = (top + floor) / 2;
    box({wide, wall, length}, {0, floor, 0}, dark, 0.75f, 0.3f);             // an open tub, so that one looks in
    for (const float side : {1.0f, -1.0f}) {
        box({wall, high, length}, {side * wide / 2, middle_y, 0}, dark, 0.75f, 0.3f);
        box({wide, high, wall}, {0, middle_y, side * length / 2}, dark, 0.75f, 0.3f);
    }
    // With high at 0.2, a block of 0.24 shrinks to 0.17 and ends 3 cm above floor.
    const auto fits = [&](float tall) { return std::min(tall, high - 0.03f); };
    box({0.45f * size.x, fits(0.24f), 0.42f * size.z}, {0, top - fits(0.24f) / 2, -0.08f * size.z}, inside, 0.45f, metal);
    box({0.12f * size.x, fits(0.1f), 0.5f * size.z}, {-0.3f * size.x, top + 0.01f - fits(0.1f) / 2, -0.05f * size.z}, inside, 0.45f, metal);
    box({std::min(0.78f * size.x, wide - 0.05f), fits(0.28f), 0.05f}, {0, top - 0.01f - fits(0.28f) / 2, 0.42f * size.z}, {0.12f, 0.12f, 0.13f}, 0.5f, 0.6f);
    box({0.2f, fits(0.16f), 0.16f}, {std::min(0.3f * size.x, wide / 2 - 0.12f), top - fits(0.16f) / 2, -0.25f * size.z}, {0.55f, 0.12f, 0.08f}, 0.6f, 0.2f);

    static OfScene<std::map<std::string, std::shared_ptr<Mesh>>> known;  // so that all of a kind are one draw
    // The first car of a kind sets the mesh for the rest. Surfaces built for a later one are
    // dropped.
    std::shared_ptr<Mesh>& mesh = known[car.kind];
    if (!mesh) mesh = std::make_shared<Mesh>(std::move(surfaces));
    Visual* const bay = car.model->add<Visual>("Dmg_engine_bay");
    // The boxes already have the model's heights, but their x and z count from the hood's middle.
    bay->position = {heart.x, 0, heart.z};
    bay->mesh = mesh;
    bay->shadow = Visual::NONE;
    bay->to = car.draw_range;
}

void CarDamage::_turn(const CarPart& part, Node& piece) {
    if (lid(part)) {
        piece.rotation.x = part.ang;
        return;
    }
    // With its pivot at high x a bumper reaches towards low x, and side makes that free end sink.
    // The whole piece drops too, by 0.04 m at 0.16 rad.
    piece.rotation.z = part.ang * part.side;
    piece.position.y = middle(part.ab).y - std::abs(part.ang) * 0.25f;
}

void CarDamage::_swing(float dt) {
    for (CarPart& part : parts) {
        Node* const piece = part.st == 2 && part.sort == CarPart::PANEL && !part.pieces.empty() ? part.pieces.front().get() : nullptr;
        if (!piece) continue;
        const float rest = part.name == "hood" ? HOOD_OPEN : part.name == "trunk" ? TRUNK_OPEN : BUMPER_HANGS;
        // The pivot's z shifts the phase, so that front and rear do not rattle in step.
        const float kick = car.ax_s * 0.004f + std::abs(car.spd) * 0.0006f * std::sin(23 * _t + piece->position.z);
        // Damping is weak against the spring, so a part overshoots before it settles. A steady
        // kick shifts its rest by kick * 40 / 90: an ax_s of 10 gives about 0.018 rad.
        part.vel += ((rest - part.ang) * 90 - part.vel * 6) * dt + kick * 40 * dt;
        part.ang += part.vel * dt;
        active |= std::abs(part.vel) > 0.02f;
        _turn(part, *piece);
    }
}

// A door that nothing holds hangs ajar, and flaps with speed and bends.
void CarDamage::_swing_doors() {
    for (const int side : {0, 1}) {
        const CarPart* const part = _part(side == 0 ? "door_l" : "door_r");
        Node* const door = part && part->st == 2 ? car.model->child(part->nodes.front()) : nullptr;
        if (!door) continue;
        // Keeps the angle from before the first swing. Each frame starts from it, or the offsets
        // would add up.
        if (!door->has_mark(marks::R0)) door->mark(marks::R0, door->rotation.y);
        const float outwards = side == 0 ? -1.0f : 1.0f;
        const float flap = 0.06f * std::sin(9 * _t + float(side)) * std::clamp(std::abs(car.spd) / 10, 0.2f, 1.0f) + car.yaw_w * 0.08f * outwards;
        // With door_k at 0, no yaw and a speed of 10 or more, this runs between 0.06 and 0.18. The
        // lower bound keeps a bend from shutting the door.
        const float open = std::clamp(std::max(car.door_k[side], DOOR_AJAR) + flap, 0.05f, 1.0f);
        door->rotation.y = door->marked(marks::R0, 0.0f) + outwards * Car::DOOR_SWING * open;
    }
}

void CarDamage::tick(float dt) {
    _t += dt;
    // Cleared before _swing, which only raises it while a part still moves faster than 0.02 rad/s.
    active = false;
    _leak(dt);
    _swing(dt);
    _swing_doors();
}
