/*
 * Turns a named bout into one image: two figures face each other, the blows play on a clock of
 * 1/60 s, and at chosen ticks both freeze while they are drawn from two sides and pasted into the
 * sheet. A table of strikes gives the timing of blow and answer, and both the list of names and
 * the bout itself are read from it. The times of the landings are worked out before the first
 * blow, because the choice of pictures, the report of the distance and the other man's answer all
 * hang on the same ticks.
 */
#include "diagnostics/sheet.h"

#include "characters/humanoid.h"
#include "diagnostics/yard.h"
#include "pose/pose_mod.h"

#include "platform/body.h"
#include "platform/print.h"
#include "platform/run.h"
#include "platform/scene.h"
#include "platform/view.h"

#include <algorithm>

// Blows at somebody who stands there and answers, at half speed: from the side, and below it from above.
//   tolvgame --headless --film=60 --sheet='fight_*' --outdir=shots      --apart=1.1 metres between them, --frames=14 pictures
// A red line marks the picture in which the blow lands.

namespace {

constexpr float DT = 1 / 60.0f;
constexpr float KNUCKLES = 0.04f, ANKLE = 0.08f;         // m: from the bone to what touches

// Times count along the clip, so they are divided by `rate` to get real seconds: the jab lands
// (0.42 - 0.12) / 1.25 = 0.24 s after it begins. In a chain the next blow begins at `cancel`; the
// last one runs to `end`. The rows below are filled by position and keep start < hit < cancel <
// end.
struct Strike {
    const char *clip, *limb;                     // limb: the bone that meets the other man
    float start, hit, cancel, end, rate;         // s of the clip, as the moves of the player have them
    const char* answer;
    float from, answer_rate, thrown;             // of the other man's clip; m/s that he is driven back
};
constexpr Strike JAB{"mx_jab", "LeftHandMiddle1", 0.12f, 0.42f, 0.52f, 0.62f, 1.25f, "mx_hit_face", 0.05f, 1.45f, 3.2f},
    CROSS{"mx_punch", "RightHandMiddle1", 0.16f, 0.38f, 0.50f, 0.62f, 1.2f, "mx_hit_face", 0.05f, 1.45f, 3.5f},
    HOOK{"mx_hook", "LeftHandMiddle1", 0.10f, 0.48f, 0.66f, 1.00f, 1.15f, "mx_hit_head", 0.10f, 1.3f, 4.9f},
    ELBOW{"mx_elbow", "RightForeArm", 0.25f, 0.57f, 0.72f, 1.10f, 1.25f, "mx_hit_head", 0.10f, 1.3f, 4.6f},
    HEADBUTT{"mx_headbutt", "Head", 0.50f, 0.90f, 1.05f, 1.40f, 1.2f, "mx_hit_face", 0.05f, 1.3f, 4.8f},
    HURRICANE{"mx_hurricane_kick", "RightFoot", 0.30f, 0.93f, 1.15f, 1.60f, 1.3f, "x_knockdown_back", 0, 1.15f, 3.5f},
    FLIP_KICK{"x_flip_kick_mx", "RightFoot", 0.35f, 1.03f, 1.35f, 1.95f, 1.3f, "x_knockdown_back", 0, 1.15f, 3.5f},
    SWEEP{"x_sweep", "RightFoot", 0.20f, 0.90f, 1.10f, 1.60f, 1.4f, "mx_sweep_fall", 0, 1.3f, 1.0f},
    UPPERCUT{"mx_uppercut", "RightHandMiddle1", 0.60f, 0.97f, 1.08f, 1.33f, 1.2f, "x_hit_uppercut", 0, 1, 0.6f},
    SIDE_KICK{"mx_side_kick", "RightFoot", 0.25f, 0.73f, 0.90f, 1.50f, 1.3f, "x_knockdown_back", 0, 1.15f, 3.5f},
    ROUNDHOUSE{"mx_roundhouse", "RightFoot", 0.30f, 0.87f, 1.05f, 1.70f, 1.3f, "x_knockdown_back", 0, 1.15f, 3.5f};

// One blow, or a chain in which each blow cuts short the one before.
struct Fight { const char* name; std::vector<Strike> strikes; };
const std::vector<Fight>& bouts() {
    // Lives as long as the program, so a bout can keep a reference to its entry across its waits.
    static const std::vector<Fight> list{
        {"fight_jab", {JAB}}, {"fight_cross", {CROSS}}, {"fight_hook", {HOOK}}, {"fight_uppercut", {UPPERCUT}},
        {"fight_side_kick", {SIDE_KICK}}, {"fight_roundhouse", {ROUNDHOUSE}}, {"fight_hurricane", {HURRICANE}},
        {"fight_headbutt", {HEADBUTT}}, {"fight_flip_kick", {FLIP_KICK}}, {"fight_sweep", {SWEEP}},
        {"fight_light", {JAB, CROSS, HOOK, ROUNDHOUSE}}, {"fight_heavy", {ELBOW, UPPERCUT, SIDE_KICK}}};
    return list;
}

}  // namespace

std::vector<std::string> Sheet::fights() {
    std::vector<std::string> names;
    for (const Fight& fight : bouts()) names.push_back(fight.name);
    return names;
}

// The name must be one that fights() lists. It is taken by value because the task goes on after
// the caller's string may be gone.
Task Sheet::_fight(std::string name) {
    const Fight& fight = *std::find_if(bouts().begin(), bouts().end(), [&](const Fight& one) { return one.name == name; });
    const float apart = std::stof(run::option("--apart=").value_or("1.05"));
    // At least 2, since the spacing of the pictures divides by one less than their number. Text
    // that is no number reads as 0 and so gives 2 as well.
    const int pictures = std::clamp(std::atoi(run::option("--frames=").value_or("12").c_str()), 2, 40);
    Node* const ring = add("Ring");
    Body* const floor = ring->add<Body>();
    floor->moves = Body::NEVER;
    floor->add_shape("", Solid::box({200, 1, 200}), {0, -0.5f, 0});
    const auto man = [&](const char* kind, float at, float heading) {
        Node* const owner = ring->add();
        owner->position.z = at, owner->rotation.y = heading;
        Humanoid* const body = owner->add<Humanoid>()->setup(kind, {.seed = 4});
        body->set_weapon("none");
        return body;
    };
    Humanoid* const striker = man("tb_tolv", 0, 0);
    Humanoid* const other = man("tb_street", apart, PI);
    _yard->night(false);
    ring->visible = false;
    for (int k = 0; k < 40; ++k) co_await drawn();       // both stand at ease

    // When each strike begins, and when the pictures are taken: each blow's landing is one of them.
    std::vector<float> begins{0};
    // In fight_light the jab is cut short at (0.52 - 0.12) / 1.25 = 0.32 s. The cross begins there
    // and lands (0.38 - 0.16) / 1.2 = 0.18 s later, at about 0.50 s.
    for (size_t i = 1; i < fight.strikes.size(); ++i)
        begins.push_back(begins.back() + (fight.strikes[i - 1].cancel - fight.strikes[i - 1].start) / fight.strikes[i - 1].rate);
    const auto lands = [&](size_t i) { return begins[i] + (fight.strikes[i].hit - fight.strikes[i].start) / fight.strikes[i].rate; };
    const Strike& last = fight.strikes.back();
    const float whole = begins.back() + (last.end - last.start) / last.rate + 0.10f, every = whole / float(pictures - 1);
    std::vector<int> ticks, marks;
    for (int k = 0; k < pictures; ++k) ticks.push_back(int(std::lround(float(k) * every / DT)));
    for (size_t i = 0; i < fight.strikes.size(); ++i) {
        // The first tick at or after the landing; the 0.001 keeps a rounding error from adding a
        // tick. The picture nearest to it is moved there. With 12 pictures the jab lands at 14.4
        // ticks, so at 15, and the picture planned for tick 14 is taken at 15 instead.
        const int at = int(std::ceil(lands(i) / DT - 0.001f));
        *std::min_element(ticks.begin(), ticks.end(), [&](int a, int b) { return std::abs(a - at) < std::abs(b - at); }) = at;
        marks.push_back(at);
    }
    Image sheet;
    float thrown = 0;
    // `next` counts the blows begun, `hits` those landed, so a blow is on its way while `next` is
    // greater. In that time, from the second blow on, the striker closes the gap at the speed that
    // brings him there as it lands, at most 3.5 m/s: 0.3 m with 0.1 s left makes 3 m/s.
    size_t next = 0, hits = 0;
    for (int tick = 0, picture = 0; picture < pictures; ++tick) {
        const float k = float(tick) * DT;
        if (next < begins.size() && k >= begins[next] - 0.001f) {
            const Strike& s = fight.strikes[next++];
            striker->action(s.clip, s.start, s.rate, s.end, 0.06f);
            striker->pose->acro_on = true;               // the clip alone has a say
        }
        // He follows whom he drives back, as far as his next blow reaches.
        if (next > hits && next > 1)
            if (const float gap = other->parent()->position.z - striker->parent()->position.z - apart, left = lands(hits) - k; gap > 0)
                striker->parent()->position.z += std::min(gap / std::max(left, DT), 3.5f) * DT;
        if (hits < marks.size() && tick == marks[hits]) {
            const Strike& s = fight.strikes[hits++];
            const bool kick = std::string_view(s.limb).ends_with("Foot");
            const Vec3 limb = striker->bone_pos(s.limb);
            // Both ends of the sweep are the limb itself, so it asks how far he is from where the
            // limb is now. The bone lies inside the fist or foot, hence the deduction: a fist with
            // d = 0.05 stops 10 mm short, and one with 0.03 gives -10, which means that it has
            // sunk in.
            const BoneHit met = other->sweep_hit(limb, limb, 2);
            say("%s: %s ends %.0f mm before the %s", name.c_str(), s.clip, double(met.d - (kick ? ANKLE : KNUCKLES)) * 1000, met.zone.c_str());
            other->action(s.answer, s.from, s.answer_rate, -1, 0.04f);
            other->pose->acro_on = std::string_view(s.answer).starts_with("x_knock");
            thrown = s.thrown;
        }
        if (striker->act_t < 0) striker->pose->acro_on = false;
        if (tick == ticks[size_t(picture)]) {
            ring->visible = true;
            // Each view takes a drawn frame of its own, during which `tick` stands still. If the
            // clips ran on, the two views would show different moments and the blows would get
            // ahead of the planned ticks.
            for (Humanoid* body : {striker, other}) body->time_k = 0;    // they hold still for both views
            // Halfway between the two, but no more than 0.75 m from the striker: a man who is
            // driven far off leaves the picture rather than pulling the striker out of it.
            const float middle = striker->parent()->position.z + std::min(other->parent()->position.z - striker->parent()->position.z, 1.5f) / 2;
            for (const int row : {0, 1}) {
                const Box box = row ? Box{{-0.7f, 0.9f, middle - 1.1f}, {1.4f, 0.8f, 2.2f}} : Box{{-0.5f, 0, middle - 1.1f}, {1, 2, 2.2f}};
                _yard->frame(box, -PI / 2, row ? 1.5f : 0.06f, 1);
                co_await drawn();
                const Image seen = view::picture();
                const int wide = seen.height() * 5 / 9, high[] = {wide * 9 / 10, wide * 62 / 100};
                // The cut has the proportions of its cell, so that shrinking doesn't distort it.
                // From a view 720 high the cells are 400 wide and 360 or 248 high; the view from
                // above is cut 1044 wide and 647 high.
                const float width = float(seen.height()) * (row ? 1.45f : 1.12f), height = width * float(high[row]) / float(wide);
                const Image small = seen.cut({{(float(seen.width()) - width) / 2, (float(seen.height()) - height) / 2}, {width, height}}).resized(wide, high[row]);
                const int columns = std::min(pictures, 7), tall = high[0] + high[1] + 6;
                // Made at the first picture, when the size of a view is known. The rows are
                // rounded up: 12 pictures in 7 columns need (12 + 6) / 7 = 2.
                if (!sheet.width()) sheet = Image(wide * columns, tall * ((pictures + columns - 1) / columns), {0.1f, 0.1f, 0.1f});
                const int x = picture % columns * wide, y = picture / columns * tall;
                sheet.put(small, x, y + row * high[0], false);
                if (row && std::find(marks.begin(), marks.end(), tick) != marks.end()) sheet.fill({{float(x), float(y)}, {float(wide), 6}}, {0.9f, 0.05f, 0.1f});
            }
            for (Humanoid* body : {striker, other}) body->time_k = 1;
            ring->visible = false;
            ++picture;
        }
        co_await drawn();
        other->parent()->position.z += thrown * DT;
        // He slows by 9 m/s², so the 3.2 m/s of a jab carry him about 0.6 m in a little over a
        // third of a second.
        thrown = std::max(0.0f, thrown - 9 * DT);
        other->parent()->position += level(other->take_root());
    }
    _save(sheet, name);
    ring->retire();
    co_await drawn();
}
