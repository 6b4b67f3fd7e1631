// The order in which a pose is corrected, and how a bone is turned.
#include "pose/long_way.h"

#include "characters/humanoid.h"
#include "characters/retarget.h"

#include "platform/run.h"
#include "platform/scene.h"

#include <algorithm>

// Runs the corrections laid over a body's clips each frame. setup looks every bone up once by its
// plain name and keeps the numbers, which all later steps rely on. pass moves timers and fading
// weights on, and modify then changes the pose by them, ending with the measures. _frame picks one
// of several routes: a stunt clip in full, a stunt clip in part, a dead body, or the whole chain
// of corrections. All of them turn bones through _set_turn, which works from the current pose, so
// later steps build on earlier ones.
void PoseMod::setup(Skeleton* skeleton) {
    _skel = skeleton;
    if (skeleton->bones)
        for (size_t i = 0; i < skeleton->bones->size(); ++i) b[Retarget::strip((*skeleton->bones)[i].name)] = int(i);
    _left = _side("Left");
    _right = _side("Right");
    _hips = _bone("Hips");
    _spine = _bone("Spine");
    _spine1 = _bone("Spine1");
    _spine2 = _bone("Spine2");
    _neck = _bone("Neck");
    _head = _bone("Head");
    _head_top = _bone("HeadTop_End");
    _socket = _bone("WeaponSocket");
}

// A bone that the rig lacks comes out as -1, which the turning functions take as nothing to do.
PoseMod::Side PoseMod::_side(std::string_view name) const {
    const auto of = [&](const char* part) { return _bone(std::string(name) + part); };
    Side side{name, name == "Left" ? 1.0f : -1.0f, of("Shoulder"), of("Arm"), of("ForeArm"), of("Hand"), {},
              of("UpLeg"), of("Leg"), of("Foot"), of("ToeBase")};
    constexpr const char* NAMES[FINGERS] = {"HandThumb", "HandIndex", "HandMiddle", "HandRing", "HandPinky"};
    // Joints count from 1 in the rig but from 0 here: for "Left", finger 1 and joint 0 look up
    // "LeftHandIndex1".
    for (int finger = 0; finger < FINGERS; ++finger)
        for (int joint = 0; joint < 4; ++joint) side.finger[finger][joint] = of((NAMES[finger] + std::to_string(joint + 1)).c_str());
    return side;
}

// A clip that owns the whole body also keeps what a blow has begun. Whoever throws or puts something away is waited for:
// it leaves his hand, or vanishes, in the middle of it.
bool PoseMod::pass(float dt) {
    t += dt;
    _show_next();
    _count_shot(dt);
    // The rate is 14 going in and 5 coming out, so a clip takes the body faster than it gives it
    // back.
    acro_k = approach(acro_k, acro_on && !sitting, dt * (acro_on ? 14 : 5));
    jerk_t = std::max(0.0f, jerk_t - dt);
    _raised = approach(_raised, 0, 8 * dt);
    if (!_in_stunt()) {
        _decay(dt);
        // During a stunt this weight isn't touched and keeps its last value.
        mocap_w = _holds_gun() && held && held.get()->visible && _clip_aims() ? _aimed() * (1 - _raised) : 0;
    }
    return swing > 0 || stow;
}

bool PoseMod::diagnosed() {
    static const bool asked = run::env_set("ZG_POSE_DIAG");
    return asked;
}

// A run to stop is exempt: even with acro_k above 0 it goes through the full chain in _frame,
// where the _stop_ steps are.
bool PoseMod::_in_stunt() const { return acro_k > 0 && hum->act_clip != "mx_run_to_stop"; }

void PoseMod::modify(Skeleton&, float dt) {
    // Divides the slow motion out again: 0.004 s at a time scale of 0.25 gives 0.016 s. The floor
    // keeps a halted clock from dividing by zero.
    _dt = dt / std::max(scene::time_scale, 0.0001f);
    _show_next();
    _frame(dt);
    _holster_visual();
    _feet_catch_up(dt);
    _measure();
}

void PoseMod::_frame(float dt) {
    if (Node* const second = held2.get()) second->visible = false;           // until a hand holds it
    if (b.empty()) return;

    if (_in_stunt() && _hit_falls()) _hit_neck_clamp();
    if (_in_stunt()) _arms_hang = 0, _braced = approach(_braced, _hit_falls(), 8 * dt), _hit_arms_ik();
    if (_in_stunt() && acro_k >= 0.999f) return _jerk(), _draw_up_legs(), _land_on_feet(), _keep_hold();
    if (_in_stunt()) return _blend_with_stunt(dt);
    if (hum->dead && !sitting) return keep_in_hand();   // falls and lies as the clip says

    const Node* const item = held.get();
    // Must be set before the body corrections. While it stands, joint limits and forearm spreading
    // are passed over below; the exchange further down reads and clears it.
    _late_gun = item && item->visible && _holds_gun() && _neck >= 0 && _right.hand >= 0;      // its hold comes last, on top of everything else
    _body_mods(dt);
    _curb_feet(dt);
    _duck_through_door();
    _peek_from_cover();
    _hit_lean_ik(dt), _jerk();
    // Asked once and kept, so that the bracing and both neck clamps of this frame agree.
    const bool struck = _hit_owns();
    _braced = approach(_braced, struck, 8 * dt);
    if (struck) _hit_neck_clamp();
    _hit_arms_ik();
    _stumble_step_ik();
    if (!_late_gun) {
        _sanitize_body();
        _t696_spread_both();
    }
    if (struck) _hit_neck_clamp();
    _stop_hold_bones(dt), _stop_upright_ik();
    _loco_plant_ik(dt);
    _stop_plant_ik(), _stop_upright_ik();
    _t721_relaxed_idle_arms(dt);
    const bool armed = std::exchange(_late_gun, false), the_long_way = armed && (!hum->tb || LongWay::for_all());
    if (armed && !the_long_way) _c436_tb_gun(), _gun_over_cover();
    // Made on first need and then kept, so from then on each full frame without it must tell it to
    // let go.
    if (the_long_way && !long_way) long_way = std::make_shared<LongWay>(*this);
    if (the_long_way) long_way->_take_hold();
    else if (long_way) long_way->_let_go();
    if (!armed && weapon == "bat" && !sitting && riding <= 0 && !swimming) _melee_support();
    else if (!armed) _attach();                  // what he holds follows his hand
    _ws_hands_final();
    _t562_wheel_reseat();
}

// The clip's pose comes back over ours by as much as the clip still owns the body.
void PoseMod::_blend_with_stunt(float dt) {
    // Shared by all bodies, so its contents hold only within this call, and bodies must be blended
    // one after another.
    static std::vector<Quat> clip;               // its memory is kept from one body to the next
    clip.clear();
    const int bones = int(_skel->bones->size());
    for (int bone = 0; bone < bones; ++bone) clip.push_back(_skel->pose(bone).rotation);
    _late_gun = _arms_are_free();
    _body_mods(dt);
    _late_gun = false;
    for (int bone = 0; bone < bones; ++bone) {
        BonePose pose = _skel->pose(bone);
        // Bones that no correction has turned are left alone. For the others only the rotation is
        // blended: at acro_k 0.75 a quarter of our correction remains.
        if (pose.rotation == clip[size_t(bone)]) continue;
        pose.rotation = slerp(pose.rotation, clip[size_t(bone)], acro_k);
        _skel->set_pose(bone, pose);
    }
    _sanitize_body();
    _t696_spread_both();
    if (somewhere(_feet_were[0])) _plants[0] = _plants[1] = {};      // they come by themselves
    _let_feet_go(dt);
    _draw_up_legs(), _land_on_feet();
    _keep_hold();
}

// No clip shows a jump, so both hands stay on the gun.
bool PoseMod::_arms_are_free() const {
    const Node* const item = held.get();
    // acro_on drops before acro_k has faded, so the hands can already be back on the gun while the
    // clip still runs out.
    return item && item->visible && _holds_gun() && hum->tb && hum->act_t < 0 && (leaps || !acro_on) && sd_lay <= 0.01f && !hum->dead && !LongWay::for_all();
}

void PoseMod::_keep_hold() {
    if (_arms_are_free()) _c436_tb_gun();
    else keep_in_hand();
}

// In a stunt the gun simply stays in the hand.
void PoseMod::keep_in_hand() {
    Node* const item = held.get();
    if (!item || !item->visible || _right.hand < 0) return;
    if (_holds_gun()) item->set_world(_hand_xf());
    else if (weapon == "bat") _hold_bat(true);
    else _attach();
}

// A rise of the recoil is a shot.
void PoseMod::_count_shot(float dt) {
    // The margin passes over small rises: 0.30 to 0.33 is no shot, 0.30 to 0.80 is one. Several
    // shots within one frame count as one.
    if (kick > _kick_prev + 0.05f) fire_t = 0;
    _kick_prev = kick;
    if (fire_t >= 0) fire_t += dt;
}

void PoseMod::_decay(float dt) {
    hit_k = approach(hit_k, 0, 1.45f * dt);
    hit_stun_t = std::max(0.0f, hit_stun_t - dt);
    // Reads stumble_k before the next line fades it. Once that is at 0.05 or less, the age starts
    // again from 0.
    stumble_age = stumbles() ? stumble_age + dt : 0;
    stumble_k = approach(stumble_k, 0, 1.55f * dt);
    _wish = approach(_wish, speed, 8 * dt);
}

void PoseMod::_measure() {
    if (!measure_on || _left.foot < 0) return;
    const Vec3 across = unit(_body().x);
    // Only the distance along the body's side axis counts: feet 0.5 m apart in stride and 0.2 m
    // sideways give 0.2.
    const auto apart = [&](int left, int right) { return std::abs(dot(_wpos(left) - _wpos(right), across)); };
    legs_w = {apart(_left.foot, _right.foot), apart(_left.leg, _right.leg), apart(_left.up_leg, _right.up_leg)};
}

// The wish keeps a run's speed through a sudden stop, and then runs down.
void PoseMod::set_speed(float over_ground) {
    // From 5 m/s straight to 0 neither branch applies and the wish stays at 5 for _decay to lower.
    // From 5 to 1 it becomes 1 at once.
    if (over_ground > 2.5f) _wish = std::max(_wish, over_ground);
    else if (over_ground > 0.001f) _wish = over_ground;
    speed = over_ground;
}

Basis PoseMod::_body() const { return hum->world_place().basis; }

int PoseMod::_bone(std::string_view name) const {
    const auto found = b.find(name);
    return found == b.end() ? -1 : found->second;
}

Vec3 PoseMod::_wpos(int bone) const {
    const Transform at = _skel->world_place();
    // For a missing bone the skeleton's own origin is returned, so test the number first where
    // that would mislead.
    return bone < 0 ? at.origin : at * _skel->global(bone).origin;
}

Vec3 PoseMod::_to_skel(Vec3 world_dir) const {
    const Basis at = _skel->world_place().basis;         // evenly scaled
    // Dot products with the axes undo the rotation only because the scale is even; unit then
    // removes the scale.
    return unit(Vec3{dot(at.x, world_dir), dot(at.y, world_dir), dot(at.z, world_dir)});
}

Quat PoseMod::_turn_of(int bone) const { return quat(_skel->global(bone).basis); }

void PoseMod::_set_turn(int bone, Quat global) {
    const int parent = (*_skel->bones)[size_t(bone)].parent;
    BonePose pose = _skel->pose(bone);
    // A pose is stored relative to the parent, so the parent's turn is taken out first. Turn
    // parents before children, or the child is carried off again. The bone must exist.
    pose.rotation = parent < 0 ? unit(global) : unit(inverse(_turn_of(parent)) * global);
    _skel->set_pose(bone, pose);
}

void PoseMod::_aim(int bone, int child, Vec3 dir, float w, Vec3 twist_up) {
    if (bone < 0 || child < 0 || w <= 0.001f || dir == Vec3{}) return;
    const Transform at = _skel->global(bone);
    const Vec3 axis = unit(dir);
    const float k = std::min(w, 1.0f);
    // Takes the shortest way from where the child lies now, in proportion to the weight: 90
    // degrees off at 0.5 turns it by 45.
    Quat turned = slerp({}, shortest_turn(unit(_skel->global(child).origin - at.origin), axis), k) * quat(at.basis);
    if (length(twist_up) > 0.05f) {
        // Rolls the bone about its new direction until its y axis leans to twist_up. Only the
        // parts across that direction matter; if either is nearly nothing, the roll is undefined
        // and left out.
        const Vec3 up = turned * Vec3{0, 1, 0}, want = twist_up - axis * dot(twist_up, axis), have = up - axis * dot(up, axis);
        if (length(want) > 0.05f && length(have) > 0.05f) turned = slerp({}, shortest_turn(unit(have), unit(want)), k) * turned;
    }
    _set_turn(bone, turned);
}

void PoseMod::_rot_local(int bone, Vec3 axis, float angle) {
    ++_turns;
    // Multiplying from the left makes the axis the skeleton's, not the bone's own. A zero axis has
    // no direction and turns nothing.
    if (bone >= 0 && axis != Vec3{}) _set_turn(bone, turn_about(unit(axis), angle) * _turn_of(bone));
}
