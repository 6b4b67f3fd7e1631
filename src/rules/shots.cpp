/*
 * Follows a bullet of the player from muzzle to end and deals out what it does. on_shot packs the
 * shot into a Bullet and asks its methods in a fixed order, people first and the bare surface
 * last; the first that takes it ends the search. Glass and wood call on_shot again from behind the
 * surface with less damage and a higher passed, which bounds the recursion. ray_bodies finds
 * living people and also serves rockets, while the fallen have a search of their own.
 */
#include "rules/shots.h"

#include "characters/gore.h"
#include "characters/humanoid.h"
#include "city/world.h"
#include "core/constants.h"
#include "core/game.h"
#include "core/sfx.h"
#include "core/weapons.h"
#include "effects/breakables.h"
#include "effects/fx.h"
#include "frontend/hud.h"
#include "pedestrians/ped.h"
#include "player/bullet_time.h"
#include "player/player.h"
#include "rules/crime.h"
#include "rules/occupants.h"
#include "rules/pickups.h"
#include "rules/zone_harm.h"
#include "vehicles/car.h"
#include "vehicles/car_kinds.h"

#include "platform/random.h"

#include <algorithm>

namespace {

constexpr int MOST_PASSED = 2;                   // surfaces on one bullet's way
constexpr float LEAST_DAMAGE = 4;                // below that nothing goes on

// The part of its force that a bullet keeps.
float pen_factor(std::string_view surface, std::string kind) {
    // Kinds such as "Glass" come with capitals. Glass and window may stand anywhere in the name,
    // but wooden kinds must match whole: "palm" gives 0.48, while a longer name that contains it
    // gives 0, which stops the bullet.
    for (char& letter : kind) letter = char(std::tolower(letter));
    if (surface == "glass" || kind.find("glass") != kind.npos || kind.find("window") != kind.npos) return 0.82f;
    constexpr std::string_view WOODEN[] = {"bench", "lounger", "rack", "palm", "crate", "plank", "door"};
    return surface == "wood" || std::find(std::begin(WOODEN), std::end(WOODEN), kind) != std::end(WOODEN) ? 0.48f : 0;
}

Vec3 pen_impulse(const Player& shooter, Vec3 dir) {
    const Gun* const gun = gun_of(shooter.weapon());
    const bool shotgun = shooter.weapon() == "shotgun";
    // Weak guns still push with 8: a push of 3 makes 7.8 and is raised. A shotgun with a push of
    // 10 gives 26 * 1.4 = 36.4.
    const float push = std::max(8.0f, (gun ? gun->push : 3.0f) * 2.6f) * (shotgun ? 1.4f : 1.0f);
    return dir * push + UP * (shotgun ? 2.4f : 1.15f);
}

// Where a bullet meets the sea; NOWHERE when it doesn't.
Vec3 ray_water(const World& world, Vec3 from, Vec3 end) {
    const float fall = end.y - from.y;
    if (std::abs(fall) < 0.0001f) {
        // A level shot never crosses the sea's height, so it counts as wet only if it runs close
        // to it, from 0.5 m below to 0.45 m above. Eight points along the way are then tried for
        // water.
        if (from.y - C::SEA_Y > 0.45f || C::SEA_Y - from.y > 0.5f) return NOWHERE;
        for (int k = 1; k <= 8; ++k) {
            const Vec3 at = lerp(from, end, float(k) / 8);
            if (world.is_water(at.x, at.z)) return {at.x, C::SEA_Y, at.z};
        }
        return NOWHERE;
    }
    const float k = (C::SEA_Y - from.y) / fall;
    // The 5 percent beyond the end catch a shot that stops just above the water. From 2 m above
    // the sea to 0.05 m above it, k is 2 / 1.95 = 1.03, and the splash is put at the end point.
    if (k < 0 || k > 1.05f) return NOWHERE;
    const Vec3 at = lerp(from, end, std::min(k, 1.0f));
    return world.is_water(at.x, at.z) ? Vec3{at.x, C::SEA_Y, at.z} : NOWHERE;
}

constexpr float HEARD = 60;                      // m: whoever is nearer to a shooter takes fright

// Heavy guns take off what they hit: shotguns from near by, rifles a head that is held up.
bool severs(Ped& person, std::string_view gun, const PersonHit& met, Vec3 dir, float far) {
    // A head counts as held up when its bone is more than 12 cm above Spine2, so somebody lying
    // down doesn't lose it.
    const bool head = met.zone == "head", upright = person.hum && person.hum->bone_pos("Head").y - person.hum->bone_pos("Spine2").y > 0.12f;
    // Chance is drawn only for a shotgun nearer than 9 m, since the conditions before it cut the
    // rest short.
    const bool shotgun = gun == "shotgun" && far < 9 && luck.uniform() < 0.8f, rifle = (gun == "rifle" || gun == "sniper") && head;
    if (!(shotgun || rifle) || (head && !upright) || (!head && met.zone != "arm" && met.zone != "upper")) return false;
    // No bone for the zone means that nothing comes off.
    const std::string bone = Gore::bone_for(person, met.zone, met.pos);
    return !bone.empty() && Gore::sever(person, bone, dir, gun == "shotgun" ? 7.0f : 5.0f);
}

void shoot_person(Game& game, Player& shooter, Vec3 from, const PersonHit& met, Vec3 dir, float damage) {
    Ped& person = *met.ped;
    const Gun* const gun = gun_of(shooter.weapon());
    const bool head = met.zone == "head", deadly = head || met.zone == "neck";
    float push = gun ? gun->push : 3;
    const float far = length(met.pos - from);
    // Pellets spread, so the push fades with distance: 1.4 times close up, 1.1 times at 6 m, and
    // from 15.6 m on 0.3 times.
    if (shooter.weapon() == "shotgun") push *= std::clamp(1.6f - far / 12, 0.3f, 1.4f);
    person.last_hurt_by = &shooter;
    person.hit(damage * harm_at(ZONE_DMG, met.zone), dir, push, met.zone);
    // The callers pass only living people, so dead after the hit means that this bullet killed
    // him. Slow motion, cash and the crime of killing below rest on that.
    const bool killed = person.dead;
    if (person.sort == Ped::COP) game.crime.add_crime(0.9f, 2);
    if (game.fx) {
        game.fx->impact(met.pos, -dir, true);
        if (deadly) game.fx->impact(met.pos, -dir, true), game.fx->impact(met.pos + dir * 0.25f, dir, true);
    }
    if (game.hud) game.hud->hit_marker(killed, head);
    if (Sfx* const sfx = Sfx::I) {
        sfx->play("imp_flesh", met.pos, killed ? 0 : -3, 0.08f, 3);
        if (head) sfx->play("headshot", met.pos, 2, 0.06f, 4), sfx->play_ui("headshot", -12, 1.15f);
        if (killed) sfx->play("body_fall", person.position, -2, 0.08f, 3);
    }
    BulletTime* const time = BulletTime::I;
    if (killed) {
        if (severs(person, shooter.weapon(), met, dir, far)) shooter.shake = std::max(shooter.shake, 0.3f);
        // Slow motion that already runs isn't started anew.
        if (time && deadly && !time->slow()) time->auto_(0.55f);
        if (time) time->hitstop(head ? 45 : 30);
        shooter.shake = std::max(shooter.shake, head ? 0.22f : 0.15f);
        shooter.on_kill_feedback(head);
        game.pickups._drop_cash(person.position);
        game.crime.add_crime(1);
    } else if (time && head) {
        time->hitstop(25);
    }
}

// The nearest of the fallen on a bullet's way; NOWHERE without one.
Vec3 ray_corpse(const Game& game, Vec3 from, Vec3 dir, float reach) {
    Vec3 nearest = NOWHERE;
    for (const Ped* person : alive(game.peds)) {
        if (!person->dead || !person->hum) continue;
        const Vec3 middle = person->hum->bone_pos("Hips");
        const float far = dot(middle - from, dir);
        // A cheap test before the bones are tried: the hips must lie within 1.4 m of the line and
        // not more than 0.6 m beyond either end of it.
        if (far < -0.6f || far > reach + 0.6f || length(from + dir * far - middle) > 1.4f) continue;
        // Each hit shortens reach, so a later body can only win by being nearer.
        if (const BoneHit hit = person->hum->ray_hit(from, dir, reach)) reach = hit.t, nearest = hit.pos;
    }
    return nearest;
}

// Whatever lies about loosely is flung away.
void shove(Body& thing, Vec3 at, Vec3 impulse) {
    // The floor keeps tiny things from racing off: a push of 8 on 0.2 kg adds 40 m/s to the
    // velocity below, never more.
    const float kg = std::max(thing.kg, 0.2f);
    const Vec3 arm = at - thing.world_place().origin;
    thing.impulse(impulse, at);
    thing.velocity += impulse / kg;
    thing.spin += cross(arm, impulse) * (0.55f / kg);
}

// A bullet on its way. What it may meet is asked in turn, and tells whether it ends there.
struct Bullet {
    Player& shooter;
    Game& game;
    Vec3 from, to, dir;
    const Hit& surface;
    float damage;
    int passed;                                  // surfaces so far

    Vec3 end() const { return surface ? surface.point : to; }
    void is_heard() const;
    bool hits_seated(const PersonHit& known) const, hits_person(const PersonHit& known) const, hits_fallen() const;
    bool falls_into_the_sea() const, breaks_something() const;
    bool hits_car_part() const, hits_vehicle() const;
    void hits_surface() const;
    void goes_through(float keeps) const;
    void tells_of(const Car& car) const;
};

void Bullet::is_heard() const {
    bool heard = false;
    // The distance is taken from the shooter and not from the muzzle. However many hear it, one
    // shot is one crime.
    for (Ped* const witness : alive(game.peds))
        if (!witness->dead && length(witness->position - shooter.position) < HEARD) heard = true, witness->scare(shooter.position, true);
    if (heard) game.crime.add_crime(0.18f);
}

// Nobody is safe at the wheel because somebody stands behind his car.
bool Bullet::hits_seated(const PersonHit& known) const {
    // A known person with nothing solid before him is nearer than any car body, so he is left to
    // hits_person.
    if (known && !known.surface_first) return false;
    // The search goes 3.5 m past the shot's end, because that end may be the car's outside with
    // the driver behind it.
    const OccupantHit seated = ray_occupants(game, from, dir, length(to - from) + 3.5f, surface);
    // Somebody standing in front of the seated one takes the bullet instead.
    if (!seated || ray_bodies(game, from, dir, seated.t)) return false;
    hit_seated_occupant(shooter, seated, damage, dir);
    return true;
}

bool Bullet::hits_person(const PersonHit& known) const {
    PersonHit person = known;
    // Without a known person, or when he has died since he was found, the way is searched afresh.
    // A living one behind something solid is left alone here, so that the surface gets its turn
    // and may let the bullet through to him.
    if (!known || known.ped->dead) person = ray_bodies(game, from, dir, length(to - from) + 0.3f);
    else if (known.surface_first) return false;
    if (person) shoot_person(game, shooter, from, person, dir, damage);
    return bool(person);
}

bool Bullet::hits_fallen() const {
    // The fallen are sought only as far as the surface, plus 0.3 m, so a wall covers them.
    const Vec3 fallen = ray_corpse(game, from, dir, length(end() - from) + 0.3f);
    if (!somewhere(fallen)) return false;
    if (game.fx) game.fx->corpse_hit(fallen, -dir);
    if (Sfx::I) Sfx::I->play("imp_flesh", fallen, -6, 0.08f, 3);
    return true;
}

bool Bullet::falls_into_the_sea() const {
    const Vec3 splash = game.world ? ray_water(*game.world, from, end()) : NOWHERE;
    if (somewhere(splash) && game.fx) game.fx->splash(splash);
    return somewhere(splash);
}

// Lamps, panes, crates: whatever can break.
bool Bullet::breaks_something() const {
    Breakables* const things = surface ? Breakables::I : nullptr;
    if (!things) return false;
    const int thing = things->item_of(surface.body, surface.shape, surface.point);
    // Copied before the blow, so that the effect and the loss of force don't depend on what
    // becomes of the item.
    const std::string kind = thing >= 0 ? things->items[size_t(thing)].kind : "";
    if (!things->hit_body(surface.body, damage, pen_impulse(shooter, dir), surface.point, surface.shape)) return false;
    // Whatever is neither glass nor wood looks like metal and, with a factor of 0, also stops the
    // bullet.
    if (game.fx) game.fx->impact_surface(surface.point, surface.normal, kind == "Glass" ? "glass" : pen_factor("", kind) > 0 ? "wood" : "metal");
    goes_through(pen_factor("", kind));
    return true;
}

bool Bullet::hits_car_part() const {
    const Car::Shot part = Car::shoot_ray(game.cars, from, dir, length(end() - from) + 0.3f, damage, shooter.weapon(), &shooter);
    if (part) tells_of(*part.car);
    return bool(part);
}

// Boats, aircraft and all else that has no parts to lose.
bool Bullet::hits_vehicle() const {
    Car* const car = dynamic_cast<Car*>(surface.body);
    if (!car) return false;
    const CarKind* const kind = car_kind(car->kind);
    // These vehicles have no panes of their own to hit, so height decides: more than 1.02 m above
    // the car's position is glass, anything lower is dented. Road vehicles and two-wheelers that
    // get here are always dented, burnt ones too.
    const bool pane = kind && kind->family != Family::ROAD && kind->family != Family::TWO_WHEELS && !car->burnt && surface.point.y > car->position.y + 1.02f;
    if (game.fx) game.fx->impact_surface(surface.point, surface.normal, pane ? "glass" : "metal", car);
    if (pane) car->crack_glass();
    else car->dent(surface.point, dir, 0.035f);
    car->damage(damage, "bullet", shooter.weapon());
    tells_of(*car);
    return true;
}

void Bullet::hits_surface() const {
    if (!surface) return;
    const std::string made_of = FX::surface_of(surface.body);
    // Only what physics moves is flung; walls and the like just show the mark.
    const bool loose = surface.body->moves == Body::BY_PHYSICS;
    if (game.fx) game.fx->impact_surface(surface.point, surface.normal, made_of, loose ? surface.body : nullptr);
    if (loose) shove(*surface.body, surface.point, pen_impulse(shooter, dir));
    if (made_of != "flesh") goes_through(pen_factor(made_of, ""));
}

// Glass and wood take a part of its force.
void Bullet::goes_through(float keeps) const {
    const float left = damage * keeps;
    // Damage 20 leaves a pane with 16.4 and a plank after it with 7.9; the third thing then ends
    // it, because passed has reached 2. Damage 8 on wood would leave 3.84, which is below the
    // least, and ends at once.
    if (keeps <= 0.15f || passed >= MOST_PASSED || left < LEAST_DAMAGE) return;
    // Starting 8 cm further on keeps the new ray from meeting the same face again. It reaches at
    // least 12 m, even if the first shot was nearly at its end.
    const Vec3 behind = surface.point + dir * 0.08f, far = behind + dir * std::max(12.0f, length(to - surface.point) - 0.05f);
    const Hit next = physics::ray(behind, far, C::SHOT, {&shooter});
    // People are sought only up to the next surface, so whoever is found stands in front of it and
    // surface_first rightly stays false.
    const PersonHit person = ray_bodies(game, behind, dir, length((next ? next.point : far) - behind) + 0.05f);
    const Vec3 ends = person ? person.pos : next ? next.point : far;
    if (game.fx && (next || person)) game.fx->tracer(behind, ends, shooter.weapon());
    // passed is above 0 from here on, so witnesses aren't frightened a second time by the same
    // shot.
    on_shot(shooter, behind, ends, next, left, person, passed + 1);
}

void Bullet::tells_of(const Car& car) const {
    if (game.hud) game.hud->hit_marker(false);
    if (car.mode == "police") game.crime.add_crime(0.5f, 2);
}

}  // namespace

PersonHit ray_bodies(const Game& game, Vec3 from, Vec3 dir, float reach, const Ped* skip) {
    PersonHit best;
    best.t = reach;
    for (Ped* const person : alive(game.peds)) {
        if (person->dead || person == skip) continue;
        const Vec3 feet = person->position + UP * person->air_y, middle = feet + UP;
        const float far = dot(middle - from, dir);
        // The first tests are rough and cheap and use a point 1 m above the feet; only those near
        // the line have their bones tried.
        if (far < -0.6f || far > best.t + 0.6f) continue;
        const Vec3 off = from + dir * far - middle;
        const float aside = length(level(off)), above = std::abs(off.y);
        if (aside > 0.95f || above > 1.25f) continue;
        const Humanoid* const body = person->hum;
        const bool seen = body && body->pose && body->skel && body->in_sight();
        // A body in sight is tried bone by bone, and a near miss still counts within half a metre
        // to the side. One out of sight is only a narrow upright shape.
        if (const BoneHit hit = seen ? body->ray_hit(from, dir, best.t) : BoneHit{}) {
            best = {person, hit.t, hit.zone, hit.pos};
        } else if (far < best.t && (seen ? aside < 0.5f && above < 1.1f && far > 0.25f : aside < 0.34f && above < 0.95f)) {
            const Vec3 at = from + dir * far;
            // Without a bone the height names the zone: 1.6 m is a head, 1.2 m the upper body, 0.5
            // m a leg.
            const float high = at.y - person->position.y;
            best = {person, far, high > 1.5f ? "head" : high < 0.8f ? "leg" : "upper", at};
        }
    }
    return best;
}

void on_shot(Player& shooter, Vec3 from, Vec3 to, const Hit& surface, float damage, const PersonHit& known, int passed, Vec3 cam_dir) {
    // A given camera direction goes before the line from muzzle to end.
    const Vec3 dir = length(cam_dir) > 0.5f ? unit(cam_dir) : unit(to - from);
    // A shot without direction or with a point that is NOWHERE ends before anybody hears it.
    if (length(dir) < 0.05f || !somewhere(from) || !somewhere(to)) return;
    const Bullet bullet{shooter, *shooter.game, from, to, dir, surface, damage, passed};
    if (passed == 0) bullet.is_heard();

    // The order matters: hits_surface takes whatever is left, so breakables, car parts and
    // vehicles must have been asked before it, or they would only get a mark.
    if (bullet.hits_seated(known)) return;
    if (bullet.hits_person(known)) return;
    if (bullet.hits_fallen()) return;
    if (bullet.falls_into_the_sea()) return;
    if (bullet.breaks_something()) return;
    if (bullet.hits_car_part()) return;
    if (bullet.hits_vehicle()) return;
    bullet.hits_surface();
}

void kill_cam(Player& player, Node* victim) {
    // Without a victim neither time nor the camera changes.
    if (!victim) return;
    if (BulletTime::I) BulletTime::I->auto_(1.8f);
    player.kc_t = 1.6f;
    player.kc_node = victim;
}
