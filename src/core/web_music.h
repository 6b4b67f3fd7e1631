#pragma once
#include <string>
#include <vector>

// Music that the hosting page plays, so that it goes on while the game loads. Does nothing outside a page.
struct WebMusic {
    static bool available();
    static void play(const std::vector<std::string>& names, float offset = 0, bool shuffle = false);
    static void volume(float level);             // 0 to 1
    static void stop();
};
