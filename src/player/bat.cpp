#include "characters/humanoid.h"
#include "core/constants.h"
#include "core/game.h"
#include "pedestrians/ped.h"
#include "player/player.h"
#include "pose/bat_moves.h"
#include "pose/pose_mod.h"
#include "rules/melee.h"

#include "platform/random.h"

#include <algorithm>
#include <vector>

// Bat, katana and machete: forehand, backhand, a low one, and the one from overhead that ends the fight.

namespace {

constexpr float CHAIN_BREAKS = 1.1f;             // s from one swing's beginning to the next
constexpr int FINISHER = 3;

// Clips by which a swing may be shown, when they strike, and how far from him; an empty one: the plain swing.
struct SwingClip { bool blade; std::string_view move, clip; float contact, touch; };         // s; m
constexpr SwingClip M195_MELEE[] = {
    {false, "fore",  "mx_bat_swing",      1.32f, 1.42f}, {false, "fore",  "",               0,     0},
    {false, "back",  "mx_melee_backhand", 1.03f, 1.45f}, {false, "heavy", "mx_melee_down",  0.80f, 1.46f},
    {true,  "fore",  "mx_melee_horiz",    0.87f, 1.58f}, {true,  "back",  "mx_melee_backhand", 1.03f, 1.58f},
    {true,  "low",   "mx_knife_stab",     0.53f, 1.58f},
    {true,  "heavy", "mx_melee_down",     0.80f, 1.60f}, {true,  "heavy", "mx_melee_horiz", 0.87f, 1.58f},
};
constexpr float STRIKE_TOUCH = 0.82f, HIT_TOUCH = 1.35f;             // m: the plain swings
constexpr float MACHETE_TOUCH = 1.065f;          // m: its arm has one swing, whatever the clip
constexpr float STEPS = 0.85f, STEP_SPEED = 3.5f; // m, m/s: on his way to whom he hits

SwingClip pick(bool blade, std::string_view move) {
    std::vector<SwingClip> fitting;
    for (const SwingClip& row : M195_MELEE)
        if (row.blade == blade && row.move == move) fitting.push_back(row);
    return fitting.empty() ? SwingClip{} : luck.pick(fitting);
}

}  // namespace

// A click always swings; a button held down goes on as long as there is somebody to hit.
void Player::_swing_on() {
    if (!_melee_was_down || _melee_target()) _melee_swing();
}

// The nearest one before him.
Ped* Player::_melee_target() const {
    Ped* best = nullptr;
    float least = 2.6f;
    for (Ped* const person : alive(game->peds)) {
        const Vec3 off = person->position - position;
        const float far = length(off);
        if (!person->dead && far < least && (far < 1 || dot(off / far, C::fwd(heading)) > 0.2f)) least = far, best = person;
    }
    return best;
}

// He steps in, or back, so that he hits with the end of it.
Vec3 Player::_step_to_swing(Vec3 flat, float dt) {
    const Ped* const target = _swing_at.get();
    const float left = (BatMoves::MOVES[_bat_combo].hit - (1 - _swing_t)) / _swing_rate;
    if (!target || _swing_t <= 0 || left <= 0) return flat;
    const Vec3 off = level(target->position - position), way = unit(off);
    heading = turned(heading, heading_of(way), std::min(14 * dt, 1.0f));
    return way * std::clamp((length(off) - _swing_touch) / std::max(left, dt), -STEP_SPEED, STEP_SPEED);
}

void Player::_melee_swing() {
    _bat_combo = _bat_last < CHAIN_BREAKS ? (_bat_combo + 1) % 4 : 0;
    _bat_last = 0;
    const bool finisher = _bat_combo == FINISHER, blade = weapon() != "bat";
    const BatMoves::Move& move = BatMoves::MOVES[_bat_combo];
    _swing_t = 1;
    _swing_rate = 1 / move.dur;
    fire_cd = move.dur * (finisher ? 0.92f : 0.78f);
    hum->pose->bat_move = move.name;

    const float hits = move.hit * move.dur;
    const SwingClip shown = pick(blade, move.name);
    _swing_touch = weapon() == "machete" ? MACHETE_TOUCH : !shown.clip.empty() ? shown.touch : move.name == "low" ? HIT_TOUCH : STRIKE_TOUCH;
    _swing_at = _melee_target();
    if (_swing_at && length(_swing_at.get()->position - position) > _swing_touch + STEPS) _swing_at = {};
    if (!shown.clip.empty() && hum->has_clip(shown.clip)) {
        const float rate = std::clamp(0.5f / std::max(hits, 0.1f), 0.8f, 2.2f), from = std::max(shown.contact - rate * hits, 0.0f), to = shown.contact + 0.6f;
        hum->action(shown.clip, from, rate, to, 0.08f);
        _mx_swing_t = (to - from) / rate;
    } else if ((move.name == "fore" || finisher) && hum->has_clip("mx_bat_strike")) {
        hum->action("mx_bat_strike", 0, hum->ap->find("mx_bat_strike")->second->length / (move.dur * (finisher ? 1.5f : 1.25f)), -1, 0.08f);
        _mx_swing_t = move.dur * (finisher ? 1.45f : 1.2f);
    } else if (hum->has_clip("mx_bat_hit")) {
        const float rate = (1.04f - 0.62f) / std::max(hits, 0.1f);
        hum->action("mx_bat_hit", 0.62f, rate, 1.5f, 0.08f);
        _mx_swing_t = (1.5f - 0.62f) / rate;
    }
}

// In his own time, as the clip: in slow motion, too, the bat hits where it is seen to.
void Player::_swing_step(float dt) {
    _bat_last += dt / hum->time_k;               // the combo waits by the world's clock
    _mx_swing_t = std::max(_mx_swing_t - dt, 0.0f);
    const float before = 1 - _swing_t;
    _swing_t = std::max(_swing_t - dt * _swing_rate, 0.0f);
    hum->pose->swing = _swing_t > 0 ? 1 - _swing_t : 0;
    if (before >= 1 || weapon_kind() != Weapon::SWUNG) return;
    const bool finisher = _bat_combo == FINISHER;
    const float hit = BatMoves::MOVES[_bat_combo].hit, now = 1 - _swing_t;
    const auto passes = [&](float moment) { return before < moment && now >= moment; };
    if (passes(0.7f * hit)) _say_at("whoosh", 1.3f, finisher ? -5.0f : -10.0f, 0.1f, 3, finisher ? 0.9f : 1.4f);
    if (passes(hit)) melee(*this, (finisher ? 62 : 30) * WEAPONS[weapon_idx].hits, finisher);
}
