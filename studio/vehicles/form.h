#pragma once
#include "platform/math.h"

#include <functional>
#include <vector>

// The forms that vehicles are made of, as distance fields: metres from the surface, negative inside.
using Form = std::function<float(Vec3)>;

// Rounded unions and cuts: `soft` is how wide the rounding reaches.
inline float joined(float a, float b, float soft) {
    const float h = std::max(soft - std::abs(a - b), 0.0f) / soft;
    return std::min(a, b) - h * h * soft * 0.25f;
}
inline float common(float a, float b, float soft) { return -joined(-a, -b, soft); }

float box(Vec3 p, Vec3 half, float round = 0);                 // around the origin
float rod(Vec3 p, Vec3 a, Vec3 b, float radius);
float cone(Vec3 p, Vec3 a, Vec3 b, float radius_a, float radius_b);
float ball(Vec3 p, Vec3 radii);
inline float disc(Vec2 p, Vec2 at, float radius) { return length(p - at) - radius; }

inline Vec3 mirrored(Vec3 p) { return {std::abs(p.x), p.y, p.z}; }    // the left half stands for both
Vec3 tilted(Vec3 p, Vec3 about, float angle);                  // p as seen by something turned about x by `angle` at `about`
inline Vec2 side(Vec3 p) { return {p.z, p.y}; }                // how outlines are drawn: seen from the left, nose to the right
inline Vec2 above(Vec3 p) { return {std::abs(p.x), p.z}; }     // seen from above, the left half
inline Vec2 front(Vec3 p) { return {std::abs(p.x), p.y}; }     // seen from the front, the left half

// A smooth line through the points given, in rising order. Beyond its ends it stays level.
class Curve {
public:
    Curve(std::initializer_list<Vec2> points);
    float operator()(float at) const;

private:
    std::vector<Vec2> _points;
    std::vector<float> _slopes;
};

// A closed outline with rounded corners.
class Outline {
public:
    Outline(std::vector<Vec2> corners, float round = 0);
    float operator()(Vec2 p) const;
    Rect around() const;
    static Outline block(Vec2 low, Vec2 high, float round = 0.01f) { return Outline({low, {high.x, low.y}, high, {low.x, high.y}}, round); }

private:
    std::vector<Vec2> _corners;
    float _round;
};
