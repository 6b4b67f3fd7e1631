/*
 * Turns a car into an ambulance, a fire engine, a police, SWAT or army car, and runs its flashing
 * lights. The make_ methods set the mode, marks and model; _apply_kits then shows the parts that
 * fit the marks. _bind_sirens pairs each lens with a light under the same index in siren_m and
 * siren_l, and _siren and _siren_off work on these pairs.
 */
#include "core/marks.h"
#include "core/settings.h"
#include "vehicles/car.h"
#include "vehicles/car_plates.h"

#include "platform/light.h"

#include <algorithm>

// Cars in somebody's service: what they wear, and how they flash.

namespace {

constexpr Color AMBULANCE_WHITE{0.96f, 0.96f, 0.94f}, FIRE_RED{0.78f, 0.06f, 0.05f}, SWAT_BLACK{0.05f, 0.055f, 0.07f};
constexpr float FLASHES = 3;                     // a second, each of them double
constexpr float LENS_ON = 3, LENS_OFF = 0.05f;

void shine(const Visual& lens, bool on) {
    for (const auto& glass : lens.materials) glass->glow_energy = on ? LENS_ON : LENS_OFF;
}

}  // namespace

void Car::make_service(const std::string& what) {
    service = what;
    if (kind != what) _load_model(what, "base");
    repaint(what == "ambulance" ? AMBULANCE_WHITE : FIRE_RED);
    ensure_road_detail();
}

// Any one sign will do: a parked police car counts by its kind, an army car by chase.army,
// whatever its model.
bool Car::is_police() const { return kind == "police" || mode == "police" || chase.army || has_mark(marks::SWAT); }

void Car::make_police() {
    mode = "police";
    chase = {};
    if (kind != "police") _load_model("police", "base");
    ensure_road_detail();
}

void Car::make_swat() {
    mark(marks::SWAT);                                // first: the model asks for it
    mode = "police";
    chase = {};
    if (kind != "van") _load_model("van", "base");
    ensure_road_detail();
    repaint(SWAT_BLACK);
    // A car that was a van already has loaded nothing above, so its parts and lamps must be
    // brought into line with the new mark here.
    _apply_kits();
    _bind_sirens();
}

void Car::make_army() {
    mode = "police";
    // With a crew of 0, _occ_update doesn't take it for a pursuer and seats nobody in it on that
    // account.
    chase = {.crew = 0, .army = true};
    hp = 3 * MAX_HP;
}

// What only some cars of a kind wear.
void Car::_apply_kits() {
    for (Node* part : model->all<Node>()) {
        if (part->name.starts_with("KitSWAT")) part->visible = has_mark(marks::SWAT);
        if (part->name.starts_with("LiveryDelivery")) part->visible = !has_mark(marks::SWAT);
    }
    if (kind == "police") PolicePlates::apply(*this);
}

void Car::_unbind_sirens() {
    for (const Handle<Light>& light : siren_l)
        if (Light* const lamp = light.get()) lamp->retire();
    // The lights were added by the car and are retired; the lenses belong to the model and are
    // merely forgotten.
    siren_l.clear(), siren_m.clear();
}

// Each lens has a light of its own, which stays dark until the siren runs.
void Car::_bind_sirens() {
    _unbind_sirens();
    if (kind != "police" && kind != "ambulance" && kind != "firetruck" && !(kind == "van" && has_mark(marks::SWAT))) return;
    // The fire engine's second lens is red too. The colour below goes by the lens's name, not by
    // its place in this list.
    for (const char* name : {"LightbarRed", kind == "firetruck" ? "LightbarRedR" : "LightbarBlue"}) {
        Visual* const lens = model->find<Visual>(name);
        if (!lens || !lens->mesh) continue;
        const bool blue = lens->name == "LightbarBlue";
        lens->materials.resize(lens->mesh->surfaces().size());
        for (size_t i = 0; i < lens->materials.size(); ++i) {
            // Each lens gets glass of its own, for shine writes into the material, and a shared
            // one would flash on other cars as well.
            const auto shared = lens->in_effect(int(i));
            auto glass = shared ? std::make_shared<Material>(*shared) : std::make_shared<Material>();
            glass->glow = blue ? Color{0.08f, 0.24f, 1} : Color{1, 0.035f, 0.025f};
            glass->glow_energy = LENS_OFF;
            lens->materials[i] = glass;
        }
        Light* const light = add<Light>("SirenLight");
        // The light hangs on the car, not on the model, so the lens's position is first carried
        // through the model's own place.
        light->position = model->local_place() * lens->position + UP * 0.12f;
        light->color = blue ? Color{0.12f, 0.28f, 1} : Color{1, 0.08f, 0.04f};
        light->energy = 2.2f;
        light->range = 6;
        light->visible = false;
        siren_m.push_back(lens), siren_l.push_back(light);
    }
}

void Car::_siren(float dt) {
    siren_t += dt;
    const bool lit = art_tier != "far" && (!Settings::web() || _cam_d < 55);
    for (size_t k = 0; k < siren_m.size(); ++k) {
        // The second lens runs half a turn behind. At siren_t = 0.1 the first has q = 0.3 and is
        // on, in its second flash; the other has 0.8 and is dark.
        const float phase = FLASHES * siren_t + (k == 0 ? 0 : 0.5f), q = phase - std::floor(phase);
        const bool on = q < 0.17f || (q > 0.25f && q < 0.42f);
        // From afar only the light is spared; the lens goes on flashing.
        if (Light* const light = siren_l[k].get()) light->visible = on && lit;
        if (const Visual* const lens = siren_m[k].get()) shine(*lens, on);
    }
}

void Car::_siren_off() {
    // So the next run begins with the first lens lit.
    siren_t = 0;
    for (const Handle<Light>& light : siren_l)
        if (Light* const lamp = light.get()) lamp->visible = false;
    for (const Handle<Visual>& lens : siren_m)
        if (const Visual* const glass = lens.get()) shine(*glass, false);
}
