/*
 * Bends a finished pose towards given places in the world, by the weight w: hips first, then spine
 * and neck, then legs and arms. Targets left at NOWHERE or zero leave their part alone. The order
 * matters, since moving the pelvis takes all limbs along and the feet and hands must be pinned
 * afterwards.
 */
#include "player/entry_rig.h"

#include "pose/pose_mod.h"

#include <utility>

// Chest, toes, knees and elbows may keep old values: they are read only where spine, feet or hands
// are set.
void EntryRig::clear() {
    w = 0;
    hips = NOWHERE;
    spine = neck = {};
    feet = hands = {NOWHERE, NOWHERE};
    hand_w = {};
}

void EntryRig::modify(Skeleton& skeleton, float) {
    const int pelvis = pm ? pm->_bone("Hips") : -1;
    if (pelvis < 0) return;
    // Taken before anything is bent and even at weight 0, so they tell where the pose beneath had
    // hips and feet.
    in_hips = pm->_wpos(pelvis);
    in_feet = {pm->_wpos("LeftFoot"), pm->_wpos("RightFoot")};
    if (w <= 0.001f) return;

    if (somewhere(hips)) {
        const int parent = (*skeleton.bones)[size_t(pelvis)].parent;
        // A bone's position is relative to its parent, so the world target is brought into the
        // parent's space before blending.
        const Transform within = parent < 0 ? skeleton.world_place() : skeleton.world_place() * skeleton.global(parent);
        BonePose pose = skeleton.pose(pelvis);
        pose.position = lerp(pose.position, inverse(within) * hips, w);
        skeleton.set_pose(pelvis, pose);
    }
    if (spine != Vec3{}) {
        // Without a chest direction the whole back follows `spine`; with one, the middle joint
        // takes the mean of both.
        const Vec3 low = pm->_to_skel(spine), high = chest == Vec3{} ? low : pm->_to_skel(chest);
        pm->_aim("Spine", "Spine1", low, w);
        pm->_aim("Spine1", "Spine2", unit(low + high), w);
        pm->_aim("Spine2", "Neck", high, w);
    }
    if (neck != Vec3{}) pm->_aim("Neck", "Head", pm->_to_skel(neck), w);

    constexpr struct { const char *up_leg, *leg, *foot, *toe, *arm, *fore, *hand; } SIDES[] = {
        {"LeftUpLeg", "LeftLeg", "LeftFoot", "LeftToeBase", "LeftArm", "LeftForeArm", "LeftHand"},
        {"RightUpLeg", "RightLeg", "RightFoot", "RightToeBase", "RightArm", "RightForeArm", "RightHand"}};
    // Knees and elbows bend where it says, whatever way the seat has just bent them.
    const auto bent_in_seat = std::exchange(pm->_ik_pole_mem, {});
    for (const size_t i : {0u, 1u}) {
        const auto& side = SIDES[i];
        if (somewhere(feet[i])) {
            pm->_ik(side.up_leg, side.leg, side.foot, feet[i], knees[i], w);
            if (toes[i] != Vec3{}) pm->_aim(side.foot, side.toe, pm->_to_skel(toes[i]), 0.9f * w);
        }
        // Both weights multiply: 0.5 and 0.5 pull the hand a quarter of the way.
        if (somewhere(hands[i]) && hand_w[i] > 0.001f) pm->_ik(side.arm, side.fore, side.hand, hands[i], elbows[i], w * hand_w[i]);
    }
    // The seat gets its remembered bend directions back, untouched by those used here.
    pm->_ik_pole_mem = bent_in_seat;
}
