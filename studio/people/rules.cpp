#include "studio/people/rules.h"

#include "studio/people/rig.h"
#include "studio/studio.h"

#include "characters/clip_names.h"

#include <algorithm>
#include <set>

namespace {

// How a clip ends, and what it must show on the way.
enum Ends { ANYHOW, STANDING, FACE_UP, FACE_DOWN };
struct Rule {
    const char* clip;
    float length = 0;            // s: at least
    float contact = 0;           // s: hand or foot is furthest out; 0: strikes nobody
    Ends ends = ANYHOW;
    float still = 0;             // s: lies still from here to the end
};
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
    {"x_hit_head_heavy_r", 0.55f, 0, STANDING},   {"x_hit_uppercut", 1.7f, 0, STANDING},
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

// Feet must move at these speeds while they stand, in m/s.
struct Speed { const char* clip; float speed; };
constexpr Speed SPEEDS[] = {
    {"walk", 1.40f}, {"mx_run", 3.60f}, {"mx_sprint", 6.00f}, {"mx_walk", 1.40f}, {"rifle_run", 2.90f}, {"run", 4.30f},
    {"pistol_walk_back", 1.37f}, {"strafe_walk_l", 1.64f}, {"strafe_walk_r", 1.64f}, {"pistol_walk", 1.40f}, {"rifle_walk", 1.40f},
    {"mx_walk_f", 1.40f}, {"mx_walk_drunk", 1.40f}, {"mx_walk_strut", 1.40f}, {"mx_walk_text", 1.40f}, {"mx_walk_injured", 1.40f},
    {"mx_pistol_walk", 1.40f}, {"mx_rifle_walk", 1.40f}, {"Walk", 1.67f}, {"Run", 4.30f},
    {"jog", 2.90f}, {"run_fast", 5.20f}, {"walk_back", 1.37f}, {"pistol_run", 2.90f}, {"pistol_strafe", 1.64f},
    {"rifle_sprint", 5.20f}, {"rifle_strafe", 1.64f}, {"rifle_walk_back", 1.37f}, {"mx_pistol_aim_walk", 1.40f}, {"mx_rifle_aim_walk", 1.40f},
};

Vec3 at(const Clip& clip, const char* bone, float time) { return pose_of(clip, time).at[rig_bone(bone)]; }

// The speed of the lower foot's toes, as the game measures it: the middle one of 48 pieces of the cycle.
void check_speed(const Clip& clip, float wanted) {
    constexpr int PARTS = 48;
    const char* const TOES[] = {"LeftToeBase", "RightToeBase"};
    float low[2] = {9, 9};
    for (int k = 0; k <= PARTS; ++k)
        for (int foot : {0, 1}) low[foot] = std::min(low[foot], at(clip, TOES[foot], clip.length * k / PARTS).y);
    std::vector<float> speeds;
    float slide = 0;
    Vec3 planted[2] = {NOWHERE, NOWHERE};
    for (int k = 0; k < PARTS; ++k) {
        const float now = clip.length * k / PARTS, next = clip.length * (k + 1) / PARTS;
        float high[2];
        for (int foot : {0, 1}) high[foot] = at(clip, TOES[foot], now).y - low[foot];
        const int foot = high[0] < high[1] ? 0 : 1;
        if (high[foot] > 0.04f) continue;
        speeds.push_back(length(level(at(clip, TOES[foot], next) - at(clip, TOES[foot], now))) / (next - now));
        // Seen from the ground a standing foot stays: its own way and the body's cancel out.
        for (int other : {0, 1}) {
            if (high[other] > 0.003f) { planted[other] = NOWHERE; continue; }
            const Vec3 toes = level(at(clip, TOES[other], now));
            const Vec3 way = somewhere(planted[other]) ? toes - planted[other] : Vec3{};
            if (somewhere(planted[other])) slide = std::max(slide, std::abs(length(way) - wanted * clip.length / PARTS));
            planted[other] = toes;
        }
    }
    std::sort(speeds.begin(), speeds.end());
    const float speed = speeds.size() > 3 ? speeds[speeds.size() / 2] : 0;
    must(std::abs(speed - wanted) < 0.02f, "%s moves at %.3f m/s instead of %.2f", clip.name.c_str(), speed, wanted);
    must(slide < 0.010f, "%s: feet slide %.0f mm within a step", clip.name.c_str(), slide * 1000);
}

void check_contact(const Clip& clip, float contact) {
    const auto reach = [&](float time) {
        const Pose pose = pose_of(clip, time);
        float far = -9;
        for (const char* tip : {"LeftHand", "RightHand", "LeftFoot", "RightFoot"}) far = std::max(far,
            pose.at[rig_bone(tip)].z - pose.at[0].z);
        return far;
    };
    const float there = reach(contact);
    must(there > 0.28f, "%s reaches only %.2f m ahead at its contact", clip.name.c_str(), there);
    float furthest = contact;
    for (float time = std::max(0.0f, contact - 0.30f); time < std::min(clip.length, contact + 0.30f); time += 1 / 30.0f)
        if (reach(time) > reach(furthest) + 0.03f) furthest = time;
    must(std::abs(furthest - contact) < 0.05f, "%s strikes at %.2f s instead of %.2f", clip.name.c_str(), furthest, contact);
}

void check_end(const Clip& clip, const Rule& rule) {
    const Pose end = pose_of(clip, clip.length);
    const Vec3 hips = end.at[0], neck = end.at[rig_bone("Neck")], ahead = end.turn[rig_bone("Spine2")] * Vec3{0, 0, 1};
    if (rule.ends == STANDING)
        return must(hips.y > 0.80f && neck.y - hips.y > 0.42f, "%s doesn't end standing: hips %.2f m, neck %.2f m",
            clip.name.c_str(), hips.y, neck.y);
    must(hips.y < 0.17f && std::abs(neck.y - hips.y) < 0.12f, "%s doesn't end lying: hips %.2f m, neck %.2f m",
        clip.name.c_str(), hips.y, neck.y);
    must(rule.ends == FACE_UP ? ahead.y > 0.7f : ahead.y < -0.7f, "%s ends on the wrong side", clip.name.c_str());
    for (float time = rule.still; time < clip.length; time += 0.1f)
        must(length(at(clip, "Hips", time) - hips) < 0.06f, "%s still moves at %.1f s", clip.name.c_str(), time);
}

// Hands that hold nothing far from where the gun has them.
void check_holds(const Clip& clip) {
    const Pose pose = pose_of(clip, 0);
    const auto bone = [&](const char* name) { return pose.at[rig_bone(name)]; };
    const Vec3 right = bone("RightHand"), left = bone("LeftHand"), shoulder = bone("RightArm");
    if (clip.name == "mx_rifle_aim_idle") {
        const Vec3 ahead = pose.turn[rig_bone("Spine2")] * Vec3{0, 0, 1}, line = left - right, out = right - shoulder;
        const float turned = std::atan2(-ahead.x, ahead.z);
        must(std::abs(turned - 0.85f) < 0.05f, "%s: the spine is turned %.2f rad to the right instead of 0.85",
            clip.name.c_str(), turned);
        must(std::abs(line.y) < 0.02f && std::abs(line.x) < 0.02f && line.z > 0.2f,
            "%s: the hands don't lie on a level line ahead", clip.name.c_str());
        must(length(out - Vec3{-0.100f, -0.050f, 0.195f}) < 0.02f, "%s: the right hand is %.0f mm off its place",
            clip.name.c_str(), length(out - Vec3{-0.100f, -0.050f, 0.195f}) * 1000);
    }
    if (clip.name == "pistol_idle") {
        const Vec3 hands = (left + right) / 2, shoulders = (bone("LeftArm") + shoulder) / 2;
        must(std::abs(hands.x - shoulders.x) < 0.04f, "%s: the hands are %.0f mm beside the middle", clip.name.c_str(),
            (hands.x - shoulders.x) * 1000);
        must(length(left - right) < 0.14f, "%s: the hands are %.2f m apart", clip.name.c_str(), length(left - right));
    }
}

void check_heights(const Clip& clip) {
    if (clip.name == "mx_crouch_idle")
        for (float time = 1.45f; time < 2.4f; time += 0.05f) {
            const float head = at(clip, "HeadTop_End", time).y;
            if (time < 1.70f) must(head > 1.0f && head < 1.25f, "%s: the head is at %.2f m when it should look over",
                clip.name.c_str(), head);
            if (time > 1.87f) must(head < 0.9f, "%s: the head is at %.2f m when it should hide", clip.name.c_str(), head);
        }
    if (clip.name == "mx_run_to_stop") {
        const Pose pose = pose_of(clip, 0.12f);
        const Vec3 trunk = unit(pose.at[rig_bone("Neck")] - pose.at[0]);
        must(pose.at[0].z > 0.15f && at(clip, "Hips", clip.length).z - pose.at[0].z < 0.03f,
            "%s doesn't do all its way before 0.12 s", clip.name.c_str());
        must(trunk.y > std::cos(5 * PI / 180), "%s leans %.0f degrees at 0.12 s", clip.name.c_str(), std::acos(trunk.y) * 180 / PI);
    }
}

}  // namespace

void check_clip(const Clip& clip) {
    for (const Speed& row : SPEEDS)
        if (clip.name == row.clip) check_speed(clip, row.speed);
    for (const Rule& rule : RULES) {
        if (clip.name != rule.clip) continue;
        must(clip.length > rule.length - 0.001f, "%s lasts %.2f s, shorter than %.2f", clip.name.c_str(), clip.length, rule.length);
        if (rule.contact > 0) check_contact(clip, rule.contact);
        if (rule.ends != ANYHOW) check_end(clip, rule);
    }
    check_holds(clip);
    check_heights(clip);
    if (clip.loops) {
        const Pose first = pose_of(clip, 0), last = pose_of(clip, clip.length);
        for (int i = 0; i < BONES; ++i)
            must(length(first.at[i] - last.at[i]) < 0.002f, "%s: %s jumps where the loop closes", clip.name.c_str(),
                rig()[i].name.c_str());
    }
}

void check_clip_names(const std::vector<std::string>& names) {
    const std::set<std::string> there(names.begin(), names.end());
    for (const Rule& rule : RULES) must(there.contains(rule.clip), "there is no clip %s", rule.clip);
    for (const Speed& row : SPEEDS)
        if (row.clip[0] != 'W' && row.clip[0] != 'R') must(there.contains(row.clip), "there is no clip %s", row.clip);
    // Whatever the game looks for by name
    const auto all = [&](const auto& list, const char* prefix) {
        for (const std::string_view name : list)
            must(there.contains(prefix + std::string(name)), "there is no clip %s%s", prefix, std::string(name).c_str());
    };
    for (const MxClip& clip : MX_CLIPS) all(std::initializer_list<std::string_view>{clip.name}, "mx_");
    all(ZG_HOLDS, "zg_");
    all(LOOPS, ""), all(MOVING, ""), all(KEEP_ROOT, ""), all(ROOT_CURVES, "");
}
