// What a shot does to a body, how far a head may lean, and feet that stay while the hips turn.
#include "pose/recoil.h"

#include "characters/humanoid.h"
#include "characters/retarget.h"
#include "characters/tb_anim.h"
#include "pose/pose_mod.h"

#include <algorithm>

namespace {

// Used both for reading the clip and for finding the place in the replay; the two have to agree.
constexpr float SAMPLES_A_SECOND = 30;

constexpr struct Source {
    const char *key, *clip;
    float from, to;                              // s
} RECOIL_SRC[] = {
    {"pistol", "mx_pistol_shoot", 1.37f, 1.62f},
    {"rifle",  "mx_rifle_fire",    0.0f,  0.3f},     // all long guns
};

// How much of the clip each kind of gun gives its holder.
constexpr struct { std::string_view weapon; float k; } RECOIL_K[] = {
    {"pistol", 1.3f}, {"smg", 0.7f}, {"rifle", 1.2f}, {"shotgun", 2.4f},
};

// Names without a rig's prefix. Arms aren't among them: the right hand is kept apart, as a
// movement against the chest.
constexpr const char* RECOIL_BONES[] = {"Spine", "Spine1", "Spine2", "Neck", "Head", "RightShoulder", "LeftShoulder"};

Quat scaled_turn(Quat q, float k) {
    // q and -q are the same turn, and a positive w picks the shorter way. Without this, 10 degrees
    // could be read as 350 the other way, and scaling would blow that up.
    if (q.w < 0) q = {-q.x, -q.y, -q.z, -q.w};
    const Vec3 axis{q.x, q.y, q.z};
    const float angle = 2 * std::atan2(length(axis), q.w);
    // Almost no turn has no usable axis, so it becomes no turn at all.
    return angle < 0.00001f || !std::isfinite(angle) ? Quat{} : turn_about(unit(axis), angle * k);
}

// Where the replay stands: between which two samples, and how far.
struct Moment {
    size_t before, after;
    float k;
    Moment(const Recoil& recoil, float time) {
        // Stops just short of the last sample, so that before still has a successor. With 10
        // samples, 0.05 s gives f = 1.5, halfway between 1 and 2, and 0.3 s gives 8 and 9 with k
        // near 1. Needs two samples or more, which read() sees to.
        const float f = std::clamp(time * SAMPLES_A_SECOND, 0.0f, float(recoil.hand.size()) - 1.001f);
        before = size_t(f);
        after = std::min(before + 1, recoil.hand.size() - 1);
        k = f - float(before);
    }
};

Recoil read(const Source& source, const Clip& clip, const std::vector<Bone>& bones) {
    Recoil made;
    const float from = source.from, to = std::min(source.to, clip.length);
    // One more than the steps, to have both ends: 0.3 s make 9 steps and 10 samples.
    const int count = int(std::lround((to - from) * SAMPLES_A_SECOND)) + 1;
    if (count < 2) return made;                  // the clip ends before the shot
    const auto time = [&](int k) { return from + float(k) / SAMPLES_A_SECOND; };

    for (const char* bone : RECOIL_BONES) {
        const auto track = std::find_if(clip.tracks.begin(), clip.tracks.end(), [&](const Track& one) {
            return one.kind == Track::ROTATION && Retarget::strip(one.bone) == bone;
        });
        // A bone the clip doesn't turn gets no entry, so turns may be shorter than RECOIL_BONES.
        if (track == clip.tracks.end()) continue;
        const auto turn = [&](float at) {
            const Vec4 q = track->at(at);
            return Quat{q.x, q.y, q.z, q.w};
        };
        std::vector<Quat>& turns = made.turns.emplace_back(bone, std::vector<Quat>()).second;
        // Against the first sample, so the list begins with no turn and can be laid over whatever
        // pose the body is in.
        for (int k = 0; k < count; ++k) turns.push_back(unit(inverse(turn(from)) * turn(time(k))));
    }
    const auto chest = TbAnim::_chain(bones, "mixamorig_Spine2"), hand = TbAnim::_chain(bones, "mixamorig_RightHand");
    // Seen from the chest, so the movement of the spine, which is replayed separately, isn't
    // counted twice.
    const auto hand_on_chest = [&](float at) { return inverse(TbAnim::_fk(clip, bones, chest, at)) * TbAnim::_fk(clip, bones, hand, at); };
    const Transform start = inverse(hand_on_chest(from));
    for (int k = 0; k < count; ++k) made.hand.push_back(start * hand_on_chest(time(k)));
    made.length = float(count - 1) / SAMPLES_A_SECOND;
    return made;
}

}  // namespace

// Null unless a shot was fired a moment ago. What a body lacks is looked for again with the next one.
const Recoil* PoseMod::_recoil_take() const {
    // Shared by all bodies: the first one that can read the clip fills it for the others. Adding
    // to a map doesn't move what is in it, so pointers handed out stay good.
    static std::map<std::string_view, Recoil> cache;
    if (fire_t < 0) return nullptr;
    const Source& source = RECOIL_SRC[weapon == "pistol" ? 0 : 1];
    const Recoil* known = nullptr;
    if (const auto found = cache.find(source.key); found != cache.end()) known = &found->second;
    else if (hum->has_clip(source.clip)) {
        Recoil made = read(source, *hum->ap->find(source.clip)->second, *_skel->bones);
        if (made.hand.empty()) return nullptr;
        known = &(cache[source.key] = std::move(made));
    }
    // Past the last sample the shot is over, and the body gets no more of it.
    return known && fire_t <= known->length ? known : nullptr;
}

// Weapons without a row, such as the uzi, get the clip as it is.
float PoseMod::_recoil_k() const {
    for (const auto& row : RECOIL_K)
        if (row.weapon == weapon) return row.k;
    return 1;
}

void PoseMod::_recoil_spine(const Recoil& recoil) {
    const Moment now(recoil, fire_t);
    for (const auto& [name, turns] : recoil.turns) {
        const int bone = _bone(name);
        if (bone < 0) continue;
        BonePose pose = _skel->pose(bone);
        // Laid on top of the current pose, so a second call on the same pose would add the recoil
        // again.
        pose.rotation = unit(pose.rotation * scaled_turn(slerp(turns[now.before], turns[now.after], now.k), _recoil_k()));
        _skel->set_pose(bone, pose);
    }
}

Transform PoseMod::_recoil_hand(const Recoil& recoil) const {
    const Moment now(recoil, fire_t);
    const Transform moved = blend(recoil.hand[now.before], recoil.hand[now.after], now.k);
    // Turn and shift grow by the same factor: 2 cm in the clip become 4.8 with a shotgun.
    return {basis(scaled_turn(quat(moved.basis), _recoil_k())), moved.origin * _recoil_k()};
}

// Roll: to the right of f. Pitch: bows toward f.
std::pair<float, float> PoseMod::_head_tilt(Vec3 f) const {
    const Vec3 up = unit(_wpos(_head_top) - _wpos(_head));
    return {std::atan2(dot(up, unit(cross(f, UP))), up.y), std::atan2(dot(up, f), up.y)};
}

void PoseMod::_limit_head(Vec3 f, float max_roll, float max_pitch, float w) {
    if (_head_top < 0 || length(f) < 0.1f) return;
    const float roll = _head_tilt(f).first;
    if (std::abs(roll) > max_roll)
        for (const int bone : {_neck, _head}) _turn(bone, f, (std::clamp(roll, -max_roll, max_roll) - roll) * 0.5f * w);
    // Measured again, because taking out the roll has moved the head.
    const auto [rolled, pitch] = _head_tilt(f);
    if (pitch > max_pitch)
        for (const int bone : {_neck, _head}) _turn(bone, cross(f, UP), (pitch - max_pitch) * 0.5f * w);
    if (!diagnosed()) return;
    const auto [last_roll, last_pitch] = _head_tilt(f);
    diag["head_roll_deg"] = last_roll * 180 / PI, diag["head_pitch_deg"] = last_pitch * 180 / PI, diag["head_roll_clip_deg"] = rolled * 180 / PI;
}

PoseMod::Feet PoseMod::_feet_capture() const {
    Feet feet;
    for (const Side* side : {&_left, &_right}) {
        // One missing leg bone makes the whole result unknown, and then neither foot is put back.
        if (side->foot < 0 || side->leg < 0 || side->up_leg < 0) return {};
        const Vec3 foot = _wpos(side->foot);
        // Index 0 is left, 1 right. The knee is kept as its offset from the middle between hip and
        // foot, which tells which way it bends.
        feet.of[side == &_right] = {foot, _wpos(side->leg) - (_wpos(side->up_leg) + foot) * 0.5f, _turn_of(side->foot)};
    }
    feet.known = true;
    return feet;
}

void PoseMod::_feet_restore(const Feet& feet) {
    if (!feet.known) return;
    for (const Side* side : {&_left, &_right}) {
        const auto& foot = feet.of[side == &_right];
        // A foot that moved 4 mm or less is left alone, its turn included.
        if (length(_wpos(side->foot) - foot.at) <= 0.004f) continue;
        _ik(side->up_leg, side->leg, side->foot, foot.at, unit(foot.knee), 1, 0.995f);
        // Has to follow _ik, since turning thigh and shin has turned the foot along with them.
        _set_turn(side->foot, foot.turn);
    }
}
