#include "city/daily_light.h"

#include <algorithm>
#include <iterator>

namespace {

constexpr float SUNRISE = 5.5f, SUNSET = 18.5f;
constexpr float HIGHEST = 62 * PI / 180;                     // of the sun at noon
constexpr float MOON_HIGHEST = 44 * PI / 180;
constexpr float AWAKE = 0.60f, SLEEPLESS = 0.14f;            // of all homes in the evening, and at four
constexpr float CHANGE = 0.2f;                               // h in which one light goes out before the other one comes

struct Hour {
    float hour;
    Color sun;
    float energy;
    Color up, around, down, fog;
    float exposure;
};

// The day is clear and a little hazy, the evening burns, the night is violet over neon.
// Under a low sun the sky lights the shade, bright and cool enough that colours can be told there.
constexpr Hour HOURS[] = {
    // hour   sun                  energy  up                    around                down                  fog                   exposure
    { 0.0f,  {0.62f, 0.70f, 1.00f}, 0.34f, {0.38f, 0.39f, 0.57f}, {0.37f, 0.30f, 0.45f}, {0.26f, 0.21f, 0.29f}, {0.20f, 0.11f, 0.20f}, 1.10f},
    { 5.0f,  {0.62f, 0.70f, 1.00f}, 0.34f, {0.38f, 0.39f, 0.57f}, {0.37f, 0.30f, 0.45f}, {0.26f, 0.21f, 0.29f}, {0.22f, 0.13f, 0.22f}, 1.10f},
    { 5.9f,  {1.00f, 0.80f, 0.74f}, 1.20f, {0.62f, 0.61f, 0.82f}, {0.62f, 0.53f, 0.62f}, {0.37f, 0.33f, 0.37f}, {0.56f, 0.40f, 0.48f}, 0.90f},
    { 6.5f,  {1.00f, 0.74f, 0.56f}, 2.50f, {0.84f, 0.86f, 1.02f}, {0.74f, 0.68f, 0.72f}, {0.50f, 0.45f, 0.43f}, {0.72f, 0.66f, 0.70f}, 0.72f},
    { 8.5f,  {1.00f, 0.92f, 0.80f}, 3.20f, {1.32f, 1.27f, 1.24f}, {0.90f, 0.85f, 0.82f}, {0.66f, 0.59f, 0.50f}, {0.74f, 0.82f, 0.88f}, 0.56f},
    {15.5f,  {1.00f, 0.95f, 0.84f}, 3.40f, {1.24f, 1.22f, 1.22f}, {0.86f, 0.83f, 0.81f}, {0.64f, 0.58f, 0.49f}, {0.74f, 0.82f, 0.88f}, 0.56f},
    {16.8f,  {1.00f, 0.80f, 0.53f}, 3.30f, {1.06f, 1.02f, 1.07f}, {0.82f, 0.76f, 0.79f}, {0.53f, 0.47f, 0.44f}, {0.80f, 0.70f, 0.64f}, 0.65f},
    {17.6f,  {1.00f, 0.77f, 0.48f}, 2.90f, {1.04f, 0.97f, 1.09f}, {0.84f, 0.72f, 0.78f}, {0.48f, 0.41f, 0.42f}, {0.66f, 0.40f, 0.44f}, 0.79f},
    {18.4f,  {1.00f, 0.80f, 0.74f}, 0.80f, {0.66f, 0.62f, 0.88f}, {0.64f, 0.50f, 0.66f}, {0.38f, 0.32f, 0.38f}, {0.42f, 0.21f, 0.33f}, 0.95f},
    {19.2f,  {0.62f, 0.66f, 1.00f}, 0.34f, {0.41f, 0.41f, 0.60f}, {0.40f, 0.31f, 0.47f}, {0.28f, 0.23f, 0.30f}, {0.26f, 0.13f, 0.25f}, 1.05f},
    {24.0f,  {0.62f, 0.70f, 1.00f}, 0.34f, {0.38f, 0.39f, 0.57f}, {0.37f, 0.30f, 0.45f}, {0.26f, 0.21f, 0.29f}, {0.20f, 0.11f, 0.20f}, 1.10f},
};

// Up in the east, highest in the south, down in the west.
Vec3 on_its_way(float part, float highest) {
    const float turn = PI * part, rise = highest * std::sin(turn);
    return {std::cos(turn) * std::cos(rise), std::sin(rise), std::sin(turn) * std::cos(rise)};
}

}  // namespace

DailyLight DailyLight::at(float hour) {
    const Hour* next = HOURS + 1;
    while (next->hour < hour && next + 1 < std::end(HOURS)) ++next;
    const Hour &a = next[-1], &b = *next;
    const float k = std::clamp((hour - a.hour) / (b.hour - a.hour), 0.0f, 1.0f);

    DailyLight l;
    l.sun = lerp(a.sun, b.sun, k), l.energy = lerp(a.energy, b.energy, k);
    l.up = lerp(a.up, b.up, k), l.around = lerp(a.around, b.around, k), l.down = lerp(a.down, b.down, k), l.fog = lerp(a.fog, b.fog, k);
    l.exposure = lerp(a.exposure, b.exposure, k);
    l.night = hour < 12 ? 1 - smoothstep(5, 6.5f, hour) : smoothstep(17.25f, 18.75f, hour);
    l.lamps = smoothstep(0.2f, 0.75f, l.night);
    l.dark_sky = hour < 12 ? 1 - smoothstep(3.6f, 5.7f, hour) : smoothstep(18.3f, 20, hour);
    l.sun_at = on_its_way((hour - SUNRISE) / (SUNSET - SUNRISE), HIGHEST);

    const bool day = hour > SUNRISE && hour < SUNSET;
    const float dark_hour = hour < 12 ? hour + 24 : hour;
    l.awake = lerp(AWAKE, SLEEPLESS, smoothstep(21.5f, 27, dark_hour)) + 0.3f * smoothstep(28.5f, 30, dark_hour);
    l.sun_way = day ? on_its_way((hour - SUNRISE) / (SUNSET - SUNRISE), HIGHEST)
                    : on_its_way((dark_hour - SUNSET) / (24 + SUNRISE - SUNSET), MOON_HIGHEST);
    l.sun_way = unit(Vec3{l.sun_way.x, std::max(l.sun_way.y, 0.06f), l.sun_way.z});      // shadows of a sun on the horizon have no end
    l.energy *= std::min({std::abs(hour - SUNRISE) / CHANGE, std::abs(hour - SUNSET) / CHANGE, 1.0f});
    return l;
}
