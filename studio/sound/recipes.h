#pragma once
#include <string>
#include <vector>

class OrderBook;

void sound_effects(OrderBook& book);      // effects.cpp
void songs(OrderBook& book);              // songs.cpp

// Made anew when these change; kit, measure and ogg serve both.
extern const std::vector<std::string> SOUND_SOURCES, SONG_SOURCES;
