#include "city/world.h"
#include "core/constants.h"
#include "core/game.h"
#include "core/marks.h"
#include "core/sfx.h"
#include "effects/breakables.h"
#include "effects/breakables_kinds.h"
#include "effects/fx.h"
#include "player/player.h"
#include "rules/car_harm.h"
#include "vehicles/car.h"
#include "vehicles/car_damage.h"
#include "vehicles/car_kinds.h"

#include "platform/scene.h"

#include <algorithm>

// Moving over the ground, and what happens when something is in the way.

namespace {

constexpr float LIGHT_HIT = 3;                   // m/s: below that only paint touches
constexpr float WEDGED = 0.02f;                  // m that one is inside the other
constexpr float TOPPLES = 2.5f;                  // m/s: a blow that puts a bike without a rider on its side
constexpr float LEAST_HP = 0.3f;                 // of MAX_HP: traffic never wrecks itself

float now() { return float(double(scene::clock_us()) / 1e6); }

// How far in metal goes, m. A wall takes a blow all along the nose, another car where its corner meets a door.
float bend_of(float impact, bool car) {
    if (impact <= Car::CRASH_MIN) return 0.03f;
    return car ? std::clamp((impact - 6) / 20, 0.1f, 0.6f) : std::clamp(0.009f * impact, 0.05f, 0.2f);
}

// Hit points that a blow of so many m/s costs.
float harm_of(const Car& car, float impact) { return std::pow(std::max(impact - Car::CRASH_MIN, 0.0f), 1.35f) * 4.2f * (1500 / car.mass()); }

bool is_car(const Car& car) { return car_kind(car.kind)->family == Family::ROAD; }
float inertia(const Car& car) { return car.mass() * (car.hull.x * car.hull.x + car.hull.y * car.hull.y) / 3; }
Vec3 flat_velocity(const Car& car) { return car.fwd() * car.spd + car.right() * car.lat; }

// What lies about or weighs little is knocked over, and stops nobody on two wheels.
bool gives_way(const Hit& hit) {
    constexpr float LIGHT = 20;                  // kg
    if (hit.body->layer & C::L_DEBRIS) return true;
    const int item = Breakables::I ? Breakables::I->item_of(hit.body, hit.shape, hit.point) : -1;
    if (item < 0) return false;
    const BreakableKind& kind = breakable_kind(Breakables::I->items[size_t(item)].kind);
    return kind.pushable && kind.kg < LIGHT;
}

void set_velocity(Car& car, Vec3 v) {
    car.spd = dot(v, car.fwd());
    car.lat = dot(v, car.right());
}

// A nose is round: what stands before less than half of it turns the car aside instead of stopping it.
Vec3 past_the_corner(const Car& car, const Hit& hit, Vec3 n) {
    constexpr float LOW = 0.25f, ROOM = 1;       // m: as high as a flower bed; before the nose
    constexpr float SHARPEST = 1.45f, LEAST = 0.75f;         // rad
    const Vec3 ahead = car.fwd() * std::copysign(1.0f, car.spd), side = car.right() * std::copysign(car.hull.x, dot(hit.point - car.position, car.right()));
    if (dot(n, ahead) > -0.7f) return n;
    float free = -1;                             // of half its width, from the far side on
    for (; free < 1; free += 0.25f) {
        const Vec3 from = car.position + side * free + UP * LOW;
        if (physics::ray(from, from + ahead * (car.hull.y + ROOM), C::L_WORLD | C::L_PROP | C::L_CAR, {&car})) break;
    }
    if (free < 0.25f) return n;
    const float turned = lerp(LEAST, SHARPEST, free);
    return -ahead * std::cos(turned) - unit(side) * std::sin(turned);
}

// rad/s. Tyres hold a slow car's line, so that it would only crawl along what slants before it: it turns along that.
// Off what stands square before it turns whoever steers.
float turned_by(const Car& car, Vec3 n) {
    constexpr float SLOW = 4, ALONG = 0.1f, SLANTS = 0.4f, STEERS = 0.1f, TURNS = 1;            // m/s; of n; rad; rad/s
    const float against = -dot(n, car.fwd()) * std::copysign(1.0f, car.spd), aside = -dot(n, car.right());
    const float turn = std::abs(aside) > SLANTS ? aside : std::abs(car.steer) > STEERS ? car.steer : 0;
    return turn == 0 || against < ALONG || std::abs(car.spd) > SLOW ? 0 : std::copysign(TURNS, turn * car.spd);
}

// The middle of all points touched. Cars in line touch in the middle of what they share of the side that met, so that one
// who is squarely rear-ended is pushed through his centre line and does not spin.
Vec3 touched(const Hit& hit, const Car& a, const Car& b, Vec3 n) {
    Vec3 p;
    for (const Vec3 point : hit.patch) p += point / float(hit.patch.size());
    if (hit.patch.empty()) p = hit.point;
    const bool in_line = std::abs(dot(a.fwd(), b.fwd())) > 0.999f && std::max(std::abs(dot(n, a.fwd())), std::abs(dot(n, a.right()))) > 0.97f;
    if (!in_line) return p;
    const Vec3 along = left_of(n);
    float low = -1e9f, high = 1e9f;
    for (const Car* car : {&a, &b}) {
        const float half = std::abs(dot(along, car->fwd())) * car->hull.y + std::abs(dot(along, car->right())) * car->hull.x, middle = dot(car->position, along);
        low = std::max(low, middle - half), high = std::min(high, middle + half);
    }
    return high < low ? p : p + along * ((low + high) / 2 - dot(p, along));
}

// A corner of the tail throws a car off harder than its middle does.
float restitution(const Car& a, const Car& b, Vec3 ra, Vec3 rb, Vec3 n, float closing) {
    const auto quarter = [](const Car& car, Vec3 arm, Vec3 push) {
        const bool behind = dot(arm, car.fwd()) < -0.55f * car.hull.y && dot(push, car.fwd()) > 0.75f;
        return behind ? std::clamp((std::abs(dot(arm, car.right())) / std::max(car.hull.x, 0.1f) - 0.25f) / 0.35f, 0.0f, 1.0f) : 0.0f;
    };
    return 0.25f + 0.125f * std::max(quarter(a, ra, n), quarter(b, rb, -n)) * std::clamp((closing - 3) / 5, 0.0f, 1.0f);
}

// Whoever comes down on deckchairs would hang in them, with turning wheels.
void knock_from_below(const Car& car, Vec3 velocity) {
    Breakables* const props = Breakables::I;
    if (!props || velocity == Vec3{}) return;
    const Transform body{car.world_place().basis, car.position + UP * 0.7f};
    for (const Hit& hit : physics::overlaps(Solid::box({2 * car.hull.x, 1.2f, 2 * car.hull.y}), body, C::L_PROP, 8, {&car}))
        if (!props->car_nudge(hit.body, velocity, -unit(velocity), hit.point, car.mass(), hit.shape))
            props->car_strike(hit.body, velocity, -unit(velocity), hit.point, car.mass(), length(velocity), hit.shape);
}

}  // namespace

void Car::_integrate(float dt) {
    const Vec3 before = position;
    Vec3 vh = flat_velocity(*this);
    bool struck = _pole_sweep(dt, vh);
    const bool rides = _two_wheels() && mode == "player";          // what stops him throws him off, below
    if (!struck && !rides && std::abs(spd) >= 4 && _motion_sweep(dt, vh)) struck = true, vh = flat_velocity(*this);
    const Moved moved = slide(vh, dt);
    velocity = vh;
    if (struck) push(vh * dt - level(position - before));        // on through where it stood

    // Streets end at walls and water; only who flies may leave them.
    const auto off_limits = [&] {
        if (car_kind(kind)->family == Family::BOAT) return _boat_blocked();
        return !world->is_walkable(position.x, position.z) && position.y < world->ground_base(position.x, position.z) + 0.4f;
    };
    if (world && !has_mark(marks::HARNESS_DRIVE) && off_limits()) {
        const Vec3 past = position;
        // Along the water's edge it gets on, though slowly. Held both ways, it would be lost in a corner of the shore.
        const auto gets_on = [&](float x, float z) { return position = {x, past.y, z}, !off_limits(); };
        if (gets_on(past.x, before.z) || gets_on(before.x, past.z)) {
            spd *= 0.95f, lat *= 0.95f;
        } else {
            position = {before.x, past.y, before.z};
            spd *= -0.2f;
        }
    }
    if (moved.hits.empty() && length(level(position - before)) < length(vh) * dt / 2) knock_from_below(*this, vh);
    const auto met = std::find_if(moved.hits.begin(), moved.hits.end(), [](const Hit& hit) { return std::abs(hit.normal.y) <= 0.7f; });
    if (met == moved.hits.end()) return;         // it drives over or under all that
    const Hit& hit = *met;
    Car* const other = dynamic_cast<Car*>(hit.body);
    constexpr float GETS_BY = 0.1f, CRAWLS = 3, SQUEEZES = 1.2f;         // s; then something holds it on the other side, too. m/s
    const auto stands = [&] { return dot(position - before, vh) < 0.25f * dot(vh, vh) * dt; };
    _held_t = stands() ? _held_t + dt : 0;
    const bool held = !other && hit.body->moves != BY_PHYSICS && _held_t > GETS_BY && length(vh) > CRAWLS;
    if (held) vh = level(position - before) / dt;
    const Vec3 wall = unit(level(hit.normal)), n = other || held ? wall : past_the_corner(*this, hit, wall);
    if (n != wall) push(right() * std::copysign(SQUEEZES * dt, dot(n, right())));
    float impact = -dot(vh, n);
    const float closing = other ? -dot(vh - flat_velocity(*other), n) : impact;          // who rolls on before him is no wall
    if (rides && closing > (kind == "bike" ? 6.0f : 7.5f) && !gives_way(hit)) {
        Player* const rider = driver.get();
        if (Vec3 on = vh; other && other->_two_wheels()) _meet_car(*other, hit, n, on, impact);
        spd *= 0.2f;
        if (rider) rider->bike_throw(vh);
        return;
    }
    if (other && _ram(*other)) return;
    if (other) {
        _meet_car(*other, hit, n, vh, impact);
        // Whoever is wedged between two would hang there, whatever he does: they make room.
        if (const float deep = -gap_to(*other); deep > WEDGED && other->mode != "player") other->push(-n * std::min(deep, 0.08f));
    } else {
        const float kg = mass();
        const Vec3 flung = hit.body->velocity;
        Breakables* const props = Breakables::I;
        const bool gave_way = props && (Breakables::car_push_rigid(hit.body, vh, n, hit.point, kg) || props->car_nudge(hit.body, vh, n, hit.point, kg, hit.shape) ||
                                        props->car_strike(hit.body, vh, n, hit.point, kg, impact, hit.shape));
        if (gave_way) {                          // it flies, and the car drives on through where it stood
            const bool loose = hit.body->moves == BY_PHYSICS;              // what it pushes along already costs it nothing more
            if (loose && _held_t > GETS_BY) pass_through(hit.body);        // jammed against a wall
            const float prop = loose ? std::max(hit.body->kg, 1.0f) : 16, faster = loose ? -dot(vh - flung, n) : impact;
            vh += n * (1.15f * std::max(faster, 0.0f) / (1 / kg + 1 / prop) / kg);
            if (impact > 4) vh *= 0.995f;
            set_velocity(*this, vh);
            push(vh * dt - level(position - before));
            if (!stands()) _held_t = 0;
            return;
        }
        if (impact > 0) {
            const Vec3 thrown = n * impact * (impact > 6 ? 1.25f : 1.0f);
            vh += thrown;
            vh *= impact > 3 ? 0.94f : 0.995f;
            yaw_w = 0.6f * yaw_w + std::clamp(0.05f * dot(cross(thrown, UP), position - hit.point), -1.5f, 1.5f);
        }
        constexpr float TURNS_ON = 0.1f;         // s
        if (const float turn = turned_by(*this, n); turn != 0 && mode == "player") yaw_w = turn, _contact_yaw_t = std::max(_contact_yaw_t, TURNS_ON);
        _remember_wall(hit.point, n);
    }
    if (other && impact > LIGHT_HIT && other->_dent_cd <= 0) other->dent(hit.point, -n, bend_of(impact, true));
    if (other && mode == "player" && _crash_cd <= 0 && !other->is_police()) other->hp -= harm_of(*other, impact);      // whoever rams hurts both; police cars are built for it
    _crash(hit, n, impact, other);
    set_velocity(*this, vh);
}

// Who stands in its way is pushed along while he has room. With a wall behind him he stops it, and whoever is caught between
// it and something else gets out on another side.
void Car::_push_player(Vec3 before) {
    Player* const he = game ? game->player : nullptr;
    if (!he || !game->player_on_foot() || !(he->mask & C::L_CAR) || he->health <= 0 || he->swim_t >= 0 || he->thrown_off.get() == this) return;
    constexpr float ROUND_HIM = 0.33f, LEFT = 0.03f;         // m
    const float x = hull.x + ROUND_HIM, z = hull.y + ROUND_HIM;
    const auto inside = [&] {
        const Vec3 off = he->position - position;
        return std::abs(off.y) <= 0.6f && x - std::abs(dot(off, right())) > LEFT && z - std::abs(dot(off, fwd())) > LEFT;
    };
    if (!inside()) return;
    const Vec3 off = he->position - position;
    const float aside = dot(off, right()), along = dot(off, fwd());
    Vec3 ways[] = {right() * (x - aside), right() * (-x - aside), fwd() * (z - along), fwd() * (-z - along)};
    std::sort(std::begin(ways), std::end(ways), [](Vec3 a, Vec3 b) { return length(a) < length(b); });
    const bool rolls = length(level(position - before)) >= 0.0001f;
    he->pass_through(this);
    const auto free = [&](Vec3 way) { return !he->blocked(he->world_place(), way); };
    const Vec3* const open = rolls ? ways : std::find_if(std::begin(ways), std::end(ways), free);
    he->push(open == std::end(ways) ? ways[0] : *open);
    he->pass_through(this, false);
    if (!rolls || !inside()) return;
    position = {before.x, position.y, before.z};
    spd = lat = 0;
}

// Two vehicles meet. Riders and their light machines are pushed about, cars also spin.
void Car::_meet_car(Car& other, const Hit& hit, Vec3 n, Vec3& vh, float& impact) {
    const Vec3 ov = flat_velocity(other);
    const float closing = -dot(vh - ov, n);
    impact = std::max(0.0f, closing);
    if (is_car(*this) && is_car(other)) {
        _share_momentum(other, touched(hit, *this, other, n), n, vh);
    } else if (closing > 0.5f) {
        const float m1 = mass(), m2 = other.mass(), j = 1.25f * closing / (1 / m1 + 1 / m2);
        const Vec3 mine = n * (j / m1), its = -n * (j / m2);
        vh += mine;
        yaw_w += std::clamp(0.05f * dot(cross(mine, UP), position - hit.point), -1.5f, 1.5f);
        if (other.mode != "player") {
            set_velocity(other, ov + its);
            other.yaw_w += std::clamp(0.08f * dot(cross(its, UP), other.position - hit.point), -2.5f, 2.5f);
            if (closing > TOPPLES) other.lost_rider = true;
        }
    }
    if (other.mode == "ai" && impact > 5) other.mode = "parked", other.mark(marks::KNOCKED, 0.0f);
}

// A traffic car that could not brake in time: now it has weight, too.
void Car::_run_into(Car& other) {
    Hit hit;
    hit.normal = -fwd();
    hit.point = position + fwd() * hull.y + UP * 0.5f;
    Vec3 vh = flat_velocity(*this);
    float impact = 0;
    _meet_car(other, hit, hit.normal, vh, impact);
    _crash(hit, hit.normal, impact, &other);
    other._crash(hit, -hit.normal, impact, this);
    set_velocity(*this, vh);
    if (impact > 5) mode = "parked", mark(marks::KNOCKED, 0.0f);
}

// Two cars share their momentum, and whoever is hit off his middle spins.
void Car::_share_momentum(Car& other, Vec3 at, Vec3 n, Vec3& vh) {
    const Vec3 ov = flat_velocity(other), ra = level(at - position), rb = level(at - other.position);
    const Vec3 va = vh + cross(UP, ra) * yaw_w, vb = ov + cross(UP, rb) * other.yaw_w;
    const float closing = -dot(va - vb, n);
    if (closing <= 0.5f) return;
    const float an = cross(ra, n).y, bn = cross(rb, n).y;
    const float k = 1 / mass() + 1 / other.mass() + an * an / inertia(*this) + bn * bn / inertia(other);
    const Vec3 impulse = n * ((1 + restitution(*this, other, ra, rb, n, closing)) * closing / k);
    vh += impulse / mass();
    set_velocity(other, ov - impulse / other.mass());
    _turn_by_blow(ra, impulse);
    other._turn_by_blow(rb, -impulse);
}

void Car::_turn_by_blow(Vec3 arm, Vec3 impulse) {
    const float dw = std::clamp(cross(arm, impulse).y / inertia(*this), -2.2f, 2.2f);
    yaw_w = std::clamp(yaw_w + dw, -3.0f, 3.0f);
    if (std::abs(dw) > 0.015f) _contact_yaw_t = std::max(_contact_yaw_t, std::clamp(0.45f * std::abs(dw), 0.55f, 0.9f));
}

void Car::_crash(const Hit& hit, Vec3 n, float impact, Car* other) {
    const Vec3 at = hit.point;
    FX* const fx = game ? game->fx : nullptr;
    if (fx && _spark_cd <= 0 && impact > 2.5f) {
        _spark_cd = 0.08f;
        fx->sparks(at + UP * 0.35f, unit(n + UP * 0.3f), std::clamp(impact / 7, 0.5f, 2.6f), false);
        if (impact > 6) {
            fx->sparks(at + UP * 0.55f, unit(n + UP * 0.55f), 0.8f * std::clamp(impact / 7, 0.5f, 2.6f), false);
            fx->tyre_smoke(at + UP * 0.3f, n * 2, 1.3f);
        }
    } else if (fx && _spark_cd <= 0 && length(flat_velocity(*this)) > 4 && !other) {
        _spark_cd = 0.12f;                       // scraping along
        fx->sparks(at + UP * 0.3f, n, 0.5f, false);
    }
    const bool quiet = mode != "player" && other && (other->mode == "player" || now() - other->_snd_cd <= 0.18f);       // the other one is heard
    if (impact > 2.5f && Sfx::I && now() - _snd_cd > 0.18f && !quiet) {
        _snd_cd = now();
        if (other) other->_snd_cd = _snd_cd;
        const float k = std::clamp((impact - 2.5f) / 16, 0.0f, 1.0f);
        if (impact >= 7) Sfx::I->play("car_crunch", at, lerp(-4.0f, 6.0f, k), 0.07f, lerp(4.0f, 9.0f, k), lerp(1.04f, 0.9f, k));
        else Sfx::I->play("car_bump", at, lerp(-9.0f, -1.0f, std::clamp((impact - 2.5f) / 4.5f, 0.0f, 1.0f)), 0.08f);
    }
    if (impact > LIGHT_HIT && !_two_wheels()) {  // the nose dips, the body rocks
        const bool hard = impact >= 32;
        const float most = hard ? 0.36f : 0.18f, k = std::clamp(impact * (hard ? 0.014f : 0.012f), 0.05f, most);
        _kick_p = std::clamp(_kick_p - dot(n, fwd()) * k, -most, most);
        _kick_r = std::clamp(_kick_r + dot(n, right()) * k * 1.05f, -1.1f * most, 1.1f * most);
        _kick_imp = std::max(_kick_imp, impact);
    }
    if (_crash_cd > 0 || impact <= LIGHT_HIT || car_kind(kind)->family == Family::AIRCRAFT) return;      // aircraft come to harm when they come down hard
    _crash_cd = impact <= CRASH_MIN ? 0.4f : 0.5f;
    dent(at, n, bend_of(impact, other));
    if (impact <= CRASH_MIN) return;
    if (!other && _has_parts() && std::abs(dot(n, fwd())) > 0.9f)             // a wall meets the whole nose, from lamp to lamp
        for (const float corner : {-0.7f, 0.7f}) dmg_model().dent(at + right() * (corner * hull.x - dot(at - position, right())), n, bend_of(impact, false));
    float harm = harm_of(*this, impact);
    if (mode != "player" && !(other && other->mode == "player")) harm = std::min(harm, std::max(0.0f, hp - LEAST_HP * MAX_HP));
    hp -= harm;
    if (_dmg && std::abs(dot(n, fwd())) > 0.7f) _dmg->jolt(dot(n, fwd()) < 0, impact);
    if (impact > 16) lose_part(dot(n, fwd()) < 0, -2 * n + fwd() * (0.3f * spd));
    if (game) game->car_harm.on_crash(this, impact);
}
