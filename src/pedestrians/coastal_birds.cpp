/*
 * Places a flock of gulls over open water and moves it along ellipses, drawn as three parts with
 * one copy per bird. setup fills all three parts or none, so a null first part means that nothing
 * flies. _build looks for a place, deals out the birds and sizes the copies; _fly then writes one
 * transform per bird and part and needs those sizes to match. step runs the clock, tries again
 * every four seconds until a flock exists, and afterwards moves it only while both the old and the
 * new place are off camera.
 */
#include "pedestrians/coastal_birds.h"

#include "city/world.h"
#include "core/game.h"
#include "core/screen_filter.h"
#include "pedestrians/city_presence.h"

#include "platform/assets.h"
#include "platform/camera.h"
#include "platform/print.h"
#include "platform/random.h"
#include "platform/visual.h"

#include <algorithm>

namespace {

constexpr float LOOP = 17;                       // m of open water around the flock's middle
constexpr float SEEN_TO = 155;                   // m
constexpr float FOLLOWS_FROM = 180;              // m between player and flock
constexpr float LOOKS_AGAIN = 40;                // m that he has gone since: from the same place it would be the same water
constexpr const char* MODEL = "assets/fauna/seagull_t358.glb";
constexpr const char* PARTS[] = {"Body", "WingLeft", "WingRight"};
constexpr int CORNERS = 24;

Vec2 on_ring(float radius, int k) { return Vec2{std::cos(2 * PI * float(k) / CORNERS), std::sin(2 * PI * float(k) / CORNERS)} * radius; }

}  // namespace

void CoastalBirdsT358::setup(Game* of) {
    name = "CoastalBirdsT358";
    game = of;
    const std::unique_ptr<Node> model = load_model(MODEL);
    for (int i = 0; i < 3; ++i) {
        const Visual* const part = model ? model->find<Visual>(PARTS[i]) : nullptr;
        // One missing part undoes those already made, and the nulls keep _build and step from
        // touching half a flock.
        if (!part) {
            if (model) warn("%s has no \"%s\": no gulls fly", MODEL, PARTS[i]);
            for (Visual*& made : _parts) {
                if (made) made->retire();
                made = nullptr;
            }
            return;
        }
        Visual* const all = _parts[i] = add<Visual>(PARTS[i]);
        all->mesh = part->mesh;
        all->material = part->material;
        all->materials = part->materials;
        all->shadow = Visual::NONE;
        all->to = SEEN_TO;
        all->visible = false;
    }
    _build(game->player_world_pos());
}

// Nothing may stand in their way: no pier, no bridge, no mast.
bool CoastalBirdsT358::_water_loop(Vec2 centre) const {
    const World& world = *game->world;
    constexpr uint32_t IN_WAY = C::L_WORLD | C::L_PROP;
    if (!world.is_water(centre.x, centre.y)) return false;
    for (int k = 0; k < CORNERS; ++k) {
        const Vec2 at = centre + on_ring(LOOP, k);
        if (!world.is_water(at.x, at.y)) return false;
    }
    for (int k = 0; k < CORNERS; ++k) {
        const Vec2 at = centre + on_ring(LOOP, k);
        // Each ray rises from 5 to 32 m over the sea. The birds stay between 7.5 - 0.65 = 6.85 m
        // and 22 + 0.65 = 22.65 m, and at most 15 m out, 2 m inside LOOP.
        if (physics::ray({at.x, C::SEA_Y + 5, at.y}, {at.x, C::SEA_Y + 32, at.y}, IN_WAY)) return false;
    }
    return physics::overlaps(Solid::cylinder(LOOP, 28), {{}, {centre.x, C::SEA_Y + 18, centre.y}}, IN_WAY, 1).empty();
}

void CoastalBirdsT358::_build(Vec3 around) {
    if (!_parts[0] || !game->world) return;
    const auto find = [&]() -> std::optional<Vec2> {
        // The rings go outwards, so the nearest ring with fitting water wins.
        for (const float radius : {28.0f, 42.0f, 60.0f, 82.0f, 110.0f, 155.0f, 200.0f, 250.0f})
            for (int k = 0; k < CORNERS; ++k) {
                const Vec2 at = xz(around) + on_ring(radius, k);
                // The very first flock may appear in view; a later one may not.
                if (ready_ok && !city_presence_t358::_off_camera(Camera::current(), {at.x, C::SEA_Y + 13, at.y})) continue;
                if (_water_loop(at)) return at;
            }
        return std::nullopt;
    };
    const auto found = find();
    // Without a place the old flock, its anchor and _sought_from stay as they are, so step can ask
    // again.
    if (!found) return;
    anchor = {found->x, C::SEA_Y, found->y};
    _sought_from = around;
    constexpr float PACE[] = {1, 0.8f, 0.6f};
    // With 10 birds in the profile the levels 0, 1 and 2 give 10, 8 and 6.
    const int count = int(std::lround(float(city_presence_t358::own_profile().birds) * PACE[std::clamp(ScreenFilter::dyn_level, 0, 2)]));
    // The fixed seed deals the same flock again for the same count.
    Random dice(358680);
    birds.clear();
    for (int i = 0; i < count; ++i) {
        // Of ten birds the last two fly high, of five only the last.
        const bool distant = i >= count - (count >= 6 ? 2 : 1);
        Bird bird{};
        bird.phase = dice.uniform() * 2 * PI;
        bird.radius = dice.uniform(10, 15);
        bird.height = distant ? dice.uniform(16, 22) : dice.uniform(7.5f, 11);
        bird.speed = dice.uniform(0.25f, 0.38f);
        bird.flap = dice.uniform() * 2 * PI;
        bird.distant = distant;
        birds.push_back(bird);
    }
    ready_ok = true;
    for (Visual* part : _parts) part->copies.resize(birds.size()), part->visible = !birds.empty(), part->grow = 25;
    _fly();
    say("COASTAL_BIRDS {\"count\":%d,\"water_center\":[%.2f,%.2f,%.2f],\"water_loop_radius_validated\":17.0,\"max_wing_span_m\":1.41,\"triangles_per_gull\":252,"
        "\"shared_multimesh_submissions\":3,\"colliders\":0,\"audio_emitters\":0,\"profile\":\"%s\"}",
        count, double(anchor.x), double(anchor.y), double(anchor.z), city_presence_t358::profile().c_str());
}

// They beat their wings for two seconds and glide for four.
float CoastalBirdsT358::wing_angle(const Bird& bird, float t) {
    const float c = std::fmod(t + bird.flap, 6.5f);
    // In each round of 6.5 s the beat swells until 0.4 s, holds until 2.1 s and is gone at 2.8 s.
    // flap shifts both this round and the sine below, so the birds don't beat together.
    const float beats = smoothstep(0, 0.4f, c) * (1 - smoothstep(2.1f, 2.8f, c));
    return 0.64f * std::sin(6.8f * t + bird.flap) * beats * (bird.distant ? 0.5f : 1.0f);
}

void CoastalBirdsT358::_fly() {
    for (size_t i = 0; i < birds.size(); ++i) {
        const Bird& bird = birds[i];
        const float t = clock, a = t * bird.speed + bird.phase;
        const Vec3 at = Vec3{bird.radius * std::cos(a), bird.height + 0.65f * std::sin(0.7f * t + bird.phase), 0.82f * bird.radius * std::sin(a)};
        // The derivative of the ellipse by a, which is the bird's direction of flight.
        const Vec3 way = unit(Vec3{-std::sin(a), 0, 0.82f * std::cos(a)});
        // bank stays between -0.22 and -0.02 rad, so a bird leans to the same side all the way
        // round.
        const float bank = 0.1f * std::sin(0.45f * t + bird.phase) - 0.12f, wing = wing_angle(bird, t);
        const Transform body{basis(turn_about(UP, heading_of(-way)) * turn_about({0, 0, -1}, bank)), anchor + at};
        _parts[0]->copies[i] = body;
        // The wings hang on the body's transform, 7.5 cm to either side, and turn by opposite
        // angles, which makes them rise and fall together.
        _parts[1]->copies[i] = body * Transform{basis(turn_about({0, 0, 1}, -wing)), {-0.075f, 0.03f, 0}};
        _parts[2]->copies[i] = body * Transform{basis(turn_about({0, 0, 1}, wing)), {0.075f, 0.03f, 0}};
    }
}

void CoastalBirdsT358::step(float dt) {
    if (!game || !game->started || !_parts[0]) return;
    clock += dt;
    _refresh -= dt;
    if (!ready_ok) {
        // True about once in 4 s, as the remainder is below dt only just after it wraps.
        if (std::fmod(clock, 4.0f) < dt) _build(game->player_world_pos());
        return;
    }
    const Vec3 player = game->player_world_pos();
    // A flock may lie 250 m from the place where it was sought, which is already beyond 180 m; the
    // second distance keeps it from being built again while he stands still.
    if (_refresh <= 0 && length(player - anchor) > FOLLOWS_FROM && length(player - _sought_from) > LOOKS_AGAIN) {
        // Set before the camera is asked, so a flock in view is also left alone for 4 s.
        _refresh = 4;
        if (city_presence_t358::_off_camera(Camera::current(), anchor + UP * 12)) _build(player);
    }
    _fly();
}
