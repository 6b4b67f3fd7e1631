#pragma once
#include "platform/mesh.h"
#include "platform/node.h"

class Skeleton;

// A node that shows a mesh, once or once for each copy. All of it is plain members: the renderer looks each frame.
class Visual : public Node {
public:
    std::shared_ptr<Mesh> mesh;
    std::shared_ptr<Material> material;                          // instead of all others
    std::vector<std::shared_ptr<Material>> materials;            // by surface; null: the surface's own
    std::shared_ptr<Material> in_effect(int surface) const;      // null: plain white

    std::vector<Transform> copies;                               // in the node's space; a scale of 0.0001 hides one
    std::vector<Color> tints;                                    // by copy; none: white
    int shown_copies = -1;                                       // only the first so many; -1: all

    enum Shadow { NONE, CASTS, BOTH_SIDES, ONLY } shadow = CASTS;    // ONLY: itself unseen
    uint32_t layers = 1;                                         // suns pick by these
    float opacity = 1;
    float from = 0, to = 0, fade = 0;                            // m from the camera to the middle of the box; to 0: always; width of the fading
    float grow = 0;                                              // m added to the box; 16384 is never culled
    float detail = 1;                                            // 2: finer index lists from twice as far
    Handle<Skeleton> skeleton;                                   // moves the mesh when that has a skin

protected:
    void _enlist() override;
    void _delist() override;

private:
    friend struct VisualList;
    int _listed = -1;                                            // its place in the renderer's list
};
