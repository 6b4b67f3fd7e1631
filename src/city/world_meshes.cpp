// The few forms that the city builds itself: flat pieces, boxes, slabs.
#include "city/world.h"

#include "platform/print.h"
#include "platform/visual.h"

bool World::_cw(Vec3 a, Vec3 b, Vec3 c, Vec3 want) { return dot(cross(c - a, b - a), want) > 0; }

void World::_quad(Surface& into, Vec3 a, Vec3 b, Vec3 c, Vec3 d, Vec3 normal, float u) {
    const Vec3 corners[] = {a, b, c, d};
    const Vec2 places[] = {{0, 0}, {u, 0}, {u, 1}, {0, 1}};
    constexpr int CLOCKWISE[] = {0, 1, 2, 0, 2, 3}, OTHERWISE[] = {0, 2, 1, 0, 3, 2};
    for (const int k : _cw(a, b, c, normal) ? CLOCKWISE : OTHERWISE) {
        into.points.push_back(corners[k]);
        into.normals.push_back(normal);
        into.uv.push_back(places[k]);
    }
}

void World::_tbox(Surface& into, Vec3 centre, Vec3 a, Vec3 b, float half_a, float half_height, float half_b, Color color) {
    const Vec3 axes[] = {a * half_a, UP * half_height, b * half_b};
    for (int k = 0; k < 3; ++k)
        for (const float side : {-1.0f, 1.0f}) {
            const Vec3 out = axes[k] * side, p = axes[(k + 1) % 3], q = axes[(k + 2) % 3], m = centre + out;
            _quad(into, m - p - q, m + p - q, m + p + q, m - p + q, unit(out));
        }
    into.colors.resize(into.points.size(), color);
}

void World::_pad(Surface& into, Vec3 centre, Vec3 u, Vec3 v, float w, float d, float height, Color color) {
    constexpr float BELOW = 0.04f;    // m
    _tbox(into, centre + UP * ((height - BELOW) / 2), u, v, w / 2, (height + BELOW) / 2, d / 2, color);
}

Visual* World::_show(const std::string& name, Surface surface, std::shared_ptr<Material> material) {
    if (surface.points.empty()) return nullptr;
    surface.material = std::move(material);
    std::vector<Surface> surfaces;
    surfaces.push_back(std::move(surface));
    Visual* const visual = add<Visual>(name);
    visual->mesh = std::make_shared<Mesh>(std::move(surfaces));
    return visual;
}

// Every three points are a triangle and lie near each other, so its first says where it belongs.
int World::_show_pieces(const std::string& name, Node* parent, const Surface& all, const std::shared_ptr<Material>& material, float size, float to,
                        Visual::Shadow shadow) {
    std::map<std::pair<int, int>, Surface> pieces;
    const auto take = [](auto& into, const auto& from, size_t k) {
        if (k < from.size()) into.push_back(from[k]);
    };
    for (size_t k = 0; k < all.points.size(); ++k) {
        const Vec3 first = all.points[k - k % 3];
        Surface& piece = pieces[{int(std::floor(first.x / size)), int(std::floor(first.z / size))}];
        take(piece.points, all.points, k);
        take(piece.normals, all.normals, k);
        take(piece.uv, all.uv, k);
        take(piece.colors, all.colors, k);
        take(piece.custom, all.custom, k);
    }
    for (auto& [cell, piece] : pieces) {
        Visual* const shown = _show(format("%s_%d_%d", name.c_str(), cell.first, cell.second), std::move(piece), material);
        shown->shadow = shadow;
        shown->to = to;
        if (parent != this) shown->move_to(parent);
    }
    return int(pieces.size());
}
