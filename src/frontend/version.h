#pragma once
#include <string>

// Which game this is, as the menu's corner tells it.
struct version {
    static constexpr const char* NAME = "1.9.6";
    static constexpr int CODE = 27;                          // counts the builds that were given out
    static constexpr const char* DATE = "2026-11-16";

    static std::string label() { return std::string("v") + NAME + " · " + DATE; }
};
