#include "studio/people/field.h"
#include "studio/studio.h"

#include "platform/image.h"

// The one picture of hair that everybody shares: strands from top to bottom, which shaders/hair.glsl dyes, bends and cuts.

namespace {

// Noise with so many waves to the right and down, then it repeats.
float around(float u, int right, float v, int down, int seed) {
    const float x = u * right, y = v * down, fx = std::floor(x), fy = std::floor(y), kx = step_up(0, 1, x - fx), ky = step_up(0, 1, y - fy);
    const auto at = [&](int i, int j) { return chance((i % right + right) % right, (j % down + down) % down, seed); };
    const int i = int(fx), j = int(fy);
    return lerp(lerp(at(i, j), at(i + 1, j), kx), lerp(at(i, j + 1), at(i + 1, j + 1), kx), ky);
}

// Which of `count` locks lies there: 0 in the gap between two, 1 in its middle; and a number that it has for itself.
Vec2 lock(float u, int count, int seed) {
    const float at = u * count;
    float near = 9, second = 9, own = 0;
    for (int i = int(std::floor(at)) - 2; i <= int(std::floor(at)) + 2; ++i) {
        const int n = (i % count + count) % count;
        const float d = std::abs(at - (i + 0.05f + 0.9f * chance(n, 0, seed)));
        if (d < near) second = near, near = d, own = chance(n, 1, seed);
        else second = std::min(second, d);
    }
    return {clamped((second - near) * 1.4f), own};
}

// Red: how light a strand is; green: how far it reaches; blue: how it leans to the side.
Image strands_picture() {
    constexpr int SIZE = 512;
    std::vector<float> high(SIZE * SIZE);
    Image picture(SIZE, SIZE);
    for (int y = 0; y < SIZE; ++y)
        for (int x = 0; x < SIZE; ++x) {
            const float v = (y + 0.5f) / SIZE;
            float u = (x + 0.5f) / SIZE;
            u += 0.060f * (around(u, 3, v, 2, 1) - 0.5f) + 0.022f * (around(u, 9, v, 5, 2) - 0.5f);    // strands drift
            const Vec2 big = lock(u, 9, 3), small = lock(u + 0.010f * around(u, 20, v, 4, 8), 31, 4);
            const float fine = around(u, 110, v, 5, 5), finest = around(u, 230, v, 9, 6);
            const float in_big = std::sqrt(big.x), in_small = std::sqrt(small.x);
            high[y * SIZE + x] = 0.55f * in_big + 0.22f * in_small + 0.14f * fine + 0.06f * finest;
            const float tone = 0.04f + 0.26f * in_big + 0.13f * in_small + 0.16f * big.y + 0.13f * small.y + 0.20f * fine + 0.12f * finest;
            const float reach = 0.38f * big.x + 0.14f * small.x + 0.26f * big.y + 0.14f * small.y + 0.08f * fine;
            picture.set(x, y, {clamped(tone), clamped(reach), 0, 1});
        }
    for (int y = 0; y < SIZE; ++y)
        for (int x = 0; x < SIZE; ++x) {
            const auto h = [&](int dx) { return high[y * SIZE + (x + dx + SIZE) % SIZE]; };
            const Color c = picture.at(x, y);
            picture.set(x, y, {c.r, c.g, clamped(0.5f - (h(1) - h(-1)) * 1.2f - (h(4) - h(-4)) * 0.7f), 1});
        }
    return picture;
}

}  // namespace

void hair_recipes(OrderBook& book) {
    book.add({"people/strands", {}, [](Shelf& shelf) { shelf.put("assets/tex/hair.png", strands_picture().file("hair.png")); }});
}
