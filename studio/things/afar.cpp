#include "studio/people/thin.h"
#include "studio/things/things.h"

// In another's hand a gun is a few pixels long.
void add_far_forms(gltf::Model& model) {
    constexpr size_t TRIANGLES = 40;     // of a part
    for (gltf::Mesh& mesh : model.meshes)
        for (gltf::Surface& s : mesh.surfaces) {
            if (s.indices.size() <= 3 * TRIANGLES) continue;
            std::vector<int> sides;      // faces keep their light
            for (const Vec3 n : s.normals) {
                const Vec3 a{std::abs(n.x), std::abs(n.y), std::abs(n.z)};
                sides.push_back(a.x >= a.y && a.x >= a.z ? (n.x > 0 ? 1 : 2) : a.y >= a.z ? (n.y > 0 ? 3 : 4) : n.z > 0 ? 5 : 6);
            }
            s.coarser.push_back(thinned(s.points, s.indices, TRIANGLES, {{}, std::move(sides), true}));
        }
}
