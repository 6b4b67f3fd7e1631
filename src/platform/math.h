#pragma once
#include <cmath>

// The game's words for places, turns and colours. Metres, radians, y up.
// A heading h looks along (sin h, 0, cos h). Bodies and vehicles face +z, their left is +x; cameras and lights look along -z.
struct Vec2 { float x = 0, y = 0; bool operator==(const Vec2&) const = default; };
struct Vec3 { float x = 0, y = 0, z = 0; bool operator==(const Vec3&) const = default; };
struct Vec4 { float x = 0, y = 0, z = 0, w = 0; bool operator==(const Vec4&) const = default; };
struct Quat { float x = 0, y = 0, z = 0, w = 1; bool operator==(const Quat&) const = default; };

// The three axes, scale included.
struct Basis {
    Vec3 x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};
    bool operator==(const Basis&) const = default;
};
struct Transform {
    Basis basis;
    Vec3 origin;
    bool operator==(const Transform&) const = default;
};
struct Box { Vec3 low, size; bool operator==(const Box&) const = default; };
struct Rect { Vec2 at, size; bool operator==(const Rect&) const = default; };
struct Edges { float left = 0, top = 0, right = 0, bottom = 0; bool operator==(const Edges&) const = default; };
struct Color { float r = 1, g = 1, b = 1, a = 1; bool operator==(const Color&) const = default; };    // above 1 it glows

inline constexpr float PI = 3.14159265f;
inline constexpr Vec3 UP{0, 1, 0};
extern const Vec3 NOWHERE;                               // all infinite: the value for "no point"
bool somewhere(Vec3 point);

constexpr Vec2 operator+(Vec2 a, Vec2 b) { return {a.x + b.x, a.y + b.y}; }
constexpr Vec2 operator-(Vec2 a, Vec2 b) { return {a.x - b.x, a.y - b.y}; }
constexpr Vec2 operator*(Vec2 a, Vec2 b) { return {a.x * b.x, a.y * b.y}; }
constexpr Vec2 operator/(Vec2 a, Vec2 b) { return {a.x / b.x, a.y / b.y}; }
constexpr Vec2 operator*(Vec2 a, float k) { return {a.x * k, a.y * k}; }
constexpr Vec2 operator*(float k, Vec2 a) { return a * k; }
constexpr Vec2 operator/(Vec2 a, float k) { return {a.x / k, a.y / k}; }
constexpr Vec2 operator-(Vec2 a) { return {-a.x, -a.y}; }
constexpr Vec2& operator+=(Vec2& a, Vec2 b) { return a = a + b; }
constexpr Vec2& operator-=(Vec2& a, Vec2 b) { return a = a - b; }
constexpr Vec2& operator*=(Vec2& a, float k) { return a = a * k; }
constexpr Vec2& operator/=(Vec2& a, float k) { return a = a / k; }

constexpr Vec3 operator+(Vec3 a, Vec3 b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
constexpr Vec3 operator-(Vec3 a, Vec3 b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
constexpr Vec3 operator*(Vec3 a, Vec3 b) { return {a.x * b.x, a.y * b.y, a.z * b.z}; }
constexpr Vec3 operator/(Vec3 a, Vec3 b) { return {a.x / b.x, a.y / b.y, a.z / b.z}; }
constexpr Vec3 operator*(Vec3 a, float k) { return {a.x * k, a.y * k, a.z * k}; }
constexpr Vec3 operator*(float k, Vec3 a) { return a * k; }
constexpr Vec3 operator/(Vec3 a, float k) { return {a.x / k, a.y / k, a.z / k}; }
constexpr Vec3 operator-(Vec3 a) { return {-a.x, -a.y, -a.z}; }
constexpr Vec3& operator+=(Vec3& a, Vec3 b) { return a = a + b; }
constexpr Vec3& operator-=(Vec3& a, Vec3 b) { return a = a - b; }
constexpr Vec3& operator*=(Vec3& a, float k) { return a = a * k; }
constexpr Vec3& operator/=(Vec3& a, float k) { return a = a / k; }

constexpr Vec4 operator+(Vec4 a, Vec4 b) { return {a.x + b.x, a.y + b.y, a.z + b.z, a.w + b.w}; }
constexpr Vec4 operator-(Vec4 a, Vec4 b) { return {a.x - b.x, a.y - b.y, a.z - b.z, a.w - b.w}; }
constexpr Vec4 operator*(Vec4 a, float k) { return {a.x * k, a.y * k, a.z * k, a.w * k}; }
constexpr Vec4 operator*(float k, Vec4 a) { return a * k; }
constexpr Vec4 operator/(Vec4 a, float k) { return {a.x / k, a.y / k, a.z / k, a.w / k}; }

constexpr Color operator+(Color a, Color b) { return {a.r + b.r, a.g + b.g, a.b + b.b, a.a + b.a}; }
constexpr Color operator*(Color a, Color b) { return {a.r * b.r, a.g * b.g, a.b * b.b, a.a * b.a}; }
constexpr Color operator*(Color a, float k) { return {a.r * k, a.g * k, a.b * k, a.a}; }    // the brightness; alpha stays

constexpr float dot(Vec2 a, Vec2 b) { return a.x * b.x + a.y * b.y; }
constexpr float dot(Vec3 a, Vec3 b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
constexpr float dot(Quat a, Quat b) { return a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w; }
inline float length(Vec2 v) { return std::sqrt(dot(v, v)); }
inline float length(Vec3 v) { return std::sqrt(dot(v, v)); }
constexpr Vec3 cross(Vec3 a, Vec3 b) { return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x}; }
Vec2 unit(Vec2 v);
Vec3 unit(Vec3 v);                                       // unit(0) is 0
constexpr Vec3 level(Vec3 v) { return {v.x, 0, v.z}; }   // the same without height
constexpr Vec2 xz(Vec3 v) { return {v.x, v.z}; }         // its place or way on the map
constexpr Vec2 left_of(Vec2 way) { return {way.y, -way.x}; }       // a quarter turn on the map; as long as `way`
constexpr Vec3 left_of(Vec3 way) { return {way.z, 0, -way.x}; }
constexpr Vec2 right_of(Vec2 way) { return {-way.y, way.x}; }
constexpr Vec3 right_of(Vec3 way) { return {-way.z, 0, way.x}; }
inline float heading_of(Vec2 way) { return std::atan2(way.x, way.y); }
inline float heading_of(Vec3 way) { return std::atan2(way.x, way.z); }

using std::lerp;                                         // never clamps; ours would clash with it in the C header
constexpr Vec2 lerp(Vec2 a, Vec2 b, float k) { return a + (b - a) * k; }
constexpr Vec3 lerp(Vec3 a, Vec3 b, float k) { return a + (b - a) * k; }
constexpr Color lerp(Color a, Color b, float k) {
    return {lerp(a.r, b.r, k), lerp(a.g, b.g, k), lerp(a.b, b.b, k), lerp(a.a, b.a, k)};
}
float smoothstep(float low, float high, float v);
float approach(float from, float to, float most);        // never past `to`
Vec3 approach(Vec3 from, Vec3 to, float most);
float turned(float from, float to, float k);             // angles, the shorter way round
float angle_between(float from, float to);               // what must be added to `from`, in -PI to PI

Quat turn_about(Vec3 axis, float angle);
Quat shortest_turn(Vec3 from, Vec3 to);
Quat operator*(Quat a, Quat b);                          // first b, then a
Vec3 operator*(Quat q, Vec3 v);
Quat inverse(Quat q);
Quat unit(Quat q);
Quat slerp(Quat a, Quat b, float k);                     // the shorter way round

Basis basis(Vec3 angles);                                // pitch about x, yaw about y, roll about z; yaw outermost, then pitch
Basis basis(Quat q);
Vec3 angles(const Basis& b);                             // roll 0 at +-90 degrees pitch
Quat quat(const Basis& b);                               // the turn alone
Vec3 scale_of(const Basis& b);
constexpr Vec3 operator*(const Basis& b, Vec3 v) { return b.x * v.x + b.y * v.y + b.z * v.z; }
constexpr Basis operator*(const Basis& a, const Basis& b) { return {a * b.x, a * b.y, a * b.z}; }
constexpr Basis scaled(const Basis& b, Vec3 by) { return {b.x * by.x, b.y * by.y, b.z * by.z}; }
Basis inverse(const Basis& b);

constexpr Vec3 operator*(const Transform& t, Vec3 point) { return t.basis * point + t.origin; }
constexpr Transform operator*(const Transform& a, const Transform& b) { return {a.basis * b.basis, a * b.origin}; }
Transform inverse(const Transform& t);
Transform blend(const Transform& a, const Transform& b, float k);    // origins straight, turns round

Box box_around(Vec3 a, Vec3 b);                          // the smallest box that holds both points
Box operator*(const Transform& t, const Box& box);       // the upright box around the turned one
Box joined(const Box& a, const Box& b);
constexpr Vec3 middle(const Box& b) { return b.low + b.size * 0.5f; }
