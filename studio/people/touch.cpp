/*
 * Finds out from how far away a strike first meets a standing man, and checks this for each blow
 * in the table. The standing man becomes a map of depths seen from ahead; each point of the
 * striker, bent into the pose at contact, is added to the depth it faces. The largest sum is the
 * distance of first touch, kept apart for the striking limb and for the rest of the body.
 * check_touch() holds both against the limits below.
 */
#include "studio/people/clips.h"
#include "studio/people/figure.h"
#include "studio/people/measures.h"
#include "studio/people/rules.h"
#include "studio/studio.h"

#include <algorithm>

// A blow must touch. Two men are put before each other as the game will show them, and the one who stands there is moved
// away until fist or foot just reaches him.

namespace {

// Together with ROOM these make the limb lead: if it touches at 1.05 m or more and the rest stays
// under 0.97 m, it is over 8 cm ahead.
constexpr float NEAR = 1.05f, FAR = 1.10f;       // m between two men when a blow lands: 5 cm short at most, 10 cm deep at most
constexpr float ROOM = 0.97f;                    // m: nearer than this a knee or a head may be in the way

// The limb is matched against bone names and also picks the side that follows behind it: what
// doesn't begin with Left counts as right, Head apart.
struct Blow { const char* clip; float contact; const char* limb; };
constexpr Blow BLOWS[] = {
    {"mx_jab",            0.42f, "LeftHand"},     {"mx_punch",          0.38f, "RightHand"},    {"mx_hook",           0.48f, "LeftHand"},
    {"mx_body_jab_cross", 0.63f, "RightHand"},    {"mx_punch_combo",    0.83f, "RightHand"},    {"mx_quad_punch",     1.17f, "RightHand"},
    {"mx_lead_jab",       0.50f, "LeftHand"},     {"mx_cross",          1.23f, "RightHand"},    {"mx_uppercut",       0.97f, "RightHand"},
    {"mx_elbow",          0.57f, "RightForeArm"}, {"mx_headbutt",       0.90f, "Head"},         {"mx_knee",           0.70f, "RightLeg"},
    {"mx_side_kick",      0.73f, "RightFoot"},    {"mx_roundhouse",     0.87f, "RightFoot"},    {"mx_hurricane_kick", 0.93f, "RightFoot"},
    {"mx_mma_kick",       0.67f, "RightFoot"},    {"x_flip_kick_mx",    1.03f, "RightFoot"},    {"x_sweep",           0.90f, "RightFoot"},
};

// What a man looks like from ahead: how far he comes towards the eye, in squares.
class Front {
public:
    Front(const std::vector<BodyPiece>& body, const Pose& pose, bool arms);
    float at(float x, float y) const;            // m; far behind him where he isn't

private:
    // 480 squares of 5 mm span 2.4 m: x from -1.2 to 1.2, y from the ground up. The -9 of an empty
    // square makes any reach added to it lose against a touch of 0.
    static constexpr int SIDE = 480;
    static constexpr float SQUARE = 0.005f;      // m
    std::vector<float> _far = std::vector<float>(SIDE * SIDE, -9.0f);
};

// Points are stored in the sculpting pose: each bone's move takes them out of it and into the new
// one, mixed by weight. Weights that don't add up to 1 would shift the point.
std::vector<Vec3> bent(const BodyPiece& piece, const Pose& pose) {
    std::array<Transform, BONES> moves;
    for (int i = 0; i < BONES; ++i)
        moves[i] = Transform{basis(pose.turn[i]), pose.at[i]} * inverse(Transform{basis(sculpting_pose().turn[i]), sculpting_pose().at[i]});
    std::vector<Vec3> now(piece.points.size());
    for (size_t i = 0; i < now.size(); ++i)
        for (int k = 0; k < 4; ++k) now[i] += moves[piece.bones[i][k]] * piece.points[i] * (&piece.weights[i].x)[k];
    return now;
}

// The part of a point that moves with bones called so.
float share(const BodyPiece& piece, size_t point, const std::vector<std::string>& names) {
    // A bone counts once, even if several of the names fit it.
    float sum = 0;
    for (int k = 0; k < 4; ++k)
        for (const std::string& name : names)
            if (rig()[piece.bones[point][k]].name.find(name) != std::string::npos) { sum += (&piece.weights[point].x)[k]; break; }
    return sum;
}

Front::Front(const std::vector<BodyPiece>& body, const Pose& pose, bool arms) {
    for (const BodyPiece& piece : body) {
        const std::vector<Vec3> now = bent(piece, pose);
        for (size_t t = 0; t < piece.indices.size(); t += 3) {
            const Vec3 a = now[piece.indices[t]], b = now[piece.indices[t + 1]], c = now[piece.indices[t + 2]];
            // The first corner decides for the whole triangle.
            if (!arms && share(piece, piece.indices[t], {"Arm", "Hand"}) > 0.4f) continue;
            // Samples lie less than a square apart along the edges: 12 mm give 1 + 2 = 3 steps of
            // 4 mm. The 1 keeps a triangle without extent from dividing by zero.
            const int steps = 1 + int(std::max({length(b - a), length(c - a), length(c - b)}) / SQUARE);
            for (int i = 0; i <= steps; ++i)
                for (int j = 0; i + j <= steps; ++j) {
                    const Vec3 p = a + (b - a) * (float(i) / steps) + (c - a) * (float(j) / steps);
                    // Rounding down puts -1 mm in column 239 and 1 mm in 240; a plain cast would
                    // merge them. at() must round alike.
                    const int x = int(std::floor(p.x / SQUARE)) + SIDE / 2, y = int(std::floor(p.y / SQUARE));
                    if (x >= 0 && x < SIDE && y >= 0 && y < SIDE) _far[size_t(y * SIDE + x)] = std::max(_far[size_t(y * SIDE + x)], p.z);
                }
        }
    }
}

float Front::at(float x, float y) const {
    const int column = int(std::floor(x / SQUARE)) + SIDE / 2, row = int(std::floor(y / SQUARE));
    return column < 0 || column >= SIDE || row < 0 || row >= SIDE ? -9.0f : _far[size_t(row * SIDE + column)];
}

}  // namespace

Touch touch_of(const Clip& clip, float time, std::string_view limb, const Pose& stands) {
    static const std::vector<BodyPiece> fighter = pieces_of("tb_tolv"), other = pieces_of("tb_street");
    // The blow has to reach the trunk, head or legs, so arms held in front don't count for it; for
    // the rest they do.
    const Front body(other, stands, false), all(other, stands, true);
    const Pose pose = pose_of(clip, time);
    const auto side = [&](std::initializer_list<const char*> bones) {
        std::vector<std::string> names;
        for (const char* bone : bones) names.push_back((limb.starts_with("Left") ? "Left" : "Right") + std::string(bone));
        return names;
    };
    const std::vector<std::string> strikes_with = limb.ends_with("Foot") ? side({"Foot", "Toe"}) : std::vector{std::string(limb)};
    const std::vector<std::string> behind_it = limb == "Head" ? std::vector<std::string>{"Neck", "Arm", "Hand"} :      // hands take hold
        limb.ends_with("Foot") || limb.ends_with("Leg") ? side({"UpLeg", "Leg", "Foot", "Toe"}) : side({"Arm", "ForeArm", "Hand"});
    Touch touch{0, 0};
    for (const BodyPiece& piece : fighter) {
        const std::vector<Vec3> now = bent(piece, pose);
        for (size_t i = 0; i < now.size(); ++i) {
            if (share(piece, i, strikes_with) > 0.5f) {
                // The men face each other, so x is mirrored. A fist 0.85 m ahead of its origin and
                // a chest 0.22 m ahead of his meet at 1.07 m.
                const float far = now[i].z + body.at(-now[i].x, now[i].y);
                if (far > touch.limb) touch.limb = far, touch.at = now[i];
            } else if (share(piece, i, behind_it) < 0.3f) {
                // Points between the two thresholds, partly moved by the limb, go into neither
                // number.
                touch.rest = std::max(touch.rest, now[i].z + all.at(-now[i].x, now[i].y));
            }
        }
    }
    return touch;
}

void check_touch() {
    const std::vector<Clip> strikes = strike_clips(), idles = idle_clips();
    const auto find = [](const std::vector<Clip>& clips, std::string_view name) -> const Clip& {
        return *std::find_if(clips.begin(), clips.end(), [&](const Clip& clip) { return clip.name == name; });
    };
    const Pose stands = pose_of(find(idles, "mx_idle_cool"), 0);
    for (const Blow& blow : BLOWS) {
        const Touch touch = touch_of(find(strikes, blow.clip), blow.contact, blow.limb, stands);
        must(touch.limb >= NEAR && touch.limb <= FAR, "%s touches a man %.2f m away, instead of %.2f to %.2f", blow.clip, touch.limb, NEAR, FAR);
        must(touch.rest < ROOM, "%s runs into a man who stands %.2f m away", blow.clip, touch.rest);
    }
}
