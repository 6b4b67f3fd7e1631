#pragma once
#include "platform/control.h"

#include <string>

class Hud;

// What somebody says, between two black bars as in a film: "NINA: We're back on air."
class CaptionBar : public Control {
public:
    std::string speaker, line;
    float left = 0;                              // s of true time: slow motion makes nobody speak longer
    Hud* hud = nullptr;                          // the words make room for what it shows

    CaptionBar();
    void say(std::string_view text, float seconds);
    void step(float dt) override;
    void draw(Canvas& canvas) override;
};
