/*
 * Builds the skeleton once from tables of joints at rest, and computes poses from it. Limbs are
 * written down for the left side and mirrored while the list is put together. A bone enters the
 * list after its parent, which lets pose_of place the body in a single pass: it gathers the turns
 * from the clip's tracks, then goes up the numbers and hangs each bone on its parent. The hips are
 * bone 0, and the clip rules read them by that number.
 */
#include "studio/people/rig.h"

#include <cassert>
#include <map>

namespace {

struct Row { const char* name; const char* parent; Vec3 at; };

constexpr Row MIDDLE[] = {
    {"Hips",        "",       {0, 0.960f, 0}},
    {"Spine",       "Hips",   {0, 1.060f, 0}},
    {"Spine1",      "Spine",  {0, 1.180f, -0.005f}},
    {"Spine2",      "Spine1", {0, 1.310f, -0.010f}},
    {"Neck",        "Spine2", {0, 1.480f, -0.015f}},
    {"Head",        "Neck",   {0, 1.600f, 0.010f}},
    {"HeadTop_End", "Head",   {0, 1.800f, 0.015f}},
};

// The left side; the right one is its mirror image.
constexpr Row ARM[] = {
    {"Shoulder", "Spine2",   {0.060f, 1.440f, -0.010f}},
    {"Arm",      "Shoulder", {0.185f, 1.440f, -0.015f}},
    {"ForeArm",  "Arm",      {0.475f, 1.440f, -0.020f}},
    {"Hand",     "ForeArm",  {0.745f, 1.440f, -0.010f}},
};
constexpr Row LEG[] = {
    {"UpLeg",   "Hips",    {0.092f, 0.910f, 0}},
    {"Leg",     "UpLeg",   {0.095f, 0.500f, 0.008f}},
    {"Foot",    "Leg",     {0.097f, 0.090f, -0.015f}},
    {"ToeBase", "Foot",    {0.102f, 0.022f, 0.110f}},
    {"Toe_End", "ToeBase", {0.104f, 0.018f, 0.185f}},
};

// First joint seen from the wrist, then the way of the finger and its three bones in metres.
struct Finger { const char* name; Vec3 knuckle, way; float bones[3]; };
constexpr Finger FINGERS[] = {
    {"Thumb",  {0.025f, -0.010f, 0.028f},  {0.75f, -0.15f, 0.64f}, {0.040f, 0.032f, 0.024f}},
    {"Index",  {0.088f, 0, 0.022f},        {1, 0, 0},              {0.043f, 0.026f, 0.020f}},
    {"Middle", {0.090f, 0, 0},             {1, 0, 0},              {0.046f, 0.029f, 0.021f}},
    {"Ring",   {0.085f, 0, -0.020f},       {1, 0, 0},              {0.042f, 0.027f, 0.020f}},
    {"Pinky",  {0.078f, -0.003f, -0.039f}, {1, 0, 0},              {0.034f, 0.021f, 0.018f}},
};

// Guns hang here: the socket's +y is the bore, its +z the gun's top.
constexpr Vec3 SOCKET_AT{-0.0769f, -0.0245f, 0.0050f};
constexpr Quat SOCKET_TURN{-0.1795f, -0.0638f, 0.7042f, 0.6839f};

std::vector<RigBone> built() {
    std::vector<RigBone> all;
    const auto add = [&](const std::string& name, const std::string& parent, Vec3 at) {
        // Parents are looked up among the bones added so far, so a row must come after its
        // parent's. The hips name no parent and keep -1, which marks the root.
        int above = -1;
        for (size_t i = 0; i < all.size(); ++i)
            if (all[i].name == parent) above = int(i);
        all.push_back({name, above, at});
    };
    for (const Row& row : MIDDLE) add(row.name, row.parent, row.at);
    for (const std::string side : {"Left", "Right"}) {
        const float x = side == "Left" ? 1 : -1;
        const auto mirrored = [&](Vec3 v) { return Vec3{v.x * x, v.y, v.z}; };
        const auto add_side = [&](const Row& row) {
            const std::string parent = row.parent;
            // Spine2 and Hips lie in the middle and have no side; other parents take the side of
            // the child, so that LeftArm hangs on LeftShoulder.
            add(side + row.name, parent == "Spine2" || parent == "Hips" ? parent : side + parent, mirrored(row.at));
        };
        for (const Row& row : ARM) add_side(row);
        for (const Finger& finger : FINGERS) {
            Vec3 at = ARM[3].at + finger.knuckle;
            for (int joint = 1; joint <= 4; ++joint) {
                const std::string hand = side + "Hand", chain = hand + finger.name;
                add(chain + std::to_string(joint), joint == 1 ? hand : chain + std::to_string(joint - 1), mirrored(at));
                // Three bones make four joints, the last being the fingertip. The left index has
                // its joints at x = 0.833, 0.876, 0.902 and 0.922. `at` stays on the left
                // throughout and is mirrored only when a joint is added.
                if (joint < 4) at += unit(finger.way) * finger.bones[joint - 1];
            }
        }
        // SOCKET_AT is already written for the right hand, so it is added after mirroring: x =
        // -0.745 - 0.0769 = -0.8219.
        if (x < 0) add("WeaponSocket", "RightHand", mirrored(ARM[3].at) + SOCKET_AT);
        for (const Row& row : LEG) add_side(row);
    }
    // Seven in the middle, 29 on either side and the socket make 66. Pose has arrays of this size,
    // so a new bone must raise BONES too.
    assert(all.size() == BONES);
    return all;
}

}  // namespace

const std::vector<RigBone>& rig() {
    static const std::vector<RigBone> all = built();
    return all;
}

int rig_bone(std::string_view name) {
    static const std::map<std::string, int, std::less<>> numbers = [] {
        std::map<std::string, int, std::less<>> all;
        for (int i = 0; i < BONES; ++i) all[rig()[i].name] = i;
        return all;
    }();
    const auto found = numbers.find(name);
    assert(found != numbers.end());
    return found->second;
}

Quat rig_rest_turn(int bone) { return rig()[bone].name == "WeaponSocket" ? SOCKET_TURN : Quat{}; }

Pose Pose::rest() {
    Pose pose;
    // A turn against the parent may stand here as one in the body's space, because the socket's
    // parent, the right hand, isn't turned at rest.
    for (int i = 0; i < BONES; ++i) pose.at[i] = rig()[i].at, pose.turn[i] = rig_rest_turn(i);
    return pose;
}

Quat Pose::local(int bone) const {
    const int parent = rig()[bone].parent;
    return parent < 0 ? turn[bone] : unit(inverse(turn[parent]) * turn[bone]);
}

// The parent must be in place already. A bone's position depends on its parent's turn and not on
// its own: the offset at rest is swung round with the parent, which keeps its length. The root
// takes just the turn and leaves its position to the caller.
void Pose::follow(int bone, Quat local) {
    const int parent = rig()[bone].parent;
    if (parent < 0) return void(turn[bone] = local);
    turn[bone] = unit(turn[parent] * local);
    at[bone] = at[parent] + turn[parent] * (rig()[bone].at - rig()[parent].at);
}

Pose pose_of(const Clip& clip, float time) {
    Pose pose = Pose::rest();
    std::array<Quat, BONES> local;
    for (int i = 0; i < BONES; ++i) local[i] = rig_rest_turn(i);
    for (const Track& track : clip.tracks) {
        const int bone = rig_bone(std::string_view(track.bone).substr(RIG_PREFIX.size()));
        const Vec4 value = track.at(time);
        // This matters for the hips alone, since follow() overwrites the position of a bone that
        // has a parent. Bones without a track keep their rest.
        if (track.kind == Track::POSITION) pose.at[bone] = {value.x, value.y, value.z};
        if (track.kind == Track::ROTATION) local[bone] = {value.x, value.y, value.z, value.w};
    }
    // Going up the numbers puts parents before children. The turns were collected first, so the
    // order of the tracks in the clip doesn't matter.
    for (int i = 0; i < BONES; ++i) pose.follow(i, local[i]);
    return pose;
}
