#include "characters/gaits.h"

#include <algorithm>
#include <cmath>

void Gaits::add(std::string_view clip, float speed, float length) {
    length = std::max(0.1f, length);
    if (rows.empty()) tc = length;
    else if (speed < rows.back().speed + 1.0f) speed = rows.back().speed + 1.2f;         // two alike would tremble between each other
    rows.push_back({std::string(clip), speed, length});
}

Gaits::Fit Gaits::fit(float speed) const {
    if (rows.empty()) return {};
    const Row& slowest = rows.front();
    const float step_in = 0.45f * slowest.speed;             // slower than this it blends out of standing
    if (speed <= slowest.speed) {
        const float pace = tc / slowest.length;
        return speed > step_in ? Fit{1, pace * speed / slowest.speed} : Fit{speed / step_in, pace * 0.45f};
    }
    for (size_t i = 1; i < rows.size(); ++i) {
        const Row &a = rows[i - 1], &b = rows[i];
        if (speed > b.speed) continue;
        // The blended stride over the blended length of a cycle must be the speed.
        const float stride_a = a.speed * a.length, stride_b = b.speed * b.length;
        const float gap = std::max(0.0001f, (stride_b - stride_a) - speed * (b.length - a.length));
        const float w = std::clamp((speed * a.length - stride_a) / gap, 0.0f, 1.0f);
        return {float(i) + w, tc / std::lerp(a.length, b.length, w)};
    }
    const Row& fastest = rows.back();
    return {float(rows.size()), tc / fastest.length * std::min(1.6f, speed / fastest.speed)};
}
