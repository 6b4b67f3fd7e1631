#pragma once
#include "platform/math.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// What this run was asked for, and where it runs.
namespace run {
    void start(int count, char** words);         // the words of the command line; `play` calls it first

    bool flag(std::string_view name);            // "--perf"
    std::optional<std::string> option(std::string_view name);    // "--frames=" gives "40"; the last one counts
    const std::vector<std::string>& arguments();
    std::string env(std::string_view name);      // empty when it is not set
    bool env_set(std::string_view name);         // to anything but empty
    std::string local_time(const char* how);     // as strftime has it: "%Y-%m-%d"
    float age();                                 // s since the program began, on the true clock
    std::string version();
    std::string callers();                       // who called the function that asks, and who called him: names in a debug build, else places for addr2line
    bool phone(), touch_screen();
    float pixel_ratio();                         // pixels to a point of the screen: 2 or 3 on fine ones in a browser, else 1
    bool draws();                                // false in blind runs: no window, no pictures
    bool headless();                             // draws, or not even that, without a display
    int processors();
    void pages_for_large_pieces(bool own);       // worth it while much is made that stays
    void give_back_memory();                     // what was freed, to the system: worth it after much has been read
    void open_address(std::string_view url);

    enum Window { WINDOWED, FULLSCREEN, EXCLUSIVE };
    Window window();
    void window(Window how, bool vsync, int most_fps);    // 0: no limit
    Edges safe_area();                           // canvas units kept free for notches and rounded corners
}
