#pragma once
#include "platform/control.h"

// What is seen until the game can be played. Its progress never moves backwards.
class LoadingScreen : public Control {
public:
    LoadingScreen();
    void raise(float to);                        // 0 to 1
    int percent() const { return int(_progress * 100); }
    std::string note;                            // what it waits for, instead of a hint
    void leave();                                // fades out and is gone

    void entered() override;
    void draw(Canvas& canvas) override;
    void step(float dt) override;

private:
    float _progress = 0, _shown = 0, _time = 0;
    size_t _first_hint = 0;
    float _begun = 0;                            // what the page around the game had done before it started
};
