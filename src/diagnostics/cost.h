#pragma once
#include "platform/node.h"

#include <string>
#include <vector>

// Switches off all things of one kind at a time, to see what they cost. Each gets back the switches that it had before.
struct CostProfile {
    struct Switched { Handle<Node> node; bool steps, fixed_steps, active; Node::Runs runs; };
    struct Kind { std::string name; std::vector<Switched> things; bool whole; };         // whole: with all that is below

    void note(const std::string& kind, Node* node, bool whole = false);
    static void set(const Kind& kind, bool on);

    std::vector<Kind> kinds;
    std::vector<float> samples;                  // ms
    size_t at = 0;                               // each kind is measured twice: as it is, then without it
    float base = 0;                              // ms
};
