#pragma once
#include "platform/task.h"

// Photographs the heroes for the menu in which the player chooses one: assets/ui/portrait_KIND.jpg.
//   tolvgame --headless --cards
class Cards : public Node {
public:
    void entered() override;

private:
    Task _take();
};
