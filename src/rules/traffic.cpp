#include "rules/traffic.h"

#include "activities/side_content.h"
#include "city/world.h"
#include "core/game.h"
#include "core/marks.h"
#include "core/settings.h"
#include "pedestrians/cop.h"
#include "player/player.h"
#include "rules/police.h"
#include "vehicles/car.h"

#include "platform/camera.h"
#include "platform/random.h"
#include "platform/scene.h"

#include <algorithm>

// The cars around the player: who is in whose way, who is brought along, who is left behind.

namespace {

constexpr float CELL = 24;                       // m
constexpr int TRAFFIC = 26;                      // cars that follow lanes
constexpr float ROOM = 11;                       // m between a car that turns up and the next one
constexpr int WRECKS = 16;                       // more than these: those out of sight are towed away
constexpr float WRECK_STAYS = 40;                // m
constexpr int LEFT = 12, DENTED = 16;            // more cars than these that their drivers have left, or that stand there with dents:
                                                 // far from the player and out of sight one is taken away, or mended
constexpr float COMES = 50, STAYS = 150;         // m from the player: where cars turn up, and how far they may fall behind
constexpr float LET_GO = 140, WRECK_GOES = 180;  // m from the player: who was made for a chase or a job is gone from there on; and any wreck
constexpr float SEEN_AT_START = 110;             // m
constexpr int AT_START = 12;                     // cars already on the road
constexpr float AHEAD = 45;                      // m before his eyes lies the middle of it all
constexpr float NEXT_TO_HIM = 22, AROUND = 130;  // m: where cars are when he wakes up elsewhere
constexpr float TOO_FAR = 300;                   // m: nobody sees a car there
constexpr float GLANCE = 0.42f;                  // cosine: a little more than a picture shows
constexpr float HALF_CAR = 3;                    // m
constexpr float OVER_ROOFS = 14;                 // m above the ground: from there houses hide nothing

std::pair<int, int> cell(Vec3 p) { return {int(std::floor(p.x / CELL)), int(std::floor(p.z / CELL))}; }
size_t slot(std::pair<int, int> cell) { return size_t((cell.first & 15) * 16 + (cell.second & 15)); }       // cells that share one lie far apart

// Where the player looks, so that it is the streets before him that are busy.
Vec3 before_his_eyes(const Game& game) {
    const Camera* const eye = Camera::current();
    const Vec3 way = eye ? level(-eye->world_place().basis.z) : Vec3{};
    return game.player_world_pos() + (length(way) > 0.1f ? unit(way) * AHEAD : Vec3{});
}

// A free place on the road that nobody sees: the best of some, near and on the way to him. None found: an empty lane.
// After a cut of the film any place may be one.
World::Lane empty_lane(const Game& game, bool cut = false) {
    constexpr int TRIES = 60;                    // in a full town most places are taken or in sight
    const int enough = cut ? 2 : 6;
    const Vec3 he = game.player_world_pos(), middle = cut ? he + C::fwd(game.player->heading) * AHEAD : before_his_eyes(game);
    World::Lane best;
    float least = 1e9f;
    for (int tried = 0, found = 0; tried < TRIES && found < enough; ++tried) {
        World::Lane lane = game.world->random_lane(xz(he), cut ? NEXT_TO_HIM : COMES, cut ? AROUND : STAYS, 10);
        if (!lane) continue;
        const std::vector<Vec2>& way = game.world->lane(lane.edge, lane.dir);
        lane.at = std::max(std::min(lane.at, int(way.size()) - 8), 0);     // with time to stop before the junction
        const Vec2 at = way[size_t(lane.at)], leads = way.back() - at, to = xz(middle) - at;
        bool taken = false;
        for (const Car* car : alive(game.cars)) taken |= length(xz(car->position) - at) < ROOM;
        if (taken || (game.started && !cut && game.traffic.in_sight({at.x, game.world->ground_base(at.x, at.y), at.y}))) continue;
        ++found;
        const float worth = length(to) + (dot(leads, to) > 0 ? 0 : 60.0f);
        if (worth < least) least = worth, best = lane;
    }
    return best;
}

Color next_paint(const Game& game) { return Traffic::CAR_COLS[game.cars.size() % std::size(Traffic::CAR_COLS)]; }

}  // namespace

constexpr Color hex(uint32_t rgb) { return {float(rgb >> 16) / 255, float(rgb >> 8 & 255) / 255, float(rgb & 255) / 255}; }
const Color Traffic::CAR_COLS[10] = {hex(0xe8434f), hex(0x2fb5c9), hex(0xf2c14e), hex(0xf7f4ea), hex(0xff7eb6),
                                     hex(0x5b8def), hex(0x1d1f24), hex(0x9be564), hex(0xff9f45), hex(0xb0b5bd)};

bool Traffic::in_sight(Vec3 at) const {
    const Camera* const eye = Camera::current();
    if (!eye || !game.world) return false;
    const Vec3 from = eye->world_place().origin, way = at + UP - from;
    if (length(way) > TOO_FAR || (length(way) > 6 && dot(unit(way), -eye->world_place().basis.z) < GLANCE)) return false;
    if (from.y - game.world->ground_base(from.x, from.z) > OVER_ROOFS || game.world->in_block(from.x, from.z)) return true;
    const Vec3 aside = unit(cross(way, UP)) * HALF_CAR;        // a nose behind the corner is seen, too, and a door through a narrow gap
    for (const float part : {0.0f, 1.0f, -1.0f, 0.5f, -0.5f})
        if (!game.world->hides(from, at + aside * part + UP)) return true;
    return false;
}

void Traffic::_ob_build() {
    if (_ob_frame == scene::ticks()) return;
    _ob_frame = scene::ticks();
    for (auto& here : _ob_cars) here.clear();
    for (auto& here : _ob_peds) here.clear();
    for (Car* car : alive(game.cars)) _ob_cars[slot(cell(car->position))].push_back(car);
    for (Ped* ped : alive(game.peds))
        if (!ped->dead) _ob_peds[slot(cell(ped->position))].push_back(ped);
}

bool Traffic::obstacle_ahead(Car* asking, Vec3 from, Vec3 dir, float reach) {
    const bool traffic = asking->mode == "ai";
    if (traffic) asking->ai.blk = {};
    const Vec3 across = left_of(dir);
    const auto in_way = [&](Vec3 at, Vec3 eye, Vec3 ahead, float far, float half) {
        const Vec3 way = at - eye, side = left_of(ahead);
        return dot(way, ahead) > 0 && dot(way, ahead) < far && std::abs(dot(way, side)) < half;
    };
    const auto blocks = [&](Car* other) {
        if (other == asking || (traffic && (other == asking->ai.pass_car.get() || (asking->ai.ghost > 0 && other->mode == "ai")))) return false;
        if (!in_way(other->position, from, dir, reach, 2)) return false;
        // Of two that block each other the one that was made later drives on.
        return !(traffic && other->mode == "ai" && in_way(from, other->position, other->fwd(), reach + 4, 2) && asking->id > other->id);
    };
    const auto found = [&](Car* other) {
        if (traffic) asking->ai.blk = other;
        return true;
    };
    const auto somebody = [&](const Ped* ped) {
        const Vec3 way = ped->position - from;
        return !ped->dead && dot(way, dir) > 0.5f && dot(way, dir) < std::min(reach, 9.0f) && std::abs(dot(way, across)) < 1.4f;
    };
    bool person = false;
    if (reach <= 44) {
        _ob_build();
        const auto [x, z] = cell(from + dir * (reach / 2));
        for (int dx = -1; dx <= 1; ++dx)
            for (int dz = -1; dz <= 1; ++dz) {
                const size_t here = slot({x + dx, z + dz});
                for (Car* other : _ob_cars[here])
                    if (blocks(other)) return found(other);
                person |= std::any_of(_ob_peds[here].begin(), _ob_peds[here].end(), somebody);
            }
    } else {
        for (Car* other : alive(game.cars))
            if (blocks(other)) return found(other);
        for (const Ped* ped : alive(game.peds)) person |= somebody(ped);
    }
    if (person || !game.player_on_foot()) return person;
    const Vec3 way = game.player->position - from;
    return dot(way, dir) > 0.5f && dot(way, dir) < reach && std::abs(dot(way, across)) < 1.6f;
}

Car* Traffic::at_bumper(const Car& asking, float ahead) {
    _ob_build();
    const Vec3 f = asking.fwd(), r = asking.right(), middle = asking.position + f * (ahead / 2);
    const float length_ = asking.hull.y + ahead / 2;
    const auto touches = [&](const Car& other) {
        const Vec3 way = level(other.position - middle), of = other.fwd(), side = other.right();
        for (const Vec3 axis : {f, r, of, side}) {
            const float mine = std::abs(dot(axis, f)) * length_ + std::abs(dot(axis, r)) * asking.hull.x;
            const float its = std::abs(dot(axis, of)) * other.hull.y + std::abs(dot(axis, side)) * other.hull.x;
            if (std::abs(dot(way, axis)) > mine + its) return false;
        }
        return dot(other.position - asking.position, f) > 0;
    };
    const auto [x, z] = cell(asking.position);
    for (int dx = -1; dx <= 1; ++dx)
        for (int dz = -1; dz <= 1; ++dz)
            for (Car* other : _ob_cars[slot({x + dx, z + dz})])
                if (other != &asking && other != asking.ai.pass_car.get() && !(asking.ai.ghost > 0 && other->mode == "ai") && touches(*other)) return other;
    return nullptr;
}

Car* Traffic::_add_car(Vec3 at, float heading, Color paint, const std::string& how, const std::string& kind) {
    Car* const car = game.add<Car>("Car");
    car->setup(game.world, &game, at, heading, paint, how, kind);
    game.cars.push_back(car);
    return car;
}

// Whoever could be seen from the start is there when the picture appears; the others come one a frame while the game runs.
void Traffic::_spawn_cars() {
    std::vector<const Layout::Parking*> spots;
    const size_t every = Settings::web() ? 2 : 1;            // a page carries half as many
    for (size_t i = 0; i < game.world->park_spots.size(); i += every) spots.push_back(&game.world->park_spots[i]);
    const Vec3 start = game.world->start_pos;
    const auto far = [&](const Layout::Parking* s) { return length(Vec2{s->x - start.x, s->z - start.z}); };
    std::stable_sort(spots.begin(), spots.end(), [&](const auto* a, const auto* b) { return far(a) < far(b); });
    for (const Layout::Parking* spot : spots) _defer_park.push_back({spot->x, spot->h, spot->z});
    std::reverse(_defer_park.begin(), _defer_park.end());      // taken from the end: the nearest first
    while (!_defer_park.empty() && length(Vec2{_defer_park.back().x - start.x, _defer_park.back().z - start.z}) < SEEN_AT_START) _pump_deferred_spawns();
    _apply_density();
    for (int i = 0; i < AT_START && _defer_ai > 0; ++i) _add_traffic();
}

// As many cars as the player wants on the road: those too many go, the farthest first, and those that lack are still to come.
void Traffic::_apply_density() {
    if (game.mode != "free" || !game.player) return;
    std::vector<Car*> driving;
    for (Car* car : alive(game.cars))
        if (car->mode == "ai" && car != game.player->car.get() && !car->driver && !car->has_mark(marks::KEEP_CREW)) driving.push_back(car);
    const long wanted = std::lround(TRAFFIC * Settings::get_v("traffic") / 100);
    _defer_ai = std::max(wanted - long(driving.size()), 0L);
    if (long(driving.size()) <= wanted) return;
    const Vec3 p = game.player_world_pos();
    std::sort(driving.begin(), driving.end(), [&](const Car* a, const Car* b) { return length(a->position - p) < length(b->position - p); });
    for (size_t k = size_t(wanted); k < driving.size(); ++k) _remove_car(driving[k]);
}

void Traffic::_bring_all() {
    while (!_defer_park.empty() || _defer_ai > 0) _pump_deferred_spawns();
}

bool Traffic::_pump_deferred_spawns() {
    if (!_defer_park.empty()) {
        const Vec3 spot = _defer_park.back();
        _defer_park.pop_back();
        _add_car({spot.x, 0, spot.z}, spot.y, next_paint(game), "parked", "");
        return _defer_park.empty();
    }
    const long lacked = _defer_ai;
    if (lacked > 0) _add_traffic();
    return _defer_ai <= 0 || _defer_ai == lacked;            // who finds no room now takes no time either
}

// One more on a lane, or none while he sees every street.
void Traffic::_add_traffic() {
    const World::Lane lane = empty_lane(game);
    if (!lane) return;
    --_defer_ai;
    const Vec2 at = game.world->lane(lane.edge, lane.dir)[size_t(lane.at)];
    Car* const car = _add_car({at.x, 0, at.y}, 0, next_paint(game), "ai", "");
    if (car->model) car->ai_respawn_lane(lane.edge, lane.dir, lane.at);
}

// Traffic that has fallen behind turns up again around the next corner, the farthest first.
void Traffic::_stream(float dt) {
    _stream_cd -= dt;
    if (_stream_cd > 0) return;
    _stream_cd = SideContent::I && SideContent::I->busy() ? 2 : 0.5f;        // or he who races through town would drive all of it before him
    std::erase_if(game.cars, [](const Handle<Car>& car) { return !car; });
    struct Farthest { Car* car = nullptr; float away; int all = 0; };
    Farthest behind{.away = STAYS}, wreck{.away = WRECK_STAYS}, left{.away = STAYS}, dented{.away = STAYS};
    const Vec3 middle = before_his_eyes(game), he = game.player_world_pos();
    std::vector<Car*> gone;
    for (Car* car : alive(game.cars)) {
        const auto look = [&](Farthest& at) {
            const float away = length(car->position - middle);
            ++at.all;
            if (away > at.away && !in_sight(car->position)) at.away = away, at.car = car;
        };
        _replace(*car);
        const bool burnt_out = car->mode == "wreck", his = game.player && game.player->car.get() == car;
        if ((burnt_out || car->marked(marks::DYN)) && car->mode != "police" && !his && length(car->position - he) > (burnt_out ? WRECK_GOES : LET_GO) && !in_sight(car->position)) {
            gone.push_back(car);
            continue;
        }
        if (burnt_out) look(wreck);
        const bool knocked = car->mode == "parked" && car->has_mark("drives") && !car->driver;              // and can't get back onto its lane
        if ((car->mode == "ai" || knocked) && !car->has_mark(marks::RACE_RIVAL) && !car->has_mark(marks::KEEP_CREW)) look(behind);
        if (car->mode != "parked" || car->driver) continue;
        if (car->has_mark("left")) look(left);
        else if (car->damaged()) look(dented);
    }
    for (Car* car : gone) _remove_car(car);
    if (behind.car) bring_near(*behind.car);
    if (wreck.car && wreck.all > WRECKS) _remove_car(wreck.car);
    if (left.car && left.all > LEFT) _remove_car(left.car);
    if (dented.car && dented.all > DENTED) dented.car->mend();
}

// Stolen, burnt out or without its driver: another one takes its place on the road.
void Traffic::_replace(Car& car) {
    if (car.mode == "ai" && !car.has_mark(marks::RACE_RIVAL)) return car.mark("drives");
    if (!car.has_mark("drives") || car.has_mark(marks::KNOCKED)) return;
    car.unmark("drives");
    car.mark("left");
    ++_defer_ai;
}

bool Traffic::bring_near(Car& car, bool cut) {
    const World::Lane lane = empty_lane(game, cut);
    if (lane) car.clear_occ(), car.mend(), car.ai_respawn_lane(lane.edge, lane.dir, lane.at);
    return bool(lane);
}

void Traffic::follow_cut() {
    const Vec3 he = game.player_world_pos();
    for (Car* car : alive(game.cars))
        if (car->mode == "ai" && !car->driver && !car->has_mark(marks::RACE_RIVAL) && !car->has_mark(marks::KEEP_CREW) && length(car->position - he) > AROUND) bring_near(*car, true);
}

void Traffic::_remove_car(Car* car) {
    std::erase_if(game.cars, [&](const Handle<Car>& c) { return c.get() == car; });
    std::erase_if(game.police.units, [&](const Handle<Car>& c) { return c.get() == car; });
    for (Cop* officer : alive(std::vector(car->chase.cops))) game.police.forget(*officer);
    car->retire();
}
