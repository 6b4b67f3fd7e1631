#pragma once
#include "platform/node.h"

#include <string>
#include <string_view>
#include <vector>

class Game;
struct HudPen;

// The phone in the player's hand: each press calls the next contact that knows a place, and a gold line leads there until
// he arrives or calls somebody else.
class Phone : public Node {
public:
    static Phone* I;                             // null before the HUD stands

    struct Contact { std::string_view label; std::vector<std::string_view> kinds; };     // of the map's icons; none: clears
    static const std::vector<Contact> CONTACTS;

    Vec3 waypoint;                               // NOWHERE: none
    int sel = -1;                                // whom he called last

    explicit Phone(Game& game);
    ~Phone() override;
    bool phone_out() const;
    Vec3 find_(int contact) const;               // NOWHERE: nobody answers
    void next();                                 // calls the next one who does
    float covers(const HudPen& pen) const;       // canvas units from the right, low on the screen
    void draw_panel(const HudPen& pen, bool touch) const;    // while it is out

    void step(float dt) override;
    bool hear(const Event& event) override;

private:
    void _say(std::string_view text, float seconds) const;

    Game& game;
    bool _was_out = false;
    float _tip_in = 3;                           // s on foot until he is told of it
    std::vector<Vec3> _known;                    // where each contact leads, for the list
    float _known_t = 0;                          // s until they are asked again
};
