#pragma once
#include "platform/node.h"

#include <array>

// Where the picture is taken from: along -z.
class Camera : public Node {
public:
    float fov = 60;                              // degrees, from the lower to the upper edge
    float near = 0.1f, far = 4000;               // m
    float flat_height = 0;                       // m from edge to edge, without perspective; 0: with it
    float drawn_from = 0;                        // m that its picture is taken from farther back: out of a house, through its wall

    static Camera* current();                    // null without one; the first to enter a scene, until another is looked through
    void look_through();
    Transform lens() const;                      // where the picture is taken from
    std::array<float, 16> projection() const;    // column after column
    bool sees(Vec3 point) const;
    bool behind(Vec3 point) const;
    Vec2 on_screen(Vec3 point) const;            // canvas units; for points in front of it

protected:
    void _enlist() override;
};
