/*
 * Adds one upright, see-through rectangle of wire to the mesh, its texture scaled in metres so
 * that the mesh size stays the same on long and short fences.
 */
#include "studio/city/netting.h"

void netting(Shaper& s, Vec3 from, Vec3 to, float high) {
    gltf::Material& wire = s.model.material("Wire");
    wire.way = gltf::Material::BLEND, wire.both_sides = true, wire.rough = 0.45f, wire.picture.path = "assets/tex/city/wire.png";
    gltf::Surface& surface = s.mesh.surface("Wire");
    // Indices count from the points already there, so this must be read before the insertion.
    const uint32_t first = uint32_t(surface.points.size());
    const Vec3 up{0, high, 0}, out = unit(cross(to - from, up));
    const float metres = length(to - from);          // one picture covers a metre
    surface.points.insert(surface.points.end(), {from, to, to + up, from + up});
    surface.normals.insert(surface.normals.end(), 4, out);
    surface.uv.insert(surface.uv.end(), {{0, high}, {metres, high}, {metres, 0}, {0, 0}});
    for (const uint32_t k : {0u, 1u, 2u, 0u, 2u, 3u}) surface.indices.push_back(first + k);
}
