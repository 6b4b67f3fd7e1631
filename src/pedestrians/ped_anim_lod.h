#pragma once
#include "platform/node.h"

#include <map>

class Game;
class Humanoid;
class Ped;

// People far away, and those out of view, move by clips at a lower rate: every second to fourth frame, with the time of all of
// them. Nobody sees it, and a crowd costs a fraction. Whoever is in a hurry, police, gangs and rivals always move in full.
class PedAnimLodT436 : public Node {
public:
    static constexpr float NEAR = 30, MID = 50, FAR = 80;    // m from which every 2nd, 3rd, 4th frame is enough
    static constexpr float FAR_POSE_OFF = 45;                // m: from there on nobody's pose is corrected, unless he holds or acts
    static constexpr float OFFSCREEN_NEAR = 12;              // m: out of view, but his shadow isn't
    static constexpr float REFRESH = 0.2f;                   // s

    static int rate_at(float away, bool in_view);            // 1: every frame

    PedAnimLodT436();
    void step(float dt) override;

private:
    struct Entry { Handle<Humanoid> body; int rate = 1; float time = 0; bool kept = false; };
    void _refresh();
    static void _release(Entry& entry);
    std::map<int64_t, Entry> _managed;                       // by the body's id
    int64_t _frame = 0;
    float _wait = 0;                                         // s
};
