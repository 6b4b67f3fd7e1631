#pragma once
#include "platform/body.h"
#include "platform/skeleton.h"

#include <set>

class Humanoid;

// A body without a will: eleven capsules on joints, thrown by whatever knocked the person over, and the skeleton follows
// them. It comes to rest and then costs nothing. Whoever lives gets up with hand_off().
//
//   if (Ragdoll* falls = Ragdoll::start(ped->hum, ped, car->velocity)) ...
//   ped->hum->action(falls->hand_off(), ...);
//
// What a joint can do is in ragdoll_joints.cpp.
class Ragdoll : public Node {
public:
    static constexpr int MAX_LIVE = 8;                     // then older ones are frozen
    static std::vector<Handle<Ragdoll>> live;              // oldest first

    // Null when it can't be: no rig, hidden, or limp already. `blend`: lets go of the playing clip limb by limb.
    static Ragdoll* start(Humanoid* body, Node* owner, Vec3 velocity, float spin = 3, bool blend = false);

    Vec3 vel() const;                                      // of the pelvis
    void freeze();                                         // keeps the pose, ends the physics
    void release();                                        // gives the body back to its clips
    std::string hand_off(float blend = 0.4f);              // the same, turned for the clip to get up with, which it tells
    std::string getup_clip() const;
    Vec3 front() const;                                    // out of the chest

    struct Window { std::string_view clip; float from, to; };
    static constexpr Window GETUP_WIN[] = {{"x_getup_back", 0, 1.95f}, {"x_getup_front", 1.9f, 5.9f}};      // s of the clip

    // For limbs that come off. cut_off: these parts go, with all from `bone` on; what else hung on them goes to the part
    // above, which is told.
    Body* cut_off(int bone, int first, int last);
    std::vector<Handle<Body>> bodies;                      // pelvis, chest, head, left arm, right arm, left leg, right leg
    std::vector<int> bone_part;                            // by bone: the body that carries it,
    std::vector<Transform> bone_off;                       // and where it is on that
    std::set<int> skip;                                    // bones that it no longer moves
    bool frozen = false;

    Ragdoll();
    void step(float dt) override, fixed_step(float dt) override;
    void leaving() override;

private:
    struct StartPose { Vec3 hips, neck, front; bool known = false; };
    static StartPose clip_t0(const Humanoid& body, std::string_view clip);

    void _build(Vec3 velocity, float spin);
    void _join(int part);
    Quat _unfolds(int part) const;
    void _give_way();                                      // to a newer one
    static bool older_hinges();                            // T566_OLDHINGE: no elbow or knee knows its front,
    static float _swing(int part);                         // and arms swing further; rad
    void _limit_hinge(int part), _limit_cone(int part), _limit_hip(int part), _limit_split(), _limit_push(), _fly(), _drop_limbs(), _hold_together(), _out_of_walls();    // ragdoll_joints.cpp
    void _turn(int part, Quat by), _set_turn(int part, Quat to), _lean(int thigh, Quat by);
    void _write_pose();
    void _ramp(float dt);
    void _lift_out();
    float _ground(Vec3 below) const, _floor(Vec3 below) const, _lowest(const Body& body) const, _rests_at(const Body& body) const;     // m; floor: with kerbs, and water
    bool _slower(float speed, float spin) const, _flies() const, _sits() const, _over_water(Vec3 at) const;

    struct Link {                                          // by part, against its parent as they were joined
        Vec3 axis, bone;                                   // the hinge; the bone's direction
        Quat turn;
        Vec3 in_parent, in_child;                          // where they meet, in the space of each
        float folded = 0;                                  // rad that it was further when he fell, and still may be
        float bends = 0;                                   // rad that a knee or elbow is bent in flight
    };
    struct Ramp { Vec3 velocity, spin; Transform before; bool released = true; };
    Handle<Humanoid> _hum;
    Handle<Node> _owner;
    Handle<Skeleton> _skel;
    std::vector<Link> _links;
    std::vector<Handle<Joint>> _joints;                    // by part: to its parent
    std::vector<Ramp> _ramps;
    std::vector<int> _anchors;                             // by part: the bone at its upper end
    float _age = 0, _ramp_t = -1;                          // s
    float _pace = 1e9f;                                    // m/s, of the whole body in the last tick
    float _lies = 0, _rolls = 0;                           // in flight: how far up the head stays, -1 to 1; rad/s about his spine
    bool _wet = false;
};
