#include "game/draw_range.h"

#include "city/world.h"
#include "core/constants.h"
#include "core/game.h"
#include "dressing/passes.h"
#include "effects/breakables.h"

#include "platform/camera.h"
#include "platform/view.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float LOOK_EVERY = 0.5f;               // s
constexpr float LOW = 12, FALL = 40;             // m: up to where all is seen; over how many it would fall to nothing
constexpr float LEAST = 0.35f, STEP = 0.05f;     // in steps, so that things don't come and go with every gust

}  // namespace

float DrawRange::factor_at(float height) {
    if (height < LOW) return 1;
    return std::round(std::clamp(1 - (height - LOW) / FALL, LEAST, 1.0f) / STEP) * STEP;
}

void DrawRange::set(float range, float shadows) {
    _range_base = range;
    _shadow_base = shadows;
    view::quality.shadow_reach = shadows;        // it heeds the height again with the next change of it
    _apply();
}

void DrawRange::_altitude_lod(float dt) {
    _alt_t += dt;
    if (_alt_t < LOOK_EVERY || !game.world) return;
    _alt_t = 0;
    const Camera* const eye = Camera::current();
    if (!eye) return;
    const Vec3 at = eye->world_place().origin;
    const float k = factor_at(at.y - (World::in_bounds(at.x, at.z) ? game.world->ground_base(at.x, at.z) : C::SEA_Y));
    if (std::abs(k - _alt_k) < 0.01f) return;
    _alt_k = k;
    _apply();
    view::quality.shadow_reach = _shadow_base * (0.5f + 0.5f * k);
}

void DrawRange::_apply() const {
    if (game.world) {
        game.world->batch.set_range_scale(_range_base * _alt_k);
        distant_trees::show(*game.world, _alt_k < 1);
    }
    if (Breakables::I) Breakables::I->batch.set_range_scale(_range_base * _alt_k);
}
