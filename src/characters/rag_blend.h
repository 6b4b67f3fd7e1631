#pragma once
#include "platform/skeleton.h"

// Eases a skeleton from the pose in which it lay into the clip that plays now, then goes.
class RagBlend : public Modifier {
public:
    std::vector<Quat> from;                      // by bone
    Transform hips_at;                           // in the world
    int hips = -1;                               // the bone; -1: not held
    float lasts = 0.4f;                          // s

    void modify(Skeleton& skeleton, float dt) override;

private:
    float _gone = 0;
};
