/*
 * Works out where rays, boxes, segments and flat outlines meet, in plain functions that share no
 * state. The sign of turn() carries the outline half: winding() sums it, convex() and
 * triangulate() test corners with it, and cut() finds the inner side of an edge by it.
 * common_area() splits both outlines into convex pieces, by triangulate() where needed, cuts each
 * piece of one by each of the other and keeps what has an area.
 */
#include "platform/geometry.h"

#include <algorithm>
#include <limits>
#include <numeric>

namespace {

// Infinite, so the nearest of several hits is simply the smallest, and misses need no case of
// their own.
constexpr float NEVER = std::numeric_limits<float>::infinity();

// Twice the area of a triangle; above 0 when it goes round the way x turns to y.
float turn(Vec2 a, Vec2 b, Vec2 c) { return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x); }

// Twice the area, from triangles that fan out from the origin; what they cover outside cancels. A
// square of side 4 gives 32, or -32 the other way round.
float winding(const std::vector<Vec2>& outline) {
    float sum = 0;
    for (size_t i = 0; i < outline.size(); ++i) sum += turn({}, outline[i], outline[(i + 1) % outline.size()]);
    return sum;
}

bool convex(const std::vector<Vec2>& outline) {
    bool left = false, right = false;
    for (size_t i = 0, n = outline.size(); i < n; ++i) {
        const float t = turn(outline[i], outline[(i + 1) % n], outline[(i + 2) % n]);
        left |= t > 0;
        right |= t < 0;
    }
    return !(left && right);
}

std::vector<std::vector<Vec2>> convex_pieces(const std::vector<Vec2>& outline) {
    if (convex(outline)) return {outline};
    std::vector<std::vector<Vec2>> pieces;
    const std::vector<int> corners = triangulate(outline);
    for (size_t i = 0; i < corners.size(); i += 3)
        pieces.push_back({outline[size_t(corners[i])], outline[size_t(corners[i + 1])], outline[size_t(corners[i + 2])]});
    return pieces;
}

// What of a piece lies on the inner side of each edge of the other.
std::vector<Vec2> cut(std::vector<Vec2> piece, const std::vector<Vec2>& by) {
    // Turns the sign so that inside is above 0 whichever way `by` goes round. `by` has to be
    // convex, or an edge would cut away parts that belong to it.
    const float inside = winding(by) > 0 ? 1.0f : -1.0f;
    for (size_t i = 0; i < by.size() && !piece.empty(); ++i) {
        const Vec2 a = by[i], b = by[(i + 1) % by.size()];
        std::vector<Vec2> kept;
        for (size_t k = 0; k < piece.size(); ++k) {
            const Vec2 from = piece[k], to = piece[(k + 1) % piece.size()];
            const float from_in = turn(a, b, from) * inside, to_in = turn(a, b, to) * inside;
            if (from_in >= 0) kept.push_back(from);
            // Only a real crossing adds a point; an end on the edge is kept as a corner already
            // and would come twice. With 6 inside and 2 outside the cut lies at 6 / 8 of the way.
            if ((from_in > 0 && to_in < 0) || (from_in < 0 && to_in > 0)) kept.push_back(lerp(from, to, from_in / (from_in - to_in)));
        }
        piece = std::move(kept);
    }
    return piece;
}

}  // namespace

float ray_triangle(Vec3 from, Vec3 dir, Vec3 a, Vec3 b, Vec3 c) {
    const Vec3 ab = b - a, ac = c - a, across = cross(dir, ac);
    const float volume = dot(ab, across);
    if (volume == 0) return NEVER;               // along its plane
    const Vec3 away = from - a, up = cross(away, ab);
    const float u = dot(away, across) / volume, v = dot(dir, up) / volume, far = dot(ac, up) / volume;
    return u >= 0 && v >= 0 && u + v <= 1 && far >= 0 ? far : NEVER;
}

float ray_box(Vec3 from, Vec3 dir, const Box& box) {
    float enters = 0, leaves = NEVER;
    const auto between = [&](float at, float way, float low, float size) {
        // Alongside the slab there is no crossing to divide by; the ray stays between the two
        // planes or never is.
        if (way == 0) return at >= low && at <= low + size;
        const float one = (low - at) / way, other = (low + size - at) / way;
        // The spans of the three axes are intersected, starting from 0 to infinity, so a box
        // behind ends below 0 and misses.
        enters = std::max(enters, std::min(one, other));
        leaves = std::min(leaves, std::max(one, other));
        return enters <= leaves;
    };
    const bool meets = between(from.x, dir.x, box.low.x, box.size.x) && between(from.y, dir.y, box.low.y, box.size.y) &&
                       between(from.z, dir.z, box.low.z, box.size.z);
    return meets ? enters : NEVER;
}

float distance(Vec3 p, const Box& box) {
    const Vec3 high = box.low + box.size;
    return length(p - Vec3{std::clamp(p.x, box.low.x, high.x), std::clamp(p.y, box.low.y, high.y), std::clamp(p.z, box.low.z, high.z)});
}

Vec3 closest_on_segment(Vec3 p, Vec3 a, Vec3 b) {
    const Vec3 way = b - a;
    const float size = dot(way, way);
    return size == 0 ? a : a + way * std::clamp(dot(p - a, way) / size, 0.0f, 1.0f);
}

std::pair<Vec3, Vec3> closest_between(Vec3 a, Vec3 b, Vec3 c, Vec3 d) {
    const Vec3 ab = b - a, cd = d - c, ca = a - c;
    const float ab2 = dot(ab, ab), cd2 = dot(cd, cd), both = dot(ab, cd);
    const float apart = ab2 * cd2 - both * both;     // 0 when they run alike: any place will do then
    // Measured against the lengths, so scale does not matter; a segment of length 0 fails the test
    // too and never divides by 0.
    float k = apart > 1e-6f * ab2 * cd2 ? std::clamp((both * dot(cd, ca) - cd2 * dot(ab, ca)) / apart, 0.0f, 1.0f) : 0;
    const Vec3 on_cd = closest_on_segment(a + ab * k, c, d);
    // Back onto a b, because the place on c d may have been clamped to an end.
    return {closest_on_segment(on_cd, a, b), on_cd};
}

// Cuts off one corner after another that holds no other point.
std::vector<int> triangulate(const std::vector<Vec2>& outline) {
    std::vector<int> left(outline.size()), corners;
    std::iota(left.begin(), left.end(), 0);
    const float round = winding(outline) < 0 ? -1.0f : 1.0f;
    const auto at = [&](size_t i) { return outline[size_t(left[i % left.size()])]; };

    const auto free_corner = [&](size_t i) {
        const Vec2 a = at(i), b = at(i + 1), c = at(i + 2);
        if (turn(a, b, c) * round <= 0) return false;
        for (size_t k = i + 3; k < i + left.size(); ++k) {
            const Vec2 p = at(k);
            // An outline with a hole passes some points twice; the twin of a corner must not block
            // it.
            if (p == a || p == b || p == c) continue;
            if (turn(a, b, p) * round >= 0 && turn(b, c, p) * round >= 0 && turn(c, a, p) * round >= 0) return false;
        }
        return true;
    };

    while (left.size() > 2) {
        size_t i = 0;
        while (i < left.size() && !free_corner(i)) ++i;
        if (i == left.size()) {                  // only flat corners are left, or the outline crosses itself
            // A flat corner goes without a triangle. If there is none either, what was found so
            // far is returned.
            i = 0;
            while (i < left.size() && turn(at(i), at(i + 1), at(i + 2)) != 0) ++i;
            if (i == left.size()) break;
        } else {
            for (const size_t k : {i, i + 1, i + 2}) corners.push_back(left[k % left.size()]);
        }
        // Takes the middle corner out, so each round shortens the list and the loop ends.
        left.erase(left.begin() + std::ptrdiff_t((i + 1) % left.size()));
    }
    return corners;
}

std::vector<std::vector<Vec2>> common_area(const std::vector<Vec2>& a, const std::vector<Vec2>& b) {
    std::vector<std::vector<Vec2>> common;
    const auto others = convex_pieces(b);
    for (const auto& piece : convex_pieces(a))
        for (const auto& other : others)
            if (auto shared = cut(piece, other); shared.size() > 2 && winding(shared) != 0) common.push_back(std::move(shared));
    return common;
}
