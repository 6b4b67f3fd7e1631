#pragma once
#include "platform/skeleton.h"

#include <map>
#include <string>
#include <unordered_map>
#include <vector>

class Humanoid;

// Corrects a body's pose after its clips have moved it: hands go to the gun, the wheel or the bars, the chest turns to
// the aim, knees and necks stay within what a person can do. Each Humanoid has one, `hum->pose`.
//
// Others drive it by setting members each frame. The order of the corrections is in PoseMod::_frame (pose_mod.cpp);
// each has a room of its own beside it. With `active = false` it corrects nothing.
class PoseMod : public Modifier {
public:
    static constexpr float YAW_LIM = 1.4f;       // rad: as far as the chest turns to the aim; beyond that the feet must

    Humanoid* hum = nullptr;

    // In hand. Humanoid::set_weapon writes these.
    std::string weapon = "none";                 // how it is held: pistol, smg, rifle, shotgun, bat, grenade, molotov, phone
    Handle<Node> held, held2;                    // held2: the second pistol
    bool dual = false;                           // a pistol in each hand

    // Aiming and shooting
    Vec3 aim_dir{0, 0, -1}, aim_point = NOWHERE; // NOWHERE: aims at nothing
    float aim_w = 0;                             // 0 to 1
    float kick = 0, shoulder = 0;                // recoil: each shot adds, the shooter lets it fade
    float kick_roll = 1;                         // -1 or 1: to which side the gun rolls
    float wall_k = 0;                            // 0 to 1: how near a wall is before the gun
    float mocap_w = 0;                           // read: how much the aim clip owns the upper body
    struct Feel { float slide = 0.05f, flip = 12, roll = 3; } feel;  // m, degrees, degrees

    // Weapon changes
    float draw_k = 0, holster_k = 0;             // 0 to 1, and 1 down to 0
    float reload_k = -1;                         // 0 to 1; -1: not reloading
    float inspect_k = 0, inspect_t = 0;          // weight; s

    // Blows and throws
    float swing = 0, swing_dir = 1;              // 0 to 1 along the swing; -1: the second one of a combo
    std::string bat_move = "fore";               // fore, back, low, heavy
    bool mocap_throw = false;                    // a clip throws
    float throw_release = 0.34f;                 // of `swing`: there it leaves the hand
    Vec3 throw_socket = NOWHERE;                 // read: where the thrown thing is

    // Sitting and riding
    bool sitting = false;
    float sit_k = 1;                             // 0 to 1: how far it sits
    float riding = 0;                            // below 1 while mounting, 1 on the saddle
    float recline = 0, ride_lean = 0, ride_torso_lean = 0.36f;       // rad
    float ride_knee_out = 0.45f;
    std::vector<Vec3> car_foot_targets, car_hand_targets, car_bar_centres;       // left and right, in the world; or empty
    bool door_duck = false;                      // ducks through a car door
    Vec3 door_hand = NOWHERE;                    // on the edge of the roof
    float stance_max = 0;                        // m

    // In water and air
    bool swimming = false, airborne = false;
    float skydiving = 0, canopy = 0, sd_lay = 0; // 0 to 1; sd_lay: lies in the air, shooting

    // A clip owns the whole body: vaults, rolls, falls
    bool acro_on = false;
    float acro_k = 0;                            // follows it, 0 to 1

    // Struck
    float hit_k = 0, hit_stun_t = 0, stumble_k = 0;                  // fade here; hit_stun_t: s
    Vec3 hit_away{0, 0, -1}, stumble_dir{0, 0, -1};

    // Behind cover
    float peek_k = 0, peek_clear_y = 0;          // 0 to 1; m in the world
    Vec3 peek_dir{0, 0, -1};
    bool peek_around = false;                    // past its side, not over it

    // What people do in the street
    std::string act;                             // hands_up, cower, film, smoke ... or none
    float act_w = 0, act_ph = 0;                 // weight; a phase of its own, 0 to 10
    Handle<Node> act_prop;
    float zombie = 0, zombie_ph = 0;

    // Gait and measures
    float speed = 0;                             // m/s
    void set_speed(float over_ground);           // every frame; remembers a run through a sudden stop
    float t = 0;                                 // s since it began
    std::map<std::string, float, std::less<>> diag;                  // with ZG_POSE_DIAG: how well hands and gun meet
    bool measure_on = false;
    Vec3 legs_w;                                 // m between ankles, knees, hips

    void setup(Skeleton* skeleton);              // once, by the body
    void modify(Skeleton& skeleton, float dt) override;

    // Bones, by names without the rig's prefix: "Head", "LeftHandIndex1". Also for others, at any time.
    int _bone(std::string_view name) const;      // -1 without it
    Vec3 _wpos(std::string_view bone) const;     // in the world
    Vec3 _to_skel(Vec3 world_dir) const;         // a unit vector in the skeleton's space
    void _aim(std::string_view bone, std::string_view child, Vec3 dir, float w, Vec3 twist_up = {});   // dir: in the skeleton's space
    void _rot_local(std::string_view bone, Vec3 axis, float angle);      // about an axis in the skeleton's space
    void _ik(std::string_view upper, std::string_view lower, std::string_view end, Vec3 target, Vec3 pole, float w, float reach = 0.94f);
    void _skel_flush() {}                        // reads of a skeleton always see every change

protected:
    Skeleton* _skel = nullptr;

private:
    struct TextHash {
        using is_transparent = void;
        size_t operator()(std::string_view text) const { return std::hash<std::string_view>()(text); }
    };
    std::unordered_map<std::string, int, TextHash, std::equal_to<>> b;   // bone by plain name
};
