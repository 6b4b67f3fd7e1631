#include "city/relief.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

// A square is halved into two triangles, each of them again where its longest side would miss the ground, and so on. The
// sample in the middle of a side knows the worst miss of all that lies around it, on both sides: so neighbours agree.
void Relief::each_triangle(const std::function<void(Corner, Corner, Corner)>& take) const {
    int side = 1;
    while (side < std::max(columns, rows) - 1) side *= 2;
    std::vector<float> samples(size_t(side + 1) * size_t(side + 1)), misses(samples.size());
    const auto at = [&](Corner c) { return size_t(c[1]) * size_t(side + 1) + size_t(c[0]); };
    for (int j = 0; j <= side; ++j)
        for (int i = 0; i <= side; ++i) samples[at({i, j})] = height(std::min(i, columns - 1), std::min(j, rows - 1));

    // Halves are visited before their wholes, level by level: middles of slanting sides, then of straight ones.
    const auto note = [&](Corner middle, Corner a, Corner b, std::initializer_list<Corner> smaller) {
        float miss = std::abs((samples[at(a)] + samples[at(b)]) / 2 - samples[at(middle)]);
        for (const Corner c : smaller)
            if (std::min(c[0], c[1]) >= 0 && std::max(c[0], c[1]) <= side) miss = std::max(miss, misses[at(c)]);
        misses[at(middle)] = std::max(misses[at(middle)], miss);
    };
    for (int size = 2; size <= side; size *= 2) {
        const int half = size / 2, quarter = size / 4;
        // Straight sides of length `size`: their halves are the slanting sides of squares half as large.
        for (int j = 0; j <= side; j += half)
            for (int i = 0; i <= side; i += half) {
                if (i / half % 2 == j / half % 2) continue;
                const bool level = i / half % 2;                 // the side runs along a row
                const Corner a = level ? Corner{i - half, j} : Corner{i, j - half}, b = level ? Corner{i + half, j} : Corner{i, j + half};
                if (quarter) note({i, j}, a, b, {{i - quarter, j - quarter}, {i + quarter, j - quarter}, {i - quarter, j + quarter}, {i + quarter, j + quarter}});
                else note({i, j}, a, b, {});
            }
        // The slanting side of each square; squares lie like a chess board's, so that slants meet in corners.
        for (int j = half; j < side; j += size)
            for (int i = half; i < side; i += size) {
                const bool falls = (i / size + j / size) % 2 == 0;
                const Corner a = falls ? Corner{i - half, j - half} : Corner{i + half, j - half}, b = falls ? Corner{i + half, j + half} : Corner{i - half, j + half};
                note({i, j}, a, b, {{i - half, j}, {i + half, j}, {i, j - half}, {i, j + half}});
            }
    }

    const std::function<void(Corner, Corner, Corner)> cut = [&](Corner a, Corner b, Corner top) {
        const Corner middle{(a[0] + b[0]) / 2, (a[1] + b[1]) / 2};
        const int reach = std::abs(a[0] - top[0]) + std::abs(a[1] - top[1]);
        if (reach > 1 && (reach > longest || misses[at(middle)] > tolerance)) {
            cut(top, a, middle);
            cut(b, top, middle);
        } else if (std::min({a[0], b[0], top[0]}) < columns - 1 && std::min({a[1], b[1], top[1]}) < rows - 1) {
            take(a, b, top);
        }
    };
    cut({0, 0}, {side, side}, {side, 0});
    cut({side, side}, {0, 0}, {0, side});
}
