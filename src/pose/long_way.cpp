// The order of the long way, and what its steps share.
#include "pose/long_way.h"

#include "characters/humanoid.h"

#include "platform/run.h"

// Runs the whole correction for one frame and holds the small helpers its steps share. _take_hold
// first sets the body's directions and notes where the clips had the gun, then either works the
// bolt or goes through the grips, and last steadies the gun and records the grip. Steps rely on
// fw, rt and _t531_clip_xf, so these must be set before them.
LongWay::LongWay(PoseMod& pose) : p(pose), left(pose._left), right(pose._right) {}

bool LongWay::for_all() {
    static const bool asked = run::env_set("ZG_NO_T689");
    return asked;
}

void LongWay::_take_hold() {
    const Vec3 front = level(p._body().z);
    // Facing almost straight up or down leaves too short a level part to give a direction, so
    // world forward stands in.
    fw = length(front) > 0.05f ? unit(front) : Vec3{0, 0, 1};
    rt = right_of(fw);
    _ensure_rpg_grips();
    _tb_gun();
    _t531_clip_xf = gun().place;

    // Nothing else moves the gun or a hand while he works the bolt.
    if (_bolt_active()) {
        _sniper_bolt();
    } else {
        _bolt_pinned = false;
        if (_bolt) _bolt.get()->visible = false;
        // The support is laid anew before each correction, because the one before may have moved
        // the gun or an arm.
        _gun_support(), _clear_self_clip();
        _gun_support(), _elbow_clear_ik();
        _gun_support(), _t528_grip_tighten();
        _reload_support(), _t541_reload_hands();
        p._level_aim_head();
        _stock_clear_head();
        _t530_idle_motion_grips(), _t530_wall_muzzle(), _t531_motion_lock();
        _stock_clear_head();
        p._t572_upright_torso(true);
        _uzi_stock_yaw();
        _t537_left_last(), _t541_run_grip(), _t541_recoil_hands();
        p._t572_upright_torso();
        _t676_socket_plant();
        p._t572_upright_torso();
        _t687_final_hold();
    }
    // Nothing in hand jumps.
    Hold last{.dt = p._dt, .first = !_held_before, .gun = gun().place};
    p._steady(last);
    // If steadying changed the gun's place, the hands must follow before _snap_grip records them.
    if (last.gun != gun().place) place(last.gun), _gun_support();
    _snap_grip();
    _t543_capture_end();
    _held_before = true;
}

void LongWay::_let_go() {
    if (!_held_before) return;
    _held_before = _bolt_pinned = false;
    _free_loose();
    if (_bolt) _bolt.get()->visible = false;
}

bool LongWay::busy() const { return p.reload_k >= 0 || p.inspect_k > 0.001f || p.dual || p.sitting || p.riding > 0 || p.swimming; }

bool LongWay::named(std::string_view item) const { return p.held.get()->name == item; }

bool LongWay::upright_grip() const { return p.weapon == "smg" || named("ZG_RPG"); }

LongWay::Gun LongWay::gun() const {
    const Transform place = p.held.get()->world_place();
    return {place, unit(place.basis.x), unit(place.basis.y), unit(place.basis.z)};
}

void LongWay::place(const Transform& gun) { p.held.get()->set_world(gun); }

void LongWay::shift(Vec3 by, float most) {
    Transform there = gun().place;
    // Limits the length and keeps the direction: 20 cm wanted with a most of 0.14 moves the gun 14
    // cm.
    there.origin += length(by) > most ? unit(by) * most : by;
    place(there);
}

float LongWay::reach(const Side& side, Vec3 wrist, Vec3 pole, float w) {
    p._ik(side.arm, side.fore, side.hand, wrist, pole, w);
    return length(at(side.hand) - wrist);
}

Vec3 LongWay::sight_or(Vec3 otherwise) const {
    const Vec3 sight = Humanoid::socket(p.held.get(), "Sight");
    return somewhere(sight) ? sight : otherwise;
}
