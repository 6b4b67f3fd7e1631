#pragma once
#include "platform/math.h"

// What sun, moon and air are like at an hour. Numbers in, numbers out: the table is in daily_light.cpp.
struct DailyLight {
    Vec3 sun_way;                      // towards the sun, or the moon
    Color sun;
    float energy = 0;
    Color up, around, down, fog;       // light from above, from the sides, from the ground
    float exposure = 1;
    float night = 0;                   // 0 by day to 1 by night
    float lamps = 0;                   // of all lamps, windows and neon
    float awake = 0;                   // part of the homes with a light on, once lamps burn
    Vec3 sun_at;                       // the sun itself, also below the horizon
    float dark_sky = 0;                // the west glows on when the streets are dark already

    static DailyLight at(float hour);
};
