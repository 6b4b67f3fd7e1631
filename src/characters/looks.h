#pragma once
#include "platform/math.h"

#include <string>
#include <string_view>
#include <vector>

class Humanoid;
class Visual;
struct CharacterOpts;

Color as_light(Color seen);                      // for materials, whose colours are amounts of light

// One piece of clothing.
struct Garment {
    Color color;
    enum Print { PLAIN, STRIPE, HAWAII, THROUGH } print = PLAIN;         // through: the cloth beneath doesn't pale it
    Color accent{1, 1, 1};                       // of stripes
};

// By the words that end the names of meshes: "Shirt", "Pants", "Heels". The last that fits counts.
using Outfit = std::vector<std::pair<std::string_view, Garment>>;

// What people wear. The crowd has a dozen bodies, and every one of them is dressed anew from the palettes in looks.cpp.
struct Looks {
    static CharacterOpts drawn(std::string_view kind, CharacterOpts opts);       // with an outfit, unless the caller has chosen
    // In what none of them wears, and above all none of those around that place.
    static CharacterOpts unlike(std::string_view kind, const CharacterOpts& opts, const std::vector<const Humanoid*>& others, Vec3 at = NOWHERE);
    static float alike(const Garment& a, const Garment& b);  // 0 to 1
    static bool doubles(const Humanoid& a, const Humanoid& b);           // one takes them for twins
    static void dress(Humanoid& body, const CharacterOpts& opts);
    static void finish(Visual& worn);            // solid cloth, and skin, hair and gold of heroes as they should shine
    static void add_cap(Humanoid& body);
    static void shade_plainly(Humanoid& body);   // one plain body casts everybody's shadow; his own models cast none
};
