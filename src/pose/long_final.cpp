// The last word on an aimed gun: sights at the eye, butt in the shoulder, both hands where they belong.
#include "pose/long_way.h"

#include "characters/humanoid.h"
#include "pose/directions.h"

#include "platform/json.h"
#include "platform/print.h"
#include "platform/run.h"

#include <algorithm>

namespace {

// Settles an aimed gun from the eye, the shoulders and the reach of both arms, then brings the
// hands to it. _t687_final_hold first turns the shoulders, because the positions it reads next
// depend on them, then works out a wanted place and blends towards it from the place the gun had
// before. The hands are seated after the gun has its place, and the optional report comes last so
// that it measures the result. _t676_socket_plant is a shorter placement that puts a grip or butt
// directly on a point of the body.
constexpr float T687_LONG_BLADE = 0.38f;         // rad: the left shoulder stands ahead of the right one

}  // namespace

Vec3 LongWay::_eye() const {
    const Vec3 head = at(p._head);
    // Without a head top bone the eye is taken 7 cm above the head bone; otherwise it lies 40% of
    // the way to the top.
    return p._head_top < 0 ? head + UP * 0.07f : lerp(head, at(p._head_top), 0.4f);
}

void LongWay::_t676_socket_plant() {
    // A reload_k of zero already counts as a running reload; only a negative value lets the gun be
    // placed.
    if (p.sitting || p.airborne || p.skydiving > 0.2f || p._hit_owns() || p.reload_k >= 0 || p.inspect_k > 0.001f || p.draw_k > 0.05f || p.wall_k > 0.25f) return;
    const float aw = std::clamp(p.aim_w, 0.0f, 1.0f);
    const Vec3 neck = at(p._neck), chest = at(p._spine2);
    // A target within 0.2 m of the neck gives no steady direction, so a far point ahead replaces
    // it.
    const bool aims = somewhere(p.aim_point) && length(p.aim_point - neck) > 0.2f;
    const GunGrip grip = weapon_profile(p.held.get());
    const Basis frame = gun_frame(aims ? p.aim_point - neck : fw * 24 + UP * 0.05f, grip.bore_pitch);
    if (p.weapon == "pistol") {
        const Vec3 handle = Humanoid::socket(p.held.get(), "Grip_R");
        const Vec3 hold = lerp(chest, at(p._head), lerp(0.25f, 0.55f, aw)) + fw * lerp(0.26f, 0.34f, aw) - rt * 0.02f;
        // Subtracting the turned socket offset makes the handle land on the hold point. Without
        // the socket, the gun's own origin lands there.
        place({frame, hold - frame * (somewhere(handle) ? handle : Vec3{})});
    } else if (aw >= 0.18f) {
        Vec3 pocket = at(right.arm) + fw * 0.07f - rt * 0.03f - UP * 0.02f;
        // The butt is kept at least 0.13 m below the head bone, even when the shoulder is raised.
        pocket.y = std::min(pocket.y, at(p._head).y - 0.13f);
        place({frame, pocket - frame * Vec3{0, grip.butt_y, -grip.stock}});
    }
    _gun_support();
}

void LongWay::_t687_final_hold() {
    static const bool off = run::env_set("ZG_NO_T687");
    if (off || named("ZG_RPG") || busy() || p.door_duck || p.peek_k > 0.05f || p.airborne || p.skydiving > 0.2f || p.canopy > 0.2f || p.acro_k > 0.01f ||
        p.draw_k > 0.05f || p.wall_k > 0.25f || p._hit_owns() || p._head < 0)
        return;
    // The blend weight starts at 0 where the aimed branch begins, so the gun doesn't jump on
    // entering it. It is half at an aim of 0.44 and full from 0.7.
    const float aw = std::clamp(p.aim_w, 0.0f, 1.0f), kb = smoothstep(0.18f, 0.7f, aw);
    if (aw < 0.18f) {
        _gun_support();
        const Vec3 fore = _support_fore_local();
        // If the left palm still misses by more than 3 cm, the gun is shifted towards it, and both
        // hands are seated again because the grip has moved too.
        if (const Vec3 lacks = palm_of(left) - gun() * fore; p.weapon != "pistol" && length(lacks) > 0.03f) shift(lacks, 0.08f), _gun_support();
        return _t687_report(aw);
    }

    // Read before the shoulders turn, so the blend starts from the place the earlier steps chose.
    const Transform before = gun().place;
    const bool pistol = p.weapon == "pistol";
    _t687_unblade(pistol ? 0 : T687_LONG_BLADE, kb);
    const Vec3 eye = _eye() + fw * 0.075f;
    Vec3 way = somewhere(p.aim_point) && length(p.aim_point - eye) > 0.6f ? unit(p.aim_point - eye) : fw;
    if (length(level(way)) > 0.05f) way = turn_about(UP, -beyond(yaw_between(fw, way), 0.55f)) * way;
    // The inner clamp guards asin against a rounding error just past 1, which would give NaN. The
    // outer one limits the slope to 0.9 rad either way.
    const float pitch = std::clamp(std::asin(std::clamp(way.y, -1.0f, 1.0f)), -0.9f, 0.9f);
    const Vec3 ahead = unit(level(way));
    way = ahead * std::cos(pitch) + UP * std::sin(pitch);
    const GunGrip grip = weapon_profile(p.held.get());
    Transform wanted{gun_frame(way, grip.bore_pitch), {}};

    if (pistol) {                                // as far out as both arms reach
        const Vec3 sight = sight_or({0, 0.055f, 0}), right_eye = eye + rt * 0.025f - UP * 0.015f;
        // The first distance that suits both arms wins, from 0.6 m inwards in 2 cm steps. If none
        // of the 20 does, the last one, 0.22 m, stays.
        for (int i = 0; i < 20; ++i) {
            wanted.origin = right_eye + way * (0.6f - 0.02f * float(i)) - wanted.basis * Vec3{sight.x, sight.y + 0.006f, 0};
            const Vec3 wrist = wanted * grip.wrist;
            // The left wrist has no place yet, so it is estimated 5 cm to the side of the right
            // one.
            if (length(wrist - at(right.arm)) <= 0.93f * arm_of(right) && length(wrist + wanted.basis.x * 0.05f - at(left.arm)) <= 0.96f * arm_of(left)) break;
        }
        place(blend(before, wanted, kb));
    } else {
        const Vec3 butt{0, grip.butt_y, -grip.stock}, sight = sight_or({0, 0.075f, 0});
        wanted.origin = lerp(at(right.arm), at(left.arm), 0.16f) + fw * 0.035f - UP * 0.015f - wanted.basis * butt;
        // The height is checked at a point 65% of the way from butt to sight. The gun may rise by
        // up to 0.12 m for it, but isn't lowered here.
        const float lift = std::clamp(eye.y - 0.03f - (wanted * Vec3{sight.x, sight.y, 0.35f * butt.z + 0.65f * sight.z}).y, 0.0f, 0.12f);
        wanted.origin.y += lift;
        // This comes after the lift and can take part of it back: the butt must end at least 5 cm
        // below the head bone.
        wanted.origin.y -= std::max(0.0f, (wanted * butt).y - (at(p._head).y - 0.05f));       // below the cheek
        const auto beyond_reach = [&] { return length(wanted * _support_fore_local() - at(left.arm)) - 0.97f * arm_of(left); };
        // The gun first comes back by up to 4 cm. The lambda reads the current place, so the next
        // call gives what the left arm still lacks.
        wanted.origin -= wanted.basis.z * std::clamp(beyond_reach(), 0.0f, 0.04f);
        if (const float over = beyond_reach(); over > 0.005f) {
            const Vec3 shoulder = at(left.arm), fore = wanted * _support_fore_local();
            // The left shoulder makes up the rest, moving towards the fore-end by at most 0.1 m.
            p._point(left.shoulder, left.arm, shoulder + unit(fore - shoulder) * std::min(1.1f * over, 0.1f) - at(left.shoulder), kb);
        }
        if (lift > 0.01f) p._point(right.shoulder, right.arm, at(right.arm) + UP * (0.6f * lift) - at(right.shoulder), 0.8f * kb);
        place(blend(before, wanted, kb));
        // The eye comes over the comb.
        const Vec3 comb = wanted * Vec3{0, sight.y, 0.4f * butt.z}, neck = at(p._neck);
        // The head rolls by the sideways offset of the comb over the height of the eye above the
        // neck. That height is taken as at least 0.08 m, so a low head doesn't produce a wild
        // angle.
        const float roll = std::clamp(std::atan2(dot(comb + UP * 0.05f - eye, rt), std::max(0.08f, eye.y - neck.y)), -0.3f, 0.3f);
        // Neck and head each take 45% of the roll, which spreads the bend over two joints.
        for (const int bone : {p._neck, p._head})
            if (std::abs(roll) > 0.01f) p._turn(bone, ahead, 0.45f * kb * roll);
        p._turn(p._neck, rt, -0.1f * kb);
    }
    _gun_support();
    if (!pistol) _t687_support_reach();
    _t687_report(aw);
}

// How far the left shoulder stands ahead of the right one.
float LongWay::_blade() const { return yaw_between(-rt, level(at(left.arm) - at(right.arm))) * -1; }

void LongWay::_t687_unblade(float wanted, float k) {
    // With the shoulders nearly above one another, the level line between them has no reliable
    // yaw.
    if (length(level(at(left.arm) - at(right.arm))) < 0.05f) return;
    const float turn = std::clamp((wanted - _blade()) * k, -1.3f, 1.3f);
    if (std::abs(turn) < 0.02f) return;
    // The three shares add up to the whole turn. A blade of 0.1 with 0.38 wanted at weight 0.5
    // gives 0.14 rad. The neck then turns back by the same amount, so the head doesn't follow the
    // chest.
    p._turn(p._spine, UP, -0.3f * turn), p._turn(p._spine1, UP, -0.35f * turn), p._turn(p._spine2, UP, -0.35f * turn);
    p._turn(p._neck, UP, turn);
}

// A fore-end may be held a little nearer than its middle.
void LongWay::_t687_support_reach() {
    const GunGrip::Support kind = weapon_profile(p.held.get()).support;
    Palm palm = _palm_on(kind, gun() * _support_fore_local());
    const float gap = length(palm_of(left) - palm.at);
    if (gap < 0.035f) return;
    // On an oval fore-end the contact slides back towards the butt by the gap plus 1 cm, at most
    // 0.12 m: a gap of 0.06 moves it 0.07. Other kinds keep their contact point and just get
    // another try.
    if (kind == GunGrip::OVAL) palm.at -= gun().z * std::min(gap + 0.01f, 0.12f);
    _hand_to_contact(palm, -UP - rt * 0.4f - fw * 0.15f);
}

void LongWay::_t687_report(float aw) {
    static const bool told = run::env_set("ZG_T687_DIAG");
    if (!told) return;
    const Gun g = gun();
    const GunGrip grip = weapon_profile(p.held.get());
    // The result is still in metres, rounded to the millimetre: 0.01234 becomes 0.012.
    const auto mm = [](float metres) { return std::round(double(metres) * 1000) / 1000; };
    const auto degrees = [](float rad) { return std::round(double(rad / PI_DEG) * 10) / 10; };
    const Vec3 column = at(p._neck) - at(p._hips), butt = g * Vec3{0, grip.butt_y, -grip.stock}, sight = Humanoid::socket(p.held.get(), "Sight");
    const double fore = mm(length(palm_of(left) - g * _support_fore_local()));
    t687_metrics = std::make_shared<Json>(Json{
        {"w", p.weapon}, {"aw", std::round(double(aw) * 100) / 100}, {"rh_grip", mm(length(at(right.hand) - g * grip.wrist))}, {"lh_fore", fore},
        {"palm_fist", mm(length(palm_of(left) - palm_of(right)))}, {"lh_fit", fore}, {"butt_sh", p.weapon == "pistol" ? -1.0 : mm(length(butt - at(right.arm)))},
        {"gun_eye_dy", mm(g.place.origin.y - at(p._head).y)}, {"spine_tilt_deg", degrees(angle(column, UP))}, {"blade_deg", degrees(_blade())},
        {"gun_yaw_deg", degrees(yaw_between(fw, g.z))}});
    // A reference into the shared object, so the entries added below reach t687_metrics as well.
    Json& metrics = *t687_metrics;
    if (somewhere(p.aim_point)) {
        const Vec3 way = p.aim_point - at(p._head);
        metrics["aim_yaw_deg"] = degrees(yaw_between(fw, way)), metrics["aim_dist"] = std::round(double(length(way)) * 10) / 10;
    }
    if (somewhere(sight)) metrics["sight_eye_dy"] = mm((g * sight).y - _eye().y);
    if (++_t687_n % 30 == 0) say("T687 %s %s", p.hum->name.c_str(), metrics.dump().c_str());
    // Sixty is a multiple of thirty, so each layout line comes right after a metrics line from the
    // same pose.
    if (_t687_n % 60) return;
    Json lay;                                    // as seen from the hips
    const auto seen = [&](const char* what, Vec3 place) {
        const Vec3 off = place - at(p._hips);
        // The order is right, up, forward, matching the axes named in the printed line.
        for (const float along : {dot(off, rt), off.y, dot(off, fw)}) lay[what].push_back(std::round(double(along) * 100) / 100);
    };
    for (const char* bone : {"RightArm", "LeftArm", "RightHand", "LeftHand", "RightForeArm", "LeftForeArm", "Head"}) seen(bone, p._wpos(bone));
    seen("gun", g.place.origin), seen("butt", butt);
    say("T687LAY %s (x=rt,y,z=fw) %s", p.weapon.c_str(), lay.dump().c_str());
}
