/*
 * Runs a gang member on foot, who strolls round his home until somebody provokes him and then
 * fights the player from behind cars. Each step takes the first state that applies: struck or
 * brawling, riding with or following the player, a fist fight with a rival gang, and only then the
 * gunfight or the stroll. The last two merely name a goal and a pace, and step() turns these into
 * walking, aiming, crouching and shooting. Hostility spreads through the crew in alert(), and the
 * crew's chosen covers are compared so that friends spread out.
 */
#include "pedestrians/gangster.h"

#include "characters/humanoid.h"
#include "city/world.h"
#include "core/game.h"
#include "frontend/hud.h"
#include "pedestrians/ped_route.h"
#include "player/player.h"
#include "pose/pose_mod.h"
#include "rules/death.h"
#include "vehicles/car.h"

#include "platform/print.h"
#include "platform/random.h"
#include "platform/scene.h"

#include <algorithm>

namespace {

// The limits lie inside one another: at 75 m he gives up, at 50 m he runs closer without aiming,
// and at 30 m he comes closer with his gun raised, at 3 m/s instead of 5.
constexpr float TOO_NEAR = 9, LETS_GO = 70, AIMS = 45;       // m
constexpr float IS_BACK = 60;                    // m: then he whom he has let go is there again, and not just he himself who strolls to and fro
constexpr float CLOSES_IN = 20, BACKS_OFF = 5.5f;            // m
constexpr float CAR_LENGTH = 3, TAKEN = 8;       // m, m: behind a car where a friend is; how much farther he rather goes
constexpr float PEEKS = 0.7f, STEPS_OUT = 1.6f;  // m/s: over what covers him, and round its corner
constexpr float BEEF = 8, BEEF_WITHIN = 8.5f, BEEF_PAUSE = 18;           // s, m, s

// Whatever else the player holds counts as a weapon.
bool armed(const Player& player) { return player.weapon() != "none" && player.weapon() != "phone"; }

// The other gang's fists are no reason to turn on the player.
bool struck_by_rival(const Gangster& one) {
    // The cast gives null when the player, somebody else or nobody at all hurt him last, and then
    // the answer is no.
    const Gangster* const who = dynamic_cast<const Gangster*>(one.last_hurt_by.get());
    return who && who->gang != one.gang;
}

}  // namespace

// The search for rivals relies on this mark when it casts a pedestrian to a gangster without a
// further check.
Gangster::Gangster() { sort = GANGSTER; }

Gangster* Gangster::spawn_at(Game& owner, Vec3 at, std::string_view kind, const CharacterOpts& opts, std::string_view weapon, std::string_view of) {
    gang = of, gun = weapon;
    _arm(owner, kind, opts, weapon);
    hp = max_hp;
    home = wgoal = xz(at);
    _stand_at(home);
    _face(luck.uniform(0, 2 * PI));
    // Both ends are the same point: he has no walk of his own and keeps to his home.
    path = {home, home};
    // A random start keeps a crew from firing its first shots all at once.
    fire_cd = luck.uniform(0.6f, 1.8f);
    _show_here();
    return this;
}

void Gangster::alert() {
    if (escort || hostile) return;               // his crew knows already
    // The others are switched directly and not through their own alert(), so the call doesn't go
    // round in circles and the message appears once. Each gets his own delay before the first
    // shot.
    for (Gangster* one : alive(crew))
        if (!one->dead && !one->hostile && !one->escort) one->hostile = true, one->fire_cd = luck.uniform(0.4f, 1.4f);
    hostile = true, _let_go = false;
    if (!mission && game->hud) game->hud->note(format("%s don't like you on their turf!", gang.c_str()), 2.5f);
}

// Any fright within 25 m makes him hostile instead of making him run, whoever caused it.
void Gangster::scare(Vec3 from, bool) {
    if (!dead && length(from - position) < 25) alert();
}

void Gangster::step(float dt) {
    if (!_m195_vary_done && hum->tb && hum->tree) _m195_vary();
    const float far = length(_player_at() - _here());
    // Lost health keeps this true long after the blow, so the distance in the next line decides.
    // Once he has let the player go beyond 70 m, a wounded man stays calm at 65 m and turns
    // hostile again only below 60 m.
    const bool harmed = !dead && (brawling() || hp < max_hp) && !struck_by_rival(*this);
    if (harmed && !hostile && (mission || far < (_let_go ? IS_BACK : LETS_GO))) alert();       // farther off he would calm down at once, and warn again
    if (dead || brawling()) return _is_struck(dt);
    // Somebody in a car, or getting in or out, has to finish that here even without a mission. On
    // foot and without one, an escort goes on to the ordinary steps below.
    if (escort && (mission || _ride != WALKS)) return _escort_step(dt);
    _m195_punch_tick(dt);
    fire_cd -= dt;
    // When this is true the fist fight has already moved him, and only his place remains to be
    // updated.
    if (!hostile && !mission && !escort && _rival_tick(dt)) return _follow_place(dt);

    if (!hostile && far < TOO_NEAR && game->player_on_foot() && armed(*game->player)) alert();
    if (hostile && !mission && far > LETS_GO) hostile = false, _let_go = true;
    // While he reacts to a hit he neither walks, changes his crouch nor shoots.
    const bool fights = hostile && far < LETS_GO, aims = fights && far < AIMS, struck = hum->is_hit_reacting();
    const Tactic now = fights ? _tactical(far, dt) : _wander(dt);
    const bool moves = !struck && length(now.to - _here()) > 0.4f;
    // The goal is led round cars first, and the place that he reaches is then pushed out of any
    // car, as a detour alone doesn't keep him from ending up inside one.
    _go(_round_cars(now.to), moves ? now.speed * (aims ? 0.6f : 1) : 0, dt);
    _stand_at(_beside_cars(_here()));

    const Vec2 look = aims ? _player_at() - _here() : _v;
    if (length(look) > 0.01f) _turn_to(heading_of(look), 7, dt);
    _show_walk(aims);
    _aim(aims, {}, dt);
    _follow_place(dt);
    if (!struck) _crouch(hostile && _has_cover && length(cover - _here()) < 1.35f, now.peeks, dt);
    // He fires only once the gun is nearly raised, or the shot would leave a lowered arm, and not
    // while the player's death is being shown.
    if (aims && !struck && hum->pose->aim_w > 0.8f && fire_cd <= 0 && game->death.wasted_t <= 0) _shoot(far);
}

// Goes from walking through getting in, sitting and getting out back to walking. True means that
// it has placed him for this frame, so the caller must not walk him as well.
bool Gangster::_ride_along(float dt) {
    constexpr int SEAT = 1;                      // beside the driver
    constexpr float IN = 1.3f, OUT = 0.8f, STOPS = 2;        // s, s, m/s
    constexpr float AT_DOOR = 0.9f, BESIDE = 8, PATIENCE = 4;            // m, m, s: then he gets in wherever he stands
    const Player& player = *game->player;
    Car* const his = player.car.get();
    // The place where he is now becomes the start of the blend, so even when he breaks off halfway
    // he moves on without a jump.
    const auto begin = [&](auto next) { _ride = next, _ride_t = 0, _ride_from = world_place(); };
    _ride_t += dt;
    if (_ride == WALKS) {
        const bool near = his && length(level(his->position - position)) < BESIDE && std::abs(his->spd) < STOPS;
        // The waiting time counts only while the car stands near. It starts over as soon as the
        // car rolls on, so a passing car can't pull him in from afar.
        if (!near) _ride_t = 0;
        if (!near || (length(level(his->exit_point(SEAT) - position)) > AT_DOOR && _ride_t < PATIENCE)) return false;
        _rides_in = his, _trail.clear();
        begin(GETS_IN);
    }
    Car* const car = _rides_in.get();
    // He keeps his seat only in the car that the player is in now. If the player leaves or changes
    // it, or the car is gone, the next line gets him out, even in the middle of getting in.
    const bool stays = car && car == his && (mission || std::abs(car->spd) > STOPS);
    if (_ride != GETS_OUT && !stays) begin(GETS_OUT);
    const float k = std::clamp(_ride_t / (_ride == GETS_OUT ? OUT : IN), 0.0f, 1.0f);
    if (_ride == GETS_OUT) {
        // Without a car there is no door, and he comes to the ground where he is.
        const Vec3 door = car ? car->exit_point(SEAT) : position;
        const float yaw = car ? car->heading - PI / 2 : heading;
        set_world(blend(_ride_from, {basis(Vec3{0, yaw, 0}), {door.x, world->ground_base(door.x, door.z), door.z}}, smoothstep(0, 1, k)));
        heading = yaw;
    } else {
        set_world(_ride == SITS ? car->seat_for(*hum, SEAT) : blend(_ride_from, car->seat_for(*hum, SEAT), smoothstep(0, 1, k)));
        heading = car->heading;
    }
    // The pose changes on the way: about 0.6 s into getting in, and 0.24 s into getting out.
    hum->pose->sitting = _ride == GETS_OUT ? k < 0.3f : _ride == SITS || k > 0.45f;
    hum->speed = 0;
    // The door swings open to 0.9 at half time and closes again. The end is set to a plain 0, as
    // the sine of a rounded PI isn't exactly that.
    if (car && _ride != SITS) car->set_door(k < 1 ? 0.9f * std::sin(PI * k) : 0, SEAT);
    if (k >= 1 && _ride == GETS_IN) _ride = SITS;
    if (k >= 1 && _ride == GETS_OUT) {
        _stand_at(_here()), _face(heading);
        // The place where he got out becomes his home, or he would stroll back to the old one.
        _ride = WALKS, _rides_in = {}, home = wgoal = _here();
    }
    _show_here();
    return true;
}

void Gangster::_escort_step(float dt) {
    if (_ride_along(dt)) return;
    const Player& player = *game->player;
    if (const Car* const his = player.car.get()) {           // to the free seat
        const Vec3 door = his->exit_point(1);
        const float far = length(level(door - position));
        // The pace falls with the distance: 6 m/s from 3.75 m on, 3.2 m/s at 2 m, never below 1.6
        // so that he does arrive.
        _go(_round_cars(xz(door)), std::clamp(far * 1.6f, 1.6f, 6.0f), dt);
        if (length(_v) > 0.3f) _turn_to(heading_of(_v), 6, dt);
        _show_walk(false);
        _aim(false, {}, dt);
        return _follow_place(dt);
    }
    // He goes where the player went, so that no corner holds him, and is at his side once he has caught up.
    constexpr float STRIDE = 1, SIDE_BY_SIDE = 5;            // m
    const Vec3 beside = player.position - C::right(player.heading) * 1.6f - C::fwd(player.heading) * 1.2f;
    const float far = length(level(beside - position));
    if (_trail.empty() || length(_player_at() - _trail.back()) > STRIDE) _trail.push_back(_player_at());
    // Looks from the newest point back for one that he stands at and drops it with all the older
    // ones, so a loop that the player walked is cut short. The newest point is never dropped, and
    // the trail therefore has a front below.
    for (size_t k = _trail.size() - 1; k > 0; --k)
        if (length(_trail[k - 1] - _here()) < STRIDE) _trail.erase(_trail.begin(), _trail.begin() + std::ptrdiff_t(k)), k = 1;
    const Vec2 to = far < SIDE_BY_SIDE ? xz(beside) : _trail.front();
    _go(_round_cars(to), far < 0.6f ? 0 : std::clamp(far * 1.6f, 1.2f, 7.0f), dt);
    const Vec2 look = length(_v) > 0.3f ? _v : _player_at() - _here();
    _turn_to(heading_of(look), 6, dt);
    _show_walk(false);
    _aim(false, {}, dt);
    _follow_place(dt);
}

Gangster::Tactic Gangster::_wander(float dt) {
    wander_t -= dt;
    if (wander_t <= 0) {
        wander_t = luck.uniform(4, 10);
        // If all six tries are blocked, the last goal stays and the walking has to cope with it.
        for (int tries = 0; tries < 6; ++tries) {            // somewhere that he can go to
            const float x = luck.uniform(-3, 3), z = luck.uniform(-3, 3);
            wgoal = home + Vec2{x, z};
            if (_route_query().segment(_here(), wgoal)) break;
        }
    }
    return {wgoal, 1};
}

// Closes in from afar, keeps his distance, and otherwise moves from cover to cover and looks out of it.
Gangster::Tactic Gangster::_tactical(float far, float dt) {
    // Runs down at every distance, so when he comes back into the middle range he usually picks a
    // new cover at once.
    cover_t -= dt;
    const Vec2 him = _player_at();
    if (far > CLOSES_IN) return {him, 5};
    if (far < BACKS_OFF) {
        Vec2 away = _here() - him;
        // Standing nearly on top of the player gives no direction to back off in, so his own
        // heading supplies one.
        if (length(away) < 0.2f) away = {std::cos(heading), -std::sin(heading)};
        return {_here() + unit(away) * 4, 3.2f};
    }
    if (cover_t <= 0 || !_has_cover) {
        cover_t = luck.uniform(1.6f, 2.6f);
        if (luck.uniform() < 0.35f) flank_s = -flank_s;
        cover = _pick_cover(), _has_cover = true;
    }
    const bool there = length(cover - _here()) < 1.15f;
    // The beat comes from a common clock in slots of 1.1 s, so he looks out in every other slot,
    // and others who are at their cover do so at the same time.
    if (there && scene::clock_us() / 1'100'000 % 2 == 0) return {_peek_at, _peek_pace, true};
    return {cover, there ? 0.0f : 4.6f};
}

// Just behind a vehicle, as the player sees it.
Vec2 Gangster::_pick_cover() {
    const Vec2 me = _here(), him = _player_at();
    Vec2 best;
    float least = 1e9f;
    for (const Car* car : alive(game->cars)) {
        const Vec2 at = xz(car->position);
        // The player's own car is no cover from him, and from a car at the player's very place no
        // direction could be worked out.
        if (car == game->player->car.get() || length(at - me) > 22 || length(at - him) < 0.4f) continue;
        const Vec2 away = unit(at - him), ahead = xz(car->fwd());
        const float along = std::abs(dot(away, ahead)), across = std::abs(away.x * ahead.y - away.y * ahead.x);
        // The distance from the car's middle to its edge in that direction, taken as a box, and
        // 0.55 m more. Seen lengthwise, with half a length of 2.2 m, the sides give a huge value
        // and the end wins: 2.75 m. The lower limit of 0.01 avoids a division by zero.
        const Vec2 q = at + away * (std::min(car->hull.y / std::max(along, 0.01f), std::max(car->hull.x, 1.0f) / std::max(across, 0.01f)) + 0.55f);
        if (!world->is_walkable(q.x, q.y)) continue;
        // The way there in metres, and 6 m more for a car that isn't on his side of the player, so
        // that he doesn't run past him to hide.
        float score = length(q - me) + (dot(away, unit(me - him)) <= 0.15f ? 6.0f : 0.0f);
        for (const Gangster* one : alive(crew)) score += one != this && one->_has_cover && length(one->cover - q) < CAR_LENGTH ? TAKEN : 0;
        if (score < least) least = score, best = q;
    }
    return _corner(least < 1e9f ? best : _flank());
}

// Over a low car he shoots where he stands. Behind a van he waits by the corner, from which a step aside is enough.
Vec2 Gangster::_corner(Vec2 behind) {
    // Tries the middle first and then ever farther to both sides, so the first free line is also
    // the shortest step.
    constexpr float ASIDE[] = {0, 0.6f, -0.6f, 1.2f, -1.2f, 1.8f, -1.8f, 2.4f, -2.4f, 3, -3}, STEP = 0.9f;       // m
    const Vec2 ahead = unit(_player_at() - behind), side = right_of(ahead);
    const Vec3 chest = game->player_world_pos() + UP * 1.1f;
    _peek_at = behind + ahead * 0.85f, _peek_pace = PEEKS;
    for (const float aside : ASIDE) {
        const Vec2 at = behind + side * aside;
        const Hit hit = physics::ray({at.x, world->ground_base(at.x, at.y) + 1.45f, at.y}, chest, C::L_WORLD | C::L_CAR);
        // The player's own car doesn't count as an obstacle, since shots at him there are meant to
        // hit it.
        if ((hit && hit.body != game->player->car.get()) || !world->is_walkable(at.x, at.y)) continue;
        if (aside == 0) return behind;
        _peek_at = at, _peek_pace = STEPS_OUT;
        // He waits up to 0.9 m back from the free spot: for one at 1.8 m he stands at 0.9, and for
        // one at 0.6 m right in the middle.
        return at - side * std::copysign(std::min(STEP, std::abs(aside)), aside);
    }
    return behind;
}

Vec2 Gangster::_flank() {
    const Vec2 him = _player_at(), off = _here() - him;
    const Vec2 radial = length(off) < 0.3f ? Vec2{std::sin(heading), std::cos(heading)} : unit(off), aside = right_of(radial) * flank_s;
    // Without a usable car he goes 12 m out and 5 m aside, which is 13 m from the player and so
    // inside the range in which he neither closes in nor backs off.
    const Vec2 q = him + radial * 12 + aside * 5;
    return world->is_walkable(q.x, q.y) ? q : _here() + aside * 4;
}

void Gangster::_crouch(bool at_cover, bool peeks, float dt) {
    constexpr std::string_view CROUCH = "mx_crouch_idle";
    PoseMod& pose = *hum->pose;
    if (!at_cover) {
        // Stops only his own crouch, so another action that has begun meanwhile plays on.
        if (hum->act_clip == CROUCH) hum->action_stop(), _peek_on = false;
        pose.peek_k = 0;
        return;
    }
    if (!hum->has_clip(CROUCH)) return;
    if (peeks) {
        // Started once for each peek; starting it every frame would hold the clip at its
        // beginning.
        if (!_peek_on) hum->action(CROUCH, 1.45f, 0.18f, 1.68f, 0.1f), _peek_on = true;
        if (const Vec2 to = _player_at() - _here(); length(to) > 0.1f) pose.peek_dir = unit(Vec3{to.x, 0, to.y});
        _set_peek_cover();
    } else if (_peek_on || hum->act_clip != CROUCH) {
        hum->action(CROUCH, 1.85f, 0.05f, 2.4f, 0.12f);
        _peek_on = false;
    }
    // At 6 per second he is fully up or down again after a sixth of a second.
    pose.peek_k = approach(pose.peek_k, peeks ? 1 : 0, 6 * dt);
    hum->speed = std::min(hum->speed, 0.65f);
}

void Gangster::_set_peek_cover() {
    const Car* nearest = nullptr;
    float least = 3.6f;
    for (const Car* car : alive(game->cars))
        if (const float far = length(car->position - position); far < least) least = far, nearest = car;
    PoseMod& pose = *hum->pose;
    pose.peek_clear_y = (nearest ? nearest->position.y : position.y) + 0.9f;
    // He leans round the side when no car is near, or when the line to it is more than about 57
    // degrees off its length. Otherwise he looks over it.
    if (!nearest) pose.peek_around = true;
    else if (const Vec3 to = level(nearest->position - position); length(to) > 0.05f) pose.peek_around = std::abs(dot(unit(to), nearest->fwd())) < 0.55f;
}

void Gangster::_shoot(float far) {
    const bool smg = gun == "smg";
    // At 10 m the chance is 0.4, and with an smg on the move 0.12. Before these reductions it
    // stays between 0.1, from 25 m on, and 0.5.
    const float chance = std::clamp(0.6f - far / 50, 0.1f, 0.5f) * (length(_v) > 0.1f ? 0.6f : 1) * (smg ? 0.5f : 1);
    // A shot that didn't come off is tried again after half a second, not in every frame.
    if (!_fire({gun, -2, chance, 8, 6})) fire_cd = 0.5f;
    else fire_cd = smg ? luck.uniform(0.18f, 0.4f) : luck.uniform(0.6f, 1.2f);
}

bool Gangster::_rival_tick(float dt) {
    if (rival_t > 0) {
        Gangster* const other = rival.get();
        rival_t -= dt;
        // If somebody else has become his opponent meanwhile, he is turned back to the rival for
        // the time that is left, at least a second.
        if (other && !other->dead && foe.get() != other) _enrage(other, std::max(rival_t, 1.0f));
        const bool on = other && !other->dead && _aggro_process(dt);
        if (!on || rival_t <= 0) _end_beef();
        return on;
    }
    _scan_t -= dt;
    // The pause is shared by all pedestrians, so one brawl holds up the next anywhere. His own
    // timer spares the search through everybody in each frame.
    if (_scan_t > 0 || FIGHT_CD > 0 || !_fight_room()) return false;
    _scan_t = 0.7f;
    for (Ped* one : alive(game->peds)) {
        Gangster* const other = one->sort == GANGSTER ? static_cast<Gangster*>(one) : nullptr;
        if (!other || other == this || other->dead || other->gang.empty() || other->gang == gang || other->hostile || other->mission ||
            length(other->position - position) > BEEF_WITHIN)
            continue;
        // Both are set on each other at once, so the other doesn't have to find him first.
        _begin_beef(*other), other->_begin_beef(*this);
        watch_fight(this, other);
        FIGHT_CD = BEEF_PAUSE;
        if (luck.uniform() < 0.6f && game->hud) game->hud->note("A street beef kicks off!", 2);
        return _aggro_process(dt);
    }
    return false;
}

void Gangster::_begin_beef(Gangster& with) {
    rival = &with, rival_t = BEEF;
    // The weapon is remembered only if he had one, and _end_beef() gives it back and empties the
    // holster for the next fight.
    if (gun != "none") _holster = gun, hum->set_weapon("none");
    _enrage(&with, BEEF);
}

void Gangster::_end_beef() {
    _drop_aggro();
    rival = {}, rival_t = 0;
    if (!_holster.empty()) hum->set_weapon(_holster);
    _holster.clear();
}
