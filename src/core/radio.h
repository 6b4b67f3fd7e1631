/*
 * Holds the fixed table of radio stations, each with the part of its file names that tells it
 * apart and a readable name, and the number of songs for each station.
 */
#pragma once
#include <string_view>

// What plays in cars: assets/music/radio_FILE_1.ogg to radio_FILE_4.ogg.
struct Station { std::string_view file, name; };

inline constexpr Station RADIO[] = {
    {"night_drive", "Night Drive"},           {"pier_lights", "Pier Lights FM"},     {"calle_caliente", "Calle Caliente"},
    {"chrome_avenue", "Chrome Avenue"},       {"tape_deck_city", "Tape Deck City"},  {"lagoon_lounge", "Lagoon Lounge"},
    {"marina_disco", "Marina Disco"},         {"static_garden", "Static Garden"},    {"dawn_ferry", "Dawn Ferry"},
};
inline constexpr int SONGS = 4;
