#include "characters/humanoid.h"
#include "city/kerbs.h"
#include "city/world.h"
#include "core/constants.h"
#include "core/marks.h"
#include "player/player.h"
#include "pose/pose_mod.h"
#include "vehicles/car.h"
#include "vehicles/car_handling.h"
#include "vehicles/car_kinds.h"

#include "platform/input.h"
#include "platform/random.h"
#include "platform/run.h"

#include <algorithm>

// What one sees of weight: the body leans, dives and sags, wheels turn and stay on the ground.

namespace {

constexpr float WHEEL_UP = 0.16f, WHEEL_DROP = 0.15f;        // m
constexpr float FASTEST_SPIN = 0.2f;                         // rad a frame: faster, and wheels seem to turn backwards

constexpr float MOST_LIFTED = 0.35f;                         // m: the body, when its wheels have no room left
constexpr float SITS_AT = 0.72f;                             // of the entry: from there on the driver weighs on the springs
constexpr float HARD_HIT = 32;                               // m/s: tosses the body about
constexpr float STAYS_UP = 4, ON_ITS_SIDE = 1.25f;           // m/s: slower, a bike without a rider falls over; rad
constexpr float REACHES = 1.1f;                              // m: who wants to ride it picks it up from there

float eased(float from, float to, float rate, float dt) { return lerp(from, to, std::min(rate * dt, 1.0f)); }

// The hub, smeared spokes, and the dark edge of a tyre that turns too fast to be seen.
std::shared_ptr<Texture> blur_texture() {
    static const auto made = [] {
        constexpr int SIZE = 128;
        Image disc(SIZE, SIZE);
        for (int y = 0; y < SIZE; ++y)
            for (int x = 0; x < SIZE; ++x) {
                const float d = std::hypot(float(x) - 63.5f, float(y) - 63.5f) / 64;
                float grey = 0, alpha = 0;
                if (d >= 0.16f && d < 0.24f) alpha = (d - 0.16f) / 0.08f * 0.9f, grey = 0.72f;
                else if (d >= 0.24f && d < 0.86f) alpha = 0.9f - 0.06f * std::sin(40 * d), grey = 0.6f + 0.08f * std::sin(23 * d);
                else if (d >= 0.86f && d < 1) alpha = (1 - d) / 0.14f * 0.7f, grey = 0.18f;
                disc.set(x, y, {grey, grey, 1.02f * grey, std::clamp(alpha, 0.0f, 1.0f)});
            }
        return texture(disc);
    }();
    return made;
}

}  // namespace

float Car::mass() const {
    float people = 70 * float(occ.size());
    if (const Player* const p = driver.get(); p && 1 - p->enter_t / std::max(p->enter_dur, 0.01f) >= SITS_AT) people += 78;
    return hd().mass + people;
}

void Car::_attitude(float dt) {
    if (drown_t >= 0) {                          // it plunges, and goes down as it is
        constexpr float DEEP = 0.6f;             // m: as high above the sea as it began
        model->position = {0, -DEEP * (1 - std::exp(-3 * drown_t)), 0};
        model->rotation = {_pitch, 0, _roll};
        return;
    }
    switch (car_kind(kind)->family) {
        case Family::AIRCRAFT: return kind == "heli" ? _heli_visual(dt) : _wing_visual(dt);
        case Family::BOAT: return _boat_visual(dt);
        case Family::TANK: return _tank_visual(dt);
        default: break;
    }
    const Handling& car = hd();
    if (_two_wheels()) {
        const float w = spd * std::tan(steer) / std::max(car.L, 0.5f);
        const float most = car_kind(kind)->leans;
        _roll = eased(_roll, std::clamp(-std::atan(spd * w / 9.8f) * 0.85f, -most, most), 5, dt);
        const bool wheelie = kind != "bike" && mode == "player" && input::held(Key::W) && input::held(Key::SHIFT) && spd > 2 && spd < 20;
        _pitch = eased(_pitch, wheelie ? -0.35f : 0.0f, wheelie ? 3 : 6, dt);
        const Player* const comes = mode == "player" ? driver.get() : nullptr;
        const bool in_hand = !comes || length(level(comes->position - position)) < REACHES;
        if ((mode != "parked" && in_hand) || !occ.empty()) lost_rider = false;
        const bool falls = lost_rider && std::abs(spd) < STAYS_UP;
        _fallen = approach(_fallen, falls ? 1 : 0, (falls ? 2.4f : 1.0f) * dt);
        const Slope under = _slope_below(dt);
        model->position = {0, under.lift + 0.35f * std::abs(std::sin(_pitch)), 0.7f * std::sin(_pitch)};
        model->rotation = {_pitch - under.climb, 0, lerp(_roll, ON_ITS_SIDE, _fallen * _fallen)};
        if (Player* const rider = driver.get(); rider && rider->hum->pose) rider->hum->pose->ride_lean = _roll;
        return;
    }
    if (mode == "player") {
        const float soft = car.h / 0.5f;
        _roll = eased(_roll, std::clamp(ay_s * 0.008f * soft, -0.1f, 0.1f), 6, dt);
        _pitch = eased(_pitch, air ? std::clamp(-y_vel * 0.012f, -0.18f, 0.18f) : std::clamp(-ax_s * 0.006f * soft, -0.06f, 0.05f), 7, dt);
    } else {
        _roll = eased(_roll, -steer * std::clamp(spd / 22, -1.0f, 1.0f) * 0.09f, 5, dt);
        _pitch = eased(_pitch, 0, 5, dt);
    }
    // People weigh the body down on its springs.
    static const bool all_soft = run::env_set("T566_OLDSAG");
    const float target = (mass() - car.mass) * 0.058f / 78 * std::clamp(1450 / std::max(car.mass, 700.0f), 0.5f, 1.4f) * (all_soft ? 1 : car_kind(kind)->soft);
    _sag_v += (121 * (target - _sag) - 2 * 0.52f * 11 * _sag_v) * dt;
    _sag = std::clamp(_sag + _sag_v * dt, -0.012f, 0.14f);

    _tumble_tick(dt);
    const bool tosses = _kick_imp >= HARD_HIT || std::abs(spd) > 36;
    const float most_pitch = tosses ? 0.36f : 0.22f, most_roll = tosses ? 0.34f : 0.26f;
    const float pitch = std::clamp(_pitch + _kick_p, -most_pitch, most_pitch) + _tum.x, roll = std::clamp(_roll + _kick_r, -most_roll, most_roll) + _tum.y;
    const float lift = 0.95f * hull.x * std::abs(std::sin(_tum.y)) + 0.9f * hull.y * std::abs(std::sin(_tum.x));     // corners stay out of the ground
    model->rotation = {pitch, 0, roll};
    model->position = {0, lift - _sag, 0};
    _kick_p = approach(_kick_p, 0, 5.2f * dt);
    _kick_r = approach(_kick_r, 0, 5.4f * dt);
    if (std::max(std::abs(_kick_p), std::abs(_kick_r)) < 0.01f) _kick_imp = approach(_kick_imp, 0, 8 * dt);
}

// An explosion beside it shoves, spins and lifts it, and the lighter it is, the farther.
void Car::blast_push(Vec3 centre, float k, float power) {
    const CarKind* const row = car_kind(kind);
    if (burnt || !model || !row || row->family == Family::AIRCRAFT || row->family == Family::TANK) return;
    Vec3 away = level(position - centre);
    if (length(away) < 0.05f) away = C::fwd(luck.uniform(0, 2 * PI));
    away = unit(away);
    power = std::min(power, 2.6f);
    const float light = std::sqrt(1500 / std::max(mass(), 200.0f));
    if (mode == "ai") mode = "parked", mark(marks::KNOCKED, 0.0f);
    if (mode == "parked") coast_t = std::max(coast_t, 0.5f);
    const Vec3 shove = away * (17 * k * power * light);
    spd += dot(shove, fwd()), lat += dot(shove, right());
    yaw_w += luck.uniform(-3, 3) * k * light;
    _contact_yaw_t = std::max(_contact_yaw_t, 0.8f);
    y_vel = std::max(y_vel, (2.5f + 7 * k) * power * std::min(light, 1.4f));
    if (k > 0.25f && row->family != Family::BOAT) position.y += 0.1f;
    if (row->family != Family::ROAD) return;
    const float tumbles = std::clamp(k * power * std::min(light, 1.3f), 0.0f, 1.6f);
    _tum_v += Vec2{7.5f * dot(away, fwd()), 9.5f * dot(away, right())} * tumbles + Vec2{luck.uniform(-1, 1), luck.uniform(-1, 1)} * tumbles;
}

void Car::bump(Vec3 over) {
    constexpr float TIPS = 0.045f, HOPS = 0.12f; // rad; m that a light machine rises
    const Vec3 off = over - position;
    if (_two_wheels()) _slope.lift = std::max(_slope.lift, HOPS);
    _kick_p -= std::copysign(TIPS, dot(off, fwd()));
    _kick_r -= std::copysign(TIPS, dot(off, right()));
}

// Thrown, it turns freely; on the ground, or after too long in the air, it swings back onto its wheels.
void Car::_tumble_tick(float dt) {
    if (_tum == Vec2{} && _tum_v == Vec2{}) return;
    _tum_air = position.y > _gy_prev + 0.12f ? _tum_air + dt : 0;
    if (_tum_air > 0 && _tum_air < 1.6f) {
        _tum += _tum_v * dt;
        _tum_v *= 1 - 0.6f * dt;
    } else {
        _tum_v += (_tum * -38 - _tum_v * 7.5f) * dt;
        _tum += _tum_v * dt;
        if (length(_tum) < 0.004f && length(_tum_v) < 0.05f) _tum = _tum_v = {};
    }
    const auto bounce_at = [](float& angle, float& rate, float most) {
        if (std::abs(angle) > most) angle = std::copysign(most, angle), rate *= -0.3f;
    };
    bounce_at(_tum.x, _tum_v.x, 0.5f);
    bounce_at(_tum.y, _tum_v.y, 1.2f);
}

// What a wheel stands on. Near cars feel for it, far ones believe the map.
float Car::_ground_below(Wheel& wheel, Vec3 hub) {
    const float known = world->ground_base(hub.x, hub.z), same = mode == "player" ? 0.02f : 0.3f;
    if (mode != "player" && mode != "parked" && _cam_d >= 45) return known;
    if (length(level(hub - wheel.felt_at)) < same) return wheel.felt;
    wheel.felt_at = hub;
    const Hit hit = physics::ray({hub.x, std::max(hub.y, known) + 0.5f, hub.z}, {hub.x, hub.y - wheel.radius - 0.6f, hub.z}, C::GROUND | C::L_PROP, {this});
    const bool floor = hit && hit.normal.y > 0.7f && hit.point.y > known - 0.25f && hit.point.y < known + 0.5f;
    const float kerb = world->terrain_h(hub.x, hub.z) + kerb_height(hub.x, hub.z);
    return wheel.felt = std::max(floor ? hit.point.y : known, kerb);
}

// What lies under two wheels in a row: how steep, and how much higher in the middle than the ground there.
Car::Slope Car::_slope_below(float dt) {
    const auto front = _wheel_of.find("WheelF"), rear = _wheel_of.find("WheelR");
    if (!world || air || front == _wheel_of.end() || rear == _wheel_of.end()) return _slope = {eased(_slope.climb, 0, 5, dt), eased(_slope.lift, 0, 8, dt)};
    const Transform place{basis(Vec3{0, heading, 0}), position};
    const float f = _ground_below(front->second, place * front->second.rest), r = _ground_below(rear->second, place * rear->second.rest);
    const float apart = std::max(front->second.rest.z - rear->second.rest.z, 0.5f);
    const float climb = std::atan2(f - r, apart), middle = lerp(r, f, -rear->second.rest.z / apart) - position.y;
    return _slope = {eased(_slope.climb, std::clamp(climb, -0.6f, 0.6f), 16, dt), eased(_slope.lift, std::clamp(middle, -0.2f, 0.3f), 16, dt)};
}

// Each wheel stands on the ground below it, whatever the body does. What is too high for the springs lifts the body.
void Car::_seat_wheels() {
    const bool near = mode == "player" || mode == "parked" || (art_tier != "far" && _cam_d < 60);
    if (car_kind(kind)->family != Family::ROAD || drown_t >= 0 || !world || !near) return;
    const Transform place = world_place() * model->local_place();
    const auto gap = [&](Wheel& wheel) {
        const Vec3 at = place * wheel.rest;
        return _ground_below(wheel, at) + wheel.radius - wheel.flat - at.y;
    };
    float need = 0;
    if (!air && !burnt && length(_tum) < 0.2f)               // a wreck lies as it fell
        for (const auto& [name, node] : wheels) need = std::max(need, gap(_wheel_of[name]) - WHEEL_UP);
    _ride_lift = burnt ? 0 : eased(_ride_lift, std::min(need, MOST_LIFTED), 14, 1 / 60.0f);
    model->position.y += _ride_lift;
    for (auto& [name, node] : wheels) {
        Wheel& wheel = _wheel_of[name];
        const float wanted = air || length(_tum) > 0.2f ? -0.06f : gap(wheel) - _ride_lift;
        wheel.drop = approach(wheel.drop, std::clamp(wanted, -WHEEL_DROP, WHEEL_UP), 2.5f / 60);
        node->position = wheel.rest + Vec3{0, wheel.drop, 0};
    }
}

void Car::_spin_wheels(float dt) {
    if (car_kind(kind)->family == Family::TANK) return;      // they turn with its tracks
    float target = steer * 0.5f;
    if (mode != "player" && dt > 0 && std::abs(spd) > 1.5f)      // traffic points its wheels where it really goes
        target = std::clamp(std::atan(hd().L * angle_between(_vis_head, heading) / dt / spd) * 0.5f, -0.3f, 0.3f);
    _vis_steer = mode == "player" || dt == 0 ? target : lerp(_vis_steer, target, std::min(8 * dt, 1.0f));
    _vis_head = heading;
    for (auto& [name, node] : wheels) {
        Wheel& wheel = _wheel_of[name];
        wheel.spin = std::remainder(wheel.spin + std::clamp(spd * dt / wheel.radius, -FASTEST_SPIN, FASTEST_SPIN), 2 * PI);
        const bool front = name.starts_with("WheelF");
        node->rotation = {wheel.spin, front ? _vis_steer : 0, 0};
        _wheel_blur(*node, wheel);
    }
}

std::shared_ptr<Material> Car::_blurred() {
    auto look = std::make_shared<Material>();
    look->picture = blur_texture();
    look->way = Material::BLEND;
    look->both_sides = true;
    look->rough = 0.45f, look->metal = 0.5f;
    return look;
}

void Car::_wheel_blur(Visual& node, Wheel& wheel) {
    const float k = std::clamp((std::abs(spd) - 7) / 13, 0.0f, 1.0f);
    Visual* disc = wheel.blur_disc.get();
    if (art_tier == "far" || (!disc && k == 0)) return;
    if (!disc) {
        const Box box = node.mesh->box();
        const float side = node.position.x < -0.01f ? -1.0f : 1.0f;
        disc = node.add<Visual>("SpinBlur");
        disc->mesh = Mesh::quad(Vec2{1, 1} * (1.86f * wheel.radius));
        disc->material = _blurred();
        disc->position = middle(box);
        disc->position.x = (side > 0 ? box.low.x + box.size.x : box.low.x) + 0.004f * side;
        disc->rotation.y = side * PI / 2;
        disc->shadow = Visual::NONE;
        disc->to = draw_range;
        wheel.blur_disc = disc;
    }
    disc->visible = k > 0;
    disc->material->color = {1, 1, 1, 0.25f + 0.7f * k};
}
