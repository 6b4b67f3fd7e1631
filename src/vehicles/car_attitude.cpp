#include "characters/humanoid.h"
#include "city/world.h"
#include "player/player.h"
#include "pose/pose_mod.h"
#include "vehicles/car.h"

#include "platform/input.h"

#include <algorithm>

// What one sees of weight: the body leans, dives and sags, wheels turn and stay on the ground.

namespace {

constexpr float WHEEL_UP = 0.16f, WHEEL_DROP = 0.15f;        // m
constexpr float FASTEST_SPIN = 0.2f;                         // rad a frame: faster, and wheels seem to turn backwards

float eased(float from, float to, float rate, float dt) { return lerp(from, to, std::min(rate * dt, 1.0f)); }

}  // namespace

float Car::mass() const {
    float people = 70 * float(occ.size());
    if (const Player* const p = driver.get(); p && p->enter_t <= 0) people += 78;
    return hd().mass + people;
}

void Car::_attitude(float dt) {
    const Handling& car = hd();
    if (_two_wheels()) {
        const float w = spd * std::tan(steer) / std::max(car.L, 0.5f);
        const float most = kind == "moto" ? 0.7f : kind == "dirt" ? 0.6f : 0.45f;
        _roll = eased(_roll, std::clamp(-std::atan(spd * w / 9.8f) * 0.85f, -most, most), 5, dt);
        const bool wheelie = kind != "bike" && mode == "player" && input::held(Key::W) && input::held(Key::SHIFT) && spd > 2 && spd < 20;
        _pitch = eased(_pitch, wheelie ? -0.35f : 0.0f, wheelie ? 3 : 6, dt);
        model->position = {0, 0.35f * std::abs(std::sin(_pitch)), 0.7f * std::sin(_pitch)};
        model->rotation = {_pitch, 0, _roll};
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
    // People weigh the body down on its springs; sports cars hardly give.
    const bool stiff = kind == "sports" || kind == "gt" || kind == "coupe" || kind == "wedge";
    const float target = (mass() - car.mass) * 0.058f / 78 * std::clamp(1450 / std::max(car.mass, 700.0f), 0.5f, 1.4f) * (stiff ? 0.4f : 1.0f);
    _sag_v += (121 * (target - _sag) - 2 * 0.52f * 11 * _sag_v) * dt;
    _sag = std::clamp(_sag + _sag_v * dt, -0.012f, 0.14f);

    model->rotation = {std::clamp(_pitch + _kick_p, -0.36f, 0.36f), 0, std::clamp(_roll + _kick_r, -0.34f, 0.34f)};
    model->position = {0, -_sag, 0};
    _kick_p = approach(_kick_p, 0, 5.2f * dt);
    _kick_r = approach(_kick_r, 0, 5.4f * dt);
}

// Each wheel stands on the ground below it, whatever the body does.
void Car::_seat_wheels() {
    const bool near = mode == "player" || mode == "parked" || (art_tier != "far" && _cam_d < 60);
    if (_two_wheels() || !world || !near) return;
    const Transform place = world_place() * model->local_place();
    for (auto& [name, node] : wheels) {
        Wheel& wheel = _wheel_of[name];
        const Vec3 at = place * wheel.rest;
        const float gap = air ? -0.06f : world->ground_base(at.x, at.z) + wheel.radius - at.y;
        wheel.drop = approach(wheel.drop, std::clamp(gap, -WHEEL_DROP, WHEEL_UP), 2.5f / 60);
        node->position = wheel.rest + Vec3{0, wheel.drop, 0};
    }
}

void Car::_spin_wheels(float dt) {
    float target = steer * 0.5f;
    if (mode != "player" && dt > 0 && std::abs(spd) > 1.5f)      // traffic points its wheels where it really goes
        target = std::clamp(std::atan(hd().L * angle_between(_vis_head, heading) / dt / spd) * 0.5f, -0.3f, 0.3f);
    _vis_steer = mode == "player" || dt == 0 ? target : lerp(_vis_steer, target, std::min(8 * dt, 1.0f));
    _vis_head = heading;
    for (auto& [name, node] : wheels) {
        Wheel& wheel = _wheel_of[name];
        wheel.spin = std::remainder(wheel.spin + std::clamp(spd * dt / wheel.radius, -FASTEST_SPIN, FASTEST_SPIN), 2 * PI);
        const bool front = name.starts_with("WheelF");
        node->rotation = angles(basis(Vec3{0, front ? _vis_steer : 0.0f, 0}) * basis(Vec3{wheel.spin, 0, 0}));
    }
}
