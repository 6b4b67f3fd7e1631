#pragma once
#include "platform/node.h"
#include "platform/view.h"

#include <set>
#include <vector>

class Car; class Game; class Material; class Mesh; class Visual;

// Browsers and phones take seconds over the game's shaders. This makes them while something else is waited for, from a
// list that an earlier run has left:
//   ZG_MATCENSUS=save tolvgame --headless --webemu --fine --loadtime
class ShaderPrewarmT195 : public Node {
public:
    static Node* begin();                        // null: not needed here, done already, or switched off
    static bool busy();
    static bool save_kit();                      // what this run has needed until now

    void step(float dt) override;

private:
    std::vector<view::Program> _left;
    int _all = 0;
    int64_t _began = 0;                          // us
};

// Cars that drive into the game later are prepared on the way, before anybody sees them: a little in each frame.
class LazyPrewarm : public Node {
public:
    static void begin(Game* game);               // not with --noprewarm

    void step(float dt) override;

private:
    Game* _game = nullptr;
    int64_t _last_car = 0;                       // of those that were looked at
    std::set<std::pair<const Mesh*, const Material*>> _known;
    std::vector<Handle<Visual>> _waiting;
    float _calm_t = 0;                           // s without a new car
    bool _tidied = false;
};
