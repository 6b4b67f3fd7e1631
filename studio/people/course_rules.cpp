/*
 * Samples a clip's pose at moments between its start and its end, and reports through must any
 * movement that contradicts the name the clip plays under. check_course is the way in: it picks
 * the rules by exact name, so a clip can meet more than one of them, and one that no rule mentions
 * passes untouched. Bone positions come from at, which asks for a pose and takes one bone from it,
 * and check_brake holds the feet against the rig's rest pose.
 */
#include "studio/people/rules.h"

#include "studio/people/rig.h"
#include "studio/studio.h"

#include <algorithm>

// What happens between the first and the last moment of a clip: who brakes, who sinks to his knees, and which way a blow
// throws the head.

namespace {

Vec3 at(const Clip& clip, const char* bone, float time) { return pose_of(clip, time).at[rig_bone(bone)]; }

// These are played where their owner stands: whoever ended elsewhere would jump back.
constexpr const char* IN_PLACE[] = {"mx_jab", "mx_punch", "mx_body_jab_cross", "mx_hook", "mx_punch_combo", "mx_quad_punch", "mx_headbutt", "mx_roundhouse",
    "mx_hurricane_kick", "mx_elbow", "mx_uppercut", "mx_side_kick", "mx_lead_jab", "mx_cross", "mx_mma_kick", "mx_knee", "mx_bat_swing", "mx_melee_backhand",
    "mx_melee_horiz", "mx_melee_down", "mx_knife_stab", "mx_bat_hit", "mx_bat_strike", "mx_grenade_throw", "mx_pistol_shoot", "mx_rifle_fire", "draw_pistol",
    "mx_hit_react", "mx_hit_back", "mx_hit_face", "mx_hit_head", "mx_hit_kidney", "mx_hit_light", "mx_hit_stomach", "hit_body_light", "hit_body_heavy",
    "hit_head_light_c", "pistol_hit", "mx_block", "mx_block_body", "mx_slide", "mx_vault"};

// Both feet are flat from 0.12 s on; then only arms, chest and head settle.
void check_brake(const Clip& clip) {
    constexpr float STANDS = 0.12f;
    for (const char* side : {"Left", "Right"}) {
        const auto bone = [&](const char* name, float time) { return at(clip, (std::string(side) + name).c_str(), time); };
        // Measured against the same bone in the rig, because a resting ankle is higher than a
        // resting toe. A foot below its rest height passes.
        const auto over_rest = [&](const char* name) { return bone(name, STANDS).y - rig()[rig_bone(std::string(side) + name)].at.y; };
        must(over_rest("Foot") < 0.02f && over_rest("ToeBase") < 0.02f, "%s: the %s foot isn't flat at 0.12 s", clip.name.c_str(), side);
        // Each sample is compared with the one at 0.12 s, not with its neighbour, so a slow slide
        // adds up and is noticed. Leaving at the first slip keeps it to one message.
        for (float time = STANDS; time < clip.length; time += 0.05f) {
            const float off = length(bone("Foot", time) - bone("Foot", STANDS));
            if (off > 0.02f) return must(false, "%s: the %s foot moves by %.0f mm until %.2f s", clip.name.c_str(), side, off * 1000, time);
        }
    }
}

}  // namespace

void check_course(const Clip& clip) {
    const char* const name = clip.name.c_str();
    if (std::find(std::begin(IN_PLACE), std::end(IN_PLACE), clip.name) != std::end(IN_PLACE)) {
        // Just the first and last pose count, so a lunge that comes back passes.
        const float off = length(level(at(clip, "Hips", clip.length) - at(clip, "Hips", 0)));
        must(off < 0.10f, "%s ends %.2f m from where it began", name, off);
    }
    if (clip.name == "mx_run_to_stop") check_brake(clip);

    if (clip.name == "mx_knockdown_liver") {
        float low = 9;
        // Takes the higher knee at each moment and keeps the lowest of these, so both must be down
        // at once: knees at 0.10 and 0.40 count as 0.40.
        for (float time = 0; time < clip.length; time += 0.05f) low = std::min(low, std::max(at(clip, "LeftLeg", time).y, at(clip, "RightLeg", time).y));
        must(low < 0.15f, "%s: the knees stay %.2f m above the floor", name, low);
    }
    constexpr struct { const char* clip; float way; } THROWS[] = {{"mx_hit_react", -1}, {"mx_hit_face", -1}, {"mx_hit_back", 1}};    // 1: forwards
    for (const auto& blow : THROWS) {
        if (clip.name != blow.clip) continue;
        float furthest = 0;
        for (float time = 0; time < 0.25f; time += 1 / 30.0f) {
            const float off = at(clip, "Head", time).z - at(clip, "Head", 0).z;
            // Compares sizes but keeps the sign, which the test below needs.
            if (std::abs(off) > std::abs(furthest)) furthest = off;
        }
        // A head that goes to -0.05 gives 0.05 for mx_hit_react and passes, but -0.05 for
        // mx_hit_back and fails. One that hardly moves fails either way.
        must(furthest * blow.way > 0.02f, "%s throws the head %.0f mm %s", name, std::abs(furthest) * 1000, furthest < 0 ? "back" : "forward");
    }
}
