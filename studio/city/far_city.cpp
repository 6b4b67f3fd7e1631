#include "studio/city/mason.h"
#include "studio/city/recipes.h"

#include "platform/print.h"

#include <cmath>
#include <map>
#include <tuple>

// The whole city for the distance: the far versions of all houses, put together in cells of the ground. A node "far_2_5" holds
// the houses whose middle lies in column 2 and row 5 of the cells, in the places where they stand. "far_signs" are all boards of
// the city in one draw: near houses have the same in the same places, so nobody sees them twice.

namespace {

constexpr float CELL = 208;                          // m: 7 x 9 cells cover the city
constexpr size_t MOST_TRIANGLES = 110000;

// Windows are lit by seed and place, as facade.glsl counts it; moved into a common mesh, a house must bring the part that its own
// place would add.
uint8_t seed_at(const Lot& lot, uint8_t seed) {
    const float place = lot.middle.x * 3.7f + lot.middle.y * 7.3f + 0.005f;
    return uint8_t(float(seed) + std::floor(place - 97 * std::floor(place / 97)));
}

// Walls and roofs alone: from there nobody sees what a balcony or a shutter shades.
void add_outline(gltf::Model& model, size_t of) {
    constexpr float LEAST = 4;                       // m2: of a triangle that shades
    gltf::Mesh outline;
    outline.name = model.meshes[of].name + " shadow";
    gltf::Surface& to = outline.surface("city");
    for (const gltf::Surface& from : model.meshes[of].surfaces) {
        std::map<uint32_t, uint32_t> taken;
        for (size_t i = 0; i + 2 < from.indices.size(); i += 3) {
            const Vec3 a = from.points[from.indices[i]], b = from.points[from.indices[i + 1]], c = from.points[from.indices[i + 2]];
            if (length(cross(b - a, c - a)) < 2 * LEAST) continue;
            for (size_t k = i; k < i + 3; ++k) {
                const auto [known, fresh] = taken.try_emplace(from.indices[k], uint32_t(to.points.size()));
                if (fresh) to.points.push_back(from.points[from.indices[k]]), to.normals.push_back(from.normals[from.indices[k]]);
                to.indices.push_back(known->second);
            }
        }
    }
    if (to.indices.empty()) return;
    model.meshes.push_back(std::move(outline));
    model.meshes[of].shadow = int(model.meshes.size()) - 1;
}

// From afar boxes on roofs, steps and sheds are less than a few pixels. What hangs together goes as one, so that no wall gets a hole.
void add_coarser(gltf::Surface& s) {
    constexpr float SMALL[] = {3, 6};                // m across
    std::map<std::tuple<float, float, float>, uint32_t> places;
    std::vector<uint32_t> thing(s.points.size());    // of each point: another one of the same thing, or itself
    const auto first_of = [&](uint32_t k) {
        while (thing[k] != k) k = thing[k] = thing[thing[k]];
        return k;
    };
    const auto rounded = [](float v) { return std::round(v * 50); };
    for (uint32_t k = 0; k < s.points.size(); ++k) thing[k] = places.try_emplace({rounded(s.points[k].x), rounded(s.points[k].y), rounded(s.points[k].z)}, k).first->second;
    for (size_t i = 0; i + 2 < s.indices.size(); i += 3)
        for (size_t k = i + 1; k < i + 3; ++k) thing[first_of(s.indices[k])] = first_of(s.indices[i]);
    std::map<uint32_t, Box> boxes;
    for (const uint32_t k : s.indices) {
        const auto [box, fresh] = boxes.try_emplace(first_of(k), Box{s.points[k], {}});
        if (!fresh) box->second = joined(box->second, Box{s.points[k], {}});
    }
    for (const float small : SMALL) {
        std::vector<uint32_t>& left = s.coarser.emplace_back();
        for (size_t i = 0; i + 2 < s.indices.size(); i += 3)
            if (length(boxes[first_of(s.indices[i])].size) >= small) left.insert(left.end(), s.indices.begin() + long(i), s.indices.begin() + long(i) + 3);
    }
}

}  // namespace

void far_city_recipes(OrderBook& book) {
    book.add({"city/far", HOUSE_SOURCES, [](Shelf& shelf) {
        std::map<std::pair<int, int>, std::vector<const Lot*>> cells;
        for (const Lot& lot : plan().lots)
            if (lot.built()) cells[{int((lot.middle.x + 728) / CELL), int((lot.middle.y + 840) / CELL)}].push_back(&lot);

        gltf::Model model;
        gltf::Mesh signs;
        for (const auto& [cell, lots] : cells) {
            gltf::Mesh whole;
            for (const Lot* lot : lots) {
                gltf::Model alone;
                HouseNotes nobody_asks;
                Mason m(alone, "far", *lot, nobody_asks);
                builder_of(lot->family)(m, true);
                m.place({}, {lot->middle.x, 0, lot->middle.y}, lot->facing);
                for (const gltf::Surface& from : m.mesh.surfaces) {
                    const std::string& shader = alone.material(from.material).shader;
                    const bool sign = shader == "sign";
                    Shaper::wear_in(model, sign ? "sign" : "city", shader);
                    gltf::Surface& to = sign ? signs.surface("sign") : whole.surface("city");
                    const uint32_t first = uint32_t(to.points.size());
                    to.points.insert(to.points.end(), from.points.begin(), from.points.end());
                    to.normals.insert(to.normals.end(), from.normals.begin(), from.normals.end());
                    to.uv.insert(to.uv.end(), from.uv.begin(), from.uv.end());
                    to.colors.insert(to.colors.end(), from.colors.begin(), from.colors.end());
                    for (gltf::Look look : from.looks) look.seed = seed_at(*lot, look.seed), to.looks.push_back(look);
                    for (const uint32_t i : from.indices) to.indices.push_back(first + i);
                }
            }
            gltf::Mesh& mesh = model.add(format("far_%d_%d", cell.first, cell.second));
            mesh.surfaces = std::move(whole.surfaces);
            for (gltf::Surface& surface : mesh.surfaces) add_coarser(surface);
        }
        model.add("far_signs").surfaces = std::move(signs.surfaces);
        const size_t drawn = model.meshes.size();
        must(drawn <= 70, "The far city has %zu cells", drawn);
        must(model.triangles() <= MOST_TRIANGLES, "The far city has %zu triangles", model.triangles());
        for (size_t k = 0; k < drawn; ++k) add_outline(model, k);
        shelf.put("assets/models/far_city.glb", file_of(model));
    }});
}
