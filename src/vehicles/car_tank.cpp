/*
 * Aims, fires and animates the tank, and decides what happens to a car it drives into. The visual
 * tick finds the model's nodes, runs down both reload timers, moves tracks, wheels and recoil, and
 * in police mode lets the gunner aim at the player and choose between shell and machine gun.
 * Firing only succeeds when its timer has run out and then sets it again, so callers may ask in
 * every frame. Bore and muzzle come from the posed model, hence a shot goes where the gun points
 * and not where the aim is still heading.
 */
#include "city/world.h"
#include "core/constants.h"
#include "core/game.h"
#include "core/marks.h"
#include "core/sfx.h"
#include "effects/boom.h"
#include "effects/fx.h"
#include "pedestrians/cop.h"
#include "player/player.h"
#include "rules/death.h"
#include "rules/projectiles.h"
#include "rules/shots.h"
#include "vehicles/car.h"
#include "vehicles/car_kinds.h"

#include "platform/random.h"

#include <algorithm>

// The tank: a turret that follows the eye, a cannon, a machine gun, and tracks.

namespace {

constexpr float MG_PAUSE = 0.09f;                // s
constexpr float ARMY_MG = 6;                     // hit points a bullet
constexpr float TRAVERSE = 0.9f, ELEVATES = 0.5f;            // rad/s
constexpr float LOWEST = -0.12f, HIGHEST = 0.35f;            // rad
constexpr float SHELL_POWER = 2.8f, SHELL_SPEED = 140;       // m/s
constexpr const char* ROLLERS[2][2] = {{"Sprocket_L", "Idler_L"}, {"Sprocket_R", "Idler_R"}};
constexpr float GUNNER_SEES = 85, TOO_NEAR = 18;             // m: nearer than that the army takes the machine gun
constexpr float TAKES_AIM = 1.4f, SPARES = 18;   // s; m round him within which a shell would kill officers

}  // namespace

// Turret, gun and tracks of the present model. Each tank moves tracks of its own.
void Car::_tank_nodes() {
    // The lookup is done once and repeated only when the turret handle is empty, as after a change
    // of model.
    if (_tur.get() || !model) return;
    _tur = model->find("Turret");
    _gun = model->find("Gun");
    // The rest position is kept as a mark because recoil shifts the gun; a later lookup must not
    // take a shifted gun for one at rest.
    if (Node* const gun = _gun.get(); gun && !gun->has_mark("z0")) gun->mark("z0", gun->position.z);
    for (const int side : {0, 1}) {
        Visual* const track = model->find<Visual>(side == 0 ? "TrackL" : "TrackR");
        _trk_mats[side] = nullptr;
        if (!track || !track->in_effect(0)) continue;
        // Scrolling the tracks changes the material, so a shared one would move the tracks of
        // other tanks too.
        _trk_mats[side] = std::make_shared<Material>(*track->in_effect(0));
        track->materials.resize(std::max(track->materials.size(), size_t(1)));
        track->materials[0] = _trk_mats[side];
    }
}

Transform Car::tank_muzzle() const {
    const Node* const muzzle = model ? model->find("Muzzle") : nullptr;
    return muzzle ? muzzle->world_place() : world_place();
}

Vec3 Car::_bore() const { return unit((_gun.get() ? _gun.get()->world_place() : tank_muzzle()).basis.z); }

// Gives the point a shell would strike if fired now, or the end of the 560 m line when nothing is
// in its way. The tank itself is left out of the ray.
Vec3 Car::tank_impact() const {
    const Vec3 from = tank_muzzle().origin, way = _bore();
    const Hit hit = physics::ray(from + way * 0.5f, from + way * 560, C::SHOT, {this});
    return hit ? hit.point : from + way * 560;
}

// Takes a yaw in the world and turns it into one relative to the hull, going the shorter way
// round. At 60 frames a second the turret moves at most 0.015 rad a frame, so half a turn takes
// about 3.5 s. Raising the gun means a negative rotation.x, hence the minus.
void Car::tank_aim(float yaw, float elevation, float dt) {
    _tank_nodes();
    if (Node* const turret = _tur.get()) turret->rotation.y += std::clamp(angle_between(turret->rotation.y, yaw - heading), -TRAVERSE * dt, TRAVERSE * dt);
    if (Node* const gun = _gun.get()) gun->rotation.x = approach(gun->rotation.x, -std::clamp(elevation, LOWEST, HIGHEST), ELEVATES * dt);
}

// Returns true only when a shell has left. Effects and sound may be absent, as in a run without a
// screen, and the shell flies all the same.
bool Car::tank_fire() {
    if (tank_cd > 0 || !game) return false;
    tank_cd = TANK_RELOADS;
    const Vec3 way = _bore(), from = tank_muzzle().origin;
    game->projectiles.fire_rocket(this, from + way * 0.3f, way, SHELL_POWER, SHELL_SPEED);
    if (game->fx) game->fx->sparks(from, way, 2);
    if (game->boom) game->boom->muzzle_blast(from + way * 0.6f, way);
    if (Sfx::I) Sfx::I->play("gun_shotgun", from, 10, 0.05f, 40, 0.4f), Sfx::I->play("boom", from, 4, 0.05f, 40, 0.8f);
    _recoil = 0.6f;
    spd -= 1;
    return true;
}

void Car::tank_mg(Vec3 way, Node* shooter) {
    if (mg_cd > 0 || !game) return;
    mg_cd = MG_PAUSE;
    way = unit(way + Vec3{luck.uniform(-1, 1), luck.uniform(-1, 1), luck.uniform(-1, 1)} * 0.012f);
    const Node* const gun = model ? model->find("MG") : nullptr;
    const Vec3 from = (gun ? gun->world_place().origin : position + UP * 3) + way * 0.8f;
    // Characters count in this ray only when the tank itself shoots, because that is how the
    // army's bullet finds the player; people are otherwise looked up by ray_bodies.
    const Hit hit = physics::ray(from, from + way * 160, C::SHOT | (shooter == this ? C::L_CHAR : 0), {this});
    Vec3 to = hit ? hit.point : from + way * 160;
    // The search for people ends 5 cm behind whatever the ray struck, so nobody is hit through a
    // wall.
    const PersonHit person = ray_bodies(*game, from, way, length(to - from) + 0.05f);
    if (person) to = person.pos;
    if (game->fx) game->fx->tracer(from, to);
    if (Sfx::I) Sfx::I->play("gun_rifle", from, -2, 0.05f, 25, 0.4f);
    // The player's bullets go through the common shot rules with 14 points. Those of any other
    // shooter take 6 points from the player or from the car they strike, and nothing from
    // passers-by.
    if (Player* const he = dynamic_cast<Player*>(shooter)) on_shot(*he, from, to, hit, 14, person, 0, way);
    else if (game->player && hit.body == game->player) game->player->damage(ARMY_MG, way);
    else if (Car* const shields = dynamic_cast<Car*>(hit.body)) Car::shoot_ray({shields}, from, way, 160, ARMY_MG, "rifle");
}

void Car::_tank_visual(float dt) {
    _tank_nodes();
    tank_cd = std::max(tank_cd - dt, 0.0f), mg_cd = std::max(mg_cd - dt, 0.0f);
    const float turn = 1.4f * yaw_w;
    for (const int side : {0, 1}) {
        // Standing still with yaw_w at 0.5 the left track runs at -0.7 and the right one at +0.7,
        // which is a turn on the spot.
        const float pace = side == 0 ? spd - turn : spd + turn;
        // Wrapping keeps the offset small enough to stay exact; 64 is a whole number, so a
        // repeating texture shows no jump.
        _trk_off[side] = std::fmod(_trk_off[side] + pace * dt / 0.5f, 64.0f);
        if (_trk_mats[side]) _trk_mats[side]->uv_shift.x = -_trk_off[side];
        for (const char* name : ROLLERS[side])
            if (Node* const wheel = model->find(name)) wheel->rotation.x = std::remainder(wheel->rotation.x + pace * dt / 0.4f, 2 * PI);
    }
    for (auto& [name, wheel] : wheels) wheel->rotation.x = std::remainder(wheel->rotation.x + (name.find("_R") == name.npos ? spd - turn : spd + turn) * dt / 0.36f, 2 * PI);

    _recoil = approach(_recoil, 0, 0.8f * dt);
    // A fresh shot sets the recoil to 0.6, which draws the gun back 0.72 m; it slides home within
    // 0.75 s.
    if (Node* const gun = _gun.get()) gun->position.z = gun->marked("z0", gun->position.z) - 1.2f * _recoil;
    _pitch = lerp(_pitch, -0.14f * _recoil + std::clamp(ax_s / 20, -0.04f, 0.04f), std::min(6 * dt, 1.0f));
    model->rotation = {_pitch, 0, 0};
    if (mode == "police" && game && game->player) _army_gunner(dt);
}

// The army's tank takes its time to aim, so that whoever gets behind a house in time is safe, and shells no officers.
void Car::_army_gunner(float dt) {
    const Vec3 he = game->player_world_pos(), way = he - position;
    const float yaw = heading_of(way), far = length(level(way));
    tank_aim(yaw, std::atan2(way.y - 2, far), dt);
    const Node* const turret = _tur.get();
    const bool on_target = turret && std::abs(angle_between(turret->rotation.y, yaw - heading)) < 0.08f;
    const bool sees = on_target && far <= GUNNER_SEES && game->death.wasted_t <= 0 && game->nav_los(xz(position), xz(he));
    // Counts unbroken seconds on target. One frame behind cover, out of range or off the bearing
    // starts the count again.
    chase.sighted = sees ? chase.sighted + dt : 0;
    if (chase.sighted < TAKES_AIM) return;
    // The bullet leaves about 3 m above the tank's position and is aimed 1 m above his.
    if (far <= TOO_NEAR) return tank_mg(unit(he + UP - position - UP * 3), this);
    if (tank_cd > 0) return;
    // The shell is only put off: the aim is kept, so it goes as soon as no living officer is near
    // him.
    for (const Ped* one : alive(game->peds))
        if (!one->dead && length(one->position - he) < SPARES && dynamic_cast<const Cop*>(one)) return;
    tank_fire();
}

// What lies before its tracks is flattened, and hardly slows it.
bool Car::_ram(Car& other) {
    if (car_kind(kind)->family != Family::TANK || car_kind(other.kind)->family == Family::TANK || std::abs(spd) <= 1.5f) return false;
    if (mode == "police" && (other.is_police() || other.driver)) return false;             // its own side, and him, it pushes along
    if (!other.driver) {
        other.damage(400, "crash");
        other.spd *= 0.2f;
        if (other.model && !other.has_mark(marks::FLATTENED)) {
            other.mark(marks::FLATTENED);
            other.model->scale = {1.06f, 0.45f, 1.04f};
        }
        pass_through(&other);
    }
    spd *= 0.97f;
    return true;
}
