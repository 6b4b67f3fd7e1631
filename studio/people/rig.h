#pragma once
#include "platform/clip.h"
#include "platform/math.h"

#include <array>
#include <string>
#include <string_view>
#include <vector>

// The one skeleton of all people. At rest they stand in a T, 1.80 m tall, face +z, and have their left at +x; every bone
// but the one that guns hang on then points like the body itself. People differ in flesh and cloth, never in bones, so
// that one library of clips moves everybody.
struct RigBone {
    std::string name;            // without the prefix that files carry: "LeftHand"
    int parent;
    Vec3 at;                     // at rest, in the body's space
};

inline constexpr int BONES = 66;
inline constexpr std::string_view RIG_PREFIX = "mixamorig_";

const std::vector<RigBone>& rig();
int rig_bone(std::string_view name);             // must exist
Quat rig_rest_turn(int bone);                    // against its parent; only the weapon socket has one

// Where every bone is and how it is turned, in the body's space.
struct Pose {
    std::array<Vec3, BONES> at;
    std::array<Quat, BONES> turn;

    static Pose rest();
    Quat local(int bone) const;                  // against its parent
    void follow(int bone, Quat local);           // puts a bone where its parent now carries it, turned by `local`
};

// A pose out of a clip, as the game will see it.
Pose pose_of(const Clip& clip, float time);
