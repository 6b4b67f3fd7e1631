#include "vehicles/driving.h"

#include "vehicles/car_handling.h"
#include "platform/math.h"

#include <algorithm>

namespace {

constexpr float G = 22;                          // m/s²: heavier than the earth, so that cars sit on the road
constexpr float CREEP = 0.5f, WALK = 4;          // m/s: all but stopped; below it wheels roll where they point
constexpr float REVERSE_TOP = 10;                // m/s
constexpr float SAND = 9, WADES = 7;             // m/s², m/s: what it takes, and the pace that it leaves to everybody
constexpr int PIECES = 3;                        // of a step, or stiff tyres ring

float sign(float v) { return v > 0 ? 1.0f : v < 0 ? -1.0f : 0.0f; }
float share(float v) { return std::clamp(v, 0.0f, 1.0f); }

// The faster, the less the wheels turn; in a slide they may counter-steer.
float steer_limit(const Handling& car, const Circumstances& now, float speed, float slide, float top) {
    const float u = share(speed / top);
    const float most = now.two_wheels ? lerp(car.steer, 0.17f, std::pow(u, 0.9f)) : lerp(car.steer, 0.13f, std::pow(u, 0.7f));
    return lerp(most, 0.85f * car.steer, slide);
}

// What pedals, air and ground do to the speed, in m/s². Drags never turn the motion round.
float push(const Motion& m, const Handling& car, Pedals pedals, const Circumstances& now, float top, float dt) {
    if (now.airborne) return 0;
    const float speed = std::abs(m.vx), stops = speed / dt;
    float fx = -sign(m.vx) * std::min(3 + 0.012f * m.vx * m.vx, stops);
    if (pedals.throttle > 0) fx = m.vx < -CREEP ? car.brake : car.accel * (1 - share(m.vx / top) * share(m.vx / top)) * (1 - 0.35f * m.hb_k);
    if (pedals.throttle < 0) fx = m.vx > CREEP ? -car.brake : m.vx <= -REVERSE_TOP ? 0 : -0.6f * car.accel;
    if (pedals.handbrake) fx -= sign(m.vx) * std::min(5.0f, stops);
    if (now.beached && std::abs(pedals.throttle) > 0.1f) fx += (speed < 1.2f ? 10 * pedals.throttle : 0) - sign(m.vx) * std::min(2.2f, stops);
    else if (now.beached) fx -= sign(m.vx) * std::min(6.0f, stops);
    if (!now.sand) return fx;
    // Sand slows everybody and holds nobody: the weakest engine still gets through it as fast as a man runs.
    const float drives = fx * sign(m.vx), most = drives > 0 ? lerp(0.6f * drives, SAND, share((speed - WADES) / 2)) : SAND;
    return fx - sign(m.vx) * std::min({SAND, most, stops});
}

}  // namespace

float tyre(float slip, float B, float C) { return std::sin(C * std::atan(B * slip)); }

void drive(Motion& m, const Handling& car, Pedals pedals, const Circumstances& now, float dt) {
    m.contact_yaw = std::max(m.contact_yaw - dt, 0.0f);
    // The handbrake lets go slower than it grips, so that a short tug still swings the tail round.
    m.hb_k = approach(m.hb_k, pedals.handbrake ? 1.0f : 0.0f, (pedals.handbrake ? 6.0f : 2.2f) * dt);
    const float top = car.top * now.top_k, speed = std::abs(m.vx), slide = share(std::abs(m.vy) / std::max(speed, 1.0f));

    float wanted = pedals.steer * steer_limit(car, now, speed, slide, top) + now.wobble;
    if (speed > 1.5f) wanted += now.pull * std::clamp(speed / 15, 0.3f, 1.0f);
    const float slew = (std::abs(wanted) > std::abs(m.steer) ? 4.5f : 6.0f) * (now.two_wheels ? 1.5f : 1.0f);
    m.steer = approach(m.steer, wanted, slew * dt);

    float fx = push(m, car, pedals, now, top, dt);
    m.ax_v += ((fx - m.ax_s) * car.susp_k - m.ax_v * car.susp_d) * dt;
    m.ax_s += m.ax_v * dt;

    // Accelerating loads the rear axle, braking the front one. A rider who only lets go of the gas sits back a little, or his
    // short machine would spin.
    const float sits_back = now.two_wheels && pedals.throttle == 0 && !pedals.handbrake ? 0.5f : 1.0f;
    const float moved = sits_back * car.h / car.L * std::clamp(m.ax_s, -0.8f * G, 0.8f * G);
    const float front = G / 2 - moved, rear = G / 2 + moved, a = car.L / 2;
    float mu_f = car.mu_f * now.grip_f, mu_r = car.mu_r * lerp(1.0f, car.drift, m.hb_k) * now.grip_r;

    // A tyre that pulls has less left to hold the car sideways.
    if (pedals.throttle > 0 && !now.airborne && fx > 0 && m.vx >= -CREEP) {
        const float share_r = car.drive == Drive::REAR ? 1 : car.drive == Drive::FRONT ? 0 : 0.6f;
        const float use_r = std::clamp(fx * share_r / std::max(0.1f, car.mu_r * rear), 0.0f, 0.95f);
        const float use_f = std::clamp(fx * (1 - share_r) / std::max(0.1f, mu_f * front), 0.0f, 0.95f);
        const float low = std::clamp(1 - speed / 22, 0.25f, 1.0f) * (1 - m.hb_k);
        mu_r *= lerp(1.0f, std::sqrt(1 - use_r * use_r), low);
        mu_f *= lerp(1.0f, std::sqrt(1 - use_f * use_f), low);
        if (car.drive == Drive::FRONT) fx = std::min(fx, 0.95f * mu_f * front);            // more, and its wheels spin
    }

    if (now.airborne) {
        m.w *= 1 - 0.3f * dt;
    } else if (speed < WALK || m.vx < 0) {
        const float rolls = m.vx / car.L * std::tan(m.steer);
        m.w = m.contact_yaw > 0 ? approach(m.w, rolls, mu_r * G / car.L * dt) : rolls;
        m.vy = approach(m.vy, 0, 20 * dt);
        m.vx += fx * dt;
        if (pedals.throttle == 0 && std::abs(m.vx) < 0.05f) m.vx = 0;
    } else {
        const float before = std::hypot(m.vx, m.vy), piece = dt / PIECES;
        for (int i = 0; i < PIECES; ++i) {
            const float vxe = std::max(std::abs(m.vx), 3.0f) * (m.vx < 0 ? -1.0f : 1.0f);
            const float slip_f = std::atan2(m.vy + m.w * a, std::abs(vxe)) - m.steer * sign(vxe);
            const float slip_r = std::atan2(m.vy - m.w * a, std::abs(vxe));
            const float fyf = -mu_f * front * tyre(slip_f, car.B, car.C), fyr = -mu_r * rear * tyre(slip_r, car.B, car.C);
            const float dvy = fyf * std::cos(m.steer) + fyr - m.w * m.vx;
            const float dvx = fx - fyf * std::sin(m.steer) + m.w * m.vy;
            const float dw = (a * fyf * std::cos(m.steer) - a * fyr) / (1.05f * a * a);
            m.vx += dvx * piece, m.vy += dvy * piece, m.w += dw * piece;
            m.w *= 1 - piece * (0.32f + 1.05f * (1 - m.hb_k) * share(speed / 25));
            const float widest = std::tan(lerp(38.0f, 58.0f, m.hb_k) * PI / 180);
            if (std::abs(m.vy) > std::abs(m.vx) * widest && std::abs(m.vx) > 3) {
                m.vy = sign(m.vy) * std::abs(m.vx) * widest;
                m.w *= 0.85f;
            }
            m.ay_v += ((dvy + m.w * m.vx - m.ay_s) * car.susp_k - m.ay_v * car.susp_d) * piece;
            m.ay_s += m.ay_v * piece;
        }
        // A slide keeps most of its pace: that is what makes it worth a slide.
        const float after = std::hypot(m.vx, m.vy);
        if (after > 0.1f && after < before) {
            const float keep = 0.65f * share(std::max(m.hb_k, 1.5f * slide)), k = (before - (before - after) * (1 - keep)) / after;
            m.vx *= k, m.vy *= k;
        }
        if (pedals.throttle > 0 && std::abs(m.vx) < WALK) m.vx = WALK;
    }
    m.vx = std::clamp(m.vx, -11.0f, std::max(1.08f * top, now.ramp_top));
}
