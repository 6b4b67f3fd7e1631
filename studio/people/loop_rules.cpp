#include "studio/people/rules.h"

#include "studio/people/rig.h"
#include "studio/studio.h"

#include <algorithm>

// What gaits and idles must keep: feet that stand don't slide, a row of gaits is in step, and no loop shows its seam.

namespace {

// Feet move at these speeds while they stand, in m/s. A row of gaits is blended by its phase, so the lengths count, too.
struct Pace { const char* clip; float speed, cycle; };
constexpr Pace PACES[] = {
    {"walk", 1.40f, 1.10f}, {"mx_run", 3.60f, 0.70f}, {"mx_sprint", 6.00f, 0.60f}, {"mx_walk", 1.40f, 1.10f}, {"rifle_run", 2.90f, 0.76f},
    {"run", 4.30f, 0.66f}, {"pistol_walk_back", 1.37f, 1.10f}, {"strafe_walk_l", 1.64f, 1.10f}, {"strafe_walk_r", 1.64f, 1.10f},
    {"pistol_walk", 1.40f, 1.10f}, {"rifle_walk", 1.40f, 1.10f}, {"mx_walk_f", 1.40f, 1.10f}, {"mx_walk_drunk", 1.40f, 1.10f},
    {"mx_walk_strut", 1.40f, 1.10f}, {"mx_walk_text", 1.40f, 1.10f}, {"mx_walk_injured", 1.40f, 1.10f}, {"mx_pistol_walk", 1.40f, 1.10f},
    {"mx_rifle_walk", 1.40f, 1.10f}, {"Walk", 1.67f, 1.04f}, {"Run", 4.30f, 0.66f}, {"jog", 2.90f, 0.76f}, {"run_fast", 5.20f, 0.62f},
    {"walk_back", 1.37f, 1.10f}, {"pistol_run", 2.90f, 0.76f}, {"pistol_strafe", 1.64f, 1.10f}, {"rifle_sprint", 5.20f, 0.62f},
    {"rifle_strafe", 1.64f, 1.10f}, {"rifle_walk_back", 1.37f, 1.10f}, {"mx_pistol_aim_walk", 1.40f, 1.10f}, {"mx_rifle_aim_walk", 1.40f, 1.10f},
};

// Who stands keeps his feet where they are. Lengths in seconds, where somebody counts on them.
struct Stand { const char* clip; float length = 0; };
constexpr Stand STANDS[] = {
    {"breathing_idle", 3.0f}, {"mx_idle_cool", 5.0f}, {"mx_idle"}, {"pistol_idle", 2.1f}, {"rifle_idle", 2.1f}, {"mx_idle_breath"}, {"mx_idle_happy"},
    {"mx_idle_bored"}, {"mx_idle_look"}, {"mx_idle_text"}, {"mx_idle_phone"}, {"mx_idle_argue"}, {"mx_fight_idle"}, {"mx_pistol_idle"},
    {"mx_rifle_idle"}, {"mx_pistol_aim_idle"}, {"mx_rifle_aim_idle"}, {"rifle_aim"}, {"pistol_aim"}, {"idle_stance"}, {"injured_idle"},
    {"mx_crouch_idle"},
};

const char* const TOES[] = {"LeftToeBase", "RightToeBase"};
const char* const ANKLES[] = {"LeftFoot", "RightFoot"};

Vec3 at(const Clip& clip, const char* bone, float time) { return pose_of(clip, time).at[rig_bone(bone)]; }

// The speed of the lower foot's toes, as the game measures it: the middle one of 48 pieces of the cycle.
void check_pace(const Clip& clip, const Pace& pace) {
    constexpr int PARTS = 48;
    const char* const name = clip.name.c_str();
    must(std::abs(clip.length - pace.cycle) < 0.001f, "%s lasts %.3f s instead of %.2f", name, clip.length, pace.cycle);
    Vec3 toes[2][PARTS + 1], ankles[2][PARTS + 1];
    float low[2] = {9, 9};
    for (int k = 0; k <= PARTS; ++k)
        for (int foot : {0, 1}) {
            const Pose pose = pose_of(clip, clip.length * k / PARTS);
            toes[foot][k] = pose.at[rig_bone(TOES[foot])], ankles[foot][k] = pose.at[rig_bone(ANKLES[foot])];
            low[foot] = std::min(low[foot], toes[foot][k].y);
        }
    std::vector<float> speeds;
    float slide = 0;
    Vec3 planted[2] = {NOWHERE, NOWHERE}, way;
    for (int k = 0; k < PARTS; ++k) {
        const float high[] = {toes[0][k].y - low[0], toes[1][k].y - low[1]};
        const int foot = high[0] < high[1] ? 0 : 1;
        if (high[foot] > 0.04f) continue;
        const Vec3 back = level(toes[foot][k + 1] - toes[foot][k]);
        speeds.push_back(length(back) * PARTS / clip.length);
        way -= back;
        // Seen from the ground a standing foot stays: its own way and the body's cancel out.
        for (int other : {0, 1}) {
            if (high[other] > 0.003f) { planted[other] = NOWHERE; continue; }
            const Vec3 now = level(toes[other][k]);
            if (somewhere(planted[other])) slide = std::max(slide, std::abs(length(now - planted[other]) - pace.speed * clip.length / PARTS));
            planted[other] = now;
        }
    }
    std::sort(speeds.begin(), speeds.end());
    const float speed = speeds.size() > 3 ? speeds[speeds.size() / 2] : 0;
    must(std::abs(speed - pace.speed) < 0.02f, "%s moves at %.3f m/s instead of %.2f", name, speed, pace.speed);
    must(slide < 0.010f, "%s: feet slide %.0f mm within a step", name, slide * 1000);

    // It begins as the left foot comes down, furthest ahead of the hips. A foot's heel is down until it pushes off.
    way = unit(way);
    float furthest = -9;
    for (int k = 0; k < PARTS; ++k)
        if (toes[0][k].y - low[0] < 0.04f) furthest = std::max(furthest, dot(toes[0][k], way));
    const float step = pace.speed * clip.length / PARTS;         // it comes down already on its way back
    must(dot(toes[0][0], way) > furthest - 0.05f - step && dot(toes[0][0] - toes[1][0], way) > 0.1f,
        "%s doesn't begin with the left foot's contact", name);
    for (int foot : {0, 1}) {
        int stands = 0, flat = 0;
        for (int k = 0; k < PARTS; ++k)
            if (toes[foot][k].y - low[foot] < 0.003f) ++stands, flat += ankles[foot][k].y < rig()[rig_bone(ANKLES[foot])].at.y + 0.035f;
        must(flat * 5 > stands * 3, "%s: the heel of %s is down for only %d of %d moments in which the foot stands", name, ANKLES[foot], flat, stands);
    }
}

void check_stand(const Clip& clip, const Stand& stand) {
    const char* const name = clip.name.c_str();
    if (stand.length > 0) must(std::abs(clip.length - stand.length) < 0.001f, "%s lasts %.2f s instead of %.2f", name, clip.length, stand.length);
    for (const char* toes : TOES)
        for (float time = 0; time < clip.length; time += 0.1f) {
            const float off = length(at(clip, toes, time) - at(clip, toes, 0));
            if (off > 0.010f) return must(false, "%s: a foot slips by %.0f mm", name, off * 1000);
        }
}

}  // namespace

void check_loop(const Clip& clip) {
    const char* const name = clip.name.c_str();
    const Pose first = pose_of(clip, 0), last = pose_of(clip, clip.length);
    for (int i = 0; i < BONES; ++i)
        must(length(first.at[i] - last.at[i]) < 0.002f, "%s: %s jumps where the loop closes", name, rig()[i].name.c_str());
    for (const Pace& pace : PACES)
        if (clip.name == pace.clip) check_pace(clip, pace);
    for (const Stand& stand : STANDS)
        if (clip.name == stand.clip) check_stand(clip, stand);

    // Hands are never flat as at rest: a walking man would paddle.
    for (const char* finger : {"LeftHandMiddle2", "RightHandMiddle2"})
        must(clip.name == "mx_swim" || clip.name == "mx_tread_water" || std::abs(first.local(rig_bone(finger)).w) < 0.998f,
            "%s: %s is stretched", name, finger);
}

std::vector<std::string> looping_clips() {
    std::vector<std::string> names;
    for (const Pace& pace : PACES)
        if (pace.clip[0] > 'Z') names.push_back(pace.clip);      // those of the single body have capitals
    for (const Stand& stand : STANDS) names.push_back(stand.clip);
    return names;
}
