#pragma once
#include <string>

// Flat pictures on walls, 2:1 unless it says otherwise, by their layer in assets/tex/signs.
enum Sign { NEON = 0, NEONS = 16, BILLBOARD = 16, BILLBOARDS = 8, GRAFFITI = 24, GRAFFITIS = 8, BUS_AD = 32, BUS_ADS = 4, MURAL = 36, MURALS = 4, TRADE = 40, TRADES = 4, SIGNS = 44 };
constexpr int TRADES_ACROSS = 4, TRADES_DOWN = 2;    // a picture of trades holds eight square signs
int trade_sign(const std::string& shop);             // which of all these fits the name: neon_signs.cpp
constexpr int FILM = 0, DANCE = 1, COFFEE = 2, FISH = 3;     // murals, painted on plaster, and the plaster has come off here and there

// Layers of assets/tex/leaves, 512 px each, cut out.
enum Leaf { FROND_ROYAL, FROND_COCONUT, BOUGAINVILLEA, GRASS_BLADES, HEDGE, FROND_FAN, LEAVES_BROAD, HIBISCUS, POINCIANA, CLIPPED, LEAVES };
