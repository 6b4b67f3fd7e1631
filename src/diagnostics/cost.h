#pragma once
#include "platform/node.h"

#include <string>
#include <vector>

class Game;

// What a picture costs: --perfdump lists the heaviest things in sight, --drawprof what is in it by the branches of the scene.
void tell_heaviest(const Game& game);
void tell_groups(const Game& game);
// --probe: what one can see through on the way from the eye to the target, and as far again behind it.
void tell_see_through(const Game& game, Vec3 eye, Vec3 target);

// --drawprof: once, at the 240th frame.
class DrawProfile : public Node {
public:
    explicit DrawProfile(Game& game);
    bool read(const std::string&) { return true; }
    void step(float dt) override;

private:
    Game& game;
    int _frames = 0;
};

// Switches off all things of one kind at a time, to see what they cost. Each gets back the switches that it had before.
struct CostProfile {
    struct Switched { Handle<Node> node; bool steps, fixed_steps, active; Node::Runs runs; };
    struct Kind { std::string name; std::vector<Switched> things; bool whole; };         // whole: with all that is below

    void note(const std::string& kind, Node* node, bool whole = false);
    static void set(const Kind& kind, bool on);

    std::vector<Kind> kinds;
};

// --cpuprof: does so with one kind after the other in a running game, and tells how much time that saves. With
// --cpuprof_tops the kinds are whole branches of the scene.
class CostTrial : public Node {
public:
    explicit CostTrial(Game& game);
    bool read(const std::string&) { return true; }
    void step(float dt) override;

private:
    void _find_kinds();

    Game& game;
    CostProfile _profile;
    std::vector<float> _samples;                 // ms
    size_t _at = 0;                              // each kind is measured twice, as it is and then without it; and all at the end
    float _base = 0;                             // ms
    int _frames = 0;
};
