/*
 * Works out which parts of a car a blow reaches and what becomes of them. The parts are read from
 * the model's meshes once for each kind and art tier, then copied into each CarDamage, which keeps
 * its own hit points and states. impact turns the distance from a blow to each part's box into
 * harm, and jolt picks hood or trunk and a bumper by name. Both lead to hit_part, which moves a
 * part from state to state and calls the methods that crack, tear off or puncture.
 */
#include "vehicles/car_damage.h"

#include "core/marks.h"
#include "vehicles/car.h"
#include "vehicles/car_kinds.h"

#include "platform/random.h"

#include <algorithm>

// What a blow does to which part.

namespace {

struct Row { std::string_view name; int id; float hp; CarPart::Sort sort; };
constexpr int HUBCAP_ID = 15;

constexpr Row PART_IDS[] = {
    // name        id   hp
    {"hood",        1, 150, CarPart::PANEL},  {"trunk",      2, 130, CarPart::PANEL},
    {"bumper_f",    3, 110, CarPart::PANEL},  {"bumper_r",   4, 110, CarPart::PANEL},
    {"mirror_l",    5,   8, CarPart::MIRROR}, {"mirror_r",   6,   8, CarPart::MIRROR},
    {"head_l",      7,   6, CarPart::LAMP},   {"head_r",     8,   6, CarPart::LAMP},
    {"tail_l",      9,   6, CarPart::LAMP},   {"tail_r",    10,   6, CarPart::LAMP},
    {"glass_front", 11, 34, CarPart::PANE},   {"glass_rear", 12, 28, CarPart::PANE},
    {"glass_l",     13, 20, CarPart::PANE},   {"glass_r",    14, 20, CarPart::PANE},
    {"glass_rl",    16, 20, CarPart::PANE},   {"glass_rr",   17, 20, CarPart::PANE},        // of the rear doors
};
constexpr Row DOOR{"door", -1, 160, CarPart::PANEL}, TYRE{"tyre", -1, 10, CarPart::TYRE}, HUBCAP{"hubcap", HUBCAP_ID, 5, CarPart::HUBCAP};

constexpr float DENTED = 0.75f, HANGING = 0.4f;          // of its hit points
constexpr float HARD_BLOW = 0.3f;                // below that no panel hangs or flies off
constexpr float LOCKS_HOLD = 16;                 // m/s
// Just above HANGING, so that soft blows in impact never make a panel hang by themselves, but
// leave it ready to: a hood of 150 stops at 63 and hangs below 60.
constexpr float SPARED = 0.42f;                  // of its hit points, which softer blows leave to a panel

// As it stands in the model with its doors shut and its wheels at rest.
Transform at_rest(const Node& node) {
    if (node.name.starts_with("Wheel")) return {{}, node.position};
    // The mark R0 holds the turn about y of a shut door and replaces the present one, so a door
    // that stands open gives the same boxes.
    if (!node.has_mark(marks::R0)) return node.local_place();
    return {basis(Vec3{node.rotation.x, node.marked(marks::R0, 0.0f), node.rotation.z}), node.position};
}

std::string wheel_suffix(std::string_view wheel) {       // "WheelFL": "fl"
    std::string suffix(wheel.substr(5));
    for (char& letter : suffix) letter = char(std::tolower(letter));
    return suffix;
}

// Parts are told apart by name. A second mesh of the same part widens its box and adds its node,
// but no hit points. The first node stays in front, where hit_part and ray_part look for it.
void add_part(std::vector<CarPart>& parts, const Row& row, const std::string& name, const Node& node, const Box& box) {
    const auto known = std::find_if(parts.begin(), parts.end(), [&](const CarPart& part) { return part.name == name; });
    if (known == parts.end()) {
        parts.push_back({.name = name, .sort = row.sort, .id = row.id, .nodes = {node.name}, .ab = box, .max = row.hp, .hp = row.hp});
    } else {
        known->ab = joined(known->ab, box);
        known->nodes.push_back(node.name);
    }
}

// The parts whose triangles lie in one mesh, in the order in which they come up.
void add_numbered(std::vector<CarPart>& parts, const Visual& node) {
    const Transform place = at_rest(node);
    struct Found { int id; Box box; };
    std::vector<Found> found;
    for (const Surface& s : node.mesh->surfaces())
        for (size_t i = 0; i < s.uv2.size(); ++i) {
            // The id is the whole part of 64 times x: 0.125 and 0.13 both give 8, which is head_r.
            // Below 1/64 a point belongs to no part.
            const int id = int(s.uv2[i].x * 64);
            if (id <= 0) continue;
            const Box point{place * s.points[i], {}};
            const auto known = std::find_if(found.begin(), found.end(), [&](const Found& f) { return f.id == id; });
            if (known == found.end()) found.push_back({id, point});
            else known->box = joined(known->box, point);
        }
    for (const Found& f : found) {
        // Without the suffix, add_part would merge the hubcaps of all wheels into one.
        if (f.id == HUBCAP_ID && node.name.starts_with("Wheel")) add_part(parts, HUBCAP, "hubcap_" + wheel_suffix(node.name), node, f.box);
        for (const Row& row : PART_IDS)
            if (row.id == f.id) add_part(parts, row, std::string(row.name), node, f.box);
    }
    for (CarPart& part : parts) {
        // The last node is this one only for panes that this mesh has just added to. Their
        // triangles are kept besides the box, so that a ray can be tested against the glass
        // itself. A triangle goes by the id of its first corner.
        if (part.sort != CarPart::PANE || part.nodes.back() != node.name) continue;
        CarPart::Glass& glass = part.glass.emplace_back(CarPart::Glass{node.name});
        for (const Surface& s : node.mesh->surfaces())
            for (size_t i = 0; i + 2 < s.indices.size() && !s.uv2.empty(); i += 3)
                if (int(s.uv2[s.indices[i]].x * 64) == part.id)
                    for (size_t k = 0; k < 3; ++k) glass.corners.push_back(place * s.points[s.indices[i + k]]);
    }
}

// All cars of a kind have the same ones.
const std::vector<CarPart>& parts_of(const Car& car) {
    static std::map<std::string, std::vector<CarPart>> known;
    std::vector<CarPart>& parts = known[car.kind + ":" + car.art_tier];
    // A car without a model leaves the entry empty, and the next one of its kind that has a model
    // fills it.
    if (!parts.empty() || !car.model) return parts;
    for (const Node* child : car.model->children()) {
        const auto* const node = dynamic_cast<const Visual*>(child);
        if (!node || !node->mesh || node->retired()) continue;
        const bool wheel = node->name.starts_with("Wheel");
        if (wheel) add_part(parts, TYRE, "tyre_" + wheel_suffix(node->name), *node, at_rest(*node) * node->mesh->box());
        if (node->name == "DoorL" || node->name == "DoorR") add_part(parts, DOOR, node->name == "DoorL" ? "door_l" : "door_r", *node, at_rest(*node) * node->mesh->box());
        if (wheel || node->name == "Body" || node->name.starts_with("Door")) add_numbered(parts, *node);
    }
    return parts;
}

float way_to(const Box& box, Vec3 p) {
    const Vec3 high = box.low + box.size;
    return length(p - Vec3{std::clamp(p.x, box.low.x, high.x), std::clamp(p.y, box.low.y, high.y), std::clamp(p.z, box.low.z, high.z)});
}

}  // namespace

// The list is copied, so harm to this car doesn't reach the shared one. parts is declared before
// car and is therefore set first, which is why it is read from owner.
CarDamage::CarDamage(Car& owner) : parts(parts_of(owner)), car(owner) {
    for (const auto& [wheel, node] : car.wheels) _tyres.push_back({wheel});
    const Visual* const body = car.model ? car.model->child<Visual>("Body") : nullptr;
    if (body && body->mesh) _body = body->local_place() * body->mesh->box();
}

const CarPart* CarDamage::_part(std::string_view name) const {
    const auto found = std::find_if(parts.begin(), parts.end(), [&](const CarPart& part) { return part.name == name; });
    return found == parts.end() ? nullptr : &*found;
}

Vec3 CarDamage::_middle(const CarPart& part) const { return car.model->world_place() * middle(part.ab); }

// Only mirrors and panels go by the hit points that are left. A pane goes by its state, one step
// for each blow: crack, crack2, shatter. A lamp smashes and a hubcap pops at the first hit.
std::string_view CarDamage::hit_part(std::string_view name, float dmg, Vec3 dir, std::string_view kind) {
    CarPart* const part = _part(name);
    if (!part || car.burnt) return "";
    if (part->st == 3 && part->sort != CarPart::TYRE) return "gone";
    part->hp -= dmg;
    const float left = part->hp / part->max;
    switch (part->sort) {
        case CarPart::TYRE:
            // A tyre whose flat_to is still under 1 can be punctured again. A bullet needs more
            // than 40 to do it in full; any other blow does.
            for (const Tyre& tyre : _tyres)
                if (tyre.wheel == part->nodes.front() && tyre.flat_to < 1) return puncture(tyre.wheel, kind != "bullet" || dmg > 40), "puncture";
            return "flat";
        case CarPart::HUBCAP: return _pop_hubcap(*part), "pop";
        case CarPart::LAMP: return _smash_lamp(*part, dir), "smash";
        case CarPart::MIRROR:
            if (left > 0) return "hit";
            return _tear_off(*part, dir * 3 + UP * 1.5f, 1.5f), "off";
        case CarPart::PANE:
            if (part->st == 2) return _shatter(*part), "shatter";
            _crack(*part, part->st + 1);
            return part->st == 1 ? "crack" : "crack2";
        case CarPart::PANEL: break;
    }
    // The worst is tested first, since a panel with nothing left is below the other two marks as
    // well. A new hood of 150 hit for 40 has 0.73 left and dents; hit for 95 it has 0.37 and
    // hangs.
    if (left <= 0) {
        const float mass = name.starts_with("door") ? 18 : name == "hood" || name == "trunk" ? 12 : 10;
        _tear_off(*part, unit(dir) * (kind == "bullet" ? 4.0f : 6.0f) + UP * 2.5f + car.fwd() * (car.spd * 0.6f), mass);
        return "off";
    }
    if (left < HANGING && part->st < 2) return _make_loose(*part), "loose";
    if (left < DENTED && part->st < 1) return part->st = 1, "dent";
    return "hit";
}

// What the blow itself has only bent.
void CarDamage::jolt(bool front, float speed) {
    // The hood loses 3 for each m/s above 16. Worn to 63 by soft blows, it hangs from just above
    // 17 m/s; a new one needs more than 46.
    const float beyond = speed - LOCKS_HOLD;
    if (beyond <= 0) return;
    const Vec3 dir = car.fwd() * (front ? -1.0f : 1.0f);
    hit_part(front ? "hood" : "trunk", 3 * beyond, dir, "crash");
    hit_part(front ? "bumper_f" : "bumper_r", 2.5f * beyond, dir, "crash");
}

void CarDamage::impact(Vec3 world_at, Vec3 dir, float amount) {
    if (car.burnt || !car.model) return;
    const Vec3 at = inverse(car.model->world_place()) * world_at;
    const float reach = 0.9f + 3 * amount;
    // hit_part looks the part up in this same list, so nothing that it calls may add to parts or
    // remove from it.
    for (CarPart& part : parts) {
        const float away = way_to(part.ab, at), near = 1 - away / reach;
        if (near < 0) continue;
        // An amount of 0.2 reaches 1.5 m; a part 0.3 m away has a near of 0.8 and takes 900 * 0.2
        // * 0.64, about 115.
        float harm = 900 * amount * near * near;
        if (part.sort == CarPart::TYRE) {
            if (amount >= 0.15f && away < 0.35f && luck.uniform() < 0.4f) hit_part(part.name, 99, dir, "crash");
            continue;
        }
        if (part.sort == CarPart::HUBCAP && (amount < 0.15f || away > 0.3f)) continue;
        if (part.sort == CarPart::PANE) {
            // Soft blows crack a pane twice at most and never bring it down.
            if (amount < HARD_BLOW && part.st >= 2) continue;
            harm *= 0.6f;
        }
        if (part.sort == CarPart::PANEL && amount < HARD_BLOW) {
            // Of those 115 a new hood takes only 87, which leaves it 63 and a dent. A panel
            // already at or below the mark takes 0.
            harm = std::min(harm, std::max(part.hp - SPARED * part.max, 0.0f));
            if (part.st == 0 && part.hp - harm < DENTED * part.max) {
                part.hp -= harm;
                part.st = 1;
                continue;
            }
        }
        hit_part(part.name, harm, dir, "crash");
    }
}
