#pragma once
#include "frontend/title_look.h"

#include <functional>
#include <vector>

class Menu;

// Four heroes in the light of two tubes. Whoever is pressed is whom one plays from then on.
class CharacterSelect : public Stack {
public:
    static void read_option();                   // --char=roxy chooses without asking
    static Node* open(Menu* menu, std::function<void()> on_pick);

private:
    void _char_paint(int card);                  // lights it, and says who that is
    std::vector<title::HeroCard*> _cards;
    Label* _about = nullptr;
};
