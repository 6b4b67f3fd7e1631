#pragma once
#include "platform/control.h"

// What happens to the whole picture at last: its resolution, its colours, and the filters that make a comic of it.
class ScreenFilter : public Control {
public:
    static ScreenFilter* I;                      // null until the game has one
    static constexpr std::string_view NAMES[] = {"None", "16-Bit", "ASCII", "ASCII (Green)", "Anime", "Cartoon", "16-Bit (Fast)"};
    static constexpr int FAST = 6;               // the only one for browsers
    static int dyn_level;                        // 0 to 2: how far the picture is behind its pace, on phones and in browsers

    int mode = 0;
    void set_mode(int to, bool save = true);     // wraps round
    std::string cycle();                         // "Filter: ASCII"
    void punch(float strength);                  // a flash, 0 to 1, as long as colours are graded
    int render_lines() const { return _lines; }  // of the 3D picture
    static void refresh();                       // applies the settings anew

    ScreenFilter();
    void entered() override;
    void leaving() override;
    void step(float dt) override;

private:
    void _set_scale();
    void _watch_pace();
    static bool _watches_pace();

    float _height = 0;                           // of the window, in pixels
    int _lines = 0, _pictures = 0;               // pictures: since the pace was last looked at
    int64_t _since = 0;                          // us
    float _flash = 0;
};
