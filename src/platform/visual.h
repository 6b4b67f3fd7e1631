#pragma once
#include "platform/mesh.h"
#include "platform/node.h"

class Skeleton;

// A node that shows a mesh, once or many times.
// draws its mesh once, or once for each copy
class Visual : public Node { public:
    std::shared_ptr<Mesh> mesh;
    std::shared_ptr<Material> material;                                          // instead of all others
    std::vector<std::shared_ptr<Material>> materials;                            // by surface; null: the surface's own
    std::shared_ptr<Material> in_effect(int surface) const;
    std::vector<Transform> copies;  std::vector<Color> tints;  int shown_copies = -1;    // in the node's space; -1: all
    enum Shadow { NONE, CASTS, BOTH_SIDES, ONLY } shadow = CASTS;
    uint32_t layers = 1;                                                         // lights pick by these
    float opacity = 1, from = 0, to = 0, fade = 0, grow = 0, detail = 1;         // see below
    Handle<Skeleton> skeleton;
};
