#pragma once
#include <string_view>

class Node;

// The breeze off the bay: palms bend, small plants tremble, each at its own time.
struct veg_wind_t559 {
    // Names of the batches that sway, in small letters. All but the palms are small plants.
    static constexpr std::string_view PREFIXES[] = {"palm_", "t549_tree", "t549_grasstufts", "planter_", "bldfol_"};
    static int apply(Node* world);               // the number of batches
};
