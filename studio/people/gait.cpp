#include "studio/people/gait.h"

#include <algorithm>

namespace {

constexpr float DEGREE = PI / 180;
constexpr float LEG_LENGTH = 0.817f;             // m: hip joint to ankle, not quite stretched
constexpr float BEHIND[] = {0.09f, 0.17f};       // walking, running: a foot stays longer behind the hips than before them: the heel rises there

float wave(float phase) { return std::cos(2 * PI * phase); }

float running(const Gait& gait) { return smoothstep(0.55f, 0.40f, gait.stands); }    // 0 walks, 1 runs

struct Foot { float along, up, pitch; };         // along the way: m ahead of the hips

// On the ground: 0 is contact, 1 the moment when the toes leave.
Foot standing(const Gait& gait, float k) {
    const float travel = gait.speed * gait.cycle * gait.stands;
    const float toes_up = gait.strike * smoothstep(0.22f, 0.0f, k);
    const float heel_up = gait.push * std::pow(std::clamp((k - 0.50f) / 0.50f, 0.0f, 1.0f), 1.7f);
    return {travel * (0.5f - lerp(BEHIND[0], BEHIND[1], running(gait)) - k), 0, toes_up - heel_up};
}

Foot foot_at(const Gait& gait, float phase) {
    phase -= std::floor(phase);
    if (phase < gait.stands) return standing(gait, phase / gait.stands);

    // In the air: leaves at the speed of the ground, so that nothing jerks, and comes down already on its way back. Runners
    // don't reach out as far as that would take the foot.
    const float back = lerp(1.0f, 0.62f, running(gait));
    const float k = (phase - gait.stands) / (1 - gait.stands), k2 = k * k, k3 = k2 * k;
    const Foot from = standing(gait, 1), to = standing(gait, 0);
    const float ground = -gait.speed * gait.cycle * (1 - gait.stands);
    Foot foot;
    foot.along = (2 * k3 - 3 * k2 + 1) * from.along + (k3 - 2 * k2 + k) * ground + (-2 * k3 + 3 * k2) * to.along +
                 (k3 - k2) * ground * back;
    const float pitch = lerp(from.pitch, 0, smoothstep(0, 0.55f, k));
    foot.pitch = pitch + to.pitch * smoothstep(0.55f, 1, k);
    foot.up = gait.lift * std::pow(std::sin(PI * std::pow(k, 0.85f)), 1.5f);
    return foot;
}

}  // namespace

Stance step_of(const Gait& gait, float phase, float hips_down) {
    Stance s;
    const float middle = gait.stands / 2;
    if (gait.backward) phase = gait.stands - phase;    // the left foot still touches down at 0
    const float high = gait.stands > 0.5f ? wave(2 * (phase - middle)) : -wave(2 * (phase - middle));
    const float over_left = wave(phase - middle), left_ahead = wave(phase);

    const Quat hips_face = turn_about(UP, gait.turned * DEGREE), way = turn_about(UP, gait.heading * DEGREE);
    s.hips = {gait.sway * over_left, rig()[0].at.y - hips_down - gait.crouch + gait.bob * (high - 1), 0};
    s.hips = hips_face * s.hips;
    s.lean = {gait.lean * 0.4f, gait.turned - gait.twist * left_ahead, gait.roll * over_left};
    s.chest = {gait.lean * 0.6f, -gait.turned + gait.twist * 1.9f * left_ahead, -gait.roll * 1.3f * over_left};
    s.head = {2, 0, 0};

    for (int side : {LEFT, RIGHT}) {
        const float x = side == LEFT ? 1 : -1, own = phase + (side == LEFT ? 0 : 0.5f);
        const Foot foot = foot_at(gait, own);
        s.leg[side].foot = way * Vec3{0, ANKLE + foot.up, foot.along} + hips_face * Vec3{x * gait.apart, 0, -0.01f};
        s.leg[side].pitch = foot.pitch;
        s.leg[side].yaw = gait.turned + x * 6;
        s.leg[side].knee = {x * 0.07f, 0, 1};

        // Arms hang from the shoulder and swing against the legs; the elbow gives most when the hand is in front.
        const float ahead = -wave(own - 0.02f);
        const float runs = running(gait), upper = gait.swing * (ahead + lerp(0.15f, -0.45f, runs)) * DEGREE;
        const float lower = upper + (gait.elbow * (0.78f + 0.22f * ahead) + lerp(1, 6, runs)) * DEGREE;
        const Vec3 shoulder = rig()[rig_bone(side == LEFT ? "LeftArm" : "RightArm")].at;
        const Vec3 arm = unit(Vec3{x * lerp(0.20f, 0.34f, runs), -std::cos(upper), std::sin(upper)});
        const Vec3 forearm = unit(Vec3{x * (0.10f - 0.25f * std::sin(lower)), -std::cos(lower), std::sin(lower)});
        s.arm[side].hand = shoulder + Vec3{-x * 0.005f, -0.01f, 0} + arm * 0.288f + forearm * 0.268f;
        s.arm[side].fingers = unit(forearm + Vec3{0, -0.15f, 0.05f});
        s.arm[side].palm = {-x, -0.1f, -0.25f + 0.25f * std::sin(lower)};
        s.arm[side].elbow = {x * 0.35f, -0.2f * std::sin(upper), -1};
        s.arm[side].fist = lerp(0.28f, 0.72f, runs);
    }
    return s;
}

float hips_down(const Gait& gait) {
    float down = 0;
    for (int k = 0; k < 48; ++k) {
        const Stance s = step_of(gait, k / 48.0f, 0);
        Pose pose = pose_of(s);
        for (int side : {LEFT, RIGHT}) {
            // A foot must be reached while it stands; in the air the leg may be a little short.
            const float phase = k / 48.0f + (side == LEFT ? 0 : 0.5f);
            if (phase - std::floor(phase) > gait.stands) continue;
            const Vec3 hip = pose.at[rig_bone(side == LEFT ? "LeftUpLeg" : "RightUpLeg")];
            const Stance::Leg& leg = s.leg[side];
            const Vec3 pivot{0, leg.pitch > 0 ? -ANKLE : -0.068f, leg.pitch > 0 ? -0.060f : 0.125f};
            const Quat yaw = turn_about(UP, leg.yaw * DEGREE), pitch = turn_about({1, 0, 0}, -leg.pitch * DEGREE);
            const Vec3 ankle = leg.foot + yaw * (pivot - pitch * pivot);
            const float across = length(level(ankle - hip));
            const float most = std::sqrt(std::max(0.0f, LEG_LENGTH * LEG_LENGTH - across * across));
            down = std::max(down, hip.y - ankle.y - most);
        }
    }
    return down;
}

Clip clip_of(const Gait& gait, const std::function<void(Stance&, float)>& dress) {
    const float down = hips_down(gait);
    return clip_of(gait.clip, gait.cycle, true, [&](float time) {
        Stance stance = step_of(gait, time / gait.cycle, down);
        if (dress) dress(stance, time / gait.cycle);
        return stance;
    });
}
