/*
 * Keeps two poses per skeleton, the base that clips write and the shown one that modifiers
 * correct, and finds a bone's global place only when asked. Posing::pass adds up the time and
 * marks running bodies as behind; those that are awaited catch up there, those in view in
 * Posing::show, the others at their first read through _come_up(). Catching up lays out the
 * waiting mixer's pose, then runs the modifiers with all the missed time.
 */
#include "platform/skeleton.h"

#include "platform/frame.h"
#include "platform/mixer.h"
#include "platform/tree.h"

#include <algorithm>

namespace {

std::vector<Skeleton*> skeletons;                // in the scene

BonePose pose_of(const Transform& t) { return {t.origin, quat(t.basis), scale_of(t.basis)}; }

// The rotation must have length 1, or the basis is no pure turn. A quarter turn about z has z = w
// = 0.7071, and the x axis goes to {0, 1, 0}.
Transform place_of(const BonePose& p) {
    const Quat q = p.rotation;
    const float xx = q.x * q.x, yy = q.y * q.y, zz = q.z * q.z, xy = q.x * q.y, xz = q.x * q.z, yz = q.y * q.z,
                wx = q.w * q.x, wy = q.w * q.y, wz = q.w * q.z;
    const Basis turn{{1 - 2 * (yy + zz), 2 * (xy + wz), 2 * (xz - wy)},
                     {2 * (xy - wz), 1 - 2 * (xx + zz), 2 * (yz + wx)},
                     {2 * (xz + wy), 2 * (yz - wx), 1 - 2 * (xx + yy)}};
    return {scaled(turn, p.scale), p.position};
}

}  // namespace

int Skeleton::bone(std::string_view name) const {
    if (bones)
        for (size_t i = 0; i < bones->size(); ++i)
            if ((*bones)[i].name == name) return int(i);
    return -1;
}

// Starts all per-bone state afresh, holds included, when `bones` points to another rig. Only the
// pointer is compared, so a changed rig has to come as a new vector.
void Skeleton::_fit() const {
    if (_fitted == bones.get()) return;
    _fitted = bones.get();
    const size_t count = bones ? bones->size() : 0;
    _base.resize(count);
    for (size_t i = 0; i < count; ++i) _base[i] = pose_of((*bones)[i].rest);
    _shown = _base;
    _globals.resize(count);
    _stamps.assign(count, 0);
    _parent_stamps.assign(count, 0);
    _changed.assign(count, true);
    _held.assign(count, false);

    Vec3 low = NOWHERE, high = -NOWHERE;
    for (size_t i = 0; i < count; ++i) {
        _find_global(int(i));
        const Vec3 at = _globals[i].origin;
        low = {std::min(low.x, at.x), std::min(low.y, at.y), std::min(low.z, at.z)};
        high = {std::max(high.x, at.x), std::max(high.y, at.y), std::max(high.z, at.z)};
    }
    if (count) _middle = (low + high) * 0.5f, _reach = length(high - low);
}

void Skeleton::_catch_up() {
    if (Tree::still) return;                     // a picture is being drawn, and he isn't in it
    // Cleared before anything runs: modifiers read poses, and each read would otherwise come back
    // in here.
    _behind = false;
    if (Mixer* const clips_went_on = std::exchange(_unmixed, {}).get()) clips_went_on->_lay_out(0);
    _run_modifiers(std::exchange(_missed, 0.0f));
}

const BonePose& Skeleton::pose(int bone) const {
    _fit();
    _come_up();
    return _shown[size_t(bone)];
}

// Brings the global up to date and returns its stamp, a number that is new after each
// recomputation. A bone is computed again if its own pose changed or its parent's stamp isn't the
// one it last saw: after a new chest pose the hand follows, while the foot keeps its result. A
// held bone answers before its parent is asked.
uint32_t Skeleton::_find_global(int bone) const {
    const size_t b = size_t(bone);
    if (_held[b]) return _stamps[b];
    const int parent = (*_fitted)[b].parent;
    const uint32_t above = parent < 0 ? 0 : _find_global(parent);
    if (!_changed[b] && above == _parent_stamps[b]) return _stamps[b];
    const Transform own = place_of(_shown[b]);
    _globals[b] = parent < 0 ? own : _globals[size_t(parent)] * own;
    _changed[b] = false;
    _parent_stamps[b] = above;
    return _stamps[b] = ++_last_stamp;
}

Transform Skeleton::global(int bone) const {
    _fit();
    _come_up();
    _find_global(bone);
    return _globals[size_t(bone)];
}

void Skeleton::set_pose(int bone, const BonePose& pose) {
    _fit();
    _come_up();
    _shown[size_t(bone)] = pose;
    // A modifier's change must stay out of the base, or it would be laid on top of itself frame
    // after frame.
    if (!_modifying) _base[size_t(bone)] = pose;
    _touch(bone);
}

void Skeleton::rest() {
    _fit();
    for (size_t i = 0; i < _shown.size(); ++i) set_pose(int(i), pose_of((*bones)[i].rest));
}

void Skeleton::hold(int bone, const Transform& global) {
    _fit();
    _come_up();
    _held[size_t(bone)] = true;
    _globals[size_t(bone)] = global;
    // The new stamp is what makes the children follow.
    _stamps[size_t(bone)] = ++_last_stamp;
}

void Skeleton::release_holds() {
    for (size_t i = 0; i < _held.size(); ++i)
        if (std::exchange(_held[i], false)) _touch(int(i));
}

void Skeleton::on_pose(Node* owner, std::function<void()> once) { _listeners.push_back({owner, std::move(once)}); }

bool Skeleton::_any_modifier() {
    const auto& now = children();
    // Ids are compared, not pointers, as a new node may get the address of a deleted one.
    const bool same = std::equal(now.begin(), now.end(), _known_children.begin(), _known_children.end(),
                                 [](const Node* child, int64_t id) { return child->id == id; });
    if (!same) {
        _known_children.clear();
        _modifiers.clear();
        for (Node* child : now) {
            _known_children.push_back(child->id);
            if (auto* const modifier = dynamic_cast<Modifier*>(child)) _modifiers.push_back(modifier);
        }
    }
    return std::any_of(_modifiers.begin(), _modifiers.end(), [](const Modifier* m) { return m->active && !m->retired(); });
}

// A clip has moved the base pose. Whoever asks before the modifiers have run still gets what was drawn, corrections
// and all; without modifiers there is nothing to wait for.
void Skeleton::_base_changed() {
    _base_is_newer = true;
    if (_any_modifier()) return;
    _shown = _base;
    std::fill(_changed.begin(), _changed.end(), true);
}

void Skeleton::_run_modifiers(float dt) {
    _fit();
    const bool corrected = _any_modifier();
    if (corrected || _base_is_newer) {
        _shown = _base;
        std::fill(_changed.begin(), _changed.end(), true);
    }
    // The base stays "newer" while modifiers run, so that the frame after the last one was switched off shows it plain.
    _base_is_newer = corrected;
    if (corrected) {
        _modifying = true;
        // A copy, as _any_modifier() gathers _modifiers anew if the children have changed by the
        // time something calls it.
        const std::vector<Modifier*> in_order = _modifiers;
        for (Modifier* modifier : in_order)
            if (modifier->active && !modifier->retired() && modifier->runs != NEVER) modifier->modify(*this, dt);
        _modifying = false;
    }
    // Emptied before the calls, so that a listener that asks again is told after the next run, not
    // in this one.
    for (const Listener& listener : std::exchange(_listeners, {}))
        if (listener.owner) listener.once();
}

void Skeleton::_enlist() {
    Node::_enlist();
    skeletons.push_back(this);
}

void Skeleton::_delist() {
    std::erase(skeletons, this);
    Node::_delist();
}

struct Posing {
    static void pass(float dt) {
        for (size_t i = 0; i < skeletons.size(); ++i) {
            Skeleton& body = *skeletons[i];
            if (!body.runs_now()) continue;
            body._missed += dt;
            body._behind = true;
            bool awaited = !body._listeners.empty();
            // `|=` calls pass() on each active modifier even when the body is already awaited;
            // `||` would skip some.
            if (body._any_modifier())
                for (Modifier* modifier : body._modifiers)
                    if (modifier->active && !modifier->retired()) awaited |= modifier->pass(dt);
            if (awaited) body._catch_up();
        }
    }
    static void show(const std::function<bool(Vec3, float)>& seen) {
        for (size_t i = 0; i < skeletons.size(); ++i) {
            Skeleton& body = *skeletons[i];
            if (!body._behind || !body.in_sight()) continue;
            body._fit();
            const Transform at = body.world_place();
            // The y axis stands for the scale of all three, so the radius fits bodies that are
            // scaled evenly.
            if (seen(at * body._middle, body._reach * length(at.basis.y))) body._catch_up();
        }
    }
};

void frame::pass_poses(float dt) { Posing::pass(dt); }
void frame::show_poses(const std::function<bool(Vec3 middle, float radius)>& seen) { Posing::show(seen); }

void PosedThings::_find_carrier() {
    if (const Skeleton* const body = skeleton.get()) body->_come_up();
}

BoneFollower::BoneFollower() { _carry({}); }

void BoneFollower::_find_carrier() {
    const auto* const skeleton = dynamic_cast<const Skeleton*>(parent());
    if (!skeleton || !skeleton->bones) return;
    const auto& bones = *skeleton->bones;
    // The index is kept while the name at it still matches; another rig or another `bone` starts a
    // new search. Without such a bone the follower goes by the skeleton's own place.
    if (_found < 0 || size_t(_found) >= bones.size() || bones[size_t(_found)].name != bone) _found = skeleton->bone(bone);
    _carry(_found < 0 ? Transform{} : skeleton->global(_found));
}
