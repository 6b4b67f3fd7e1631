// Hands that stay on the gun while he walks, runs, shoots, reloads or stands before a wall.
#include "pose/long_way.h"

#include "characters/humanoid.h"
#include "core/constants.h"

#include "platform/body.h"
#include "platform/geometry.h"
#include "platform/json.h"
#include "platform/print.h"

#include <algorithm>

namespace {

// Keeps both hands on a gun that clips, walls, recoil or a reload have moved. The left palm goes
// to the fore-end, the gun slides a limited way if the palm still misses, and the right hand is
// seated again because the gun has moved under it. LongWay::_take_hold calls these steps in a
// fixed order, and they read the gun afresh through gun(), since an earlier step may have changed
// its place. An item must be held, as the measurements go through p.held.
constexpr float MOVES = 0.45f;                   // m/s

bool runs_by_clip(std::string_view clip) {
    return clip.starts_with("mx_run") || clip.find("sprint") != std::string_view::npos || clip.find("jog") != std::string_view::npos;
}

}  // namespace

void LongWay::_t530_idle_motion_grips() {
    if (busy() || p.draw_k > 0.15f) return;
    const bool moves = p.speed > MOVES;
    // Calling this moves the left arm as well as measuring what it lacks, so some calls below
    // ignore the result and want only the movement.
    const auto left_misses = [&](Vec3 in_gun, bool upright) { return _t530_left_to(gun() * in_gun, upright); };
    const auto come_to_left = [&](Vec3 in_gun, float most) { shift(palm_of(left) - gun() * in_gun, most); };
    Vec3 fore = _support_fore_local();
    if (named("ZG_RPG")) {
        // The arm tries first, and only a miss above 4 cm brings the gun up to 16 cm towards the
        // palm; then both hands are laid on its new place.
        if (left_misses(fore, true) > 0.04f) come_to_left(fore, 0.16f), left_misses(fore, true), _t530_right_to_grip();
        else if (moves) _t530_right_to_grip();
    }
    if (named("ZG_Sniper") && p.aim_w < 0.35f) {
        if (fore.z < 0.32f) fore.z = 0.34f;
        if (length(at(left.arm) - gun() * fore) > 0.78f) {
            shift(at(left.arm) + fw * 0.32f - rt * 0.04f - UP * 0.12f - gun() * fore, 0.28f);
            _t530_right_to_grip();
        }
        left_misses(fore, false);
    }
    if (moves && p.weapon != "pistol") {
        // Read again, because the sniper branch may have pushed its own copy forward to 0.34.
        fore = _support_fore_local();
        _t530_right_to_grip();
        if (left_misses(fore, upright_grip()) > 0.025f) come_to_left(fore, 0.14f), _t530_right_to_grip(), left_misses(fore, upright_grip());
    }
    _t530_record_gaps();
}

void LongWay::_t530_record_gaps() {
    const Gun g = gun();
    const Vec3 on = p.weapon == "pistol" ? palm_of(right) : g * _support_fore_local();
    const float off_right = length(at(right.hand) - g * weapon_profile(p.held.get()).wrist), off_left = length(palm_of(left) - on);
    if (std::max(off_right, off_left) <= _t530_gap_max) return;
    _t530_gap_max = std::max(off_right, off_left);
    _t530_gap_which = format("%s rh=%.3f lh=%.3f spd=%.2f", p.weapon.c_str(), double(off_right), double(off_left), double(p.speed));
}

// The muzzle rises before a wall, and the gun comes back a little.
void LongWay::_t530_wall_muzzle() {
    constexpr float NEAR = 0.52f;
    if (busy()) return;
    const Body* const owner = dynamic_cast<Body*>(p.hum->parent());
    bool moved = false;
    // A gun that was raised and drawn back may still meet the wall, so up to five rounds each cast
    // a new ray from its new place. Floors and ceilings end the search.
    for (int i = 0; i < 5; ++i) {
        const Gun g = gun();
        const Vec3 from = g.place.origin + g.z * 0.08f;
        const Hit wall = physics::ray(from, from + g.z * 1.05f, C::L_WORLD | C::L_CAR | C::L_PROP, owner ? physics::Without{owner} : physics::Without{});
        if (!wall || std::abs(wall.normal.y) > 0.75f || length(wall.point - from) > NEAR) break;
        // A wall 0.35 m away gives 0.17 / 0.34 = 0.5: the gun goes back 11 cm, up 4 cm and 5 cm
        // along the wall's normal. At 0.18 m or nearer k is 1.
        const float k = std::clamp((NEAR - length(wall.point - from)) / 0.34f, 0.2f, 1.0f);
        place({turned_about(g.place.basis, g.x, -0.85f * k - 0.45f * p.wall_k),
               g.place.origin - g.z * (0.22f * k) + UP * (0.08f * k) - fw * (0.03f * k) + unit(wall.normal) * (0.1f * k)});
        moved = true;
    }
    if (!moved) return;
    _t530_right_to_grip();
    if (p.weapon != "pistol") _t530_left_to(gun() * _support_fore_local(), upright_grip());
}

void LongWay::_t531_motion_lock() { _seat_in_motion(false); }
void LongWay::_t537_left_last() {
    if (p.wall_k < 0.2f) _seat_in_motion(true);
}

// The first pass may nudge and sends the sniper rifle through _t536_sniper_walk; the last does
// neither, so the rifle isn't put back to where the clips had it. At 0.4 m/s or less only the
// sniper rifle's left hand is seated.
void LongWay::_seat_in_motion(bool last) {
    if (busy()) return;
    const bool sniper = named("ZG_Sniper");
    if (p.speed <= 0.4f) {
        if (sniper) _t533_seat_left(_support_fore_local(), false);
        return;
    }
    if (p.weapon == "pistol") return void(_t533_pistol_wrap());
    if (sniper && !last) return _t536_sniper_walk();
    _t533_seat_left(_support_fore_local(), upright_grip(), !last);
    _t531_seat_right();
}

// The scoped rifle is long: it goes to the hands.
void LongWay::_t536_sniper_walk() {
    // Starts from the clips' place and drops this frame's earlier shifts, except near a wall,
    // where that would undo the raised muzzle.
    if (p.wall_k < 0.2f) place(_t531_clip_xf);
    const Vec3 fore = _support_fore_local(), palm = palm_of(left), shoulder = at(left.arm);
    const Vec3 way = gun() * fore - shoulder;
    // A fore-end 0.6 m from the shoulder comes back 15 cm to 0.45; one at 0.75 would need 30 cm
    // and gets 24.
    if (length(way) > 0.5f) shift(unit(way) * 0.45f - way, 0.24f);
    shift(palm - gun() * fore, 0.22f);
    _t531_seat_right();
    _t533_seat_left(fore, false);
}

// Gives the first reason that applies. Reloads are asked for before busy(), which covers them too,
// so that they get their own text.
const char* LongWay::_no_run_grip() const {
    if (p.reload_k >= 0 || p.inspect_k > 0.001f || p.dual) return "reload_inspect_dual";
    if (busy()) return "sit_ride_swim";
    if (_bolt_active() || p.wall_k >= 0.2f) return "bolt_or_wall";
    if (std::max(p.speed, p._wish) <= 2.5f && !runs_by_clip(p.hum->act_clip)) return "speed_le_25";
    return p.weapon == "pistol" || named("ZG_Sniper") || named("ZG_RPG") ? "name_filter" : "";
}

// Who runs, or has just run, keeps the left hand on the fore-end.
void LongWay::_t541_run_grip() {
    const Vec3 fore = _support_fore_local();
    const auto misses = [&] { return length(palm_of(left) - gun() * fore); };
    const char* const skips = _no_run_grip();
    const float before = misses();
    Vec3 slid;
    if (!*skips) {
        // The hand is seated first; if it still misses by more than 15 mm, the gun gives way by up
        // to 8 cm and both hands follow.
        if (_t533_seat_left(fore, upright_grip(), true) > 0.015f) {
            slid = palm_of(left) - gun() * fore;
            shift(slid, 0.08f);
            _t531_seat_right();
            _t533_seat_left(fore, upright_grip());
        }
        _t531_seat_right();
        _t543_run_elbow();
        _t533_seat_left(fore, upright_grip());
        _t531_seat_right();
        _t545_rifle_close();
    }
    if (!PoseMod::diagnosed()) return;
    _t543_rg = std::make_shared<Json>(_t543_base("run_grip"));
    Json& record = *_t543_rg;
    record["skip"] = skips, record["ran"] = !*skips;
    if (!*skips) record["miss_before"] = before, record["miss_after"] = misses(), record["slid"] = std::min(length(slid), 0.08f);
}

Json LongWay::_t543_base(const char* tag) const {
    const Vec3 fore = _support_fore_local();
    return {{"tag", tag}, {"ran", false}, {"skip", ""}, {"speed", p.speed}, {"wish", p._wish}, {"hum_speed", p.hum->speed}, {"sm_speed", p.hum->sm_speed},
            {"clip", p.hum->act_clip}, {"weapon", p.weapon}, {"hname", p.held.get()->name}, {"reload_k", p.reload_k}, {"wall_k", p.wall_k},
            {"fire_t", p.fire_t}, {"kick", p.kick}, {"sitting", p.sitting}, {"miss", length(palm_of(left) - gun() * fore)}, {"sock_l", {fore.x, fore.y, fore.z}}};
}

void LongWay::_t543_capture_end() {
    if (!PoseMod::diagnosed()) return;
    _t543_end = std::make_shared<Json>(_t543_base("end"));
    Json& record = *_t543_end;
    record["ran"] = true;
    record["snap_lh"] = length(grip_pos("LeftHandMiddle1") - grip_pos("__fore"));
    record["live_lh"] = record["miss"];
    if (_t543_rg) record["rg"] = *_t543_rg;
}

void LongWay::_t545_rifle_close() {
    if (p.weapon != "rifle") return;
    const Vec3 fore = _support_fore_local();
    const auto gap = [&] { return length(palm_of(left) - gun() * fore); };
    if (gap() <= 0.01f) return;
    // With a gap of 8 cm the gun gives 3 and leaves 5 to the hand. From 10 cm on the gun stays,
    // and only the hand moves.
    if (gap() < 0.1f) shift(palm_of(left) - gun() * fore, 0.03f), _t531_seat_right();
    _t536_ccd_middle(left, gun() * fore, 16);
    if (gap() < 0.12f) _t533_seat_left(fore, false);
    _t531_seat_right();
}

void LongWay::_t543_run_elbow() {
    if (p._spine2 < 0) return;
    const Vec3 elbow = at(left.fore);
    if (_seg_pen(elbow, at(p._hips), at(p._spine2), 0.17f) > 0 || dot(elbow - at(p._spine2), rt) < 0.08f)
        reach(left, at(left.hand), rt * 1.1f + fw * 0.08f + UP * 0.16f, 0.8f);
}

// At its beginning and its end a reload has both hands on the gun.
void LongWay::_t541_reload_hands() {
    if (p.reload_k < 0 || p.sitting || p.riding > 0) return;
    _t531_seat_right();
    // These bounds match the stops in _reload_support, where the hand leaves the well at 0.18 and
    // is back at 0.86; change them together. A shotgun keeps the left hand busy with shells
    // throughout.
    if (p.weapon == "shotgun" || (p.reload_k >= 0.18f && p.reload_k <= 0.86f)) return;
    _t533_seat_left(_support_fore_local(), upright_grip());
    _t531_seat_right();
}

void LongWay::_t541_recoil_hands() {
    const bool shakes = (p.fire_t >= 0 && p.fire_t <= 0.2f) || p.kick > 0.08f;
    if (!shakes || busy() || p.wall_k >= 0.2f) return;
    if (p.weapon == "pistol") _t533_pistol_wrap();
    else _t533_seat_left(_support_fore_local(), upright_grip());
    _t531_seat_right();
}
