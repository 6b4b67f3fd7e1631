/*
 * Makes repeating patterns from the chance() of whole-numbered grid points. Wrapping these points
 * at the period is what makes opposite edges of a picture meet, and cloudy() and pebbles() keep to
 * the same rule. Results depend on the arguments alone.
 */
#include "studio/city/noise.h"

float noise(float x, float y, int period, int seed) {
    const int i = int(std::floor(x)), j = int(std::floor(y));
    const auto soft = [](float t) { return t * t * (3 - 2 * t); };
    const auto at = [&](int a, int b) { return chance(wrapped(a, period), wrapped(b, period), seed); };
    const float fx = soft(x - float(i)), fy = soft(y - float(j));
    return lerp(lerp(at(i, j), at(i + 1, j), fx), lerp(at(i, j + 1), at(i + 1, j + 1), fx), fy) * 2 - 1;
}

float cloudy(float u, float v, int cells, int octaves, int seed) {
    float sum = 0, size = 1, total = 0;
    // Doubling the cells keeps the period whole in each octave, so the sum still repeats. Dividing
    // by the total, 1.75 for three octaves, holds it within -1 to 1.
    for (int o = 0; o < octaves; ++o, cells *= 2, size *= 0.5f) {
        sum += noise(u * float(cells), v * float(cells), cells, seed + o) * size;
        total += size;
    }
    return sum / total;
}

Pebble pebbles(float u, float v, int cells, int seed) {
    const Vec2 here{u * float(cells), v * float(cells)};
    const int i = int(std::floor(here.x)), j = int(std::floor(here.y));
    const auto to_middle = [&](int a, int b) {
        const int wa = wrapped(a, cells), wb = wrapped(b, cells);
        return Vec2{float(a) + 0.15f + 0.7f * chance(wa, wb, seed), float(b) + 0.15f + 0.7f * chance(wa, wb, seed + 77)} - here;
    };

    Pebble found{9, 9, 0};
    Vec2 nearest;
    for (int b = j - 1; b <= j + 1; ++b)
        for (int a = i - 1; a <= i + 1; ++a) {
            const Vec2 d = to_middle(a, b);
            if (dot(d, d) >= found.middle) continue;
            found.middle = dot(d, d), found.id = chance(wrapped(a, cells), wrapped(b, cells), seed + 5), nearest = d;
        }
    // Needs the nearest middle from the first pass: the border is the line halfway between it and
    // another middle. The tiny limit leaves out the nearest cell itself.
    for (int b = j - 2; b <= j + 2; ++b)
        for (int a = i - 2; a <= i + 2; ++a) {
            const Vec2 d = to_middle(a, b), apart = d - nearest;
            if (dot(apart, apart) > 1e-5f) found.border = std::min(found.border, dot((d + nearest) * 0.5f, unit(apart)));
        }
    found.middle = std::sqrt(found.middle);
    return found;
}
