#pragma once
#include "platform/node.h"

class Car; class Game; class Humanoid;

// Who waits for the player's taxi or ambulance: at the kerb, on the way to the seat, in it, and out again at the end.
class Passenger : public Node {
public:
    Passenger* setup(Game* game, Vec3 at, Color dress, bool hurt);       // hurt: sits on the ground
    void board(Car& car), leave();
    bool gets_in() const { return _does == BOARDS; }
    void step(float dt) override;

private:
    Game* _game = nullptr;
    Humanoid* _hum = nullptr;
    Handle<Car> _car;
    enum { WAITS, BOARDS, RIDES, LEAVES, GOES } _does = WAITS;
    float _t = 0, _takes = 0;                    // s: at it so far, and from the kerb to the seat
    Transform _from, _to;
};
