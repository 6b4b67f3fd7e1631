/*
 * Runs a rival's body from spawn to death: damage, timers, nearness to the player, collision and
 * walking. While he lives and isn't in a brawl, step() counts the timers down, lets him think at
 * intervals, then carries on a blow or fires, and moves him last. The decisions leave their
 * results in shared fields such as the route, the target and the shooting flag, which _move()
 * turns into steps and pose. Harm goes through armour first, then the Ped base, then _struck_by(),
 * which keeps a grudge or reports the death to the mode. spawn() has to come before step(), as it
 * sets the mode, the world and the body.
 */
#include "arena/fighter.h"

#include "characters/humanoid.h"
#include "city/world.h"
#include "core/game.h"
#include "player/player.h"
#include "pose/pose_mod.h"
#include "vehicles/car.h"

#include "platform/random.h"
#include "platform/visual.h"

#include <algorithm>

namespace {

struct GunRow { std::string_view name; int magazine; };
constexpr GunRow GUN_RANK[] = {{"none", 0}, {"pistol", 15}, {"smg", 30}, {"shotgun", 6}, {"rifle", 30}};       // worst first
constexpr float SHADOWS_TO = 60, SEEN_TO = 140;  // m

}  // namespace

// A name that isn't in the table ranks 0 like "none", so magazine() gives 0 rounds for it too.
int Fighter::rank(std::string_view gun) {
    for (int i = 0; i < int(std::size(GUN_RANK)); ++i)
        if (GUN_RANK[i].name == gun) return i;
    return 0;
}

int Fighter::magazine(std::string_view gun) { return GUN_RANK[rank(gun)].magazine; }

Fighter::Fighter() {
    sort = FIGHTER;
    hostile = true;
}

Fighter* Fighter::spawn(ModeBase* of, std::string_view kind, Vec2 at, float height) {
    mode = of, world = of->world;
    path = {at, at + Vec2{0.5f, 0}};
    ht = height;
    hp = max_hp;
    hum = add<Humanoid>("Humanoid")->setup(kind, {.height = height, .seed = luck.whole(0, 1 << 30)});
    hum->give_weapons();
    for (Visual* shown : hum->all<Visual>())
        if (shown->shadow == Visual::CASTS) shown->shadow = Visual::NONE;        // nobody misses the shadow of a gun, and it costs more than his own
    hum->set_weapon("none");
    _stand_at(at);
    _face(luck.uniform(0, 2 * PI));
    // A random first delay keeps rivals who spawn together from thinking in the same frame.
    _think_t = luck.uniform(0, 0.3f);
    _show_here();
    return this;
}

void Fighter::take_gun(std::string_view name) {
    gun = name;
    hum->set_weapon(name);
}

// Armour takes 60 percent of a blow, but no more than is left of it. From 20 damage, 50 armour
// takes 12 and lets 8 through; 5 armour takes 5 and lets 15 through.
float Fighter::_absorb(float damage) {
    const float taken = std::min(armor, 0.6f * damage);
    armor -= taken;
    return damage - taken;
}

void Fighter::brawl_hit(float damage, Vec3 dir, std::string_view kind, float push, float up) {
    if (dead) return;
    // Without a Blame in scope the blow is put down to the player.
    Node* const source = Blame::_source ? Blame::_source.get() : mode->game->player;
    // The armour has its share before the Ped call, and the flag stops the nested hit() from
    // charging it a second time.
    _absorbed = true;                            // a deadly blow goes on to hit()
    Ped::brawl_hit(_absorb(damage), dir, kind, push, up);
    _absorbed = false;
    _atk_t = -1, hum->pose->swing = 0;
    // If the blow killed him, hit() has already reported the death; going on here would report it
    // twice.
    if (!dead) _struck_by(source, false);
}

void Fighter::hit(float damage, Vec3 dir, float push, std::string_view zone, bool heavy) {
    if (dead) return;
    Node* const source = Blame::_source ? Blame::_source.get() : mode->game->player;
    const bool head = zone == "head";
    Ped::hit(_absorbed ? damage : _absorb(damage), dir, push, zone, heavy);
    _struck_by(source, head);
}

void Fighter::car_hit(float damage, Vec3 launch) {
    if (dead) return;
    // With the player on foot nobody is at fault, so the mode itself stands in as the source, and
    // _struck_by() holds no grudge against it.
    Node* const source = mode->game->player_on_foot() ? static_cast<Node*>(mode) : mode->game->player;
    Ped::car_hit(_absorb(damage), launch);
    _atk_t = -1, hum->pose->swing = 0;
    _struck_by(source, false);
}

void Fighter::_struck_by(Node* source, bool head) {
    if (dead) return _died(source, head);
    if (source != mode) _grudge = source;
}

void Fighter::_died(Node* source, bool head) {
    hum->pose->aim_w = hum->pose->swing = 0;
    hum->strafe = _shooting = false;
    // Copied first, because take_gun() overwrites the name and the mode is still to learn what he
    // held.
    const std::string held = gun;
    if (gun != "none") take_gun("none");
    // A dead rival no longer reaches _see_level(), so one who was hidden for distance has to be
    // shown again here.
    if (lod == 2) hum->visible = hum->steps = true, hum->pose->active = !hum->ragdoll;
    mode->on_death(*this, source, head, held);
}

// Null, the mode and other nodes count as not alive: a rival or the player passes, and then only
// while living.
bool Fighter::_alive(const Node* who) const {
    if (const Fighter* const rival = dynamic_cast<const Fighter*>(who)) return !rival->dead;
    return who && who == mode->game->player && !mode->player_dead;
}

void Fighter::step(float dt) {
    if (dead || brawling()) {
        if (!dead) hum->pose->aim_w = hum->pose->peek_k = 0, hum->strafe = _shooting = false;
        const Vec3 was = position;
        Ped::step(dt);
        // The move is undone only if he was clear of cars before it. Otherwise one already inside
        // a hull could not be moved out.
        if (_car_at(pos2()) && !_car_at(xz(was))) position = was;         // knocked against a car, not into it
        return;
    }
    if (!_m195_vary_done && hum->tb && hum->tree) _m195_vary();
    _dist_p = length(position - mode->game->player->position);
    _see_level();
    // These run on below zero; zero or less means ready.
    for (float* left : {&_fire_cd, &_atk_cd, &_react_t, &_strafe_t, &_repath_t}) *left -= dt;
    // True just in the frame in which the time runs out, so the rounds move over once. With an
    // empty rifle and 20 in reserve he gets 20, not 30.
    if (_reload_t > 0 && (_reload_t -= dt) <= 0) {
        const int rounds = std::min(magazine(gun) - mag, reserve);
        mag += rounds, reserve -= rounds;
    }
    _think_t -= dt;
    if (_think_t <= 0) {
        _think_t = (_dist_p < 50 ? 0.15f : _dist_p < 120 ? 0.4f : 0.9f) * luck.uniform(0.85f, 1.15f);
        // _peek() sets this again while thinking. If this decision didn't lead there, he gets up
        // from his crouch.
        _in_cover = false;
        _think();
        if (!_in_cover) _leave_cover();
    }
    if (_atk_t >= 0) _attack_tick(dt);
    else if (_shooting && _fire_cd <= 0 && _react_t <= 0 && _sees && _reload_t <= 0 && mag > 0 && _alive(_target.get())) _shoot();
    _move(dt);
}

// Far away nobody needs his limbs.
void Fighter::_see_level() {
    // lod starts at -1, which matches none of these, so the first step applies all the settings
    // below.
    const int now = _dist_p < SHADOWS_TO ? 0 : _dist_p < SEEN_TO ? 1 : 2;
    if (now == lod) return;
    lod = now;
    hum->visible = hum->steps = lod < 2;
    hum->pose->active = lod < 2 && !hum->ragdoll;
    for (Visual* shown : hum->all<Visual>())
        if (shown->shadow == Visual::ONLY) shown->visible = lod == 0;
}

// The grid doesn't know vehicles: they come and go.
const Car* Fighter::_car_at(Vec2 at) const {
    // Only cars gathered by the last _think() are tested. hull holds half sizes, and the margin
    // shrinks while he squeezes past.
    const float room = _squeezes ? 0.05f : 0.35f;
    for (const Car* car : alive(_near_cars)) {
        const Vec3 off = Vec3{at.x, car->position.y, at.y} - car->position;
        if (std::abs(dot(off, car->right())) < car->hull.x + room && std::abs(dot(off, car->fwd())) < car->hull.y + room) return car;
    }
    return nullptr;
}

// Where he gets farthest straight on.
Vec2 Fighter::_way_out(Vec2 from) const {
    // Tries twelve directions 30 degrees apart, in strides of 0.4 m, until something blocks him or
    // he is past 5 m. The random first direction decides between near equals, as a later one must
    // win by 0.1 m. Hemmed in on all sides, he gets his own place back.
    constexpr int WAYS = 12;
    constexpr float STRIDE = 0.4f, FAR = 5;      // m
    Vec2 best = from;
    const int first = luck.whole(0, WAYS - 1);
    for (int i = 0; i < WAYS; ++i) {
        const float turn = 2 * PI * float(first + i) / WAYS;
        const Vec2 way = Vec2{std::cos(turn), std::sin(turn)} * STRIDE;
        Vec2 at = from;
        while (length(at - from) < FAR && !mode->nav.blocked(at.x + way.x, at.y + way.y) && !_car_at(at + way)) at = at + way;
        if (length(at - from) > length(best - from) + 0.1f) best = at;
    }
    return best;
}

void Fighter::_move(float dt) {
    if (lod < 2 && hum->is_hit_reacting()) {     // far away his clips stand still, and would hold him for ever
        hum->speed = 0, hum->strafe = false;
        return;
    }
    // The target may have died since the last decision, so it is checked anew in each frame.
    const Node* const target = _alive(_target.get()) ? _target.get() : nullptr;
    const Vec2 here = pos2(), to_target = target ? xz(target->position) - here : Vec2{};
    Vec2 way;
    float speed = 0;
    const bool sidesteps = _atk_t < 0 && _shooting && _route.empty();
    if (sidesteps) {
        // The draw is -1, 0 or 1, and with 0 he stands still until the next one.
        if (_strafe_t <= 0) _strafe_t = luck.uniform(0.8f, 2), _strafe = luck.whole(-1, 1);
        const Vec2 ahead = unit(to_target);
        way = right_of(ahead) * float(_strafe);
        speed = 1.6f * std::abs(float(_strafe));
    } else if (_atk_t < 0 && !_route.empty()) {
        if (length(_route[0] - here) < 1.1f) _route.erase(_route.begin());
        // Near the player he cuts a corner once the point after next can be walked to directly;
        // the size test guards _route[1].
        if (lod == 0 && _route.size() > 1 && mode->nav.walks(here, _route[1])) _route.erase(_route.begin());
        if (!_route.empty()) way = unit(_route[0] - here), speed = _move_spd;
    }
    if (length(_sep) > 0) {
        // With no way of his own he just drifts off from his neighbours, at a length of 1 at most.
        way = length(way) > 0 ? unit(way * std::max(speed, 0.5f) + _sep) : _sep / std::max(length(_sep), 1.0f);
        if (length(way) > 0) speed = std::max(speed, 0.6f);
    }
    const Car* const in = _car_at(here);         // somebody has knocked him into it: out at its side
    // The sign picks the side of the car on which he already is.
    if (in) way = xz(in->right()), way = way * (dot(way, here - xz(in->position)) < 0 ? -1.0f : 1.0f), speed = std::max(speed, 2.0f);
    else if (const Vec2 out = mode->nav.open_near(here) - here; length(out) > 0 && length(out) < 1.1f && _stuck_t < 1) way = unit(out), speed = std::max(speed, 2.0f);     // or against a wall
    // Inside a car the car test is waived, or the spots around him would be refused as well.
    Vec2 at = mode->nav.step(here, way, speed * dt, [&](Vec2 next) { return in || !_car_at(next); });
    // Eases him off walls at 5 m/s, or 1 while squeezing. With 0.5 m to go and a frame of 0.02 s
    // he shifts 0.1 m; the cap at 1 prevents overshooting.
    const Vec2 off = mode->nav.off_walls(at) - at, clear = at + off * std::min((_squeezes ? 1 : 5) * dt / std::max(length(off), 0.001f), 1.0f);
    if (in || !_car_at(clear)) at = clear;
    const Vec2 v = (at - here) / std::max(dt, 0.0001f);
    // Getting 1.5 m away from the mark counts as progress and ends the squeezing.
    if (speed < 0.5f || length(here - _mark) > 1.5f) _mark = here, _stuck_t = 0, _squeezes = false;
    // Patience depends on pace: 2 s at 2 m/s, 1.5 s at 4.6 m/s. After that he gives up his loot,
    // squeezes past cars and takes a new route by way of the most open direction.
    if ((_stuck_t += dt) > std::max(1.5f, 4 / std::max(speed, 1.0f))) {          // he walks, and comes no further
        if (_goal == "loot") _shun = _loot, _loot = {};
        _mark = here, _stuck_t = 0, _squeezes = true;
        const Vec2 out = _way_out(here);
        _route = mode->nav.route(out, mode->nav.street_point(out, 12));
        _route.insert(_route.begin(), out);
    }
    position = {at.x, world->ground_base(at.x, at.y), at.y};
    _show_here();
    // Taken from the ground really covered, so his legs slow down when something blocks him.
    _cur_spd = lerp(_cur_spd, length(v), std::min(10 * dt, 1.0f));

    const bool faces = target && (sidesteps || _atk_t >= 0);
    // Below 0.3 m/s he keeps his heading, as so small a movement would make him twitch.
    const Vec2 look = faces ? to_target : length(v) > 0.3f ? v : Vec2{};
    if (length(look) > 0) _turn_to(heading_of(look), faces ? 10 : 6, dt);
    hum->speed = _cur_spd;
    hum->strafe = sidesteps;
    const Vec2 ahead{std::sin(heading), std::cos(heading)};
    if (sidesteps) hum->move_local = {dot(v, right_of(ahead)), dot(v, ahead)};

    PoseMod& pose = *hum->pose;
    const bool aims = gun != "none" && _shooting && target;
    pose.aim_w = approach(pose.aim_w, aims ? 1 : 0, 6 * dt);
    pose.aim_point = aims ? target->position + UP * 1.25f : NOWHERE;
    if (aims) pose.aim_dir = unit(pose.aim_point - position);
    pose.peek_k = approach(pose.peek_k, _peek_on ? 1 : 0, 6 * dt);
    pose.kick = approach(pose.kick, 0, 8 * dt);
    pose.shoulder = approach(pose.shoulder, 0, 30 * dt);
}
