/*
 * Builds the looping clips of people who stand, dance, talk, quarrel or crouch, and returns them
 * in one list. Each block fills a Motion with keys: a key with a stance starts from that stance, a
 * key with a function alone changes what the key before it left, and back() closes the loop.
 * idle() then adds looping, lag and breathing and turns the Motion into a named clip. Small
 * helpers supply arm poses and a shift of weight that several clips share. Times are in seconds,
 * places in metres: x to his left, y up, z ahead.
 */
#include "studio/people/clips.h"

// Standing about. Feet stay where they are; weight, hands and eyes wander. No two idles share a rhythm.

namespace {

constexpr Vec3 AHEAD{0, 0, 1};

Clip idle(const char* name, Motion& motion, float breath, float strength = 1) {
    motion.loops = true;
    motion.lag = 0.05f;
    // Captures by value, since the function is stored in the Motion, which outlives this call and
    // its parameters.
    motion.alive = [=](Stance& s, float time) { breathe(s, time, breath, strength); };
    return clip_of(name, motion);
}

// The other leg takes the weight; the feet stay. The hip above it rises, the shoulder sinks, the free knee gives way. Hips stay
// turned to the right: who aims a gun stands on these legs, too.
void onto_left(Stance& s) {
    // Replaces hips and lean whole, but leaves chest.x, the arms and the feet as they were. It
    // also sets chest.y and head.z, so whoever wants other values there has to assign them after
    // the call.
    s.hips = {0.044f, 0.943f, 0.022f}, s.lean = {0, -12, 3}, s.chest.y = 7, s.chest.z = -6.5f, s.head.z = -1;
    s.leg[RIGHT].knee = {-0.30f, 0, 1};
}

Stance::Arm phone_at_ear() { return {{-0.175f, 1.555f, 0.090f}, {0.12f, 0.95f, -0.25f}, {0.95f, -0.1f, 0.1f},
    {-0.8f, -1, 0.35f}, 0.42f, 0.1f, 0, 5}; }
Stance::Arm phone_to_read() { return {{-0.060f, 1.225f, 0.265f}, {0.45f, 0.60f, 0.55f}, {0.35f, 0.35f, -0.85f},
    {-0.8f, -1, 0}, 0.55f, 0.25f, 0, 0}; }
// x is 1 on the left and -1 on the right, so one set of numbers serves both hands: the right wrist
// sits at x = -0.205, and its elbow points out and back.
Stance::Arm hand_on_hip(Side side) {
    const float x = side == LEFT ? 1 : -1;
    return {{x * 0.205f, 1.030f, 0.035f}, {-x * 0.30f, -0.45f, 0.85f}, {-x, -0.2f, -0.2f}, {x, 0, -0.55f}, 0.25f, 0, 0, 3};
}
Stance::Arm thumb_in_belt(Side side) {
    const float x = side == LEFT ? 1 : -1;
    return {{x * 0.205f, 0.990f, 0.120f}, {-x * 0.30f, -1, 0.05f}, {-x * 0.25f, 0.1f, -1}, {x, 0, -0.6f}, 0.30f, 0, 0, 2};
}
// `at` isn't mirrored as the directions are: the caller gives it the sign of its side, 0.26 for
// the left hand and -0.26 for the right.
Stance::Arm hand_open(Side side, Vec3 at) {    // palm up, as one explains something
    const float x = side == LEFT ? 1 : -1;
    return {at, {x * 0.45f, 0.25f, 0.9f}, {-x * 0.25f, 0.95f, -0.2f}, {x * 0.7f, -1, -0.2f}, 0.18f, 0, 0, 0};
}

}  // namespace

std::vector<Clip> idle_clips() {
    std::vector<Clip> clips;

    Motion plain;
    plain.key(0, blend(Stance(), at_ease(), 0.65f)).key(1.5f, [](Stance& s) { s.hips += Vec3{0.012f, -0.002f, 0.008f}, s.chest.z -= 1.5f, s.head = {1, 5, 1}; }).back(3.0f);
    clips.push_back(idle("breathing_idle", plain, 3.0f));

    Motion cool;    // leans on one leg, looks down the street, shifts over
    cool.key(0, at_ease()).key(1.2f, [](Stance& s) { s.head = {0, 20, 2}, s.chest.y += 3; });
    cool.key(1.9f, [](Stance& s) { s.head = {3, 14, 0}, s.hips = {-0.030f, 0.940f, 0.012f}; });
    // The arms are nudged, not placed, because onto_left leaves them as they hung at ease.
    cool.key(2.6f, [](Stance& s) { onto_left(s), s.head = {2, 2, 0}, s.arm[LEFT].hand += Vec3{0.015f, 0.005f, -0.015f},
        s.arm[RIGHT].hand += Vec3{0.005f, 0.015f, 0.035f}; });
    cool.key(3.6f, [](Stance& s) { s.head = {-2, -24, 0}, s.chest.y -= 3; }).key(4.2f, [](Stance& s) { s.head = {1, -14, 0}; });
    cool.back(5.0f);
    clips.push_back(idle("mx_idle_cool", cool, 2.5f));

    Motion easy;    // nowhere to go: thumbs in the belt, rocks over the heels
    // Both arms are replaced after the mirroring, so what it changes shows in the rest of the
    // body.
    easy.key(0, mirrored(at_ease()), [](Stance& s) { s.arm[LEFT] = thumb_in_belt(LEFT), s.arm[RIGHT] = thumb_in_belt(RIGHT), s.chest.x = -3; });
    easy.key(1.3f, [](Stance& s) { s.hips.z -= 0.020f, s.lean.x = 2, s.head = {-4, -9, 0}; });
    // From 0.020 behind, 0.032 forward ends 0.012 m ahead of where he began. The lean goes against
    // the hips: 2 while they are back, -1 while they are ahead.
    easy.key(2.5f, [](Stance& s) { s.hips.z += 0.032f, s.lean.x = -1, s.head = {3, 6, 2}; }).back(4.0f);
    clips.push_back(idle("mx_idle", easy, 2.0f));

    Motion ready;    // feet apart, waits for trouble
    ready.key(0, Stance(), [](Stance& s) {
        s.hips.y = 0.925f, s.chest.x = 4, s.leg[LEFT].foot = {0.15f, ANKLE, 0.06f}, s.leg[RIGHT].foot = {-0.15f, ANKLE, -0.06f};
        // Adds to the hands of the plain stance: each goes 3 cm outward, 5 cm up and 6 cm ahead.
        for (int side : {LEFT, RIGHT}) s.arm[side].hand += Vec3{side == LEFT ? 0.03f : -0.03f, 0.05f, 0.06f}, s.arm[side].fist = 0.6f;
    });
    ready.key(1.7f, [](Stance& s) { s.hips.x = 0.012f, s.head.y = 8, s.chest.y = 3; }).back(3.4f);
    clips.push_back(idle("idle_stance", ready, 1.7f, 1.2f));

    Motion hurt;    // bent over a wound
    hurt.key(0, at_ease(), [](Stance& s) {
        s.chest = {16, 0, -6}, s.head = {12, 0, 4}, s.hips.y = 0.935f;
        s.arm[RIGHT] = {{-0.100f, 1.090f, 0.170f}, {0.75f, -0.15f, 0.3f}, {0.2f, 0, -1}, {-1, -0.3f, 0.1f}, 0.2f, 0, 0, 4};
    });
    // The key at 1.9 s changes the head alone, so the chest stays bent at 21 until the way back to
    // 16.
    hurt.key(1.2f, [](Stance& s) { s.chest.x = 21, s.head.x = 18, s.hips.x -= 0.01f; }).key(1.9f, [](Stance& s) { s.head = {4, 12, 6}; }).back(3.2f);
    clips.push_back(idle("injured_idle", hurt, 1.6f, 2.2f));

    Motion deep;    // out of breath, hands on the hips
    deep.key(0, at_ease(), [](Stance& s) { s.arm[LEFT] = hand_on_hip(LEFT), s.arm[RIGHT] = hand_on_hip(RIGHT), s.chest.x = 7; });
    deep.key(2.1f, [](Stance& s) { s.head = {9, 4, 0}; }).back(4.2f);
    clips.push_back(idle("mx_idle_breath", deep, 1.4f, 2.6f));

    Motion happy;    // dances to a song in the head, a finger snaps on every other beat
    // The loop is eight beats long, 8 * 0.52 = 4.16 s, and the breath of 2.08 s given to idle()
    // below is four of them. A new tempo needs a new breath there, too.
    constexpr float BEAT = 0.52f;
    happy.key(0, at_ease(), [](Stance& s) {
        s.hips = {-0.052f, 0.932f, 0.01f}, s.lean = {2, -4, -7}, s.chest = {-2, 8, 11}, s.head = {-5, 8, 6};
        s.arm[LEFT] = {{0.265f, 1.130f, 0.255f}, {-0.1f, 0.15f, 1}, {-0.8f, -0.6f, 0}, {0.8f, -0.5f, -0.7f}, 0.55f, 0.3f, 0, 3};
        s.arm[RIGHT] = {{-0.300f, 1.010f, 0.140f}, {0, -0.35f, 1}, {0.8f, -0.6f, 0}, {-0.8f, -0.2f, -0.9f}, 0.50f, 0.2f, 0, 3};
    });
    // Beats 1 to 7 get keys here; the eighth is the return to the first pose. That pose resembles
    // an even beat, so the swing from side to side goes on across the seam.
    for (int beat = 1; beat < 8; ++beat)
        happy.key(beat * BEAT, [beat](Stance& s) {
            // Odd beats swing to the left, even ones to the right. Beats 1 and 5 go 1.3 times as
            // far: the hips reach 0.065 m instead of 0.050.
            const float side = beat % 2 ? 1.0f : -1.0f, far = beat % 4 == 1 ? 1.3f : 1.0f;
            s.hips = {0.050f * side * far, beat % 2 ? 0.922f : 0.932f, 0.01f}, s.lean = {2, 5 * side, 7 * side * far};
            s.chest = {beat % 2 ? 3.0f : -2.0f, -8 * side, -11 * side * far}, s.head = {beat % 2 ? 6.0f : -5.0f, 8 * side, -6 * side};
            // Places are given outright, not added, so nothing drifts from beat to beat. The hands
            // go against each other: on an odd beat the left one is down at 1.055 and the right
            // one up at 1.090.
            s.arm[LEFT].hand = {0.270f - 0.02f * side, 1.100f - 0.045f * side, 0.235f - 0.030f * side};
            s.arm[RIGHT].hand = {-0.290f - 0.02f * side, 1.045f + 0.045f * side, 0.165f + 0.030f * side};
            s.arm[LEFT].fist = beat % 2 ? 0.75f : 0.45f;
        });
    happy.back(8 * BEAT);
    clips.push_back(idle("mx_idle_happy", happy, 2.08f, 0.6f));

    Motion bored;    // sags, sighs, rubs the chin
    bored.key(0, at_ease(), [](Stance& s) { s.chest.x = 9, s.head = {12, -10, 6}; });
    bored.key(1.6f, [](Stance& s) { onto_left(s), s.head = {-10, 22, 8}, s.chest.x = 3; });
    bored.key(2.6f, [](Stance& s) {
        s.arm[RIGHT] = {{-0.075f, 1.430f, 0.165f}, {0.55f, 0.80f, 0.20f}, {0.35f, 0.15f, -0.9f}, {-0.75f, -1, 0.25f}, 0.45f, 0.3f, 0, 2};
        // The left forearm lies across the belly, below the arm that goes to the chin.
        s.arm[LEFT] = {{0.020f, 1.180f, 0.215f}, {-1, 0.10f, 0.15f}, {0.1f, 0.2f, -1}, {1, -0.5f, 0}, 0.30f, 0, 0, 0}, s.head = {9, 6, 5};
    });
    bored.key(3.1f, [](Stance& s) { s.arm[RIGHT].hand += Vec3{0.018f, -0.008f, 0.006f}, s.head = {12, 3, 4}; });
    // Takes back exactly what the key before added, so the hand ends where the rub began.
    bored.key(3.5f, [](Stance& s) { s.arm[RIGHT].hand -= Vec3{0.018f, -0.008f, 0.006f}; });
    // Starts again from at_ease(), which takes both arms down and the weight off the left leg in
    // one key.
    bored.key(4.7f, at_ease(), [](Stance& s) { s.chest.x = 11, s.head = {16, -16, 2}; }).back(6.0f);
    clips.push_back(idle("mx_idle_bored", bored, 3.0f, 1.4f));

    Motion look;    // seeks somebody, a hand over the eyes
    look.key(0, at_ease(), [](Stance& s) { s.head = {0, 38, 0}, s.chest.y = 18; });
    look.key(1.2f, [](Stance& s) { s.head = {-3, 48, 0}, s.chest.y = 22; });
    // A stop on the way up: the hand swings out to the side and forward before it goes to the
    // brow. The key at 4.3 s leads it down by nearly the same place.
    look.key(1.8f, [](Stance& s) { s.head = {0, 8, 0}, s.chest.y = 4, s.arm[RIGHT] = {{-0.330f, 1.320f, 0.230f}, {0.5f, 0.5f, 0.6f},
        {0.3f, -0.6f, -0.6f}, {-1, -0.5f, 0}, 0.15f, 0, 0, 4}; });
    look.key(2.5f, [](Stance& s) {
        // chest.y must come after onto_left, which would otherwise turn the chest to 7, away from
        // where he looks.
        onto_left(s), s.head = {-3, -30, 0}, s.chest.y = -14;
        s.arm[RIGHT] = {{-0.205f, 1.655f, 0.150f}, {0.88f, 0.20f, 0.42f}, {0.1f, -0.95f, -0.15f}, {-1, -0.25f, 0.35f}, 0.08f, 0, 0, 8};
    });
    look.key(3.7f, [](Stance& s) { s.head = {-1, -50, 0}, s.chest.y = -26; });
    look.key(4.3f, [](Stance& s) { s.head = {2, -20, 0}, s.chest.y = -6, s.arm[RIGHT] = {{-0.330f, 1.300f, 0.210f}, {0.4f, 0.2f, 0.8f},
        {0.5f, -0.7f, -0.3f}, {-1, -0.4f, -0.3f}, 0.2f, 0, 0, 2}; });
    look.back(5.2f);
    clips.push_back(idle("mx_idle_look", look, 2.6f));

    Motion text;
    text.key(0, at_ease(), [](Stance& s) { s.arm[RIGHT] = phone_to_read(), s.head = {30, -4, 0}; });
    // The index value goes from 0.25 to 0.5 and then 0.1, a tap on the phone.
    text.key(1.1f, [](Stance& s) { s.arm[RIGHT].index = 0.5f, s.arm[RIGHT].hand.y += 0.008f; }).key(1.5f,
        [](Stance& s) { s.arm[RIGHT].index = 0.1f; });
    text.key(2.6f, [](Stance& s) { s.head = {4, 20, 0}; }).key(3.3f, [](Stance& s) { s.head = {28, -2, 3}; }).back(4.4f);
    clips.push_back(idle("mx_idle_text", text, 2.2f));

    Motion phone;
    phone.key(0, at_ease(), [](Stance& s) { s.arm[RIGHT] = phone_at_ear(), s.head = {4, -6, 7}; });
    phone.key(1.3f, [](Stance& s) { s.arm[LEFT] = hand_open(LEFT, {0.27f, 1.13f, 0.27f}), s.head = {-4, 8, 7}; });
    phone.key(1.9f, [](Stance& s) { s.arm[LEFT].hand.y += 0.05f; }).key(2.4f,
        [](Stance& s) { s.arm[LEFT].hand.y -= 0.05f, s.head.x = 6; });
    // Takes the left arm alone from at_ease(). Passing that stance to key() would take the phone
    // from the ear as well.
    phone.key(3.5f, [](Stance& s) { s.arm[LEFT] = at_ease().arm[LEFT], onto_left(s), s.head = {8, 16, 7}; }).back(5.4f);
    clips.push_back(idle("mx_idle_phone", phone, 2.7f));

    Motion argue;    // chops the air with both hands
    argue.key(0, at_ease(), [](Stance& s) { s.arm[LEFT] = hand_open(LEFT, {0.26f, 1.18f, 0.30f}),
        s.arm[RIGHT] = hand_open(RIGHT, {-0.26f, 1.18f, 0.30f}), s.chest.x = 6, s.head = {4, 0, 0}; });
    // The palm turned inward here lasts through both chops, until hand_open replaces the whole arm
    // at 2.2 s.
    argue.key(0.45f, [](Stance& s) { s.arm[RIGHT].hand = {-0.20f, 1.40f, 0.34f}, s.arm[RIGHT].palm = {1, 0, 0}, s.chest.y = 8; });
    argue.key(0.70f, [](Stance& s) { s.arm[RIGHT].hand = {-0.16f, 1.16f, 0.42f}, s.chest.x = 11; }).hits();
    // The second chop is shorter and lower: up to 1.36 instead of 1.40, and down again within 0.22
    // s.
    argue.key(1.20f, [](Stance& s) { s.arm[RIGHT].hand.y = 1.36f, s.chest.x = 5; }).key(1.42f,
        [](Stance& s) { s.arm[RIGHT].hand.y = 1.15f, s.head.x = 9; }).hits();
    argue.key(2.2f, [](Stance& s) {    // well?
        s.arm[LEFT] = hand_open(LEFT, {0.42f, 1.24f, 0.24f}), s.arm[RIGHT] = hand_open(RIGHT, {-0.42f, 1.24f, 0.24f});
        s.arm[LEFT].shrug = s.arm[RIGHT].shrug = 14, s.chest = {-2, 0, 0}, s.head = {-6, 0, 12};
    });
    argue.key(3.0f, [](Stance& s) { s.head.z = 9; }).back(3.8f);
    clips.push_back(idle("mx_idle_argue", argue, 1.9f, 0.8f));

    Motion fight;    // bounces on the balls of the feet
    fight.key(0, guard());
    for (int beat = 1; beat < 6; ++beat)
        fight.key(beat * 0.30f, [beat](Stance& s) {
            // Hips are set outright, but the hands move by steps of 0.018 m, down on odd beats and
            // up on even ones, so they cancel out in pairs. Five beats of 0.30 s and the way back
            // make 1.8 s.
            s.hips.y = beat % 2 ? 0.875f : 0.902f, s.hips.x = beat % 2 ? 0.014f : -0.010f;
            for (Stance::Arm& arm : s.arm) arm.hand.y += beat % 2 ? -0.018f : 0.018f;
            s.chest.z = beat % 2 ? 2.0f : -2.0f;
        });
    fight.back(1.8f);
    clips.push_back(idle("mx_fight_idle", fight, 1.8f, 0.5f));

    // Behind cover: first ready to look over it, then fully down.
    Motion crouch;
    crouch.key(0, Stance(), [](Stance& s) {
        s.hips = {0, 0.475f, -0.06f}, s.lean = {24, 0, 0}, s.chest = {16, 0, 0}, s.head = {4, 0, 0};
        s.leg[LEFT] = {{0.145f, ANKLE, 0.150f}, {0.40f, 0.2f, 1}, 0, 12, 0};
        // The rear foot stands on its ball, pitched by -46, while the front one is flat.
        s.leg[RIGHT] = {{-0.125f, ANKLE, -0.185f}, {-0.30f, -0.2f, 1}, -46, -10, 0};
        s.arm[LEFT] = {{0.215f, 0.575f, 0.215f}, {-0.1f, -0.40f, 0.9f}, {-0.1f, -0.9f, -0.4f}, {1, 0.1f, -0.5f}, 0.35f, 0, 1, 0};      // on the knee
        s.arm[RIGHT] = {{-0.200f, 0.520f, 0.205f}, {0.45f, 0, 0.9f}, {0.5f, -0.8f, -0.2f}, {-0.9f, -0.3f, -0.4f}, 0.55f, 0, 1, 0};
    });
    // Barely moves for 1.7 s, half a centimetre to a centimetre at the hips, so that the drop
    // after it reads as a decision.
    crouch.key(1.35f, [](Stance& s) { s.hips.y = 0.485f; }).key(1.70f, [](Stance& s) { s.hips.y = 0.480f; });
    crouch.key(1.86f, [](Stance& s) {    // down on the fingertips
        // The hips fall from 0.480 to 0.365 in 0.16 s. The legs aren't touched, so the feet stay
        // planted while the trunk folds over them.
        s.hips = {0, 0.365f, -0.09f}, s.lean.x = 40, s.chest.x = 36, s.head.x = 14;
        s.arm[LEFT].hand = {0.330f, 0.530f, 0.150f};
        s.arm[RIGHT] = {{-0.285f, 0.115f, 0.235f}, {0, -0.55f, 0.8f}, {0.1f, -0.8f, -0.55f}, {-0.8f, 0.3f, -0.6f}, 0.12f, 0, 1, 0};
    });
    crouch.key(2.40f, [](Stance& s) { s.hips.y = 0.360f; }).back(2.80f);
    clips.push_back(idle("mx_crouch_idle", crouch, 2.8f, 0.4f));
    return clips;
}
