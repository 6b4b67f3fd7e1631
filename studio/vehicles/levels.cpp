/*
 * Prepares the cheaper forms in which a vehicle is drawn from a distance. Points and index lists
 * of a plainer model are appended to the surfaces of the finer one, dull surfaces are folded into
 * one colored surface per mesh, and closed shadow meshes are built from a plainer model. The two
 * models are matched by node name, and surfaces by material. For shadows, each mesh is welded into
 * a Skin, all skins are thinned together against one triangle budget, and the results are hung on
 * the model as extra meshes.
 */
#include "studio/vehicles/levels.h"

#include "studio/vehicles/skin.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numeric>
#include <tuple>

namespace {

using Spot = std::tuple<int, int, int>;    // a place to a twentieth of a millimetre: points that lie there are one
// Rounding makes the key: x = 0.12344 and x = 0.12346 both give 2469, so the two count as one
// point.
Spot spot(Vec3 p) { return {int(std::lround(p.x * 20000)), int(std::lround(p.y * 20000)), int(std::lround(p.z * 20000))}; }

// The map spans all surfaces of the mesh, so triangles of different materials share points where
// they touch and the skin hangs together across material borders. Normals and pictures are not
// carried over.
Skin skin_of(const gltf::Mesh& mesh) {
    Skin skin;
    std::map<Spot, int> known;
    for (const gltf::Surface& from : mesh.surfaces) {
        if (from.material == "Glass") continue;
        for (size_t i = 0; i < from.indices.size(); i += 3) {
            Skin::Face face;
            for (int k = 0; k < 3; k++) {
                const uint32_t v = from.indices[i + k];
                // The new number is the list's size before the push below, which is the place the
                // point then gets.
                const auto [at, fresh] = known.try_emplace(spot(from.points[v]), int(skin.points.size()));
                if (fresh) skin.points.push_back(from.points[v]);
                face.corners[k] = at->second;
            }
            const auto& c = face.corners;
            face.zone = 0;
            // Welding can pull two corners of a sliver together; such a triangle has no area and
            // is left out.
            if (c[0] != c[1] && c[1] != c[2] && c[2] != c[0]) skin.faces.push_back(face);
        }
    }
    return skin;
}

// Leaves out loose pieces that are smaller than `size`: handles, wipers, bars.
void drop_small(Skin& skin, float size) {
    // Union-find over points: each starts as its own group, and each triangle ties its three
    // corners together. What ends under one root is one loose piece.
    std::vector<int> group(skin.points.size());
    std::iota(group.begin(), group.end(), 0);
    const auto root = [&](int i) { while (group[i] != i) i = group[i] = group[group[i]]; return i; };
    for (const Skin::Face& f : skin.faces)
        for (int k = 1; k < 3; k++) group[root(f.corners[k])] = root(f.corners[0]);
    std::vector<Box> box(skin.points.size(), Box{NOWHERE, {}});
    for (int i = 0; i < int(skin.points.size()); i++) {
        Box& b = box[root(i)];
        b = somewhere(b.low) ? joined(b, Box{skin.points[i], {}}) : Box{skin.points[i], {}};
    }
    // A piece is measured by the diagonal of its box: one of 3 by 4 cm and no depth measures 0.05,
    // so it stays at a limit of 0.04 and goes at 0.052. Points stay in the list; only faces go.
    std::erase_if(skin.faces, [&](const Skin::Face& f) { return length(box[root(f.corners[0])].size) < size; });
}

int count(const std::vector<Skin>& skins) {
    int sum = 0;
    for (const Skin& skin : skins) sum += int(skin.faces.size());
    return sum;
}

// All meshes of a vehicle thin out alike, until the whole of it is small enough.
void thin_out(std::vector<Skin>& skins, int most) {
    // The count is taken before each round, so skins already within the budget stay untouched.
    // Each round works on the result of the last with wider limits. After 15 rounds `off` passes
    // 0.5 and the loop ends, even if more than `most` triangles are left.
    for (float off = 0.002f, size = 0.04f; count(skins) > most && off < 0.5f; off *= 1.45f, size *= 1.3f)
        for (Skin& skin : skins) {
            drop_small(skin, std::min(size, 0.45f));
            skin.thin_out(off, 10);
        }
}

}    // namespace

// The plainer points lie behind the finer ones in the same lists, so that dents and paint reach them too.
void add_coarser(gltf::Model& model, const gltf::Model& plainer) {
    for (const gltf::Node& node : model.nodes) {
        if (node.mesh < 0) continue;
        gltf::Mesh& to = model.meshes[node.mesh];
        // Comes before the checks below, so that a surface gets its level even where the plainer
        // model has no such node or mesh.
        for (gltf::Surface& surface : to.surfaces) surface.coarser.emplace_back();
        const int there = plainer.node(node.name);
        if (there < 0 || plainer.nodes[there].mesh < 0) continue;
        for (const gltf::Surface& from : plainer.meshes[plainer.nodes[there].mesh].surfaces) {
            const auto same = std::find_if(to.surfaces.begin(), to.surfaces.end(), [&](const gltf::Surface& s) { return s.material == from.material; });
            if (same == to.surfaces.end()) continue;
            // The appended points start here, so index 3 of the plainer surface becomes 503 if 500
            // points were there before.
            const uint32_t first = uint32_t(same->points.size());
            same->points.insert(same->points.end(), from.points.begin(), from.points.end());
            same->normals.insert(same->normals.end(), from.normals.begin(), from.normals.end());
            same->uv.insert(same->uv.end(), from.uv.begin(), from.uv.end());
            same->uv2.insert(same->uv2.end(), from.uv2.begin(), from.uv2.end());
            for (uint32_t i : from.indices) same->coarser.back().push_back(first + i);
        }
    }
    for (gltf::Mesh& mesh : model.meshes)        // no list of a file is empty; one triangle is not drawn
        for (gltf::Surface& s : mesh.surfaces)
            for (auto& level : s.coarser)
                if (level.empty() && !s.indices.empty()) level.assign(s.indices.begin(), s.indices.begin() + 3);
}

void merge_details(gltf::Model& model) {
    constexpr const char* DULL[] = {"Underside", "Chrome", "Dash", "Lens", "Trim", "Alloy", "Seal", "Tire"};
    // White, so that the colors at the points alone give the tint.
    model.material("RoadDetails").color = {1, 1, 1};
    model.material("RoadDetails").rough = 0.68f;
    for (gltf::Mesh& mesh : model.meshes) {
        gltf::Surface all{.material = "RoadDetails"};
        for (const gltf::Surface& s : mesh.surfaces) {
            if (std::find(std::begin(DULL), std::end(DULL), s.material) == std::end(DULL)) continue;
            const uint32_t first = uint32_t(all.points.size());
            all.points.insert(all.points.end(), s.points.begin(), s.points.end());
            all.normals.insert(all.normals.end(), s.normals.begin(), s.normals.end());
            all.uv.insert(all.uv.end(), s.uv.begin(), s.uv.end());
            all.uv2.insert(all.uv2.end(), s.uv2.begin(), s.uv2.end());
            const gltf::Material& worn = model.material(s.material);
            // Full metal keeps 0.55 of its color, and a `metal` of 0.4 keeps 0.82.
            const float light = 1 - 0.45f * worn.metal;          // metal shows a sky that is darker than itself
            // resize fills only the points just added; those of earlier surfaces keep their own
            // color. It therefore has to follow the insertion of the points.
            all.colors.resize(all.points.size(), {worn.color.r * light, worn.color.g * light, worn.color.b * light});
            // Only the finest index list moves over; coarser lists go with the surfaces erased
            // below.
            for (uint32_t i : s.indices) all.indices.push_back(first + i);
        }
        std::erase_if(mesh.surfaces, [&](const gltf::Surface& s) { return std::find(std::begin(DULL), std::end(DULL), s.material) != std::end(DULL); });
        if (!all.indices.empty()) mesh.surfaces.push_back(std::move(all));
    }
}

void add_shadows(gltf::Model& model, const gltf::Model& plainer, int most) {
    // A shadow wears the first material of its mesh, and glass casts none.
    for (gltf::Mesh& mesh : model.meshes)
        std::stable_partition(mesh.surfaces.begin(), mesh.surfaces.end(), [](const gltf::Surface& s) { return s.material != "Glass"; });
    std::vector<Skin> skins;
    // Runs parallel to `skins`: the mesh in `model` that each shadow belongs to. Numbers stay
    // valid while the list of meshes grows below, where references would not.
    std::vector<int> of;
    for (const gltf::Node& node : plainer.nodes) {
        const int here = model.node(node.name);
        if (node.mesh < 0 || here < 0 || model.nodes[here].mesh < 0) continue;
        skins.push_back(skin_of(plainer.meshes[node.mesh]));
        of.push_back(model.nodes[here].mesh);
    }
    // The budget holds for all skins together, so it must wait until the last one is collected.
    thin_out(skins, most);
    for (size_t i = 0; i < skins.size(); i++) {
        if (skins[i].faces.empty()) continue;
        gltf::Mesh& to = model.meshes.emplace_back();
        to.name = model.meshes[of[i]].name + " shadow";
        gltf::Surface& surface = to.surface("Underside");
        surface.points = skins[i].points;
        surface.normals.assign(surface.points.size(), UP);
        for (const Skin::Face& f : skins[i].faces) surface.indices.insert(surface.indices.end(), f.corners.begin(), f.corners.end());
        model.meshes[of[i]].shadow = int(model.meshes.size()) - 1;
    }
}
