/*
 * Holds clips against tables of what is expected of them: length, moment of impact, final posture,
 * distance covered. Rows are matched by the clip's name, and the checks measure bones in poses
 * taken with pose_of, so they judge the motion and not the way it was written. check_clip looks at
 * one clip by itself. check_library needs all clips at once, because it asks whether every name in
 * several lists exists, whether idles differ enough, and whether one clip ends as the next begins.
 * Failures are reported through must() with the clip's name and, mostly, the measured value.
 */
#include "studio/people/rules.h"

#include "characters/clip_names.h"
#include "studio/people/rig.h"
#include "studio/studio.h"

#include <algorithm>
#include <span>

namespace {

// How long a clip lasts, how it ends and when a fist or foot lands.
enum Ends { ANYHOW, STANDING, FACE_UP, FACE_DOWN };
// A row with ANYHOW is held to its length and contact alone. `still` is read just for clips that
// end lying.
struct Rule {
    const char* clip;
    float length = 0;            // s: at least
    float contact = 0;           // s: hand or foot is furthest out; 0: strikes nobody, or as BLOWS says
    Ends ends = ANYHOW;
    float still = 0;             // s: lies still from here to the end
};
// The row of x_knockdown_back reads: at least 2.4 s long, no blow, flat on the back at the end,
// and from 1.0 s on the hips stay within 6 cm of where they finish.
constexpr Rule RULES[] = {
    {"mx_jab", 0.62f, 0.42f, STANDING},           {"mx_punch", 0.62f, 0.38f, STANDING},
    {"mx_body_jab_cross", 0.98f, 0.63f, STANDING}, {"mx_hook", 1.00f, 0.48f, STANDING},
    {"mx_punch_combo", 1.25f, 0.83f, STANDING},   {"mx_quad_punch", 1.65f, 1.17f, STANDING},
    {"mx_headbutt", 1.40f, 0, STANDING},          {"mx_roundhouse", 1.70f, 0.87f, STANDING},
    {"mx_hurricane_kick", 1.60f, 0.93f, STANDING}, {"mx_elbow", 1.10f, 0, STANDING},
    {"mx_uppercut", 1.33f, 0, STANDING},      {"mx_side_kick", 1.50f, 0.73f, STANDING},
    {"mx_lead_jab", 0.95f, 0.50f, STANDING},      {"mx_cross", 1.70f, 1.23f, STANDING},
    {"mx_mma_kick", 1.35f, 0.67f, STANDING},      {"mx_knee", 1.30f, 0, STANDING},
    {"mx_flying_knee", 1.90f, 0, STANDING},       {"x_l1_jab", 0.40f, 0.40f, STANDING},
    {"x_l2_cross", 0.40f, 0.40f, STANDING},       {"x_l3_hook", 1.00f, 0.47f, STANDING},
    {"x_push_kick", 1.50f, 0.41f, STANDING},      {"x_kick_spin", 1.70f, 0.87f, STANDING},
    {"x_uppercut", 1.33f, 0, STANDING},       {"x_heavy_haymaker", 1.10f, 0.57f, STANDING},
    {"x_flip_kick_mx", 1.95f, 0, STANDING},       {"x_atk_flying_kick_mx", 1.25f, 0.47f, STANDING},
    {"x_mutant_jump_attack_mx", 2.60f, 0, STANDING}, {"x_sweep", 1.60f, 0.90f, STANDING},
    {"x_dodge_left", 1.0f, 0, STANDING},          {"x_dodge_right", 1.0f, 0, STANDING},
    {"x_dodge_back", 1.9f, 0, STANDING},          {"x_sprint_roll", 1.45f, 0, STANDING},
    {"x_aerial_evade", 2.95f, 0, STANDING},       {"x_pk_back_flip_mx", 2.45f, 0, STANDING},
    {"x_pk_front_flip_mx", 1.68f, 0, STANDING},   {"x_pk_dive_roll_mx", 3.35f, 0, STANDING},
    {"mx_land_roll", 1.60f, 0, STANDING},         {"mx_slide", 1.45f, 0, STANDING},
    {"mx_vault", 1.70f, 0, STANDING},             {"mx_run_to_stop", 0.95f, 0, STANDING},
    {"mx_bat_swing", 1.92f, 1.32f, STANDING},     {"mx_melee_backhand", 1.63f, 1.03f, STANDING},
    {"mx_melee_horiz", 1.47f, 0.87f, STANDING},   {"mx_melee_down", 1.40f, 0.80f, STANDING},
    {"mx_knife_stab", 1.13f, 0.53f, STANDING},    {"mx_bat_hit", 1.50f, 1.04f, STANDING},
    {"mx_grenade_throw", 2.70f, 0, STANDING},     {"mx_pistol_shoot", 1.62f, 0, STANDING},
    {"mx_rifle_fire", 0.30f, 0, STANDING},        {"draw_pistol", 1.26f, 0, STANDING},
    {"mx_hit_react", 1.5f, 0, STANDING},          {"mx_hit_back", 1.5f, 0, STANDING},
    {"mx_hit_face", 1.4f, 0, STANDING},           {"mx_hit_head", 1.4f, 0, STANDING},
    {"mx_hit_kidney", 1.4f, 0, STANDING},         {"mx_hit_light", 1.4f, 0, STANDING},
    {"mx_hit_stomach", 1.4f, 0, STANDING},        {"hit_body_light", 1.4f, 0, STANDING},
    {"hit_body_heavy", 1.4f, 0, STANDING},        {"hit_head_light_c", 1.4f, 0, STANDING},
    {"pistol_hit", 1.4f, 0, STANDING},            {"mx_block", 1.05f, 0, STANDING},
    {"mx_block_body", 1.75f, 0, STANDING},        {"x_stagger_back", 1.6f, 0, STANDING},
    {"x_stun", 0.9f, 0, STANDING},                {"x_hit_head_heavy_l", 0.55f, 0, STANDING},
    {"x_hit_head_heavy_r", 0.55f, 0, STANDING},   {"x_hit_uppercut", 1.7f},
    {"x_knockdown_back", 2.4f, 0, FACE_UP, 1.0f}, {"x_knockdown_fwd", 2.0f, 0, FACE_DOWN, 1.05f},
    {"x_stumble_back", 0.5f, 0, STANDING},        {"mx_knockdown", 2.1f, 0, FACE_DOWN, 1.2f},
    {"mx_stumble", 2.2f, 0, FACE_UP, 1.2f},       {"mx_sweep_fall", 1.8f, 0, FACE_UP, 1.0f},
    {"mx_knockdown_liver", 2.82f, 0, STANDING},   {"mx_getup", 6.0f, 0, STANDING},
    {"mx_kip_up", 2.03f, 0, STANDING},            {"x_getup_back", 1.95f, 0, STANDING},
    {"x_getup_front", 5.9f, 0, STANDING},         {"death_rifle_front", 3, 0, FACE_UP, 1.2f},
    {"death_shot_back", 3, 0, FACE_UP, 1.2f},     {"death_fall_forward", 3, 0, FACE_DOWN, 1.2f},
    {"death_headshot_front", 3, 0, FACE_UP, 1.2f}, {"death_flying_back", 3, 0, FACE_UP, 1.2f},
    {"pistol_death", 3, 0, FACE_UP, 1.5f},        {"hit_by_car", 3, 0, FACE_DOWN, 1.3f},
    {"mx_death_back", 3, 0, FACE_UP, 1.2f},       {"mx_death_front", 3, 0, FACE_UP, 1.3f},
    {"mx_death_left", 3, 0, FACE_UP, 1.2f},       {"mx_death_dying", 3, 0, FACE_UP, 2.0f},
    {"mx_death_forward", 3, 0, FACE_DOWN, 1.2f},  {"mx_death_headshot", 3, 0, FACE_DOWN, 1.2f},
    {"mx_death_right", 3, 0, FACE_DOWN, 1.2f},    {"mx_death_rifle", 3, 0, FACE_DOWN, 1.3f},
    {"x_l4_bodyjab", 0.40f, 0.40f, STANDING},     {"x_atk_roundhouse_kick_mx", 1.70f, 0.87f, STANDING},
    {"rifle_hit", 1.4f, 0, STANDING},             {"fall_land", 0.9f, 0, STANDING},
    {"mx_bat_strike", 1.5f},                      {"mx_crouch_idle", 2.5f},
};

// Blows by other parts of the body, and throws: the bone is furthest that way at that moment.
struct Blow { const char* clip; float time; const char* bone; Vec3 way; };
// check_blow compares a row's way with AHEAD to choose where it measures from, so forward blows
// must use this very value.
constexpr Vec3 AHEAD{0, 0, 1}, DOWN{0, -1, 0};
// The clips named here have no contact in RULES, so one method measures them and not two. A bone's
// position is the joint where it begins: RightForeArm is the elbow and RightLeg the knee.
constexpr Blow BLOWS[] = {
    {"mx_headbutt", 0.90f, "Head", AHEAD},           {"mx_elbow", 0.57f, "RightForeArm", AHEAD},   {"mx_uppercut", 0.97f, "RightHand", UP},
    {"x_uppercut", 0.97f, "RightHand", UP},          {"mx_knee", 0.70f, "RightLeg", AHEAD},        {"mx_flying_knee", 0.90f, "RightLeg", AHEAD},
    {"x_flip_kick_mx", 1.03f, "RightFoot", AHEAD},      {"x_mutant_jump_attack_mx", 1.62f, "RightHand", DOWN},
    {"mx_bat_strike", 0.78f, "RightHand", AHEAD},
};

// Where hips are at the end, seen from the start, in metres: x to the left, z ahead.
struct Way { const char* clip; Vec3 low, high; };
// Only x and z are compared, and y is a filler. x_dodge_left, for example, must end 1.5 to 2 m to
// the left and no more than 0.2 m ahead or behind.
constexpr Way WAYS[] = {
    {"x_dodge_left", {1.5f, 0, -0.2f}, {2, 0, 0.2f}},       {"x_dodge_right", {-2, 0, -0.2f}, {-1.5f, 0, 0.2f}},
    {"x_dodge_back", {-0.2f, 0, -2}, {0.2f, 0, -1.5f}},     {"x_sprint_roll", {-0.2f, 0, 2.5f}, {0.2f, 0, 3.5f}},
    {"mx_land_roll", {-0.2f, 0, 2.5f}, {0.2f, 0, 3.5f}},    {"x_aerial_evade", {-3, 0, -0.3f}, {-1, 0, 0.3f}},
    {"x_pk_back_flip_mx", {-0.2f, 0, -3}, {0.2f, 0, -0.5f}}, {"x_pk_front_flip_mx", {-0.2f, 0, 1}, {0.2f, 0, 4}},
    {"x_pk_dive_roll_mx", {-0.2f, 0, 2}, {0.2f, 0, 5}},     {"x_atk_flying_kick_mx", {-0.2f, 0, 1}, {0.2f, 0, 3}},
    {"x_mutant_jump_attack_mx", {-0.2f, 0, 1}, {0.2f, 0, 4}}, {"x_stagger_back", {-0.2f, 0, -1}, {0.2f, 0, -0.2f}},
    {"x_stumble_back", {-0.2f, 0, -1}, {0.2f, 0, -0.2f}},   {"x_knockdown_back", {-0.3f, 0, -1.5f}, {0.3f, 0, -0.3f}},
    {"x_knockdown_fwd", {-0.3f, 0, 0.3f}, {0.3f, 0, 1.5f}}, {"death_flying_back", {-0.3f, 0, -2.3f}, {0.3f, 0, -1.7f}},
    {"mx_run_to_stop", {-0.05f, 0, 0.15f}, {0.05f, 0, 0.6f}}, {"x_getup_back", {-0.03f, 0, -0.03f}, {0.03f, 0, 0.03f}},
    {"x_getup_front", {-0.03f, 0, -0.03f}, {0.03f, 0, 0.03f}},
};

// A clip that is cut off and followed by another one at that moment.
struct Seam { const char* ends; const char* goes_on; float at; };
// The first clip is taken at its last moment, the second at `at`. x_knockdown_fwd appears with
// x_getup_front at 0 and at 1.9 s, so the riser has to lie in nearly the same pose at both times.
constexpr Seam SEAMS[] = {
    {"mx_stumble", "mx_getup", 3.2f},       {"mx_sweep_fall", "mx_getup", 3.2f},       {"mx_stumble", "mx_kip_up", 0},
    {"mx_sweep_fall", "mx_kip_up", 0},      {"x_knockdown_back", "x_getup_back", 0},   {"x_knockdown_fwd", "x_getup_front", 0},
    {"x_knockdown_fwd", "x_getup_front", 1.9f}, {"mx_knockdown", "x_getup_front", 0},
};

constexpr float KEY = 1 / 30.0f;                     // s: a blow may land between two keys

// Whom a player sees strike with his left must not hit with his right.
constexpr struct { const char *clip, *with; } LIMBS[] = {
    {"mx_jab", "LeftHand"},       {"mx_punch", "RightHand"},    {"mx_hook", "LeftHand"},        {"mx_lead_jab", "LeftHand"}, {"mx_cross", "RightHand"},
    {"x_l1_jab", "LeftHand"},     {"x_l2_cross", "RightHand"},  {"mx_roundhouse", "Foot"},      {"mx_hurricane_kick", "Foot"}, {"mx_side_kick", "Foot"},
    {"mx_mma_kick", "Foot"},      {"x_push_kick", "Foot"},      {"x_kick_spin", "Foot"},        {"x_atk_flying_kick_mx", "Foot"}, {"x_sweep", "Foot"},
};

// Works out the whole body for a single bone. Where several bones are needed at one moment, taking
// the pose once is cheaper.
Vec3 at(const Clip& clip, const char* bone, float time) { return pose_of(clip, time).at[rig_bone(bone)]; }

// Looks 0.30 s to either side of the contact for a moment when a hand or foot is further ahead of
// the hips. A gain of up to 3 cm is ignored; a greater one must lie within 0.05 s. With a contact
// at 0.42 s and a reach of 0.50 m, 0.52 m at 0.55 s passes, while 0.56 m there fails.
void check_contact(const Clip& clip, float contact) {
    const auto reach = [&](float time) {
        const Pose pose = pose_of(clip, time);
        float far = -9;
        // Reach is counted from the hips, so a body that travels forward doesn't seem to stretch
        // its limbs.
        for (const char* tip : {"LeftHand", "RightHand", "LeftFoot", "RightFoot"}) far = std::max(far,
            pose.at[rig_bone(tip)].z - pose.at[0].z);
        return far;
    };
    const float there = std::max(reach(contact), reach(contact + KEY));
    for (const auto& limb : LIMBS) {
        if (clip.name != limb.clip) continue;
        const Pose pose = pose_of(clip, contact);
        const std::string tips[] = {"LeftHand", "RightHand", "LeftFoot", "RightFoot"};
        // The hips needn't be subtracted here, as they are the same for all four tips and can't
        // change which one is foremost.
        const std::string& first = *std::max_element(std::begin(tips), std::end(tips), [&](const std::string& a, const std::string& b) {
            return pose.at[rig_bone(a)].z < pose.at[rig_bone(b)].z;
        });
        // Comparing the end of the name lets a row say Foot and accept either foot, while LeftHand
        // accepts that hand alone.
        must(first.ends_with(limb.with), "%s strikes with the %s", clip.name.c_str(), first.c_str());
    }
    must(there > 0.28f, "%s reaches only %.2f m ahead at its contact", clip.name.c_str(), there);
    // The moment starts at the contact itself, so if nothing beats the reach there the difference
    // is 0 and the clip passes.
    float furthest = contact, most = there + 0.03f;
    for (float time = std::max(0.0f, contact - 0.30f); time < std::min(clip.length, contact + 0.30f); time += KEY)
        if (reach(time) > most) furthest = time, most = reach(time);
    must(std::abs(furthest - contact) < 0.05f, "%s strikes at %.2f s instead of %.2f", clip.name.c_str(), furthest, contact);
}

// The same search as in check_contact, but for one bone along one direction, and with no least
// reach.
void check_blow(const Clip& clip, const Blow& blow) {
    // Forward blows are measured from the hips, those up or down from the floor, so that a body
    // that rises or drops with its blow counts as part of it. For DOWN the sign turns round: a
    // hand at 1.2 m gives -1.2, one at 0.3 m gives -0.3 and is therefore further.
    const auto far = [&](float time) { return dot(at(clip, blow.bone, time) - (blow.way == AHEAD ? at(clip, "Hips", time) : Vec3{}), blow.way); };
    const float there = std::max(far(blow.time), far(blow.time + KEY));
    float furthest = blow.time, most = there + 0.03f;
    for (float time = std::max(0.0f, blow.time - 0.30f); time < std::min(clip.length, blow.time + 0.30f); time += KEY)
        if (far(time) > most) furthest = time, most = far(time);
    must(std::abs(furthest - blow.time) < 0.05f, "%s strikes at %.2f s instead of %.2f", clip.name.c_str(), furthest, blow.time);
}

void check_way(const Clip& clip, const Way& way) {
    // The difference between last and first moment; how the hips travel in between isn't looked
    // at.
    const Vec3 gone = at(clip, "Hips", clip.length) - at(clip, "Hips", 0);
    must(gone.x >= way.low.x && gone.x <= way.high.x && gone.z >= way.low.z && gone.z <= way.high.z,
        "%s carries the body %.2f m to the left and %.2f m ahead", clip.name.c_str(), gone.x, gone.z);
}

void check_end(const Clip& clip, const Rule& rule) {
    const Pose end = pose_of(clip, clip.length);
    const Vec3 hips = end.at[0], neck = end.at[rig_bone("Neck")], ahead = end.turn[rig_bone("Spine2")] * Vec3{0, 0, 1};
    // At rest the hips are at 0.96 m and the neck is 0.52 m above them. Asking for 0.42 m leaves
    // room for a fighter's crouch or a trunk bent by about 36 degrees, but not for a deep stoop.
    if (rule.ends == STANDING)
        return must(hips.y > 0.80f && neck.y - hips.y > 0.42f, "%s doesn't end standing: hips %.2f m, neck %.2f m",
            clip.name.c_str(), hips.y, neck.y);
    // Both bounds on the hips matter: below 0.12 m the body would sink into the floor, above 0.15
    // m it would float. The neck may differ by 12 cm at most, which rules out sitting.
    must(hips.y > 0.12f && hips.y < 0.15f && std::abs(neck.y - hips.y) < 0.12f, "%s doesn't end lying: hips %.2f m, neck %.2f m",
        clip.name.c_str(), hips.y, neck.y);
    // `ahead` is where the chest points. Its height is 1 for somebody flat on his back and -1 face
    // down, so 0.7 allows about 45 degrees of roll.
    must(rule.ends == FACE_UP ? ahead.y > 0.7f : ahead.y < -0.7f, "%s ends on the wrong side", clip.name.c_str());
    // Compared with the last pose and not with the previous step, so a slow creep adds up and is
    // noticed.
    for (float time = rule.still; time < clip.length; time += 0.1f)
        must(length(at(clip, "Hips", time) - hips) < 0.06f, "%s still moves at %.1f s", clip.name.c_str(), time);

    // By then a ragdoll may take over a death; whoever is knocked down is.
    if (clip.name.find("death") != std::string::npos || clip.name == "hit_by_car") {
        const Pose soon = pose_of(clip, 0.45f);
        const float upright = unit(soon.at[rig_bone("Neck")] - soon.at[0]).y;
        // One sign of falling is enough: hips below 0.86 m, a trunk tilted by more than about 26
        // degrees (cosine 0.9), or the left foot above 0.2 m, where at rest it is at 0.09 m.
        must(soon.at[0].y < 0.86f || upright < 0.9f || soon.at[rig_bone("LeftFoot")].y > 0.2f, "%s hardly falls within 0.45 s", clip.name.c_str());
    }
    // The prefix takes in x_knockdown_back and x_knockdown_fwd, but not the mx_ knockdowns.
    if (clip.name.starts_with("x_knockdown"))
        must(at(clip, "Hips", 0.9f).y < 0.25f, "%s isn't on the floor at 0.9 s", clip.name.c_str());
}

// Whoever gets up lies at first, and stands in time.
void check_rise(const Clip& clip) {
    // The times at which somebody lies are those at which SEAMS enters the same clips, so a change
    // in one table calls for the same in the other. x_getup_front has two rows because it can be
    // entered at two moments.
    constexpr struct { const char* clip; float lies, stands; bool face_up; } RISES[] = {
        {"x_getup_back", 0, 1.7f, true},      {"x_getup_front", 0, 1.72f, false}, {"x_getup_front", 1.9f, 5.9f, false},
        {"mx_getup", 3.2f, 6.0f, true},       {"mx_kip_up", 0, 2.03f, true}};
    for (const auto& rise : RISES) {
        if (clip.name != rise.clip) continue;
        const Pose lying = pose_of(clip, rise.lies), up = pose_of(clip, rise.stands);
        const float neck = lying.at[rig_bone("Neck")].y, facing = (lying.turn[rig_bone("Spine2")] * AHEAD).y;
        // Hips, neck and left knee must all be low, since somebody sitting or kneeling would pass
        // on the hips alone. The sign of `facing` tells back from belly.
        must(lying.at[0].y < 0.2f && neck < 0.3f && lying.at[rig_bone("LeftLeg")].y < 0.35f && (facing > 0) == rise.face_up,
            "%s doesn't lie at %.1f s", rise.clip, rise.lies);
        must(up.at[0].y > 0.85f && up.at[rig_bone("Neck")].y > 1.35f, "%s doesn't stand at %.1f s", rise.clip, rise.stands);
    }
}

// Flinches, guards and shots are played by the moment.
void check_moments(const Clip& clip) {
    const char* const name = clip.name.c_str();
    const auto bone = [&](const char* which, float time) { return at(clip, which, time); };
    constexpr const char* FLINCHES[] = {"mx_hit_face", "mx_hit_head", "mx_hit_kidney", "mx_hit_light", "mx_hit_stomach", "hit_body_light",
        "hit_body_heavy", "hit_head_light_c", "pistol_hit", "mx_hit_react", "mx_hit_back"};
    // The top of the head shows a flinch best, being the far end of the spine. Its distance is
    // taken from where it was at the clip's first moment.
    if (std::find(std::begin(FLINCHES), std::end(FLINCHES), clip.name) != std::end(FLINCHES)) {
        float peak = 0, most = 0;
        // The peak moves on only for a gain of more than 4 mm, so small sway later in the clip
        // doesn't count as a second peak. After 60 mm at 0.13 s, 63 mm at 0.50 s changes nothing,
        // but 65 mm would shift the peak there and fail the clip.
        for (float time = 0; time < clip.length; time += 1 / 30.0f)
            if (const float off = length(bone("HeadTop_End", time) - bone("HeadTop_End", 0)); off > most + 0.004f) most = off, peak = time;
        must(peak < 0.22f && most > 0.04f, "%s: the head is %.0f mm off at its peak, at %.2f s", name, most * 1000, peak);
    }
    // The guard is tested at the start, middle and end of its span, for mx_block at 0.33, 0.69 and
    // 1.05 s. The lower hand decides. 0.52 m above the hips is the height of the neck at rest, so
    // mx_block covers the face and mx_block_body the trunk.
    constexpr struct { const char* clip; float from, to, above_hips; } GUARDS[] = {
        {"mx_block", 0.33f, 1.05f, 0.52f}, {"mx_block_body", 1.05f, 1.75f, 0.25f}};
    for (const auto& guard : GUARDS)
        for (const float time : {guard.from, (guard.from + guard.to) / 2, guard.to})
            if (clip.name == guard.clip) {
                const Vec3 left = bone("LeftHand", time), right = bone("RightHand", time);
                must(std::min(left.y, right.y) > bone("Hips", time).y + guard.above_hips && length(left - right) < 0.25f,
                    "%s: the guard isn't up at %.2f s", name, time);
            }
    // Each span covers one shot. The hand must move 8 to 25 mm within it and be back to within 3
    // mm at its end, so that the span can be played again without a visible jump.
    constexpr struct { const char* clip; float from, to; } SHOTS[] = {{"mx_pistol_shoot", 1.37f, 1.62f}, {"mx_rifle_fire", 0, 0.30f}};
    for (const auto& shot : SHOTS) {
        if (clip.name != shot.clip) continue;
        float kick = 0;
        for (float time = shot.from; time < shot.to; time += 1 / 60.0f)
            kick = std::max(kick, length(bone("RightHand", time) - bone("RightHand", shot.from)));
        must(kick > 0.008f && kick < 0.025f, "%s kicks the hand back by %.0f mm", name, kick * 1000);
        must(length(bone("RightHand", shot.to) - bone("RightHand", shot.from)) < 0.003f, "%s isn't back in time", name);
    }
    // 1.6 m is the height of the head's joint at rest, and the hand must also be in front of the
    // head when it lets go.
    if (clip.name == "mx_grenade_throw")
        must(bone("RightHand", 2.08f).y > 1.6f && bone("RightHand", 2.08f).z > bone("Head", 2.08f).z, "%s doesn't let go overhead", name);
    // Two moments: at 0.52 s the right hand is low enough to be at the hip, at 1.07 s both hands
    // are together on the gun.
    if (clip.name == "draw_pistol")
        must(bone("RightHand", 0.52f).y < 1.1f && length(bone("RightHand", 1.07f) - bone("LeftHand", 1.07f)) < 0.14f,
            "%s doesn't bring the gun from the hip", name);
}

// One turn for each bone that moves, one way for the hips that begins above the origin, and nothing stretched.
void check_tracks(const Clip& clip) {
    int ways = 0;
    for (const Track& track : clip.tracks) {
        // The comparison adds 1 for each track of positions, of which there must be exactly one in
        // the end.
        ways += track.kind == Track::POSITION;
        must(track.kind != Track::SCALE && (track.kind == Track::ROTATION || track.bone == std::string(RIG_PREFIX) + "Hips"),
            "%s moves %s in a way that none but hips do", clip.name.c_str(), track.bone.c_str());
        // A single key will do for a bone that holds one turn throughout. Otherwise there must be
        // more than thirty keys a second: 0.62 s gives 18.6, cut to 18, so at least 19 keys.
        must(track.times.size() == 1 || track.times.size() > size_t(clip.length * 30), "%s has too few keys", clip.name.c_str());
    }
    must(ways == 1 && length(level(at(clip, "Hips", 0))) < 0.001f, "%s doesn't begin above the origin", clip.name.c_str());
    // From here on it concerns the two aiming clips, which need thirty finger tracks: two hands,
    // five fingers, three joints. pose_of leaves a joint without a track at rest, which means a
    // straight finger. The fourth joint is the tip and bends nothing.
    if (clip.name != "rifle_aim" && clip.name != "pistol_aim") return;
    for (const std::string side : {"Left", "Right"})
        for (const char* finger : {"Thumb", "Index", "Middle", "Ring", "Pinky"})
            for (int joint = 1; joint <= 3; ++joint)
                must(std::any_of(clip.tracks.begin(), clip.tracks.end(), [&](const Track& track) {
                    return track.bone.ends_with(side + "Hand" + finger + std::to_string(joint));
                }), "%s leaves a finger open", clip.name.c_str());
}

// Hands that hold nothing far from where the gun has them.
void check_holds(const Clip& clip) {
    // The first moment stands for the whole hold.
    const Pose pose = pose_of(clip, 0);
    const auto bone = [&](const char* name) { return pose.at[rig_bone(name)]; };
    const Vec3 right = bone("RightHand"), left = bone("LeftHand"), shoulder = bone("RightArm");
    if (clip.name == "mx_rifle_aim_idle") {
        const Vec3 ahead = pose.turn[rig_bone("Spine2")] * Vec3{0, 0, 1}, line = left - right, out = right - shoulder;
        // Left is +x, so the minus sign makes a turn to the right positive. A chest pointing to
        // (-0.75, 0, 0.66) gives 0.85 rad.
        const float turned = std::atan2(-ahead.x, ahead.z);
        must(std::abs(turned - 0.85f) < 0.05f, "%s: the spine is turned %.2f rad to the right instead of 0.85",
            clip.name.c_str(), turned);
        // The left hand must be straight in front of the right one, because the line between them
        // is where the rifle lies.
        must(std::abs(line.y) < 0.02f && std::abs(line.x) < 0.02f && line.z > 0.2f,
            "%s: the hands don't lie on a level line ahead", clip.name.c_str());
        // Seen from the right shoulder, the right hand belongs 10 cm further right, 5 cm lower and
        // 19.5 cm ahead.
        must(length(out - Vec3{-0.100f, -0.050f, 0.195f}) < 0.02f, "%s: the right hand is %.0f mm off its place",
            clip.name.c_str(), length(out - Vec3{-0.100f, -0.050f, 0.195f}) * 1000);
    }
    if (clip.name == "pistol_idle") {
        const Vec3 hands = (left + right) / 2, shoulders = (bone("LeftArm") + shoulder) / 2;
        must(std::abs(hands.x - shoulders.x) < 0.04f, "%s: the hands are %.0f mm beside the middle", clip.name.c_str(),
            (hands.x - shoulders.x) * 1000);
        must(length(left - right) < 0.14f, "%s: the hands are %.2f m apart", clip.name.c_str(), length(left - right));
        // `side` turns outward into a positive number for both arms: a right elbow at x = -0.20
        // gives 0.20 and passes.
        for (const auto& [elbow, side] : {std::pair{bone("LeftForeArm"), 1.0f}, {bone("RightForeArm"), -1.0f}})
            must(elbow.y < shoulder.y - 0.08f && elbow.x * side > 0.17f, "%s: an elbow isn't down and out", clip.name.c_str());
    }
}

void check_heights(const Clip& clip) {
    if (clip.name == "mx_crouch_idle")
        for (float time = 1.45f; time < 2.4f; time += 0.05f) {
            const float head = at(clip, "HeadTop_End", time).y;
            // Between 1.70 and 1.87 s nothing is asked, which leaves time to duck from one height
            // to the other.
            if (time < 1.70f) must(head > 1.0f && head < 1.25f, "%s: the head is at %.2f m when it should look over",
                clip.name.c_str(), head);
            if (time > 1.87f) must(head < 0.9f, "%s: the head is at %.2f m when it should hide", clip.name.c_str(), head);
        }
    // The sea's surface lies 1.42 m above the origin of who treads water, 1.12 m above that of a swimmer.
    if (clip.name == "mx_tread_water")
        must(at(clip, "Head", 0).y > 1.42f && at(clip, "LeftArm", 0).y < 1.42f, "%s: the sea isn't at the neck", clip.name.c_str());
    // With the surface at 1.12 m, hips at 1.05 m are 7 cm under water, give or take 4 cm.
    if (clip.name == "mx_swim")
        must(std::abs(at(clip, "Hips", 0).y - 1.05f) < 0.04f && at(clip, "Head", 0).y > 1.0f, "%s doesn't lie in the surface", clip.name.c_str());
    if (clip.name == "mx_run_to_stop") {
        // The way covered in the first sixtieth of a second, times 60, is the speed at the start:
        // 0.058 m gives 3.5 m/s. This relies on the hips starting at z = 0, which check_tracks
        // demands.
        must(std::abs(at(clip, "Hips", 1 / 60.0f).z * 60 - 3.5f) < 0.8f, "%s begins at %.1f m/s", clip.name.c_str(), at(clip, "Hips", 1 / 60.0f).z * 60);
        const Pose pose = pose_of(clip, 0.12f);
        const Vec3 trunk = unit(pose.at[rig_bone("Neck")] - pose.at[0]);
        // The clip must get its way done early: more than 15 cm by 0.12 s, and less than 3 cm left
        // after that.
        must(pose.at[0].z > 0.15f && at(clip, "Hips", clip.length).z - pose.at[0].z < 0.03f,
            "%s doesn't do all its way before 0.12 s", clip.name.c_str());
        // The height of a unit vector is the cosine of its tilt, so the trunk must be within 5
        // degrees of upright.
        must(trunk.y > std::cos(5 * PI / 180), "%s leans %.0f degrees at 0.12 s", clip.name.c_str(), std::acos(trunk.y) * 180 / PI);
    }
}

}  // namespace

// A clip whose name is in no table still goes through the checks for tracks, and through the loop
// check if it loops. Every row that bears its name applies, not just the first.
void check_clip(const Clip& clip) {
    for (const Rule& rule : RULES) {
        if (clip.name != rule.clip) continue;
        // The millisecond forgives rounding in lengths that are meant to match exactly.
        must(clip.length > rule.length - 0.001f, "%s lasts %.2f s, shorter than %.2f", clip.name.c_str(), clip.length, rule.length);
        if (rule.contact > 0) check_contact(clip, rule.contact);
        if (rule.ends != ANYHOW) check_end(clip, rule);
    }
    for (const Blow& blow : BLOWS)
        if (clip.name == blow.clip) check_blow(clip, blow);
    for (const Way& way : WAYS)
        if (clip.name == way.clip) check_way(clip, way);
    check_tracks(clip), check_holds(clip), check_heights(clip), check_rise(clip), check_moments(clip), check_course(clip);
    if (clip.loops) check_loop(clip);
}

// Expects the clips of all families together, with their contents not yet moved elsewhere.
void check_library(const std::vector<Clip>& clips) {
    const auto find = [&](const std::string& name) {
        const auto found = std::find_if(clips.begin(), clips.end(), [&](const Clip& clip) { return clip.name == name; });
        must(found != clips.end(), "there is no clip %s", name.c_str());
        // The null is for the case that must() returns after a failure. Callers that use the clip
        // test for it.
        return found == clips.end() ? nullptr : &*found;
    };
    // check_clip takes no notice of a row that matches no clip, so a misspelt name in RULES comes
    // to light here.
    for (const Rule& rule : RULES) find(rule.clip);
    for (const std::string& name : looping_clips()) find(name);
    for (const MxClip& clip : MX_CLIPS) find("mx_" + std::string(clip.name));
    for (const std::string_view name : ZG_HOLDS) find("zg_" + std::string(name));
    for (const auto& list : {std::span<const std::string_view>(LOOPS), {MOVING}, {KEEP_ROOT}, {ROOT_CURVES}})
        for (const std::string_view name : list) find(std::string(name));

    // People who stand side by side don't do the same, nor the same in another rhythm.
    constexpr const char* IDLES[] = {"mx_idle_cool", "mx_idle", "mx_idle_breath", "mx_idle_happy", "mx_idle_bored", "mx_idle_look", "mx_idle_text",
        "mx_idle_phone", "mx_idle_argue", "mx_fight_idle"};
    // `one` has to be a reference, because its address is where the inner loop starts walking the
    // array. Starting one further on compares each pair once: ten idles make 45 pairs.
    for (const char* const& one : IDLES)
        for (const char* const* other = &one + 1; other != std::end(IDLES); ++other) {
            const Clip *a = find(one), *b = find(*other);
            constexpr int MOMENTS = 12;
            float apart = 0;
            // Moments are fractions of each clip's own length, so the same motion at another speed
            // comes out as alike: a quarter of the way is 1.0 s in a clip of 4 s and 1.5 s in one
            // of 6 s. The result is the mean of 48 distances, four bones at twelve moments.
            for (int k = 0; a && b && k < MOMENTS; ++k)
                for (const char* bone : {"Head", "LeftHand", "RightHand", "Hips"})
                    apart += length(at(*a, bone, a->length * k / MOMENTS) - at(*b, bone, b->length * k / MOMENTS)) / (4 * MOMENTS);
            must(apart > 0.05f, "%s and %s are alike: %.0f mm apart", one, *other, apart * 1000);
        }

    // The next clip takes the body over as it lies, whichever way that is.
    for (const Seam& seam : SEAMS) {
        const Clip *from = find(seam.ends), *to = find(seam.goes_on);
        if (!from || !to) continue;
        const Pose a = pose_of(*from, from->length), b = pose_of(*to, seam.at);
        // For a lying body the level line from hips to neck is long enough to give a direction.
        // Somebody upright would have hardly any.
        const auto facing = [](const Pose& pose) { return level(pose.at[rig_bone("Neck")] - pose.at[0]); };
        const Quat round = shortest_turn(unit(facing(a)), unit(facing(b)));
        for (const char* bone : {"Head", "LeftHand", "RightHand", "LeftLeg", "RightLeg", "LeftFoot", "RightFoot"}) {
            // Both poses are taken from their own hips, and the first is turned to head the same
            // way as the second. What remains is the difference in posture; place and heading on
            // the floor don't count.
            const float off = length(round * (a.at[rig_bone(bone)] - a.at[0]) - (b.at[rig_bone(bone)] - b.at[0]));
            must(off < 0.04f, "%s ends with %s %.0f mm off where %s has it", seam.ends, bone, off * 1000, seam.goes_on);
        }
    }
}
