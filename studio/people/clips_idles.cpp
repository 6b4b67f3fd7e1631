#include "studio/people/clips.h"

std::vector<Clip> idle_clips() {
    std::vector<Clip> clips;
    clips.push_back(clip_of("breathing_idle", 3.0f, true, [](float time) {
        Stance s;
        breathe(s, time, 3.0f);
        s.hips.x += 0.006f * std::sin(2 * PI * time / 3.0f);
        return s;
    }));
    return clips;
}
