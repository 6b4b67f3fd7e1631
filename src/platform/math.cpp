/*
 * Does the longer sums behind the vectors, turns, bases and boxes of the header. Turns pass
 * between three forms: angles become a basis, a basis becomes a quaternion through quat(), which
 * first takes out the scale, and basis() leads back. blend() uses that whole path, since scale and
 * turn must be mixed apart. Lengths and volumes of zero are mostly caught before a division, so
 * that degenerate input gives zeros or no turn.
 */
#include "platform/math.h"

#include <algorithm>
#include <limits>

const Vec3 NOWHERE{std::numeric_limits<float>::infinity(), std::numeric_limits<float>::infinity(),
                   std::numeric_limits<float>::infinity()};

bool somewhere(Vec3 point) { return std::isfinite(point.x) && std::isfinite(point.y) && std::isfinite(point.z); }

Vec2 unit(Vec2 v) {
    const float size = length(v);
    return size > 0 ? v / size : Vec2{};
}

Vec3 unit(Vec3 v) {
    const float size = length(v);
    return size > 0 ? v / size : Vec3{};
}

// `low` and `high` must differ, as their distance is the divisor. From 0 to 1, v = 0.25 gives
// 0.0625 * 2.5 = 0.15625.
float smoothstep(float low, float high, float v) {
    const float k = std::clamp((v - low) / (high - low), 0.0f, 1.0f);
    return k * k * (3 - 2 * k);
}

float approach(float from, float to, float most) {
    return from < to ? std::min(from + most, to) : std::max(from - most, to);
}

Vec3 approach(Vec3 from, Vec3 to, float most) {
    const Vec3 way = to - from;
    const float far = length(way);
    // The test for 0 keeps a negative `most` from dividing by zero when both points are the same.
    return far <= most || far == 0 ? to : from + way * (most / far);
}

// remainder() takes off the nearest whole number of turns: from 3.1 to -3.1 is -6.2 + 2 PI, about
// 0.083.
float angle_between(float from, float to) { return std::remainder(to - from, 2 * PI); }

float turned(float from, float to, float k) { return from + angle_between(from, to) * k; }

Quat turn_about(Vec3 axis, float angle) {
    const Vec3 a = unit(axis) * std::sin(angle / 2);
    return {a.x, a.y, a.z, std::cos(angle / 2)};
}

Quat shortest_turn(Vec3 from, Vec3 to) {
    const Vec3 a = unit(from), b = unit(to);
    const float same = dot(a, b);
    // Here the cross product and 1 + same both shrink towards 0 and no longer tell an axis.
    if (same < -0.999999f) {    // half a turn: any axis across will do
        // Crossing with x fails if `a` lies along x, so y takes over there.
        const Vec3 across = std::abs(a.x) < 0.9f ? cross(a, {1, 0, 0}) : cross(a, {0, 1, 0});
        return turn_about(across, PI);
    }
    const Vec3 c = cross(a, b);
    // With t the angle between them, cross and 1 + same are sin t and 1 + cos t, which is the
    // quaternion of t / 2 times 2 cos(t / 2). unit() takes that factor off.
    return unit(Quat{c.x, c.y, c.z, 1 + same});
}

Quat operator*(Quat a, Quat b) {
    return {a.w * b.x + a.x * b.w + a.y * b.z - a.z * b.y, a.w * b.y - a.x * b.z + a.y * b.w + a.z * b.x,
            a.w * b.z + a.x * b.y - a.y * b.x + a.z * b.w, a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z};
}

// Holds for unit quaternions only, as does inverse(), which merely flips the axis.
Vec3 operator*(Quat q, Vec3 v) {
    const Vec3 axis{q.x, q.y, q.z}, t = 2 * cross(axis, v);
    return v + t * q.w + cross(axis, t);
}

Quat inverse(Quat q) { return {-q.x, -q.y, -q.z, q.w}; }

Quat unit(Quat q) {
    const float size = std::sqrt(dot(q, q));
    return size > 0 ? Quat{q.x / size, q.y / size, q.z / size, q.w / size} : Quat{};
}

Quat slerp(Quat a, Quat b, float k) {
    float same = dot(a, b);
    // q and -q are the same turn; flipping one picks the shorter way.
    if (same < 0) b = {-b.x, -b.y, -b.z, -b.w}, same = -same;
    float from = 1 - k, to = k;
    // For nearly equal turns sin(angle) comes close to 0, so the plain mix stays and unit() mends
    // its length.
    if (same < 0.9995f) {
        const float angle = std::acos(same), whole = std::sin(angle);
        from = std::sin(angle * (1 - k)) / whole;
        to = std::sin(angle * k) / whole;
    }
    return unit(Quat{a.x * from + b.x * to, a.y * from + b.y * to, a.z * from + b.z * to, a.w * from + b.w * to});
}

Basis basis(Vec3 a) {
    const float cx = std::cos(a.x), sx = std::sin(a.x), cy = std::cos(a.y), sy = std::sin(a.y), cz = std::cos(a.z),
                sz = std::sin(a.z);
    return {{cy * cz + sy * sx * sz, cx * sz, -sy * cz + cy * sx * sz},
            {-cy * sz + sy * sx * cz, cx * cz, sy * sz + cy * sx * cz},
            {sy * cx, -sx, cy * cx}};
}

Basis basis(Quat q) { return {q * Vec3{1, 0, 0}, q * Vec3{0, 1, 0}, q * Vec3{0, 0, 1}}; }

Vec3 angles(const Basis& b) {
    const Vec3 x = unit(b.x), y = unit(b.y), z = unit(b.z);
    // Looking straight up or down, yaw and roll turn about the same line and only their sum or
    // difference can be told. It all goes into yaw: straight down, yaw 0.5 and roll 0.2 come back
    // as yaw 0.3 and roll 0.
    if (std::abs(z.y) > 0.99999f) return {z.y < 0 ? PI / 2 : -PI / 2, std::atan2(-x.z, x.x), 0};
    return {std::asin(-z.y), std::atan2(z.x, z.z), std::atan2(x.y, y.y)};
}

Vec3 scale_of(const Basis& b) {
    // No turn can mirror, so a left-handed basis gets its minus sign on x, whichever axis was
    // flipped. Dividing by this scale leaves a right-handed basis for quat().
    const float mirrored = dot(cross(b.x, b.y), b.z) < 0 ? -1 : 1;
    return {length(b.x) * mirrored, length(b.y), length(b.z)};
}

Quat quat(const Basis& b) {
    const Vec3 s = scale_of(b);
    const Vec3 x = s.x == 0 ? Vec3{} : b.x / s.x, y = s.y == 0 ? Vec3{} : b.y / s.y, z = s.z == 0 ? Vec3{} : b.z / s.z;
    // Each branch takes the root for a component that is surely not small and divides the others
    // by 4 times it. No turn at all has the sum 3, so w = 4 and the last component is 1.
    if (const float all = x.x + y.y + z.z; all > 0) {
        const float w = std::sqrt(all + 1) * 2;
        return unit(Quat{(y.z - z.y) / w, (z.x - x.z) / w, (x.y - y.x) / w, w / 4});
    }
    if (x.x > y.y && x.x > z.z) {
        const float w = std::sqrt(1 + x.x - y.y - z.z) * 2;
        return unit(Quat{w / 4, (y.x + x.y) / w, (z.x + x.z) / w, (y.z - z.y) / w});
    }
    if (y.y > z.z) {
        const float w = std::sqrt(1 + y.y - x.x - z.z) * 2;
        return unit(Quat{(y.x + x.y) / w, w / 4, (z.y + y.z) / w, (z.x - x.z) / w});
    }
    const float w = std::sqrt(1 + z.z - x.x - y.y) * 2;
    return unit(Quat{(z.x + x.z) / w, (z.y + y.z) / w, w / 4, (x.y - y.x) / w});
}

Basis inverse(const Basis& b) {
    const Vec3 yz = cross(b.y, b.z), zx = cross(b.z, b.x), xy = cross(b.x, b.y);
    const float volume = dot(b.x, yz);
    // A flattened basis has no inverse; it gives all zeros instead of infinities.
    const float k = volume == 0 ? 0 : 1 / volume;
    return {Vec3{yz.x, zx.x, xy.x} * k, Vec3{yz.y, zx.y, xy.y} * k, Vec3{yz.z, zx.z, xy.z} * k};
}

Transform inverse(const Transform& t) {
    const Basis back = inverse(t.basis);
    return {back, back * -t.origin};
}

Transform blend(const Transform& a, const Transform& b, float k) {
    const Basis turn = basis(slerp(quat(a.basis), quat(b.basis), k));
    return {scaled(turn, lerp(scale_of(a.basis), scale_of(b.basis), k)), lerp(a.origin, b.origin, k)};
}

Box box_around(Vec3 a, Vec3 b) {
    const Vec3 low{std::min(a.x, b.x), std::min(a.y, b.y), std::min(a.z, b.z)};
    return {low, Vec3{std::max(a.x, b.x), std::max(a.y, b.y), std::max(a.z, b.z)} - low};
}

Box operator*(const Transform& t, const Box& box) {
    const Vec3 half = box.size * 0.5f, at = t * middle(box);
    // The farthest corner along an axis adds up the absolute parts of the three half sides. A cube
    // of side 1 turned 45 degrees about y reaches 0.5 * (0.707 + 0.707) = 0.707, so the new box is
    // 1.414 wide.
    const auto reach = [&](float x, float y, float z) {
        return std::abs(x) * half.x + std::abs(y) * half.y + std::abs(z) * half.z;
    };
    const Basis& b = t.basis;
    const Vec3 out{reach(b.x.x, b.y.x, b.z.x), reach(b.x.y, b.y.y, b.z.y), reach(b.x.z, b.y.z, b.z.z)};
    return {at - out, out * 2};
}

// An empty box still counts as a point at its `low`: joining with Box{} pulls in the origin.
Box joined(const Box& a, const Box& b) {
    const Vec3 low{std::min(a.low.x, b.low.x), std::min(a.low.y, b.low.y), std::min(a.low.z, b.low.z)};
    const Vec3 ah = a.low + a.size, bh = b.low + b.size;
    return {low, Vec3{std::max(ah.x, bh.x), std::max(ah.y, bh.y), std::max(ah.z, bh.z)} - low};
}
