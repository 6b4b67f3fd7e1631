#pragma once
#include "platform/node.h"
#include "platform/task.h"

#include <functional>
#include <memory>
#include <string>

class World;

// Restores the saved city while the player still looks at the title, a little in each frame.
class BgLoad : public Node {
public:
    static BgLoad* I;                  // null: nobody began, or the game has taken the city

    // Makes the one loader, unless it is switched off. `ms`: what it may take of a frame, from now on.
    static void begin(float ms = 6);

    // In this order: wait_pack, hash, validate, load, inst, move, restore, warm, done. "off": there is no city to restore.
    std::string state = "wait_pack";
    float progress_frac() const;
    bool over() const { return state == "done" || state == "off"; }
    World* hand_over(Node* to);        // the finished city, hidden; null when it is off. Ends the loader

    ~BgLoad() override;

private:
    Task _restore(), _aside(std::function<void()> work);
    void _go_on(const char* to);

    Handle<World> _world;
    float _ms = 6;
};
