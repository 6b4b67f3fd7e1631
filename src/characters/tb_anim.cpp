/*
 * Builds one library of animation clips and fits it to bodies of other rigs and sizes. The first
 * call of shared_for makes the source: the hero's clips are copied, the ones from files are turned
 * to the hero's rest, and needless tracks go. Then prep measures gaits and takes the travel out of
 * the hips, and the stop and the relaxed idles are made from the result. For a body that differs,
 * shared_for converts and scales copies and keeps them under a key of size and bone turns.
 * Libraries may share clips, so a finished clip must be copied before it is altered.
 */
#include "characters/tb_anim.h"

#include "characters/clip_names.h"
#include "characters/retarget.h"
#include "core/kit.h"

#include "platform/assets.h"
#include "platform/print.h"
#include "platform/run.h"

#include <algorithm>

namespace {

constexpr const char* SHARED_SRC = "tb_tolv";
constexpr const char* HIPS = "mixamorig_Hips";
// Key k of a root curve lies k / 30 s after the clip's start; ClipInfo promises this rate to those
// who read the curves.
constexpr float KEYS_A_SECOND = 30;

template <class List> bool is_in(const List& list, std::string_view name) {
    return std::find(std::begin(list), std::end(list), name) != std::end(list);
}

Vec3 place(Vec4 key) { return {key.x, key.y, key.z}; }

// Clips that make their own way over the ground hand it to whoever plays them.
bool has_root_curve(std::string_view clip) { return clip.starts_with("x_") || is_in(ROOT_CURVES, clip); }

// Points into the clip's own tracks, so it holds only until tracks are added or erased. Null for
// clips without hips, such as flinches and holds once they are cut down.
Track* hips_track(Clip& clip) {
    for (Track& track : clip.tracks)
        if (track.kind == Track::POSITION && track.bone == HIPS) return &track;
    return nullptr;
}

// What everybody borrows from: the hero's clips and all files of assets/anim, prepared once.
struct Source {
    // Empty rather than null: without a hero model, callers still get a library, merely one
    // without clips.
    TbAnim::Shared shared{std::make_shared<Clips>(), std::make_shared<ClipInfo>()};
    std::shared_ptr<const std::vector<Bone>> bones = std::make_shared<std::vector<Bone>>();
    Transform at;                                // of the skeleton in its model
    float hips = 1;
};

// Loads a file and returns a copy of its first clip, fitted to the bones of `to`, or null if there
// is no skeleton or no clip. `raw` leaves the turns alone, but the hips are still fitted. Bones
// and place of `to` must be set before.
std::shared_ptr<Clip> lend(const std::string& path, const Source& to, bool raw) {
    const std::unique_ptr<Node> file = load_model(path);
    const Skeleton* const from = Retarget::find_skel(file.get());
    if (!from || !from->bones || !from->clips || from->clips->empty()) return nullptr;
    const auto original = from->clips->begin()->second;
    auto clip = std::make_shared<Clip>(*original);
    if (!raw) {
        const auto pair = RestRetarget::pair(*from->bones, Retarget::chain_xf(file.get(), from), *to.bones, to.at);
        if (!pair.same()) clip = RestRetarget::convert(clip, pair);
    }
    // The hips' offsets from their rest grow with the leg length, so that steps fit the body. With
    // rests at heights 1 and 2, a key at height 0.9 lands at 2 + (0.9 - 1) * 2 = 1.8.
    if (Track* const hips = hips_track(*clip)) {
        const auto rest_of_hips = [](const std::vector<Bone>& bones) {
            const auto found = std::find_if(bones.begin(), bones.end(), [](const Bone& bone) { return bone.name == HIPS; });
            return found == bones.end() ? Vec3{} : found->rest.origin;
        };
        const Vec3 own = rest_of_hips(*from->bones), wanted = rest_of_hips(*to.bones);
        const float taller = length(wanted) / std::max(length(own), 0.001f);
        for (Vec4& key : hips->values) {
            const Vec3 p = wanted + (place(key) - own) * taller;
            key = {p.x, p.y, p.z, 0};
        }
    }
    return clip;
}

// Bones keep their lengths: of all positions only the hips' count.
void rot_only(Clip& clip) {
    std::erase_if(clip.tracks, [](const Track& track) {
        return track.kind == Track::SCALE || (track.kind == Track::POSITION && track.bone != HIPS);
    });
}

// A flinch moves the upper body alone, so that somebody who is hit walks on.
void upper_body_only(Clip& clip) {
    static constexpr std::string_view KEPT[] = {"Spine", "Spine1", "Spine2", "Neck", "Head", "LeftShoulder", "RightShoulder"};
    // The hips go too, so prep later finds no way to take out and passes over such a clip.
    std::erase_if(clip.tracks, [](const Track& track) { return !is_in(KEPT, Retarget::strip(track.bone)); });
}

// Everything that holds a gun, and nothing that walks.
void holding_only(Clip& clip) {
    const auto names_one = [](const std::string& bone, std::initializer_list<const char*> words) {
        return std::any_of(words.begin(), words.end(), [&](const char* word) { return bone.find(word) != std::string::npos; });
    };
    std::erase_if(clip.tracks, [&](const Track& track) {
        // Parts of names are enough here: "Arm" also keeps a ForeArm, and "Hand" the fingers named
        // after it.
        return !names_one(track.bone, {"Spine", "Neck", "Head", "Shoulder", "Arm", "Hand"}) || names_one(track.bone, {"Leg", "Foot", "Toe", "Hips"});
    });
}

Source make_source() {
    Source source;
    const std::unique_ptr<Node> hero = Kit::load_glb(SHARED_SRC);
    const Skeleton* const skel = Retarget::find_skel(hero.get());
    if (!skel || !skel->bones) return source;
    // Bones and place come first, because lend reads both when it fits the files' clips.
    source.bones = skel->bones;
    source.at = Retarget::chain_xf(hero.get(), skel);
    source.hips = TbAnim::_hips_len(*skel->bones);

    Clips& clips = *source.shared.lib;
    // Copies, since the steps below change keys and tracks in place and the model's own clips must
    // stay as they were.
    if (skel->clips)
        for (const auto& [name, clip] : *skel->clips) clips[name] = std::make_shared<Clip>(*clip);
    const bool raw = run::flag("--rawretarget");
    const auto add = [&](std::string name, std::shared_ptr<Clip> clip, bool loops) {
        // The first clip of a name wins: what the hero's model brings is not replaced by a file.
        if (!clip || clips.contains(name)) return;
        clip->name = name;
        clip->loops = loops;
        clips[std::move(name)] = std::move(clip);
    };
    for (const MxClip& mx : MX_CLIPS) {
        const std::string name = "mx_" + std::string(mx.name);
        auto clip = lend("assets/anim/" + name + ".glb", source, raw);
        // Cut before add, which takes the clip over and leaves the pointer here empty.
        if (clip && (mx.name == "hit_react" || mx.name == "hit_back")) upper_body_only(*clip);
        add(name, std::move(clip), mx.loops);
    }
    for (const std::string_view hold : ZG_HOLDS) {
        const std::string name = "zg_" + std::string(hold);
        auto clip = lend("assets/anim/" + name + ".glb", source, raw);
        if (clip) holding_only(*clip);
        add(name, std::move(clip), true);
    }
    for (const auto& [name, clip] : clips) rot_only(*clip);
    // From here the order counts: prep needs the hips' full travel, while the stop and the idles
    // build on hips that already play in place.
    TbAnim::prep(clips, *source.bones, source.at, *source.shared.info);
    if (const auto stop = clips.find("mx_run_to_stop"); stop != clips.end()) TbAnim::bake_stop_plant(*stop->second);
    if (!run::flag("--brawlidle")) TbAnim::relaxed_idles(clips);
    return source;
}

const Source& source() {
    // Made at the first call and kept until the program ends, so references into it may be handed
    // out.
    static const Source made = make_source();
    return made;
}

// Scales lengths by k: hip keys, gait speeds and root curves together, or feet would slide. Turns
// need no scaling, so clips without a hips track are shared instead of copied.
TbAnim::Shared sized(const TbAnim::Shared& from, float k) {
    TbAnim::Shared made{std::make_shared<Clips>(), std::make_shared<ClipInfo>()};
    for (const auto& [name, clip] : *from.lib) {
        auto& own = (*made.lib)[name] = clip;
        if (!hips_track(*clip)) continue;
        own = std::make_shared<Clip>(*clip);
        for (Vec4& key : hips_track(*own)->values) key = key * k;
    }
    for (const auto& [name, speed] : from.info->speeds) made.info->speeds[name] = speed * k;
    for (const auto& [name, curve] : from.info->roots)
        for (const Vec3 at : curve) made.info->roots[name].push_back(at * k);
    return made;
}

// How fast the ground passes below the planted foot: m/s in the model's size, 0 when hardly a foot touches it.
float ground_speed(const Clip& clip, const std::vector<Bone>& bones, Vec3 up, float scale, Vec3 way) {
    constexpr int STEPS = 48;
    constexpr float TOUCHES = 0.04f;             // m above its lowest place
    // Both sides use the same kind of bone, chosen by whether the left toe exists.
    const char* const toe = TbAnim::_chain(bones, "mixamorig_LeftToeBase").empty() ? "Foot" : "ToeBase";
    std::vector<Vec3> feet[2];
    float lowest[2];
    for (int side = 0; side < 2; ++side) {
        const auto chain = TbAnim::_chain(bones, std::string(side ? "mixamorig_Right" : "mixamorig_Left") + toe);
        // An unknown bone gives an empty chain, so a rig without such legs ends here with speed 0.
        if (chain.size() <= 2) return 0;
        for (int k = 0; k <= STEPS; ++k) feet[side].push_back(TbAnim::_fk(clip, bones, chain, clip.length * float(k) / STEPS).origin);
        lowest[side] = dot(*std::min_element(feet[side].begin(), feet[side].end(), [&](Vec3 a, Vec3 b) { return dot(a, up) < dot(b, up); }), up);
    }
    std::vector<float> speeds;
    for (size_t k = 0; k < STEPS; ++k) {
        // Heights count from each foot's own lowest point, so a foot that never comes as low as
        // the other can still be planted.
        const float left = dot(feet[0][k], up) - lowest[0], right = dot(feet[1][k], up) - lowest[1];
        const std::vector<Vec3>& planted = feet[left < right ? 0 : 1];
        // The limit is in metres and the heights are in skeleton units: at a scale of 0.01 it
        // becomes 4 units.
        if (std::min(left, right) > TOUCHES / scale) continue;
        const Vec3 slides = (planted[k + 1] - planted[k]) / (clip.length / STEPS), flat = slides - up * dot(slides, up);
        // Works for both kinds of clip. Walking on the spot, way is 0 and the foot slides back at,
        // say, 1.4; travelling, the foot stands and way / length is 1.4.
        speeds.push_back(length(way / clip.length - flat));
    }
    // Fewer than four samples say too little; prep then records no speed.
    if (speeds.size() <= 3) return 0;
    std::sort(speeds.begin(), speeds.end());
    // The median, so that a few steps of landing or lifting do not pull the result.
    return speeds[speeds.size() / 2] * scale;
}

}  // namespace

// Returns the library for this body, making it when its kind is first seen. The reference stays
// good, because a std::map does not move its entries when it grows.
const TbAnim::Shared& TbAnim::shared_for(const Node* model, const Skeleton* skel) {
    static std::map<std::string, Shared> known;
    constexpr int OWN_SIZE = 33;                 // sizes are told apart in steps of 3 %
    const Source& from = source();
    if (!skel->bones || from.bones == skel->bones) return from.shared;

    const float ratio = _hips_len(*skel->bones) / std::max(0.001f, from.hips);
    // Within 3 % counts as the hero's size. Otherwise a ratio of 1.1 gives 36.3, so bucket 36, and
    // the clips are scaled by 36 / 33, about 1.09.
    const int bucket = std::abs(ratio - 1) < 0.03f ? OWN_SIZE : int(std::lround(ratio * OWN_SIZE));
    const auto pair = RestRetarget::pair(*from.bones, from.at, *skel->bones, Retarget::chain_xf(model, skel));
    const bool same = pair.same() || run::flag("--rawretarget");
    if (same && bucket == OWN_SIZE) return from.shared;

    // Equal rests need no file name to be told apart: what differs is the turn of every bone.
    std::string key = format("%d|", bucket);
    // The map is sorted by bone, so equal rigs write their turns in the same order. Two decimals
    // let tiny differences of rounding fall together.
    if (!same)
        for (const auto& [bone, turns] : pair.ab)
            key += format("%.2f,%.2f,%.2f,%.2f ", double(turns.a.x), double(turns.a.w), double(turns.b.y), double(turns.b.w));
    if (const auto found = known.find(key); found != known.end()) return found->second;

    // Starts out with the hero's own pointers; the steps below put new libraries in their place
    // and leave his untouched.
    Shared made = from.shared;
    if (!same) {
        made.lib = std::make_shared<Clips>();
        for (const auto& [name, clip] : *from.shared.lib) (*made.lib)[name] = RestRetarget::convert(clip, pair);
    }
    // Scaled by the bucket and not by the exact ratio, since other bodies of this bucket will get
    // the same copy.
    if (bucket != OWN_SIZE) made = sized(made, float(bucket) / OWN_SIZE);
    return known[key] = made;
}

const Track* TbAnim::_track(const Clip& clip, std::string_view bone, Track::Kind kind) {
    for (const Track& track : clip.tracks)
        if (track.kind == kind && track.bone == bone) return &track;
    return nullptr;
}

// Climbs from the leaf to the root by parents, then reverses, as _fk must multiply from the root
// down. Empty when no bone has that name.
std::vector<int> TbAnim::_chain(const std::vector<Bone>& bones, std::string_view leaf) {
    const auto found = std::find_if(bones.begin(), bones.end(), [&](const Bone& bone) { return bone.name == leaf; });
    std::vector<int> chain;
    for (int bone = found == bones.end() ? -1 : int(found - bones.begin()); bone >= 0; bone = bones[size_t(bone)].parent) chain.push_back(bone);
    std::reverse(chain.begin(), chain.end());
    return chain;
}

// Multiplies the local transforms along the chain. Where the clip has no track for a bone, its
// rest counts, which is why clips without bone positions still give the right lengths. An empty
// chain gives the identity.
Transform TbAnim::_fk(const Clip& clip, const std::vector<Bone>& bones, const std::vector<int>& chain, float time) {
    Transform at;
    for (const int bone : chain) {
        const Bone& b = bones[size_t(bone)];
        Vec3 origin = b.rest.origin;
        Quat turn = quat(b.rest.basis);
        if (const Track* const moved = _track(clip, b.name, Track::POSITION)) origin = place(moved->at(time));
        if (const Track* const turned = _track(clip, b.name, Track::ROTATION)) {
            const Vec4 q = turned->at(time);
            turn = {q.x, q.y, q.z, q.w};
        }
        at = at * Transform{basis(turn), origin};
    }
    return at;
}

// The length of the hips' rest offset stands for body size. Without hips it is 1, so that ratios
// can still be formed.
float TbAnim::_hips_len(const std::vector<Bone>& bones) {
    const auto found = std::find_if(bones.begin(), bones.end(), [](const Bone& bone) { return bone.name == HIPS; });
    return found == bones.end() ? 1.0f : length(found->rest.origin);
}

// Changes the clips in place and fills info. Run it once for a library: a second run would append
// to the root curves already there.
void TbAnim::prep(Clips& clips, const std::vector<Bone>& bones, const Transform& chain_xf, ClipInfo& info) {
    // Keys are in the skeleton's space, which may be turned and scaled inside the model, so the
    // world's up is brought into that space first.
    const Vec3 up = unit(inverse(chain_xf.basis) * UP);
    const float scale = scale_of(chain_xf.basis).x;
    const auto flat = [&](Vec3 v) { return v - up * dot(v, up); };
    for (const auto& [name, clip] : clips) {
        if (is_in(LOOPS, name)) clip->loops = true;
        Track* const hips = hips_track(*clip);
        if (!hips || hips->values.size() < 2) continue;
        const Vec3 start = place(hips->values.front()), way = flat(place(hips->values.back()) - start);

        // Measured while the hips still carry their way; the branches below remove it.
        if (is_in(MOVING, name) && clip->length > 0.1f)
            if (const float speed = ground_speed(*clip, bones, up, scale, way); speed > 0) info.speeds[name] = speed;

        if (has_root_curve(name)) {
            ClipInfo::Curve& curve = info.roots[name];
            // Sampled before the keys change. A clip of 1 s gives k = 0 to 30, so 31 points; the
            // small subtraction keeps a rounding error from adding one more, and min holds the
            // last point at the clip's end.
            for (int k = 0; k <= int(std::ceil(clip->length * KEYS_A_SECOND - 1e-3f)); ++k)
                curve.push_back(flat(place(hips->at(std::min(clip->length, float(k) / KEYS_A_SECOND))) - start));
            // The whole movement over the ground is in the curve now, so the keys keep just their
            // height above the starting place.
            for (Vec4& key : hips->values) {
                const Vec3 in_place = place(key) - flat(place(key) - start);
                key = {in_place.x, in_place.y, in_place.z, 0};
            }
        } else if (!is_in(KEEP_ROOT, name)) {
            // Here only the steady drift goes and the sway stays: with 3 m of way in 1 s, a key at
            // 1.6 m after 0.5 s keeps 0.1 m.
            for (size_t k = 0; k < hips->values.size(); ++k) {
                const Vec3 in_place = place(hips->values[k]) - way * (hips->times[k] / std::max(clip->length, 0.001f));
                hips->values[k] = {in_place.x, in_place.y, in_place.z, 0};
            }
        }
    }
}

// Holds hips and legs from `contact` on in the pose they have at that moment, while the upper body
// plays on. Earlier keys are untouched.
void TbAnim::bake_stop_plant(Clip& clip, float contact) {
    static constexpr std::string_view PARTS[] = {"UpLeg", "Leg", "Foot", "ToeBase", "Toe_End", "Toe"};
    int planted_tracks = 0;
    for (Track& track : clip.tracks) {
        const std::string bone = Retarget::strip(track.bone);
        const bool leg = (bone.starts_with("Left") && is_in(PARTS, bone.substr(4))) || (bone.starts_with("Right") && is_in(PARTS, bone.substr(5)));
        if (!leg && bone != "Hips") continue;
        ++planted_tracks;
        // Read before the loop, which overwrites the very keys it is interpolated from.
        const Vec4 planted = track.at(contact);
        for (size_t k = 0; k < track.times.size(); ++k)
            if (track.times[k] >= contact - 0.0001f) track.values[k] = planted;
    }
    say("T529_BAKE_STOP clip=%s tracks=%d contact=%g", clip.name.c_str(), planted_tracks, double(contact));
}

// Joins the upper body of an armed idle with hips and legs of an unarmed one. Needs prepared
// clips; a missing source, or a relaxed clip that already exists, is passed over.
void TbAnim::relaxed_idles(Clips& clips) {
    const auto find = [&](const char* name) {
        const auto found = clips.find(name);
        return found == clips.end() ? nullptr : found->second;
    };
    const bool cool = find("mx_idle_cool") && !run::flag("--oldidle");
    const auto legs = find(cool ? "mx_idle_cool" : "mx_idle");
    if (!legs) return;
    constexpr struct { const char *armed, *relaxed; } PAIRS[] = {{"pistol_idle", "zg_pistol_idle"}, {"rifle_idle", "zg_rifle_idle"}};
    for (const auto& pair : PAIRS) {
        const auto armed = find(pair.armed);
        if (!armed || find(pair.relaxed)) continue;
        // As many whole rounds of the armed clip as come nearest to the legs' length, at least
        // one: 5 s of legs over 2.1 s of arms is 2.38, so two rounds and 4.2 s.
        const int rounds = std::max(1, int(std::lround(legs->length / std::max(0.1f, armed->length))));
        auto made = std::make_shared<Clip>();
        made->name = pair.relaxed;
        made->length = armed->length * float(rounds);
        made->loops = true;
        for (const Track& track : armed->tracks) {
            if (is_in(LEG_BONES, Retarget::strip(track.bone))) continue;
            // The reference holds just for this turn of the loop, as the next emplace_back may
            // move the tracks.
            Track& own = made->tracks.emplace_back(Track{track.kind, track.bone, {}, {}});
            for (int round = 0; round < rounds; ++round)
                for (size_t k = 0; k < track.times.size(); ++k) {
                    const float time = track.times[k] + armed->length * float(round);
                    // The last key of a round is the first of the next.
                    if (time > made->length + 1e-4f || (!own.times.empty() && time <= own.times.back())) continue;
                    own.times.push_back(time);
                    own.values.push_back(track.values[k]);
                }
        }
        for (const Track& track : legs->tracks) {
            if (track.kind == Track::SCALE || !is_in(LEG_BONES, Retarget::strip(track.bone))) continue;
            Track& own = made->tracks.emplace_back(Track{track.kind, track.bone, {}, {}});
            for (int k = 0; k <= int(made->length * KEYS_A_SECOND); ++k) {
                const float time = std::min(made->length, float(k) / KEYS_A_SECOND);
                own.times.push_back(time);
                // The legs' clip is stretched or squeezed to the new length, so that both halves
                // loop together: of 4.2 s, second 2.1 reads second 2.5 of 5.
                own.values.push_back(track.at(time * legs->length / made->length));
            }
        }
        clips[pair.relaxed] = std::move(made);
    }
}
