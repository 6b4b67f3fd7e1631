// Both hands on the gun, wherever the steps before have put it.
#include "pose/long_way.h"

#include "characters/humanoid.h"
#include "pose/directions.h"

#include "platform/json.h"

#include <algorithm>

namespace {

// Brings both hands to the gun's present place and records how well they hold it. The right hand
// goes first, because a fist support takes its contact from the right palm. Arms are moved either
// by reach, with a pole for the elbow, or joint by joint through _turn_joints, and the palm is
// turned between passes. Since turning the palm shifts it, the methods measure the gap again and
// correct the arm. _snap_grip stores positions at one moment, and grip_report later compares them
// and adds some live values.
constexpr Vec3 RPG_FRONT{0, 0.042f, 0.28f};

// Rounds to the nearest multiple: 0.013 with a step of 0.005 gives 0.015. The step must not be
// zero.
float to_step(float v, float step) { return std::round(v / step) * step; }

}  // namespace

GunGrip::Support LongWay::_support_kind() const {
    return p.weapon == "pistol" ? GunGrip::FIST : named("ZG_RPG") ? GunGrip::VERTICAL : weapon_profile(p.held.get()).support;
}

Vec3 LongWay::_support_fore_local() const {
    if (named("ZG_RPG")) return RPG_FRONT;
    Vec3 fore = weapon_profile(p.held.get()).fore;
    if (named("ZG_RifleHQ") && fore.z < 0.34f) fore.z = 0.385f;
    return fore;
}

LongWay::Palm LongWay::_palm_on(GunGrip::Support kind, Vec3 point) const {
    const Gun g = gun();
    // A fist support ignores the point passed in and builds on the right palm, so the right hand
    // must already be in place.
    if (kind == GunGrip::FIST) {
        const Vec3 fist = palm_of(right), forward = fist - at(right.hand);
        // If palm and wrist of the right hand are less than 1.5 cm apart, their line is too short
        // to give a direction, and the gun's axes replace it.
        return {fist + g.x * 0.022f - g.y * 0.006f, length(forward) < 0.015f ? g.z * 0.8f + g.y * 0.2f : forward,
                g.y * 0.25f - g.x * 0.9f + g.z * 0.08f, -g.x, false};
    }
    const Vec3 on = point + g.x * 0.015f - g.y * 0.008f;
    if (kind == GunGrip::VERTICAL) return {on, g.z * 0.55f - g.y * 0.8f, g.z * 0.8f + g.y * 0.55f, -g.x, false};
    return {on, g.z * 0.55f - g.x * 0.8f, g.z * 0.8f + g.x * 0.55f, g.y, true};
}

float LongWay::_palm_len() const {
    const float palm = length(palm_of(left) - at(left.hand));
    // A length outside 4 to 16 cm is not believed and 8 cm is used, so an odd skeleton can't throw
    // the wrist target far off.
    return palm < 0.04f || palm > 0.16f ? 0.08f : palm;
}

void LongWay::_grip_palm_right() {
    const Gun g = gun();
    p._weapon_orient_palm(right, g.z * 0.94f + g.y * 0.34f, g.y * 0.95f + g.x * 0.15f);
}

void LongWay::_gun_support() {
    constexpr float MISSES = 0.03f;
    if (busy()) return;
    const Gun g = gun();
    const GunGrip::Support kind = _support_kind();
    const Vec3 wrist = g * weapon_profile(p.held.get()).wrist;
    // With the grip this far from the right shoulder, neither hand is moved.
    if (length(at(right.arm) - wrist) > 0.95f) return;
    const Vec3 pole = kind == GunGrip::FIST ? -UP + rt * 0.45f - fw * 0.15f : -UP + rt * 0.7f - fw * 0.15f;
    // A second try with the elbow pulled lower, if the first leaves more than 3 cm.
    if (reach(right, wrist, pole) > MISSES) reach(right, wrist, pole - UP * 0.2f);
    _grip_palm_right();
    p._weapon_fingers(right, g.x, true);
    // The left hand would follow the right palm, so it isn't sent there while the right hand is
    // still far from the gun.
    if (kind == GunGrip::FIST && length(at(right.hand) - g.place.origin) > 0.35f) return;
    const Vec3 left_pole = p.weapon == "smg" ? UP * -1.05f - rt * 0.62f - fw * 0.28f : -UP - rt * (kind == GunGrip::FIST ? 0.7f : 0.4f) - fw * 0.15f;
    _hand_to_contact(_palm_on(kind, g * _support_fore_local()), left_pole);
}

float LongWay::_hand_to_contact(const Palm& palm, Vec3 pole) {
    // The arm is solved for the wrist, so the target is set back from the contact along the palm:
    // 0.0704 m for a palm of 0.08 m.
    const Vec3 wrist = palm.at - unit(palm.forward) * (0.88f * _palm_len());
    if (reach(left, wrist, pole) > 0.03f) reach(left, wrist, pole - UP * 0.2f);
    const auto turn = [&] { p._weapon_orient_palm(left, palm.forward, palm.row); };
    const auto gap = [&] { return length(palm_of(left) - palm.at); };
    // Moves the wrist by exactly what the palm lacks, whatever the hand's present turn.
    const auto come_nearer = [&] { reach(left, at(left.hand) + palm.at - palm_of(left), pole); };
    turn();
    // Turning the palm carries it off the contact and moving the arm may tilt it, so the two
    // alternate, at most three times.
    for (int i = 0; i < 3 && gap() > 0.028f; ++i) come_nearer(), turn();
    if (p.inspect_k <= 0.001f) {
        p._weapon_fingers(left, palm.inside, false, palm.foreend);
        // The gap is measured again after the fingers close; one last arm move takes up what is
        // left.
        if (gap() > 0.028f) come_nearer();
    }
    return gap();
}

// Joint after joint, the nearest to the hand first, turns until `end` is there. Answers what is left, m.
float LongWay::_turn_joints(const int* from, int joints, int end, Vec3 target, int rounds, float enough) {
    float miss = 1;
    for (int round = 0; round < rounds; ++round) {
        for (int k = 0; k < joints; ++k) {
            if (from[k] < 0) continue;
            // The end's position is read again for each joint, because the joint before has moved
            // it. The hinge is perpendicular to both lines, so turning about it swings the end
            // towards the target.
            const Vec3 here = at(from[k]), to_end = at(end) - here, to_target = target - here, hinge = cross(to_end, to_target);
            // An end or target lying on the joint, or both in one line with it, defines no hinge,
            // so the joint is passed over.
            if (length(to_end) < 0.002f || length(to_target) < 0.002f || length(hinge) < 0.00015f) continue;
            // No joint turns more than 0.7 rad at a time, which leaves part of the way to the
            // others. Turns under 0.003 rad are dropped.
            if (const float turn = angle(to_end, to_target); turn >= 0.003f) p._turn(from[k], hinge, std::min(turn, 0.7f));
        }
        miss = length(at(end) - target);
        if (miss <= enough) break;
    }
    return miss;
}

float LongWay::_t530_ccd(const Side& side, Vec3 target, int rounds) {
    const int chain[] = {side.fore, side.arm, side.shoulder};
    return _turn_joints(chain, 3, side.hand, target, rounds, 0.018f);
}

float LongWay::_t536_ccd_middle(const Side& side, Vec3 target, int rounds) {
    // Without a middle finger bone there is no end point for this longer chain, so the
    // wrist-driven method takes over.
    if (side.finger[PoseMod::MIDDLE][0] < 0) return _t533_ccd_palm(side, target, rounds);
    const int chain[] = {side.hand, side.fore, side.arm, side.shoulder};
    return _turn_joints(chain, 4, side.finger[PoseMod::MIDDLE][0], target, rounds, 0.016f);
}

// The palm by way of the wrist, which keeps its turn.
float LongWay::_t533_ccd_palm(const Side& side, Vec3 target, int rounds) {
    const bool has_palm = side.finger[PoseMod::MIDDLE][0] >= 0;
    float miss = 1;
    for (int i = 0; i < 3 && miss > 0.018f; ++i) {
        // The offset from wrist to palm is read anew in each pass, since turning the arm swings it
        // round.
        Vec3 palm = has_palm ? palm_of(side) - at(side.hand) : Vec3{};
        // An offset outside 1.5 to 18 cm is dropped, and the wrist itself then goes to the target.
        if (length(palm) < 0.015f || length(palm) > 0.18f) palm = {};
        // Each pass gets a third of the rounds but at least four: 18 gives 6, while 10 gives 4.
        _t530_ccd(side, target - palm, std::max(4, rounds / 3));
        miss = length((has_palm ? palm_of(side) : at(side.hand)) - target);
    }
    return miss;
}

void LongWay::_t530_right_to_grip() {
    const Gun g = gun();
    const Vec3 wrist = g * weapon_profile(p.held.get()).wrist, pole = -UP + rt * 0.65f - fw * 0.15f;
    // Joint turning comes first; if it leaves more than 3 cm, reach gets up to four tries, and
    // then the joints turn once more.
    if (_t530_ccd(right, wrist, 8) > 0.03f) {
        float miss = 1;
        for (int i = 0; i < 4 && miss > 0.022f; ++i) miss = reach(right, wrist, pole);
        if (miss > 0.022f) _t530_ccd(right, wrist, 10);
    }
    _grip_palm_right();
    p._weapon_fingers(right, g.x, true);
}

float LongWay::_t530_left_to(Vec3 point, bool upright) {
    const Gun g = gun();
    Palm palm = _palm_on(upright ? GunGrip::VERTICAL : GunGrip::OVAL, point);
    palm.at = point + g.x * 0.012f - g.y * 0.006f;
    _t530_ccd(left, palm.at, 12);
    _hand_to_contact(palm, -UP - rt * 0.55f - fw * 0.15f);
    // Measured to the bare point, not to the offset contact, so a perfectly laid palm still
    // answers about 0.013.
    return length(palm_of(left) - point);
}

void LongWay::_t531_seat_right() {
    if (_t530_ccd(right, gun() * weapon_profile(p.held.get()).wrist, 10) < 0.1f) _grip_palm_right();
}

// nudge: the gun may come a little to the hand.
float LongWay::_t533_seat_left(Vec3 in_gun, bool upright, bool nudge) {
    float miss = _t536_ccd_middle(left, gun() * in_gun, 18);
    // The gun is moved only for a middling miss: below 2.2 cm it isn't needed, and from 12 cm the
    // hand is too far off.
    if (nudge && miss > 0.022f && miss < 0.12f) {
        shift(palm_of(left) - gun() * in_gun, 0.06f);
        miss = _t536_ccd_middle(left, gun() * in_gun, 12);
    }
    if (miss < 0.12f) {
        // The empty point does no harm, as only the palm's directions are used from this result.
        const Palm palm = _palm_on(upright ? GunGrip::VERTICAL : GunGrip::OVAL, {});
        p._weapon_orient_palm(left, palm.forward, palm.row);
        // Turning the palm has moved the finger joint, so the arm is brought back to the point.
        _t536_ccd_middle(left, gun() * in_gun, 10);
    }
    return length(palm_of(left) - gun() * in_gun);
}

// The left hand round the right fist.
float LongWay::_t533_pistol_wrap() {
    // The left hand's target is derived from the right palm, so the right hand is seated before it
    // is read.
    _t531_seat_right();
    const Gun g = gun();
    const Vec3 on = palm_of(right) + g.x * 0.016f - g.y * 0.004f;
    if (_t533_ccd_palm(left, on, 16) < 0.12f) {
        p._weapon_orient_palm(left, g.z * 0.8f + g.y * 0.2f, g.y * 0.25f - g.x * 0.9f);
        _t533_ccd_palm(left, on, 10);
    }
    return length(palm_of(left) - palm_of(right));
}

// Hands that have drifted off the gun close round it again.
void LongWay::_t528_grip_tighten() {
    if (busy() || p.draw_k > 0.15f) return;
    const Gun g = gun();
    const Vec3 wrist = g * weapon_profile(p.held.get()).wrist, left_pole = -UP - rt * 0.5f - fw * 0.15f;
    if (length(at(right.hand) - wrist) > 0.032f && length(at(right.arm) - wrist) < 0.92f) {
        reach(right, wrist, -UP + rt * 0.65f - fw * 0.15f);
        _grip_palm_right();
        p._weapon_fingers(right, g.x, true);
    }
    const GunGrip::Support kind = _support_kind();
    if (kind == GunGrip::FIST) {
        if (length(palm_of(left) - palm_of(right)) > 0.085f) _hand_to_contact(_palm_on(kind, {}), left_pole);
        return;
    }
    Vec3 fore = _support_fore_local();
    // When the gun is low or the fore-end is too far for the left arm, the hand holds nearer the
    // grip: 0.35 becomes 0.147, within 0.1 to 0.18.
    if (p.aim_w < 0.3f || length(at(left.arm) - g * fore) > 0.88f) fore.z = std::clamp(fore.z * 0.42f, 0.1f, 0.18f);
    if (length(palm_of(left) - g * fore) > 0.04f) _hand_to_contact(_palm_on(kind, g * fore), left_pole);
}

// Bones and gun points are stored together, so distances between them belong to one pose even if
// the body moves afterwards.
void LongWay::_snap_grip() {
    const Gun g = gun();
    for (const char* bone : {"LeftHand", "LeftHandMiddle1", "RightHand", "RightHandMiddle1", "LeftForeArm", "RightForeArm", "Head", "Neck", "Hips",
                             "RightArm", "LeftArm"})
        _grip_snap[bone] = p._wpos(bone);
    _grip_snap["__gun"] = g.place.origin;
    _grip_snap["__grip"] = g * weapon_profile(p.held.get()).wrist;
    _grip_snap["__fore"] = g * _support_fore_local();
}

Vec3 LongWay::grip_pos(std::string_view name) const {
    const auto found = _grip_snap.find(name);
    return found == _grip_snap.end() ? NOWHERE : found->second;
}

Json LongWay::grip_report() const {
    // Before the first snapshot, distances and heights are given as 0, which then doesn't mean a
    // perfect hold.
    const auto apart = [&](const char* a, const char* b) { return _grip_snap.empty() ? 0 : to_step(length(grip_pos(a) - grip_pos(b)), 0.005f); };
    const auto high = [&](const char* what) { return _grip_snap.empty() ? 0 : to_step(grip_pos(what).y, 0.01f); };
    const float palms = apart("LeftHandMiddle1", "RightHandMiddle1"), fore = apart("LeftHandMiddle1", "__fore"), grip = apart("RightHand", "__grip");
    const Node *const item = p.held.get(), *const casing = _t528_casing.get(), *const bolt = _bolt_active() ? _bolt.get() : nullptr;
    const Vec3 knob = bolt ? bolt->world_place().origin : Vec3{};
    // Taken from the live pose, not the snapshot; -1 means there is no active bolt.
    const auto to_knob = [&](Vec3 from) { return bolt ? to_step(length(from - knob), 0.005f) : -1; };
    return {{"palm_fist", palms}, {"lh_fore", fore}, {"rh_grip", grip}, {"lh_grip", apart("LeftHand", "__grip")},
            {"lh_palm_grip", apart("LeftHandMiddle1", "__grip")}, {"lh_to_rh", apart("LeftHand", "RightHand")},
            {"dbg_palm_fist", palms}, {"dbg_lh_fore", fore}, {"dbg_rh_grip", grip}, {"dbg_l_miss", fore}, {"dbg_r_miss", grip},
            {"head_y", high("Head")}, {"gun_y", high("__gun")},
            {"weapon", p.weapon}, {"held", item != nullptr}, {"held_name", item ? item->name : ""},
            {"aim_w", to_step(p.aim_w, 0.01f)}, {"speed", to_step(p.speed, 0.01f)}, {"fire_t", to_step(p.fire_t, 0.01f)}, {"wall_k", to_step(p.wall_k, 0.01f)},
            {"bolt_on", _bolt_active()}, {"rh_to_bolt", to_knob(at(right.hand))}, {"rh_to_bolt_live", to_knob(palm_of(right))},
            {"casing_d", casing && item ? to_step(length(casing->world_place().origin - item->world_place().origin), 0.01f) : -1},
            {"gap_max", to_step(_t530_gap_max, 0.005f)}, {"gap_which", _t530_gap_which}};
}
