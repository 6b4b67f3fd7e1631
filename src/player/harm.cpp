/*
 * Takes blows to the player. bullet_hit() chooses a point on the body, finds the zone that the
 * shot meets and passes the scaled amount to damage(), which spends armour, then health, then
 * moves the body and, at 0 health, ends in death.wasted().
 */
#include "characters/humanoid.h"
#include "core/constants.h"
#include "core/game.h"
#include "core/settings.h"
#include "effects/fx.h"
#include "player/combat.h"
#include "player/player.h"
#include "player/touch_controls.h"
#include "pose/pose_mod.h"
#include "rules/death.h"
#include "rules/zone_harm.h"

#include "platform/random.h"

#include <algorithm>

// What hurts the player.

namespace {

constexpr float ARMOUR_TAKES = 0.7f;             // of every blow, while it lasts
constexpr float FELT = 4, HEAVY = 45;            // hit points: the body reacts; it stumbles

}  // namespace

void Player::damage(float amount, Vec3 hit_dir) {
    // Written as a negation so that NaN is turned away with 0 and less. iframes count on foot
    // alone.
    if (!(amount > 0) || (!car.get() && combat->iframes > 0)) return;
    // A blow of 40 costs 28 armour and 12 health; with 20 armour left, 20 and 20. FELT and HEAVY
    // look at what is left over.
    const float absorbed = std::min(armor, ARMOUR_TAKES * amount);
    armor -= absorbed;
    amount -= absorbed;
    health = std::max(health - amount, 0.0f);
    shake = 0.4f;
    if (amount > 0.5f) TouchControls::haptic(int(std::clamp(30 + 4 * amount, 30.0f, 160.0f)));
    if (!car.get() && amount > FELT && !_is_down()) {
        hum->hit_react("upper", amount > HEAVY, hit_dir);
        if (amount > HEAVY) _begin_stumble();
    } else if (!car.get() && length(hit_dir) > 0) {
        hum->flinch(hit_dir);                    // and goes on with what he does
    }
    if (health > 0) return;
    _end_stunts();
    if (at_door() || exit_t > 0) exit_car(true);         // he falls beside the car
    game->death.wasted();
}

std::string Player::bullet_hit(Vec3 shooter, float amount) {
    const bool head = luck.uniform() < 0.14f;
    Vec3 aim = head ? hum->bone_pos("Head") + UP * 0.06f : hum->bone_pos("Spine2");
    for (float* axis : {&aim.x, &aim.y, &aim.z}) *axis += luck.uniform(-0.08f, 0.08f);
    const Vec3 dir = unit(aim - shooter);
    const BoneHit hit = car.get() ? BoneHit{} : hum->ray_hit(shooter, dir, length(aim - shooter) + 1);
    // A ray that meets no bone, and a shot at him in a car, still hurt as "upper".
    const std::string zone = hit ? hit.zone : "upper";
    damage(amount * harm_at(PZONE, zone), dir);
    if (zone == "head" && !car.get()) {
        hum->hit_react("head", false, dir);
        if (hit && game->fx) game->fx->impact(hit.pos, -dir, true);
        _say_at("headshot", hum->bone_pos("Head").y - position.y, -4, 0.1f, 3);
    }
    return zone;
}

void Player::_begin_stumble() {
    _stumble_from = position;
    _was_fast = false;
    if (enter_t > 0 || vault_t >= 0 || slide_t > 0 || health <= 0) hum->pose->stumble_k = 0;
}

void Player::start_death_cam() {
    // Below 0 it isn't running; a second call doesn't start it anew.
    if (death_t < 0) death_t = _from_above = 0;
    _aim_at_nobody();
}

void Player::stop_death_cam() { death_t = -1; }
