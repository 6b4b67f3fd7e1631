#pragma once
#include "platform/skeleton.h"

#include <map>
#include <memory>
#include <string>

// Finds its way around the skeletons of people, and brings the single model "female" to walk.
struct Retarget {
    static std::string strip(std::string_view bone);                     // "mixamorig_Head" is "Head"
    static Skeleton* find_skel(Node* below);                             // null without one
    static Transform chain_xf(const Node* root, const Node* node);       // the node's place, seen from the root
    static int primary_child(const std::vector<Bone>& bones, int bone);  // along which the bone points; -1: none

    // Idle, walk and run of "soldier" for another model of other bones, made once a kind.
    static std::shared_ptr<Clips> library_for(std::string_view kind, const Node* model, const Skeleton* skel);
};

// Carries clips to a skeleton whose bones have the same names but rest turned otherwise.
struct RestRetarget {
    struct Turns { Quat a, b; };                                         // a key q becomes a * q * b
    struct Pair {
        std::map<std::string, Turns, std::less<>> ab;                    // by bone
        float worst_deg = 0;                                             // how far the two rests lie apart
        bool same() const { return worst_deg < 0.2f; }
    };
    static Pair pair(const std::vector<Bone>& source, const Transform& source_at, const std::vector<Bone>& target, const Transform& target_at);
    static std::shared_ptr<Clip> convert(const std::shared_ptr<Clip>& clip, const Pair& pair);    // itself when the rests are the same
};
