// Fingers: round a grip, on a trigger, and loose.
#include "characters/humanoid.h"
#include "pose/curls.h"
#include "pose/directions.h"
#include "pose/gun_hold.h"

#include "platform/print.h"
#include "platform/run.h"

#include <algorithm>

namespace {

// A pistol sits exactly in the hand: both as the model was made, in the gun's space.
constexpr Vec3 PISTOL_SOCKET{0, -0.018f, -0.008f}, PISTOL_LEFT_WRIST{0.05f, -0.045f, -0.045f};

constexpr Curl ROUND_THE_GRIP{{}, {72, 82, 42}, {76, 82, 42}, {80, 80, 40}},
               ROUND_THE_FIST{{55, 65, 40}, {58, 68, 40}, {60, 70, 40}, {62, 72, 38}};

// An empty hand
constexpr struct { Vec3 bends; } RELAXED[] = {{{16, 24, 14}}, {{20, 28, 16}}, {{24, 31, 17}}, {{28, 33, 17}}};

}  // namespace

// palm_in: from the palm to what it holds.
void PoseMod::_weapon_fingers(const Side& side, Vec3 palm_in, bool trigger, bool foreend) {
    if (side.hand < 0 || side.finger[MIDDLE][0] < 0 || side.finger[THUMB][0] < 0) return;
    const GunGrip grip = weapon_profile(held.get());
    // Directions are built from the bones rather than from the hand's own axes: base runs from
    // wrist to middle knuckle, and radial and inside are the thumb's side and the palm's side with
    // their share along base taken out.
    const Vec3 hand = _wpos(side.hand), base = unit(_wpos(side.finger[MIDDLE][0]) - hand);
    const Vec3 radial = unit(without(_wpos(side.finger[THUMB][0]) - hand, base)), inside = unit(without(palm_in, base));
    const Transform gun = held ? held.get()->world_place() : Transform{};

    // Each pair is the cosine along base and the sine along inside, summed from the knuckle on.
    // FIST thus stands at 65, 145 and 205 degrees, so its joints bend by 65, 80 and 60.
    constexpr Vec2 FIST[] = {{0.422618f, 0.906308f}, {-0.819152f, 0.573576f}, {-0.906308f, -0.422618f}},
                   FORE_END[] = {{0.1f, 0.995f}, {-0.05f, 0.999f}, {-0.6f, 0.8f}}, SLIM[] = {{0.15f, 0.989f}, {-0.4f, 0.9165f}, {-0.9f, 0.4359f}};
    const Vec2* const bends = !foreend ? FIST : grip.short_oval ? SLIM : FORE_END;
    for (const Finger finger : {INDEX, MIDDLE, RING, PINKY}) {
        const int* const joints = side.finger[finger];
        // The trigger finger stays out of the curl, because _pull_trigger places its whole chain
        // from the gun.
        if (trigger && finger == INDEX) {
            _pull_trigger(side, gun, grip.trigger);
            continue;
        }
        // Root to tip, since turning a joint carries the ones after it along. The fourth entry is
        // only the end that the third points to.
        for (int j = 0; j < 3; ++j) _point(joints[j], joints[j + 1], base * bends[j].x + inside * bends[j].y);
    }

    const int* const thumb = side.finger[THUMB];
    if (foreend) {
        // At a fore-end the thumb is placed from the gun: its third joint goes to grip.thumb, then
        // the last bone lies along the barrel.
        _ik(thumb[0], thumb[1], thumb[2], gun * grip.thumb, unit(gun.basis.x) + unit(gun.basis.y), 1);
        _point(thumb[2], thumb[3], gun.basis.z);
        return;
    }
    const Vec3 on_grip[] = {inside * 0.95f + radial * 0.25f - base * 0.05f, base * 0.95f + inside * 0.2f, base - radial * 0.08f};
    const Vec3 along[] = {base * 0.75f + radial * 0.6f, base * 0.98f - radial * 0.1f, base * 0.98f - radial * 0.15f};
    for (int j = 0; j < 3; ++j) _point(thumb[j], thumb[j + 1], (trigger ? on_grip : along)[j]);
}

// From the right round the front of the guard, the last joint across the trigger.
void PoseMod::_pull_trigger(const Side& side, const Transform& gun, Vec3 trigger) {
    const int* const joints = side.finger[INDEX];
    // The joint before the tip has to stop one bone length short of the trigger, so that the last
    // bone ends on it. The vector across is about 0.997 long, near enough to use without
    // normalising.
    const Vec3 tip = gun * trigger, across = gun.basis * Vec3{0.9f, 0, -0.43f};
    const float last = length(_wpos(joints[3]) - _wpos(joints[2]));
    _c436_ik(joints[0], joints[1], joints[2], tip - across * last, gun.basis * Vec3{-1, 0, 0.2f}, 1);
    // Measured again from where the joint really went, so the tip still points at the trigger when
    // the finger couldn't reach its goal.
    _point(joints[2], joints[3], tip - _wpos(joints[2]));
}

// The last word on hands: loose ones hang loosely, and a single pistol sits exactly in both.
void PoseMod::_ws_hands_final() {
    static const bool off = run::env_set("ZG_NO_WS_HANDS");
    Node* const item = held.get();
    static const bool told = run::env_set("ZG_WS_DBG");
    if (told) say("WS call has=%d held=%d w=%s sit=%d acro=%.2f reload=%.2f insp=%.2f draw=%.2f dual=%d", !off && _socket >= 0, item && item->visible,
                  weapon.c_str(), sitting, double(acro_k), double(reload_k), double(inspect_k), double(draw_k), dual);
    // In these states the hands stay as the earlier steps posed them, even when they are empty.
    if (off || _socket < 0 || sitting || riding > 0 || swimming || acro_k > 0.01f || hum->dead) return;
    if (!item || !item->visible) {
        for (const Side* side : {&_right, &_left}) _ws_reset_fingers(*side), _ws_relax(*side);
        return;
    }
    if (weapon == "bat") return;                 // its hilt has closed them
    // Whatever else he holds gets a plain fist, in the right hand only.
    if (!_holds_gun()) return _ws_fist(_right);
    // Long guns keep the fingers they already have. No reload means a negative reload_k, so 0
    // already counts as one.
    if (weapon == "pistol" && !dual && reload_k < 0 && inspect_k <= 0.001f && draw_k <= 0.05f) _ws_pistol_hands(item);
}

// Takes only the rotation from the rest pose, so that the curls that follow don't add to an older
// grip. Joints that the skeleton lacks are skipped.
void PoseMod::_ws_reset_fingers(const Side& side) {
    for (const auto& joints : side.finger)
        for (int j = 0; j < 3; ++j) {
            if (joints[j] < 0) continue;
            BonePose pose = _skel->pose(joints[j]);
            pose.rotation = quat((*_skel->bones)[size_t(joints[j])].rest.basis);
            _skel->set_pose(joints[j], pose);
        }
}

// Finds the palm's side from the knuckles: the line from little finger to index, crossed with the
// one from wrist to middle finger. On mirrored hands that product comes out on opposite sides,
// which the factor -side.left evens out. The index curls with the others, as no trigger is asked
// for.
void PoseMod::_ws_fist(const Side& side) {
    if (side.finger[MIDDLE][0] < 0 || side.finger[INDEX][0] < 0 || side.finger[PINKY][0] < 0) return;
    const Vec3 m = _wpos(side.finger[MIDDLE][0]) - _wpos(side.hand), r = _wpos(side.finger[INDEX][0]) - _wpos(side.finger[PINKY][0]);
    _weapon_fingers(side, cross(r, m) * -side.left, false);
}

// Builds the hand's frame from the knuckles, with m along it, r towards the index and n out of the
// palm, and hangs each finger in the plane of its own base and n.
void PoseMod::_ws_relax(const Side& side) {
    if (side.finger[MIDDLE][0] < 0 || side.finger[INDEX][0] < 0 || side.finger[PINKY][0] < 0) return;
    const Vec3 hand = _wpos(side.hand), m = unit(_wpos(side.finger[MIDDLE][0]) - hand);
    const Vec3 r = unit(without(_wpos(side.finger[INDEX][0]) - _wpos(side.finger[PINKY][0]), m)), n = cross(r, m) * -side.left;
    for (int finger = INDEX; finger <= PINKY; ++finger) {
        const int* const joints = side.finger[finger];
        if (joints[0] < 0 || joints[3] < 0) continue;
        // The fingers keep some of their natural spread: each base goes 0.55 of the way to the
        // middle finger's line, then is laid flat in the palm's plane.
        const Vec3 d = unit(_wpos(joints[0]) - hand), base = unit(without(finger == MIDDLE ? d : toward(d, m, 0.55f), n));
        const Vec3 bends = RELAXED[finger - INDEX].bends * PI_DEG;
        float sum = 0;
        int j = 0;
        for (const float bend : {bends.x, bends.y, bends.z}) {
            // Bends add up along the finger, since _point wants a direction in the world and not
            // an angle to the bone before. The index's 16, 24 and 14 degrees become 16, 40 and 54.
            sum += bend;
            _point(joints[j], joints[j + 1], base * std::cos(sum) + n * std::sin(sum));
            ++j;
        }
    }
    const int* const thumb = side.finger[THUMB];
    const Vec3 ways[] = {m * 0.7f + n * 0.3f + r * 0.45f, m * 0.85f + n * 0.3f + r * 0.1f, m * 0.85f + n * 0.45f};
    for (int j = 0; j < 3; ++j) _point(thumb[j], thumb[j + 1], ways[j]);
}

// Works backwards from the gun, which stays where it is: the arms are solved to bring both hands
// to it, and the fingers close afterwards.
void PoseMod::_ws_pistol_hands(Node* item) {
    const Basis body = _body();
    const Vec3 fw = unit(level(body.z)), rt = unit(-body.x);
    Transform gun = item->world_place();
    // Through a quaternion and back, to drop any scale: the offsets below are metres, and the axes
    // must have unit length.
    gun.basis = basis(quat(gun.basis));
    const Vec3 gx = gun.basis.x, gy = gun.basis.y, gz = gun.basis.z;

    // Where must the hand be, so that the socket in it sits on the gun's?
    const Transform skel = _skel->world_place();
    // The socket's y lies along the barrel and its z along the gun's top, the same pairing that
    // _hand_xf reads the other way round.
    const Transform socket{gun.basis * Basis{{-1, 0, 0}, {0, 0, 1}, {0, 1, 0}}, gun * PISTOL_SOCKET};
    Transform in_hand = (*_skel->bones)[size_t(_socket)].rest;
    // The rest offset is in the skeleton's units, so it needs the skeleton's scale before it meets
    // world positions.
    in_hand.origin *= length(skel.basis.x);
    const Transform hand = socket * inverse(in_hand);
    // The hand is turned after the arm is solved, because moving the arm carries it along. The
    // second round starts from the pose that the first one left.
    for (int i = 0; i < 2; ++i) {
        _ik(_right.arm, _right.fore, _right.hand, hand.origin, -UP + rt * 0.45f - fw * 0.1f, 1);
        _set_turn(_right.hand, inverse(quat(skel.basis)) * quat(hand.basis));
    }
    const auto lay_thumb = [&](const Side& side, Vec3 first, Vec3 second) {
        const int* const thumb = side.finger[THUMB];
        _point(thumb[0], thumb[1], first);
        _point(thumb[1], thumb[2], second);
        _point(thumb[2], thumb[3], gz);
    };
    static const bool told = run::env_set("ZG_WS_DBG");
    if (told) {
        const Basis in_palm = (_skel->world_place() * _skel->global(_socket)).basis;
        // Both dot products come to 1 when the socket matches the gun. reach_cm is what the arm
        // lacked to the wrist's goal, miss_cm what is left at the socket.
        say("WSPOS miss_cm=%.2f ydotz=%.3f zdoty=%.3f reach_cm=%.2f", double(100 * length(_wpos(_socket) - socket.origin)), double(dot(unit(in_palm.y), gz)),
            double(dot(unit(in_palm.z), gy)), double(100 * length(_wpos(_right.hand) - hand.origin)));
    }
    // Keep this order: rest, curl, then trigger and thumb, which replace what the curl did to
    // them.
    _ws_reset_fingers(_right);
    _t694_curl(_right, ROUND_THE_GRIP, 1);
    _pull_trigger(_right, gun, weapon_profile(item).trigger);
    lay_thumb(_right, gz * 0.55f + gx * 0.55f - gy * 0.15f, gz * 0.92f + gx * 0.2f - gy * 0.05f);

    for (int i = 0; i < 2; ++i) {
        _ik(_left.arm, _left.fore, _left.hand, gun * PISTOL_LEFT_WRIST, -UP - rt * 0.55f - fw * 0.15f, 1);
        _orient_hand(_left, gx * -0.45f - gy * 0.35f + gz * 0.75f, gy * 0.9f + gz * 0.3f);
    }
    _ws_reset_fingers(_left);
    _t694_curl(_left, ROUND_THE_FIST, 1);
    lay_thumb(_left, gz * 0.8f + gy * 0.35f - gx * 0.5f, gz * 0.9f + gy * 0.3f - gx * 0.3f);
}
