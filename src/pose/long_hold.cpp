// The chest turns to the target, and the gun goes to where it is carried or aimed from.
#include "pose/long_way.h"

#include "characters/humanoid.h"
#include "pose/directions.h"

#include "platform/run.h"

#include <algorithm>

namespace {

// Turns the body towards the target and works out where the gun is carried or aimed. _tb_gun
// passes one Hold through the steps, and each changes the wanted place in it; the gun gets that
// place once, after the last step. The torso turns first, since later steps measure from the
// shoulders, and arms and head follow after the gun is set. With a clip, _lower supplies the
// carried place and _from_clip blends the aimed one over it; without a clip, _lower does both.
constexpr float UPRIGHT = 10 * PI_DEG;           // as far as an aiming chest leans

// Aims as it once did.
bool older() {
    // The setting is read on the first call and kept, so a later change has no effect.
    static const bool asked = run::env_set("T568_OLDPOSTURE");
    return asked;
}

}  // namespace

void LongWay::_tb_gun() {
    Hold hold = p._take_up(*p.held.get());
    p._turn_torso(hold);
    _t568_stand_long_aim();
    _lower(hold);
    if (hold.by_clip) _from_clip(hold);
    p._kick_gun(hold);
    if (hold.inspected) p._inspect_gun(hold);

    const Vec3 to_wrist = hold.at(hold.wrist) - at(right.arm);
    // Positive when the right wrist would lie beyond 92% of the arm's length. The gun is then
    // drawn towards the shoulder by that excess: an arm of 0.5 m and a wrist at 0.49 m give 0.03
    // m.
    hold.over = length(to_wrist) - 0.92f * arm_of(right);
    hold.gun.origin -= unit(to_wrist) * std::max(0.0f, hold.over);
    const float ahead = dot(hold.gun.origin - at(p._spine2), hold.fw);
    // The gun stays at least 0.18 m ahead of the upper chest, except when a clip aims it or a wall
    // pushes it back.
    if (ahead < 0.18f && !(hold.by_clip && hold.aw > 0.5f) && p.wall_k < 0.25f) hold.gun.origin += hold.fw * (0.18f - ahead);
    if (!hold.pistol && hold.aw > 0.5f && !hold.inspected && !older()) _level_sights(hold);
    if (p.draw_k > 0.001f && !hold.inspected) {
        const Node& item = *p.held.get();
        const float rise = 1 - std::min(p.draw_k, 1.0f);
        const Transform carried = p._carried(item, hold.fw, hold.rt), between = p._half_carried(item, hold.gun, hold.fw, hold.rt);
        // Drawing runs in two halves, from carried to a place between, and from there to the hold.
        // A draw_k of 0.25 means a rise of 0.75, halfway through the second.
        hold.gun = rise < 0.5f ? blend(carried, between, rise / 0.5f) : blend(between, hold.gun, (rise - 0.5f) / 0.5f);
    }
    if (p.wall_k > 0.001f && !hold.inspected) {
        const float k = std::min(p.wall_k, 1.0f);
        hold.gun.origin -= hold.gun.basis.z * (0.16f * k) + UP * (0.07f * k);
        hold.gun.basis = turned_about(hold.gun.basis, hold.gun.basis.x, -0.95f * k);
    }
    // Comes after all other moves of the gun, so that none of them can bring it back to the face.
    _keep_off(hold);
    place(hold.gun);

    p._say_hold(hold);
    p._hold_arms(hold);
    if (PoseMod::diagnosed()) p._tell_hold(hold);

    // The head stays nearly upright behind the sights.
    const float aw = hold.aw;
    p._face_target(hold);
    p._point(p._neck, p._head, UP * 0.92f + hold.way * 0.28f, 0.45f * aw);
    if (hold.pistol || aw <= 0.01f) return;
    if (named("ZG_RPG")) {
        p._turn(p._neck, hold.rt, -0.06f * aw);
        p._turn(p._head, hold.rt, -0.08f * aw);
        return;
    }
    if (older()) return p._hold_head(hold);
    // A gun pointing almost straight up or down has no usable level direction, so the hold's own
    // forward is taken.
    const Vec3 front = length(level(hold.gun.basis.z)) > 0.05f ? unit(level(hold.gun.basis.z)) : hold.fw;
    p._point(p._neck, p._head, UP * 0.94f + front * 0.32f, 0.55f * aw);
    p._limit_head(front, 0.14f, 10 * PI_DEG, aw);
}

// Carried low, or without a clip already as it is aimed.
void LongWay::_lower(Hold& hold) {
    const GunGrip& grip = hold.grip;
    // With a clip the aim counts as 0 here, so the result is purely the carried place that
    // _from_clip starts from.
    const float aw = hold.by_clip ? 0 : hold.aw;
    const Vec3 fw = hold.fw, rt = hold.rt, rs = at(right.arm), ls = at(left.arm);
    Vec3 base = lerp(lerp(rs, ls, 0.13f) + fw * 0.06f - UP * 0.03f, lerp(rs, ls, grip.medial) + fw * 0.035f + UP * (grip.pocket_y + 0.035f), aw);
    Vec3 ready = unit(fw * 0.8f - UP * 0.5f - rt * 0.3f);
    float reach = grip.stock, ready_reach = reach;
    if (hold.pistol) {
        base = (rs + ls) * 0.5f + rt * 0.03f + UP * lerp(-0.17f, 0.105f, aw);
        ready = unit(fw - UP * 0.3f - rt * 0.08f);
        const float arm = 0.9f * arm_of(right), across = length(rs - base);
        // Pythagoras gives how far ahead the arm can reach: 0.5 m of arm and 0.3 m across leave
        // 0.4, plus 0.07. The floor under the root keeps it real when the shoulder is further
        // across than the arm is long.
        reach = lerp(0.44f, std::sqrt(std::max(0.01f, arm * arm - across * across)) + 0.07f, aw);
        ready_reach = 0.27f;
    }
    Vec3 aim = unit(hold.target - base);
    if (length(level(aim)) >= 0.01f) aim = turn_about(UP, -beyond(yaw_between(hold.fw, aim), GUN_CONE)) * aim;
    const Vec3 way = aw >= 0.999f ? aim : toward(ready, aim, aw);
    hold.gun = {gun_frame(way, grip.bore_pitch), base + way * lerp(ready_reach, reach, aw)};
    if (hold.pistol) return;
    // A long gun is set by its butt, not by its origin, so this replaces the origin worked out
    // above.
    hold.gun.origin = base - hold.gun.basis * Vec3{0, grip.butt_y, -reach};
    // The tilt about the barrel is 0.35 rad when carried and fades to none at full aim.
    if (aw < 0.999f) hold.gun.basis = turned_about(hold.gun.basis, way, -0.35f * (1 - aw));
}

// The clip's right hand says where an aimed gun is; from there it rises to the eye and comes back until the left hand reaches it.
void LongWay::_from_clip(Hold& hold) {
    // The clip's elbow directions are kept before the arms are moved to the gun, and also when
    // there is no aim to blend.
    hold.right_elbow = at(right.fore) - at(right.arm);
    hold.left_elbow = at(left.fore) - at(left.arm);
    if (hold.aw <= 0.001f) return;
    const GunGrip& grip = hold.grip;
    const bool smg = p.weapon == "smg";
    const Vec3 hand = at(right.hand), way = unit(hold.target - hand), front = unit(level(way));
    Transform gun{gun_frame(way, grip.bore_pitch), {}};
    // Places the gun so that its wrist point falls on the clip's right hand.
    gun.origin = hand - gun.basis * grip.wrist;
    const Vec3 head = at(p._head);
    const Vec3 eye = hold.pistol || p._head_top < 0 ? head + UP * 0.075f + front * 0.085f : lerp(head, at(p._head_top), 0.55f) + front * 0.08f;
    const auto sight = [&] { return (gun * Vec3{0, sight_or({0, hold.pistol ? 0.055f : 0.075f, 0}).y, 0}).y; };
    static const bool stretched = run::env_set("T566_PISTOL");
    if (hold.pistol && stretched) {
        // A hand less than 0.45 m ahead of the eye is stretched further, by at most 0.3 m; the
        // loop takes back 2 cm at a time until the right arm can follow.
        float further = std::clamp(0.45f - dot(hand - eye, way), 0.0f, 0.3f);
        for (int i = 0; i < 16 && further > 0 && length(at(right.arm) - hand - way * further) > 0.98f * arm_of(right); ++i) further -= 0.02f;
        gun.origin += way * std::max(further, 0.0f);
        gun.origin.y += std::clamp(eye.y - 0.075f - sight(), -0.04f, 0.07f);
    } else {
        const bool low = hold.pistol || smg;
        gun.origin.y += std::clamp(eye.y - (low ? 0.04f : 0.015f) - sight(), 0.0f, hold.pistol ? 0.12f : smg ? 0.08f : 0.06f);
    }
    if (!hold.pistol) {
        const Vec3 ls = at(left.arm);
        const float gap = smg ? 0.07f : 0.03f;
        // How far the butt lies ahead of the right shoulder along the aim. It is carried along
        // below as the room left for coming back.
        float behind = dot(gun * Vec3{0, grip.butt_y, -grip.stock} - at(right.arm), way);
        gun.origin += way * std::max(0.0f, gap - behind);
        behind = std::max(behind, gap);
        const auto wrist = [&] {
            return gun * (grip.fore + (grip.support == GunGrip::VERTICAL ? Vec3{0.025f, -0.045f, -0.095f} : Vec3{grip.support_x, -0.041f, -0.045f}));
        };
        for (int i = 0; i < 3; ++i) {
            const float beyond = length(wrist() - ls) - 0.955f * arm_of(left);
            if (beyond <= 0.002f || behind <= 0.025f) break;
            // Coming back along the aim shortens the left arm's reach only by the cosine between
            // them: 0.02 m too far at a cosine of 0.5 needs 0.04 m. The floor of 0.35 keeps the
            // step bounded, and 2.5 cm ahead of the shoulder must remain.
            const float back = std::min(beyond / std::max(0.35f, dot(unit(wrist() - ls), way)), behind - 0.025f);
            gun.origin -= way * back;
            behind -= back;
        }
        // What the left arm still lacks is made up by moving its shoulder, at most 0.13 m.
        if (const float beyond = length(wrist() - ls) - 0.955f * arm_of(left); beyond > 0.005f)
            p._point(left.shoulder, left.arm, ls + unit(wrist() - ls) * std::min(1.15f * beyond, 0.13f) - at(left.shoulder));
    }
    hold.gun = blend(hold.gun, gun, smoothstep(0, 1, hold.aw));
}

// A long gun pivots on its butt until the sights are at the eye, and beds in the shoulder.
void LongWay::_level_sights(Hold& hold) {
    const Vec3 in_gun{0, hold.grip.butt_y, -hold.grip.stock};
    const float eye = p._head_top < 0 ? at(p._head).y + 0.11f : lerp(at(p._head), at(p._head_top), 0.42f).y;
    Vec3 butt = hold.at(in_gun);
    const Vec3 sight = hold.at({0, sight_or({0, 0.075f, 0}).y, 0}) - butt;
    // Sights almost level with the butt along the barrel would give a meaningless angle, so the
    // gun isn't pivoted then.
    if (const float along = dot(sight, hold.gun.basis.z); std::abs(along) > 0.04f) {
        // The turn is the angle from butt to eye minus the present angle to the sight. With the
        // sight 0.4 m ahead, 0.08 m up and 0.12 m wanted, it is about 5.4 degrees.
        const float rises = std::clamp(std::atan2(eye - 0.012f - butt.y, along) - std::atan2(sight.y, along), -6 * PI_DEG, 16 * PI_DEG);
        if (std::abs(rises) > 0.35f * PI_DEG) {
            hold.gun.basis = turned_about(hold.gun.basis, hold.gun.basis.x, -rises);
            // The turn was about the gun's origin, so the origin is set anew to keep the butt
            // where it was.
            hold.gun.origin = butt - hold.gun.basis * in_gun;
        }
    }
    Vec3 into = at(right.arm) - hold.gun.basis.z * 0.03f + UP * 0.015f - butt;
    if (length(into) > 0.08f) into = unit(into) * 0.08f;
    // Applied after the 8 cm cap, so keeping the butt 0.1 m below the eye takes precedence over
    // it.
    into.y = std::min(into.y, eye - 0.1f - butt.y);
    hold.gun.origin += into;
}

// Short guns keep clear of the face, the launcher's tube of the ear.
void LongWay::_keep_off(Hold& hold) {
    Vec3& origin = hold.gun.origin;
    const Vec3 way = unit(hold.gun.basis.z), head = at(p._head);
    const auto push = [&](float from, float to, float clear, Vec3 otherwise) {
        // The point of the barrel line nearest the head, within the given stretch about the
        // origin. If it is 0.08 m away and 0.12 is required, the gun moves 0.04 m straight
        // outwards.
        const Vec3 off = origin + way * std::clamp(dot(head - origin, way), from, to) - head;
        if (length(off) < clear) origin += (length(off) < 0.001f ? otherwise : unit(off)) * (clear - length(off));
    };
    if (p.weapon == "smg" && !hold.inspected) push(-0.08f, 0.28f, 0.12f, hold.fw);
    if (!named("ZG_RPG")) return;
    origin += hold.rt * 0.11f + UP * 0.02f - way * (p.kick > 0.04f ? std::min(p.kick, 2.4f) * 0.075f : 0);
    push(-0.12f, 0.12f, 0.22f, hold.rt);
}

// Whoever aims a long gun stands nearly upright, feet where they were and knees hardly bent.
void LongWay::_t568_stand_long_aim() {
    if (p.aim_w < 0.25f || p.weapon == "pistol" || busy() || p.sd_lay > 0.01f || p._neck < 0 || older()) return;
    // The feet are captured before spine and hips move, and put back at the end; in the air there
    // is nothing to hold.
    const PoseMod::Feet feet = p.airborne ? PoseMod::Feet{} : p._feet_capture();
    const float w = std::min(p.aim_w, 1.0f);
    const Vec3 stands = UP + fw * std::tan(0.55f * UPRIGHT);
    p._point(p._spine, p._spine1, stands, 0.82f * w);
    p._point(p._spine1, p._spine2, stands, 0.78f * w);
    p._point(p._spine2, p._neck, stands, 0.62f * w);
    const Vec3 column = at(p._neck) - at(p._hips);
    if (const float tilt = std::atan2(dot(column, fw), column.y); tilt > UPRIGHT + 0.02f) {
        // The tilt past the limit is shared 60 to 40, so a column leaning 15 degrees is turned
        // back by 3 and 2.
        p._turn(p._spine, cross(UP, fw), -0.6f * (tilt - UPRIGHT));
        p._turn(p._spine1, cross(UP, fw), -0.4f * (tilt - UPRIGHT));
    }
    const float bent = 0.5f * (p._flexion(left.up_leg, left.leg, left.foot) + p._flexion(right.up_leg, right.leg, right.foot));
    if (p.speed < 0.85f && bent > 0.52f) {
        BonePose hips = p._skel->pose(p._hips);
        // Raising the hips while the feet are put back straightens the knees: a mean bend of 0.7
        // rad lifts them 0.042, at most 0.06.
        hips.position.y += std::clamp((bent - 0.4f) * 0.14f, 0.0f, 0.06f);
        p._skel->set_pose(p._hips, hips);
    }
    p._feet_restore(feet);
}
