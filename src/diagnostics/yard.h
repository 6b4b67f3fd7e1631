#pragma once
#include "platform/math.h"

class Camera;
class Light;
class Node;

// An empty yard with tiles of one metre, by day or under coloured lamps, where models, clips and faces are looked at.
class Yard {
public:
    explicit Yard(Node* parent);
    void night(bool on, bool lamps = true);
    void frame(const Box& what, float heading, float pitch = 0.22f, float fill = 1.1f);     // looks at it from there
    void cut(Vec3 at);                           // from here on nothing shows that lies nearer than that
    void ground(bool shown);

private:
    Light* _sun;
    Node *_floor, *_lamps;
    Camera* _eye;
};

Box box_of(const Node& model);                   // all that can be seen of it, in the world
