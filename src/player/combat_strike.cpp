/*
 * Resolves the one instant in which the running blow arrives. _strike sorts the blow by its kind,
 * then tries it on people, props and cars in turn, and lets the camera, clock and speakers answer
 * if something was met. _meets judges one person at a time for _hit_people. All of it reads the
 * move in `cur`, which must be set, while `chain` == 'J' switches each step but the cars from a
 * blow straight ahead to one that works all around him.
 */
#include "player/combat.h"

#include "characters/humanoid.h"
#include "core/constants.h"
#include "core/game.h"
#include "core/sfx.h"
#include "effects/breakables.h"
#include "effects/fx.h"
#include "frontend/hud.h"
#include "pedestrians/ped.h"
#include "player/bullet_time.h"
#include "player/combat_moves.h"
#include "player/player.h"
#include "rules/crime.h"
#include "rules/pickups.h"
#include "vehicles/car.h"

#include "platform/print.h"
#include "platform/run.h"
#include "platform/scene.h"

#include <algorithm>

// The moment in which a blow lands: whom and what it meets, and how that feels.

namespace {

// Added to the move's own reach for people, not for cars: a jab of 1.45 m meets somebody up to
// 1.90 m away.
constexpr float BEYOND = 0.45f;                  // m that a blow still carries behind its reach
constexpr float FIST = 0.38f;                    // m: half the width of its way
constexpr float WITNESSES = 20;                  // m: who is nearer takes fright

}  // namespace

// The three searches are stored first and joined afterwards. Put straight into the `||` they would
// stop at the first success, and a blow that met a person would spare the prop beside him. A slam
// is felt even if it met nothing, since it strikes the ground.
void Combat::_strike() {
    static const bool told = run::env_set("ZG_M195_LOG");
    if (told) say("M195HIT clip=%s t=%.3f frame=%lld", _clip.c_str(), double(t), (long long)scene::frames());
    const bool big = cur->kind == "finisher" || cur->kind == "launch" || cur->kind == "slam", heavy = big || cur->kind == "heavy" || cur->kind == "sweep";
    const bool person = _hit_people(), prop = _hit_props(heavy), car = _hit_cars(heavy);
    if (person || prop || car || chain == 'J') _feel_it(heavy, big);
}

// Is he on the blow's way? far: m over ground; at: where it meets him, NOWHERE if only its wind does.
bool Combat::_meets(const Ped& person, float& far, Vec3& at) const {
    // Height is compared from 1.1 m above his feet to 1 m above the other's, and air_y lifts the
    // latter, so somebody struck into the air is sought where he hangs.
    const Vec3 here = _me->position, ahead = C::fwd(_me->heading), off = person.position + UP * (person.air_y + 1) - (here + UP * 1.1f);
    const float reach = cur->reach + BEYOND;
    far = length(level(off));
    at = NOWHERE;
    // A cheap refusal before the bones are swept. The 0.8 m of slack is for limbs that stick out
    // towards him though the body's middle is farther off.
    if (far > reach + 0.8f || std::abs(off.y) > 1.9f) return false;
    // A slam asks for no direction: with a reach of 2.4 it takes everybody within 2.4 + 0.45 + 0.4
    // = 3.25 m who is not more than 1.2 m off the ground.
    if (chain == 'J') return far <= reach + 0.4f && person.air_y <= 1.2f;

    const bool wide = cur->kind == "sweep" || cur->kind == "finisher";
    // The first test also keeps the division away from a far of zero. 0.25 allows about 75 degrees
    // to either side, 0.1 about 84.
    const bool before_him = far < 0.5f || dot(level(off) / far, ahead) >= (wide ? 0.1f : 0.25f);
    // The path begins 0.15 m behind him, so that somebody pressed against him isn't skipped. The
    // same 0.15 is added to its length, which makes it end exactly `reach` ahead.
    const Vec3 from = here + UP * (cur->kind == "sweep" ? 0.45f : 1.15f) - ahead * 0.15f;
    if (const BoneHit touched = person.hum ? person.hum->sweep_hit(from, from + ahead * (reach + 0.15f), FIST) : BoneHit{}) at = touched.pos;
    const bool meant = wide || &person == _target.get();     // others must stand in its way
    return somewhere(at) || (meant && before_him && far <= reach);
}

bool Combat::_hit_people() {
    Game& game = *_me->game;
    const Vec3 chest = _me->position + UP * 1.1f, ahead = C::fwd(_me->heading);
    bool any = false;
    for (Ped* const person : alive(game.peds)) {
        float far;
        Vec3 at;
        if (person->dead || !_meets(*person, far, at)) continue;
        const Vec3 his = person->position + UP * (1.1f + person->air_y);
        // Cars shield as walls do. Nearer than 0.35 m nothing fits between the two, and the ray
        // would be too short to tell.
        if (far > 0.35f && physics::ray(chest, his, C::L_WORLD | C::L_CAR, {_me})) continue;       // behind a wall
        // `far` is their distance over ground, so this is a unit vector. Almost on top of each
        // other there is no direction to take, and his own serves instead.
        const Vec3 outward = far > 0.2f ? level(person->position - _me->position) / far : ahead;
        if (chain == 'J') person->brawl_hit(cur->dmg, outward, "finisher", cur->push, cur->up);
        else person->brawl_hit(cur->dmg, ahead, cur->kind, cur->push, cur->up);
        any = true;
        if (game.fx) game.fx->impact(somewhere(at) ? at : his + UP * 0.25f, -ahead, true);
        if (game.hud) game.hud->hit_marker(person->dead);
        // The dead were skipped above, so whoever is dead here died of this very blow, and the
        // cash falls once.
        if (person->dead) game.pickups._drop_cash(person->position);
        game.crime.add_crime(person->dead ? 0.9f : 0.2f);
        // Distance counts from the victim, but they take fright at the place of the one who
        // struck.
        for (Ped* const witness : alive(game.peds))
            if (witness != person && !witness->dead && length(witness->position - person->position) < WITNESSES) witness->scare(_me->position);
    }
    return any;
}

bool Combat::_hit_props(bool heavy) {
    const Vec3 here = _me->position, ahead = C::fwd(_me->heading);
    FX* const fx = _me->game->fx;
    if (chain == 'J' && fx)
        for (int k = 0; k < 8; ++k) {
            const Vec3 at = here + C::fwd(float(k) * PI / 4) * 1.3f + UP * 0.05f;
            fx->_emit(*fx->dust_tpl, at, UP), fx->_emit(*fx->smoke_tpl, at, UP);
        }
    // The slam's ring of dust comes before this, so it shows without any breakables too.
    Breakables* const props = Breakables::I;
    if (!props) return false;
    if (chain == 'J') props->hit_area(here + UP * 0.5f, 2.8f, 60, UP * 3);
    // An elbow searches 0.8 * 1.30 = 1.04 m ahead with 18 * 2.5 = 45; a jab brings only 9 * 1.2 =
    // 10.8. Only this second search decides the result; what the slam's wide one breaks isn't
    // counted.
    return props->hit_area(here + ahead * (0.8f * cur->reach) + UP * 0.6f, 0.7f, cur->dmg * (heavy ? 2.5f : 1.2f), ahead * (0.8f * cur->push) + UP * 1.5f) > 0;
}

// Only sheet metal that he can touch.
bool Combat::_hit_cars(bool heavy) {
    const Vec3 ahead = C::fwd(_me->heading);
    bool any = false;
    for (Car* const car : alive(_me->game->cars)) {
        if (car->driver.get() == _me) continue;
        const Vec3 off = _me->position - car->position, fwd = car->fwd(), right = car->right();
        if (length(level(off)) > 12 || std::abs(off.y) > 1.9f) continue;
        // The point of the car's outline nearest to him: his offset in the car's own axes, cut off
        // at half its length and half its width. Measured to the car's middle, a long bonnet right
        // before him would be out of reach.
        const Vec3 side = car->position + fwd * std::clamp(dot(off, fwd), -car->hull.y, car->hull.y) + right * std::clamp(dot(off, right), -car->hull.x, car->hull.x);
        const Vec3 way = level(side - _me->position);
        if (length(way) > cur->reach || dot(unit(way), ahead) < 0.3f) continue;
        any = true;
        car->damage(0.8f * cur->dmg, "melee");
        if (heavy) car->crack_glass();
        if (FX* const fx = _me->game->fx) fx->impact_surface(Vec3{side.x, _me->position.y + 1.1f, side.z}, -ahead, heavy ? "glass" : "metal", car);
    }
    return any;
}

// Shake takes the greater value, so quick blows don't pile it up, while kick and punch add to what
// is still there. Of the big ones only a finisher also slows time.
void Combat::_feel_it(bool heavy, bool big) {
    Player& me = *_me;
    if (BulletTime* const time = BulletTime::I) {
        time->hitstop(big ? 85 : heavy ? 65 : 50);
        if (cur->kind == "finisher") time->auto_(0.75f);
    }
    me.shake = std::max(me.shake, big ? 0.68f : heavy ? 0.42f : 0.28f);
    me.cam_kick += big ? 0.038f : 0.016f;
    me.fov_punch += big ? 1.6f : heavy ? 0.9f : 0.5f;
    if (!Sfx::I) return;
    const Vec3 at = me.position + C::fwd(me.heading) + UP * 1.3f;
    Sfx::I->play(big ? "melee_thud" : "melee_slap", at, big ? 4 : 1, 0.08f, 5);
    if (big) Sfx::I->play("bone_crack", at, -2, 0.08f, 5);
}
