#pragma once
#include "platform/material.h"

#include <array>

// A form made of triangles. It never changes: another shape is another mesh.
// never changes: another shape is another mesh, so a mesh is a good key
struct Surface {
    std::string name;  std::shared_ptr<Material> material;
    std::vector<Vec3> points, normals;  std::vector<Vec4> tangents, custom, weights;  std::vector<Color> colors;
    std::vector<Vec2> uv, uv2;  std::vector<std::array<uint16_t, 4>> bones;
    std::vector<uint32_t> indices;                                               // none: every three points are a triangle
    std::vector<std::vector<uint32_t>> coarser;                                  // the same points, fewer triangles
};
class Mesh { public:
    explicit Mesh(std::vector<Surface> surfaces);
    const std::vector<Surface>& surfaces() const;  Box box() const;  std::string name, path;
    std::shared_ptr<Mesh> shadow;                                                // a plainer one for shadows
    static std::shared_ptr<Mesh> box(Vec3 size), quad(Vec2 size), ball(float radius), capsule(float radius, float height),
        tube(float top, float bottom, float height, int sides, bool caps = true), ring(float inner, float outer);
};
