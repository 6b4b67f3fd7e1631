#pragma once
#include "platform/control.h"

class Game;

// "Graphics: High  •  60 FPS  •  3D 1080p" in the upper right corner, while the setting `show_fps` is on.
class PaceLine : public Label {
public:
    const Game* game = nullptr;

    PaceLine();
    void step(float dt) override;
};
