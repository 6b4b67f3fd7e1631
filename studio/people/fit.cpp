/*
 * Tests one character model by looking at it in code. The loaded meshes are gathered into a Looks,
 * and the squares of skin that lie under cloth at rest are marked once. Then, at eight moments of
 * each chosen clip, the points are bent into the pose and drawn without perspective from four
 * directions into depth buffers, where wrongly visible skin and openings are counted in pixels.
 * The thinning of an elbow and a knee is measured on the same bent points, so bending must come
 * before looking and measuring. Only the worst moments are kept, and they are held against fixed
 * limits at the end.
 */
#include "studio/people/clips.h"
#include "studio/people/figure.h"
#include "studio/people/measures.h"
#include "studio/people/rules.h"
#include "studio/studio.h"

#include "platform/assets.h"
#include "platform/mesh.h"
#include "platform/print.h"
#include "platform/skeleton.h"
#include "platform/visual.h"

#include <algorithm>
#include <map>

// Everybody is put through the clips with which the game runs and looked at from all sides, as a player would. Skin that
// cloth covers must never show, nobody may see through a body, and elbows and knees must not fold flat.

namespace {

// Compared with the whole name of a clip. A name that none of the families in worn_in() holds adds
// nothing.
constexpr const char* WORN_IN[] = {"breathing_idle", "walk", "run", "rifle_run", "pistol_idle", "rifle_idle", "pistol_walk", "rifle_walk", "rifle_aim",
    "pistol_walk_back", "strafe_walk_l", "strafe_walk_r", "death_fall_forward", "x_getup_back", "x_getup_front"};
// Looked for anywhere in the name of a part, upper and lower case being different: "Cap" would
// match "Cape" too. Such parts hide what is behind them but never mark skin as covered.
constexpr const char* NO_CLOTH[] = {"Eyes", "Hair", "Coif", "Mustache", "Lens", "Frame", "Gold", "Chain", "Ring", "Hoop", "Cap", "Hat", "Helmet", "Mask",
    "Cigar", "Headphones", "Headband", "Beard", "Gear", "Belt"};

constexpr float PIXEL = 0.002f;          // m: what a screen shows of a body two steps away
// Both limits count only pixels whose four neighbours show the same fault, so the patch that one
// sees is larger than the number.
constexpr int SPOT = 2, SLIT = 60;       // pixels: what nobody notices for a moment: of skin, and of daylight in a fold
constexpr float EDGE = 0.002f;           // m: skin no deeper under cloth than this lies at the edge of the cloth

// SKIN is tested, CLOTH does the covering, and THING takes part only in the drawing.
enum Kind : uint8_t { SKIN, CLOTH, THING };

// All that one sees of a person, bent into a pose.
struct Looks {
    // `rest`, `now`, `bones` and `weights` run in parallel, one entry for each point; `kinds`,
    // `flat` and `covered` have one for each three indices.
    std::vector<Vec3> rest, now;
    std::vector<std::array<uint16_t, 4>> bones;      // of the rig
    std::vector<Vec4> weights;
    std::vector<uint32_t> indices;                   // clockwise from outside
    std::vector<Kind> kinds;                         // of the triangles
    std::vector<char> flat;                          // triangles with two faces
    // Each list holds side * side squares, row by row along v, with u running within a row.
    std::vector<std::vector<char>> covered;          // triangles of skin in squares: where cloth lies over them at rest; none: nowhere

    // Adds a mesh behind those already taken. Bone numbers go through two tables: from the mesh's
    // own list to the skeleton, then by `to_rig` to the rig. The mesh must have a skin.
    void take(const Mesh& mesh, const std::vector<int>& to_rig, Kind kind) {
        for (const Surface& s : mesh.surfaces()) {
            const uint32_t first = uint32_t(rest.size());
            rest.insert(rest.end(), s.points.begin(), s.points.end());
            weights.insert(weights.end(), s.weights.begin(), s.weights.end());
            for (auto four : s.bones) {
                for (uint16_t& bone : four) bone = uint16_t(to_rig[mesh.skin->bones[bone]]);
                bones.push_back(four);
            }
            for (const uint32_t i : s.indices) indices.push_back(first + i);
            // resize fills only what is new, so triangles taken earlier keep their kind. With 300
            // indices before and 360 now, entries 100 to 119 get this one.
            kinds.resize(indices.size() / 3, kind);
            flat.resize(indices.size() / 3, s.material && s.material->both_sides);
        }
    }
    // `u` and `v` are the shares of the second and third corner. With 49 squares the side is 7,
    // and u 0.5, v 0.2 lead to column 3 in row 1, which is entry 10. An empty list gives side 0
    // and is answered before anything is read.
    bool shows_covered(uint32_t triangle, float u, float v) const {
        const std::vector<char>& squares = covered[triangle];
        const int side = int(std::sqrt(float(squares.size())) + 0.5f);
        const auto at = [&](float k) { return std::clamp(int(k * side), 0, side - 1); };
        return side && squares[size_t(at(v) * side + at(u))];
    }
    // Blends four bones for each point. It starts from `rest` each time, so poses don't add up,
    // and the weights of a point must sum to 1 or it drifts towards the origin.
    void bend(const std::array<Transform, BONES>& moves) {
        now.resize(rest.size());
        for (size_t i = 0; i < rest.size(); ++i) {
            now[i] = {};
            for (int k = 0; k < 4; ++k) now[i] += moves[bones[i][k]] * rest[i] * (&weights[i].x)[k];
        }
    }
};

// If the foot of the perpendicular from p falls inside the triangle, that is the answer; otherwise
// the nearest point of the three edges is. Triangles almost without area go straight to the edges,
// where the floor of 1e-12 keeps an edge of no length from dividing by zero.
Vec3 nearest_on(Vec3 p, Vec3 a, Vec3 b, Vec3 c) {
    const Vec3 ab = b - a, ac = c - a, ap = p - a, n = cross(ab, ac);
    const float twice = dot(n, n);
    if (twice > 1e-16f) {
        const float u = dot(cross(ap, ac), n) / twice, v = dot(cross(ab, ap), n) / twice;
        if (u >= 0 && v >= 0 && u + v <= 1) return a + ab * u + ac * v;
    }
    Vec3 best = a;
    for (const auto& [from, to] : {std::pair{a, b}, {b, c}, {c, a}}) {
        const Vec3 way = to - from, at = from + way * clamped(dot(p - from, way) / std::max(dot(way, way), 1e-12f));
        if (length(at - p) < length(best - p)) best = at;
    }
    return best;
}

// Notes where cloth lies over skin.
void cover(Looks& looks) {
    constexpr float NEAR = 0.02f, CELL = 0.05f, SQUARE = 0.003f;      // m; under what hangs further off one can look
    const auto cell = [&](Vec3 p) { return std::array<int, 3>{int(std::floor(p.x / CELL)), int(std::floor(p.y / CELL)), int(std::floor(p.z / CELL))}; };
    std::map<std::array<int, 3>, std::vector<uint32_t>> there;    // cloth by the places that it is near
    for (uint32_t t = 0; t < looks.indices.size(); t += 3) {
        if (looks.kinds[t / 3] != CLOTH) continue;
        Vec3 low{9, 9, 9}, high{-9, -9, -9};
        for (int k = 0; k < 3; ++k) {
            const Vec3 p = looks.rest[looks.indices[t + k]];
            low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
            high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
        }
        // The box grows by NEAR so that a skin point need only look into its own cell. Cloth at x
        // 0.06 reaches from 0.04 to 0.08 and is entered in cells 0 and 1; skin at 0.045 finds it
        // in cell 0. If NEAR grows here, it must grow for the search too, as both use the same
        // constant.
        const auto from = cell(low - Vec3{NEAR, NEAR, NEAR}), to = cell(high + Vec3{NEAR, NEAR, NEAR});
        for (int x = from[0]; x <= to[0]; ++x)
            for (int y = from[1]; y <= to[1]; ++y)
                for (int z = from[2]; z <= to[2]; ++z) there[{x, y, z}].push_back(t);
    }
    // How much of a point hangs on upper arm and forearm, since both "LeftArm" and "LeftForeArm"
    // end that way. Hands don't count.
    const auto by_arm = [&](uint32_t point) {
        float sum = 0;
        for (int i = 0; i < 4; ++i)
            if (rig()[looks.bones[point][i]].name.ends_with("Arm")) sum += (&looks.weights[point].x)[i];
        return sum;
    };
    // How far below cloth skin lies. An arm just lies against a vest, and one can look under a hem as far as it stands off.
    const auto under = [&](Vec3 p, Vec3 facing, float arm) {
        const auto near = there.find(cell(p));
        if (near == there.end()) return 0.0f;
        // `least` begins at NEAR, so cloth further off than 2 cm is never taken. `hem` is the
        // distance to the nearest cloth that doesn't cover.
        float least = NEAR, straight = 0, hem = NEAR;
        uint32_t over = 0;
        for (const uint32_t t : near->second) {
            const Vec3 a = looks.rest[looks.indices[t]], b = looks.rest[looks.indices[t + 1]], c = looks.rest[looks.indices[t + 2]];
            // Triangles run clockwise from outside, so this product points outwards. `out` below
            // is then negative where the skin is on the inner side of the cloth.
            const Vec3 off = p - nearest_on(p, a, b, c), face = unit(cross(c - a, b - a));
            const float far = length(off), out = dot(off, face) / std::max(far, 1e-9f);
            // Cloth turned more than about 72 degrees away from the skin's own direction, or
            // facing steeply down, is no cover but the way in under a hem. It competes by
            // distance.
            if (dot(face, facing) < 0.3f || face.y < -0.75f) { hem = std::min(hem, far); continue; }
            if (far > least + 1e-6f) continue;
            straight = far < least - 1e-6f ? out : straight + out;    // at an edge both sides of it tell
            if (far <= least) least = far, over = looks.indices[t];
        }
        // Covered means inside the cloth, nearer to it than to any hem, and for arms under cloth
        // that moves with the arm. Skin with arm share 0.9 beside a vest with share 0 fails, as 0
        // is not above 0.45; under a sleeve with share 1 it passes.
        return straight < 0 && least < hem && (arm < 0.1f || by_arm(over) > arm / 2) ? least : 0.0f;
    };
    // Sized for all triangles, so that look_at() can index it by any of them; those that are not
    // skin keep empty lists.
    looks.covered.resize(looks.kinds.size());
    for (uint32_t t = 0; t < looks.indices.size(); t += 3) {
        if (looks.kinds[t / 3] != SKIN) continue;
        const Vec3 a = looks.rest[looks.indices[t]], b = looks.rest[looks.indices[t + 1]], c = looks.rest[looks.indices[t + 2]];
        if (!there.contains(cell(a)) && !there.contains(cell(b)) && !there.contains(cell(c))) continue;
        // Squares of about 3 mm along the longest edge: 2 cm gives 1 + 6 = 7 to a side. The limit
        // of 40 bounds the work on big triangles.
        const int side = std::min(40, 1 + int(std::max({length(b - a), length(c - b), length(a - c)}) / SQUARE));
        const Vec3 facing = unit(cross(c - a, b - a));
        const float arm = std::max({by_arm(looks.indices[t]), by_arm(looks.indices[t + 1]), by_arm(looks.indices[t + 2])});
        std::vector<char>& covered = looks.covered[t / 3];
        for (int v = 0; v < side; ++v)
            for (int u = 0; u < side; ++u) {
                const float ku = (u + 0.5f) / side, kv = (v + 0.5f) / side;
                // Squares beyond the slanting edge are stored as 0 as well, or shows_covered()
                // would count its way to the wrong entry.
                covered.push_back(u + v <= side && under(a * (1 - ku - kv) + b * ku + c * kv, facing, arm) > EDGE);
            }
        // An empty list lets look_at() pass over the triangle without working out shares.
        if (std::find(covered.begin(), covered.end(), 1) == covered.end()) covered.clear();
    }
}

// What is wrong with what one sees from one side.
struct Sight { int skin = 0, holes = 0; Vec3 skin_at, hole_at; };    // pixels, and a place in the pose

// `from` is a unit vector from the body towards the viewer, so a greater depth is nearer to the
// eye. The buffers keep their memory between calls and are refilled on each.
Sight look_at(const Looks& looks, Vec3 from) {
    thread_local std::vector<float> nearest, depths;
    thread_local std::vector<uint32_t> seen;         // triangles, from 1; as on the screen without those that face away
    thread_local std::vector<Vec3> flat;
    // A view almost straight from above or below takes z for its upright, as the product with UP
    // would shrink to nothing.
    const Vec3 right = unit(cross(std::abs(from.y) > 0.9f ? Vec3{0, 0, 1} : UP, from)), up = cross(from, right);
    Vec3 low{1e9f, 1e9f, 0}, high{-1e9f, -1e9f, 0};
    flat.resize(looks.now.size());
    for (size_t i = 0; i < flat.size(); ++i) {
        const Vec3 p = flat[i] = {dot(looks.now[i], right) / PIXEL, dot(looks.now[i], up) / PIXEL, dot(looks.now[i], from)};
        low = {std::min(low.x, p.x), std::min(low.y, p.y), 0}, high = {std::max(high.x, p.x), std::max(high.y, p.y), 0};
    }
    // The extra 2 leaves room for rounding: a width of 10.7 pixels gives 12 columns, of which
    // triangles reach at most number 10.
    const int wide = int(high.x - low.x) + 2, tall = int(high.y - low.y) + 2;
    // Two depths are kept: `nearest` of whatever lies there, `depths` only of triangles that show
    // their face. Their difference is what reveals openings.
    nearest.assign(size_t(wide) * tall, -1e9f), depths = nearest, seen.assign(nearest.size(), 0);

    struct Share { float u, v; };
    // Without perspective, shares on the screen equal those on the triangle, so they serve both
    // for depth and for finding a square marked at rest. Triangles seen edge-on would divide by
    // zero; they are left out below and so never get into `seen`.
    const auto share = [&](uint32_t t, float x, float y) {
        const Vec3 a = flat[looks.indices[t]], b = flat[looks.indices[t + 1]], c = flat[looks.indices[t + 2]];
        const float twice = (b.x - a.x) * (c.y - a.y) - (c.x - a.x) * (b.y - a.y);
        return Share{((x - a.x) * (c.y - a.y) - (c.x - a.x) * (y - a.y)) / twice, ((b.x - a.x) * (y - a.y) - (x - a.x) * (b.y - a.y)) / twice};
    };
    for (uint32_t t = 0; t < looks.indices.size(); t += 3) {
        const Vec3 a = flat[looks.indices[t]], b = flat[looks.indices[t + 1]], c = flat[looks.indices[t + 2]];
        const float twice = (b.x - a.x) * (c.y - a.y) - (c.x - a.x) * (b.y - a.y);
        if (std::abs(twice) < 1e-9f) continue;
        // With y upwards, clockwise corners give a negative area.
        const bool faces = twice < 0 || looks.flat[t / 3];
        // Takes the pixels whose centres lie in the box: from 2.3 to 4.6 these are 2, 3 and 4,
        // with centres at 2.5, 3.5 and 4.5.
        const int x0 = int(std::min({a.x, b.x, c.x}) - low.x + 0.5f), x1 = int(std::max({a.x, b.x, c.x}) - low.x + 0.5f);
        const int y0 = int(std::min({a.y, b.y, c.y}) - low.y + 0.5f), y1 = int(std::max({a.y, b.y, c.y}) - low.y + 0.5f);
        for (int y = y0; y < y1; ++y)
            for (int x = x0; x < x1; ++x) {
                const auto [u, v] = share(t, low.x + x + 0.5f, low.y + y + 0.5f);
                if (u < 0 || v < 0 || u + v > 1) continue;
                const float depth = a.z + (b.z - a.z) * u + (c.z - a.z) * v;
                const size_t pixel = size_t(y) * wide + x;
                nearest[pixel] = std::max(nearest[pixel], depth);
                if (faces && depth > depths[pixel]) depths[pixel] = depth, seen[pixel] = t + 1;
            }
    }
    // A line of single pixels is the edge of something. Faults are what is broader.
    enum Fault : char { NONE, BARE, OPEN };
    thread_local std::vector<Fault> faults;
    faults.assign(seen.size(), NONE);
    for (int y = 0; y < tall; ++y)
        for (int x = 0; x < wide; ++x) {
            const size_t pixel = size_t(y) * wide + x;
            const uint32_t one = seen[pixel];
            // Something was hit here, but only from behind. On a closed body a front would have
            // been met too, so one is looking in through an opening.
            if (!one && nearest[pixel] > -1e8f) faults[pixel] = OPEN;
            if (!one || looks.covered[(one - 1) / 3].empty()) continue;
            const auto [u, v] = share(one - 1, low.x + x + 0.5f, low.y + y + 0.5f);
            // The foremost visible triangle is skin, at a spot that was under cloth at rest.
            if (looks.shows_covered((one - 1) / 3, u, v)) faults[pixel] = BARE;
        }
    Sight sight;
    // The outer rim is left out so that all four neighbours exist. A line or a strip two pixels
    // broad counts nothing, a block of 3 by 3 counts 1, and one of 5 by 5 counts 9.
    for (int y = 1; y + 1 < tall; ++y)
        for (int x = 1; x + 1 < wide; ++x) {
            const size_t pixel = size_t(y) * wide + x;
            const Fault fault = faults[pixel];
            if (!fault || faults[pixel - 1] != fault || faults[pixel + 1] != fault || faults[pixel - wide] != fault || faults[pixel + wide] != fault) continue;
            (fault == BARE ? sight.skin : sight.holes) += 1;
            // Undoes the projection: the three directions are square to each other and of length
            // 1, so the parts add up to the place in the pose. The last pixel counted gives the
            // place told.
            const Vec3 at = right * ((low.x + x) * PIXEL) + up * ((low.y + y) * PIXEL) + from * nearest[pixel];
            (fault == BARE ? sight.skin_at : sight.hole_at) = at;
        }
    return sight;
}

const std::vector<Clip>& worn_in() {
    // Built at the first call and shared by all later bodies.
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
float thickness(const Looks& looks, int upper, int joint, const Pose& pose) {
    constexpr float NEAR = 0.03f;                    // m along the limb
    // The points are chosen by their place at rest, so the same ones are measured before and
    // after. Their distances from the joint are summed: an average of 5 cm that shrinks to 3 cm
    // gives 0.6. This holds only if the mesh was modelled in the sculpting pose.
    const Vec3 at = sculpting_pose().at[joint], along = unit(at - sculpting_pose().at[upper]);
    float before = 0, after = 0;
    for (size_t i = 0; i < looks.rest.size(); ++i) {
        float share = 0;
        for (int k = 0; k < 4; ++k)
            if (looks.bones[i][k] == upper || looks.bones[i][k] == joint) share += (&looks.weights[i].x)[k];
        // Points that other bones pull by more than a tenth would blur the measure.
        if (share < 0.9f || std::abs(dot(looks.rest[i] - at, along)) > NEAR) continue;
        before += length(looks.rest[i] - at), after += length(looks.now[i] - pose.at[joint]);
    }
    // Where no point qualifies, the joint counts as unchanged.
    return before > 0 ? after / before : 1;
}

// As the game loads it.
bool take_body(const std::string& kind, Looks& looks) {
    const auto alone = loading_alone();
    const std::unique_ptr<Node> model = load_model("assets/models/" + kind + ".glb");
    const Skeleton* const skeleton = model ? model->find<Skeleton>("*") : nullptr;
    if (!skeleton) return false;
    std::vector<int> to_rig;
    // Filled in the skeleton's order, which is how take() looks it up. A name shorter than the
    // prefix would make substr throw.
    for (const Bone& bone : *skeleton->bones) to_rig.push_back(rig_bone(std::string_view(bone.name).substr(RIG_PREFIX.size())));
    for (const Visual* part : model->all<Visual>()) {
        // take() reads the skin without asking.
        if (!part->mesh || !part->mesh->skin) continue;
        const bool other = std::any_of(std::begin(NO_CLOTH), std::end(NO_CLOTH), [&](const char* word) { return part->name.find(word) != std::string::npos; });
        // The ending "_Skin" decides first, even if the name also contains one of the NO_CLOTH
        // words.
        looks.take(*part->mesh, to_rig, part->name.ends_with("_Skin") ? SKIN : other ? THING : CLOTH);
    }
    return true;
}

}  // namespace

void check_fit(const std::string& kind) {
    Looks looks;
    if (!take_body(kind, looks)) return must(false, "%s cannot be loaded", kind.c_str());
    cover(looks);

    std::array<Transform, BONES> unbent;
    // Carries a point from the sculpting pose into the space of its bone; the pose of the moment
    // then carries it out again. In the sculpting pose itself the two cancel out and nothing
    // moves.
    for (int i = 0; i < BONES; ++i) unbent[i] = inverse(Transform{basis(sculpting_pose().turn[i]), sculpting_pose().at[i]});
    Sight worst_skin, worst_hole;
    float thick = 1;
    std::string bares, opens, bends;                 // the clips of the worst moments
    for (const Clip& clip : worn_in())
        for (int k = 0; k < 8; ++k) {
            // Moments from the start to seven eighths of the length: a clip of 2 s is seen at 0,
            // 0.25 and so on up to 1.75 s.
            const Pose pose = pose_of(clip, clip.length * float(k) / 8);
            std::array<Transform, BONES> moves;
            for (int i = 0; i < BONES; ++i) moves[i] = Transform{basis(pose.turn[i]), pose.at[i]} * unbent[i];
            looks.bend(moves);
            // Front and back are seen from a little above, the sides from a little below. The four
            // turn on by 0.2 rad with each moment, 1.4 rad by the last, so together they sweep
            // most of the way round without more views per pose.
            for (const Vec3 from : {Vec3{0, 0.3f, 1}, {1, -0.3f, 0}, {0, 0.3f, -1}, {-1, -0.3f, 0}}) {
                const Sight sight = look_at(looks, unit(turn_about(UP, 0.2f * k) * from));
                if (sight.skin > worst_skin.skin) worst_skin = sight, bares = format("%s at %.2f s", clip.name.c_str(), clip.length * float(k) / 8);
                if (sight.holes > worst_hole.holes) worst_hole = sight, opens = format("%s at %.2f s", clip.name.c_str(), clip.length * float(k) / 8);
            }
            // One elbow and one knee, on opposite sides, stand for both pairs.
            for (const auto& [upper, joint] : {std::pair{"LeftArm", "LeftForeArm"}, {"RightUpLeg", "RightLeg"}}) {
                const float left = thickness(looks, rig_bone(upper), rig_bone(joint), pose);
                // `thick` starts at 1, so a joint that swells is never noted.
                if (left < thick) thick = left, bends = clip.name;
            }
        }
    // One pixel is 4 mm², so 3 pixels of skin, the first count that fails, are told as 12 mm².
    constexpr float AREA = PIXEL * PIXEL * 1e6f;     // mm²
    const auto tell = [](Vec3 at) { return format("%.2f %.2f %.2f", at.x, at.y, at.z); };
    must(worst_skin.skin <= SPOT, "%s: in %s %.0f mm2 of skin show through the cloth at %s", kind.c_str(), bares.c_str(),
        worst_skin.skin * AREA, tell(worst_skin.skin_at).c_str());
    must(worst_hole.holes <= SLIT, "%s: in %s one sees through the body on %.0f mm2 near %s", kind.c_str(), opens.c_str(),
        worst_hole.holes * AREA, tell(worst_hole.hole_at).c_str());
    must(thick > 0.6f, "%s: in %s a joint keeps only %.0f %% of its thickness", kind.c_str(), bends.c_str(), thick * 100);
}
