#pragma once
#include "platform/node.h"

#include <vector>

class Car; class Game; class Ped;

// A crew waits beside its van for what the player brings: one of them comes running as he stops, takes it out of the back of
// his car and carries it over. Then they stay there and talk about it.
class Unloading : public Node {
public:
    Unloading* setup(Game* game, Car& van, const std::vector<Handle<Ped>>& crew);
    void come(Car& his);                         // he has all but stopped
    void end();                                  // it is theirs, or he doesn't bring it any more
    void step(float dt) override;

private:
    Ped* _one() const;                           // who does it: the first whom nobody has driven away
    void _take(Ped& one), _rest();

    Game* _game = nullptr;
    Handle<Car> _van, _his;
    std::vector<Handle<Ped>> _crew;
    enum { WAITS, COMES, CARRIES, RESTS } _does = WAITS;
    Vec3 _home;                                  // where he waited
    bool _theirs = false, _over = false;         // he has come to a stop before the end; nobody waits for him any more
    float _t = 0;                                // s at the back of a car
};
