#pragma once
#include "studio/city/shaper.h"

// Pieces that stand all over the city. Origin on the ground in the middle, front +z, no turns or scales of their own.
// Names, sizes and some materials are those that the game looks for; contract.cpp checks them.

void street_pieces(gltf::Model& kit);        // kit_street.cpp     lamps, signals, hydrants, benches, bus stop, booth
void shop_pieces(gltf::Model& kit);          // kit_street.cpp     kiosks, fences, what stands on roofs
void apron_pieces(gltf::Model& kit);         // kit_apron.cpp      what aircraft are served with
void beach_pieces(gltf::Model& kit);         // kit_beach.cpp
void palm_pieces(gltf::Model& kit);          // kit_plants.cpp     palms in four parts, bushes, beds
void yacht_pieces(gltf::Model& kit);         // kit_yacht.cpp

constexpr Color STEEL{0.60f, 0.62f, 0.64f}, DARK{0.13f, 0.14f, 0.17f}, MINT{0.55f, 0.80f, 0.74f}, CREAM{0.96f, 0.92f, 0.84f},
    TEAK{0.66f, 0.45f, 0.28f}, CORAL{0.95f, 0.50f, 0.45f}, SODIUM{1.0f, 0.74f, 0.42f}, LAMPLIGHT{1, 0.90f, 0.74f};

// A row of equal boxes along x.
template <class Each> void row(float from, float to, int count, Each each) {
    for (int k = 0; k < count; ++k) each(count > 1 ? lerp(from, to, float(k) / float(count - 1)) : (from + to) / 2);
}
