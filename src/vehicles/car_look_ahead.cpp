#include "core/constants.h"
#include "core/marks.h"
#include "effects/breakables.h"
#include "effects/breakables_kinds.h"
#include "vehicles/car.h"

#include "platform/scene.h"

#include <algorithm>

// What a fast car meets before its hull does: thin poles at the bumper, and whatever already stands inside it.

namespace {

constexpr float EYE = 0.55f;                     // m above the ground
constexpr float HEAVY = 50;                      // kg: below that a thing hardly slows a car
constexpr int CLEARED = 12;                      // ticks in which the rest of a light thing is no wall

Vec3 outwards(const Hit& hit, Vec3 otherwise) {
    const Vec3 n = level(hit.normal);
    return length(n) > 0.01f ? unit(n) : otherwise;
}

}  // namespace

// True: it has broken something and drives on through it. Riders are thrown off by what a car fells.
bool Car::_pole_sweep(float dt, Vec3 vh) {
    Breakables* const props = Breakables::I;
    if (!props || std::abs(spd) < 7 || _two_wheels()) return false;
    const Vec3 ahead = fwd() * std::copysign(1.0f, spd), way = ahead * (std::abs(spd) * std::max(dt, 0.008f) + 0.45f);
    for (const float aside : {0.0f, 0.75f, -0.75f}) {
        const Vec3 from = position + ahead * hull.y + right() * aside + UP * EYE;
        const Hit hit = physics::ray(from, from + way, mask & (C::L_WORLD | C::L_PROP), {this});
        if (hit && props->car_strike(hit.body, vh, outwards(hit, -ahead), hit.point, mass(), std::abs(spd), hit.shape)) return true;
    }
    return false;
}

// True: it has met another car or a wall, and its speed has changed.
bool Car::_motion_sweep(float dt, Vec3 vh) {
    const Vec3 ahead = fwd() * std::copysign(1.0f, spd), way = ahead * (std::abs(spd) * std::max(dt, 0.008f) + 0.35f);
    Hit hit;
    for (const float aside : {0.0f, 0.7f, -0.7f}) {
        const Vec3 from = position + right() * std::clamp(aside, -hull.x, hull.x) + UP * EYE;
        const Hit met = physics::ray(from, from + way, mask & (C::L_WORLD | C::L_PROP | C::L_CAR), {this});
        if (met && met.normal.y <= 0.7f && met.share < hit.share) hit = met;               // a ramp is no wall
    }
    if (!hit) return false;
    const Vec3 n = outwards(hit, -ahead);
    if (Car* const other = dynamic_cast<Car*>(hit.body)) {
        if (_ram(*other)) return false;
        const float closing = dot(vh - other->fwd() * other->spd - other->right() * other->lat, -n);
        const float spin = yaw_w, its_spin = other->yaw_w;
        _share_momentum(*other, hit.point, n, vh);
        spd = dot(vh, fwd()), lat = dot(vh, right());
        const float turned = yaw_w - spin, its_turn = other->yaw_w - its_spin;
        if (dot(fwd(), other->fwd()) < -0.8f && turned * its_turn > 0 && std::min(std::abs(turned), std::abs(its_turn)) > 0.015f) other->yaw_w = its_spin - its_turn;
        if (closing > 2.5f) _crash(hit, n, closing, other), other->_crash(hit, -n, closing, this);
        if (closing > 5)
            for (Car* car : {this, other})
                if (car->mode == "ai") car->mode = "parked", car->mark(marks::KNOCKED, 0.0f);
        position += n * 0.08f;
        other->position -= n * 0.08f;
        return true;
    }
    if (Breakables* const props = Breakables::I) {
        const int item = props->item_of(hit.body, hit.shape, hit.point);
        const float kg = hit.body->moves == BY_PHYSICS ? std::max(hit.body->kg, 1.0f) : item >= 0 ? breakable_kind(props->items[size_t(item)].kind).kg : 16;
        if (Breakables::car_push_rigid(hit.body, vh, n, hit.point, mass()) || props->car_strike(hit.body, vh, n, hit.point, mass(), std::abs(spd), hit.shape)) {
            const float lost = 1.15f / (1 / mass() + 1 / std::max(kg, 0.5f)) / mass();
            spd *= std::max(1 - lost, kg >= HEAVY ? 0.88f : 0.97f);
            dent(hit.point, n, kg >= HEAVY ? 0.05f : 0.02f);
            if (kg < HEAVY) _cleared_until = scene::ticks() + CLEARED;
            return false;
        }
    }
    if ((hit.body->layer & C::L_DEBRIS) || scene::ticks() < _cleared_until) return false;
    _remember_wall(hit.point, n);
    dent(hit.point, n, std::clamp((std::abs(spd) - 6) / 20, 0.08f, 0.55f));
    position -= ahead * std::max(0.12f, length(way) * (1 - hit.share) + 0.08f);
    spd *= 0.15f;
    return true;
}
