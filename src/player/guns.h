#pragma once
#include <string_view>

// The player's seven firearms. A weapon is a firearm exactly when it has a row here.
struct Gun {
    std::string_view name;
    float cd, dmg, spread;         // s between shots; hit points of a pellet; degrees
    int pellets, mag;
    float reload;                  // s
    float kick, shake, fov;        // of the view; of the camera; degrees
    float bloom, push;             // degrees that a shot adds; what it does to whom it hits
    float gk;                      // kick of the arms
    std::string_view sfx;          // family of its sound
    float vol, range;              // dB, m
    bool rocket;
    float rhz, yaw, mk, rec;       // 1/s recovery of the view; sideways; muzzle flash; s recovery of the arms
};

inline constexpr Gun GUNS[] = {
    // name       cd     dmg  spread  n  mag reload  kick  shake   fov  bloom  push    gk   sound      vol  range rocket  rhz   yaw     mk    rec
    {"pistol",  0.200f,  24,  1.9f,  1,  17, 1.35f, 2.15f, 0.62f, 2.2f, 0.70f,  4.0f, 1.35f, "pistol",   3, 300, false,  26, 0.42f, 1.25f, 0.16f},
    {"smg",     0.078f,  14,  4.0f,  1,  30, 1.55f, 0.88f, 0.34f, 1.0f, 0.38f,  2.8f, 0.80f, "smg",      0, 300, false,  24, 0.42f, 0.95f, 0.18f},
    {"rifle",   0.120f,  30,  2.0f,  1,  30, 2.05f, 1.55f, 0.48f, 1.8f, 0.42f,  5.6f, 1.05f, "rifle",    4, 400, false,  20, 0.28f, 1.30f, 0.20f},
    {"uzi",     0.055f,  12,  5.2f,  1,  32, 1.35f, 0.78f, 0.30f, 0.85f, 0.42f, 2.4f, 0.72f, "smg",     -1, 220, false,  25, 0.48f, 0.88f, 0.16f},
    {"sniper",  1.250f, 140, 0.25f,  1,   5, 2.55f, 6.40f, 1.15f, 4.2f, 1.40f, 11.0f, 2.20f, "rifle",    5, 900, false,   7, 0.22f, 1.80f, 0.52f},
    {"rpg",     1.600f,   0,  0.6f,  1,   1, 2.70f, 4.40f, 1.15f, 4.2f, 0.50f,  0.0f, 2.20f, "shotgun",  3, 400, true,   14, 0.48f, 1.85f, 0.30f},
    {"shotgun", 0.820f,  13,  7.5f,  8,   6, 2.25f, 5.60f, 1.15f, 4.8f, 0.75f, 11.5f, 2.35f, "shotgun", 4.5f, 60, false,  22, 0.55f, 1.55f, 0.18f},
};

constexpr const Gun* gun_of(std::string_view name) {    // null: no firearm
    for (const Gun& gun : GUNS)
        if (gun.name == name) return &gun;
    return nullptr;
}
