#pragma once
#include <string_view>

// What preparation must know of the clips, by name. A new clip of its own file is a new row in MX_CLIPS.

// Files assets/anim/mx_NAME.glb, one clip each.
struct MxClip {
    std::string_view name;
    bool loops = false;
};
inline constexpr MxClip MX_CLIPS[] = {
    // Standing and going
    {"idle", true}, {"idle_cool", true}, {"idle_breath", true}, {"idle_happy", true}, {"idle_bored", true}, {"idle_look", true},
    {"idle_text", true}, {"idle_phone", true}, {"idle_argue", true}, {"crouch_idle", true},
    {"walk", true}, {"run", true}, {"sprint", true}, {"walk_f", true}, {"walk_drunk", true}, {"walk_strut", true}, {"walk_text", true},
    {"walk_injured", true}, {"swim", true}, {"tread_water", true}, {"run_to_stop"},
    // With guns
    {"pistol_idle", true}, {"pistol_walk", true}, {"pistol_aim_idle", true}, {"pistol_aim_walk", true}, {"pistol_shoot"},
    {"rifle_idle", true}, {"rifle_walk", true}, {"rifle_aim_idle", true}, {"rifle_aim_walk", true}, {"rifle_fire"},
    {"grenade_throw"}, {"grenade_toss"},
    // Stunts
    {"vault"}, {"slide"}, {"land_roll"}, {"run_jump"}, {"jump_up"},
    // Fists, feet, bats and blades
    {"fight_idle", true}, {"hook"}, {"punch"}, {"jab"}, {"cross"}, {"lead_jab"}, {"uppercut"}, {"elbow"}, {"body_jab_cross"}, {"punch_combo"},
    {"quad_punch"}, {"mma_kick"}, {"roundhouse"}, {"side_kick"}, {"knee"}, {"headbutt"}, {"hurricane_kick"}, {"flying_knee"},
    {"block"}, {"block_body"}, {"bat_swing"}, {"bat_strike"}, {"bat_hit"}, {"melee_horiz"}, {"melee_down"}, {"melee_backhand"}, {"knife_stab"},
    // Struck, down, up again
    {"hit_back"}, {"hit_react"}, {"hit_head"}, {"hit_stomach"}, {"hit_kidney"}, {"hit_face"}, {"hit_light"},
    {"knockdown"}, {"knockdown_liver"}, {"stumble"}, {"sweep_fall"}, {"getup"}, {"kip_up"},
    {"death_dying"}, {"death_back"}, {"death_forward"}, {"death_front"}, {"death_headshot"}, {"death_left"}, {"death_right"}, {"death_rifle"},
};

// Files assets/anim/zg_NAME.glb: how the upper body holds a gun. Only ZG_NO_T689 plays them.
inline constexpr std::string_view ZG_HOLDS[] = {"pistol_aim_idle", "pistol_aim_walk", "pistol_aim_run", "rifle_aim_idle", "rifle_aim_walk",
                                                "rifle_aim_run", "shotgun_aim_idle", "shotgun_aim_walk", "shotgun_aim_run"};

// Clips of the hero's model that loop.
inline constexpr std::string_view LOOPS[] = {
    "breathing_idle", "idle_stance", "injured_idle", "walk", "walk_back", "jog", "run", "run_fast", "strafe_walk_l", "strafe_walk_r",
    "pistol_idle", "pistol_walk", "pistol_run", "pistol_strafe", "pistol_walk_back", "pistol_aim",
    "rifle_idle", "rifle_walk", "rifle_run", "rifle_sprint", "rifle_strafe", "rifle_walk_back", "rifle_aim", "fall_idle"};

// Gaits: how fast each covers ground is measured from its feet.
inline constexpr std::string_view MOVING[] = {
    "mx_pistol_aim_walk", "mx_rifle_aim_walk", "mx_walk", "mx_run", "mx_sprint", "walk", "walk_back", "jog", "run", "run_fast",
    "strafe_walk_l", "strafe_walk_r", "pistol_walk", "pistol_run", "pistol_strafe", "pistol_walk_back",
    "rifle_walk", "rifle_run", "rifle_sprint", "rifle_strafe", "rifle_walk_back"};

// Deaths and falls that carry the body away by themselves.
inline constexpr std::string_view KEEP_ROOT[] = {
    "death_shot_back", "death_fall_forward", "death_headshot_front", "death_rifle_front", "death_flying_back", "pistol_death", "hit_by_car",
    "fall_land", "rifle_hit", "mx_death_dying", "mx_death_back", "mx_death_forward", "mx_death_front", "mx_death_headshot", "mx_death_left",
    "mx_death_right", "mx_death_rifle"};

// Actions whose way over the ground goes to whoever plays them, besides all that begin with "x_".
inline constexpr std::string_view ROOT_CURVES[] = {"mx_run_to_stop", "mx_land_roll", "mx_knockdown", "mx_knockdown_liver", "mx_stumble",
                                                   "mx_sweep_fall", "mx_getup", "mx_kip_up", "mx_flying_knee"};

inline constexpr std::string_view LEG_BONES[] = {"Hips", "LeftUpLeg", "LeftLeg", "LeftFoot", "LeftToeBase",
                                                 "RightUpLeg", "RightLeg", "RightFoot", "RightToeBase"};
