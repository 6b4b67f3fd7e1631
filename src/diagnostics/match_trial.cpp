/*
 * Follows one match to its end, sampling the rivals at each step and, when asked to play, steering
 * the player. Playing sets his forced input and the mouse button afresh: a fight comes first, and
 * only without one does he walk to loot or to the next zone. The samples gather in one track per
 * rival, from which a single line is printed when the match is over, and then the program quits.
 */
#include "diagnostics/match_trial.h"

#include "arena/fighter.h"
#include "arena/mode_br.h"
#include "core/game.h"
#include "diagnostics/hands.h"
#include "player/player.h"

#include "platform/input.h"
#include "platform/print.h"
#include "platform/scene.h"

#include <algorithm>

namespace {

constexpr float IN_SIGHT = 40, PICKS_UP = 30;    // m
constexpr float FISTS = 4;                       // m: without a gun he looks for one, unless somebody stands before him
constexpr float FIRES_EVERY = 0.55f;             // s

}  // namespace

bool MatchTrial::read(const std::string& how) {
    _plays = how == "plays";
    if (_plays || how == "still") return true;
    warn("--brtrial=%s is neither still nor plays", how.c_str());
    return false;
}

void MatchTrial::step(float dt) {
    ModeBR* const match = dynamic_cast<ModeBR*>(game.mode_node);
    if (!game.started || !match) return;
    if (match->over) {
        _tell(*match);
        return scene::quit();
    }
    _watch(*match, dt);
    if (_plays && !match->player_dead) _play(*match, dt);
}

// Keeps for each rival how long he has stood still and how long he has been outside the zone, and
// the longest of both over the whole match.
void MatchTrial::_watch(const ModeBR& match, float dt) {
    for (const Fighter* one : alive(match.agents)) {
        Track& track = _tracks[one];
        if (track.first_gun.empty()) track.first_gun = one->gun;
        if (one->dead || !one->steps) {
            // -1 marks a death already noted, so each rival can become the last one only once, at
            // the step where he is first seen dead.
            if (one->dead && track.still >= 0) _last = one, track.still = -1;
            continue;
        }
        track.armed |= one->gun != "none";
        const bool busy = one->fights();
        // The clock starts again in a fight, in the late phases, or 0.6 m from the marked spot.
        // The spot moves only then, so slow walking counts as moving: at 0.5 m/s it is reached
        // after 1.2 s.
        if (busy || match.phase > 4 || length(one->pos2() - track.at) > 0.6f) track.at = one->pos2(), track.still = 0;
        if ((track.still += dt) > _still) _still = track.still, _where = format("%.0f,%.0f", double(track.at.x), double(track.at.y));
        const bool outside = match.phase < 5 && length(one->pos2() - match.zone_c) > match.zone_r;
        // One step inside the zone sets it back to zero, so this is an unbroken stay.
        track.outside = outside ? track.outside + dt : 0;
        _outside = std::max(_outside, track.outside);
    }
}

void MatchTrial::_tell(const ModeBR& match) const {
    const auto armed = std::count_if(_tracks.begin(), _tracks.end(), [](const auto& one) { return one.second.armed; });
    // With the player alive and no rival left the place is given as 1 without asking the match.
    const bool won = !match.alive_agents() && !match.player_dead;
    say("BR TRIAL place=%d kills=%d of=%d t=%.0f to_zone=%d armed=%d last=%s still=%.1f at %s outside=%.1f", won ? 1 : match.place, match.kills, match.n_bots + 1,
        double(match.t), match.to_zone, int(armed), _last ? _tracks.at(_last).first_gun.c_str() : "-", double(_still), _where.c_str(), double(_outside));
}

// Takes what lies near, walks to the next zone, and turns to whom he sees.
void MatchTrial::_play(ModeBR& match, float dt) {
    Player& player = *game.player;
    // Cleared at each step, so that whichever return comes next leaves no old order behind.
    player.force_inp = {};
    player.force_aim = player.force_sprint = false;
    if (match.drop != ModeBR::GROUND) {
        // Until he lands there is nothing to shoot, so the firing clock serves here to press the
        // jump key every 5 s while he is in the plane.
        if (match.drop == ModeBR::PLANE && match.alive_agents() && (_fire_t += dt) > 5) _fire_t = 0, input::send({.kind = Event::KEY, .key = Key::SPACE, .pressed = true});
        return;
    }
    const auto loaded = [&](std::string_view gun) {
        const auto rounds = player.ammo.find(gun);
        return rounds != player.ammo.end() && rounds->second.loaded + rounds->second.reserve > 0;
    };
    for (int slot : {8, 7, 3, 2})                // he keeps his gun until it is empty
        if (!loaded(player.weapon()) && loaded(player.weapon_list[size_t(slot)])) player.select_weapon(slot);
    if (_fight(match, dt)) return;
    // _fight may have left the button down when it lost its foe.
    Hands::hold(Mouse::LEFT, false);
    // The next zone is the aim unless something lies within 30 m on open ground; each nearer find
    // shrinks the radius for the rest.
    Vec2 to = match.next_c;
    float nearest = PICKS_UP;
    for (const auto& item : match.loot)
        if (const float far = length(item->p2 - xz(player.position)); !item->taken && far < nearest && match.nav.open(item->p2)) nearest = far, to = item->p2;
    _walk(match, to);
}

void MatchTrial::_walk(ModeBR& match, Vec2 to) {
    Player& player = *game.player;
    const Vec2 here = xz(player.position);
    // Looks for the way once a second, as the steps are taken to be 1/60 s, and drops points
    // nearer than 0.9 m in between.
    if ((_route_t -= 1 / 60.0f) <= 0) _way = match.nav.route(here, to), _route_t = 1;
    while (!_way.empty() && length(_way[0] - here) < 0.9f) _way.erase(_way.begin());
    if (_way.empty()) return;
    // The camera's yaw points backwards, from the next point to him, so that pushing forward leads
    // there.
    player.cam_yaw = heading_of(here - _way[0]);
    player.force_inp = {0, 1};
    player.force_sprint = true;
}

// Picks the nearest living rival in plain view. Returns false when there is nobody to fight, and
// _play then goes on walking.
bool MatchTrial::_fight(ModeBR& match, float dt) {
    Player& player = *game.player;
    const Vec2 here = xz(player.position);
    const Fighter* foe = nullptr;
    float nearest = IN_SIGHT;
    for (const Fighter* one : alive(match.agents))
        if (const float far = length(one->pos2() - here); !one->dead && one->steps && far < nearest && match.nav.los(here, one->pos2())) nearest = far, foe = one;
    const bool armed = player.weapon() != "none";
    if (!foe || (!armed && nearest > FISTS)) return false;
    const Vec2 to = foe->pos2() - here;
    player.cam_yaw = heading_of(-to), player.cam_pitch = -0.12f;
    player.force_aim = armed;
    player.force_inp = {0, 0.85f};
    if ((_fire_t -= dt) <= 0) _fire_t = FIRES_EVERY;
    // Presses for the first 0.13 s of each 0.55 s, while the clock runs from 0.55 down to 0.42.
    // Letting go in between makes each shot a new press.
    Hands::hold(Mouse::LEFT, _fire_t > FIRES_EVERY - 0.13f);
    return true;
}
