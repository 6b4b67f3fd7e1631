/*
 * Measures how far a point lies from a palm's crown by bending nine ribs out of the crown point,
 * taking the distance to each leafy rib and keeping the smallest, which joins the fronds into one
 * shape.
 */
#include "studio/city/leaf_shapes.h"

#include "studio/city/lettering.h"
#include "studio/city/noise.h"

float palm_outline(Vec2 p, Vec2 crown, float size, int seed) {
    float best = 1e9f;
    for (int k = 0; k < 9; ++k) {
        const float a = -0.35f + float(k) * 0.48f + 0.2f * chance(k, seed), reach = size * (0.8f + 0.3f * chance(k, seed, 2));
        const Vec2 bend = crown + Vec2{std::cos(a) * 0.6f, std::sin(a) * 0.8f + 0.12f} * reach;
        const Vec2 tip = crown + Vec2{std::cos(a), std::sin(a) * 0.75f - 0.30f * std::abs(std::cos(a))} * reach;
        const Line rib = softened({crown, bend, tip}, 2);
        float off = 1e9f, along = 0;
        for (size_t i = 0; i + 1 < rib.size(); ++i) {
            const Vec2 v = p - rib[i], b = rib[i + 1] - rib[i];
            const float t = share(dot(v, b) / dot(b, b)), d = length(v - b * t);
            if (d < off) off = d, along = (float(i) + t) / float(rib.size() - 1);
        }
        // The half width is zero at crown and tip and widest about a third of the way out; the
        // second sine notches it into leaflets.
        const float half = size * 0.10f * std::sin(PI * std::pow(along, 0.6f)) * (0.55f + 0.45f * std::sin(along * 60));
        best = std::min(best, off - half);
    }
    return best;
}
