#pragma once
#include "platform/skeleton.h"

#include <map>
#include <memory>
#include <string>
#include <vector>

// What preparation found out about clips.
struct ClipInfo {
    using Curve = std::vector<Vec3>;             // the hips' way over the ground since the clip's start, 30 a second, in the skeleton's space
    std::map<std::string, float, std::less<>> speeds;                    // m/s of gaits, for a body of the model's own size
    std::map<std::string, Curve, std::less<>> roots;
};

// One library of clips for all rigged bodies. It is made once, from the hero's model and the files in assets/anim: gaits
// are measured and play in place, and the way that actions make is kept aside for whoever plays them.
struct TbAnim {
    struct Shared {
        std::shared_ptr<Clips> lib;
        std::shared_ptr<ClipInfo> info;
    };
    // Of this body's size and rig. Bodies that differ from the hero get converted copies, shared by all of their kind.
    static const Shared& shared_for(const Node* model, const Skeleton* skel);

    // Where the last bone of a chain is at some time of a clip, in the skeleton's space.
    static std::vector<int> _chain(const std::vector<Bone>& bones, std::string_view leaf);       // from the root down; full names
    static Transform _fk(const Clip& clip, const std::vector<Bone>& bones, const std::vector<int>& chain, float time);
    static const Track* _track(const Clip& clip, std::string_view bone, Track::Kind kind);

    // The steps of preparation
    static void prep(Clips& clips, const std::vector<Bone>& bones, const Transform& chain_xf, ClipInfo& info);
    static void bake_stop_plant(Clip& clip, float contact = 0.12f);      // from then on hips and legs stand still
    static void relaxed_idles(Clips& clips);     // armed idles with the legs of somebody at ease: zg_pistol_idle, zg_rifle_idle
    static float _hips_len(const std::vector<Bone>& bones);
};
