#pragma once
#include "pose/gun_hold.h"

#include <map>
#include <memory>
#include <string>

// The long way to bring a gun into two hands: for the single model "female", and with ZG_NO_T689 set for everybody. Each step
// corrects the pose that the ones before it left; LongWay::_take_hold has their order. What players see is the short way,
// PoseMod::_c436_tb_gun.
class LongWay {
public:
    explicit LongWay(PoseMod& pose);
    static bool for_all();                       // ZG_NO_T689

    void _tb_gun();                              // chest, gun and head, for those whom clips move: long_hold.cpp
    void _take_hold();                           // all others: long_way.cpp
    void _let_go();                              // no gun is held, or not this way

    // How deep hands, elbows and gun are in the own body: long_clearance.cpp
    struct Clips {
        float max_pen = 0;                       // m, the deepest
        std::string_view point, capsule;         // which: "stock" in the "head"
        std::map<std::string_view, float> by;    // elbow_L, elbow_R, hand_L, hand_R, gun, muzzle
        bool in(std::string_view part) const { return max_pen > 0 && capsule == part; }
    };
    Clips self_clip_report() const;

    // Where hands and gun were at the end of the last frame; m
    Vec3 grip_pos(std::string_view name) const;  // "LeftHand", "__gun"; NOWHERE without
    Json grip_report() const;

    // With ZG_POSE_DIAG and ZG_T687_DIAG: how well he held it. Null until told.
    std::shared_ptr<Json> t687_metrics, _t543_rg, _t543_end;         // the aimed hold; the grip at a run; the end of a frame

private:
    using Side = PoseMod::Side;
    using Hold = PoseMod::Hold;
    struct Gun {
        Transform place;
        Vec3 x, y, z;                            // to its left, its top, its muzzle
        Vec3 operator*(Vec3 in_gun) const { return place * in_gun; }
    };
    struct Palm {                                // where and how the left palm lies on something
        Vec3 at, forward, row, inside;           // row: little finger to index; inside: where the fingers close
        bool foreend;
    };

    PoseMod& p;
    const Side &left, &right;
    Vec3 fw, rt;                                 // level, of the body

    Vec3 at(int bone) const { return p._wpos(bone); }
    Vec3 palm_of(const Side& side) const { return at(side.finger[PoseMod::MIDDLE][0]); }
    float arm_of(const Side& side) const { return length(at(side.fore) - at(side.arm)) + length(at(side.hand) - at(side.fore)); }
    float reach(const Side& side, Vec3 wrist, Vec3 pole, float w = 1);           // m that it lacks
    bool named(std::string_view item) const;
    Gun gun() const;
    void place(const Transform& gun);
    void shift(Vec3 by, float most);             // of the gun
    bool upright_grip() const;                   // the left hand holds it from the side
    bool busy() const;                           // hands and gun are elsewhere
    Vec3 sight_or(Vec3 otherwise) const;

    // Hands on the gun: long_hands.cpp
    void _gun_support();
    float _hand_to_contact(const Palm& palm, Vec3 pole);
    Palm _palm_on(GunGrip::Support kind, Vec3 point) const;
    GunGrip::Support _support_kind() const;
    Vec3 _support_fore_local() const;            // of the gun
    float _palm_len() const;
    void _grip_palm_right();
    float _t530_ccd(const Side& side, Vec3 target, int rounds);
    float _t536_ccd_middle(const Side& side, Vec3 target, int rounds);
    float _t533_ccd_palm(const Side& side, Vec3 target, int rounds);
    float _turn_joints(const int* from, int joints, int end, Vec3 target, int rounds, float enough);
    void _t530_right_to_grip(), _t531_seat_right();
    float _t530_left_to(Vec3 point, bool upright), _t533_seat_left(Vec3 in_gun, bool upright, bool nudge = false), _t533_pistol_wrap();
    void _t528_grip_tighten();
    void _snap_grip();

    // Walking, running, shooting and before walls: long_moving.cpp
    void _t530_idle_motion_grips(), _t530_wall_muzzle(), _t530_record_gaps();
    void _t531_motion_lock(), _t537_left_last(), _seat_in_motion(bool last), _t536_sniper_walk();
    void _t541_run_grip(), _t545_rifle_close(), _t543_run_elbow(), _t541_reload_hands(), _t541_recoil_hands();
    const char* _no_run_grip() const;            // why not; empty: he runs
    Json _t543_base(const char* tag) const;
    void _t543_capture_end();

    // Out of the own body: long_clearance.cpp
    static float _seg_pen(Vec3 p, Vec3 a, Vec3 b, float radius);
    void _clear_self_clip(), _elbow_clear_ik(), _stock_clear_head(), _uzi_stock_yaw();
    void _turn_clear(std::initializer_list<float> angles, bool first_clear);

    // At eye and shoulder: long_hold.cpp, long_final.cpp
    void _lower(Hold& hold), _from_clip(Hold& hold), _level_sights(Hold& hold), _keep_off(Hold& hold);
    void _t568_stand_long_aim();
    void _t676_socket_plant(), _t687_final_hold(), _t687_unblade(float wanted, float k), _t687_support_reach(), _t687_report(float aw);
    float _blade() const;
    Vec3 _eye() const;

    // Magazine, bolt and casing: long_reload.cpp, long_bolt.cpp
    void _reload_support(), _free_loose(), _set_baked_mag_visible(bool on);
    Vec3 _mag_well_local() const;
    bool _bolt_active() const;
    void _sniper_bolt(), _t528_spawn_casing(Vec3 chamber), _t538_dump(Vec3 knob), _ensure_rpg_grips();
    struct Bolt { Vec3 forward, back, chamber; };
    Bolt _sniper_bolt_locals() const;

    Transform _t531_clip_xf;                     // of the gun, as the clips had it in this frame
    bool _held_before = false;
    bool _bolt_pinned = false, _t528_casing_fired = false;
    Transform _bolt_pin;                         // of the gun, against the body, while the bolt is worked
    Handle<Node> _loose_mag, _bolt, _t528_casing;
    std::map<std::string, Vec3, std::less<>> _grip_snap;
    float _t530_gap_max = 0;                     // m
    std::string _t530_gap_which;
    int _t687_n = 0;                             // reports so far
};
