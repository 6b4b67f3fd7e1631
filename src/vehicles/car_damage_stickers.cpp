#include "vehicles/car_damage.h"

#include "vehicles/car.h"

#include <algorithm>
#include <cmath>
#include <map>

// Letters and pictures are foils on the metal, and need few triangles as long as that is flat. Once it gives way they are cut
// finely, and every point goes where the metal below it has gone.

namespace {

constexpr float FINE = 0.07f;                    // m between two points
constexpr float REACH = 1.3f;                    // m from a dent: no metal has moved beyond
constexpr float THICK = 0.05f;                   // m that a foil lies off the metal at the most, as seen from afar
constexpr float FREE = 0.005f;                   // m more, where it is bent

struct Facet { Vec3 whole[3], now[3]; };         // in the model's space

// Which point of the bent facet is it, that was there? off: m beside it.
Vec3 follows(const Facet& facet, Vec3 p, float& off) {
    const auto& [a, b, c] = facet.whole;
    const Vec3 n = cross(b - a, c - a), to = p - a;
    const float area = dot(n, n);
    off = 1e9f;
    if (area < 1e-12f) return p;
    const float high = dot(to, n) / std::sqrt(area), v = dot(cross(to, c - a), n) / area, w = dot(cross(b - a, to), n) / area;
    if (std::min({v, w, 1 - v - w}) < -0.01f) return p;
    off = std::abs(high);
    const auto& [x, y, z] = facet.now;
    if (x == a && y == b && z == c) return p;
    return x + (y - x) * v + (z - x) * w + unit(cross(y - x, z - x)) * (high + std::copysign(FREE, high));
}

// Halves every edge that is too long.
void cut_finely(Surface& s, std::vector<Vec3>& whole) {
    std::map<std::pair<uint32_t, uint32_t>, uint32_t> halves;
    const auto half = [&](uint32_t a, uint32_t b) {
        const auto [at, made] = halves.try_emplace(std::minmax(a, b), uint32_t(s.points.size()));
        if (!made) return at->second;
        const auto between = [&](auto& list) { if (!list.empty()) list.push_back((list[a] + list[b]) * 0.5f); };
        const auto same = [&](auto& list) { if (!list.empty()) list.resize(list.size() + 1), list.back() = list[a]; };
        between(s.points), between(whole), between(s.normals), between(s.uv);
        same(s.uv2), same(s.tangents), same(s.custom), same(s.colors);
        return at->second;
    };
    std::vector<uint32_t> left = std::exchange(s.indices, {});
    while (left.size() >= 3) {
        uint32_t t[3];
        for (int k = 2; k >= 0; --k) t[k] = left.back(), left.pop_back();
        const auto edge = [&](int k) { return length(s.points[t[k]] - s.points[t[(k + 1) % 3]]); };
        const int longest = edge(0) >= edge(1) && edge(0) >= edge(2) ? 0 : edge(1) >= edge(2) ? 1 : 2;
        const uint32_t a = t[longest], b = t[(longest + 1) % 3], c = t[(longest + 2) % 3];
        if (edge(longest) <= FINE) s.indices.insert(s.indices.end(), {a, b, c});
        else if (const uint32_t m = half(a, b); true) left.insert(left.end(), {a, m, c, m, b, c});
    }
    for (auto& list : s.coarser) list = s.indices;
}

}  // namespace

bool CarDamage::_is_sticker(const Surface& s) { return s.material && s.material->name == "LiveryLetters"; }

void CarDamage::_lay_stickers(const std::vector<Dent>& dents) {
    const auto reached = [&](Vec3 p) { return std::any_of(dents.begin(), dents.end(), [&](const Dent& dent) { return length(p - dent.at) < REACH; }); };
    const auto has_any = [](const Sheet& sheet) { return std::any_of(sheet.now.begin(), sheet.now.end(), _is_sticker); };
    if (std::none_of(_sheets.begin(), _sheets.end(), has_any)) return;
    const Transform model = inverse(car.model->world_place());
    std::vector<Facet> metal;
    for (const Sheet& sheet : _sheets) {
        if (!sheet.node) continue;
        const Transform place = model * sheet.node.get()->world_place();
        for (size_t k = 0; k < sheet.now.size(); ++k) {
            const Surface& s = sheet.now[k];
            for (size_t i = 0; i + 2 < s.indices.size() && !_is_sticker(s); i += 3) {
                Facet facet;
                for (size_t j = 0; j < 3; ++j) facet.whole[j] = place * sheet.whole[k][s.indices[i + j]], facet.now[j] = place * s.points[s.indices[i + j]];
                if (reached(facet.whole[0])) metal.push_back(facet);
            }
        }
    }
    for (Sheet& sheet : _sheets) {
        if (!sheet.node || !has_any(sheet)) continue;
        const Transform place = model * sheet.node.get()->world_place(), back = inverse(place);
        for (size_t k = 0; k < sheet.now.size(); ++k) {
            Surface& s = sheet.now[k];
            if (!_is_sticker(s)) continue;
            if (!sheet.fine) cut_finely(s, sheet.whole[k]);
            std::vector<bool> moved(s.points.size());
            for (size_t i = 0; i < s.points.size(); ++i) {
                const Vec3 p = place * sheet.whole[k][i];
                if (!reached(p)) continue;
                float nearest = THICK, off;
                for (const Facet& facet : metal)
                    if (const Vec3 to = follows(facet, p, off); off < nearest) nearest = off, s.points[i] = back * to, moved[i] = true;
            }
            _mend_normals(s, moved);
        }
        sheet.fine = sheet.changed = true;
    }
}
