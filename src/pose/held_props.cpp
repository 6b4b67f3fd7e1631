// Where things in hand are when no hold of a gun places them.
#include "characters/humanoid.h"

#include "platform/run.h"

#include "pose/directions.h"
#include "pose/pose_mod.h"

#include <algorithm>

namespace {

// Clips that strike: while one plays, the body is the clip's.
constexpr std::string_view STRIKES[] = {
    "x_l1_jab", "x_l2_cross", "x_l3_hook", "x_l4_bodyjab", "x_kick_spin", "x_heavy_haymaker", "x_uppercut", "x_push_kick", "x_flip_kick_mx",
    "x_atk_flying_kick_mx", "x_atk_roundhouse_kick_mx", "x_mutant_jump_attack_mx", "x_sweep",
    "mx_jab", "mx_punch", "mx_hook", "mx_lead_jab", "mx_cross", "mx_elbow", "mx_uppercut", "mx_mma_kick", "mx_knee", "mx_roundhouse",
    "mx_side_kick", "mx_body_jab_cross", "mx_punch_combo", "mx_quad_punch", "mx_headbutt", "mx_hurricane_kick", "mx_flying_knee",
    "mx_bat_strike", "mx_bat_hit", "mx_bat_swing", "mx_melee_horiz", "mx_melee_down", "mx_knife_stab", "mx_melee_backhand",
    "mx_block", "mx_block_body"};

// y and z as given, and at right angles.
Transform standing(Vec3 z, Vec3 up, Vec3 at) {
    // Only the part of up that is square to z counts: z (0, 0, 1) with up (0, 1, 1) gives y (0, 1,
    // 0) and x (1, 0, 0). z itself is taken as it comes, so callers pass it at unit length and not
    // parallel to up.
    const Vec3 y = unit(without(up, z));
    return {{unit(cross(y, z)), y, z}, at};
}

}  // namespace

// A negative act_t means that no act is playing, whatever name act_clip holds. Names must match in
// full.
bool PoseMod::_m195_attack() const {
    return hum->act_t >= 0 && !hum->act_clip.empty() && std::find(std::begin(STRIKES), std::end(STRIKES), hum->act_clip) != std::end(STRIKES);
}

// A gun that simply sits in the right hand.
Transform PoseMod::_hand_xf() const {
    static const bool no_socket = run::env_set("ZG_NO_WEAPON_SOCKET");
    if (_socket >= 0 && !no_socket) {
        const Transform socket = _skel->world_place() * _skel->global(_socket);
        return standing(unit(socket.basis.y), socket.basis.z, socket.origin);
    }
    // Without a socket the forearm gives the direction. If the middle finger is missing, too, the
    // palm is taken as 8 cm past the wrist, which puts the grip 5.6 cm from it.
    const Vec3 hand = _wpos(_right.hand), z = unit(hand - _wpos(_right.fore));
    const Vec3 palm = _right.finger[MIDDLE][0] < 0 ? hand + z * 0.08f : _wpos(_right.finger[MIDDLE][0]);
    Transform at = standing(z, UP, lerp(hand, palm, 0.7f));
    at.origin -= at.basis.y * 0.03f;
    return at;
}

// Places the item by the kind of weapon, from the wrist, the forearm and the middle knuckle. A
// kind that no branch names, such as a rifle, stays where it is.
void PoseMod::_attach() {
    Node* const item = held.get();
    if (!item || !item->visible || _right.hand < 0) return;
    const Vec3 hand = _wpos(_right.hand), along = unit(hand - _wpos(_right.fore)), front = _body().z;
    const Vec3 palm = _right.finger[MIDDLE][0] < 0 ? hand + along * 0.08f : _wpos(_right.finger[MIDDLE][0]);
    const Vec3 grip = lerp(hand, palm, 0.7f);

    if (weapon == "pistol" || weapon == "smg") {
        Transform at = standing(along, UP, grip);
        at.origin -= at.basis.y * 0.03f;
        item->set_world(at);
    } else if (weapon == "bat") {                // up and back over the shoulder
        // Leans back about 33 degrees from upright. The item's origin goes 6 cm down its length
        // from the grip, so the hand closes above it.
        const Vec3 z = unit(UP * 0.85f - front * 0.55f);
        item->set_world(standing(z, front, grip - z * 0.06f));
    } else if (weapon == "molotov" && swing <= 0) {                          // by its neck, the rag away from his sleeve
        const Vec3 z = unit(UP * 0.75f + front * 0.65f);
        item->set_world(standing(z, front, grip - z * 0.12f));
    } else if (weapon == "grenade" || weapon == "molotov") {
        // A molotov comes here only while it is swung, and then lies along the forearm like a
        // grenade.
        Transform at = standing(along, UP, grip);
        at.origin -= at.basis.y * 0.02f;
        if (weapon == "grenade" && _right.finger[INDEX][0] >= 0 && _right.finger[PINKY][0] >= 0 && _right.finger[THUMB][1] >= 0) {
            Vec3 out = unit(cross(palm - hand, _wpos(_right.finger[INDEX][0]) - _wpos(_right.finger[PINKY][0])));
            // The cross product may come out at the back of the hand. The thumb's second joint
            // tells which side is the palm, so no left or right sign is needed.
            if (dot(out, _wpos(_right.finger[THUMB][1]) - hand) < 0) out = -out;
            // Replaces the origin altogether, so the 2 cm drop above counts only when this branch
            // is skipped.
            at.origin = lerp(hand, palm, 0.85f) + out * 0.035f;              // in the cupped palm
        }
        item->set_world(at);
    } else if (weapon == "phone") {
        if (act == "film" && act_w > 0.5f) {     // held up in both hands
            item->set_world(standing(unit(level(-front)), UP, (hand + _wpos(_left.hand)) * 0.5f + UP * 0.05f));
        } else {
            // Upright but tipped about 17 degrees back towards him, with z to his left. The body's
            // x is squared against y first, to keep the axes at right angles.
            const Vec3 y = unit(UP - front * 0.3f), z = unit(without(_body().x, y));
            item->set_world({{unit(cross(y, z)), y, z}, grip + z * 0.035f});
        }
    }
}
