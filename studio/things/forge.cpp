/*
 * Builds meshes as a growing list of loose triangle corners and turns them into indexed surfaces.
 * Plates, rods and tubes end up in _smooth, flat faces passing through _face for their normal
 * first; a block is a plate with a square outline. turn moves the corners gathered so far, so it
 * belongs after the shapes it should move and before into, which welds equal corners and lays the
 * picture on by position. gun_metal paints a worn steel picture from layers of noise.
 */
#include "studio/things/forge.h"

#include "platform/geometry.h"
#include "platform/image.h"

#include <algorithm>
#include <map>

namespace {

// Sums the edges with j trailing i, so the closing edge counts too. Counter-clockwise is positive:
// the unit square from {0, 0} over {1, 0} and {1, 1} gives 1, its reverse -1.
float area(const std::vector<Vec2>& outline) {
    float twice = 0;
    for (size_t i = 0, j = outline.size() - 1; i < outline.size(); j = i++)
        twice += outline[j].x * outline[i].y - outline[i].x * outline[j].y;
    return twice / 2;
}

// The same outline, `far` further in.
std::vector<Vec2> inset(const std::vector<Vec2>& outline, float far) {
    std::vector<Vec2> out;
    const int count = int(outline.size());
    for (int i = 0; i < count; ++i) {
        const Vec2 a = outline[(i + count - 1) % count], b = outline[i], c = outline[(i + 1) % count];
        const Vec2 d1 = unit(b - a), d2 = unit(c - b), n1{-d1.y, d1.x}, n2{-d2.y, d2.x}, sum = n1 + n2;
        // Needs a counter-clockwise outline, since n1 and n2 point left of their edges. Half the
        // squared length of sum puts the new corner `far` from both edges: it is 1 at a right
        // angle and 2 on a straight run. The floor of 0.35 keeps sharp tips from shooting off and
        // an edge that doubles back from dividing by zero.
        const float share = std::max(0.35f, dot(sum, sum) / 2);
        // One point out for one in: plate joins outline[i] to inner[i] by index.
        out.push_back(b + sum * (far / share));
    }
    return out;
}

float tiling_noise(float x, float y, int cells, int seed) {
    const auto value = [&](int i, int j) {
        // Cell indices wrap, below zero too, so cell number `cells` reads the value of cell 0 and
        // opposite borders meet.
        uint32_t h = uint32_t((i % cells + cells) % cells) * 374761393u + uint32_t((j % cells + cells) % cells) * 668265263u +
            uint32_t(seed) * 974634777u;
        h = (h ^ (h >> 13)) * 1274126177u;
        return float((h ^ (h >> 16)) & 0xffff) / 65535.0f;
    };
    x *= cells, y *= cells;
    const int i = int(std::floor(x)), j = int(std::floor(y));
    const auto ease = [](float k) { return k * k * (3 - 2 * k); };
    const float a = ease(x - i), b = ease(y - j);
    return lerp(lerp(value(i, j), value(i + 1, j), a), lerp(value(i, j + 1), value(i + 1, j + 1), a), b);
}

}  // namespace

void Forge::_face(Vec3 a, Vec3 b, Vec3 c, Color color) {
    // Points outward if a, b, c run counter-clockwise seen from outside; callers keep that order.
    const Vec3 normal = unit(cross(b - a, c - a));
    _smooth({a, normal, color}, {b, normal, color}, {c, normal, color});
}

void Forge::_quad(Vec3 a, Vec3 b, Vec3 c, Vec3 d, Color color) { _face(a, b, c, color), _face(a, c, d, color); }

void Forge::_smooth(const Corner& a, const Corner& b, const Corner& c) { _corners.insert(_corners.end(), {a, b, c}); }

Forge& Forge::plate(const std::vector<Vec2>& drawn, float half, Color color, float bevel, float x) {
    std::vector<Vec2> outline = drawn;
    // Clockwise, inset would grow the outline instead of shrinking it, and the walls below would
    // face inward.
    if (area(outline) < 0) std::reverse(outline.begin(), outline.end());
    const std::vector<Vec2> inner = inset(outline, bevel);
    const auto at = [&](Vec2 p, float side) { return Vec3{x + side, p.y, p.x}; };
    const std::vector<int> cap = triangulate(inner);
    for (size_t i = 0; i + 2 < cap.size(); i += 3) {
        const Vec2 a = inner[cap[i]], b = inner[cap[i + 1]], c = inner[cap[i + 2]];
        // Seen from +x, z runs to the left: a counter-clockwise outline of (z, y) faces -x.
        const bool left = cross(at(b, 0) - at(a, 0), at(c, 0) - at(a, 0)).x > 0;
        // The cap at +x gets the winding whose normal points to +x, the other cap the reverse.
        left ? _face(at(a, half), at(b, half), at(c, half), color) : _face(at(a, half), at(c, half), at(b, half), color);
        left ? _face(at(a, -half), at(c, -half), at(b, -half), color) : _face(at(a, -half), at(b, -half), at(c, -half), color);
    }
    // Walls stop one bevel short of the caps, which are one bevel smaller, so the strip between
    // slopes at 45 degrees. Half 0.0125 and bevel 0.0022 give walls out to 0.0103; bevel must stay
    // below half.
    const float wall = half - bevel;
    for (size_t i = 0, j = outline.size() - 1; i < outline.size(); j = i++) {
        const Vec2 a = outline[j], b = outline[i], ia = inner[j], ib = inner[i];
        _quad(at(a, wall), at(b, wall), at(b, -wall), at(a, -wall), color);
        const Color edge = color * 1.18f;    // worn bright
        _quad(at(ia, half), at(ib, half), at(b, wall), at(a, wall), edge);
        _quad(at(a, -wall), at(b, -wall), at(ib, -half), at(ia, -half), edge);
    }
    return *this;
}

// From x -0.0132 to -0.004 comes half 0.0046 around -0.0086. low must lie below high, or half
// turns negative.
Forge& Forge::block(Vec3 low, Vec3 high, Color color, float bevel) {
    return plate({{low.z, low.y}, {high.z, low.y}, {high.z, high.y}, {low.z, high.y}}, (high.x - low.x) / 2, color, bevel,
        (low.x + high.x) / 2);
}

Forge& Forge::rod(Vec3 at, const std::vector<Vec2>& rings, Color color, int sides, bool up) {
    const auto place = [&](float along, float radius, float turn) {
        const float a = radius * std::cos(turn), b = radius * std::sin(turn);
        // With `up`, x and z swap roles, which keeps the turn right-handed about the axis and the
        // triangles facing outward.
        return at + (up ? Vec3{b, along, a} : Vec3{a, b, along});
    };
    for (size_t r = 0; r + 1 < rings.size(); ++r) {
        const Vec2 p = rings[r], q = rings[r + 1], way = unit(q - p);
        for (int k = 0; k < sides; ++k) {
            const float t0 = 2 * PI * k / sides, t1 = 2 * PI * (k + 1) / sides;
            const auto corner = [&](Vec2 ring, float turn) {
                const Vec3 out = place(0, 1, turn) - at, along = up ? Vec3{0, 1, 0} : Vec3{0, 0, 1};
                // The normal stands square to the profile. Rings that run back in z turn it
                // inward, which is how a muzzle gets its bore.
                return Corner{place(ring.x, ring.y, turn), unit(out * way.x - along * way.y), color};
            };
            const Corner a = corner(p, t0), b = corner(p, t1), c = corner(q, t1), d = corner(q, t0);
            // At radius 0 the two corners on a ring coincide, so the triangle with an edge there
            // is left out. A profile that starts or ends at a larger radius stays open at that
            // end.
            if (p.y > 0) _smooth(a, b, c);
            if (q.y > 0) _smooth(a, c, d);
        }
    }
    return *this;
}

Forge& Forge::tube(Vec3 from, Vec3 to, float radius, Color color, int sides) {
    // UP crossed with a nearly upright way would almost vanish, so x takes its place from 0.9 on.
    const Vec3 way = unit(to - from), side = unit(cross(std::abs(way.y) < 0.9f ? UP : Vec3{1, 0, 0}, way)), top = cross(way, side);
    for (int k = 0; k < sides; ++k) {
        const auto corner = [&](Vec3 end, int i) {
            const Vec3 out = side * std::cos(2 * PI * i / sides) + top * std::sin(2 * PI * i / sides);
            return Corner{end + out * radius, out, color};
        };
        const Corner a = corner(from, k), b = corner(from, k + 1), c = corner(to, k + 1), d = corner(to, k);
        _smooth(a, b, c), _smooth(a, c, d);
        _face(from, b.at, a.at, color), _face(to, d.at, c.at, color);
    }
    return *this;
}

void Forge::turn(Quat by, Vec3 around) {
    for (Corner& corner : _corners) corner.at = around + by * (corner.at - around), corner.normal = by * corner.normal;
}

void Forge::into(gltf::Surface& surface) const {
    constexpr float TILE = 0.10f;    // m
    std::map<std::array<float, 10>, uint32_t> known;
    for (const Corner& c : _corners) {
        const Vec3 p = c.at / TILE, n{std::abs(c.normal.x), std::abs(c.normal.y), std::abs(c.normal.z)};
        const Vec2 uv = n.x > n.y && n.x > n.z ? Vec2{p.z, -p.y} : n.y > n.z ? Vec2{p.z, p.x} : Vec2{p.x, -p.y};
        const std::array<float, 10> key{c.at.x, c.at.y, c.at.z, c.normal.x, c.normal.y, c.normal.z, uv.x, uv.y, c.color.r, c.color.g};
        // The index offered is where the next point would go, counting what the surface already
        // holds; it is used if the key is new. Normals are in the key, so flat faces keep hard
        // edges.
        const auto [at, fresh] = known.try_emplace(key, uint32_t(surface.points.size()));
        if (fresh) {
            surface.points.push_back(c.at), surface.normals.push_back(c.normal);
            surface.uv.push_back(uv), surface.colors.push_back(c.color);
        }
        surface.indices.push_back(at->second);
    }
}

std::string gun_metal(int size) {
    Image image(size, size);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            const float u = (x + 0.5f) / size, v = (y + 0.5f) / size;
            // A layer averages about 0.5 and the product of two about 0.25, so light is near 0.50
            // + 0.025 + 0.0175 + 0.0075 = 0.55 before scratches.
            float light = 0.50f + 0.05f * tiling_noise(u, v, 6, 1) + 0.035f * tiling_noise(u, v * 0.999f, 64, 2);
            light += 0.03f * (tiling_noise(u, v, 3, 5) * tiling_noise(u * 0.999f, v, 96, 3));                  // brushed
            const float scratch = tiling_noise(u + 0.13f * v, v, 24, 4);
            if (scratch > 0.86f) light += (scratch - 0.86f) * 1.3f;
            image.set(x, y, {light * 0.98f, light, light * 1.03f, 1});
        }
    return image.file("gun_metal.png");
}
