/*
 * Builds the clips of people holding, aiming and firing pistols and rifles, and of throwing by
 * hand. The stances come first: pistol_up() sets legs and trunk, and both rifle stances start from
 * it and change what differs. held() and shot() work out the pose for a given moment by changing a
 * copy of one stance, while throws() and draw() pose the body at a few key times in a Motion.
 * gun_clips() gathers the results. Several clips share a stance, so draw_pistol ends in the pose
 * that pistol_idle sways around.
 */
#include "studio/people/clips.h"

namespace {

constexpr Vec3 AHEAD{0, 0, 1};

// The trunk is set before hold_gun(), an order the rifle stances keep: they alter the chest and
// then call it again. lean.y and chest.y are equal and opposite, 10 degrees each way.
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
        // shoulder_of() reads the stance as the last round left it: the first round works from the
        // pistol's arms, the later ones from the rifle's.
        const Vec3 wrist = shoulder_of(s, RIGHT) + Vec3{-0.100f, -0.050f, 0.195f};
        hold_gun(s, Hold::RIFLE, wrist + Vec3{0.025f, 0.045f, 0.085f}, AHEAD);
        s.arm[LEFT].hand = {wrist.x, wrist.y, wrist.z + 0.30f};    // the line between the hands is level and straight
        // Set after hold_gun() in each round, so these values stand in the finished stance
        // whatever the call put there.
        s.arm[LEFT].rests = s.arm[RIGHT].rests = 1;
    }
    return s;
}

Clip held(const char* name, const Stance& stance, float length, float sway) {
    return clip_of(name, length, true, [&](float time) {
        Stance s = stance;
        breathe(s, time, length, sway);
        // One whole sine in the clip's length: the shift is 0 at both ends, so the last pose meets
        // the first. With a sway of 0.5 the hips move 2.5 mm to each side.
        s.hips.x += 0.005f * sway * std::sin(2 * PI * time / length);
        return s;
    });
}

// The kick runs from the hands through the shoulders and is gone within a third of a second.
Clip shot(const char* name, const Stance& stance, float length, float fires, float back, float up) {
    return clip_of(name, length, false, [&](float time) {
        Stance s = stance;
        const float since = time - fires;
        // Zero before the shot, as a negative time would push the hands forward. Then a rise over
        // 0.022 s works against the decay: the peak is exp(-0.374), about 0.69, and a third of a
        // second after the shot 0.004 is left. With back = 0.016 the hands go back 11 mm at the
        // peak.
        const float kick = since < 0 ? 0 : std::exp(-since * 17) * std::min(1.0f, since / 0.022f);
        for (Stance::Arm& arm : s.arm) arm.hand += Vec3{0, 0.35f * back, -back} * kick;
        s.arm[RIGHT].fingers.y += up * kick, s.arm[LEFT].fingers.y += up * kick;
        s.chest.x -= 110 * back * kick, s.head.x += 40 * back * kick;
        return s;
    });
}

// Overarm, from the right: the arm trails the hips, the hand lets go at `leaves`.
Clip throws(const char* name, float starts, float leaves, float ends, bool over) {
    Motion m;
    m.key(0, at_ease()).key(starts, guard(), [](Stance& s) {
        s.arm[RIGHT].hand = {-0.16f, 1.22f, 0.22f}, s.arm[LEFT].hand = {0.10f, 1.24f, 0.28f};
    });
    // The wind-up, at 62% of the time from `starts` to `leaves`: 1.84 s for the throw, 0.74 s for
    // the toss.
    m.key(lerp(starts, leaves, 0.62f), [&](Stance& s) {
        s.hips = {-0.05f, 0.89f, -0.10f}, s.lean = {-8, -52, 6}, s.chest = {-12, -26, 8}, s.head = {0, 0, 0};
        s.arm[RIGHT] = {{-0.40f, over ? 1.62f : 1.00f, -0.30f}, {0, over ? 0.9f : -0.9f, -0.5f}, {0.2f, 0, 1},
            {-1, -0.5f, -0.3f}, 0.55f, 0, 0, 6};
        s.arm[LEFT] = {{0.22f, 1.55f, 0.46f}, {0.2f, 0.3f, 1}, {0, -1, 0}, {1, -0.5f, 0}, 0.1f, 0, 0, 0};
        s.leg[LEFT].foot = {0.11f, ANKLE + 0.08f, 0.30f}, s.leg[LEFT].pitch = 12, s.leg[RIGHT].yaw = -60;
    });
    m.key(leaves, [&](Stance& s) {
        s.hips = {0.02f, 0.88f, 0.16f}, s.lean = {7, 6, -3}, s.chest = {3, 12, -8};
        s.arm[RIGHT] = {{-0.20f, over ? 1.80f : 1.36f, 0.34f}, {0, 0.5f, 0.9f}, {0, -0.9f, 0.5f}, {-1, 0.2f, 0}, 0.10f, 0, 0, 8};
        s.arm[LEFT] = {{0.26f, 1.15f, 0.06f}, {0.2f, 0, 1}, {-0.8f, -0.5f, 0}, {0.8f, 0, -1}, 0.5f, 0, 0, 0};
        s.leg[LEFT].foot = {0.11f, ANKLE, 0.40f}, s.leg[LEFT].pitch = 0, s.leg[RIGHT].pitch = -42, s.leg[RIGHT].yaw = -20;
    });
    // `ends` has to lie more than 0.22 s after `leaves`, or this key would fall behind the guard
    // that follows it. The throw has 0.62 s, the toss 0.65 s.
    m.key(leaves + 0.22f, [](Stance& s) {
        s.hips.z = 0.20f, s.lean = {20, 24, 0}, s.chest = {20, 30, 0};
        s.arm[RIGHT] = {{0.10f, 1.02f, 0.34f}, {0.4f, -0.8f, 0.3f}, {0.3f, 0, -1}, {-0.8f, 0, -0.4f}, 0.25f, 0, 0, 0};
    });
    m.key(ends, guard()).key(ends + 0.25f, at_ease());
    return clip_of(name, m);
}

Clip draw() {
    Motion m;
    m.key(0, at_ease()).key(0.19f);
    m.key(0.52f, [](Stance& s) {    // at the holster
        s.chest = {4, -8, 3}, s.head = {14, -8, 0};
        s.arm[RIGHT] = {{-0.245f, 1.010f, -0.030f}, {0, -1, 0.25f}, {0.95f, 0, 0}, {-0.5f, 0.35f, -1}, 0.6f, 0.4f, 0, 7};
    });
    m.key(0.78f, [](Stance& s) {
        s.arm[RIGHT] = {{-0.200f, 1.170f, 0.090f}, {0.1f, -0.15f, 1}, {0.95f, 0, 0}, {-0.6f, 0, -1}, 0.82f, 0.75f, 0, 4};
        s.arm[LEFT].hand = {0.14f, 1.20f, 0.24f}, s.arm[LEFT].fingers = {-0.5f, 0.2f, 0.8f}, s.head = {6, 0, 0};
    });
    // The same stance at two times, so the gun is still for the last 0.19 s.
    m.key(1.07f, pistol_up()).key(1.26f, pistol_up());
    return clip_of("draw_pistol", m);
}

}  // namespace

std::vector<Clip> gun_clips() {
    std::vector<Clip> clips;
    for (const char* name : {"pistol_idle", "pistol_aim", "mx_pistol_idle", "mx_pistol_aim_idle", "zg_pistol_aim_idle"}) clips.push_back(held(name,
        pistol_up(), 2.1f, 0.5f));
    for (const char* name : {"rifle_idle", "mx_rifle_idle"}) clips.push_back(held(name, rifle_low(), 2.1f, 0.8f));
    clips.push_back(held("rifle_aim", rifle_aimed(30), 2.1f, 0.3f));
    // 0.85 rad in degrees, about 48.7, against 30 for rifle_aim.
    const Stance bladed = rifle_aimed(0.85f * 180 / PI);
    for (const char* name : {"mx_rifle_aim_idle", "zg_rifle_aim_idle", "zg_shotgun_aim_idle"}) clips.push_back(held(name, bladed, 3.0f, 0.3f));
    // Fires at 1.38 s, which leaves 0.52 s for the kick to fade below a thousandth, so the clip
    // ends in the plain stance.
    clips.push_back(shot("mx_pistol_shoot", pistol_up(), 1.9f, 1.38f, 0.016f, 0.09f));
    clips.push_back(shot("mx_rifle_fire", bladed, 0.6f, 0.01f, 0.014f, 0.03f));
    clips.push_back(throws("mx_grenade_throw", 1.45f, 2.08f, 2.70f, true));
    clips.push_back(throws("mx_grenade_toss", 0.40f, 0.95f, 1.60f, false));
    clips.push_back(draw());
    return clips;
}
