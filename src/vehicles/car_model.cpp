/*
 * Loads a vehicle's model in one of its tiers and sees to its paint, shadow and lamps. _load_model
 * is the hub: swap_tier and _repair both go through it, and it discards the materials, wheels,
 * headlights and damage that belonged to the former model. Whatever must outlast such a change is
 * therefore saved before or set again after it, such as the draw range, the lamps and the angles
 * of turning parts. set_lights remembers its last arguments so that swap_tier can apply them to
 * the new model.
 */
#include "core/constants.h"
#include "core/kit.h"
#include "core/marks.h"
#include "vehicles/car.h"
#include "vehicles/car_art.h"
#include "vehicles/car_damage.h"
#include "vehicles/car_kinds.h"

#include "platform/files.h"
#include "platform/light.h"
#include "platform/print.h"
#include "platform/random.h"

#include <algorithm>

// The model of a vehicle, its paint and its lamps.

namespace {

constexpr std::string_view TRAFFIC_PAINT[] = {"e8434f", "2fb5c9", "f2c14e", "f7f4ea", "ff7eb6", "5b8def", "1d1f24", "9be564", "ff9f45", "b0b5bd", "7a1f2b",
                                              "1f3a5f", "2e5e4e", "c9b79c", "6b4f3a", "d9d9d9", "3b3f46", "8a2be2", "00a39b", "b22222", "f4a6c1", "4a6fa5"};

// Takes six hex digits, two per channel, and scales each to 0..1: "e8434f" gives 232, 67 and 79,
// that is about 0.91, 0.26 and 0.31. strtoul needs a terminated string, hence the copy.
Color from_hex(std::string_view text) {
    const unsigned long rgb = std::strtoul(std::string(text).c_str(), nullptr, 16);
    return {float(rgb >> 16 & 255) / 255, float(rgb >> 8 & 255) / 255, float(rgb & 255) / 255};
}

constexpr float SHEET_METAL = 0.58f;             // its detail: joints are soon thinner than a pixel, and would break up into dots

}  // namespace

// All that can fail is tried before the car is touched, so on false the old model, its damage and
// its lamps are still in place. Callers must check the result before they restore anything.
bool Car::_load_model(const std::string& what, const std::string& tier) {
    const std::string file = "car_" + what + (tier == "base" ? "" : "." + tier);
    std::unique_ptr<Node> loaded = files::exists("assets/models/" + file + ".glb") ? Kit::load_glb(file) : nullptr;
    if (!loaded || !car_kind(what) || !car_art(what) || !car_art_of::unwrap(loaded)) {
        warn("Vehicle art unavailable; prior model retained: %s", file.c_str());
        return false;
    }
    _draw_parts();
    kind = what;
    art_tier = tier;
    // These lists point at parts of the model about to be retired, so they are emptied before the
    // new one is set up.
    paint_mats.clear(), glass_mats.clear(), lamp_mats.clear(), wheels.clear();
    for (Light* light : _headlights) light->retire();
    _headlights.clear();
    for (auto& [name, wheel] : _wheel_of) wheel.radius = 0;      // measured anew
    _dmg = nullptr;                              // whatever broke, broke on the old one
    glass_broken = false;
    _lost = 0;
    unmark(marks::FLATTENED);
    if (model) model->retire();
    model = add(std::move(loaded));
    car_art_of::configure(*this);
    for (Visual* part : model->all<Visual>())
        if (part->name.starts_with("Door") || part->name == "Body") part->detail = SHEET_METAL;
    _apply_kits();
    _bind_sirens();
    for (auto& [name, wheel] : wheels) {
        Wheel& known = _wheel_of[name];
        // The wheel's width lies along x and is left out; half the larger of the other two is the
        // radius, held between 0.2 and 0.7 m. A wheel 0.66 m high gives 0.33.
        const Vec3 size = wheel->mesh->box().size;
        known.rest = wheel->position;
        known.flat = 0;
        known.radius = std::clamp(std::max(size.y, size.z) / 2, 0.2f, 0.7f);
    }
    if (has_mark(marks::ROAD_HAS_COLLIDERS)) car_art_of::refit(*this);
    // The new doors come shut, so the opening that each had is applied to them again.
    for (const int side : {0, 1}) set_door(door_k[side], side);
    if (kind == "heli") _heli_setup_rotors();
    return true;
}

void Car::_lay_shadow() {
    // Made on the first call and shared by all cars, as the picture is the same for each.
    static const auto material = [] {
        constexpr int SIZE = 64;
        Image soft(SIZE, SIZE);
        for (int y = 0; y < SIZE; ++y)
            for (int x = 0; x < SIZE; ++x) {
                const float u = (float(x) - 31.5f) / 32, v = (float(y) - 31.5f) / 32;
                // Mixing the square distance with the round one gives a rectangle with soft,
                // rounded corners. The middle of a side comes to about 1, where the shade ends; a
                // corner comes to about 1.15 and is clamped to nothing.
                const float edge = 0.6f * std::max(std::abs(u), std::abs(v)) + 0.4f * std::hypot(u, v);
                soft.set(x, y, {1, 1, 1, std::pow(std::clamp(1 - edge, 0.0f, 1.0f), 1.5f)});
            }
        auto dark = std::make_shared<Material>();
        dark->name = "CarShadow";
        dark->color = {0, 0, 0, 0.75f};
        dark->picture = texture(soft);
        dark->unlit = true;
        dark->way = Material::BLEND;
        dark->priority = -10;                    // under smoke and glass
        return dark;
    }();
    static const auto cars = Mesh::quad({2.3f, 4.9f}), tanks = Mesh::quad({3.8f, 7.6f});
    if (car_kind(kind)->family == Family::BOAT) return;
    Visual* const shadow = add<Visual>("BlobShadow");
    shadow->mesh = kind == "tank" ? tanks : cars;
    shadow->material = material;
    // Three centimetres up, so that it doesn't fight with the road for the same depth.
    shadow->position.y = 0.03f;
    shadow->rotation.x = -PI / 2;                // flat on the ground
    shadow->shadow = Visual::NONE;
}

void Car::swap_tier(const std::string& tier) {
    if (tier == art_tier || !model) return;
    const Transform place = model->local_place();
    // Rotors, propellers, turret and gun are noted by name, because their nodes go with the old
    // model. A part that the new tier lacks is simply passed over later.
    std::vector<std::pair<const char*, Vec3>> turned;
    for (const char* part : {"RotorMain", "RotorTail", "Prop", "BoatProp", "Turret", "Gun"})
        if (const Node* const node = model->find(part)) turned.emplace_back(part, node->rotation);
    if (!_load_model(kind, tier)) return;
    model->set_local(place);
    for (const auto& [part, rotation] : turned)
        if (Node* const node = model->find(part)) node->rotation = rotation;
    _sl_on = true;                               // as a fresh model casts them
    // The load emptied the lamps and headlights, so the last known night and beams are applied to
    // the new ones.
    set_lights(_night, _beams);
    _spin_wheels(0);
    apply_draw_range();
}

void Car::apply_draw_range() {
    for (Visual* part : all<Visual>()) part->to = draw_range;
}

// No two are quite alike: some have stood in the sun for longer.
Color Car::traffic_paint(Color fallback) {
    // About 85 in 100 cars get a colour from the table, the rest keep the fallback; either is then
    // varied slightly below.
    const Color c = luck.uniform() < 0.85f ? from_hex(TRAFFIC_PAINT[luck.whole(0, int(std::size(TRAFFIC_PAINT)) - 1)]) : fallback;
    const float high = std::max({c.r, c.g, c.b}), span = high - std::min({c.r, c.g, c.b});
    // The hue is counted in sixths of the colour circle: red 0, green 2, blue 4. Greys have no
    // span and get 0, which also avoids dividing by it.
    const float sixths = span <= 0 ? 0 : high == c.r ? (c.g - c.b) / span : high == c.g ? 2 + (c.b - c.r) / span : 4 + (c.r - c.g) / span;
    // The hue moves by at most 0.09 of a sixth, about 5 degrees. Adding 6 keeps it positive, since
    // it can be as low as -1.09 and fmod would pass the sign on.
    const float hue = sixths + 6 * luck.uniform(-0.015f, 0.015f) + 6, strong = high <= 0 ? 0 : std::min(span / high * luck.uniform(0.9f, 1.05f), 1.0f);
    const float value = std::clamp(high * luck.uniform(0.88f, 1.04f), 0.04f, 1.0f);
    // Turns hue, strength and value back into one channel. For pure red the hue is 6: channel(5)
    // gets k = 5 and the full value, channel(3) and channel(1) get k = 3 and 1 and are lowered by
    // strong.
    const auto channel = [&](float n) {
        const float k = std::fmod(n + hue, 6.0f);
        return value * (1 - strong * std::clamp(std::min(k, 4 - k), 0.0f, 1.0f));
    };
    return {channel(5), channel(3), channel(1)};
}

// New paint on dents looks cheap, so that a private car is mended first.
void Car::repaint(Color color) {
    paint = color;
    // This must come before the loop, since a repair loads a new model and with it new paint
    // materials. Hit points stay as they are; mend() is what restores those.
    if (damaged() && !burnt && service.empty() && kind != "police") _repair();
    for (const auto& material : paint_mats)
        if (material->name.starts_with("Paint")) material->color = color, material->mark(marks::C0, color);
}

// A burnt-out car stays a wreck. For others the fire is put out along with the refill, and the
// model is loaded anew just if something on it is damaged.
void Car::mend() {
    if (burnt) return;
    hp = MAX_HP;
    put_out();
    if (damaged()) _repair();
}

// The dents go because a whole model takes the place of the old one, whichever tier was shown
// before. If it can't be loaded, the damaged one stays.
void Car::_repair() {
    if (!_load_model(kind, "base")) return;
    _sl_on = true;                               // as a fresh model casts them
    apply_draw_range();
}

void Car::set_lights(float night, bool real) {
    _night = night, _beams = real;
    for (const auto& lamp : lamp_mats) {
        const float strength = lamp->name.starts_with("TaxiSign") ? 0.8f : lamp->glow.g > 0.5f ? 4.0f : 2.5f;
        // By day a lamp keeps a faint glow of 0.15. At a night of 0.5 a lamp with much green in
        // its glow, as white has, reaches 2, others 1.25 and a taxi sign 0.4.
        lamp->glow_energy = std::max(0.15f, night * strength);
    }
    _shine_from_afar();
    constexpr float DUSK = 0.3f, DARK = 0.65f;   // of the night
    const bool shine = real && night > DUSK;
    // The beams are made the first time they are needed and then kept; by day they are just
    // hidden. After a new model the list is empty, so they are built again at its lamps.
    if (shine && _headlights.empty() && model)
        for (const Vec3 at : car_art_of::lights(*this)) {
            Light* const beam = add<Light>("Headlight");
            beam->kind = Light::SPOT;
            beam->position = at + UP * 0.9f;     // from the lamp itself it would only graze the road
            beam->rotation = {-0.25f, PI, 0};    // lights shine along -z
            beam->range = 28;
            beam->angle = 32 * PI / 180;
            beam->falloff = 0.3f;                // reaches far along the road, and yet burns nobody white who stands before it
            beam->color = {1, 0.93f, 0.8f};
            _headlights.push_back(beam);
        }
    // The size of exactly 1 also keeps this from happening twice: once the lamp is in the list
    // there are two.
    if (shine && kind == "heli" && _headlights.size() == 1) {
        Light* const lamp = add<Light>("BodyLamp");    // over a city at night it would be a dark lump
        lamp->position = {0, 3.4f, -3.6f};
        lamp->range = 8, lamp->energy = 3.2f;
        lamp->color = {1, 0.86f, 0.78f};
        _headlights.push_back(lamp);
    }
    for (Light* beam : _headlights) {
        // A beam goes dark with its lamp: the sign of x tells the side, positive being the left
        // one.
        beam->visible = shine && !(_dmg && _dmg->is_gone(beam->position.x > 0 ? "head_l" : "head_r"));
        // The beam fades in between 0.3 and 0.65 of the night; halfway, at 0.475, it has an energy
        // of 2. The body lamp is no spot and keeps its own.
        if (beam->kind == Light::SPOT) beam->energy = 4 * smoothstep(DUSK, DARK, night);     // at once, a shady street would seem to lie in the sun
    }
}
