/*
 * Turns one clock, `tod`, into the look of the city. setup() hangs lights and signals and applies
 * the hour; from then on step() moves the clock unless it is held, and _apply() hands what
 * DailyLight::at gives for the hour to materials, air, sun and lamp glow. Every half second step()
 * also decides by distance from the camera which street lamps and cars get one of the few real
 * lights or beams. Those decisions read `night`, so _apply() has to come before them.
 */
#include "city/city_life.h"

#include "characters/char_blobs.h"
#include "city/daily_light.h"
#include "city/world.h"
#include "core/game.h"
#include "core/mats.h"
#include "core/settings.h"
#include "vehicles/car.h"

#include "platform/camera.h"
#include "platform/files.h"
#include "platform/light.h"
#include "platform/print.h"
#include "platform/view.h"
#include "platform/visual.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr float LOOK_EVERY = 0.5f;               // s between two looks at lamps and signals
constexpr int POOL = 4;
constexpr float LAMPS_ON = 0.35f;                // of `night`
constexpr Color LAMP_LIGHT{1, 0.80f, 0.55f};
constexpr Color SQUARE_LIGHT{1, 0.42f, 0.66f};           // of the neon laid into the first square
constexpr float BLOBS_BY_DAY = 0.28f, BLOBS_BY_NIGHT = 0.14f;        // how dark the discs under people are

// data/qk/lights.bin: one after the other. `prop` is the street lamp that carries it, or -1.
struct Standing { Vec3 at; float r, g, b, energy, reach, prop; };

// What all of them throw on the ground and the water, seen from above.
std::shared_ptr<Texture> pools_of(const std::vector<Standing>& lights) {
    // One pixel stands for 4 by 4 m of ground. Light is summed per cell first and cut to 1 only
    // when the image is written, so pools that overlap add up.
    constexpr int CELL = 4, WIDE = World::FW / CELL, HIGH = World::FH / CELL;     // m
    std::vector<Vec3> sum(size_t(WIDE * HIGH));
    for (const Standing& s : lights) {
        const int reach = int(s.reach / CELL) + 1, x = int(s.at.x - World::OX) / CELL, z = int(s.at.z - World::OZ) / CELL;
        // Visits only the cells the light can reach, cut to the edges of the map; a lamp standing
        // outside can still shine in.
        for (int j = std::max(z - reach, 0); j <= std::min(z + reach, HIGH - 1); ++j)
            for (int i = std::max(x - reach, 0); i <= std::min(x + reach, WIDE - 1); ++i) {
                const Vec3 way = Vec3{float(World::OX + i * CELL + CELL / 2), 0, float(World::OZ + j * CELL + CELL / 2)} - s.at;
                // Falls with the squared distance, height included, to 0 at the reach. A lamp 5 m
                // up with a reach of 10 gives the ground right below it 1 - 25/100 = 0.75, squared
                // 0.56, times 0.12 and its energy.
                const float part = std::max(0.0f, 1 - dot(way, way) / (s.reach * s.reach));
                sum[size_t(j * WIDE + i)] += Vec3{s.r, s.g, s.b} * (s.energy * part * part * 0.12f);
            }
    }
    Image pools(WIDE, HIGH);
    for (int j = 0; j < HIGH; ++j)
        for (int i = 0; i < WIDE; ++i) {
            const Vec3 c = sum[size_t(j * WIDE + i)];
            pools.set(i, j, {std::min(c.x, 1.0f), std::min(c.y, 1.0f), std::min(c.z, 1.0f), 1});
        }
    return texture(pools, false);
}

}  // namespace

// lamp_mat has to be found before _apply(), which sets its glow. A negative tod_arg leaves the
// starting hour alone, and 24 wraps to 0.
void CityLife::setup(Game* game) {
    _game = game;
    if (game->tod_arg >= 0) tod = std::fmod(game->tod_arg, 24.0f);
    if (const auto lamp = Kit::meshes().find("StreetLamp"); lamp != Kit::meshes().end()) lamp_mat = lamp->second->surfaces().back().material;
    _hang_lights();
    _hang_signals();
    _apply();
}

// The bytes are copied straight into the structs, so the size must be a whole number of them. If
// it is not, no light is made, not even the pool, and the later loops over _lamps and lamp_pool
// have nothing to do.
void CityLife::_hang_lights() {
    const auto bytes = files::read("data/qk/lights.bin");
    if (!bytes || bytes->size() % sizeof(Standing)) return warn("data/qk/lights.bin is missing or broken: the nights are dark");
    std::vector<Standing> all(bytes->size() / sizeof(Standing));
    std::memcpy(all.data(), bytes->data(), bytes->size());
    // The world's own lights join for the ground texture only; resize(own) drops them again, or
    // they would hang twice.
    const size_t own = all.size();
    if (_game && _game->world)                   // those of cafes, promenades and fountains hang there already
        for (const Light* set : _game->world->all<Light>())
            all.push_back({set->position, set->color.r, set->color.g, set->color.b, set->energy, set->range, -1});
    Material::everywhere("night_pools", pools_of(all));
    Material::everywhere("night_pool_rect", Vec4{World::OX, World::OZ, World::FW, World::FH});
    all.resize(own);
    for (const Standing& s : all) {
        Light* const light = add<Light>();
        light->stands = true;
        light->position = s.at;
        light->color = {s.r, s.g, s.b};
        light->energy = s.energy;
        light->range = s.reach;
        // A light that no street lamp carries enters neither list. The others enter both, so that
        // number k means the same lamp in lamp_heads and _lamps.
        if (s.prop < 0) continue;
        lamp_heads.push_back(s.at);
        _lamps.push_back(light);
    }
    if (_game && _game->world) {
        const Vec2 at = _game->world->terrazzo_sun;
        Light* const light = add<Light>();
        light->stands = true;
        light->position = {at.x, 2.5f, at.y};
        light->color = SQUARE_LIGHT;
        light->energy = 5;
        light->range = 17;
    }
    // These have no place yet and stay dark until _light_lamps_near() moves them to the nearest
    // heads.
    for (int k = 0; k < POOL; ++k) {
        Light* const light = add<Light>("Lamp");
        light->color = LAMP_LIGHT;
        light->range = 14;
        light->energy = 3;
        light->visible = false;
        lamp_pool.push_back(light);
    }
}

// With DAY at 960 a second is 1.5 minutes in the city. Holding the clock stops only the hour:
// signals, lamps and cars go on, and whoever sets `tod` meanwhile must call _apply() himself.
void CityLife::step(float dt) {
    if (!frozen && !(_game && _game->shot_mode)) {
        tod = std::fmod(tod + dt * 24 / DAY, 24.0f);
        _apply(false);
    }
    _signal_clock += dt;
    _next_look -= dt;
    // Asked every frame, ahead of the timer, so that the signals are shown anew in the very frame
    // in which one is lost.
    if (_lose_felled_signals()) _next_look = 0;
    if (_next_look > 0) return;
    _next_look = LOOK_EVERY;
    if (const Camera* const eye = Camera::current()) _light_lamps_near(eye->world_place().origin);
    _show_signals();
    _cars();
}

// at_once lets the next step() look at lamps and cars without waiting, as a jump of the clock
// needs. The running clock passes false, or that look would come every frame.
void CityLife::_apply(bool at_once) {
    const DailyLight l = DailyLight::at(tod);
    night = l.night;
    Material::everywhere("night", night);
    Material::everywhere("awake", l.awake);
    // Begins when `night` passes one half, at 18:00, and is back at 0 by 5:45.
    Material::everywhere("wet", lerp(0.0f, 0.85f, smoothstep(0.5f, 1, night)));      // evening rain, gone by the morning

    Air& air = view::air;
    air.fog_color = l.fog;
    air.fog = 0.36f;
    air.thick_fog = 0.97f;
    air.lamps = l.lamps;
    air.exposure = l.exposure;
    if (air.sky) air.sky->values["night"] = l.dark_sky;
    Material::everywhere("sun_at", l.sun_at);
    // What looks towards the sun sees the bright part of the sky.
    const Vec3 sides[6] = {{1, 0, 0}, {-1, 0, 0}, UP, -UP, {0, 0, 1}, {0, 0, -1}};
    // `around` follows the order of `sides`, so 2 is up and 3 is down. The other four lean towards
    // the sun's colour by 0.3 at most, and not at all in full night.
    for (int k = 0; k < 6; ++k) {
        const float towards = std::max(0.0f, dot(sides[k], level(l.sun_way)));
        air.around[k] = k == 2 ? l.up : k == 3 ? l.down : lerp(l.around, l.sun, 0.3f * towards * (1 - night));
    }

    if (Light* const sun = _game ? _game->sun : nullptr) {
        // sun_way points to the sun, but its light travels away from it, hence the minus.
        sun->look_at(sun->position - l.sun_way);
        sun->color = l.sun;
        sun->energy = l.energy;
    }
    if (CharBlobs* const blobs = _game ? _game->child<CharBlobs>("CharBlobs") : nullptr) blobs->set_strength(lerp(BLOBS_BY_DAY, BLOBS_BY_NIGHT, night));
    if (lamp_mat) {
        lamp_mat->glow = LAMP_LIGHT;
        lamp_mat->glow_energy = 4 * l.lamps;
    }
    if (at_once) _next_look = 0;
}

// Negative hours count as 0, so time cannot run back. Works on a held clock too.
void CityLife::skip(float hours) {
    tod = std::fmod(tod + std::max(hours, 0.0f), 24.0f);
    _apply();
}

std::string CityLife::clock_text() const {
    // Minutes are cut, not rounded: 17.99 reads 17:59. The % 24 shows a `tod` of exactly 24 as
    // 00:00.
    const int minutes = int(tod * 60);
    return format("%02d:%02d", minutes / 60 % 24, minutes % 60);
}

// Polished things near the camera show where a lamp hangs; the light that all of them throw is a matter of the volume.
void CityLife::_light_lamps_near(Vec3 eye) {
    // Stays empty by day, and the last loop then turns the whole pool off. Fallen lamps are
    // invisible and left out.
    std::vector<int> order;
    for (int k = 0; k < int(_lamps.size()); ++k)
        if (night >= LAMPS_ON && _lamps[size_t(k)]->visible && length(lamp_heads[size_t(k)] - eye) < 60) order.push_back(k);
    const auto away = [&](int k) { return length(lamp_heads[size_t(k)] - eye); };
    std::sort(order.begin(), order.end(), [&](int a, int b) { return away(a) < away(b); });
    // Light k goes to the k-th nearest head; with three heads within 60 m the fourth light is
    // dark.
    for (size_t k = 0; k < lamp_pool.size(); ++k) {
        lamp_pool[k]->visible = k < order.size();
        if (lamp_pool[k]->visible) lamp_pool[k]->position = lamp_heads[size_t(order[k])];
    }
}

// Whoever drives has lights on at night. Only the nearest throw a beam.
void CityLife::_cars() {
    const Camera* const eye = Camera::current();
    if (!_game || !eye) return;
    const Vec3 from = eye->world_place().origin;
    std::vector<std::pair<float, Car*>> near;
    for (Car* car : alive(_game->cars))
        if (!car->burnt) near.push_back({length(car->position - from), car});
    // Pairs compare by distance first, so the beams go to the nearest cars.
    std::sort(near.begin(), near.end());
    int beams = Settings::web() ? 2 : 6;
    for (const auto& [away, car] : near) {
        const bool moving = car->mode != "parked" && car->mode != "wreck";
        // A car with a driver gets its beam without using up the count, because || stops before
        // beams--. Parked cars and wrecks leave the count alone as well.
        const bool beam = moving && (car->driver || beams-- > 0);
        car->set_lights(moving ? night : 0, beam);
    }
}
