#pragma once
#include "platform/body.h"

// Holds its children `length` behind it (+z), nearer when something is in the way.
class CameraArm : public Node {
public:
    float length = 2, probe = 0.25f, margin = 0.25f;     // m; probe: radius of the ball that feels the way
    float comes_back = 0;                                // s until it is long again, once the way is free; 0: at once
    float bends = 0.3f;                                  // m that it may end up aside, along a wall
    float shows = 0;                                     // m before its middle: a wall that is nearer isn't drawn; 0: walls stop the view
    uint32_t mask = 1;
    Handle<Body> without;

protected:
    void _enlist() override, _delist() override;

private:
    friend struct CameraArms;
    Vec3 _held;                                  // where, in its own space
    float _lacks = 0;                            // m of its length that floors keep the picture from
};
