/*
 * Gathers boxes, floors and pictures of many places into two surfaces, then turns them into one
 * mesh or into pieces shown in the world. Each drawing call adds corners through World's helpers
 * and brings the colours and `custom` (layer, 0, glow, gloss) up to their number before it
 * returns. mesh() and show() both empty the two surfaces, so what was drawn goes to one of them
 * and drawing can begin anew.
 */
#include "dressing/city_paint.h"

#include "city/world.h"

namespace {

constexpr float PLAIN = 6, WOOD = 5;             // layers of the shader `facade`
constexpr float AS_PAINTED = 128;                // its gloss
constexpr float TILE = 3;                        // m that a picture of them covers

// The things of the street wear these two, and a kiosk wears both.
std::shared_ptr<Material> worn(std::string_view name) {
    const auto kiosk = Kit::meshes().find("Kiosk0");
    if (kiosk != Kit::meshes().end())
        for (const Surface& s : kiosk->second->surfaces())
            if (s.material && s.material->name == name) return s.material;
    // Null when the kit has no such kiosk, or none of its surfaces wears that name.
    return nullptr;
}

}  // namespace

void CityPaint::box(const Transform& middle, Vec3 size, Color color, float glow) {
    const Basis& b = middle.basis;
    World::_tbox(painted, middle.origin, b.x, b.z, size.x / 2, size.y / 2, size.z / 2, color);
    // Resizing fills only the new corners, so earlier ones keep their layer and glow.
    painted.custom.resize(painted.points.size(), {PLAIN, 0, glow, AS_PAINTED});
}

void CityPaint::planks(const Transform& middle, Vec3 size, Color color) {
    const size_t first = painted.points.size();
    box(middle, size, color);
    // The corners are placed in the world by now; taken back into the box's own space, the grain
    // turns with it.
    const Transform own = inverse(middle);
    for (size_t k = first; k < painted.points.size(); ++k) {
        const Vec3 p = own * painted.points[k];
        const bool lid = std::abs(painted.normals[k].y) > 0.5f;
        // On an upright side one of x and z stays the same, so their sum runs along it: a side 3 m
        // wide gets one whole picture.
        painted.uv[k] = (lid ? xz(p) : Vec2{p.x + p.z, p.y}) / TILE;
        painted.custom[k].x = WOOD;
    }
}

void CityPaint::_paved(size_t from, Paving paving, Color color) {
    // Measured in the world and not from the middle, so that floors side by side join without a
    // seam.
    for (size_t k = from; k < painted.points.size(); ++k) painted.uv[k] = xz(painted.points[k]) / TILE;
    painted.colors.resize(painted.points.size(), color);
    painted.custom.resize(painted.points.size(), {float(paving), 0, 0, AS_PAINTED});
}

void CityPaint::floor(const Transform& middle, Vec2 size, Paving paving, Color color) {
    const Vec3 x = middle.basis.x * (size.x / 2), z = middle.basis.z * (size.y / 2), at = middle.origin;
    const size_t first = painted.points.size();
    World::_quad(painted, at - x - z, at + x - z, at + x + z, at - x + z, UP);
    _paved(first, paving, color);
}

void CityPaint::disc(Vec3 middle, float radius, Paving paving, Color color) {
    // It must stay even, or the last quad would lap over the first. Ten quads make the round here.
    constexpr int SIDES = 20;                    // of which each quad fills two
    const size_t first = painted.points.size();
    const auto at = [&](int k) { return middle + Vec3{std::cos(float(k) * 2 * PI / SIDES), 0, std::sin(float(k) * 2 * PI / SIDES)} * radius; };
    for (int k = 0; k < SIDES; k += 2) World::_quad(painted, middle, at(k), at(k + 1), at(k + 2), UP);
    _paved(first, paving, color);
}

void CityPaint::picture(Vec3 middle, Vec3 right, Vec3 up, int number, float glow, Vec2 from, Vec2 to) {
    World::_quad(pictures, middle - right + up, middle + right + up, middle + right - up, middle - right - up, unit(cross(right, up)));
    // The six corners just added go from the whole picture to the part asked for: between 0.25 and
    // 0.5, a u of 1 becomes 0.5.
    for (size_t k = pictures.uv.size() - 6; k < pictures.uv.size(); ++k) pictures.uv[k] = {lerp(from.x, to.x, pictures.uv[k].x), lerp(from.y, to.y, pictures.uv[k].y)};
    pictures.colors.resize(pictures.points.size(), {});
    pictures.custom.resize(pictures.points.size(), {float(number), 0, glow, AS_PAINTED});
}

std::shared_ptr<Mesh> CityPaint::mesh() {
    painted.material = worn("city"), pictures.material = worn("sign");
    std::vector<Surface> all;
    for (Surface* s : {&painted, &pictures})
        if (!s->points.empty()) all.push_back(std::move(*s)), *s = {};
    return std::make_shared<Mesh>(std::move(all));
}

void CityPaint::show(World& world, const std::string& name, float size, float seen) {
    world._show_pieces(name, &world, painted, worn("city"), size, seen);
    world._show_pieces(name + "Lit", &world, pictures, worn("sign"), size, seen);
    painted = pictures = {};
}
