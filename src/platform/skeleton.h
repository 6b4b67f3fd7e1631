#pragma once
#include "platform/clip.h"
#include "platform/node.h"

// Bones: clips make a base pose, modifiers correct it every frame, anybody may ask where a hand is.
struct Bone { std::string name; int parent = -1; Transform rest; };              // parents first
struct BonePose { Vec3 position; Quat rotation; Vec3 scale{1, 1, 1}; };          // in the parent bone's space
class Skeleton : public Node { public:
    std::shared_ptr<const std::vector<Bone>> bones;                              // shared: a bare rig to keep
    std::shared_ptr<Clips> clips;                // the file's own, or borrowed ones
    int bone(std::string_view name) const;       // -1 without it
    const BonePose& pose(int bone) const;
    Transform global(int bone) const;            // in the skeleton's space, with every change made so far
    void set_pose(int bone, const BonePose& pose), rest();
    void hold(int bone, const Transform& global), release_holds();
    void on_pose(Node* owner, std::function<void()> once);                       // after the next modifiers
};
class Modifier : public Node { public: bool active = true; virtual void modify(Skeleton& skeleton, float dt) = 0; };
class BoneFollower : public Node { public: std::string bone; };                  // both are children of a skeleton
