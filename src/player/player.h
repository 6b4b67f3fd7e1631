#pragma once
#include "core/weapons.h"
#include "player/car_steps.h"

#include "platform/body.h"

#include <algorithm>
#include <array>
#include <limits>
#include <map>
#include <string>
#include <vector>

class AimMarker; class Camera; class CameraArm; class Car; class Combat; class Game; class Humanoid; class Light; class Ped; class Visual; class World;

// The one character that a person plays. It stands at its feet and faces `heading`; the camera looks along cam_yaw + PI.
// Everything that it does happens in fixed_step, in three kinds of time: the world's, its own (faster in slow motion), and
// the true one, by which the camera moves.
class Player : public Body {
public:
    Game* game = nullptr;
    World* world = nullptr;
    Humanoid* hum = nullptr;                     // the visible body
    Combat* combat = nullptr;                    // how it fights with nothing in hand, and dodges
    Handle<Car> car;                             // where it sits, or gets into

    // Status
    float heading = 0, cam_yaw = PI, cam_pitch = -0.18f;             // rad
    float health = 100, armor = 50;
    int cash = 0;
    void earn(int dollars) { cash += std::min(dollars, std::numeric_limits<int>::max() - cash); }        // nobody gets so rich that he is in debt
    int char_id = 0, char_setting = -1;          // row of CHARACTERS; the setting that was last heeded

    // What it carries: weapons.cpp
    static constexpr auto weapon_list = [] {
        std::array<std::string_view, std::size(WEAPONS)> names;
        for (size_t i = 0; i < names.size(); ++i) names[i] = WEAPONS[i].name;
        return names;
    }();
    int weapon_idx = 0;
    std::map<std::string, bool, std::less<>> owned = _to_be_found();
    struct Rounds { int loaded = 0, reserve = 0; };
    std::map<std::string, Rounds, std::less<>> ammo = _first_rounds();
    std::string_view weapon() const { return weapon_list[size_t(weapon_idx)]; }
    Weapon::Kind weapon_kind() const { return WEAPONS[weapon_idx].kind; }
    bool has_weapon(std::string_view name) const;
    void select_weapon(int slot, int direction = 0);         // direction: a wheel skips what is not owned
    void reload();
    float spread_now() const;                    // degrees
    void on_kill_feedback(bool head = false);
    bool aiming = false;
    float fire_cd = 0;                           // s until he can shoot or strike again
    float recoil = 0, bloom = 0;                 // 0 to 1; degrees
    bool on_target = false;                      // his next shot would hit somebody: aim_ped
    Handle<Ped> aim_ped;

    // Scripted runs write these
    Vec2 force_inp;                              // x left, y forward
    bool force_aim = false, force_fire = false, force_sprint = false, shot_fwd = false;

    // The camera: camera.cpp
    CameraArm* arm = nullptr;
    Node* pivot = nullptr;
    Camera* cam = nullptr;
    float shake = 0, gun_shake = 0, cam_kick = 0, cam_kick_y = 0, fov_punch = 0, scope_sway = 0;
    float zoom_k = 1;
    void zoom_by(float factor);
    bool _hands_on() const;                      // the mouse, or what stands for it, belongs to the game
    bool by_touch = false;                       // the touch controls lie over the picture
    void touch_look(Vec2 moved);                 // pixels
    float death_t = -1;                          // s of true time since the camera turns round the dead; -1: it doesn't
    void start_death_cam(), stop_death_cam();
    float kc_t = 0;                              // s of true time that the camera circles whom he has killed
    Handle<Node> kc_node;

    // Harm: harm.cpp
    void damage(float amount, Vec3 hit_dir = {});
    std::string bullet_hit(Vec3 shooter, float amount);      // the zone it met

    // On foot: on_foot.cpp, water.cpp
    Vec3 input_dir() const;                      // seen from the camera, length 1 or 0
    static constexpr float SWIM_BREATH = 12;     // s
    static constexpr float SPRINT = 6.7f;        // m/s
    bool sprints() const;                        // he wants to
    float swim_t = -1;                           // s in the water; -1: dry
    float flies_for() const { return _air_t; }               // s since he has left the ground
    float real_dt = 0.016f;

    // Over things, below them, and through the air with a gun: vault.cpp, shoot_dodge.cpp
    float vault_t = -1, vault_dur = 0.5f;        // s into it, -1: none runs; s that it takes
    Vec3 vault_from, vault_to;
    bool start_slide();                          // false: he is too slow, or busy
    float slide_t = 0, slide_v = 0;              // s left; m/s
    Vec3 slide_dir;
    void shootdodge(), shootdodge_any();         // any: if he can
    float sd_t = 0, sd_land = 0;                 // s left in the air; then lying and getting up
    Vec3 sd_dir;

    // Vehicles: car_entry.cpp
    float enter_t = 0, exit_t = 0, enter_dur = 1;            // s left of getting in and out; s that getting in takes
    Handle<Car> door_car;                        // whose door he swings as he leaves
    Handle<Car> thrown_off;                      // the machine that he still flies over
    int door_side = 0;                           // 0 left; 1: he gets in on the other side, as the left one is blocked
    bool at_door() const;                        // still on his feet beside the car that he gets into
    void enter_car(Car* vehicle);
    void exit_car(bool forced = false);          // forced: arrested, dead, wrecked; never fails and ends at once
    float rolls_for() const { return _bail_t; }              // s that a leap out of a moving car still carries him
    void bike_throw(Vec3 at_speed);
    float on_his_feet() const;                   // 0: he lies and can't turn; 1: he stands
    void blown_out(Vec3 from, Vec3 at_speed);
    void drown_out();                            // the vehicle around him has sunk: he hangs in the water, unseen

    // Where it steps off a boat: boat_landing.cpp
    Vec3 _boat_landing(const Node* boat) const, _boat_nearest_land(Vec3 boat) const, _boat_water_exit(Vec3 boat, float heading) const;
    float _water_depth(float x, float z) const;
    bool _blocked(Vec3 at, float radius) const;  // by something that stands still
    Hit _ray(Vec3 from, Vec3 to) const;          // world and vehicles

    Player* setup(Game* game, World* world, Vec3 at, float heading);
    void set_character(int row);
    void start_inspect();
    bool hear(const Event& event) override;
    void step(float dt) override, fixed_step(float dt) override;

private:
    // player.cpp
    void _build_body(), _build_camera(), _skin_pistol();
    void _recover(float dt);                     // of recoil and shakes

    // player_input.cpp
    void _press(Key key), _click(Mouse button);
    void _in_or_out();                           // of vehicles
    double _boarded_at = -10;                    // s on the true clock: the last press that counted
    void _space(), _next_special(), _evade(std::string_view how, bool slides);
    void _look(Vec2 moved, float k), _touch_assist(float dt);
    const Ped* _assist_target();                 // whom a finger is helped to aim at
    Handle<Ped> _assist_cache;
    double _assist_t = -1;                       // s: when it was chosen
    float _trigger_left = 0;                     // s that a click is remembered: it may begin and end between two steps
    std::string _trigger_weapon;

    // on_foot.cpp
    Vec2 _move_input() const;
    void _walk(float dt);
    struct Wish { Vec3 dir; float speed = 0; bool sprint = false; };
    Wish _wish() const;
    Vec3 _seen_from_camera(Vec2 wish) const;
    Vec3 _speed_up(Vec3 flat, Vec3 want, float dt);
    Vec3 _hold_the_stop(Vec3 flat, float dt);
    void _go_round(const Moved& moved, Vec3 ahead, float speed, float dt);
    void _turn(const Wish& wish, Vec3 flat, float dt);
    void _jump_and_fall(float dt);
    void _land(float fell_at);
    bool _lands_within(float seconds) const;
    void _inspects(float dt, const Wish& wish);
    void _stay_in_town(Vec3 before);
    void _feed_body(Vec3 real);
    void _unstick_car_roof(const Moved& moved);
    void _say_at(std::string_view sound, float height, float db, float spread = 0.05f, float size = 2, float pitch = 1) const;
    bool _on_floor = false, _was_fast = false, _stop_lock_on = false, _air_flip = false;         // he has flipped in this jump
    float _jump_buf = 0, _coyote_t = 0, _air_t = 0, _air_peak_v = 0, _land_dip = 0, _body_dip = 0;
    Vec3 _stumble_from;                          // where he stood when the blow came
    Vec3 _stumbles_back(Vec3 flat, float dt);
    Vec3 _off_wall;                              // m that his body stays behind his feet
    Vec3 _out_of_walls(float dt);
    std::vector<Vec3> _round_by;                 // the ways round what holds him, the next one last
    Vec3 _round_to;                              // where he wants to go meanwhile
    float _held_t = 0;                           // s that he has got nowhere
    std::vector<std::pair<int, Transform>> _leg_hold;
    void _t529_stop_hold();

    // vault.cpp, shoot_dodge.cpp
    void _try_vault(Vec3 flat);
    bool _vaults(float dt);
    Vec3 _slides(Vec3 flat, float dt), _dive_on(Vec3 flat, bool wants_up, float dt);
    bool _dives() const;                         // in the air, or on his back and still shooting
    void _lie(float dt), _end_stunts();          // end: he dies, or falls into the sea
    void _lean_into_slide();
    float _vault_cd = 0, _vault_speed = 0, _sd_k = 0;        // s, m/s; 0 to 1: how far he lies
    float _vault_top = 0, _vault_side = 1;       // m in the world; -1 or 1
    bool _vault_wide = false;                    // over a car, not a wall

    // car_entry.cpp, exit_spot.cpp
    void _solid(bool on), _enter_step(Car& vehicle, float dt), _ride(Car& vehicle, float dt), _exit_step(float dt), _stand_up(), _settle(Car& vehicle);
    void _refuse_exit(std::string_view why);
    Transform _enter_stand_xf(const Car& vehicle, Vec3 seat) const;      // beside the open door
    Vec3 _enter_waypoint(const Car& vehicle, Vec3 stand) const;          // round the door, or round a wheel; NOWHERE: straight on
    void _mount(Car& vehicle, float k), _duck_in(Car& vehicle, float k);             // k: 0 to 1
    Transform _walk_to_door(const Car& vehicle, const Transform& stand, float k);
    Transform _duck_to_sill(const Car& vehicle, const Transform& stand, const Transform& sill, float k);
    Transform _sink_into_seat(const Transform& sill, const Transform& seat, float k);
    void _entry_duck_pose(const Car& vehicle);
    void _stand_free();                          // of that door
    Vec3 _sit_down(Vec3 sill, Vec3 seat, float k);
    void _climb_in(Car& vehicle, float k), _command(Car& vehicle, float dt), _leave_boat(Car& vehicle, bool forced), _jump_overboard(Car& vehicle, Vec3 at),
        _hop_step();                             // boarding.cpp
    Vec3 _beside_aircraft(const Car& vehicle) const;
    struct { Vec3 edge; float walk = 0, leap = 0, deck = 0; bool low = false, vaults = false; } _hop;            // off a boat: s, s, m
    Vec3 _exit_spot(const Car& vehicle) const;   // NOWHERE: boxed in
    float _exit_clear(Vec3 at, const Car& vehicle) const;
    float _crouch_h = 0;                         // m: his hips before he sits down
    CarSteps _steps{*this};
    float _exit_dur = 0;                         // s
    float _refused_at = -10;                     // s of the game's time
    Transform _enter_from, _exit_from, _exit_to;

    // thrown.cpp
    static constexpr float CALM = 25, BAIL_T = 1.35f;        // km/h: faster, and one jumps out; s that it carries him
    void _bail_out(Car& vehicle), _meet_cars_again();
    float _past_cars(Vec3 from) const, _flies_high() const;
    bool _in_car(Vec3 at) const, _is_down() const;
    void _comes_down(), _gets_up(bool wants_on, float dt);
    float _lands_in = 0;                         // s
    float _bail_t = 0, _bail_nocar_t = 0, _over_t = 0;       // s that he still rolls, and passes through cars; s that he flies over one
    float _lies_t = 0;                           // s, of the last of these, that he lies still
    Vec3 _bail_v;

    // water.cpp
    bool _swim_check(), _in_deep_water() const;
    void _begin_to_swim(std::string_view why, float told_for);
    void _swim_tick(float dt, const Wish& wish);
    bool _climb_out();
    Vec3 _still_climbing(float dt);
    Vec3 _climb_from;                            // the water, seen from where he stands since
    float _climb_t = 0;                          // s until he looks as if he had got there
    void _stir_water(float dt);
    float _stirs = 0;                            // how strongly the sea moves round him
    std::array<float, 16> _in_water{};           // as shaders/sea.glsl reads it
    bool _hand_was_up[2] = {};
    void _leave_water();

    // harm.cpp
    void _begin_stumble();

    // weapons.cpp
    static std::map<std::string, bool, std::less<>> _to_be_found();
    static std::map<std::string, Rounds, std::less<>> _first_rounds();
    void _aim_update(float dt), _lock_on(float dt, Vec3 from, Vec3 forward, float reach), _aim_at_nobody();
    void _pull_trigger();
    void _shoot(const Gun& gun), _kick_view(const Gun& gun), _fire_pellet(const Gun& gun, Vec3 muzzle, float spread), _fire_rocket(Vec3 muzzle);
    void _throw();
    Transform _muzzle_frame() const;
    bool _trigger_pulled() const;
    float _reload_vis = 0, _reload_dur = 1.1f, _draw_t = 0, _kick_hz = 7;
    double _last_shot = -10;                     // s on the true clock
    bool _shot_lately() const;
    float _swing_t = 0, _swing_rate = 2.6f;      // 1 to 0 over a throw or a swing; 1/s
    int _burst_n = 0;

    // bat.cpp
    Ped* _melee_target() const;
    void _swing_on(), _melee_swing(), _swing_step(float dt);
    Vec3 _step_to_swing(Vec3 flat, float dt);
    Handle<Ped> _swing_at;
    float _swing_touch = 0;                      // m from him to whom he hits
    int _bat_combo = 0;                          // 0 to 3
    float _bat_last = 9, _mx_swing_t = 0;        // s since the last swing began; s that a clip still swings
    bool _melee_was_down = false;                // the button, in the last step
    float _tgt_t = 0, _aim_hold = 0;             // s to the next look for a target; s that he still counts as one
    AimMarker* _aim_mark = nullptr;

    // camera.cpp
    void _camera(float dt), _death_camera(float dt);
    bool _hidden_by_people() const;
    float _from_above = 0;                       // 0 to 1: the fallen, seen over people's heads
    float _over_cars = 0;                        // 0 to 1: his own, seen over one close behind it
    void _lean(float dt, Vec3 flat, Vec3 move_dir);
    void _gun_wall(float dt);
    float _gs_t = 0, _bob_ph = 0, _lean_x = 0, _lean_z = 0, _prev_heading = 0, _prev_spd = 0, _acc_f = 0, _wall_k = 0, _inspect_t = -1, _round = 0;
    Light* _insp_light = nullptr;

    // motion_blur.cpp
    void _build_blur(), _mb_tick(float dt);
    Visual* _mb = nullptr;
    std::array<float, 16> _seen_from{};          // the last picture's view
};
