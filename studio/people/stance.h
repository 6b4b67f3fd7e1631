#pragma once
#include "studio/people/rig.h"

#include <functional>

enum Side { LEFT, RIGHT };

// A pose as an animator says it: where hips, hands and feet are and how trunk and head lean. The limbs follow.
// Angles are degrees: x forward, y to the left, z to the right side. All numbers are floats, so that two stances blend.
struct Stance {
    Vec3 hips{0, 0.945f, 0};
    Vec3 lean, chest, head;              // of the hips; of the chest against the hips; of the head
    float looks = 1;                     // 1: `head` counts from straight ahead, whatever the chest does; 0: from the chest

    // Wrist, in metres, as if the body stood upright: hands move along with the chest. `rests` 1: with the ground instead.
    struct Arm {
        Vec3 hand, fingers{0, -1, 0.1f}, palm, elbow;    // place; where fingers, palm and elbow point
        float fist = 0.25f, index = 0;                   // 1 closed; 1 index finger stretched
        float rests = 0, shrug = 0;                      // shrug: collar bone up, degrees
    } arm[2];

    // Ankle of a flat foot. It rolls over its heel (pitch > 0, toes up) or ball (< 0). `flies` 1: moves along with the hips.
    struct Leg {
        Vec3 foot, knee;                                 // where the knee points
        float pitch = 0, yaw = 0, flies = 0;
        float kicks = 0;                                 // 1: the foot goes on from the shin; pitch counts from there
    } leg[2];

    Stance();                                            // standing at ease
};

inline constexpr float ANKLE = 0.09f;                    // m: height of the ankle of a flat foot

Stance blend(const Stance& a, const Stance& b, float k);
Stance mirrored(const Stance& stance);                   // left is right
Vec3 shoulder_of(const Stance& stance, Side side);       // the joint, in the body's space
Pose pose_of(const Stance& stance);
void rest_hand(Stance& stance, Side side);               // the same pose, its hand counted from the ground: before it props the body

// Whoever lies or falls lies on the floor, not in it: lifts hips, knees, elbows, hands and feet that would sink.
void keep_above_floor(Stance& stance);

// A motion: stances at their times. Whatever the times, parts come to rest where they turn back and never overshoot.
class Motion {
public:
    // The next key, a change of the last one:  punch.key(0.38f, [](Stance& s) { s.arm[RIGHT].hand = {0, 1.45f, 0.6f}; });
    Motion& key(float time, const std::function<void(Stance&)>& change = {});
    Motion& key(float time, const Stance& stance, const std::function<void(Stance&)>& change = {});
    Motion& back(float time, int key = 0);               // the stance of an earlier key again
    Motion& hits();                                      // the last key is reached at full speed: floors, chins
    Stance at(float time) const;
    float length() const { return _keys.empty() ? 0 : _keys.back().time; }

    bool loops = false;                                  // the last key is the first one
    float lag = 0;                                       // s: chest, then head and hands follow the hips that much later
    std::function<void(Stance&, float time)> alive;      // breath, sway: what is added at every moment

private:
    // From key to key hands turn on the shortest way, and swing around the shoulder rather than through it.
    struct Moment { Stance stance; Quat hands[2]; float reach[2]; };
    struct Key { float time; Moment moment; bool hits = false; };
    std::vector<Key> _keys;
    Stance _sample(float time) const;
};

// Thirty poses a second as a clip; `stance` is asked for each moment. A loop ends exactly as it began.
Clip clip_of(const std::string& name, float length, bool loops, const std::function<Stance(float time)>& stance);
Clip clip_of(const std::string& name, const Motion& motion);
