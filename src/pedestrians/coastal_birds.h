#pragma once
#include "platform/node.h"

#include <vector>

class Game;
class Visual;

// Gulls that circle over open water near the player. When he has gone far they move after him, but only unseen.
class CoastalBirdsT358 : public Node {
public:
    Game* game = nullptr;
    struct Bird {
        float phase, radius, height;             // rad on its circle; m; m over the sea
        float speed, flap;                       // rad/s; s and rad by which its wings are ahead
        bool distant;                            // flies high and hardly beats its wings
    };
    std::vector<Bird> birds;
    Vec3 anchor;                                 // the flock's middle, on the sea
    bool ready_ok = false;                       // a flock has been placed
    float clock = 0;                             // s of flight

    void setup(Game* game);
    void step(float dt) override;
    static float wing_angle(const Bird& bird, float t);      // rad

private:
    void _build(Vec3 around);
    void _fly();
    bool _water_loop(Vec2 centre) const;
    Visual* _parts[3] = {};                      // body, left wing, right wing; null: no model, no flock
    float _refresh = 4;                          // s
    Vec3 _sought_from;                           // where he was when they came here
};
