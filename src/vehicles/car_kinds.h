#pragma once
#include <string_view>

// What kinds of vehicles there are, and which lists they belong to.
enum class Family { ROAD, TWO_WHEELS, BOAT, AIRCRAFT, TANK };

struct CarKind {
    std::string_view kind;
    Family family;
    int traffic;                   // how often it is met in traffic
    float slow, fast;              // m/s: between these its driver chooses his pace
    float seat_y, seat_z;          // m: where hips rest, above the ground and ahead of the middle
    float recline;                 // rad of the backrest
    float soft;                    // how far its springs give under people, as part of what a sedan's do
    float leans;                   // rad, on two wheels
    std::string_view engine;       // how it sounds; empty: it has none
};

inline constexpr CarKind CAR_KINDS[] = {
    // kind          family            traffic  slow  fast  seat y      z   recline  soft  leans  engine
    {"sedan",       Family::ROAD,           24,  7, 12,    0.58f, -0.12f, 0,      1,    0,     "car"},
    {"taxi",        Family::ROAD,           10,  6,  9.5f, 0.58f, -0.12f, 0,      1,    0,     "car"},
    {"coupe",       Family::ROAD,           12, 11, 18,    0.42f, -0.20f, 0.2f,   0.4f, 0,     "car"},
    {"van",         Family::ROAD,           10,  6,  9.5f, 0.72f,  0.52f, 0,      1,    0,     "car"},
    {"convertible", Family::ROAD,            9,  7, 12,    0.58f, -0.08f, 0,      1,    0,     "car"},
    {"sports",      Family::ROAD,           10, 11, 18,    0.37f, -0.26f, 0.3f,   0.4f, 0,     "car"},
    {"gt",          Family::ROAD,            6, 11, 18,    0.35f, -0.28f, 0.3f,   0.4f, 0,     "car"},
    {"wedge",       Family::ROAD,            3, 11, 18,    0.29f, -0.30f, 0.5f,   0.4f, 0,     "car"},
    {"police",      Family::ROAD,            0,  7, 12,    0.58f, -0.12f, 0,      1,    0,     "car"},
    {"ambulance",   Family::ROAD,            0,  7, 12,    0.72f,  0.72f, 0,      1,    0,     "car"},
    {"firetruck",   Family::ROAD,            0,  7, 12,    0.98f,  1.55f, 0,      1,    0,     "car"},
    {"moto",        Family::TWO_WHEELS,      0,  7, 12,    0.92f,  0.30f, 0,      1,    0.7f,  "bike"},
    {"dirt",        Family::TWO_WHEELS,      0,  7, 12,    1.00f,  0.25f, 0,      1,    0.6f,  "bike"},
    {"bike",        Family::TWO_WHEELS,      0,  7, 12,    0.95f,  0.25f, 0,      1,    0.45f, ""},
    {"boat",        Family::BOAT,            0,  7, 12,    1.20f, -0.62f, 0,      1,    0,     "boat"},
    {"heli",        Family::AIRCRAFT,        0,  7, 12,    0.90f,  0.90f, 0,      1,    0,     "heli"},
    {"plane",       Family::AIRCRAFT,        0,  7, 12,    0.92f,  1.05f, 0,      1,    0,     "plane"},
    {"glider",      Family::AIRCRAFT,        0,  7, 12,    0.00f,  0.95f, 0,      1,    0,     ""},
    {"tank",        Family::TANK,            0,  7, 12,    0.58f, -0.12f, 0,      1,    0,     "tank"},
};

constexpr const CarKind* car_kind(std::string_view kind) {    // null: there is none
    for (const CarKind& row : CAR_KINDS)
        if (row.kind == kind) return &row;
    return nullptr;
}

constexpr bool drives_on_ground(std::string_view kind) { return car_kind(kind)->family != Family::BOAT && car_kind(kind)->family != Family::AIRCRAFT; }
