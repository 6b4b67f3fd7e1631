// Shots and fists of a rival.
#include "arena/fighter.h"
#include "characters/humanoid.h"
#include "core/constants.h"
#include "core/game.h"
#include "core/sfx.h"
#include "effects/fx.h"
#include "player/player.h"
#include "pose/pose_mod.h"
#include "vehicles/car.h"

#include "platform/random.h"

#include <algorithm>

namespace {

// lands is compared with plain seconds since the start of the blow. rate goes to the clip alone,
// so changing one means matching the other by hand.
struct Punch { std::string_view clip; float rate, lands, damage; std::string_view kind; };       // lands: s
constexpr Punch PUNCHES[] = {
    {"x_l1_jab",    1.35f, 0.20f,  8, "light"},
    {"x_l2_cross",  1.30f, 0.24f, 10, "light"},
    {"x_l3_hook",   1.20f, 0.30f, 12, "heavy"},
    {"x_push_kick", 1.15f, 0.36f, 14, "heavy"},
};
constexpr float SHOWN = 110, HEARD = 90;         // m from the player

}  // namespace

// Takes for granted what step() has just checked: a round in the magazine and a living target,
// which is used here without a null test.
void Fighter::_shoot() {
    Game& game = *mode->game;
    Player& player = *game.player;
    Node* const target = _target.get();
    --mag;
    // Pistol and shotgun pause after each shot. The others fire bursts: a draw of 4 gives four
    // shots, three of them followed by 0.1 s and the last by the long pause and a new draw.
    if (gun == "pistol") _fire_cd = luck.uniform(0.42f, 0.85f);
    else if (gun == "shotgun") _fire_cd = luck.uniform(0.9f, 1.3f);
    else if (--_burst <= 0) _burst = luck.whole(3, 6), _fire_cd = luck.uniform(0.6f, 1);
    else _fire_cd = 0.1f;
    PoseMod& pose = *hum->pose;
    // Quick shots add up to a cap, and _move() lets both values die down again.
    pose.kick = std::min(pose.kick + (gun == "pistol" ? 1.0f : 0.45f), 2.0f);
    pose.shoulder = std::min(pose.shoulder + 2, 8.0f);

    // Far off his body is hidden, so the muzzle is reckoned from his position and heading.
    const Node* const muzzle = lod < 2 ? hum->muzzle() : nullptr;
    const Vec3 from = muzzle ? muzzle->world_place().origin : position + UP * 1.4f + C::fwd(heading) * 0.5f;
    const Vec3 aim = target->position + UP * 1.2f, dir = unit(aim - from);
    const float far = length(aim - from);
    // Skill 0.5 at 16 m gives 0.5 * (1.2 - 0.5) = 0.35. Against the player that falls to about
    // 0.30, and to 0.24 if he moves faster than 4 m/s. These cuts come after the clamp, so they
    // can go below 0.06.
    float chance = std::clamp(aim_skill * (1.2f - far / 32), 0.06f, 0.8f);
    if (target == &player) chance *= 0.85f * (length(player.velocity) > 4 ? 0.8f : 1);
    if (pose.aim_w < 0.7f) chance *= 0.5f;
    const bool hits = luck.uniform() < chance;
    const float side = luck.uniform(-1.4f, 1.4f), high = luck.uniform(-0.6f, 1.2f), beyond = luck.uniform(2, 8);
    // Chance has already decided the shot; a miss merely draws the tracer past the target and 2 to
    // 8 m beyond.
    const Vec3 end = hits ? aim : aim + unit(cross(dir, UP)) * side + UP * high + dir * beyond;
    if (game.fx && _dist_p < SHOWN) {
        game.fx->muzzle(muzzle ? muzzle->world_place() : Transform{basis(shortest_turn({0, 0, 1}, dir)), from}, gun == "smg", 1, muzzle);
        game.fx->tracer(from, end, gun);
    }
    if (Sfx::I && _dist_p < HEARD) Sfx::I->gun(gun, from, -2);
    if (!hits) return;
    // The shotgun fades with distance: 26 up to 4 m, 20 at 10 m, 6 from 24 m on.
    const float damage = gun == "pistol" ? 12 : gun == "smg" ? 7 : gun == "rifle" ? 9 : std::clamp(30 - far, 6.0f, 26.0f);
    if (target == &player) {
        if (player.car) player.damage(damage, dir);
        else player.bullet_hit(from, damage);
        return mode->on_player_hit(*this, damage);
    }
    const bool head = luck.uniform() < 0.15f;
    // Has to outlive the hit() below, which reads it to learn whom to blame.
    const Blame mine(this);
    static_cast<Fighter*>(target)->hit(head ? 2 * damage : damage, dir, 2, head ? "head" : "upper");
    if (game.fx && _dist_p < SHOWN) game.fx->impact(end, -dir, true);
}

void Fighter::_start_attack() {
    _atk = size_t(luck.whole(0, int(std::size(PUNCHES)) - 1));
    _atk_t = 0, _atk_done = false;
    _atk_cd = luck.uniform(0.6f, 1.2f);
    hum->action(PUNCHES[_atk].clip, 0, PUNCHES[_atk].rate, 0.95f, 0.08f);
}

void Fighter::_attack_tick(float dt) {
    const Punch& punch = PUNCHES[_atk];
    _atk_t += dt;
    if (!hum->has_clip(punch.clip)) hum->pose->swing = std::clamp(_atk_t / (punch.lands + 0.25f), 0.0f, 1.0f);
    Node* const target = _target.get();
    // The flag lets a blow be judged once, whether it reaches him or not.
    if (!_atk_done && _atk_t >= punch.lands && _alive(target)) {
        _atk_done = true;
        const Player* const player = mode->game->player;
        const Car* const car = target == player ? player->car.get() : nullptr;
        const Vec3 off = level((car ? car->position : target->position) - position), forward = C::fwd(heading);
        const float far = length(off);
        // The foe must be within about 75 degrees of straight ahead, except nearer than 0.6 m,
        // where direction means little. A car gets 3 m because the distance runs to its middle.
        if (far < (car ? 3 : 1.9f) && (far < 0.6f || dot(unit(off), forward) > 0.25f)) _apply_melee(forward);
    }
    // A jab lands at 0.2 s and is over at 0.6 s; -1 frees him to walk his route and strike again.
    if (_atk_t >= punch.lands + 0.4f) _atk_t = -1, hum->pose->swing = 0;
}

void Fighter::_apply_melee(Vec3 forward) {
    const Punch& punch = PUNCHES[_atk];
    Game& game = *mode->game;
    Player& player = *game.player;
    Node* const target = _target.get();
    if (target != &player) {
        const Blame mine(this);
        // _alive() let through just rivals and the player, so whoever isn't the player can be cast
        // to Fighter.
        static_cast<Fighter*>(target)->brawl_hit(punch.damage, forward, punch.kind, 1.6f);
    } else if (Car* const car = player.car.get()) {
        car->hp -= 1.5f * punch.damage;
        player.shake = 0.25f;
    } else {
        // Health and armour are compared as a sum, since armour alone may have paid for the blow.
        const float before = player.health + player.armor;
        player.damage(punch.damage, forward);
        if (player.health + player.armor < before) player.velocity += forward * 3 + UP * 1.2f;      // he hasn't dodged it
        mode->on_player_hit(*this, punch.damage);
    }
    if (_dist_p > 50) return;
    if (game.fx) game.fx->impact(target->position + UP * 1.3f, -forward, true);
    if (Sfx::I) Sfx::I->play("melee_slap", target->position + UP, -3, 0.08f);
}
