/*
 * Paints a square picture of cracked glass with its alpha, struck in the middle. cracked_glass()
 * picks one of two looks, fills the pane with frost, and draws rays with branches, then rings,
 * then the hole over all of them. Rays and rings are rows of overlapping dots, so dot() alone
 * decides how a crack looks across its width. One random generator with a fixed seed runs through
 * everything: the picture comes out the same each time, but one more or one fewer draw changes all
 * that follows.
 */
#include "studio/vehicles/pictures.h"

#include "platform/random.h"

#include <algorithm>
#include <cmath>
#include <vector>

// Cracked safety glass: rays from where it was struck, rings between them, dark lines with a pale edge on a frosted pane.

namespace {

constexpr int SIZE = 1024;
constexpr Vec2 HEART{SIZE / 2, SIZE / 2};
constexpr Color CORE{0.04f, 0.045f, 0.055f}, EDGE{0.88f, 0.92f, 0.96f};

struct Look {
    uint64_t seed;
    Color frost;
    int rays, width, branches;                   // width: pixels
    float reach;                                 // of a ray, as a part of the picture
    std::vector<float> rings;                    // their radii, likewise
    int hole;                                    // pixels from its middle to its edge
};
// Rays reach 0.46 * 1024 = 471 pixels, times 0.78 to 1.1, so the longest just pass the edge at
// 512.
const Look STAR{11, {0.7f, 0.76f, 0.8f, 0.13f}, 16, 5, 2, 0.46f, {0.08f, 0.16f, 0.26f}, 22};
const Look WEB{29, {0.7f, 0.76f, 0.8f, 0.22f}, 26, 5, 4, 0.62f, {0.07f, 0.14f, 0.22f, 0.32f, 0.42f, 0.52f}, 24};

// A dark core of 0.72 widths with a pale ring around it: for width 5 the core ends at 3.6 pixels
// and the ring's range at 6.4. What falls outside the picture is skipped.
void dot(Image& on, Vec2 at, float strength, int width) {
    const int x0 = int(std::lround(at.x)), y0 = int(std::lround(at.y)), reach = width + 2;
    const float core = 0.72f * float(width), out = float(width) + 1.4f;
    for (int dy = -reach; dy <= reach; ++dy)
        for (int dx = -reach; dx <= reach; ++dx) {
            const float d = std::hypot(float(dx), float(dy));
            if (d > out || x0 + dx < 0 || y0 + dy < 0 || x0 + dx >= SIZE || y0 + dy >= SIZE) continue;
            const bool inside = d <= core;
            const float u = (d - core) / std::max(out - core, 0.001f);
            // The core is strongest in its middle. The ring is strongest at u = 0.3 and gone from
            // u = 0.8 on.
            const float f = smoothstep(0, 1, inside ? 1 - d / std::max(core, 0.001f) : std::clamp(1 - std::abs(2 * u - 0.6f), 0.0f, 1.0f));
            if (f <= 0) continue;
            const float k = std::clamp(strength * (inside ? 1 : 0.7f) * f, 0.0f, 1.0f);
            const Color old = on.at(x0 + dx, y0 + dy), ink = inside ? CORE : EDGE;
            // The larger alpha stays, so crossing cracks never make the glass clearer.
            on.set(x0 + dx, y0 + dy, {lerp(old.r, ink.r, k), lerp(old.g, ink.g, k), lerp(old.b, ink.b, k), std::max(old.a, k)});
        }
}

// A crack wanders, and runs out thin.
void stroke(Image& on, Random& chance, Vec2 from, float heading, float length, int width) {
    // One step is one pixel, so length is in pixels; even the shortest crack gets eight.
    const int steps = std::max(8, int(length));
    for (int i = 0; i < steps; ++i) {
        const float t = float(i) / float(steps);
        heading += chance.uniform(-0.055f, 0.055f);
        from += Vec2{std::cos(heading), std::sin(heading)};
        // Narrows from 55% of its length and fades from 72%. Near the tip a width of 5 is down to
        // 5 * 0.31, rounded to 2.
        const float fade = t < 0.72f ? 1 : 1 - (t - 0.72f) / 0.28f, thin = t < 0.55f ? 1 : 1 - (t - 0.55f) / 0.65f;
        dot(on, from, 0.98f * fade, std::max(1, int(std::lround(float(width) * thin))));
    }
}

void ring(Image& on, Random& chance, float radius, int width) {
    const int steps = std::max(32, int(2 * PI * radius));
    for (int i = 0; i < steps; ++i) {
        // Dots are wider than the one-pixel step, so a missing one roughens the ring more than it
        // breaks it.
        if (chance.uniform() < 0.1f) continue;
        const float angle = 2 * PI * float(i) / float(steps) + chance.uniform(-0.008f, 0.008f), r = radius + chance.uniform(-1.8f, 1.8f);
        dot(on, HEART + Vec2{std::cos(angle), std::sin(angle)} * r, 0.92f, width);
    }
}

// Where the bullet went through: a hole in crushed, white glass.
void hole(Image& on, Random& chance, int radius) {
    // No bounds check here: the square around HEART fits the picture up to a radius of 170.
    const int out = 3 * radius;
    for (int dy = -out; dy <= out; ++dy)
        for (int dx = -out; dx <= out; ++dx) {
            const int x = int(HEART.x) + dx, y = int(HEART.y) + dy;
            // Measured in radii and shaken for each pixel, which makes the rim ragged. White fades
            // out from 1.3 to 3 radii.
            const float far = std::hypot(float(dx), float(dy)) / float(radius) + chance.uniform(-0.12f, 0.12f), white = 0.9f * (1 - smoothstep(1.3f, 3, far));
            const Color old = on.at(x, y), ink = far < 1 ? CORE : EDGE;
            const float k = far < 1 ? 0.95f : white;
            on.set(x, y, {lerp(old.r, ink.r, k), lerp(old.g, ink.g, k), lerp(old.b, ink.b, k), std::max(old.a, k)});
        }
}

}    // namespace

Image cracked_glass(bool twice) {
    const Look& look = twice ? WEB : STAR;
    Random chance(look.seed);
    Image pane(SIZE, SIZE, look.frost);
    for (int i = 0; i < look.rays; ++i) {
        const float angle = 2 * PI * float(i) / float(look.rays) + chance.uniform(-0.08f, 0.08f), far = look.reach * SIZE * chance.uniform(0.78f, 1.1f);
        stroke(pane, chance, HEART, angle, far, look.width);
        for (int k = 0; k < look.branches; ++k) {
            const float along = chance.uniform(0.22f, 0.8f) * far, turn = angle + chance.uniform(-0.85f, 0.85f);
            stroke(pane, chance, HEART + Vec2{std::cos(angle), std::sin(angle)} * along, turn, far * chance.uniform(0.18f, 0.48f), std::max(2, look.width - 1));
        }
    }
    for (const float radius : look.rings) ring(pane, chance, radius * SIZE, std::max(2, look.width - 1));
    hole(pane, chance, look.hole);
    return pane;
}
