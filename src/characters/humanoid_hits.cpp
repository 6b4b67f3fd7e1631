// Where shots and blows meet a body: thirteen capsules along its bones.
#include "characters/humanoid.h"

#include "core/constants.h"
#include "pose/pose_mod.h"

#include "platform/body.h"
#include "platform/geometry.h"

#include <algorithm>

namespace {

// Each capsule runs from bone a to bone b. Both ray_hit and sweep_hit pass over a pair if the
// skeleton lacks either bone, and scale the radius by the model.
constexpr struct Seg {
    const char *a, *b;
    float radius;                                // m, of a body of the model's own size
    const char* zone;
} SEGS[] = {
    {"Hips", "Spine1", 0.17f, "pelvis"},
    {"Spine1", "Spine2", 0.18f, "lower"},
    {"Spine2", "Neck", 0.2f, "upper"},
    {"Neck", "Head", 0.085f, "neck"},
    {"Head", "HeadTop_End", 0.125f, "head"},
    {"LeftArm", "LeftForeArm", 0.075f, "arm"},
    {"LeftForeArm", "LeftHand", 0.065f, "arm"},
    {"RightArm", "RightForeArm", 0.075f, "arm"},
    {"RightForeArm", "RightHand", 0.065f, "arm"},
    {"LeftUpLeg", "LeftLeg", 0.11f, "leg"},
    {"LeftLeg", "LeftFoot", 0.08f, "leg"},
    {"RightUpLeg", "RightLeg", 0.11f, "leg"},
    {"RightLeg", "RightFoot", 0.08f, "leg"},
};

}  // namespace

// Finds the nearest capsule that the ray enters before max_t. dir must have length 1, as
// ray_capsule counts on it; t is then in metres. A body out of sight gives an empty hit.
BoneHit Humanoid::ray_hit(Vec3 from, Vec3 dir, float max_t) const {
    BoneHit best;
    if (!pose || !in_sight()) return best;
    float nearest = max_t;
    for (const Seg& seg : SEGS) {
        if (pose->_bone(seg.a) < 0 || pose->_bone(seg.b) < 0) continue;
        const Vec3 a = pose->_wpos(seg.a), b = pose->_wpos(seg.b);
        const float t = ray_capsule(from, dir, a, b, seg.radius * model->scale.x);
        if (t < 0 || t >= nearest) continue;
        const Vec3 at = from + dir * t;
        // 0 at bone a, 1 at bone b, and beyond that range on the round ends. The floor avoids
        // dividing by zero when both bones coincide.
        const float along = dot(at - a, b - a) / std::max(1e-6f, dot(b - a, b - a));
        std::string_view zone = seg.zone;
        // Skipped before nearest is set, so that the round top of the chest cannot hide the neck
        // or head behind it.
        if ((zone == "upper" || zone == "neck") && along > 1) continue;      // the next bone's business
        if (zone == "upper" && along < 0.35f) zone = "lower";
        nearest = t;
        best = {t, std::string(zone), at};
    }
    return best;
}

// Distance to the point of entry, or -1 for a miss. Tries the side first, then the round ends. rd
// must have length 1, or the terms built on bard are wrong.
float Humanoid::ray_capsule(Vec3 ro, Vec3 rd, Vec3 pa, Vec3 pb, float r) {
    const Vec3 ba = pb - pa, oa = ro - pa;
    const float baba = dot(ba, ba), bard = dot(ba, rd), baoa = dot(ba, oa), rdoa = dot(rd, oa), oaoa = dot(oa, oa);
    const float a = baba - bard * bard;
    if (a > 1e-9f) {                             // not along the axis
        const float b = baba * rdoa - baoa * bard, c = baba * oaoa - baoa * baoa - r * r * baba, h = b * b - a * c;
        if (h < 0) return -1;
        // y is the place along the axis times the axis length, so the side reaches from 0 to baba;
        // outside it the ends decide.
        const float t = (-b - std::sqrt(h)) / a, y = baoa + t * bard;
        if (y > 0 && y < baba) return t >= 0 ? t : -1;
    }
    float nearest = -1;
    for (const Vec3 end : {pa, pb}) {
        const Vec3 o = ro - end;
        const float b = dot(rd, o), h = b * b - (dot(o, o) - r * r), t = h > 0 ? -b - std::sqrt(h) : -1;
        if (t >= 0 && (nearest < 0 || t < nearest)) nearest = t;
    }
    return nearest;
}

// The capsule with the smallest gap between its surface and the stroke a to b, if that is below r.
// A gap under zero means the stroke's line passes inside the capsule, so the deepest contact wins.
// Zones come straight from the table, without ray_hit's split of the chest.
BoneHit Humanoid::sweep_hit(Vec3 a, Vec3 b, float r) const {
    BoneHit best;
    if (!pose || !skel) return best;
    for (const Seg& seg : SEGS) {
        if (pose->_bone(seg.a) < 0 || pose->_bone(seg.b) < 0) continue;
        const auto [blow, bone] = closest_between(a, b, pose->_wpos(seg.a), pose->_wpos(seg.b));
        const float gap = length(blow - bone) - seg.radius * model->scale.x;
        if (gap < r && (!best || gap < best.d)) best = {0, seg.zone, bone, gap};
    }
    return best;
}

Vec3 Humanoid::bone_pos(std::string_view bone) const {
    if (!pose || pose->_bone(bone) < 0) return world_place().origin + UP;
    return pose->_wpos(bone);
}

Vec3 Humanoid::out_of_wall(Vec3 place, float dt) const {
    constexpr float CLEAR = 0.25f, FASTEST = 7;  // m; m/s
    const Vec3 from = place + UP * 0.35f, head = bone_pos("Head"), way = level(head - from);
    if (length(way) < 0.3f) return {};           // he stands
    const Hit wall = physics::ray(from, from + way + unit(way) * CLEAR, C::L_WORLD | C::L_PANE | C::L_PROP | C::L_CAR);
    // Floors and gentle slopes are no walls.
    if (!wall || std::abs(wall.normal.y) > 0.5f) return {};
    // With the head 0.1 m behind the wall's face the push wanted is 0.35 m, but a sixtieth of a
    // second allows 0.117, so he slides out over a few frames.
    return unit(level(wall.normal)) * std::min(dot(wall.point - head, wall.normal) + CLEAR, FASTEST * dt);
}
