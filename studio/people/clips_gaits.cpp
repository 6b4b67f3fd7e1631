#include "studio/people/clips.h"

namespace {

// How each one moves. Walks of a row keep one stride a cycle (1.54 m), so that any of them may replace another.
// Feet: part of the cycle on the ground, toes up at contact, heel up at the end, lift in the air. Then the hips.
const Gait GAITS[] = {
    // clip               m/s    cycle  stands strike push lift    bob     sway    twist roll  lean swing elbow crouch
    {"walk",              1.40f, 1.10f, 0.60f, 22, 52, 0.055f, 0.028f, 0.026f,  9, 5.0f,  0, 22, 13, 0.002f},
    {"mx_walk",           1.40f, 1.10f, 0.60f, 18, 50, 0.050f, 0.025f, 0.018f,  7, 3.5f,  4, 14, 30, 0.010f},    // alert, a gun near
    {"run",               4.30f, 0.66f, 0.27f,  3, 54, 0.200f, 0.030f, 0.010f,  9, 4.0f, 10, 38, 80, 0.040f},
    {"mx_run",            3.60f, 0.70f, 0.30f,  4, 52, 0.170f, 0.030f, 0.012f,  9, 4.0f,  8, 34, 76, 0.036f},
    {"jog",               2.90f, 0.76f, 0.38f,  8, 48, 0.130f, 0.026f, 0.014f,  8, 4.0f,  6, 28, 70, 0.030f},
    {"run_fast",          5.20f, 0.62f, 0.24f,  1, 54, 0.240f, 0.032f, 0.009f, 11, 4.0f, 13, 46, 84, 0.042f},
    {"mx_sprint",         6.00f, 0.60f, 0.230f, 0, 56, 0.300f, 0.034f, 0.008f, 12, 4.0f, 15, 52, 86, 0.045f},
    {"mx_walk_f",         1.40f, 1.10f, 0.60f, 16, 52, 0.050f, 0.027f, 0.036f, 11, 8.0f,  0, 22, 10, 0.001f, 0.045f},    // hips lead
    {"mx_walk_strut",     1.40f, 1.10f, 0.61f, 24, 52, 0.060f, 0.033f, 0.034f, 11, 5.0f, -4, 28, 13, 0.002f},    // owns the street
    {"mx_walk_drunk",     1.40f, 1.10f, 0.62f, 10, 44, 0.060f, 0.026f, 0.055f, 10, 7.0f,  6, 18, 26, 0.018f, 0.115f},
    {"mx_walk_text",      1.40f, 1.10f, 0.62f, 16, 50, 0.045f, 0.024f, 0.020f,  6, 3.5f,  2, 12, 12, 0.004f},
    {"mx_walk_injured",   1.40f, 1.10f, 0.60f, 12, 46, 0.040f, 0.022f, 0.020f,  5, 4.0f, 12, 12, 30, 0.020f},
};

const Gait& gait(std::string_view name) {
    for (const Gait& gait : GAITS)
        if (gait.clip == name) return gait;
    return GAITS[0];
}

constexpr Vec3 AHEAD{0, 0, 1};
using Dress = std::function<void(Stance&, float)>;

float wave(float phase) { return std::sin(2 * PI * phase); }

// Something in both hands: it sways with the steps.
Dress armed(Hold hold, Vec3 at, Vec3 bore, float follow) {
    return [=](Stance& s, float phase) {
        const float step = wave(2 * phase - 0.31f), side = wave(phase - 0.03f);
        hold_gun(s, hold, at + Vec3{0.010f * side, 0.007f * step, 0} * follow, bore + Vec3{0.04f * side, 0.03f * step, 0} * follow);
    };
}

void drunk(Stance& s, float phase) {
    s.chest.z += 9 * wave(phase + 0.1f), s.chest.x += 5 * wave(2 * phase), s.lean.z += 3 * wave(phase + 0.3f);
    s.head = {10 + 5 * wave(2 * phase + 0.2f), 8 * wave(phase), 10 * wave(phase + 0.35f)}, s.looks = 0.4f;
    s.arm[LEFT].hand += Vec3{0.09f + 0.05f * wave(phase), 0.10f, 0.02f};
    s.arm[RIGHT].hand += Vec3{-0.05f, 0.04f + 0.05f * wave(phase + 0.4f), 0.05f};
}

void strut(Stance& s, float phase) {    // shoulders roll, chin up
    s.chest.z += 4 * wave(phase + 0.25f), s.chest.x -= 3;
    s.head = {-5 + 3 * wave(2 * phase), 0, 3 * wave(phase + 0.25f)};
    for (int side : {LEFT, RIGHT}) s.arm[side].hand.x += side == LEFT ? 0.035f : -0.035f,
        s.arm[side].shrug = 3 + 4 * wave(phase + 0.5f * side);
}

void reads(Stance& s, float phase) {    // a phone before the chest
    s.head = {27, -6, 0};
    s.arm[RIGHT] = {{-0.055f, 1.235f + 0.004f * wave(2 * phase), 0.270f}, {0.45f, 0.60f, 0.55f}, {0.35f, 0.35f, -0.85f},
        {-0.8f, -1, 0}, 0.55f, 0.25f, 0, 0};
}

void limps(Stance& s, float phase) {    // a hand on the wound, weight off the right leg
    const float hurts = std::max(0.0f, wave(phase - 0.55f));
    s.hips.y -= 0.020f * hurts, s.lean.z -= 5 * hurts, s.chest.z -= 5, s.chest.x += 6 * hurts;
    s.head = {8 + 7 * hurts, 0, 4};
    s.arm[RIGHT] = {{-0.120f, 1.080f, 0.165f}, {0.75f, -0.15f, 0.3f}, {0.2f, 0, -1}, {-1, -0.3f, 0.1f}, 0.2f, 0, 0, 4};
}

// Arms pull by turns, legs beat; the body lies in the water and rolls toward the arm that reaches ahead.
Clip swim() {
    return clip_of("mx_swim", 1.2f, true, [](float time) {
        const float phase = time / 1.2f;
        Stance s;
        s.hips = {0, 1.050f + 0.012f * wave(2 * phase), 0};
        s.lean = {82, 0, 0}, s.chest = {-8, -26 * wave(phase), 0}, s.head = {-34, 6 * wave(phase), 0}, s.looks = 0;
        for (int side : {LEFT, RIGHT}) {
            const float x = side == LEFT ? 1 : -1, own = phase + 0.5f * side, turn = 2 * PI * own;
            // From far ahead down and back under the body, then over the water, elbow first
            const float deep = std::sin(turn), hand = std::abs(std::remainder(turn, 2 * PI));
            const bool pulls = deep > 0;
            s.arm[side].hand = {x * (0.27f - (pulls ? 0.10f : 0.17f) * deep), 1.45f + 0.47f * std::cos(turn), (pulls ? 0.42f : 0.13f) * deep};
            s.arm[side].fingers = {0, std::cos(hand), std::sin(hand)}, s.arm[side].palm = {0, -std::sin(hand), std::cos(hand)};
            s.arm[side].elbow = lerp(Vec3{x * 0.2f, 0, -1}, Vec3{x, 0.3f, -0.3f}, 0.5f + 0.5f * deep), s.arm[side].fist = 0.08f;
            const float kick = std::sin(3 * turn);
            s.leg[side] = {{x * 0.085f, 0.115f, 0.020f + 0.11f * kick}, {x * 0.1f, 0, 1}, -62, x * -6, 1};
        }
        return s;
    });
}

Clip tread_water() {
    return clip_of("mx_tread_water", 2.0f, true, [](float time) {
        const float phase = time / 2.0f;
        Stance s;
        s.hips = {0, 0.930f + 0.022f * wave(2 * phase), 0};
        s.lean = {8, 5 * wave(phase), 0}, s.chest = {6, -5 * wave(phase), 0}, s.head = {-6, 0, 0};
        for (int side : {LEFT, RIGHT}) {
            const float x = side == LEFT ? 1 : -1, own = 2 * phase + 0.5f * side, turn = 2 * PI * phase * 2;
            // Elbows low: an upper arm that lies in the surface looks cut off there.
            s.arm[side] = {{x * (0.31f + 0.10f * std::cos(turn)), 1.17f + 0.03f * std::sin(turn), 0.27f}, {x * 0.4f, 0, 1},
                           {x * 0.35f * std::sin(turn), -1, 0}, {x * 0.2f, -1, -0.5f}, 0.06f, 0, 0, 0};
            s.leg[side] = {{x * 0.16f, 0.30f + 0.09f * wave(own), 0.02f + 0.17f * wave(own + 0.25f)}, {x * 0.45f, 0, 1}, -42, x * 12, 1};
        }
        return s;
    });
}

}  // namespace

std::vector<Clip> gait_clips() {
    const struct { const char* clip; Dress dress; } DRESSED[] = {
        {"mx_walk_drunk", drunk}, {"mx_walk_strut", strut}, {"mx_walk_text", reads}, {"mx_walk_injured", limps}};
    std::vector<Clip> clips;
    for (const Gait& gait : GAITS) {
        Dress dress;
        for (const auto& row : DRESSED)
            if (gait.clip == std::string_view(row.clip)) dress = row.dress;
        clips.push_back(clip_of(gait, dress));
    }

    const auto made = [&](Gait gait, const char* name, const Dress& dress) {
        gait.clip = name;
        clips.push_back(clip_of(gait, dress));
    };
    const Gait &walk = gait("mx_walk"), &run = gait("run");
    const Vec3 chest{-0.02f, 1.330f, 0.36f}, aimed{-0.01f, 1.400f, 0.43f}, across{-0.11f, 1.13f, 0.24f}, down_left{0.62f, -0.42f, 0.62f};
    for (const char* name : {"pistol_walk", "mx_pistol_walk"}) made(walk, name, armed(Hold::PISTOL, chest, {0, -0.25f, 1}, 1));
    for (const char* name : {"rifle_walk", "mx_rifle_walk"}) made(walk, name, armed(Hold::LOW, across, down_left, 1));
    made(walk, "mx_pistol_aim_walk", armed(Hold::PISTOL, aimed, AHEAD, 0.5f));
    made(walk, "mx_rifle_aim_walk", armed(Hold::RIFLE, {-0.11f, 1.415f, 0.22f}, {0.10f, 0, 1}, 0.4f));
    Gait jog = run;
    jog.speed = 2.90f, jog.cycle = 0.76f, jog.stands = 0.38f, jog.lift = 0.13f, jog.lean = 8, jog.swing = 22;
    const Dress runs_with_rifle = armed(Hold::LOW, across + Vec3{0, 0.05f, 0}, {0.70f, 0.20f, 0.55f}, 2);
    made(jog, "rifle_run", runs_with_rifle);
    made(gait("run_fast"), "rifle_sprint", runs_with_rifle);
    made(jog, "pistol_run", armed(Hold::PISTOL, chest, {0, -0.25f, 1}, 2));

    Gait back = walk;
    back.speed = 1.37f, back.backward = true, back.strike = 8, back.push = 34, back.lean = -1, back.swing = 12;
    made(back, "pistol_walk_back", armed(Hold::PISTOL, aimed, AHEAD, 0.6f));
    made(back, "rifle_walk_back", armed(Hold::LOW, across, down_left, 1));
    made(back, "walk_back", {});
    for (const float side : {1.0f, -1.0f}) {    // the legs walk aslant, the chest looks ahead
        Gait strafe = walk;
        strafe.speed = 1.64f, strafe.stands = 0.56f, strafe.heading = side * 90, strafe.turned = side * 58;
        strafe.strike = 10, strafe.push = 40, strafe.twist = 4, strafe.sway = 0.012f, strafe.crouch = 0.015f;
        made(strafe, side > 0 ? "strafe_walk_l" : "strafe_walk_r", armed(Hold::PISTOL, aimed, AHEAD, 0.5f));
        if (side < 0) continue;
        made(strafe, "pistol_strafe", armed(Hold::PISTOL, chest, {0, -0.25f, 1}, 1));
        made(strafe, "rifle_strafe", armed(Hold::LOW, across, down_left, 1));
    }

    // How an aiming upper body takes the steps; the legs are another clip's.
    const struct { const char* gun; Hold hold; Vec3 at; } AIMS[] = {{"pistol", Hold::PISTOL, aimed},
        {"rifle", Hold::RIFLE, {-0.11f, 1.415f, 0.22f}}, {"shotgun", Hold::RIFLE, {-0.11f, 1.385f, 0.20f}}};
    for (const auto& aim : AIMS) {
        const std::string name = std::string("zg_") + aim.gun + "_aim_";
        made(walk, (name + "walk").c_str(), armed(aim.hold, aim.at, AHEAD, 0.5f));
        made(jog, (name + "run").c_str(), armed(aim.hold, aim.at - Vec3{0, 0.03f, 0}, AHEAD, 1.2f));
    }
    clips.push_back(swim());
    clips.push_back(tread_water());
    return clips;
}
