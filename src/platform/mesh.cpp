/*
 * Builds meshes out of surfaces, joins surfaces and makes the simple shapes. A shape hands
 * Form::grid() a function from uv to a place and a normal; grid() lays down points and triangles,
 * and mesh() moves them into a Mesh, whose constructor trims the lists and measures the box.
 * Triangles run clockwise as seen from the front, and every shape has to keep to that.
 */
#include "platform/mesh.h"

#include <algorithm>
#include <utility>

Mesh::Mesh(std::vector<Surface> surfaces) : _surfaces(std::move(surfaces)) {
    // Starts inside out, so the first point sets both corners.
    Vec3 low = NOWHERE, high = -NOWHERE;
    for (Surface& surface : _surfaces) {
        // What was put together point by point has room for as many again.
        surface.points.shrink_to_fit(), surface.normals.shrink_to_fit(), surface.colors.shrink_to_fit(), surface.uv.shrink_to_fit(), surface.indices.shrink_to_fit();
        for (auto& list : surface.coarser) list.shrink_to_fit();
        for (Vec3 p : surface.points) {
            low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
            high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
        }
    }
    // Without points `low` is still infinite and above `high`, and the box stays as it was by
    // default.
    if (low.x <= high.x) _box = {low, high - low};
}

// Appends `from`, moved by `place`, to `to`. The appended points take `color`; the colours of
// `from` are not read. First both sides get a list for each coarser level, a missing one standing
// in as a copy of the coarsest there is.
void join(Surface& to, const Surface& from, const Transform& place, Color color) {
    const size_t first = to.points.size(), more = from.points.size();
    while (to.coarser.size() < from.coarser.size()) to.coarser.push_back(to.coarser.empty() ? to.indices : to.coarser.back());
    // Level 0 is the full list, level n is coarser[n - 1]. If `from` has fewer levels, its
    // coarsest serves for the rest, so it doesn't vanish from afar.
    for (size_t level = 0; level <= to.coarser.size(); ++level) {
        const auto& own = level > 0 && !from.coarser.empty() ? from.coarser[std::min(level, from.coarser.size()) - 1] : from.indices;
        auto& all = level ? to.coarser[level - 1] : to.indices;
        // Without indices the points are triangles in threes, and leftovers are dropped: 7 points
        // give 6 corners.
        const size_t before = all.size(), corners = own.empty() ? more / 3 * 3 : own.size();
        all.resize(before + corners);
        // Indices count from the start of their own surface: behind 8 older points, index 2
        // becomes 10.
        for (size_t k = 0; k < corners; ++k) all[before + k] = uint32_t(first + (own.empty() ? k : own[k]));
    }
    // Keeps the lists as long as the points: absent normals point up and absent uv are 0.
    to.points.resize(first + more), to.normals.resize(first + more, UP), to.uv.resize(first + more), to.colors.resize(first + more, color);
    for (size_t k = 0; k < more; ++k) to.points[first + k] = place * from.points[k];
    // A normal is a direction, so it gets the basis without the origin, and its length is set back
    // to 1.
    for (size_t k = 0; k < std::min(more, from.normals.size()); ++k) to.normals[first + k] = unit(place.basis * from.normals[k]);
    std::copy_n(from.uv.begin(), std::min(more, from.uv.size()), to.uv.begin() + std::ptrdiff_t(first));
}

namespace {
// Builds a grid of quads over points that a function gives, u to the right and v downwards as seen from the front.
struct Form {
    Surface surface;

    uint32_t point(Vec3 at, Vec3 normal, Vec2 uv) {
        surface.points.push_back(at);
        surface.normals.push_back(normal);
        surface.uv.push_back(uv);
        return uint32_t(surface.points.size() - 1);
    }

    // Corners clockwise as seen from the front.
    void quad(uint32_t a, uint32_t b, uint32_t c, uint32_t d) { surface.indices.insert(surface.indices.end(), {a, b, c, a, c, d}); }

    template <class Place> void grid(int columns, int rows, Place place) {
        // `first` lets several grids share a surface. Each row has one point more than columns, so
        // on a closed shape the seam has points twice, with u = 0 and u = 1, and the picture
        // doesn't run backwards across the last column.
        const uint32_t first = uint32_t(surface.points.size()), wide = uint32_t(columns) + 1;
        for (int j = 0; j <= rows; ++j)
            for (int i = 0; i <= columns; ++i) {
                const Vec2 uv{float(i) / columns, float(j) / rows};
                const auto [at, normal] = place(uv);
                point(at, normal, uv);
            }
        for (uint32_t j = 0; j < uint32_t(rows); ++j)
            for (uint32_t i = 0; i < uint32_t(columns); ++i) {
                // Corner a has its right neighbour at a + 1 and the point below at a + wide; with
                // 24 columns that is a + 25.
                const uint32_t a = first + j * wide + i;
                quad(a, a + 1, a + wide + 1, a + wide);
            }
    }

    // Moves the surface out, so a Form is good for one mesh.
    std::shared_ptr<Mesh> mesh() { return std::make_shared<Mesh>(std::vector<Surface>{std::move(surface)}); }
};

struct Spot { Vec3 at, normal; };

// Seen from outside, angles that grow with u run to the right.
Vec3 around(float u) { return {std::sin(u * 2 * PI), 0, std::cos(u * 2 * PI)}; }
}

std::shared_ptr<Mesh> Mesh::quad(Vec2 size) {
    Form form;
    form.grid(1, 1, [&](Vec2 uv) { return Spot{{(uv.x - 0.5f) * size.x, (0.5f - uv.y) * size.y, 0}, {0, 0, 1}}; });
    return form.mesh();
}

std::shared_ptr<Mesh> Mesh::box(Vec3 size) {
    Form form;
    // `right` and `up` are as seen from outside, and right x up must give `out`, or the side would
    // face inwards. Each side has four points of its own, which keeps the edges hard.
    const struct { Vec3 out, right, up; } SIDES[] = {
        {{1, 0, 0}, {0, 0, -1}, UP}, {{-1, 0, 0}, {0, 0, 1}, UP},     {{0, 0, 1}, {1, 0, 0}, UP},
        {{0, 0, -1}, {-1, 0, 0}, UP}, {UP, {1, 0, 0}, {0, 0, -1}},    {{0, -1, 0}, {1, 0, 0}, {0, 0, 1}}};
    for (const auto& side : SIDES)
        form.grid(1, 1, [&](Vec2 uv) {
            return Spot{(side.out * 0.5f + side.right * (uv.x - 0.5f) + side.up * (0.5f - uv.y)) * size, side.out};
        });
    return form.mesh();
}

std::shared_ptr<Mesh> Mesh::ball(float radius) { return capsule(radius, 2 * radius); }

std::shared_ptr<Mesh> Mesh::capsule(float radius, float height) {
    Form form;
    // Half the length of the straight part. A height below twice the radius gives 0, and so a
    // plain ball.
    const float straight = std::max(0.0f, height / 2 - radius);
    const int rows = straight > 0 ? 13 : 12;                         // one row more for the straight part
    form.grid(24, rows, [&](Vec2 uv) {
        // With a straight part, rows 6 and 7 both lie on the equator, one lifted and one lowered,
        // and the wall stretches between them. Rounding is needed, as uv.y * rows may fall just
        // short of a whole number.
        const int row = int(std::lround(uv.y * rows)), cap_row = row > 6 && straight > 0 ? row - 1 : row;
        const float tilt = cap_row / 12.0f * PI;                     // 0 at the top
        const Vec3 normal = around(uv.x) * std::sin(tilt) + UP * std::cos(tilt);
        return Spot{normal * radius + UP * (row <= 6 ? straight : -straight), normal};
    });
    return form.mesh();
}

std::shared_ptr<Mesh> Mesh::tube(float top, float bottom, float height, int sides, bool caps) {
    Form form;
    form.grid(sides, 1, [&](Vec2 uv) {
        const Vec3 out = around(uv.x);
        // The normal leans with the slope: for a cone with top 0, bottom 1 and height 1 it points
        // as far up as out.
        return Spot{out * lerp(top, bottom, uv.y) + UP * (height * (0.5f - uv.y)), unit(out * height + UP * (bottom - top))};
    });
    for (const float side : {1.0f, -1.0f}) {
        const float radius = side > 0 ? top : bottom;
        // A pointed end has no opening to close.
        if (!caps || radius <= 0) continue;
        // The caps have their own points, since those of the wall carry normals that point
        // outwards.
        const uint32_t middle = form.point(UP * (side * height / 2), UP * side, {0.5f, 0.5f});
        for (int k = 0; k <= sides; ++k) {
            const Vec3 out = around(float(k) / sides);
            // `side` flips v at the bottom, so the picture isn't mirrored when seen from below.
            form.point(out * radius + UP * (side * height / 2), UP * side, {0.5f + out.x / 2, 0.5f + side * out.z / 2});
        }
        for (uint32_t k = 1; k <= uint32_t(sides); ++k) {
            // The rim begins at middle + 1, and its first point is repeated at the end, so `next`
            // never has to wrap round. Swapping the two at the bottom makes that cap face down.
            const uint32_t one = middle + k, next = one + 1;
            form.surface.indices.insert(form.surface.indices.end(), {middle, side > 0 ? next : one, side > 0 ? one : next});
        }
    }
    return form.mesh();
}

// A flat ring that faces up, with u going round and v from the inner edge to the outer.
std::shared_ptr<Mesh> Mesh::ring(float inner, float outer) {
    Form form;
    form.grid(48, 1, [&](Vec2 uv) { return Spot{around(uv.x) * lerp(inner, outer, uv.y), UP}; });
    return form.mesh();
}
