#pragma once
#include "platform/run.h"

struct SDL_Window;

// The window with its drawing context, or the picture that stands for both in headless runs.
// Blind runs have neither: then nothing here does anything, and `gl` must not be used.
namespace window {
    bool open();                                 // has a drawing context; true from frame::open_window() on
    Vec2 pixels();                               // its size now
    void show();                                 // what was drawn into framebuffer 0; keeps to the frame limit
    SDL_Window* handle();                        // null without a window
    void hand(bool on);                          // the pointer shows that something here can be pressed
}
