#pragma once
#include "platform/control.h"

// A silent moving picture.
struct Film : Picture { bool loops = true, playing = true; bool open(std::string_view path); };     // false: no Ogg Theora
