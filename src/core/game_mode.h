#pragma once
#include <string>

// Which game is played: "free" (shown as "Campaign") or "br" (shown as "Battle Royale"). The title menu writes it, the
// game scene reads it once when it starts.
struct GameMode {
    static inline std::string mode = "free";
    static std::string shown() { return mode == "br" ? "Battle Royale" : "Campaign"; }
};

struct ArtStyle {
    static inline int anime = 0;    // 1 while everything is drawn like an anime
};
