#include "characters/humanoid.h"
#include "city/world.h"
#include "core/constants.h"
#include "core/game.h"
#include "core/marks.h"
#include "core/sfx.h"
#include "effects/fx.h"
#include "frontend/hud.h"
#include "player/player.h"
#include "pose/pose_mod.h"
#include "vehicles/car.h"

#include "platform/scene.h"

#include <algorithm>

// Deep water: swimming, running out of breath, climbing out.

namespace {

constexpr float SWIM_DEPTH = 1.3f;               // m: deeper than this he swims
constexpr float STEP = 0.45f;                    // m that he just walks up
constexpr float SWIM_FLOAT = 1.42f;              // m that his feet hang below the surface
constexpr float SWIM_CRAWL_LIFT = 0.3f;          // m that the body rises when he crawls
constexpr float CLIMBS = 0.55f;                  // s
constexpr float DROWNING = 22;                   // hit points a second

}  // namespace

float Player::_water_depth(float x, float z) const { return !world || world->in_block(x, z) ? 0 : C::SEA_Y - world->ground_base(x, z); }

bool Player::_in_deep_water() const { return _water_depth(position.x, position.z) > SWIM_DEPTH; }

bool Player::_swim_check() {
    const bool deep = _in_deep_water();
    if (swim_t >= 0) {
        if (deep && health > 0 && !car.get()) return true;
        _leave_water();
        return false;
    }
    if (!deep && health > 0 && _water_depth(position.x, position.z) > 0 && length(_move_input()) > 0.1f) _climb_out();
    if (!deep || position.y >= C::SEA_Y - 0.35f || health <= 0) return false;
    _begin_to_swim("You fell in the water – swim to the shore, a pier or a boat!", 4);
    return true;
}

void Player::_begin_to_swim(std::string_view why, float told_for) {
    swim_t = _bail_t = 0;
    hum->action_stop();                          // nobody rolls on in the water
    aiming = false;
    _end_stunts();
    _air_peak_v = 0;
    hum->set_weapon("none");
    if (game->fx) game->fx->plunge(position);
    if (game->hud) game->hud->note(why, told_for);
}

// Rings and foam round him, his legs under the surface (shaders/sea.glsl), and drops where a hand goes in.
void Player::_stir_water(float dt) {
    const bool swims = swim_t >= 0;
    if (!swims && _stirs <= 0) return;
    _stirs = approach(_stirs, swims, 2 * dt);
    if (swims) {
        const Vec3 hips = hum->bone_pos("Hips"), head = hum->bone_pos("Head"), left = hum->bone_pos("LeftFoot"), right = hum->bone_pos("RightFoot");
        _in_water = {hips.x, hips.z, head.x, head.z, left.x, C::SEA_Y - left.y, left.z, 0, right.x, C::SEA_Y - right.y, right.z, std::min(length(level(velocity)) / 2.2f, 1.0f)};
        for (const int side : {0, 1}) {
            const Vec3 hand = hum->bone_pos(side ? "RightHand" : "LeftHand");
            const bool up = hand.y > C::SEA_Y;
            if (!std::exchange(_hand_was_up[side], up) || up || !game->fx) continue;
            Emitter* const drops = game->fx->_emit(*game->fx->blood_tpl, {hand.x, C::SEA_Y, hand.z}, UP, 1);
            if (drops) drops->colors = {{1.1f, 1.15f, 1.2f, 0.9f}, {1.1f, 1.15f, 1.2f, 0.6f}}, drops->speed = {0.6f, 2.6f}, drops->amount *= 3;
        }
    }
    _in_water[7] = _stirs;
    Material::everywhere("swimmer", _in_water);
}

void Player::_leave_water() {
    swim_t = -1;
    hum->set_weapon(weapon());
    hum->position.y = 0;
}

void Player::_swim_tick(float dt, const Wish& wish) {
    const float before = swim_t;
    swim_t += dt;
    if (swim_t > SWIM_BREATH) {
        damage(DROWNING * dt);
        if (int(before * 2) != int(swim_t * 2)) shake = std::max(shake, 0.15f);
    }
    hum->strafe = hum->pose->airborne = hum->pose->acro_on = hum->pose->leaps = false;

    const Vec3 want = wish.dir * (wish.speed > 0 ? wish.sprint ? 3.0f : 2.2f : 0.0f);
    Vec3 flat = approach(level(velocity), want, 4 * dt);
    if (wish.speed > 0) {
        const float off = angle_between(heading, heading_of(wish.dir)), most = 240 * PI / 180 * dt;
        heading += std::clamp(off, -most, most);
        if (_climb_out()) return;
    }
    rotation = {0, heading, 0};

    const Vec3 here = position;
    const float bobbing = 0.05f * std::sin(0.003f * float(scene::clock_us() / 1000 % 1000000));
    const float height = C::SEA_Y - SWIM_FLOAT + bobbing, k = hum->time_k;
    velocity = {flat.x, 5 * (height - position.y), flat.z};
    velocity = slide(velocity * k, dt / k).velocity / k;
    if (world->in_block(position.x, position.z)) position = {here.x, position.y, here.z};
    _stay_in_town(here);

    hum->speed = length(level(velocity));
    hum->swim_hold = 0.2f;
    // As slowly as the body lies down and gets up again, or his head goes under.
    hum->position.y = approach(hum->position.y, SWIM_CRAWL_LIFT * std::min(hum->sm_speed / 1.2f, 1.0f), 2 * SWIM_CRAWL_LIFT * dt);
}

void Player::drown_out() {
    Car* const vehicle = car.get();
    if (!vehicle) return;
    vehicle->mode = "parked";
    vehicle->driver = {};
    car = door_car = {};
    enter_t = exit_t = 0;
    _solid(true);
    hum->unmark(marks::ENTERING);
    hum->pose->sitting = false;
    hum->pose->riding = 0;
    hum->visible = false;
    position = vehicle->position;
    velocity = {};
}

// He is up at once; his body follows, first along the wall and then over it.
Vec3 Player::_still_climbing(float dt) {
    if (_climb_t <= 0) return {};
    _climb_t -= dt;
    const float k = 1 - std::max(_climb_t, 0.0f) / CLIMBS;
    const Vec3 behind = level(_climb_from) * (1 - smoothstep(0.4f, 1, k)) + UP * (_climb_from.y * (1 - smoothstep(0, 0.75f, k)));
    return turn_about(UP, -heading) * behind;
}

// A shore, a quay or a boat right ahead is climbed, from a swim or out of water that he stands in; beside a bench if one is in the way.
bool Player::_climb_out() {
    bool barred = false;
    for (const float aside : {0.0f, 0.6f, -0.6f, 1.2f, -1.2f})
        for (const float ahead : {0.7f, 1.2f}) {
            if (aside != 0 && !barred) return false;
            const Vec3 at = position + C::fwd(heading) * ahead + C::right(heading) * aside;
            float top = -1000;
            if (const Hit hit = _ray({at.x, C::SEA_Y + 2.2f, at.z}, {at.x, C::SEA_Y - 0.3f, at.z}); hit && hit.normal.y > 0.7f) top = hit.point.y;
            if (world->is_walkable(at.x, at.z) && _water_depth(at.x, at.z) < 0.25f) top = std::max(top, world->ground_base(at.x, at.z));
            if (top <= C::SEA_Y - 0.25f || top >= C::SEA_Y + 2 || top < position.y + STEP) continue;
            const Vec3 feet{at.x, top + 0.05f, at.z};
            if (!physics::overlaps(Solid::capsule(0.3f, 1.5f), {{}, feet + UP}, C::SOLID & ~C::L_CHAR, 1, {this}).empty()) {
                barred = true;
                continue;
            }
            const Vec3 from = position + hum->position;
            position = feet;
            velocity = {};
            _climb_from = from - position;
            _climb_t = CLIMBS;
            hum->action("mx_vault", 0.5f, 1.4f, 1.3f, 0.15f);
            rotation = {0, heading, 0};
            _leave_water();
            if (game->hud) game->hud->note("Climbed out of the water", 1.5f);
            return true;
        }
    return false;
}
