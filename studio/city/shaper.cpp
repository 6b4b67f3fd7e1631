/*
 * Turns quads, boxes, swept profiles, tubes and balls into indexed triangles, and computes the
 * plan outlines they are swept along. The brush (material, colour, look) is set first and stamped
 * on corners as they are added. The shapes end in smooth_quad(), except slab(), which lays its own
 * fan through _add(). mark() and place() move finished pieces, and plainer() turns freshly drawn
 * triangles into a coarser level. file_of() comes after all drawing, since it drops empty surfaces
 * and renumbers corners.
 */
#include "studio/city/shaper.h"

#include <algorithm>
#include <cstring>
#include <unordered_map>

namespace {

constexpr float LEAF_CUT = 0.38f, SIGN_CUT = 0.45f;

// The side to the right of the walk from a to b, which is outwards only while the path runs
// counter-clockwise as seen from above. The points must differ, or there is no direction to take.
Vec2 outside(Vec2 a, Vec2 b) {
    const Vec2 way = unit(b - a);
    return right_of(way);
}

Vec3 up_to(Vec2 p, float y) { return {p.x, y, p.y}; }

// Rectangles bring four corners each; those alike in everything become one.
void share_corners(gltf::Surface& s) {
    std::unordered_map<std::string, uint32_t> known;
    std::vector<uint32_t> place(s.points.size());
    uint32_t kept = 0;
    for (size_t i = 0; i < s.points.size(); ++i) {
        // The key is the raw bytes of all five attributes, so corners merge only when they match
        // bit for bit. Two walls meeting at a sharp edge keep separate corners there, because
        // their normals differ.
        std::string all;
        const auto add = [&](const auto& part) { all.append(reinterpret_cast<const char*>(&part), sizeof part); };
        add(s.points[i]), add(s.normals[i]), add(s.uv[i]), add(s.colors[i]), add(s.looks[i]);
        const auto [found, fresh] = known.emplace(std::move(all), kept);
        place[i] = found->second;
        if (!fresh) continue;
        // Packing in place works because kept never passes i: a slot is overwritten only after it
        // has been read.
        s.points[kept] = s.points[i], s.normals[kept] = s.normals[i], s.uv[kept] = s.uv[i], s.colors[kept] = s.colors[i], s.looks[kept] = s.looks[i];
        ++kept;
    }
    s.points.resize(kept), s.normals.resize(kept), s.uv.resize(kept), s.colors.resize(kept), s.looks.resize(kept);
    for (uint32_t& index : s.indices) index = place[index];
    // The coarser levels index the same points, so they need the same renumbering as the full one.
    for (std::vector<uint32_t>& level : s.coarser)
        for (uint32_t& index : level) index = place[index];
}

}  // namespace

void Shaper::wear_in(gltf::Model& model, const std::string& name, const std::string& shader) {
    gltf::Material& material = model.material(name);
    material.shader = shader;
    if (shader == "leaf") material.way = gltf::Material::CUT, material.cut_at = LEAF_CUT, material.both_sides = true;
    if (shader == "sign") material.way = gltf::Material::CUT, material.cut_at = SIGN_CUT;
}

// The surface pointer changes together with the material, so whatever is drawn next lands in the
// surface of that name.
Shaper& Shaper::wear(const std::string& name, const std::string& shader) {
    wear_in(model, name, shader);
    _surface = &mesh.surface(name);
    return *this;
}

Shaper& Shaper::with(int layer, Color c, int glow, int gloss) {
    const gltf::Material& worn = model.material(_surface->material);
    // Any material with the facade shader stays on, whatever its name; only after a leaf, sign or
    // coat does the brush go back to "city".
    if (worn.shader != "facade") wear("city");
    // The seed is copied here, so set it before calling with(), leaf() or sign(). The numbers are
    // cut to a byte: 256 would become 0.
    _look = {uint8_t(layer), seed, uint8_t(glow), uint8_t(gloss)}, _color = c;
    return *this;
}

Shaper& Shaper::coat(const std::string& name, Color c, Color glow, float energy, float rough) {
    wear(name, "");
    gltf::Material& material = model.material(name);
    // The colour sits in the material, not in the corners, so a second coat() under the same name
    // also recolours what was drawn with the first.
    material.color = c, material.glow = glow, material.glow_energy = energy, material.rough = rough;
    _look = {}, _color = {};
    return *this;
}

Shaper& Shaper::leaf(int layer, Color c, const std::string& material) {
    wear(material, "leaf");
    _look = {uint8_t(layer), seed}, _color = c;
    return *this;
}

Shaper& Shaper::sign(int picture, int glow, const std::string& material) {
    wear(material, "sign");
    _look = {uint8_t(picture), seed, uint8_t(glow)}, _color = {};
    return *this;
}

uint32_t Shaper::_add(Vec3 at, Vec3 normal, Vec2 uv) {
    gltf::Surface& s = *_surface;
    // Callers count v upwards while glTF counts it downwards, hence the flip: 0.25 is stored as
    // 0.75. All five lists grow together, which share_corners() relies on.
    s.points.push_back(at), s.normals.push_back(normal), s.uv.push_back({uv.x, 1 - uv.y});
    s.colors.push_back(_color), s.looks.push_back(_look);
    return uint32_t(s.points.size()) - 1;
}

Vec2 Shaper::_metres(Vec3 p, Vec3 normal) const {
    // Faces closer to level than about 45 degrees are mapped from above. The rest use height and
    // the distance along the wall: with normal +z, u follows x. A level face could not use the
    // wall rule, because UP crossed with its normal gives zero.
    if (std::abs(normal.y) > 0.7f) return Vec2{p.x, -p.z} / tile;
    return Vec2{dot(p, unit(cross(UP, normal))), p.y} / tile;
}

void Shaper::smooth_quad(const Corner (&c)[4]) {
    const auto same = [&](int a, int b) { return length(c[a].at - c[b].at) < 1e-5f; };
    uint32_t n[4];
    // A quad whose last two corners coincide is a triangle, as triangle() sends it, and needs just
    // three corners stored.
    for (int k = 0; k < 4; ++k) n[k] = k == 3 && same(2, 3) ? n[2] : _add(c[k].at, c[k].normal, c[k].uv);
    auto& indices = _surface->indices;
    // Each half is drawn only if it has area. Where c[1] and c[2] meet in a pole the first half
    // goes, and where c[3] meets c[0] the second.
    if (!same(0, 1) && !same(1, 2)) indices.insert(indices.end(), {n[0], n[1], n[2]});
    if (!same(2, 3) && !same(3, 0)) indices.insert(indices.end(), {n[0], n[2], n[3]});
}

void Shaper::quad(Vec3 a, Vec3 b, Vec3 c, Vec3 d) {
    // The diagonals give a normal even when c equals d, where an edge would have no length. For a
    // unit square in x and y they are (1, 1, 0) and (-1, 1, 0), whose cross product points to +z.
    const Vec3 n = unit(cross(c - a, d - b));
    smooth_quad({{a, n, _metres(a, n)}, {b, n, _metres(b, n)}, {c, n, _metres(c, n)}, {d, n, _metres(d, n)}});
}

void Shaper::quad(Vec3 a, Vec3 b, Vec3 c, Vec3 d, Vec2 from, Vec2 to) {
    const Vec3 n = unit(cross(c - a, d - b));
    smooth_quad({{a, n, from}, {b, n, {to.x, from.y}}, {c, n, to}, {d, n, {from.x, to.y}}});
}

void Shaper::both_sides(Vec3 a, Vec3 b, Vec3 c, Vec3 d) {
    quad(a, b, c, d);
    quad(d, c, b, a);
}

void Shaper::box(Vec3 l, Vec3 h, const char* without) {
    // Capitals stand for the faces on the high side. Corners run counter-clockwise seen from
    // outside, which holds only while l is below h on all three axes.
    const auto wanted = [&](char face) { return !std::strchr(without, face); };
    if (wanted('Z')) quad({l.x, l.y, h.z}, {h.x, l.y, h.z}, {h.x, h.y, h.z}, {l.x, h.y, h.z});
    if (wanted('z')) quad({h.x, l.y, l.z}, {l.x, l.y, l.z}, {l.x, h.y, l.z}, {h.x, h.y, l.z});
    if (wanted('X')) quad({h.x, l.y, h.z}, {h.x, l.y, l.z}, {h.x, h.y, l.z}, {h.x, h.y, h.z});
    if (wanted('x')) quad({l.x, l.y, l.z}, {l.x, l.y, h.z}, {l.x, h.y, h.z}, {l.x, h.y, l.z});
    if (wanted('Y')) quad({l.x, h.y, h.z}, {h.x, h.y, h.z}, {h.x, h.y, l.z}, {l.x, h.y, l.z});
    if (wanted('y')) quad({l.x, l.y, l.z}, {h.x, l.y, l.z}, {h.x, l.y, h.z}, {l.x, l.y, h.z});
}

void Shaper::slab(const Path& outline, float y, bool up) {
    Vec2 middle;
    for (const Vec2 p : outline) middle += p / float(outline.size());
    const Vec3 n{0, up ? 1.0f : -1.0f, 0};
    const auto add = [&](Vec2 p) { return _add(up_to(p, y), n, _metres(up_to(p, y), n)); };
    // The fan counts on _add() handing out consecutive numbers: the middle first, then the
    // outline. A rectangle gives five corners and four triangles.
    const uint32_t heart = add(middle), first = heart + 1, count = uint32_t(outline.size());
    for (const Vec2 p : outline) add(p);
    for (uint32_t k = 0; k < count; ++k) {
        const uint32_t a = first + k, b = first + (k + 1) % count;
        _surface->indices.insert(_surface->indices.end(), {heart, up ? a : b, up ? b : a});
    }
}

void Shaper::moulding(const Path& path, const Path& profile, bool closed, float crease) {
    const int n = int(path.size()), spans = closed ? n : n - 1;
    std::vector<Path> rows;
    for (const Vec2 p : profile) rows.push_back(offset(path, p.x, closed));
    const auto side = [&](int i) { return outside(path[(i + n) % n], path[(i + n + 1) % n]); };
    // Spans that meet at a gentle angle share a blended normal and look round; sharper ones keep
    // their own. With crease 0.8, a turn of 30 degrees (0.87) is smoothed and one of 45 (0.71)
    // stays an edge.
    const auto softened = [&](Vec2 own, Vec2 next) { return dot(own, next) > crease ? unit(own + next) : own; };

    float from = 0;
    for (int i = 0; i < spans; ++i) {
        const int j = (i + 1) % n;
        // Lengths are taken on the path itself, not on the offset rows, so u agrees from the
        // bottom of the profile to the top.
        const float to = from + length(path[j] - path[i]);
        const Vec2 own = side(i), at_i = softened(own, closed || i > 0 ? side(i - 1) : own), at_j = softened(own, closed || i < spans - 1 ? side(i + 1) : own);
        float up = 0;
        for (size_t k = 0; k + 1 < profile.size(); ++k) {
            const Vec2 low = profile[k], high = profile[k + 1], way = unit(high - low);
            const float next = up + length(high - low);
            const bool upright = std::abs(way.y) > 0.5f;
            // Upright pieces take v from their real height, so the texture lines up with other
            // walls; flatter ones take the length run along the profile.
            const float v0 = (upright ? low.y : up) / tile, v1 = (upright ? high.y : next) / tile, u0 = from / tile, u1 = to / tile;
            // A profile going up faces outwards, one going out faces down and one coming back in
            // faces up. So a ledge has to be listed from its underside to its top.
            const auto normal = [&](Vec2 out) { return Vec3{out.x * way.y, -way.x, out.y * way.y}; };
            smooth_quad({{up_to(rows[k][i], low.y), normal(at_i), {u0, v0}}, {up_to(rows[k][j], low.y), normal(at_j), {u1, v0}},
                         {up_to(rows[k + 1][j], high.y), normal(at_j), {u1, v1}}, {up_to(rows[k + 1][i], high.y), normal(at_i), {u0, v1}}});
            up = next;
        }
        from = to;
    }
}

void Shaper::turned(Vec3 foot, const Path& profile, int sides, float crease) {
    // Left of the profile is the outside only when it runs from bottom to top, as ball() builds
    // it.
    const auto slope = [&](size_t k) {
        const Vec2 way = unit(profile[k + 1] - profile[k]);
        return left_of(way);
    };
    for (int s = 0; s < sides; ++s) {
        const float a = float(s) * 2 * PI / float(sides), b = float(s + 1) * 2 * PI / float(sides);
        for (size_t k = 0; k + 1 < profile.size(); ++k) {
            const Vec2 low = profile[k], high = profile[k + 1], own = slope(k);
            const auto softened = [&](Vec2 next) { return dot(own, next) > crease ? unit(own + next) : own; };
            const Vec2 n_low = k > 0 ? softened(slope(k - 1)) : own, n_high = k + 2 < profile.size() ? softened(slope(k + 1)) : own;
            const auto round = [](float angle, Vec2 p) { return Vec3{std::sin(angle) * p.x, p.y, std::cos(angle) * p.x}; };
            // The wider end sets the texture width, so on a cone the picture is squeezed towards
            // the narrow end.
            const float girth = 2 * PI * std::max(low.x, high.x) / tile / float(sides), u0 = girth * float(s), u1 = girth * float(s + 1);
            smooth_quad({{foot + round(a, low), round(a, n_low), {u0, low.y / tile}}, {foot + round(b, low), round(b, n_low), {u1, low.y / tile}},
                         {foot + round(b, high), round(b, n_high), {u1, high.y / tile}}, {foot + round(a, high), round(a, n_high), {u0, high.y / tile}}});
        }
    }
}

void Shaper::tube(const std::vector<Vec3>& line, float radius, int sides, float end_radius) {
    const int n = int(line.size());
    const float thin = end_radius < 0 ? radius : end_radius;
    // Any start not parallel to the line will do; a steep first stretch takes x, because UP would
    // nearly vanish when flattened against it.
    Vec3 side = std::abs(unit(line[1] - line[0]).y) > 0.9f ? Vec3{1, 0, 0} : UP;
    std::vector<std::vector<Corner>> rings(n);
    float up = 0;
    for (int i = 0; i < n; ++i) {
        const Vec3 along = unit(line[std::min(i + 1, n - 1)] - line[std::max(i - 1, 0)]);
        // The previous side is carried on and made square to the new direction, which keeps the
        // rings from twisting against each other along a bend.
        side = unit(side - along * dot(side, along));
        const Vec3 other = cross(along, side);
        if (i) up += length(line[i] - line[i - 1]);
        // One corner more than sides: the last repeats the first place but with the full u, so the
        // texture does not run backwards across the seam.
        for (int s = 0; s <= sides; ++s) {
            const float a = float(s) * 2 * PI / float(sides);
            const Vec3 out = side * std::cos(a) + other * std::sin(a);
            // The radius changes by point, not by length: with three points the middle one gets
            // the mean wherever it lies. The line needs at least two points.
            rings[i].push_back({line[i] + out * lerp(radius, thin, float(i) / float(n - 1)), out, {a * radius / tile, up / tile}});
        }
    }
    for (int i = 0; i + 1 < n; ++i)
        for (int s = 0; s < sides; ++s) smooth_quad({rings[i][s], rings[i][s + 1], rings[i + 1][s + 1], rings[i + 1][s]});
}

void Shaper::ball(Vec3 middle, float radius, int sides) {
    Path profile;
    const int rows = std::max(2, sides / 2);
    for (int k = 0; k <= rows; ++k) {
        const float a = float(k) * PI / float(rows);
        profile.push_back({std::sin(a) * radius, -std::cos(a) * radius});
    }
    // In floating point sin(PI) is not quite 0, so the poles are set exactly. Crease -1 below then
    // smooths all the rings.
    profile.front().x = profile.back().x = 0;
    turned(middle, profile, sides, -1);
}

void Shaper::beam(Vec3 from, Vec3 to, float thick) {
    const Vec3 way = unit(to - from), side = unit(std::abs(way.y) > 0.99f ? Vec3{1, 0, 0} : cross(UP, way)) * (thick / 2), up = unit(cross(way, side)) * (thick / 2);
    const Vec3 ring[] = {side + up, up - side, (side + up) * -1, side - up};
    for (int k = 0; k < 4; ++k) {
        const Vec3 a = ring[k], b = ring[(k + 1) % 4];
        quad(from + a, from + b, to + b, to + a);
    }
    quad(from + ring[3], from + ring[2], from + ring[1], from + ring[0]);
    quad(to + ring[0], to + ring[1], to + ring[2], to + ring[3]);
}

void Shaper::plainer(const std::function<void()>& shape) {
    std::vector<size_t> fine;
    for (const gltf::Surface& s : mesh.surfaces) fine.push_back(s.indices.size());
    shape();
    // Only surfaces that existed before shape() are covered, so wear its materials beforehand. Of
    // 336 indices with 300 there before, the last 36 move to the coarser level. A surface left
    // alone gets a copy of its full list, so draw the fine piece first.
    for (size_t k = 0; k < fine.size(); ++k) {
        std::vector<uint32_t>& all = mesh.surfaces[k].indices;
        const auto drawn = all.begin() + std::ptrdiff_t(fine[k]);
        mesh.surfaces[k].coarser.push_back(drawn == all.end() ? all : std::vector<uint32_t>(drawn, all.end()));
        all.erase(drawn, all.end());
    }
}

Shaper::Mark Shaper::mark() const {
    Mark now;
    for (const gltf::Surface& s : mesh.surfaces) now.points.push_back(s.points.size());
    return now;
}

void Shaper::place(const Mark& since, Vec3 at, float yaw, float scale) {
    const float s = std::sin(yaw), c = std::cos(yaw);
    const auto turn = [&](Vec3 p) { return Vec3{p.x * c + p.z * s, p.y, p.z * c - p.x * s}; };
    for (size_t k = 0; k < mesh.surfaces.size(); ++k) {
        gltf::Surface& surface = mesh.surfaces[k];
        // Surfaces newer than the mark move from their first point. Normals are only turned,
        // because an even scale leaves their direction alone. A yaw of 90 degrees takes +x to -z.
        for (size_t i = k < since.points.size() ? since.points[k] : 0; i < surface.points.size(); ++i)
            surface.points[i] = turn(surface.points[i]) * scale + at, surface.normals[i] = turn(surface.normals[i]);
    }
}

std::string file_of(gltf::Model& model) {
    for (gltf::Mesh& mesh : model.meshes) {
        std::erase_if(mesh.surfaces, [](const gltf::Surface& s) { return s.points.empty(); });
        for (gltf::Surface& s : mesh.surfaces) {
            for (const auto* list : {&s.points, &s.normals})
                must(std::all_of(list->begin(), list->end(), [](Vec3 v) { return std::isfinite(v.x + v.y + v.z); }), "%s has a corner that is nowhere", mesh.name.c_str());
            if (s.looks.size() == s.points.size()) share_corners(s);
        }
    }
    return model.bytes();
}

Path offset(const Path& path, float out, bool closed) {
    const int n = int(path.size());
    Path moved(n);
    for (int i = 0; i < n; ++i) {
        const bool first = !closed && i == 0, last = !closed && i == n - 1;
        const Vec2 before = outside(path[first ? 0 : (i + n - 1) % n], path[first ? 1 : i]), after = last ? before : outside(path[i], path[(i + 1) % n]);
        const Vec2 middle = unit(before + after);
        // A corner must move further than its edges: at a right angle the dot is 0.71, so an
        // offset of 1 moves it 1.41. The floor of 0.3 limits spikes at sharp corners to 3.3 times
        // the offset.
        moved[i] = path[i] + middle * (out / std::max(0.3f, dot(middle, after)));
    }
    return moved;
}

Path rounded(const Path& corners, const std::vector<float>& radius, int steps) {
    Path round;
    const size_t n = corners.size();
    for (size_t i = 0; i < n; ++i) {
        const Vec2 corner = corners[i], back = unit(corners[(i + n - 1) % n] - corner), on = unit(corners[(i + 1) % n] - corner);
        const float r = radius[i % radius.size()];
        if (r <= 0) {
            round.push_back(corner);
            continue;
        }
        for (int k = 0; k <= steps; ++k) {
            const float t = float(k) * PI / 2 / float(steps);
            // The arc starts r before the corner and ends r after it, with steps + 1 points. Radii
            // of neighbouring corners must fit on the edge between them, and steps must be at
            // least 1.
            round.push_back(corner + (back + on) * r - on * (r * std::cos(t)) - back * (r * std::sin(t)));
        }
    }
    return round;
}

Path circle(float radius, int sides, Vec2 middle) {
    Path ring;
    for (int k = 0; k < sides; ++k) {
        const float a = float(k) * 2 * PI / float(sides);
        // The minus keeps the ring counter-clockwise from above, where z points down the page:
        // four sides go +x, -z, -x, +z.
        ring.push_back(middle + Vec2{std::cos(a), -std::sin(a)} * radius);
    }
    return ring;
}

Path rectangle(float width, float depth, Vec2 m) {
    const float x = width / 2, z = depth / 2;
    return {m + Vec2{-x, z}, m + Vec2{x, z}, m + Vec2{x, -z}, m + Vec2{-x, -z}};
}
