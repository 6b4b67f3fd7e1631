#pragma once
#include "platform/visual.h"

class World;

// Blades that stand up from the lawns around the camera: a square metre of them on each one of grass. They grow with every step
// towards them, so that none appears.
class Turf : public Visual {
public:
    explicit Turf(const World& world);
    void step(float dt) override;

    static void lay_over(World& world, Vec2 middle, float heading, Vec2 size);      // none there from now on, but a floor of bricks

private:
    const World& world;
    Vec3 _seen_from{1e9f, 0, 0};
};
