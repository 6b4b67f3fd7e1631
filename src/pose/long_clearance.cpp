// Out of the own body: head, chest and elbows give way to a gun that is held up.
#include "pose/long_way.h"

#include "characters/humanoid.h"
#include "pose/directions.h"

#include "platform/geometry.h"
#include "platform/run.h"

#include <algorithm>

// Measures how deep elbows, hands and gun sit inside capsules laid along the spine, neck and head,
// then moves arms, head or gun to bring them out. The depth is radius minus distance to the
// segment, so a point 0.12 m from a 0.17 m capsule's axis is 0.05 m deep, and a negative result is
// outside. The corrections that use self_clip_report measure again after a move, because a report
// describes only the pose it was taken from. When the gun itself is shifted, _gun_support has to
// follow to bring the hands back onto it.
float LongWay::_seg_pen(Vec3 p, Vec3 a, Vec3 b, float radius) { return radius - length(p - closest_on_segment(p, a, b)); }

LongWay::Clips LongWay::self_clip_report() const {
    Clips clips;
    if (p._hips < 0 || p._head < 0) return clips;
    // Missing spine bones are replaced by points above the hips, so a sparse skeleton still gets a
    // full column of capsules.
    const Vec3 hips = at(p._hips), spine = p._spine < 0 ? hips + UP * 0.15f : at(p._spine), chest = p._spine2 < 0 ? hips + UP * 0.35f : at(p._spine2);
    const Vec3 head = at(p._head), neck = p._neck < 0 ? head : at(p._neck);
    // The head capsule starts and ends at the same point, which makes it a sphere.
    const struct { std::string_view name; Vec3 from, to; float radius; } CAPSULES[] = {
        {"hips", hips, spine, 0.15f}, {"torso", spine, chest, 0.17f}, {"chest", chest, neck, 0.13f}, {"neck", neck, head, 0.12f}, {"head", head, head, 0.13f}};
    const auto test = [&](std::string_view name, Vec3 point, std::string_view key) {
        for (const auto& capsule : CAPSULES) {
            if (capsule.name == "hips" && name.starts_with("elbow")) continue;
            const float deep = _seg_pen(point, capsule.from, capsule.to, capsule.radius);
            if (deep <= 0) continue;
            if (deep > clips.max_pen) clips.max_pen = deep, clips.point = name, clips.capsule = capsule.name;
            // The gun's origin, middle and stock share one key, so that entry holds the deepest of
            // the three. These depths stay unrounded, unlike max_pen.
            clips.by[key] = std::max(clips.by[key], deep);
        }
    };
    test("elbow_L", at(left.fore), "elbow_L"), test("elbow_R", at(right.fore), "elbow_R");
    test("hand_L", at(left.hand), "hand_L"), test("hand_R", at(right.hand), "hand_R");
    if (const Node* const item = p.held.get(); item && item->visible) {
        const Gun g = gun();
        test("gun", g.place.origin, "gun"), test("gun_mid", g.place.origin + g.z * 0.12f, "gun");
        test("muzzle", g.place.origin + g.z * 0.28f, "muzzle"), test("stock", g.place.origin - g.z * 0.1f, "gun");
    }
    // Rounding to 5 mm steps turns 0.0124 into 0.010 and anything under 2.5 mm into 0, so tiny
    // contacts count as clear in tests of max_pen.
    clips.max_pen = std::round(clips.max_pen / 0.005f) * 0.005f;
    return clips;
}

// The right hand pushes forward; the gun follows with the next support.
void LongWay::_clear_self_clip() {
    if (busy() || (p.aim_w < 0.18f && p.peek_k < 0.1f)) return;
    for (int i = 0; i < 4; ++i) {
        const Clips clips = self_clip_report();
        // The limit sits just above one rounding step, so a reported 0.005 is accepted.
        if (clips.max_pen <= 0.0051f || clips.point.starts_with("elbow")) return;
        const bool high = clips.capsule == "head" || clips.capsule == "neck";
        const Vec3 push = high ? fw * 0.07f - UP * 0.025f : clips.point == "stock" ? fw * 0.09f + UP * 0.025f : fw * 0.05f + UP * 0.018f;
        // A depth of 0.03 gives half the push; the factor stays between 0.4 and 1.25. The present
        // line from shoulder to elbow serves as the pole, so the elbow keeps its side.
        reach(right, at(right.hand) + push * std::clamp(clips.max_pen / 0.06f, 0.4f, 1.25f), at(right.fore) - at(right.arm));
    }
}

void LongWay::_elbow_clear_ik() {
    if (p.aim_w < 0.3f || p.sitting || p.riding > 0 || p.swimming || p._spine2 < 0) return;
    for (const Side* side : {&left, &right}) {
        const Vec3 inward = rt * side->left, elbow = at(side->fore);
        const float aside = dot(elbow - at(p._spine2), inward);
        // The same vector is both measure and pole: an elbow too little along it from the upper
        // chest is swung further that way, while the hand's target is where it already is.
        if (_seg_pen(elbow, at(p._hips), at(p._spine2), 0.17f) > 0 || aside < (p.speed > 0.4f ? 0.11f : 0.06f))
            reach(*side, at(side->hand), inward * 1.05f + fw * 0.06f + UP * 0.18f, std::min(p.aim_w, 1.0f) * 0.88f);
    }
}

// The head leans away from a stock in the cheek, and a long gun gives way a little.
void LongWay::_stock_clear_head() {
    static const bool pistols_too = run::env_set("T567_OLDPOSTURE");
    const bool pistol = p.weapon == "pistol";
    if (p.aim_w < 0.2f || busy() || (pistol && !pistols_too)) return;
    Clips clips = self_clip_report();
    if (!clips.in("head") && !clips.in("neck")) return;
    if (clips.point.starts_with("elbow")) return;
    const bool smg = p.weapon == "smg";
    const Gun g = gun();
    const Vec3 butt = g.place.origin - g.z * std::max(weapon_profile(p.held.get()).stock, 0.08f), source = clips.point == "stock" ? butt : g.place.origin;
    const auto lean = [&](Vec3 away, float far, float w) {
        const Vec3 way = at(p._head) + unit(away) * far - at(p._neck);
        if (length(way) > 0.02f) p._point(p._neck, p._head, way, w);
    };
    // Two points less than 1 cm apart give no usable direction, so the gun's backward axis stands
    // in.
    const auto from = [&](Vec3 a, Vec3 b) { return length(b - a) < 0.01f ? -g.z : b - a; };
    Vec3 away = from(source, at(p._head));
    away.y = std::max(away.y, 0.15f);
    lean(away, clips.max_pen + 0.025f, smg ? 0.55f : 0.4f);
    if (!smg && !pistol) {
        Vec3 back = from(at(p._head), butt);
        // Dropping any upward part keeps this step from raising the gun towards the face.
        back.y = std::min(back.y, 0.0f);
        shift(unit(back) * std::min(clips.max_pen + 0.008f, 0.035f), 1);
        _gun_support();
    }
    // Up to two leans at full weight, each with a fresh direction and depth, since the previous
    // lean moved the head.
    for (int i = 0; i < 2 && (clips = self_clip_report()).in("head"); ++i) lean(from(source, at(p._head)), clips.max_pen + 0.03f, 1);
    if (!smg || !(clips = self_clip_report()).in("head")) return;
    shift(unit(level(from(at(p._head), butt))) * std::min(clips.max_pen + 0.012f, 0.045f), 1);
    _gun_support();
    if (!self_clip_report().in("head")) return;
    _turn_clear({-0.18f, 0.18f}, true);
    _gun_support();
}

// A short gun swings about the right hand to the side where it is least in the way.
void LongWay::_uzi_stock_yaw() {
    if (p.aim_w >= 0.2f && named("ZG_Uzi") && self_clip_report().in("head")) _turn_clear({-0.12f, -0.22f, -0.32f, 0.12f, 0.22f, 0.32f}, false);
}

void LongWay::_turn_clear(std::initializer_list<float> angles, bool first_clear) {
    const Transform before = gun().place;
    const Vec3 pivot = at(right.hand);
    Transform best = before;
    float least = self_clip_report().max_pen;
    for (const float turn : angles) {
        // Each angle starts from the same first place, so turns don't add up. The origin circles
        // the right hand: 0.1 m away on the level, a turn of 0.2 rad moves it about 0.02 m.
        const Transform tried{turned_about(before.basis, UP, turn), pivot + turn_about(UP, turn) * (before.origin - pivot)};
        place(tried);
        const float deep = self_clip_report().max_pen;
        // A tie keeps the earlier choice, so the gun stays as it was unless a turn really lessens
        // the depth.
        if (deep < least) least = deep, best = tried;
        if (first_clear && least == 0) break;
    }
    // The loop leaves the gun at the last angle tried, so the best one must be set again.
    place(best);
}
