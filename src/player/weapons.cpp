/*
 * Carries a weapon from the choice of a slot to the hit. select_weapon and reload set up timers
 * and poses, _aim_update turns the camera's view into an aim point and a marked target, and
 * _pull_trigger sends a pull on to a blow, a throw, a shot or a reload. A shot spends its round,
 * takes its spread, kicks the view and then traces its pellets from the camera, while flash and
 * tracer start at the muzzle. Rounds live in ammo; fire_cd, bloom, _burst_n and _last_shot link
 * one shot to the next.
 */
#include "characters/humanoid.h"
#include "core/after.h"
#include "core/constants.h"
#include "core/game.h"
#include "core/screen_filter.h"
#include "core/sfx.h"
#include "core/weapons.h"
#include "effects/fx.h"
#include "frontend/hud.h"
#include "pedestrians/ped.h"
#include "player/aim_marker.h"
#include "player/bullet_time.h"
#include "player/player.h"
#include "pose/pose_mod.h"
#include "rules/projectiles.h"
#include "rules/shots.h"

#include "platform/camera.h"
#include "platform/input.h"
#include "platform/print.h"
#include "platform/random.h"
#include "platform/scene.h"

#include <algorithm>

// Guns and what is thrown: choosing, loading, aiming, firing.

namespace {

constexpr float DRAW = 0.55f, THROW = 0.82f;     // s
const char* const DRAW_CLIP = "draw_pistol";
constexpr float MOST_BLOOM = 3.5f;               // degrees

double now() { return double(scene::clock_us()) / 1e6; }

// Falls back to the first row of GUNS, so that spread_now has numbers to work with when what he
// holds is no gun.
const Gun& row_of(std::string_view weapon) {
    const Gun* const gun = gun_of(weapon);
    return gun ? *gun : GUNS[0];
}

// How the view climbs and sways from shot to shot; n is the shot's number in its burst.
struct Pattern { float pitch, yaw; };
// The first test that fits wins, so name and rocket go before the sound. A pistol's first three
// shots climb by 1.22, 1.44 and 1.66, and later ones stay at 1.66; an smg's climb grows until the
// eighth shot while a sine sways it.
Pattern pattern_of(const Gun& gun, int n) {
    const float to_and_fro = n % 2 == 0 ? 1.0f : -1.0f;
    if (gun.name == "sniper") return {1.65f, luck.uniform(-0.35f, 0.35f)};
    if (gun.rocket) return {1.4f, luck.uniform(-0.8f, 0.8f)};
    if (gun.sfx == "pistol") return {1 + 0.22f * float(std::min(n, 3)), n == 1 ? 0.45f : n % 2 == 0 ? 1.15f : -0.75f};
    if (gun.sfx == "smg") return {0.72f + 0.11f * float(std::min(n, 8)), 1.65f * std::sin(0.92f * float(n))};
    if (gun.sfx == "shotgun") return {1.48f, luck.uniform(-1.25f, 1.25f)};
    return {1.08f, 0.85f * to_and_fro};
}

}  // namespace

std::map<std::string, bool, std::less<>> Player::_to_be_found() {
    std::map<std::string, bool, std::less<>> all;
    for (const Weapon& weapon : WEAPONS)
        if (weapon.price > 0) all.emplace(weapon.name, false);
    return all;
}

// Weapons of other kinds get no entry, which is why code that looks up rounds checks for the end
// of the map unless it knows the kind.
std::map<std::string, Player::Rounds, std::less<>> Player::_first_rounds() {
    std::map<std::string, Rounds, std::less<>> all;
    for (const Weapon& weapon : WEAPONS)
        if (weapon.kind == Weapon::SHOT || weapon.kind == Weapon::THROWN) all[std::string(weapon.name)] = {weapon.loaded, weapon.reserve};
    return all;
}

// A name missing from the map counts as owned: _to_be_found lists just the weapons with a price,
// as false.
bool Player::has_weapon(std::string_view name) const {
    const auto found = owned.find(name);
    return found == owned.end() || found->second;
}

void Player::select_weapon(int slot, int direction) {
    const int count = int(weapon_list.size());
    // The remainder of a negative number is negative in C++, hence the second one: of 6 slots, -1
    // becomes 5. The list must not be empty.
    slot = (slot % count + count) % count;
    // With a direction, slots he doesn't own are passed over, for one round of the list at most.
    // With 0 the slot stands, and one he doesn't own is refused below.
    for (int tried = 0; direction != 0 && tried < count && !has_weapon(weapon_list[size_t(slot)]); ++tried) slot = (slot + direction + count) % count;
    if (const std::string_view wanted = weapon_list[size_t(slot)]; !has_weapon(wanted)) {
        const std::string name(Hud::name_of(wanted));
        if (game->hud) game->hud->note(format("You don't have the %s yet (Gun Lockers / hardware stores, or find one)", name.c_str()), 2);
        return;
    }
    // Taken down before the slot and the model change, because what follows compares old with new.
    const bool change = slot != weapon_idx, strikes = weapon_kind() == Weapon::SWUNG && _swing_t + _mx_swing_t > 0;
    Node* const before = hum->pose->in_hand();
    weapon_idx = slot;
    // This also silences the sounds of a reload under way, which ask for _reload_vis. The rounds
    // are not touched: reload() moved them at its start.
    _reload_vis = 0;
    hum->pose->reload_k = -1;
    // A swimmer's hands stay empty; _leave_water gives him the chosen weapon.
    if (swim_t < 0) hum->set_weapon(weapon());
    if (game->hud) game->hud->flash_weapon();
    if (!change) return;
    _trigger_left = 0;
    if (car.get()) return;
    if (strikes) {                               // no blow goes on with something else in hand
        hum->action_stop();
        _mx_swing_t = _swing_t = hum->pose->swing = 0;
        hum->pose->acro_on = false;
    }
    _draw_t = DRAW;
    _burst_n = 0;
    hum->pose->draw_k = 1;
    if (before != hum->pose->held.get()) hum->pose->start_switch(before);      // seen on its way to the hip or the back
    // The clip moves the body, so it is kept for someone who stands still on the ground and isn't
    // aiming. It plays from 15% to 85% of its length.
    if (weapon() == "pistol" && hum->has_clip(DRAW_CLIP) && length(level(velocity)) < 0.8f && !aiming && _on_floor) {
        const float whole = hum->ap->find(DRAW_CLIP)->second->length;
        hum->action(DRAW_CLIP, 0.15f * whole, 1.6f, 0.85f * whole, 0.1f);
    }
    if (weapon_kind() != Weapon::HAND) _say_at("whoosh", 1.3f, -10, 0.08f);
}

void Player::reload() {
    _trigger_left = 0;
    const Gun* const gun = gun_of(weapon());
    const auto rounds = ammo.find(weapon());
    if (!gun || rounds == ammo.end()) return;
    // With room for 7 rounds and 4 in reserve, 4 are taken. A full magazine or an empty reserve
    // gives 0, and nothing happens.
    const int taken = std::min(gun->mag - rounds->second.loaded, rounds->second.reserve);
    if (taken <= 0) return;
    // The rounds move at once; the time a reload takes is in fire_cd, the pose and the sounds.
    rounds->second.loaded += taken;
    rounds->second.reserve -= taken;
    fire_cd = gun->reload;
    _reload_dur = _reload_vis = std::max(gun->reload, 0.35f);
    _say_at("reload_out", 1.3f, -6);
    const auto later = [this](float seconds, const char* sound) {
        AfterT565::run(this, seconds, [this, sound] { if (_reload_vis > 0) _say_at(sound, 1.3f, -5); });
    };
    later(0.55f * gun->reload, "reload_in");
    later(0.85f * gun->reload, weapon() == "shotgun" ? "pump" : "reload_slide");
}

void Player::_aim_update(float dt) {
    const Gun* const gun = gun_of(weapon());
    PoseMod& pose = *hum->pose;
    // A rate per second: a rec of 0.3 gives 10, and the floor of 0.12 holds it to 25. Used in an
    // exponential, it fades the kick equally fast at whatever frame rate.
    const float recovers = 3 / std::max(gun ? gun->rec : 0.2f, 0.12f);
    pose.kick *= std::exp(-recovers * dt);
    pose.shoulder *= std::exp(-(weapon() == "shotgun" ? 6.5625f : 0.85f * recovers) * dt);
    if (_reload_vis > 0) {
        _reload_vis -= dt;
        // Runs from 0 to 1 during a reload; -1 means that there is none.
        pose.reload_k = _reload_vis > 0 ? std::clamp(1 - _reload_vis / std::max(_reload_dur, 0.05f), 0.0f, 1.0f) : -1;
    }
    _draw_t = std::max(_draw_t - dt, 0.0f);
    pose.draw_k = _draw_t / DRAW;
    pose.holster_k = std::max(pose.holster_k - dt / 0.5f, 0.0f);
    _gun_wall(dt);

    const Transform eye = cam->world_place();
    const Vec3 forward = -unit(eye.basis.z);
    pose.aim_dir = forward;
    pose.aim_w = approach(pose.aim_w, aiming || _shot_lately() ? 1.0f : 0.0f, 8 * dt);
    // Close to a wall the arms come down: the limit is 1 at a _wall_k of 0.3, 0.59 at 0.65 and
    // 0.18 at 1.
    if (_wall_k > 0.3f) pose.aim_w = std::min(pose.aim_w, lerp(1.0f, 0.18f, std::min((_wall_k - 0.3f) / 0.7f, 1.0f)));

    pose.aim_point = NOWHERE;
    // Called without a gun too, so that an old mark runs out; NOWHERE keeps it from seeking a new
    // target.
    if (!gun) return _lock_on(dt, NOWHERE, forward, 0);
    // What stands between the camera and him is behind him, and not his aim.
    const float himself = std::max(dot(position + UP * 1.4f - eye.origin, forward), 0.0f);
    const Hit hit = physics::ray(eye.origin + forward * himself, eye.origin + forward * 120, C::SHOT, {this});
    pose.aim_point = hit ? hit.point : eye.origin + forward * 120;
    // A point so near him, or behind him, would wrench the arms about, so he aims far down the
    // view instead.
    if (dot(pose.aim_point - position, forward) < 1.5f) pose.aim_point = eye.origin + forward * 30;
    _lock_on(dt, eye.origin + forward * himself, forward, hit ? length(hit.point - eye.origin) - himself + 0.3f : 90);        // not through the wall that he stands at
}

bool Player::_shot_lately() const { return now() - _last_shot < 0.6; }

void Player::_aim_at_nobody() {
    aiming = on_target = false;
    _aim_hold = 0;
    _aim_mark->show_over(nullptr);
}

// Whoever stands in his line of fire is marked, and for a moment longer.
void Player::_lock_on(float dt, Vec3 from, Vec3 forward, float reach) {
    // Bodies are sought every 0.08 s at most, and a find holds for 0.55 s. A miss leaves aim_ped
    // as it is, so the mark outlasts a short gap in the line of fire.
    _aim_hold -= dt;
    if ((_tgt_t -= dt) <= 0 && somewhere(from)) {
        _tgt_t = 0.08f;
        if (const PersonHit met = ray_bodies(*game, from, forward, std::min(reach, 90.0f))) aim_ped = met.ped, _aim_hold = 0.55f;
    }
    const Ped* const target = aim_ped.get();
    on_target = target && !target->dead && _aim_hold > 0 && hum->pose->act != "hands_up";
    _aim_mark->show_over(on_target ? target : nullptr);
}

// Degrees. A spread of 2 is 0.6 for most guns when he aims and stands, and 4.5 from the hip at a
// run of 6 m/s. Bloom is added last, so aiming doesn't shrink it.
float Player::spread_now() const {
    const float speed = length(level(velocity));
    const float aimed = !aiming ? 1 : weapon() == "shotgun" ? 0.7f : 0.3f;
    const float moving = !_on_floor ? 2.7f : speed > 5.2f ? 2.25f : speed > 0.6f ? 1.55f : 1;
    return row_of(weapon()).spread * aimed * moving + bloom;
}

bool Player::_trigger_pulled() const { return force_fire || _trigger_left > 0 || (_hands_on() && input::held(Mouse::LEFT)); }

void Player::_pull_trigger() {
    // One request gives one pull. A held mouse button isn't cleared here and asks again by itself.
    force_fire = false;
    _trigger_left = 0;
    if (weapon_kind() == Weapon::SWUNG) return _swing_on();
    const auto rounds = ammo.find(weapon());
    if (weapon_kind() == Weapon::THROWN) {
        // No check for the end of the map is needed: _first_rounds makes an entry for each thrown
        // weapon.
        if (rounds->second.loaded > 0) _throw();
        return;
    }
    const Gun* const gun = gun_of(weapon());
    if (!gun || rounds == ammo.end()) return;
    if (rounds->second.loaded > 0) return _shoot(*gun);
    const bool more = rounds->second.reserve > 0;
    _say_at("empty_click", 1.3f, more ? -8.0f : -6.0f);
    // With rounds in reserve the dry click starts a reload. Without any, the pause spaces out the
    // clicks of a held trigger.
    if (more) reload();
    else fire_cd = 0.3f;
}

// Needs an entry in ammo with a round loaded; _pull_trigger has checked both.
void Player::_shoot(const Gun& gun) {
    --ammo.find(gun.name)->second.loaded;
    fire_cd = gun.cd * (hum->pose->dual ? 0.55f : 1.0f);
    // Compared before _last_shot is set anew. With a cd of 0.1 s, a pause over 0.46 s starts a new
    // burst, and the pattern begins again.
    if (now() - _last_shot > gun.cd * 2.8f + 0.18f) _burst_n = 0;
    ++_burst_n;
    _last_shot = now();
    _inspect_t = -1;

    // Read before _kick_view adds this shot's bloom, which therefore widens the next shot and not
    // this one.
    const float spread = spread_now();
    hum->pose->raise_gun();
    const Transform muzzle = _muzzle_frame();    // before the recoil lifts it
    _kick_view(gun);
    // By now bloom holds this shot's share, so the test asks whether less than 0.4 degrees were
    // left from earlier ones. Such a shot flies with a quarter of the spread.
    const bool first_aimed = gun.pellets == 1 && aiming && bloom < gun.bloom + 0.4f;

    if (game->fx) game->fx->muzzle(muzzle, gun.sfx != "pistol", gun.mk, hum->muzzle());
    if (Sfx::I) Sfx::I->gun(gun.sfx, muzzle.origin, gun.vol), Sfx::I->thump(gun.name);
    if (gun.rocket) return _fire_rocket(muzzle.origin);

    // Looks up the port when it runs, since the shotgun's shell comes 0.35 s later, just after the
    // pump is heard, and he has moved by then.
    const auto throw_shell = [this] {
        const Node* const port = hum->eject();
        if (port && game->fx) game->fx->shell(port->world_place(), unit(port->world_place().basis.x));
    };
    if (gun.name == "shotgun") {
        AfterT565::run(this, 0.32f, [this] { _say_at("pump", 1.3f, -6); });
        AfterT565::run(this, 0.35f, throw_shell);
    } else if (gun.name != "sniper") {
        throw_shell();
    }
    for (int pellet = 0; pellet < gun.pellets; ++pellet) _fire_pellet(gun, muzzle.origin, first_aimed ? spread / 4 : spread);
}

// Part of the climb stays, the rest comes back by itself.
void Player::_kick_view(const Gun& gun) {
    const auto [pitch, yaw] = pattern_of(gun, _burst_n);
    recoil = 1;
    cam_kick += gun.kick * (aiming ? 0.32f : 0.52f) * 0.055f * pitch;
    // This is the part that stays, and unlike cam_kick it is the same whether he aims or not.
    cam_pitch = std::min(cam_pitch + gun.kick * 0.0046f * pitch, 0.75f);
    cam_kick_y += yaw * gun.yaw * gun.kick * 0.016f;
    if (gun.name == "sniper") scope_sway = std::max(scope_sway, gun.kick * 0.028f);
    _kick_hz = gun.rhz;
    fov_punch += gun.fov;
    bloom = std::min(bloom + gun.bloom, MOST_BLOOM);
    gun_shake = std::max(gun_shake, gun.shake * (aiming ? 0.7f : 1.0f));
    PoseMod& pose = *hum->pose;
    pose.kick = std::min(pose.kick + gun.gk * 1.2f, 2.2f);
    pose.kick_roll = luck.whole(0, 1) ? 1.0f : -1.0f;
    pose.shoulder = std::min(pose.shoulder + gun.kick * 1.5f, 8.0f);
}

Transform Player::_muzzle_frame() const {
    const Node* const muzzle = hum->muzzle();
    if (muzzle) return muzzle->world_place();
    Transform frame = world_place();
    frame.origin.y += 1.4f;
    return frame;
}

void Player::_fire_pellet(const Gun& gun, Vec3 muzzle, float spread) {
    const Transform eye = cam->world_place();
    const Vec3 forward = -unit(eye.basis.z);
    const float angle = luck.uniform(0, 2 * PI);
    // The root spreads shots evenly over the disc. Without it half of them would fall within half
    // the radius, which is a quarter of the area.
    const float off = spread * PI / 180 * std::sqrt(luck.uniform());
    const Vec3 dir = unit(forward + unit(eye.basis.x) * std::tan(off * std::cos(angle)) + unit(eye.basis.y) * std::tan(off * std::sin(angle)));
    // Starts level with him, as in _aim_update, so that nothing between the camera and his back is
    // hit.
    const Vec3 from = eye.origin + dir * std::max(dot(position + UP * 1.4f - eye.origin, dir), 0.0f);
    const Hit hit = physics::ray(from, eye.origin + dir * gun.range, C::SHOT, {this});
    Vec3 end = hit ? hit.point : eye.origin + dir * gun.range;
    PersonHit person = ray_bodies(*game, from, dir, length(end - from) + 0.05f);
    // The surface must be more than 4 cm nearer to stop the shot: with a person at 10 m, a wall at
    // 9.9 m does and one at 9.98 m doesn't.
    person.surface_first = person && hit && length(hit.point - from) < person.t - 0.04f;
    if (person && !person.surface_first) end = person.pos;

    if (BulletTime::I && BulletTime::I->slow()) {
        // It arrives later: by then what it would have met may be gone.
        const auto resolve = [game = Handle(game), self = Handle(this), muzzle, end, hit, body = Handle(hit.body), shape = Handle(hit.shape),
                              person, ped = Handle(person.ped), damage = gun.dmg, dir] {
            if (!game || !self) return;
            Hit met = hit;
            // The copied hit still holds the old pointers, so they are replaced by what the
            // handles find now.
            met.body = body.get(), met.shape = shape.get();
            PersonHit him = person;
            him.ped = ped.get();
            on_shot(*self.get(), muzzle, end, met, damage, him, 0, dir);
        };
        return BulletTime::I->bullet(muzzle, end, resolve);
    }
    if (game->fx) game->fx->tracer(muzzle, end, gun.name);
    on_shot(*this, muzzle, end, hit, gun.dmg, person, 0, dir);
}

void Player::_fire_rocket(Vec3 muzzle) {
    const Transform eye = cam->world_place();
    // Without an aim point he fires at a spot 200 m down the view. The direction is taken from the
    // muzzle, so that the rocket's path meets the view's at the target.
    const Vec3 aim = hum->pose->aim_point, target = somewhere(aim) ? aim : eye.origin - unit(eye.basis.z) * 200;
    const Vec3 dir = unit(target - muzzle);
    game->projectiles.fire_rocket(this, muzzle, dir);
    const Node* const held = hum->pose->held.get();
    const Vec3 back = held ? unit(held->world_place().basis.z) : dir;
    if (game->fx) game->fx->backblast(held ? held->world_place().origin - back * 0.42f : muzzle - dir * 0.55f, -back, 1.6f);
}

void Player::_throw() {
    // A copy, because another weapon may be in hand when the throw is released.
    const std::string kind(weapon());
    _swing_t = 1;
    _swing_rate = 1 / THROW;
    fire_cd = 0.95f;
    float release = 0.34f;
    hum->pose->mocap_throw = hum->has_clip("mx_grenade_throw");
    if (hum->pose->mocap_throw) {
        // The clip starts at 1.45 s and lets go at 2.08 s; at 1.6 times its speed that is 0.39 s
        // from now, or 0.48 of THROW.
        release = (2.08f - 1.45f) / 1.6f;
        hum->throw_clip("mx_grenade_throw", 1.45f, 1.6f, 2.7f, length(level(velocity)) < 1);
    }
    hum->pose->throw_release = release / THROW;
    AfterT565::run(this, release, [this, kind] {
        // The count is read again and spent at the release, not when the trigger is pulled, so it
        // may have run out in between.
        int& left = ammo.find(kind)->second.loaded;
        if (left <= 0) return;
        --left;
        game->projectiles.throw_item(*this, kind);
    });
}

void Player::on_kill_feedback(bool head) {
    // Punches of the view add up over quick kills, while the shake just keeps the strongest.
    fov_punch += head ? 3.0f : 2.0f;
    gun_shake = std::max(gun_shake, head ? 0.55f : 0.42f);
    if (ScreenFilter::I) ScreenFilter::I->punch(head ? 1.0f : 0.7f);
}
