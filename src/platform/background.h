#pragma once
#include <functional>

// Work beside the game. With one processor, and in the browser, it is done in turn between frames.
namespace background {
    // `work` touches no node and no graphics card. Afterwards `hand_over` is called between frames until it returns true.
    void run(std::function<void()> work, std::function<bool()> hand_over);
    void finish_some();                          // once a frame: a few milliseconds of what waits
}
