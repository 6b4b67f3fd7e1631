#include "core/game.h"
#include "effects/fx.h"
#include "vehicles/car.h"
#include "vehicles/car_kinds.h"

#include "platform/emitter.h"

#include <algorithm>

// Rubber that burns when the tail hangs out.

void Car::_skid_tick(float dt) {
    if (car_kind(kind)->family != Family::ROAD || !game || !game->fx) return;
    const bool sliding = mode == "player" && std::abs(spd) > 3 && !air && (std::abs(lat) > 1.7f || (hb_k > 0.32f && std::abs(spd) > 5));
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
        smoke->direction = inverse(world_place().basis) * unit(UP * 0.85f + away * 0.5f);
    }
    _tyre_t -= dt;
    if (!sliding || _tyre_t > 0) return;
    _tyre_t = 0.11f;
    for (const float side : {-0.85f, 0.85f}) game->fx->tyre_smoke(world_place() * Vec3{side, 0.14f, -1.3f}, UP - x * (lat * 0.15f), strength);
}
