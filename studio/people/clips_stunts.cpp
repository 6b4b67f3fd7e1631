/*
 * Builds the acrobatic clips and hands them out as one list. Each builder but the falling loop
 * fills a Motion with timed keys, lets small lambdas shape a Stance at each key, and passes the
 * result to clip_of under the clip's name. A key given Stance() or guard() starts from that pose;
 * a key without one is written as a change to the key before, so the order of keys matters. Turns
 * are added up in lean across the keys, and a full one ends at 360 or -360 rather than 0.
 */
#include "studio/people/clips.h"

// Rolls, flips, vaults and dodges. Hips carry the height and, for most, the way.

namespace {

// Shifts a pose along the ground or up. A leg with flies at 0 has its foot moved by the full
// amount, one with flies at 1 not at all, because the foot figures of airborne poses leave out the
// travel.
void move(Stance& s, Vec3 by) {
    s.hips += by;
    for (Stance::Leg& leg : s.leg) leg.foot += by * (1 - leg.flies);
}

// Rewrites both legs and both arms whole, plus chest.x, head and looks, but leaves hips and lean
// to the caller. A tight of 1 puts the feet at height 0.54 and bends the chest 30; 0.55 gives
// about 0.48 and 16.5.
void tucked(Stance& s, float tight) {    // knees to the chest
    for (int side : {LEFT, RIGHT}) {
        const float x = side == LEFT ? 1 : -1;
        s.leg[side] = {{x * 0.10f, 0.40f + 0.14f * tight, 0.10f + 0.14f * tight}, {x * 0.15f, 0.7f, 1}, -40, 0, 1};
        s.arm[side] = {{x * 0.17f, 1.05f, 0.36f}, {-x * 0.3f, -0.7f, 0.4f}, {-x * 0.2f, 0, -1}, {x, -0.3f, 0}, 0.5f, 0, 0, 0};
    }
    s.chest.x = 30 * tight, s.head = {24 * tight, 0, 0}, s.looks = 0;
}

// Sets hand and fingers only, so palm, elbow and fist stay as the pose had them. The fingers point
// up once the hands are above 1.3 and down otherwise: 1.34 turns them up, 1.25 leaves them down.
void swung(Stance& s, float up, float z) {    // both arms
    for (int side : {LEFT, RIGHT}) s.arm[side].hand = {side == LEFT ? 0.28f : -0.28f, up, z},
        s.arm[side].fingers = {0, up > 1.3f ? 1.0f : -1.0f, 0.2f};
}

Vec3 squat() { return {0, 0.62f, -0.05f}; }

// Forward over one shoulder. `far`: m; `from`, `to`: s of the turn.
Clip roll(const char* name, float from, float to, float far, float tail, float drop) {
    // Turns a share of the roll into clip time, so one set of keys serves both speeds. With from
    // 0.25 and to 1.60, at(0.45) is 0.25 + 1.35 * 0.45, about 0.86 s.
    const auto at = [&](float k) { return lerp(from, to, k); };
    Motion m;
    // The sign of drop only picks the opening: above 0 he arrives with low hips and no lean,
    // otherwise he is already leaning into the roll.
    m.key(0, Stance(), [&](Stance& s) { if (drop > 0) s.hips.y = 0.86f, swung(s, 1.25f, 0.15f); else s.lean.x = 14,
        swung(s, 1.10f, 0.20f); });
    // A roll that starts at once has no time for a crouch, and with from at 0 this key would fall
    // on the same moment as the one above.
    if (from > 0.05f) m.key(from, [&](Stance& s) { s.hips = squat(), s.lean.x = 26, s.chest.x = 22; });
    m.key(at(0.24f), [&](Stance& s) {    // hands reach for the floor
        s.hips = {0, 0.60f, far * 0.24f}, s.lean = {78, 0, 0}, s.chest = {30, 10, 0}, s.head = {34, 0, 0}, s.looks = 0;
        for (int side : {LEFT, RIGHT}) {
            const float x = side == LEFT ? 1 : -1;
            // The hand height is that of an upright body. With the lean at 78 a reach of 1.58,
            // above the head, points ahead and down.
            s.arm[side] = {{x * 0.18f, 1.58f, 0.34f}, {0, 1, 0.1f}, {0, -0.1f, 1}, {x, 0, -0.2f}, 0.1f, 0, 0, 0};
            s.leg[side] = {{x * 0.11f, 0.18f, -0.10f}, {x * 0.1f, 0, 1}, -45, 0, 1};
        }
    });
    // The lean climbs from key to key, 78, 182, 262, 322, 356, 366, so the blend keeps turning the
    // same way. A smaller number for the same attitude would spin him backward.
    m.key(at(0.45f), [&](Stance& s) { tucked(s, 1), s.hips = {0, 0.40f, far * 0.48f}, s.lean = {182, 0, 10}; });
    m.key(at(0.62f), [&](Stance& s) { s.hips = {0, 0.14f, far * 0.66f}, s.lean = {262, 0, 6}; });
    const auto lands = [&](Stance& s) {    // both feet stay where they come down, and the body rises over them
        // These spots are shared by the last four keys; change them here and not in one key, or
        // the planted feet slide. With far at 3 the left foot stands at 3.10 and the right at
        // 2.88.
        s.leg[LEFT].foot = {0.12f, ANKLE, far + 0.10f}, s.leg[RIGHT].foot = {-0.12f, ANKLE, far - 0.12f};
    };
    // Starting again from Stance() drops the tuck and its airborne legs, so the lean has to be
    // written out in full here.
    m.key(at(0.71f), Stance(), [&](Stance& s) {    // his feet carry him before he rises
        lands(s), s.hips = {0, 0.24f, far * 0.78f}, s.lean = {322, 0, 2}, s.chest = {34, 0, 0}, swung(s, 1.00f, 0.42f);
    });
    m.key(at(0.80f), Stance(), [&](Stance& s) {
        lands(s), s.hips = {0, 0.46f, far * 0.86f}, s.lean = {356, 0, 0}, s.chest = {26, 0, 0}, swung(s, 1.10f, 0.36f);
        s.leg[RIGHT].pitch = -20;
    });
    m.key(at(1), Stance(), [&](Stance& s) { lands(s), s.hips = {0, 0.90f, far}, s.lean = {366, 0, 0}, s.chest.x = 6, s.leg[RIGHT].pitch = -12; });
    // Ends upright at 360, six degrees back from the slight overshoot at 366. Writing 0 would look
    // the same standing but unroll the whole turn on the way there.
    m.key(at(1) + tail, Stance(), [&](Stance& s) { lands(s), s.hips = {0, 0.935f, far}, s.lean.x = 360; });
    return clip_of(name, m);
}

// A somersault: `over` +1 forward, -1 backward; or sideways over the right side.
struct Flip { const char* clip; float from, to, length; float over; bool sideways; float way, high; };
// A row needs its length beyond to + 0.38, when the last recovery key falls: the back flip
// recovers at 2.43 and ends at 2.60. For a sideways row the turn does not read over, and a
// negative way goes to the right.
const Flip FLIPS[] = {
    {"x_pk_back_flip_mx",  0.75f, 2.05f, 2.60f, -1, false, -1.1f, 1.42f},
    {"x_pk_front_flip_mx", 0.20f, 1.25f, 1.80f,  1, false,  1.7f, 1.40f},
    {"x_aerial_evade",     0.95f, 2.30f, 3.05f,  1, true,  -1.8f, 1.22f},
};

Clip flip(const Flip& f) {
    const auto at = [&](float k) { return lerp(f.from, f.to, k); };
    // Lays the travel on x for a sideways flip and on z otherwise. A high of 0 yields the bare
    // travel, which is how the landing keys pass it to move.
    const auto place = [&](float k, float high) { return f.sideways ? Vec3{f.way * k, high, 0} : Vec3{0, high, f.way * k}; };
    const auto spin = [&](float degrees) { return f.sideways ? Vec3{0, 0, degrees} : Vec3{degrees * f.over, 0, 0}; };
    Motion m;
    m.key(0, Stance());
    // Holds the standing pose until shortly before the crouch. The front flip starts at 0.20,
    // where this would give a time of -0.10, so it goes without.
    if (f.from > 0.5f) m.key(f.from - 0.30f);
    m.key(f.from, [&](Stance& s) { s.hips = squat(), s.lean.x = 20, s.chest.x = 18, swung(s, 0.95f, -0.24f); });
    m.key(at(0.11f), [](Stance& s) { s.hips.y += 0.08f, s.lean.x = 10, swung(s, 1.34f, 0.50f); });    // the arms lead
    // Only the pitch of the legs changes here, so the feet stay at the take-off point while the
    // hips already move off by 12% of the way.
    m.key(at(0.24f), [&](Stance& s) {
        s.hips = place(0.12f, 1.06f), s.lean = spin(24), s.chest = {-8, 0, 0}, s.looks = 0.3f, swung(s, 1.82f, 0.10f);
        for (Stance::Leg& leg : s.leg) leg.pitch = -48;
    });
    // tucked leaves hips and lean alone, so both are set beside it. For the back flip this key
    // gives a lean of -132 at about 1.35 s, at the full height of 1.42.
    m.key(at(0.46f), [&](Stance& s) { tucked(s, f.sideways ? 0.55f : 1.0f), s.hips = place(0.42f, f.high), s.lean = spin(132); });
    m.key(at(0.64f), [&](Stance& s) { s.hips = place(0.66f, f.high - 0.10f), s.lean = spin(236); });
    m.key(at(0.82f), Stance(), [&](Stance& s) {
        s.hips = place(0.90f, 0.98f), s.lean = spin(326), s.looks = 0.4f, swung(s, 1.35f, 0.30f);
        // The feet come without the travel because these legs are still in the air; the landing
        // key below starts afresh and moves planted feet by the whole way.
        for (int side : {LEFT, RIGHT}) s.leg[side] = {{side == LEFT ? 0.14f : -0.14f, 0.20f, 0.06f}, {0, 0.2f, 1}, -30, 0, 1};
    });
    // move must come before the hip height is set, since it adds to the hips. The 22 is added
    // after the turn and so bends him forward whichever way he spun: a back flip lands at -360 +
    // 22 = -338.
    m.key(at(1), Stance(), [&](Stance& s) { move(s, place(1, 0)), s.hips.y = 0.64f, s.lean = spin(360) + Vec3{22, 0, 0},
        s.chest.x = 20, swung(s, 1.05f, 0.34f); }).hits();
    m.key(at(1) + 0.38f, Stance(), [&](Stance& s) { move(s, place(1, 0)), s.lean = spin(360); }).key(f.length);
    return clip_of(f.clip, m);
}

Clip dive_roll() {
    Motion m;
    m.key(0, Stance()).key(0.50f).key(0.80f, [](Stance& s) { s.hips = squat(), s.lean.x = 24, s.chest.x = 16, swung(s, 0.98f, -0.22f); });
    m.key(0.95f, [](Stance& s) { s.hips = {0, 0.74f, 0.12f}, s.lean.x = 38, swung(s, 1.34f, 0.48f); });
    m.key(1.15f, [](Stance& s) {    // stretched out in the air
        // The hands at 1.92 are overhead in the body's own terms, so with the lean at 74 they
        // stretch out in front of him.
        s.hips = {0, 1.02f, 0.60f}, s.lean = {74, 0, 0}, s.chest = {-8, 0, 0}, s.head = {-20, 0, 0}, s.looks = 0, swung(s, 1.92f, 0.12f);
        for (int side : {LEFT, RIGHT}) s.leg[side] = {{side == LEFT ? 0.09f : -0.09f, 0.10f, -0.03f}, {0, 0, 1}, -62, 0, 1};
    });
    // The legs are not touched, so they stay stretched from the key before while the body tips
    // over and the hands turn to meet the floor.
    m.key(1.55f, [](Stance& s) {
        s.hips = {0, 0.76f, 1.50f}, s.lean.x = 134, s.chest.x = 14, s.head.x = 34;
        for (int side : {LEFT, RIGHT}) s.arm[side].hand = {side == LEFT ? 0.18f : -0.18f, 1.76f, 0.20f},
            s.arm[side].fingers = {0, 1, 0.1f}, s.arm[side].palm = {0, -0.1f, 1};
    });
    m.key(1.85f, [](Stance& s) { tucked(s, 1), s.hips = {0, 0.34f, 2.00f}, s.lean.x = 212; });
    m.key(2.10f, [](Stance& s) { s.hips = {0, 0.14f, 2.45f}, s.lean.x = 282; });
    // Both keys that bring him up use these spots, so the feet hold still while the hips pass from
    // 2.70 to 2.95.
    const auto lands = [](Stance& s) { s.leg[LEFT].foot = {0.14f, ANKLE, 3.14f}, s.leg[RIGHT].foot = {-0.13f, ANKLE, 2.92f}; };
    m.key(2.27f, Stance(), [&](Stance& s) {    // his feet carry him before he rises
        lands(s), s.hips = {0, 0.24f, 2.70f}, s.lean.x = 322, s.chest.x = 34, swung(s, 1.00f, 0.42f);
    });
    m.key(2.45f, Stance(), [&](Stance& s) {
        lands(s), s.hips = {0, 0.46f, 2.95f}, s.lean.x = 362, s.chest.x = 26, swung(s, 1.10f, 0.34f), s.leg[RIGHT].pitch = -34;
    });
    m.key(2.95f, Stance(), [](Stance& s) { s.lean.x = 360, move(s, {0, 0, 3.2f}); }).key(3.40f);
    return clip_of("x_pk_dive_roll_mx", m);
}

// A hop out of the way: `way` x to the left, z ahead.
Clip dodge(const char* name, Vec3 way, float length) {
    const float x = way.x, z = way.z;
    // Blends the hands from a close hold at 0 to a wide one at 1: 0.30 to 0.46 out, 1.22 to 1.28
    // up, and 0.24 to 0.14 ahead.
    const auto arms_out = [&](Stance& s, float far) {
        for (int side : {LEFT, RIGHT}) {
            const float out = side == LEFT ? 1 : -1;
            s.arm[side] = {{out * (0.30f + 0.16f * far), 1.22f + 0.06f * far, 0.24f - 0.10f * far}, {out * 0.5f, 0.1f, 0.8f}, {-out * 0.4f, -1, 0.2f},
                {out, -0.7f, -0.4f}, 0.45f, 0, 0, 4};
        }
    };
    Motion m;
    m.key(0, guard());
    m.key(0.14f, [&](Stance& s) {    // loads the legs and leans into it
        // The changes are relative to guard() from the key before. For a way of 1.7 to the left
        // the hips shift 0.068 and lean.z drops by 15.3; the landing key tilts the other way, by
        // 13.6, as he brakes.
        s.hips += Vec3{x * 0.04f, -0.16f, z * 0.04f}, s.lean.z -= x * 9, s.lean.x += z * 9, s.chest.x += 12, arms_out(s, 0);
    });
    m.key(0.33f, [&](Stance& s) {    // stretched, the chest trails
        s.hips = {x * 0.48f, 0.97f, z * 0.48f}, s.lean = {z * 12, -18, -x * 13}, s.chest = {10 - z * 5, 6, x * 8}, arms_out(s, 1);
        for (int side : {LEFT, RIGHT}) {
            Stance::Leg& leg = s.leg[side];
            // The foot on the side he goes to travels further and higher. To the left the left
            // foot leads; with x at 0, as in the backward hop, the test makes the right foot lead.
            const bool leads = (side == LEFT) == (x > 0);
            // Measured from a fresh guard() rather than the current pose, so the offset is not
            // stacked on earlier changes. At 1.7 the leading foot is 1.05 along and the other
            // 0.58.
            leg.foot = guard().leg[side].foot + way * (leads ? 0.62f : 0.34f) + Vec3{0, leads ? 0.16f : 0.10f, 0}, leg.pitch = -28;
        }
    });
    m.key(0.55f, guard(), [&](Stance& s) {    // down on bent legs, the weight runs out
        move(s, way * 0.95f), s.hips += Vec3{x * 0.04f, -0.20f, z * 0.05f}, s.lean.z += x * 8, s.lean.x -= z * 9, s.chest.x += 16, arms_out(s, 0.4f);
    }).hits();
    // Guard again, now at the full way. The clip's length must lie after 0.92; whatever is left is
    // a pause in guard, 0.13 s for the side hops and 1.03 s for the backward one.
    m.key(0.92f, guard(), [&](Stance& s) { move(s, way); });
    m.key(length);
    return clip_of(name, m);
}

Clip slide() {    // on one thigh, the other leg ahead
    Motion m;
    m.key(0, Stance(), [](Stance& s) { s.lean.x = 10; }).key(0.10f);
    // The hips stay within about 0.12 of the start through the whole slide, so the clip itself
    // carries no distance along the ground.
    const auto low = [](Stance& s) {
        s.hips = {0, 0.22f, -0.12f}, s.lean = {-44, 18, 10}, s.chest = {30, -8, 0}, s.head = {0, 0, 0}, s.looks = 0.8f;
        s.leg[LEFT] = {{0.10f, 0.16f, 0.66f}, {0.2f, 1, 0.3f}, 32, 6, 0};
        s.leg[RIGHT] = {{-0.10f, 0.13f, 0.18f}, {-1, 0.35f, 0.8f}, -40, 50, 0};
        s.arm[RIGHT] = {{-0.40f, 0.11f, -0.34f}, {-0.5f, 0, -0.6f}, {0, -1, 0}, {-0.4f, 0.6f, -1}, 0.05f, 0, 1, 0};
        s.arm[LEFT] = {{0.34f, 1.22f, 0.34f}, {0.2f, 0.3f, 1}, {-0.5f, -0.7f, 0}, {0.9f, -0.5f, 0}, 0.2f, 0, 0, 0};
    };
    // The low pose drifts by six degrees and a centimetre over this stretch, which keeps the long
    // hold from looking frozen.
    m.key(0.42f, low).key(1.00f, [](Stance& s) { s.lean.x = -38, s.hips.y = 0.23f; });
    // Both legs are replaced whole to bring the feet back under him; the left arm is not named and
    // keeps its place from the low pose.
    m.key(1.25f, [](Stance& s) {
        s.hips = {0, 0.52f, 0.02f}, s.lean = {14, 8, 0}, s.chest = {22, 0, 0};
        s.leg[LEFT] = {{0.13f, ANKLE, 0.26f}, {0.3f, 0.2f, 1}, 0, 8, 0},
            s.leg[RIGHT] = {{-0.13f, 0.11f, -0.24f}, {-0.2f, 0, 1}, -50, -8, 0};
        s.arm[RIGHT] = {{-0.30f, 1.02f, 0.20f}, {0, -0.6f, 0.7f}, {1, 0, 0}, {-0.8f, 0, -1}, 0.3f, 0, 0, 0};
    });
    m.key(1.50f, Stance()).key(1.60f);
    return clip_of("mx_slide", m);
}

Clip vault() {    // a hand on the wall, the legs swing over to the left; the code moves the body
    Motion m;
    m.key(0, Stance(), [](Stance& s) { s.lean.x = 8; }).key(0.30f);
    m.key(0.50f, [](Stance& s) { s.hips = {0, 0.80f, 0}, s.lean.x = 20, s.chest.x = 12,
        s.arm[RIGHT].hand = {-0.22f, 1.15f, 0.42f}, s.arm[RIGHT].fingers = {0, 0, 1}, s.arm[RIGHT].palm = {0, -1, 0}; });
    // The right hand goes from 0.42 ahead to 0.10 and then -0.16 behind while the hips stay at z
    // 0. As the body is carried forward, that backward path keeps the hand near one place on the
    // wall.
    m.key(0.78f, [](Stance& s) {
        s.hips = {0.14f, 1.20f, 0}, s.lean = {16, 10, 46}, s.chest = {12, -8, -20}, s.head = {0, 0, 0}, s.looks = 0.8f;
        s.arm[RIGHT] = {{-0.20f, 0.98f, 0.10f}, {0, 0, 1}, {0, -1, 0}, {-0.7f, 0, -1}, 0.1f, 0, 1, 4};
        s.arm[LEFT].hand = {0.46f, 1.42f, 0.16f};
        s.leg[LEFT] = {{0.12f, 0.34f, 0.34f}, {0.2f, 0.6f, 1}, -30, 0, 1},
            s.leg[RIGHT] = {{-0.02f, 0.44f, 0.26f}, {0, 0.6f, 1}, -40, 0, 1};
    });
    m.key(1.08f, [](Stance& s) {
        s.hips = {0.06f, 1.14f, 0}, s.lean = {4, 4, 16}, s.chest = {12, -2, -6};
        s.arm[RIGHT].hand = {-0.26f, 0.98f, -0.16f};
        s.leg[LEFT] = {{0.13f, 0.26f, 0.22f}, {0.1f, 0.3f, 1}, -10, 0, 1},
            s.leg[RIGHT] = {{-0.11f, 0.32f, 0.06f}, {0, 0.4f, 1}, -30, 0, 1};
    });
    m.key(1.38f, Stance(), [](Stance& s) { s.hips.y = 0.72f, s.lean.x = 20, s.chest.x = 14, swung(s, 1.05f, 0.28f),
        s.leg[LEFT].foot.z = 0.20f, s.leg[RIGHT].foot.z = -0.14f, s.leg[RIGHT].pitch = -24; }).hits();
    m.key(1.70f, Stance()).key(1.80f);
    return clip_of("mx_vault", m);
}

// Braking after a run. All the way lies before 0.12 s, when both feet are flat; then only chest, arms and head settle.
Clip run_to_stop() {
    Motion m;
    // Both feet get their final spots here, and the first two keys use it, so the feet do not
    // slide. Call it before any change to hips, lean or chest, which it overwrites.
    const auto brakes = [](Stance& s) {
        s.hips = {0, 0.885f, 0.26f}, s.lean = {-2, 0, 0}, s.chest = {2, 0, 0};
        s.leg[LEFT] = {{0.115f, ANKLE, 0.46f}, {0.14f, 0, 1}, 0, 8, 0},
            s.leg[RIGHT] = {{-0.120f, ANKLE, 0.10f}, {-0.18f, 0, 1}, 0, -12, 0};
    };
    m.key(0, Stance(), [&](Stance& s) {
        brakes(s), s.hips.z = 0, s.lean.x = 2, s.chest.x = 4;
        s.arm[LEFT].hand = {0.28f, 1.12f, -0.12f}, s.arm[RIGHT].hand = {-0.24f, 1.22f, 0.32f}, s.arm[RIGHT].fingers = {0, 0.4f, 1};
    });
    m.key(0.12f, [&](Stance& s) { brakes(s), s.arm[LEFT].hand = {0.32f, 1.08f, 0.06f},
        s.arm[RIGHT].hand = {-0.30f, 1.12f, 0.24f}; }).hits();
    m.key(0.34f, [](Stance& s) { s.chest.x = 6, s.head.x = 6, s.arm[LEFT].hand = {0.33f, 1.02f, 0.24f},
        s.arm[RIGHT].hand = {-0.33f, 1.00f, 0.22f}; });
    // Only the arms return to the plain stance. Starting this key from Stance() would also pull
    // hips and feet back from where he stopped.
    m.key(0.95f, [](Stance& s) { s.chest.x = 1, s.head.x = 0, s.arm[LEFT] = Stance().arm[LEFT],
        s.arm[RIGHT] = Stance().arm[RIGHT]; }).key(1.10f);
    // Replaces the keyed hips.z with a cubic that starts at SPEED and arrives at WAY with no speed
    // left; at 0.06 s it gives 0.0525 + 0.13, about 0.18. WAY and DOWN must match the hips in
    // brakes and the 0.12 key. After that k stays at 1 and the hips at 0.26. It captures nothing,
    // so it can outlive this function.
    m.alive = [](Stance& s, float time) {    // in at a run, at rest when the second foot is down
        constexpr float SPEED = 3.5f, WAY = 0.26f, DOWN = 0.12f;
        const float k = std::min(time / DOWN, 1.0f);
        s.hips.z = (k * k * k - 2 * k * k + k) * SPEED * DOWN + (3 * k * k - 2 * k * k * k) * WAY;
    };
    return clip_of("mx_run_to_stop", m);
}

// Keys sit at fixed shares of the length, so a 0.90 s jump crouches at 0.216 and peaks at 0.45,
// with the hips at 0.96 + high. Runs changes only the opening lean, and neither jump moves forward
// in the clip.
Clip jump(const char* name, float length, float high, bool runs) {
    Motion m;
    m.key(0, Stance(), [&](Stance& s) { s.lean.x = runs ? 12.0f : 0.0f; });
    m.key(length * 0.24f, [](Stance& s) { s.hips = squat(), s.lean.x = 18, s.chest.x = 14, swung(s, 0.98f, -0.20f); });
    m.key(length * 0.50f, [&](Stance& s) {
        s.hips = {0, 0.96f + high, 0}, s.lean.x = 6, s.chest.x = 0, swung(s, 1.62f, 0.24f);
        s.leg[LEFT] = {{0.12f, 0.36f, 0.18f}, {0.1f, 0.5f, 1}, -30, 0, 1},
            s.leg[RIGHT] = {{-0.12f, 0.22f, -0.16f}, {0, 0.1f, 1}, -45, 0, 1};
    });
    m.key(length * 0.76f, Stance(), [](Stance& s) { s.hips.y = 0.68f, s.lean.x = 18, s.chest.x = 14, swung(s, 1.05f, 0.28f); }).hits();
    m.key(length, Stance());
    return clip_of(name, m);
}

// Computes the pose straight from the time instead of from keys. Every swing runs a whole number
// of turns per ROUND, so the pose at 1.2 s equals the one at 0 and the loop has no seam.
Clip falling() {    // through the air, limbs rowing
    constexpr float ROUND = 1.2f;
    return clip_of("fall_idle", ROUND, true, [](float time) {
        const float phase = 2 * PI * time / ROUND;
        Stance s;
        s.hips.y = 0.96f, s.lean = {10 + 4 * std::sin(phase), 0, 4 * std::cos(phase)}, s.chest = {6, 6 * std::sin(phase), 0}, s.head = {14, 0, 0};
        for (int side : {LEFT, RIGHT}) {
            // The two sides run half a turn apart: when one hand is at its top, 1.58, the other is
            // at its lowest, 1.30.
            const float x = side == LEFT ? 1.0f : -1.0f, own = phase + PI * side;
            s.arm[side].hand = {x * 0.56f, 1.44f + 0.14f * std::sin(own), 0.10f + 0.14f * std::cos(own)};
            s.arm[side].fingers = {x, 0.2f, 0.2f}, s.arm[side].palm = {0, -1, 0.2f}, s.arm[side].elbow = {x * 0.3f, -0.6f, -1}, s.arm[side].fist = 0.15f;
            s.leg[side] = {{x * 0.14f, 0.26f + 0.06f * std::sin(own), -0.06f - 0.16f * std::cos(own)}, {x * 0.2f, 0.2f, 1}, -30, 0, 1};
        }
        return s;
    });
}

Clip landing() {
    Motion m;
    m.key(0, Stance(), [](Stance& s) { s.hips.y = 0.95f, s.chest.x = 8, swung(s, 1.35f, 0.16f); });
    m.key(0.16f, [](Stance& s) { s.hips = squat(), s.lean.x = 24, s.chest.x = 22, s.head.x = -8, swung(s, 0.95f, 0.30f); }).hits();
    // The hips sink a little further, from 0.62 to 0.59, after the impact before he slowly stands
    // up, so the landing gives instead of stopping dead.
    m.key(0.36f, [](Stance& s) { s.hips.y -= 0.03f; }).key(0.95f, Stance());
    return clip_of("fall_land", m);
}

}  // namespace

std::vector<Clip> stunt_clips() {
    std::vector<Clip> clips;
    clips.push_back(roll("mx_land_roll", 0.25f, 1.60f, 3.0f, 0.15f, 1));
    clips.push_back(roll("x_sprint_roll", 0.00f, 1.30f, 3.0f, 0.20f, 0));
    // A new row in FLIPS becomes a clip without a change here.
    for (const Flip& row : FLIPS) clips.push_back(flip(row));
    clips.push_back(dive_roll());
    clips.push_back(dodge("x_dodge_left", {1.7f, 0, 0}, 1.05f));
    clips.push_back(dodge("x_dodge_right", {-1.7f, 0, 0}, 1.05f));
    clips.push_back(dodge("x_dodge_back", {0, 0, -1.8f}, 1.95f));
    clips.push_back(slide());
    clips.push_back(vault());
    clips.push_back(run_to_stop());
    clips.push_back(falling());
    clips.push_back(landing());
    clips.push_back(jump("mx_run_jump", 0.90f, 0.40f, true));
    clips.push_back(jump("mx_jump_up", 1.10f, 0.45f, false));
    return clips;
}
