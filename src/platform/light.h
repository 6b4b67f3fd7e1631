#pragma once
#include "platform/node.h"

// Sun, lamps and beams. Suns and beams shine along -z.
class Light : public Node {
public:
    enum Kind { SUN, POINT, SPOT } kind = POINT;
    Color color;
    float energy = 1;
    float range = 5;                             // m
    float angle = 0.56f;                         // rad, from a beam's middle to its edge
    float falloff = 1;                           // 1: half as bright twice as far away; 2: a quarter, as small lamps are
    float shine = 0.5f;                          // how much it shows in glossy things
    float to = 0, fade = 0;                      // m from the camera where it ends, and the width of the fading; 0: always there
    bool stands = false;                         // place, colour and range never change: any number of these is one cost
    bool shadow = false;                         // of the first sun alone
    uint32_t layers = ~0u;                       // which visuals a sun lights

protected:
    void _enlist() override;
    void _delist() override;

private:
    friend struct LightList;
    int _listed = -1;
};
