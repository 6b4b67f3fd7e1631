/*
 * Loads finished models and hands what it measures on them to must, with messages that name the
 * culprit. pieces_of turns a model into plain BodyPiece lists whose bones are already numbered as
 * in the rig; check_girth, check_cloth and check_dyes work on such lists alone and can be run on
 * altered copies. check_file loads its model itself and looks only at skeleton, node names and
 * clips. Both loaders take the lock of loading_alone first and keep it until their model is gone.
 */
#include "studio/people/measures.h"

#include "studio/people/figure.h"
#include "studio/studio.h"

#include "platform/assets.h"
#include "platform/mesh.h"
#include "platform/skeleton.h"
#include "platform/visual.h"

#include <algorithm>

namespace {

// Shots and blows meet people in these tubes along their bones.
struct Tube { const char *from, *to; float radius; enum { TRUNK, ARM, LEG } of = TRUNK; };
constexpr Tube TUBES[] = {
    {"Hips", "Spine1", 0.17f},          {"Spine1", "Spine2", 0.18f},                {"Spine2", "Neck", 0.20f},
    {"Neck", "Head", 0.085f},           {"Head", "HeadTop_End", 0.125f},            {"LeftArm", "LeftForeArm", 0.075f, Tube::ARM},
    {"LeftForeArm", "LeftHand", 0.065f, Tube::ARM}, {"LeftUpLeg", "LeftLeg", 0.11f, Tube::LEG}, {"LeftLeg", "LeftFoot", 0.08f, Tube::LEG},
};

bool has(const std::string& name, std::initializer_list<const char*> words) {
    return std::any_of(words.begin(), words.end(), [&](const char* word) { return name.find(word) != name.npos; });
}

// How much is to be seen of somebody in his tubes: all in all, and in each of them.
struct Filled { std::vector<const char*> kinds; float low, high; };
// The first row that fits is taken. The row without kinds fits everybody, so it must stay last:
// check_girth uses the row it finds without asking whether there was one.
const Filled BUILDS[] = {
    {{"tb_brute", "tb_boss"}, 1.0f, 1.25f},                                                   // very broad; a belly
    {{"tb_roxy", "tb_tourist_w", "tb_beach_w", "tb_biz_w", "michelle"}, 0.7f, 1.0f},          // slim
    {{}, 0.8f, 1.15f},                                                                        // everybody else
};
constexpr float MOSTLY_AIR = 0.5f, OUT_OF_REACH = 1.34f;      // shots meet nothing that one sees; they pass through the body

// Clothes and hair that the game dyes and prints.
constexpr const char* DYED[] = {"tb_street", "tb_tourist", "tb_tourist_w", "tb_beach_w", "tb_business", "tb_boss", "tb_biz_w", "tb_brute", "tb_gang", "tb_hoody"};
bool is_dyed(const std::string& kind) { return std::find(std::begin(DYED), std::end(DYED), kind) != std::end(DYED); }
// Only what follows the last underscore counts: Street_Shirt is judged by Shirt. Without an
// underscore rfind gives npos, npos + 1 is 0, and the whole name is searched.
bool is_garment(const std::string& mesh) {
    return has(mesh.substr(mesh.rfind('_') + 1), {"Shirt", "Hoody", "Suit", "Jacket", "Vest", "Coat", "Pants", "Bottoms", "Shorts", "Sneakers", "Shoe", "Heels", "Boots"});
}

// Half as wide as the body is on its broad side, where a plane cuts the bone. Tubes are round, people are flat.
float half_width(const std::vector<BodyPiece>& body, const Tube& tube, float k) {
    constexpr int WAYS = 24;
    const Pose& pose = sculpting_pose();
    const Vec3 from = pose.at[rig_bone(tube.from)], to = pose.at[rig_bone(tube.to)], along = unit(to - from), at = lerp(from, to, k);
    const Vec3 side = unit(cross(along, {0, 0, 1})), front = cross(side, along);
    // The flesh that belongs to the tube, or an arm beside the trunk would widen it. The trunk
    // takes in both legs and the shoulders, since only names that end in Arm or hold Hand count as
    // arms.
    std::array<bool, BONES> flesh{};
    for (int i = 0; i < BONES; ++i) {
        const std::string& bone = rig()[i].name;
        const bool arm = bone.ends_with("Arm") || bone.find("Hand") != bone.npos, leg = has(bone, {"Leg", "Foot", "Toe"}), left = bone.starts_with("Left");
        flesh[i] = tube.of == Tube::TRUNK ? !arm : left && (tube.of == Tube::ARM ? arm : leg);
    }
    std::array<float, WAYS> far{};
    for (const BodyPiece& piece : body) {
        if (has(piece.name, {"Hat", "Cap", "Headphones", "Cigar"})) continue;
        const auto carried = [&](uint32_t i) {
            float share = 0;
            for (int j = 0; j < 4; ++j) share += flesh[piece.bones[i][j]] ? (&piece.weights[i].x)[j] : 0;
            return share > 0.5f;
        };
        for (size_t t = 0; t < piece.indices.size(); t += 3) {
            Vec2 cut[3];
            int cuts = 0;
            for (int j = 0; j < 3; ++j) {
                const uint32_t a = piece.indices[t + j], b = piece.indices[t + (j + 1) % 3];
                const float above = dot(piece.points[a] - at, along), below = dot(piece.points[b] - at, along);
                // An edge is cut where its ends lie on different sides of the plane; with 0.03 m
                // above and 0.01 below, the cut is at 0.03 / 0.04, three quarters of the way.
                if (above * below >= 0 || !carried(a) || !carried(b)) continue;
                const Vec3 p = lerp(piece.points[a], piece.points[b], above / (above - below)) - at;
                cut[cuts++] = {dot(p, side), dot(p, front)};
            }
            if (cuts < 2) continue;
            for (int way = 0; way < WAYS; ++way) {
                const Vec2 out{std::cos(2 * PI * way / WAYS), std::sin(2 * PI * way / WAYS)};
                // a and b tell on which side of the direction's line the two cuts lie; if the
                // signs differ, the crossing is at a / (a - b). One behind the bone has a negative
                // distance and loses to the 0 in far. Of several layers the outermost wins, so
                // clothes count.
                const float a = cut[0].x * out.y - cut[0].y * out.x, b = cut[1].x * out.y - cut[1].y * out.x;
                if (a * b <= 0 && a != b) far[way] = std::max(far[way], dot(cut[0] + (cut[1] - cut[0]) * (a / (a - b)), out));
            }
        }
    }
    float wide = 0;
    // Opposite directions are averaged, so a bone off the middle does no harm: 0.10 m in front and
    // 0.06 behind make 0.08.
    for (int way = 0; way < WAYS / 2; ++way) wide = std::max(wide, (far[way] + far[way + WAYS / 2]) / 2);
    return wide;
}

}  // namespace

// One mutex for the whole program, and not a recursive one: whoever holds it must not call
// pieces_of or check_file, which lock it themselves.
std::unique_lock<std::mutex> loading_alone() {
    static std::mutex loader;
    return std::unique_lock(loader);
}

std::vector<BodyPiece> pieces_of(const std::string& kind) {
    // Declared before the model, so destroyed after it: the lock outlives the model on every way
    // out.
    const auto alone = loading_alone();
    const std::unique_ptr<Node> model = load_model("assets/models/" + kind + ".glb");
    const Skeleton* const skeleton = model ? model->find<Skeleton>("*") : nullptr;
    std::vector<BodyPiece> body;
    must(skeleton, "%s cannot be loaded", kind.c_str());
    if (!skeleton) return body;
    for (const Visual* part : model->all<Visual>()) {
        if (!part->mesh || !part->mesh->skin) continue;
        for (const Surface& s : part->mesh->surfaces()) {
            // Cloth with prints has its place on the bolt in uv and its place in the picture in
            // uv2; with one set only, both fields get the same.
            BodyPiece piece{part->name, s.points, s.bones, s.weights, s.uv, s.uv2.empty() ? s.uv : s.uv2, s.indices, Image()};
            // Weights name bones by their number in the mesh's own skin. From there the way leads
            // to the skeleton's bone, its name without RIG_PREFIX and its number in the rig, so
            // files may order bones differently.
            for (auto& four : piece.bones)
                for (uint16_t& bone : four)
                    bone = uint16_t(rig_bone(std::string_view((*skeleton->bones)[part->mesh->skin->bones[bone]].name).substr(RIG_PREFIX.size())));
            if (s.material && s.material->picture) piece.picture = s.material->picture->read();
            body.push_back(std::move(piece));
        }
    }
    return body;
}

void check_file(const std::string& path, size_t clips) {
    const char* const file = path.c_str();
    const auto alone = loading_alone();
    const std::unique_ptr<Node> model = load_model(path);
    const Node* const rig_node = model ? model->child("Rig") : nullptr;
    const Skeleton* const skeleton = rig_node ? rig_node->child<Skeleton>("Skeleton") : nullptr;
    // The number must match exactly. As the loop below asks for each rig bone by name, a bone too
    // many shows up here and a missing one there.
    if (!skeleton || skeleton->bones->size() != BONES) return must(false, "%s has no whole skeleton at Rig/Skeleton", file);
    for (const Node* node : {rig_node, static_cast<const Node*>(skeleton)})
        must(node->local_place() == Transform(), "%s: %s is moved, turned or stretched", file, node->name.c_str());
    for (const Node* node : model->all()) must(node->name.find(':') == std::string::npos, "%s: %s has a colon in its name", file, node->name.c_str());
    for (const RigBone& usual : rig()) {
        const std::string name = std::string(RIG_PREFIX) + usual.name;
        const int found = skeleton->bone(name);
        if (found < 0) { must(false, "%s has no %s", file, name.c_str()); continue; }
        const Bone& bone = (*skeleton->bones)[size_t(found)];
        const std::string above = bone.parent < 0 ? "" : (*skeleton->bones)[size_t(bone.parent)].name;
        must(usual.parent < 0 ? above.empty() : above == std::string(RIG_PREFIX) + rig()[usual.parent].name, "%s: %s hangs on %s", file, name.c_str(), above.c_str());
        const Transform rest{basis(rig_rest_turn(rig_bone(usual.name))), usual.at - (usual.parent < 0 ? Vec3{} : rig()[usual.parent].at)};
        float off = 0;
        // Three points test place and turn at once: the first finds a shift, the other two, a
        // metre away, find a turn from about 0.03 degrees.
        for (const Vec3 p : {Vec3{}, Vec3{1, 0, 0}, Vec3{0, 1, 0}}) off = std::max(off, length(bone.rest * p - rest * p));
        must(off < 0.0005f, "%s: %s rests elsewhere", file, name.c_str());
    }
    const size_t brought = skeleton->clips ? skeleton->clips->size() : 0;
    // None and one are exact numbers; from two on it is a minimum.
    must(clips < 2 ? brought == clips : brought >= clips, "%s brings %zu clips", file, brought);
}

void check_girth(const std::string& kind, const std::vector<BodyPiece>& body) {
    float all = 0;
    for (const Tube& tube : TUBES) {
        // Five cuts from 0.3 to 0.7 of the bone keep away from the joints. The middle one of the
        // sorted widths is taken, so one or two outliers don't decide.
        std::array<float, 5> widths;
        for (int i = 0; i < 5; ++i) widths[i] = half_width(body, tube, 0.3f + 0.1f * i);
        std::sort(widths.begin(), widths.end());
        const float full = widths[2] / tube.radius;
        must(full > MOSTLY_AIR && full < OUT_OF_REACH, "%s measures %.0f mm from %s to %s, where shots expect %.0f", kind.c_str(), widths[2] * 1000, tube.from,
            tube.to, tube.radius * 1000);
        all += full / std::size(TUBES);
    }
    const Filled& build = *std::find_if(std::begin(BUILDS), std::end(BUILDS), [&](const Filled& row) {
        return row.kinds.empty() || std::find(row.kinds.begin(), row.kinds.end(), kind) != row.kinds.end();
    });
    must(all > build.low && all < build.high, "%s has %.2f of the girth that shots expect, not %.2f to %.2f", kind.c_str(), all, build.low, build.high);
}

void check_cloth(const std::string& kind, const std::vector<BodyPiece>& body) {
    // Cloth coordinates are to grow by 1 over 0.7 m. With a stretch of up to 1.6 either way the
    // flower comes out between 6.25 and 16 cm.
    constexpr float UNIT = 0.7f, STRETCH = 1.6f;     // m; a flower that is to be 10 cm wide
    static const Vec3 arm = unit(sculpting_pose().at[rig_bone("LeftForeArm")] - sculpting_pose().at[rig_bone("LeftArm")]);
    for (const BodyPiece& piece : body) {
        if (!is_dyed(kind) || !is_garment(piece.name)) continue;
        float area = 0, smooth = 0, askew = 0;
        for (size_t t = 0; t < piece.indices.size(); t += 3) {
            const uint32_t* i = &piece.indices[t];
            const Vec3 ab = piece.points[i[1]] - piece.points[i[0]], ac = piece.points[i[2]] - piece.points[i[0]], n = cross(ab, ac);
            const Vec2 right = piece.cloth[i[1]] - piece.cloth[i[0]], down = piece.cloth[i[2]] - piece.cloth[i[0]];
            // Twice the area; since only shares are compared, the factor drops out. Slivers are
            // skipped before anything is divided by their size.
            const float size = length(n);
            if (size < 1e-9f) continue;

            // How fast both coordinates run over the triangle, and with them the longest and the shortest way that a unit takes.
            const Vec3 u = cross(n, ab * down.x - ac * right.x) / (size * size), v = cross(n, ab * down.y - ac * right.y) / (size * size);
            // half + off and half - off are the squares of the fastest and the slowest rate, in
            // units per metre. On even cloth u and v are 1 / 0.7 = 1.43 long and at right angles,
            // so off is 0 and both rates, times UNIT, give 1.
            const float half = (dot(u, u) + dot(v, v)) / 2, off = std::hypot((dot(u, u) - dot(v, v)) / 2, dot(u, v));
            area += size;
            if (UNIT * std::sqrt(half + off) < STRETCH && UNIT * std::sqrt(std::max(half - off, 0.0f)) > 1 / STRETCH) smooth += size;

            // Stripes run round the body, and round the arms.
            const std::string& carrier = rig()[piece.bones[i[0]][0]].name;
            // The arm's direction is that of the left one, where x is positive; for the right one
            // it is mirrored. What hangs on no arm bone runs straight down.
            const Vec3 along = carrier.ends_with("Arm") ? Vec3{piece.points[i[0]].x > 0 ? arm.x : -arm.x, arm.y, arm.z} : UP * -1, out = n / size;
            const Vec3 fall = along - out * dot(along, out);
            // Only surfaces within about 30 degrees of that direction are judged. On them v must
            // grow within about 26 degrees of it, so cloth upside down counts as askew, too.
            if (length(fall) > 0.87f && dot(unit(v), unit(fall)) < 0.9f) askew += size;
        }
        must(smooth > 0.85f * area, "%s: prints are stretched on %.0f %% of %s", kind.c_str(), 100 - 100 * smooth / area, piece.name.c_str());
        must(askew < 0.15f * area, "%s: stripes run askew on %.0f %% of %s", kind.c_str(), 100 * askew / area, piece.name.c_str());
    }
}

void check_dyes(const std::string& kind, const std::vector<BodyPiece>& body) {
    for (const BodyPiece& piece : body) {
        const bool hair = piece.name.ends_with("_Hair");
        if (!is_dyed(kind) || (!hair && !is_garment(piece.name))) continue;
        if (hair && !piece.picture.width()) continue;    // strands share a picture without a colour
        float area = 0, light = 0, squares = 0, tinge = 0;
        for (size_t t = 0; t < piece.indices.size(); t += 3) {
            const uint32_t* i = &piece.indices[t];
            const Vec2 at = (piece.places[i[0]] + piece.places[i[1]] + piece.places[i[2]]) / 3;
            const Color c = piece.picture.at(int(at.x * piece.picture.width()), int(at.y * piece.picture.height()));
            const float size = length(cross(piece.points[i[1]] - piece.points[i[0]], piece.points[i[2]] - piece.points[i[0]]));
            const float l = 0.2126f * c.r + 0.7152f * c.g + 0.0722f * c.b;
            area += size, light += size * l, squares += size * l * l, tinge += size * (std::max({c.r, c.g, c.b}) - std::min({c.r, c.g, c.b}));
        }
        light /= area, tinge /= area;
        // The spread of lightness: the mean of the squares less the square of the mean. Halves of
        // 0.8 and 0.9 give 0.725 - 0.7225, so 0.05. Rounding could bring an even picture below 0,
        // hence the max.
        const float folds = std::sqrt(std::max(squares / area - light * light, 0.0f)), least = hair ? 0.5f : 0.75f;
        must(light > least, "%s: %s is too dark to be dyed: %.2f", kind.c_str(), piece.name.c_str(), light);
        must(tinge < 0.10f, "%s: %s has a colour of its own: %.2f", kind.c_str(), piece.name.c_str(), tinge);
        must(folds > 0.015f, "%s: %s shows neither folds nor strands", kind.c_str(), piece.name.c_str());
    }
}
