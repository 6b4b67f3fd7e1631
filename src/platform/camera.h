#pragma once
#include "platform/node.h"

#include <array>

// Where the picture is taken from.
class Camera : public Node { public:
    float fov = 60, near = 0.1f, far = 4000, flat_height = 0;                    // degrees, upright; flat_height: no perspective
    static Camera* current();  void look_through();  std::array<float, 16> projection() const;
    bool sees(Vec3 point) const, behind(Vec3 point) const;  Vec2 on_screen(Vec3 point) const;
};
