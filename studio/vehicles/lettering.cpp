/*
 * Draws text into an image without a font: each character is a set of pen lines on a small grid.
 * write() measures the text in grid units, finds the largest scale that fits the field, and
 * gathers the segments of all letters into one list. It then visits the pixels of the text's box,
 * takes the distance to the nearest segment and blends in the ink.
 */
#include "studio/vehicles/lettering.h"

#include "platform/geometry.h"

#include <algorithm>
#include <map>

namespace {

using Stroke = std::vector<Vec2>;        // on a grid 6 high, y up
// `width` is measured between the middles of the outer strokes, without their thickness, which is
// why 'I' has 0.
struct Letter { float width; std::vector<Stroke> strokes; };

const Letter& letter(char c) {
    static const std::map<char, Letter> LETTERS = {
        {'A', {4, {{{0, 0}, {0, 4.8f}, {1.2f, 6}, {2.8f, 6}, {4, 4.8f}, {4, 0}}, {{0, 2.4f}, {4, 2.4f}}}}},
        {'B', {4, {{{0, 0}, {0, 6}, {3, 6}, {4, 5}, {4, 4}, {3.2f, 3.1f}, {4, 2.2f}, {4, 1}, {3, 0}, {0, 0}}, {{0, 3.1f}, {3.2f, 3.1f}}}}},
        {'C', {4, {{{4, 1.1f}, {2.9f, 0}, {1.1f, 0}, {0, 1.1f}, {0, 4.9f}, {1.1f, 6}, {2.9f, 6}, {4, 4.9f}}}}},
        {'D', {4, {{{0, 0}, {0, 6}, {2.8f, 6}, {4, 4.8f}, {4, 1.2f}, {2.8f, 0}, {0, 0}}}}},
        {'E', {3.7f, {{{3.7f, 0}, {0, 0}, {0, 6}, {3.7f, 6}}, {{0, 3.1f}, {3, 3.1f}}}}},
        {'F', {3.7f, {{{0, 0}, {0, 6}, {3.7f, 6}}, {{0, 3.1f}, {3, 3.1f}}}}},
        {'G', {4, {{{4, 4.9f}, {2.9f, 6}, {1.1f, 6}, {0, 4.9f}, {0, 1.1f}, {1.1f, 0}, {2.9f, 0}, {4, 1.1f}, {4, 2.8f}, {2.3f, 2.8f}}}}},
        {'H', {4, {{{0, 0}, {0, 6}}, {{4, 0}, {4, 6}}, {{0, 3}, {4, 3}}}}},
        {'I', {0, {{{0, 0}, {0, 6}}}}},
        {'J', {3.6f, {{{0, 1.1f}, {1.1f, 0}, {2.5f, 0}, {3.6f, 1.1f}, {3.6f, 6}}}}},
        {'K', {4, {{{0, 0}, {0, 6}}, {{4, 6}, {0.2f, 2.6f}}, {{1.5f, 3.7f}, {4, 0}}}}},
        {'L', {3.5f, {{{0, 6}, {0, 0}, {3.5f, 0}}}}},
        {'M', {5, {{{0, 0}, {0, 6}, {2.5f, 2.6f}, {5, 6}, {5, 0}}}}},
        {'N', {4.2f, {{{0, 0}, {0, 6}, {4.2f, 0}, {4.2f, 6}}}}},
        {'O', {4, {{{1.1f, 0}, {0, 1.1f}, {0, 4.9f}, {1.1f, 6}, {2.9f, 6}, {4, 4.9f}, {4, 1.1f}, {2.9f, 0}, {1.1f, 0}}}}},
        {'P', {4, {{{0, 0}, {0, 6}, {3, 6}, {4, 5}, {4, 3.7f}, {3, 2.7f}, {0, 2.7f}}}}},
        {'Q', {4, {{{1.1f, 0}, {0, 1.1f}, {0, 4.9f}, {1.1f, 6}, {2.9f, 6}, {4, 4.9f}, {4, 1.1f}, {2.9f, 0}, {1.1f, 0}}, {{2.3f, 1.8f}, {4.2f, -0.2f}}}}},
        {'R', {4, {{{0, 0}, {0, 6}, {3, 6}, {4, 5}, {4, 3.7f}, {3, 2.7f}, {0, 2.7f}}, {{2.2f, 2.7f}, {4, 0}}}}},
        {'S', {4, {{{4, 4.9f}, {2.9f, 6}, {1.1f, 6}, {0, 4.9f}, {0, 4.1f}, {1, 3.2f}, {3, 2.9f}, {4, 2}, {4, 1.1f}, {2.9f, 0}, {1.1f, 0}, {0, 1.1f}}}}},
        {'T', {4.2f, {{{0, 6}, {4.2f, 6}}, {{2.1f, 6}, {2.1f, 0}}}}},
        {'U', {4, {{{0, 6}, {0, 1.1f}, {1.1f, 0}, {2.9f, 0}, {4, 1.1f}, {4, 6}}}}},
        {'V', {4.2f, {{{0, 6}, {2.1f, 0}, {4.2f, 6}}}}},
        {'W', {5.6f, {{{0, 6}, {1.3f, 0}, {2.8f, 4.6f}, {4.3f, 0}, {5.6f, 6}}}}},
        {'X', {4.2f, {{{0, 0}, {4.2f, 6}}, {{0, 6}, {4.2f, 0}}}}},
        {'Y', {4.2f, {{{0, 6}, {2.1f, 2.9f}, {4.2f, 6}}, {{2.1f, 2.9f}, {2.1f, 0}}}}},
        {'Z', {4, {{{0, 6}, {4, 6}, {0, 0}, {4, 0}}}}},
        {'0', {3.8f, {{{1.1f, 0}, {0, 1.1f}, {0, 4.9f}, {1.1f, 6}, {2.7f, 6}, {3.8f, 4.9f}, {3.8f, 1.1f}, {2.7f, 0}, {1.1f, 0}}}}},
        {'1', {1.4f, {{{0, 4.9f}, {1.4f, 6}, {1.4f, 0}}}}},
        {'2', {3.8f, {{{0, 4.9f}, {1.1f, 6}, {2.7f, 6}, {3.8f, 4.9f}, {3.8f, 3.9f}, {0, 0}, {3.8f, 0}}}}},
        {'3', {3.8f, {{{0, 6}, {3.8f, 6}, {1.8f, 3.6f}, {2.8f, 3.6f}, {3.8f, 2.6f}, {3.8f, 1.1f}, {2.7f, 0}, {1.1f, 0}, {0, 1.1f}}}}},
        {'4', {4, {{{3, 0}, {3, 6}, {0, 1.8f}, {4, 1.8f}}}}},
        {'5', {3.8f, {{{3.6f, 6}, {0, 6}, {0, 3.5f}, {2.7f, 3.5f}, {3.8f, 2.5f}, {3.8f, 1.1f}, {2.7f, 0}, {1.1f, 0}, {0, 1.1f}}}}},
        {'6', {3.8f, {{{3.8f, 4.9f}, {2.7f, 6}, {1.1f, 6}, {0, 4.9f}, {0, 1.1f}, {1.1f, 0}, {2.7f, 0}, {3.8f, 1.1f}, {3.8f, 2.3f}, {2.7f, 3.3f}, {0, 3.3f}}}}},
        {'7', {3.8f, {{{0, 6}, {3.8f, 6}, {1.3f, 0}}}}},
        {'8', {3.8f, {{{1.1f, 3.2f}, {0, 4.1f}, {0, 5}, {1.1f, 6}, {2.7f, 6}, {3.8f, 5}, {3.8f, 4.1f}, {2.7f, 3.2f}, {3.8f, 2.2f}, {3.8f, 1}, {2.7f, 0}, {1.1f, 0}, {0, 1}, {0, 2.2f}, {1.1f, 3.2f}, {2.7f, 3.2f}}}}},
        {'9', {3.8f, {{{0, 1.1f}, {1.1f, 0}, {2.7f, 0}, {3.8f, 1.1f}, {3.8f, 4.9f}, {2.7f, 6}, {1.1f, 6}, {0, 4.9f}, {0, 3.7f}, {1.1f, 2.7f}, {3.8f, 2.7f}}}}},
        {'-', {2, {{{0, 3}, {2, 3}}}}},
        {'*', {3, {{{1.5f, 1.6f}, {1.5f, 4.6f}}, {{0.1f, 2.3f}, {2.9f, 3.9f}}, {{0.1f, 3.9f}, {2.9f, 2.3f}}}}},
        {' ', {2, {}}},
    };
    const auto at = LETTERS.find(c);
    // Characters without an entry, lower case among them, are drawn as '-'. That entry must stay
    // in the table, or at() throws.
    return at == LETTERS.end() ? LETTERS.at('-') : at->second;
}

}    // namespace

void write(Image& on, std::string_view text, Rect field, Color ink, float weight, float slant) {
    // `weight` is the stroke's share of the full height and must be below 1. At 0.2 the stroke is
    // 1.5 and the height 7.5, and 1.5 / 7.5 is 0.2 again. Letters stand 0.9 apart, edge to edge.
    const float stroke = 6 * weight / (1 - weight), space = stroke + 0.9f;       // in the letters' grid
    // The loop adds a space after every letter, so one is taken off here; the stroke covers the
    // half that sticks out at either end, and the slant shifts the top by its 6 units. "HI" at
    // weight 0.2, upright: 1.5 - 2.4 + 6.4 + 2.4 = 7.9.
    float wide = stroke - space + 6 * slant;
    for (char c : text) wide += letter(c).width + space;
    // One scale for both directions keeps the letters' proportions. In a field of 200 by 40, "HI"
    // gets the smaller of 25.3 and 5.33, and the width left over is split evenly.
    const float tall = 6 + stroke, scale = std::min(field.size.x / wide, field.size.y / tall);
    const Vec2 start = field.at + (field.size - Vec2{wide, tall} * scale) * 0.5f;

    std::vector<std::pair<Vec3, Vec3>> lines;
    float x = stroke / 2;
    for (char c : text) {
        for (const Stroke& s : letter(c).strokes)
            for (size_t i = 0; i + 1 < s.size(); i++)
                lines.push_back({{x + s[i].x + s[i].y * slant, s[i].y, 0}, {x + s[i + 1].x + s[i + 1].y * slant, s[i + 1].y, 0}});
        // A blank has no strokes but still moves the pen on.
        x += letter(c).width + space;
    }
    for (int py = int(start.y); py <= int(start.y + tall * scale); py++)
        for (int px = int(start.x); px <= int(start.x + wide * scale); px++) {
            // Takes the pixel's middle back to the grid. Rows count downwards and letters upwards,
            // hence the subtraction: the top of the box lands at 6 plus half a stroke.
            const Vec3 p{(px + 0.5f - start.x) / scale, tall - stroke / 2 - (py + 0.5f - start.y) / scale, 0};
            // One nearest distance for the whole text means that crossing strokes are inked once,
            // so translucent ink does not darken where they meet.
            float nearest = 1e9f;
            for (const auto& [a, b] : lines) {
                const Vec3 off = p - closest_on_segment(p, a, b);
                // Straight above or beside a line this equals the true distance, so upright and
                // level strokes keep their thickness. Towards a corner it is shorter, 1.27 instead
                // of 1.41 for (1, 1), which pushes the corners out.
                nearest = std::min(nearest, std::max(std::abs(off.x), std::abs(off.y)) * 0.35f + length(off) * 0.65f);    // nearly square ends
            }
            // Softens the edge over one pixel: a middle right on the edge gets 0.5, half a pixel
            // further in gets 1.
            const float cover = std::clamp((stroke / 2 - nearest) * scale + 0.5f, 0.0f, 1.0f) * ink.a;
            // Also keeps `all` above 0 for the divisions below.
            if (cover <= 0) continue;
            const Color below = on.at(px, py);
            const float all = cover + below.a * (1 - cover);
            // Colours are weighted by alpha, mixed, then divided by the new alpha. On a fully
            // transparent pixel, cover 0.5 gives 0.5 * ink / 0.5, the pure ink colour, so no dark
            // fringe appears.
            on.set(px, py, {lerp(below.r * below.a, ink.r, cover) / all, lerp(below.g * below.a, ink.g, cover) / all, lerp(below.b * below.a, ink.b, cover) / all, all});
        }
}
