#pragma once
#include <string_view>

// Everything that the player can carry, in the order of the keys: 1 to 9, then 0 for the rest in turn. The shops, the display,
// his hands and what he hits read the one row. It also needs a picture (frontend/weapon_icons.h) and, as a gun, a row in GUNS
// and hold points (pose/gun_grips.h): core/weapons_test.cpp names what is missing.
struct Weapon {
    enum Kind { HAND, SWUNG, THROWN, SHOT };

    std::string_view name, shown;      // in code and files; on the screen
    Kind kind;
    std::string_view held_as;          // the grip that pose/ knows
    const char *file, *node;           // its model in assets/models; null: built in characters/humanoid_items.cpp
    int price;                         // dollars; 0: his from the first day
    int loaded, reserve, refill;       // rounds on the first day; what a refill at the Gun Locker adds
    float hits;                        // SWUNG: times a bat's blow. SHOT: the part of its damage that a car feels
};

inline constexpr Weapon WEAPONS[] = {
    // name      on the screen        kind            held as    model                         $   rounds   refill  hits
    {"none",    "Fists",            Weapon::HAND,   "none",    nullptr,   nullptr,           0,   0,  0,    0,  0},
    {"bat",     "Baseball Bat",     Weapon::SWUNG,  "bat",     "weapons", "Bat",             0,   0,  0,    0,  1},
    {"pistol",  "Pistol",           Weapon::SHOT,   "pistol",  "tb_guns", "TB_Pistol",       0,  17, 85,   51,  0.22f},
    {"smg",     "SMG",              Weapon::SHOT,   "smg",     "tb_guns", "TB_SMG",          0,   0,  0,   90,  0.30f},
    {"phone",   "Phone",            Weapon::HAND,   "phone",   "weapons", "Phone",           0,   0,  0,    0,  0},
    {"grenade", "Grenade",          Weapon::THROWN, "grenade", nullptr,   nullptr,           0,   6,  0,    0,  0},
    {"molotov", "Molotov Cocktail", Weapon::THROWN, "molotov", nullptr,   nullptr,           0,   4,  0,    0,  0},
    {"shotgun", "Pump Shotgun",     Weapon::SHOT,   "shotgun", "tb_guns", "TB_Shotgun",      0,   6, 24,   12,  0.60f},
    {"rifle",   "Assault Rifle",    Weapon::SHOT,   "rifle",   "tb_guns", "TB_Rifle",        0,  30, 60,   60,  0.45f},
    {"uzi",     "Micro SMG",        Weapon::SHOT,   "smg",     "zg_guns", "ZG_Uzi",       1500,   0,  0,   64,  0.28f},
    {"sniper",  "Sniper Rifle",     Weapon::SHOT,   "rifle",   "zg_guns", "ZG_Sniper",    4000,   0,  0,   10,  1.20f},
    {"rpg",     "Rocket Launcher",  Weapon::SHOT,   "rifle",   "zg_guns", "ZG_RPG",       8000,   0,  0,    2,  0.30f},
    {"katana",  "Katana",           Weapon::SWUNG,  "bat",     "zg_guns", "ZG_Katana",     500,   0,  0,    0,  1.70f},
    {"machete", "Machete",          Weapon::SWUNG,  "bat",     "zg_guns", "ZG_Machete",    250,   0,  0,    0,  1.40f},
};

constexpr const Weapon* weapon_of(std::string_view name) {       // null: none of these
    for (const Weapon& weapon : WEAPONS)
        if (weapon.name == name) return &weapon;
    return nullptr;
}

// How the firearms among them shoot.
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
