/*
 * Turns a Stance, a few places, directions and angles of a body, into a Pose of the whole
 * skeleton, and strings stances together into motions and clips. pose_of bends the trunk first,
 * since arms hang from the chest and legs from the hips; limbs are then solved backwards from
 * where hand and foot should be. Motion interpolates its keys number by number, and clip_of
 * samples the result, poses each sample and writes the bones' local turns as tracks. Stance and
 * Moment are read as plain runs of floats beginning at hips.x, so their members must stay floats
 * without gaps.
 */
#include "studio/people/stance.h"

#include <algorithm>

namespace {

constexpr float DEGREE = PI / 180;
constexpr Vec3 HEEL{0, -ANKLE, -0.060f}, BALL{0, -0.068f, 0.125f};    // of a flat foot, from its ankle
constexpr int NUMBERS = sizeof(Stance) / sizeof(float);
constexpr Vec3 FINGERS[] = {{1, 0, 0}, {-1, 0, 0}}, PALM{0, -1, 0};     // of hands at rest

// How the joints of a finger share a fist: degrees at the knuckle and the two joints after it.
constexpr float CURL[3] = {88, 103, 72};
// Where the three bones of a left thumb point: open, and across the closed fingers.
constexpr Vec3 OPEN_THUMB{0.75f, -0.15f, 0.64f}, CLOSED_THUMB[3] = {{0.69f, -0.64f, 0.36f}, {0.47f, -0.60f, -0.63f}, {0.33f, -0.08f, -0.94f}};

Quat turn(Vec3 degrees) {
    return turn_about({0, 1, 0}, degrees.y * DEGREE) * turn_about({1, 0, 0}, degrees.x * DEGREE) *
           turn_about({0, 0, 1}, degrees.z * DEGREE);
}

// The turn that brings the pair of directions (a, b) onto (to_a, to_b); b only decides the roll.
Quat turn_between(Vec3 a, Vec3 b, Vec3 to_a, Vec3 to_b) {
    const auto frame = [](Vec3 first, Vec3 second) {
        const Vec3 x = unit(first), z = unit(cross(x, second));
        return Basis{x, cross(z, x), z};
    };
    return unit(quat(frame(to_a, to_b)) * inverse(quat(frame(a, b))));
}

Vec3 clamped_reach(Vec3 from, Vec3 to, float reach) {
    const Vec3 way = to - from;
    const float far = length(way);
    return far > reach ? from + way * (reach / far) : to;
}

Vec3 shoulder_at_rest(int side) { return rig()[rig_bone(side == LEFT ? "LeftArm" : "RightArm")].at; }

Quat turn_of(const Stance::Arm& arm, int side) { return turn_between(FINGERS[side], PALM, arm.fingers, arm.palm); }

// Joints end somewhere. What lies further round than that is met halfway, so that nothing ever flips from one end to the other.
float within(float angle, float most) {
    // Example with a limit of 85 degrees: 100 becomes 85 * 80 / 95, about 72, and 180 becomes 0.
    // As +180 and -180 are the same turn, both sides meet there without a jump. Angles must lie
    // within half a turn.
    const float far = std::abs(angle);
    return far <= most ? angle : std::copysign(most * (PI - far) / (PI - most), angle);
}

// Two bones that reach from where they hang to `end`, bent toward `pole`. `rest_pole`: where the joint points at rest.
void reach(Pose& pose, int upper, int lower, int tip, Vec3 end, Vec3 pole, Vec3 rest_pole) {
    const auto& bones = rig();
    const Vec3 root = pose.at[upper], first = bones[lower].at - bones[upper].at, second = bones[tip].at - bones[lower].at;
    const float a = length(first), b = length(second);
    // Stops just short of a straight limb: two bones of 0.28 m then still keep their joint about
    // 15 mm off the line.
    end = clamped_reach(root, end, (a + b) * 0.9985f);
    const float c = std::max(length(end - root), std::abs(a - b) + 0.01f);
    const Vec3 way = unit(end - root);
    const Vec3 side = unit(pole - way * dot(pole, way));
    // Law of cosines: how far along the way the joint stands. With a = b = 0.28 and c = 0.4 it is
    // 0.2, which leaves the joint 0.196 to the side.
    const float along = (a * a + c * c - b * b) / (2 * c);
    const Vec3 joint = root + way * along + side * std::sqrt(std::max(0.0f, a * a - along * along));
    pose.turn[upper] = turn_between(first, rest_pole, joint - root, side);
    pose.at[lower] = joint;
    pose.turn[lower] = turn_between(second, rest_pole, end - joint, side);
    pose.at[tip] = end;
}

void bend_trunk(Pose& pose, const Stance& s) {
    pose.at[0] = s.hips;
    pose.turn[0] = turn(s.lean);
    for (const char* name : {"Spine", "Spine1", "Spine2"}) pose.follow(rig_bone(name), turn(s.chest / 3));
    const int chest = rig_bone("Spine2"), neck = rig_bone("Neck"), head = rig_bone("Head");
    // With looks at 0 the head turns along with the chest; at 1 it keeps its angles in the world
    // however the trunk leans.
    const Quat along = pose.turn[chest] * turn(s.head), ahead = turn(s.head);
    const Quat local = inverse(pose.turn[chest]) * slerp(along, ahead, s.looks);
    // Both shares turn about one axis and add up to the whole: 50 degrees become 21 at the neck
    // and 29 at the head.
    pose.follow(neck, slerp({}, local, 0.42f));
    pose.follow(head, slerp({}, local, 0.58f));
    pose.follow(rig_bone("HeadTop_End"), {});
}

void close_hand(Pose& pose, const std::string& hand, const Stance::Arm& arm, float x) {
    const auto mirrored = [x](Vec3 v) { return Vec3{v.x * x, v.y, v.z}; };
    Quat before;
    for (int joint = 1; joint <= 3; ++joint) {
        const Vec3 open = unit(mirrored(OPEN_THUMB));
        const Quat now = shortest_turn(open, unit(lerp(open, unit(mirrored(CLOSED_THUMB[joint - 1])), arm.fist)));
        pose.follow(rig_bone(hand + "Thumb" + std::to_string(joint)), inverse(before) * now);
        before = now;
    }
    pose.follow(rig_bone(hand + "Thumb4"), {});
    for (const char* name : {"Index", "Middle", "Ring", "Pinky"}) {
        float fist = arm.fist;
        if (name[0] == 'I') fist *= 1 - arm.index;
        if (name[0] == 'P') fist = fist * 0.9f + 0.08f;      // the little finger is never quite straight
        for (int joint = 1; joint <= 4; ++joint) {
            const float angle = joint > 3 ? 0 : fist * CURL[joint - 1];
            pose.follow(rig_bone(hand + name + std::to_string(joint)), turn_about({0, 0, -x}, angle * DEGREE));
        }
    }
}

void bend_arm(Pose& pose, const Stance& s, int side) {
    const Stance::Arm& arm = s.arm[side];
    const std::string name = side == LEFT ? "Left" : "Right";
    const float x = side == LEFT ? 1 : -1;
    const int chest = rig_bone("Spine2"), collar = rig_bone(name + "Shoulder"), upper = rig_bone(name + "Arm"),
              lower = rig_bone(name + "ForeArm"), hand = rig_bone(name + "Hand");

    const auto carried = [&](Vec3 v) { return lerp(pose.turn[chest] * v, v, arm.rests); };
    // arm.hand is given as if the chest stood as in the rig. Here it moves with the chest, and
    // rests fades this out until at 1 the hand keeps its place in the world.
    const Vec3 with_chest = pose.at[chest] + pose.turn[chest] * (arm.hand - rig()[chest].at);
    const Vec3 wrist = lerp(with_chest, arm.hand, arm.rests);

    // The collar bone goes along with a raised or a far hand.
    pose.follow(collar, {});
    pose.follow(upper, {});
    // The way to the wrist as the chest sees it, with 1 for about a stretched arm, measured from
    // where the shoulder is while the collar bone is unturned.
    const Vec3 way = inverse(pose.turn[chest]) * ((wrist - pose.at[upper]) / 0.56f);
    // A hand level with the shoulder lifts the collar bone by 0.25 * 24 = 6 degrees, one straight
    // overhead by the full 30; a shrug comes on top of that limit.
    const float up = std::clamp((way.y + 0.25f) * 24, 0.0f, 30.0f) + arm.shrug;
    const float ahead = std::clamp(way.z * 22, -12.0f, 22.0f);
    pose.follow(collar, turn_about({0, 0, 1}, x * up * DEGREE) * turn_about({0, 1, 0}, -x * ahead * DEGREE));
    // Turning the collar bone has moved the shoulder, which reach takes as its root.
    pose.follow(upper, {});

    reach(pose, upper, lower, hand, wrist, carried(arm.elbow), {0, 0, -1});
    const Quat own = turn_of(arm, side);
    pose.turn[hand] = slerp(pose.turn[chest] * own, own, arm.rests);

    // A wrist bends and rolls only so far. Skin would wring there: the forearm takes over half of the roll.
    constexpr float MOST_ROLL = 115 * DEGREE, MOST_BEND = 85 * DEGREE;
    const Vec3 along = unit(rig()[hand].at - rig()[lower].at);
    const Quat wanted = inverse(pose.turn[lower]) * pose.turn[hand];
    // The part of the turn about the forearm's length. A quaternion and its negative are the same
    // turn yet give angles a full turn apart; the remainder brings both within half a turn, as
    // within() needs.
    const float roll = std::remainder(2 * std::atan2(dot({wanted.x, wanted.y, wanted.z}, along), wanted.w), 2 * PI);
    Quat bend = unit(wanted * turn_about(along, -roll));
    if (bend.w < 0) bend = {-bend.x, -bend.y, -bend.z, -bend.w};
    const float bent = 2 * std::acos(std::min(1.0f, bend.w)), rolled = within(roll, MOST_ROLL);
    if (bent > MOST_BEND) bend = slerp({}, bend, within(bent, MOST_BEND) / bent);
    // The hand must be set before the forearm rolls, or it would get the extra half as well. A
    // roll of 80 degrees leaves 40 in the forearm and 40 at the wrist.
    pose.turn[hand] = unit(pose.turn[lower] * bend * turn_about(along, rolled));
    pose.turn[lower] = unit(pose.turn[lower] * turn_about(along, rolled * 0.5f));
    close_hand(pose, name + "Hand", arm, x);
}

void bend_leg(Pose& pose, const Stance& s, int side) {
    const Stance::Leg& leg = s.leg[side];
    const std::string name = side == LEFT ? "Left" : "Right";
    const int upper = rig_bone(name + "UpLeg"), lower = rig_bone(name + "Leg"), foot = rig_bone(name + "Foot"),
              toes = rig_bone(name + "ToeBase");

    const Quat yaw = turn_about({0, 1, 0}, leg.yaw * DEGREE), pitch = turn_about({1, 0, 0}, -leg.pitch * DEGREE);
    const Vec3 pivot = leg.pitch > 0 ? HEEL : BALL;
    // Moves the ankle so that heel or ball stays put while the foot tips. At a pitch of -30 the
    // ankle rises about 0.053 and goes 0.051 ahead of its flat place. At 0 both pivots give no
    // shift, so changing between them makes no jump.
    const Vec3 rolled = leg.foot + yaw * (pivot - pitch * pivot) * (1 - leg.flies);    // in the air nothing is in the way
    const Vec3 with_hips = pose.at[0] + pose.turn[0] * (rolled - rig()[0].at);
    const Quat flat = yaw * pitch;

    pose.follow(upper, {});
    const Vec3 pole = pose.turn[0] * leg.knee;
    reach(pose, upper, lower, foot, lerp(rolled, with_hips, leg.flies), pole, {0, 0, 1});
    // Three holds on the foot: the ground, the hips as far as it flies, and the shin as far as it
    // kicks. The shin's turn is known only after reach.
    pose.turn[foot] = slerp(slerp(flat, pose.turn[0] * flat, leg.flies), pose.turn[lower] * pitch, leg.kicks);
    const float bend = leg.pitch < 0 ? leg.pitch * 0.97f * (1 - leg.flies) : 0;    // toes stay on the ground
    pose.follow(toes, turn_about({1, 0, 0}, bend * DEGREE));
    pose.follow(rig_bone(name + "Toe_End"), {});
}

bool constant(const std::vector<Vec4>& values) {
    for (const Vec4& v : values)
        for (int i = 0; i < 4; ++i)
            if (std::abs((&v.x)[i] - (&values[0].x)[i]) > 1e-5f) return false;
    return true;
}

}  // namespace

Stance::Stance() {
    for (int side : {LEFT, RIGHT}) {
        const float x = side == LEFT ? 1 : -1;
        arm[side].hand = {x * 0.265f, 0.865f, 0.045f};
        arm[side].fingers = {x * 0.04f, -1, 0.16f};
        arm[side].palm = {-x, 0, -0.25f};
        arm[side].elbow = {x * 0.45f, 0, -1};
        leg[side].foot = {x * 0.105f, ANKLE, 0};
        leg[side].knee = {x * 0.14f, 0, 1};
        leg[side].yaw = x * 9;
    }
}

Stance blend(const Stance& a, const Stance& b, float k) {
    Stance out;
    const float *from = &a.hips.x, *to = &b.hips.x;
    for (int i = 0; i < NUMBERS; ++i) (&out.hips.x)[i] = lerp(from[i], to[i], k);
    return out;
}

Stance mirrored(const Stance& stance) {
    Stance out = stance;
    const auto flip = [](Vec3& place) { place.x = -place.x; };
    // A mirror across x leaves nodding about x as it is and reverses turns about y and z.
    const auto flip_turn = [](Vec3& angles) { angles.y = -angles.y, angles.z = -angles.z; };
    std::swap(out.arm[LEFT], out.arm[RIGHT]);
    std::swap(out.leg[LEFT], out.leg[RIGHT]);
    flip(out.hips);
    for (Vec3* angles : {&out.lean, &out.chest, &out.head}) flip_turn(*angles);
    for (Stance::Arm& arm : out.arm) flip(arm.hand), flip(arm.fingers), flip(arm.palm), flip(arm.elbow);
    for (Stance::Leg& leg : out.leg) flip(leg.foot), flip(leg.knee), leg.yaw = -leg.yaw;
    return out;
}

Vec3 shoulder_of(const Stance& stance, Side side) { return pose_of(stance).at[rig_bone(side == LEFT ? "LeftArm" : "RightArm")]; }

Pose pose_of(const Stance& stance) {
    Pose pose = Pose::rest();
    bend_trunk(pose, stance);
    for (int side : {LEFT, RIGHT}) bend_arm(pose, stance, side), bend_leg(pose, stance, side);
    pose.follow(rig_bone("WeaponSocket"), rig_rest_turn(rig_bone("WeaponSocket")));
    return pose;
}

void rest_hand(Stance& stance, Side side) {
    const Pose pose = pose_of(stance);
    const Quat chest = pose.turn[rig_bone("Spine2")];
    const int hand = rig_bone(side == LEFT ? "LeftHand" : "RightHand");
    Stance::Arm& arm = stance.arm[side];
    // Takes what the pose came to, after reach and wrist limits, as values in the world; with
    // rests at 1 the hand then stays there when the trunk moves on.
    arm.hand = pose.at[hand], arm.fingers = pose.turn[hand] * FINGERS[side], arm.palm = pose.turn[hand] * PALM;
    // The elbow is turned by the whole chest, so the arm should still have rests at 0 when this is
    // called.
    arm.elbow = chest * arm.elbow, arm.rests = 1;
}

// Poses the stance, measures how deep spheres of flesh dip below y = 0, corrects the stance and
// tries again, as lifting one part moves others. It gives up after eight rounds, so a little
// sinking can remain.
void keep_above_floor(Stance& s) {
    struct Flesh { const char* bone; float radius; };
    constexpr Flesh TRUNK[] = {{"Hips", 0.134f}, {"Spine", 0.095f}, {"Spine1", 0.116f}, {"Spine2", 0.132f}, {"Neck", 0.065f}};
    constexpr float SKULL = 0.110f;
    static const auto sunk = [](const Pose& pose, const std::string& bone, float radius) {
        return std::max(0.0f, radius - pose.at[rig_bone(bone)].y);
    };
    for (int round = 0; round < 8; ++round) {
        const Pose pose = pose_of(s);
        float trunk = 0, worst = 0;
        for (const Flesh& part : TRUNK) trunk = std::max(trunk, sunk(pose, part.bone, part.radius));
        const int head = rig_bone("Head"), chest = rig_bone("Spine2");
        const float skull = SKULL - (pose.at[head] + pose.turn[head] * Vec3{0, 0.085f, 0.012f}).y;
        if (trunk > 0.002f) s.hips.y += trunk;
        else if (skull > 0.002f) {    // the neck gives way to the floor
            const Vec3 up = inverse(pose.turn[chest]) * UP;
            s.head.x -= up.z * std::min(20.0f, skull * 260), s.head.z -= up.x * std::min(20.0f, skull * 260);
            if (round > 4) s.hips.y += skull;
        }
        worst = std::max(trunk, skull);
        for (int side : {LEFT, RIGHT}) {
            const std::string name = side == LEFT ? "Left" : "Right";
            Stance::Arm& arm = s.arm[side];
            const Vec3 up = lerp(inverse(pose.turn[chest]) * UP, UP, arm.rests);
            const float elbow = sunk(pose, name + "ForeArm", 0.045f);
            const float hand = std::max({sunk(pose, name + "Hand", 0.030f), sunk(pose, name + "HandMiddle1", 0.018f),
                                         sunk(pose, name + "HandMiddle4", 0.008f), sunk(pose, name + "HandThumb3", 0.010f)});
            if (elbow > 0.002f) arm.elbow = unit(unit(arm.elbow) + up * std::min(0.5f, elbow * 6));
            if (hand > 0.002f) arm.hand += up * hand;

            Stance::Leg& leg = s.leg[side];
            const Vec3 above = lerp(UP, inverse(pose.turn[0]) * UP, leg.flies), hips_up = inverse(pose.turn[0]) * UP;
            const float knee = sunk(pose, name + "Leg", 0.074f);
            const int ankle = rig_bone(name + "Foot");
            // Takes only nine tenths of the ankle's height, so that a foot standing flat is not
            // taken for a sunken one.
            const float heel = -(pose.at[ankle] + pose.turn[ankle] * Vec3{0, HEEL.y * 0.9f, HEEL.z}).y;
            const float foot = std::max({heel, sunk(pose, name + "Foot", 0.045f), sunk(pose, name + "ToeBase", 0.0215f),
                sunk(pose, name + "Toe_End", 0.013f)});
            if (knee > 0.002f) leg.knee = unit(unit(leg.knee) + hips_up * std::min(0.5f, knee * 6));
            if (foot > 0.002f) leg.foot += above * foot;
            worst = std::max({worst, elbow, hand, knee, foot});
        }
        if (worst < 0.003f) return;
    }
}

Motion& Motion::key(float time, const std::function<void(Stance&)>& change) {
    return key(time, _keys.empty() ? Stance() : _keys.back().moment.stance, change);
}

Motion& Motion::key(float time, const Stance& stance, const std::function<void(Stance&)>& change) {
    // Keys must come in rising time, as sampling divides by the gap between neighbours.
    _keys.push_back({time, {stance, {}, {}}});
    Moment& moment = _keys.back().moment;
    if (change) change(moment.stance);
    for (int side : {LEFT, RIGHT}) {
        moment.reach[side] = ::length(moment.stance.arm[side].hand - shoulder_at_rest(side));
        Quat& hand = moment.hands[side] = turn_of(moment.stance.arm[side], side);
        // Of the two signs for the same turn, the one nearer to the key before is kept; otherwise
        // the numbers could pass close to zero between them.
        if (_keys.size() > 1 && dot(hand, _keys[_keys.size() - 2].moment.hands[side]) < 0) hand = {-hand.x, -hand.y, -hand.z, -hand.w};
    }
    return *this;
}

Motion& Motion::back(float time, int key) { return this->key(time, Stance(_keys[key].moment.stance)); }

Motion& Motion::hits() {
    _keys.back().hits = true;
    return *this;
}

// Cubic pieces whose slopes vanish where a number turns back.
Stance Motion::_sample(float time) const {
    const int count = int(_keys.size());
    if (loops) time -= std::floor(time / length()) * length();
    int at = 0;
    while (at < count - 2 && time > _keys[at + 1].time) ++at;
    if (count == 1) return _keys[0].moment.stance;

    const float long_ = _keys[at + 1].time - _keys[at].time;
    const float k = std::clamp((time - _keys[at].time) / long_, 0.0f, 1.0f), k2 = k * k, k3 = k2 * k;
    Moment now;
    float* const out = &now.stance.hips.x;
    const auto value = [&](int key, int i) { return (&_keys[key].moment.stance.hips.x)[i]; };
    for (int i = 0; i < int(sizeof(Moment) / sizeof(float)); ++i) {
        const auto rise = [&](int key) {    // between a key and the next; a loop goes on beyond its ends
            // The last key of a loop stands for the first, so 5 keys make 4 pieces: -1 becomes 3
            // and 4 becomes 0.
            if (loops) key = (key + count - 1) % (count - 1);
            if (key < 0 || key > count - 2) return 0.0f;
            return (value(key + 1, i) - value(key, i)) / (_keys[key + 1].time - _keys[key].time);
        };
        const auto slope = [&](int key) {
            const float a = rise(key - 1), b = rise(key);
            // The harmonic mean leans to the gentler side: rises of 1 and 3 give 1.5. It stays
            // below twice the smaller one, within the threefold that keeps a cubic from
            // overshooting.
            return a * b <= 0 ? 0.0f : 2 * a * b / (a + b);
        };
        // A hit arrives at 1.7 times the mean speed of its piece and leaves from a standstill;
        // below three times, the curve still does not overshoot.
        const float leaves = _keys[at].hits ? 0 : slope(at), arrives = _keys[at + 1].hits ? rise(at) * 1.7f : slope(at + 1);
        out[i] = (2 * k3 - 3 * k2 + 1) * value(at, i) + (k3 - 2 * k2 + k) * long_ * leaves +
                 (-2 * k3 + 3 * k2) * value(at + 1, i) + (k3 - k2) * long_ * arrives;
    }
    for (int side : {LEFT, RIGHT}) {
        const Quat hand = unit(now.hands[side]);
        Stance::Arm& arm = now.stance.arm[side];
        arm.fingers = hand * FINGERS[side], arm.palm = hand * PALM;
        const Vec3 shoulder = shoulder_at_rest(side), way = arm.hand - shoulder;
        // A straight line between two keys would pass too near the shoulder: from 0.5 ahead to 0.5
        // below, halfway is 0.354 away. The interpolated reach puts the hand back on the arc at
        // 0.5; a resting hand keeps the straight line.
        if (::length(way) > 0.001f) arm.hand = lerp(shoulder + unit(way) * now.reach[side], arm.hand, std::clamp(arm.rests, 0.0f, 1.0f));
    }
    return now.stance;
}

Stance Motion::at(float time) const {
    Stance stance = _sample(time);
    if (lag > 0) {
        // A loop may look back before 0, since _sample wraps the time; otherwise the first key
        // holds.
        const auto then = [&](float back) { return loops ? time - back : std::max(time - back, _keys[0].time); };
        stance.chest = _sample(then(lag)).chest;
        stance.head = _sample(then(2 * lag)).head;
    }
    if (alive) alive(stance, time);
    return stance;
}

Clip clip_of(const std::string& name, float length, bool loops, const std::function<Stance(float)>& stance) {
    Clip clip;
    clip.name = name;
    clip.length = length;
    clip.loops = loops;
    const int rate = loops && length < 0.8f ? 60 : 30;    // feet of runners are fast
    const int steps = std::max(1, int(std::ceil(length * rate - 0.001f)));
    std::vector<Track> turns(BONES);
    Track hips;
    hips.kind = Track::POSITION;
    hips.bone = std::string(RIG_PREFIX) + "Hips";
    Vec3 start;
    for (int k = 0; k <= steps; ++k) {
        const float time = length * k / steps;
        // A loop's last frame is taken at 0 again, so that the end matches the beginning exactly.
        const Pose pose = pose_of(stance(loops && k == steps ? 0 : time));
        if (k == 0) start = level(pose.at[0]);
        const Vec3 at = pose.at[0] - start;
        hips.times.push_back(time);
        hips.values.push_back({at.x, at.y, at.z, 0});
        for (int i = 0; i < BONES; ++i) {
            Quat turn = pose.local(i);
            std::vector<Vec4>& values = turns[i].values;
            // Same turn, other sign: neighbours are kept on one side so that mixing them takes the
            // short way.
            if (!values.empty() && dot(Quat{values.back().x, values.back().y, values.back().z, values.back().w}, turn) < 0)
                turn = {-turn.x, -turn.y, -turn.z, -turn.w};
            values.push_back({turn.x, turn.y, turn.z, turn.w});
        }
    }
    // The hips go first, since the other tracks take their times from tracks[0].
    clip.tracks.push_back(std::move(hips));
    for (int i = 0; i < BONES; ++i) {
        const std::string& bone = rig()[i].name;
        // These joints get the same local turn in each pose, so a track would tell nothing.
        if (bone.ends_with("_End") || bone.ends_with("4") || bone == "WeaponSocket") continue;
        Track& track = turns[i];
        track.bone = std::string(RIG_PREFIX) + bone;
        if (constant(track.values)) track.values.resize(1), track.times = {0};
        else track.times = clip.tracks[0].times;
        clip.tracks.push_back(std::move(track));
    }
    return clip;
}

Clip clip_of(const std::string& name, const Motion& motion) {
    return clip_of(name, motion.length(), motion.loops, [&](float time) {
        Stance stance = motion.at(time);
        // Done for each sample, not for the keys, as limbs can sink between two keys that are both
        // above the floor.
        keep_above_floor(stance);
        return stance;
    });
}
