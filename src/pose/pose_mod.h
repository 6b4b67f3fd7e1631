#pragma once
#include "platform/files.h"
#include "platform/skeleton.h"

#include <map>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

class Humanoid;
class LongWay;
struct Curl;
struct Recoil;

// Corrects a body's pose after its clips have moved it: hands go to the gun, the wheel or the bars, the chest turns to
// the aim, knees and necks stay within what a person can do. Each Humanoid has one, `hum->pose`.
//
// Others drive it by setting members each frame. The order of the corrections is in PoseMod::_frame (pose_mod.cpp);
// each has a room of its own beside it. With `active = false` it corrects nothing.
class PoseMod : public Modifier {
public:
    static constexpr float YAW_LIM = 1.4f;       // rad: as far as the chest turns to the aim; beyond that the feet must

    Humanoid* hum = nullptr;

    // In hand. Humanoid::set_weapon writes these.
    std::string weapon = "none";                 // how it is held: pistol, smg, rifle, shotgun, bat, grenade, molotov, phone
    Handle<Node> held, held2;                    // held2: the second pistol
    bool dual = false;                           // a pistol in each hand

    // Aiming and shooting
    Vec3 aim_dir{0, 0, -1}, aim_point = NOWHERE; // NOWHERE: aims at nothing
    float aim_w = 0;                             // 0 to 1
    void raise_gun();                            // for a shot: however low it was held, its barrel is on the target at once
    float kick = 0, shoulder = 0;                // recoil: each shot adds, the shooter lets it fade
    float kick_roll = 1;                         // -1 or 1: to which side the gun rolls
    float wall_k = 0;                            // 0 to 1: how near a wall is before the gun
    float mocap_w = 0;                           // read: how much the aim clip owns the upper body
    struct Feel { float slide = 0.05f, flip = 12, roll = 3; } feel;  // m, degrees, degrees

    // Weapon changes
    float draw_k = 0, holster_k = 0;             // 1 down to 0
    float reload_k = -1;                         // 0 to 1; -1: not reloading
    float inspect_k = 0, inspect_t = 0;          // weight; s

    // Blows and throws
    float swing = 0;                             // 0 to 1 along the swing
    std::string bat_move = "fore";               // fore, back, low, heavy
    bool mocap_throw = false;                    // a clip throws
    float throw_release = 0.34f / 0.82f;         // of `swing`: there it leaves the hand
    Vec3 throw_socket = NOWHERE;                 // read: where the thrown thing is

    // Sitting and riding
    bool sitting = false, passenger = false;
    bool at_bar = false;                         // stands and runs below a glider, his hands on its bar
    float sit_k = 1;                             // 0 to 1: how far it sits
    float riding = 0;                            // below 1 while mounting, 1 on the saddle
    float recline = 0, ride_lean = 0, ride_torso_lean = 0.36f;       // rad
    float ride_knee_out = 0.45f;
    std::vector<Vec3> car_foot_targets, car_hand_targets, car_bar_centres;       // left and right, in the world; or empty
    bool door_duck = false;                      // ducks through a car door
    Vec3 door_hand = NOWHERE;                    // on the edge of the roof
    float stance_max = 0;                        // m

    // In water and air
    bool swimming = false, airborne = false;
    float skydiving = 0, canopy = 0, sd_lay = 0; // 0 to 1; sd_lay: lies in the air, shooting

    // A clip owns the whole body: vaults, rolls, falls
    bool acro_on = false;
    float acro_k = 0;                            // follows it, 0 to 1
    bool leaps = false;                          // ... or none does, for he has jumped

    // Struck
    float hit_k = 0, hit_stun_t = 0;             // fade here; hit_stun_t: s
    Vec3 hit_away{0, 0, -1};
    void stumble(Vec3 way);                      // a step back after a heavy blow; a new one forgets the last
    bool stumbles() const { return stumble_k > 0.05f; }
    float stumble_k = 0, stumble_age = 0;        // fades here, and 0 ends it; s
    Vec3 stumble_dir{0, 0, -1};
    static constexpr float JERKS_FOR = 0.3f;     // s
    float jerk_t = 0;                            // s left: struck, but he goes on with what he does
    Vec3 jerk_away;
    bool dazed = false;                          // his own blow still holds him: ped_harm.cpp

    // Behind cover
    float peek_k = 0, peek_clear_y = 0;          // 0 to 1; m in the world
    Vec3 peek_dir{0, 0, -1};
    bool peek_around = false;                    // past its side, not over it

    // What people do in the street
    std::string act;                             // hands_up, cower, film, smoke ... or none
    float act_w = 0, act_ph = 0;                 // weight; a phase of its own, 0 to 10
    Handle<Node> act_prop;
    float zombie = 0, zombie_ph = 0;

    // Gait and measures
    float speed = 0;                             // m/s
    void set_speed(float over_ground);           // every frame; remembers a run through a sudden stop
    float t = 0;                                 // s since it began
    static bool diagnosed();                     // ZG_POSE_DIAG
    std::map<std::string, float, std::less<>> diag;                  // then: how well hands and gun meet
    bool measure_on = false;
    Vec3 legs_w;                                 // m between ankles, knees, hips
    struct { std::string physical; bool one_handed = false; float radius = 0; std::vector<std::string> unreachable; } weapon_contact_diagnostics;
    Json joint_report() const;                   // degrees; also which joints are beyond what a person can do

    void setup(Skeleton* skeleton);              // once, by the body
    void modify(Skeleton& skeleton, float dt) override;
    bool pass(float dt) override;
    void start_switch(Node* previous);           // carries what was in hand to the hip or the back
    Node* in_hand() const;                       // what one sees there: `held`, or what he still puts away for it
    void keep_in_hand();                         // while something else moves the body
    void _stop_follow_root();                    // while he stops out of a run: brings his owner back to where his feet stand
    Vec3 bore_dir() const;                       // along the barrel of the held gun

    // Bones, by names without the rig's prefix: "Head", "LeftHandIndex1". Also for others, at any time.
    int _bone(std::string_view name) const;      // -1 without it
    Vec3 _wpos(std::string_view bone) const { return _wpos(_bone(bone)); }       // in the world
    Vec3 _to_skel(Vec3 world_dir) const;         // a unit vector in the skeleton's space
    void _aim(std::string_view bone, std::string_view child, Vec3 dir, float w, Vec3 twist_up = {}) {
        _aim(_bone(bone), _bone(child), dir, w, twist_up);
    }
    void _rot_local(std::string_view bone, Vec3 axis, float angle) { _rot_local(_bone(bone), axis, angle); }
    void _ik(std::string_view upper, std::string_view lower, std::string_view end, Vec3 target, Vec3 pole, float w, float reach = 0.94f) {
        _ik(_bone(upper), _bone(lower), _bone(end), target, pole, w, reach);
    }

    // The same by number, as the corrections themselves use them. -1 is a bone that the rig lacks: nothing happens.
    Vec3 _wpos(int bone) const;
    void _aim(int bone, int child, Vec3 dir, float w, Vec3 twist_up = {});       // dir: in the skeleton's space
    void _rot_local(int bone, Vec3 axis, float angle);                           // about an axis in the skeleton's space
    void _ik(int upper, int lower, int end, Vec3 target, Vec3 pole, float w, float reach = 0.94f);    // target, pole: in the world

    std::unordered_map<int, Vec3> _ik_pole_mem;                                  // by the upper bone: where the limb bent last, seen from the body

    std::shared_ptr<LongWay> long_way;           // how he holds a gun if not the short way; null until he does

private:
    friend class LongWay;
    enum Finger { THUMB, INDEX, MIDDLE, RING, PINKY, FINGERS };
    struct Side {                                // one arm and one leg
        std::string_view name;                   // "Left", "Right"
        float left;                              // 1, and -1 on the right
        int shoulder, arm, fore, hand, finger[FINGERS][4];       // knuckle to tip
        int up_leg, leg, foot, toe;
    };
    Side _left, _right;
    int _hips = -1, _spine = -1, _spine1 = -1, _spine2 = -1, _neck = -1, _head = -1, _head_top = -1, _socket = -1;
    Skeleton* _skel = nullptr;
    struct TextHash {
        using is_transparent = void;
        size_t operator()(std::string_view text) const { return std::hash<std::string_view>()(text); }
    };
    std::unordered_map<std::string, int, TextHash, std::equal_to<>> b;           // bone by plain name
    Side _side(std::string_view name) const;

    // The frame: pose_mod.cpp, start reading at _frame
    void _frame(float dt);
    void _count_shot(float dt);
    bool _in_stunt() const;                      // a clip owns the body,
    void _blend_with_stunt(float dt);            // and here in part
    bool _arms_are_free() const;
    void _keep_hold();
    void _decay(float dt), _measure();
    bool _holds_gun() const, _clip_aims() const, _arms_act() const;
    float _aimed() const;                        // 0 to 1
    Basis _body() const;                         // of the person: x its left, y up, z forward
    void _point(int bone, int child, Vec3 way, float w = 1) { _aim(bone, child, _to_skel(way), w); }      // in the world
    void _turn(int bone, Vec3 axis, float angle) { _rot_local(bone, _to_skel(axis), angle); }            // in the world
    Quat _turn_of(int bone) const;               // in the skeleton's space
    void _set_turn(int bone, Quat global);
    float _dt = 0;                               // s of this frame on the true clock: aims follow the mouse in slow motion too
    float fire_t = -1, _kick_prev = 0;           // s since the last shot; -1 before the first
    int _turns = 0;                              // how often anything was turned: who limits joints stops when nothing moves
    float _wish = 0;                             // m/s
    bool _late_gun = false;

    // Limbs: limbs.cpp
    Vec3 _t565_elbow_anat(int upper) const;
    bool _t565_elbow_ok(int upper, Vec3 pn, Vec3 dn) const;
    using FingerPose = std::vector<std::pair<int, Quat>>;
    const FingerPose& _finger_pose(std::string_view clip, const Side& side);
    void _set_fingers(std::string_view clip, const Side& side, float w);
    void _orient_hand(const Side& side, Vec3 f, Vec3 th, float w = 1);           // fingers and thumb point there
    void _weapon_orient_palm(const Side& side, Vec3 forward, Vec3 row);          // row: from the little finger to the index
    void _turn_hand(const Side& side, Vec3 across, Vec3 forward, Vec3 wanted_across, float w);
    std::map<std::string, FingerPose, std::less<>> _fingers;

    // What joints can do: joints.cpp
    void _sanitize_body();
    float _flexion(int a, int b, int c) const;
    Vec3 _shaft(int upper, int lower) const;
    Transform _at_rest(int bone) const;          // as the body was built, in the skeleton's space
    float _abs_twist(int upper, int lower, bool rest) const, _rel_twist(int upper, int lower) const;
    void _share_twist(int upper, int lower, float amount), _spread_twist(int upper, int lower, float most);
    void _hard_clamp_twist(int upper, int lower, float most);
    void _spread_arm_chain(const Side& side);
    void _clamp_flexion(int a, int b, int c, float low, float high);
    void _clamp_spine(), _clamp_neck(), _loco_head_stab();
    Json _collect_violations() const;
    mutable std::unordered_map<int, float> _rest_twists;                         // by the lower bone

    // The body below everything else: body_pose.cpp, seats.cpp
    void _body_mods(float dt);
    void _cap_lean(Vec3 fw, Vec3 bu), _narrow_gait(Vec3 up);
    void _air_pose(), _t572_upright_torso(bool head_only = false), _t572_posture(Vec3 fw, float w), _level_aim_head();     // posture.cpp
    void _tb_pose(Vec3 fw, Vec3 rt, Vec3 up), _single_arms(Vec3 fw, Vec3 rt, Vec3 up);
    void _phone_pose(Vec3 fw, Vec3 rt, Vec3 up), _punch(Vec3 fw, Vec3 rt, Vec3 up), _shamble(Vec3 fw, Vec3 rt, Vec3 up);
    void _act_pose(), _place_act_prop();         // acts.cpp
    void _throw_pose();                          // throws.cpp
    void _ride_pose(Vec3 fw, Vec3 rt, Vec3 up), _seat_pose(Vec3 fw, Vec3 rt, Vec3 up);
    void _ride_bar_grip(const Side& side, size_t index), _orient_ride_foot(const Side& side);

    // Hands on the steering wheel: wheel.cpp
    void _t562_wheel_reseat(), _grip_rim(const Side& side), _t566_reach_lean(Vec3 forward);
    float _t566_reach_gap() const, _arm_length(const Side& side) const;          // m
    Vec3 _t565_wheel_fit(const Side& side, Vec3 target, Vec3 forward) const;

    // Struck: hits.cpp
    bool _hit_falls() const, _hit_owns() const, _on_the_floor() const;
    void _hit_lean_ik(float dt), _jerk();
    void _hit_neck_clamp(), _hit_arms_ik();
    void _bind_clamp(int parent, int child, int tip, float swing_most, float twist_most, std::initializer_list<int> bones);
    float _hit_lean = 0, _braced = 0;            // 0 to 1: how much chest and arms heed it

    // Feet on the ground: feet.cpp
    void _curb_feet(float dt), _stumble_step_ik();
    void _loco_plant_ik(float dt), _let_feet_go(float dt), _draw_up_legs(), _land_on_feet();
    float _kerb_lift[2] = {};                    // m
    struct { Vec3 feet[2]; const Side* steps = nullptr; } _stumble;  // where they were when it began, and which one steps
    Vec3 _feet_were[2]{NOWHERE, NOWHERE};        // seen from him, until a stumble has let go of them
    void _feet_catch_up(float dt);
    void _hips_world_shift(Vec3 by);
    float _jumps = 0;                            // 0 to 1
    void _t558_leg_ik(const Side& side, Vec3 target);
    struct Plant {                               // one foot
        Vec3 at, slid, clip_was;                 // where the ball stands; what the clip slid since; where the clip had it
        float lift = 0;                          // m
        bool down = false, dragged = false;
    } _plants[2];
    Vec3 _body_was;
    float _toe_rest = 0.022f;                    // m above the floor, of the model

    // A run that ends at once: run_to_stop.cpp
    void _stop_hold_bones(float dt), _stop_let_go(float dt), _stop_plant_ik(), _stop_forget(), _stop_upright_ik();
    std::vector<std::pair<int, Transform>> _stop_hold;
    float _stop_gone = 0;                        // s since they were let go
    Vec3 _stop_plant[2]{NOWHERE, NOWHERE};

    // The gun: gun_hold.cpp, gun_hands.cpp, recoil.cpp
    struct Hold;                                 // what one frame of it works out
    void _c436_tb_gun();
    Hold _take_up(const Node& gun);
    void _steady(Hold& hold);                    // nothing in hand jumps
    Handle<Node> _steadied;                      // the gun that was held in the last frame,
    Transform _gun_was;                          // where, seen from the body,
    Vec3 _left_was;                              // the left wrist, seen from the gun,
    float _aim_yaw = 0;                          // and to which side of the body it aimed
    float _covered = 0;                          // 0 to 1: something else that he does hides the aim clip
    float _raised = 0;                           // 0 to 1: a shot has brought it up, and the aim clip still has to come
    bool _comes_up = false;                      // ... in this very moment
    void _turn_torso(Hold& hold);
    void _lower_gun(Hold& hold), _gun_from_clip(Hold& hold), _kick_gun(Hold& hold), _tilt_gun(Hold& hold), _inspect_gun(Hold& hold);
    void _face_target(const Hold& hold), _hold_head(const Hold& hold), _tell_hold(const Hold& hold), _say_hold(const Hold& hold) const;
    void _c436_ik(int upper, int lower, int end, Vec3 target, Vec3 pole, float w);
    void _hold_arms(Hold& hold), _take_grip(const Hold& hold), _left_at_work(Hold& hold), _turn_left_hand(const Hold& hold), _second_pistol(const Hold& hold), _close_on_gun(const Hold& hold);
    Vec3 _elbow_pole(const Hold& hold, Vec3 hangs, Vec3 clip, float lower) const;
    Vec3 _left_wrist(const Hold& hold), _reloading_hand(const Hold& hold, Vec3 support) const;
    const Recoil* _recoil_take() const;
    void _recoil_spine(const Recoil& recoil);
    Transform _recoil_hand(const Recoil& recoil) const;
    float _recoil_k() const;
    std::pair<float, float> _head_tilt(Vec3 f) const;                            // roll, pitch
    void _limit_head(Vec3 f, float max_roll, float max_pitch, float w);
    struct Feet { struct { Vec3 at, knee; Quat turn; } of[2]; bool known = false; };
    Feet _feet_capture() const;
    void _feet_restore(const Feet& feet);

    // Arms and fingers: arms.cpp, hands.cpp
    void _t694_unwrap(const Side& side);
    void _t696_spread_forearm(const Side& side), _t696_spread_both();
    void _t721_relaxed_idle_arms(float dt);
    float _arms_hang = 1;                        // 0 to 1
    void _t694_curl(const Side& side, const Curl& curl, float w);
    Transform _t693_pistol_isosceles(const Hold& hold, Vec3 wrist) const;
    Vec3 _t694_ready_reach(const Hold& hold, Vec3 way, Vec3 base, float reach);
    Vec2 _ready_turn;                            // how far a gun carried low turns left and down
    void _weapon_fingers(const Side& side, Vec3 palm_in, bool trigger, bool foreend = false);
    void _pull_trigger(const Side& side, const Transform& gun, Vec3 trigger);
    void _ws_hands_final(), _ws_fist(const Side& side), _ws_relax(const Side& side), _ws_reset_fingers(const Side& side), _ws_pistol_hands(Node* gun);

    // Behind cover, and through doors: cover.cpp
    void _duck_through_door(), _peek_from_cover(), _gun_over_cover();

    // Bats and blades: melee_hold.cpp
    void _hold_bat(bool clip);                   // clip: one moves the arms
    Vec3 _weapon_shaft_elbow_pole(Vec3 wrist, Vec3 shaft, Vec3 preferred) const;
    void _melee_support();                       // once more, after what a blow has done to the arms
    Transform _hilt_in(const Side& side, float radius, Vec3 shaft) const;
    void _close_round(const Side& side, const Transform& weapon, float radius, float at);

    // Things in hand: held_props.cpp, holster.cpp
    Transform _hand_xf() const;
    void _attach();
    bool _m195_attack() const;                   // a clip strikes
    void _holster_visual();
    Transform _carried(const Node& item, Vec3 fw, Vec3 rt) const;                // where it hangs on the body
    Transform _half_carried(const Node& item, const Transform& in_hand, Vec3 fw, Vec3 rt) const;
    Transform _right_hand() const;               // in the world
    void _show_next();
    Handle<Node> stow;                           // on its way to the hip or the back
    struct Hands { Transform right, grip; Vec3 left; } _hands, _hands_were;      // now, and before the switch, seen from the body; grip: the thing, seen from the right hand
    bool _fetches = false;                       // the new one isn't seen yet
};
