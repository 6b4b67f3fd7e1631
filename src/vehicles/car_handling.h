#pragma once
#include <string_view>

// How each kind drives. Change a number, start the game, feel the difference.
enum class Drive { REAR, FRONT, ALL };

struct Handling {
    std::string_view kind;
    float accel, top, brake;       // m/s² from rest, m/s, m/s²
    float mu_f, mu_r;              // grip of the front and rear tyres
    float h;                       // m: height of the centre of mass
    float steer;                   // rad at rest
    float mass;                    // kg
    float drift;                   // part of the rear grip left under the handbrake
    float L;                       // m between the axles
    Drive drive;
    float B, C;                    // the tyre's curve: how soon it grips, how softly it lets go
    float susp_k, susp_d;          // 1/s², 1/s: how fast the load moves from axle to axle
};

inline constexpr Handling HANDLING[] = {
    // kind           accel  top brake  mu_f   mu_r     h     steer   mass  drift     L   drive            B      C   susp
    {"sports",        13.5f, 43, 31, 1.30f, 1.24f, 0.40f, 0.62f,  1250, 0.50f, 2.50f, Drive::REAR,  11.0f, 1.55f, 140, 18},      // bites, and forgives
    {"wedge",         17.0f, 62, 34, 1.36f, 1.30f, 0.36f, 0.60f,  1450, 0.48f, 2.50f, Drive::REAR,  11.5f, 1.60f, 160, 20},      // the fastest thing on four wheels
    {"coupe",         15.0f, 55, 33, 1.32f, 1.22f, 0.40f, 0.62f,  1300, 0.46f, 2.40f, Drive::REAR,  11.0f, 1.55f, 150, 19},      // short and nervous
    {"gt",            16.0f, 60, 34, 1.34f, 1.30f, 0.37f, 0.60f,  1500, 0.50f, 2.55f, Drive::REAR,  11.5f, 1.60f, 160, 20},
    {"convertible",   11.0f, 37, 27, 1.14f, 1.04f, 0.48f, 0.60f,  1350, 0.46f, 2.60f, Drive::REAR,   8.0f, 1.40f,  70,  9},      // swings its tail in style
    {"sedan",          9.5f, 33, 26, 1.06f, 1.06f, 0.52f, 0.58f,  1450, 0.55f, 2.70f, Drive::FRONT,  9.0f, 1.35f,  90, 12},      // safe: runs wide before it spins
    {"taxi",          10.0f, 34, 25, 1.02f, 0.98f, 0.55f, 0.58f,  1500, 0.50f, 2.70f, Drive::REAR,   8.5f, 1.40f,  60,  7},      // soft, lets its tail out
    {"police",        12.5f, 40, 30, 1.20f, 1.16f, 0.48f, 0.60f,  1650, 0.52f, 2.75f, Drive::ALL,   10.0f, 1.45f, 120, 15},
    {"van",            7.0f, 27, 20, 0.92f, 0.88f, 0.90f, 0.52f,  2400, 0.60f, 3.00f, Drive::REAR,   6.5f, 1.30f,  45,  6},      // late with everything
    {"moto",          17.5f, 54, 26, 1.15f, 1.05f, 0.55f, 0.55f,   260, 0.50f, 1.45f, Drive::REAR,  10.0f, 1.50f,  90, 10},
    {"dirt",          15.5f, 42, 22, 1.25f, 1.15f, 0.60f, 0.62f,   120, 0.55f, 1.46f, Drive::REAR,   9.0f, 1.50f,  70,  9},
    {"bike",           4.0f, 12, 12, 1.00f, 1.00f, 0.60f, 0.70f,    95, 0.60f, 1.05f, Drive::REAR,   8.0f, 1.40f,  60,  8},
    {"plane",          8.0f, 60,  8, 1.00f, 1.00f, 1.00f, 0.50f,   900, 0.00f, 3.00f, Drive::REAR,   4.0f, 1.20f,  30,  3},      // flies by rules of its own
    {"glider",         0.0f, 30,  2, 1.00f, 1.00f, 1.00f, 0.50f,   120, 0.00f, 2.00f, Drive::REAR,   4.0f, 1.20f,  30,  3},
    {"heli",           8.0f, 38,  8, 1.00f, 1.00f, 1.00f, 0.50f,  2200, 0.00f, 3.00f, Drive::REAR,   4.0f, 1.20f,  30,  3},
    {"boat",           8.0f, 32,  6, 0.32f, 0.28f, 0.50f, 0.50f,  1500, 0.25f, 3.00f, Drive::REAR,   4.0f, 1.20f,  30,  3},
    {"ambulance",      7.5f, 29, 21, 0.92f, 0.88f, 0.95f, 0.50f,  2900, 0.55f, 3.45f, Drive::REAR,   6.5f, 1.30f,  48, 6.5f},
    {"tank",           3.2f, 13, 14, 1.60f, 1.60f, 1.20f, 0.90f, 52000, 0.90f, 3.40f, Drive::ALL,    6.0f, 1.30f, 200, 30},
    {"firetruck",      5.5f, 25, 17, 0.95f, 0.92f, 1.15f, 0.42f,  9000, 0.45f, 4.10f, Drive::REAR,   6.0f, 1.35f,  60,  8},      // needs the whole street
};

constexpr const Handling& handling_of(std::string_view kind) {    // an unknown kind drives like a sedan
    const Handling* sedan = HANDLING;
    for (const Handling& row : HANDLING) {
        if (row.kind == kind) return row;
        if (row.kind == "sedan") sedan = &row;
    }
    return *sedan;
}
