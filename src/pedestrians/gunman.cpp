/*
 * Moves an armed person around vehicles on the ground plan, points his gun at the player and
 * settles where each shot ends. _arm has to come first, for the other methods use the game, world
 * and humanoid it sets without checking them. _round_cars picks the next point of a way, and _go
 * takes one step towards a point and leaves the speed really made in _v, which the next _go and
 * _show_walk read. _fire adds recoil to the pose, and _aim lets it fade again. Questions about
 * metal are answered in a vehicle's own frame, where its hull is an upright rectangle.
 */
#include "pedestrians/gunman.h"

#include "characters/humanoid.h"
#include "city/world.h"
#include "core/game.h"
#include "core/sfx.h"
#include "effects/fx.h"
#include "pedestrians/ped_route.h"
#include "player/player.h"
#include "pose/pose_mod.h"
#include "vehicles/car.h"

#include "platform/print.h"
#include "platform/random.h"
#include "platform/run.h"

#include <algorithm>
#include <array>

namespace {

constexpr float ELBOW_ROOM = 0.3f;               // m kept from metal on the way past it
constexpr float ROUND = 0.75f;                   // m from a corner that he goes round
constexpr Vec2 CORNERS[] = {{1, 1}, {-1, 1}, {1, -1}, {-1, -1}};
constexpr float CHEST = 1.1f, SHOT_HEARD = 60;   // m
constexpr float THROUGH_METAL = 4;               // hit points

// The ground plan as seen from a vehicle: x to its left, y to its nose.
Vec2 to_car(const Car& car, Vec2 at) {
    // At heading 0, ahead is (0, 1) and an offset of (2, 3) stays (2, 3). At a quarter turn, ahead
    // is (1, 0), and a point 3 m along the world's x becomes (0, 3), right before the nose.
    const Vec2 off = at - xz(car.position), ahead{std::sin(car.heading), std::cos(car.heading)};
    return {off.x * ahead.y - off.y * ahead.x, dot(off, ahead)};
}

Vec2 from_car(const Car& car, Vec2 at) {
    // The inverse of to_car; both must keep the same sign for left, or points put beside a vehicle
    // would land on its other side.
    const Vec2 ahead{std::sin(car.heading), std::cos(car.heading)};
    return xz(car.position) + left_of(ahead) * at.x + ahead * at.y;
}

bool inside(const Car& car, Vec2 local, float margin) {
    // The hull is measured from the middle, so it holds half the width and half the length. A
    // point exactly on the margin counts as outside.
    return std::abs(local.x) < car.hull.x + margin && std::abs(local.y) < car.hull.y + margin;
}

// The share of the way at which it enters the vehicle; above 1: never.
float meets(const Car& car, Vec2 from, Vec2 to, float margin) {
    // Both ends go into the vehicle's frame once, and the points between are then plain blends of
    // the two. Eleven of them are tested, on a 6 m way one every 0.5 m. The ends themselves are
    // not, so somebody who already touches the margin can still walk away from it.
    const Vec2 a = to_car(car, from), b = to_car(car, to);
    constexpr int SAMPLES = 12;
    for (int k = 1; k < SAMPLES; ++k)
        if (const float part = float(k) / SAMPLES; inside(car, lerp(a, b, part), margin)) return part;
    return 2;
}

// A step past a planter or a wall, by the least turn, and on along the side that he has chosen.
Vec2 along(PedRoute& route, Vec2 from, Vec2 way, Vec2 went, float pace) {
    // Stays zero if no turn is free, and then he remains where he is.
    Vec2 best;
    float least = 1e9f;
    for (const float turn : {0.4f, -0.4f, 0.8f, -0.8f, 1.2f, -1.2f, 1.6f, -1.6f}) {
        const Vec2 dir = way * std::cos(turn) + right_of(way) * std::sin(turn);
        // Having gone the same way counts for up to 1.2 rad of turn. If he last went at -0.8, that
        // turn costs 0.8 - 1.2 = -0.4, while 0.4 to the other side costs about -0.03, so he does
        // not waver between the two sides.
        const float cost = std::abs(turn) - 1.2f * dot(dir, unit(went));
        if (cost < least && route.segment(from, from + dir * 0.3f)) least = cost, best = dir;
    }
    return from + best * pace;
}

}  // namespace

void Gunman::_arm(Game& owner, std::string_view kind, const CharacterOpts& opts, std::string_view weapon) {
    game = &owner;
    world = owner.world;
    ht = opts.height;
    hum = add<Humanoid>("Humanoid")->setup(kind, opts);
    hum->give_weapons();
    hum->set_weapon(weapon);
    // He has no walk of his own as Ped::setup_as gives one; _go is told the speed at each call.
    base_spd = spd = 0;
}

Vec2 Gunman::_player_at() const {
    const Vec3 at = game->player_world_pos();
    return xz(at);
}

Vec2 Gunman::_round_cars(Vec2 to) const {
    const Vec2 from = _here();
    const float reach = length(to - from) + 4;
    const Car* in_way = nullptr;
    // Lies between the largest share that meets can find, 11/12, and its 2 for never, so only a
    // vehicle really in the way is taken.
    float first = 1.5f;
    for (const Car* car : alive(game->cars)) {
        // More than 2 m higher or lower is another level, which does not bar his way.
        if (length(xz(car->position) - from) > reach || std::abs(car->position.y - position.y) > 2) continue;
        if (const float part = meets(*car, from, to, ELBOW_ROOM); part < first) first = part, in_way = car;
    }
    if (!in_way) return to;
    std::array<Vec2, 4> corners;
    std::transform(std::begin(CORNERS), std::end(CORNERS), corners.begin(), [&](Vec2 out) { return from_car(*in_way, out * (in_way->hull + Vec2{ROUND, ROUND})); });
    // Asks for 0.25 m where the search above asked for 0.3, so a line that just grazes the margin
    // is not refused. The corners lie 0.75 m out and are well clear of both.
    const auto free = [&](Vec2 a, Vec2 b) { return meets(*in_way, a, b, ELBOW_ROOM - 0.05f) > 1; };
    const auto on = [&](Vec2 corner) {           // m from there, round a second one if need be
        if (free(corner, to)) return length(to - corner);
        // A corner from which no way leads on keeps this cost, and so can never beat the equal
        // starting value of the choice below.
        float least = 1e9f;
        for (const Vec2 next : corners)
            if (free(corner, next) && free(next, to)) least = std::min(least, length(next - corner) + length(to - next));
        return least;
    };
    Vec2 best = to;
    float least = 1e9f;
    for (const Vec2 corner : corners) {
        // The corner he has reached is left out, or he would choose it again and stand there. If
        // no corner will do, he gets his goal back unchanged.
        if (length(corner - from) < 0.1f || !free(from, corner) || !world->is_walkable(corner.x, corner.y)) continue;
        if (const float far = length(corner - from) + on(corner); far < least) least = far, best = corner;
    }
    return best;
}

// Out of metal by the shortest way; where two vehicles stand close, sideways between them rather than back into the first.
Vec2 Gunman::_beside_cars(Vec2 at, const Car* his) {
    constexpr float BODY = 0.42f, SIDEWAYS = 0.27f, STEP = 0.6f;         // m
    std::vector<const Car*> near;
    // Vehicles within 3 m are enough, but all of them count for every place tried, so that he does
    // not step out of one into the next.
    for (const Car* car : alive(game->cars))
        if (car != his && std::abs(car->position.y - position.y) < 2 && inside(*car, to_car(*car, at), 3)) near.push_back(car);
    const auto free = [&](Vec2 place, float margin) {
        return std::none_of(near.begin(), near.end(), [&](const Car* car) { return inside(*car, to_car(*car, place), margin); });
    };
    if (free(at, BODY)) return at;
    const auto beside = [&](float margin) {
        std::vector<std::pair<float, Vec2>> places;
        for (const Car* car : near) {
            // The extra hundredth puts the place about 4 mm beyond a margin of 0.42 m, so rounding
            // cannot leave it inside.
            const Vec2 local = to_car(*car, at), edge = car->hull + Vec2{margin, margin} * 1.01f;
            for (const Vec2 place : {Vec2{edge.x, local.y}, {-edge.x, local.y}, {local.x, edge.y}, {local.x, -edge.y}})
                if (const Vec2 there = from_car(*car, place); free(there, margin)) places.push_back({length(there - at), there});
        }
        std::sort(places.begin(), places.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
        // The places are sorted by distance, so the first one clear of walls is also the nearest.
        const auto found = std::find_if(places.begin(), places.end(), [&](const auto& place) { return _route_query().clear(place.second); });
        return found == places.end() ? at : found->second;
    };
    // Full room is taken only if it is less than 0.6 m away. In the middle of a 0.7 m gap he has
    // 0.35 m on each side: too little for 0.42, enough for 0.27, so he stays instead of jumping
    // out to the far side of a vehicle.
    if (const Vec2 apart = beside(BODY); apart != at && length(apart - at) < STEP) return apart;
    return free(at, SIDEWAYS) ? at : beside(SIDEWAYS);
}

void Gunman::_is_struck(float dt) {
    hum->pose->aim_w = 0;
    hum->pose->sitting = false;
    Ped::step(dt);
    // Comes after Ped::step, which may have moved him. While he is dead, limp or in the air he is
    // not shifted.
    if (!dead && !hum->ragdoll && air_y <= 0) _stand_at(_beside_cars(_here()));
}

// Who gets no further, between a planter and a parked car say, goes somewhere else for a moment.
Vec2 Gunman::_out_of_nook(Vec2 to, float dt) {
    constexpr float NO_STEP = 0.8f, PATIENCE = 1.5f, ASIDE = 2.5f;          // m, s, m
    constexpr int TRIES = 12;
    const Vec2 here = _here();
    if ((_aside_t -= dt) > 0) return _aside;
    // The clock starts anew once he is 0.8 m from where it last did. Whoever makes less than that
    // in 1.5 s, about 0.53 m/s, counts as stuck.
    if (length(here - _held_at) > NO_STEP) _held_at = here, _held_t = 0;
    if ((_held_t += dt) < PATIENCE) return to;
    // Also when all twelve tries fail, so the next attempt waits another 1.5 s and does not come
    // in every frame.
    _held_t = 0;
    for (int k = 0; k < TRIES; ++k) {
        const float turn = luck.uniform(0, 2 * PI);
        _aside = here + Vec2{std::sin(turn), std::cos(turn)} * ASIDE;
        if (!_route_query().segment(here, _aside)) continue;
        _aside_t = PATIENCE;
        return _aside;
    }
    return to;
}

// Nobody stands in his partner.
Vec2 Gunman::_apart(Vec2 at) const {
    constexpr float SHOULDERS = 1.1f;            // m, or one blow would strike both
    for (const Ped* one : alive(game->peds)) {
        if (one == this || one->dead || (one->sort != COP && one->sort != GANGSTER)) continue;
        const Vec2 off = at - xz(one->position);
        const float far = length(off);
        // He makes up half of what is lacking and leaves the other half to his partner: at 0.7 m
        // he moves 0.2. On the very same spot the ids send the two to opposite sides.
        if (far < SHOULDERS) at += (far > 0.01f ? off / far : Vec2{id > one->id ? 1.0f : -1.0f, 0}) * ((SHOULDERS - far) / 2);
    }
    return at;
}

void Gunman::_go(Vec2 to, float speed, float dt) {
    const Vec2 from = _here();
    // Standing still on purpose must not count as being stuck.
    if (speed > 0) to = _out_of_nook(to, dt);
    const Vec2 way = to - from;
    Vec2 at = from;
    if (const float far = length(way); speed > 0 && far > 0.01f && dt > 0) {
        // Never further than the goal, or he would swing to and fro across it.
        const float pace = std::min(speed * dt, far);
        at = _route_query().step(from, to, pace);
        if (at == from) at = along(_route_query(), from, way / far, _v, pace);
    }
    // The push is dropped where something solid lies between, so a partner cannot shove him
    // through a wall.
    if (const Vec2 apart = _apart(at); apart != at && _route_query().segment(at, apart)) at = apart;
    spd = std::max(speed, 1.0f);
    _stand_at(at);
    // Taken from the way covered, not the speed asked for: against a wall it is zero and the legs
    // stand still.
    _v = dt > 0 ? (at - from) / dt : Vec2{};
}

void Gunman::_aim(bool on, Vec3 off, float dt) {
    PoseMod& pose = *hum->pose;
    pose.aim_w = approach(pose.aim_w, on ? 1 : 0, 5 * dt);
    pose.aim_point = on ? game->player_world_pos() + UP * 1.2f + off : NOWHERE;
    // Left alone when he stops aiming, so the arm keeps its last direction while the weight fades.
    if (on) pose.aim_dir = unit(pose.aim_point - position);
    pose.kick = approach(pose.kick, 0, 8 * dt);
    pose.shoulder = approach(pose.shoulder, 0, 30 * dt);
}

void Gunman::_show_walk(bool aims) {
    hum->strafe = aims && length(_v) > 0.1f;
    const Vec2 ahead{std::sin(heading), std::cos(heading)};
    hum->move_local = {dot(_v, right_of(ahead)), dot(_v, ahead)};
}

bool Gunman::_fire(const Fire& with) {
    Player& player = *game->player;
    const Node* const muzzle = hum->muzzle();
    const Vec3 from = muzzle ? muzzle->world_place().origin : position + UP * 1.45f + C::fwd(heading) * 0.55f;
    const Vec3 target = game->player_world_pos() + UP * CHEST, dir = unit(target - from);
    // At the door he is still a target on foot: the hit goes to him, and the vehicle stops the ray
    // like any other.
    Car* const his = player.at_door() ? nullptr : player.car.get();
    // Comes before recoil, noise and tracer, so a barred shot leaves no trace and the caller
    // learns of it by false.
    if (const Hit hit = physics::ray(from, target, C::L_WORLD | C::L_CAR); hit && hit.body != his) return false;

    hum->pose->kick = std::min(hum->pose->kick + 1, 2.0f);
    hum->pose->shoulder = std::min(hum->pose->shoulder + 2, 8.0f);
    // A chance of 0.5 falls to 0.3 against somebody who runs faster than 4 m/s.
    const float running = !his && length(player.velocity) > 4 ? 0.6f : 1;
    const bool hits = luck.uniform() < with.chance * running;
    const float side = luck.uniform(-1.3f, 1.3f), high = luck.uniform(-0.6f, 1), beyond = luck.uniform(2, 7);
    // A miss passes up to 1.3 m to the side and ends 2 to 7 m behind him, so the tracer is seen to
    // go by.
    const Vec3 end = hits ? target : target + unit(cross(dir, UP)) * side + UP * high + dir * beyond;
    if (FX* const fx = game->fx) {
        fx->muzzle(muzzle ? muzzle->world_place() : Transform{basis(shortest_turn({0, 0, 1}, dir)), from}, false, 1, muzzle);
        fx->tracer(from, end, with.gun);
    }
    if (Sfx::I) Sfx::I->gun(with.gun, from, with.db);
    run_from(from, SHOT_HEARD);
    static const bool told = run::option("--sim=").has_value();
    static int shots = 0;
    if (told && sort == COP && ++shots % 10 == 0) say("COPSHOT from=(%.1f, %.1f, %.1f) mz=%s ok=%s", double(from.x), double(from.y), double(from.z), muzzle ? "true" : "false", hits ? "true" : "false");
    if (!hits) return true;
    if (!his) return player.bullet_hit(from, with.damage), true;
    his->damage(with.car_damage, "bullet", with.gun);
    // The vehicle takes its damage at every hit, the driver only at a share of them: with 0.25 one
    // hit in four costs him 4 points. At the default of 0 none does.
    if (luck.uniform() < with.through) player.damage(THROUGH_METAL, dir);
    return true;
}
