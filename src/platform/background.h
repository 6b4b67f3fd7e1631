#pragma once
#include <chrono>
#include <functional>

// Work beside the game. With one processor, and in the browser, it is done in turn between frames.
namespace background {
    // `work` touches no node and no graphics card. Afterwards `hand_over` is called between frames until it returns true.
    // `awaited`: somebody can't go on without it, so it comes before everything else.
    void run(std::function<void()> work, std::function<bool()> hand_over, bool awaited = false);
    void finish_some();                          // once a frame: a few milliseconds of what waits

    // Films and blind runs are alike every time, so there no clock decides how much is done in a frame.
    bool alike();

    // Part of a frame:  for (Slice slice(2); slice.lasts() && more(); ) do_some();
    class Slice {
    public:
        explicit Slice(float ms) : _end(std::chrono::steady_clock::now() + std::chrono::microseconds(int(ms * 1000))) {}
        bool lasts() const { return _alike || std::chrono::steady_clock::now() < _end; }

    private:
        const bool _alike = alike();
        std::chrono::steady_clock::time_point _end;
    };
}
