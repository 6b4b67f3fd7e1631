#pragma once
#include "diagnostics/hands.h"

class Missions;
struct MissionStep;

// Plays the story as a person does who reads the objective and follows the gold line: by keys and mouse.
class StoryPlayer : public Hands {
public:
    using Hands::Hands;
    Task play(int first, int last, int tries);   // missions counted from 1, with the pay of those before; each of them may fail that often
    bool won = false;
    std::string why;                             // the last one failed

private:
    Task _mission(), _step(const MissionStep& s), _drop(), _chase(), _ram(Handle<Car> target), _escort();
    std::vector<Ped*> _foes() const;
};
