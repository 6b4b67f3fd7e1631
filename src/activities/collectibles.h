#pragma once
#include "platform/node.h"

#include <map>
#include <string>
#include <vector>

class Car; class Game; class Ped; class World;

// Things to do between two errands: jumps off the city's ramps, and a minute of mayhem wherever a red mask floats. Also the
// line that counts what the player has found and done.
class Collectibles : public Node {
public:
    static Collectibles* I;                      // null in the arena

    std::map<int, bool> jumps_done, ramp_done;   // by ramp; by mask
    struct Rampage { float t = 0; std::vector<Handle<Ped>> alive; int i = -1, kills = 0; } rampage;      // s left; whom it counts; i -1: none runs
    bool busy() const { return rampage.i >= 0; }

    void caught();                               // or dead: the mayhem is over
    std::string counts() const;                  // what was found and done, of how much

    Collectibles* setup(Game* game);
    void step(float dt) override;
    void leaving() override;

private:
    struct Mask { Vec3 pos; Node* node = nullptr; int i = 0; };
    void _jump(float dt), _begin_mayhem(const Mask& mask), _mayhem(float dt);
    int _ramp_at(Vec3 place) const;              // -1: none near
    void _save() const;

    Game* _game = nullptr;
    World* _world = nullptr;
    std::vector<Mask> _masks;
    float _air_t = 0;                            // s of the jump
    Vec3 _air_from;
    int _air_ramp = -1;
};
