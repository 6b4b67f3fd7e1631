#include "studio/people/clips.h"

namespace {

constexpr Vec3 AHEAD{0, 0, 1};

Stance pistol_up() {
    Stance s;
    s.hips = {0, 0.925f, -0.01f};
    s.lean = {3, -10, 0}, s.chest = {5, 10, 0}, s.head = {3, 0, 0};
    s.leg[LEFT].foot = {0.130f, ANKLE, 0.110f}, s.leg[LEFT].yaw = 8;
    s.leg[RIGHT].foot = {-0.140f, ANKLE, -0.110f}, s.leg[RIGHT].yaw = -26;
    hold_gun(s, Hold::PISTOL, {0, 1.395f, 0.420f}, AHEAD);
    return s;
}

// Legs as for the pistol; the gun lies across the body, muzzle down.
Stance rifle_low() {
    Stance s = pistol_up();
    s.chest = {4, 2, 0};
    hold_gun(s, Hold::LOW, {-0.130f, 1.150f, 0.215f}, {0.60f, -0.45f, 0.66f});
    return s;
}

// The right hand at a place counted from the right shoulder joint, the gun level and straight ahead, whatever the
// chest does. Shoulder and hand depend on each other: a few rounds settle it.
Stance rifle_aimed(float turned) {
    Stance s = pistol_up();
    s.lean = {2, 0, 0}, s.chest = {4, -turned, 0}, s.head = {5, 0, -4};
    for (int round = 0; round < 6; ++round) {
        const Vec3 wrist = shoulder_of(s, RIGHT) + Vec3{-0.100f, -0.050f, 0.195f};
        hold_gun(s, Hold::RIFLE, wrist + Vec3{0.025f, 0.045f, 0.085f}, AHEAD);
        s.arm[LEFT].hand = {wrist.x, wrist.y, wrist.z + 0.30f};    // the line between the hands is level and straight
        s.arm[LEFT].rests = s.arm[RIGHT].rests = 1;
    }
    return s;
}

Clip held(const char* name, const Stance& stance, float length, float sway) {
    return clip_of(name, length, true, [&](float time) {
        Stance s = stance;
        breathe(s, time, length, sway);
        s.hips.x += 0.005f * sway * std::sin(2 * PI * time / length);
        return s;
    });
}

}  // namespace

std::vector<Clip> gun_clips() {
    std::vector<Clip> clips;
    clips.push_back(held("pistol_idle", pistol_up(), 2.1f, 0.6f));
    clips.push_back(held("pistol_aim", pistol_up(), 2.1f, 0.3f));
    clips.push_back(held("rifle_idle", rifle_low(), 2.1f, 0.8f));
    clips.push_back(held("rifle_aim", rifle_aimed(30), 2.1f, 0.3f));
    clips.push_back(held("mx_rifle_aim_idle", rifle_aimed(0.85f * 180 / PI), 3.0f, 0.3f));
    return clips;
}
