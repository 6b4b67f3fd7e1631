#pragma once
#include "platform/math.h"

#include <algorithm>
#include <cstdint>

// Chance and seamless noise. What the city's surfaces look like is a function of place and seed, the same in every run.

inline float share(float v) { return std::clamp(v, 0.0f, 1.0f); }
inline int wrapped(int i, int n) { return (i % n + n) % n; }

inline uint32_t scrambled(uint32_t h) {
    h ^= h >> 16, h *= 0x7feb352du, h ^= h >> 15, h *= 0x846ca68bu;
    return h ^ (h >> 16);
}

// A number from 0 to 1 for a place and a seed.
inline float chance(int x, int y, int seed = 0) {
    const uint32_t place = uint32_t(x) * 0x9e3779b1u ^ scrambled(uint32_t(y) * 0x85ebca77u ^ scrambled(uint32_t(seed)));
    return float(scrambled(place) & 0xffffff) / float(0x1000000);
}

// Smooth noise from -1 to 1 that repeats after `period` cells in both directions.
float noise(float x, float y, int period, int seed = 0);

// Several octaves of it; u and v run from 0 to 1 over one seamless picture.
float cloudy(float u, float v, int cells, int octaves, int seed = 0);

// Crooked cells, like cracked mud or pebbles: how far the nearest cell's middle and its border are, and a number for the cell.
struct Pebble { float middle, border, id; };
Pebble pebbles(float u, float v, int cells, int seed = 0);
