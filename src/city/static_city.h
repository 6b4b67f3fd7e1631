#pragma once
#include <string>

class World;

// The city as the build left it in data/static_city, so that players need not wait while it is built. It is used only when
// the program and every file that it was made from are still the same.
struct StaticCity {
    static inline std::string program = "/proc/self/exe";        // who asks; a bench asks for the game
    static std::string fault();                  // why it can't be used; "": it can. Touches no node: any thread may ask
    static bool save(const World& world);
    static std::string tree();                   // the file with its nodes
};
