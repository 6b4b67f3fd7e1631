#pragma once
#include "platform/clip.h"
#include "platform/node.h"

class Mixer;
class Modifier;

struct Bone {
    std::string name;
    int parent = -1;                             // always before its children
    Transform rest;
};

struct BonePose {                                // in the parent bone's space
    Vec3 position;
    Quat rotation;
    Vec3 scale{1, 1, 1};
    bool operator==(const BonePose&) const = default;
};

// Bones: clips make a base pose, modifiers correct a fresh copy of it every frame, and anybody may ask where a hand is.
//
// A body that no picture shows waits: its clips only keep time, its modifiers run when somebody asks for a bone, a pose or
// the place of a follower, and make up for what they missed. So nobody need know whether he is seen.
class Skeleton : public Node {
public:
    std::shared_ptr<const std::vector<Bone>> bones;  // shared: a bare rig to keep
    std::shared_ptr<Clips> clips;                    // the file's own, or borrowed ones

    int bone(std::string_view name) const;           // -1 without it

    // Reads give what was drawn last, with every change made since.
    const BonePose& pose(int bone) const;
    Transform global(int bone) const;                // in the skeleton's space

    // Inside a modifier this holds for the coming picture, outside it stays until the next clip says otherwise.
    void set_pose(int bone, const BonePose& pose);
    void rest();                                     // all bones as the model was built

    // Stays there whatever clips and modifiers say, and its children follow.
    void hold(int bone, const Transform& global);
    void release_holds();

    void pose_again() { _behind = true; }            // modifiers know better since this frame: whoever asks gets their new word
    void on_pose(Node* owner, std::function<void()> once);   // after the next modifiers

    bool waits() const { return _behind; }           // for effects that only matter in sight: who asks for a bone pays for it

protected:
    void _enlist() override;
    void _delist() override;

private:
    friend class Mixer;                              // writes _base
    friend class PosedThings;
    friend struct Posing;                            // skeleton.cpp: the poses of all

    void _fit() const;                               // bones were given since
    void _come_up() const { if (_behind) const_cast<Skeleton*>(this)->_catch_up(); }
    void _catch_up();
    void _touch(int bone) const { _changed[size_t(bone)] = true; }
    void _base_changed();
    void _run_modifiers(float dt);
    bool _any_modifier();
    uint32_t _find_global(int bone) const;

    struct Listener { Handle<Node> owner; std::function<void()> once; };
    std::vector<Listener> _listeners;
    std::vector<int64_t> _known_children;            // ids, to notice when _modifiers must be gathered anew
    std::vector<Modifier*> _modifiers;
    bool _modifying = false, _base_is_newer = false;
    bool _behind = false;                            // what it shows is older than the last frame
    float _missed = 0;                               // s since its modifiers ran
    Handle<Mixer> _unmixed;                          // has moved its clips without laying out their pose
    mutable Vec3 _middle;                            // of the bones at rest,
    mutable float _reach = 0;                        // and how far from there they ever get

    // All by bone. A global is found when it is asked for, from what has changed on the way up.
    mutable const std::vector<Bone>* _fitted = nullptr;
    mutable std::vector<BonePose> _base, _shown;
    mutable std::vector<Transform> _globals;
    mutable std::vector<uint32_t> _stamps, _parent_stamps;
    mutable std::vector<uint8_t> _changed, _held;
    mutable uint32_t _last_stamp = 0;
};

// Corrects the pose of its parent before each picture, in the order of the skeleton's children.
class Modifier : public Node {
public:
    bool active = true;
    virtual void modify(Skeleton& skeleton, float dt) = 0;           // dt: since it last ran
    virtual bool pass(float) { return false; }       // every frame, seen or not: what others read of it runs on; true: they
                                                     // also wait for what modify() does
};

// What modifiers place, such as a gun in a hand, hangs below one of these: whoever asks where it is gets their latest word.
class PosedThings : public Node {
public:
    Handle<Skeleton> skeleton;
    PosedThings() { _carry({}); }

protected:
    void _find_carrier() override;
};

// A child of a skeleton that goes where one bone goes; its own place counts from there.
class BoneFollower : public Node {
public:
    std::string bone;
    BoneFollower();

protected:
    void _find_carrier() override;

private:
    int _found = -1;
};
