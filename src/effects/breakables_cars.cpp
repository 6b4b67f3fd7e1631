#include "core/constants.h"
#include "effects/breakables.h"
#include "effects/breakables_kinds.h"

#include <algorithm>

// What happens when a vehicle drives into the street's things.

namespace {

constexpr float STRUCK = 0.45f, SHOVED = 1.5f;   // how far things go aside, at most, for each metre ahead

// How hard two masses meet, a little more than they would: things fly in this city.
float impulse_of(float closing, float car, float thing, float gain) { return gain * closing / (1 / car + 1 / thing); }

// What is struck beside its middle goes off to that side, and further that way with the next blow. Otherwise a car would push
// ever more things along before its nose.
Vec3 aside(Vec3 normal, Vec3 at, Vec3 thing, Vec3 velocity, float most) {
    constexpr float FULL = 0.4f;                 // m beside the middle
    const Vec3 across = cross(UP, normal);
    const float off = dot(thing - at + velocity * 0.3f, across);
    return unit(normal - across * (most * std::copysign(std::clamp(std::abs(off) / FULL, 0.3f, 1.0f), off)));
}

}  // namespace

bool Breakables::car_strike(Body* body, Vec3 velocity, Vec3 normal, Vec3 at, float mass, float closing, const Shape* shape) {
    const int index = item_of(body, shape, at);
    if (index < 0 || items[index].broken) return false;
    Item& item = items[index];
    const BreakableKind& kind = breakable_kind(item.kind);
    if (kind.pushable) return car_nudge(body, velocity, normal, at, mass, shape);
    if (kind.breaks_from <= 0) return false;
    if (closing >= kind.breaks_from) {
        damage(index, item.hp + 1, -normal * impulse_of(closing, mass, kind.kg, 1.18f), at);
        return true;
    }
    if (item.kind != "Hydrant") item.hp -= std::min(0.5f * closing, item.hp - 1);    // leans a little, and holds
    return false;
}

bool Breakables::car_nudge(Body* body, Vec3 velocity, Vec3 normal, Vec3 at, float mass, const Shape* shape) {
    const int index = item_of(body, shape, at);
    if (index < 0 || items[index].broken || !breakable_kind(items[index].kind).pushable) return false;
    Item& item = items[index];
    const float kg = breakable_kind(item.kind).kg, closing = std::max(-dot(velocity, normal), 0.0f);
    item.broken = true;
    for (Shape* solid : alive(item.shapes)) solid->retire();
    item.shapes.clear();
    const Vec3 way = -aside(normal, at, item.base, {}, STRUCK);
    Vec3 push = way * (impulse_of(closing, mass, kg, 1.18f) / kg);
    push.y = std::max(push.y, std::clamp(0.12f * closing, 0.6f, 3.2f));
    _throw_off(item, push, cross(UP, way) * std::min(closing * 0.4f, 5.0f));
    return true;
}

bool Breakables::car_push_rigid(Body* body, Vec3 velocity, Vec3 normal, Vec3 at, float mass) {
    if (!body || !(body->layer & C::L_DEBRIS)) return false;
    constexpr float RISES = 2, BLOW = 3;         // m/s; what is pushed along slower than a blow isn't lifted, or it would float before the car
    const float closing = -dot(velocity - body->velocity, normal);
    if (closing < 0.15f) return true;
    const float push = impulse_of(closing, mass, std::max(body->kg, 0.1f), 1.15f);
    const float up = closing < BLOW ? 0 : std::clamp((RISES - body->velocity.y) * body->kg, 0.0f, 18.0f);       // however often they meet
    body->impulse(-aside(normal, at, body->position, body->velocity, closing < BLOW ? SHOVED : STRUCK) * push + UP * std::min(push * 0.25f, up), at);
    return true;
}
