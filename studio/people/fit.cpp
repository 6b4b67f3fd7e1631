#include "studio/people/clips.h"
#include "studio/people/figure.h"
#include "studio/people/rules.h"
#include "studio/studio.h"

#include "platform/assets.h"
#include "platform/mesh.h"
#include "platform/skeleton.h"
#include "platform/visual.h"

#include <algorithm>
#include <map>

// Everybody is put through the clips with which the game runs. Cloth must stay outside of the skin that it covers, and
// elbows and knees must not fold flat.

namespace {

constexpr const char* WORN_IN[] = {"breathing_idle", "walk", "run", "rifle_run", "pistol_idle", "rifle_idle", "pistol_walk", "rifle_walk", "rifle_aim",
    "pistol_walk_back", "strafe_walk_l", "strafe_walk_r", "death_fall_forward", "x_getup_back", "x_getup_front"};
constexpr const char* NO_CLOTH[] = {"Eyes", "Hair", "Coif", "Mustache", "Lens", "Frame", "Gold", "Chain", "Ring", "Hoop", "Cap", "Hat", "Helmet", "Mask",
    "Cigar", "Headphones", "Headband", "Beard", "Gear", "Belt"};

struct Flesh {
    std::vector<Vec3> rest, normals, now;
    std::vector<std::array<uint16_t, 4>> bones;      // of the rig
    std::vector<Vec4> weights;
    std::vector<uint32_t> indices;                   // clockwise from outside

    void take(const Mesh& mesh, const std::vector<int>& to_rig) {
        for (const Surface& s : mesh.surfaces()) {
            const uint32_t first = uint32_t(rest.size());
            rest.insert(rest.end(), s.points.begin(), s.points.end());
            normals.insert(normals.end(), s.normals.begin(), s.normals.end());
            weights.insert(weights.end(), s.weights.begin(), s.weights.end());
            for (auto four : s.bones) {
                for (uint16_t& bone : four) bone = uint16_t(to_rig[mesh.skin->bones[bone]]);
                bones.push_back(four);
            }
            for (const uint32_t i : s.indices) indices.push_back(first + i);
        }
    }
    void bend(const std::array<Transform, BONES>& moves) {
        now.resize(rest.size());
        for (size_t i = 0; i < rest.size(); ++i) {
            now[i] = {};
            for (int k = 0; k < 4; ++k) now[i] += moves[bones[i][k]] * rest[i] * (&weights[i].x)[k];
        }
    }
};

// Where a point lies under a surface.
struct Spot { uint32_t point, triangle; float a, b; };

Vec3 outward(const std::vector<Vec3>& p, const uint32_t* t) { return cross(p[t[2]] - p[t[0]], p[t[1]] - p[t[0]]); }

// How far out a point lies, measured at the triangle that was next to it at rest.
float height(const Spot& spot, const std::vector<Vec3>& points, const Flesh& surface, const std::vector<Vec3>& placed) {
    const uint32_t* t = &surface.indices[spot.triangle];
    const Vec3 below = placed[t[0]] * (1 - spot.a - spot.b) + placed[t[1]] * spot.a + placed[t[2]] * spot.b;
    return dot(points[spot.point] - below, unit(outward(placed, t)));
}

// The points of skin that lie closely under cloth. Of several layers the outermost counts: what comes out there is seen.
std::vector<Spot> covered_spots(const Flesh& of, const Flesh& surface) {
    constexpr float NEAR = 0.025f, CELL = 0.05f;     // m
    const auto key = [&](Vec3 p) { return std::array<int, 3>{int(std::floor(p.x / CELL)), int(std::floor(p.y / CELL)), int(std::floor(p.z / CELL))}; };
    std::map<std::array<int, 3>, std::vector<uint32_t>> there;    // triangles by the places that they are near
    for (uint32_t t = 0; t < surface.indices.size(); t += 3) {
        Vec3 low{9, 9, 9}, high{-9, -9, -9};
        for (int k = 0; k < 3; ++k) {
            const Vec3 p = surface.rest[surface.indices[t + k]];
            low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
            high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
        }
        const auto from = key(low - Vec3{NEAR, NEAR, NEAR}), to = key(high + Vec3{NEAR, NEAR, NEAR});
        for (int x = from[0]; x <= to[0]; ++x)
            for (int y = from[1]; y <= to[1]; ++y)
                for (int z = from[2]; z <= to[2]; ++z) there[{x, y, z}].push_back(t);
    }
    std::vector<Spot> found;
    for (uint32_t i = 0; i < of.rest.size(); ++i) {
        const Vec3 p = of.rest[i];
        if (std::abs(p.x) < 0.05f && p.y < 0.85f) continue;    // between the legs cloth spans what skin doesn't
        if (p.y > 1.52f) continue;                               // a neck turns in its collar
        const auto near = there.find(key(p));
        if (near == there.end()) continue;
        Spot best{};
        float deepest = 0;
        for (const uint32_t t : near->second) {
            const uint32_t* c = &surface.indices[t];
            const Vec3 a = surface.rest[c[0]], ab = surface.rest[c[1]] - a, ac = surface.rest[c[2]] - a, n = cross(ac, ab), off = p - a;
            const float twice = dot(n, n);
            if (twice < 1e-14f || dot(n, of.normals[i]) < 0.6f * std::sqrt(twice)) continue;    // hems look elsewhere
            const float deep = -dot(off, n) / std::sqrt(twice);
            if (deep <= deepest || deep > NEAR) continue;
            const float u = dot(cross(ac, off), n) / twice, v = dot(cross(off, ab), n) / twice;
            if (u < 0 || v < 0 || u + v > 1) continue;
            deepest = deep, best = {i, t, u, v};
        }
        if (deepest > 0) found.push_back(best);
    }
    return found;
}

const std::vector<Clip>& worn_in() {
    static const std::vector<Clip> clips = [] {
        std::vector<Clip> list;
        for (const auto& family : {gait_clips, idle_clips, gun_clips, hurt_clips, rise_clips})
            for (Clip& clip : family())
                if (std::any_of(std::begin(WORN_IN), std::end(WORN_IN), [&](const char* name) { return clip.name == name; }))
                    list.push_back(std::move(clip));
        return list;
    }();
    return clips;
}

// The part of its thickness that flesh around an elbow or a knee still has.
float thickness(const std::array<const Flesh*, 2>& layers, int upper, int joint, const Pose& pose) {
    constexpr float NEAR = 0.03f;                    // m along the limb
    const Vec3 at = sculpting_pose().at[joint], along = unit(at - sculpting_pose().at[upper]);
    float before = 0, after = 0;
    for (const Flesh* flesh : layers)
        for (size_t i = 0; i < flesh->rest.size(); ++i) {
            float share = 0;
            for (int k = 0; k < 4; ++k)
                if (flesh->bones[i][k] == upper || flesh->bones[i][k] == joint) share += (&flesh->weights[i].x)[k];
            if (share < 0.9f || std::abs(dot(flesh->rest[i] - at, along)) > NEAR) continue;
            before += length(flesh->rest[i] - at), after += length(flesh->now[i] - pose.at[joint]);
        }
    return before > 0 ? after / before : 1;
}

}  // namespace

void check_fit(const std::string& kind) {
    const std::unique_ptr<Node> model = load_model("assets/models/" + kind + ".glb");
    const Skeleton* const skeleton = model ? model->find<Skeleton>("*") : nullptr;
    if (!skeleton) return must(false, "%s cannot be loaded", kind.c_str());
    std::vector<int> to_rig;
    for (const Bone& bone : *skeleton->bones) to_rig.push_back(rig_bone(std::string_view(bone.name).substr(RIG_PREFIX.size())));

    Flesh skin, cloth;
    for (const Visual* part : model->all<Visual>()) {
        if (!part->mesh || !part->mesh->skin) continue;
        const bool other = std::any_of(std::begin(NO_CLOTH), std::end(NO_CLOTH), [&](const char* word) { return part->name.find(word) != std::string::npos; });
        if (part->name.ends_with("_Skin")) skin.take(*part->mesh, to_rig);
        else if (!other) cloth.take(*part->mesh, to_rig);
    }
    const std::vector<Spot> covered = covered_spots(skin, cloth);

    std::array<Transform, BONES> unbent;
    for (int i = 0; i < BONES; ++i) unbent[i] = inverse(Transform{basis(sculpting_pose().turn[i]), sculpting_pose().at[i]});
    float through = 0, thick = 1;
    Vec3 where;
    std::string bares, bends;                        // the clips of the worst moments
    for (const Clip& clip : worn_in())
        for (int k = 0; k < 8; ++k) {
            const Pose pose = pose_of(clip, clip.length * float(k) / 8);
            std::array<Transform, BONES> moves;
            for (int i = 0; i < BONES; ++i) moves[i] = Transform{basis(pose.turn[i]), pose.at[i]} * unbent[i];
            skin.bend(moves), cloth.bend(moves);

            for (const Spot& spot : covered) {
                const float out = height(spot, skin.now, cloth, cloth.now);
                if (out > through) through = out, where = skin.rest[spot.point], bares = clip.name;
            }
            for (const auto& [upper, joint] : {std::pair{"LeftArm", "LeftForeArm"}, {"RightUpLeg", "RightLeg"}}) {
                const float left = thickness({&skin, &cloth}, rig_bone(upper), rig_bone(joint), pose);
                if (left < thick) thick = left, bends = clip.name;
            }
        }
    must(through < 0.010f, "%s: in %s skin comes %.0f mm through the cloth at %.2f %.2f %.2f", kind.c_str(), bares.c_str(), through * 1000,
        where.x, where.y, where.z);
    must(thick > 0.6f, "%s: in %s a joint keeps only %.0f %% of its thickness", kind.c_str(), bends.c_str(), thick * 100);
}
