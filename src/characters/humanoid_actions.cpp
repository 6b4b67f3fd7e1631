// Clips that a body plays once: strikes, vaults, flinches, throws, deaths.
#include "characters/humanoid.h"

#include "characters/tb_anim.h"
#include "pose/pose_mod.h"

#include <algorithm>

bool Humanoid::has_clip(std::string_view clip) const { return ap && ap->contains(clip); }

// Two places take turns, so that each action fades into the next. Neither may show the gait below both meanwhile, or whoever lies
// would start up: the upper one fades alone, over one that plays in full.
void Humanoid::action(std::string_view clip, float start, float rate, float end_at, float fade) {
    if (!tb || dead || !has_clip(clip)) return;
    _act_slot = 1 - _act_slot;
    const auto part = [&](const char* stem, int slot) { return tree->part(std::string(stem) + char('0' + slot)); };
    Mixer::Part* const shot = part("act", _act_slot);
    part("actanim", _act_slot)->clip = clip;
    part("actts", _act_slot)->rate = rate;
    Mixer::Part* const previous = part("act", 1 - _act_slot);
    // Slot 1 lies over slot 0. `covered` means that the previous action has faded in far enough to
    // hide the gait; `below` that the new one starts under it.
    const bool covered = act_t >= _covers_at && previous->playing, below = covered && _act_slot == 0;
    shot->fade_in = below ? 0 : fade;
    shot->fade_out = 0.22f;
    tree->seek(part("actanim", _act_slot), start);
    tree->fire(shot);
    // Under a covering action the new one plays in full at once while the old one fades off it.
    // Over one, the old plays on beneath until it is hidden. If the old one didn't cover, both
    // fade.
    if (below) previous->fade_out = fade;
    if (below || !covered) tree->fade(previous);
    _covers_at = fade;

    act_clip = clip;
    act_t = 0;
    act_start = start;
    act_rate = rate;
    root_k = 1;
    // Seconds of real time: a clip from 0 to 0.28 at rate 1.15 lasts about 0.24 s. An end_at of 0
    // or less means the rest of the clip.
    act_len = ((end_at > 0 ? end_at : ap->find(clip)->second->length) - start) / std::max(rate, 0.01f);
    if (clip == "mx_run_to_stop") {
        pose->acro_on = false;
        pose->acro_k = 0;
    }
}

void Humanoid::action_stop(bool fade) {
    if (!tb) return;
    // Both slots, as the action before may still be showing.
    for (const char* slot : {"act0", "act1"}) {
        Mixer::Part* const shot = tree->part(slot);
        if (!fade) tree->cut(shot);
        else if (shot->playing) tree->fade(shot);
    }
    act_t = -1;
    act_clip.clear();
    root_k = 1;
}

void Humanoid::throw_clip(std::string_view clip, float start, float rate, float end_at, bool full) {
    if (!tb || dead || !has_clip(clip)) return;
    // A tree without a layer for the upper body can only play the clip with all of the body, and
    // does so if `full` allows it.
    if (!tree->part("thrU")) {
        if (full) action(clip, start, rate, end_at, 0.1f);
        return;
    }
    Mixer::Part* const thrown = tree->part("thrA");
    thrown->clip = clip;
    tree->seek(thrown, start);
    tree->part("thrT")->rate = rate;
    // Needs a real end_at; -1 doesn't mean the clip's end here as it does in action().
    _thr_left = _thr_len = (end_at - start) / std::max(rate, 0.01f);
}

Vec3 Humanoid::take_root() {
    // Time and way are cleared together, so a later take_root_vel() doesn't divide new metres by
    // old seconds.
    _root_dt = 0;
    return std::exchange(_root_move, {});
}

Vec3 Humanoid::take_root_vel() {
    // Between two steps of the body the last velocity is repeated, as no time has passed to divide
    // by; without an action it becomes zero.
    if (_root_dt > 0.0005f) _root_vel = _root_move / _root_dt;
    else if (act_t < 0) _root_vel = {};
    take_root();
    return _root_vel;
}

void Humanoid::hit_react(std::string_view zone, bool heavy, Vec3 hit_dir) {
    if (!tb || dead) return;
    const Basis body = world_place().basis;
    const auto flat = [](Vec3 v, Vec3 otherwise) { return length(level(v)) < 0.05f ? otherwise : unit(level(v)); };
    // The body faces along its z, so without a direction the push goes backwards, as from a blow
    // in front.
    const Vec3 push = flat(hit_dir, flat(-body.z, {0, 0, -1}));
    pose->hit_away = push;
    pose->hit_k = heavy ? 1.0f : 0.88f;
    pose->hit_stun_t = heavy ? 0.6f : 0.55f;
    if (heavy) pose->stumble(push);

    const float along = dot(push, flat(body.z, {0, 0, -1})), across = dot(push, flat(-body.x, {1, 0, 0}));
    // A push along z means a blow from behind; one more sideways than forward takes the general
    // clip.
    const bool from_behind = std::abs(along) >= std::abs(across) && along > 0.25f;
    if (from_behind && has_clip("mx_hit_back")) action("mx_hit_back", 0, 1.15f, heavy ? 0.28f : 0.26f);
    else if (has_clip("mx_hit_react")) action("mx_hit_react", 0, heavy ? 1.0f : 1.1f, heavy ? 0.48f : 0.43f);
    else if (has_clip("mx_hit_back")) action("mx_hit_back", 0, 1.15f, 0.26f);
    else {
        // Only this last resort looks at the zone.
        tree->part("hitanim")->clip = zone == "head" ? "hit_head_light_c" : heavy ? "hit_body_heavy" : "hit_body_light";
        tree->fire(tree->part("hit"));
    }
}

void Humanoid::flinch(Vec3 hit_dir) {
    if (!pose || dead) return;
    pose->jerk_t = PoseMod::JERKS_FOR;
    pose->jerk_away = hit_dir;
}

bool Humanoid::is_hit_reacting() const {
    return act_clip == "mx_hit_react" || act_clip == "mx_hit_back" || (pose && (pose->hit_k > 0.2f || pose->hit_stun_t > 0));
}

void Humanoid::die(std::string_view clip) {
    action_stop(false);
    if (!tb) return;
    dead = true;
    // Once a clip is found the loop changes nothing more, so the first present name wins.
    for (const char* other : {"death_fall_forward", "death_rifle_front", "pistol_death", "death_shot_back", "hit_by_car"})
        if (!has_clip(clip)) clip = other;
    tree->part("deathanim")->clip = clip;
    tree->choose(tree->part("st"), 1, 0.2f);
}

void Humanoid::revive() {
    dead = false;
    if (tb) tree->choose(tree->part("st"), 0, 0);
}

void Humanoid::set_loco_variant(std::string_view idle, std::string_view walk) {
    if (!tb) return;
    std::vector<Mixer::Point>& points = tree->part("bs_un")->points;
    // An unknown name leaves the row as it is; a row may also have no walk.
    if (has_clip(idle)) points[0].clip = idle;
    if (has_clip(walk) && points.size() > 1) points[1].clip = walk;
}

void Humanoid::set_armed_variant(std::string_view pistol_idle, std::string_view pistol_walk, std::string_view rifle_idle,
                                 std::string_view rifle_walk) {
    if (!tb) return;
    const auto swap = [&](const char* row, std::string_view idle, std::string_view walk) {
        std::vector<Mixer::Point>& points = tree->part(row)->points;
        if (has_clip(idle)) points[0].clip = idle;
        if (has_clip(walk) && points.size() > 1) points[1].clip = walk;
    };
    swap("bs_pi", pistol_idle, pistol_walk);
    swap("bs_ri", rifle_idle, rifle_walk);
}
