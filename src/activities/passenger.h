#pragma once
#include "platform/node.h"

#include <vector>

class Car; class Game; class Humanoid;

// Who waits for the player's taxi, ambulance or pizza: at the kerb, on the way to the seat, in it, and out again at the end.
class Passenger : public Node {
public:
    Passenger* setup(Game* game, Vec3 at, Color dress, bool hurt);       // hurt: sits on the ground
    void board(Car& car), leave();
    bool gets_in() const { return _does == COMES || _does == BOARDS; }
    void step(float dt) override;

private:
    Game* _game = nullptr;
    Humanoid* _hum = nullptr;
    Handle<Car> _car;
    enum { WAITS, COMES, BOARDS, RIDES, LEAVES, GOES } _does = WAITS;
    float _t = 0;                                // s: at it so far
    std::vector<Vec3> _way;                      // to the door, the last point first
    Transform _from, _to;
    Vec3 _kerb;                                  // where he goes when he has got out
};
