/*
 * Runs the side jobs that a player starts and cancels with J in a fitting vehicle. toggle picks
 * the job by the car and calls _next_level, which sets the target, adds time and puts up a fare, a
 * bag or a car; step then runs the clock and calls that job's own method, which waits for him to
 * do his part, pays, and calls _next_level again. The jobs share target, t_left and _stage, so
 * just one runs at a time. Each way out leads through _end, which clears job and lets go of
 * whatever the level put up.
 */
#include "activities/side_jobs.h"

#include "activities/bag.h"
#include "activities/missions.h"
#include "activities/passenger.h"
#include "activities/progress.h"
#include "city/world.h"
#include "core/game.h"
#include "core/light_column.h"
#include "core/marks.h"
#include "core/sfx.h"
#include "effects/fx.h"
#include "frontend/hud.h"
#include "player/player.h"
#include "rules/traffic.h"
#include "vehicles/car.h"

#include "platform/input.h"
#include "platform/json.h"
#include "platform/print.h"
#include "platform/random.h"

#include <algorithm>
#include <cassert>

SideJobs* SideJobs::I = nullptr;

namespace {

// name has to match what job_for returns, as toggle finds the welcome by it.
struct Job { std::string_view name, vehicle, welcome; };
constexpr Job JOBS[] = {
    {"taxi",      "taxi",                   "TAXI DRIVER: pick up fares, drive them fast"},
    {"ambulance", "ambulance",              "PARAMEDIC: bring patients to the hospital alive"},
    {"fire",      "fire truck",             "FIREFIGHTER: put out burning cars (stop next to them, hold FIRE)"},
    {"vigilante", "police car (vigilante)", "VIGILANTE: run the criminals off the road - wreck their car"},
    {"courier",   "van (courier)",          "NEON SLICE COURIER: grab hot bags, hit every drop before they cool"},
};
constexpr float KERB = 14;                       // m: whoever waits at a crossing waits beside it, out of the traffic
constexpr float ROOM = 8;                        // m round a place where one has to stop, in which nobody parks
// For a place 200 m off, up to 1.5 * 200 + 60 = 360 m by street is accepted.
constexpr float DETOUR = 1.5f, BLOCK = 60;       // times as far by street as straight on, and m more: the clock knows only the latter
constexpr Color FARE{1, 0.85f, 0.2f}, PATIENT{1, 0.25f, 0.25f}, HOT{1, 0.55f, 0.1f}, HUNGRY{0.3f, 0.75f, 0.8f};
constexpr std::string_view CROOKS[] = {"sports", "sedan", "van", "convertible"};         // by level

// A full-strength hue from a circle of six units. Each part is at its peak opposite its own offset
// and runs from 0.12 to 0.6: hue 0 gives 0.6, 0.12, 0.12, a red, and hue 2 a green.
Color loud_paint() {
    const float hue = luck.uniform(0, 6);
    const auto part = [&](float from) { return 0.6f * (0.2f + 0.8f * std::clamp(std::abs(std::remainder(hue - from, 6.0f)) - 1, 0.0f, 1.0f)); };
    return {part(3), part(5), part(1)};
}

std::string capitals(std::string text) {
    for (char& letter : text) letter = char(std::toupper(letter));
    return text;
}

}  // namespace

SideJobs* SideJobs::setup(Game* game) {
    I = this;
    _game = game, _world = game->world;
    _best = progress::read().get("jobs", "best", std::map<std::string, int>{});
    _marker = add(light_mark({0.3f, 1, 0.5f, 0.35f}, 2, 3));
    _marker->visible = false;
    return this;
}

void SideJobs::leaving() {
    if (I == this) I = nullptr;
}

// Empty if this car has no job to offer. A van with a service is no courier, and the firetruck's
// service is renamed to fit JOBS. Anything else returned here must be a job that _next_level
// knows, since its last branch takes the rest for vigilante.
std::string SideJobs::job_for(const Car* car) {
    if (!car) return "";
    if (car->kind == "taxi") return "taxi";
    if (car->kind == "police") return "vigilante";
    if (car->kind == "van" && car->service.empty()) return "courier";
    return car->service == "firetruck" ? "fire" : car->service;
}

Car* SideJobs::_own_car() const { return _game->player->car.get(); }

// True means that the key is used up. Repeats are ignored, or holding J would start and cancel
// jobs in turn.
bool SideJobs::hear(const Event& event) {
    if (event.kind != Event::KEY || event.key != Key::J || !event.pressed || event.repeat || !_game->player || !_game->started) return false;
    toggle();
    return true;
}

// Holds near the living crook, and for a while near the place where the last one was stopped, even
// though the next crook is already under way elsewhere.
bool SideJobs::stops_crook() const {
    constexpr float IN_RANGE = 90, BURNS_ON = 15;            // m: a rifle's; s: he may blow up, and whoever burns beside him
    const auto near = [&](Vec3 at) { return length(at - _game->player_world_pos()) < IN_RANGE; };
    return job == "vigilante" && ((_crook && near(_crook.get()->position)) || (_stopped_t < BURNS_ON && near(_stopped_at)));
}

void SideJobs::toggle() {
    if (active()) return _end("Job cancelled");
    Car* const car = _own_car();
    const std::string offered = job_for(car);
    if (offered.empty()) {
        std::string offers;
        for (const Job& one : JOBS) offers += (&one == JOBS ? "Side jobs: " : &one == std::end(JOBS) - 1 ? ", or " : ", ") + std::string(one.vehicle);
        if (_game->hud) _game->hud->note(offers, 3.5f);
        return;
    }
    // _next_level counts up from 0 and adds to the time that is left, so both must be cleared for
    // a new job.
    job = offered, level_ = 0, t_left = 0;
    if (Missions::I) Missions::I->hush();
    if (!car->service.empty()) car->siren_on = true;
    for (const Job& one : JOBS)
        if (one.name == job && _game->hud) _game->hud->note(one.welcome, 4);
    _next_level();
}

// Draws a point in the ring round the player, takes the street node nearest to it, and tries again
// up to 40 times. A node that is fine but for a long way round is remembered and used only if no
// better one turns up; without even that, free ground near the player has to do.
Vec3 SideJobs::_street_point(float least, float most) const {
    const Vec3 player = _game->player->position;
    const std::vector<float>& ways = _world->graph_dist(_world->nearest_node(xz(player)));
    Vec3 behind_a_detour = NOWHERE;
    for (int tries = 0; tries < 40; ++tries) {
        const float turn = luck.uniform(0, 2 * PI), far = luck.uniform(least, most);
        const int node = _world->nearest_node({player.x + std::cos(turn) * far, player.z + std::sin(turn) * far});
        const Vec2 at = _world->nodes[size_t(node)];
        // Cars in traffic don't count, as they move on, and neither does his own.
        const bool taken = std::any_of(_game->cars.begin(), _game->cars.end(), [&](const Handle<Car>& one) {
            return one && one.get()->mode != "ai" && one.get() != _own_car() && length(xz(one.get()->position) - at) < ROOM;
        });
        const float straight = length(at - xz(player));
        // The nearest node can lie well inside the ring, so its own distance is checked: with a
        // least of 100 m, nothing under 60 m is taken.
        if (taken || straight < 0.6f * least || !_world->is_walkable(at.x, at.y)) continue;
        const Vec3 place{at.x, _world->ground_base(at.x, at.y), at.y};
        if (ways[size_t(node)] <= DETOUR * straight + BLOCK) return place;
        behind_a_detour = place;
    }
    return somewhere(behind_a_detour) ? behind_a_detour : _world->free_ground(player + Vec3{60, 0, 60}, 20, true);
}

Vec3 SideJobs::_hospital() const {
    const SpecialPlace* const nearest = _game->_nearest_special("hospital", _game->player->position);
    return nearest ? nearest->door : _world->start_pos;
}

// The figure stands aside, up to KERB away, while target stays on the street; _at measures to the
// target, so he needn't drive up to the figure.
void SideJobs::_wait_there(Vec3 at, Color dress, bool hurt) {
    target = at;
    _waits = _game->add<Passenger>("Passenger")->setup(_game, _world->free_ground(at, KERB), dress, hurt);
}

// Time left over is carried into the new level. At level 1 a taxi gets 44 s and a fare drawn from
// 100 to 290 m away.
void SideJobs::_next_level() {
    const int L = ++level_;
    const float l = float(L);
    _stage = _carried = 0;
    _spray_t = 0;
    if (job == "taxi") {
        _wait_there(_street_point(80 + 20 * l, 260 + 30 * l), FARE, false);
        t_left += 40 + 4 * l;
    } else if (job == "ambulance") {
        // One patient at levels 1 and 2, two from 3 to 5, three from 6 on.
        _need = std::min(1 + L / 3, 3);
        _wait_there(_street_point(100, 300 + 25 * l), PATIENT, true);
        t_left += 45 + 10 * float(_need);
    } else if (job == "courier") {
        target = _street_point(70 + 15 * l, 220 + 25 * l);
        _bag = add_bag(*_game, _world->free_ground(target, KERB), HOT, 0.3f);
        t_left += 35 + 3 * l;
    } else if (job == "fire") {
        target = _street_point(120, 280 + 25 * l);
        const Color paint = lerp(Traffic::CAR_COLS[luck.whole(0, 9)], Color{}, 0.2f);
        Car* const car = _game->traffic._add_car(target, luck.uniform(0, 2 * PI), paint, "parked", "");
        car->hp = 0.24f * Car::MAX_HP;           // below a quarter it burns by itself
        car->mark(marks::JOB_FIRE);
        _fire_car = car;
        t_left += 50 + 3 * l;
    } else {
        assert(job == "vigilante");
        target = _street_point(110, 260 + 25 * l);
        Car* const car = _game->traffic._add_car(target, luck.uniform(0, 2 * PI), loud_paint(), "ai", std::string(CROOKS[L % 4]));
        // The crook is moved onto a lane if one is found, and otherwise stays parked where he was
        // put. Either way _vigilante sets the target to his real place on the next step.
        const World::Lane lane = _world->random_lane(xz(target), 0, 90, 120);
        if (lane) car->ai_respawn_lane(lane.edge, lane.dir, lane.at);
        else car->mode = "parked";
        car->mark(marks::KEEP_CREW);
        // 60 % of full health at level 1, 10 % more with each level, and all of it from level 5.
        car->hp = Car::MAX_HP * std::clamp(0.5f + 0.1f * l, 0.5f, 1.0f);
        _crook = car;
        t_left += 70 + 4 * l;
    }
    if (_game->hud) _game->hud->note(format("%s level %d", capitals(job).c_str(), L), 2.5f);
}

// Uses level_ as it stands, so it must be called before _next_level: a first taxi ride pays 120 +
// 50 = $170.
void SideJobs::_pay(int base) {
    const int pay = base + 50 * level_;
    _game->player->earn(pay);
    if (_game->hud) _game->hud->note(format("+$%d", pay), 2);
    if (Sfx::I) Sfx::I->play_ui("pickup", -4);
}

bool SideJobs::_at(float within) const {
    const Car* const car = _own_car();
    return car && std::abs(car->spd) < 3 && length(_game->player->position - target) < within;
}

// Lets go of everybody and the bag, whichever of them exist. The handles are emptied so that the
// next stage starts without them.
void SideJobs::_leave_figures() {
    if (Passenger* const one = _waits.get()) one->leave();
    for (Passenger* one : alive(_aboard)) one->leave();
    if (Node* const one = _bag.get()) one->retire();
    _waits = {}, _bag = {};
    _aboard.clear();
}

void SideJobs::_taxi() {
    if (_stage == 0 && _at(6)) {
        if (Passenger* const fare = _waits.get()) fare->board(*_own_car()), _aboard.push_back(fare), _waits = {};
        _stage = 1;
        target = _street_point(180 + 30 * float(level_), 450 + 40 * float(level_));
        // The second leg adds its own time by straight distance: 330 m gives 330 / 11 + 10 = 40 s.
        t_left += length(target - _game->player->position) / 11 + 10;
        // Held back until the fare has got in; step shows it then.
        _once_aboard = {"Fare aboard: drive to the marker", 2.5f};
    } else if (_stage == 1 && _at(7)) {
        _leave_figures();
        _pay(120);
        _next_level();
    }
}

void SideJobs::_courier() {
    if (_stage == 0 && _at(6)) {
        // Has to come before _wait_there, or it would send away the customer who is just being put
        // there.
        _leave_figures();
        _stage = 1;
        _wait_there(_street_point(160 + 25 * float(level_), 380 + 35 * float(level_)), HUNGRY, false);
        t_left += length(target - _game->player->position) / 12 + 8;
        if (_game->hud) _game->hud->note("Bag secured: deliver before it cools", 2.5f);
    } else if (_stage == 1 && _at(7)) {
        _leave_figures();
        _pay(150);
        _next_level();
    }
}

void SideJobs::_ambulance() {
    if (_stage == 0 && _at(6)) {
        if (Passenger* const patient = _waits.get()) patient->board(*_own_car()), _aboard.push_back(patient), _waits = {};
        ++_carried;
        // _stage stays 0 until the last patient is aboard, so the same branch fetches each of
        // them. No time is added between patients.
        if (_carried < _need) _wait_there(_street_point(60, 220), PATIENT, true);
        else _stage = 1, target = _hospital();
        _once_aboard = {_stage == 1 ? "Rush to the hospital!" : format("Patient %d/%d aboard", _carried, _need), 2};
    } else if (_stage == 1 && _at(10)) {
        _leave_figures();
        _pay(250 * _need);
        // Heals up to 25 but not beyond 100, and the outer max keeps health that is already above
        // 100 from being cut.
        _game->player->health = std::max(_game->player->health, std::min(_game->player->health + 25, 100.0f));
        _next_level();
    }
}

void SideJobs::_vigilante() {
    const Car* const crook = _crook.get();
    // A crook whose car no longer exists counts as stopped, too, at the place where he was last
    // seen.
    if (crook && crook->mode != "wreck" && crook->hp > 0 && !crook->burnt) {
        target = crook->position;
        return;
    }
    if (Car* const wreck = _crook.get()) wreck->mark(marks::DYN), wreck->unmark(marks::KEEP_CREW);
    _crook = {};
    // Noted before _next_level overwrites target with the next crook's place.
    _stopped_at = target, _stopped_t = 0;
    _pay(400);
    _next_level();
}

void SideJobs::_fire(float dt) {
    assert(job == "fire");
    Car* const burning = _fire_car.get();
    // The car is gone without having burned out: he gets a new one, but no pay for this.
    if (!burning) return _next_level();
    target = burning->position;
    if (burning->burnt || burning->mode == "wreck") return _end("The car burned out");
    burning->fire_t = std::min(burning->fire_t, 0.6f * Car::BURN_TIME);
    const Car* const truck = _own_car();
    const bool near = truck && length(truck->position - burning->position) < 9;
    const bool sprays = near && (input::held(Mouse::LEFT) || input::held(Key::CTRL) || input::held(Key::RIGHT_CTRL));
    _hint = near && !sprays && level_ <= 2;
    if (!sprays) return;
    // Grows only while he sprays and isn't reset by a pause, so the water may come in several
    // goes. Level 1 needs 2.8 s, level 5 needs 4.
    _spray_t += dt;
    _fire_fx_t -= dt;
    if (FX* const fx = _game->fx; fx && _fire_fx_t <= 0) {
        _fire_fx_t = 0.05f;
        const Vec3 nozzle = truck->position + UP * 2.4f + truck->fwd() * 1.5f, at = burning->position + UP;
        const float x = luck.uniform(-1, 1), z = luck.uniform(-1, 1), along = luck.uniform();
        fx->tyre_smoke(burning->position + Vec3{x, 1.2f, z});
        fx->sparks(lerp(nozzle, at, along), unit(at - nozzle), 0.2f, false);
        fx->jet(nozzle, at);
    }
    if (_spray_t <= 2.5f + 0.3f * float(level_)) return;
    burning->put_out();
    // Above the quarter below which a car burns by itself; otherwise it would catch fire again.
    burning->hp = 0.4f * Car::MAX_HP;
    burning->unmark(marks::JOB_FIRE), burning->mark(marks::DYN);
    _fire_car = {};
    _pay(300);
    _next_level();
}

void SideJobs::step(float dt) {
    if (!active() || !_game->player) return;
    bool waits = false;
    for (const Passenger* one : alive(_aboard)) waits |= one->gets_in();
    if (!waits) t_left -= dt;
    else if (Car* const car = _own_car()) car->spd = 0;          // nobody drives off while somebody is in the door, and the clock waits, too
    if (!waits && !_once_aboard.text.empty()) {
        if (_game->hud) _game->hud->note(_once_aboard.text, _once_aboard.time);
        _once_aboard = {};
    }
    _stopped_t += dt;
    if (t_left <= 0) return _end("Out of time");
    // Any vehicle that offers the same job will do, not just the one he began in. Outside it he
    // has 8 s, and the job's clock runs on.
    _away_t = job_for(_own_car()) == job ? 0 : _away_t + dt;
    if (_away_t > 8) return _end("You left the vehicle");
    _hint = false;
    if (job == "taxi") _taxi();
    else if (job == "courier") _courier();
    else if (job == "ambulance") _ambulance();
    else if (job == "vigilante") _vigilante();
    else _fire(dt);
    // The job's method may have ended the job; going on would show the marker and the mission text
    // again.
    if (!active()) return;
    _marker->visible = somewhere(target);
    _marker->position = target + UP * 1.5f;
    // The ring shows how near he has to stop: 9 m is the reach of the spray, 6 m that of a
    // pick-up.
    ring(*_marker, job == "vigilante" ? 0 : job == "fire" ? 9.0f : 6.0f);
    if (!_game->hud) return;
    const std::string patients = job == "ambulance" ? format("   patients %d/%d", _carried, _need) : "";
    _game->hud->mission = _hint ? "Hold FIRE to spray water" : format("%s  L%d   %ds%s", capitals(job).c_str(), level_, int(t_left), patients.c_str());
}

void SideJobs::_end(const std::string& why) {
    // Level 1 brings nothing, level 2 $400, level 3 $900.
    const int bonus = level_ > 1 ? level_ * level_ * 100 : 0;
    _game->player->earn(bonus);
    if (_game->hud) {
        _game->hud->banner("JOB FAILED", 2.8f);
        const std::string more = bonus ? format("  (+$%d bonus)", bonus) : "";
        _game->hud->note(format("%s  —  %s reached level %d%s  (press J to retry)", why.c_str(), capitals(job).c_str(), level_, more.c_str()), 4.5f);
        _game->hud->mission.clear();
    }
    // A job never played before counts as 0 here, so even level 1 is kept the first time.
    if (level_ > _best[job]) {
        _best[job] = level_;
        progress::write([best = Json(_best)](Config& kept) { kept.set("jobs", "best", best); });
    }
    if (Car* const car = _own_car()) car->siren_on = false;
    _leave_figures();
    if (Car* const car = _fire_car.get()) car->unmark(marks::JOB_FIRE), car->mark(marks::DYN);
    if (Car* const car = _crook.get()) car->unmark(marks::KEEP_CREW), car->mark(marks::DYN);
    _fire_car = _crook = {};
    _once_aboard = {};
    // Cleared only now, because the note and the best level above still need the name.
    job.clear();
    _marker->visible = false;
    target = NOWHERE;
}
