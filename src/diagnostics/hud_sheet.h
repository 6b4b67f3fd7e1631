#pragma once
#include "platform/task.h"

// Every piece of the HUD with all that could be on at once, over still pictures of the game:
//   tolvgame --headless --sheet=hud --size=1280x720 --over=FOLDER --outdir=shots --only=touch
// Without pictures they stand over white sand and night.
class HudSheet : public Node {
public:
    void entered() override;

private:
    Task _take();
};
