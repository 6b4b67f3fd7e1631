#pragma once
#include "platform/view.h"
#include "platform/node.h"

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
};
