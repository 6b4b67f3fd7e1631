#pragma once
#include "platform/node.h"

#include <string>

class Game;
class Missions;

// Plays the story without a player at the keys: --missiontest all of it, --missiontest=4 one mission. Ends with 1 when one fails.
class MissionTrial : public Node {
public:
    explicit MissionTrial(Game& game) : game(game) {}
    bool read(const std::string& mission);
    void step(float dt) override;

private:
    void _drive(Missions& story), _end(int status);
    void _move_to(Vec3 point);
    void _enter(class Car* car);

    Game& game;
    int _mission = 0;
    bool _all = true, _begun = false;
    float _t = 0, _total = 0;                    // s since the last deed, and in all
    std::string _last;
};
