// Keeps every joint within what a person can do.
#include "characters/humanoid.h"

#include "platform/json.h"
#include "platform/run.h"

#include "pose/directions.h"
#include "pose/pose_mod.h"

#include <algorithm>

namespace {

// rad. A straight limb has flexion 0; twists count from how the body was built, either way.
constexpr float KNEE_MIN = 0.1f, KNEE_MAX = 2.62f, ELBOW_MIN = 0.14f, ELBOW_MAX = 2.7f;
constexpr float TWIST_SHIN = 0.7f, TWIST_FORE = 1.4f, TWIST_WRIST = 0.85f, TWIST_SHOULDER = 1.22f;
// Four bones at their own limit would make 2.2 rad, so the total can be too much while no single
// bone is.
constexpr float SPINE_BONE_MAX = 0.55f, SPINE_TOTAL_MAX = 1.05f;
constexpr float NECK_YAW_MAX = 0.87f, NECK_ROLL_MAX = 0.44f, NECK_PITCH_MAX = 0.7f;

float wrapped(float angle) { return angle_between(0, angle); }

// Signed by the right-hand rule about a unit axis. from and to need not have unit length, as atan2
// looks only at the ratio.
float angle_about(Vec3 axis, Vec3 from, Vec3 to) { return std::atan2(dot(cross(from, to), axis), dot(from, to)); }

// How far q turns about the axis.
float twist_of(Quat q, Vec3 axis) {
    const float along = dot(Vec3{q.x, q.y, q.z}, axis);
    // Flipping both parts when w is negative picks the same turn the short way. A quarter turn
    // about the axis has 0.707 in both, so 2 * 0.785 = 1.57. With both at 0 the twist is undefined
    // and taken as none.
    return along == 0 && q.w == 0 ? 0 : wrapped(2 * std::atan2(q.w < 0 ? -along : along, std::abs(q.w)));
}

}  // namespace

void PoseMod::_sanitize_body() {
    if (_m195_attack()) return;
    const bool hands_are_busy = (sitting || at_bar) && car_hand_targets.size() == 2;         // on a wheel or bars

    constexpr int PASSES = 4;
    // Mending one joint can upset its neighbour, so the round is repeated, four times at most,
    // until one leaves _turns as it was. The -1 lets the first round run.
    for (int pass = 0, before = -1; pass < PASSES && before != _turns; ++pass) {
        before = _turns;
        for (const Side* side : {&_left, &_right}) {
            _clamp_flexion(side->up_leg, side->leg, side->foot, KNEE_MIN, KNEE_MAX);
            _spread_twist(side->up_leg, side->leg, TWIST_SHIN);
            // Moving the arms now would pull the hands off what they hold; the legs are still
            // mended.
            if (hands_are_busy) continue;
            _clamp_flexion(side->arm, side->fore, side->hand, ELBOW_MIN, ELBOW_MAX);
            _spread_arm_chain(*side);
        }
    }
    // The rounds may end with some twist left over. This takes the rest off the lower bone alone,
    // whatever that does to the hand or foot below.
    for (const Side* side : {&_left, &_right}) {
        if (!hands_are_busy) {
            _hard_clamp_twist(side->arm, side->fore, TWIST_FORE);
            _hard_clamp_twist(side->fore, side->hand, TWIST_WRIST);
            _hard_clamp_twist(side->shoulder, side->arm, TWIST_SHOULDER);
        }
        _hard_clamp_twist(side->up_leg, side->leg, TWIST_SHIN);
    }
    _clamp_spine();
    // When he sits or rides, neither the neck limits nor the steadying of the head are applied.
    if (!sitting && riding <= 0) {
        _clamp_neck();
        _loco_head_stab();
    }
    _t572_upright_torso();
}

float PoseMod::_flexion(int a, int b, int c) const {
    const Vec3 joint = _wpos(b), u = _wpos(a) - joint, v = _wpos(c) - joint;
    // Both arms of the angle start at the joint: a straight limb has PI between them and so
    // flexion 0. A bone without length reads as PI, fully folded.
    return length(u) < 0.001f || length(v) < 0.001f ? PI : PI - angle(u, v);
}

void PoseMod::_clamp_flexion(int a, int b, int c, float low, float high) {
    if (a < 0 || b < 0 || c < 0) return;
    const float flexion = _flexion(a, b, c), wanted = std::clamp(flexion, low, high);
    if (flexion == wanted) return;
    // A positive turn about this hinge opens the joint. A knee at 2.8 is opened by 0.18 to reach
    // 2.62; one at 0.05 is turned by -0.05 and bends to 0.1. A perfectly straight limb has no
    // hinge to tell which way it bends, and is left.
    const Vec3 joint = _wpos(b), hinge = cross(unit(_wpos(a) - joint), unit(_wpos(c) - joint));
    if (length(hinge) >= 0.001f) _turn(b, hinge, flexion - wanted);
}

Vec3 PoseMod::_shaft(int upper, int lower) const {
    const Vec3 way = _skel->global(lower).origin - _skel->global(upper).origin;
    static const bool turned_twice = run::env_set("ZG_NO_T696_AXFIX");
    // Both origins are in the skeleton's space already, so the way needs no further change of
    // space. Bones at the same spot give a zero vector, which callers must test for.
    return length(way) < 0.001f ? Vec3{} : turned_twice ? _to_skel(way) : unit(way);
}

Transform PoseMod::_at_rest(int bone) const {
    Transform place;
    // Climbs from the bone to the root, putting each parent's rest in front, so the result is in
    // the skeleton's space and does not depend on the current pose.
    for (; bone >= 0; bone = (*_skel->bones)[size_t(bone)].parent) place = (*_skel->bones)[size_t(bone)].rest * place;
    return place;
}

float PoseMod::_abs_twist(int upper, int lower, bool rest) const {
    const auto at = [&](int bone) { return rest ? _at_rest(bone) : _skel->global(bone); };
    const Transform above = at(upper), below = at(lower);
    const Vec3 way = below.origin - above.origin;
    if (length(way) < 0.001f) return 0;
    // Seen from the upper bone, so that turning the whole limb does not count as twist.
    const Quat back = inverse(quat(above.basis));
    return twist_of(back * quat(below.basis), back * unit(way));
}

float PoseMod::_rel_twist(int upper, int lower) const {
    const auto known = _rest_twists.find(lower);
    // Kept under the lower bone alone, so a lower bone must be asked about with the same upper
    // bone each time. The rest pose is measured once, at the first question.
    const float rest = known != _rest_twists.end() ? known->second : _rest_twists[lower] = _abs_twist(upper, lower, true);
    return wrapped(_abs_twist(upper, lower, false) - rest);
}

// The upper bone takes over some of the twist between the two; what hangs below stays where it is.
void PoseMod::_share_twist(int upper, int lower, float amount) {
    const Vec3 axis = _shaft(upper, lower);
    if (std::abs(amount) < 0.001f || axis == Vec3{}) return;
    // The first turn carries the lower bone along and the second takes that back. The twist
    // between them shrinks by amount while the lower bone keeps its direction in the skeleton.
    _rot_local(upper, axis, amount);
    _rot_local(lower, axis, -amount);
}

void PoseMod::_spread_twist(int upper, int lower, float most) {
    if (upper < 0 || lower < 0) return;
    const float twist = _rel_twist(upper, lower);
    if (std::abs(twist) <= most + 0.01f) return;
    // With a limit of 0.7 and a twist of 1.1 the excess is 0.4: the upper bone takes 0.2, and the
    // 0.2 still left is then turned off the lower bone, which ends at 0.7.
    _share_twist(upper, lower, beyond(twist, most) * 0.5f);
    const float left = beyond(_rel_twist(upper, lower), most);
    if (std::abs(left) > 0.001f) _rot_local(lower, _shaft(upper, lower), -left);
}

void PoseMod::_hard_clamp_twist(int upper, int lower, float most) {
    if (upper < 0 || lower < 0) return;
    const float twist = _rel_twist(upper, lower);
    // The upper bone is not touched here, so mending one joint adds no twist to the joint above
    // it.
    if (std::abs(twist) > most + 0.01f) _rot_local(lower, _shaft(upper, lower), -beyond(twist, most));
}

void PoseMod::_spread_arm_chain(const Side& side) {
    if (side.arm < 0 || side.fore < 0) return;
    _spread_twist(side.shoulder, side.arm, TWIST_SHOULDER);
    // Half the excess goes to the upper arm and a quarter off the forearm. A twist of 1.8 against
    // 1.4 comes to 1.5, and the next round goes on from there. What the upper arm takes over may
    // burden the shoulder, which was seen to before; that too waits for the next round.
    const float twist = _rel_twist(side.arm, side.fore), excess = beyond(twist, TWIST_FORE);
    if (std::abs(excess) > 0.01f) {
        _share_twist(side.arm, side.fore, excess * 0.5f);
        _rot_local(side.fore, _shaft(side.arm, side.fore), -excess * 0.25f);
    }
    _spread_twist(side.fore, side.hand, TWIST_WRIST);
}

void PoseMod::_clamp_spine() {
    const int chain[] = {_hips, _spine, _spine1, _spine2, _neck, _head};
    float total = 0;
    // Stops at the neck, as each bone needs the one after it to show its direction; the head
    // serves only as the end of the neck.
    for (int i = 1; i < 5; ++i) {
        if (chain[i - 1] < 0 || chain[i] < 0 || chain[i + 1] < 0) continue;
        const Vec3 below = _shaft(chain[i - 1], chain[i]), own = _shaft(chain[i], chain[i + 1]);
        if (below == Vec3{} || own == Vec3{}) continue;
        const float bend = angle(below, own);
        // Counts the bend as it will be after the mending below, not as it came in.
        total += std::min(bend, SPINE_BONE_MAX);
        const Vec3 hinge = cross(below, own);
        if (bend > SPINE_BONE_MAX && length(hinge) > 0.001f) _rot_local(chain[i], hinge, SPINE_BONE_MAX - bend);
    }
    if (total <= SPINE_TOTAL_MAX) return;
    // A positive turn about this hinge tips up towards the front, so the negative amounts below
    // set a stooping back upright. A total of 1.25 gives -0.12 for the lower bone and -0.08 for
    // the upper.
    const Vec3 hinge = cross(_to_skel(_body().y), _to_skel(_body().z));
    _rot_local(_spine, hinge, (SPINE_TOTAL_MAX - total) * 0.6f);
    _rot_local(_spine1, hinge, (SPINE_TOTAL_MAX - total) * 0.4f);
}

void PoseMod::_clamp_neck() {
    if (_neck < 0 || _head < 0 || _spine2 < 0) return;
    const Vec3 chest = _skel->global(_spine2).basis.z, face = _skel->global(_head).basis.z;
    // A chest or face that looks straight up or down has no heading to compare.
    if (length(level(chest)) > 0.05f && length(level(face)) > 0.05f) {
        const float excess = beyond(angle_about(UP, unit(level(chest)), unit(level(face))), NECK_YAW_MAX);
        if (excess != 0) {
            // The chest comes round to meet the face and carries the neck with it. At a yaw of
            // 1.07 the excess is 0.2: the neck turns 0.14 back and the chest 0.07 forward, which
            // leaves 0.93 between them.
            _turn(_neck, UP, -0.7f * excess);
            _turn(_spine2, UP, 0.35f * excess);
        }
    }
    const Vec3 front = level(unit(_skel->world_place().basis * _skel->global(_spine2).basis.z));
    // Above 0.5 the chest faces less than 60 degrees up or down.
    if (length(front) > 0.5f) _limit_head(unit(front), NECK_ROLL_MAX, NECK_PITCH_MAX, 1);      // who lies may lay his head down
}

// Whoever runs keeps the eyes on the way ahead.
void PoseMod::_loco_head_stab() {
    static const bool off = run::env_set("ZG_NOHEADSTAB");
    if (off || aim_w > 0.2f || _head_top < 0 || _head < 0) return;
    // Nothing up to a speed of 0.8, then growing to 0.45 at 2.8; even a fast runner keeps over
    // half of the clip's own head movement.
    const float k = std::clamp((hum->speed - 0.8f) / 2, 0.0f, 1.0f) * 0.45f;
    const Vec3 front = level(_body().z);
    if (k <= 0.001f || length(front) < 0.1f) return;
    const Vec3 f = unit(front);
    const float roll = _head_tilt(f).first;
    if (diagnosed()) diag["head_stab_k"] = k, diag["head_stab_roll_deg"] = roll * 180 / PI;
    for (const int bone : {_neck, _head}) _turn(bone, f, -roll * k * 0.5f);
    // Taken after the roll was mended, since that has moved the face. A yaw of 1.2 rad or more is
    // left as it is.
    const Vec3 face = level(_skel->world_place().basis * _skel->global(_head).basis.z);
    if (length(face) <= 0.1f) return;
    const float yaw = angle_about(UP, f, unit(face));
    if (std::abs(yaw) < 1.2f)
        for (const int bone : {_neck, _head}) _turn(bone, UP, -yaw * k * 0.5f);
}

// ---- for measuring tools

namespace {

double rounded(float value, double step) { return std::round(double(value) / step) * step; }
double degrees(float rad) { return rounded(rad * 180 / PI, 0.1); }

}  // namespace

// Joints that are beyond what a person can do.
Json PoseMod::_collect_violations() const {
    const struct { const char* joint; int Side::*a, Side::*b, Side::*c; float low, high; } BENDS[] = {
        {"knee", &Side::up_leg, &Side::leg, &Side::foot, KNEE_MIN, KNEE_MAX}, {"elbow", &Side::arm, &Side::fore, &Side::hand, ELBOW_MIN, ELBOW_MAX}};
    const struct { const char* joint; int Side::*upper, Side::*lower; float most; } TWISTS[] = {
        {"fore_twist", &Side::arm, &Side::fore, TWIST_FORE}, {"wrist_twist", &Side::fore, &Side::hand, TWIST_WRIST},
        {"shin_twist", &Side::up_leg, &Side::leg, TWIST_SHIN}, {"sh_twist", &Side::shoulder, &Side::arm, TWIST_SHOULDER}};
    Json found = Json::array();
    // Hands back the entry just added, so that the caller can put the limits in. Use it at once:
    // the next push_back may move the entries.
    const auto tell = [&](const Side& side, const char* joint, const char* kind, float rad) -> Json& {
        found.push_back({{"joint", (side.left > 0 ? "L_" : "R_") + std::string(joint)}, {"kind", kind}, {"rad", rounded(rad, 0.001)}, {"deg", degrees(rad)}});
        return found.back();
    };
    for (const auto& row : BENDS)
        for (const Side* side : {&_left, &_right}) {
            if (side->*row.a < 0) continue;
            const float bent = _flexion(side->*row.a, side->*row.b, side->*row.c);
            // The margins here are wider than what the clamps let pass, so a joint resting on its
            // limit is not reported.
            if (bent >= row.low - 0.03f && bent <= row.high + 0.03f) continue;
            Json& told = tell(*side, row.joint, "flexion", bent);
            told["lo"] = degrees(row.low), told["hi"] = degrees(row.high);
        }
    for (const auto& row : TWISTS)
        for (const Side* side : {&_left, &_right}) {
            if (side->*row.upper < 0 || side->*row.lower < 0) continue;
            const float twist = _rel_twist(side->*row.upper, side->*row.lower);
            if (std::abs(twist) > row.most + 0.04f) tell(*side, row.joint, "twist", twist)["lim"] = degrees(row.most);
        }
    return found;
}

Json PoseMod::joint_report() const {
    Json report{{"violations", _collect_violations()}};
    for (const Side* side : {&_left, &_right}) {
        const std::string of = side->left > 0 ? "L_" : "R_";
        report[of + "knee_deg"] = side->leg < 0 ? -1 : degrees(_flexion(side->up_leg, side->leg, side->foot));
        report[of + "elbow_deg"] = side->arm < 0 ? -1 : degrees(_flexion(side->arm, side->fore, side->hand));
        report[of + "fore_twist_deg"] = side->arm < 0 ? -1 : degrees(_rel_twist(side->arm, side->fore));
    }
    // Against the body's own up, not the world's, so a body that leans as a whole shows no tilt
    // here.
    report["spine_tilt_deg"] = _hips < 0 || _neck < 0 ? 0 : degrees(angle(_wpos(_neck) - _wpos(_hips), _body().y));
    return report;
}
