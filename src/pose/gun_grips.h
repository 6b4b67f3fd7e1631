#pragma once
#include "platform/math.h"

#include <string_view>

class Node;

// Where hands and shoulder meet each gun. All points are metres in the gun's own space: +z to the muzzle, +y its top, +x
// its left, the origin in the grip. Move a number, aim, and look at the hands.
struct GunGrip {
    enum Support { OVAL, VERTICAL, FIST };       // a fore-end from below, a fore-grip from the side, the other fist

    std::string_view item;
    float stock = 0.276f, butt_y = 0.037f;       // the butt is at (0, butt_y, -stock)
    float pocket_y = 0.065f, medial = 0.24f;     // where it beds: m above the shoulders; from the right joint (0) to the left (1)
    float blade = -0.42f;                        // rad that the chest turns away behind it
    Support support = OVAL;
    Vec3 fore{0.007f, 0.084f, 0.25f};            // the left palm
    float support_x = 0.078f;                    // from there to the left wrist
    Vec3 thumb{0.041f, 0.086f, 0.315f};          // tip of the left thumb
    Vec3 wrist{-0.025f, -0.045f, -0.088f};       // the right one
    Vec3 trigger{0.004f, 0.043f, 0.040f};        // where the tip of the finger presses
    bool short_oval = false;                     // a slim fore-end: fingers close further
    float bore_pitch = 0;                        // rad that the barrel rises above +z
};

inline constexpr float PI_DEG = PI / 180;
inline constexpr GunGrip GUN_GRIPS[] = {
    {.item = "TB_Rifle", .wrist = {-0.025f, -0.027f, -0.088f}},
    {.item = "TB_Pistol", .stock = 0, .blade = 0, .support = GunGrip::FIST, .wrist = {-0.025f, -0.045f, -0.08f},
     .trigger = {0.004f, -0.003f, 0.038f}},
    {.item = "ZG_PistolHQ", .stock = 0, .blade = 0, .support = GunGrip::FIST, .wrist = {-0.025f, -0.045f, -0.08f},
     .trigger = {0.004f, -0.003f, 0.038f}},
    {.item = "TB_SMG", .stock = 0.355292f, .butt_y = -0.072708f, .pocket_y = 0.07f, .medial = 0.23f, .blade = -0.38f, .support = GunGrip::VERTICAL,
     .fore = {0, 0.012f, 0.13f}, .wrist = {-0.025f, -0.055f, -0.088f}, .trigger = {0.004f, 0.030f, 0.034f}, .bore_pitch = 13.391647f * PI_DEG},
    {.item = "ZG_Uzi", .stock = 0.291f, .butt_y = 0.03f, .pocket_y = 0.04f, .blade = -0.36f, .fore = {0, 0.063f, 0.085f}, .support_x = 0.071f,
     .thumb = {0.036f, 0.058f, 0.15f}, .wrist = {-0.027f, -0.045f, -0.074f}, .trigger = {0.004f, 0.045f, 0.036f}, .short_oval = true},
    {.item = "ZG_RifleHQ", .pocket_y = 0.06f, .support_x = 0.07f, .short_oval = true},
    {.item = "ZG_Sniper", .stock = 0.46f, .butt_y = 0, .pocket_y = 0.02f, .medial = 0.26f, .blade = -0.48f, .fore = {0, 0.035f, 0.075f},
     .support_x = 0.063f, .thumb = {0.039f, 0.04f, 0.14f}, .wrist = {-0.028f, -0.063f, -0.127f}, .trigger = {0.004f, 0.002f, 0.033f},
     .short_oval = true},
    {.item = "ZG_RPG", .stock = 0.17f, .butt_y = 0.06f, .pocket_y = 0.045f, .medial = 0.18f, .blade = -0.36f, .support = GunGrip::VERTICAL,
     .fore = {0, 0, 0.28f}, .wrist = {-0.027f, -0.035f, -0.08f}, .trigger = {0.004f, 0.048f, 0.045f}},
    {.item = "TB_Shotgun", .stock = 0.318f, .butt_y = -0.02f, .pocket_y = 0.04f, .medial = 0.23f, .blade = -0.65f, .fore = {0, 0.045f, 0.35f},
     .support_x = 0.069f, .thumb = {0.038f, 0.034f, 0.415f}, .wrist = {-0.027f, -0.045f, -0.1f}, .trigger = {0.004f, 0.022f, 0.042f},
     .short_oval = true},
};

// By the item's name, and by its own hold points where a finer model brings some. Unknown ones are held like a rifle.
GunGrip weapon_profile(const Node* item);
