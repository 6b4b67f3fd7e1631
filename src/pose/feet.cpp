// Feet that carry the body stay where they were set down.
#include "characters/humanoid.h"
#include "city/kerbs.h"
#include "pose/pose_mod.h"

#include "platform/body.h"
#include "platform/run.h"

#include <algorithm>

namespace {

constexpr float TOUCHES = 0.012f;                // m that the ball of the foot may be above its place at rest
constexpr float RESTS = 0.35f;                   // m/s: slower than this a foot stands
constexpr float DRAGS = 0.12f;                   // m: a low foot that the clip moves further than that is on its way
constexpr float STRETCHED = 0.99f;               // of a leg's length: then the foot must come along
constexpr float CLEARS = 0.02f;                  // m that a foot on its way keeps above the ground
constexpr float SHUFFLES = 0.6f, HURRIES = 4;    // m/s at which feet slide back to where the clip has them; in a leap

// Clips that step, slide or jump by themselves.
bool steps_by_itself(std::string_view clip) {
    constexpr std::string_view OTHERS[] = {"mx_run_to_stop", "mx_vault", "mx_slide", "mx_land_roll",
                                           "mx_run_jump",    "mx_jump_up", "mx_hook", "mx_punch", "mx_jab"};
    return clip.starts_with("mx_hit") || clip.starts_with("x_") || std::find(std::begin(OTHERS), std::end(OTHERS), clip) != std::end(OTHERS);
}

// A body that gives way to a landing sinks into its knees, not into the ground. One that is still on its way up a wall is
// beside its owner, too.
float sunk_by(const Humanoid& body) { return length(level(body.position)) < 0.01f ? std::max(0.0f, -body.position.y) : 0; }

}  // namespace

// Nobody climbs a kerb as he would a step: whoever stands on one lifts his feet onto it.
void PoseMod::_curb_feet(float dt) {
    if (_m195_attack() || sitting || swimming || riding > 0 || airborne || sd_lay > 0.01f || acro_k > 0.5f || hum->dead) return;
    constexpr float MOST = 0.16f, RISES = 2.5f, SINKS = 1.2f;            // m, m/s
    const Vec3 body = hum->world_place().origin;
    const float ground = body.y - hum->position.y - paving_height(body.x, body.z), size = _skel->world_place().basis.y.y;
    for (const Side* side : {&_left, &_right}) {
        if (side->foot < 0 || side->leg < 0) continue;
        float need = 0;
        const auto stands_on = [&](int bone, float rest) {
            const Vec3 at = _wpos(bone);
            if (const float high = kerb_height(at.x, at.z); high > 0) need = std::max(need, ground + high + rest - at.y);
        };
        stands_on(side->foot, std::clamp(_at_rest(side->foot).origin.y * size, 0.04f, 0.16f));
        if (side->toe >= 0) stands_on(side->toe, _toe_rest * size);
        need = std::min(need, MOST);
        float& lift = _kerb_lift[side == &_right];
        lift = approach(lift, need, (need > lift ? RISES : SINKS) * dt);
        if (lift >= 0.004f) _t558_leg_ik(*side, _wpos(side->foot) + UP * lift);
    }
}

void PoseMod::stumble(Vec3 way) {
    stumble_k = 1;
    stumble_dir = way;
    stumble_age = 0;
    _stumble = {};
}

void PoseMod::_hips_world_shift(Vec3 by) {
    if (_hips < 0) return;
    const Basis at = _skel->world_place().basis;         // evenly scaled
    BonePose hips = _skel->pose(_hips);
    hips.position += Vec3{dot(at.x, by), dot(at.y, by), dot(at.z, by)} / dot(at.x, at.x);
    _skel->set_pose(_hips, hips);
}

// After a heavy blow one foot takes a quick step back while the other stays. People of the crowd are driven by the blow
// itself, and slide.
void PoseMod::_stumble_step_ik() {
    static const bool all_step = run::env_set("T566_OLDSTUMBLE");
    const Vec3 away = unit(length(level(stumble_dir)) < 0.05f ? level(hit_away) : level(stumble_dir));
    if (!stumbles() || sitting || riding > 0 || swimming || away == Vec3{} || _left.foot < 0 || !(all_step || dynamic_cast<Body*>(hum->parent()))) return;
    constexpr float FAR = 0.24f, HIGH = 0.09f, HALF = 0.1f, HIPS = 0.02f, KNEES = 0.035f;      // m, m, s, m, m
    if (!_stumble.steps && stumble_age > HALF) return;       // nobody has seen it begin
    const float up = std::min(stumble_age / HALF, 1.0f), down = std::clamp(stumble_age / HALF - 1, 0.0f, 1.0f);
    const Vec3 step = away * (FAR * 0.5f * (up + down)) + UP * (HIGH * std::sin(up * PI / 2) * (1 - down));
    const Vec3 clip[] = {_wpos(_left.foot), _wpos(_right.foot)};
    if (!_stumble.steps) _stumble = {{clip[0] + _plants[0].slid, clip[1] + _plants[1].slid}, dot(away, _body().x) <= 0 ? &_right : &_left};
    _hips_world_shift((away * HIPS - UP * KNEES) * stumble_k);
    for (const Side* side : {&_left, &_right}) {
        const int i = side == &_right;
        _t558_leg_ik(*side, level(_stumble.feet[i]) + UP * clip[i].y + (side == _stumble.steps ? step : Vec3{}));
        _plants[i] = {.slid = level(_wpos(side->foot) - clip[i])};
    }
}

// Whoever dodges out of a stumble takes his feet along as fast as feet go, however suddenly the clip changes.
void PoseMod::_feet_catch_up(float dt) {
    const Vec3 body = hum->world_place().origin;
    for (const Side* side : {&_left, &_right}) {
        Vec3& was = _feet_were[side == &_right];
        const bool held = stumbles() && _stumble.steps, clip_comes = acro_on && acro_k < 0.999f;
        if (side->foot < 0 || (!held && !somewhere(was))) continue;
        const Vec3 now = _wpos(side->foot) - body;
        was = held ? now : approach(was, now, HURRIES * hum->time_k * dt);
        if (was != now) _t558_leg_ik(*side, body + was);
        else if (!held && !clip_comes) was = NOWHERE;
    }
}

// Blended gaits never fit the ground quite. What the clip slides is taken back while the ball of the foot is down, and
// given back while the foot swings.
void PoseMod::_loco_plant_ik(float dt) {
    if (dt <= 0) return;                         // asked again within a frame
    dt *= hum->time_k;                           // in slow motion the player walks faster than the world
    const Vec3 body = hum->world_place().origin, moved = body - std::exchange(_body_was, body);
    constexpr float LONG = 0.25f;                // s that nobody has seen him: his feet are elsewhere by now
    const bool carried = dt > LONG || length(level(moved)) > (speed + 1.5f) * dt + 0.01f;        // by a boat, a lift, a blow
    if (carried || sitting || riding > 0 || swimming) {
        _plants[0] = _plants[1] = {};
        return;
    }
    if (stumbles() && _stumble.steps) return;    // both are where the blow has sent them
    if (airborne || steps_by_itself(hum->act_clip) || _m195_attack() || hit_stun_t > 0 || hit_k > 0.03f) return _let_feet_go(dt);
    const float sole = _toe_rest * _skel->world_place().basis.y.y, sunk = sunk_by(*hum);
    for (const Side* side : {&_left, &_right}) {
        if (side->foot < 0 || side->toe < 0) continue;
        Plant& plant = _plants[side == &_right];
        const Vec3 toe = _wpos(side->toe);
        const float floor = body.y + _kerb_lift[side == &_right];
        const bool low = toe.y - floor < sole + TOUCHES;
        const bool rests = length(level(toe - std::exchange(plant.clip_was, toe))) < RESTS * dt;

        if (!low || rests) plant.dragged = false;
        if (!low || plant.dragged) plant.down = false;
        else if (!std::exchange(plant.down, true)) plant.at = toe + plant.slid;
        if (plant.down) plant.slid = level(plant.at - toe);
        const float leg = length(_wpos(side->leg) - _wpos(side->up_leg)) + length(_wpos(side->foot) - _wpos(side->leg));
        const bool stretched = length(_wpos(side->foot) + plant.slid - _wpos(side->up_leg)) > STRETCHED * leg;
        if ((length(plant.slid) > DRAGS || stretched) && !rests) plant.down = false, plant.dragged = true;
        if (!plant.down || speed < 0.2f) plant.slid = approach(plant.slid, {}, (SHUFFLES + speed) * dt);
        plant.at = toe + plant.slid;

        // Slow steps are half a stand, in which toes would scrape through the ground.
        plant.lift = approach(plant.lift, plant.down ? 0 : CLEARS, 0.3f * dt);
        const Vec3 up = UP * std::max(0.0f, floor + sunk + sole + plant.lift - toe.y);
        if (length(plant.slid + up) > 0.001f) _t558_leg_ik(*side, _wpos(side->foot) + plant.slid + up);
    }
}

// No foot jumps back to where its clip has it.
void PoseMod::_let_feet_go(float dt) {
    const float most = (_in_stunt() || hit_k > 0.2f ? HURRIES : SHUFFLES) * dt;
    for (const Side* side : {&_left, &_right}) {
        Plant& plant = _plants[side == &_right];
        plant = {.slid = approach(plant.slid, {}, most)};
        if (length(plant.slid) > 0.001f && side->foot >= 0) _t558_leg_ik(*side, _wpos(side->foot) + plant.slid);
    }
}

// No clip shows a jump. A run goes on through the air by itself; out of a stand the knees come up and empty hands go out.
void PoseMod::_draw_up_legs() {
    const float k = leaps && hum->act_t < 0 && !hum->dead ? acro_k * (1 - smoothstep(1, 3, speed)) : 0;
    _jumps = std::max(k, approach(_jumps, 0, 6 * _dt));          // the arms come down after him
    if (_jumps < 0.01f) return;
    const Basis body = _body();
    const Vec3 fw = unit(level(body.z));
    const Node* const item = held.get();
    for (const Side* side : {&_left, &_right}) {
        if (side->foot >= 0 && k > 0) _t558_leg_ik(*side, _wpos(side->foot) + (UP * (side == &_left ? 0.17f : 0.11f) - fw * 0.07f) * k);
        if (side->hand < 0 || (item && item->visible)) continue;
        const Vec3 out = unit(body.x) * side->left;
        _point(side->arm, side->fore, out * 0.62f - UP * 0.75f - fw * 0.05f, 0.8f * _jumps);
        _point(side->fore, side->hand, out * 0.30f - UP * 0.30f + fw * 0.85f, 0.8f * _jumps);
    }
}

// He who lands is on his feet before the air has let go of the rest of him.
void PoseMod::_land_on_feet() {
    if (sunk_by(*hum) == 0 || hum->act_t >= 0 || hum->dead) return;
    const float ground = hum->world_place().origin.y + sunk_by(*hum) + _toe_rest * _skel->world_place().basis.y.y;
    for (const Side* side : {&_left, &_right})
        if (side->toe >= 0 && _wpos(side->toe).y < ground) _t558_leg_ik(*side, _wpos(side->foot) + UP * (ground - _wpos(side->toe).y));
}

// The knee bends on as it does, never inward, and a little forward. The foot keeps its turn.
void PoseMod::_t558_leg_ik(const Side& side, Vec3 target) {
    const Vec3 a = _wpos(side.up_leg), b = _wpos(side.leg), c = _wpos(side.foot);
    const float l1 = length(b - a), l2 = length(c - b);
    if (l1 < 0.001f || l2 < 0.001f) return;
    const Quat foot = _turn_of(side.foot);
    const Basis body = _body();
    const Vec3 fw = unit(level(body.z)), out = unit(body.x) * side.left, column = unit(c - a);
    Vec3 pole = b - a - column * dot(b - a, column);
    pole = length(pole) > 0.01f ? unit(pole) : fw;
    const float outward = dot(pole, out);
    pole = unit(pole - out * (outward - std::clamp(outward, 0.0f, 0.35f))) + fw * 0.35f;

    const Vec3 way = target - a, dn = length(way) > 0.0001f ? unit(way) : -UP;
    const float dist = std::clamp(length(way), std::max(std::abs(l1 - l2) + 0.045f, 0.06f), (l1 + l2) * 0.998f);
    const float cosine = std::clamp((l1 * l1 + dist * dist - l2 * l2) / (2 * l1 * dist), -1.0f, 1.0f);
    Vec3 pn = pole - dn * dot(pole, dn);
    if (length(pn) < 0.05f) pn = fw - dn * dot(fw, dn);
    _point(side.up_leg, side.leg, dn * (cosine * l1) + unit(pn) * (std::sqrt(1 - cosine * cosine) * l1));
    _point(side.leg, side.foot, a + dn * dist - _wpos(side.leg));
    _set_turn(side.foot, foot);
}
