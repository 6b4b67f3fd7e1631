// Cars: he waits for them, walks round them, and jumps aside.
#include "characters/humanoid.h"
#include "city/world.h"
#include "core/game.h"
#include "pedestrians/ped.h"
#include "pedestrians/ped_route.h"
#include "vehicles/car.h"
#include "vehicles/car_kinds.h"

#include "platform/random.h"

#include <algorithm>
#include <limits>

namespace {

// The length of a leap sets its time: 3 m at this speed take 3.0 / 6.8, about 0.44 s.
constexpr float LEAP = 6.8f;                     // m/s
// A mark, not a place. _follow_sidewalk tests np.x for it and returns before it would stand him
// there, so whoever else calls _car_avoid has to test it too.
constexpr Vec2 STANDS{std::numeric_limits<float>::infinity(), 0};

}  // namespace

// Sweeps a body from a to b at 0.95 m above his feet, against cars only; a share below 0.999 means
// that one is in the way. Outside a scene nothing blocks.
bool Ped::_car_blocks(Vec2 a, Vec2 b) const {
    if (!in_scene()) return false;
    static const Solid body = Solid::capsule(0.38f, 1.5f);
    const Vec3 from{a.x, position.y + 0.95f, a.y};
    return physics::sweep(body, {{}, from}, {b.x - a.x, 0, b.y - a.y}, C::L_CAR).share < 0.999f;
}

// Measured along the car's own axes, so the margin of 0.8 m lies round its hull however it is
// turned.
bool Ped::_beside_car(const Car& car) const {
    constexpr float STEP = 0.8f;                 // m
    const Vec3 off = position - car.position;
    return std::abs(dot(off, car.fwd())) < car.hull.y + STEP && std::abs(dot(off, car.right())) < car.hull.x + STEP;
}

// While _dg_t runs, the leap moves him and nothing else here is looked at; otherwise he looks for
// a car to leap from. True means that he is leaping, false that he is not, even if he has just
// begun to flee.
bool Ped::_car_dodge(float dt) {
    const Vec2 p = xz(position);
    if (_dg_t > 0) {
        _dg_t -= dt;
        const Vec2 next = p + _dg_v * dt;
        // Each step of the leap is tested again. Where the ground ahead is closed he stays put and
        // the leap is over.
        if (_route_query().segment(p, next)) _stand_at(next);
        else _dg_t = 0;
        _turn_to(heading_of(_dg_v), 14, dt);
        spd = length(_dg_v);
        return true;
    }
    _dg_chk -= dt;
    const Game* const game = _game();
    if (_dg_chk > 0 || !street_role.empty() || aim_t > 0 || !game || !world) return false;
    // The random part spreads the looks, so that a crowd doesn't test all cars in the same step.
    _dg_chk = 0.1f + luck.uniform(0, 0.05f);
    for (const Car* car : alive(game->cars)) {
        const bool pushes_on = car->mode == "player" && car->spd != 0 && !world->is_road(car->position.x, car->position.z);        // even if a wall holds it
        // Off the road even a slow car of the player's scares him, long before the speed test
        // below would count it. He runs and doesn't leap.
        if (pushes_on && civ && flee <= 0 && act != "cower" && _beside_car(*car)) return _flee_from(car->position), false;
        // The sum of both speeds is never less than the length taken below, so this cheap test
        // drops no car that the exact one would keep.
        if (std::abs(car->spd) + std::abs(car->lat) < 4 || car->mode == "wreck" || !drives_on_ground(car->kind)) continue;
        const Vec2 v = xz(C::fwd(car->heading) * car->spd + C::right(car->heading) * car->lat), rel = p - xz(car->position);
        const float s = length(v);
        if (s < 4 || length(rel) > 1.3f * s + 5) continue;
        const Vec2 u = v / s, n = right_of(u);
        // Seen from the car: how far ahead he is, how far beside its line, and the seconds until
        // it reaches him. At 10 m/s and 12 m ahead that is (12 - 2.2) / 10 = 0.98 s, soon enough
        // to leap; but from an "ai" car he leaps only within 4 + 0.5 * 10 = 9 m.
        const float along = dot(rel, u), off = dot(rel, n), until = (along - 2.2f) / s;
        const bool stays = sort == COP && (car->mode == "player" || std::abs(off) > car->hull.x + 0.5f);         // an officer leaps only if he must
        if (stays || along < 1 || std::abs(off) > 2.1f || until > 1.2f || (car->mode == "ai" && along > 4 + 0.5f * s)) continue;
        if (until < 0.12f || (sort != COP && luck.uniform() < 0.2f)) return false;         // too late, or he has not seen it
        // He leaps to the side on which he already stands, away from the car's line. Within 0.25 m
        // of the line chance decides.
        const float side = std::abs(off) <= 0.25f ? (luck.uniform() < 0.5f ? -1.0f : 1.0f) : off < 0 ? -1.0f : 1.0f;
        for (const float way : {side, -side})
            for (const float reach : {3.0f, 2.2f, 1.6f}) {
                // An officer clearly to one side doesn't cross before the car, but makes do with a
                // leap of 1.6 m. Others try both sides, and no leap under 2 m.
                if (sort == COP ? way != side && std::abs(off) > 0.6f : reach < 2) break;
                const Vec2 to = p + n * (way * reach) + u * 0.3f;
                if (!_route_query().segment(p, to) || _car_blocks(p, to)) continue;
                if (civ) _leave_role(), _clear_act();
                chat_with = {};
                pause_t = 0;
                _flee_from(car->position);
                _dg_v = unit(to - p) * LEAP;
                _dg_t = reach / LEAP;
                return true;
            }
        return false;
    }
    return false;
}

// Past a car that stands or drives in his way. Infinite: he waits.
Vec2 Ped::_car_avoid(Vec2 p, Vec2 np, Vec2 goal, float dt) {
    const Vec2 d = unit(np - p), m = right_of(d);
    // The faster he is, the farther he looks: 1.25 m at 1.4 m/s, 2.7 m at 7.2 m/s.
    const float ahead = std::min(0.9f + 0.25f * spd, length(goal - p) + 0.1f);         // what stands behind his goal is in nobody's way
    if (!_car_blocks(p, p + d * ahead)) {
        // _car_wait does two jobs: it keeps the chosen side for a moment after the way is free,
        // and below it adds up the time for which he finds no way.
        _car_wait = std::max(0.0f, _car_wait - dt);
        if (_car_wait <= 0) _car_side = 0;
        return np;
    }
    const float first = _car_side != 0 ? _car_side : luck.uniform() < 0.5f ? 1.0f : -1.0f;
    for (const bool onto_road : {false, true})   // only where the pavement leaves no room
        for (const float side : {first, -first})
            for (const float aside : {0.8f, 1.4f, 2.0f, 3.2f}) {  // the last gets him past a long side
                const Vec2 c = p + m * (side * aside) + d * 0.35f;
                // The first round takes only places that keep him off the road, the second only
                // those that lead onto it. The last sweep looks 0.6 m on from there, or he would
                // step aside and face the car again.
                if (_off_kerb(p, c) != onto_road || !_route_query().segment(p, c) || _car_blocks(p, c) || _car_blocks(c, c + d * 0.6f)) continue;
                if (_car_side * side < 0 && _retreat_on_path(p)) {           // to and fro before it he would get nowhere
                    _car_side = _car_wait = 0;
                    return STANDS;
                }
                _car_side = side;
                _car_wait = 0.4f;
                return p + (c - p) * std::min(1.0f, spd * dt / length(c - p));
            }
    _car_wait += dt;
    // In flight he turns back at once. A walker who has just stepped aside starts from 0.4 s, so
    // he waits about 1.2 s more.
    if (flee > 0 || _car_wait > 1.6f) {
        _car_wait = _car_side = 0;
        _retreat_on_path(p);
    }
    _turn_to(heading_of(goal - p), 4, dt);
    return STANDS;
}

// Even in flight nobody runs from the kerb before a car.
bool Ped::_flee_crossing_blocked(Vec2 p, Vec2 t) {
    _car_chk -= _last_step;
    const Game* const game = _game();
    // Only the step from the pavement onto the road is held up. Whoever is on the road already
    // runs on.
    if (!game || world->is_road(p.x, p.y) || !world->is_road(t.x, t.y)) return false;
    const auto near = [&](const Car* car) {
        const Vec2 at = xz(car->position), way = t - p;
        // The point of his way nearest to the car. The floor of 0.001 keeps the division sound
        // when p and t are the same.
        const float share = std::clamp(dot(at - p, way) / std::max(dot(way, way), 0.001f), 0.0f, 1.0f);
        return car->visible && length(at - p - way * share) < 9;
    };
    bool busy = false;
    for (const Car* car : alive(game->cars)) busy |= near(car);
    if (!busy) return false;
    // Between two tries to turn back, a second apart, he simply stays at the kerb.
    if (_car_chk > 0) return true;
    _car_chk = 1;
    const Vec2 back = path[size_t(_next(-1))] - p, away = p - xz(_flee_src);
    const bool known = somewhere(_flee_src);
    // He doesn't turn back if that leads towards what he flees from: the limit of -0.2 is an angle
    // of about 102 degrees between the way back and the way away.
    if ((!known || dot(back, away) >= -0.2f * length(back) * length(away)) && _retreat_on_path(p)) return false;
    const Vec2 look = known ? away : t - p;
    _face(heading_of(look));
    return true;
}
