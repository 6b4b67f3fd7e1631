// How police cars chase: straight at the player while they see him, along the streets when they don't. They brake for what
// they can't pass, and back out when they are stuck. What a unit is about to do is decided in Pursuit::next_move.
#include "city/world.h"
#include "core/constants.h"
#include "core/game.h"
#include "pedestrians/ped.h"
#include "player/player.h"
#include "rules/crime.h"
#include "rules/mission_route.h"
#include "rules/police.h"
#include "vehicles/car.h"
#include "vehicles/car_damage.h"

#include "platform/scene.h"

#include <algorithm>

namespace {

constexpr float SEES = 38, SEES_COMING = 100;    // m; the last: who drives towards it
constexpr float FAST = 25, GOES_HOME = 14, COMES = 8, BARS = 7;          // m/s; the last: in the way of who comes towards it that fast
constexpr float TOUCHES = 2.4f, BESIDE = 10, RAMS_FROM = 20, NEAR = 16;   // m
constexpr float RAMS = 24, HARDER = 5;           // m/s at least, and m/s more than he drives
constexpr float NUDGES = 8, NUDGES_AT_MOST = 27;             // m/s more than he drives who hasn't got it behind him; m/s
constexpr float TOUCH = 0.15f, SWINGS_OUT = 0.6f;             // m; s after a blow
constexpr float HOLDS = 6.3f;                    // m from who stands at the wheel: near enough, and he has room to drive off
constexpr float STOPS_SHORT = 5.5f, BRAKES = 13;  // m before him on foot; m/s²
constexpr float RUNS = 2.3f, PASSES = 7, ASIDE = 3.4f, IN_FRONT = 14;     // m/s, m/s more than he runs, m beside him, m before him
constexpr float KEEPS_WAY = 1.5f, GOES_ROUND = 7;            // s; the last: by the crossing, since the straight way is barred
constexpr float LOOKS_EVERY = 0.12f;             // s
constexpr float CRAWLS = 5;                      // m/s, with something right before it
constexpr float CRAWLS_ON = 1.2f, TRIES = 1.1f, BACKS_OUT = 1.3f;         // m/s: slower, it is stuck; s until it backs out; s that this takes
constexpr float TURNS_ROUND = 0.6f;              // rad
constexpr float LOCK = 0.62f;                    // rad
constexpr float WHEELBASE = 2.9f;                // m
constexpr float WAITS = 18, CALLED_OFF = 10;     // m/s²: how it brakes for its crew on foot, and when the chase is over

}  // namespace

// One step of a chase, as the unit sees it.
struct Car::Pursuit {
    Car& car;
    Chase& chase = car.chase;
    const Game& game = *car.game;
    bool hunts = game.police.hunts(car);         // else it has given up, and drives back to its station
    const Car* his = hunts ? game.player->car.get() : nullptr;           // null: he is on foot
    Vec2 here = xz(car.position), him = xz(hunts ? game.player_world_pos() : station());
    float far = length(him - here);              // m
    bool sees = hunts && far < SEES && game.nav_los(here, him);
    bool direct = sees && chase.way_t <= KEEPS_WAY;          // straight at him, not along the streets
    Vec2 ahead = his ? Vec2{std::sin(his->heading), std::cos(his->heading)} : Vec2{};        // of his car
    float behind = dot(him - here, ahead);       // m that it is behind his car

    struct Move {
        Vec2 to;
        float speed;                             // m/s
        enum { FINDS_A_WAY, HOLDS_ITS_LINE, RAMS_HIM } how = FINDS_A_WAY;
    };
    void step(float dt);
    Vec3 station() const;

    // What it is about to do
    Move next_move() const;
    bool leaves_him_room() const, meets_him() const, at_his_wheels() const;
    Move bar_his_way() const, ram() const, nudge() const, swing_out(float speed) const, stop_short() const, cut_off(Vec2 runs, float behind_him) const, follow() const;

    // How it gets there
    void find_streets(float dt);
    float turn_left(const Move& move, float dt);             // rad, past what stands in its way
    void find_way_round(float wanted);
    float room_before_officers(Vec3 dir, float reach) const;
    float bend_ahead() const;
    float pace(const Move& move, float off);                 // m/s
    void drive(const Move& move, float speed, float off, float dt), notice_stuck(float speed, float dt), back_out(float off, float dt);
    bool flat_tyres() const { return car._dmg && car._dmg->flat_count() > 0; }
};

void Car::_police_step(float dt) {
    if (kind == "heli") return;                  // the police's rules fly it
    if (chase.out_n == 0 && game && game->crime.wanted > 0) return Pursuit{*this}.step(dt);
    spd = approach(spd, 0, (chase.out_n > 0 ? WAITS : CALLED_OFF) * dt);
    steer = 0;
    _npc_contact_motion(dt);
    if (std::abs(spd) > 0.05f || std::abs(lat) > 0.05f) _integrate(dt);
}

Vec3 Car::Pursuit::station() const {
    const SpecialPlace* const nearest = game._nearest_special("police", car.position);
    return nearest ? nearest->door : car.position;
}

void Car::Pursuit::step(float dt) {
    find_streets(dt);
    chase.swings_out = his && car.gap_to(*his) < TOUCH ? SWINGS_OUT : chase.swings_out - dt;
    const Move move = next_move();
    const float off = turn_left(move, dt), speed = pace(move, off);
    if (chase.rev > 0) back_out(off, dt);
    else drive(move, speed, off, dt);
    chase.was = here;
    car.heading += car.spd / WHEELBASE * std::tan(car.steer) * dt;
    car._npc_contact_motion(dt);
    car._integrate(dt);
}

Car::Pursuit::Move Car::Pursuit::next_move() const {
    if (!hunts) return {follow().to, GOES_HOME};
    if (!his) return sees ? stop_short() : follow();
    if (leaves_him_room()) return {him, 0};
    const Move move = meets_him() ? bar_his_way() : at_his_wheels() ? ram() : direct && far < NEAR ? nudge() : follow();
    return chase.swings_out > 0 ? swing_out(move.speed) : move;
}

bool Car::Pursuit::meets_him() const {
    const float before = (direct ? 0.5f : 0.9f) * far;       // m
    const float from = his->spd > COMES ? SEES_COMING : his->spd > 1 ? SEES : 0;           // for who only crawls it slows down late
    return far > TOUCHES && far < from && behind < -before && (direct || game.nav_los(here, him));
}

bool Car::Pursuit::at_his_wheels() const { return direct && far > TOUCHES && far < RAMS_FROM && (behind > 0.6f || far < BESIDE); }

// Slowly, and before who is fast on a straight line: there is a way past.
Car::Pursuit::Move Car::Pursuit::bar_his_way() const { return {follow().to, BARS, direct && his->spd > COMES ? Move::HOLDS_ITS_LINE : Move::FINDS_A_WAY}; }

// Into the rear corner on its side, so that he spins.
Car::Pursuit::Move Car::Pursuit::ram() const {
    const Vec2 right = right_of(ahead);
    const Vec2 corner = him - ahead * 2 + right * (dot(here - him, right) >= 0 ? 1.85f : -1.85f);
    return {corner, behind > 0.6f ? std::max(his->spd + HARDER, RAMS) : nudge().speed, Move::RAMS_HIM};
}

bool Car::Pursuit::leaves_him_room() const { return direct && std::abs(his->spd) < 1 && far < HOLDS + car.spd * car.spd / (2 * BRAKES); }

Car::Pursuit::Move Car::Pursuit::nudge() const { return {him, std::min(std::abs(his->spd) + NUDGES, NUDGES_AT_MOST)}; }

// Clear of him after each blow, until there is room for the next one: else it would cling to his corner.
Car::Pursuit::Move Car::Pursuit::swing_out(float speed) const {
    const Vec2 goes = unit(xz(his->velocity) + ahead), right = right_of(goes);
    return {here + goes * 10 + right * (dot(here - him, right) >= 0 ? 4.0f : -4.0f), speed};
}

Car::Pursuit::Move Car::Pursuit::stop_short() const {
    const float room = std::max(far - STOPS_SHORT, 0.0f);
    Move move = follow();
    move.speed = std::min({move.speed, room * 2, std::sqrt(2 * BRAKES * room)});
    const Vec2 runs = xz(game.player->velocity);
    return direct && length(runs) > RUNS ? cut_off(runs, move.speed) : move;
}

// Beside whoever runs from it, past him, and to a stop in front of him: behind him it would only roll along.
Car::Pursuit::Move Car::Pursuit::cut_off(Vec2 runs, float behind_him) const {
    const Vec2 f = unit(runs), r = right_of(f), off = here - him, nose = xz(car.fwd());
    const float past = dot(off, f), beside = dot(off, r);
    const bool comes = dot(nose, f) < 0.5f;      // he has turned round, and runs towards it
    if (past > IN_FRONT || (past > 0 && comes) || (past > 3 && car.spd < length(runs))) return {him, 0};          // once it brakes there, it stands before he is past
    const Vec2 closes = nose * car.spd - runs;  // he may cross its way
    const float soon = std::clamp(-dot(off, closes) / std::max(dot(closes, closes), 1.0f), 0.0f, 1.5f);
    const bool passes = std::min(std::abs(beside), length(off + closes * soon)) > car.hull.x + 1;
    return {him + f * (past + 9) + r * (beside >= 0 ? ASIDE : -ASIDE), passes ? length(runs) + PASSES : behind_him};
}

Car::Pursuit::Move Car::Pursuit::follow() const {
    float speed = flat_tyres() ? FAST * car._dmg->top_k * 0.7f : FAST;
    if (!direct && game.police.at_bay()) speed = std::min(speed, std::sqrt(2 * BRAKES * length(chase.way.line.back() - here)));          // he may have gone to ground
    return {direct ? him : chase.way.place(chase.way.spot(here).far + 7 + 0.15f * std::abs(car.spd), 0), speed};
}

void Car::Pursuit::find_streets(float dt) {
    chase.way_t = direct ? 0 : chase.way_t - dt;
    if (direct || chase.way_t > 0) return;
    chase.way_t = KEEPS_WAY;
    std::vector<Vec2>& line = chase.way.line;
    line = MissionRoute::build(*car.world, here, him);
    if (line.size() < 2) line = {here, him};
    if (line.size() > 2 && !MissionRoute::_visible(*car.world, line[line.size() - 2], him)) line.pop_back();       // nobody leaves the street for who can't be seen from there
    if (line.size() > 2 && length(line[1] - here) < 9) line.erase(line.begin());         // it is on the street
}

float Car::Pursuit::turn_left(const Move& move, float dt) {
    const float wanted = heading_of(move.to - here);
    chase.look_t -= dt;
    if (move.how == Move::RAMS_HIM) chase.round = 0, chase.room = 1e9f;
    else if (chase.look_t <= 0) chase.look_t = LOOKS_EVERY, find_way_round(wanted);
    return angle_between(car.heading, wanted + chase.round);
}

// m free of officers on foot that way
float Car::Pursuit::room_before_officers(Vec3 dir, float reach) const {
    constexpr float SHOULDERS = 0.6f;            // m
    for (const Ped* one : alive(game.peds)) {
        if (one->sort != Ped::COP || one->dead) continue;
        const Vec3 off = one->position - car.position;
        if (const float along = dot(off, dir); along > 0 && along < reach && length(off - dir * along) < car.hull.x + SHOULDERS) reach = along;
    }
    return reach;
}

// Past traffic, poles, corners and colleagues: the least turn that leaves it room to drive.
void Car::Pursuit::find_way_round(float wanted) {
    const float reach = 7 + std::max(0.7f * std::abs(car.spd), car.spd * car.spd / (2 * BRAKES));
    const Solid nose = Solid::sphere(car.hull.x * 0.9f);
    chase.round = 0, chase.room = 0;
    for (const float turn : {0.0f, 0.22f, -0.22f, 0.45f, -0.45f, 0.75f, -0.75f}) {
        const Vec3 dir = C::fwd(wanted + turn);
        const Hit hit = physics::sweep(nose, {{}, car.position + UP * (car.hull.x + 0.3f)}, dir * reach, C::L_WORLD | C::L_CAR, {&car, his, game.player});
        const float room = room_before_officers(dir, hit ? hit.share * reach : reach);
        const bool free = room > reach - 0.5f;
        if (free || room > chase.room + 1.5f) chase.round = turn, chase.room = free ? 1e9f : room;
        if (free) return;
    }
    chase.room = std::max(chase.room - car.hull.y, 0.0f);
}

// Of the street, where it will be once it has braked for it; rad.
float Car::Pursuit::bend_ahead() const {
    if (direct) return 0;
    Vec2 there;
    chase.way.place(chase.way.spot(here).far + 7 + car.spd * car.spd / (2 * BRAKES), 0, &there);
    return std::abs(angle_between(car.heading, heading_of(there)));
}

// Slower into bends, and before what it can't pass.
float Car::Pursuit::pace(const Move& move, float off) {
    const float stops_in = car.hull.y + 2 + 0.2f * std::abs(car.spd) + car.spd * car.spd / (2 * BRAKES);
    if (const Vec3 shore = car.position + car.fwd() * stops_in; car.spd > -1 && car.world->is_water(shore.x, shore.z)) {      // he is in the sea, or beyond it
        if (std::abs(car.spd) < 1 && std::abs(off) > TURNS_ROUND) chase.rev = BACKS_OUT;
        return 0;
    }
    if (move.how == Move::RAMS_HIM) return move.speed;
    if (chase.swings_out > 0 && chase.round != 0 && his) return 0.5f * std::abs(his->spd);       // no room beside him: it drops back
    const float in_bend = move.speed * std::clamp(1 - std::max(std::abs(off), bend_ahead()) / 2.4f, 0.3f, 1.0f);
    return std::min(in_bend, std::max(std::sqrt(2 * BRAKES * std::max(chase.room - 1, 0.0f)), CRAWLS));
}

void Car::Pursuit::drive(const Move& move, float speed, float off, float dt) {
    car.steer = move.how == Move::HOLDS_ITS_LINE ? 0 : std::clamp(1.5f * off, -LOCK, LOCK);
    if (flat_tyres()) car.steer = std::clamp(car.steer + car._dmg->pull + 0.08f * std::sin(0.006f * float(scene::clock_us() / 1000 % 1'000'000)), -LOCK, LOCK);
    car.spd = approach(car.spd, speed, (speed < car.spd ? 16.0f : 9.0f) * dt);
    notice_stuck(speed, dt);
}

void Car::Pursuit::notice_stuck(float speed, float dt) {
    const bool moves = std::min(std::abs(car.spd), length(here - chase.was) / dt) >= CRAWLS_ON;
    chase.stuck = moves || speed <= 4 ? 0 : chase.stuck + dt;
    if (chase.stuck <= TRIES) return;
    chase.rev = BACKS_OUT, chase.stuck = 0;
    const Vec2 corner = car.world->nodes[size_t(car.world->nearest_node(here))];
    if (direct && game.police.at_bay() && far > 12 && length(corner - here) < 30) chase.way.line = {here, corner}, chase.way_t = GOES_ROUND;
}

// With its tail to the side, so that its nose comes round.
void Car::Pursuit::back_out(float off, float dt) {
    chase.rev -= dt;
    car.spd = approach(car.spd, -7, 20 * dt);
    car.steer = off > 0 ? -0.6f : 0.6f;
}
