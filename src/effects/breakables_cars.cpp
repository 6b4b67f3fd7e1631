/*
 * Decides whether a thing in a car's way breaks, is shoved aside or stops the car. car_strike
 * finds the item, passes pushable kinds on to car_nudge and breaks others through damage once the
 * closing speed is high enough. car_push_rigid handles debris that is already loose and needs no
 * item. The normal points from the thing towards the car, so pushes go against it.
 */
#include "core/constants.h"
#include "effects/breakables.h"
#include "effects/breakables_kinds.h"

#include <algorithm>

// What happens when a vehicle drives into the street's things.

namespace {

// How hard two masses meet, a little more than they would: things fly in this city.
float impulse_of(float closing, float car, float thing, float gain) { return gain * closing / (1 / car + 1 / thing); }

}  // namespace

bool Breakables::car_strike(Body* body, Vec3 velocity, Vec3 normal, Vec3 at, float mass, float closing, const Shape* shape) {
    const int index = item_of(body, shape, at);
    if (index < 0 || items[index].broken) return false;
    Item& item = items[index];
    const BreakableKind& kind = breakable_kind(item.kind);
    if (kind.pushable) return car_nudge(body, velocity, normal, at, mass, shape);
    if (kind.breaks_from <= 0) return false;
    if (closing >= kind.breaks_from) {
        // One point more than is left, so it breaks at once. At 10 m/s a car of 1400 kg gives a 48
        // kg bollard about 548, or 11.4 m/s.
        damage(index, item.hp + 1, -normal * impulse_of(closing, mass, kind.kg, 1.18f), at);
        return true;
    }
    // At least 1 hp remains, so bumps below the breaking speed never fell it by themselves.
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
    Vec3 push = -normal * (impulse_of(closing, mass, kg, 1.18f) / kg);
    // Lifts it even at a touch: by 0.6 m/s at least, and by 1.2 at a closing speed of 10.
    push.y = std::max(push.y, std::clamp(0.12f * closing, 0.6f, 3.2f));
    _throw_off(item, push, cross(UP, -normal) * std::min(closing * 0.4f, 5.0f));
    return true;
}

bool Breakables::car_push_rigid(Body* body, Vec3 velocity, Vec3 normal, Vec3 at, float mass) {
    if (!body || !(body->layer & C::L_DEBRIS)) return false;
    constexpr float RISES = 2;                   // m/s
    const float closing = -dot(velocity - body->velocity, normal);
    if (closing < 0.15f) return true;
    const float push = impulse_of(closing, mass, std::max(body->kg, 0.1f), 1.15f);
    // This lift shrinks to nothing as the body nears 2 m/s upwards, so repeated contacts do not
    // add up: 16 kg rising at 1 m/s gets at most 16.
    const float up = std::clamp((RISES - body->velocity.y) * body->kg, 0.0f, 18.0f);       // however often they meet
    body->impulse(-normal * push + UP * std::min(push * 0.25f, up), at);
    return true;
}
