// How a gun is held: the chest turns to the target, and the gun goes to the shoulder, before the chest or down.
#include "pose/gun_hold.h"

#include "characters/humanoid.h"
#include "pose/directions.h"
#include "pose/recoil.h"

#include "platform/run.h"

#include <algorithm>

namespace {

constexpr float PITCH_LIM = 1.05f;               // rad that the chest bends to the aim
constexpr float MOCAP_HIP_BLADE = -0.3f;         // rad that the hips turn behind an aimed long gun
constexpr float MOCAP_SQUARE = 0.62f;            // rad that the aim clip stands turned away with one
constexpr float SWINGS = 14;                     // rad/s that the aim follows
constexpr float COVERS = 8;                      // 1/s at which the aim clip gives way to another
constexpr float FASTEST = 4.5f, FASTEST_TURN = 16;               // m/s and rad/s of a gun and the left hand, seen from the body
constexpr float SPINE_W[] = {0.3f, 0.3f, 0.25f, 0.15f};          // shares of Spine, Spine1, Spine2, Neck

// m from the right shoulder joint, within which the butt of an aimed long gun lies
constexpr float POCKET_FORWARD = 0.045f, POCKET_ABOVE = 0.005f, POCKET_BELOW = 0.025f, SMG_BELOW = 0.06f;

float pitch_of(Vec3 way) { return std::asin(std::clamp(way.y, -0.95f, 0.95f)); }

float ease(float k) { return smoothstep(0, 1, k); }

}  // namespace

GunGrip weapon_profile(const Node* item) {
    GunGrip grip;
    if (!item) return grip;
    for (const GunGrip& known : GUN_GRIPS)
        if (known.item == item->name) grip = known;
    if (!item->name.ends_with("HQ")) return grip;
    Vec3 fore = Humanoid::socket(item, "Fore_L");
    if (!somewhere(fore)) fore = Humanoid::socket(item, "Support_L");
    if (somewhere(fore) && grip.support != GunGrip::FIST) {
        grip.fore = fore;
        grip.thumb = fore + Vec3{0.034f, 0.002f, 0.065f};
    }
    if (const Vec3 butt = Humanoid::socket(item, "Stock_Butt"); somewhere(butt)) {
        grip.stock = -butt.z;
        grip.butt_y = butt.y;
    }
    return grip;
}

Basis turned_about(const Basis& b, Vec3 axis, float angle) {
    const Quat turn = turn_about(axis, angle);
    return {turn * b.x, turn * b.y, turn * b.z};
}

Basis gun_frame(Vec3 way, float bore_pitch) {
    const Vec3 z = unit(way), y = unit(std::abs(z.y) > 0.9999f ? Vec3{0, 0, -z.y} : UP - z * z.y);
    const Basis level_bore{cross(y, z), y, z};
    return bore_pitch == 0 ? level_bore : turned_about(level_bore, level_bore.x, bore_pitch);
}

Vec3 PoseMod::bore_dir() const {
    const Node* const gun = held.get();
    if (!gun) return {0, 0, -1};
    const float pitch = weapon_profile(gun).bore_pitch;
    return unit(gun->world_place().basis * Vec3{0, std::sin(pitch), std::cos(pitch)});
}

bool PoseMod::_holds_gun() const { return weapon == "pistol" || weapon == "smg" || weapon == "rifle" || weapon == "shotgun"; }

bool PoseMod::_clip_aims() const { return inspect_k <= 0.001f && held.get()->name != "ZG_RPG" && hum->bt && hum->bt->part("aimL"); }

// Whether something else that he does moves his arms, too. A flinch doesn't.
bool PoseMod::_arms_act() const { return hum->act_t >= 0 && hum->act_clip != "mx_hit_react" && hum->act_clip != "mx_hit_back"; }

float PoseMod::_aimed() const {
    const float tilted = reload_k >= 0 ? std::sin(PI * std::min(reload_k, 1.0f)) : 0;
    return std::clamp(aim_w, 0.0f, 1.0f) * (1 - 0.85f * tilted);
}

void PoseMod::raise_gun() {
    if (stow) holster_k = 0, _skel->pose_again();            // the shot can't wait for it
    _raised = std::max(_raised, 1 - std::clamp(aim_w, 0.0f, 1.0f));
    _comes_up = _raised > 0;
    aim_w = 1;
    if (_comes_up) _skel->pose_again();
}

// Who he is, what he holds and where he aims.
PoseMod::Hold PoseMod::_take_up(const Node& gun) {
    const Basis body = _body();
    Hold hold{weapon_profile(&gun), weapon == "pistol", inspect_k > 0.001f, reload_k >= 0, false};
    hold.by_clip = _clip_aims() && sd_lay <= 0.01f;          // who flies stretches his arms ahead, not before his chest
    hold.rk = hold.reloads ? std::sin(PI * std::min(reload_k, 1.0f)) : 0;
    hold.aw = _aimed();
    hold.fw = unit(level(body.z));
    hold.rt = unit(-body.x);
    hold.dt = _dt;
    hold.first = _steadied.get() != &gun;
    _covered = approach(_covered, _arms_act() ? 1 : std::max(hum->aim_fwd_k, _raised), hold.first || _comes_up ? 1 : COVERS * _dt);
    hold.target = somewhere(aim_point) ? aim_point : _wpos(_neck) + hold.fw * 30;

    // What passes behind the back is followed over the front.
    const Vec3 to_target = hold.target - _wpos(_neck);
    const float wanted = yaw_between(hold.fw, to_target), limited = std::clamp(wanted, -YAW_LIM, YAW_LIM);
    _aim_yaw = hold.first || _comes_up ? limited : approach(_aim_yaw, limited, SWINGS * _dt);
    if (_aim_yaw != wanted) hold.target = _wpos(_neck) + turn_about(UP, _aim_yaw - wanted) * to_target;
    hold.way = unit(hold.target - _wpos(_neck));
    hold.wrist = hold.grip.wrist;
    if (hold.reloads) hold.left = Hold::RELOADS;
    else if (hold.inspected) hold.left = hold.pistol ? Hold::CRADLES : Hold::INSPECTS;
    else if (dual && hold.pistol) hold.left = Hold::HAS_ITS_OWN;
    return hold;
}

void PoseMod::_c436_tb_gun() {
    Node* const gun = held.get();
    if (!gun || !gun->visible || _neck < 0 || _right.hand < 0) return;
    Hold hold = _take_up(*gun);
    _turn_torso(hold);
    _lower_gun(hold);
    if (hold.by_clip) _gun_from_clip(hold);
    _kick_gun(hold);
    if (hold.inspected) _inspect_gun(hold);

    const Vec3 away = hold.at(hold.wrist) - _wpos(_right.arm);
    hold.over = length(away) - 0.92f * _arm_length(_right);
    hold.gun.origin -= unit(away) * std::max(0.0f, hold.over);
    if (gun->name == "ZG_RPG") hold.gun.origin += hold.rt * (0.05f * hold.aw * std::max(0.0f, -hold.way.y));      // its end clears his back
    const float ahead = dot(hold.gun.origin - _wpos(_spine2), hold.fw);          // nor inside the chest
    if (ahead < 0.18f && !(hold.by_clip && hold.aw > 0.5f)) hold.gun.origin += hold.fw * (0.18f - ahead);

    static const bool one_sided = run::env_set("ZG_NO_T693");
    if (hold.pistol && !hold.inspected && !dual && !one_sided) {
        hold.gun = _t693_pistol_isosceles(hold, hold.wrist);
        _tilt_gun(hold);
    }
    _steady(hold);
    gun->set_world(hold.gun);
    _say_hold(hold);
    _hold_arms(hold);
    if (diagnosed()) _tell_hold(hold);
    _hold_head(hold);
}

void PoseMod::_steady(Hold& hold) {
    const Transform body = hum->world_place();
    const Transform now = inverse(body) * hold.gun;
    const float turned = 2 * std::acos(std::min(1.0f, std::abs(dot(quat(now.basis), quat(_gun_was.basis)))));
    const float turns = std::min(1.0f, FASTEST_TURN * _dt / std::max(turned, 1e-5f));
    const bool comes_up = std::exchange(_comes_up, false);
    if (!hold.first && _raised > 0) {            // turns in his right hand, for a shot at once; the left one comes after it
        const Vec3 wrist = weapon_profile(held.get()).wrist;
        const Basis turn = comes_up ? now.basis : blend(_gun_was, now, turns).basis;
        const Transform raised{turn, approach(_gun_was * wrist, now * wrist, FASTEST * _dt) - turn * wrist};
        _left_was = inverse(raised) * (_gun_was * _left_was);
        hold.gun = body * raised;
    } else if (!hold.first) {
        const float k = std::min(turns, FASTEST * _dt / std::max(length(now.origin - _gun_was.origin), 1e-5f));
        if (k < 1 && _dt > 0) hold.gun = body * blend(_gun_was, now, k);
    }
    _gun_was = inverse(body) * hold.gun;
    _steadied = held;
}

// The chest turns to the target, each bone of the spine its share. With an aim clip it turns from where the clip points.
void PoseMod::_turn_torso(Hold& hold) {
    const float aw = hold.aw;
    const bool clip_aims = hold.by_clip && aw > 0.001f;
    float yaw = length(level(hold.way)) < 0.01f ? 0 : std::clamp(yaw_between(hold.fw, hold.way), -YAW_LIM, YAW_LIM) * aw;
    float pitch = std::clamp(pitch_of(hold.way), -PITCH_LIM, PITCH_LIM) * aw;

    if (clip_aims && !hold.pistol) {
        const float blade = MOCAP_HIP_BLADE * aw * (1 - _covered) * std::clamp(1 - speed / 1.5f, 0.0f, 1.0f);
        if (std::abs(blade) > 0.0001f) {
            const Feet feet = airborne ? Feet{} : _feet_capture();
            _turn(_hips, UP, blade);
            _feet_restore(feet);
        }
    }
    if (clip_aims) {
        const Vec3 right = _wpos(_right.hand), left = _wpos(_left.hand), hands = (right + left) * 0.5f;
        const Vec3 clip_way = hold.pistol ? unit(level(hands - (_wpos(_right.arm) + _wpos(_left.arm)) * 0.5f)) : unit(left - right);
        const Vec3 wanted = unit(hold.target - hands);
        yaw = lerp((std::clamp(yaw_between(clip_way, wanted), -1.3f, 1.3f) + (hold.pistol ? 0 : MOCAP_SQUARE)) * aw, yaw, _covered);
        pitch = lerp(std::clamp(pitch_of(wanted) - pitch_of(clip_way), -PITCH_LIM, PITCH_LIM) * aw, pitch, _covered);
    }

    const float stance = hold.pistol || hold.inspected ? 0 : hold.grip.blade * aw * (hold.by_clip ? _covered : 1);
    const int spine[] = {_spine, _spine1, _spine2, _neck};
    float turned = 0;
    for (int i = 0; i < 4; ++i) {
        _turn(spine[i], UP, (yaw + stance) * SPINE_W[i]);
        turned += (yaw + stance) * SPINE_W[i];
        const Vec3 hinge = clip_aims ? cross(unit(level(hold.target - _wpos(_neck))), UP) : turn_about(UP, turned) * hold.rt;
        if (spine[i] != _neck) _turn(spine[i], hinge, pitch * SPINE_W[i] * 0.9f / 0.85f);
    }
    if (std::abs(stance) > 0.001f) _turn(_neck, UP, -0.85f * stance);            // the eyes stay on the target

    if (hold.by_clip) hold.recoil = _recoil_take();
    if (hold.recoil) {
        _recoil_spine(*hold.recoil);
    } else if (shoulder > 0.01f) {
        constexpr float ROCKS[] = {0.2f, 0.35f, 0.45f};
        const float back = std::min(2.2f * shoulder, 9.0f) * PI_DEG;
        for (int i = 0; i < 3; ++i) _turn(spine[i], turn_about(UP, turned) * hold.rt, back * ROCKS[i]);
    }
    constexpr float ARRIVED = 0.25f;             // of a shot's way up still to go, when the clip's own arms take over
    hold.by_clip = hold.by_clip && _covered < 0.5f && _raised < ARRIVED;
    hold.fw = turn_about(UP, 0.85f * yaw) * hold.fw;
    hold.rt = turn_about(UP, 0.85f * yaw) * hold.rt;
}

// Between carried low and aimed. Where a clip aims, only the low end counts.
void PoseMod::_lower_gun(Hold& hold) {
    const GunGrip& grip = hold.grip;
    const float aw = hold.by_clip ? 0 : hold.aw;
    const Vec3 fw = hold.fw, rt = hold.rt, rs = _wpos(_right.arm), ls = _wpos(_left.arm), middle = (rs + ls) * 0.5f;
    Vec3 base, ready;
    float reach, ready_reach;
    if (hold.pistol) {
        const float torso = length(middle - _wpos(_hips));
        const float arm = length(_wpos(_right.fore) - rs) + length(_wpos(_right.hand) - _wpos(_right.fore));
        const Vec3 at_side = rs + rt * (0.1f * torso) + fw * (0.04f * torso) - UP * (0.5f * torso);
        base = lerp(at_side, middle + rt * 0.03f + UP * 0.105f, aw);
        const float across = length(rs - base);
        reach = lerp(0.8f * arm, std::sqrt(std::max(0.01f, 0.81f * arm * arm - across * across)) + 0.07f, aw);
        ready = unit(fw * 0.5f - UP * 0.85f + rt * 0.06f);
        ready_reach = 0.5f * arm;
    } else {
        const Vec3 low = lerp(rs, ls, 0.13f) + fw * 0.06f - UP * 0.03f;
        const bool on_top = held.get()->name == "ZG_RPG";        // of the shoulder, not in it
        base = lerp(low, lerp(rs, ls, on_top ? grip.medial : 0.13f) + fw * 0.035f + UP * (on_top ? grip.pocket_y + 0.035f : 0.02f), aw);
        reach = ready_reach = grip.stock;
        ready = unit(fw * 0.8f - UP * 0.6f - rt * 0.07f);
    }

    Vec3 aim = unit(hold.target - base);
    if (length(level(aim)) >= 0.01f) aim = turn_about(UP, -beyond(yaw_between(hold.fw, aim), GUN_CONE)) * aim;
    Vec3 way = aw >= 0.999f ? aim : toward(ready, aim, aw);
    if (!hold.pistol && !hold.busy() && aw < 0.999f) way = toward(way, _t694_ready_reach(hold, way, base, reach), 1 - aw);

    hold.gun = {gun_frame(way, grip.bore_pitch), base + way * lerp(ready_reach, reach, aw)};
    if (hold.pistol) return;
    if (aw < 0.999f) hold.gun.basis = turned_about(hold.gun.basis, way, -0.12f * (1 - aw));
    hold.gun.origin = base - hold.gun.basis * Vec3{0, grip.butt_y, -reach};
}

// The aim clip has the right hand where the gun is; the gun is lined up with eye and target from there, and a long one
// pulled into the shoulder as far as the left hand can follow.
void PoseMod::_gun_from_clip(Hold& hold) {
    hold.right_elbow = _wpos(_right.fore) - _wpos(_right.arm);
    hold.left_elbow = _wpos(_left.fore) - _wpos(_left.arm);
    if (hold.aw <= 0.001f) return;
    const GunGrip& grip = hold.grip;
    const bool smg = weapon == "smg";
    const Vec3 way = unit(hold.target - _wpos(_right.hand));
    Transform gun{gun_frame(way, grip.bore_pitch), {}};
    gun.origin = _wpos(_right.hand) - gun.basis * grip.wrist;

    const Vec3 sight_node = Humanoid::socket(held.get(), "Sight");
    const float sight = (gun * Vec3{0, somewhere(sight_node) ? sight_node.y : hold.pistol ? 0.055f : 0.075f, 0}).y;
    const float eye = (_wpos(_head) + UP * 0.075f).y;
    if (smg) gun.origin.y += std::clamp(eye - 0.95f * length(_wpos(_head) - _wpos(_neck)) - sight, -0.12f, 0.06f);
    else gun.origin.y += std::clamp(eye - (hold.pistol ? 0.04f : 0.015f) - sight, 0.0f, hold.pistol ? 0.12f : 0.1f);

    if (!hold.pistol) {
        const Vec3 rs = _wpos(_right.arm), ls = _wpos(_left.arm), butt{0, grip.butt_y, -grip.stock};
        const float arm = length(_wpos(_left.fore) - ls) + length(_wpos(_left.hand) - _wpos(_left.fore));
        const auto left_wrist = [&] {
            const bool upright = grip.support == GunGrip::VERTICAL;
            return gun * grip.fore + gun.basis * (upright ? Vec3{0.025f, -0.045f, -0.095f} : Vec3{grip.support_x, -0.041f, -0.045f});
        };
        const float gap = smg ? 0.07f : 0.03f;
        float behind = dot(gun * butt - rs, way);
        gun.origin += way * std::max(0.0f, gap - behind);
        behind = std::max(behind, gap);
        for (int i = 0; i < 3; ++i) {
            const Vec3 to = left_wrist() - ls;
            const float beyond = length(to) - 0.955f * arm;
            if (beyond <= 0.002f || behind <= 0.025f) break;
            const float back = std::min(beyond / std::max(0.35f, dot(unit(to), way)), behind - 0.025f);
            gun.origin -= way * back;
            behind -= back;
        }
        if (!smg) gun.origin -= way * std::max(0.0f, behind - POCKET_FORWARD);
        const float above = (gun * butt - rs).y;
        gun.origin.y += smg ? std::max(0.0f, -SMG_BELOW - above) : std::clamp(above, -POCKET_BELOW, POCKET_ABOVE) - above;

        const Vec3 to = left_wrist() - ls;
        const float beyond = length(to) - 0.955f * arm;
        if (beyond > 0.005f) _point(_left.shoulder, _left.arm, ls + unit(to) * std::min(1.15f * beyond, 0.13f) - _wpos(_left.shoulder));
    }
    hold.gun = blend(hold.gun, gun, ease(hold.aw));
}

void PoseMod::_kick_gun(Hold& hold) {
    Transform& gun = hold.gun;
    if (hold.recoil) {                           // the gun goes where the clip's hand goes
        Transform hand = _skel->world_place() * _skel->global(_right.hand);
        hand.basis = basis(quat(hand.basis));
        gun = hand * _recoil_hand(*hold.recoil) * inverse(hand) * gun;
    }
    constexpr float LIFTS = 0.05f;               // s: the rocket has left the tube before that
    const float comes = held.get()->name == "ZG_RPG" ? std::clamp(fire_t / LIFTS, 0.0f, 1.0f) : 1;
    const float kicks = std::min(kick, 2.4f) * (hold.recoil ? 0.4f : comes);
    if (kicks > 0.001f) {
        gun.origin -= gun.basis.z * (feel.slide * 0.8f * kicks);
        gun.basis = turned_about(gun.basis, gun.basis.x, -feel.flip * PI_DEG * 0.8f * kicks);
        gun.basis = turned_about(gun.basis, gun.basis.z, feel.roll * PI_DEG * 0.5f * kicks * kick_roll);
    }
    _tilt_gun(hold);
}

// For a reload, so that the magazine can be reached.
void PoseMod::_tilt_gun(Hold& hold) {
    if (hold.rk <= 0) return;
    Transform& gun = hold.gun;
    const Vec3 butt{0, hold.grip.butt_y, -hold.grip.stock}, stays = gun * butt;
    gun.basis = turned_about(gun.basis, gun.basis.z, 38 * PI_DEG * hold.rk);
    gun.basis = turned_about(gun.basis, gun.basis.x, 18 * PI_DEG * hold.rk);
    if (!hold.pistol) gun.origin += stays - gun * butt;
    gun.origin += hold.fw * (0.02f * hold.rk) - UP * (0.06f * hold.rk);
}

// Held up before the eyes, turned over and back.
void PoseMod::_inspect_gun(Hold& hold) {
    const float k = ease(inspect_k);
    const float roll = 2 * std::sin(PI * std::clamp((inspect_t - 0.9f) / 1.4f, 0.0f, 1.0f)), yaw = 1.35f - 0.25f * std::sin(1.7f * inspect_t);
    Basis shown = gun_frame(turn_about(UP, yaw) * hold.fw, 0);
    shown = turned_about(shown, shown.z, roll);
    shown = turned_about(shown, shown.x, -0.15f);
    hold.gun = blend(hold.gun, {shown, _wpos(_spine2) + hold.fw * 0.36f + UP * 0.13f - hold.rt * 0.02f}, k);
    _turn(_neck, hold.rt, -0.22f * k);
    _turn(_head, hold.rt, -0.18f * k);
}
