/*
 * Turns a tree of parts into the pose of one skeleton. An advance starts at the output part and
 * goes down the tree; each part hands its inputs a share of the weight, and the clips at the
 * leaves move their clocks and add weighted votes for the bones they have tracks for. Afterwards
 * the votes of each bone are divided by the weight that really arrived, so shares need not add up
 * to 1. A share of 0, or a mix without votes, moves clocks alone. The tree must be built and given
 * an output before an advance does anything.
 */
#include "platform/mixer.h"

#include "platform/frame.h"
#include "platform/geometry.h"
#include "platform/skeleton.h"

#include <algorithm>
#include <array>
#include <cassert>
#include <limits>
#include <unordered_map>

namespace {

// What is left to the input below a shot that is fully on: so little that it never shows, but where the shot's clip
// has no say it becomes everything. A hit on the chest leaves the legs walking.
constexpr float TRACE = 1e-4f;

// Serves both as the time left of what never ends by itself and as the first distance to beat when
// the nearest edge is sought.
constexpr float ENDLESS = std::numeric_limits<float>::infinity();

std::vector<Mixer*> mixers;                      // in the scene

// What all clips together say about one bone.
struct Votes {
    // Sums of value times weight, not yet averages. The rotation starts at four zeros and not at
    // the identity, which would count as a vote of its own.
    Vec3 position, scale;
    Quat rotation{0, 0, 0, 0};
    float placed = 0, turned = 0, sized = 0;     // weights
};

// One advance of one mixer.
struct Mix {
    // The bones are borrowed and must outlive the advance. `votes` has one entry a bone or is
    // empty.
    const std::vector<Bone>& bones;
    const Clips* clips;
    std::vector<Votes> votes;                    // none: only the clocks move

    const Clip* find(std::string_view name) const {
        if (!clips) return nullptr;
        const auto found = clips->find(name);
        return found == clips->end() ? nullptr : found->second.get();
    }
    void add(const Clip& clip, float time, float share, const float* by_bone);
};

// Which bone each track moves. Clips may be edited at any time, so each name is compared before it is believed.
std::vector<int>& bones_of(const Clip& clip, const std::vector<Bone>& bones) {
    struct Pair {
        const void *clip, *bones;
        bool operator==(const Pair&) const = default;
    };
    struct Hash {
        // The low bits of an address say little, since objects are aligned, so they are divided
        // away.
        size_t operator()(const Pair& p) const { return size_t(p.clip) / 16 * 31 + size_t(p.bones) / 16; }
    };
    static std::unordered_map<Pair, std::vector<int>, Hash> known;
    std::vector<int>& list = known[{&clip, &bones}];
    // Indices already found stay; entries for new tracks get -1, which add() takes as not looked
    // up yet.
    list.resize(clip.tracks.size(), -1);
    return list;
}

constexpr int NO_BONE = -2;

void Mix::add(const Clip& clip, float time, float share, const float* by_bone) {
    if (votes.empty()) return;
    std::vector<int>& bone_of = bones_of(clip, bones);
    for (size_t i = 0; i < clip.tracks.size(); ++i) {
        const Track& track = clip.tracks[i];
        int& bone = bone_of[i];
        // An index from an earlier advance is good while it is in range and the bone there still
        // bears the track's name. Otherwise the bone is searched by name, and a track without one
        // is skipped.
        if (bone < 0 || size_t(bone) >= bones.size() || bones[size_t(bone)].name != track.bone) {
            const auto found = std::find_if(bones.begin(), bones.end(), [&](const Bone& b) { return b.name == track.bone; });
            bone = found == bones.end() ? NO_BONE : int(found - bones.begin());
            if (bone == NO_BONE) continue;
        }
        // `by_bone` scales the share for single bones: a share of 0.5 and an entry of 0.4 give a
        // weight of 0.2. Null leaves the share as it is.
        const float weight = by_bone ? share * by_bone[bone] : share;
        if (weight <= 0 || track.values.empty()) continue;
        const Vec4 v = track.at(time);
        Votes& to = votes[size_t(bone)];
        if (track.kind == Track::ROTATION) {
            // A quaternion and its negative are the same turn, but added up they would cancel out.
            // A negative dot product with the sum so far shows that this one lies on the far side,
            // so it is subtracted. `turned` still grows by the positive weight, as it only tells
            // whether there was a vote.
            const bool far_side = to.rotation.x * v.x + to.rotation.y * v.y + to.rotation.z * v.z + to.rotation.w * v.w < 0;
            const float k = far_side ? -weight : weight;      // a turn has two names: take the nearer one
            to.rotation = {to.rotation.x + v.x * k, to.rotation.y + v.y * k, to.rotation.z + v.z * k, to.rotation.w + v.w * k};
            to.turned += weight;
        } else if (track.kind == Track::POSITION) {
            to.position += Vec3{v.x, v.y, v.z} * weight;
            to.placed += weight;
        } else {
            to.scale += Vec3{v.x, v.y, v.z} * weight;
            to.sized += weight;
        }
    }
}

// The clock of one clip that is played.
struct Playing {
    float time = 0;                              // s on its own timeline
    bool sought = false;                         // just put there

    void restart() {
        // A seek followed by a start keeps the sought time. The mark lasts until the next run,
        // after which a restart goes back to 0 again.
        if (!sought) time = 0;
    }
    // `length` above 0 stretches the clip, and `time` then counts on the stretched timeline: with
    // a clip of 2 s and a length of 1, time 0.5 reads the clip at 1 s. A clip that is missing
    // leaves its clock standing.
    void run(const Clip* clip, float length, bool loops, float dt, float share, const float* by_bone, Mix& mix) {
        sought = false;
        if (!clip) return;
        const float whole = length > 0 ? length : clip->length;
        time += dt;
        // Rounding down wraps in both directions: with a round of 1 s, 2.3 becomes 0.3 and -0.2
        // becomes 0.8. A clip that does not loop stops at its ends.
        if (loops && whole > 0) time -= std::floor(time / whole) * whole;
        else time = std::clamp(time, 0.0f, whole);
        if (share > 0) mix.add(*clip, length > 0 ? time / length * clip->length : time, share, by_bone);
    }
};

// A part that works. `share` is its part in the whole; 0: only its clocks move.
struct Work : Mixer::Part {
    // Moves the clocks by `dt` and adds votes in one go. `by_bone` is null or has one factor for
    // each bone, and is passed on down the tree.
    virtual void run(float dt, float share, const float* by_bone, Mix& mix) = 0;
    virtual void restart() = 0;
    virtual float left(const Mix& mix) const = 0;            // s until it ends by itself
};

// Unchecked: the part must come from one of the building methods of Mixer, which make nothing but
// kinds of Work.
Work* work(Mixer::Part* part) { return static_cast<Work*>(part); }

struct ClipWork final : Work {
    Playing playing_;

    void run(float dt, float share, const float* by_bone, Mix& mix) override {
        const Clip* const found = mix.find(clip);
        playing_.run(found, 0, found && found->loops, dt, share, by_bone, mix);
    }
    void restart() override { playing_.restart(); }
    float left(const Mix& mix) const override {
        const Clip* const found = mix.find(clip);
        // A missing clip has 0 s left, so a shot that plays it starts to leave at its first
        // advance instead of hanging on forever.
        return !found ? 0 : found->loops ? ENDLESS : found->length - playing_.time;
    }
};

// Points on a line or in a plane, each with a clip of its own. In step, all gaits share one phase, so that left feet
// meet left feet however long each clip is. What stands at the origin is no gait: an idle keeps its own time.
struct PointsWork : Work {
    bool in_step = false;
    float phase = 0;                             // 0 to 1
    std::vector<Playing> clocks;
    std::vector<float> weights;

    virtual void weigh() = 0;                    // fills `weights`, all 0 before

    float round_of_gait(const Mixer::Point& point, const Clip* clip) const {      // s; 0: no gait
        // A gait takes the length given with its point, or else that of its clip if this loops. A
        // clip that plays once and has no length given keeps its own clock even in step.
        if (!in_step || !clip || point.at == Vec2{}) return 0;
        return point.length > 0 ? point.length : clip->loops ? clip->length : 0;
    }
    // The common phase moves at the weighted mean of rounds a second. A walk of 1 s and a run of
    // 0.5 s at equal weight make 1 and 2 rounds, so 1.5 together. TRACE stands in for a weight of
    // 0, so that the phase goes on while an idle has all the weight and there would be nothing to
    // divide by.
    void move_phase(float dt, const std::vector<const Clip*>& clips) {
        float rounds = 0, moving = 0;            // a second; weight
        for (size_t i = 0; i < points.size(); ++i) {
            const float lasts = round_of_gait(points[i], clips[i]), weight = std::max(weights[i], TRACE);
            if (lasts <= 0) continue;
            rounds += weight / lasts;
            moving += weight;
        }
        if (moving > 0) phase += dt * rounds / moving;
        phase -= std::floor(phase);
    }
    // The order matters: the weights decide how fast the phase moves, and the phase then sets the
    // clocks of the gaits. Points may have been added or taken away since the last advance, so the
    // lists are fitted first.
    void run(float dt, float share, const float* by_bone, Mix& mix) override {
        clocks.resize(points.size());
        weights.assign(points.size(), 0);
        if (!points.empty()) weigh();
        static std::vector<const Clip*> clips;
        clips.clear();
        for (const Mixer::Point& point : points) clips.push_back(mix.find(point.clip));
        move_phase(dt, clips);
        for (size_t i = 0; i < points.size(); ++i) {
            if (weights[i] <= 0 && !in_step) continue;
            const float gait = round_of_gait(points[i], clips[i]);
            // The phase has already moved by `dt`, so a gait's clock is set from it and then run
            // with 0; otherwise it would move twice. Phase 0.25 of a round of 2 s is 0.5 s.
            if (gait > 0) clocks[i].time = phase * gait;
            clocks[i].run(clips[i], points[i].length, points[i].length > 0 || (clips[i] && clips[i]->loops), gait > 0 ? 0 : dt,
                          share * weights[i], by_bone, mix);
        }
    }
    void restart() override {
        phase = 0;
        for (Playing& clock : clocks) clock.restart();
    }
    // Such a part never ends by itself, so a shot that plays it lasts until it is faded or cut.
    float left(const Mix&) const override { return ENDLESS; }
};

struct RowWork final : PointsWork {
    // Finds the nearest point at or below the place and the nearest above it, so the points may
    // come in any order. Between points at 1 and 3, a place of 1.5 gives the upper one 0.25 and
    // the lower one 0.75.
    void weigh() override {
        int below = -1, above = -1;
        for (int i = 0; i < int(points.size()); ++i) {
            const float x = points[size_t(i)].at.x;
            if (x <= at.x && (below < 0 || x > points[size_t(below)].at.x)) below = i;
            if (x > at.x && (above < 0 || x < points[size_t(above)].at.x)) above = i;
        }
        if (below < 0 || above < 0) {
            // Beyond an end one of the two is still -1, so the larger index is the point that was
            // found, and it takes the whole weight.
            weights[size_t(std::max(below, above))] = 1;
            return;
        }
        // `from` is at most the place and `to` is above it, so the difference is never 0.
        const float from = points[size_t(below)].at.x, to = points[size_t(above)].at.x;
        weights[size_t(above)] = (at.x - from) / (to - from);
        weights[size_t(below)] = 1 - weights[size_t(above)];
    }
};

struct FieldWork final : PointsWork {
    using Triangle = std::array<size_t, 3>;
    std::vector<Vec2> placed;                    // where the points were when the triangles were made
    std::vector<Triangle> triangles;

    std::vector<Vec2> corners(const Triangle& t) const { return {points[t[0]].at, points[t[1]].at, points[t[2]].at}; }

    // All triangles whose circle holds no other point. Of four points on one circle only one pair is taken.
    void find_triangles() {
        // Tries each set of three points against all the others, which grows with the fourth power
        // of their number. That suits a handful of points, and is done again only when they have
        // moved.
        triangles.clear();
        for (size_t a = 0; a < placed.size(); ++a)
            for (size_t b = a + 1; b < placed.size(); ++b)
                for (size_t c = b + 1; c < placed.size(); ++c) {
                    const Vec2 p = placed[a], q = placed[b] - p, r = placed[c] - p;
                    // Near 0 the three points lie in one line and have no circle.
                    const float twice = 2 * (q.x * r.y - q.y * r.x);
                    if (std::abs(twice) < 1e-6f) continue;
                    // The centre of the circle through the three points, seen from `p`. For q =
                    // (2, 0) and r = (0, 2), `twice` is 8 and the centre (1, 1).
                    const Vec2 middle = Vec2{r.y * dot(q, q) - q.y * dot(r, r), q.x * dot(r, r) - r.x * dot(q, q)} / twice;
                    const float radius = length(middle);
                    const bool free = std::none_of(placed.begin(), placed.end(), [&](Vec2 other) {
                        // The slightly smaller radius keeps the triangle's own corners, and others
                        // on the same circle, from counting as inside through rounding.
                        return length(other - p - middle) < radius * 0.9999f;
                    });
                    const Triangle found{a, b, c};
                    const auto covers = [&](const Triangle& t) { return !common_area(corners(t), corners(found)).empty(); };
                    if (free && std::none_of(triangles.begin(), triangles.end(), covers)) triangles.push_back(found);
                }
    }

    // The place itself inside the triangles, otherwise the nearest place on their edges.
    void weigh() override {
        const auto stands = [](const Mixer::Point& point, Vec2 was) { return point.at == was; };
        // Compares number and places with those of the last time, so points may be moved while the
        // mixer runs and the triangles follow.
        if (!std::equal(points.begin(), points.end(), placed.begin(), placed.end(), stands)) {
            placed.clear();
            for (const Mixer::Point& point : points) placed.push_back(point.at);
            find_triangles();
        }
        float nearest = ENDLESS;
        // Puts the weight on the nearest place of one edge if that beats the edges before, and
        // wipes what they had written. With a single point `a` and `b` are the same: `k` is 0, and
        // adding it instead of setting it keeps the weight of 1.
        const auto on_edge = [&](size_t a, size_t b) {
            const Vec2 from = placed[a], way = placed[b] - from;
            const float size = dot(way, way), k = size > 0 ? std::clamp(dot(at - from, way) / size, 0.0f, 1.0f) : 0;
            const float far = length(at - from - way * k);
            if (far >= nearest) return;
            nearest = far;
            std::fill(weights.begin(), weights.end(), 0.0f);
            weights[a] = 1 - k;
            weights[b] += k;
        };
        for (const Triangle& t : triangles) {
            const Vec2 a = placed[t[0]], b = placed[t[1]] - a, c = placed[t[2]] - a, p = at - a;
            // `u` and `v` are the shares of the second and third corner; the first gets the rest.
            // In (0, 0), (2, 0), (0, 2) the place (0.5, 1) gives u = 0.25, v = 0.5 and a rest of
            // 0.25. Either winding works, as the sign of `whole` cancels out, and it is not 0
            // because flat triangles were left out.
            const float whole = b.x * c.y - b.y * c.x, u = (p.x * c.y - p.y * c.x) / whole, v = (b.x * p.y - b.y * p.x) / whole;
            if (u >= 0 && v >= 0 && u + v <= 1) {
                // Edges of earlier triangles may have left weights behind.
                std::fill(weights.begin(), weights.end(), 0.0f);
                weights[t[0]] = 1 - u - v, weights[t[1]] = u, weights[t[2]] = v;
                return;
            }
            on_edge(t[0], t[1]), on_edge(t[1], t[2]), on_edge(t[2], t[0]);
        }
        if (triangles.empty())                   // all in one line
            for (size_t i = 0; i < placed.size(); ++i) on_edge(i, (i + 1) % placed.size());
    }
};

struct PaceWork final : Work {
    Work* in = nullptr;

    void run(float dt, float share, const float* by_bone, Mix& mix) override { in->run(dt * rate, share, by_bone, mix); }
    void restart() override { in->restart(); }
    // At double rate 3 s of the input are over in 1.5 s. At a rate of 0 or below the end is never
    // reached.
    float left(const Mix& mix) const override { return rate > 0 ? in->left(mix) / rate : ENDLESS; }
};

struct BlendWork final : Work {
    Work *a = nullptr, *b = nullptr;
    bool in_step = false;
    std::vector<std::string> only;               // bones that b may touch; none: all
    const void* masked_for = nullptr;
    std::vector<uint8_t> mask;
    std::vector<float> for_a, for_b;

    void run(float dt, float share, const float* by_bone, Mix& mix) override {
        const float k = std::clamp(amount, 0.0f, 1.0f);
        // Without a list of bones the share is simply split: 0.5 with an amount of 0.25 gives `a`
        // 0.375 and `b` 0.125. An input whose part is 0 is run only in step, to move its clocks.
        if (only.empty()) {
            if (k < 1 || in_step) a->run(dt, share * (1 - k), by_bone, mix);
            if (k > 0 || in_step) b->run(dt, share * k, by_bone, mix);
            return;
        }
        if (k <= 0) {
            a->run(dt, share, by_bone, mix);
            if (in_step) b->run(dt, 0, by_bone, mix);
            return;
        }
        // With a list `a` runs even at an amount of 1, because the other bones are all its own.
        // `b` is held just below 1: on a bone for which it has no track, the trace left to `a` is
        // then the sole vote and counts in full.
        split(by_bone, std::min(k, 1 - TRACE), mix.bones);
        a->run(dt, share, for_a.data(), mix);
        b->run(dt, share, for_b.data(), mix);
    }
    void split(const float* by_bone, float k, const std::vector<Bone>& bones) {
        // The mask is made from names once and kept for this list of bones. The exchange stands
        // first so that the new list is noted in either case.
        if (std::exchange(masked_for, &bones) != &bones || mask.size() != bones.size()) {
            mask.clear();
            for (const Bone& bone : bones) mask.push_back(std::find(only.begin(), only.end(), bone.name) != only.end());
            for_a.resize(bones.size());
            for_b.resize(bones.size());
        }
        for (size_t i = 0; i < bones.size(); ++i) {
            const float own = by_bone ? by_bone[i] : 1;
            for_b[i] = mask[i] ? own * k : 0;
            // Both factors add up to what came from above, so nested blends keep the total weight
            // of each bone.
            for_a[i] = own - for_b[i];
        }
    }
    void restart() override { a->restart(), b->restart(); }
    float left(const Mix& mix) const override { return std::max(a->left(mix), b->left(mix)); }
};

struct ShotWork final : Work {
    Work *under = nullptr, *over = nullptr;
    float level = 0;                             // how far it is faded in
    bool leaving = false;

    void run(float dt, float share, const float* by_bone, Mix& mix) override {
        if (playing) {
            // Starts to leave early enough for the fade to end with the clip: 2 s with a
            // `fade_out` of 0.5 begins to go at 1.5 s. `dt` is taken off because `over` has not
            // been run yet in this advance.
            if (over->left(mix) - dt <= fade_out) leaving = true;
            const float lasts = leaving ? fade_out : fade_in;
            // `level` moves in a straight line; a fade of 0 s jumps to its end, which also avoids
            // dividing by 0.
            level = lasts > 0 ? approach(level, leaving ? 0.0f : 1.0f, dt / lasts) : leaving ? 0.0f : 1.0f;
            if (leaving && level <= 0) playing = false;
        }
        const float k = playing ? std::min(smoothstep(0, 1, level), 1 - TRACE) : 0;
        // What lies below runs throughout, so its clocks have not stood still when the shot is
        // gone.
        under->run(dt, share * (1 - k), by_bone, mix);
        if (playing) over->run(dt, share * k, by_bone, mix);
    }
    // Restarting the tree does not start the shot again; that is left to fire().
    void restart() override { under->restart(); }
    float left(const Mix& mix) const override { return under->left(mix); }
};

// The levels add up to 1 and the chosen one rises in a straight line, while the others shrink in
// proportion. A new choice in the middle of a fade therefore goes on from the present mixture
// without a jump in the weights.
struct ChoiceWork final : Work {
    std::vector<Work*> in;
    std::vector<float> levels;
    size_t chosen = 0;
    float lasts = 0;                             // s of the fade

    void run(float dt, float share, const float* by_bone, Mix& mix) override {
        const float before = levels[chosen], now = lasts > 0 ? std::min(before + dt / lasts, 1.0f) : 1;
        // Scales the rest from 1 - before to 1 - now. Over 0.2 s with steps of 0.05, the chosen
        // one goes 0, 0.25, 0.5 and a single other 1, 0.75, 0.5. The loop also touches the chosen
        // level, which is why that is set afterwards.
        for (float& level : levels) level *= before < 1 ? (1 - now) / (1 - before) : 0;
        levels[chosen] = now;
        for (size_t i = 0; i < in.size(); ++i)
            if (levels[i] > 0) in[i]->run(dt, share * levels[i], by_bone, mix);
    }
    void restart() override { in[chosen]->restart(); }
    float left(const Mix& mix) const override { return in[chosen]->left(mix); }
};

// The list owns the part. Each part has its own place on the heap, so the returned pointer stays
// good while the list grows.
template <class Kind> Kind* add_part(std::vector<std::unique_ptr<Mixer::Part>>& parts, std::string_view name) {
    auto made = std::make_unique<Kind>();
    Kind* const part = made.get();
    part->name = name;
    parts.push_back(std::move(made));
    return part;
}

}  // namespace

Mixer::Part* Mixer::clip(std::string_view name, std::string_view clip) {
    auto* const part = add_part<ClipWork>(_parts, name);
    part->clip = clip;
    return part;
}

Mixer::Part* Mixer::row(std::string_view name, std::vector<Point> points, bool in_step) {
    auto* const part = add_part<RowWork>(_parts, name);
    part->points = std::move(points);
    part->in_step = in_step;
    return part;
}

Mixer::Part* Mixer::field(std::string_view name, std::vector<Point> points, bool in_step) {
    auto* const part = add_part<FieldWork>(_parts, name);
    part->points = std::move(points);
    part->in_step = in_step;
    return part;
}

// An input should hang in one place of the tree: a part runs whenever the one above it does, so
// under two of them its clocks would move twice in one advance.
Mixer::Part* Mixer::pace(std::string_view name, Part* in) {
    auto* const part = add_part<PaceWork>(_parts, name);
    part->in = work(in);
    return part;
}

Mixer::Part* Mixer::blend(std::string_view name, Part* a, Part* b, bool in_step, std::vector<std::string> bones) {
    auto* const part = add_part<BlendWork>(_parts, name);
    part->a = work(a);
    part->b = work(b);
    part->in_step = in_step;
    part->only = std::move(bones);
    return part;
}

Mixer::Part* Mixer::shot(std::string_view name, Part* under, Part* over) {
    auto* const part = add_part<ShotWork>(_parts, name);
    part->under = work(under);
    part->over = work(over);
    return part;
}

Mixer::Part* Mixer::choice(std::string_view name, std::vector<Part*> in) {
    // The first input starts with the full level, so there has to be one.
    assert(!in.empty());
    auto* const part = add_part<ChoiceWork>(_parts, name);
    for (Part* one : in) part->in.push_back(work(one));
    part->levels.assign(in.size(), 0);
    part->levels[0] = 1;
    return part;
}

// Of parts with the same name the one made first is found.
Mixer::Part* Mixer::part(std::string_view name) const {
    for (const auto& part : _parts)
        if (part->name == name) return part.get();
    return nullptr;
}

void Mixer::output(Part* last) { _last = last; }

void Mixer::seek(Part* clip, float time) {
    // Parts that are not a single clip are left alone, and so is null. The mark set here lets the
    // time survive a fire() or choose() that follows before the next advance.
    if (auto* const part = dynamic_cast<ClipWork*>(clip)) part->playing_ = {time, true};
}

void Mixer::fire(Part* shot) {
    // As in fade(), cut() and choose(), the kind is not checked: the part must have been made by
    // the matching method.
    auto& part = static_cast<ShotWork&>(*shot);
    if (!part.playing) part.level = 0;           // fired again while it plays it fades on from where it is
    part.playing = true;
    part.leaving = false;
    part.over->restart();
}

void Mixer::fade(Part* shot) { static_cast<ShotWork&>(*shot).leaving = true; }

// Ends the shot without a fade; the next advance gives its whole share back to what lies below.
void Mixer::cut(Part* shot) {
    auto& part = static_cast<ShotWork&>(*shot);
    part.playing = false;
    part.level = 0;
}

void Mixer::choose(Part* choice, int in, float fade) {
    auto& part = static_cast<ChoiceWork&>(*choice);
    part.lasts = fade;
    // Choosing what is already chosen changes the length of the fade but does not start the input
    // anew.
    if (std::exchange(part.chosen, size_t(in)) != size_t(in)) part.in[part.chosen]->restart();
}

void Mixer::advance(float dt) {
    auto* const skeleton = dynamic_cast<Skeleton*>(parent());
    if (!active || !skeleton || !skeleton->bones || !_last) return;
    skeleton->_fit();
    if (skeleton->_unmixed && skeleton->_unmixed.get() != this) skeleton->_come_up();
    if (!skeleton->_behind) return _lay_out(dt);
    // While the skeleton is marked as behind, the tree runs without votes, so clocks, phases and
    // fades go on but no pose is written. The skeleton remembers which mixer left its pose
    // unwritten.
    Mix clocks{*skeleton->bones, skeleton->clips.get(), {}};
    work(_last)->run(dt, 1, nullptr, clocks);
    skeleton->_unmixed = this;
}

void Mixer::_lay_out(float dt) {
    auto* const skeleton = static_cast<Skeleton*>(parent());
    if (!skeleton || !_last) return;

    static std::vector<Votes> votes;             // its memory is kept from one body to the next
    // Clears the votes of the body before. The list is moved into the mix and back again below,
    // which carries its memory along.
    votes.assign(skeleton->bones->size(), {});
    Mix mix{*skeleton->bones, skeleton->clips.get(), std::move(votes)};
    work(_last)->run(dt, 1, nullptr, mix);

    for (size_t i = 0; i < mix.votes.size(); ++i) {
        const Votes& v = mix.votes[i];
        BonePose& pose = skeleton->_base[i];     // where no clip has a say, the bone keeps what it has
        // Dividing by the weight that arrived fills in for clips that had no say: a lone vote of
        // 0.3 counts in full. The rotation needs no division, as bringing it to length 1 does the
        // same.
        if (v.placed > 0) pose.position = v.position / v.placed;
        if (v.turned > 0) pose.rotation = unit(v.rotation);
        if (v.sized > 0) pose.scale = v.scale / v.sized;
    }
    votes = std::move(mix.votes);
    skeleton->_base_changed();
}

void Mixer::_enlist() {
    Node::_enlist();
    mixers.push_back(this);
}

void Mixer::_delist() {
    std::erase(mixers, this);
    Node::_delist();
}

void frame::pose(float dt) {
    for (size_t i = 0; i < mixers.size(); ++i)
        if (mixers[i]->active && !mixers[i]->by_hand && mixers[i]->runs_now()) mixers[i]->advance(dt);
    // Comes after the loop, when the mixers due in this frame have had their turn.
    pass_poses(dt);
}
