#pragma once
#include "platform/node.h"

#include <map>
#include <memory>
#include <string>
#include <vector>

class Game;
class Light;
class Material;
class Visual;

// The clock of the city, and all that follows it: sun and moon, sky, air, lamps, traffic signals.
class CityLife : public Node {
public:
    static constexpr float DAY = 960;  // s of game time that 24 hours take

    float tod = 17;                    // hour, 0 to 24; new games begin in the golden evening
    bool frozen = false;
    float night = 0;                   // 0 by day to 1 by night

    std::vector<Vec3> lamp_heads;      // where street lamps shine from
    std::vector<Light*> lamp_pool;     // the few that are real lights, around the camera; visible ones are lit
    std::shared_ptr<Material> lamp_mat;

    void setup(Game* game);
    void step(float dt) override;
    void _apply(bool at_once = true);  // the light of the hour
    void skip(float hours);
    std::string clock_text() const;

    // -1: no signal, 0 green, 1 amber, 2 red for whoever comes along that edge
    int signal_for(int edge, int node) const;

    void _cars();                      // lamps of vehicles, nearest first

private:
    void _hang_lights(), _light_lamps_near(Vec3 eye);
    void _hang_signals(), _show_signals();
    bool _lose_felled_signals();

    Game* _game = nullptr;
    float _signal_clock = 0, _next_look = 0;
    std::vector<Light*> _lamps;                              // by lamp head; invisible: it has fallen
    struct Signal { int edge, node; Transform place; int post; };        // post: which of the Breakables; -1: none
    std::vector<Signal> _signals;
    Handle<Visual> _lit[3];                                  // green, amber, red
};
