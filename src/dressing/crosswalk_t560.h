#pragma once

class World;

// Repaints the streets with corrected crossings and stop lines, after the city was built or taken from a file.
struct crosswalk_t560 {
    static void apply(World* world);
};
