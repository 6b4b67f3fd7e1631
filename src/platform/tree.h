#pragma once
#include "platform/node.h"

#include <deque>

// Who takes part in each phase of a frame, and in which order. The parts of scene.h and node.h that nobody else needs.
enum Phase { STEP, TICK, HEAR_FIRST, HEAR, PHASES };

// Those who take part in one phase, in order. Whoever joins during the phase waits for the next one.
class Roster {
public:
    explicit Roster(Phase phase) : _phase(phase) {}
    void join(Node* node), leave(Node* node);
    void mix() { _mixed = true; }                // somebody moved in the tree
    size_t arrange();                            // how many take part now
    bool overgrown() const { return _entries.size() > 2 * _sorted + 8000; }      // with places of those who left: nobody has asked for long
    Node* at(size_t seat) const { return _entries[seat].node; }      // null once it has left

private:
    struct Entry { Node* node; int order; };
    Phase _phase;
    std::vector<Entry> _entries;
    size_t _sorted = 0;                          // those behind have joined since
    bool _mixed = false;
};

struct Tree {
    static void entered(Node* node), left(Node* node), moved();
    static void tell_added(Node* node);
    static void wants_time(Node* node);          // has timers now
    static void step(float dt), tick(float dt);
    static int64_t steps_done;                   // step phases begun, so that new timers wait for the next one
    static bool tell(Phase phase, const Event& event, bool everybody);
    static void bury(Node* node), exhume(Node* node), empty_graves();
    static bool takes_part(const Node* node, Phase phase);
    static bool before(const Node* a, const Node* b);                // in tree order
    static void list(Phase phase, const std::function<void(Node*, int order)>& each);    // all who take part, in tree order

    static Node* by_id(int64_t id);
    static Node* grow();                         // the root
    static void end_frame(), clear_away(), fell();

    static int nodes;                            // in the scene
    static int objects();                        // and outside it
    static uint32_t still;                       // not 0: nothing moves until it changes, so places are checked once
    static Roster rosters[PHASES];
    static std::deque<Node*> graves;             // retired, to be deleted at the frame's end
};
