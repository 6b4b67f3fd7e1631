/*
 * Holds one row of figures per kind of street thing: weight, toughness, size, viewing range and
 * how it answers to cars. breakable_kind finds a row by comparing the whole name. _set_up copies
 * hp into each item and builds its solid from the row, while weight and the rules for cars are
 * looked up again at each blow.
 */
#pragma once
#include "platform/math.h"

#include <string_view>

// The street's things: how heavy, how tough, and what a car does to them.
struct BreakableKind {
    std::string_view kind;
    // kg turns an impulse into a speed: 70 on a bin of 14 kg makes 5 m/s. hp is what the blows
    // must add up to.
    float kg, hp;
    bool pushable;                 // a car shoves it aside
    // Matters only for kinds that are not pushable, as car_strike sends the others to car_nudge
    // first.
    float breaks_from;             // m/s at which a car breaks it; 0: never
    // Its larger level side, halved, becomes item.r; half its height, at most 1.2 m, becomes the
    // height of item.pos above the foot.
    Vec3 solid;                    // m: what stops people and cars, standing on the ground
    float range;                   // m from which it is seen
};

// The prefix is part of the name: "t549:PlanterUrn" does not find "Planter".
inline constexpr BreakableKind BREAKABLE_KINDS[] = {
    // kind            kg    hp  push  from  solid                    range
    {"Bin",           14,    30, true,  0, {0.50f, 0.92f, 0.50f},      90},
    {"Lounger",        9,    22, true,  0, {0.62f, 0.45f, 1.85f},     110},
    {"Umbrella",    4.5f,    12, true,  0, {0.10f, 2.40f, 0.10f},     160},
    {"BeachUmbrella0", 4.5f, 12, true,  0, {0.10f, 2.40f, 0.10f},     260},
    {"BeachUmbrella1", 4.5f, 12, true,  0, {0.10f, 2.40f, 0.10f},     260},
    {"BeachUmbrella2", 4.5f, 12, true,  0, {0.10f, 2.40f, 0.10f},     260},
    {"Bench",         28,    40, true,  0, {1.64f, 0.80f, 0.56f},     110},
    {"Planter",       42,    60, true,  0, {0.84f, 0.72f, 0.84f},     110},
    {"greenery:FlowerUrn", 45, 60, true, 0, {0.60f, 0.64f, 0.60f},    110},
    {"Rack",          18,    35, true,  0, {1.50f, 0.82f, 0.40f},      80},
    {"Hydrant",       55,    80, false, 6, {0.34f, 0.79f, 0.34f},      90},
    {"Bollard",       48,    90, false, 8, {0.22f, 0.92f, 0.22f},      80},
    {"StreetSign",    22,    45, false, 8, {0.14f, 2.80f, 0.14f},     130},
    {"StreetLamp",    85,   120, false, 8, {0.24f, 7.50f, 0.24f},     320},
    {"TrafficLight",  95,   120, false, 8, {0.26f, 5.20f, 0.26f},     240},
    {"Palm",         280,   160, false, 0, {0.40f, 5.00f, 0.40f},     420},
    {"RoyalPalm",    600,   900, false, 0, {0.44f, 8.00f, 0.44f},     450},
    {"FlameTree",    900,   900, false, 0, {0.40f, 4.00f, 0.40f},     420},
    {"ShadeTree",   4000,  4000, false, 0, {1.30f, 5.00f, 1.30f},     420},
    {"Hedge",         90,   200, false, 9, {2.00f, 0.85f, 0.66f},     200},
    {"LawnBed",      400,   900, false, 0, {4.30f, 0.14f, 1.70f},     160},
    {"PathLamp",      12,    40, false, 5, {0.16f, 1.00f, 0.16f},     120},
    {"Glass",         12,     8, false, 3, {2.46f, 1.60f, 0.06f},     120},

    // Of promenades, parks and cafes
    {"t549:BenchPark",     28,  40, true,  0, {1.70f, 0.90f, 0.55f}, 140},
    {"t549:BikeRack",      18,  35, true,  0, {1.70f, 0.90f, 0.40f}, 110},
    {"t549:UmbrellaCafe",   6,  12, true,  0, {0.10f, 2.20f, 0.10f},  90},
    {"t549:PatioTable",    14,  40, true,  0, {0.90f, 0.80f, 0.90f},  70},
    {"t549:PatioChair",     5,  40, true,  0, {0.48f, 0.90f, 0.48f},  55},
    {"t549:HotDogCart",    90,  40, true,  0, {1.60f, 1.60f, 1.00f}, 140},
    {"t549:CafeSign",      12,  40, true,  0, {0.16f, 2.40f, 0.16f}, 130},
    {"t549:PlanterUrn",    30,  40, true,  0, {0.60f, 0.85f, 0.60f},  90},
    {"t549:BeachUmbrella",  5,  12, true,  0, {0.10f, 2.60f, 0.10f}, 110},
};
// Not pushable and never broken by a car's strike, yet 40 points of other blows break it.
inline constexpr BreakableKind OTHER_KIND{"", 16, 40, false, 0, {0.6f, 0.9f, 0.6f}, 100};

// The first matching row wins. The reference is to a constant that lasts for the whole run, so
// callers may keep it.
constexpr const BreakableKind& breakable_kind(std::string_view kind) {
    for (const BreakableKind& row : BREAKABLE_KINDS)
        if (row.kind == kind) return row;
    return OTHER_KIND;
}
