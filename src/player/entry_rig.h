#pragma once
#include "platform/skeleton.h"

#include <array>

class PoseMod;

// Pulls a body to where it must be while it gets into a car or out of it: after its clips, and after its pose.
// Points are in the world, and NOWHERE leaves a part alone; directions are too, and 0 leaves it alone. Left comes first.
class EntryRig : public Modifier {
public:
    PoseMod* pm = nullptr;                       // whose bones it moves
    float w = 0;                                 // 0 to 1; at 0 it only measures

    Vec3 hips = NOWHERE, spine, chest, neck;     // spine: its lower half
    std::array<Vec3, 2> feet{NOWHERE, NOWHERE}, toes, knees;         // ankles; knees and elbows point there
    std::array<Vec3, 2> hands{NOWHERE, NOWHERE}, elbows;
    std::array<float, 2> hand_w{};

    Vec3 in_hips = NOWHERE;                      // read: where they were before it moved them
    std::array<Vec3, 2> in_feet{NOWHERE, NOWHERE};

    void clear();
    void modify(Skeleton& skeleton, float dt) override;
};
