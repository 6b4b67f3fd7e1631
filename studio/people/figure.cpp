/*
 * Shapes a body as a distance field out of tables of cross-sections, tubes and balls, all in one
 * fixed pose. The constructor takes the joints from that pose and fits the tables to the Build;
 * after that the methods only read. skin joins torso, head, arms, hands, legs and feet with
 * fillets. Limbs take a folded point, so only the left side is modelled, while trunk, neck and
 * head fold for themselves. Lengths are metres, except inside head and hand, which count in
 * centimetres and scale back at the end; ease swells a form by that many metres.
 */
#include "studio/people/figure.h"

namespace {

constexpr float DEGREE = PI / 180;

// y, half width, depth in front of the middle, behind it, middle
const Curve<4> TRUNK_MAN{{{0.81f, .118f, .062f, .078f, -.004f}, {0.84f, .160f, .088f, .114f, -.006f},
                          {0.90f, .172f, .094f, .122f, -.006f}, {0.96f, .170f, .094f, .112f, -.004f},
                          {1.02f, .156f, .090f, .096f, .000f},  {1.09f, .146f, .088f, .086f, .002f},
                          {1.17f, .151f, .095f, .090f, .000f},  {1.25f, .166f, .105f, .100f, -.004f},
                          {1.32f, .178f, .110f, .108f, -.008f}, {1.38f, .178f, .098f, .106f, -.012f},
                          {1.43f, .160f, .076f, .094f, -.014f}, {1.47f, .116f, .060f, .076f, -.014f},
                          {1.51f, .070f, .052f, .060f, -.010f}, {1.56f, .054f, .050f, .054f, -.004f}}};
// The same heights, row by row, as TRUNK_MAN, since the constructor mixes row i of one with row i
// of the other. A row added here needs its partner there.
const Curve<4> TRUNK_WOMAN{{{0.81f, .120f, .060f, .080f, -.004f}, {0.84f, .166f, .088f, .118f, -.006f},
                            {0.90f, .180f, .092f, .126f, -.006f}, {0.96f, .172f, .090f, .110f, -.002f},
                            {1.02f, .150f, .084f, .086f, .004f},  {1.09f, .128f, .078f, .072f, .006f},
                            {1.17f, .128f, .080f, .076f, .002f},  {1.25f, .138f, .086f, .086f, -.004f},
                            {1.32f, .144f, .088f, .092f, -.008f}, {1.38f, .143f, .078f, .092f, -.012f},
                            {1.43f, .130f, .062f, .082f, -.014f}, {1.47f, .094f, .050f, .066f, -.014f},
                            {1.51f, .056f, .044f, .052f, -.010f}, {1.56f, .045f, .042f, .046f, -.004f}}};

// Place along the bone, 0 at its start and 1 at its end; half width, half depth; shift of the
// middle to the side and to the front. Places below 0 reach back over the joint.
const Curve<4> UPPER_ARM{{{-.15f, .042f, .050f, .017f, 0}, {0.05f, .050f, .057f, .014f, 0}, {.28f, .050f, .053f, .004f, .002f},
                          {.55f, .046f, .050f, 0, .005f}, {.85f, .040f, .043f, 0, 0}, {1, .039f, .041f, 0, 0}}};
const Curve<4> FOREARM{{{0, .039f, .041f, 0, 0}, {.2f, .042f, .045f, 0, 0}, {.5f, .035f, .040f, 0, 0},
                        {.85f, .024f, .031f, 0, 0}, {1, .021f, .029f, 0, 0}}};
const Curve<4> THIGH{{{-.10f, .070f, .080f, -.010f, -.006f}, {.06f, .087f, .094f, -.004f, -.003f},
    {.25f, .083f, .090f, 0, .002f}, {.6f, .067f, .073f, 0, .006f},
                      {1, .052f, .056f, 0, .004f}}};
const Curve<4> SHIN{{{0, .052f, .056f, 0, .004f}, {.25f, .053f, .058f, .002f, -.014f}, {.55f, .043f, .047f, 0, -.012f},
                     {.85f, .032f, .038f, 0, -.003f}, {1, .031f, .038f, 0, 0}}};

// Distance to an ellipse that closes as a dome, beyond being the way past the limb's end. Scaling
// by the smaller half keeps it from being too long: with halves 0.05 and 0.10, 0.12 along the
// longer one gives (1.2 - 1) * 0.05 = 0.01, where the truth is 0.02.
float rounded(float u, float v, float beyond, float half_u, float half_v) {
    const float small = std::min(half_u, half_v), c = beyond / small;
    return (std::sqrt(u * u / (half_u * half_u) + v * v / (half_v * half_v) + c * c) - 1) * small;
}

}  // namespace

// The pose all bodies are sculpted in, made at the first call and then shared. Joints, hand and
// nails read it, so a turn changed here moves them together.
const Pose& sculpting_pose() {
    static const Pose pose = [] {
        Pose p = Pose::rest();
        for (const std::string side : {"Left", "Right"}) {
            const float x = side == "Left" ? 1 : -1;
            for (int i = 0; i < BONES; ++i) {
                const std::string& name = rig()[i].name;
                if (!name.starts_with(side)) continue;
                Quat local;
                if (name == side + "Arm") local = turn_about({0, 0, 1}, -x * 47 * DEGREE);
                if (name == side + "ForeArm") local = turn_about({0, 1, 0}, -x * 9 * DEGREE);
                if (name == side + "UpLeg") local = turn_about({0, 0, 1}, x * 4 * DEGREE);
                // Takes back the turn of the leg, so that the soles stay level.
                if (name == side + "Foot") local = turn_about({0, 0, 1}, -x * 4 * DEGREE);
                // More than 12 letters leaves out the hands themselves but keeps their fingers:
                // LeftHandRing1 has 13.
                const bool finger = name.size() > 12 && name.find("Hand") != name.npos;
                if (finger && name.find("Thumb") == name.npos && !name.ends_with("4"))
                    local = turn_about({0, 0, 1}, -x * (name.ends_with("1") ? 8 : 10) * DEGREE);
                p.follow(i, local);
            }
        }
        // Starts with neither Left nor Right, so the loop passes it by; it is set once both arms
        // are placed.
        p.follow(rig_bone("WeaponSocket"), rig_rest_turn(rig_bone("WeaponSocket")));
        return p;
    }();
    return pose;
}

// k is the place along the limb, 0 at a and 1 at b, and picks the section from rows. Past the
// first or last row the section stays and beyond grows, which rounds off the end. a and b must not
// coincide, as their distance divides.
float limb(Vec3 p, Vec3 a, Vec3 b, const Curve<4>& rows, float ease) {
    const Vec3 way = b - a;
    const float far = length(way);
    // The limb's own axes. On a left limb hanging down, side points to the middle of the body and
    // front ahead, so a positive row[2] shifts the section inwards. A limb along z would have no
    // side.
    const Vec3 along = way / far, side = unit(cross(along, {0, 0, 1})), front = cross(side, along), q = p - a;
    const float k = dot(q, along) / far;
    const auto row = rows.at(k);
    const float first = rows.rows.front()[0], last = rows.rows.back()[0];
    const float beyond = k < first ? (first - k) * far : k > last ? (k - last) * far : 0;
    return rounded(dot(q, side) - row[2], dot(q, front) - row[3], beyond, row[0] + ease, row[1] + ease);
}

// Joints come from the pose and not from the Build, so bodies differ in girth, not in the length
// of their bones.
Figure::Figure(const Build& b) : build(b) {
    const Pose& pose = sculpting_pose();
    const auto joint = [&](const char* name) { return pose.at[rig_bone(name)]; };
    shoulder = joint("LeftArm"), elbow = joint("LeftForeArm"), wrist = joint("LeftHand");
    hip = joint("LeftUpLeg"), knee = joint("LeftLeg"), ankle = joint("LeftFoot");
    eyes = {0, 1.675f - 0.006f * b.woman, 0.020f};
    cm = lerp(0.0103f, 0.0098f, b.woman);
    // The neck's radius at its foot plus 1.1 cm. The factors repeat those in neck and have to
    // change with them.
    collar = 0.011f + 0.059f * b.neck * lerp(1.0f, 0.74f, b.woman) * (1 + 0.16f * b.muscle + 0.14f * b.belly);
    eyeball = 1.22f * b.face.eyes * lerp(1.0f, 1.05f, b.woman);

    for (size_t i = 0; i < TRUNK_MAN.rows.size(); ++i) {
        const auto &man = TRUNK_MAN.rows[i], &woman = TRUNK_WOMAN.rows[i];
        std::array<float, 5> row;
        for (int k = 0; k < 5; ++k) row[k] = lerp(man[k], woman[k], b.woman);
        // Weights by height for chest, waist and hips. They overlap and fade, so a change to one
        // leaves no step in the trunk.
        const float y = row[0], chest = step_up(1.12f, 1.28f, y) * step_up(1.50f, 1.43f, y);
        const float middle = step_up(0.92f, 1.04f, y) * step_up(1.30f, 1.14f, y), low = step_up(1.06f, 0.94f, y);
        const float wide = lerp(1.0f, b.shoulders, chest) * lerp(1.0f, b.waist, middle) * lerp(1.0f, b.hips, low);
        // Belly widens the sides by a share but the front by metres. At y = 1.09, with belly 1 and
        // all else neutral, a man's half width goes from 0.146 to 0.184, his depth in front from
        // 0.088 to 0.193.
        row[1] *= wide * (1 + 0.10f * b.muscle * chest) + 0.26f * b.belly * middle + 0.10f * b.belly * (chest + low);
        row[2] *= 1 + (b.waist - 1) * middle + 0.14f * b.muscle * chest;
        row[2] += b.belly * (0.105f * middle + 0.035f * chest + 0.025f * low);
        row[3] *= 1 + (b.waist - 1) * middle + 0.12f * b.muscle * chest + 0.14f * b.belly * middle;
        trunk_rows.rows.push_back(row);
    }
    const auto sized = [](Curve<4> rows, float k) {
        for (auto& row : rows.rows) row[1] *= k, row[2] *= k;
        return rows;
    };
    const float arms = b.arms * lerp(1.0f, 0.78f, b.woman) * (1 + 0.28f * b.muscle + 0.10f * b.belly);
    const float legs = b.legs * lerp(1.0f, 0.95f, b.woman) * (1 + 0.12f * b.muscle + 0.06f * b.belly);
    _upper_arm = sized(UPPER_ARM, arms);
    _forearm = sized(FOREARM, lerp(1.0f, arms, 0.65f));
    _thigh = sized(THIGH, legs), _shin = sized(SHIN, legs * lerp(1.0f, 0.92f, b.woman));
    // A woman's shin has a factor of its own, which would leave a step at the knee. So this must
    // come after both tables are sized.
    _shin.rows[0][1] = _thigh.rows.back()[1], _shin.rows[0][2] = _thigh.rows.back()[2];    // one knee
}

// Each height has its own section, with one depth before the middle and another behind it. Above
// and below the table the end section stays and closes as a dome.
float Figure::trunk(Vec3 p, float ease) const {
    const auto row = trunk_rows.at(p.y);
    const float z = p.z - row[3], deep = (z > 0 ? row[1] : row[2]) + ease, wide = row[0] + ease;
    const float low = trunk_rows.rows.front()[0], high = trunk_rows.rows.back()[0];
    const float beyond = p.y < low ? low - p.y : p.y > high ? p.y - high : 0;
    const float small = std::min(wide, deep), u = std::abs(p.x) / wide, v = std::abs(z) / deep, c = beyond / small;
    // A little squarer than an ellipse: ribs and pelvis are boxes with round corners.
    const float q = std::pow(std::pow(u, 2.3f) + std::pow(v, 2.3f) + std::pow(c, 2.3f), 1 / 2.3f);
    // Shortened because the sections change with height, where the plain value could be too long.
    // The surface, at 0, does not move.
    float d = (q - 1) * small * 0.85f;
    const Vec3 side = folded(p);
    // Between man and woman both this and the breast muscles are joined; the tests only spare work
    // at the two ends.
    if (build.woman > 0) {
        const float r = (0.050f + ease) * build.bust;
        d = join(d, ball(side - Vec3{0.066f, 1.275f, 0.058f + 0.012f * build.bust}, {r * 1.12f, r * 1.12f, r * 1.05f}), 0.045f);
    }
    if (build.woman < 1)    // breast muscles
        d = join(d, ball(side - Vec3{0.078f, 1.330f, 0.058f}, Vec3{0.076f, 0.050f, 0.040f + 0.014f * build.muscle} +
            Vec3{ease, ease, ease}), 0.03f);
    return d;
}

float Figure::neck(Vec3 p, float ease) const {
    const float thick = build.neck * lerp(1.0f, 0.74f, build.woman) * (1 + 0.16f * build.muscle + 0.14f * build.belly);
    float d = tube(p, {0, 1.440f, -0.022f}, {0, 1.625f, 0.004f}, 0.059f * thick + ease, 0.053f * thick + ease);
    const Vec3 q = folded(p);
    // Sinews and larynx show at ease 0 only; a swelled neck stays smooth.
    if (ease == 0 && build.woman < 0.5f) {
        d = join(d, tube(q, {0.014f, 1.478f, 0.036f}, {0.052f, 1.610f, -0.014f}, 0.009f), 0.022f);    // from ear to breastbone
        d = join(d, ball(p - Vec3{0, 1.560f, 0.050f}, {0.010f, 0.016f, 0.010f}), 0.022f);
    }
    return join(d, slope(q, ease), 0.045f);
}

// From the neck down to the shoulder, thinner outwards. q must be folded. neck joins it in, so
// whoever asks for neck gets this as well.
float Figure::slope(Vec3 q, float ease) const {
    const float thick = lerp(0.035f, 0.025f, build.woman) * (1 + 0.45f * build.muscle) + ease;
    return tube(q, {0.028f, 1.508f - 0.014f * build.woman, -0.034f}, {shoulder.x - 0.028f, 1.452f - 0.008f * build.woman,
        -0.024f}, thick, thick * lerp(0.76f, 0.72f, build.woman));
}

// along as along_leg gives it: 0 at the hip, 1 at the knee, 2 at the ankle. Returns half width,
// half depth and the two shifts, from 1 on out of the shin's table.
Vec4 Figure::leg_section(float along) const {
    const auto row = along < 1 ? _thigh.at(along) : _shin.at(along - 1);
    return {row[0], row[1], row[2], row[3]};
}

// 0 at the shoulder, 1 at the elbow, 2 at the wrist, and on past both ends. Outside the bent elbow
// a point can be past the upper arm but not yet on the forearm: upper 1.05 and lower -0.02 give 1.
float Figure::along_arm(Vec3 q) const {
    const float upper = dot(q - shoulder, elbow - shoulder) / dot(elbow - shoulder, elbow - shoulder);
    const float lower = dot(q - elbow, wrist - elbow) / dot(wrist - elbow, wrist - elbow);
    return lower > 0 ? 1 + lower : std::min(upper, 1.0f);
}

// Goes by height alone, which will do because the legs hang nearly straight in the sculpting pose.
// Both branches meet at 1 on the knee.
float Figure::along_leg(Vec3 q) const {
    return q.y > knee.y ? (hip.y - q.y) / (hip.y - knee.y) : 1 + (knee.y - q.y) / (knee.y - ankle.y);
}

float Figure::arm(Vec3 q, float ease) const {
    return join(limb(q, shoulder, elbow, _upper_arm, ease), limb(q, elbow, wrist, _forearm, ease), 0.012f);
}

float Figure::leg(Vec3 q, float ease) const {
    return join(limb(q, hip, knee, _thigh, ease), limb(q, knee, ankle, _shin, ease), 0.015f);
}

// In centimetres along the hand's own bones: x to the fingers, y out of its back, z to the thumb.
float Figure::hand(Vec3 q) const {
    const Pose& pose = sculpting_pose();
    static const int HAND = rig_bone("LeftHand");
    const float size = 0.0100f * lerp(1.0f, 0.90f, build.woman) * (1 + 0.08f * build.muscle);
    const Vec3 p = inverse(pose.turn[HAND]) * (q - wrist) / size;
    // Far from the hand a flat 4 cm will do. It should stay above the 3.2 cm at which mesh_of
    // skips blocks of 3.8 mm cells, as skin_part has, or empty blocks would be sampled in full.
    if (p.x > 24 || p.x < -7 || std::abs(p.z) > 12 || std::abs(p.y) > 12) return 0.04f;

    // The palm narrows towards the wrist: half its breadth is 3.9 at x = 9 and 3.0 at x = 0.
    float d = block(p - Vec3{4.6f, -0.1f, -0.1f}, {4.6f, 1.25f, 3.9f - 0.10f * (9 - p.x)}, 1.2f);
    d = join(d, ball(p - Vec3{3.3f, -0.85f, 2.0f}, {3.0f, 1.25f, 1.7f}), 1.0f);
    d = join(d, ball(p - Vec3{4.0f, -0.7f, -2.2f}, {3.4f, 1.1f, 1.3f}), 0.8f);
    d = join(d, tube(p, {-3, 0, 0}, {1.5f, 0, 0}, 2.2f, 2.1f), 1.6f);
    static const struct { const char* name; float thick; } FINGERS[] = {
        {"Thumb", 1.08f}, {"Index", 0.86f}, {"Middle", 0.88f}, {"Ring", 0.84f}, {"Pinky", 0.74f}};
    // Looked up by name once, as hand runs for every point nearby. The fourth bone only marks
    // where the last piece of the finger ends.
    static const auto JOINTS = [] {    // in the hand's own space, cm
        std::array<std::array<Vec3, 4>, 5> all;
        const Pose& pose = sculpting_pose();
        for (int f = 0; f < 5; ++f)
            for (int k = 0; k < 4; ++k) {
                const int bone = rig_bone("LeftHand" + std::string(FINGERS[f].name) + std::to_string(k + 1));
                all[f][k] = inverse(pose.turn[HAND]) * (pose.at[bone] - pose.at[HAND]) * 100;
            }
        return all;
    }();
    for (int f = 0; f < 5; ++f) {
        const auto& joint = JOINTS[f];
        const float r = FINGERS[f].thick * lerp(1.0f, 0.90f, build.woman);
        float finger = tube(p, joint[0], joint[1], r * (f ? 1.0f : 1.15f), r * 0.93f);
        finger = join(finger, tube(p, joint[1], joint[2], r * 0.93f, r * 0.84f), 0.2f);
        finger = join(finger, tube(p, joint[2], joint[3], r * 0.84f, r * 0.66f), 0.2f);
        finger = join(finger, ball(p - joint[0], {r * 1.12f, r * 1.12f, r * 1.08f}), 0.35f);    // knuckle
        // The thumb, f = 0, flows into the palm with more than twice the fillet of the fingers,
        // which would web together with as much.
        d = join(d, finger, f ? 0.40f : 0.9f);
    }
    return d * size;
}

// What the left hand's fingers wear on their backs. x: how deep in a nail, 1 in its middle, 0 at its rim, less outside; y: folds over the joints.
Vec2 Figure::fingers(Vec3 q) const {
    const Pose& pose = sculpting_pose();
    Vec2 found{-1, 0};
    for (const char* finger : {"Thumb", "Index", "Middle", "Ring", "Pinky"}) {
        const std::string name = "LeftHand" + std::string(finger);
        for (int joint = 2; joint <= 3; ++joint) {
            const int bone = rig_bone(name + std::to_string(joint));
            const Vec3 from = pose.at[bone], tip = pose.at[rig_bone(name + std::to_string(joint + 1))], along = unit(tip - from), up = pose.turn[bone] * UP, side = cross(along, up);
            const auto from_place = [&](Vec3 at) { const Vec3 d = (q - at) * 100; return Vec3{dot(d, along), dot(d, up), dot(d, side)}; };     // cm
            const Vec3 fold = from_place(from), nail = from_place(lerp(from, tip, 0.76f));
            // Only on the back of a finger. The cosine makes one fold over the joint and one 0.3
            // cm to either side, at strengths of 1 and about 0.4.
            if (fold.y > 0.2f && std::abs(fold.x) < 0.5f && std::abs(fold.z) < 0.7f) found.y = std::max(found.y, (0.5f + 0.5f * std::cos(fold.x * 21)) * (1 - std::abs(fold.x) * 2));
            if (joint == 3 && nail.y > 0.05f) found.x = std::max(found.x, 1 - length(Vec2{nail.x / 0.68f, nail.z / 0.56f}));
        }
    }
    return found;
}

float Figure::foot(Vec3 q, float ease) const {
    const float r = lerp(1.0f, 0.88f, build.woman);
    // From heel to ball; then the inner toes, the outer toes and the instep. A smaller x lies
    // nearer the other foot.
    float d = tube(q, {ankle.x + 0.002f, 0.040f, -0.045f}, {ankle.x + 0.010f, 0.030f, 0.120f}, 0.034f * r + ease, 0.024f * r + ease);
    d = join(d, tube(q, {ankle.x - 0.012f, 0.024f, 0.080f}, {ankle.x - 0.004f, 0.018f, 0.168f}, 0.026f * r + ease,
        0.016f * r + ease), 0.02f);
    d = join(d, tube(q, {ankle.x + 0.024f, 0.020f, 0.070f}, {ankle.x + 0.026f, 0.015f, 0.140f}, 0.022f * r + ease,
        0.013f * r + ease), 0.02f);
    d = join(d, tube(q, ankle, {ankle.x + 0.004f, 0.045f, 0.060f}, 0.036f * r + ease, 0.026f * r + ease), 0.03f);
    // Cuts the foot off at the floor: nothing below y = 0 is inside, so the sole is flat.
    return std::max(d, -q.y);
}

// All in head centimetres, from big to small; each form flows into the ones before it.
float Figure::head(Vec3 point) const {
    const Face& f = build.face;
    const float w = build.woman;
    Vec3 p = in_face(point);
    // Dividing the place widens the form: at f.wide 1.1 the same skin lies 1.1 times as far out.
    // This comes first, so it holds for every form below.
    p.x /= f.wide * lerp(1.0f, 0.97f, w);
    const float narrow = lerp(1.0f, 0.93f, w) * f.jaw;    // the lower face
    p.x /= lerp(1.0f, narrow, step_up(-1, -8, p.y));
    Vec3 q = folded(p);

    float d = ball(p - Vec3{0, 3.2f, -1.4f}, {7.3f, 8.3f, 9.5f});                                   // skull
    d = join(d, ball(p - Vec3{0, 2.4f, 3.0f}, {6.2f, 6.6f, 5.7f}), 2.5f);                           // forehead
    d = join(d, ball(p - Vec3{0, -4.4f, 2.4f}, {5.4f, 6.8f, 5.9f}), 3.0f);                          // lower face
    d = join(d, tube(q, {5.0f, -5.6f, -0.8f}, {1.8f, -10.3f, 5.6f}, 1.5f, 1.5f), 2.4f);             // jaw
    d = join(d, ball(p - Vec3{0, -10.2f * lerp(1.0f, f.chin, 0.12f), 6.2f}, Vec3{2.2f, 1.7f, 1.7f} * f.chin), 1.8f);
    d = join(d, ball(q - Vec3{4.6f, -2.2f, 4.5f}, Vec3{2.1f, 1.7f, 2.3f} * f.cheeks), 2.6f);        // cheek bones
    d = join(d, ball(q - Vec3{3.6f, -5.0f, 4.3f}, Vec3{2.5f, 2.9f, 2.7f} * lerp(0.92f, 1.06f, std::max(w * 0.6f, f.full))), 2.2f);
    if (f.full > 0) d = join(d, ball(p - Vec3{0, -11.0f, 2.6f}, Vec3{4.6f, 2.6f, 4.6f} * lerp(0.6f, 1.0f, f.full)), 2.2f);

    const float brow = f.brow * lerp(1.0f, 0.45f, w);
    d = join(d, tube(q, {1.0f, 1.9f, 8.2f}, {4.9f, 2.0f, 6.1f}, 0.62f * brow + 0.2f, 0.55f * brow + 0.15f), 1.7f);
    d = without(d, ball(q - Vec3{3.1f, -0.15f, 9.2f}, {2.1f, 1.25f, 2.2f}), 1.5f);                  // sockets
    d = join(d, ball(p - Vec3{0, -6.5f, 6.3f}, {3.1f, 2.8f, 2.5f}), 2.0f);                          // round of the teeth

    // Lids around the eyeball, open as an almond
    const Vec3 e = q - EYE;
    d = join(d, length(e) - (eyeball + 0.15f), 0.5f);
    const float x = e.x, tilt = f.slant * x * 0.4f;
    const float open = lerp(1.08f, 1.26f, w);
    const float upper = (0.50f - 0.150f * x * x - 0.020f * x) * open + tilt, lower = (-0.40f + 0.125f * x * x + 0.02f * x) * open + tilt;
    const float slit = std::max(std::max(e.y - upper, lower - e.y) * 0.8f, 0.6f - e.z);
    // The slit ends 0.16 cm under the eyeball's surface. The skin stays closed behind it, and the
    // ball of eyes_part covers that skin.
    d = without(d, std::max(slit, (eyeball - 0.16f) - length(e)), 0.10f);
    d = join(d, tube(q, {1.6f, 0.95f, 7.5f}, {4.6f, 0.75f, 6.4f}, 0.22f), 0.7f);                    // fold above the lid

    // Nose: bridge, tip, wings, nostrils
    const float n = f.nose * lerp(1.0f, 0.84f, w), tip = 8.5f + 1.55f * f.nose * lerp(1.0f, 0.86f, w), low = -3.0f * f.nose_long;
    float nose = tube(p, {0, 0.8f, 7.5f}, {0, low + 0.5f, tip - 0.15f}, 0.55f * n, 0.72f * n);
    nose = join(nose, ball(p - Vec3{0, low * 0.45f, (tip + 7.3f) / 2 + 0.3f * f.bridge}, Vec3{0.62f, 1.3f, 0.7f} * n), 0.6f);
    nose = join(nose, ball(p - Vec3{0, low, tip}, Vec3{0.88f, 0.78f, 0.86f} * n), 0.6f);
    nose = join(nose, ball(q - Vec3{1.08f * n, low - 0.42f, 8.55f}, Vec3{0.66f, 0.60f, 0.95f} * n), 0.55f);
    d = join(d, nose, 1.0f);
    d = without(d, ball(q - Vec3{0.50f * n, low - 1.15f, 9.0f}, {0.36f, 0.30f, 0.60f}), 0.5f);

    // Mouth: the lips bend around the teeth
    const float m = f.mouth * lerp(1.0f, 0.95f, w), lips = f.lips * lerp(1.0f, 1.22f, w);
    // The mouth's own space: divided by its width, shifted by the smile and bent back, by 0.42 cm
    // at x = 2, so that plain balls follow the teeth.
    const Vec3 l{p.x / m, p.y - smiles(p.x), p.z + 0.105f * p.x * p.x};
    const float lx = std::abs(l.x);
    // Two halves, 0.72 to either side of the middle, leave the dip in the upper lip. The lower lip
    // is one piece.
    d = join(d, ball({lx - 0.72f, l.y + 6.02f + 0.14f * lx, l.z - 8.62f}, {1.70f, 0.46f * lips, 0.62f * lerp(0.6f, 1.0f, lips)}), 0.45f);
    d = join(d, ball({l.x, l.y + 7.12f, l.z - 8.50f}, {1.90f, 0.68f * lips, 0.76f * lerp(0.6f, 1.0f, lips)}), 0.45f);
    d = without(d, ball({l.x, l.y + 6.52f + 0.030f * l.x * l.x - 0.05f * std::cos(l.x * 1.9f), l.z - 9.3f},
        {2.05f, 0.12f, 0.62f}), 0.40f);    // finer than the triangles it would fray
    d = without(d, ball(p - Vec3{0, -8.45f, 9.3f}, {1.7f, 0.42f, 0.9f}), 0.9f);                     // under the lip
    d = without(d, tube(p, {0, -4.6f, 9.75f}, {0, -5.5f, 9.75f}, 0.20f), 0.55f);                    // groove under the nose
    if (f.age > 0) {    // furrows from nose to mouth, under the eyes, across the forehead
        // Age works through the fillet alone: the tube stays and the cut grows softer and wider.
        // join divides by the fillet, and 0.01 keeps it clear of 0.
        d = without(d, tube(q, {1.9f, -3.6f, 9.1f}, {3.3f, -6.4f, 8.5f}, 0.20f), 1.5f * f.age + 0.01f);
        d = without(d, tube(q, {1.7f, -1.6f, 8.5f}, {4.2f, -1.8f, 7.7f}, 0.15f), 1.1f * f.age + 0.01f);
    }

    Vec3 r = q - Vec3{7.0f, -0.9f, -1.2f};    // ear
    constexpr float turned = 0.35f;
    r = {r.x * std::cos(turned) + r.z * std::sin(turned), r.y, -r.x * std::sin(turned) + r.z * std::cos(turned)};
    r.z += r.y * 0.18f;
    float ear = ball(r, {0.65f, 2.9f, 1.75f});
    ear = without(ear, ball(r - Vec3{0.72f, 0.35f, 0.1f}, {0.62f, 2.2f, 1.15f}), 0.35f);
    ear = join(ear, ball(r - Vec3{0.25f, -0.2f, 0.9f}, {0.4f, 0.8f, 0.45f}), 0.4f);
    d = join(d, ear, 0.5f);
    return d * cm;
}

// Below 0.70 m the trunk is not asked, and 1 m stands for far away. The neck is tried only above
// 1.38.
float Figure::torso(Vec3 p) const {
    const float d = p.y > 0.70f ? trunk(p) : 1;
    return p.y > 1.38f ? join(d, neck(p), 0.035f) : d;
}

// Joins all parts into the bare body. The tests on height and x save work where a part is not
// near. Each limit must stay further from its part than the fillet is wide, or the field jumps
// there and leaves a seam.
float Figure::skin(Vec3 p) const {
    const Vec3 q = folded(p);
    float d = torso(p);
    if (p.y > 1.49f) d = join(d, head(p), 0.014f);
    if (q.x > 0.04f && p.y > 0.6f) d = join(d, join(arm(q), hand(q), 0.015f), 0.032f);
    if (p.y < 1.0f) d = join(d, leg(q), 0.03f);
    if (p.y < 0.16f) d = join(d, foot(q), 0.02f);
    return d;
}
