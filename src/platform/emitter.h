#pragma once
#include "platform/visual.h"

// Many small copies of a mesh that fly and fade: smoke, sparks, spray. Every member may change while it runs.
class Emitter : public Visual {
public:
    bool emitting = true;                        // off: no new ones, those in the air live on
    bool once = false;                           // stops by itself after `amount`; emitting = true starts it again
    bool in_world = true;                        // particles stay behind when the emitter moves
    bool along = false;                          // each turns its y axis along its way: streaks
    int amount = 16;                             // in the air at a time
    float life = 1;                              // s, of each particle
    float burst = 0;                             // 0: spread evenly over `life`, 1: all at once
    float spread = 0.78f;                        // rad, around `direction`
    float drag = 0;                              // part of the speed lost in a second, for small values
    Vec3 direction = UP;                         // in the emitter's space
    Vec3 gravity{0, -9.8f, 0};                   // m/s², in the world's space, or the emitter's when they move with it
    Vec3 area;                                   // size of the box in which they begin
    Vec2 speed{1, 2}, size{1, 1}, spin;          // least and most: m/s, times the mesh, rad/s about its z axis
    std::vector<float> sizes;                    // over the life of a particle, evenly spaced
    std::vector<Color> colors;

    Emitter();

protected:
    void _enlist() override;
    void _delist() override;

private:
    friend struct Emitters;                      // emitter.cpp
    struct Particle {
        Vec3 at, way;
        Basis turn;                              // its place begins turned like this
        float age, size, roll, spin;
    };
    void _advance(float dt);
    void _begin(const Transform& from, float ago);
    void _show(const Transform& place);

    std::vector<Particle> _particles;
    float _time = 0;                             // into the present round of `amount` particles
    int _begun = 0;                              // of the present round
    bool _ran = false;
    Transform _last_place;
};
