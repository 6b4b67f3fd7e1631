/*
 * Takes an officer from his seat in a car out into cover or up to the player, and back into the
 * car. state names the stage: exit and board belong to _by_car, which blends him away from _from,
 * while deploy, approach, cover and back are walked by way of _wish. step runs the timers first,
 * then lets the car, the stroll off duty and a dodge each claim the frame, and only then asks
 * _wish for a place, a speed and whether to aim. _take_cover, _sees_him_from and _shoot share
 * _blind_at and _blocked, so a stopped shot changes where he goes next.
 */
#include "pedestrians/cop.h"

#include "characters/humanoid.h"
#include "city/world.h"
#include "core/game.h"
#include "pedestrians/city_presence.h"
#include "player/player.h"
#include "pose/pose_mod.h"
#include "rules/crime.h"
#include "rules/death.h"
#include "rules/police.h"
#include "vehicles/car.h"

#include "platform/camera.h"
#include "platform/random.h"

#include <algorithm>

namespace {

constexpr float LEFT_BEHIND = 110, OFF_DUTY = 30;            // m
constexpr float GETS_UP = 0.35f, GETS_OUT = 0.55f, GETS_IN = 0.7f;       // s
constexpr float NEAR_DOOR = 2.5f, PATIENCE = 3;  // m, s
constexpr float ARM = 2;                         // m from which he is arrested
constexpr float CHASES_TO = 60;                  // m
constexpr float ROLLS = 2;                       // m/s: nobody steps up to a car that moves
constexpr float LOOKS_EVERY = 0.4f;              // s, for a free line of fire
constexpr int TRIES = 3;                         // shots that something stops before he leaves his cover
constexpr float AIMS_TO = 46, AIMS_FROM = 40;    // m: he goes on aiming a little further than he begins to

Transform upright(Vec3 at, float heading) { return {basis(Vec3{0, heading, 0}), at}; }

}  // namespace

Cop::Cop() {
    sort = COP;
    police = true;
}

Cop* Cop::spawn_from(Game& owner, Car& his, int place, std::string_view kind) {
    car = &his;
    seat = place, side = place == 0 ? 1.0f : -1.0f;
    swat = kind.starts_with("tb_swat");
    hp = swat ? 80 : 55;
    _arm(owner, kind, {.height = luck.uniform(1.78f, 1.86f)}, _gun());
    hum->pose->sitting = true;
    const auto blocked = [&] {                   // by a wall, or a lamp post
        static const Solid chest = Solid::sphere(0.25f);
        return !physics::overlaps(chest, {{}, door_p() + UP * 0.95f}, C::L_WORLD | C::L_PANE | C::L_PROP, 1).empty();
    };
    // door_p reads car and side, so both are set before this. If the other side is blocked too, he
    // keeps the first.
    if (blocked()) {
        side = -side;
        if (blocked()) side = -side;
    }
    _from = his.seat_for(*hum, place);
    set_local(_from);
    heading = his.heading;
    path = {_here(), _here()};
    fire_cd = luck.uniform(0.8f, 1.6f);
    _show_here();
    return this;
}

Vec3 Cop::door_p() const {
    const Car* const his = car.get();
    if (!his) return position;
    const Vec3 at = his->position - his->right() * (1.45f * side) - his->fwd() * 0.15f;
    return {at.x, world->ground_base(at.x, at.z), at.z};
}

void Cop::request_back(bool want, float dt) {
    if (state == "exit" || state == "board") return;
    recall_t = want ? recall_t + dt : 0;
    const bool long_enough = out_t > (swat ? 12.0f : 7.0f) || !car || !game->police.hunts(*car.get());
    // The recall must hold for more than 2.5 s without a break. A car that is still on the hunt
    // also keeps its crew out for 7 s, a swat crew for 12 s.
    if (want && state != "back" && recall_t > 2.5f && long_enough) state = "back", st_t = _door_since = 0;
}

// Too far behind, or dead for long: he is nobody's business any more.
bool Cop::_gone(float far) {
    const bool buried = dead && dead_t > 30 && far > 45;
    // A living officer goes only when he is unseen; a body needs just time and distance.
    const bool left = !dead && far > (_off_duty() ? OFF_DUTY : LEFT_BEHIND) && city_presence_t358::unseen(*world, Camera::current(), position);
    if (!buried && !left) return false;
    game->police.forget(*this);
    return true;
}

void Cop::step(float dt) {
    const float far = length(position - game->player_world_pos());
    if (_gone(far)) return;
    if (!_m195_vary_done && hum->tb && hum->tree) _m195_vary();
    if (dead || brawling()) return _is_struck(dt);
    st_t += dt;
    if (state != "exit") out_t += dt;
    fire_cd -= dt, cover_t -= dt, aim_off_t -= dt;
    _minds_his_car(dt);
    if (_by_car(dt) || _walks_off(dt)) return;
    if (_car_dodge(dt)) {                        // his colleagues come in fast
        hum->strafe = false;
        _aim(false, {}, dt);
        return _follow_place(dt);
    }

    const float flat = length(_player_at() - _here());
    // The limit depends on the last frame's answer: at 43 m he keeps a raised gun up but doesn't
    // raise a lowered one.
    aim_hold = flat < (aim_hold ? AIMS_TO : AIMS_FROM);
    const Wish wish = _wish(flat);
    // _wish may just have put him into board. From then on _by_car moves him, starting at _from,
    // and walking on here would take him away from it.
    if (state == "board" || !in_scene()) return;
    const bool moves = length(wish.to - _here()) > 0.35f && !_on_shore();
    // His own car would be in his way on the last 1.2 m, so there he makes straight for the door,
    // and the car is named to _beside_cars.
    const bool at_door = state == "back" && length(wish.to - _here()) < 1.2f;
    // With the gun up he goes at 0.55 of the speed: 4.2 becomes 2.31 m/s.
    _go(at_door ? wish.to : _round_cars(wish.to), moves ? wish.speed * (wish.aims ? 0.55f : 1) : 0, dt);
    _stand_at(_beside_cars(_here(), at_door ? car.get() : nullptr));

    const Vec2 to_player = _player_at() - _here(), look = wish.aims || wish.watches ? to_player : _v;
    if (length(look) > 0.01f) _turn_to(heading_of(look), 8, dt);
    _show_walk(wish.aims);
    if (wish.aims && aim_off_t <= 0) {
        aim_off_t = luck.uniform(0.8f, 1.3f);
        const float x = luck.uniform(-0.15f, 0.15f), y = luck.uniform(-0.1f, 0.1f), z = luck.uniform(-0.15f, 0.15f);
        aim_off = {x, y, z};
    }
    _aim(wish.aims, aim_off, dt);
    _follow_place(dt);
    const bool may_shoot = game->crime.wanted >= 2 && game->death.wasted_t <= 0 && !game->police.lets_him_listen();
    // watches bars the shot even with the gun up, as when he walks up to the player's stopped car.
    // aim_w must have passed 0.8, so he doesn't fire while he is still raising the gun.
    if (may_shoot && wish.aims && !wish.watches && hum->pose->aim_w > 0.8f && fire_cd <= 0) _shoot(flat);
}

// The player swims, and one more step would be into the sea.
bool Cop::_on_shore() const {
    const Vec2 on = _here() + unit(_player_at() - _here()) * 1.2f;
    return state != "back" && game->player->swim_t >= 0 && world->is_water(on.x, on.y);
}

// Out of his seat and into it again.
bool Cop::_by_car(float) {
    Car* const his = car.get();
    if (state == "exit") {
        // k stays 0 for the first 0.35 s, while the door opens, and reaches 1 at 0.9 s.
        const float k = std::clamp((st_t - GETS_UP) / GETS_OUT, 0.0f, 1.0f);
        Vec3 door = door_p();
        const Vec2 free = _beside_cars(xz(door));        // another one may have stopped right there
        door.x = free.x, door.z = free.y;
        Transform at = blend(_from, upright(door, his ? his->heading : heading), k);
        // The height is done at k = 1/3, after about 0.53 s, when he has gone only a third of the
        // way sideways.
        at.origin.y = lerp(_from.origin.y, door.y, std::min(3 * k, 1.0f));         // he is up before his feet are on the road
        set_local(at);
        heading = his ? his->heading : heading;
        hum->pose->sitting = st_t < GETS_UP + 0.1f;
        _show_here();
        hum->speed = k > 0 && k < 1 ? 1.2f : 0;
        if (his && st_t > 0) his->set_door(0.9f * std::min(st_t / GETS_UP, 1.0f), side > 0 ? 0 : 1);       // it falls shut by itself
        if (k < 1) return true;
        // The times of deploy and cover count from here, and so does out_t, by which request_back
        // measures how long he has been out.
        st_t = cover_t = out_t = 0;
        _face(heading);
        deploy_to = _deploy_point();
        state = game->crime.wanted == 1 ? "approach" : "deploy";
        return true;
    }
    if (state != "board") return false;
    if (!his) {
        state = "back";
        _stand_at(_here()), _face(heading);
        hum->pose->sitting = false;
        return false;
    }
    const float k = std::clamp(st_t / GETS_IN, 0.0f, 1.0f);
    set_local(blend(_from, his->seat_for(*hum, seat), smoothstep(0, 1, k)));
    hum->pose->sitting = k > 0.45f;
    _show_here();
    hum->speed = 0;
    // The sine opens the door to 0.9 halfway, at 0.35 s, and closes it again. The end is set to
    // exactly 0, because a float sine of PI isn't.
    his->set_door(k < 1 ? 0.9f * std::sin(PI * k) : 0, side > 0 ? 0 : 1);
    if (k >= 1) game->police.cop_board(*this);
    return true;
}

// A unit on the hunt calls its crew. Others know by themselves when it is over.
void Cop::_minds_his_car(float dt) {
    const std::string_view mode = car ? std::string_view(car.get()->mode) : "";
    if (mode == "police") return;
    // He forgets a car that the player has taken or that is wrecked, so that he no longer seeks
    // cover behind it.
    if (mode == "player" || mode == "wreck") car = {};
    const bool over = game->crime.wanted == 0;
    request_back(over, dt);
    // When the player is wanted again on the officer's way back, the zero in cover_t lets _wish
    // look anew in this very frame.
    if (state == "back" && !over) state = "cover", cover_t = 0;
}

// He puts his gun away, and goes along the pavement until he is out of sight.
bool Cop::_walks_off(float dt) {
    constexpr float STROLL = 1.4f;               // m/s
    const bool strolls = base_spd > 0;
    // base_spd also remembers whether he strolls already, so gun and walk change only in the frame
    // in which his duty ends or begins again.
    if (_off_duty() != strolls) {
        base_spd = strolls ? 0 : STROLL;
        hum->set_weapon(strolls ? _gun() : "none");
        if (!strolls) flee = 0, _join_nearest_walk();
    }
    if (!_off_duty()) return false;
    hum->strafe = false;
    _aim(false, {}, dt);
    Ped::step(dt);
    return true;
}

Cop::Wish Cop::_wish(float far) {
    const int wanted = game->crime.wanted;
    if (wanted == 0 && state != "back") return {_here()};            // he lowers his gun until he is called
    if (state == "deploy") {
        // The state changes now, but this frame still heads for deploy_to; cover is sought from
        // the next one.
        if (st_t > 0.9f || length(deploy_to - _here()) < 0.3f) state = "cover", cover_t = 0;
        return {deploy_to, 2.6f, st_t > 0.25f && aim_hold};
    }
    if (const Car* const his = game->player->car.get(); his && std::abs(his->spd) < ROLLS && state != "back" && game->police.gets_him_out(*this)) {
        const Vec3 door = his->exit_point();
        return {xz(door), 3.4f, aim_hold, true};
    }
    if (state == "approach") {
        if (wanted >= 2) state = "cover", cover_t = 0;
        return {_player_at(), length(game->player_world_pos() - position) < ARM ? 0 : 3.2f, false, true};
    }
    if (state == "back") {
        const Vec3 door = door_p();
        const float left = length(level(door - position));
        // _door_since follows st_t until he is within 2.5 m, so the difference is his time near
        // the door. If he got near at 10 s, he stops waiting after 13 s and boards from where he
        // stands.
        if (left > NEAR_DOOR) _door_since = st_t;
        const bool squeezes = st_t - _door_since > PATIENCE;     // another car stands before it
        if (left < 0.6f || squeezes) {
            state = "board", st_t = 0;
            _from = upright(squeezes ? position : door, car.get()->heading);
            // step returns before _aim once he boards, so the gun's pose is cleared here.
            hum->pose->aim_w = 0, hum->pose->aim_point = NOWHERE;
            hum->strafe = false;
        }
        return {xz(door), 4.6f, false};
    }
    if (wanted == 1) state = "approach";
    // Two limits keep him from wavering: he sets out beyond 24 m and goes on until he is within 16
    // m.
    pursue = game->player_on_foot() && far > (pursue ? 16 : 24) && far < CHASES_TO;
    if (pursue) {
        // cover_t paces the sight ray here; between two looks the old _blind counts.
        if (cover_t <= 0) cover_t = LOOKS_EVERY, _blind = !_sees_him_from(_here());
        return {_player_at(), 3.4f, aim_hold && !_blind};
    }
    if (cover_t <= 0) _take_cover();
    return {cover, 4.2f, aim_hold && !_blind};
}

Vec2 Cop::_deploy_point() const {
    const Car* const his = car.get();
    if (!his) return _here();
    // Seat 0 goes 0.3 hull.y ahead of the car's middle, any other 0.45 hull.y behind it, so that
    // driver and partner don't share a spot.
    const float aside = (his->hull.x + luck.uniform(1.3f, 1.8f)) * side, along = his->hull.y * 0.5f * (seat == 0 ? 0.6f : -0.9f);
    const Vec3 at = his->position - his->right() * aside + his->fwd() * along;
    if (world->is_walkable(at.x, at.z)) return xz(at);
    const Vec3 door = door_p();
    return xz(door);
}

bool Cop::_sees_him_from(Vec2 at) const {
    // Within 0.5 m of the place where a shot was stopped the answer is no without a ray, until
    // _shoot clears or moves that mark.
    if (length(at - _blind_at) < 0.5f) return false;
    const Hit hit = physics::ray({at.x, world->ground_base(at.x, at.y) + 1.45f, at.y}, game->player_world_pos() + UP * 1.1f, C::L_WORLD | C::L_CAR);
    // The player's own car doesn't count as an obstacle, or nobody would see him at the wheel.
    return !hit || hit.body == game->player->car.get();
}

// Behind his car, where it stops a bullet, and not where his partner is. Who can't shoot from there comes out, as near as he must.
void Cop::_take_cover() {
    const Vec2 here = _here(), target = _player_at();
    // _blind begins as true, so without a car, or with no walkable place around it, the lines
    // after the loop decide.
    cover_t = 2, cover = here, _blind = true;
    float least = 1e9f;
    if (const Car* const his = _blocked < TRIES ? car.get() : nullptr) {
        const float mx = his->hull.x + 0.75f, mz = his->hull.y + 0.7f;
        for (const float side : {1.0f, -1.0f})
            for (const Vec2 place : {Vec2{side * mx, 0.75f * his->hull.y}, {side * mx, 0}, {side * mx, -0.75f * his->hull.y}, {0.55f * his->hull.x, side * mz}, {-0.55f * his->hull.x, side * mz}}) {
                const Vec3 at = his->position - his->right() * place.x + his->fwd() * place.y;
                const Vec2 q = xz(at);
                if (!world->is_walkable(q.x, q.y)) continue;
                const bool sees = _sees_him_from(q);
                // The lowest score wins. A place with a view, 4 m away and 1.5 m farther from the
                // player than the car's middle, gets 0.6 - 1.35 = -0.75; without the view it gets
                // 5.25. A view is thus worth 40 m of walking.
                float score = (sees ? 0 : 6) + 0.15f * length(q - here) - 0.9f * std::clamp(length(q - target) - length(xz(his->position) - target), -2.0f, 2.0f);
                for (const Ped* other : alive(game->peds))
                    if (other != this && other->sort == COP && length(static_cast<const Cop*>(other)->cover - q) < 1.3f) score += 3;
                if (score < least) least = score, cover = q, _blind = !sees;
            }
    }
    // Beyond 60 m he keeps a blind cover rather than come out.
    if (!_blind || length(here - target) > CHASES_TO) return;
    if (_sees_him_from(here)) return void((cover = here, _blind = false));
    // He comes out to a point 1.5 m from the player, which is within ARM, and looks again after
    // 0.4 s instead of 2.
    cover_t = LOOKS_EVERY, cover = target + unit(here - target) * (ARM - 0.5f);
}

void Cop::_shoot(float far) {
    const bool moves = length(_v) > 0.1f;
    // At 20 m he has 0.7 - 0.44 = 0.26 when he stands and 0.15 when he moves. The clamp gives 0.6
    // up to 4.5 m and 0.12 from about 26 m, before the two factors.
    const float chance = std::clamp(0.7f - far / 45, 0.12f, 0.6f) * (moves ? 0.6f : 1) * (swat ? 0.75f : 1);
    if (!_fire({_gun(), -1, chance, 10, 7, 0.3f})) {
        // The zero in cover_t makes him look anew in the next frame. With the third stopped shot
        // in a row _blocked reaches TRIES, and _take_cover no longer considers the car.
        fire_cd = LOOKS_EVERY, cover_t = 0, _blind_at = _here(), ++_blocked;
        return;
    }
    _blind_at = NO_PLACE, _blocked = 0;
    fire_cd = luck.uniform(0.55f, 1.15f);
    // Swat officers fire in threes: two pauses of 0.11 to 0.15 s, then one of 0.7 to 1.1 s.
    if (swat) fire_cd = ++burst % 3 == 0 ? luck.uniform(0.7f, 1.1f) : luck.uniform(0.11f, 0.15f);
}
