/*
 * Rewards car jumps and runs the timed mayhem that starts when the player walks into a mask.
 * setup() has to come first: it reads the saved progress and places the masks still to be done.
 * After that step() judges the jump, then either continues the running mayhem or looks for a mask
 * within reach. Both activities record success by index in their maps, and _save() writes the two
 * together.
 */
#include "activities/collectibles.h"

#include "activities/missions.h"
#include "activities/progress.h"
#include "city/world.h"
#include "core/game.h"
#include "core/mats.h"
#include "core/sfx.h"
#include "core/ui_kit.h"
#include "frontend/hud.h"
#include "pedestrians/ped.h"
#include "player/player.h"
#include "rules/pickup_looks.h"
#include "rules/pickups.h"
#include "vehicles/car.h"

#include "platform/json.h"
#include "platform/print.h"
#include "platform/scene.h"
#include "platform/visual.h"

#include <algorithm>

Collectibles* Collectibles::I = nullptr;

namespace {

constexpr float RAMPAGE_T = 60;                  // s
constexpr int RAMPAGE_N = 12, RAMPAGE_PAYS = 2500;
constexpr float NEAR_RAMP = 18, LONG_ENOUGH = 0.7f;          // m, s

}  // namespace

Collectibles* Collectibles::setup(Game* game) {
    I = this;
    _game = game, _world = game->world;
    const Config kept = progress::read();
    jumps_done = kept.get("side", "jumps", std::map<int, bool>{});
    ramp_done = kept.get("side", "rampages", std::map<int, bool>{});
    for (int i = 0; i < int(_world->zombie_pts.size()); ++i) {
        // The index is also the key in the saved progress, so reordering zombie_pts would assign
        // old successes to other masks.
        const Vec3 p = _world->zombie_pts[size_t(i)], at{p.x, _world->ground_base(p.x, p.z) + 1, p.z};
        if (!ramp_done.contains(i)) _masks.push_back({at, pickup_looks::mask(*this, at), i});
    }
    return this;
}

void Collectibles::leaving() {
    // If another instance has already put itself there, its pointer stays.
    if (I == this) I = nullptr;
}

void Collectibles::_save() const {
    const auto text = [](const std::map<int, bool>& done) {
        Json all = Json::object();
        for (const auto& [i, so] : done) all[std::to_string(i)] = so;
        return all;
    };
    // Both maps are turned into JSON beforehand and travel inside the lambda, which therefore
    // needs nothing of this object.
    progress::write([jumps = text(jumps_done), rampages = text(ramp_done)](Config& kept) {
        kept.set("side", "jumps", jumps);
        kept.set("side", "rampages", rampages);
    });
}

void Collectibles::step(float dt) {
    if (!_game->player || !_game->started) return;
    for (const Mask& one : _masks) one.node->rotation.y = 1.5f * _game->t;
    _jump(dt);
    if (busy()) {
        _mayhem(dt);
    } else if (!Missions::I || !Missions::I->active()) {     // or it would hide what the mission asks for
        const Vec3 at = _game->player_world_pos();
        for (size_t k = _masks.size(); k-- > 0;) {
            if (length(level(_masks[k].pos - at)) >= 1.6f) continue;
            // This takes a reference into _masks, so it has to run before the erase. A mask whose
            // mayhem fails is gone as well, but it isn't in ramp_done and returns with the next
            // setup().
            _begin_mayhem(_masks[k]);
            _masks[k].node->retire();
            _masks.erase(_masks.begin() + std::ptrdiff_t(k));
            break;
        }
    }
}

int Collectibles::_ramp_at(Vec3 place) const {
    int nearest = -1;
    // Starting at the limit means a ramp 18 m away or farther can't win, and the result stays -1.
    float least = NEAR_RAMP;
    for (size_t i = 0; i < _world->ramps.size(); ++i)
        if (const float far = length(_world->ramps[i].p - xz(place)); far < least) least = far, nearest = int(i);
    return nearest;
}

void Collectibles::_jump(float dt) {
    const Vec3 at = _game->player_world_pos();
    if (const Car* const car = _game->player->car.get(); car && car->air) {
        // Zero marks the first step in the air: only then are the place and ramp of the take-off
        // noted.
        if (_air_t == 0) _air_from = at, _air_ramp = _ramp_at(at);
        _air_t += dt;
        return;
    }
    // He gets here on the ground or without a car. Short hops and jumps away from a ramp pay
    // nothing.
    if (_air_t > LONG_ENOUGH && _air_ramp >= 0) {
        const float far = length(level(at - _air_from));
        // 30 m in 2 s make 200 + 360 + 600 = 1160, and 2320 the first time on this ramp.
        int bonus = int(200 + 12 * far + 300 * _air_t);
        const bool first = !jumps_done.contains(_air_ramp);
        if (first) jumps_done[_air_ramp] = true, bonus *= 2, _save();
        _game->player->earn(bonus);
        if (_game->hud) {
            _game->hud->banner(format(first ? "BIG AIR BONUS!  $%d" : "STUNT  $%d", bonus), 3.5f);
            _game->hud->note(format("Airtime %.1f s  •  %.0f m", double(_air_t), double(far)), 3);
        }
    }
    _air_t = 0;
}

void Collectibles::_begin_mayhem(const Mask& at) {
    rampage = {RAMPAGE_T, {}, at.i, 0};
    if (Missions::I) Missions::I->hush();
    // The victims are chosen once, at the start: whoever turns up later doesn't count.
    for (Ped* one : alive(_game->peds))
        if (!one->dead && length(one->position - at.pos) < 120) rampage.alive.push_back(one);
    if (_game->hud) _game->hud->banner("MAYHEM!", 3);
    Player& player = *_game->player;
    const auto smg = std::find(player.weapon_list.begin(), player.weapon_list.end(), "smg");
    // Only an unarmed player is given the gun; otherwise he keeps what he holds.
    if (player.weapon() == "none") player.ammo["smg"] = {30, 120}, player.select_weapon(int(smg - player.weapon_list.begin()));
    if (Sfx::I) Sfx::I->play_ui("slowmo_in", -6, 0.7f);
}

// Each victim counts once, whatever becomes of him later.
void Collectibles::_mayhem(float dt) {
    rampage.t -= dt;
    // erase_if returns how many it removed, so three victims in one step add three.
    rampage.kills += int(std::erase_if(rampage.alive, [](const Handle<Ped>& one) { return !one || one.get()->dead; }));
    // Decided before the clock is looked at: the twelfth victim in the very last step still wins.
    const bool won = rampage.kills >= RAMPAGE_N;
    if (_game->hud) _game->hud->mission = format("MAYHEM: take down %d  (%d / %d)   %d s", RAMPAGE_N, rampage.kills, RAMPAGE_N, int(rampage.t));
    if (!won && rampage.t > 0) return;
    if (won) {
        ramp_done[rampage.i] = true;
        _save();
        _game->player->earn(RAMPAGE_PAYS);
    }
    if (_game->hud) _game->hud->banner(won ? "MAYHEM COMPLETE!  +$2500" : "MAYHEM FAILED", won ? 4 : 3), _game->hud->mission.clear();
    // The reset sets i back to -1, which ends busy(). It comes last because the lines above still
    // read the index.
    rampage = {};
}

void Collectibles::caught() {
    if (!busy()) return;
    if (_game->hud) _game->hud->mission.clear();
    rampage = {};
}

std::string Collectibles::counts() const {
    const int stashes = int(_world->pickups_pos.size());
    return format("Stashes %d/%d    Jumps %d/%d    Mayhem %d/%d", stashes - _game->pickups._big_left(), stashes, int(jumps_done.size()), int(_world->ramps.size()),
                  int(ramp_done.size()), int(_world->zombie_pts.size()));
}
