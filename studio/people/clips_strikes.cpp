#include "studio/people/clips.h"

// Fists, feet, heads, bats and blades. Every blow has its moment of contact: hips go first, the hand arrives at full
// speed, and the guard comes back up.

namespace {

enum Blow { JAB, CROSS, BODY, HOOK, UPPERCUT, ELBOW, HAYMAKER };

constexpr float FACE = 1.52f, BELLY = 1.16f, FAR = 0.70f;    // m: where blows land

// Before the blow: weight back, the hand cocked.
Stance cocked(Blow blow, Side hand) {
    Stance s = guard();
    const float x = hand == LEFT ? 1 : -1;
    const bool big = blow == HAYMAKER, low = blow == UPPERCUT;
    s.hips = {-0.02f * x, low ? 0.83f : 0.885f, big ? -0.10f : -0.05f};
    s.lean.y += 15 * x * (big ? 2.2f : 1), s.chest.y += 14 * x * (big ? 1.8f : 1), s.chest.x += low ? 10 : 0;
    s.arm[hand].hand = low ? Vec3{x * 0.19f, 1.14f, 0.10f} : big ? Vec3{x * 0.42f, 1.42f, -0.16f} : Vec3{x * 0.16f, 1.42f, 0.14f};
    if (low) s.arm[hand].fingers = {0, 0.2f, 1}, s.arm[hand].palm = {0, 1, -0.2f};
    return s;
}

// Knuckles hit with the forearm behind them.
void straight_wrist(Stance& s, Side side) {
    const Pose pose = pose_of(s);
    const std::string name = side == LEFT ? "Left" : "Right";
    const Vec3 forearm = unit(pose.at[rig_bone(name + "Hand")] - pose.at[rig_bone(name + "ForeArm")]);
    s.arm[side].fingers = slerp(inverse(pose.turn[rig_bone("Spine2")]), {}, s.arm[side].rests) * forearm;
}

// The moment of contact. `hand` reaches a place of the world: what is hit doesn't turn along.
Stance landed(Blow blow, Side hand) {
    Stance s = guard();
    const float x = hand == LEFT ? 1 : -1, lead = hand == LEFT ? 1.0f : 0.0f;
    s.hips = {0, 0.880f, lerp(0.10f, 0.07f, lead)};
    s.lean = {7, -x * lerp(20.0f, 36.0f, lead), 0}, s.chest = {8, -x * 24, 0}, s.head = {6, 0, 0};
    s.leg[RIGHT].pitch = -34, s.leg[RIGHT].yaw = -14;
    s.arm[1 - hand].hand = {-x * 0.10f, 1.50f, 0.17f};    // the other one guards the chin
    Stance::Arm& arm = s.arm[hand];
    arm = {{x * 0.02f, FACE, FAR}, {0, 0, 1}, {0, -1, 0}, {x * 0.8f, -0.7f, 0}, 1, 0, 1, 8};
    switch (blow) {
    case JAB: case CROSS: {    // nearly stretched, from wherever the shoulder has come to
        constexpr float REACH = 0.535f;
        const Vec3 shoulder = shoulder_of(s, hand), mark{x * 0.02f, FACE, FAR + 0.4f};
        arm.hand = shoulder + unit(mark - shoulder) * REACH;
        break;
    }
    case BODY: s.hips.y = 0.80f, s.chest.x = 22, arm.hand = {x * 0.02f, BELLY, FAR - 0.04f}; break;
    case HAYMAKER: s.lean.y -= x * 16, s.chest.y -= x * 12, arm.hand = {-x * 0.06f, FACE, FAR - 0.12f},
        arm.fingers = {-x * 0.6f, 0, 0.8f}, arm.elbow = {x, 0.2f, 0}; break;
    case HOOK: s.lean.y -= x * 14, arm.hand = {-x * 0.03f, FACE, FAR - 0.22f}, arm.fingers = {-x, 0, 0.25f},
        arm.elbow = {x, 0.15f, 0.2f}; break;
    case UPPERCUT: s.hips = {0, 0.93f, 0.12f}, s.chest.x = -6, arm.hand = {0, 1.50f, 0.44f}, arm.fingers = {0, 1, 0.15f},
        arm.palm = {0, 0, -1}, arm.elbow = {x * 0.3f, -1, 0.2f}; break;
    case ELBOW: s.chest.y -= x * 20, arm = {{-x * 0.06f, 1.42f, 0.22f}, {-x, 0.05f, -0.1f}, {0, -1, 0}, {x * 0.15f, 0.15f, 1},
        0.9f, 0, 0, 10}; break;
    }
    if (blow != ELBOW) straight_wrist(s, hand);
    return s;
}

// What follows the blow: the hand passes its mark and falls back.
Stance past(Blow blow, Side hand) {
    Stance s = landed(blow, hand);
    const float x = hand == LEFT ? 1 : -1;
    const bool round = blow == HOOK || blow == HAYMAKER || blow == ELBOW;
    s.chest.y -= round ? x * 16 : 0;
    s.arm[hand].hand += blow == UPPERCUT ? Vec3{0, 0.01f, -0.07f} : round ? Vec3{-x * 0.16f, -0.03f, -0.08f} : Vec3{0, -0.01f, -0.10f};
    return s;
}

struct Hit { Blow blow; Side hand; float at; };
struct Fists { const char* clip; float start, end; std::vector<Hit> hits; };

const Fists FISTS[] = {
    {"mx_jab",            0.12f, 0.62f, {{JAB, LEFT, 0.42f}}},
    {"mx_punch",          0.16f, 0.62f, {{CROSS, RIGHT, 0.38f}}},
    {"mx_lead_jab",       0.22f, 0.95f, {{JAB, LEFT, 0.50f}}},
    {"mx_cross",          0.95f, 1.70f, {{CROSS, RIGHT, 1.23f}}},
    {"mx_body_jab_cross", 0.22f, 0.98f, {{BODY, LEFT, 0.40f}, {CROSS, RIGHT, 0.63f}}},
    {"mx_hook",           0.10f, 1.00f, {{HOOK, LEFT, 0.48f}}},
    {"mx_punch_combo",    0.45f, 1.25f, {{JAB, LEFT, 0.62f}, {CROSS, RIGHT, 0.83f}}},
    {"mx_quad_punch",     0.50f, 1.65f, {{JAB, LEFT, 0.66f}, {CROSS, RIGHT, 0.84f}, {HOOK, LEFT, 1.01f}, {CROSS, RIGHT, 1.17f}}},
    {"mx_elbow",          0.25f, 1.10f, {{ELBOW, RIGHT, 0.57f}}},
    {"mx_uppercut",       0.60f, 1.33f, {{UPPERCUT, RIGHT, 0.97f}}},
    {"x_l1_jab",          0.00f, 0.90f, {{JAB, LEFT, 0.40f}}},
    {"x_l2_cross",        0.00f, 0.90f, {{CROSS, RIGHT, 0.40f}}},
    {"x_l3_hook",         0.00f, 1.00f, {{HOOK, LEFT, 0.47f}}},
    {"x_l4_bodyjab",      0.00f, 0.90f, {{BODY, LEFT, 0.40f}}},
    {"x_uppercut",        0.60f, 1.33f, {{UPPERCUT, RIGHT, 0.97f}}},
    {"x_heavy_haymaker",  0.25f, 1.10f, {{HAYMAKER, RIGHT, 0.57f}}},
};

Clip fists(const Fists& row) {
    Motion m;
    m.key(0, guard());
    if (row.start > 0.15f) m.key(row.start, guard());
    float before = row.start;
    for (const Hit& hit : row.hits) {
        m.key(lerp(before, hit.at, 0.50f), cocked(hit.blow, hit.hand));
        m.key(hit.at, landed(hit.blow, hit.hand)).hits();
        m.key(hit.at + 0.07f, past(hit.blow, hit.hand));
        before = hit.at + 0.07f;
    }
    m.key(std::max(row.end, before + 0.2f), guard());
    m.key(m.length() + 0.15f, guard());
    return clip_of(row.clip, m);
}

// Kicks stand on one leg; `foot` is where the other one lands, `turns` whole turns on the way there.
struct Kick {
    const char* clip;
    float start, contact, end;
    Side leg;
    Vec3 foot, knee;             // of the kicking leg at contact
    float pitch, yaw;            // of its foot
    Vec3 lean;                   // of the hips at contact
    float turns = 0, jump = 0, step = 0;    // m up in the air; m forward in all
};

const Kick KICKS[] = {
    {"mx_roundhouse",        0.30f, 0.87f, 1.70f, RIGHT, {0.06f, 1.36f, 0.62f}, {0.3f, 0.6f, 1},  -50, 62, {-10, 74, -34}, 1},
    {"mx_hurricane_kick",    0.30f, 0.93f, 1.60f, RIGHT, {0.04f, 1.45f, 0.66f}, {0.3f, 0.5f, 1},  -50, 70, {-6, 78, -30}, 1, 0.22f},
    {"mx_side_kick",         0.25f, 0.73f, 1.50f, RIGHT, {-0.02f, 1.14f, 0.74f}, {0.8f, 0.4f, 0.6f}, 0, 80, {-8, 82, -42}},
    {"mx_mma_kick",          0.25f, 0.67f, 1.35f, RIGHT, {0.04f, 0.62f, 0.66f}, {0.2f, 0.3f, 1},  -50, 56, {-4, 52, -14}},
    {"mx_knee",              0.35f, 0.70f, 1.30f, RIGHT, {-0.06f, 0.62f, 0.12f}, {0, 0.9f, 1},    -40,  0, {-14, 22, 0}},
    {"x_push_kick",          0.00f, 0.41f, 1.50f, RIGHT, {-0.02f, 1.10f, 0.74f}, {-0.1f, 0.8f, 1},  62,  0, {-24, 24, 0}, 0, 0, 0.12f},
    {"x_kick_spin",          0.30f, 0.87f, 1.70f, RIGHT, {0.06f, 1.36f, 0.62f}, {0.3f, 0.6f, 1},  -50, 62, {-10, 74, -34}, 1, 0, 0.10f},
    {"x_atk_roundhouse_kick_mx", 0.30f, 0.87f, 1.70f, RIGHT, {0.08f, 1.28f, 0.64f}, {0.3f, 0.6f, 1}, -50, 62, {-12, 70, -30}, 0, 0, 0.15f},
    {"x_atk_flying_kick_mx", 0.00f, 0.47f, 1.25f, RIGHT, {-0.04f, 1.22f, 0.76f}, {-0.1f, 0.8f, 1},  55,  0, {-30, 20, 0}, 0,
        0.34f, 1.70f},
    {"mx_flying_knee",       0.20f, 0.90f, 1.90f, RIGHT, {-0.07f, 0.76f, 0.10f}, {0, 0.9f, 1},    -45,  0, {-8, 12, 0}, 0, 0.42f, 1.20f},
    {"x_sweep",              0.20f, 0.90f, 1.60f, RIGHT, {0.10f, 0.165f, 0.74f}, {-0.2f, 0.2f, 1}, -20, 60, {26, 66, -6}, 1,
        -0.42f, 0.10f},
};

Clip kick(const Kick& k) {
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
    m.key(k.contact, [&](Stance& s) {
        s.hips = {0.02f, 0.91f + k.jump, 0.04f + k.step * 0.72f};
        s.lean = k.lean + Vec3{0, whole, 0}, s.chest = {8, 4, -k.lean.z * 0.45f}, s.looks = 1;
        s.leg[k.leg] = {k.foot + Vec3{0, k.jump > 0 ? k.jump * 0.6f : 0, k.step * 0.72f}, k.knee, k.pitch, k.yaw, 0};
        s.leg[stands].yaw = k.lean.y * 0.75f + whole, s.leg[stands].pitch = 0;
        s.arm[LEFT].hand = {0.20f, 1.34f, 0.20f}, s.arm[RIGHT].hand = {-0.37f, 1.12f, 0.11f};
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
    const Vec3 forearm = inverse(pose.turn[rig_bone("Spine2")]) * (pose.at[rig_bone(name + "Hand")] - pose.at[rig_bone(name + "ForeArm")]);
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
    m.key(0, guard()).key(0.26f, cocked(BODY, RIGHT), [](Stance& s) { s.arm[RIGHT].hand = {-0.22f, 1.10f, 0.02f},
        s.arm[RIGHT].fingers = {0, 0, 1}; });
    m.key(0.53f, landed(BODY, RIGHT), [](Stance& s) { s.arm[RIGHT].palm = {1, -0.3f, 0}; }).hits();
    m.key(0.70f).key(1.13f, guard()).key(1.3f);
    return clip_of("mx_knife_stab", m);
}

Clip headbutt() {
    Motion m;
    m.key(0, guard()).key(0.50f, guard());
    m.key(0.72f, [](Stance& s) {    // takes hold, leans back
        s.hips.z = -0.06f, s.chest = {-14, 12, 0}, s.head = {-26, 0, 0}, s.looks = 0.3f;
        for (int side : {LEFT, RIGHT}) s.arm[side].hand = {side == LEFT ? 0.17f : -0.17f, 1.42f, 0.42f},
            s.arm[side].fingers = {0, 0.3f, 1};
    });
    m.key(0.90f, [](Stance& s) {
        s.hips = {0, 0.88f, 0.14f}, s.chest = {30, 16, 0}, s.head = {26, 0, 0}, s.leg[RIGHT].pitch = -34;
        for (Stance::Arm& arm : s.arm) arm.hand.z = 0.26f;
    }).hits();
    m.key(1.02f).key(1.40f, guard()).key(1.55f);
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
        s.hips = {0, 1.10f, 0.12f}, s.lean = {-40, 0, 0}, s.chest = {-8, 0, 0}, s.looks = 0.2f;
        s.leg[RIGHT] = {{-0.08f, 0.42f, 0.34f}, {0, 0.4f, 1}, -40, 0, 1}, s.leg[LEFT] = {{0.10f, 0.16f, -0.08f}, {0.1f, 0, 1}, -50, 0, 1};
        s.arm[LEFT].hand = {0.42f, 1.50f, 0.10f}, s.arm[RIGHT].hand = {-0.42f, 1.50f, 0.10f};
    });
    m.key(1.03f, [](Stance& s) {
        s.hips = {0, 1.36f, 0.10f}, s.lean.x = -112;
        s.leg[RIGHT] = {{-0.08f, 0.40f, 0.60f}, {0, 0.5f, 1}, -40, 0, 1}, s.leg[LEFT].foot = {0.10f, 0.34f, 0.06f};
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
    clips.push_back(stab());
    clips.push_back(headbutt());
    clips.push_back(block("mx_block", 0.33f, 1.05f, false));
    clips.push_back(block("mx_block_body", 1.05f, 1.75f, true));
    clips.push_back(flip_kick());
    clips.push_back(ground_slam());
    return clips;
}
