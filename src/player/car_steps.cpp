/*
 * Moves a character into and out of a car by writing, once a frame, where his body stands and
 * where hips, spine, hands and feet should be. `enter` and `leave` turn the elapsed time into a
 * phase, work out how far the door is open, and hand a `Now` built by `_now` to one method per
 * phase. Distances come from `_plan` in the car's own frame, so he follows a car that moves.
 * Phases pass on what they reached through `_feet`, `_feet_out` and the saved hip positions, so
 * they rely on running in order, with `stop` clearing most of that between uses.
 */
#include "player/car_steps.h"

#include "characters/humanoid.h"
#include "city/world.h"
#include "core/constants.h"
#include "core/game.h"
#include "core/marks.h"
#include "pedestrians/ped.h"
#include "player/player.h"
#include "pose/pose_mod.h"
#include "vehicles/car.h"

#include <algorithm>

// One function for each thing that he does at the door. Where all that happens is planned in car_steps_plan.cpp.

namespace {

constexpr float FOOT_STEP = 0.2f;                // s
constexpr float TURNS = 16;                      // 1/s: how soon he looks where he goes
// Paired arrays here put left at index 0 and right at 1, and `left_of(f) * SIDE[i]` turns such an
// index into a sideways direction.
constexpr float SIDE[] = {1, -1};                // left, right
constexpr float CLOSE = 0.1f;                    // of the room that elbows else take

float smooth(float from, float to, float v) { return smoothstep(from, to, v); }
float smooth(float v) { return smoothstep(0, 1, v); }
float arc(float u) { return std::max(std::sin(PI * std::clamp(u, 0.0f, 1.0f)), 0.0f); }      // sin(PI) is a little less than 0

struct OnPath { Vec3 at, way; };
// `s` is a distance, used up piece by piece: with pieces of 2 and 3, an `s` of 2.5 lies 0.5 into
// the second. Beyond the end it stays on the last point. A path of one point has no direction, so
// it gets +z; an empty path is not allowed.
OnPath along(const std::vector<Vec3>& path, float s) {
    for (size_t i = 1; i < path.size(); ++i) {
        const float piece = length(path[i] - path[i - 1]);
        if (s <= piece || i + 1 == path.size()) {
            const Vec3 way = unit(path[i] - path[i - 1]);
            return {path[i - 1] + way * std::clamp(s, 0.0f, piece), way};
        }
        s -= piece;
    }
    return {path.front(), {0, 0, 1}};
}

// Three separate progress values let height run ahead of the sideways move. In `_sit_down` at u =
// 0.7, `lifts` is 1 and `lowers` still 0, so the hips are exactly at `over` while most of the way
// across is done.
Vec3 rise_then_go(Vec3 from, Vec3 to, float across, float over, float lifts, float lowers) {     // hips pass above the sill
    return {lerp(from.x, to.x, across), lerp(lerp(from.y, over, lifts), to.y, lowers), lerp(from.z, to.z, across)};
}

// Whoever sat at the wheel until now.
const Humanoid* pulled_out_of(const Car& car, const Game& game) {
    // The default of -1 keeps bodies without the mark from passing as slot 0, and the distance of
    // 3 leaves out those who sit in slot 0 of some other car.
    for (const Ped* const one : alive(game.peds))
        if (one->hum && one->hum->marked(marks::SEAT_SLOT, -1) == 0 && length(one->position - car.position) < 3) return one->hum;
    return nullptr;
}

}  // namespace

// The rig stays on the skeleton and is merely emptied. `_feet` has to be empty before the next
// `enter` or `leave`, since both take an empty list as the sign to place the feet anew.
void CarSteps::stop() {
    if (EntryRig* const rig = _rig.get()) rig->clear();
    _feet.clear();
    _last_hips = _edge_hips = _seat_hips = NOWHERE;
    _doing = NOTHING;
}

// Below the skeleton as its last child, so that it has the last word.
EntryRig* CarSteps::_rig_on() {
    Skeleton* const bones = he.hum ? he.hum->skel : nullptr;
    if (!bones) return nullptr;
    EntryRig* rig = _rig.get();
    // After a change of skeleton the old rig would still hang on the former bones, so it is
    // retired and a new one made below.
    if (rig && rig->parent() != bones) rig->retire(), rig = nullptr;
    if (!rig) _rig = rig = bones->add<EntryRig>("T566EntryRig");
    if (bones->children().back() != rig) rig->move_to(bones);
    rig->pm = he.hum->pose;
    return rig;
}

// Asking for the seat also tells the pose where wheel and pedals are. It must not learn from a body that isn't seated yet.
Vec3 CarSteps::_seat_of(Car& car) const {
    Humanoid& body = *he.hum;
    // A missing mark is not the same as a mark of 0, so it is remembered whether there was one,
    // and it is removed again if there wasn't.
    const bool known = body.has_mark(marks::HDX);
    const float was = body.marked(marks::HDX, 0.0f);
    const Vec3 seat = car.seat_for(body).origin;
    if (known) body.mark(marks::HDX, was);
    else body.unmark(marks::HDX);
    return seat;
}

// The order matters: the pose's leftovers are reset, the door is set, then the seat is asked for,
// and after that the hand and foot targets which this call gives the pose can be read.
CarSteps::Now CarSteps::_now(Car& car, EntryRig& rig, float door, float dt) const {
    PoseMod& pose = *he.hum->pose;
    pose.door_duck = false, pose.door_hand = NOWHERE, pose.stance_max = 0, pose.riding = 0;
    car.set_door(_plan.has_door ? door : 0, _plan.far_door);
    // Called for its effect on the pose; the position it returns isn't used here.
    _seat_of(car);
    Now now{car, rig, _frame(car), {}, door, dt};
    now.seat = now.place * _plan.seat;
    const Vec3 ahead = _dir(now, 0), hips = now.place * _plan.seat_hips;
    now.wheel.fill(hips + ahead * 0.5f), now.pedals.fill(hips + ahead * 0.6f);
    if (pose.car_hand_targets.size() == 2) std::copy_n(pose.car_hand_targets.begin(), 2, now.wheel.begin());
    if (pose.car_foot_targets.size() == 2) std::copy_n(pose.car_foot_targets.begin(), 2, now.pedals.begin());
    return now;
}

float CarSteps::_ground(Vec3 at) const { return he.world ? he.world->ground_base(at.x, at.z) : at.y; }
// Headings count from the car: 0 is ahead and PI / 2 is out through the door. Levelling the result
// keeps him upright beside a car that is tilted.
Vec3 CarSteps::_dir(const Now& now, float heading) const { return unit(level(now.place.basis * C::fwd(heading))); }

// Takes a heading relative to the car but stores the world heading in `he`. The returned forward
// vector is what the phases build their limb targets from.
Vec3 CarSteps::_stand(const Now& now, Vec3 root, float heading) {
    const Vec3 f = _dir(now, heading);
    he.heading = heading_of(f);
    he.set_world({basis(Vec3{0, he.heading, 0}), root});
    return f;
}

void CarSteps::_body(EntryRig& rig, Vec3 f, float lean, Vec3 aside, float duck) const {
    // The back curls in step with the duck and is fully curled from 0.06 on; a duck of 0.03 gives
    // half the curl. In `_sit_down`, where duck is 0.15 * u, that is reached at u = 0.4.
    const float curl = _plan.curl * std::clamp(duck / 0.06f, 0.0f, 1.0f);
    rig.spine = unit(UP * std::cos(lean) + f * std::sin(lean) + aside);
    rig.chest = unit(UP * std::cos(lean + curl) + f * std::sin(lean + curl) + aside);
    rig.neck = unit(rig.chest + f * (0.18f + duck));
}

void CarSteps::_poles(EntryRig& rig, Vec3 f, float knee_up, float apart) {
    for (const size_t i : {0u, 1u}) {
        rig.knees[i] = f + UP * knee_up + left_of(f) * ((apart < 1 ? 0.06f : 0.2f) * SIDE[i]);
        // With `apart` at 1 the sideways part is 0.5, elbows out; at CLOSE it is 0.08 - 0.3 =
        // -0.22, which points them in across the body.
        rig.elbows[i] = -UP + left_of(f) * ((0.8f * apart - 0.3f) * SIDE[i]) - f * 0.15f;
    }
}

// From sitting outwards to sitting ahead, k from 0 to 1. He doesn't sit up on the way, or his head would meet the roof: it
// goes round, low behind the pillar.
void CarSteps::_turn_low(const Now& now, float k) const {
    const Vec3 out = _dir(now, PI / 2), ahead = _dir(now, 0), aside = out * (std::sin(_plan.lean_duck) * (1 - smooth(k))) + ahead * (std::sin(_plan.lean_seat) * smooth(0.2f, 1, k));
    // Up gets what the sideways lean leaves over, so the vector keeps length 1: at k = 0 this is
    // exactly a lean of `lean_duck` outwards. The floor of 0.1 keeps the root real and the spine
    // pointing up.
    const Vec3 spine = aside + UP * std::sqrt(std::max(1 - dot(aside, aside), 0.1f));
    now.rig.spine = now.rig.chest = unit(spine);
    // The neck bends most half-way, with 1.25 against 0.25 at both ends. `_legs_out` runs the same
    // curve backwards by passing a falling k.
    now.rig.neck = unit(spine + (out * (1 - k) + ahead * k) * (0.25f + arc(k)));
}

Vec3 CarSteps::_on_knee(Vec3 hips, Vec3 f, int side) { return hips + f * 0.46f + left_of(f) * (0.09f * SIDE[side]) + UP * 0.12f; }

// Between door and pillar his arms have no room beside him.
void CarSteps::_arms_in(EntryRig& rig, Vec3 hips, Vec3 f, float k) const {
    // Replaces the poles, both hand targets and both weights, so callers that want a hand
    // elsewhere, on the handle for instance, must set it after this call.
    if (!somewhere(hips)) return;
    _poles(rig, f, 0.3f, lerp(1.0f, CLOSE, k));
    for (const int i : {0, 1}) rig.hands[size_t(i)] = hips + f * 0.2f + left_of(f) * (0.05f * SIDE[i]), rig.hand_w[size_t(i)] = k;
}

std::array<Vec3, 2> CarSteps::_stance(Vec3 at, Vec3 f) const {
    std::array<Vec3, 2> feet;
    for (const size_t i : {0u, 1u}) {
        feet[i] = at + left_of(f) * (0.11f * SIDE[i]) + f * 0.02f;
        // Bone targets are ankles, not soles, hence the height that `_feet_init` measured is added
        // to the ground.
        feet[i].y = _ground(feet[i]) + he.hum->marked("t566_ankle", 0.085f);
    }
    return feet;
}

// `from` and `to` are seen from the hips: to the left, up, ahead. Half-way the foot is drawn in, and it clears the sill.
Vec3 CarSteps::_leg_over_sill(const Now& now, float u, Vec3 hips, Vec3 f, Vec3 from, Vec3 to) const {
    // At half-way `arc` is 1 and the reach shrinks to 58 percent; the power of 0.6 makes the foot
    // draw in early and stay in for longer.
    const Vec3 r = lerp(from, to, smooth(u)) * (1 - 0.42f * std::pow(arc(u), 0.6f));
    const Vec3 p = inverse(now.place) * (hips + f * r.z + left_of(f) * r.x + UP * (r.y + 0.12f * arc(u)));
    // `near` is 1 within 0.26 of the sill's line at `bw` - 0.05 and fades to 0 at 0.40; at 0.33 it
    // is a half. A foot lower than `high` is raised by that share, and a higher one is left alone.
    const float near = std::clamp(1 - (std::abs(p.x - (_plan.bw - 0.05f)) - 0.26f) / 0.14f, 0.0f, 1.0f), high = _plan.sill + 0.18f;
    return now.place * Vec3{p.x, p.y < high ? lerp(p.y, high, near) : p.y, p.z};
}

// As the door comes towards him, his wrist stays clear of its edge.
Vec3 CarSteps::_on_handle(const Now& now) const { return now.place * _on_door(now.door, 0.88f + 0.12f * now.door, _plan.handle_y, 0.08f + 0.12f * now.door); }

// Starts the steps from where the feet really are, so nothing jumps when the rig takes over. The
// mean ankle height is kept as a mark, clamped so that an odd pose or a kerb can't spoil later
// stances.
void CarSteps::_feet_init(EntryRig& rig, Vec3 toe) {
    float ankle = 0;
    _feet.clear();
    for (const Vec3 foot : rig.in_feet) {
        const Vec3 at = somewhere(foot) ? foot : he.position + UP * 0.085f;
        _feet.push_back({at, at, at, toe});
        ankle += (at.y - _ground(at)) / 2;
    }
    he.hum->mark("t566_ankle", std::clamp(ankle, 0.05f, 0.14f));
}

// One foot moves at a time, first the one that has farther to go.
void CarSteps::_step_feet(Now& now, const std::array<Vec3, 2>& want, Vec3 toe) {
    if (_feet.size() != 2) return;
    bool moving = false;
    for (const size_t i : {0u, 1u}) {
        Foot& foot = _feet[i];
        // A negative `t` marks a planted foot; from 0 to 1 it is in the air.
        if (foot.t < 0) continue;
        moving = true;
        // The goal is renewed during the step, as the body moves on meanwhile and the foot would
        // otherwise land behind it.
        foot.to = want[i];
        foot.t = std::min(1.0f, foot.t + now.dt / FOOT_STEP);
        const float s = smooth(foot.t);
        foot.p = lerp(foot.from, foot.to, s) + UP * (0.07f * arc(foot.t));
        foot.toe = length(foot.toe) < 0.1f ? toe : unit(lerp(foot.toe, toe, s));
        if (foot.t >= 1) foot = {foot.to, foot.to, foot.to, toe};
    }
    if (!moving) {
        const float far[2] = {length(_feet[0].p - want[0]), length(_feet[1].p - want[1])};
        const size_t i = far[1] > far[0] ? 1 : 0;
        // Differences up to 0.05 are tolerated, or he would shuffle without end. A foot that
        // landed in this call still counts as moving, so the other one starts no sooner than the
        // next call.
        if (far[i] > 0.05f) _feet[i].from = _feet[i].p, _feet[i].to = want[i], _feet[i].t = 0;
    }
    for (const size_t i : {0u, 1u}) now.rig.feet[i] = _feet[i].p, now.rig.toes[i] = _feet[i].toe;
}

// `t` counts from the moment he reaches the door and is negative while he walks. The phases then
// follow as walk round, open, sit down, legs in, shut, and `_now` sets the door in all of them,
// before any hand reaches for it.
void CarSteps::enter(Car& car, float since, float dt) {
    EntryRig* const rig = _rig_on();
    if (!rig || !entering()) return;
    const float t = since - _plan.walks;
    // Its latch gives, then it swings wide; in the end he pulls it shut.
    const float swing = std::clamp((t - 0.42f) / 0.28f, 0.0f, 1.0f), pulled = std::clamp((t - SEATED - 0.12f) / 0.28f, 0.0f, 1.0f);
    // The two parts join at t = 0.42 with the door 0.55 open, and the second, which slows towards
    // its end, reaches 1 at t = 0.70.
    const float open = 0.55f * smooth(0.12f, 0.42f, t) + 0.45f * (1 - (1 - swing) * (1 - swing));
    // Squaring `pulled` starts the door slowly: half-way through the pull it is still 0.75 open.
    // At the very end 0 is forced, with a small margin for rounding, so that the door is truly
    // shut.
    Now now = _now(car, *rig, since >= _plan.lasts - 0.0001f ? 0 : open * (1 - pulled * pulled), dt);

    if (t < 0) return _walk_round(now, since);
    he.hum->speed = 0;
    if (t < SITTING) return _open_door(now, t);
    he.hum->pose->sitting = true;
    he.hum->pose->sit_k = 1;
    rig->w = 1;
    const float sits = t - SITTING;
    Vec3 sill = now.place * _plan.sill_p;
    sill.y = _ground(sill);
    // He sits down facing outwards and turns ahead while his legs come in, so root, heading and
    // limbs share the same clock.
    const float heading = sits < SITS ? PI / 2 : lerp(PI / 2, 0.0f, smooth((sits - SITS) / LEGS_IN));
    const Vec3 f = _stand(now, lerp(sill, now.seat, smooth(sits / SITS)), heading);
    _poles(*rig, f, 0.3f, CLOSE);
    if (sits < SITS) _sit_down(now, sits / SITS, f);
    else if (sits < SITS + LEGS_IN) _legs_in(now, (sits - SITS) / LEGS_IN, f);
    else _shut_door(now, sits - SITS - LEGS_IN, f);
}

void CarSteps::_walk_round(Now& now, float since) {
    Humanoid& body = *he.hum;
    // With no weight on the rig his ordinary walk shows.
    now.rig.w = 0;
    const float u = std::clamp(since / _plan.walks, 0.0f, 1.0f);
    const OnPath here = along(_plan.path, smooth(u) * _plan.far);
    Vec3 root = now.place * here.at;
    root.y = _ground(root);
    const Vec3 before = he.position;
    // A path of 0.12 or less gives no useful direction, so he turns from the way he faces now,
    // over the whole time instead of the last fifth.
    const float from = heading_of(_plan.far > 0.12f ? here.way : inverse(now.place).basis * C::fwd(he.heading));
    const float wanted = turned(from, _plan.h_handle, _plan.far > 0.12f ? smooth(0.8f, 1, u) : u);   // late, or the arm that swings would go through the car
    const float faces = heading_of(inverse(now.place).basis * C::fwd(he.heading));
    // Closes a share of the remaining turn per frame, about 0.27 at 60 frames a second, and all of
    // it at u = 1, so that he faces the handle exactly when the next phase begins.
    _stand(now, root, turned(faces, wanted, u < 1 ? std::min(TURNS * now.dt, 1.0f) : 1));
    const float pace = length(level(root - before)) / std::max(now.dt, 0.001f);
    // The first frame may include a jump on to the path, which would read as a burst of speed, so
    // it counts as standing still.
    body.speed = since <= now.dt * 1.5f ? 0 : lerp(body.speed, pace, 0.5f);
    body.pose->sitting = false;
    body.pose->sit_k = 0;
    // Measured here because he is still upright; once he bends, head and hips are closer together.
    if (!body.has_mark(marks::SPINE)) body.mark(marks::SPINE, std::clamp(length(body.bone_pos("Head") - body.bone_pos("Hips")), 0.45f, 0.75f));
}

void CarSteps::_open_door(Now& now, float t) {
    Humanoid& body = *he.hum;
    EntryRig& rig = now.rig;
    // Empty feet mean the first frame at the door. Standing hip height and feet are taken from the
    // incoming pose now, before he begins to bend.
    if (_feet.empty()) {
        if (!body.has_mark(marks::HIP_STAND))
            body.mark(marks::HIP_STAND, somewhere(rig.in_hips) ? std::clamp(rig.in_hips.y - he.position.y, 0.75f, 1.15f) : Car::hip_h(body));
        _feet_init(rig, _dir(now, _plan.h_handle));
    }
    body.pose->sitting = false;
    body.pose->sit_k = 0;
    const float across = smooth((t - OPENS) / TO_SILL);
    Vec3 root = now.place * lerp(_plan.handle_p, _plan.sill_p, across);
    root.y = _ground(root);
    const Vec3 f = _stand(now, root, lerp(_plan.h_handle, _plan.h_sill, across));
    rig.w = smooth(0, 0.15f, t) * (_plan.far_door ? 1 - smooth(SITTING - 0.15f, SITTING, t) : 1);
    rig.hips = NOWHERE;
    _body(rig, f, 0.08f);
    _poles(rig, f);
    _step_feet(now, _stance(root, f), f - UP * 0.2f);
    rig.hands = {NOWHERE, NOWHERE};
    rig.hand_w = {};
    // Starts when the door hand has let go: its weight is 0 from t = 0.55.
    if (t > 0.56f) _arms_in(rig, rig.in_hips, f, smooth(0.56f, SITTING, t));
    const size_t at_door = _plan.far_door ? 1 : 0, free = 1 - at_door;
    if (_plan.has_door && t < 0.56f) {
        rig.hands[at_door] = _on_handle(now);
        rig.hand_w[at_door] = smooth(0, 0.15f, t) * (1 - smooth(0.42f, 0.55f, t));
    }
    // Comes after `_arms_in` so that the free hand keeps hold of the driver's arm even while the
    // other one is drawn in.
    if (const Humanoid* const driver = pulled_out_of(now.car, *he.game)) {
        rig.hands[free] = driver->bone_pos(_plan.far_door ? "LeftArm" : "RightArm");
        rig.hand_w[free] = smooth(0.25f, 0.4f, t);
    }
    // Renewed each frame, so the last value is where `_sit_down` picks the hips up.
    _last_hips = rig.in_hips;
}

void CarSteps::_sit_down(Now& now, float u, Vec3 f) {
    EntryRig& rig = now.rig;
    const Vec3 edge = now.place * _plan.edge, from = somewhere(_last_hips) ? _last_hips : edge;
    // The hips pass at the height of the seat's edge or 0.16 above the sill, whichever is higher.
    const float over = std::max(edge.y, (now.place * Vec3{0, _plan.sill + 0.16f, 0}).y);
    rig.hips = rise_then_go(from, edge, smooth(0.2f, 0.85f, u), over, smooth(0, 0.6f, u), smooth(0.78f, 1, u));
    _body(rig, f, lerp(0.1f, _plan.lean_duck, smooth(0, 0.8f, u)), {}, 0.15f * u);
    for (const size_t i : {0u, 1u}) {
        // Kept in a member because `_legs_in` lifts the feet from these same spots.
        _feet_out[i] = now.place * _plan.foot_out[i];
        _feet_out[i].y = _ground(_feet_out[i]) + he.hum->marked("t566_ankle", 0.085f);
    }
    _step_feet(now, _feet_out, f - UP * 0.15f);
    _arms_in(rig, rig.hips, f, 1);
    for (const int i : {0, 1}) rig.hands[size_t(i)] = lerp(rig.hands[size_t(i)], _on_knee(rig.hips, f, i), smooth(0, 0.5f, u));
    _edge_hips = rig.hips;
}

namespace {

// Splits an offset into left, up and ahead, the form in which `_leg_over_sill` takes its ends and
// puts them together again.
Vec3 seen_from_hips(Vec3 hips, Vec3 f, Vec3 p) {
    const Vec3 d = p - hips;
    return {dot(d, left_of(f)), d.y, dot(d, f)};
}

}  // namespace

void CarSteps::_legs_in(Now& now, float u, Vec3 f) {
    EntryRig& rig = now.rig;
    const Vec3 seat = now.place * _plan.seat_hips, edge = somewhere(_edge_hips) ? _edge_hips : now.place * _plan.edge, out = _dir(now, PI / 2), ahead = _dir(now, 0);
    _poles(rig, f, 0.3f + 0.8f * arc(u), CLOSE);
    rig.hips = lerp(edge, seat, smooth(u));
    _turn_low(now, smooth(0.2f, 1, u));
    for (const size_t i : {0u, 1u}) {            // the right leg first
        // The right leg is done at u = 0.85; the left starts at about 0.15 and arrives at u = 1.
        const float its = std::clamp(1.18f * u - (i == 0 ? 0.18f : 0), 0.0f, 1.0f);
        // The start is measured facing out from the edge and the end facing ahead from the seat.
        // Blending in hip terms lets the legs swing round with the body instead of cutting
        // straight across the car.
        rig.feet[i] = _leg_over_sill(now, its, rig.hips, f, seen_from_hips(edge, out, _feet_out[i]), seen_from_hips(seat, ahead, now.pedals[i]));
        rig.toes[i] = f + UP * lerp(-0.15f, 0.25f, its);
    }
    rig.hands = {_on_knee(rig.hips, f, 0), lerp(_on_knee(rig.hips, f, 1), now.wheel[1], smooth(0.5f, 1, u))};
    rig.hand_w = {1, 1};
}

void CarSteps::_shut_door(Now& now, float t, Vec3 f) {
    EntryRig& rig = now.rig;
    const float reach = smooth(0, 0.14f, t) * (1 - smooth(0.36f, 0.45f, t));
    rig.hips = NOWHERE;
    rig.feet = {NOWHERE, NOWHERE};               // they are on the pedals
    _body(rig, f, _plan.lean_seat, left_of(f) * (_plan.side_lean * reach));
    // The point moves with the door, so the hand stays on it as it closes. Without a door the
    // target is the wheel, and the hand simply stays there.
    const Vec3 pull = _plan.has_door ? now.place * _on_door(now.door, 0.35f, _plan.belt - 0.12f, -0.06f) : now.wheel[0];
    rig.hands = {lerp(now.wheel[0], pull, reach), now.wheel[1]};
    rig.hand_w = {1, 1};
    // Gives the body back to the ordinary seated pose gradually, to avoid a jerk.
    rig.w = t > SHUTS ? 1 - smooth((t - SHUTS) / SETTLES) : 1;
}

// The reverse of `enter`, without a walk at the start: push the door, legs out, stand up, walk
// away. It counts on `_feet` being empty at the beginning, or old foot positions would be used
// outside.
void CarSteps::leave(Car& car, float since, float dt) {
    EntryRig* const rig = _rig_on();
    if (!rig || !leaving()) return;
    const float swing = std::clamp((since - 0.4f) / 0.22f, 0.0f, 1.0f), open = 0.6f * smooth(0.12f, 0.4f, since) + 0.4f * (1 - (1 - swing) * (1 - swing));
    // By hand, the door starts to close 0.05 after he has reached his place outside, when his hand
    // is nearly on the handle; otherwise it closes by itself 0.9 after OUTSIDE.
    const float falls = _plan.hand_close ? OUTSIDE + _plan.t4 + 0.05f : OUTSIDE + 0.9f;
    Now now = _now(car, *rig, open * (1 - smooth((since - falls) / 0.4f)), dt);
    he.hum->speed = 0;

    const bool seated = since < PUSHES + LEGS_OUT;
    he.hum->pose->sitting = seated;
    he.hum->pose->sit_k = seated ? 1 : 0;
    if (seated) {
        const float u = (since - PUSHES) / LEGS_OUT;
        const Vec3 f = _stand(now, now.seat, lerp(0.0f, PI / 2, smooth(u)));
        _poles(*rig, f, 0.3f, CLOSE);
        return since < PUSHES ? _push_door(now, since, f) : _legs_out(now, u, f);
    }
    rig->w = 1;
    if (_feet.empty()) {
        const Vec3 toe = _dir(now, PI / 2);
        // The feet stand where `_legs_out` put them down, so they don't slide as he rises.
        for (const Vec3 at : _feet_out) _feet.push_back({at, at, at, toe});
    }
    if (since < OUTSIDE) _stand_up(now, (since - PUSHES - LEGS_OUT) / STANDS);
    else _walk_away(now, since);
}

void CarSteps::_push_door(Now& now, float t, Vec3 f) {
    EntryRig& rig = now.rig;
    rig.w = smooth(0, 0.12f, t);
    rig.hips = NOWHERE;
    rig.feet = {NOWHERE, NOWHERE};
    // Hips and feet are recorded from the real seated pose while the hips are left free, so that
    // `_legs_out` begins exactly where he sits.
    if (somewhere(rig.in_hips)) _seat_hips = rig.in_hips;
    const float push = smooth(0, 0.15f, t) * (1 - smooth(0.42f, 0.52f, t));
    _body(rig, f, _plan.lean_seat, left_of(f) * (_plan.side_lean * push));
    const Vec3 inside = _plan.has_door ? now.place * _on_door(now.door, 0.35f, _plan.belt - 0.12f, -0.06f) : now.wheel[0];
    rig.hands = {lerp(now.wheel[0], inside, push), now.wheel[1]};
    rig.hand_w = {1, 1};
    _pedals = rig.in_feet;
}

void CarSteps::_legs_out(Now& now, float u, Vec3 f) {
    EntryRig& rig = now.rig;
    rig.w = 1;
    _poles(rig, f, 0.3f + 0.8f * arc(u), CLOSE);
    const Vec3 edge = now.place * _plan.edge, seat = somewhere(_seat_hips) ? _seat_hips : edge, out = _dir(now, PI / 2), ahead = _dir(now, 0);
    rig.hips = lerp(seat, edge, smooth(u));
    // The turn is complete at u = 0.8, leaving the last part for the right foot to come down.
    _turn_low(now, 1 - smooth(0, 0.8f, u));
    for (const size_t i : {0u, 1u}) {            // the left leg first
        // As in `_legs_in` with the legs exchanged: the right one waits until u is about 0.15.
        const float its = std::clamp(1.18f * u - (i == 1 ? 0.18f : 0), 0.0f, 1.0f);
        _feet_out[i] = now.place * _plan.foot_out[i];
        _feet_out[i].y = _ground(_feet_out[i]) + he.hum->marked("t566_ankle", 0.085f);
        const Vec3 pedal = somewhere(_pedals[i]) ? _pedals[i] : now.pedals[i];
        rig.feet[i] = _leg_over_sill(now, its, rig.hips, f, seen_from_hips(seat, ahead, pedal), seen_from_hips(edge, out, _feet_out[i]));
        rig.toes[i] = f + UP * lerp(0.25f, -0.15f, its);
    }
    rig.hands = {_on_knee(rig.hips, f, 0), lerp(now.wheel[1], _on_knee(rig.hips, f, 1), smooth(0, 0.5f, u))};
    rig.hand_w = {1, 1};
    _edge_hips = rig.hips;
}

void CarSteps::_stand_up(Now& now, float u) {
    EntryRig& rig = now.rig;
    Vec3 sill = now.place * _plan.sill_p;
    sill.y = _ground(sill);
    const Vec3 f = _stand(now, lerp(now.seat, sill, smooth(u)), PI / 2), top = sill + UP * _plan.hip_stand;
    _poles(rig, f, 0.3f, CLOSE);
    const Vec3 from = somewhere(_edge_hips) ? _edge_hips : now.place * _plan.edge;
    const float over = std::max(from.y, (now.place * Vec3{0, _plan.sill + 0.16f, 0}).y);
    // Up to `over` by u = 0.25, to clear the sill, then across, and from 0.4 on to full standing
    // height. Here `lowers` really raises him, as `top` is where his hips are when he stands.
    rig.hips = rise_then_go(from, top, smooth(0.15f, 0.75f, u), over, smooth(0, 0.25f, u), smooth(0.4f, 1, u));
    _arms_in(rig, rig.hips, f, 1);
    _body(rig, f, lerp(_plan.lean_duck, 0.08f, smooth(0.1f, 0.8f, u)), {}, 0.15f * (1 - u));
    for (const size_t i : {0u, 1u}) {
        rig.feet[i] = _feet[i].p, rig.toes[i] = _feet[i].toe;
        // `_arms_in` has just filled the hands, so this leads them from the knees to that narrow
        // hold.
        rig.hands[i] = lerp(_on_knee(rig.hips, f, int(i)), rig.hands[i], smooth(0.3f, 1, u));
    }
}

void CarSteps::_walk_away(Now& now, float since) {
    EntryRig& rig = now.rig;
    // `t` is 0 when he reaches `out_p`, hence negative on the way there.
    const float u = smooth((since - OUTSIDE) / _plan.t4), t = since - OUTSIDE - _plan.t4;
    Vec3 root = now.place * lerp(_plan.sill_p, _plan.out_p, u);
    root.y = _ground(root);
    const Vec3 f = _stand(now, root, lerp(PI / 2, _plan.h_out, u));
    _poles(rig, f);
    rig.hips = NOWHERE;
    _body(rig, f, 0.06f);
    _step_feet(now, _stance(root, f), f - UP * 0.2f);
    rig.hands = {NOWHERE, NOWHERE};
    rig.hand_w = {};
    _arms_in(rig, rig.in_hips, f, 1 - smooth(0.2f, 0.7f, u));
    if (_plan.hand_close && t > -0.15f) {
        rig.hands[0] = _on_handle(now);
        // The grip is complete at 0.08 and loosens from 0.42, while the door closes between 0.05
        // and 0.45, so the hand goes with it nearly to the end.
        rig.hand_w[0] = smooth(-0.15f, 0.08f, t) * (1 - smooth(0.42f, 0.52f, t));
    }
    rig.w = 1 - smooth(_plan.lasts - 0.15f, _plan.lasts, since);
}
