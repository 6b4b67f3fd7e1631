#pragma once
struct Handling;

// The arithmetic of driving, without a scene: two axles, tyres that grip and let go, load that moves from axle to axle.
// x points forward, y to the left; positive steering and turning go left.
struct Motion {
    float vx = 0, vy = 0, w = 0;                 // m/s, m/s, rad/s
    float steer = 0;                             // rad of the front wheels
    float hb_k = 0;                              // 0 to 1: how far the handbrake has gripped
    float ax_s = 0, ax_v = 0, ay_s = 0, ay_v = 0;            // m/s²: what the body feels of it, and its change
    float contact_yaw = 0;                       // s that a blow still turns it
};

struct Pedals { float throttle = 0, steer = 0; bool handbrake = false; };     // -1 to 1

struct Circumstances {
    bool two_wheels = false, airborne = false, sand = false, beached = false;         // beached: a boat on land
    float top_k = 1, pull = 0, grip_f = 1, grip_r = 1;       // what flat tyres do
    float wobble = 0;                            // rad
    float ramp_top = 0;                          // m/s that a ramp lends
};

float tyre(float slip, float B = 9, float C = 1.45f);        // part of its grip at a slip angle, 1 at best
void drive(Motion& m, const Handling& car, Pedals pedals, const Circumstances& now, float dt);
