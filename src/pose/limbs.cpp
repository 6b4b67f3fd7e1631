// Puts hands and feet where they belong, and closes fingers.
#include "characters/humanoid.h"
#include "characters/retarget.h"
#include "pose/directions.h"
#include "pose/pose_mod.h"

#include <algorithm>

namespace {

constexpr float WRIST_BENDS = 0.78f;             // rad, against the forearm

}  // namespace

// In closed form: the joint between lies on the side of `pole`. Each limb remembers where it bent, so that an elbow
// never flips from one frame to the next.
void PoseMod::_ik(int upper, int lower, int end, Vec3 target, Vec3 pole, float w, float reach) {
    if (w <= 0.001f || upper < 0 || lower < 0 || end < 0) return;
    const Vec3 a = _wpos(upper), b = _wpos(lower);
    // Lengths come from the pose as it stands, so the bones keep them whatever the target is.
    const float l1 = length(b - a), l2 = length(_wpos(end) - b);
    if (l1 < 0.001f || l2 < 0.001f) return;

    const Vec3 way = target - a;
    // A target out of reach is still aimed at, but the end stops short. With bones of 0.30 and
    // 0.26 and a reach of 1, the end stays between 0.085 and 0.56 from the root.
    const float dist = std::clamp(length(way), std::max(std::abs(l1 - l2) + 0.045f, 0.06f), (l1 + l2) * reach);
    const Vec3 dn = length(way) > 0.0001f ? unit(way) : Vec3{0, 0, -1};
    // Law of cosines for the angle at the root: two bones of 0.3 and a distance of 0.3 give 0.5,
    // which is 60 degrees.
    const float cosine = std::clamp((l1 * l1 + dist * dist - l2 * l2) / (2 * l1 * dist), -1.0f, 1.0f);

    Vec3 pn = without(pole, dn);
    // A pole along the limb says nothing about the side. Then the present bend decides, and for a
    // straight limb the body's front.
    if (length(pn) < 0.08f) {
        const Vec3 bent = without(b - a, dn);
        pn = length(bent) > 0.02f ? bent : without(_body().z, dn);
    }
    pn = length(pn) < 0.0001f ? Vec3{0, -1, 0} : unit(pn);

    const bool arm = upper == _left.arm || upper == _right.arm;
    const Quat body = quat(_body());
    Vec3& remembered = _ik_pole_mem[upper];
    const Vec3 bent_before = body * remembered;
    // Kept in the body's frame, so that turning round does not look like a flip. On first use the
    // memory is zero and is passed over. An arm drops its old side once that no longer suits an
    // elbow.
    if (length(bent_before) > 0.01f && dot(pn, bent_before) < 0 && (!arm || _t565_elbow_ok(upper, bent_before, dn))) pn = bent_before;
    // With something in hand the pole is trusted as given, unless a hit has taken over the body.
    if (arm && (!held || _hit_owns()) && !_t565_elbow_ok(upper, pn, dn)) {
        const Vec3 natural = without(_t565_elbow_anat(upper), dn);
        if (length(natural) > 0.08f) pn = unit(natural);
    }
    const bool leg = upper == _left.up_leg || upper == _right.up_leg;
    if (leg && (stumble_k > 0.05f || hit_stun_t > 0)) {      // whoever staggers bends his knees to the front
        const Vec3 front = without(unit(level(_body().z)), dn);
        if (length(front) > 0.08f && dot(pn, unit(front)) < 0.3f) pn = unit(without(unit(front) * 0.85f + pn * 0.15f, dn));
    }
    // Stored after all corrections, so the next frame compares with the side that was really used.
    remembered = inverse(body) * pn;

    const Vec3 joint = a + dn * (cosine * l1) + pn * (std::sqrt(std::max(0.0f, 1 - cosine * cosine)) * l1);
    _point(upper, lower, joint - a, w);
    // The lower joint is read again, because pointing the upper bone has moved it; with w below 1
    // it is not at `joint` either.
    _point(lower, end, a + dn * dist - _wpos(lower), w);
    _spread_twist(upper, lower, 0.85f);
}

// Where an elbow points by itself: down, out and a little back.
Vec3 PoseMod::_t565_elbow_anat(int upper) const {
    const Basis body = _body();
    const Vec3 chest = _spine2 < 0 ? hum->world_place().origin + UP * 1.3f : _wpos(_spine2);
    Vec3 out = level(_wpos(upper) - chest);
    // Without a sideways offset from the chest, the body's x decides: it points to his left.
    if (length(out) < 0.01f) out = upper == _left.arm ? body.x : -body.x;
    const Vec3 front = length(level(body.z)) < 0.01f ? Vec3{0, 0, -1} : unit(level(body.z));
    return unit(UP * -0.55f + unit(out) * 0.75f - front * 0.2f);
}

bool PoseMod::_t565_elbow_ok(int upper, Vec3 pn, Vec3 dn) const {
    const Vec3 natural = _t565_elbow_anat(upper);
    // -0.25 lets the elbow stray up to about 104 degrees from its natural way. If that way runs
    // along the limb it rules nothing out.
    return length(without(natural, dn)) < 0.08f || dot(unit(pn), natural) >= -0.25f;
}

const PoseMod::FingerPose& PoseMod::_finger_pose(std::string_view clip, const Side& side) {
    const std::string key = std::string(clip) + std::string(side.name), hand = std::string(side.name) + "Hand";
    if (const auto found = _fingers.find(key); found != _fingers.end()) return found->second;
    // The entry is made before the clip is looked for, so a clip he lacks is remembered as an
    // empty pose and not searched for again.
    FingerPose& pose = _fingers[key];
    if (!hum->has_clip(clip)) return pose;
    const Clip& source = *hum->ap->find(clip)->second;
    for (const Track& track : source.tracks) {
        const std::string bone = Retarget::strip(track.bone);
        // The hand bone itself is left out, so closing the fingers does not undo the turn of the
        // wrist.
        if (track.kind != Track::ROTATION || !bone.starts_with(hand) || bone == hand || _bone(bone) < 0) continue;
        // One still is taken, 0.3 s in, or from the middle of a clip shorter than 0.6 s.
        const Vec4 q = track.at(std::min(0.3f, source.length * 0.5f));
        pose.push_back({_bone(bone), {q.x, q.y, q.z, q.w}});
    }
    return pose;
}

void PoseMod::_set_fingers(std::string_view clip, const Side& side, float w) {
    if (w <= 0.001f) return;
    for (const auto& [bone, turn] : _finger_pose(clip, side)) {
        BonePose pose = _skel->pose(bone);
        pose.rotation = slerp(pose.rotation, turn, std::min(w, 1.0f));
        _skel->set_pose(bone, pose);
    }
}

void PoseMod::_orient_hand(const Side& side, Vec3 f, Vec3 th, float w) {
    if (side.finger[THUMB][0] < 0) return;
    _turn_hand(side, _wpos(side.finger[THUMB][0]) - _wpos(side.hand), f, th, w);
}

void PoseMod::_weapon_orient_palm(const Side& side, Vec3 forward, Vec3 row) {
    if (side.finger[INDEX][0] < 0 || side.finger[PINKY][0] < 0) return;
    _turn_hand(side, _wpos(side.finger[INDEX][0]) - _wpos(side.finger[PINKY][0]), forward, row, 1);
}

// Turns the hand so that its fingers point forward and what now lies `across` it points to `wanted_across`, as far as
// the wrist allows. All in the world.
void PoseMod::_turn_hand(const Side& side, Vec3 across, Vec3 forward, Vec3 wanted_across, float w) {
    if (w <= 0.001f || side.hand < 0 || side.finger[MIDDLE][0] < 0) return;
    const Vec3 wrist = _wpos(side.hand);
    const Vec3 f0 = unit(_wpos(side.finger[MIDDLE][0]) - wrist), a0 = unit(without(across, f0));
    Vec3 f1 = unit(forward);
    const Vec3 fore = unit(wrist - _wpos(side.fore)), hinge = cross(fore, f1);
    // Asked to bend further, the hand stops about 45 degrees off the forearm, on the side of the
    // wanted direction.
    if (std::acos(std::clamp(dot(fore, f1), -1.0f, 1.0f)) > WRIST_BENDS && length(hinge) > 0.0001f) f1 = turn_about(unit(hinge), WRIST_BENDS) * fore;
    const Vec3 a1 = unit(without(wanted_across, f1));
    // Each frame has its second axis made square to the first, so both are proper rotations, and
    // to * inverse(from) is the turn in the world that leads from one to the other.
    const Quat from = quat(Basis{f0, a0, cross(f0, a0)}), to = quat(Basis{f1, a1, cross(f1, a1)});
    const Quat turn = slerp({}, unit(to * inverse(from)), w), skel = quat(_skel->world_place().basis);
    // The turn is in the world but the bone's own is in the skeleton's space, so it is carried
    // over before it is applied.
    _set_turn(side.hand, inverse(skel) * turn * skel * _turn_of(side.hand));
}
