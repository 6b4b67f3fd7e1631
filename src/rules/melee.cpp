/*
 * Carries out one swing of a held weapon: it strikes the props ahead, then each living person the
 * swing meets with nothing solid between. Each one hit takes damage, raises the wanted level and
 * alarms those around. The jolt to time and camera and the sounds follow once per swing, however
 * many were hit.
 */
#include "rules/melee.h"

#include "characters/humanoid.h"
#include "core/constants.h"
#include "core/game.h"
#include "core/sfx.h"
#include "effects/breakables.h"
#include "effects/fx.h"
#include "frontend/hud.h"
#include "pedestrians/ped.h"
#include "player/bullet_time.h"
#include "player/player.h"
#include "rules/crime.h"
#include "rules/pickups.h"

#include <algorithm>

namespace {

constexpr float REACH = 1.75f, WIDE = 0.4f;      // m that the thing in his hand sweeps: ahead, to each side
constexpr float SURE = 1.9f;                     // m: whoever is nearer and before him is hit anyway

// NOWHERE: the swing passes him.
Vec3 meets(const Player& player, const Ped& person, Vec3 ahead) {
    // The sweep begins 0.1 m behind him, so that someone pressed against him is still caught; it
    // ends 1.65 m ahead.
    const Vec3 from = player.position + UP * 1.15f - ahead * 0.1f, off = person.position - player.position;
    if (length(off) > 2.6f) return NOWHERE;
    if (const BoneHit hit = person.hum ? person.hum->sweep_hit(from, from + ahead * REACH, WIDE) : BoneHit{}) return hit.pos;
    // Where the sweep finds no bone, nearness decides: below 1.9 m and within about 78 degrees of
    // straight ahead counts as a hit at chest height.
    return length(off) < SURE && dot(unit(off), ahead) > 0.2f ? person.position + UP * 1.3f : NOWHERE;
}

}  // namespace

void melee(Player& player, float damage, bool finisher) {
    Game& game = *player.game;
    const Vec3 ahead = C::fwd(player.heading), chest = player.position + UP * 1.1f;
    if (Breakables::I) Breakables::I->hit_area(player.position + ahead * 1.1f + UP * 0.6f, 0.8f, 2 * damage, ahead * 6 + UP * 1.5f);

    bool any = false;
    for (Ped* const person : alive(game.peds)) {
        const Vec3 at = person->dead ? NOWHERE : meets(player, *person, ahead);
        // A wall or a car between the two chests stops the blow.
        if (!somewhere(at) || physics::ray(chest, person->position + UP * 1.1f, C::L_WORLD | C::L_CAR, {&player})) continue;
        any = true;
        person->brawl_hit(damage, finisher ? ahead + UP * 0.35f : ahead, "heavy", finisher ? 5.5f : 3.4f);
        if (game.fx) game.fx->impact(at, -ahead, true);
        // dead is read again after brawl_hit. Those already dead were passed over above, so here
        // it means that this blow killed: cash drops and the crime weighs 0.9 instead of 0.25.
        if (game.hud) game.hud->hit_marker(person->dead);
        if (person->dead) game.pickups._drop_cash(person->position);
        else person->scare(player.position);
        Ped::alarm(person->position);
        game.crime.add_crime(person->dead ? 0.9f : 0.25f);
    }
    // Broken props alone bring no jolt and no sound from here.
    if (!any) return;
    if (BulletTime::I) BulletTime::I->hitstop(finisher ? 110 : 70);
    // The stronger shake stays, while the kick adds up from swing to swing.
    player.shake = std::max(player.shake, finisher ? 0.55f : 0.32f);
    player.cam_kick += finisher ? 0.02f : 0.01f;
    const Vec3 there = player.position + ahead + UP;
    if (Sfx::I) Sfx::I->play("melee_thud", there, finisher ? 4 : 2, 0.08f, 3);
    if (!finisher) return;
    if (Sfx::I) Sfx::I->play("bone_crack", there, -2, 0.08f, 4);
    if (game.fx) game.fx->impact(player.position + ahead * 1.2f + UP * 1.2f, -ahead, true);
}
