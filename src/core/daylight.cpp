/*
 * Hangs the two lights of a scene and gives sun, air and sky the values of one of three fixed
 * hours. hang_sun comes first and returns the sun, which the caller passes to set together with
 * the hour. From there the values go into the sun itself, into view::air, which the whole picture
 * shares, and into the "night" value of the materials.
 */
#include "core/daylight.h"

#include "platform/assets.h"
#include "platform/light.h"
#include "platform/view.h"

namespace {

constexpr uint32_t PEOPLE = 1024;    // render layer

struct Hour {
    Vec3 sun;                        // pitch, heading of its light, 0
    Color color;
    float energy;
    Color up, around, down, fog;     // light from above, from the sides, from the ground
    float night, lamps, exposure;
};

// Daylight::Time is the index into this table, so the rows have to stay in the order AFTERNOON,
// DUSK, NIGHT.
constexpr Hour HOURS[] = {
    {{-0.82f, 0.75f, 0}, {1, 0.95f, 0.84f}, 3.4f,                                                             // afternoon
     {0.72f, 0.84f, 1}, {0.60f, 0.66f, 0.74f}, {0.50f, 0.48f, 0.44f}, {0.70f, 0.82f, 0.92f}, 0, 0, 0.62f},
    {{-0.14f, 1.45f, 0}, {1, 0.62f, 0.36f}, 2.6f,                                                             // dusk
     {0.46f, 0.40f, 0.62f}, {0.52f, 0.36f, 0.46f}, {0.30f, 0.24f, 0.26f}, {0.66f, 0.40f, 0.44f}, 0.3f, 0.6f, 0.75f},
    {{-0.70f, 2.30f, 0}, {0.62f, 0.70f, 1}, 0.5f,                                                             // night
     {0.20f, 0.20f, 0.36f}, {0.24f, 0.16f, 0.28f}, {0.16f, 0.11f, 0.17f}, {0.20f, 0.11f, 0.20f}, 1, 1, 1.1f},
};

}  // namespace

Light* Daylight::hang_sun(Node* scene) {
    Light* const sun = scene->add<Light>("Sun");
    sun->kind = Light::SUN;
    sun->shadow = true;
    Light* const fill = scene->add<Light>("CharFill");       // faces stay readable with the sun behind them
    fill->kind = Light::SUN;
    fill->layers = PEOPLE;
    fill->energy = 0.35f;
    fill->color = {1, 0.90f, 0.84f};
    fill->rotation = {-0.35f, -2.2f, 0};

    // The fill light is not returned and set does not touch it, so it keeps this strength and
    // color at each hour.
    return sun;
}

void Daylight::set(Light* sun, Time time) {
    const Hour& hour = HOURS[time];
    sun->rotation = hour.sun;
    sun->color = hour.color;
    sun->energy = hour.energy;
    // Side 2 takes the light from above and side 3 that from the ground; the other four share one
    // color.
    for (int side = 0; side < 6; ++side) view::air.around[side] = side == 2 ? hour.up : side == 3 ? hour.down : hour.around;
    view::air.fog_color = hour.fog;
    view::air.fog = 0.12f;
    view::air.thick_fog = 0.75f;
    view::air.lamps = hour.lamps;
    view::air.exposure = hour.exposure;
    Material::everywhere("night", hour.night);

    const auto sky = std::make_shared<Material>();           // a new one is painted at once, not bit by bit
    sky->name = "sky";
    sky->shader = load_shader("sky");
    sky->unlit = true;
    view::air.sky = sky;
}
