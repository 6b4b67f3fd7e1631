#include "studio/people/clips.h"

std::vector<Clip> hurt_clips() {
    std::vector<Clip> clips;

    // Knees give way, hands reach out too late, the face meets the ground.
    Motion fall;
    fall.key(0, at_ease());
    fall.key(0.22f, [](Stance& s) {
        s.hips = {0, 0.86f, 0.05f}, s.lean = {14, 0, 2}, s.chest = {16, 6, 0}, s.head = {22, 4, 0}, s.looks = 0.5f;
        s.arm[LEFT].hand = {0.20f, 1.08f, 0.22f}, s.arm[RIGHT].hand = {-0.22f, 1.02f, 0.16f};
    });
    fall.key(0.52f, [](Stance& s) {
        s.hips = {0, 0.60f, 0.24f}, s.lean = {36, 4, 4}, s.chest = {18, 4, 0}, s.looks = 0;
        s.arm[LEFT].hand = {0.28f, 1.32f, 0.34f}, s.arm[RIGHT].hand = {-0.28f, 1.18f, 0.28f};
        for (Stance::Leg& leg : s.leg) leg.pitch = -38, leg.flies = 0.15f;
    });
    fall.key(0.86f, on_face(), [](Stance& s) { s.hips = {0, 0.135f, 0.62f}; }).hits();
    fall.key(0.96f, [](Stance& s) { s.hips.y = 0.150f, s.chest.x = -6, s.lean.x = 88; });
    fall.key(1.10f, on_face(), [](Stance& s) { s.hips = {0, 0.125f, 0.64f}; }).hits();
    fall.back(4.0f, 5);
    clips.push_back(clip_of("death_fall_forward", fall));
    return clips;
}
