/*
 * Computes signed distances to simple solids, and prepares smooth curves and rounded outlines that
 * can be sampled many times. Curve works out its slopes and Outline its shrunken corners once, in
 * the constructor; later calls just evaluate them. Outline keeps `_round` because operator() and
 * around() must add back what the constructor took off.
 */
#include "studio/vehicles/form.h"

#include <algorithm>

// `half` includes the rounding: the core shrinks by `round` and the last term grows it back. In
// the middle of a face, with half.x 1 and round 0.2, x = 1 gives 0.2 - 0.2 = 0.
float box(Vec3 p, Vec3 half, float round) {
    const Vec3 q{std::abs(p.x) - half.x + round, std::abs(p.y) - half.y + round, std::abs(p.z) - half.z + round};
    const Vec3 out{std::max(q.x, 0.0f), std::max(q.y, 0.0f), std::max(q.z, 0.0f)};
    return length(out) + std::min(std::max(q.x, std::max(q.y, q.z)), 0.0f) - round;
}

float rod(Vec3 p, Vec3 a, Vec3 b, float radius) { return cone(p, a, b, radius, radius); }

float cone(Vec3 p, Vec3 a, Vec3 b, float radius_a, float radius_b) {
    const Vec3 along = b - a;
    // The clamp makes the ends round. a and b must differ, as their squared distance is the
    // divisor.
    const float at = std::clamp(dot(p - a, along) / dot(along, along), 0.0f, 1.0f);
    return length(p - a - along * at) - lerp(radius_a, radius_b, at);
}

float ball(Vec3 p, Vec3 radii) {
    const float whole = length(p / radii), slope = length(p / (radii * radii));
    // An estimate, exact on the surface. At the centre the slope vanishes, so the smallest radius
    // stands in.
    return slope > 1e-6f ? whole * (whole - 1) / slope : -std::min({radii.x, radii.y, radii.z});
}

Vec3 tilted(Vec3 p, Vec3 about, float angle) {
    const Vec3 q = p - about;
    const float c = std::cos(angle), s = std::sin(angle);
    return {q.x, c * q.y + s * q.z, c * q.z - s * q.y};
}

// Slopes are chosen so that the line never swings beyond its points: a roof must not bulge between two of them.
Curve::Curve(std::initializer_list<Vec2> points) : _points(points), _slopes(points.size(), 0.0f) {
    const auto rise = [&](size_t i) { return (_points[i + 1].y - _points[i].y) / (_points[i + 1].x - _points[i].x); };
    for (size_t i = 1; i + 1 < _points.size(); i++) {
        const float before = rise(i - 1), after = rise(i);
        // The harmonic mean favours the flatter side: rises of 1 and 3 give 1.5. Peaks, dips and
        // level stretches get 0.
        _slopes[i] = before * after > 0 ? 2 * before * after / (before + after) : 0;
    }
    // With just two points both slopes stay 0, which gives an S-shaped ease and not a straight
    // line.
    if (_points.size() > 2) {
        _slopes.front() = rise(0);
        _slopes.back() = rise(_points.size() - 2);
    }
}

float Curve::operator()(float at) const {
    if (at <= _points.front().x) return _points.front().y;
    if (at >= _points.back().x) return _points.back().y;
    size_t i = 0;
    while (at > _points[i + 1].x) i++;
    const float run = _points[i + 1].x - _points[i].x, t = (at - _points[i].x) / run, t2 = t * t, t3 = t2 * t;
    return (2 * t3 - 3 * t2 + 1) * _points[i].y + (t3 - 2 * t2 + t) * run * _slopes[i] +
           (3 * t2 - 2 * t3) * _points[i + 1].y + (t3 - t2) * run * _slopes[i + 1];
}

// Rounding shrinks the outline first and grows it again, so that corners are cut and sides stay where they are.
Outline::Outline(std::vector<Vec2> corners, float round) : _corners(std::move(corners)), _round(round) {
    if (round <= 0) return;
    const size_t count = _corners.size();
    float area = 0;
    for (size_t i = 0; i < count; i++) {
        const Vec2 a = _corners[i], b = _corners[(i + 1) % count];
        area += a.x * b.y - b.x * a.y;
    }
    // The sign of the area tells which way the corners run, so the normals point inward for either
    // order.
    const float turn = area > 0 ? 1 : -1;
    const std::vector<Vec2> sharp = _corners;
    for (size_t i = 0; i < count; i++) {
        const Vec2 in = unit(sharp[i] - sharp[(i + count - 1) % count]), out = unit(sharp[(i + 1) % count] - sharp[i]);
        const Vec2 normal_in = Vec2{-in.y, in.x} * turn, normal_out = Vec2{-out.y, out.x} * turn;
        // Reads from `sharp`, since neighbours in `_corners` may have moved already. At a right
        // angle the dot is 0 and the corner moves by `round` along both normals.
        _corners[i] = sharp[i] + (normal_in + normal_out) * (round / (1 + dot(normal_in, normal_out)));
    }
}

float Outline::operator()(Vec2 p) const {
    float nearest = 1e9f;
    bool inside = false;
    for (size_t i = 0, j = _corners.size() - 1; i < _corners.size(); j = i++) {
        const Vec2 a = _corners[i], b = _corners[j], edge = b - a, to = p - a;
        const Vec2 off = to - edge * std::clamp(dot(to, edge) / dot(edge, edge), 0.0f, 1.0f);
        nearest = std::min(nearest, dot(off, off));
        // An odd number of crossings means inside. The first test passes over level edges, so
        // edge.y is not 0 in the division.
        if ((a.y > p.y) != (b.y > p.y) && p.x < edge.x * to.y / edge.y + a.x) inside = !inside;
    }
    return (inside ? -std::sqrt(nearest) : std::sqrt(nearest)) - _round;
}

Rect Outline::around() const {
    Vec2 low{1e9f, 1e9f}, high{-1e9f, -1e9f};
    for (const Vec2 c : _corners) {
        low = {std::min(low.x, c.x - _round), std::min(low.y, c.y - _round)};
        high = {std::max(high.x, c.x + _round), std::max(high.y, c.y + _round)};
    }
    return {low, high - low};
}
