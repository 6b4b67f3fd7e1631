// What the police lay in a fast car's way.
#include "rules/police.h"

#include "city/world.h"
#include "core/game.h"
#include "core/marks.h"
#include "core/mats.h"
#include "effects/fx.h"
#include "frontend/hud.h"
#include "player/player.h"
#include "vehicles/car.h"
#include "vehicles/car_damage.h"
#include "vehicles/car_kinds.h"

#include "platform/visual.h"

#include <algorithm>

namespace {

// Puts two kinds of obstacle before a player who drives on the ground: a roadblock of two parked
// police cars, or a strip of spikes. Each spawn method tests the place first, and returns false
// with nothing laid if it won't do; otherwise it shows a note, if there is a HUD, and returns
// true. The roadblock needs nothing more here. A strip goes into _spikes, where _spike_tick ages
// it, bursts the tyres of his car when it comes near, and lets the strip go.
constexpr float BLOCK_AHEAD = 55, BLOCK_SPREAD = 40, BLOCK_LEAST = 32;           // m
constexpr float SPIKES_AHEAD = 32, SPIKES_REACH = 4.8f;      // m

Visual* part(Node* of, std::shared_ptr<Mesh> mesh, std::shared_ptr<Material> material, Vec3 at) {
    Visual* const shown = of->add<Visual>();
    shown->mesh = std::move(mesh), shown->material = std::move(material);
    shown->position = at;
    return shown;
}

// A ridge that lies along z, without its floor.
std::shared_ptr<Mesh> ridge(Vec3 size) {
    // Corners of a prism of size 1 round the origin; back takes a corner from the front end at z
    // 0.5 to the rear end at -0.5.
    const Vec3 top{0, 0.5f, 0.5f}, left{-0.5f, -0.5f, 0.5f}, right{0.5f, -0.5f, 0.5f}, back{0, 0, -1};
    const Vec3 faces[][3] = {{top, right, left},        {top + back, left + back, right + back}, {top, left, left + back},
                             {top, left + back, top + back}, {top, right + back, right},         {top, top + back, right + back}};
    Surface all;
    for (const auto& [a, b, c] : faces) {
        // The edges are stretched before the cross product, so the normal stands upright on the
        // final face even when size differs by axis. Faces share no points, which keeps their
        // edges sharp.
        const Vec3 normal = unit(cross((c - a) * size, (b - a) * size));
        for (const Vec3 corner : {a, b, c}) all.points.push_back(corner * size), all.normals.push_back(normal);
    }
    return std::make_shared<Mesh>(std::vector{std::move(all)});
}

// What he drives; null while he walks, flies or is at sea, where nothing can be laid in his way.
Car* driven(const Game& game) {
    Car* const his = game.player->car.get();
    return his && drives_on_ground(his->kind) ? his : nullptr;
}

}  // namespace

// On any street ahead of him, not always on his: rather round the next corner, where he doesn't see it come.
bool Police::_spawn_roadblock() {
    const Car* const his = driven(game);
    if (!his) return false;
    return _spawn_roadblock_at(his->position + his->fwd() * BLOCK_AHEAD, his->heading);
}

bool Police::_spawn_roadblock_at(Vec3 ahead, float heading) {
    const Vec3 from = game.player_world_pos(), on = C::fwd(heading);
    const World::Lane lane = game.world->random_lane(xz(ahead), 0, BLOCK_SPREAD);
    if (!lane) return false;
    const std::vector<Vec2>& way = game.world->lane(lane.edge, lane.dir);
    // The next point of the lane gives the street's direction. The last point has none after it,
    // so step stays zero and the caller's heading is used.
    const Vec2 at = way[size_t(lane.at)], step = size_t(lane.at) + 1 < way.size() ? way[size_t(lane.at) + 1] - at : Vec2{};
    const float across = length(step) > 0.1f ? heading_of(step) : heading;
    const Vec3 mid{at.x, from.y, at.y}, f = C::fwd(across), r = C::right(across);
    // Distance counts along his heading only: a spot 20 m ahead and 30 m aside is 36 m away, yet
    // too near. Both sides must be unseen before the first car is made, or half a roadblock could
    // remain.
    if (dot(mid - from, on) < BLOCK_LEAST || !_unseen(mid + r * 2.15f) || !_unseen(mid - r * 2.15f)) return false;
    for (const float side : {1.0f, -1.0f}) {
        // The cars stand 4.3 m apart across the street and 1.2 m staggered along it, turned about
        // 60 degrees to opposite sides.
        Car* const car = spawn_police_at(mid + f * (side > 0 ? 0.4f : -0.8f) + r * (2.15f * side), across + 1.05f * side);
        car->spawn_crew(2);                      // while it is still the police's, so that officers sit there
        car->mode = "parked";
        car->spd = 0;
        car->siren_on = true;
        car->mark(marks::KEEP_CREW);
    }
    if (game.hud) game.hud->note("ROADBLOCK AHEAD", 2.2f);
    return true;
}

bool Police::_spawn_spike_strip() {
    const Car* const his = driven(game);
    if (!his) return false;
    const Vec3 at = his->position + his->fwd() * SPIKES_AHEAD;
    if (!game.world->is_road(at.x, at.z)) return false;
    // Made at the first strip and shared by all later ones.
    static const auto board = Mesh::box({4.6f, 0.05f, 0.85f}), tooth = ridge({0.42f, 0.18f, 0.55f});
    Node* const strip = game.add("SpikeStrip");
    strip->position = {at.x, game.world->ground_base(at.x, at.z), at.z};
    strip->rotation.y = his->heading;
    part(strip, board, Mats::color({0.12f, 0.11f, 0.09f}), UP * 0.04f);
    // Seven teeth, 0.62 m apart, from -1.86 to 1.86 m, within the board's half width of 2.3 m.
    for (int i = 0; i < 7; ++i)
        part(strip, tooth, Mats::color(i % 2 ? Color{0.92f, 0.78f, 0.1f} : Color{0.18f, 0.18f, 0.2f}, 0.4f, 0.55f), {float(i - 3) * 0.62f, 0.12f, 0})->rotation.x = 0.15f;
    _spikes.push_back({strip});
    if (game.hud) game.hud->note("SPIKE STRIP ahead!", 2.5f);
    return true;
}

void Police::_spike_tick(float dt) {
    Car* const his = driven(game);
    for (Strip& strip : _spikes) {
        Node* const node = strip.node.get();
        strip.life -= dt;
        if (!node) continue;
        if (strip.life <= 0) node->retire();
        // Height is left out of the distance. A used strip still ages, but can't strike again.
        if (strip.used || !his || length(level(his->position - node->position)) >= SPIKES_REACH) continue;
        for (const char* wheel : {"WheelFL", "WheelFR", "WheelRL", "WheelRR"}) his->dmg_model().puncture(wheel, true);
        strip.used = true, strip.life = 0.8f;
        if (game.fx) game.fx->impact_surface(node->position + UP * 0.15f, UP, "metal");
        if (game.hud) game.hud->note("Tyres blown!", 2.5f);
    }
    // Erased after the loop, since erasing inside it would upset the iteration. This also drops
    // strips whose node has gone by other means.
    std::erase_if(_spikes, [](const Strip& strip) { return !strip.node || strip.life <= 0; });
}
