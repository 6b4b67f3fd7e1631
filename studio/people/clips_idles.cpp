#include "studio/people/clips.h"

// Standing about. Feet stay where they are; weight, hands and eyes wander. No two idles share a rhythm.

namespace {

constexpr Vec3 AHEAD{0, 0, 1};

Clip idle(const char* name, Motion& motion, float breath, float strength = 1) {
    motion.loops = true;
    motion.lag = 0.05f;
    motion.alive = [=](Stance& s, float time) { breathe(s, time, breath, strength); };
    return clip_of(name, motion);
}

// The other leg takes the weight; the feet stay.
void onto_left(Stance& s) { s.hips.x = 0.030f, s.lean.z = -2.5f, s.chest.z = 4, s.head.z = -1; }

Stance::Arm phone_at_ear() { return {{-0.155f, 1.575f, 0.075f}, {0.30f, 0.90f, -0.10f}, {0.95f, -0.2f, -0.1f},
    {-0.8f, -1, 0.35f}, 0.55f, 0.2f, 0, 5}; }
Stance::Arm phone_to_read() { return {{-0.060f, 1.225f, 0.265f}, {0.45f, 0.60f, 0.55f}, {0.35f, 0.35f, -0.85f},
    {-0.8f, -1, 0}, 0.55f, 0.25f, 0, 0}; }
Stance::Arm hand_on_hip(Side side) {
    const float x = side == LEFT ? 1 : -1;
    return {{x * 0.205f, 1.030f, 0.035f}, {-x * 0.30f, -0.45f, 0.85f}, {-x, -0.2f, -0.2f}, {x, 0, -0.55f}, 0.25f, 0, 0, 3};
}
Stance::Arm hand_open(Side side, Vec3 at) {    // palm up, as one explains something
    const float x = side == LEFT ? 1 : -1;
    return {at, {x * 0.45f, 0.25f, 0.9f}, {-x * 0.25f, 0.95f, -0.2f}, {x * 0.7f, -1, -0.2f}, 0.18f, 0, 0, 0};
}

}  // namespace

std::vector<Clip> idle_clips() {
    std::vector<Clip> clips;

    Motion plain;
    plain.key(0, Stance()).key(1.5f, [](Stance& s) { s.hips.x = 0.007f, s.head.y = 4; }).back(3.0f);
    clips.push_back(idle("breathing_idle", plain, 3.0f));

    Motion cool;    // leans on one leg, looks down the street, shifts over
    cool.key(0, at_ease(), [](Stance& s) { s.arm[RIGHT].hand.z += 0.02f; });
    cool.key(1.3f, [](Stance& s) { s.head = {0, 16, 2}; });
    cool.key(2.3f, [](Stance& s) { onto_left(s), s.head = {2, 10, 0}, s.arm[LEFT].hand += Vec3{0.01f, 0.01f, 0.03f}; });
    cool.key(3.5f, [](Stance& s) { s.head = {-2, -20, 0}; });
    cool.back(5.0f);
    clips.push_back(idle("mx_idle_cool", cool, 2.5f));

    Motion easy;
    easy.key(0, mirrored(at_ease())).key(1.9f, [](Stance& s) { s.hips.x = -0.010f, s.head.y = -6, s.chest.y += 3; }).back(4.0f);
    clips.push_back(idle("mx_idle", easy, 2.0f));

    Motion ready;    // feet apart, waits for trouble
    ready.key(0, Stance(), [](Stance& s) {
        s.hips.y = 0.925f, s.chest.x = 4, s.leg[LEFT].foot = {0.15f, ANKLE, 0.06f}, s.leg[RIGHT].foot = {-0.15f, ANKLE, -0.06f};
        for (int side : {LEFT, RIGHT}) s.arm[side].hand += Vec3{side == LEFT ? 0.03f : -0.03f, 0.05f, 0.06f}, s.arm[side].fist = 0.6f;
    });
    ready.key(1.7f, [](Stance& s) { s.hips.x = 0.012f, s.head.y = 8, s.chest.y = 3; }).back(3.4f);
    clips.push_back(idle("idle_stance", ready, 1.7f, 1.2f));

    Motion hurt;    // bent over a wound
    hurt.key(0, at_ease(), [](Stance& s) {
        s.chest = {16, 0, -6}, s.head = {12, 0, 4}, s.hips.y = 0.935f;
        s.arm[RIGHT] = {{-0.100f, 1.090f, 0.170f}, {0.75f, -0.15f, 0.3f}, {0.2f, 0, -1}, {-1, -0.3f, 0.1f}, 0.2f, 0, 0, 4};
    });
    hurt.key(1.2f, [](Stance& s) { s.chest.x = 21, s.head.x = 18, s.hips.x -= 0.01f; }).key(1.9f, [](Stance& s) { s.head = {4, 12, 6}; }).back(3.2f);
    clips.push_back(idle("injured_idle", hurt, 1.6f, 2.2f));

    Motion deep;    // out of breath, hands on the hips
    deep.key(0, at_ease(), [](Stance& s) { s.arm[LEFT] = hand_on_hip(LEFT), s.arm[RIGHT] = hand_on_hip(RIGHT), s.chest.x = 7; });
    deep.key(2.1f, [](Stance& s) { s.head = {9, 4, 0}; }).back(4.2f);
    clips.push_back(idle("mx_idle_breath", deep, 1.4f, 2.6f));

    Motion happy;    // rocks to a song in the head
    happy.key(0, at_ease(), [](Stance& s) { s.arm[LEFT].hand += Vec3{0, 0.10f, 0.10f},
        s.arm[RIGHT].hand += Vec3{0, 0.08f, 0.09f}, s.head = {-6, 8, 5}; });
    for (int beat = 1; beat < 8; ++beat)
        happy.key(beat * 0.52f, [beat](Stance& s) {
            const float side = beat % 2 ? 1.0f : -1.0f;
            s.hips.x = 0.030f * side, s.hips.y = beat % 2 ? 0.915f : 0.928f, s.lean.z = -4 * side, s.chest.z = 6 * side;
            s.head = {beat % 2 ? 4.0f : -5.0f, 10 * side, -6 * side};
            s.arm[LEFT].hand.z = 0.14f + 0.04f * side, s.arm[RIGHT].hand.z = 0.14f - 0.04f * side;
        });
    happy.back(8 * 0.52f);
    clips.push_back(idle("mx_idle_happy", happy, 2.08f, 0.6f));

    Motion bored;    // sags, sighs, scratches the neck
    bored.key(0, at_ease(), [](Stance& s) { s.chest.x = 8, s.head = {10, -8, 5}; });
    bored.key(1.6f, [](Stance& s) { onto_left(s), s.head = {-10, 22, 8}, s.chest.x = 3; });
    bored.key(2.5f, [](Stance& s) { s.arm[RIGHT] = {{-0.105f, 1.560f, -0.020f}, {0.55f, 0.45f, -0.65f}, {0.4f, -0.4f, 0.5f},
        {-0.9f, 0.5f, 0.6f}, 0.30f, 0, 0, 6}, s.head = {12, 14, 10}; });
    bored.key(3.0f, [](Stance& s) { s.arm[RIGHT].hand.y += 0.025f; }).key(3.4f, [](Stance& s) { s.arm[RIGHT].hand.y -= 0.025f; });
    bored.key(4.6f, at_ease(), [](Stance& s) { s.chest.x = 10, s.head = {14, -14, 2}; }).back(6.0f);
    clips.push_back(idle("mx_idle_bored", bored, 3.0f, 1.4f));

    Motion look;    // seeks somebody, a hand over the eyes
    look.key(0, at_ease(), [](Stance& s) { s.head = {0, 38, 0}, s.chest.y = 14; });
    look.key(1.2f, [](Stance& s) { s.head = {-3, 46, 0}; });
    look.key(2.3f, [](Stance& s) {
        s.head = {-3, -34, 0}, s.chest.y = -12;
        s.arm[RIGHT] = {{-0.175f, 1.665f, 0.135f}, {0.93f, 0.20f, 0.25f}, {0, -0.95f, -0.2f}, {-1, -0.15f, 0.5f}, 0.06f, 0, 0, 6};
    });
    look.key(3.7f, [](Stance& s) { s.head = {-1, -52, 0}, s.chest.y = -18; });
    look.back(5.2f);
    clips.push_back(idle("mx_idle_look", look, 2.6f));

    Motion text;
    text.key(0, at_ease(), [](Stance& s) { s.arm[RIGHT] = phone_to_read(), s.head = {30, -4, 0}; });
    text.key(1.1f, [](Stance& s) { s.arm[RIGHT].index = 0.5f, s.arm[RIGHT].hand.y += 0.008f; }).key(1.5f,
        [](Stance& s) { s.arm[RIGHT].index = 0.1f; });
    text.key(2.6f, [](Stance& s) { s.head = {4, 20, 0}; }).key(3.3f, [](Stance& s) { s.head = {28, -2, 3}; }).back(4.4f);
    clips.push_back(idle("mx_idle_text", text, 2.2f));

    Motion phone;
    phone.key(0, at_ease(), [](Stance& s) { s.arm[RIGHT] = phone_at_ear(), s.head = {4, -6, 7}; });
    phone.key(1.3f, [](Stance& s) { s.arm[LEFT] = hand_open(LEFT, {0.27f, 1.13f, 0.27f}), s.head = {-4, 8, 7}; });
    phone.key(1.9f, [](Stance& s) { s.arm[LEFT].hand.y += 0.05f; }).key(2.4f,
        [](Stance& s) { s.arm[LEFT].hand.y -= 0.05f, s.head.x = 6; });
    phone.key(3.5f, [](Stance& s) { s.arm[LEFT] = at_ease().arm[LEFT], onto_left(s), s.head = {8, 16, 7}; }).back(5.4f);
    clips.push_back(idle("mx_idle_phone", phone, 2.7f));

    Motion argue;    // chops the air with both hands
    argue.key(0, at_ease(), [](Stance& s) { s.arm[LEFT] = hand_open(LEFT, {0.26f, 1.18f, 0.30f}),
        s.arm[RIGHT] = hand_open(RIGHT, {-0.26f, 1.18f, 0.30f}), s.chest.x = 6, s.head = {4, 0, 0}; });
    argue.key(0.45f, [](Stance& s) { s.arm[RIGHT].hand = {-0.20f, 1.40f, 0.34f}, s.arm[RIGHT].palm = {1, 0, 0}, s.chest.y = 8; });
    argue.key(0.70f, [](Stance& s) { s.arm[RIGHT].hand = {-0.16f, 1.16f, 0.42f}, s.chest.x = 11; }).hits();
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
        s.leg[RIGHT] = {{-0.125f, ANKLE, -0.185f}, {-0.30f, -0.2f, 1}, -46, -10, 0};
        s.arm[LEFT] = {{0.205f, 1.09f, 0.335f}, {-0.4f, -0.5f, 0.7f}, {-0.3f, -0.8f, -0.3f}, {0.9f, -0.3f, -0.5f}, 0.25f, 0, 0, 0};
        s.arm[RIGHT] = {{-0.185f, 1.16f, 0.260f}, {0.2f, 0.2f, 0.9f}, {0.9f, 0, -0.3f}, {-0.8f, -0.8f, -0.3f}, 0.55f, 0, 0, 0};
    });
    crouch.key(1.35f, [](Stance& s) { s.hips.y = 0.485f; }).key(1.70f, [](Stance& s) { s.hips.y = 0.480f; });
    crouch.key(1.86f, [](Stance& s) { s.hips = {0, 0.365f, -0.09f}, s.lean.x = 40, s.chest.x = 36, s.head.x = 14; });
    crouch.key(2.40f, [](Stance& s) { s.hips.y = 0.360f; }).back(2.80f);
    clips.push_back(idle("mx_crouch_idle", crouch, 2.8f, 0.4f));
    return clips;
}
