#include "studio/people/clips.h"

namespace {

// How each one moves. Walks of a row keep one stride a cycle (1.54 m), so that any of them may replace another.
const Gait GAITS[] = {
    // clip               m/s   cycle  stands strike push lift    bob     sway   twist roll lean swing elbow crouch
    {"walk",              1.40f, 1.10f, 0.60f, 22, 50, 0.055f, 0.019f, 0.024f, 8, 4.5f,  1, 24, 14, 0.006f},
    {"run",               4.30f, 0.66f, 0.30f,  5, 50, 0.190f, 0.030f, 0.010f, 9, 4.0f, 10, 38, 80, 0.040f},
};

constexpr Vec3 AHEAD{0, 0, 1};

// A walk with something in both hands.
std::function<void(Stance&, float)> armed(Hold hold, Vec3 at, Vec3 bore, float follow) {
    return [=](Stance& s, float phase) {
        const float step = std::cos(4 * PI * (phase - 0.28f)), side = std::cos(2 * PI * (phase - 0.28f));
        hold_gun(s, hold, at + Vec3{0.010f * side, 0.007f * step, 0} * follow, bore + Vec3{0.04f * side, 0.03f * step, 0} * follow);
    };
}

}  // namespace

std::vector<Clip> gait_clips() {
    std::vector<Clip> clips;
    for (const Gait& gait : GAITS) clips.push_back(clip_of(gait));

    const auto made = [&](Gait gait, const char* name, const std::function<void(Stance&, float)>& dress = {}) {
        gait.clip = name;
        clips.push_back(clip_of(gait, dress));
    };
    const Gait& walk = GAITS[0];
    const Vec3 chest{-0.02f, 1.330f, 0.36f}, across{-0.11f, 1.13f, 0.24f}, down_left{0.62f, -0.42f, 0.62f};
    made(walk, "pistol_walk", armed(Hold::PISTOL, chest, {0, -0.25f, 1}, 1));
    made(walk, "rifle_walk", armed(Hold::LOW, across, down_left, 1));
    Gait run = GAITS[1];
    run.speed = 2.90f, run.cycle = 0.76f, run.stands = 0.38f, run.lift = 0.13f, run.lean = 8, run.swing = 22;
    made(run, "rifle_run", armed(Hold::LOW, across + Vec3{0, 0.05f, 0}, {0.70f, 0.20f, 0.55f}, 2));

    Gait back = walk;
    back.speed = 1.37f, back.backward = true, back.strike = 8, back.push = 34, back.lean = -1, back.swing = 12;
    made(back, "pistol_walk_back", armed(Hold::PISTOL, {-0.01f, 1.40f, 0.43f}, AHEAD, 0.6f));
    for (const float side : {1.0f, -1.0f}) {    // the legs walk aslant, the chest looks ahead
        Gait strafe = walk;
        strafe.speed = 1.64f, strafe.stands = 0.56f, strafe.heading = side * 90, strafe.turned = side * 58;
        strafe.strike = 10, strafe.push = 40, strafe.twist = 4, strafe.sway = 0.012f, strafe.crouch = 0.015f;
        made(strafe, side > 0 ? "strafe_walk_l" : "strafe_walk_r", armed(Hold::PISTOL, {-0.01f, 1.40f, 0.43f}, AHEAD, 0.5f));
    }
    return clips;
}
