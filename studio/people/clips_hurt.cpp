/*
 * Builds the clips of people being hit, partly from rows of numbers and partly from motions set by
 * hand. A row of FLINCHES or FALLS goes through flinch() or fall(), which fit one sequence of keys
 * to its numbers; stagger() does the same with its arguments and leaves the footwork to
 * steps_back(), which adds keys to the same Motion. A key given a stance starts from that stance,
 * and a key with only a function goes on from the pose of the key before it, so the order of keys
 * matters. Times are in seconds, and backward is negative z. hurt_clips() runs it all.
 */
#include "studio/people/clips.h"

// What blows, bullets and bumpers do to people: flinches, staggers, falls, deaths.

namespace {

// A flinch is over before one has seen it: chest and head are thrown, the hips give a little, the hands go to the place.
struct Flinch {
    const char* clip;
    float peak, length;
    Vec3 chest, head, hips;      // thrown that far: degrees, degrees, m
    Vec3 hand;                   // where the right hand goes to; 0: nowhere
    // Starts and ends in guard() when set, in at_ease() otherwise.
    bool fights = false;
};
// Chest, head and hips are added to the starting stance, so a zero leaves that part as it was. An
// empty hand has length 0 and skips the reach. mx_hit_kidney has the only hand with a negative z,
// which flinch() treats as a reach behind the body.
const Flinch FLINCHES[] = {
    {"mx_hit_react",     0.12f, 1.6f, {-16, 8, 0},    {-18, 6, 4},   {0, -0.02f, -0.05f}, {}},
    {"mx_hit_back",      0.10f, 1.6f, {15, -6, 0},    {-20, 0, 0},   {0, -0.02f, 0.05f},  {}},
    {"mx_hit_face",      0.16f, 1.5f, {-10, -22, 4},  {-14, -42, 8}, {0, -0.02f, -0.04f}, {-0.06f, 1.60f, 0.15f}, true},
    {"mx_hit_head",      0.16f, 1.5f, {-6, 14, -8},   {6, 34, -22},  {0, -0.03f, -0.03f}, {-0.13f, 1.64f, 0.08f}, true},
    {"mx_hit_kidney",    0.18f, 1.7f, {-14, -16, 14}, {-16, 0, 6},   {0.02f, -0.05f, 0.03f}, {-0.235f, 1.09f, -0.005f}, true},
    {"mx_hit_light",     0.12f, 1.4f, {-7, 10, 0},    {-6, 12, 0},   {0, -0.01f, -0.02f}, {}, true},
    {"mx_hit_stomach",   0.18f, 1.8f, {38, 0, 0},     {12, 0, 0},    {0, -0.09f, -0.10f}, {-0.05f, 1.10f, 0.20f}, true},
    {"hit_body_light",   0.12f, 1.4f, {-8, -12, 0},   {-8, -8, 0},   {0, -0.01f, -0.03f}, {}},
    {"hit_body_heavy",   0.18f, 1.6f, {26, 14, 0},    {10, 0, 0},    {0, -0.07f, -0.09f}, {-0.08f, 1.18f, 0.18f}},
    {"hit_head_light_c", 0.14f, 1.4f, {-8, 0, 0},     {-30, 0, 0},   {0, -0.01f, -0.03f}, {}},
    {"rifle_hit",        0.14f, 1.4f, {-14, 12, -4},  {-12, 8, 0},   {0, -0.03f, -0.06f}, {}},
    {"pistol_hit",       0.14f, 1.4f, {-10, -16, 4},  {-10, -10, 0}, {0, -0.02f, -0.04f}, {}},
};

Clip flinch(const Flinch& f) {
    const Stance start = f.fights ? guard() : at_ease();
    Motion m;
    m.key(0, start);
    m.key(f.peak, start, [&](Stance& s) {
        s.chest += f.chest, s.head += f.head, s.hips += f.hips, s.looks = 0.35f;
        for (int side : {LEFT, RIGHT}) s.arm[side].hand += Vec3{side == LEFT ? 0.05f : -0.05f, 0.06f, 0.05f}, s.arm[side].shrug = 8;
    }).hits();
    // s still holds the pose of the peak, and each part falls back by its own share: a chest
    // thrown by -16 keeps -11.2, the head keeps 55% and the hips 80%. The right hand gets to its
    // place only now, 0.22 s after the blow.
    m.key(f.peak + 0.22f, [&](Stance& s) {
        s.chest = lerp(start.chest, s.chest, 0.70f), s.head = lerp(start.head, s.head, 0.55f), s.hips = lerp(start.hips, s.hips, 0.8f);
        if (length(f.hand) > 0) s.arm[RIGHT] = {f.hand, {0.6f, 0.5f, 0.2f}, {0.4f, 0, -1}, s.arm[RIGHT].elbow, 0.2f, 0, 0, 8};
        // For a place behind him the fingers, palm and elbow are turned round, so this has to come
        // after the line above, which sets them for a place in front.
        if (f.hand.z < 0) s.arm[RIGHT].fingers = {0.3f, -0.45f, 0.85f}, s.arm[RIGHT].palm = {1, -0.2f, -0.2f}, s.arm[RIGHT].elbow = {-1, 0, -0.55f};
    });
    // At 45% of the time from the peak to the end, 0.79 s for mx_hit_react. This has to fall after
    // peak + 0.22, so a row's length must exceed its peak by about 0.49 s. The chest keeps 45% of
    // the 70% left to it: -16 is down to about -5.
    m.key(lerp(f.peak, f.length, 0.45f), [&](Stance& s) { s.chest = lerp(start.chest, s.chest, 0.45f), s.head.x += 6, s.looks = 0.8f; });
    m.key(f.length, start);
    return clip_of(f.clip, m);
}

// Steps that catch a blow: `way` m backward in all, in so many steps.
void steps_back(Motion& m, float from, float to, float way, int steps, const Stance& upper) {
    for (int i = 1; i <= steps; ++i) {
        const float z = -way * i / steps, time = lerp(from, to, float(i) / steps);
        const Side moves = i % 2 ? RIGHT : LEFT, stays = i % 2 ? LEFT : RIGHT;
        // The foot is up 45% of a step before it lands. In the first step that is 55% of a step
        // after `from`, which keeps this key later than the one stagger() sets 0.05 s after
        // `from`.
        m.key(time - (to - from) / steps * 0.45f, [&](Stance& s) {
            s.leg[moves].foot.y = ANKLE + 0.09f, s.leg[moves].foot.z = z - 0.04f, s.leg[moves].pitch = -14, s.hips.y = 0.895f;
        });
        m.key(time, [&](Stance& s) {
            // The trunk comes back in equal shares and arrives with the last step: a chest thrown
            // to -20 is at -12, -4 and 4 over three steps. float(i) is needed, as whole numbers
            // would give 0 until the last step.
            s.chest = lerp(upper.chest, Vec3{4, 0, 0}, float(i) / steps), s.head = lerp(upper.head, Vec3{}, float(i) / steps);
            s.hips = {0, 0.875f, z + 0.06f}, s.lean.x = -6 + 10.0f * i / steps;
            s.leg[moves].foot = {moves == LEFT ? 0.12f : -0.12f, ANKLE, z - 0.13f}, s.leg[moves].pitch = -10;
            s.leg[stays].pitch = 8;
            for (int side : {LEFT, RIGHT}) {     // rows for balance: the arm over the lifted foot goes up
                // `still` calms the arms: the raised hand reaches 1.30 m at the first of three
                // steps but 1.13 m at the last, and both hands come closer to the body.
                const float x = side == LEFT ? 1 : -1, up = side == moves ? 1.0f : 0.0f, still = float(i) / steps;
                s.arm[side] = {{x * lerp(0.46f, 0.34f, still), lerp(1.02f, 1.38f, up * (1 - 0.7f * still)), 0.14f + 0.10f * up}, {x * 0.6f, -0.15f, 0.75f},
                    {-x * 0.1f, -1, 0}, {x, -0.6f, -0.5f}, 0.25f, 0, 0, 6 * up};
            }
        });
    }
}

Clip stagger(const char* name, float hit, float length, float way, int steps, Vec3 chest, Vec3 head) {
    // Carries the thrown chest and head to steps_back(), which eases away from them.
    Stance thrown = at_ease();
    thrown.chest = chest, thrown.head = head;
    Motion m;
    m.key(0, guard());
    // Chest and head are set outright here, not added to the guard as in a flinch.
    m.key(hit, guard(), [&](Stance& s) { s.chest = chest, s.head = head, s.looks = 0.3f, s.hips.z = -0.06f, s.lean.x = -8; }).hits();
    m.key(hit + 0.13f, [&](Stance& s) {    // the head whips back, the guard falls apart, the knees give
        s.chest = chest * 0.75f, s.head = Vec3{-head.x * 0.15f, head.y * 0.5f, head.z}, s.hips += Vec3{0, -0.035f, -0.03f};
        for (int side : {LEFT, RIGHT}) s.arm[side].hand = {side == LEFT ? 0.34f : -0.40f, side == LEFT ? 1.30f : 1.16f, 0.30f}, s.arm[side].fist = 0.4f,
            s.arm[side].fingers = {side == LEFT ? 0.4f : -0.4f, 0.3f, 0.8f}, s.arm[side].palm = {side == LEFT ? -0.3f : 0.3f, -1, 0.3f};
    });
    // The steps end at 72% of the length; the rest is left for settling into at_ease().
    steps_back(m, hit + 0.08f, length * 0.72f, way, steps, thrown);
    // Hips and both feet are moved back by the same `way` that the steps covered; without this he
    // would slide forward again to where he began. The clip ends that far behind its start.
    m.key(length, at_ease(), [&](Stance& s) { s.hips.z -= way; for (Stance::Leg& leg : s.leg) leg.foot.z -= way; });
    return clip_of(name, m);
}

Clip stun() {    // sways on the spot, seeing stars
    Motion m;
    m.key(0, guard(), [](Stance& s) { s.chest = {-6, 0, 8}, s.head = {-12, 10, 16}, s.looks = 0.2f; });
    // The sideways hips and the tilt of chest and head change sign at the next key, which makes
    // the sway. The hands sink 0.22 m and stay down until the guard at 1.2 s.
    m.key(0.35f, [](Stance& s) { s.hips = {0.05f, 0.87f, -0.05f}, s.chest = {12, 8, -10},
        s.head = {18, -10, -18}; for (Stance::Arm& a : s.arm) a.hand.y -= 0.22f, a.fist = 0.4f; });
    m.key(0.75f, [](Stance& s) { s.hips = {-0.05f, 0.86f, 0}, s.chest = {10, -8, 9}, s.head = {20, 8, 14}; });
    m.key(1.2f, guard());
    return clip_of("x_stun", m);
}

// A fall: thrown, knees give way, the body meets the floor, bounces, lies.
struct Fall {
    const char* clip;
    bool face;                   // ends on the face
    float down, length;          // s: on the floor; of the clip
    float way;                   // m that the hips travel; backward when it ends on the back
    // Dealt out by fall() as 12% at the blow, 55% on the way down and all of it on the floor.
    float twist = 0;             // degrees of turn while falling: to the side
    // Above 0.6 the legs are put on their knees on the way down.
    float buckle = 0.5f;         // 1: sinks to the knees first; 0: like a felled tree
    // Above 0.05 both legs leave the floor, and this is asked before the knees.
    float up = 0;                // m: thrown into the air
    // 0: as on_face() or on_back() gives it; 1: an arm over the head, legs crossed; 2: a hand on
    // the wound, a knee up; 9: on_back(), whatever `face` says.
    int pose = 0;                // how it lies
};
const Fall FALLS[] = {
    {"x_knockdown_fwd",      true,  0.78f, 2.20f, 0.70f,   0, 0.40f, 0,     0},
    {"mx_knockdown",         true,  0.90f, 2.40f, 0.60f,  30, 0.70f, 0,     0},
    {"mx_stumble",           false, 0.95f, 2.50f, 0.95f,  10, 0.10f, 0,     9},
    {"mx_sweep_fall",        false, 0.62f, 2.10f, 0.20f,   0, 0.00f, 0.10f, 9},
    {"death_rifle_front",    false, 0.80f, 4.00f, 0.75f,  12, 0.20f, 0,     1},
    {"death_shot_back",      false, 0.90f, 4.00f, 0.60f, -16, 0.55f, 0,     2},
    {"death_fall_forward",   true,  0.86f, 4.00f, 0.62f,   0, 0.85f, 0,     0},
    {"death_headshot_front", false, 0.66f, 4.00f, 0.70f,   0, 0.00f, 0,     0},
    {"death_flying_back",    false, 0.78f, 4.00f, 2.00f,   0, 0.00f, 0.30f, 1},
    {"pistol_death",         false, 1.10f, 4.00f, 0.45f,  30, 0.95f, 0,     2},
    {"hit_by_car",           true,  0.95f, 4.00f, 2.40f, 200, 0.00f, 0.70f, 1},
    {"mx_death_back",        false, 0.85f, 4.00f, 0.70f,  -8, 0.30f, 0,     1},
    {"mx_death_front",       false, 0.78f, 4.00f, 0.50f,  20, 0.80f, 0,     2},
    {"mx_death_left",        false, 0.90f, 4.00f, 0.60f, -70, 0.45f, 0,     1},
    {"mx_death_dying",       false, 0.86f, 4.50f, 0.35f,  24, 1.00f, 0,     2},
    {"mx_death_forward",     true,  0.85f, 4.00f, 0.70f,   0, 0.30f, 0,     0},
    {"mx_death_headshot",    true,  0.66f, 4.00f, 0.80f,  10, 0.00f, 0,     1},
    {"mx_death_right",       true,  0.90f, 4.00f, 0.60f, -60, 0.50f, 0,     1},
    {"mx_death_rifle",       true,  0.95f, 4.00f, 0.55f,  16, 0.90f, 0,     0},
};

Stance lying(const Fall& f) {
    if (f.pose == 9) return on_back();
    Stance s = f.face ? on_face() : on_back();
    if (f.pose == 1) {    // one arm thrown over the head, the legs crossed
        // Mirroring goes first: done after the edits below, it would carry them to the other side.
        s = mirrored(s);
        // The front of the body is down when he lies on his face and up when he lies on his back,
        // so z changes sign with `face`.
        s.arm[RIGHT].hand = {-0.36f, 1.78f, f.face ? 0.07f : -0.08f}, s.arm[RIGHT].fingers = {-0.2f, 1, 0}, s.arm[RIGHT].palm = {0, 0, 1};
        s.leg[LEFT].foot.x = 0.04f, s.leg[LEFT].foot.y = 0.15f;
    }
    if (f.pose == 2) {    // a hand on the wound, one knee up
        s.arm[LEFT].hand = {0.04f, 1.17f, f.face ? 0.06f : 0.16f}, s.arm[LEFT].fingers = {-0.8f, 0.2f, 0}, s.arm[LEFT].palm = {0, 0, -1};
        s.leg[RIGHT].foot = {-0.13f, 0.42f, f.face ? 0.03f : -0.03f};
        if (!f.face) s.leg[RIGHT].knee = {-0.5f, 0.2f, 1};
    }
    return s;
}

Clip fall(const Fall& f) {
    // The sign of what goes with the fall: 1 onto the face, -1 onto the back, so death_flying_back
    // travels to z = -2.00.
    const float ahead = f.face ? 1.0f : -1.0f, way = f.way * ahead, sinks = f.buckle;
    // Adds to lean.y, so a key has to start from a fresh lean before the call, or the shares would
    // pile up. With a twist of -70 the turn is -8.4, then -38.5, then -70 degrees.
    const auto turned = [&](Stance& s, float k) { s.lean.y += f.twist * k; };
    Motion m;
    m.key(0, at_ease());
    m.key(f.down * 0.24f, [&](Stance& s) {    // the blow
        // The more he buckles, the more the chest folds forward. Falling on his back it goes from
        // -18 when stiff to 16 at full buckle, falling on his face from -16 to 10.
        s.chest = {f.face ? 10.0f - 26 * (1 - sinks) : -18.0f + 34 * sinks, 10, 0}, s.head = {f.face ? -14.0f : 12.0f, 8, 6},
            s.looks = 0.2f;
        s.hips = {0, 0.92f - 0.05f * sinks + f.up * 0.4f, way * 0.12f}, s.lean = {8 * ahead, 0, 3};
        s.arm[LEFT].hand += Vec3{0.10f, 0.16f, 0.16f}, s.arm[RIGHT].hand += Vec3{-0.12f, 0.10f, 0.12f};
        turned(s, 0.12f);
    }).hits();
    m.key(f.down * 0.62f, [&](Stance& s) {
        const float knees = sinks;
        // Lower the more he buckles, then raised by `up`. hit_by_car has its hips at 1.36 m here,
        // 1.25 m along, at 0.59 s.
        s.hips = {0, lerp(0.66f, 0.50f, knees) + f.up, way * 0.52f};
        s.lean = {ahead * lerp(48.0f, 16.0f, knees), 0, 5}, s.chest = {f.face ? 16.0f : lerp(4.0f, 26.0f, knees), 4, 0}, s.looks = 0;
        s.arm[LEFT].hand = {0.44f, 1.30f, 0.22f}, s.arm[RIGHT].hand = {-0.40f, 1.20f, 0.26f};
        if (f.face)    // the hands go ahead to break the fall
            for (int side : {LEFT, RIGHT}) s.arm[side].hand = side == LEFT ? Vec3{0.32f, 1.50f, 0.40f} : Vec3{-0.36f, 1.30f, 0.38f},
                s.arm[side].fingers = {0, 0.6f, 0.7f}, s.arm[side].palm = {0, -0.6f, 0.7f}, s.arm[side].elbow = {side == LEFT ? 1.0f : -1.0f, -0.4f, -0.3f};
        for (int side : {LEFT, RIGHT}) {
            Stance::Leg& leg = s.leg[side];
            // Being in the air comes first, so a body thrown up does not kneel whatever its
            // buckle; whoever does neither keeps his feet where they were and only tips them.
            if (f.up > 0.05f) leg = {{side == LEFT ? 0.13f : -0.13f, side == LEFT ? 0.20f : 0.30f, 0.10f * -ahead}, {0, 0, 1}, -35, 0, 1};
            else if (knees > 0.6f) leg = {{side == LEFT ? 0.13f : -0.13f, 0.11f, way * 0.5f - 0.30f}, {0, 0.2f, 1}, -62, 0,
                0};    // on the knees
            else leg.pitch = f.face ? -40.0f : 18.0f;
        }
        turned(s, 0.55f);
        // turned() has turned only the trunk, so the feet are swung by the same 55%, 16.5 degrees
        // for mx_knockdown. The hips' place is taken off before the turn and put back after it, or
        // the feet would swing about the origin instead of about him; s.hips has to be set by
        // then.
        if (knees > 0.6f)                        // whoever kneels turns on his knees
            for (Stance::Leg& leg : s.leg) leg.foot = turn_about(UP, f.twist * 0.55f * PI / 180) * (leg.foot - level(s.hips)) + level(s.hips),
                leg.yaw = f.twist * 0.55f;
    });
    // He touches down at 97% of the way and slides the rest during the bounce.
    const auto lies = [&](Stance& s) { s.hips = {0, 0.130f, way * 0.97f}, turned(s, 1); };
    m.key(f.down, lying(f), lies).hits();
    // The bounce: the hips rise from 0.130 to 0.155 m, and chest and head are jolted. The twist
    // stays in the lean from the key before, so it is not added again.
    m.key(f.down + 0.09f, [&](Stance& s) { s.hips.y = 0.155f, s.hips.z = way, s.chest.x -= 5 * ahead, s.head.x -= 6; });
    // lies() puts z back to 97%, so the full way has to be written after it, or he would slide
    // back.
    m.key(f.down + 0.21f, lying(f), [&](Stance& s) { lies(s), s.hips.z = way; }).hits();
    // No new pose: he lies still until the clip ends. The length has to exceed `down` by more than
    // 0.21 s.
    m.key(f.length);
    return clip_of(f.clip, m);
}

// A kick, or a fist that ends it: the trunk goes first, head, arms and legs are left behind, and he lands on his back.
Clip off_his_feet() {
    // constexpr lets the lambdas without a capture use these.
    constexpr float DOWN = 0.72f, WAY = -0.85f;
    Motion m;
    m.key(0, at_ease(), [](Stance& s) { s.chest.x = 14, s.head.x = 10, s.looks = 0.5f; });    // whatever he did: struck at once
    m.key(1 / 30.0f, [](Stance& s) { s.hips.z = -0.08f, s.chest.x = 22, s.head.x = 14; });
    // The hips are already 0.17 m back while the chest is folded 30 degrees forward. By 0.34 s
    // this has turned over: the lean is at -46 and the chest has opened to 10.
    m.key(0.10f, [](Stance& s) {
        s.hips = {0, 0.93f, -0.17f}, s.lean = {4, 0, 0}, s.chest = {30, 8, 0}, s.head = {16, 10, 4}, s.looks = 0.2f;
        s.arm[LEFT].hand = {0.26f, 1.30f, 0.44f}, s.arm[RIGHT].hand = {-0.30f, 1.22f, 0.42f};
        for (Stance::Arm& arm : s.arm) arm.fingers = {0, 0.1f, 1}, arm.palm = {0, -1, 0}, arm.shrug = 10;
        for (Stance::Leg& leg : s.leg) leg.pitch = 16;
    }).hits();
    m.key(0.34f, [](Stance& s) {
        s.hips = {0, 0.90f, -0.50f}, s.lean = {-46, 6, 4}, s.chest = {10, 6, 0}, s.head = {-16, 0, 0}, s.looks = 0;
        s.arm[LEFT].hand = {0.44f, 1.62f, 0.30f}, s.arm[RIGHT].hand = {-0.46f, 1.46f, 0.36f};
        s.leg[LEFT] = {{0.13f, 0.24f, 0.16f}, {0.1f, 0.2f, 1}, 10, 8, 1}, s.leg[RIGHT] = {{-0.15f, 0.36f, 0.26f}, {-0.2f, 0.3f, 1}, 6, -10, 1};
    });
    const auto lies = [](Stance& s) { s.hips = {0, 0.130f, WAY * 0.97f}; };
    m.key(DOWN, on_back(), [&](Stance& s) {
        lies(s);
        // As the back lands, hands and feet are still in front of their places in on_back(), the
        // feet further than the hands. The next key drops these offsets, so the limbs come down
        // after the trunk.
        s.arm[LEFT].hand.z += 0.10f, s.arm[RIGHT].hand.z += 0.14f;
        s.leg[LEFT].foot += Vec3{0, 0.03f, 0.20f}, s.leg[RIGHT].foot += Vec3{0, 0.05f, 0.30f};
    }).hits();
    m.key(DOWN + 0.09f, on_back(), [](Stance& s) { s.hips = {0, 0.160f, WAY}, s.chest.x += 6, s.head.x += 10; });
    m.key(DOWN + 0.21f, on_back(), [&](Stance& s) { lies(s), s.hips.z = WAY; }).hits();
    m.key(2.60f);
    return clip_of("x_knockdown_back", m);
}

// Struck off the ground: chin and chest go first, and what hangs loose is left behind, below him as he rises and above him as he falls.
Clip into_the_air() {
    Motion m;
    m.key(0, guard(), [](Stance& s) { s.chest.x = -6, s.head.x = -14, s.looks = 0.4f; });
    m.key(0.07f, [](Stance& s) {
        s.hips = {0, 0.96f, -0.02f}, s.chest = {-22, 6, 0}, s.head = {-38, 8, 4}, s.looks = 0;
        s.arm[LEFT].hand = {0.34f, 1.22f, 0.26f}, s.arm[RIGHT].hand = {-0.38f, 1.12f, 0.24f};
        for (Stance::Leg& leg : s.leg) leg.pitch = -24;
        for (Stance::Arm& arm : s.arm) arm.fist = 0.3f, arm.fingers = {0, -0.5f, 0.8f}, arm.palm = {0, -0.8f, -0.5f};
    }).hits();
    // From here on the hips keep their height of 0.945 m: the keys hold neither the climb nor the
    // landing. The limbs tell of the flight instead, the left hand going from 0.98 to 1.34 and
    // then 1.64 m while the lean grows from -18 to -44.
    m.key(0.30f, [](Stance& s) {
        s.hips = {0, 0.945f, -0.09f}, s.lean = {-18, 8, 4}, s.chest = {-26, 8, 0}, s.head = {-26, 6, 6};
        s.arm[LEFT].hand = {0.46f, 0.98f, -0.10f}, s.arm[RIGHT].hand = {-0.42f, 0.90f, -0.04f};
        for (Stance::Arm& arm : s.arm) arm.fingers = {0, -1, 0.1f}, arm.palm = {0, 0, -1};
        s.leg[LEFT] = {{0.11f, 0.14f, -0.04f}, {0.1f, 0.1f, 1}, -42, 6, 1}, s.leg[RIGHT] = {{-0.13f, 0.27f, -0.20f}, {-0.2f, 0.1f, 1}, -50, -8, 1};
    });
    m.key(0.62f, [](Stance& s) {
        s.hips.z = -0.15f, s.lean = {-30, 16, 8}, s.chest = {-18, 10, 4}, s.head = {-20, 0, 8};
        s.arm[LEFT].hand = {0.66f, 1.34f, -0.08f}, s.arm[RIGHT].hand = {-0.64f, 1.22f, 0.06f};
        s.arm[LEFT].fingers = {0.9f, -0.3f, 0.2f}, s.arm[RIGHT].fingers = {-0.9f, -0.4f, 0.2f};
        s.leg[LEFT] = {{0.13f, 0.24f, 0.12f}, {0.1f, 0.2f, 1}, -20, 8, 1}, s.leg[RIGHT] = {{-0.16f, 0.36f, -0.02f}, {-0.3f, 0.2f, 1}, -26, -10, 1};
    });
    m.key(0.95f, [](Stance& s) {
        s.hips.z = -0.2f, s.lean = {-44, 22, 10}, s.chest = {6, 8, 4}, s.head = {-8, 0, 6};
        s.arm[LEFT].hand = {0.50f, 1.64f, 0.26f}, s.arm[RIGHT].hand = {-0.52f, 1.52f, 0.32f};
        s.arm[LEFT].fingers = {0.3f, 0.9f, 0.3f}, s.arm[RIGHT].fingers = {-0.4f, 0.8f, 0.4f};
        s.leg[LEFT] = {{0.13f, 0.30f, 0.24f}, {0.1f, 0.2f, 1}, 6, 8, 1}, s.leg[RIGHT] = {{-0.16f, 0.44f, 0.32f}, {-0.3f, 0.3f, 1}, 0, -10, 1};
    });
    // A slow drift to the end, 8 degrees more lean in 0.85 s; the clip ends with him off his feet,
    // not lying.
    m.key(1.80f, [](Stance& s) { s.lean.x = -52, s.chest.x = 12; });
    return clip_of("x_hit_uppercut", m);
}

Clip to_the_knees() {    // a fist to the liver: down, breathless, up again
    Motion m;
    m.key(0, guard()).key(0.16f, [](Stance& s) { s.chest = {30, -10, -10}, s.hips.y = 0.84f, s.looks = 0.3f; }).hits();
    // Both feet go 0.34 m behind the hips, which sink to 0.52 m. The right hand holds the belly,
    // the left props him up close to the floor.
    const auto kneels = [](Stance& s) {
        s.hips = {0, 0.52f, -0.04f}, s.lean = {22, 0, -4}, s.chest = {34, 0, -8}, s.head = {16, 0, 0}, s.looks = 0;
        s.leg[LEFT] = {{0.13f, 0.11f, -0.38f}, {0.1f, 0.1f, 1}, -62, 0, 0},
            s.leg[RIGHT] = {{-0.13f, 0.11f, -0.38f}, {-0.1f, 0.1f, 1}, -62, 0, 0};
        s.arm[RIGHT] = {{-0.08f, 1.13f, 0.16f}, {0.8f, 0, 0.2f}, {0.2f, 0, -1}, {-1, -0.2f, 0}, 0.4f, 0, 0, 0};
        s.arm[LEFT] = {{0.26f, 0.075f, 0.40f}, {0, 0, 1}, {0, -1, 0}, {1, 0.3f, -0.4f}, 0.05f, 0, 1, 0};
    };
    m.key(0.70f, kneels).hits();
    // Laboured breathing: the chest sinks from 34 to 42 degrees, then lifts to 32 as the head
    // comes up.
    m.key(1.30f, [](Stance& s) { s.chest.x += 8, s.head.x += 8; }).key(1.75f,
        [](Stance& s) { s.chest.x -= 10, s.head.x = -6, s.looks = 0.4f; });
    // Only the right foot is planted; the left leg is not touched and stays kneeling, so he gets
    // up over one leg.
    m.key(2.25f, [](Stance& s) {
        s.hips = {0, 0.60f, -0.06f}, s.lean = {20, 0, 0}, s.leg[RIGHT] = {{-0.13f, ANKLE, 0.10f}, {-0.3f, 0.2f, 1}, 0, -8, 0};
        s.arm[LEFT] = at_ease().arm[LEFT], s.arm[RIGHT].hand = {-0.25f, 1.05f, 0.20f};
    });
    m.key(2.75f, at_ease()).key(2.95f);
    return clip_of("mx_knockdown_liver", m);
}

}  // namespace

std::vector<Clip> hurt_clips() {
    std::vector<Clip> clips;
    for (const Flinch& row : FLINCHES) clips.push_back(flinch(row));
    for (const Fall& row : FALLS) clips.push_back(fall(row));
    clips.push_back(stagger("x_stagger_back", 0.12f, 1.70f, 0.55f, 3, {-20, 0, 0}, {-22, 0, 0}));
    clips.push_back(stagger("x_stumble_back", 0.10f, 1.20f, 0.40f, 2, {-14, 8, 0}, {-10, 0, 0}));
    // One blow from either side: y and z change sign between the two rows, x does not. With a
    // single step the trunk settles in one go, at 0.56 s.
    clips.push_back(stagger("x_hit_head_heavy_l", 0.10f, 0.78f, 0.18f, 1, {-8, -26, 8}, {-6, -46, 14}));
    clips.push_back(stagger("x_hit_head_heavy_r", 0.10f, 0.78f, 0.18f, 1, {-8, 26, -8}, {-6, 46, -14}));
    clips.push_back(into_the_air());
    clips.push_back(off_his_feet());
    clips.push_back(stun());
    clips.push_back(to_the_knees());
    return clips;
}
