// Threats: who runs, cowers, films, or puts his hands up.
#include "characters/humanoid.h"
#include "city/world.h"
#include "core/game.h"
#include "frontend/hud.h"
#include "pedestrians/ped.h"
#include "pedestrians/ped_route.h"
#include "player/player.h"
#include "pose/pose_mod.h"
#include "rules/crime.h"
#include "rules/pickups.h"
#include "vehicles/car.h"

#include "platform/random.h"

#include <algorithm>
#include <map>

Handle<Ped> Ped::force_aimed;

namespace {

float yaw_to(Vec3 from, Vec3 to) { return heading_of(to - from); }

// Where the player's gun points: from his eyes, as far as he sees.
struct Aim { Vec3 eye, dir; };
Aim aim_of(const Player& player) {
    const Vec3 eye = player.position + UP * 1.4f, point = player.hum && player.hum->pose ? player.hum->pose->aim_point : NOWHERE;
    return {eye, somewhere(point) ? unit(point - eye) : C::fwd(player.heading)};
}

// Along his own walk, the way round that leads off.
void head_away(Ped& who, Vec3 from) {
    const Vec2 next = who.path[size_t(who.idx)];
    if (dot(Vec3{next.x, 0, next.y} - who.position, who.position - from) < 0) who._turn_back(xz(who.position));
}

// Straight over there, but not onto the street.
bool runs_free(Ped& who, Vec2 p, Vec2 end) {
    return !who._off_kerb(p, end) && !who._off_kerb(p, (p + end) / 2) && who._route_query().segment(p, end) && !who._car_blocks(p, end);
}

}  // namespace

void Ped::scare(Vec3 from, bool forced) {
    if (dead || brawling() || _try_fight_scare(from, forced)) return;
    if (!forced && civ && _civ_react(from)) return;
    _flee_from(from);
}

// True: he stays, and cowers or films.
bool Ped::_civ_react(Vec3 from) {
    threat = from;
    const float far = length(from - position);
    if (aim_t > 0) return far > 6;
    if (act == "cower" && act_t > 0) {
        act_t = std::max(act_t, 1.5f);
        return true;
    }
    if (act == "film") return far > 10;
    if (flee > 0 || react_cd > 0) return false;
    react_cd = 6;
    const float r = luck.uniform();
    if (far > 14 && r < 0.12f) {
        _start_film(from);
        return true;
    }
    if (r >= 0.4f) return false;
    _leave_role();
    chat_with = {};
    pause_t = 0;
    _put_phone_away();
    _set_act("cower", luck.uniform(2, 4));
    return true;
}

void Ped::_start_film(Vec3 from) {
    _leave_role();
    threat = from;
    chat_with = {};
    pause_t = 0;
    if (!hum->weapons.contains("phone")) hum->give_weapons();
    hum->set_weapon("phone");
    _set_act("film", luck.uniform(5, 9));
    react_cd = 8;
}

void Ped::_flee_from(Vec3 from) {
    constexpr float LONG = 12, MIND = 4;         // s that he runs, and that he keeps his way after a fright
    constexpr float APART = 8;                   // m between two dangers
    if (civ) {
        _leave_role();
        _clear_act();
        arguing = false;
        fight_t = 0;
    }
    _drop_aggro();
    _cornered = false;
    const bool runs = flee > LONG - MIND, still = flee > 0;
    flee = LONG;
    pause_t = insult_t = 0;
    chat_with = {};
    _put_phone_away();
    const bool another = still && somewhere(_flee_src) && length(from - _flee_src) > APART;
    const bool nearer = !somewhere(_flee_src) || length(from - position) < 0.5f * length(_flee_src - position);
    if (runs && !nearer) {                       // between two who shoot he would turn with every shot
        if (another) _flee_also = from;
        return;
    }
    _flee_also = another ? _flee_src : NOWHERE;
    _flee_src = from;
    if (runs) return;
    _car_wait = 0;
    if (!path.empty()) head_away(*this, from);
}

void Ped::_turn_back(Vec2 p) {
    idx = _next(-1);
    _path_dir = -_path_dir;
    if (length(nearest_on(path, p) - p) > PedRoute::CORRIDOR) {
        _nav_idx = idx;                          // he is still on his way to it
        return;
    }
    _nav_points.clear();
    _nav_idx = -1;
}

// His walk goes round a block, and may lead back to what he runs from: there he turns, and where both ways lead there he leaves it.
bool Ped::_keeps_clear(Vec2 p, float dt) {
    constexpr float CLEAR = 16, NEARER = 1.5f;   // m
    constexpr float LOOKS = 14, LOOKS_BACK = 26; // m along his walk; he turns only for a way that is clearly better
    constexpr float MADE_UP = 3;                 // s in which he doesn't turn again
    _turned_t = std::max(0.0f, _turned_t - dt);
    if (_cornered || !somewhere(_flee_src) || path.size() < 2 || !world) return false;
    if (_bolt_t > 0) return _bolts(p, dt);
    const Vec2 dangers[] = {xz(_flee_src), xz(somewhere(_flee_also) ? _flee_also : _flee_src)};
    const auto leads_there = [&](int first, int way, float left) {
        Vec2 at = p;
        for (int k = first; left > 0.1f; k += way) {
            const Vec2 next = path[size_t(_next(k))], on = next - at;
            const Vec2 end = length(on) > left ? at + unit(on) * left : next;
            for (const Vec2 from : dangers)
                if (length(nearest_on(at, end, from) - from) < std::min(length(p - from), CLEAR) - NEARER) return true;
            left -= std::max(length(on), 0.1f);
            at = end;
        }
        return false;
    };
    if (!leads_there(0, 1, LOOKS)) return false;
    if (_turned_t <= 0 && !leads_there(-1, -1, LOOKS_BACK)) {
        _turned_t = MADE_UP;
        _turn_back(p);
        return false;
    }
    const auto safe = [&](Vec2 at) { return std::min(length(at - dangers[0]), length(at - dangers[1])); };       // m
    const Vec2 away = unit(p - dangers[0]);
    std::vector<Vec2> ends;
    for (const float far : {10.0f, 6.0f})
        for (int k = 0; k < 16; ++k) ends.push_back(p + (away * std::cos(float(k) * PI / 8) + right_of(away) * std::sin(float(k) * PI / 8)) * far);
    std::stable_sort(ends.begin(), ends.end(), [&](Vec2 a, Vec2 b) { return safe(a) > safe(b); });
    for (const Vec2 end : ends) {
        if (safe(end) < safe(p) + 1) break;
        if (!runs_free(*this, p, end)) continue;
        _bolt = end;
        _bolt_t = 2;
        return _bolts(p, dt);
    }
    threat = _flee_src;
    _set_act("cower", luck.uniform(2, 4));
    return _cornered = true;
}

// Straight over a lawn or a square, and from there along another walk.
bool Ped::_bolts(Vec2 p, float dt) {
    const Vec2 np = _route_query().step(p, _bolt, spd * dt);
    _bolt_t = np == p ? 0 : _bolt_t - dt;
    if (_bolt_t <= 0 || length(np - _bolt) < 0.1f) {
        _bolt_t = 0;
        const Vec2 way = unit(_bolt - p), on = np + way * 8;
        _join_nearest_walk();
        head_away(*this, _flee_src);
        if (dot(path[size_t(idx)] - np, way) < 0 && runs_free(*this, np, on)) _bolt = on, _bolt_t = 2;      // or he would come straight back
    } else {
        _turn_to(heading_of(np - p), 8, dt);
    }
    _stand_at(_player_clear(p, np, _route_query()));
    return true;
}

void Ped::run_from(Vec3 danger, float within) {
    const std::vector<Handle<Ped>> people = ALL;
    for (Ped* one : alive(people)) {
        const bool busy = one->dead || one->brawling() || one->aim_t > 0 || one->aggro_t > 0 || one->insult_t > 0 || one->fight_t > 0;
        if (one->civ && !busy && one->street_role != "waiting" && length(one->position - danger) < within) one->_flee_from(danger);
    }
}

void Ped::alarm(Vec3 at, std::string_view) {
    const std::vector<Handle<Ped>> people = ALL;
    for (Ped* one : alive(people)) {
        const float far = length(one->position - at);
        if (!one->civ || one->dead || one->brawling() || one->aim_t > 0 || far > 26) continue;
        if (far < 5) {
            one->scare(at);
            continue;
        }
        if (one->flee > 0 || one->act == "cower" || one->act == "film" || one->street_role == "sunbather" || one->street_role == "waiting") continue;
        one->_stops_to_look(at);
    }
}

void Ped::_stops_to_look(Vec3 at) {
    threat = at;
    if (length(position - at) > 7 && luck.uniform() < 0.35f) return _start_film(at);
    _leave_role();
    _clear_act();
    chat_with = {};
    pause_t = luck.uniform(2, 4);
    look_yaw = yaw_to(position, at);
}

// From afar he stops once and looks, and then walks back; what would singe him he runs from.
void Ped::see_fire(Vec3 at) {
    constexpr float HOT = 7, SEEN = 16, SAME = 4;            // m; the last between two flames of one fire
    const std::vector<Handle<Ped>> people = ALL;
    for (Ped* one : alive(people)) {
        const Vec2 p = xz(one->position);
        const float far = length(one->position - at);
        const bool busy = one->dead || one->brawling() || one->aim_t > 0 || one->aggro_t > 0 || one->fight_t > 0 || one->flee > 0 || one->act == "cower";
        if (!one->civ || busy || far > SEEN) continue;
        if (far < HOT) {
            if (!one->_civ_react(at)) one->_flee_from(at);
        } else if (length(one->threat - at) > SAME) {
            one->_stops_to_look(at);
        } else if (one->pause_t <= 0 && one->act.empty() && length(nearest_on(p, one->path[size_t(one->idx)], xz(at)) - xz(at)) < far - 1) {
            one->_turn_back(p);
        }
    }
}

// Whoever comes upon his body stops once, and then walks round it.
void Ped::_is_found() {
    constexpr float SEEN = 9, SAME = 6;          // m; the second between two who lie there together
    const std::vector<Handle<Ped>> people = ALL;
    for (Ped* one : alive(people)) {
        const bool busy = one->dead || one->brawling() || one->aim_t > 0 || one->aggro_t > 0 || one->insult_t > 0 || one->fight_t > 0 || one->flee > 0;
        if (!one->civ || busy || !one->street_role.empty() || one->act == "cower" || one->act == "film" || length(one->position - position) > SEEN) continue;
        if (_found_by.contains(one->id) || physics::ray(one->position + UP * 1.6f, position + UP * 0.5f, C::L_WORLD)) continue;
        _found_by.insert(one->id);
        if (length(one->threat - position) > SAME) one->_stops_to_look(position);
    }
}

// Cars that crash, and guns pointed at the police.
void Ped::_world_scan(Game& game, float dt) {
    static std::map<int64_t, float> health;      // of cars, by id
    static float note_cd = 0;
    constexpr float CRASH = 12, HEARD = 90;      // hit points; m
    note_cd -= dt;
    FIGHT_CD = std::max(0.0f, FIGHT_CD - dt);
    const Vec3 player_at = game.player_world_pos();
    std::map<int64_t, float> now;                // those that are gone are forgotten
    const std::vector<Handle<Car>> cars = game.cars;
    for (const Car* car : alive(cars)) {
        now[car->id] = car->hp;
        const auto was = health.find(car->id);
        if (was != health.end() && was->second - car->hp > CRASH && length(car->position - player_at) < HEARD) alarm(car->position, "crash");
    }
    health = std::move(now);

    const Player* const player = game.player;
    if (!player || !player->aiming || player->car || game.crime.wanted != 0 || note_cd > 0) return;
    const Aim aim = aim_of(*player);
    for (const Car* car : alive(cars)) {
        if (car->kind != "police" || car->mode != "police") continue;
        const Vec3 d = car->position + UP * 0.9f - aim.eye;
        const float along = dot(d, aim.dir);
        if (along <= 0 || along >= 30 || length(d - aim.dir * along) >= 1.6f) continue;
        note_cd = 6;
        game.crime.add_crime(1, 1);
        if (game.hud) game.hud->note("You pointed a gun at the police!", 2.5f);
        return;
    }
}

bool Ped::_aimed_at(const Game& game) const {
    if (force_aimed.get() == this) return true;
    const Player* const player = game.player;
    if (!player || !player->aiming || player->car) return false;
    const Aim aim = aim_of(*player);
    const Vec3 d = position + UP * 1.1f - aim.eye;
    const float far = length(d), along = dot(d, aim.dir);
    return far <= 22 && far >= 0.4f && along > 0 && length(d - aim.dir * along) < 0.8f + 0.035f * along;
}

// Hands up; after a while he hands over his money, and runs when he can.
bool Ped::_at_gunpoint(Game& game, float dt) {
    const bool aimed = _aimed_at(game), cowers = act == "cower" && act_t > 0;
    const Vec3 from = game.player_world_pos();
    if (aimed && (flee <= 0 || aim_t > 0) && !cowers && aggro_t <= 0) {
        if (aim_t <= 0) {
            _leave_role();
            _clear_act();
            chat_with = {};
            pause_t = fight_t = 0;
            arguing = false;
            _put_phone_away();
            if (_held_up(game.player)) return true;
        }
        aim_t += dt;
        aim_rel = 0;
        if (act != "hands_up") _set_act("hands_up");
        _turn_to(yaw_to(position, from), 6, dt);
        if (aim_t < 1.4f) {                      // a step back
            const Vec2 p = xz(position), back = p - Vec2{std::sin(heading), std::cos(heading)} * (0.45f * dt);
            if (_route_query().segment(p, back)) _stand_at(back);
        }
        spd = 0;
        if (aim_t > 3 && !cashed) {
            cashed = true;
            game.pickups._drop_cash(position);
        }
        if (aim_t <= 5.5f) return true;
        aim_t = 0;
        if (luck.uniform() < 0.75f) {
            _flee_from(from);
        } else {
            threat = from;
            _set_act("cower", luck.uniform(2.5f, 4));
        }
        return true;
    }
    if (aim_t <= 0) return false;
    aim_rel += dt;
    spd = 0;
    if (aim_rel < 1) return true;
    aim_t = 0;
    _clear_act();
    if (luck.uniform() < 0.65f) _flee_from(from);
    return false;
}
