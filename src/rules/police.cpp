// Who comes for the player, and who gives him up.
#include "rules/police.h"

#include "city/world.h"
#include "core/game.h"
#include "core/marks.h"
#include "pedestrians/city_presence.h"
#include "pedestrians/cop.h"
#include "player/player.h"
#include "rules/crime.h"
#include "rules/death.h"
#include "rules/mission_route.h"
#include "rules/traffic.h"
#include "vehicles/car.h"

#include "platform/camera.h"
#include "platform/random.h"

#include <algorithm>

namespace {

// What each wanted level brings.
struct Response { int units; float pause; int at_once; float swat; };            // cars; s between two; cars; share of SWAT vans
constexpr Response RESPONSE[] = {
    {0, 0,    0, 0},
    {1, 5,    1, 0},
    {3, 3.6f, 1, 0},
    {5, 2.6f, 1, 0.5f},
    {7, 1.8f, 2, 0.7f},
    {9, 1.3f, 2, 0.7f},
};
constexpr int BLOCKS_FROM = 3, HEAVY_FROM = 4, ARMY_FROM = 5;                    // stars
constexpr float NEAR = 45;                       // m within which the heat doesn't cool
constexpr float COMES_FROM = 90, COMES_TO = 175; // m
constexpr float ROOM = 4.8f;                     // m from the middle of other cars, where it comes from
constexpr float LOST = 280, TOO_MANY = 120, GOES_HOME = 70;                      // m
constexpr float LIGHTS_HIM_UP = 120, OUT_OF_SIGHT = 900;     // m: a helicopter's beam is missed by who doesn't look up; it is a speck there
constexpr float PATIENCE = 10;                   // s without getting nearer
constexpr float GETS_OUT = 24;                   // m from him
constexpr float RACES = 8, FORESEES = 9;         // m/s; s of his way that they think ahead
constexpr float FALLS_BEHIND = 1.5f;             // s without getting nearer
constexpr int CHOICE = 14;                       // places to come from
constexpr float STORM = 12;                      // s that he is slow before an officer leaves his cover and comes to his door
constexpr Color WHITE{0.95f, 0.95f, 0.96f}, BLACK{0.05f, 0.055f, 0.07f};

// How soon a unit from there is on the way before him, or how late it is behind him; s.
float meets_in(const World& world, const World::Lane& from, const std::vector<MissionRoute::Crossing>& way, float his_speed) {
    constexpr float SETS_OUT = 1.5f, DRIVES = 20;            // s, m/s
    const Layout::Edge& street = world.edges[size_t(from.edge)];
    const float gone = street.len * float(from.at) / float(world.lane(from.edge, from.dir).size()), to_a = from.dir == 0 ? gone : street.len - gone;
    float soonest = 1e9f;
    for (const MissionRoute::Crossing& crossing : way) {
        const std::vector<float>& far = world.graph_dist(crossing.node);
        const float he = crossing.far / his_speed, it = SETS_OUT + std::min(to_a + far[size_t(street.a)], street.len - to_a + far[size_t(street.b)]) / DRIVES;
        soonest = std::min(soonest, he + 3 * std::max(it - he, 0.0f));
    }
    return soonest;
}

}  // namespace

bool Police::_unseen(Vec3 at) const { return game.shot_mode || !game.traffic.in_sight(at); }

float Police::_player_speed() const {
    const Car* const car = game.player ? game.player->car.get() : nullptr;
    return car ? std::abs(car->spd) : 0;
}

void Police::_police_update(float dt) {
    if (!game.player || !game.world) return;
    std::erase_if(units, [](const Handle<Car>& unit) { return !unit || unit.get()->mode != "police"; });
    const Vec3 at = game.player_world_pos();
    bool near = false;
    for (const Car* unit : alive(units)) near |= length(unit->position - at) < NEAR;
    game.crime.cool(dt, near);
    _alone_t = near ? 0 : _alone_t + dt;

    _slow_t = game.crime.wanted > 0 && _player_speed() * 3.6f < 30 ? _slow_t + dt : 0;
    _reinforce(dt);
    _spike_tick(dt);
    _police_heli_tick(dt);
    for (size_t i = units.size(); i-- > 0;)
        if (Car* const unit = i < units.size() ? units[i].get() : nullptr) _look_after(*unit, dt);
    _clear_the_given_up(dt);
    _send_to_his_door(dt);
    _arrest(dt);
}

void Police::_reinforce(float dt) {
    for (float* left : {&police_cd, &army_cd, &_rb_cd, &_heli_cd, &_spike_cd}) *left = std::max(*left - dt, 0.0f);
    const int wanted = game.crime.wanted;
    const Response& response = RESPONSE[wanted];
    bool tank = false;
    for (const Car* unit : alive(units)) tank |= unit->kind == "tank";
    if (wanted >= ARMY_FROM && army_cd <= 0 && !tank) {
        army_cd = 25;
        _spawn_army_tank();
    }
    if (int(units.size()) < response.units && police_cd <= 0) {
        police_cd = response.pause;
        for (int more = 0; more < response.at_once && int(units.size()) < response.units; ++more) _spawn_police();
    }
    if (wanted >= BLOCKS_FROM && _rb_cd <= 0 && _player_speed() > 12 && _spawn_roadblock()) _rb_cd = 22;
    if (wanted >= HEAVY_FROM && _heli_cd <= 0 && _ensure_police_heli()) _heli_cd = 40;
    if (wanted >= HEAVY_FROM && _spike_cd <= 0 && _player_speed() > 16 && _spawn_spike_strip()) _spike_cd = 28;
}

Car* Police::_call_up(Vec3 at, float heading, Color paint, const char* kind) {
    Car* const car = game.traffic._add_car({at.x, game.world->ground_base(at.x, at.z), at.z}, heading, paint, "parked", kind);
    car->mark(marks::DYN);
    units.push_back(car);
    return car;
}

Car* Police::spawn_police_at(Vec3 at, float heading) {
    Car* const car = _call_up(at, heading, WHITE, "police");
    car->make_police();
    return car;
}

// Who comes from behind never gets to see a fast car. So after each new star somebody is always on the way to where he will
// be, until one of them has met him.
bool Police::_cuts_him_off() const {
    bool comes = false;
    for (const Car* unit : alive(units)) comes |= unit->kind != "heli" && unit->chase.np < FALLS_BEHIND;
    return !comes && _alone_t >= game.crime.lvl_t && _player_speed() > RACES;
}

Vec3 Police::_comes_from() {
    const Vec3 player = game.player_world_pos();
    const float speed = _player_speed();
    std::vector<MissionRoute::Crossing> way;
    if (_cuts_him_off()) way = MissionRoute::straight_on(*game.world, xz(player), xz(game.player->car.get()->fwd()), FORESEES * speed);
    Vec3 best = NOWHERE;
    float soonest = 1e9f;
    for (int tries = 0, found = 0; tries < 80 && found < (way.empty() ? 1 : CHOICE); ++tries) {
        const World::Lane lane = game.world->random_lane(xz(player), game.shot_mode ? 60 : COMES_FROM, COMES_TO);
        if (!lane) continue;
        const Vec2 at = game.world->lane(lane.edge, lane.dir)[size_t(lane.at)];
        const auto stands_there = [&](const Handle<Car>& car) { return car && length(xz(car.get()->position) - at) < ROOM; };
        if (std::any_of(game.cars.begin(), game.cars.end(), stands_there) || !_unseen({at.x, player.y, at.y})) continue;
        ++found;
        if (const float in = meets_in(*game.world, lane, way, speed); in < soonest || !somewhere(best)) soonest = in, best = {at.x, 0, at.y};
    }
    return best;
}

bool Police::_spawn_police() {
    const Vec3 player = game.player_world_pos(), at = _comes_from();
    if (!somewhere(at)) return false;
    const MissionRoute::Line way = MissionRoute::build(*game.world, xz(at), xz(player));
    const Vec2 to = way.size() > 2 ? way[2] - way[1] : Vec2{player.x - at.x, player.z - at.z};           // way[1]: the middle of the street
    const float heading = heading_of(to);
    if (luck.uniform() >= RESPONSE[game.crime.wanted].swat) return spawn_police_at(at, heading);
    _call_up(at, heading, BLACK, "van")->make_swat();
    return true;
}

bool Police::hunts(const Car& unit) const {
    return game.crime.wanted > 0 && std::none_of(_given_up.begin(), _given_up.end(), [&](const Handle<Car>& one) { return one.get() == &unit; });
}

bool Police::at_bay() const { return game.player_on_foot() || _slow_t > 0; }
bool Police::_storm_his_car() const { return !game.player_on_foot() && _slow_t > STORM; }

// One unit on the hunt: does it get on, should its crew get out, does anybody still want it?
void Police::_look_after(Car& unit, float dt) {
    const int wanted = game.crime.wanted, most = RESPONSE[wanted].units + 1;
    Car::Chase& chase = unit.chase;
    const float far = length(unit.position - game.player_world_pos());
    if ((wanted == 0 && far > GOES_HOME) || far > LOST || (int(units.size()) > most && far > TOO_MANY)) return _give_up(unit);
    if (far < chase.best - 3) chase.best = far, chase.np = 0;
    else if (far > 20) chase.np += dt;
    if (chase.np > PATIENCE) return _give_up(unit);

    if (chase.out_n > 0) _call_back(unit, far, dt);
    else if (wanted >= 1 && far < GETS_OUT && std::abs(unit.spd) < 2.5f && game.death.wasted_t <= 0 && chase.crew > 0 && at_bay()) _deploy_cops(unit);
}

// It hunts no longer, but dissolves before nobody's eyes.
void Police::_give_up(Car& unit) {
    std::erase_if(units, [&](const Handle<Car>& one) { return one.get() == &unit; });
    if (&unit == _pheli.get()) _pheli = {};
    _given_up.push_back(&unit);
}

void Police::_clear_the_given_up(float dt) {
    for (size_t i = _given_up.size(); i-- > 0;) {
        Car* const car = _given_up[i].get();
        if (car && car->chase.out_n > 0) _call_back(*car, LOST, dt);
        if (car && car->mode == "police") {      // else somebody has taken it
            const bool flies = car->kind == "heli";          // and is seen from afar
            if (flies) _fly_off(*car, dt);
            const Camera* const eye = Camera::current();
            const float far = eye ? length(car->position - eye->world_place().origin) : OUT_OF_SIGHT;
            bool seen = flies ? far < LIGHTS_HIM_UP || (far < OUT_OF_SIGHT && eye->sees(car->position)) : !_unseen(car->position);
            for (const Cop* officer : alive(car->chase.cops)) seen |= !city_presence_t358::unseen(*game.world, Camera::current(), officer->position);
            if (seen) continue;
            game.traffic._remove_car(car);
        }
        _given_up.erase(_given_up.begin() + std::ptrdiff_t(i));
    }
}

void Police::dismiss() {
    for (Ped* one : alive(std::vector(game.peds)))
        if (Cop* const officer = dynamic_cast<Cop*>(one)) forget(*officer);
    for (Car* unit : alive(std::vector(units))) game.traffic._remove_car(unit);
    for (Car* unit : alive(std::vector(_given_up))) game.traffic._remove_car(unit);
    units.clear(), _given_up.clear();
    _pheli = {};
    busted_t = 0;
}
