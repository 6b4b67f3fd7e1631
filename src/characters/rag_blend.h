#pragma once
#include "platform/skeleton.h"

class PoseMod;

// Eases a skeleton from the pose in which it lay into what clip and pose layer make of it now, then goes.
class RagBlend : public Modifier {
public:
    std::vector<Quat> from;                      // by bone
    Transform hips_at;                           // in the world
    int hips = -1;                               // the bone; -1: not held
    float lasts = 0.4f;                          // s
    Handle<PoseMod> pose;                        // keeps what he holds in his hand

    void modify(Skeleton& skeleton, float dt) override;

private:
    float _gone = 0;
};
