#include "studio/people/clips.h"

#include "player/combat_moves.h"

#include <algorithm>

// Fists, feet, heads, bats and blades. Every blow has its moment of contact: hips go first, the hand arrives at full
// speed, and the guard comes back up.

namespace {

enum Blow { JAB, CROSS, BODY, HOOK, UPPERCUT, ELBOW, HAYMAKER };

// Where the wrist is when a blow touches a man 1.07 m away, for a left hand, and how far that is from its shoulder. What the
// arm is short of, the legs make good: he steps in.
struct Mark { Vec3 wrist; float reach; };
constexpr Mark MARKS[] = {
    {{0.01f, 1.56f, 0.835f}, 0.535f},    // jab
    {{0.01f, 1.56f, 0.835f}, 0.535f},    // cross
    {{0.02f, 1.18f, 0.815f}, 0.480f},    // body
    {{0.13f, 1.57f, 0.850f}, 0.430f},    // hook: from the side, around his guard
    {{0.01f, 1.45f, 0.885f}, 0.360f},    // uppercut: from below, close to the chest
    {{0.00f, 1.50f, 0.950f}, 0},         // elbow: the joint itself is there
    {{0.10f, 1.54f, 0.890f}, 0.480f},    // haymaker
};

// Knuckles hit with the forearm behind them.
void straight_wrist(Stance& s, Side side) {
    const Pose pose = pose_of(s);
    const std::string name = side == LEFT ? "Left" : "Right";
    const Vec3 forearm = unit(pose.at[rig_bone(name + "Hand")] - pose.at[rig_bone(name + "ForeArm")]);
    s.arm[side].fingers = slerp(inverse(pose.turn[rig_bone("Spine2")]), {}, s.arm[side].rests) * forearm;
}

// The body goes ahead: the front foot steps under it, the rear one is dragged along once the legs are too far apart.
void go_in(Stance& s, float way) {
    constexpr float AHEAD = 0.25f, BEHIND = 0.37f, HIS_FEET = 0.50f;     // m: from hips to ankles; where the other man stands
    s.hips.z += way;
    s.leg[LEFT].foot.z = std::max(s.leg[LEFT].foot.z, std::min(s.hips.z + AHEAD, HIS_FEET));
    s.leg[RIGHT].foot.z = std::max(s.leg[RIGHT].foot.z, s.hips.z - BEHIND);
}

// Before the blow: weight on the rear leg, the shoulder back, the hand cocked.
Stance cocked(Blow blow, Side hand) {
    Stance s = guard();
    const float x = hand == LEFT ? 1 : -1;
    const bool big = blow == HAYMAKER, low = blow == UPPERCUT, round = blow == HOOK || big;
    s.hips = {-0.03f * x, low ? 0.77f : 0.845f, -0.09f};
    s.lean.y += x * (round ? 30 : 20), s.chest.y += x * 26, s.chest.x += low ? 16 : 4, s.chest.z = low ? -x * 12 : 0;
    s.arm[hand].hand = low ? Vec3{x * 0.24f, 1.00f, 0.06f} : round ? Vec3{x * 0.36f, 1.40f, 0.02f} : Vec3{x * 0.18f, 1.36f, 0.10f};
    if (low) s.arm[hand].fingers = {0, -0.2f, 1}, s.arm[hand].palm = {-x * 0.2f, 1, 0.2f}, s.arm[hand].elbow = {x * 0.5f, -0.6f, -1};
    if (round) s.arm[hand].elbow = {x, -0.5f, -0.3f};
    return s;
}

// The moment of contact. `hand` reaches a place of the world: what is hit doesn't turn along.
Stance landed(Blow blow, Side hand) {
    Stance s = guard();
    const float x = hand == LEFT ? 1 : -1, lead = hand == LEFT ? 1.0f : 0.0f;
    s.hips = {0, 0.865f, 0.06f};
    s.lean = {10, -x * lerp(24.0f, 34.0f, lead), 0}, s.chest = {8, -x * 22, 0}, s.head = {7, 0, 0};
    s.leg[RIGHT].pitch = -40, s.leg[RIGHT].yaw = lerp(-4.0f, -30.0f, lead), s.leg[LEFT].yaw = -4;
    s.arm[1 - hand].hand = {-x * 0.10f, 1.50f, 0.17f};    // the other one guards the chin
    Stance::Arm& arm = s.arm[hand];
    const Mark& mark = MARKS[blow];
    arm = {{x * mark.wrist.x, mark.wrist.y, mark.wrist.z}, {0, 0, 1}, {0, -1, 0}, {x * 0.8f, -0.7f, 0}, 1, 0, 1, 8};
    switch (blow) {
    case JAB: case CROSS: break;
    case BODY: s.hips.y = 0.76f, s.chest.x = 14; break;
    case HAYMAKER: s.lean.y -= x * 16, s.chest.y -= x * 12, arm.fingers = {-x * 0.6f, 0, 0.8f}, arm.elbow = {x, 0.2f, 0}; break;
    case HOOK: s.lean.y -= x * 12, s.chest.z = -x * 6, arm.fingers = {-x, 0, 0.4f}, arm.elbow = {x, 0.15f, -0.1f}; break;
    case UPPERCUT: s.hips.y = 0.92f, s.chest = {-4, -x * 22, 0}, arm.fingers = {0, 1, 0.15f}, arm.palm = {0, 0, -1},
        arm.elbow = {x * 0.3f, -1, 0.2f}; break;
    case ELBOW: s.lean = {14, -x * 8, 0}, s.chest.y = -x * 12, arm = {{-x * 0.12f, 1.60f, 0.18f}, {-x, 0.05f, -0.1f}, {0, -1, 0},
        {-x * 0.2f, 0.9f, 1}, 0.9f, 0, 0, 18}; break;
    }
    if (blow == ELBOW) return go_in(s, mark.wrist.z - pose_of(s).at[rig_bone(hand == LEFT ? "LeftForeArm" : "RightForeArm")].z), s;
    for (int round = 0; round < 4; ++round) {    // the shoulder itself follows the hand
        const Vec3 off = arm.hand - shoulder_of(s, hand);
        go_in(s, off.z - std::sqrt(std::max(0.01f, mark.reach * mark.reach - off.x * off.x - off.y * off.y)));
    }
    straight_wrist(s, hand);
    return s;
}

// On the way there: foot and hips go first, the fist still waits at the chin.
Stance on_its_way(const Stance& from, const Stance& to, Blow blow, Side hand) {
    Stance s = blend(from, to, 0.55f);
    s.lean = lerp(from.lean, to.lean, 0.70f), s.chest = lerp(from.chest, to.chest, 0.25f);
    s.arm[hand] = from.arm[hand];
    if (blow == JAB || blow == CROSS) s.arm[hand].hand = lerp(s.arm[hand].hand, guard().arm[hand].hand, 0.7f);
    s.leg[LEFT].foot = lerp(from.leg[LEFT].foot, to.leg[LEFT].foot, 0.75f);
    s.leg[LEFT].foot.y += 0.045f * (to.leg[LEFT].foot.z - from.leg[LEFT].foot.z > 0.05f), s.leg[LEFT].pitch = 8;
    return s;
}

// What follows the blow: it goes through its mark, and the weight falls onto the front foot.
Stance past(Blow blow, Side hand) {
    Stance s = landed(blow, hand);
    const float x = hand == LEFT ? 1 : -1;
    const bool round = blow == HOOK || blow == HAYMAKER || blow == ELBOW;
    s.hips += Vec3{0, -0.015f, 0.03f};
    s.lean.y -= x * (round ? 14 : 4), s.chest.y -= x * (round ? 20 : 5);
    s.arm[hand].hand += blow == UPPERCUT ? Vec3{-x * 0.03f, 0.12f, -0.02f} : round ? Vec3{-x * 0.34f, -0.02f, -0.08f} : Vec3{-x * 0.02f, -0.03f, 0.03f};
    return s;
}

// The fist is on its way home, the body still there: from here the next blow goes on.
Stance returning(Blow blow, Side hand) {
    Stance s = landed(blow, hand), g = guard();
    const float in = s.hips.z - g.hips.z;
    s.arm[hand] = g.arm[hand], s.arm[1 - hand] = g.arm[1 - hand];
    s.arm[hand].hand += Vec3{0, -0.06f, 0.08f};
    s.hips = g.hips, s.hips.z += in * 0.85f;
    s.lean.y = lerp(s.lean.y, g.lean.y, 0.3f), s.chest = lerp(s.chest, g.chest, 0.5f);
    s.leg[RIGHT].foot.z = s.hips.z - 0.26f, s.leg[RIGHT].pitch = -22;
    return s;
}

// `ahead`: m that the blow before it in a chain has already carried him, so that he needn't go back first. What the game
// plays has no times here: it begins, hits and ends as player/combat_moves.h tells.
struct Hit { Blow blow; Side hand; float at = 0; };
struct Fists { const char* clip; std::vector<Hit> hits; float ahead = 0, start = 0, end = 0; };

const Fists FISTS[] = {
    {"mx_jab",            {{JAB, LEFT}}},
    {"mx_punch",          {{CROSS, RIGHT}}, 0.10f},
    {"mx_lead_jab",       {{JAB, LEFT, 0.50f}}, 0, 0.22f, 0.95f},
    {"mx_cross",          {{CROSS, RIGHT, 1.23f}}, 0, 0.95f, 1.70f},
    {"mx_body_jab_cross", {{BODY, LEFT, 0.40f}, {CROSS, RIGHT}}, 0.10f},
    {"mx_hook",           {{HOOK, LEFT}}, 0.10f},
    {"mx_punch_combo",    {{JAB, LEFT, 0.62f}, {CROSS, RIGHT}}, 0.10f},
    {"mx_quad_punch",     {{JAB, LEFT, 0.66f}, {CROSS, RIGHT, 0.84f}, {HOOK, LEFT, 1.01f}, {CROSS, RIGHT}}},
    {"mx_elbow",          {{ELBOW, RIGHT}}},
    {"mx_uppercut",       {{UPPERCUT, RIGHT}}, 0.36f},
    {"x_l1_jab",          {{JAB, LEFT, 0.40f}}, 0, 0.00f, 0.90f},
    {"x_l2_cross",        {{CROSS, RIGHT, 0.40f}}, 0, 0.00f, 0.90f},
    {"x_l3_hook",         {{HOOK, LEFT, 0.47f}}, 0, 0.00f, 1.00f},
    {"x_l4_bodyjab",      {{BODY, LEFT, 0.40f}}, 0, 0.00f, 0.90f},
    {"x_uppercut",        {{UPPERCUT, RIGHT, 0.97f}}, 0, 0.60f, 1.33f},
    {"x_heavy_haymaker",  {{HAYMAKER, RIGHT, 0.57f}}, 0, 0.25f, 1.10f},
};

// Clips have thirty poses a second. What happens at one of them isn't blurred with the next; better a little early than late.
constexpr float POSE = 1 / 30.0f;
float on_pose(float time) { return std::floor(time / POSE + 0.2f) * POSE; }

Clip fists(Fists row) {
    if (const CombatMove* const played = blow_of(row.clip)) row.start = played->start, row.end = played->end, row.hits.back().at = played->hit;
    Motion m;
    m.key(0, guard());
    if (row.start > 0.05f) m.key(row.start, guard(), [&](Stance& s) { go_in(s, row.ahead); });
    float before = row.start, in = row.ahead;
    for (const Hit& hit : row.hits) {
        const Stance lands = landed(hit.blow, hit.hand);
        Stance back = cocked(hit.blow, hit.hand);
        go_in(back, in);
        m.key(lerp(before, hit.at, 0.34f), back);
        m.key(lerp(before, hit.at, 0.62f), on_its_way(back, lands, hit.blow, hit.hand));
        const float touches = on_pose(hit.at);
        m.key(touches, lands).hits();
        m.key(touches + POSE, blend(lands, past(hit.blow, hit.hand), hit.blow == UPPERCUT ? 1 : 0.25f));
        m.key(touches + 2 * POSE, past(hit.blow, hit.hand));
        if (hit.blow == UPPERCUT) m.key(touches + 3 * POSE, [&](Stance& s) { s.arm[hit.hand].hand.y -= 0.05f; });
        before = touches + 2 * POSE, in = lands.hips.z * 0.8f;
    }
    const Hit& last = row.hits.back();
    m.key(before + 0.09f, returning(last.blow, last.hand));
    const float home = std::max(row.end, before + 0.30f);
    m.key(lerp(before + 0.09f, home, 0.5f), [](Stance& s) {    // back on his toes: rear foot first
        const Stance g = guard();
        s = blend(s, g, 0.55f), s.leg[RIGHT].foot.z = g.leg[RIGHT].foot.z, s.leg[RIGHT].foot.y += 0.02f, s.leg[LEFT].foot.y += 0.02f;
    });
    m.key(home, guard());
    m.key(on_pose(home + 0.13f), guard());
    return clip_of(row.clip, m);
}

// Kicks stand on one leg; `foot` is where the other one lands, `turns` whole turns on the way there.
struct Kick {
    const char* clip;
    float start, contact, end;   // 0: as the game plays it
    Side leg;
    Vec3 foot, knee;             // of the kicking leg at contact
    float pitch, yaw;            // of its foot
    Vec3 lean;                   // of the hips at contact
    float turns = 0, jump = 0, step = 0;    // m up in the air; m forward in all
    float in = 0;                           // m forward at contact, and back again
};

const Kick KICKS[] = {
    {"mx_mma_kick",          0.25f, 0.67f, 1.35f, RIGHT, {0.04f, 0.62f, 0.845f}, {0.2f, 0.3f, 1},  -50, 56, {-4, 52, -14}},
    {"mx_knee",              0.35f, 0.70f, 1.30f, RIGHT, {-0.06f, 0.62f, 0.12f}, {0, 0.9f, 1},    -40,  0, {-14, 22, 0}, 0, 0, 0, 0.47f},
    {"x_push_kick",          0.00f, 0.41f, 1.50f, RIGHT, {-0.02f, 1.10f, 0.74f}, {-0.1f, 0.8f, 1},  62,  0, {-24, 24, 0}, 0, 0, 0.12f},
    {"x_atk_roundhouse_kick_mx", 0.30f, 0.87f, 1.70f, RIGHT, {0.08f, 1.28f, 0.64f}, {0.3f, 0.6f, 1}, -50, 62, {-12, 70, -30}, 0, 0, 0.15f},
    {"x_atk_flying_kick_mx", 0, 0, 0, RIGHT, {-0.04f, 1.22f, 0.76f}, {-0.1f, 0.8f, 1},  55,  0, {-30, 20, 0}, 0,
        0.34f, 1.70f},
    {"mx_flying_knee",       0, 0, 0, RIGHT, {-0.07f, 0.76f, 0.10f}, {0, 0.9f, 1},    -45,  0, {-8, 12, 0}, 0, 0.42f, 1.20f},
    {"x_sweep",              0, 0, 0, RIGHT, {0.10f, 0.165f, 0.74f}, {-0.2f, 0.2f, 1}, -20, 60, {26, 66, -6}, 1,
        -0.42f, 0.10f, 0.16f},
};

// Hips go along with a kick until its leg is all but stretched, and the other foot stands below them.
void hips_follow(Stance& s, Side leg, float reach) {
    const Side stands = leg == LEFT ? RIGHT : LEFT;
    for (int round = 0; round < 4; ++round) {
        const Vec3 off = s.leg[leg].foot - pose_of(s).at[rig_bone(leg == LEFT ? "LeftUpLeg" : "RightUpLeg")];
        const float way = off.z - std::sqrt(std::max(0.01f, reach * reach - off.x * off.x - off.y * off.y));
        s.hips.z += way, s.leg[stands].foot.z += way;
    }
}

// Steps in, turns his side to the other man, draws the knee up and drives the heel through him from the hips.
Clip side_kick(const char* name, const CombatMove& played) {
    constexpr float BEFORE = 0.22f;                      // m that an uppercut has carried him
    constexpr float SOLE = 0.835f, LEG = 0.74f;          // m: the ankle at contact; hip to ankle
    constexpr float RECOIL = 0.24f;                      // s until the knee is back at the chest
    const float start = played.start, end = played.end, touches = on_pose(played.hit), cocks = lerp(start, touches, 0.72f);
    Stance hit = guard();
    hit.hips = {0.02f, 0.90f, 0.20f}, hit.lean = {-6, 86, -42}, hit.chest = {6, 6, 16}, hit.looks = 0.9f;
    hit.leg[LEFT] = {{0.06f, ANKLE, 0.14f}, {0.8f, 0, 0.4f}, 0, 118};
    hit.leg[RIGHT] = {{0.0f, 1.20f, SOLE}, {0.8f, 0.5f, 0.2f}, 4, 86, 0, 1};
    hit.arm[LEFT].hand = {0.20f, 1.36f, 0.20f}, hit.arm[RIGHT].hand = {-0.30f, 1.10f, 0.16f};
    hips_follow(hit, RIGHT, LEG);
    const float in = hit.hips.z;

    Motion m;
    m.key(0, guard()).key(start, guard(), [](Stance& s) { go_in(s, BEFORE); });
    m.key(lerp(start, touches, 0.30f), [&](Stance& s) {      // down and back, then the front foot steps
        s.hips = {-0.04f, 0.83f, 0.12f}, s.lean = {8, -44, 0}, s.chest = {14, -12, 0};
        s.leg[LEFT].foot += Vec3{-0.02f, 0.06f, -0.04f};
    });
    m.key(cocks, [&](Stance& s) {                            // the knee at the chest, the heel at the hips
        s.hips = {0.02f, 0.89f, in * 0.72f}, s.lean = {4, 70, -24}, s.chest = {16, 4, 14}, s.looks = 0.9f;
        s.leg[LEFT] = hit.leg[LEFT], s.leg[LEFT].yaw = 84;
        s.leg[RIGHT] = {{0.02f, 0.86f, in * 0.72f + 0.28f}, {0.5f, 0.8f, 0.5f}, 6, 80, 0, 1};
        s.arm[LEFT].hand = {0.16f, 1.42f, 0.24f}, s.arm[RIGHT].hand = {-0.16f, 1.36f, 0.22f};
    });
    m.key(touches, hit).hits();
    m.key(touches + 3 * POSE, [](Stance& s) { s.hips.z += 0.06f, s.leg[RIGHT].foot.z += 0.07f; });
    m.key(touches + RECOIL, [&](Stance& s) {                 // back to the chest as fast as it came
        s.hips = {0.01f, 0.88f, in * 0.92f}, s.lean = {6, 60, -20}, s.chest = {14, 4, 12};
        s.leg[RIGHT] = {{-0.02f, 0.66f, in + 0.20f}, {0.4f, 0.8f, 0.6f}, 0, 70, 0, 1}, s.leg[LEFT].yaw = 80;
    });
    m.key(lerp(touches + RECOIL, end, 0.45f), guard(), [&](Stance& s) {     // the foot comes down behind
        s.hips = {0, 0.875f, in * 0.55f}, s.lean.y = 4;
        s.leg[RIGHT].foot.y += 0.06f, s.leg[LEFT].foot = hit.leg[LEFT].foot, s.leg[LEFT].yaw = 30;
    });
    m.key(lerp(touches + RECOIL, end, 0.72f), [&](Stance& s) {
        s.hips.z = in * 0.20f, s.lean.y = -16, s.leg[RIGHT].foot.y = ANKLE, s.leg[LEFT].foot = {0.12f, ANKLE + 0.04f, 0.26f}, s.leg[LEFT].yaw = 6;
    });
    m.key(end, guard()).key(on_pose(end + 0.13f), guard());
    return clip_of(name, m);
}

// Turns his back on the other man and lets the heel come around with the whole body behind it.
Clip wheel_kick(const char* name, const CombatMove& played, float jump) {
    constexpr float HEEL_AT = 0.865f, LEG = 0.79f, ROUND = -360;
    constexpr float BEFORE = 0.15f;              // m that a hook has carried him
    const float start = played.start, end = played.end, touches = on_pose(played.hit);
    const auto at = [&](float k) { return lerp(start, touches, k); };
    Stance hit = guard();
    hit.hips = {0.04f, 0.93f + jump, 0.20f}, hit.lean = {-8, -258, -46}, hit.chest = {4, -14, 18}, hit.looks = 0.8f;
    hit.leg[LEFT] = {{0.04f, ANKLE + jump * 1.3f, 0.16f}, {0.6f, 0, 0.3f}, jump > 0 ? -40.0f : -10.0f, -240};
    hit.leg[RIGHT] = {{0.02f, 1.50f, HEEL_AT}, {0.8f, 0.6f, 0}, 10, -270, 0, 1};
    hit.arm[LEFT].hand = {0.30f, 1.24f, 0.10f}, hit.arm[RIGHT].hand = {-0.42f, 1.16f, -0.04f};
    hips_follow(hit, RIGHT, LEG);
    const float in = hit.hips.z;

    Motion m;
    m.key(0, guard()).key(start, guard(), [](Stance& s) { go_in(s, BEFORE); });
    m.key(at(0.24f), [&](Stance& s) {            // winds up the other way
        s.hips = {0.01f, 0.84f, BEFORE}, s.lean = {8, -6, 0}, s.chest = {12, 22, 0};
        s.leg[LEFT].foot += Vec3{-0.04f, 0.05f, in * 0.3f};
    });
    m.key(at(0.50f), [&](Stance& s) {            // the front foot steps across, the back turns
        s.hips = {0.02f, 0.86f, in * 0.60f}, s.lean = {12, -104, 0}, s.chest = {10, -26, 0}, s.looks = 0.5f;
        s.leg[LEFT] = {{0.02f, ANKLE, in * 0.8f + 0.06f}, {-0.8f, 0, 0.4f}, -8, -110};
        s.leg[RIGHT].pitch = -44, s.leg[RIGHT].yaw = -100;
        s.arm[LEFT].hand = {0.14f, 1.36f, 0.26f}, s.arm[RIGHT].hand = {-0.20f, 1.34f, 0.16f};
    });
    m.key(at(0.78f), [&](Stance& s) {            // he looks over his shoulder, the leg swings up from behind
        s.hips = {0.03f, 0.91f + jump, in * 0.9f}, s.lean = {10, -196, -26}, s.chest = {6, -30, 10}, s.looks = 0.5f;
        s.leg[LEFT] = hit.leg[LEFT], s.leg[LEFT].yaw = -190;
        s.leg[RIGHT] = {{0.46f, 0.94f, in + 0.30f}, {0.6f, 0.2f, 0.8f}, 0, -200, 0, 1};
    });
    m.key(touches, hit).hits();
    m.key(touches + 2 * POSE, [&](Stance& s) {   // and goes on through him
        s.lean.y -= 30, s.leg[RIGHT].foot = {-0.34f, 1.40f, in + 0.62f}, s.leg[LEFT].yaw -= 24;
    });
    m.key(touches + 0.20f, [&](Stance& s) {
        s.hips = {0, 0.89f, in * 0.85f}, s.lean = {6, -330, -12}, s.chest = {10, -4, 6}, s.looks = 1;
        s.leg[RIGHT] = {{-0.44f, 0.66f, in + 0.10f}, {-0.3f, 0.3f, 1}, 0, -372, 0, 1}, s.leg[LEFT].yaw = -330;
    });
    const auto again = [&](Stance& s) { s.lean.y += ROUND; for (Stance::Leg& leg : s.leg) leg.yaw += ROUND; };
    m.key(lerp(touches + 0.20f, end, 0.40f), guard(), [&](Stance& s) {
        again(s);
        s.hips = {0, 0.85f, in * 0.50f}, s.leg[LEFT].foot = hit.leg[LEFT].foot, s.leg[RIGHT].foot.z += 0.04f;
    });
    m.key(lerp(touches + 0.20f, end, 0.72f), [&](Stance& s) { s.hips.z = in * 0.15f, s.leg[LEFT].foot = {0.12f, ANKLE + 0.04f, 0.24f}; });
    m.key(end, guard(), again).key(on_pose(end + 0.13f), guard(), again);
    return clip_of(name, m);
}

Clip kick(Kick k) {
    if (const CombatMove* const played = blow_of(k.clip)) k.start = played->start, k.contact = played->hit, k.end = played->end;
    const Side stands = k.leg == LEFT ? RIGHT : LEFT;
    const float whole = 360 * k.turns;
    Motion m;
    m.lag = 0.015f;
    m.key(0, guard());
    if (k.start > 0.1f) m.key(k.start, guard(), [&](Stance& s) { s.hips.y -= 0.05f + 0.07f * (k.jump > 0), s.chest.x += 6; });
    m.key(lerp(k.start, k.contact, 0.60f), [&](Stance& s) {    // the knee comes up, the body turns in
        s.hips = {0.03f, 0.90f + 0.8f * k.jump, 0.02f + k.step * 0.42f};
        s.lean = {k.lean.x * 0.5f, lerp(s.lean.y, k.lean.y + whole, k.turns > 0 ? 0.62f : 0.55f), k.lean.z * 0.4f},
            s.chest = {10, 6, -k.lean.z * 0.3f};
        s.looks = k.turns > 0 ? 0.3f : 1;
        s.leg[k.leg] = {{-0.10f, 0.52f, 0.16f}, {-0.1f, 0.7f, 1}, -40, 0, 1};
        s.leg[stands].yaw = k.lean.y * 0.6f + whole * 0.62f, s.leg[stands].pitch = -16;
        s.leg[stands].foot.z += k.step * 0.25f, s.leg[stands].flies = k.jump > 0 ? 1.0f : 0.0f;
        if (k.jump > 0) s.leg[stands].foot = {0.10f, 0.30f, -0.14f};
    });
    m.key(on_pose(k.contact), [&](Stance& s) {
        s.hips = {0.02f, 0.91f + k.jump, 0.04f + k.step * 0.72f};
        s.lean = k.lean + Vec3{0, whole, 0}, s.chest = {8, 4, -k.lean.z * 0.45f}, s.looks = 1;
        s.leg[k.leg] = {k.foot + Vec3{0, k.jump > 0 ? k.jump * 0.6f : 0, k.step * 0.72f}, k.knee, k.pitch, k.yaw, 0};
        s.leg[stands].yaw = k.lean.y * 0.75f + whole, s.leg[stands].pitch = 0;
        s.arm[LEFT].hand = {0.20f, 1.34f, 0.20f}, s.arm[RIGHT].hand = {-0.37f, 1.12f, 0.11f};
        if (k.in > 0) for (float* z : {&s.hips.z, &s.leg[0].foot.z, &s.leg[1].foot.z}) *z += k.in;
    }).hits();
    m.key(k.contact + 0.09f, [&](Stance& s) { s.hips.z += 0.02f, s.lean.y += k.turns > 0 ? 14 : 2; });
    m.key(lerp(k.contact, k.end, 0.50f), [&](Stance& s) {
        s.hips = {0, 0.88f, 0.04f + k.step * 0.95f}, s.lean = {8, 10 + whole, 0}, s.chest = {10, 4, 0};
        s.leg[k.leg] = {{-0.12f, 0.36f, 0.20f}, {-0.1f, 0.7f, 1}, -26, 0, 1};
        if (k.jump > 0) s.leg[k.leg] = {{-0.12f, ANKLE + 0.05f, 0.10f + k.step}, {-0.1f, 0.2f, 1}, -10, 0, 0};
        s.leg[stands] = guard().leg[stands];
        s.leg[stands].foot.z += k.step, s.leg[stands].yaw += whole;
    });
    const auto again = [&](Stance& s) {    // the guard, further on and a turn later
        s.hips.z += k.step, s.lean.y += whole;
        for (Stance::Leg& leg : s.leg) leg.foot.z += k.step;
        s.leg[stands].yaw += whole;              // the other foot turned in the air, along with the body
    };
    m.key(k.end, guard(), again).key(k.end + 0.15f, guard(), again);
    return clip_of(k.clip, m);
}

// Both hands on a bat, or one on a blade: from over which shoulder, through the mark, to where it ends.
struct Swing { const char* clip; float contact, length; Vec3 back, mark, after; float twist; bool two_handed; };
const Swing SWINGS[] = {
    {"mx_bat_swing",      1.32f, 2.15f, {-0.34f, 1.52f, -0.14f}, {0.02f, 1.26f, 0.52f}, {0.40f, 1.40f, 0.06f},  1, true},
    {"mx_bat_strike",     0.78f, 2.00f, {-0.30f, 1.66f, -0.10f}, {0.00f, 1.34f, 0.50f}, {0.34f, 1.02f, 0.16f},  1, true},
    {"mx_bat_hit",        1.04f, 1.65f, {-0.34f, 1.44f, -0.12f}, {0.02f, 1.18f, 0.52f}, {0.40f, 1.30f, 0.08f},  1, true},
    {"mx_melee_horiz",    0.87f, 1.60f, {-0.42f, 1.42f, -0.10f}, {0.00f, 1.32f, 0.58f}, {0.36f, 1.26f, 0.22f},  1, false},
    {"mx_melee_backhand", 1.03f, 1.75f, {0.30f, 1.46f, 0.06f},   {-0.10f, 1.36f, 0.58f}, {-0.48f, 1.32f, 0.12f}, -1, false},
    {"mx_melee_down",     0.80f, 1.50f, {-0.24f, 1.80f, -0.08f}, {-0.04f, 1.34f, 0.56f}, {0.08f, 0.98f, 0.36f}, 0.5f, false},
};

// A fist around something that points along `along` on the thumb's side; the wrist stays as straight as that allows.
void closes(Stance& s, Side side, Vec3 along) {
    const std::string name = side == LEFT ? "Left" : "Right";
    const Pose pose = pose_of(s);
    const Vec3 forearm = slerp(inverse(pose.turn[rig_bone("Spine2")]), {}, s.arm[side].rests) * (pose.at[rig_bone(name + "Hand")] - pose.at[rig_bone(name + "ForeArm")]);
    const Vec3 fingers = unit(forearm - along * dot(forearm, along));
    s.arm[side].fingers = fingers, s.arm[side].fist = 1;
    s.arm[side].palm = side == RIGHT ? cross(along, fingers) : cross(fingers, along);
}

Clip swing(const Swing& w) {
    Motion m;
    m.lag = 0.02f;
    const auto grip = [&](Stance& s, Vec3 hand, Vec3 points) {    // `points`: where the thing in the hand does
        constexpr float REACH = 0.085f, APART = 0.095f;           // m: wrist to fist; between the hands
        const Vec3 along = unit(points);
        s.arm[RIGHT].hand = hand, s.arm[RIGHT].elbow = {-0.8f, -0.8f, -0.3f};
        closes(s, RIGHT, along);
        if (!w.two_handed) return;
        const Vec3 fist = hand + s.arm[RIGHT].fingers * REACH - along * APART;
        s.arm[LEFT].hand = fist, s.arm[LEFT].elbow = {0.8f, -0.8f, 0.1f};
        for (int round = 0; round < 3; ++round) closes(s, LEFT, along), s.arm[LEFT].hand = fist - s.arm[LEFT].fingers * REACH;
    };
    m.key(0, guard(), [&](Stance& s) { grip(s, {-0.10f, 1.20f, 0.24f}, {-0.15f, 1, -0.2f}); });
    if (w.back.x < 0) m.key(w.contact * 0.24f, [&](Stance& s) {    // around the shoulder, not through it
        s.hips.z = -0.05f, s.lean.y -= 12 * w.twist, s.chest.y -= 12 * w.twist;
        grip(s, {-0.325f, 1.400f, 0.190f}, {0, 1, -0.25f});
    });
    m.key(w.contact * 0.45f, [&](Stance& s) {
        s.hips = {-0.02f, 0.89f, -0.08f}, s.lean.y = -28 - 22 * w.twist, s.chest.y = 8 - 40 * w.twist;
        grip(s, w.back, {0.3f, 1, -0.3f});
    });
    m.key(w.contact * 0.72f, [&](Stance& s) { s.hips.z = -0.06f, s.lean.y -= 4 * w.twist; });
    m.key(w.contact, [&](Stance& s) {
        s.hips = {0.01f, 0.87f, 0.10f}, s.lean = {9, 2 * w.twist, 0}, s.chest = {12, 8 * w.twist, 0};
        s.leg[RIGHT].pitch = -36, s.leg[RIGHT].yaw = -14;
        grip(s, w.mark, {-0.65f * w.twist, 0.35f, 0.75f});
    }).hits();
    m.key(w.contact + 0.20f, [&](Stance& s) {
        s.lean.y += 20 * w.twist, s.chest.y += 24 * w.twist;
        grip(s, w.after, {0.75f * w.twist, 0.55f, 0.35f});
    });
    m.key(w.contact + 0.60f, guard(), [&](Stance& s) { grip(s, {-0.10f, 1.20f, 0.24f}, {-0.15f, 1, -0.2f}); });
    if (w.length > w.contact + 0.62f) m.key(w.length);
    return clip_of(w.clip, m);
}

Clip stab() {
    Motion m;
    const auto points_ahead = [](Stance& s, Vec3 hand) {       // the arm slopes down, the blade goes on level
        s.arm[RIGHT] = guard().arm[RIGHT];
        s.arm[RIGHT].hand = hand, s.arm[RIGHT].elbow = {-0.8f, 0.2f, -0.6f}, s.arm[RIGHT].rests = 1;
        closes(s, RIGHT, {0, 0.12f, 1});
        s.arm[LEFT].hand = {0.14f, 1.40f, 0.16f};
    };
    m.key(0, guard()).key(0.26f, cocked(BODY, RIGHT), [&](Stance& s) { points_ahead(s, {-0.22f, 1.04f, 0.02f}); });
    m.key(0.53f, landed(BODY, RIGHT), [&](Stance& s) { points_ahead(s, {-0.05f, 1.10f, 0.68f}); }).hits();
    m.key(0.70f).key(1.13f, guard()).key(1.3f);
    return clip_of("mx_knife_stab", m);
}

Clip headbutt() {
    Motion m;
    m.key(0, guard()).key(0.50f, guard());
    m.key(0.72f, [](Stance& s) {    // takes hold, leans back
        s.hips.z = -0.06f, s.chest = {-14, 12, 0}, s.head = {-26, 0, 0}, s.looks = 0.3f;
        go_in(s, 0.32f);
        for (int side : {LEFT, RIGHT}) s.arm[side].hand = {side == LEFT ? 0.17f : -0.17f, 1.42f, 0.42f},
            s.arm[side].fingers = {0, 0.3f, 1};
    });
    m.key(0.90f, [](Stance& s) {
        s.hips = {0, 0.88f, 0.10f}, s.chest = {26, 16, 0}, s.head = {18, 0, 0}, s.leg[RIGHT].pitch = -34;
        for (Stance::Arm& arm : s.arm) arm.hand.z = 0.26f;
        go_in(s, 0.49f);
    }).hits();
    m.key(0.97f).key(1.12f, guard(), [](Stance& s) { go_in(s, 0.40f); }).key(1.40f, guard()).key(1.55f);
    return clip_of("mx_headbutt", m);
}

// Forearms before the face, or elbows down before the belly; up only inside the window.
Clip block(const char* name, float from, float to, bool body) {
    Motion m;
    m.key(0, guard()).key(from - 0.20f, guard());
    m.key(from, [&](Stance& s) {
        s.hips = {0, 0.86f, -0.06f}, s.chest = {body ? 24.0f : 16.0f, 10, 0}, s.head = {12, 0, 0};
        for (int side : {LEFT, RIGHT}) {
            const float x = side == LEFT ? 1 : -1;
            s.arm[side] = {{x * 0.085f, body ? 1.43f : 1.68f, body ? 0.22f : 0.22f}, {-x * 0.15f, 1, 0.1f},
                {-x * 0.3f, 0, -1}, {x * 0.35f, -1, 0.25f}, 1, 0, 0, 8};
        }
    });
    m.key(lerp(from, to, 0.45f), [](Stance& s) { s.hips.z = -0.10f, s.chest.x += 6; }).key(to);
    m.key(to + 0.30f, guard()).key(to + 0.4f);
    return clip_of(name, m);
}

Clip flip_kick() {    // over backwards, the foot goes first
    Motion m;
    m.key(0, guard()).key(0.35f, [](Stance& s) { s.hips.y = 0.70f, s.chest.x = 20, s.arm[LEFT].hand = {0.30f, 0.95f, -0.15f},
        s.arm[RIGHT].hand = {-0.30f, 0.95f, -0.15f}; });
    m.key(0.72f, [](Stance& s) {
        s.hips = {0, 1.02f, 0.16f}, s.lean = {-40, 0, 0}, s.chest = {-8, 0, 0}, s.looks = 0.2f;
        s.leg[RIGHT] = {{-0.08f, 0.42f, 0.34f}, {0, 0.4f, 1}, -40, 0, 1}, s.leg[LEFT] = {{0.10f, 0.16f, -0.08f}, {0.1f, 0, 1}, -50, 0, 1};
        s.arm[LEFT].hand = {0.42f, 1.50f, 0.10f}, s.arm[RIGHT].hand = {-0.42f, 1.50f, 0.10f};
    });
    m.key(1.03f, [](Stance& s) {
        s.hips = {0, 1.16f, 0.16f}, s.lean.x = -112;
        s.leg[RIGHT] = {{-0.08f, 0.20f, 0.12f}, {0, 0.5f, 1}, -40, 0, 1}, s.leg[LEFT].foot = {0.10f, 0.44f, 0.20f};
    }).hits();
    m.key(1.35f, [](Stance& s) { s.hips = {0, 1.12f, -0.30f}, s.lean.x = -250, s.leg[RIGHT].foot = {-0.11f, 0.40f, 0.26f},
        s.leg[LEFT].foot = {0.11f, 0.40f, 0.26f}; });
    m.key(1.62f, guard(), [](Stance& s) { s.hips = {0, 0.66f, -0.62f}, s.lean.x = -340,
        s.chest.x = 30; for (Stance::Leg& leg : s.leg) leg.foot.z -= 0.62f; }).hits();
    m.key(1.95f, guard(), [](Stance& s) { s.hips.z -= 0.62f, s.lean.x = -356; for (Stance::Leg& leg :
        s.leg) leg.foot.z -= 0.62f; }).key(2.1f);
    return clip_of("x_flip_kick_mx", m);
}

Clip ground_slam() {    // a great leap, both fists into the ground
    Motion m;
    m.key(0, guard()).key(0.35f, guard()).key(0.72f, [](Stance& s) {
        s.hips = {0, 0.58f, 0}, s.lean.x = 22, s.chest.x = 26, s.arm[LEFT].hand = {0.34f, 0.95f, -0.20f},
            s.arm[RIGHT].hand = {-0.34f, 0.95f, -0.20f};
        for (Stance::Leg& leg : s.leg) leg.pitch = -20;
    });
    m.key(1.15f, [](Stance& s) {
        s.hips = {0, 1.62f, 1.15f}, s.lean = {-6, 0, 0}, s.chest = {-24, 0, 0}, s.head = {16, 0, 0};
        for (int side : {LEFT, RIGHT}) {
            const float x = side == LEFT ? 1 : -1;
            s.arm[side] = {{x * 0.14f, 1.92f, -0.04f}, {0, 0.9f, -0.4f}, {-x, 0, 0}, {x, 0, 0.3f}, 1, 0, 0, 14};
            s.leg[side] = {{x * 0.13f, 0.50f, -0.22f}, {x * 0.2f, 0.2f, 1}, -50, 0, 1};
        }
    });
    m.key(1.62f, guard(), [](Stance& s) {
        s.hips = {0, 0.46f, 2.00f}, s.lean = {46, 0, 0}, s.chest = {30, 0, 0}, s.head = {-10, 0, 0}, s.looks = 0.5f;
        s.leg[LEFT].foot = {0.19f, ANKLE, 2.20f}, s.leg[RIGHT].foot = {-0.19f, ANKLE, 1.72f}, s.leg[RIGHT].pitch = -44;
        for (int side : {LEFT, RIGHT}) s.arm[side] = {{side == LEFT ? 0.10f : -0.10f, 0.13f, 2.46f}, {0, -0.6f, 0.8f},
            {0, -0.8f, -0.6f}, {side == LEFT ? 1.0f : -1.0f, 0.3f, 0}, 1, 0, 1, 0};
    }).hits();
    m.key(1.85f, [](Stance& s) { s.hips.y = 0.43f, s.chest.x = 36; });
    m.key(2.60f, guard(), [](Stance& s) { s.hips.z += 2.0f; for (Stance::Leg& leg : s.leg) leg.foot.z += 2.0f; }).key(2.75f);
    return clip_of("x_mutant_jump_attack_mx", m);
}

}  // namespace

std::vector<Clip> strike_clips() {
    std::vector<Clip> clips;
    for (const Fists& row : FISTS) clips.push_back(fists(row));
    for (const Kick& row : KICKS) clips.push_back(kick(row));
    for (const Swing& row : SWINGS) clips.push_back(swing(row));
    clips.push_back(side_kick("mx_side_kick", *blow_of("mx_side_kick")));
    clips.push_back(wheel_kick("mx_roundhouse", *blow_of("mx_roundhouse"), 0));
    clips.push_back(wheel_kick("mx_hurricane_kick", *blow_of("mx_hurricane_kick"), 0.20f));
    clips.push_back(wheel_kick("x_kick_spin", *blow_of("mx_roundhouse"), 0));
    clips.push_back(stab());
    clips.push_back(headbutt());
    clips.push_back(block("mx_block", 0.33f, 1.05f, false));
    clips.push_back(block("mx_block_body", 1.05f, 1.75f, true));
    clips.push_back(flip_kick());
    clips.push_back(ground_slam());
    return clips;
}
