/*
 * Gives poses for clips to start from, and a breath to lay over them. Each pose is a fresh Stance
 * with some defaults changed, so what isn't set here keeps its default. breathe() adds to the
 * stance it gets, so it belongs on a newly built one at each moment, not on the same one twice.
 */
#include "studio/people/clips.h"

Stance at_ease() {
    Stance s;
    s.hips = {-0.042f, 0.946f, 0.008f};
    s.lean = {0, -5, -4}, s.chest = {1, 6, 6.5f}, s.head = {0, 0, 1};
    s.leg[LEFT].foot = {0.120f, ANKLE, 0.070f}, s.leg[LEFT].yaw = 26, s.leg[LEFT].knee = {0.42f, 0, 1};
    s.leg[RIGHT].foot = {-0.098f, ANKLE, -0.025f}, s.leg[RIGHT].yaw = -9;
    // Added to the default hands, while the other stances here replace the arms whole.
    s.arm[LEFT].hand += Vec3{0.005f, 0.015f, 0.045f}, s.arm[RIGHT].hand += Vec3{-0.015f, 0.005f, 0.020f};
    return s;
}

Stance guard() {
    Stance s;
    s.hips = {0, 0.900f, -0.02f};
    s.lean = {4, -28, 0}, s.chest = {10, 8, 0}, s.head = {4, 0, 0};
    s.leg[LEFT].foot = {0.120f, ANKLE, 0.200f}, s.leg[LEFT].yaw = -6, s.leg[LEFT].knee = {0.25f, 0, 1};
    s.leg[RIGHT].foot = {-0.150f, ANKLE, -0.200f}, s.leg[RIGHT].yaw = -42, s.leg[RIGHT].pitch = -14, s.leg[RIGHT].knee = {-0.25f, 0, 1};
    s.arm[LEFT] = {{0.150f, 1.440f, 0.330f}, {-0.25f, 0.90f, 0.35f}, {-0.85f, 0, -0.5f}, {0.55f, -1, 0.1f}, 1.0f, 0, 0, 0};
    s.arm[RIGHT] = {{-0.125f, 1.450f, 0.215f}, {0.30f, 0.90f, 0.25f}, {0.90f, 0, -0.4f}, {-0.55f, -1, 0}, 1.0f, 0, 0, 0};
    return s;
}

Stance on_back() {
    Stance s;
    s.hips = {0, 0.125f, 0};
    s.lean = {-90, 0, 0}, s.chest = {2, 0, 0}, s.head = {8, 22, 0}, s.looks = 0;
    s.arm[LEFT] = {{0.47f, 1.14f, -0.085f}, {0.55f, -0.75f, 0}, {-0.2f, 0, -1}, {1, 0, 0.15f}, 0.35f, 0, 0, 0};
    s.arm[RIGHT] = {{-0.40f, 1.02f, -0.085f}, {-0.3f, -0.95f, 0}, {0.75f, 0, -0.6f}, {-1, 0, 0.15f}, 0.40f, 0, 0, 0};
    s.leg[LEFT] = {{0.150f, 0.110f, -0.030f}, {0.3f, 0, 1}, -28, 30, 1};
    s.leg[RIGHT] = {{-0.170f, 0.190f, -0.030f}, {-0.5f, 0, 1}, -28, -38, 1};
    return s;
}

Stance on_face() {
    Stance s;
    s.hips = {0, 0.125f, 0};
    // Leans the opposite way to on_back, and the head is turned 58 degrees aside, as the face is
    // down.
    s.lean = {90, 0, 0}, s.chest = {-2, 0, 0}, s.head = {-8, 58, 0}, s.looks = 0;
    s.arm[LEFT] = {{0.34f, 1.66f, 0.075f}, {-0.25f, 0.95f, 0}, {0, 0, 1}, {1, -0.3f, -0.1f}, 0.25f, 0, 0, 0};
    s.arm[RIGHT] = {{-0.42f, 1.05f, 0.060f}, {-0.35f, -0.9f, 0}, {0, 0, -1}, {-1, 0.2f, -0.2f}, 0.35f, 0, 0, 0};
    s.leg[LEFT] = {{0.130f, 0.110f, 0.030f}, {0.25f, 0, 1}, -68, 14, 1};
    s.leg[RIGHT] = {{-0.200f, 0.200f, 0.035f}, {-0.8f, 0, 1}, -68, -30, 1};
    return s;
}

void breathe(Stance& s, float time, float period, float strength) {
    // 0 at time 0 and after each whole period, so a clip that lasts whole periods closes without a
    // jump. A quarter in, at strength 1, the hips have sunk 2.5 mm and the hands have risen 5 mm.
    const float in = std::sin(2 * PI * time / period);
    s.chest.x -= 1.1f * in * strength;
    s.head.x += 0.5f * in * strength;
    s.hips.y -= 0.0025f * in * strength;
    for (Stance::Arm& arm : s.arm) arm.shrug += 1.4f * in * strength, arm.hand.y += 0.005f * in * strength;
}
