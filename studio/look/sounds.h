#pragma once
#include <string_view>

// Draws what the sounds and songs in assets/ look like: sounds.png and music.png in the folder. False when there are none.
bool draw_sounds(std::string_view folder);
