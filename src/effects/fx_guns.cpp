/*
 * Shows what a gun gives off when fired: the flash and its light, a wisp of smoke, the thrown
 * shell, the streak of the bullet and the blast behind. Flashes, shells and streaks are taken from
 * pools, while smoke and dust are emitters made afresh by `_emit`, which may give null. The
 * methods set a starting state and drop places that fail `somewhere`. A flash can follow its gun,
 * since the muzzle remembers the node that carries it.
 */
#include "core/settings.h"
#include "core/weapons.h"
#include "effects/fx.h"
#include "effects/pictures.h"

#include "platform/camera.h"
#include "platform/geometry.h"
#include "platform/light.h"
#include "platform/random.h"

#include <algorithm>

// Flashes, tracers, shells and smoke of guns.

namespace {

struct Streak { std::string_view gun; Color color; float width, length, speed; };    // m, m, m/s
constexpr Streak STREAKS[] = {
    {"",        {2.4f, 1.7f, 0.8f}, 0.014f, 5.0f, 260},
    {"pistol",  {2.4f, 1.7f, 0.8f}, 0.013f, 4.5f, 240},
    {"smg",     {2.6f, 1.5f, 0.6f}, 0.012f, 4.0f, 260},
    {"shotgun", {2.2f, 1.5f, 0.8f}, 0.009f, 2.5f, 220},
    {"rifle",   {2.8f, 2.0f, 1.0f}, 0.015f, 7.0f, 340},
    {"sniper",  {2.2f, 2.6f, 3.0f}, 0.020f, 12.0f, 480},
};

// Its own, or else that of guns that sound alike.
const Streak& streak_of(std::string_view gun) {
    const auto of = [](std::string_view name) { return std::find_if(std::begin(STREAKS), std::end(STREAKS), [&](const Streak& s) { return s.gun == name; }); };
    const Gun* const row = gun_of(gun);
    // The gun's own row wins; without one, the row named by its `sfx` is tried, and last the first
    // row, whose name is empty. `row` is null for a gun that `gun_of` does not find, hence the
    // check.
    const auto own = of(gun), found = own == std::end(STREAKS) && row ? of(row->sfx) : own;
    return found == std::end(STREAKS) ? STREAKS[0] : *found;
}

}  // namespace

void FX::Muzzle::hold(const Transform& frame, const Node* gun) {
    // Just the directions are kept: z stays, x and y are rebuilt one long and at right angles, so
    // the scale of the model does not reach the flash.
    const Vec3 z = unit(frame.basis.z), x = unit(cross(frame.basis.y, z));     // guns are models of any size
    _carry({{x, cross(z, x), z}, frame.origin});
    _gun = gun;
}

void FX::Muzzle::_find_carrier() {
    if (const Node* const gun = _gun.get()) hold(gun->world_place(), gun);
}

void FX::muzzle(const Transform& frame, bool strong, float factor, const Node* gun) {
    if (!somewhere(frame.origin) || _muzzles.empty()) return;
    const Vec3 dir = unit(frame.basis.z);
    const float size = luck.uniform(0.26f, 0.36f) * factor * (strong ? 1.5f : 1);
    Flash& flash = _light_up(_muzzles, {0, 0, size * 0.35f}, {2.6f, 1.7f, 0.7f}, size, strong ? 2.6f : 1.5f, 0.05f + 0.015f * factor);
    flash.muzzle->hold(frame, gun);
    flash.quad->material->picture = pictures::flash();
    flash.quad->rotation.z = luck.uniform(0, 2 * PI);
    flash.tongue->scale = Vec3{1, 1, 1} * (size * 2);
    flash.tongue->visible = true;
    // A factor of 0.3 still lights 3.5 m, since it counts as at least 0.5 here.
    flash.light->range = (strong ? 11.0f : 7.0f) * std::max(factor, 0.5f);
    if (factor < 1.3f || Settings::compat()) return;
    if (Emitter* const smoke = _emit(*smoke_tpl, frame.origin + dir * 0.15f, dir)) {        // a wisp: ten shots a second must not hide the street
        smoke->amount = 3, smoke->life = 0.8f;
        smoke->size = smoke->size * 0.5f;
        for (Color& color : smoke->colors) color.a *= 0.35f;
    }
}

void FX::shell(const Transform& frame, Vec3 sideways) {
    if (!somewhere(frame.origin) || !somewhere(sideways) || _shells.empty()) return;
    // The counter goes round the pool, so the shell thrown longest ago is taken back, even in
    // flight.
    Shell& shell = _shells[_next_shell++ % _shells.size()];
    shell.left = 0.9f;
    shell.velocity = unit(sideways) * luck.uniform(1.6f, 2.4f) + UP * luck.uniform(1.2f, 2);
    shell.spin = {luck.uniform(-22, 22), luck.uniform(-9, 9), luck.uniform(-22, 22)};
    shell.mesh->position = frame.origin;
    shell.mesh->visible = true;
}

void FX::backblast(Vec3 at, Vec3 dir, float strength) {
    Emitter* const smoke = _emit(*smoke_tpl, at, dir);
    if (!smoke) return;
    smoke->speed = Vec2{3, 9} * strength;
    smoke->size = smoke->size * (1.4f * strength);
    smoke->drag = 3;
    _emit(*dust_tpl, at, dir);
}

void FX::tracer(Vec3 from, Vec3 to, std::string_view gun) {
    if (!somewhere(from) || !somewhere(to) || length(to - from) < 0.3f || _tracers.empty()) return;
    const Streak& look = streak_of(gun);
    Tracer& tracer = _tracers[_next_tracer++ % _tracers.size()];
    tracer.from = from;
    tracer.far = length(to - from);
    tracer.dir = (to - from) / tracer.far;
    tracer.fresh = true;
    tracer.length = look.length, tracer.width = look.width;
    tracer.at = look.length + 0.5f;            // all of it has left the muzzle: near targets are hit before the next picture
    tracer.speed = look.speed;
    tracer.streak->material->color = look.color;
    // A rifle streak starts with `at` 7.5 m: towards a wall 20 m away it spans 0.5 to 7.5 m,
    // towards one 3 m away 0.5 to 3. Half the head caps the tail, so a target at 0.4 m still gets
    // 0.2 to 0.4.
    const float head = std::min(tracer.at, tracer.far), tail = std::min(0.5f, head / 2);
    tracer.show(tail, head);
    tracer.streak->visible = true;
}

// Turned towards the eye. What passes close to it is thinner, or it would lie across the picture like a beam.
void FX::Tracer::show(float tail, float head) {
    constexpr float CLOSE = 7, LEAST = 0.12f;    // m; of its width
    const Camera* const eye = Camera::current();
    const Vec3 middle = from + dir * ((head + tail) / 2), at = eye ? eye->world_place().origin : middle + UP;
    // Full width from 7 m on, half at 3.5 m, and no less than 0.12 of it. The nearest point of the
    // streak counts, as a long one may pass the eye far from its middle. `::length` is the
    // function; the plain name is the field.
    const float thin = std::clamp(::length(closest_on_segment(at, from + dir * tail, from + dir * head) - at) / CLOSE, LEAST, 1.0f);
    const Vec3 across = unit(cross(at - middle, dir));
    streak->rotation = angles(Basis{dir, across, cross(dir, across)});
    streak->scale = {std::max(head - tail, 0.01f), 3 * width * thin, 1};
    streak->position = middle;
}
