// Along the pavement, point after point, and round what stands there.
#include "characters/humanoid.h"
#include "city/world.h"
#include "core/game.h"
#include "pedestrians/ped.h"
#include "pedestrians/ped_route.h"
#include "player/player.h"
#include "vehicles/car.h"

#include "platform/random.h"

#include <algorithm>
#include <limits>

namespace {

constexpr float SEP_R = 0.72f, PLAYER_R = 0.6f;  // m between him and the player; the first is wider than both bodies, or he would stop the player
constexpr float STEP_AWAY = 1.5f;                // m: nobody stops nearer to the player
constexpr float ARRIVED = 0.1f, PASSED = 0.08f;  // m from a point of the walk, and of the way round something
constexpr float PASSED_BY = 2.5f;                // m beside a point
constexpr float NEVER = std::numeric_limits<float>::infinity();

}  // namespace

int Ped::_next(int steps) const {
    const int count = int(path.size());
    return count ? ((idx + steps * _path_dir) % count + count) % count : 0;
}

PedRoute& Ped::_route_query() {
    if (!_ped_nav) _ped_nav = std::make_unique<PedRoute>(*world);
    return *_ped_nav;
}

void Ped::_stand_at(Vec2 p) { position = {p.x, world ? world->ground_base(p.x, p.y) : position.y, p.y}; }

void Ped::_face(float yaw) {
    heading = yaw;
    rotation = {0, yaw, 0};
}

void Ped::_turn_to(float yaw, float rate, float dt) { rotation.y = heading = turned(heading, yaw, std::min(1.0f, rate * dt)); }

void Ped::_reset_route() {
    _nav_points.clear();
    _nav_idx = _progress_idx = -1;
    _nav_retry = _nav_stall = _progress_t = 0;
    _progress_best = NEVER;
    _path_dir = 1;
}

bool Ped::_move_ok(Vec3 to) {
    if (!world) return true;
    if (!world->is_walkable(to.x, to.z)) return false;
    return length(to - position) < 0.0001f || _route_query().segment(xz(position), xz(to));
}

// He stands, or talks, or walks on.
void Ped::_walk_on(float dt, Vec2 p) {
    if (flee <= 0 && (pause_t > 0 || chat_with) && !_crowds_player()) {
        pause_t -= dt;
        const Ped* const other = chat_with.get();
        if (other && (other->dead || other->flee > 0 || pause_t <= 0)) {
            chat_with = {};
            pause_t = 0;
            chat_cd = luck.uniform(20, 45);
        } else if (other) {
            _turn_to(std::atan2(other->position.x - p.x, other->position.z - p.y), 4, dt);
        } else {
            _turn_to(look_yaw, 1.5f, dt);
        }
        spd = approach(spd, 0, 4 * dt);
        return;
    }
    spd = approach(spd, flee > 0 ? 7.2f : base_spd, 8 * dt);
    pause_in -= dt;
    if (pause_in <= 0 && flee <= 0 && !_on_road()) {
        pause_in = luck.uniform(12, 40);
        pause_t = luck.uniform(1.5f, 5);
        look_yaw = heading + luck.uniform(-1.6f, 1.6f);
        if (civ) _pick_pause();
    }
    if (flee <= 0 || !_keeps_clear(p, dt)) _follow_sidewalk(dt, p);
}

// Wedged between a hydrant and a parked car no way leads on. He squeezes past, towards his walk.
bool Ped::_squeezes_out(Vec2 p, float dt) {
    constexpr float PATIENCE = 8;                // s within half a metre
    if (length(p - _wedged_at) > 0.5f) _wedged_at = p, _wedged_t = 0;
    if ((_wedged_t += dt) < PATIENCE) return false;
    _wedged_t = 0;
    const auto to_walk = [&](Vec2 at) { return length(nearest_on(path, at) - at); };
    Vec2 best = p;
    for (const float far : {0.6f, 1.0f, 1.5f, 2.0f})
        for (int k = 0; k < 12; ++k) {
            const Vec2 at = p + Vec2{std::cos(float(k) * PI / 6), std::sin(float(k) * PI / 6)} * far;
            if (to_walk(at) < to_walk(best) - 0.1f && !_off_kerb(p, at) && _route_query().clear(at)) best = at;
        }
    if (best == p) return false;
    _stand_at(best);
    _nav_points.clear();
    _nav_stall = _nav_retry = 0;
    return true;
}

void Ped::_follow_sidewalk(float dt, Vec2 p) {
    if (path.size() < 2 || dt <= 0 || !world || _squeezes_out(p, dt)) return;
    PedRoute& nav = _route_query();
    _nav_retry = std::max(0.0f, _nav_retry - dt);
    if (_nav_idx != idx) {
        _nav_points.clear();
        _nav_idx = idx;
        _nav_retry = 0;
    }
    const Vec2 t = path[size_t(idx)], along = t - path[size_t(_next(-1))];
    Vec2 t2 = t + unit(right_of(along)) * (flee > 0 ? 0 : lane) + push;
    if (!nav.clear(t2) || _off_kerb(t, t2)) t2 = t;

    if (_stuck(p, t, dt) && _retreat_on_path(p)) return;
    // Whoever has made way for others beside the point doesn't turn back for it.
    const bool passed = flee <= 0 && length(p - t2) < PASSED_BY && dot(t2 - p, unit(along)) < ARRIVED;
    if (length(p - t2) < ARRIVED || passed) {
        if (flee > 0 && somewhere(_flee_src) && length(path[size_t(_next(1))] - path[size_t(_next(-1))]) < 0.1f) {       // his walk ends here, and he looks back
            flee = 0;
            pause_t = luck.uniform(2, 4);
            look_yaw = heading_of(xz(_flee_src) - p);
        }
        idx = _next(1);
        _nav_points.clear();
        _nav_stall = 0;
        return;
    }
    while (!_nav_points.empty() && length(p - _nav_points.front()) < PASSED) _nav_points.erase(_nav_points.begin());
    const Vec2 next = _nav_points.empty() ? t2 : _nav_points.front(), goal = _peer_avoid_goal(p, next);
    if (flee > 0 && _flee_crossing_blocked(p, t)) return;

    Vec2 np = nav.clear(goal) ? nav.step(p, goal, spd * dt) : p;
    if (np == p && goal != next && nav.clear(next)) {        // no room to make way for others
        np = nav.step(p, next, spd * dt);
        _aside = 0;
    }
    if (flee <= 0) np = _on_pavement(p, _round_peers(p, np));            // in flight one brushes past others
    if (np != p) np = _car_avoid(p, np, goal, dt);
    if (!std::isfinite(np.x)) return;            // he lets a car pass
    if (length(np - p) < 0.0001f) {
        _nav_stall += dt;
        _find_way(p, t2);
    } else {
        _nav_stall = 0;
        _turn_to(heading_of(np - p), 8, dt);
    }
    _stand_at(_player_clear(p, np, nav));
}

// No nearer to his point for a while?
bool Ped::_stuck(Vec2 p, Vec2 t, float dt) {
    const float far = length(p - t);
    if (_progress_idx != idx || far < _progress_best - 0.2f) {
        _progress_idx = idx;
        _progress_best = far;
        _progress_t = 0;
    } else {
        _progress_t += dt;
    }
    if (_progress_t <= 4 || _nav_retry > 0) return false;
    _progress_t = 0;
    _nav_retry = 2;
    return true;
}

// Round what stands there, or to the point after, or back.
void Ped::_find_way(Vec2 p, Vec2 t2) {
    if (_nav_retry > 0) return;
    _nav_retry = flee > 0 ? 0.5f : 2;
    PedRoute& nav = _route_query();
    _nav_points = nav.route(p, t2, path);
    if (!_nav_points.empty() || _nav_stall <= 0.35f) return;
    const int after = _next(1);
    if (length(p - path[size_t(after)]) <= 10) {
        _nav_points = nav.route(p, path[size_t(after)], path);
        if (!_nav_points.empty()) idx = _nav_idx = after;
    }
    if (_nav_points.empty() && !_retreat_on_path(p)) _join_nearest_walk();
}

bool Ped::_retreat_on_path(Vec2 p) {
    const int back = _next(-1);
    std::vector<Vec2> way = _route_query().route(p, path[size_t(back)], path);
    if (way.empty()) return false;
    _path_dir = -_path_dir;
    _turned_t = 3;                               // in flight he doesn't come back at once to what was in his way
    idx = _nav_idx = back;
    _nav_points = std::move(way);
    _progress_idx = -1;
    return true;
}

// A little aside, so that people pass each other. He eases into it, and keeps to the side that he has chosen.
Vec2 Ped::_peer_avoid_goal(Vec2 p, Vec2 goal) {
    constexpr float SEES = 2.3f, SEES_PLAYER = 3.5f, MOST = 1.7f;          // m
    constexpr float EASE = 2.2f, NEXT_STEPS = 2.5f;          // m/s; m
    const float hurry = flee > 0 ? 2 : 1;        // whoever runs looks farther ahead, and swerves
    const Vec2 w = goal - p;
    const float way = length(w);
    if (way < 0.05f) return goal;
    const Vec2 u = w / way, m = right_of(u);
    float wanted = 0;
    const auto make_room = [&](const Node& other, float sees) {
        const Vec2 rel{other.position.x - p.x, other.position.z - p.y};
        if (std::abs(rel.x) > sees || std::abs(rel.y) > sees) return;
        const float far = length(rel);
        if (far > sees || far < 0.001f || dot(u, rel) / far < 0.12f) return;
        const float across = dot(rel, m), side = std::abs(across) > 0.04f ? (across > 0 ? -1.0f : 1.0f) : (id + other.id) % 2 ? -1.0f : 1.0f;
        wanted += side * (sees - far) * 0.85f;
    };
    for (const Ped* other : alive(ALL))
        if (other != this) make_room(*other, SEES);          // round the dead, too
    if (const Player* const player = _player_on_foot()) make_room(*player, SEES_PLAYER * hurry);
    if (wanted * _aside < 0) wanted = -wanted;
    _aside = approach(_aside, std::clamp(wanted, -MOST, MOST), EASE * hurry * _last_step);
    if (std::abs(_aside) < 0.01f) return goal;
    const float next = std::min(way, NEXT_STEPS);            // beside a goal far away he would hardly turn
    const Vec2 on = p + u * next, shift = m * std::clamp(_aside, -0.8f * next, 0.8f * next);
    for (const float part : {1.0f, 0.4f, -0.5f})             // rather to the other side than before a car
        if (!_off_kerb(on, on + shift * part) && _route_query().clear(on + shift * part)) return on + shift * part;
    return goal;
}

// He walks round whom he would bump into.
Vec2 Ped::_round_peers(Vec2 p, Vec2 np) {
    constexpr float TOUCH = 0.7f;                // m between two people
    const float far = length(np - p);
    if (far < 0.0001f) return np;
    for (const Ped* other : alive(ALL)) {
        const Vec2 to{other->position.x - p.x, other->position.z - p.y};
        if (std::abs(to.x) > 1.2f || std::abs(to.y) > 1.2f || other == this) continue;
        if (length(to - (np - p)) >= TOUCH || dot(to, np - p) <= 0) continue;
        const Vec2 side = right_of(unit(to)), on = (np - p) / far;
        const float along = dot(side, on);       // the side that brings him on; head-on both take their own right, or their own left
        const float way = std::abs(along) > 0.1f ? (along < 0 ? -1.0f : 1.0f) : (id + other->id) % 2 ? -1.0f : 1.0f;
        const Vec2 there = p + side * (way * far);
        const bool comes_along = !other->dead && other->spd > 0.5f && dot(xz(C::fwd(other->heading)), side * way) > 0.7f;
        if (comes_along && id < other->id) return p;             // both to the same side, and on and on: one has to wait
        return _route_query().segment(p, there) && !_off_kerb(p, there) ? there : other->dead ? np : p;        // over the dead only where no other way is
    }
    return np;
}

// Whoever has made way for others walks along the kerb, and back to his line where that bends away from the road.
Vec2 Ped::_on_pavement(Vec2 p, Vec2 np) {
    if (flee > 0 || !_off_kerb(p, np)) return np;
    const Vec2 line = nearest_on(path, p), back = unit(line - p);
    if (world->is_road(line.x, line.y)) return np;           // his walk crosses here
    const float far = length(np - p);
    for (const Vec2 way : {unit(unit(np - p) + back), back})
        if (const Vec2 there = p + way * far; !_off_kerb(p, there) && _route_query().segment(p, there)) return there;
    return p;
}

bool Ped::_on_road() const { return world && world->is_road(position.x, position.z); }

bool Ped::_off_kerb(Vec2 from, Vec2 to) const { return world && world->is_road(to.x, to.y) && !world->is_road(from.x, from.y); }

const Player* Ped::_player_on_foot() const {
    const Game* const game = _game();
    const bool walks = game && game->player && (game->player_on_foot() || game->player->enter_t > 0);         // round a car that he gets into, too
    return walks && std::abs(game->player->position.y - position.y) <= 1.5f ? game->player : nullptr;
}

bool Ped::_crowds_player() const {
    const Player* const player = _player_on_foot();
    return player && lean == 0 && length(level(player->position - position)) < STEP_AWAY;
}

void Ped::_player_sep() {
    const Player* const player = _player_on_foot();
    if (dead || !hum || hum->ragdoll || brawling() || !player || !world || _seated()) return;
    const Vec3 to_me = level(position - player->position);
    const float far = length(to_me);
    if (far >= SEP_R) return;
    const Vec3 out = far < 0.02f ? Vec3{std::cos(heading), 0, -std::sin(heading)} : unit(to_me), c = player->position + out * SEP_R;
    if (world->is_walkable(c.x, c.z) && _route_query().segment(xz(position), xz(c))) _stand_at(xz(c));
}

Vec2 Ped::_player_clear(Vec2 p, Vec2 np, PedRoute& nav) const {
    const Player* const who = _player_on_foot();
    if (!who) return np;
    const Vec2 player = xz(who->position), from = np - player;
    if (length(from) > PLAYER_R) return np;
    const Vec2 u = unit(p - player), out = length(from) < 0.02f ? left_of(u) : unit(from), c = player + out * PLAYER_R;
    if (nav.clear(c)) return c;
    return length(p - player) >= 0.55f ? p : np;
}

void Ped::prepare_path_spawn() {
    if (dead || !street_role.empty() || path.empty() || !world) return;
    PedRoute& nav = _route_query();
    const Vec2 p = xz(position);
    if (nav.clear(p)) return;
    float least = 8;
    Vec2 best;
    int at = -1;
    for (size_t k = 0; k < path.size(); ++k) {
        const Vec2 a = path[k], b = path[(k + 1) % path.size()];
        for (const Vec2 c : {nearest_on(a, b, p), a, b})
            if (const float far = length(c - p); far < least && nav.clear(c)) least = far, best = c, at = int(k);
    }
    if (at < 0) return;
    _stand_at(best);
    idx = _path_dir > 0 ? (at + 1) % int(path.size()) : at;
    _nav_points.clear();
    _show_here();
}

void Ped::_unbury(float dt) {
    _ub_t -= dt;
    if (_ub_t <= 0) {
        _ub_t = 0.15f;
        _ub_dir = {};
        const Hit above = physics::ray(position + UP * 0.12f, position + UP * 1.72f, C::L_CAR);
        if (const Car* const car = above.body ? above.body->above<Car>() : nullptr) {
            const Vec3 side = unit(level(car->world_place().basis.x));
            _ub_dir = side * (dot(position - car->position, side) < 0 ? -1.0f : 1.0f);
        }
    }
    const Vec3 to = position + _ub_dir * (5 * dt);
    if (length(_ub_dir) > 0 && (!world || world->is_walkable(to.x, to.z))) position = {to.x, position.y, to.z};
}
