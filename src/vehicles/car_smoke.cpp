/*
 * Smokes the tyres of a sliding road car and the engine of a damaged or burning vehicle. Both
 * ticks make their emitters on first need, hang them on the car and afterwards retune them from
 * its present state; a timer adds loose puffs behind the tyres while the slide lasts.
 */
#include "core/game.h"
#include "effects/fx.h"
#include "vehicles/car.h"
#include "vehicles/car_damage.h"
#include "vehicles/car_kinds.h"

#include "platform/assets.h"
#include "platform/emitter.h"

#include <algorithm>

// Rubber that burns when the tail hangs out, and engines that have had enough.

void Car::_skid_tick(float dt) {
    if (car_kind(kind)->family != Family::ROAD || !game || !game->fx) return;
    const bool sliding = mode == "player" && std::abs(spd) > 3 && !air && (std::abs(lat) > 1.7f || (hb_k > 0.32f && std::abs(spd) > 5));
    // Emitters outlive the slide that made them, so a tick without a slide still has to get past
    // here to switch them off.
    if (!sliding && _skid_fx.empty()) return;
    if (_skid_fx.empty())
        for (const float side : {-0.85f, 0.85f}) {
            Emitter* const smoke = add(game->fx->make_skid_emitter());
            smoke->position = {side, 0.12f, -1.25f};
            _skid_fx.push_back(smoke);
        }
    const float strength = std::clamp(std::max(std::abs(lat) / 8, hb_k), 0.35f, 1.6f);
    const Vec3 x = -right(), away = std::abs(lat) > 0.2f ? x * (lat > 0 ? -1.0f : 1.0f) : Vec3{};
    for (Emitter* smoke : _skid_fx) {
        smoke->emitting = sliding;
        smoke->speed = {0.6f + 0.8f * strength, 1.4f + 1.8f * strength};
        smoke->amount = std::clamp(int(18 + 16 * strength), 16, 36);
        // The emitter hangs on the car, so the wanted world direction is turned back into the
        // car's own axes.
        smoke->direction = inverse(world_place().basis) * unit(UP * 0.85f + away * 0.5f);
    }
    // The timer also runs down between slides, so that a new slide puffs at once.
    _tyre_t -= dt;
    if (!sliding || _tyre_t > 0) return;
    _tyre_t = 0.11f;
    for (const float side : {-0.85f, 0.85f}) game->fx->tyre_smoke(world_place() * Vec3{side, 0.14f, -1.3f}, UP - x * (lat * 0.15f), strength);
}

// A plume over the engine, thicker with every stage, and over a fire.
void Car::_eng_smoke_tick(int stage) {
    if (!_eng_fx) {
        std::unique_ptr<Node> copy = copy_of(*CarDamage::smoke_tpl(*game->fx, std::max(stage, 1)));
        _eng_fx = static_cast<Emitter*>(add(std::move(copy)));
        _eng_fx->once = false;
        _eng_fx->burst = 0.05f;
        _eng_fx->life = 1.6f + 0.4f * float(stage);
        _eng_fx->direction = UP;
        _eng_fx->position = _two_wheels() ? Vec3{0, 0.7f, 0.3f} : Vec3{0, 1.05f, 1.55f};
    }
    _eng_fx->emitting = stage > 0 || fire_node;
    const float strength = 0.6f + 0.5f * float(stage) + (fire_node ? 0.8f : 0.0f);
    // Stage 1 without fire gives strength 1.1 and an amount of 25; stage 2 on fire gives 2.4,
    // whose 40 is cut to 36.
    _eng_fx->amount = std::clamp(int(12 + 12 * strength), 12, 36);
    _eng_fx->speed = {0.5f + 0.4f * strength, 1.2f + 0.9f * strength};
}
