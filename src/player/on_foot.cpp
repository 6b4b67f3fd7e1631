#include "characters/humanoid.h"
#include "city/world.h"
#include "core/constants.h"
#include "core/game.h"
#include "core/sfx.h"
#include "core/weapons.h"
#include "player/bullet_time.h"
#include "player/combat.h"
#include "player/player.h"
#include "player/touch_controls.h"
#include "pose/pose_mod.h"
#include "vehicles/car.h"

#include "platform/input.h"
#include "platform/print.h"
#include "platform/scene.h"

#include <algorithm>

// Walking, running, jumping, landing.

namespace {

constexpr float JOG = 4.4f, STROLL = 1.6f;              // m/s
constexpr float AIM_WALK = 2.4f, AIM_WALK_LONG = 1.9f;                 // with a pistol; with anything longer
constexpr float BRAKE = 26 * 0.28f, AIR_BRAKE = 5 * 0.28f;             // m/s²
constexpr float JUMP_V = 4.9f, JUMP_G_HELD = 20, JUMP_G_CUT = 24, FALL_G = 38;       // m/s, m/s²: a key held longer jumps higher
constexpr float DIVE_G = 11.5f;                                        // m/s²: a shoot-dodge flies long
constexpr float THUMB_RESTS = 0.12f;                                   // of the stick's whole way
constexpr float COYOTE = 0.12f;                                        // s after the edge in which a jump still counts
constexpr float STOPS = 0.12f, SKID = Player::SPRINT / STOPS;                  // s into its clip, m/s²: he stands, on his heels
constexpr float TWIST = PoseMod::YAW_LIM - 0.1f;                       // rad between feet and aim
constexpr float HARD_LANDING = -16, FALL_HARM = 6;                     // m/s; hit points for each m/s beyond
const char* const STOP_CLIP = "mx_run_to_stop";

// Whoever walks along `on` sees where it ends on either side: a post, a pot, a parasol. A house doesn't, however near its corner is.
bool narrow(const Shape& thing, Vec3 on) {
    constexpr float WIDEST = 1.4f;               // m
    if (thing.solid.form > Solid::CYLINDER) return false;    // ground, or built of walls
    const Basis at = thing.world_place().basis;
    const Vec3 left = left_of(on), size = thing.solid.size;
    return std::abs(dot(at.x, left)) * size.x + std::abs(dot(at.z, left)) * size.z < WIDEST;
}

}  // namespace

void Player::_say_at(std::string_view sound, float height, float db, float spread, float size, float pitch) const {
    if (Sfx::I) Sfx::I->play(sound, position + UP * height, db, spread, size, pitch);
}

// x to the left, y forward. Scripts win over keys.
Vec2 Player::_move_input() const {
    if (length(force_inp) > 0) return force_inp;
    if (!game->started) return {};               // the city still loads
    if (const Vec2 thumb = TouchControls::move_vec(); length(thumb) > THUMB_RESTS) return thumb * -1;
    const auto key = [](Key k) { return input::held(k) ? 1.0f : 0.0f; };
    return {key(Key::A) - key(Key::D), key(Key::W) - key(Key::S) + (shot_fwd ? 1.0f : 0.0f)};
}

bool Player::sprints() const { return input::held(Key::SHIFT) || input::held(Key::RIGHT_SHIFT) || force_sprint; }

Vec3 Player::input_dir() const {
    return _seen_from_camera(_move_input());
}

Vec3 Player::_seen_from_camera(Vec2 wish) const {
    if (length(wish) < 0.1f) return {};
    const Vec3 forward = C::fwd(cam_yaw + PI);
    return unit(forward * wish.y + left_of(forward) * wish.x);
}

Player::Wish Player::_wish() const {
    Wish wish;
    wish.sprint = !aiming && sprints();
    const bool strolls = input::held(Key::ALT) || input::held(Key::CTRL) || input::held(Key::RIGHT_ALT) || input::held(Key::RIGHT_CTRL);
    if (length(_move_input()) < 0.1f) return wish;
    wish.dir = _seen_from_camera(_move_input());
    wish.speed = wish.sprint ? SPRINT : strolls ? STROLL : JOG;
    if (aiming) wish.speed = std::min(wish.speed, weapon() == "pistol" ? AIM_WALK : AIM_WALK_LONG);
    return wish;
}

// One step on foot; the order matters: later lines overrule earlier ones.
void Player::_walk(float dt) {
    aiming = gun_of(weapon()) && (input::held(Mouse::RIGHT) || force_aim || _dives());
    Wish wish = _wish();
    if (_swim_check()) {
        aiming = false;
        return _swim_tick(dt, wish);
    }
    const Vec3 fights = combat->tick(dt);
    _inspects(dt, wish);
    if (combat->locked()) wish.dir = {}, wish.speed = 0;
    const Vec3 ahead = wish.dir;
    if (dot(ahead, _round_to) < 0.8f) _round_by.clear();       // he wants somewhere else
    const bool goes_round = !_round_by.empty();
    if (goes_round) wish.dir = unit(_round_by.back()), wish.speed = std::min(wish.speed, JOG);

    Vec3 flat = level(velocity), want = wish.dir * wish.speed;
    const bool turns_back = !goes_round && length(flat) > 0.5f && wish.speed > 0 && std::abs(angle_between(heading, heading_of(wish.dir))) > 1.2f;
    if (turns_back) want *= 0.35f;               // a sharp reversal first brakes
    if (length(flat) > 5) _was_fast = true;
    else if (length(want) > 1.2f) _was_fast = false;

    flat = goes_round ? approach(flat, want, SKID * dt) : _speed_up(flat, want, dt);
    if (hum->act_clip == STOP_CLIP && (wish.speed > 0 || aiming)) hum->action_stop();          // whoever wants to go on, or to shoot, is not held back
    flat = _hold_the_stop(flat, dt);
    if (_land_dip > 0) {
        _land_dip -= dt;
        flat *= std::max(1 - 0.5f * (_land_dip / 0.48f) * 12 * dt, 0.0f);
    }
    flat = _slides(flat, dt);
    flat = _dive_on(flat, wish.speed > 0 || _jump_buf > 0, dt);
    if (somewhere(fights)) flat = level(fights);
    flat = _step_to_swing(flat, dt);
    if (_bail_nocar_t > 0 && (_bail_nocar_t -= dt) <= 0) _meet_cars_again();
    if (_bail_t > 0) {                           // thrown out of a car he rolls on, whatever he wants
        _bail_t -= dt;
        flat = _bail_v * std::clamp((_bail_t - _lies_t) / BAIL_T, 0.0f, 1.0f);
    }
    _gets_up(wish.speed > 0 || aiming, dt);
    flat = _stumbles_back(flat, dt);
    _turn(wish, flat, dt);
    _vault_cd = std::max(_vault_cd - dt, 0.0f);
    _try_vault(flat);
    if (_vaults(dt)) return;
    _jump_and_fall(dt);
    _lean(dt, flat, wish.dir);

    const Vec3 before = position;
    const float fell_at = velocity.y, k = hum->time_k;
    velocity = {flat.x, velocity.y, flat.z};
    const Moved moved = walk(velocity * k, dt / k, {});
    velocity = moved.velocity / k;
    _on_floor = moved.on_floor;
    _unstick_car_roof(moved);
    _go_round(moved, ahead, wish.speed, dt);
    if (_on_floor) _land(fell_at);
    _body_dip = approach(_body_dip, 0, (combat->busy() ? 4 : 0.55f) * dt);               // blows have no knees to give
    hum->position = _still_climbing(dt) + _out_of_walls(dt) + UP * (_body_dip + _flies_high());
    _lean_into_slide();
    _lie(real_dt);
    _stay_in_town(before);
    _feed_body(moved.real / k);

    _aim_update(dt);
    _swing_step(dt);
    if (_trigger_pulled() && fire_cd <= 0) _pull_trigger();
    _melee_was_down = _hands_on() && input::held(Mouse::LEFT);
}

// Blows lean farther forward than he stands.
Vec3 Player::_out_of_walls(float dt) {
    constexpr float THICK = 0.22f, COMES_BACK = 1.5f;        // m, m/s
    constexpr uint32_t WALLS = C::L_WORLD | C::L_PANE | C::L_PROP | C::L_CAR;
    Vec3 out;
    for (const char* const part : {"Hips", "Spine2", "Head", "HeadTop_End"}) {
        if (!combat->busy() && _swing_t <= 0) break;
        const Vec3 at = hum->bone_pos(part) - _off_wall, from{position.x, at.y, position.z}, way = at - from;
        const Hit wall = length(way) > 0.05f ? physics::ray(from, at + unit(way) * THICK, WALLS, {this}) : Hit{};
        if (!wall || std::abs(wall.normal.y) > 0.5f) continue;
        const Vec3 back = unit(level(wall.normal));
        if (const float deep = dot(wall.point - at, back) + THICK; deep > length(out)) out = back * deep;
    }
    _off_wall = length(out) > length(_off_wall) ? out : approach(_off_wall, out, COMES_BACK * dt);
    return turn_about(UP, -heading) * _off_wall;
}

// A post, a pot or a parasol holds nobody up who runs into it: he steps round it, and back first if he is wedged.
// Walls and what is wider stop him.
void Player::_go_round(const Moved& moved, Vec3 ahead, float speed, float dt) {
    constexpr Vec2 ROUND[] = {{0.3f, 0.05f}, {0.55f, 0.05f}, {1.1f, 0.05f}}, OUT[] = {{0.6f, 0.5f}, {1.2f, 1}, {2, 1.5f}};      // m aside, m back
    constexpr float HELD = 0.25f, BEYOND = 0.9f, OVER_KERBS = 0.15f, LEAST = 1;                             // s, m, m, m/s
    constexpr float STOPS_HIM = -0.8f;           // cosine: less steeply he slides along it
    const Vec3 real = level(moved.real) / hum->time_k;
    if (!_round_by.empty()) {
        Vec3& leg = _round_by.back();
        leg = approach(leg, {}, std::max(length(real), LEAST) * dt);
        if (length(leg) >= 0.01f) return;
        _round_by.pop_back();
        const Vec3 next = _round_by.empty() ? _round_to : unit(_round_by.back());
        velocity = next * length(level(velocity)) + UP * velocity.y;         // no sideways speed carries him further
        return;
    }
    const bool held = _on_floor && speed > 0 && !aiming && !combat->busy() && dot(real, ahead) < 0.25f * speed;
    _held_t = held ? _held_t + dt : 0;
    if (_held_t < HELD) return;
    _held_t = 0;
    const auto free = [this](Vec3 from, Vec3 way) { return !blocked({world_place().basis, from}, way); };
    const Vec3 here = position + UP * OVER_KERBS;
    Vec3 along = ahead;                          // the wall that he leans on
    for (const Hit& hit : moved.hits) {
        const Vec3 wall = level(hit.normal);
        if (length(wall) < 0.7f || narrow(*hit.shape, ahead)) continue;
        if (dot(wall, ahead) < STOPS_HIM) return;
        along = unit(along - wall * dot(along, wall));
    }
    for (const Vec3 on : {ahead, along}) {
        const Vec3 left = left_of(on);
        if (free(here, on * 0.1f)) continue;
        const bool wedged = !free(here, left * 0.3f) && !free(here, left * -0.3f);
        for (const Vec2 far : wedged ? OUT : ROUND)
            for (const Vec3 aside : {left * far.x, left * -far.x})
                for (const float slant : {0.0f, 0.4f, -0.4f}) {      // as he may have slid in
                    const Vec3 back = (on + left * slant) * -far.y;
                    if (!free(here, back) || !free(here + back, aside) || !free(here + back + aside, on * (far.y + BEYOND))) continue;
                    _round_to = ahead;
                    _round_by = {aside, back};
                    if (on != ahead) _round_by.insert(_round_by.begin(), on * BEYOND);           // or the wall would lead him back
                    return;
                }
    }
}

void Player::_inspects(float dt, const Wish& wish) {
    if (_inspect_t >= 0) {
        _inspect_t += dt;
        if (_inspect_t > 3.2f || wish.speed > 0 || aiming || weapon() != "pistol") _inspect_t = -1;
    }
    hum->pose->inspect_t = std::max(_inspect_t, 0.0f);
    hum->pose->inspect_k = approach(hum->pose->inspect_k, _inspect_t >= 0 && _inspect_t < 2.85f ? 1.0f : 0.0f, 3.5f * dt);
}

Vec3 Player::_speed_up(Vec3 flat, Vec3 want, float dt) {
    if (_on_floor && length(want) >= length(flat) - 0.05f) {
        flat = lerp(flat, want, 1 - std::exp(-3.15f * dt));
        return approach(flat, want, 0.85f * dt);
    }
    flat = approach(flat, want, (_on_floor ? BRAKE : AIR_BRAKE) * dt);
    if (_on_floor && length(want) < 0.35f && _was_fast && !aiming && slide_t <= 0 && sd_land <= 0 && !combat->busy()) {
        if (hum->has_clip(STOP_CLIP) && hum->act_t < 0 && hum->act_clip != STOP_CLIP) hum->action(STOP_CLIP, 0, 1.25f, 0.95f, 0.1f);
        _was_fast = false;
    }
    return flat;
}

// Out of a run he skids to a halt; the clip's own steps would stop him as a wall does.
Vec3 Player::_hold_the_stop(Vec3 flat, float dt) {
    if (hum->act_clip != STOP_CLIP) {
        if (_stop_lock_on) hum->root_k = 1;
        _stop_lock_on = false;
        return flat;
    }
    hum->root_k = 0;
    flat = approach(level(velocity), {}, SKID * dt);
    _stop_lock_on = hum->act_t >= STOPS;
    if (_stop_lock_on) return {};
    return flat;
}

// While his feet catch a heavy blow, he stays with them. Whoever dodges, jumps or falls has other feet to think of.
Vec3 Player::_stumbles_back(Vec3 flat, float dt) {
    constexpr float FAR = 0.16f, WITHIN = 0.16f, FASTEST = 2, THROWN = 1;              // m, s, m/s; m/s upward, by a car
    PoseMod& pose = *hum->pose;
    if (!pose.stumbles()) return flat;
    if (!_on_floor || velocity.y > THROWN || _jump_buf > 0 || _bail_t > 0 || combat->busy() || pose.acro_on) {
        pose.stumble_k = 0;
        return flat;
    }
    const Vec3 there = _stumble_from + unit(level(pose.stumble_dir)) * (FAR * std::min(pose.stumble_age / WITHIN, 1.0f));
    return approach({}, level(there - position) / dt, FASTEST);
}

void Player::_turn(const Wish& wish, Vec3 flat, float dt) {
    const float camera = cam_yaw + PI;
    const auto within_twist = [&] {              // the body never twists further than a spine does
        const float off = angle_between(heading, camera);
        if (std::abs(off) > TWIST) heading = turned(heading, camera - std::copysign(TWIST, off), std::min(20 * dt, 1.0f));
    };
    if (combat->busy() || (_swing_t > 0 && _swing_at) || hum->pose->stumbles()) {          // a blow knows where it goes
    } else if (aiming) {
        if (wish.speed > 0) heading = turned(heading, camera, std::min(6 * dt, 1.0f));
        else within_twist();
    } else {
        if (length(flat) > 0.3f) {
            const float goal = heading_of(wish.speed > 0 ? wish.dir : flat), off = angle_between(heading, goal);
            const float most = lerp(620.0f, 330.0f, std::min(length(flat) / SPRINT, 1.0f)) * PI / 180 * dt * on_his_feet();
            heading += std::clamp(off, -most, most);
        }
        if (gun_of(weapon()) && _shot_lately()) within_twist();
    }
    heading = std::remainder(heading, 2 * PI);
    rotation = {0, heading, 0};
}

void Player::_jump_and_fall(float dt) {
    _jump_buf = std::max(_jump_buf - dt, 0.0f);
    if (_on_floor) {
        _air_t = 0;
        _coyote_t = COYOTE;
        _air_flip = false;
    } else {
        _air_t += dt;
        _coyote_t = std::max(_coyote_t - dt, 0.0f);
        const bool held = input::held(Key::SPACE) || (input::pad().buttons & Pad::A);
        velocity.y -= (sd_t > 0 ? DIVE_G : velocity.y < 0 ? FALL_G : held ? JUMP_G_HELD : JUMP_G_CUT) * dt;
        _air_peak_v = std::min(_air_peak_v, velocity.y);
    }
    if (_jump_buf <= 0 || _coyote_t <= 0 || combat->busy() || sd_t > 0 || sd_land > 0) return;
    velocity.y = JUMP_V;
    _jump_buf = _coyote_t = 0;
    _on_floor = false;
    _body_dip = -0.06f;
    fov_punch += 2.5f;
    _say_at("whoosh", 0.3f, -18, 0.1f, 2, 1.3f);
}

bool Player::_lands_within(float seconds) const {
    const float falls = (0.5f * FALL_G * seconds - velocity.y) * seconds;
    return velocity.y < 0 && _ray(position + UP * 0.1f, position - UP * falls);
}

void Player::_land(float fell_at) {
    const float peak = std::exchange(_air_peak_v, 0.0f);
    if (peak < -9.5f && length(level(velocity)) > 3 && !combat->dodge) combat->dodge_start("landroll");
    else if (peak < -5) _land_dip = 0.48f;
    if (peak < -6) {
        const float hard = std::min((-peak - 6) / 10, 1.0f);
        _body_dip = -(0.14f + 0.18f * hard);
        shake = std::max(shake, 0.08f + 0.25f * hard);
        _say_at("melee_thud", 0, -14 + 8 * hard, 0.1f, 3, 0.7f);
    }
    if (fell_at < HARD_LANDING) damage((HARD_LANDING - fell_at) * FALL_HARM);
}

// The map's edge and what is no ground to walk on turn him back; whoever is lost below the city begins anew.
void Player::_stay_in_town(Vec3 before) {
    if (!world) return;
    const float x = position.x, z = position.z;
    const bool open = world->flag(x, z) || _water_depth(x, z) > -0.15f;
    if (!World::in_bounds(x, z) || !open) position = {before.x, position.y, before.z};
    // Quays and banks have thin places where water undermines them: nobody ends below the ground that he stands on.
    if (const float ground = world->ground_base(position.x, position.z); swim_t < 0 && position.y < ground - 0.6f) {
        position.y = ground;
        velocity.y = 0;
    }
    if (position.y < -3) {
        position = world->start_pos + UP;
        velocity = {};
    }
}

void Player::_feed_body(Vec3 real) {
    hum->speed = combat->busy() ? 0 : length(level(real));
    hum->strafe = aiming && _on_floor;
    hum->move_local = {dot(real, C::right(heading)), dot(real, C::fwd(heading))};
    hum->pose->set_speed(hum->speed);
    hum->pose->airborne = _air_t > 0.35f;
    const bool clip_owns = combat->busy() || _mx_swing_t > 0 || _climb_t > 0 || slide_t > 0 || _is_down();
    hum->pose->leaps = hum->act_clip != STOP_CLIP && _air_t > 0.06f && !aiming && !clip_owns && sd_t <= 0;
    hum->pose->acro_on = hum->act_clip != STOP_CLIP && (clip_owns || hum->pose->leaps || (!aiming && (sd_t > 0 || sd_land > 0)));
    if (hum->act_clip == STOP_CLIP) hum->pose->acro_k = 0;
    if (_stop_lock_on) velocity = {0, velocity.y, 0}, hum->pose->_stop_follow_root();
    if (hum->act_clip == STOP_CLIP && int(hum->act_t * 20) % 5 == 0)
        say("T529_PHYS_STOP t=%.2f has_hold=true acro_k=%.2f", double(hum->act_t), double(hum->pose->acro_k));
}

// Nobody stays on the roof of a car: he gets down at the first free place around it. A boat has a deck.
void Player::_unstick_car_roof(const Moved& moved) {
    constexpr float AWAY[] = {3.6f, 5.2f, 7, 9.5f}, TURNS[] = {0, 0.45f, -0.45f, 0.95f, -0.95f, 1.57f, -1.57f, 2.4f, -2.4f, PI};
    if (!_on_floor || health <= 0 || !world) return;
    const auto roof = std::find_if(moved.hits.begin(), moved.hits.end(), [](const Hit& hit) { return (hit.body->layer & C::L_CAR) && hit.normal.y > 0.45f; });
    if (roof == moved.hits.end()) return;
    if (const Car* const car = dynamic_cast<Car*>(roof->body); car && car->kind == "boat") return;
    const Transform under = roof->body->world_place();
    const Vec3 from = level(position - under.origin);
    const Vec3 out = length(from) < 0.2f ? -unit(level(under.basis.z)) : unit(from);
    for (const float far : AWAY)
        for (const float turn : TURNS) {
            Vec3 at = under.origin + turn_about(UP, turn) * out * far;
            if (!world->is_walkable(at.x, at.z) || world->is_water(at.x, at.z) || world->in_block(at.x, at.z)) continue;
            at.y = world->ground_base(at.x, at.z) + 0.08f;
            // Room for the whole man: neither another car, nor a wall or a post.
            if (!physics::overlaps(Solid::capsule(0.33f, 1.78f), {{}, at + UP * 0.95f}, C::L_WORLD | C::L_CAR | C::L_PROP, 1, {this}).empty()) continue;
            position = at;
            velocity = {};
            return;
        }
}

// While he stops out of a run, his legs stay where they are.
void Player::_t529_stop_hold() {
    constexpr const char* LEGS[] = {"Hips", "LeftUpLeg", "LeftLeg", "LeftFoot", "LeftToeBase", "RightUpLeg", "RightLeg", "RightFoot", "RightToeBase"};
    Skeleton* const bones = hum ? hum->skel : nullptr;
    if (!bones || hum->act_clip != STOP_CLIP || hum->act_t < STOPS) {
        if (bones && !_leg_hold.empty()) bones->release_holds();
        _leg_hold.clear();
        return;
    }
    if (_leg_hold.empty()) {
        for (const char* name : LEGS)
            if (const int bone = hum->pose->_bone(name); bone >= 0) _leg_hold.push_back({bone, bones->global(bone)});
        say("T529_PLAYER_HOLD n=%d at=%.2f", int(_leg_hold.size()), double(hum->act_t));
    }
    for (const auto& [bone, place] : _leg_hold) bones->hold(bone, place);
}
