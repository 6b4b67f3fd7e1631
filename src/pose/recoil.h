#pragma once
#include "platform/math.h"

#include <string_view>
#include <utility>
#include <vector>

// How a shot moves the body of whoever fires, read out of a clip. Every list has 30 samples a second.
struct Recoil {
    float length = 0;                                                    // s
    std::vector<std::pair<std::string_view, std::vector<Quat>>> turns;   // by bone, against its first sample
    std::vector<Transform> hand;                                         // the right hand against the chest, likewise
};
