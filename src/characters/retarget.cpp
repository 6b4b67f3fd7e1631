/*
 * Makes clips of one skeleton playable on another, in two ways. Retarget::library_for borrows a
 * model with clips, stands both bodies in a T and lets a Pupil bake new keys from how far each of
 * the other's bones has turned since that T. RestRetarget serves skeletons whose bones have the
 * same names: pair() works out two fixed turns for each bone and convert() multiplies the existing
 * keys by them. Both walk the bones in order and need every parent to come before its children.
 */
#include "characters/retarget.h"

#include "core/kit.h"

#include "platform/print.h"

#include <algorithm>

namespace {

constexpr float KEYS_A_SECOND = 30;
constexpr float DEGREES = 180 / PI;

// q and -q are the same turn, so the sign of w is dropped and the result lies between 0 and PI.
// The clamp keeps a w rounded to just above 1 from giving NaN.
float angle_of(Quat q) { return 2 * std::acos(std::clamp(std::abs(q.w), 0.0f, 1.0f)); }

int find_bone(const std::vector<Bone>& bones, std::string_view plain) {
    for (size_t i = 0; i < bones.size(); ++i)
        if (Retarget::strip(bones[i].name) == plain) return int(i);
    return -1;
}

// Where every bone is in the skeleton's space when `local` says how it lies in its parent's.
template <class Local> std::vector<Transform> globals_of(const std::vector<Bone>& bones, const Local& local) {
    std::vector<Transform> all;
    for (size_t i = 0; i < bones.size(); ++i) {
        const Transform own = local(i);
        // Reads the parent's finished entry, which exists only if the parent has the lower index.
        all.push_back(bones[i].parent < 0 ? own : all[size_t(bones[i].parent)] * own);
    }
    return all;
}

// How every bone is turned at rest, seen from the model.
std::vector<Quat> rest_turns(const std::vector<Bone>& bones, const Transform& at) {
    const Quat whole = quat(at.basis);
    std::vector<Quat> turns;
    for (const Transform& t : globals_of(bones, [&](size_t i) { return bones[i].rest; })) turns.push_back(unit(whole * quat(t.basis)));
    return turns;
}

// How a bone lies in its parent's space at some time of a clip.
struct Pose {
    // Borrowed, like the tracks below: a Pose must not outlive its bones or its clip.
    const std::vector<Bone>& bones;
    std::vector<const Track*> placed, turned;

    // Track names must match in full, prefix included. Bones without a track, or all of them
    // without a clip, stay at rest, and scale tracks are passed over.
    Pose(const std::vector<Bone>& of, const Clip* clip) : bones(of), placed(of.size()), turned(of.size()) {
        if (!clip) return;
        for (const Track& track : clip->tracks)
            for (size_t i = 0; i < bones.size(); ++i)
                if (bones[i].name == track.bone && track.kind != Track::SCALE) (track.kind == Track::POSITION ? placed : turned)[i] = &track;
    }
    std::vector<Transform> at(float time) const {
        return globals_of(bones, [&](size_t i) {
            Transform t = bones[i].rest;
            if (turned[i]) {
                const Vec4 q = turned[i]->at(time);
                // The key replaces the turn only; the scale of the rest is put back, or a scaled
                // bone would change size with everything below it.
                t.basis = scaled(basis(Quat{q.x, q.y, q.z, q.w}), scale_of(t.basis));
            }
            if (placed[i]) {
                const Vec4 p = placed[i]->at(time);
                t.origin = {p.x, p.y, p.z};
            }
            return t;
        });
    }
};

// A body that stands in a T, as both do at first.
struct Standing {
    const std::vector<Bone>& bones;
    Transform at;                                // of the skeleton in its model
    Quat turn;
    std::vector<Transform> rest;
    int hips;

    // Without a clip the rest pose itself has to be the T; otherwise the clip's first moment is
    // taken.
    Standing(const std::vector<Bone>& of, const Transform& place, const Clip* t)
        : bones(of), at(place), turn(quat(place.basis)), rest(Pose(of, t).at(0)), hips(find_bone(of, "Hips")) {}
    Vec3 of(int bone) const { return at * rest[size_t(bone)].origin; }
    Vec3 across() const {
        const int left = find_bone(bones, "LeftArm"), right = find_bone(bones, "RightArm");
        return left < 0 || right < 0 ? Vec3{1, 0, 0} : unit(level(of(left) - of(right)));
    }
};

// Moves as another body with other bones shows it.
struct Pupil {
    Standing from, to;
    std::vector<int> partner;                    // by own bone: the other's of the same name, or -1
    std::vector<Quat> from_stands, to_stands;    // each bone in the T; the own ones point where the other's do
    Quat facing;

    Pupil(Standing teacher, Standing own);
    std::shared_ptr<Clip> learn(const Clip& shown, const char* name) const;
};

Pupil::Pupil(Standing teacher, Standing own) : from(std::move(teacher)), to(std::move(own)) {
    const std::vector<Bone>& bones = to.bones;
    for (const Bone& bone : bones) partner.push_back(find_bone(from.bones, Retarget::strip(bone.name)));
    // Turns the teacher's line from right to left arm onto the own one. If they are nearly
    // opposite, beyond about 172 degrees, the shortest turn has no clear axis and could tip the
    // body over, so a half turn about UP is given instead.
    facing = dot(from.across(), to.across()) <= -0.99f ? turn_about(UP, PI) : shortest_turn(from.across(), to.across());
    for (const Transform& t : from.rest) from_stands.push_back(from.turn * quat(t.basis));

    std::vector<Quat> correction(bones.size());
    for (size_t i = 0; i < bones.size(); ++i) {
        // A bone that can't be compared, such as a finger the other lacks, follows the correction
        // of its parent.
        if (bones[i].parent >= 0) correction[i] = correction[size_t(bones[i].parent)];
        const int child = Retarget::primary_child(bones, int(i));
        if (child >= 0 && partner[i] >= 0 && partner[size_t(child)] >= 0) {
            const Vec3 points = to.of(child) - to.of(int(i)), shown = from.of(partner[size_t(child)]) - from.of(partner[i]);
            // Replaces the inherited correction instead of adding to it, since both directions
            // come from the uncorrected T. An arm that hangs 45 degrees too low gets a turn of 45
            // degrees up. Points that coincide give no direction and are left out.
            if (length(points) > 1e-5f && length(shown) > 1e-5f) correction[i] = shortest_turn(unit(points), unit(facing * shown));
        }
        to_stands.push_back(unit(correction[i] * to.turn * quat(to.rest[i].basis)));
    }
}

std::shared_ptr<Clip> Pupil::learn(const Clip& shown, const char* name) const {
    const std::vector<Bone>& bones = to.bones;
    auto made = std::make_shared<Clip>();
    made->name = name;
    made->length = shown.length;
    made->loops = true;
    std::vector<size_t> track_of(bones.size());
    for (size_t i = 0; i < bones.size(); ++i) {
        if (partner[i] < 0) continue;
        track_of[i] = made->tracks.size();
        made->tracks.push_back({Track::ROTATION, bones[i].name, {}, {}});
    }
    Track hips{Track::POSITION, bones[size_t(to.hips)].name, {}, {}};
    const Vec3 stands = to.of(to.hips);
    // Ratio of the hip heights in the T: own hips at 0.9 m and the other's at 1 m give 0.9.
    const float taller = stands.y / std::max(0.01f, from.of(from.hips).y);
    const int above = bones[size_t(to.hips)].parent;

    const Pose pose(from.bones, &shown);
    // One key more than there are steps, so that both ends are covered: 1 s gives 31 keys. A clip
    // of no length still gets two, and the last time is held to the clip's length.
    const int frames = std::max(2, int(std::lround(shown.length * KEYS_A_SECOND)) + 1);
    for (int f = 0; f < frames; ++f) {
        const float time = std::min(shown.length, float(f) / KEYS_A_SECOND);
        const std::vector<Transform> now = pose.at(time);
        std::vector<Quat> turned(bones.size());
        for (size_t i = 0; i < bones.size(); ++i) {
            const Quat parent = bones[i].parent < 0 ? to.turn : turned[size_t(bones[i].parent)];
            // Gets no track, but its turn is still needed as the parent of bones further down.
            if (partner[i] < 0) {
                turned[i] = parent * quat(bones[i].rest.basis);
                continue;
            }
            const size_t s = size_t(partner[i]);
            // Read from the middle: the teacher's turn now, less its turn in the T, is what the
            // bone has moved. `facing` carries that into the own model, and it is applied to the
            // own corrected T. While the teacher stands in its T this leaves just to_stands[i].
            turned[i] = unit(facing * (from.turn * quat(now[s].basis)) * inverse(from_stands[s]) * inverse(facing) * to_stands[i]);
            const Quat local = unit(inverse(parent) * turned[i]);
            Track& track = made->tracks[track_of[i]];
            track.times.push_back(time);
            track.values.push_back({local.x, local.y, local.z, local.w});
        }
        // Only the height follows the clip; x and z stay where the hips stand, so a walk doesn't
        // carry the model off. With a ratio of 0.9, hips that dip to 0.95 m give 0.855.
        const float height = (from.at * now[size_t(from.hips)].origin).y * taller;
        Vec3 at = inverse(to.at) * Vec3{stands.x, height, stands.z};
        if (above >= 0) at = inverse(to.rest[size_t(above)]) * at;
        hips.times.push_back(time);
        hips.values.push_back({at.x, at.y, at.z, 0});
    }
    made->tracks.push_back(std::move(hips));
    return made;
}

}  // namespace

std::string Retarget::strip(std::string_view bone) {
    std::string plain(bone);
    // The bare prefix has to come last: tried first, it would leave ":Hips" of "mixamorig:Hips".
    for (const char* prefix : {"mixamorig_", "mixamorig:", "mixamorig"})
        for (size_t at; (at = plain.find(prefix)) != std::string::npos;) plain.erase(at, std::string_view(prefix).size());
    return plain;
}

Skeleton* Retarget::find_skel(Node* below) {
    if (auto* const itself = dynamic_cast<Skeleton*>(below)) return itself;
    return below ? below->find<Skeleton>("*") : nullptr;
}

Transform Retarget::chain_xf(const Node* root, const Node* node) { return Kit::_local_to(root, node); }

// The child that shows where a bone points. Hips also carry the legs and a hand its fingers, so
// for some bones a name is preferred; else the first child counts, and -1 means there is none.
int Retarget::primary_child(const std::vector<Bone>& bones, int bone) {
    static const std::map<std::string, const char*, std::less<>> WANTED{
        {"Hips", "Spine"}, {"Spine2", "Neck"}, {"LeftHand", "LeftHandMiddle1"}, {"RightHand", "RightHandMiddle1"},
        {"Neck", "Head"}, {"Head", "HeadTop_End"}};
    const auto wanted = WANTED.find(strip(bones[size_t(bone)].name));
    int first = -1;
    for (size_t i = 0; i < bones.size(); ++i) {
        if (bones[i].parent != bone) continue;
        if (first < 0) first = int(i);
        if (wanted != WANTED.end() && strip(bones[i].name) == wanted->second) return int(i);
    }
    return first;
}

RestRetarget::Pair RestRetarget::pair(const std::vector<Bone>& source, const Transform& source_at, const std::vector<Bone>& target,
                                      const Transform& target_at) {
    const std::vector<Quat> from = rest_turns(source, source_at), to = rest_turns(target, target_at);
    const Quat source_turn = quat(source_at.basis), target_turn = quat(target_at.basis);
    Pair found;
    for (size_t t = 0; t < target.size(); ++t) {
        const auto same = std::find_if(source.begin(), source.end(), [&](const Bone& bone) { return bone.name == target[t].name; });
        if (same == source.end()) continue;
        const size_t s = size_t(same - source.begin());
        const Quat target_parent = target[t].parent < 0 ? target_turn : to[size_t(target[t].parent)];
        const Quat source_parent = same->parent < 0 ? source_turn : from[size_t(same->parent)];
        // A key k becomes a * k * b. The first turn swaps the source's parent for the target's,
        // the second the source's rest for the target's, so a key that holds the source at rest
        // comes out as the target's own rest.
        const Turns turns{unit(inverse(target_parent) * source_parent), unit(inverse(from[s]) * to[t])};
        found.ab[target[t].name] = turns;
        found.worst_deg = std::max({found.worst_deg, angle_of(turns.a) * DEGREES, angle_of(turns.b) * DEGREES});
    }
    return found;
}

std::shared_ptr<Clip> RestRetarget::convert(const std::shared_ptr<Clip>& clip, const Pair& pair) {
    // Hands back the very clip it was given, not a copy, so a caller must not change the result.
    // In the other case the original stays untouched.
    if (pair.same()) return clip;
    auto turned = std::make_shared<Clip>(*clip);
    for (Track& track : turned->tracks) {
        if (track.kind != Track::ROTATION) continue;
        const auto turns = pair.ab.find(track.bone);
        if (turns == pair.ab.end()) continue;
        for (Vec4& key : track.values) {
            const Quat q = unit(turns->second.a * Quat{key.x, key.y, key.z, key.w} * turns->second.b);
            key = {q.x, q.y, q.z, q.w};
        }
    }
    return turned;
}

std::shared_ptr<Clips> Retarget::library_for(std::string_view kind, const Node* model, const Skeleton* skel) {
    static std::map<std::string, std::shared_ptr<Clips>, std::less<>> cache;
    if (const auto found = cache.find(kind); found != cache.end()) return found->second;
    // Entered before anything is loaded, so a kind whose bones or clips are missing keeps an empty
    // library. Later calls return the first result and don't look at their model or skeleton.
    auto& library = cache[std::string(kind)] = std::make_shared<Clips>();

    // Has to live until the end, because the pupil and the shown clips point into it. The learned
    // clips hold keys of their own.
    const std::unique_ptr<Node> lender = Kit::load_glb("soldier");
    const Skeleton* const source = find_skel(lender.get());
    if (!source || !source->clips || !source->bones || !skel->bones) return library;
    const auto clip_named = [&](const char* name) {
        const auto found = source->clips->find(name);
        return found == source->clips->end() ? nullptr : found->second.get();
    };
    const Pupil pupil({*source->bones, chain_xf(lender.get(), source), clip_named("TPose")}, {*skel->bones, chain_xf(model, skel), nullptr});
    // learn() uses both hips as indices without a check.
    if (pupil.from.hips < 0 || pupil.to.hips < 0) return library;

    constexpr struct { const char *from, *to; } GAITS[] = {{"Idle", "idle"}, {"Walk", "walk"}, {"Run", "run"}};
    for (const auto& gait : GAITS)
        if (const Clip* const shown = clip_named(gait.from)) (*library)[gait.to] = pupil.learn(*shown, gait.to);
        else warn("soldier has no clip \"%s\"", gait.from);
    return library;
}
