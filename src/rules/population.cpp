#include "rules/population.h"

#include "characters/humanoid.h"
#include "city/world.h"
#include "core/game.h"
#include "core/marks.h"
#include "core/settings.h"
#include "pedestrians/city_presence.h"
#include "pedestrians/ped.h"
#include "player/player.h"
#include "pose/pose_mod.h"
#include "rules/pickups.h"
#include "rules/traffic.h"
#include "vehicles/car.h"

#include "platform/camera.h"
#include "platform/print.h"
#include "platform/random.h"
#include "platform/scene.h"
#include "platform/visual.h"

#include <algorithm>

// The people around the player: who is made, who is brought along, who is pushed out of what he stands in.

namespace {

namespace presence = city_presence_t358;

constexpr float LEFT_BEHIND = 150;               // m from the player
constexpr float AROUND_HIM = 70;                 // m in which people stay, for he may turn round
constexpr float ROUND_THE_CORNER = 35;           // m, where a house stands between
constexpr float WORTH_IT = 30;                   // m by which somebody must be of more use elsewhere
constexpr float CUT = 30;                        // m in one frame: he has woken up elsewhere
constexpr int AT_A_TIME = 3, NEW_AT_A_TIME = 10; // people brought along, and new ones, in one pass
constexpr Color HAIR[] = {{0.55f, 0.45f, 0.4f}, {1, 1, 1}, {1, 0.85f, 0.6f}, {0.3f, 0.28f, 0.27f}};      // what each kind's own colour is multiplied by
constexpr float SPOT = 0.12f;                    // share of people who begin on a bench, on a lounger, with a guitar or at a shop

bool blocked(const Solid& body, const Transform& at) {
    for (const Hit& hit : physics::overlaps(body, at, C::L_WORLD | C::L_PROP, 8))
        if (!World::is_terrain(hit)) return true;
    return false;
}

}  // namespace

Population::Population(Game& game) : game(game) {}
Population::~Population() = default;

Ped* Population::_add_ped(const presence::Slot& slot) {
    const bool female = luck.uniform() < 0.4f;
    CharacterOpts opts;
    opts.height = female ? luck.uniform(1.62f, 1.72f) : luck.uniform(1.72f, 1.88f);
    opts.hair_t = HAIR[luck.whole(0, 3)];
    Ped* const ped = game.add<Ped>("Ped");
    ped->setup(game.world, *slot.path, slot.start, female, opts);
    presence::place(*ped, slot);
    for (Visual* part : ped->hum->all<Visual>()) part->to = presence::FADED, part->fade = presence::FADE;
    game.peds.push_back(ped);
    ped->civ_init();
    return ped;
}

// Nobody sees them come: the loading picture still covers the street.
Task Population::_spawn_peds() {
    constexpr int64_t BREATH = 60'000;           // us after which the loading bar moves
    const Vec3 centre = game.player_world_pos();
    game.add<DynamicCityPresenceT358>()->setup(&game);
    Ped::build_spots(*game.world);
    const std::vector<presence::Slot> slots = presence::plan(*game.world, centre, presence::budget());
    int64_t since = scene::clock_us();
    const auto breathes = [&] { return !game.shot_mode && scene::clock_us() - since > BREATH; };
    // The first body of a kind takes 100 times as long as the second. In the street that would be a hitch.
    for (const std::string& kind : Ped::crowd_kinds()) {
        game.add<Humanoid>()->setup(kind)->retire();
        if (breathes()) co_await next_frame(), since = scene::clock_us();
    }
    for (const presence::Slot& slot : slots) {
        Ped* const ped = _add_ped(slot);
        if (luck.uniform() < SPOT) ped->take_spot(0, 110, centre);
        if (breathes()) co_await next_frame(), since = scene::clock_us();
    }
}

bool Population::_pump_deferred_spawns() {
    if (_defer_ped_slots.empty() || !game.world) return false;
    const presence::Slot slot = _defer_ped_slots.back();
    _defer_ped_slots.pop_back();
    if (presence::unseen(*game.world, Camera::current(), slot.pos)) _add_ped(slot);
    return !_defer_ped_slots.empty();
}

std::vector<Ped*> Population::_crowd() const {
    std::vector<Ped*> all;
    for (Ped* ped : alive(game.peds))
        if (ped->sort == Ped::PLAIN && ped->marked(marks::CITY_PRESENCE)) all.push_back(ped);
    return all;
}

// Those too many go, the farthest first. Those that lack turn up where nobody looks, with the next passes.
void Population::_apply_density() {
    constexpr int TOLERATED = 12;                // people above the budget
    if (game.mode != "free" || !game.player || !game.started) return;
    const int lim = presence::budget(), there = int(_crowd().size());
    _lim = there > lim + TOLERATED ? lim : -1;
    _thin_out();
}

// Whom the player sees stays until he looks elsewhere.
void Population::_thin_out() {
    if (_lim < 0) return;
    std::vector<Ped*> crowd = _crowd();
    const Vec3 p = game.player_world_pos();
    std::sort(crowd.begin(), crowd.end(), [&](const Ped* a, const Ped* b) { return length(a->position - p) > length(b->position - p); });
    int too_many = int(crowd.size()) - _lim;
    for (Ped* ped : crowd) {
        if (too_many <= 0) break;
        if (!presence::unseen(*game.world, Camera::current(), ped->position)) continue;
        std::erase_if(game.peds, [&](const Handle<Ped>& one) { return one.get() == ped; });
        ped->retire();
        --too_many;
    }
    if (too_many <= 0) _lim = -1;
}

void Population::_stream(float dt) {
    Ped::_world_scan(game, dt);
    const Vec3 player = game.player_world_pos();
    if (length(player - std::exchange(_was, player)) > CUT) _bring_all(player), game.traffic.follow_cut();
    _stream_cd -= dt;
    _gc_cd -= dt;
    if (_stream_cd > 0) return;
    _stream_cd = 0.5f;
    _thin_out();
    _bring_along();
    if (_gc_cd > 0) return;
    _gc_cd = 2;
    _gc();
}

// Whoever is far behind, or long dead, and unseen turns up where the player will be next.
void Population::_bring_along() {
    if (!game.world || !game.player) return;
    const Camera* const camera = Camera::current();
    const Vec3 player = game.player_world_pos();
    const Car* const car = game.player->car.get();
    const Vec3 moving = car ? car->velocity : game.player->velocity;
    const float pace = length(level(moving));
    const Vec3 ahead = pace > 2 || !camera ? unit(level(moving)) : unit(level(-camera->world_place().basis.z));
    const presence::Stroll stroll{player, ahead, pace, car ? nullptr : presence::pavement_of(*game.world, player)};
    const std::vector<Ped*> crowd = _crowd();
    if (const int missing = presence::budget() - int(crowd.size()); missing > 0) {
        _defer_ped_slots = presence::openings(*game.world, stroll, camera, game.peds, std::min(NEW_AT_A_TIME, missing));
        return;
    }
    std::vector<std::pair<float, Ped*>> left;
    for (Ped* ped : crowd) {
        const float far = length(ped->position - player);
        const bool gone = far >= LEFT_BEHIND || (ped->dead && ped->dead_t > 25 && far > 40);
        const bool minds_him = ped->flee > 0 || ped->aggro_t > 0 || game.nav_los(xz(player), xz(ped->position));
        if (!gone && (ped->dead || far < (minds_him ? AROUND_HIM : ROUND_THE_CORNER))) continue;
        if (!presence::unseen(*game.world, camera, ped->position)) continue;
        const int crowded = std::max(presence::too_many(game.peds, ped->position), 0);
        left.push_back({presence::missed(*game.world, stroll, ped->position) + 8.0f * float(crowded) + (gone ? 1000 : 0), ped});
    }
    if (left.empty()) return;
    std::sort(left.rbegin(), left.rend());       // first who is of least use where he is
    const auto places = presence::openings(*game.world, stroll, camera, game.peds, std::min(AT_A_TIME, int(left.size())));
    for (const presence::Slot& place : places) {
        const float least = presence::missed(*game.world, stroll, place.pos) + WORTH_IT;
        const auto who = std::find_if(left.begin(), left.end(), [&](const auto& one) { return one.first > least && !one.second->meets_double(place.pos); });
        if (who == left.end()) continue;
        presence::recycle(*who->second, place, *game.world, camera, stroll);
        left.erase(who);
    }
}

// At the hospital, after a cut of the film: the street there is full at once.
void Population::_bring_all(Vec3 player) {
    if (!game.world) return;
    std::vector<Ped*> far;
    for (Ped* ped : _crowd())
        if (length(ped->position - player) > presence::cfg().spawn_radius) far.push_back(ped);
    const auto places = presence::plan(*game.world, player, int(far.size()), game.peds);
    for (const presence::Slot& place : places) {
        const auto other = std::find_if(far.begin(), far.end(), [&](const Ped* one) { return !one->meets_double(place.pos); });
        const auto who = other == far.end() ? far.begin() : other;
        presence::recycle(**who, place, *game.world, nullptr, {player, C::fwd(game.player->heading)});
        far.erase(who);
    }
}

// People who were made for a moment, as passengers are: gone once they are far, or too many lie around.
void Population::_gc() {
    constexpr float GONE = 130;                  // m
    constexpr int KEPT = 25;
    std::erase_if(game.peds, [](const Handle<Ped>& one) { return !one; });
    const Vec3 player = game.player_world_pos();
    int count = 0;
    const std::vector<Handle<Ped>> people = game.peds;
    for (Ped* ped : alive(people)) {
        if (ped->sort == Ped::COP || ped->sort == Ped::FIGHTER || !ped->marked(marks::DYN)) continue;
        ++count;
        if (length(ped->position - player) <= GONE && !(ped->dead && count > KEPT)) continue;
        std::erase_if(game.peds, [&](const Handle<Ped>& one) { return one.get() == ped; });
        ped->retire();
    }
}

// Points of walks that something stands on move aside.
void Population::_unstick_ped_paths() {
    const Solid narrow = Solid::capsule(0.35f, 1.8f), wide = Solid::capsule(0.6f, 1.8f);
    const World& world = *game.world;
    const auto stuck = [&](const Solid& body, Vec2 v) { return blocked(body, {{}, {v.x, world.ground_base(v.x, v.y) + 0.97f, v.y}}); };
    const auto turn = [](Vec2 v, float by) { return Vec2{v.x * std::cos(by) - v.y * std::sin(by), v.x * std::sin(by) + v.y * std::cos(by)}; };
    const int64_t began = scene::clock_us();
    int moved = 0, stay = 0, queries = 0;
    for (std::vector<Vec2>& path : game.world->ped_paths) {
        const size_t count = path.size();
        for (size_t k = 0; k < count; ++k) {
            ++queries;
            Vec2& v = path[k];
            if (!stuck(narrow, v)) continue;
            const Vec2 t = path[(k + 1) % count] - path[(k + count - 1) % count], nr = length(t) > 0.01f ? unit(right_of(t)) : Vec2{1, 0};
            const auto free = [&]() -> std::optional<Vec2> {
                for (const Solid* body : {&wide, &narrow})
                    for (const float far : {0.5f, 0.9f, 1.3f, 1.7f, 2.2f, 2.8f})
                        for (const float by : {0.0f, 0.8f, -0.8f})
                            for (const float side : {1.0f, -1.0f}) {
                                const Vec2 c = v + turn(nr, by) * (side * far);
                                if (world.is_walkable(c.x, c.y) && !world.is_road(c.x, c.y) && !stuck(*body, c)) return c;
                            }
                return std::nullopt;
            }();
            if (free) v = *free, ++moved;
            else ++stay;
        }
    }
    for (Ped* ped : alive(game.peds))
        if (ped->sort == Ped::PLAIN) ped->prepare_path_spawn();
    say("PEDPATHS unstuck %d points (%d left), %d queries, %d ms", moved, stay, queries, int((scene::clock_us() - began) / 1000));
}

// Things to take and parked cars that stand in a wall.
void Population::_unstick_spawns() {
    const Solid body = Solid::capsule(0.35f, 1.8f), car = Solid::box({1.95f, 0.95f, 4.5f});
    World& world = *game.world;
    const auto stands = [&](float x, float z) { return world.is_walkable(x, z) && !blocked(body, {{}, {x, world.ground_base(x, z) + 0.97f, z}}); };
    int moved = 0, dropped = 0;
    for (Layout::Place& item : world.items) {
        const float ground = world.ground_base(item.pos.x, item.pos.z);
        if (item.pos.y > ground + 1 || stands(item.pos.x, item.pos.z)) continue;
        const auto free = [&]() -> std::optional<Vec2> {
            for (const float far : {0.6f, 1.0f, 1.5f, 2.0f, 2.6f, 3.3f, 4.0f, 5.0f})
                for (int k = 0; k < 12; ++k) {
                    const Vec2 c{item.pos.x + far * std::cos(float(k) * PI / 6), item.pos.z + far * std::sin(float(k) * PI / 6)};
                    if (!world.is_road(c.x, c.y) && stands(c.x, c.y)) return c;
                }
            return std::nullopt;
        }();
        if (!free) continue;
        const Vec3 was = item.pos;
        item.pos = {free->x, world.ground_base(free->x, free->y), free->y};
        for (Pickups::Item& lies : game.pickups.items) {
            if (length(level(lies.pos - was)) >= 0.05f) continue;
            lies.pos = item.pos + UP * 0.75f;
            if (Node* const node = lies.node.get()) node->position = lies.pos;
        }
        ++moved;
    }
    const auto in_wall = [&](float x, float z, float h) {
        if (!blocked(car, {basis(Vec3{0, h, 0}), {x, world.ground_base(x, z) + 0.95f, z}})) return false;
        ++dropped;
        std::erase_if(game.traffic._defer_park, [&](Vec3 spot) { return spot.x == x && spot.z == z; });
        for (Car* parked : alive(std::vector(game.cars)))
            if (parked->mode == "parked" && length(level(parked->position - Vec3{x, 0, z})) < 1.5f) game.traffic._remove_car(parked);
        return true;
    };
    std::erase_if(world.park_spots, [&](const Layout::Parking& spot) { return in_wall(spot.x, spot.z, spot.h); });
    for (SpecialPlace& special : world.specials) std::erase_if(special.cars, [&](Vec3 spot) { return in_wall(spot.x, spot.y, spot.z); });
    say("SPAWNFIX items moved %d, parking spots in geometry dropped %d", moved, dropped);
}

// Pushed by a car, or by others, somebody may end up inside something. Every sixth frame he is let out.
void Population::_clip_fix() {
    constexpr float LOOKS = 160;                 // m
    if (++_clip_k % 6 || !game.player) return;
    static const Solid against_cars = Solid::capsule(0.26f, 0.92f), against_walls = Solid::sphere(0.22f);
    constexpr float CHEST = 1.15f;               // m: from the hips to the head, as a helicopter's tail passes over low things
    for (Ped* ped : alive(game.peds)) {
        if (ped->dead || !ped->hum || !ped->hum->pose || ped->hum->pose->sitting || ped->hum->ragdoll ||
            length(ped->position - game.player->position) > LOOKS)
            continue;
        const Vec3 from = ped->position;
        const auto met = [&](const Solid& ball, uint32_t mask, float high = 0.95f) {
            const std::vector<Hit> hits = physics::overlaps(ball, {{}, ped->position + UP * high}, mask, 1);
            return hits.empty() ? Hit{} : hits.front();
        };
        for (int i = 0; i < 8; ++i) {
            const Hit hit = met(against_cars, C::L_CAR, CHEST);
            if (!hit) break;
            const Vec3 aside = unit(level(hit.body->world_place().basis.x));
            ped->position += aside * (dot(ped->position - hit.body->world_place().origin, aside) < 0 ? -0.3f : 0.3f);
            if (!ped->street_role.empty() && ped->spd == 0) ped->_leave_role();          // a wreck stands at his post
        }
        if (!ped->street_role.empty()) continue;             // some lean on things
        constexpr uint32_t WALLS = C::L_WORLD | C::L_PANE | C::L_PROP;
        for (int i = 0; i < 6; ++i) {
            Hit hit = met(against_walls, WALLS);
            if (hit && length(level(hit.normal)) < 0.1f) hit = met(against_walls, WALLS, 0.5f);          // out of a low thing aside, not up
            if (!hit || World::is_terrain(hit) || length(level(hit.normal)) < 0.1f) break;
            ped->position += level(hit.normal) * 0.15f;
        }
        // A car stands and holds him against the wall: he gets out at its nearer end.
        const Hit car = met(against_cars, C::L_CAR, CHEST);
        if (const Car* const holds = dynamic_cast<Car*>(car.body); holds && std::abs(holds->spd) < 1) {
            const Vec3 held = ped->position, along = unit(level(car.body->world_place().basis.z));
            const float way = dot(held - car.body->world_place().origin, along) < 0 ? -1 : 1;
            const auto free = [&] { return game.world->is_walkable(ped->position.x, ped->position.z) && !met(against_cars, C::L_CAR, CHEST) && !met(against_walls, WALLS); };
            for (int i = 2; i < 36 && !free(); ++i) ped->position = held + along * (way * (i % 2 ? -0.3f : 0.3f) * float(i / 2));
            if (!free()) ped->position = held;
        }
        _clip_fixed += ped->position != from;
    }
}
