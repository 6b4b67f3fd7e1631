#pragma once
#include "platform/math.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// What this run was asked for, and where it runs.
// what this run was asked for, and where it runs
namespace run {
    bool flag(std::string_view name), phone(), touch_screen();                   // "--perf"
    std::optional<std::string> option(std::string_view name);                    // "--frames=" gives "40"; the last one counts
    const std::vector<std::string>& arguments();
    std::string env(std::string_view name), local_time(const char* how), version();
    int processors();  void open_address(std::string_view url);
    enum Window { WINDOWED, FULLSCREEN, EXCLUSIVE };  Window window();
    void window(Window how, bool vsync, int most_fps);  Edges safe_area();       // 0: no limit; canvas units
}
