#pragma once
#include "studio/city/shaper.h"

// How plants are put together: fronds that bend under their weight, heaps of leaves that shade like a ball.

struct PalmKind {
    int leaf;                                        // FROND_...
    Color bark;
    float height, trunk, neck;                       // m to the crown; radius; green shaft below the fronds of a royal palm
    int fronds;
    float frond, width, droop, youngest, oldest;     // m; m; how they bend; rad above the horizon
    float lean;                                      // m that the crown stands beside the foot
    int seed;
};

Vec3 crown_of(const PalmKind& k);                    // where the fronds spring from
void palm_trunk(Shaper& s, const PalmKind& k, int sides, int parts);
// `detail` 2: five bends a frond; 1: two; 0: two, and flat.
void palm_crown(Shaper& s, const PalmKind& k, int detail, const std::string& material = "frond");
void plainer_crown(gltf::Surface& fronds);            // for the distance: a near crown in fewer triangles
void palm_skirt(Shaper& s, const PalmKind& k, const std::string& material = "frond_dry");
void coconuts(Shaper& s, const PalmKind& k);

// Crossed cards of leaves around a middle.
void foliage(Shaper& s, Vec3 middle, Vec3 half, int cards, int leaf, int seed, const std::string& material = "leaf_card");

// Trees of squares and avenues, for the distance again in few triangles: `detail` 2 near by, 1, 0.
void shade_tree(Shaper& s, int detail, const std::string& material = "leaf_card");      // 9 m high, 13 m wide, on a trunk of many stems
void flame_tree(Shaper& s, int detail, const std::string& material = "leaf_card");      // a flat umbrella of red flowers, 6.5 m high
void royal_palm(Shaper& s, int detail, const std::string& material = "frond");          // a grey column of 10 m under a green shaft
void hedge(Shaper& s, float length_, float depth, float height);                        // clipped, along x
void broad_tree(Shaper& s, float height, float crown, int leaf, Color bark, int seed, const std::string& material);
