#pragma once
#include "platform/control.h"
#include "platform/visual.h"

#include <functional>
#include <memory>
#include <vector>

class Game;

// Slow motion: the one part of the game that changes the speed of time. It counts true time, and runs on in a pause.
// The player's own slow motion costs energy; what the game grants is free.
class BulletTime : public Node {
public:
    static BulletTime* I;                        // the one instance; null in the title menu

    bool active = false;                         // switched on by the player
    float energy = 1;                            // 0 to 1
    float amount = 0;                            // 0 to 1: how far it has faded in

    BulletTime* setup(Game* game, Control* layer);
    void toggle();                               // does nothing on too little energy
    void auto_(float seconds = 0.9f);            // a moment granted by the game, such as a dodge
    void hitstop(float ms = 65, float scale = 0.06f);          // near freeze on a heavy hit
    bool slow() const;                           // either kind is running
    float player_k() const;                      // the player moves up to twice as fast as the slowed world
    int bullets() const { return int(_bullets.size()); }       // that can be seen in flight
    void bullet(Vec3 from, Vec3 to, std::function<void()> arrived, float speed = 140);    // one that can be seen
    void rehearse(Vec3 at);                      // shows all that it leaves in the air, so that none is prepared in play

    BulletTime();
    ~BulletTime() override;
    void step(float dt) override, fixed_step(float dt) override;

private:
    struct Flying { Handle<Node> carrier; Vec3 from, dir; float far = 0, gone = 0, ring = 0, speed = 0; std::function<void()> arrived; };
    struct Ring { Handle<Visual> look; float age = 0; };
    void _leave_ring(Vec3 at, Vec3 dir);
    static void _draw_trail(Node& carrier, float gone);

    Game* _game = nullptr;
    Handle<Control> _effect;
    Handle<Bar> _meter;
    float _auto_t = 0, _stop_t = 0, _stop_scale = 0.06f;       // s of true time
    int64_t _last_us = 0;
    std::vector<Flying> _bullets;
    std::vector<Ring> _rings;
};
