// Arms, hands and head of whoever holds a gun, once it is placed.
#include "pose/gun_hold.h"

#include "characters/humanoid.h"
#include "pose/curls.h"
#include "pose/directions.h"

#include "platform/assets.h"
#include "platform/print.h"
#include "platform/run.h"

#include <algorithm>

namespace {

// Each joint adds to the one before, so the index finger ends 38 + 62 + 35 = 135 degrees from the
// palm and the little one 172: the hand closes more toward its outer edge.
constexpr Curl GUARD_CURL{.index = {38, 62, 35}, .middle = {45, 70, 38}, .ring = {52, 74, 38}, .pinky = {60, 76, 36}};     // below a fore-end
constexpr float CHEEK_WELD = 0.45f;              // how far the head follows the sights
constexpr float HEAD_ROLL_MAX = 0.24f, HEAD_PITCH_MAX = 0.3f;    // rad
// Measured in the gun's space, so walking or swinging the gun uses up none of it. At 60 frames a
// second it allows 7.5 cm a frame.
constexpr float FASTEST_HAND = 4.5f;             // m/s of the left one, seen from the gun

// Where the left hand is on its way from the gun to its magazine, the belt and back. k: 0 to 1 through a reload.
Vec3 on_the_way(Vec3 gun, Vec3 magazine, Vec3 belt, float k) {
    // Four equal legs, each starting where the last one ended, so the hand never jumps. At 0.125
    // it is halfway to the magazine, at 0.5 at the belt, at 0.6 two fifths of the way back to the
    // magazine.
    if (k < 0.25f) return lerp(gun, magazine, k / 0.25f);
    if (k < 0.5f) return lerp(magazine, belt, (k - 0.25f) / 0.25f);
    if (k < 0.75f) return lerp(belt, magazine, (k - 0.5f) / 0.25f);
    return lerp(magazine, gun, (k - 0.75f) / 0.25f);
}

}  // namespace

// Plainer than _ik: no memory, no natural elbow, and a longer reach.
void PoseMod::_c436_ik(int upper, int lower, int end, Vec3 target, Vec3 pole, float w) {
    // Solves the triangle of shoulder, elbow and wrist by the law of cosines, then turns the upper
    // bone and after it the lower one. Missing bones, or bones of hardly any length, leave the arm
    // as it is.
    if (w <= 0.001f || upper < 0 || lower < 0 || end < 0) return;
    const Vec3 a = _wpos(upper), b = _wpos(lower);
    const float l1 = length(b - a), l2 = length(_wpos(end) - b);
    if (l1 < 0.001f || l2 < 0.001f) return;
    const Vec3 n = unit(target - a);
    // Keeps the triangle solvable: with two bones of 0.28 m the wrist stays between 0.05 and 0.54
    // m from the shoulder. A target further off is reached for, not met.
    const float dist = std::clamp(length(target - a), std::max(std::abs(l1 - l2) + 0.03f, 0.05f), 0.965f * (l1 + l2));
    const float cosine = std::clamp((l1 * l1 + dist * dist - l2 * l2) / (2 * l1 * dist), -1.0f, 1.0f);
    // Only the part of the pole across the line to the target can bend the elbow. If nearly none
    // is left, the elbow goes down.
    const Vec3 bent = pole - n * dot(pole, n), p = length(bent) < 0.001f ? -UP : unit(bent);
    _point(upper, lower, n * (cosine * l1) + p * (std::sqrt(1 - cosine * cosine) * l1), w);
    // Reads the elbow again, since the line above has just moved it, and goes for the clamped
    // distance, not the raw target.
    _point(lower, end, a + n * dist - _wpos(lower), w);
}

// The order counts: arms put the wrists in place, then the forearms are evened out, and fingers
// close last, on hands that no longer move. The left wrist's goal is left in hold for _tell_hold.
void PoseMod::_hold_arms(Hold& hold) {
    _take_grip(hold);
    _left_at_work(hold);
    for (const Side* side : {&_right, &_left}) _t694_unwrap(*side), _t696_spread_forearm(*side);
    _close_on_gun(hold);
}

// Elbows bend where they hang by themselves, or, under an aim clip, as it has them.
Vec3 PoseMod::_elbow_pole(const Hold& hold, Vec3 hangs, Vec3 clip, float lower) const {
    // The clip's elbow gains weight with aw: at 0 the arm hangs, at 1 it follows the clip, drawn
    // down by lower. A clip direction of almost no length is ignored, as it has no heading.
    return hold.by_clip && length(clip) > 0.01f ? lerp(unit(hangs), unit(unit(clip) - UP * lower), hold.aw) : hangs;
}

// The palm is turned after the arm, because turning the arm's bones carries the hand along.
void PoseMod::_take_grip(const Hold& hold) {
    const Vec3 hangs = hold.pistol ? -UP + hold.rt * 0.45f - hold.fw * 0.1f : -UP + hold.rt * 0.75f - hold.fw * 0.15f;
    _c436_ik(_right.arm, _right.fore, _right.hand, hold.at(hold.wrist), _elbow_pole(hold, hangs, hold.right_elbow, hold.pistol ? 0 : 0.5f), 1);
    _weapon_orient_palm(_right, hold.along({0, 0.34f, 0.94f}), hold.along({0.15f, 0.95f, 0}));
}

// The wrist's goal is taken into the gun's space, approached there at FASTEST_HAND and brought
// back into the world. So the hand stays with a moving gun and yet never jumps between tasks: 30
// cm take four frames at 60 a second. The first frame of a hold takes the goal at once.
void PoseMod::_left_at_work(Hold& hold) {
    const Vec3 in_gun = inverse(hold.gun) * _left_wrist(hold);
    _left_was = hold.first ? in_gun : approach(_left_was, in_gun, FASTEST_HAND * hold.dt);
    const Vec3 wrist = hold.left_wrist = hold.at(_left_was), fw = hold.fw, rt = hold.rt;

    const Vec3 shoulder = _wpos(_left.arm);
    const float beyond = length(wrist - shoulder) - 0.955f * _arm_length(_left);
    // Starts at 0.955 of the arm's length, just before _c436_ik stops reaching at 0.965. Lacking 4
    // cm, the shoulder is sent 4.6 cm toward the wrist, and never more than 13. It must come
    // before the arm is solved, which starts from the shoulder's new place.
    if (!hold.pistol && !hold.busy() && beyond > 0.005f)     // the shoulder comes forward for what the arm lacks
        _point(_left.shoulder, _left.arm, shoulder + unit(wrist - shoulder) * std::min(1.15f * beyond, 0.13f) - _wpos(_left.shoulder));
    const Vec3 hangs = hold.pistol ? -UP - rt * 0.45f - fw * 0.1f : -UP - rt * 0.3f - fw * 0.05f;
    const Vec3 pole = hold.left == Hold::HAS_ITS_OWN ? -UP - rt * 0.75f - fw * 0.1f : _elbow_pole(hold, hangs, hold.left_elbow, 0);
    _c436_ik(_left.arm, _left.fore, _left.hand, wrist, pole, 1);
    _turn_left_hand(hold);
    if (hold.left == Hold::HAS_ITS_OWN) _second_pistol(hold);
}

// Where the left wrist belongs, whatever it does.
Vec3 PoseMod::_left_wrist(const Hold& hold) {
    // Gives a place in the world, before any limit of speed. Tasks of the hand's own return from
    // the switch; a supporting hand goes on to the offsets for its kind of grip.
    const GunGrip& grip = hold.grip;
    const Vec3 off = hold.along({0.03f, 0.035f, 0.04f}), support = hold.at(hold.pistol ? PISTOL_SUPPORT : grip.fore);
    switch (hold.left) {
        case Hold::RELOADS: return _reloading_hand(hold, support) - off;
        case Hold::INSPECTS: return support - off;
        case Hold::CRADLES: return lerp(support - off, hold.gun.origin - UP * 0.085f - hold.rt * 0.06f - hold.fw * 0.03f, smoothstep(0, 1, inspect_k));
        case Hold::HAS_ITS_OWN: return hold.at({0.328f, -0.055f, -0.055f});
        case Hold::SUPPORTS: break;
    }
    if (grip.support == GunGrip::OVAL) return support + hold.along({grip.support_x, -0.041f, -0.045f});
    if (grip.support == GunGrip::VERTICAL) return support + hold.along({0.025f, -0.045f, -0.095f});
    return hold.at(PISTOL_SUPPORT);
}

// To the magazine, to the belt, and back. A shotgun takes its shells one by one.
Vec3 PoseMod::_reloading_hand(const Hold& hold, Vec3 support) const {
    // The belt is taken from the hips and the magazine from the gun, so both ends stay right while
    // the gun moves against the body.
    const Vec3 belt = _wpos(_hips) + hold.fw * 0.12f - hold.rt * 0.12f + UP * 0.05f;
    // Four rounds in one reload, each starting and ending at the gun: at 0.125 the sine is 1 and
    // the hand at the belt, at 0.25 it is back.
    if (weapon == "shotgun") return lerp(hold.at({0, -0.06f, 0.1f}), belt, std::sin(PI * std::fmod(4 * reload_k, 1.0f)));
    return on_the_way(support, hold.at({0, -0.13f, hold.pistol ? 0 : 0.07f}), belt, reload_k);
}

// Only a left hand that holds it shows it.
void PoseMod::_second_pistol(const Hold& hold) {
    // The copy is made once and kept. It is placed from the left hand as it now is, so arm and
    // hand must be done before.
    if (!held2) held2 = held.get()->parent()->add(copy_of(*held.get()));
    held2.get()->visible = true;
    held2.get()->set_world({hold.gun.basis, _wpos(_left.hand) + hold.along({0.012f, 0.035f, 0.055f})});
}

// Runs after the left arm is solved. An upright grip or a fist gets the directions of the right
// hand in _take_grip, mirrored in x; an oval fore-end has the palm below it.
void PoseMod::_turn_left_hand(const Hold& hold) {
    const Vec3 fw = hold.fw, rt = hold.rt;
    switch (hold.left) {
        case Hold::RELOADS: return;              // turns as it reaches
        case Hold::INSPECTS: return _orient_hand(_left, hold.along({-0.8f, 0.25f, 0.35f}), hold.along({0, 0.4f, 0.8f}));
        case Hold::CRADLES: return _orient_hand(_left, rt * 0.85f + fw * 0.35f, fw * 0.6f + UP * 0.8f);
        case Hold::HAS_ITS_OWN: return _orient_hand(_left, hold.along({0, 0.35f, 0.85f}), hold.along({-0.8f, 0.6f, 0}));
        case Hold::SUPPORTS: break;
    }
    if (hold.grip.support == GunGrip::OVAL) _weapon_orient_palm(_left, hold.along({-0.83f, 0.05f, 0.55f}), hold.along({0.55f, 0, 0.83f}));
    else _weapon_orient_palm(_left, hold.along({0, 0.34f, 0.94f}), hold.along({-0.15f, 0.95f, 0}));
}

// The common finger pose comes first, as the later calls refine it. A reloading hand is left out
// of it, though the right one still closes on the grip. GUARD_CURL has the last word on a fore-end
// held from below.
void PoseMod::_close_on_gun(const Hold& hold) {
    const char* const closed = hold.pistol ? "pistol_aim" : "rifle_aim";
    if (hold.left != Hold::RELOADS)
        for (const Side* side : {&_right, &_left}) _set_fingers(closed, *side, 1);
    _weapon_fingers(_right, hold.gun.basis.x, true);
    if (hold.left != Hold::SUPPORTS) return;
    const bool from_below = hold.grip.support == GunGrip::OVAL;
    _weapon_fingers(_left, from_below ? hold.gun.basis.y : -hold.gun.basis.x, false, from_below);
    if (from_below) _t694_curl(_left, GUARD_CURL, 1);
}

// Wherever the chest has turned it, the face is on the target.
void PoseMod::_face_target(const Hold& hold) {
    // Neck and head take half each, and the head rides on the neck: a face 0.42 rad off gets 0.21
    // from both. Looking or aiming almost straight up or down leaves no heading to compare, so
    // nothing is turned.
    const Vec3 face = level(_skel->world_place().basis * _skel->global(_head).basis.z);
    if (length(face) < 0.1f || length(level(hold.way)) < 0.1f) return;
    const float off = yaw_between(face, hold.way) * hold.aw;
    for (const int bone : {_neck, _head}) _turn(bone, UP, 0.5f * off);
}

// The eye goes to the sights.
void PoseMod::_hold_head(const Hold& hold) {
    const float aw = hold.aw;
    if (sd_lay > 0.01f) {                        // who flies past raises his head
        constexpr float MOST = 1.2f;             // rad
        const Vec3 face = _skel->world_place().basis * _skel->global(_head).basis.z;
        // Turns the face the shortest way to the aim, up and down as well. Someone 1.5 rad off is
        // held to 1.2, so at full sd_lay each bone gets 0.6.
        for (const int bone : {_neck, _head}) _turn(bone, cross(face, hold.way), 0.5f * sd_lay * std::min(angle(face, hold.way), MOST));
        return;
    }
    _face_target(hold);
    _point(_neck, _head, UP + hold.way * 0.3f, 0.5f * aw);
    if (aw <= 0.01f || hold.pistol) return;
    if (held.get()->name == "ZG_RPG") {          // looks out below the tube
        _turn(_neck, hold.rt, -0.1f * aw);
        _turn(_head, hold.rt, -0.2f * aw);
        return;
    }
    // A model without a sight of its own gets one 7.5 cm above the grip. The eye belongs 1.5 cm
    // higher than the sight and 15 cm behind the grip.
    const Vec3 sight = Humanoid::socket(held.get(), "Sight");
    const Vec3 eye = hold.gun * Vec3{0, (somewhere(sight) ? sight.y : 0.075f) + 0.015f, -0.15f};
    // Goes back from the eye to the joint of the head, 7.5 cm below and 8.5 cm behind it, since
    // that joint is what _point can aim from the neck.
    const Vec3 way = eye - (UP * 0.075f + hold.fw * 0.085f) - _wpos(_neck);
    if (length(way) > 0.02f && weapon != "smg") _point(_neck, _head, way, CHEEK_WELD * aw);
    // Comes last, so that it bounds the sum of all the turns above.
    _limit_head(unit(level(hold.gun.basis.z)), HEAD_ROLL_MAX, HEAD_PITCH_MAX, aw);
}

// How well hands, gun and shoulder meet: metres and degrees.
void PoseMod::_tell_hold(const Hold& hold) {
    // Measures the bones as they stand, so it belongs after arms and fingers. l_miss is taken
    // against the wrist's goal as limited by speed: a hand still on its way to the gun shows no
    // miss there, but a gap in gun_l_gap.
    const Vec3 gl = hold.gun.basis.x, gz = hold.gun.basis.z;
    const Vec3 rs = _wpos(_right.arm), ls = _wpos(_left.arm), butt = hold.at({0, hold.grip.butt_y, -hold.grip.stock}) - rs;
    const auto degrees = [](Vec3 a, Vec3 b) { return std::acos(std::clamp(dot(unit(a), unit(b)), -1.0f, 1.0f)) / PI_DEG; };
    const auto yaw = [](Vec3 a, Vec3 b) { return std::atan2(a.z * b.x - a.x * b.z, a.x * b.x + a.z * b.z) / PI_DEG; };
    const Vec3 chest = cross(UP, level(ls - rs)), hips = cross(UP, level(_wpos(_left.up_leg) - _wpos(_right.up_leg)));
    diag = {{"r_miss", length(_wpos(_right.hand) - hold.at(hold.wrist))}, {"l_miss", length(_wpos(_left.hand) - hold.left_wrist)},
            {"butt_fwd", dot(butt, gz)}, {"butt_up", butt.y}, {"butt_lat", dot(butt, gl)}, {"butt_d", length(butt)},
            {"r_reach", length(_wpos(_right.hand) - rs)}, {"l_reach", length(_wpos(_left.hand) - ls)},
            {"r_elbow_dy", _wpos(_right.fore).y - rs.y}, {"l_elbow_dy", _wpos(_left.fore).y - ls.y},
            {"muzzle_pitch_deg", std::asin(std::clamp(gz.y, -1.0f, 1.0f)) / PI_DEG}, {"chest_twist_deg", yaw(hips, chest)},
            {"gun_vs_chest_deg", yaw(chest, gz)}, {"gun_head", length(hold.gun.origin - _wpos(_head))}};
    for (const Side* side : {&_right, &_left}) {
        const std::string of = side->left > 0 ? "l_" : "r_";
        const Vec3 hand = _wpos(side->hand), palm = _wpos(side->finger[MIDDLE][0]) - hand;
        diag[of + "wrist"] = degrees(hand - _wpos(side->fore), palm);
        diag[of + "twist"] = _rel_twist(side->fore, side->hand) / PI_DEG;
        diag[of + "curl"] = degrees(palm, _wpos(side->finger[MIDDLE][2]) - _wpos(side->finger[MIDDLE][1]));
        // The middle of the palm is taken as 0.6 of the way from the wrist to the root of the
        // middle finger. The left is measured to the fore-end, the right to the gun's origin,
        // which lies in the grip.
        diag[side->left > 0 ? "gun_l_gap" : "gun_r_gap"] = length(hand + palm * 0.6f - (side->left > 0 ? hold.at(hold.grip.fore) : hold.gun.origin));
    }
}

// A line for each aimed long gun, with HOLD_DBG.
void PoseMod::_say_hold(const Hold& hold) const {
    // The variable is looked up once, at the first call; setting it later changes nothing.
    static const bool told = run::env_set("HOLD_DBG");
    if (!told || hold.pistol || hold.aw <= 0.95f) return;
    const Vec3 rs = _wpos(_right.arm), butt = hold.at({0, hold.grip.butt_y, -hold.grip.stock}) - rs;
    say("HOLD %s over=%.3f ahead=%.3f butt-sh fw=%.3f up=%.3f rt=%.3f eye-up=%.3f sp2-sh fw=%.3f", weapon.c_str(), double(hold.over),
        double(dot(hold.gun.origin - _wpos(_spine2), hold.fw)), double(dot(butt, hold.fw)), double(butt.y), double(dot(butt, hold.rt)),
        double(_wpos(_head).y - rs.y), double(dot(_wpos(_spine2) - rs, hold.fw)));
}
