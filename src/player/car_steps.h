#pragma once
#include "player/entry_rig.h"

#include <vector>

class Car; class Player;

// Getting into a car and out of it foot by foot: round to the door, the handle, the sill, down onto the seat, legs in,
// the door shut. For all cars that one sits down into; one climbs into a fire truck, and onto a motorbike.
// Where the driver's door is blocked, he opens the other one, and climbs across from there (Player::_duck_in).
class CarSteps {
public:
    explicit CarSteps(Player& he) : he(he) {}

    static bool serves(const Car& car);
    static constexpr float INSIDE = 1.6f;        // s before he sits at the wheel: now he has the door open and stands in it
    bool plan_entry(Car& car, bool anyhow = false);          // false: no free way to the driver's door
    bool plan_far_entry(Car& car, const Transform& stand);   // to the other door, and there to `stand`; false: nor is there one to that
    bool plan_exit(Car& car, Vec3 spot);         // false: that is no place beside the driver's door
    float lasts() const { return _plan.lasts; }  // s
    float faces() const { return _plan.h_out; }  // rad, against the car: as he stands there after an exit
    Vec3 ends(const Car& car) const;             // where that is

    bool entering() const { return _doing == ENTERS; }
    bool leaving() const { return _doing == LEAVES; }
    void enter(Car& car, float since, float dt), leave(Car& car, float since, float dt);     // since: s from the first step
    static bool outside(float since) { return since >= OUTSIDE; }            // on his feet; what is left is to shut the door
    void stop();                                 // done, or something else happens

private:
    // s: after the walk to the door, and on the way out
    static constexpr float OPENS = 0.45f, TO_SILL = 0.45f, SITS = 0.42f, LEGS_IN = 0.55f, SHUTS = 0.45f, SETTLES = 0.18f;
    static constexpr float SITTING = OPENS + TO_SILL, SEATED = SITTING + SITS + LEGS_IN, ALL = SEATED + SHUTS + SETTLES;
    static constexpr float PUSHES = 0.4f, LEGS_OUT = 0.55f, STANDS = 0.42f, OUTSIDE = PUSHES + LEGS_OUT + STANDS, LAST = 0.55f;

    // One car, measured for one body: metres in the car's own space, x to its left, where the driver sits.
    struct Plan {
        float bw = 0.9f, belt = 0.8f, hl = 2.3f, top = 1.4f;         // half its width, the windows' foot, half its length, the roof
        Vec3 seat, hinge, shut;                  // shut: the door's far edge
        bool has_door = false;
        float sill = 0.3f, handle_y = 0.8f, h_handle = -PI / 2;      // rad
        Vec3 sill_p, edge, seat_hips, foot_out[2], handle_p;
        float hip_stand = 0.95f;
        float lean_duck = 0.25f, curl = 0.1f, side_lean = 0.04f, lean_seat = -0.27f;         // rad

        bool far_door = false;                   // all of this is mirrored: x to the car's right
        float h_sill = PI / 2;                   // rad: as he stands before the open door

        std::vector<Vec3> path;                  // to the handle
        float far = 0, walks = 0, lasts = 0;     // m; s on that way; s in all
        Vec3 out_p;                              // where an exit ends
        bool hand_close = false;                 // and whether he shuts the door from there
        float t4 = 0, h_out = 0;                 // s on the way there; rad
    } _plan;
    enum { NOTHING, ENTERS, LEAVES } _doing = NOTHING;

    struct Foot { Vec3 p, from, to, toe; float t = -1; };    // t: 0 to 1 through its step; -1: it stands
    std::vector<Foot> _feet;                     // none, or left and right
    Vec3 _last_hips = NOWHERE, _edge_hips = NOWHERE, _seat_hips = NOWHERE;       // m in the world, as they were at the last turn
    std::array<Vec3, 2> _feet_out, _pedals;

    // One step's surroundings
    struct Now {
        Car& car;
        EntryRig& rig;
        Transform place;                         // the car's
        Vec3 seat;                               // in the world; below: likewise
        float door = 0, dt = 0;
        std::array<Vec3, 2> wheel{}, pedals{};
    };

    Plan _measure(Car& car) const;
    Transform _frame(const Car& car) const;      // of the plan's points
    bool _free(const Car& car, Vec3 a, Vec3 b) const;
    std::vector<Vec3> _way_round(const Car& car, Vec3 from, float margin, bool anyhow) const;
    bool _plan_way(const Car& car, bool anyhow);
    Vec3 _on_door(float open, float along, float y, float off) const;
    EntryRig* _rig_on();
    Vec3 _seat_of(Car& car) const;
    Now _now(Car& car, EntryRig& rig, float door, float dt) const;

    float _ground(Vec3 at) const;
    Vec3 _dir(const Now& now, float heading) const;
    Vec3 _stand(const Now& now, Vec3 root, float heading);           // puts him there; gives where he faces
    void _body(EntryRig& rig, Vec3 f, float lean, Vec3 aside = {}, float duck = 0) const;
    static void _poles(EntryRig& rig, Vec3 f, float knee_up = 0.3f, float apart = 1);
    void _turn_low(const Now& now, float k) const;
    static Vec3 _on_knee(Vec3 hips, Vec3 f, int side);
    void _arms_in(EntryRig& rig, Vec3 hips, Vec3 f, float k) const;
    std::array<Vec3, 2> _stance(Vec3 at, Vec3 f) const;
    Vec3 _on_handle(const Now& now) const;
    Vec3 _leg_over_sill(const Now& now, float u, Vec3 hips, Vec3 f, Vec3 from, Vec3 to) const;
    void _feet_init(EntryRig& rig, Vec3 toe);
    void _step_feet(Now& now, const std::array<Vec3, 2>& want, Vec3 toe);

    void _walk_round(Now& now, float since), _open_door(Now& now, float t);
    void _sit_down(Now& now, float u, Vec3 f), _legs_in(Now& now, float u, Vec3 f), _shut_door(Now& now, float t, Vec3 f);
    void _push_door(Now& now, float t, Vec3 f), _legs_out(Now& now, float u, Vec3 f), _stand_up(Now& now, float u), _walk_away(Now& now, float t);

    Player& he;
    Handle<EntryRig> _rig;
};
