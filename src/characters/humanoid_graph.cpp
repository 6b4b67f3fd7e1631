// What a body plays when: gaits that fit the ground, the aim above them, and actions over everything.
//
//   gaits (unarmed, pistol, rifle) or strafing -> aim of the upper body -> flinch -> actions 0 and 1 -> throw -> swimming -> death
#include "characters/humanoid.h"

#include "characters/tb_anim.h"
#include "pose/long_way.h"

#include "platform/print.h"
#include "platform/run.h"
#include "platform/scene.h"

#include <algorithm>
#include <array>

namespace {

constexpr const char* AIM_WALK = "mx_walk";      // forward gait while aiming
constexpr float THROW_W = 0.78f;                 // the throw never owns the chest quite
constexpr float SWIM_REF = 2.2f;                 // m/s at which the crawl plays at its own pace

// m/s of clips that nobody could measure
constexpr float ANY_GAIT = 1.5f, WALK = 1.7f, BACK = 1.37f, SIDE = 1.64f;

// Matches parts of names, so LeftForeArm comes in through "Arm", while hips and legs stay out. The
// break keeps a name that fits two parts from being listed twice.
std::vector<std::string> upper_bones(const Skeleton& skel) {
    std::vector<std::string> names;
    if (skel.bones)
        for (const Bone& bone : *skel.bones)
            for (const char* part : {"Spine", "Neck", "Head", "Shoulder", "Arm", "Hand"})
                if (bone.name.find(part) != std::string::npos) {
                    names.push_back(bone.name);
                    break;
                }
    return names;
}

}  // namespace

float Humanoid::_vref(std::string_view clip, float absent) const {
    const auto found = spd_ref.find(clip);
    return found == spd_ref.end() ? absent : found->second;
}

// Builds the tree from the inside out: last is the result so far, and each layer wraps it, so what
// is added later covers what came before. The _drive methods find the parts by the names given
// here, so a name must be changed in both places.
void Humanoid::_build_graph() {
    tree = bt = skel->add<Mixer>("Tree");
    tree->by_hand = true;
    // The first clip that the body has. If it has none of them, the last name comes back untested,
    // so the most dependable clip belongs at the end.
    const auto first_of = [&](std::initializer_list<const char*> clips) {
        for (const char* clip : clips)
            if (has_clip(clip)) return clip;
        return *(clips.end() - 1);
    };

    const bool brawl = run::flag("--brawlidle"), old = run::flag("--oldidle") || brawl;
    const char* const idle = brawl ? "breathing_idle" : old ? first_of({"mx_idle", "breathing_idle"})
                                                            : first_of({"mx_idle_cool", "mx_idle", "breathing_idle"});
    Mixer::Part* unarmed = has_clip("mx_run") ? _bs_sync("bs_un", idle, {"walk", "mx_run", "mx_sprint"}) : _bs_sync("bs_un", idle, {"walk", "run"});
    const char* const pistol_walk = first_of({"mx_walk", "pistol_walk"});
    const char* const rifle_walk = first_of({"mx_walk", "rifle_walk"});
    Mixer::Part* pistol = _bs_sync("bs_pi", first_of({"zg_pistol_idle", "pistol_idle"}), {pistol_walk, "run"});
    Mixer::Part* rifle = _bs_sync("bs_ri", first_of({"zg_rifle_idle", "rifle_idle"}), {rifle_walk, "rifle_run", "run"});
    // Two blends in a row: the pistol gaits replace the unarmed ones, then the rifle gaits replace
    // whatever that gave. With b_ri at 1 the rifle shows, however far the pistol's weight has
    // still to fall.
    Mixer::Part* const gaits = tree->blend("b_ri", tree->blend("b_pi", tree->pace("ts_bs_un", unarmed), tree->pace("ts_bs_pi", pistol)),
                                           tree->pace("ts_bs_ri", rifle));

    const char* const forward = first_of({AIM_WALK, "walk"});
    // Clips lie at their own speeds in m/s, x to the right and y ahead. The forward clip must stay
    // at index 1, for _drive_strafe and _drive_aim read its speed and name from points[1].
    Mixer::Part* const strafing = tree->field("dir", {{{0, 0}, "rifle_idle"},
                                                      {{0, _vref(forward, _vref("walk", WALK))}, forward},
                                                      {{0, -_vref("pistol_walk_back", BACK)}, "pistol_walk_back"},
                                                      {{-_vref("strafe_walk_l", SIDE), 0}, "strafe_walk_l"},
                                                      {{_vref("strafe_walk_r", SIDE), 0}, "strafe_walk_r"}}, true);
    Mixer::Part* last = tree->blend("mv", gaits, tree->pace("tsB", strafing));

    const std::vector<std::string> upper = upper_bones(*skel);
    // Without these clips there is neither aimL nor thrU, and _drive_aim and _drive_throw leave at
    // once. With them, the last names offered to first_of below are known to exist.
    const bool aims = has_clip("pistol_idle") && has_clip("rifle_aim");
    if (aims) {
        const bool before = LongWay::for_all();
        Mixer::Part* const with_pistol = tree->clip("aimP", before ? first_of({"zg_pistol_aim_idle", "pistol_idle"}) : "pistol_idle");
        Mixer::Part* const with_rifle = tree->clip("aimR", first_of({before ? "zg_rifle_aim_idle" : "mx_rifle_aim_idle", "rifle_aim"}));
        last = tree->blend("aimL", last, tree->blend("aimsel", with_pistol, with_rifle), false, upper);
    }

    const auto add_shot = [&](const char* name, Mixer::Part* over, float fade_in, float fade_out) {
        last = tree->shot(name, last, over);
        last->fade_in = fade_in;
        last->fade_out = fade_out;
    };
    add_shot("hit", tree->clip("hitanim", "hit_body_light"), 0.06f, 0.22f);
    // Two slots, so that a new action can fade in over the one before. act1 lies over act0, which
    // is why _drive_action may cut act0 once act1 covers it.
    add_shot("act0", tree->pace("actts0", tree->clip("actanim0", "breathing_idle")), 0.07f, 0.16f);
    add_shot("act1", tree->pace("actts1", tree->clip("actanim1", "breathing_idle")), 0.07f, 0.16f);
    if (aims) last = tree->blend("thrU", last, tree->pace("thrT", tree->clip("thrA", "rifle_aim")), false, upper);
    if (has_clip("mx_swim") && has_clip("mx_tread_water"))
        last = tree->blend("swB", last, tree->pace("swT", tree->row("swS", {{{0, 0}, "mx_tread_water"}, {{1, 0}, "mx_swim"}}, false)));
    // Death is the other branch of a choice and not one more layer, so no gait, aim or action
    // mixes into it.
    tree->output(tree->choice("st", {last, tree->clip("deathanim", "death_shot_back")}));
}

// A row of gaits by number, not by speed: idle at 0, then 1, 2, 3 for the clips that exist.
// Missing clips are skipped without leaving a hole. _loco keeps their speeds and lengths under the
// same name, from which _drive_gaits turns a speed into a place on the row.
Mixer::Part* Humanoid::_bs_sync(const char* name, std::string_view idle, std::initializer_list<const char*> moving) {
    Gaits& gaits = _loco[name];
    std::vector<Mixer::Point> points{{{0, 0}, std::string(idle)}};
    for (const char* clip : moving) {
        if (!has_clip(clip)) continue;
        // Added before the point is made, since the point's place is the number of rows so far:
        // the first clip lands at 1 and leaves 0 to idle.
        gaits.add(clip, _vref(clip, ANY_GAIT), ap->find(clip)->second->length);
        points.push_back({{float(gaits.rows.size()), 0}, clip, gaits.tc});
    }
    return tree->row(name, std::move(points), true);
}

// One step of the body. The order counts: sm_speed is smoothed before swimming and gaits read it,
// _drive_strafe places the field before _drive_aim looks at it, and the tree advances last, when
// all weights and rates are set.
void Humanoid::_drive(float dt) {
    if (act_t >= 0) _drive_action(dt);
    // At 60 frames a second this closes a sixth of the gap per frame. The clamp keeps a step
    // longer than 0.1 s from shooting past the target.
    sm_speed += (speed - sm_speed) * std::clamp(dt * 10, 0.0f, 1.0f);
    _w_pi = approach(_w_pi, stance == "pistol", dt * 6);
    _w_ri = approach(_w_ri, stance == "rifle", dt * 6);
    _w_dir = approach(_w_dir, strafe, dt * 7);
    tree->part("b_pi")->amount = _w_pi;
    tree->part("b_ri")->amount = _w_ri;
    tree->part("mv")->amount = _w_dir;
    _drive_throw(dt);
    _drive_swim(dt);
    _drive_gaits(dt);
    _drive_strafe();
    _drive_aim();
    pose->set_speed(speed);
    // time_k slows or hastens clips, actions and throws, while the weights above ease in plain dt.
    tree->advance(dt * time_k);
}

// Moves the action on and gathers how far its clip's root has travelled: the curve after the step
// less the curve before it, turned into the world and scaled by root_k. The sums grow until
// somebody takes them.
void Humanoid::_drive_action(float dt) {
    const Vec3 before = _root_at(act_start + act_t * act_rate);
    act_t += dt * time_k;
    _root_dt += dt * time_k;
    _root_move += skel->world_place().basis * (_root_at(act_start + act_t * act_rate) - before) * root_k;
    if (act_clip == "mx_run_to_stop") {
        pose->acro_on = false;
        pose->acro_k = 0;
    }
    if (act_t >= _covers_at && _act_slot == 1) tree->cut(tree->part("act0"));
    // Comes last, because an ended action has no act_clip, and _root_at needs it for the final
    // stretch of the way.
    if (act_t >= act_len) action_stop();
}

// The root curve has 30 samples a second, read with straight lines between them: 0.55 s gives f =
// 16.5, halfway from sample 16 to 17. Times beyond the end stay just short of the last sample, so
// the body is carried no further. Unknown clips and curves of fewer than three samples give no
// movement.
Vec3 Humanoid::_root_at(float clip_time) const {
    const auto found = _info->roots.find(act_clip);
    if (found == _info->roots.end() || found->second.size() < 3) return {};
    const ClipInfo::Curve& curve = found->second;
    const float f = std::clamp(clip_time * 30, 0.0f, float(curve.size()) - 1.001f);
    const size_t k = size_t(f);
    return lerp(curve[k], curve[std::min(k + 1, curve.size() - 1)], f - float(k));
}

void Humanoid::_drive_throw(float dt) {
    Mixer::Part* const layer = tree->part("thrU");
    if (!layer) return;
    layer->amount = 0;
    if (_thr_left < 0) return;
    _thr_left -= dt * time_k;
    const float gone = _thr_len - _thr_left;
    // Rises over the first 0.1 s and falls over the last 0.22 s. A throw shorter than 0.32 s has
    // both slopes overlapping and never reaches THROW_W. When time is up the product is 0, so the
    // layer leaves without a jump.
    layer->amount = THROW_W * smoothstep(0, 0.1f, gone) * (1 - smoothstep(_thr_len - 0.22f, _thr_len, gone));
}

void Humanoid::_drive_swim(float dt) {
    Mixer::Part* const layer = tree->part("swB");
    if (!layer) return;
    // Runs out by itself: swimming goes on only while somebody keeps refilling swim_hold, and
    // fades once it is spent.
    swim_hold -= dt;
    _swim_w = approach(_swim_w, swim_hold > 0, dt * 3.5f);
    _swim_fwd = approach(_swim_fwd, _swim_w > 0 ? std::clamp(sm_speed / 1.2f, 0.0f, 1.0f) : 0, dt * 2);
    layer->amount = _swim_w;
    tree->part("swS")->at.x = _swim_fwd;
    // Treading water keeps its own pace. The full crawl follows the speed within limits: 3.3 m/s
    // would be 1.5 times SWIM_REF and is held to 1.4.
    tree->part("swT")->rate = lerp(1.0f, std::clamp(sm_speed / SWIM_REF, 0.6f, 1.4f), _swim_fwd);
    pose->swimming = _swim_w > 0.05f;
}

void Humanoid::_drive_gaits(float dt) {
    const bool moves = sm_speed > 0.05f;
    // Rows of stances not in use are driven as well, so a change of weapon blends into a gait that
    // already fits the speed.
    for (auto& [name, gaits] : _loco) {
        const Gaits::Fit gait = moves ? gaits.fit(sm_speed) : Gaits::Fit{};
        float& at = tree->part(name)->at.x;
        at = approach(at, gait.at, dt * 8);      // a new gait takes a few frames, however suddenly the body changes its speed
        tree->part("ts_" + name)->rate = gait.rate;
        static const bool told = run::env_set("ZG_LOCODBG");
        if (!told || !moves || name != "bs_un" || scene::frames() % 20) continue;
        std::string rows;
        for (const Gaits::Row& row : gaits.rows) rows += format("[%s %.2f %.2f]", row.clip.c_str(), double(row.speed), double(row.length));
        say("LOCODBG %s s=%.2f pos=%.2f rate=%.2f rows=%s", kind.c_str(), double(sm_speed), double(gait.at), double(gait.rate), rows.c_str());
    }
}

void Humanoid::_drive_strafe() {
    Mixer::Part *const field = tree->part("dir"), *const pace = tree->part("tsB");
    const float m = length(move_local);
    field->at = {};
    pace->rate = 1;
    if (m <= 0.1f) return;
    const Vec2 way = move_local / m;
    // The speed of the clip nearest to the direction: ahead or back within about 45 degrees,
    // otherwise sideways.
    const float ref = way.y > 0.7f ? field->points[1].at.y : way.y < -0.7f ? _vref("pistol_walk_back", BACK) : _vref("strafe_walk_r", SIDE);
    // The distance from the middle is kept between half of ref and ref, and the pace makes up the
    // rest. With ref 1.64, a speed of 2 stays at 1.64 and plays 1.22 times as fast; a speed of 0.5
    // sits at 0.82 and plays at half pace.
    field->at = way * (ref * std::min(1.0f, std::max(m, 0.5f * ref) / ref));
    pace->rate = std::clamp(m / ref, 0.5f, 1.6f);
}

// The aim clip lets go of a long gun while its holder walks straight ahead: the walk carries it.
void Humanoid::_drive_aim() {
    Mixer::Part* const layer = tree->part("aimL");
    if (!layer) return;
    const bool pistol = pose->weapon == "pistol";
    const Mixer::Part& field = *tree->part("dir");
    aim_fwd_k = 0;
    // Three shares multiplied: how far ahead, how much strafing counts, how little goes sideways.
    // Straight ahead at full strafing weight gives 1 and the aim clip vanishes; half the side
    // speed on top halves that. Bodies whose forward clip is the plain "walk" keep the aim clip
    // whole.
    if (!pistol && field.points[1].clip != "walk")
        aim_fwd_k = std::clamp(field.at.y / std::max(0.1f, field.points[1].at.y), 0.0f, 1.0f) * _w_dir *
                    std::clamp(1 - std::abs(field.at.x) / std::max(0.1f, _vref("strafe_walk_r", SIDE)), 0.0f, 1.0f);
    layer->amount = pose->mocap_w * (1 - aim_fwd_k);
    tree->part("aimsel")->amount = pistol ? 0 : 1;
}
