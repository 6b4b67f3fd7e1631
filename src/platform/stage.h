#pragma once
#include "platform/node.h"

// For tests: a scene without window and pictures, whose time passes when it is told to.
class Stage {
public:
    Stage();
    ~Stage();                                    // clears the scene away
    Node* top();
    void frame(float dt = 1 / 60.0f, int times = 1);     // whole frames, with as many ticks as are due
    void tick(int times = 1);                            // fixed steps alone
};
