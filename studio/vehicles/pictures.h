#pragma once
#include "platform/image.h"

// The pictures that vehicles wear, and where on them things stand. Pixels from the top left.
struct Field { const char* material; float sheet; Rect at; };        // sheet: pixels a side

// The police car's own sheet: the game writes unit and registration into it, so these two places are fixed.
inline constexpr Field POLICE_PLATE{"ZG_Livery", 1024, {{520, 792}, {240, 80}}};
inline constexpr Field POLICE_UNIT{"ZG_Livery", 1024, {{388, 772}, {120, 120}}};
inline constexpr Field POLICE_NAME{"ZG_Livery", 1024, {{24, 24}, {976, 216}}};
inline constexpr Field POLICE_BADGE{"ZG_Livery", 1024, {{24, 264}, {240, 264}}};
inline constexpr Field POLICE_MOTTO{"ZG_Livery", 1024, {{288, 264}, {712, 72}}};
inline constexpr Field REGISTRATION{"ZG_Livery", 1024, {{24, 552}, {560, 140}}};          // of the plane, in the same blue

// A pane as a blow leaves it, and as the second one does.
Image cracked_glass(bool twice);

// What is painted on all others.
inline constexpr Field AMBULANCE_NAME{"LiveryLetters", 1024, {{8, 8}, {1008, 120}}};
inline constexpr Field AMBULANCE_STAR{"LiveryLetters", 1024, {{8, 136}, {248, 248}}};
inline constexpr Field FIRE_NAME{"LiveryLetters", 1024, {{264, 136}, {752, 96}}};
inline constexpr Field FIRE_ENGINE{"LiveryLetters", 1024, {{264, 240}, {248, 144}}};
inline constexpr Field SWAT_NAME{"LiveryLetters", 1024, {{520, 240}, {496, 144}}};
inline constexpr Field DELIVERY{"LiveryLetters", 1024, {{8, 392}, {1008, 336}}};
inline constexpr Field TAXI_NAME{"LiveryLetters", 1024, {{8, 736}, {500, 96}}};
inline constexpr Field TAXI_FARES{"LiveryLetters", 1024, {{516, 736}, {240, 160}}};
inline constexpr Field TAXI_CHECKERS{"LiveryLetters", 1024, {{8, 840}, {500, 56}}};
inline constexpr Field ARMY_STAR{"LiveryLetters", 1024, {{764, 736}, {160, 160}}};
inline constexpr Field ARMY_NUMBER{"LiveryLetters", 1024, {{928, 760}, {88, 44}}};
inline constexpr Field AMBULANCE_MIRRORED{"LiveryLetters", 1024, {{8, 904}, {1008, 112}}};

inline constexpr Field PLATES{"Plate", 512, {{0, 0}, {256, 128}}};        // the first of eight, two in a row
