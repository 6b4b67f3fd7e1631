/*
 * Turns a Person, whose parts are solid forms, into a rigged and skinned glTF model with three
 * levels of triangles. Each part goes from its field to a mesh, loses what others cover, is
 * thinned and gets its normals; once the shapes are there, painted makes the pictures for them
 * together. Only then are points hung on bones, coarser levels made and pieces of the same mesh
 * joined. Fields are negative inside, lengths are in metres, and points stay in the sculpting pose
 * throughout.
 */
#include "studio/people/person.h"

#include "platform/image.h"
#include "studio/people/pictures.h"
#include "studio/people/thin.h"
#include "studio/studio.h"

#include <map>
#include <unordered_map>

namespace {

// The flesh that a bone carries: thickness at both ends. It must run on across each joint, or bends start beside it.
struct Flesh { const char* bone; const char* to; float from_radius, to_radius; Vec3 squeeze{1, 1, 1}; };
// squeeze scales the distance per axis before it is compared with the radius, so less than 1
// reaches further: at the hips 0.105 m becomes 0.105 / 0.62 = 0.17 m to the side.
constexpr Flesh FLESH[] = {
    {"Hips",   "Spine",       0.105f, 0.105f, {0.62f, 1, 0.95f}},
    {"Spine",  "Spine1",      0.105f, 0.108f, {0.62f, 1, 0.95f}},
    {"Spine1", "Spine2",      0.108f, 0.112f, {0.62f, 1, 0.95f}},
    {"Spine2", "Neck",        0.115f, 0.100f, {0.66f, 1, 0.95f}},
    {"Neck",   "Head",        0.058f, 0.058f},
    {"Head",   "HeadTop_End", 0.095f, 0.095f},
};
constexpr Flesh FLESH_OF_SIDE[] = {
    {"Shoulder", "Arm",     0.050f, 0.052f},
    {"Arm",      "ForeArm", 0.056f, 0.043f},
    {"ForeArm",  "Hand",    0.043f, 0.033f},
    {"Hand",     "HandMiddle1", 0.033f, 0.036f},
    {"UpLeg",    "Leg",     0.088f, 0.062f},
    {"Leg",      "Foot",    0.062f, 0.045f},
    {"Foot",     "ToeBase", 0.045f, 0.040f},
    {"ToeBase",  "Toe_End", 0.040f, 0.038f},
};

struct Carrier { int bone; Vec3 a, b; float ra, rb; Vec3 squeeze; };

const std::vector<Carrier>& carriers() {
    static const std::vector<Carrier> all = [] {
        const Pose& pose = sculpting_pose();
        std::vector<Carrier> list;
        const auto add = [&](const std::string& side, const Flesh& f) {
            const int bone = rig_bone(side + f.bone);
            Vec3 a = pose.at[bone], b = pose.at[rig_bone(side + f.to)];
            // Shoulder and hips end short of the next joint and leave the flesh around it to the
            // bone that follows.
            if (std::string_view(f.bone) == "Shoulder") b = lerp(a, b, 0.75f);
            if (std::string_view(f.bone) == "Hips") b = lerp(a, b, 0.5f);
            list.push_back({bone, a, b, f.from_radius, f.to_radius, f.squeeze});
        };
        for (const Flesh& f : FLESH) add("", f);
        for (const std::string side : {"Left", "Right"}) {
            for (const Flesh& f : FLESH_OF_SIDE) add(side, f);
            for (const char* finger : {"HandThumb", "HandIndex", "HandMiddle", "HandRing", "HandPinky"})
                for (int k = 1; k <= 3; ++k) {
                    const std::string chain = side + finger;
                    const int bone = rig_bone(chain + std::to_string(k));
                    list.push_back({bone, pose.at[bone], pose.at[rig_bone(chain + std::to_string(k + 1))], 0.0088f, 0.0088f, {1, 1, 1}});
                }
        }
        return list;
    }();
    return all;
}

constexpr float HINGE = 2.2f;    // 1: elbows and knees are as soft as all other joints

// The place alone decides which bones carry a point, so that skin and cloth move together. Only the sides of what has no
// sleeves stay behind when an arm is raised.
enum Wear { PLAIN, ON_HEAD, SLEEVELESS };
// Gives the four bones that pull hardest at p, strongest first, with weights that add up to 1.
// wear and chest only bend the distances, except that ON_HEAD gives the head everything.
void hang(Vec3 p, Wear wear, float chest, std::array<uint16_t, 4>& bones, Vec4& weights) {
    bones = {uint16_t(rig_bone("Head")), 0, 0, 0};
    weights = {1, 0, 0, 0};
    if (wear == ON_HEAD) return;
    // The underside of a wide sleeve is as near to the trunk as to the arm, yet it goes with the arm.
    static const Vec3 shoulder = sculpting_pose().at[rig_bone("LeftArm")], along_arm = unit(sculpting_pose().at[rig_bone("LeftForeArm")] - shoulder);
    const Vec3 from_shoulder = folded(p) - shoulder;
    const float down_arm = dot(from_shoulder, along_arm), off_arm = length(from_shoulder - along_arm * down_arm);
    // Near 1 only where three ramps agree: from 6 to 15 cm down the arm, from 12.5 to 9 cm off its
    // line, and outside the chest's half width. There the bones in the middle of the body count as
    // up to three times as far away.
    const float in_sleeve = step_up(0.06f, 0.15f, down_arm) * step_up(0.125f, 0.090f, off_arm) *
                            step_up(chest, chest + 0.02f, std::abs(p.x));

    const float apart = lerp(30.0f, 9.0f, step_up(0.66f, 0.77f, p.y));    // between the thighs cloth stretches

    std::vector<std::pair<float, int>> pull;
    for (const Carrier& c : carriers()) {
        const Vec3 way = c.b - c.a, off = p - c.a;
        const float k = clamped(dot(off, way) / dot(way, way));
        // Distance from the bone is counted in its own radii: 1 is the surface of its flesh.
        float far = length((off - way * k) * c.squeeze) / lerp(c.ra, c.rb, k);
        // 2 cm across the middle, bones of the other leg seem 1.6 times as far below 0.66 m and
        // 1.18 times above 0.77 m; with the eighth power below they pull 43 times and 4 times
        // less. At the middle itself the factor is 1, so nothing jumps.
        if (p.x * c.a.x < 0 && std::abs(c.a.x) > 0.02f) far *= 1 + std::min(3.0f, std::abs(p.x) * apart);    // the other leg
        if (std::abs(c.a.x) < 0.01f) far *= 1 + 2 * in_sleeve;
        if (wear == SLEEVELESS && std::abs(c.a.x) > 0.15f && c.a.y > 0.5f) far *= 1 + 3 * step_up(-0.02f, -0.08f, from_shoulder.y);
        // The eighth power lets the nearest bone win: twice as far pulls 256 times less. The floor
        // of 0.25 treats what lies deep inside alike and keeps the division from zero.
        const float near = 1 / std::max(far, 0.25f), n2 = near * near, n4 = n2 * n2;
        pull.push_back({n4 * n4, c.bone});
    }
    std::partial_sort(pull.begin(), pull.begin() + 4, pull.end(), std::greater<>());
    // Elbows and knees bend far: the softer the passage from bone to bone, the flatter they would fold.
    static const auto hinges = [] {
        std::vector<std::pair<int, int>> pairs;
        for (const std::string side : {"Left", "Right"})
            for (const auto& [upper, lower] : {std::pair{"Arm", "ForeArm"}, {"UpLeg", "Leg"}})
                pairs.push_back({rig_bone(side + upper), rig_bone(side + lower)});
        return pairs;
    }();
    // minmax puts the lower number first, as the pairs in hinges have it; that holds as long as
    // the rig numbers parents before children, which add_rig needs, too.
    const auto both = std::minmax(pull[0].second, pull[1].second);
    // Sharpens the passage: a second bone half as strong falls to 0.5^2.2 = 0.22, and between the
    // two its share goes from 33 to 18 %. The loop runs down to 0 because pull[0] is the divisor
    // and must change last.
    if (std::find(hinges.begin(), hinges.end(), std::pair<int, int>(both)) != hinges.end())
        for (int i = 3; i >= 0; --i) pull[i].first = std::pow(pull[i].first / pull[0].first, HINGE);

    float sum = 0;
    for (int i = 0; i < 4; ++i) sum += pull[i].first;
    for (int i = 0; i < 4; ++i) bones[i] = uint16_t(pull[i].second), (&weights.x)[i] = pull[i].first / sum;
}

// How much finer than usual triangles are to be at p: 1 plus a bump at each spot, full at its
// middle and down to 37 % at its reach. The knee itself gets about 1.35, 10 cm away about 1.13.
// folded makes both sides alike.
float usual_fineness(Vec3 p) {
    static const Pose& pose = sculpting_pose();
    static const Vec3 knee = pose.at[rig_bone("LeftLeg")], elbow = pose.at[rig_bone("LeftForeArm")],
                      shoulder = pose.at[rig_bone("LeftArm")], hand = pose.at[rig_bone("LeftHandMiddle1")];
    const Vec3 q = folded(p);
    const auto near = [&](Vec3 at, float more, float reach) { return more * std::exp(-dot(q - at, q - at) / (reach * reach)); };
    return 1 + near(knee, 0.35f, 0.10f) + near(elbow, 0.45f, 0.08f) + near(shoulder, 0.3f, 0.09f) + near(hand, 1.3f, 0.09f) +
           near({0, 1.645f, 0.10f}, 3.0f, 0.075f) + near({0.04f, 1.495f, 0.03f}, 0.7f, 0.08f) + near({0, 1.66f, 0.0f}, 0.5f, 0.14f);
}

// Where coarse triangles span more than their own chart, they would show what lies between: boots on a shirt. Such a
// triangle takes all its colour from one of its corners.
void mend_seams(gltf::Surface& s, std::vector<uint32_t>& indices, std::vector<int>& chart, const Sheet& sheet) {
    // Old points are left alone and new ones only added, so the indices of other levels stay good.
    // chart grows with the points and must have one entry for each.
    std::vector<Vec2>& in_picture = s.uv2.empty() ? s.uv : s.uv2;
    const auto strays = [&](const uint32_t* corner) {
        if (chart[corner[0]] != chart[corner[1]] || chart[corner[1]] != chart[corner[2]]) return true;
        constexpr float INSIDE[][2] = {{0.33f, 0.33f}, {0.6f, 0.2f}, {0.2f, 0.6f}, {0.2f, 0.2f}, {0.48f, 0.04f},
            {0.04f, 0.48f}, {0.48f, 0.48f}};
        const Vec2 a = in_picture[corner[0]], b = in_picture[corner[1]], c = in_picture[corner[2]];
        int foreign = 0;
        for (const auto& k : INSIDE) {
            const Vec2 at = (a + (b - a) * k[0] + (c - a) * k[1]) * float(sheet.size);
            const int x = std::clamp(int(at.x), 0, sheet.size - 1), y = std::clamp(int(at.y), 0, sheet.size - 1);
            const int owner = sheet.owner[y * sheet.size + x];
            foreign += owner != 0 && owner != chart[corner[0]];
        }
        return foreign > 0;
    };
    std::map<std::pair<uint32_t, uint32_t>, uint32_t> made;
    for (size_t t = 0; t < indices.size(); t += 3) {
        uint32_t* corner = &indices[t];
        if (!strays(corner)) continue;
        // If two corners share a chart, one of them is the model; if all three differ, the first
        // is.
        const uint32_t model = chart[corner[1]] == chart[corner[2]] ? corner[1] : corner[0];
        for (int k = 0; k < 3; ++k) {
            if (corner[k] == model) continue;
            const auto [known, fresh] = made.try_emplace({corner[k], model}, uint32_t(s.points.size()));
            if (fresh) {
                // The copy keeps place, normal, bones and place on the bolt, and takes tangent and
                // place in the picture from the model. Without uv2 the picture's place is uv
                // itself.
                const uint32_t from = corner[k];
                s.points.push_back(Vec3(s.points[from])), s.normals.push_back(Vec3(s.normals[from]));
                s.tangents.push_back(Vec4(s.tangents[model]));
                s.bones.push_back(std::array<uint16_t, 4>(s.bones[from])), s.weights.push_back(Vec4(s.weights[from]));
                s.uv.push_back(Vec2(s.uv[s.uv2.empty() ? model : from]));
                if (!s.uv2.empty()) s.uv2.push_back(Vec2(s.uv2[model]));
                chart.push_back(chart[model]);
            }
            corner[k] = known->second;
        }
    }
}

// Both surfaces must have the same lists filled, or uv2 would get out of step with the points, and
// more needs as many coarser levels as to. to keeps its own material. Indices are shifted by the
// number of points that were there before.
void append(gltf::Surface& to, const gltf::Surface& more) {
    const uint32_t first = uint32_t(to.points.size());
    const auto add = [](auto& list, const auto& what) { list.insert(list.end(), what.begin(), what.end()); };
    const auto add_indices = [&](std::vector<uint32_t>& list, const std::vector<uint32_t>& what) {
        for (uint32_t i : what) list.push_back(first + i);
    };
    add(to.points, more.points), add(to.normals, more.normals), add(to.tangents, more.tangents);
    add(to.uv, more.uv), add(to.uv2, more.uv2), add(to.bones, more.bones), add(to.weights, more.weights);
    add_indices(to.indices, more.indices);
    for (size_t i = 0; i < to.coarser.size(); ++i) add_indices(to.coarser[i], more.coarser[i]);
}

bool in_box(Vec3 p, const Box& box) {
    const Vec3 q = p - box.low;
    return q.x > 0 && q.y > 0 && q.z > 0 && q.x < box.size.x && q.y < box.size.y && q.z < box.size.z;
}

// Whether a part is worn under another one: where the two come close, it mostly lies inside.
bool worn_under(const Form& form, const Part& other) {
    float sum = 0;
    // No more than about 3000 points are looked at: 9000 make steps of 4. Where the two never come
    // within 3 cm the sum stays 0, and the answer is no.
    for (size_t i = 0; i < form.points.size(); i += 1 + form.points.size() / 3000)
        if (in_box(form.points[i], other.box))
            if (const float d = other.form(form.points[i]); std::abs(d) < 0.03f) sum += d;
    return sum < 0;
}

// Where folds meet, thinning can lose a triangle between them.
void close_pinholes(Form& form) {
    constexpr size_t MOST = 4;     // corners; larger openings are meant
    std::unordered_map<uint64_t, int> edges;
    const auto key = [](uint32_t a, uint32_t b) { return uint64_t(a) << 32 | b; };
    for (size_t t = 0; t < form.indices.size(); t += 3)
        for (int k = 0; k < 3; ++k) ++edges[key(form.indices[t + k], form.indices[t + (k + 1) % 3])];
    std::map<uint32_t, uint32_t> next;    // along the rim
    // An edge used once, with no neighbour running it the other way, lies on a rim. It is stored
    // backwards, so that the new triangles turn the same way as those around them.
    for (const auto& [edge, count] : edges) {
        const uint32_t a = uint32_t(edge >> 32), b = uint32_t(edge);
        if (count == 1 && !edges.contains(key(b, a))) next[b] = a;
    }
    while (!next.empty()) {
        std::vector<uint32_t> rim{next.begin()->first};
        // Each step is erased as it is walked, so the outer loop ends. A closed rim comes back to
        // its first corner and holds it twice.
        for (auto at = next.begin(); at != next.end(); at = next.find(rim.back())) {
            rim.push_back(at->second);
            next.erase(at);
        }
        if (rim.size() - 1 > MOST || rim.front() != rim.back()) continue;
        for (size_t k = 1; k + 2 < rim.size(); ++k) form.indices.insert(form.indices.end(), {rim[0], rim[k], rim[k + 1]});
    }
}

// Faces are worth finer triangles than the rest of the skin. Both halves of it lie on the same neck, so that nobody sees
// where they meet.
std::vector<Part> with_faces(std::vector<Part> parts) {
    constexpr float CHIN = 1.530f, OVER = 0.010f, FACE = 0.22f, SHARED = 0.14f;    // m; of the triangles, and how many the skin had for it
    // The loop also reaches the faces it adds; as they begin at the chin, they are not split
    // again. push_back may move the parts, so it comes last, after the work on rest.
    for (size_t i = 0; i < parts.size(); ++i) {
        if (!parts[i].skin || parts[i].box.low.y >= CHIN) continue;
        Part face = parts[i];
        Part& rest = parts[i];
        const float top = rest.box.low.y + rest.box.size.y;
        face.box.low.y = CHIN, face.box.size.y = top - CHIN;
        face.cell = 0.0025f, face.share = FACE;
        // The halves overlap by 1 cm, from 1.53 to 1.54 m, so no gap opens at the cut.
        rest.box.size.y = CHIN + OVER - rest.box.low.y, rest.share -= SHARED;
        parts.push_back(std::move(face));
    }
    return parts;
}

// Hair is thinned so much that its triangles look elsewhere than the locks they were.
void face_outward(Form& form) {
    std::fill(form.normals.begin(), form.normals.end(), Vec3{});
    for (size_t t = 0; t < form.indices.size(); t += 3) {
        const uint32_t* i = &form.indices[t];
        const Vec3 out = cross(form.points[i[1]] - form.points[i[0]], form.points[i[2]] - form.points[i[0]]);
        for (int k = 0; k < 3; ++k) form.normals[i[k]] += out;
    }
    for (Vec3& normal : form.normals) normal = unit(normal);
}

bool bares_arms(const Field& cloth) {
    static const Vec3 shoulder = sculpting_pose().at[rig_bone("LeftArm")], elbow = sculpting_pose().at[rig_bone("LeftForeArm")];
    return cloth(lerp(shoulder, elbow, 0.2f) + Vec3{0.025f, 0.024f, 0}) > 0;    // just below the skin
}

// Whether skin keeps to the cloth over it. An arm lies against a vest, but leaves it when it is raised.
bool goes_along(Vec3 skin, const Field& cloth, float deep, float chest) {
    if (folded(skin).x < 0.12f || skin.y < 1.10f || skin.y > 1.45f) return true;    // far from the armpits
    const auto by_arm = [&](Vec3 p, Wear wear) {
        std::array<uint16_t, 4> bones;
        Vec4 weights;
        hang(p, wear, chest, bones, weights);
        float sum = 0;
        for (int i = 0; i < 4; ++i)
            if (rig()[bones[i]].name.ends_with("Arm")) sum += (&weights.x)[i];
        return sum;
    };
    // The cloth over this point lies deep further out along the slope, and hangs as SLEEVELESS.
    // With 0.6 of the skin's weight on the arm and 0.2 of the cloth's, less than half, the two
    // would part, and the skin has to stay.
    const float arm = by_arm(skin, PLAIN);
    return arm < 0.25f || by_arm(skin + unit(slope_of(cloth, skin, 0.001f)) * deep, SLEEVELESS) > arm / 2;
}

// Cuts away what other parts cover. Hair covers nothing: one sees the skin between the locks.
void uncover(Form& form, const Part& own, const std::vector<Part>& parts, float chest) {
    // How far a point lies beyond the margin under its deepest cover. Values below 0 are kept,
    // too, since cut finds the border between two points from them.
    std::vector<float> covered(form.points.size(), -1);    // m, above 0 out of sight
    for (const Part& other : parts) {
        if (&other == &own || other.hair || (other.skin && own.skin)) continue;
        const float deep = worn_under(form, other) ? HIDDEN : DEEP_INSIDE;
        const bool sleeveless = deep == HIDDEN && bares_arms(other.form);
        for (size_t i = 0; i < form.points.size(); ++i) {
            if (!in_box(form.points[i], other.box)) continue;
            const float under = -other.form(form.points[i]) - deep;
            // Under a sleeveless garment only skin is cut, and only where it moves with the cloth;
            // other cloth there stays whole. under + deep is the full depth below the surface.
            if (under > covered[i] && (under < 0 || !sleeveless || (own.skin && goes_along(form.points[i], other.form, under + deep, chest)))) covered[i] = under;
        }
    }
    std::map<std::pair<uint32_t, uint32_t>, uint32_t> cuts;    // along edges: straight borders keep with few triangles
    // The hidden end comes first in the key, so both triangles at an edge get the same new point
    // and no crack. 0.006 and -0.002 put it at 0.75 of the way; the clamp keeps it off the ends,
    // where slivers would arise.
    const auto cut = [&](uint32_t out, uint32_t in) {
        const auto [known, fresh] = cuts.try_emplace({out, in}, uint32_t(form.points.size()));
        if (fresh) {
            const float k = clamped(covered[out] / (covered[out] - covered[in]), 0.05f, 0.95f);
            form.points.push_back(lerp(form.points[out], form.points[in], k));
            form.normals.push_back(unit(lerp(form.normals[out], form.normals[in], k)));
        }
        return known->second;
    };
    std::vector<uint32_t> seen;
    // What is seen of a triangle: with one corner hidden four corners are left and make two
    // triangles, with two hidden one, with three none.
    for (size_t t = 0; t < form.indices.size(); t += 3) {
        std::vector<uint32_t> left;
        for (int k = 0; k < 3; ++k) {
            const uint32_t a = form.indices[t + k], b = form.indices[t + (k + 1) % 3];
            if (covered[a] <= 0) left.push_back(a);
            if (covered[a] <= 0 && covered[b] > 0) left.push_back(cut(a, b));
            if (covered[a] > 0 && covered[b] <= 0) left.push_back(cut(b, a));
        }
        for (size_t k = 1; k + 1 < left.size(); ++k) seen.insert(seen.end(), {left[0], left[k], left[k + 1]});
    }
    form.indices = std::move(seen);
}

// The cut edge of cloth is lit and painted like the cloth beside it, or hems would show as broken dark lines.
void turn_hems(Form& form, const Field& cloth) {
    constexpr float AHEAD = 0.018f;    // m: what is deeper in the edge nobody sees
    std::vector<Vec3> sides(form.points.size());
    std::vector<char> at_edge(form.points.size());
    std::vector<uint32_t> edges;       // triangles
    for (uint32_t t = 0; t < form.indices.size(); t += 3) {
        const uint32_t* i = &form.indices[t];
        const Vec3 a = form.points[i[0]], twice = cross(form.points[i[1]] - a, form.points[i[2]] - a), out = unit(twice);
        // Behind the flat side of thin cloth this point is out on the other side; behind a cut
        // edge it is still in the cloth, and the slope there points more than 60 degrees
        // elsewhere. That tells the edge.
        const Vec3 inside = (a + form.points[i[1]] + form.points[i[2]]) / 3 - out * AHEAD;
        const bool edge = cloth(inside) < -0.0005f && dot(unit(slope_of(cloth, inside, 0.001f)), out) < 0.5f;
        if (edge) edges.push_back(t);
        for (int k = 0; k < 3; ++k)
            if (edge) at_edge[i[k]] = true;
            else sides[i[k]] += twice;
    }
    // Corners that touch only edge triangles got nothing above. Each round takes normals from the
    // round before, so they travel one triangle further in; what three rounds don't reach keeps
    // its normal.
    for (int round = 0; round < 3; ++round) {    // from the rim inwards
        std::vector<Vec3> wider = sides;
        for (const uint32_t t : edges)
            for (int k = 0; k < 3; ++k)
                if (const uint32_t i = form.indices[t + k]; length(sides[i]) == 0) wider[i] += sides[form.indices[t + (k + 1) % 3]] + sides[form.indices[t + (k + 2) % 3]];
        sides = std::move(wider);
    }
    for (size_t i = 0; i < form.points.size(); ++i)
        if (at_edge[i] && length(sides[i]) > 0) form.normals[i] = unit(sides[i]);
}

// Bits that hang together with nothing.
void sweep_crumbs(Form& form) {
    constexpr int CRUMB = 50;    // triangles
    // Triangles hang together by shared corner numbers, not by place. Each point leads to another
    // until the leader, which leads to itself; find shortens the way as it goes.
    std::vector<uint32_t> leader(form.points.size());
    for (uint32_t i = 0; i < leader.size(); ++i) leader[i] = i;
    const auto find = [&](uint32_t i) {
        while (leader[i] != i) i = leader[i] = leader[leader[i]];
        return i;
    };
    for (size_t i = 0; i < form.indices.size(); i += 3)
        for (int k : {1, 2}) leader[find(form.indices[i + k])] = find(form.indices[i]);
    std::vector<int> size(form.points.size());
    for (size_t i = 0; i < form.indices.size(); i += 3) ++size[find(form.indices[i])];
    std::vector<uint32_t> kept;
    for (size_t i = 0; i < form.indices.size(); ++i)
        if (size[find(form.indices[i])] > CRUMB) kept.push_back(form.indices[i]);
    form.indices = std::move(kept);
}

}  // namespace

// Adds the nodes Rig and Skeleton and the bones below, and returns the skin's number. Parents must
// come before their children in rig(), since their joint is looked up while the list grows.
int add_rig(gltf::Model& model) {
    const int top = int(model.nodes.size());
    model.nodes.push_back({.name = "Rig"});
    model.nodes.push_back({.name = "Skeleton", .parent = top});
    gltf::Skin skin;
    const Pose& pose = sculpting_pose();
    for (int i = 0; i < BONES; ++i) {
        const RigBone& bone = rig()[i];
        gltf::Node node{.name = std::string(RIG_PREFIX) + bone.name, .parent = top + 1};
        node.position = bone.at;
        if (bone.parent >= 0) node.parent = skin.joints[bone.parent], node.position = bone.at - rig()[bone.parent].at;
        node.rotation = rig_rest_turn(i);
        skin.joints.push_back(int(model.nodes.size()));
        // Nodes rest as the rig does, but the skin is bound in the sculpting pose, because the
        // points are made in it.
        skin.to_joint.push_back(inverse(Transform{basis(pose.turn[i]), pose.at[i]}));
        model.nodes.push_back(std::move(node));
    }
    model.skins.push_back(std::move(skin));
    return int(model.skins.size()) - 1;
}

gltf::Model model_of(const Person& person) {
    const std::vector<Part> parts = with_faces(person.parts);
    gltf::Model model;
    // First of all, while the model is empty: Rig and Skeleton become nodes 0 and 1, and the
    // meshes below hang on 1.
    const int skin = add_rig(model);

    // Shapes first: the pictures need all of them, for the shade where they touch.
    std::vector<Skinned> shapes;
    for (const Part& part : parts) {
        Form form = mesh_of(part.form, part.box, part.cell);
        // Cutting comes before the sweep, as it can leave islands, and before thinning, so that
        // the budget isn't spent on what nobody sees.
        uncover(form, part, parts, person.chest);
        sweep_crumbs(form);
        must(!form.indices.empty(), "%s has no %s", person.kind.c_str(), part.mesh.c_str());
        form = tidied(form);
        form.indices = thinned(form.points, form.indices, size_t(person.triangles * part.share),
                               {part.fine ? part.fine : usual_fineness, {}, false});
        close_pinholes(form);
        form = tidied(form);
        if (part.hair) face_outward(form);
        if (!part.skin && !part.hair && !part.on_head) turn_hems(form, part.form);
        // Taken from the field instead of the triangles: face and body share it, so their normals
        // agree where they overlap.
        if (part.skin)
            for (size_t i = 0; i < form.points.size(); ++i) form.normals[i] = unit(slope_of(part.form, form.points[i], 0.0015f));
        // Keeps a pointer into parts, which must neither grow nor move from here on.
        shapes.push_back({&part, std::move(form)});
    }
    const std::vector<Sheet> sheets = painted(person, shapes);

    for (const Skinned& shape : shapes) {
        const Part& part = *shape.part;
        const Sheet& sheet = sheets[part.hair ? 1 : 0];
        gltf::Material& material = model.material(part.material);
        material.color = part.dye;
        material.rough = part.rough, material.metal = part.metal, material.both_sides = part.both_sides;
        material.picture.bytes = sheet.colors;
        material.normals.bytes = sheet.normals;
        material.second_uv = part.cloth;

        gltf::Surface s;
        s.material = part.material;
        s.points = shape.form.points, s.indices = shape.form.indices;
        s.normals = shape.form.normals, s.tangents = shape.tangents;
        // With prints, uv is the place on the bolt and the picture moves to uv2; pieces_of reads
        // it back that way.
        s.uv = part.cloth ? shape.cloth : shape.uv;
        if (part.cloth) s.uv2 = shape.uv;
        s.bones.resize(s.points.size()), s.weights.resize(s.points.size());
        const Wear wear = part.on_head ? ON_HEAD : !part.skin && bares_arms(part.form) ? SLEEVELESS : PLAIN;
        for (size_t i = 0; i < s.points.size(); ++i) hang(s.points[i], wear, person.chest, s.bones[i], s.weights[i]);

        std::vector<int> chart = shape.chart;
        const Thinning seams{part.fine ? part.fine : usual_fineness, chart, false};
        const size_t least = 12;
        s.coarser.push_back(thinned(s.points, s.indices, std::max(least, size_t(person.middle * part.share)), seams));
        // far is thinned from the middle level before either is mended, as mending adds points and
        // copies corners.
        std::vector<uint32_t> far = thinned(s.points, s.coarser[0], std::max(least, size_t(person.far * part.share)), {{}, chart, true});
        mend_seams(s, s.coarser[0], chart, sheet), mend_seams(s, far, chart, sheet);
        s.coarser.push_back(std::move(far));

        const auto known = std::find_if(model.meshes.begin(), model.meshes.end(),
            [&](const gltf::Mesh& m) { return m.name == part.mesh; });
        if (known != model.meshes.end()) {    // another piece of the same mesh
            append(known->surfaces[0], s);
            continue;
        }
        const int mesh = int(model.meshes.size());
        model.meshes.push_back({.name = part.mesh});
        model.meshes.back().surfaces.push_back(std::move(s));
        model.nodes.push_back({.name = part.mesh, .parent = 1, .mesh = mesh, .skin = skin});
    }
    if (person.comb) person.comb(model);
    return model;
}
