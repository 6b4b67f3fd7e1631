#include "city/world.h"
#include "core/constants.h"
#include "core/game.h"
#include "effects/fx.h"
#include "frontend/hud.h"
#include "player/player.h"
#include "rules/car_harm.h"
#include "rules/traffic.h"
#include "vehicles/car.h"
#include "vehicles/car_kinds.h"

#include "platform/scene.h"

#include <algorithm>

// On the water: boats float, everything else sinks.

namespace {

constexpr float EDGE = 2600;                     // m from the middle of the map
constexpr float AIR_LEFT = 1.4f, SUNK = 7;       // s until those inside have drowned, and until nothing is left
constexpr float SHALLOWS = C::SEA_Y - 0.3f;      // m: higher ground carries a boat

float seconds() { return float(double(scene::clock_us() % 1'000'000'000) / 1e6); }

}  // namespace

// How high the swell lifts a boat; in the shallows it rests on the ground.
float Car::_afloat() const {
    const float swell = C::SEA_Y - 0.15f + 0.12f * std::sin(1.3f * seconds() + 0.05f * position.x), ground = world->ground_base(position.x, position.z);
    return ground > SHALLOWS && World::in_bounds(position.x, position.z) ? std::max(swell, ground + 0.04f) : swell;
}

bool Car::_boat_beached() const {
    const float x = position.x, z = position.z;
    if (!world || car_kind(kind)->family != Family::BOAT || !World::in_bounds(x, z)) return false;          // far out it is deep
    return world->is_sand(x, z) || !world->is_water(x, z) || world->ground_base(x, z) > C::SEA_Y - 0.25f;
}

// A quay stops a boat before its bow meets the stones. Onto a beach it may run, and off again.
bool Car::_boat_blocked() const {
    const auto open = [&](Vec3 at) { return world->is_water(at.x, at.z) || world->is_sand(at.x, at.z); };
    if (std::max(std::abs(position.x), std::abs(position.z)) > EDGE || !open(position)) return true;
    const float lead = spd > 0 ? 2.9f : -2.6f;
    const Vec3 bow = position + fwd() * lead, cheeks = position + fwd() * (0.7f * lead);
    return spd != 0 && !(open(bow) && open(cheeks + right() * 0.9f) && open(cheeks - right() * 0.9f));
}

void Car::_boat_visual(float dt) {
    const float t = seconds();
    _pitch = lerp(_pitch, -0.12f * std::clamp(spd / 32, 0.0f, 1.0f) + 0.03f * std::sin(1.7f * t), std::min(3 * dt, 1.0f));
    _roll = lerp(_roll, -0.15f * steer * std::clamp(spd / 20, 0.0f, 1.0f) + 0.03f * std::sin(1.1f * t), std::min(3 * dt, 1.0f));
    model->rotation = {_pitch, 0, _roll};
    if (Node* const screw = model->find("BoatProp")) screw->rotation.z = std::remainder(screw->rotation.z + 3.5f * spd * dt, 2 * PI);
    _wake_tick();
}

void Car::_wake_tick() {
    if (!game || !game->fx) return;
    const bool on = std::abs(spd) > 1.5f && !_boat_beached();
    if (_wake.empty() && !on) return;
    if (_wake.empty()) {
        const struct { Vec3 at, way; } SIDES[] = {{{0.75f, 0, -2.4f}, {1, 0, -0.55f}}, {{-0.75f, 0, -2.4f}, {-1, 0, -0.55f}}, {{0, 0, -2.9f}, {0, 0, -1}}};
        for (const auto& side : SIDES) {
            Emitter* const foam = add(game->fx->make_wake_emitter(side.at.x == 0));
            foam->position = side.at;
            foam->direction = inverse(basis(foam->rotation)) * unit(side.way);
            _wake.push_back(foam);
        }
    }
    const float k = std::clamp(std::abs(spd) / 22, 0.0f, 1.0f);
    for (Emitter* foam : _wake) {
        foam->emitting = on;
        foam->position.y = C::SEA_Y + 0.17f - position.y;
        foam->speed = {0.4f + 1.6f * k, 0.8f + 2.6f * k};
        foam->size = {0.7f + 0.6f * k, 1.1f + k};
    }
}

bool Car::_goes_under() const {
    if (drown_t >= 0) return true;
    const float x = position.x, z = position.z;
    return world->is_water(x, z) && position.y < C::SEA_Y + 0.6f && world->ground_base(x, z) < C::SEA_Y + 0.1f;
}

// Nose first and ever faster, among bubbles. Whoever is still inside after a moment goes down with it.
void Car::_drown(float dt) {
    Player* const he = driver.get();
    if (drown_t < 0) {
        drown_t = 0;
        if (game->fx) game->fx->plunge(world_place() * Vec3{0, 0, 0.6f * hull.y}, 2.2f);
        if (he && car_kind(kind)->family == Family::TWO_WHEELS) return he->exit_car(true);       // no cabin holds him
        if (he && game->hud) game->hud->note("Your car is sinking!", 2);
        if (mode == "ai" || mode == "police") mode = "parked";
    }
    drown_t += dt;
    air = false;
    y_vel = yaw_w = 0;
    spd *= std::exp(-2.5f * dt), lat *= std::exp(-4 * dt);
    constexpr float SLIPS = 4;                   // m/s off a quay's edge, or it would sink through the paving
    for (const float end : {1.0f, -1.0f}) {
        const Vec3 tip = position + fwd() * (end * hull.y);
        if (world->is_water(tip.x, tip.z)) continue;
        position -= fwd() * (end * SLIPS * dt);
        spd = -end * std::min(std::abs(spd), 1.0f);
    }
    const float bed = std::min(world->ground_base(position.x, position.z), C::SEA_Y - 3);
    position.y = std::max(bed, position.y - (0.5f + 0.6f * drown_t) * dt);
    _plane = {};
    _face_heading();
    _pitch = lerp(_pitch, 0.2f, 0.8f * dt);
    if (game->fx && std::fmod(drown_t, 0.25f) < dt && position.y > bed) {
        const Vec3 nose = position + fwd() * 1.4f;
        game->fx->_emit(*game->fx->smoke_tpl, {nose.x, C::SEA_Y + 0.1f, nose.z}, UP);
    }
    if (drown_t < AIR_LEFT) return;
    clear_occ();
    if (he) return game->car_harm.on_car_drowned(this);
    if (drown_t < SUNK) return;
    fixed_steps = false;
    game->traffic._remove_car(this);
}
