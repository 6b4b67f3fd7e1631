/*
 * Builds the clips of people who get up: from the face, from the back, slowly from the back, and
 * with a kip-up. Each Motion begins with a lying stance and ends on the feet, with the last pose
 * held for a moment. push_up() writes the rise from the face into a Motion at a given start and
 * pace, so one clip can hold it twice. The slow rise takes its poses from the finished keys of the
 * quick one, so `back` has to be complete before `slow` is built.
 */
#include "studio/people/clips.h"

namespace {

// From lying on the face: hands under the shoulders, a push, a knee, up. The hips rise where they lay, and the feet come
// under them, since nobody is carried along while he gets up.
void push_up(Motion& rise, float from, float pace) {
    // Turns times of the quick rise into times of the clip. With from = 1.9 and pace = 2.2, the
    // last key at 1.72 falls on 1.9 + 3.784 = 5.684 s.
    const auto at = [&](float time) { return from + time * pace; };
    // One place for the left foot, used when it steps forward and again in the final stance, so
    // that it doesn't slide while he straightens up.
    const auto steps = [](Stance& s) { s.leg[LEFT].foot = {0.125f, ANKLE, 0.130f}, s.leg[LEFT].yaw = 10; };
    rise.key(at(0), on_face(), [](Stance& s) { rest_hand(s, LEFT), rest_hand(s, RIGHT); });
    rise.key(at(0.30f), [](Stance& s) {    // palms down beside the chest
        s.head = {-18, 20, 0};
        // The 1 near the end is `rests`: the hand's directions then hold in the world and don't
        // turn with the chest, which keeps the palm flat on the ground while the body rises.
        s.arm[LEFT] = {{0.30f, 0.075f, 0.44f}, {0.1f, 0, 1}, {0, -1, 0}, {0.5f, 1, -0.6f}, 0.05f, 0, 1, 0};
        s.arm[RIGHT] = {{-0.30f, 0.075f, 0.44f}, {-0.1f, 0, 1}, {0, -1, 0}, {-0.5f, 1, -0.6f}, 0.05f, 0, 1, 0};
    });
    rise.key(at(0.66f), [](Stance& s) {    // on hands and knees
        s.hips = {0, 0.46f, -0.05f}, s.lean = {64, 0, 0}, s.chest = {4, 0, 0}, s.head = {-30, 0, 0};
        s.leg[LEFT] = {{0.120f, 0.410f, 0.120f}, {0.15f, 0, 1}, -60, 4, 1};
        s.leg[RIGHT] = {{-0.120f, 0.410f, 0.120f}, {-0.15f, 0, 1}, -60, -4, 1};
    });
    rise.key(at(1.02f), [&](Stance& s) {    // the left foot comes forward
        s.hips = {-0.02f, 0.55f, -0.04f}, s.lean = {40, 0, 0}, s.chest = {16, 0, 0}, s.head = {-10, 0, 0}, s.looks = 0.6f;
        // steps() has to follow the assignment, which leaves the foot at zero and the yaw at 0.
        s.leg[LEFT] = {{}, {0.3f, 0.2f, 1}, 0, 0, 0}, steps(s);
        s.leg[RIGHT] = {{-0.115f, 0.095f, -0.30f}, {-0.1f, -0.4f, 1}, -52, -6, 0};
        s.arm[LEFT] = {{0.22f, 0.98f, 0.26f}, {-0.3f, -0.6f, 0.7f}, {-0.3f, -0.8f, -0.4f}, {0.7f, 0, -1}, 0.3f, 0, 0, 0};
        // The right hand stays down as a prop and shifts a little, while the left one has already
        // let go.
        s.arm[RIGHT].hand.z = 0.40f;
    });
    rise.key(at(1.40f), [&](Stance& s) {
        s.hips = {0, 0.82f, 0.01f}, s.lean = {18, 0, 0}, s.chest = {14, 0, 0}, s.head = {0, 0, 0}, s.looks = 1;
        s.leg[RIGHT] = {{-0.120f, ANKLE, -0.080f}, {-0.15f, 0, 1}, -16, -8, 0};
        s.arm[LEFT] = Stance().arm[LEFT], s.arm[RIGHT] = Stance().arm[RIGHT];
    });
    // A fresh stance would put the feet in their usual places, so both get back the spots where
    // they already stand.
    rise.key(at(1.72f), Stance(), [&](Stance& s) { steps(s), s.leg[RIGHT].foot.z = -0.080f; });
}

}  // namespace

std::vector<Clip> rise_clips() {
    std::vector<Clip> clips;

    Motion front;    // twice: quick for brawls, slow for who was thrown about
    push_up(front, 0, 1);
    // Holds the standing pose for 0.1 s. The second rise begins lying down at 1.9 s, so the 0.08 s
    // between the two belong to neither.
    front.key(1.82f);
    push_up(front, 1.9f, 2.2f);
    front.key(5.9f);
    clips.push_back(clip_of("x_getup_front", front));

    Motion back;    // over the right hand: one foot far ahead, the other one tucked under the body
    back.key(0, on_back(), [](Stance& s) { rest_hand(s, RIGHT); });
    back.key(0.40f, [](Stance& s) {
        s.hips = {0, 0.140f, 0}, s.lean = {-52, 0, 6}, s.chest = {34, -8, 0}, s.head = {14, 0, 0}, s.looks = 0.3f;
        s.arm[RIGHT] = {{-0.34f, 0.075f, -0.36f}, {-0.5f, 0, -0.9f}, {0, -1, 0}, {-0.6f, 0.4f, -1}, 0.05f, 0, 1, 0};
        s.arm[LEFT] = {{0.26f, 1.10f, 0.36f}, {0, 0, 1}, {-0.5f, -1, 0}, {0.6f, -1, 0}, 0.3f, 0, 0, 0};
        s.leg[LEFT] = {{0.150f, ANKLE, 0.42f}, {0.25f, 1, 0.3f}, 0, 10, 0};
        s.leg[RIGHT] = {{-0.140f, ANKLE, 0.40f}, {-0.35f, 1, 0.3f}, 0, -16, 0};
    });
    // The hips climb from 0.14 to 0.34 as the right foot is drawn in from 0.40 to -0.06, under the
    // body. The right hand still bears on the ground.
    back.key(0.80f, [](Stance& s) {
        s.hips = {0, 0.34f, -0.03f}, s.lean = {6, 0, 6}, s.chest = {30, -6, 0}, s.head = {0, 0, 0}, s.looks = 0.8f;
        s.leg[LEFT] = {{0.150f, ANKLE, 0.20f}, {0.35f, 0.4f, 1}, 0, 14, 0};
        s.leg[RIGHT] = {{-0.135f, ANKLE, -0.06f}, {-0.4f, 0.2f, 1}, -36, -16, 0};
        s.arm[RIGHT].hand = {-0.36f, 0.075f, -0.26f};
    });
    back.key(1.25f, [](Stance& s) {
        s.hips = {0, 0.72f, 0.02f}, s.lean = {26, 0, 0}, s.chest = {18, 0, 0}, s.looks = 1;
        s.leg[LEFT].foot.z = 0.130f, s.leg[LEFT].knee = {0.2f, 0, 1};
        s.leg[RIGHT] = {{-0.130f, ANKLE, -0.060f}, {-0.2f, 0, 1}, -10, -12, 0};
        // Both arms are reset first; the reach forward on the next line would be lost the other
        // way round.
        s.arm[LEFT] = Stance().arm[LEFT], s.arm[RIGHT] = Stance().arm[RIGHT];
        s.arm[LEFT].hand.z = 0.20f, s.arm[RIGHT].hand.z = 0.16f;
    });
    back.key(1.68f, Stance(), [](Stance& s) { s.leg[LEFT].foot.z = 0.130f, s.leg[RIGHT].foot.z = -0.060f; });
    back.key(1.95f);
    clips.push_back(clip_of("x_getup_back", back));

    // The same rise at leisure, after falls that end on the back; it begins at 3.2 s.
    Motion slow;
    // Lies still until 3.2 s: the next key has no stance and no change, so it repeats this one.
    slow.key(0, on_back());
    slow.key(3.2f);
    // These are the times of the keys in `back` after its first; move one there and move it here.
    // Stretched by 1.6, they fall on 3.84, 4.48, 5.2 and 5.888 s, before the hold at 6.1.
    for (const float time : {0.40f, 0.80f, 1.25f, 1.68f})
        slow.key(3.2f + time * 1.6f, back.at(time));
    slow.key(6.1f);
    clips.push_back(clip_of("mx_getup", slow));

    // Legs up, a whip of the hips, and onto the feet.
    Motion kip;
    kip.key(0, on_back());
    kip.key(0.26f, [](Stance& s) {
        s.hips.z = -0.05f, s.lean.x = -108, s.chest.x = 22;
        for (int side : {LEFT, RIGHT}) {
            const float x = side == LEFT ? 1 : -1;
            s.leg[side] = {{x * 0.12f, 0.42f, 0.34f}, {x * 0.15f, 0.4f, 1}, -30, 0, 1};
            s.arm[side] = {{x * 0.42f, 1.46f, 0.24f}, {0, 0.8f, 0.3f}, {0, -0.3f, 0.8f}, {x, -0.5f, 0}, 0.2f, 0, 0, 0};
        }
    });
    kip.key(0.50f, [](Stance& s) {    // rolls onto the shoulders
        // The lean of -142 takes him past upright on his shoulders, which stores the swing that
        // the next key lets go.
        s.hips = {0, 0.46f, -0.16f}, s.lean = {-142, 0, 0}, s.chest = {34, 0, 0}, s.head = {30, 0, 0};
        for (int side : {LEFT, RIGHT}) {
            const float x = side == LEFT ? 1 : -1;
            s.leg[side] = {{x * 0.10f, 0.80f, 0.66f}, {x * 0.1f, 0.6f, 1}, -30, 0, 1};
            s.arm[side] = {{x * 0.27f, 1.67f, 0.02f}, {0, 0.1f, -1}, {0, 1, 0.1f}, {x * 0.5f, 0.2f, 1}, 0.1f, 0, 0, 0};
        }
    });
    // The whip: the hips turn back from -142 to -88 and the chest goes from 34 to -14 in 0.3 s,
    // while the feet are thrown down.
    kip.key(0.80f, [](Stance& s) { s.hips = {0, 0.66f, 0.10f}, s.lean.x = -88,
        s.chest.x = -14; for (Stance::Leg& leg : s.leg) leg.foot.y = 0.18f, leg.foot.z = -0.10f; });
    kip.key(1.08f, [](Stance& s) {
        s.hips = {0, 0.62f, 0.46f}, s.lean = {-30, 0, 0}, s.chest = {8, 0, 0}, s.looks = 0.6f, s.head = {};
        for (int side : {LEFT, RIGHT}) {
            const float x = side == LEFT ? 1 : -1;
            s.leg[side] = {{x * 0.15f, ANKLE, 0.56f}, {x * 0.3f, 0.3f, 1}, 0, x * 10, 0};
            s.arm[side].hand = {x * 0.30f, 1.20f, 0.34f}, s.arm[side].fingers = {0, 0, 1}, s.arm[side].palm = {-x, -0.3f, 0},
                s.arm[side].elbow = {x, -0.5f, -0.5f};
        }
    }).hits();
    // Hips and feet move by the same 0.52 m, so the guard keeps its shape and stands about where
    // he landed. The clip therefore ends that far ahead of where it began.
    kip.key(1.45f, guard(), [](Stance& s) { s.hips.z += 0.52f; for (Stance::Leg& leg : s.leg) leg.foot.z += 0.52f; }).key(2.03f);
    clips.push_back(clip_of("mx_kip_up", kip));
    return clips;
}
