#pragma once
#include "platform/math.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <functional>
#include <vector>

// Sculpting with distance fields: a form is a function that tells how far a point is from its surface, below 0 inside.
// Metres. The distances need not be exact, only never much too long.
using Field = std::function<float(Vec3)>;

inline float clamped(float v, float low = 0, float high = 1) { return v < low ? low : v > high ? high : v; }
inline float step_up(float low, float high, float v) {    // as smoothstep, but inlined: fields live on it
    const float k = clamped((v - low) / (high - low));
    return k * k * (3 - 2 * k);
}
inline Vec3 folded(Vec3 p) { return {std::abs(p.x), p.y, p.z}; }    // the right side onto the left one

// Joined and cut with a fillet of about `soft`.
inline float join(float a, float b, float soft) {
    const float h = std::max(soft - std::abs(a - b), 0.0f) / soft;
    return std::min(a, b) - h * h * soft * 0.25f;
}
inline float cut_off(float a, float beyond, float soft) { return -join(-a, -beyond, soft); }    // what of a is not beyond
inline float without(float a, float b, float soft) { return -join(-a, b, soft); }

inline float ball(Vec3 p, Vec3 radii) {
    const Vec3 q = p / radii, q2 = q / radii;
    const float a = length(q), b = length(q2);
    return b > 1e-9f ? a * (a - 1) / b : -std::min({radii.x, radii.y, radii.z});
}
inline float tube(Vec3 p, Vec3 a, Vec3 b, float radius_a, float radius_b) {    // with round ends
    const Vec3 pa = p - a, ba = b - a;
    const float far = length(ba), slope = clamped((radius_a - radius_b) / far, -0.95f, 0.95f);
    const float along = dot(pa, ba) / far, off = std::sqrt(std::max(0.0f, dot(pa, pa) - along * along));
    const float k = clamped((along - off * slope / std::sqrt(1 - slope * slope)) / far);
    return length(pa - ba * k) - lerp(radius_a, radius_b, k);
}
inline float tube(Vec3 p, Vec3 a, Vec3 b, float radius) {
    const Vec3 pa = p - a, ba = b - a;
    return length(pa - ba * clamped(dot(pa, ba) / dot(ba, ba))) - radius;
}
inline float block(Vec3 p, Vec3 half, float round) {
    const Vec3 q{std::abs(p.x) - half.x + round, std::abs(p.y) - half.y + round, std::abs(p.z) - half.z + round};
    const Vec3 out{std::max(q.x, 0.0f), std::max(q.y, 0.0f), std::max(q.z, 0.0f)};
    return length(out) + std::min(std::max({q.x, q.y, q.z}), 0.0f) - round;
}
inline float torus(Vec3 p, float ring, float thick) {    // around the y axis
    const float a = std::sqrt(p.x * p.x + p.z * p.z) - ring;
    return std::sqrt(a * a + p.y * p.y) - thick;
}

float noise(Vec3 p);                             // -1 to 1, one wave a unit, the same on every machine
float chance(int x, int y, int z);               // 0 to 1 for a whole-numbered place

// A smooth curve through rows {place, values...} that never overshoots.
template <int N> struct Curve {
    std::vector<std::array<float, N + 1>> rows;

    std::array<float, N> at(float place) const {
        std::array<float, N> out;
        const int count = int(rows.size());
        if (place <= rows[0][0] || place >= rows[count - 1][0]) {
            const auto& row = rows[place <= rows[0][0] ? 0 : count - 1];
            for (int i = 0; i < N; ++i) out[i] = row[i + 1];
            return out;
        }
        int s = 0;
        while (place > rows[s + 1][0]) ++s;
        const float wide = rows[s + 1][0] - rows[s][0], k = (place - rows[s][0]) / wide, k2 = k * k, k3 = k2 * k;
        for (int i = 1; i <= N; ++i) {
            const auto slope = [&](int j) {
                if (j <= 0 || j >= count - 1) return 0.0f;
                const float a = (rows[j][i] - rows[j - 1][i]) / (rows[j][0] - rows[j - 1][0]);
                const float b = (rows[j + 1][i] - rows[j][i]) / (rows[j + 1][0] - rows[j][0]);
                return a * b <= 0 ? 0.0f : 2 * a * b / (a + b);
            };
            out[i - 1] = (2 * k3 - 3 * k2 + 1) * rows[s][i] + (k3 - 2 * k2 + k) * wide * slope(s) +
                         (-2 * k3 + 3 * k2) * rows[s + 1][i] + (k3 - k2) * wide * slope(s + 1);
        }
        return out;
    }
};

Vec3 slope_of(const Field& field, Vec3 p, float reach);    // about 1 long, away from the form
Vec3 onto(const Field& field, Vec3 p, float most, int steps = 3);    // the nearest point of the surface, at most that far away

// Triangles without pictures yet. Counter-clockwise from outside.
struct Form {
    std::vector<Vec3> points, normals;
    std::vector<uint32_t> indices;
};
Form mesh_of(const Field& field, const Box& inside, float cell);
