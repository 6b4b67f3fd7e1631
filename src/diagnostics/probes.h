#pragma once
#include "platform/task.h"

#include <string>

class Game;

// Longer looks at the running game, each begun by its own switch: it stages what it measures, tells it line by line and
// ends the program, or leaves it running.
class Probe : public Node {
public:
    using Play = Task (*)(Probe& probe);
    Probe(Game& game, Play play, std::string value) : game(game), value(std::move(value)), _play(play) { runs = ALWAYS; }
    void entered() override { _begin(); }

    Game& game;
    std::string value;                           // what stood behind the switch
    int wrong = 0;
    [[gnu::format(printf, 3, 4)]] void expect(bool right, const char* what, ...);
    void end();                                  // the program, with status 1 when something was wrong
    Task picture(std::string path);              // of this very frame

private:
    Task _begin();
    Play _play;
};

Task performance_scenario(Probe& p);             // ZG_T6SCEN: a turn, a drive, four leaps; how long frames took: probe_pace.cpp
Task hitch_test(Probe& p);                       // --hitchtest: half a minute of everything, by keys and mouse
Task hitch_probe(Probe& p);                      // --hitchprobe: what turned up just before a long frame; =50: one in which the main thread worked that many ms
Task people_from_afar(Probe& p);                 // ZG_CHARSHOT=FOLDER: their plainer forms beside the whole ones: probe_people.cpp
Task draw_test(Probe& p);                        // ZG_DRAWTEST=FOLDER: he draws his pistol; blood on walls and on glass
Task street_life(Probe& p);                      // --pedtest: what people do in the street, and how they answer a crash
Task float_check(Probe& p);                      // --floatcheck: does a vehicle hang in the air? =probe hangs one up: probe_cars.cpp
Task drown_test(Probe& p);                       // --drowntest: a car in the sea, and who sits in it
Task boat_test(Probe& p);                        // --boattest: from the quay into every moored boat
Task side_test(Probe& p);                        // --sidetest: a race, a house, a turf, a job: probe_side.cpp
