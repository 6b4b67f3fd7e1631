#pragma once
#include "platform/visual.h"

// Whom the player would hit: an arrow that hangs over the person, and a ring around the feet.
class AimMarker : public Node {
public:
    void show_over(const Node* person);          // null: over nobody
    void entered() override;

private:
    Visual *_arrow = nullptr, *_ring = nullptr;
};
